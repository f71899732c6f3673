#pragma once

#include <memory>
#include <string>

#include "db/remote/remote_cursor.h"
#include "db/sql/query_statement.h"

// A statement that a database server parses and runs. Nothing of its text is looked at here, but whether running it
// twice could change anything.
class TRemoteStatement final : public TQueryStatement {
 public:
  explicit TRemoteStatement(std::shared_ptr<TRemoteDirectory> database);
  ~TRemoteStatement() override;

  void SetMaxRowCount(int count) override { max_row_count_ = count; }
  void Prepare(std::string_view sql) override;
  TDataCursor* Execute(std::span<const TExpValue> parameters = {}) override;

 private:
  std::int64_t ServerVersion() const { return database_->Link().ServerVersion(); }
  TRemoteMessage Request(RemoteRequestCode code) const {
    return TRemoteMessage(code).Put<std::int32_t>(server_handle_);
  }
  TRemoteMessage PerformRequest(const TRemoteMessage& request, bool repeatable);
  void ServeCallback(RemoteCallbackCode code, TRemoteMessage& arguments, TRemoteLink::TAnswer& answer);
  void ReadResultInfo(TRemoteMessage& reply);
  void OpenRemoteResult(TRemoteMessage& reply);
  void MirrorTransaction();
  bool OnlyReads() const;

  const std::shared_ptr<TRemoteDirectory> database_;
  std::int32_t server_handle_ = 0;
  std::string text_;
  int max_row_count_ = -1, prepared_row_count_ = -1;  // the server hears of it only with the text
  std::unique_ptr<TRemoteCursor> result_;
};
