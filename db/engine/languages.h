#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// The languages and sort orders of tables, which store them as numbers (db/values/collation.h). SQL and people use
// names, in any letter case.

struct TLanguage {
  std::string_view Name;
  std::uint16_t ID;  // 0: texts compare as bytes
};
std::span<const TLanguage> Languages();

bool LanguageNameExists(std::string_view name);
std::uint16_t LanguageNameToID(std::string_view name);  // 0 for an unknown name
int LanguageIndex(std::uint16_t language_id);           // the place in Languages(); -1 for an unknown language

// Every language has "Default Order", even one that is not in the list.
std::vector<std::string_view> GetSortNames(std::uint16_t language_id);
bool SortNameExists(std::uint16_t language_id, std::string_view name);
std::uint16_t SortNameToID(std::uint16_t language_id, std::string_view name);  // 0 for an unknown name
