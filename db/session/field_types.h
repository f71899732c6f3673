#pragma once

#include "db/values/field_desc.h"
#include "platform/data/defs.h"

// The types of the engine's fields and those of datasets.

EngineFieldType FieldTypeToEngine(TFieldType type);  // eftNone: tables have no such field
EngineFieldSubType FieldTypeToSubType(TFieldType type);
inline bool HasCharacters(TFieldType type) { return type == ftString || type == ftFixedChar; }
inline bool IsBlobType(TFieldType type) { return type >= ftBlob && type <= ftTypedBinary; }

// The definition of a table's field, with its number. ftUnknown: datasets do not show it.
TFieldDef ToFieldDef(const TFieldDesc& desc);

// Name, type, size or decimals, and Required, as a table is told them.
TFieldDesc ToFieldDesc(const TFieldDef& def);
std::vector<TFieldDesc> ToFieldDescs(const TFieldDefs& defs);  // of a new table: numbered by their places
