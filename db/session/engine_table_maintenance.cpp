/*
 * Does the jobs that concern a whole table: creating, deleting, restructuring, repairing and
 * upgrading it, and reading its header. The jobs that change the table run inside WithClosedTable,
 * which checks that it is closed and hands over a new exclusive cursor. They fill a design from
 * the definition lists where one is needed, connect the table's events to the cursor, and then
 * leave the work to one call of the cursor. Handlers run inside AtWork, while WithClosedTable
 * begins with CheckNotAtWork. Reading the header needs no closed table and uses the open cursor if
 * there is one.
 */
#include <algorithm>

#include "db/session/engine_table.h"
#include "db/session/field_types.h"
#include "db/sql/data_query.h"

namespace {

// The definition of an index as tables have it. `number_of` knows the fields by their names.
template <class TNumberOf>
TIndexDesc ToIndexDesc(const TRestructureIndexDef& def, const TNumberOf& number_of) {
  TIndexDesc index;
  index.Name = def.Name.substr(0, MaxFieldName);
  index.Descending = def.Options.Has(ixDescending);
  index.CaseInsensitive = def.Options.Has(ixCaseInsensitive);
  index.Unique = def.Options.Has(ixUnique);
  index.Compression = static_cast<EIndexCompression>(def.Compression);
  for (const std::string_view name : SplitNames(def.Fields)) {
    // Looked up before the limit is tested, so the first surplus name still has to be a known
    // field.
    const int number = number_of(name);
    // Fields beyond MaxKeyFields are left out without an error, which keeps the two arrays within
    // bounds.
    if (index.FieldCount == MaxKeyFields) break;
    index.FieldDescending[index.FieldCount] = index.Descending;
    // If User is field 1 and Date field 3, "User;Date" gives the numbers 1 and 3 and a FieldCount
    // of 2.
    index.FieldNumbers[index.FieldCount++] = static_cast<std::uint16_t>(number);
  }
  return index;
}

// The first primary index becomes that of the table, all others are secondary ones.
template <class TDefs, class TToDesc>
void SetIndexes(TTableDesign& design, const TDefs& defs, const TToDesc& to_desc) {
  const auto is_primary = [](const auto& def) { return def.Options.Has(ixPrimary); };
  // Without a primary index this is defs.end(), which the loop never reaches, so all indexes
  // become secondary ones.
  const auto primary = std::find_if(defs.begin(), defs.end(), is_primary);
  for (auto at = defs.begin(); at != defs.end(); ++at)
    if (at == primary)
      design.Primary = to_desc(*at);
    else
      design.Secondary.push_back(to_desc(*at));
  design.AllowNoPrimaryKey = true;
}

// Stands in for a missing OnDataLost. Only the values of deleted fields may go, since that is what deleting them means.
void RefuseLosses(TDataCursor& table, TDataLoss cause, const std::string& context, bool&, bool&) {
  // Deleted fields return and leave both flags as they came. The other causes end in an exception,
  // so no case runs on into the next.
  switch (cause) {
    case dlFieldDropped: return;
    case dlDuplicateKey: RaiseTableError(ENGINE_KEYVIOL, table.GetTableName(), table.GetDatabaseName(), {}, context);
    case dlOther: DatabaseErrorFmt("Not all records of the table '%s' can be kept", table.GetTableName());
    default: DatabaseErrorFmt("Field '%s' has values that do not fit its new definition", context);
  }
}

}  // namespace

void TEngineTable::WithClosedTable(const std::function<void(TDataCursor&)>& work) {
  CheckNotAtWork();
  CheckInactive();
  const TDatabaseUse use(*this, dbfTable);
  // The temporary cursor lives until work returns and goes before `use`, so the database outlasts
  // it.
  work(*NewCursor(true));
}

