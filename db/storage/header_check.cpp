#include <algorithm>
#include <bit>

#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/scrambled.h"
#include "db/values/collation.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/text.h"

namespace {

bool LanguageIsInstalled(const TDataHeader& header) {
  return header.LanguageID == 0 || IsLocaleInstalled(MakeLocaleId(header.LanguageID, header.SortID));
}

// What is wrong with a header and its descriptors, found and, if wanted, mended. It works on copies, so that a repair
// that has to be given up leaves the table as it was.
class THeaderCheck {
 public:
  using TReport = std::function<void(const std::string& finding, bool can_be_fixed)>;

  THeaderCheck(const TDataHeader& header, const std::vector<TFieldDesc>& fields,
               const std::vector<std::uint8_t>& stored_fields, std::int64_t file_size, bool repair, TReport report)
      : Header(header), Fields(fields), stored_fields_(stored_fields), repair_(repair), report_(std::move(report)) {
    const std::int64_t start = DataHeaderSize + static_cast<std::int64_t>(stored_fields.size());
    records_size_ = std::max<std::int64_t>(0, file_size - start);
  }

  TDataHeader Header;
  std::vector<TFieldDesc> Fields;
  std::int64_t PartialRecord = 0;  // bytes of half a record at the end of the file

  // False: the stored record size fits the file and the descriptors' does not, so that they are the damaged ones.
  bool Run() {
    if (Header.Version != TableVersion) {
      Report("Invalid version in table header");
      if (repair_) Header.Version = TableVersion;
    }
    // One that nobody knows would keep the table closed. Without a language texts stand in the order of their bytes.
    if (!LanguageIsInstalled(Header)) {
      Report("Invalid language in table header");
      if (repair_) Header.LanguageID = Header.SortID = 0;
    }
    for (const TFieldDesc& field : Fields) names_.push_back(Folded(field.Name));
    for (std::size_t i = 0; i < Fields.size(); ++i) CheckField(i);

    if (Header.RecordSize != offset_) {
      Report("Invalid physical record length in table header");
      if (repair_ && (offset_ > MaxRecordSize || Fit(offset_) == 0 || Fit(Header.RecordSize) > Fit(offset_)))
        return false;
      if (repair_) Header.RecordSize = static_cast<std::uint16_t>(offset_);
    }
    PartialRecord = records_size_ % offset_;
    if (PartialRecord > 0) Report("Physical records not aligned on even record size boundaries");
    const auto count = static_cast<std::int32_t>(std::min<std::int64_t>(records_size_ / offset_, MaxRecords));
    if (Header.NextRecordNo != count + 1) {
      Report("Physical record count not correct");
      if (repair_) Header.NextRecordNo = count + 1;
    }
    if (Header.FirstFreeRecord < 0 || Header.FirstFreeRecord > count) Report("Invalid next free record pointer");
    const auto is_blob = [](const TFieldDesc& field) { return field.IsBlob(); };
    const auto blobs = std::count_if(Fields.begin(), Fields.end(), is_blob);
    if (Header.BlobFieldCount != blobs) {
      Report("Invalid BLOB field count in table header");
      if (repair_) Header.BlobFieldCount = static_cast<std::uint16_t>(blobs);
    }
    return true;
  }

 private:
  static std::string Folded(std::string_view name) { return LowerCase(StrTrimChar(name, ' ')); }

  void Report(const std::string& finding, bool can_be_fixed = true) { report_(finding, can_be_fixed); }

  // How well records of this size fill the file.
  int Fit(int size) const {
    if (records_size_ == 0) return 2;
    if (size < RecordHeaderSize || records_size_ % size != 0) return 0;
    return records_size_ / size + 1 == Header.NextRecordNo ? 2 : 1;
  }

