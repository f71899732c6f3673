#include "db/session/restructure_defs.h"

#include <algorithm>

#include "db/session/engine_table.h"
#include "db/session/field_types.h"
#include "platform/core/text.h"

void CheckFieldSize(TFieldType type, int size) {
  const bool sized = HasCharacters(type) || type == ftBytes || type == ftVarBytes;
  const int least = sized ? 1 : 0, most = sized ? MaxFieldSize : type == ftBCD ? 32 : 0;
  if (size < least || size > most) DatabaseError("Invalid field size");
}

std::vector<TRestructureIndexDef> ReadIndexes(const TDataCursor& table,
                                              const std::function<std::string(int number)>& name_of) {
  std::vector<TRestructureIndexDef> indexes;
  for (int i = table.HasInternalPrimaryIndex() ? 1 : 0; i <= table.GetIndexCount(); ++i) {
    const TIndexDesc& index = table.GetIndexDesc(i);
    TRestructureIndexDef& def = indexes.emplace_back();
    def.Name = index.Name;
    def.Compression = index.Compression;
    if (i == PrimaryIndex) def.Options += {ixPrimary};
    if (index.Descending) def.Options += {ixDescending};
    if (index.CaseInsensitive) def.Options += {ixCaseInsensitive};
    if (index.Unique) def.Options += {ixUnique};
    for (int place = 0; place < index.FieldCount; ++place) {
      const std::string name = name_of(index.FieldNumbers[static_cast<std::size_t>(place)]);
      if (!name.empty()) def.Fields += (def.Fields.empty() ? "" : ";") + name;
    }
  }
  return indexes;
}

// --- Fields ----------------------------------------------------------------------------------------------------------

void TRestructureFieldDefs::Update() {
  table_.WithCursor(dbfFieldList, [&](const TDataCursor& cursor) {
    items_.clear();
    highest_read_ = cursor.GetFieldCount();
    for (int i = 1; i <= cursor.GetFieldCount(); ++i) {
      const TFieldDesc& desc = cursor.GetFieldDesc(i);
      const TFieldDef def = ToFieldDef(desc);
      if (desc.Computed || desc.Hidden || def.DataType == ftUnknown) continue;
      items_.push_back({.Name = def.Name,
                        .FieldType = def.DataType,
                        .Size = def.Size,
                        .Required = def.Required,
                        .Default = desc.Default,
                        .Min = desc.Minimum,
                        .Max = desc.Maximum,
                        .Description = desc.Description,
                        .CharCase = desc.CharCase,
                        .FieldNo = desc.Number});
    }
  });
  state_ = rsLoaded;
}

void TRestructureFieldDefs::Insert(int position, TRestructureFieldDef def) {
  if (def.Name.empty()) DatabaseError("Field name missing");
  if (IndexOf(def.Name) >= 0) DatabaseErrorFmt("Duplicate field name '%s'", def.Name);
  CheckFieldSize(def.FieldType, def.Size);
  items_.insert(items_.begin() + std::clamp(position, 0, Count()), std::move(def));
  state_ = rsChanged;
}

TRestructureFieldDef& TRestructureFieldDefs::Find(std::string_view name) {
  const int index = IndexOf(name);
  if (index < 0) DatabaseErrorFmt("Field '%s' not found", name);
  return (*this)[index];
}

int TRestructureFieldDefs::NewFieldNo() const {
  int highest = highest_read_;
  for (const TRestructureFieldDef& def : items_) highest = std::max(highest, def.FieldNo);
  return highest + 1;
}

// --- Indexes ---------------------------------------------------------------------------------------------------------

void TRestructureIndexDefs::Update() {
  table_.WithCursor(dbfIndexList, [&](const TDataCursor& cursor) {
    items_ = ReadIndexes(cursor, [&](int number) {
      for (const TRestructureFieldDef& field : table_.RestructureFieldDefs())
        if (field.FieldNo == number) return field.Name;
      DatabaseErrorFmt("Field '%s' not found", cursor.GetFieldDesc(number).Name);
    });
  });
  state_ = rsLoaded;
}

void TRestructureIndexDefs::Add(TRestructureIndexDef def) {
  if (IndexOf(def.Name) >= 0) DatabaseErrorFmt("Duplicate index name '%s'", def.Name);
  items_.push_back(std::move(def));
  state_ = rsChanged;
}

void TRestructureIndexDefs::Assign(const TRestructureIndexDefs& source) {
  items_ = source.items_;
  state_ = rsChanged;
}
