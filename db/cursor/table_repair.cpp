#include <algorithm>
#include <cstring>
#include <optional>

#include "db/cursor/local_cursor.h"
#include "db/cursor/whole_table.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"

namespace {

// What a table must hold:
//
// - Each record, deleted ones too, has an identity of its own, and its key in "Sys Deleted".
// - Each active record has its key in every other index, and its words in the full-text index. Nothing else has.
// - The BLOBs of active records are sound, those of deleted ones gone.
// - The index file knows the number of active records, the data file the highest identity.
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
      NoteRecords();
      CheckRecords();
      CheckIndexes();
      // Behind the highest of all, identities begin anew.
      if (last_identity_ < highest_identity_ && highest_identity_ != INT32_MAX)
        Report("Invalid next available record ID (auto-increment)");
    }
    if (change) {
      if (!sound_ && how_.CopyAside) CopyFilesAside(FilesOf(table_), BackupExtensions);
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

  // --- Records

  // What can only be judged when all of them are known: whose a BLOB is, and whose an identity.
  void NoteRecords() {
    blob_fields_ = BlobFields();
    std::vector<std::pair<std::int64_t, int>> identities;
    identities.reserve(static_cast<std::size_t>(count_));
    for (int number = 1; number <= count_; ++number) {
      try {
        const TRecordPin record = cursor_.ReadRecord(number, raNextInFile);
        const bool deleted = record->GetDeleted();
        identities.emplace_back(std::int64_t{deleted} << 32 | static_cast<std::uint32_t>(record->GetAutoInc()), number);
        if (deleted) continue;
        highest_identity_ = std::max(highest_identity_, record->GetAutoInc());
        if (!repair_) continue;
        for (const TFieldDesc* field : blob_fields_) {
          const std::uint8_t* at = record->Data() + field->Offset;
          if (at[0] != 0) table_.Blob().NoteChain(cursor_, Load<std::int32_t>(at + 1), Load<std::int32_t>(at + 5));
        }
      } catch (const EEngineError&) {  // comes up again when the record is checked
      }
    }
    if (!std::is_sorted(identities.begin(), identities.end())) std::sort(identities.begin(), identities.end());
    for (std::size_t i = 0; i < identities.size(); ++i)
      if (static_cast<std::int32_t>(identities[i].first) == 0 ||
          (i > 0 && identities[i].first == identities[i - 1].first))
        without_identity_.push_back(identities[i].second);
    std::sort(without_identity_.begin(), without_identity_.end());

    last_identity_ = table_.Data().GetLastAutoInc();
    if (repair_ && last_identity_ < highest_identity_ && highest_identity_ != INT32_MAX)
      table_.Data().SetLastAutoInc(highest_identity_);
  }

  void CheckRecords() {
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
    // Blocks of a record that could not be read would seem free.
    if (repair_ && table_.HasBlobs() && all_read) table_.Blob().RebuildFreeBlocks(cursor_);
  }

  void CheckRecord(TRecord& record) {
    const int number = record.GetNumber();
    if (std::binary_search(without_identity_.begin(), without_identity_.end(), number)) {
      ReportIdentity(number);
      indexes_valid_ = false;
      if (repair_) record.SetAutoInc(table_.Data().NextAutoInc());
    }
    const bool deleted = record.GetDeleted();
    if (!deleted) ++active_;
    if (indexes_valid_) AddKeys(record);
    for (const TFieldDesc* field : blob_fields_) CheckBlob(record, *field);
    if (deleted && repair_) table_.Data().FreeRecord(record, !cursor_.HasInternalPrimaryIndex());
    if (!deleted && indexes_valid_) indexes_valid_ = WordsAreRight(record);
  }

  // Of an index, by number: how many keys it has, and a sum that tells whether they are those of the records.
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
      return cursor_.VerifyRecordTextWords(record.Data());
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

  // What is said of the tree in its description (db/storage/index_page.h), and that it holds those keys.
  class TTreeCheck {
   public:
    TTreeCheck(TLocalCursor& cursor, int index_no) : cursor_(cursor), found_{index_no} { cursor.SelectIndex(index_no); }

    bool Holds(const TKeySum& keys) {
      const int root = cursor_.Table().Index().GetRootPageNo(found_.IndexNo);
      return (root == 0 || (IsRight(root, 1, nullptr) && next_leaf_ == 0)) && found_.Count == keys.Count &&
             found_.Sum == keys.Sum;
    }

   private:
    bool IsRight(int page_no, int level, const std::uint8_t* first_key) {
      TPagePin page;
      while (!cursor_.Table().Index().ReadPage(cursor_, page_no, page)) {
      }
      const int size = page->GetKeySize();
      if (level > TSearchPath::MaxLevels || page->IsFree() || page->GetEntryCount() == 0 || page->GetData() ||
          (first_key && std::memcmp(page->GetKey(1), first_key, static_cast<std::size_t>(size)) != 0))
        return false;
      if (page->IsLeaf()) return IsRightLeaf(*page);
      for (int entry = 1; entry <= page->GetEntryCount(); ++entry) {
        const int before = found_.Count;
        if (!IsRight(page->GetKeyPointer(entry), level + 1, page->GetKey(entry)) ||
            found_.Count - before != page->GetKeySubtreeCount(entry))
          return false;
      }
      return true;
    }

    bool IsRightLeaf(const TPage& leaf) {
      if (found_.Count > 0 && (leaf.GetPrevPage() != last_leaf_ || next_leaf_ != leaf.GetPageNo())) return false;
      last_leaf_ = leaf.GetPageNo();
      next_leaf_ = leaf.GetNextPage();
      for (int entry = 1; entry <= leaf.GetEntryCount(); ++entry) {
        const std::uint8_t* key = leaf.GetKey(entry);
        if (found_.Count > 0 && cursor_.CompareKeys(last_key_.data(), key, leaf.GetKeySize()) >= 0) return false;
        std::copy_n(key, leaf.GetKeySize(), last_key_.data());
        found_.Add(key, leaf.GetKeySize(), leaf.GetKeyPointer(entry));
      }
      return true;
    }

    TLocalCursor& cursor_;
    TKeySum found_;
    int last_leaf_ = 0, next_leaf_ = 0;
    TKeyBuffer last_key_;
  };

  bool IndexesAreRight() {
    try {
      return table_.Index().GetRecordCount() == active_ &&
             std::all_of(sums_.begin(), sums_.end(),
                         [&](const TKeySum& keys) { return TTreeCheck(cursor_, keys.IndexNo).Holds(keys); });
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
    RebuildIndexes();
    if (tell) cursor_.DoRepairLog("Invalid indexes fixed");
  }

  bool WasMended(const TIndexDesc& desc) const {
    return std::none_of(as_found_.begin(), as_found_.end(), [&](const TIndexDesc& found) {
      return found.FieldNumbers == desc.FieldNumbers && found.KeySize == desc.KeySize && found.Unique == desc.Unique;
    });
  }

  // In the indexes whose fields or uniqueness had to be guessed. A primary key that is none is dropped. False: nothing
  // was to do.
  bool AllowDuplicates(const std::vector<TLocalCursor::TDuplicate>& duplicates) {
    bool changed = false, lost = table_.Index().HasLostIndexes();
    for (const TLocalCursor::TDuplicate& duplicate : duplicates) {
      TIndexDesc desc = cursor_.GetIndexDesc(duplicate.IndexNo);
      if (duplicate.IndexNo == DeletedIndex || !desc.Unique || !WasMended(desc)) continue;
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

  bool sound_ = true, indexes_valid_ = true;
  int count_ = 0, active_ = 0;
  std::int32_t last_identity_ = 0, highest_identity_ = 0;
  std::vector<TIndexDesc> as_found_;   // the definitions before the header was mended
  std::vector<int> indexes_;           // those with a key of each record, by number
  std::vector<TKeySum> sums_;          // of the keys that they should have
  std::vector<int> without_identity_;  // records that have none, or that of a record before them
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
  bool sound = false;
  OpenForMaintenance(true);
  CloseAfter([&] {
    if (!verify_only) CheckWritable();
    sound = RepairOpenTable(table_name_, {.VerifyOnly = verify_only,
                                          .AcceptOwner = accept_owner,
                                          .ForceIndexRebuild = force_index_rebuild,
                                          .CopyAside = true});
  });
  return sound;
}
