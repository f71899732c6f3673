// Whoever presses the wrong button and types on must lose nothing. In every state of the record book this program
// presses every button, menu entry and Alt with every letter, types what was meant for another one, and tells what has
// gone or changed by it. What is typed into a field is no loss.
//
//   wrong_button                   all there is, which takes long
//   wrong_button --cases N         about so many of them, chosen by --seed N
//   wrong_button --state WORD      only states of that name; --press WORD: only such buttons
//   wrong_button --states 1        shows how each state looks, too
//
// Run it from the project's folder. Each state is reached once, by a process that then forks for each case.
#include <fcntl.h>

#include <filesystem>
#include <random>
#include <set>

#include "app/app_testing.h"
#include "app/book/book_testing.h"
#include "app/common/settings.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/registry.h"
#include "platform/report/printer_testing.h"
#include "platform/widgets/dialogs.h"
#include "tools/book_compare.h"

namespace {

struct TState {
  const char* Name;
  std::string Keys;
};

const std::string Book = "&uAnna\r", Shows = Book + "&r", Journal = Book + "&j", Album = Book + "&b";
const std::string NewVisit = Shows + "&n5/3/2026\rSpring\r&aBarrels\tStar\t2\t12\t20\t12.50\t5\tAmes\t\r";
const std::string ChangedVisit = Shows + "&c&aTrail\tOld Bess\t3\t7\r";
const std::string Photo = Album + "&n&pStar and me", Photos = Photo + "&s";

const std::vector<TState> States = {
    {"nobody's book", ""},
    {"book", Book},
    {"users menu", Book + "&u"},
    {"utility menu", Book + "&t"},
    {"help menu", Book + "&h"},
    {"new user", Book + "&u&a"},
    {"changed user", Book + "&u&c"},
    {"password", Book + "&tp"},
    {"wizard", Book + "&tw"},
    {"wizard, second page", Book + "&tw&n&n"},
    {"shows", Shows},
    {"shows, day", Shows + "&n"},
    {"shows, name", Shows + "&n5/3/2026\r"},
    {"shows, fees", Shows + "&l"},
    {"shows, points", Shows + "&o"},
    {"shows, printing", Shows + "&p"},
    {"new visit", NewVisit},
    {"new visit, users menu", NewVisit + "&u"},
    {"new visit, class", NewVisit + "&a"},
    {"new visit, filled class", NewVisit + "&aPoles\tLuna\t1\t9\t77.25\t"},
    {"new visit, changed class", NewVisit + "&c"},
    {"changed visit", ChangedVisit},
    {"journal", Journal},
    {"journal, day", Journal + "&n"},
    {"journal, finding", Journal + "^f"},
    {"new page", Journal + "&n6/10/2026\rUnwritten yesterdya at the stabel"},
    {"new page, users menu", Journal + "&n6/10/2026\rUnwritten yesterday&u"},
    {"changed page", Journal + "&cUnwritten "},
    {"album", Photos},
    {"album, new photo", Photo},
    {"album, changed photo", Photos + "&cUnwritten "},
    {"horses", Book + "&th"},
    {"horses, new", Book + "&th&n"},
    {"horses, changed", Book + "&th&c"},
    {"classes", Book + "&tc"},
    {"judges", Book + "&tj"},
    {"show names", Book + "&ts"},
    {"costs", Book + "&to"},
    {"costs, changed", Book + "&to&c"},
};

const std::vector<std::string> Texts = {"Daisy Miller",
                                        "Daisy Miller\t\r",
                                        "Clara Moss\r",
                                        "Clara Moss\t\r",
                                        "10/3/2026\r",
                                        "10/3/2026\t\r",
                                        "\r\r",
                                        "&n",
                                        "&nNutmeg\r",
                                        "33.33\t\r",
                                        "yes\r",
                                        "We rode.\r\rY",
                                        "Fritz at home\t\r\r",
                                        "Western\tLuna\t1\t9\t20\t12.50\t5\tBrown\t\r"};

// In a field they do what they say. A question must not take them for an answer.
const std::vector<std::string> Corrections = {"<Left>\b\r", "<Left><Del>\r", "<Down>\r", "\t\t<Up>\r"};

// --- The book -------------------------------------------------------------------------------------------------------

// The program knows its folder by this name. So a forked process works on with a copy of all files, the open ones too.
const std::string Here = "/proc/self/cwd/";

void TakeOwnFiles(const std::string& folder) {
  namespace fs = std::filesystem;
  const std::string before = fs::current_path().string() + "/";
  fs::copy(before, folder, fs::copy_options::recursive);
  fs::current_path(folder);
  std::vector<std::pair<int, std::string>> open;
  for (const auto& file : fs::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    const std::string name = fs::read_symlink(file.path(), gone).string();
    if (!gone && name.starts_with(before))
      open.emplace_back(std::stoi(file.path().filename()), name.substr(before.size()));
  }
  for (const auto& [number, name] : open) {
    const int own = ::open(name.c_str(), fcntl(number, F_GETFL) & O_ACCMODE);
    if (own < 0) throw EStreamError(name + " is open, and has gone");
    dup3(own, number, O_CLOEXEC);
    close(own);
  }
}

// --- What counts ----------------------------------------------------------------------------------------------------

using TRow = std::map<std::string, std::string>;  // values by field; "" is what the line is about

TRow RowOf(const std::string& line) {
  TRow row;
  std::string field;
  for (const std::string_view word : Split(line, ' ')) {
    const std::size_t sign = row.empty() ? 0 : word.find('=');
    if (sign != 0 && sign != word.npos) field = word.substr(0, sign);
    row[field] += " " + std::string(sign != word.npos && sign != 0 ? word.substr(sign + 1) : word);
  }
  row.erase("UsedNum");
  return row;
}

bool HasWords(const std::string& text, const std::string& words) {
  return std::ranges::all_of(Split(words, ' '), [&](std::string_view word) { return text.find(word) != text.npos; });
}

bool IsPage(const std::string& name) { return name == "Memo" || name.find("RichEdit") != name.npos; }

constexpr std::string_view Unsaved = " Unsaved";

bool IsName(const std::string& text) { return std::isalpha(static_cast<unsigned char>(text[1])); }

// What was added to a page, behind a name or to an empty field is no loss, but for a password. A row of the visit that
// is being written must stand there, or be stored when nobody is `writing` any more.
bool Holds(const TRow& now, const TRow& before, bool writing) {
  if (now.contains("PasswordHash") != before.contains("PasswordHash")) return false;
  return std::ranges::all_of(before, [&](const auto& value) {
    const auto& [field, text] = value;
    const auto found = now.find(field);
    if (field.empty() && text.starts_with(Unsaved)) return !writing || found->second.starts_with(Unsaved);
    if (field.empty()) return text == found->second;
    if (found == now.end()) return false;
    if (IsPage(field)) return HasWords(found->second, text);
    return IsName(text) ? found->second.starts_with(text) : found->second == text;
  });
}

void AddPages(TWinControl& control, TLines& lines) {
  if (auto* page = dynamic_cast<TwwDBRichEdit*>(&control); page && !page->ReadOnly() && !page->Text().empty())
    lines.push_back(OneLine("Form." + page->Name() + ": " + page->Text()));
  for (TControl* child : control.Controls())
    if (auto* inner = dynamic_cast<TWinControl*>(child); inner && inner->Visible()) AddPages(*inner, lines);
}

// Nobody can work on afterwards: what is being filled in is given up, to see the rows below.
TLines AllThereIs() {
  TLines lines = BookAsText();
  for (TCustomForm* form : Screen().Forms())
    if (form->Showing()) AddPages(*form, lines);
  for (const std::string& section : SettingsFile->ReadSections())
    for (const auto& [key, value] : SettingsFile->ReadSectionValues(section))
      lines.push_back(OneLine("Form." + section + ": " + value));
  if (!DataModule1->EditingVisit()) return lines;
  bool filling = false;
  for (TDataSet* rows :
       {static_cast<TDataSet*>(DataModule1->VisitResultsTable), static_cast<TDataSet*>(DataModule1->VisitCostsTable)})
    if (rows->State() != dsBrowse) rows->Cancel(), filling = true;
  if (filling)
    for (const std::string& line : BookAsText())
      if (line.starts_with("Unsaved")) lines.push_back(line);
  return lines;
}

// Of the lines before, what is neither stored nor still being written. `typed`: by her, so no default.
TLines Losses(const TLines& before, const TLines& now, const std::string& typed) {
  std::string all;
  std::vector<TRow> rows;
  for (const std::string& line : now) all += line + "\n", rows.push_back(RowOf(line));
  const bool writing = all.find("\nUnsaved") != all.npos;
  std::string known;
  TLines losses;
  for (const std::string& line : before) {
    if (line.starts_with("Keys go to ")) continue;
    const std::string name = line.substr(0, line.find(':'));
    if (name.find("Form") == name.npos) {
      known += line + "\n";
      const TRow row = RowOf(line);
      if (std::ranges::none_of(rows, [&](const TRow& one) { return Holds(one, row, writing); })) losses.push_back(line);
    } else if (const std::string text = line.substr(name.size() + 2);
               HasWords(typed, text) && !HasWords(known, text) && !HasWords(all, text)) {
      const bool typed_over = !IsPage(name) && all.find(name + ":") != all.npos;
      if (!typed_over) losses.push_back(line);
    }
  }
  return losses;
}

// --- A case ---------------------------------------------------------------------------------------------------------

struct TPress {
  std::string Name;
  std::function<void()> Do;
  bool Asks = false;  // a question comes up
};

void GatherButtons(TControl& control, std::vector<TPress>& presses) {
  if (!control.Visible()) return;
  const std::string& name = control.Name();  // the arrows of a field have none; Undo takes back a word, as it says
  const bool button = control.Role() == rlButton && !name.empty() && name != "UndoButton";
  if (control.Enabled() && (button || control.Role() == rlMenuItem))
    presses.push_back({name.empty() ? control.Caption() : name, [&control] { Click(control); }});
  if (auto* parent = dynamic_cast<TWinControl*>(&control))
    for (TControl* child : parent->Controls()) GatherButtons(*child, presses);
}

constexpr const char* Nothing = "nothing";

std::vector<TPress> Presses() {
  std::vector<TPress> presses = {{Nothing, [] {}},
                                 {"Escape", [] { TypeKey(VK_ESCAPE); }},
                                 {"Right button", [] { RightClick(*Screen().ActiveControl()); }}};
  for (TWindow* window : TWindow::Stack())
    if (&window->Root() == Screen().ActiveForm() || window->Floating()) GatherButtons(window->Root(), presses);
  for (char letter = 'A'; letter <= 'Z'; ++letter)
    presses.push_back({std::string("Alt+") + letter, [letter] { TypeKey(letter, {ssAlt}); }});
  return presses;
}

// All that can be seen: two presses that lead to the same are one.
std::string Sight() {
  std::string sight;
  TLines lines = BookAsText();
  AddPages(*Screen().ActiveForm(), lines);
  for (const std::string& line : lines) sight += line + "\n";
  for (TWindow* window : TWindow::Stack()) {
    sight += std::string(window->Root().ClassName()) + " " + window->Root().Name();
    if (auto* box = dynamic_cast<TMsgForm*>(&window->Root())) sight += ": " + OneLine(box->MsgLabel->Caption());
    sight += "\n";
  }
  return sight;
}

// --- A state --------------------------------------------------------------------------------------------------------

struct TOptions {
  unsigned Seed = 1;
  int Cases = 0;  // in each state; 0: all
  bool Shows = false;
  std::string Press;  // a part of its name
};

// Sits at the program in a process of its own. In the one that has reached the state she only looks on, while her
// children press and type.
class TStranger {
 public:
  TStranger(TState state, TOptions options, std::string folder)
      : state_(std::move(state)),
        options_(options),
        folder_(std::move(folder)),
        random_(options.Seed + std::hash<std::string>{}(state_.Name)) {}

