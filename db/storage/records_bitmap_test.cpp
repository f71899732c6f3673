/*
 * Tries the bitmap at its edges with small sets, then compares counting and stepping with a sorted
 * vector of the same records, and at last takes sets from the pool and gives them back. The
 * expected numbers come from the vector by plain arithmetic on places, so they don't depend on the
 * bitmap's own bit handling.
 */
#include "db/storage/records_bitmap.h"

#include <random>
#include <set>

#include <gtest/gtest.h>

namespace {

TRecordsBitmap Bitmap(int size, std::initializer_list<int> records) {
  TRecordsBitmap bitmap;
  bitmap.SetSize(size);
  for (int record : records) EXPECT_TRUE(bitmap.SetBit(record));
  return bitmap;
}

TEST(RecordsBitmap, IgnoresRecordsOutsideItsSize) {
  TRecordsBitmap bitmap = Bitmap(40, {40});
  // 41 and 64 would fit into the one word that is there, 65 would not; the size has to refuse them
  // all alike.
  for (int record : {0, -5, 41, 64, 65, 2'000'000'000}) {
    EXPECT_FALSE(bitmap.SetBit(record));
    EXPECT_FALSE(bitmap.GetBit(record));
    bitmap.ClearBit(record);
  }
  EXPECT_EQ(bitmap.CountBits(), 1);
  EXPECT_EQ(bitmap.CountBitsBefore(2'000'000'000), 1);
}

TEST(RecordsBitmap, HasNothingBeyondItsSize) {
  TRecordsBitmap bitmap = Bitmap(40, {});
  bitmap.SetAll();
  EXPECT_EQ(bitmap.CountBits(), 40);
  bitmap.SetSize(10);
  bitmap.SetSize(100);
  EXPECT_EQ(bitmap.CountBits(), 10) << "records that come back are new ones";
  bitmap.Invert();
  // Of 100 records 10 were set. The 28 spare bits of the second word are inverted too, and must
  // not be counted.
  EXPECT_EQ(bitmap.CountBits(), 90);
  bitmap.SetSize(0);
  EXPECT_EQ(bitmap.CountBits(), 0);
  // Without any words there is no last one to trim, and stepping must not look for one.
  bitmap.Invert();
  int record = 0, position = 0;
  EXPECT_FALSE(bitmap.StepForward(record, 1, position));
}

TEST(RecordsBitmap, CombinesWithSmallerOnes) {
  const TRecordsBitmap small = Bitmap(10, {3, 5});
  TRecordsBitmap bitmap = Bitmap(200, {3, 10, 150});
  bitmap.OrWith(small);
  EXPECT_EQ(bitmap.CountBits(), 4);
  bitmap.AndWith(small);
  EXPECT_EQ(bitmap.CountBits(), 2);
  TRecordsBitmap tiny = Bitmap(4, {});
  tiny.OrWith(small);
  // 3 and 5 share a word with record 4, but 5 is beyond the size and has to be dropped.
  EXPECT_EQ(tiny.CountBits(), 1);
}

TEST(RecordsBitmap, StepsToTheRecordAndItsPlace) {
  const TRecordsBitmap bitmap = Bitmap(64, {3, 5, 40});
  int record = 3, position = 1;
  EXPECT_TRUE(bitmap.StepForward(record, 2, position));
  EXPECT_EQ(record, 40);
  EXPECT_EQ(position, 3);
  record = 5;
  // Only record 3 stands before 5, so there is no second one.
  EXPECT_FALSE(bitmap.StepBackward(record, 2, position));
}

// Against a plain set, dense and sparse, over many words.
TEST(RecordsBitmap, StepsAndCountsLikeASet) {
  // The fixed seed gives the same sets in each run, so a failure can be repeated.
  std::mt19937 random(7);
  for (int one_in : {1, 2, 40, 500}) {
    TRecordsBitmap bitmap;
    bitmap.SetSize(1000);
    std::vector<int> records;
    for (int record = 1; record <= 1000; ++record)
      if (random() % static_cast<unsigned>(one_in) == 0 && bitmap.SetBit(record)) records.push_back(record);
    const int all = static_cast<int>(records.size());
    ASSERT_EQ(bitmap.CountBits(), all);
    // 1001 is 77 times 13, so the loop reaches both 0 and Size + 1, the places in front of and
    // behind all records.
    for (int from = 0; from <= 1001; from += 13) {
      const auto at = std::lower_bound(records.begin(), records.end(), from);
      const int before = static_cast<int>(at - records.begin()), here = at != records.end() && *at == from;
      EXPECT_EQ(bitmap.CountBitsBefore(from), before);
      for (int count : {1, 2, 64, 65, 300}) {
        int record = from, position = before + here;  // 0 in front of the first one
        // With 4 records before `from` and `from` itself in the set, a count of 2 leads forward to
        // the 7th and back to the 3rd.
        const int next = before + here + count, prior = before + 1 - count;
        ASSERT_EQ(bitmap.StepForward(record, count, position), next <= all) << from << " " << count;
        if (next <= all) {
          EXPECT_EQ(record, records[static_cast<std::size_t>(next - 1)]);
          EXPECT_EQ(position, next);
        }
        // The place that `from` has, or would have if it were in the set.
        record = from, position = before + 1;
        ASSERT_EQ(bitmap.StepBackward(record, count, position), prior >= 1) << from << " " << count;
        if (prior >= 1) {
          EXPECT_EQ(record, records[static_cast<std::size_t>(prior - 1)]);
          EXPECT_EQ(position, prior);
        }
      }
    }
  }
}

TEST(RecordsBitmap, ComesFromThePoolEmpty) {
  TRecordsBitmap* used = nullptr;
  {
    const TPooledBitmap bitmap = NewRecordsBitmap();
    used = bitmap.get();
    bitmap->SetSize(100);
    bitmap->SetAll();
  }
  const TPooledBitmap again = NewRecordsBitmap();
  // The pool gives out last what came in last, so it is the same object, with the memory of its
  // 100 records but none of them set.
  EXPECT_EQ(again.get(), used);
  again->SetSize(100);
  EXPECT_EQ(again->CountBits(), 0);
  std::vector<TPooledBitmap> many(100);
  for (TPooledBitmap& bitmap : many) bitmap = NewRecordsBitmap();  // more than the pool keeps
}

}  // namespace
