/*
 * Turns the stored header of an index file into definitions and counts, judges and mends it, and
 * keeps the list of indexes in it. Reading goes through LoadHeader and then TakeHeader, which
 * refuses or replaces what cannot be a header and puts temporary indexes back; WriteHeader goes
 * the other way and leaves them out. One exam holds the rules for a sound header and serves
 * reading, checking and repair. The methods that change definitions work on the header in memory,
 * which reaches the file with a later WriteHeader.
 */
#include <algorithm>
#include <functional>
#include <string>

#include "db/storage/data_file.h"
#include "db/storage/index_file.h"
#include "db/storage/scrambled.h"
#include "db/values/bytes.h"
#include "db/values/engine_error.h"
#include "db/values/key_encoding.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

// The header of an index file:
//
//      0  change counter (4)
//      8  version (1)
//      9  next page number (4)
//     13  number of secondary indexes (1)
//     14  33 definitions of 120 bytes (index_desc.cpp)
//   3974  number of active records (4)
//   3978  the table has no primary key (1)
//   3979  the header had changed when it was written (1)
//
// All else is 0.

namespace {

constexpr int DescsOffset = 14;
constexpr int DeletedKeySize = 5, TextKeySize = 68;

// Gives a system index its fixed definition but leaves its page pointers and its Rebuild mark
// alone.
void SetSystemDefinition(TIndexDesc& desc, int index_no) {
  const bool text = index_no == TextIndex;
  desc.Name = text ? "Sys Text" : "Sys Deleted";
  desc.KeySize = text ? TextKeySize : DeletedKeySize;
  desc.Compression = text ? ecFull : ecNone;
  desc.Descending = desc.CaseInsensitive = desc.Unique = desc.NoKeyCounts = desc.Temporary = false;
  // The text index has fields of its own, which must survive; the other system index has none.
  if (text) return;
  desc.FieldCount = 0;
  desc.FieldDescending = {};
  desc.FieldNumbers = {};
}

// Puts a definition into a slot without its pages. The root page becomes 0, so the index starts
// out empty, while the free page, data root page and Remove mark of the slot stay. Given {}, it
// clears the definition but still keeps those three.
void TakeDefinition(TIndexDesc& desc, const TIndexDesc& definition) {
  TIndexDesc taken = definition;
  taken.Name = taken.Name.substr(0, 30);
  taken.RootPage = 0;
  taken.Rebuild = false;
  taken.FreePage = desc.FreePage;
  taken.DataRootPage = desc.DataRootPage;
  taken.Remove = desc.Remove;
  desc = taken;
}

// Looks through all definitions. What is wrong is reported and, in a repair, mended.
class THeaderExam {
 public:
  using TLog = std::function<void(const std::string& line)>;
  // Only a repair changes the header, apart from the name of the text index. Without a log the
  // lines are dropped, and missing key counts are not minded.
  THeaderExam(TIndexHeader& header, const TTableOfFiles& table, bool repair, TLog log)
      : header_(header), table_(table), repair_(repair), log_(std::move(log)) {}

  // Returns whether the header was sound before anything was mended. IndexCount must not exceed
  // MaxSecondaryIndexes, since the walk through Descs goes by it; TakeHeader sees to that.
  bool Run() {
    if (header_.Version != TableVersion) Found("Invalid index header", [&] { header_.Version = TableVersion; });
    if (header_.NextPageNo < 1) Silently([&] { header_.NextPageNo = 1; });
    if (header_.RecordCount < 0) Silently([&] { header_.RecordCount = 0; });
    for (int i = 0; i <= header_.IndexCount; ++i) ExamineIndex(i);
    TIndexDesc& text = header_.Descs[TextIndex];
    // Set even in a mere check, so that lines about this index carry the right name.
    text.Name = "Sys Text";
    ExamineFields(text, TextIndex);
    ExamineFieldCount(text);
    ExaminePages(text);
    const TIndexDesc& deleted = header_.Descs[DeletedIndex];
    if (deleted.KeySize != DeletedKeySize || deleted.Compression > ecFull || text.KeySize != TextKeySize ||
        text.Compression > ecFull)
      Silently([] {});  // every repair defines them anew
    return sound_;
  }

 private:
  template <class TFix>
  void Silently(const TFix& fix) {
    sound_ = false;
    if (repair_) fix();
  }

  template <class TFix>
  void Found(const std::string& line, const TFix& fix, const char* fixed = ", error fixed") {
    // The line was put together before the change is made, so it shows the wrong value.
    if (log_) log_(repair_ ? line + fixed : line);
    Silently(fix);
  }

