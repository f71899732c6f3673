#include "controls/graphic/combos/combo_base.h"

#include "controls/edit/typing.h"
#include "controls/graphic/base/common.h"
#include "controls/grid/data_grid.h"
#include "controls/services/intl.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

PUBLISHED(TfcCustomCombo) {
  PROPERTY(Controller, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DisableThemes, false);
  PROPERTY(DataField, "");
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  OBJECT(DevoVirev);
  PROPERTY(AutoSize, true);
  PROPERTY(AlignmentVertical, fcavTop);
  PROPERTY(AllowClearKey, false);
  PROPERTY(ShowButton, true);
  PROPERTY(ShowMatchText, true);
  PROPERTY(ButtonStyle, cbsDownArrow);
  OBJECT(ButtonEffects);
  OBJECT(ButtonGlyph);
  PROPERTY(ButtonWidth, 0);
  PROPERTY(DropDownCount);
  PROPERTY(DropDownWidth, 0);
  OBJECT(Frame);
  PROPERTY(Style);
  EVENT(OnDropDown);
  EVENT(OnCloseUp);
}

namespace {

bool GridHas(const TControl& control, TwwDBGridOption option) {
  const auto* grid = dynamic_cast<const TwwDBGrid*>(control.Parent());
  return grid && grid->Options().Has(option);
}

TRect ScreenRect(const TControl& control) {
  const TPoint corner = control.ClientToScreen({0, 0}) - control.ClientArea().TopLeft();
  return TRect::Of(corner.X, corner.Y, control.Width(), control.Height());
}

}  // namespace

TfcCustomCombo::TfcCustomCombo(TComponent* owner) : TCustomEdit(owner), button_(*new TfcDropDownButton(this, frame_)) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  button_.OnMouseDown = {this, &TfcCustomCombo::ButtonMouseDown};
  button_.OnDraw = [this](TCanvas& canvas, const TRect& rect, TLooks looks, bool& default_paint) {
    DrawButton(canvas, rect, looks, default_paint);
  };
  link_.OnDataChange = [this](TObject*) {
    if (!Is(csDestroying)) DataChange();
  };
  link_.OnEditingChange = [this](TObject*) { EditingChange(); };
  link_.OnUpdateData = [this](TObject*) { UpdateData(); };
  link_.OnFocusControl = [this](TObject*) {
    if (CanFocus()) SetFocus();
  };
}

TfcCustomCombo::~TfcCustomCombo() = default;

void TfcCustomCombo::BeforeDestruction() {
  drop_down_.Hide();
  inherited::BeforeDestruction();
}

bool TfcCustomCombo::Stores(std::string_view property) const {
  if (property == "ButtonGlyph") return IsButtonGlyphStored();
  return property != "DevoVirev" && inherited::Stores(property);
}

// --- Places -------------------------------------------------------------------------------------------------

void TfcCustomCombo::SetAutoSize(bool value) { auto_size_ = value, AdjustSize(); }
void TfcCustomCombo::SetAlignmentVertical(TfcAlignVertical alignment) { vertical_ = alignment, SetEditRect(); }
void TfcCustomCombo::SetShowButton(bool value) { button_.SetVisible(value), SetEditRect(); }

void TfcCustomCombo::AdjustSize() {
  if (auto_size_ && BorderStyle() == bsNone && HandleAllocated() && !fcIsInGrid(*this)) frame_.AdjustHeight();
}

int TfcCustomCombo::GetTopOffset() {
  if (vertical_ == fcavCenter) return (ClientHeight() - FontMetrics(Font()).Height) / 2;
  return frame_.TextRect(BorderStyle()).Top;
}

TRect TfcCustomCombo::GetEditRect() {
  TRect rect = frame_.TextRect(BorderStyle(), GetButtonAreaWidth());
  rect.Top = GetTopOffset();
  if (const int indent = GetLeftIndent()) rect.Left += indent - (BorderStyle() != bsNone);  // a picture needs less air
  rect.Right = std::max(rect.Right, rect.Left + 10);
  return rect;
}

TRect TfcCustomCombo::GetPaintRect() {
  TRect rect = ClientRect();
  if (!PaintingCopy()) rect.Right -= GetButtonAreaWidth();
  return rect;
}

