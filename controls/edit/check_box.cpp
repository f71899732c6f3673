#include "controls/edit/check_box.h"

#include "controls/grid/component_routines.h"
#include "controls/grid/grid_types.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TwwWinButtonIndents) {
  PROPERTY(ButtonX, 0);
  PROPERTY(ButtonY, 0);
  PROPERTY(TextX, 0);
  PROPERTY(TextY, 0);
}

PUBLISHED(TwwCustomCheckBox) {
  PROPERTY(Controller, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DisableThemes, false);
  PROPERTY(AlwaysTransparent, false);
  OBJECT(Frame);
  PROPERTY(DynamicCaption, false);
  PROPERTY(ValueChecked, "True");
  PROPERTY(ValueUnchecked, "False");
  PROPERTY(DisplayValueChecked);
  PROPERTY(DisplayValueUnchecked);
  PROPERTY(ShowFocusRect, true);
  PROPERTY(NullAndBlankState, cbUnchecked);
  OBJECT(Indents);
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(CenterTextVertically, true);
  PROPERTY(ShowText, true);
}

PUBLISHED(TwwDBCustomCheckBox) {
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DataField, "");
  PROPERTY(ReadOnly, false);
}

PUBLISHED(TwwCheckBox) {}

namespace {

constexpr int box_size = 13;
constexpr int grid_margin = 3;  // around the box: what counts as a click on it in a cell

std::string FirstOf(const std::string& values) { return std::string(Trim(Split(values, ';')[0])); }

bool IsOneOf(const std::string& text, const std::string& values) {
  for (const std::string_view value : Split(values, ';'))
    if (SameText(Trim(value), text)) return true;
  return false;
}

}  // namespace

// --- TwwWinButtonIndents ------------------------------------------------------------------------------------

void TwwWinButtonIndents::Set(int& member, int pixels) {
  member = pixels;
  if (owner_) UpdateControl(*owner_);
}

void TwwWinButtonIndents::Assign(const TObject& source) {
  auto* indents = dynamic_cast<const TwwWinButtonIndents*>(&source);
  if (!indents) return inherited::Assign(source);
  SetButtonX(indents->button_x_);
  SetButtonY(indents->button_y_);
  SetTextX(indents->text_x_);
  SetTextY(indents->text_y_);
}

bool PaintCurrentCell(TWinControl& control, TField* field, TCanvas& canvas) {
  TWinControl* grid = control.Parent();
  if (!grid || !grid->InheritsFrom("TwwDBGrid") || !grid->Focused()) return false;
  canvas.Font.SetColor(clHighlightText);
  canvas.Brush = {clHighlight};
  const auto colors = GetEventByName<TCalcCellColorsEvent>(grid, "OnCalcCellColors");
  if (field) colors(grid, field, {}, true, canvas.Font, canvas.Brush);
  canvas.FillRect(control.ClientRect());
  DrawFocusRect(canvas, control.ClientRect(), canvas.Font.Color());
  return true;
}

// --- TwwCustomCheckBox --------------------------------------------------------------------------------------

TwwCustomCheckBox::TwwCustomCheckBox(TComponent* owner) : TCustomCheckBox(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
}

void TwwCustomCheckBox::SetValueChecked(const std::string& values) { value_checked_ = values, DataChange(); }
void TwwCustomCheckBox::SetValueUnchecked(const std::string& values) { value_unchecked_ = values, DataChange(); }
void TwwCustomCheckBox::SetNullAndBlankState(TCheckBoxState state) { null_state_ = state, DataChange(); }

void TwwCustomCheckBox::SetDisplayValueChecked(const std::string& text) {
  display_checked_ = text;
  SetDynamicCaption(dynamic_caption_);
}

void TwwCustomCheckBox::SetDisplayValueUnchecked(const std::string& text) {
  display_unchecked_ = text;
  SetDynamicCaption(dynamic_caption_);
}

void TwwCustomCheckBox::SetDynamicCaption(bool value) {
  dynamic_caption_ = value;
  if (value)
    SetCaption(State() == cbChecked ? DisplayValueChecked() : State() == cbGrayed ? "" : DisplayValueUnchecked());
  Invalidate();
}

// The caption has changed before anybody hears of the click.
void TwwCustomCheckBox::SetState(TCheckBoxState state) {
  if (dynamic_caption_ && state != State())
    SetCaption(state == cbChecked ? DisplayValueChecked() : state == cbGrayed ? "" : DisplayValueUnchecked());
  inherited::SetState(state);
}

