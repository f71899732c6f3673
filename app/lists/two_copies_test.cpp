// A window stands open here while somebody works on the same book in another copy of the program.
#include <atomic>

#include "app/app_testing.h"
#include "app/book/book_testing.h"
#include "app/common/settings.h"
#include "db/cursor/processes_testing.h"

namespace {

struct TwoCopies : TProgramTest {
  using TWork = std::function<void(TTestBook&)>;

  void SetUp() override {
    Start();
    TDataModule1& book = *DataModule1;
    for (const char* name : {"Anna", "Bob"}) Insert(*book.UserTable, {{"User", name}, {"WantPassword", false}});
    for (const char* name : {"Luna", "Star"}) Insert(*book.HorsesTable, {{"Dudid", name}, {"UsedNum", 0}});
    Insert(*book.ClassTable, {{"Class", "Barrels"}, {"UsedNum", 0}});
    Insert(*book.ShowTable, {{"Show", "Spring Fair"}, {"UsedNum", 0}});
  }
  static void Insert(TDataSet& table, const TTestBook::TValues& values) { TTestBook::Insert(table, values); }

  // What is done there while a window stands open here. Nobody is kept waiting.
  struct TOther {
    // The work starts in the constructor but waits for the flag in shared memory, through which
    // the two processes speak. The flag is declared before the worker because members are made in
    // that order.
    explicit TOther(const TWork& work)
        : worker([&] {
            while (!*begins) usleep(1000);
            TTestBook& mother = *new TTestBook(DataDir);
            mother.UserTable->FindKey({"Anna"});
            work(mother);
          }) {}
    // Lets the other copy go and waits until it is done, so that its change is stored before the
    // window here goes on.
    void Works() {
      *begins = true;
      EXPECT_TRUE(worker.Wait());
    }
    TSharedMemory<std::atomic<bool>> begins;
    TWorker worker;
  };
  std::unique_ptr<TOther> Begin(const TWork& there) {
    Finish();  // another process has no tables of this one
    // Made between Finish and Start, the other process begins without open tables and waits until
    // Works is called.
    auto other = std::make_unique<TOther>(there);
    Start();
    Choose("Users", "Anna");
    return other;
  }
  static void Rename(TmeEngineTable& table, const char* field, const char* name) {
    table.Edit();
    table.FieldByName(field).SetAsString(name);
    table.Post();
  }

  static std::string Horses() {
    TmeEngineTable& horses = *DataModule1->HorsesTable;
    // Reads again what the other copy has written.
    horses.Refresh();
    std::string all;
    for (horses.First(); !horses.Eof(); horses.Next())
      all += horses.FieldByName("Dudid").AsString() + " " + horses.FieldByName("UsedNum").AsString() + ", ";
    return all;
  }
};

TEST_F(TwoCopies, AHorseLeftInChange) {
  // The cases build on one another: the visit of the first raises her use count from 0 to 1, which
  // alone is no conflict, and the third takes that visit away. Told says whether the change here
  // meets another one to the same row.
  const struct {
    const char* What;
    TWork There;
    const char* Name;
    bool Told;
    const char* After;
  } cases[] = {{"writes a visit with her",
                [](TTestBook& mother) {
                  mother.NewVisit(EncodeDate(2004, 6, 1), 1);
                  Insert(*mother.VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 1}});
                  mother.SaveVisit();
                },
                "Luna 2", false, "Luna 2 1, Star 0, "},
               {"renames her",
                [](TTestBook& mother) {
                  mother.HorsesTable->FindKey({1});
                  Rename(*mother.HorsesTable, "Dudid", "Lunatic");
                },
                "Luna 3", true, "Luna 3 1, Star 0, "},
               {"deletes her",
                [](TTestBook& mother) {
                  // The visit goes first, so that she is no longer in use when her row is deleted.
                  mother.DeleteCurrentVisit();
                  mother.HorsesTable->FindKey({1});
                  mother.DeleteListRow(*mother.HorsesTable);
                },
                "Luna 4", true, "Star 0, Luna 4 0, "}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.What);
    const auto mother = Begin(one.There);
    AnswerModal([&](TCustomForm& form) {
      TypeKey('C', {ssAlt});
      // The row is already open for change with the old values when the other copy writes.
      mother->Works();
      TypeText(one.Name);
      if (one.Told) ExpectMessage(txWrittenMeanwhile);
      TypeKey(VK_RETURN);
      // The first Return brings the message and keeps the typed name; the second stores it, after
      // a deletion as a new row behind Star.
      if (one.Told) TypeKey(VK_RETURN);  // nothing has to be typed twice
      Settle();
      EXPECT_EQ(DataModule1->HorsesTable->State(), dsBrowse);
      TypeKey(VK_ESCAPE);
      EXPECT_EQ(form.ModalResult(), mrCancel);
    });
    Choose("Utility", "Horses");
    EXPECT_EQ(Horses(), one.After);
  }
}

TEST_F(TwoCopies, ADialogForANewPassword) {
  const auto mother = Begin([](TTestBook& book) { book.SetPassword("mama", true); });
  AnswerModal([&](TCustomForm&) {
    mother->Works();
    // The row has changed under the dialog, so "pony" is refused and the password of the other
    // copy stays.
    ExpectMessage(txRowChanged);
    TypeText("pony\r");
  });
  Choose("Utility", "Password");
  EXPECT_TRUE(DataModule1->PasswordIs("mama"));
}

}  // namespace
