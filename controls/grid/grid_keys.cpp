// What keys do in a grid, and in the controls over its cells.
#include "controls/grid/grid_keys.h"

#include "controls/grid/cell_expander.h"
#include "controls/grid/grid_notices.h"
#include "controls/services/cell_control.h"
#include "controls/services/painting_routines.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/meanwhile.h"
#include "platform/data/field_data_link.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/drop_down.h"

// --- Columns -----------------------------------------------------------------------------------------------

void TwwCustomDBGrid::SetCurrentCol(int col) {
  // Without dgFixedEditable a fixed column is not singled out here; GoToDataCol has by then moved
  // the wish past the fixed ones.
  if (options_.Has(dgFixedEditable) && col < TCustomGrid::FixedCols())
    MoveColRow(col, Row(), false);
  else
    SetCol(col);
}

void TwwCustomDBGrid::MoveToDataCol(int data_col) { GoToDataCol(data_col, true); }

// Data columns count the fields from 0, grid columns also count the indicator. The steps are
// ordered so that whatever can refuse comes first: UpdateData may throw and LeaveColumn may say
// no, and until then nothing has been hidden or moved. Handlers may run in between, hence the
// repeated question to still.
void TwwCustomDBGrid::GoToDataCol(int data_col, bool opens_editor) {
  const TUndisturbed still(this, Rearrangements());
  UpdateData();
  if (!still) return;
  const int offset = IndicatorOffset(), first = options_.Has(dgFixedEditable) ? 0 : TCustomGrid::FixedCols() - offset;
  // Fixed columns are out of reach unless dgFixedEditable is set. With an indicator and FixedCols
  // 3, first is 2, so a wish for column 0 or -1 ends at data column 2, which is grid column 3.
  // Without fields the clamp still gets a valid range, 0 to 0.
  data_col = std::max(std::clamp(data_col, 0, std::max(FieldCount() - 1, 0)), first);
  if (data_col == GetCurrentDataCol() || data_col + offset >= ColCount()) return;
  if (!notices_->LeaveColumn()) return;
  HideCustomControl();
  HideEditor();  // or it goes along, with the text of the old column
  if (still) SetCurrentCol(data_col + offset);
  if (still && opens_editor && options_.Has(dgAlwaysShowEditor)) ShowCellEditor();
  if (still) notices_->EnterColumn();
}

// Reaches fixed columns even without dgFixedEditable, where GoToDataCol would push the wish to the
// first column after them. With an indicator and FixedCols 3, data column 1 is grid column 2 and
// is set here, while data column 2 is grid column 3 and goes through MoveToDataCol. On the direct
// way LeaveColumn is not asked.
void TwwCustomDBGrid::SetCurrentDataCol(int data_col) {
  const int col = IndicatorOffset() + data_col;
  if (data_col < 0 || col >= TCustomGrid::FixedCols()) return MoveToDataCol(data_col);
  const TUndisturbed still(this, Rearrangements());
  UpdateData();
  HideCustomControl();
  if (still) MoveColRow(col, Row(), false);
  if (still) notices_->EnterColumn();
}

// True says that the field has a column, not that the grid has got there: LeaveColumn may still
// have refused.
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
  // Without fields last is -1, and there is nowhere to go.
  if (last < first) return;
  const TUndisturbed still(this, Rearrangements());
  // col walks and tried counts the steps, so the loop ends after one round even if no column is a
  // stop, or if start lies among fixed columns that the walk does not visit. With columns 0 to 4
  // and start 4, a forward step gives 5, which becomes column 0 of the next record.
  for (int col = start, tried = first; tried <= last; ++tried) {
    col += forward ? 1 : -1;
    if (col > last || col < first) {
      HideCustomControl();
      if (options_.Has(dgTabExitsOnLastCol)) {
        if (TCustomForm* form = ParentForm(this)) form->SelectNext(this, forward);
        return;
      }
      forward ? MoveToNextRecord() : MoveToPriorRecord();
      col = forward ? first : last;
      // Moving to another record may run handlers that rearrange the grid, and first and last
      // would no longer fit.
      if (!still) return;
    }
    // A whole round has come back to the only stop. The column does not change, so MoveToDataCol
    // would do nothing, and the control hidden at the turn of the record has to be shown again
    // here.
    if (col == start) return ShowCustomControl();
    if (!TabStops(offset + col)) continue;
    // With an indicator, FixedCols 3 and LeftCol 6, Tab from the last fixed column would go to
    // data column 2, which is scrolled out of view; col becomes 6 - 1 = 5 instead.
    const bool fixed_too = options_.Has(dgFixedEditable) && TCustomGrid::FixedCols() > offset;
    if (fixed_too && forward && offset + col == TCustomGrid::FixedCols()) col = LeftCol() - offset;  // what one sees
    MoveToDataCol(col);
    // Back among the fixed columns, the others are scrolled to their beginning, so that a new
    // round starts from there.
    if (still && fixed_too && Col() < TCustomGrid::FixedCols()) SetLeftCol(TCustomGrid::FixedCols());
    return;
  }
}

