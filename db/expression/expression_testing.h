/*
 * Gives tests of expressions a table of one record held in memory and short ways from text to a
 * typed tree and back to text. ParseText builds a tree, CheckExpressionTypes types it with the
 * check that TTestTable makes, an evaluation reads values through the table's context, and the two
 * Show functions print a value or a tree for comparison. Check and context hold lambdas that point
 * at the table, so it must outlive them and stay where it is. Each evaluation adds the columns it
 * asked for to Read, and nothing here empties it between two evaluations.
 */
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "db/expression/expression_evaluation.h"
#include "db/expression/expression_parser.h"
#include "db/expression/expression_types.h"
#include "db/values/engine_error.h"
#include "db/values/value_text.h"
#include "platform/core/text.h"

// A table of one record, for tests of expressions.
struct TTestColumn {
  // Find looks a node's ColumnName up by this.
  std::string Name;
  TExpValue Value;
  // Zero lets Check take the fixed size of the type instead. Name has 21, which is 20 characters
  // and the zero.
  int Size = 0;  // of texts and bytes, with the final zero
};

// An empty text counts as NULL, which is how Nick gets its null. Text is a view, so the characters
// must outlive the value; literals do.
inline TExpValue TextValue(std::string_view text) { return {.Type = eftString, .IsNull = text.empty(), .Text = text}; }
inline TExpValue NumberValue(EngineFieldType type, std::int64_t value) { return {.Type = type, .Integer = value}; }
inline TExpValue FloatValue(double value) { return {.Type = eftFloat, .Float = value}; }

