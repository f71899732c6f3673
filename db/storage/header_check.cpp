#include <algorithm>
#include <utility>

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

  // False: header, descriptors and file disagree about what is in a record, which a repair would take apart in wrong
  // places.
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
      if (repair_ && (offset_ > MaxRecordSize || records_size_ != (Header.NextRecordNo - std::int64_t{1}) * offset_))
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
      if (repair_ && Header.BlobFieldCount > blobs) return false;
      if (repair_) Header.BlobFieldCount = static_cast<std::uint16_t>(blobs);
    }
    return true;
  }

 private:
  static std::string Folded(std::string_view name) { return LowerCase(StrTrimChar(name, ' ')); }

  void Report(const std::string& finding, bool can_be_fixed = true) { report_(finding, can_be_fixed); }

  void CheckField(std::size_t i) {
    TFieldDesc& field = Fields[i];
    const std::string name = field.Name;
    const std::string in_header = " for field " + name + " in table header";
    const auto mend = [&](const std::string& finding, auto& value, auto sound) {
      Report(finding);
      if (repair_) value = sound;
    };

    CheckName(i, in_header);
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

std::int64_t StartOfRecords(std::size_t fields) {
  return static_cast<std::int64_t>(DataHeaderSize + fields * FieldDescSize);
}

// Whether that many of the fields with these sizes are what the table says that it has.
bool HasFields(const TDataHeader& header, std::size_t count, const std::vector<std::int64_t>& sizes) {
  return header.Version == TableVersion && header.FieldCount == count && header.RecordSize == sizes[count];
}

// Whether the record with that number says so itself, as each active one does.
bool NamesItself(TDataFile& file, std::int64_t at, std::int64_t number, bool scrambled) {
  std::uint8_t record[RecordHeaderSize];
  if (file.Read(at, record, RecordHeaderSize, true) != RecordHeaderSize) return false;
  if (scrambled) ScrambleData(record, RecordHeaderSize);
  return record::Status(record) == record::Active && record::Link(record) == number;
}

// How many fields the records have, if `sizes` are those of records with none, one, two ... of them. 0: another number.
std::size_t CountFields(TDataFile& file, const std::vector<std::int64_t>& sizes) {
  // A header that agrees with the size of its file is right. The table may be of a later version, or another one.
  const TDataHeader& header = file.GetHeader();
  const std::int64_t size = file.GetSize(), records_size = (header.NextRecordNo - std::int64_t{1}) * header.RecordSize;
  const bool has_some = header.FieldCount < sizes.size() && HasFields(header, header.FieldCount, sizes);
  if (header.Version == TableVersion && size == StartOfRecords(header.FieldCount) + records_size)
    return has_some ? header.FieldCount : 0;

  // Else the records tell, each of which holds its number. Other numbers look like records here and there, so the most
  // signs count.
  const auto count_signs = [&](std::size_t fields, std::int64_t record_size, bool scrambled) {
    const std::int64_t rest = size - StartOfRecords(fields), count = rest / record_size;
    int records = 0;
    for (std::int64_t number = 1; number <= count; ++number)
      records += NamesItself(file, StartOfRecords(fields) + (number - 1) * record_size, number, scrambled);
    return records == 0 ? 0 : records + (rest % record_size == 0);
  };
  std::size_t found = 0;
  int most = 0;
  for (std::size_t fields = sizes.size() - 1; fields > 0; --fields) {
    int signs = count_signs(fields, sizes[fields], false);
    if (signs > 0 && has_some && fields == header.FieldCount) ++signs;
    if (signs > most) found = fields, most = signs;
  }
  // Empty, with all fields: then at most a descriptor looks like a record. With less fields it was cut off there.
  if (most <= 2 && size == StartOfRecords(sizes.size() - 1)) found = sizes.size() - 1;
  // A table of a later version may have been cut off, too.
  const bool has_others = header.Version == TableVersion && !has_some && header.RecordSize >= RecordHeaderSize;
  if (has_others && count_signs(header.FieldCount, header.RecordSize, header.Encrypted) > most) return 0;
  return found;
}

}  // namespace

bool TDataFile::RestoreBeginning() {
  beginning_restored_ = false;
  if (new_file_.empty()) return false;
  const auto* beginning = reinterpret_cast<const std::uint8_t*>(new_file_.data());
  TDataHeader header;
  header.ReadFrom(beginning);
  if (header.Encrypted) return false;  // descriptors and records of a scrambled table cannot be read as they stand
  std::vector<std::int64_t> sizes = {RecordHeaderSize};  // of a record with none, one, two ... of the fields
  std::vector<int> blobs = {0};                          // how many of those are BLOBs
  for (std::size_t at = DataHeaderSize; at < new_file_.size(); at += FieldDescSize) {
    TFieldDesc field;
    field.ReadFrom(beginning + at);
    sizes.push_back(sizes.back() + (field.IsAutoInc() ? 0 : field.DataSize + 1));
    blobs.push_back(blobs.back() + field.IsBlob());
  }
  const std::size_t fields = CountFields(*this, sizes);
  if (fields == 0) return false;

  const std::int64_t start = StartOfRecords(fields);
  const bool has_header = HasFields(header_, fields, sizes);  // then its numbers are right, too
  // A table that was made plain may have been scrambled since. Then its header and its records agree on that, and under
  // the header of a plain table the records would be lost.
  if (has_header && header_.Encrypted)
    for (std::int64_t at = start, number = 1; at < GetSize(); at += sizes[fields], ++number)
      if (NamesItself(*this, at, number, true)) return false;
  if (has_header) {
    const TDataHeader as_new = std::exchange(header, header_);
    header.Description = as_new.Description;
    header.Encrypted = as_new.Encrypted;
    header.Password = as_new.Password;
    header.LanguageID = as_new.LanguageID;
    header.SortID = as_new.SortID;
  } else {
    header.FieldCount = static_cast<std::uint16_t>(fields);
    header.RecordSize = static_cast<std::uint16_t>(sizes[fields]);
    header.NextRecordNo = static_cast<std::int32_t>((GetSize() - start) / sizes[fields]) + 1;
  }
  header.BlobFieldCount = static_cast<std::uint16_t>(blobs[fields]);
  // Whoever made the table knows what it may lack, also with all fields: an upgrade may have been cut off.
  if (!has_header || fields + 1 < sizes.size()) header.UserMinorVersion = 0;
  std::vector<std::uint8_t> stored(static_cast<std::size_t>(start)), right(beginning, beginning + start);
  Read(0, stored.data(), static_cast<int>(stored.size()));
  header.WriteTo(right.data(), stored[111] != 0);
  beginning_restored_ = stored != right;
  header_ = header;
  stored_fields_.assign(right.begin() + DataHeaderSize, right.end());
  TakeDescriptors();
  return true;
}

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

bool TDataFile::VerifyRepairHeader(TStorageCursor& cursor, bool verify_only) {
  bool sound = true;
  const auto report = [&](const std::string& finding, bool can_be_fixed) {
    sound = false;
    const char* outcome = verify_only ? "" : can_be_fixed ? ", error fixed" : ", error cannot be fixed";
    cursor.DoRepairLog(finding + outcome);
  };
  if (beginning_restored_) report("Invalid table header", true);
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
  header_ = check.Header;
  header_.FirstFreeRecord = 0;
  fields_ = check.Fields;
  for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i].WriteTo(&stored_fields_[i * FieldDescSize]);
  header_changed_ = descriptors_changed_ = true;
  if (resized) ResetCache();
  return sound;
}
