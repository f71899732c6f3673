#pragma once

#include "db/session/auto_table.h"

// Of a table from an older version, before it gets its new fields: raises 8961 when it has others than any version had.
// A damaged one has lost their names.
void CheckFieldNames(TmeEngineTable& table);
