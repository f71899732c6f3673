#pragma once

#include <cstdint>
#include <string>

std::string PlaceText(std::int64_t place);  // "2nd Place"; empty for a result without one