// --- Keys --------------------------------------------------------------------------------------------------

// A held key is one press: its repeats go through the records, but delete none and add none.
bool TwwCustomDBGrid::CanAddRecord() const {
  return !KeyRepeats() && CanEditGrid() && key_options_.Has(dgAllowInsert) && link_.DataSet()->CanModify();
}

// False keeps a key from the inherited handling, which could use it for moving the focus or for a
// button of the form. Enter and Escape are held back only while they mean something here: Enter
// for dgEnterToTab or an open editor, Escape while a record is being edited or inserted.
bool TwwCustomDBGrid::ChildKey(int key, TShiftState shift) {
  const bool plain = !shift.Has(ssCtrl) && !shift.Has(ssAlt);
  const bool record_under_way =
      link_.Active() && (link_.DataSet()->State() == dsEdit || link_.DataSet()->State() == dsInsert);
  const bool editing = InplaceEditor() && InplaceEditor()->Visible();
  if (key >= VK_LEFT && key <= VK_DOWN && !shift.Has(ssAlt)) return false;
  if (key == VK_TAB && plain && options_.Has(dgTabs) && !options_.Has(dgRowSelect)) return false;
  if (key == VK_RETURN && plain && (key_options_.Has(dgEnterToTab) || (editing && CanEditGrid()))) return false;
  if (key == VK_ESCAPE && record_under_way && CanEditGrid()) return false;
  return TWinControl::ChildKey(key, shift);
}

void TwwCustomDBGrid::KeyAction(int key, TShiftState shift) {
  if (!link_.Active() || Is(csDestroying) || ExpandedControlFocused()) return;
  const TUndisturbed still(this, openings_);
  // These keys change the record, so the focus has to come here first. That may make another
  // control write its data, and its handlers may disturb the grid.
  if ((key == VK_PRIOR || key == VK_NEXT || key == VK_UP || key == VK_DOWN) && (!AcquireFocus() || !still)) return;
  // Ctrl branches off before left and right are swapped, so Ctrl+Left means the same in a
  // right-to-left grid.
  if (shift.Has(ssCtrl)) return CtrlKeyAction(key);
  if (UseRightToLeftAlignment()) key = key == VK_LEFT ? VK_RIGHT : key == VK_RIGHT ? VK_LEFT : key;

  TDataSet& dataset = *link_.DataSet();
  // With whole rows or a single column there is no column to go to, and Home and End go to the
  // first and last record instead.
  const bool whole_row = options_.Has(dgRowSelect), lines = whole_row || FieldCount() == 1;
  // At least one, so that Page Up and Page Down still move in a grid too low for a full row.
  const int page = std::max(RowsThatFit(), 1);
  switch (key) {
    case VK_TAB: return shift.Has(ssAlt) ? void() : TabMove(!shift.Has(ssShift));
    case VK_RETURN: return key_options_.Has(dgEnterToTab) ? TabMove(!shift.Has(ssShift)) : void();
    case VK_ESCAPE: link_.CancelEdits(); return options_.Has(dgAlwaysShowEditor) ? void() : HideEditor();
    case VK_PRIOR: return MoveRecords(-page);
    case VK_NEXT: return MoveRecords(page);
    case VK_HOME: return lines ? dataset.First() : MoveToDataCol(0);
    case VK_END: return lines ? dataset.Last() : MoveToDataCol(FieldCount() - 1);
    case VK_UP: return MoveToPriorRecord();
    case VK_DOWN: return MoveToNextRecord();
    case VK_LEFT: return whole_row ? MoveToPriorRecord() : MoveToDataCol(GetCurrentDataCol() - 1);
    case VK_RIGHT:
      if (whole_row) return MoveToNextRecord();
      // From the last fixed column Right goes to the first scrolled column in view: LeftCol 6 with
      // an indicator gives data column 5. Plain addition would jump back to the first column after
      // the fixed ones.
      if (options_.Has(dgFixedEditable) && Col() == TCustomGrid::FixedCols() - 1)
        return MoveToDataCol(LeftCol() - IndicatorOffset());
      return MoveToDataCol(GetCurrentDataCol() + 1);
    case VK_INSERT: return CanAddRecord() ? dataset.Insert() : void();
    case VK_F2: return CanEditGrid() ? ShowCellEditor() : void();
    default: return;
  }
}