  void ExamineIndex(int number) {
    TIndexDesc& desc = header_.Descs[static_cast<std::size_t>(number)];
    const bool primary = number == PrimaryIndex;
    // This pass decides the mark anew, and VerifyRepairHeader then deletes the indexes that carry
    // it.
    if (repair_) desc.Remove = false;
    if (desc.Compression > ecFull) Silently([&] { desc.Compression = ecNone; });
    // Positions are found by the counts. Only a check that is asked for minds: some work is possible without them.
    if (desc.NoKeyCounts && log_) Found("Missing key counts in index " + desc.Name, [&] { desc.NoKeyCounts = false; });
    if (!primary) {
      ExamineName(desc, number);
    } else if (!desc.Name.empty() || (!desc.Unique && !header_.InternalPrimaryIndex)) {
      Silently([&] { desc.Name.clear(), desc.Unique = true; });
    }

    // In a repair this is the size of the fields left after bad ones were taken out, so the checks
    // below judge the mended list.
    const int sum = ExamineFields(desc, number);
    constexpr char FlagLine[] = "Invalid internal primary index flag in header";
    // Flag and fields contradict each other, and fields that exist win.
    if (primary && header_.InternalPrimaryIndex && sum > 0)
      Found(FlagLine, [&] { header_.InternalPrimaryIndex = false, desc.Unique = true; });
    // No usable key comes from these fields. A secondary index must have at least one, while a
    // primary index without any is dealt with below.
    if (sum > MaxKeySize || (sum == 0 && !primary)) {
      Found(
          "Invalid key size of " + std::to_string(sum) + " for index " + desc.Name, [&] { desc.Remove = true; },
          ", error fixed and index removed");
    } else if (primary && sum == 0) {
      // TakeDefinition keeps the Remove mark set just before it, so VerifyRepairHeader still
      // learns that the primary key was lost.
      if (!header_.InternalPrimaryIndex)
        Found(FlagLine, [&] { header_.InternalPrimaryIndex = desc.Remove = true, TakeDefinition(desc, {}); });
      else if (repair_)
        TakeDefinition(desc, {});  // whatever is left there
    } else {
      // The size tells, too, whether keys are unique. One that becomes so by mistake would cost records.
      if (!primary && desc.Unique && desc.KeySize == sum + 4)
        Found("Invalid unique flag for index " + desc.Name, [&] { desc.Unique = false; });
      // For a string of 10 characters the sum is 12, so a unique index has keys of 12 bytes and
      // any other has 16. Marked unique with 16, the flag is wrong and not the size: a repair has
      // cleared it by now, and 16 is right. A mere check leaves the flag, so the size is reported
      // as well.
      const int key_size = sum + (desc.Unique ? 0 : 4);
      if (desc.KeySize != key_size)
        Found("Invalid key size of " + std::to_string(desc.KeySize) + " for index " + desc.Name,
              [&] { desc.KeySize = static_cast<std::uint16_t>(key_size); });
      ExamineFieldCount(desc);
    }
    ExaminePages(desc);
  }

  // A bad name is mended before it is compared, so the new name is tested for duplicates too.
  void ExamineName(TIndexDesc& desc, int number) {
    const std::string_view name = Trim(desc.Name);
    if (name.empty() || !IsIdentStartChar(name[0]))
      Found("Invalid index name for index " + desc.Name, [&] { desc.Name = ("_" + desc.Name).substr(0, 30); });
    // Only the indexes before this one are asked, so of two equal names the first stays and the
    // second is changed.
    if (IsTaken(desc.Name, number))
      Found("Duplicate index name for index " + desc.Name, [&] {
        // Each attempt starts from this copy. For index 2 with the name byname, it tries _byname,
        // then _2byname, _3byname and so on, until no index before or behind it has the name.
        // Cutting to 30 characters drops the end of the old name and not the number.
        const std::string old = desc.Name;
        desc.Name = ("_" + old).substr(0, 30);
        for (int i = number; IsTaken(desc.Name, number) || IsTaken(desc.Name, header_.IndexCount + 1, number); ++i)
          desc.Name = ("_" + std::to_string(i) + old).substr(0, 30);
      });
  }

  // Whether a secondary index before `number` and behind `from` has that name.
  bool IsTaken(const std::string& name, int number, int from = 0) const {
    // The primary index, number 0, is left out, as it has no name to compare.
    for (int i = from + 1; i < number; ++i)
      if (SameText(Trim(header_.Descs[static_cast<std::size_t>(i)].Name), Trim(name))) return true;
    return false;
  }

