#include <gtest/gtest.h>

#include "db/cursor/damage_testing.h"

// bench/fuzz_tables.cpp does the same without end, and shows what a seed does.
TEST(DamagedTables, AreRefusedOrRepaired) {
  const TTableDamage damage;
  EXPECT_EQ(TryDamage(damage, 1, 400), "");
}
