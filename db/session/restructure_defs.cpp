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

TIndexOptions IndexOptions(const TIndexDesc& index, int index_no) {
  TIndexOptions options;
  if (index_no == PrimaryIndex) options += {ixPrimary};
  if (index.Descending) options += {ixDescending};
  if (index.CaseInsensitive) options += {ixCaseInsensitive};
  if (index.Unique) options += {ixUnique};
  return options;
}

namespace {

template <class TDefs>
int PlaceOf(const TDefs& defs, std::string_view name) {
  const auto found = std::find_if(defs.begin(), defs.end(), [&](const auto& def) { return SameText(def.Name, name); });
  return found == defs.end() ? -1 : static_cast<int>(found - defs.begin());
}

}  // namespace

// --- Fields ----------------------------------------------------------------------------------------------------------

void TRestructureFieldDefs::Update() {
  if (Loaded()) return;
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

void TRestructureFieldDefs::Add(TRestructureFieldDef def) {
  if (def.Name.empty()) DatabaseError("Field name missing");
  if (IndexOf(def.Name) >= 0) DatabaseErrorFmt("Duplicate field name '%s'", def.Name);
  CheckFieldSize(def.FieldType, def.Size);
  items_.push_back(std::move(def));
  state_ = rsChanged;
}

TRestructureFieldDef& TRestructureFieldDefs::Find(std::string_view name) {
  const int index = IndexOf(name);
  if (index < 0) DatabaseErrorFmt("Field '%s' not found", name);
  return (*this)[index];
}

int TRestructureFieldDefs::IndexOf(std::string_view name) const { return PlaceOf(items_, name); }

int TRestructureFieldDefs::NewFieldNo() const {
  int highest = highest_read_;
  for (const TRestructureFieldDef& def : items_) highest = std::max(highest, def.FieldNo);
  return highest + 1;
}

void TRestructureFieldDefs::Delete(int index) {
  items_.at(static_cast<std::size_t>(index));
  items_.erase(items_.begin() + index);
  state_ = rsChanged;
}

void TRestructureFieldDefs::Clear() {
  items_.clear();
  state_ = rsChanged;
}

// --- Indexes ---------------------------------------------------------------------------------------------------------

void TRestructureIndexDefs::Update() {
  if (Loaded()) return;
  TRestructureFieldDefs& fields = table_.RestructureFieldDefs();
  table_.WithCursor(dbfIndexList, [&](const TDataCursor& cursor) {
    std::vector<TRestructureIndexDef> read;
    for (int i = cursor.HasInternalPrimaryIndex() ? 1 : 0; i <= cursor.GetIndexCount(); ++i) {
      const TIndexDesc& index = cursor.GetIndexDesc(i);
      TRestructureIndexDef& def = read.emplace_back();
      def.Name = index.Name;
      def.Options = IndexOptions(index, i);
      def.Compression = index.Compression;
      for (int place = 0; place < index.FieldCount; ++place) {
        const int number = index.FieldNumbers[static_cast<std::size_t>(place)];
        const auto has_number = [&](const TRestructureFieldDef& field) { return field.FieldNo == number; };
        const auto field = std::find_if(fields.begin(), fields.end(), has_number);
        if (field == fields.end()) DatabaseErrorFmt("Field '%s' not found", cursor.GetFieldDesc(number).Name);
        def.Fields += (def.Fields.empty() ? "" : ";") + field->Name;
      }
    }
    items_ = std::move(read);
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

int TRestructureIndexDefs::IndexOf(std::string_view name) const { return PlaceOf(items_, name); }

void TRestructureIndexDefs::Delete(int index) {
  items_.at(static_cast<std::size_t>(index));
  items_.erase(items_.begin() + index);
  state_ = rsChanged;
}

void TRestructureIndexDefs::Clear() {
  items_.clear();
  state_ = rsChanged;
}