  // Returns the size of the fields' part of a key.
  int ExamineFields(TIndexDesc& desc, int number) {
    // Adds up what the fields take in a key while it walks through the slots. In a repair, a field
    // that does not fit is taken out on the way.
    auto& numbers = desc.FieldNumbers;
    int sum = 0;
    for (std::size_t slot = 0; slot < numbers.size();) {
      // Zeros end the list only if nothing else follows: {2, 0, 0} ends at the second slot, while
      // the first 0 of {0, 2} is a bad number.
      const bool end = std::all_of(numbers.begin() + static_cast<std::ptrdiff_t>(slot), numbers.end(),
                                   [](int field) { return field == 0; });
      if (end) break;
      const TFieldDesc* field = numbers[slot] == 0 ? nullptr : table_.FindFieldDescByNumber(numbers[slot]);
      // When the table has no primary key, an unknown field in this slot is taken as a leftover
      // and not reported.
      if (!field && number == PrimaryIndex && header_.InternalPrimaryIndex) break;
      // The text index takes strings and memos, any other index whatever is not a blob.
      const bool fits = field && (number == TextIndex ? field->Type == eftString || field->IsMemo() : !field->IsBlob());
      if (!fits) {
        Found(
            "Invalid field number " + std::to_string(numbers[slot]) + " in index " + desc.Name,
            [&] {
              // Numbers and directions move together, so each field keeps its own: {9, 2} with
              // {true, false} becomes {2, 0} with {false, false}.
              std::move(numbers.begin() + static_cast<std::ptrdiff_t>(slot) + 1, numbers.end(),
                        numbers.begin() + static_cast<std::ptrdiff_t>(slot));
              auto& descending = desc.FieldDescending;
              std::move(descending.begin() + static_cast<std::ptrdiff_t>(slot) + 1, descending.end(),
                        descending.begin() + static_cast<std::ptrdiff_t>(slot));
              numbers.back() = 0;
              descending.back() = false;
            },
            ", error fixed and field removed from index");
        // The next number has moved into this slot, so the same slot is looked at again. This
        // comes to an end, as each removal puts one more 0 at the back.
        if (repair_) continue;
      }
      // One byte comes on top of the value, so a 32-bit number takes 5. In a mere check, a blob
      // that was reported is still counted.
      if (field) sum += GetFieldKeySize(*field) + 1;
      ++slot;
    }
    return sum;
  }

  void ExamineFieldCount(TIndexDesc& desc) {
    // Counts up to the first 0. In a repair ExamineFields has closed the gaps before, so that is
    // the whole list.
    const auto end = std::find(desc.FieldNumbers.begin(), desc.FieldNumbers.end(), 0);
    const auto count = static_cast<int>(end - desc.FieldNumbers.begin());
    if (desc.FieldCount != count)
      Found("Invalid key field count of " + std::to_string(desc.FieldCount) + " for index " + desc.Name,
            [&] { desc.FieldCount = static_cast<std::uint8_t>(count); });
  }

  // A repair builds all indexes anew, which replaces the pointers.
  void ExaminePages(const TIndexDesc& desc) {
    const auto examine = [&](int page_no, const char* which) {
      if (!header_.IsValidPageNo(page_no))
        Found(std::string("Invalid ") + which + " page pointer for index " + desc.Name, [] {});
    };
    examine(desc.RootPage, "root");
    examine(desc.FreePage, "free");
    examine(desc.DataRootPage, "data root");
  }

  // The header in use when called by VerifyRepairHeader, otherwise a copy.
  TIndexHeader& header_;
  const TTableOfFiles& table_;
  const bool repair_;
  const TLog log_;
  bool sound_ = true;
};

}  // namespace

// Takes the values as they are. The count may be anything up to 255, so TakeHeader has to judge it
// before Descs is walked by it.
void TIndexHeader::ReadFrom(const void* stored) {
  const auto* at = static_cast<TConstBytes>(stored);
  ChangeCount = Load<std::int32_t>(at);
  Version = at[8];
  NextPageNo = Load<std::int32_t>(at + 9);
  IndexCount = at[13];
  for (std::size_t i = 0; i < Descs.size(); ++i) {
    Descs[i].ReadFrom(at + DescsOffset + i * IndexDescSize);
    Descs[i].Temporary = false;  // those are never stored
  }
  RecordCount = Load<std::int32_t>(at + 3974);
  InternalPrimaryIndex = at[3978] != 0;
  // The stored mark is ignored, since a header just read agrees with the file.
  Changed = false;
}

