/*
 * Sorts the records of a table file in place; on the way it can drop equal records, merge groups
 * into one record and stop at a limit. SortRecords runs a sorter that loads records, builds a byte
 * key for each and orders small items that refer to them. In key order the records go to Take,
 * which skips, merges or keeps each one, and through Put and Flush over the old records. Finish
 * then cuts the file and sets the header. If memory is short, sorted portions go through a work
 * file and a heap merges them.
 */
#include <algorithm>

#include "db/storage/data_file.h"
#include "db/storage/file_list.h"
#include "db/storage/scrambled.h"
#include "db/values/collation.h"
#include "db/values/engine_error.h"
#include "db/values/key_encoding.h"

namespace {

constexpr std::size_t OutputSize = 1 << 20;
constexpr std::size_t LeastRunBuffer = 64 << 10;

// Removes the file of the sorted runs, whatever happens.
struct TRunFile : TFileHandler {
  // Runs also when the merge ends early or fails. A destructor must not let an exception out, so a
  // failed deletion is swallowed.
  ~TRunFile() override {
    if (!IsOpen()) return;
    Close();
    try {
      DeleteFile();
    } catch (const EEngineError&) {  // it is in nobody's way
    }
  }
};

}  // namespace

// One sort. Takes all records into memory, or sorts as many as fit there at a time, writes them into one file of runs
// and merges these. The records' own file is written only when all of them are safe elsewhere.
class TRecordSorter {
 public:
  TRecordSorter(TDataFile& file, const TRecordSort& sort) : file_(file), sort_(sort), size_(file.header_.RecordSize) {
    for (const TFieldDesc& field : sort.Fields) {
      // An identity has no byte in front that tells whether there is a value; the other fields
      // have one. BuildSortKey relies on this check, or it could read past the record.
      const int value = field.Offset + (field.IsAutoInc() ? 0 : 1);
      if (value + field.DataSize > static_cast<int>(size_)) file.Fail(ENGINE_HEADERCORRUPT);
      fields_size_ += static_cast<std::size_t>(GetFieldKeySize(field)) + 1;
    }
    // A multiple of 8, so that Prefix can load 8 bytes from any key: 10 bytes of fields and 4 of
    // identity give (14 + 7) / 8 * 8 = 16.
    key_size_ = (fields_size_ + sizeof(std::uint32_t) + 7) / 8 * 8;
    previous_key_.resize(key_size_);
  }

  int Run() {
    const std::int32_t count = std::max(0, file_.GetPhysicalRecordCount());
    // A record costs its own size, its key and its item. With 29, 16 and 16 bytes, 300 bytes have
    // room for 4. The chunk is at least 2 even if memory is too small, so the loop over the runs
    // moves on.
    const std::size_t room = static_cast<std::size_t>(file_.SortMemory) / (size_ + key_size_ + sizeof(TItem));
    const auto chunk = static_cast<std::int32_t>(std::max<std::size_t>(room, 2));
    if (count <= chunk) {
      LoadSorted(1, count);
      for (const TItem& item : items_)
        if (!Take(Record(item), Key(item))) break;
    } else {
      MergeRuns(count, chunk);
    }
    Finish();
    return written_;
  }

 private:
  // Sorting moves these instead of whole records. Index counts from 0 within the loaded portion;
  // it is no record number.
  struct TItem {
    std::uint64_t Prefix;  // the key's first 8 bytes: most comparisons end there
    std::uint32_t Index;
  };

  struct TSortedRun {
    std::int64_t Position, End;         // of what is not read yet
    std::vector<std::uint8_t> Records;  // read, from At on not taken yet
    std::size_t At = 0;
    std::vector<std::uint8_t> Key;
  };

  std::uint8_t* Record(const TItem& item) { return &records_[item.Index * size_]; }
  std::uint8_t* Key(const TItem& item) { return &keys_[item.Index * key_size_]; }
  int Language() const { return file_.header_.LanguageID; }

