// The controls over the cells of a TwwDBGrid, and the keys and clicks that go into them.
#include "controls/grid/cell_expander.h"
#include "controls/grid/data_grid.h"
#include "controls/grid/grid_keys.h"
#include "controls/services/cell_control.h"
#include "controls/services/component_places.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/painting_routines.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/clock.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

// --- Controls over cells -----------------------------------------------------------------------------------

void TwwDBGrid::GetFieldControlType(const std::string& field_name, std::string& kind, std::string& parameters) const {
  inherited::GetFieldControlType(field_name, kind, parameters);
  // Kinds that need a control of the form are dropped here, and such a cell is then treated as
  // text. Other kinds pass through even with the option set.
  if (EditControlOptions().Has(ecoDisableCustomControls) && IsEditControlTypeName(kind)) kind.clear();
}

TWinControl* TwwCustomDBGrid::FindCellControl(const std::string& name) {
  TComponent* root = EditControlOptions().Has(ecoSearchOwnerForm) ? GetOwnerFormOrFrame(this) : ParentForm(this);
  if (!root || name.empty()) return nullptr;
  const std::size_t dot = name.find('.');
  if (dot == std::string::npos) return dynamic_cast<TWinControl*>(root->FindComponent(name));
  TComponent* first = root->FindComponent(name.substr(0, dot));
  if (!first) return nullptr;
  const TDataSet* dataset = link_.DataSet();
  // A name such as "Part.Edit" is looked up in two steps. If the first half names a frame, the
  // second is sought inside it; if it names anything else, the second half is sought in the owner
  // of the dataset. Without a dataset there is nowhere to look.
  TComponent* inside = first->InheritsFrom("TCustomFrame") ? first : dataset ? dataset->Owner() : nullptr;
  return inside ? dynamic_cast<TWinControl*>(inside->FindComponent(name.substr(dot + 1))) : nullptr;
}

bool TwwDBGrid::IsPickerCell(int data_col) const {
  const TwwEditControlOptions options = EditControlOptions();
  // Answers without making a picker, so that painting and asking cost nothing; it is enough that
  // the class is there to make one later.
  return dynamic_cast<const TDateTimeField*>(Fields(data_col)) && !options.Has(ecoDisableDateTimePicker) &&
         !options.Has(ecoDisableCustomControls) && (picker_ || FindClass("TwwDBDateTimePicker"));
}

TWinControl* TwwDBGrid::CreateDateTimePicker() {
  const TClass* picker = FindClass("TwwDBDateTimePicker");
  return picker ? dynamic_cast<TWinControl*>(picker->Create(this)) : nullptr;
}

// The column's own control goes before the picker. There is one picker for all date columns, made
// when first needed and kept hidden until PlaceCellControl puts it over a cell.
TWinControl* TwwDBGrid::GetCellControl(int data_col) {
  if (EditControlOptions().Has(ecoDisableCustomControls)) return nullptr;
  if (TWinControl* control = GetColumn(data_col).Control()) return control;
  if (!IsPickerCell(data_col)) return nullptr;
  if (!picker_) {
    TWinControl* picker = CreateDateTimePicker();
    if (!picker) return nullptr;
    picker->SetVisible(false);
    picker_ = picker;
    const TUndisturbed still(this, Rearrangements());
    OnCreateDateTimePicker(this, picker);
    // The handler may have rearranged the grid or freed the picker, so neither is relied on before
    // this check.
    if (!still || !picker_) return nullptr;
  }
  return picker_.Get();
}

bool TwwDBGrid::UsesCellControl(int col, int) const {
  const int data_col = col - IndicatorOffset();
  if (!DataLink().Active() || !Fields(data_col)) return false;
  const TwwColumn& column = GetColumn(data_col);
  const std::string& kind = column.ControlKind();
  return kind == "Bitmap" || kind == "ImageIndex" || kind == "CheckBox" || column.Control() || IsPickerCell(data_col);
}

// Decides whether the current cell may have a control over it. With whole rows selected it may
// not; otherwise a grid that cannot edit still shows controls marked to show always, and
// expanders.
bool TwwDBGrid::CellControlsActive() {
  const TwwColumn& column = GetColumn(GetCurrentDataCol());
  return !Options().Has(dgRowSelect) &&
         (CanEditGrid() || column.AlwaysShow() || dynamic_cast<TwwCellExpander*>(column.Control()));
}

