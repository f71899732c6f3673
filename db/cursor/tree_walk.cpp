/*
 * Walks an index from its root down, left to right, hands each key to the visitor and checks the
 * tree on the way. Count, last key and leaf links are carried from leaf to leaf and never reset,
 * so an object serves for one Run.
 */
#include "db/cursor/tree_walk.h"

#include <algorithm>
#include <cstring>

bool TTreeWalk::Run() {
  const TLocalCursor::TOtherIndex selected(cursor_, index_no_);
  try {
    const int root = cursor_.Table().Index().GetRootPageNo(index_no_);
    // No root means an empty index, which is right. Otherwise the last leaf must have no
    // successor.
    return root == 0 || (IsRight(root, 1, nullptr) && next_leaf_ == 0);
  } catch (const EEngineError& error) {
    if (error.ErrorCode != ENGINE_INDEXCORRUPT && error.ErrorCode != ENGINE_READERR) throw;
    return false;
  }
}

bool TTreeWalk::IsRight(int page_no, int level, const std::uint8_t* first_key) {
  const TPagePin page = cursor_.ReadPage(page_no);
  const int size = page->GetKeySize();
  // The level limit also ends a walk through pages that point in a circle.
  if (level > TSearchPath::MaxLevels || page->IsFree() || page->GetEntryCount() == 0 || page->GetData() ||
      (first_key && std::memcmp(page->GetKey(1), first_key, static_cast<std::size_t>(size)) != 0))
    return false;
  if (page->IsLeaf()) return IsRightLeaf(*page);
  for (int entry = 1; entry <= page->GetEntryCount(); ++entry) {
    const int before = count_;
    // A branch must repeat the first key of its child and know how many keys lie below it.
    if (!IsRight(page->GetKeyPointer(entry), level + 1, page->GetKey(entry)) ||
        count_ - before != page->GetKeySubtreeCount(entry))
      return false;
  }
  return true;
}

bool TTreeWalk::IsRightLeaf(const TPage& leaf) {
  if (count_ > 0 && (leaf.GetPrevPage() != last_leaf_ || next_leaf_ != leaf.GetPageNo())) return false;
  last_leaf_ = leaf.GetPageNo();
  next_leaf_ = leaf.GetNextPage();
  for (int entry = 1; entry <= leaf.GetEntryCount(); ++entry) {
    const std::uint8_t* key = leaf.GetKey(entry);
    // Equal keys fail too.
    if (count_ > 0 && cursor_.CompareKeys(last_key_.data(), key, leaf.GetKeySize()) >= 0) return false;
    std::copy_n(key, leaf.GetKeySize(), last_key_.data());
    ++count_;
    visit_(key, leaf.GetKeyPointer(entry));
  }
  return true;
}
