// Damages a visual-style file in ever new ways, loads it and draws from it. Built with the sanitizers, it ends at the
// first fault and says which seed that was.
//
//   fuzz_styles              from a random seed on, until it is stopped
//   fuzz_styles SEED COUNT   these seeds

#include "controls/themed/styles/style_testing.h"
#include "platform/ui/application.h"
#include "tools/fuzzing.h"

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  TApplication application(count, arguments);
  long tried = 0, taken = 0;
  ForEachSeed(count, arguments, [&](std::uint32_t seed) {
    Watch("fuzz_styles " + std::to_string(seed) + " 1");
    taken += StyleSurvivesDamage(seed);
    ++tried;
  });
  std::printf("All was well: %ld files, %ld of them taken\n", tried, taken);
}
