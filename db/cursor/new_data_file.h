#pragma once

#include <string>

#include "db/cursor/data_cursor.h"

// What the data file of such a table holds without records (TDataCursor::NewFile). `cursor` is one of the database in
// which the table is. Empty: a server has the table, and does not take this.
std::string NewDataFile(const TDataCursor& cursor, const TTableDesign& design);
