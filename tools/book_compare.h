#pragma once

// For programs that play the same evening in Paddora in several ways, off-screen, and compare what is left of the book.
// Each time is a process of its own (Apart), in which the rider sits at a TDesk; at the end BookAsText says all there
// is.
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <functional>
#include <iostream>
#include <map>
#include <string>

#include "app/common/data_module.h"
#include "app/shows/unsaved_visit.h"
#include "platform/core/text.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"

// --- A process of its own
// ----------------------------------------------------------------------------------------------

// Spoils nothing for the next one. Several may run side by side; the last one has to begin before there is a
// TApplication. `work` answers 0 when all is well.
inline pid_t Apart(const std::function<int()>& work, unsigned seconds_to_hang = 0) {
  std::cout.flush();
  const pid_t process = fork();
  if (process != 0) return process;
  alarm(seconds_to_hang);
  const int result = work();
  std::cout.flush();
  std::_Exit(result);
}

// Waits for its end. Empty: it has ended well.
inline std::string EndOf(pid_t process) {
  int status = 0;
  if (process < 0 || waitpid(process, &status, 0) < 0) return "could not be started";
  if (WIFSIGNALED(status))
    return WTERMSIG(status) == SIGALRM ? "hangs" : "died of signal " + std::to_string(WTERMSIG(status));
  return WEXITSTATUS(status) ? "ended with " + std::to_string(WEXITSTATUS(status)) : "";
}

// --- Time
// --------------------------------------------------------------------------------------------------------------

// The time in which program and rider live. It goes by while the program has nothing to do, and while it stands still.
// What she does comes at its time all the same, as it would from a real desktop.
class TDesk : public TClock {
 public:
  // `looks`: she has done all that was planned, the program has nothing left to do, and she has read what it shows.
  // `moment`: see TDesktopQueue.
  TDesk(std::function<void()> looks, std::function<void()> moment)
      : looks_(std::move(looks)), queue_(std::move(moment), [this] { GoOn(); }) {
    SetClock(this);
  }
  ~TDesk() override { SetClock(nullptr); }

  std::int64_t Milliseconds() const override { return now_; }
  TDateTime Now() const override { return EncodeDate(2026, 6, 14) + static_cast<double>(now_) / 86'400'000; }

  // She presses or lets go so many milliseconds from now. It only goes into the desktop's queue.
  void Plan(int after, std::function<void()> press) { planned_.emplace(now_ + after, std::move(press)); }
  int Planned() const { return planned_.empty() ? 0 : static_cast<int>(planned_.rbegin()->first - now_); }
  void StandStill(int milliseconds) {
    GoTo(now_ + milliseconds);
    if (NextTimer() >= 0) WakeTimers(NextTimer());
  }

 private:
  void GoTo(std::int64_t time) {
    for (; !planned_.empty() && planned_.begin()->first <= time; planned_.erase(planned_.begin())) {
      now_ = std::max(now_, planned_.begin()->first);
      planned_.begin()->second();
    }
    now_ = std::max(now_, time);
  }

  void GoOn() {
    constexpr int reading = 2500;
    if (planned_.empty() && rested_ >= reading) return rested_ = 0, looks_();
    const std::int64_t timer = NextTimer(), before = now_;
    const std::int64_t next = planned_.empty() ? now_ + reading - rested_ : planned_.begin()->first;
    GoTo(timer >= 0 ? std::min(timer, next) : next);
    rested_ = planned_.empty() ? rested_ + now_ - before : 0;
    RunTimers();
  }

  std::int64_t now_ = 1'000'000, rested_ = 0;
  std::multimap<std::int64_t, std::function<void()>> planned_;
  std::function<void()> looks_;
  TDesktopQueue queue_;
};

// --- What is left
// ------------------------------------------------------------------------------------------------------

using TLines = std::vector<std::string>;

inline std::string OneLine(std::string text) {
  for (const auto& [sign, written] : {std::pair{"\r", "\\r"}, {"\n", "\\n"}, {"\t", "\\t"}})
    text = ReplaceText(text, sign, written);
  return ToUtf8(text);
}

inline void AddTexts(TWinControl& control, const std::string& path, TLines& lines) {
  const std::string name = path + control.Name();
  if (TTextState state; control.TextState(state) && !state.Text.empty())
    lines.push_back(OneLine(name + ": " + state.Text));
  for (TControl* child : control.Controls())
    if (auto* inner = dynamic_cast<TWinControl*>(child); inner && inner->Visible()) AddTexts(*inner, name + ".", lines);
}

// A line for each stored row, for each one of the visit that is being written, for each text that shows in a field, and
// for where the next key goes.
inline TLines BookAsText() {
  TLines lines;
  for (const TComponent* component : DataModule1->Components()) {
    const auto* table = dynamic_cast<const TEngineTable*>(component);
    if (!table) continue;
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
  const auto rests = [](const TDataSet& rows) { return rows.State() == dsBrowse; };
  if (DataModule1->EditingVisit() && rests(*DataModule1->VisitResultsTable) && rests(*DataModule1->VisitCostsTable))
    for (const TVisitRow& row : WrittenRows()) {
      std::string line = std::string("Unsaved ") + row.Table + " " + std::to_string(row.Number) + ":";
      for (const auto& [field, value] : row.Values) line += " " + field + "=" + value.AsString();
      lines.push_back(OneLine(line));
    }
  for (TCustomForm* form : Screen().Forms())
    if (form->Showing()) AddTexts(*form, "", lines);
  if (const TWinControl* focus = Screen().ActiveControl())
    lines.push_back("Keys go to " + Screen().ActiveForm()->Name() + "." + focus->Name());
  return lines;
}
