/*
 * Keeps the state and the tree of a menu entry: wide captions, properties that follow an action,
 * ordered groups, and another item's entries shown among its own. A change climbs: MenuChanged
 * tells the item's listeners, then the item it is merged into, then its parent, until the root
 * tells the menu. Handlers on that way may free items, so the code holds objects busy or checks
 * that they still live. Parent and merge links together must never form a ring, because the upward
 * walks would not end.
 */
#include "controls/themed/controls/menu_item.h"

#include <algorithm>
#include <array>

#include "controls/themed/base/system_tools.h"
#include "controls/themed/controls/menus.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/hint.h"

using namespace themed;

PUBLISHED(TElMenuItem) {
  const TValue none(static_cast<TObject*>(nullptr));
  PROPERTY(Action, none);
  PROPERTY(SubMenuImages, none);
  PROPERTY(AlphaForSubMenuImages, none);
  PROPERTY(Caption, TElFString());
  PROPERTY(Hint, TElFString());
  PROPERTY(GroupIndex, 0);
  PROPERTY(HelpContext, 0);
  EVENT(OnChange);
}

namespace {

// Shared by all items. It is raised before use, so numbering begins at 1 and 0 stays free for
// FindItem, which looks nothing up for it.
int last_command = 0;

constexpr std::string_view OfAction[] = {"Caption", "Checked",  "Enabled", "HelpContext",
                                         "Hint",    "ShortCut", "Visible", "ImageIndex"};

// Runs one step and turns a std::exception into a message and false, so that the caller can go on
// with its next step.
template <class F>
bool Reported(const char* failure, F step) {
  try {
    step();
    return true;
  } catch (const std::exception& error) {
    if (TApplication::ErrorBox) TApplication::ErrorBox(failure + std::string(error.what()));
    return false;
  }
}

// Looks for the entries that have the letter. A single one is chosen, several are selected one after the other, and the
// menu closes when all of them are disabled.
template <class F>
TMenuLetter FindAmong(std::span<TMenuItem* const> entries, int selected, bool disabled_closes, F matches) {
  TMenuLetter found;
  bool behind_selected = false;
  for (int row = 0; row < std::ssize(entries); ++row) {
    const TMenuItem& entry = *entries[static_cast<std::size_t>(row)];
    if (!matches(entry.Caption())) continue;
    if (!entry.Enabled()) {
      if (disabled_closes) return {TMenuLetter::Close};
      // An enabled match further down still wins: Row is below zero until then, so Close turns
      // into Choose. With &Ha disabled and &Hb enabled, H chooses &Hb.
      if (found.Row < 0) found.Kind = TMenuLetter::Close;
      continue;
    }
    found.Kind = found.Row < 0 ? TMenuLetter::Choose : TMenuLetter::Select;
    // The first match is kept unless one follows the selected entry. With matches in rows 0, 1 and
    // 2, selected 0 gives 1, and selected 2 gives 0 again.
    if (found.Row < 0 || std::exchange(behind_selected, false)) found.Row = row;
    if (row == selected) behind_selected = true;
  }
  return found;
}

}  // namespace

TElMenuItem::TElMenuItem(TComponent* owner) : TMenuItem(owner), command_(++last_command) {
  Bitmap().OnChange = [this](TObject*) { MenuChanged(false); };
}

// --- Properties ------------------------------------------------------------------------------------------------------

// The narrow caption serves accelerators and screen readers. Code that knows the item only as a TMenuItem sets that one
// alone; then it is the caption.
TElFString TElMenuItem::Caption() const {
  return NarrowForShow(caption_) == inherited::Caption() ? caption_ : ToWide(inherited::Caption());
}

void TElMenuItem::SetCaption(const TElFString& caption) {
  if (caption == Caption()) return;
  caption_ = caption;
  const std::string narrow = NarrowForShow(caption);
  // Wide captions that differ may have the same narrow form; the inherited caption then stays as
  // it is and the change is told from here.
  narrow == inherited::Caption() ? MenuChanged(true) : inherited::SetCaption(narrow);
}

