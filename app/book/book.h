#pragma once

#include <exception>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "app/book/readers.h"
#include "db/session/auto_table.h"
#include "db/session/engine_query.h"
#include "db/session/engine_session.h"
#include "platform/data/data_source.h"
#include "platform/data/memory_dataset.h"

class TUseChanges;

// Another copy of the program keeps a table or a row longer than one likes to wait. The text names its reader.
struct EBookBusy : EDatabaseError {
  using EDatabaseError::EDatabaseError;
};

// What this copy of the program shows has been deleted or changed in another one. The tables show what is there now.
struct EBookGone : EDatabaseError {
  using EDatabaseError::EDatabaseError;
};

// The record book's tables and the rules that hold among them, for programs with and without windows.
//
// Moving Users limits Journal, Photos, UserShows, Results and UserCosts to that user; moving UserShows limits Results
// and UserCosts to that visit and Shows to its show. The shared lists (Horses, Classes, Judges, Shows, PointSystems,
// CostCategories) are found by number: `HorsesTable->FindKey({number})`. "Dudid" means horse, in the names of fields,
// windows and files; riders never read it.
//
// Several copies of the program may have the same book open. Whatever changes several rows is one short transaction;
// nothing is locked while a person types, except the one row of the journal or of the album that she edits.
// Where a copy has to wait for another one longer than a second or two, it gets an EBookBusy, which says for whom.
class TBook : public TComponent {
  CLASS_OF(TBook, TComponent)
 public:
  // A descendant's constructor calls ReadDescriptionOf(*this), which makes the components. Nothing is opened yet.
  explicit TBook(TComponent* owner);
  ~TBook() override;

  // --- Opening (book.cpp) ------------------------------------------------------------------------------------------

  // Connects to the folder, which is created when it is missing, brings tables of older versions up to date, creates
  // what is missing, opens all and fills the users menu. Raises what goes wrong, in words for the user; may be called
  // again.
  //
  // There is one open book in a process: it sets how long the engine waits for a lock (LockPatience), and that the
  // default session writes through, sees what others have written, keeps its own files in `folder` and asks nobody for
  // a password.
  void OpenBook(const std::string& folder);

  void OpenAllTables();
  void CloseAllTables();
  void FillUsersMenu();

  // --- Repair (repair.cpp) -----------------------------------------------------------------------------------------

  // Repairs every table; raises what a repair raises. Either way the tables are open again afterwards, with the same
  // user and visit as before. Nobody else may have the book open.
  //
  // A table that has lost its beginning gets a new one, and keeps its rows. Where none can be read any more it begins
  // anew. Its file is kept beside it, with ".damaged" and a number behind its name; files in which the engine mends
  // something with "~" and a number. No such copy is ever written over, and none is removed.
  //
  // What was lost in a list, but is still referred to, gets a row with its number as its name ("Horse 7"). So do riders
  // ("Rider 1"), and a visit that has results. Counters are counted anew. A table that is a link to another folder
  // stays one if there is nothing to repair; else the book goes on with a copy, and the other folder stays as it is.
  bool RepairAllTables();
  void CheckNobodyElse() const;  // raises when another copy of the program has the book open
  const std::vector<std::string>& LostTables() const { return lost_tables_; }  // that began anew in the last repair
  std::string RepairLosses() const;  // all that in words for the user, with the copies; empty: nothing was lost

  static bool NeedsRepair(const std::exception& error);          // it says that a table is damaged
  static std::string DamagedTable(const std::exception& error);  // which one
  bool HasLedToRepair() const { return led_to_repair_; }         // who sits here was told to choose it, and has not yet
  bool IsAway() const { return is_away_; }                       // and here, that only another start finds the files

  bool CanWrite() const;       // false: the folder, or one of its files, can only be read
  void CheckCanWrite() const;  // raises that in plain words

  // --- What other copies of the program have done (rereading.cpp) ---------------------------------------------------
  // Before a row is changed or deleted: each reads the row that shows as it is stored now, and raises EBookGone when it
  // is no more. No neighbour takes its place. When the user is gone, her windows close and nobody's book is open.
  void RereadUser();
  void RereadVisit();                        // and its user
  void RereadListRow(TmeEngineTable& list);  // one with another name counts as gone
  bool FindUser(int user_num);               // makes her the current row of Users, whatever she is called by now
  std::map<int, std::string> Users() const;  // the names of all, by their numbers; no table moves

  // Changing the current row of a list takes it only for the moment of posting: a window that somebody has left open
  // keeps nobody from writing a visit with that name. When another copy of the program has changed or deleted the row
  // meanwhile, posting raises EBookGone. What was typed is still being written then, and the next post stores it.
  void EditListRow(TmeEngineTable& list);
  void PostListRow(TmeEngineTable& list);  // also a new one

