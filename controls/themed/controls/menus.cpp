/*
 * Gives main and popup menus one shared core for fonts, pictures, text direction and looking up
 * items, and the main menu its link to the bar. An item's change arrives in MenuChanged, which
 * redraws and then calls OnChange. Commands and short cuts both search with PathTo; a command
 * clicks just the item found, a short cut clicks its way down to it. Redraw does nothing until a
 * menu overrides it, as the main menu does to refresh the bars in its form.
 */
#include "controls/themed/controls/menus.h"

#include <algorithm>

#include "controls/themed/base/drawing.h"
#include "platform/core/published.h"
#include "platform/core/undisturbed.h"
#include "platform/ui/application.h"
#include "platform/widgets/bars.h"

using namespace themed;

namespace {

using TItemPath = std::vector<TRef<TMenuItem>>;

// From an entry of `parent` down to the first item that fits; empty when none does.
TItemPath PathTo(const TMenuItem& parent, int value, TFindItemKind kind) {
  auto* own = dynamic_cast<const TElMenuItem*>(&parent);
  // A TElMenuItem also offers its hidden and merged entries, a plain item only the shown ones. An
  // item is tested before what is below it, and only a TElMenuItem has a command.
  for (TMenuItem* item : own ? own->MergedItems() : parent.ShownItems()) {
    auto* wide = dynamic_cast<TElMenuItem*>(item);
    if (kind == fkShortCut ? item->ShortCut() == value : wide && wide->Command() == value) return {item};
    if (TItemPath path = PathTo(*item, value, kind); !path.empty()) {
      path.emplace(path.begin(), item);
      return path;
    }
  }
  return {};
}

// Answers false for a disabled item.
bool ClickOnTheWay(TMenuItem& item) {
  TBusy busy(&item);
  try {
    // The action is brought up to date first, since that may change Enabled or end the item.
    if (!item.Is(csDesigning)) item.InitiateAction();
    if (!item.Enabled()) return false;
    for (int i = 0; i < item.Count() && !item.Is(csDesigning); ++i) item[i]->InitiateAction();
    if (!item.Is(csDestroying)) item.Click();
  } catch (const std::exception& error) {
    // An exception still counts as clicked, so the way goes on below this item.
    Application().HandleException(error);
  }
  return true;
}

// A bar that grows moves other controls, whose handlers may do anything.
void RedrawBars(TWinControl& parent) {
  // The references are taken beforehand; one whose control has gone is null and fails both casts.
  for (const TRef<TControl>& control : RefsTo(parent.Controls())) {
    if (auto* bar = dynamic_cast<TMainMenuBar*>(control.Get()))
      bar->MenuChanged();
    else if (auto* inner = dynamic_cast<TWinControl*>(control.Get()))
      RedrawBars(*inner);
  }
}

}  // namespace

// --- Both menus ------------------------------------------------------------------------------------------------------

template <class Base>
void TElMenu<Base>::PublishLooks(TPublisher& publisher) {
  using Self = TElMenu;
  const TValue none(static_cast<TObject*>(nullptr));
  PROPERTY(SystemFont, true);
  OBJECT(Font);
  PROPERTY(DrawStyle, tdsNormal);
  PROPERTY(Images, none);
  PROPERTY(AlphaForImages, none);
  PROPERTY(RightToLeft, false);
  PROPERTY(BiDiMode);
  PROPERTY(ParentBiDiMode, true);
  PROPERTY(IsHTML, false);
  EVENT(OnImageNeeded);
}

template <class Base>
TElMenu<Base>::TElMenu(TComponent* owner) : Base(owner) {
  // Items casts the root to TElMenuItem, so it must be one from the start.
  this->SetRoot(new TElMenuItem(nullptr));
  SetSystemFont(true);
  Font().OnChange = [this](TObject*) { Redraw(); };
}

template <class Base>
void TElMenu<Base>::Loaded() {
  Base::Loaded();
  // The description may have changed the font after SystemFont was set, so the named font is
  // assigned again.
  SetSystemFont(system_font_);
  Redraw();
}

template <class Base>
void TElMenu<Base>::Notification(TComponent* component, TOperation operation) {
  Base::Notification(component, operation);
  if (operation == opRemove && dynamic_cast<TImageList*>(component)) Redraw();
}

template <class Base>
bool TElMenu<Base>::Stores(std::string_view property) const {
  return property == "Font" ? !system_font_ : property != "BiDiMode" || bidi_mode_;
}

template <class Base>
void TElMenu<Base>::SetSystemFont(bool value) {
  system_font_ = value;
  if (value) Font().AssignNamed("text");
}

