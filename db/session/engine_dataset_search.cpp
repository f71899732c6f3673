/*
 * Builds keys from field values, confines the cursor to ranges of them, keeps its filters, and
 * finds records by value. Keys are written by plain field assignment while the state is dsSetKey,
 * so key_buffer_ must point at the wanted buffer before the first assignment. Requested ranges and
 * the range the cursor has now lie in separate buffers, and comparing them decides whether the
 * cursor is touched. Filters belong to the cursor, and the dataset holds only pointers to them.
 * Locate and Lookup share one search, which uses an index where that gives the same answer and a
 * temporary filter elsewhere. Code that moves the cursor calls CursorPosChanged first, and the
 * shown records follow only with a later Resync or First.
 */
#include <algorithm>
#include <cmath>

#include "db/session/engine_dataset.h"
#include "db/session/field_types.h"
#include "platform/core/text.h"
#include "platform/data/stored_value.h"

// Keys and ranges, filters, and searches by values.

namespace {

bool IsInteger(TFieldType type) {
  return type == ftSmallint || type == ftInteger || type == ftWord || type == ftAutoInc || type == ftLargeint;
}

// Whether the field has whole numbers, and the value is none.
bool IsFraction(TFieldType type, const TVariant& value) {
  // Only floating and money values are examined: for an integer field 2.0 passes as whole, while
  // 2.5 and -2.5 are fractions. A text such as "2.5" is not caught here.
  return (value.Kind() == TVariant::Float || value.Kind() == TVariant::Money) && IsInteger(type) &&
         value.AsFloat() != std::floor(value.AsFloat());
}

}  // namespace

// --- Keys ------------------------------------------------------------------------------------------------------------

TField& TEngineDataSet::GetIndexField(int index) {
  // Without a current index the count is 0, so this check also keeps the next line from following
  // a null index.
  if (index < 0 || index >= IndexFieldCount()) DatabaseError("Field index out of range.");
  const int field_no = CurrentIndex()->FieldNumbers[static_cast<std::size_t>(index)];
  TField* field = FieldByNumber(field_no);
  if (!field) DatabaseErrorFmt("Cannot access index field %s.", handle_->GetFieldDesc(field_no).Name);
  return *field;
}

// Record keeps its length and only its bytes are zeroed, so the buffer must have been sized for a
// record before.
TEngineDataSet::TKeyBuffer& TEngineDataSet::InitKeyBuffer(TKeyIndex index) {
  TKeyBuffer& key = key_buffers_[index];
  key.Modified = false;
  key.FieldCount = 0;
  std::fill(key.Record.begin(), key.Record.end(), std::uint8_t{0});
  return key;
}

// A fraction for whole numbers ends the key: a range from 2.9 begins with 3, whatever values follow for the other
// fields.
bool TEngineDataSet::SetKeyFields(TKeyIndex index, const TVariants& values) {
  if (IndexFieldCount() == 0) DatabaseError("No fields defined for the current index.");
  TTempState writing(*this, dsSetKey);
  key_buffer_ = &InitKeyBuffer(index);
  int count = 0;
  bool whole = true;
  // The count goes up after a fraction too, before the loop ends, so the rounded field still
  // belongs to the key. Values {2.9, 5} for the start of a range store 3 and give a FieldCount of
  // 1; the 5 is never written. More values than the index has fields raise in GetIndexField.
  for (; whole && count < static_cast<int>(values.size()); ++count) {
    TField& field = GetIndexField(count);
    const TVariant& value = values[static_cast<std::size_t>(count)];
    whole = !IsFraction(field.DataType(), value);
    if (whole) {
      field.SetValue(value);
      continue;
    }
    const TIndexDesc& desc = handle_->GetIndexDesc(handle_->GetIndexNo());
    // Rounding goes towards the inside of the range. With an ascending field, a start of 2.9
    // becomes 3 and an end of 2.9 becomes 2. With a descending field the start holds the larger
    // value, so 2.9 becomes 2 there and 3 at the end. A kiLookup key is rounded like a start.
    const bool up = (index == kiRangeEnd) == desc.FieldDescending[static_cast<std::size_t>(count)];
    field.SetValue(up ? std::ceil(value.AsFloat()) : std::floor(value.AsFloat()));
  }
  key_buffer_->FieldCount = count;
  key_buffer_->Modified = Modified();
  return whole;
}

