/*
 * Checks how a cursor moves by running it beside a simple model, and by a few fixed cases. The
 * random test fills a table once, opens it under several combinations of index, range and filter,
 * and builds a TModel of the same records in the same order. Each step then goes to both, and the
 * edge flags, the physical record and the record number have to agree. A difference ends the test,
 * because later steps build on earlier ones.
 */
#include <random>

#include "db/cursor/cursor_testing.h"

namespace {

class Navigation : public TCursorTest {};

// What a cursor does, on a list: all keys of an order, some of them shown.
class TModel {
 public:
  struct TRecord {
    int Number;
    // Shown takes in both range and filter, InRange the range alone, because NumberOf counts one
    // or the other.
    bool Shown, InRange;
  };
  std::vector<TRecord> Records;
  bool RecordOrder = false;
  int At = -1;  // none: -1, and both edges
  // An edge flag can be set while At is on a record: Go(First(), true) stands before the first
  // record but keeps it as the current one. Both are set when nothing is shown.
  bool Begin = true, End = true;

  // Looks at from itself first, so a caller that wants a neighbour passes At + step. A start
  // outside the list gives -1, which lets First and Last work on an empty list.
  int Find(int from, int direction) const {
    for (int i = from; i >= 0 && i < static_cast<int>(Records.size()); i += direction)
      if (Records[static_cast<std::size_t>(i)].Shown) return i;
    return -1;
  }
  int First() const { return Find(0, 1); }
  int Last() const { return Find(static_cast<int>(Records.size()) - 1, -1); }
  void Go(int to, bool begin = false, bool end = false) { At = to, Begin = begin || to < 0, End = end || to < 0; }
  void MoveBy(int count) {
    for (const int step = count < 0 ? -1 : 1; count != 0; count -= step) {
      const int next = At < 0 ? -1 : Find(At + step, step);
      // A step that finds nothing ends the whole move on the outermost shown record with that edge
      // set: from the last but one, MoveBy(5) takes one step and then sets End on the last.
      if (next < 0) return Go(step < 0 ? First() : Last(), step<0, step> 0);
      Go(next);
    }
  }
  int NumberOf(int at) const {
    if (at < 0) return 0;
    int number = 0;
    for (int i = 0; i <= at; ++i) {
      const TRecord& record = Records[static_cast<std::size_t>(i)];
      // Outside record order a number also counts records that the filter hides. With every second
      // record shown, record 4 has number 4 there, but number 2 in record order.
      number += RecordOrder ? record.Shown : record.InRange;
    }
    return number;
  }
  void GoToNumber(int number) {
    if (At = First(); At < 0) return Go(-1);
    // Say an index order shows records 2, 4 and 6 under these same numbers: 1 lies before the
    // first and sets Begin, 3 goes on to record 4, and 7 ends at 6 with End set.
    if (number < NumberOf(At)) return Go(At, true);
    for (int i = At; i >= 0; i = Find(i + 1, 1))
      if (NumberOf(i) >= number) return Go(i);
    Go(Last(), false, true);
  }
};

struct TView {
  const char* Name;
  int IndexNo;
  int FromAge, ToAge;  // a range of the index ByAge
  int ShowEvery;       // a filter
};

// Many random steps, each compared with the model.
TEST_F(Navigation, MovesAsOverAList) {
  Create(Horses());
  constexpr int count = 3000;
  std::mt19937 random(7);
  const auto upto = [&](int most) { return std::uniform_int_distribution<int>(0, most)(random); };
  std::vector<int> ages(count + 1);
  {
    const auto horses = Open("Horses", [](TLocalCursor& c) { c.SetExclusive(true); });
    for (int i = 1; i <= count; ++i) {
      ages[static_cast<std::size_t>(i)] = upto(40);
      Append(*horses, i, "Horse " + std::to_string(i), ages[static_cast<std::size_t>(i)], false);
    }
    horses->CloseCursor();
  }

  constexpr TView views[] = {
      {"by number", 0, 0, 99, 1},        {"by age", 2, 0, 99, 1},
      {"ages from 5 to 9", 2, 5, 9, 1},  {"every second", 0, 0, 99, 2},
      {"five horses", 2, 0, 99, 600},    {"few of a range", 2, 10, 30, 400},
      {"in the file", 255, 0, 99, 1},    {"some in the file", 255, 0, 99, 700},
      {"an empty range", 2, 50, 60, 1},  {"none", 2, 0, 99, 1'000'000},
      {"some of a range", 2, 10, 30, 3},
  };
  for (const TView& view : views) {
    SCOPED_TRACE(view.Name);
    const auto horses = Open();
    horses->SwitchToIndex(view.IndexNo);
    if (view.FromAge > 0) {
      TTestRow from(*horses), to(*horses);
      from.Set("Age", view.FromAge), to.Set("Age", view.ToAge);
      horses->SetRangeToRecords(from.Data(), 1, to.Data(), 1);
    }
    const int every = view.ShowEvery;
    const auto filter = [every](TDataCursor&, const std::uint8_t*, int number) { return number % every == 0; };
    if (every > 1) horses->ActivateFilter(&horses->AddFilter(filter, {}));

    TModel model;
    for (int i = 1; i <= count; ++i) {
      const int age = ages[static_cast<std::size_t>(i)];
      const bool in_range = age >= view.FromAge && age <= view.ToAge;
      // The number i is also the physical record number that the filter gets, as the table was
      // filled in this order and nothing was deleted.
      model.Records.push_back({i, in_range && i % every == 0, in_range});
    }
    // Stable, so that records of equal age stay in the order of their numbers, as the cursor shows
    // them.
    if (view.IndexNo == 2)
      std::stable_sort(model.Records.begin(), model.Records.end(), [&](const auto& a, const auto& b) {
        return ages[static_cast<std::size_t>(a.Number)] < ages[static_cast<std::size_t>(b.Number)];
      });
    model.RecordOrder = view.IndexNo == RecordOrder;
    const auto shown = std::count_if(model.Records.begin(), model.Records.end(), [](const auto& r) { return r.Shown; });
    ASSERT_EQ(horses->GetRecordCount(), shown);
    horses->SetToBegin();
    model.Go(model.First(), true);

    TTestRow row(*horses);
    for (int i = 0; i < 600; ++i) {
      const int action = upto(7);
      SCOPED_TRACE("step " + std::to_string(i) + ", action " + std::to_string(action));
      if (action <= 1) {
        const EngineErrorCode result = horses->GetNextRecord(row.Data());
        // At the beginning the first record is still unread, so the next one is that record and
        // not the second. Without shown records Go(-1) sets End, and the result is ENGINE_EOF.
        model.Begin ? model.Go(model.First()) : model.MoveBy(1);
        EXPECT_EQ(result, model.End ? ENGINE_EOF : ENGINE_NONE);
      } else if (action <= 3) {
        const EngineErrorCode result = horses->GetPriorRecord(row.Data());
        model.End ? model.Go(model.Last()) : model.MoveBy(-1);
        EXPECT_EQ(result, model.Begin ? ENGINE_BOF : ENGINE_NONE);
      } else if (action == 4) {
        const int by = (upto(1) ? 1 : -1) * (1 + upto(upto(1) ? 5 : 1500));
        horses->MoveBy(by);
        model.MoveBy(by);
      } else if (action == 5) {
        const int number = upto(static_cast<int>(model.NumberOf(model.Last())) + 2);
        horses->SetToRecordNumber(number);
        model.GoToNumber(number);
      } else if (action == 6) {
        horses->SetToBegin();
        model.Go(model.First(), true);
      } else {
        horses->SetToEnd();
        model.Go(model.Last(), false, true);
      }
      ASSERT_EQ(horses->IsBOF(), model.Begin);
      ASSERT_EQ(horses->IsEOF(), model.End);
      const int current = model.At < 0 ? 0 : model.Records[static_cast<std::size_t>(model.At)].Number;
      ASSERT_EQ(horses->GetPhysicalRecordNumber(), current);
      ASSERT_EQ(record::Link(horses->GetRecordBuffer()), current);
      ASSERT_EQ(horses->GetRecordNumber(), model.NumberOf(model.At));
    }
  }
}

TEST_F(Navigation, StandsBeforeTheFirstAndBehindTheLastRecord) {
  Create(Horses());
  const auto horses = Open();
  TTestRow row(*horses);
  EXPECT_EQ(horses->GetNextRecord(row.Data()), ENGINE_EOF);
  EXPECT_EQ(horses->GetPriorRecord(row.Data()), ENGINE_BOF);
  EXPECT_EQ(horses->GetRecordNumber(), 0);

  Append(*horses, 5, "Star", 3);
  EXPECT_FALSE(horses->IsBOF() || horses->IsEOF());
  horses->SetToBegin();
  // The second round starts from ENGINE_BOF instead of SetToBegin and must go the same way.
  // Reading past the last record empties the row, hence the Number 0.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(horses->GetNextRecord(row.Data()), ENGINE_NONE);
    EXPECT_EQ(row.Int("Number"), 5);
    EXPECT_EQ(horses->GetNextRecord(row.Data()), ENGINE_EOF);
    EXPECT_EQ(row.Int("Number"), 0);
    EXPECT_EQ(horses->GetPriorRecord(row.Data()), ENGINE_NONE);
    EXPECT_EQ(horses->GetPriorRecord(row.Data()), ENGINE_BOF);
  }
  EXPECT_FALSE(horses->SetToRecordNumber(0));
  EXPECT_TRUE(horses->SetToRecordNumber(1));
  EXPECT_FALSE(horses->SetToRecordNumber(2));
  EXPECT_TRUE(horses->IsEOF());
}

