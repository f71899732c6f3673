/*
 * Keeps a tree in which a parent owns its children in a list and finds them through an index of
 * folded names. Both must change together: Adopt enters a child in the two, while Leave uses
 * Forget for the index and then empties the list's place. Moving an entry is a Leave followed by
 * an Adopt.
 */
#include "controls/themed/base/settings_entry.h"

#include <algorithm>
#include <utility>

#include "platform/core/text.h"

namespace {

std::string Folded(std::string_view name) { return LowerCase(Trim(name)); }

}  // namespace

TElIniEntry* TElIniEntry::FindChild(std::string_view name) const {
  const auto [first, end] = by_name_.equal_range(Folded(name));
  return first == end ? nullptr : first->second;
}

TElIniEntry& TElIniEntry::Adopt(std::unique_ptr<TElIniEntry> child) {
  TElIniEntry& adopted = *Children.emplace_back(std::move(child));
  adopted.Parent = this;
  adopted.place_ = std::prev(Children.end());
  by_name_.emplace(Folded(adopted.Name), &adopted);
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
  const auto [first, end] = by_name_.equal_range(Folded(child.Name));
  // Several children may share the name, so the pointer decides which goes.
  by_name_.erase(std::find_if(first, end, [&](const auto& one) { return one.second == &child; }));
}

void TElIniEntry::Rename(std::string_view name) {
  if (!Parent) return;
  // Must come before the new name is set, as Forget looks under the old one.
  Parent->Forget(*this);
  Name = name;
  Parent->by_name_.emplace(Folded(name), this);
}

std::unique_ptr<TElIniEntry> TElIniEntry::Leave() {
  TElIniEntry* const parent = std::exchange(Parent, nullptr);
  if (!parent) return nullptr;
  parent->Forget(*this);
  // Taken out before the erase, which would otherwise destroy this entry.
  std::unique_ptr<TElIniEntry> self = std::move(*place_);
  parent->Children.erase(place_);
  return self;
}

void TElIniEntry::SetParent(TElIniEntry& parent) {
  // Starts at the new parent itself, so an entry cannot become its own child either.
  for (const TElIniEntry* above = &parent; above; above = above->Parent)
    if (above == this) return;
  if (Parent) parent.Adopt(Leave());
}