  void CheckField(std::size_t i) {
    TFieldDesc& field = Fields[i];
    const std::string name = field.Name;
    const std::string in_header = " for field " + name + " in table header";
    const auto mend = [&](const std::string& finding, auto& value, auto sound) {
      Report(finding);
      if (repair_) value = sound;
    };

    CheckName(i, in_header);
    MendType(i, in_header);
    MendSize(i, in_header);

    const bool has_size = field.Type == eftString || field.Type == eftBytes || field.Type == eftVarBytes;
    if (field.Type == eftNone) Report("Invalid field data type (Unknown)" + in_header, false);
    const std::string length = "Invalid field length" + in_header;
    if (has_size && field.Size == 0)
      Report(length + " (0)", false);
    else if (has_size && field.Size > MaxFieldSize)
      mend(length + " (" + std::to_string(field.Size) + ")", field.Size, static_cast<std::uint8_t>(MaxFieldSize));
    else if (!has_size && field.Size != 0)
      mend(length, field.Size, std::uint8_t{0});

    const auto suits = [&](const std::string& text) { return IsValidFieldValue(text, field.Type); };
    if (!suits(field.Default)) mend("Invalid default value" + in_header, field.Default, "");
    if (!suits(field.Minimum)) mend("Invalid minimum value" + in_header, field.Minimum, "");
    if (!suits(field.Maximum)) mend("Invalid maximum value" + in_header, field.Maximum, "");
    if (field.Computed) mend("Invalid computed flag" + in_header, field.Computed, false);  // no stored field is
    if (field.Type != eftBCD && field.Decimals != 0)
      mend("Invalid field decimals" + in_header, field.Decimals, std::uint8_t{0});
    SetFieldDataSize(field);
    SetFieldDataDecimals(field);

    const int offset = field.IsAutoInc() ? AutoIncOffset : offset_;
    if (field.Offset != offset)
      mend("Invalid field offset" + in_header, field.Offset, static_cast<std::uint16_t>(offset));
    const int position = static_cast<int>(i) + 1;
    if (field.Number != position) mend("Invalid field number" + in_header, field.Number, position);
    if (!field.IsAutoInc()) offset_ += field.DataSize + 1;
  }

  // The place of the auto-increment field, and the size and subtype of a BLOB, still say what they are. Of the others
  // the descriptor says once more how many bytes they take, and the field behind them where they end.
  void MendType(std::size_t i, const std::string& in_header) {
    TFieldDesc &field = Fields[i], sized = field;
    SetFieldDataSize(sized);
    const bool was_auto_inc = field.Offset == AutoIncOffset && !field.IsAutoInc();
    const bool was_blob =
        field.SubType >= estMemo && field.SubType <= estTypedBinary && field.DataSize == 8 && !field.IsBlob();
    const bool may_be_size = field.Type == eftString && field.Size != 0;
    const bool fits = sized.DataSize == field.DataSize || may_be_size || field.IsAutoInc() || !EndsBeforeNext(i);
    const EngineFieldType type = was_auto_inc ? eftInt32 : was_blob ? eftBlob : fits ? field.Type : FittingType(field);
    if (type == field.Type && !was_auto_inc) return;
    Report("Invalid field data type" + in_header);
    if (!repair_) return;
    field.Type = type;
    if (was_auto_inc) field.SubType = estAutoInc;
  }

  // Of the types that take these bytes the one that has most bits in common with the stored one.
  EngineFieldType FittingType(const TFieldDesc& field) const {
    const auto blobs =
        std::count_if(Fields.begin(), Fields.end(), [](const TFieldDesc& each) { return each.IsBlob(); });
    if (field.DataSize == FixedDataSize(eftBlob) && blobs < Header.BlobFieldCount) return eftBlob;
    EngineFieldType best = field.Type;
    int fewest = 9;
    for (const EngineFieldType type : {eftString, eftDate, eftBoolean, eftInt16, eftInt32, eftFloat, eftBCD, eftBytes,
                                       eftTime, eftTimeStamp, eftWord, eftRaw10, eftVarBytes, eftInt64}) {
      TFieldDesc other = field;
      other.Type = type;
      SetFieldDataSize(other);
      const int bits = std::popcount(static_cast<unsigned>(type ^ field.Type));
      if (other.DataSize != field.DataSize || (FixedDataSize(type) == 0) != (field.Size != 0) || bits >= fewest)
        continue;
      best = type;
      fewest = bits;
    }
    return best;
  }