template <class Base>
void TElMenu<Base>::SetImages(TImageList* images) {
  WatchInstead(this->Images(), images, this, [this](TObject*) { Redraw(); });
  Base::SetImages(images);
  Redraw();
}

template <class Base>
void TElMenu<Base>::SetAlphaForImages(TImageList* masks) {
  WatchInstead(AlphaForImages(), masks, this, [this](TObject*) { Redraw(); });
  settings_.AlphaForImages = masks;
  Redraw();
}

template <class Base>
void TElMenu<Base>::SetIsHTML(bool value) {
  if (value == IsHTML()) return;
  settings_.Renderer = value ? std::make_shared<TElHTMLRender>() : nullptr;
  if (value)
    settings_.Renderer->OnImageNeeded = [menu = TRef(this)](TObject*, const TElFString& source, TBitmap*& image) {
      // Without an answer there is no picture. The renderer is shared and may outlive the menu,
      // hence the reference that is checked.
      image = nullptr;
      if (menu) menu->OnImageNeeded(menu.Get(), source, image);
    };
  Redraw();
}

template <class Base>
TBiDiMode TElMenu<Base>::BiDiMode() const {
  const TCustomForm* form = GetOwnerForm(this->Owner());
  return bidi_mode_.value_or(form ? form->BiDiMode() : bdLeftToRight);
}

template <class Base>
void TElMenu<Base>::SetBiDiMode(TBiDiMode mode) {
  Change(bidi_mode_, std::optional(mode));
}

template <class Base>
void TElMenu<Base>::MenuChanged() {
  TBusy busy(this);
  Redraw();
  if (!this->Is(csLoading) && !this->Is(csDestroying)) this->OnChange(this);
}

template <class Base>
TMenuItem* TElMenu<Base>::FindItem(int value, TFindItemKind kind) const {
  // Zero stands for nothing to look up; it would otherwise fit an item whose short cut is zero.
  const TItemPath path = value ? PathTo(Items(), value, kind) : TItemPath();
  return path.empty() ? nullptr : path.back().Get();
}

template <class Base>
bool TElMenu<Base>::DispatchCommand(int command) {
  TMenuItem* item = FindItem(command, fkCommand);
  if (!item) return false;
  // Worked out before the click, which may free the item. A line in a popup menu answers false.
  const bool answer = item->Caption() != "-" || std::is_same_v<Base, TMainMenu>;
  item->Click();
  return answer;
}

// A click may build anew what is below the item, so the way is looked up again after each one.
template <class Base>
bool TElMenu<Base>::IsShortCut(int key, TShiftState shift) {
  const TShortCut pressed = ShortCut(key, shift);
  if (!FindItem(pressed, fkShortCut)) return false;
  constexpr std::size_t most_clicks = 100;  // an item that replaces itself would be clicked for ever
  TBusy busy(this);
  for (TItemPath clicked; clicked.size() < most_clicks && !this->Is(csDestroying);) {
    // For File and Save the first round clicks File and the second Save, the last on the path. If
    // File replaced its entries, the new path holds an item not clicked yet, and that is next.
    const TItemPath path = PathTo(Items(), pressed, fkShortCut);
    if (path.empty()) return false;
    const auto next = std::ranges::find_if(path, [&](const TRef<TMenuItem>& item) {
      return std::ranges::find(clicked, item.Get(), &TRef<TMenuItem>::Get) == clicked.end();
    });
    if (next == path.end() || !ClickOnTheWay(*clicked.emplace_back(*next).Get()) || next + 1 == path.end()) break;
  }
  return true;
}

template class TElMenu<TMainMenu>;
template class TElMenu<TPopupMenu>;

PUBLISHED(TElPopupMenu) {
  PublishLooks(publisher);
  PROPERTY(TrackButton, tbRightButton);
}

// --- The bar ---------------------------------------------------------------------------------------------------------

PUBLISHED(TElMainMenu) {
  PublishLooks(publisher);
  // Published again because PublishLooks works with TElMenu, whose setter leaves OwnerDraw alone.
  PROPERTY(DrawStyle, tdsNormal);
  PROPERTY(OwnerDraw, false);
}

void TElMainMenu::SetDrawStyle(TDrawStyle style) {
  if (style != DrawStyle()) owner_draw_ = true;
  TElMenu::SetDrawStyle(style);
}

bool TElMainMenu::FormActive() const {
  const TCustomForm* form = GetOwnerForm(Owner());
  return form && form->Active();
}

void TElMainMenu::Redraw() {
  TCustomForm* form = Is(csDestroying) ? nullptr : GetOwnerForm(Owner());
  // Only the menu that the form shows at present touches the bars.
  if (form && form->Menu() == this && !form->Is(csDestroying)) RedrawBars(*form);
}