TRect TfcCustomCombo::GetTextRect(const TRect& rect, bool grid_cell) {
  const int height = FontMetrics(Font()).Height;
  if (!grid_cell && !PaintingCopy()) {
    const TRect edit = GetEditRect();
    return {edit.Left, edit.Top, edit.Right, edit.Top + height};
  }
  const TPoint origin = rect.TopLeft() + TwwEditFrame::CellTextOrigin(*this);
  const int top = vertical_ == fcavCenter ? (rect.Top + rect.Bottom - height) / 2 : origin.Y;
  return {origin.X + GetLeftIndent(), top, rect.Right - 1, top + height};
}

void TfcCustomCombo::SetEditRect() {
  UpdateButtonPosition();
  TCustomEdit::SetEditRect(GetEditRect());
  Invalidate();
}

void TfcCustomCombo::CreateWnd() {
  inherited::CreateWnd();
  AdjustSize();
  SetEditRect();
}

void TfcCustomCombo::Resize() {
  inherited::Resize();
  SetEditRect();
}

void TfcCustomCombo::FontChanged() {
  inherited::FontChanged();
  AdjustSize();
  SetEditRect();
}

void TfcCustomCombo::EnabledChanged() {
  inherited::EnabledChanged();
  button_.SetEnabled(Enabled());
}

// --- Painting -----------------------------------------------------------------------------------------------

bool TfcCustomCombo::IsTransparentEffective() const {
  return frame_.IsTransparentFrameActive() && !fcIsDesigning(*this);
}

void TfcCustomCombo::PaintBorder(TCanvas& canvas) {
  inherited::PaintBorder(canvas);
  button_.PaintRim(canvas);
}

void TfcCustomCombo::Paint(TCanvas& canvas) {
  const TPaintCopy* copy = PaintingCopy();
  if (copy) {
    const std::string text = copy->Text ? *copy->Text : Field() ? Field()->AsString() : Text();
    return PaintText(canvas, GetPaintRect(), true, false, text);
  }
  canvas.Font.SetColor(frame_.TextColor());
  if (!HasFocus() && (frame_.Enabled() || WantsCustomPaint())) {
    PaintText(canvas, GetPaintRect(), true, false, Text());
  } else {
    TCustomEdit::PaintText(canvas);
    const TMeanwhile painted(edit_painted_, true);
    AfterEditPaint(canvas);
  }
  DrawFrame(canvas);
}

bool TfcCustomCombo::PaintCaption(TCanvas& whole, const TRect& rect, bool highlight, bool grid_cell,
                                  const std::string& text, TAlignment alignment) {
  const bool elsewhere = grid_cell || PaintingCopy();  // in a cell that has its colours already
  const bool bar = highlight && !PaintingCopy() && (grid_cell || (HasFocus() && !CanTypeText()));
  TCanvas canvas(whole, {0, 0, rect.Right, rect.Bottom});
  const bool current = !elsewhere && PaintCurrentCell(*this, Field(), canvas, rect);
  if (bar && !current) {
    const TRect marked = fcIsInGrid(*this) || grid_cell ? rect : rect.Shrunk(1);
    if (edit_painted_) canvas.FillRect(rect, Color());
    canvas.FillRect(marked, RowColors().Back);
    canvas.Font.SetColor(RowColors().Text);
    if (!grid_cell) DrawFocusRect(canvas, marked, RowColors().Text);
  } else if (!current && !elsewhere && edit_painted_) {
    if (HasFocus() || alignment == taLeftJustify) return false;
    frame_.PaintBackground(canvas);
  }
  TTextFlags flags{tfSingleLine, tfNoPrefix};
  if (SideOf(alignment) == taRightJustify) flags += {tfRight};
  DrawText(canvas, text, GetTextRect(rect, grid_cell), flags);
  return bar || current;
}

// --- Opening and closing ------------------------------------------------------------------------------------

