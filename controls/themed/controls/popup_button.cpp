#include "controls/themed/controls/popup_button.h"

#include <chrono>
#include <thread>

#include "platform/ui/application.h"

using namespace themed;

PUBLISHED(TCustomElPopupButton) { PublishHTML(publisher); }

PUBLISHED(TElPopupButton) {
  const TValue none(static_cast<TObject*>(nullptr));
  PROPERTY(Default, false);
  PROPERTY(Cancel, false);
  PROPERTY(ModalResult, 0);
  PROPERTY(GroupIndex, 0);
  PROPERTY(AllowAllUp, false);
  PROPERTY(IsSwitch, false);
  PROPERTY(Down, false);
  PROPERTY(PullDownMenu, none);
  PROPERTY(PopupPlace, ppDown);
  PROPERTY(DisableAutoPopup, false);
  PROPERTY(UseArrow, false);
  EVENT(OnArrowClick);
  OBJECT(Glyph);
  PROPERTY(NumGlyphs);
  OBJECT(Icon);
  PROPERTY(UseIcon, false);
  PROPERTY(UseImageList);
  PROPERTY(ImageIndex, -1);
  PROPERTY(Images, none);
  PROPERTY(HotImages, none);
  PROPERTY(DownImages, none);
  PROPERTY(DisabledImages, none);
  PROPERTY(AlphaForImages, none);
  PROPERTY(AlphaForHotImages, none);
  PROPERTY(AlphaForDownImages, none);
  PROPERTY(AlphaForDisabledImages, none);
  PROPERTY(Layout, blGlyphLeft);
  PROPERTY(Margin, -1);
  PROPERTY(Spacing, 4);
  PROPERTY(Alignment, taCenter);
  PROPERTY(AdjustSpaceForGlyph, true);
  PROPERTY(ShowGlyph, true);
  PROPERTY(ShowText, true);
  PROPERTY(ShowFocus, true);
  OBJECT(Background);
  OBJECT(DownBackground);
  PROPERTY(BackgroundDrawBorder, false);
  PROPERTY(ShowBorder, true);
  PROPERTY(DrawDefaultFrame);
  PROPERTY(DrawFocusFrame, false);
  PROPERTY(Flat, false);
  PROPERTY(ThinFrame, false);
  PROPERTY(OldStyled, false);
  PROPERTY(ShadowFollowsColor, true);
  PROPERTY(ShadowsUseCustom, false);
  PROPERTY(ShadowBtnHighlight);
  PROPERTY(ShadowBtnShadow);
  PROPERTY(ShadowBtnDkShadow);
  PROPERTY(SoundMap, none);
  PROPERTY(DownSound, "");
  PROPERTY(UpSound, "");
  PROPERTY(ClickSound, "");
  PROPERTY(ArrowClickSound, "");
}

namespace {

constexpr int ArrowWidth = 13;
constexpr int MenuRow = 24, MenuEdge = 2;

}  // namespace

TCustomElPopupButton::TCustomElPopupButton(TComponent* owner) : inherited(owner) {
  SetControlStyle(ControlStyle() - TControlStyle{csClickEvents});
  SetBounds(0, 0, 75, 25);
  background_.OnChange = down_background_.OnChange = [this](TObject*) { Invalidate(); };
  glyph_.OnChange = [this](TObject*) {
    if (!UseImageList() || !Images()) Invalidate();  // PaintContent exchanges the lists
  };
}

void TCustomElPopupButton::WndProc(TMessage& message) {
  if (message.Kind == CancelPullDownMenu) return LetGo(), Hover(ptNone);
  if (message.Kind == TMessage::SystemColorsChanged) glyph_.Invalidate();  // the disabled look has their colours
  inherited::WndProc(message);
}

void TCustomElPopupButton::Loaded() {
  inherited::Loaded();
  glyph_.SetNumGlyphs(std::exchange(described_glyphs_, 0));
  described_use_ = false;
  SetDown(std::exchange(down_, false));
}

