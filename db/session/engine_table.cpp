/*
 * Opens one table through a cursor and keeps its order, key range and master link in step with
 * that cursor. CreateHandle opens the cursor and then applies the remembered order; the searches,
 * SetIndex and the range methods work on it until DestroyHandle closes it. The order is kept as
 * index_spec_ and a flag for a list of fields, so it can be set while the table is closed.
 * index_defs_ is a cached list, marked out of date when the table name, the handle or the data may
 * have changed. Changes of the master record reach the cursor through the same ApplyRange as
 * SetRange.
 */
#include "db/session/engine_table.h"

#include <algorithm>
#include <utility>

#include "db/remote/any_database.h"
#include "db/session/engine_session.h"
#include "db/session/field_types.h"
#include "db/values/text_helpers.h"
#include "platform/core/published.h"
#include "platform/data/guards.h"

// Opening, definitions, keys, ranges and master records. What concerns whole tables is in engine_table_maintenance.cpp.

PUBLISHED(TEngineTable) {
  PROPERTY(EngineVersion, EngineVersionText);
  PROPERTY(Exclusive, false);
  // The cast picks the overload that is not const, since a plain &TDataSet::FieldDefs would not
  // say which one is meant.
  publisher.ReadOnly<static_cast<TFieldDefs& (TDataSet::*)()>(&TDataSet::FieldDefs)>("FieldDefs");
  OBJECT(IndexDefs);
  PROPERTY(IndexFieldNames, "");
  PROPERTY(IndexName, "");
  EVENT(OnVerifyProgress);
  EVENT(OnVerifyLog);
  EVENT(OnRepairProgress);
  EVENT(OnRepairLog);
  EVENT(OnUpgradeProgress);
  EVENT(OnUpgradeLog);
  EVENT(OnIndexProgress);
  EVENT(OnCopyProgress);
  EVENT(OnOptimizeProgress);
  EVENT(OnRestructureProgress);
  EVENT(OnDataLost);
  EVENT(OnImportProgress);
  EVENT(OnExportProgress);
  PROPERTY(MasterFields, "");
  PROPERTY(MasterSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ReadOnly, false);
  PROPERTY(TableName, "");
  PROPERTY(StoreDefs, false);
}

TEngineTable::TEngineTable(TComponent* owner) : TEngineDBDataSet(owner) {
  master_.OnMasterChange = {this, &TEngineTable::MasterChanged};
  master_.OnMasterDisable = {this, &TEngineTable::MasterDisabled};
}

void TEngineTable::BeforeDestruction() {
  inherited::BeforeDestruction();
  // The link calls member functions of this object, so it lets go of its source before the
  // destructors run.
  master_.SetDataSource(nullptr);
}

bool TEngineTable::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "Indexes")) return inherited::ReadUnpublished(name, value);
  index_defs_.SetLines(value);
  return true;
}

std::vector<std::pair<std::string, TValue>> TEngineTable::WriteUnpublished() const {
  auto stored = inherited::WriteUnpublished();
  if (store_defs_ && FieldDefs().Count() > 0) stored.emplace_back("Fields", FieldDefs().Lines());
  if (store_defs_ && index_defs_.Count() > 0) stored.emplace_back("Indexes", index_defs_.Lines());
  return stored;
}

// --- What it opens ---------------------------------------------------------------------------------------------------

void TEngineTable::SetTableName(const std::string& given) {
  // While a form description loads, the name is kept as given: no path is split off, and no event
  // goes out.
  if (Is(csLoading)) {
    table_name_ = given;
    return;
  }
  // Slashes are converted and the length is cut before the comparison, so setting the same plain
  // name again does nothing, even on an open table.
  std::string name = SlashesToBackslashes(given).substr(0, 255);
  if (name == table_name_) return;
  CheckInactive();
  if (!name.empty() && IsPathQualified(name)) {
    // "C:/data/visits" has become "C:\data\visits" here. The last separator is at 7, so folder is
    // 8, the database name "C:\data\" and the table name "visits". In memory the path is dropped
    // and the database name stays.
    const std::size_t folder = name.find_last_of("\\:") + 1;
    if (!InMemory()) SetDatabaseName(name.substr(0, folder));
    name.erase(0, folder);
  }
  table_name_ = name;
  // Goes through DataEvent below, which drops the lists that described the previous table.
  DataEvent(dePropertyChange);
}

