/*
 * Runs SQL text for a test and turns the results into strings, so that whole result sets can be
 * compared. Query prepares the shared statement and Again executes it once more with other
 * parameters, while Run takes a new statement for each script. Rows are read by RowsOf, which
 * walks a cursor from its beginning and has ShowField write each value.
 */
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "db/cursor/cursor_testing.h"
#include "db/expression/expression_testing.h"
#include "db/sql/local_statement.h"

// Runs statements on tables of a folder of its own.
class TExecutionTest : public TCursorTest {
 protected:
  using TRows = std::vector<std::string>;
  using TValues = std::vector<TExpValue>;

  // Keeps what Query prepared last, so Again needs a Query before it; Run leaves it alone.
  TLocalStatement statement{database};

  static TExpValue Int(int value) { return {.Type = eftInt32, .Integer = value}; }
  static TExpValue Text(std::string_view value) { return {.Type = eftString, .Text = value}; }

  // The number of rows that the script has changed.
  int Run(std::string_view sql, const TValues& parameters = {}) {
    TLocalStatement changes(database);
    changes.Prepare(sql);
    changes.Execute(parameters);
    return changes.RowsAffected;
  }
  void RunAll(std::initializer_list<const char*> scripts) {
    for (const char* sql : scripts) Run(sql);
  }

  // "1|Smith|NULL", a text for each row from the first one on.
  static TRows RowsOf(TLocalCursor& cursor) {
    TRows rows;
    std::vector<std::uint8_t> record(static_cast<std::size_t>(cursor.GetRecordBufferSize()));
    cursor.SetToBegin();
    // Any result but ENGINE_NONE ends the walk, so a cursor without records gives an empty list.
    while (cursor.GetNextRecord(record.data()) == ENGINE_NONE) {
      std::string& row = rows.emplace_back();
      for (int i = 1; i <= cursor.GetFieldCount(); ++i) {
        if (i > 1) row += "|";
        row += ShowField(cursor, i, record.data());
      }
    }
    return rows;
  }
  TRows Query(std::string_view sql, const TValues& parameters = {}) {
    statement.Prepare(sql);
    return RowsOf(*statement.Execute(parameters));
  }
  TRows Again(const TValues& parameters = {}) { return RowsOf(*statement.Execute(parameters)); }

  static TRows Captions(const TLocalCursor& cursor) {
    TRows names;
    for (int i = 1; i <= cursor.GetFieldCount(); ++i) names.push_back(cursor.GetFieldDesc(i).Name);
    return names;
  }

  std::string MessageOfRun(std::string_view sql) {
    return MessageOf([&] { Run(sql); });
  }

 private:
  static std::string ShowField(TLocalCursor& cursor, int field_no, std::uint8_t* record) {
    const TFieldDesc& field = cursor.GetFieldDesc(field_no);
    TValueBuffer value{};
    // NULL is decided before the type is looked at, so a BLOB without a value is not opened.
    if (!cursor.GetFieldValue(field_no, record, value.data())) return "NULL";
    if (field.IsBlob()) {
      int size = 0, read = 0;
      // OpenBlob reports the size that the string must have before GetBlob fills it; FreeBlob ends
      // what OpenBlob began.
      cursor.OpenBlob(field_no, record, {}, size);
      std::string contents(static_cast<std::size_t>(size), ' ');
      cursor.GetBlob(field_no, record, 0, size, contents.data(), read);
      cursor.FreeBlob(field_no, record);
      return contents;
    }
    const TExpValue shown = LoadExpValue(field.Type, field.SubType, field.Decimals, value.data(), field.DataSize);
    return shown.IsText() ? std::string(shown.Text) : Show(shown);
  }
};
