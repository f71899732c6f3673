/*
 * Translates field types and whole field definitions between the engine and datasets. The engine
 * splits into a type and a subtype what a dataset says in one type, so both outward functions are
 * needed to describe a field, and ToFieldDesc joins them. ToFieldDef goes the other way. The two
 * directions are not exact opposites: ftWideString is stored as a string with a subtype and comes
 * back as ftString.
 */
#include "db/session/field_types.h"

EngineFieldType FieldTypeToEngine(TFieldType type) {
  if (IsBlobType(type)) return eftBlob;
  switch (type) {
    case ftString:
    case ftFixedChar:
    case ftWideString:
    case ftGuid: return eftString;
    case ftSmallint: return eftInt16;
    case ftInteger:
    case ftAutoInc: return eftInt32;
    case ftWord: return eftWord;
    case ftBoolean: return eftBoolean;
    case ftFloat:
    case ftCurrency: return eftFloat;
    case ftBCD: return eftBCD;
    case ftDate: return eftDate;
    case ftTime: return eftTime;
    case ftDateTime: return eftTimeStamp;
    case ftBytes: return eftBytes;
    case ftVarBytes: return eftVarBytes;
    case ftLargeint: return eftInt64;
    case ftOraBlob:
    case ftOraClob: return eftBlob;
    default: return eftNone;
  }
}

EngineFieldSubType FieldTypeToSubType(TFieldType type) {
  switch (type) {
    case ftCurrency: return estMoney;
    case ftAutoInc: return estAutoInc;
    case ftMemo: return estMemo;
    case ftGraphic: return estGraphic;
    case ftFmtMemo: return estFmtMemo;
    case ftTypedBinary: return estTypedBinary;
    case ftFixedChar: return estFixedChar;
    case ftWideString: return estWideString;
    default: return estNone;
  }
}

namespace {

TFieldType ToFieldType(const TFieldDesc& desc) {
  // The fixed subtype counts for bytes as well as for strings: both then become ftFixedChar.
  const bool fixed = desc.SubType == estFixedChar;
  switch (desc.Type) {
    case eftString: return fixed ? ftFixedChar : ftString;
    case eftDate: return ftDate;
    case eftBlob:
      switch (desc.SubType) {
        case estMemo: return ftMemo;
        case estFmtMemo: return ftFmtMemo;
        case estGraphic: return ftGraphic;
        case estTypedBinary: return ftTypedBinary;
        default: return ftBlob;
      }
    case eftBoolean: return ftBoolean;
    case eftInt16: return ftSmallint;
    case eftInt32: return desc.IsAutoInc() ? ftAutoInc : ftInteger;
    case eftFloat: return desc.SubType == estMoney ? ftCurrency : ftFloat;
    case eftBCD: return ftBCD;
    case eftBytes: return fixed ? ftFixedChar : ftBytes;
    case eftTime: return ftTime;
    case eftTimeStamp: return ftDateTime;
    case eftWord: return ftWord;
    // One way only: FieldTypeToEngine never answers eftRaw4, so such a field copied through a
    // definition becomes eftInt32.
    case eftRaw4: return ftInteger;
    case eftVarBytes: return fixed ? ftFixedChar : ftVarBytes;
    case eftInt64: return ftLargeint;
    default: return ftUnknown;
  }
}

}  // namespace

TFieldDef ToFieldDef(const TFieldDesc& desc) {
  TFieldDef def;
  def.Name = desc.Name;
  def.DataType = ToFieldType(desc);
  def.Required = desc.Required;
  def.FieldNo = desc.Number;
  // Only these types have a declared length. For the others Size keeps its default.
  if (desc.Type == eftString || desc.Type == eftBytes || desc.Type == eftVarBytes) def.Size = desc.Size;
  // For BCD, Size means decimals and not length; ToFieldDesc puts it back into Decimals.
  if (desc.Type == eftBCD) {
    def.Size = desc.Decimals;
    def.Precision = 32;
  }
  return def;
}

TFieldDesc ToFieldDesc(const TFieldDef& def) {
  TFieldDesc desc;
  desc.Number = def.FieldNo;
  // A name that is too long is cut and not refused.
  desc.Name = def.Name.substr(0, MaxFieldName);
  desc.Type = FieldTypeToEngine(def.DataType);
  desc.SubType = FieldTypeToSubType(def.DataType);
  desc.Required = def.Required;
  if (desc.Type == eftString || desc.Type == eftBytes || desc.Type == eftVarBytes)
    desc.Size = static_cast<std::uint8_t>(def.Size);
  if (desc.Type == eftBCD) desc.Decimals = static_cast<std::uint8_t>(def.Size);
  return desc;
}

std::vector<TFieldDesc> ToFieldDescs(const TFieldDefs& defs) {
  std::vector<TFieldDesc> fields;
  for (const TFieldDef& def : defs) {
    fields.push_back(ToFieldDesc(def));
    // Replaces the number copied from the definition. It is taken after the field was added, so
    // the first one gets 1.
    fields.back().Number = static_cast<int>(fields.size());
  }
  return fields;
}
