#pragma once

#include <string>
#include <string_view>

#include "db/expression/exp_token.h"

// Expressions on their way to and from a database server.
//
// A node is a record of items, each an int32 length and that many bytes: Text, Kind (1), Operator (1), OptimizeLevel
// (1), ColumnName, FieldNo (2), DataSize (4), the value, IsNull (1), CompareLength (4), CaseInsensitive (1), DataType
// (1), SubType (1), Scale (1), then int32 numbers: where Left and Right begin, how many Args there are and where the
// first one begins; 0 for what is not there. The records of Left, Right and Args follow that of their node. Numbers are
// little-endian.

std::string WriteExpressionTree(const TExpToken* tree);  // nothing for null

// Null for no bytes. Bytes that are no such tree raise 15002.
TExpTokenPtr ReadExpressionTree(std::string_view bytes);

// Servers before version 3.04 know no Args: they hang from Left, Right and Third, of which the record tells where it
// begins in place of the last two numbers.
std::string WriteOldExpressionTree(const TExpToken* tree);
void ReshapeForOldServers(TExpToken& tree);