TEST_F(Navigation, GoesNoFurtherThanTheEnds) {
  Create(Horses());
  const auto horses = Open();
  for (int i = 1; i <= 4; ++i) Append(*horses, i, "Star", i);
  TTestRow from(*horses);
  from.Set("Number", 3);
  horses->SetRangeToRecords(from.Data(), 1, nullptr, 0);
  EXPECT_FALSE(horses->SetToRecordNumber(INT32_MAX));
  EXPECT_TRUE(horses->IsEOF());
  EXPECT_EQ(horses->GetRecordNumber(), 2);
  for (const int index_no : {0, RecordOrder}) {
    horses->SwitchToIndex(index_no);
    // INT32_MIN has no positive counterpart in 32 bits, so a move that negated its count would
    // overflow.
    for (const int count : {INT32_MIN, INT32_MAX}) {
      horses->MoveBy(count);
      EXPECT_EQ(horses->IsBOF(), count < 0);
      EXPECT_EQ(horses->IsEOF(), count > 0);
    }
  }
}

TEST_F(Navigation, ReadsBlocks) {
  Create(Horses());
  const auto horses = Open();
  for (int i = 1; i <= 4; ++i) Append(*horses, i, "Star", i);
  horses->SetToBegin();
  // Filled with ones, so a link of 0 in the slot behind the last record proves that it was
  // cleared.
  std::vector<std::uint8_t> block(static_cast<std::size_t>(10 * horses->GetRecordBufferSize()), 1);
  int count = 10;
  EXPECT_EQ(horses->ReadRecordBlock(count, block.data()), ENGINE_EOF);
  EXPECT_EQ(count, 4);
  const auto number_of = [&](int i) {
    return record::Link(&block[static_cast<std::size_t>(i * horses->GetRecordBufferSize())]);
  };
  EXPECT_EQ(number_of(3), 4);
  EXPECT_EQ(number_of(4), 0);
}

}  // namespace
