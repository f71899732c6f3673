/*
 * Tests how BLOB fields behave through a record buffer, from opening and piecewise access to
 * posting, discarding and deletion. The fixture stores one record with 100 letters in Text, and
 * keeps a working buffer beside a copy of its bytes for comparison. Edits go into the open BLOB
 * and reach the table when the record is posted, so the tests post first and then read again or
 * free the handle. Some tests add a second cursor or session to see what others find.
 */
#include "db/cursor/notes_testing.h"

namespace {

// Name is no BLOB field and serves to provoke ENGINE_NOTABLOB. SetUp leaves Picture empty, so
// opening it needs no stored contents.
constexpr int Name = 3, Text = 5, Picture = 6;

class Blobs : public TNotesTest {
 protected:
  void SetUp() override {
    Create(Notes(), "Notes");
    notes = Open("Notes");
    TTestRow row(*notes);
    row.Set("Number", 1);
    Write(*notes, row, "Text", std::string(100, 'a'));
    notes->AppendRecord(row.Data(), true);
    buffer = std::make_unique<TTestRow>(*notes);
    ReadAgain();
    // Copied while no BLOB is open, because an open one changes the bytes of its buffer.
    stored = *buffer;
  }
  // A failed ASSERT leaves only this method, and the calling test goes on.
  void ReadAgain() {
    ASSERT_EQ(notes->GetCurrentRecord(buffer->Data(), false), ENGINE_NONE);
    ASSERT_EQ(notes->GetCurrentRecord(buffer->Data(), true), ENGINE_NONE);
  }
  bool BufferIsAsStored() {
    return std::memcmp(buffer->Data(), stored->Data(), static_cast<std::size_t>(notes->GetRecordBufferSize())) == 0;
  }

