#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "db/cursor/cursor_testing.h"
#include "db/expression/expression_testing.h"
#include "db/sql/local_statement.h"

// Prepares queries up to their plan and walks through the joined rows, without a result table.
class TPlanningTest : public TCursorTest {
 protected:
  TLocalStatement statement{database};

  // A table with an int32 Key, which is its primary key, other int32 fields and a text field Name of 20 characters.
  // 0 in a row stands for NULL.
  void CreateTable(const std::string& name, const std::vector<const char*>& numbers,
                   const std::vector<std::vector<int>>& rows, std::vector<TIndexDesc> indexes = {}) {
    std::vector<TFieldDesc> fields = {Field("Key", eftInt32)};
    for (const char* number : numbers) fields.push_back(Field(number, eftInt32));
    fields.push_back(Field("Name", eftString, 20));
    Create(Define(std::move(fields), Index("", {1}), std::move(indexes)), name);
    const auto cursor = Open(name);
    for (const std::vector<int>& values : rows) {
      TTestRow row(*cursor);
      row.Set("Key", values[0]).Set("Name", name + std::to_string(values[0]));
      for (std::size_t i = 0; i < numbers.size(); ++i)
        if (values[i + 1] != 0) row.Set(numbers[i], values[i + 1]);
      cursor->AppendRecord(row.Data(), true);
    }
  }

  TDataQuery& Plan(std::string_view sql) {
    statement.SetText(sql);
    statement.ParseStatement();
    for (auto query = statement.Queries().rbegin(); query != statement.Queries().rend(); ++query) {
      (*query)->OpenSourceTables();
      if ((*query)->Kind == skSelect) (*query)->BuildResultColumns();
      (*query)->AllocateRecordBuffers();
      (*query)->PlanJoins();
    }
    return statement.MasterQuery();
  }

  // "A, inner B on (= A.Key B.A), left C on ...": the tables as they are visited, those below others in parentheses.
  static std::string ShowTree(const TSourceTable& table) {
    std::string text = table.CorrelationName;
    if (table.Joins.empty()) return text;
    text += "(";
    for (const TJoin& join : table.Joins) {
      if (text.back() != '(') text += ", ";
      if (join.Kind != jkLink) text += join.Kind == jkInner ? "inner " : "left ";
      text += ShowTree(*join.Target);
      if (join.Condition) text += " on " + Show(*join.Condition);
    }
    return text + ")";
  }
  static std::string ShowPlan(const TDataQuery& query) {
    std::string text = ShowTree(query.FirstSourceTable());
    if (query.WhereCondition) text += " where " + Show(*query.WhereCondition);
    if (query.RowCondition) text += " rows " + Show(*query.RowCondition);
    return text;
  }

  static void Start(TDataQuery& query) {
    query.StartReading();
    query.ApplyWhere();
  }

  // The select list of each row, sorted: "1 B4 NULL".
  static std::vector<std::string> Rows(TDataQuery& query) {
    Start(query);
    TExpressionEvaluator evaluator(query.SourceRowsContext());
    std::vector<std::string> rows;
    for (bool found = query.FirstJoinedRow(); found; found = query.NextJoinedRow()) {
      if (!query.EvaluateRowCondition() || !query.EvaluateJoinedRowCondition()) continue;
      std::string& row = rows.emplace_back();
      for (const TResultField& field : query.ResultFields) {
        const TExpValue value = evaluator.Evaluate(*field.Expression, nullptr);
        row += (row.empty() ? "" : " ") + (value.IsText() && !value.IsNull ? std::string(value.Text) : Show(value));
      }
    }
    std::sort(rows.begin(), rows.end());
    return rows;
  }
  std::vector<std::string> RowsOf(std::string_view sql) { return Rows(Plan(sql)); }
};