void TCustomElPopupButton::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation != opRemove || Is(csLoading)) return;
  if (has_menu_ && !menu_) SetPullDownMenu(nullptr);
  if (!dynamic_cast<TImageList*>(component)) return;
  if (!Images()) SetUseImageList(false);
  Invalidate();
}

bool TCustomElPopupButton::Stores(std::string_view property) const {
  if (property.starts_with("ShadowBtn")) return custom_shadows_ && !shadow_follows_;
  if (property == "UseImageList") return UseImageList() || Images();
  if (property == "NumGlyphs") return NumGlyphs() != 1 || glyph_.HasGlyph();
  return inherited::Stores(property);
}

bool TElPopupButton::ReadUnpublished(std::string_view name, const TValue& value) {
  return SameText(name, "ImageIsAlphaBlended") || inherited::ReadUnpublished(name, value);  // of older forms
}

// --- Properties ------------------------------------------------------------------------------------------------------

void TCustomElPopupButton::SetNumGlyphs(int count) {
  if (Is(csLoading)) described_glyphs_ = count;
  glyph_.SetNumGlyphs(count);
}

void TCustomElPopupButton::SetUseImageList(bool value) {
  described_use_ = Is(csLoading);
  Change(glyph_.UseImageList, value);
}

void TCustomElPopupButton::SetImages(TImageList* list) {
  if (!list != !Images() && !described_use_) SetUseImageList(list);
  SetList(lists_[PlainList], list);
}

void TCustomElPopupButton::SetPullDownMenu(TPopupMenu* menu) {
  menu_ = menu;
  has_menu_ = menu;
  if (menu) menu->FreeNotification(this);
  if (!Is(csLoading)) no_auto_popup_ = !menu;
}

void TCustomElPopupButton::SetFlat(bool value) {
  if (Change(flat_, value) && value) old_styled_ = false;
}

void TCustomElPopupButton::SetThinFrame(bool value) {
  if (Change(thin_, value) && value) old_styled_ = false;
}

void TCustomElPopupButton::ColorChanged() {
  inherited::ColorChanged();
  if (!custom_shadows_) shades_ = ShadesOf(ColorToRGB(Color()));
}

void TCustomElPopupButton::ActionChange(TAction& action, bool check_defaults) {
  SetImageIndex(action.ImageIndex());
  SetDown(action.Checked());
  inherited::ActionChange(action, check_defaults);
}

void TCustomElPopupButton::CreateThemeHandle() {
  inherited::CreateThemeHandle();
  combo_theme_.Open(this, u"COMBOBOX");
}

void TCustomElPopupButton::FreeThemeHandle() {
  inherited::FreeThemeHandle();
  combo_theme_.Close();
}

int TCustomElPopupButton::GetArrowWidth() const {
  if (!combo_theme_.Get()) return ArrowWidth;
  TSize size;
  GetThemePartSizeByClass(u"COMBOBOX", nullptr, CP_DROPDOWNBUTTON, PBS_NORMAL, nullptr, TS_TRUE, size);
  if (size.Width <= 0) size.Width = ThemeService.GetThemeSysSize(combo_theme_.Get(), SM_CXVSCROLL);
  return size.Width > 0 ? size.Width : ArrowWidth;
}

// --- States ----------------------------------------------------------------------------------------------------------

TElButtonState TCustomElPopupButton::State() const {
  if (!Usable()) return ebsDisabled;
  if (held_ == ptArrow) return ebsArrowDown;
  if (down_) return is_switch_ ? ebsDown : ebsExclusive;
  return held_ == ptButton ? ebsDown : ebsUp;
}

void TCustomElPopupButton::Play(const TElSoundName& sound) {
  if (sounds_) sounds_->Play(sound);
}

void TCustomElPopupButton::SetDown(bool value) {
  if (Is(csLoading)) return void(down_ = value);
  if (!group_ && !is_switch_) value = false;
  if (down_ && group_ && !allow_all_up_ && !is_switch_) return;
  if (!Change(down_, value)) return;
  Play(value ? down_sound_ : up_sound_);
  if (value) ReleaseGroup();
}

