/*
 * Gives a stored table a new design. CopyRestructureTable compares the stored definitions with the
 * wanted ones: a difference in a field or in the storage leads to RestructureByCopy, the rest to
 * RestructureInPlace. Both report lost values and records through a TLosses, and a refused loss
 * travels up as TAbandoned, which they catch before the table takes the change. Indexes are built
 * in bulk, so records with repeated keys come to light afterwards and go through RemoveDuplicates.
 * Full-text words are added last, when the set of records is final.
 */
#include <algorithm>
#include <cstring>
#include <exception>

#include "db/cursor/local_cursor.h"
#include "db/cursor/whole_table.h"
#include "db/expression/expression_types.h"
#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/text.h"

// A table gets new definitions in one of three ways. When fields change, or the way to store them, all records are
// copied into a new table, whose contents then replace the old ones. When only indexes change, these are built anew.
// Names and properties alone are written into the headers. Each way is one change of the table's files.

namespace {

// Thrown when the answer to a loss is to leave the table as it is.
struct TAbandoned {};

// One object serves a whole run, so an answer to stop asking holds for conversions, failed checks
// and duplicates alike.
class TLosses {
 public:
  TLosses(TLocalCursor& cursor, const TTableDesign& design) : cursor_(cursor), keep_records_(design.KeepAllRecords) {}

  bool KeepRecords() const { return keep_records_; }

  // Whether OnDataLost still decides about each loss.
  bool AreAsked() const { return cursor_.OnDataLost && !stop_asking_; }

  // Returning means that the loss is accepted, which is also the outcome when there is no handler.
  // The handler gets stop_asking_ by reference: once it is set, later losses pass without a call.
  void Accept(TDataLoss cause, const std::string& context) {
    if (!AreAsked()) return;
    bool go_on = true;
    cursor_.OnDataLost(cursor_, cause, context, go_on, stop_asking_);
    // Thrown even when the handler has set stop_asking_ in the same call. TAbandoned is no
    // EEngineError, so it passes through the handlers for engine errors.
    if (!go_on) throw TAbandoned();
  }

  // Without a handler no record may go because of a new unique index, and the index is refused.
  void AcceptDuplicate(const std::string& index_name) {
    // This tests the handler itself and not AreAsked(): a handler that wants no more questions has
    // agreed to later duplicates too, and these must not be refused.
    if (!cursor_.OnDataLost) cursor_.Raise(ENGINE_KEYVIOL, {}, index_name);
    Accept(dlDuplicateKey, index_name);
  }

