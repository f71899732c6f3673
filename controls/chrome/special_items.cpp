/*
 * Measures, paints and works the special items of menus and bars: pictures, bar titles,
 * separators, arrows and tool buttons. A Measure here fills in the item's own sizes and passes
 * them to a base class, and PaintItem then draws within the client rectangle. Titles and tool
 * buttons share PaintContent, which also turns the content for a vertical bar. What a click or key
 * does depends on the state of the surrounding bar or menu, so several methods read that state
 * before calling anything that may change it. The arrows work through the shared THookList, where
 * hovering starts a wait.
 */
#include "controls/chrome/special_items.h"

#include "controls/chrome/menu_bar.h"
#include "controls/chrome/popup_menu.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

PUBLISHED(TCoolItemImage) { OBJECT(Bitmap); }

PUBLISHED(TCoolBarItem) {
  OBJECT(Glyph);
  PROPERTY(NumGlyphs, 1);
  PROPERTY(ImageIndex, -1);
  PROPERTY(XPEffect, false);
  // The constructor sets the same colour, so change both together.
  PROPERTY(SelectedColor, clBtnFace);
}

PUBLISHED(TCoolItemMain2000) {}

PUBLISHED(TCoolItemSeparator2000) {
  PROPERTY(SeparatorStyle, ss2000);
  PROPERTY(NoPattern, false);
}

PUBLISHED(TCoolItemTrigger) { PROPERTY(SelectedColor, clNone); }

PUBLISHED(TCoolItemScroller) {
  PROPERTY(ScrollingType, stDown);
  PROPERTY(ScrollByUnits, 18);
}

PUBLISHED(TCoolToolButton) {
  PROPERTY(AutoAdjust, false);
  PROPERTY(ParentAutoAdjust, false);
  PROPERTY(Flat, false);
  PROPERTY(Layout, blGlyphLeft);
  PROPERTY(Margin, 4);
  PROPERTY(ButtonStyle, cbsButton);
  PROPERTY(Checked, false);
  PROPERTY(RadioItem, false);
  PROPERTY(GroupIndex, 0);
}

// --- A picture -------------------------------------------------------------------------------------------------

TCoolItemImage::TCoolItemImage(TComponent* owner) : TCoolItemStandard(owner) {
  // A new picture has a new size, so the item must be measured again.
  bitmap_.OnChange = [this](TObject*) { UpdateDimensions(); };
}

void TCoolItemImage::Measure(TItemDimensions& dimensions) {
  // Without a picture the item still gets a size, so that there is something to see and to press.
  if (bitmap_.Empty()) {
    dimensions.ItemWidth = 100;
    dimensions.ItemHeight = 17;
  } else {
    dimensions.GlyphWidth = bitmap_.Width();
    dimensions.GlyphHeight = dimensions.ItemHeight = bitmap_.Height();
  }
  // Names TCoolItem on purpose: the call goes past TCoolItemStandard, the immediate base.
  TCoolItem::Measure(dimensions);
}

// A picture with a handler of its own is a command, whatever menu hangs below it.
void TCoolItemImage::Click() {
  TCoolWindowPopup *menu = GetPopupWindow(), *below = CoolWindowPopupName();
  // A picture without a handler or action, or one whose menu is already open, closes nothing here.
  // The closing comes before the inherited Click, so the command starts with the menus gone.
  if (Enabled() && menu && menu->Shown() && below && !below->Shown() && (OnClick || Action()))
    THookList::All().CloseAll();
  inherited::Click();
}

void TCoolItemImage::PaintItem(TCanvas& canvas) {
  canvas.Draw(0, 0, bitmap_);
  // Inverting works on what is already there, so the picture has to be drawn afresh first.
  if (Highlighted()) canvas.InvertRect({0, 0, bitmap_.Width(), bitmap_.Height()});
}

// --- Items of a bar --------------------------------------------------------------------------------------------

TCoolBarItem::TCoolBarItem(TComponent* owner) : TCoolItem(owner) {
  SetSelectedColor(clBtnFace);
  SetSelectedText(clMenuText);
}

void TCoolBarItem::Measure(TItemDimensions& dimensions) {
  MeasureText(dimensions);
  if (MeasureGlyph(dimensions)) dimensions.GlyphSpace = 6;
  dimensions.TextSpace = dimensions.VertSpace = 6;
  // With text of 40 by 13 and a glyph of 16 by 16, the width is 40 + 12 + 16 + 6 = 74 and the
  // height 16 + 12 = 28.
  dimensions.ItemWidth =
      dimensions.TextWidth + 2 * dimensions.TextSpace + dimensions.GlyphWidth + dimensions.GlyphSpace;
  dimensions.ItemHeight = std::max(dimensions.TextHeight, dimensions.GlyphHeight) + 2 * dimensions.VertSpace;
  inherited::Measure(dimensions);
}