  void BuildSortKey(const std::uint8_t* record, std::uint8_t* key) const {
    const TDataHeader& header = file_.header_;
    std::memset(key, 0, key_size_);
    for (const TFieldDesc& field : sort_.Fields) {
      const int size = GetFieldKeySize(field);
      const bool has_value = field.IsAutoInc() || record[field.Offset] != 0;
      if (has_value) {
        *key = 1;
        EncodeFieldKey(field, record + field.Offset + (field.IsAutoInc() ? 0 : 1), key, sort_.CaseInsensitive,
                       field.SortDescending, header.LanguageID, header.SortID);
      } else if (field.SortDescending && header.LanguageID == 0) {
        // With LanguageID 0 the bytes alone must give the order. The zeros of a missing value
        // would come first, so a descending field inverts them and such records come last. For
        // other languages CompareFields reverses the result instead.
        InvertKeyBytes(key, size + 1);
      }
      key += size + 1;
    }
    // Decides only between records whose fields are equal. std::sort is not stable and the heap
    // mixes the runs, so without it their order would be undefined.
    EncodeInt32Key(key, record::Identity(record));
  }

  // Leaves the identity out, so that Take can find equal records with it. With a language, a
  // text's first byte tells whether there is a value, and only if that is the same are the texts
  // compared.
  int CompareFields(const std::uint8_t* a, const std::uint8_t* b) const {
    if (Language() == 0) return std::memcmp(a, b, fields_size_);
    for (const TFieldDesc& field : sort_.Fields) {
      const int size = GetFieldKeySize(field);
      int order = std::memcmp(a, b, field.Type == eftString ? 1 : static_cast<std::size_t>(size) + 1);
      if (order == 0 && field.Type == eftString) order = CompareTexts(a + 1, b + 1, static_cast<std::size_t>(size));
      if (order != 0) return field.SortDescending ? -order : order;
      a += size + 1;
      b += size + 1;
    }
    return 0;
  }

  int CompareTexts(const std::uint8_t* a, const std::uint8_t* b, std::size_t size) const {
    const auto text = [size](const std::uint8_t* at) {
      const char* begin = reinterpret_cast<const char*>(at);
      // A text that fills its whole key has no zero at the end.
      return std::string_view(begin, strnlen(begin, size));
    };
    return CompareLocaleStrings(file_.header_.LanguageID, file_.header_.SortID, text(a), false, 0, text(b));
  }

  // Records with the same sort fields stay in the order of their identities.
  bool Before(const std::uint8_t* a, const std::uint8_t* b) const {
    if (Language() == 0) return std::memcmp(a, b, key_size_) < 0;
    const int order = CompareFields(a, b);
    return order != 0 ? order < 0 : std::memcmp(a + fields_size_, b + fields_size_, sizeof(std::uint32_t)) < 0;
  }

  // The records from `first` on, with items_ in their new order.
  void LoadSorted(std::int32_t first, std::int32_t count) {
    records_.resize(size_ * static_cast<std::size_t>(count));
    keys_.resize(key_size_ * static_cast<std::size_t>(count));
    items_.clear();
    for (std::int32_t done = 0; done < count;)
      done += LoadSome(first + done, count - done, &records_[size_ * Index(done)]);

    for (std::int32_t i = 0; i < count; ++i) {
      const std::uint8_t* record = &records_[size_ * Index(i)];
      // Deleted records get no item and so never reach the result; items_ may be shorter than
      // count.
      if (record::Status(record) != record::Active) continue;
      std::uint8_t* key = &keys_[key_size_ * Index(i)];
      BuildSortKey(record, key);
      items_.push_back({Prefix(key), static_cast<std::uint32_t>(i)});
    }
    std::sort(items_.begin(), items_.end(), [this](const TItem& a, const TItem& b) {
      if (a.Prefix != b.Prefix) return a.Prefix < b.Prefix;
      return Before(Key(a), Key(b));
    });
  }

  static std::size_t Index(std::int32_t number) { return static_cast<std::size_t>(number); }