TwwCellExpander* TwwDBGrid::GetExpandButton() const {
  // Another grid can take the control over by becoming its parent. It is then no longer this
  // grid's button, even if it is still remembered here.
  return cell_control_ && cell_control_->Parent() == this ? dynamic_cast<TwwCellExpander*>(cell_control_.Get())
                                                          : nullptr;
}

// Takes the controls off the form, also those that no column needs now. What another grid has stays there until it is
// needed here.
void TwwDBGrid::AttachCellControls() {
  if (!DataLink()->DataSet() || EditControlOptions().Has(ecoDisableCustomControls)) return;
  const TUndisturbed still(this, Rearrangements());
  for (int i = 0; still && i < GetControlTypeList().Count(); ++i) {
    const std::string line = GetControlTypeList()[i];
    const auto parts = Split(line, ';');
    // A line needs a field name, a kind and the name of a control. Others, such as a check box
    // line with its two values, have no control to fetch.
    if (parts.size() < 3 || !IsEditControlTypeName(parts[1])) continue;
    TWinControl* control = FindCellControl(std::string(parts[2]));
    if (control && !IsInGrid(*control)) PrepareControl(*control, std::string(parts[0]));
  }
}

// Makes a control ready for this grid: takes it from its former parent, binds it to the grid's
// data source and field, and locks it where the grid allows no change. It can be called again for
// the same control; parent, data source and field are set only where they differ.
void TwwDBGrid::PrepareControl(TWinControl& control, const std::string& field_name) {
  const TBusy busy(&control);
  if (control.Parent() != this) {
    // The other grid gives back the control's own ReadOnly setting first. Otherwise its lock would
    // come along and be taken here for the control's own wish.
    if (auto* other = dynamic_cast<TwwDBGrid*>(control.Parent())) other->LockControl(control, false);
    control.SetVisible(false);
    control.SetParent(this);
    control.Font() = Font();
    control.SetTabStop(false);  // the grid decides where Tab goes
    if (!SetBorderStyleProperty(control, false)) SetProperty(control, "ScrollBars", ssNone);
  }
  if (GetDataSourceProperty(&control) != DataSource()) SetDataSourceProperty(control, DataSource());
  if (!SameText(GetDataFieldProperty(&control), field_name)) SetDataFieldProperty(control, field_name);
  const TField* field = DataLink()->Active() ? DataLink()->DataSet()->FindField(field_name) : nullptr;
  // Any one reason locks: the grid cannot edit, the field is read-only, or the column's line says
  // so. An expander is exempt, since it has to open in a read-only grid as well.
  const bool lock = !CanEditGrid() || (field && field->ReadOnly()) || GetColumnByFieldName(field_name).ReadOnly();
  LockControl(control, lock && !dynamic_cast<TwwCellExpander*>(&control));
}

// What cannot be changed in the grid cannot be changed through a control either. Its own setting comes back.
void TwwDBGrid::LockControl(TWinControl& control, bool lock) {
  const auto is_this = [&](const auto& other) { return other.Get() == &control; };
  const bool locked = std::ranges::any_of(locked_controls_, is_this);
  // A control that is read-only by its own setting is not entered in the list. So a later unlock
  // passes it by and does not make it writable.
  if (lock == locked || (lock && GetOrdPropertyByName(&control, "ReadOnly", true))) return;
  SetProperty(control, "ReadOnly", lock);
  if (lock)
    locked_controls_.emplace_back(&control);
  else
    std::erase_if(locked_controls_, is_this);
}

// The control that each column has, if any.
void TwwDBGrid::AssignCellControls() {
  for (int i = 0; i < FieldCount() && IndicatorOffset() + i < ColCount(); ++i) {
    TwwColumn& column = GetColumn(i);
    const bool edits = IsEditControlTypeName(column.kind_);
    if (edits) {
      const auto parts = Split(column.parameters_, ';');
      TWinControl* control = FindCellControl(std::string(parts[0]));
      column.control_ = control;
      // The parameters are the control's name and an optional "T", so "PayEdit;T" asks for PayEdit
      // in all rows.
      column.always_show_ = control && parts.size() > 1 && parts[1] == "T";
      // A name that leads to no control turns the column back into a text column, and nothing
      // later has to deal with a kind without its control.
      if (!control) column.kind_.clear();
    }
    const TField* field = Fields(i);
    const bool special =
        column.Control() || column.kind_ == "Bitmap" || column.kind_ == "ImageIndex" || IsSelectedCheckBoxColumn(i);
    // A calculated field cannot be typed into, but one that has a control, a picture or a
    // selection box can still be reached with Tab.
    if (field && field->Calculated() && special) SetTabStops(IndicatorOffset() + i, true);
  }
}