void TwwCustomCheckBox::Loaded() {
  inherited::Loaded();
  DataChange();
  SetDynamicCaption(dynamic_caption_);
}

bool TwwCustomCheckBox::Stores(std::string_view property) const {
  if (property == "DisplayValueChecked") return !display_checked_.empty();
  if (property == "DisplayValueUnchecked") return !display_unchecked_.empty();
  return inherited::Stores(property);
}

void TwwCustomCheckBox::SetImages(TImageList* images) {
  images_ = images;
  if (images) images->FreeNotification(this);
  Invalidate();
}

void TwwCustomCheckBox::SetController(TwwController* controller) {
  if (controller == controller_) return;
  AssignController(controller_, controller, *this);
  if (controller) frame_.Assign(controller->Frame());
}

void TwwCustomCheckBox::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation != opRemove) return;
  if (component == images_) SetImages(nullptr);
  if (component == controller_) controller_ = nullptr;
}

// --- Places -------------------------------------------------------------------------------------------------

TRect TwwCustomCheckBox::GetCheckRect() const {
  const TImageList* images = GetImages();
  const bool pictures = images && images->Count() > 0;
  const int width = pictures ? images->Width() : box_size, height = pictures ? images->Height() : box_size;
  auto& self = const_cast<TwwCustomCheckBox&>(*this);
  const bool line = self.frame_.Enabled() && self.frame_.FocusBorders().Has(efLeftBorder);
  int indent = self.indents_.ButtonX() + GetExtraIndent() + 1 + IsInGrid(*this);
  if (line) indent = std::max(indent, 3);
  const TAlignment alignment = GetAlignment();
  const int left = alignment == taCenter        ? (ClientWidth() - width) / 2
                   : alignment == taLeftJustify ? ClientWidth() - indent - width - 1
                                                : indent;
  return TRect::Of(left, (ClientHeight() - height) / 2 + self.indents_.ButtonY(), width, height);
}

TRect TwwCustomCheckBox::GetTextRect() const {
  auto& self = const_cast<TwwCustomCheckBox&>(*this);
  const TRect box = GetCheckRect();
  const int indent = self.indents_.TextX();
  const std::string text = GetDisplayCaption();
  const TSize size = CalcText(self.Font(), text.empty() ? "0" : text, 0, GetTextFormat());
  const int top = center_text_ ? (ClientHeight() - size.Height) / 2 : 1;
  const int left = GetAlignment() == taLeftJustify ? indent + 2 : box.Right + 4 + indent;
  return TRect::Of(left, top + self.indents_.TextY(), text.empty() ? 0 : size.Width, size.Height);
}

bool TwwCustomCheckBox::InToggleArea(int x, int y) const {
  return IsInGrid(*this) ? GetCheckRect().Shrunk(-grid_margin).Contains({x, y}) : inherited::InToggleArea(x, y);
}

// --- Painting -----------------------------------------------------------------------------------------------

std::string TwwCustomCheckBox::GetDisplayCaption() const {
  if (!dynamic_caption_ || !PaintingCopy()) return Caption();
  const TCheckBoxState state = GetDisplayState();
  return state == cbChecked ? DisplayValueChecked() : state == cbGrayed ? "" : DisplayValueUnchecked();
}

void TwwCustomCheckBox::PaintBackground(TCanvas& canvas) {
  const bool see_through = frame_.IsTransparentFrameActive() && (always_transparent_ || !frame_.Focused());
  if (see_through || !ShouldFillBackground()) return;
  const bool own = frame_.Enabled() && !frame_.Focused() && frame_.NonFocusColor() != clNone;
  canvas.FillRect(ClientRect(), own ? frame_.NonFocusColor() : Color());
}

void TwwCustomCheckBox::Paint(TCanvas& canvas) {
  const bool in_cell = !PaintingCopy() && PaintCurrentCell(*this, GetField(), canvas);
  if (!IsCheckHidden()) DrawCheck(canvas);
  if (show_text_) DrawCaption(canvas, in_cell);
  if (!PaintingCopy() && !in_cell) frame_.PaintEdge(canvas);
}