void TEngineTable::SetExclusive(bool value) {
  // Tested before CheckInactive, so that an open table accepts the value it already has.
  if (value == exclusive_) return;
  CheckInactive();
  exclusive_ = value;
}

void TEngineTable::SetReadOnly(bool value) {
  if (value == read_only_) return;
  CheckInactive();
  read_only_ = value;
}

bool TEngineTable::GetExists() {
  if (Active()) return true;
  if (table_name_.empty()) return false;
  // Directory() needs the database, which has to stay in use until the answer is there.
  const TDatabaseUse use(*this, dbfTable);
  return Directory()->TableExists(table_name_, InMemory());
}

// The exclusive argument is separate from exclusive_: reading definitions asks for a shared
// cursor, work on the closed table for an exclusive one. The password callback holds `this`, so
// the cursor must not outlive the table.
std::unique_ptr<TDataCursor> TEngineTable::NewCursor(bool exclusive) {
  if (table_name_.empty()) DatabaseError("Missing table name.");
  auto cursor = MakeCursor(Directory());
  cursor->SetTableName(table_name_);
  cursor->SetExclusive(exclusive);
  cursor->SetReadOnly(read_only_);
  cursor->SetInMemory(InMemory());
  cursor->OnPassword = [this](TDataCursor&) { return SessionPassword(); };
  return cursor;
}

// While a form is being designed, no program runs that could make a table in memory. So the table is made here, and
// goes when it closes (DestroyHandle).
TDataCursor* TEngineTable::CreateHandle() {
  auto cursor = NewCursor(exclusive_);
  if (Is(csDesigning) && InMemory()) {
    if (FieldDefs().Count() == 0)
      throw Exception("You must define at least one field before you can open an in-memory table at design-time");
    if (!GetExists()) Quietly([&] { CreateTable(); });
  }
  cursor->OpenCursor();
  // Only a cursor that has opened gets here, so a failure in OpenCursor leaves cursor_ empty. It
  // has to be set before the order is resolved: WithCursor then finds it and opens no second one.
  cursor_ = std::move(cursor);
  index_defs_.SetUpdated(false);
  if (const std::string index = ResolveIndexName(index_spec_, index_spec_is_fields_); !index.empty())
    cursor_->SetIndexName(index);
  return cursor_.get();
}

void TEngineTable::PrepareCursor() { CheckMasterRange(); }

void TEngineTable::DestroyHandle() {
  // The lookup cursor is a clone of cursor_, so it goes first.
  DestroyLookupCursor();
  if (!cursor_) return;
  // The exchange empties cursor_ before CloseCursor runs, so the table holds no cursor even if
  // closing raises.
  std::exchange(cursor_, nullptr)->CloseCursor();
  if (Is(csDesigning) && InMemory()) Quietly([&] { DeleteTable(); });
}

// A rollback may have taken indexes away, also that of the lookup cursor.
void TEngineTable::InternalRefresh() {
  inherited::InternalRefresh();
  DestroyLookupCursor();
  index_defs_.SetUpdated(false);
}

// --- Definitions -----------------------------------------------------------------------------------------------------

void TEngineTable::DataEvent(TDataEvent event, TField* field) {
  if (event == dePropertyChange) {
    index_defs_.SetUpdated(false);
    restructure_field_defs_.Forget();
    restructure_index_defs_.Forget();
  }
  inherited::DataEvent(event, field);
}

void TEngineTable::WithCursor(TDBFlag reason, const std::function<void(const TDataCursor&)>& work) {
  // Declared before the local cursor and therefore destroyed after it: the cursor is gone before
  // the database is let go.
  const TDatabaseUse use(*this, reason);
  if (cursor_) return work(*cursor_);
  const auto cursor = NewCursor(false);
  cursor->OpenCursor();
  work(*cursor);
}

void TEngineTable::InitFieldDefs() {
  WithCursor(dbfFieldList, [&](const TDataCursor& cursor) { InitFieldDefsFrom(cursor); });
}

void TEngineTable::UpdateIndexDefs() {
  // The fields come first, because name_of below turns the field numbers of an index into names
  // through FieldDefs.
  FieldDefs().Update();
  WithCursor(dbfIndexList, [&](const TDataCursor& cursor) {
    // Cleared only once a cursor is there; if opening fails, the previous list stays.
    index_defs_.Clear();
    const auto name_of = [&](int number) {
      for (const TFieldDef& field : FieldDefs())
        if (field.FieldNo == number) return field.Name;
      return std::string();
    };
    for (const TRestructureIndexDef& index : ReadIndexes(cursor, name_of))
      index_defs_.Add({.Name = index.Name, .Fields = index.Fields, .Options = index.Options});
  });
}

