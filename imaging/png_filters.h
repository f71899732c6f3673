#pragma once

#include <cstddef>
#include <cstdint>

constexpr std::size_t UnfilterSlack = 16;  // bytes behind both rows that Unfilter may read and write

// Undoes the filter of a PNG row in place: 1 Sub, 2 Up, 3 Average, 4 Paeth; any other leaves it alone. `pixel_size` is
// the distance to a byte's left neighbour, 1, 2, 3, 4, 6 or 8, and `size` a multiple of it.
void Unfilter(int filter, std::uint8_t* row, const std::uint8_t* above, std::size_t pixel_size, std::size_t size);
