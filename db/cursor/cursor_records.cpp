#include <algorithm>
#include <cstring>

#include "db/cursor/local_cursor.h"

// --- New records ---------------------------------------------------------------------------------------------------

EngineErrorCode TLocalCursor::CloneCurrentRecord(std::uint8_t* buffer) {
  const TReading reading(*this);
  if (IsBOF() && IsEOF()) return ENGINE_NOCURRREC;
  FetchCurrentRecord();
  LeaveGap();
  if (!buffer) return ENGINE_NONE;
  ClearRecordBuffer(buffer);
  TValueBuffer value;
  for (const TFieldDesc& desc : fields_) {
    if (desc.IsAutoInc() || !ReadFieldValue(desc, record_.data(), value.data())) continue;
    if (desc.IsBlob())
      CopyBlob(desc, buffer);
    else
      WriteFieldValue(desc, buffer, value.data(), false, true);
  }
  if (suppress_auto_inc_) record::SetIdentity(buffer, record::Identity(record_.data()));
  return ENGINE_NONE;
}

// --- Editing -------------------------------------------------------------------------------------------------------

// Whether a buffer holds what is stored, even when BLOBs are open in it.
bool TLocalCursor::SameRecord(const std::uint8_t* buffer, const std::uint8_t* stored) {
  const auto size = static_cast<std::size_t>(table_->Data().GetRecordSize());
  if (std::memcmp(buffer, stored, size) == 0) return true;
  if (blobs_.GetCount() == 0) return false;
  std::vector<std::uint8_t> closed(buffer, buffer + size);
  blobs_.StoreBlobFieldValues(closed.data());
  return std::memcmp(closed.data(), stored, size) == 0;
}

void TLocalCursor::BeginEditing(const std::uint8_t* buffer) {
  const bool optimistic = directory_->Session().Settings().LockProtocol == lpOptimistic;
  const int locked = locked_record_;
  if (!optimistic) LockRecord();
  if (buffer && !table_->IsExclusive() && !SameRecord(buffer, record_.data())) {
    if (locked_record_ != locked) UnlockRecord();
    Raise(ENGINE_KEYORRECDELETED);
  }
  edited_ = record_;
}

EngineErrorCode TLocalCursor::GetCurrentRecord(std::uint8_t* buffer, bool lock) {
  const TReading reading(*this);
  if (lock && !IsBOF() && !IsEOF()) BeginEditing(buffer);
  if (IsBOF() || IsEOF()) {
    // The record that is to be edited was deleted, and there is none behind it.
    if (lock && buffer && record::Link(buffer) > 0) Raise(ENGINE_KEYORRECDELETED);
    if (buffer) ClearRecordBuffer(buffer);
    return IsBOF() && IsEOF() ? ENGINE_NOCURRREC : IsBOF() ? ENGINE_BOF : ENGINE_EOF;
  }
  FetchCurrentRecord();
  LeaveGap();
  // A buffer that holds this record already keeps the handles of its open BLOBs.
  if (buffer && (blobs_.GetCount() == 0 || !SameRecord(buffer, record_.data())))
    std::memcpy(buffer, record_.data(), record_.size());
  return ENGINE_NONE;
}

void TLocalCursor::CancelRecord() {
  edited_.clear();
  UnlockRecord();
}

bool TLocalCursor::IsEdited(const std::uint8_t* buffer) const {
  return !edited_.empty() && buffer && record::Link(buffer) == record::Link(edited_.data());
}

// --- Changes -------------------------------------------------------------------------------------------------------

// A change of one record. Without a call of Finish its end takes back what the operation has done: the buffer gets its
// old header, TOpenBlobs puts the blocks back, and TWriting the keys. The record itself changes last, when nothing can
// fail any more.
class TLocalCursor::TRecordChange {
 public:
  explicit TRecordChange(TLocalCursor& cursor, std::uint8_t* buffer = nullptr)
      : cursor_(cursor), writing_(cursor), buffer_(buffer) {
    if (buffer_) std::memcpy(header_, buffer_, RecordHeaderSize);
    if (!cursor_.save_failed_) return;
    cursor_.table_->FlushBuffers({.Trim = true});  // or raises, before anything new is changed
    cursor_.save_failed_ = false;
  }