  // The program has come to its end.
  void Closed() {
    if (part_ == ptLooking) WriteFile(folder_ + "sight", "closed");
    if (part_ == ptTyping) Judge();
  }

 private:
  enum TPart { ptReaching, ptLooking, ptTyping };
  struct TCase {
    const TPress* Press;
    std::string Text;
    std::set<int> Pauses;
  };

  void Look() {
    if (!MainForm || !MainForm->Showing()) return;
    if (part_ == ptLooking) return Report();
    if (part_ == ptTyping) return Judge();
    if (!std::exchange(keys_planned_, true)) return Type(StrokesOf(state_.Keys), 500, {});
    TryThem();
  }

  static void Tell(const std::string& text) { std::cout << text + "\n" << std::flush; }

  // True in the child, which goes on as soon as it returns to the program.
  bool Fork(TPart part) {
    constexpr unsigned seconds_to_hang = 60;
    ++count_;
    const pid_t child = fork();
    if (child == 0) {
      alarm(seconds_to_hang);
      part_ = part;
      own_folder_ = folder_ + std::to_string(count_);
      TakeOwnFiles(own_folder_);
      return true;
    }
    const std::string end = EndOf(child);
    std::filesystem::remove_all(folder_ + std::to_string(count_));
    if (!end.empty()) ++faults_;
    if (!end.empty() && end != "ended with 1") Tell(case_ + "\t" + end);
    return false;
  }