// --- The order -------------------------------------------------------------------------------------------------------

std::string TEngineTable::ResolveIndexName(const std::string& spec, bool is_fields) {
  // Empty stands for the primary index, and no index list has to be read for that.
  if (spec.empty()) return spec;
  index_defs_.Update();
  return is_fields ? index_defs_.FindIndexForFields(spec).Name : spec;
}

void TEngineTable::SetIndex(const std::string& spec, bool is_fields) {
  const TBusy busy(this);
  if (Active()) CheckBrowseMode();
  if (spec == index_spec_ && is_fields == index_spec_is_fields_) return;
  // The switch comes before the new order is stored, so a failure leaves the old one remembered. A
  // closed table only stores it, and CreateHandle resolves it later.
  if (Active()) SwitchToIndex(ResolveIndexName(spec, is_fields));
  index_spec_ = spec;
  index_spec_is_fields_ = is_fields;
  if (!Active()) return;
  try {
    // The new order starts without a range, so the master's has to be set again on the fields of
    // the new index. Whether or not that works, the cursor may have moved, and Resync brings the
    // rows back in line with it.
    CheckMasterRange();
  } catch (...) {
    Resync({});
    throw;
  }
  Resync({});
}

// --- Keys and ranges -------------------------------------------------------------------------------------------------

bool TEngineTable::FindKey(const TVariants& values) {
  const TBusy busy(this);
  CheckBrowseMode();
  return SetKeyFields(kiLookup, values) && SearchKey();
}

bool TEngineTable::GotoKey() {
  const TBusy busy(this);
  CheckBrowseMode();
  return SearchKey();
}

bool TEngineTable::SearchKey() {
  DoBeforeScroll();
  // When nothing is found, the rows are left alone and DoAfterScroll is not called, though
  // DoBeforeScroll has been.
  if (!FindCursorKey(false)) return false;
  Resync({rmExact, rmCenter});
  DoAfterScroll();
  return true;
}

void TEngineTable::FindNearest(const TVariants& values) {
  const TBusy busy(this);
  CheckBrowseMode();
  SetKeyFields(kiLookup, values);
  GotoNearest();
}

void TEngineTable::GotoNearest() {
  const TBusy busy(this);
  CheckBrowseMode();
  FindCursorKey(true);
  Resync({rmCenter});
  DoAfterScroll();
}

void TEngineTable::SetRange(const TVariants& start, const TVariants& end) {
  const TBusy busy(this);
  CheckBrowseMode();
  // Both ends are stored before ApplyRange, so the cursor never sees a new start with an old end.
  SetKeyFields(kiRangeStart, start);
  SetKeyFields(kiRangeEnd, end);
  ApplyRange();
}

void TEngineTable::ApplyRange() {
  TFirstError errors;
  // Starts as true, so that an ApplyCursorRange that raises still leads to First. Only a plain
  // answer of false, the same range as before, leaves the position alone.
  bool changed = true;
  errors([&] { changed = ApplyCursorRange(); });
  if (changed) errors([&] { First(); });  // also after a failure: the rows there are those of another range
  errors.Raise();
}

void TEngineTable::CancelRange() {
  const TBusy busy(this);
  CheckBrowseMode();
  // Puts the cursor on the current record first, so that Resync can stay there once the range is
  // gone.
  UpdateCursorPos();
  if (ResetCursorRange()) Resync({});
}

// --- The master record -----------------------------------------------------------------------------------------------

void TEngineTable::SetMasterSource(TDataSource* source) {
  // In a circle of links, each move of a master would come back to it as a change of its own
  // master.
  if (IsLinkedTo(source)) DatabaseError("Circular data links are not allowed.");
  master_.SetDataSource(source);
}

void TEngineTable::MasterChanged(TObject*) {
  const TBusy busy(this);
  // Settles an edit in this table before the range moves away from its record.
  CheckBrowseMode();
  SetLinkRange(master_.Fields());
  ApplyRange();
}

void TEngineTable::MasterDisabled(TObject*) { CancelRange(); }

