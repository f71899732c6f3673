/*
 * Runs CREATE, ALTER and DROP for tables and indexes, all through ResultTable, which must be set
 * beforehand. Parsed columns, keys and options become a TTableDesign or TIndexDesc that the cursor
 * then carries out. ALTER TABLE copies the design of the existing table while it is briefly open,
 * edits that copy in memory and hands it over once the table is closed again. Index statements do
 * their work inside WithTable, while the table is open.
 */
#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "platform/core/text.h"

namespace {

using TFields = std::vector<TFieldDesc>;

TFields::iterator FindField(TFields& fields, std::string_view name) {
  const auto is_it = [&](const TFieldDesc& field) { return SameText(field.Name, name); };
  return std::find_if(fields.begin(), fields.end(), is_it);
}

// The result can be dereferenced without a test, but an insert or erase on the list makes it
// invalid.
TFields::iterator WantField(TFields& fields, const std::string& name) {
  const auto found = FindField(fields, name);
  if (found == fields.end()) RaiseSQLError("Column " + name + " not found");
  return found;
}

void SetType(TFieldDesc& desc, const TCreateField& field) {
  desc.Type = field.Type.Type;
  desc.SubType = field.Type.SubType;
  // Length leaves out a text's final zero, so a string with DataSize 21 is stored with Size 20; a
  // type without a size gets 0.
  desc.Size = static_cast<std::uint8_t>(field.Type.Length());
  desc.Decimals = field.Type.Scale;
}

// Attributes that the statement gives replace those of the column.
void SetAttributes(TFieldDesc& desc, const TCreateField& field) {
  // An ALTER that does not mention NOT NULL has false here, so the OR keeps a column that was
  // already required as it is.
  desc.Required = desc.Required || field.Required;
  // Null keeps the old text, while an empty text that was given replaces it.
  desc.Description = field.Description.value_or(desc.Description).substr(0, MaxFieldText);
  desc.CharCase = field.CharCase.value_or(desc.CharCase);
  desc.Default = field.Default.value_or(desc.Default).substr(0, MaxFieldText);
  desc.Minimum = field.Minimum.value_or(desc.Minimum).substr(0, MaxFieldText);
  desc.Maximum = field.Maximum.value_or(desc.Maximum).substr(0, MaxFieldText);
}

TFieldDesc MakeFieldDesc(const TCreateField& field, int number) {
  TFieldDesc desc;
  desc.Number = number;
  desc.Name = field.Name.substr(0, MaxFieldName);
  SetType(desc, field);
  SetAttributes(desc, field);
  return desc;
}

// `specified` ends the messages: "specified for text index".
void SetKeyFields(TIndexDesc& index, const std::vector<std::string>& names, TFields& fields,
                  const std::string& specified) {
  if (names.size() > MaxKeyFields)
    RaiseSQLError("Maximum number of columns (" + std::to_string(MaxKeyFields) + ") exceeded, " + specified);
  // The index can arrive with columns from the existing table, as the text index does in ALTER
  // TABLE, so the old ones are cleared first.
  index.FieldNumbers.fill(0);
  index.FieldCount = 0;
  for (const std::string& name : names) {
    const auto field = FindField(fields, name);
    if (field == fields.end()) RaiseSQLError("Invalid field name '" + name + "' " + specified);
    // Keys hold a field's Number, not its place in the list. In a table with fields 1 to 3, a
    // column added AT 1 stands first but has Number 4.
    index.FieldNumbers[index.FieldCount++] = static_cast<std::uint16_t>(field->Number);
  }
}

TIndexDesc MakeIndexDesc(const TCreateIndex& definition, TFields& fields) {
  TIndexDesc index;
  index.Name = definition.Name.substr(0, MaxFieldName);
  index.Descending = definition.Descending;
  index.CaseInsensitive = definition.NoCase;
  index.Unique = definition.Unique;
  index.Compression = definition.Compression;
  SetKeyFields(index, definition.ColumnNames, fields, "specified for index '" + definition.Name + "'");
  // The direction applies to the whole index, so each key column gets it. FieldCount is known only
  // after SetKeyFields.
  std::fill_n(index.FieldDescending.begin(), index.FieldCount, definition.Descending);
  return index;
}

void SetTextIndex(TTableDesign& design, const TTextIndexClause& clause) {
  SetKeyFields(design.Text, clause.ColumnNames, design.Fields, "specified for text index");
  // What the clause leaves out is reset to "not given" and does not keep the table's earlier
  // setting.
  design.StopWords = clause.StopWords;
  design.SpaceChars = clause.SpaceChars;
  design.IncludeChars = clause.IncludeChars;
}

TFields FieldsOf(const TLocalCursor& cursor) {
  TFields fields;
  for (int i = 1; i <= cursor.GetFieldCount(); ++i) fields.push_back(cursor.GetTableFieldDesc(i));
  return fields;
}

TTableDesign DesignOf(TLocalCursor& cursor) {
  TTableDesign design;
  design.AllowNoPrimaryKey = true;
  design.Properties = cursor.GetTableProperties();
  design.Fields = FieldsOf(cursor);
  // An internal primary index is left out of the design, so that ApplyPrimaryKeys does not take it
  // for an existing key and refuse an ADD.
  if (!cursor.HasInternalPrimaryIndex()) design.Primary = cursor.GetIndexDesc(PrimaryIndex);
  for (int i = 1; i <= cursor.GetIndexCount(); ++i) design.Secondary.push_back(cursor.GetIndexDesc(i));
  design.Text = cursor.GetIndexDesc(TextIndex);
  return design;
}

// --- ALTER TABLE ---------------------------------------------------------------------------------------------------

void ApplyColumn(TFields& fields, const TCreateField& column, int& last_number) {
  if (column.At && *column.At < 1) RaiseSQLError("AT column position must be greater than or equal to 1");
  const auto insert = [&](TFieldDesc desc) {
    // AT counts from 1: AT 2 gives index 1. Without AT the column goes to the end, as it does when
    // AT is too large: AT 9 among three fields is cut to index 3.
    const auto place = static_cast<std::size_t>(column.At.value_or(static_cast<int>(fields.size()) + 1) - 1);
    fields.insert(fields.begin() + static_cast<std::ptrdiff_t>(std::min(place, fields.size())), std::move(desc));
  };
  // Numbers go on from the highest one at the start, so a new column does not take over the number
  // of one dropped in the same statement.
  if (column.Action == taAdd) return insert(MakeFieldDesc(column, ++last_number));

  // The search sees the changes made so far, so a column renamed earlier in the statement is found
  // only by its new name.
  const auto found = WantField(fields, column.Name);
  if (column.Action == taDrop) {
    fields.erase(found);
    return;
  }
  if (column.Type.Type != eftNone) SetType(*found, column);
  if (!column.NewName.empty()) found->Name = column.NewName.substr(0, MaxFieldName);
  SetAttributes(*found, column);
  if (!column.At) return;
  // The column is taken out before its new place is counted. Moving A to AT 2 in A, B, C leaves B,
  // C and then gives B, A, C.
  TFieldDesc desc = std::move(*found);
  fields.erase(found);
  insert(std::move(desc));
}

// The only values that an ALTER TABLE may lose are those of the columns that it drops.
void RefuseLosses(TDataCursor& table, TDataLoss cause, const std::string& context, bool&, bool&) {
  // A duplicate key is reported as a key violation of this table, other losses as values that do
  // not fit. Only a dropped column passes, with both flags left as they came.
  if (cause == dlDuplicateKey)
    RaiseTableError(ENGINE_KEYVIOL, table.GetTableName(), table.GetDatabaseName(), {}, context);
  if (cause != dlFieldDropped) RaiseSQLError("Column " + context + " has values that do not fit its new type");
}

void ApplyPrimaryKeys(TTableDesign& design, const std::vector<TCreateIndex>& keys) {
  // Keys are applied in the order written, so a DROP followed by an ADD replaces the key, while an
  // ADD on top of an existing key raises.
  for (const TCreateIndex& key : keys) {
    if (key.Action == taDrop) {
      design.Primary = TIndexDesc();
      continue;
    }
    if (key.Action == taAdd && design.Primary.FieldCount > 0)
      RaiseSQLError("Cannot REDEFINE the primary key using the ADD keyword");
    design.Primary = MakeIndexDesc(key, design.Fields);
  }
}

}  // namespace