  // The descriptor says once more how many bytes a text takes, and the field behind it where they end.
  void MendSize(std::size_t i, const std::string& in_header) {
    TFieldDesc& field = Fields[i];
    const bool differs = field.Type == eftString && field.Size != 0 && field.DataSize != field.Size + 1;
    if (!differs || field.DataSize < 2 || field.DataSize > MaxFieldSize + 1 || !EndsBeforeNext(i)) return;
    Report("Invalid field length" + in_header);
    if (repair_) field.Size = static_cast<std::uint8_t>(field.DataSize - 1);
  }

  bool EndsBeforeNext(std::size_t i) const {
    const int end = Fields[i].Offset + Fields[i].DataSize + 1;
    const auto next = std::find_if(Fields.begin() + static_cast<std::ptrdiff_t>(i) + 1, Fields.end(),
                                   [](const TFieldDesc& field) { return !field.IsAutoInc(); });
    return end == (next == Fields.end() ? Header.RecordSize : next->Offset);
  }

  void CheckName(std::size_t i, const std::string& in_header) {
    TFieldDesc& field = Fields[i];
    const auto rename = [&](const std::string& name) {
      if (!repair_) return;
      field.Name = name.substr(0, MaxFieldName);
      names_[i] = Folded(field.Name);
    };
    if (names_[i].empty()) {
      Report("Invalid field name (blank) for field # " + std::to_string(field.Number) + " in table header");
      rename("Repaired_Fld" + std::to_string(field.Number));
    } else if (!IsIdentStartChar(field.Name[0])) {
      Report("Invalid field name (first character)" + in_header);
      rename("_" + field.Name);
    }
    if (stored_fields_[i * FieldDescSize + 2] > MaxFieldName) Report("Invalid field name (too long)" + in_header);
    if (names_[i].empty() || IsOnly(i)) return;
    Report("Invalid field name (duplicate)" + in_header);
    const std::string name = field.Name;
    for (std::size_t number = i + 1; repair_ && !IsOnly(i); number += Fields.size())
      rename("_" + std::to_string(number) + name);
  }

  bool IsOnly(std::size_t i) const { return std::count(names_.begin(), names_.end(), names_[i]) == 1; }

  const std::vector<std::uint8_t>& stored_fields_;
  const bool repair_;
  const TReport report_;
  std::int64_t records_size_;
  std::vector<std::string> names_;
  int offset_ = RecordHeaderSize;  // of the next field; of the record's end after the last one
};

}  // namespace

void TDataFile::CheckVersion() const {
  if (header_.Version != TableVersion) Fail(ENGINE_OLDVERSION);
}

void TDataFile::CheckHeader() {
  CheckVersion();
  if (!LanguageIsInstalled(header_)) Fail(ENGINE_CANNOTLOADLDDRV);
  bool sound = true;
  const auto report = [&](const std::string&, bool) { sound = false; };
  THeaderCheck check(header_, fields_, stored_fields_, GetSize(), false, report);
  check.Run();
  if (header_.BlobFieldCount > 0 && GetBlobBlockSize() < LeastBlockSize) sound = false;
  if (!sound) Fail(ENGINE_HEADERCORRUPT);
  for (std::size_t i = 0; i < fields_.size(); ++i) {
    fields_[i].DataSize = check.Fields[i].DataSize;
    fields_[i].DataDecimals = check.Fields[i].DataDecimals;
  }
}

// Whether so many descriptors make records of the size that the header names.
bool TDataFile::DescriptorsFit(std::int64_t count, bool encrypted) {
  if (count < 1 || count > MaxFields) return false;
  std::vector<std::uint8_t> stored(static_cast<std::size_t>(count) * FieldDescSize);
  const int size = static_cast<int>(stored.size());
  if (Read(DataHeaderSize, stored.data(), size, true) < size) return false;
  if (encrypted) ScrambleData(stored.data(), stored.size());
  int record_size = RecordHeaderSize;
  for (int i = 0; i < count; ++i) {
    TFieldDesc field;
    field.ReadFrom(&stored[static_cast<std::size_t>(i) * FieldDescSize]);
    if (field.Number != i + 1) return false;
    SetFieldDataSize(field);
    if (!field.IsAutoInc()) record_size += field.DataSize + 1;
  }
  return record_size == header_.RecordSize;
}

