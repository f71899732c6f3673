#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "app/app_testing.h"
#include "app/class_result.h"
#include "app/data_module.h"
#include "app/show_editor.h"
#include "app/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/label.h"
#include "platform/core/clock.h"

// Anna at her show results, with horses, classes, judges, shows and cost categories to choose from.
struct TShowsTest : TProgramTest {
  using TValues = std::vector<std::pair<const char*, TVariant>>;

  void SetUp() override {
    Start();
    TDataModule1& book = *DataModule1;
    for (const char* name : {"Anna", "Bob"}) Insert(*book.UserTable, {{"User", name}, {"WantPassword", false}});
    for (const char* name : {"Star", "Fox"}) AddName(*book.HorsesTable, name);
    for (const char* name : {"Barrels", "Poles", "Trail"}) AddName(*book.ClassTable, name);
    for (const char* name : {"Fay", "Gus", "Hal"}) AddName(*book.JudgesTable, name);
    for (const char* name : {"Spring Fair", "Autumn Cup"}) AddName(*book.ShowTable, name);
    for (const char* name : {"Fuel", "Hay"}) AddName(*book.CostCategoriesTable, name);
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
  static void AddName(TmeEngineTable& list, const char* name) {
    Insert(list, {{list.Fields()[0]->FieldName().c_str(), name}, {"UsedNum", 0}});
  }
  static int Number(TDataSet& list, const std::string& name) {
    const TVariants row = list.Lookup(list.Fields()[0]->FieldName(), {name}, list.Fields()[1]->FieldName());
    return row.empty() ? 0 : static_cast<int>(row[0].AsInteger());
  }

  // "Star 2, Fox 0" and so on: how often each row is used.
  static std::string Uses(TmeEngineTable& list) {
    if (&list == DataModule1->ShowTable) list.CancelRange();
    std::string uses;
    for (list.First(); !list.Eof(); list.Next())
      uses += (uses.empty() ? "" : ", ") + list.Fields()[0]->AsString() + " " + list.FieldByName("UsedNum").AsString();
    return uses;
  }

  // A visit without any window.
  static void Write(TDateTime day, const char* show, const std::vector<TValues>& results,
                    const std::vector<TValues>& costs = {}, bool one_judge = true) {
    TDataModule1& book = *DataModule1;
    book.ShowTable->CancelRange();
    book.NewVisit(day, Number(*book.ShowTable, show));
    book.VisitTable->FieldByName("OneJudgePerClass").SetAsBoolean(one_judge);
    for (const TValues& row : results) Insert(*book.VisitResultsTable, row);
    for (const TValues& row : costs) Insert(*book.VisitCostsTable, row);
    book.SaveVisit();
  }

  // --- Windows -------------------------------------------------------------------------------------------------------
  template <class T>
  static void Answer(std::function<void(T&)> work) {
    AnswerModal([work](TCustomForm& form) {
      auto* expected = dynamic_cast<T*>(&form);
        ASSERT_NE(expected, nullptr) << form.ClassName() << " has opened";
      work(*expected);
    });
  }

  static void Type(TWinControl& control, const std::string& text) {
    control.SetFocus();
    TypeText(text);
    TypeKey(VK_TAB);
  }
};
