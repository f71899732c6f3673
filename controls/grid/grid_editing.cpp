// From the in-cell editor to the field and back.
#include <cmath>

#include "controls/grid/data_grid.h"
#include "controls/grid/inplace_edit.h"
#include "controls/services/date_text.h"
#include "controls/services/field_texts.h"
#include "controls/services/intl.h"
#include "controls/services/picture_input.h"
#include "controls/services/picture_mask.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/locale.h"

namespace {

// Inlined, GCC 12 takes the event's counted reference for one that is gone.
[[gnu::noinline]] void Fire(const TwwInvalidValueEvent& event, TField& field) { event(field.DataSet(), &field); }

}  // namespace

TInplaceEdit* TwwCustomDBGrid::CreateEditor() { return new TwwInplaceEdit(*this); }

bool TwwCustomDBGrid::CanEditShow() const {
  const TField* field = GetCurrentField();  // a BLOB is no text that fits into a cell
  if (control_options_.Has(ecoDisableEditorIfReadOnly) && GetColumn(GetCurrentDataCol()).ReadOnly()) return false;
  return inherited::CanEditShow() && link_.Active() && field && !dynamic_cast<const TBlobField*>(field) &&
         !UsesCellControl(Col(), Row());
}

void TwwCustomDBGrid::ShowCellEditor() { ShowEditor(); }

// --- What the editor asks ----------------------------------------------------------------------------------

bool TwwCustomDBGrid::CanEditAcceptKey(char key) {
  const TField* field = GetCurrentField();
  return link_.Active() && field && WhyNotTyped(*field, key).empty();
}

int TwwCustomDBGrid::GetEditLimit() {
  const auto* field = dynamic_cast<const TStringField*>(GetCurrentField());
  return field ? field->Size() : 0;
}

std::string TwwCustomDBGrid::GetEditMask(int col, int) {
  const TField* field = Fields(col - IndicatorOffset());
  return link_.Active() && field ? field->EditMask() : std::string();
}

std::string TwwCustomDBGrid::GetEditText(int col, int) {
  const TField* field = Fields(col - IndicatorOffset());
  if (link_.Modified() && field == typed_field_.Get()) return edit_text_;  // under way, though its editor was closed
  return edit_text_ = link_.Active() && field ? field->EditText() : std::string();
}

void TwwCustomDBGrid::SetEditText(int, int, const std::string& text) { edit_text_ = text; }

bool TwwCustomDBGrid::BeginEdit(int data_col) {
  TField* field = Fields(data_col);
  if (read_only_ || !link_.Active() || link_.ReadOnly() || !field) return false;
  const TDataSet& dataset = *link_.DataSet();
  if (!key_options_.Has(dgAllowInsert) && dataset.IsEmpty() && dataset.State() == dsBrowse) return false;
  const bool computed = edit_calculated_ && IsCalculatedOrLookupField(*field) && !field->ReadOnly();
  if ((!field->CanModify() && !computed) || GetColumn(data_col).ReadOnly()) return false;
  const TUndisturbed still(this, Rearrangements());
  return link_.Edit() && still;
}

bool TwwCustomDBGrid::CanEditModify() {
  TInplaceEdit* editor = InplaceEditor();
  const bool open = editor && editor->Visible();
  const std::string text = open ? editor->EditText() : "";
  const int start = open ? editor->SelStart() : 0, length = open ? editor->SelLength() : 0;
  if (!BeginEdit(GetCurrentDataCol())) return false;
  // Where the record was read anew for it, it may stand in another row, and all of its text is marked.
  if (open && !editor->Visible()) ShowEditor();
  if (open && length == static_cast<int>(text.size())) editor->SelectAll();  // also when it has just got another one
  if (open && length != editor->SelLength() && editor->EditText() == text) editor->SetSelection(start, start + length);
  typed_field_ = GetCurrentField();
  link_.SetModified(true);
  return true;
}

// --- What it gives back ------------------------------------------------------------------------------------

void TwwCustomDBGrid::ReportInvalidValue(TField* field) { GlobalIntl().PictureValidationError(this, field); }

void TwwCustomDBGrid::TellInvalid(TField& field) {
  const auto invalid = GetOnInvalidValueEvent(field.DataSet());
  invalid ? Fire(invalid, field) : ReportInvalidValue(&field);
}

void TwwCustomDBGrid::UpdateFieldFromEditor() {
  TField* field = typed_field_.Get();  // its column may have moved meanwhile
  if (!field) return;
  auto* editor = dynamic_cast<TwwInplaceEdit*>(InplaceEditor());
  if (editor && editor->Visible()) editor->ValidateEdit();
  if (!typed_field_) return;
  if (editor && editor->UsesPictureMask() && !IsValidPictureText(editor->Picture().Mask, edit_text_)) {
    return TellInvalid(*field);
  }
  WriteText(*field, edit_text_);
}

// Before the program changes the columns: a text belongs to the one that it was typed into. What cannot be written is
// told, and gives place to the old value.
void TwwCustomDBGrid::WriteTyped() {
  if (!link_.Editing()) return;
  link_.DataSet()->WriteTyped();
  link_.SetModified(false);
}

void TwwCustomDBGrid::WriteText(TField& field, const std::string& text) {
  if (text.empty() || field.OnSetText) return field.SetEditText(text);
  if (dynamic_cast<TDateTimeField*>(&field)) {
    const bool is_time = field.DataType() == ftDateTime && IsValidTimeText(text);  // alone, it fits there, too
    const std::string misfit = is_time ? "" : WhyNotMoment(field, text);
    if (!misfit.empty()) DatabaseError(misfit);
    if (field.DataType() == ftTime) return field.SetAsDateTime(TextToTimeOrZero(text));  // "16.05.00" is a date, too
    const auto date = IsValidDateText(text) ? ScanDateText(text, GlobalIntl().DefaultEpochYear()) : std::nullopt;
    if (date) return field.SetAsDateTime(*date);
  }
  const auto* number = dynamic_cast<const TNumericField*>(&field);
  if (number && !KeepsAllDigits(field, text)) {
    const auto value = TextToNumber(text, number->DisplayFormat());
    const std::string misfit = value ? WhyNotNumber(field, *value) : "";
    if (!misfit.empty()) DatabaseError(misfit);
    const bool whole = dynamic_cast<const TIntegerField*>(&field) != nullptr;
    if (value) return whole ? field.SetEditText(FloatToStr(*value)) : field.SetAsFloat(*value);
  }
  field.SetEditText(text);
}
