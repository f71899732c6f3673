/*
 * Has the engine write a table of three records, and compares its .DAT, .BLB and .IDX with images
 * put together by hand. An image starts as zeros that are all expected; values are then set in it,
 * and bytes that vary from run to run are exempted. A byte that the test does not mention must
 * therefore be zero in the file. The files are read after the cursor's block has ended, when the
 * table is closed.
 */
#include <fstream>
#include <set>

#include "db/cursor/notes_testing.h"

// The three files of a small table, byte by byte as docs/table_files.md has them. What is expected here is written with
// numbers from that page, and with nothing of the engine.

namespace {

class TExpectedFile {
 public:
  explicit TExpectedFile(std::size_t size) : bytes_(size, '\0'), known_(size, true) {}

  // Lowest byte first: 32700, which is 0x7FBC, becomes BC 7F and then zeros. A negative value
  // fills the upper bytes with FF.
  void Number(std::size_t at, int width, std::int64_t value) {
    for (int i = 0; i < width; ++i) bytes_[at + static_cast<std::size_t>(i)] = static_cast<char>(value >> 8 * i);
  }
  void Text(std::size_t at, const std::string& text) { text.copy(&bytes_[at], text.size()); }
  void ShortText(std::size_t at, const std::string& text) {
    bytes_[at] = static_cast<char>(text.size());
    Text(at + 1, text);
  }
  // Counters, times and marks that depend on how often and when the file was written.
  void Any(std::size_t at, std::size_t width) {
    while (width > 0) known_[at + --width] = false;
  }

  // The sizes have to agree before the loop may index both. A failed ASSERT leaves this function
  // only, so the test goes on to the other files.
  void Compare(const std::string& file, const char* name) const {
    ASSERT_EQ(file.size(), bytes_.size()) << name;
    for (std::size_t at = 0; at < file.size(); ++at)
      ASSERT_TRUE(!known_[at] || file[at] == bytes_[at])
          << name << " at " << at << ": " << (file[at] & 255) << " instead of " << (bytes_[at] & 255);
  }