 private:
  TLocalCursor& cursor_;
  const bool keep_records_;
  bool stop_asking_ = false;
};

// The name is left out, because WriteHeaders can store it without touching records. The number
// shows a move: if fields 1 and 2 change places, the design has the numbers 2, 1 where the table
// has 1, 2, and the records must be copied.
bool FieldDefChanged(const TFieldDesc& stored, const TFieldDesc& wanted) {
  return stored.Number != wanted.Number || stored.Type != wanted.Type || stored.SubType != wanted.SubType ||
         stored.DataSize != wanted.DataSize || stored.DataDecimals != wanted.DataDecimals ||
         stored.Required != wanted.Required || stored.CharCase != wanted.CharCase ||
         !SameText(stored.Default, wanted.Default) || !SameText(stored.Minimum, wanted.Minimum) ||
         !SameText(stored.Maximum, wanted.Maximum);
}

// Both definitions have the same field numbers for the same fields. A key field that descends alone is no difference.
bool IndexDefChanged(const TIndexDesc& stored, const TIndexDesc& wanted) {
  if (stored.FieldCount == 0 && wanted.FieldCount == 0) return false;  // no primary key, no full-text fields
  // A new name is no difference either, for it needs no new keys.
  return stored.KeySize != wanted.KeySize || stored.FieldCount != wanted.FieldCount ||
         stored.Descending != wanted.Descending || stored.CaseInsensitive != wanted.CaseInsensitive ||
         stored.Unique != wanted.Unique || stored.Compression != wanted.Compression ||
         stored.FieldNumbers != wanted.FieldNumbers;
}

// The stop words and character sets of the text index also decide whether it is rebuilt, but
// RestructureInPlace compares those itself.
bool TextIndexDefChanged(const TIndexDesc& stored, const TIndexDesc& wanted) {
  return stored.FieldNumbers != wanted.FieldNumbers;
}

// Number 0 is the primary index and is left out when it is internal. With two secondary indexes
// the result is {1, 2} then, and {0, 1, 2} otherwise. The text index and the index of deleted
// records are not included.
std::vector<int> BuiltIndexes(const TLocalCursor& cursor) {
  std::vector<int> numbers;
  for (int i = cursor.HasInternalPrimaryIndex() ? 1 : 0; i <= cursor.GetIndexCount(); ++i) numbers.push_back(i);
  return numbers;
}

// Meant for a text index that holds no words yet. Duplicates must be gone before this runs, or
// their words would have to be taken out again.
void AddAllTextWords(TLocalCursor& cursor, TProgress& progress) {
  if (cursor.GetIndexDesc(TextIndex).FieldCount == 0) return;
  for (int number = 1, count = cursor.GetPhysicalRecordCount(); number <= count; ++number) {
    const TRecordPin record = cursor.ReadRecord(number, raNextInFile);
    if (!record->GetDeleted()) cursor.AddRecordTextWordsFromFile(record->Data());
    progress.Done(number, count);
  }
}

// --- Values in a new type ------------------------------------------------------------------------------------------

// Turns a text into the number that it writes, in a type that can hold it.
EngineFieldType ReadNumber(TValueBuffer& text, int size, char separator) {
  const std::string written = NumberToSQLText(StoredText(text.data(), static_cast<std::size_t>(size)), separator);
  // A double has 53 bits of precision and would round the last digit of 9007199254740993, while an
  // eight-byte integer keeps it.
  const EngineFieldType type = IsLargeIntText(written) ? eftInt64 : eftFloat;
  // The buffer is cleared first and at most ValueBufferSize - 1 bytes are copied, so the text ends
  // with a zero before it is converted in place.
  text.fill(0);
  written.copy(reinterpret_cast<char*>(text.data()), ValueBufferSize - 1);
  ConvertFieldValue(eftString, ValueBufferSize, text, type, FixedDataSize(type), 0);
  return type;
}

// Whether `value` becomes the old one when it is converted back. Floats are compared by the digits that people see.
bool IsSameValue(EngineFieldType type, int decimals, const TValueBuffer& old, const TFieldDesc& to,
                 TValueBuffer value) {
  // `value` is the caller's converted value, passed as a copy because it is converted back in
  // place. A float of 2.5 that went into an integer field returns as a whole number, so the
  // comparison fails and the loss is seen.
  const int size = FixedDataSize(type);
  // Only a boolean that became a number has no way back, and nothing of it is lost.
  if (!ConvertFieldValue(to.Type, to.DataSize, value, type, size, decimals)) return true;
  if (type == eftFloat) return FloatToSQLText(Load<double>(old.data())) == FloatToSQLText(Load<double>(value.data()));
  if (type == eftBCD) return BCDToCurrency(old.data()).Units() == BCDToCurrency(value.data()).Units();
  return std::equal(old.begin(), old.begin() + size, value.begin());
}

// Converts a value to the type of the field `to`. False: the field cannot hold all of the value, and gets what it can.
bool ConvertWhole(EngineFieldType from, int size, int decimals, TValueBuffer& value, const TFieldDesc& to) {
  // The conversion overwrites `value`, and the checks below need what was there before.
  TValueBuffer old = value;
  if (from == eftBCD && to.Type == eftBCD) {
    // With one decimal 1.20 keeps its amount and counts as whole, but 1.25 does not. The rounded
    // amount is left in `value` in both cases, for use when the loss is accepted.
    const TCurrency amount = BCDToCurrency(value.data()), rounded = RoundCurrencyTo(to.DataDecimals, amount);
    CurrencyToBCD(to.DataDecimals, value.data(), rounded);
    return rounded.Units() == amount.Units();
  }
  if (!ConvertFieldValue(from, size, value, to.Type, to.DataSize, to.DataDecimals)) return false;
  if (IsSized(to.Type)) {
    // The original is converted once more with the whole buffer as room, to see what the field
    // cuts off. For a size of 5, "Hello   " has nothing but spaces from byte 5 on and fits, while
    // "Hello you" has a 'y' there and is a loss.
    ConvertFieldValue(from, size, old, to.Type, ValueBufferSize, 0);
    const char filler = to.Type == eftString ? ' ' : '\0';
    return std::all_of(old.begin() + to.Size, old.end(),
                       [&](std::uint8_t byte) { return byte == 0 || byte == filler; });
  }
  if (from == eftBytes || from == eftVarBytes) return false;  // bytes have no meaning as a number or date
  if (from == eftString) {
    if (!IsNumberType(to.Type)) return true;
    // From here on the number is compared and not its spelling: "1.50" in a float field would come
    // back as "1.5", which is no loss.
    from = ReadNumber(old, size, to.Type == eftBCD ? Locale().DecimalSeparator : '.');
  } else if (IsIntegerType(from)) {  // a WORD that became a negative SMALLINT would come back unchanged
    // As a SMALLINT, the WORD 65535 is -1, and turning that back into a WORD gives 65535 again.
    // Widened to 64 bits, 65535 and -1 differ.
    ConvertFieldValue(from, size, old, eftInt64, FixedDataSize(eftInt64), 0);
    from = eftInt64;
  }
  return IsSameValue(from, decimals, old, to, value);
}

// --- Records in a new form -----------------------------------------------------------------------------------------

class TTableCopy {
 public:
  // `numbers` has the old field's number for each new field.
  TTableCopy(TLocalCursor& from, TLocalCursor& to, const std::vector<int>& numbers, TLosses& losses)
      : from_(from), to_(to), losses_(losses), empty_(static_cast<std::size_t>(to.GetRecordBufferSize())) {
    // The place in `numbers`, plus one, is the new field number. With {3, 1}, old field 3 becomes
    // field 1, old field 1 becomes field 2, and old field 2 is dropped. A new field without a
    // source gets no entry here and keeps its value from empty_.
    for (int i = 1; i <= from.GetFieldCount(); ++i) {
      const TFieldDesc& field = from.GetFieldDesc(i);
      const auto found = std::find(numbers.begin(), numbers.end(), field.Number);
      const TFieldDesc* kept =
          found == numbers.end() ? nullptr : &to.GetTableFieldDesc(static_cast<int>(found - numbers.begin()) + 1);
      // Blobs are excluded because their bytes in the record refer to blocks of the old table, and
      // auto-increment fields because ConvertValue has to look for a 0. A field that gets another
      // letter case must be rewritten as well.
      const bool as_it_is = kept && kept->Type == field.Type && kept->DataSize == field.DataSize &&
                            kept->DataDecimals == field.DataDecimals && !field.IsBlob() && !field.IsAutoInc() &&
                            !kept->IsAutoInc() && (kept->CharCase == eccAsEntered || kept->CharCase == field.CharCase);
      // The entries point to the field definitions of both cursors, so these must not change while
      // the copy is running.
      fields_.push_back({&field, kept, as_it_is, kept && kept->Required && !kept->Default.empty()});
    }
    // The template with the defaults, from which Convert starts each new record.
    to.InitDefaults(empty_.data());
  }

