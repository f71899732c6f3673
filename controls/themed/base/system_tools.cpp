#include "controls/themed/base/system_tools.h"

#include <zlib.h>

#include <cstdint>
#include <cstdlib>
#include <limits>

#include "platform/core/exceptions.h"
#include "platform/core/files.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"

void TElMessagePump::ProcessMessages(TObject*) { Application().ProcessMessages(); }

namespace themed {

static TElMessagePump pump;
TNotifyEvent OnProcessMessages{&pump, &TElMessagePump::ProcessMessages};

std::span<const std::uint32_t, 256> CRC32Table() { return std::span<const std::uint32_t, 256>(get_crc_table(), 256); }

TShiftState GetShiftState() {
  return TShiftState::FromBits(ShiftState().Bits() & TShiftState{ssShift, ssAlt, ssCtrl}.Bits());
}

std::string GetGUIDTempFileName(const std::string& folder) { return TempFileName(folder); }

int MulDiv(int value, int times, int by) {
  if (by == 0) return -1;
  const std::int64_t product = std::int64_t{value} * times, divisor = std::abs(std::int64_t{by});
  const std::int64_t size = (std::abs(product) + divisor / 2) / divisor;
  if (size > std::numeric_limits<int>::max()) return -1;
  return static_cast<int>((product < 0) != (by < 0) ? -size : size);
}

TRect CenterRect(int inner_width, int outer_width, int inner_height, int outer_height) {
  const int left = std::max(outer_width / 2 - inner_width / 2, 0),
            top = std::max(outer_height / 2 - inner_height / 2, 0);
  return TRect::Of(left, top, std::min(inner_width, outer_width) - 1, std::min(inner_height, outer_height) - 1);
}

bool PlaySoundFile(const std::string& name) {
  try {
    PlaySound(ReadFile(name));
    return true;
  } catch (const Exception&) {
    return false;
  }
}

std::string NarrowForShow(std::u16string_view text) {
  if (auto narrow = ToNarrow(text)) return *narrow;
  std::string narrow;
  for (char16_t unit : text) narrow += ToNarrow({&unit, 1}).value_or("?");
  return narrow;
}

}  // namespace themed