void TwwCustomDBGrid::CtrlKeyAction(int key) {
  const bool whole_row = options_.Has(dgRowSelect);
  switch (key) {
    case VK_PRIOR:
    // Goes to the edges of what is in view, not of the dataset. With 10 records in view and
    // ActiveRecord 3, Ctrl+Up moves by -3 and Ctrl+Down by 10 - 3 - 1 = 6.
    case VK_UP: return MoveRecords(-link_.ActiveRecord());
    case VK_NEXT:
    case VK_DOWN: return MoveRecords(link_.RecordCount() - link_.ActiveRecord() - 1);
    case VK_HOME: return link_.DataSet()->First();
    case VK_END: return link_.DataSet()->Last();
    case VK_LEFT:
      // A grid that stands in another grid is a detail of it, and the key closes it from inside.
      // Otherwise the grid's own expand button comes first, and the columns only when there is
      // none.
      if (auto* outer = dynamic_cast<TwwCustomDBGrid*>(Parent())) return outer->CloseExpandButtons();
      if (GetExpandButton()) return CloseExpandButtons();
      MoveToDataCol(0);
      return whole_row ? SetLeftCol(0) : void();
    case VK_RIGHT:
      // The first press opens the detail; once it is open, the key goes to the last column.
      if (GetExpandButton() && !IsExpandButtonOpen()) return GetExpandButton()->SetExpanded(true);
      MoveToDataCol(FieldCount() - 1);
      return whole_row ? SetLeftCol(ColCount()) : void();
    case VK_DELETE: return DeleteRecord();
    default: return;
  }
}

void TwwCustomDBGrid::DeleteRecord() {
  TDataSet& dataset = *link_.DataSet();
  // All that rules out a deletion is asked before the dialog, so that nobody confirms one that
  // cannot happen.
  if (KeyRepeats() || !key_options_.Has(dgAllowDelete) || !CanEditGrid()) return;
  if (!dataset.CanModify() || dataset.IsEmpty()) return;
  const TUndisturbed still(this, openings_);
  if (options_.Has(dgConfirmDelete) && MessageDlg("Delete record?", mtConfirmation, {mrOk, mrCancel}, mrOk) != mrOk)
    return;
  HideEditor();
  // The dialog and the closing of the editor both let handlers run, after which the reference to
  // the dataset may be stale.
  if (still) dataset.Delete();
}

void TwwCustomDBGrid::CharAction(char character) {
  if (!CanEditGrid() || !link_.Active()) return;
  // With dgEnterToTab the key itself has already moved on, and its character must not reach the
  // editor as well.
  if (character == VK_RETURN) {
    if (key_options_.Has(dgEnterToTab)) return;
    if (!options_.Has(dgAlwaysShowEditor)) UpdateData();
  }
  TMeanwhile handing(handing_on_, true);
  inherited::CharAction(character);
}

