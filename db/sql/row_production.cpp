/*
 * Turns the joined rows of a SELECT into its result table, appends the other parts of a UNION and
 * applies the limits on the number of rows. Aggregates pass through three steps: PutResultValue
 * stores the value of a single row in a form that can be added up, AccumulateRow merges one record
 * into another, and FinishGroup completes the averages. The steps share ResultTable, its size so
 * far and the flag for the first aggregate row. A limit of -1 means all rows, and MaxRowCount is
 * applied only when no later step can drop or reorder rows.
 */
#include <cmath>

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "db/sql/query_progress.h"
#include "db/sql/stored_values.h"
#include "db/values/value_text.h"

// The joined rows become records of the result table, and what DISTINCT, GROUP BY, ORDER BY and TOP want is left to its
// sort: records of one group are merged into the first of them.

namespace {

// In bytes: 64 * 1048576 = 67108864.
constexpr std::int64_t MostInMemory = 64 << 20;

// A negative number is no limit, so Lower(-1, 5) and Lower(5, -1) are both 5. 0 is a real limit
// and wins over any other.
int Lower(int limit, int other) { return limit < 0 || (other >= 0 && other < limit) ? other : limit; }

}  // namespace

// --- Rows ----------------------------------------------------------------------------------------------------------

// How many rows this SELECT gives, without the other parts of its UNION. -1: all.
int TDataQuery::RowLimit() const {
  // ORDER BY sorts the rows of all parts together, so none may be cut from one part beforehand.
  if (HasUnion() && HasOrderBy()) return -1;
  // Without ALL, rows may still fall away as duplicates of another part, so MaxRowCount has to
  // wait for RemoveUnionDuplicates.
  return HasUnion() && !UnionAll ? TopCount : Lower(TopCount, MaxRowCount);
}

void TDataQuery::ProduceRows() {
  const int limit = RowLimit();
  if (limit == 0) return TQueryProgress(*this, 0).End();
  const bool sorts = Distinct || HasGroupBy, sorted_later = HasOrderBy() && !OrderBySatisfied;
  std::vector<std::uint8_t> record = RecordOf(*ResultTable);
  int count = 0;
  WalkJoinedRows([&] {
    FillResultRecord(record.data());
    AppendResultRecord(record.data());
    // Rows are counted only if no sort follows, since a sort must see all of them to keep the
    // right ones. With a limit of -1 the count never matches and the walk runs to its end.
    return !sorts && !sorted_later && ++count == limit ? wkStop : wkNext;
  });
  if (!sorts) return;

  TRecordSort sort;
  // Cutting now would choose rows before ORDER BY has ranked them; SortForOrderBy applies the
  // limit instead.
  sort.Limit = sorted_later ? -1 : limit;
  if (Distinct) {
    sort.Distinct = true;
    return SortResult(AllResultFields(), sort);
  }
  std::vector<TFieldDesc> fields;
  for (const TGroupByField& field : GroupByFields) fields.push_back(ResultTable->GetTableFieldDesc(field.ColumnNo));
  // Has to be set before the sort starts to merge, or a running sum would go on from an earlier
  // run.
  first_aggregate_row_ = true;
  sort.Aggregate = [this](bool first, const std::uint8_t* source, std::uint8_t* target) {
    AccumulateRow(first, source, target);
  };
  sort.Finalize = [this](std::uint8_t* record) { FinishGroup(record); };
  if (HasHaving()) sort.Having = [this](const std::uint8_t* record) { return EvaluateHaving(record); };
  SortResult(fields, sort);
}

