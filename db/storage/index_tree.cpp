#include <algorithm>
#include <limits>

#include "db/storage/index_file.h"
#include "db/storage/index_page.h"
#include "db/values/engine_error.h"

// How the tree of an index changes. What is asked of every operation:
//
// - Keys ascend within a page and along the chain of a level. The first key of a page is that of its entry one level
//   up, whose count is the number of keys under the page.
// - The root is a root branch with two entries or more, or a root leaf. Every other branch has two entries or more.
// - The cursor's path holds the entry taken on each level and the page above it. Whoever works on a parent goes up a
//   level first, and comes back.
//
// The table's write lock is held, so that no page changes on the way.

namespace {

class TParentLevel {
 public:
  explicit TParentLevel(TSearchPath& path) : path_(path), level_(path.Level()) { path.Ascend(); }
  ~TParentLevel() { path_.SetLevel(level_); }

 private:
  TSearchPath& path_;
  const int level_;
};

}  // namespace

TPagePin TPage::ReadRelative(TStorageCursor& cursor, int page_no) const {
  TPagePin page;
  if (!file_->ReadPage(cursor, page_no, page)) RaiseCorrupt();
  return page;
}

// --- Insertion -----------------------------------------------------------------------------------------------------

void TPage::InsertKey(TStorageCursor& cursor, const std::uint8_t* key, int subtree_count, int pointer) {
  TSearchPath& path = cursor.Path;
  const int entry = path.Entry() + 1;
  InsertEntry(entry, key, subtree_count, pointer);
  path.SetEntry(entry);
  UpdateParentKey(cursor, key);
  if (IsOverflow()) SplitUnderParent(cursor);
}

// A key at the front of a page is also that of the page's entry in its parent, and so on up.
void TPage::UpdateParentKey(TStorageCursor& cursor, const std::uint8_t* key) {
  TSearchPath& path = cursor.Path;
  if (path.ParentPage() == 0 || path.Entry() != 1) return;
  const TPagePin parent = ReadRelative(cursor, path.ParentPage());
  const TParentLevel up(path);
  if (path.Entry() == 0) path.SetEntry(1);
  parent->SetKey(path.Entry(), key);
  parent->UpdateParentKey(cursor, key);
}

void TPage::SplitUnderParent(TStorageCursor& cursor) {
  TSearchPath& path = cursor.Path;
  const bool is_root = type_ == ptRootBranch || type_ == ptRootLeaf;
  if (is_root && path.Level() != 1) file_->RaiseFull();
  if (!is_root && path.ParentPage() == 0) RaiseCorrupt();

  // Keys that come in order leave full pages behind them.
  const int least = IsBranch() ? 2 : 1;
  int kept = count_ - count_ / 2;
  if (path.Entry() == count_ && next_ == 0) kept = count_ - least;
  if (path.Entry() <= least && prev_ == 0) kept = least;

  const TPagePin added = file_->AllocPage(cursor);
  Split(cursor, *added, kept);
  if (is_root) {
    const TPagePin root = file_->AllocPage(cursor);  // a root branch
    root->InsertEntry(1, GetKey(1), GetTotalKeyCount(), page_no_);
    root->InsertEntry(2, added->GetKey(1), added->GetTotalKeyCount(), added->page_no_);
    file_->SetRootPageNo(index_no_, root->page_no_);
    return;
  }
  const TPagePin parent = ReadRelative(cursor, path.ParentPage());
  const TParentLevel up(path);
  parent->SetKeySubtreeCount(path.Entry(), GetTotalKeyCount());
  parent->InsertKey(cursor, added->GetKey(1), added->GetTotalKeyCount(), added->page_no_);
}

void TPage::Split(TStorageCursor& cursor, TPage& added, int kept) {
  type_ = IsBranch() ? ptBranch : ptLeaf;
  added.type_ = type_;
  MoveEntries(kept + 1, count_ - kept, added, 0);
  if (next_ != 0) ReadRelative(cursor, next_)->SetPrevPage(added.page_no_);
  added.SetNextPage(next_);
  added.SetPrevPage(page_no_);
  SetNextPage(added.page_no_);

  while (added.IsOverflow() && added.count_ > 1) added.MoveEntries(1, 1, *this, count_);
  while (IsOverflow() && count_ > 1 && !added.IsOverflow()) MoveEntries(count_, 1, added, 0);
  if (IsOverflow() || added.IsOverflow()) RaiseCorrupt();
}

