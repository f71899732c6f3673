#include "controls/edit/db_edit.h"

#include <cmath>

#include "controls/edit/date_completion.h"
#include "controls/services/component_places.h"
#include "controls/services/date_text.h"
#include "controls/services/field_texts.h"
#include "controls/services/picture_mask.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/graphics/text.h"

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

// --- TwwDBCustomEdit: binding -------------------------------------------------------------------------------

TwwDBCustomEdit::TwwDBCustomEdit(TComponent* owner) : TwwCustomMaskEdit(owner) {
  link_.OnDataChange = {this, &TwwDBCustomEdit::LinkDataChange};
  link_.OnEditingChange = [this](TObject*) { UpdateWindowReadOnly(); };
  link_.OnUpdateData = [this](TObject*) { UpdateData(); };
  FocusWhenAsked(link_, *this);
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
  if (passes && misfit.empty()) {
    if (!masked && !IsEmptyMaskTemplate()) ValidateEdit();
  } else if (const auto invalid = masked ? GetOnInvalidValueEvent(field->DataSet()) : TwwInvalidValueEvent()) {
    invalid(field->DataSet(), field);
  } else if (!passes) {
    ReportInvalidValue(field);
  } else {
    DatabaseError(misfit);
  }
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
  if (!IsNumber()) return field && !IsEmptyMaskTemplate() ? WhyNotMoment(*field, text) : "";
  const std::optional<double> value = TextToNumber(text, GetDisplayFormat());
  if (!value) return "Only a number fits here.";
  if (!MatchesPicture(TextForMask())) return GlobalIntl().PictureMisfit;
  return field && !KeepsAllDigits(*field, text) ? WhyNotNumber(*field, *value) : "";
}

// A mask has no place for the "$" of an amount.
std::string TwwDBCustomEdit::TextForMask() const {
  if (Field() && KeepsAllDigits(*Field(), Text())) return Text();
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
  if (value && !field.OnSetText && !KeepsAllDigits(field, text)) {
    const bool fraction = dynamic_cast<TFloatField*>(&field) || dynamic_cast<TBCDField*>(&field);
    return fraction ? field.SetAsFloat(*value) : field.SetValue(std::nearbyint(*value));
  }
  field.SetText(text);
}

void TwwDBCustomEdit::UpdateDataRecord() { WriteTyped(*this, link_); }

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
  ShowFocused(value);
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
  if (!LeaveField(*this, link_, [this] { inherited::Exit(); }) || invalid_exit_) return;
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

// --- TwwDBCustomEdit: mouse ---------------------------------------------------------------------------------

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
  const TAlignment alignment = PaintedAlignment(GetEffectiveAlignment());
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
  IsOwnerDraw() ? DrawEditText(canvas, CellRect().Shrunk(1), text)
                : PaintCellText(canvas, text, GetEffectiveAlignment());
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

  const bool changes =
      IsTextCharacter(key) || key == VK_BACK || key == BackByWord || (key == VK_RETURN && WantReturns());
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
    const bool looks_empty = key == ' ' && IsNumber() && SelStart() == 0;
    const std::string reason = looks_empty ? "Only a number fits here." : WhyNot(key);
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
  // An amount may come with its currency, of which no letter could be typed.
  for (const char c : ::ReplaceText(pasted, Locale().CurrencyString, ""))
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

// False: the blank is an ordinary character here.
bool TwwDBCustomEdit::AutoFillDateTime() {
  const bool date = IsDateEdit() || unbound_type_ == wwEdtDate;  // a field of texts may hold dates, too
  const bool time = IsTimeEdit() || unbound_type_ == wwEdtTime;
  if (!date && !time && !IsDateTimeEdit() && unbound_type_ != wwEdtDateTime) return false;
  const int length = static_cast<int>(EditText().size());
  const bool all = SelLength() == length;
  if (!all && SelStart() + SelLength() != length) return false;
  if (!BeginEdit()) return false;
  const std::string before = EditText();
  const std::string text = CompleteDateTime(all ? "" : before, date, time);
  if (text == before) return true;
  ReplaceText(text);
  // The half of the day is marked: whoever types a time as it is shown goes on over it.
  for (const std::string& half : {Locale().TimeAMString, Locale().TimePMString})
    if (!half.empty() && text.ends_with(half))
      SetSelection(static_cast<int>(text.size()), static_cast<int>(text.size() - half.size()));
  SetModifiedFlag(true);
  return true;
}
