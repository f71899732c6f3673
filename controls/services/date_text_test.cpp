#include "controls/services/date_text.h"

#include <gtest/gtest.h>

#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/widgets/edit.h"

namespace {

// Dates like 31/12/1999.
class DateText : public testing::Test {
 protected:
  DateText() { Locale().ShortDateFormat = "dd/mm/yyyy"; }
  ~DateText() override { Locale() = TLocale(); }

  TFixedClock clock_{EncodeDate(2004, 2, 29)};
};

TEST_F(DateText, Dates) {
  const struct {
    const char* Text;
    int Year, Month, Day;
  } dates[] = {{"31/12/99", 1999, 12, 31},   {"1/1/49", 2049, 1, 1},       {"1/1/50", 1950, 1, 1},
               {"1/1/5", 2005, 1, 1},        {"29/2/2000", 2000, 2, 29},   {"12/5", 2004, 5, 12},
               {"15/Jan/2001", 2001, 1, 15}, {"15/jan/2001", 2001, 1, 15}, {" 1 / 2 / 2003 ", 2003, 2, 1},
               {"1/2/345", 345, 2, 1}};
  for (const auto& date : dates) {
    EXPECT_TRUE(IsValidDateText(date.Text)) << date.Text;
    EXPECT_EQ(TextToDateOrZero(date.Text), EncodeDate(date.Year, date.Month, date.Day)) << date.Text;
  }
  for (const char* wrong :
       {"", "12", "29/2/2001", "1/13/2000", "0/1/2000", "1/2/20031", "1-2-2003", "1/2/2003 x", "1/2/", "15/Janu/2001"})
    EXPECT_FALSE(IsValidDateText(wrong)) << wrong;
  EXPECT_EQ(TextToDateOrZero("1/2/2003 x"), EncodeDate(2003, 2, 1));
  EXPECT_EQ(ScanDateText("1/1/20", 1920), EncodeDate(1920, 1, 1));
  EXPECT_EQ(ScanDateText("1/1/19", 1920), EncodeDate(2019, 1, 1));

  Locale().ShortDateFormat = "m/d/yyyy";
  EXPECT_EQ(TextToDateOrZero("12/5"), EncodeDate(2004, 12, 5));
  Locale().ShortDateFormat = "yyyy-mm-dd";
  Locale().DateSeparator = '-';
  EXPECT_EQ(TextToDateOrZero("99-12-5"), EncodeDate(1999, 12, 5));
}

TEST_F(DateText, Times) {
  const struct {
    const char* Text;
    int Hour, Minute, Second;
  } times[] = {{"10:30", 10, 30, 0},
               {"10:30:15 PM", 22, 30, 15},
               {"12:00 am", 0, 0, 0},
               {"12:05pm", 12, 5, 0},
               {"0:00", 0, 0, 0}};
  for (const auto& time : times) {
    EXPECT_TRUE(IsValidTimeText(time.Text)) << time.Text;
    EXPECT_EQ(TextToTimeOrZero(time.Text), EncodeTime(time.Hour, time.Minute, time.Second)) << time.Text;
  }
  for (const char* wrong : {"", "10", "13:00 PM", "0:30 AM", "24:00", "10:60", "10:10:60", "10:30 x"})
    EXPECT_FALSE(IsValidTimeText(wrong)) << wrong;

  EXPECT_EQ(TextToDateTimeOrZero("1/2/2003 6:00 PM"), EncodeDate(2003, 2, 1) + 0.75);
  EXPECT_FALSE(IsValidDateTimeText("1/2/2003"));
  EXPECT_FALSE(IsValidDateTimeText("6:00"));
  EXPECT_EQ(DecodeTime(TextToDateTimeOrZero("1/2/1850 6:00")).Hour, 6);
}

TEST_F(DateText, Numbers) {
  for (const char* whole : {"", "12", "-12"}) EXPECT_TRUE(IsWholeNumberText(whole)) << whole;
  for (const char* wrong : {"-", "12-", "+1", "1.5"}) EXPECT_FALSE(IsWholeNumberText(wrong)) << wrong;
  for (const char* wrong : {"nan", "inf", "0x10", "12a", " "}) EXPECT_FALSE(IsFloatText(wrong)) << wrong;

  const struct {
    const char* Text;
    double Value;
  } numbers[] = {{"", 0},
                 {"$1,234.50", 1234.5},
                 {"(12)", -12},
                 {"- 3", -3},
                 {"($1,234.50)", -1234.5},
                 {"2E-5", 2e-5},
                 {"1.5E20", 1.5e20},
                 {"5E3", 5000},
                 {"7 points", 7},
                 {"-$5", -5},
                 {"56-", -56},
                 {"56 $-", -56},
                 {"45.-", 45},
                 {"45:-", 45},
                 {"$45.--", 45},
                 {"1 234.5", 1234.5},
                 {"1,234,567", 1234567}};
  for (const auto& number : numbers) EXPECT_EQ(TextToNumber(number.Text), number.Value) << number.Text;
  for (const char* wrong :
       {"none", "12(", "5-3", "5x3", "5+3", ".", "1/2", "12:30", ":50", "12,50", "12,50-", "12$50", "5 3"})
    EXPECT_FALSE(TextToNumber(wrong)) << wrong;

  EXPECT_EQ(TextToNumber("12.00 DR", "0.00;0.00 DR"), -12);
  EXPECT_EQ(TextToNumber("12.00", "0.00;0.00 DR"), 12);
  EXPECT_EQ(TextToNumber("5-3", "0-0"), 53) << "the format writes it so";
  Locale().CurrencyString = "Fr.";
  EXPECT_EQ(TextToNumber("Fr. 12.50"), 12.5);
  Locale() = LocaleOf("fr_FR");
  EXPECT_FALSE(TextToNumber(".5"));
}

TEST_F(DateText, PartUnderTheCaret) {
  const char* text = "01/02/2003 10:20:30 PM";
  const struct {
    int Caret;
    TDateTimePart Part;
  } places[] = {{0, dpDay},   {2, dpDay},     {3, dpMonth},   {4, dpMonth},   {7, dpYear},  {10, dpYear}, {11, dpHour},
                {13, dpHour}, {15, dpMinute}, {18, dpSecond}, {19, dpSecond}, {20, dpAMPM}, {21, dpAMPM}};
  for (const auto& place : places)
    EXPECT_EQ(GetDateTimeFieldAtPos(place.Caret, text, false), place.Part) << place.Caret;
  EXPECT_EQ(GetDateTimeFieldAtPos(4, "10:20:30", true), dpMinute);
  Locale().ShortDateFormat = "m/d/yyyy";
  EXPECT_EQ(GetDateTimeFieldAtPos(0, text, false), dpMonth);
}

TEST_F(DateText, SelectsAPart) {
  TOwned<TEdit> edit(new TEdit(nullptr));
  const auto select = [&](const char* text, TDateTimePart part, bool time_only = false) {
    edit->SetText(text);
    SelectDateTimeField(part, *edit, time_only);
    return edit->SelText();
  };
  const char* text = "01/02/2003 10:20:30 PM";
  const char* parts[] = {"01", "02", "2003", "10", "20", "30", "PM"};
  for (int part = dpDay; part <= dpAMPM; ++part) EXPECT_EQ(select(text, static_cast<TDateTimePart>(part)), parts[part]);
  EXPECT_EQ(select("10:20 PM", dpMinute, true), "20");
  EXPECT_EQ(select("10:20", dpSecond, true), "");
  EXPECT_EQ(select("nonsense", dpHour), "");
  EXPECT_EQ(select("", dpYear), "");
}

TEST_F(DateText, NeighbouringDaysStayInTheMonth) {
  EXPECT_EQ(NextDayOfMonth(2004, 2, 28), 29);
  EXPECT_EQ(NextDayOfMonth(2004, 2, 29), 1);
  EXPECT_EQ(NextDayOfMonth(2003, 2, 30), 1);
  EXPECT_EQ(PriorDayOfMonth(2003, 2, 1), 28);
}

}  // namespace
