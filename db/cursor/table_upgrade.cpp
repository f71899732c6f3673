#include <algorithm>
#include <cstring>

#include "db/cursor/local_cursor.h"
#include "db/cursor/whole_table.h"
#include "db/storage/engine_library.h"
#include "db/storage/scrambled.h"
#include "db/values/collation.h"
#include "db/values/value_text.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"

// Tables of older versions. The version is byte 8 of the data header, which has had its present form from the first.
//
//   0 to 2   Field descriptors of 265 bytes, index header of 2560 bytes.
//   3        Field descriptors of 768 bytes, without a character case. Stop words and the like in data pages, as now.
//   4        BLOB fields with a change number behind the first block, 9 bytes in place of 5.
//   5        The present one. BCD values have 34 bytes in place of 8, and BLOBs are chains of block numbers. Before, a
//            place in the BLOB file was its distance from the beginning.
//
// A field descriptor of versions 0 to 2 (strings with their length first):
//
//     0   2  number                88   2  place of the null byte in the record
//     2  31  name                  90   1  required
//    33  51  description           92  51  minimum
//    84   4  type, subtype,       143  51  maximum
//            size, decimals       194  51  default
//
// An index header of versions 0 to 2 has the change counter at 0, the number of secondary indexes at 13 and from 14 on
// the definitions, 76 bytes each, the primary one first:
//
//     0  31  name                  35   1  number of fields
//    31   1  size of a key         36  32  their numbers
//    32   3  descending, without   68   8  root page, first free page
//            letter case, unique

namespace {

constexpr int EngineVersion = 32700;
constexpr TExtensions OldExtensions = {".BUP", ".IUP", ".DUP"};
constexpr int OldFieldDescSize = 265, OldIndexHeaderSize = 2560, OldIndexDescSize = 76;
constexpr int IndexCountAt = 13, IndexDescsAt = 14;
constexpr int OldBcdSize = 8;
constexpr std::int64_t PieceSize = 1 << 20;

struct TOldField {
  TFieldDesc Field;  // as it will be
  int Offset = 0;    // as it was
  int Size = 0;      // of the value then
  int Decimals = 0;
};

class TTableUpgrade {
 public:
  TTableUpgrade(TLocalCursor& cursor) : cursor_(cursor), name_(cursor.GetTableName()), work_(cursor) {
    for (std::size_t i = 0; i < files_.size(); ++i) {
      TFileHandler& file = *files_[i];
      file.FileName = cursor.Directory()->GetPath() + name_ + TableExtensions[i];
      file.InMemory = cursor.IsInMemory();
      file.Exclusive = true;
    }
  }

  void Run() {
    data_.Open();
    TTableWrites writes;  // takes back an upgrade that was cut off
    if (!data_.InMemory && !data_.ReadOnly && writes.SetTable(cursor_.Directory()->GetPath(), name_)) writes.Recover();

    std::uint8_t stored[DataHeaderSize];
    data_.Read(0, stored, DataHeaderSize);
    header_.ReadFrom(stored);
    if (header_.Encrypted) {
      std::string password = header_.Password;
      ScrambleText(password.data(), password.size());
      cursor_.AskForPassword(password);
    }
    version_ = header_.Version;
    if (version_ == TableVersion)
      return Log(name_ + " is already at the highest table version of " + new_version_ + ", upgrade aborted");
    if (version_ > TableVersion)
      return Log(name_ + " is already at a higher table version then the current engine version, upgrade aborted");
    if (data_.ReadOnly) cursor_.Raise(ENGINE_OSEACCES);

    const std::string title = "Upgrade of table " + name_ + " to version " + new_version_;
    Log(title + " started at " + DateTimeToStr(Now()));
    for (TFileHandler* file : {&index_, &blob_})
      if (file->Exists()) file->Open();
    CheckVersion();
    ConvertData();
    if (index_.IsOpen() && cursor_.UpgradesIndexes) ConvertIndexes();
    if (header_.BlobFieldCount > 0) ConvertBlobs();
    BuildIndexes();
    CopyFilesAside(files_, OldExtensions);
    ReplaceContents(*cursor_.Directory(), name_, files_, FilesOf(work_.Cursor.Table()));
    Log(title + " completed at " + DateTimeToStr(Now()));
  }

