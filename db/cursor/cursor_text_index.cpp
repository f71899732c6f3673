/*
 * Keeps the full-text index in step with the records and stores the rules by which texts are split
 * into words. Adding, updating and deleting words all come down to ReplaceWords, which compares
 * the words of an old and a new text and touches only the keys that differ. The rules are loaded
 * on demand and held in the cursor, with one flag for loaded and one for not yet written. Work on
 * the index's keys and pages selects it through a TOtherIndex of limited scope.
 */
#include <algorithm>
#include <cstring>

#include "db/cursor/local_cursor.h"
#include "db/values/text_helpers.h"

// The full-text index has one key for each word, field and record:
//
//   0   1  1
//   1   2  field number
//   3  61  the word in capitals, with zeros behind it
//  64   4  the record's identity
//
// How texts fall into words is stored in a chain of data pages beside the index: the number of stop words and each of
// them, then the two sets of characters, 32 bytes each. Counts and lengths are int32, and each length is followed by
// its bytes. None of these items lies in two pages: one that does not fit begins the next page.

namespace {

// In bytes. The writer cuts longer words to this length and the reader takes a longer one for
// damage, so both must share the limit.
constexpr int MaxStopWord = 255;

// The identity behind the word keeps the keys apart when several records have the same word in the
// same field.
TKeyBuffer WordKey(int field_no, const std::string& word, const TLocalCursor& cursor, const std::uint8_t* record) {
  TKeyBuffer key = cursor.BuildWordKey(field_no, word);
  EncodeInt32Key(&key[WordEnd], record::Identity(record));
  return key;
}

// The text of a field; empty when it is null.
std::string_view TextOf(const TFieldDesc& desc, const std::uint8_t* record) {
  const std::uint8_t* at = record + desc.Offset;
  return *at == 0 ? std::string_view() : StoredText(at + 1, desc.DataSize);
}

}  // namespace

// --- Parameters ----------------------------------------------------------------------------------------------------

void TLocalCursor::SetTextIndexParams(TTextIndexParams params) {
  text_params_ = std::move(params);
  // Counts as loaded, so that a later load does not replace these with the stored ones, and as
  // changed until they are written. The remembered search goes too, since the new rules may split
  // its text differently.
  text_params_loaded_ = text_params_changed_ = true;
  searched_text_.clear();
  searched_words_.Clear();
}

void TLocalCursor::LoadTextIndexParams() {
  if (text_params_loaded_) return;
  ReadTextIndexPages();
  // Set only after a full read: if that throws, the next call reads again.
  text_params_loaded_ = true;
}

void TLocalCursor::ReadTextIndexPages() {
  const TReading reading(*this);
  // The lambda fills a local copy, so each run starts from the defaults, and text_params_ changes
  // only when a complete set has been read.
  text_params_ = Attempt([&] {
    const TOtherIndex selected(*this, TextIndex);  // in here, because the cursor follows changes by its own index
    TTextIndexParams params = GetDefaultTextIndexParams(language_id_, sort_id_);
    const int first = table_->Index().GetDataRootPageNo(TextIndex);
    // Nothing has been stored yet, so the defaults hold.
    if (first == 0) return params;

    const auto damaged = [&] { table_->Index().RaiseCorrupt(TextIndex); };
    TPagePin page = ReadPage(first);
    int position = 0, pages = 1;
    // Returns a pointer into the current page, so the bytes must be copied before the next call,
    // which may move on to another page. The page break must follow the same rule as in
    // WriteTextIndexPages: 4 bytes at PageDataSize - 4 still fit, but at PageDataSize - 3 they are
    // on the next page.
    const auto take = [&](int count) {
      if (count < 0 || count > PageDataSize) damaged();
      if (position + count > PageDataSize) {
        const int next = page->GetNextPage();
        // Counting the pages ends a chain that runs in a circle, as it cannot have more pages than
        // the index.
        if (next == 0 || ++pages > table_->Index().GetPageCount()) damaged();
        page = ReadPage(next);
        position = 0;
      }
      if (!page->GetData()) damaged();
      const std::uint8_t* item = page->GetData() + position;
      position += count;
      return item;
    };
    const auto take_number = [&] { return Load<std::int32_t>(take(4)); };

    // The defaults bring their own stop words, which must not mix with the stored ones.
    params.StopWords.Clear();
    const int count = take_number();
    if (count < 0) damaged();
    for (int i = 0; i < count; ++i) {
      const int length = take_number();
      // Only the upper limit needs a test here, as take refuses a negative length.
      if (length > MaxStopWord) damaged();
      const std::uint8_t* word = take(length);
      params.StopWords.Add(std::string(word, word + length));
    }
    for (TCharSet* set : {&params.SpaceChars, &params.IncludeChars}) {
      const auto size = static_cast<int>(set->Bits.size());
      if (take_number() != size) damaged();
      std::copy_n(take(size), size, set->Bits.begin());
    }
    return params;
  });
  text_params_changed_ = false;
}

