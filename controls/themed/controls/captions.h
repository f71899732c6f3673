#pragma once

// What the suite's labels and buttons have in common although their ancestors differ.

#include <optional>

#include "controls/themed/base/system_tools.h"
#include "controls/themed/controls/html_render.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/hint.h"
#include "platform/ui/menu.h"
#include "platform/ui/message.h"

constexpr TCursor crURLCursor = crHandPoint;  // over links

// What the hint window gets for a control's wide hint: its short part, or all of it when `proposed` is not the
// control's own any more.
std::string WideHintToShow(const TControl& control, const std::string& proposed, TShortCut short_cut);

// Every entity as the characters that it stands for, with an "&" doubled: it underlines no letter.
TElFString HTMLWithoutEntities(const TElFString& text);

// A control with a wide Caption and Hint. The narrow Text follows the caption, for accelerators and screen readers; the
// narrow hint holds the wide one packed.
template <class Control>
class TWithWideTexts : public Control {
 public:
  using Control::Control;

  const TElFString& Caption() const { return caption_; }
  void SetCaption(const TElFString& caption) {
    if (caption == caption_) return;
    caption_ = caption;
    if (PassCaptionOn()) return;
    TMessage changed(TMessage::TextChanged);
    this->Perform(changed);
  }
  void SetText(const std::string& text) override { SetCaption(ToWide(text)); }

  TElFString Hint() const { return UnpackHint(Control::Hint()).value_or(u""); }
  void SetHint(const TElFString& hint) { Control::SetHint(PackHint(themed::NarrowForShow(hint), hint)); }

 protected:
  static void PublishTexts(TPublisher& publisher) {
    using Self = TWithWideTexts;
    PROPERTY(Caption, TElFString());
    PROPERTY(Hint, TElFString());
  }

  // What the narrow text says of the caption.
  virtual TElFString PlainCaption() const { return caption_; }
  bool PassCaptionOn() {
    const std::string narrow = themed::NarrowForShow(PlainCaption());
    return narrow != this->Text() && (Control::SetText(narrow), true);
  }

  virtual TShortCut ShortCutInHint() const { return scNone; }
  bool CanShowHint(TPoint at, std::string& hint) override {
    const bool shows = Control::CanShowHint(at, hint);  // false: it has only a part for the status line
    hint = WideHintToShow(*this, hint, ShortCutInHint());
    return shows;
  }

 private:
  TElFString caption_;
};

// A control whose caption may be HTML, with links that show a hand, can be clicked and have a menu of their own.
template <class Control>
class TWithHTML : public Control {
 public:
  explicit TWithHTML(TComponent* owner) : Control(owner) {
    render_.OnImageNeeded = [this](TObject*, const TElFString& source, TBitmap*& image) {
      OnImageNeeded(this, source, image);
    };
  }

  bool IsHTML() const { return is_html_; }
  void SetIsHTML(bool value) {
    if (std::exchange(is_html_, value) != value) this->PassCaptionOn(), HTMLChanged();
  }
  TColor LinkColor() const { return link_color_; }
  void SetLinkColor(TColor color) { Set(link_color_, color); }
  TFontStyles LinkStyle() const { return link_style_; }
  void SetLinkStyle(TFontStyles style) { Set(link_style_, style); }
  TPopupMenu* LinkPopupMenu() const { return link_menu_.Get(); }
  void SetLinkPopupMenu(TPopupMenu* menu) { link_menu_ = menu; }

  TElHTMLLinkClickEvent OnLinkClick;  // in place of OnClick
  TElHTMLImageNeededEvent OnImageNeeded;

  // The target of the link at a point of the client area.
  std::optional<TElFString> LinkAt(TPoint at) const {
    TElFString href;
    const TRect rect = TextRect();
    return is_html_ && render_.IsLinkAt(at - rect.TopLeft(), {}, rect, href) ? std::optional(href) : std::nullopt;
  }
  TCursor CursorAt(TPoint at) const override { return LinkAt(at) ? crURLCursor : Control::CursorAt(at); }
  TPopupMenu* ContextMenuAt(TPoint at) override {
    return link_menu_ && link_menu_->AutoPopup() && LinkAt(at) ? link_menu_.Get() : Control::ContextMenuAt(at);
  }

  void WndProc(TMessage& message) override {
    const bool release = message.Kind == TMessage::MouseUp && message.Button == mbLeft;
    released_on_ = release ? LinkAt({message.X, message.Y}) : std::nullopt;
    Control::WndProc(message);
    released_on_.reset();
  }

 protected:
  static void PublishHTML(TPublisher& publisher) {
    using Self = TWithHTML;
    PROPERTY(IsHTML, false);
    PROPERTY(LinkColor, clBlue);
    PROPERTY(LinkStyle, TFontStyles{fsUnderline}.Bits());
    PROPERTY(LinkPopupMenu, TValue(static_cast<TObject*>(nullptr)));
    EVENT(OnLinkClick);
    EVENT(OnImageNeeded);
  }

  TElFString PlainCaption() const override {
    return is_html_ ? HTMLWithoutEntities(Control::PlainCaption()) : Control::PlainCaption();
  }
  virtual TRect TextRect() const = 0;  // where the renderer draws
  virtual void HTMLChanged() { this->Invalidate(); }
  virtual void TriggerLinkClickEvent(const TElFString& href) { OnLinkClick(this, href); }

  const TElHTMLData& LaidOut() const { return render_.Data(); }
  TElHTMLRender& Renderer() { return render_; }
  TElHTMLRender& RendererWith(const TFont& font) {
    render_.Data().TakeLooks(font, link_color_, link_style_);
    return render_;
  }

  // True when the mouse is being released on a link, which has then been reported. A key never clicks one.
  bool ClickLink() {
    const auto href = std::exchange(released_on_, std::nullopt);
    if (href) TriggerLinkClickEvent(*href);
    return href.has_value();
  }

 private:
  template <class T>
  void Set(T& member, T value) {
    if (std::exchange(member, value) != value) HTMLChanged();
  }

  TElHTMLRender render_;
  TRef<TPopupMenu> link_menu_;
  std::optional<TElFString> released_on_;
  TColor link_color_ = clBlue;
  TFontStyles link_style_{fsUnderline};
  bool is_html_ = false;
};