// There must not be more master fields than index fields, or GetIndexField raises. Master field i
// is assigned to index field i, whatever the two are called.
void TEngineDataSet::SetLinkRange(const std::vector<TField*>& master_fields) {
  TTempState writing(*this, dsSetKey);
  key_buffer_ = &InitKeyBuffer(kiRangeStart);
  for (int i = 0; i < static_cast<int>(master_fields.size()); ++i)
    SetIndexFieldValue(i, *master_fields[static_cast<std::size_t>(i)]);
  key_buffer_->FieldCount = static_cast<int>(master_fields.size());
  key_buffer_->Modified = true;
  // With start and end equal, the range holds just the records whose first index fields have the
  // master's values.
  key_buffers_[kiRangeEnd] = *key_buffer_;
}

// Giving up the key copies kiSave back, so the earlier contents must have been put there before
// the editing began. Modified() is read before SetModified(false) clears it.
void TEngineDataSet::PostKeyBuffer(bool commit) {
  const TBusy busy(this);
  DataEvent(deCheckBrowseMode);
  if (commit)
    key_buffer_->Modified = Modified();
  else
    *key_buffer_ = key_buffers_[kiSave];
  SetModified(false);
  SetState(dsBrowse);
  DataEvent(deDataSetChange);
}

bool TEngineDataSet::FindCursorKey(bool nearest) {
  const TKeyBuffer& key = key_buffers_[kiLookup];
  // Comes before the search, so the base class no longer relies on the old cursor position even if
  // the search raises.
  CursorPosChanged();
  return handle_->FindRecord(key.Record.data(), {.FieldCount = key.FieldCount, .PartialLength = 0, .Nearest = nearest});
}

// --- Ranges ----------------------------------------------------------------------------------------------------------

// Until the cursor has done what follows, nobody knows its range, and any other one is new. The lookup cursor knows
// only the old one.
void TEngineDataSet::ForgetCursorRange() {
  // No key gets a FieldCount of -1, so the comparison in ApplyCursorRange cannot find its range
  // already set. Modified makes HasCursorRange answer true, so ResetCursorRange does its work as
  // well, even if the cursor failed halfway.
  key_buffers_[kiCurRangeStart].Modified = true;
  key_buffers_[kiCurRangeStart].FieldCount = -1;
  DestroyLookupCursor();
}

bool TEngineDataSet::ApplyCursorRange() {
  const TKeyBuffer &start = key_buffers_[kiRangeStart], &end = key_buffers_[kiRangeEnd];
  // The comparison covers Modified, FieldCount and all bytes of the record. Applying the same
  // range twice therefore leaves the cursor where it is.
  if (start == key_buffers_[kiCurRangeStart] && end == key_buffers_[kiCurRangeEnd]) return false;
  CursorPosChanged();
  // A key that was not modified is passed as null, which leaves that side of the range without a
  // limit.
  const auto values = [](const TKeyBuffer& key) { return key.Modified ? key.Record.data() : nullptr; };
  ForgetCursorRange();
  handle_->SetRangeToRecords(values(start), start.FieldCount, values(end), end.FieldCount);
  // Recorded only once the cursor has taken the range. If the call above raises, the mark of
  // ForgetCursorRange stays, and the next attempt is not mistaken for a repetition.
  key_buffers_[kiCurRangeStart] = start;
  key_buffers_[kiCurRangeEnd] = end;
  return true;
}

bool TEngineDataSet::ResetCursorRange() {
  if (!HasCursorRange()) return false;
  ForgetCursorRange();
  handle_->ResetRange();
  // Also takes away the mark of ForgetCursorRange. kiRangeStart and kiRangeEnd keep their
  // contents, so ApplyCursorRange can set the same range again.
  InitKeyBuffer(kiCurRangeStart);
  InitKeyBuffer(kiCurRangeEnd);
  return true;
}

// --- Filters ---------------------------------------------------------------------------------------------------------

