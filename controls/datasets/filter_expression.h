#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/data/dataset.h"

// The conditions of TwwTable::wwFilter:
//
//   Age > 30 AND Home Town = "Paris"
//
// A field stands on the left and a constant on the right, which is converted to the field's type. Names may have
// blanks, digits and + - * / in them. A text with something behind it therefore needs double quotes, and arithmetic
// needs parentheses: (Fee)*(2) > Limit. A date always needs double quotes. AND and OR bind alike and group from the
// left, * and / from the right. What follows a whole condition is ignored.
//
// A condition is kept as bytes, all numbers little-endian:
//
//   header     version 1, total size, number of nodes, start of the nodes, start of the literals      16 bits each
//   nodes      14 bytes each, the root first: class and operator (32 bits each), then three words
//                2 two operands   3 =, 4 <>, 5 >, 6 <, 7 >=, 8 <=, 10 AND, 11 OR, 16 +, 17 -, 18 *, 19 /
//                                 offsets of the left and the right node, 0
//                4 a field        13; its number among the field nodes, offset of its name, 0
//                5 a constant     14; type (see TypeCode), size and offset of its value
//   literals   names and texts with a zero behind them, other values as in records (stored_value.h)
using TwwFilterBuffer = std::vector<std::uint8_t>;

namespace filter_format {

constexpr int HeaderSize = 10, NodeSize = 14;
enum TNodeClass { TwoOperands = 2, FieldNode = 4, ConstantNode = 5 };
enum TOperator {
  Equal = 3,
  NotEqual,
  Greater,
  Less,
  GreaterOrEqual,
  LessOrEqual,
  And = 10,
  Or,
  FieldValue = 13,
  ConstantValue,
  Add = 16,
  Subtract,
  Multiply,
  Divide
};

// The type of constants for such a field: 1 text, 2 date, 4 Boolean, 5 small integer, 6 integer, 7 float, 8 BCD,
// 10 time, 11 date and time. 0: there are none, and the other operand names a field too.
int TypeCode(TFieldType type);

}  // namespace filter_format

// Nothing when the text is no condition, a constant does not fit its field, or the whole needs more than 64 KB. A
// field that the table lacks is also told to the user.
std::optional<TwwFilterBuffer> ParsewwFilter(std::string_view text, const TDataSet& table);

// Makes a test of the record that the table's fields read. A null is neither equal nor unequal to anything; a null text
// is the empty text. The function is empty when the buffer names a field that is not in the table, or joins operands
// that do not fit together.
std::function<bool()> CompileFilter(const TwwFilterBuffer& buffer, const TDataSet& table);
