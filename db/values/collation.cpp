/*
 * Puts texts in order and gives the formats of a language. Language 0 works on the bytes alone.
 * For any other one, OrderOf makes a TLocaleOrder at the first use and keeps it in a map shared by
 * all threads; comparisons and the character map then read from it. Narrow texts are widened
 * before a collator sees them. The word lists search by halves with the same comparison, ignoring
 * letter case, so their entries must stand in exactly that order.
 */
#include "db/values/collation.h"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <numeric>

#include <unicode/coll.h>
#include <unicode/dcfmtsym.h>
#include <unicode/dtfmtsym.h>
#include <unicode/smpdtfmt.h>
#include <unicode/tblcoll.h>
#include <unicode/uloc.h>
#include <unicode/ures.h>

#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

int Sign(int order) { return (order > 0) - (order < 0); }

// What a language other than 0 needs. Its collators are never changed, so that all threads may use them.
struct TLocaleOrder {
  // Both look at base letters; Exact also tells small letters from capitals.
  std::unique_ptr<icu::Collator> Exact, AnyCase;
  TCharMap Map;
  // Lets one subtraction compare two characters without asking a collator.
  std::array<std::uint8_t, 256> Rank;  // the same for characters that compare equal

  explicit TLocaleOrder(std::uint32_t locale_id);
  int Compare(bool ignore_case, std::u16string_view a, std::u16string_view b) const;
  int Compare(bool ignore_case, std::string_view a, std::string_view b) const {
    return Compare(ignore_case, ToWide(a), ToWide(b));
  }
};

// An id that ICU cannot name gets the rules of the root locale, not an error. IsLocaleInstalled is
// what tells such ids apart.
icu::Locale IcuLocale(std::uint32_t locale_id) {
  char name[ULOC_FULLNAME_CAPACITY] = "";
  UErrorCode status = U_ZERO_ERROR;
  uloc_getLocaleForLCID(locale_id, name, sizeof name, &status);
  return U_SUCCESS(status) ? icu::Locale(name) : icu::Locale::getRoot();
}

// The collators come first, since sorting Map compares through Exact. If this throws, OrderOf's
// map gets no entry and the next call tries again.
TLocaleOrder::TLocaleOrder(std::uint32_t locale_id) {
  for (const bool ignore_case : {false, true}) {
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::Collator> collator(icu::Collator::createInstance(IcuLocale(locale_id), status));
    if (U_FAILURE(status)) throw std::bad_alloc();
    // Primary strength drops accents and letter case: "a" equals "\xE4" in German, while "\xE5" in
    // Danish is a letter of its own.
    collator->setAttribute(UCOL_STRENGTH, UCOL_PRIMARY, status);
    // Spaces and punctuation count like letters, so "co-op" and "coop" differ.
    collator->setAttribute(UCOL_ALTERNATE_HANDLING, UCOL_NON_IGNORABLE, status);
    // Brings back the one difference in letter case that primary strength drops: "horse" stands
    // before "Horse" in Exact and equals it in AnyCase.
    collator->setAttribute(UCOL_CASE_LEVEL, ignore_case ? UCOL_OFF : UCOL_ON, status);
    (ignore_case ? AnyCase : Exact) = std::move(collator);
  }
  const auto compare = [&](std::uint8_t a, std::uint8_t b) {
    const char texts[] = {static_cast<char>(a), static_cast<char>(b)};
    return Compare(false, {texts, 1}, {texts + 1, 1});
  };
  std::iota(Map.begin(), Map.end(), std::uint8_t{0});
  // Stable, so characters that compare equal stay in the order of their byte values.
  std::stable_sort(Map.begin(), Map.end(), [&](std::uint8_t a, std::uint8_t b) { return compare(a, b) < 0; });
  std::uint8_t place = 0;
  for (std::size_t i = 0; i < Map.size(); ++i) {
    // The place rises only between neighbours that differ, at most 255 times, so it fits a byte.
    // In English 'e' and '\xE9' share one.
    if (i > 0 && compare(Map[i - 1], Map[i]) != 0) ++place;
    Rank[Map[i]] = place;
  }
}

int TLocaleOrder::Compare(bool ignore_case, std::u16string_view a, std::u16string_view b) const {
  UErrorCode status = U_ZERO_ERROR;
  // ICU's results are already -1, 0 and 1. The lengths are passed along, so a zero character does
  // not end a text.
  return (ignore_case ? AnyCase : Exact)
      ->compare(a.data(), static_cast<int>(a.size()), b.data(), static_cast<int>(b.size()), status);
}