  // Records are first appended without index keys, then the indexes are built in one go,
  // duplicates are removed, and words are added for what is left.
  void Run(std::int32_t last_auto_inc, TProgress& progress) {
    std::int32_t highest = 0;
    int active = 0, records = 0;
    for (int number = 1, count = from_.GetPhysicalRecordCount(); number <= count; ++number) {
      const TRecordPin record = from_.ReadRecord(number, raNextInFile);
      if (!record->GetDeleted()) {
        ++active;
        Convert(record->Data());
        records += Append(record->Data());
        // Counts the identities of records that Append has lost too, so the last identity stored
        // below is not lower than theirs.
        highest = std::max(highest, record::Identity(record_.data()));
      }
      progress.Done(number, count);
    }
    progress.EndStep();
    // A damaged record looks like a deleted one, and would go without a word.
    if (active < from_.Table().Index().GetRecordCount()) from_.Raise(ENGINE_FILECORRUPT);

    // Must be set before RemoveDuplicates, which lowers it by one for each record that goes: 10
    // appended records with 2 duplicates end as 8.
    to_.Table().Index().SetRecordCount(records);
    std::vector<int> indexes = BuiltIndexes(to_);
    // RemoveDuplicateRecord takes a key out of this index and adds another one, so it has to be
    // built by then.
    indexes.push_back(DeletedIndex);
    const auto duplicates = to_.BuildIndexes(indexes, &progress);
    // True, because the text index gets its words only after this step and there are none to
    // remove.
    to_.RemoveDuplicates(duplicates, true,
                         [&](int, const std::string& index_name) { losses_.AcceptDuplicate(index_name); });
    progress.EndStep();
    AddAllTextWords(to_, progress);
    to_.Table().Data().SetLastAutoInc(std::max(last_auto_inc, highest));
  }

 private:
  struct TField {
    const TFieldDesc* From;
    const TFieldDesc* To;  // null: the field is dropped
    bool AsItIs;           // the value is copied without a conversion
    bool NeedsValue;       // a null value becomes the new field's default
  };
  struct TBlob {
    const TFieldDesc* Field;
    // Points into memory_ and is valid until the next Convert, so Append has to come before that.
    std::string_view Contents;
  };