void TwwCustomDBGrid::HandOn(TWinControl& editor, int key) {
  TMeanwhile handing(handing_on_, true);
  TwwGridKeys::Press(editor, key);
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
  // wwDittoNext skips the first half and wwDittoPrior the second. With any other direction the
  // prior record is tried first, and the next one if that gives nothing, as in the first record.
  if (!(direction != wwDittoNext && GetPriorRecordValue(name, value)) &&
      !(direction != wwDittoPrior && GetNextRecordValue(name, value)))
    return false;
  const TUndisturbed still(this, Rearrangements());
  bool allow = true;
  OnDitto(this, link_.DataSet(), field, value, allow);
  const bool typed = link_.Modified();
  // CanEditModify stands last, so that the record is not put into editing for a value that the
  // handler has refused.
  if (!allow || !still || !CanEditModify()) return false;
  link_.SetModified(typed);  // the editor's text has no part in this
  field->SetAsString(value);
  return true;
}

bool TwwCustomDBGrid::HandleDittoKey(int key, TShiftState shift) {
  const TShortCut pressed = ShortCut(key, shift);
  // A shortcut that is not set may be scNone too, and would then match a key that makes none.
  if (pressed == scNone || !link_.Active() || !CanEditGrid()) return false;
  if (pressed == ditto_.ShortCutDittoRecord()) {
    const TUndisturbed still(this, Rearrangements());
    // The loop asks FieldCount anew at each step, since OnDitto may change the columns.
    if (ditto_.Options().Has(wwdoSkipHiddenFields)) {
      for (int i = 0; still && i < FieldCount(); ++i) DittoField(Fields(i), ditto_.DittoDirection());
    } else {
      // The references are collected before the first OnDitto, so a handler that changes the list
      // of fields does not pull it away from under the loop.
      for (const TRef<TField>& field : RefsTo(link_.DataSet()->Fields()))
        if (still) DittoField(field.Get(), ditto_.DittoDirection());
    }
    // The key counts as used even if no field took a value. For a single field, below, it goes on
    // to the control when nothing was copied.
    return true;
  }
  return pressed == ditto_.ShortCutDittoField() && DittoField(GetCurrentField(), ditto_.DittoDirection());
}

// --- Focus -------------------------------------------------------------------------------------------------

namespace {

// The control shows the grid's record or details of it.
bool ShowsRecordOf(const TwwCustomDBGrid& grid, const TControl* control) {
  const TDataSource* source = GetDataSourceProperty(control);
  return source && grid.DataSource()->DataSet()->IsLinkedTo(source);
}

// Another control does: this one, or one that stands in it.
bool HasRecordOf(const TwwCustomDBGrid& grid, const TControl* control) {
  // The search may start at the form, which contains the grid; without this the grid would find
  // itself.
  if (control == &grid) return false;
  if (ShowsRecordOf(grid, control)) return true;
  const auto* parent = dynamic_cast<const TWinControl*>(control);
  return parent && std::any_of(parent->Controls().begin(), parent->Controls().end(),
                               [&](const TControl* inner) { return HasRecordOf(grid, inner); });
}

}  // namespace

// False only if the grid should have the focus and could not get it. ContainsFocus is asked again
// because the focus may have ended in a control inside the grid although TakeFocus said no.
bool TwwCustomDBGrid::AcquireFocus() {
  return !FocusOnUse || !CanFocus() || ContainsFocus() || TakeFocus() || ContainsFocus();
}

void TwwCustomDBGrid::Enter() {
  inherited::Enter();
  has_focus_ = true;
  InvalidateCurrentRow();
  TwwGridKeys::Watch();
}

void TwwCustomDBGrid::Exit() {
  // If the record cannot be written, the method returns before inherited::Exit, and has_focus_
  // stays true, for the focus goes back to the grid. If it is not known who gets the focus next,
  // the whole form is searched for controls that show the record.
  if (link_.Active()) {
    try {
      // A new record stays for those who go on with it or its details: else they would write into another one.
      if (options_.Has(dgCancelOnExit) && UntouchedInsert() && CanCancelInsertOnExit() &&
          !HasRecordOf(*this, next_focus_ ? next_focus_ : ParentForm(this)) &&
          !(next_focus_ && ShowsRecordOf(*this, next_focus_->Parent())))  // the editor of a cell
        link_.DataSet()->Cancel();
      else
        UpdateData();
    } catch (const Exception& error) {
      if (!CanFocus()) return;
      SetFocus();                                                // the user stays with what could not be written
      TWinControl* focused = ParentForm(this)->ActiveControl();  // the editor of the cell
      return RefuseInput(focused && ContainsControl(focused) ? *focused : *this, error.what());
    }
  }
  inherited::Exit();
  has_focus_ = false;
  HideCellHint();
  InvalidateCurrentRow();
}

