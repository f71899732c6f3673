#include "controls/edit/date_typing.h"

#include <gtest/gtest.h>

#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/ui/input.h"

namespace {

struct DateTyping : testing::Test {
  TFixedClock clock{EncodeDate(2025, 6, 11) + EncodeTime(9, 15, 0)};
  TDateRules rules;
  TDateTyping typing{[this] { return rules; }};
  bool all_marked = true;
  std::string reason;  // of the last key

  ~DateTyping() override { Locale() = TLocale(); }

  // As when the field is entered by key.
  void Edits(const std::string& format, TDateTime value, TwwDTEditDataType type = wwDTEdtDate) {
    rules.Format = format;
    rules.Edits = type;
    typing.Set({value, !value && type != wwDTEdtTime});
    typing.SelectSubField(1);
    all_marked = true;
  }
  void Take(const TKeyResult& result) {
    if (result.Marks) all_marked = false;
    reason = result.Reason;
  }
  // With "<" ">" "^" "_" for the arrows, "[" and "]" for Home and End, "~" for Delete, "|" for leaving it.
  void Type(const std::string& keys) {
    const std::map<char, int> others = {{'<', VK_LEFT}, {'>', VK_RIGHT}, {'^', VK_UP},    {'_', VK_DOWN},
                                        {'[', VK_HOME}, {']', VK_END},   {'~', VK_DELETE}};
    for (const char c : keys) {
      if (c == '|')
        Take(typing.Leave());
      else if (const auto other = others.find(c); other != others.end())
        Take(typing.PressKey(other->second, all_marked));
      else
        Take(typing.TypeChar(c, all_marked));
    }
  }
  // The text with "{" and "}" around what is marked, or "|" where the caret stands.
  std::string Shown() const {
    std::string text = typing.Text();
    const auto mark = typing.Marked();
    if (!mark) return text;
    if (mark->Start == mark->End) return text.insert(static_cast<std::size_t>(mark->Start), "|");
    return text.insert(static_cast<std::size_t>(mark->End), "}").insert(static_cast<std::size_t>(mark->Start), "{");
  }
};

// She who sees "12/5/2027" in January mends a year that was right, and the day with it.
TEST_F(DateTyping, ADayWithoutItsYearShowsTheYearThatItWillHave) {
  const TFixedClock january(EncodeDate(2027, 1, 10));
  rules.LooksBack = 60;
  const struct {
    const char *Format, *Typed, *Shown;
  } cases[] = {{"m/d/yyyy", "11/21", "11/21/{2026}"},  {"m/d/yyyy", "12/5\b6", "12/6/{2026}"},
               {"m/d/yyyy", "12/1|", "12/{1}/2026"},   {"m/d/yyyy", "12/5/2027", "12/5/{2027}"},
               {"m/d/yyyy", "11/10", "11/10/{2027}"},  {"m/d/yyyy", "1/15", "1/15/{2027}"},
               {"d/m/yyyy", "21/11", "21/11/{2026}"},  {"yyyy-mm-dd", "2027-12-05", "2027-12-{05}"},
               {"m/d/yyyy", "11/211|", "11/21/{2026}"}};  // a key hit twice
  for (const auto& [format, typed, shown] : cases) {
    Edits(format, Today());
    Type(typed);
    EXPECT_EQ(Shown(), shown) << typed;
  }
  for (const auto& [typed, refused] :
       {std::pair{"11/31", "November 2026 has only 30 days."}, {"2/29", "February 2027 has only 28 days."}}) {
    Edits("m/d/yyyy", Today());
    Type(typed);
    EXPECT_EQ(reason, refused);
  }
}

// Several slips in a row: the day before them has been refused, or she types over it.
TEST_F(DateTyping, ADayTypedOverLastDecembersIsOfThisJanuary) {
  const TFixedClock february(EncodeDate(2027, 2, 15));
  rules.LooksBack = 60;
  const struct {
    TDateTime Before;
    const char *Typed, *Shown;
  } cases[] = {{EncodeDate(2026, 12, 30), "1/16", "1/16/{2027}"},   {EncodeDate(2026, 12, 30), "2/3|", "2/{3}/2027"},
               {EncodeDate(2026, 12, 30), "12/29", "12/29/{2026}"}, {EncodeDate(2024, 12, 31), "1/16", "1/16/{2025}"},
               {EncodeDate(2026, 1, 14), "1/16", "1/16/{2026}"},  // last year's, one after the other
               {EncodeDate(2026, 12, 30), "2/20", "2/20/{2027}"}};
  for (const auto& [before, typed, shown] : cases) {
    Edits("m/d/yyyy", before);
    Type(typed);
    EXPECT_EQ(Shown(), shown) << typed;
  }
}

TEST_F(DateTyping, DatesAreTypedAsPeopleWriteThem) {
  struct {
    const char *Locale, *Format, *Typed, *Shown;
  } cases[] = {{"en_US", "ddddd", "7/4/2004", "7/4/2004"},
               {"en_US", "ddddd", "12/25/2004", "12/25/2004"},
               {"en_US", "ddddd", "07/04/04", "7/4/2004"},
               {"en_US", "ddddd", "7-4-2004", "7/4/2004"},
               {"en_US", "ddddd", "2/29/2004", "2/29/2004"},
               {"en_US", "ddddd", "7 4 2004", "7/4/2004"},
               {"en_GB", "ddddd", "4/7/2004", "04/07/2004"},
               {"en_GB", "ddddd", "31/12/2004", "31/12/2004"},
               {"en_GB", "ddddd", "29.2.04", "29/02/2004"},
               {"de_DE", "ddddd", "4.7.2004", "04.07.2004"},
               {"de_DE", "ddddd", "24.12.99", "24.12.1999"},
               {"de_DE", "ddddd", "24. 10. 1999", "24.10.1999"},
               {"de_DE", "ddddd", "3. 7. 04", "03.07.2004"},
               {"en_US", "ddddd", "7/ 4/ 2004", "7/4/2004"},
               {"fr_FR", "ddddd", "14 / 7 / 2004", "14/07/2004"},
               {"fr_FR", "ddddd", "14/7/2004", "14/07/2004"},
               {"en_US", "dddd, mmmm d, yyyy", "July 4, 2004", "Sunday, July 4, 2004"},
               {"en_US", "mmmm d, yyyy", "June 3, 2004", "June 3, 2004"},
               {"en_US", "dddd, mmmm d, yyyy", "7/4/2004", "Sunday, July 4, 2004"},
               {"de_DE", "d. mmmm yyyy", "4. Juli 2004", "4. Juli 2004"}};
  for (const auto& one : cases) {
    Locale() = LocaleOf(one.Locale);
    for (const TDateTime before : {0.0, EncodeDate(1999, 1, 31)}) {
      Edits(one.Format, before);
      Type(std::string(one.Typed) + "|");
      EXPECT_EQ(typing.Text(), one.Shown) << one.Locale << " " << one.Typed << " over " << before;
      EXPECT_EQ(FormatDateTime(one.Format, typing.State().Value), one.Shown);
    }
  }
}

TEST_F(DateTyping, PartsAreTestedAsTheyAreTyped) {
  const TDateTime june = EncodeDate(2004, 6, 15);
  struct {
    const char* Format;
    TDateTime Before;
    const char *Typed, *Shown;
  } cases[] = {{"dd/mm/yyyy", june, "30", "30/{06}/2004"},
               {"dd/mm/yyyy", june, "31", "31/{05}/2004"},  // June has no 31st: the last one
               {"dd/mm/yyyy", june, "4", "04/{06}/2004"},
               {"mm/dd/yyyy", EncodeDate(2004, 1, 31), "02", "02/{29}/2004"},
               {"mm/dd/yyyy", EncodeDate(2003, 2, 15), ">29", "02/29/{2004}"},
               {"dd/mm/yyyy", june, "3102", "29/02/{2004}"},  // as much as the month has
               {"dd/mm/yy", june, ">>49", "15/06/{49}"},
               {"mm/dd/yyyy", june, ">>1>", "06/15/{2001}"},
               {"mm/dd/yyyy", june, ">>199>", "06/15/{2004}"},
               {"m/d/yyyy", EncodeDate(9998, 2, 3), "2/29", "2/29/{9996}"}};  // the last leap year
  for (const auto& one : cases) {
    Edits(one.Format, one.Before);
    Type(one.Typed);
    EXPECT_EQ(Shown(), one.Shown) << one.Typed;
  }
}

TEST_F(DateTyping, SaysWhyItRefuses) {
  struct {
    const char *Format, *Typed, *Reason;
  } cases[] = {{"m/d/yyyy", "13", "There is no such month."},
               {"m/d/yyyy", "6/31", "June 2004 has only 30 days."},
               {"m/d/yyyy", ">>2021", "The last day here is 12/31/2020."},
               {"m/d/yyyy", "x", "Only digits fit here."},
               {"m/d/yyyy", "5/18/20199", "Please write it like 12/31/2025."},
               {"m/d/yyyy", "2/29/201", ""},  // a half typed year is no reason
               {"m/d/yyyy", "2/29/2013", "February 2013 has only 28 days."},
               {"m/d/yyyy", "2/29/2013>", "February 2013 has only 28 days."},
               {"dd/mm/yyyy", "31/04", "April 2004 has only 30 days."},
               {"dd/mm/yyyy", "2011-06-", "Please write it like 31/12/2025."},
               {"mmmm yyyy", "x", "No name here begins like that."}};
  rules.MaxDate = EncodeDate(2020, 12, 31);
  for (const auto& one : cases) {
    Edits(one.Format, EncodeDate(2004, 1, 15));
    Type(one.Typed);
    EXPECT_EQ(reason, one.Reason) << one.Typed;
  }
}

TEST_F(DateTyping, AKeyBesideEnterTakesNoDateBack) {
  const struct {
    const char *Typed, *Refused;
  } cases[] = {{"7/27/2003'", ""},
               {"7/27/2003x", ""},
               {"7/27/2003+", ""},
               {"7/27/03'", ""},
               {"7/27/03+", ""},
               {"7/27/03.", ""},
               {"7/27/200x", "Only digits fit here."},
               {"7/27+", ""},
               {"7/2'", ""},
               {"7/2''", "Only digits fit here."},
               {"7'", "Only digits fit here."},
               {"7/27/2003x5", "Please write it like 12/31/2025."}};
  for (const auto& one : cases) {
    Edits("m/d/yyyy", EncodeDate(2004, 1, 15));
    Type(one.Typed);
    EXPECT_EQ(typing.WhyRefused(), one.Refused) << one.Typed;
    EXPECT_NE(reason, "") << "it says so";
  }
}

// The second digit has gone to the next part.
TEST_F(DateTyping, ANumberThatDoesNotFitIsNoneOfTwoParts) {
  struct {
    const char *Format, *Typed, *Reason, *Shown;  // the reason: for what is not taken
  } cases[] = {{"h:nn:ss", "7:99|", "Minutes go up to 59.", ""},
               {"h:nn:ss am/pm", "7:99 p", "Minutes go up to 59.", ""},
               {"h:nn:ss am/pm", "20:", "Hours go up to 12 here.", ""},
               {"h:nn:ss am/pm", "20.15", "Hours go up to 12 here.", ""},
               {"h:nn am/pm", "21 p", "Hours go up to 12 here.", ""},
               {"m/d/yyyy", "6/45|", "There is no such day.", ""},
               {"h:nn:ss", "799|", "", "7:09:09"},
               {"h:nn am/pm", "730p|", "", "7:30 PM"},
               {"h:nn:ss", "7:930|", "", "7:09:30"},
               {"m/d/yyyy", "6/42025|", "", "6/4/2025"},
               {"m/d/yyyy", "6/45\b2025|", "", "6/4/2025"}};
  for (const auto& one : cases) {
    Edits(one.Format, EncodeDate(2004, 1, 15), one.Format[0] == 'h' ? wwDTEdtTime : wwDTEdtDate);
    std::string refused;
    for (const char key : std::string(one.Typed)) {
      Type(std::string(1, key));
      if (refused.empty()) refused = reason;
    }
    EXPECT_EQ(refused, one.Reason) << one.Typed;
    EXPECT_EQ(refused.empty() ? typing.Text() : "", one.Shown) << one.Typed;
  }
}

TEST_F(DateTyping, LimitsRefuseOnlyWhatNoRestCanSave) {
  const TDateTime june_15 = EncodeDate(2025, 6, 15), june_20 = EncodeDate(2025, 6, 20);
  struct {
    const char* Format;
    TDateTime Min, Max, Before;
    const char *Typed, *Shown;
  } cases[] = {{"m/d/yyyy", 0, EncodeDate(2025, 6, 11), 0, "12/25/2024", "12/25/2024"},
               {"d/m/yyyy", june_15, 0, june_20, "5/7/2025", "5/7/2025"},
               {"m/d/yyyy", 0, 0, EncodeDate(1850, 3, 4), "5/7/2020", "5/7/2020"},
               {"m/d/yyyy", june_15, june_20, june_15 + 1, "6/18/2025", "6/18/2025"},
               {"m/d/yyyy", june_15, june_20, june_15 + 1, "7", "6/16/2025"}};
  for (const auto& one : cases) {
    rules.MinDate = one.Min;
    rules.MaxDate = one.Max;
    Edits(one.Format, one.Before);
    Type(one.Typed);
    EXPECT_EQ(typing.Text(), one.Shown) << one.Typed;
  }
}

TEST_F(DateTyping, BackspaceTakesTheLastDigitBack) {
  Edits("mm/dd/yyyy", EncodeDate(2004, 6, 15));
  Type("1");
  EXPECT_EQ(Shown(), "1|/15/2004");
  EXPECT_EQ(typing.TypedValue(), EncodeDate(2004, 1, 15)) << "half typed digits count";
  Type("\b");
  EXPECT_EQ(Shown(), "{06}/15/2004");
}

TEST_F(DateTyping, BackspaceMendsASlipAlsoInACompletePart) {
  const struct {
    const char *Format, *Typed, *Shown;
  } cases[] = {{"m/d/yyyy", "6/14/2026\b", "6/14/202|"},
               {"m/d/yyyy", "6/14/2026\b5|", "6/14/{2025}"},
               {"m/d/yyyy", "6/15\b4/2025|", "6/14/{2025}"},
               {"m/d/yyyy", "6/15/\b\b4/2025|", "6/14/{2025}"},
               {"m/d/yyyy", "7\b6/14/2025|", "6/14/{2025}"},
               {"m/d/yyyy", "6/14/2026>\b2025|", "6/14/{2025}"},
               {"m/d/yyyy", "6/14/20215\b\b5|", "6/14/{2025}"},
               {"m/d/yyyy", "6/14/2021-\b\b5|", "6/14/{2025}"},
               {"m/d/yyyy", "6/14/2021x\b\b5|", "6/14/{2025}"},
               {"m/d/yyyy", "6/64/\b\b\b14/2025|", "6/14/{2025}"},
               {"mmmm d, yyyy", "June 107 \b\b\b4, 2025|", "June 14, {2025}"},
               {"mmmm d, yyyy", "June 15\b4, 2025", "June 14, {2025}"}};
  for (const auto& one : cases) {
    for (const TDateTime before : {0.0, EncodeDate(2004, 1, 31)}) {
      Edits(one.Format, before);
      Type(one.Typed);
      EXPECT_EQ(Shown(), one.Shown) << one.Typed << " over " << before;
    }
  }
}

// As in any text: what is typed next goes where the caret is.
TEST_F(DateTyping, ACorrectedDateIsWhatItsTextSays) {
  const struct {
    const char *Format, *Typed, *Shown, *Left;  // and when it is left; empty: it is refused, and stays as it was typed
  } cases[] = {{"m/d/yyyy", "5/5/<", "5/5|/", "5/5/2004"},
               {"m/d/yyyy", "5/5/<~4/2026", "5/54/2026|", ""},
               {"m/d/yyyy", "5/5/<\b4", "5/4|/", "5/4/2004"},
               {"m/d/yyyy", "5/5/<\b4]2026", "5/4/2026|", "5/4/2026"},
               {"m/d/yyyy", "6/15<~4/2026", "6/14/2026|", "6/14/2026"},
               {"m/d/yyyy", "5/3<>/2026", "5/3/2026|", "5/3/2026"},
               {"m/d/yyyy", "5/3]/2026", "5/3/2026|", "5/3/2026"},
               {"m/d/yyyy", "5/5/~4/2026", "5/5/4/2026|", ""},
               {"m/d/yyyy", "6/5/2026[5", "5|6/5/2026", ""},
               {"m/d/yyyy", "6/5/2026[~5", "5|/5/2026", "5/5/2026"},
               {"m/d/yyyy", "6152026<<<<<<~4", "6/14|/2026", "6/14/2026"},
               {"m/d/yyyy", "6/5/26<<<\b", "6/|/26", ""},
               {"m/d/yyyy", "6/45<", "6/4|5", ""},
               {"m/d/yyyy", "2/30[~3", "3|/30", "3/30/2004"},
               {"mm/dd/yyyy", "6/15<~4", "6/14|", "06/14/2004"},
               {"d/m/yyyy", "31/5<6", "31/6|5", ""},
               {"yyyy-mm-dd", "2026-06-15<~4", "2026-06-14|", "2026-06-14"}};
  for (const auto& one : cases) {
    Edits(one.Format, EncodeDate(2004, 1, 15));
    Type(one.Typed);
    EXPECT_EQ(Shown(), one.Shown) << one.Typed;
    Type("|");
    EXPECT_EQ(reason.empty() ? typing.Text() : "", one.Left) << one.Typed;
    if (!reason.empty()) {
      EXPECT_EQ(Shown(), one.Shown) << one.Typed;
    }
  }
}

TEST_F(DateTyping, AfterACorrectionNoNumberIsSplit) {
  const struct {
    const char *Typed, *Refused;
  } cases[] = {{">~4/2026", "Please write it like 12/31/2025."},
               {"5>3/2026", "Please write it like 12/31/2025."},
               {"6/15/2026~4/2026", "Please write it like 12/31/2025."},
               {">4/2026", ""},
               {">~4/5/2026", ""}};
  for (const auto& one : cases) {
    Edits("m/d/yyyy", EncodeDate(2004, 1, 15));
    Type(one.Typed);
    EXPECT_EQ(typing.WhyRefused(), one.Refused) << one.Typed << " " << typing.Text();
  }
}

// Each date with each correction at each place, beside a plain line of text.
TEST_F(DateTyping, NoCorrectionMakesADayThatNobodyTyped) {
  int taken = 0;
  for (const std::string format : {"m/d/yyyy", "d/m/yyyy", "yyyy-m-d", "m/d/yy", "mm/dd/yyyy"}) {
    const bool year_first = format[0] == 'y', day_first = format[0] == 'd';
    const std::string sign = year_first ? "-" : "/";
    auto written = [&](int month, int day) {
      const std::string m = std::to_string(month), d = std::to_string(day);
      return year_first ? "2026-" + m + "-" + d : (day_first ? d + sign + m : m + sign + d);
    };
    for (const auto& [month, day] : {std::pair(5, 5), {6, 15}, {12, 3}, {1, 2}, {11, 24}}) {
      for (const std::string& rest : {std::string(), sign + "2026", sign + "26"}) {
        if (!rest.empty() && (year_first || (format == "m/d/yy" && rest.size() > 3))) continue;
        const std::string date = written(month, day) + rest;
        for (std::size_t place = 1; place <= date.size(); ++place) {
          for (const char* correction : {"<", "<~", "<~1", "<>", "<\b", "<\b4", "<1", "<<~", "<<~2]", "[", "[1", "[~",
                                         "[~1", "[~1]", "[>~]", "]", "~", "\b<4]", "<<3"}) {
            const std::string keys = date.substr(0, place) + correction + date.substr(place);
            std::string line;
            std::size_t caret = 0;
            for (const char key : keys) {
              if (key == '<')
                caret -= caret > 0;
              else if (key == '>')
                caret += caret < line.size();
              else if (key == '[')
                caret = 0;
              else if (key == ']')
                caret = line.size();
              else if (key == '~')
                line.erase(caret, 1);
              else if (key == '\b')
                caret ? void(line.erase(--caret, 1)) : void();
              else
                line.insert(caret++, 1, key);
            }
            Edits(format, EncodeDate(2004, 1, 31));
            Type(keys + "|");
            if (!reason.empty() || !typing.WhyRefused().empty()) {
              EXPECT_NE(line, date) << format << ": " << keys << " is refused: " << reason;
              continue;
            }
            if (typing.State().Blank) continue;
            ++taken;
            const TDate got = DecodeDate(typing.State().Value);
            const int parts[] = {year_first  ? got.Year
                                 : day_first ? got.Day
                                             : got.Month,
                                 year_first || day_first ? got.Month : got.Day, year_first ? got.Day : got.Year};
            std::size_t part = 0;
            for (const std::string_view number : Split(line, sign[0])) {
              if (number.empty() && part > 0 && part + 1 == Split(line, sign[0]).size()) break;  // "6/15/"
              int meant = StrToIntDef(number, 0);
              if (part == (year_first ? 0 : 2) && number.size() < 3) meant = ExpandTwoDigitYear(meant, rules.Epoch);
              EXPECT_EQ(part < 3 ? parts[part] : -1, meant)
                  << format << ": " << keys << " is " << line << ", not " << typing.Text();
              ++part;
            }
          }
        }
      }
    }
  }
  EXPECT_GT(taken, 1000);
}

// A click marks the part under the mouse, or the last one where it was beside the date.
TEST_F(DateTyping, AWholeDateMayBeTypedAfterAClickOnAnyPart) {
  const struct {
    const char *Typed, *Shown;
  } cases[] = {{"6/14/2025|", "6/14/{2025}"},   {"06/14/2025|", "6/14/{2025}"}, {"1/1/25|", "1/1/{2025}"},
               {"12-31-2024|", "12/31/{2024}"}, {"6 14 2025|", "6/14/{2025}"},  {"6/14/2026\b5|", "6/14/{2025}"}};
  for (const auto& one : cases) {
    for (const int part : {1, 2, 3}) {
      Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
      typing.SelectSubField(part);
      all_marked = false;
      Type(one.Typed);
      EXPECT_EQ(Shown(), one.Shown) << one.Typed << " on part " << part;
    }
  }
  const struct {
    const char *Format, *Typed, *Shown;
  } without_year[] = {{"m/d/yyyy", "12/14|", "12/14/2004"},  {"m/d/yyyy", "6/1|", "6/1/2004"},
                      {"m/d/yyyy", "6/1 |", "6/1/2004"},     {"m/d/yyyy", "6/1/-|", "6/1/2004"},
                      {"m/d/yyyy", "12/14'|", "12/14/2004"}, {"m/d/yyyy", "12/14>2003|", "12/14/2003"},
                      {"m/d/yyyy", "6/1>2003|", "6/1/2003"}, {"m/d/yyyy", "12/1\b24|", "12/24/2004"},
                      {"d/m/yyyy", "6/12|", "6/12/2004"},    {"m/d/yyyy", "14/03|", "6/14/2003"},
                      {"m/d/yyyy", "12/2003|", "6/12/2003"}, {"m/d/yyyy", " 03|", "6/15/2003"},
                      {"m/d/yyyy", "1203|", "6/12/2003"}};  // only a separator between numbers tells that it is a date
  for (const auto& one : without_year) {
    Edits(one.Format, EncodeDate(2004, 6, 15));
    typing.SelectSubField(2);
    all_marked = false;
    Type(one.Typed);
    EXPECT_EQ(typing.Text(), one.Shown) << one.Typed << " on the middle part";
  }
  all_marked = true;
  Type("7\b12/31/2023\b4|");
  EXPECT_EQ(Shown(), "12/31/{2024}") << "marked as a whole after the last part";
  Edits("mm/dd/yy", EncodeDate(2004, 1, 31));
  typing.SelectSubField(3);
  all_marked = false;
  Type("06/14/25|");
  EXPECT_EQ(Shown(), "06/14/{25}");
  for (const int part : {1, 2, 3}) {
    Edits("h:nn am/pm", EncodeTime(9, 45, 0, 0), wwDTEdtTime);
    typing.SelectSubField(part);
    all_marked = false;
    Type("2:25 pm|");
    EXPECT_EQ(Shown(), "2:25 {PM}") << "on part " << part;
  }
  Edits("m/d/yyyy hh:nn", EncodeDate(2004, 6, 15) + 0.5, wwDTEdtDateTime);
  typing.SelectSubField(5);
  all_marked = false;
  Type("07:30");
  EXPECT_EQ(DateOf(typing.State().Value), EncodeDate(2004, 6, 15)) << "a time is no date";
  Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
  typing.SelectSubField(3);
  all_marked = false;
  Type("25/");
  EXPECT_EQ(reason, "Please write it like 12/31/2025.");
  Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
  typing.SelectSubField(3);
  all_marked = false;
  Type("2/\b\b08|");
  EXPECT_EQ(typing.Text(), "6/15/2008") << "Backspace leads back to the clicked part";
}

TEST_F(DateTyping, ANameTakesThePlaceOfHalfTypedDigits) {
  Edits("mmmm yyyy", EncodeDate(2004, 6, 15));
  Type("1a|");
  EXPECT_EQ(typing.Text(), "August 2004");
  EXPECT_EQ(typing.State().Value, EncodeDate(2004, 8, 15));
}

TEST_F(DateTyping, ARefusedFirstCharacterLeavesItEmpty) {
  Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
  Take(typing.PressKey(VK_DELETE, true));
  const TKeyResult refused = typing.TypeChar('x', false);
  EXPECT_TRUE(refused.Refused);
  EXPECT_FALSE(refused.Changed);
  EXPECT_EQ(typing.Text(), "");
  typing.Undo();
  EXPECT_EQ(typing.Text(), "6/15/2004") << "what was deleted before";
}

TEST_F(DateTyping, ANumberTakesThePlaceOfThePartThatDeleteWasPressedIn) {
  const struct {
    int Part;
    const char *Typed, *Shown;
  } cases[] = {{1, "8|", "8/15/2004"},     {2, "8|", "6/8/2004"},          {2, "12|", "6/12/2004"},
               {3, "03|", "6/15/2003"},    {2, "8/27/2003|", "8/27/2003"}, {3, "827|", "6/15/2004"},
               {2, "827|", "8/27/2025"},   {2, "8/27|", "8/27/2025"},      {2, "8'|", "6/8/2004"},
               {3, "2003x|", "6/15/2003"}, {3, "20035|", "6/15/2003"},     {1, "13\b2|", "12/15/2004"},
               {2, "37\b0|", "6/30/2004"}};
  for (const auto& one : cases) {
    Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
    typing.SelectSubField(one.Part);
    all_marked = false;
    Take(typing.PressKey(VK_DELETE, false));
    EXPECT_EQ(typing.Text(), "");
    Type(one.Typed);
    EXPECT_EQ(typing.Text(), one.Shown) << one.Typed << " in part " << one.Part;
    while (typing.CanUndo()) typing.Undo();
    EXPECT_EQ(typing.Text(), "6/15/2004");
  }
}

TEST_F(DateTyping, KeysStepTheMarkedPart) {
  struct {
    const char* Format;
    TDateTime Before;
    const char *Keys, *Shown;
  } cases[] = {{"dd/mm/yyyy", EncodeDate(2004, 1, 31), "^", "{01}/01/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 1, 1), "_", "{31}/01/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 1, 4), "--+", "{03}/01/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 12, 31), ">^", "31/{01}/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 2, 29), ">>^", "28/02/{2005}"},
               {"dd/mm/yyyy", EncodeDate(2004, 2, 3), "]", "{29}/02/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 5, 31), ">[", "31/{01}/2004"},
               {"dddd d/m", EncodeDate(2004, 7, 3), "^", "{Sunday} 27/6"},  // Saturday is the week's last day
               {"dddd d/m", EncodeDate(2004, 7, 2), "[", "{Sunday} 27/6"},
               {"mmmm d", EncodeDate(2004, 1, 4), "m", "{March} 4"},
               {"mmmm d", EncodeDate(2004, 1, 4), "mm", "{May} 4"},
               {"mmmm d", EncodeDate(2004, 1, 4), "mmm", "{March} 4"}};
  for (const auto& one : cases) {
    Edits(one.Format, one.Before);
    Type(one.Keys);
    EXPECT_EQ(Shown(), one.Shown);
  }
}

TEST_F(DateTyping, MinutesStepByTheirInterval) {
  struct {
    int Interval;
    bool Round;
    const char *Keys, *Shown;
  } cases[] = {{15, true, ">_", "10:{00} AM"},
               {15, true, ">__", "10:{45} AM"},
               {15, true, ">^", "10:{15} AM"},
               {15, false, ">^", "10:{22} AM"},
               {0, false, ">^", "10:{08} AM"}};
  for (const auto& one : cases) {
    rules.MinutesInterval = one.Interval;
    rules.RoundMinutes = one.Round;
    Edits("h:nn am/pm", EncodeTime(10, 7, 0), wwDTEdtTime);
    Type(one.Keys);
    EXPECT_EQ(Shown(), one.Shown);
  }
}

TEST_F(DateTyping, TheLastDayOfFebruaryDoesNotStandInTheWayOfAnotherYear) {
  for (const char* locale : {"sv_SE", "fr_CA", "ja_JP"}) {
    Locale() = LocaleOf(locale);
    Edits("ddddd", EncodeDate(2024, 2, 29));
    Type("2025-05-18|");
    EXPECT_EQ(typing.State().Value, EncodeDate(2025, 5, 18)) << locale << " " << reason;
  }
}

TEST_F(DateTyping, WhereTheYearComesFirstItCannotBeLeftOut) {
  Locale() = LocaleOf("sv_SE");
  for (const char* keys : {"18/5|", "05-06|", "5.6|", "18.5.|", "18. 5.|"}) {
    Edits("ddddd", EncodeDate(2026, 12, 29));
    Type(keys);
    EXPECT_EQ(typing.State().Value, EncodeDate(2026, 12, 29)) << keys;
    EXPECT_EQ(reason, "Please write it like 2025-12-31.") << keys;
  }
  for (const char* keys : {"10-06-25|", "5.6.25|", "29-5-24|", "17/5 -21|"}) {  // the clock is at 2025-06-11
    Edits("ddddd", EncodeDate(2025, 6, 11));
    Type(keys);
    EXPECT_EQ(typing.State().Value, EncodeDate(2025, 6, 11)) << keys;
    EXPECT_EQ(reason, "Please write it like 2025-12-31.") << keys;
  }
  for (const int year : {2016, 2023, 2024, 2025, 2026})  // an old diary is copied in the country's own short form
    for (const int day : {1, 22, 26, 27}) {
      Edits("ddddd", EncodeDate(2025, 6, 11));
      Type(Format("%d-05-%.2d|", year % 100, day));
      EXPECT_EQ(typing.State().Value, EncodeDate(year, 5, day)) << reason;
    }
  Edits("ddddd", EncodeDate(2026, 12, 29));
  Type("200407|");
  EXPECT_EQ(typing.State().Value, EncodeDate(2020, 4, 7));
  for (const char* keys : {"26-5-18|", "260518|", "20260518|"}) {
    Edits("ddddd", EncodeDate(2026, 12, 29));
    Type(keys);
    EXPECT_EQ(typing.State().Value, EncodeDate(2026, 5, 18)) << keys;
  }
  typing.TypeChar('1', true);  // over the whole date
  Type("7|");
  EXPECT_EQ(typing.State().Value, EncodeDate(2026, 5, 18));
  typing.SelectSubField(1);
  Type("25|");
  EXPECT_EQ(typing.State().Value, EncodeDate(2025, 5, 18));
}

TEST_F(DateTyping, HungariansWriteTheirDaysWithBlanks) {
  Locale() = LocaleOf("hu_HU");
  Edits("ddddd", EncodeDate(2025, 6, 11));
  Type("21. 05. 17.|");
  EXPECT_EQ(typing.State().Value, EncodeDate(2021, 5, 17)) << reason;
}

TEST_F(DateTyping, ADayWithItsTimeIsWhatWasTyped) {  // by whatever the clock and the old value say
  struct {
    const char *Locale, *Typed;
    TDateTime Time;
  } cases[] = {{"en_US", "6/7/2026 6:15 PM|", EncodeTime(18, 15, 0)},
               {"en_US", "6/7/2026 6 PM|", EncodeTime(18, 0, 0)},
               {"en_US", "6/7/2026 12:30 PM|", EncodeTime(12, 30, 0)},
               {"en_US", "6/7/2026 12:00 PM|", 0.5},
               {"en_US", "6/7/2026 12:00 AM|", 0},
               {"en_US", "6/7/2026 12:05 am|", EncodeTime(0, 5, 0)},
               {"de_DE", "7.6.2026 6:15|", EncodeTime(6, 15, 0)},
               {"de_DE", "7.6.2026 0:30|", EncodeTime(0, 30, 0)},
               {"de_DE", "7.6.2026 00:00|", 0}};
  clock.Advance(41'000);
  for (const TDateTime before : {0.0, EncodeDate(2026, 5, 1), EncodeDate(2026, 5, 1) + EncodeTime(9, 0, 0)})
    for (const auto& one : cases) {
      Locale() = LocaleOf(one.Locale);
      Edits("c", before, wwDTEdtDateTime);
      Type(one.Typed);
      EXPECT_EQ(DateTimeToStr(typing.State().Value), DateTimeToStr(EncodeDate(2026, 6, 7) + one.Time)) << one.Typed;
    }
  Locale() = TLocale();
  Edits("m/d/yyyy h:nn am/pm", clock.Now(), wwDTEdtDateTime);
  Type("6/7/2026 6:15 PM|");
  EXPECT_EQ(typing.State().Value, EncodeDate(2026, 6, 7) + EncodeTime(18, 15, 0)) << "no seconds that nobody sees";
  Edits("c", EncodeDate(2026, 6, 7), wwDTEdtDateTime);
  Type("6/9 6:");
  EXPECT_EQ(reason, "Please write it like 12/31/2025 6:30:00 PM.") << "6 is no year";
}

TEST_F(DateTyping, TimesAreTypedAsPeopleWriteThem) {
  Edits("h:nn am/pm", 0, wwDTEdtTime);
  Type("7:30 pm|");
  EXPECT_EQ(typing.Text(), "7:30 PM");
  Edits("h:nn am/pm", 0, wwDTEdtTime);
  Type("7:30+");
  EXPECT_EQ(Shown(), "7:30 {PM}");
  Edits("c", EncodeDate(2004, 7, 4), wwDTEdtDateTime);
  EXPECT_EQ(typing.Text(), "7/4/2004") << "midnight hides the time";
  Type("7/5/2004 7:30 pm|");
  EXPECT_EQ(typing.Text(), "7/5/2004 7:30:00 PM");
  EXPECT_EQ(typing.State().Value, EncodeDate(2004, 7, 5) + EncodeTime(19, 30, 0));
  for (const char* locale : {"en_US", "en_CA", "es_MX"}) {
    Locale() = LocaleOf(locale);
    for (const std::string& half :
         {Locale().TimePMString, std::string("pm"), std::string("p.m"), std::string("p. m.")}) {
      Edits("h:nn am/pm", 0, wwDTEdtTime);
      Type("7:30 " + half + "|");
      EXPECT_EQ(typing.State().Value, EncodeTime(19, 30, 0)) << locale << " " << half;
      EXPECT_EQ(typing.WhyRefused() + reason, "") << half;
    }
  }
}

}  // namespace
