/*
 * Keeps the arrangement of drop-downs in the registry and rearranges live windows by it. Saving
 * streams a window to memory and cuts the bytes into numbered chunks. Loading joins and parses
 * them, builds the result once in a scratch window, and only when that works moves or creates the
 * real items. Two lists outlive a call: items taken out of a window, which later loads draw on,
 * and drop-downs whose item was given as a path. LinkPendingItemRefs empties the second, so it has
 * to run after the components on those paths exist.
 */
#include "controls/chrome/menu_layout.h"

#include "platform/core/description_reader.h"
#include "platform/core/published.h"
#include "platform/core/registry.h"
#include "platform/core/stream.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"

namespace {

// An entry may be empty, or its item may have a parent again, so readers go through ItemsSetAside,
// which filters out both.
std::vector<TRef<TCoolItem>> set_aside;

struct TPendingItemRef {
  TRef<TCoolWindowPopup> Menu;
  std::string Path;
};
std::vector<TPendingItemRef> PendingItemRefs;

// --- Chunks ----------------------------------------------------------------------------------------------------

constexpr std::size_t ChunkSize = 2048;

std::string ChunkName(const std::string& name, int number) { return name + "." + std::to_string(number); }

// Answers an empty text when a chunk is missing.
std::string ReadChunks(const std::string& key, const std::string& name) {
  TRegistry registry;
  if (!registry.OpenKey(key, false)) return {};
  std::string bytes;
  // A missing, zero or negative count reads nothing, and a huge one ends at the first chunk that
  // is not there, so the number needs no check of its own.
  for (int i = 0, parts = registry.ReadInteger(name + ".Parts").value_or(0); i < parts; ++i) {
    const auto chunk = registry.ReadBinaryData(ChunkName(name, i + 1));
    if (!chunk) return {};
    // Thrown outside the try block of SoundLayout, so it reaches the caller of LoadWindowLayout
    // instead of counting as no layout.
    if (chunk->size() > ChunkSize) throw EReadError("Invalid data type for '" + ChunkName(name, i + 1) + "'");
    bytes += *chunk;
  }
  return bytes;
}

// --- Trying a layout -------------------------------------------------------------------------------------------

// Whether the property names a handler or another component: a trial must not reach out to the program.
bool RefersOutside(const TComponent& component, const std::string& name) {
  // These two are stored besides the properties, so they are told by name and not by kind.
  if (SameText(name, "BindedMethods") || SameText(name, "CoolItemRef")) return true;
  const TProperty* property = FindProperty(component, name);
  return property && (property->Type->Kind == pkEvent || (property->Type->Kind == pkObject && property->Writable()));
}

bool IsBeyondAnyScreen(std::string_view name, const TValue& value) {
  // Both limits are still allowed: 32000 passes and 32001 does not. Names are compared by their
  // ending, so a compound one such as ImageWidth is checked as well.
  constexpr int most = 32'000;
  const std::string small = LowerCase(name);
  for (std::string_view size : {"left", "top", "width", "height", "size"})
    if (small.ends_with(size)) return value.AsInteger < -most || value.AsInteger > most;
  return false;
}

// Nothing is caught here: a failure at any depth ends the whole trial in SoundLayout.
void Try(TDescriptionReader& reader, const TStoredComponent& stored, TComponent* parent) {
  TComponent* component = reader.Begin(stored.Class, stored.Name, parent);
  for (const auto& [name, value] : stored.Properties) {
    if (IsBeyondAnyScreen(name, value)) throw EReadError("Invalid property value");
    if (!RefersOutside(*component, name)) reader.SetProperty(*component, name, value);
  }
  for (const TStoredComponent& child : stored.Children) Try(reader, child, component);
}

// Answers the layout when all of it can be built in a scratch window of the same class.
std::optional<TStoredComponent> SoundLayout(const std::string& bytes, const TCoolWindow& window) {
  try {
    TMemoryStream stream(bytes);
    TStoredComponent layout = ReadStoredComponent(stream);
    // Bytes left over after the component mean damage, even when what came before them could be
    // read.
    if (stream.Position() != stream.Size() || !SameText(layout.Class, window.ClassName())) return {};
    TOwned<TComponent> scratch(dynamic_cast<TComponent*>(window.ClassType().Create(nullptr)));
    if (!scratch) scratch.reset(new TCoolWindowPopup(nullptr));
    TDescriptionReader reader(*scratch, nullptr);
    Try(reader, layout, nullptr);
    return layout;
  } catch (const Exception&) {
    return {};
  }
}

// --- Arranging a window by it ----------------------------------------------------------------------------------

class TLayoutLoader {
 public:
  // Gathers the items that may be reused, in the order in which Take prefers them: the window's
  // own, those set aside, those in other drop-downs. The window is left out of the last group, as
  // an item listed twice could be given out twice.
  TLayoutLoader(TCoolWindow& window, TComponent& owner) : window_(window), owner_(owner) {
    auto offer = [this](const std::vector<TCoolItem*>& items) {
      items_.insert(items_.end(), items.begin(), items.end());
    };
    offer(window.Items());
    offer(ItemsSetAside());
    for (const auto& menu : ApplicationPopups())
      if (menu.Get() != &window) offer(menu->Items());
  }