void TIndexHeader::WriteTo(void* stored) const {
  auto* at = static_cast<TBytes>(stored);
  // Clears the bytes between the values as well, so equal headers give equal bytes.
  std::memset(at, 0, IndexHeaderSize);
  Store<std::int32_t>(at, ChangeCount);
  at[8] = Version;
  Store<std::int32_t>(at + 9, NextPageNo);
  at[13] = static_cast<std::uint8_t>(IndexCount);
  for (std::size_t i = 0; i < Descs.size(); ++i) Descs[i].WriteTo(at + DescsOffset + i * IndexDescSize);
  Store<std::int32_t>(at + 3974, RecordCount);
  at[3978] = InternalPrimaryIndex;
  at[3979] = Changed;
}

// --- Reading and writing the header --------------------------------------------------------------------------------

TIndexHeader TIndexFile::LoadHeader() {
  // Zeroed for the case that less is read than asked for: with nothing read, the version is 0 and
  // TakeHeader treats the header as old.
  std::uint8_t stored[IndexHeaderSize] = {};
  const bool whole = Read(0, stored, IndexHeaderSize, table_.ForgivesHeaders()) == IndexHeaderSize;
  // A header cut short is left as it is, or the zeros filled in would be turned into other values.
  if (whole && table_.IsEncrypted()) ScrambleData(stored, sizeof stored);
  TIndexHeader header;
  header.ReadFrom(stored);
  return header;
}

// Makes a header the current one. It raises before header_ is touched, so a refused header leaves
// the old one in place.
void TIndexFile::TakeHeader(TIndexHeader header) {
  const bool old = header.Version != TableVersion;
  if (old || header.IndexCount > MaxSecondaryIndexes) {
    if (!table_.ForgivesHeaders()) Raise(old ? ENGINE_OLDVERSION : ENGINE_HEADERCORRUPT);
    // Indexes made of something else would ask for records to be deleted that have the same keys. Only when all but
    // one byte is right is it a header.
    TIndexHeader mended = header;
    mended.Version = TableVersion;
    // If the version was right, the names tell the count: with names in slots 1 and 2 and none in
    // slot 3, it is 2. At the maximum the next slot is not asked, as it belongs to a system index.
    for (int count = 0; !old && count <= MaxSecondaryIndexes; ++count)
      if (count == MaxSecondaryIndexes || mended.Descs[static_cast<std::size_t>(count) + 1].Name.empty()) {
        mended.IndexCount = count;
        break;
      }
    // The count is tested before the exam walks by it. It is still too high here if the version
    // was wrong as well, and then the header is given up.
    if (mended.IndexCount <= MaxSecondaryIndexes && THeaderExam(mended, table_, false, {}).Run()) {
      header = mended;
    } else {
      // Starts over without any index. The Rebuild mark on the system index records that they are
      // lost.
      header = {};
      for (const int i : {DeletedIndex, TextIndex}) SetSystemDefinition(header.Descs[static_cast<std::size_t>(i)], i);
      header.Descs[DeletedIndex].Rebuild = true;
    }
    header.Version = 0;  // for whoever verifies it
  }
  // Temporary indexes exist only in the header in use, so they are carried over, each to its old
  // number or, if fewer indexes were read, behind the last. With a temporary index at 1 and ByName
  // read into slot 1, ByName moves to 2. If all slots are taken, the temporary index is dropped.
  for (int i = 1; i <= header_.IndexCount; ++i) {
    if (!IsTemporary(i) || header.IndexCount == MaxSecondaryIndexes) continue;
    const auto at = header.Descs.begin() + std::min(i, header.IndexCount + 1);
    // Works from the back, since the two ranges overlap.
    std::move_backward(at, header.Descs.begin() + header.IndexCount + 1, header.Descs.begin() + header.IndexCount + 2);
    *at = GetIndexDesc(i);
    ++header.IndexCount;
  }
  // This has to come last, as the loop above still reads temporary indexes from the old header.
  header_ = std::move(header);
}

void TIndexFile::ReadHeader() { TakeHeader(LoadHeader()); }

// Equal counters mean that the file holds no newer header, so what is in memory is kept and false
// is returned.
bool TIndexFile::ReReadHeader() {
  TIndexHeader header = LoadHeader();
  if (header.ChangeCount == header_.ChangeCount) return false;
  TakeHeader(std::move(header));
  return true;
}

