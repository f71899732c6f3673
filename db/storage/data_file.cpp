#include "db/storage/data_file.h"

#include <algorithm>
#include <cmath>

#include "db/storage/scrambled.h"
#include "db/values/collation.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/random.h"
#include "platform/core/text.h"

namespace {

constexpr std::int64_t EngineVersion = 32700;
constexpr int DefaultBlobBlockSize = 512;

constexpr std::int64_t RecordLockBase = 0xFFFFFFFE;
constexpr std::int64_t HeaderLock = 0xFFFFFFFF;

std::string Scrambled(std::string_view text, int most) {
  std::string scrambled(text.substr(0, static_cast<std::size_t>(most)));
  ScrambleText(scrambled.data(), scrambled.size());
  return scrambled;
}

}  // namespace

void TDataHeader::ReadFrom(const std::uint8_t* stored) {
  ChangeCount = Load<std::int32_t>(stored);
  BlobBlockSize = Load<std::int32_t>(stored + 4);
  Version = stored[8];
  FirstFreeRecord = Load<std::int32_t>(stored + 9);
  NextRecordNo = Load<std::int32_t>(stored + 13);
  LastAutoInc = Load<std::int32_t>(stored + 17);
  RecordSize = Load<std::uint16_t>(stored + 21);
  FieldCount = Load<std::uint16_t>(stored + 23);
  BlobFieldCount = Load<std::uint16_t>(stored + 25);
  LastUpdated = Load<double>(stored + 27);
  Description = LoadShortString(stored + 35, MaxDescription);
  Encrypted = stored[86] != 0;
  Password = LoadShortString(stored + 87, MaxPassword);
  LanguageID = Load<std::uint16_t>(stored + 103);
  SortID = Load<std::uint16_t>(stored + 105);
  UserMajorVersion = Load<std::int16_t>(stored + 107);
  UserMinorVersion = Load<std::int16_t>(stored + 109);
  LastBlobChangeNo = Load<std::int32_t>(stored + 112);
  EngineVersion = Load<std::int64_t>(stored + 116);
}

void TDataHeader::WriteTo(std::uint8_t* stored, bool changed) const {
  std::memset(stored, 0, DataHeaderSize);
  Store<std::int32_t>(stored, ChangeCount);
  Store<std::int32_t>(stored + 4, BlobBlockSize);
  stored[8] = Version;
  Store<std::int32_t>(stored + 9, FirstFreeRecord);
  Store<std::int32_t>(stored + 13, NextRecordNo);
  Store<std::int32_t>(stored + 17, LastAutoInc);
  Store<std::uint16_t>(stored + 21, RecordSize);
  Store<std::uint16_t>(stored + 23, FieldCount);
  Store<std::uint16_t>(stored + 25, BlobFieldCount);
  Store<double>(stored + 27, LastUpdated);
  StoreShortString(stored + 35, Description, MaxDescription);
  stored[86] = Encrypted;
  StoreShortString(stored + 87, Password, MaxPassword);
  Store<std::uint16_t>(stored + 103, LanguageID);
  Store<std::uint16_t>(stored + 105, SortID);
  Store<std::int16_t>(stored + 107, UserMajorVersion);
  Store<std::int16_t>(stored + 109, UserMinorVersion);
  stored[111] = changed;
  Store<std::int32_t>(stored + 112, LastBlobChangeNo);
  Store<std::int64_t>(stored + 116, EngineVersion);
}

TDataFile::TDataFile(TTableOfFiles& table) : table_(table) {}

TDataFile::~TDataFile() { TDataFile::Close(); }

void TDataFile::Fail(std::uint16_t code) const {
  RaiseTableError(code, table_.GetTableName(), table_.GetDatabaseName());
}

void TDataFile::Open() {
  if (IsOpen()) return;
  TFileHandler::Open();
  try {
    ReadHeader();
    if (!RestoreBeginning()) {
      if (!table_.ForgivesHeaders()) CheckVersion();
      if (header_.FieldCount > MaxFields) Fail(ENGINE_HEADERCORRUPT);
      ReadDescriptors();
    }
    ResetCache();
  } catch (...) {
    Close();
    throw;
  }
}

void TDataFile::Close() {
  records_.Reset(0, 0);
  cached_size_ = 0;
  fields_.clear();
  stored_fields_.clear();
  TFileHandler::Close();
}