void TEngineTable::AskAboutLosses(TDataCursor& cursor, bool* refused) {
  // The strict answer is the default, and a handler of the table replaces it. `refused` is kept as
  // a pointer, so the variable behind it has to live as long as the cursor can ask.
  cursor.OnDataLost = RefuseLosses;
  if (OnDataLost)
    cursor.OnDataLost = [this, refused](TDataCursor&, TDataLoss cause, const std::string& context, bool& go_on,
                                        bool& stop_asking) {
      AtWork([&] { OnDataLost(this, cause, context, go_on, stop_asking); });
      // Only ever set, never cleared: one refusal counts even if later losses are accepted.
      if (refused && !go_on) *refused = true;
    };
}

// --- Creating and deleting -------------------------------------------------------------------------------------------

void TEngineTable::CreateTable() { CreateTable(NewTableProperties()); }

void TEngineTable::CreateTable(const TTableProperties& properties) {
  WithClosedTable([&](TDataCursor& cursor) {
    // Only an empty list is filled from the fields, and only with those that hold data; calculated
    // and lookup fields have no place in the table. The definitions stay in FieldDefs afterwards.
    if (FieldDefs().Count() == 0)
      for (const TField* field : Fields())
        if (field->FieldKind() == fkData)
          FieldDefs().Add({.Name = field->FieldName(),
                           .DataType = field->DataType(),
                           .Size = field->Size(),
                           .Required = field->Required()});
    // NewCursor has passed on the ReadOnly property, which must not stop the table from being
    // written here.
    cursor.SetReadOnly(false);
    cursor.CreateTable(NewDesign(properties), false);
  });
}

TTableDesign TEngineTable::NewDesign(const TTableProperties& properties) {
  TTableDesign design;
  design.Properties = properties;
  design.Fields = ToFieldDescs(FieldDefs());
  const auto number_of = [&](std::string_view name) {
    FieldDefs().Find(name);  // or raises
    // Fields are numbered from 1: the third definition has index 2 and gets number 3. Without the
    // Find above, an unknown name would not be stopped here.
    return FieldDefs().IndexOf(name) + 1;
  };
  SetIndexes(design, index_defs_, [&](const TIndexDef& def) {
    // Compression is not among the definitions of IndexDefs, so it keeps its default.
    return ToIndexDesc({.Name = def.Name, .Fields = def.Fields, .Options = def.Options}, number_of);
  });
  return design;
}

void TEngineTable::DeleteTable() {
  WithClosedTable([](TDataCursor& cursor) { cursor.DeleteTable(); });
}

// --- Another structure -----------------------------------------------------------------------------------------------

void TEngineTable::AlterTable(const TTableProperties& properties, int last_auto_inc_value, bool delete_old_table) {
  const TBusy busy(this);
  bool given_up = false;
  WithClosedTable([&](TDataCursor& cursor) {
    // Others may have altered the table since a list was read.
    const bool has_fields = restructure_field_defs_.Count() > 0;
    // A list that somebody has changed is kept, any other is read anew. has_fields was taken
    // before, because Update may fill the list.
    if (!has_fields || !restructure_field_defs_.IsChanged()) restructure_field_defs_.Update();
    // An index list emptied on purpose counts as changed; next to a filled field list it stays
    // empty, and the table loses its indexes. With both lists empty it is read again, and the
    // indexes stay.
    if (!restructure_index_defs_.IsChanged() || (!has_fields && restructure_index_defs_.Count() == 0))
      restructure_index_defs_.Update();
    TTableDesign design;
    design.Properties = properties;
    design.LastAutoInc = last_auto_inc_value;
    for (const TRestructureFieldDef& def : restructure_field_defs_) {
      TFieldDesc& field = design.Fields.emplace_back(ToFieldDesc({.Name = def.Name,
                                                                  .DataType = def.FieldType,
                                                                  .Size = def.Size,
                                                                  .Required = def.Required,
                                                                  .FieldNo = def.FieldNo}));
      // Longer texts are cut to MaxFieldText without an error, here and in the next three lines.
      field.Default = def.Default.substr(0, MaxFieldText);
      field.Minimum = def.Min.substr(0, MaxFieldText);
      field.Maximum = def.Max.substr(0, MaxFieldText);
      field.Description = def.Description.substr(0, MaxFieldText);
      field.CharCase = static_cast<ECharCase>(def.CharCase);
    }
    // Unlike in NewDesign, the number is the FieldNo of the definition and not its place. The
    // fields of the design carry the same numbers, so both sides agree even when the list has been
    // reordered.
    const auto number_of = [&](std::string_view name) { return restructure_field_defs_.Find(name).FieldNo; };
    SetIndexes(design, restructure_index_defs_,
               [&](const TRestructureIndexDef& def) { return ToIndexDesc(def, number_of); });

    if (OnRestructureProgress)
      cursor.OnRestructureProgress = [&](TDataCursor&, int percent) {
        AtWork([&] { OnRestructureProgress(this, percent); });
      };
    // Records may be given up only if a handler is there to be asked.
    design.KeepAllRecords = !OnDataLost;
    AskAboutLosses(cursor, &given_up);
    cursor.SetReadOnly(false);
    cursor.CopyRestructureTable(design, delete_old_table);
  });
  // Leaves the lists with their changes and old field numbers, so the same alteration can be tried
  // again.
  if (given_up) return;  // the table is as it was
  // The table has numbered its fields by their places. Definitions that were read before are out of date.
  for (int i = 0; i < restructure_field_defs_.Count(); ++i) restructure_field_defs_[i].FieldNo = i + 1;
  restructure_field_defs_.Forget();
  restructure_index_defs_.Forget();
  // Marks the ordinary definitions as out of date too, so their next use reads the new structure.
  FieldDefs().SetUpdated(false);
  index_defs_.SetUpdated(false);
}

