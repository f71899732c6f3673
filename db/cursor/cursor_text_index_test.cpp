/*
 * Checks the full-text index from outside and inside: which words it has after records change,
 * what searches find, and how its parameters survive closing, shrinking and damage. Each test
 * starts with a newly created table "Notes", whose field 3 is the name and field 5 the text, a
 * blob. Some tests open reading or writing scopes themselves to look at keys or alter pages
 * directly.
 */
#include "db/cursor/notes_testing.h"

namespace {

class FullText : public TNotesTest {
 protected:
  void SetUp() override { Create(Notes(), "Notes"); }

  // Those that the index has for a field, in capitals.
  static std::vector<std::string> Words(TLocalCursor& cursor, int field_no) {
    // The reading scope and the selected index must last as long as the page is looked at, since
    // the keys are read in place.
    const TLocalCursor::TReading reading(cursor);
    const TLocalCursor::TOtherIndex selected(cursor, TextIndex);
    TKeyBuffer low, high;
    cursor.SetMinKey(low.data());
    cursor.SetMaxKey(high.data());
    std::vector<std::string> words;
    // Looks at one leaf only, the one where the lowest key belongs, which is enough for the few
    // words of these tests.
    const auto at = cursor.Table().Index().FindLeaf(cursor, [&](const TPage& page, int& entry, int& position) {
      page.FindFirstPos(cursor, low.data(), entry, position);
    });
    for (int entry = 1; at && entry <= at.Page->GetEntryCount(); ++entry) {
      const std::uint8_t* key = at.Page->GetKey(entry);
      // The leaf has the words of all fields in key order. Byte 2 is the low byte of the field
      // number, and the zeros behind a word end the string.
      if (key[2] == field_no) words.emplace_back(reinterpret_cast<const char*>(key + 3));
    }
    return words;
  }
  using TWords = std::vector<std::string>;
};

// How texts fall into words is read when it is first needed, perhaps just after another program has changed the table.
TEST_F(FullText, ReadingItsParametersMovesNobody) {
  const auto notes = Open("Notes");
  // Stores a page of parameters, so that the reader below really has to read one.
  notes->WriteTextIndexParams();
  for (const int number : {1, 2, 3}) AppendNote(*notes, number, "Note " + std::to_string(number));
  TDataSession other_session;
  TLocalCursor reader(other_session.OpenDatabase("", folder.Path));
  reader.SetTableName("Notes");
  reader.OpenCursor();
  AppendNote(*notes, 4, "Note 4");
  // The reader has not moved since it was opened, and the other session has just added a record.
  // Loading the parameters must not make it take in that change under the wrong index, so all four
  // notes still follow.
  reader.GetTextIndexParams();
  EXPECT_EQ(Rest(reader), (std::vector<int>{1, 2, 3, 4}));
  EXPECT_EQ(Numbers(reader), (std::vector<int>{1, 2, 3, 4}));
}

TEST_F(FullText, FollowsTheRecords) {
  const auto notes = Open("Notes");
  TTestRow row(*notes);
  row.Set("Number", 1).Set("Name", "the horse and a horse");
  Write(*notes, row, "Text", "A red saddle, the red one.");
  notes->AppendRecord(row.Data(), true);
  // The repeated word has one key, and the stop words have none.
  EXPECT_EQ(Words(*notes, 3), TWords{"HORSE"});
  EXPECT_EQ(Words(*notes, 5), (TWords{"ONE", "RED", "SADDLE"}));

  notes->GetCurrentRecord(row.Data(), true);
  row.Set("Name", "grey horse");
  // The text is neither changed nor given a new identity, so its three words must stay although
  // the blob was not written.
  notes->ModifyRecord(row.Data(), true, true);
  EXPECT_EQ(Words(*notes, 3), (TWords{"GREY", "HORSE"}));
  EXPECT_EQ(Words(*notes, 5), (TWords{"ONE", "RED", "SADDLE"}));

  notes->GetCurrentRecord(row.Data(), true);
  Write(*notes, row, "Text", "A blue saddle");
  notes->ModifyRecord(row.Data(), true, true);
  EXPECT_EQ(Words(*notes, 5), (TWords{"BLUE", "SADDLE"}));

  EXPECT_TRUE(notes->VerifyRecordTextWords(row.Data()));
  {
    TLocalCursor::TWriting writing(*notes);
    notes->DeleteRecordTextWords(row.Data());  // of the name; the text is not open
    writing.Flush(1, {});
  }
  // One missing word is enough, though those of the text are still there.
  EXPECT_FALSE(notes->VerifyRecordTextWords(row.Data()));
  {
    TLocalCursor::TWriting writing(*notes);
    Write(*notes, row, "Text", "");  // is never saved
    // Empties the index, so that the words found below can only come from the rebuild. The unsaved
    // text is dropped and the record fetched again before that, to show that the saved text is
    // what gets indexed.
    notes->Table().Index().SetRootPageNo(TextIndex, 0);
    notes->FreeAllBlobs(false);
    notes->GetCurrentRecord(row.Data(), false);
    notes->AddRecordTextWordsFromFile(row.Data());
    writing.Flush(1, {});
  }
  EXPECT_EQ(Words(*notes, 3), (TWords{"GREY", "HORSE"}));
  EXPECT_EQ(Words(*notes, 5), (TWords{"BLUE", "SADDLE"}));

  notes->DeleteRecord(row.Data(), true);
  EXPECT_EQ(Words(*notes, 3), TWords());
  EXPECT_EQ(Words(*notes, 5), TWords());
}

TEST_F(FullText, IsSearched) {
  const auto notes = Open("Notes");
  const char* text = "The horse, a Horse and the theory of hay";
  // TextSearch wants every word, while TextOccurs adds up the hits of each, so "horse cat" is not
  // found but counts 2. A star matches beginnings: "the*" counts The, the and theory. "and*"
  // counts 1 but is not found, since its only match is a stop word.
  const std::vector<std::tuple<const char*, bool, int>> cases = {
      {"horse", true, 2},     {"HAY horse", true, 3}, {"horse cat", false, 2}, {"hor*", true, 2},
      {"hor* cat", false, 2}, {"the", false, 0},      {"the horse", true, 2},  {"the*", true, 3},
      {"and*", false, 1},     {"", true, 0},          {"hors", false, 0}};
  for (const auto& [words, found, count] : cases) {
    EXPECT_EQ(notes->TextSearch(words, text), found) << words;
    EXPECT_EQ(notes->TextOccurs(words, text), count) << words;
  }
}

TEST_F(FullText, KeepsItsParametersWithTheTable) {
  TTextIndexParams params = GetDefaultTextIndexParams(0, 0);
  EXPECT_EQ(Open("Notes")->GetTextIndexParams().StopWords.Count(), 22);

  // Words of lengths that fill pages to the last byte or not quite; then a list that needs fewer pages.
  for (const int count : {2000, 3, 0}) {
    params.StopWords.Clear();
    for (int i = 0; i < count; ++i) params.StopWords.Add(std::to_string(100'000 + i) + std::string(i % 60, 'x'));
    params.SpaceChars = StrToCharSet(" ;");
    auto notes = Open("Notes");
    notes->SetTextIndexParams(params);
    // No write is called here: closing the cursor has to store the changed parameters.
    notes->CloseCursor();
    notes = Open("Notes");
    const TTextIndexParams& read = notes->GetTextIndexParams();
    EXPECT_TRUE(SameStringLists(0, 0, &read.StopWords, &params.StopWords));
    EXPECT_EQ(read.SpaceChars, params.SpaceChars);
    EXPECT_EQ(read.IncludeChars, params.IncludeChars);
  }
}

TEST_F(FullText, RefusesDamagedParameters) {
  auto notes = Open("Notes");
  notes->SetTextIndexParams(GetDefaultTextIndexParams(0, 0));
  notes->CloseCursor();
  // Opens a new cursor each time, because one that has loaded its parameters would not read the
  // page again.
  const auto damage = [&](int at, int value) {
    notes = Open("Notes");
    TLocalCursor::TWriting writing(*notes);
    {
      // This block lets go of the page and the selected index before the flush.
      const TLocalCursor::TOtherIndex selected(*notes, TextIndex);
      TPagePin page;
      bool retry = false;
      ASSERT_TRUE(notes->Table().Index().GetDataRootPage(*notes, page, retry));
      Store<std::int32_t>(page->ChangeData() + at, value);
    }
    writing.Flush(0, {});
  };
  // The count is the first item, at byte 0. A negative one is refused at once; the huge one sends
  // the reader past the stored words until an item or the chain fails.
  for (const int count : {-1, 1'000'000}) {  // words
    damage(0, count);
    EXPECT_EQ(CodeOf([&] { notes->GetTextIndexParams(); }), ENGINE_INDEXCORRUPT);
  }
  // Puts the right count back, so that reading gets as far as the first length, at byte 4. There
  // -1 fails in take, and 256 and 5000 exceed MaxStopWord.
  damage(0, 22);
  for (const int length : {-1, 256, 5000}) {  // of the first word
    damage(4, length);
    EXPECT_EQ(CodeOf([&] { notes->GetTextIndexParams(); }), ENGINE_INDEXCORRUPT);
  }
}

}  // namespace