  bool Try(const TPress& press, const std::string& text, const std::set<int>& pauses) {
    const std::vector<TStroke> strokes = StrokesOf(text);
    case_ = state_.Name + std::string("\t") + press.Name + "\t" + OneLine(text);
    for (const int pause : pauses) case_ += " " + std::to_string(pause);
    if (!Fork(ptTyping)) return false;
    Do(press);
    Type(strokes, 90, pauses);
    return true;
  }

  // Only those that lead anywhere, and one of those that lead to the same. True in a child.
  bool FindPresses() {
    std::set<std::string> sights;
    for (const TPress& press : Presses()) {
      case_ = state_.Name + std::string("\t") + press.Name;
      if (Fork(ptLooking)) return Do(press), true;
      if (press.Name == Nothing) KeepWhatIsThere();
      const std::string sight = ReadFile(folder_ + "sight");
      const bool is_new = sights.insert(sight).second && press.Name != Nothing;
      if (!is_new || press.Name.find(options_.Press) == std::string::npos) continue;
      presses_.push_back(press);
      presses_.back().Asks = sight.find("TMsgForm") != sight.npos;
    }
    return false;
  }

  void KeepWhatIsThere() {
    const std::string all = ReadFile(folder_ + "all");
    for (const std::string_view line : Split(all, '\n')) before_.emplace_back(line);
    if (options_.Shows) Tell("\n" + std::string(state_.Name) + "\n" + ReadFile(folder_ + "sight"));
  }

