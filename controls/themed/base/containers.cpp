/*
 * Keeps untyped pointers in a vector, with a capacity counted beside it that follows the suite's
 * own steps of growth. TElPointers holds the storage and raises errors through `refuse_`, a
 * function that each container hands over, so the shared checks throw the right class. Whatever
 * leaves is first taken out of the vector, then reported, and then ended if AutoClearObjects asks
 * for it. A handler may therefore use the container, and still meets a living object.
 */
#include "controls/themed/base/containers.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/core/published.h"

PUBLISHED(TElList) {}

namespace {

template <class Error>
void RefuseIndex(int index) {
  throw Error(Format("List index [%d] out of bounds...", index));
}

// The pointer is read back as a TObject*, so it must have been stored as one; a pointer to another
// base of the object would be misread. Components go by their own Free, other objects by delete.
void EndObject(void* item) {
  auto* object = static_cast<TObject*>(item);
  auto* component = dynamic_cast<TComponent*>(object);
  Quietly([&] { component ? component->Free() : delete object; });
}

}  // namespace

// From 0 this gives 4, 8, 12, 28, 44, 60, 76, 95: both limits are tested on the old capacity, so 8
// still grows by 4 and 60 by 16.
int themed::GrownCapacity(int capacity) { return capacity + (capacity > 64 ? capacity / 4 : capacity > 8 ? 16 : 4); }

void TElPointers::SetCapacity(int capacity) {
  if (capacity < Count() || capacity > MaxCount) refuse_(capacity);
  // reserve never gives room back, so the vector is first cut to its items and then widened to the
  // new capacity.
  if (capacity < capacity_) items_.shrink_to_fit();
  items_.reserve(static_cast<std::size_t>(capacity));
  capacity_ = capacity;
}

void TElPointers::CheckIndex(int index) const {
  if (index < 0 || index >= Count()) refuse_(index);
}

void TElPointers::SetCount(int count) {
  if (count < 0 || count > MaxCount) refuse_(count);
  items_.resize(static_cast<std::size_t>(count));
  capacity_ = std::max(capacity_, count);
}

void TElPointers::Insert(int index, void* item) {
  if (index != Count()) CheckIndex(index);
  // Growing comes before the insertion, since it may refuse, and the items are then unchanged. It
  // also moves the storage, so the iterator is made afterwards.
  if (Count() == capacity_) Grow();
  items_.insert(items_.begin() + index, item);
}

// Items are taken out before they are reported, so that a handler finds the container whole.
std::vector<void*> TElPointers::Take(int first, int count) {
  const auto from = items_.begin() + first;
  std::vector<void*> taken(from, from + count);
  items_.erase(from, from + count);
  // Halved at most once in a call: with a capacity of 16, falling from 8 items to 7 gives 8. Count
  // is below the new capacity, so SetCapacity cannot refuse.
  if (Count() < capacity_ / 2) SetCapacity(capacity_ / 2);
  return taken;
}

// --- TElArray --------------------------------------------------------------------------------------------------------

TElArray::TElArray() : TElPointers(RefuseIndex<EElArrayError>) {}

TElArray::~TElArray() {
  Quietly([&] { Clear(); });
}

void TElArray::Drop(void* item) {
  if (!item) return;
  TriggerDeleteEvent(item);
  if (AutoClearObjects) EndObject(item);
}

void* TElArray::Get(int index) const {
  if (index < 0) refuse_(index);
  return index < Count() ? items_[index] : nullptr;
}

void TElArray::Put(int index, void* item) {
  // Tested before 1 is added below, which would overflow for the greatest int.
  if (index < 0 || index > MaxCount) refuse_(index);
  if (index >= Count()) SetCount(index + 1);
  // Writing the same pointer again must not drop it, or the array would keep an object that has
  // been ended.
  if (items_[index] != item) Drop(std::exchange(items_[index], item));
}

void TElArray::Delete(int index) {
  CheckIndex(index);
  Drop(Take(index, 1)[0]);
}

void TElArray::Exchange(int a, int b) {
  CheckIndex(a), CheckIndex(b);
  std::swap(items_[a], items_[b]);
}

void TElArray::Clear() {
  capacity_ = 0;
  for (void* item : std::exchange(items_, {})) Drop(item);
}

// --- TElList ---------------------------------------------------------------------------------------------------------

TElList::TElList() : TElPointers(RefuseIndex<EElListError>) {}

TElList::~TElList() {
  Quietly([&] { TElList::Clear(); });
}

// Called when the list is full, so Count equals the capacity: 0, 1, 4, 13, 40, and so on, until a
// step reaches its limit of 1280.
void TElList::Grow() { SetCapacity(capacity_ + std::min(2 * Count() + 1, 1280)); }

void TElList::Drop(void* item) {
  TriggerDeleteEvent(item);
  if (AutoClearObjects) EndObject(item);
}

void* TElList::Get(int index) const {
  CheckIndex(index);
  return items_[index];
}

void TElList::Put(int index, void* item) {
  CheckIndex(index);
  if (void* old = std::exchange(items_[index], item); old && old != item) Drop(old);
}

int TElList::IndexOf(const void* item) const {
  const auto found = std::ranges::find(items_, item);
  return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

int TElList::Add(void* item) {
  Insert(Count(), item);
  return Count() - 1;
}

void TElList::Delete(int index) {
  CheckIndex(index);
  if (void* item = Take(index, 1)[0]) Drop(item);
}

void TElList::DeleteRange(int first, int last) {
  CheckIndex(first), CheckIndex(last);
  if (last < first) refuse_(last);
  for (void* item : Take(first, last - first + 1)) TriggerDeleteEvent(item);
}

int TElList::Remove(void* item) {
  const int index = IndexOf(item);
  if (index >= 0) TriggerDeleteEvent(Take(index, 1)[0]);
  return index;
}

void TElList::Clear() {
  capacity_ = 0;
  for (void* item : std::exchange(items_, {})) Drop(item);
}

void TElList::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TElList*>(&source);
  if (!other) return inherited::Assign(source);
  // Clear would empty the source as well.
  if (other == this) return;
  Clear();
  items_ = other->items_;
  // Comes after the items, because a capacity below Count is refused. AutoClearObjects and
  // OnDelete stay as they were.
  SetCapacity(other->capacity_);
}

// --- TElStack --------------------------------------------------------------------------------------------------------

TElStack::TElStack() : TElPointers([](int) { throw EElStackError("Invalid ElStack capacity."); }) {}

void* TElStack::Pop() {
  if (items_.empty()) throw EElStackError("ElStack is empty.");
  return Take(Count() - 1, 1)[0];
}

void* TElStack::GetItem(int index) const { return index >= 0 && index < Count() ? items_[index] : nullptr; }