void TfcCustomCombo::DropDown() {
  if (drop_down_.Shown()) return;
  const TBusy busy(this);
  picked_ = left_ = false;
  DoDropDown();
  if (Is(csDestroying) || !Showing()) return;
  constexpr int border = 2 * TMetrics::Border;
  const TSize item = GetItemSize();
  const int count = GetItemCount();
  const int height = count > 0 ? item.Height * std::min(std::max(drop_down_count_, 1), count) : Height();
  const int width = item.Width ? std::max(Width(), item.Width + border + 2 * TMetrics::ScrollBar) : Width();
  TWinControl& container = GetDropDownContainer();
  container.SetBounds(0, 0, width, height + border);
  container.SetColor(GetDropDownControl().Color());
  container.SetVisible(true);
  drop_down_.Show(container);
  EnableEdit();
  Invalidate();
  DoAfterDropDown();
}

void TfcCustomCombo::PickRow() {
  picked_ = true;
  CloseUp(true);
}

void TfcCustomCombo::CloseUp(bool accept) {
  const TBusy busy(this);
  const bool was_open = drop_down_.Shown();
  if (was_open) {
    if (GetDropDownContainer().ContainsControl(Capture())) SetCapture(nullptr);
    drop_down_.Hide();
    GetDropDownContainer().SetVisible(false);
    Invalidate();
  }
  if (style_ == csDropDownList) DisableEdit();
  if (was_open) {
    const bool taken = EndChoice(accept);
    if (Is(csDestroying)) return;
    by_choice_ = accept && (taken || picked_);
    DoCloseUp(left_ ? by_choice_ : accept);  // may hide or free the combo
  }
  if (!Is(csDestroying) && CanTypeText()) SelectAll();
}

void TfcCustomCombo::CloseUpIfMouseOutside() {
  if (!ScreenRect(GetDropDownControl()).Contains(CursorPos()) && !ScreenRect(*this).Contains(CursorPos()))
    CloseUp(false);
}

// The list waits until the press has been dealt with: a descendant may open a dialog in its place.
void TfcCustomCombo::DropDownSoon() {
  Post(this, [this] {
    const TBusy busy(this);
    if (Focused() && !IsDroppedDown()) DropDown();
  });
}

void TfcCustomCombo::CancelMode(TControl* sender) {
  if (!IsDroppedDown() || drop_down_.Owns(sender)) return;
  left_ = true;
  CloseUp(true);
}

void TfcCustomCombo::VisibleChanged() {
  if (!Visible() && IsDroppedDown()) CloseUp(false);
  inherited::VisibleChanged();
}

// --- Field --------------------------------------------------------------------------------------------------

void TfcCustomCombo::SetDataSource(TDataSource* source) {
  link_.SetDataSource(source);
  if (!source) ApplyStyle();
}

bool TfcCustomCombo::IsDataBound() const { return DataSource() && DataSource()->DataSet() && !DataField().empty(); }

void TfcCustomCombo::TakeFieldSize() {
  const TField* field = Field();
  if (field && field->DataType() == ftString && !MaxLength() && !Is(csDesigning)) SetMaxLength(field->Size());
}

void TfcCustomCombo::DataChange() {
  const TField* field = Field();
  if (!field) return SetText(Is(csDesigning) ? Name() : "");
  TakeFieldSize();
  SetText(HasFocus() && link_.CanModify() ? field->Text() : field->DisplayText());
}

void TfcCustomCombo::UpdateData() {
  if (Field() && Field()->Text() != Text()) Field()->SetText(Text());
}

bool TfcCustomCombo::IsReadOnly() const { return ReadOnly() || link_.ReadOnly() || (Field() && !Field()->CanModify()); }

bool TfcCustomCombo::CanEdit() {
  if (IsReadOnly()) return false;
  const TDataSource* source = DataSource();
  if (source && !source->AutoEdit() && source->State() != dsEdit && source->State() != dsInsert) return false;
  return !Field() || link_.Edit();
}

void TfcCustomCombo::SetModified(bool value) {
  if (value && DataSource() && (DataSource()->State() == dsEdit || DataSource()->State() == dsInsert)) link_.Modified();
  TCustomEdit::SetModified(value);
}

void TfcCustomCombo::Reset() {
  if (Field()) link_.Reset();
  SelectAll();
  SetModified(false);
}

// --- Text ---------------------------------------------------------------------------------------------------

void TfcCustomCombo::SetStyle(TfcComboStyle style) {
  if (std::exchange(style_, style) != style) ApplyStyle();
}

void TfcCustomCombo::ApplyStyle() {
  EnableEdit();
  if (style_ != csDropDownList) return;
  SetWindowReadOnly(true);
  DisableEdit();
}