// --- Statements ----------------------------------------------------------------------------------------------------

// Opens the statement's table for `use`, and closes it whatever happens.
template <class TUse>
void TDataQuery::WithTable(const TUse& use) {
  // The destructor closes the table when `use` throws. If OpenCursor itself throws, the object was
  // never complete and the destructor does not run.
  struct TOpened {
    explicit TOpened(TDataQuery& query) : Cursor(*query.ResultTable) {
      Cursor.OnPassword = query.Statement.StatementPasswordCallback();
      Cursor.OpenCursor();
    }
    ~TOpened() {
      try {
        Cursor.CloseCursor();
      } catch (const std::exception&) {  // the failure that led here is the one to tell
      }
    }
    TLocalCursor& Cursor;
  } const opened(*this);
  use(opened.Cursor);
  // Closing here lets a failure to close reach the caller, which the destructor would swallow. The
  // destructor still calls CloseCursor once more afterwards.
  opened.Cursor.CloseCursor();
}

void TDataQuery::ExecuteCreateTable() {
  // Only the name is compared: an existing table is left alone even if its columns differ from
  // those in the statement.
  if (IfNotExists && ResultTable->Directory()->TableExists(Target.TableName, ResultTable->IsInMemory())) return;
  TTableDesign design;
  design.AllowNoPrimaryKey = true;
  design.Properties = NewTableProperties();
  Options.ApplyTo(design.Properties);
  for (const TCreateField& field : CreateFields)
    design.Fields.push_back(MakeFieldDesc(field, static_cast<int>(design.Fields.size()) + 1));
  // The columns must be in the design first, because the key's names are looked up among them.
  if (!CreateIndexes.empty()) design.Primary = MakeIndexDesc(CreateIndexes.front(), design.Fields);
  if (TextIndex) SetTextIndex(design, *TextIndex);
  design.LastAutoInc = LastAutoInc;
  ResultTable->CreateTable(design, false);
}

