#include <cstring>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "platform/core/meanwhile.h"

// Bookmarks, locks, and how a cursor keeps its place while others change the table.

// --- Reading -------------------------------------------------------------------------------------------------------

void TLocalCursor::BeginReading() {
  ++shared_->Readings;
  if (++readings_ > 1) return;
  try {
    if (directory_->Settings().StrictChangeDetection || table_->IsUnsure()) table_->ReadLock();
    FollowChanges();
  } catch (...) {
    EndReading();
    throw;
  }
}

void TLocalCursor::EndReading() {
  --readings_;
  if (--shared_->Readings > 0) return;
  try {
    table_->ReadUnlock();
  } catch (const EEngineError&) {  // the reading was done under the lock, and is right
  }
}

bool TLocalCursor::ReadLock() {
  if (!table_->ReadLock()) return false;
  if (attempts_ > 0) throw TTableChangedMeanwhile();
  return true;
}

void TLocalCursor::FollowChanges() {
  // The temporary indexes may be older than the table also when this cursor has seen all its changes.
  const bool changed = TableChanged() || shared_->TemporaryIndexesAt != table_->GetOthersChanges();
  if (!changed || maintenance_ || following_) return;
  table_->ReadLock();  // so that nothing changes meanwhile
  RefreshTemporaryIndexes();
  std::vector<int> records;
  const bool known = shared_->GetChangesSince(seen_changes_, records);
  if (known || FindIndexAgain()) return Reposition(known ? &records : nullptr);
  ClearRange();
  SelectIndex(PrimaryIndex);
  ShowAnew();
}

// Shows the table from its first record on, in the order of the selected index: the old place means nothing any more.
void TLocalCursor::ShowAnew() {
  StoreChangeCounts();  // before the reading, which would follow the changes from the old place
  const TReading reading(*this);
  SelectIndex(index_no_);
  ClearPosition();
  UpdateFilterState();
  RecalcBounds();
  SetToBegin();
}

// Selects the current index again, which others may have defined anew or given another number. False: it is gone.
bool TLocalCursor::FindIndexAgain() {
  const bool has_lost_key = index_no_ == PrimaryIndex && !key_->Fields.empty() && HasInternalPrimaryIndex();
  const bool has_name = !InRecordOrder() && index_no_ <= MaxSecondaryIndexes;
  const int index_no = has_name ? FindIndex(key_->Desc.Name) : index_no_;
  if (index_no < 0 || has_lost_key) return false;
  SelectIndex(index_no);
  if (place_.Entry > 0 && place_.KeyInfo != key_) ForgetKey();  // which the old definition made
  return true;
}

// Builds the temporary indexes anew when another session has changed the table: it does not know them.
void TLocalCursor::RefreshTemporaryIndexes() {
  const std::uint32_t changes = table_->GetOthersChanges();
  if (shared_->TemporaryIndexesAt == changes) return;
  for (int index_no = 1; index_no <= GetIndexCount(); ++index_no) {
    if (!GetIndexDesc(index_no).Temporary) continue;
    const auto build = [&] {
      return Attempt([&] {
        FreePages(index_no);
        return BuildIndexes({&index_no, 1}).empty();
      });
    };
    if (build()) continue;
    FreePages(index_no);
    AllowDuplicateKeys(index_no);  // the other session was free to store some
    build();
  }
  shared_->TemporaryIndexesAt = changes;
}

// Determines bounds, filters and the place of the current record after a change of these records. Null: any may have
// changed.
void TLocalCursor::Reposition(const std::vector<int>* changed_records) {
  const TMeanwhile<bool> following(following_, true);
  TKeyBuffer bookmark;
  GetBookmark(bookmark.data());
  const TStanding stood = place_.Standing;
  const std::uint32_t changes = table_->GetChangeCount();
  Attempt([&] {
    const std::vector<int>* const records = std::exchange(changed_records, nullptr);  // a second attempt trusts no list
    if (records && filtered_) {
      ComputeRangeBounds();
      for (const int number : *records) {
        const TRecordPin record = ReadRecord(number);
        record->GetDeleted() ? FilterRecordDeleted(number) : FilterRecordChanged(number, record->Data());
      }
    } else {
      RecalcBounds();
    }
    if (stood == csBeforeFirst)
      GoBeforeFirst();
    else if (stood == csBehindLast)
      GoBehindLast();
    else
      GoBackTo(bookmark.data(), stood);
    FetchCurrentRecord();
  });
  seen_changes_ = changes;
}

