/*
 * Checks that a date format yields the right editable parts and that their positions fit the text
 * FormatDateTime writes. Parts() takes both routes for one format: the adapted one makes the text,
 * the expanded one the fields that cut it, so a wrong Start or Length shows up as a wrong piece.
 * Cases with fixed results rely on the default locale. The one that walks through several swaps
 * the global Locale(), and TUseLocale puts a default one back when its scope ends.
 */
#include "controls/edit/date_format.h"

#include <gtest/gtest.h>

#include "platform/core/locale.h"

namespace {

struct TUseLocale {
  explicit TUseLocale(const char* name) { Locale() = LocaleOf(name); }
  ~TUseLocale() { Locale() = TLocale(); }
};

const TDateTime Afternoon = EncodeDate(2004, 7, 4) + EncodeTime(13, 5, 9);

// The texts of all parts, parted by "|".
std::string Parts(const std::string& format, TDateTime value, TwwDTEditDataType edits = wwDTEdtDateTime) {
  const std::string text = FormatDateTime(AdaptDisplayFormat(format), value);
  std::string parts;
  for (const TDateSubField& field : GetSubFields(ExpandDisplayFormat(format), value, edits))
    parts += (parts.empty() ? "" : "|") +
             text.substr(static_cast<std::size_t>(field.Start), static_cast<std::size_t>(field.Length));
  return parts;
}

TEST(DateFormat, FindsTheEditedPartsInTheText) {
  EXPECT_EQ(Parts("dddd, mmmm d, yyyy", Afternoon), "Sunday|July|4|2004");
  EXPECT_EQ(Parts("mm/dd/yy", Afternoon), "07|04|04");
  EXPECT_EQ(Parts("yyyy-M-d", Afternoon), "2004|7|4");
  EXPECT_EQ(Parts("hh:mm", Afternoon), "13|05") << "m behind an hour is a minute";
  EXPECT_EQ(Parts("h:nn ampm", Afternoon), "1|05|PM");
  // Half past midnight is hour 0, which a twelve-hour format writes as 12.
  EXPECT_EQ(Parts("h:nn am/pm", EncodeTime(0, 30, 0)), "12|30|AM");
  EXPECT_EQ(Parts("a/p h", EncodeTime(22, 0, 0)), "P|10");
  EXPECT_EQ(Parts("'day' d \"of\" mmm", Afternoon), "4|Jul") << "quotes don't show";
  EXPECT_EQ(Parts("c", Afternoon), "7|4|2004|1|05|09|PM");
}

TEST(DateFormat, LeavesOutWhatTheEditHasNot) {
  EXPECT_EQ(Parts("d/m/yyyy h:nn", Afternoon, wwDTEdtDate), "4|7|2004");
  EXPECT_EQ(Parts("d/m/yyyy h:nn", Afternoon, wwDTEdtTime), "13|05");
}

TEST(DateFormat, HoldsInEveryLocale) {
  for (const char* name : {"en_US", "en_GB", "de_DE", "fr_FR"}) {
    TUseLocale use(name);
    for (const char* format : {"c", "ddddd", "dddddd", "t", "tt", "dddddd t", "d mmm yy h:nn:ss am/pm"}) {
      SCOPED_TRACE(std::string(name) + " " + format);
      for (int month = 1; month <= 12; ++month) {
        // Days run from 5 to 27, which every month has, and hours from 1 to 23, through both
        // halves of the day. None is midnight, where "c" would lose its time and the expanded
        // format would no longer fit.
        const TDateTime value = EncodeDate(2025, month, 2 * month + 3) + EncodeTime(2 * month - 1, 7, 8);
        const std::string expanded = ExpandDisplayFormat(format), text = FormatDateTime(expanded, value);
        ASSERT_EQ(text, FormatDateTime(AdaptDisplayFormat(format), value));
        int end = 0;
        for (const TDateSubField& field : GetSubFields(expanded, value, wwDTEdtDateTime)) {
          ASSERT_GE(field.Start, end);
          end = field.End();
          ASSERT_LE(end, static_cast<int>(text.size()));
          const std::string part =
              text.substr(static_cast<std::size_t>(field.Start), static_cast<std::size_t>(field.Length));
          // An hour's token alone knows no am/pm: at 13:07 it would give 13 where the text may
          // have 1.
          if (field.Kind() != 'h') {
            ASSERT_EQ(part, FormatDateTime(field.Token, value));
          }
        }
        // These formats all end in an edited part, so the last field has to reach the end of the
        // text.
        ASSERT_EQ(end, static_cast<int>(text.size())) << text;
      }
    }
  }
}

TEST(DateFormat, KnowsWhatAFormatShows) {
  // Quoted letters don't count: the 'a' in "'at' h" is no half of the day.
  struct {
    const char* Format;
    bool Date, Time, Halves;
  } cases[] = {{"c", true, true, true},       {"mm/dd/yy", true, false, false}, {"hh:mm", false, true, false},
               {"", true, true, false},       {"t", false, true, true},         {"mmmm", true, false, false},
               {"'at' h", false, true, false}};
  for (const auto& one : cases) {
    EXPECT_EQ(FormatHasDatePart(one.Format), one.Date) << one.Format;
    EXPECT_EQ(FormatHasTimePart(one.Format), one.Time) << one.Format;
    EXPECT_EQ(FormatHasAMPM(one.Format), one.Halves) << one.Format;
  }
}

TEST(DateFormat, TwoDigitsMeanTheHundredYearsFromTheEpoch) {
  // 1949 lies before the epoch, so 49 moves on by a hundred years.
  EXPECT_EQ(ExpandTwoDigitYear(49, 1950), 2049);
  EXPECT_EQ(ExpandTwoDigitYear(50, 1950), 1950);
  EXPECT_EQ(ExpandTwoDigitYear(0, 2000), 2000);
}

}  // namespace