void TfcCustomCombo::SetShowMatchText(bool value) {
  show_match_text_ = value;
  PrepareChoosing();
  Invalidate();
}

void TfcCustomCombo::PrepareChoosing() {
  if (style_ != csDropDownList) return;
  EnableEdit();
  DisableEdit();
}

void TfcCustomCombo::DisableEdit() {
  if (show_match_text_) return;
  SetCaretVisible(false);
  SetWindowReadOnly(true);
}

void TfcCustomCombo::EnableEdit() {
  SetCaretVisible(true);
  SetWindowReadOnly(false);
}

// What the user has typed, erased or pasted must reach the field, whichever key did it.
void TfcCustomCombo::Change() {
  if (!Field() || (Modified() && style_ == csDropDown)) SetModified(true);
  inherited::Change();
}

void TfcCustomCombo::DoCut() {
  if (style_ == csDropDownList) return CopyToClipboard();
  if (CanEdit()) inherited::DoCut();
}

void TfcCustomCombo::DoPaste() {
  if (style_ == csDropDown && CanEdit()) inherited::DoPaste();
}

void TfcCustomCombo::DoUndo() {
  if (style_ == csDropDown && CanUndo() && CanEdit()) inherited::DoUndo();
}

// --- Focus --------------------------------------------------------------------------------------------------

void TfcCustomCombo::SetHasFocus(bool value) {
  if (HasFocus() == value) return;
  frame_.SetFocused(value);
  UpdateButtonPosition();  // the frame is double with the focus
  if (Field() && WhyMisfit().empty()) link_.Reset();
}

void TfcCustomCombo::Enter() {
  SetHasFocus(true);
  if (AutoSelect() && !ShiftState().Has(ssLeft)) SelectAll();
  DoEnter();
}

void TfcCustomCombo::DoEnter() {
  if (!Field()) SetModified(false);
  inherited::DoEnter();
}

void TfcCustomCombo::Exit() {
  LeaveField(*this, link_, [this] {
    SetHasFocus(false);
    inherited::Exit();
  });
}

void TfcCustomCombo::FocusGained() {
  inherited::FocusGained();
  PrepareChoosing();
}

void TfcCustomCombo::FocusLost() {
  inherited::FocusLost();
  if (IsDroppedDown()) CloseUp(true);
}

// --- Mouse --------------------------------------------------------------------------------------------------

TCursor TfcCustomCombo::CursorAt(TPoint point) const {
  return style_ == csDropDownList ? crArrow : inherited::CursorAt(point);
}

void TfcCustomCombo::ButtonMouseDown(TObject*, TMouseButton button, TShiftState, int, int) {
  if (button != mbLeft) return;
  if (IsDroppedDown()) return CloseUp(true);
  if (TakeFocus()) DropDownSoon();
}

void TfcCustomCombo::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (style_ != csDropDownList || Is(csDestroying)) return;
  if (Capture() == this) SetCapture(nullptr);  // a drag goes on in the list
  if (IsDroppedDown() || button != mbLeft) return CloseUp(true);
  DropDownSoon();
}

bool TfcCustomCombo::MouseWheel(TShiftState shift, int notches, TPoint screen) {
  if (!IsDroppedDown()) return inherited::MouseWheel(shift, notches, screen);
  TMessage message{TMessage::MouseWheel};
  message.Key = notches;
  message.Shift = shift;
  GetDropDownControl().Perform(message);
  return true;
}

void TfcCustomCombo::MouseEnter() {
  if (frame_.EnterMouse()) Quietly([this] { DoMouseEnter(); });
}

void TfcCustomCombo::MouseLeave() {
  if (frame_.LeaveMouse()) Quietly([this] { DoMouseLeave(); });
}

// --- Keys ---------------------------------------------------------------------------------------------------

