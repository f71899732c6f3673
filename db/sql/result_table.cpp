#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "db/sql/stored_values.h"
#include "db/storage/file_list.h"
#include "db/values/collation.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

// A SELECT gives either the cursor of its table, with WHERE as its filter, or a table of its own that every execution
// fills anew. That one lives in memory as long as it is small.

// --- Live results --------------------------------------------------------------------------------------------------

// The index whose order is that of ORDER BY, or begins with it; RecordOrder when there is none. A wrong ORDER BY finds
// none here; ResolveOrderBy says what is wrong.
int TDataQuery::MatchOrderByIndex() const {
  if (!HasOrderBy() || HasJoins() || OrderByFields.size() > MaxKeyFields) return RecordOrder;
  const TLocalCursor& cursor = *FirstSourceTable().Cursor;
  if (LanguageID != cursor.LanguageID() || SortID != cursor.SortID()) return RecordOrder;

  std::vector<const TFieldDesc*> fields;
  for (const TOrderByField& field : OrderByFields) {
    const auto number = static_cast<std::size_t>(field.ColumnNo);
    const TResultField* column = nullptr;
    if (!field.ColumnName.empty())
      column = FindResultColumn(true, field.CorrelationName, field.ColumnName);
    else if (number >= 1 && number <= ResultFields.size())
      column = &ResultFields[number - 1];
    if (!column || column->IsExpression || column->Aggregate != akNone) return RecordOrder;
    fields.push_back(&cursor.GetTableFieldDesc(column->SourceFieldNo));
  }
  const bool descending = std::all_of(OrderByFields.begin(), OrderByFields.end(),
                                      [](const TOrderByField& field) { return field.Descending; });
  const bool has_text =
      std::any_of(fields.begin(), fields.end(), [](const TFieldDesc* field) { return field->Type == eftString; });
  const auto matches = [&](const TIndexDesc& index) {
    if (index.Descending != descending || (has_text && index.CaseInsensitive != OrderNoCase)) return false;
    for (std::size_t i = 0; i < fields.size(); ++i)
      if (index.FieldNumbers[i] != fields[i]->Number || index.FieldDescending[i] != OrderByFields[i].Descending)
        return false;
    return true;
  };
  for (int i = PrimaryIndex; i <= cursor.GetIndexCount(); ++i)
    if (matches(cursor.GetIndexDesc(i))) return i;
  return RecordOrder;
}

bool TDataQuery::HasLostOrder() const { return LiveResult && MatchOrderByIndex() != OrderIndexNumber; }

bool TDataQuery::CanReturnLiveResult() const {
  if (!RequestLive || HasInto() || HasJoins() || HasUnion()) return false;
  if (Distinct || HasGroupBy || HasHaving() || TopCount >= 0) return false;
  if (HasBlobExpression || (HasOrderBy() && !OrderByIndex())) return false;
  if (IsMaster() ? Statement.Queries().size() > 1 : SubQuery && HasExpressions()) return false;
  return !ReadsInsertTarget();
}

// A live result over the table into which an INSERT writes would find the rows that were just added.
bool TDataQuery::ReadsInsertTarget() const {
  const TDataQuery& master = Statement.MasterQuery();
  if (!master.InsertQuery) return false;
  const TSourceTable &source = FirstSourceTable(), &target = master.FirstSourceTable();
  return SameText(source.TableName, target.TableName) &&
         source.OpenDatabase(Statement) == target.OpenDatabase(Statement);
}

// Makes the cursor show the columns of the query in place of those of its table.
void TDataQuery::SetLiveFieldDefs() {
  std::vector<TFieldDesc> fields;
  for (const TResultField& field : ResultFields) {
    TFieldDesc& desc = fields.emplace_back();
    if (field.IsExpression) {
      desc = MakeResultFieldDesc(field);
      desc.Computed = true;
      desc.Expression = field.Expression.get();
      continue;
    }
    desc = ResultCursor->GetTableFieldDesc(field.SourceFieldNo);
    desc.SetOrigin(ResultCursor->GetDatabaseName(), ResultCursor->GetTableName(), desc.Name);
    desc.OriginNumber = desc.Number;
    desc.Name = field.Caption.substr(0, MaxFieldName);
    desc.Number = field.ResultFieldNo;
  }
  ResultCursor->SetFieldDefs(fields);
}

// --- Result tables -------------------------------------------------------------------------------------------------