  void Convert(const std::uint8_t* record) {
    record_ = empty_;
    record::SetIdentity(record_.data(), record::Identity(record));
    blobs_.clear();
    // Frees the contents that the previous record's blobs pointed to, which is why blobs_ is
    // emptied first.
    memory_.release();
    // A dropped field is reported for each record, whether or not it had a value there.
    for (const TField& field : fields_) {
      if (!field.To)
        losses_.Accept(dlFieldDropped, field.From->Name);
      else if (field.From->IsBlob())
        ConvertBlob(field, record);
      else
        ConvertValue(field, record);
    }
    // Writing the fields may have left 0 as the identity set above. The record then goes back to
    // its old one.
    if (record::Identity(record_.data()) == 0) record::SetIdentity(record_.data(), record::Identity(record));
  }

  void ConvertValue(const TField& field, const std::uint8_t* record) {
    const TFieldDesc &from = *field.From, &to = *field.To;
    if (field.AsItIs && (record[from.Offset] != 0 || !field.NeedsValue)) {
      // One byte more than the data, because a byte in front of the value says whether it is null.
      // A four-byte integer takes five bytes.
      std::memcpy(&record_[to.Offset], record + from.Offset, from.DataSize + 1u);
      return;
    }
    TValueBuffer value{};
    if (!from_.ReadFieldValue(from, record, value.data())) {
      // The template holds defaults, so a null has to be written over them. If the field needs a
      // value, writing nothing lets the default stand.
      if (!field.NeedsValue) to_.WriteFieldValue(to, record_.data(), nullptr, false, false);
      return;
    }
    if (from.Type == eftString && to.IsBlob()) {  // a short text becomes a memo
      const std::string_view text = reinterpret_cast<const char*>(value.data());
      // The text is copied because `value` ends with this method, while the blob is stored later,
      // in Append.
      auto* copy = static_cast<char*>(memory_.allocate(text.size(), 1));
      std::memcpy(copy, text.data(), text.size());
      return KeepBlob(to, {copy, text.size()});
    }
    // 0 is no identity, so the record gets another one.
    if (to.IsBlob() || !ConvertWhole(from.Type, from.DataSize, from.DataDecimals, value, to) ||
        (to.IsAutoInc() && Load<std::int32_t>(value.data()) == 0))
      losses_.Accept(dlConversion, from.Name);
    // Reached after an accepted loss too: the field then gets what the conversion could make of
    // the value, or null if it is a blob, for which no conversion is tried.
    to_.WriteFieldValue(to, record_.data(), to.IsBlob() ? nullptr : value.data(), false, false);
  }

  void ConvertBlob(const TField& field, const std::uint8_t* record) {
    if (record[field.From->Offset] == 0) {
      if (!field.NeedsValue) to_.WriteFieldValue(*field.To, record_.data(), nullptr, false, false);
      return;
    }
    const std::string_view contents = from_.ReadBlobContents(*field.From, record, memory_);
    // Between two blob fields the bytes are taken over unchanged, whatever their kinds.
    if (field.To->IsBlob()) return KeepBlob(*field.To, contents);
    const bool is_text = field.From->IsMemo() && field.To->Type == eftString;
    // A string ends at its first zero byte, so a memo with one inside would be cut there just as
    // one that is too long is cut at the field's size.
    if (!is_text || contents.size() > field.To->Size || contents.find('\0') != contents.npos)
      losses_.Accept(dlConversion, field.From->Name);
    // Nothing is written for other contents, so the field keeps what the template has.
    if (!is_text) return;
    TValueBuffer text{};
    contents.copy(reinterpret_cast<char*>(text.data()), field.To->Size);
    to_.WriteFieldValue(*field.To, record_.data(), text.data(), false, false);
  }

  void KeepBlob(const TFieldDesc& to, std::string_view contents) {
    // Empty contents take up no blob, and the field stays as it is in the template.
    if (contents.empty()) return;
    blobs_.push_back({&to, contents});
    // Marks the field as not null, so CheckValues sees a value before the blob is stored. Store
    // fills in the eight bytes behind this one.
    record_[to.Offset] = 1;
  }

