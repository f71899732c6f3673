// The same keys leave the same book, however busy the program is. A rider types an evening twice, in copies of one
// book: slowly, and quickly while the program stands still now and then. This program tells where the two differ, in
// what is stored, what the fields show, and who gets the next key.
//
//   same_keys --runs N --seed N            the evenings below, and one that it makes up, for each seed
//   same_keys --evening visit --runs N     one of them
//   same_keys --keys '&r<Down>\r' --runs N  one of your own; with --runs 0 it tells what each look at the screen shows
//
// Run it from the project's folder.
#include <deque>
#include <filesystem>
#include <random>

#include "app/app_testing.h"
#include "app/book/book_testing.h"
#include "app/common/settings.h"
#include "controls/chrome/popup_menu.h"
#include "platform/core/files.h"
#include "platform/core/registry.h"
#include "platform/report/printer_testing.h"
#include "platform/widgets/dialogs.h"
#include "tools/book_compare.h"

namespace {

// At | she waits until the program is done, and reads.
struct TEvening {
  const char* Name;
  std::string Keys;
};
const std::vector<TEvening> Evenings = {
    {"wizard",
     "&u<Up><Up>\r&tw&n&n&dZoe Miller\r&n&d&nNutmeg\r<Esc>&n&d&nKeyhole\r&nReining\r<Esc>&n&d&nPony Day\r<Esc>"
     "&n&d&nFay\r<Esc>&n|\r"},
    {"names",
     "&u<Up><Up>\r&th&nNutmeg\r&nOreo\r<Up>&c the Great\r<Up>&d|<Esc><Up>&d|&y&nPoppy\r<Esc>"
     "&ts<End>&c of 2026\r<Esc>&to&nStalls\r&nFeed\r<End>&d|<Left>\r"},
    {"visit",
     "&u<Up><Up>\r&r&n5/3/2026\r<Down>\r&aBarrels\tStar\t2\t12\t20\t12.50\t5\tAmes\t\r"
     "&aPoles\tLuna\t1\t9\t\t15\r&aTrail\tOld Bess\t3\t7\r^\t&aFuel\t33.33\r&aHay\t7\r&s"},
    {"fee", "&u<Up><Up>\r&r&c&c\t\t\t\t\t15\r<Down>&c\t\t\t\t\t17.50\r&s&n6/1/2026\r\r&aTrail\tMajor\t\r&s"},
    {"journal",
     "&u<Up><Up>\r&j&n6/10/2026\rWe came home with ^bblue^b!\r\rI washed my horse.&s^fwashed\r<Esc>brushed&s"},
    {"album", "&u<Up><Up>\r&b&n&p|Star and me&s&n&p|Luna&s&c and I&s"},
    {"summary", "&u<Up>\r&r&o|<Esc>&m<Down>"},
};

// --- Playing --------------------------------------------------------------------------------------------------------

// A rider who sits at the program in a process of its own, until the process ends.
class TRider {
 public:
  explicit TRider(unsigned seed) : random_(seed) {}
  virtual ~TRider() = default;

 protected:
  virtual void Look() = 0;
  virtual void Moment() {}

  int Below(int limit) { return static_cast<int>(random_() % static_cast<unsigned>(limit)); }

  TDesk desk_{[this] {
                if (MainForm && MainForm->Showing()) Look();
              },
              [this] { Moment(); }};

 private:
  std::mt19937 random_;
};

// She typed on at a question without a look at it, and what came of that depends on her pace. It happens in evenings
// that were made up letter by letter: typed as a word, they find another row.
constexpr const char* Unread = "@unread";

// Seed 0 is never in a hurry: the program is done with each key before the next comes.
class TPlayer : public TRider {
 public:
  TPlayer(std::string keys, unsigned seed, std::string file)
      : TRider(seed), keys_(std::move(keys)), slow_(seed == 0), file_(std::move(file)) {}

