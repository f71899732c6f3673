/*
 * Collects keys in memory, sorts them and builds the index tree from the leaves up. Add stores
 * each key with its record number and flushes first when memory would run over; Finish flushes the
 * rest, so it must come last. A flush into an index without a root fills leaves, then levels of
 * branches until a single page is left as the root. Later flushes find that root and add their
 * sorted keys one by one.
 */
#include "db/storage/index_builder.h"

#include <algorithm>
#include <cstring>

#include "db/values/bytes.h"

namespace {

// A little of each leaf stays free, so that the first keys that come later do not split them all.
constexpr int LeafFill = 15, LeafWhole = 16;

}  // namespace

TIndexBuilder::TIndexBuilder(TIndexFile& file, TStorageCursor& cursor)
    : file_(file),
      cursor_(cursor),
      key_size_(file.GetIndexDesc(cursor.GetIndexNo()).KeySize),
      distinct_(file.GetIndexDesc(cursor.GetIndexNo()).Unique || cursor.GetIndexNo() >= DeletedIndex) {}

int TIndexBuilder::RecordAt(std::uint32_t place) const { return Load<std::int32_t>(KeyAt(place) + key_size_); }

void TIndexBuilder::Add(const std::uint8_t* key, int record_no) {
  if (keys_.size() + KeyStep() > MostBytes) Flush();
  const auto place = static_cast<std::uint32_t>(order_.size());
  keys_.resize(keys_.size() + KeyStep());
  std::uint8_t* at = &keys_[place * KeyStep()];
  std::memcpy(at, key, static_cast<std::size_t>(key_size_));
  Store<std::int32_t>(at + key_size_, record_no);
  std::uint64_t head = 0;
  // The first byte ends up highest, so heads compare as numbers just as their bytes do: 01 02
  // becomes 258, 02 00 becomes 512.
  for (int i = 0; i < std::min(key_size_, 8); ++i) head = head << 8 | key[i];
  order_.push_back({head, place});
}

void TIndexBuilder::Sort() {
  // Zero leaves every comparison to the cursor. Otherwise the sign gives the direction, and bytes
  // behind the eighth count only where heads are equal.
  const int order = cursor_.KeyByteOrder();
  const auto compare = [&](const TKey& a, const TKey& b) {
    if (order == 0) return cursor_.CompareKeys(KeyAt(a.Place), KeyAt(b.Place), key_size_);
    if (a.Head != b.Head) return a.Head < b.Head ? -order : order;
    return key_size_ > 8
               ? order * std::memcmp(KeyAt(a.Place) + 8, KeyAt(b.Place) + 8, static_cast<std::size_t>(key_size_ - 8))
               : 0;
  };
  const auto before = [&](const TKey& a, const TKey& b) {
    const int result = compare(a, b);
    // Equal keys stay in the order they were added, which std::sort alone does not promise; the
    // loop below needs it to keep the first record.
    return result != 0 ? result < 0 : a.Place < b.Place;
  };
  if (!std::is_sorted(order_.begin(), order_.end(), before)) std::sort(order_.begin(), order_.end(), before);
  if (!distinct_ || order_.empty()) return;
  std::size_t kept = 1;
  // Packs order_ in place: with keys A, A, B of records 1, 2, 3, record 2 becomes a duplicate, B
  // moves to second place and kept ends at 2.
  for (std::size_t i = 1; i < order_.size(); ++i) {
    if (compare(order_[kept - 1], order_[i]) == 0)
      duplicates_.push_back(RecordAt(order_[i].Place));
    else
      order_[kept++] = order_[i];
  }
  order_.resize(kept);
}

void TIndexBuilder::Finish() {
  Flush();
  std::sort(duplicates_.begin(), duplicates_.end());
}

void TIndexBuilder::Flush() {
  Sort();
  if (file_.GetRootPageNo(cursor_.GetIndexNo()) == 0) {
    FillLeaves();
    while (children_.size() > 1) FillBranches();
    // Set only once the whole tree stands; without keys the root stays 0.
    if (!children_.empty()) file_.SetRootPageNo(cursor_.GetIndexNo(), children_[0].PageNo);
  } else {
    for (const TKey& key : order_) {
      // Sort compared only the keys of this batch, so those of earlier flushes are looked up in
      // the index.
      if (distinct_ && file_.KeyExists(cursor_, KeyAt(key.Place)))
        duplicates_.push_back(RecordAt(key.Place));
      else
        file_.AddKey(cursor_, KeyAt(key.Place), RecordAt(key.Place));
    }
  }
  keys_.clear();
  order_.clear();
  children_.clear();
  first_keys_.clear();
}

void TIndexBuilder::AddChild(const TPage& page) {
  children_.push_back({page.GetPageNo(), page.GetTotalKeyCount()});
  first_keys_.insert(first_keys_.end(), page.GetKey(1), page.GetKey(1) + key_size_);
}

void TIndexBuilder::FillLeaves() {
  TPagePin page;
  const auto is_full = [&] {
    if (page->IsCompressed()) return page->GetUsedBytes() > PageDataSize * LeafFill / LeafWhole;
    // A capacity of 100 gives a limit of 93, and the 94th entry is one too many. The limit is at
    // least 1, so that taking the last entry out leaves no empty page.
    return page->GetEntryCount() > std::max(1, page->GetCapacity() * LeafFill / LeafWhole);
  };
  for (const TKey& key : order_) {
    if (page) {
      page->InsertEntry(page->GetEntryCount() + 1, KeyAt(key.Place), 0, RecordAt(key.Place));
      if (!is_full()) continue;
      // The key that went over the limit is taken out again and opens the next page.
      page->RemoveEntry(page->GetEntryCount());
    }
    TPagePin next = file_.AllocPage(cursor_);
    next->SetPageType(ptLeaf);
    next->InsertEntry(1, KeyAt(key.Place), 0, RecordAt(key.Place));
    if (page) {
      page->SetNextPage(next->GetPageNo());
      next->SetPrevPage(page->GetPageNo());
      // Recorded only now, because the key count is copied and the page must have its final
      // entries.
      AddChild(*page);
    }
    page = std::move(next);
  }
  if (!page) return;
  AddChild(*page);
  if (children_.size() == 1) page->SetPageType(ptRootLeaf);
}

// One level of branches over the pages below, all of them as full as each other.
void TIndexBuilder::FillBranches() {
  const std::vector<TChild> below = std::move(children_);
  const std::vector<std::uint8_t> keys = std::move(first_keys_);
  children_.clear();
  first_keys_.clear();
  TPagePin page;
  std::size_t pages = 1;
  for (std::size_t i = 0, filled = 0; i < below.size(); ++filled) {
    TPagePin next = file_.AllocPage(cursor_);
    if (!page) {
      const auto most = static_cast<std::size_t>(next->GetCapacity());
      // Rounded up: 250 children at 100 a page need 3 pages.
      pages = (below.size() + most - 1) / most;
      next->SetPageType(pages == 1 ? ptRootBranch : ptBranch);
    } else {
      next->SetPageType(ptBranch);
      page->SetNextPage(next->GetPageNo());
      next->SetPrevPage(page->GetPageNo());
    }
    // Multiplying before dividing spreads the remainder: 250 children on 3 pages end at 83, 166
    // and 250. The last end is always the full count, which stops the outer loop.
    const std::size_t end = below.size() * (filled + 1) / pages;
    for (; i < end; ++i)
      next->InsertEntry(next->GetEntryCount() + 1, &keys[i * static_cast<std::size_t>(key_size_)], below[i].KeyCount,
                        below[i].PageNo);
    AddChild(*next);
    page = std::move(next);
  }
}