void TCustomElPopupButton::KeepDownOnlyWhatMay() {
  if (!group_ && !is_switch_ && !Is(csLoading)) Change(down_, false);
}

void TCustomElPopupButton::ReleaseGroup() {
  if (!group_ || !Parent() || Is(csLoading)) return;
  for (TControl* control : Parent()->Controls()) {
    auto* other = dynamic_cast<TCustomElPopupButton*>(control);
    if (!other || other == this || other->group_ != group_) continue;
    if (down_ && other->Change(other->down_, false)) other->Play(other->up_sound_);
    other->allow_all_up_ = allow_all_up_;
  }
}

// Shows that part pressed, or none. A button that stays down is silent meanwhile.
void TCustomElPopupButton::Hold(TPart part) {
  if (Change(held_, part) && (!down_ || part == ptArrow)) Play(part == ptNone ? up_sound_ : down_sound_);
}

// The end of a press on the button itself.
void TCustomElPopupButton::Release() {
  if (!group_ && !is_switch_) return Hold(ptNone);
  Change(held_, ptNone);
  SetDown(!down_);
}

// Ends a press without a sound or a click.
void TCustomElPopupButton::LetGo() {
  tracking_ = ptNone;
  Change(held_, ptNone);
}

// --- Clicks ----------------------------------------------------------------------------------------------------------

void TCustomElPopupButton::DoClick(bool arrow) {
  TBusy busy(this);
  if (TCustomForm* form = ParentForm(this)) {
    form->SetModalResult(modal_result_);
  }
  Play(arrow ? arrow_sound_ : click_sound_);
  arrow ? OnArrowClick(this) : inherited::Click();
  if (menu_ && !no_auto_popup_ && (arrow || !use_arrow_) && !Is(csDestroying)) OpenMenu();
}

// The press that closes the menu reaches no control, so a second click on the arrow does not open it again.
void TCustomElPopupButton::OpenMenu() {
  const TPoint corner = ClientToScreen({}) - ClientArea().TopLeft();
  const TPoint at = corner + (popup_place_ == ppDown    ? TPoint{-1, Height()}
                              : popup_place_ == ppRight ? TPoint{Width(), -1}
                                                        : TPoint{-1, -MenuRow * menu_->Items().Count() - MenuEdge});
  menu_->SetPopupComponent(this);
  menu_->SetAutoPopup(true);
  Change(held_, use_arrow_ ? ptArrow : ptButton);
  try {
    menu_->PullDown(at.X, at.Y);
  } catch (...) {
    LetGo();
    throw;
  }
  TMessage cancel(CancelPullDownMenu);
  if (!Is(csDestroying)) Perform(cancel);
}

void TCustomElPopupButton::SimulateClick() {
  TBusy busy(this);
  if (!down_) {
    held_ = ptButton;
    Refresh();
    std::this_thread::sleep_for(std::chrono::milliseconds(25));
    Change(held_, ptNone);
  }
  if (group_) SetDown(!down_);
  Click();
}

// --- Mouse -----------------------------------------------------------------------------------------------------------

TCustomElPopupButton::TPart TCustomElPopupButton::PartAt(int x, int y, int arrow_width) const {
  if (x < 0 || x >= ClientWidth() || y < 0 || y > ClientHeight()) return ptNone;
  return use_arrow_ && x >= ClientWidth() - arrow_width ? ptArrow : ptButton;
}

void TElPopupButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (TabStop() && CanFocus() && !TakeFocus()) return;
  inherited::MouseDown(button, shift, x, y);
}

void TCustomElPopupButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const bool presses = button == mbLeft && Usable();
  if (presses && LinkAt({x, y})) return void(tracking_ = ptLink);
  inherited::MouseDown(button, shift, x, y);
  if (!presses || !Usable() || Is(csDestroying) || Capture() != this) return;
  tracking_ = PartToPress(x, y);
  Hover(tracking_);
  Hold(tracking_);
  if (tracking_ != ptArrow) return;
  try {
    DoClick(true);
  } catch (...) {
    LetGo();
    throw;
  }
  if (Capture() != this) LetGo();  // a handler has opened a dialog, so the release will not come here
}