// --- Deletion ------------------------------------------------------------------------------------------------------

void TPage::DeleteKey(TStorageCursor& cursor) {
  TSearchPath& path = cursor.Path;
  const int entry = path.Entry();
  RemoveEntry(entry);
  path.SetEntry(std::min(entry, count_));
  if (entry == 1 && count_ > 0) UpdateParentKey(cursor, GetKey(1));

  if (IsCompressed() && count_ > 0) {
    // What the removed key had in common with both its neighbours may now take more room than it did.
    if (IsOverflow()) SplitUnderParent(cursor);
  } else if (path.ParentPage() == 0) {
    ShrinkRoot(cursor);
  } else if (IsCompressed()) {
    RemoveEmptyLeaf(cursor);
  } else if (count_ < GetCapacity() / 2) {
    JoinSibling(cursor);
  }
}

void TPage::ShrinkRoot(TStorageCursor& cursor) {
  if (IsLeaf()) {
    if (count_ > 0) return;
    file_->SetRootPageNo(index_no_, 0);
    file_->FreePage(cursor, *this);
  } else if (count_ == 1) {
    const TPagePin child = ReadRelative(cursor, GetKeyPointer(1));
    if (child->count_ == 0) RaiseCorrupt();
    child->SetPageType(child->IsBranch() ? ptRootBranch : ptRootLeaf);
    child->SetPrevPage(0);
    child->SetNextPage(0);
    file_->SetRootPageNo(index_no_, child->page_no_);
    file_->FreePage(cursor, *this);
  }
}

void TPage::RemoveEmptyLeaf(TStorageCursor& cursor) {
  TSearchPath& path = cursor.Path;
  const TPagePin parent = ReadRelative(cursor, path.ParentPage());
  Unchain(cursor);
  file_->FreePage(cursor, *this);
  const TParentLevel up(path);
  parent->DeleteKey(cursor);
}

void TPage::Unchain(TStorageCursor& cursor) {
  if (next_ != 0) ReadRelative(cursor, next_)->SetPrevPage(prev_);
  if (prev_ != 0) ReadRelative(cursor, prev_)->SetNextPage(next_);
}

// A page that is less than half full takes entries from the page beside it, or gives it its own and goes.
void TPage::JoinSibling(TStorageCursor& cursor) {
  TSearchPath& path = cursor.Path;
  const TPagePin parent = ReadRelative(cursor, path.ParentPage());
  const TParentLevel up(path);
  const int entry = path.Entry();
  const bool with_next = entry == 1;
  const int beside = with_next ? next_ : prev_;
  const int beside_entry = with_next ? 2 : entry - 1;
  if (beside == 0 || parent->GetKeyPointer(beside_entry) != beside || parent->GetKeyPointer(entry) != page_no_)
    RaiseCorrupt();
  const TPagePin sibling = ReadRelative(cursor, beside);
  if (sibling->type_ != type_ || sibling->count_ == 0) RaiseCorrupt();

  if (count_ + sibling->count_ < GetCapacity()) {
    MoveEntries(1, count_, *sibling, with_next ? 0 : sibling->count_);
    Unchain(cursor);
    file_->FreePage(cursor, *this);
    parent->SetKey(beside_entry, sibling->GetKey(1));
    parent->SetKeySubtreeCount(beside_entry, sibling->GetTotalKeyCount());
    parent->DeleteKey(cursor);
    return;
  }

  const int all = count_ + sibling->count_;
  if (with_next) {
    const int here = all / 2;
    sibling->MoveEntries(1, here - count_, *this, count_);
  } else {
    const int there = all - all / 2;
    sibling->MoveEntries(there + 1, sibling->count_ - there, *this, 0);
  }
  for (const auto& [page, at] : {std::pair<TPage*, int>(this, entry), {sibling.Get(), beside_entry}}) {
    parent->SetKey(at, page->GetKey(1));
    parent->SetKeySubtreeCount(at, page->GetTotalKeyCount());
  }
  if (with_next) parent->UpdateParentKey(cursor, GetKey(1));  // an emptied page has got another first key
}

// --- From the root -------------------------------------------------------------------------------------------------