  void TryThem() {
    if (FindPresses()) return;
    std::vector<TCase> cases;
    for (const TPress& press : presses_)
      for (const std::vector<std::string>& texts : {Texts, press.Asks ? Corrections : std::vector<std::string>()})
        for (const std::string& text : texts)
          for (const std::set<int>& pauses : PausesOf(text)) cases.push_back({&press, text, pauses});
    const std::size_t all = cases.size();
    std::ranges::shuffle(cases, random_);
    if (options_.Cases) cases.resize(std::min<std::size_t>(all, options_.Cases));
    for (const TCase& one : cases)
      if (Try(*one.Press, one.Text, one.Pauses)) return;
    Tell("# " + std::string(state_.Name) + ": " + std::to_string(presses_.size()) + " presses, " +
         std::to_string(cases.size()) + " of " + std::to_string(all) + " cases, " + std::to_string(faults_) +
         " losses");
    std::_Exit(faults_ > 0);
  }

  // Before which strokes she may look up: the first, and every key that is no letter.
  static std::vector<std::set<int>> PausesOf(const std::string& text) {
    std::vector<std::set<int>> pauses = {{}, {0}};
    const std::vector<TStroke> strokes = StrokesOf(text);
    for (int i = 1; i < static_cast<int>(strokes.size()); ++i)
      if (strokes[i].Key) pauses.push_back({i}), pauses.push_back({0, i});
    return pauses;
  }

  // A press may open a dialog, which lasts longer than this event.
  static void Do(const TPress& press) { Post(MainForm, press.Do); }

  void Type(const std::vector<TStroke>& strokes, int pace, const std::set<int>& pauses) {
    constexpr int looking_up = 3000;
    int after = 0;
    for (int i = 0; i < static_cast<int>(strokes.size()); ++i) {
      after += pace + (pauses.contains(i) ? looking_up : 0);
      Plan(desk_, after, strokes[i]);
    }
  }

