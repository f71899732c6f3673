#include "controls/themed/controls/button_control.h"

#include "controls/themed/base/messages.h"
#include "platform/graphics/text.h"

PUBLISHED(TElFaceControl) {
  PublishTexts(publisher);
  PROPERTY(Transparent, false);
  PROPERTY(ImageForm, TValue(static_cast<TObject*>(nullptr)));
}

PUBLISHED(TElButtonControl) {
  PROPERTY(Action, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(TabStop, true);
  PROPERTY(TextDrawType, tdtNormal);
  PROPERTY(MoneyFlat, false);
  PROPERTY(MoneyFlatActiveColor);
  PROPERTY(MoneyFlatInactiveColor);
  PROPERTY(MoneyFlatDownColor);
}

// --- TElFaceControl --------------------------------------------------------------------------------------------------

TElFaceControl::TElFaceControl(TComponent* owner) : inherited(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque} - TControlStyle{csAcceptsControls});
  image_form_.OnChange = [this](TObject*) { Invalidate(); };
}

void TElFaceControl::SetTransparent(bool value) {
  if (!Change(transparent_, value)) return;
  SetControlStyle(value ? ControlStyle() - TControlStyle{csOpaque} : ControlStyle() + TControlStyle{csOpaque});
}

void TElFaceControl::SetImageForm(TCustomElImageForm* form) {
  image_form_.Join(form);
  Invalidate();
}

bool TElFaceControl::PaintImageForm(TCanvas& canvas) {
  TWinControl* behind = ImageForm() ? ImageForm()->GetRealControl() : nullptr;
  if (!behind || behind == this) return false;
  ImageForm()->PaintBkgnd(canvas, ClientRect(), behind->ScreenToClient(ClientToScreen({})));
  return true;
}

void TElFaceControl::WndProc(TMessage& message) {
  if (message.Kind != themed::kImageFormChanged) return inherited::WndProc(message);
  if (ImageForm()) Invalidate();
  TellImageFormChanged(*this);
}

void TElFaceControl::WatchImages(std::span<TRef<TImageList>> lists, std::size_t role, TImageList* list) {
  if (lists[role]) lists[role]->Unwatch(this);
  lists[role] = list;
  for (const TRef<TImageList>& one : lists)
    if (one) one->Unwatch(this), one->Watch(this, [this](TObject*) { Invalidate(); });
  Invalidate();
}

// --- TElButtonControl ------------------------------------------------------------------------------------------------

TElButtonControl::TElButtonControl(TComponent* owner) : TElFaceControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csUsesSpace});
  SetTabStop(true);
  SetColor(clBtnFace);
  Font().SetColor(clBtnText);
  SetParentFont(true);
}

void TElButtonControl::SetAction(TAction* action) {
  ClicksDisabled = true;
  struct TEnd {
    bool& disabled;
    ~TEnd() { disabled = false; }
  } end{ClicksDisabled};
  inherited::SetAction(action);
  if (action && !Is(csLoading)) ActionChange(*action);
}

void TElButtonControl::ActionChange(TAction& action) {
  SetChecked(action.Checked());
  SetCaption(ToWide(action.Caption()));
  SetHint(ToWide(action.Hint()));
  SetEnabled(action.Enabled());
  SetVisible(action.Visible());
  SetHelpContext(action.HelpContext());
}

bool TElButtonControl::Stores(std::string_view property) const {
  if (property == "Caption" && Action()) return Caption() != ToWide(Action()->Caption());
  return (money_flat_ || !property.starts_with("MoneyFlat")) && inherited::Stores(property);
}

TColor TElButtonControl::CaptionColor(bool hot) {
  const TColor color = Font().Color();
  return hot && (color == clBtnText || color == clWindowText) ? ButtonTextColor({lkHot}) : color;
}

bool TElButtonControl::DialogChar(char character) {
  if (!IsAccel(character, Text()) || !CanFocus()) return inherited::DialogChar(character);
  Click();
  return true;
}