 private:
  void Look() override {
    looks_ += "@" + std::exchange(typed_, "") + "\n";
    read_ = Screen().ActiveForm();
    for (const std::string& line : BookAsText()) looks_ += line + "\n";
    if (keys_.empty()) {
      WriteFile(file_, unread_ ? Unread : looks_);
      std::_Exit(0);
    }
    for (int after = 0; !keys_.empty();) {
      const TStroke stroke = NextOf(keys_);
      keys_.erase(0, stroke.Written.size());
      if (stroke.Written == "|") return;
      after += slow_ ? 700 : pace_ + Below(pace_) + (Below(6) ? 0 : 200 + Below(500));  // she looks for a key
      desk_.Plan(after, [=, this] {
        const TCustomForm* form = Screen().ActiveForm();
        unread_ = unread_ || (slow_ && form && form->SafeAnswer() && form != read_.Get());
        typed_ += (still_ ? "" : " ") + OneLine(stroke.Written);
      });
      Plan(desk_, after, stroke);
    }
  }

  void Moment() override {
    if (slow_ || !desk_.Planned() || Below(often_)) return;
    still_ = true;
    desk_.StandStill(Below(longest_));
    still_ = false;
  }

  std::string keys_;  // to come
  const bool slow_;
  const std::string file_;
  const int pace_ = 30 + Below(100), often_ = 1 << Below(10), longest_ = 50 << Below(7);
  bool still_ = false, unread_ = false;
  TRef<TCustomForm> read_;  // what she has looked at last
  std::string typed_, looks_;
};

// Makes up an evening: what one may well press in the window in front, but nothing that is pressed at a question
// without reading it, nor Enter or Escape twice.
class TInventor : public TRider {
 public:
  TInventor(unsigned seed, std::string file) : TRider(seed), file_(std::move(file)) {}

 private:
  using TWords = std::vector<const char*>;

  const char* OneOf(const TWords& words) { return words[Below(static_cast<int>(words.size()))]; }

  const char* Choose(const TCustomForm& form) {
    static const std::map<std::string, TWords> words = {
        {"MainForm", {"&r",   "&r&n", "&j",     "&j&n",  "&b",           "&b&n&p",   "&th",       "&tc",
                      "&tj",  "&ts",  "&to",    "&tw",   "&u<Up><Up>\r", "&u<Up>\r", "&u&aZoe\r", "&u&cClara\r",
                      "&n",   "&n",   "&c",     "&c",    "&c",           "&s",       "&s",        "&d",
                      "&l",   "&o",   "&m",     "&p",    "\r",           "\b",       "We rode",   " and Luna won. ",
                      "^b",   "^s",   "^a",     "^x",    "^v",           "^z",       "^fwe\r",    "^fLuna\r",
                      "<F3>", "<Up>", "<Left>", "<Del>", "5/4/2026\r",   "\t"}},
        {"GetShowDateForm", {"5/4/2026\r", "5/5/2026\r", "6/1/2026\r", "\r", "<Up>\r", "1/7/2026\r"}},
        {"GetJournalDateForm", {"5/4/2026\r", "5/5/2026\r", "6/1/2026\r", "\r", "<Up>\r", "1/7/2026\r"}},
        {"GetShowNameForm", {"<End>\r", "<Down>\r", "\r", "&n", "&nPony Day\r"}},
        {"EditShowForm", {"&a", "&a", "&a", "&c", "&c", "&d", "^\t", "&s", "&s", "<Down>", "<Up>", "<Esc>", "&l", " "}},
        {"EditClassInShowForm",
         {"Barrels\t",
          "Poles\t",
          "Star\t",
          "Luna\t",
          "Major\t",
          "1\t",
          "2\t",
          "12\t",
          "12.50\t",
          "x",
          "\t",
          "\t\t",
          "&o",
          "&o",
          "\r",
          "\r",
          "<Esc>",
          "Ames\t",
          "<Down>",
          "Barrels\tStar\t2\t12\t20\t12.50\r",
          "Trail\tLuna\t3\t9\t\t15\r",
          "\t\t\t\t\t17\r"}},
        {"EditCategoryInShowForm", {"Fuel\t", "Hay\t", "33.33\r", "7\r", "\t", "&o", "<Esc>", "Fuel\t12\r"}},
        {"SetupWizardForm", {"&n", "&n", "&n", "&d", "&b", "\r", "<Esc>"}},
        {"EditUserNameForm", {"Zoe\r", "Clara\r", "<Esc>"}},
        {"PrinterForm", {"<Home>\r", "<Esc>"}},
        {"", {"&n", "&nNutmeg\r", "&nOreo\r", "&nFritz\r", "&nHazel\r", "&c",    "&c Two\r", "&c<Home>Old \r",
              "&d", "&d",         "<Down>",   "<Up>",      "\r",        "<Esc>", "<Esc>",    "&e",
              "&l", "\t",         "<End>",    "<Home>",    "&s",        "&p",    " "}}};
    const auto own = words.find(form.Name());
    return OneOf(own == words.end() || Below(20) == 0 ? words.at("") : own->second);
  }