// In keyboard mode a title gives up its selection once the mouse is over the bar. An item without
// a bar never stays selected.
bool TCoolBarItem::StaysSelected() const {
  const TCoolWindowMain* bar = GetMainWindow();
  return bar && bar->Shown() && !(bar->KeyboardMode() && IsCursorInWindow(*bar));
}

// The margin serves both as the distance from the edge and as the gap between picture and text. A
// glyph on the left is drawn as menu items are; other layouts are drawn as a button face.
void TCoolBarItem::PaintContent(TCanvas& canvas, const TRect& rect, int margin, TButtonLayout layout) {
  const auto draw = [&](TCanvas& to, const TRect& place) {
    if (layout != blGlyphLeft) {
      TButtonFace face;
      face.Glyph = GetItemGlyph();
      face.Layout = layout;
      face.Margin = face.Spacing = margin;
      return face.Draw(to, place, Caption(), bsUp);
    }
    TItemContent content;
    content.Caption = Caption();
    content.Picture = GetItemGlyph();
    content.PictureWidth = content.Picture.Width();
    content.Enabled = Enabled();
    content.Margin = content.Spacing = margin;
    content.Rect = place;
    DrawItemContent(to, content);
  };
  if (!GetMainWindow() || !GetMainWindow()->Vertical()) return draw(canvas, rect);
  // For a vertical bar the content is drawn lying down and then rotated, so width and height
  // change places: a place of 20 by 60 needs a bitmap of 60 by 20.
  TBitmap upright = TBitmap::Clear(rect.Height(), rect.Width());
  {
    // The bitmap's canvas knows nothing of the target's font or mirroring, so both are handed
    // over. The block ends its use before the bitmap is rotated.
    const auto part = upright.Canvas();
    part->SetMirrored(canvas.Mirrored());
    part->Font = canvas.Font;
    draw(*part, {0, 0, rect.Height(), rect.Width()});
  }
  canvas.Draw(rect.Left, rect.Top, RotateBitmap(upright, 0));
}

TCoolItemMain2000::TCoolItemMain2000(TComponent* owner) : TCoolBarItem(owner) {
  // MouseDown calls Click itself. A second click on release would find the title open and close it
  // again.
  SetControlStyle(ControlStyle() - TControlStyle{csClickEvents, csCaptureMouse});  // the press is the click
}

// Closes the menus of the other titles, then opens this one only if the bar is in its shown state.
// Hovering can therefore call it freely: it switches from menu to menu but does not open the
// first. A menu that is this title's own is left alone.
void TCoolItemMain2000::OpenDropDown() {
  TCoolWindowMain* bar = GetMainWindow();
  if (!bar || bar->KeyboardMode()) return;
  TCoolWindowPopup* menu = CoolWindowPopupName();
  for (TCoolItem* other : bar->Items())
    if (TCoolWindowPopup* open = other->CoolWindowPopupName(); open && open != menu) open->ClosePopup();
  if (bar->Shown()) OpenMenu();
}

// The title must have a menu. It goes below the title, or to its right in a vertical bar. Where it
// would leave the monitor it flips to the other side of the title in the direction of opening, and
// is merely shifted in the other direction.
TPoint TCoolItemMain2000::GetPopupPoint() const {
  const TCoolWindowPopup& menu = *CoolWindowPopupName();
  const bool vertical = GetMainWindow() && GetMainWindow()->Vertical();
  TPoint at = ClientToScreen(vertical ? TPoint{Width(), 0} : TPoint{0, Height()});
  // Reading from right to left, the right edges of title and menu are aligned.
  if (UseRightToLeftAlignment() && !vertical) at.X += Width() - menu.Width();
  const TRect screen = Screen().MonitorAt(ClientToScreen({0, 0}));
  if (at.X + menu.Width() > screen.Right) at.X = vertical ? at.X - menu.Width() - Width() : screen.Right - menu.Width();
  // A title 20 high at 900 gives 920. A menu 200 high would pass a screen bottom of 1000, so it
  // moves to 920 - 200 - 20 = 700 and ends at 900, just above the title.
  if (at.Y + menu.Height() > screen.Bottom)
    at.Y = vertical ? screen.Bottom - menu.Height() : at.Y - menu.Height() - Height();
  // Comes last, so that a menu larger than the screen keeps its top left corner in view.
  return {std::max(at.X, screen.Left), std::max(at.Y, screen.Top)};
}

