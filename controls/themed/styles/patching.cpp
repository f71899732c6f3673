#include "controls/themed/styles/patching.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <optional>

namespace themed {

namespace {

std::optional<std::recursive_mutex> patch_lock;

constexpr std::uint8_t Jump = 0xE9;
constexpr std::uint32_t JumpSize = 5, StubSize = 8;

bool Holds(std::span<const std::uint8_t> code, std::uint32_t address, std::size_t count) {
  return address != 0 && address + count <= code.size();
}

std::uint32_t AddressAt(std::span<const std::uint8_t> code, std::uint32_t address) {
  std::uint32_t value;
  return std::memcpy(&value, &code[address], sizeof value), value;
}

}  // namespace

void OpenPatchLock() {
  if (!patch_lock) patch_lock.emplace();
}

void ClosePatchLock() { patch_lock.reset(); }

void EnterPatchLock() {
  if (patch_lock) patch_lock->lock();
}

void LeavePatchLock() {
  if (patch_lock) patch_lock->unlock();
}

std::uint32_t ResolveImportStub(std::span<const std::uint8_t> code, std::uint32_t address) {
  if (!Holds(code, address, StubSize)) return address;
  if (code[address] != 0xFF || code[address + 6] != 0x8B || code[address + 7] != 0xC0) return address;
  const std::uint32_t cell = AddressAt(code, address + 2);
  return Holds(code, cell, sizeof cell) ? AddressAt(code, cell) : address;
}

void PatchWithJump(TCodeImage code, std::uint32_t routine, std::uint32_t replacement, TSavedBytes* saved) {
  if (saved) *saved = {};
  if (!Holds(code, routine, JumpSize)) return;
  if (saved) std::copy_n(&code[routine], JumpSize, saved->begin());
  const std::uint32_t distance = replacement - routine - JumpSize;
  code[routine] = Jump;
  std::memcpy(&code[routine + 1], &distance, sizeof distance);
}

void RestorePatch(TCodeImage code, std::uint32_t routine, TSavedBytes& saved) {
  if (saved[0] == 0 || !Holds(code, routine, JumpSize)) return;
  std::ranges::copy(std::exchange(saved, {}), &code[routine]);
}

}  // namespace themed
