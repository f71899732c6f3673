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
  if (InList()) return;
  const TBusy busy(this);
  const TMeanwhile opening(in_list_, true);
  OnBeforeDropDown(this);
  if (Is(csDestroying)) return;
  TDataSet* table = LookupTable();
  if (!table) {
    MessageDlg("No lookup table specified!", mtWarning, {mrOk});
    return;
  }
  if (table->InheritsFrom("TwwQuery") && table->GetDataSource()) EditField();  // that may make it ask anew
  const TPlace place = IsTyped() ? value_.Place : PlaceNow();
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
  value_.Place = place;  // not before: a handler may have raised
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

void TwwDBCustomLookupCombo::CloseUp(bool accept) { Close(accept, false); }

// `leaving`: Exit follows, which writes the field and tells what does not fit.
void TwwDBCustomLookupCombo::Close(bool accept, bool leaving) {
  if (!IsDroppedDown()) return;
  if (Capture() == &list_) SetCapture(nullptr);
  {
    const TMeanwhile closing(in_list_, true);
    drop_down_.Hide();  // first: a search may be slow, or ask something in a dialog
    if (accept) SearchTypedText();
  }
  SetCaretVisible(IsTextEditable());
  Invalidate();
  search_.ShowAllRecords();

  if (accept && navigator_ && !IsTyped() && list_.IsDataSetActive())
    list_.SetChosen(list_.ActiveRecord());  // what is in view
  if (accept && !TakeTyped()) return;
  const bool taken = accept && MakeValue(list_.Chosen(), leaving);
  const bool refused = accept && text_state_ == ltRefused;
  if (refused && !leaving) RefuseInput(*this, WhyMisfit());
  if (!taken && !refused) Restore();
  if (accept) list_.LocateLookupRecord();  // it may have been scrolled away
  if (Focused()) SelectAll();
  OnCloseUp(this, LookupTable(), DataSource() ? DataSource()->DataSet() : nullptr, DataSource() ? taken : accept);
}

// False: it was the value already, or the field must not change.
bool TwwDBCustomLookupCombo::MakeValue(TwwLookupRecord choice, bool leaving) {
  if (choice == value_.Record || (DataSource() && choice.Keys == value_.Record.Keys)) {  // or only its name is new
    value_ = {choice};
    return false;
  }
  try {
    if (!Take(choice)) return false;
  } catch (...) {  // somebody else may hold the record
    Restore();
    throw;
  }
  if (!DataSource()) value_ = {choice};
  if (DataSource() && leaving) return true;
  UpdateDataRecord();
  SetModified(false);
  return true;
}

void TwwDBCustomLookupCombo::ChooseInDialog(const std::function<bool(const std::string&)>& dialog) {
  if (search_.UnderWay()) return;
  const TBusy busy(this);
  const bool by_typing = IsTyped() && auto_drop_down_;
  if (!IsTyped()) value_.Place = PlaceNow();
  list_.LocateLookupRecord();
  search_.ShowInOrder();
  bool accept = false;
  std::exception_ptr failure;  // of a handler of the dialog, which then ends like a cancelled one
  try {
    search_.Unheard([&] { accept = dialog(by_typing ? Text() : std::string()); });
    accept = accept && list_.KeyField() && !LookupTable()->IsEmpty();
  } catch (...) {
    failure = std::current_exception();
  }
  if (!Is(csDestroying)) EndDialog(accept, by_typing);
  if (failure) std::rethrow_exception(failure);
}

void TwwDBCustomLookupCombo::EndDialog(bool accept, bool by_typing) {
  search_.ShowAllRecords();
  const bool taken = accept && MakeValue(list_.ActiveRecord());
  if (!taken && (accept || (by_typing && style_ == csDropDownList)))
    Restore();
  else if (!accept)
    ReturnToPlace();
  if (Focused() && IsTextEditable()) SelectAll();
  const bool linked = Field() && IsCalculatedOrLookupField(*Field());
  OnCloseUp(this, LookupTable(), DataSource() ? DataSource()->DataSet() : nullptr, linked ? taken : accept);
}

// The user has gone on to another row.
void TwwDBCustomLookupCombo::ListClick() {
  if (!IsDroppedDown() || !DataSource() || FieldTakesText()) return void(Take(list_.Chosen()));
  SetText(list_.Chosen().Display);  // looking through the list begins no editing
  SelectAll();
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