void TwwCustomDBGrid::WndProc(TMessage& message) {
  // Exit needs to know where the focus goes, and the sender of the message says so. Other messages
  // that arrive meanwhile keep the value.
  const TMeanwhile leaving(next_focus_, message.Kind == TMessage::Exit ? message.Sender : next_focus_);
  inherited::WndProc(message);
}

// --- Keys in the controls over cells -----------------------------------------------------------------------

namespace {

// A date, or a combo whose text one only chooses.
bool HasNoCaret(const TCustomEdit& edit) {
  const auto* cell = dynamic_cast<const TwwCellControl*>(&edit);
  return (cell && !cell->HasCaret()) || GetOrdPropertyByName(&edit, "Style") >= csDropDownList;
}

// Text is what these keys are for, unless the caret has come to its end. A marked one they leave where every cell is an
// editor, and where there is no caret; else somebody has opened the cell to mend its text.
bool LeavesText(const TCustomEdit& edit, int key, bool always_editor) {
  // With "Horse" and the caret after the e, start, end and length are all 5: Right leaves the
  // cell, Left stays in the text, and End leaves only where every cell is an editor. Up and Down
  // leave a single line from anywhere, but several lines only when all of them are marked or there
  // is no text.
  const int start = edit.SelStart(), end = start + edit.SelLength(), length = static_cast<int>(edit.Text().size());
  const bool passes = start == 0 && end == length && (always_editor || HasNoCaret(edit));
  switch (key) {
    case VK_HOME:
    case VK_LEFT: return end == 0 || passes;
    case VK_RIGHT: return start == length || passes;
    case VK_END: return passes || (always_editor && start == length);
    case VK_UP:
    case VK_DOWN: return !edit.MultiLine() || (start == 0 && end == length);
    default: return true;
  }
}

bool HoldsTypedText(TWinControl& control) {
  if (const auto* edit = dynamic_cast<TCustomEdit*>(&control)) return edit->Modified();
  const auto* link = dynamic_cast<TFieldDataLink*>(control.DataLink());
  return link && link->IsModified();
}

// Escape takes back what was typed into the cell, and only the next one the record. False: nothing was taken back.
bool TakeBackCell(TWinControl& control) {
  // Controls differ in whether they take Escape as a key or as a character, so both are sent, the
  // second only if the control has survived the first. If typed text is left after that, the data
  // link is reset directly.
  if (!HoldsTypedText(control)) return false;
  const TUndisturbed still(&control);
  TwwGridKeys::Press(control, VK_ESCAPE);
  if (still) TypeCharacter(control, VK_ESCAPE);
  if (!still || !HoldsTypedText(control)) return true;
  auto* link = dynamic_cast<TFieldDataLink*>(control.DataLink());  // of a control that does not know the key
  if (link) link->Reset();
  return link;
}

bool HasTabStopBeyond(const TWinControl& from, bool forward) {
  // The comparison is strict, so the control itself does not count.
  return std::ranges::any_of(from.Parent()->Controls(), [&](const TControl* brother) {
    const auto* other = dynamic_cast<const TWinControl*>(brother);
    return other && other->TabStop() && other->CanFocus() &&
           (forward ? other->TabOrder() > from.TabOrder() : other->TabOrder() < from.TabOrder());
  });
}

// In a detail that is no grid: Ctrl+Left closes it, and Tab stays on its panel.
bool TakeInDetail(TwwCustomDBGrid& grid, const TWinControl& focused, int key, TShiftState shift) {
  if (key == VK_LEFT && shift.Has(ssCtrl)) return grid.CloseExpandButtons(), true;
  // True swallows Tab at the last stop of the panel, or at the first one with Shift; elsewhere on
  // it the key takes its normal way.
  return key == VK_TAB && focused.Parent()->Parent() == &grid && !HasTabStopBeyond(focused, !shift.Has(ssShift));
}

struct TGridKeyObserver : TInputObserver {
  TGridKeyObserver() { AddInputObserver(this, orForm); }

