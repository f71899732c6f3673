// What keys do in a grid, and in the controls over its cells.
#include "controls/grid/grid_keys.h"

#include "controls/grid/data_grid.h"
#include "controls/services/cell_control.h"
#include "controls/services/painting_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"
#include "platform/widgets/dialogs.h"

// --- Columns -----------------------------------------------------------------------------------------------

void TwwCustomDBGrid::SetCurrentCol(int col) {
  if (options_.Has(dgFixedEditable) && col < TCustomGrid::FixedCols())
    MoveColRow(col, Row(), true, false);
  else
    SetCol(col);
}

void TwwCustomDBGrid::MoveToDataCol(int data_col) {
  UpdateData();
  const int offset = IndicatorOffset(), first = options_.Has(dgFixedEditable) ? 0 : TCustomGrid::FixedCols() - offset;
  data_col = std::max(std::clamp(data_col, 0, std::max(FieldCount() - 1, 0)), first);
  if (data_col == GetCurrentDataCol() || data_col + offset >= ColCount()) return;
  if (!leaving_col_) {
    TMeanwhile leaving(leaving_col_, true);
    const int before = Col();
    DoColExit();
    if (Col() != before) return;  // the handler has moved on
  }
  HideCustomControl();
  HideEditor();
  SetCurrentCol(data_col + offset);
  if (options_.Has(dgAlwaysShowEditor) && !wrapping_) ShowCellEditor();
  last_entered_col_ = Col();
  DoColEnter();
}

bool TwwCustomDBGrid::SelectColumnOfField(const TField& field) {
  for (int i = 0; i < FieldCount(); ++i) {
    if (Fields(i) != &field) continue;
    MoveToDataCol(i);
    return true;
  }
  return false;
}

// To the next cell that Tab stops at, in the next record after the last one.
void TwwCustomDBGrid::TabMove(bool forward) {
  const int offset = IndicatorOffset(), last = FieldCount() - 1, start = GetCurrentDataCol();
  const int first = options_.Has(dgFixedEditable) ? 0 : TCustomGrid::FixedCols() - offset;
  if (last < first) return;
  for (int col = start, tried = first; tried <= last; ++tried) {
    col += forward ? 1 : -1;
    if (col > last || col < first) {
      HideCustomControl();
      if (options_.Has(dgTabExitsOnLastCol)) {
        if (TCustomForm* form = ParentForm(this)) form->SelectNext(this, forward);
        return;
      }
      TMeanwhile wrapping(wrapping_, true);
      forward ? MoveToNextRecord() : MoveToPriorRecord();
      col = forward ? first : last;
      if (!link_.Active()) return;
    }
    if (col == start) return;
    if (!TabStops(offset + col)) continue;
    const bool fixed_too = options_.Has(dgFixedEditable) && TCustomGrid::FixedCols() > offset;
    if (fixed_too && forward && offset + col == TCustomGrid::FixedCols()) col = LeftCol() - offset;  // what one sees
    MoveToDataCol(col);
    if (fixed_too && Col() < TCustomGrid::FixedCols()) SetLeftCol(TCustomGrid::FixedCols());
    return;
  }
}

// --- Keys --------------------------------------------------------------------------------------------------

bool TwwCustomDBGrid::ChildKey(int key, TShiftState shift) {
  const bool plain = !shift.Has(ssCtrl) && !shift.Has(ssAlt);
  const bool record_under_way =
      link_.Active() && (link_.DataSet()->State() == dsEdit || link_.DataSet()->State() == dsInsert);
  const bool editing = (InplaceEditor() && InplaceEditor()->Visible()) || CustomControlVisible();
  if (key >= VK_LEFT && key <= VK_DOWN && !shift.Has(ssAlt)) return false;
  if (key == VK_TAB && plain && options_.Has(dgTabs) && !options_.Has(dgRowSelect)) return false;
  if (key == VK_RETURN && plain && (key_options_.Has(dgEnterToTab) || (editing && CanEditGrid()))) return false;
  if (key == VK_ESCAPE && record_under_way && CanEditGrid()) return false;
  return TWinControl::ChildKey(key, shift);
}

