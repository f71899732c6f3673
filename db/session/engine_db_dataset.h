#pragma once

#include <functional>
#include <memory>
#include <string>

#include "db/session/engine_dataset.h"
#include "platform/core/meanwhile.h"

using TProgressEvent = TEvent<TObject*, int>;  // percent

class TEngineDatabase;

[[noreturn]] void RaiseAtWork();  // "Cannot perform this operation while the database is at work"

// What a dataset needs its database for. The database stays open as long as there is a reason.
enum TDBFlag {
  dbfOpened = 0,     // the dataset is open
  dbfPrepared = 1,   // a query is prepared
  dbfTable = 3,      // work on a closed table
  dbfFieldList = 4,  // reading the fields of a closed table
  dbfIndexList = 5   // reading its indexes
};
using TDBFlags = TSet<TDBFlag>;

// A dataset in a database. DatabaseName is that of a TEngineDatabase, or a folder, or "Memory" (see
// TEngineSession::OpenDatabase); SessionName is that of a TEngineSession, or empty for the default one.
class TEngineDBDataSet : public TEngineDataSet {
  CLASS_OF(TEngineDBDataSet, TEngineDataSet)
 public:
  explicit TEngineDBDataSet(TComponent* owner);

  std::string EngineVersion() const;  // published by tables and queries
  void SetEngineVersion(const std::string&) {}

  // Both can be set while the dataset is closed. "/" becomes "\".
  const std::string& DatabaseName() const { return database_name_; }
  void SetDatabaseName(const std::string& name);
  const std::string& SessionName() const { return session_name_; }
  void SetSessionName(const std::string& name);

  bool InMemory() const;                                   // its tables are: the database is "Memory"
  TDBFlags DBFlags() const { return flags_; }              // the reasons that there are now
  TEngineDatabase* Database() const { return database_; }  // null without flags

  virtual void Disconnect() { Close(); }  // closes the dataset and gives the database back
  virtual void SetDBFlag(TDBFlag flag, bool value);
  void BeforeDestruction() override;

 protected:
  // Runs a handler in the middle of the engine's work for this dataset. The handler can end neither the dataset nor its
  // database and session: whatever would do that, or begin the work again, calls CheckNotAtWork.
  template <class F>
  auto AtWork(F handler) {
    const TMeanwhile<int> at_work(at_work_, at_work_ + 1);
    return handler();
  }
  void CheckNotAtWork() const;
  void CheckTransactionIsFree() const;  // raises while work of others may be in the database's transaction

  // Keeps the database open for the length of a block.
  class TDatabaseUse {
   public:
    TDatabaseUse(TEngineDBDataSet& dataset, TDBFlag flag)
        : busy_(&dataset), dataset_(dataset), flag_(flag), held_(dataset.flags_.Has(flag)) {
      dataset.SetDBFlag(flag, true);
    }
    ~TDatabaseUse() {
      if (!held_) Reported([&] { dataset_.SetDBFlag(flag_, false); });
    }
    TDatabaseUse(const TDatabaseUse&) = delete;

   private:
    const TBusy busy_;
    TEngineDBDataSet& dataset_;
    const TDBFlag flag_;
    const bool held_;
  };

  // The open database, for a dataset that has a flag set.
  const std::shared_ptr<TDataDirectory>& Directory() const;
  bool SessionPassword();  // for OnPassword of cursors and statements

  void OpenCursor(bool info_query) override;
  void CloseCursor() override;
  void DoBeforeClose() override;
  void GiveUp(const std::function<void()>& work) override;

 private:
  friend class TEngineDatabase;

  void AttachDatabase();
  void DetachDatabase();
  void ForgetDatabase();  // the database ends

  std::string database_name_, session_name_;
  TDBFlags flags_;
  TEngineDatabase* database_ = nullptr;
  int at_work_ = 0;  // handlers that run in the middle of work for this dataset
};
