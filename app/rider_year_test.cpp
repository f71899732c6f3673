// A year as riders keep it, with the keyboard and the mouse alone, from an empty book to one that a rider has left.
// PICTURES=FOLDER in the environment paints every window on the way into that folder.
#include <cstdlib>

#include "app/lists/list_editors.h"
#include "app/lists/users.h"
#include "app/shows/class_result.h"
#include "app/shows/show_cost.h"
#include "app/shows/show_editor.h"
#include "app/shows/show_pickers.h"
#include "app/shows/shows_testing.h"
#include "app/shows/summaries.h"
#include "controls/edit/check_box.h"
#include "controls/edit/db_edit.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/grid/data_grid.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"

namespace {

using TTexts = std::vector<const char*>;

// Text throughout, because it is typed into the edits as it stands. The position of a judge in the
// list decides the place and points that AddClass gives him.
struct TClassResult {
  const char *Class, *Horse, *Place, *Riders, *Money, *Fee, *Points;
  TTexts Judges;
};
struct TCost {
  const char *Category, *Cost;
};

struct RiderYear : TShowsTest {
  void SetUp() override { Start(); }

  static void TakePicture(TWinControl& window) {
    const char* folder = std::getenv("PICTURES");
    if (!folder) return;
    // Shared by all windows, so the pictures sort in the order in which they were taken, beginning
    // with 101.
    static int number = 100;
    Settle();
    ForceDirectories(folder);
    PictureOf(window).SaveToFile(folder + Format("/%d %s.png", ++number, window.Name()));
  }

  // --- Keys ----------------------------------------------------------------------------------------------------------
  static void TabTo(TWinControl& control) {
    // The limit turns a control that Tab never reaches into a failure with its name, instead of a
    // test that never ends.
    for (int i = 0; i < 30 && !control.Focused(); ++i) TypeKey(VK_TAB);
    EXPECT_TRUE(control.Focused()) << control.Name() << " cannot be reached";
  }
  // The text replaces what the edit held, which is how a stored result is changed. The last Tab
  // leaves the edit, so that its value is taken over before the next step.
  static void Fill(TWinControl& edit, const std::string& text) {
    TabTo(edit);
    TypeText(text);
    TypeKey(VK_TAB);
  }
  // Starts from the first row, so it does not matter where the grid stands. The name is looked for
  // in the first column, and of several equal names the first is taken.
  static void GoToRow(TwwDBGrid& grid, const std::string& name) {
    TabTo(grid);
    TypeKey(VK_HOME, {ssCtrl});
    for (int i = 0; i < 20 && grid.Fields(0)->AsString() != name; ++i) TypeKey(VK_DOWN);
    EXPECT_EQ(grid.Fields(0)->AsString(), name);
    Settle();
  }

  // --- People and lists ----------------------------------------------------------------------------------------------
  void AddUser(const char* name) {
    // The answer is laid down before the command, because Choose does not return until the dialog
    // has been closed. The helpers below work the same way.
    Answer<TEditUserNameForm>([=](TEditUserNameForm& form) {
      TypeText(name);
      TakePicture(form);
      TypeKey(VK_RETURN);
    });
    Choose("Users", "Add User");
    // A new user becomes the current one at once.
    EXPECT_EQ(MainForm->CurrentUser, name);
  }
  // Only prepares the answer; the caller then chooses the user who has the password.
  static void ExpectPassword(const char* password) {
    Answer<TCheckPasswordForm>([=](TCheckPasswordForm& form) {
      TypeText(password);
      TakePicture(form);
      TypeKey(VK_RETURN);
    });
  }
  void AddNames(const char* command, const TTexts& names) {
    Answer<TListEditorForm>([=](TListEditorForm& form) {
      Settle();
      for (const char* name : names) {
        // Alt+N begins a new name and Return stores it. The names get their numbers in the order
        // of the list, and the stored rows are compared by these numbers later.
        TypeKey('N', {ssAlt});
        TypeText(name);
        TypeKey(VK_RETURN);
        Settle();
      }
      TakePicture(form);
      TypeKey(VK_ESCAPE);
    });
    Choose("Utility", command);
  }

