#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "db/values/bytes.h"

// Calls use(from, to) for the parts in which the two differ; the first `whole` bytes count as different. A short gap
// between two parts belongs to them.
template <class TUse>
void ForEachDifference(const std::uint8_t* a, const std::uint8_t* b, int size, int whole, const TUse& use) {
  constexpr int Step = 8, Gap = 24, Stride = 64;
  // Of a changed text most blocks are the same, or different from one end to the other.
  if (whole == 0 && size > 0 && std::memcmp(a, b, static_cast<std::size_t>(size)) == 0) return;
  const auto differ = [&](int at) { return Load<std::uint64_t>(a + at) ^ Load<std::uint64_t>(b + at); };
  int begin = 0, end = std::min(whole, size);
  const auto finish = [&] {
    while (begin >= whole && begin < end && a[begin] == b[begin]) ++begin;
    while (end > std::max(begin, whole) && a[end - 1] == b[end - 1]) --end;
    if (end > begin) use(begin, end);
  };
  const auto add = [&](int from, int to) {
    if (from - end > Gap) {
      finish();
      begin = from;
    }
    end = to;
  };
  for (int at = end; at < size;) {
    if (at + Stride <= size) {
      if (differ(at) != 0 && differ(at + Gap) != 0 && differ(at + Stride - Step) != 0) {
        add(at, at + Stride);
        at += Stride;
        continue;
      }
      if (std::memcmp(a + at, b + at, Stride) == 0) {
        at += Stride;
        continue;
      }
    }
    for (const int stop = std::min(at + Stride, size); at < stop; at += Step)
      if (at + Step <= size ? differ(at) != 0 : !std::equal(a + at, a + size, b + at))
        add(at, std::min(at + Step, size));
  }
  finish();
}
