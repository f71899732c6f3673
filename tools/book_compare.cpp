/*
 * Parts for trying a program on a made-up book and comparing what is left as lines of text. Apart
 * runs the work in a child process, and EndOf puts into words how that ended. StrokesOf splits a
 * string of keys, and Plan lays each stroke out in time on a desk. MakeBook fills a folder with
 * data, and BookAsText lists the stored rows, an unsaved visit, the texts on the screen and the
 * focus.
 */
#include "tools/book_compare.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <iostream>

#include "app/book/book_testing.h"
#include "app/common/data_module.h"
#include "app/reports/report_form.h"
#include "platform/core/files.h"
#include "platform/core/text.h"
#include "platform/graphics/bitmap.h"

// Answers the child's id, or a negative number if there is none; EndOf takes both. The child works
// on a copy of the memory, so what `work` changes there does not reach the caller.
pid_t Apart(const std::function<int()>& work, unsigned seconds_to_hang) {
  // Text still in the buffer would be copied into the child and written twice.
  std::cout.flush();
  const pid_t process = fork();
  if (process != 0) return process;
  // Work that takes longer is ended by SIGALRM, which EndOf calls "hangs".
  alarm(seconds_to_hang);
  const int result = work();
  std::cout.flush();
  // Ends the child here, without the destructors and exit handlers it has inherited. That flushes
  // nothing, hence the line above.
  std::_Exit(result);
}

// Waits for the child and answers an empty text if it ended with 0. A process can be waited for
// only once.
std::string EndOf(pid_t process) {
  int status = 0;
  if (process < 0 || waitpid(process, &status, 0) < 0) return "could not be started";
  if (WIFSIGNALED(status))
    return WTERMSIG(status) == SIGALRM ? "hangs" : "died of signal " + std::to_string(WTERMSIG(status));
  // Only the low eight bits of the result arrive: 256 would look like 0.
  return WEXITSTATUS(status) ? "ended with " + std::to_string(WEXITSTATUS(status)) : "";
}

// --- Keys -----------------------------------------------------------------------------------------------------------

const std::map<std::string, int> NamedKeys = {
    {"Down", VK_DOWN},  {"Up", VK_UP},     {"Left", VK_LEFT},  {"Right", VK_RIGHT}, {"Home", VK_HOME}, {"End", VK_END},
    {"PgUp", VK_PRIOR}, {"PgDn", VK_NEXT}, {"Del", VK_DELETE}, {"Esc", VK_ESCAPE},  {"F3", VK_F1 + 2}};

// `keys` must not be empty. Written is exactly the piece used up, because StrokesOf goes on by its
// length.
TStroke NextOf(std::string_view keys) {
  const char first = keys[0];
  if (first == '&' || first == '^') {
    // "&c" is Alt+C and "^c" is Ctrl+C; key codes of letters are those of the capitals. A sign
    // with nothing behind it raises std::out_of_range.
    const int letter = std::toupper(keys.at(1));
    return {std::string(keys.substr(0, 2)), letter, {first == '&' ? ssAlt : ssCtrl}};
  }
  if (first == '<') {
    // In "<Esc>" the ">" is at 4, so the name has 3 characters and Written 5. A name that
    // NamedKeys lacks raises std::out_of_range.
    const std::string name(keys.substr(1, keys.find('>') - 1));
    return {"<" + name + ">", NamedKeys.at(name), {}};
  }
  // Return and Tab are control characters with the same number as their keys. Without the cast,
  // letters above 127 could be negative and pass for keys too.
  const bool is_key = static_cast<unsigned char>(first) < ' ';
  return {std::string(1, first), is_key ? first : 0, {}};
}

std::vector<TStroke> StrokesOf(std::string_view keys) {
  std::vector<TStroke> strokes;
  for (; !keys.empty(); keys.remove_prefix(strokes.back().Written.size())) strokes.push_back(NextOf(keys));
  return strokes;
}

void Plan(TDesk& desk, int after, const TStroke& stroke) {
  constexpr int hold = 20;  // milliseconds
  // The steps run later, when `stroke` may be gone, so they hold copies of it.
  if (!stroke.Key) return desk.Plan(after, [=] { TypeText(stroke.Written); });
  const int modifier = stroke.Shift.Has(ssAlt) ? VK_MENU : stroke.Shift.Has(ssCtrl) ? VK_CONTROL : 0;
  // Alt+C at 100 becomes Alt down at 80, C down at 100, and both up at 120, with the letter's
  // release planned first.
  if (modifier) desk.Plan(after - hold, [=] { PressKey(modifier, stroke.Shift); });
  desk.Plan(after, [=] { PressKey(stroke.Key, stroke.Shift); });
  desk.Plan(after + hold, [=] { ReleaseKey(stroke.Key, stroke.Shift); });
  if (modifier) desk.Plan(after + hold, [=] { ReleaseKey(modifier); });
}

// --- A book ---------------------------------------------------------------------------------------------------------

