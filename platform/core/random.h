#pragma once

#include <cstdint>
#include <string>

// From the system's generator: nobody can guess them.
std::string RandomBytes(int count);
std::uint32_t Random(std::uint32_t range);  // 0 to range - 1

// A new id in capitals with braces: "{3F2504E0-4F89-41D3-9A0C-0305E82C3301}".
std::string NewGuid();
