#include "controls/edit/db_edit.h"

#include <cmath>

#include "controls/edit/combo_button.h"
#include "controls/services/component_places.h"
#include "controls/services/date_text.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/painting_routines.h"
#include "controls/services/picture_input.h"
#include "controls/services/picture_mask.h"
#include "controls/services/properties_by_name.h"
#include "controls/services/table_services.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/clipboard.h"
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

PUBLISHED(TwwDBCustomEdit) {
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DataField, "");
  PROPERTY(ReadOnly, false);
  PROPERTY(AutoFillDate, true);
  PROPERTY(UnboundDataType, wwDefault);
  PROPERTY(UnboundAlignment, taLeftJustify);
  PROPERTY(EditAlignment, eaLeftAlignEditing);
  PROPERTY(DisableThemes, false);
}

PUBLISHED(TwwDBEdit) {}

// --- TwwDBPicture -------------------------------------------------------------------------------------------

// The dataset that keeps masks for its fields; null where the edit has its own.
TDataSet* TwwDBPicture::MaskedDataSet() const {
  const auto* edit = dynamic_cast<const TwwDBCustomEdit*>(edit_);
  TDataSet* dataset = from_dataset_ && edit && edit->DataSource() ? edit->DataSource()->DataSet() : nullptr;
  return dataset && !edit->DataField().empty() && GetPictureMasksProperty(dataset) ? dataset : nullptr;
}

bool TwwDBPicture::IsMaskFromDataSet() const { return MaskedDataSet() != nullptr; }

// The mask that the field has in its table's file.
std::string TwwDBPicture::TablePictureMask() const {
  const auto* table = dynamic_cast<const TwwTableServices*>(MaskedDataSet());
  return table ? table->GetFieldPicture(static_cast<TwwDBCustomEdit*>(edit_)->DataField()) : "";
}

std::string TwwDBPicture::PictureMask() const {
  const TDataSet* dataset = MaskedDataSet();
  if (!dataset) return mask_;
  const std::string mask = TablePictureMask();
  return !mask.empty() ? mask : GetFieldPictureMask(dataset, static_cast<TwwDBCustomEdit*>(edit_)->DataField()).Mask;
}

void TwwDBPicture::SetPictureMask(const std::string& mask) {
  if (!TablePictureMask().empty()) {
    MessageDlg("Picture mask already defined in Paradox table. ", mtWarning, {mrOk});
    return;
  }
  mask_ = mask;
  if (TDataSet* dataset = MaskedDataSet()) {
    const std::string& field = static_cast<TwwDBCustomEdit*>(edit_)->DataField();
    TFieldPictureMask line = GetFieldPictureMask(dataset, field);
    line.Mask = mask;
    SetFieldPictureMask(dataset, field, line);
  }
  if (auto* edit = dynamic_cast<TwwCustomMaskEdit*>(edit_)) edit->PictureChanged();
}

bool TwwDBPicture::AutoFill() const {
  const TDataSet* dataset = MaskedDataSet();
  if (!dataset) return auto_fill_;
  const TFieldPictureMask line = GetFieldPictureMask(dataset, static_cast<TwwDBCustomEdit*>(edit_)->DataField());
  return line.Mask.empty() ? auto_fill_ : line.AutoFill;
}