  std::uint64_t Prefix(const std::uint8_t* key) const {
    // Makes the first byte the highest, so that comparing two numbers gives what memcmp gives for
    // these 8 bytes. With a language the bytes do not tell the order; the prefixes are then all
    // equal and Before decides.
    return Language() == 0 ? __builtin_bswap64(Load<std::uint64_t>(key)) : 0;
  }

  // Cached records, or as many as stand in the file only.
  std::int32_t LoadSome(std::int32_t first, std::int32_t most, std::uint8_t* to) {
    int count = 0;
    // The cache is asked first, as it may hold changes that are not in the file yet.
    if (const std::uint8_t* cached = file_.PeekRecords(first, count)) {
      count = std::min(count, most);
      std::memcpy(to, cached, size_ * Index(count));
      return count;
    }
    most = std::min(most, static_cast<std::int32_t>(std::max<std::size_t>(1, OutputSize / size_)));
    // The first one is not cached, so at least one is read. Stops before the next cached record,
    // whose bytes in the file may be out of date.
    for (count = 1; count < most && !file_.PeekRecord(first + count);) ++count;
    file_.Read(file_.RecordPosition(first), to, static_cast<int>(size_) * count);
    if (file_.header_.Encrypted)
      for (std::int32_t i = 0; i < count; ++i) ScrambleData(to + size_ * Index(i), size_);
    return count;
  }

  void MergeRuns(std::int32_t count, std::int32_t chunk) {
    TRunFile file;
    file.InMemory = file_.InMemory;
    file.Exclusive = true;
    file.CreateWorkFile(file_.table_.Directory().GetPrivateDir(), ".TMP");

    std::vector<TSortedRun> runs;
    std::int64_t end = 0;
    // The last step is cut short, so `first` cannot overflow. With 10 records and a chunk of 4,
    // runs begin at 1, 5 and 9.
    for (std::int32_t first = 1; first <= count; first += std::min(chunk, count - first + 1)) {
      LoadSorted(first, std::min(chunk, count - first + 1));
      TSortedRun run{end, end, {}, 0, {}};
      for (std::size_t i = 0; i < items_.size();) {
        output_.clear();
        for (; i < items_.size() && output_.size() < OutputSize; ++i)
          output_.insert(output_.end(), Record(items_[i]), Record(items_[i]) + size_);
        file.Write(run.End, output_.data(), static_cast<int>(output_.size()));
        run.End += static_cast<std::int64_t>(output_.size());
      }
      end = run.End;
      runs.push_back(std::move(run));
    }
    // Put collects the result in the same buffer, and the rest of the last run would get into it.
    output_.clear();
    records_ = {};
    keys_ = {};

    const std::size_t buffer = std::max(LeastRunBuffer, static_cast<std::size_t>(file_.SortMemory) / runs.size());
    // A standard heap has its greatest element in front; the reversed comparison puts the least
    // key there.
    const auto later = [this](const TSortedRun* a, const TSortedRun* b) {
      return Before(b->Key.data(), a->Key.data());
    };
    std::vector<TSortedRun*> heads;
    for (TSortedRun& run : runs)
      if (Next(file, run, buffer)) heads.push_back(&run);
    std::make_heap(heads.begin(), heads.end(), later);
    while (!heads.empty()) {
      std::pop_heap(heads.begin(), heads.end(), later);
      TSortedRun& run = *heads.back();
      // Take copies what it keeps of the record and the key before Next overwrites them.
      if (!Take(&run.Records[run.At], run.Key.data())) return;
      run.At += size_;
      if (Next(file, run, buffer))
        std::push_heap(heads.begin(), heads.end(), later);
      else
        heads.pop_back();
    }
  }

  // Whether the run has a record at At, with its key.
  bool Next(TFileHandler& file, TSortedRun& run, std::size_t buffer) {
    if (run.At == run.Records.size()) {
      if (run.Position == run.End) return false;
      const auto count =
          std::min(static_cast<std::int64_t>(std::max(buffer / size_, std::size_t{1}) * size_), run.End - run.Position);
      run.Records.resize(static_cast<std::size_t>(count));
      file.Read(run.Position, run.Records.data(), static_cast<int>(count));
      run.Position += count;
      run.At = 0;
    }
    run.Key.resize(key_size_);
    // The work file holds no keys. Its records still have their old identities, so the key comes
    // out as it did when the run was sorted.
    BuildSortKey(&run.Records[run.At], run.Key.data());
    return true;
  }

