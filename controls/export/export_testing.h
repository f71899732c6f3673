/*
 * Gives export tests a form with a grid, an in-memory dataset and a folder of their own. A test
 * calls Open or Show once with fields, records and column lines, then Saved, which exports to
 * `file` and returns what was written. Controls for columns are added before Show, and handlers
 * such as the one of Refuse stay on the grid until they are replaced. The destructor fails the
 * test if any error was recorded and then removes the folder.
 */
#pragma once

#include <gmock/gmock.h>

#include <filesystem>

#include "controls/grid/data_grid.h"
#include "platform/core/files.h"
#include "platform/core/text.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

// A grid in fonts and colours that are easy to tell apart, and a folder to export into.
class ExportedGrid : public testing::Test {
 protected:
  ExportedGrid() {
    ForceDirectories(folder);
    form->SetBounds(0, 0, 700, 320);
    grid->SetParent(form.get());
    grid->SetBounds(10, 10, 640, 240);
    grid->SetUseTFields(false);
    grid->SetMemoAttributes({mGridShow});
    grid->SetColor(clWhite);
    grid->SetTitleColor(clSilver);
    SetFont(grid->Font(), "Arial", 9, {}, clBlack);
    SetFont(grid->TitleFont(), "Georgia", 12, {fsBold}, clNavy);
    options.SetFileName(file);
  }
  ~ExportedGrid() override {
    EXPECT_THAT(TakeErrors(), testing::IsEmpty());
    std::filesystem::remove_all(folder);
  }

  static void SetFont(TFont& font, const char* name, int size, TFontStyles style, TColor color) {
    font.SetName(name);
    font.SetSize(size);
    font.SetStyle(style);
    font.SetColor(color);
  }

  // `fields`: "Horse=ftString 20". `columns`: lines of Selected, with "|" for the tabs.
  void Open(const std::vector<const char*>& fields, const std::vector<TVariants>& records, const std::string& columns) {
    // The fields must be defined before records are added and the dataset opened.
    for (const char* field : fields) data->FieldDefs().Add(TFieldDef::Parse(field));
    for (const TVariants& record : records) data->AddRecord(record);
    data->Open();
    source->SetDataSet(data.get());
    grid->Selected().SetText(ReplaceText(columns, "|", "\t"));
    grid->SetDataSource(source.get());
  }
  void Show(const std::vector<const char*>& fields, const std::vector<TVariants>& records, const std::string& columns) {
    Open(fields, records, columns);
    form->Show();
    Settle();
  }
  // A count of 2 gives the records 1, "H1" and 2, "H2".
  void ShowNumbers(int count) {
    std::vector<TVariants> records;
    for (int i = 1; i <= count; ++i) records.push_back({i, "H" + std::to_string(i)});
    Show({"No=ftInteger", "Horse=ftString 10"}, records, "No|4|No\nHorse|8|Horse");
  }

  // A control of the form that edits a field's column; before Show.
  template <class T>
  T& AddControl(const std::string& field) {
    auto* control = new T(form.get());
    control->SetName(field + "Control");
    control->SetParent(form.get());
    // The grid finds the control by its name: for the field "Gait" the line reads
    // "Gait;CustomEdit;GaitControl".
    grid->ControlType().Add(field + ";CustomEdit;" + control->Name());
    return *control;
  }

  void Refuse(const std::string& name) {
    // Captures the name by value, since the handler is called long after Refuse has returned.
    grid->OnExportField = [name](TwwDBGrid*, TField* field, bool& accept) { accept = field->FieldName() != name; };
  }

  // What Save writes, with "\n" for each of its line ends; any other is a failure.
  std::string Saved(TwwGridExportType type, TwwExportSaveOptions chosen) {
    options.SetExportType(type);
    options.SetOptions(chosen);
    options.Save();
    const std::string bytes = ReadFile(file);
    // With the pairs taken out, a CR or LF that is still there stood alone.
    EXPECT_EQ(ReplaceText(bytes, "\r\n", "").find_first_of("\r\n"), std::string::npos);
    return ReplaceText(bytes, "\r\n", "\n");
  }

  // The order of these members matters: `file` is built from `folder`, `grid` needs `form`, and
  // `options` needs `grid`. Destruction runs backwards, so the form and its grid go before the
  // source and the dataset they show.
  const std::string folder = TempFileName(), file = folder + "/out";
  TOwned<TMemoryDataSet> data{new TMemoryDataSet(nullptr)};
  TOwned<TDataSource> source{new TDataSource(nullptr)};
  TOwned<TForm> form{New<TForm>(nullptr)};
  TwwDBGrid* grid = new TwwDBGrid(form.get());
  TwwExportOptions& options = grid->ExportOptions();
};
