#include <algorithm>
#include <cstring>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/cursor/tree_walk.h"
#include "db/cursor/whole_table.h"
#include "db/storage/scrambled.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

// What holds in a sound table:
//
// - Each record, deleted ones too, has an identity of its own, and its key in "Sys Deleted".
// - Each active record has its key in every other index, and its words in the full-text index. There are no other keys.
// - The BLOBs of active records are sound, and deleted records have none. No two records have the same BLOB.
// - The index file knows the number of active records, the data file the highest identity.
//
// Only the records are believed. Indexes that say something else are built anew, because they may be damaged or come
// from another copy of the table.
class TTableCheck {
 public:
  TTableCheck(TLocalCursor& cursor, const std::string& name, const TLocalCursor::TRepair& how)
      : cursor_(cursor), table_(cursor.Table()), name_(name), how_(how), repair_(!how.VerifyOnly) {}

  bool Run() {
    const std::string title = std::string(repair_ ? "Repair" : "Verification") + " of table " + name_ + " ";
    cursor_.DoRepairLog(title + "started at " + DateTimeToStr(Now()));
    std::optional<TWholeTableChange> change;
    if (repair_) change.emplace(table_);

    if (CheckHeaders() || repair_) {  // damaged headers do not tell where the rest is
      CheckRecords();
      CheckIndexes();
      if (last_identity_is_wrong_) Report("Invalid next available record ID (auto-increment)");
    }
    if (change) {
      ReportLosses();
      if (!sound_ && how_.CopyAside) KeepFilesAside(FilesOf(table_));
      change->Commit();
    }
    cursor_.DoRepairLog(title + "completed at " + DateTimeToStr(Now()));
    return sound_;
  }

 private:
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

  void ReportLosses() {
    lost_blobs_ += table_.HasBlobs() ? table_.Blob().GetLosses() : 0;
    if (lost_records_ + lost_blobs_ == 0) return;
    cursor_.DoRepairLog("Could not be kept: " + std::to_string(lost_records_) + " records, " +
                        std::to_string(lost_blobs_) + " texts or pictures of others");
    bool go_on = true, stop_asking = false;
    if (cursor_.OnDataLost) cursor_.OnDataLost(cursor_, dlOther, "", go_on, stop_asking);
    if (!go_on) cursor_.Raise(ENGINE_FILECORRUPT);
  }

  TProgress ProgressOf(const std::string& step, int steps = 1) {
    return {cursor_.Directory()->Session(),
            [this, step](int percent) { cursor_.Tell(cursor_.OnRepairProgress, step, percent); }, steps};
  }

  // --- Headers

  bool CheckHeaders() {
    const std::string step = repair_ ? "Repairing headers" : "Verifying headers";
    cursor_.Tell(cursor_.OnRepairProgress, step, 0);
    behind_end_ = std::max(table_.Data().GetHeader().NextRecordNo, 1);
    const TDataTable::THeadersOK ok = table_.VerifyRepairHeaders(cursor_, !repair_);
    const bool sound = sound_ = ok.Data && ok.Index && ok.Blob;
    indexes_valid_ = index_header_is_sound_ = ok.Index;
    if (repair_ && !how_.Indexes.empty() && HasDescribedFields()) RestoreIndexes();
    count_ = cursor_.GetPhysicalRecordCount();
    lost_records_ = std::max(0, behind_end_ - 1 - count_);  // the file has been cut off
    cursor_.DefinitionsChanged();
    try {
      cursor_.LoadTextIndexParams();
    } catch (const EEngineError&) {
      Report("Invalid or corrupt text indexing parameters in index");
      if (repair_) cursor_.SetTextIndexParams(GetDefaultTextIndexParams(cursor_.LanguageID(), cursor_.SortID()));
      indexes_valid_ = false;
    }
    cursor_.Tell(cursor_.OnRepairProgress, step, 100);
    return sound;
  }

