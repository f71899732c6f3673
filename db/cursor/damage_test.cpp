/*
 * Damages the files of small tables and demands that the engine either reads them, reports an
 * error or repairs them. The first test leaves the work to TryDamage and expects no faults from
 * 400 seeds. The second flips single bits in chosen header bytes, one at a time, and compares all
 * texts with those of the undamaged table.
 */
#include <fstream>
#include <set>

#include "db/cursor/damage_testing.h"
#include "db/cursor/notes_testing.h"

// tools/fuzz_tables.cpp does the same without end, and shows what a seed does.
TEST(DamagedTables, AreRefusedOrRepaired) {
  const TTableDamage damage;
  EXPECT_EQ(TryDamage(damage, 1, 400), "");
}

namespace {

class WrongBytes : public TNotesTest {
 protected:
  using TFile = std::pair<std::string, std::string>;  // its name and contents

  static void Store(const TFile& file) { std::ofstream(file.first, std::ios::binary) << file.second; }

  // The records with their texts, in any order.
  std::multiset<std::string> Texts() {
    const auto notes = Open("Notes");
    std::multiset<std::string> texts;
    // A multiset ignores the order of the records but still notices one that is lost or doubled.
    for (TTestRow row(*notes); notes->GetNextRecord(row.Data()) == ENGINE_NONE;)
      texts.insert(std::to_string(row.Int("Number")) + row.Text("Name") + Read(*notes, row, "Text") +
                   Read(*notes, row, "Picture"));
    return texts;
  }
};

// One wrong byte in the header of a file must not cost a word. A repair may refuse the table.
TEST_F(WrongBytes, InHeadersCostNothing) {
  TTableDefinition definition = Notes();
  definition.Properties.BlobBlockSize = 128;
  Create(definition, "Notes");
  {
    // The block ends the exclusive cursor before Texts opens its own and the files are copied.
    const auto notes = Open("Notes", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
    for (int i = 1; i <= 8; ++i) AppendNote(*notes, i, "Note" + std::to_string(i), false);
  }
  const std::multiset<std::string> all = Texts();
  std::vector<TFile> files;
  for (const char* extension : {".DAT", ".IDX", ".BLB"}) {
    const std::string name = folder.Native + "Notes" + extension;
    std::ifstream in(name, std::ios::binary);
    files.emplace_back(name, std::string(std::istreambuf_iterator<char>(in), {}));
  }

  // Descriptions of 768 bytes follow the first 127, so these are bytes 211 and 3283.
  constexpr std::size_t TypeOfID = 127 + 84, TypeOfText = 127 + 4 * 768 + 84;
  std::vector<std::pair<std::size_t, std::size_t>> places;  // file and byte
  for (std::size_t at = 0; at < 127; ++at) places.emplace_back(0, at);
  for (const std::size_t at : {TypeOfID, TypeOfID + 1, TypeOfText}) places.emplace_back(0, at);
  for (std::size_t at = 0; at < 14 + 4 * 120; ++at) places.emplace_back(1, at);
  for (std::size_t at = 0; at < 18; ++at) places.emplace_back(2, at);
  int repaired = 0;
  for (const auto& [file, at] : places) {
    // Flips the lowest bit, then the highest.
    for (const char bits : {1, -128}) {
      SCOPED_TRACE(files[file].first + " byte " + std::to_string(at) + " bits " + std::to_string(bits));
      // All three files are restored, because the repair of the previous round may have rewritten
      // any of them.
      for (const TFile& sound : files) Store(sound);
      TFile damaged = files[file];
      damaged.second[at] ^= bits;
      Store(damaged);
      std::multiset<std::string> left;
      // A table that opens without an error must show every text. After an error the repair may
      // refuse the table, but if it succeeds, nothing may be missing.
      if (CodeOf([&] { left = Texts(); }) != ENGINE_NONE) {
        ++repaired;
        TLocalCursor cursor(database);
        cursor.SetTableName("Notes");
        cursor.SetExclusive(true);
        if (CodeOf([&] { cursor.VerifyRepairTable(false, false, false); }) != ENGINE_NONE) continue;
        left = Texts();
      }
      ASSERT_TRUE(left == all);
    }
  }
  // Of 1284 tries, more than 50 must be noticed; otherwise the test could pass without ever
  // reaching a repair.
  EXPECT_GT(repaired, 50);
}

}  // namespace
