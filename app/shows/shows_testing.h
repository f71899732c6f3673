/*
 * Builds a small book of shows with Anna as its user, and lets tests work on it in two ways:
 * straight through the tables of DataModule1, or with keys and clicks in the windows. SetUp fills
 * the lists and restarts the program before Anna is chosen; a test then writes its visits and
 * opens the window of results. A modal window holds up the call that opens it, so its answer has
 * to be registered beforehand. Answers are used in the order of registration.
 */
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "app/app_testing.h"
#include "app/common/data_module.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "platform/ui/session_end.h"

// Anna at her show results, with horses, classes, judges, shows and cost categories to choose from.
struct TShowsTest : TProgramTest {
  using TValues = std::vector<std::pair<const char*, TVariant>>;

  void SetUp() override {
    Start();
    TDataModule1& book = *DataModule1;
    for (const char* name : {"Anna", "Bob"}) Insert(*book.UserTable, {{"User", name}, {"WantPassword", false}});
    for (const char* name : {"Fox", "Star"}) Insert(*book.HorsesTable, {{"Dudid", name}, {"UsedNum", 0}});
    for (const char* name : {"Barrels", "Poles", "Trail"}) Insert(*book.ClassTable, {{"Class", name}, {"UsedNum", 0}});
    for (const char* name : {"Fay", "Gus", "Hal"}) Insert(*book.JudgesTable, {{"Judge", name}, {"UsedNum", 0}});
    for (const char* name : {"Autumn Cup", "Spring Fair"}) Insert(*book.ShowTable, {{"Show", name}, {"UsedNum", 0}});
    for (const char* name : {"Fuel", "Hay"}) Insert(*book.CostCategoriesTable, {{"Category", name}, {"UsedNum", 0}});
    Restart();
    Choose("Users", "Anna");
  }

  void OpenShows() {
    Click(*MainForm->ShowBtn);
    Settle();
    ASSERT_TRUE(ShowResultsForm);
  }

  // --- Records -------------------------------------------------------------------------------------------------------
  static void Insert(TDataSet& table, const TValues& values) {
    table.Insert();
    for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
    table.Post();
  }

  // Classes, horses and so on are numbered in the order of their names, from 1. A visit without any window:
  static void Write(TDateTime day, int show, const std::vector<TValues>& results,
                    const std::vector<TValues>& costs = {}, bool one_judge = true) {
    TDataModule1& book = *DataModule1;
    book.NewVisit(day, show);
    book.VisitTable->FieldByName("OneJudgePerClass").SetAsBoolean(one_judge);
    for (const TValues& row : results) Insert(*book.VisitResultsTable, row);
    for (const TValues& row : costs) Insert(*book.VisitCostsTable, row);
    book.SaveVisit();
  }
  static TDateTime Day(int month, int day) { return EncodeDate(2004, month, day); }

  // How often the rows of a list are used: "Fox 0, Star 2".
  static std::string Uses(TmeEngineTable& list) {
    // The index name is changed for the walk and put back afterwards; the cursor is left at the
    // end of the list.
    const std::string index = list.IndexName();
    list.SetIndexName("");
    std::string uses;
    for (list.First(); !list.Eof(); list.Next())
      uses += (uses.empty() ? "" : ", ") + list.Fields()[0]->AsString() + " " + list.FieldByName("UsedNum").AsString();
    list.SetIndexName(index);
    return uses;
  }
  static std::string AllUses() {
    std::string uses;
    for (TmeEngineTable* list : {DataModule1->HorsesTable, DataModule1->ClassTable, DataModule1->JudgesTable,
                                 DataModule1->ShowTable, DataModule1->CostCategoriesTable})
      uses += Uses(*list) + "; ";
    return uses;
  }

  // The fields of all rows that a table shows now: "Barrels Fox 1, Trail Star 3".
  static std::string Rows(TDataSet& table, std::string_view fields) {
    std::string rows;
    for (table.First(); !table.Eof(); table.Next()) {
      if (!rows.empty()) rows += ", ";
      // Each value is followed by a blank, and the last blank of the row is taken off, so empty
      // fields leave theirs: Trail, Fox, place 1 and two empty fields give "Trail Fox 1" with two
      // blanks behind it.
      for (TField* field : table.GetFieldList(fields)) rows += field->AsString() + " ";
      rows.pop_back();
    }
    return rows;
  }

  // --- Windows -------------------------------------------------------------------------------------------------------
  template <class T>
  static void Answer(std::function<void(T&)> work) {
    AnswerModal([work](TCustomForm& form) {
      auto* expected = dynamic_cast<T*>(&form);
      if (expected) work(*expected);
      // A window of another kind, or one that the work has left open, is reported and then
      // cancelled, so that the call that opened it can return. An open window passes when there is
      // nobody to ask.
      if (expected && (form.ModalResult() != mrNone || NobodyToAsk())) return;
      ADD_FAILURE() << form.ClassName() << (expected ? " is still open" : " has opened");
      form.SetModalResult(mrCancel);
    });
  }
  static void Type(TWinControl& control, const std::string& text) {
    control.SetFocus();
    TypeText(text);
    // Leaves the control, so the next keys go to the field behind it.
    TypeKey(VK_TAB);
  }
};
