#include "platform/core/strings.h"

#include <gtest/gtest.h>

#include "platform/core/text.h"

namespace {

TEST(Strings, NamesAndValues) {
  TStringList list;
  list.SetText("a=1\nno\rB=2=3\r\n\r\na=4");
  EXPECT_EQ(list.Count(), 5);
  EXPECT_EQ(list.Value("A"), "1");
  EXPECT_EQ(list.Value("b"), "2=3");
  EXPECT_EQ(list.Name(1), "");
  list.SetValue("b", "");
  list.SetValue("c", "5");
  list.SetValue("a", "6");
  EXPECT_EQ(list.CommaText(), "a=6,no,,a=4,c=5");
  EXPECT_THROW(list[5], EStringListError);
  EXPECT_THROW(list.Insert(-1, ""), EStringListError);
}

TEST(Strings, DelimitedTextReadsBack) {
  const std::vector<std::string> lists[] = {{}, {""}, {"", ""}, {"a", "b c", "say \"x\"", "1,2", ""}, {"\r\n", " "}};
  for (const auto& lines : lists) {
    for (char delimiter : {',', ';', '\t'}) {
      TStringList list, copy;
      for (const std::string& line : lines) list.Add(line);
      copy.SetDelimitedText(list.DelimitedText(delimiter), delimiter);
      EXPECT_TRUE(copy.Equals(list)) << list.DelimitedText(delimiter);
    }
  }
  TStringList list;
  list.SetCommaText("one two , \"three four\"");
  EXPECT_EQ(list.Text(), "one\r\ntwo\r\nthree four\r\n");
}

TEST(Strings, SortedListsKeepTheirOrder) {
  TStringList list;
  TObject object;
  for (const char* text : {"pear", "Apple", "fig"}) list.Add(text, &object);
  list.SetSorted(true);
  EXPECT_EQ(list.Add("Fig"), 1);
  EXPECT_EQ(list.Add("cherry"), 1);
  EXPECT_EQ(list.CommaText(), "Apple,cherry,fig,pear");
  EXPECT_EQ(list.Object(0), &object);
  EXPECT_EQ(list.IndexOf("PEAR"), 3);
  list.SetDuplicates(dupError);
  EXPECT_THROW(list.Add("FIG"), EStringListError);
  list.SetDuplicates(dupAccept);
  EXPECT_EQ(list.Add("FIG"), 2);
  EXPECT_THROW(list.Insert(0, "x"), EStringListError);
  EXPECT_THROW(list.Put(0, "x"), EStringListError);

  struct TByLength : TStringList {
    int CompareStrings(std::string_view a, std::string_view b) const override {
      return static_cast<int>(a.size()) - static_cast<int>(b.size());
    }
  } lengths;
  lengths.SetSorted(true);
  lengths.Add("ccc"), lengths.Add("a"), lengths.Add("bb");
  EXPECT_EQ(lengths.CommaText(), "a,bb,ccc");
}

TEST(Strings, AGroupOfChangesIsToldOnce) {
  TStringList list;
  std::string log;
  list.OnChanging = [&](TObject*) { log += "before "; };
  list.OnChange = [&](TObject*) { log += std::to_string(list.Count()) + " "; };
  list.Add("a");
  {
    TStringsUpdate update(list);
    list.Add("b"), list.SetText("x\ny\nz");
  }
  EXPECT_EQ(log, "before 1 before 3 ");
  EXPECT_THROW(
      {
        TStringsUpdate update(list);
        throw EAbort("");
      },
      EAbort);
  EXPECT_FALSE(list.Updating());
}

// A control's lines need only the functions that say where they are.
TEST(Strings, LinesMayLiveElsewhere) {
  struct TUpper : TStrings {
    std::vector<std::string> own;
    int Count() const override { return static_cast<int>(own.size()); }
    const std::string& Get(int index) const override { return own.at(static_cast<std::size_t>(index)); }
    TObject* Object(int) const override { return nullptr; }
    void Put(int index, const std::string& text) override { own.at(static_cast<std::size_t>(index)) = UpperCase(text); }
    void PutObject(int, TObject*) override {}
    void Insert(int index, const std::string& text, TObject*) override {
      own.insert(own.begin() + index, UpperCase(text));
    }
    void Delete(int index) override { own.erase(own.begin() + index); }
    void Clear() override { own.clear(); }
  } lines;
  lines.SetCommaText("a,b,c=1");
  lines.Move(0, 2);
  lines.Exchange(0, 1);
  EXPECT_EQ(lines.CommaText(), "C=1,B,A");
  EXPECT_EQ(lines.Value("c"), "1");
  TStringList copy;
  copy.Assign(lines);
  EXPECT_TRUE(copy.Equals(lines));
}

}  // namespace
