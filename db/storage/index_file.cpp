/*
 * Moves index pages between the file and a cache, and hands out and takes back page numbers. The
 * index number selects the main file or the work file of temporary indexes, each with its own
 * cache and page counter. A page that is read gets decoded before it enters the cache; a changed
 * one stays dirty there until WriteDirtyPages stores it or DropPages discards it. Roots, free
 * lists and the main page counter live in header_, so code that changes them also marks the header
 * as changed.
 */
#include "db/storage/index_file.h"

#include <algorithm>

#include "db/storage/data_file.h"
#include "db/storage/file_list.h"
#include "db/storage/scrambled.h"
#include "db/values/bytes.h"
#include "db/values/engine_error.h"

namespace {

constexpr int LeastCapacity = 8000;  // cached pages of a table
constexpr int MostWriteSize = 1 << 20;
// Page n ends at (n + 1) * PageSize, so the last page that fits entirely has a number one below
// the quotient.
constexpr int MaxPageNo = static_cast<int>(MaxTableFileSize / PageSize) - 1;

// Widened before the multiplication: page 600000 of 4096 bytes starts at 2457600000, beyond a
// 32-bit int.
std::int64_t PositionOf(int page_no) { return std::int64_t{page_no} * PageSize; }

}  // namespace

TIndexFile::TIndexFile(TTableOfFiles& table) : table_(table) {}

// A virtual call in a destructor stays in this class, so this Close runs while the members still
// exist.
TIndexFile::~TIndexFile() { Close(); }

void TIndexFile::Raise(int code, std::string_view field, std::string_view index) const {
  RaiseTableError(static_cast<std::uint16_t>(code), table_.GetTableName(), table_.GetDatabaseName(), field, index);
}

void TIndexFile::RaiseCorrupt(int index_no) const {
  Raise(ENGINE_INDEXCORRUPT, {}, index_no < IndexSlots ? GetIndexDesc(index_no).Name : std::string());
}

void TIndexFile::RaiseFull() const { Raise(ENGINE_TABLEFULL); }

int TIndexFile::GetCacheCapacity() const {
  // With a setting of 8388608 and 4 indexes this is 1024 * 7 = 7168, so the minimum of 8000
  // applies; with 5 indexes it is 8192.
  return std::max(LeastCapacity,
                  table_.Directory().Settings().MaxTableIndexBufferSize / 8192 * (header_.IndexCount + 3));
}

void TIndexFile::Open() {
  if (IsOpen()) return;
  TFileHandler::Open();
  try {
    header_ = {};
    ReadHeader();
  } catch (...) {
    // A file whose header can't be used must not stay open, or the next Open would return at once
    // with that header.
    TFileHandler::Close();
    throw;
  }
  // Comes after the header, because the capacity depends on the number of indexes.
  pages_.Reset(GetCacheCapacity(), 0);
}

void TIndexFile::Close() {
  if (!IsOpen()) return;
  DropTemporaryIndexes();
  pages_.Reset(0, 0);
  TFileHandler::Close();
}

void TIndexFile::CreateFile() {
  TFileHandler::CreateFile();
  header_ = {};
  for (const int i : {DeletedIndex, TextIndex}) SetIndexDesc(i, {});
  pages_.Reset(GetCacheCapacity(), 0);
}

void TIndexFile::EmptyFile() {
  SetSize(IndexHeaderSize);
  table_.MarkWritten();
  if (table_.Directory().Settings().ForceBufferFlush) Flush();
  // Cached pages belong to the part just cut off; a dirty one written later would bring it back.
  pages_.DropAll();
  for (TIndexDesc& desc : header_.Descs) desc.RootPage = desc.FreePage = desc.DataRootPage = 0;
  header_.Version = TableVersion;
  header_.NextPageNo = 1;
  header_.RecordCount = 0;
  header_.Changed = true;
}

// --- Temporary indexes ---------------------------------------------------------------------------------------------

void TIndexFile::CreateTemporaryFile() {
  auto file = std::make_unique<TFileHandler>();
  file->Exclusive = true;
  file->CreateWorkFile(table_.Directory().GetPrivateDir(), ".IDX");
  file->Temporary = true;  // gone after its next close
  file->Close();
  file->Open();
  // Handed over last, so that an exception in an earlier step leaves the member as it was.
  temporary_file_ = std::move(file);
  temporary_next_page_no_ = 1;
  temporary_pages_.Reset(LeastCapacity, 0);
}