// Aggregates without GROUP BY need no sort: the first row is filled straight into the accumulator
// and the others are merged into it. One record comes out even if no row was found, unless the
// limit is 0.
void TDataQuery::ProduceSingleGroup() {
  std::vector<std::uint8_t> group = RecordOf(*ResultTable);
  if (CountStarOnly) {
    std::int32_t count = FirstSourceTable().Cursor->GetRecordCount();
    ResultTable->SetTableFieldValue(1, group.data(), &count);
    TQueryProgress(*this, 0).End();
  } else {
    std::vector<std::uint8_t> row = group;
    bool any = false;
    first_aggregate_row_ = true;
    WalkJoinedRows([&] {
      FillResultRecord(any ? row.data() : group.data());
      // For the first row both arguments are the same buffer. Nothing is added twice, since that
      // call only turns a NULL count into 0.
      any ? AccumulateRow(false, row.data(), group.data()) : AccumulateRow(true, group.data(), group.data());
      any = true;
      return wkNext;
    });
    if (any) FinishGroup(group.data());
  }
  if (RowLimit() != 0) AppendResultRecord(group.data());
}

void TDataQuery::FillResultRecord(std::uint8_t* record) {
  ResultTable->ClearRecordBuffer(record);
  CopySourceColumns(record);
  ComputeResultExpressions(record);
}

void TDataQuery::CopySourceColumns(std::uint8_t* record) {
  TValueBuffer value;
  value.fill(0);
  for (const TResultField& field : ResultFields) {
    // An aggregate over a blob column is not skipped: COUNT needs only to know whether there is a
    // value.
    if (field.IsExpression || (field.Source.Type == eftBlob && field.Aggregate == akNone)) continue;
    const TSourceTable& table = *field.SourceTable;
    // CountAll is asked first, so the row counts even where the table is at its end; other columns
    // of such a table become NULL.
    const bool has_value =
        field.CountAll || (!table.AtEnd && table.Cursor->GetTableFieldValue(field.SourceFieldNo,
                                                                            table.RecordBuffer.data(), value.data()));
    PutResultValue(field, record, has_value ? value.data() : nullptr);
  }
}

// Changes `value` in place. NULL is stored as it is, so that AccumulateRow can pass over it.
void TDataQuery::PutResultValue(const TResultField& field, std::uint8_t* record, void* value) {
  if (value && field.Aggregate != akNone) PrepareAggregateValue(field.Aggregate, field.Source.Type, value);
  ResultTable->SetTableFieldValue(field.ResultFieldNo, record, value);
  if (!value || field.Aggregate != akAvg) return;
  constexpr std::int32_t one = 1;
  ResultTable->SetTableFieldValue(field.AverageCountField, record, &one);
  if (field.AverageSumField == 0) return;
  // The sum has 64 bits because two values of 2000000000 already exceed 32.
  const std::int64_t sum = Load<std::int32_t>(value);
  ResultTable->SetTableFieldValue(field.AverageSumField, record, &sum);
}

void TDataQuery::PutResultBlob(int field_no, std::uint8_t* record, std::string_view contents) {
  WriteBlob(*ResultTable, field_no, record, contents);
  result_size_ += static_cast<std::int64_t>(contents.size());
}

void TDataQuery::AppendResultRecord(std::uint8_t* record) {
  ResultTable->AppendRecord(record, false);
  result_size_ += ResultTable->GetRecordBufferSize();
  if (result_size_ > MostInMemory && !result_on_disk_ && !HasInto()) MoveResultToDisk();
}

// --- Aggregates ----------------------------------------------------------------------------------------------------

void PrepareAggregateValue(TAggregateKind kind, EngineFieldType type, void* value) {
  const auto load = [&]() -> std::int64_t {
    switch (type) {
      case eftInt16: return Load<std::int16_t>(value);
      case eftWord: return Load<std::uint16_t>(value);
      case eftInt32: return Load<std::int32_t>(value);
      default: return Load<std::int64_t>(value);
    }
  };
  const bool integer = type == eftInt16 || type == eftWord || type == eftInt32 || type == eftInt64;
  if (kind == akCount) {
    Store<std::int32_t>(value, 1);
  } else if (integer && kind == akAvg) {
    Store<double>(value, static_cast<double>(load()));
  } else if (integer && (kind == akSum || kind == akRunSum) && type != eftInt64) {
    // Sums get the next wider type, as 30000 + 30000 does not fit in 16 bits. The number is read
    // first because the result goes into the same buffer.
    const std::int64_t number = load();
    type == eftInt32 ? Store<std::int64_t>(value, number)
                     : Store<std::int32_t>(value, static_cast<std::int32_t>(number));
  }
}