  // --- Visits --------------------------------------------------------------------------------------------------------
  static void AddClass(TEditShowForm& form, const TClassResult& result) {
    // Capturing by reference is fine here: the click at the end opens the dialog, and the answer
    // has run before the function returns.
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm& dialog) {
      Fill(*dialog.ClassEdit, result.Class);
      Fill(*dialog.DudidEdit, result.Horse);
      Fill(*dialog.PlaceEdit, result.Place);
      Fill(*dialog.NumRidersEdit, result.Riders);
      Fill(*dialog.PrizeMoneyEdit, result.Money);
      Fill(*dialog.ClassFeeEdit, result.Fee);
      Fill(*dialog.ClassPointEdit, result.Points);
      for (std::size_t i = 0; i < result.Judges.size(); ++i) {
        // Hits the upper of the small buttons at the right edge, which goes on to the next judge.
        // The first judge is there from the start and needs no click.
        if (i > 0) Click(*dialog.JudgeSpinEdit, dialog.JudgeSpinEdit->Width() - 8, 6);
        Fill(*dialog.JudgeEdit, result.Judges[i]);
        if (!dialog.JudgePlaceEdit->Enabled()) continue;  // the only one, whose place is that of the class
        // Judge 1 gets place 1 and 10 points, judge 2 place 2 and 9 points, and so on down to
        // place 6 and 5 points.
        Fill(*dialog.JudgePlaceEdit, std::to_string(i + 1));
        Fill(*dialog.JudgePointsEdit, std::to_string(10 - i));
      }
      TakePicture(dialog);
      Click(*dialog.OkBtn);
    });
    Settle();
    Click(Find(form, "AddClassBtn"));
  }
  static void AddCost(TEditShowForm& form, const TCost& cost) {
    Answer<TEditCategoryInShowForm>([&](TEditCategoryInShowForm& dialog) {
      Fill(*dialog.CategoryEdit, cost.Category);
      Fill(*dialog.CostEdit, cost.Cost);
      TakePicture(dialog);
      Click(*dialog.OkBtn);
    });
    Settle();
    Click(Find(form, "AddCostBtn"));
  }
  // Ctrl+Tab takes the form from the results to the costs. It comes before AddCost, whose button
  // belongs to the costs.
  static void GoToCosts(TEditShowForm& form) {
    TabTo(*form.ResultGrid);
    TypeKey(VK_TAB, {ssCtrl});
    Settle();
  }

  static void AddVisit(const char* date, bool one_judge, const std::vector<TClassResult>& classes,
                       const std::vector<TCost>& costs) {
    // Three windows follow one another after the click on NewBtn: the date, the show and the visit
    // itself. Their answers are laid down in that order.
    Answer<TGetShowDateForm>([&](TGetShowDateForm& form) {
      TypeText(date);
      TakePicture(form);
      TypeKey(VK_RETURN);
    });
    Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
      TakePicture(form);
      // Return takes the show that is offered; the book has just the one.
      TypeKey(VK_RETURN);
    });
    Answer<TEditShowForm>([&](TEditShowForm& form) {
      EXPECT_EQ(form.ShowTitle->Caption(), "Spring Fair");
      // The box is ticked for a new visit, so it is clicked only to clear it.
      if (!one_judge) Click(*form.OneJudgePerClassEdit);
      for (const TClassResult& result : classes) AddClass(form, result);
      TakePicture(form);
      GoToCosts(form);
      for (const TCost& cost : costs) AddCost(form, cost);
      TakePicture(form);
      Click(*form.OkBtn);
    });
    Click(*ShowResultsForm->NewBtn);
    Settle();
    // The new visit is the one shown after it has been saved.
    EXPECT_EQ(ShowResultsForm->DateSelector->Text(), date);
  }
  // The work has to end with OK or Cancel, or the form stays open and the click does not return.
  static void ChangeVisit(std::function<void(TEditShowForm&)> work) {
    Answer(std::move(work));
    Click(*ShowResultsForm->EditBtn);
    Settle();
  }

  // --- What is in the book -------------------------------------------------------------------------------------------

  // What a summary shows: "Barrels 6, Trail 4.5; Total Show Points 10.5".
  static std::string Summary(TmeFocusImage& button) {
    std::string text;
    Answer<TSummaryForm>([&](TSummaryForm& form) {
      Settle();
      TakePicture(form);
      TDataSet& rows = *form.Grid->DataSource()->DataSet();
      // The values are taken as plain text and the footer as it is shown, so a row reads 1234.56
      // where the total reads $1,369.35.
      for (; !rows.Eof(); rows.Next())
        text += form.Grid->Fields(1)->DisplayText() + " " + form.Grid->Fields(2)->AsString() + ", ";
      text += form.Grid->GetColumn(1).FooterValue() + " " + form.Grid->GetColumn(2).FooterValue();
      TypeKey(VK_ESCAPE);
    });
    Click(button);
    return text;
  }

  // The rows of a table as it is stored, of everybody or of one user.
  static std::string Stored(const char* name, std::string_view fields, int user = 0) {
    // A table of its own, apart from those of the data module, sees the rows as they are stored,
    // whatever user, range or row the program has at the moment.
    const TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("DudidData");
    table->SetTableName(name);
    table->Open();
    std::string rows;
    for (; !table->Eof(); table->Next()) {
      // User 0 stands for everybody, for the lists too, which have no UserNum.
      if (user > 0 && table->FieldByName("UserNum").AsInteger() != user) continue;
      if (!rows.empty()) rows += ", ";
      // An empty field still adds its space, so a gap in the text marks a slot that is not filled.
      // The space after the last field is dropped.
      for (TField* field : table->GetFieldList(fields)) rows += field->AsString() + " ";
      rows.pop_back();
    }
    return rows;
  }
  static std::string Results(int user = 0) {
    return Stored("Results", "UserNum;Date;ShowNum;ClassNum;DudidNum;Place;NumRiders;PrizeMoney;ClassFee;ClassPoints",
                  user);
  }
  // Reads the six numbers first, then the six places, then the six points, and not judge by judge.
  static std::string Judges(int user = 0) {
    std::string fields;
    for (const char* field : {"JudgeNum", "JudgePlace", "JudgePoints"})
      for (int slot = 1; slot <= 6; ++slot) fields += field + std::to_string(slot) + ";";
    return Stored("Results", fields, user);
  }
  static std::string Visits(int user = 0) { return Stored("UserShows", "UserNum;Date;ShowNum;OneJudgePerClass", user); }
  static std::string Costs(int user = 0) { return Stored("UserCosts", "UserNum;Date;ShowNum;CostNum;Cost", user); }
  // Everything stored about visits in one text, so that a single comparison shows whether anything
  // has changed.
  static std::string Book(int user = 0) {
    return Visits(user) + "; " + Results(user) + "; " + Judges(user) + "; " + Costs(user);
  }
  // How often each name of the lists is in use. The counts cover both users.
  static std::string Uses() {
    return Stored("Horses", "Dudid;UsedNum") + "; " + Stored("Classes", "Class;UsedNum") + "; " +
           Stored("Judges", "Judge;UsedNum") + "; " + Stored("Shows", "Show;UsedNum") + "; " +
           Stored("CostCategories", "Category;UsedNum");
  }
};

