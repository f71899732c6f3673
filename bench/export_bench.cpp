// How long a grid takes to export 100,000 class results from a table on the disk, in each format.
//
//   QT_QPA_PLATFORM=offscreen export_bench FOLDER [ROWS]
//
// The table and the exported files stay in the folder, for other programs to read.
#include <chrono>
#include <cstdio>
#include <ctime>

#include "controls/grid/data_grid.h"
#include "db/session/engine_database.h"
#include "db/session/engine_table.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/ui/testing.h"

namespace {

void Fill(TEngineDatabase& database, TEngineTable& table, int rows) {
  for (const char* field : {"Number=ftInteger", "Class=ftString 30", "Horse=ftString 30", "Place=ftInteger",
                            "Money=ftCurrency", "Date=ftDate", "Paid=ftBoolean", "Judge=ftString 30"})
    table.FieldDefs().Add(TFieldDef::Parse(field));
  table.IndexDefs().Add(TIndexDef::Parse("=Number ixPrimary ixUnique"));
  if (table.GetExists()) table.DeleteTable();  // of the last time
  table.CreateTable();
  table.Open();
  database.StartTransaction();
  for (int i = 1; i <= rows; ++i) {
    table.Append();
    table.SetFieldValues("Number;Class;Horse;Place;Money;Date;Paid;Judge",
                         {i, Format("Trail <%d>, open", i % 40), Format("Zo\xEB \"Star\" %d", i % 150), i % 7, i * 0.25,
                          TVariant::OfDate(38000 + i % 7000), i % 2 == 0, Format("Smith; Jones & %d", i % 80)});
    table.Post();
  }
  database.Commit();
}

void Measure(TwwDBGrid& grid, const std::string& file, TwwGridExportType type, const char* delimiter = ",") {
  TwwExportOptions& options = grid.ExportOptions();
  options.SetFileName(file);
  options.SetExportType(type);
  options.SetDelimiter(delimiter);
  const auto start = std::chrono::steady_clock::now();
  const std::clock_t processor = std::clock();
  options.Save();
  std::printf("%-16s %6.2f s, of the processor %5.2f s %8.1f MB\n", ExtractFileName(file).c_str(),
              std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
              static_cast<double>(std::clock() - processor) / CLOCKS_PER_SEC,
              static_cast<double>(FileSize(file)) / 1e6);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) return std::puts("export_bench FOLDER [ROWS]"), 2;
  const std::string folder = IncludeTrailingSeparator(argv[1]);
  const int rows = argc > 2 ? StrToInt(argv[2]) : 100'000;
  TApplication application(argc, argv);
  PrepareTests();
  ForceDirectories(folder);

  const TOwned<TForm> form(new TForm(nullptr));
  auto& database = *new TEngineDatabase(form.get());
  database.SetDatabaseName("Bench");
  database.SetDirectory(folder);
  auto& table = *new TEngineTable(form.get());
  table.SetDatabaseName("Bench");
  table.SetTableName("Results");
  Fill(database, table, rows);

  auto& source = *new TDataSource(form.get());
  source.SetDataSet(&table);
  auto& grid = *new TwwDBGrid(form.get());
  grid.SetParent(form.get());
  grid.SetBounds(0, 0, 800, 400);
  grid.SetDataSource(&source);
  form->SetBounds(0, 0, 800, 400);
  form->Show();
  Settle();

  Measure(grid, folder + "results.csv", wwgetTxt);
  Measure(grid, folder + "results.txt", wwgetTxt, "");
  Measure(grid, folder + "results.html", wwgetHTML);
  Measure(grid, folder + "results.slk", wwgetSYLK);
}
