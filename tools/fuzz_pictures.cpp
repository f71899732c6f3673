// Damages the sample pictures in ever new ways and loads them. Run it from the project's folder, built with the
// sanitizers: it ends at the first fault and says which file and seed that was.
//
//   fuzz_pictures                   from a random seed on, until it is stopped
//   fuzz_pictures SEED COUNT        these seeds
//   fuzz_pictures SEED COUNT NAME   the same with the samples whose names begin so

#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>

#include "imaging/samples_testing.h"

// The sanitizers end by the signal that is caught below.
extern "C" const char* __asan_default_options() { return "abort_on_error=1:max_allocation_size_mb=512"; }
extern "C" const char* __ubsan_default_options() { return "abort_on_error=1:print_stacktrace=1"; }

namespace {

constexpr unsigned kSecondsToHang = 20;
char under_way[200];

void TellAndEnd(int) { std::_Exit(write(STDERR_FILENO, under_way, std::strlen(under_way)) > 0 ? 1 : 2); }

}  // namespace

int main(int count, char** arguments) {
  for (const int fault : {SIGABRT, SIGALRM}) std::signal(fault, TellAndEnd);
  const auto number = [&](int at) { return static_cast<std::uint32_t>(std::strtoul(arguments[at], nullptr, 10)); };
  const std::uint32_t first = count > 1 ? number(1) : std::random_device()();
  long tried = 0, shown = 0;
  for (std::uint32_t seed = first; count < 3 || seed - first < number(2); ++seed) {
    for (const TPictureSample& sample : PictureSamples()) {
      if (count > 3 && !sample.Name.starts_with(arguments[3])) continue;
      std::snprintf(under_way, sizeof under_way, "Fault or hang: fuzz_pictures %u 1 %s\n", seed, sample.Name.c_str());
      alarm(kSecondsToHang);
      shown += SurvivesDamage(sample, seed);
      ++tried;
    }
    if ((seed - first) % 500 == 499) std::fprintf(stderr, "Tried seeds %u to %u\n", first, seed);
  }
  std::printf("All was well: %ld files, %ld of them shown\n", tried, shown);
}
