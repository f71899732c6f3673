/*
 * Pins down what the conversions accept, write and refuse, mainly by tables whose rows run through
 * one or two functions. Days are given as their stored numbers, times in milliseconds and exact
 * money in ten-thousandths. ErrorOf turns an EConvertError into its message, so that refused text
 * can be compared like any other result. The ends of the ranges get their own rows, since rounding
 * and subtraction could overflow there. The tests share no state and can run in any order.
 */
#include "db/values/value_text.h"

#include <climits>

#include <gtest/gtest.h>

#include "db/values/collation.h"
#include "platform/core/exceptions.h"

namespace {

constexpr int Hour = 3'600'000, Minute = 60'000;

// Any other exception passes through and fails the test. "no error" is the answer when the call
// accepts its text.
template <class F>
std::string ErrorOf(F call) {
  try {
    call();
  } catch (const EConvertError& error) {
    return error.Message();
  }
  return "no error";
}

TEST(ValueText, Days) {
  EXPECT_EQ(EncodeDay(1, 1, 1), 1);
  EXPECT_EQ(EncodeDay(1899, 12, 30), DayOf1899);
  EXPECT_EQ(EncodeDay(2004, 2, 29), 731640);
  EXPECT_EQ(EncodeDay(2003, 2, 29), 0);
  EXPECT_EQ(EncodeDay(10000, 1, 1), 0);
  // The first and last day that have a date, 1 and 3652059, must survive the way there and back.
  for (std::int32_t day : {1, 31, 365, 693594, 731640, 3652059}) {
    const TDate date = DecodeDay(day);
    EXPECT_EQ(EncodeDay(date.Year, date.Month, date.Day), day);
  }
  // The neighbours of the valid range and the ends of the integer, where a subtraction before the
  // range check would overflow. The weekday has no such check and only has to stay positive.
  for (std::int32_t day : {0, -1, 3652060, INT_MIN, INT_MAX}) {
    EXPECT_EQ(DecodeDay(day).Year, 0);
    EXPECT_EQ(DateToSQLText(day), "0000-00-00");
    EXPECT_EQ(ISOWeekOfYear(day), 0);
    EXPECT_EQ(DayOfYear(day), 0);
    EXPECT_GE(ISODayOfWeek(day), 1);
  }
}

TEST(ValueText, PartsOfDays) {
  // Weeks around New Year belong to the year of their Thursday. 31 December 2008 is a Wednesday,
  // its Thursday is 1 January 2009, so it lies in week 1; 1 January 2006 is a Sunday whose
  // Thursday is day 363 of 2005, in week 52.
  const struct {
    int Year, Month, Day, Weekday, Week;
  } cases[] = {{2005, 1, 1, 6, 53},   {2005, 1, 3, 1, 1},    {2008, 12, 31, 3, 1}, {2006, 1, 1, 7, 52},
               {2004, 12, 31, 5, 53}, {9999, 12, 31, 5, 52}, {1, 1, 1, 1, 1}};
  for (const auto& c : cases) {
    const std::int32_t day = EncodeDay(c.Year, c.Month, c.Day);
    EXPECT_EQ(ISODayOfWeek(day), c.Weekday) << DateToSQLText(day);
    EXPECT_EQ(ISOWeekOfYear(day), c.Week) << DateToSQLText(day);
  }
  EXPECT_EQ(DayOfYear(EncodeDay(2004, 12, 31)), 366);
}

TEST(ValueText, Moments) {
  // The fraction counts forward from midnight even below zero: day -1 and a quarter of a day.
  const TMoment before = ToMoment(-1.25);  // the 29th at 6:00
  EXPECT_EQ(before.Day, DayOf1899 - 1);
  EXPECT_EQ(before.Milliseconds, 6 * Hour);
  const TMoment split = SplitTimeStamp(TMoment{731640, 5}.TimeStamp() + 0.4);
  EXPECT_EQ(split.Day, 731640);
  EXPECT_EQ(split.Milliseconds, 5);
  EXPECT_EQ(SplitTimeStamp(-1).Milliseconds, DayMilliseconds - 1);
  EXPECT_EQ(SplitTimeStamp(1e300).Day, 0);
  EXPECT_GT(CurrentMoment().Day, EncodeDay(2020, 1, 1));
}

TEST(ValueText, WritesDatesAndTimes) {
  EXPECT_EQ(DateToSQLText(EncodeDay(987, 3, 5)), "0987-03-05");
  // Times outside a day wrap: INT_MIN is 24 days and 73,883,648 milliseconds below zero, which
  // leaves 12,516,352, or 03:28:36.352.
  const struct {
    int Time;
    const char *Hours24, *Hours12;
  } cases[] = {{14 * Hour + 5 * Minute, "14:05", "02:05 PM"},
               {14 * Hour + 5 * Minute + 9040, "14:05:09.40", "02:05:09.40 PM"},
               {14 * Hour + 5 * Minute + 250, "14:05", "02:05 PM"},
               {30 * Minute, "00:30", "12:30 AM"},
               {13 * Hour, "13:00", "01:00 PM"},
               {-Hour, "23:00", "11:00 PM"},
               {INT_MIN, "03:28:36.352", "03:28:36.352 AM"}};
  for (const auto& c : cases) {
    EXPECT_EQ(TimeToSQLText(true, c.Time), c.Hours24);
    EXPECT_EQ(TimeToSQLText(false, c.Time), c.Hours12);
  }
  EXPECT_EQ(DateTimeToSQLText(true, TMoment{731640, 10 * Hour}.TimeStamp()), "2004-02-29 10:00");
}

TEST(ValueText, ReadsDatesAndTimes) {
  const struct {
    const char* Text;
    int Time;
  } times[] = {
      {"12:15 am", 15 * Minute}, {"12:15 PM", 12 * Hour + 15 * Minute},          {"1:2", Hour + 2 * Minute},
      {"1:00PM", 13 * Hour},     {"14:05:09.40", 14 * Hour + 5 * Minute + 9040}, {"23:59:59", DayMilliseconds - 1000}};
  for (const auto& c : times) EXPECT_EQ(SQLTextToTime(c.Text), c.Time) << c.Text;
  // The reasons differ: "7" has no colon, "13:00 PM" comes to hour 25, "1:2:3.1000" has a thousand
  // milliseconds and "1:-2" a negative minute.
  for (const char* text : {"7", "24:00", "12:60", "1:2:3.1000", "13:00 PM", "1:-2", "", "a:b", ":"})
    EXPECT_EQ(ErrorOf([&] { SQLTextToTime(text); }), "'" + std::string(text) + "' is not a valid time");
  for (const char* text : {"2004-02-30", "2004-02", "31.12.2004", "2004-1-1-1", "99999999999-1-1", ""})
    EXPECT_EQ(ErrorOf([&] { SQLTextToDate(text); }), "'" + std::string(text) + "' is not a valid date");

  EXPECT_EQ(SQLTextToDateTime("2004-02-29 10:00"), (TMoment{731640, 10 * Hour}.TimeStamp()));
  EXPECT_EQ(SQLTextToDateTime("1850-06-01 18:00"), (TMoment{EncodeDay(1850, 6, 1), 18 * Hour}.TimeStamp()));
  EXPECT_EQ(SQLTextToDateTime("10:00"), (TMoment{DayOf1899, 10 * Hour}.TimeStamp()));
  EXPECT_EQ(SQLTextToDateTime("2004-02-29"), (TMoment{731640, 0}.TimeStamp()));
  EXPECT_EQ(ErrorOf([] { SQLTextToDateTime("2004-02-30"); }), "'2004-02-30' is not a valid date and time");
}

TEST(ValueText, BooleansAndFloats) {
  EXPECT_TRUE(SQLTextToBoolean("true"));
  EXPECT_FALSE(SQLTextToBoolean("FaLsE"));
  EXPECT_EQ(ErrorOf([] { SQLTextToBoolean("yes"); }), "'yes' is not a valid boolean");
  EXPECT_EQ(SQLTextToFloat(" +1.5e3 "), 1500);
  for (const char* text : {"", "inf", "nan", "1,5", "1.5x", "+-1", "1e999", "."})
    EXPECT_FALSE(IsSQLFloatText(text)) << text;
  // Exact equality holds because these values have no more than 15 significant digits, which a
  // double keeps.
  for (double value : {0.1, -1.5, 123456789.25, 1e20, 1e-7}) EXPECT_EQ(SQLTextToFloat(FloatToSQLText(value)), value);
  // The sum is 0.30000000000000004, which 15 digits round to 0.3.
  EXPECT_EQ(FloatToSQLText(0.1 + 0.2), "0.3");
}

TEST(ValueText, MoneyIsExact) {
  // The last two rows are beyond a double, whose neighbours lie 0.125 apart at that size.
  // "0.00005" rounds up from its fifth decimal, and "1e2" takes the way through a double.
  const struct {
    const char* Text;
    std::int64_t Units;
    const char* Written;
  } cases[] = {{"1.5", 15000, "1.5"},
               {"-0.05", -500, "-0.05"},
               {".25", 2500, "0.25"},
               {"7", 70000, "7"},
               {"0.00005", 1, "0.0001"},
               {"-0.00004", 0, "0"},
               {"1e2", 1000000, "100"},
               {"922337203685477.5807", INT64_MAX, "922337203685477.5807"},
               {"900000000000000.0001", 9000000000000000001, "900000000000000.0001"}};
  for (const auto& c : cases) {
    const TCurrency value = SQLTextToCurrency(c.Text);
    EXPECT_EQ(value.Units(), c.Units) << c.Text;
    EXPECT_EQ(CurrencyToSQLText(value), c.Written);
  }
  // The first is one unit too large, and the second fits until its fifth decimal rounds it up.
  for (const char* text : {"922337203685477.5808", "922337203685477.58075", "1e300", "9e14x", "1e15"})
    EXPECT_FALSE(IsSQLCurrencyText(text)) << text;
  EXPECT_EQ(CurrencyToSQLText(TCurrency::OfUnits(INT64_MIN)), "-922337203685477.5808");
}

TEST(ValueText, FieldTexts) {
  // The same text can suit one type and not another: "2147483648" is one above the 32-bit limit,
  // and "10:00" suits a timestamp but no date.
  const struct {
    const char* Text;
    EngineFieldType Type;
    bool Valid;
  } cases[] = {{"", eftDate, true},
               {"anything", eftString, true},
               {"anything", eftBlob, true},
               {"current_date", eftDate, true},
               {"current_date", eftTimeStamp, true},
               {"current_date", eftTime, false},
               {"CURRENT_TIME", eftTime, true},
               {"10:00", eftTimeStamp, true},
               {"10:00", eftDate, false},
               {"12", eftWord, true},
               {"-1", eftWord, false},
               {"70000", eftWord, false},
               {"-32768", eftInt16, true},
               {"32768", eftInt16, false},
               {"2147483648", eftInt32, false},
               {"2147483648", eftInt64, true},
               {"1.5", eftInt32, false},
               {"1.5", eftFloat, true},
               {"1.5", eftBCD, true},
               {"yes", eftBoolean, false}};
  for (const auto& c : cases) EXPECT_EQ(IsValidFieldValue(c.Text, c.Type), c.Valid) << c.Text << " " << int{c.Type};
}

TEST(ValueText, Rounds) {
  const struct {
    int Decimals;
    double Value, Rounded;
  } cases[] = {{2, 1.235, 1.24},    {2, -1.235, -1.24},  {0, -1.5, -2},
               {6, 1.2345, 1.2345}, {4, 1.2345, 1.2345}, {0, 0.4999, 0}};
  for (const auto& c : cases)
    EXPECT_EQ(RoundCurrencyTo(c.Decimals, c.Value).AsFloat(), c.Rounded) << c.Decimals << " " << c.Value;
  // Rounding either end to whole numbers would leave the 64-bit range, so the values stay as they
  // are.
  EXPECT_EQ(RoundCurrencyTo(0, TCurrency::OfUnits(INT64_MAX)).Units(), INT64_MAX);
  EXPECT_EQ(RoundCurrencyTo(0, TCurrency::OfUnits(INT64_MIN)).Units(), INT64_MIN);

  // `More` of -1e-11 is noise and leaves the half alone. 46851 less 0.4 is still above 46850, so
  // it rounds up. With 4 decimals nothing is dropped and `More` has no effect.
  const struct {
    std::int64_t Units;
    double More;
    int Decimals;
    std::int64_t Rounded;
  } between[] = {{46850, -0.5, 2, 46800}, {-46850, 0.5, 2, -46800}, {46850, 0.5, 2, 46900}, {46850, -1e-11, 2, 46900},
                 {46850, -0.5, 4, 46850}, {5000, -0.1, 0, 0},       {46851, -0.4, 2, 46900}};
  for (const auto& c : between)
    EXPECT_EQ(RoundCurrencyTo(c.Decimals, TCurrency::OfUnits(c.Units), c.More).Units(), c.Rounded)
        << c.Units << " " << c.More;
}

TEST(ValueText, BCD) {
  std::uint8_t bcd[34] = {};
  EXPECT_EQ(BCDToCurrency(bcd).Units(), 0);
  // Two decimals make -12.35 of it, whose digits end in bytes 16 and 17.
  CurrencyToBCD(2, bcd, -12.345);
  EXPECT_EQ(bcd[0], 32);
  EXPECT_EQ(bcd[1], 0x82);
  EXPECT_EQ(bcd[16], 0x12);
  EXPECT_EQ(bcd[17], 0x35);
  for (std::int64_t units : {std::int64_t{0}, std::int64_t{-1}, INT64_MAX, -INT64_MAX}) {
    CurrencyToBCD(4, bcd, TCurrency::OfUnits(units));
    EXPECT_EQ(BCDToCurrency(bcd).Units(), units);
  }
  CurrencyToBCD(2, bcd, TCurrency::OfUnits(INT64_MAX));
  std::memset(bcd, 0xFF, sizeof bcd);
  // Nothing is expected of the result; the call only has to return.
  BCDToCurrency(bcd);  // what a damaged record holds

  // The last digit counts the decimals: -52 is -5 with two, and 1234567895 has five, so its last
  // decimal is rounded away.
  const struct {
    std::int64_t Old;
    double Value;
  } cases[] = {{752, 0.75}, {-52, -0.05}, {70, 7}, {0, 0}, {1234567895, 1234.5679}};
  for (const auto& c : cases) EXPECT_EQ(LegacyBCDToCurrency(c.Old).AsFloat(), c.Value);
  EXPECT_EQ(LegacyBCDToCurrency(INT64_MAX / 10 * 10).Units(), 0) << "no amount that a table could hold";
}

TEST(ValueText, TextsOfOldTables) {
  // The rows below hold references to these, so they must outlive the table.
  const TLocale german = GetLocaleFormatSettings(0x407, 0), english = GetLocaleFormatSettings(0x409, 0),
                hungarian = GetLocaleFormatSettings(0x40E, 0), french = GetLocaleFormatSettings(0x40C, 0),
                swiss = GetLocaleFormatSettings(0x807, 0);
  // The literal with \xA0 is split, since the escape would otherwise swallow the digits behind it.
  const struct {
    const char* Text;
    EngineFieldType Type;
    const TLocale& Locale;
    const char* Now;
  } cases[] = {{"Now", eftTimeStamp, german, "CURRENT_TIMESTAMP"},
               {"date", eftDate, german, "CURRENT_DATE"},
               {"TIME", eftTime, german, "CURRENT_TIME"},
               {"TIME", eftDate, german, "TIME"},
               {"31.12.2004", eftDate, german, "2004-12-31"},
               {"12/31/04", eftDate, english, "2004-12-31"},
               {"31.12.2004", eftDate, english, "31.12.2004"},
               {"1:30 PM", eftTime, english, "13:30"},
               {"31.12.2004 14:05", eftTimeStamp, german, "2004-12-31 14:05"},
               {"14:05", eftTimeStamp, german, "14:05"},
               {"1,5", eftFloat, german, "1.5"},
               {"1,5", eftBCD, german, "1.5"},
               {"-1.234.567,5", eftFloat, german, "-1234567.5"},
               {"1,234", eftBCD, english, "1234"},
               {"1 234,5", eftFloat, french, "1234.5"},
               {"1\xA0"
                "234,5",
                eftBCD, french, "1234.5"},
               {"1'234.5", eftFloat, swiss, "1234.5"},
               {"2004.12.31.", eftDate, hungarian, "2004-12-31"},
               {"1,5", eftString, german, "1,5"},
               {"", eftFloat, german, ""}};
  for (const auto& c : cases) EXPECT_EQ(ConvertLegacyValueText(c.Text, c.Type, c.Locale), c.Now) << c.Text;
  // The point stands 2 before the end and so is no thousands sign; the text must raise instead of
  // giving 15.
  EXPECT_THROW(ConvertLegacyValueText("1.5", eftFloat, german), EConvertError);
  EXPECT_NE(french.DecimalSeparator, french.ThousandSeparator);
}

}  // namespace
