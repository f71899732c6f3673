/*
 * Holds the settings of a frame that a field draws inside itself, and derives from them where the
 * text stands, how high the control is, and its colours and edge. After a setting was altered,
 * Changed makes the control measure itself, place its text and repaint. Focus and mouse are kept
 * apart from the settings: SetFocused, EnterMouse and LeaveMouse record them, and Looks, TextColor
 * and the painting methods read them. A frame inside a grid counts as not effective, so its edge
 * and transparency are dropped there. TwwButtonEffects is a smaller store that hands its two
 * settings to a button by property name.
 */
#include "controls/edit/edit_frame.h"

#include "controls/grid/data_grid.h"
#include "controls/services/component_places.h"
#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/published.h"
#include "platform/ui/message.h"

// The second value of an entry equals the initial value of its member in the class, so the two
// have to be changed together. Sets are given as bits.
PUBLISHED(TwwEditFrame) {
  PROPERTY(Enabled, false);
  PROPERTY(Transparent, false);
  PROPERTY(AutoSizeHeightAdjust, 0);
  PROPERTY(FocusBorders, TwwEditFrameEnabledSet{efLeftBorder, efTopBorder, efRightBorder, efBottomBorder}.Bits());
  PROPERTY(NonFocusBorders, TwwEditFrameEnabledSet{efBottomBorder}.Bits());
  PROPERTY(FocusStyle, efsFrameBox);
  PROPERTY(NonFocusStyle, efsFrameBox);
  PROPERTY(NonFocusTextOffsetX, 0);
  PROPERTY(NonFocusTextOffsetY, 0);
  PROPERTY(NonFocusTransparentFontColor, clNone);
  PROPERTY(NonFocusColor, clNone);
  PROPERTY(NonFocusFontColor, clNone);
  PROPERTY(MouseEnterSameAsFocus, false);
}

PUBLISHED(TwwButtonEffects) {
  PROPERTY(Flat, false);
  PROPERTY(Transparent, false);
}

// The cast yields null for a component that is missing or has no window. Settings can still be
// stored and copied then, but SetController, EnterMouse and LeaveMouse require a windowed control.
TwwEditFrame::TwwEditFrame(TComponent* control) : control_(dynamic_cast<TWinControl*>(control)) {}

// --- Settings -----------------------------------------------------------------------------------------------

// The text may have moved: a control places it again when its font or size seems to change.
void TwwEditFrame::Changed() {
  if (!control_ || control_->Is(csDestroying)) return;
  // Comes before the resize message, so that the text is placed within the new height. A control
  // with AutoSize off keeps the height it was given.
  if (GetOrdPropertyByName(control_, "AutoSize")) SetProperty(*control_, "AutoSize", true);  // to another height, maybe
  TMessage message{TMessage::Resize};
  control_->Perform(message);
  control_->Invalidate();
}

void TwwEditFrame::SetEnabled(bool value) {
  // The exchange stores the value before the tests, so the setting is kept even without a control.
  if (std::exchange(enabled_, value) == value || !control_) return;
  // The frame replaces the edit's own border; both together would draw two. Disabling the frame
  // later does not bring the border back.
  if (value && (control_->InheritsFrom("TCustomEdit") || control_->InheritsFrom("TCustomRichEdit")))
    SetBorderStyleProperty(*control_, false);
  Changed();
}

void TwwEditFrame::SetTransparent(bool value) {
  if (std::exchange(transparent_, value) != value) Changed();
}

// Unlike SetEnabled and SetTransparent, these setters go through Set, which calls Changed even
// when the value stays the same.
void TwwEditFrame::SetFocusBorders(TwwEditFrameEnabledSet borders) { Set(focus_borders_, borders); }
void TwwEditFrame::SetNonFocusBorders(TwwEditFrameEnabledSet borders) { Set(non_focus_borders_, borders); }
void TwwEditFrame::SetFocusStyle(TwwEditFocusStyle style) { Set(focus_style_, style); }
void TwwEditFrame::SetNonFocusStyle(TwwEditFocusStyle style) { Set(non_focus_style_, style); }
void TwwEditFrame::SetNonFocusTextOffsetX(int pixels) { Set(offset_x_, pixels); }
void TwwEditFrame::SetNonFocusTextOffsetY(int pixels) { Set(offset_y_, pixels); }
void TwwEditFrame::SetNonFocusColor(TColor color) { Set(color_, color); }
void TwwEditFrame::SetNonFocusFontColor(TColor color) { Set(font_color_, color); }
void TwwEditFrame::SetNonFocusTransparentFontColor(TColor color) { Set(transparent_font_color_, color); }

