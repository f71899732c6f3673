#include <algorithm>
#include <cstring>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <unordered_map>

#include "db/cursor/local_cursor.h"
#include "db/cursor/repair_losses.h"
#include "db/cursor/tree_walk.h"
#include "db/cursor/whole_table.h"
#include "db/storage/scrambled.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"

namespace {

// What a table must hold:
//
// - Each record, deleted ones too, has an identity of its own, and its key in "Sys Deleted".
// - Each active record has its key in every other index, and its words in the full-text index. Nothing else has.
// - The BLOBs of active records are sound, those of deleted ones gone. No two records have the same one.
// - The index file knows the number of active records, the data file the highest identity.
//
// Where records and indexes differ, the old indexes are asked before they are built anew: they have the status, the
// identity and the keys of each record once more.
class TTableCheck {
 public:
  TTableCheck(TLocalCursor& cursor, const std::string& name, const TLocalCursor::TRepair& how)
      : cursor_(cursor), table_(cursor.Table()), name_(name), how_(how), repair_(!how.VerifyOnly) {}

  bool Run() {
    const std::string title = std::string(repair_ ? "Repair" : "Verification") + " of table " + name_ + " ";
    cursor_.DoRepairLog(title + "started at " + DateTimeToStr(Now()));
    std::optional<TWholeTableChange> change;
    if (repair_) change.emplace(table_);

    CheckHeaders();
    if (!RecordsFit()) {
      sound_ = false;
    } else {
      ListIndexes();
      if (repair_) AskForHeaders();
      NoteRecords();
      CheckRecords();
      CheckIndexes();
      // Behind the highest of all, identities begin anew.
      if (last_identity_ < highest_identity_ && highest_identity_ != INT32_MAX)
        Report("Invalid next available record ID (auto-increment)");
    }
    if (change) {
      lost_.Blobs += table_.HasBlobs() ? table_.Blob().GetLosses() : 0;
      if (lost_) cursor_.DoRepairLog(lost_.ToLine());
      if (!sound_ && how_.CopyAside) KeepFilesAside(FilesOf(table_));
      change->Commit();
    }
    cursor_.DoRepairLog(title + "completed at " + DateTimeToStr(Now()));
    return sound_;
  }

 private:
  using TKeyBuffer = std::array<std::uint8_t, KeyBufferSize>;

  void Report(const std::string& finding) {
    sound_ = false;
    cursor_.DoRepairLog(finding + (repair_ ? ", error fixed" : ""));
  }
  void ReportRecord(const std::string& finding, int number) {
    Report(finding + " for physical record # " + std::to_string(number));
  }
  void ReportIdentity(int number) {
    sound_ = false;
    cursor_.DoRepairLog("Logical record ID for physical record # " + std::to_string(number) + " is invalid" +
                        (repair_ ? ", error fixed" : ""));
  }
  void ReportFailure(const std::exception& error, const char* during, int number, const char* going_on) {
    sound_ = false;
    cursor_.DoRepairLog("Unexpected error " + std::to_string(ExceptionErrorCode(error)) + " during " + during +
                        " for physical record # " + std::to_string(number) + ", continuing with " + going_on);
  }

  TProgress ProgressOf(const std::string& step, int steps = 1) {
    return {cursor_.Directory()->Session(),
            [this, step](int percent) { cursor_.Tell(cursor_.OnRepairProgress, step, percent); }, steps};
  }

  // --- Headers

  void CheckHeaders() {
    const std::string step = repair_ ? "Repairing headers" : "Verifying headers";
    cursor_.Tell(cursor_.OnRepairProgress, step, 0);
    // The header may have forgotten that there are BLOBs.
    if (!BlobFields().empty() && !table_.Blob().IsOpen()) {
      table_.Blob().SetBlockSize(table_.Data().GetBlobBlockSize());
      table_.Blob().Open();
    }
    next_as_found_ = table_.Data().GetHeader().NextRecordNo;
    for (int i = 0; i <= std::min(table_.Index().GetIndexCount(), MaxSecondaryIndexes); ++i)
      as_found_.push_back(table_.Index().GetIndexDesc(i));
    const TDataTable::THeadersOK ok = table_.VerifyRepairHeaders(cursor_, !repair_);
    sound_ = ok.Data && ok.Index && ok.Blob;
    indexes_valid_ = ok.Index;
    cursor_.DefinitionsChanged();
    try {
      cursor_.LoadTextIndexParams();
    } catch (const EEngineError&) {
      Report("Invalid or corrupt text indexing parameters in index");
      if (repair_) cursor_.SetTextIndexParams(GetDefaultTextIndexParams(cursor_.LanguageID(), cursor_.SortID()));
      indexes_valid_ = false;
    }
    cursor_.Tell(cursor_.OnRepairProgress, step, 100);
  }

