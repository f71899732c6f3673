// Letter case, order, formats, numbers, money, dates and locales.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <thread>

#include "platform/core/clock.h"
#include "platform/core/exceptions.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

TEST(Text, LetterCaseOfWindows1252) {
  EXPECT_EQ(UpperCase("\xE0\xFE\xF7\x9A\x9C\x9E\xFF\x83\xB5\xDF"), "\xC0\xDE\xF7\x8A\x8C\x8E\x9F\x83\xB5\xDF");
  EXPECT_EQ(LowerCase("\xC0\xDE\xD7\x8A\x8C\x8E\x9F\x83\xB5\xDF"), "\xE0\xFE\xD7\x9A\x9C\x9E\xFF\x83\xB5\xDF");
  for (int c = 0; c < 256; ++c) EXPECT_EQ(LowerCase(UpperCase(static_cast<char>(c))), LowerCase(static_cast<char>(c)));
}

TEST(Text, PeopleFindNamesWhereTheyLook) {
  const std::string_view sorted[] = {"",
                                     "_x",
                                     "2",
                                     "Ann",
                                     "anna",
                                     "\xC9"
                                     "cole",
                                     "ecru",
                                     "Zoe",
                                     "Zo\xEB",
                                     "zoo"};
  for (std::size_t i = 1; i < std::size(sorted); ++i) {
    EXPECT_LT(CompareText(sorted[i - 1], sorted[i]), 0) << sorted[i];
    EXPECT_GT(CompareText(sorted[i], sorted[i - 1]), 0) << sorted[i];
  }
  EXPECT_EQ(CompareText("ZO\xCB", "zo\xEB"), 0);
  EXPECT_NE(CompareStr("ZO\xCB", "zo\xEB"), 0);
}

TEST(Text, Utf8IsConvertedOrRefused) {
  EXPECT_EQ(FromUtf8("M\xC3\xA4rz \xE2\x82\xAC"), "M\xE4rz \x80");
  EXPECT_EQ(ToUtf8("M\xE4rz \x80"), "M\xC3\xA4rz \xE2\x82\xAC");
  for (const char* bad : {"\xC5\x84", "\xC3", "\xE4", "\xC0\x80", "\xF0\x9F\x90\xB4"}) EXPECT_FALSE(FromUtf8(bad));
}

TEST(Format, PlacesAndValues) {
  EXPECT_EQ(Format("%d of %d", 3, 12), "3 of 12");
  EXPECT_EQ(Format("%s's 100%%", std::string("Anna")), "Anna's 100%");
  EXPECT_EQ(Format("%1:s %0:s %s", "a", "b"), "b a b");
  EXPECT_EQ(Format("[%5d|%-5d|%.3d|%5s|%.2s|%-3s|%*d]", 12, 12, 7, "ab", "abc", "a", 4, 1),
            "[   12|12   |007|   ab|ab|a  |   1]");
  EXPECT_EQ(Format("%x %.8x %x", 255, 255, -1), "ff 000000ff ffffffff");
  EXPECT_EQ(Format("%.2f %f %n %g %g", 2.675, 1.0, 1234567.891, 0.1 + 0.2, 5), "2.68 1.00 1,234,567.89 0.3 5");
  EXPECT_EQ(Format("%m %m", 1234.5, TCurrency(-0.5)), "$1,234.50 ($0.50)");
  EXPECT_EQ(Format("%d %u", std::numeric_limits<std::int64_t>::min(), ~std::uint64_t{0}),
            "-9223372036854775808 18446744073709551615");
  EXPECT_THROW(Format("%d %d", 1), EConvertError);
  EXPECT_THROW(Format("%d", "one"), EConvertError);
  EXPECT_THROW(Format("%s", 1), EConvertError);
  EXPECT_THROW(Format("%", 1), EConvertError);
  EXPECT_THROW(Format("%99999999999d", 1), EConvertError);
}

TEST(Format, WholeNumbers) {
  EXPECT_EQ(StrToInt(" 42"), 42);
  EXPECT_EQ(StrToInt("-2147483648"), std::numeric_limits<int>::min());
  EXPECT_EQ(StrToInt("$FF"), 255);
  EXPECT_EQ(StrToInt("0xFFFFFFFF"), -1);
  for (const char* bad : {"", "-", "--1", "2147483648", "1 ", "1.5", "$", "$100000000", "x"})
    EXPECT_EQ(StrToIntDef(bad, -7), -7) << bad;
  EXPECT_THROW(StrToInt("one"), EConvertError);
  EXPECT_EQ(IntToHex(0xC0FFEE, 8), "00C0FFEE");
}

