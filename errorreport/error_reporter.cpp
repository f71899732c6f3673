/*
 * Keeps a log of failures and crashes in one folder, which also serves as the switch: while it is
 * empty, nothing is logged. Failures are written by rewriting the whole file with the new entry at
 * its end. Crashes are prepared for when the folder is set, and leave a marker file that is later
 * asked for and removed.
 */
#include "errorreport/error_reporter.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <typeinfo>

#include "platform/core/call_stack.h"
#include "platform/core/files.h"

namespace {

constexpr std::string_view Head = "<Log Version=\"1\">\n\n";
constexpr std::string_view EntryStart = "Program: ";
constexpr std::size_t LongestLog = 256 * 1024;

std::string EntryHead() { return std::string(EntryStart) + CurrentErrorReporterOptions().Version + "\n"; }
std::string CrashMarker() { return CurrentErrorReporterOptions().OutputPath() + "Failures.NEW"; }

// The demangler allocates its result with malloc, so free must release it. When it yields null,
// the raw type name is used.
std::string KindOf(const std::exception& error) {
  const char* name = typeid(error).name();
  const std::unique_ptr<char, decltype(&std::free)> plain(abi::__cxa_demangle(name, nullptr, nullptr, nullptr),
                                                          std::free);
  return plain ? plain.get() : name;
}

// Keeps the newest entries that fit.
void Append(const std::string& entry) {
  const std::string file = CurrentErrorReporterOptions().LogFile();
  const std::string log = (FileExists(file) ? ReadFile(file) : "") + entry;
  // The search begins at most 256 KB before the end and goes on to the next "Program: ", so the
  // log is cut at the start of an entry. The old head lies before that point and is replaced by a
  // fresh one. If no entry start is found, only the new entry is written.
  const std::size_t first = log.find(EntryStart, log.size() > LongestLog ? log.size() - LongestLog : 0);
  WriteFile(file, std::string(Head) + (first == log.npos ? entry : log.substr(first)));
}

}  // namespace

TErrorReporterOptions& CurrentErrorReporterOptions() {
  static TErrorReporterOptions options;
  return options;
}

void TErrorReporterOptions::SetOutputPath(const std::string& folder) {
  folder_ = IncludeTrailingSeparator(folder);
  NoteThrows(!folder.empty());
  if (folder.empty()) return StopLoggingCrashes();
  for (const std::string& file : {LogFile(), CrashMarker()})
    if (LeadsOutside(file)) Quietly([&] { DeleteFile(file); });  // the link: a crash would write through it
  // The entry head is built here, so a Version assigned later does not reach crash entries.
  LogCrashes({NativeName(LogFile()), std::string(Head), EntryHead(), NativeName(CrashMarker())});
}

bool LogFailure(const std::exception& error) {
  const std::string& folder = CurrentErrorReporterOptions().OutputPath();
  if (folder.empty()) return false;
  // The call stack is fetched before the folder and file are touched, since a throw there could
  // take its place.
  const std::string entry = EntryHead() + "Time: " + UniversalTimeText() + "\nFailure: " + KindOf(error) +
                            "\nCalls:\n" + LastThrowStack() + "\n";
  try {
    ForceDirectories(folder);
    Append(entry);
    return true;
  } catch (const EStreamError&) {
    return false;
  }
}

bool TakeCrash() {
  if (CurrentErrorReporterOptions().OutputPath().empty()) return false;
  try {
    // Deleting the marker both asks and resets, so a second call returns false until another
    // crash.
    if (!DeleteFile(CrashMarker())) return false;
  } catch (const EStreamError&) {
    return false;  // it would be told at every start
  }
  Quietly([] { Append(""); });  // a crash cannot shorten the log
  return true;
}
