#pragma once

// What the fuzzers share that run in one process. For the source with main().

#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <random>
#include <string>

// The sanitizers end by the signal that is caught below.
extern "C" const char* __asan_default_options() { return "abort_on_error=1:max_allocation_size_mb=512"; }
extern "C" const char* __ubsan_default_options() { return "abort_on_error=1:print_stacktrace=1"; }

// Before each try: the command that repeats it, which is told if it ends in a fault or hangs.
inline void Watch(const std::string& command) {
  constexpr unsigned SecondsToHang = 20;
  static char told[200];
  std::snprintf(told, sizeof told, "Fault or hang: %s\n", command.c_str());
  for (const int fault : {SIGABRT, SIGALRM})
    std::signal(fault, [](int) { std::_Exit(write(STDERR_FILENO, told, std::strlen(told)) > 0 ? 1 : 2); });
  alarm(SecondsToHang);
}

// The arguments are the first seed and how many. Without them it begins anywhere and never ends.
inline void ForEachSeed(int count, char** arguments, const std::function<void(std::uint32_t seed)>& work) {
  const auto number = [&](int at) { return static_cast<std::uint32_t>(std::strtoul(arguments[at], nullptr, 10)); };
  const std::uint32_t first = count > 1 ? number(1) : std::random_device()();
  for (std::uint32_t seed = first; count < 3 || seed - first < number(2); ++seed) {
    work(seed);
    if ((seed - first) % 500 == 499) std::fprintf(stderr, "Tried seeds %u to %u\n", first, seed);
  }
}
