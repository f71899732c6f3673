#include "platform/core/description_reader.h"

#include <algorithm>

#include "platform/core/published.h"
#include "platform/core/strings.h"
#include "platform/core/text.h"

namespace {

// Every form, data module and the like that was read, the newest last.
std::vector<TRef<TComponent>> roots;

// A reference that waits for the component it names.
struct TPending {
  TRef<TComponent> Root, Component;
  std::string Path, Name;
};
std::vector<TPending> pending;

std::string NameOf(const TComponent& component) {
  return component.Name().empty() ? std::string(component.ClassName()) : component.Name();
}

TComponent* FindRoot(std::string_view name) {
  for (auto root = roots.rbegin(); root != roots.rend(); ++root)
    if (*root && SameText((*root)->Name(), name)) return root->Get();
  return nullptr;
}

// "OkButton" and "DataModule1.ImageList1".
TComponent* FindByPath(TComponent& root, std::string_view path) {
  if (const std::size_t dot = path.find('.'); dot != path.npos) {
    const TComponent* other = FindRoot(path.substr(0, dot));
    return other ? other->FindComponent(path.substr(dot + 1)) : nullptr;
  }
  if (SameText(root.Name(), path)) return &root;
  TComponent* found = root.FindComponent(path);
  return found ? found : FindRoot(path);
}

// "OkClick" and "MainForm.OkClick".
TAnyEvent FindHandler(TComponent& root, std::string_view path) {
  const std::size_t dot = path.find('.');
  TComponent* target = dot == path.npos ? &root : FindRoot(path.substr(0, dot));
  return target ? target->ClassType().FindHandler(*target, path.substr(dot + 1)) : TAnyEvent();
}

std::string PathOfHandler(TComponent& root, const TAnyEvent& event) {
  if (std::string name = root.ClassType().HandlerName(root, event); !name.empty()) return name;
  for (auto& other : roots) {
    const std::string name = other ? other->ClassType().HandlerName(*other.Get(), event) : "";
    if (!name.empty()) return other->Name() + "." + name;
  }
  return {};
}

std::string_view Member(std::string_view members, std::int64_t index) {
  while (index-- > 0)
    members.remove_prefix(std::min(members.find_first_not_of(", ", members.find(',')), members.size()));
  return members.substr(0, members.find(','));
}

TValue WordOrNothing(std::string word) { return word.empty() ? TValue() : TValue::OfWord(std::move(word)); }

// The value as descriptions have it; none when there is nothing to write.
TValue Described(TComponent& root, const TPropertyType& type, const TValue& value) {
  switch (type.Kind) {
    case pkSet: {
      TValue set;
      set.Kind = TValue::List;
      for (int i = 0; i < 32; ++i)
        if (value.AsInteger >> i & 1)
          set.AsList.push_back(TValue::OfWord(std::string(Member(type.Ordinal.Members, i))));
      return set;
    }
    case pkInteger:
    case pkEnumeration:
      if (type.Ordinal.Format) return WordOrNothing(type.Ordinal.Format(value.AsInteger));
      if (type.Ordinal.Members.empty()) return value;
      return WordOrNothing(std::string(Member(type.Ordinal.Members, value.AsInteger)));
    case pkFloat:
    case pkString:
    case pkWideString: return value;
    case pkEvent: return WordOrNothing(PathOfHandler(root, value.AsEvent));
    case pkObject: break;
  }
  auto* component = dynamic_cast<TComponent*>(value.AsObject);
  if (!component) return {};
  const TComponent* owner = component->Owner();
  return WordOrNothing(owner && owner != &root ? owner->Name() + "." + component->Name() : component->Name());
}

void Collect(TComponent& root, const TObject& object, const std::string& prefix, TStoredProperties& all) {
  auto* component = dynamic_cast<const TComponent*>(&object);
  for (const TProperty* property : object.ClassType().Properties()) {
    const TValue value = property->Get(object);
    if (!property->Stored || value == property->Default) continue;
    if (component && !component->Stores(property->Name)) continue;
    const std::string path = prefix + std::string(property->Name);
    if (property->Writable()) {
      TValue described = Described(root, *property->Type, value);
      if (described.Kind != TValue::None) all.emplace_back(path, std::move(described));
    } else if (auto* lines = dynamic_cast<const TStrings*>(value.AsObject)) {
      TValue list;
      list.Kind = TValue::List;
      for (int i = 0; i < lines->Count(); ++i) list.AsList.emplace_back(lines->Get(i));
      if (!list.AsList.empty()) all.emplace_back(path, std::move(list));
    } else if (auto* settings = dynamic_cast<const TPersistent*>(value.AsObject)) {
      if (auto data = settings->Described(); !data)
        Collect(root, *settings, path + ".", all);
      else if (!data->empty())
        all.emplace_back(path, std::move(*data));
    }
  }
}

}  // namespace