  // A damaged header that is only verified may speak of records that are not there, or too short for their fields.
  bool RecordsFit() {
    TDataFile& data = table_.Data();
    const int size = data.GetRecordSize();
    bool fit = size >= RecordHeaderSize;
    for (int i = 1; i <= data.GetFieldCount(); ++i) {
      TFieldDesc field = data.GetFieldDesc(i);
      SetFieldDataSize(field);
      fit = fit && field.DataSize == data.GetFieldDesc(i).DataSize &&
            field.Offset + field.DataSize + (field.IsAutoInc() ? 0 : 1) <= size;
    }
    if (!fit) return false;
    count_ = static_cast<int>(
        std::min<std::int64_t>(cursor_.GetPhysicalRecordCount(), (data.GetSize() - data.GetDataStart()) / size));
    count_ = std::max(count_, 0);
    return true;
  }

  std::vector<const TFieldDesc*> BlobFields() const {
    std::vector<const TFieldDesc*> fields;
    for (int i = 1; i <= table_.Data().GetFieldCount(); ++i)
      if (const TFieldDesc& field = table_.Data().GetFieldDesc(i); field.IsBlob()) fields.push_back(&field);
    return fields;
  }

  void ListIndexes() {
    for (int i = cursor_.HasInternalPrimaryIndex() ? 1 : 0; i <= cursor_.GetIndexCount(); ++i) indexes_.push_back(i);
    indexes_.push_back(DeletedIndex);
  }

  // --- What the old indexes know

  struct TKnownHeader {
    std::int32_t Identity = 0;  // 0: nothing is known
    bool Deleted = false;
  };

