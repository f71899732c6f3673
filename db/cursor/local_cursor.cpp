#include "db/cursor/local_cursor.h"

#include <exception>

TLocalCursor::TLocalCursor(std::shared_ptr<TLocalDirectory> directory)
    : TDataCursor(*directory), directory_(std::move(directory)) {
  directory_->AddCursor(*this);
}

TLocalCursor::~TLocalCursor() {
  try {
    CloseCursor(true);
  } catch (const std::exception&) {  // a caller that wants to know calls CloseCursor
  }
  directory_->RemoveCursor(*this);
}

// --- The header ----------------------------------------------------------------------------------------------------

TDataHeader TLocalCursor::GetDataHeader() {
  if (IsOpen()) return table_->Data().GetHeader();
  TFileHandler file;
  file.FileName = directory_->GetPath() + table_name_ + ".DAT";
  file.InMemory = in_memory_;
  file.Open();
  TTableWrites writes;  // takes back a change that was cut off
  if (!in_memory_ && writes.SetTable(directory_->GetPath(), table_name_)) writes.Recover();
  std::uint8_t stored[DataHeaderSize];
  file.Read(0, stored, DataHeaderSize);
  file.Close();

  TDataHeader header;
  header.ReadFrom(stored);
  if (header.Version != TableVersion) {
    TDataHeader other;
    other.Version = header.Version;
    return other;
  }
  if (header.Encrypted) AskForPassword(PasswordOf(header));
  return header;
}

void TLocalCursor::AskForPassword(const std::string& password) {
  while (!directory_->Session().PasswordExists(password))
    if (!RequestPassword()) Raise(ENGINE_NOTSUFFTABLERIGHTS);
}

// --- Opening -------------------------------------------------------------------------------------------------------

void TLocalCursor::OpenCursor() { Open(false); }

void TLocalCursor::OpenForMaintenance(bool repair, const std::string& new_file) { Open(true, repair, new_file); }

void TLocalCursor::Open(bool for_maintenance, bool repair, const std::string& new_file) {
  if (IsOpen()) return;
  table_ = &directory_->OpenTable(table_name_, {.InMemory = in_memory_,
                                                .Temporary = temporary_,
                                                .Exclusive = exclusive_,
                                                .Repair = repair,
                                                .NewFile = new_file,
                                                .IsClone = exclusive_clone_});
  layout_ = {&table_->Data().GetHeader(), &table_->Data().GetFieldDescs(), &table_->Index().GetHeader()};
  try {
    shared_ = TSharedTable::Of(*table_);
    maintenance_ = for_maintenance;
    read_only_ = read_only_ || table_->IsReadOnly() || table_->IsReadOnlyAttr();
    // A transaction may have kept the table open. Then its headers are ahead of the files.
    const bool ahead_of_files = table_->InTransaction() && table_->WrittenSinceOpened();
    if (!maintenance_ && table_->OpenCount() == 1 && !ahead_of_files) table_->CheckHeaders();
    if (table_->IsEncrypted()) AskForPassword(table_->Data().GetPassword());

    language_id_ = static_cast<std::uint16_t>(table_->Data().GetLanguageID());
    sort_id_ = static_cast<std::uint16_t>(table_->Data().GetSortID());
    LoadTableFieldDefs();
    StoreChangeCounts();
    ClearRange();
    SelectIndex(RecordOrder);
    if (maintenance_) return;

    const bool no_keys = table_->Index().GetRootPageNo(DeletedIndex) == 0;
    if (table_->IndexRecreated() && no_keys && GetPhysicalRecordCount() > 0) RebuildSystemIndex();
    const TReading reading(*this);
    // Other cursors may have had the table open for long without a look at the changes of other programs, which this
    // lock takes. A statement holds the lock already.
    if (!query_source_) table_->ReadLock();
    SelectIndex(query_source_ ? RecordOrder : PrimaryIndex);
    ShowAnew();
  } catch (...) {
    const std::exception_ptr failure = std::current_exception();
    try {
      CloseCursor(true);
    } catch (const std::exception&) {  // the first failure is raised
    }
    std::rethrow_exception(failure);
  }
}

std::unique_ptr<TLocalCursor> TLocalCursor::Clone() {
  const TReading reading(*this);
  auto clone = std::make_unique<TLocalCursor>(directory_);
  CopySettingsTo(*clone);
  clone->exclusive_clone_ = exclusive_;
  clone->OpenCursor();

  CopyFieldDefsTo(*clone);
  clone->SelectIndex(index_no_);
  clone->range_active_ = range_active_;
  clone->range_start_ = range_start_;
  clone->range_end_ = range_end_;
  for (const auto& filter : filters_) {
    TLocalFilter& copy = filter->IsCallback()
                             ? clone->AddFilter(filter->GetCallback(), filter->Options())
                             : clone->AddFilter(CopyExpression(filter->GetExpression()), filter->Options());
    copy.active_ = filter->IsActive();
  }
  clone->UpdateFilterState();
  clone->RecalcBounds();
  if (clone->SetToCursor(*this) == ENGINE_NONE)
    clone->place_.Standing = place_.Standing;
  else
    clone->SetToBegin();
  return clone;
}

// --- Closing -------------------------------------------------------------------------------------------------------

void TLocalCursor::CloseCursor(bool discard) {
  if (!IsOpen()) return;
  std::exception_ptr failure;
  const auto finish = [&](const auto& step) {
    try {
      step();
    } catch (...) {
      if (!failure) failure = std::current_exception();
    }
  };
  finish([&] {
    if (text_params_changed_ && !read_only_) WriteTextIndexParams();
  });
  finish([&] { UnlockRecord(); });
  blobs_.FreeAllBlobs(true);
  filters_.clear();
  visible_ = in_range_ = live_ = {};
  visible_places_ = {};
  ClearPosition();
  place_.Page.Assign(TPage());  // lets go of the table's bytes
  finish([&] { directory_->CloseTable(*table_, discard); });

  table_ = nullptr;
  shared_.reset();
  edited_.clear();
  filtered_count_ = range_first_ = range_last_ = 0;
  filtered_ = save_failed_ = maintenance_ = text_params_changed_ = false;
  ForgetTable();
  if (failure) std::rethrow_exception(failure);
}
