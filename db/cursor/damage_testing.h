#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>

// Damages the files of a table, and works with what is left of it as programs do. Whatever the files hold, the engine
// answers with errors of its own or repairs the table: it never crashes, hangs or takes all the memory.
//
// The same seed does the same damage. tools/fuzz_tables.cpp tries one seed after the other.
class TTableDamage {
 public:
  using TFiles = std::array<std::string, 3>;  // contents of ".DAT", ".IDX" and ".BLB"

  TTableDamage();  // makes the sound tables

  // What the engine did wrong; empty when all was well. `tell` gets a line for each thing that is done.
  std::string Try(std::uint32_t seed, const std::function<void(const std::string&)>& tell = {}) const;

 private:
  static constexpr int Kinds = 4;
  std::array<TFiles, Kinds> sound_;
};

// Tries seeds in a process of its own, and in a new one when that comes to grief. What went wrong, a line for each
// seed.
std::string TryDamage(const TTableDamage& damage, std::uint32_t first_seed, int count);
