#pragma once

#include <map>
#include <memory>
#include <vector>

#include "db/cursor/data_cursor.h"
#include "db/remote/remote_directory.h"

// A cursor on a table of a database server. Each operation is a request: a cursor of the server does the work, and this
// class mirrors where that one stands. db/cursor/data_cursor.h says what the operations do, docs/remote_protocol.md
// what is sent.
//
// Closing and destroying a cursor never raise, whatever has become of the link.
class TRemoteCursor final : public TDataCursor {
 public:
  // `server_cursor_given`: the server has made its cursor already, and a reply tells which one it is.
  explicit TRemoteCursor(std::shared_ptr<TRemoteDirectory> directory, bool server_cursor_given = false);
  ~TRemoteCursor() override;

  // --- As TDataCursor says -----------------------------------------------------------------------------------------

  using TDataCursor::AddFilter;
  void OpenCursor() override;
  std::unique_ptr<TDataCursor> CloneCursor() override;
  void CloseCursor(bool discard = true) override;
  TDataHeader GetDataHeader() override;
  void SetIndexName(const std::string& name) override;
  bool FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found = nullptr) override;
  void SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key,
                int end_field_count) override;
  void ResetRange() override;
  bool IsBOF() const override { return at_begin_; }
  bool IsEOF() const override { return at_end_; }
  void SetToBegin() override;
  void SetToEnd() override;
  void MoveBy(int count) override;
  bool SetToRecordNumber(int number) override;
  EngineErrorCode SetToCursor(TDataCursor& other) override;
  EngineErrorCode GetNextRecord(std::uint8_t* buffer) override;
  EngineErrorCode GetPriorRecord(std::uint8_t* buffer) override;
  EngineErrorCode ReadRecordBlock(int& count, std::uint8_t* buffers) override;
  int GetRecordNumber() const override { return position_no_; }
  int GetRecordCount() override { return record_count_; }
  int GetTableRecordCount() override { return table_->Indexes.RecordCount; }
  int GetPhysicalRecordNumber() const override { return physical_record_; }
  void GetBookmark(std::uint8_t* bookmark) override;
  bool SetToBookmark(const std::uint8_t* bookmark) override;
  void Refresh() override;
  void UnlockRecord() override;
  void FlushBuffers(bool always, const TDataTable::TFlush& what) override;
  EngineErrorCode GetCurrentRecord(std::uint8_t* buffer, bool lock) override;
  EngineErrorCode CloneCurrentRecord(std::uint8_t* buffer) override;
  void AppendRecord(std::uint8_t* buffer, bool resync) override;
  void ModifyRecord(std::uint8_t* buffer, bool unlock, bool resync) override;
  void CancelRecord() override;
  void DeleteRecord(const std::uint8_t* buffer, bool resync) override;
  EngineErrorCode OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) override;
  EngineErrorCode FreeBlob(int field_no, std::uint8_t* record, bool table_fields = false) override;
  void FreeRecordBlobs(std::uint8_t* record) override;
  void FreeAllBlobs(bool all) override;
  void DropFilter(TFilter* filter) override;
  void ActivateFilter(TFilter* filter) override;
  void DeactivateFilter(TFilter* filter) override;
  void AddIndex(TIndexDesc desc) override;
  void DeleteIndex(const std::string& name, bool remove = true) override;
  void CreateTable(const TTableDesign& design, bool overwrite) override;
  void DeleteTable() override;
  void RenameTable(const std::string& new_name) override;
  void EmptyTable() override;
  bool VerifyRepairTable(bool verify_only, bool accept_owner, bool force_index_rebuild) override;
  void UpgradeTable() override;
  void CopyRestructureTable(const TTableDesign& design, bool no_backup) override;
  TFilter& AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options) override;
  TFilter& AddFilter(TFilterCallback callback, const TRecordFilterOptions& options) override;
  std::int64_t GetServerVersion() const override { return Link().ServerVersion(); }
  void SetSuppressAutoInc(bool on, bool force = false) override;
  EngineErrorCode GetBlob(int field_no, std::uint8_t* record, int offset, int count, void* data, int& read,
                          bool table_fields = false) override;
  EngineErrorCode PutBlob(int field_no, std::uint8_t* record, int offset, int count, const void* data,
                          bool table_fields = false) override;
  EngineErrorCode TruncateBlob(int field_no, std::uint8_t* record, int length, bool table_fields = false) override;
  EngineErrorCode GetBlobSize(int field_no, std::uint8_t* record, int& size, bool table_fields = false) override;

  // --- For the statement whose result this is. The server opens and closes its cursor by itself ---------------------

  void ReadCursorInfo(TRemoteMessage& reply);
  void OpenFrom(TRemoteMessage& reply);
  void ReadFieldDefs(TRemoteMessage& reply);
  void ReadCursorState(TRemoteMessage& reply);
  void BeginAnew();  // before the statement runs again: drops the filters, BLOBs and records of the last run

 private:
  class TRemoteFilter;
  struct TRemoteBlob : TBlobContents {
    std::int32_t FirstBlock = 0, ChangeNo = 0;  // what the field held before the BLOB was opened
  };

  // Requests (remote_cursor.cpp).
  TRemoteLink& Link() const { return directory_->Link(); }
  TRemoteMessage Request(RemoteRequestCode code) const;          // begins with the server's cursor
  TRemoteMessage RequestAt(RemoteRequestCode code) const;        // cursor and position
  TRemoteMessage RequestForTable(RemoteRequestCode code) const;  // cursor, table name, and whether it is in memory
  void PutPosition(TRemoteMessage& request) const;
  void PutRecord(TRemoteMessage& request, const std::uint8_t* record) const;  // null: zeros
  TRemoteMessage SendRequest(const TRemoteMessage& request);
  TRemoteMessage SendPost(const TRemoteMessage& request);
  void SendAndReadState(const TRemoteMessage& request);
  void ServeCallback(RemoteCallbackCode code, TRemoteMessage& arguments, TRemoteLink::TAnswer& answer);
  static EngineErrorCode ReadResult(TRemoteMessage& reply);
  void ReadRecord(TRemoteMessage& reply, EngineErrorCode result, std::uint8_t* buffer);
  EngineErrorCode ReadAhead(RemoteRequestCode code, std::uint8_t* buffer);
  void SelectIndex(int index_no);
  void ForgetTable();

  // Filters (remote_cursor_filters.cpp).
  std::size_t GetFilterCount() const override { return filters_.size(); }
  TFilter& InsertFilter(TRemoteMessage request, std::shared_ptr<TRemoteFilter> filter);
  TRemoteMessage FilterRequest(RemoteRequestCode code, const TFilter* filter) const;
  void AskRoutinesAnew();
  bool AskFilter(const std::uint8_t* record, int record_no);
  void CopyFiltersTo(TRemoteCursor& clone) const;

  // BLOBs (remote_cursor_blobs.cpp).
  bool ServerKeepsBlobs() const { return GetServerVersion() < 31100; }  // newer servers send the whole contents
  TBlobContents* FindBlob(std::int32_t handle) override;
  std::string_view ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                    std::pmr::memory_resource& memory) override;
  TRemoteMessage BlobRequest(RemoteRequestCode code, int field_no, const std::uint8_t* record) const;
  TRemoteMessage OpenBlobRequest(int field_no, const std::uint8_t* record, const TBlobOpen& how) const;
  EngineErrorCode ReadBlobResult(TRemoteMessage& reply, std::uint8_t* record) const;
  EngineErrorCode OpenBlobOnServer(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size);
  EngineErrorCode FreeBlobOnServer(const TFieldDesc& desc, std::uint8_t* record, const TRemoteMessage& request);
  bool CanTravel(std::int64_t size) const;
  EngineErrorCode FetchBlob(int field_no, std::uint8_t* record, const TBlobOpen& how);
  TRemoteBlob& ReadBlob(TRemoteMessage& reply, const TFieldDesc& desc, std::uint8_t* record);
  void SaveBlobs(TRemoteMessage& request, const std::uint8_t* record);
  void EndSavingBlobs(const std::uint8_t* record);
  void ForgetBlobs(bool all);

  // Whole tables (remote_cursor_tables.cpp).
  void PutDesign(TRemoteMessage& request, const TTableDesign& design) const;
  void LoadTextIndexParams() override;

  const std::shared_ptr<TRemoteDirectory> directory_;
  std::int32_t server_cursor_ = 0;
  std::shared_ptr<TRemoteTable> table_;  // while open
  TKeyInfo key_info_;

  // Where the server's cursor stood in its last reply.
  std::array<std::uint8_t, KeyBufferSize> position_key_{};
  int position_no_ = 0, physical_record_ = 0, record_count_ = 0;
  bool at_begin_ = false, at_end_ = false;

  // The records that came ahead, the request that brought them, and the link's change count at that moment.
  TRemoteMessage saved_reply_;
  RemoteRequestCode saved_code_ = REQUEST_GETNEXTRECORD;
  std::uint32_t saved_changes_ = 0;

  bool post_lost_ = false;  // nobody knows whether the server has stored the last record that was sent

  std::vector<std::shared_ptr<TRemoteFilter>> filters_;
  std::map<std::int32_t, TRemoteBlob> blobs_;  // by the server's handles, which the records hold
  // By the handles of an old server: first block and change number that the field held before.
  std::map<std::int32_t, std::pair<std::int32_t, std::int32_t>> replaced_;
  std::vector<std::shared_ptr<TExpToken>> expressions_;  // of computed fields
};