// Over the current cell, as long as the user is in the grid.
void TwwDBGrid::ShowCustomControl() {
  if (!ContainsFocus()) return;
  const TUndisturbed still(this, Rearrangements());
  PlaceCellControl();
  if (still && Options().Has(dgAlwaysShowEditor)) ShowCellEditor();
}

// Puts the right control over the current cell, in a fixed order: find it, send the old one away,
// bind the new one, place it, then hide the text editor. Hiding, binding and placing can run
// handlers, so the grid's state and the control are checked again after these steps.
void TwwDBGrid::PlaceCellControl() {
  if (cell_control_.Leaving() || !HandleAllocated() || Is(csDestroying) || !DataLink()->Active()) return;
  const TUndisturbed still(this, Rearrangements());
  const int data_col = GetCurrentDataCol();
  const TRef<TWinControl> control = Fields(data_col) && CellControlsActive() ? GetCellControl(data_col) : nullptr;
  // The old control has to go first, because it writes what was typed into it. If it refuses, it
  // stays and the new one does not come.
  if (still && control.Get() != cell_control_.Get() && !TryHideCustomControl()) return;
  // Hiding may have written data and moved the cursor, and the control chosen above would then
  // belong to another column.
  if (!still || data_col != GetCurrentDataCol()) return;
  cell_control_ = control;
  const TRect cell = Mirrored(GetCellRectFull(Col(), Row()));
  // An empty dataset that can be modified still has a row to type the first record into.
  const bool has_row = DataLink()->RecordCount() > 0 || DataLink()->DataSet()->CanModify();
  if (!control || cell.Empty() || !has_row) return void(TryHideCustomControl());
  PrepareControl(*control.Get(), std::string(Fields(data_col)->FieldName()));  // before one sees it
  if (!still || !control || !cell_control_.Place(cell) || !still) return;
  HideEditor();
  if (Options().Has(dgAlwaysShowEditor) && Focused() && control && control->CanFocus()) control->SetFocus();
}

// Raises Abort when the control does not let the focus go.
void TwwDBGrid::HideCustomControl() {
  // Nothing is hidden while the control is already leaving, while the grid is being destroyed or
  // while an expander is toggling, as each of these would run into itself.
  if (cell_control_.Leaving() || Is(csDestroying) || (GetExpandButton() && GetExpandButton()->Toggling())) return;
  const TBusy busy(this);
  CloseExpandButtons();
  // When the grid is left, the control has let the focus go already, and hides once that has gone.
  if (exiting_ && CustomControlVisible() && cell_control_->ContainsFocus()) return;
  if (!cell_control_.Leave()) Abort();
}

bool TwwDBGrid::FocusCellControl() {
  if (!CustomControlVisible()) ShowCustomControl();  // it comes a moment after the focus
  if (!CustomControlVisible() || !cell_control_->CanFocus()) return false;
  if (!cell_control_->ContainsFocus()) cell_control_->SetFocus();
  // Handlers of the focus change may have freed the control or sent the focus elsewhere, so the
  // answer tells where it really is.
  return cell_control_ && cell_control_->ContainsFocus();
}

// Paints a copy of the column's control into a cell that does not have the control itself. False
// means that nothing was painted and the cell has to be drawn in the usual way.
bool TwwDBGrid::DrawControlInCell(TCanvas& canvas, const TwwCustomDrawGridCellInfo& info, const std::string& text) {
  const TwwColumn& column = GetColumn(info.DataCol);
  TWinControl* control = column.Control();
  if (!control) return false;
  const auto* cell = dynamic_cast<const TwwCellControl*>(control);
  const bool everywhere = column.AlwaysShow() || (cell && cell->ShowsInEveryRow());
  const bool combo = SameText(column.ControlKind(), "Combo") || SameText(column.ControlKind(), "LookupCombo");
  if (!everywhere || combo) return false;  // a combo's rows show its text
  const bool own_text = dynamic_cast<const TCustomEdit*>(control) != nullptr;
  const TBusy busy(control);
  // One that was never shown here still has its parts where the form needed them.
  if (!control->Visible()) control->SetBounds(control->Left(), control->Top(), info.Rect.Width(), info.Rect.Height());
  if (auto* expander = dynamic_cast<TwwCellExpander*>(control))
    expander->PaintingOpenCopy = info.DataRow == Row() - TitleOffset() && expander->OpenDetail();
  // An edit control holds the text of the current record only, so the text of the painted row is
  // handed to it.
  control->PaintCopy(canvas, info.Rect, {own_text ? &text : nullptr, info.Rect.Height()});
  return true;
}