class TTestTable {
 public:
  // The position matters: Check numbers the columns from it, so one inserted in the middle
  // renumbers those behind it. Code gives its length of 4 because a view made from the bare
  // literal would end at the first zero.
  std::vector<TTestColumn> Columns = {
      {"Name", TextValue("Smith"), 21},
      {"City", TextValue("Bern"), 31},
      {"Nick", TextValue(""), 11},
      {"Amount", NumberValue(eftInt32, 7)},
      {"Small", NumberValue(eftInt16, -300)},
      {"Big", NumberValue(eftInt64, 5'000'000'000)},
      {"Units", NumberValue(eftWord, 40000)},
      {"Price", FloatValue(2.5)},
      {"Fee", {.Type = eftFloat, .SubType = estMoney, .Float = 12.5}},
      {"Cost", {.Type = eftBCD, .Scale = 2, .Integer = 12500}},
      {"Active", NumberValue(eftBoolean, 1)},
      {"Born", NumberValue(eftDate, SQLTextToDate("2004-05-09"))},
      {"Start", NumberValue(eftTime, SQLTextToTime("10:30:15"))},
      {"Posted", {.Type = eftTimeStamp, .Float = SQLTextToDateTime("2004-05-09 10:30:15")}},
      {"Notes", {.Type = eftBlob, .SubType = estMemo, .Text = "The horse ran"}},
      {"Photo", {.Type = eftBlob, .Text = "GIF"}},
      {"Code", {.Type = eftBytes, .Text = std::string_view("ab\0\0", 4)}, 4},
      {"NoAmount", NullExpValue(eftInt32)},
      {"NoPrice", NullExpValue(eftFloat)},
      {"NoFlag", NullExpValue(eftBoolean)},
      {"NoDate", NullExpValue(eftDate)},
      {"Number", {.Type = eftInt32, .SubType = estAutoInc, .Integer = 3}}};
  std::vector<std::string> Read;  // the columns that an evaluation asked for

  // The pointer leads into Columns and is good only until that vector changes.
  const TTestColumn* Find(const TExpToken& node) const {
    for (const TTestColumn& column : Columns)
      if (SameText(column.Name, node.ColumnName)) return &column;
    return nullptr;
  }

  TExpressionCheck Check(bool wrap = true, bool strings = true) const {
    TExpressionCheck check;
    check.ErrorCode = ENGINE_INVALIDFILTER, check.TableName = "Horses", check.Context = "filter expression";
    check.WrapBooleans = wrap, check.ResolveStrings = strings;
    check.ResolveColumn = [this](TExpToken& node) {
      const TTestColumn* column = Find(node);
      // With false the checker leaves a quoted text a constant, but raises an error for a real
      // column node.
      if (!column) return false;
      // Numbers start at 1: Name is 1 and City is 2.
      node.FieldNo = static_cast<std::uint16_t>(column - Columns.data() + 1);
      node.DataType = column->Value.Type, node.SubType = column->Value.SubType, node.Scale = column->Value.Scale;
      node.DataSize = column->Size ? column->Size : FixedDataSize(column->Value.Type);
      return true;
    };
    return check;
  }

  TExpressionContext Context(std::uint16_t language_id = 0) {
    TExpressionContext context;
    context.LanguageID = language_id;
    // Find's result is used without a test for null, so evaluate only trees whose columns Check
    // resolved.
    context.ColumnValue = [this](const TExpToken& node, const void*, std::pmr::memory_resource&) {
      Read.push_back(node.ColumnName);
      return Find(node)->Value;
    };
    return context;
  }
};

constexpr TParseFlags Everything = pfAggregates | pfAllColumns | pfExtendedPredicates | pfParameters | pfSubSelects;

// The parser comes back before its first token; NextToken must run before ParseExpression, as in
// ParseText.
inline TExpressionParser ParserOf(std::string_view text, TParserOwner* owner = nullptr) {
  TExpressionParser parser(owner);
  parser.ErrorCode = ENGINE_INVALIDFILTER, parser.TableName = "Horses", parser.Context = "filter expression";
  parser.SetText(text);
  return parser;
}

// The tree is not checked yet, so its columns have neither type nor number.
inline TExpTokenPtr ParseText(std::string_view text, TParseFlags flags = pfExtendedPredicates,
                              TParserOwner* owner = nullptr) {
  TExpressionParser parser = ParserOf(text, owner);
  parser.NextToken();
  return parser.ParseExpression(flags);
}

inline TExpTokenPtr ParseChecked(std::string_view text, const TExpressionCheck& check, TParseFlags flags = Everything) {
  TExpTokenPtr tree = ParseText(text, flags);
  // The check works in place and can change the shape: with wrapping on, the lone column Active
  // comes back as a comparison with True.
  CheckExpressionTypes(*tree, check);
  return tree;
}

// The message inside the engine error that `call` raises; "no error" when it raises none.
inline std::string MessageOf(const std::function<void()>& call) {
  // Only engine errors become text; another exception passes through to the test.
  try {
    call();
  } catch (const EEngineError& error) {
    return error.MessageText;
  }
  return "no error";
}

// The value as SQL writes it.
inline std::string Show(const TExpValue& value) {
  // Tested before the type, so that a null of any type prints alike.
  if (value.IsNull) return "NULL";
  switch (value.Type) {
    case eftBoolean: return BooleanToSQLText(value.AsBoolean());
    case eftDate: return DateToSQLText(static_cast<std::int32_t>(value.Integer));
    case eftTime: return TimeToSQLText(true, static_cast<std::int32_t>(value.Integer));
    case eftTimeStamp: return DateTimeToSQLText(true, value.Float);
    case eftFloat: return FloatToSQLText(value.Float);
    case eftBCD: return CurrencyToSQLText(TCurrency::OfUnits(value.Integer));
    case eftInt16:
    case eftInt32:
    case eftInt64:
    case eftWord: return std::to_string(value.Integer);
    // Texts, blobs and bytes end here. Zeros inside are kept, and quotes inside are not doubled.
    default: return "'" + std::string(value.Text) + "'";
  }
}

// "(OR (= a 1) b)": each node by its text, columns by their names, constants by their values.
inline std::string Show(const TExpToken& node) {
  if (node.Kind == etColumn) return (node.TableName.empty() ? "" : node.TableName + ".") + node.ColumnName;
  // A parameter prints as a question mark even when it has a value.
  if (node.Kind == etConstant) return node.IsParam ? "?" : Show(node.Value());
  std::string text = "(" + node.Text;
  // A partial comparison with the text = over 3 characters begins with "(=~3".
  if (node.Kind == etPartial) text += "~" + std::to_string(node.CompareLength);
  if (node.CaseInsensitive) text += "!";
  for (const TExpToken* child : {node.Left.get(), node.Right.get()})
    if (child) text += " " + Show(*child);
  // A missing argument leaves a dash, so the later ones keep their visible position; a missing
  // Left or Right leaves no trace.
  for (const TExpTokenPtr& argument : node.Args) text += argument ? " " + Show(*argument) : " -";
  return text + ")";
}
