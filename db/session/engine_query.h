#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/session/engine_db_dataset.h"
#include "platform/core/strings.h"
#include "platform/data/data_link.h"
#include "platform/data/params.h"

class TEngineQuery;
class TQueryStatement;

using TQueryProgressEvent = TEvent<TObject*, int, bool&>;  // percent, abort

// Runs a query again whenever the master record changes.
class TEngineQueryDataLink : public TDetailDataLink {
 public:
  explicit TEngineQueryDataLink(TEngineQuery& query);
  TDataSet* GetDetailDataSet() override;

 protected:
  void ActiveChanged() override;
  void RecordChanged(TField* field) override;
  void CheckBrowseMode() override;

 private:
  void RefreshParams();
  TEngineQuery& query_;
};

// The result of an SQL text.
//
//   query->SQL().SetText("SELECT Name, Born FROM Horses WHERE UserNum = :User");
//   query->Params().ParamByName("User").SetAsInteger(3);
//   query->Open();
//
// A text without a result (UPDATE, CREATE TABLE) runs, and opening then raises "Error creating table handle.".
class TEngineQuery : public TEngineDBDataSet {
  CLASS_OF(TEngineQuery, TEngineDBDataSet)
 public:
  explicit TEngineQuery(TComponent* owner);
  ~TEngineQuery() override;

  // Changing the text closes the query. Parameters that it still has keep their values.
  TStrings& SQL() { return sql_; }
  void SetSQL(const std::string& text);
  TParams& Params() { return params_; }
  void SetParams(const TParams& values) { params_.AssignValues(values); }
  bool ParamCheck() const { return param_check_; }  // off: Params stay as they are when the text changes
  void SetParamCheck(bool value) { param_check_ = value; }

  // Parameters without a value of their own take that of the master's field of the same name.
  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source);

  // On: the result is the table itself, and can be edited, where the query allows it. Any other result sets ReadOnly,
  // which stays on.
  bool RequestLive() const { return request_live_; }
  void SetRequestLive(bool value) { request_live_ = value; }
  bool ReadOnly() const { return read_only_; }
  void SetReadOnly(bool value);
  int MaxRowCount() const { return max_row_count_; }  // -1: no limit
  void SetMaxRowCount(int value);

  // Opening prepares the query, too. After Prepare it stays prepared when it closes, and its database stays open.
  void Prepare();
  void UnPrepare();
  bool Prepared() const { return statement_ != nullptr; }

  // What the last run has done.
  int RowsAffected() const { return rows_affected_; }
  double ExecutionTime() const { return execution_time_; }  // seconds

  TQueryProgressEvent OnQueryProgress;

  // Descriptions may assign them; nothing calls them.
  TProgressEvent OnSaveProgress, OnImportProgress, OnExportProgress;

  void Disconnect() override;
  void SetDBFlag(TDBFlag flag, bool value) override;
  TDataSource* GetDataSource() override { return link_.DataSource(); }
  void GetDetailLinkFields(std::vector<TField*>& master, std::vector<TField*>& detail) override;
  void BeforeDestruction() override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;  // ParamData, Data
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;

 protected:
  TDataCursor* CreateHandle() override;
  bool GetCanModify() override { return inherited::GetCanModify() && !ReadOnly(); }

 private:
  void SQLChanged(TObject*);
  void SetPrepared(bool value);
  void SetParamsFromMaster();
  TDataCursor* ExecuteStatement();

  TStrings sql_;
  std::string shown_text_;   // the text of sql_ that the query has accepted last
  std::string sql_text_;     // with "?" for each parameter
  std::string stored_data_;  // bytes that descriptions keep with the text
  TParams params_;
  TEngineQueryDataLink link_{*this};
  std::unique_ptr<TQueryStatement> statement_;
  int max_row_count_ = -1, rows_affected_ = 0;
  double execution_time_ = 0;
  bool param_check_ = true, request_live_ = false, read_only_ = false, refusing_ = false;
};