 private:
  void Log(const std::string& line) { cursor_.Tell(cursor_.OnUpgradeLog, line); }
  void LogUpgraded(const std::string& what) { Log(what + " upgraded to latest table version " + new_version_); }
  TProgress ProgressOf(const std::string& what) {
    return {cursor_.Directory()->Session(), [this, step = "Upgrading " + what + " for " + name_](int percent) {
              cursor_.Tell(cursor_.OnUpgradeProgress, step, percent);
            }};
  }

  // Raises 8961 when another file has the present version: then the data header is damaged, and the table is not old.
  void CheckVersion() {
    for (TFileHandler* file : {&index_, &blob_}) {
      std::uint8_t version = 0;
      if (!file->IsOpen() || header_.Encrypted) continue;
      file->Read(8, &version, 1, true);
      if (version == TableVersion) cursor_.Raise(ENGINE_HEADERCORRUPT);
    }
  }

  void CreateFile(TFileHandler& file, const char* extension) {
    file.FileName = work_.Cursor.Directory()->GetPath() + work_.Cursor.GetTableName() + extension;
    file.InMemory = data_.InMemory;
    file.CreateFile();
  }
  void Scramble(void* data, std::size_t size) {
    if (header_.Encrypted) ScrambleData(data, size);
  }

  // --- The data file

  void ReadFields(const std::vector<std::uint8_t>& stored, int size) {
    const TLocale written_in = GetLocaleFormatSettings(header_.LanguageID, header_.SortID);
    TProgress progress = ProgressOf("field definitions");
    int offset = RecordHeaderSize;
    for (int i = 0; i < header_.FieldCount; ++i) {
      const std::uint8_t* at = &stored[static_cast<std::size_t>(i) * static_cast<std::size_t>(size)];
      TOldField old;
      TFieldDesc& field = old.Field;
      if (version_ <= 2) {
        field.Number = Load<std::uint16_t>(at);
        field.Name = LoadShortString(at + 2, MaxFieldName);
        field.Description = LoadShortString(at + 33, MaxFieldText);
        field.Type = static_cast<EngineFieldType>(at[84]);
        field.SubType = static_cast<EngineFieldSubType>(at[85]);
        field.Size = at[86];
        field.Decimals = at[87];
        field.Offset = Load<std::uint16_t>(at + 88);
        field.Required = at[90] != 0;
        field.Minimum = LoadShortString(at + 92, MaxFieldText);
        field.Maximum = LoadShortString(at + 143, MaxFieldText);
        field.Default = LoadShortString(at + 194, MaxFieldText);
      } else {
        field.ReadFrom(at);
        field.Computed = false;
        if (version_ == 3) field.CharCase = eccAsEntered;
      }
      old.Offset = field.Offset;
      old.Decimals = version_ <= 2 ? field.Decimals : field.DataDecimals;
      for (std::string* text : {&field.Minimum, &field.Maximum, &field.Default}) {
        try {
          *text = ConvertLegacyValueText(*text, field.Type, written_in);
        } catch (const EConvertError&) {  // the repair at the end removes the text and reports it
        }
      }
      SetFieldDataSize(field);
      SetFieldDataDecimals(field);
      field.Offset = static_cast<std::uint16_t>(field.IsAutoInc() ? AutoIncOffset : offset);
      if (!field.IsAutoInc()) offset += field.DataSize + 1;
      old.Size = field.IsBlob() ? (version_ == 4 ? 8 : 4) : field.Type == eftBCD ? OldBcdSize : field.DataSize;
      if (!field.IsAutoInc() && (old.Offset < RecordHeaderSize || old.Offset + 1 + old.Size > header_.RecordSize))
        cursor_.Raise(ENGINE_HEADERCORRUPT);
      fields_.push_back(std::move(old));
      progress.Done(i + 1, header_.FieldCount);
    }
    progress.End();
    if (offset > MaxRecordSize) cursor_.Raise(ENGINE_RECTOOBIG);
    new_record_size_ = static_cast<std::uint16_t>(offset);
  }

