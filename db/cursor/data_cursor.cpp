#include "db/cursor/data_cursor.h"

#include <algorithm>
#include <exception>

#include "db/storage/scrambled.h"
#include "db/storage/text_helpers.h"

namespace {

std::string Unscrambled(std::string text, const TDataHeader& header) {
  if (header.Encrypted) ScrambleText(text.data(), text.size());
  return text;
}

}  // namespace

TDataCursor::TDataCursor(std::shared_ptr<TDataDirectory> directory) : directory_(std::move(directory)) {
  directory_->AddCursor(*this);
}

TDataCursor::~TDataCursor() {
  try {
    CloseCursor(true);
  } catch (const std::exception&) {  // whoever wants to know closes it before
  }
  directory_->RemoveCursor(*this);
}

// --- Errors --------------------------------------------------------------------------------------------------------

void TDataCursor::Raise(EngineErrorCode code, std::string_view field, std::string_view index,
                        std::string_view message) const {
  RaiseTableError(code, table_name_, GetDatabaseName(), field, index, message);
}

void TDataCursor::CheckResult(EngineErrorCode code, std::string_view message) const {
  if (code != ENGINE_NONE) Raise(code, {}, {}, message);
}

void TDataCursor::CheckFieldResult(EngineErrorCode code, std::string_view field) const {
  if (code != ENGINE_NONE) Raise(code, field);
}

void TDataCursor::CheckExclusive() const {
  if (!exclusive_) Raise(ENGINE_NEEDEXCLACCESS);
}
void TDataCursor::CheckWritable() const {
  if (read_only_) Raise(ENGINE_OSEACCES);
}
void TDataCursor::CheckClosed() const {
  if (IsOpen()) Raise(ENGINE_TABLEOPEN);
}

// --- Settings ------------------------------------------------------------------------------------------------------

void TDataCursor::SetTableName(const std::string& name) {
  CheckClosed();
  table_name_ = RemoveFileExt(name, ".DAT");
}

void TDataCursor::SetExclusive(bool on) {
  CheckClosed();
  exclusive_ = on;
}

void TDataCursor::SetReadOnly(bool on) {
  CheckClosed();
  read_only_ = on;
}

void TDataCursor::SetInMemory(bool on) {
  CheckClosed();
  in_memory_ = on;
}

void TDataCursor::SetTemporary(bool on) {
  if (on != temporary_) CheckClosed();
  temporary_ = on;
}

void TDataCursor::SetQuerySource(bool on) {
  if (on != query_source_) CheckClosed();
  query_source_ = on;
}

void TDataCursor::SetSuppressAutoInc(bool on, bool force) {
  if (has_auto_inc_ || force) suppress_auto_inc_ = on;
}

// --- The header ----------------------------------------------------------------------------------------------------

TDataHeader TDataCursor::GetDataHeader() {
  if (IsOpen()) return table_->Data().GetHeader();
  TFileHandler file;
  file.FileName = directory_->GetPath() + table_name_ + ".DAT";
  file.InMemory = in_memory_;
  file.Open();
  TTableWrites writes;  // a change that was killed is put back before anything is read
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
  if (header.Encrypted) AskForPassword(Unscrambled(header.Password, header));
  return header;
}

std::string TDataCursor::GetTableDescription() {
  const TDataHeader header = GetDataHeader();
  return Unscrambled(header.Description, header);
}

std::string TDataCursor::GetTablePassword() {
  const TDataHeader header = GetDataHeader();
  return header.Encrypted ? Unscrambled(header.Password, header) : "";
}

std::int32_t TDataCursor::GetLastAutoInc() {
  return IsOpen() ? table_->Data().GetLastAutoInc() : GetDataHeader().LastAutoInc;
}

void TDataCursor::AskForPassword(const std::string& password) {
  while (!directory_->Session().PasswordExists(password))
    if (!RequestPassword()) Raise(ENGINE_NOTSUFFTABLERIGHTS);
}

// --- Opening -------------------------------------------------------------------------------------------------------

void TDataCursor::OpenCursor() { Open(false); }

void TDataCursor::OpenForMaintenance(bool repair) { Open(true, repair); }

void TDataCursor::Open(bool for_maintenance, bool repair) {
  if (IsOpen()) return;
  table_ = &directory_->OpenTable(table_name_, {.InMemory = in_memory_,
                                                .Temporary = temporary_,
                                                .Exclusive = exclusive_,
                                                .Repair = repair,
                                                .IsClone = exclusive_clone_});
  try {
    shared_ = TSharedTable::Of(*table_);
    maintenance_ = for_maintenance;
    read_only_ = read_only_ || table_->IsReadOnly() || table_->IsReadOnlyAttr();
    // A transaction may have kept it open.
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
    SelectIndex(query_source_ ? RecordOrder : PrimaryIndex);
    UpdateFilterState();
    RecalcBounds();
    SetToBegin();
  } catch (...) {
    const std::exception_ptr failure = std::current_exception();
    try {
      CloseCursor(true);
    } catch (const std::exception&) {  // the first failure is the one to tell
    }
    std::rethrow_exception(failure);
  }
}