// Leaves the cursor before the first record, or wherever the range puts it: a Resync follows.
void TEngineTable::CheckMasterRange() {
  const std::vector<TField*> fields = master_.Fields();
  if (fields.empty()) return;
  SetLinkRange(fields);
  ApplyCursorRange();
}

void TEngineTable::DoOnNewRecord() {
  const std::vector<TField*> fields = master_.Fields();
  // The first master field fills the first index field, and so on. With one master field and an
  // index on "User;Date", only User is filled. The inherited part runs afterwards, so its handlers
  // see these values and may replace them.
  for (int i = 0; i < static_cast<int>(fields.size()); ++i) SetIndexFieldValue(i, *fields[static_cast<std::size_t>(i)]);
  inherited::DoOnNewRecord();
}

void TEngineTable::GetDetailLinkFields(std::vector<TField*>& master, std::vector<TField*>& detail) {
  inherited::GetDetailLinkFields(master, detail);
  if (!master_.DataSet() || MasterFields().empty()) return;
  master = master_.DataSet()->GetFieldList(MasterFields());
  index_defs_.Update();
  const TIndexDef* index = nullptr;
  if (index_spec_is_fields_) index = index_defs_.GetIndexForFields(index_spec_, false);
  // The first match stays, because !index is tested for each definition. Without an index found by
  // fields, an empty order means the primary index and any other text an index name.
  for (const TIndexDef& def : index_defs_)
    if (!index && (index_spec_.empty() ? def.Options.Has(ixPrimary) : SameText(def.Name, index_spec_))) index = &def;
  if (index) detail = GetFieldList(index->Fields);
}

// --- A second cursor for Locate and Lookup ---------------------------------------------------------------------------

TDataCursor* TEngineTable::GetLookupCursor(std::string_view key_fields, bool case_insensitive) {
  // The key fields mark whether an answer is remembered, not the pointer: a remembered null means
  // that no index serves this search.
  if (!lookup_key_fields_.empty() && SameText(key_fields, lookup_key_fields_) &&
      case_insensitive == lookup_case_insensitive_)
    return lookup_cursor_.get();
  DestroyLookupCursor();
  if (HasCursorRange()) return nullptr;
  if (const TIndexDef* index = FindIndexForFields(key_fields, case_insensitive)) {
    try {
      auto cursor = cursor_->CloneCursor();
      cursor->SetIndexName(index->Name);
      // Handed over only after SetIndexName has worked, so a clone in the wrong order is never
      // kept.
      lookup_cursor_ = std::move(cursor);
    } catch (const EEngineError& error) {
      if (error.ErrorCode != ENGINE_REMOTECOMMLOST) throw;
      return nullptr;  // nobody knows whether the server has made the clone: this search looks at all records instead
    }
  }
  // Reached also when no index was found, which saves looking again. The early returns above skip
  // it, so after them the next search tries anew.
  lookup_key_fields_ = key_fields;
  lookup_case_insensitive_ = case_insensitive;
  return lookup_cursor_.get();
}

void TEngineTable::DestroyLookupCursor() {
  lookup_cursor_.reset();
  lookup_key_fields_.clear();
}

// An index on texts serves only searches that treat letter cases as the index does.
const TIndexDef* TEngineTable::FindIndexForFields(std::string_view fields, bool case_insensitive) {
  index_defs_.Update();
  const auto serves = [&](const TIndexDef& def) {
    if (def.Options.Has(ixDescending) || def.Options.Has(ixExpression)) return false;
    const std::vector<std::string_view> names = SplitNames(def.Fields);
    // The cases must agree only if some field of the index holds characters; an index on numbers
    // alone serves both kinds of search.
    return def.Options.Has(ixCaseInsensitive) == case_insensitive ||
           std::none_of(names.begin(), names.end(),
                        [&](std::string_view name) { return HasCharacters(FieldDefs().Find(name).DataType); });
  };
  // The first pass takes only an index on exactly these fields, the second also one that merely
  // begins with them.
  for (const bool whole : {true, false})
    for (const TIndexDef& def : index_defs_) {
      const std::string_view start = std::string_view(def.Fields).substr(0, fields.size());
      const bool ends = def.Fields.size() == fields.size();
      // The semicolon makes sure that a whole name ends there: "User" fits "User;Date" but not
      // "UserName". An index text shorter than the wanted one already fails SameText, so the
      // character is not read past its end.
      if (SameText(start, fields) && (ends || (!whole && def.Fields[fields.size()] == ';')) && serves(def)) return &def;
    }
  return nullptr;
}