void TwwCustomDBGrid::KeyAction(int key, TShiftState shift) {
  if (!link_.Active() || !CanGridAcceptKey(key, shift)) return;
  TDataSet& dataset = *link_.DataSet();
  const bool whole_row = options_.Has(dgRowSelect), lines = whole_row || FieldCount() == 1;
  const int page = std::max(RowsThatFit(), 1);
  if ((key == VK_PRIOR || key == VK_NEXT || key == VK_UP || key == VK_DOWN) && !AcquireFocus()) return;

  if (!shift.Has(ssCtrl) && UseRightToLeftAlignment())
    key = key == VK_LEFT ? VK_RIGHT : key == VK_RIGHT ? VK_LEFT : key;
  if (shift.Has(ssCtrl)) {
    switch (key) {
      case VK_PRIOR:
      case VK_UP: return void(dataset.MoveBy(-link_.ActiveRecord()));
      case VK_NEXT:
      case VK_DOWN: return void(dataset.MoveBy(link_.RecordCount() - link_.ActiveRecord() - 1));
      case VK_HOME: return dataset.First();
      case VK_END: return dataset.Last();
      case VK_LEFT: return whole_row ? void() : MoveToDataCol(0);
      case VK_RIGHT: return whole_row ? void() : MoveToDataCol(FieldCount() - 1);
      case VK_DELETE:
        if (!key_options_.Has(dgAllowDelete) || !CanEditGrid() || !dataset.CanModify() || dataset.IsEmpty()) return;
        if (options_.Has(dgConfirmDelete) && MessageDlg("Delete record?", mtConfirmation, {mrOk, mrCancel}) != mrOk)
          return;
        if (!link_.Active()) return;
        HideEditor();
        return link_.DataSet()->Delete();
      default: return;
    }
  }

  switch (key) {
    case VK_TAB: return shift.Has(ssAlt) ? void() : TabMove(!shift.Has(ssShift));
    case VK_RETURN: return key_options_.Has(dgEnterToTab) ? TabMove(!shift.Has(ssShift)) : void();
    case VK_ESCAPE: link_.CancelEdits(); return options_.Has(dgAlwaysShowEditor) ? void() : HideEditor();
    case VK_PRIOR: return void(link_.MoveBy(-page));
    case VK_NEXT: return void(link_.MoveBy(page));
    case VK_HOME: return lines ? dataset.First() : MoveToDataCol(0);
    case VK_END: return lines ? dataset.Last() : MoveToDataCol(FieldCount() - 1);
    case VK_UP: return MoveToPriorRecord();
    case VK_DOWN: return MoveToNextRecord();
    case VK_LEFT: return whole_row ? MoveToPriorRecord() : MoveToDataCol(GetCurrentDataCol() - 1);
    case VK_RIGHT:
      if (whole_row) return MoveToNextRecord();
      if (options_.Has(dgFixedEditable) && Col() == TCustomGrid::FixedCols() - 1)
        return MoveToDataCol(LeftCol() - IndicatorOffset());
      return MoveToDataCol(GetCurrentDataCol() + 1);
    case VK_INSERT:
      if (CanEditGrid() && key_options_.Has(dgAllowInsert) && dataset.CanModify()) dataset.Insert();
      return;
    case VK_F2:
      if (CanEditGrid()) ShowCellEditor();
      return;
    default: return;
  }
}

void TwwCustomDBGrid::CharAction(char character) {
  if (!CanEditGrid() || !link_.Active()) return;
  if (character == VK_RETURN) {
    if (key_options_.Has(dgEnterToTab)) return;
    if (!options_.Has(dgAlwaysShowEditor)) UpdateData();
  }
  inherited::CharAction(character);
}

// --- Ditto -------------------------------------------------------------------------------------------------

bool TwwCustomDBGrid::DittoField(TField* field, TwwDittoDirection direction) {
  if (!field || !link_.Active()) return false;
  const TwwDittoOptions options = ditto_.Options();
  if (options.Has(wwdoSkipReadOnlyFields) && (field->ReadOnly() || GetColumnByFieldName(field->FieldName()).ReadOnly()))
    return false;
  if (options.Has(wwdoSkipBlobFields) && dynamic_cast<TBlobField*>(field)) return false;
  std::string value;
  const std::string name = field->FieldName();
  if (!(direction != wwDittoNext && GetPriorRecordValue(name, value)) &&
      !(direction != wwDittoPrior && GetNextRecordValue(name, value)))
    return false;
  bool allow = true;
  OnDitto(this, link_.DataSet(), field, value, allow);
  const bool typed = link_.Modified();
  if (!allow || !CanEditModify()) return false;
  link_.SetModified(typed);  // the editor's text has no part in this
  field->SetAsString(value);
  return true;
}

bool TwwCustomDBGrid::HandleDittoKey(int key, TShiftState shift) {
  const TShortCut pressed = ShortCut(key, shift);
  if (pressed == scNone || !link_.Active() || !CanEditGrid()) return false;
  if (pressed == ditto_.ShortCutDittoRecord()) {
    if (ditto_.Options().Has(wwdoSkipHiddenFields)) {
      for (int i = 0; i < FieldCount(); ++i) DittoField(Fields(i), ditto_.DittoDirection());
    } else {
      for (TField* field : std::vector(link_.DataSet()->Fields())) DittoField(field, ditto_.DittoDirection());
    }
    return true;
  }
  return pressed == ditto_.ShortCutDittoField() && DittoField(GetCurrentField(), ditto_.DittoDirection());
}

