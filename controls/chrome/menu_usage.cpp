/*
 * Keeps a clock in milliseconds that advances only while the program runs, and the reading of it
 * at which each menu item was last used. The first call that needs the clock reads the stored
 * total and notes the tick count; from then on the time is that total plus the ticks since.
 * EndMenuRun writes the sum back for the next run, but only if UseHideUnused was called in this
 * one.
 */
#include "controls/chrome/menu_usage.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/registry.h"
#include "platform/ui/application.h"

namespace {

constexpr std::string_view RunTimeValue = "~tickcount";
constexpr double LongestTime = 1e15;  // thirty thousand years; beyond it a double soon loses single milliseconds

std::optional<double> ReadTime(std::string_view name) {
  std::optional<std::string> bytes;
  try {
    if (TRegistry registry; registry.OpenKey(MenuRegistryKey(), false)) bytes = registry.ReadBinaryData(name);
  } catch (const Exception&) {  // the menus work without their memory
  }
  double time = 0;
  if (!bytes || bytes->size() != sizeof time) return {};
  std::memcpy(&time, bytes->data(), sizeof time);
  // NaN fails both comparisons, so it is refused along with negative and huge values.
  if (time >= 0 && time < LongestTime) return time;
  return {};
}

void WriteTime(std::string_view name, double time) {
  try {
    if (TRegistry registry; registry.OpenKey(MenuRegistryKey(), true))
      registry.WriteBinaryData(name, {reinterpret_cast<const char*>(&time), sizeof time});
  } catch (const Exception&) {  // no reason to hold up the command that was clicked
  }
}

struct TMenuRun {
  double StoredRunTime = ReadTime(RunTimeValue).value_or(0);
  std::int64_t RunStartTick = TickCount();
  bool HideUnusedInUse = false;
};
std::optional<TMenuRun> run;

TMenuRun& Run() {
  // Made at first use, and made anew with a fresh read of the store after EndMenuRun has dropped
  // it.
  if (!run) run = TMenuRun();
  return *run;
}

// Ends with the application, which owns it.
struct TMenuRunEnd : TComponent {
  using TComponent::TComponent;
  void BeforeDestruction() override { EndMenuRun(); }
};

}  // namespace

std::string MenuRegistryKey() {
  std::string program = ProgramFile();
  // Backslashes divide registry keys: with slashes the whole program path stays one key name.
  std::replace(program.begin(), program.end(), '\\', '/');
  return "\\Software\\VavuRer\\Vero Rodev Uri\\" + program;
}

double MenuRunTime() {
  const TMenuRun& now = Run();
  // With 5000 stored and 200 ticks since the run began this gives 5200.
  return now.StoredRunTime + static_cast<double>(TickCount() - now.RunStartTick);
}

double StoredRunTime() { return Run().StoredRunTime; }

bool HideUnusedInUse() { return Run().HideUnusedInUse; }

void UseHideUnused() {
  static TRef<TComponent> end;
  if (!end) end = new TMenuRunEnd(&Application());
  Run().HideUnusedInUse = true;
}

double LoadLastUsed(const std::string& item_path) {
  if (const auto time = ReadTime("LastUsed_" + item_path)) return *time;
  // An item seen for the first time counts as used when this run began, not as unused since time
  // 0.
  SaveLastUsed(item_path, StoredRunTime());
  return StoredRunTime();
}

void SaveLastUsed(const std::string& item_path, double time) { WriteTime("LastUsed_" + item_path, time); }

void EndMenuRun() {
  if (run && run->HideUnusedInUse) WriteTime(RunTimeValue, MenuRunTime());
  run.reset();
}