bool TCoolItemMain2000::IsOpenTitle() const {
  const TCoolWindowMain* bar = GetMainWindow();
  return bar && bar->Shown() && !bar->KeyboardMode() && Selected();
}

void TCoolItemMain2000::Click() {
  TBusy busy(this);
  // Asked before the inherited Click and CloseDropDowns, either of which may change the answer. On
  // an open title it is false, which makes the click close the menu instead of opening it again.
  const bool shown = !IsOpenTitle();
  inherited::Click();
  TCoolWindowMain* bar = GetMainWindow();
  if (!bar) return;
  bar->CloseDropDowns();
  // Looked up only after the inherited Click, whose handler may set the menu up. A title without
  // one just closes the others.
  if (!CoolWindowPopupName()) return;
  bar->SetMode(shown, !shown);
  OpenDropDown();
  SetSelected(true);
}

void TCoolItemMain2000::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (button == mbLeft) Click();
}

void TCoolItemMain2000::Hovered() {
  inherited::Hovered();
  if (Enabled()) OpenDropDown();
}

bool TCoolItemMain2000::SelectByKey(int) {
  if (!Visible() || !Enabled()) return false;
  DeselectOthers();
  // Only the event is raised, because Click would close a title that is already open.
  if (CoolWindowPopupName()) OnClick(this);  // sets the menu up
  SetSelected(true);
  OpenDropDown();
  return true;
}

void TCoolItemMain2000::PaintItem(TCanvas& canvas) {
  TRect rect = ClientRect();
  TakeFont(canvas);
  if (!Transparent()) canvas.FillRect(rect, Color());
  if (Selected() && XPEffect()) {
    PaintBox(canvas, {rect.Left + 2, rect.Top, rect.Right - 2, rect.Bottom});
  } else if (Selected()) {
    canvas.FillRect(rect, SelectedColor());
    const TCoolWindowMain* bar = GetMainWindow();
    // Sunken while the bar is shown, raised when the title is merely pointed at or its menu was
    // just closed.
    DrawEdge(canvas, rect, bar && bar->Shown() && !bar->JustClosed() ? edSunkenOuter : edRaisedInner);
  }
  // The margin is the measured TextSpace, so the content fits the width that Measure worked out.
  PaintContent(canvas, rect, GetDimensions().TextSpace);
}

// --- Separators ------------------------------------------------------------------------------------------------

TCoolItemSeparator2000::TCoolItemSeparator2000(TComponent* owner) : TCoolItem(owner) { SetHeight(8); }

void TCoolItemSeparator2000::SetSeparatorStyle(TSeparatorStyle style) {
  style_ = style;
  // Follows the style both ways: choosing another style makes the separator no longer hidden.
  SetHidden(style == ss2000Hidden);
  Invalidate();
}

void TCoolItemSeparator2000::Measure(TItemDimensions& dimensions) {
  if (Caption().empty()) {
    dimensions.ItemWidth = 20;
    dimensions.ItemHeight = 8;
  } else {
    MeasureText(dimensions);
    dimensions.TextSpace = dimensions.VertSpace = 6;
    // The caption is centred, so this leaves 3 above and 3 below: text 13 high gives 19.
    dimensions.ItemHeight = dimensions.TextHeight + 6;
  }
  inherited::Measure(dimensions);
}

void TCoolItemSeparator2000::PaintItem(TCanvas& canvas) {
  const TRect rect = ClientRect();
  TakeFont(canvas);
  if (!Transparent()) canvas.FillRect(rect, Color());
  if (style_ == ss2000Hidden) {
    const TRect inside = PaintHiddenEdges(canvas, rect);
    if (!Transparent() && !no_pattern_) FillCheckerPattern(canvas, inside);
  }
  // At a height of 8 the middle is 4: the dark line takes row 4 and the light one row 5, which
  // looks like a groove.
  const int inset = style_ == ssStandard ? 0 : 16, middle = rect.Height() / 2;
  canvas.FillRect({inset, middle, rect.Right - inset, middle + 1}, clBtnShadow);
  canvas.FillRect({inset, middle + 1, rect.Right - inset, middle + 2}, clBtnHighlight);
  if (Selected()) canvas.FrameRect(rect, SelectedColor());  // in the customize dialog
  if (Caption().empty()) return;
  // Leaves 6 on each side of the caption. In a separator 200 wide, text of 50 clears 62, starting
  // at 69. The groove must already be drawn, since this wipes out its middle.
  const int width = CalcText(canvas.Font, Caption(), 0, {tfSingleLine}).Width + 12;
  const TRect behind = TRect::Of((rect.Width() - width) / 2, 0, width, rect.Height());
  if (!Transparent()) canvas.FillRect(behind, Color());
  DrawText(canvas, Caption(), rect, {tfSingleLine, tfVCenter, tfCenter});
}