  bool Observe(const TInput& input) override {
    if (input.Kind != ikKeyDown) return false;
    // Goes upward from the focus, so with a grid inside a grid the inner one gets the key.
    for (TWinControl* control = input.Target; control; control = control->Parent())
      if (auto* grid = dynamic_cast<TwwCustomDBGrid*>(control))
        return TwwGridKeys::Take(*grid, *input.Target, input.Key, input.Shift);
    return false;
  }
};

}  // namespace

// The static makes the first call create the observer and later ones do nothing. It is never
// deleted, so it needs no order of destruction at the end of the program.
void TwwGridKeys::Watch() { [[maybe_unused]] static TGridKeyObserver& observer = *new TGridKeyObserver; }

void TwwGridKeys::Press(TWinControl& control, int key, TShiftState shift) {
  TMessage message{TMessage::KeyDown};
  message.Key = key;
  message.Shift = shift;
  control.Perform(message);
}

bool TwwGridKeys::LeavesCell(TwwCustomDBGrid& grid, const TWinControl& focused, int key, TShiftState shift) {
  // VK_PRIOR to VK_DOWN covers Page Up, Page Down, End, Home and the four arrows. With Shift they
  // stay in the control, where they mark text.
  const bool ctrl = shift.Has(ssCtrl), moves = key >= VK_PRIOR && key <= VK_DOWN;
  if (shift.Has(ssAlt)) return false;
  if (key == VK_TAB) return !ctrl && grid.Options().Has(dgTabs);
  if (key == VK_RETURN) return !ctrl && grid.KeyOptions().Has(dgEnterToTab);
  if (ctrl) return moves || key == VK_DELETE;
  if (shift.Has(ssShift) || !(moves || key == VK_INSERT)) return false;
  const auto* edit = dynamic_cast<const TCustomEdit*>(&focused);
  return !edit || LeavesText(*edit, key, grid.Options().Has(dgAlwaysShowEditor));
}

// True means that the key is used up and the focused control does not see it. Details come first,
// for their controls are not over cells; then ditto, which works in the grid itself as well; the
// rest is for controls over cells.
bool TwwGridKeys::Take(TwwCustomDBGrid& grid, TWinControl& focused, int key, TShiftState shift) {
  const TUndisturbed still(&grid, grid.Rearrangements());
  if (grid.ExpandedControlFocused()) return TakeInDetail(grid, focused, key, shift);
  // If a handler of OnDitto has disturbed the grid, the key ends here, since the focused control
  // may be gone.
  if (grid.HandleDittoKey(key, shift) || !still) return true;
  if (&focused == &grid || &focused == grid.InplaceEditor() || shift.Has(ssAlt)) return false;

  // A control over a cell: the nearest one to the grid, for the focus may be deep inside.
  TWinControl* control = &focused;
  while (control->Parent() && control->Parent() != &grid) control = control->Parent();
  const auto* cell = dynamic_cast<const TwwCellControl*>(control);
  // Tab also leaves an open list, which takes what is marked there.
  const bool on = (key == VK_TAB || key == VK_RETURN) && LeavesCell(grid, focused, key, shift);
  // An open list keeps its keys, except a Tab or Enter that leaves the cell. What KeepsKey claims
  // stays with the control in either case.
  if (cell && ((cell->IsDroppedDown() && !on) || cell->KeepsKey(key, shift))) return false;
  if (HasChildOutsideClientRect(*control) && !on) return false;

  // Enter ends the editing of the cell, as in the grid's own editor, and is not for the dialog's button.
  const auto* edit = dynamic_cast<const TCustomEdit*>(&focused);
  if (key == VK_RETURN && shift.Empty() && !on && edit && !edit->WantReturns() && grid.CanEditGrid())
    return grid.SetFocus(), true;
  // The first Escape ends here if it took back typed text. The next one finds none and goes to the
  // grid, where KeyAction cancels the record, provided that it is being edited; otherwise the form
  // may have it.
  if (key == VK_ESCAPE && TakeBackCell(*control)) return true;
  if (key == VK_ESCAPE ? !grid.DataLink()->Editing() : !LeavesCell(grid, focused, key, shift)) return false;
  Press(grid, key, shift);
  return true;
}
