#include <algorithm>

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "db/sql/query_parser.h"
#include "platform/core/clock.h"

void TDataQuery::Parse() { TQueryParser(*this).Parse(); }

bool TDataQuery::IsMaster() const { return this == &Statement.MasterQuery(); }

// --- Preparing -----------------------------------------------------------------------------------------------------

void TDataQuery::Prepare() {
  switch (Kind) {
    case skSelect: return PrepareSelect();
    case skInsert:
    case skUpdate:
    case skDelete:
      OpenSourceTables();
      AllocateRecordBuffers();
      if (Kind != skInsert) PlanJoins();
      if (InsertQuery) TakeSelectValues();
      if (Kind == skDelete) return;
      ResolveTargetColumns(Kind == skInsert);
      CheckTargetValues(false);
      return OpenAutoIncTables();
    case skCreateTable:
    case skAlterTable:
    case skDropTable:
    case skCreateIndex:
    case skDropIndex: return PrepareResultLocation();
    default: return;
  }
}

void TDataQuery::PrepareSelect() {
  if (HasGroupBy) Distinct = false;  // groups differ anyway
  OpenSourceTables();
  BuildResultColumns();
  OpenAutoIncTables();
  if (!HasGroupBy) {
    if (HasHaving()) RaiseSQLError("A GROUP BY clause must exist in order to use the HAVING clause");
    SingleGroup = HasGroupBy = AllColumnsAggregate();
    CountStarOnly = IsSingleTableCountStar();
  }
  if (RequestLive) OrderIndexNumber = MatchOrderByIndex();
  LiveResult = CanReturnLiveResult();
  if (LiveResult) return PrepareLiveResult();

  AllocateRecordBuffers();
  PlanJoins();
  if (HasHaving()) {
    CheckHavingCondition();
    ReplaceHavingAggregates();
  }
  if (HasOrderBy()) ResolveOrderBy();
  if (HasGroupBy)
    ResolveGroupBy();
  else if (Distinct)
    CheckDistinctColumns();
  OrderBySatisfied = !HasUnion() && OrderMatchesGrouping();
  PrepareResultLocation();
  CreateResultTable();
}

void TDataQuery::PrepareLiveResult() {
  ResultCursor = FirstSourceTable().Cursor.get();
  if (!SubQuery && !IsUnionPart()) ResultCursor->SetQueryResult(true);
  SetLiveFieldDefs();
  ResultCursor->SwitchToIndex(OrderIndexNumber);
}

// --- Executing -----------------------------------------------------------------------------------------------------

TLocalCursor* TDataQuery::Execute() {
  const std::int64_t start = TickCount();
  const std::shared_ptr<TLocalDirectory>& database = Statement.Database();
  const auto check_transaction = [&](bool wanted) {
    if (Statement.OnTransaction) Statement.OnTransaction();
    if (database->InTransaction() == wanted) return;
    RaiseTableError(ENGINE_SQLPARSE, {}, database->GetName(), {}, {},
                    std::string("Transaction ") + (wanted ? "not" : "already") + " in progress for database '" +
                        database->GetName() + "'");
  };
  RowsAffected = 0;
  switch (Kind) {
    case skSelect: ExecuteSelect(); break;
    case skInsert:
      CheckTargetValues(true);
      OpenAutoIncTables();
      RefreshAutoIncTables();
      InsertQuery ? InsertFromQuery() : InsertValues();
      break;
    case skUpdate:
      CheckTargetValues(true);
      StartReading();
      ApplyWhere();
      UpdateRows();
      break;
    case skDelete:
      StartReading();
      ApplyWhere();
      DeleteRows();
      break;
    case skCreateTable: ExecuteCreateTable(); break;
    case skAlterTable: ExecuteAlterTable(); break;
    case skDropTable: ExecuteDropTable(); break;
    case skCreateIndex: ExecuteCreateIndex(); break;
    case skDropIndex: ExecuteDropIndex(); break;
    case skStartTransaction:
      check_transaction(false);
      database->StartTransaction();
      break;
    case skRollback:
      check_transaction(true);
      database->Rollback();
      break;
    case skCommit:
      check_transaction(true);
      database->Commit(true, CommitFlush);
      break;
    case skNone: break;
  }
  ExecutionTime = static_cast<double>(std::max<std::int64_t>(TickCount() - start, 0)) / 1000;
  return Kind == skSelect ? ResultCursor : nullptr;
}

void TDataQuery::ExecuteSelect() {
  if (LiveResult) {
    StartReading();
    ApplyWhere();
    ResultCursor->SetToBegin();
  } else {
    FillResult();
  }
  // A UNION counts the rows of all its parts, also those that are equal.
  RowsAffected = HasUnion() ? RowsAffected + UnionQuery->RowsAffected : ResultCursor->GetRecordCount();
  if (SubQuery && Statement.MasterQuery().InsertQuery != this) ReadValues();  // an UPDATE could change them later
}

void TDataQuery::FillResult() {
  struct TLocked {
    explicit TLocked(TDataQuery& q) : Query(q) {
      if (Query.WithLocks) Query.LockSourceTables();
    }
    ~TLocked() {
      if (Query.WithLocks) Query.UnlockSourceTables();
    }
    TDataQuery& Query;
  };
  StartReading();
  {
    const TLocked locked(*this);
    ResultCursor->EmptyTable();  // first, because a run that has failed may have left records that cannot be read
    ResultCursor->DropFilter(nullptr);  // whoever read the last result may have set some
    result_size_ = 0;
    ApplyWhere();
    SingleGroup ? ProduceSingleGroup() : ProduceRows();
    RowsAffected = ResultCursor->GetTableRecordCount();
    if (HasUnion()) AppendUnionParts();
  }
  SortForOrderBy();
  ResultCursor->Refresh();
  ResultCursor->SetToBegin();
  if (!ResultCursor->IsTemporary())
    ResultCursor->FlushBuffers(true, {.DataHeader = true, .IndexHeader = true, .BlobHeader = true});
  never_filled_ = false;
}