  void Load(const TStoredComponent& layout) {
    name_ = layout.Name;
    reader_.Begin(layout.Class, layout.Name, nullptr);
    for (const auto& [name, value] : layout.Properties) reader_.SetProperty(window_, name, value);
    for (const TStoredComponent& child : layout.Children) Place(child, window_);
    // Entries that were taken are null by now. Of the rest, only those still in this window go
    // aside; the items of other drop-downs stay where they are.
    for (const auto& item : items_)
      if (item && item->Parent() == &window_) SetItemAside(*item.Get());
    reader_.Finish();
    for (const auto& component : created_)
      if (component) component->Loaded();
  }

 private:
  // An item without a stored origin comes from the saved window itself: Open in the layout of
  // FileMenu gives FileMenu.Open, which keeps it apart from ViewMenu.Open.
  std::string OriginOf(const TStoredComponent& stored) const {
    for (const auto& [name, value] : stored.Properties)
      if (SameText(name, "Origin")) return value.AsText;
    return name_ + "." + stored.Name;
  }

  // Answers what the program has for a stored component. Each item is given out once.
  TComponent* Take(const TStoredComponent& stored, TComponent& parent) {
    const std::string origin = OriginOf(stored);
    for (auto& item : items_)
      if (item && SameText(item->ClassName(), stored.Class) && item->Origin() == origin)
        return std::exchange(item, nullptr).Get();
    // Other components are matched by class and name among the children of the parent. Items are
    // passed over here, or one already given out could be found again.
    for (TComponent* other : parent.GetChildren(window_))
      if (!dynamic_cast<TCoolItem*>(other) && SameText(other->ClassName(), stored.Class) &&
          other->Name() == stored.Name)
        return other;
    return nullptr;
  }

  TComponent* Create(const TStoredComponent& stored) {
    auto* component = static_cast<TComponent*>(FindClass(stored.Class)->Create(&owner_));  // SoundLayout has made one
    const bool item = dynamic_cast<TCoolItem*>(component);  // which finds a free name itself
    if (item || !owner_.FindComponent(stored.Name)) component->SetName(stored.Name);
    // Kept with the item so that a later load still recognises it when its name had to change.
    if (item) component->ReadUnpublished("Origin", OriginOf(stored));
    created_.emplace_back(component);
    return component;
  }

  void Place(const TStoredComponent& stored, TComponent& parent) {
    TComponent* own = Take(stored, parent);
    // The list of available items may name what is in a menu again, as in a run that has not loaded its layouts.
    if (auto* item = dynamic_cast<TCoolItem*>(own);
        item && item->GetPopupWindow() && !dynamic_cast<TCoolWindowPopup*>(&window_))
      return;
    TComponent* component = own ? own : Create(stored);
    TBusy busy(component);
    component->SetParentComponent(&parent);
    if (auto* control = dynamic_cast<TControl*>(component)) control->BringToFront();  // behind those before it
    for (const auto& [name, value] : stored.Properties) {
      // A component that the program has keeps its present state: if Save was stored disabled and
      // has been enabled since, it stays enabled. A created one takes the stored state.
      const bool state = name == "Enabled" || name == "Visible" || name == "Checked";
      if (!own || !state) reader_.SetProperty(*component, name, value);
    }
    for (const TStoredComponent& child : stored.Children) Place(child, *component);
  }

  TCoolWindow& window_;
  TComponent& owner_;
  // After the trial only a handler or component that the program no longer has can fail: the item does without.
  TDescriptionReader reader_{window_, [](TComponent&, const std::string&) { return true; }};
  std::string name_;                    // of the window that was saved
  std::vector<TRef<TCoolItem>> items_;  // those that have not been placed
  std::vector<TRef<TComponent>> created_;
};

// --- Handlers by name ------------------------------------------------------------------------------------------

// "MainForm.OpenClick"; empty when no component of the application publishes it.
std::string MethodName(const TAnyEvent& handler) {
  for (TComponent* component : Application().Components())
    if (const std::string name = component->ClassType().HandlerName(*component, handler); !name.empty())
      return component->Name() + "." + name;
  return {};
}

TAnyEvent MethodNamed(std::string_view name) {
  const std::size_t dot = name.find('.');
  // Without a dot, or with an unknown component, the result is an empty handler, which
  // ReadBindedMethods skips.
  TComponent* component = dot == name.npos ? nullptr : Application().FindComponent(name.substr(0, dot));
  return component ? component->ClassType().FindHandler(*component, name.substr(dot + 1)) : TAnyEvent();
}

}  // namespace

