/*
 * Makes a real table in a temporary folder for tests, fills and changes it, and checks that its
 * files agree. Each change runs in Change, which takes the write lock, acts, flushes and unlocks.
 * A note's text follows from its number and version alone, so Read can tell from the files what
 * each should hold, and returns the versions it found for the test to compare. TNotes is itself
 * the cursor that the table's files ask for.
 */
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <string>

#include "db/storage/data_table.h"
#include "db/values/bytes.h"
#include "db/values/engine_error.h"
#include "db/values/key_encoding.h"

// A folder of its own for tables, gone at the end. In memory, where a flush costs nothing, if there is such a place.
struct TTestFolder : TStorageDirectory {
  TTestFolder() {
    std::string made = (std::filesystem::exists("/dev/shm") ? "/dev/shm" : "/tmp") + std::string("/table_XXXXXX");
    // Replaces the X's in place with a unique ending and creates the folder, so the string has to
    // be writable.
    if (!mkdtemp(made.data())) throw Exception("No folder for tables");
    Native = made + "/";
    // The same folder twice: Native with slashes for the file system calls here, Path with
    // backslashes as GetPath promises.
    Path = Native;
    std::replace(Path.begin(), Path.end(), '/', '\\');
  }
  ~TTestFolder() override { std::filesystem::remove_all(Native); }

  const std::string& GetPath() const override { return Path; }
  const std::string& GetName() const override { return Path; }
  const TStorageSettings& Settings() const override { return Values; }
  std::string GetPrivateDir() const override { return Path; }

  std::string Native, Path;
  TStorageSettings Values;
};

// A table of notes by number, with an index and a BLOB each, and what a cursor does to change and check it.
class TNotes : TStorageCursor {
 public:
  explicit TNotes(TTestFolder& folder, const std::string& name = "Notes") : Table(folder) { Table.SetTableName(name); }

  static TTableDefinition Definition() {
    TTableDefinition definition;
    definition.Fields = {Field(1, "Number", eftInt32, 0, NumberAt), Field(2, "Name", eftString, 20, NameAt),
                         Field(3, "Text", eftBlob, 0, TextAt)};
    definition.Fields[2].SubType = estMemo;
    definition.Properties.BlobBlockSize = 128;
    definition.Primary.Unique = true;
    definition.Primary.FieldCount = 1;
    definition.Primary.FieldNumbers[0] = 1;
    definition.Primary.KeySize = KeySize;
    return definition;
  }

  void Create() { Table.CreateTable(Definition()); }

  // Long, and different for each number and version.
  static std::string TextOf(int number, int version) {
    std::string text;
    // From 20 to 380 pieces, so that texts differ in how many blocks they need. Note 7 has 20
    // pieces, note 8 has 80, and note 8 in version 2 repeats the number 250.
    for (int i = 0; i < 20 + number % 7 * 60; ++i) text += std::to_string(number * 31 + version) + " ";
    return text;
  }

  void Append(int number, int version = 0) {
    Change([&] {
      TRecordPin record = Table.Data().AllocRecord(*this, true);
      record->Initialize(Table.Data().NextAutoInc());
      Store<std::int32_t>(record->Data() + NumberAt + 1, number);
      Table.Index().AddKey(*this, Key(number).data(), record->GetNumber());
      // The count is kept apart from the keys, so each change has to adjust it; Read compares it
      // with the records it finds.
      Table.Index().IncRecordCount();
      WriteText(*record, number, version);
    });
  }
  void Modify(int number, int version) {
    Change([&] {
      TRecordPin record = Find(number);
      // The number stays, and with it the key, so the index needs no change.
      WriteText(*record, number, version);
    });
  }
  void Delete(int number) {
    Change([&] {
      // Found through the index, so this has to come before the key is removed.
      TRecordPin record = Find(number);
      Table.Index().RemoveKey(*this, Key(number).data());
      Table.Index().DecRecordCount();
      // The record holds the way to the text's blocks, so they are freed before the record is.
      TBlobBuffer text = TextIn(*record);
      text.FreeBlocks();
      Table.Data().FreeRecord(*record, true);
    });
  }

