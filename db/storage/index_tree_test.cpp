/*
 * Compares index trees with a std::map that is given the same keys, for several key sizes,
 * compressions and orders. The keys come from one generator, and the tree is changed through the
 * operations of the index file. A checker then walks it from the root, tests page types, counts,
 * first keys and sibling links, and collects the leaf entries for the comparison with the map.
 * Further tests write the entries of one page by hand and check the searches within it against
 * expected results. The random operations start from a fixed seed, so a failure can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "db/storage/index_builder.h"
#include "db/storage/index_testing.h"
#include "db/storage/records_bitmap.h"
#include "db/values/engine_error.h"

namespace {

using TKey = std::string;
const std::uint8_t* Bytes(const TKey& key) { return reinterpret_cast<const std::uint8_t*>(key.data()); }

struct TKind {
  int KeySize;
  EIndexCompression Compression;
  bool Unique;
  int Order = 1;
  bool TellsOrder = true;
};

// The test library finds this function by its argument type and uses it to describe the parameter
// of a failed test.
void PrintTo(const TKind& kind, std::ostream* out) {
  *out << kind.KeySize << " bytes, compression " << kind.Compression << (kind.Unique ? ", unique" : "")
       << (kind.Order < 0 ? ", descending" : "") << (kind.TellsOrder ? "" : ", compared by the cursor");
}

// Keys as fields make them: a null byte, texts with common beginnings, zeros behind them, and an identity where the
// index is not unique.
TKey MakeKey(const TKind& kind, int number) {
  TKey key(static_cast<std::size_t>(kind.KeySize), '\0');
  // The last four bytes are kept for the number where the index is not unique, so keys with the
  // same text still differ.
  const int tail = kind.Unique ? 0 : 4;
  std::string text = "\x01";
  if (kind.KeySize - tail > 20) {
    // Multiples of 3 get a run of up to 199 letters, which is cut at the key size. In a unique
    // index with 40-byte keys, 60 and 63 therefore give the same key, and tests have to expect
    // fewer keys than numbers.
    text += number % 3 ? "Horse" : std::string(static_cast<std::size_t>(number % 200), 'H');
    // Without uniqueness texts repeat: 1 and 101 both give Horse1, and only the tail tells them
    // apart.
    text += std::to_string(kind.Unique ? number : number % 50);
  } else {
    // The highest byte comes first, so that the order of the bytes is that of the numbers: 258
    // becomes 0, 0, 1, 2.
    for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(number >> shift);
  }
  std::copy_n(text.begin(), std::min(text.size(), key.size() - static_cast<std::size_t>(tail)), key.begin());
  if (tail) EncodeInt32Key(reinterpret_cast<TBytes>(key.data()) + key.size() - 4, number);
  return key;
}

// Walks the whole tree and looks whether everything holds that pages rely on.
class TTreeCheck {
 public:
  TTreeCheck(TTestIndex& index) : index_(index) {}

  std::vector<std::pair<TKey, int>> Entries;
  // Pages visited so far. A page that is reached a second time is a failure and is not entered
  // again, which also ends the walk if pages form a circle.
  std::set<int> Pages;
  // Visit adds up one share for each leaf, and Run divides the sum by the number of leaves.
  double Fill = 0;  // of the leaves, by entries

  void Run() {
    const int root = index_.File.GetRootPageNo(index_.Cursor.IndexNo);
    if (root == 0) return;
    Visit(root, true, {}, 1);
    // Visit goes depth first and from left to right, so each level lists its pages in key order.
    // Neighbours in the list have to be linked with each other, and both ends of the chain have to
    // be 0.
    for (auto& level : levels_) {
      for (std::size_t i = 0; i < level.size(); ++i) {
        TPagePin page;
        ASSERT_TRUE(index_.File.ReadPage(index_.Cursor, level[i], page));
        EXPECT_EQ(page->GetPrevPage(), i ? level[i - 1] : 0);
        EXPECT_EQ(page->GetNextPage(), i + 1 < level.size() ? level[i + 1] : 0);
      }
    }
    Fill /= static_cast<double>(levels_.back().size());
    // Equal neighbours pass this test; the comparison with the map finds them, because its keys
    // are distinct.
    EXPECT_TRUE(std::is_sorted(Entries.begin(), Entries.end(), [&](const auto& a, const auto& b) {
      return index_.Cursor.CompareKeys(Bytes(a.first), Bytes(b.first), static_cast<int>(a.first.size())) < 0;
    }));
  }

 private:
  // Returns the number of keys found under the page, which the caller compares with the count in
  // its own entry. The key of that entry comes in as first_key and has to equal the first key
  // here; a root has no such entry.
  int Visit(int page_no, bool is_root, const TKey& first_key, std::size_t level) {
    TPagePin page;
    if (!index_.File.ReadPage(index_.Cursor, page_no, page) || !Pages.insert(page_no).second) {
      ADD_FAILURE() << "page " << page_no;
      return 0;
    }
    // The maximum keeps the deeper levels that are already there when the walk comes back up to
    // the next branch.
    levels_.resize(std::max(levels_.size(), level));
    levels_[level - 1].push_back(page_no);
    const int size = page->GetKeySize();
    const auto key = [&](int entry) {
      return TKey(reinterpret_cast<const char*>(page->GetKey(entry)), static_cast<std::size_t>(size));
    };
    EXPECT_GE(page->GetEntryCount(), page->IsBranch() ? 2 : 1);
    if (!is_root) {
      EXPECT_EQ(key(1), first_key);
    }
    const TPageType type = page->IsLeaf() ? (is_root ? ptRootLeaf : ptLeaf) : (is_root ? ptRootBranch : ptBranch);
    EXPECT_EQ(page->GetPageType(), type);
    if (page->IsLeaf()) {
      for (int i = 1; i <= page->GetEntryCount(); ++i) Entries.emplace_back(key(i), page->GetKeyPointer(i));
      const int capacity = page->GetCapacity();
      // Where the page reports no capacity in entries, the share is taken from its used bytes
      // instead.
      Fill += capacity ? static_cast<double>(page->GetEntryCount()) / capacity : page->GetUsedBytes() / 4083.0;
      return page->GetEntryCount();
    }
    int total = 0;
    for (int i = 1; i <= page->GetEntryCount(); ++i) {
      const int count = Visit(page->GetKeyPointer(i), false, key(i), level + 1);
      EXPECT_EQ(page->GetKeySubtreeCount(i), count);
      total += count;
    }
    EXPECT_EQ(page->GetTotalKeyCount(), total);
    return total;
  }

  TTestIndex& index_;
  std::vector<std::vector<int>> levels_;
};

class IndexTree : public testing::TestWithParam<TKind> {
 protected:
  void SetUp() override {
    Index.Define(GetParam().KeySize, GetParam().Compression, GetParam().Unique);
    Index.Cursor.Order = GetParam().Order;
    Index.Cursor.TellsOrder = GetParam().TellsOrder;
  }

  TTreeCheck Check(const std::map<TKey, int>& wanted) {
    TTreeCheck check(Index);
    check.Run();
    std::vector<std::pair<TKey, int>> entries(wanted.begin(), wanted.end());
    // The map ascends by bytes, so a descending index has to hold its entries the other way round.
    if (GetParam().Order < 0) std::reverse(entries.begin(), entries.end());
    EXPECT_TRUE(check.Entries == entries) << check.Entries.size() << " keys instead of " << entries.size();
    return check;
  }

  TTestIndex Index;
};

TEST_P(IndexTree, HoldsExactlyTheKeysItWasGiven) {
  std::mt19937 random(7);
  std::map<TKey, int> wanted;
  // An absent key is inserted with this chance and a present one removed with the rest, so the
  // share of present keys drifts towards the percentage. At 0 each step removes a key.
  for (const int grow : {80, 50, 20, 60, 0}) {  // percent of insertions
    for (int step = 0; step < 3000 && (grow || !wanted.empty()); ++step) {
      const int number = static_cast<int>(random() % 4000) + 1;
      // The last round picks among the 50 smallest keys that are left, which empties leaves at one
      // end of the tree instead of thinning out all of them.
      const TKey key = grow || wanted.empty()
                           ? MakeKey(GetParam(), number)
                           : std::next(wanted.begin(),
                                       static_cast<std::ptrdiff_t>(random() % std::min<std::size_t>(wanted.size(), 50)))
                                 ->first;
      const auto found = wanted.find(key);
      ASSERT_EQ(Index.File.KeyExists(Index.Cursor, Bytes(key)), found != wanted.end());
      if (found == wanted.end() && static_cast<int>(random() % 100) < grow) {
        Index.File.AddKey(Index.Cursor, Bytes(key), number);
        wanted[key] = number;
      } else if (found != wanted.end() && static_cast<int>(random() % 100) >= grow) {
        Index.File.RemoveKey(Index.Cursor, Bytes(key));
        wanted.erase(found);
      }
    }
    Check(wanted);
    Index.Reopen();
    Check(wanted);
  }
  while (!wanted.empty()) {
    Index.File.RemoveKey(Index.Cursor, Bytes(wanted.begin()->first));
    wanted.erase(wanted.begin());
  }
  EXPECT_EQ(Index.File.GetRootPageNo(PrimaryIndex), 0);

  // Every page is free now, and is used before the file grows.
  const int pages = Index.File.GetPageCount();
  for (int i = 1; i <= pages; ++i) {
    TPagePin page = Index.File.AllocPage(Index.Cursor);
    EXPECT_LE(page->GetPageNo(), pages);
  }
  // The loop has used up the free pages, so this one has to make the file longer.
  EXPECT_EQ(Index.File.AllocPage(Index.Cursor)->GetPageNo(), pages + 1);
}

TEST_P(IndexTree, KeysInOrderLeaveFullPages) {
  // Both directions matter because a split at either end of the chain is uneven: an uncompressed
  // leaf with 101 entries keeps 100 when the new key is its last, and 1 when it is its first.
  for (const bool ascending : {true, false}) {
    std::map<TKey, int> wanted;
    for (int i = 1; i <= 3000; ++i) wanted[MakeKey(GetParam(), i)] = i;
    std::vector<std::pair<TKey, int>> order(wanted.begin(), wanted.end());
    if (!ascending) std::reverse(order.begin(), order.end());
    for (const auto& [key, record] : order) Index.File.AddKey(Index.Cursor, Bytes(key), record);
    // Fewer long keys fit on a page, so each unused place costs a larger share of it and the limit
    // is lower.
    EXPECT_GT(Check(wanted).Fill, GetParam().KeySize > 400 ? 0.6 : 0.85);
    Index.File.FreeIndexPages(Index.Cursor);
  }
}

TEST_P(IndexTree, IsBuiltAtOnce) {
  std::map<TKey, int> wanted;
  // The 4000 keys of 522 bytes come to 2,088,000 bytes, which lies between the two values, while
  // those of 5 bytes come to 20,000 and stay below both.
  for (const std::size_t most : {std::size_t{1} << 30, std::size_t{1} << 17}) {
    wanted.clear();
    TIndexBuilder builder(Index.File, Index.Cursor);
    builder.MostBytes = most;
    std::vector<int> duplicates;
    for (int i = 1; i <= 4000; ++i) {
      // 5003 is prime, so the products give different numbers in scattered order: 2916, then 829.
      // In a unique index every thousandth key is made from 17 instead, which forces duplicates.
      const int number = GetParam().Unique && i % 1000 == 0 ? 17 : (i * 7919) % 5003;
      const TKey key = MakeKey(GetParam(), number);
      // The first record with a key stays and later ones are expected as duplicates, in the order
      // in which they were added.
      if (!wanted.emplace(key, i).second) duplicates.push_back(i);
      builder.Add(Bytes(key), i);
    }
    builder.Finish();
    EXPECT_EQ(builder.GetDuplicates(), duplicates);
    Check(wanted);
    Index.File.FreeIndexPages(Index.Cursor);
  }
  // A builder that was given no keys must leave the index without a root.
  TIndexBuilder(Index.File, Index.Cursor).Finish();
  EXPECT_EQ(Index.File.GetRootPageNo(PrimaryIndex), 0);
}

TEST_P(IndexTree, FindsThePositionOfAKeyAndTheKeyAtAPosition) {
  std::map<TKey, int> wanted;
  for (int i = 1; i <= 2000; ++i) wanted[MakeKey(GetParam(), i * 2)] = i;
  for (const auto& [key, record] : wanted) Index.File.AddKey(Index.Cursor, Bytes(key), record);
  // Positions count from 1 in the order of the index, but the map ascends. For a descending index
  // its first key is therefore the last one, and the position counts down from the number of keys.
  int position = GetParam().Order > 0 ? 0 : static_cast<int>(wanted.size()) + 1;
  for (const auto& [key, record] : wanted) {
    position += GetParam().Order;
    const auto by_key = Index.File.FindLeaf(Index.Cursor, [&](const TPage& page, int& entry, int& before) {
      return page.SearchKey(Index.Cursor, Bytes(key), false, entry, before);
    });
    ASSERT_TRUE(by_key.Equal);
    ASSERT_EQ(by_key.Position, position);
    const auto by_position = Index.File.FindLeaf(
        Index.Cursor, [&](const TPage& page, int& entry, int& before) { page.FindPosition(position, entry, before); });
    ASSERT_EQ(by_position.Position, position);
    ASSERT_EQ(by_position.Page->GetKeyPointer(by_position.Entry), record);
  }
}

// Sizes of kinds that are not unique include the four bytes of the number: 9 is 5 and 4, 526 is
// 522 and 4.
INSTANTIATE_TEST_SUITE_P(Kinds, IndexTree,
                         testing::Values(TKind{5, ecNone, true}, TKind{9, ecNone, false}, TKind{522, ecNone, true},
                                         TKind{526, ecNone, false, -1}, TKind{40, ecDupByte, true},
                                         TKind{9, ecDupByte, false}, TKind{40, ecTrailByte, true, -1},
                                         TKind{526, ecTrailByte, false}, TKind{300, ecFull, true},
                                         TKind{9, ecFull, false}, TKind{68, ecFull, false},
                                         TKind{300, ecFull, false, -1, false}, TKind{32, ecNone, true, 1, false}));

// Taking a key out of a full compressed leaf may make the next one longer than what has gone.
TEST(IndexPage, ARemovedKeyMayMakeItsPageTooFull) {
  TTestIndex index;
  index.Define(250, ecFull, true);
  // The two keys of a number differ only in the byte after the first 200. While both are there,
  // the one with the x shares 200 bytes with the key before it; without the shorter one it shares
  // at most the few bytes at the front.
  const auto key = [](int number, int zeros, const char* end) {
    TKey text = "\x01" + std::to_string(1000 + number);
    text.resize(static_cast<std::size_t>(zeros), '\0');
    text += end;
    text.resize(250, '\0');
    return text;
  };
  std::map<TKey, int> wanted;
  // The keys ascend, so the first split leaves a nearly full leaf behind, with little room for
  // keys that get longer.
  for (int i = 1; index.File.GetPageCount() < 2; ++i)
    for (const TKey& text : {key(i, 200, ""), key(i, 200, "x")}) {
      index.File.AddKey(index.Cursor, Bytes(text), i);
      wanted[text] = i;
    }
  // Takes the shorter key out of each pair from the front, and stops at the first number that was
  // never added.
  for (int i = 1; i < 50; ++i) {
    const TKey shorter = key(i, 200, "");
    if (!wanted.erase(shorter)) break;
    index.File.RemoveKey(index.Cursor, Bytes(shorter));
  }
  index.Reopen();
  TTreeCheck check(index);
  check.Run();
  EXPECT_TRUE(check.Entries == (std::vector<std::pair<TKey, int>>(wanted.begin(), wanted.end())));
}

// --- Searches in a page --------------------------------------------------------------------------------------------

class PageSearch : public testing::Test {
 protected:
  // Keys 10, 20 ... 50, on a leaf or as first keys of pages with 100 keys each.
  void Fill(bool branch) {
    Index.Define(5);
    Page = Index.File.AllocPage(Index.Cursor);
    if (!branch) Page->SetPageType(ptRootLeaf);
    std::vector<std::uint8_t> buffer(PageSize);
    buffer[0] = branch ? ptRootBranch : ptRootLeaf;
    Store<std::int16_t>(&buffer[1], 5);
    for (int i = 1; i <= 5; ++i) {
      // An entry is the 5-byte key and a 4-byte pointer, and on a branch also a 4-byte count: 9 or
      // 13 bytes. The third entry of a branch starts 26 bytes behind the header.
      std::uint8_t* at = &buffer[static_cast<std::size_t>(PageHeaderSize + (i - 1) * (branch ? 13 : 9))];
      std::copy_n(Key(i * 10), 5, at);
      Store<std::int32_t>(at + 5, i);
      if (branch) Store<std::int32_t>(at + 9, 100);
    }
    Page->ReadFromBuffer(buffer.data());
  }

  const std::uint8_t* Key(int value) {
    // Four buffers are used in turn, so one call can take several keys. The fifth result
    // overwrites the first.
    static std::array<std::array<std::uint8_t, 5>, 4> keys;
    static std::size_t next = 0;
    auto& key = keys[next++ % keys.size()];
    key[0] = 1;
    EncodeInt32Key(&key[1], value);
    return key.data();
  }

  TTestIndex Index;
  TPagePin Page;
};

TEST_F(PageSearch, LeadsToTheEntryThatTheSearchMeans) {
  struct TCase {
    // The entry that each search should end on. For 25, FindKey stays on 20, the second entry,
    // while a nearest search on a leaf goes on to 30, the third. Insert names the entry after
    // which the key belongs, so 5 gives 0.
    int Key, Find, Nearest, Last, Insert;
    bool Equal;
  };
  for (const bool branch : {false, true}) {
    Fill(branch);
    for (const TCase& c : {TCase{5, 1, 1, 1, 0, false},
                           {10, 1, 1, 1, 1, true},
                           {25, 2, 3, 2, 2, false},
                           {50, 5, 5, 5, 5, true},
                           {60, 5, 5, 5, 5, false}}) {
      const auto& cursor = Index.Cursor;
      int entry = 0, position = 1;
      const auto at = [&](int wanted) {
        EXPECT_EQ(entry, wanted) << c.Key << (branch ? " branch" : " leaf");
        // Searches add the keys they pass to the position they are given: the third entry is at 3
        // on a leaf and at 201 on a branch. It is set back to 1 for the next search.
        EXPECT_EQ(position, 1 + (wanted - 1) * (branch ? 100 : 1));
        position = 1;
      };
      EXPECT_EQ(Page->FindKey(cursor, Key(c.Key), entry, position), c.Equal && !branch);
      at(c.Find);
      Page->SearchKey(cursor, Key(c.Key), true, entry, position);
      at(branch ? c.Find : c.Nearest);
      Page->FindFirstPos(cursor, Key(c.Key), entry, position);
      at(branch ? c.Find : c.Nearest);
      Page->FindLastPos(cursor, Key(c.Key), entry, position);
      at(c.Last);
      EXPECT_EQ(Page->FindInsertPos(cursor, Key(c.Key)), c.Insert);
    }
  }
}

// The same result as going through the entries one by one, which is how ranges are defined.
TEST_F(PageSearch, InARangeDoesNotPassItsEnd) {
  for (const bool branch : {false, true}) {
    Fill(branch);
    for (int key = 5; key <= 60; key += 5)
      for (int end = key; end <= 60; end += 5)
        for (const bool nearest : {false, true}) {
          // Goes to the first entry that is not below the key, unless the end comes first. For key
          // 25 and end 30 it reaches 30, and steps back to 20 unless the nearest is wanted on a
          // leaf. With end 25 it stays on 20 either way.
          int wanted = 1;
          bool equal = false, above = false;
          for (int i = 1; i <= 5 && i * 10 <= end && !above; ++i) {
            wanted = i;
            equal = i * 10 == key;
            above = i * 10 >= key;
          }
          if (above && !equal && !(nearest && !branch)) wanted = std::max(1, wanted - 1);
          int entry = 0, position = 1;
          EXPECT_EQ(Page->FindKeyInRange(Index.Cursor, Key(key), nearest, Key(end), entry, position), equal && !branch);
          EXPECT_EQ(entry, wanted) << key << " to " << end << (nearest ? " nearest" : "");
        }
  }
}

TEST_F(PageSearch, CollectsTheRecordsOfARange) {
  Fill(false);
  TRecordsBitmap records;
  records.SetSize(5);
  int entry = 2;
  // Starting at the second entry, records 2, 3 and 4 are within 45, and 50 stops the search. The
  // next call goes through the last entry, so it returns true and leaves the entry at 6, one past
  // the end.
  EXPECT_FALSE(Page->AddRangeToBitmap(Index.Cursor, Key(45), entry, records));
  EXPECT_EQ(records.CountBits(), 3);
  EXPECT_TRUE(records.GetBit(2) && records.GetBit(4));
  EXPECT_TRUE(Page->AddRangeToBitmap(Index.Cursor, Key(50), entry, records));
  EXPECT_EQ(entry, 6);
  records.SetSize(3);  // the page names records that the table does not have
  entry = 1;
  EXPECT_THROW(Page->AddRangeToBitmap(Index.Cursor, Key(50), entry, records), EEngineError);
}

TEST_F(PageSearch, CountsRecordsThatLieSideBySide) {
  Fill(false);
  // The count includes the starting entry: forward from 2 it takes records 2 to 5, and backward
  // from 3 it takes 3, 2 and 1. The first argument limits it, and entry 6 does not exist.
  EXPECT_EQ(Page->CountConsecutiveRecords(10, true, 2), 4);
  EXPECT_EQ(Page->CountConsecutiveRecords(3, true, 2), 3);
  EXPECT_EQ(Page->CountConsecutiveRecords(10, false, 3), 3);
  EXPECT_THROW(Page->CountConsecutiveRecords(10, true, 6), EEngineError);
}

TEST_F(PageSearch, ACopyKeepsItsEntriesWhenThePageChanges) {
  Fill(false);
  // RemoveKey starts at the root, so the page written by hand has to be made the root first.
  Index.File.SetRootPageNo(PrimaryIndex, Page->GetPageNo());
  TPage copy;
  // FreePagesFrom depends on this as well: it copies a page, frees it and then follows the
  // pointers in the copy.
  copy.Assign(*Page);
  Index.File.RemoveKey(Index.Cursor, Key(10));
  EXPECT_EQ(Page->GetEntryCount(), 4);
  EXPECT_EQ(copy.GetEntryCount(), 5);
  EXPECT_EQ(std::memcmp(copy.GetKey(1), Key(10), 5), 0);
}

}  // namespace