TFilter* TEngineDataSet::AddExpressionFilter(const std::string& text, TFilterOptions options) {
  if (text.empty()) return nullptr;
  TRecordFilterOptions how;
  how.CaseInsensitive = options.Has(foCaseInsensitive);
  how.NoPartialCompare = options.Has(foNoPartialCompare);
  return &handle_->AddFilter(text, how);
}

// The test may read BLOBs, which are opened in the record, so the fields read a copy.
TFilter* TEngineDataSet::AddCallbackFilter(std::function<bool()> test) {
  if (!test) return nullptr;
  TRecordFilterOptions how;
  how.AtEnd = true;
  const auto callback = [this, test = std::move(test)](TDataCursor&, const std::uint8_t* record, int) {
    // The cursor passes only the stored part of the record; columns computed by a query are worked
    // out in the copy. With a stored size of 40 and a record size of 48, 40 bytes are copied and
    // the last 8 calculated. The copy must be complete before dsFilter makes the fields read it.
    std::copy_n(record, stored_size_, filter_record_.begin());
    if (stored_size_ < record_size_) handle_->CalcComputedFields(filter_record_.data());
    const TTempState testing(*this, dsFilter);
    return test();
  };
  return &handle_->AddFilter(callback, how);
}

std::function<bool()> TEngineDataSet::FilterRecordCallback() {
  if (!OnFilterRecord()) return {};
  return [this] {
    // A handler that leaves the argument alone keeps the record.
    bool accept = true;
    Reported([&] { OnFilterRecord()(this, accept); });
    return accept;
  };
}

// The expression filter goes on first and off last. When both exist, the handler is thus not asked
// while the expression filter is off.
void TEngineDataSet::ActivateFilters(bool on) {
  const auto set = [&](TFilter* filter) {
    if (filter) on ? handle_->ActivateFilter(filter) : handle_->DeactivateFilter(filter);
  };
  set(on ? expr_filter_ : func_filter_);
  set(on ? func_filter_ : expr_filter_);
}

// When the new filter cannot be activated, the old one stays.
void TEngineDataSet::ReplaceFilter(TFilter*& slot, TFilter* filter, bool active) {
  // Pass `active` as false only while filters are off: the filter is then merely exchanged, and
  // the cursor's position and the lookup cursor remain valid.
  if (active) {
    CursorPosChanged();
    DestroyLookupCursor();
  }
  TFilter* const old = slot;
  if (old && active) handle_->DeactivateFilter(old);
  try {
    if (filter && active) handle_->ActivateFilter(filter);
  } catch (...) {
    // The new filter is dropped and the old one switched on again without letting a second error
    // out, so the caller sees the first one. The slot has not changed yet and still names the old
    // filter.
    Quietly([&] { handle_->DropFilter(filter); });
    if (old) Quietly([&] { handle_->ActivateFilter(old); });
    throw;
  }
  // Set before the old filter is dropped, so that an error there does not leave the slot pointing
  // to it.
  slot = filter;
  if (old) handle_->DropFilter(old);
}

void TEngineDataSet::ReplaceOwnFilter(TFilter*& slot, std::function<bool()> test) {
  ReplaceFilter(slot, AddCallbackFilter(std::move(test)), true);
}

void TEngineDataSet::SetFilterData(const std::string& text, TFilterOptions options) {
  const TBusy busy(this);
  if (Active()) {
    CheckBrowseMode();
    // The new filter is made before the text and options are stored below. If the engine refuses
    // it, Filter() and FilterOptions() keep their old values.
    if (text != Filter() || options != FilterOptions())
      ReplaceFilter(expr_filter_, AddExpressionFilter(text, options), Filtered());
  }
  inherited::SetFilterText(text);
  inherited::SetFilterOptions(options);
  if (Active() && Filtered()) First();
}

void TEngineDataSet::SetFiltered(bool value) {
  if (!Active()) return inherited::SetFiltered(value);
  const TBusy busy(this);
  CheckBrowseMode();
  if (value != Filtered()) {
    CursorPosChanged();
    DestroyLookupCursor();
    // Comes before the property changes, so an error here leaves Filtered() as it was.
    ActivateFilters(value);
    inherited::SetFiltered(value);
  }
  First();
}

