/*
 * Checks how a BLOB stream behaves while its record is read, edited, left, rolled back or changed
 * through another table. Each test starts with an open table whose record 1, Apollo, holds ten
 * characters in Notes, and uses a stream directly or the field's text. A stream made as a
 * temporary ends at its semicolon, which matters: its destructor marks the field as modified and
 * reports the change.
 */
#include "db/session/blob_stream.h"

#include "db/session/session_testing.h"

namespace {

class TBlobStreamTest : public TAnySessionTest {
 protected:
  TBlobStreamTest() : table(Open()) { Append(*table, 1, "Apollo", "0123456789"); }

  TBlobField& Notes() { return dynamic_cast<TBlobField&>(table->FieldByName("Notes")); }
  std::unique_ptr<TStream> Stream(TBlobStreamMode mode) { return table->CreateBlobStream(Notes(), mode); }

  TOwned<TEngineTable> table;
};
IN_EVERY_WAY(TBlobStreamTest);

TEST_P(TBlobStreamTest, ReadingEndsWithTheContents) {
  const auto stream = Stream(bmRead);
  char buffer[20];
  EXPECT_EQ(stream->Size(), 10);
  stream->SetPosition(7);
  // Three of the ten bytes lie behind position 7, so a larger request gets 3, and at the end 0
  // without an error.
  EXPECT_EQ(stream->Read(buffer, 20), 3);
  EXPECT_EQ(stream->Read(buffer, 20), 0);
  // The end is at 10, so 10 + 5 gives 15, which Seek allows; later 15 - 20 would be -5 and is held
  // at 0.
  EXPECT_EQ(stream->Seek(5, soEnd), 15);
  EXPECT_EQ(stream->Read(buffer, 20), 0);
  EXPECT_EQ(stream->Seek(-20, soCurrent), 0);
  EXPECT_EQ(stream->ReadRest(), "0123456789");
}

TEST_P(TBlobStreamTest, WritingNeedsAnEdit) {
  EXPECT_EQ(ErrorOf([&] { Stream(bmWrite); }), "Table is not in edit or insert mode.");
  table->Edit();
  // The constructor looks at the field before the dataset's state, and raises before it has
  // emptied anything, so the text is still whole after both refusals.
  Notes().SetReadOnly(true);
  EXPECT_EQ(ErrorOf([&] { Stream(bmReadWrite); }), "Field Notes cannot be modified.");
  Notes().SetReadOnly(false);
  table->Cancel();
  EXPECT_EQ(Notes().AsString(), "0123456789");
}

TEST_P(TBlobStreamTest, StreamsOfAnEditWorkOnTheSameContents) {
  int changes = 0;
  Notes().OnChange = [&](TField*) { ++changes; };
  table->Edit();
  Stream(bmWrite)->WriteAll("first");
  Stream(bmWrite)->WriteAll("second");
  {
    const auto stream = Stream(bmReadWrite);
    // "second" has 6 bytes, so writing at 8 leaves bytes 6 and 7 to be filled with zeros and makes
    // 9 in all. The expected string is given its length, or it would end at the first zero.
    stream->SetPosition(8);
    stream->WriteAll("!");
  }
  EXPECT_EQ(changes, 3);
  const std::string expected("second\0\0!", 9);
  EXPECT_EQ(Notes().AsString(), expected);
  EXPECT_EQ(Notes().OldValue(), "0123456789");
  table->Post();
  EXPECT_FALSE(Notes().Modified());
  table->Close();
  table->Open();
  EXPECT_EQ(Notes().AsString(), expected);

  table->Edit();
  // bmWrite truncates in the constructor and sets the modified flag there, so the destructor marks
  // the field even without a write.
  Stream(bmWrite);  // empties it, though nothing is written
  EXPECT_TRUE(Notes().IsNull());
  table->Cancel();
  EXPECT_EQ(Notes().AsString(), expected);
  table->Edit();
  Notes().Clear();
  table->Post();
  EXPECT_TRUE(Notes().IsNull());
}

// As a grid shows them.
TEST_P(TBlobStreamTest, OtherRowsCanBeReadWhileOneIsWritten) {
  Append(*table, 2, "Bella", "about Bella");
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  TDataLink link;
  source->SetDataSet(table.get());
  link.SetDataSource(source.get());
  link.SetBufferCount(2);
  const auto rows = [&] {
    std::string text;
    for (int row = 0; row < link.RecordCount(); ++row) {
      const TActiveRow reading(link, row);
      text += Notes().AsString() + '/';
    }
    return text;
  };
  table->First();
  table->Edit();
  Notes().SetAsString("about Apollo");
  EXPECT_EQ(rows(), "about Apollo/about Bella/");
  Notes().Clear();
  EXPECT_EQ(rows(), "/about Bella/");
  table->Post();
  EXPECT_EQ(rows(), "/about Bella/");
}

// Handles are few: 128 for a cursor.
TEST_P(TBlobStreamTest, NothingStaysOpen) {
  for (int i = 2; i < 300; ++i) {
    Append(*table, i, "Horse", "note " + std::to_string(i));
    EXPECT_EQ(Notes().AsString(), "note " + std::to_string(i));
    table->Edit();
    Notes().AsString();
    Notes().SetAsString("changed");
    // Odd numbers post and even ones cancel, so both ends of an edit have to give the handles
    // back. The last round, 299, posts, which leaves "changed".
    i % 2 ? table->Post() : table->Cancel();
  }
  EXPECT_EQ(Notes().AsString(), "changed");
}

TEST_P(TBlobStreamTest, ARecordThatOthersHaveChangedIsReadAgain) {
  const auto other = Open();
  other->Edit();
  other->FieldByName("Notes").SetAsString("new");
  other->Post();
  EXPECT_EQ(Notes().AsString(), "new");
  std::string contents;
  EXPECT_EQ(table->GetBlobFieldData(Notes().FieldNo(), contents), 3);
  EXPECT_EQ(contents.substr(0, 3), "new");
}

// A row that a control paints is the active one meanwhile.
TEST_P(TBlobStreamTest, ReadingMovesNobody) {
  for (int i = 2; i <= 6; ++i) Append(*table, i, "Horse " + std::to_string(i), "note " + std::to_string(i));
  table->FindKey({3});
  const auto other = Open();
  other->FindKey({3});
  other->Delete();
  int scrolled = 0;
  table->AfterScroll = [&](TDataSet*) { ++scrolled; };
  EXPECT_EQ(Notes().AsString(), "");  // not that of the next one
  std::string contents;
  EXPECT_EQ(table->GetBlobFieldData(Notes().FieldNo(), contents), 0);
  EXPECT_EQ(Number(*table), 3);
  EXPECT_EQ(scrolled, 0);
  EXPECT_EQ(CodeOf([&] { table->Edit(); }), ENGINE_KEYORRECDELETED);
  table->Next();
  EXPECT_EQ(Number(*table), 4);
  EXPECT_EQ(Notes().AsString(), "note 4");
}

// Its blocks lie behind the end of the file then.
TEST_P(TBlobStreamTest, AMemoThatWasRolledBackIsNoDamage) {
  database->StartTransaction();
  Append(*table, 2, "Berta", std::string(5000, 'b'));
  database->Rollback();
  EXPECT_EQ(Notes().AsString(), "");
  table->Refresh();
  EXPECT_EQ(Notes().AsString(), "0123456789");
}

// After a rollback the next BLOB gets the same place and number.
TEST_P(TBlobStreamTest, AMemoThatWasRolledBackIsNobodyElses) {
  // The rollback meets the table once browsing and once in a second edit of the same record. 2 +
  // edited gives the other record number 2, then 3, so the rounds do not collide.
  for (const bool edited : {false, true}) {
    SCOPED_TRACE(edited);
    database->StartTransaction();
    table->Edit();
    Notes().SetAsString(std::string(2000, 'b'));
    table->Post();
    if (edited) table->Edit();
    database->Rollback();
    const auto other = Open();
    Append(*other, 2 + edited, "Berta", std::string(2000, 'c'));
    EXPECT_EQ(Notes().AsString(), "0123456789");
    table->Cancel();
    table->Refresh();
  }
  // Nor does a record that was rolled back itself, and is still shown.
  database->StartTransaction();
  Append(*table, 7, "Carla", "Carla's");
  database->Rollback();
  Append(*Open(), 8, "Dora", "Dora's");
  EXPECT_NE(Notes().AsString(), "Dora's");
}

TEST_P(TBlobStreamTest, WhatIsRefusedLeavesTheOldText) {
  const auto write_too_much = [&] {
    const auto stream = Stream(bmWrite);
    // Ten bytes from INT32_MAX - 5 would end 5 past the largest int, so the engine refuses them.
    // By then the constructor has emptied the field, and Write has to restore it before it raises.
    stream->SetPosition(INT32_MAX - 5);
    EXPECT_EQ(CodeOf([&] { stream->WriteAll("0123456789"); }), ENGINE_INVALIDBLOBLEN);
  };
  table->Edit();
  // The edit had no contents open before this stream, so PutBack frees the BLOB and the text comes
  // from the table again. The later calls find "new" open, which the stream keeps in before_ and
  // writes back.
  write_too_much();
  EXPECT_EQ(Notes().AsString(), "0123456789");
  Notes().SetAsString("new");
  write_too_much();
  EXPECT_EQ(Notes().AsString(), "new");
  write_too_much();
  table->Post();
  EXPECT_EQ(Notes().AsString(), "new");
}

// Whatever takes the record away under a stream.
TEST_P(TBlobStreamTest, AStreamClosesWithItsRecord) {
  Append(*table, 2, "Berta", "other");
  // The order counts: the second way undoes the index that the first has set, and Delete comes
  // last because it removes the record that the others start from.
  const std::vector<std::function<void()>> ways = {
      [&] { table->SetIndexName("ByName"); },
      [&] { table->SetIndexName(""); },
      [&] { table->Next(); },
      [&] { table->Last(); },
      [&] { table->Close(), table->Open(); },
      [&] { table->Edit(), table->FieldByName("Fee").SetAsInteger(3), table->Post(); },
      [&] { table->Delete(); },
  };
  for (std::size_t way = 0; way < ways.size(); ++way) {
    SCOPED_TRACE(way);
    table->First();
    if (way == 1) table->FindKey({"Apollo"});
    auto stream = Stream(bmRead);
    char byte;
    EXPECT_EQ(stream->Read(&byte, 1), 1);
    ways[way]();
    EXPECT_EQ(stream->Read(&byte, 1), 0);
    EXPECT_EQ(stream->Size(), 0);
    stream.reset();
    // Ways 2, 3 and 6 leave Berta active; the others end on Apollo.
    EXPECT_EQ(Notes().AsString(), way == 2 || way == 3 || way == 6 ? "other" : "0123456789");
  }
}

TEST_P(TBlobStreamTest, AWritingStreamEndsWithTheEdit) {
  for (const bool post : {true, false}) {
    table->Edit();
    auto stream = Stream(bmWrite);
    stream->WriteAll("new");
    post ? table->First() : table->Cancel();  // a move posts it
    // The stream belongs to an edit that is over, so Write takes nothing and raises nothing. For
    // the same reason the destructor leaves the field unmarked.
    EXPECT_EQ(stream->Write("x", 1), 0);
    stream.reset();
    EXPECT_FALSE(table->Modified() || Notes().Modified());
    EXPECT_EQ(Notes().AsString(), "new");
  }
  // A row that the table gets anew while somebody reads it keeps its text for him.
  const auto reading = Stream(bmRead);
  // The stream reads through its own copy of the record buffer, and the record keeps its bookmark,
  // so a refresh does not close it.
  table->Refresh();
  EXPECT_EQ(reading->ReadRest(), "new");
}

TEST_P(TBlobStreamTest, ATextThatAPostHasReplacedIsGone) {
  table->Edit();
  Notes().SetAsString("new");
  table->FieldByName("Name").SetAsString("Berta");
  table->AfterPost = [&](TDataSet*) {
    // Inside AfterPost the old value of a plain field can still be had, while that of the memo
    // raises, because the post has replaced its contents in the table.
    EXPECT_EQ(table->FieldByName("Name").OldValue(), "Apollo");
    EXPECT_EQ(CodeOf([&] { Notes().OldValue(); }), ENGINE_KEYORRECDELETED);
  };
  table->Post();
  EXPECT_EQ(Notes().AsString(), "new");
}

}  // namespace
