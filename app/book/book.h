#pragma once

#include <exception>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "app/book/book_window.h"
#include "app/book/readers.h"
#include "db/session/auto_table.h"
#include "db/session/engine_database.h"
#include "db/session/engine_query.h"
#include "platform/data/data_source.h"
#include "platform/data/memory_dataset.h"

class TUseChanges;

// What keeps a book from being read or written, though no table is damaged: the text can be shown as it is.
struct EBookError : EDatabaseError {
  using EDatabaseError::EDatabaseError;
};

// Another copy of the program keeps a table or a row longer than one likes to wait. The text names its reader.
struct EBookBusy : EBookError {
  using EBookError::EBookError;
};

// What this copy of the program shows has been deleted or changed in another one. The tables show what is there now.
struct EBookGone : EDatabaseError {
  using EDatabaseError::EDatabaseError;
};

// The record book's tables and the rules that hold among them, for programs with and without windows.
//
// Moving Users limits Journal, Photos, UserShows, Results and UserCosts to that user; moving UserShows limits Results
// and UserCosts to that visit and Shows to its show. The shared lists (Horses, Classes, Judges, Shows, PointSystems,
// CostCategories) are found by number: `FindNumber(*HorsesTable, number)` (rows.h). "Dudid" means horse, in the names
// of fields, windows and files; riders never read it.
//
// What fails raises an error whose text can be shown, and has changed nothing.
class TBook : public TComponent {
  CLASS_OF(TBook, TComponent)
 public:
  // A descendant's constructor calls ReadDescriptionOf(*this), which makes the components. Nothing is opened yet.
  explicit TBook(TComponent* owner);
  ~TBook() override;

  TBookWindow* Window = nullptr;  // null: the program has none

  // --- Opening (book.cpp) ------------------------------------------------------------------------------------------

  // Connects to the folder, which is created when it is missing, brings tables of older versions up to date, creates
  // what is missing, opens all and fills the users menu. May be called again.
  //
  // There is one open book in a process, for it sets up the default session.
  void OpenBook(const std::string& folder);

  void OpenAllTables();
  void CloseAllTables();
  void FillUsersMenu();
  bool AllTablesInBrowseMode() const;  // no table and no visit is being edited

  bool CanWrite() const;       // false: the folder, or one of its files, can only be read
  void CheckCanWrite() const;  // raises that in plain words

  // --- Repair (repair.cpp) -----------------------------------------------------------------------------------------

  // An error that says that a table is damaged, and which one.
  static bool NeedsRepair(const std::exception& error);
  static std::string DamagedTable(const std::exception& error);
  // An error whose text tells riders what to do: about damage, or because another copy has been writing for too long.
  static bool IsExplained(const std::exception& error);

  // Repairs every table; raises what a repair raises. Either way the tables are open again afterwards, with the same
  // user and visit as before. Nobody else may have the book open.
  //
  // Afterwards each number that a row refers to has a row, if need be one named after it ("Horse 7", "Rider 1"), each
  // result has its visit, and the counters are right. Copies of damaged files stay beside them, with "~" or ".damaged"
  // in their names, but none of the riders' table (RemoveWorkFiles).
  bool RepairAllTables();
  void CheckNobodyElse() const;      // raises when another copy of the program has the book open
  std::string RepairLosses() const;  // what the last repair could not keep, in words for the user; empty: nothing

  // --- Other copies of the program (shared_rows.cpp) ---------------------------------------------------------------

  // Several may have the same book open. Nobody waits for a window that another one has left open, only for a change
  // that is being stored, and after a second or two that raises EBookBusy. Windows do it like this:
  //
  //   book.Reread(table);   before the row that it shows is changed, deleted or printed
  //   table.Edit(); ...
  //   book.PostRow(table);
  //
  // Reread raises EBookGone when the row has been changed or deleted there; the table then shows what is there now, and
  // no neighbour takes the row's place. When the user is gone, the windows close and nobody's book is open.
  void Reread(TDataSet& table);