void TEngineDataSet::SetOnFilterRecord(TFilterRecordEvent event) {
  const TBusy busy(this);
  if (Active()) CheckBrowseMode();
  // The handler is stored first, because FilterRecordCallback looks at the stored one to decide
  // whether a filter is needed at all.
  inherited::SetOnFilterRecord(std::move(event));
  if (!Active()) return;
  ReplaceFilter(func_filter_, AddCallbackFilter(FilterRecordCallback()), Filtered());
  if (Filtered()) First();
}

bool TEngineDataSet::FindRecord(bool restart, bool forward) {
  const TBusy busy(this);
  CheckBrowseMode();
  DoBeforeScroll();
  UpdateCursorPos();
  CursorPosChanged();
  const auto place = [&] {
    TBookmark here(BookmarkSize(), '\0');
    handle_->GetBookmark(reinterpret_cast<std::uint8_t*>(here.data()));
    return here;
  };
  // Must be taken before the filters go on, since `find` compares it with the place afterwards.
  const TBookmark before = place();
  const auto find = [&] {
    if (restart)
      forward ? handle_->SetToBegin() : handle_->SetToEnd();
    else if (forward && before != place())  // the filters have hidden the record, and the next one has taken its place
      return !handle_->IsEOF() && handle_->GetCurrentRecord(nullptr, false) == ENGINE_NONE;
    return (forward ? handle_->GetNextRecord(nullptr) : handle_->GetPriorRecord(nullptr)) == ENGINE_NONE;
  };
  bool found = false;
  try {
    if (!Filtered()) ActivateFilters(true);
    found = find();
  } catch (...) {
    if (!Filtered()) ActivateFilters(false);
    throw;
  }
  // Filters that were on only for the search go off before Resync, so the found record is shown
  // among all its neighbours.
  if (!Filtered()) ActivateFilters(false);
  if (!found) return false;
  Resync({rmExact, rmCenter});
  DoAfterScroll();
  return true;
}

// --- Locate and Lookup -----------------------------------------------------------------------------------------------

bool TEngineDataSet::Locate(std::string_view key_fields, const TVariants& values, TLocateOptions options) {
  const TBusy busy(this);
  const std::string names(key_fields);  // a copy, since a handler may free the field that has this text
  CheckBrowseMode();
  DoBeforeScroll();
  // A failed search returns without Resync, so the records shown stay as they are.
  if (!LocateRecord(names, values, options, true)) return false;
  Resync({rmExact, rmCenter});
  DoAfterScroll();
  return true;
}

TVariants TEngineDataSet::Lookup(std::string_view key_fields, const TVariants& values, std::string_view result_fields) {
  const TBusy busy(this);
  const std::string names(key_fields), results(result_fields);
  CheckBrowseMode();
  if (!LocateRecord(names, values, {}, false)) return {};
  // In this state the fields read the buffer being calculated, here the found record in
  // TempBuffer, so the results can include calculated fields. The active record is not changed.
  TTempState reading(*this, dsCalcFields);
  CalculateFields(TempBuffer());
  return FieldValues(results);
}

// Leaves the record in TempBuffer.
bool TEngineDataSet::LocateRecord(std::string_view key_fields, const TVariants& values, TLocateOptions options,
                                  bool sync_cursor) {
  const std::vector<TField*> fields = GetFieldList(key_fields);
  const bool case_insensitive = options.Has(loCaseInsensitive);
  CursorPosChanged();
  const bool partial = options.Has(loPartialKey);
  // In the order of a language, texts that begin alike, or are equal in any letter case, may stand apart.
  const bool apart = handle_->LanguageID() != 0 && (partial || case_insensitive);
  TDataCursor* cursor = nullptr;
  // A cursor left null means a search by filter. That happens when the order of a language
  // separates the matches, when the partial text does not suit an index, or when neither the
  // current index nor a lookup cursor begins with these fields.
  if (!apart && (!partial || IndexServesPartialKey(fields, values)))
    cursor = IndexMatchesFields(fields, case_insensitive) ? handle_ : GetLookupCursor(key_fields, case_insensitive);
  if (!cursor) return LocateByFilter(fields, values, options);
  if (!LocateByIndex(*cursor, fields, values, options)) return false;
  // The lookup cursor has found the record, but Resync in Locate reads from the dataset's own
  // cursor, which must be brought there. Lookup needs only the record in TempBuffer.
  if (sync_cursor && cursor != handle_) handle_->CheckResult(handle_->SetToCursor(*cursor));
  return true;
}