// With a wrong number of fields, or wrongly taken for scrambled, everything behind the header would be misread, and a
// repair would make the worst of it. The rest of the file tells what is right.
void TDataFile::FitHeaderToFile() {
  const std::int64_t records_size = std::int64_t{header_.NextRecordNo} * header_.RecordSize - header_.RecordSize;
  const std::int64_t measured = (GetSize() - records_size - DataHeaderSize) / FieldDescSize;
  for (const bool encrypted : {header_.Encrypted, !header_.Encrypted}) {
    for (const std::int64_t count : {std::int64_t{header_.FieldCount}, measured}) {
      if (!DescriptorsFit(count, encrypted)) continue;
      if (count != header_.FieldCount) mended_at_opening_.push_back("Invalid field count in table header");
      if (encrypted != header_.Encrypted) mended_at_opening_.push_back("Invalid encryption flag in table header");
      header_.FieldCount = static_cast<std::uint16_t>(count);
      header_.Encrypted = encrypted;
      return;
    }
  }
}

// Whether there is a BLOB file hangs on it.
void TDataFile::MendBlobFieldCount() {
  bool readable = true;
  const auto note = [&](const std::string&, bool can_be_fixed) { readable = readable && can_be_fixed; };
  THeaderCheck check(header_, fields_, stored_fields_, GetSize(), true, note);
  if (!check.Run() || !readable || check.Header.BlobFieldCount == header_.BlobFieldCount) return;
  header_.BlobFieldCount = check.Header.BlobFieldCount;
  mended_at_opening_.push_back("Invalid BLOB field count in table header");
}

std::vector<TBlobPlace> TDataFile::GetFirstBlobs() {
  constexpr int MostRecords = 1000;
  constexpr std::size_t Enough = 64;
  std::vector<TBlobPlace> blobs;
  std::vector<std::uint8_t> record(header_.RecordSize);
  if (header_.RecordSize < RecordHeaderSize) return blobs;
  for (std::int32_t number = 1; number <= MostRecords && blobs.size() < Enough; ++number) {
    if (Read(RecordPosition(number), record.data(), header_.RecordSize, true) < header_.RecordSize) break;
    if (header_.Encrypted) ScrambleData(record.data(), record.size());
    if (record::Status(record.data()) != record::Active) continue;
    for (const TFieldDesc& field : fields_) {
      if (!field.IsBlob() || field.Offset + 9 > header_.RecordSize || record[field.Offset] == 0) continue;
      const std::uint8_t* value = &record[field.Offset + std::size_t{1}];
      const TBlobPlace place{Load<std::int32_t>(value), Load<std::int32_t>(value + 4)};
      if (place.FirstBlock > 0) blobs.push_back(place);
    }
  }
  return blobs;
}

void TDataFile::MendBlobBlockSize(int size) {
  header_.BlobBlockSize = size;
  mended_at_opening_.push_back("Invalid BLOB block size in table header");
}

bool TDataFile::VerifyRepairHeader(TStorageCursor& cursor, bool verify_only) {
  bool sound = true;
  const auto report = [&](const std::string& finding, bool can_be_fixed) {
    sound = false;
    const char* outcome = verify_only ? "" : can_be_fixed ? ", error fixed" : ", error cannot be fixed";
    cursor.DoRepairLog(finding + outcome);
  };
  for (const std::string& finding : mended_at_opening_) report(finding, true);
  THeaderCheck check(header_, fields_, stored_fields_, GetSize(), !verify_only, report);
  const bool can_go_on = check.Run();
  if (verify_only) return sound;
  if (!can_go_on || GetSize() < GetDataStart()) Fail(ENGINE_HEADERCORRUPT);

  if (check.PartialRecord > 0) {
    SetSize(GetSize() - check.PartialRecord);
    table_.MarkWritten();
    if (table_.Directory().Settings().ForceBufferFlush) Flush();
  }
  const bool resized = check.Header.RecordSize != header_.RecordSize;
  mended_at_opening_.clear();
  header_ = check.Header;
  header_.FirstFreeRecord = 0;
  fields_ = check.Fields;
  for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i].WriteTo(&stored_fields_[i * FieldDescSize]);
  header_changed_ = descriptors_changed_ = true;
  if (resized) ResetCache();
  return sound;
}
