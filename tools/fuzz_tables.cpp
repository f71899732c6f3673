// Damages tables in ever new ways, and tells what the engine did wrong with them.
//
//   fuzz_tables              from a random seed on, until it is stopped
//   fuzz_tables SEED COUNT   these seeds
//   fuzz_tables SEED         one of them, here and now: shows what is done, and can be debugged

#include <cstdlib>
#include <iostream>
#include <random>

#include "db/cursor/damage_testing.h"

int main(int count, char** arguments) {
  const TTableDamage damage;
  const auto seed_from = [&](int at) { return static_cast<std::uint32_t>(std::strtoul(arguments[at], nullptr, 10)); };
  if (count == 2) {
    const std::string fault = damage.Try(seed_from(1), [](const std::string& line) { std::cout << line << std::endl; });
    std::cout << (fault.empty() ? "All was well" : fault) << std::endl;
    return !fault.empty();
  }
  if (count == 3) {
    const std::string faults = TryDamage(damage, seed_from(1), std::atoi(arguments[2]));
    std::cout << faults;
    return !faults.empty();
  }
  constexpr int Batch = 1000;
  for (std::uint32_t seed = std::random_device()();; seed += Batch)
    std::cout << TryDamage(damage, seed, Batch) << "Tried seeds up to " << seed + Batch - 1 << std::endl;
}
