#pragma once

#include <functional>
#include <memory>
#include <string>

#include "db/session/engine_dataset.h"

using TProgressEvent = TEvent<TObject*, int>;  // percent

class TEngineDatabase;

// What a dataset needs its database for. It stays open as long as there is a reason.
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

  // While it is closed. "/" becomes "\".
  const std::string& DatabaseName() const { return database_name_; }
  void SetDatabaseName(const std::string& name);
  const std::string& SessionName() const { return session_name_; }
  void SetSessionName(const std::string& name);

  bool InMemory() const;  // its tables are: the database is "Memory"
  TDBFlags DBFlags() const { return flags_; }
  TEngineDatabase* Database() const { return database_; }  // null without flags

  virtual void Disconnect() { Close(); }  // gives the database up
  virtual void SetDBFlag(TDBFlag flag, bool value);
  void BeforeDestruction() override;

 protected:
  // Runs a handler of work that is under way. It can end neither the dataset nor its database and session.
  template <class F>
  auto AtWork(F handler) {
    const TAtWork at_work(*this);
    return handler();
  }
  void CheckNotAtWork() const;  // for whatever would end that work, or begin it again
  void CheckTransactionIsFree() const;

  // Has the database open for the length of a block.
  class TDatabaseUse {
   public:
    TDatabaseUse(TEngineDBDataSet& dataset, TDBFlag flag)
        : dataset_(dataset), flag_(flag), held_(dataset.flags_.Has(flag)) {
      dataset.SetDBFlag(flag, true);
    }
    ~TDatabaseUse() {
      if (!held_) Reported([&] { dataset_.SetDBFlag(flag_, false); });
    }
    TDatabaseUse(const TDatabaseUse&) = delete;

   private:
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
  class TAtWork {
   public:
    explicit TAtWork(TEngineDBDataSet& dataset) : dataset_(dataset) { Count(1); }
    ~TAtWork() { Count(-1); }
    TAtWork(const TAtWork&) = delete;

   private:
    void Count(int change);
    TEngineDBDataSet& dataset_;
  };
  void AttachDatabase();
  void DetachDatabase();
  void ForgetDatabase();  // it ends

  std::string database_name_, session_name_;
  TDBFlags flags_;
  TEngineDatabase* database_ = nullptr;
  int at_work_ = 0;
};