  // The next record in order. False: the result has all it may have.
  bool Take(std::uint8_t* record, const std::uint8_t* key) {
    const bool same = taken_ && (sort_.Distinct || sort_.Aggregate) && CompareFields(key, previous_key_.data()) == 0;
    if (same && sort_.Distinct) return true;
    if (same && open_group_) {
      sort_.Aggregate(false, record, Last());
      return true;
    }
    if (sort_.Aggregate) {
      // The first call for a group gets the result of the group before it as source, if there is
      // one. It must come before CompleteGroup, which may remove that result.
      sort_.Aggregate(true, open_group_ ? Last() : record, record);
      CompleteGroup();
      if (IsFull()) return false;
    }
    Put(record);
    open_group_ = static_cast<bool>(sort_.Aggregate);
    taken_ = true;
    std::copy_n(key, key_size_, previous_key_.data());
    // Having may still refuse an open group, so it does not count yet. The limit is checked when
    // the next group begins.
    return sort_.Aggregate || !IsFull();
  }

  // A limit of 0 keeps one record.
  bool IsFull() const { return sort_.Limit >= 0 && written_ > 0 && written_ >= sort_.Limit; }

  std::uint8_t* Last() { return &output_[output_.size() - size_]; }

  // Finalize runs before Having, so Having sees the final values. A refused group leaves its
  // number to the next one.
  void CompleteGroup() {
    if (!std::exchange(open_group_, false)) return;
    if (sort_.Finalize) sort_.Finalize(Last());
    if (!sort_.Having || sort_.Having(Last())) return;
    output_.resize(output_.size() - size_);
    --written_;
  }

  void Put(const std::uint8_t* record) {
    // The group before is complete by now, so nothing that is written here can still change.
    if (output_.size() + size_ > OutputSize) Flush();
    output_.insert(output_.end(), record, record + size_);
    ++written_;
    // New identities follow the new order, so a later sort keeps it among records with equal
    // fields.
    record::SetLink(Last(), written_);
    record::SetIdentity(Last(), written_);
  }

  void Flush() {
    if (output_.empty()) return;
    if (file_.header_.Encrypted)
      for (std::size_t at = 0; at < output_.size(); at += size_) ScrambleData(&output_[at], size_);
    file_.Write(position_, output_.data(), static_cast<int>(output_.size()));
    file_.table_.MarkWritten();
    position_ += static_cast<std::int64_t>(output_.size());
    output_.clear();
  }

  void Finish() {
    CompleteGroup();
    Flush();
    // Deleted, equal or refused records make the result shorter. What is left of the old records
    // is cut off, and no free list remains.
    file_.SetSize(position_);
    file_.header_.NextRecordNo = written_ + 1;
    file_.header_.FirstFreeRecord = 0;
    file_.header_changed_ = true;
  }

  TDataFile& file_;
  const TRecordSort& sort_;
  const std::size_t size_;
  std::size_t fields_size_ = 0, key_size_ = 0;  // of a key: its fields; these and the identity
  std::vector<std::uint8_t> records_, keys_, previous_key_;
  std::vector<TItem> items_;

  std::vector<std::uint8_t> output_;  // a group stays here until it is complete
  std::int64_t position_ = file_.GetDataStart();
  std::int32_t written_ = 0;
  bool taken_ = false, open_group_ = false;
};

int TDataFile::SortRecords(const TRecordSort& sort) {
  if (header_.RecordSize < RecordHeaderSize) Fail(ENGINE_FILECORRUPT);
  struct TDropAtEnd {  // the cached records are of the old order, also when the sort fails
    // The cache must last through the sort, since LoadSome takes unwritten changes from it.
    TCacheList<TRecordGroup>& Records;
    ~TDropAtEnd() { Records.DropAll(); }
  } drop{records_};
  return TRecordSorter(*this, sort).Run();
}
