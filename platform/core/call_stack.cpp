#include "platform/core/call_stack.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <memory>
#include <string_view>

namespace {

constexpr int MostCalls = 64;

std::atomic<bool> noting = false;
thread_local std::array<void*, MostCalls> thrown_from;
thread_local int thrown_depth = 0;

std::string Describe(void* address) {
  Dl_info info{};
  if (!dladdr(address, &info)) return "?";
  std::string name = info.dli_sname ? info.dli_sname : "";
  const std::unique_ptr<char, decltype(&free)> plain(abi::__cxa_demangle(name.c_str(), nullptr, nullptr, nullptr),
                                                     free);
  if (plain) name = plain.get();
  char offset[24];
  std::snprintf(offset, sizeof offset, "+0x%tx", static_cast<char*>(address) - static_cast<char*>(info.dli_fbase));
  const char* slash = std::strrchr(info.dli_fname, '/');
  return std::string(slash ? slash + 1 : info.dli_fname) + offset + " " + name;
}

// --- In a crash: no memory is taken, no lock, and only the plainest calls of the system are made.
// ----------------------

struct TSignal {
  int Number;
  std::string_view Name;
};
constexpr TSignal Signals[] = {
    {SIGSEGV, "SIGSEGV"}, {SIGBUS, "SIGBUS"}, {SIGFPE, "SIGFPE"}, {SIGILL, "SIGILL"}, {SIGABRT, "SIGABRT"}};
std::array<struct sigaction, std::size(Signals)> actions_before;
TCrashLog* crash_log = nullptr;

auto TimeText() {
  using namespace std::chrono;
  const sys_seconds now{seconds(std::time(nullptr))};
  const year_month_day date(floor<days>(now));
  const hh_mm_ss time(now - floor<days>(now));
  auto text = std::to_array("0000-00-00 00:00:00 UTC");
  const auto put = [&](std::size_t last, long number) {
    for (; number > 0; number /= 10) text[last--] = static_cast<char>('0' + number % 10);
  };
  put(3, int(date.year())), put(6, unsigned(date.month())), put(9, unsigned(date.day()));
  put(12, time.hours().count()), put(15, time.minutes().count()), put(18, time.seconds().count());
  return text;
}

void Put(int file, std::string_view text) {
  [[maybe_unused]] const auto written = write(file, text.data(), text.size());
}

void Crashed(int number) {
  if (const int file = open(crash_log->File.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600); file >= 0) {
    if (lseek(file, 0, SEEK_END) == 0) Put(file, crash_log->FileHead);
    Put(file, crash_log->Entry);
    Put(file, "Time: "), Put(file, TimeText().data()), Put(file, "\nCrash: ");
    for (const TSignal& one : Signals)
      if (one.Number == number) Put(file, one.Name);
    Put(file, "\nCalls:\n");
    void* calls[MostCalls];
    backtrace_symbols_fd(calls, backtrace(calls, MostCalls), file);
    Put(file, "\n");
    close(file);
    close(open(crash_log->Marker.c_str(), O_WRONLY | O_CREAT, 0600));
  }
  raise(number);  // the handler has been reset
}

}  // namespace

// Every throw of the program and of its libraries passes here on its way to the language's own routine.
extern "C" void __cxxabiv1::__cxa_throw(void* object, std::type_info* type, void (*destroy)(void*)) {
  using TThrow = void (*)(void*, std::type_info*, void (*)(void*));
  static const auto next = reinterpret_cast<TThrow>(dlsym(RTLD_NEXT, "__cxa_throw"));
  if (noting) thrown_depth = backtrace(thrown_from.data(), MostCalls);
  next(object, type, destroy);
  __builtin_unreachable();
}

void NoteThrows(bool on) { noting = on; }

std::string LastThrowStack() {
  std::string lines;
  for (int i = 1; i < thrown_depth; ++i) lines += Describe(thrown_from[static_cast<std::size_t>(i)]) + "\n";
  return lines;
}

void LogCrashes(const TCrashLog& log) {
  StopLoggingCrashes();
  crash_log = new TCrashLog(log);
  void* call = nullptr;
  backtrace(&call, 1);  // its first use loads a library

  static char spare[1 << 16];  // for when the stack itself has run out
  if (stack_t stack{}; sigaltstack(nullptr, &stack) == 0 && stack.ss_flags == SS_DISABLE) {
    stack = {.ss_sp = spare, .ss_flags = 0, .ss_size = sizeof spare};
    sigaltstack(&stack, nullptr);
  }
  struct sigaction action {};
  action.sa_handler = Crashed;
  action.sa_flags = SA_ONSTACK | SA_RESETHAND | SA_NODEFER;
  for (std::size_t i = 0; i < std::size(Signals); ++i) sigaction(Signals[i].Number, &action, &actions_before[i]);
}

void StopLoggingCrashes() {
  if (!crash_log) return;
  for (std::size_t i = 0; i < std::size(Signals); ++i) sigaction(Signals[i].Number, &actions_before[i], nullptr);
  delete crash_log;
  crash_log = nullptr;
}

std::string UniversalTimeText() { return TimeText().data(); }