  void ConvertData() {
    const int desc_size = version_ <= 2 ? OldFieldDescSize : FieldDescSize;
    const bool has_fields = header_.FieldCount > 0 && header_.FieldCount <= MaxFields;
    if (!has_fields || header_.RecordSize < RecordHeaderSize) cursor_.Raise(ENGINE_HEADERCORRUPT);
    std::vector<std::uint8_t> stored(std::size_t{header_.FieldCount} * static_cast<std::size_t>(desc_size));
    data_.Read(DataHeaderSize, stored.data(), static_cast<int>(stored.size()));
    Scramble(stored.data(), stored.size());
    ReadFields(stored, desc_size);
    const auto is_blob = [](const TOldField& field) { return field.Field.IsBlob(); };
    header_.BlobFieldCount = static_cast<std::uint16_t>(std::count_if(fields_.begin(), fields_.end(), is_blob));

    // All records in the file count, because the header may not have been written in time.
    const std::int64_t start = DataHeaderSize + static_cast<std::int64_t>(stored.size());
    const auto count = static_cast<int>((data_.GetSize() - start) / header_.RecordSize);
    const int old_size = header_.RecordSize;
    header_.Version = TableVersion;
    header_.RecordSize = new_record_size_;
    header_.NextRecordNo = std::max(header_.NextRecordNo, count + 1);  // the repair at the end reports what is cut off
    if (version_ < 4) header_.LastBlobChangeNo = header_.BlobFieldCount * count;
    header_.EngineVersion = EngineVersion;

    TFileHandler made;
    CreateFile(made, ".DAT");
    std::uint8_t new_header[DataHeaderSize];
    header_.WriteTo(new_header, true);
    made.Write(0, new_header, DataHeaderSize);
    std::vector<std::uint8_t> descs(fields_.size() * FieldDescSize);
    for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i].Field.WriteTo(&descs[i * FieldDescSize]);
    Scramble(descs.data(), descs.size());
    made.Write(DataHeaderSize, descs.data(), static_cast<int>(descs.size()));
    LogUpgraded("Field definitions of " + name_);

    TProgress progress = ProgressOf("records");
    const int most = static_cast<int>(std::max<std::int64_t>(1, PieceSize / old_size));
    const auto old_step = static_cast<std::size_t>(old_size), new_step = std::size_t{new_record_size_};
    std::vector<std::uint8_t> from(static_cast<std::size_t>(most) * old_step), to;
    std::int64_t at = DataHeaderSize + static_cast<std::int64_t>(descs.size());
    for (int done = 0; done < count;) {
      const int piece = std::min(most, count - done);
      data_.Read(start + std::int64_t{done} * old_size, from.data(), piece * old_size);
      to.assign(static_cast<std::size_t>(piece) * new_step, 0);
      for (int i = 0; i < piece; ++i) {
        std::uint8_t* old = &from[static_cast<std::size_t>(i) * old_step];
        std::uint8_t* record = &to[static_cast<std::size_t>(i) * new_step];
        Scramble(old, old_step);
        ConvertRecord(done + i, old, record);
        Scramble(record, new_step);
      }
      made.Write(at, to.data(), static_cast<int>(to.size()));
      at += static_cast<std::int64_t>(to.size());
      progress.Done(done += piece, count);
    }
    progress.End();
    LogUpgraded(std::to_string(count) + " records of " + name_);
  }