void TwwDBPicture::SetAutoFill(bool value) {
  auto_fill_ = value;
  TDataSet* dataset = MaskedDataSet();
  if (!dataset) return;
  const std::string& field = static_cast<TwwDBCustomEdit*>(edit_)->DataField();
  TFieldPictureMask line = GetFieldPictureMask(dataset, field);
  line.AutoFill = value;
  SetFieldPictureMask(dataset, field, line);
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

TwwCustomMaskEdit::TwwCustomMaskEdit(TComponent* owner) : TCustomMaskEdit(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  SetEditRect();
}

TwwCustomMaskEdit::~TwwCustomMaskEdit() = default;

void TwwCustomMaskEdit::SetUsePictureMask(bool value) {
  use_picture_mask_ = value;
  PictureChanged();
}

void TwwCustomMaskEdit::SetAutoSize(bool value) {
  auto_size_ = value;
  AdjustSize();
}

void TwwCustomMaskEdit::AdjustSize() {
  const bool one_line = !MultiLine() && !ShowVertScrollBar();
  if (auto_size_ && one_line && BorderStyle() == bsNone && HandleAllocated() && !IsInGrid(*this)) frame_.AdjustHeight();
}

void TwwCustomMaskEdit::CreateWnd() {
  inherited::CreateWnd();
  AdjustSize();
  SetEditRect();
}

void TwwCustomMaskEdit::SetEditRect() { TCustomEdit::SetEditRect(frame_.TextRect(BorderStyle(), 0, MultiLine())); }

void TwwCustomMaskEdit::Resize() {
  inherited::Resize();
  SetEditRect();
}

void TwwCustomMaskEdit::FontChanged() {
  inherited::FontChanged();
  AdjustSize();
  SetEditRect();
}

void TwwCustomMaskEdit::MouseEnter() {
  if (frame_.EnterMouse()) Quietly([this] { inherited::MouseEnter(); });
}

void TwwCustomMaskEdit::MouseLeave() {
  if (frame_.LeaveMouse()) Quietly([this] { inherited::MouseLeave(); });
}

void TwwCustomMaskEdit::PictureChanged() {
  if (HasPictureMask()) SetEditMask("");
}

bool TwwCustomMaskEdit::CheckPictureText(const std::string& text) {
  std::string checked = text;
  const std::string mask = picture_.MaskInUse();
  const bool passes = text.empty() || mask.empty() || TwwPictureValidator(mask).Picture(checked, false) == pmrComplete;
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

void TwwCustomMaskEdit::ReplaceText(const std::string& text) {
  const std::string& old = EditText();
  const auto same = std::mismatch(old.begin(), old.end(), text.begin(), text.end());
  const auto start = static_cast<std::size_t>(same.first - old.begin());
  std::size_t end = 0;
  while (end + start < std::min(old.size(), text.size()) && old[old.size() - end - 1] == text[text.size() - end - 1])
    ++end;
  SetSelection(static_cast<int>(start), static_cast<int>(old.size() - end));
  ReplaceSelection(text.substr(start, text.size() - end - start));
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
  TPictureMatchResult result = validator.Picture(typed, fill);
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

// --- TwwDBCustomEdit: binding -------------------------------------------------------------------------------

TwwDBCustomEdit::TwwDBCustomEdit(TComponent* owner) : TwwCustomMaskEdit(owner) {
  link_.OnDataChange = {this, &TwwDBCustomEdit::LinkDataChange};
  link_.OnEditingChange = {this, &TwwDBCustomEdit::LinkEditingChange};
  link_.OnUpdateData = {this, &TwwDBCustomEdit::LinkUpdateData};
  link_.OnFocusControl = {this, &TwwDBCustomEdit::LinkFocusControl};
}

TwwDBCustomEdit::~TwwDBCustomEdit() = default;

void TwwDBCustomEdit::LinkDataChange(TObject*) {
  if (Is(csDestroying)) return;
  {
    const TMeanwhile filling(filling_, true);
    DataChange();
  }
  UpdateWindowReadOnly();
  SetModified(false);
}

void TwwDBCustomEdit::LinkFocusControl(TObject*) {
  if (CanFocus()) SetFocus();
}

void TwwDBCustomEdit::SetDataSource(TDataSource* source) {
  link_.SetDataSource(source);
  UpdateWindowReadOnly();
}

void TwwDBCustomEdit::SetDataField(const std::string& name) {
  ResetFieldMaxLength();
  link_.SetFieldName(name);
}

// The length of the field before does not limit the next one.
void TwwDBCustomEdit::ResetFieldMaxLength() {
  const TField* field = Field();
  if (field && field->DataType() == ftString && field->Size() == MaxLength()) SetMaxLength(0);
}

void TwwDBCustomEdit::SetReadOnly(bool value) {
  link_.SetReadOnly(value);
  UpdateWindowReadOnly();
}

void TwwDBCustomEdit::Loaded() {
  inherited::Loaded();
  UpdateWindowReadOnly();
  SetEditRect();
}

bool TwwDBCustomEdit::Stores(std::string_view property) const {
  if (property == "Picture" && GetPicture().IsMaskFromDataSet()) return HasPictureMask();
  return inherited::Stores(property);
}

bool TwwDBCustomEdit::IsEditBlocked() const {
  const TDataSource* source = DataSource();
  return source && !source->AutoEdit() && source->State() != dsEdit && source->State() != dsInsert;
}

bool TwwDBCustomEdit::IsMemoField() const {
  const auto* blob = dynamic_cast<const TBlobField*>(Field());
  return blob && (blob->DataType() == ftMemo || blob->DataType() == ftOraBlob || blob->DataType() == ftOraClob);
}

bool TwwDBCustomEdit::IsDateEdit() const {
  return Field() ? dynamic_cast<TDateField*>(Field()) != nullptr : unbound_type_ == wwEdtDate;
}

bool TwwDBCustomEdit::IsTimeEdit() const {
  return Field() ? dynamic_cast<TTimeField*>(Field()) != nullptr : unbound_type_ == wwEdtTime;
}

bool TwwDBCustomEdit::IsDateTimeEdit() const {
  return Field() ? dynamic_cast<TDateTimeField*>(Field()) != nullptr : unbound_type_ == wwEdtDateTime;
}

std::string TwwDBCustomEdit::GetDisplayFormat() const {
  if (!display_format_.empty()) return display_format_;
  const auto* number = dynamic_cast<const TNumericField*>(Field());
  return number ? number->DisplayFormat() : "";
}

bool TwwDBCustomEdit::FieldTakesText() const { return DataSource() ? TakesTypingNow(link_) : !ReadOnly(); }

void TwwDBCustomEdit::UpdateWindowReadOnly() { SetWindowReadOnly(!FieldTakesText()); }

bool TwwDBCustomEdit::BeginEdit() {
  if (FieldTakesText()) return true;
  if (!DataSource() || IsEditBlocked()) return false;
  const bool whole = SelLength() == static_cast<int>(EditText().size());
  BeginTyping(link_);
  if (whole) SelectAll();  // what is typed replaces the text, also when a handler has just changed it
  UpdateWindowReadOnly();
  return FieldTakesText();
}

void TwwDBCustomEdit::EditField() { BeginEdit(); }

// --- TwwDBCustomEdit: from the field and back ---------------------------------------------------------------

void TwwDBCustomEdit::DataChange() {
  const TField* field = Field();
  if (!field) {
    field_alignment_ = taLeftJustify;
    SetEditMask("");
    return SetEditText("");
  }
  if (std::exchange(field_alignment_, field->Alignment()) != field->Alignment()) Invalidate();
  SetEditMask(HasPictureMask() ? "" : field->EditMask());
  if ((field->DataType() == ftString || field->DataType() == ftWideString) && !MaxLength()) SetMaxLength(field->Size());
  if (IsMemoField()) return SetText(field->AsString());
  const bool typing = Frame().Focused() && CanTypeInto(link_);
  // A number that the field takes while it is being typed can be typed on as it stands.
  if (typing && FieldTakesText() && Modified() && IsNumber() && TryStrToFloat(Text()) == field->AsFloat()) return;
  if (typing || (IsMasked() && !field->IsNull())) return SetText(field->Text());
  SetEditText(field->DisplayText());
}

void TwwDBCustomEdit::PictureChanged() {
  if (!Field()) return inherited::PictureChanged();
  if (!Modified()) return link_.Reset();
  SetEditMask(HasPictureMask() ? "" : Field()->EditMask());  // what was typed stays
}

void TwwDBCustomEdit::SetModifiedFlag(bool value) {
  const TField* field = Field();
  if (value && field && (ReadOnly() || field->ReadOnly())) return;
  if (value && field && DataSource()->State() != dsBrowse) link_.Modified();
  SetModified(value);
}

void TwwDBCustomEdit::Change() {
  if (!filling_ && !Is(csLoading)) {
    if (!Field() && !Modified()) saved_text_ = Text();  // Escape comes back to what the program has set
    if (Field() ? FieldTakesText() : IsTextTheValue()) SetModifiedFlag(true);
  }
  inherited::Change();
}

void TwwDBCustomEdit::UpdateData() {
  TField* field = Field();
  if (!field || !FieldTakesText()) return;
  EndTyping();
  const std::string misfit = WhyMisfit();
  const bool masked = !Picture().PictureMask().empty();
  const bool passes = !masked || CheckPictureText(TextForMask());
  const bool judged = masked && (!passes || !misfit.empty());
  const auto invalid = judged ? GetOnInvalidValueEvent(field->DataSet()) : TwwInvalidValueEvent();
  if (invalid)
    invalid(field->DataSet(), field);
  else if (!passes)
    ReportInvalidValue(field);
  else if (!misfit.empty())
    DatabaseError(misfit);
  else if (!masked && !IsEmptyMaskTemplate())
    ValidateEdit();
  if (Modified() && WhyMisfit().empty()) WriteText(GetFieldText());
}

namespace {

TDateTime DateOfText(const std::string& text) {
  return IsValidDateText(text) ? TextToDateOrZero(text) : TextToDateTimeOrZero(text);
}

}  // namespace

std::string TwwDBCustomEdit::WhyMisfit() const {
  const TField* field = Field();
  const std::string& text = Text();
  if (text.empty() || !HoldsValue() || (field && (!Modified() || field->OnSetText))) return "";
  if (!IsNumber()) {
    if (!field || IsEmptyMaskTemplate()) return "";
    const bool time = field->DataType() == ftTime;
    // "5/18/202" is not typed to its end.
    const bool fits = IsValidTextForField(*field, text) && (time || DecodeDate(DateOfText(text)).Year >= 1000);
    return fits ? "" : time ? "That is no time." : "That is no date.";
  }
  const std::optional<double> value = TextToNumber(text, GetDisplayFormat());
  if (!value) return "Only a number fits here.";
  const std::string mask = GetPicture().MaskInUse();
  std::string plain = TextForMask();
  if (!mask.empty() && TwwPictureValidator(mask).Picture(plain, false) != pmrComplete)
    return GlobalIntl().PictureMisfit;
  return field ? WhyNotNumber(*field, *value) : "";
}

// A mask has no place for the "$" of an amount.
std::string TwwDBCustomEdit::TextForMask() const {
  const std::optional<double> value = IsNumber() ? TextToNumber(Text(), GetDisplayFormat()) : std::nullopt;
  return value && !Text().empty() ? FloatToStr(*value) : Text();
}

void TwwDBCustomEdit::WriteText(const std::string& text) {
  TField& field = *Field();
  if (IsMemoField()) return field.SetAsString(text);
  if (text.empty()) return field.SetText("");
  if (IsEmptyMaskTemplate()) return field.Clear();
  if (dynamic_cast<TDateTimeField*>(&field) && !field.OnSetText) {
    if (field.DataType() == ftTime) return field.SetAsDateTime(TextToTimeOrZero(text));
    return field.SetAsDateTime(DateOfText(text));
  }
  const std::optional<double> value = IsNumber() ? TextToNumber(text, GetDisplayFormat()) : std::nullopt;
  if (value && !field.OnSetText) {
    const bool fraction = dynamic_cast<TFloatField*>(&field) || dynamic_cast<TBCDField*>(&field);
    return fraction ? field.SetAsFloat(*value) : field.SetValue(std::nearbyint(*value));
  }
  field.SetText(text);
}

void TwwDBCustomEdit::UpdateDataRecord() {
  const bool modified = Modified();
  try {
    link_.UpdateRecord();
  } catch (...) {
    SelectAll();
    if (!Focused() && CanFocus()) SetFocus();
    SetModified(modified);
    throw;
  }
}

void TwwDBCustomEdit::Reset() {
  SetModified(false);  // what was typed goes
  if (Field())
    link_.Reset();
  else
    SetText(saved_text_);
  SelectAll();
  SetModified(false);
  if (OnCheckValue) CheckPictureText(Text());
}

// --- TwwDBCustomEdit: focus ---------------------------------------------------------------------------------

void TwwDBCustomEdit::SetFocusedState(bool value) {
  if (Frame().Focused() == value) return;
  Frame().SetFocused(value);
  if (button_) button_->Place();  // the frame is double with the focus
  if (!DataSource() && value) saved_text_ = Text();
  if (DataSource() && WhyMisfit().empty()) link_.Reset();
}

void TwwDBCustomEdit::Enter() {
  SetEditRect();
  SetFocusedState(true);
  inherited::Enter();
  SetCaretVisible(IsTextEditable());
  if (!IsTextEditable()) SelectAll();
}

void TwwDBCustomEdit::DoEnter() {
  if (!Field()) SetModified(false);
  if (Parent() && Parent()->InheritsFrom("TwwDBGrid")) SelectAll();
  inherited::DoEnter();
}

void TwwDBCustomEdit::Exit() {
  EndTyping();
  const std::string misfit = WhyMisfit();
  if (!misfit.empty()) RefuseInput(*this, misfit);
  if (!misfit.empty() && IsInGrid(*this) && CanFocus()) return SetFocus();  // the next cell needs the edit
  try {
    if (misfit.empty()) UpdateDataRecord();
    inherited::Exit();
  } catch (...) {
    if (!CanFocus()) Frame().SetFocused(false);  // hidden or disabled, it is left all the same
    throw;
  }
  if (invalid_exit_) return;
  SetFocusedState(false);
  SetSelection(0, 0);
  const std::string format = Field() ? "" : GetDisplayFormat();
  if (format.empty() || Text().empty()) return;
  if (const std::optional<double> value = TextToNumber(Text(), format)) SetText(FormatFloat(format, *value));
}

void TwwDBCustomEdit::FocusGained() {
  if (!Frame().Focused()) {  // OnExit came back to it
    SetFocusedState(true);
    SelectAll();
  }
  inherited::FocusGained();
}

void TwwDBCustomEdit::DoExit() {
  inherited::DoExit();
  invalid_exit_ = !IsNumber() && HasPictureMask() && Modified() && !CheckPictureText(Text()) &&
                  !Picture().AllowInvalidExit() && CanFocus();
  if (!invalid_exit_) return;
  SelectAll();
  SetFocus();
  SetModified(true);
  RefuseInput(*this, "This is not complete yet. Escape takes it back.");
}

// --- TwwDBCustomEdit: places ---------------------------------------------------------------------------------

void TwwDBCustomEdit::SetButton(TwwFieldButton& button) {
  button_ = &button;
  SetEditRect();
}

TRect TwwDBCustomEdit::GetEditClientRect() const {
  TRect rect = ClientRect();
  if (button_) rect.Right -= button_->Area();
  return rect;
}

void TwwDBCustomEdit::SetEditRect() {
  if (!button_) return inherited::SetEditRect();
  button_->Place();
  TRect rect = Frame().TextRect(BorderStyle(), button_->Area(), MultiLine());
  rect.Right = std::max(rect.Right, rect.Left + 1);  // an edit may be nothing but its button
  TCustomEdit::SetEditRect(rect);
}

void TwwDBCustomEdit::EnabledChanged() {
  inherited::EnabledChanged();
  if (button_) button_->SetEnabled(Enabled());
}

void TwwDBCustomEdit::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  click_enters_ = !Focused();
  inherited::MouseDown(button, shift, x, y);
}

// The click that brings the focus marks a whole number: else a 2 that is typed over "1" would make 21. It does so when
// the button is let go, since dragging marks a part.
void TwwDBCustomEdit::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (std::exchange(click_enters_, false) && Focused() && IsNumber() && SelLength() == 0) SelectAll();
}

// --- TwwDBCustomEdit: painting ------------------------------------------------------------------------------

void TwwDBCustomEdit::SetUnboundAlignment(TAlignment alignment) {
  unbound_alignment_ = alignment;
  Invalidate();
}

void TwwDBCustomEdit::SetEditAlignment(TwwEditAlignment alignment) {
  edit_alignment_ = alignment;
  SetEditRight(alignment == eaRightAlignEditing);
}

TAlignment TwwDBCustomEdit::GetEffectiveAlignment() const {
  if (IsInDataInspector(*this)) return taLeftJustify;
  return DataSource() ? field_alignment_ : unbound_alignment_;
}

// From right to left texts begin at the right; what stands at the right by itself stays there.
TAlignment TwwDBCustomEdit::PaintedAlignment() const {
  const TAlignment alignment = GetEffectiveAlignment();
  return alignment == taLeftJustify && UseRightToLeftAlignment() ? taRightJustify : alignment;
}

void TwwDBCustomEdit::PaintBorder(TCanvas& canvas) {
  inherited::PaintBorder(canvas);
  if (button_) button_->PaintRim(canvas);
}

void TwwDBCustomEdit::Paint(TCanvas& canvas) {
  if (const TPaintCopy* copy = PaintingCopy()) return PaintCopyText(canvas, *copy);
  if (PaintCurrentCell(*this, Field(), canvas, GetEditClientRect()))
    return DrawEditText(canvas, EditRect(), ShownText());
  canvas.Font.SetColor(Frame().TextColor());
  if (Frame().Focused() && !IsOwnerDraw())
    PaintText(canvas);
  else
    DrawEditText(canvas, EditRect(), ShownText());
  Frame().PaintEdge(canvas);
}

void TwwDBCustomEdit::DrawEditText(TCanvas& canvas, const TRect& rect, const std::string& text) {
  const TAlignment alignment = PaintedAlignment();
  if (alignment == taLeftJustify && !PasswordChar()) return PaintText(canvas);
  TTextFlags flags{tfNoPrefix};
  flags += {WordWrap() ? tfWordBreak : tfSingleLine};
  if (alignment == taRightJustify) flags += {tfRight};
  if (alignment == taRightJustify && !WordWrap()) flags += {tfEndEllipsis};  // an amount keeps its first digits
  if (alignment == taCenter) flags += {tfCenter};
  const int caret = alignment == taRightJustify;  // its room, so that the text stands still when the focus comes
  DrawText(canvas, text, {rect.Left, rect.Top, rect.Right - caret, rect.Bottom}, flags);
}

// Another record's value in a grid's cell: in the grid's colours, over what is there.
void TwwDBCustomEdit::PaintCopyText(TCanvas& canvas, const TPaintCopy& copy) {
  const TField* field = Field();
  std::string text;
  if (copy.Text)
    text = *copy.Text;
  else if (!field)
    text = ShownText();
  else if (!GetMappedDisplayText(field->AsString(), text))
    text = IsMemoField() ? field->AsString() : field->DisplayText();
  if (PasswordChar()) text.assign(text.size(), PasswordChar());
  TRect rect = ClientRect();
  if (copy.CellHeight) rect.Bottom = rect.Top + copy.CellHeight;
  if (IsOwnerDraw()) return DrawEditText(canvas, rect.Shrunk(1), text);
  TCellTextOptions options{ctTransparent};
  if (WordWrap()) options += {ctWordWrap};
  const TPoint origin = TwwEditFrame::CellTextOrigin(*this);
  DrawAlignedText(canvas, rect, origin.X, origin.Y, text, PaintedAlignment(), options);
}

// --- TwwDBCustomEdit: keys ----------------------------------------------------------------------------------

// Escape takes back what was typed; the next one is the dialog's.
bool TwwDBCustomEdit::ChildKey(int key, TShiftState shift) {
  const bool typed = Modified() && (Field() || !IsTextTheValue() || Text() != saved_text_);
  if (key == VK_ESCAPE && shift.Empty() && typed) return false;
  if (key == VK_RETURN && shift.Has(ssCtrl)) return TWinControl::ChildKey(key, shift);
  return inherited::ChildKey(key, shift);
}

// Keys that leave a cell do not get here: the grid takes them.
void TwwDBCustomEdit::KeyDown(int& key, TShiftState shift) {
  if (IsInGrid(*this)) {
    Parent()->OnKeyDown(Parent(), key, shift);
    if (key == VK_F2 && IsTextEditable()) SetSelection(-1, 0);
  }
  inherited::KeyDown(key, shift);
  const bool changes =
      (key == VK_DELETE && (!shift.Has(ssShift) || SelLength())) || (key == VK_INSERT && shift.Has(ssShift));
  if (!changes || BeginEdit()) return;
  key = 0;
  Beep();
}

// Why a character has no place in the field; empty: it has. Other texts than the field's are not its business.
std::string TwwDBCustomEdit::WhyNot(char typed) {
  const TField* field = Field();
  std::string mapped;
  return !field || !IsTextCharacter(typed) || GetMappedDisplayText("", mapped) ? "" : WhyNotTyped(*field, typed);
}

void TwwDBCustomEdit::KeyPress(char& key) {
  if (IsInGrid(*this)) Parent()->OnKeyPress(Parent(), key);
  if (key == VK_TAB) key = 0;
  if (!key) return;

  const bool changes = IsTextCharacter(key) || key == VK_BACK || key == 127 || (key == VK_RETURN && WantReturns());
  if (changes && (IsEditBlocked() || ReadOnly())) {
    key = 0;
    return Beep();
  }
  const bool fills = HasPictureMask() && Picture().AutoFill();
  if (key == ' ' && auto_fill_date_ && !fills && !ShiftState().Has(ssCtrl) && AutoFillDateTime()) {
    key = 0;
    if (OnCheckValue) CheckPictureText(Text());
    return;
  }

  // First what the field cannot hold at all: a mask may let more pass.
  auto refused = [&] {
    const std::string reason = WhyNot(key);
    if (reason.empty()) return false;
    key = 0;
    RefuseInput(*this, reason);
    return true;
  };
  if (HasPictureMask() && refused()) return;
  inherited::KeyPress(key);
  if (PictureKeyHandled) return SetModifiedFlag(true);
  if (!key || refused()) return;
  if (key == VK_ESCAPE) {
    key = 0;
    Reset();
    if (Parent() && Parent()->InheritsFrom("TwwCustomDBGrid") && Parent()->CanFocus()) Parent()->SetFocus();
    return;
  }
  if (!changes) return;
  if (!BeginEdit()) {
    key = 0;
    return Beep();
  }
  if (!IsTextEditable()) key = 0;
}

void TwwDBCustomEdit::CharAction(char character) {
  const bool full = MaxTyped() > 0 && static_cast<int>(EditText().size()) - SelLength() >= MaxTyped();
  if (!IsTextCharacter(character) || !full || WindowReadOnly()) return inherited::CharAction(character);
  RefuseInput(*this, WhyNotLonger(MaxLength()));
}

// --- TwwDBCustomEdit: numbers -------------------------------------------------------------------------------

bool TwwDBCustomEdit::IsNumber() const {
  std::string mapped;
  if (!IsTextEditable() || const_cast<TwwDBCustomEdit*>(this)->GetMappedDisplayText("", mapped)) return false;
  return Field() ? dynamic_cast<const TNumericField*>(Field()) != nullptr : !GetDisplayFormat().empty();
}

// --- TwwDBCustomEdit: clipboard -----------------------------------------------------------------------------

void TwwDBCustomEdit::DoCut() {
  if (!SelLength() || PasswordChar() || !BeginEdit()) return;
  inherited::DoCut();
  if (OnCheckValue) CheckPictureText(Text());
}

void TwwDBCustomEdit::DoUndo() {
  if (!CanUndo() || !BeginEdit()) return;
  inherited::DoUndo();
}

std::string TwwDBCustomEdit::WhyNotPaste(const std::string& pasted) {
  if (const std::string reason = WhyNotPasted(IsNumber() ? Field() : nullptr); !reason.empty()) return reason;
  for (const char c : pasted)
    if (const std::string reason = WhyNot(c); !reason.empty()) return reason;
  std::string whole = EditText();
  whole.replace(static_cast<std::size_t>(SelStart()), static_cast<std::size_t>(SelLength()), pasted);
  if (MaxTyped() > 0 && static_cast<int>(whole.size()) > MaxTyped()) return WhyNotLonger(MaxTyped());
  if (!HasPictureMask() || IsNumber() ||
      TwwPictureValidator(GetPicture().MaskInUse()).Picture(whole, false) != pmrError)
    return "";
  return "That text does not fit here.";
}

// All of the text or nothing: a cut or garbled one would be stored unnoticed.
void TwwDBCustomEdit::DoPaste() {
  if (!BeginEdit()) return Beep();
  const std::optional<std::string> text = IsMasked() ? std::nullopt : PastedText();
  if (text)
    if (const std::string reason = WhyNotPaste(*text); !reason.empty()) return RefuseInput(*this, reason);
  inherited::DoPaste();
  if (HasPictureMask()) ApplyPictureToText();
  if (OnCheckValue) CheckPictureText(Text());
}

// --- TwwDBCustomEdit: a blank completes dates and times -----------------------------------------------------

namespace {

int Count(std::string_view text, char c) { return static_cast<int>(std::count(text.begin(), text.end(), c)); }

// The date and time of this moment, part by part, behind what stands there.
class TDateCompleter {
 public:
  TDateCompleter(std::string text, bool date_only, bool time_only)
      : text_(std::move(text)), date_only_(date_only), time_only_(time_only) {}

  std::string Next() {
    const char separator = Locale().DateSeparator;
    const bool date_done = Count(text_, separator) >= 2 && !text_.ends_with(separator);
    const int end = static_cast<int>(text_.size());
    if (time_only_) {
      AddTime(text_.empty() ? dpHour : GetDateTimeFieldAtPos(end, text_, true));
    } else if (text_.empty()) {
      constexpr TDateTimePart first[] = {dpMonth, dpDay, dpYear};
      AddDate(first[GetDateOrder(Locale().ShortDateFormat)]);
    } else if (!date_done && !text_.ends_with(separator)) {
      text_ += separator;
    } else {
      const TDateTimePart part = GetDateTimeFieldAtPos(end, text_, false);
      if (!date_done)
        AddDate(part);
      else if (!date_only_)
        AddTime(part < dpHour ? dpHour : part);
    }
    return text_;
  }

 private:
  void AddDate(TDateTimePart part) {
    const std::string format = LowerCase(Locale().ShortDateFormat);
    auto has = [&](const char* letters) { return format.find(letters) != std::string::npos; };
    const std::string wanted = part == dpDay     ? has("dd") ? "dd" : "d"
                               : part == dpMonth ? has("mm") ? "mm" : "m"
                               : has("yyyy")     ? "yyyy"
                                                 : "yy";
    text_ += FormatDateTime(wanted, now_);
    if (Count(text_, Locale().DateSeparator) < 2) text_ += Locale().DateSeparator;
  }

  void AddTime(TDateTimePart part) {
    const TLocale& locale = Locale();
    const char separator = locale.TimeSeparator;
    const bool halves = !locale.TimeAMString.empty();
    const std::size_t time_start = time_only_ ? 0 : text_.find(' ') + 1;  // 0: there is none yet
    const std::string time = time_only_ || time_start ? text_.substr(time_start) : "";
    const bool time_done = Count(time, separator) >= 2 && !time.ends_with(separator);
    for (const std::string& half : {locale.TimeAMString, locale.TimePMString})
      if (halves && LowerCase(time).find(LowerCase(half[0])) != std::string::npos) return;
    if (!halves && time_done) return;
    if (time_done) part = dpAMPM;

    if (part == dpHour) {
      if (!time_only_ && !text_.ends_with(' ')) {
        text_ += ' ';
        return;
      }
      text_ += FormatDateTime(halves ? "h am/pm" : "h", now_).substr(0, 2);
      while (text_.ends_with(' ')) text_.pop_back();
      text_ += separator;
    } else if (part == dpMinute) {
      text_ += text_.ends_with(separator) ? FormatDateTime("nn", now_) + separator : std::string(1, separator);
    } else if (part == dpSecond) {
      text_ += text_.ends_with(separator) ? FormatDateTime("ss", now_) : std::string(1, separator);
    } else {
      if (!text_.ends_with(' ')) text_ += ' ';
      text_ += now_ - std::floor(now_) < 0.5 ? locale.TimeAMString : locale.TimePMString;
    }
  }

  std::string text_;
  TDateTime now_ = Now();
  bool date_only_, time_only_;
};

}  // namespace

// False: the blank is an ordinary character here.
bool TwwDBCustomEdit::AutoFillDateTime() {
  if (!IsDateEdit() && !IsTimeEdit() && !IsDateTimeEdit()) return false;
  const int length = static_cast<int>(EditText().size());
  const bool all = SelLength() == length;
  if (!all && SelStart() + SelLength() != length) return false;
  if (!BeginEdit()) return false;
  const std::string before = EditText();
  const std::string text = TDateCompleter(all ? "" : before, IsDateEdit(), IsTimeEdit()).Next();
  if (text == before) return true;
  ReplaceText(text);
  // The half of the day is marked: whoever types a time as it is shown goes on over it.
  for (const std::string& half : {Locale().TimeAMString, Locale().TimePMString})
    if (!half.empty() && text.ends_with(half))
      SetSelection(static_cast<int>(text.size()), static_cast<int>(text.size() - half.size()));
  SetModifiedFlag(true);
  return true;
}