  ~TRecordChange() {
    if (!finished_) {
      if (buffer_) std::memcpy(buffer_, header_, RecordHeaderSize);
      cursor_.blobs_.EndSavingBlobs(false);
    }
    if (unlock_ == 0 || unlock_ != cursor_.locked_record_) return;
    try {
      cursor_.UnlockRecord();
    } catch (const EEngineError&) {  // the change is done all the same
    }
  }
  TRecordChange(const TRecordChange&) = delete;
  TRecordChange& operator=(const TRecordChange&) = delete;

  // Raises 10258 when another session is editing the record. There is no use in waiting for that session, because it
  // needs the table, which is locked here. The record itself is locked only in a transaction, until that ends:
  // otherwise the table's lock is enough.
  void CheckLock(int record_no) {
    TDataTable& table = *cursor_.table_;
    if (table.IsExclusive() || cursor_.locked_record_ == record_no) return;
    if (table.IsCursorLocked(record_no)) cursor_.Raise(ENGINE_RECLOCKFAILED);
    if (table.IsRecordLocked(record_no)) return;  // by this transaction
    if (!table.InTransaction() && table.Data().LockRecordByte(record_no)) {
      table.Data().UnlockRecordByte(record_no);
    } else {
      table.LockRecord(record_no, false);
      table.UnlockRecord(record_no);
    }
  }

  // The edit is over: its lock goes with this object.
  void UnlockAtEnd(int record_no) { unlock_ = record_no; }

  void Finish(int record_no, const TDataTable::TFlush& what) {
    try {
      writing_.Flush(record_no, what);
    } catch (const EEngineError&) {
      // An exclusive table holds the change in its caches, which were only too full. The next change or the table's
      // close writes them again, and raises if that fails.
      if (!cursor_.table_->IsExclusive()) throw;
      cursor_.save_failed_ = true;
      cursor_.StoreChangeCounts();
    }
    cursor_.blobs_.EndSavingBlobs(true);
    finished_ = true;
  }

 private:
  TLocalCursor& cursor_;
  TWriting writing_;
  std::uint8_t* const buffer_;
  std::uint8_t header_[RecordHeaderSize];
  bool finished_ = false;
  int unlock_ = 0;
};

// Shows what has changed. A failure here, perhaps of a filter's routine, is no failure of the change, which is done. It
// comes up again at the next read.
void TLocalCursor::ShowChange(int record_no, bool deleted) {
  try {
    deleted ? RecalcBoundsAfterDelete(record_no) : RecalcBoundsAfterAppend(record_no, record_.data());
    Resync();
  } catch (const std::exception&) {
    LookAnewAtNextRead();
  }
}

template <class TUse>
void TLocalCursor::ForEachKeyIndex(const TUse& use) {
  const TOtherIndex selected(*this);
  for (int i = HasInternalPrimaryIndex() ? 1 : 0; i <= GetIndexCount(); ++i) {
    SelectIndex(i);
    use();
  }
}

// Raises 9729 when another record has one of the record's unique keys. `old_record` is null for a new record.
void TLocalCursor::CheckNewKeys(const std::uint8_t* record, const std::uint8_t* old_record) {
  if (query_result_ && !query_source_) return;
  TKeyBuffer key, old_key;
  const auto check = [&](const auto& build) {
    build(record, key.data());
    if (old_record) build(old_record, old_key.data());
    if (old_record && std::memcmp(key.data(), old_key.data(), key_->Desc.KeySize) == 0) return;
    // In a language's order the new key may equal the record's own old one.
    if (IsDuplicateKey(key.data()) && !(old_record && KeyExists(key.data(), record::Link(old_record))))
      RaiseDuplicateKey();
  };
  ForEachKeyIndex([&] {
    if (key_->Desc.Unique) check([&](const std::uint8_t* from, std::uint8_t* to) { BuildKey(from, to); });
  });
  if (!suppress_auto_inc_) return;
  const TOtherIndex selected(*this, DeletedIndex);
  check(BuildSystemKey);
}

// Takes the keys of the old record out of all indexes, and puts those of the new one in. Either may be null. Returns
// whether any key has changed.
bool TLocalCursor::ChangeKeys(const std::uint8_t* record, const std::uint8_t* old_record) {
  bool changed = false;
  TKeyBuffer key, old_key;
  ForEachKeyIndex([&] {
    if (record) BuildKey(record, key.data());
    if (old_record) BuildKey(old_record, old_key.data());
    if (record && old_record && std::memcmp(key.data(), old_key.data(), key_->Desc.KeySize) == 0) return;
    if (old_record) DeleteKey(old_key.data());
    if (record) AddKey(key.data(), record::Link(record));
    changed = true;
  });
  return changed;
}