void TDataCursor::LoadTableFieldDefs() {
  fields_.clear();
  for (int i = 1; i <= table_->Data().GetFieldCount(); ++i) {
    TFieldDesc& field = fields_.emplace_back(table_->Data().GetFieldDesc(i));
    if (query_result_ && !query_source_) {
      field.OriginNumber = field.Number;
      continue;
    }
    field.OriginName = (table_name_ + "." + field.Name).substr(0, 100);
    field.OriginNumber = field.Number;
    field.OriginDatabase = GetDatabaseName().substr(0, 100);
  }
  SetFieldFlags();
  record_size_ = table_->Data().GetRecordSize();
  record_.assign(static_cast<std::size_t>(record_size_), 0);
}

// What the record operations need to know without looking at each field. Defaults and checks are the table's.
void TDataCursor::SetFieldFlags() {
  has_value_checks_ = has_defaults_ = has_computed_fields_ = has_auto_inc_ = false;
  for (const TFieldDesc& field : fields_) has_computed_fields_ = has_computed_fields_ || field.Computed;
  for (int i = 1; i <= table_->Data().GetFieldCount(); ++i) {
    const TFieldDesc& field = table_->Data().GetFieldDesc(i);
    has_auto_inc_ = has_auto_inc_ || field.IsAutoInc();
    has_value_checks_ = has_value_checks_ || field.Required || !field.Minimum.empty() || !field.Maximum.empty();
    has_defaults_ = has_defaults_ || !field.Default.empty();
  }
}

std::unique_ptr<TDataCursor> TDataCursor::Clone() {
  const TReading reading(*this);
  auto clone = std::make_unique<TDataCursor>(directory_);
  clone->table_name_ = table_name_;
  clone->exclusive_ = clone->exclusive_clone_ = exclusive_;
  clone->read_only_ = read_only_;
  clone->in_memory_ = in_memory_;
  clone->temporary_ = temporary_;
  clone->query_source_ = query_source_;
  clone->query_result_ = query_result_;
  clone->OnPassword = OnPassword;
  clone->OpenCursor();

  clone->fields_ = fields_;
  clone->record_size_ = record_size_;
  clone->record_.resize(record_.size());
  clone->SetFieldFlags();
  clone->SelectIndex(index_no_);
  clone->range_active_ = range_active_;
  clone->range_start_ = range_start_;
  clone->range_end_ = range_end_;
  for (const auto& filter : filters_) {
    TFilter& copy = filter->IsCallback() ? clone->AddFilter(filter->GetCallback(), filter->Options())
                                         : clone->AddFilter(CopyExpression(filter->GetExpression()), filter->Options());
    copy.active_ = filter->IsActive();
  }
  clone->UpdateFilterState();
  clone->RecalcBounds();
  if (clone->SetToCursor(*this) == ENGINE_NONE) {
    clone->at_begin_ = at_begin_;
    clone->at_end_ = at_end_;
    clone->before_record_ = before_record_;
  } else {
    clone->SetToBegin();
  }
  return clone;
}

// --- Closing -------------------------------------------------------------------------------------------------------

void TDataCursor::CloseCursor(bool discard) {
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
  blobs_.clear();
  filters_.clear();
  visible_ = in_range_ = live_ = {};
  visible_places_ = {};
  place_.Page.Assign(TPage());
  place_.Entry = place_.PositionNo = 0;
  finish([&] { directory_->CloseTable(*table_, discard); });

  table_ = nullptr;
  shared_.reset();
  key_ = nullptr;
  fields_.clear();
  record_.clear();
  edited_.clear();
  calculator_.reset();
  index_no_ = RecordOrder;
  record_size_ = physical_record_ = filtered_count_ = range_first_ = range_last_ = locked_record_ = 0;
  language_id_ = sort_id_ = 0;
  filtered_ = range_active_ = at_begin_ = at_end_ = before_record_ = false;
  save_failed_ = maintenance_ = suppress_auto_inc_ = false;
  has_value_checks_ = has_defaults_ = has_computed_fields_ = has_auto_inc_ = false;
  text_params_ = TTextIndexParams();
  text_params_loaded_ = text_params_changed_ = false;
  searched_text_.clear();
  searched_words_.Clear();

  OnPassword = nullptr;
  OnRepairProgress = nullptr;
  OnRepairLog = nullptr;
  OnIndexProgress = OnRestructureProgress = nullptr;
  OnDataLost = nullptr;
  if (failure) std::rethrow_exception(failure);
}