// `first`: the accumulator opens a group, and `row` is that of the group before. A running sum goes on from there.
void TDataQuery::AccumulateRow(bool first, const std::uint8_t* row, std::uint8_t* accumulator) {
  for (const TResultField& field : ResultFields) {
    if (field.Aggregate == akNone) continue;
    TValueBuffer value, total;
    const auto merge = [&](int field_no, TAggregateKind kind, EngineFieldType type) {
      const bool is_null = !ResultTable->GetTableFieldValue(field_no, accumulator, total.data());
      AccumulateAggregate(kind, type, is_null, total.data(), value.data(), field.Result.Scale);
      ResultTable->SetTableFieldValue(field_no, accumulator, total.data());
    };
    // The record that opens a group already holds its own values, so there is nothing to merge.
    // Only a running sum goes further: with rows 3 and 4 in one group and 5 in the next, the first
    // ends at 7 and the second opens with 5 + 7 = 12.
    if (first && (field.Aggregate != akRunSum || first_aggregate_row_)) {
      constexpr std::int32_t none = 0;
      // A NULL in the opening row has left the count NULL, but a group without values counts 0.
      const bool counts_none = field.Aggregate == akCount &&
                               !ResultTable->GetTableFieldValue(field.ResultFieldNo, accumulator, total.data());
      if (counts_none) ResultTable->SetTableFieldValue(field.ResultFieldNo, accumulator, &none);
      continue;
    }
    // NULL changes neither sum nor count, so the average of 4, NULL and 8 is 12 / 2 = 6.
    if (!ResultTable->GetTableFieldValue(field.ResultFieldNo, row, value.data())) continue;
    const int sum_field = field.AverageSumField != 0 ? field.AverageSumField : field.ResultFieldNo;
    merge(sum_field, field.Aggregate, field.Result.Type);
    if (field.Aggregate == akAvg) merge(field.AverageCountField, akCount, eftInt32);
  }
  first_aggregate_row_ = false;
}

// Completes the averages. A sum of floats that has become too large is stored as NULL.
void TDataQuery::FinishGroup(std::uint8_t* record) {
  for (const TResultField& field : ResultFields) {
    // Comes before the check below, so that a float average of an infinite sum becomes NULL too.
    if (field.Aggregate == akAvg) FinishAverage(field, record);
    double total = 0;
    if (field.Aggregate != akNone && field.Result.Type == eftFloat &&
        ResultTable->GetTableFieldValue(field.ResultFieldNo, record, &total) && !std::isfinite(total))
      ResultTable->SetTableFieldValue(field.ResultFieldNo, record, nullptr);
  }
}

void TDataQuery::FinishAverage(const TResultField& field, std::uint8_t* record) {
  TValueBuffer sum{};
  std::int32_t count = 0;
  const int sum_field = field.AverageSumField != 0 ? field.AverageSumField : field.ResultFieldNo;
  ResultTable->GetTableFieldValue(sum_field, record, sum.data());
  // The count is NULL if the group had no value; the average is then 0 and nothing is divided.
  const bool any = ResultTable->GetTableFieldValue(field.AverageCountField, record, &count);
  const auto average = [&](std::int64_t total) {
    // llround takes halves away from zero: 7 / 2 gives 4 and -7 / 2 gives -4.
    return any ? std::llround(static_cast<long double>(total) / count) : 0;
  };
  if (field.AverageSumField != 0)
    Store<std::int32_t>(sum.data(), static_cast<std::int32_t>(average(Load<std::int64_t>(sum.data()))));
  else if (field.Result.Type == eftBCD)
    CurrencyToBCD(field.Result.Scale, sum.data(), TCurrency::OfUnits(average(BCDToCurrency(sum.data()).Units())));
  else
    Store<double>(sum.data(), any ? Load<double>(sum.data()) / count : 0);
  ResultTable->SetTableFieldValue(field.ResultFieldNo, record, sum.data());
}

// --- Order ---------------------------------------------------------------------------------------------------------