  std::unique_ptr<TLocalCursor> notes;
  std::unique_ptr<TTestRow> buffer;
  std::optional<TTestRow> stored;
  int size = 0, read = 0;
};

TEST_F(Blobs, ShareOneHandle) {
  EXPECT_EQ(notes->OpenBlob(Text, buffer->Data(), {}, size), ENGINE_NONE);
  EXPECT_EQ(notes->OpenBlob(Text, buffer->Data(), {}, size), ENGINE_NONE);
  EXPECT_EQ(size, 100);
  EXPECT_EQ(notes->FreeBlob(Text, buffer->Data()), ENGINE_NONE);
  // Two opens need two frees: after the first the handle still answers, and the buffer gets its
  // stored bytes back only with the second.
  EXPECT_EQ(notes->GetBlobSize(Text, buffer->Data(), size), ENGINE_NONE);
  EXPECT_FALSE(BufferIsAsStored());
  EXPECT_EQ(notes->FreeBlob(Text, buffer->Data()), ENGINE_NONE);
  EXPECT_TRUE(BufferIsAsStored());
  EXPECT_EQ(notes->FreeBlob(Text, buffer->Data()), ENGINE_INVALIDBLOBHANDLE);
}

TEST_F(Blobs, AreReadAndWrittenInPieces) {
  std::string piece(10, '?');
  EXPECT_EQ(notes->GetBlob(Text, buffer->Data(), 0, 1, piece.data(), read), ENGINE_INVALIDBLOBHANDLE);
  ASSERT_EQ(notes->OpenBlob(Text, buffer->Data(), {.Write = true}, size), ENGINE_NONE);
  // Ten bytes are asked for, but from 95 only 100 - 95 = 5 are left. At or behind the end nothing
  // is read, which is still ENGINE_ENDOFBLOB and not a bad offset.
  for (const auto& [offset, expected] : {std::pair{95, 5}, {99, 1}, {100, 0}, {2000, 0}}) {
    EXPECT_EQ(notes->GetBlob(Text, buffer->Data(), offset, 10, piece.data(), read), ENGINE_ENDOFBLOB);
    EXPECT_EQ(read, expected);
  }
  // 90 + 10 ends exactly at the size, so this is a full read and not yet the end.
  EXPECT_EQ(notes->GetBlob(Text, buffer->Data(), 90, 10, piece.data(), read), ENGINE_NONE);
  EXPECT_EQ(piece, std::string(10, 'a'));
  EXPECT_EQ(notes->GetBlob(Text, buffer->Data(), -1, 10, piece.data(), read), ENGINE_INVALIDBLOBOFFSET);

  // Writing behind the end fills the gap with zeros: bytes 100 to 199, then ten digits, 210 in
  // all.
  EXPECT_EQ(notes->PutBlob(Text, buffer->Data(), 200, 10, "0123456789"), ENGINE_NONE);
  EXPECT_EQ(notes->PutBlob(Text, buffer->Data(), 1, 1, "b"), ENGINE_NONE);
  // The end of this piece would not fit in 32 bits. It must be refused before anything is written,
  // as the comparison below shows.
  EXPECT_EQ(notes->PutBlob(Text, buffer->Data(), INT32_MAX, 10, "0123456789"), ENGINE_INVALIDBLOBLEN);
  const std::string written =
      "a"
      "b" +
      std::string(98, 'a') + std::string(100, '\0') + "0123456789";
  EXPECT_EQ(Read(*notes, *buffer, "Text"), written);
  EXPECT_EQ(notes->TruncateBlob(Text, buffer->Data(), 3), ENGINE_NONE);
  notes->ModifyRecord(buffer->Data(), true, true);
  EXPECT_EQ(Read(*notes, *buffer, "Text"), "aba");  // the handle is still there
  EXPECT_EQ(notes->FreeBlob(Text, buffer->Data()), ENGINE_NONE);
  EXPECT_EQ(Read(*notes, *buffer, "Text"), "aba");  // and this is the file
}

// One letter changed in its place is a change like any other.
TEST_F(Blobs, AreSavedWhateverWasWritten) {
  notes->OpenBlob(Text, buffer->Data(), {.Write = true, .FreeWithRecord = true}, size);
  notes->PutBlob(Text, buffer->Data(), 99, 1, "b");
  notes->ModifyRecord(buffer->Data(), true, true);
  EXPECT_EQ(Read(*notes, *buffer, "Text"), std::string(99, 'a') + "b");
  // Posting has already freed the handle, because it was opened with FreeWithRecord.
  EXPECT_EQ(notes->FreeBlob(Text, buffer->Data()), ENGINE_INVALIDBLOBHANDLE);
}

TEST_F(Blobs, ThatAreNotPostedChangeNothing) {
  Write(*notes, *buffer, "Text", "Something else");
  Write(*notes, *buffer, "Picture", "P");
  notes->FreeRecordBlobs(buffer->Data());
  notes->CancelRecord();
  EXPECT_TRUE(BufferIsAsStored());
  EXPECT_EQ(Read(*notes, *buffer, "Text"), std::string(100, 'a'));
}

TEST_F(Blobs, KnowTheirFieldsAndCursors) {
  EXPECT_EQ(notes->OpenBlob(Name, buffer->Data(), {}, size), ENGINE_NOTABLOB);
  EXPECT_EQ(notes->GetBlobSize(Name, buffer->Data(), size), ENGINE_NOTABLOB);
  notes->OpenBlob(Text, buffer->Data(), {}, size);
  const auto other = Open("Notes");
  // While its BLOB is open, the buffer holds a negative number in that field. Only the cursor that
  // opened it can find the handle.
  EXPECT_EQ(other->OpenBlob(Text, buffer->Data(), {}, size), ENGINE_INVALIDBLOBOFFSET);

  // Text is the first of 128.
  std::vector<TTestRow> rows(64, *stored);
  // The copies come from stored, since buffer already names an open handle. The last row opens
  // Picture alone: 1 + 63 * 2 + 1 = 128.
  for (TTestRow& row : rows) {
    EXPECT_EQ(notes->OpenBlob(Picture, row.Data(), {.FreeWithRecord = true}, size), ENGINE_NONE);
    if (&row == &rows.back()) break;
    EXPECT_EQ(notes->OpenBlob(Text, row.Data(), {.FreeWithRecord = true}, size), ENGINE_NONE);
  }
  TTestRow one_more = *stored;
  EXPECT_EQ(notes->OpenBlob(Text, one_more.Data(), {}, size), ENGINE_OPENBLOBLIMIT);
  notes->FreeAllBlobs(false);
  EXPECT_EQ(notes->OpenBlob(Text, one_more.Data(), {}, size), ENGINE_NONE);
  // The handle in buffer was opened without FreeWithRecord, so FreeAllBlobs(false) has left it
  // open.
  EXPECT_EQ(notes->FreeBlob(Text, buffer->Data()), ENGINE_NONE);
}

// A text that is gone gives its blocks back, however it was emptied.
TEST_F(Blobs, ThatAreEmptiedLeaveNothing) {
  const int blocks = notes->Table().Blob().GetLastBlockNo();
  for (const bool by_null : {false, true}) {
    if (by_null)
      notes->SetFieldValue(Text, buffer->Data(), nullptr);
    else
      Write(*notes, *buffer, "Text", "");
    notes->ModifyRecord(buffer->Data(), true, true);
    ReadAgain();
    EXPECT_TRUE(buffer->IsNull("Text"));
    EXPECT_EQ(buffer->Int("Text"), 0);
    Write(*notes, *buffer, "Text", std::string(100, 'a'));
    notes->ModifyRecord(buffer->Data(), true, true);
    // The new text must fit into the blocks that the emptied one gave back. Otherwise the file
    // would grow with each round.
    EXPECT_EQ(notes->Table().Blob().GetLastBlockNo(), blocks);
  }
}

// The record buffer of a stored record may be appended as a new one: both then have a text of their own.
TEST_F(Blobs, BelongToOneRecord) {
  buffer->Set("Number", 2).Set("Name", "Copy");
  notes->AppendRecord(buffer->Data(), true);
  ReadAgain();
  EXPECT_EQ(buffer->Int("Number"), 2);
  EXPECT_EQ(Read(*notes, *buffer, "Text"), std::string(100, 'a'));
  Write(*notes, *buffer, "Text", "Its own");
  notes->ModifyRecord(buffer->Data(), true, true);
  EXPECT_EQ(Read(*notes, *buffer, "Text"), "Its own");
  // stored still names the text of the first record, which must not change with that of the copy.
  EXPECT_EQ(Read(*notes, *stored, "Text"), std::string(100, 'a'));
}

// Whoever still has the record is told so, and reads nothing of what the blocks hold now.
TEST_F(Blobs, OfADeletedRecordAreGone) {
  notes->CancelRecord();
  const auto other = Open("Notes");
  other->DeleteRecord(Edit(*other, 1).Data(), true);
  // OpenBlob raises this code instead of returning it, as the stored record no longer matches the
  // buffer.
  EXPECT_EQ(CodeOf([&] { notes->OpenBlob(Text, buffer->Data(), {}, size); }), ENGINE_KEYORRECDELETED);
}

// Reading a text for a filter ends neither the scan's lock nor the record's handle (C3).
TEST_F(Blobs, AreReadWithinAnotherReading) {
  // With this setting the outermost reading takes the table's read lock, which the test needs to
  // observe.
  session.ChangeSettings({{.StrictChangeDetection = true}});
  TDataSession other_session;
  const auto others = other_session.OpenDatabase("", folder.Path);
  const auto locked = [&] {
    TDataTable table(*others);
    table.SetTableName("Notes");
    table.Open();
    // The exclusive lock is refused as long as the other session holds its read lock.
    return !table.Index().LockRange(rlExclusive, 0xFFFEFFFF, 65536);
  };
  {
    const TLocalCursor::TReading reading(*notes);
    EXPECT_TRUE(locked());
    // This reading only raises the shared count and lowers it again. The lock goes when the count
    // reaches zero, at the end of the block.
    EXPECT_EQ(Read(*notes, *buffer, "Text").size(), 100u);
    EXPECT_TRUE(locked());
  }
  EXPECT_FALSE(locked());
}

}  // namespace