void TDataFile::NewHeader(const TTableProperties& properties, std::span<const TFieldDesc> fields) {
  if (fields.size() > MaxFields) Fail(ENGINE_FLDLIMIT);
  TDataHeader header;
  header.LanguageID = properties.LanguageID;
  header.SortID = properties.SortID;
  header.UserMajorVersion = properties.UserMajorVersion;
  header.UserMinorVersion = properties.UserMinorVersion;
  header.Encrypted = properties.Encrypted;
  header.Password = properties.Encrypted ? Scrambled(properties.Password, MaxPassword) : "";
  header.Description = properties.Encrypted ? Scrambled(properties.Description, MaxDescription)
                                            : properties.Description.substr(0, MaxDescription);
  header.BlobBlockSize = properties.BlobBlockSize;
  header.FieldCount = static_cast<std::uint16_t>(fields.size());

  int record_size = RecordHeaderSize;
  for (const TFieldDesc& field : fields) {
    if (field.IsBlob() && ++header.BlobFieldCount > MaxBlobFields) Fail(ENGINE_BLOBLIMIT);
    if (!field.IsAutoInc() && !field.Computed) record_size += field.DataSize + 1;
  }
  if (record_size > MaxRecordSize) Fail(ENGINE_RECTOOBIG);
  header.RecordSize = static_cast<std::uint16_t>(record_size);

  CreateFile();
  header_ = header;
  blob_field_count_ = header.BlobFieldCount;
  fields_.assign(fields.begin(), fields.end());
  for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i].Position = static_cast<int>(i) + 1;
  stored_fields_.assign(fields.size() * FieldDescSize, 0);
  header_changed_ = descriptors_changed_ = true;
  ResetCache();
}

void TDataFile::EmptyFile() {
  SetSize(GetDataStart());
  table_.MarkWritten();
  if (table_.Directory().Settings().ForceBufferFlush) Flush();
  header_.ChangeCount = 0;
  header_.FirstFreeRecord = 0;
  header_.NextRecordNo = 1;
  header_.LastAutoInc = 0;
  header_changed_ = true;
}

void TDataFile::TakeHeader(const std::uint8_t* stored) {
  TDataHeader header;
  header.ReadFrom(stored);
  // Descriptors and cached records have the sizes of the table that was opened.
  if (cached_size_ && (header.RecordSize != cached_size_ || header.FieldCount != GetFieldCount()))
    Fail(ENGINE_HEADERCORRUPT);
  header_ = std::move(header);
  header_changed_ = false;
}

void TDataFile::ReadHeader() {
  std::uint8_t stored[DataHeaderSize];
  Read(0, stored, DataHeaderSize);
  TakeHeader(stored);
}

bool TDataFile::RefreshHeader() {
  std::uint8_t stored[DataHeaderSize];
  Read(0, stored, DataHeaderSize);
  // The counter may have come back to the same number since a copy of the table was put in its place.
  if (Load<std::int32_t>(stored) == header_.ChangeCount && Load<double>(stored + 27) == header_.LastUpdated)
    return false;
  TakeHeader(stored);
  return true;
}

bool TDataFile::WriteHeader(bool force) {
  if (!force && !header_changed_) return false;
  TDataHeader header = header_;
  header.ChangeCount = Successor(header.ChangeCount);
  header.EngineVersion = EngineVersion;
  const TMoment now = CurrentMoment();
  header.LastUpdated = now.Day - DayOf1899 + static_cast<double>(now.Milliseconds) / DayMilliseconds - DayOf1899;
  // Never the same twice: by it the change journal knows a copy that was made in between.
  if (header.LastUpdated == header_.LastUpdated) header.LastUpdated = std::nextafter(header.LastUpdated, 0.0);
  std::uint8_t stored[DataHeaderSize];
  header.WriteTo(stored, header_changed_);
  Write(0, stored, DataHeaderSize);
  header_ = header;
  header_changed_ = false;
  table_.MarkWritten();
  return true;
}

void TDataFile::MarkHeaderChanged() {
  header_.ChangeCount = Successor(header_.ChangeCount);
  header_changed_ = true;
  table_.MarkWritten();
}

void TDataFile::ReadDescriptors() {
  stored_fields_.resize(std::size_t{header_.FieldCount} * FieldDescSize);
  if (!stored_fields_.empty()) Read(DataHeaderSize, stored_fields_.data(), static_cast<int>(stored_fields_.size()));
  if (header_.Encrypted) ScrambleData(stored_fields_.data(), stored_fields_.size());
  TakeDescriptors();
}

void TDataFile::TakeDescriptors() {
  fields_.resize(header_.FieldCount);
  for (std::size_t i = 0; i < fields_.size(); ++i) {
    fields_[i].ReadFrom(&stored_fields_[i * FieldDescSize]);
    fields_[i].Position = static_cast<int>(i) + 1;
  }
  const auto is_blob = [](const TFieldDesc& field) { return field.IsBlob(); };
  blob_field_count_ = static_cast<int>(std::count_if(fields_.begin(), fields_.end(), is_blob));
  descriptors_changed_ = false;
}