// Follows the key to its leaf and leaves the way in the cursor's path.
TPagePin TIndexFile::FindPath(TStorageCursor& cursor, const std::uint8_t* key) {
  TSearchPath& path = cursor.Path;
  path.SetLevel(1);
  TPagePin page;
  bool retry = false;
  while (!GetRootPage(cursor, page, retry))
    if (!retry) return {};
  for (;;) {
    const int entry = page->FindInsertPos(cursor, key);
    path.SetEntry(entry);
    if (page->IsLeaf()) return page;
    TPagePin below = page->ReadRelative(cursor, page->GetKeyPointer(std::max(entry, 1)));
    if (!path.Descend()) RaiseCorrupt(cursor.GetIndexNo());
    path.SetParentPage(page->GetPageNo());
    page = std::move(below);
  }
}

void TIndexFile::ChangeCountsOnPath(TStorageCursor& cursor, const TPage& leaf, int change) {
  TSearchPath& path = cursor.Path;
  const int depth = path.Level();
  while (path.Level() > 1) {
    const TPagePin parent = leaf.ReadRelative(cursor, path.ParentPage());
    path.Ascend();
    parent->ChangeKeySubtreeCount(std::max(path.Entry(), 1), change);
  }
  path.SetLevel(depth);
}

void TIndexFile::AddKey(TStorageCursor& cursor, const std::uint8_t* key, int record_no) {
  InsertKey(cursor, FindPath(cursor, key), key, record_no);
}

bool TIndexFile::AddNewKey(TStorageCursor& cursor, const std::uint8_t* key, int record_no) {
  TPagePin leaf = FindPath(cursor, key);
  const int entry = leaf ? cursor.Path.Entry() : 0;
  if (entry > 0 && cursor.CompareKeys(leaf->GetKey(entry), key, leaf->GetKeySize()) == 0) return false;
  InsertKey(cursor, std::move(leaf), key, record_no);
  return true;
}

void TIndexFile::InsertKey(TStorageCursor& cursor, TPagePin leaf, const std::uint8_t* key, int record_no) {
  if (leaf) {
    ChangeCountsOnPath(cursor, *leaf, 1);
    leaf->InsertKey(cursor, key, 0, record_no);
    return;
  }
  const TPagePin root = AllocPage(cursor);
  root->SetPageType(ptRootLeaf);
  root->InsertEntry(1, key, 0, record_no);
  SetRootPageNo(cursor.GetIndexNo(), root->GetPageNo());
}

void TIndexFile::RemoveKey(TStorageCursor& cursor, const std::uint8_t* key) {
  const TPagePin leaf = FindPath(cursor, key);
  const int entry = leaf ? cursor.Path.Entry() : 0;
  if (entry == 0 || cursor.CompareKeys(leaf->GetKey(entry), key, leaf->GetKeySize()) != 0)
    RaiseCorrupt(cursor.GetIndexNo());
  ChangeCountsOnPath(cursor, *leaf, -1);
  leaf->DeleteKey(cursor);
}

bool TIndexFile::KeyExists(TStorageCursor& cursor, const std::uint8_t* key, int record_no) {
  const TLeafEntry at = FindLeaf(
      cursor, [&](const TPage& page, int& entry, int& position) { return page.FindKey(cursor, key, entry, position); });
  return at.Equal && (record_no == 0 || at.Page->GetKeyPointer(at.Entry) == record_no);
}

void TIndexFile::FreeIndexPages(TStorageCursor& cursor) {
  if (const int root = GetRootPageNo(cursor.GetIndexNo())) FreePagesFrom(cursor, root, 1);
  SetRootPageNo(cursor.GetIndexNo(), 0);
}

void TIndexFile::FreePagesFrom(TStorageCursor& cursor, int page_no, int level) {
  TPagePin page;
  while (!ReadPage(cursor, page_no, page)) {
  }
  if (level > TSearchPath::MaxLevels || page->IsFree()) RaiseCorrupt(cursor.GetIndexNo());
  TPage entries;
  entries.Assign(*page);
  FreePage(cursor, *page);
  page.Release();
  if (!entries.IsBranch()) return;
  for (int entry = 1; entry <= entries.GetEntryCount(); ++entry)
    FreePagesFrom(cursor, entries.GetKeyPointer(entry), level + 1);
}