std::vector<TFieldDesc> TDataQuery::AllResultFields() const {
  // The count and sum fields kept for averages are left out, so that they do not keep equal rows
  // apart.
  std::vector<TFieldDesc> fields;
  for (const TResultField& field : ResultFields) fields.push_back(ResultTable->GetTableFieldDesc(field.ResultFieldNo));
  return fields;
}

void TDataQuery::SortResult(const std::vector<TFieldDesc>& fields, TRecordSort how) {
  if (how.Limit == 0) return ResultTable->EmptyTable();
  how.Fields = fields;
  ResultTable->SortRecords(how);
}

void TDataQuery::SortForOrderBy() {
  if (!HasOrderBy() || OrderBySatisfied) return;
  std::vector<TFieldDesc> fields;
  for (const TOrderByField& field : OrderByFields)
    fields.emplace_back(ResultTable->GetTableFieldDesc(field.ColumnNo)).SortDescending = field.Descending;
  TRecordSort sort;
  sort.CaseInsensitive = OrderNoCase;
  // The rows of all UNION parts are in the table by now, so TOP 10 with a MaxRowCount of 5 can be
  // cut to 5.
  sort.Limit = Lower(TopCount, MaxRowCount);
  SortResult(fields, sort);
}

// --- UNION ---------------------------------------------------------------------------------------------------------

// Appends the rows of UnionQuery, which has those of the parts behind it already.
void TDataQuery::AppendUnionParts() {
  TLocalCursor& part = *UnionQuery->ResultCursor;
  std::vector<std::uint8_t> row = RecordOf(part), record = RecordOf(*ResultTable);
  const bool limited = UnionAll && !HasOrderBy() && MaxRowCount >= 0;
  part.SetToBegin();
  // With a MaxRowCount of 10 and 7 rows present, 3 more are taken. RowLimit has kept the rows so
  // far within MaxRowCount, so a limited room does not start below 0; -1 only moves away from 0
  // and is no limit.
  for (int room = limited ? MaxRowCount - ResultTable->GetTableRecordCount() : -1; room != 0; --room) {
    if (part.GetNextRecord(row.data()) != ENGINE_NONE) break;
    CopyResultRow(part, row.data(), record.data());
    AppendResultRecord(record.data());
  }
  if (!UnionAll) RemoveUnionDuplicates();
}

// Makes a record of this result of one that has the same columns.
void TDataQuery::CopyResultRow(TLocalCursor& from, std::uint8_t* row, std::uint8_t* record) {
  ResultTable->ClearRecordBuffer(record);
  for (int i = 1; i <= GetColumnCount(); ++i) {
    if (from.GetFieldDesc(i).IsBlob()) {
      CopyResultBlob(from, i, row, record);
      continue;
    }
    TValueBuffer value{};
    const bool has_value = from.GetFieldValue(i, row, value.data());
    ResultTable->SetTableFieldValue(i, record, has_value ? value.data() : nullptr);
  }
}

void TDataQuery::CopyResultBlob(TLocalCursor& from, int field_no, std::uint8_t* row, std::uint8_t* record) {
  const std::string& name = from.GetFieldDesc(field_no).Name;
  int size = 0, read = 0;
  from.CheckFieldResult(from.OpenBlob(field_no, row, {}, size), name);
  std::string contents(static_cast<std::size_t>(size), '\0');
  const EngineErrorCode result = from.GetBlob(field_no, row, 0, size, contents.data(), read);
  // Freed before the result is checked, so that a failed read does not leave the blob open.
  from.FreeBlob(field_no, row);
  from.CheckFieldResult(result, name);
  // An empty blob is not written; its field stays as ClearRecordBuffer left it.
  if (size > 0) PutResultBlob(field_no, record, contents);
}

void TDataQuery::RemoveUnionDuplicates() {
  TRecordSort sort;
  sort.Distinct = true;
  // The limit counts rows after the duplicates are gone; with ORDER BY it is left to
  // SortForOrderBy.
  sort.Limit = HasOrderBy() ? -1 : MaxRowCount;
  SortResult(AllResultFields(), sort);
}
