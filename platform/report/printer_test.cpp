#include "platform/report/printer.h"

#include <gmock/gmock.h>

#include "platform/core/files.h"
#include "platform/graphics/bitmap.h"
#include "platform/report/pdf_document.h"
#include "platform/report/printer_form.h"
#include "platform/report/printer_testing.h"
#include "platform/ui/testing.h"
#include "platform/widgets/dialogs.h"

namespace {

using testing::ElementsAre;

TEST(Paper, FollowsTheCountry) {
  for (const char* name : {"en_US.UTF-8", "fr_CA", "es_MX.UTF-8", "C.UTF-8", ""})
    EXPECT_EQ(PaperOfLocale(name).Code, DMPAPER_LETTER) << name;
  for (const char* name : {"en_GB.UTF-8", "de_DE@euro", "es_ES"})
    EXPECT_EQ(PaperOfLocale(name).Code, DMPAPER_A4) << name;
}

TEST(Printer, BeginsWithTheDefaultAndKeepsAChoice) {
  TTestPrinters system({"Stable", "Kitchen"});
  TPrinter printer;
  EXPECT_THAT(printer.Printers(), ElementsAre("PDF file", "Kitchen", "Stable"));
  EXPECT_EQ(printer.PrinterIndex(), 2);
  printer.SetPrinterIndex(1);
  system.queues.push_back({"Attic", "Attic"});
  printer.Refresh();
  EXPECT_EQ(printer.PrinterIndex(), 2) << "still the kitchen's";
  system.queues.clear();
  printer.Refresh();
  EXPECT_TRUE(printer.ToFile());
  EXPECT_THROW(printer.BeginDoc("Nowhere"), EPrinter);
}

TEST(Printer, TextStandsWhereItIsPutOnTheTraysPaper) {
  TTestPrinters system({"Stable"});
  system.tray = {DMPAPER_A4, 6.35, 12.7, 6.35, 12.7};
  TPrinter printer;
  EXPECT_EQ(printer.PrintableRect(), (TRect{24, 48, 770, 1075}));
  printer.SetOrientation(poLandscape);
  TPrintJob job(printer, "Notes");
  printer.Canvas().TextOut(96, 96,
                           "Zo\xEB won \x80"
                           "5");
  printer.NewPage();
  printer.SetResolution(288);
  printer.Canvas().TextOut(288 * 10, 288, "Far");
  EXPECT_THROW(printer.SetPaperSize(DMPAPER_A5), EPrinter);
  EXPECT_TRUE(system.jobs.empty());
  job.Finish();

  ASSERT_EQ(system.jobs.size(), 1u);
  EXPECT_EQ(system.jobs[0].Paper, "A4");
  const auto pages = ReadPdf(system.jobs[0].Pdf);
  ASSERT_EQ(pages.size(), 2u);
  EXPECT_NEAR(pages[0].Width, 842, 1);
  EXPECT_THAT(pages[0].Lines, ElementsAre("Zoë won €5"));
  EXPECT_NEAR(pages[0].Words.at(0).Left, 72, 0.5);
  EXPECT_NEAR(pages[0].Words.at(0).Top, 72, 2);
  EXPECT_NEAR(pages[1].Words.at(0).Left, 720, 0.5);
}

TEST(Printer, AYearOfPhotosCanBeSent) {
  TBitmap photo;
  photo.SetPixelFormat(pf24bit);
  photo.SetSize(3000, 2000);
  TPdfDocument page("Photo", 210, 297, 96);
  page.Canvas().StretchDraw({96, 96, 96 + 3 * 96, 96 + 2 * 96}, photo);
  EXPECT_THAT(page.Finish(), testing::HasSubstr("/Width 900\n/Height 600"));
}

TEST(Printer, AFileIsWholeOrAsItWas) {
  const TTestPrinters system;
  const std::string name = TempFileName();
  WriteFile(name, "older");
  TPrinter printer;
  printer.SetFileName(name);
  {
    const TPrintJob given_up(printer, "Notes");
    printer.NewPage();
  }
  EXPECT_EQ(ReadFile(name), "older");

  printer.SetFileName(name + "/below a file.pdf");
  printer.BeginDoc("Notes");
  EXPECT_THAT([&] { printer.EndDoc(); }, testing::ThrowsMessage<EPrinter>(testing::HasSubstr("below a file.pdf")));
  EXPECT_FALSE(printer.Printing());
  DeleteFile(name);
}

TEST(PrinterForm, FollowsItsRows) {
  Application().SetTitle("The Stable's Book");
  for (const auto& [printers, list, form] : {std::tuple{0u, 40, 192}, {2u, 116, 230}, {9u, 192, 306}}) {
    const TTestPrinters system(std::vector<std::string>(printers, "Stable"));
    const TOwned<TPrinterForm> shown(New<TPrinterForm>(nullptr, Printer(), "Notes"));
    EXPECT_EQ(shown->Caption(), "The Stable's Book");
    EXPECT_EQ(shown->PrinterList->Height(), list);
    EXPECT_EQ(shown->Height(), form);
    EXPECT_EQ(shown->NoPrinterLabel->Visible(), printers == 0);
    EXPECT_EQ(shown->PrintButton->Caption(), printers ? "&Print" : "&Save...");
  }
}

TEST(PrinterForm, StaysOpenWhenNoFileIsNamed) {
  const TTestPrinters system({"Stable"});
  AnswerDialog(std::nullopt);
  AnswerModal([](TCustomForm& form) {
    TypeKey(VK_HOME);
    TypeKey(VK_RETURN);
    EXPECT_EQ(form.ModalResult(), mrNone);
    TypeKey(VK_ESCAPE);
  });
  EXPECT_FALSE(ChoosePrinter(Printer(), "Notes"));
  EXPECT_EQ(Printer().PrinterIndex(), 1);

  AnswerDialog(TempFolder() + "notes.pdf");
  AnswerModal([](TCustomForm& form) {
    MoveMouse(*dynamic_cast<TPrinterForm&>(form).PrinterList, 100, 10);
    ClickMouse();
    ClickMouse();
  });
  EXPECT_TRUE(ChoosePrinter(Printer(), "Notes")) << "by a double click";
  EXPECT_EQ(Printer().FileName(), TempFolder() + "notes.pdf");
}

// Who says yes to "replace Users.DAT?" has not lost it.
TEST(PrinterForm, AFileIsAlwaysAPdf) {
  const TTestPrinters system;
  const std::string folder = TempFileName() + "/", table = folder + "Users.DAT";
  ForceDirectories(folder);
  const auto choose = [&](const std::vector<std::string>& answers) {
    for (const std::string& answer : answers) AnswerDialog(answer);
    AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
    EXPECT_TRUE(ChoosePrinter(Printer(), "Notes"));
    return Printer().FileName();
  };
  EXPECT_EQ(choose({table}), table + ".pdf");
  EXPECT_EQ(choose({folder + "Notes.PDF"}), folder + "Notes.PDF");
  WriteFile(table + ".pdf", "older");
  EXPECT_EQ(choose({table, folder + "other.pdf"}), folder + "other.pdf") << "asked again";
  EXPECT_EQ(choose({folder + "Taxes 12/29/26.pdf", folder + "Taxes 12-29-26.pdf"}), folder + "Taxes 12-29-26.pdf")
      << "asked again, with this name";
  DeleteFile(table + ".pdf");
  RemoveDirectory(folder);
}

}  // namespace