void TIndexFile::DropTemporaryIndexes() {
  // Counts down because deleting an index moves the higher numbers down: going up, deleting 2
  // would turn 3 into 2 and skip it.
  for (int i = header_.IndexCount; i > 0; --i)
    if (IsTemporary(i)) DeleteIndex(i, true);
  temporary_pages_.Reset(0, 0);
  temporary_file_.reset();
  temporary_next_page_no_ = 1;
}

void TIndexFile::KeepTemporaryRoots() {
  if (!temporary_file_) return;
  temporary_kept_ = header_;
  // The copied header holds the main file's counter, so the one of the work file takes its place.
  temporary_kept_.NextPageNo = temporary_next_page_no_;
}

// --- Reading pages -------------------------------------------------------------------------------------------------

void TIndexFile::ReadFromFile(int index_no, int page_no, std::uint8_t* buffer) {
  // A page that was allocated and never written may lie behind the end of a file that only this process changes.
  const bool may_be_short =
      table_.WrittenSinceOpened() && (IsTemporary(index_no) || table_.IsExclusive() || table_.KeepsChanges());
  const int count = FileOf(index_no).Read(PositionOf(page_no), buffer, PageSize, may_be_short);
  // A page that was never written has nothing to unscramble; it reads as zeros, even if part of it
  // was there.
  if (count < PageSize) {
    std::memset(buffer, 0, PageSize);
  } else if (table_.IsEncrypted()) {
    ScrambleData(buffer, PageSize);
  }
}

TPagePin TIndexFile::AddToCache(int index_no, int page_no) {
  TCacheList<TPage>& cache = CacheOf(index_no);
  // Writing dirty pages can make room, but a table that keeps its changes back must not have them
  // written here. If there is still no room, the cache grows.
  if (!cache.HasRoom(1) && !table_.KeepsChanges()) WriteDirtyPages(IsTemporary(index_no));
  if (!cache.HasRoom(1)) cache.Grow(4);
  return TPagePin(&cache.Add(page_no));
}

bool TIndexFile::ReadPage(TStorageCursor& cursor, int page_no, TPagePin& page) {
  const int index_no = cursor.GetIndexNo();
  if (TPage* cached = CacheOf(index_no).Find(page_no)) {
    if (cached->index_no_ != index_no) {
      // The numbers of indexes move down when one of them is deleted.
      if (!cached->FitsIndex(GetIndexDesc(index_no), index_no)) RaiseCorrupt(index_no);
      cached->index_no_ = index_no;
    }
    page = TPagePin(cached);
    return true;
  }
  // Catches broken pointers: with a next page number of 10, only 1 to 9 can be read.
  if (page_no < 1 || page_no >= NextPageNoOf(index_no)) RaiseCorrupt(index_no);
  // The lock is taken only for pages that must come from the file. On false the caller's pin is
  // gone too, and a search such as FindLeaf starts again at the root.
  if (!table_.Directory().Settings().StrictChangeDetection && cursor.ReadLock()) {
    page.Release();
    return false;
  }
  std::uint8_t buffer[PageSize];
  ReadFromFile(index_no, page_no, buffer);
  decoded_.Bind(*this, page_no, index_no, GetIndexDesc(index_no));
  decoded_.ReadFromBuffer(buffer);
  // The page enters the cache only after decoding, so an exception before this point leaves no
  // half-read page behind.
  page = AddToCache(index_no, page_no);
  page->Assign(decoded_);
  decoded_.entries_.reset();  // or the page would be copied when it changes
  decoded_.capacity_ = 0;
  return true;
}

bool TIndexFile::ReadRoot(TStorageCursor& cursor, int root, TPagePin& page, bool& retry) {
  const bool read = root != 0 && ReadPage(cursor, root, page);
  // Tells an empty index (root 0, no retry) from a read that has to begin anew.
  retry = root != 0 && !read;
  return read;
}

bool TIndexFile::GetRootPage(TStorageCursor& cursor, TPagePin& page, bool& retry) {
  return ReadRoot(cursor, GetRootPageNo(cursor.GetIndexNo()), page, retry);
}

bool TIndexFile::GetDataRootPage(TStorageCursor& cursor, TPagePin& page, bool& retry) {
  return ReadRoot(cursor, GetDataRootPageNo(cursor.GetIndexNo()), page, retry);
}

// --- Allocating pages ----------------------------------------------------------------------------------------------

