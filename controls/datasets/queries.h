#pragma once

#include "controls/datasets/suite_dataset.h"
#include "db/session/engine_query.h"

// Queries with the additions of suite_dataset.h.

class TwwQuery : public TwwDataSet<TEngineQuery, TwwQuery> {
  using TParent = TwwDataSet<TEngineQuery, TwwQuery>;
  CLASS_OF(TwwQuery, TParent)
 public:
  explicit TwwQuery(TComponent* owner) : inherited(owner) {}
};
using TwwQueryFilterEvent = TwwQuery::TFilterEvent;

// The engine has no stored procedures. Forms may hold one with its settings; opening it raises.
class TwwStoredProc : public TwwDataSet<TEngineDBDataSet, TwwStoredProc> {
  using TParent = TwwDataSet<TEngineDBDataSet, TwwStoredProc>;
  CLASS_OF(TwwStoredProc, TParent)
 public:
  static constexpr const char* NotAvailable = "Stored procedures are not available with this database.";
  explicit TwwStoredProc(TComponent* owner) : inherited(owner) {}

  const std::string& StoredProcName() const { return name_; }
  void SetStoredProcName(const std::string& name) { name_ = name; }

 protected:
  TDataCursor* CreateHandle() override { DatabaseError(NotAvailable); }

 private:
  std::string name_;
};

// A query by example. The engine runs none: opening calls OnError and raises, unless a descendant has an
// OpenQBECursor that can. Picture masks are not checked before a post.
class TwwQBE : public TwwDataSet<TEngineDBDataSet, TwwQBE> {
  using TParent = TwwDataSet<TEngineDBDataSet, TwwQBE>;
  CLASS_OF(TwwQBE, TParent)
 public:
  static constexpr const char* NotAvailable = "Queries by example are not available with this database.";
  explicit TwwQBE(TComponent* owner);

  TStrings& QBE() { return lines_; }  // a change opens an open query again
  void SetQBE(const TStrings& lines) { lines_.Assign(lines); }
  std::string GetQBEText() const;  // as it is to be run: with a blank for each variable ("~Name")

  // Where the answer is to be kept: a table's path, or ":Database:Table". Empty: nowhere.
  const std::string& AnswerTable() const { return answer_table_; }
  void SetAnswerTable(const std::string& name) { answer_table_ = name; }
  std::optional<std::string> GetAnswerPath() const;          // nothing when that database has no folder
  std::string GetAliasPath(const std::string& alias) const;  // the folder of the session's database of that name

  // Stored only.
  bool AuxiliaryTables() const { return auxiliary_tables_; }
  void SetAuxiliaryTables(bool value) { auxiliary_tables_ = value; }
  bool BlankAsZero() const { return blank_as_zero_; }
  void SetBlankAsZero(bool value) { blank_as_zero_ = value; }
  TComponent* UpdateObject() const { return update_object_.Get(); }
  void SetUpdateObject(TComponent* object) { update_object_ = object; }

  TEvent<TwwQBE*, int> OnError;  // with the engine's code

 protected:
  virtual EngineErrorCode OpenQBECursor(TDataCursor*& cursor);
  TDataCursor* CreateHandle() override;

 private:
  TStrings lines_;
  std::string answer_table_;
  TRef<TComponent> update_object_;
  bool auxiliary_tables_ = true, blank_as_zero_ = true;
};
using TwwQBEErrorEvent = decltype(TwwQBE::OnError);
