#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/graphics/geometry.h"
#include "platform/ui/input.h"

// Lets long work deal with the events that wait, without its knowing the application.
struct TElMessagePump {
  void ProcessMessages(TObject*);
};

namespace themed {

// Which generation of the desktop the suite behaves as on. Here it is always the latest; tests may say otherwise.
inline bool IsWinNTPlatform = true, IsWin98OrLater = false, IsWin2000OrLater = true, IsWinXPOrLater = true;

extern TNotifyEvent OnProcessMessages;  // that of the one pump

constexpr int Sign(int value) { return (value > 0) - (value < 0); }
constexpr bool InRange(int low, int high, int value) { return low <= value && value <= high; }
constexpr std::uint32_t SwapBytes32(std::uint32_t value) { return __builtin_bswap32(value); }
std::span<const std::uint32_t, 256> CRC32Table();

TShiftState GetShiftState();  // Shift, Alt and Ctrl, without the buttons of the mouse

// The state as the key data of a keyboard message have it: they know only of Alt.
inline std::uint32_t KeyDataForShiftState(TShiftState shift) { return shift.Has(ssAlt) ? 0x20000000 : 0; }

// A name that nobody can guess, in the folder or else in the temporary one. Open it with fmCreateNew.
std::string GetGUIDTempFileName(const std::string& folder = {});

// value * times / by to the nearest, halves away from zero. -1 for a divisor of 0 or a result that does not fit.
int MulDiv(int value, int times, int by);

// The inner size in the middle of the outer one, from (0, 0) and never left of or above it. Right and bottom are the
// last column and row inside, unlike those of other rectangles.
TRect CenterRect(int inner_width, int outer_width, int inner_height, int outer_height);

// Starts the wave file of that name and returns. False when it cannot be read.
bool PlaySoundFile(const std::string& name);

// For showing only, never for storing: "?" stands for what Windows-1252 lacks.
std::string NarrowForShow(std::u16string_view text);

}  // namespace themed
