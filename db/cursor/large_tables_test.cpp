#include <ctime>

#include "db/cursor/cursor_testing.h"

// Small shares of what people with large tables do. The time is that of the processor: others may be busy, too.

namespace {

double Seconds() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

class LargeTables : public TCursorTest {};

// Posts cost the same however many there are, though two others filter the table meanwhile.
TEST_F(LargeTables, TakePostsInLinearTime) {
  constexpr int Posts = 6000;
  Create(Horses());
  const auto writer = Open(), young = Open(), stars = Open();
  young->ActivateFilter(&young->AddFilter("Age < 5", {}));
  stars->ActivateFilter(&stars->AddFilter("Name = 'Star7'", {}));
  const auto post = [&](int from) {
    const double begin = Seconds();
    for (int i = from; i < from + Posts; ++i) {
      Append(*writer, i, "Star" + std::to_string(i % 100), i % 30);
      young->GetNextRecord(nullptr);
      stars->GetNextRecord(nullptr);
    }
    return Seconds() - begin;
  };
  const double first = post(0);
  post(Posts);
  post(2 * Posts);
  EXPECT_LT(post(3 * Posts), 3 * first + 0.1);
  EXPECT_EQ(young->GetRecordCount(), 4 * Posts / 6);
  EXPECT_EQ(stars->GetRecordCount(), 4 * Posts / 100);
}

TEST_F(LargeTables, AreBuiltVerifiedAndRepairedQuickly) {
  constexpr int Records = 60'000;
  Create(Horses());
  const double begin = Seconds();
  {
    const auto horses = Open("Horses", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
    for (int i = 0; i < Records; ++i)
      Append(*horses, static_cast<int>(i * 7919LL % 1'000'003), "Star" + std::to_string(i % 5000), i % 30, false);
  }
  TLocalCursor check(database);
  check.SetTableName("Horses");
  check.SetExclusive(true);
  EXPECT_TRUE(check.VerifyRepairTable(true, false, false));
  EXPECT_TRUE(check.VerifyRepairTable(false, false, true));
  EXPECT_EQ(Open()->GetRecordCount(), Records);
  EXPECT_LT(Seconds() - begin, 15);  // half a second, as a rule; the sanitizers take their time
}

// In one transaction, with a lock on each of them.
TEST_F(LargeTables, KeepThousandsOfRecordsLocked) {
  constexpr int Records = 10'000;
  Create(Horses());
  const auto horses = Open();
  database->StartTransaction();
  for (int i = 0; i < Records; ++i) Append(*horses, i, "Star", 1, false);
  database->Commit(false, false);
  const double begin = Seconds();
  TTestRow row(*horses);
  horses->SetToBegin();
  while (horses->GetNextRecord(row.Data()) == ENGINE_NONE) {
    horses->GetCurrentRecord(row.Data(), true);
    horses->ModifyRecord(row.Set("Age", 2).Data(), true, false);
  }
  database->Commit(true, false);
  EXPECT_LT(Seconds() - begin, 8);
  EXPECT_FALSE(horses->Table().IsRecordLocked(Records));
}

}  // namespace