// --- Following ---------------------------------------------------------------------------------------------

// Before something moves, the control over the cell goes, and writes what was typed into it. When all has moved, the
// control of the new cell comes. So handlers of OnColExit and of scrolling see none, and those of OnColEnter the new
// one.

void TwwDBGrid::DataChanged() {
  // The selection follows the data before the base class reacts, and the control comes last, when
  // the current cell is settled.
  selection_.DataChanged();
  inherited::DataChanged();
  ShowCustomControl();
}

void TwwDBGrid::Scroll(int distance) {
  inherited::Scroll(distance);
  ShowCustomControl();
}

void TwwDBGrid::TopLeftChanged() {
  // The result is not looked at: scrolling goes on even if the control stays. HideCustomControl
  // would stop it with an Abort.
  TryHideCustomControl();
  inherited::TopLeftChanged();
  ShowCustomControl();
}

void TwwDBGrid::DoColEnter() {
  ShowCustomControl();
  if (!Is(csDestroying)) inherited::DoColEnter();
}

void TwwDBGrid::DoColExit() {
  // If the control keeps the focus, this raises Abort and the handlers of leaving the column are
  // not called.
  HideCustomControl();
  inherited::DoColExit();
}

void TwwDBGrid::Enter() {
  inherited::Enter();
  Post(this, [this] { ShowCustomControl(); });  // once the focus has arrived
}

void TwwDBGrid::Exit() {
  {
    // While this is set, HideCustomControl leaves a control that still has the focus alone. The
    // posted step below hides it afterwards.
    const TMeanwhile exiting(exiting_, true);
    inherited::Exit();
  }
  if (HasFocus()) return;  // what was typed could not be written
  Post(this, [this] {      // once the focus has gone
    if (CustomControlVisible() && !ContainsFocus() && !IsExpandButtonOpen()) cell_control_->SetVisible(false);
  });
}

// --- Keys and clicks ---------------------------------------------------------------------------------------

void TwwDBGrid::KeyAction(int key, TShiftState shift) {
  // Alt with Up or Down opens a list, and so does F4 without Ctrl. Alt+F4 does not count, since
  // with Alt only the two arrows are looked at.
  const bool opens_list = shift.Has(ssAlt) ? key == VK_UP || key == VK_DOWN : key == VK_F4 && !shift.Has(ssCtrl);
  if (opens_list && FocusCellControl())
    return PostKeyWithModifier(*cell_control_.Get(), key, shift.Has(ssAlt) ? VK_MENU : 0);
  const TUndisturbed still(this, Rearrangements());
  inherited::KeyAction(key, shift);
  // The base class may have moved, closed or destroyed something on this key. What follows needs
  // the grid as it was.
  if (!still || !DataLink()->Active() || shift.Has(ssCtrl) || shift.Has(ssAlt)) return;
  const int data_col = GetCurrentDataCol();
  if (key == VK_F2 && IsMemoCell(data_col) && !GetColumn(data_col).Control()) return ShowMemoDialog();
  if (Options().Has(dgRowSelect)) {
    // Space marks the record where several can be selected, and otherwise switches the check box
    // of the current column.
    if (key == VK_SPACE) Options().Has(dgMultiSelect) ? ToggleSelection() : void(ToggleCheckBoxCell(data_col));
    return;
  }
  if (key == VK_SPACE && ToggleCheckBoxCell(data_col)) return;
  // A button is pressed now, and released with the key.
  if (key == VK_SPACE && !dynamic_cast<TCustomEdit*>(cell_control_.Get()) && FocusCellControl())
    return TwwGridKeys::Press(*ParentForm(this)->ActiveControl(), key);
  if (key == VK_F2 && FocusCellControl()) return OpenRichText(data_col);
  if (key != VK_DELETE || !CanEditGrid()) return;
  // A cell without a control gets the text editor instead, and the key is handed to whichever of
  // the two is showing.
  if (!FocusCellControl()) ShowCellEditor();
  TWinControl* editor = CustomControlVisible() ? cell_control_.Get() : InplaceEditor();
  if (editor && editor->Visible()) HandOn(*editor, key);
}