void TwwEditFrame::CopyFrom(const TwwEditFrame& source, bool always) {
  SetEnabled(source.enabled_);
  SetTransparent(source.transparent_);
  // By now enabled_ is the source's value, so this asks whether the source is enabled. A disabled
  // source with a red NonFocusColor leaves the colour here untouched unless `always` is set.
  if (!always && !enabled_) return;
  // The members are written directly, not through their setters, so that one Changed at the end
  // serves them all.
  mouse_enter_same_as_focus_ = source.mouse_enter_same_as_focus_;
  height_adjust_ = source.height_adjust_;
  focus_borders_ = source.focus_borders_;
  non_focus_borders_ = source.non_focus_borders_;
  focus_style_ = source.focus_style_;
  non_focus_style_ = source.non_focus_style_;
  offset_x_ = source.offset_x_;
  offset_y_ = source.offset_y_;
  color_ = source.color_;
  font_color_ = source.font_color_;
  transparent_font_color_ = source.transparent_font_color_;
  Changed();
}

void TwwEditFrame::Assign(const TObject& source) {
  if (auto* frame = dynamic_cast<const TwwEditFrame*>(&source)) return CopyFrom(*frame, false);
  inherited::Assign(source);
}

TwwController* TwwEditFrame::Controller() const { return controller_.Get(); }

void TwwEditFrame::SetController(TwwController* controller) {
  TwwController* present = Controller();
  if (controller == present) return;
  // Called while controller_ still holds the old one, as both are passed. Going to null keeps the
  // settings taken over earlier, because nothing is assigned then.
  AssignController(present, controller, *control_);
  controller_ = controller;
  if (controller) Assign(controller->Frame());
}

TwwEditFrame* TwwEditFrame::GetFrame(const TObject& control) {
  auto* frame = GetObjectPropertyByName<TwwEditFrame>(&control, "Frame");
  return frame ? frame : GetObjectPropertyByName<TwwEditFrame>(&control, "EditFrame");
}

// --- Places -------------------------------------------------------------------------------------------------

bool TwwEditFrame::IsFrameEffective() const { return enabled_ && control_ && !IsInGrid(*control_); }

void TwwEditFrame::GetTextOffsets(int& x, int& y, bool focused) const {
  const TwwEditFrameEnabledSet borders = focused ? focus_borders_ : non_focus_borders_;
  const bool flat = IsFlatStyle(focused ? focus_style_ : non_focus_style_);
  x = (borders.Has(efLeftBorder) ? flat ? 2 : 3 : 1) + offset_x_;
  y = (borders.Has(efTopBorder) && !flat ? 3 : 2) + offset_y_;
}

void TwwEditFrame::AdjustEditRect(TRect& client) const {
  // Reads the focus settings alone, whatever the state, so that the text keeps its place when the
  // focus comes or goes. Left and Top are overwritten, not moved, so `client` has to begin at 0,
  // 0.
  const bool left = focus_borders_.Has(efLeftBorder);
  if (IsFlatStyle(focus_style_)) {
    client.Left = client.Top = 2;
    // The condition counts as 0 or 1: one pixel goes only for a box with a right line.
    client.Right -= focus_style_ == efsFrameBox && focus_borders_.Has(efRightBorder);
    return;
  }
  const bool deep = focus_style_ == efsFrameSunken || focus_style_ == efsFrameBump;
  client.Left = !left ? 1 : deep ? 3 : 2;
  client.Top = 3;
  client.Right -= 2;
}