// The next identity that no active record has. Some may be in use when the numbers begin anew.
std::int32_t TLocalCursor::NewIdentity() {
  std::int32_t identity = table_->Data().PeekAutoInc();
  const TOtherIndex selected(*this, DeletedIndex);
  TKeyBuffer key{};
  for (;; identity = Successor(identity)) {
    EncodeInt32Key(&key[1], identity);
    if (!KeyExists(key.data())) return identity;
  }
}

// Marks a record as deleted and adds its key to "Sys Deleted", which is selected. When another deleted record has the
// same identity, which happens with identities that were given by hand, this one gets a free one.
void TLocalCursor::AddDeletedKey(std::uint8_t* record, int record_no) {
  TKeyBuffer key;
  record::SetStatus(record, record::Deleted);
  for (std::int32_t other = table_->Data().PeekAutoInc();; other = Successor(other)) {
    BuildSystemKey(record, key.data());
    if (table_->Index().AddNewKey(*this, key.data(), record_no)) return NoteKeyChange(key.data(), record_no, true);
    record::SetIdentity(record, other);
  }
}

void TLocalCursor::AppendRecord(std::uint8_t* buffer, bool resync) {
  CheckWritable();
  CheckRecordValues(buffer);
  TRecordChange change(*this, buffer);
  TDataFile& data = table_->Data();
  const bool reuse = !HasInternalPrimaryIndex();  // a table without a primary key keeps the order of its records
  const int number = data.GetNewRecordNo(*this, reuse);
  record::SetStatus(buffer, record::Active);
  record::SetLink(buffer, number);
  if (!suppress_auto_inc_ || record::Identity(buffer) == 0) record::SetIdentity(buffer, NewIdentity());
  CheckNewKeys(buffer, nullptr);

  blobs_.OwnBlobs(buffer);
  AddRecordTextWords(buffer);
  blobs_.StampModifiedBlobs(buffer);
  const bool has_blobs = blobs_.SaveBlobs();
  ChangeKeys(buffer, nullptr);
  {
    const TOtherIndex selected(*this, DeletedIndex);
    TKeyBuffer key, old_key;
    BuildSystemKey(buffer, key.data());
    if (number <= GetPhysicalRecordCount()) {
      BuildSystemKey(ReadRecord(number)->Data(), old_key.data());
      DeleteKey(old_key.data());
    }
    AddKey(key.data(), number);
  }

  const std::int32_t identity = record::Identity(buffer);
  {
    const TRecordPin record = data.AllocRecord(*this, reuse);  // the last step that may fail before the flush
    record->Initialize(identity);
    record->SetFieldData(buffer);
    if (blobs_.GetCount() > 0) blobs_.StoreBlobFieldValues(record->Data());
    if (resync) std::memcpy(record_.data(), record->Data(), static_cast<std::size_t>(record->GetSize()));
  }
  if (!suppress_auto_inc_ || identity > data.GetLastAutoInc()) data.SetLastAutoInc(identity);
  table_->Index().IncRecordCount();
  change.Finish(number, {.DataHeader = true, .IndexHeader = true, .BlobHeader = has_blobs});
  blobs_.ReleaseRecordBlobs(buffer);
  if (resync) ShowChange(number, false);
}

