/*
 * Checks the bytes that EncodeFieldKey and EncodeNullKey write, the order those bytes give, and
 * the helpers that compare and count key bytes. Number wraps a plain value in a field of its type
 * and passes it to Segment, which has the segment encoded and returns it in hexadecimal digits. An
 * expected text such as "017FFFFFFF" is therefore the null byte followed by the value. These
 * literals fix the stored form of the keys, so a change in the encoder that alters them no longer
 * fits existing index files.
 */
#include "db/values/key_encoding.h"

#include <cmath>
#include <limits>
#include <vector>

#include <gtest/gtest.h>

#include "db/values/value_text.h"

namespace {

TFieldDesc Field(EngineFieldType type, int size = 0) {
  TFieldDesc desc;
  desc.Type = type;
  desc.Size = static_cast<std::uint8_t>(size);
  SetFieldDataSize(desc);
  return desc;
}

// The segment in hexadecimal digits.
std::string Segment(const TFieldDesc& desc, const void* value, bool case_insensitive = false, bool descending = false,
                    std::uint16_t language = 0) {
  // The filler 0xEE shows up in the digits wherever the encoder leaves a byte unwritten. The null
  // byte is set to 1 here because EncodeFieldKey expects that of its caller.
  std::vector<std::uint8_t> segment(static_cast<std::size_t>(GetFieldKeySize(desc) + 1), 0xEE);
  segment[0] = 1;
  EncodeFieldKey(desc, value, segment.data(), case_insensitive, descending, language, 0);
  std::string hex;
  for (std::uint8_t byte : segment) hex += {"0123456789ABCDEF"[byte / 16], "0123456789ABCDEF"[byte % 16]};
  return hex;
}

template <class T>
std::string Number(EngineFieldType type, T value, bool descending = false, std::uint16_t language = 0) {
  return Segment(Field(type), &value, false, descending, language);
}

TEST(KeyEncoding, WritesNumbersAsStoredFilesHaveThem) {
  EXPECT_EQ(Number<std::int32_t>(eftInt32, INT32_MIN), "0100000000");
  // The sign bit is flipped: -1 is FFFFFFFF and becomes 7FFFFFFF, just below the 80000000 of 0, so
  // that unsigned bytes sort like signed numbers.
  EXPECT_EQ(Number<std::int32_t>(eftInt32, -1), "017FFFFFFF");
  EXPECT_EQ(Number<std::int32_t>(eftDate, 0), "0180000000");
  EXPECT_EQ(Number<std::int32_t>(eftTime, INT32_MAX), "01FFFFFFFF");
  EXPECT_EQ(Number<std::int16_t>(eftInt16, -2), "017FFE");
  EXPECT_EQ(Number<std::uint16_t>(eftWord, 258), "010102");
  EXPECT_EQ(Number<std::uint16_t>(eftBoolean, 1), "010001");
  EXPECT_EQ(Number<std::int64_t>(eftInt64, -1), "017FFFFFFFFFFFFFFF");
  EXPECT_EQ(Number(eftFloat, 0.0), "018000000000000000");
  EXPECT_EQ(Number(eftFloat, -0.0), "018000000000000000");
  EXPECT_EQ(Number(eftFloat, 1.0), "01BFF0000000000000");
  // A negative double has all its bits inverted, BFF0000000000000 to 400FFFFFFFFFFFFF, while 1.0
  // above changes just its sign bit.
  EXPECT_EQ(Number(eftTimeStamp, -1.0), "01400FFFFFFFFFFFFF");
  std::uint8_t bcd[34];
  CurrencyToBCD(2, bcd, 1.5);
  // 1.5 is 15000 ten-thousandths, 3A98 in hexadecimal, with the sign bit flipped.
  EXPECT_EQ(Segment(Field(eftBCD), bcd), "018000000000003A98");
  EXPECT_EQ(Segment(Field(eftBytes, 3), "\x01\x80\xFF"), "010180FF");
}

TEST(KeyEncoding, InvertsDescendingSegmentsOfLanguage0) {
  EXPECT_EQ(Number<std::int32_t>(eftInt32, 0, true), "FE7FFFFFFF");
  EXPECT_EQ(Number<std::int32_t>(eftInt32, 0, true, 1033), "0180000000");
  EXPECT_EQ(Segment(Field(eftString, 3), "ab", false, true), "FE9E9DFF00") << "the last byte stays";
  std::uint8_t null[5];
  EncodeNullKey(Field(eftString, 3), null, true, 0);
  EXPECT_EQ(std::memcmp(null, "\xFF\xFF\xFF\xFF\0", 5), 0) << "also without a value";
}

TEST(KeyEncoding, WritesTexts) {
  const std::string text = "abc\xE4";
  EXPECT_EQ(Segment(Field(eftString, 5), text.c_str(), true), "01414243C40000");
  EXPECT_EQ(text, "abc\xE4") << "the value is the caller's";
  // The fourth 61 stands where a stored text of three characters has its zero.
  EXPECT_EQ(Segment(Field(eftString, 3), std::string(600, 'a').c_str()), "0161616161");
}

TEST(KeyEncoding, KeepsTheOrderOfValues) {
  const double infinity = std::numeric_limits<double>::infinity();
  std::string last;
  // The values rise, and digits sort before the letters A to F, so comparing the texts gives the
  // order of the bytes.
  for (double value : {-infinity, -1e300, -2.0, -1.5, -1e-310, 0.0, 1e-310, 1.0, 1.5, 1e300, infinity}) {
    const std::string key = Number(eftFloat, value);
    EXPECT_LT(last, key) << value;
    last = key;
  }
}

TEST(KeyEncoding, ComparesAndCountsBytes) {
  EXPECT_EQ(CompareKeyBytes("\x01\x02", "\x01\x03", 2), -1);
  EXPECT_EQ(CompareKeyBytes("\x01\x02", "\x01\x03", 2, true), 1);
  // 80 is the greater one because bytes compare as unsigned.
  EXPECT_EQ(CompareKeyBytes("\x01\x80", "\x01\x02", 2), 1);
  EXPECT_EQ(CompareKeyBytes("ab", "ab", 2, true), 0);

  std::vector<std::uint8_t> key(300, 7), other = key, zeros(300, 0);
  EXPECT_EQ(CountSharedPrefix(key.data(), other.data(), 300), 254);
  EXPECT_EQ(CountTrailingZeros(&zeros[299], 300), 254);
  // One differing byte moves through the first 30 places. Both counts must stop right before it,
  // and also at a `count` that ends there.
  for (int i = 0; i < 30; ++i) {
    const auto at = static_cast<std::size_t>(i);
    other[at] = 8;
    EXPECT_EQ(CountSharedPrefix(key.data(), other.data(), 30), i);
    EXPECT_EQ(CountSharedPrefix(key.data(), other.data(), i), i);
    other[at] = 7;
    zeros[299 - at] = 1;
    EXPECT_EQ(CountTrailingZeros(&zeros[299], 30), i);
    EXPECT_EQ(CountTrailingZeros(&zeros[299], i), i);
    zeros[299 - at] = 0;
  }
}

}  // namespace