  void AskForHeaders() {
    known_.resize(static_cast<std::size_t>(count_) + 1);
    std::unordered_map<std::int32_t, int> records;  // by identity
    int cut_off = 0;
    bool twice = false;
    const auto note = [&](const std::uint8_t* key, int number) {
      const auto identity = static_cast<std::int32_t>(__builtin_bswap32(Load<std::uint32_t>(key + 1)) ^ 0x8000'0000);
      highest_known_ = std::max(highest_known_, identity);
      records.emplace(identity, number);
      if (number > count_) {
        cut_off += key[0] == record::Active;
      } else if (TKnownHeader& known = known_[static_cast<std::size_t>(std::max(number, 0))]; known.Identity == 0) {
        known = {identity, key[0] != record::Active};
      } else {
        twice = true;
      }
    };
    if (!TTreeWalk(cursor_, DeletedIndex, note).Run() || twice || highest_known_ == 0) return known_.clear();

    // An older copy of the table's own index, or a newer one, knows only what others were at that time.
    std::int32_t newest = table_.Data().GetLastAutoInc();
    const bool is_anothers = IsOfAnotherCopy(records, newest);
    if (!is_anothers) lost_.Records += cut_off;
    if (!is_anothers && highest_known_ <= newest) return;
    known_.clear();
    own_indexes_ = false;
  }

  // The index file may come from another copy of the table, or from another table. Then there is a sound record whose
  // identity belongs to another one there, or has not been given yet. Raises `newest` to that of the newest record.
  bool IsOfAnotherCopy(const std::unordered_map<std::int32_t, int>& records, std::int32_t& newest) {
    const std::int32_t last = newest;
    for (int number = 1; number <= count_; ++number) {
      try {
        const TRecordPin record = cursor_.ReadRecord(number, raNextInFile);
        const std::int32_t identity = record->GetAutoInc();
        newest = std::max(newest, identity);
        if (identity == known_[static_cast<std::size_t>(number)].Identity || !HasWholeHeader(*record)) continue;
        const auto found = records.find(identity);
        if (found == records.end()) {
          if (identity > highest_known_ && identity <= last) return true;
        } else if (const int other = found->second; other <= std::ssize(records)) {
          if (other > count_ || cursor_.ReadRecord(other)->GetAutoInc() != identity) return true;
        }
      } catch (const EEngineError&) {  // comes up again when the record is checked
      }
    }
    return false;
  }

  // The record's own number as the file has it: that of a deleted one is another.
  std::int32_t StoredLink(int number) {
    TDataFile& data = table_.Data();
    std::uint8_t header[RecordHeaderSize] = {};
    data.Read(data.GetDataStart() + std::int64_t{number - 1} * data.GetRecordSize(), header, RecordHeaderSize, true);
    if (table_.IsEncrypted()) ScrambleData(header, RecordHeaderSize);
    return record::Link(header);
  }

  // An active record names itself, a deleted one the next free one.
  bool HasWholeHeader(const TRecord& record) {
    const std::int32_t link = StoredLink(record.GetNumber());
    if (!record.GetDeleted()) return link == record.GetNumber();
    return record::Status(record.Data()) == record::Deleted && link >= 0 && link <= count_ &&
           link != record.GetNumber();
  }

  void MendHeader(TRecord& record) {
    const int number = record.GetNumber();
    const TKnownHeader known = known_.empty() ? TKnownHeader() : known_[static_cast<std::size_t>(number)];
    if (IsBlank(record) || IsBehindEnd(record, known)) {
      ReportRecord("No data", number);
      lost_.Records += known.Identity != 0 ? !known.Deleted : known_.empty() && number < next_as_found_;
      record::SetStatus(record.Data(), record::Deleted);
      record.SetAutoInc(known.Identity);
      return;
    }
    if (known.Identity == 0) return;

    const bool is_wrong = record.GetAutoInc() != known.Identity, deleted = record.GetDeleted();
    if (is_wrong && !known.Deleted && StoredLink(number) != number) ++lost_.Records;  // its fields hold anything
    if (known.Deleted != deleted && ((deleted && is_wrong) || !HasWholeHeader(record))) {
      ReportRecord("Invalid status", number);
      record::SetStatus(record.Data(), deleted ? record::Active : record::Deleted);
      record::SetLink(record.Data(), number);
      record.MarkDirty();
      mended_.insert(number);
    }
    if (!is_wrong) return;
    ReportIdentity(number);
    record.SetAutoInc(known.Identity);
    mended_.insert(number);
  }

  // Zeros in the place of a record.
  bool IsBlank(const TRecord& record) {
    const std::uint8_t* data = record.Data();
    if (table_.IsEncrypted()) {
      std::vector<std::uint8_t> stored(data, data + record.GetSize());
      ScrambleData(stored.data(), stored.size());
      return std::all_of(stored.begin(), stored.end(), [](int byte) { return byte == 0; });
    }
    return !record.GetDeleted() && record.GetAutoInc() == 0 &&
           std::all_of(data + RecordHeaderSize, data + record.GetSize(), [](int byte) { return byte == 0; }) &&
           StoredLink(record.GetNumber()) == 0;
  }

  // Anything behind the last record, where neither header nor index knows of one.
  bool IsBehindEnd(const TRecord& record, const TKnownHeader& known) {
    const int number = record.GetNumber();
    return number >= next_as_found_ && known.Identity == 0 && !record.GetDeleted() && StoredLink(number) != number;
  }

  // A record that has the key of another one by damage gets its own back, and then those of the other indexes too.
  void RestoreKeys() {
    if (!own_indexes_ || std::exchange(keys_restored_, true)) return;
    for (const bool unique : {true, false}) {
      for (const int index_no : indexes_) {
        const TIndexDesc& desc = cursor_.GetIndexDesc(index_no);
        if (index_no == DeletedIndex || desc.Unique != unique || (!unique && mended_.empty()) || WasMended(desc))
          continue;
        try {
          RestoreKeys(cursor_.KeyInfo(index_no));
        } catch (const EEngineError&) {  // it knows nothing, or the record can't be read
        }
      }
    }
  }

  void RestoreKeys(const TKeyInfo& info) {
    const auto size = static_cast<std::size_t>(info.Desc.KeySize);
    std::map<int, std::vector<std::uint8_t>> changed;  // the old keys, by record
    std::map<std::vector<std::uint8_t>, int> keys;     // those that they have now: how many
    const auto compare = [&](const std::uint8_t* key, int number) {
      if (number < 1 || number > count_ || (!info.Desc.Unique && !mended_.count(number))) return;
      const TRecordPin record = cursor_.ReadRecord(number);
      if (record->GetDeleted()) return;
      cursor_.BuildKey(info, record->Data(), key_.data());
      if (std::memcmp(key_.data(), key, size) == 0) return;
      changed.try_emplace(number, key, key + size);
      ++keys[{key_.data(), key_.data() + size}];
    };
    if (!TTreeWalk(cursor_, info.IndexNo, compare).Run()) return;

    const TLocalCursor::TOtherIndex selected(cursor_, info.IndexNo);
    for (const auto& [number, old_key] : changed) {
      const TRecordPin record = cursor_.ReadRecord(number);
      if (!mended_.count(number) && !HasImpossibleDate(*record, info)) {
        cursor_.BuildKey(info, record->Data(), key_.data());
        const TLeafEntry at = table_.Index().FindLeaf(cursor_, [&](const TPage& page, int& entry, int& position) {
          return page.FindKey(cursor_, key_.data(), entry, position);
        });
        const int owner = at.Equal ? at.Page->GetKeyPointer(at.Entry) : 0;
        const bool shared = keys[{key_.data(), key_.data() + size}] > 1;  // one of them would have to go
        if (!shared && (owner < 1 || owner > count_ || changed.count(owner) || cursor_.ReadRecord(owner)->GetDeleted()))
          continue;
      }
      if (!RestoreKey(*record, info, old_key)) continue;
      ReportRecord("Invalid key", number);
      mended_.insert(number);
    }
  }

  static bool HasImpossibleDate(const TRecord& record, const TKeyInfo& info) {
    constexpr int LastDay = 3'652'059;  // 31 December 9999
    return std::any_of(info.Fields.begin(), info.Fields.end(), [&](const TKeyField& field) {
      const std::uint8_t* at = record.Data() + field.Desc.Offset;
      const auto day = Load<std::int32_t>(at + 1);
      return field.Desc.Type == eftDate && at[0] != 0 && (day < 1 || day > LastDay);
    });
  }

  bool RestoreKey(TRecord& record, const TKeyInfo& info, const std::vector<std::uint8_t>& key) {
    const std::vector<std::uint8_t> before(record.Data(), record.Data() + record.GetSize());
    cursor_.BuildKey(info, before.data(), key_.data());
    for (const TKeyField& field : info.Fields) {
      const auto *stored = &key_[static_cast<std::size_t>(field.At)],
                 *wanted = &key[static_cast<std::size_t>(field.At)];
      if (field.Desc.IsAutoInc() || std::memcmp(stored, wanted, static_cast<std::size_t>(field.Size)) == 0) continue;
      std::uint8_t* at = record.Data() + field.Desc.Offset;
      at[0] =
          DecodeFieldKey(field.Desc, wanted, field.Descending, cursor_.LanguageID(), info.Desc.CaseInsensitive, at + 1);
      if (at[0] == 0) std::fill_n(at + 1, field.Desc.DataSize, std::uint8_t{0});
    }
    cursor_.BuildKey(info, record.Data(), key_.data());
    const bool restored = std::equal(key.begin(), key.end(), key_.begin());
    if (!restored) std::copy(before.begin(), before.end(), record.Data());
    record.MarkDirty();
    return restored;
  }

  // --- Records

  // A BLOB as a record names it.
  struct TClaim {
    TBlobPlace Blob;
    int RecordNo;
    const TFieldDesc* Field;
  };

  // What can only be judged when all of them are known: whose a BLOB is, and whose an identity.
  void NoteRecords() {
    blob_fields_ = BlobFields();
    identities_.reserve(static_cast<std::size_t>(count_));
    std::vector<TClaim> claims, of_null_fields;
    std::vector<TBlobPlace> missing;
    std::int32_t newest_blob = 0;
    for (int number = 1; number <= count_; ++number) {
      try {
        const TRecordPin record = cursor_.ReadRecord(number, raNextInFile);
        if (repair_) MendHeader(*record);
        const bool deleted = record->GetDeleted();
        identities_.emplace_back(IdentityKey(*record), number);
        if (deleted) continue;
        highest_identity_ = std::max(highest_identity_, record->GetAutoInc());
        for (const TFieldDesc* field : blob_fields_) {
          const std::uint8_t* at = record->Data() + field->Offset;
          const TClaim claim{{Load<std::int32_t>(at + 1), Load<std::int32_t>(at + 5)}, number, field};
          if (claim.Blob.FirstBlock <= 0) continue;
          (at[0] == 0 ? of_null_fields : claims).push_back(claim);
          if (!repair_ || at[0] == 0) continue;
          if (table_.Blob().NoteChain(cursor_, claim.Blob.FirstBlock, claim.Blob.ChangeNo))
            newest_blob = std::max(newest_blob, claim.Blob.ChangeNo);
          else
            missing.push_back(claim.Blob);
        }
      } catch (const EEngineError&) {  // comes up again when the record is checked
      }
    }
    if (!std::is_sorted(identities_.begin(), identities_.end())) std::sort(identities_.begin(), identities_.end());
    for (std::size_t i = 0; i < identities_.size(); ++i)
      if (static_cast<std::int32_t>(identities_[i].first) == 0 ||
          (i > 0 && identities_[i].first == identities_[i - 1].first))
        without_identity_.push_back(identities_[i].second);
    std::sort(without_identity_.begin(), without_identity_.end());

    last_identity_ = table_.Data().GetLastAutoInc();
    if (repair_ && last_identity_ < highest_identity_ && highest_identity_ != INT32_MAX)
      table_.Data().SetLastAutoInc(highest_identity_);
    if (!missing.empty() && BlobsAreOfAnotherCopy(missing, newest_blob)) table_.Blob().AdoptNothing();
    for (const TClaim& claim : of_null_fields)
      if (repair_ && table_.Blob().IsLeftAlone(cursor_, claim.Blob.FirstBlock)) GiveBlob(claim, claim.Blob);
    PartSharedBlobs(claims);
  }

  // The BLOB file may come from another copy of the table too. Then sound records miss BLOBs that are newer than the
  // file, or it has some that are newer than the table, or that no record names.
  bool BlobsAreOfAnotherCopy(const std::vector<TBlobPlace>& missing, std::int32_t newest) {
    if (!own_indexes_) return true;
    const std::int32_t last = table_.Data().GetHeader().LastBlobChangeNo;
    std::set<std::int32_t> places, numbers;
    for (const TBlobPlace& blob : missing) {
      places.insert(blob.FirstBlock);
      numbers.insert(blob.ChangeNo);
    }
    const bool damaged = *numbers.begin() <= 0 || *numbers.rbegin() > last || !mended_.empty() || lost_.Records > 0;
    if (damaged) return false;
    if (*numbers.rbegin() > newest + 1) return true;
    const std::vector<TBlobPlace> left = table_.Blob().FindLeftAlone(cursor_);
    return std::any_of(left.begin(), left.end(), [&](const TBlobPlace& blob) {
      return (blob.ChangeNo > last && missing.size() > 1) ||
             (!places.count(blob.FirstBlock) && !numbers.count(blob.ChangeNo));
    });
  }

  // Deleted records have identities of their own.
  static std::int64_t IdentityKey(const TRecord& record) {
    return std::int64_t{record.GetDeleted()} << 32 | static_cast<std::uint32_t>(record.GetAutoInc());
  }

  bool HasOthersIdentity(const TRecord& record) const {
    const std::pair key(IdentityKey(record), 0);
    const auto found = std::lower_bound(identities_.begin(), identities_.end(), key);
    return found != identities_.end() && found->first == key.first;
  }

  // The later ones of those that name the same BLOB, records that were mended last.
  std::vector<TClaim> FindSecondClaims(std::vector<TClaim>& claims) const {
    const auto place = [&](const TClaim& claim) {
      return std::tuple(claim.Blob.FirstBlock, how_.AcceptOwner ? 0 : claim.Blob.ChangeNo,
                        mended_.count(claim.RecordNo) > 0, claim.RecordNo);
    };
    const auto before = [&](const TClaim& a, const TClaim& b) { return place(a) < place(b); };
    if (!std::is_sorted(claims.begin(), claims.end(), before)) std::sort(claims.begin(), claims.end(), before);
    std::vector<TClaim> second;
    for (std::size_t i = 1; i < claims.size(); ++i) {
      const TBlobPlace &blob = claims[i].Blob, &other = claims[i - 1].Blob;
      if (blob.FirstBlock == other.FirstBlock && (blob.ChangeNo == other.ChangeNo || how_.AcceptOwner))
        second.push_back(claims[i]);
    }
    return second;
  }

  // Whichever of two records with one BLOB goes would take it from the other. When the BLOB that one of them has lost
  // is still there, it gets it back; otherwise it gets a copy, unless it is known to be the damaged one.
  void PartSharedBlobs(std::vector<TClaim>& claims) {
    std::vector<TClaim> second = FindSecondClaims(claims);
    if (!second.empty() && repair_) {
      RestoreKeys();
      second = FindSecondClaims(claims);
    }
    if (second.empty()) return FindLostBlobs();
    for (const TClaim& claim : second) ReportRecord("Invalid BLOB offset into BLOB file", claim.RecordNo);
    if (!repair_) return;

    const std::vector<TBlobPlace> left = table_.Blob().FindLeftAlone(cursor_);
    if (second.size() == 1 && left.size() == 1) {
      // Nothing tells which of two sound records it belongs to but the order in which they came.
      const TClaim& claim = second.front();
      const TClaim& other = *std::find_if(claims.begin(), claims.end(),
                                          [&](const TClaim& c) { return c.Blob.FirstBlock == claim.Blob.FirstBlock; });
      const bool in_order = (other.RecordNo < claim.RecordNo) == (claim.Blob.ChangeNo < left.front().ChangeNo);
      return GiveBlob(in_order || mended_.count(claim.RecordNo) ? claim : other, left.front());
    }
    for (const TClaim& claim : second) {
      GiveBlob(claim, mended_.count(claim.RecordNo) ? TBlobPlace() : CopyOf(claim));
      ++lost_.Blobs;  // its own one is nowhere
    }
  }

  // A damaged record may have lost the place of its own too. Of several nobody knows whose they are.
  void FindLostBlobs() {
    if (!repair_ || blob_fields_.empty()) return;
    const std::vector<TBlobPlace> left = table_.Blob().FindLeftAlone(cursor_);
    if (left.empty()) return;
    RestoreKeys();
    std::vector<TClaim> without;
    for (const int number : mended_) {
      const TRecordPin record = cursor_.ReadRecord(number);
      for (const TFieldDesc* field : blob_fields_)
        if (const std::uint8_t* at = record->Data() + field->Offset;
            !record->GetDeleted() && (at[0] == 0 || Load<std::int32_t>(at + 1) == 0))
          without.push_back({{}, number, field});
    }
    if (left.size() == 1 && without.size() == 1) return GiveBlob(without.front(), left.front());
    lost_.Blobs += static_cast<int>(std::min(left.size(), without.size()));
  }

  TBlobPlace CopyOf(const TClaim& claim) {
    try {
      const TRecordPin record = cursor_.ReadRecord(claim.RecordNo);
      std::pmr::monotonic_buffer_resource memory;
      TBlobBuffer copy(table_.Blob(), cursor_);
      copy.Data = cursor_.ReadBlobContents(*claim.Field, record->Data(), memory);
      copy.ChangeNo = table_.Data().NextBlobChangeNo();
      copy.WriteData();
      return {copy.FirstBlock, copy.ChangeNo};
    } catch (const EEngineError&) {
      return {};
    }
  }

  void GiveBlob(const TClaim& claim, const TBlobPlace& blob) {
    const TRecordPin record = cursor_.ReadRecord(claim.RecordNo);
    std::uint8_t* at = record->Data() + claim.Field->Offset;
    if (at[0] == 0) ReportRecord("Invalid BLOB offset into BLOB file", claim.RecordNo);
    at[0] = blob.FirstBlock != 0;
    Store<std::int32_t>(at + 1, blob.FirstBlock);
    Store<std::int32_t>(at + 5, blob.FirstBlock == 0 ? 0 : blob.ChangeNo);
    record->MarkDirty();
    if (blob.FirstBlock != 0) table_.Blob().NoteChain(cursor_, blob.FirstBlock, blob.ChangeNo);
    BlobChanged(*claim.Field);
  }

  void BlobChanged(const TFieldDesc& field) {
    if (repair_ && cursor_.IsTextIndexField(field.Number)) indexes_valid_ = false;  // it has the old words
  }

  void CheckRecords() {
    try {
      for (const int index_no : indexes_) sums_.push_back({cursor_.KeyInfo(index_no).IndexNo});
    } catch (const EEngineError&) {
      indexes_valid_ = false;
    }
    TProgress progress = ProgressOf(repair_ ? "Repairing record and BLOB data" : "Verifying record and BLOB data");
    bool all_read = true;
    for (int number = 1; number <= count_; ++number) {
      try {
        const TRecordPin record = cursor_.ReadRecord(number, raNextInFile);
        CheckRecord(*record);
      } catch (const std::exception& error) {
        ReportFailure(error, repair_ ? "repair" : "verification", number, repair_ ? "repair" : "verification");
        all_read = false;
      }
      progress.Done(number, count_);
    }
    progress.End();
    // Blocks of a record that could not be read would seem free.
    if (repair_ && table_.HasBlobs() && all_read) table_.Blob().RebuildFreeBlocks(cursor_);
  }

  void CheckRecord(TRecord& record) {
    const int number = record.GetNumber();
    if (std::binary_search(without_identity_.begin(), without_identity_.end(), number)) {
      ReportIdentity(number);
      indexes_valid_ = false;
      for (bool taken = repair_; taken; taken = HasOthersIdentity(record))
        record.SetAutoInc(table_.Data().NextAutoInc());
    }
    const bool deleted = record.GetDeleted();
    if (deleted && repair_) table_.Data().FreeRecord(record, !cursor_.HasInternalPrimaryIndex());
    if (!deleted) ++active_;
    if (indexes_valid_) AddKeys(record);
    for (const TFieldDesc* field : blob_fields_) CheckBlob(record, *field);
    if (!deleted && indexes_valid_) indexes_valid_ = WordsAreRight(record);
  }

  // What an index has, by its number: how many keys, and a sum that tells whether they are those of the records.
  struct TKeySum {
    int IndexNo;
    int Count = 0;
    std::uint64_t Sum = 0;
    void Add(const std::uint8_t* key, int size, int record_no) {
      constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
      std::uint64_t hash = static_cast<std::uint64_t>(record_no) * factor;
      for (; size > 0; key += 8, size -= 8) {
        std::uint64_t word = 0;
        std::memcpy(&word, key, static_cast<std::size_t>(std::min(size, 8)));
        hash = (hash ^ word) * factor;
        hash ^= hash >> 32;
      }
      ++Count;
      Sum += hash;
    }
  };

  void AddKeys(TRecord& record) {
    for (TKeySum& sum : sums_) {
      if (record.GetDeleted() && sum.IndexNo != DeletedIndex) continue;
      const TKeyInfo& info = cursor_.KeyInfo(sum.IndexNo);
      if (sum.IndexNo == DeletedIndex)
        TLocalCursor::BuildSystemKey(record.Data(), key_.data());
      else
        cursor_.BuildKey(info, record.Data(), key_.data());
      sum.Add(key_.data(), info.Desc.KeySize, record.GetNumber());
    }
  }

  bool WordsAreRight(TRecord& record) {
    try {
      return cursor_.VerifyRecordTextWords(record.Data(), &words_);
    } catch (const std::exception&) {
      return false;
    }
  }

  void CheckBlob(TRecord& record, const TFieldDesc& field) {
    std::uint8_t* at = record.Data() + field.Offset;
    std::int32_t first = Load<std::int32_t>(at + 1);
    if (first == 0) return;
    const bool expected = at[0] != 0 && !record.GetDeleted();
    if (!expected || first < 0 || first > table_.Blob().GetLastBlockNo()) {
      ReportRecord("Invalid BLOB offset into BLOB file", record.GetNumber());
      lost_.Blobs += expected;
      first = 0;
      BlobChanged(field);
    } else if (!table_.Blob().VerifyRepairBlobs(cursor_, !repair_, how_.AcceptOwner, record.GetNumber(),
                                                Load<std::int32_t>(at + 5), first)) {
      sound_ = false;
      BlobChanged(field);
    }
    if (!repair_ || first == Load<std::int32_t>(at + 1)) return;
    std::fill_n(at, field.DataSize + 1, std::uint8_t{0});
    record.MarkDirty();
  }

  // --- Indexes

  bool HoldsKeys(const TKeySum& keys) {
    TKeySum found{keys.IndexNo};
    const int size = cursor_.KeyInfo(keys.IndexNo).Desc.KeySize;
    const auto add = [&](const std::uint8_t* key, int number) { found.Add(key, size, number); };
    return TTreeWalk(cursor_, keys.IndexNo, add).Run() && found.Count == keys.Count && found.Sum == keys.Sum;
  }

  // Whether "Sys Text" has the words of the records, which were all found there, and no others.
  bool HoldsWords() {
    const TLocalCursor::TOtherIndex selected(cursor_, TextIndex);
    TIndexFile& index = table_.Index();
    const auto first = [](const TPage& page, int& entry, int& position) { page.GetFirstEntryPos(entry, position); };
    TPagePin page = std::move(index.FindLeaf(cursor_, first).Page);
    int count = 0;
    for (int pages = index.GetPageCount(); page && pages > 0; --pages) {
      count += page->GetEntryCount();
      TPagePin next;
      if (page->GetNextPage() != 0 && !index.ReadPage(cursor_, page->GetNextPage(), next)) return false;
      page = std::move(next);
    }
    return count == words_;
  }

  bool IndexesAreRight() {
    try {
      return table_.Index().GetRecordCount() == active_ && HoldsWords() &&
             std::all_of(sums_.begin(), sums_.end(), [&](const TKeySum& keys) { return HoldsKeys(keys); });
    } catch (const EEngineError&) {
      return false;
    }
  }

  void CheckIndexes() {
    if (indexes_valid_) indexes_valid_ = IndexesAreRight();
    if (!indexes_valid_) sound_ = false;
    if (indexes_valid_ && !how_.ForceIndexRebuild) return;
    const bool tell = !how_.ForceIndexRebuild;
    const std::string finding = "Indexes do not match record data and are invalid";
    if (tell) cursor_.DoRepairLog(finding + (repair_ ? ", starting to fix indexes" : ""));
    if (!repair_) return;
    if (!indexes_valid_) RestoreKeys();
    RebuildIndexes();
    if (tell) cursor_.DoRepairLog("Invalid indexes fixed");
  }

  bool WasMended(const TIndexDesc& desc) const {
    return std::none_of(as_found_.begin(), as_found_.end(), [&](const TIndexDesc& found) {
      return found.FieldNumbers == desc.FieldNumbers && found.KeySize == desc.KeySize && found.Unique == desc.Unique;
    });
  }

  // In the indexes whose fields or uniqueness had to be guessed, or are another table's. A primary key that is none is
  // dropped. False: nothing was to do.
  bool AllowDuplicates(const std::vector<TLocalCursor::TDuplicate>& duplicates) {
    bool changed = false, lost = table_.Index().HasLostIndexes();
    for (const TLocalCursor::TDuplicate& duplicate : duplicates) {
      TIndexDesc desc = cursor_.GetIndexDesc(duplicate.IndexNo);
      if (duplicate.IndexNo == DeletedIndex || !desc.Unique || (own_indexes_ && !WasMended(desc))) continue;
      cursor_.DoRepairLog("Index " + desc.Name + " has duplicate keys, error fixed and " +
                          (duplicate.IndexNo == PrimaryIndex ? "index removed" : "duplicate keys allowed"));
      desc.Unique = false;
      desc.KeySize = static_cast<std::uint16_t>(desc.KeySize + 4);
      if (duplicate.IndexNo == PrimaryIndex) {
        table_.Index().DeleteIndex(PrimaryIndex, true);
        std::erase(indexes_, PrimaryIndex);
        lost = true;
      } else {
        table_.Index().SetIndexDesc(duplicate.IndexNo, desc);
      }
      changed = true;
    }
    table_.Index().SetLostIndexes(lost);
    if (changed) cursor_.DefinitionsChanged();
    return changed;
  }

  void RebuildIndexes() {
    const bool has_words = cursor_.GetIndexDesc(TextIndex).FieldNumbers[0] != 0;
    TProgress progress =
        ProgressOf(how_.ForceIndexRebuild ? "Rebuilding indexes" : "Repairing indexes", has_words ? 2 : 1);
    const auto build = [&] {
      cursor_.SelectIndex(RecordOrder);
      table_.EmptyIndexFile();
      table_.Index().SetRecordCount(active_);
      return cursor_.BuildIndexes(indexes_, [&](int percent) { progress.Done(percent, 100); });
    };
    auto duplicates = build();
    // No record goes because of an index whose definition may be damaged.
    if (AllowDuplicates(duplicates)) duplicates = build();
    progress.EndStep();
    cursor_.RemoveDuplicates(duplicates, true, [&](int number, const std::string&) {
      sound_ = false;
      ++lost_.Records;
      cursor_.DoRepairLog("Error rebuilding index keys for physical record # " + std::to_string(number) +
                          ", error fixed but physical record deleted");
      return true;
    });
    for (int number = 1; has_words && number <= count_; ++number) {
      try {
        const TRecordPin record = cursor_.ReadRecord(number, raNextInFile);
        if (!record->GetDeleted()) cursor_.AddRecordTextWordsFromFile(record->Data());
      } catch (const std::exception& error) {
        ReportFailure(error, "rebuild of index keys", number, "repair");
      }
      progress.Done(number, count_);
    }
    cursor_.WriteTextIndexParams();
    progress.End();
  }

  TLocalCursor& cursor_;
  TDataTable& table_;
  const std::string name_;
  const TLocalCursor::TRepair how_;
  const bool repair_;

  bool sound_ = true, indexes_valid_ = true, keys_restored_ = false;
  bool own_indexes_ = true;  // else they are another copy's, and are asked nothing
  int count_ = 0, active_ = 0, words_ = 0;
  std::int32_t next_as_found_ = 0;   // the number behind the last record, as the header had it
  std::vector<TKnownHeader> known_;  // by record number; empty: "Sys Deleted" is damaged
  std::int32_t highest_known_ = 0;
  std::set<int> mended_;  // records that were damaged for certain
  TRepairLosses lost_;
  std::int32_t last_identity_ = 0, highest_identity_ = 0;
  std::vector<TIndexDesc> as_found_;   // the definitions before the header was mended
  std::vector<int> indexes_;           // those with a key of each record, by number
  std::vector<TKeySum> sums_;          // of the keys that they should have
  std::vector<int> without_identity_;  // records that have none, or that of a record before them
  std::vector<const TFieldDesc*> blob_fields_;
  TKeyBuffer key_;

  // All identities, with the numbers of their records, in order.
  std::vector<std::pair<std::int64_t, int>> identities_;
};

}  // namespace

bool TLocalCursor::RepairOpenTable(const std::string& name, const TRepair& how) {
  const TReading reading(*this);
  const TOtherIndex selected(*this);
  return TTableCheck(*this, name, how).Run();
}

bool TLocalCursor::VerifyRepairTable(bool verify_only, bool accept_owner, bool force_index_rebuild) {
  CheckClosed();
  CheckExclusive();
  if (!verify_only) CheckWritable();
  bool sound = false;
  OpenForMaintenance(true);
  CloseAfter([&] {
    if (!verify_only) CheckWritable();
    if (table_->InTransaction()) Raise(ENGINE_OSEACCES);  // half of its changes are not in the files
    sound = RepairOpenTable(table_name_, {.VerifyOnly = verify_only,
                                          .AcceptOwner = accept_owner,
                                          .ForceIndexRebuild = force_index_rebuild,
                                          .CopyAside = true});
  });
  return sound;
}