TRect TwwEditFrame::TextRect(TBorderStyle border, int button, bool several_lines) const {
  if (!control_) return {};
  TRect rect = control_->ClientRect();
  rect.Right -= button;
  if (IsFrameEffective()) {
    AdjustEditRect(rect);
    // With all borders, efsFrameBox, offsets 4 and 3 and a client width of 100, AdjustEditRect
    // gives left 2, top 2, right 99; the text then gets left 6, top 5, right 96. The right side
    // gives up at most 3 pixels, however large the offset.
    return {rect.Left + offset_x_, rect.Top + offset_y_, rect.Right - std::min(offset_x_, 3), rect.Bottom};
  }
  if (border == bsNone) {
    // An enabled frame in a grid comes here too, since it is not effective there.
    const TPoint origin = IsInGrid(*control_) ? CellTextOrigin(*control_) : TPoint{1, 1};
    return {origin.X, origin.Y, rect.Right - 1, rect.Bottom};
  }
  // A client height of 22 and a font height of 16 leave 6, so a single line begins at 3.
  const int spare = rect.Height() - FontMetrics(control_->Font()).Height;
  return {4, several_lines ? 1 : spare / 2, rect.Right - 2, rect.Bottom};
}

TPoint TwwEditFrame::CellTextOrigin(const TControl& control) {
  const auto* grid = dynamic_cast<const TwwCustomDBGrid*>(control.Parent());
  return {2, grid && !grid->HasFixedRowLines() ? 1 : 2};
}

void TwwEditFrame::AdjustHeight() {
  if (!control_) return;
  const bool border = GetBorderStyleProperty(control_);
  // Without a border the space above the text is doubled, but never less than 6. A text top of 5
  // adds 10; a top of 2 would add 4 and is raised to 6.
  const int around = border ? 8 * TMetrics::Border : std::max(6, 2 * TextRect(bsNone).Top);
  control_->SetHeight(FontMetrics(control_->Font()).Height + around + (enabled_ ? height_adjust_ : 0));
}

// --- State --------------------------------------------------------------------------------------------------

void TwwEditFrame::SetFocused(bool value) {
  if (std::exchange(focused_, value) != value && control_) control_->Invalidate();
}

bool TwwEditFrame::EnterMouse() {
  // hot_ stays set while the mouse moves between the field and its button, so coming back from the
  // button is no new arrival.
  if (std::exchange(hot_, true)) return false;
  control_->Invalidate();
  return true;
}

bool TwwEditFrame::LeaveMouse() {
  const bool to_button = control_->ControlAtPos(control_->ScreenToClient(CursorPos()), true) != nullptr;
  // mouse_gone_ is evaluated first and thus cleared on every call. If it was not set and a child
  // lies under the cursor, the mouse only went to the button: the test ends there and hot_
  // survives. If it was set, the position is ignored, because another window may cover the button
  // at that very place.
  if ((!std::exchange(mouse_gone_, false) && to_button) || !std::exchange(hot_, false)) return false;
  control_->Invalidate();
  return true;
}

TLooks TwwEditFrame::Looks() const {
  // Disabled excludes the other looks, though focused_ and hot_ keep their values for later.
  if (control_ && !control_->Enabled()) return {lkDisabled};
  TLooks looks;
  if (focused_) looks += {lkFocused};
  if (hot_) looks += {lkHot};
  return looks;
}

// --- Painting -----------------------------------------------------------------------------------------------

void TwwEditFrame::PaintBackground(TCanvas& canvas) const {
  if (!control_ || (!focused_ && IsTransparentFrameActive())) return;
  // Asks for enabled_, not for an effective frame, so the colour counts in a grid as well.
  const bool own = enabled_ && !focused_ && color_ != clNone && control_->Enabled();
  canvas.FillRect(control_->ClientRect(), own ? color_ : FieldColor(control_->Color(), Looks()));
}

TColor TwwEditFrame::TextColor() const {
  if (!control_) return clWindowText;
  if (!control_->Enabled()) return clGrayText;
  // The order decides: a transparent frame prefers its own font colour, and with clNone there
  // falls through to font_color_, then to the control's font.
  if (!focused_ && IsTransparentFrameActive() && transparent_font_color_ != clNone) return transparent_font_color_;
  if (!focused_ && enabled_ && font_color_ != clNone) return font_color_;
  return control_->Font().Color();
}

