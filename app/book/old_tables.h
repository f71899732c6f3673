#pragma once

#include "db/session/auto_table.h"

bool IsOld(TmeEngineTable* table);  // it is there, and comes from an older version of the program

// Raises 8961 when the closed table has other fields than any version had: a damaged one has lost their names or types,
// or has got limits. One from an older version may still lack some, one from a later version may have more.
void CheckFields(TmeEngineTable& table);
