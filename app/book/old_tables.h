#pragma once

#include "db/session/auto_table.h"
#include "db/storage/data_file.h"

// Raises 8961 when the closed table has other fields than any version had: a damaged one has lost their names or types,
// or has got limits. One from an older version may still lack some, one from a later version may have more.
void CheckFields(TmeEngineTable& table);

TDataHeader HeaderOf(const std::string& file);  // of a data file