// Made at the first use and never given back, since tables may still close when the program ends.
const TLocaleOrder& OrderOf(std::uint16_t language_id, std::uint16_t sort_id) {
  static auto& orders = *new std::map<std::uint32_t, TLocaleOrder>;
  static auto& mutex = *new std::mutex;
  // Spares the lock while a thread stays with one language. The pointer stays good because entries
  // of a std::map do not move and none is erased.
  thread_local struct {
    std::uint32_t Id = 0;
    const TLocaleOrder* Order = nullptr;
  } last;

  const std::uint32_t id = MakeLocaleId(language_id, sort_id);
  if (last.Order && last.Id == id) return *last.Order;
  // Held while an order is made, too: a second thread wanting the same language waits for it and
  // does not make another.
  const std::lock_guard lock(mutex);
  last = {id, &orders.try_emplace(id, id).first->second};
  return *last.Order;
}

// Empty if the text has no narrow form; the callers then keep the setting they have.
std::string Narrow(const icu::UnicodeString& text) {
  return ToNarrow({text.getBuffer(), static_cast<std::size_t>(text.length())}).value_or("");
}

// The first sign in a pattern that is no letter: what stands between day and month, or hour and minute.
char SeparatorOf(std::string_view pattern, char otherwise) {
  // A character that is the same in both cases is no letter: "dd.MM.yy" gives '.', "h:mm a" gives
  // ':'. The cast keeps bytes from 128 on from passing as negative numbers.
  for (char c : pattern)
    if (static_cast<std::uint8_t>(c) < 128 && UpperCase(c) == LowerCase(c) && c != ' ' && c != '\'') return c;
  return otherwise;
}

std::string PatternOf(const icu::DateFormat* format) {
  icu::UnicodeString pattern;
  // A null format, or one of another class, leaves the pattern empty.
  if (auto* simple = dynamic_cast<const icu::SimpleDateFormat*>(format)) simple->toPattern(pattern);
  return Narrow(pattern);
}

}  // namespace

bool IsLocaleInstalled(std::uint32_t locale_id) {
  if (locale_id == 0) return true;
  char name[ULOC_FULLNAME_CAPACITY] = "";
  UErrorCode status = U_ZERO_ERROR;
  uloc_getLocaleForLCID(locale_id, name, sizeof name, &status);
  if (U_FAILURE(status) || !name[0]) return false;
  // A warning left by the first call must not pass for the answer of the second. Falling back from
  // a country to its language is accepted; falling back to the default is not.
  status = U_ZERO_ERROR;
  ures_close(ures_open(nullptr, name, &status));
  return U_SUCCESS(status) && status != U_USING_DEFAULT_WARNING;
}

// --- Comparing and letter case -----------------------------------------------------------------------------

int CompareLocaleChars(std::uint16_t language_id, std::uint16_t sort_id, char a, char b) {
  const auto x = static_cast<std::uint8_t>(a), y = static_cast<std::uint8_t>(b);
  if (language_id == 0) return Sign(x - y);
  const TLocaleOrder& order = OrderOf(language_id, sort_id);
  // Ranks come from Exact, so letter case counts here.
  return Sign(order.Rank[x] - order.Rank[y]);
}

int CompareLocaleStrings(std::uint16_t language_id, std::uint16_t sort_id, std::string_view a, bool ignore_case,
                         int length, std::string_view b) {
  // Cut before widening, while one byte is one character. "abc" and "abd" with length 2 both
  // become "ab" and are equal.
  if (length > 0) {
    a = a.substr(0, static_cast<std::size_t>(length));
    b = b.substr(0, static_cast<std::size_t>(length));
  }
  if (language_id != 0) return OrderOf(language_id, sort_id).Compare(ignore_case, a, b);
  // std::string_view compares char as unsigned, which language 0 needs.
  if (!ignore_case) return Sign(a.compare(b));
  for (std::size_t i = 0, both = std::min(a.size(), b.size()); i < both; ++i) {
    if (a[i] == b[i]) continue;
    if (const int order = CompareLocaleChars(0, 0, UpperCase(a[i]), UpperCase(b[i]))) return order;
  }
  // All shared characters are equal, so the shorter text comes first: "ab" before "abc".
  return (a.size() > b.size()) - (a.size() < b.size());
}

void LocaleUpperCase(std::uint16_t, std::uint16_t, std::span<char> text) {
  for (char& c : text) c = UpperCase(c);
}

void LocaleLowerCase(std::uint16_t, std::uint16_t, std::span<char> text) {
  for (char& c : text) c = LowerCase(c);
}

const TCharMap& GetLanguageCharMap(std::uint16_t language_id, std::uint16_t sort_id) {
  static constexpr TCharMap binary = [] {
    TCharMap map{};
    std::iota(map.begin(), map.end(), std::uint8_t{0});
    return map;
  }();
  return language_id == 0 ? binary : OrderOf(language_id, sort_id).Map;
}