  // Whether the table has the first of the described fields, or all. One of a later version has more, another table has
  // others, and such a table keeps its own indexes.
  bool HasDescribedFields() const {
    const std::vector<TFieldDesc>& fields = table_.Data().GetFieldDescs();
    const auto same = [](const TFieldDesc& a, const TFieldDesc& b) {
      return SameText(a.Name, b.Name) && a.Type == b.Type;
    };
    return fields.size() <= how_.Fields.size() && std::equal(fields.begin(), fields.end(), how_.Fields.begin(), same);
  }

  // The file has the indexes as they are described, or all are made anew: by the unique ones of another table, records
  // would be duplicates. Those on fields that an older table lacks come with these fields.
  void RestoreIndexes() {
    TIndexFile& file = table_.Index();
    std::vector<TIndexDesc> indexes;
    for (TIndexDesc index : how_.Indexes)
      if (FitKey(index)) indexes.push_back(index);
    const auto keys = [](const TIndexDesc& index) {
      return std::tie(index.FieldNumbers, index.Unique, index.CaseInsensitive, index.Descending);
    };
    const auto is_there = [&](const TIndexDesc& index) {
      const int number = file.FindIndex(index.Name);
      return number >= 0 && keys(file.GetIndexDesc(number)) == keys(index);
    };
    index_header_is_sound_ = true;
    if (std::ranges::all_of(indexes, is_there)) return;
    if (file.HasLostIndexes())
      indexes_are_new_ = true;
    else
      indexes_valid_ = false;
    table_.EmptyIndexFile();
    for (int i = file.GetIndexCount(); i >= 0; --i) file.DeleteIndex(i, true);
    for (const TIndexDesc& index : indexes)
      index.Name.empty() ? file.SetPrimaryIndex(index) : file.AddSecondaryIndex(index);
    file.SetLostIndexes(false);
  }

  // Makes the keys as long as the table's fields. False: it lacks one.
  bool FitKey(TIndexDesc& index) const {
    int size = index.Unique ? 0 : 4;
    for (int i = 0; i < index.FieldCount; ++i) {
      const TFieldDesc* field = table_.FindFieldDescByNumber(index.FieldNumbers[static_cast<std::size_t>(i)]);
      if (!field) return false;
      size += GetFieldKeySize(*field) + 1;
    }
    index.KeySize = static_cast<std::uint16_t>(size);
    return true;
  }

  // --- Records

  void CheckRecords() {
    for (int i = 1; i <= table_.Data().GetFieldCount(); ++i)
      if (const TFieldDesc& field = table_.Data().GetFieldDesc(i); field.IsBlob()) blob_fields_.push_back(&field);
    for (int i = cursor_.HasInternalPrimaryIndex() ? 1 : 0; i <= cursor_.GetIndexCount(); ++i) indexes_.push_back(i);
    indexes_.push_back(DeletedIndex);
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
    // If a record could not be read, its blocks would seem free.
    if (repair_ && table_.HasBlobs() && all_read) table_.Blob().RebuildFreeBlocks(cursor_);

    // Behind the highest possible identity they begin anew, and the last one may be a low one.
    if (table_.Data().GetLastAutoInc() < highest_identity_ && highest_identity_ != INT32_MAX) {
      last_identity_is_wrong_ = true;
      if (repair_) table_.Data().SetLastAutoInc(highest_identity_);
    }
    if (!repair_) return;
    for (const int number : without_identity_) {
      std::int32_t identity = table_.Data().NextAutoInc();
      while (identities_[0].contains(identity) || identities_[1].contains(identity))  // a deleted record may have it
        identity = table_.Data().NextAutoInc();
      cursor_.ReadRecord(number)->SetAutoInc(identity);
    }
  }