// --- Arrows that show more -------------------------------------------------------------------------------------

TCoolItemTrigger::TCoolItemTrigger(TComponent* owner) : TCoolItem(owner) { SetSelectedColor(clNone); }

void TCoolItemTrigger::Measure(TItemDimensions& dimensions) {
  dimensions.ItemWidth = 20;
  dimensions.ItemHeight = 12;
  inherited::Measure(dimensions);
}

void TCoolItemTrigger::Hovered() {
  inherited::Hovered();
  THookList::All().Wait(this, 800);
}

bool TCoolItemTrigger::SelectByKey(int key) {
  if (!Visible() || key != VK_DOWN) return false;
  // Click rearranges the menu and may run a handler that deletes the item, so the reference has to
  // notice if it goes.
  TRef<TCoolItem> before(GetCoolWindow()->GetSelectedItem());
  Click();
  if (!before || before->Parent() != Parent()) return true;
  // The old selection is restored just to be the starting point. The step down from it then lands
  // on what follows in the menu as it is now.
  GetCoolWindow()->SelectAll(false);
  before->SetSelected(true);
  GetCoolWindow()->SelectNextItem(key, true);  // the keys go on from where they were
  return true;
}

void TCoolItemTrigger::Click() {
  TBusy busy(this);
  TCoolWindowPopup* menu = GetPopupWindow();
  if (menu && menu->Shown() && Visible()) {
    // The flag belongs to the shared list, not to this menu alone.
    THookList::All().ShowHiddenItems = true;
    // Must come before the position is worked out, because GetPopupPoint depends on the menu's
    // height, which grows with the items revealed.
    menu->UpdateHiddenItems();
    const TCoolItem* above = menu->CoolItem();  // which the user may have put aside
    const TPoint at = above && above->Parent() ? above->GetPopupPoint() : menu->BoundsRect().TopLeft();
    menu->Popup(at.X, at.Y);
  }
  inherited::Click();
}

void TCoolItemTrigger::PaintItem(TCanvas& canvas) {
  const TRect rect = ClientRect();
  if (!Transparent()) canvas.FillRect(rect, Color());
  if (Selected() && XPEffect()) {
    PaintBox(canvas, {rect.Left + 3, rect.Top, rect.Right - 3, rect.Bottom - 3});
  } else if (Selected() && SelectedColor() != clNone) {
    canvas.FillRect(rect, SelectedColor());
  } else if (Selected()) {
    FillCheckerPattern(canvas, rect);
    DrawEdge(canvas, rect, edRaisedInner);
  }
  // Two arrows 4 apart form a double one, unlike the scroller's single arrow.
  DrawArrow(canvas, rect.Moved(0, -2), arDown, clMenuText, 3);
  DrawArrow(canvas, rect.Moved(0, 2), arDown, clMenuText, 3);
}

void TCoolItemScroller::Measure(TItemDimensions& dimensions) {
  dimensions.ItemWidth = 20;
  dimensions.ItemHeight = 12;
  inherited::Measure(dimensions);
}

void TCoolItemScroller::Hovered() {
  inherited::Hovered();
  THookList::All().Wait(this, 200);
}

// Keeps scrolling step by step. Rest is asked after the click, so the chain ends with the step
// that brings the last item into view.
void TCoolItemScroller::Waited() {
  Click();
  if (Rest() > 0) THookList::All().Wait(this, 200);
}

// How far the items still reach beyond the visible area on this arrow's side, 0 if they don't.
// Downwards, an item at 180 that is 20 high, with the area ending at 188, leaves 12. Scrollers are
// passed over because they do not move.
int TCoolItemScroller::Rest() const {
  if (!GetPopupWindow()) return 0;
  const TRect area = GetPopupWindow()->ScrolledArea();
  int rest = 0;
  for (const TControl* control : Parent()->Controls()) {
    if (!control->Visible() || dynamic_cast<const TCoolItemScroller*>(control)) continue;
    rest = std::max(rest, type_ == stUp ? area.Top - control->Top() : control->Top() + control->Height() - area.Bottom);
  }
  return rest;
}

