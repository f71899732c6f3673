// Makes the pictures of the help file anew, from the program itself with a made-up rider's book in it.
//
//   help_pictures resources/help
//
// The printed page is a real PDF, turned into a picture by pdftoppm (poppler-utils).
#include <cstdio>

#include "app/album/album.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/journal/journal.h"
#include "app/reports/summary_reports.h"
#include "app/shows/shows_testing.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/graphics/picture.h"
#include "platform/report/printer_testing.h"

namespace {

// The pieces join into one RTF text, so the blank that ends a piece counts: after \sa120 it closes
// the control word and is not shown. \cf1 is the first colour after the empty automatic one, the
// blue of 31, 95, 168.
constexpr const char* Entry =
    R"({\rtf1{\fonttbl{\f0 Liberation Sans;}}{\colortbl;\red31\green95\blue168;}\fs24\sa120 )"
    R"(Saturday was our first show of the year. {\b Star} was so good in the ring, and we came home with {\b\cf1 blue}! )"
    R"(She only looked at the flower boxes once.\par Mom made ham sandwiches and Grandpa held the bucket. I braided )"
    R"(Star's mane all by myself. It took forty minutes and two apples.\par Things to work on before the Autumn Cup:\par)"
    R"(\pard\li540\fi-240{\*\pn\pnlvlblt}keep my heels down over the last fence\par breathe\par )"
    R"(clean the bit {\i the day before}})";

// Borrows the book, folder and helpers of the shows' test and works the real windows in one long
// run. Each picture depends on the rows and open windows that the steps before it have left.
struct THelpPictures : TShowsTest {
  std::string target;

  // Settles first, so that what the last click has set going is done before the window is painted.
  void Take(TWinControl& window, const char* name) {
    Settle();
    TBitmap picture = PictureOf(window);
    // A window without a region ends the loop at once and keeps its picture as it is.
    for (int y = 0; window.Region() && y < picture.Height(); ++y)  // around a book there is the help's paper
      for (int x = 0; x < picture.Width(); ++x)
        if (!window.Region()->Contains({x, y})) picture.SetPixel(x, y, StringToColor("parchment"));
    picture.SaveToFile(target + "/" + name + ".png");
  }

  // A season at one show, as the report of its points prints it: the upper part of the sheet, 700 pixels wide.
  void TakePrintedPage() {
    // The results below name these three as 4, 5 and 6, and the show as 3, so they rely on the
    // order of insertion and on the rows that are there already.
    for (const char* name : {"Short Stirrup Equitation", "Walk Trot Pleasure", "Working Hunter Over Fences"})
      Insert(*DataModule1->ClassTable, {{"Class", name}, {"UsedNum", 0}});
    Insert(*DataModule1->ShowTable, {{"Show", "Willow Creek Summer Series"}, {"UsedNum", 0}});
    // Points follow from the place: first gets 6, fifth gets 2, as in the results that TestBody
    // spells out.
    const auto placed = [](int kind, int place) -> TValues {
      return {{"ClassNum", kind}, {"DudidNum", 2}, {"Place", place}, {"NumRiders", 11}, {"ClassPoints", 7 - place}};
    };
    // Over the season class 4 earns 3 + 4 + 5 + 6 = 18 points, class 5 earns 21 and class 6 earns
    // 11.
    Write(EncodeDate(2025, 5, 17), 3, {placed(4, 4), placed(5, 2)});
    Write(EncodeDate(2025, 6, 21), 3, {placed(4, 3), placed(5, 1), placed(6, 5)});
    Write(EncodeDate(2025, 7, 19), 3, {placed(4, 2), placed(5, 3), placed(6, 3)});
    Write(EncodeDate(2025, 8, 16), 3, {placed(4, 1), placed(5, 1), placed(6, 2)});

    const TTestPrinters printers;
    AnswerPrintRun(folder + "page.pdf");
    TPrintPointsForm::PrintPoints(true);
    // A height of -1 keeps the proportions at 700 pixels wide, and -H cuts off what lies below
    // 560. With -singlefile the name is page.png, without a page number, which the copy below
    // needs.
    const std::string convert =
        "cd '" + folder + "' && pdftoppm -png -singlefile -scale-to-x 700 -scale-to-y -1 -H 560 page.pdf page";
    if (std::system(convert.c_str()) != 0) throw Exception("pdftoppm has failed.");
    // The cd above held only for the shell, so a relative target still counts from where the
    // program was started.
    CopyFile(folder + "page.png", target + "/printed-page.png");
  }

