// How the list of a lookup combo opens and closes.
#include <exception>

#include "controls/edit/lookup_combo.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "platform/core/meanwhile.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"
#include "platform/widgets/dialogs.h"

// --- Opening ------------------------------------------------------------------------------------------------

void TwwDBCustomLookupCombo::DropDown() {
  if (IsDroppedDown() || opening_) return;
  const TBusy busy(this);
  TMeanwhile opening(opening_, true);
  OnBeforeDropDown(this);
  if (Is(csDestroying)) return;
  TDataSet* table = LookupTable();
  if (!table) {
    MessageDlg("No lookup table specified!", mtWarning, {mrOk});
    return;
  }
  if (table->InheritsFrom("TwwQuery") && table->GetDataSource()) EditField();  // that may make it ask anew
  PrepareTable();
  const auto has_records = [this] { return LookupTable() && !LookupTable()->IsEmpty(); };
  const bool had_records = has_records();
  OnDropDown(this);
  if (Is(csDestroying) || !list_.KeyField()) return;
  if (!had_records && has_records()) {     // the handler has opened or filled it
    if (IsTyped()) text_state_ = ltTyped;  // it is searched for again
    PrepareTable();
  }

  list_.Font() = Font();
  list_.SetColor(grid_options_.Color());
  list_.SetBiDiMode(BiDiMode());
  list_.SetTitleLines(grid_options_.TitleLines());
  list_.SetTitleAlignment(grid_options_.TitleAlignment());
  const TPoint corner = ClientToScreen({0, 0}) - ClientArea().TopLeft();
  const TRect area = Screen().AreaAt(corner);
  const int right = corner.X + Width();
  const bool grows_left = drop_down_alignment_ == taRightJustify;
  const int room = grows_left ? right - area.Left : area.Right - corner.X;
  list_.Fit(std::max(drop_down_count_, 1), drop_down_width_, Width(), room);
  opened_with_ = list_.Chosen();
  drop_down_.Show(list_);
  if (grows_left) list_.SetLeft(right - list_.Width());
  list_.TellChosen();
  SetCaretVisible(true);
  if (!IsTyped()) SelectAll();
  Invalidate();
}

// Its record, its order and its columns. A search of the program's may open it.
void TwwDBCustomLookupCombo::PrepareTable() {
  search_.RememberPlace();
  if (IsTyped())
    SearchTypedText();
  else if (!list_.LocateLookupRecord() && DataSource() && list_.IsDataSetActive())
    LookupTable()->First();
  if (!list_.KeyField()) return;
  search_.ShowInOrder();
  if (!UseTFields() || Selected().Count() == 0) return;
  try {
    ApplySelectedToFields(*LookupTable(), Selected());
  } catch (const EConvertError&) {  // a width that is no number: the fields stay as they are
  }
}

// --- Closing ------------------------------------------------------------------------------------------------

void TwwDBCustomLookupCombo::CloseUp(bool accept) {
  if (!IsDroppedDown() || closing_) return;
  const TMeanwhile closing(closing_, true);
  if (accept) SearchTypedText();  // while the list can still mark the record
  if (Capture() == &list_) SetCapture(nullptr);
  drop_down_.Hide();
  SetCaretVisible(IsTextEditable());
  Invalidate();
  search_.ShowAllRecords();

  if (accept && navigator_ && !IsTyped() && list_.IsDataSetActive())
    list_.SetChosen(list_.ActiveRecord());  // what is in view
  if (accept && !TakeTyped()) return search_.ReturnToPlace();
  const TwwLookupRecord chosen = list_.Chosen();
  const bool changed = accept && chosen != saved_ && TakeAndWrite(chosen);
  const bool refused = accept && text_state_ == ltRefused;
  if (refused && !leaving_) RefuseInput(*this, WhyMisfit());  // else Exit tells
  if (!changed && !refused) Restore();
  if (accept) {
    search_.KeepNewPlace();
    list_.LocateLookupRecord();  // it may have been scrolled away
  } else {
    search_.ReturnToPlace();
  }
  if (Focused()) SelectAll();
  OnCloseUp(this, LookupTable(), DataSource() ? DataSource()->DataSet() : nullptr, DataSource() ? changed : accept);
}

// False: the field must not change, and nothing has.
bool TwwDBCustomLookupCombo::TakeAndWrite(const TwwLookupRecord& record) {
  try {
    if (!Take(record)) return false;
  } catch (...) {  // somebody else may hold the record
    Restore();
    throw;
  }
  if (!DataSource()) saved_ = record;
  if (DataSource() && leaving_) return true;  // Exit writes it
  UpdateDataRecord();
  SetModified(false);
  return true;
}

void TwwDBCustomLookupCombo::ChooseInDialog(const std::function<bool(const std::string&)>& dialog) {
  if (in_dialog_) return;
  const TBusy busy(this);
  const TMeanwhile in_dialog(in_dialog_, true);
  const bool by_typing = IsTyped() && auto_drop_down_;
  search_.RememberPlace();
  list_.LocateLookupRecord();
  search_.ShowInOrder();
  bool accept = false;
  std::exception_ptr failure;  // of a handler of the dialog, which then ends like a cancelled one
  try {
    accept = dialog(by_typing ? Text() : std::string()) && list_.KeyField() && !LookupTable()->IsEmpty();
  } catch (...) {
    failure = std::current_exception();
  }
  if (!Is(csDestroying)) EndDialog(accept, by_typing);
  if (failure) std::rethrow_exception(failure);
}

void TwwDBCustomLookupCombo::EndDialog(bool accept, bool by_typing) {
  search_.ShowAllRecords();
  const TwwLookupRecord chosen = list_.ActiveRecord();
  const bool other = chosen.Keys != saved_.Keys;
  const bool changed = accept && other && TakeAndWrite(chosen);
  if (accept && !other) saved_ = chosen;  // it may have got another name there
  if (!changed && (accept || (by_typing && style_ == csDropDownList))) Restore();
  if (accept)
    search_.KeepNewPlace();
  else
    search_.ReturnToPlace();
  if (Focused() && IsTextEditable()) SelectAll();
  const bool linked = Field() && IsCalculatedOrLookupField(*Field());
  OnCloseUp(this, LookupTable(), DataSource() ? DataSource()->DataSet() : nullptr, linked ? changed : accept);
}

// The user has gone on to another row.
void TwwDBCustomLookupCombo::ListClick() {
  if (!IsDroppedDown() || !DataSource() || FieldTakesText()) Take(TwwLookupRecord(list_.Chosen()));
}

void TwwDBCustomLookupCombo::CancelMode(TControl* sender) {
  if (!drop_down_.Owns(sender)) CloseUp(true);
  inherited::CancelMode(sender);
}

// --- Mouse --------------------------------------------------------------------------------------------------

bool TwwDBCustomLookupCombo::DragChooses() {
  if (!drop_down_.DragHasBegun()) return false;
  if (list_.ChooseAt(CursorPos())) return true;
  if (list_.Chosen() == opened_with_) return false;
  list_.SetChosen(opened_with_);  // gone through the list, and out of it again
  list_.LocateLookupRecord();
  ListClick();
  return false;
}

bool TwwDBCustomLookupCombo::MouseWheel(TShiftState shift, int notches, TPoint screen) {
  if (!IsDroppedDown()) return inherited::MouseWheel(shift, notches, screen);
  for (int i = 0; i < std::abs(notches); ++i) GoOn(notches > 0 ? VK_UP : VK_DOWN);
  return true;
}
