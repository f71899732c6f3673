/*
 * Turns the filtered bytes of a PNG row back into samples, in place. Up adds the row above in
 * steps of sixteen bytes, while the filters that look to the left go pixel by pixel through
 * AddPrediction, which is handed its prediction as a function. Rows have to come from the top
 * down, since the one above must already be unfiltered.
 */
#include "imaging/png_filters.h"

#include <cstring>

namespace {

// A pixel depends on its left neighbour, but its bytes do not on each other: they are worked on side by side.
using TBytes = std::uint8_t __attribute__((vector_size(16)));
using TLanes = std::int16_t __attribute__((vector_size(16)));
using THalves = std::uint64_t __attribute__((vector_size(16)));
using TEightBytes = std::uint8_t __attribute__((vector_size(8)));

// Reads eight bytes whatever the pixel's size, so near the end it reaches into the slack. Zeros
// between them make lanes of 16 bits, wide enough for sums and differences of bytes.
inline TLanes Load(const std::uint8_t* from) {
  std::uint64_t eight;
  std::memcpy(&eight, from, 8);
  const auto bytes = reinterpret_cast<TBytes>(THalves{eight, 0});
  return reinterpret_cast<TLanes>(
      __builtin_shufflevector(bytes, TBytes{}, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23));
}

// Writes the pixel's own bytes and no more: those behind it are still filtered and have yet to be
// read.
template <std::size_t Size>
inline void Store(TLanes pixel, std::uint8_t* to) {
  const auto eight = reinterpret_cast<std::uint64_t>(__builtin_convertvector(pixel, TEightBytes));
  std::memcpy(to, &eight, Size);
}

inline TLanes Least(TLanes a, TLanes b) { return a < b ? a : b; }

inline TLanes Magnitude(TLanes value) {
  const TLanes negated = -value;
  return value > negated ? value : negated;
}

// The neighbour that is nearest to left + above - upper left; the first in that order of those that are as near.
inline TLanes PredictPaeth(TLanes left, TLanes above, TLanes upper_left) {
  // With left 10, above 20 and upper left 15 the distances are 5, 5 and 0, so 15 is chosen.
  const TLanes across = above - upper_left, down = left - upper_left;
  const TLanes to_left = Magnitude(across), to_above = Magnitude(down), to_upper_left = Magnitude(across + down);
  return to_left > Least(to_above, to_upper_left) ? (to_above > to_upper_left ? upper_left : above) : left;
}

template <std::size_t Size, class F>
void AddPrediction(std::uint8_t* row, const std::uint8_t* row_above, std::size_t size, F predict) {
  TLanes left{}, upper_left{};
  for (std::size_t at = 0; at < size; at += Size) {
    const TLanes above = Load(row_above + at);
    // Sums wrap as bytes do: 250 + 10 gives 4, which is also what the next pixel must see.
    left = (Load(row + at) + predict(left, above, upper_left)) & 0xFF;
    upper_left = above;
    Store<Size>(left, row + at);
  }
}

template <std::size_t Size>
void UnfilterPixels(int filter, std::uint8_t* row, const std::uint8_t* above, std::size_t size) {
  if (filter == 1) AddPrediction<Size>(row, above, size, [](TLanes left, TLanes, TLanes) { return left; });
  if (filter == 3)
    AddPrediction<Size>(row, above, size, [](TLanes left, TLanes up, TLanes) { return (left + up) >> 1; });
  if (filter == 4) AddPrediction<Size>(row, above, size, [](auto... around) { return PredictPaeth(around...); });
}

// No byte depends on another of its row here, so the pixel size does not matter. The last step may
// run up to fifteen bytes past `size`.
void AddAbove(std::uint8_t* row, const std::uint8_t* above, std::size_t size) {
  for (std::size_t at = 0; at < size; at += sizeof(TBytes)) {
    TBytes own, other;
    std::memcpy(&own, row + at, sizeof own);
    std::memcpy(&other, above + at, sizeof other);
    own += other;
    std::memcpy(row + at, &own, sizeof own);
  }
}

}  // namespace

void Unfilter(int filter, std::uint8_t* row, const std::uint8_t* above, std::size_t pixel_size, std::size_t size) {
  if (filter == 2) return AddAbove(row, above, size);
  switch (pixel_size) {
    case 1: return UnfilterPixels<1>(filter, row, above, size);
    case 2: return UnfilterPixels<2>(filter, row, above, size);
    case 3: return UnfilterPixels<3>(filter, row, above, size);
    case 4: return UnfilterPixels<4>(filter, row, above, size);
    case 6: return UnfilterPixels<6>(filter, row, above, size);
    case 8: return UnfilterPixels<8>(filter, row, above, size);
  }
}
