/*
 * Holds the state that a cursor needs on files and on a server alike: its settings, values from
 * the header, field definitions and the flags derived from them. The settings go through
 * CheckClosed, which looks at layout_. Loading definitions needs a filled layout_: it copies the
 * table's fields, derives the flags and sizes the record buffer. A clone gets its settings and
 * definitions by copy instead, and ForgetTable empties all that belongs to the open table.
 */
#include "db/cursor/data_cursor.h"

#include "db/storage/scrambled.h"
#include "db/values/text_helpers.h"

namespace {

// The text comes by value, so the header keeps its stored form while the copy is changed.
std::string Unscrambled(std::string text, const TDataHeader& header) {
  if (header.Encrypted) ScrambleText(text.data(), text.size());
  return text;
}

}  // namespace

// --- Errors ----------------------------------------------------------------------------------------------------------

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

// --- Settings --------------------------------------------------------------------------------------------------------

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
  // Setting the value that is already there is allowed on an open cursor; the setters above raise
  // even then.
  if (on != temporary_) CheckClosed();
  temporary_ = on;
}

void TDataCursor::SetQuerySource(bool on) {
  if (on != query_source_) CheckClosed();
  query_source_ = on;
}

void TDataCursor::SetSuppressAutoInc(bool on, bool force) {
  // has_auto_inc_ is false until definitions are loaded, so on a closed cursor only `force` has an
  // effect. ForgetTable clears the setting again.
  if (has_auto_inc_ || force) suppress_auto_inc_ = on;
}

// --- The header ------------------------------------------------------------------------------------------------------

TTableProperties TDataCursor::GetTableProperties() {
  // One read of the header serves all values, so they belong to the same state of the table.
  const TDataHeader header = GetDataHeader();
  return {.LanguageID = header.LanguageID,
          .SortID = header.SortID,
          .UserMajorVersion = header.UserMajorVersion,
          .UserMinorVersion = header.UserMinorVersion,
          .Encrypted = header.Encrypted,
          .Password = PasswordOf(header),
          .Description = Unscrambled(header.Description, header),
          .BlobBlockSize = static_cast<std::uint16_t>(header.BlobBlockSize)};
}

std::string TDataCursor::GetTableDescription() {
  const TDataHeader header = GetDataHeader();
  return Unscrambled(header.Description, header);
}

std::string TDataCursor::PasswordOf(const TDataHeader& header) {
  return header.Encrypted ? Unscrambled(header.Password, header) : "";
}

std::int32_t TDataCursor::GetLastAutoInc() {
  // An open table answers from memory, without reading the header.
  return IsOpen() ? layout_.Data->LastAutoInc : GetDataHeader().LastAutoInc;
}

// --- Opening and closing ---------------------------------------------------------------------------------------------

void TDataCursor::LoadTableFieldDefs() {
  // layout_ must be filled before this, since the field count is read through it.
  fields_.clear();
  for (int i = 1; i <= GetTableFieldCount(); ++i) {
    TFieldDesc& field = fields_.emplace_back(GetTableFieldDesc(i));
    field.OriginNumber = field.Number;
    // The fields of a query result keep the origin they came with, unless a statement reads that
    // result as a source: then the result itself becomes the origin.
    if (!query_result_ || query_source_) field.SetOrigin(GetDatabaseName(), table_name_, field.Name);
  }
  SetFieldFlags();
  record_size_ = layout_.Data->RecordSize;
  record_.assign(static_cast<std::size_t>(record_size_), 0);
}

// Lets the record operations know which fields there are without a look at each. Defaults and checks are the table's.
void TDataCursor::SetFieldFlags() {
  // The flags are gathered with "or", so they must start as false.
  has_value_checks_ = has_defaults_ = has_computed_fields_ = has_auto_inc_ = false;
  for (const TFieldDesc& field : fields_) has_computed_fields_ = has_computed_fields_ || field.Computed;
  // Goes over the table's fields, not fields_: if the cursor shows 2 of 5 fields and a hidden one
  // is required, has_value_checks_ is still true.
  for (int i = 1; i <= GetTableFieldCount(); ++i) {
    const TFieldDesc& field = GetTableFieldDesc(i);
    has_auto_inc_ = has_auto_inc_ || field.IsAutoInc();
    has_value_checks_ = has_value_checks_ || field.Required || !field.Minimum.empty() || !field.Maximum.empty();
    has_defaults_ = has_defaults_ || !field.Default.empty();
  }
}

// Writes the members directly, past the checks of the setters. Suppressed auto-increment is not
// passed on, and of the events only OnPassword.
void TDataCursor::CopySettingsTo(TDataCursor& clone) const {
  clone.table_name_ = table_name_;
  clone.exclusive_ = exclusive_;
  clone.read_only_ = read_only_;
  clone.in_memory_ = in_memory_;
  clone.temporary_ = temporary_;
  clone.query_source_ = query_source_;
  clone.query_result_ = query_result_;
  clone.OnPassword = OnPassword;
}

void TDataCursor::CopyFieldDefsTo(TDataCursor& clone) const {
  clone.fields_ = fields_;
  clone.record_size_ = record_size_;
  // Only the size is taken over, not the current record.
  clone.record_.resize(record_.size());
  // Reads the clone's own layout_, which must therefore be set before.
  clone.SetFieldFlags();
}

// The table's name and the settings for opening stay, so the cursor can be opened again.
void TDataCursor::ForgetTable() {
  layout_ = {};
  key_ = nullptr;
  fields_.clear();
  record_.clear();
  calculator_.reset();
  index_no_ = RecordOrder;
  record_size_ = locked_record_ = 0;
  language_id_ = sort_id_ = 0;
  range_active_ = suppress_auto_inc_ = false;
  has_value_checks_ = has_defaults_ = has_computed_fields_ = has_auto_inc_ = false;
  text_params_ = TTextIndexParams();
  // Must go together with text_params_, or the next table would count the emptied ones as loaded.
  text_params_loaded_ = false;
  searched_text_.clear();
  searched_words_.Clear();

  // A cursor that is opened again needs its handlers set anew, OnPassword included.
  OnPassword = nullptr;
  OnRepairProgress = nullptr;
  OnRepairLog = nullptr;
  OnIndexProgress = OnRestructureProgress = nullptr;
  OnCopyProgress = OnOptimizeProgress = OnImportProgress = OnExportProgress = nullptr;
  OnDataLost = nullptr;
}
