// A bad disk has spoilt a part of the book that no start looks at. Whoever meets it is led to the repair, wherever that
// is.
#include <gtest/gtest.h>

#include "app/app_testing.h"
#include "app/common/data_module.h"
#include "app/journal/journal.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "db/values/engine_error.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"

namespace {

// A book with one rider, Anna, who gets the number 1, and one page of her journal. The tests then
// spoil a file or let a table's event raise the error that the engine would.
struct Damage : TProgramTest {
  void SetUp() override {
    Start();
    Insert(*DataModule1->UserTable, "User;WantPassword", {"Anna", false});
    Insert(*DataModule1->JournalTable, "UserNum;Date;Memo", {1, TVariant::OfDate(EncodeDate(2004, 6, 1)), "Star won."});
  }
  static void Insert(TDataSet& table, std::string_view fields, const TVariants& values) {
    table.Insert();
    table.SetFieldValues(fields, values);
    table.Post();
  }
  static std::string Words(const char* table) { return Format(LoadStr(txTableDamaged), table); }

  // Its index is broken at a place that only writing needs.
  static void RefuseRow(TDataSet* table) {
    RaiseTableError(ENGINE_INDEXCORRUPT, dynamic_cast<TmeEngineTable&>(*table).TableName(), "");
  }
};

TEST_F(Damage, OfAText) {
  // The program must have closed its tables before the file is changed under it.
  Finish();
  const std::string file = folder + "Data/Journal.BLB";
  // Puts 512 other bytes in the place of bytes 512 to 1023. A file of at least 1024 bytes keeps
  // its length, so the damage shows when the text is read.
  WriteFile(file, ReadFile(file).replace(512, 512, 512, '\xEE'));
  Start();
  Click(*MainForm->JournalBtn);
  Settle();
  // The notice stands where the text would be, and the window opens nevertheless.
  EXPECT_EQ(JournalForm->RichEdit->Text(), "(" + Words("Journal") + ")");
}

TEST_F(Damage, OfAnIndex) {
  Restart();
  // Raising before the post means that no row is stored, while reading goes on as usual.
  DataModule1->JournalTable->BeforePost = DataModule1->HorsesTable->BeforePost = &Damage::RefuseRow;
  // Set up before the menu is chosen, because Choose does not come back while the modal window is
  // open. In the same way the message is expected before the key that causes it.
  AnswerModal([](TCustomForm&) {
    TypeKey('N', {ssAlt});
    TypeText("Luna");
    ExpectMessage(Words("Horses"));
    TypeKey(VK_RETURN);
    TypeKey(VK_ESCAPE);
    TypeKey(VK_ESCAPE);
  });
  Choose("Utility", "Horses");

  Click(*MainForm->JournalBtn);
  Click(*JournalForm->EditBtn);
  TypeText(" And Luna.");
  Click(*JournalForm->SaveBtn);
  // The journal's failure arrives as an error of the program, not as a message that the window
  // answers.
  EXPECT_EQ(TakeErrors(), std::vector{Words("Journal")});
  // From here on the table takes rows again. The repair and the last save need that.
  DataModule1->JournalTable->BeforePost = {};
  ExpectMessage(txRepairData, mbYes);
  ExpectMessage(txRepairComplete);
  Choose("Utility", "Repair Data");
  ExpectMessage(txUnsaved);
  Click(*MainForm->JournalBtn);
  Settle();
  // The words that could not be saved have outlived the repair.
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star won. And Luna.");
  Click(*JournalForm->SaveBtn);
}

// The next repair would find nothing any more.
TEST_F(Damage, IsToldWhereAnotherTableCannotBeWritten) {
  Finish();
  const std::string file = folder + "Data/Journal.BLB";
  WriteFile(file, ReadFile(file).replace(512, 512, 512, '\xEE'));
  Start();
  // The journal can be repaired but UserCosts cannot be opened, so the repair has a loss to tell
  // and a failure to report.
  DataModule1->UserCostsTable->BeforeOpen = [](TDataSet*) { RaiseTableError(ENGINE_WRITEERR, "UserCosts", ""); };
  ExpectMessage(txRepairData, mbYes);
  AnswerModal([](TCustomForm& form) {
    auto& box = dynamic_cast<TMsgForm&>(form);
    // The loss in Journal must be told although the repair did not get through; the text may go on
    // after these words.
    EXPECT_TRUE(box.MsgLabel->Caption().starts_with(Format(LoadStr(txTablesCut), "Journal")))
        << box.MsgLabel->Caption();
    Click(*box.OkBtn);
  });
  Choose("Utility", "Repair Data");
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{Format(LoadStr(txNotWritten), folder + "Data/")});
  // The event has to go first, since it raises whenever UserCostsTable is opened.
  DataModule1->UserCostsTable->BeforeOpen = {};
  DataModule1->OpenAllTables();
}

}  // namespace
