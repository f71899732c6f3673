/*
 * Keeps the client's copy of a table's headers in line with the server, and converts descriptors
 * to and from message parameters. ReadRemoteHeaders reads into locals, checks them and assigns the
 * members last, so a refused reply changes nothing. Counters and index changes come later and edit
 * that copy in place, so they need headers that have already been read.
 */
#include "db/remote/remote_table.h"

#include <algorithm>

namespace {

// Where a field's origin travels: in the part of its descriptor that files leave unused.
constexpr int OriginNameAt = 254, OriginNumberAt = 355, OriginDatabaseAt = 359, MaxOrigin = 100;

constexpr int DayOf1899Less1 = 693594;

TConstBytes BytesOf(std::string_view param) { return reinterpret_cast<TConstBytes>(param.data()); }

void CheckIndexes(const TIndexHeader& indexes, std::span<const TFieldDesc> fields) {
  // Tested before the loop, because the count decides how far the loop reaches into the
  // descriptors.
  if (indexes.IndexCount < 0 || indexes.IndexCount > MaxSecondaryIndexes) RaiseDamagedReply();
  // Runs up to and including IndexCount, since the primary index has a slot besides the secondary
  // ones: a count of 2 means slots 0, 1 and 2.
  for (int i = 0; i <= indexes.IndexCount; ++i) {
    const TIndexDesc& desc = indexes.Descs[static_cast<std::size_t>(i)];
    const bool keyless = i == PrimaryIndex && indexes.InternalPrimaryIndex;
    if (desc.FieldCount > MaxKeyFields || (desc.FieldCount == 0 && !keyless) || desc.KeySize > MaxKeySize + 4)
      RaiseDamagedReply();
    const std::optional<TKeyInfo> key = MakeKeyInfo(i, desc, fields, 0);
    if (!key || std::ranges::any_of(key->Fields, [](const TKeyField& field) { return field.Desc.IsBlob(); }))
      RaiseDamagedReply();
  }
}

}  // namespace

void PutFieldDesc(TRemoteMessage& message, const TFieldDesc& desc) {
  std::uint8_t stored[FieldDescSize] = {};
  desc.WriteTo(stored);
  // A length byte and up to 100 characters from 254 on end just before 355, where the number
  // begins.
  StoreShortString(stored + OriginNameAt, desc.OriginName, MaxOrigin);
  Store<std::int16_t>(stored + OriginNumberAt, static_cast<std::int16_t>(desc.OriginNumber));
  StoreShortString(stored + OriginDatabaseAt, desc.OriginDatabase, MaxOrigin);
  message.PutBytes(stored, sizeof stored);
}

TFieldDesc TakeFieldDesc(TRemoteMessage& message) {
  const TConstBytes stored = BytesOf(message.GetParam(FieldDescSize));
  TFieldDesc desc;
  desc.ReadFrom(stored);
  desc.OriginName = LoadShortString(stored + OriginNameAt, MaxOrigin);
  desc.OriginNumber = Load<std::int16_t>(stored + OriginNumberAt);
  desc.OriginDatabase = LoadShortString(stored + OriginDatabaseAt, MaxOrigin);
  return desc;
}

void PutIndexDesc(TRemoteMessage& message, const TIndexDesc& desc) {
  std::uint8_t stored[IndexDescSize];
  desc.WriteTo(stored);
  message.PutBytes(stored, sizeof stored);
}

TDataHeader TakeDataHeader(TRemoteMessage& message) {
  TDataHeader header;
  header.ReadFrom(BytesOf(message.GetParam(DataHeaderSize)));
  return header;
}

void CheckStoredField(const TFieldDesc& desc, int record_size) {
  // The size is worked out anew from the type on a copy, so a descriptor cannot claim more or
  // fewer bytes than its type takes.
  TFieldDesc sized = desc;
  SetFieldDataSize(sized);
  const bool known = (desc.Type >= eftString && desc.Type <= eftVarBytes) || desc.Type == eftInt64;
  // At offset 20, a field with 4 bytes of data ends at 25 because of its extra byte; an
  // autoincrement field has none and ends at 24.
  const int end = desc.Offset + desc.DataSize + (desc.IsAutoInc() ? 0 : 1);
  if (!known || desc.Computed || desc.Size > MaxFieldSize || desc.DataSize != sized.DataSize || end > record_size)
    RaiseDamagedReply();
}

void TRemoteTable::ReadRemoteHeaders(TRemoteMessage& reply, std::int64_t server_version) {
  bool read_only = server_version >= 30800 && reply.GetFlag();
  // The |= takes this flag from the reply even if the first one was set; a short-circuiting ||
  // would leave it there and shift all that follows.
  read_only |= reply.GetFlag();  // by the attribute of its files
  const TDataHeader header = TakeDataHeader(reply);
  if (header.FieldCount < 1 || header.FieldCount > MaxFields || header.RecordSize < RecordHeaderSize)
    RaiseDamagedReply();
  std::vector<TFieldDesc> fields;
  for (int position = 1; position <= header.FieldCount; ++position) {
    TFieldDesc& field = fields.emplace_back(TakeFieldDesc(reply));
    CheckStoredField(field, header.RecordSize);
    field.Position = position;
  }
  TIndexHeader indexes;
  indexes.ReadFrom(reply.GetParam(IndexHeaderSize).data());
  CheckIndexes(indexes, fields);
  reply.GetParam();  // the header of the BLOB file, which only the server needs

  ReadOnly = read_only;
  Header = header;
  Fields = std::move(fields);
  Indexes = indexes;
}

void TRemoteTable::ReadRemoteCounters(TRemoteMessage& reply) {
  // Clamped before 1 is added: 41 gives 42, and -5 gives 1.
  Header.NextRecordNo = std::clamp(reply.Get<std::int32_t>(), 0, MaxRecords) + 1;
  Header.LastAutoInc = reply.Get<std::int32_t>();
  // Moves the start of the day count and keeps the time of day: 693595.5 becomes 1.5.
  Header.LastUpdated = reply.Get<double>() - DayOf1899Less1;
  Indexes.RecordCount = reply.Get<std::int32_t>();
}

void TRemoteTable::AddIndex(const TIndexDesc& desc) {
  if (Indexes.IndexCount == MaxSecondaryIndexes) RaiseDamagedReply();
  Indexes.Descs[static_cast<std::size_t>(++Indexes.IndexCount)] = desc;
}

void TRemoteTable::DeleteIndex(int index_no, bool remove) {
  const auto descs = Indexes.Descs.begin();
  // The slot of the primary index is blanked but stays, so the secondary indexes keep their
  // numbers.
  if (index_no == PrimaryIndex) {
    Indexes.InternalPrimaryIndex = true;
    descs[PrimaryIndex] = {};
  } else if (remove) {
    // Closes the gap: with four secondary indexes, deleting number 2 moves 3 and 4 down to 2 and
    // 3, blanks slot 4 and leaves a count of 3. Index numbers above the deleted one are thus out
    // of date afterwards.
    std::move(descs + index_no + 1, descs + Indexes.IndexCount + 1, descs + index_no);
    descs[Indexes.IndexCount--] = {};
  }
}
