#include "controls/edit/picture_edit.h"

#include "controls/edit/db_edit.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/picture_input.h"
#include "controls/services/picture_mask.h"
#include "controls/services/table_services.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TwwDBPicture) {
  PROPERTY(PictureMaskFromDataSet, true);
  PROPERTY(PictureMask, "");
  PROPERTY(AutoFill, true);
  PROPERTY(AllowInvalidExit, false);
}

PUBLISHED(TwwCustomMaskEdit) {
  OBJECT(Frame);
  OBJECT(Picture);
  PROPERTY(UsePictureMask, true);
  PROPERTY(MaskStoreLiteralTemplate, false);
  PROPERTY(AutoSize, true);
  PROPERTY(Controller, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ImeMode, "");
  PROPERTY(ImeName, "");
  EVENT(OnCheckValue);
}

// --- TwwDBPicture -------------------------------------------------------------------------------------------

namespace {

// What the edit's dataset keeps for its field.
TFieldPictureMask KeptMask(const TwwDBCustomEdit& edit) {
  return GetFieldPictureMask(edit.DataSource()->DataSet(), edit.DataField());
}

template <class T>
void Keep(const TwwDBCustomEdit& edit, T TFieldPictureMask::*member, const T& value) {
  TFieldPictureMask mask = KeptMask(edit);
  mask.*member = value;
  SetFieldPictureMask(edit.DataSource()->DataSet(), edit.DataField(), mask);
}

}  // namespace

// The edit, if its dataset keeps masks for the fields; null: it has its own.
const TwwDBCustomEdit* TwwDBPicture::MaskedEdit() const {
  const auto* edit = dynamic_cast<const TwwDBCustomEdit*>(edit_);
  if (!from_dataset_ || !edit || !edit->DataSource() || edit->DataField().empty()) return nullptr;
  return GetPictureMasksProperty(edit->DataSource()->DataSet()) ? edit : nullptr;
}

bool TwwDBPicture::IsMaskFromDataSet() const { return MaskedEdit() != nullptr; }

// The mask that the field has in its table's file.
std::string TwwDBPicture::TablePictureMask() const {
  const TwwDBCustomEdit* edit = MaskedEdit();
  const auto* table = edit ? dynamic_cast<const TwwTableServices*>(edit->DataSource()->DataSet()) : nullptr;
  return table ? table->GetFieldPicture(edit->DataField()) : "";
}

std::string TwwDBPicture::PictureMask() const {
  const TwwDBCustomEdit* edit = MaskedEdit();
  if (!edit) return mask_;
  const std::string mask = TablePictureMask();
  return mask.empty() ? KeptMask(*edit).Mask : mask;
}

void TwwDBPicture::SetPictureMask(const std::string& mask) {
  if (!TablePictureMask().empty()) {
    MessageDlg("Picture mask already defined in Paradox table. ", mtWarning, {mrOk});
    return;
  }
  mask_ = mask;
  if (const TwwDBCustomEdit* edit = MaskedEdit()) Keep(*edit, &TFieldPictureMask::Mask, mask);
  if (auto* edit = dynamic_cast<TwwCustomMaskEdit*>(edit_)) edit->PictureChanged();
}

bool TwwDBPicture::AutoFill() const {
  const TwwDBCustomEdit* edit = MaskedEdit();
  const TFieldPictureMask kept = edit ? KeptMask(*edit) : TFieldPictureMask();
  return kept.Mask.empty() ? auto_fill_ : kept.AutoFill;
}

void TwwDBPicture::SetAutoFill(bool value) {
  auto_fill_ = value;
  if (const TwwDBCustomEdit* edit = MaskedEdit()) Keep(*edit, &TFieldPictureMask::AutoFill, value);
}

void TwwDBPicture::SetAllowInvalidExit(bool value) {
  if (!IsMaskFromDataSet()) allow_invalid_exit_ = value;
}

std::string TwwDBPicture::MaskInUse() const {
  const auto* edit = dynamic_cast<const TwwDBCustomEdit*>(edit_);
  return MaskForField(PictureMask(), edit ? edit->Field() : nullptr);
}

void TwwDBPicture::Assign(const TObject& source) {
  auto* picture = dynamic_cast<const TwwDBPicture*>(&source);
  if (!picture) return inherited::Assign(source);
  const bool fill = picture->AutoFill();
  SetPictureMask(picture->PictureMask());
  SetAutoFill(fill);
}

// --- TwwCustomMaskEdit --------------------------------------------------------------------------------------

void TwwCustomMaskEdit::SetUsePictureMask(bool value) {
  use_picture_mask_ = value;
  PictureChanged();
}

void TwwCustomMaskEdit::PictureChanged() {
  if (HasPictureMask()) SetEditMask("");
}

