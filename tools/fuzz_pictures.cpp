// Damages the sample pictures in ever new ways and loads them. Run it from the project's folder, built with the
// sanitizers: it ends at the first fault and says which file and seed that was.
//
//   fuzz_pictures                   from a random seed on, until it is stopped
//   fuzz_pictures SEED COUNT        these seeds
//   fuzz_pictures SEED COUNT NAME   the same with the samples whose names begin so

#include "imaging/samples_testing.h"
#include "tools/fuzzing.h"

int main(int count, char** arguments) {
  long tried = 0, shown = 0;
  ForEachSeed(count, arguments, [&](std::uint32_t seed) {
    for (const TPictureSample& sample : PictureSamples()) {
      if (count > 3 && !sample.Name.starts_with(arguments[3])) continue;
      Watch("fuzz_pictures " + std::to_string(seed) + " 1 " + sample.Name);
      shown += SurvivesDamage(sample, seed);
      ++tried;
    }
  });
  std::printf("All was well: %ld files, %ld of them shown\n", tried, shown);
}