void MakeBook(const std::string& folder, int months) {
  // `folder` has to end with a separator, as names are put straight behind it.
  ForceDirectories(folder + "Data");
  CopyFile("resources/English.DCT", folder + "English.DCT");
  WriteFile(folder + "Data/Paddora.INI", "[Tips]\r\nShowTips=0\r\n[Wizard]\r\nWizardRan=1\r\n");
  TBitmap(40, 30).SaveToFile(folder + "star.png");
  const TOwned<TTestBook> book(new TTestBook(folder + "Data/"));
  const std::pair<TmeEngineTable*, std::vector<const char*>> lists[] = {
      {book->HorsesTable, {"Luna", "Major", "Old Bess", "Star", "Unicorn"}},
      {book->ClassTable, {"Barrels", "Open Jumper", "Poles", "Trail", "Western Pleasure"}},
      {book->JudgesTable, {"Ames", "Brown", "Jane Smith"}},
      {book->ShowTable, {"County Fair", "Spring Fling", "Winter Series"}},
      {book->CostCategoriesTable, {"Fuel", "Hay"}}};
  for (const auto& [list, names] : lists)
    for (const char* name : names) book->Add(*list, name);
  for (const char* name : {"Anna", "Bob"}) {
    book->Insert(*book->UserTable, {{"User", name}, {"WantPassword", false}});
    for (int month = 1; month <= months; ++month) {
      // The day moves by a week each month: 7 January, 14 February, 21 March, 28 April. May would
      // need a 35th, so `months` can be 4 at most.
      const TDateTime day = EncodeDate(2026, month, 7 * month);
      book->Insert(*book->JournalTable, {{"UserNum", book->UserTableUserNum->Value()},
                                         {"Date", TVariant::OfDate(day)},
                                         {"Memo", "We rode with Xavier today. Luna was lame."}});
      book->NewVisit(day, 1 + month % 3);
      // The visit of month 3 gets three results, so visits differ in length. All rows go in
      // between NewVisit and SaveVisit.
      for (int number = 1; number <= month; ++number)
        book->Insert(*book->VisitResultsTable, {{"ClassNum", number},
                                                {"DudidNum", 1 + number % 3},
                                                {"JudgeNum1", 1},
                                                {"NumRiders", 9},
                                                {"ClassFee", 12.5}});
      book->Insert(*book->VisitCostsTable, {{"CostNum", 2}, {"Cost", 30 + month}});
      book->SaveVisit();
    }
  }
}

// --- What is left ---------------------------------------------------------------------------------------------------

std::string OneLine(std::string text) {
  // Keeps each entry on one line, whatever breaks its text has, so that lists can be compared line
  // by line.
  for (const auto& [sign, written] : {std::pair{"\r", "\\r"}, {"\n", "\\n"}, {"\t", "\\t"}})
    text = ReplaceText(text, sign, written);
  return ToUtf8(text);
}

// Names show the way down to a control, as in "Form.Panel.Edit". A control without text gives no
// line, but those inside it are still visited; a hidden one is left out with all it holds.
static void AddTexts(TWinControl& control, const std::string& path, TLines& lines) {
  const std::string name = path + control.Name();
  if (TTextState state; control.TextState(state) && !state.Text.empty())
    lines.push_back(OneLine(name + ": " + state.Text));
  for (TControl* child : control.Controls())
    if (auto* inner = dynamic_cast<TWinControl*>(child); inner && inner->Visible()) AddTexts(*inner, name + ".", lines);
}

TLines BookAsText() {
  TLines lines;
  for (const TComponent* component : DataModule1->Components()) {
    const auto* table = dynamic_cast<const TEngineTable*>(component);
    if (!table) continue;
    // A second table on the same data reads what is stored, and leaves the place and state of the
    // program's own table alone.
    const TOwned<TEngineTable> stored(new TEngineTable(nullptr));
    stored->SetDatabaseName(table->DatabaseName());
    stored->SetTableName(table->TableName());
    for (stored->Open(); !stored->Eof(); stored->Next()) {
      std::string row = table->TableName() + ":";
      for (const TField* field : stored->Fields())
        if (!field->IsNull())  // each hash has a salt of its own
          row += " " + field->FieldName() + "=" + (field->FieldName() == "PasswordHash" ? "set" : field->AsString());
      lines.push_back(OneLine(row));
    }
  }
  if (DataModule1->EditingVisit())
    for (TMemoryDataSet* rows : {DataModule1->VisitResultsTable, DataModule1->VisitCostsTable}) {
      // Moving through the rows would disturb one that is being edited, so a table in any state
      // but browsing is passed over.
      if (rows->State() != dsBrowse) continue;
      const TKeptPlace place(*rows);
      for (rows->First(); !rows->Eof(); rows->Next()) {
        std::string line = "Unsaved:";
        for (const TField* field : rows->Fields())  // as it will be stored, but for its number
          if (!field->IsNull() && field->FieldKind() == fkData && field->DataType() != ftAutoInc &&
              field->FieldName() != "StoredNum")
            line += " " + field->FieldName() + "=" + field->AsString();
        lines.push_back(OneLine(line));
      }
    }
  for (TCustomForm* form : Screen().Forms())
    if (form->Showing()) AddTexts(*form, "", lines);
  if (const TWinControl* focus = Screen().ActiveControl())
    lines.push_back("Keys go to " + Screen().ActiveForm()->Name() + "." + focus->Name());
  return lines;
}
