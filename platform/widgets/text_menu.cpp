#include "platform/widgets/text_menu.h"

#include "platform/ui/clipboard.h"
#include "platform/ui/menu.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/rich_edit.h"

namespace {

class TTextMenu : public TPopupMenu {
 public:
  using TPopupMenu::TPopupMenu;

 protected:
  void DoPopup() override {
    Items().Clear();
    if (auto* edit = dynamic_cast<TCustomEdit*>(PopupComponent()))
      Offer(*edit, !edit->TControl::Text().empty(), !edit->PasswordChar(), ClipboardHas("Text"));
    if (auto* edit = dynamic_cast<TCustomRichEdit*>(PopupComponent()))
      Offer(*edit, edit->TextLength() > 0, true, edit->CanPaste());
  }

 private:
  template <class T>
  void Offer(T& edit, bool has_text, bool readable, bool can_paste) {
    // The press may only have closed the menu of another text, which kept the focus.
    if (!edit.Focused() && edit.CanFocus()) edit.SetFocus();
    if (!edit.Focused()) return;
    auto add = [&](const char* caption, bool enabled, void (T::*command)()) {
      Items()
          .Add(caption,
               [edit = TRef<T>(&edit), command](TObject*) {
                 if (edit) (edit.Get()->*command)();
               })
          ->SetEnabled(enabled);
    };
    const bool selected = edit.SelLength() > 0, writes = !edit.ReadOnly();
    add("&Undo", edit.CanUndo() && writes, &T::Undo);
    Items().Add("-");
    add("Cu&t", selected && readable && writes, &T::CutToClipboard);
    add("&Copy", selected && readable, &T::CopyToClipboard);
    add("&Paste", writes && can_paste, &T::PasteFromClipboard);
    Items().Add("-");
    add("Select &All", has_text, &T::SelectAll);
  }
};

}  // namespace

TPopupMenu& TextMenu() {
  static TTextMenu& menu = *new TTextMenu(nullptr);
  return menu;
}