TEST(Numbers, FormatsRoundAsPeopleDo) {
  const struct {
    const char* Format;
    double Value;
    const char* Text;
  } cases[] = {
      {"###,###.##", 1234.5, "1,234.5"},
      {"###,###.##", 0, ""},
      {"0.00", 1.005, "1.01"},
      {"0.00", 2.675, "2.68"},
      {"0.00", -0.001, "0.00"},
      {"0", 0.5, "1"},
      {"0", 9.5, "10"},
      {"0.00;(0.00)", -0.001, "0.00"},
      {"0.00;(0.00);none", -2, "(2.00)"},
      {"0.00;(0.00);none", 0.001, "none"},
      {"#,##0.00", 999999.995, "1,000,000.00"},
      {"00000", 42, "00042"},
      {"0.0##", 1.25, "1.25"},
      {"'#'0", 5, "#5"},
      {"000-00", 12345, "123-45"},
      {"0", 1e20, "100000000000000000000"},
  };
  for (const auto& one : cases)
    EXPECT_EQ(FormatFloat(one.Format, one.Value), one.Text) << one.Format << " " << one.Value;
}

TEST(Numbers, TextIsANumberOrRefused) {
  EXPECT_EQ(StrToFloat("-1.5e3"), -1500);
  EXPECT_EQ(StrToFloat("+2"), 2);
  for (const char* bad : {"", "1,000", "nan", "inf", "0x10", "+-5", "1 2", "--1", "1e999"})
    EXPECT_FALSE(TryStrToFloat(bad)) << bad;
  EXPECT_EQ(CurrToStr(StrToCurr("1234.5")), "1234.5");
  EXPECT_EQ(CurrToStr(TCurrency::OfUnits(std::numeric_limits<std::int64_t>::min())), "-922337203685477.5808");
}

TEST(Locales, WriteAndReadTheirOwnFormats) {
  const double amount = -1234567.5;
  const TDateTime day = EncodeDate(2004, 3, 9) + EncodeTime(18, 5, 30);
  const struct {
    const char *Name, *Number, *Money, *Date, *LongDate, *Time;
  } cases[] = {
      {"C", "-1,234,567.50", "($1,234,567.50)", "3/9/2004", "Tuesday, March 9, 2004", "6:05:30 PM"},
      {"en_US.UTF-8", "-1,234,567.50", "-$1,234,567.50", "3/9/2004", "Tuesday, March 9, 2004", "6:05:30 PM"},
      {"en_GB", "-1,234,567.50",
       "-\xA3"
       "1,234,567.50",
       "09/03/2004", "Tuesday, 9 March 2004", "18:05:30"},
      {"de_DE@euro", "-1.234.567,50", "-1.234.567,50 \x80", "09.03.2004", "Dienstag, 9. M\xE4rz 2004", "18:05:30"},
      {"de_CH", "-1\222234\222567.50", "CHF-1\222234\222567.50", "09.03.2004", "Dienstag, 9. M\xE4rz 2004", "18:05:30"},
      {"nl_NL", "-1.234.567,50", "\x80 -1.234.567,50", "09-03-2004", "dinsdag 9 maart 2004", "18:05:30"},
      {"pl_PL", "-1\240234\240567,50", "-1\240234\240567,50 PLN", "9.03.2004", "9 March 2004", "18:05:30"},
      {"es_ES", "-1.234.567,50", "-1.234.567,50 \x80", "9/3/2004", "martes, 9 de marzo de 2004", "18:05:30"},
      {"fr_FR",
       "-1\xA0"
       "234\xA0"
       "567,50",
       "-1\xA0"
       "234\xA0"
       "567,50 \x80",
       "09/03/2004", "mardi 9 mars 2004", "18:05:30"},
      {"xx_YY", "-1,234,567.50", "-1,234,567.50", "2004-03-09", "9 March 2004", "18:05:30"},
  };
  for (const auto& one : cases) {
    const TLocale locale = LocaleOf(one.Name);
    EXPECT_EQ(FloatToFixed(amount, 2, true, locale), one.Number);
    EXPECT_EQ(FormatMoney(amount, 2, locale), one.Money);
    EXPECT_EQ(DateToStr(day, locale), one.Date);
    EXPECT_EQ(FormatDateTime("dddddd", day, locale), one.LongDate);
    EXPECT_EQ(TimeToStr(day, locale), one.Time);
    EXPECT_EQ(StrToDateTime(DateTimeToStr(day, locale), locale), day) << one.Name;
    EXPECT_EQ(StrToFloat(FloatToStr(amount, locale), locale), amount) << one.Name;
  }
  const TLocale finnish = LocaleOf("fi_FI");
  EXPECT_EQ(finnish.LongMonthNames[8] + finnish.MonthTitles[8], "syyskuutasyyskuu");
}

