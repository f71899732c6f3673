#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <type_traits>
#include <utility>

// Putting another routine in the place of one, and the first one back. The program's code is never written to: a
// routine that can be replaced is called through a slot.
namespace themed {

template <class Signature>
class RoutineSlot {
 public:
  constexpr explicit RoutineSlot(Signature* routine) : routine_(routine) {}
  RoutineSlot(const RoutineSlot&) = delete;

  template <class... Arguments>
  auto operator()(Arguments&&... arguments) const {
    return routine_(std::forward<Arguments>(arguments)...);
  }
  Signature* Exchange(Signature* routine) { return std::exchange(routine_, routine); }

 private:
  Signature* routine_;
};

// `saved`, if given, gets what stood there, also when that was a replacement itself; null when there is no slot.
template <class Signature>
void PatchWithJump(RoutineSlot<Signature>* routine, std::type_identity_t<Signature>* replacement,
                   std::type_identity_t<Signature>** saved) {
  Signature* const before = routine ? routine->Exchange(replacement) : nullptr;
  if (saved) *saved = before;
}

// Does nothing when nothing is saved, and leaves nothing saved.
template <class Signature>
void RestorePatch(RoutineSlot<Signature>* routine, Signature*& saved) {
  if (routine && saved) routine->Exchange(std::exchange(saved, nullptr));
}

// A lock for threads that patch, which one of them may enter again. Patching does not take it by itself. While it is
// not open, entering and leaving do nothing.
void OpenPatchLock();
void ClosePatchLock();
void EnterPatchLock();
void LeavePatchLock();

// --- The same in an image of 32-bit machine code. Addresses count from its beginning; 0 is none. ---------------------

using TCodeImage = std::span<std::uint8_t>;
using TSavedBytes = std::array<std::uint8_t, 5>;  // a first byte of 0: nothing is saved

// The routine that an import stub jumps to. Any other address stays as it is.
std::uint32_t ResolveImportStub(std::span<const std::uint8_t> code, std::uint32_t address);

// A routine whose five bytes do not lie inside the image is left alone.
void PatchWithJump(TCodeImage code, std::uint32_t routine, std::uint32_t replacement, TSavedBytes* saved);
void RestorePatch(TCodeImage code, std::uint32_t routine, TSavedBytes& saved);

}  // namespace themed
