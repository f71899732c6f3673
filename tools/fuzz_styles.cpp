// Damages a visual-style file in ever new ways, loads it and draws from it. Built with the sanitizers, it ends at the
// first fault and says which seed that was.
//
//   fuzz_styles              from a random seed on, until it is stopped
//   fuzz_styles SEED COUNT   these seeds

#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>

#include "controls/themed/styles/style_testing.h"
#include "platform/ui/application.h"

// The sanitizers end by the signal that is caught below.
extern "C" const char* __asan_default_options() { return "abort_on_error=1:max_allocation_size_mb=512"; }
extern "C" const char* __ubsan_default_options() { return "abort_on_error=1:print_stacktrace=1"; }

namespace {

constexpr unsigned kSecondsToHang = 20;
char under_way[80];

void TellAndEnd(int) { std::_Exit(write(STDERR_FILENO, under_way, std::strlen(under_way)) > 0 ? 1 : 2); }

}  // namespace

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  TApplication application(count, arguments);
  for (const int fault : {SIGABRT, SIGALRM}) std::signal(fault, TellAndEnd);
  const auto number = [&](int at) { return static_cast<std::uint32_t>(std::strtoul(arguments[at], nullptr, 10)); };
  const std::uint32_t first = count > 1 ? number(1) : std::random_device()();
  long taken = 0;
  for (std::uint32_t seed = first; count < 3 || seed - first < number(2); ++seed) {
    std::snprintf(under_way, sizeof under_way, "Fault or hang: fuzz_styles %u 1\n", seed);
    alarm(kSecondsToHang);
    taken += StyleSurvivesDamage(seed);
    if ((seed - first) % 500 == 499) std::fprintf(stderr, "Tried seeds %u to %u\n", first, seed);
  }
  std::printf("All was well: %u files, %ld of them taken\n", number(2), taken);
}