  // Stores the row that is being written in Journal or Photos, which belongs to the current user. Nobody can delete her
  // meanwhile. When another copy of the program has done so before, it raises EBookGone; the row is still being written
  // then, and its window stays, so that the text can be copied.
  void PostUserRow(TDataSet& table);

  // No table is being edited.
  bool AllTablesInBrowseMode() const;

  // --- Passwords of the current user (passwords.cpp) ---------------------------------------------------------------
  // Only a hash is kept, in which letter case does not matter. An empty password is none.
  bool HasPassword() const;
  bool PasswordIs(std::string_view password) const;
  void SetPassword(std::string_view password, bool wanted);  // EBookGone: another copy has just set or taken it off
  bool TakeOffPassword(const std::string& user);             // anybody's; false: nobody is called so

  // --- The shared lists (use_counters.cpp) -------------------------------------------------------------------------

  // `delta` rows more refer to the current row of the list, or fewer: its counter follows.
  void AdjustDudidUse(int delta);
  void AdjustClassUse(int delta);
  void AdjustShowUse(int delta);
  void AdjustJudgeUse(int delta);
  void AdjustPointSystemUse(int delta);
  void AdjustCostCategoryUse(int delta);

  // The current row of a list can be deleted: nothing refers to it, it is not one of the program's own rows, and no
  // visit is being written. DeleteListRow looks again at what other copies of the program have done, and raises
  // "Cannot Delete, It's being used".
  bool CanDeleteListRow(TDataSet& list) const;
  void DeleteListRow(TmeEngineTable& list);

  // --- Visits (visits.cpp) -----------------------------------------------------------------------------------------

  // A visit is written in copies in memory: VisitTable with its one row, which stays in edit state,
  // VisitResultsTable and VisitCostsTable. Their fields are named as in UserShows, Results and UserCosts, lookups
  // included; a new row has its user, date and show, a new result also place 1 of 1. Edit, post and delete in them
  // freely: use counters, stored rows and other people only hear of it from SaveVisit.
  //
  //   book.NewVisit(date, show);  or  book.ChangeVisit();
  //   ... VisitResultsTable->Insert(), fields, Post() ...
  //   book.SaveVisit();           or  book.CancelVisit();
  //
  // A new one may get another Date and ShowNum in VisitTable until then; its rows follow.
  void NewVisit(TDateTime date, int show_num);  // of the current user
  void ChangeVisit();                           // the current one, on its current result
  bool EditingVisit() const { return editing_visit_; }
  bool EditingNewVisit() const { return editing_visit_ && new_visit_; }  // one that has no row yet, or none any more
  bool HasVisit(TDateTime date);  // the current user has one on that day; nothing moves

  // Posts what is still being edited in the three, and stores what was changed in one transaction, use counters
  // included. The visit is then the current one, on the result that was current here. Raises what went wrong: nothing
  // is stored then, and the visit is still being written. What another copy of the program has added to the visit or
  // changed in it meanwhile stays. When the visit has been deleted there, or is one of another show by now, that raises
  // EBookGone; saved once more, it is a new one. So does what was changed there to something else than here, and then
  // what is written here counts; and something that was chosen and has been deleted there.
  void SaveVisit();
  void CancelVisit();  // forgets it; nothing when no visit is being written

  static std::string NameOfRow(const TDataSet& row);  // of a result or a cost, by the names it looks up: "Barrels, Fox"

  // The results and costs that are stored of the current visit; what shows follows.
  std::vector<TVariants> ReadVisit();

  // Each is one transaction with the use counters. Raises what went wrong; nothing has been deleted then. The windows
  // that show a user's book are closed before she is deleted, and do not open again for the next one.
  //
  // A visit goes with its results and costs. When another copy of the program has changed them since `seen`, that
  // raises EBookGone.
  void DeleteCurrentVisit(const std::vector<TVariants>* seen = nullptr);
  void DeleteCurrentUser();  // with journal, photos, visits, results and costs

  // --- Points and yearly sums (yearly_totals.cpp) ------------------------------------------------------------------
  int PointsForPlace(int place) const;           // under the current point system
  static std::string PointsText(double points);  // "1 Point", "4.5 Points"

