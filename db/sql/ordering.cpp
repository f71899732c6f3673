#include <algorithm>

#include "db/sql/data_query.h"
#include "db/values/engine_error.h"

// ORDER BY and GROUP BY name columns of the result, which the sorts then know by their numbers.

namespace {

constexpr std::size_t MaxSortColumns = 1024;

void CheckCount(std::size_t count, const std::string& clause) {
  if (count > MaxSortColumns)
    RaiseSQLError("Maximum number of columns (" + std::to_string(MaxSortColumns) + ") in " + clause +
                  " clause exceeded");
}

[[noreturn]] void FailNumber(int number, const std::string& clause) {
  RaiseSQLError("Invalid column number '" + std::to_string(number) + "' specified in " + clause + " clause");
}

[[noreturn]] void FailBlob(const TResultField& column, const std::string& clause) {
  const std::string& name = column.IsExpression ? column.Caption : column.ColumnName;
  RaiseSQLError("Invalid BLOB column '" + name + "' specified in " + clause + " clause");
}

// A column that the clause names is never found inside an aggregate, which goes by its caption.
TResultField& Resolve(TDataQuery& query, TGroupByField& field, const char* clause) {
  if (field.ColumnNo == 0 && !field.ColumnName.empty()) {
    const TResultField* const column = query.FindResultColumn(false, field.CorrelationName, field.ColumnName);
    if (!column)
      RaiseSQLError("Invalid column name '" + field.ColumnName + "' or table correlation name '" +
                    field.CorrelationName + "' specified in " + clause + " clause");
    field.ColumnNo = column->ResultFieldNo;
  }
  if (field.ColumnNo < 1 || field.ColumnNo > query.GetColumnCount()) FailNumber(field.ColumnNo, clause);
  return query.ResultFields[static_cast<std::size_t>(field.ColumnNo - 1)];
}

}  // namespace

void TDataQuery::ResolveOrderBy() {
  CheckCount(OrderByFields.size(), "ORDER BY");
  for (TOrderByField& field : OrderByFields) {
    const TResultField& column = Resolve(*this, field, "ORDER BY");
    if (column.Result.Type != eftBlob) continue;
    field.ColumnName.empty() ? FailNumber(field.ColumnNo, "ORDER BY") : FailBlob(column, "ORDER BY");
  }
}

void TDataQuery::ResolveGroupBy() {
  CheckCount(GroupByFields.size(), "GROUP BY");
  for (TGroupByField& field : GroupByFields) {
    const TResultField& column = Resolve(*this, field, "GROUP BY");
    if (column.Source.Type == eftBlob) FailBlob(column, "GROUP BY");
  }
}

void TDataQuery::CheckDistinctColumns() const {
  CheckCount(ResultFields.size(), "DISTINCT");
  for (const TResultField& column : ResultFields)
    if (column.Source.Type == eftBlob) FailBlob(column, "DISTINCT");
}

// The sort for GROUP BY or DISTINCT goes by its columns in order, all ascending.
bool TDataQuery::OrderMatchesGrouping() const {
  if (OrderNoCase || (!HasGroupBy && !Distinct)) return false;
  const std::size_t count = HasGroupBy ? GroupByFields.size() : ResultFields.size();
  if (OrderByFields.size() != count) return false;
  for (std::size_t i = 0; i < count; ++i) {
    const int column = HasGroupBy ? GroupByFields[i].ColumnNo : ResultFields[i].ResultFieldNo;
    if (OrderByFields[i].ColumnNo != column || OrderByFields[i].Descending) return false;
  }
  return true;
}