bool TIndexFile::WriteHeader(bool force) {
  if (!force && !header_.Changed) return false;
  // Works on a copy, because the numbers of the indexes in the file differ from those in memory
  // once a temporary one is left out.
  TIndexHeader header = header_;
  header.ChangeCount = Successor(header.ChangeCount);
  const int count = header.IndexCount;
  // The others close up: a temporary index at 1 and ByName at 2 become ByName at 1 with a count of
  // 1. They are read from header_, so filling the copy overwrites nothing still needed.
  header.IndexCount = 0;
  for (int i = 1; i <= count; ++i)
    if (!IsTemporary(i)) header.Descs[static_cast<std::size_t>(++header.IndexCount)] = GetIndexDesc(i);
  // Empties the slots behind, where a definition that moved would otherwise be stored twice.
  for (int i = header.IndexCount + 1; i <= MaxSecondaryIndexes; ++i) header.Descs[static_cast<std::size_t>(i)] = {};

  std::uint8_t stored[IndexHeaderSize];
  header.WriteTo(stored);
  if (table_.IsEncrypted()) ScrambleData(stored, sizeof stored);
  Write(0, stored, IndexHeaderSize);
  table_.MarkWritten();
  // Taken over only after the write, so if that raises, the header still counts as changed.
  header_.ChangeCount = header.ChangeCount;
  header_.Changed = false;
  return true;
}

void TIndexFile::MarkHeaderChanged() {
  // The counter moves now and again in WriteHeader, which does no harm, as ReReadHeader asks only
  // whether it differs.
  header_.ChangeCount = Successor(header_.ChangeCount);
  header_.Changed = true;
  table_.MarkWritten();
}

void TIndexFile::CheckHeader() const {
  if (header_.Version != TableVersion) Raise(ENGINE_OLDVERSION);
  // Even a mere check sets the name of the text index, so the exam gets a copy.
  TIndexHeader header = header_;
  if (!THeaderExam(header, table_, false, {}).Run()) Raise(ENGINE_HEADERCORRUPT);
}

// Works on the header in use and mends it unless verify_only is set. The result tells whether it
// was sound at first, so a repair that mended something returns false.
bool TIndexFile::VerifyRepairHeader(TStorageCursor& cursor, bool verify_only) {
  const bool sound =
      THeaderExam(header_, table_, !verify_only, [&](const std::string& line) { cursor.DoRepairLog(line); }).Run();
  if (verify_only) return sound;
  if (GetIndexDesc(PrimaryIndex).Remove) SetLostIndexes(true);
  // Goes from the back, because DeleteIndex moves later definitions down one slot and lowers the
  // count.
  for (int i = header_.IndexCount; i >= 0; --i)
    if (GetIndexDesc(i).Remove) DeleteIndex(i, true);
  // Slot 0 itself stays, and clearing its definition keeps the mark, so the mark is taken off
  // here.
  Desc(PrimaryIndex).Remove = false;
  for (const int i : {DeletedIndex, TextIndex}) SetSystemDefinition(Desc(i), i);
  header_.Changed = true;
  return sound;
}

// --- Definitions ---------------------------------------------------------------------------------------------------

int TIndexFile::FindIndex(std::string_view name) const {
  // Begins with the primary index, whose name is empty, so a blank name finds 0. That is why
  // AddSecondaryIndex asks for more than 0.
  for (int i = 0; i <= header_.IndexCount; ++i)
    if (SameText(Trim(GetIndexDesc(i).Name), Trim(name))) return i;
  return -1;
}

bool TIndexFile::IndexExists(std::string_view name) const { return FindIndex(name) >= 0; }

void TIndexFile::SetInternalPrimaryIndex(bool internal) {
  Set(header_.InternalPrimaryIndex, internal);
  if (!internal) return;
  // The empty definition has a key size of 0, by which SetPrimaryIndex knows that a primary key
  // may be defined.
  TakeDefinition(Desc(PrimaryIndex), {});
  header_.Changed = true;
}

// FieldCount must have been checked against MaxKeyFields before, as the reading of FieldNumbers
// goes by it. Unknown fields pass here, and the exam of the header reports them.
void TIndexFile::CheckKeyFields(const TIndexDesc& desc) const {
  for (int i = 0; i < desc.FieldCount; ++i) {
    const TFieldDesc* field = table_.FindFieldDescByNumber(desc.FieldNumbers[static_cast<std::size_t>(i)]);
    if (field && field->IsBlob()) Raise(ENGINE_SEARCHCOLREQD, field->Name, desc.Name);
  }
}