// The fields must be the first ones of the index, in its order: an index on Name;Born serves
// "Name" and "Name;Born", but not "Born" or "Born;Name". Letter case counts only for fields with
// characters, so a number matches either kind of index.
bool TEngineDataSet::IndexMatchesFields(const std::vector<TField*>& fields, bool case_insensitive) const {
  const TIndexDesc* index = CurrentIndex();
  if (!index || fields.empty() || fields.size() > index->FieldCount) return false;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    if (HasCharacters(fields[i]->DataType()) && case_insensitive != index->CaseInsensitive) return false;
    if (fields[i]->FieldNo() != index->FieldNumbers[i]) return false;
  }
  return true;
}

namespace {

// Stores the value as a record holds it. False: no field of that type can have the value.
bool StoreKeyValue(const TField& field, const TVariant& value, TValueBuffer& stored) {
  stored.fill(0);
  // Checked before storing, so that 2.5 is never looked up as some whole number. Of the errors in
  // storing, only EConvertError means "no such record"; others reach the caller.
  if (IsFraction(field.DataType(), value)) return false;
  try {
    StoreValue(field.DataType(), field.Size(), value, stored.data());
    return true;
  } catch (const EConvertError&) {
    return false;
  }
}

// A missing value counts as null: "Name;Born" with one value looks for records whose Born is null.
TVariant KeyValue(const TVariants& values, std::size_t index) {
  return index < values.size() ? values[index] : TVariant();
}

}  // namespace

// Whether an index finds the same records by the beginning of a text as a filter does. Keys do not keep a blank at the
// end, and a filter takes off an asterisk there.
bool TEngineDataSet::IndexServesPartialKey(const std::vector<TField*>& fields, const TVariants& values) {
  // A last field without characters has no beginning to compare, so the partial option changes
  // nothing for it. For an ftString field "Sm" can use an index, while "", "Sm " and "Sm*" go to
  // the filter.
  if (fields.empty() || !HasCharacters(fields.back()->DataType())) return true;
  const std::string text = KeyValue(values, fields.size() - 1).AsString();
  return fields.back()->DataType() == ftString && !text.empty() && text.back() != ' ' && text.back() != '*';
}

bool TEngineDataSet::LocateByIndex(TDataCursor& cursor, const std::vector<TField*>& fields, const TVariants& values,
                                   TLocateOptions options) {
  // One buffer serves as the key and then receives the found record. The dataset's cursor fills it
  // even when a lookup cursor searches, since both are on the same records.
  std::uint8_t* const record = Data(TempBuffer());
  handle_->ClearRecordBuffer(record);
  for (std::size_t i = 0; i < fields.size(); ++i) {
    const TVariant value = KeyValue(values, i);
    TValueBuffer stored;
    // The field stays as ClearRecordBuffer left it, which is how a null is searched for.
    if (value.IsNull()) continue;
    if (!StoreKeyValue(*fields[i], value, stored)) return false;
    handle_->SetFieldValue(fields[i]->FieldNo(), record, stored.data());
  }
  TDataCursor::TSearch search{.FieldCount = static_cast<int>(fields.size())};
  if (options.Has(loPartialKey) && fields.back()->DataType() == ftString) {
    const std::string text = KeyValue(values, fields.size() - 1).AsString();
    // The last field is taken out of the whole fields and compared by length only. For "Name;City"
    // with "Sm" as the city, FieldCount is 1 and PartialLength 2. A text longer than the field
    // counts only up to the field's size.
    --search.FieldCount;
    search.PartialLength = std::min(static_cast<int>(text.size()), fields.back()->Size());
    search.Nearest = search.PartialLength > 0;
  }
  return cursor.FindRecord(record, search, record);
}

