#include "controls/themed/controls/captions.h"

#include "controls/themed/base/drawing.h"

std::string WideHintToShow(const TControl& control, const std::string& proposed, TShortCut short_cut) {
  TElFString wide = UnpackHint(control.Hint()).value_or(u"");
  if (proposed == control.Hint()) wide = themed::GetHintPart(wide);
  const std::string narrow = themed::NarrowForShow(wide);
  if (!wide.empty() && short_cut != scNone) wide += ToWide(" (" + ShortCutToText(short_cut) + ")");
  return PackHint(narrow, wide);
}
