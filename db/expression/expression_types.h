#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "db/expression/exp_token.h"

// Gives every node of a parsed tree its type, and refuses what cannot be computed.

// Finds the column that a node names and gives it FieldNo, DataType, SubType, DataSize and Scale, and whatever its
// reader needs later. False: there is none of that name.
using TColumnResolveProc = std::function<bool(TExpToken& column)>;

struct TExpressionCheck {
  // A failure raises the engine error of this code and these names; its message ends in Context ("filter expression",
  // "WHERE clause").
  std::uint16_t ErrorCode = 0;
  std::string DatabaseName, TableName, Context;

  TColumnResolveProc ResolveColumn;  // empty: columns stay as they are

  // Opens the table that LASTAUTOINC or IDENT_CURRENT names. Without it they are 0.
  std::function<TExpressionTable*(const std::string& table)> AddFunctionTable;

  // A boolean column or function that stands as a condition, alone or under NOT, AND and OR, becomes a comparison with
  // True, which an index can serve.
  bool WrapBooleans = false;

  // A text in quotes that is the name of a column is that column where it stands alone, or as one side of a comparison
  // whose other side reads no column. Below a function or an operator it is a text.
  bool ResolveStrings = false;
};

// Besides types it sets Parent links and rewrites some nodes in place: dates written as texts, and what the flags above
// say. After an error the tree is half done and good for nothing but to be freed.
void CheckExpressionTypes(TExpToken& root, const TExpressionCheck& check);

// The same for a condition: it must be boolean, and both flags are set.
void CheckCondition(TExpToken& root, TExpressionCheck check);

// Makes a constant text a date, time or timestamp. False: it is none.
bool ConvertToMoment(TExpToken& text, EngineFieldType type);

// Size and scale of a data type with its arguments (of CAST, or of a column to be created).
void CheckTypeArguments(TExpToken& type, const TExpressionCheck& check);

// Which operands go together, and what they give. eftNone is the type of NULL, and of a result that has none.
bool UnaryOperandCompatible(TExpOperator op, EngineFieldType type);
bool OperandTypesCompatible(TExpOperator op, EngineFieldType left, EngineFieldSubType left_subtype,
                            EngineFieldType right, EngineFieldSubType right_subtype);
EngineFieldType BinaryResultType(TExpOperator op, EngineFieldType left, EngineFieldType right);
EngineFieldSubType BinaryResultSubType(TExpOperator op, EngineFieldType left, EngineFieldSubType left_subtype,
                                       EngineFieldSubType right_subtype, EngineFieldType right);
std::uint8_t BinaryResultScale(TExpOperator op, EngineFieldType result, int left_scale, int right_scale);
bool CastTypeCompatible(EngineFieldType target, EngineFieldType source);

bool IsIntegerType(EngineFieldType type);
bool IsNumberType(EngineFieldType type);
bool IsMomentType(EngineFieldType type);  // dates, times and timestamps