TLocale GetLocaleFormatSettings(std::uint16_t language_id, std::uint16_t sort_id) {
  TLocale settings;
  if (language_id == 0) {
    settings.CurrencyString.clear();
    settings.DateSeparator = '-';
    settings.ShortDateFormat = "yyyy-mm-dd";
    settings.LongDateFormat = "dddd, mmmm dd, yyyy";
    settings.ShortTimeFormat = "hh:nn";
    settings.LongTimeFormat = "hh:nn:ss";
    return settings;
  }
  const icu::Locale locale = IcuLocale(MakeLocaleId(language_id, sort_id));
  settings = LocaleOf(locale.getName());  // money, long dates and names; the rest as the country writes it itself
  UErrorCode status = U_ZERO_ERROR;
  // A sign that does not come out as one byte leaves the one from LocaleOf.
  const auto take = [](const std::string& text, char& sign) {
    if (text.size() == 1) sign = text[0];
  };
  const icu::DecimalFormatSymbols numbers(locale, status);
  take(Narrow(numbers.getSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol)), settings.DecimalSeparator);
  take(Narrow(numbers.getSymbol(icu::DecimalFormatSymbols::kGroupingSeparatorSymbol)), settings.ThousandSeparator);

  const std::unique_ptr<icu::DateFormat> date(icu::DateFormat::createDateInstance(icu::DateFormat::kShort, locale)),
      time(icu::DateFormat::createTimeInstance(icu::DateFormat::kShort, locale));
  if (const std::string pattern = PatternOf(date.get()); !pattern.empty()) {
    // ICU writes months as M, the settings as m: "dd.MM.yy" becomes "dd.mm.yy".
    settings.ShortDateFormat = LowerCase(pattern);
    settings.DateSeparator = SeparatorOf(pattern, '/');
  }
  settings.TimeSeparator = SeparatorOf(PatternOf(time.get()), ':');

  int count = 0;
  const icu::DateFormatSymbols dates(locale, status);
  const icu::UnicodeString* halves = dates.getAmPmStrings(count);
  // Both or neither, so that the pair does not mix two sources.
  if (count == 2 && !Narrow(halves[0]).empty() && !Narrow(halves[1]).empty()) {
    settings.TimeAMString = Narrow(halves[0]);
    settings.TimePMString = Narrow(halves[1]);
  }
  return settings;
}

// --- Lists of words ----------------------------------------------------------------------------------------

bool TLanguageStringList::Add(std::string text, int number) {
  int index = 0;
  // If the word is new, Find has set the index to the place that keeps the order.
  if (Find(text, index)) return false;
  entries_.insert(entries_.begin() + index, {std::move(text), number});
  return true;
}

bool TLanguageStringList::Find(std::string_view text, int& index) const {
  int low = 0, high = Count();
  // Entries before `low` are smaller than the text, those from `high` on are greater. Equal means
  // equal to the collator: in a German list "\xE4" is found as "a".
  while (low < high) {
    const int middle = low + (high - low) / 2;
    const int order = CompareLocaleStrings(language_id_, sort_id_, (*this)[middle], true, 0, text);
    if (order == 0) {
      index = middle;
      return true;
    }
    (order < 0 ? low : high) = order < 0 ? middle + 1 : middle;
  }
  index = low;
  return false;
}

bool TLanguageStringList::FindPrefix(std::string_view prefix, int& index) const {
  const int length = static_cast<int>(prefix.size());
  const auto compare = [&](int entry) {
    // An empty prefix fits any entry. It needs its own case, since length 0 would compare whole
    // texts.
    return length == 0 ? 0 : CompareLocaleStrings(language_id_, sort_id_, (*this)[entry], true, length, prefix);
  };
  // Starting at `index` lets a caller step through the matches with ++index. The search does not
  // stop at a match, because an earlier one may exist.
  int low = std::max(index, 0), high = Count();
  while (low < high) {
    const int middle = low + (high - low) / 2;
    if (compare(middle) < 0)
      low = middle + 1;
    else
      high = middle;
  }
  index = low;
  return low < Count() && compare(low) == 0;
}

bool SameStringLists(std::uint16_t language_id, std::uint16_t sort_id, const TLanguageStringList* a,
                     const TLanguageStringList* b) {
  // True only if both are null.
  if (!a || !b) return a == b;
  if (a->Count() != b->Count()) return false;
  for (int i = 0; i < a->Count(); ++i)
    if (CompareLocaleStrings(language_id, sort_id, (*a)[i], true, 0, (*b)[i]) != 0) return false;
  return true;
}