void TCoolItemScroller::Click() {
  if (GetPopupWindow() && Visible()) {
    // The last step is shortened: with 18 units and a rest of 12 it moves 12, and the outermost
    // item ends flush with the area.
    const int distance = std::min(units_, Rest());
    // Positive is down, so the up arrow moves the items down to show the earlier ones.
    GetPopupWindow()->ScrollItems(type_ == stUp ? distance : -distance);
  }
  inherited::Click();
}

void TCoolItemScroller::PaintItem(TCanvas& canvas) {
  const TRect rect = ClientRect();
  if (!Transparent()) canvas.FillRect(rect, Color());
  if (Selected()) DrawEdge(canvas, rect, edSunkenOuter);
  DrawArrow(canvas, rect, type_ == stUp ? arUp : arDown, clMenuText);
}

// --- Tool buttons ----------------------------------------------------------------------------------------------

TCoolToolButton::TCoolToolButton(TComponent* owner) : TCoolBarItem(owner) {
  SetAutoAdjust(false);
  SetBounds(0, 0, 22, 22);
}

void TCoolToolButton::SetParent(TWinControl* parent) {
  // Thrown before anything has changed, so the button keeps its old parent. Null is allowed, for
  // taking it out of its bar.
  if (parent && !dynamic_cast<TCoolWindowMain*>(parent))
    throw EInvalidOperation("Parent of " + std::string(ClassName()) + " must be TCoolWindowMain or its descendant");
  inherited::SetParent(parent);
  if (GetMainWindow()) GetMainWindow()->SetAutoAdjust(false);
}

bool TCoolToolButton::SelectByKey(int) {
  // Dividers and other styles are passed over by the keys, as there is nothing to press.
  if (!Visible() || !Enabled() || style_ != cbsButton) return false;
  DeselectOthers();
  SetSelected(true);
  return true;
}

void TCoolToolButton::Click() {
  // Other styles swallow the click, so their OnClick is not reached from here.
  if (style_ != cbsButton) return;
  TBusy busy(this);
  if (GetMainWindow()) GetMainWindow()->CloseDropDowns();
  inherited::Click();
}

void TCoolToolButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  pressed_ = button == mbLeft;
  Invalidate();
  inherited::MouseDown(button, shift, x, y);
}

void TCoolToolButton::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  // Cleared before the inherited call, so that the button is already up whatever a handler does
  // there.
  pressed_ = false;
  Invalidate();
  inherited::MouseUp(button, shift, x, y);
}

void TCoolToolButton::PaintItem(TCanvas& canvas) {
  TRect rect = ClientRect();
  TakeFont(canvas);
  const bool button = style_ == cbsButton;
  if (!Transparent()) canvas.FillRect(rect, button && XPEffect() ? RGB(220, 217, 209) : Color());
  if (style_ == cbsDivider) {
    // In a vertical bar the divider lies across. At 22 by 22 it covers 10 to 12, from edge to edge
    // in the other direction.
    const bool across = GetMainWindow() && GetMainWindow()->Vertical();
    const int x = rect.Width() / 2 - 1, y = rect.Height() / 2 - 1;
    DrawEdge(canvas, across ? TRect{0, y, rect.Right, y + 2} : TRect{x, 0, x + 2, rect.Bottom}, edSunkenOuter);
  }
  if (!button) return;
  // Moving off the button while holding it lets it come up again, and moving back presses it.
  const bool down = pressed_ && UnderMouse();
  if (!flat_) {
    DrawEdge(canvas, rect, down || Checked() ? edSunken : edRaised);
    // A flat button shows no edge until it is selected, pressed or checked.
    if (Selected()) DrawFocusRect(canvas, rect.Shrunk(3), canvas.Font.Color());  // by a key
  } else if (Selected() || down || Checked()) {
    if (XPEffect())
      PaintBox(canvas, rect);
    else
      DrawEdge(canvas, rect, down || Checked() ? edSunkenOuter : edRaisedInner);
  }
  // The bool counts as 0 or 1, so the content moves one pixel right and down while pressed. A
  // checked button looks sunken, but its content stays in place.
  PaintContent(canvas, rect.Moved(down, down), margin_, layout_);
}