std::vector<TRef<TCoolWindowPopup>> ApplicationPopups() {
  std::vector<TRef<TCoolWindowPopup>> all;
  for (TComponent* component : Application().Components())
    if (auto* menu = dynamic_cast<TCoolWindowPopup*>(component)) all.emplace_back(menu);
  return all;
}

void SaveWindowLayout(const TComponent& component, const std::string& key, const std::string& name) {
  if (name.empty()) return;
  TMemoryStream stream;
  WriteComponent(stream, component);
  const std::string_view bytes = stream.Bytes();
  TRegistry registry;
  if (!registry.OpenKey(key, true)) return;
  int parts = 0;
  // 4097 bytes start chunks at 0, 2048 and 4096, so the third holds a single byte.
  for (std::size_t at = 0; at < bytes.size(); at += ChunkSize)
    registry.WriteBinaryData(ChunkName(name, ++parts), bytes.substr(at, ChunkSize));
  // Chunks of an earlier, longer layout may remain in the key, but ReadChunks stops at this count.
  registry.WriteInteger(name + ".Parts", parts);
}

bool LoadWindowLayout(TCoolWindow& window, const std::string& key, const std::string& name, TComponent* owner) {
  // All checks come before the window is touched, and an empty name does not even open the
  // registry.
  const auto layout = name.empty() ? std::nullopt : SoundLayout(ReadChunks(key, name), window);
  if (!layout) return false;
  TBusy busy(&window);
  TLayoutLoader(window, owner ? *owner : window).Load(*layout);
  return true;
}

void SetItemAside(TCoolItem& item) {
  if (!item.Owner()) return item.Free();
  item.SetSelected(false);
  // Drops entries whose item is gone, and keeps an item that is set aside again from being listed
  // twice.
  std::erase_if(set_aside, [&](const auto& one) { return !one || one.Get() == &item; });
  set_aside.emplace_back(&item);
  item.SetParent(nullptr);
}

std::vector<TCoolItem*> ItemsSetAside() {
  std::vector<TCoolItem*> items;
  for (const auto& item : set_aside)
    if (item && !item->Parent()) items.push_back(item.Get());
  return items;
}

TValue WriteBindedMethods(const TComponent& item) {
  TValue methods;
  methods.Kind = TValue::List;
  for (const TProperty* property : item.ClassType().Properties()) {
    const TAnyEvent handler = property->Type->Kind == pkEvent ? property->Get(item).AsEvent : TAnyEvent();
    // A handler that no component publishes has no name to be found by later, so it is left out.
    if (const std::string name = handler ? MethodName(handler) : ""; !name.empty())
      methods.AsList.emplace_back(std::string(property->Name) + "=" + name);
  }
  return methods;
}

void ReadBindedMethods(TComponent& item, const TValue& methods) {
  for (const TValue& method : methods.AsList) {
    const auto parts = Split(method.AsText, '=');
    const TProperty* property = parts.size() == 2 ? FindProperty(item, parts[0]) : nullptr;
    if (!property || property->Type->Kind != pkEvent) continue;
    if (const TAnyEvent handler = MethodNamed(parts[1])) property->Set(item, handler);
  }
}

void AddPendingItemRef(TCoolWindowPopup& menu, const std::string& path) {
  // A menu has one entry at most: a path that is read later replaces the earlier one.
  std::erase_if(PendingItemRefs, [&](const auto& one) { return !one.Menu || one.Menu.Get() == &menu; });
  PendingItemRefs.push_back({&menu, path});
}

void LinkPendingItemRefs() {
  // The list is emptied before the loop, so a path gets one attempt and is forgotten when nothing
  // is found.
  for (const auto& [menu, path] : std::exchange(PendingItemRefs, {}))
    if (menu && !menu->CoolItem())
      menu->SetCoolItem(dynamic_cast<TCoolItem*>(FindComponentByPath(&Application(), path)));
}

TComponent* FindComponentByPath(TComponent* root, std::string_view path) {
  const std::size_t dot = path.find('.');
  const std::string_view name = path.substr(0, dot);
  if (!root || name.empty()) return nullptr;
  TComponent* found = root->FindComponent(name);
  if (auto* parent = dynamic_cast<TWinControl*>(root))
    for (TControl* child : parent->Controls())
      if (!found && SameText(child->Name(), name)) found = child;
  // From the application, Host.Bar.FileItem finds Host, then Bar in it, then FileItem in that. A
  // name that is not found passes null on, which ends the search in the next call.
  return dot == path.npos ? found : FindComponentByPath(found, path.substr(dot + 1));
}