TElFString TElMenuItem::Hint() const { return UnpackHint(inherited::Hint()).value_or(ToWide(inherited::Hint())); }
void TElMenuItem::SetHint(const TElFString& hint) { inherited::SetHint(PackHint(NarrowForShow(hint), hint)); }

void TElMenuItem::SetList(TRef<TImageList>& list, TImageList* value) {
  if (list.Get() == value) return;
  WatchInstead(list.Get(), value, this, [this](TObject*) { MenuChanged(true); });
  list = value;
  MenuChanged(true);
}

bool TElMenuItem::Stores(std::string_view property) const {
  // OnClick counts as the action's too. A linked HelpContext is not stored, while GroupIndex,
  // which is not among these names, is.
  const bool of_action = property == "OnClick" || std::ranges::find(OfAction, property) != std::end(OfAction);
  return !of_action || !link_.IsLinked(property);
}

bool TElMenuItem::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "ShortCutText")) return inherited::ReadUnpublished(name, value);
  SetShortCut(TextToShortCut(value.AsText));
  return true;
}

// --- Actions ---------------------------------------------------------------------------------------------------------

TMenuActionLink::TMenuActionLink(TElMenuItem& client) : TElActionLink(client), item_(client) {}

bool TMenuActionLink::IsLinked(std::string_view property) const {
  if (property != "OnClick") return TElActionLink::IsLinked(property);
  // Without an action nothing is linked. A handler of the item's own that differs from OnExecute
  // ends the link, and Click then runs that one.
  return Action() && (!item_.OnClick || item_.OnClick == Action()->OnExecute);
}

void TMenuActionLink::SetOnExecute(const TNotifyEvent& handler) {
  if (IsOnExecuteLinked()) item_.OnClick = handler;
}

void TElMenuItem::SetAction(TAction* action) {
  TBusy busy(this);
  inherited::SetAction(action);
  // A null action stops at the first test, before action is used. While either side is loading
  // nothing is copied, so a caption from the description stays.
  if (Action() && !action->Is(csLoading) && !Is(csLoading)) ActionChange(*action);
}

void TElMenuItem::Loaded() {
  inherited::Loaded();
  // Dropping the copy lets the item follow when OnExecute is replaced later.
  if (link_.IsOnExecuteLinked()) OnClick = nullptr;  // it is the action's own handler, which the action runs
}

void TElMenuItem::ActionChange(TAction& action) {
  TBusy busy(&action);
  OnClick = nullptr;  // the action's handler counts, whichever that is at the time
  for (std::string_view name : OfAction) SetProperty(*this, name, GetProperty(action, name));
}

bool TElMenuItem::AssignTo(TObject& target) const {
  auto* action = dynamic_cast<TAction*>(&target);
  if (!action) return inherited::AssignTo(target);
  action->SetEnabled(Enabled());
  action->SetHelpContext(help_context_);
  action->SetHint(NarrowForShow(Hint()));
  action->SetImageIndex(ImageIndex());
  action->SetCaption(inherited::Caption());
  action->SetVisible(Visible());
  action->OnExecute = link_.IsOnExecuteLinked() ? Action()->OnExecute : OnClick;
  return true;
}

void TElMenuItem::Click() {
  if (!Enabled()) return;
  TBusy busy(this);
  if (AutoCheck()) SetChecked(RadioItem() || !Checked());
  if (!link_.IsOnExecuteLinked() || Is(csDesigning)) return OnClick(this);
  Action()->Execute();
}

// --- The tree --------------------------------------------------------------------------------------------------------

