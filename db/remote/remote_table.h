#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "db/cursor/table_layout.h"
#include "db/remote/message.h"

// The headers of a table that a server has open, shared by the cursors that view it. Record buffers are read and
// written by these headers, so headers that do not fit together are refused with 15002, and the old ones stay.
struct TRemoteTable {
  std::string Name;
  bool InMemory = false, ReadOnly = false;
  TDataHeader Header;
  std::vector<TFieldDesc> Fields;  // none: the headers have not come yet
  TIndexHeader Indexes;

  TTableLayout Layout() const { return {&Header, &Fields, &Indexes}; }
  void ReadRemoteHeaders(TRemoteMessage& reply, std::int64_t server_version);
  void ReadRemoteCounters(TRemoteMessage& reply);

  // Repeat in these headers what the server has done to the indexes.
  void AddIndex(const TIndexDesc& desc);
  void DeleteIndex(int index_no, bool remove);
};

// Descriptors as parameters of a message. A field's origin travels with its descriptor.
void PutFieldDesc(TRemoteMessage& message, const TFieldDesc& desc);
TFieldDesc TakeFieldDesc(TRemoteMessage& message);
void PutIndexDesc(TRemoteMessage& message, const TIndexDesc& desc);
TDataHeader TakeDataHeader(TRemoteMessage& message);

void CheckStoredField(const TFieldDesc& desc, int record_size);  // 15002: the field does not lie within such a record