void TLocalCursor::ModifyRecord(std::uint8_t* buffer, bool unlock, bool resync) {
  CheckWritable();
  CheckRecordValues(buffer);
  const bool edited = IsEdited(buffer);
  const std::vector<std::uint8_t> before = edited ? edited_ : record_;

  TRecordChange change(*this, buffer);
  const int number = edited ? record::Link(buffer) : GetPhysicalRecordNumber();
  if (number == 0) Raise(ENGINE_NOCURRREC);
  if (number > GetPhysicalRecordCount()) Raise(ENGINE_KEYORRECDELETED);  // a rollback has taken it away
  change.CheckLock(number);
  TRecordPin record = ReadRecord(number);
  if (record->GetDeleted() || !record->SameData(before.data())) Raise(ENGINE_KEYORRECDELETED);

  record::SetStatus(buffer, record::Active);
  record::SetLink(buffer, number);
  if (!suppress_auto_inc_ || record::Identity(buffer) == 0) record::SetIdentity(buffer, record->GetAutoInc());
  CheckNewKeys(buffer, record->Data());

  blobs_.KeepBlobs(buffer, record->Data());
  bool keys_changed = UpdateRecordTextWords(buffer, record->Data());
  blobs_.StampModifiedBlobs(buffer);
  const bool has_blobs = blobs_.SaveBlobs();
  keys_changed |= ChangeKeys(buffer, record->Data());
  const std::int32_t identity = record::Identity(buffer);
  if (identity != record->GetAutoInc()) {
    const TOtherIndex selected(*this, DeletedIndex);
    TKeyBuffer key, old_key;
    BuildSystemKey(buffer, key.data());
    BuildSystemKey(record->Data(), old_key.data());
    ReplaceKey(old_key.data(), key.data(), number);
    keys_changed = true;
  }

  // Nothing may fail from here to the flush: nobody would take back what changes now.
  record->SetFieldData(buffer);
  record->SetAutoInc(identity);
  if (blobs_.GetCount() > 0) blobs_.StoreBlobFieldValues(record->Data());
  if (identity > table_->Data().GetLastAutoInc()) table_->Data().SetLastAutoInc(identity);
  const std::vector<std::uint8_t> stored(record->Data(), record->Data() + record->GetSize());
  record.Release();
  change.Finish(number, {.DataHeader = true, .IndexHeader = keys_changed, .BlobHeader = has_blobs});

  if (unlock) change.UnlockAtEnd(number);
  if (edited) edited_ = unlock ? std::vector<std::uint8_t>() : stored;
  blobs_.ReleaseRecordBlobs(buffer);
  if (resync || number == GetPhysicalRecordNumber()) {
    std::copy(stored.begin(), stored.end(), record_.begin());
    CalcComputedFields(record_.data());
  }
  if (resync) ShowChange(number, false);
}

void TLocalCursor::DeleteRecord(const std::uint8_t* buffer, bool resync) {
  CheckWritable();
  const bool edited = IsEdited(buffer);

  // BLOBs that are opened to be deleted are closed again when the deletion fails.
  struct TOpened {
    explicit TOpened(TOpenBlobs& blobs) : Blobs(blobs), Count(blobs.GetCount()) {}
    ~TOpened() { Blobs.FreeNewest(Count); }
    TOpenBlobs& Blobs;
    const std::size_t Count;
  } const opened(blobs_);

  TRecordChange change(*this);
  const int number = edited ? record::Link(buffer) : GetPhysicalRecordNumber();
  if (number == 0) Raise(buffer && record::Link(buffer) > 0 ? ENGINE_KEYORRECDELETED : ENGINE_NOCURRREC);
  if (number > GetPhysicalRecordCount()) Raise(ENGINE_KEYORRECDELETED);
  change.CheckLock(number);
  TRecordPin record = ReadRecord(number);
  const std::uint8_t* before = edited ? edited_.data() : table_->IsExclusive() ? nullptr : buffer;
  if (record->GetDeleted() || (before && !SameRecord(before, record->Data()))) Raise(ENGINE_KEYORRECDELETED);

  std::vector<std::uint8_t> image(record->Data(), record->Data() + record->GetSize());
  blobs_.ClearRecordBlobs(image.data());
  DeleteRecordTextWords(image.data());
  blobs_.StampModifiedBlobs(image.data());
  const bool has_blobs = blobs_.SaveBlobs();
  ChangeKeys(nullptr, record->Data());
  {
    const TOtherIndex selected(*this, DeletedIndex);
    TKeyBuffer key;
    BuildSystemKey(image.data(), key.data());
    DeleteKey(key.data());
    AddDeletedKey(image.data(), number);
  }

  // Nothing may fail from here to the flush: nobody would take back what changes now.
  if (has_blobs) blobs_.StoreBlobFieldValues(image.data());
  std::fill(image.begin() + RecordHeaderSize, image.end(), std::uint8_t{0});  // deleted values do not stay in the file
  record->SetFieldData(image.data());
  record->SetAutoInc(record::Identity(image.data()));
  table_->Data().FreeRecord(*record, !HasInternalPrimaryIndex());
  table_->Index().DecRecordCount();
  record.Release();
  change.Finish(number, {.DataHeader = true, .IndexHeader = true, .BlobHeader = has_blobs});

  if (edited) edited_.clear();
  change.UnlockAtEnd(number);
  FreeAllBlobs(false);
  if (resync) ShowChange(number, true);
}
