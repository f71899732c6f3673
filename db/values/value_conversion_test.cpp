/*
 * Checks conversions between field types through ConvertFieldValue, and TextToDateTimeValue
 * directly. A TSample holds a stored value with its type and size; its To converts the buffer in
 * place, and As or Text reads the result. TextOf and Converted take the sample by value, so each
 * case starts from a fresh one. The cases cover accepted values, numbers cut to their low bits,
 * rounding, and what the buffer holds after a refusal.
 */
#include "db/values/value_conversion.h"

#include <climits>
#include <cmath>

#include <gtest/gtest.h>

#include "db/values/text_helpers.h"
#include "db/values/value_text.h"

namespace {

// A value on its way through a conversion.
struct TSample {
  EngineFieldType type;
  TValueBuffer buffer{};
  int size;

  // The size counts the zero behind the text, which the cleared buffer supplies. The text has to
  // fit the buffer, as nothing checks its length.
  TSample(EngineFieldType type, std::string_view text) : type(type), size(static_cast<int>(text.size()) + 1) {
    std::memcpy(buffer.data(), text.data(), text.size());
  }
  // The C++ type of the value decides how many bytes are stored, so it must suit the field type: a
  // plain 1 fills four bytes, and an eftInt64 needs std::int64_t.
  template <class T>
  requires std::is_arithmetic_v<T> TSample(EngineFieldType type, T value) : type(type), size(sizeof value) {
    Store<T>(buffer.data(), value);
  }
  // Four decimals keep every unit of the amount.
  TSample(TCurrency value) : type(eftBCD), size(34) { CurrencyToBCD(4, buffer.data(), value); }

