#include "platform/report/report.h"

#include <gmock/gmock.h>

#include "platform/core/files.h"
#include "platform/data/memory_dataset.h"
#include "platform/report/print_run.h"
#include "platform/report/printer_testing.h"
#include "platform/ui/session_end.h"
#include "platform/ui/testing.h"

namespace {

using testing::ElementsAre;

constexpr const char* ListForm = R"(TForm Form
  TReport Report SideMargin=10 EndMargin=12.7
    TBand Header BandType=btPageHeader Height=20
      TReportLabel Title 0 0 180 7 "Horses" Points=14 Alignment=taCenter
    TBand Row BandType=btDetail Height=10
      TReportDBText Name 0 0 50 5 DataField=Name
    TBand End BandType=btSummary Height=10
      TReportLabel Last 0 0 50 5 "End")";

constexpr const char* Story = R"(TForm Form
  TReport Report SideMargin=10 EndMargin=12.7
    TBand Header BandType=btPageHeader Height=20
      TReportLabel Title 0 0 180 7 "Story"
    TBand Row BandType=btDetail Height=10
      TReportRichText Text 10 0 150 10 Points=11
    TBand End BandType=btSummary Height=10
      TReportLabel Last 0 0 50 5 "End")";

struct Report : testing::Test {
  TTestPrinters system{{"Stable"}};
  TOwned<TForm> form{New<TForm>(nullptr)};
  TMemoryDataSet* horses = new TMemoryDataSet(form.get());

  template <class T>
  T& Part(const char* name) {
    return dynamic_cast<T&>(*form->FindComponent(name));
  }
  TReport& List(int rows) {
    ReadDescription(*form, ListForm);
    horses->FieldDefs().Add({"Name", ftString, 60});
    for (int i = 1; i <= rows; ++i) horses->AddRecord({"Horse " + std::to_string(i)});
    horses->Open();
    Part<TReport>("Report").SetDataSet(horses);
    return Part<TReport>("Report");
  }
  std::vector<TPdfPage> Printed() {
    AnswerPrintRun(1);
    EXPECT_TRUE(Part<TReport>("Report").Print("Test"));
    return ReadPdf(system.jobs.at(system.jobs.size() - 1).Pdf);
  }

  // All lines below the header, which must stand on every page; nothing may reach into the lower margin.
  static std::vector<std::string> Body(const std::vector<TPdfPage>& pages, const std::string& header) {
    std::vector<std::string> lines;
    for (const TPdfPage& page : pages) {
      EXPECT_EQ(page.Lines.at(0), header);
      lines.insert(lines.end(), page.Lines.begin() + 1, page.Lines.end());
      for (const TPdfWord& word : page.Words) EXPECT_LE(word.Bottom, page.Height - 36 + 1) << word.Text;
    }
    return lines;
  }
};

TEST_F(Report, EveryRowIsPrintedOnceOnLetterAndA4) {
  List(69);  // fills three pages of Letter, so that the summary needs a fourth
  std::vector<std::string> expected;
  for (int i = 1; i <= 69; ++i) expected.push_back("Horse " + std::to_string(i));
  expected.push_back("End");
  for (const auto& [paper, count, height] : {std::tuple{DMPAPER_LETTER, 4u, 792}, {DMPAPER_A4, 3u, 842}}) {
    system.tray.Code = paper;
    const auto pages = Printed();
    ASSERT_EQ(pages.size(), count);
    EXPECT_NEAR(pages[0].Height, height, 1);
    EXPECT_EQ(Body(pages, "Horses"), expected);
  }
}

TEST_F(Report, PaperThatTheLayoutDoesNotFitIsNotUsed) {
  List(0);
  system.tray.Code = DMPAPER_A5;
  EXPECT_THAT(Body(Printed(), "Horses"), ElementsAre("End"));
  EXPECT_EQ(system.jobs[0].Paper, CountryPaper().Name);
}

TEST_F(Report, ABandMayBeLeftOutAndALongTextShrinks) {
  List(3);
  const std::string wide(30, 'W');
  horses->AddRecord({wide});
  horses->Refresh();
  Part<TBand>("Row").BeforePrint = [&](TObject*, bool& print) { print = horses->RecNo() != 2; };
  const auto pages = Printed();
  EXPECT_THAT(Body(pages, "Horses"), ElementsAre("Horse 1", "Horse 3", wide, "End"));
  const auto word = std::ranges::find(pages[0].Words, wide, &TPdfWord::Text);
  ASSERT_NE(word, pages[0].Words.end());
  EXPECT_LE(word->Right, 60 * 72 / 25.4 + 1);
}