bool TfcCustomCombo::ChildKey(int key, TShiftState shift) {
  const bool in_grid = fcIsInGrid(*this);
  if (shift.Has(ssAlt) && key >= 'A' && key <= 'Z') CloseUp(true);  // the button with it may show another record
  if (Is(csDestroying)) return true;
  if (shift.Has(ssAlt)) return key != VK_UP && key != VK_DOWN && inherited::ChildKey(key, shift);
  if ((key == VK_RETURN || key == VK_ESCAPE) && IsDroppedDown()) return false;
  if (key == VK_ESCAPE && (Modified() || in_grid)) return false;
  if (key == VK_TAB && IsDroppedDown()) {
    CloseUp(true);
    if (Is(csDestroying) || !Focused()) return true;  // a handler has moved the focus already
  }
  if (in_grid && (key == VK_RETURN || (key == VK_TAB && GridHas(*this, dgTabs)))) return GiveToGrid(key, shift), true;
  return inherited::ChildKey(key, shift);
}

void TfcCustomCombo::HandleDropDownKeys(int& key, TShiftState shift) {
  if (key == VK_RETURN && IsDroppedDown() && !shift.Has(ssAlt)) return key = 0, PickRow();
  OpenOrCloseByKey(*this, key, shift);
}

// The combo decides itself which keys leave its cell, so that its handlers hear of them.
bool TfcCustomCombo::KeepsKey(int key, TShiftState) const { return key != VK_TAB && key != VK_RETURN; }

bool TfcCustomCombo::LeavesCell(int key, TShiftState shift) const {
  const int start = SelStart(), end = start + SelLength(), length = static_cast<int>(Text().size());
  const auto sideways = [&](bool at_edge) {
    if (fcIsInDataInspector(*this) && (key == VK_LEFT || key == VK_RIGHT)) return false;
    if (!CanTypeText() || style_ == csDropDownList) return true;
    return GridHas(*this, dgAlwaysShowEditor) && (shift.Has(ssCtrl) || at_edge);
  };
  switch (key) {
    case VK_ESCAPE: return !Modified();
    case VK_PRIOR:
    case VK_NEXT:
    case VK_UP:
    case VK_DOWN: return !shift.Has(ssAlt);
    case VK_LEFT:
    case VK_HOME: return sideways(start == 0 && (end == 0 || end == length));
    case VK_RIGHT:
    case VK_END: return sideways(end == length && (start == 0 || start == end));
    case VK_INSERT: return !shift.Has(ssShift);
    case VK_DELETE: return shift.Has(ssCtrl);
    default: return false;
  }
}

void TfcCustomCombo::GiveToGrid(int key, TShiftState shift) {
  const TRef<TWinControl> grid = Parent();
  if (grid->CanFocus()) grid->SetFocus();
  if (!grid || !grid->ContainsFocus()) return;
  TMessage message{TMessage::KeyDown};
  message.Key = key;
  message.Shift = shift;
  grid->Perform(message);
}

void TfcCustomCombo::HandleGridKeys(int& key, TShiftState shift) {
  if (!key || !fcIsInGrid(*this) || (IsDroppedDown() && key >= VK_PRIOR && key <= VK_DOWN)) return;
  if (LeavesCell(key, shift)) return GiveToGrid(std::exchange(key, 0), shift);
  Parent()->OnKeyDown(Parent(), key, shift);
  if (key != VK_F2) return;
  const int length = static_cast<int>(Text().size());
  if (CanTypeText() && style_ == csDropDown) SetSelection(length, length);
  key = 0;
}

void TfcCustomCombo::KeyDown(int& key, TShiftState shift) {
  if (key == VK_ESCAPE && Modified() && !IsDroppedDown()) {
    Reset();
    key = 0;
  }
  HandleDropDownKeys(key, shift);
  if (!Is(csDestroying)) HandleGridKeys(key, shift);
  if (Is(csDestroying)) return void(key = 0);
  key ? inherited::KeyDown(key, shift) : OnKeyDown(this, key, shift);
  if ((key == VK_DELETE || (key == VK_INSERT && shift.Has(ssShift))) && !CanEdit()) key = 0;
}

void TfcCustomCombo::KeyPress(char& key) {
  constexpr char copy = 3, paste = 22, cut = 24, word_back = 127;
  inherited::KeyPress(key);
  const bool changes = IsTextCharacter(key) || key == VK_BACK || key == word_back || key == paste || key == cut;
  if (IsReadOnly() && key != copy) key = 0;
  if (key && changes && !(CanTypeText() && (IsDroppedDown() || CanEdit()))) key = 0;
  if (key == VK_ESCAPE || ((key == VK_TAB || key == VK_RETURN) && fcIsInGrid(*this))) key = 0;
}
