/*
 * Turns an index description into what comparing its keys takes: the place, size and direction of
 * each field's segment, and whether whole keys can be compared as bytes. A description that does
 * not fit the fields gives no result.
 */
#include "db/cursor/table_layout.h"

#include "db/values/key_encoding.h"

const TFieldDesc* FindFieldByNumber(std::span<const TFieldDesc> fields, int number) {
  for (const TFieldDesc& field : fields)
    if (field.Number == number) return &field;
  return nullptr;
}

std::optional<TKeyInfo> MakeKeyInfo(int index_no, const TIndexDesc& desc, std::span<const TFieldDesc> fields,
                                    int language_id) {
  TKeyInfo info;
  info.IndexNo = index_no;
  info.Desc = desc;
  const bool of_records = index_no < DeletedIndex;
  const bool by_language = language_id != 0 && index_no != DeletedIndex;
  int ascending = 0, descending = 0;  // segments that compare as bytes, and those that do so in the reverse order
  for (int i = 0; of_records && i < desc.FieldCount; ++i) {
    const auto at = static_cast<std::size_t>(i);
    const TFieldDesc* field = FindFieldByNumber(fields, desc.FieldNumbers[at]);
    if (!field) return std::nullopt;
    TKeyField part{.Desc = *field,
                   .At = info.FieldsSize,
                   .Size = GetFieldKeySize(*field) + 1,
                   .Descending = desc.FieldDescending[at] && !desc.Descending};
    info.FieldsSize += part.Size;
    if (field->Type != eftString) ++(part.Descending || desc.Descending ? descending : ascending);
    info.Fields.push_back(std::move(part));
  }
  const int identity = desc.Unique ? 0 : 4;
  // The stored size must match: segments of 5 and 8 bytes make 13, or 17 if not unique.
  if (of_records && desc.FieldCount > 0 && info.FieldsSize + identity != desc.KeySize) return std::nullopt;
  // Under a language, strings are counted in neither sum, so a single string field keeps the key
  // from being compared as bytes. So do number fields of mixed directions.
  if (!by_language)
    info.ByteOrder = desc.Descending ? -1 : 1;
  else if (of_records && ascending + descending == desc.FieldCount && (ascending == 0 || descending == 0))
    info.ByteOrder = descending == 0 ? 1 : desc.Descending ? -1 : 0;
  return info;
}