// --- Repair and upgrade ----------------------------------------------------------------------------------------------

bool TEngineTable::RepairTable(bool rebuild_indexes, const TTableDesign* made_as) {
  bool was_right = false;
  WithClosedTable([&](TDataCursor& cursor) {
    if (OnRepairProgress)
      cursor.OnRepairProgress = [&](TDataCursor&, const std::string& step, int percent) {
        AtWork([&] { OnRepairProgress(this, step, percent); });
      };
    if (OnRepairLog)
      cursor.OnRepairLog = [&](TDataCursor&, const std::string& line) { AtWork([&] { OnRepairLog(this, line); }); };
    // Unlike in AlterTable and UpgradeTable, RefuseLosses is not installed when there is no
    // handler, as it would end the repair at the first loss.
    if (OnDataLost) AskAboutLosses(cursor);
    // Only the pointer is handed on, so the caller's design has to last until this method returns.
    // Null is allowed.
    cursor.MadeAs = made_as;
    was_right = cursor.VerifyRepairTable(false, false, rebuild_indexes);
  });
  return was_right;
}

void TEngineTable::UpgradeTable(bool keep_indexes) {
  WithClosedTable([&](TDataCursor& cursor) {
    if (OnUpgradeProgress)
      cursor.OnUpgradeProgress = [&](TDataCursor&, const std::string& step, int percent) {
        AtWork([&] { OnUpgradeProgress(this, step, percent); });
      };
    if (OnUpgradeLog)
      cursor.OnUpgradeLog = [&](TDataCursor&, const std::string& line) { AtWork([&] { OnUpgradeLog(this, line); }); };
    // Called with or without a handler: RefuseLosses then raises on any loss but that of deleted
    // fields.
    AskAboutLosses(cursor);
    cursor.UpgradesIndexes = keep_indexes;
    cursor.UpgradeTable();
  });
}

// --- The header ------------------------------------------------------------------------------------------------------

TTableProperties TEngineTable::Properties() {
  const TDatabaseUse use(*this, dbfTable);
  // For a closed table the cursor is a temporary that is not opened; it lasts until the properties
  // are stored in the local variable.
  TTableProperties properties = (cursor_ ? *cursor_ : *NewCursor(false)).GetTableProperties();
  // A table that names no block size gets the one that new tables have.
  if (properties.BlobBlockSize == 0) properties.BlobBlockSize = NewTableProperties().BlobBlockSize;
  return properties;
}

int TEngineTable::LastAutoIncValue() {
  const TDatabaseUse use(*this, dbfTable);
  // Asked for separately, since Properties does not include this value.
  return (cursor_ ? *cursor_ : *NewCursor(false)).GetLastAutoInc();
}