  // The version of each note. Fails the test when the files do not fit together.
  std::map<int, int> Read() {
    std::map<int, int> notes;
    Table.ReadLock();
    Table.CheckHeaders();
    const auto ok = Table.VerifyRepairHeaders(*this, true);
    EXPECT_TRUE(ok.Data && ok.Index && ok.Blob) << log_;
    // Goes through the file by place and not through the index, so a record that the index has
    // lost is noticed too.
    for (int i = 1; i <= Table.Data().GetPhysicalRecordCount(); ++i) {
      TRecordPin record = Table.Data().ReadRecord(*this, i);
      if (record->GetDeleted()) continue;
      const int number = Load<std::int32_t>(record->Data() + NumberAt + 1);
      // The version is stored as four raw bytes in the field for the name, not as text.
      const int version = Load<std::int32_t>(record->Data() + NameAt + 1);
      // The key has to lead back to this very record, not just to one with the same number.
      EXPECT_EQ(FindRecordNo(number), i);
      TBlobBuffer text = TextIn(*record);
      std::int32_t first = text.FirstBlock;
      EXPECT_TRUE(Table.Blob().VerifyRepairBlobs(*this, true, false, i, text.ChangeNo, first)) << log_;
      text.ReadData();
      EXPECT_EQ(text.Data, TextOf(number, version));
      EXPECT_TRUE(notes.emplace(number, version).second) << number << " is there twice";
    }
    EXPECT_EQ(Table.Index().GetRecordCount(), static_cast<int>(notes.size()));
    Table.ReadUnlock();
    return notes;
  }

  TDataTable Table;

 private:
  // Offsets in the record. Values start one byte behind them, so Number takes 1 + 4 bytes and Name
  // begins 5 further on; Text begins 22 behind Name.
  static constexpr int KeySize = 5, NumberAt = RecordHeaderSize, NameAt = NumberAt + 5, TextAt = NameAt + 22;

  static TFieldDesc Field(int number, const char* name, EngineFieldType type, int size, int offset) {
    TFieldDesc field;
    field.Number = number;
    field.Name = name;
    field.Type = type;
    field.Size = static_cast<std::uint8_t>(size);
    field.Offset = static_cast<std::uint16_t>(offset);
    SetFieldDataSize(field);
    return field;
  }

  // A leading 1, then the number with its highest byte first, so that comparing bytes puts numbers
  // from 0 up in their order. 258 becomes 1, 0, 0, 1, 2.
  static std::array<std::uint8_t, KeySize> Key(int number) {
    const auto n = static_cast<std::uint32_t>(number);
    return {1, static_cast<std::uint8_t>(n >> 24), static_cast<std::uint8_t>(n >> 16),
            static_cast<std::uint8_t>(n >> 8), static_cast<std::uint8_t>(n)};
  }

  template <class TAction>
  void Change(const TAction& action) {
    // Unlocks on every way out, also when the action or the flush throws, so that a failed change
    // doesn't block the next one.
    struct TUnlock {
      TDataTable& table;
      ~TUnlock() { table.WriteUnlock(); }
    } unlock{Table};
    Table.WriteLock();
    action();
    // Still under the write lock, since the guard unlocks only on leaving: readers don't get in
    // between the files' writes.
    Table.FlushBuffers({.DataHeader = true, .IndexHeader = true, .BlobHeader = true});
  }

  int FindRecordNo(int number) {
    const auto key = Key(number);
    const TLeafEntry at = Table.Index().FindLeaf(*this, [&](const TPage& page, int& entry, int& position) {
      return page.FindKey(*this, key.data(), entry, position);
    });
    // 0 when no entry has exactly this key. FindLeaf may also stop at a neighbour, which Equal
    // tells apart.
    return at && at.Equal ? at.Page->GetKeyPointer(at.Entry) : 0;
  }
  // The note has to exist: for a missing one this would ask for record 0.
  TRecordPin Find(int number) { return Table.Data().ReadRecord(*this, FindRecordNo(number)); }

  TBlobBuffer TextIn(TRecord& record) {
    TBlobBuffer text(Table.Blob(), *this);
    // The block number and the change number stand side by side, 4 bytes each, just as WriteText
    // stores them.
    text.FirstBlock = Load<std::int32_t>(record.Data() + TextAt + 1);
    text.ChangeNo = Load<std::int32_t>(record.Data() + TextAt + 5);
    return text;
  }

  void WriteText(TRecord& record, int number, int version) {
    TBlobBuffer text = TextIn(record);
    text.ChangeNo = Table.Data().NextBlobChangeNo();
    text.Data = TextOf(number, version);
    text.WriteData();
    Store<std::int32_t>(record.Data() + NameAt + 1, version);
    // Taken from the buffer only after WriteData, because a new text gets its first block there.
    Store<std::int32_t>(record.Data() + TextAt + 1, text.FirstBlock);
    Store<std::int32_t>(record.Data() + TextAt + 5, text.ChangeNo);
    record.MarkDirty();
  }

  int GetIndexNo() const override { return PrimaryIndex; }
  int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const override {
    return CompareKeyBytes(a, b, size, false);
  }
  bool ReadLock() override { return Table.ReadLock(); }
  int CountAdjacentRecords(bool, int most) override { return most; }
  void DoRepairLog(const std::string& line) override { log_ += line + "\n"; }

  std::string log_;
};