void TElMenuItem::CheckGroups(int position, int group) {
  for (int i = 0; i < Count(); ++i) {
    TMenuItem& item = *(*this)[i];
    // Entries before the position come first in the loop, so a group that is too low raises before
    // any entry is lifted. In groups 0, 3, 3, giving the last one 2 raises; giving the middle one
    // 5 makes them 0, 5, 5.
    if (i < position && item.GroupIndex() > group) throw EMenuError("Group Index Too Low");
    if (i >= position && item.GroupIndex() < group) item.SetGroupIndex(group);
  }
}

void TElMenuItem::SetGroupIndex(int group) {
  TBusy busy(this);
  group = std::clamp(group, 0, 255);
  if (auto* parent = dynamic_cast<TElMenuItem*>(Parent())) parent->CheckGroups(MenuIndex(), group);
  inherited::SetGroupIndex(group);
}

void TElMenuItem::Insert(int index, TMenuItem* item) {
  // The first test refuses a ring, the second an item that has a place already. Both come before
  // anything changes.
  if (IsWithin(item) || item->Parent()) throw EMenuError("Menu Reinserted");
  if (index < 0 || index > Count()) throw EMenuError("Index Error");
  // Behind group 3 an item of group 0 becomes 3, so the check that follows finds no higher group
  // before it.
  if (index > 0) item->SetGroupIndex(std::max(item->GroupIndex(), (*this)[index - 1]->GroupIndex()));
  CheckGroups(index, item->GroupIndex());
  inherited::Insert(index, item);
}

TElMenuItem* TElMenuItem::Add(const TElFString& caption, TNotifyEvent on_click) {
  auto* item = new TElMenuItem(this);
  item->SetCaption(caption);
  item->OnClick = std::move(on_click);
  Add(item);
  return item;
}

void TElMenuItem::SetMenuIndex(int index) {
  TMenuItem* parent = Parent();
  if (!parent) return;
  index = std::clamp(index, 0, parent->Count() - 1);
  if (index == MenuIndex()) return;
  // Remove tells of the change, and a handler may free the item or its parent or put the item
  // elsewhere. The index is limited again because entries may be gone by then.
  const TUndisturbed item_stays(this), parent_stays(parent);
  parent->Remove(this);
  if (item_stays && parent_stays && !Parent()) parent->Insert(std::min(index, parent->Count()), this);
}

TElMenuItem* TElMenuItem::Above() const {
  return merged_with_ ? merged_with_.Get() : dynamic_cast<TElMenuItem*>(Parent());
}

// A merged item stands in two places: below its parent, and where it is merged into.
bool TElMenuItem::IsWithin(const TMenuItem* item) const {
  const auto* parent = dynamic_cast<const TElMenuItem*>(Parent());
  // The item counts as within itself, so it can neither hold nor be merged into itself. Null is
  // within nothing.
  return this == item || (merged_with_ && merged_with_->IsWithin(item)) || (parent && parent->IsWithin(item));
}

void TElMenuItem::MergeWith(TElMenuItem* other) {
  if (other == merged_.Get()) return;
  if (IsWithin(other)) throw EMenuError("Menu Reinserted");
  // An item is merged into one place at most: the earlier host lets go first, which also clears
  // the link back.
  if (other && other->merged_with_) other->merged_with_->MergeWith(nullptr);
  if (merged_) merged_->merged_with_ = nullptr;
  merged_ = other;
  if (other) other->merged_with_ = this;
  MenuChanged(true);
}

std::vector<TMenuItem*> TElMenuItem::MergedItems() const {
  std::vector<TMenuItem*> items;
  std::array<bool, 256> replaced{};
  // The merged entries go in first, hidden ones too, and claim their groups. Own groups 0, 1, 3
  // with merged 1 and 2 give 0, the merged 1 and 2, then 3; the stable sort keeps the order within
  // a group.
  for (int i = 0; merged_ && i < merged_->Count(); ++i) items.push_back((*merged_.Get())[i]);
  for (const TMenuItem* item : items) replaced[item->GroupIndex() & 255] = true;
  for (int i = 0; i < Count(); ++i)
    if (!replaced[(*this)[i]->GroupIndex() & 255]) items.push_back((*this)[i]);
  if (merged_) std::ranges::stable_sort(items, {}, &TMenuItem::GroupIndex);
  return items;
}