void TwwDBGrid::CharAction(char character) {
  // The cast matters for letters beyond 127: where char is signed, the byte 233 is -23 and would
  // pass for a control character.
  const bool text = character == VK_BACK || static_cast<unsigned char>(character) >= ' ';
  if (text && CanEditGrid() && CellRect(Col(), Row()).Empty()) ScrollIntoView(Col(), TopRow());  // where one writes
  if (!UsesCellControl(Col(), Row()) && !IsMemoCell(GetCurrentDataCol())) return inherited::CharAction(character);
  // Such a cell has no text editor. A character is dropped if its control cannot take the focus,
  // or if it is a memo cell without one.
  if (!text || !CanEditGrid() || !FocusCellControl()) return;
  TypeCharacter(*cell_control_.Get(), character);
}

void TwwDBGrid::DblClick() {
  inherited::DblClick();
  if (!DataLink()->Active()) return;
  if (Is(csDestroying) || ClickedCol() < 0 || (ClickedCol() != Col() && !Options().Has(dgRowSelect))) return;
  const int data_col = ClickedCol() - IndicatorOffset();
  // With the single click option each of the two clicks has switched the box already, and this
  // would switch it a third time.
  if (!EditControlOptions().Has(ecoCheckboxSingleClick) && ToggleCheckBoxCell(data_col)) return;
  if (IsMemoCell(data_col) && !GetColumn(data_col).Control()) return ShowMemoOf(data_col);
  if (IsRichTextColumn(data_col) && FocusCellControl()) OpenRichText(data_col);
}

void TwwDBGrid::CellClicked(TPoint cell, TMouseButton button, TShiftState, TPoint at, bool moved) {
  if (button != mbLeft) return;
  if (EditControlOptions().Has(ecoCheckboxSingleClick) && ToggleCheckBoxCell(cell.X - IndicatorOffset())) return;
  if (Options().Has(dgRowSelect)) return;
  // The click that came to a cell also presses what is there now: a button of a group, a check box.
  if (!CustomControlVisible() && dynamic_cast<TwwCellExpander*>(GetColumn(GetCurrentDataCol()).Control())) {
    ShowCustomControl();  // the click that brought the focus
    moved = true;
  }
  TWinControl* control = cell_control_.Get();
  if (!moved || !CustomControlVisible() || dynamic_cast<TCustomEdit*>(control)) return;
  if (!control->BoundsRect().Contains(at)) return;
  for (const TMessage::TKind kind : {TMessage::MouseDown, TMessage::MouseUp}) {
    // The press can free the control or bring another one, and the release must not go to that.
    if (!cell_control_ || cell_control_.Get() != control) return;
    TMessage message{kind};
    // The message counts from the control's corner: a click at 130 over a control whose left edge
    // is at 120 arrives as 10.
    message.X = at.X - control->Left();
    message.Y = at.Y - control->Top();
    message.Shift = {ssLeft};
    control->Perform(message);
  }
  // The second press of a double click will be the control's first.
  if (cell_control_) SetProperty(*cell_control_.Get(), "GridClickTime", TickCount());
}

// True means that the key or click is used up, even where a box could not be changed; false lets
// the caller try something else with it.
bool TwwDBGrid::ToggleCheckBoxCell(int data_col) {
  std::string checked, unchecked;
  TField* field = Fields(data_col);
  if (!field || !GetCheckBoxValues(data_col, checked, unchecked)) return false;
  if (IsSelectedCheckBoxColumn(data_col)) {
    // This box stands for the selection and not for a value, so it works in a grid that cannot
    // edit and changes no data.
    if (!field->ReadOnly() && !GetColumn(data_col).ReadOnly()) ToggleSelection();
    return true;
  }
  if (!CanEditGrid()) return false;
  // With whole rows selected, a box in any column that is not fixed will do; otherwise it has to
  // be in the current one. The base class's count includes the indicator, so the offset is added
  // before comparing.
  const bool here = Options().Has(dgRowSelect) ? IndicatorOffset() + data_col >= TCustomGrid::FixedCols()
                                               : data_col == GetCurrentDataCol();
  if (!here || !BeginEdit(data_col)) return true;
  const std::string now = GetCellDisplayText(data_col);
  // The field is fetched again, since BeginEdit may have run handlers. With the values Yes and No,
  // "yes" becomes No, and anything else, an empty text too, becomes Yes.
  Fields(data_col)->SetEditText(SameText(now, checked) ? unchecked : checked);
  InvalidateCurrentRow();
  return true;
}
