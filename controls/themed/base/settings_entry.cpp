#include "controls/themed/base/settings_entry.h"

#include <algorithm>
#include <utility>

#include "platform/core/text.h"

namespace {

std::string Folded(std::string_view name) { return LowerCase(Trim(name)); }

}  // namespace

TElIniEntry* TElIniEntry::FindChild(std::string_view name) const {
  const auto found = by_name_.find(Folded(name));
  return found == by_name_.end() ? nullptr : found->second.front();
}

TElIniEntry& TElIniEntry::Adopt(std::unique_ptr<TElIniEntry> child) {
  TElIniEntry& adopted = *Children.emplace_back(std::move(child));
  adopted.Parent = this;
  adopted.place_ = std::prev(Children.end());
  by_name_[Folded(adopted.Name)].push_back(&adopted);
  return adopted;
}

TElIniEntry& TElIniEntry::AddChild(std::string_view name) {
  auto child = std::make_unique<TElIniEntry>();
  child->Name = name;
  return Adopt(std::move(child));
}

TElIniEntry& TElIniEntry::ValueNamed(std::string_view name) {
  if (name.empty() && Parent) return *this;  // the root has no value of its own
  TElIniEntry* known = FindChild(name);
  return known ? *known : AddChild(name);
}

void TElIniEntry::ClearChildren() {
  by_name_.clear();
  Children.clear();
}

void TElIniEntry::Forget(TElIniEntry& child) {
  const auto same = by_name_.find(Folded(child.Name));
  std::erase(same->second, &child);
  if (same->second.empty()) by_name_.erase(same);
}

void TElIniEntry::Rename(std::string_view name) {
  if (!Parent) return;
  Parent->Forget(*this);
  Name = name;
  auto& same = Parent->by_name_[Folded(name)];
  same.push_back(this);
  if (same.size() == 1) return;
  same.clear();  // in the order of the children, the first being the one that is found
  for (const auto& child : Parent->Children)
    if (Folded(child->Name) == Folded(name)) same.push_back(child.get());
}

std::unique_ptr<TElIniEntry> TElIniEntry::Leave() {
  TElIniEntry* const parent = std::exchange(Parent, nullptr);
  if (!parent) return nullptr;
  parent->Forget(*this);
  std::unique_ptr<TElIniEntry> self = std::move(*place_);
  parent->Children.erase(place_);
  return self;
}

void TElIniEntry::SetParent(TElIniEntry& parent) {
  for (const TElIniEntry* above = &parent; above; above = above->Parent)
    if (above == this) return;
  if (Parent) parent.Adopt(Leave());
}
