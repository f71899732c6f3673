/*
 * Gives grid tests a ready form with a filled dataset, a grid over it and an edit that serves the
 * Horse column. Tests derive from ResultGrid, whose constructor shows the form and focuses the
 * grid. Its helpers send clicks and keys as a user would and let the program settle before the
 * test looks at the result. TCellEdit passes text between itself and the current field through its
 * data link.
 */
#pragma once

#include <gmock/gmock.h>

#include "controls/grid/data_grid.h"
#include "controls/services/cell_control.h"
#include "platform/core/published.h"
#include "platform/data/field_data_link.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"

// A plain data edit that can stand over cells.
class TCellEdit : public TEdit, public TwwCellControl {
  CLASS_OF(TCellEdit, TEdit)
 public:
  explicit TCellEdit(TComponent* owner) : TEdit(owner) {
    link_.OnDataChange = [this](TObject*) { SetText(link_.Field() ? link_.Field()->Text() : ""); };
    link_.OnUpdateData = [this](TObject*) { link_.Field()->SetText(Text()); };
  }
  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source) { link_.SetDataSource(source); }
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name) { link_.SetFieldName(name); }
  TFieldDataLink* DataLink() override { return &link_; }
  // Stands for controls that show something other than the stored value: B shows as Bella, and any
  // other value is left to the caller.
  bool GetMappedDisplayText(const std::string& value, std::string& text) override {
    if (value != "B") return false;
    text = "Bella";
    return true;
  }
  bool IsDroppedDown() const override { return dropped; }
  bool dropped = false;

 protected:
  void CharAction(char character) override {
    // The link has to agree to editing before the text changes; if it refuses, the character is
    // dropped. Modified() then marks the text as one to be written.
    if (!link_.Edit()) return;
    inherited::CharAction(character);
    link_.Modified();
  }
  void Exit() override {
    // Writes the typed text to the field before the focus goes, through OnUpdateData.
    link_.UpdateRecord();
    inherited::Exit();
  }

 private:
  TFieldDataLink link_{this};
};

// A grid of eight columns over results of horse shows, with everything that cells can be.
class ResultGrid : public testing::Test {
 protected:
  explicit ResultGrid(int records = 40) {
    auto& defs = data->FieldDefs();
    defs.Add({"Class", ftString, 20});
    defs.Add({"Horse", ftString, 10});
    defs.Add({"Place", ftInteger});
    defs.Add({"Money", ftCurrency});
    defs.Add({"Date", ftDate});
    defs.Add({"Paid", ftString, 3});
    defs.Add({"Notes", ftMemo});
    defs.Add({"Page", ftString, 40});
    // Record 3, for example, is Class 3 with horse B, place 3, money 7.5 and paid Yes. Each third
    // horse is B, which TCellEdit maps, and places run from 0 to 6.
    for (int i = 1; i <= records; ++i)
      data->AddRecord({"Class " + std::to_string(i), i % 3 ? "Star" : "B", i % 7, i * 2.5, TVariant::OfDate(45000 + i),
                       i % 2 ? "Yes" : "No", "Note " + std::to_string(i), "Page#www.example.org/" + std::to_string(i)});
    data->Open();
    source->SetDataSet(data.get());
    form->SetBounds(0, 0, 700, 320);
    horse = new TCellEdit(form.get());
    // The grid's ControlType below refers to the edit by this name.
    horse->SetName("HorseEdit");
    horse->SetParent(form.get());
    grid = new TwwDBGrid(form.get());
    grid->SetParent(form.get());
    grid->SetBounds(10, 10, 640, 240);
    grid->Font().AssignNamed("text");
    grid->Selected().SetText(
        "Class\t12\tClass Name\r\nHorse\t8\tHorse\r\nPlace\t5\tPlace\r\nMoney\t9\tMoney\r\nDate\t10\tDate\r\n"
        "Paid\t5\tPaid\r\nNotes\t8\tNotes\r\nPage\t12\tPage");
    grid->ControlType().SetText("Horse;CustomEdit;HorseEdit\r\nPaid;CheckBox;Yes;No\r\nPage;URL-Link");
    grid->SetMemoAttributes({mGridShow});
    grid->SetTitleButtons(true);
    grid->SetOptions(grid->Options() + TwwDBGridOptions{dgShowFooter});
    grid->SetDataSource(source.get());
    other = new TEdit(form.get());
    other->SetParent(form.get());
    other->SetBounds(10, 270, 100, 26);
    form->Show();
    grid->SetFocus();
    Settle();
  }
  // An error that a test has not taken by its end makes it fail.
  ~ResultGrid() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  // Columns and rows count from 0 at the first data cell; the offsets add the indicator column and
  // the title row.
  std::string Cell(int data_col, int data_row) {
    return grid->AccessibleText(data_col + grid->IndicatorOffset(), data_row + grid->TitleOffset());
  }
  std::string Current(const char* field) { return data->FieldByName(field).AsString(); }
  void ClickCell(int data_col, int data_row, bool twice = false) {
    const TRect cell = grid->CellRect(data_col + grid->IndicatorOffset(), data_row + grid->TitleOffset());
    Click(*grid, cell.Left + 5, cell.Top + 5);
    if (twice) ClickMouse();
    Settle();
  }
  void Key(int key, TShiftState shift = {}) {
    TypeKey(key, shift);
    Settle();
  }

  // Members are destroyed in reverse order, so the form goes first, with the grid and edits it
  // owns, while the source and dataset they use still exist.
  TOwned<TMemoryDataSet> data{new TMemoryDataSet(nullptr)};
  TOwned<TDataSource> source{new TDataSource(nullptr)};
  TOwned<TForm> form{New<TForm>(nullptr)};
  TwwDBGrid* grid;
  TCellEdit* horse;
  TEdit* other;
};
