/*
 * Applies picture masks to what is typed into an edit and to a record before it is posted.
 * ValidateDataSetPictureMasks passes each mask through MaskForField and then checks the text with
 * IsValidPictureText. ApplyPictureMaskKey takes its mask as it is, so the locale's separator must
 * already be in it.
 */
#include "controls/services/picture_input.h"

#include "controls/services/field_settings.h"
#include "controls/services/intl.h"
#include "controls/services/picture_mask.h"
#include "platform/core/locale.h"
#include "platform/widgets/edit.h"

bool IsValidPictureText(const std::string& mask, const std::string& text) {
  // Picture changes its text, so it gets a copy: "anna" passes "&*?" and stays in small letters.
  std::string checked = text;
  return text.empty() || TwwPictureValidator(mask).Picture(checked, false) == pmrComplete;
}

std::string MaskForField(const std::string& mask, const TField* field) {
  const char separator = Locale().DecimalSeparator;
  if (separator == '.' || !dynamic_cast<const TNumericField*>(field)) return mask;
  std::string used;
  // A ";" takes the next character along. With a decimal comma, "." and ";." both become ";,", and
  // "*#[.##]" becomes "*#[;,##]".
  for (std::size_t i = 0; i < mask.size(); ++i) {
    const bool stands_for_itself = mask[i] == ';' && i + 1 < mask.size();
    if (stands_for_itself) ++i;
    const bool point = mask[i] == '.';
    if (stands_for_itself || point) used += ';';  // "," alone parts alternatives
    used += point ? separator : mask[i];
  }
  return used;
}

bool ApplyPictureMaskKey(TCustomEdit& edit, const std::string& mask, bool auto_fill, char& key) {
  const auto code = static_cast<unsigned char>(key);
  const auto start = static_cast<std::size_t>(edit.SelStart()), length = static_cast<std::size_t>(edit.SelLength());
  if (code < 32 || code == 255 || start + length < edit.Text().size()) return false;
  // What is selected up to the end is replaced: "12345" with "345" selected and "x" typed gives
  // "12x".
  std::string text = edit.Text().substr(0, start) + key;
  const TPictureMatchResult result = TwwPictureValidator(mask).Picture(text, auto_fill);
  if (result == pmrComplete || result == pmrIncomplete) {
    edit.ReplaceText(text);
    edit.SetSelection(static_cast<int>(text.size()), static_cast<int>(text.size()));
  }
  if (result == pmrError) Beep();
  key = 0;
  return true;
}

void ValidateDataSetPictureMasks(TDataSet& dataset, const std::function<void(TField&)>& report) {
  for (TField* field : dataset.Fields()) {
    const std::string mask = MaskForField(GetFieldPictureMask(&dataset, field->FieldName()).Mask, field);
    if (mask.empty() || field->ReadOnly() || IsValidPictureText(mask, field->AsString())) continue;
    // Made before the handlers run, since they may end the field that it names.
    const std::string message = GlobalIntl().UserMessages().PictureValidateError + field->DisplayName();
    const TRef<TField> invalid(field);  // which ends when a handler closes the dataset
    field->FocusControl();
    if (report && invalid) report(*field);
    DatabaseError(message);
  }
}