  void Look() override {
    constexpr std::size_t length = 150;
    const TCustomForm& form = *Screen().ActiveForm();
    const bool question = form.SafeAnswer();
    if (evening_.size() > length) {
      WriteFile(file_, evening_);
      std::_Exit(0);
    }
    if (question)
      next_ = form.SafeAnswer()->Name() == "OkBtn" ? "\r" : OneOf({"&y", "&y", "<Left>\r", "<Right>\r", "\r", "<Esc>"});
    while (next_.empty() || next_.starts_with("&x")) next_ = Choose(form);
    const TStroke stroke = NextOf(next_);
    next_.erase(0, stroke.Written.size());
    const bool again = (stroke.Key == VK_RETURN || stroke.Key == VK_ESCAPE) && evening_.ends_with(stroke.Written);
    evening_ += (question || again ? "|" : "") + stroke.Written;
    Plan(desk_, 100, stroke);
  }

  const std::string file_;
  std::string evening_, next_ = "&u<Up><Up>\r";
};

// `rider` is made when the program can be.
template <class T, class... Args>
void Work(const std::string& folder, Args... args) {
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  setenv("LC_ALL", "C.UTF-8", 1);
  for (const char* name : {"HOME", "XDG_RUNTIME_DIR"}) setenv(name, folder.c_str(), 1);
  int count = 1;
  char name[] = "same_keys", *arguments[] = {name, nullptr};
  TApplication application(count, arguments);
  SetRegistryFile("");
  SetProgramFile(folder + "paddora");
  application.OnException = [](TObject*, const std::exception& error) { TProgram::Report(error); };
  NobodyAnswers = [&](const std::string& dialog) {
    AnswerDialog(folder + (dialog.find("save") != dialog.npos ? "printed.pdf" : "star.png"));
  };
  const TTestShell shell;
  const TTestPrinters printers;
  const T rider(args..., folder + "result");
  const TProgram program;
  if (program.Ready()) application.Run();
}

// --- Comparing ------------------------------------------------------------------------------------------------------

struct TLook {
  std::string Keys;  // since the one before
  TLines Lines;
};
using TLookList = std::vector<TLook>;

// A rider at work with a copy of the book.
template <class T>
class TWork {
 public:
  template <class... Args>
  TWork(const std::string& book, Args... args) : folder_(TempFileName() + "/") {
    std::filesystem::copy(book, folder_, std::filesystem::copy_options::recursive);
    constexpr unsigned seconds_to_hang = 100;
    process_ = Apart([&] { return Work<T>(folder_, args...), 0; }, seconds_to_hang);
  }

  std::string Result() const {
    const std::string end = EndOf(process_), file = folder_ + "result";
    const std::string result = !end.empty() ? "@ It " + end : FileExists(file) ? ReadFile(file) : "@ It was closed";
    std::filesystem::remove_all(folder_);
    return result;
  }

