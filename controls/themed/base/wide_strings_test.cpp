/*
 * Holds both wide string lists to one contract: the typed tests run once for each class, and what
 * only one of them does has a test of its own. The tests change a list and then compare its texts,
 * its objects or a log that its events wrote. The stream tests go round: save, set the position
 * back to the start, load, compare. At the end a string pool takes its texts through the written
 * and the binary form of a description.
 */
#include "controls/themed/base/wide_strings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "controls/themed/base/string_pool.h"
#include "platform/core/description.h"
#include "platform/core/stream.h"

using namespace std::string_literals;

namespace {

template <class T>
struct WideStrings : testing::Test {
  T list;
};
using TBothLists = testing::Types<TElWideStringList, TElWideStringArray>;
TYPED_TEST_SUITE(WideStrings, TBothLists);

TEST(WideStringArray, ADescendantCanFireTheEventsWithinAnUpdate) {
  struct TTelling : TElWideStringArray {
    void TriggerChanging() override { log += '(', TElWideStringArray::TriggerChanging(); }
    void TriggerChange() override { TElWideStringArray::TriggerChange(), log += ')'; }
    std::string log;
  } array;
  // One handler serves both events and logs the count, so "(01)" means no text before the change
  // and one after it. A wrong sender would log "?".
  array.OnChanging =
      array.OnChange = [&](TObject* sender) { array.log += sender == &array ? std::to_string(array.Count()) : "?"; };
  array.Add(u"a");
  EXPECT_EQ(std::exchange(array.log, {}), "(01)");
  array.BeginUpdate();
  array.log.clear();
  // Within the update Add itself logs nothing. The two direct calls log "(2" and "2)", since "b"
  // is in the list by then.
  array.Add(u"b"), array.TriggerChanging(), array.TriggerChange();
  EXPECT_EQ(array.log, "(22)");
  array.EndUpdate();
}

TYPED_TEST(WideStrings, TextsKeepTheirObjects) {
  auto& list = this->list;
  // CR LF is one line end, but LF CR is two, so this gives five texts: "A=0", "", "a=1=2", "" and
  // "b". The CR LF at the end opens no sixth.
  list.SetTextStr(u"A=0\r\n\ra=1=2\n\rb\r\n");
  EXPECT_EQ(list.GetTextStr(), u"A=0\r\n\r\na=1=2\r\n\r\nb\r\n");
  EXPECT_TRUE(list.Values(u"a") == u"1=2" && list.IndexOfName(u"a=1") == -1 && list.IndexOf(u"B") == -1);
  list.PutObject(4, &list);
  // The object goes with its text from place 4 to 0 and then to 1, and Put changes the text but
  // leaves the object.
  list.Move(4, 0), list.Exchange(0, 1), list.Put(1, u"c");
  // A move that fails must not lose the text it was to take away: the next line still finds five
  // texts and the object at place 1.
  EXPECT_ANY_THROW(list.Move(1, 9));
  EXPECT_TRUE(list.Count() == 5 && list[1] == u"c" && list.IndexOfObject(&list) == 1);

  TStringList narrow;
  narrow.Assign(list);
  TypeParam back;
  back.Assign(narrow);
  EXPECT_TRUE(back.Equals(list) && back.GetObject(1) == &list);
  TStringList unsorted;
  unsorted.Add("b", &narrow), unsorted.Add("a", &unsorted);
  back.SetSorted(true), back.Assign(unsorted);
  EXPECT_TRUE(back[0] == u"a" && back.GetObject(0) == &unsorted && back.GetObject(1) == &narrow);
  // Omega is not in Windows-1252, so the narrow list cannot take it.
  list.Add(u"\u03A9");
  EXPECT_THROW(narrow.Assign(list), EConvertError);
  EXPECT_THROW(list.Get(-1), EStringListError);
}

TYPED_TEST(WideStrings, SortByUnitsAndFollowTheRuleForDuplicates) {
  auto& list = this->list;
  std::mt19937 random(1);
  std::vector<std::u16string> texts;
  // Lengths of 0 to 2 and four letters make at most nine different texts, so sorting meets many
  // equal ones. The list is not sorted yet, so dupIgnore drops none of them.
  for (int i = 0; i < 200; ++i) list.Add(texts.emplace_back(random() % 3, u"aBb\u20AC"[random() % 4]));
  list.SetSorted(true);
  std::ranges::sort(texts);
  for (int i = 0; i < 200; ++i) ASSERT_EQ(list[i], texts[i]);
  EXPECT_TRUE(list[list.Add(u"b")] == u"b" && list.Count() == 200);
  list.Duplicates = dupAccept;
  // An accepted duplicate goes before its equals: its place is that of the first "b" in the sorted
  // texts.
  EXPECT_EQ(list.Add(u"b"), std::ranges::find(texts, u"b") - texts.begin());
  EXPECT_TRUE(list.Count() == 201 && list.IndexOf(u"c") == -1);
  list.Duplicates = dupError;
  EXPECT_THROW(list.Add(u"b"), EStringListError);
  EXPECT_THROW(list.Insert(0, u"x"), EStringListError);
  EXPECT_THROW(list.Put(0, u"x"), EStringListError);
}

TYPED_TEST(WideStrings, TellEveryChangeAndAnUpdateOnce) {
  auto& list = this->list;
  std::string log;
  list.OnChanging = [&](TObject*) { log += "<" + std::to_string(list.Count()); };
  list.OnChange = [&](TObject*) { log += std::to_string(list.Count()) + ">"; };
  // Clearing an empty list tells nothing. Setting the text clears and adds three, yet is told as
  // one change, "<13>".
  list.Clear(), list.Add(u"a"), list.SetTextStr(u"a\nb\nc"), list.Delete(0), list.Clear();
  EXPECT_EQ(log, "<01><13><32><20>");
}

TYPED_TEST(WideStrings, StreamsLoseNoCharacter) {
  auto& list = this->list;
  // The bytes are big-endian "A", little-endian omega with an odd byte left over that is dropped,
  // the euro sign of Windows-1252, and nothing at all.
  const std::pair<std::string, std::u16string> files[] = {
      {"\xFE\xFF\0A"s, u"A\r\n"}, {"\xFF\xFE\xA9\3x", u"\u03A9\r\n"}, {"\x80", u"\u20AC\r\n"}, {"", u""}};
  for (const auto& [bytes, text] : files) {
    TMemoryStream stream(bytes), saved;
    list.LoadFromStream(stream);
    list.SaveToStream(saved);
    EXPECT_EQ(saved.Bytes().starts_with("\xFF\xFE"), text.starts_with(u'\u03A9'));
    saved.SetPosition(0);
    list.LoadFromStream(saved);
    EXPECT_EQ(list.GetTextStr(), text);
  }
  // Saved as Windows-1252 these letters would be the bytes FF FE or FE FF, and loading would read
  // the rest as UTF-16.
  for (const std::u16string text : {u"\u00FF\u00FEa\r\n", u"\u00FE\u00FFa\r\n"}) {
    TMemoryStream saved;
    list.SetTextStr(text), list.SaveToStream(saved);
    saved.SetPosition(0), list.LoadFromStream(saved);
    EXPECT_EQ(list.GetTextStr(), text) << "letters that would be taken for the mark of a wide file";
  }
  list.Clear();
  list.SaveUnicode = true;
  TMemoryStream stream;
  list.SaveToStream(stream);
  stream.SetPosition(0);
  list.LoadFromStream(stream);
  // The empty list saved only the mark, and with SaveUnicode still set the mark comes back as a
  // text.
  EXPECT_EQ(list[0], u"\xFEFF");
}

TEST(WideStringList, SurvivesAComparisonThatContradictsItself) {
  TElWideStringList list;
  list.SetTextStr(u"a\nb\nc\nd\ne");
  EXPECT_EQ(list.Capacity(), 8);
  list.CustomSort([](TElWideStringList& all, int a, int b) { return all[b].compare(all[a]); });
  EXPECT_EQ(list[0] + list[4], u"ea");
  // With answers like these no order is right, so only an end to the sorting and five remaining
  // texts are asked for.
  list.CustomSort([](TElWideStringList&, int, int) { return -1; });
  list.CustomSort([](TElWideStringList&, int, int) { return 1; });
  EXPECT_EQ(list.Count(), 5);
}

TEST(WideStringArray, HasGapsAndAStreamFormOfItsOwn) {
  TElWideStringArray array, read;
  array.PutStringData(1, u"a", 7);
  array.Put(1, u"b");
  EXPECT_TRUE(array.Count() == 2 && array[0].empty() && array[9].empty() && array.Data(0) == 0);
  EXPECT_THROW(array.Insert(3, u"x"), EElArrayError);
  array.SetStoreAssociatedData(true);
  TMemoryStream stream;
  array.SaveToBinaryStream(stream);
  // The flag, the count 2, then for the gap a length of 0 and the number 0, then length 1, "b" in
  // two bytes and the number 7, which Put left alone.
  const std::string bytes = "\1\2\0\0\0\0\0\0\0\0\0\0\0\1\0\0\0b\0\7\0\0\0"s;
  EXPECT_EQ(stream.Bytes(), bytes);

  read.Add(u"z");
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    stream.SetBytes(bytes.substr(0, size));
    EXPECT_THROW(read.LoadFromBinaryStream(stream), EReadError) << size;
  }
  // A count and a length far beyond the nine bytes there must raise, too.
  stream.SetBytes("\0\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F"s);
  EXPECT_THROW(read.LoadFromBinaryStream(stream), EReadError);
  stream.SetBytes(bytes);
  read.LoadFromBinaryStream(stream);
  // "z" stands alone before the loaded texts, so none of the failed loads added anything. The
  // number 7 arrives although `read` never set the flag: the stream's own flag decides.
  EXPECT_TRUE(read.GetTextStr() == u"z\r\n\r\nb\r\n" && read.Data(2) == 7);
}

TEST(StringPool, TravelsInBothFormsOfADescription) {
  TElStringPool pool(nullptr), from_text(nullptr), from_stream(nullptr);
  ReadDescription(pool, R"(TElStringPool Tips Items.Strings=("one" "" "\u03A9"))");
  EXPECT_EQ(pool.Items().GetTextStr(), u"one\r\n\r\n\u03A9\r\n");
  ReadDescription(from_text, WriteDescription(pool));
  TMemoryStream stream;
  WriteComponent(stream, pool);
  stream.SetPosition(0);
  ReadComponent(stream, from_stream);
  EXPECT_TRUE(from_text.Items().Equals(pool.Items()) && from_stream.Items().Equals(pool.Items()));
  EXPECT_THROW(ReadDescription(pool, "TElStringPool Tips Items.Strings=3"), EReadError);
}

}  // namespace