  // Raises when the new record breaks a check of its fields. A value that has broken its old field's check as well
  // stays.
  void CheckValues(const std::uint8_t* old_record) {
    for (int i = 1; i <= to_.GetTableFieldCount(); ++i) {
      const TFieldDesc& desc = to_.GetTableFieldDesc(i);
      const auto is_it = [&](const TField& field) { return field.To == &desc; };
      if (!BreaksCheck(to_, desc, record_.data())) continue;
      // Looked up only after a failed check. If the old record, with its old definition, failed as
      // well, the value stays: a 5 under an unchanged minimum of 10 is kept. Otherwise the check
      // is run again outside of BreaksCheck, so that its error gets out.
      const auto old = std::find_if(fields_.begin(), fields_.end(), is_it);
      if (old == fields_.end() || !BreaksCheck(from_, *old->From, old_record))
        to_.CheckFieldValue(desc, record_.data());
    }
  }

  static bool BreaksCheck(TLocalCursor& cursor, const TFieldDesc& field, const std::uint8_t* record) {
    try {
      cursor.CheckFieldValue(field, record);
      return false;
    } catch (const EEngineError&) {
      return true;
    }
  }

  // False: the record is lost, and the loss accepted.
  bool Append(const std::uint8_t* old_record) {
    try {
      CheckValues(old_record);
      // Blobs follow the checks, so a refused record leaves none behind, and precede SetFieldData,
      // because Store writes their places into record_.
      for (const TBlob& blob : blobs_) Store(blob);
      const TRecordPin record = to_.Table().Data().AllocRecord(to_, false);
      record->Initialize(record::Identity(record_.data()));
      record->SetFieldData(record_.data());
      return true;
    } catch (const EEngineError& error) {
      const bool by_check = error.ErrorCode == ENGINE_MINVALERR || error.ErrorCode == ENGINE_MAXVALERR ||
                            error.ErrorCode == ENGINE_REQDERR;
      if (by_check && losses_.KeepRecords())  // the error names the old table, and not the one in the work folder
        from_.Raise(static_cast<EngineErrorCode>(error.ErrorCode), error.FieldName);
      // After any other failure, such as a full disk, only a handler may go on with fewer records.
      if (losses_.KeepRecords() || (!by_check && !losses_.AreAsked())) throw;
      // Without a handler, a record that fails a check is left out silently here, unless all
      // records have to be kept.
      losses_.Accept(by_check ? dlValueCheck : dlOther, by_check ? error.FieldName : "");
      return false;
    }
  }

  void Store(const TBlob& blob) {
    TBlobBuffer buffer(to_.Table().Blob(), to_);
    buffer.ChangeNo = to_.Table().Data().NextBlobChangeNo();
    buffer.Data = blob.Contents;
    buffer.WriteData();
    // Behind the null byte come the first block and the change number, four bytes each: for a
    // field at offset 20 they are at 21 and 25.
    std::uint8_t* at = &record_[blob.Field->Offset];
    ::Store<std::int32_t>(at + 1, buffer.FirstBlock);
    ::Store<std::int32_t>(at + 5, buffer.ChangeNo);
  }