bool TDataFile::WriteDescriptors() {
  if (!descriptors_changed_) return false;
  for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i].WriteTo(&stored_fields_[i * FieldDescSize]);
  std::vector<std::uint8_t> stored = stored_fields_;
  if (header_.Encrypted) ScrambleData(stored.data(), stored.size());
  if (!stored.empty()) Write(DataHeaderSize, stored.data(), static_cast<int>(stored.size()));
  descriptors_changed_ = false;
  table_.MarkWritten();
  return true;
}

int TDataFile::GetBlobBlockSize() const {
  const int size = header_.BlobBlockSize & 0xFFFF;
  return size == 0 ? DefaultBlobBlockSize : size;
}

std::string TDataFile::GetDescription() const {
  return header_.Encrypted ? Scrambled(header_.Description, MaxDescription) : header_.Description;
}

std::string TDataFile::GetPassword() const { return header_.Encrypted ? Scrambled(header_.Password, MaxPassword) : ""; }

void TDataFile::SetTableProperties(std::string_view password, std::string_view description, std::int32_t last_auto_inc,
                                   int user_major_version, int user_minor_version) {
  header_.Password = header_.Encrypted ? Scrambled(password, MaxPassword) : "";
  header_.Description =
      header_.Encrypted ? Scrambled(description, MaxDescription) : std::string(description.substr(0, MaxDescription));
  header_.LastAutoInc = last_auto_inc;
  header_.UserMajorVersion = static_cast<std::int16_t>(user_major_version);
  header_.UserMinorVersion = static_cast<std::int16_t>(user_minor_version);
  header_changed_ = true;
}

void TDataFile::SetLastAutoInc(std::int32_t value) {
  if (value == header_.LastAutoInc) return;
  header_.LastAutoInc = value;
  header_changed_ = true;
}

std::int32_t TDataFile::PeekAutoInc() const { return Successor(header_.LastAutoInc); }

std::int32_t TDataFile::NextAutoInc() {
  header_changed_ = true;
  return header_.LastAutoInc = PeekAutoInc();
}

std::int32_t TDataFile::NextBlobChangeNo() {
  header_changed_ = true;
  // Copies of a table go on from the same number, and new tables begin alike. What is written in one of them must not
  // be taken for that of another.
  constexpr std::int32_t MostSkipped = 1 << 16;
  if (last_blob_change_no_ == 0 && header_.LastBlobChangeNo < INT32_MAX - MostSkipped)
    last_blob_change_no_ = header_.LastBlobChangeNo + static_cast<std::int32_t>(Random(MostSkipped));
  last_blob_change_no_ = Successor(std::max(header_.LastBlobChangeNo, last_blob_change_no_));
  return header_.LastBlobChangeNo = last_blob_change_no_;
}

const TFieldDesc* TDataFile::FindFieldDescByNumber(int number) const {
  for (const TFieldDesc& field : fields_)
    if (field.Number == number) return &field;
  return nullptr;
}

const TFieldDesc* TDataFile::FindFieldDescByName(std::string_view name) const {
  const int position = GetFieldIndex(name);
  return position ? &GetFieldDesc(position) : nullptr;
}

int TDataFile::GetFieldIndex(std::string_view name) const {
  for (const TFieldDesc& field : fields_)
    if (SameText(field.Name, name)) return field.Position;
  for (const TFieldDesc& field : fields_)
    if (CompareLocaleStrings(header_.LanguageID, header_.SortID, field.Name, true, 0, name) == 0) return field.Position;
  return 0;
}

void TDataFile::SetFieldDesc(int position, const TFieldDesc& desc) {
  TFieldDesc& field = fields_[static_cast<std::size_t>(position - 1)];
  field.Number = desc.Number;
  field.Name = desc.Name.substr(0, MaxFieldName);
  field.SubType = desc.SubType;
  field.Description = desc.Description.substr(0, MaxFieldText);
  field.Required = desc.Required;
  field.Minimum = desc.Minimum.substr(0, MaxFieldText);
  field.Maximum = desc.Maximum.substr(0, MaxFieldText);
  field.Default = desc.Default.substr(0, MaxFieldText);
  descriptors_changed_ = true;
}

bool TDataFile::LockRecordByte(std::int32_t number) {
  return ReadOnly || LockRange(rlExclusive, RecordLockBase - number, 1);
}
bool TDataFile::UnlockRecordBytes(std::int32_t first, std::int32_t last) {
  return ReadOnly || UnlockBytes(RecordLockBase - last, last - first + 1);
}
bool TDataFile::LockHeaderByte() { return WaitForRange(rlExclusive, HeaderLock, 1); }
bool TDataFile::UnlockHeaderByte() { return UnlockRange(HeaderLock, 1); }
