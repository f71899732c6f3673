#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "db/cursor/notes_testing.h"
#include "db/storage/physical_file.h"

// For operations that change a whole table: all of "Notes", and what is left of it when they are stopped.
class TWholeTableTest : public TNotesTest {
 protected:
  TWholeTableTest() {
    std::filesystem::create_directory(folder.Native + "work");
    session.SetPrivateDir(folder.Path + "work");
  }
  ~TWholeTableTest() override { SetWriteHook({}); }

  // Ten of them, with gaps in the file.
  void CreateNotes(int last = 12, const std::string& name = "Notes") {
    Create(Notes(), name);
    const auto notes = Open(name);
    for (int i = 1; i <= last; ++i) AppendNote(*notes, i, "Note" + std::to_string(i));
    for (const int gone : {7, 4}) {
      TTestRow row = Edit(*notes, gone);
      notes->DeleteRecord(row.Data(), true);
    }
  }

  std::unique_ptr<TLocalCursor> Closed(const std::string& name = "Notes") {
    auto cursor = std::make_unique<TLocalCursor>(database);
    cursor->SetTableName(name);
    cursor->SetExclusive(true);
    return cursor;
  }

  // What the table is now, as its design for another one.
  TTableDesign DesignOf(const std::string& name = "Notes") {
    const auto cursor = Open(name);
    TTableDesign design;
    design.Properties = cursor->GetTableProperties();
    for (int i = 1; i <= cursor->GetFieldCount(); ++i) design.Fields.push_back(cursor->GetTableFieldDesc(i));
    design.AllowNoPrimaryKey = true;
    design.Primary = cursor->GetIndexDesc(PrimaryIndex);
    for (int i = 1; i <= cursor->GetIndexCount(); ++i) design.Secondary.push_back(cursor->GetIndexDesc(i));
    design.Text = cursor->GetIndexDesc(TextIndex);
    return design;
  }

  // All that it holds. Fails the test when its parts do not fit together.
  std::string ContentsNow(const std::string& name = "Notes") {
    Verify(name);
    const auto cursor = Open(name);
    const std::string contents = Contents(*cursor);
    const auto texts = contents.find("\nIndex 1:"), words = contents.find("\nWords:");  // long ones stand before it
    return std::to_string(std::hash<std::string>()(contents.substr(0, texts))) + contents.substr(texts, words - texts) +
           "\nWords: " + std::to_string(CountWords(*cursor));
  }

  bool NoWorkIsLeft();  // in the session's private folder
  static int CountWords(TLocalCursor& cursor);

  // Runs an operation again and again on the tables as they are now: killed at each of its writes, refused each of
  // them, and refused all from some of them on: every `full_step`th. `check` sees what each leaves behind.
  void StopEverywhere(const std::function<void()>& operation, const std::function<void(const std::string&)>& check,
                      int full_step = 3);
};