  void CheckRecord(TRecord& record) {
    const int number = record.GetNumber();
    if (const std::uint8_t status = StatusOf(record); status != record::Status(record.Data())) {
      ReportRecord("Invalid status", number);
      lost_records_ += status == record::Deleted && number < behind_end_;
      if (repair_) {
        record::SetStatus(record.Data(), status);
        record::SetLink(record.Data(), number);
        record.MarkDirty();
      }
    }
    const bool deleted = record.GetDeleted();
    if (const int other = WithoutIdentity(record); other != 0) {
      ReportIdentity(other);
      indexes_valid_ = false;
      without_identity_.push_back(other);
    }
    if (deleted) {
      if (repair_) table_.Data().FreeRecord(record, !cursor_.HasInternalPrimaryIndex());
    } else {
      ++active_;
      highest_identity_ = std::max(highest_identity_, record.GetAutoInc());
    }
    if (indexes_valid_) AddKeys(record);
    for (const TFieldDesc* field : blob_fields_) CheckBlob(record, *field);
    if (!deleted && indexes_valid_) indexes_valid_ = WordsAreRight(record);
  }

  // An active record holds its own number, and a deleted one never does. So the number decides where the status or the
  // identity cannot be right.
  std::uint8_t StatusOf(const TRecord& record) {
    const int number = record.GetNumber();
    const std::uint8_t status = record::Status(record.Data());
    if (status == record::Deleted && record::Link(record.Data()) != number) return status;
    const std::int32_t identity = record.GetAutoInc();
    if (status == record::Active && identity > 0 && identity <= table_.Data().GetLastAutoInc()) return status;
    return HoldsItsNumber(number) ? record::Active : record::Deleted;
  }

  bool HoldsItsNumber(int number) {
    TDataFile& data = table_.Data();
    std::uint8_t header[RecordHeaderSize] = {};  // from the file, because the cache has corrected the number
    data.Read(data.GetDataStart() + std::int64_t{number - 1} * data.GetRecordSize(), header, RecordHeaderSize, true);
    if (table_.IsEncrypted()) ScrambleData(header, RecordHeaderSize);
    return record::Link(header) == number;
  }

  // The number of the record that needs a new identity: this one has none, or two have the same. What a damaged disk
  // has put in the place of a record takes nobody's. 0: none needs one.
  int WithoutIdentity(const TRecord& record) {
    const int number = record.GetNumber();
    if (record.GetAutoInc() == 0) return number;
    const auto [owner, is_new] = identities_[record.GetDeleted()].emplace(record.GetAutoInc(), number);
    if (is_new) return 0;
    const bool is_its_own = HoldsItsNumber(number) && !HoldsItsNumber(owner->second);
    return is_its_own ? std::exchange(owner->second, number) : number;
  }

