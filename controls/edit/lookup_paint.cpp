// How a lookup combo shows its text where it is not typed.
#include "controls/edit/lookup_combo.h"
#include "controls/grid/component_routines.h"
#include "platform/ui/text.h"

void TwwDBCustomLookupCombo::DrawEditText(TCanvas& canvas, const TRect& rect, const std::string& text) {
  const TField* display = list_.DisplayField();
  const TAlignment alignment = display && DataSource() ? display->Alignment() : taLeftJustify;
  if (alignment == taLeftJustify) return inherited::DrawEditText(canvas, rect, text);
  DrawText(canvas, text, rect, {tfNoPrefix, tfSingleLine, alignment == taRightJustify ? tfRight : tfCenter});
}

// What stands in the cells of a grid. The lookup table stays where it is.
bool TwwDBCustomLookupCombo::GetMappedDisplayText(const std::string& value, std::string& text) {
  const TField *key = list_.KeyField(), *display = list_.DisplayField();
  if (!key || key == display || (Field() && IsCalculatedOrLookupField(*Field()))) return false;
  text = value == saved_.Keys[0] ? saved_.Display : std::string();
  if (value.empty() || !text.empty() || LookupTable()->State() != dsBrowse) return true;
  const TVariants found = LookupTable()->Lookup(key->FieldName(), {value}, display->FieldName());
  if (!found.empty()) text = found[0].AsString();
  return true;
}
