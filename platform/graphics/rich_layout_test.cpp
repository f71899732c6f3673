#include "platform/graphics/rich_layout.h"

#include <gtest/gtest.h>

#include "platform/graphics/rtf.h"
#include "platform/graphics/rtf_testing.h"

namespace {

// Every character is 10 pixels, or 150 twips, wide and 20 high.
class RichLayout : public testing::Test {
 protected:
  RichLayout() { SetTextMeasurer(&measurer_); }
  ~RichLayout() override { SetTextMeasurer(nullptr); }
  static TRichLayout Of(const std::string& body, int width) {
    return TRichLayout(ReadRtf("{\\rtf1 " + body + "}"), width);
  }
  TFixedMeasurer measurer_{10, 20};
};

std::vector<int> Starts(const TRichLayout& layout) {
  std::vector<int> starts;
  for (int line = 0; line < layout.LineCount(); ++line) starts.push_back(layout.LineStart(line));
  return starts;
}

}  // namespace

TEST_F(RichLayout, BreaksLines) {
  const std::pair<const char*, std::vector<int>> cases[] = {{"", {0}},
                                                            {"aaaa bbbbb   cc", {0, 13}},
                                                            {"aaaa bb{\\b bb}bbb", {0, 5}},
                                                            {"aaaaaaaaaaaa", {0, 10}},
                                                            {"aaaaaa-bbbbbb", {0, 7}},
                                                            {"aa bbbb\\~bbbb", {0, 3}},
                                                            {"a\\line\\par\\par b", {0, 2, 3, 4}},
                                                            {"\\li300\\ri300 aaa bbb", {0, 4}}};
  for (const auto& [body, starts] : cases) EXPECT_EQ(Starts(Of(body, 100)), starts) << body;
}

TEST_F(RichLayout, PlacesCharacters) {
  const struct {
    const char* Body;
    int Position, Left, Top;
  } cases[] = {{"\\qc abcd", 0, 80, 0},
               {"\\qr abcd", 0, 160, 0},
               {"\\qj aaaaa bbbbb ccccccccccc", 10, 190, 0},
               {"\\qj aaaaa bbbbb", 10, 100, 0},
               {"\\li450\\fi-300 a\\line b", 0, 10, 0},
               {"\\li450\\fi-300 a\\line b", 2, 30, 20},
               {"\\li900\\fi-900 a\\tab b", 2, 60, 0},
               {"{\\*\\pn\\pnlvlblt}\\li750\\fi-600 a", 0, 50, 0},
               {"a\\tab b", 2, 48, 0},
               {"\\li300\\tx1500 a\\line b\\tab c", 4, 100, 20},
               {"\\tqr\\tx1500 a\\tab bcd", 2, 70, 0},
               {"\\tqr\\tx1500 a\\tab bcd\\line efgh", 2, 70, 0},
               {"\\tqc\\tx1500 a\\tab bc", 2, 90, 0},
               {"\\sb150\\sa300 a\\par b", 2, 0, 60},
               {"\\sl480\\slmult1 a\\line b", 2, 0, 40},
               {"\\sl-450 a\\line b", 2, 0, 40}};
  for (const auto& one : cases) {
    const TRichLayout layout = Of(one.Body, 200);
    EXPECT_EQ(layout.CharRect(one.Position), TRect::Of(one.Left, one.Top, 10, 20)) << one.Body;
    EXPECT_EQ(layout.CharAt({one.Left + 9, one.Top + 5}), one.Position) << one.Body;
    EXPECT_EQ(layout.PositionAt(layout.LineAt(one.Top), one.Left + 6), one.Position + 1) << one.Body;
  }
}

TEST_F(RichLayout, WordsThatAreReadFromTheRightChangePlaces) {
  const TRichLayout layout(RichTextOf(u"a \u05D0\u05D1 \u05D2\u05D3 b"), 400);
  EXPECT_GT(layout.CharRect(2).Left, layout.CharRect(3).Left);
  EXPECT_GT(layout.CharRect(3).Left, layout.CharRect(5).Left);
  EXPECT_GT(layout.CharRect(8).Left, layout.CharRect(2).Left);
}