void TwwCustomCheckBox::DrawCheck(TCanvas& canvas) {
  const TRect box = GetCheckRect();
  const TCheckBoxState state = PaintingCopy() ? GetDisplayState() : State();
  const TImageList* images = GetImages();
  if (images && images->Count() > 0) {
    const int index = state == cbChecked ? 1 : state == cbGrayed ? 2 : 0;
    if (index < images->Count()) return images->Draw(canvas, box.Left, box.Top, index);
    return canvas.FillRect(box, clBtnFace);
  }
  TLooks looks = PaintingCopy() ? TLooks{} : Looks() - TLooks{lkChecked, lkMixed};
  if (state == cbChecked) looks += {lkChecked};
  if (state == cbGrayed) looks += {lkMixed};
  DrawCheckBox(canvas, box.Left, box.Top, looks);
}

void TwwCustomCheckBox::DrawCaption(TCanvas& canvas, bool highlighted) {
  const std::string text = GetDisplayCaption();
  if (text.empty()) return;
  const TRect rect = GetTextRect();
  if (!PaintingCopy() && !highlighted) {
    const TLooks looks = Looks();
    canvas.Font.SetColor(looks.Has(lkDisabled) || looks.Has(lkHot) ? ButtonTextColor(looks - TLooks{lkPressed})
                                                                   : frame_.TextColor());
  }
  DrawText(canvas, text, rect, GetTextFormat() + TTextFlags{tfNoClip});
  if (!PaintingCopy() && Focused() && show_focus_rect_)
    DrawFocusRect(canvas, {rect.Left - 2, rect.Top - 1, rect.Right + 2, rect.Bottom}, canvas.Font.Color());
}

void TwwCustomCheckBox::MouseEnter() {
  frame_.EnterMouse();
  inherited::MouseEnter();
}

void TwwCustomCheckBox::MouseLeave() {
  frame_.LeaveMouse();
  inherited::MouseLeave();
}

void TwwCustomCheckBox::FocusGained() {
  inherited::FocusGained();
  frame_.SetFocused(true);
}

void TwwCustomCheckBox::FocusLost() {
  inherited::FocusLost();
  frame_.SetFocused(false);
}

// --- TwwDBCustomCheckBox ------------------------------------------------------------------------------------

TwwDBCustomCheckBox::TwwDBCustomCheckBox(TComponent* owner) : TwwCustomCheckBox(owner) {
  link_.OnDataChange = {this, &TwwDBCustomCheckBox::LinkDataChange};
  link_.OnUpdateData = {this, &TwwDBCustomCheckBox::UpdateData};
  link_.OnFocusControl = {this, &TwwDBCustomCheckBox::FocusControl};
}

void TwwDBCustomCheckBox::FocusControl(TObject*) {
  if (CanFocus()) SetFocus();
}

TCheckBoxState TwwDBCustomCheckBox::GetDisplayState() const {
  const TField* field = Field();
  if (!field) return DataSource() && !DataField().empty() ? NullAndBlankState() : State();
  if (field->IsNull()) return NullAndBlankState();
  if (field->DataType() == ftBoolean) return field->AsBoolean() ? cbChecked : cbUnchecked;
  const std::string text = field->Text();
  return IsOneOf(text, ValueChecked())     ? cbChecked
         : IsOneOf(text, ValueUnchecked()) ? cbUnchecked
                                           : NullAndBlankState();
}

void TwwDBCustomCheckBox::DataChange() {
  if (Is(csDestroying)) return;
  SetState(GetDisplayState());
  if (DataSource() && DataSource()->State() == dsBrowse) SetModified(false);
  Invalidate();
}

void TwwDBCustomCheckBox::UpdateData(TObject*) {
  TField& field = *Field();
  if (State() == cbGrayed) return field.Clear();
  if (field.DataType() == ftBoolean) return field.SetAsBoolean(Checked());
  field.SetText(FirstOf(Checked() ? ValueChecked() : ValueUnchecked()));
}

void TwwDBCustomCheckBox::Toggle() {
  if (DataSource() && !DataField().empty()) {
    if (!link_.Edit()) return Beep();
    link_.Modified();
    SetModified(true);
    return inherited::Toggle();
  }
  ReadOnly() ? Beep() : inherited::Toggle();
}

void TwwDBCustomCheckBox::Exit() {
  link_.UpdateRecord();
  inherited::Exit();
}

// Escape takes back what was ticked; the next one is the dialog's.
bool TwwDBCustomCheckBox::ChildKey(int key, TShiftState shift) {
  return key == VK_ESCAPE && shift.Empty() && Modified() ? false : inherited::ChildKey(key, shift);
}

void TwwDBCustomCheckBox::KeyPress(char& key) {
  inherited::KeyPress(key);
  if (key != VK_ESCAPE || !Modified()) return;
  link_.Reset();
  SetModified(false);
  key = 0;
}