  TLocalCursor &from_, &to_;
  TLosses& losses_;
  std::vector<TField> fields_;
  std::vector<std::uint8_t> empty_, record_;
  std::vector<TBlob> blobs_;
  std::pmr::monotonic_buffer_resource memory_;
};

// Gives the new fields their places as numbers. Returns the numbers that they had.
std::vector<int> NumberByPlace(TTableDesign& design) {
  // Fields numbered 3, 1 become 1, 2, the result is {3, 1}, and an index on field 3 is now on
  // field 1. Each field of an index must be among the design's fields. The indexes can follow only
  // when `numbers` is complete.
  std::vector<int> numbers;
  for (TFieldDesc& field : design.Fields) {
    numbers.push_back(field.Number);
    field.Number = static_cast<int>(numbers.size());
  }
  const auto renumber = [&](TIndexDesc& index) {
    for (std::uint16_t& number : index.FieldNumbers) {
      if (number == 0) continue;
      const auto found = std::find(numbers.begin(), numbers.end(), number);
      number = static_cast<std::uint16_t>(found - numbers.begin() + 1);
    }
  };
  renumber(design.Primary);
  for (TIndexDesc& index : design.Secondary) renumber(index);
  renumber(design.Text);
  return numbers;
}

// Writes names and properties into the headers.
void WriteHeaders(TLocalCursor& cursor, const TTableDesign& design) {
  TDataTable& table = cursor.Table();
  for (std::size_t i = 0; i < design.Fields.size(); ++i)
    table.Data().SetFieldDesc(static_cast<int>(i) + 1, design.Fields[i]);
  table.Index().SetIndexNameAndFields(PrimaryIndex, "", design.Primary.FieldNumbers);
  for (std::size_t i = 0; i < design.Secondary.size(); ++i)
    table.Index().SetIndexNameAndFields(static_cast<int>(i) + 1, design.Secondary[i].Name,
                                        design.Secondary[i].FieldNumbers);

  // A wish for 5, with 20 stored and 12 as the highest identity of a record in use, gives 12. The
  // records are read only if the wish is below the stored number.
  std::int32_t last = design.LastAutoInc;
  if (last < cursor.GetLastAutoInc())  // the last identity is never below that of a record
    for (int number = 1; number <= cursor.GetPhysicalRecordCount(); ++number)
      if (const TRecordPin record = cursor.ReadRecord(number, raNextInFile); !record->GetDeleted())
        last = std::max(last, record->GetAutoInc());
  const TTableProperties& properties = design.Properties;
  table.Data().SetTableProperties(properties.Password, properties.Description, last, properties.UserMajorVersion,
                                  properties.UserMinorVersion);
}

// Stores the new definitions. Returns the indexes that have to be built, by number.
std::vector<int> RedefineIndexes(TLocalCursor& cursor, const TTableDesign& design, bool text_changed) {
  // Indexes are compared by place. If A, B, C become B, C, the third is dropped, and the first and
  // second are both rebuilt, since each now has another definition.
  TIndexFile& indexes = cursor.Table().Index();
  const int wanted = static_cast<int>(design.Secondary.size());
  while (indexes.GetIndexCount() > wanted) cursor.DropIndex(indexes.GetIndexCount(), true);

  std::vector<int> changed;
  // Read before the count is raised, to tell the indexes that exist from those that are new and
  // have nothing to drop.
  const int stored = indexes.GetIndexCount();
  indexes.SetIndexCount(wanted);
  for (int number = 0; number <= wanted; ++number) {
    const TIndexDesc& desc = number == 0 ? design.Primary : design.Secondary[static_cast<std::size_t>(number - 1)];
    if (number <= stored) {
      if (!IndexDefChanged(indexes.GetIndexDesc(number), desc)) continue;
      cursor.DropIndex(number, false);
    }
    indexes.SetIndexDesc(number, desc);
    // A table without a primary key has the internal one, which then is not in the list of indexes
    // to build.
    if (number == 0) indexes.SetInternalPrimaryIndex(desc.FieldCount == 0);
    if (desc.FieldCount > 0) changed.push_back(number);
  }
  if (text_changed) {
    // The text index is not in the result. The caller fills it with AddAllTextWords.
    cursor.DropIndex(TextIndex, false);
    indexes.SetIndexDesc(TextIndex, design.Text);
  }
  cursor.DefinitionsChanged();
  return changed;
}

}  // namespace

// --- Duplicates ----------------------------------------------------------------------------------------------------

void TLocalCursor::RemoveDuplicateRecord(TRecord& record, std::span<const int> skipped_indexes) {
  // `skipped_indexes` names the indexes that have no key or words for this record, so nothing is
  // deleted there.
  const auto has_keys = [&](int index_no) {
    return std::find(skipped_indexes.begin(), skipped_indexes.end(), index_no) == skipped_indexes.end();
  };
  const TOtherIndex selected(*this);
  TKeyBuffer key;
  for (int i = HasInternalPrimaryIndex() ? 1 : 0; i <= GetIndexCount(); ++i) {
    if (!has_keys(i)) continue;
    SelectIndex(i);
    BuildKey(record.Data(), key.data());
    DeleteKey(key.data());
  }

  // The blobs are taken out of a copy. The record itself keeps its contents until its system key
  // has been built from them.
  std::vector<std::uint8_t> image(record.Data(), record.Data() + record.GetSize());
  blobs_.ClearRecordBlobs(image.data());
  if (has_keys(TextIndex)) DeleteRecordTextWords(image.data());
  blobs_.StampModifiedBlobs(image.data());
  if (blobs_.SaveBlobs()) blobs_.StoreBlobFieldValues(image.data());
  blobs_.EndSavingBlobs(true);
  FreeAllBlobs(false);

  SelectIndex(DeletedIndex);
  BuildSystemKey(record.Data(), key.data());
  if (has_keys(DeletedIndex)) DeleteKey(key.data());
  record.SetFieldData(image.data());
  table_->Data().FreeRecord(record, !HasInternalPrimaryIndex());
  AddDeletedKey(record.Data(), record.GetNumber());
  table_->Index().DecRecordCount();
}