// The first page of the index's free list. A list that leads to a page in use is given up: the file grows instead.
TPagePin TIndexFile::TakeFreePage(int index_no) {
  const int page_no = GetIndexDesc(index_no).FreePage;
  if (page_no == 0) return {};
  // Cleared first, so that every early return below gives up the list. Only a usable successor
  // restores it: for a list 7, 4 the first call returns 7 and leaves 4 as the head.
  Desc(index_no).FreePage = 0;
  header_.Changed = true;
  if (page_no < 1 || page_no >= NextPageNoOf(index_no)) return {};
  int next = 0;
  TPagePin page;
  // The cached page goes first, since it may hold changes that the file lacks.
  if (TPage* cached = CacheOf(index_no).Find(page_no)) {
    if (!cached->IsFree()) return {};
    next = cached->GetNextPage();
    page = TPagePin(cached);
  } else {
    std::uint8_t buffer[PageSize];
    ReadFromFile(index_no, page_no, buffer);
    if (buffer[0] >= ptData || Load<std::int16_t>(buffer + 1) != 0) return {};
    next = Load<std::int32_t>(buffer + 7);
    // Enters the cache without its contents; AllocPage binds and clears it before anyone uses it.
    page = AddToCache(index_no, page_no);
  }
  if (next > 0 && next < NextPageNoOf(index_no)) Desc(index_no).FreePage = next;
  return page;
}

TPagePin TIndexFile::AllocPage(TStorageCursor& cursor) {
  const int index_no = cursor.GetIndexNo();
  TPagePin page = TakeFreePage(index_no);
  if (!page) {
    std::int32_t& next = NextPageNoOf(index_no);
    if (next > MaxPageNo) RaiseFull();
    // A number not yet given out can't be in the cache; if it is, the counter is wrong and would
    // hand out a page in use.
    if (next < 1 || CacheOf(index_no).Find(next)) RaiseCorrupt(index_no);
    page = AddToCache(index_no, next);
    // Raised only after the page has its place in the cache, so a failure there uses up no number.
    ++next;
    header_.Changed = true;
  }
  page->Bind(*this, page->GetNumber(), index_no, GetIndexDesc(index_no));
  page->Clear();
  page->MarkDirty();
  return page;
}

void TIndexFile::FreePage(TStorageCursor& cursor, TPage& page) {
  const int index_no = cursor.GetIndexNo();
  // Freeing a page twice would make the free list run in a circle.
  if (page.IsFree()) RaiseCorrupt(index_no);
  const TPageType type = page.type_ == ptData ? ptLeaf : page.type_;  // a page of data is never taken for a free one
  page.Clear();
  page.type_ = type;
  page.free_ = true;
  // The old head is linked before this page replaces it: with head 4, freeing 7 gives 7, then 4.
  page.next_ = GetIndexDesc(index_no).FreePage;
  page.MarkDirty();
  Desc(index_no).FreePage = page.GetPageNo();
  header_.Changed = true;
}

// --- Writing pages -------------------------------------------------------------------------------------------------

bool TIndexFile::WriteDirtyPages(bool temporary) {
  if (temporary && !temporary_file_) return false;
  TCacheList<TPage>& cache = temporary ? temporary_pages_ : pages_;
  TFileHandler& file = temporary ? *temporary_file_ : *this;
  const std::vector<TPage*>& pages = cache.Changed();
  WriteNeighbours(
      pages, PageSize, MostWriteSize, write_buffer_,
      [&](const TPage& page, std::uint8_t* bytes) {
        page.WriteToBuffer(bytes);
        // Scrambles the copy in the write buffer; the cached page stays readable.
        if (table_.IsEncrypted()) ScrambleData(bytes, PageSize);
      },
      [&](const TPage& first, const std::uint8_t* bytes, int count) {
        file.Write(PositionOf(first.GetPageNo()), bytes, count);
        table_.MarkWritten();
      },
      [&](TPage& page) { cache.Written(page); });
  // What has just been written becomes the state to which DropPages(true) returns.
  if (temporary) KeepTemporaryRoots();
  return !pages.empty();
}

void TIndexFile::DropPages(bool temporary) {
  if (!temporary) return pages_.DropAll();
  temporary_pages_.DropAll();
  if (!temporary_file_) return;
  // Pages allocated since the last write are gone with the cache, so their numbers are given out
  // again, and the roots and free lists must not point to them.
  temporary_next_page_no_ = temporary_kept_.NextPageNo;
  for (int i = 1; i <= header_.IndexCount; ++i) {
    if (!IsTemporary(i)) continue;
    Desc(i).RootPage = temporary_kept_.Descs[static_cast<std::size_t>(i)].RootPage;
    Desc(i).FreePage = temporary_kept_.Descs[static_cast<std::size_t>(i)].FreePage;
  }
}

void TIndexFile::TrimPageCaches() {
  // Takes back what AddToCache has let the caches grow; the capacity is worked out anew because
  // the number of indexes may have changed.
  pages_.Trim(GetCacheCapacity());
  if (temporary_file_) temporary_pages_.Trim(LeastCapacity);
}