  // The current user's rows at a show in the year of `date`. Open, Sum, read the total, Close. Windows and reports
  // leave that to TYearlyRows (yearly_sum.h).
  void OpenPointsQuery(int show_num, TDateTime date) { OpenQuery(*PointQuery2, show_num, date); }
  void SumPoints();
  void ClosePointsQuery() { CloseQuery(*PointQuery2); }
  void OpenMoneyQuery(int show_num, TDateTime date) { OpenQuery(*MoneyQuery, show_num, date); }
  void SumMoney();
  void CloseMoneyQuery() { CloseQuery(*MoneyQuery); }
  void OpenClassFeeQuery(int show_num, TDateTime date) { OpenQuery(*ClassFeeQuery, show_num, date); }
  void SumClassFees();
  void CloseClassFeeQuery() { CloseQuery(*ClassFeeQuery); }
  void OpenShowCostsQuery(int show_num, TDateTime date) { OpenQuery(*ShowCostsQuery, show_num, date); }
  void SumShowCosts();
  void CloseShowCostsQuery() { CloseQuery(*ShowCostsQuery); }
  double PointsTotal = 0;
  TCurrency MoneyTotal, ClassFeeTotal, ShowCostsTotal;

  // --- Components --------------------------------------------------------------------------------------------------
  TEngineDatabase* Database = nullptr;
  TmeEngineTable *UserTable = nullptr, *JournalTable = nullptr, *PhotoTable = nullptr, *ShowTable = nullptr,
                 *ClassTable = nullptr, *ResultsTable = nullptr, *UserShowTable = nullptr, *HorsesTable = nullptr,
                 *JudgesTable = nullptr, *PointSystemsTable = nullptr, *CostCategoriesTable = nullptr,
                 *UserCostsTable = nullptr;
  TMemoryDataSet *VisitTable = nullptr, *VisitResultsTable = nullptr, *VisitCostsTable = nullptr;
  TEngineQuery *PointQuery = nullptr, *PointQuery2 = nullptr, *MoneyQuery = nullptr, *ClassFeeQuery = nullptr,
               *ShowCostsQuery = nullptr;
  TDataSource *UserDataSource = nullptr, *JournalDataSource = nullptr, *UserShowDataSource = nullptr;

  // Fields, named after table and field. All others are found by name: `ResultsTable->FieldByName("ClassNum")`.
  TField *UserTableUser = nullptr, *UserTableUserNum = nullptr, *UserTablePassword = nullptr,
         *UserTableWantPassword = nullptr, *UserTablePasswordHash = nullptr;
  TField *JournalTableUserNum = nullptr, *JournalTableDate = nullptr, *JournalTableMemo = nullptr;
  TField *PhotoTableUserNum = nullptr, *PhotoTableDesc = nullptr, *PhotoTablePhoto = nullptr;
  TField *ShowTableShow = nullptr, *ShowTableShowNum = nullptr;
  TField *ResultsTableAutoInc = nullptr, *ResultsTableDudidNum = nullptr, *ResultsTablePlace = nullptr,
         *ResultsTableNumRiders = nullptr, *ResultsTablePointSystemNum = nullptr, *ResultsTablePrizeMoney = nullptr,
         *ResultsTableClassFee = nullptr, *ResultsTableClassPoints = nullptr, *ResultsTableClassName = nullptr,
         *ResultsTableDudidName = nullptr;
  TField* ResultsTableJudgeNum(int slot) const;  // 1 to 6
  TField* ResultsTableJudgePlace(int slot) const;
  TField* ResultsTableJudgePoints(int slot) const;
  TField *UserShowTableUserNum = nullptr, *UserShowTableDate = nullptr, *UserShowTableShowNum = nullptr,
         *UserShowTableOneJudgePerClass = nullptr;
  TField *HorsesTableDudid = nullptr, *JudgesTableJudge = nullptr;
  TField *PointSystemsTablePointSystem = nullptr, *PointSystemsTableCanDelete = nullptr;
  TField *CostCategoriesTableCategory = nullptr, *CostCategoriesTableUsedNum = nullptr,
         *CostCategoriesTableCanDelete = nullptr;

  // --- Handlers ----------------------------------------------------------------------------------------------------
  void DatabaseBeforeConnect(TObject*);
  void UserTableAfterInsert(TDataSet*);
  void UserDataSourceDataChange(TObject*, TField* field);
  // Limits the tables to the current visit. A window that has listed all shows calls it at its end, with null.
  void UserShowDataSourceDataChange(TObject*, TField* field);
  void VisitRowNew(TDataSet* table);
  void PointQueryCalcFields(TDataSet* query);
  void TableBeforeEdit(TDataSet* table);
  void TableError(TDataSet* table, EDatabaseError& error, TDataAction& action);  // says it in plain words

  void Loaded() override;
  void BeforeDestruction() override;