void TCustomElPopupButton::MouseMove(TShiftState shift, int x, int y) {
  if (tracking_ != ptNone && Capture() != this) LetGo();
  Hover(PartAt(x, y, GetArrowWidth()));
  if (tracking_ == ptButton || tracking_ == ptArrow) Hold(PartToPress(x, y));
  inherited::MouseMove(shift, x, y);
}

void TCustomElPopupButton::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (!CanFocus()) LetGo();  // the button, or what it stands on, was greyed or hidden meanwhile
  const TPart pressed = button == mbLeft ? std::exchange(tracking_, ptNone) : ptNone, released = PartToPress(x, y);
  if (pressed != ptNone && LinkAt({x, y})) return Change(held_, ptNone), void(ClickLink());
  inherited::MouseUp(button, shift, x, y);
  if (pressed == ptNone || pressed == ptLink || Is(csDestroying)) return;
  const bool at_arrow = pressed == ptArrow || released == ptArrow;  // which latches a button of a group, too
  if (released != ptNone && (group_ || !at_arrow))
    Release();
  else
    Hold(ptNone);
  const bool reported_at_press = pressed == ptArrow && released == ptArrow;
  if (released != ptNone && !reported_at_press) DoClick(released == ptArrow);
}

void TCustomElPopupButton::MouseEnter() {
  const TPoint at = ScreenToClient(CursorPos());
  Hover(PartAt(at.X, at.Y, GetArrowWidth()));
  inherited::MouseEnter();
}

void TCustomElPopupButton::MouseLeave() {
  Hover(ptNone);
  inherited::MouseLeave();
}

void TCustomElPopupButton::DblClick() {
  if (down_) inherited::DblClick();
}

void TCustomElPopupButton::EnabledChanged() {
  inherited::EnabledChanged();
  held_ = tracking_ = ptNone;
  space_held_ = false;
  hot_ = Enabled() && FindControl(CursorPos()) == this ? ptButton : ptNone;
}

// --- Keys ------------------------------------------------------------------------------------------------------------

bool TCustomElPopupButton::ChildKey(int key, TShiftState shift) {
  return !(key == VK_RETURN && shift.Empty()) && inherited::ChildKey(key, shift);
}

// A key turns a switch over, but latches no member of a group.
void TCustomElPopupButton::ClickByKey() {
  space_held_ = false;
  Change(held_, ptNone);
  is_switch_ ? SetDown(!down_) : Play(up_sound_);
  Click();
}

void TCustomElPopupButton::KeyAction(int key, TShiftState shift) {
  if (key == VK_DOWN && shift == TShiftState{ssAlt} && use_arrow_ && menu_ && menu_->AutoPopup()) return DoClick(true);
  if (!shift.Empty()) return;
  if (key == VK_SPACE) space_held_ = true, Hold(ptButton);
  if (key == VK_RETURN) ClickByKey();
}

void TCustomElPopupButton::KeyUp(int& key, TShiftState shift) {
  const bool ends_press = key == VK_SPACE && std::exchange(space_held_, false);
  inherited::KeyUp(key, shift);
  if (!ends_press || Is(csDestroying)) return;
  if (key && shift.Empty()) return ClickByKey();
  Hold(ptNone);
}

void TCustomElPopupButton::FocusLost() {
  if (std::exchange(space_held_, false)) held_ = ptNone;
  Invalidate();
}

bool TCustomElPopupButton::DialogKey(int key, TShiftState shift) {
  const TWinControl* focused = Screen().ActiveControl();
  const bool other_button = focused && focused != this && focused->Role() == rlButton;
  const bool wanted = (key == VK_RETURN && default_ && !other_button) || (key == VK_ESCAPE && cancel_);
  if (!wanted || !shift.Empty() || !CanFocus()) return inherited::DialogKey(key, shift);
  Click();
  return true;
}