  bool To(EngineFieldType to, int to_size = 0) {
    TFieldDesc desc;
    desc.Type = to;
    // Gives text targets room for 40 characters unless the case passes its own size. The decimals
    // are 2 throughout, which the money cases rely on.
    desc.Size = 40;
    SetFieldDataSize(desc);
    return ConvertFieldValue(type, size, buffer, to, to_size ? to_size : desc.DataSize, 2);
  }
  // Looks for the zero in the whole buffer, because a text cut to its field has none within the
  // field's size.
  std::string Text() const { return std::string(StoredText(buffer.data(), buffer.size())); }
  template <class T>
  T As() const {
    return Load<T>(buffer.data());
  }
};

// "failed" matches no expected text, so a refused conversion shows up in the comparison.
std::string TextOf(TSample sample) { return sample.To(eftString) ? sample.Text() : "failed"; }

template <class T>
T Converted(TSample sample, EngineFieldType to) {
  EXPECT_TRUE(sample.To(to)) << int{sample.type} << " to " << int{to};
  return sample.As<T>();
}

// 13 hours of 3,600,000 milliseconds and half an hour of 1,800,000 make 48,600,000.
constexpr int HalfPastOne = 13 * 3'600'000 + 1'800'000;
// Day 731640 is 29 February 2004, a leap day.
const double Moment = TMoment{731640, HalfPastOne}.TimeStamp();

TEST(ValueConversion, ToText) {
  EXPECT_EQ(TextOf({eftDate, 731640}), "2004-02-29");
  EXPECT_EQ(TextOf({eftTime, HalfPastOne}), "13:30");
  EXPECT_EQ(TextOf({eftTimeStamp, Moment}), "2004-02-29 13:30");
  EXPECT_EQ(TextOf({eftBoolean, std::uint16_t{1}}), "True");
  EXPECT_EQ(TextOf({eftInt16, std::int16_t{-5}}), "-5");
  EXPECT_EQ(TextOf({eftWord, std::uint16_t{65535}}), "65535");
  EXPECT_EQ(TextOf({eftInt64, INT64_MIN}), "-9223372036854775808");
  EXPECT_EQ(TextOf({eftFloat, 1.5}), "1.5");
  EXPECT_EQ(TextOf(TCurrency(-1.25)), "-1.25");
  TSample text{eftString, "123456789012345678901234567890"};
  // Eleven bytes are a field of ten characters and its zero; the conversion fills them all with
  // digits.
  EXPECT_TRUE(text.To(eftString, 11));
  EXPECT_EQ(text.Text(), "12345678901") << "the field's setter cuts the last one";
}

TEST(ValueConversion, FromText) {
  EXPECT_EQ(Converted<std::int32_t>({eftString, "2004-02-29"}, eftDate), 731640);
  EXPECT_EQ(Converted<std::int32_t>({eftString, "13:30"}, eftTime), HalfPastOne);
  EXPECT_EQ(Converted<double>({eftString, "2004-02-29 13:30"}, eftTimeStamp), Moment);
  EXPECT_EQ(Converted<std::uint16_t>({eftString, "true"}, eftBoolean), 1);
  EXPECT_EQ(Converted<std::int16_t>({eftString, "70000"}, eftInt16), 4464);
  EXPECT_EQ(Converted<std::int32_t>({eftString, " +12 "}, eftInt32), 12);
  EXPECT_EQ(Converted<std::int64_t>({eftString, "-9223372036854775808"}, eftInt64), INT64_MIN);
  EXPECT_EQ(Converted<double>({eftString, "1.5"}, eftFloat), 1.5);

  // Money is the one value that people write their own way.
  for (const auto& [separator, valid] : {std::pair('.', true), std::pair(',', false)}) {
    // Locale() is shared by the whole program, so the point is put back at the end for the tests
    // that follow.
    Locale().DecimalSeparator = separator;
    TSample money{eftString, "1.5"};
    EXPECT_EQ(money.To(eftBCD), valid);
    // After a refusal the cleared buffer must still read as the amount 0.
    EXPECT_EQ(BCDToCurrency(money.buffer.data()).AsFloat(), valid ? 1.5 : 0);
  }
  // The comma from the last round is still in force here.
  EXPECT_EQ(TextOf(TCurrency(1.5)), "1,5");
  Locale().DecimalSeparator = '.';
}

TEST(ValueConversion, BetweenNumbers) {
  EXPECT_EQ(Converted<std::uint16_t>({eftInt32, 70000}, eftInt16), 4464);
  EXPECT_EQ(Converted<std::int64_t>({eftInt32, -7}, eftInt64), -7);
  EXPECT_EQ(Converted<std::int32_t>({eftWord, std::uint16_t{65535}}, eftInt32), 65535);
  EXPECT_EQ(Converted<std::int32_t>({eftInt16, std::int16_t{-1}}, eftInt32), -1);
  // -1 is FFFF, which is not 0, and is stored as a plain 1.
  EXPECT_EQ(Converted<std::uint16_t>({eftInt16, std::int16_t{-1}}, eftBoolean), 1);
  EXPECT_EQ(Converted<std::int32_t>({eftFloat, -2.7}, eftInt32), -2);
  // 4294967301 is 2^32 + 5, so the low 32 bits are 5.
  EXPECT_EQ(Converted<std::int32_t>({eftFloat, 4294967301.0}, eftInt32), 5);
  // A double has 53 significant bits, so 2^63 - 1 rounds up to 2^63.
  EXPECT_EQ(Converted<double>({eftInt64, INT64_MAX}, eftFloat), 0x1p63);
  EXPECT_EQ(Converted<std::int32_t>(TCurrency(-2.7), eftInt32), -2);
  TSample money{eftInt64, std::int64_t{12}};
  EXPECT_TRUE(money.To(eftBCD));
  EXPECT_EQ(BCDToCurrency(money.buffer.data()).AsFloat(), 12);

  // 4.685 would be 4.69.
  for (TSample sample :
       {TSample(eftFloat, 4.35 * 1.077), TSample(eftString, "4.68495"), TSample(eftString, "468495e-5")}) {
    EXPECT_TRUE(sample.To(eftBCD));
    // All three stand for 4.68495, which is 4.68 or 46800 units at two decimals. Rounding to four
    // decimals first would make it 4.6850 and then 4.69.
    EXPECT_EQ(BCDToCurrency(sample.buffer.data()).Units(), 46800) << int{sample.type};
  }
}

TEST(ValueConversion, BetweenDatesAndTimes) {
  EXPECT_EQ(Converted<std::int32_t>({eftTimeStamp, Moment}, eftDate), 731640);
  EXPECT_EQ(Converted<std::int32_t>({eftTimeStamp, Moment}, eftTime), HalfPastOne);
  // A time has no day of its own and gets the default one.
  EXPECT_EQ(Converted<double>({eftTime, HalfPastOne}, eftTimeStamp), (TMoment{DayOf1899, HalfPastOne}.TimeStamp()));
  EXPECT_EQ(Converted<double>({eftDate, 731640}, eftTimeStamp), (TMoment{731640, 0}.TimeStamp()));
  // The fraction 0.4 is gone: a timestamp is rounded to a whole number before its bytes are
  // copied.
  EXPECT_EQ(Converted<double>({eftTimeStamp, Moment + 0.4}, eftBytes), Moment);
}

TEST(ValueConversion, LeavesZeroWhereAValueDoesNotFit) {
  // Some pairs are refused for their types, such as a date to a time; others for the value, such
  // as 1e19, which exceeds an int64, or a NaN.
  const struct {
    TSample Sample;
    EngineFieldType To;
  } cases[] = {{{eftInt32, 1}, eftBoolean},
               {{eftFloat, 1.0}, eftBoolean},
               {TCurrency(1), eftBoolean},
               {{eftInt64, std::int64_t{1}}, eftBoolean},
               {{eftBoolean, std::uint16_t{1}}, eftFloat},
               {{eftInt32, 1}, eftDate},
               {{eftDate, 731640}, eftTime},
               {{eftTime, 5}, eftDate},
               {{eftDate, 731640}, eftInt32},
               {{eftTimeStamp, Moment}, eftFloat},
               {{eftString, "text"}, eftBlob},
               {{eftBytes, "text"}, eftBlob},
               {{eftString, "x"}, eftInt32},
               {{eftString, "99999999999"}, eftInt32},
               {{eftString, "yes"}, eftBoolean},
               {{eftString, "24:00"}, eftTime},
               {{eftFloat, 1e19}, eftInt64},
               {{eftFloat, 1e19}, eftInt32},
               {{eftFloat, std::nan("")}, eftInt64},
               {{eftFloat, 1e19}, eftBCD},
               {{eftFloat, std::nan("")}, eftBCD},
               {{eftInt64, INT64_MAX}, eftBCD}};
  // The copy made here is what To changes; the table itself is const.
  for (auto [sample, to] : cases) {
    EXPECT_FALSE(sample.To(to)) << int{sample.type} << " to " << int{to};
    // Compares the whole buffer, so bytes of the old value left behind the new field's size would
    // be noticed too.
    EXPECT_EQ(sample.buffer, TValueBuffer{}) << int{sample.type} << " to " << int{to};
  }
  TSample date{eftString, "31.12.2004"};
  EXPECT_FALSE(date.To(eftDate));
  // A refused date is the exception to the zeros: it leaves the default day.
  EXPECT_EQ(date.As<std::int32_t>(), DayOf1899);
}

TEST(ValueConversion, LeavesBlobsAlone) {
  TSample blob{eftBlob, INT64_MAX};
  // The same sample goes through three conversions, so a change made by one of them would still be
  // seen at the end.
  for (EngineFieldType to : {eftString, eftInt32, eftBlob}) EXPECT_TRUE(blob.To(to));
  EXPECT_EQ(blob.As<std::int64_t>(), INT64_MAX);
}

TEST(ValueConversion, ReplacesATextByItsValue) {
  char place[] = "2004-02-29";
  // The four bytes of the date overwrite the start of the very text they were read from.
  EXPECT_TRUE(TextToDateTimeValue(place, eftDate, place));
  EXPECT_EQ(Load<std::int32_t>(place), 731640);
  double moment = 0;
  EXPECT_FALSE(TextToDateTimeValue("soon", eftTimeStamp, &moment));
  EXPECT_EQ(moment, (TMoment{DayOf1899, 0}.TimeStamp()));
}

}  // namespace