  // `number` counts from 0.
  void ConvertRecord(int number, const std::uint8_t* old, std::uint8_t* record) {
    std::memcpy(record, old, RecordHeaderSize);
    int blob = 0;
    for (const TOldField& field : fields_) {
      if (field.Field.IsAutoInc()) continue;
      const std::uint8_t* from = old + field.Offset;
      std::uint8_t* to = record + field.Field.Offset;
      to[0] = from[0];
      if (field.Field.IsBlob()) {
        Store<std::int32_t>(to + 1, BlockNo(Load<std::int32_t>(from + 1)));
        ++blob;
        Store<std::int32_t>(to + 5,
                            version_ == 4 ? Load<std::int32_t>(from + 5) : number * header_.BlobFieldCount + blob);
      } else if (field.Field.Type == eftBCD) {
        if (from[0] != 0) CurrencyToBCD(field.Decimals, to + 1, LegacyBCDToCurrency(Load<std::int64_t>(from + 1)));
      } else {
        std::memcpy(to + 1, from + 1, static_cast<std::size_t>(field.Size));
      }
    }
  }

  int BlockSize() const {
    const int size = header_.BlobBlockSize & 0xFFFF;
    return size == 0 ? 512 : size;
  }
  std::int32_t BlockNo(std::int32_t offset) const {
    return offset > 0 ? (offset - BlobHeaderSize) / BlockSize() + 1 : offset;
  }

  // --- The index file: what the indexes are, and how texts fall into words

  // Reads the pages with the text index parameters, and numbers them from 1. A broken chain stays broken: the repair at
  // the end reports it, and takes the usual parameters.
  std::vector<std::uint8_t> ReadTextIndexPages(int page_no) {
    std::vector<std::uint8_t> pages;
    const std::int64_t end = index_.GetSize() / PageSize;
    for (std::int32_t next = 2; page_no > 0 && page_no < end && next <= end; ++next) {
      pages.resize(pages.size() + PageSize);
      std::uint8_t* page = &pages[pages.size() - PageSize];
      index_.Read(std::int64_t{page_no} * PageSize, page, PageSize);
      Scramble(page, PageSize);
      page_no = Load<std::int32_t>(page + 7);
      if (page_no != 0) Store<std::int32_t>(page + 7, next);
      Scramble(page, PageSize);
    }
    return pages;
  }

  void ConvertIndexes() {
    std::vector<std::uint8_t> stored(IndexHeaderSize);
    const int size = version_ <= 2 ? OldIndexHeaderSize : IndexHeaderSize;
    index_.Read(0, stored.data(), size);
    Scramble(stored.data(), static_cast<std::size_t>(size));
    TIndexHeader header;
    if (version_ <= 2) {
      TProgress progress = ProgressOf("index definitions");
      header.ChangeCount = Load<std::int32_t>(stored.data());
      header.IndexCount = std::min<int>(stored[IndexCountAt], MaxSecondaryIndexes);
      for (int i = 0; i <= header.IndexCount; ++i) {
        header.Descs[static_cast<std::size_t>(i)] =
            ReadIndexDesc(&stored[static_cast<std::size_t>(IndexDescsAt + i * OldIndexDescSize)]);
        progress.Done(i + 1, header.IndexCount + 1);
      }
      progress.End();
      header.InternalPrimaryIndex = header.Descs[PrimaryIndex].FieldCount == 0;
    } else {
      header.ReadFrom(stored.data());
    }
    const std::vector<std::uint8_t> pages = ReadTextIndexPages(header.Descs[TextIndex].DataRootPage);
    header.Version = TableVersion;
    header.NextPageNo = static_cast<int>(pages.size()) / PageSize + 1;
    header.RecordCount = 0;
    for (TIndexDesc& desc : header.Descs) desc.RootPage = desc.FreePage = desc.DataRootPage = 0;
    if (!pages.empty()) header.Descs[TextIndex].DataRootPage = 1;

    header.WriteTo(stored.data());
    Scramble(stored.data(), stored.size());
    TFileHandler made;
    CreateFile(made, ".IDX");
    made.Write(0, stored.data(), IndexHeaderSize);
    if (!pages.empty()) made.Write(IndexHeaderSize, pages.data(), static_cast<int>(pages.size()));
    LogUpgraded((version_ <= 2 ? "Index definitions of " : "Index header of ") + name_);
  }

