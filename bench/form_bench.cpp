// How long the record book's windows take to open, on a book of any size: from the click until they are painted.
//
//   book_bench FOLDER/Data; form_bench FOLDER
//
// For each step the middle and the best of several runs, and the processor's time in the best one.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "app/lists/list_editors.h"
#include "app/program.h"
#include "app/shows/class_result.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "platform/core/files.h"
#include "platform/ui/testing.h"

namespace {

struct TTimes {
  double Wall, Processor;
  static double Of(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
  }
  static TTimes Now() { return {Of(CLOCK_MONOTONIC), Of(CLOCK_PROCESS_CPUTIME_ID)}; }
};

std::vector<std::string> steps;  // in their order
std::map<std::string, std::vector<TTimes>> times;

void Note(const std::string& step, const TTimes& start) {
  const TTimes end = TTimes::Now();
  if (!times.count(step)) steps.push_back(step);
  times[step].push_back({end.Wall - start.Wall, end.Processor - start.Processor});
}

// With all that the window shows afterwards; by itself it would paint only what is new.
void Measure(const std::string& step, const std::function<void()>& work, TWinControl& window = *MainForm) {
  const TTimes start = TTimes::Now();
  work();
  PictureOf(window);
  Note(step, start);
  Settle();
}

void Escape(TCustomForm&) { TypeKey(VK_ESCAPE); }

// `open` shows a dialog; its time ends when that is painted. Then `work` uses the dialog and closes it.
void Open(const std::string& step, const std::function<void()>& open,
          const std::function<void(TCustomForm&)>& work = Escape) {
  const TTimes start = TTimes::Now();
  AnswerModal([=](TCustomForm& form) {
    PictureOf(form);
    Note(step, start);
    Settle();
    work(form);
  });
  open();
  Settle();
}

TmeFocusImage& Button(TCustomForm& form, const char* name) {
  return dynamic_cast<TmeFocusImage&>(*form.FindComponent(name));
}

void OpenUser(int number) {
  for (TCoolItem* item : MainForm->UserDropDown->Items())
    if (item->Caption() == "Rider " + std::to_string(number)) return Click(*item);
}

void ChangeVisit(TCustomForm& form) {
  Open(
      "one of its classes", [&] { Click(Button(form, "EditClassBtn")); },
      [](TCustomForm& dialog) {
        auto& result = dynamic_cast<TEditClassInShowForm&>(dialog);
        Measure("list of horses", [&] { result.DudidEdit->DropDown(); });
        result.DudidEdit->CloseUp(false);
        result.PlaceEdit->SetFocus();
        TypeKey(VK_UP);
        Click(*result.OkBtn);
      });
  Measure("saving it", [&] { Click(Button(form, "OkBtn")); });
}

void Run(int run) {
  Measure(
      "users menu", [] { Click(*MainForm->UserBtn); }, *MainForm->UserDropDown);
  Measure("another user", [&] { OpenUser(run % 40 + 1); });
  Measure("show results", [] { Click(*MainForm->ShowBtn); });
  Measure("next visit", [] { Click(*ShowResultsForm->NextBtn); });
  Measure("previous visit", [] { Click(*ShowResultsForm->PrevBtn); });
  Measure("list of visits", [] { ShowResultsForm->DateSelector->DropDown(); });
  ShowResultsForm->DateSelector->CloseUp(false);
  Measure("another user with the show results open", [&] {
    Click(*MainForm->UserBtn);
    OpenUser(run % 40 + 2);
  });

  const TShowResultsForm& book = *ShowResultsForm.Get();
  Open("points of the year", [&] { Click(*book.PointBtn); });
  Open("money of the year", [&] { Click(*book.MoneyBtn); });
  Open("class fees of the year", [&] { Click(*book.FeesBtn); });
  Open("show costs of the year", [&] { Click(*book.CostsBtn); });
  Open(
      "a visit to change", [&] { Click(*book.EditBtn); }, ChangeVisit);
  Open(
      "date of a new visit", [&] { Click(*book.NewBtn); },
      [](TCustomForm&) { Open("show of a new visit", [] { TypeKey(VK_RETURN); }); });

  Open("cost categories", TCostCategoriesForm::EditCostCategories);
  Open("point systems", TPointSystemForm::EditPointSystems);
  Open("judges", TJudgeForm::EditJudges);
  Open("horses", TDudidForm::EditHorses);
  Open("classes", TClassForm::EditClasses);
  Open("show names", TShowForm::EditShowNames);
  Open("name of a user", [] { MainForm->AddUserMenuClick(nullptr); });
  Open("new password", [] { MainForm->PasswordMenuClick(nullptr); });
  Open("background", [] { MainForm->ShowBackgroundDialog(); });
  Measure("closing the show results", [&] { Click(*book.ExitBtn); });
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "form_bench FOLDER\n"), 2;
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  TApplication application(argc, argv);
  PrepareTests();
  TTestShell silence;
  TTestClock clock;  // menus would close: the desktop's mouse is elsewhere
  SetCursorPos({700, 700});
  SetProgramFile(std::string(argv[1]) + "/paddora");
  const TTimes start = TTimes::Now();
  TProgram program;
  if (!program.Ready()) return 1;
  MainForm->ShowTips = false, MainForm->WizardRan = true;
  MainForm->Show();
  PictureOf(*MainForm);
  Note("the program", start);
  clock.Advance(1000);  // the splash goes
  Settle();
  for (int run = 0; run < 15; ++run) Run(run);

  for (const std::string& step : steps) {
    std::vector<TTimes>& runs = times[step];
    std::sort(runs.begin(), runs.end(), [](const TTimes& a, const TTimes& b) { return a.Wall < b.Wall; });
    std::printf("%-42s %8.1f ms, best %8.1f (%.1f)\n", step.c_str(), runs[runs.size() / 2].Wall, runs[0].Wall,
                runs[0].Processor);
  }
  for (const std::string& error : TakeErrors()) std::fprintf(stderr, "%s\n", error.c_str());
}