void TDataQuery::ExecuteCreateIndex() {
  WithTable([&](TLocalCursor& table) {
    TFields fields = FieldsOf(table);
    // The definition is built before the test for an existing index, so an unknown column raises
    // even with IF NOT EXISTS. The test then uses the name as cut to MaxFieldName.
    const TIndexDesc index = MakeIndexDesc(CreateIndexes.front(), fields);
    if (!IfNotExists || !table.IndexExists(index.Name)) table.AddIndex(index);
  });
}

void TDataQuery::ExecuteAlterTable() {
  TTableDesign design;
  // Only the design is taken out of the open table; it is closed again before the restructuring
  // below.
  WithTable([&](TLocalCursor& table) { design = DesignOf(table); });
  Options.ApplyTo(design.Properties);
  int last_number = 0;
  for (const TFieldDesc& field : design.Fields) last_number = std::max(last_number, field.Number);
  // Columns come before keys and the text index, so that both can name columns that this statement
  // adds or renames.
  for (const TCreateField& column : CreateFields) ApplyColumn(design.Fields, column, last_number);
  ApplyPrimaryKeys(design, CreateIndexes);
  if (TextIndex) SetTextIndex(design, *TextIndex);
  design.LastAutoInc = LastAutoInc;
  design.KeepAllRecords = true;  // a statement has nobody to ask
  // Must be set before the restructuring starts, which is when losses are reported.
  ResultTable->OnDataLost = RefuseLosses;
  ResultTable->CopyRestructureTable(design, NoBackup);
}

void TDataQuery::ExecuteDropTable() {
  if (IfExists && !ResultTable->Directory()->TableExists(Target.TableName, ResultTable->IsInMemory())) return;
  ResultTable->OnPassword = Statement.StatementPasswordCallback();
  ResultTable->DeleteTable();
}

void TDataQuery::ExecuteDropIndex() {
  WithTable([&](TLocalCursor& table) {
    const bool primary = SameText(IndexName, "PRIMARY");
    // For the primary key, "not there" means that the table has only its internal primary index.
    // Without IF EXISTS the request goes straight to DeleteIndex.
    if (IfExists && (primary ? table.HasInternalPrimaryIndex() : !table.IndexExists(IndexName))) return;
    table.DeleteIndex(primary ? "" : IndexName);
  });
}