TEST_F(RiderYear, FromAnEmptyBook) {
  TakePicture(*MainForm);
  AddUser("Anna");
  AddUser("Bob");
  // Bob was added last, so the password becomes his.
  Answer<TEnterNewPasswordForm>([](TEnterNewPasswordForm& form) {
    Fill(*form.PasswordEdit, "Whoa");
    TakePicture(form);
    TypeKey(VK_RETURN);
  });
  Choose("Utility", "Password");
  AddNames("Horses", {"Ruby", "Star"});
  const TTexts judges = {"Ames", "Brown", "Clark", "Dunn", "Ellis", "Ford"};
  AddNames("Judges", judges);
  AddNames("Classes", {"Barrels", "Keyhole", "Poles", "Reining", "Trail"});
  AddNames("Shows", {"Spring Fair"});
  AddNames("Cost Categories", {"Fuel", "Hay"});

  OpenShows();
  AddVisit("4/12/2004", true, {{"Barrels", "Ruby", "2", "12", "20.02", "12.10", "5", {"Ames"}}}, {{"Fuel", "33.33"}});
  // Kept until the end: whatever Anna does, and even her removal, must leave Bob's rows just like
  // this.
  const std::string bob = Book(2);
  EXPECT_EQ(Visits(2), "2 4/12/2004 1 True");
  EXPECT_EQ(Results(2), "2 4/12/2004 1 1 1 2 12 20.02 12.1 5");
  // Fuel is number 2 and Hay number 3, because the category for the class fees is in the book from
  // the start.
  EXPECT_EQ(Costs(2), "2 4/12/2004 1 2 33.33");

  // --- The first visit: stored, changed, a change cancelled, a class deleted ---
  Choose("Users", "Anna");
  // Covers the special cases of a visit: six judges, one judge, none at all, cents that are not
  // exact in binary, and two costs that are alike and must both be kept.
  AddVisit("4/12/2004", false,
           {{"Barrels", "Ruby", "1", "12", "1234.56", "12.10", "6.5", judges},
            {"Keyhole", "Ruby", "2", "9", "0.10", "0.20", "4.5", {"Ames"}},
            {"Poles", "Star", "3", "9", "0.20", "10.05", "0.5", {"Brown"}},
            {"Reining", "Star", "4", "7", "5.55", "15", "2", {"Ford"}},
            {"Trail", "Ruby", "1", "5", "99.99", "0.07", "3", {}}},
           {{"Fuel", "50.35"}, {"Fuel", "50.35"}});
  GoToRow(*ShowResultsForm->ResultsGrid, "Barrels");
  TakePicture(*MainForm);
  EXPECT_EQ(ShowResultsForm->ResultsLabel->Caption(),
            "I came in 1st Place\r\rI got 6.5 Points\r\rI was Riding Ruby\r\rThere were 12 Riders in the Class\r\r"
            "Judges Ames, Brown, Clark, Dunn, Ellis, Ford\r\rI won $1,234.56 in Prize Money\r\r"
            "The Class Fee was $12.1");
  // Ruby is counted once for Bob and three times for Anna, Ames once for Bob and for two of Anna's
  // classes, Fuel once for Bob and twice for Anna. Class Fees stays at 0, as its amount comes from
  // the results and not from a stored cost.
  EXPECT_EQ(Uses(),
            "Ruby 4, Star 2; Barrels 2, Keyhole 1, Poles 1, Reining 1, Trail 1; "
            "Ames 3, Brown 2, Clark 1, Dunn 1, Ellis 1, Ford 2; Spring Fair 2; Class Fees 0, Fuel 3, Hay 0");

  ChangeVisit([](TEditShowForm& form) {
    GoToRow(*form.ResultGrid, "Poles");
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      // Besides the result itself this moves a use from Star to Ruby, so the counts have to
      // follow.
      Fill(*dialog.DudidEdit, "Ruby");
      Fill(*dialog.PrizeMoneyEdit, "0.25");
      Click(*dialog.OkBtn);
    });
    Click(Find(form, "EditClassBtn"));
    Click(*form.OkBtn);
  });
  // The state to which the cancelled change below must return.
  const std::string changed = Book(), uses = Uses();
  EXPECT_EQ(Results(1),
            "1 4/12/2004 1 1 1 1 12 1234.56 12.1 6.5, 1 4/12/2004 1 2 1 2 9 0.1 0.2 4.5, "
            "1 4/12/2004 1 3 1 3 9 0.25 10.05 0.5, 1 4/12/2004 1 4 2 4 7 5.55 15 2, "
            "1 4/12/2004 1 5 1 1 5 99.99 0.07 3");
  // The six judges of Barrels with their places and points. In Keyhole, Ames is the only judge, so
  // the slots after the first are empty.
  EXPECT_THAT(Judges(1), testing::StartsWith("1 2 3 4 5 6 1 2 3 4 5 6 10 9 8 7 6 5, 1  "));

  ChangeVisit([](TEditShowForm& form) {
    GoToRow(*form.ResultGrid, "Barrels");
    // A class is deleted and a cost added, and then Cancel is answered with No to saving. Neither
    // the rows nor the counts may show a trace of it.
    ExpectMessage(txDelete, mbYes);
    Click(Find(form, "DelClassBtn"));
    GoToCosts(form);
    AddCost(form, {"Hay", "1000"});
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
  EXPECT_EQ(Book(), changed);
  EXPECT_EQ(Uses(), uses);

  ChangeVisit([](TEditShowForm& form) {
    // The same deletion, this time kept with OK.
    GoToRow(*form.ResultGrid, "Reining");
    ExpectMessage(txDelete, mbYes);
    Click(Find(form, "DelClassBtn"));
    Click(*form.OkBtn);
  });

  // --- The second one, and what the year has brought ---
  AddVisit("6/14/2004", true, {{"Barrels", "Star", "8", "30", "34.45", "12.10", "2", {"Clark"}}}, {{"Hay", "7.77"}});
  EXPECT_EQ(Visits(1), "1 4/12/2004 1 False, 1 6/14/2004 1 True");
  EXPECT_EQ(Results(1),
            "1 4/12/2004 1 1 1 1 12 1234.56 12.1 6.5, 1 4/12/2004 1 2 1 2 9 0.1 0.2 4.5, "
            "1 4/12/2004 1 3 1 3 9 0.25 10.05 0.5, 1 4/12/2004 1 5 1 1 5 99.99 0.07 3, "
            "1 6/14/2004 1 1 2 8 30 34.45 12.1 2");
  EXPECT_EQ(Costs(1), "1 4/12/2004 1 2 50.35, 1 4/12/2004 1 2 50.35, 1 6/14/2004 1 3 7.77");
  // Reining is down to 0 and Ford to 1 after the deletion. Star had lost Poles to Ruby and Reining
  // to the deletion, and has its one use from the new visit.
  EXPECT_EQ(Uses(),
            "Ruby 5, Star 1; Barrels 3, Keyhole 1, Poles 1, Reining 0, Trail 1; "
            "Ames 3, Brown 2, Clark 2, Dunn 1, Ellis 1, Ford 1; Spring Fair 3; Class Fees 0, Fuel 3, Hay 1");
  // Runs now and again after the restart, so the sums must come from what is stored. Points: 6.5 +
  // 2 + 4.5 + 0.5 + 3 = 16.5.
  const auto check_year = [] {
    const TShowResultsForm& form = *ShowResultsForm.Get();
    EXPECT_EQ(Summary(*form.PointBtn),
              "Barrels 6.5, Barrels 2, Keyhole 4.5, Poles 0.5, Trail 3, Total Show Points 16.5");
    EXPECT_EQ(Summary(*form.MoneyBtn),
              "Barrels 1234.56, Barrels 34.45, Keyhole 0.1, Poles 0.25, Trail 99.99, "
              "Total Show Money $1,369.35");
    EXPECT_EQ(Summary(*form.FeesBtn),
              "Barrels 12.1, Barrels 12.1, Keyhole 0.2, Poles 10.05, Trail 0.07, "
              "Total Show Class Fees $34.52");
    // The fees of the year stand here as one row, 34.52. With 50.35 twice and 7.77 that makes
    // 142.99.
    EXPECT_EQ(Summary(*form.CostsBtn), "Class Fees 34.52, Fuel 50.35, Fuel 50.35, Hay 7.77, Total Show Costs $142.99");
  };
  check_year();

  // --- Closed and started again ---
  const std::string everything = Book() + Uses();
  Restart();
  EXPECT_EQ(Book() + Uses(), everything);
  // No user is current after a start, so Anna has to be chosen before her shows can be opened.
  EXPECT_EQ(MainForm->CurrentUser, "");
  Choose("Users", "Anna");
  OpenShows();
  // Opened afresh, the window stands on the first visit and not on the one added last.
  EXPECT_EQ(ShowResultsForm->DateSelector->Text(), "4/12/2004");
  EXPECT_EQ(ShowResultsForm->ShowTitleLabel->Caption(), "Spring Fair");
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName"), "Barrels, Keyhole, Poles, Trail");
  check_year();

  // --- Anna leaves ---
  ExpectMessage(Format(LoadStr(txDeleteUser), "Anna"), mbYes);
  Choose("Users", "Delete User");
  // The window with her shows has closed along with her.
  EXPECT_FALSE(ShowResultsForm);
  EXPECT_EQ(Stored("Users", "User"), "Bob");
  EXPECT_EQ(Book(), bob);
  // What remains is Bob's one visit: each name he used counts 1 and the others 0. The names
  // themselves stay in the lists.
  EXPECT_EQ(Uses(),
            "Ruby 1, Star 0; Barrels 1, Keyhole 0, Poles 0, Reining 0, Trail 0; "
            "Ames 1, Brown 0, Clark 0, Dunn 0, Ellis 0, Ford 0; Spring Fair 1; Class Fees 0, Fuel 1, Hay 0");
  // Set with a capital letter and typed without: case does not matter.
  ExpectPassword("whoa");
  Choose("Users", "Bob");
  OpenShows();
  EXPECT_EQ(Summary(*ShowResultsForm->MoneyBtn), "Barrels 20.02, Total Show Money $20.02");
  // His own 12.10 in fees and 33.33 for fuel make 45.43, with nothing left of Anna's.
  EXPECT_EQ(Summary(*ShowResultsForm->CostsBtn), "Class Fees 12.1, Fuel 33.33, Total Show Costs $45.43");
}

}  // namespace
