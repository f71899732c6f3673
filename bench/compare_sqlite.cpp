#include <sqlite3.h>

#include <stdexcept>

#include "bench/compare.h"

namespace {

constexpr int JulianDay = 2415019;  // of day 0: SQLite's date functions take such numbers

class TSQLite : public TSide {
 public:
  // A statement that is prepared once.
  class TStatement {
   public:
    TStatement(sqlite3* database, const std::string& sql) : database_(database) {
      if (sqlite3_prepare_v3(database, sql.c_str(), -1, SQLITE_PREPARE_PERSISTENT, &statement_, nullptr) != SQLITE_OK)
        Fail();
    }
    ~TStatement() { sqlite3_finalize(statement_); }
    TStatement(const TStatement&) = delete;

    void Bind(int at, int value) { sqlite3_bind_int(statement_, at, value); }
    void Bind(int at, double value) { sqlite3_bind_double(statement_, at, value); }
    void Bind(int at, const std::string& value) {
      sqlite3_bind_text(statement_, at, value.data(), static_cast<int>(value.size()), SQLITE_STATIC);
    }
    bool Next() {
      const int result = sqlite3_step(statement_);
      if (result == SQLITE_ROW) return true;
      if (result != SQLITE_DONE) Fail();
      sqlite3_reset(statement_);
      return false;
    }
    int Int(int column) { return sqlite3_column_int(statement_, column); }
    double Float(int column) { return sqlite3_column_double(statement_, column); }
    std::string Text(int column) {
      const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
      return {text, static_cast<std::size_t>(sqlite3_column_bytes(statement_, column))};
    }

    template <class... T>
    TStatement& Run(const T&... values) {
      int at = 0;
      (Bind(++at, values), ...);
      return *this;
    }

   private:
    [[noreturn]] void Fail() { throw std::runtime_error(sqlite3_errmsg(database_)); }
    sqlite3* database_;
    sqlite3_stmt* statement_ = nullptr;
  };

  explicit TSQLite(const std::string& folder) {
    if (sqlite3_open((folder + "/book.db").c_str(), &database_) != SQLITE_OK) throw std::runtime_error("No database");
    // The fastest way that still lasts through a power cut, and a cache for all of the rows.
    Do("PRAGMA journal_mode = WAL");
    Do("PRAGMA synchronous = FULL");
    Do("PRAGMA cache_size = -65536");
    Do("CREATE TABLE Results (AutoInc INTEGER PRIMARY KEY, UserNum INTEGER, Date INTEGER, ShowNum INTEGER,"
       " ClassNum INTEGER, DudidNum INTEGER, Place INTEGER, NumRiders INTEGER, JudgeNum1 INTEGER,"
       " PointSystemNum INTEGER, PrizeMoney REAL, ClassFee REAL, JudgeNum2 INTEGER, JudgeNum3 INTEGER,"
       " JudgeNum4 INTEGER, JudgeNum5 INTEGER, JudgeNum6 INTEGER, JudgePlace1 INTEGER, JudgePlace2 INTEGER,"
       " JudgePlace3 INTEGER, JudgePlace4 INTEGER, JudgePlace5 INTEGER, JudgePlace6 INTEGER, JudgePoints1 REAL,"
       " JudgePoints2 REAL, JudgePoints3 REAL, JudgePoints4 REAL, JudgePoints5 REAL, JudgePoints6 REAL,"
       " ClassPoints REAL, Remark TEXT)");
    Do("CREATE INDEX DateIndex ON Results (UserNum, Date)");
    Do("CREATE TABLE Journal (Number INTEGER PRIMARY KEY, Memo TEXT)");

    Prepare(begin_, "BEGIN");
    Prepare(commit_, "COMMIT");
    Prepare(append_,
            "INSERT INTO Results (UserNum, Date, ShowNum, ClassNum, DudidNum, Place, NumRiders, JudgeNum1,"
            " PointSystemNum, PrizeMoney, ClassFee, JudgePlace1, JudgePoints1, ClassPoints, Remark)"
            " VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)");
    Prepare(find_, "SELECT ClassPoints FROM Results WHERE AutoInc = ?");
    Prepare(walk_,
            "SELECT Date, ShowNum, ClassNum, Place, ClassPoints FROM Results INDEXED BY DateIndex"
            " ORDER BY UserNum, Date");
    Prepare(visit_, "SELECT Date, ShowNum, ClassNum, Place, ClassPoints FROM Results WHERE UserNum = ? AND Date = ?");
    Prepare(points_,
            "SELECT Date, ShowNum, ClassNum, Place, ClassPoints FROM Results WHERE UserNum = ?"
            " AND ShowNum = ? AND ClassPoints > 0 AND CAST(strftime('%Y', Date) AS INTEGER) = ?"
            " ORDER BY ClassNum, Date");
    Prepare(filter_, "SELECT AutoInc FROM Results WHERE Remark = ?");
    Prepare(append_text_, "INSERT INTO Journal (Number, Memo) VALUES (?, ?)");
    Prepare(change_text_, "UPDATE Journal SET Memo = ?2 WHERE Number = ?1");
    Prepare(read_text_, "SELECT Memo FROM Journal WHERE Number = ?");
  }

  void BeginTransaction() override { begin_->Next(); }
  void Commit() override { commit_->Next(); }

  void Append(const TClassResult& r) override {
    append_
        ->Run(r.User, r.Day + JulianDay, r.Show, r.Class, r.Horse, r.Place, r.Riders, r.Judge, r.PointSystem,
              r.PrizeMoney, r.ClassFee, r.Place, r.Points, r.Points, r.Remark)
        .Next();
  }

  double FindByNumber(int number) override {
    find_->Run(number).Next();
    const double points = find_->Float(0);
    find_->Next();
    return points;
  }

  double WalkInDateOrder() override { return SumOf(*walk_); }
  double ReadVisit(int user, int day) override { return SumOf(visit_->Run(user, day + JulianDay)); }

  double YearlyPoints(int user, int show, int year) override {
    double sum = 0;
    for (points_->Run(user, show, year); points_->Next();) sum += points_->Float(4);
    return sum;
  }

  double FilterByRemark(const std::string& remark) override {
    double sum = 0;
    for (filter_->Run(remark); filter_->Next();) sum += filter_->Int(0);
    return sum;
  }

  void AppendText(int number, const std::string& text) override { append_text_->Run(number, text).Next(); }
  void ChangeText(int number, const std::string& text) override { change_text_->Run(number, text).Next(); }
  std::size_t ReadText(int number) override {
    read_text_->Run(number).Next();
    const std::string text = read_text_->Text(0);
    read_text_->Next();
    return text.size();
  }

 private:
  using TPrepared = std::unique_ptr<TStatement>;

  void Do(const char* sql) {
    if (sqlite3_exec(database_, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
      throw std::runtime_error(sqlite3_errmsg(database_));
  }
  void Prepare(TPrepared& statement, const char* sql) { statement = std::make_unique<TStatement>(database_, sql); }

  static double SumOf(TStatement& rows) {
    double sum = 0;
    while (rows.Next()) sum += rows.Int(0) - JulianDay + rows.Int(1) + rows.Int(2) + rows.Int(3) + rows.Float(4);
    return sum;
  }

  sqlite3* database_ = nullptr;
  TPrepared begin_, commit_, append_, find_, walk_, visit_, points_, filter_, append_text_, change_text_, read_text_;
};

}  // namespace

std::unique_ptr<TSide> OpenSQLite(const std::string& folder) { return std::make_unique<TSQLite>(folder); }
