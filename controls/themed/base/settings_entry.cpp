#include "controls/themed/base/settings_entry.h"

#include <algorithm>
#include <utility>

#include "platform/core/text.h"

namespace {

std::string Folded(std::string_view name) { return LowerCase(Trim(name)); }

}  // namespace

TElIniEntry* TElIniEntry::FindChild(std::string_view name) const {
  const auto found = by_name_.find(Folded(name));
  return found == by_name_.end() ? nullptr : found->second;
}

TElIniEntry& TElIniEntry::Adopt(std::unique_ptr<TElIniEntry> child) {
  TElIniEntry& adopted = *Children.emplace_back(std::move(child));
  adopted.Parent = this;
  by_name_.try_emplace(Folded(adopted.Name), &adopted);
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

// SetParent may have brought several of one name together.
void TElIniEntry::IndexAgain(std::string_view name) {
  by_name_.erase(Folded(name));
  for (const auto& child : Children)
    if (SameText(Trim(child->Name), Trim(name))) by_name_.try_emplace(Folded(name), child.get());
}

void TElIniEntry::Rename(std::string_view name) {
  if (!Parent) return;
  Parent->IndexAgain(std::exchange(Name, std::string(name)));
  Parent->IndexAgain(Name);
}

std::unique_ptr<TElIniEntry> TElIniEntry::Leave() {
  TElIniEntry* const parent = std::exchange(Parent, nullptr);
  if (!parent) return nullptr;
  const auto place = std::ranges::find(parent->Children, this, &std::unique_ptr<TElIniEntry>::get);
  std::unique_ptr<TElIniEntry> self = std::move(*place);
  parent->Children.erase(place);
  parent->IndexAgain(Name);
  return self;
}

void TElIniEntry::SetParent(TElIniEntry& parent) {
  for (const TElIniEntry* above = &parent; above; above = above->Parent)
    if (above == this) return;
  if (Parent) parent.Adopt(Leave());
}
