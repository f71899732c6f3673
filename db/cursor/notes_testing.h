#pragma once

#include "db/cursor/cursor_testing.h"

// The table "Notes", with something of everything that a record operation has to keep in step: an auto-increment field,
// the primary key Number, a unique index ByName, an index ByAge, memos and a full-text index.
class TNotesTest : public TCursorTest {
 protected:
  static TTableDefinition Notes() {
    TTableDefinition notes =
        Define({Field("ID", eftInt32, 0, estAutoInc), Field("Number", eftInt32), Field("Name", eftString, 20),
                Field("Age", eftInt32), Field("Text", eftBlob, 0, estMemo), Field("Picture", eftBlob, 0, estGraphic)},
               Index("", {2}), {Index("ByName", {3}, true), Index("ByAge", {4})});
    notes.Properties.BlobBlockSize = 64;
    notes.Text.FieldCount = 2;
    notes.Text.FieldNumbers = {3, 5};
    return notes;
  }

  static void Write(TLocalCursor& cursor, TTestRow& row, const char* field, const std::string& contents) {
    int size = 0;
    const int number = cursor.GetTableFieldNumber(field);
    ASSERT_EQ(cursor.OpenBlob(number, row.Data(), {.Write = true, .FreeWithRecord = true}, size), ENGINE_NONE);
    ASSERT_EQ(cursor.TruncateBlob(number, row.Data(), 0), ENGINE_NONE);
    ASSERT_EQ(cursor.PutBlob(number, row.Data(), 0, static_cast<int>(contents.size()), contents.data()), ENGINE_NONE);
  }

  static std::string Read(TLocalCursor& cursor, TTestRow& row, const char* field) {
    const int number = cursor.GetTableFieldNumber(field);
    int size = 0, read = 0;
    EXPECT_EQ(cursor.OpenBlob(number, row.Data(), {}, size), ENGINE_NONE);
    std::string contents(static_cast<std::size_t>(size), '\0');
    EXPECT_EQ(cursor.GetBlob(number, row.Data(), 0, size, contents.data(), read), ENGINE_NONE);
    EXPECT_EQ(cursor.FreeBlob(number, row.Data()), ENGINE_NONE);
    return contents;
  }

  static std::string LongText(int number) {
    std::string text;
    for (int i = 0; i < 30; ++i) text += "word" + std::to_string(number * 100 + i) + " ";
    return text;
  }

  static void AppendNote(TLocalCursor& cursor, int number, const std::string& name, bool resync = true) {
    TTestRow row(cursor);
    row.Set("Number", number).Set("Name", name).Set("Age", number % 10);
    Write(cursor, row, "Text", LongText(number));
    Write(cursor, row, "Picture", std::string(100, static_cast<char>(number)));
    cursor.AppendRecord(row.Data(), resync);
  }

  // Finds a record by its primary key, and reads it as for an edit.
  static TTestRow Edit(TLocalCursor& cursor, int number) {
    TTestRow row(cursor);
    cursor.SetIndexName("");
    EXPECT_TRUE(cursor.FindRecord(row.Set("Number", number).Data(), {}, row.Data()));
    EXPECT_EQ(cursor.GetCurrentRecord(row.Data(), true), ENGINE_NONE);
    return row;
  }

  // All that the table holds, in the order of each index. Fails the test when its parts do not fit together.
  static std::string Contents(TLocalCursor& cursor) {
    std::string contents;
    for (const int index_no : {0, 1, 2}) {
      cursor.SwitchToIndex(index_no);
      cursor.SetToBegin();
      contents += "\nIndex " + std::to_string(index_no) + ":";
      for (TTestRow row(cursor); cursor.GetNextRecord(row.Data()) == ENGINE_NONE;) {
        EXPECT_TRUE(cursor.VerifyRecordTextWords(row.Data()));
        contents += " " + std::to_string(row.Identity()) + "/" + std::to_string(row.Int("Number")) + row.Text("Name") +
                    std::to_string(row.Int("Age"));
        if (index_no == 0) contents += Read(cursor, row, "Text") + Read(cursor, row, "Picture");
      }
    }
    cursor.SwitchToIndex(0);
    const TLocalCursor::TReading reading(cursor);
    TKeyBuffer low, high, key;
    for (const int index_no : {DeletedIndex, TextIndex}) {
      const TLocalCursor::TOtherIndex selected(cursor, index_no);
      cursor.SetMinKey(low.data());
      cursor.SetMaxKey(high.data());
      const int count = cursor.FindKeyRange(low.data(), high.data()).Count();
      if (index_no == TextIndex) contents += "\nWords: " + std::to_string(count);
      if (index_no == TextIndex) continue;
      EXPECT_EQ(count, cursor.GetPhysicalRecordCount());
      for (int number = 1; number <= cursor.GetPhysicalRecordCount(); ++number) {
        TLocalCursor::BuildSystemKey(cursor.ReadRecord(number)->Data(), key.data());
        EXPECT_TRUE(cursor.KeyExists(key.data(), number)) << number;
      }
    }
    return contents + "\nRecords: " + std::to_string(cursor.GetTableRecordCount());
  }
};