  // Stores the row that is being written, new or changed. What was changed there in other fields stays. Where both have
  // changed the same, or the row or its user is gone, that raises EBookGone. The row is still being written then, and
  // the next PostRow stores it.
  void PostRow(TDataSet& table);

  bool FindUser(int user_num);  // makes that user the current one, under any name

  // How the files begin in which unsaved work waits, beside the tables. The user's number and "-" follow.
  static constexpr std::string_view UnsavedWork = "Unsaved-";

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

  // Deletes the current row. Raises "Cannot Delete, It's being used" where something refers to it, where it is one of
  // the program's own, and while a visit is being written.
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
  bool EditingNewVisit() const { return editing_visit_ && new_visit_; }
  bool HasVisit(TDateTime date);  // the current user has one on that day; nothing moves
  bool HasShow(int show_num);     // the list has it

  // What was stored of the visit when it was opened: SaveVisit stores only what differs from it. A visit that is put
  // aside takes this along, or its old rows would be written over those of another copy of the program.
  using TRows = std::map<int, TVariants>;  // by their AutoInc; FieldsOf names the values (rows.h)
  struct TStoredVisit {
    TVariants Visit;
    TRows Results, Costs;
    bool operator==(const TStoredVisit&) const = default;
  };
  TStoredVisit VisitBefore;

  // Posts what is still being edited in the three, and stores what was changed in one transaction, use counters
  // included. The visit is then the current one, on the result that was current here. After an error it is still being
  // written. For rows of another copy of the program the same holds as with PostRow; EBookGone also names what was
  // chosen here and deleted there.
  void SaveVisit();
  void CancelVisit();  // forgets it; nothing when no visit is being written

  // Deletes the current visit with its results and costs. A window asks before, and what another copy of the program
  // has stored in the visit since then raises EBookGone.
  //
  //   const auto seen = book.StoredVisit();
  //   if (AskToDelete(...)) book.DeleteCurrentVisit(seen);
  TStoredVisit StoredVisit();  // the tables show the same then
  void DeleteCurrentVisit(const TStoredVisit& seen);

  // Deletes the current user with journal, photos, visits, results and costs. The neighbour is the current one then.
  void DeleteCurrentUser();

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

  // Fields, named after table and field. All others are found by name: `ResultsTable->FieldByName("ClassNum")`.
  TField *UserTableUser = nullptr, *UserTableUserNum = nullptr, *UserTablePassword = nullptr,
         *UserTableWantPassword = nullptr, *UserTablePasswordHash = nullptr;
  TField *JournalTableDate = nullptr, *JournalTableMemo = nullptr, *PhotoTablePhoto = nullptr;
  TField *ShowTableShow = nullptr, *ShowTableShowNum = nullptr;
  TField *ResultsTableAutoInc = nullptr, *ResultsTableDudidNum = nullptr, *ResultsTablePlace = nullptr,
         *ResultsTableNumRiders = nullptr, *ResultsTablePointSystemNum = nullptr, *ResultsTablePrizeMoney = nullptr,
         *ResultsTableClassFee = nullptr, *ResultsTableClassPoints = nullptr, *ResultsTableDudidName = nullptr;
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
  void UserRowNew(TDataSet* row);  // of the journal or the album: it is the current user's
  void VisitRowNew(TDataSet* table);
  void PointQueryCalcFields(TDataSet* query);
  void TableBeforeEdit(TDataSet* table);
  void TableError(TDataSet* table, EDatabaseError& error, TDataAction& action);  // says it in plain words

  void Loaded() override;
  void BeforeDestruction() override;

 private:
  class TQuiet;
  struct TPlace {
    int User = 0;
    TDateTime Visit = 0;
  };