void TLocalCursor::WriteTextIndexParams() {
  TWriting writing(*this);
  {
    // The inner block ends the selection of the text index before the flush. The changed flag
    // drops last, so after an exception the parameters still count as unwritten.
    const TOtherIndex selected(*this, TextIndex);
    WriteTextIndexPages(table_->Index(), *this, text_params_);
  }
  writing.Flush(0, {.IndexHeader = true});
  text_params_changed_ = false;
}

// Overwrites the existing chain page by page and allocates only where it runs out. A shorter list
// leaves surplus pages linked behind its last one; the reader does not get to them, because it
// goes by the stored counts.
void TLocalCursor::WriteTextIndexPages(TIndexFile& index, TStorageCursor& cursor, const TTextIndexParams& params) {
  // The page of that number if it can hold parameters, or else a new one.
  const auto get_page = [&](int page_no) {
    TPagePin page;
    try {
      // Repeats until the page has been read; number 0 means there is none and leads to a new
      // page. A page reported as corrupt is replaced as well, so a damaged chain can be written
      // anew, while other errors go on to the caller.
      while (page_no != 0 && !index.ReadPage(cursor, page_no, page)) {
      }
      if (page && page->GetData()) return page;
    } catch (const EEngineError& error) {
      if (error.ErrorCode != ENGINE_INDEXCORRUPT) throw;
    }
    page = index.AllocPage(cursor);
    page->SetPageType(ptData);
    return page;
  };
  TPagePin page = get_page(index.GetDataRootPageNo(TextIndex));
  index.SetDataRootPageNo(TextIndex, page->GetPageNo());
  int position = 0;
  const auto put = [&](const void* item, std::size_t size) {
    const auto count = static_cast<int>(size);
    if (position + count > PageDataSize) {
      TPagePin next = get_page(page->GetNextPage());
      // The old page must get its link before next takes its place in page.
      page->SetNextPage(next->GetPageNo());
      page = std::move(next);
      position = 0;
    }
    std::memcpy(page->ChangeData() + position, item, size);
    position += count;
  };
  const auto put_number = [&](std::size_t number) {
    const auto stored = static_cast<std::int32_t>(number);
    put(&stored, sizeof stored);
  };

  const TLanguageStringList& words = params.StopWords;
  put_number(static_cast<std::size_t>(words.Count()));
  for (int i = 0; i < words.Count(); ++i) {
    const std::string word = words[i].substr(0, MaxStopWord);
    // Length and bytes are separate items, so a length can end one page and its word begin the
    // next.
    put_number(word.size());
    put(word.data(), word.size());
  }
  for (const TCharSet* set : {&params.SpaceChars, &params.IncludeChars}) {
    put_number(set->Bits.size());
    put(set->Bits.data(), set->Bits.size());
  }
}

// --- Words ---------------------------------------------------------------------------------------------------------

TKeyBuffer TLocalCursor::BuildWordKey(int field_no, std::string word) const {
  // Field 3 and "hay" give the bytes 1, 0, 3, then HAY and zeros. The identity's place stays zero
  // for the caller to fill, and the word must fit into the 61 bytes before it.
  TKeyBuffer key{1};
  EncodeWordKey(&key[1], static_cast<std::uint16_t>(field_no));
  LocaleUpperCase(language_id_, sort_id_, word);
  std::memcpy(&key[WordAt], word.data(), word.size());
  return key;
}

bool TLocalCursor::IsTextIndexField(int field_no) const {
  // The numbers end at the first 0, or with the array when every place is taken.
  for (const int number : GetIndexDesc(TextIndex).FieldNumbers) {
    if (number == 0) return false;
    if (number == field_no) return true;
  }
  return false;
}

// Numbers without a field in the table are passed over. A return inside use ends only that field,
// so a caller that wants to stop early needs a flag of its own, as in VerifyRecordTextWords.
template <class TUse>
void TLocalCursor::ForEachTextField(const TUse& use) const {
  for (const int number : GetIndexDesc(TextIndex).FieldNumbers) {
    if (number == 0) return;
    if (const TFieldDesc* desc = table_->Data().FindFieldDescByNumber(number)) use(*desc);
  }
}

void TLocalCursor::AddWords(int field_no, std::string_view text, const std::uint8_t* record) {
  // With the same record on both sides and no old text, nothing is deleted and each indexed word
  // gets a key.
  ReplaceWords(field_no, text, record, {}, record);
}

