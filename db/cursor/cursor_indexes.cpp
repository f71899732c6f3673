#include <algorithm>
#include <exception>
#include <memory>

#include "db/cursor/local_cursor.h"
#include "db/cursor/whole_table.h"
#include "db/storage/index_builder.h"

// --- Keys of one index ---------------------------------------------------------------------------------------------

bool TLocalCursor::KeyExists(const std::uint8_t* key, int record_no) {
  return Attempt([&] { return table_->Index().KeyExists(*this, key, record_no); });
}

bool TLocalCursor::IsDuplicateKey(const std::uint8_t* key) {
  return (key_->Desc.Unique || index_no_ == DeletedIndex || index_no_ == TextIndex) && KeyExists(key);
}

void TLocalCursor::RaiseDuplicateKey() const { Raise(ENGINE_KEYVIOL, {}, GetIndexName()); }

void TLocalCursor::NoteKeyChange(const std::uint8_t* key, int record_no, bool added) {
  if (!NotesKeyChanges()) return;
  TKeyChange& change = key_changes_.emplace_back();
  change.IndexNo = index_no_;
  change.RecordNo = record_no;
  change.Added = added;
  std::copy_n(key, key_->Desc.KeySize, change.Key.begin());
}

void TLocalCursor::AddKey(const std::uint8_t* key, int record_no) {
  table_->Index().AddKey(*this, key, record_no);
  NoteKeyChange(key, record_no, true);
}

void TLocalCursor::DeleteKey(const std::uint8_t* key) {
  int record_no = 0;
  if (NotesKeyChanges()) {
    const TLeafEntry at = FindLowerBound(key);
    if (at.Equal) record_no = at.Page->GetKeyPointer(at.Entry);
  }
  table_->Index().RemoveKey(*this, key);
  NoteKeyChange(key, record_no, false);
}

void TLocalCursor::ReplaceKey(const std::uint8_t* old_key, const std::uint8_t* new_key, int record_no) {
  DeleteKey(old_key);
  AddKey(new_key, record_no);
}

// --- Whole indexes -------------------------------------------------------------------------------------------------

std::vector<TLocalCursor::TDuplicate> TLocalCursor::BuildIndexes(std::span<const int> index_nos, TProgress* progress) {
  const TOtherIndex selected(*this);
  std::vector<std::unique_ptr<TIndexBuilder>> builders;
  for (const int index_no : index_nos) {
    SelectIndex(index_no);
    builders.push_back(std::make_unique<TIndexBuilder>(table_->Index(), *this));
  }

  TKeyBuffer key;
  for (int number = 1, count = GetPhysicalRecordCount(); number <= count; ++number) {
    const TRecordPin record = ReadRecord(number, raNextInFile);
    for (std::size_t i = 0; i < builders.size(); ++i) {
      if (record->GetDeleted() && index_nos[i] != DeletedIndex) continue;
      SelectIndex(index_nos[i]);
      index_no_ == DeletedIndex ? BuildSystemKey(record->Data(), key.data()) : BuildKey(record->Data(), key.data());
      builders[i]->Add(key.data(), number);
    }
    if (progress) progress->Done(number, count);
  }

  std::vector<TDuplicate> duplicates;
  for (std::size_t i = 0; i < builders.size(); ++i) {
    SelectIndex(index_nos[i]);
    builders[i]->Finish();
    for (const int number : builders[i]->GetDuplicates()) duplicates.push_back({index_nos[i], number});
  }
  return duplicates;
}

void TLocalCursor::AddIndex(TIndexDesc desc) {
  CheckNewIndex(desc);
  table_->Index().AddSecondaryIndex(desc);
  const int index_no = GetIndexCount();
  try {
    const TReading reading(*this);
    if (GetTableRecordCount() > 0) {
      TProgress progress(directory_->Session(), [&](int percent) { Tell(OnIndexProgress, percent); });
      const bool has_duplicates = !BuildIndexes({&index_no, 1}, &progress).empty();
      progress.End();
      if (has_duplicates) {
        const TOtherIndex added(*this, index_no);
        RaiseDuplicateKey();
      }
    }
    if (!desc.Temporary) FlushBuffers(false, {.IndexHeader = true});
  } catch (...) {
    const std::exception_ptr failure = std::current_exception();
    DropPagesAndDefinition(index_no, true);
    std::rethrow_exception(failure);
  }
  SetToBegin();
}

void TLocalCursor::FreePages(int index_no) {
  const TOtherIndex selected(*this, index_no);
  try {
    table_->Index().FreeIndexPages(*this);
  } catch (const EEngineError& error) {
    if (error.ErrorCode != ENGINE_INDEXCORRUPT) throw;
    table_->Index().SetRootPageNo(index_no, 0);  // the pages stay unused, but a damaged index can be dropped
  }
}

void TLocalCursor::DropPagesAndDefinition(int index_no, bool remove) {
  FreePages(index_no);
  table_->Index().DeleteIndex(index_no, remove);
}

void TLocalCursor::DropIndex(int index_no, bool remove) {
  CheckExclusive();
  CheckWritable();
  DropPagesAndDefinition(index_no, remove);
  DefinitionsChanged();
}

void TLocalCursor::DeleteIndex(const std::string& name, bool remove) {
  CheckExclusive();
  CheckWritable();
  const int index_no = FindIndex(name);
  if (index_no < 0) Raise(ENGINE_INVALIDINDEXNAME, {}, name);
  DropIndex(index_no, remove);
  FlushBuffers(false, {.IndexHeader = true});
  ClearRange();
  SelectIndex(PrimaryIndex);
  ShowAnew();
}

void TLocalCursor::AllowDuplicateKeys(int index_no) {
  TIndexDesc desc = GetIndexDesc(index_no);
  desc.Unique = false;
  desc.KeySize = static_cast<std::uint16_t>(desc.KeySize + 4);  // for the identity behind the fields
  table_->Index().SetIndexDesc(index_no, desc);
  shared_->DefinitionsChanged();
}

// An index file that was lost is replaced by an empty one. Its definitions are lost with it, but for the system
// indexes.
void TLocalCursor::RebuildSystemIndex() {
  TWriting writing(*this);
  table_->Index().SetInternalPrimaryIndex(true);
  int active = 0;
  for (int number = 1, count = GetPhysicalRecordCount(); number <= count; ++number)
    active += !ReadRecord(number, raNextInFile)->GetDeleted();
  table_->Index().SetRecordCount(active);
  constexpr int index_no = DeletedIndex;
  BuildIndexes({&index_no, 1});
  writing.Flush(0, {.DataHeader = true, .IndexHeader = true});
}