  std::vector<TmeEngineTable*> Tables() const;         // in the order of their description, in which they open
  std::vector<TmeEngineTable*> TablesOfUsers() const;  // whose rows belong to one user each, by their UserNum
  void MakeFields();  // a component for each of the Fields that the description of a table lists

  std::vector<std::string> Files() const;  // all that may be there, with their folder
  void OwnFiles() const;
  bool IsLost(TmeEngineTable& table) const;
  void OpenTable(TmeEngineTable& table);  // and brings its fields up to date before
  void OrRepair(const TmeEngineTable& table, const std::function<void()>& work) const;
  void InsertDefaultRows();

  // Upgrade (table_upgrade.cpp).
  void RemoveWorkFiles() const;
  void UpgradeTable(TmeEngineTable& table);  // its fields; its rows once all are open
  void ApplyUpgradeFixes();
  void UpgradeUsersTable();
  void UpgradeResultsTable();
  void UpgradeUserShowsTable();
  void FinishUpgrade();
  void DeleteLeftovers(bool is_repaired);
  static bool IsOlder(TmeEngineTable* table);  // than what this program writes
  // In a table from a version before that one, `fix_row` is called on each row.
  void FixOldRows(TmeEngineTable& table, int version, const std::function<void()>& fix_row);

  // False: damage stops the work. What says nothing about the table, such as a full disk, is raised.
  bool Succeeds(const TmeEngineTable& table, const std::function<void()>& work) const;
  void RepairJournal();
  void RepairTable(TmeEngineTable& table);
  std::string RepairMark() const;  // a file that lies there until a repair is complete: the program may be killed in it
  void RestoreReferences(bool is_repaired);  // references.cpp
  void SpeakPlainly();  // from now on an error says what to do about damage, and for whom one waits

  int UserNum() const { return static_cast<int>(UserTableUserNum->AsInteger()); }
  void LimitToUser();
  void LimitToVisit();
  TPlace Place() const;
  void GoTo(const TPlace& place);
  void ReaderGone();
  std::string Reader() const { return Window ? Window->Reader() : ""; }

  // Runs it alone in the book, and as one transaction. Datasets tell nobody meanwhile; afterwards they are limited to
  // the current user and visit again. What fails has changed nothing.
  void WithBookLocked(const std::function<void()>& work);
  void Change(const std::function<void()>& work);
  // Says for whom one waits when that takes too long, and that a disk is full or cannot be written.
  void InPlainWords(const std::function<void()>& work) const;
  void Explain(const std::exception& error) const;  // raises the same in plain words, if there are any
  static bool IsBusy(int code);
  std::string BusyWords() const;
  [[noreturn]] void RaiseBusy() const;
  [[noreturn]] void RaiseNotWritten() const;

  void StartVisit(const std::string& fields, const TVariants& values, bool is_new);
  void CopyRows(TmeEngineTable& stored, TMemoryDataSet& rows, TRows& before);
  int StoreVisit(TUseChanges& uses);  // answers the number of its current result
  int StoreRows(TMemoryDataSet& rows, TmeEngineTable& stored, TRows& before, TUseChanges& uses);
  void StoreChanges(TmeEngineTable& stored, TVariants& before, const TVariants& after, TUseChanges& uses);
  [[noreturn]] void RaiseDeleted(const TUseChanges& uses);
  void DeleteRows(TmeEngineTable& table, TUseChanges& uses);

  void OpenQuery(TEngineQuery& query, int show_num, TDateTime date);
  void CloseQuery(TEngineQuery& query);

  std::string folder_;
  std::vector<std::string> lost_tables_, cut_tables_;  // of the last repair: all of them is gone, or some
  bool restored_names_ = false;                        // rows got a number for their name
  std::unique_ptr<TReaders> readers_;
  int user_num_ = 0;  // whom the tables are limited to
  int quiet_ = 0;     // rows move by themselves: nobody changes the user or the visit
  bool editing_visit_ = false, new_visit_ = false;
};
