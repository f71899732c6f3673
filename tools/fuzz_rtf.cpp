// Damages the RTF samples and reads, writes, lays out and draws them. Build it with the sanitizers, and run it in the
// project's folder:   fuzz_rtf [FIRST_SEED [ROUNDS]]
#include <cstdio>
#include <cstdlib>

#include "platform/graphics/rtf_testing.h"
#include "platform/ui/application.h"

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  TApplication application(argc, argv);
  const std::vector<std::string> samples = RtfSamples();
  const long first = argc > 1 ? std::atol(argv[1]) : 0, rounds = argc > 2 ? std::atol(argv[2]) : -1;
  for (long seed = first; rounds < 0 || seed < first + rounds; ++seed) {
    if (seed % 1000 == 0) std::printf("seed %ld\n", seed), std::fflush(stdout);
    std::mt19937 random(seed);
    const std::string rtf = DamagedRtf(samples[random() % samples.size()], random);
    if (const std::string fault = TryRtf(rtf, random); !fault.empty()) {
      std::printf("seed %ld: %s\n", seed, fault.c_str());
      std::fwrite(rtf.data(), 1, rtf.size(), stdout);
      return 1;
    }
  }
}