// --- Focus -------------------------------------------------------------------------------------------------

bool TwwCustomDBGrid::AcquireFocus() {
  return !FocusOnUse || !CanFocus() || ContainsFocus() || TakeFocus() || ContainsFocus();
}

void TwwCustomDBGrid::Enter() {
  inherited::Enter();
  has_focus_ = true;
  InvalidateCurrentRow();
  TwwGridKeys::Enter(*this);
}

void TwwCustomDBGrid::Exit() {
  if (link_.Active()) {
    try {
      if (options_.Has(dgCancelOnExit) && UntouchedInsert() && CanCancelInsertOnExit())
        link_.DataSet()->Cancel();
      else
        UpdateData();
    } catch (const Exception&) {
      return SetFocus();  // the user stays with what could not be written
    }
  }
  inherited::Exit();
  has_focus_ = false;
  HideCellHint();
  InvalidateCurrentRow();
  TwwGridKeys::Leave(*this);
}

// --- Keys in the controls over cells -----------------------------------------------------------------------

namespace {

// Text is what these keys are for, unless the caret has come to its end.
bool LeavesText(const TCustomEdit& edit, int key) {
  const int start = edit.SelStart(), end = start + edit.SelLength(), length = static_cast<int>(edit.Text().size());
  switch (key) {
    case VK_HOME:
    case VK_LEFT: return start == 0 && (end == 0 || end == length);
    case VK_RIGHT: return end == length && (start == 0 || start == end);
    case VK_UP:
    case VK_DOWN: return !edit.MultiLine() || (start == 0 && end == length);
    default: return true;
  }
}

}  // namespace

struct TGridKeyObserver : TInputObserver {
  TRef<TwwCustomDBGrid> grid;

  static TGridKeyObserver& Get() {
    static TGridKeyObserver& observer = *new TGridKeyObserver;
    return observer;
  }

  bool Observe(const TInput& input) override {
    if (input.Kind != ikKeyDown || !grid || !input.Target || !grid->ContainsControl(input.Target)) return false;
    return TwwGridKeys::Take(*grid.Get(), *input.Target, input.Key, input.Shift);
  }
};

bool TwwGridKeys::Take(TwwCustomDBGrid& grid, TWinControl& focused, int key, TShiftState shift) {
  if (!shift.Has(ssAlt) && grid.HandleDittoKey(key, shift)) return true;
  if (&focused == &grid || &focused == grid.InplaceEditor() || shift.Has(ssAlt)) return false;

  // A control over a cell: the nearest one to the grid, for the focus may be deep inside.
  TWinControl* control = &focused;
  while (control->Parent() && control->Parent() != &grid) control = control->Parent();
  const auto* cell = dynamic_cast<const TwwCellControl*>(control);
  if (cell && (cell->IsDroppedDown() || cell->KeepsKey(key, shift))) return false;
  if (HasChildOutsideClientRect(*control)) return false;

  const bool ctrl = shift.Has(ssCtrl), moves = key >= VK_PRIOR && key <= VK_DOWN;
  bool leaves = false;
  if (key == VK_TAB)
    leaves = !ctrl && grid.Options().Has(dgTabs);
  else if (key == VK_RETURN)
    leaves = !ctrl && grid.KeyOptions().Has(dgEnterToTab);
  else if (key == VK_ESCAPE)
    leaves = grid.DataLink()->Editing();
  else if (ctrl)
    leaves = moves || key == VK_DELETE;
  else if ((moves && key != VK_END) || key == VK_INSERT)
    leaves = !shift.Has(ssShift) &&
             (!dynamic_cast<TCustomEdit*>(&focused) || LeavesText(*dynamic_cast<TCustomEdit*>(&focused), key));
  if (!leaves) return false;
  Post(&grid, [&grid, key, shift] {
    TMessage message{TMessage::KeyDown};
    message.Key = key;
    message.Shift = shift;
    grid.Perform(message);
  });
  return true;
}

void TwwGridKeys::Enter(TwwCustomDBGrid& grid) {
  TGridKeyObserver& observer = TGridKeyObserver::Get();
  if (!observer.grid) AddInputObserver(&observer, orForm);
  observer.grid = &grid;
}

void TwwGridKeys::Leave(TwwCustomDBGrid& grid) {
  TGridKeyObserver& observer = TGridKeyObserver::Get();
  if (observer.grid.Get() != &grid) return;
  observer.grid = nullptr;
  RemoveInputObserver(&observer);
}
