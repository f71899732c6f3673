#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "db/cursor/table_layout.h"
#include "db/remote/message.h"

// The headers of a table that a server has open, shared by the cursors that view it. Buffers are read and written by
// what stands here, so nothing is taken that does not fit together: 15002, and all stays as it was.
struct TRemoteTable {
  std::string Name;
  bool InMemory = false, ReadOnly = false;
  TDataHeader Header;
  std::vector<TFieldDesc> Fields;  // none: the headers have not come yet
  TIndexHeader Indexes;

  TTableLayout Layout() const { return {&Header, &Fields, &Indexes}; }
  void ReadRemoteHeaders(TRemoteMessage& reply, std::int64_t server_version);
  void ReadRemoteCounters(TRemoteMessage& reply);

  // Repeats here what the server has done to the indexes.
  void AddIndex(const TIndexDesc& desc);
  void DeleteIndex(int index_no, bool remove);
};

// Descriptors as parameters. Those of fields have their origins with them.
void PutFieldDesc(TRemoteMessage& message, const TFieldDesc& desc);
TFieldDesc TakeFieldDesc(TRemoteMessage& message);
void PutIndexDesc(TRemoteMessage& message, const TIndexDesc& desc);
TDataHeader TakeDataHeader(TRemoteMessage& message);

void CheckStoredField(const TFieldDesc& desc, int record_size);  // 15002: it does not lie within such a record