void TIndexFile::SetPrimaryIndex(const TIndexDesc& desc) {
  if (GetIndexDesc(PrimaryIndex).KeySize != 0) Raise(ENGINE_PRIMARYKEYREDEFINE);
  if (desc.FieldCount > MaxKeyFields) Raise(ENGINE_INDEXLIMIT);
  // A primary index without fields stands for a table that has no primary key.
  if (desc.FieldCount == 0) return SetInternalPrimaryIndex(true);
  CheckKeyFields(desc);
  TIndexDesc& primary = Desc(PrimaryIndex);
  TakeDefinition(primary, desc);
  primary.Name.clear();
  primary.Unique = true;
  primary.Temporary = false;
  header_.InternalPrimaryIndex = false;
  header_.Changed = true;
}

void TIndexFile::AddSecondaryIndex(const TIndexDesc& desc) {
  if (header_.IndexCount >= MaxSecondaryIndexes || desc.FieldCount > MaxKeyFields) Raise(ENGINE_INDEXLIMIT);
  // Cut as it will be stored, so two long names that agree in their first 30 characters are found
  // to be the same.
  const std::string name = desc.Name.substr(0, 30);
  if (Trim(name).empty()) Raise(ENGINE_INDEXNAMEREQUIRED);
  // The name is not trimmed here, so one with a leading blank is refused too.
  if (!IsIdentStartChar(name[0])) Raise(ENGINE_INVALIDINDEXNAME, {}, name);
  if (FindIndex(name) > 0) Raise(ENGINE_INDEXEXISTS, {}, name);
  CheckKeyFields(desc);
  // Comes before the count is raised, so if it raises an error, the definitions are as they were.
  if (desc.Temporary && !temporary_file_) CreateTemporaryFile();
  // Cleared first, because SetIndexDesc keeps the free page, data root page and Remove mark that
  // it finds in the slot.
  Desc(++header_.IndexCount) = {};
  SetIndexDesc(header_.IndexCount, desc);
  KeepTemporaryRoots();
}

void TIndexFile::SetIndexDesc(int index_no, const TIndexDesc& desc) {
  TakeDefinition(Desc(index_no), desc);
  // Once an index with fields is defined again, the indexes no longer count as lost.
  if (index_no < DeletedIndex && desc.FieldCount > 0) SetLostIndexes(false);
  // Of what was given, the text index keeps its fields, while name, key size, compression and
  // flags are replaced by the fixed ones.
  if (index_no == DeletedIndex || index_no == TextIndex) SetSystemDefinition(Desc(index_no), index_no);
  header_.Changed = true;
}

// Key size and field count stay as they are, so the new fields have to agree with both, or
// CheckHeader raises.
void TIndexFile::SetIndexNameAndFields(int index_no, const std::string& name,
                                       const decltype(TIndexDesc::FieldNumbers)& fields) {
  Desc(index_no).Name = name.substr(0, 30);
  Desc(index_no).FieldNumbers = fields;
  header_.Changed = true;
}

// The primary index cannot go away, so deleting it leaves a table without a primary key. For a
// secondary index, nothing happens unless remove is set.
void TIndexFile::DeleteIndex(int index_no, bool remove) {
  if (index_no == PrimaryIndex) return SetInternalPrimaryIndex(true);
  if (!remove) return;
  auto& descs = header_.Descs;
  // Root and free pages move along with each definition, so the indexes behind keep their keys
  // under a number that is one lower.
  std::move(descs.begin() + index_no + 1, descs.begin() + MaxSecondaryIndexes + 1, descs.begin() + index_no);
  descs[MaxSecondaryIndexes] = {};  // or two indexes would share its list of free pages
  --header_.IndexCount;
  header_.Changed = true;
}

void TIndexFile::SetIndexCount(int count) { Set(header_.IndexCount, count); }
void TIndexFile::SetRecordCount(int count) { Set(header_.RecordCount, count); }
// The loss of the indexes is noted in the Rebuild mark of this system index, the same one that
// TakeHeader sets when it gives up a header.
void TIndexFile::SetLostIndexes(bool lost) { Set(Desc(DeletedIndex).Rebuild, lost); }
void TIndexFile::SetRootPageNo(int index_no, int page_no) { Set(Desc(index_no).RootPage, page_no); }
void TIndexFile::SetDataRootPageNo(int index_no, int page_no) { Set(Desc(index_no).DataRootPage, page_no); }