  static TIndexDesc ReadIndexDesc(const std::uint8_t* at) {
    TIndexDesc desc;
    desc.Name = LoadShortString(at, 30);
    desc.KeySize = at[31];
    desc.Descending = at[32] != 0;
    desc.CaseInsensitive = at[33] != 0;
    desc.Unique = at[34] != 0;
    desc.FieldCount = std::min<std::uint8_t>(at[35], MaxKeyFields);
    desc.FieldDescending.fill(desc.Descending);
    for (std::size_t i = 0; i < MaxKeyFields; ++i) desc.FieldNumbers[i] = Load<std::uint16_t>(at + 36 + 2 * i);
    return desc;
  }

  // --- The BLOB file

  void ConvertBlobs() {
    if (!blob_.IsOpen()) blob_.Open();  // raises, because the file is missing
    const int block_size = BlockSize();
    if (block_size < LeastBlockSize) cursor_.Raise(ENGINE_HEADERCORRUPT);
    const auto convert = [&](std::uint8_t* at) { Store<std::int32_t>(at, BlockNo(Load<std::int32_t>(at))); };

    std::uint8_t header[BlobHeaderSize];
    blob_.Read(0, header, BlobHeaderSize);
    Scramble(header, BlobHeaderSize);
    const auto count = static_cast<int>((blob_.GetSize() - BlobHeaderSize) / block_size);
    header[8] = TableVersion;
    convert(header + 9);
    Store<std::int32_t>(header + 13, count + 1);
    Scramble(header, BlobHeaderSize);
    TFileHandler made;
    CreateFile(made, ".BLB");
    made.Write(0, header, BlobHeaderSize);
    LogUpgraded("BLOB header of " + name_);

    TProgress progress = ProgressOf("BLOB blocks");
    const int most = static_cast<int>(std::max<std::int64_t>(1, PieceSize / block_size));
    const auto step = static_cast<std::size_t>(block_size);
    std::vector<std::uint8_t> blocks(static_cast<std::size_t>(most) * step);
    for (int done = 0; done < count;) {
      const int piece = std::min(most, count - done);
      const std::int64_t at = BlobHeaderSize + std::int64_t{done} * block_size;
      blob_.Read(at, blocks.data(), piece * block_size);
      for (int i = 0; i < piece; ++i) {
        std::uint8_t* block = &blocks[static_cast<std::size_t>(i) * step];
        Scramble(block, BlockHeaderSize);  // only the header, because the contents do not change
        convert(block);
        convert(block + 4);
        Scramble(block, BlockHeaderSize);
      }
      made.Write(at, blocks.data(), piece * block_size);
      progress.Done(done += piece, count);
    }
    progress.End();
    LogUpgraded(std::to_string(count) + " BLOB blocks of " + name_);
  }

  // --- The indexes. The old table stays as it is until the new one is complete.

  void BuildIndexes() {
    TLocalCursor& work = work_.Cursor;
    work.OnRepairProgress = [this](TDataCursor&, const std::string& step, int percent) {
      cursor_.Tell(cursor_.OnUpgradeProgress, step, percent);
    };
    work.OnRepairLog = [this](TDataCursor&, const std::string& line) { Log(line); };
    if (cursor_.OnDataLost)
      work.OnDataLost = [this](TDataCursor&, auto&&... loss) { cursor_.OnDataLost(cursor_, loss...); };
    work.OpenForMaintenance();
    work.RepairOpenTable(name_, {.AcceptOwner = true, .ForceIndexRebuild = true});
  }

  TLocalCursor& cursor_;
  const std::string name_, new_version_{TableVersionText(TableVersion)};
  TFileHandler data_, index_, blob_;
  const TTableFiles files_ = {&blob_, &index_, &data_};
  TWorkTable work_;

  int version_ = 0;
  TDataHeader header_;
  std::vector<TOldField> fields_;
  std::uint16_t new_record_size_ = 0;
};

}  // namespace

void TLocalCursor::UpgradeTable() {
  CheckClosed();
  CheckExclusive();
  CheckWritable();
  struct TForgetEvents {
    TLocalCursor& Cursor;
    ~TForgetEvents() { Cursor.OnUpgradeProgress = nullptr, Cursor.OnUpgradeLog = nullptr; }
  } const forget{*this};
  TTableUpgrade(*this).Run();
}
