#include "controls/edit/date_entry.h"

#include <gtest/gtest.h>

#include "platform/core/clock.h"
#include "platform/core/locale.h"

namespace {

struct DateEntry : testing::Test {
  TFixedClock clock{EncodeDate(2025, 6, 11) + EncodeTime(9, 15, 0)};
  ~DateEntry() override { Locale() = TLocale(); }
};

TDateRules RulesOf(const std::string& format, TwwDTEditDataType edits = wwDTEdtDate) {
  return {.Format = ExpandDisplayFormat(format),
          .MidnightFormat = ExpandDisplayFormat(format, true),
          .Edits = edits,
          .Start = Today(),
          .Min = EncodeDate(1899, 12, 31),
          .Max = EncodeDate(2040, 12, 31)};
}

// The text with "{" and "}" around what is marked, or "|" where the caret stands.
std::string Marked(const TDateReading& reading) {
  std::string text = reading.Text;
  const auto start = static_cast<std::size_t>(reading.Start), end = static_cast<std::size_t>(reading.End);
  return start == end ? text.insert(start, "|") : text.insert(end, "}").insert(start, "{");
}

TEST_F(DateEntry, IsReadWhileItIsTyped) {
  const TDateTime may = EncodeDate(2004, 5, 18), day_31 = EncodeDate(2003, 1, 31);
  const struct {
    const char* Format;
    TDateTime Before;
    int Part;
    const char *Typed, *Shown;
    TDateTime Value;  // 0: no date
  } cases[] = {
      {"m/d/yyyy", may, 1, "", "{5}/18/2004", may},
      {"m/d/yyyy", may, 1, "1", "1|/18/2004", EncodeDate(2004, 1, 18)},
      {"m/d/yyyy", may, 1, "6", "6/{18}/2004", EncodeDate(2004, 6, 18)},
      {"m/d/yyyy", may, 1, "6/", "6/{18}/2004", EncodeDate(2004, 6, 18)},
      {"m/d/yyyy", may, 1, "6/142025", "6/14/2025|", EncodeDate(2025, 6, 14)},
      {"m/d/yyyy", may, 1, "061425", "6/14/25|", EncodeDate(2025, 6, 14)},
      {"m/d/yyyy", may, 1, "6/14/2", "6/14/2|", EncodeDate(2002, 6, 14)},
      {"m/d/yyyy", may, 1, "6 - 14 . 2025", "6/14/2025|", EncodeDate(2025, 6, 14)},
      {"m/d/yyyy", may, 1, "12/2025", "12/20/25|", 0},
      {"m/d/yyyy", may, 1, "28/2025", "2/8/2025|", 0},
      {"m/d/yyyy", may, 1, "061425 ", "6/14/2025|", EncodeDate(2025, 6, 14)},
      {"m/d/yyyy", may, 1, "June 14 2025", "June 14 2025|", 0},
      {"dd/mm/yyyy", may, 1, "14 Jun", "14 Jun|", 0},
      {"m/d/yyyy", may, 1, "1_1_25", "1_1_25|", 0},
      {"dd/mm/yyyy", may, 1, "0925", "09/02/5|", 0},
      {"yyyy/mm/dd", may, 1, "8/29", "2008/02/09|", 0},
      {"m/d/yyyy", may, 1, "6/14/20255", "6/14/20255|", 0},
      {"m/d/yyyy", may, 2, "31/2025", "5/31/2025|", EncodeDate(2025, 5, 31)},
      {"m/d/yyyy", may, 2, "40", "5/4/0|", 0},        // neither the 40th nor the year 2000
      {"m/d/yyyy", may, 3, "2041", "5/18/2041|", 0},  // after the last allowed day
      {"m/d/yyyy", 0, 1, "", "|", 0},
      {"m/d/yyyy", 0, 1, "7", "7/{11}/2025", EncodeDate(2025, 7, 11)},
      {"m/d/yyyy", 0, 1, "13/5", "13/5|", 0},
      {"yyyy-mm-dd", may, 1, "2025-06", "2025-06-{18}", 0},
      {"yyyy-mm-dd", may, 1, "2025-06-1", "2025-06-1|", EncodeDate(2025, 6, 1)},
      {"mmmm d, yyyy", day_31, 1, "j", "{July} 31, 2003", EncodeDate(2003, 7, 31)},
      {"mmmm d, yyyy", day_31, 1, "jun", "{June} 30, 2003", EncodeDate(2003, 6, 30)},
      {"mmmm d, yyyy", day_31, 1, "June 2025", "June 20, 25|", 0},
      {"mmm d", day_31, 1, "September", "{Sep} 30", EncodeDate(2003, 9, 30)},
      {"d mmmm yyyy", may, 1, "31 Jun", "31 Jun|", 0},
      {"dddd, mmmm d, yyyy", may, 1, "Friday, June 13, 2025", "Friday, June 13, 2025|", EncodeDate(2025, 6, 13)},
      {"dddd, mmmm d, yyyy", EncodeDate(2004, 6, 15), 3, "31", "Tuesday, June 31|", 0}};
  for (const auto& one : cases) {
    const TDateEntry entry{{one.Before, !one.Before}, one.Part, one.Typed};
    const TDateReading reading = ReadEntry(entry, RulesOf(one.Format));
    EXPECT_EQ(Marked(reading), one.Shown) << one.Typed;
    EXPECT_EQ(reading.State.Value, one.Value ? one.Value : one.Before) << one.Typed;
    EXPECT_EQ(reading.Misfit.empty(), one.Value || !*one.Typed) << one.Typed << ": " << reading.Misfit;
    EXPECT_EQ(reading.Refusal, "") << one.Typed;
  }
}

TEST_F(DateEntry, StaysAsItWasTypedWhereItIsNoDate) {
  const TDateTime may = EncodeDate(2004, 5, 18);
  const TDateReading left = ReadEntry({{may, false}, 1, "12/2025", true}, RulesOf("m/d/yyyy"));
  EXPECT_EQ(Marked(left), "{12/2025}");
  EXPECT_EQ(left.Misfit, "Please write it like 6/11/2025.");
  EXPECT_EQ(Marked(ReadEntry({{may, false}, 2, "40/25", true}, RulesOf("m/d/yyyy"))), "{5/40/25}");
}

TEST_F(DateEntry, RefusesCharactersThatCannotBelong) {
  const struct {
    const char *Format, *Typed, *Reason;
  } cases[] = {{"mmmm d", "June t", "Only digits fit here."},
               {"mmmm d", "6", "Only letters fit here."},
               {"mmmm d", "x", "No name here begins like that."}};
  for (const auto& one : cases)
    EXPECT_EQ(ReadEntry({{EncodeDate(2004, 5, 18), false}, 1, one.Typed}, RulesOf(one.Format)).Refusal, one.Reason)
        << one.Typed;
}

// Midnight is hidden until somebody types there.
TEST_F(DateEntry, TakesTheTimeBehindADate) {
  const TDateTime july = EncodeDate(2004, 7, 4);
  const struct {
    const char *Typed, *Shown;
    TDateTime Value;
  } cases[] = {{"7/4/2004", "7/4/2004|", july},
               {"7/4/2004 ", "7/4/2004 {12}:00:00 AM", july},
               {"7/4/2004 1", "7/4/2004 1|:00:00 AM", july + EncodeTime(1, 0, 0)},
               {"7/4/2004 12:30", "7/4/2004 12:30:{00} AM", july + EncodeTime(0, 30, 0)},
               {"7/4/04 7:30:00 p", "7/4/2004 7:30:00 {PM}", july + EncodeTime(19, 30, 0)}};
  for (const auto& one : cases) {
    const TDateReading reading = ReadEntry({{}, 1, one.Typed}, RulesOf("c", wwDTEdtDateTime));
    EXPECT_EQ(Marked(reading), one.Shown);
    EXPECT_EQ(reading.State.Value, one.Value) << one.Typed;
  }
}

// Every day of some years, as its own text and with digits only, over another date: the typed one, and no other.
TEST_F(DateEntry, EveryDateReadsBack) {
  for (const char* locale : {"en_US", "en_GB", "de_DE", "sv_SE", "da_DK"}) {
    Locale() = LocaleOf(locale);
    for (const std::string format : {"ddddd", "dddddd"}) {
      const TDateRules rules = RulesOf(format);
      for (TDateTime day = EncodeDate(2023, 1, 1); day <= EncodeDate(2024, 12, 31); ++day) {
        const TDateState before{EncodeDate(2004, 2, 29) + static_cast<int>(day) % 700, false};
        std::string text = FormatDateTime(format, day);
        const TDateReading reading = ReadEntry({before, 1, text}, rules);
        ASSERT_EQ(reading.State.Value, day) << text << " " << reading.Misfit << reading.Refusal;
        ASSERT_EQ(reading.Text, text);
        if (format == "dddddd" || text.size() < 10) continue;  // "1/11/2024" needs its separators
        std::erase_if(text, [](char c) { return c < '0' || c > '9'; });
        ASSERT_EQ(ReadEntry({before, 1, text}, rules).State.Value, day) << text;
      }
    }
  }
}

}  // namespace
