// A bad disk has spoilt a part of the book that no start looks at. Whoever meets it is led to the repair, wherever that
// is.
#include <gtest/gtest.h>

#include "app/app_testing.h"
#include "app/common/data_module.h"
#include "app/journal/journal.h"
#include "app/shows/show_editor.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "db/values/engine_error.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"

namespace {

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
  Finish();
  const std::string file = folder + "Data/Journal.BLB";
  WriteFile(file, ReadFile(file).replace(512, 512, 512, '\xEE'));
  Start();
  Click(*MainForm->JournalBtn);
  Settle();
  EXPECT_EQ(JournalForm->RichEdit->Text(), "(" + Words("Journal") + ")");
  ExpectMessage(Words("Journal"));
  Click(*JournalForm->EditBtn);
  EXPECT_EQ(DataModule1->JournalTable->State(), dsBrowse) << "she has not begun to write";
  EXPECT_TRUE(JournalForm->ExitBtn->Enabled());
}

TEST_F(Damage, OfAnIndex) {
  Restart();
  DataModule1->JournalTable->BeforePost = DataModule1->HorsesTable->BeforePost = &Damage::RefuseRow;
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
  ExpectMessage(Words("Journal"));
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star won. And Luna.") << "it can be copied";
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
}

// Save leads to the repair, and that back to Save, with every word.
TEST_F(Damage, ThatKeepsAnEntryFromBeingSaved) {
  Restart();
  TmeEngineTable& pages = *DataModule1->JournalTable;
  pages.BeforePost = &Damage::RefuseRow;
  pages.AfterOpen = [](TDataSet* repaired) { repaired->BeforePost = {}; };
  Click(*MainForm->JournalBtn);
  Click(*JournalForm->EditBtn);
  TypeText(" And Luna.");
  ExpectMessage(txRepairData, mbYes);
  ExpectMessage(txSaveOrCancel);
  Choose("Utility", "Repair Data");
  ExpectMessage(Words("Journal"));
  Click(*JournalForm->SaveBtn);

  ExpectMessage(txRepairData, mbYes);
  ExpectMessage(txRepairComplete);
  ExpectMessage(txEntryUnsaved);
  Choose("Utility", "Repair Data");
  Settle();
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(pages.State(), dsBrowse);
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star won. And Luna.");
}

// The visit editor keeps the menus out of reach.
TEST_F(Damage, ThatKeepsAVisitFromBeingSaved) {
  for (const char* list : {"Horses", "Classes", "Shows"}) {
    const TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("DudidData");
    table->SetTableName(list);
    table->Open();
    table->Insert();
    table->Fields()[0]->SetAsString("Star");
    table->Post();
  }
  Restart();
  DataModule1->NewVisit(EncodeDate(2005, 6, 1), 1);
  Insert(*DataModule1->VisitResultsTable, "ClassNum;DudidNum", {1, 1});
  DataModule1->SaveVisit();
  TmeEngineTable& results = *DataModule1->ResultsTable;
  results.BeforePost = &Damage::RefuseRow;
  results.AfterOpen = [](TDataSet* repaired) { repaired->BeforePost = {}; };
  Click(*MainForm->ShowBtn);
  const auto save = [](TCustomForm& form) { Click(*dynamic_cast<TEditShowForm&>(form).OkBtn); };
  AnswerModal([&](TCustomForm& form) {
    Insert(*DataModule1->VisitResultsTable, "ClassNum;DudidNum", {1, 1});
    ExpectMessage(Words("Results"));
    save(form);
  });
  Click(*ShowResultsForm->EditBtn);
  EXPECT_EQ(results.RecordCount(), 1);

  ExpectMessage(txRepairData, mbYes);
  ExpectMessage(txRepairComplete);
  ExpectMessage(Format(LoadStr(txVisitUnsaved), "Star, 6/1/2005"));
  AnswerModal(save);
  Choose("Utility", "Repair Data");
  Settle();
  EXPECT_EQ(results.RecordCount(), 2);
}

// The next repair would find nothing any more.
TEST_F(Damage, IsToldWhereAnotherTableCannotBeWritten) {
  Finish();
  const std::string file = folder + "Data/Journal.BLB";
  WriteFile(file, ReadFile(file).replace(512, 512, 512, '\xEE'));
  Start();
  DataModule1->UserCostsTable->BeforeOpen = [](TDataSet*) { DatabaseError("The disk is full."); };
  ExpectMessage(txRepairData, mbYes);
  AnswerModal([](TCustomForm& form) {
    auto& box = dynamic_cast<TMsgForm&>(form);
    EXPECT_TRUE(box.MsgLabel->Caption().starts_with(Format(LoadStr(txTablesCut), "Journal")))
        << box.MsgLabel->Caption();
    Click(*box.OkBtn);
  });
  Choose("Utility", "Repair Data");
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{"The disk is full."});
  DataModule1->UserCostsTable->BeforeOpen = {};
  DataModule1->OpenAllTables();
}

}  // namespace