  void Report() {
    WriteFile(folder_ + "sight", Sight());
    std::string all;
    for (const std::string& line : AllThereIs()) all += (all.empty() ? "" : "\n") + line;
    WriteFile(folder_ + "all", all);
    std::_Exit(0);
  }

  void Judge() {
    const TLines now = AllThereIs(), losses = Losses(before_, now, state_.Keys);
    if (losses.empty()) std::_Exit(0);
    std::string told = case_;
    for (const std::string& line : losses) told += "\t- " + line;
    for (const std::string& line : now)
      if (std::ranges::find(before_, line) == before_.end()) told += "\t+ " + line;
    Tell(told);
    std::_Exit(1);
  }

  const TState state_;
  const TOptions options_;
  const std::string folder_;
  std::mt19937 random_;
  TPart part_ = ptReaching;
  bool keys_planned_ = false;
  std::vector<TPress> presses_;
  TLines before_;
  std::string case_, own_folder_;
  int count_ = 0, faults_ = 0;
  TDesk desk_{[this] { Look(); }, [] {}};
};

int Reach(const TState& state, const TOptions& options, const std::string& book, const std::string& folder) {
  ForceDirectories(folder);
  std::filesystem::copy(book, folder + "0", std::filesystem::copy_options::recursive);
  std::filesystem::current_path(folder + "0");
  for (const char* name : {"HOME", "XDG_RUNTIME_DIR"}) setenv(name, (folder + "0").c_str(), 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  setenv("LC_ALL", "C.UTF-8", 1);
  int count = 1;
  char name[] = "wrong_button", *arguments[] = {name, nullptr};
  TApplication application(count, arguments);
  SetRegistryFile("");
  SetProgramFile(Here + "paddora");
  SetCursorPos({700, 700});  // away from the menus, which open under it
  application.OnException = [](TObject*, const std::exception& error) { TProgram::Report(error); };
  NobodyAnswers = [](const std::string& dialog) {
    AnswerDialog(Here + (dialog.find("save") != dialog.npos ? "printed.pdf" : "star.png"));
  };
  const TTestShell shell;
  const TTestPrinters printers;
  TStranger stranger(state, options, folder);
  const TProgram program;
  if (program.Ready()) application.Run();
  stranger.Closed();
  return 0;
}

}  // namespace

int main(int argc, char** argv) {
  std::map<std::string, std::string> options = {
      {"--seed", "1"}, {"--cases", "0"}, {"--state", ""}, {"--press", ""}, {"--states", ""}};
  for (int i = 1; i + 1 < argc; i += 2) options[argv[i]] = argv[i + 1];
  const std::string book = TempFileName() + "/";
  if (const std::string end = EndOf(Apart([&] { return MakeBook(book, 2), 0; })); !end.empty())
    return std::cerr << "Making the book " << end << "\n", 2;

  std::vector<TState> states;
  for (const TState& state : States)
    if (std::string(state.Name).find(options["--state"]) != std::string::npos) states.push_back(state);
  TOptions chosen{static_cast<unsigned>(std::stoul(options["--seed"])), 0, !options["--states"].empty(),
                  options["--press"]};
  if (const std::size_t cases = std::stoul(options["--cases"])) {
    constexpr std::size_t worth_reaching_it = 25;
    std::ranges::shuffle(states, std::mt19937(chosen.Seed));
    states.resize(std::clamp<std::size_t>(cases / worth_reaching_it, 1, states.size()));
    chosen.Cases = static_cast<int>((cases + states.size() - 1) / states.size());
  }

  constexpr std::size_t side_by_side = 6;
  std::vector<pid_t> workers;
  for (std::size_t worker = 0; worker < side_by_side; ++worker)
    workers.push_back(Apart([&] {
      bool lost = false;
      for (std::size_t i = worker; i < states.size(); i += side_by_side) {
        const std::string folder = TempFileName() + "/";
        lost = !EndOf(Apart([&] { return Reach(states[i], chosen, book, folder); })).empty() || lost;
        std::filesystem::remove_all(folder);
      }
      return lost;
    }));
  bool lost = false;
  for (const pid_t worker : workers) lost = !EndOf(worker).empty() || lost;
  std::filesystem::remove_all(book);
  std::cout << (lost ? "something has gone\n" : "nothing has gone\n");
  return lost;
}
