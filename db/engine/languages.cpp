/*
 * Translates between the names of languages and sort orders and the numbers that tables store.
 * Searches by name ignore letter case and go through one constant list, whose places are numbers
 * too. Sort orders depend on the language: GetSortNames gives those that a language has, and the
 * other sort functions search only in its answer.
 */
#include "db/engine/languages.h"

#include <algorithm>

#include "db/values/collation.h"
#include "platform/core/text.h"

namespace {

// The primary number fills the low ten bits and the sub-language the bits above: Id(9, 1) is 1 *
// 1024 + 9 = 1033. Being constexpr, it lets the whole list be a constant.
constexpr std::uint16_t Id(std::uint8_t primary, std::uint8_t sub_language) {
  return MakeLanguageId(primary, sub_language);
}

// Names and places in this list never change, because programs store them.
constexpr TLanguage KnownLanguages[] = {
    {"ANSI Standard", Id(0, 0)},
    {"Afrikaans", Id(54, 1)},
    {"Albanian", Id(28, 1)},
    {"Arabic (Saudi Arabia)", Id(1, 1)},
    {"Arabic (Iraq)", Id(1, 2)},
    {"Arabic (Egypt)", Id(1, 3)},
    {"Arabic (Libya)", Id(1, 4)},
    {"Arabic (Algeria)", Id(1, 5)},
    {"Arabic (Morocco)", Id(1, 6)},
    {"Arabic (Tunisia)", Id(1, 7)},
    {"Arabic (Oman)", Id(1, 8)},
    {"Arabic (Yemen)", Id(1, 9)},
    {"Arabic (Syria)", Id(1, 10)},
    {"Arabic (Jordan)", Id(1, 11)},
    {"Arabic (Lebanon)", Id(1, 12)},
    {"Arabic (Kuwait)", Id(1, 13)},
    {"Arabic (U.A.E)", Id(1, 14)},
    {"Arabic (Bahrain)", Id(1, 15)},
    {"Arabic (Qatar)", Id(1, 16)},
    {"Basque", Id(45, 1)},
    {"Belarusian", Id(35, 1)},
    {"Bulgarian", Id(2, 1)},
    {"Catalan", Id(3, 1)},
    {"Croatian", Id(26, 1)},
    {"Czech", Id(5, 1)},
    {"Danish", Id(6, 1)},
    {"Dutch (Standard)", Id(19, 1)},
    {"Dutch (Belgian)", Id(19, 2)},
    {"English (USA)", Id(9, 1)},
    {"English (UK)", Id(9, 2)},
    {"English (Australian)", Id(9, 3)},
    {"English (Canadian)", Id(9, 4)},
    {"English (New Zealand)", Id(9, 5)},
    {"English (Irish)", Id(9, 6)},
    {"English (South Africa)", Id(9, 7)},
    {"English (Jamaica)", Id(9, 8)},
    {"English (Caribbean)", Id(9, 9)},
    {"English (Belize)", Id(9, 10)},
    {"English (Trinidad)", Id(9, 11)},
    {"Estonian", Id(37, 1)},
    {"Faeroese", Id(56, 1)},
    {"Farsi", Id(41, 1)},
    {"Finnish", Id(11, 1)},
    {"French (Standard)", Id(12, 1)},
    {"French (Belgian)", Id(12, 2)},
    {"French (Canadian)", Id(12, 3)},
    {"French (Swiss)", Id(12, 4)},
    {"French (Luxembourg)", Id(12, 5)},
    {"German (Standard)", Id(7, 1)},
    {"German (Swiss)", Id(7, 2)},
    {"German (Austrian)", Id(7, 3)},
    {"German (Luxembourg)", Id(7, 4)},
    {"German (Liechtenstein)", Id(7, 5)},
    {"Greek", Id(8, 1)},
    {"Hebrew", Id(13, 1)},
    {"Hungarian", Id(14, 1)},
    {"Icelandic", Id(15, 1)},
    {"Indonesian", Id(33, 1)},
    {"Italian (Standard)", Id(16, 1)},
    {"Italian (Swiss)", Id(16, 2)},
    {"Latvian", Id(38, 1)},
    {"Lithuanian", Id(39, 1)},
    {"Norwegian (Bokmal)", Id(20, 1)},
    {"Norwegian (Nynorsk)", Id(20, 2)},
    {"Polish", Id(21, 1)},
    {"Portuguese (Standard)", Id(22, 2)},
    {"Portuguese (Brazilian)", Id(22, 1)},
    {"Romanian", Id(24, 1)},
    {"Russian", Id(25, 1)},
    {"Serbian (Latin)", Id(26, 2)},
    {"Serbian (Cyrillic)", Id(26, 3)},
    {"Slovak", Id(27, 1)},
    {"Slovenian", Id(36, 1)},
    {"Spanish (Castilian)", Id(10, 1)},
    {"Spanish (Mexican)", Id(10, 2)},
    {"Spanish (Modern)", Id(10, 3)},
    {"Spanish (Guatemala)", Id(10, 4)},
    {"Spanish (Costa Rica)", Id(10, 5)},
    {"Spanish (Panama)", Id(10, 6)},
    {"Spanish (Dominican Republic)", Id(10, 7)},
    {"Spanish (Venezuela)", Id(10, 8)},
    {"Spanish (Colombia)", Id(10, 9)},
    {"Spanish (Peru)", Id(10, 10)},
    {"Spanish (Argentina)", Id(10, 11)},
    {"Spanish (Ecuador)", Id(10, 12)},
    {"Spanish (Chile)", Id(10, 13)},
    {"Spanish (Uruguay)", Id(10, 14)},
    {"Spanish (Paraguay)", Id(10, 15)},
    {"Spanish (Bolivia)", Id(10, 16)},
    {"Spanish (El Salvador)", Id(10, 17)},
    {"Spanish (Honduras)", Id(10, 18)},
    {"Spanish (Nicaragua)", Id(10, 19)},
    {"Spanish (Puerto Rico)", Id(10, 20)},
    {"Swedish (Standard)", Id(29, 1)},
    {"Swedish (Finland)", Id(29, 2)},
    {"Thai", Id(30, 1)},
    {"Turkish", Id(31, 1)},
    {"Ukranian", Id(34, 1)},
    {"Vietnamese", Id(42, 1)},
};

// The primary number that all German entries share, whatever their sub-language.
constexpr std::uint8_t German = 7;
// The place is the number that SortNameToID returns: 0 for the default order, 1 for the phone
// book. A new order can only go to the end, or stored numbers would change their meaning.
constexpr std::string_view SortNames[] = {"Default Order", "German Phone Book Order"};  // by their numbers

// The result points into the constant list and stays valid; it is null for an unknown name.
const TLanguage* FindLanguage(std::string_view name) {
  const auto* found = std::find_if(std::begin(KnownLanguages), std::end(KnownLanguages),
                                   [&](const TLanguage& language) { return SameText(language.Name, name); });
  return found == std::end(KnownLanguages) ? nullptr : found;
}

}  // namespace