std::vector<TMenuItem*> TElMenuItem::ShownItems() const {
  std::vector<TMenuItem*> items = MergedItems();
  std::erase_if(items, [](const TMenuItem* item) { return !item->Visible(); });
  return items;
}

void TElMenuItem::MenuChanged(bool rebuild) {
  if (Is(csDestroying)) return;
  TBusy busy(this);
  // When Enabled has changed, the caller's rebuild is overruled: entries below the item or a
  // merged parent ask for a rebuild, otherwise a redraw will do.
  if (std::exchange(was_enabled_, Enabled()) != Enabled()) {  // a single entry is greyed in its place
    const auto* parent = dynamic_cast<TElMenuItem*>(Parent());
    rebuild = Count() > 0 || (parent && parent->merged_with_);
  }
  const bool root = !Parent() && Menu();
  OnChange(this, root ? nullptr : this, rebuild);
  if (merged_with_) merged_with_->MenuChanged(rebuild);
  if (Parent()) return Parent()->MenuChanged(false);
  auto* looks = dynamic_cast<TElMenuLooks*>(Menu());
  looks ? looks->MenuChanged() : inherited::MenuChanged(rebuild);
}

void TElMenuItem::BeforeDestruction() {
  Reported("Removal from parent failed: ", [&] {
    if (Parent()) Parent()->Remove(this);
  });
  // Each round detaches the first entry, so the loop ends even when freeing fails. Entries whose
  // owner is being destroyed are left to that owner. After the first failure the rest are only
  // detached, which keeps it to one message.
  for (bool failed = false; Count() > 0;) {
    TMenuItem* item = (*this)[0];
    Delete(0);
    const bool ends_with_owner = item->Owner() && item->Owner()->Is(csDestroying);
    if (!failed && !ends_with_owner) failed = !Reported("Children removal failed: ", [&] { item->Free(); });
  }
  Reported("Merge & DestroyMenu failed: ", [&] {
    MergeWith(nullptr);
    if (merged_with_) merged_with_->MergeWith(nullptr);
  });
  SetAction(nullptr);
  Reported("inherited failed: ", [&] { inherited::BeforeDestruction(); });
}

// --- For the menu window and the bar ---------------------------------------------------------------------------------

TElMenuLooks* TElMenuItem::Looks() const {
  const TElMenuItem* top = this;
  while (top->Above()) top = top->Above();
  return dynamic_cast<TElMenuLooks*>(top->Menu());
}

bool TElMenuItem::IsBarItem() const {
  const auto* parent = dynamic_cast<TElMenuItem*>(Parent());
  if (parent && parent->merged_with_) parent = parent->merged_with_.Get();
  return parent && !parent->Parent() && dynamic_cast<TMainMenu*>(parent->Menu());
}

TMenuLetter TElMenuItem::FindLetter(char letter, std::span<TMenuItem* const> entries, int selected) const {
  // Marked letters go before first letters, and a disabled marked entry ends the search too, as it
  // answers Close.
  const TMenuLetter marked =
      FindAmong(entries, selected, false, [&](const std::string& caption) { return IsAccel(letter, caption); });
  if (marked.Kind != TMenuLetter::Nothing) return marked;
  return FindAmong(entries, selected, true, [&](const std::string& caption) {
    return !Accelerator(caption) && !caption.empty() && LowerCase(caption[0]) == LowerCase(letter);
  });
}

bool TElMenuItem::RunsRightToLeft() const { return Looks() && Looks()->RunsRightToLeft(); }

bool TElMenuItem::IsChosenWith(TMouseButton button) const {
  const auto* popup = dynamic_cast<TElPopupMenu*>(Looks());
  return button == mbLeft || (button == mbRight && popup && popup->TrackButton() == tbRightButton);
}