// The condition "Field = Value AND ...". Null: no record can have these values.
TExpTokenPtr TEngineDataSet::BuildLocateFilter(const std::vector<TField*>& fields, const TVariants& values,
                                               TLocateOptions options) const {
  const auto make = [](TExpTokenKind kind, TExpOperator op, std::string text) {
    auto node = std::make_unique<TExpToken>();
    node->Kind = kind;
    node->Operator = op;
    node->Text = std::move(text);
    node->DataType = eftBoolean;
    node->DataSize = 2;
    return node;
  };
  TExpTokenPtr tree;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    const TField& field = *fields[i];
    auto column = make(etColumn, opNone, field.FieldName());
    if (field.FieldNo() > 0) {
      const TFieldDesc& desc = handle_->GetFieldDesc(field.FieldNo());
      // The name in the table is preferred to the one in the result, which may differ. Computed
      // columns, and fields that are not the cursor's, keep an empty ColumnName and are refused
      // below.
      const TFieldDesc* origin = desc.Computed ? nullptr : handle_->GetOriginFieldDesc(desc.Name);
      if (!desc.Computed) column->ColumnName = origin ? origin->Name : desc.Name;
    }
    if (column->ColumnName.empty() || !handle_->ResolveColumn(*column))
      DatabaseErrorFmt("Field '%s' not found", field.FieldName());
    if (column->DataType == eftVarBytes) column->DataType = eftBytes;  // no operator knows the other type

    auto constant = make(etConstant, opNone, "NULL");
    auto equal = make(etPartial, opEqual, "=");
    equal->CaseInsensitive = options.Has(loCaseInsensitive);
    const TVariant value = KeyValue(values, i);
    if (column->DataType == eftString || column->DataType == eftBlob) {
      std::string text = value.AsString();
      if (options.Has(loPartialKey) && i + 1 == fields.size()) {
        // "Sm*" becomes "Sm" with a CompareLength of 2. A lone "*" is kept with length 0, so that
        // it is not taken for an empty text, which becomes NULL below.
        if (text.size() > 1 && text.back() == '*') text.pop_back();
        equal->CompareLength = text == "*" ? 0 : static_cast<int>(text.size());
      } else if (column->DataType == eftString) {
        // A text of nothing but blanks becomes empty, because npos + 1 is 0, and so looks for
        // null.
        text.erase(text.find_last_not_of(' ') + 1);  // fields do not keep trailing blanks
      }
      if (text.empty())
        constant->SetValue(NullExpValue(column->DataType, column->SubType));
      else
        constant->SetText(text);
    } else if (value.IsNull()) {
      constant->SetValue(NullExpValue(column->DataType, column->SubType, column->Scale));
    } else {
      TValueBuffer stored;
      if (!StoreKeyValue(field, value, stored)) return nullptr;
      // The value goes through the stored form so that the constant has the type, subtype and
      // scale of the column it is compared with.
      constant->SetValue(
          LoadExpValue(column->DataType, column->SubType, column->Scale, stored.data(), column->DataSize));
    }
    equal->Left = std::move(column);
    equal->Right = std::move(constant);
    equal->LinkChildren();
    if (tree) {
      // Conditions are chained to the left: three fields A, B and C give (A AND B) AND C.
      // LinkChildren is called once both children are in place.
      auto both = make(etBinary, opAnd, "AND");
      both->Left = std::move(tree);
      both->Right = std::move(equal);
      both->LinkChildren();
      tree = std::move(both);
    } else {
      tree = std::move(equal);
    }
  }
  return tree;
}

bool TEngineDataSet::LocateByFilter(const std::vector<TField*>& fields, const TVariants& values,
                                    TLocateOptions options) {
  TExpTokenPtr tree = BuildLocateFilter(fields, values, options);
  // No record can match, and the cursor has not been moved.
  if (!tree) return false;
  struct TDropped {
    ~TDropped() {
      Quietly([&] { Cursor.DropFilter(&Filter); });  // the filter goes in any case, and the next read raises what fails
    }
    TDataCursor& Cursor;
    // The guard holds the filter from the moment it is added, so it is dropped even when
    // activating it or reading raises.
    TFilter& Filter;
  } const dropped{*handle_, handle_->AddFilter(std::move(tree), {})};
  handle_->ActivateFilter(&dropped.Filter);
  // The temporary filter works together with the range and the active filters, so the first record
  // read is the first shown record that matches. The cursor stays on it, which is what Locate
  // resynchronises to.
  handle_->SetToBegin();
  return handle_->GetNextRecord(Data(TempBuffer())) == ENGINE_NONE;
}