 private:
  std::string bytes_;
  std::vector<bool> known_;
};

class TableFiles : public TNotesTest {
 protected:
  std::string Bytes(const char* name) {
    std::ifstream in(folder.Native + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }
};

// Number, the primary key; Name with a compressed index; Text. Three records, of which the second is deleted.
TEST_F(TableFiles, AreExactToTheByte) {
  TTableDefinition visits =
      Define({Field("Number", eftInt32), Field("Name", eftString, 6), Field("Text", eftBlob, 0, estMemo)},
             Index("", {1}), {Index("ByName", {2})});
  visits.Secondary[0].Compression = ecFull;
  // Blocks of 64 bytes have room for 46 bytes of contents, so the text of 65 letters needs two of
  // them and "Sun" one.
  visits.Properties.BlobBlockSize = 64;
  visits.Properties.Description = "Shows";
  Create(visits, "Visits");
  const std::string text = "It rained until noon, and then Star won the jumping all the same.";  // 65 letters
  {
    const auto cursor = Open("Visits");
    const auto add = [&](int number, const char* name, const std::string& contents) {
      TTestRow row(*cursor);
      row.Set("Number", number).Set("Name", name);
      if (!contents.empty()) Write(*cursor, row, "Text", contents);
      cursor->AppendRecord(row.Data(), true);
    };
    add(5, "Ann", text);
    add(2, "Bo", "");
    add(-1, "Anna", "Sun");
    // The deleted record has no text, so all three blocks stay in use.
    TTestRow row = Edit(*cursor, 2);
    cursor->DeleteRecord(row.Data(), true);
  }

  // The header holds the number of the last change, which is that of the second text. Taking it
  // from the file leaves its value open, but records and blocks must still agree on it.
  const auto first_change = Load<std::int32_t>(Bytes("Visits.DAT").data() + 112) - 1;  // any number

  // --- ".DAT": header, 3 fields, 3 records of 9 + 5 + 8 + 9 bytes
  constexpr std::size_t records = 127 + 3 * 768, record_size = 31;
  TExpectedFile data(records + 3 * record_size);
  data.Any(0, 4);
  data.Number(4, 4, 64);
  data.Number(8, 1, 5);
  data.Number(9, 4, 2);   // the free record
  data.Number(13, 4, 4);  // the next one
  data.Number(17, 4, 3);  // identities
  data.Number(21, 2, record_size);
  data.Number(23, 2, 3);
  data.Number(25, 2, 1);
  data.Any(27, 8);
  data.ShortText(35, "Shows");
  data.Any(111, 1);
  data.Number(112, 4, first_change + 1);
  data.Number(116, 8, 32700);
  const auto field = [&](int number, const char* name, int type, int subtype, int size, int data_size, int offset) {
    const std::size_t at = 127 + 768 * static_cast<std::size_t>(number - 1);
    data.Number(at, 2, number);
    data.ShortText(at + 2, name);
    data.Number(at + 84, 1, type);
    data.Number(at + 85, 1, subtype);
    data.Number(at + 86, 1, size);
    data.Number(at + 88, 1, data_size);
    data.Number(at + 90, 2, offset);
  };
  // The offsets follow from the data sizes, with one byte ahead of each value: 9, then 9 + 4 + 1 =
  // 14, then 14 + 7 + 1 = 22. That byte is 1 in the records below, where a value is set.
  field(1, "Number", 6, 0, 0, 4, 9);
  field(2, "Name", 1, 0, 6, 7, 14);
  field(3, "Text", 3, 22, 0, 8, 22);
  const auto record = [&](int number, int status, int link, int identity, int value, const char* name, int first_block,
                          int change) {
    const std::size_t at = records + record_size * static_cast<std::size_t>(number - 1);
    data.Number(at, 1, status);
    data.Number(at + 1, 4, link);
    data.Number(at + 5, 4, identity);
    data.Number(at + 9, 1, 1);
    data.Number(at + 10, 4, value);
    data.Number(at + 14, 1, 1);
    data.Text(at + 15, name);
    if (first_block == 0) return;
    data.Number(at + 22, 1, 1);
    data.Number(at + 23, 4, first_block);
    data.Number(at + 27, 4, change);
  };
  record(1, 0, 1, 1, 5, "Ann", 1, first_change);
  data.Number(records + record_size, 1, 1);  // deleted: only its identity is left
  data.Number(records + record_size + 5, 4, 2);
  record(3, 0, 3, 3, -1, "Anna", 3, first_change + 1);
  data.Compare(Bytes("Visits.DAT"), ".DAT");

  // --- ".BLB": header, 3 blocks of 18 + 46 bytes
  TExpectedFile blobs(512 + 3 * 64);
  blobs.Any(0, 4);
  blobs.Number(8, 1, 5);
  blobs.Number(13, 4, 4);
  blobs.Any(17, 1);
  const auto block = [&](int number, int prev, int next, int owner, int total, const std::string& contents) {
    const std::size_t at = 512 + 64 * static_cast<std::size_t>(number - 1);
    blobs.Number(at, 4, prev);
    blobs.Number(at + 4, 4, next);
    blobs.Number(at + 8, 2, static_cast<int>(contents.size()));
    blobs.Number(at + 10, 4, owner);
    blobs.Number(at + 14, 4, total);
    blobs.Text(at + 18, contents);
  };
  // The first block names the second and has the full length of 65; the second points back, has
  // the remaining 19 letters and a total of 0. The owner is the change number that the record
  // keeps next to its first block.
  block(1, 0, 2, first_change, 65, text.substr(0, 46));
  block(2, 1, 0, first_change, 0, text.substr(46));
  block(3, 0, 0, first_change + 1, 3, "Sun");
  blobs.Compare(Bytes("Visits.BLB"), ".BLB");

  // --- ".IDX": header, one page for each of three indexes. Which comes first is up to the writer.
  const std::string file = Bytes("Visits.IDX");
  const auto root = [&](std::size_t index) { return static_cast<std::size_t>(file.at(14 + 120 * index + 86)); };
  const std::size_t by_number = root(0), by_name = root(1), all = root(31);
  // Each index must have a page of its own within the file, or the pages set below would overlap
  // or lie outside the image.
  ASSERT_EQ((std::set<std::size_t>{by_number, by_name, all}), (std::set<std::size_t>{1, 2, 3}));
  TExpectedFile index(4 * 4096);
  index.Any(0, 4);
  index.Number(8, 1, 5);
  index.Number(9, 4, 4);
  index.Number(13, 1, 1);
  index.Number(3974, 4, 2);
  index.Any(3979, 1);
  const auto definition = [&](std::size_t number, const char* name, int key_size, bool unique, int compression,
                              int key_field, std::size_t page) {
    const std::size_t at = 14 + 120 * number;
    index.ShortText(at, name);
    index.Number(at + 31, 2, key_size);
    index.Number(at + 35, 1, unique);
    index.Number(at + 36, 1, compression);
    index.Number(at + 37, 1, key_field != 0);
    index.Number(at + 54, 2, key_field);
    index.Number(at + 86, 4, static_cast<int>(page));
  };
  definition(0, "", 5, true, 0, 1, by_number);
  // 12 is 1 + 7 for the name and 4 for the identity, which the primary key, being unique, goes
  // without.
  definition(1, "ByName", 12, false, 3, 2, by_name);
  definition(31, "Sys Deleted", 5, false, 0, 0, all);
  // No field is indexed for text, so there is no page either.
  definition(32, "Sys Text", 68, false, 3, 0, 0);
  const auto page = [&](std::size_t number, int entries, const std::string& contents, bool compressed) {
    index.Number(4096 * number, 1, 3);
    index.Number(4096 * number + 1, 2, entries);
    index.Number(4096 * number + 11, 2, compressed ? static_cast<int>(contents.size()) : 0);
    index.Text(4096 * number + 13, contents);
  };
  using namespace std::string_literals;
  // Key numbers have their highest byte first and the sign bit turned over, so that they sort as
  // plain bytes: -1 is 7F FF FF FF and comes before 5, 80 00 00 05. The record number after the
  // key has its lowest byte first. The suffix s keeps the zeros within the literal.
  page(by_number, 2,
       "\x01\x7F\xFF\xFF\xFF"
       "\3\0\0\0"  // -1: record 3
       "\x01\x80\0\0\5"
       "\1\0\0\0"s,
       false);  // 5: record 1
  // Two counts precede each key: bytes shared with the key before it, and zeros left out after the
  // name. Both keys come to 12 bytes again: 0 + 8 + 4 for "Ann", 4 + 5 + 3 for "Anna". "\x01"
  // stands apart because the A of "Ann" would be read as another hexadecimal digit.
  page(by_name, 2,
       "\0\4"
       "\x01"
       "Ann"
       "\x80\0\0\1"
       "\1\0\0\0"  // no bytes of a key before it, 4 zeros left out
       "\4\3"
       "a"
       "\x80\0\0\3"
       "\3\0\0\0"s,
       true);  // 4 bytes as before it, 3 zeros left out
  // The deleted record is missing from the other two indexes but kept here. Its first key byte is
  // 1, which sorts it behind the active ones.
  page(all, 3,
       "\0\x80\0\0\1"
       "\1\0\0\0"  // active: identity 1
       "\0\x80\0\0\3"
       "\3\0\0\0"
       "\1\x80\0\0\2"
       "\2\0\0\0"s,
       false);  // deleted
  index.Compare(file, ".IDX");
}

}  // namespace
