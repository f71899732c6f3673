/*
 * Lets a test declare a table in one expression, fill record buffers by field name and read back
 * what a cursor shows. Field and Index give bare descriptions, and Define completes them with
 * numbers, offsets and key sizes before the fixture creates the table. A row takes its buffer size
 * and field layout from an open cursor, so the table comes first, then the cursor, then the row.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "db/cursor/local_cursor.h"
#include "db/storage/table_testing.h"
#include "db/values/errors_testing.h"

// Tables for tests of cursors: in a folder of their own, with definitions as short as can be.

inline TFieldDesc Field(const char* name, EngineFieldType type, int size = 0, EngineFieldSubType subtype = estNone) {
  TFieldDesc field;
  field.Name = name;
  field.Type = type;
  field.SubType = subtype;
  field.Size = static_cast<std::uint8_t>(size);
  SetFieldDataSize(field);
  return field;
}

// Field numbers count from 1, as Define looks up field n at fields[n - 1]. KeySize is left for
// Define to work out.
inline TIndexDesc Index(const char* name, std::initializer_list<int> fields, bool unique = false) {
  TIndexDesc index;
  index.Name = name;
  index.Unique = unique;
  for (const int field : fields) index.FieldNumbers[index.FieldCount++] = static_cast<std::uint16_t>(field);
  return index;
}

// Numbers the fields and lays them out.
inline TTableDefinition Define(std::vector<TFieldDesc> fields, TIndexDesc primary,
                               std::vector<TIndexDesc> secondary = {}) {
  int offset = RecordHeaderSize, number = 0;
  for (TFieldDesc& field : fields) {
    field.Number = ++number;
    // A normal field takes one null flag byte and its data, so after 4 bytes of data at
    // RecordHeaderSize the next field starts at RecordHeaderSize + 5. An auto-increment field lies
    // at AutoIncOffset instead, has no flag and uses up no room here.
    field.Offset = static_cast<std::uint16_t>(field.IsAutoInc() ? AutoIncOffset : offset);
    if (!field.IsAutoInc()) offset += field.DataSize + 1;
  }
  primary.Unique = true;
  // Each key field adds one byte to its own key size, and an index that is not unique adds 4 to
  // the whole. Fields of 4 and 20 key bytes give 26, or 30 without Unique. This reads fields, so
  // it must run before they are moved into the definition.
  const auto set_size = [&](TIndexDesc& index) {
    int size = 0;
    for (int i = 0; i < index.FieldCount; ++i)
      size += GetFieldKeySize(fields[index.FieldNumbers[static_cast<std::size_t>(i)] - 1u]) + 1;
    index.KeySize = static_cast<std::uint16_t>(size + (index.Unique ? 0 : 4));
  };
  if (primary.FieldCount > 0) set_size(primary);
  for (TIndexDesc& index : secondary) set_size(index);
  TTableDefinition definition;
  definition.Fields = std::move(fields);
  definition.Primary = primary;
  definition.Secondary = std::move(secondary);
  return definition;
}

// A record buffer of a cursor, by the names of the table's fields.
class TTestRow {
 public:
  // The buffer starts zeroed, so a field with a flag byte begins as null. The row keeps a pointer
  // to the cursor, which must outlive it.
  explicit TTestRow(const TLocalCursor& cursor)
      : cursor_(&cursor), data_(static_cast<std::size_t>(cursor.GetRecordBufferSize())) {}

  std::uint8_t* Data() { return data_.data(); }

  TTestRow& Set(const char* field, int value) {
    StoreExpValue({.Type = Desc(field).Type, .Integer = value, .Float = static_cast<double>(value)}, Place(field));
    return *this;
  }
  TTestRow& Set(const char* field, const std::string& value) {
    // Zeroes the whole field first, so that Text, which reads up to the first zero byte, meets no
    // remains of a longer value. The value has to fit into DataSize with a zero behind it.
    std::memset(Place(field), 0, Desc(field).DataSize);
    std::memcpy(Place(field), value.data(), value.size());
    return *this;
  }
  int Int(const char* field) const {
    const TFieldDesc& desc = Desc(field);
    return static_cast<int>(LoadExpValue(desc.Type, desc.SubType, 0, ValueOf(desc), desc.DataSize).Integer);
  }
  std::string Text(const char* field) const { return reinterpret_cast<const char*>(ValueOf(Desc(field))); }
  bool IsNull(const char* field) const { return data_[Desc(field).Offset] == 0; }
  int Identity() const { return record::Identity(data_.data()); }

 private:
  const TFieldDesc& Desc(const char* field) const { return *cursor_->Table().Data().FindFieldDescByName(field); }
  // The negated bool adds 1 to step over the null flag, and 0 for an auto-increment field, which
  // has none.
  const std::uint8_t* ValueOf(const TFieldDesc& desc) const { return &data_[desc.Offset + !desc.IsAutoInc()]; }
  // Marks the field as not null before handing out the place of its value. It counts on a flag
  // byte, so it is not for auto-increment fields.
  std::uint8_t* Place(const char* field) {
    data_[Desc(field).Offset] = 1;
    return &data_[Desc(field).Offset + 1u];
  }

  const TLocalCursor* cursor_;
  std::vector<std::uint8_t> data_;
};

class TCursorTest : public ::testing::Test {
 protected:
  // The table "Horses": Number (the primary key), Name, Age; indexes ByName and ByAge.
  static TTableDefinition Horses() {
    return Define({Field("Number", eftInt32), Field("Name", eftString, 20), Field("Age", eftInt32)}, Index("", {1}),
                  {Index("ByName", {2}), Index("ByAge", {3})});
  }

  void Create(const TTableDefinition& definition, const std::string& name = "Horses") {
    database->CreateTable(name, {}, definition);
  }

  std::unique_ptr<TLocalCursor> Open(const std::string& name = "Horses",
                                     const std::function<void(TLocalCursor&)>& set = {}) {
    auto cursor = std::make_unique<TLocalCursor>(database);
    cursor->SetTableName(name);
    // Runs before OpenCursor, for settings that have to be in place when the table is opened.
    if (set) set(*cursor);
    cursor->OpenCursor();
    return cursor;
  }

  static void Append(TLocalCursor& cursor, int number, const std::string& name, int age, bool resync = true) {
    TTestRow row(cursor);
    row.Set("Number", number).Set("Name", name).Set("Age", age);
    cursor.AppendRecord(row.Data(), resync);
  }

  // The Numbers that it shows, from where it stands or from the first one on.
  static std::vector<int> Rest(TLocalCursor& cursor) {
    std::vector<int> numbers;
    // Any result but ENGINE_NONE ends the list, an error as well as the end of the table.
    for (TTestRow row(cursor); cursor.GetNextRecord(row.Data()) == ENGINE_NONE;) numbers.push_back(row.Int("Number"));
    return numbers;
  }
  static std::vector<int> Numbers(TLocalCursor& cursor) {
    cursor.SetToBegin();
    return Rest(cursor);
  }

  // Looks through a whole table, which nobody has open. What it finds fails the test.
  void Verify(const std::string& name) {
    TLocalCursor check(database);
    check.SetTableName(name);
    check.SetExclusive(true);
    std::string findings;
    check.OnRepairLog = [&](TDataCursor&, const std::string& line) { findings += line + "\n"; };
    EXPECT_TRUE(check.VerifyRepairTable(true, false, false)) << findings;
  }

  // The order of these members matters: database is opened through session on the folder's path,
  // and destruction runs backwards, so the folder goes last.
  TTestFolder folder;
  TDataSession session;
  std::shared_ptr<TLocalDirectory> database = session.OpenDatabase("", folder.Path);
};