bool TwwCustomMaskEdit::MatchesPicture(const std::string& text) const {
  std::string checked = text;
  const std::string mask = picture_.MaskInUse();
  return text.empty() || mask.empty() || TwwPictureValidator(mask).Picture(checked, false) == pmrComplete;
}

bool TwwCustomMaskEdit::CheckPictureText(const std::string& text) {
  const bool passes = MatchesPicture(text);
  DoCheckValue(passes);
  return passes;
}

void TwwCustomMaskEdit::ApplyPictureToText() {
  const std::string mask = picture_.MaskInUse();
  std::string text = Text();
  if (mask.empty() || !picture_.AutoFill()) return;
  const TPictureMatchResult result = TwwPictureValidator(mask).Picture(text, true);
  if ((result != pmrComplete && result != pmrIncomplete) || text == Text()) return;
  ReplaceText(text);
}

bool TwwCustomMaskEdit::IsEmptyMaskTemplate() const {
  if (store_template_ || HasPictureMask() || !IsMasked()) return false;
  const std::string& shown = EditText();
  for (int i = 0; i < Mask()->Size() && i < static_cast<int>(shown.size()); ++i) {
    const char c = shown[static_cast<std::size_t>(i)];
    if (!Mask()->IsFixed(i) && c != Mask()->Blank() && c != ' ') return false;
  }
  return true;
}

void TwwCustomMaskEdit::KeyPress(char& key) {
  PictureKeyHandled = false;
  inherited::KeyPress(key);
  if (!key) return;
  if (HasPictureMask() && IsTextCharacter(key)) TypeWithPicture(key);
  if (HasPictureMask() && key == VK_BACK) EditField();  // a window that only shows its record is read-only until then
  if (HasPictureMask() && key == VK_BACK && OnCheckValue && !WindowReadOnly()) {
    std::string rest = Text();
    const int length = std::max(SelLength(), SelStart() > 0 ? 1 : 0), start = SelStart() - (SelLength() ? 0 : length);
    CheckPictureText(rest.erase(static_cast<std::size_t>(start), static_cast<std::size_t>(length)));
  }
  if (key == VK_RETURN && !WantReturns()) key = 0;
}

namespace {

// Whoever types "555-1234" finds the mask's "-" there already.
bool HasFilledIn(const TwwPictureValidator& validator, const std::string& text, char character) {
  const std::size_t at = text.rfind(character);
  if (at == text.npos) return false;
  std::string typed = text.substr(0, at);
  validator.Picture(typed, true);
  return typed == text;
}

}  // namespace

// Puts the character and what the mask adds to it into the text. A character in the middle of a text may stand for the
// moment: one inserts before one deletes. A number is judged as a whole.
void TwwCustomMaskEdit::TypeWithPicture(char& key) {
  const std::string text = Text();
  const auto start = static_cast<std::size_t>(SelStart()), length = static_cast<std::size_t>(SelLength());
  const std::string before = text.substr(0, start), after = text.substr(start + length);
  const char letter = CharCase() == ecUpperCase ? UpperCase(key) : CharCase() == ecLowerCase ? LowerCase(key) : key;
  std::string typed = before + letter + after;
  if (MaxTyped() > 0 && static_cast<int>(typed.size()) > MaxTyped() && typed.size() > text.size()) return;

  const TwwPictureValidator validator(picture_.MaskInUse());
  const bool fill = picture_.AutoFill();
  // A blank stands for the mask's next sign, but not for the point of a number: in "1 250" it parts the thousands.
  TPictureMatchResult result = IsNumber() && letter == ' ' ? pmrError : validator.Picture(typed, fill);
  if (fill && result == pmrError) {
    std::string spaced = before + ' ' + after;
    if (validator.Picture(spaced, fill) != pmrError) {
      typed = spaced + letter;
      result = validator.Picture(typed, fill);
    }
  }
  if (result == pmrComplete || result == pmrIncomplete) {
    EditField();
    const bool adds_nothing = typed == before + letter + after && Text() == text;
    if (adds_nothing && !WindowReadOnly()) return DoCheckValue(result == pmrComplete);  // typed as in any other field
    key = 0;
    if (WindowReadOnly()) return Beep();
    ReplaceText(typed);
    const int caret = std::max(0, static_cast<int>(typed.size()) - static_cast<int>(after.size()));
    SetSelection(caret, caret);
    PictureKeyHandled = true;
    DoCheckValue(result == pmrComplete);
  } else if (result == pmrError && (!after.empty() || (IsNumber() && IsNumberCharacter(letter)))) {
    if (!WindowReadOnly()) DoCheckValue(false);
  } else if (result == pmrError) {
    key = 0;
    if (!fill || !HasFilledIn(validator, before, letter)) RefuseInput(*this, "That character does not fit here.");
  }
}

void TwwCustomMaskEdit::KeyUp(int& key, TShiftState shift) {
  inherited::KeyUp(key, shift);
  if (key == VK_DELETE && OnCheckValue) CheckPictureText(Text());
}