TEST_F(Report, FormattedTextRunsOverPagesInWholeLines) {
  ReadDescription(*form, Story);
  std::string rtf = R"({\rtf1\ansi{\fonttbl{\f0 Arial;}})", words;
  for (int i = 0; i < 1500; ++i) {
    const std::string word = "w" + std::to_string(i) + " ";
    rtf += (i % 7 ? "{" : "{\\b") + std::string(i / 100 % 3 ? "\\fs22 " : "\\fs48 ") + word +
           (i % 90 == 89 ? "}\\par " : "}");
    words += word;
  }
  for (int i = 0; i < 80; ++i) rtf += "\\par ";
  Part<TReportRichText>("Text").SetText(rtf + "}");
  const auto pages = Printed();
  EXPECT_GT(pages.size(), 3u);
  std::string printed;
  for (const std::string& line : Body(pages, "Story")) printed += line + " ";
  EXPECT_EQ(printed, words + "End ");
  for (const TPdfPage& page : pages) EXPECT_GT(page.Lines.size(), 1u) << "an empty page";
}

TEST_F(Report, ARunIsOneDocumentWithAPageForEachReport) {
  TReport& report = List(1);
  AnswerPrintRun(1);
  EXPECT_TRUE(TPrintRun::Run("Both", 2, [&](TPrintRun&) { report.Print("One"), report.Print("Two"); }));
  ASSERT_EQ(system.jobs.size(), 1u);
  EXPECT_EQ(system.jobs[0].Title, "Both");
  EXPECT_EQ(ReadPdf(system.jobs[0].Pdf).size(), 2u);
}

TEST_F(Report, CancelStopsAndLeavesNoFile) {
  Application().SetTitle("The Stable's Book");
  TReport& report = List(100);
  const std::string file = TempFileName();
  int rows = 0;
  Part<TBand>("Row").BeforePrint = [&](TObject*, bool&) {
    if (++rows < 50) return;
    auto& progress = dynamic_cast<TReportProgressForm&>(*Screen().ActiveForm());
    EXPECT_EQ(progress.Caption(), "The Stable's Book");
    EXPECT_EQ(progress.TitleLabel->Caption(), "Saving ...");
    EXPECT_NEAR(progress.ProgressDone->Width(), progress.ProgressBar->Width() / 2, 6);
    TypeKey(VK_ESCAPE);
  };
  AnswerPrintRun(file);
  EXPECT_FALSE(report.Print("Test"));
  EXPECT_EQ(rows, 50);
  EXPECT_FALSE(FileExists(file));
}

TEST_F(Report, EscapeStopsIt) {
  TReport& report = List(100);
  int rows = 0;
  Part<TBand>("Row").BeforePrint = [&](TObject*, bool&) {
    if (++rows == 50) PressKeyLater(VK_ESCAPE);
  };
  AnswerPrintRun(1);
  EXPECT_FALSE(report.Print("Test"));
}

TEST_F(Report, TheEndOfTheSessionStopsItToo) {
  TReport& report = List(100);
  int rows = 0;
  Part<TBand>("Row").BeforePrint = [&](TObject*, bool&) {
    if (++rows == 50) EndWithoutAsking();
  };
  AnswerPrintRun(1);
  EXPECT_FALSE(report.Print("Test"));
  Settle();
  ResumeAsking();
  EXPECT_EQ(rows, 50);
  EXPECT_TRUE(system.jobs.empty());
}

TEST_F(Report, AFailureReachesTheCallerAndPrintsNothing) {
  TReport& report = List(3);
  system.failure = "The printer is switched off.";
  AnswerPrintRun(1);
  EXPECT_THAT([&] { report.Print("Test"); }, testing::ThrowsMessage<EPrinter>(system.failure));

  system.failure.clear();
  Part<TReportDBText>("Name").SetDataField("Colour");
  AnswerPrintRun(1);
  EXPECT_THROW(report.Print("Test"), EDatabaseError);
  EXPECT_TRUE(system.jobs.empty());
}

}  // namespace