void TwwEditFrame::PaintEdge(TCanvas& canvas) const {
  if (!IsFrameEffective()) return;
  // The mouse borrows only the borders and the style of the focus; Looks still reports the true
  // state to DrawFieldFrame.
  const bool as_focused = focused_ || (hot_ && mouse_enter_same_as_focus_);
  const TwwEditFrameEnabledSet borders = as_focused ? focus_borders_ : non_focus_borders_;
  const TwwEditFocusStyle style = as_focused ? focus_style_ : non_focus_style_;
  if (borders.Empty()) return;
  TRect rect = control_->ClientRect();
  if (!borders.Has(efRightBorder) && transparent_) rect.Right -= 2;
  if (style == efsFrameBox) {
    // Made before `rect` grows, so it still ends at the control's visible part and cuts off the
    // sides that are moved out.
    TCanvas inside(canvas, rect);
    constexpr int outside = 3;  // sides without a line lie beyond the control
    if (!borders.Has(efLeftBorder)) rect.Left -= outside;
    if (!borders.Has(efTopBorder)) rect.Top -= outside;
    if (!borders.Has(efRightBorder)) rect.Right += outside;
    if (!borders.Has(efBottomBorder)) rect.Bottom += outside;
    return DrawFieldFrame(inside, rect, Looks());
  }
  // Indexed by TwwEditFocusStyle, so the order must follow that enum. The first entry only fills
  // the place of efsFrameBox, which has returned above.
  constexpr TEdge edges[] = {edSunken, edSunken, edRaised, edEtched, edBump, edSunkenOuter};
  DrawEdge(canvas, rect, edges[style], TSides::FromBits(borders.Bits()), style == efsFrameSingle);
}

bool PaintCurrentCell(TWinControl& control, TField* field, TCanvas& canvas, const TRect& rect, bool as_record) {
  TWinControl* grid = control.Parent();
  if (!grid || !grid->InheritsFrom("TwwDBGrid") || !grid->Focused()) return false;
  canvas.Font.SetColor(RowColors().Text);
  const auto record = static_cast<TColor>(GetOrdPropertyByName(grid, "PaintOptions.ActiveRecordColor", clNone));
  canvas.Brush = {as_record && record != clNone ? record : RowColors().Back};
  const auto colors = GetOnCalcCellColorsEvent(grid);
  // Runs after the default colours are set and before the fill, so that the event can replace them
  // and the fill shows its choice.
  if (field) colors(grid, field, {}, true, canvas.Font, canvas.Brush);
  canvas.FillRect(rect);
  DrawFocusRect(canvas, rect, canvas.Font.Color());
  return true;
}

// --- TwwButtonEffects ---------------------------------------------------------------------------------------

void TwwButtonEffects::PassOn() {
  if (!button_) return;
  SetProperty(*button_, "Transparent", transparent_);
  // Transparent implies Flat for the button, while flat_ keeps what was asked for. Turning
  // Transparent off therefore restores the earlier Flat.
  SetProperty(*button_, "Flat", flat_ || transparent_);
  Refresh();
  button_->Invalidate();
}

void TwwButtonEffects::SetFlat(bool value) {
  if (std::exchange(flat_, value) != value) PassOn();
}

void TwwButtonEffects::SetTransparent(bool value) {
  if (std::exchange(transparent_, value) != value) PassOn();
}

void TwwButtonEffects::Assign(const TObject& source) {
  auto* effects = dynamic_cast<const TwwButtonEffects*>(&source);
  if (!effects) return inherited::Assign(source);
  // Goes through the setters, so the button is told, and only about real changes.
  SetFlat(effects->flat_);
  SetTransparent(effects->transparent_);
}

TwwButtonEffects* TwwButtonEffects::GetButtonEffects(const TObject& control) {
  return GetObjectPropertyByName<TwwButtonEffects>(&control, "ButtonEffects");
}
