/*
 * Turns a place into words: 1 gives "1st Place", 11 gives "11 Place", below 1 an empty text.
 */
#include "app/common/places.h"

#include "platform/core/format.h"

namespace {

const char* PlaceSuffix(std::int64_t place) {
  switch (place) {
    case 1: return "st";
    case 2: return "nd";
    case 3: return "rd";
    default: return place <= 10 ? "th" : "";
  }
}

}  // namespace

std::string PlaceText(std::int64_t place) { return place < 1 ? "" : Format("%d%s Place", place, PlaceSuffix(place)); }