// A column has the type of its field, without what the table asks of values.
TFieldDesc TDataQuery::MakeResultFieldDesc(const TResultField& field) const {
  TFieldDesc desc;
  if (!field.IsExpression && field.Aggregate == akNone) {
    const TFieldDesc& source = field.SourceTable->Cursor->GetTableFieldDesc(field.SourceFieldNo);
    desc.Description = source.Description;
    desc.Type = source.Type;
    desc.SubType = source.IsAutoInc() ? estNone : source.SubType;
    desc.Size = source.Size;
    desc.Decimals = source.Decimals;
  } else {
    const TColumnType& type = field.Result;
    desc.Type = type.Type;
    desc.SubType = type.SubType;
    desc.Size = static_cast<std::uint8_t>(type.Length());
    if (type.Type == eftBCD) desc.Decimals = type.Scale;
  }
  desc.Name = field.Caption.substr(0, MaxFieldName);
  desc.Number = field.ResultFieldNo;
  SetFieldDataSize(desc);
  SetFieldDataDecimals(desc);
  return desc;
}

// ResultTable becomes the table that the statement names, or one with a name made up for the result.
void TDataQuery::PrepareResultLocation() {
  const bool named = !Target.TableName.empty();
  std::shared_ptr<TLocalDirectory> database;
  if (named)
    database = Target.OpenDatabase(Statement);
  else if (HasInto() || !result_on_disk_)
    database = Statement.Session().OpenDatabase("Memory");
  else
    database = Statement.Session().OpenDatabase("", Statement.Session().GetPrivateDir());
  const bool in_memory = database->GetPath().empty();
  const std::string name = named ? Target.TableName : database->GetTempTableName(in_memory);
  ResultTable.reset(new TLocalCursor(std::move(database)));
  ResultTable->SetTableName(name);
  ResultTable->SetInMemory(in_memory);
  ResultTable->SetExclusive(true);
}

void TDataQuery::CreateResultTable() {
  TTableDesign design;
  design.AllowNoPrimaryKey = true;
  design.Properties = NewTableProperties();
  Options.ApplyTo(design.Properties);
  design.Properties.LanguageID = LanguageID;
  design.Properties.SortID = SortID;
  for (const TResultField& field : ResultFields) {
    TFieldDesc& desc = design.Fields.emplace_back(MakeResultFieldDesc(field));
    // A UNION has room for the longest texts of all its parts.
    for (const TDataQuery* part = UnionQuery; part; part = part->UnionQuery) {
      const std::size_t place = static_cast<std::size_t>(field.ResultFieldNo - 1);
      if (desc.Size > 0) desc.Size = std::max(desc.Size, part->MakeResultFieldDesc(part->ResultFields[place]).Size);
    }
  }
  const auto add_hidden = [&](const std::string& name, EngineFieldType type) {
    TFieldDesc& desc = design.Fields.emplace_back();
    desc.Number = static_cast<int>(design.Fields.size());
    desc.Name = name + std::to_string(desc.Number);
    desc.Type = type;
    desc.Hidden = true;
    return desc.Number;
  };
  for (TResultField& field : ResultFields) {
    if (field.Aggregate != akAvg) continue;
    field.AverageCountField = add_hidden("Sys__Avg__Count", eftInt32);
    if (field.Result.Type == eftDate || field.Result.Type == eftTime)
      field.AverageSumField = add_hidden("Sys__Avg__Sum", eftInt64);
  }

  // Names of columns may begin with anything and differ in an accent alone, those of fields may not.
  const bool named = !Target.TableName.empty();
  const auto is_taken = [&](const TFieldDesc& desc) {
    return std::any_of(std::as_const(design.Fields).data(), &desc, [&](const TFieldDesc& before) {
      return CompareLocaleStrings(LanguageID, SortID, before.Name, true, 0, desc.Name) == 0;
    });
  };
  for (TFieldDesc& desc : design.Fields)
    if (!named && (!IsIdentStartChar(desc.Name[0]) || (LanguageID != 0 && is_taken(desc))))
      desc.Name = "Sys__Column" + std::to_string(desc.Number);

  ResultTable->SetTemporary(!named);
  ResultTable->SetQueryResult(true);
  for (int tries = 10;;) {
    try {
      ResultTable->CreateTable(design, false);
      break;
    } catch (const EEngineError& error) {  // another program was faster with that name
      if (named || error.ErrorCode != ENGINE_TABLEEXISTS || --tries == 0) throw;
      ResultTable->SetTableName(ResultTable->Directory()->GetTempTableName(ResultTable->IsInMemory()));
    }
  }
  never_filled_ = named;
  OpenResultTable();
}