std::span<const TLanguage> Languages() { return KnownLanguages; }

bool LanguageNameExists(std::string_view name) { return FindLanguage(name) != nullptr; }

// 0 is also the number of "ANSI Standard", so a caller who must tell that from an unknown name
// asks LanguageNameExists first.
std::uint16_t LanguageNameToID(std::string_view name) {
  const TLanguage* language = FindLanguage(name);
  return language ? language->ID : 0;
}

// The whole number is compared, because the primary part alone is not enough: Croatian and both
// Serbian entries share 26. For example, 0x407 is German (Standard) at place 48, counted from 0.
int LanguageIndex(std::uint16_t language_id) {
  const auto* found = std::find_if(std::begin(KnownLanguages), std::end(KnownLanguages),
                                   [&](const TLanguage& language) { return language.ID == language_id; });
  return found == std::end(KnownLanguages) ? -1 : static_cast<int>(found - std::begin(KnownLanguages));
}

std::vector<std::string_view> GetSortNames(std::uint16_t language_id) {
  // The mask leaves the primary number: 0x807, German (Swiss), gives 7. The language must also be
  // in the list, so 0x1807, with primary 7 but the unlisted sub-language 6, has only the default
  // order.
  const bool german = (language_id & 0x3FF) == German && LanguageIndex(language_id) >= 0;
  // The end of the range is one or two places after the start, so the default order is there in
  // both cases and keeps number 0.
  return {std::begin(SortNames), std::begin(SortNames) + (german ? 2 : 1)};
}

// The phone book gives 1 for 0x407 but 0 for 1033, as English does not have it. That 0 cannot be
// told from the default order; SortNameExists makes the difference.
std::uint16_t SortNameToID(std::uint16_t language_id, std::string_view name) {
  const auto names = GetSortNames(language_id);
  const auto found = std::find_if(names.begin(), names.end(), [&](auto known) { return SameText(known, name); });
  return found == names.end() ? 0 : static_cast<std::uint16_t>(found - names.begin());
}

bool SortNameExists(std::uint16_t language_id, std::string_view name) {
  const auto names = GetSortNames(language_id);
  return std::any_of(names.begin(), names.end(), [&](auto known) { return SameText(known, name); });
}