void TLocalCursor::RemoveDuplicates(std::vector<TDuplicate> duplicates, bool text_index_is_empty,
                                    const TAcceptDuplicate& accept) {
  // Brings the entries of one record together: (7, 2), (3, 1), (7, 0), as record and index, become
  // (3, 1), (7, 0), (7, 2), and record 7 is handled once, for both indexes.
  std::sort(duplicates.begin(), duplicates.end(), [](const TDuplicate& a, const TDuplicate& b) {
    return a.RecordNo != b.RecordNo ? a.RecordNo < b.RecordNo : a.IndexNo < b.IndexNo;
  });
  const TOtherIndex selected(*this);
  TKeyBuffer key;
  std::vector<int> without_keys;
  for (auto at = duplicates.begin(); at != duplicates.end();) {
    const TRecordPin record = ReadRecord(at->RecordNo);
    for (without_keys.clear(); at != duplicates.end() && at->RecordNo == record->GetNumber(); ++at)
      without_keys.push_back(at->IndexNo);
    const auto select = [&](int index_no) {
      SelectIndex(index_no);
      index_no == DeletedIndex ? BuildSystemKey(record->Data(), key.data()) : BuildKey(record->Data(), key.data());
    };
    // The record that had the same key may be gone by now.
    const auto repeated = std::find_if(without_keys.begin(), without_keys.end(), [&](int index_no) {
      select(index_no);
      return KeyExists(key.data());
    });
    // Say record 3 repeats a key of record 1, and record 5 repeats another key of record 3. Once 3
    // is removed with its keys, the key of 5 is free, so 5 gets its missing keys and stays.
    if (repeated == without_keys.end()) {
      for (const int index_no : without_keys) {
        select(index_no);
        AddKey(key.data(), record->GetNumber());
      }
      continue;
    }
    // The search stopped with the offending index selected, so this is its name. The question
    // comes before the removal, and a refusal thrown here leaves the record alone.
    accept(record->GetNumber(), GetIndexName());
    if (text_index_is_empty) without_keys.push_back(TextIndex);
    RemoveDuplicateRecord(*record, without_keys);
  }
}

// --- Restructuring -------------------------------------------------------------------------------------------------

void TLocalCursor::CopyRestructureTable(const TTableDesign& given, bool no_backup) {
  TTableDesign design = DesignToApply(given);
  OpenCursor();
  CloseAfter([&] {
    CheckWritable();
    const TReading reading(*this);
    maintenance_ = true;  // the cursor follows no changes, for it has no place while indexes come and go
    SelectIndex(RecordOrder);
    // -1 asks to keep the present last identity.
    if (design.LastAutoInc == -1) design.LastAutoInc = GetLastAutoInc();
    LoadTextIndexParams();

    const TDataHeader& header = table_->Data().GetHeader();
    const TTableProperties& properties = design.Properties;
    // Encryption, block size, language and sort order affect the whole table, so a change in one
    // of them needs a copy. The field counts are compared before the loop, which uses the same
    // index for both lists.
    bool fields_changed = header.Encrypted != properties.Encrypted ||
                          table_->Data().GetBlobBlockSize() != properties.BlobBlockSize ||
                          header.LanguageID != properties.LanguageID || header.SortID != properties.SortID ||
                          header.FieldCount != design.Fields.size();
    for (int i = 1; !fields_changed && i <= GetFieldCount(); ++i)
      fields_changed = FieldDefChanged(GetFieldDesc(i), design.Fields[static_cast<std::size_t>(i - 1)]);
    fields_changed ? RestructureByCopy(std::move(design), no_backup) : RestructureInPlace(design, no_backup);
  });
}

// Closes the cursor on success and on failure. An error while closing is raised only if the work
// itself succeeded.
void TLocalCursor::CloseAfter(const std::function<void()>& work) {
  try {
    work();
  } catch (...) {
    const std::exception_ptr failure = std::current_exception();
    text_params_changed_ = false;  // or they would be written into a table without the change
    try {
      CloseCursor(true);
    } catch (const std::exception&) {  // the first failure is raised
    }
    std::rethrow_exception(failure);
  }
  CloseCursor(true);
}