// Puts the keys of one text in the place of those of another. Words that both have keep their keys, unless the record
// has a new identity. Returns whether any key has changed.
bool TLocalCursor::ReplaceWords(int field_no, std::string_view text, const std::uint8_t* record,
                                std::string_view old_text, const std::uint8_t* old_record) {
  const bool same_identity = record::Identity(record) == record::Identity(old_record);
  if (same_identity && text == old_text) return false;
  const TLanguageStringList words = IndexedWords(text), old_words = IndexedWords(old_text);
  const TOtherIndex selected(*this, TextIndex);
  int place = 0;
  bool changed = false;
  for (int i = 0; i < old_words.Count(); ++i) {
    // When "the horse and a horse" becomes "grey horse", HORSE keeps its key and only GREY is
    // added. Under a new identity every key ends differently, so all the old ones go and all the
    // new ones come.
    if (same_identity && words.Find(old_words[i], place)) continue;
    DeleteKey(WordKey(field_no, old_words[i], *this, old_record).data());
    changed = true;
  }
  for (int i = 0; i < words.Count(); ++i) {
    if (same_identity && old_words.Find(words[i], place)) continue;
    AddKey(WordKey(field_no, words[i], *this, record).data(), record::Link(record));
    changed = true;
  }
  return changed;
}

// --- Records -------------------------------------------------------------------------------------------------------

void TLocalCursor::AddRecordTextWords(const std::uint8_t* record) {
  ForEachTextField([&](const TFieldDesc& desc) {
    if (!desc.IsBlob()) return AddWords(desc.Number, TextOf(desc, record), record);
    // A blob that is not open or not modified adds no words here.
    const TBlobBuffer* blob = blobs_.Find(desc, record);
    if (blob && blob->Modified) AddWords(desc.Number, blob->Data, record);
  });
}

bool TLocalCursor::UpdateRecordTextWords(const std::uint8_t* record, const std::uint8_t* old_record) {
  bool changed = false;
  ForEachTextField([&](const TFieldDesc& desc) {
    if (!desc.IsBlob()) {
      // The operator evaluates its right side even when changed is already true, so no field is
      // left out.
      changed |= ReplaceWords(desc.Number, TextOf(desc, record), record, TextOf(desc, old_record), old_record);
      return;
    }
    const TBlobBuffer* blob = blobs_.Find(desc, record);
    if (blob && blob->Modified) {
      changed |= ReplaceWords(desc.Number, blob->Data, record, blob->OldData, old_record);
    } else if (record::Identity(record) != record::Identity(old_record)) {
      // The text is the same, but its keys end in the old identity. Passing it as both old and new
      // text makes ReplaceWords exchange every key.
      std::pmr::monotonic_buffer_resource memory;
      const std::string_view text = ReadBlobContents(desc, old_record, memory);
      changed |= ReplaceWords(desc.Number, text, record, text, old_record);
    }
  });
  return changed;
}

// The words of a blob go only if it is open, so a caller who wants them gone must open it first.
// OldData is compared rather than Data, because the index has the words of the text before any
// unsaved change.
void TLocalCursor::DeleteRecordTextWords(const std::uint8_t* record) {
  ForEachTextField([&](const TFieldDesc& desc) {
    if (!desc.IsBlob()) {
      ReplaceWords(desc.Number, {}, record, TextOf(desc, record), record);
    } else if (const TBlobBuffer* blob = blobs_.Find(desc, record)) {
      ReplaceWords(desc.Number, {}, record, blob->OldData, record);
    }
  });
}

// Unlike AddRecordTextWords, this reads each blob's contents whether or not it is open or
// modified, so it can rebuild the keys of an unchanged record.
void TLocalCursor::AddRecordTextWordsFromFile(const std::uint8_t* record) {
  ForEachTextField([&](const TFieldDesc& desc) {
    std::pmr::monotonic_buffer_resource memory;
    AddWords(desc.Number, desc.IsBlob() ? ReadBlobContents(desc, record, memory) : TextOf(desc, record), record);
  });
}

// Tells whether each indexed word of the record has its key; surplus keys go unnoticed. If count
// is given, the words are added to it, so the caller sets its start. After a missing key the
// remaining fields are skipped and not counted.
bool TLocalCursor::VerifyRecordTextWords(const std::uint8_t* record, int* count) {
  const TReading reading(*this);
  bool all = true;
  ForEachTextField([&](const TFieldDesc& desc) {
    if (!all) return;
    std::pmr::monotonic_buffer_resource memory;
    const TLanguageStringList words =
        IndexedWords(desc.IsBlob() ? ReadBlobContents(desc, record, memory) : TextOf(desc, record));
    if (count) *count += words.Count();
    const TOtherIndex selected(*this, TextIndex);
    for (int i = 0; all && i < words.Count(); ++i)
      all = KeyExists(WordKey(desc.Number, words[i], *this, record).data(), record::Link(record));
  });
  return all;
}

// --- Searches ------------------------------------------------------------------------------------------------------