  // The number of an index's keys and a sum over them, which are the same for the same keys in any order.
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
      lost_blobs_ += expected;
      first = 0;
    } else if (!table_.Blob().VerifyRepairBlobs(cursor_, !repair_, how_.AcceptOwner, record.GetNumber(),
                                                Load<std::int32_t>(at + 5), first)) {
      sound_ = false;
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

  // Whether "Sys Text" has no other words than those of the records, which were all found there.
  bool HoldsWords() {
    const TLocalCursor::TOtherIndex selected(cursor_, TextIndex);
    TIndexFile& index = table_.Index();
    const auto first = [](const TPage& page, int& entry, int& position) { page.GetFirstEntryPos(entry, position); };
    TPagePin page = std::move(index.FindLeaf(cursor_, first).Page);
    int count = 0;
    for (int pages = index.GetPageCount(); page && pages > 0; --pages) {
      count += page->GetEntryCount();
      page = page->GetNextPage() == 0 ? TPagePin() : cursor_.ReadPage(page->GetNextPage());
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
    const bool tell = !how_.ForceIndexRebuild && !indexes_are_new_;
    if (indexes_valid_ && !indexes_are_new_) indexes_valid_ = IndexesAreRight();
    if (!indexes_valid_) sound_ = false;
    if (indexes_valid_ && tell) return;
    const std::string finding = "Indexes do not match record data and are invalid";
    if (tell) cursor_.DoRepairLog(finding + (repair_ ? ", starting to fix indexes" : ""));
    if (!repair_) return;
    RebuildIndexes();
    if (tell) cursor_.DoRepairLog("Invalid indexes fixed");
  }

  // A damaged definition may call an index unique that is not. Records must not go because of it, so such an index
  // allows duplicates from now on, and a primary one is dropped. Returns whether there was any, and the indexes have to
  // be built again.
  bool AllowDuplicates(const std::vector<TLocalCursor::TDuplicate>& duplicates) {
    if (index_header_is_sound_) return false;
    bool changed = false, lost = table_.Index().HasLostIndexes();
    for (const TLocalCursor::TDuplicate& duplicate : duplicates) {
      const TIndexDesc& desc = cursor_.GetIndexDesc(duplicate.IndexNo);
      if (duplicate.IndexNo == DeletedIndex || !desc.Unique) continue;
      cursor_.DoRepairLog("Index " + desc.Name + " has duplicate keys, error fixed and " +
                          (duplicate.IndexNo == PrimaryIndex ? "index removed" : "duplicate keys allowed"));
      if (duplicate.IndexNo == PrimaryIndex) {
        table_.Index().DeleteIndex(PrimaryIndex, true);
        std::erase(indexes_, PrimaryIndex);
        lost = true;
      } else {
        cursor_.AllowDuplicateKeys(duplicate.IndexNo);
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
      return cursor_.BuildIndexes(indexes_, &progress);
    };
    auto duplicates = build();
    if (AllowDuplicates(duplicates)) duplicates = build();
    progress.EndStep();
    cursor_.RemoveDuplicates(duplicates, true, [&](int number, const std::string&) {
      sound_ = false;
      ++lost_records_;
      cursor_.DoRepairLog("Error rebuilding index keys for physical record # " + std::to_string(number) +
                          ", error fixed but physical record deleted");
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

  bool sound_ = true, indexes_valid_ = true, index_header_is_sound_ = true, last_identity_is_wrong_ = false;
  bool indexes_are_new_ = false;  // in place of lost ones, which tell nothing about the table
  int count_ = 0, active_ = 0, words_ = 0;
  int behind_end_ = 1;                     // the number behind the last record, by the header before the repair
  int lost_records_ = 0, lost_blobs_ = 0;  // the texts and pictures of other records
  std::int32_t highest_identity_ = 0;
  std::unordered_map<std::int32_t, int> identities_[2];  // of active and of deleted records, with their numbers
  std::vector<int> without_identity_;                    // records without one, or with that of another record
  std::vector<int> indexes_;                             // the numbers of all indexes but "Sys Text"
  std::vector<TKeySum> sums_;                            // over the keys that these should have
  std::vector<const TFieldDesc*> blob_fields_;
  TKeyBuffer key_;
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
  TRepair how = {.VerifyOnly = verify_only,
                 .AcceptOwner = accept_owner,
                 .ForceIndexRebuild = force_index_rebuild,
                 .CopyAside = true};
  std::string new_file;
  if (MadeAs) {
    TWorkTable made(*this);
    made.Create(*MadeAs);
    TDataFile& data = made.Cursor.Table().Data();
    new_file.resize(static_cast<std::size_t>(data.GetSize()));
    data.Read(0, new_file.data(), static_cast<int>(new_file.size()));
    how.Fields = data.GetFieldDescs();
    for (int i = 0; i <= made.Cursor.GetIndexCount(); ++i) how.Indexes.push_back(made.Cursor.GetIndexDesc(i));
  }
  bool sound = false;
  OpenForMaintenance(true, new_file);
  CloseAfter([&] {
    if (!verify_only) CheckWritable();
    if (table_->InTransaction()) Raise(ENGINE_OSEACCES);  // its changes are not in the files yet
    sound = RepairOpenTable(table_name_, how);
  });
  return sound;
}
