/*
 * Tests the matcher through TwwPictureValidator in three ways: rows of masks and texts with the
 * expected answer, malformed masks beside similar ones that are well-formed, and pseudo-random
 * pairs. Since Picture changes the text that it gets, the rows check the text as well as the
 * result.
 */
#include "controls/services/picture_mask.h"

#include <gtest/gtest.h>

namespace {

struct TCase {
  const char *Mask, *Typed;
  TPictureMatchResult Result;
  const char* Text;  // afterwards
  bool Fill = false;
};

TEST(PictureMask, Texts) {
  const TCase cases[] = {
      {"###", "12", pmrIncomplete, "12"},
      {"###", "123", pmrComplete, "123"},
      {"###", "1234", pmrError, "1234"},
      {"###", "12a", pmrError, "12a"},
      {"###", "", pmrEmpty, ""},
      {"&&&", "ab", pmrIncomplete, "AB"},
      {"&*?", "anna", pmrComplete, "Anna"},
      {"~~", "AB", pmrComplete, "ab"},
      {"!@", "x1", pmrComplete, "X1"},
      {"&?", "\xE9\xE8", pmrComplete, "\xC9\xE8"},  // accented letters
      {"?", "\x80", pmrError, "\x80"},

      // Characters of the mask
      {"###-####", "555", pmrIncomplete, "555-", true},
      {"###-####", "555", pmrIncomplete, "555"},
      {"#;#", "1#", pmrComplete, "1#"},
      {"#;#", "12", pmrError, "12"},
      {"#;#", "1", pmrComplete, "1#", true},
      {"##:##", "12 ", pmrIncomplete, "12:"},
      {"##:##", "12 3", pmrError, "12 3"},
      {"aX", "Ax", pmrComplete, "aX"},
      {"#*", "1", pmrSyntax, "1"},
      {"#;*", "1*", pmrComplete, "1*"},

      // Optional parts and repetitions
      {"#[#]", "1", pmrComplete, "1"},
      {"[#]#", "1", pmrIncomplete, "1"},
      {"#[#]-#", "1", pmrIncomplete, "1", true},
      {"*#", "12345", pmrComplete, "12345"},
      {"*#", "12a", pmrError, "12a"},
      {"*3#", "12", pmrIncomplete, "12"},
      {"*3#", "123", pmrComplete, "123"},
      {"*3[#]", "1", pmrComplete, "1"},
      {"#*10[#]", "1", pmrComplete, "1"},
      {"*#[.#[#]]", "12.5", pmrComplete, "12.5"},
      {"*#[.#[#]]", "12.", pmrIncomplete, "12."},
      {"*#[.#[#]]", "12.505", pmrError, "12.505"},
      {"*{&*?[ ]}", "anna lisa", pmrComplete, "Anna Lisa"},

      // Alternatives
      {"{Yes,No}", "n", pmrIncomplete, "N"},
      {"{Yes,No}", "no", pmrComplete, "No"},
      {"{Yes,No}", "x", pmrError, "x"},
      {"##,&&", "ab", pmrComplete, "AB"},
      {"{ab,abc}", "abc", pmrError, "abc"},
      {"A{[#],x}", "A", pmrComplete, "A"},
      {"A{[#]x,y}", "A", pmrIncomplete, "A"},
  };
  for (const TCase& c : cases) {
    // Each row needs its own copy, as Picture writes into it: "12 " becomes "12:" under "##:##".
    std::string text = c.Typed;
    EXPECT_EQ(TwwPictureValidator(c.Mask).Picture(text, c.Fill), c.Result) << c.Mask << " with " << c.Typed;
    EXPECT_EQ(text, c.Text) << c.Mask << " with " << c.Typed;
  }
}

TEST(PictureMask, MalformedMasks) {
  // These end in ";", have nothing to repeat behind "*", or have brackets that do not pair up in
  // order; an empty mask is refused too.
  for (const char* mask : {"", "#;", "#;;", "#*", "[#", "#]", "{#", "#][", "[{#]}", "#*3", "[*]", "{#,*}"}) {
    const TwwPictureValidator validator(mask);
    EXPECT_FALSE(validator.Valid()) << mask;
    std::string text = "1]2";
    EXPECT_EQ(validator.Picture(text, true), pmrSyntax) << mask;
    // A malformed mask does not stop the typing, though no text is valid by it.
    EXPECT_TRUE(validator.IsValidInput(text)) << mask;
    EXPECT_FALSE(validator.IsValid(text)) << mask;
  }
  for (const char* mask : {"#;*", ";]", "*;]", "**#", "[#]{#}"}) EXPECT_TRUE(TwwPictureValidator(mask).Valid()) << mask;
}

// Whatever the mask and the text are, there is an answer: nothing is read beyond either, and no loop is endless.
TEST(PictureMask, AnyMaskAnswers) {
  const std::string characters = "#&*[]{},;3 a";
  unsigned seed = 1;
  // Unsigned overflow wraps, so the fixed seed gives the same cases in each run. The division
  // takes the upper bits, as the lower ones of such a generator repeat soon.
  const auto pick = [&](unsigned count) { return (seed = seed * 1103515245 + 12345) / 65536 % count; };
  int valid = 0;
  for (int i = 0; i < 200'000; ++i) {
    std::string mask, text;
    // Up to eight characters; 12 is the length of `characters`, and the two have to change
    // together.
    for (unsigned n = pick(9); n > 0; --n) mask += characters[pick(12)];
    for (unsigned n = pick(5); n > 0; --n) text += "1a ]"[pick(4)];
    const TwwPictureValidator validator(mask);
    valid += validator.Valid();
    const TPictureMatchResult result = validator.Picture(text, true);
    // A mask that passed the check must not end in TBadMask, which Picture would answer with
    // pmrSyntax.
    ASSERT_EQ(result == pmrSyntax, !validator.Valid()) << mask << " with " << text;
    // Rests on the order of the enumerators: the two results that Picture replaces come behind
    // pmrSyntax.
    ASSERT_LE(result, pmrSyntax);
  }
  // With too few well-formed masks the loop would test little more than the syntax check.
  EXPECT_GT(valid, 10'000);
}

}  // namespace