void TLocalCursor::RestructureByCopy(TTableDesign design, bool no_backup) {
  if (table_->InTransaction()) Raise(ENGINE_OSEACCES);
  // The new table is made from the design alone, so the text settings now in force are written
  // into it.
  const TTextIndexParams params = TextIndexParamsOf(design, text_params_);
  design.SpaceChars = params.SpaceChars;
  design.IncludeChars = params.IncludeChars;
  // Makes a list even if there are no stop words, so that the design states an empty one.
  design.StopWords.emplace();
  for (int i = 0; i < params.StopWords.Count(); ++i) design.StopWords->push_back(params.StopWords[i]);
  // Must come before the work table is created, which needs the new numbers, while the copy needs
  // the old ones.
  const std::vector<int> numbers = NumberByPlace(design);

  const TLentPassword password(directory_->Session(), design.Properties.Encrypted ? design.Properties.Password : "");
  const auto tell = [&](int percent) { Tell(OnRestructureProgress, percent); };
  // Copying and building indexes are two steps, and adding words is a third.
  TProgress progress(directory_->Session(), tell, design.Text.FieldCount > 0 ? 3 : 2);
  // Asked now, because after the exchange the table no longer has its old contents.
  const bool had_blobs = table_->HasBlobs();
  try {
    TWorkTable work(*this);
    work.Create(design);
    TDataTable& made = work.Cursor.Table();
    TLosses losses(*this, design);
    // Up to here only the work table is written, so a refusal or an error leaves the old contents
    // in place.
    TTableCopy(*this, work.Cursor, numbers, losses).Run(design.LastAutoInc, progress);
    made.FlushBuffers({.DataHeader = true, .IndexHeader = true, .BlobHeader = true});

    // Brings the files up to date before they are copied as the backup, which in turn has to
    // precede the replacement.
    table_->FlushBuffers();
    if (!no_backup && !in_memory_) CopyFilesAside(FilesOf(*table_), BackupExtensions);
    ReplaceContents(*directory_, table_name_, FilesOf(*table_), FilesOf(made));
    DropCachesAtClose(*table_);  // they have the old contents
    if (had_blobs && !made.HasBlobs()) {
      table_->Blob().Close();
      table_->Blob().DeleteFile();
    }
  } catch (const TAbandoned&) {
  }
  progress.End();
}

void TLocalCursor::RestructureInPlace(const TTableDesign& design, bool no_backup) {
  TIndexFile& indexes = table_->Index();
  TTextIndexParams params = TextIndexParamsOf(design, text_params_);
  const bool text_changed = !SameStringLists(language_id_, sort_id_, &params.StopWords, &text_params_.StopWords) ||
                            params.SpaceChars != text_params_.SpaceChars ||
                            params.IncludeChars != text_params_.IncludeChars ||
                            TextIndexDefChanged(indexes.GetIndexDesc(TextIndex), design.Text);
  // The counts are compared first, so the loop below finds a wanted index for each stored one.
  bool indexes_changed = text_changed || GetIndexCount() != static_cast<int>(design.Secondary.size()) ||
                         IndexDefChanged(indexes.GetIndexDesc(PrimaryIndex), design.Primary);
  for (int i = 1; !indexes_changed && i <= GetIndexCount(); ++i)
    indexes_changed = IndexDefChanged(indexes.GetIndexDesc(i), design.Secondary[static_cast<std::size_t>(i - 1)]);

  try {
    TWholeTableChange change(*table_);
    bool records_lost = false;
    if (indexes_changed) {
      const std::vector<int> changed = RedefineIndexes(*this, design, text_changed);
      if (text_changed) {
        // The new settings must be in force before AddAllTextWords runs. `params` is moved from
        // and not used after this.
        SetTextIndexParams(std::move(params));
        WriteTextIndexParams();
      }
      if (GetPhysicalRecordCount() > 0 && indexes.GetRecordCount() > 0) {
        const auto tell = [&](int percent) { Tell(OnRestructureProgress, percent); };
        TProgress progress(directory_->Session(), tell, !changed.empty() && text_changed ? 2 : 1);
        TLosses losses(*this, design);
        if (!changed.empty()) {
          const auto duplicates = BuildIndexes(changed, &progress);
          // If the text index was dropped it has no words yet. Otherwise the words of a removed
          // record must be deleted from it.
          RemoveDuplicates(duplicates, text_changed, [&](int, const std::string& index_name) {
            losses.AcceptDuplicate(index_name);
            // Reached only when the loss was accepted. From then on the backup needs the data and
            // blobs too, and not just the index file.
            records_lost = true;
          });
          progress.EndStep();
        }
        if (text_changed) AddAllTextWords(*this, progress);
        progress.End();
      }
    }
    // Runs even when no index has changed, since names and properties may have.
    WriteHeaders(*this, design);
    if (indexes_changed && !no_backup)
      CopyFilesAside(records_lost ? FilesOf(*table_) : TTableFiles{nullptr, &indexes, nullptr}, BackupExtensions);
    change.Commit();
  } catch (const TAbandoned&) {
  }
}
