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
  EXPECT_EQ(stream->Read(buffer, 20), 3);
  EXPECT_EQ(stream->Read(buffer, 20), 0);
  EXPECT_EQ(stream->Seek(5, soEnd), 15);
  EXPECT_EQ(stream->Read(buffer, 20), 0);
  EXPECT_EQ(stream->Seek(-20, soCurrent), 0);
  EXPECT_EQ(stream->ReadRest(), "0123456789");
}

TEST_P(TBlobStreamTest, WritingNeedsAnEdit) {
  EXPECT_EQ(ErrorOf([&] { Stream(bmWrite); }), "Table is not in edit or insert mode.");
  table->Edit();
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
  Stream(bmWrite);  // empties it, though nothing is written
  EXPECT_TRUE(Notes().IsNull());
  table->Cancel();
  EXPECT_EQ(Notes().AsString(), expected);
  table->Edit();
  Notes().Clear();
  table->Post();
  EXPECT_TRUE(Notes().IsNull());
}

// Handles are few: 128 for a cursor.
TEST_P(TBlobStreamTest, NothingStaysOpen) {
  for (int i = 2; i < 300; ++i) {
    Append(*table, i, "Horse", "note " + std::to_string(i));
    EXPECT_EQ(Notes().AsString(), "note " + std::to_string(i));
    table->Edit();
    Notes().AsString();
    Notes().SetAsString("changed");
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

}  // namespace