 protected:
  // --- What windows do about it ------------------------------------------------------------------------------------
  virtual void ListUser() {}                         // the current row of Users, in the users menu
  virtual void CloseWindows(bool /*reopen*/) {}      // that show a user's book; what is edited there is saved or not
  virtual void ReopenWindows() {}                    // those that were closed to be reopened
  virtual void ReaderGone() {}                       // the current user is no more; her windows are closed
  virtual std::string Reader() const { return {}; }  // who sits here, for those who wait for her

 private:
  class TQuiet;
  struct TPlace {
    int User = 0;
    TDateTime Visit = 0;
  };

  std::vector<TmeEngineTable*> Tables() const;  // in the order of their description, in which they open

  // Upgrade (table_upgrade.cpp).
  void RemoveWorkFiles();
  void UpgradeTables();  // their fields; the rest once they are open
  void MakeWritable() const;
  void InsertDefaultRows();
  void ApplyUpgradeFixes();
  void UpgradeUsersTable();
  void UpgradeResultsTable();
  void UpgradeUserShowsTable();
  void DeleteLeftovers();
  bool IsOlder(const TmeEngineTable& table, int version) const;  // it came from a version before that one
  bool KeptLeftovers() const;  // the book came from one that kept passwords, and costs of what was deleted
  // In a table from a version before that one, `fix_row` is called on each row.
  void FixOldRows(TmeEngineTable& table, int version, const std::function<void()>& fix_row);

  void OpenTable(TmeEngineTable& table);
  void PartFiles();
  void CheckFiles() const;
  void RepairTable(TmeEngineTable& table);
  bool RepairFiles(TmeEngineTable& table);                                       // true: there was nothing to repair
  std::vector<std::string> FilesOf(const TmeEngineTable& table) const;           // with rows, indexes and texts
  std::vector<std::string> FilesWithoutData(const TmeEngineTable& table) const;  // what is left of a lost table
  bool RestoreBeginning(TmeEngineTable& table, const std::string& file);         // true: it never had rows

  void LeadToRepair();  // from now on every error about damage tells in plain words what to do

  // Rows for what has none any more (lost_rows.cpp). After a repair they are due as long as the mark lies there: the
  // program may have been killed in it.
  std::string RepairMark() const;
  void CheckForLostTables();
  std::vector<std::string> MissingTables() const;  // none in a new book, which has no table yet
  bool NewestAreMissing() const;
  void RestoreLostRows();
  void RestoreVisits();
  void RestoreUsers();

  int UserNum() const { return static_cast<int>(UserTableUserNum->AsInteger()); }
  void LimitToUser();
  void LimitToVisit();
  TPlace Place() const;
  void GoTo(const TPlace& place);
  void LoseUser();

  // Runs it alone in the book, and as one transaction. Datasets tell nobody meanwhile; afterwards they are limited to
  // the current user and visit again. What fails has changed nothing.
  void WithBookLocked(const std::function<void()>& work);
  void Change(const std::function<void()>& work);
  // Says for whom one waits when that takes too long, and that a disk is full or cannot be written.
  void InPlainWords(const std::function<void()>& work) const;
  void Explain(const std::exception& error) const;  // raises the same in plain words, if there are any
  [[noreturn]] void RaiseBusy() const;
  [[noreturn]] void RaiseNotWritten() const;

  using TRows = std::map<int, TVariants>;  // stored rows by their AutoInc
  void StartVisit(const TVariants& values, bool is_new);
  void CopyRows(TmeEngineTable& stored, TMemoryDataSet& rows, TRows& before);
  int StoreVisit(TUseChanges& uses);  // answers the number of its current result
  int StoreRows(TMemoryDataSet& rows, TmeEngineTable& stored, TRows& before, TUseChanges& uses);
  void StoreChanges(TmeEngineTable& stored, TVariants& before, const TVariants& after, TUseChanges& uses);
  [[noreturn]] void RaiseDeleted(const TUseChanges& uses);
  void DeleteRows(TmeEngineTable& table, TUseChanges* uses);

  void OpenQuery(TEngineQuery& query, int show_num, TDateTime date);
  void CloseQuery(TEngineQuery& query);

  std::string folder_;
  std::vector<std::string> lost_tables_, cut_tables_, kept_files_;  // of the last repair
  std::vector<std::string> missing_tables_;                         // which led to it
  bool restored_rows_ = false;                                      // there were lost ones
  bool led_to_repair_ = false, is_away_ = false;
  std::unique_ptr<TReaders> readers_;
  int user_num_ = 0;                                   // whom the tables are limited to
  int quiet_ = 0;                                      // rows move by themselves: nobody changes the user or the visit
  std::map<const TmeEngineTable*, int> old_versions_;  // of tables that are being upgraded
  bool editing_visit_ = false, new_visit_ = false;
  TVariants visit_before_;  // the stored rows of the visit being written, as they were
  TRows results_before_, costs_before_;
};