void TLocalCursor::Refresh() {
  const TReading reading(*this);
  Attempt([&] { ReadLock(); });
  Reposition(nullptr);
}

// --- Writing -------------------------------------------------------------------------------------------------------

TLocalCursor::TWriting::TWriting(TLocalCursor& cursor) : cursor_(cursor), outermost_(cursor.writings_ == 0) {
  ++cursor_.writings_;
  if (outermost_) {
    try {
      cursor_.table_->WriteLock();
      cursor_.FollowChanges();
    } catch (...) {
      --cursor_.writings_;
      cursor_.table_->WriteUnlock();
      throw;
    }
    cursor_.keeps_failed_changes_ = cursor_.table_->IsExclusive() || cursor_.table_->InTransaction();
    cursor_.key_changes_.clear();
  }
  before_ = cursor_.table_->GetChangeCount();
  index_no_ = cursor_.index_no_;  // only now, because the changes may have given the index another number
}

TLocalCursor::TWriting::~TWriting() {
  --cursor_.writings_;
  if (outermost_) {
    cursor_.UndoKeyChanges();
    cursor_.table_->WriteUnlock();
  }
  cursor_.SelectIndex(index_no_);
}

void TLocalCursor::TWriting::Flush(int record_no, const TDataTable::TFlush& what) {
  if (cursor_.table_->IsExclusive()) cursor_.key_changes_.clear();  // they are in its caches, even if the flush fails
  cursor_.FlushBuffers(false, what);
  cursor_.key_changes_.clear();
  const std::uint32_t after = cursor_.table_->GetChangeCount();
  if (record_no != 0) cursor_.shared_->NoteChange(before_, after, record_no);
  before_ = after;
}

void TLocalCursor::UndoKeyChanges() {
  keeps_failed_changes_ = false;
  while (!key_changes_.empty()) {
    const TKeyChange change = key_changes_.back();
    key_changes_.pop_back();
    try {
      SelectIndex(change.IndexNo);
      change.Added ? table_->Index().RemoveKey(*this, change.Key.data())
                   : table_->Index().AddKey(*this, change.Key.data(), change.RecordNo);
    } catch (const std::exception&) {  // this index is damaged and stays so until a repair; the others go back
    }
  }
}

void TLocalCursor::FlushBuffers(bool always, const TDataTable::TFlush& what) {
  if (always || !table_->IsExclusive())
    table_->FlushBuffers(what);
  else
    table_->MarkHeadersChanged(what.DataHeader, what.IndexHeader, what.BlobHeader);
  StoreChangeCounts();
}

// --- Bookmarks -----------------------------------------------------------------------------------------------------

void TLocalCursor::GetBookmark(std::uint8_t* bookmark) {
  if (InRecordOrder())
    Store<std::int32_t>(bookmark, place_.RecordNo);
  else if (const std::uint8_t* key = CurrentKey())
    std::memcpy(bookmark, key, key_->Desc.KeySize);
  else if (place_.PositionNo == 0)
    std::memset(bookmark, 0, key_->Desc.KeySize);
  else
    BuildKey(record_.data(), bookmark);
}

bool TLocalCursor::SetToBookmark(const std::uint8_t* bookmark) {
  const TReading reading(*this);
  Attempt([&] { GoBackTo(bookmark, csOnRecord); });
  FetchCurrentRecord();
  if (GetPhysicalRecordNumber() == 0) return false;
  TKeyBuffer reached;
  GetBookmark(reached.data());
  return CompareBookmarks(reached.data(), bookmark) == 0;
}

// --- Locks ---------------------------------------------------------------------------------------------------------

void TLocalCursor::QueryReadLock() {
  table_->QueryReadLock();
  FollowChanges();
}

void TLocalCursor::QueryReadUnlock() { table_->QueryReadUnlock(); }

void TLocalCursor::LockRecord(int record_no) {
  if (table_->IsExclusive() || table_->IsReadOnlyAttr()) return;
  const TReading reading(*this);
  if (record_no == 0) record_no = GetPhysicalRecordNumber();
  if (record_no == locked_record_) return;
  UnlockRecord();
  if (table_->IsCursorLocked(record_no)) Raise(ENGINE_RECLOCKFAILED);
  table_->LockRecord(record_no);
  table_->AddCursorLock(record_no);
  locked_record_ = record_no;
  FollowChanges();
}

void TLocalCursor::UnlockRecord() {
  const int record_no = std::exchange(locked_record_, 0);
  if (record_no == 0) return;
  table_->RemoveCursorLock(record_no);
  table_->UnlockRecord(record_no);
}