TStoredProperties StoredProperties(const TComponent& root, const TComponent& component) {
  TStoredProperties all;
  Collect(const_cast<TComponent&>(root), component, "", all);
  for (auto& one : component.WriteUnpublished()) all.push_back(std::move(one));
  return all;
}

std::vector<std::string> WaitingReferences() {
  std::vector<std::string> all;
  for (const TPending& one : pending) {
    if (!one.Root || !one.Component) continue;
    const std::string part = one.Component.Get() == one.Root.Get() ? "" : NameOf(*one.Component.Get()) + ".";
    all.push_back(NameOf(*one.Root.Get()) + "." + part + one.Path + "=" + one.Name);
  }
  return all;
}

TComponent* TDescriptionReader::Begin(std::string_view type, const std::string& name, TComponent* parent) {
  TComponent* component = &root_;
  if (parent) {
    const TClass* found = FindClass(type);
    TObject* object = found ? found->Create(&root_) : nullptr;
    component = dynamic_cast<TComponent*>(object);
    if (!component) throw EClassNotFound("Class " + std::string(type) + " not found");
  }
  component->state_ += {csLoading};
  if (component->Name().empty()) {
    std::string free = name;  // the second window of a kind is "Letter_1"
    const TComponent* owner = parent || name.empty() ? nullptr : component->Owner();
    for (int number = 1; owner && owner->FindComponent(free); ++number) free = name + "_" + std::to_string(number);
    component->SetName(free);
  }
  if (parent) {
    component->SetParentComponent(parent);
    root_.ClassType().SetComponent(root_, name, component);
  } else {
    std::erase_if(roots, [&](auto& root) { return !root || root.Get() == component; });
    roots.emplace_back(component);
  }
  all_.push_back(component);
  return component;
}

// What the class does not publish, the component may know: the whole path first, then up to the element missing, which
// ends at `end`. It answers for its settings objects too, so a name keeps their path in front.
void TDescriptionReader::Offer(TComponent& component, const std::string& path, std::size_t end, const TValue& value) {
  can_handle_exceptions_ = false;
  if (end < path.size()) {
    const std::string element = std::exchange(prop_name_, path);
    if (component.ReadUnpublished(path, value)) return;
    prop_name_ = element;
  }
  if (component.ReadUnpublished(path.substr(0, end), value)) return;
  can_handle_exceptions_ = true;
  throw EReadError("Property does not exist");
}

template <class F>
void TDescriptionReader::Reported(TComponent& component, F read) {
  can_handle_exceptions_ = true;
  try {
    read();
  } catch (const Exception& error) {
    const std::string message = "Error reading " + NameOf(component) + "." + prop_name_ + ": " + error.Message();
    if (!can_handle_exceptions_ || !on_error_ || !on_error_(component, message)) throw EReadError(message);
  }
}

void TDescriptionReader::SetProperty(TComponent& component, const std::string& path, const TValue& value) {
  Reported(component, [&] { Set(component, path, value); });
}

void TDescriptionReader::Set(TComponent& component, const std::string& path, const TValue& value) {
  TObject* object = &component;
  std::string_view rest = path;
  for (std::size_t dot; (dot = rest.find('.')) != rest.npos; rest.remove_prefix(dot + 1)) {
    prop_name_ = rest.substr(0, dot);
    const TProperty* property = FindProperty(*object, prop_name_);
    if (!property) return Offer(component, path, path.size() - rest.size() + dot, value);
    object = property->Type->Kind == pkObject ? property->Get(*object).AsObject : nullptr;
    if (!dynamic_cast<TPersistent*>(object)) throw EReadError("Invalid property path");
  }
  prop_name_ = rest;
  const TProperty* property = FindProperty(*object, rest);
  if (!property) return Offer(component, path, path.size(), value);
  if (value.Kind == TValue::Word && property->Type->Kind == pkEvent) {
    const TAnyEvent handler = FindHandler(root_, value.AsText);
    if (!handler) throw EReadError("no handler " + value.AsText);
    property->Set(*object, handler);
  } else if (value.Kind == TValue::Word && property->Type->Kind == pkObject && property->Writable()) {
    pending.push_back({&root_, &component, path, value.AsText});
  } else {
    property->Set(*object, value);
  }
}

void TDescriptionReader::Finish() {
  for (std::size_t i = 0; i < pending.size();) {
    const TPending one = pending[i];
    TComponent* found = one.Root && one.Component ? FindByPath(*one.Root.Get(), one.Name) : nullptr;
    if (!found && one.Root && one.Component) {
      ++i;
      continue;
    }
    pending.erase(pending.begin() + static_cast<std::ptrdiff_t>(i));
    prop_name_ = one.Path.substr(one.Path.rfind('.') + 1);
    if (found) Reported(*one.Component.Get(), [&] { ::SetProperty(*one.Component.Get(), one.Path, TValue(found)); });
  }
  for (TComponent* component : all_)
    if (component != &root_) component->Loaded();
  root_.Loaded();
}