  // Called straight from main, with no test runner around it, so it has to call SetUp itself.
  void TestBody() override {
    SetUp();
    const auto result = [](int kind, int place, int riders, double money, double points) -> TValues {
      return {{"ClassNum", kind}, {"DudidNum", 2},  {"Place", place},        {"NumRiders", riders},
              {"JudgeNum1", 1},   {"ClassFee", 15}, {"ClassPoints", points}, {"PrizeMoney", money}};
    };
    // The second of three: both arrows that turn the pages are there.
    const TDateTime day = EncodeDate(2025, 6, 14);
    Write(EncodeDate(2025, 5, 10), 1, {result(1, 2, 10, 30, 5)});
    Write(day, 2, {result(1, 1, 12, 50, 6), result(2, 3, 9, 20, 4), result(3, 2, 7, 30, 5)});
    Write(EncodeDate(2025, 7, 5), 1, {result(1, 4, 11, 10, 3)});
    OpenShows();
    Click(*ShowResultsForm->NextBtn);
    DataModule1->ResultsTable->First();
    Take(*ShowResultsForm.Get(), "show-results");
    // Has to be in place before EditBtn is clicked, as the visit is photographed while its dialog
    // is open. Cancel then closes it.
    AnswerModal([&](TCustomForm& visit) {
      Take(visit, "visit");
      Click(Find(visit, "CancelBtn"));
    });
    Click(*ShowResultsForm->EditBtn);

    Insert(*DataModule1->JournalTable, {{"UserNum", 1}, {"Date", TVariant::OfDate(day)}, {"Memo", Entry}});
    Click(*MainForm->JournalBtn);
    Click(*JournalForm->EditBtn);
    MoveMouse(TPoint{5, 700});
    Take(*JournalForm.Get(), "journal");
    JournalForm->CancelRow();

    TBitmap stable, photo(311, 230);
    FindPicture("ABOUTPIC", stable);
    photo.Canvas()->Draw(0, 0, stable);
    photo.SaveToFile(PictureDir + "star.png");
    for (const char* text :
         {"Our stable", "Star on the morning of the Spring Fair, waiting for her apple", "Home again"})
      Insert(*DataModule1->PhotoTable,
             {{"UserNum", 1}, {"Photo", StoredPictureName(PictureDir + "star.png")}, {"Desc", text}});
    Click(*MainForm->PhotoBtn);
    Click(*PhotoAlbumForm->PrevBtn);
    Take(*PhotoAlbumForm.Get(), "photo-album");

    // Comes last, because it writes visits of 17 May and 21 June in between the three that the
    // pictures above count on.
    TakePrintedPage();
  }
};

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "usage: help_pictures FOLDER\n"), 2;
  // On a small screen windows are smaller than most riders see them.
  const std::string screen = TempFileName();
  WriteFile(screen, R"({"screens": [{"name": "", "x": 0, "y": 0, "width": 1280, "height": 1024, "logicalDpi": 96}]})");
  // A platform that is set already wins, and then this screen is not used; the locale is forced.
  // Both must be set before the TApplication, which reads them at its start.
  setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + screen).c_str(), 0);
  setenv("LC_ALL", "C", 1);
  TApplication application(argc, argv);
  DeleteFile(screen);
  PrepareTests();
  THelpPictures pictures;
  pictures.target = argv[1];
  pictures.TestBody();
}
