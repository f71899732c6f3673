#pragma once

#include <memory>
#include <string>

#include "db/remote/remote_cursor.h"
#include "db/sql/query_statement.h"

// A statement that a database server parses and runs. The client looks at the text only to know whether the server may
// run it twice.
class TRemoteStatement final : public TQueryStatement {
 public:
  explicit TRemoteStatement(std::shared_ptr<TRemoteDirectory> database);
  ~TRemoteStatement() override;

  void SetMaxRowCount(int count) override { max_row_count_ = count; }
  void Prepare(std::string_view sql) override;
  TDataCursor* Execute(std::span<const TExpValue> parameters = {}) override;

 private:
  std::int64_t ServerVersion() const { return database_->Link().ServerVersion(); }

  // Since version 3.09 parameters go out with the execution, and a SELECT has its result cursor from the preparation
  // on. With an older server parameters are a request of their own, and the result comes when the statement has run.
  bool ResultComesFirst() const { return ServerVersion() >= 30900; }

  TRemoteMessage Request(RemoteRequestCode code) const {
    return TRemoteMessage(code).Put<std::int32_t>(server_handle_);
  }
  TRemoteMessage PerformRequest(const TRemoteMessage& request, bool only_reads = false);
  void ServeCallback(RemoteCallbackCode code, TRemoteMessage& arguments, TRemoteLink::TAnswer& answer);
  void ReadResultInfo(TRemoteMessage& reply);
  void OpenRemoteResult(TRemoteMessage& reply);
  void MirrorTransaction();
  bool OnlyReads() const;

  const std::shared_ptr<TRemoteDirectory> database_;
  std::int32_t server_handle_ = 0;
  std::string text_;
  int max_row_count_ = -1, prepared_row_count_ = -1;  // prepared: the one that the server got with the text
  std::unique_ptr<TRemoteCursor> result_;
};
