#include "db/values/field_desc.h"

void TFieldDesc::ReadFrom(const void* stored) {
  const auto* at = static_cast<TConstBytes>(stored);
  *this = {};
  Number = Load<std::int16_t>(at);
  Name = LoadShortString(at + 2, MaxFieldName);
  Description = LoadShortString(at + 33, MaxFieldText);
  Type = static_cast<EngineFieldType>(at[84]);
  SubType = static_cast<EngineFieldSubType>(at[85]);
  Size = at[86];
  Decimals = at[87];
  DataSize = at[88];
  DataDecimals = at[89];
  Offset = Load<std::uint16_t>(at + 90);
  Required = at[92] != 0;
  CharCase = static_cast<ECharCase>(at[93]);
  Minimum = LoadShortString(at + 94, MaxFieldText);
  Maximum = LoadShortString(at + 145, MaxFieldText);
  Default = LoadShortString(at + 196, MaxFieldText);
  Computed = at[247] != 0;
  Hidden = at[252] != 0;
}

void TFieldDesc::WriteTo(void* stored) const {
  auto* at = static_cast<TBytes>(stored);
  Store<std::int16_t>(at, static_cast<std::int16_t>(Number));
  StoreShortString(at + 2, Name, MaxFieldName);
  StoreShortString(at + 33, Description, MaxFieldText);
  at[84] = Type;
  at[85] = SubType;
  at[86] = Size;
  at[87] = Decimals;
  at[88] = DataSize;
  at[89] = DataDecimals;
  Store<std::uint16_t>(at + 90, Offset);
  at[92] = Required;
  at[93] = CharCase;
  StoreShortString(at + 94, Minimum, MaxFieldText);
  StoreShortString(at + 145, Maximum, MaxFieldText);
  StoreShortString(at + 196, Default, MaxFieldText);
  at[247] = Computed;
  at[252] = Hidden;
}

void TFieldDesc::SetOrigin(std::string_view database, std::string_view table, std::string_view field) {
  constexpr std::size_t most = 100;
  OriginName = std::string(table).append(".").append(field).substr(0, most);
  OriginDatabase = database.substr(0, most);
}

int FixedDataSize(EngineFieldType type) {
  switch (type) {
    case eftBoolean:
    case eftInt16:
    case eftWord: return 2;
    case eftDate:
    case eftInt32:
    case eftTime:
    case eftRaw4: return 4;
    case eftBlob:
    case eftFloat:
    case eftTimeStamp:
    case eftInt64: return 8;
    case eftRaw10: return 10;
    case eftBCD: return 34;
    default: return 0;
  }
}

void SetFieldDataSize(TFieldDesc& desc) {
  const int fixed = FixedDataSize(desc.Type);
  desc.DataSize = static_cast<std::uint8_t>(fixed > 0 ? fixed : desc.Size + (desc.Type == eftString));
}

void SetFieldDataDecimals(TFieldDesc& desc) { desc.DataDecimals = desc.Decimals; }
