#include "app/book/texts.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"

namespace {

// The compiler writes a number's name, if it has one, or a cast.
template <TTextNumber Number>
bool HasName() {
  return std::string_view(__PRETTY_FUNCTION__).find("= tx") != std::string_view::npos;
}

template <int... Offsets>
int CheckTexts(std::integer_sequence<int, Offsets...>) {
  constexpr int first = 65000;
  const auto check = [](int number, bool named) {
    const bool address = number == txSite || number == txSocialPage;  // empty while there is no site
    EXPECT_TRUE(!named || address || !LoadStr(number).empty()) << number;
    return named ? 1 : 0;
  };
  return (0 + ... + check(first + Offsets, HasName<static_cast<TTextNumber>(first + Offsets)>()));
}

// A missing one would be an empty message.
TEST(TTextsTest, EveryNumberHasAText) { EXPECT_GT(CheckTexts(std::make_integer_sequence<int, 536>()), 50); }

// Of two texts one would never be seen.
TEST(TTextsTest, EveryNumberStandsOnce) {
  std::set<std::string> numbers;
  for (const TResource* strings : ResourcesOfType("STRINGS"))
    for (const std::string_view line : Split(strings->Bytes, '\n')) {
      const std::string number(line.substr(0, line.find(' ')));
      const bool is_text = StrToIntDef(number, -1) >= 0;
      EXPECT_TRUE(!is_text || numbers.insert(number).second) << line;
    }
}

}  // namespace