 private:
  std::string folder_;
  pid_t process_;
};

TLookList Looks(const std::string& result) {
  TLookList looks;
  for (const std::string_view line : Split(result, '\n'))
    if (line.starts_with('@'))
      looks.push_back({std::string(line.substr(1)), {}});
    else if (!line.empty())
      looks.back().Lines.emplace_back(line);
  return looks;
}

std::string Missing(const TLines& from, const TLines& to, const char* sign) {
  std::string text;
  int told = 0;
  for (const std::string& line : from)
    if (std::ranges::find(to, line) == to.end() && ++told < 9) text += std::string("  ") + sign + " " + line + "\n";
  return text;
}

void TellEvening(const TLookList& looks) {
  for (std::size_t i = 1; i < looks.size(); ++i)
    std::cout << looks[i].Keys << "\n"
              << Missing(looks[i - 1].Lines, looks[i].Lines, "-") << Missing(looks[i].Lines, looks[i - 1].Lines, "+");
}

// Says where the book becomes another one; empty: nowhere.
std::string Difference(const TLookList& slow, const TLookList& quick) {
  for (std::size_t i = 0; i < std::max(slow.size(), quick.size()); ++i) {
    if (i >= slow.size() || i >= quick.size()) return " She looked more often when it was slow, or less.\n";
    if (slow[i].Lines != quick[i].Lines || slow[i].Lines.empty())
      return quick[i].Keys + "\n" + Missing(slow[i].Lines, quick[i].Lines, "slow ") +
             Missing(quick[i].Lines, slow[i].Lines, "quick");
  }
  return {};
}

}  // namespace

int main(int argc, char** argv) {
  std::map<std::string, std::string> options = {{"--seed", "1"}, {"--runs", "10"}, {"--keys", ""}, {"--evening", ""}};
  for (int i = 1; i + 1 < argc; i += 2) options[argv[i]] = argv[i + 1];
  const unsigned first = std::stoul(options["--seed"]), runs = std::stoul(options["--runs"]);
  const std::string book = TempFileName() + "/";
  if (const std::string end = EndOf(Apart([&] { return MakeBook(book, 4), 0; })); !end.empty())
    return std::cerr << "Making the book " << end << "\n", 2;
  std::vector<TEvening> evenings;
  for (const TEvening& evening : Evenings)
    if (std::string(evening.Name).find(options["--evening"]) != std::string::npos) evenings.push_back(evening);
  if (!options["--keys"].empty())
    evenings = {{"keys", ReplaceText(ReplaceText(options["--keys"], "\\r", "\r"), "\\t", "\t")}};

  std::vector<TLookList> slow;
  {
    std::vector<TWork<TPlayer>> work;
    for (const TEvening& evening : evenings) work.emplace_back(book, evening.Keys, 0);
    for (const auto& one : work) slow.push_back(Looks(one.Result()));
  }
  if (runs == 0)
    for (const TLookList& looks : slow) TellEvening(looks);

  const auto compare = [&](const TEvening& evening, const TLookList& known, unsigned seed) {
    if (known.front().Keys == "unread")
      return std::cout << evening.Name << ": keys go to a question that she has not read; | is a look at it\n", 1;
    const std::string difference = Difference(known, Looks(TWork<TPlayer>(book, evening.Keys, seed).Result()));
    if (difference.empty()) return 0;
    std::cout << evening.Name << ", seed " << seed << ": " + difference << std::flush;
    return 1;
  };
  const auto play = [&](unsigned seed) {
    int faults = 0;
    for (std::size_t i = 0; i < evenings.size(); ++i) faults += compare(evenings[i], slow[i], seed);
    if (evenings.size() > 1 || evenings.empty()) {
      const TEvening invented = {"invented", TWork<TInventor>(book, seed).Result()};
      const TLookList known = Looks(TWork<TPlayer>(book, invented.Keys, 0).Result());
      if (known.front().Keys == "unread") return faults;
      if (std::getenv("TRACE")) std::cout << seed << " " << OneLine(invented.Keys) << "\n", TellEvening(known);
      if (compare(invented, known, seed))
        ++faults, std::cout << "  in " << OneLine(invented.Keys) << "\n" << std::flush;
    }
    return faults;
  };
  constexpr unsigned side_by_side = 4;
  std::vector<pid_t> workers;
  for (unsigned worker = 0; worker < std::min(runs, side_by_side); ++worker)
    workers.push_back(Apart([&] {
      int faults = 0;
      for (unsigned seed = first + worker; seed < first + runs; seed += side_by_side) faults += play(seed);
      return std::min(faults, 100);
    }));
  bool same = true;
  for (const pid_t worker : workers) same = EndOf(worker).empty() && same;
  std::filesystem::remove_all(book);
  std::cout << (same ? "the same books\n" : "other books\n");
  return !same;
}
