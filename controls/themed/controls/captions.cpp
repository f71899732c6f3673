/*
 * Turns wide hints and HTML captions into the texts that the hint window and the narrow Text get.
 */
#include "controls/themed/controls/captions.h"

#include "controls/themed/base/drawing.h"
#include "controls/themed/controls/html_parser.h"

std::string WideHintToShow(const TControl& control, const std::string& proposed, TShortCut short_cut) {
  TElFString wide = UnpackHint(control.Hint()).value_or(u"");
  if (proposed == control.Hint()) wide = themed::GetHintPart(wide);
  // Taken before the shortcut is added, which only the wide text gets.
  const std::string narrow = themed::NarrowForShow(wide);
  if (!wide.empty() && short_cut != scNone) wide += ToWide(" (" + ShortCutToText(short_cut) + ")");
  return PackHint(narrow, wide);
}

TElFString HTMLWithoutEntities(const TElFString& text) {
  TElFString plain;
  for (std::u16string_view rest = text; !rest.empty();) {
    const char16_t character = rest.front();
    rest.remove_prefix(1);
    const TEntity entity = character == '&' ? EntityAt(rest) : TEntity{character, 0};
    rest.remove_prefix(entity.Length);
    if (entity.Character > 0xFFFF)
      plain += u'\uFFFD';  // the narrow text has no such characters anyway
    else if (entity.Character)
      plain += static_cast<char16_t>(entity.Character);
    // The entity for an ampersand becomes two of them; an ampersand with a Length of 0 stays
    // single and can still mark an accelerator.
    if (entity.Character == '&' && entity.Length > 0) plain += u'&';
  }
  return plain;
}