TEST_F(RichLayout, PagesHoldEveryLineOnceAndWhole) {
  TRichLayout layout = Of("a\\par b\\par c\\par{\\pict\\picwgoal3000\\pichgoal30000}\\par d\\par\\par", 100);
  layout.SetMaxPictureHeight(50);
  std::vector<int> pages;
  for (int at = 0; at <= layout.Document().Length(); at = layout.FormatRange(nullptr, {0, 0, 100, 50}, at))
    pages.push_back(at);
  EXPECT_EQ(pages, (std::vector{0, 4, 6, 8}));
  EXPECT_LE(layout.LineTop(4) - layout.LineTop(3), 50);
  EXPECT_EQ(layout.LinesFitting(0, 19), 0);
  EXPECT_EQ(layout.LinesFitting(0, 40), 2);
}

TEST_F(RichLayout, DrawsOnlyTheLinesAskedFor) {
  const TRichLayout layout = Of("{\\colortbl;\\red255;\\blue255;\\green255;}\\cb1 .\\par\\cb2 .\\par\\cb3 .", 100);
  TBitmap page(20, 70);
  layout.Draw(*page.Canvas(), {5, 25}, 1, 1);
  for (int y : {24, 25, 44, 45}) EXPECT_EQ(page.Pixel(14, y), y == 25 || y == 44 ? clBlue : clWhite) << y;
}

TEST_F(RichLayout, ChangesGiveWhatAFreshLayoutGivesAndCanBeTakenBack) {
  std::mt19937 random(7);
  for (const std::string& sample : RtfSamples()) {
    const TRichDocument source(ReadRtf(sample));
    TRichLayout layout(source.Text(), 150);
    for (int round = 0; round < 15; ++round) {
      const TRichText before = layout.Document().Text();
      const int start = static_cast<int>(random() % (layout.Document().Length() + 1));
      const int length = static_cast<int>(random() % 3 * (random() % 30));
      const TRichText removed = layout.Document().Extract(start, length);
      const TRichText put =
          source.Extract(static_cast<int>(random() % source.Length()), static_cast<int>(random() % 40));
      layout.Splice(start, length, put);
      const TRichLayout fresh(layout.Document().Text(), 150);
      ASSERT_EQ(Starts(layout), Starts(fresh));
      ASSERT_EQ(layout.Height(), fresh.Height());
      ASSERT_TRUE(layout.Document().Characters() == fresh.Document().Characters());
      if (round % 2) continue;
      layout.Splice(start, LengthOf(put), removed);
      ASSERT_TRUE(layout.Document().Text() == before);
    }
  }
}

TEST(RichDocument, StepsOverWholeCharacters) {
  const std::u16string_view characters[] = {u"a",
                                            u"e\u0301",
                                            u"\U0001F434",
                                            u"\U0001F3C7\U0001F3FD",
                                            u"\n",
                                            u"\u2764\uFE0F",
                                            u"\U0001F469\u200D\U0001F33E",
                                            u"\U0001F1F5\U0001F1F1",
                                            u"\U0001F1EC\U0001F1F7"};
  std::u16string all;
  for (auto one : characters) all += one;
  const TRichDocument document(RichTextOf(all));
  int at = 0;
  for (auto one : characters) {
    const int end = at + static_cast<int>(one.size());
    EXPECT_EQ(document.NextChar(at), end);
    EXPECT_EQ(document.PreviousChar(end), at);
    at = end;
  }
}

TEST(RichDocument, Finds) {
  const TRichDocument document(RichTextOf(u"Stars, \u017Brebi\u0119, Star's star"));
  const TTextRange all{0, document.Length()};
  EXPECT_EQ(document.Find(u"star", all, {}), 0);
  EXPECT_EQ(document.Find(u"star", all, {soWholeWord}), 15);
  EXPECT_EQ(document.Find(u"star", all, {soMatchCase}), 22);
  EXPECT_EQ(document.Find(u"star", {0, 25}, {soBackward}), 15);
  EXPECT_EQ(document.Find(u"\u017CREBI\u0118", all, {}), 7);
  EXPECT_EQ(document.Find(u"rebi", all, {soWholeWord}), std::nullopt);
  const TRichDocument pasted(RichTextOf(u"Betty\u2019s foal: 16\u00A0hands \u2013 re\u2011read"));
  EXPECT_EQ(pasted.Find(u"betty's", {0, pasted.Length()}, {}), 0);
  EXPECT_EQ(pasted.Find(u"Betty", {0, pasted.Length()}, {soWholeWord}), 0);
  EXPECT_EQ(pasted.Find(u"16 hands", {0, pasted.Length()}, {soMatchCase}), 14);
  EXPECT_EQ(pasted.Find(u"- re-read", {0, pasted.Length()}, {}), 23);
}