TEST(Locales, AllReadWhatTheyWrite) {
  const TDateTime day = EncodeDate(2004, 3, 19) + EncodeTime(18, 5, 30);
  for (const char* name : {"ar_EG", "bg_BG", "cs_CZ", "da_DK", "el_GR", "en_AU", "en_CA", "en_IN", "en_ZA",
                           "es_MX", "fa_IR", "fi_FI", "fr_CA", "he_IL", "hr_HR", "hu_HU", "it_IT", "ja_JP",
                           "ko_KR", "nb_NO", "pt_BR", "ru_RU", "sv_SE", "th_TH", "tr_TR", "zh_TW"}) {
    const TLocale locale = LocaleOf(name);
    EXPECT_NE(DateToStr(day, locale).find("2004"), std::string::npos) << name;
    EXPECT_EQ(TryStrToDateTime(DateTimeToStr(day, locale), locale), day) << name << " " << DateTimeToStr(day, locale);
    EXPECT_NE(locale.DecimalSeparator, locale.ThousandSeparator) << name;
    EXPECT_NE(locale.CurrencyString, "") << name;
    EXPECT_NE(FormatMoney(-5, 0, locale), FormatMoney(5, 0, locale)) << name;
  }
}

TEST(Locales, TheEnvironmentSaysWhich) {
  for (const char* name : {"LC_ALL", "LC_TIME", "LC_NUMERIC", "LC_MONETARY"}) unsetenv(name);
  setenv("LANG", "en_GB.UTF-8", 1);
  setenv("LC_NUMERIC", "de_DE.UTF-8", 1);
  const TLocale mixed = SystemLocale();
  EXPECT_EQ(mixed.DecimalSeparator, ',');
  EXPECT_EQ(mixed.CurrencyString, "\xA3");
  EXPECT_EQ(mixed.ShortDateFormat, "dd/mm/yyyy");
  setenv("LC_ALL", "C", 1);
  EXPECT_EQ(SystemLocale().CurrencyString, "$");
  unsetenv("LC_ALL"), unsetenv("LC_NUMERIC"), unsetenv("LANG");
}

TEST(Dates, TextIsADateOrRefused) {
  const TFixedClock clock(EncodeDate(2004, 2, 29));
  EXPECT_EQ(StrToDate("2/9/49"), EncodeDate(2049, 2, 9));
  EXPECT_EQ(StrToDate("2/9/50"), EncodeDate(1950, 2, 9));
  EXPECT_EQ(StrToDate("12/24"), EncodeDate(2004, 12, 24));
  EXPECT_EQ(StrToTime("12 am"), 0);
  EXPECT_EQ(StrToTime("12:30 PM"), EncodeTime(12, 30, 0));
  for (const char* bad :
       {"", "2/30/2004", "13/1/2004", "1/2/3/4", "1//2", "/1/2", "1/2/2004 x", "9", "1/1/99999999999"})
    EXPECT_FALSE(TryStrToDate(bad)) << bad;
  for (const char* bad : {"", "24:00", "1:60", "13 pm", "0 am", "1:2:3:4", "-1:00"})
    EXPECT_FALSE(TryStrToTime(bad)) << bad;
  EXPECT_THROW(StrToDate("soon"), EConvertError);
}

TEST(Dates, Arithmetic) {
  EXPECT_EQ(EncodeDate(1899, 12, 30), 0);
  EXPECT_EQ(DayOfWeek(EncodeDate(2004, 2, 29)), 1);
  const TDateTime before = FromTimeStamp({-2, 6 * 3'600'000});
  EXPECT_EQ(before, -2.25);
  EXPECT_EQ(DecodeTime(before).Hour, 6);
  EXPECT_THROW(DecodeDate(std::nan("")), EConvertError);
}

TEST(Clock, FollowsTheTimeZone) {
  const auto now_in = [](const char* zone) {
    setenv("TZ", zone, 1);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    return Now();
  };
  const TDateTime west = now_in("WEST+5");
  EXPECT_NEAR(now_in("EAST-5") - west, 10 / 24.0, 0.01);
  unsetenv("TZ");
}

TEST(Clock, TestsHoldAndMoveIt) {
  TFixedClock clock(EncodeDate(2004, 2, 28) + EncodeTime(23, 59, 59));
  const std::int64_t ticks = TickCount();
  clock.Advance(1000);
  EXPECT_EQ(Now(), EncodeDate(2004, 2, 29));
  EXPECT_EQ(TickCount(), ticks + 1000);
  {
    const TFixedClock other(5);
    EXPECT_EQ(Today(), 5);
  }
  EXPECT_EQ(Today(), EncodeDate(2004, 2, 29));
}

}  // namespace
