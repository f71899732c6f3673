#include <algorithm>
#include <exception>

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "db/sql/query_progress.h"
#include "db/sql/stored_values.h"

namespace {

// The transaction of a statement that changes many rows. It commits now and then, so that a long statement does not
// fill the memory; within a transaction of the caller it does so only when COMMIT INTERVAL asks for it. What is not
// committed when it ends is rolled back.
class TChangeTransaction {
 public:
  explicit TChangeTransaction(TDataQuery& query)
      : query_(query), target_(*query.FirstSourceTable().Cursor), database_(*target_.Directory()) {
    const bool own = !database_.InTransaction();
    if (!own && query.CommitInterval && query.Statement.OnTransaction) query.Statement.OnTransaction();
    if (own || query.CommitInterval) interval_ = std::max(1, query.CommitInterval.value_or(UsualInterval()));
    if (own) database_.StartTransaction();
    open_ = own;
  }
  ~TChangeTransaction() {
    if (!open_) return;
    try {
      database_.Rollback();
    } catch (const std::exception&) {  // the failure that led here is the one to tell
    }
  }
  TChangeTransaction(const TChangeTransaction&) = delete;
  TChangeTransaction& operator=(const TChangeTransaction&) = delete;

  void RowChanged() {
    ++query_.RowsAffected;
    if (interval_ == 0 || query_.RowsAffected % interval_ != 0) return;
    database_.Commit(false, query_.CommitFlush);
    target_.StoreChangeCounts();  // so the cursor keeps its place among the rows
  }

  void Commit() {
    if (open_) database_.Commit(true, query_.CommitFlush);
    open_ = false;
  }

 private:
  int UsualInterval() const {
    const TStorageSettings& settings = database_.Settings();
    return std::min(2 * settings.MaxTableDataBufferSize / target_.GetRecordBufferSize(),
                    settings.MaxTableDataBufferCount);
  }

  TDataQuery& query_;
  TLocalCursor& target_;
  TLocalDirectory& database_;
  int interval_ = 0;  // 0: never
  bool open_ = false;
};

}  // namespace

// --- Values --------------------------------------------------------------------------------------------------------

// Computes UpdateValues from `source` and puts them into a record of the target.
void TDataQuery::WriteTargetValues(TExpressionEvaluator& evaluator, const void* source, std::uint8_t* record) {
  TLocalCursor& target = *FirstSourceTable().Cursor;
  for (std::size_t i = 0; i < UpdateFields.size(); ++i) {
    const TUpdateField& field = UpdateFields[i];
    const TExpValue value = evaluator.Evaluate(*UpdateValues[i].Expression, source);
    TValueBuffer stored;
    const bool is_blob = field.Type.Type == eftBlob;
    if (is_blob && (value.IsNull || IsSized(value.Type) || value.Type == eftBlob)) {
      WriteBlob(target, field.FieldNo, record, value.IsNull ? std::string_view() : value.Text);
    } else if (value.IsNull) {
      target.SetTableFieldValue(field.FieldNo, record, nullptr);
    } else if (!is_blob && StoreValueAs(field.Type, value, stored)) {
      target.SetTableFieldValue(field.FieldNo, record, stored.data());
    } else {
      const bool has_text = StoreValueAs({.Type = eftString, .Size = MaxFieldSize + 1}, value, stored);
      RaiseSQLError("Type mismatch between column " + field.ColumnName + " and constant value " +
                    (has_text ? reinterpret_cast<const char*>(stored.data()) : UpdateValues[i].Text) + " in " +
                    std::string(KindName(Kind)) + " statement");
    }
  }
}

// --- INSERT --------------------------------------------------------------------------------------------------------

void TDataQuery::InsertRecord(TExpressionEvaluator& evaluator, const void* source) {
  TSourceTable& table = FirstSourceTable();
  TLocalCursor& target = *table.Cursor;
  std::uint8_t* const record = table.RecordBuffer.data();
  target.InitDefaults(record);
  try {
    WriteTargetValues(evaluator, source, record);
    target.AppendRecord(record, false);
  } catch (...) {
    target.FreeRecordBlobs(record);
    throw;
  }
}

void TDataQuery::InsertValues() {
  FirstSourceTable().Cursor->SetSuppressAutoInc(NoAutoInc);
  TExpressionEvaluator evaluator(ConstantContext());
  InsertRecord(evaluator, nullptr);
  RowsAffected = 1;
}

void TDataQuery::InsertFromQuery() {
  TLocalCursor& source = *InsertQuery->ResultCursor;
  FirstSourceTable().Cursor->SetSuppressAutoInc(NoAutoInc);
  TExpressionEvaluator evaluator(source.ExpressionContext());
  std::vector<std::uint8_t> row = RecordOf(source);
  TQueryProgress progress(*this, source.GetRecordCount());
  TChangeTransaction transaction(*this);
  source.SetToBegin();
  while (source.GetNextRecord(row.data()) == ENGINE_NONE && progress.Next()) {
    InsertRecord(evaluator, row.data());
    transaction.RowChanged();
  }
  transaction.Commit();
  progress.End();
}

// --- UPDATE and DELETE ---------------------------------------------------------------------------------------------

// The values are written one after the other: in SET A = B, C = A the second one is the new A.
void TDataQuery::UpdateRows() {
  TSourceTable& table = FirstSourceTable();
  TLocalCursor& target = *table.Cursor;
  target.SetSuppressAutoInc(NoAutoInc);
  TExpressionEvaluator evaluator(SourceRowsContext());
  TChangeTransaction transaction(*this);
  int last_record = 0;
  WalkJoinedRows([&] {
    std::uint8_t* const record = table.RecordBuffer.data();
    target.CheckResult(target.GetCurrentRecord(record, true));
    try {
      WriteTargetValues(evaluator, nullptr, record);
      target.ModifyRecord(record, true, false);
    } catch (...) {
      target.FreeRecordBlobs(record);
      target.CancelRecord();
      throw;
    }
    target.GetCurrentRecord(record, false);
    const int number = target.GetPhysicalRecordNumber();
    if (number != last_record) transaction.RowChanged();  // a join may come to a record several times
    last_record = number;
    return wkNext;
  });
  transaction.Commit();
}

void TDataQuery::DeleteRows() {
  TSourceTable& table = FirstSourceTable();
  TChangeTransaction transaction(*this);
  WalkJoinedRows([&] {
    table.Cursor->DeleteRecord(table.RecordBuffer.data(), false);
    transaction.RowChanged();
    return wkDeleted;
  });
  transaction.Commit();
}
