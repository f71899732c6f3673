#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "db/storage/file_handler.h"
#include "db/storage/index_page.h"
#include "db/storage/storage_context.h"
#include "db/values/index_desc.h"

// The ".IDX" file of a table: a header of 4096 bytes, then pages of 4096 bytes, numbered from 1. The header holds the
// definitions of all indexes, their roots and lists of free pages, and the number of active records.

constexpr int IndexHeaderSize = 4096;

struct TIndexHeader {
  std::int32_t ChangeCount = 0;  // raised by every write; others see by it that the table has changed
  std::uint8_t Version = 5;
  std::int32_t NextPageNo = 1;
  int IndexCount = 0;  // secondary indexes, 1 to this one
  std::array<TIndexDesc, IndexSlots> Descs;
  std::int32_t RecordCount = 0;       // active ones
  bool InternalPrimaryIndex = false;  // the table has no primary key
  bool Changed = false;

  // The 4096 bytes of the file, unscrambled.
  void ReadFrom(const void* stored);
  void WriteTo(void* stored) const;

  bool IsValidPageNo(int page_no) const { return page_no == 0 || (page_no > 0 && page_no < NextPageNo); }
};

// Where a search from the root down has ended.
struct TLeafEntry {
  TPagePin Page;  // none: the index is empty
  int Entry = 0;
  int Position = 0;  // of its key in the whole index, from 1
  bool Equal = false;

  explicit operator bool() const { return static_cast<bool>(Page); }
};

// Operations with a cursor work on the index that the cursor reads. Pages that it is given stay in memory as long as
// their pins do, whatever happens to the cache.
class TIndexFile : public TFileHandler {
 public:
  explicit TIndexFile(TTableOfFiles& table);
  ~TIndexFile() override;

  void Open() override;        // 12035: another version; 8961: a header that can't be used at all
  void Close() override;       // forgets what is not written
  void CreateFile() override;  // the header is written by the first WriteHeader

  // The header.
  const TIndexHeader& GetHeader() const { return header_; }
  void ReadHeader();
  bool ReReadHeader();           // takes the file's header if another process has changed it; true: it has
  bool WriteHeader(bool force);  // if changed, or `force`; true: written
  void MarkHeaderChanged();
  void EmptyFile();          // no pages, no records; the definitions stay
  void CheckHeader() const;  // raises 8961 or 12035 unless every definition can be relied on
  bool VerifyRepairHeader(TStorageCursor& cursor, bool verify_only);  // true: nothing was wrong

  int GetRecordCount() const { return header_.RecordCount; }
  void SetRecordCount(int count);
  void IncRecordCount() { SetRecordCount(header_.RecordCount + 1); }
  void DecRecordCount() { SetRecordCount(header_.RecordCount - 1); }
  int GetChangeCount() const { return header_.ChangeCount; }
  int GetPageCount() const { return std::max(header_.NextPageNo, 1) - 1; }

  // Definitions. Numbers of indexes are 0 to 32.
  int GetIndexCount() const { return header_.IndexCount; }
  void SetIndexCount(int count);
  const TIndexDesc& GetIndexDesc(int index_no) const { return header_.Descs[static_cast<std::size_t>(index_no)]; }
  bool IndexExists(std::string_view name) const;
  int FindIndex(std::string_view name) const;  // in any letter case, trimmed; empty: the primary one; -1: none
  bool HasInternalPrimaryIndex() const { return header_.InternalPrimaryIndex; }
  void SetInternalPrimaryIndex(bool internal);
  void SetPrimaryIndex(const TIndexDesc& desc);    // 9993, 9487, 12292
  void AddSecondaryIndex(const TIndexDesc& desc);  // 9487, 10010, 10022, 10027, 12292; becomes number GetIndexCount()
  void SetIndexDesc(int index_no, const TIndexDesc& desc);  // the definition; an empty root; other pages stay
  void SetIndexNameAndFields(int index_no, const std::string& name, const decltype(TIndexDesc::FieldNumbers)& fields);
  // The file has lost definitions of indexes, with itself or in a repair; whoever knows them may give them back. It
  // remembers that, in the rebuild mark of "Sys Deleted", until an index is defined.
  bool HasLostIndexes() const { return header_.Descs[DeletedIndex].Rebuild; }
  void SetLostIndexes(bool lost);
  void DeleteIndex(int index_no, bool remove);  // its pages are the caller's to free before (FreeIndexPages)
  void DropTemporaryIndexes();
  int GetRootPageNo(int index_no) const { return GetIndexDesc(index_no).RootPage; }
  void SetRootPageNo(int index_no, int page_no);
  int GetDataRootPageNo(int index_no) const { return GetIndexDesc(index_no).DataRootPage; }
  void SetDataRootPageNo(int index_no, int page_no);