bool TDataQuery::DropFailedResult() {
  // Once only: when the table is closed, others may have it open, or have made another one of its name.
  if (!std::exchange(never_filled_, false)) return false;
  Quietly([&] {  // the failure that led here is the one to tell
    const TLentPassword lent(Statement.Session(), Options.Password.value_or(""));
    if (ResultTable->IsOpen()) {
      Quietly([&] { ResultTable->Table().Rollback(); });  // a transaction would keep the table open
      Quietly([&] { ResultTable->CloseCursor(true); });   // a full disk does not take what is in its caches
    }
    ResultTable->DeleteTable();
  });
  return true;
}

void TDataQuery::OpenResultTable() {
  const TLentPassword lent(Statement.Session(), Options.Password.value_or(""));
  ResultTable->OpenCursor();
  ResultCursor = ResultTable.get();

  // The cursor shows all but the hidden fields, which AVG needs for its sums.
  std::vector<TFieldDesc> fields;
  for (const TResultField& field : ResultFields) {
    TFieldDesc& desc = fields.emplace_back(ResultTable->GetTableFieldDesc(field.ResultFieldNo));
    desc.Name = field.Caption.substr(0, MaxFieldName);
    desc.OriginNumber = desc.Number;
    if (field.IsExpression || field.Aggregate != akNone) continue;
    const TLocalCursor& source = *field.SourceTable->Cursor;
    desc.SetOrigin(source.GetDatabaseName(), source.GetTableName(), source.GetTableFieldDesc(field.SourceFieldNo).Name);
  }
  ResultTable->SetFieldDefs(fields);
  row_values_ = std::make_unique<TExpressionEvaluator>(SourceRowsContext());
}

void TDataQuery::CloseResult(TLocalCursor* cursor) {
  const std::unique_ptr<TLocalCursor> result(cursor);
  const bool goes = result->IsInMemory() && result->IsTemporary();  // files on the disk are deleted as they close
  try {
    result->CloseCursor();
  } catch (const std::exception&) {  // its rows were written when they were complete
  }
  if (!goes) return;
  for (const char* extension : {".DAT", ".IDX", ".BLB"})
    EngineFileList().DeleteFile(result->Directory()->GetPath() + result->GetTableName() + extension, true);
}

// A result that outgrows the memory goes on in a file, with the rows that it has. When that fails, it stays where it
// was, so that the statement can run again.
void TDataQuery::MoveResultToDisk() {
  auto rows = std::move(ResultTable);
  result_on_disk_ = true;
  try {
    PrepareResultLocation();
    CreateResultTable();
    std::vector<std::uint8_t> row = RecordOf(*rows), record = RecordOf(*ResultTable);
    rows->Refresh();
    rows->SetToBegin();
    while (rows->GetNextRecord(row.data()) == ENGINE_NONE) {
      CopyResultRow(*rows, row.data(), record.data());
      for (int i = GetColumnCount() + 1; i <= rows->GetTableFieldCount(); ++i) {  // the hidden fields of AVG
        TValueBuffer value{};
        const bool has_value = rows->GetTableFieldValue(i, row.data(), value.data());
        ResultTable->SetTableFieldValue(i, record.data(), has_value ? value.data() : nullptr);
      }
      ResultTable->AppendRecord(record.data(), false);
    }
  } catch (...) {
    ResultTable = std::move(rows);
    ResultCursor = ResultTable.get();
    result_on_disk_ = false;
    throw;
  }
}

// --- Computed columns ----------------------------------------------------------------------------------------------

// The BLOBs of plain columns, too: CopySourceColumns leaves them out, and an expression reads them whole.
void TDataQuery::ComputeResultExpressions(std::uint8_t* record) {
  for (const TResultField& field : ResultFields) {
    const bool is_blob = field.Source.Type == eftBlob && field.Aggregate == akNone;
    if (!field.IsExpression && !is_blob) continue;
    const TExpValue value = row_values_->Evaluate(*field.Expression, nullptr);
    if (is_blob) {
      if (!value.Text.empty()) PutResultBlob(field.ResultFieldNo, record, value.Text);
      continue;
    }
    TValueBuffer stored;
    const bool has_value = !value.IsNull && (field.Aggregate == akCount || StoreValueAs(field.Source, value, stored));
    PutResultValue(field, record, has_value ? stored.data() : nullptr);
  }
}