  // Pages. False from ReadPage: another process has changed the table, and the caller begins its operation anew.
  bool ReadPage(TStorageCursor& cursor, int page_no, TPagePin& page);
  TPagePin AllocPage(TStorageCursor& cursor);  // without entries, a root branch until its type is set
  void FreePage(TStorageCursor& cursor, TPage& page);
  // True: there is such a page, in `page`. False with `retry`: begin anew; without: there is none.
  bool GetRootPage(TStorageCursor& cursor, TPagePin& page, bool& retry);
  bool GetDataRootPage(TStorageCursor& cursor, TPagePin& page, bool& retry);

  // Changed pages stay dirty until they are in the file, or remembered by its table's Writes. Pages of temporary
  // indexes have a file of their own.
  bool WriteDirtyPages(bool temporary);  // true: something was written
  void DropPages(bool temporary);        // unwritten
  void TrimPageCaches();

  // The leaf to which `choose` leads: one of the searches of TPage, called with each page from the root on.
  //
  //   auto at = file.FindLeaf(cursor, [&](const TPage& page, int& entry, int& position) {
  //     return page.SearchKey(cursor, key, true, entry, position);
  //   });
  template <class TChoose>
  TLeafEntry FindLeaf(TStorageCursor& cursor, const TChoose& choose) {
    for (;;) {
      TLeafEntry at;
      at.Position = 1;
      bool retry = false;
      if (!GetRootPage(cursor, at.Page, retry)) {
        if (retry) continue;
        return {};
      }
      for (int level = 1; at.Page; ++level) {
        if (level > TSearchPath::MaxLevels) RaiseCorrupt(cursor.GetIndexNo());
        const TPage& page = *at.Page;
        if constexpr (std::is_void_v<decltype(choose(page, at.Entry, at.Position))>)
          choose(page, at.Entry, at.Position);
        else
          at.Equal = choose(page, at.Entry, at.Position);
        if (at.Page->IsLeaf()) return at;
        TPagePin below;
        if (!ReadPage(cursor, at.Page->GetKeyPointer(at.Entry), below)) break;
        at.Page = std::move(below);
      }
    }
  }

  // Keys of the cursor's index, KeySize bytes each. Whoever changes them holds the table's write lock. AddKey does not
  // look for duplicates: the caller has asked KeyExists before it changed anything.
  void AddKey(TStorageCursor& cursor, const std::uint8_t* key, int record_no);
  bool AddNewKey(TStorageCursor& cursor, const std::uint8_t* key, int record_no);  // false: it is there already
  void RemoveKey(TStorageCursor& cursor, const std::uint8_t* key);  // 8965: it is not there, and nothing has changed
  bool KeyExists(TStorageCursor& cursor, const std::uint8_t* key, int record_no = 0);  // not 0: and belongs to it
  void FreeIndexPages(TStorageCursor& cursor);                                         // the index is then empty

  [[noreturn]] void RaiseCorrupt(int index_no) const;  // 8965
  [[noreturn]] void RaiseFull() const;                 // 9479

 private:
  [[noreturn]] void Raise(int code, std::string_view field = {}, std::string_view index = {}) const;

  TIndexDesc& Desc(int index_no) { return header_.Descs[static_cast<std::size_t>(index_no)]; }
  template <class T>
  void Set(T& field, std::type_identity_t<T> value) {
    if (field == value) return;
    field = value;
    header_.Changed = true;
  }
  TIndexHeader LoadHeader();
  void TakeHeader(TIndexHeader header);
  void CheckKeyFields(const TIndexDesc& desc) const;

  // Pages of a temporary index have a file, numbers and a cache of their own.
  bool IsTemporary(int index_no) const { return GetIndexDesc(index_no).Temporary; }
  TCacheList<TPage>& CacheOf(int index_no) { return IsTemporary(index_no) ? temporary_pages_ : pages_; }
  TFileHandler& FileOf(int index_no) { return IsTemporary(index_no) ? *temporary_file_ : *this; }
  std::int32_t& NextPageNoOf(int index_no) {
    return IsTemporary(index_no) ? temporary_next_page_no_ : header_.NextPageNo;
  }
  void CreateTemporaryFile();
  void KeepTemporaryRoots();

  bool ReadRoot(TStorageCursor& cursor, int root, TPagePin& page, bool& retry);
  int GetCacheCapacity() const;
  void ReadFromFile(int index_no, int page_no, std::uint8_t* buffer);
  TPagePin AddToCache(int index_no, int page_no);
  TPagePin TakeFreePage(int index_no);

  TPagePin FindPath(TStorageCursor& cursor, const std::uint8_t* key);
  void InsertKey(TStorageCursor& cursor, TPagePin leaf, const std::uint8_t* key, int record_no);
  void ChangeCountsOnPath(TStorageCursor& cursor, const TPage& leaf, int change);
  void FreePagesFrom(TStorageCursor& cursor, int page_no, int level);

  TTableOfFiles& table_;
  TIndexHeader header_;
  TCacheList<TPage> pages_, temporary_pages_;
  TPage decoded_;  // a page on its way from the file into the cache
  std::vector<std::uint8_t> write_buffer_;
  std::unique_ptr<TFileHandler> temporary_file_;
  std::int32_t temporary_next_page_no_ = 1;
  TIndexHeader temporary_kept_;  // roots and next page number to which DropPages(true) goes back
};
