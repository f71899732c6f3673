/*
 * Makes random statements as pairs of texts, one for each engine, and checks that both engines
 * answer with equal rows and equal counts of changed rows. TStatements draws a statement from a
 * seeded generator and puts it together from TSql pieces, which carry both texts, the parameters
 * and a note on NULL. TOtherEngine runs the SQLite text, and the fixture runs the other one in
 * several forms. Making a statement also leaves notes about it in Ordered, OneGroup and Turned;
 * Compare has to read them before the next statement is made, since that clears them.
 */
#include <sqlite3.h>

#include <algorithm>
#include <random>

#include "db/sql/execution_testing.h"

// Thousands of random statements, run here and by SQLite on tables with the same rows, must give the same. They keep to
// what the dialect and standard SQL mean alike: docs/sql.md tells where they part. --gtest_random_seed=n makes others.
// Each query also runs on the same tables without any index, and with the tables of its joins turned round.

namespace {

// Owns one SQLite connection to a database in memory, which vanishes when the connection closes.
// Copies are forbidden because each would close the same connection.
class TOtherEngine {
 public:
  TOtherEngine() {
    sqlite3_open(":memory:", &database_);
    // Without this SQLite's LIKE takes upper and lower case ASCII letters for the same.
    Run("PRAGMA case_sensitive_like = ON");
  }
  ~TOtherEngine() { sqlite3_close(database_); }
  TOtherEngine(const TOtherEngine&) = delete;
  TOtherEngine& operator=(const TOtherEngine&) = delete;

  std::vector<std::string> Run(const std::string& sql, const std::vector<TExpValue>& parameters = {}) {
    std::vector<std::string> rows;
    sqlite3_stmt* statement = nullptr;
    // When preparing fails SQLite leaves the statement null, so there is nothing to finalize
    // before the throw.
    if (sqlite3_prepare_v2(database_, sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
      throw Exception(sqlite3_errmsg(database_));
    for (std::size_t i = 0; i < parameters.size(); ++i) {
      const TExpValue& value = parameters[i];
      // SQLite numbers its parameters from 1.
      const int place = static_cast<int>(i) + 1;
      // Only texts and integers can be bound. Any other type, NULL included, would go in as its
      // Integer field, so a new kind of parameter needs a branch here.
      if (value.IsText())
        sqlite3_bind_text(statement, place, value.Text.data(), static_cast<int>(value.Text.size()), SQLITE_TRANSIENT);
      else
        sqlite3_bind_int64(statement, place, value.Integer);
    }
    // The loop ends at the last row and at an error alike. Which of the two it was shows below,
    // where sqlite3_finalize returns the error of the last step.
    while (sqlite3_step(statement) == SQLITE_ROW) {
      std::string& row = rows.emplace_back();
      for (int i = 0; i < sqlite3_column_count(statement); ++i) row += (i > 0 ? "|" : "") + ShowColumn(statement, i);
    }
    if (sqlite3_finalize(statement) != SQLITE_OK) throw Exception(sqlite3_errmsg(database_));
    return rows;
  }
  // SQLite keeps this count until its next INSERT, UPDATE or DELETE; a SELECT in between does not
  // change it.
  int ChangedRows() const { return sqlite3_changes(database_); }

 private:
  static std::string ShowColumn(sqlite3_stmt* statement, int column) {
    switch (sqlite3_column_type(statement, column)) {
      case SQLITE_NULL: return "NULL";
      // SQLite's own text for a whole number in a float column ends in ".0", so floats take the
      // engine's spelling instead.
      case SQLITE_FLOAT: return FloatToSQLText(sqlite3_column_double(statement, column));
      default: return reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
    }
  }

  sqlite3* database_ = nullptr;
};

// A piece of SQL as each of them writes it.
struct TSql {
  // These constructors convert silently, so that plain literals can be added to pieces. A piece
  // made from strings starts without parameters and not Nullable, even if the strings come from
  // another piece.
  TSql(const char* text) : Ours(text), Theirs(text) {}
  TSql(const std::string& text) : Ours(text), Theirs(text) {}
  TSql(std::string ours, std::string theirs) : Ours(std::move(ours)), Theirs(std::move(theirs)) {}

  std::string Ours, Theirs;
  // They stand in the order of the question marks, which must be the same in both texts. Adding
  // pieces from left to right keeps it so.
  std::vector<TExpValue> Parameters = {};
  bool Nullable = false;  // it may be NULL, or a condition that reads such a value

  TSql& operator+=(const TSql& other) {
    Ours += other.Ours;
    Theirs += other.Theirs;
    Parameters.insert(Parameters.end(), other.Parameters.begin(), other.Parameters.end());
    Nullable = Nullable || other.Nullable;
    return *this;
  }
};
TSql operator+(TSql a, const TSql& b) { return a += b; }

enum TKind { Number, Word, Real, Date, Moment };
struct TColumn {
  const char* Name;
  TKind Kind;
  bool Nullable;
};
// The flags are a promise about the data: Row, and the values that Change sets, may put NULL only
// into columns marked true. Comparisons are chosen by these flags, and a NULL in B or W would make
// the engines differ.
constexpr TColumn Columns[] = {{"K", Number, false}, {"A", Number, true}, {"B", Number, false},
                               {"S", Word, true},    {"W", Word, false},  {"F", Real, true},
                               {"D", Date, false},   {"P", Moment, true}, {"E", Number, true}};  // E has no values
// Some words hold the signs of patterns as plain letters. In LIKE only '%' and '_' are special:
// "a*%" finds "a*t" but not "ant".
constexpr const char* Words[] = {"ant", "bee", "Bee", "cat", "catfish", "dog", "50%", "a_t", "a*t", "[c]", "o'k"};
constexpr const char* Patterns[] = {"cat%", "%e",   "_e_", "dog",  "a%t",  "%t%", "%%", "_", "%_%",  "a_t",
                                    "50_",  "[c]%", "a*%", "c_t%", "%o'k", "?e?", "",   "%", "__t%", "%e%e"};
constexpr const char* EdgesOfTime[] = {"0001-01-01", "1582-10-15", "1899-12-29",
                                       "1899-12-30", "1900-03-01", "9999-12-31"};
// WithoutIndexes recognizes a table by 'T' and a digit from 0 to 2, so other names need a change
// there as well.
constexpr const char* Tables[] = {"T0", "T1", "T2"};

class TStatements {
 public:
  explicit TStatements(unsigned seed) : random_(seed) {}

  bool Ordered = false;   // the rows of the last statement have only one order
  bool OneGroup = false;  // it gives one row, and SQLite none when there is nothing to sum up

  // Its joins, and the same with the tables in another order.
  std::vector<std::pair<std::string, std::string>> Turned;

  // Gives 0 to count - 1, and count must be above 0. As a condition Up(4) holds in three of four
  // cases.
  int Up(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
  template <class T, std::size_t n>
  const T& Any(const T (&values)[n]) {
    return values[Up(n)];
  }

  TSql Select() {
    Begin();
    // Of eight draws one makes a single group, two make groups, one a union, and four a plain
    // SELECT.
    switch (Up(8)) {
      case 0: return OneGroupSelect();
      case 1:
      case 2: return GroupedSelect();
      case 3: return Union();
      default: return PlainSelect();
    }
  }

  TSql Change() {
    Begin();
    const std::string table = Any(Tables);
    // There are no aliases in these statements, so columns are qualified with the name of the
    // table itself.
    tables_ = {{table, false}};
    switch (Up(10)) {
      case 0: return "DELETE FROM " + TSql(table) + " WHERE " + Condition(2);
      // Keys change places while the table is read in their order, each once.
      case 8: return "UPDATE " + TSql(table) + " SET K = 0 - K WHERE " + Condition(2);
      // Each row has one match at most: keys are unique.
      case 9: {
        const std::string other = Any(Tables);
        // An update from the table itself is left out; rows whose keys the case above has turned
        // negative are deleted instead.
        if (other == table) return "DELETE FROM " + TSql(table) + " WHERE K < 0";
        const std::string from = " WHERE " + table + ".B = " + other + ".K", set = " SET A = " + other + ".B";
        // The target stands in the FROM list here, but not in SQLite's, where it would be joined
        // as a second copy of itself.
        return {"UPDATE " + table + set + " FROM " + table + ", " + other + from,
                "UPDATE " + table + set + " FROM " + other + from};
      }
      case 1:
        // Copies get keys of their own. Only keys from 1 to 9,999 are copied, and each copy adds a
        // new multiple of 10,000: key 7 becomes 30007 in the third copy. The ranges cannot meet,
        // and copies are not copied again.
        return "INSERT INTO " + TSql(table) + " SELECT K + " + std::to_string(next_key_ += 10000) +
               ", A, B, S, W, F, D, P, E FROM " + Any(Tables) + " WHERE K < 10000 AND K > " + std::to_string(Up(10000));
      case 2:
      case 3:
      case 4: return "INSERT INTO " + TSql(table) + " VALUES (" + Row(++key_) + ")";
      default: {
        // One of the two: a second value would see the new first one here, and the old one there.
        TSql sql = "UPDATE " + TSql(table) + (Up(2) ? " SET A = " + Integer(2) : " SET B = " + NotNull(2));
        // These two may join the assignment above, because Integer reads neither S nor F, and F
        // reads only itself.
        if (Up(2)) sql += TSql(", S = ") + (Up(3) ? TSql(Quoted(Any(Words))) : TSql("NULL")) + ", F = F + 1";
        return sql + " WHERE " + Condition(2);
      }
    }
  }

  // The values follow the column order of the CREATE TABLE statements. F gets only quarters or
  // whole numbers, which a double holds exactly, so its sums do not depend on the order in which
  // rows are read.
  std::string Row(int key) {
    return std::to_string(key) + ", " + OrNull(std::to_string(Up(10))) + ", " + std::to_string(Up(6) - 2) + ", " +
           OrNull(Quoted(Any(Words))) + ", " + Quoted(Any(Words)) + ", " +
           OrNull(std::to_string(Up(9)) + Any({".25", ".0"})) + ", " + Quoted(Day()) + ", " +
           OrNull(Quoted(Day() + Any({" 00:00", " 12:30"}))) + ", NULL";
  }
  // All tables share the counter: at first T0 has the keys 1 to 25, T1 26 to 50 and T2 51 to 75.
  int NextKey() { return ++key_; }

 private:
  struct TTable {
    std::string Name;
    // An outer join may fill this table's columns with NULL, even those that have a value in every
    // stored row.
    bool Optional;
  };

  void Begin() {
    tables_.clear();
    Turned.clear();
    Ordered = OneGroup = false;
  }
  std::string OrNull(const std::string& value) { return Up(5) ? value : "NULL"; }
  static std::string Quoted(const std::string& text) { return "'" + ReplaceText(text, "'", "''") + "'"; }
  // Dates are written year first with fixed widths. SQLite stores them as text, and only so does
  // the order of the texts equal the order of the days.
  std::string Day() {
    if (Up(8) == 0) return Any(EdgesOfTime);
    return "200" + std::to_string(Up(4)) + "-0" + std::to_string(Up(9) + 1) + "-15";
  }

  // --- Values
  TSql Column(TKind kind, bool may_be_null = true) {
    // Draws until a column fits, so one has to exist. Real and Moment have no column without NULL:
    // asking for one with may_be_null false would never return. From keeps at least one table that
    // is not Optional, and tables_ must not be empty.
    for (;;) {
      const TColumn& column = Any(Columns);
      const TTable& table = tables_[static_cast<std::size_t>(Up(static_cast<int>(tables_.size())))];
      const bool nullable = column.Nullable || table.Optional;
      if (column.Kind != kind || (nullable && !may_be_null)) continue;
      TSql sql(table.Name + "." + column.Name);
      sql.Nullable = nullable;
      return sql;
    }
  }
  TSql Constant(TKind kind) {
    if (kind == Date) return "'200" + std::to_string(Up(4)) + "-05-01'";
    if (kind == Real) return std::to_string(Up(9)) + ".25";
    if (kind == Word) {
      const char* word = Any(Words);
      if (Up(3)) return Quoted(word);
      return Parameter({.Type = eftString, .Text = word});
    }
    // Numbers run from -2 to 9. A Moment has no branch of its own and would end up here;
    // InstantConstant makes those.
    const int number = Up(12) - 2;
    return Up(3) ? TSql(std::to_string(number)) : Parameter({.Type = eftInt32, .Integer = number});
  }
  // A date, which counts as its midnight, or a moment.
  TSql Instant(bool may_be_null = true) {
    const TKind kind = Any({Date, Moment});
    TSql sql = Column(may_be_null ? kind : Date, may_be_null);
    // In SQLite '2001-03-15' is a shorter text than '2001-03-15 00:00' and would sort before it.
    // With the time added, a date equals its midnight there too.
    if (sql.Ours.back() == 'D') sql.Theirs = "(" + sql.Theirs + " || ' 00:00')";
    return sql;
  }
  TSql InstantConstant() {
    const std::string text = Quoted(Day() + Any({" 00:00", " 12:30"}));
    return {"CAST(" + text + " AS TIMESTAMP)", text};
  }
  static TSql Parameter(const TExpValue& value) {
    TSql sql = "?";
    sql.Parameters = {value};
    return sql;
  }
  // Of columns that have a value: docs/sql.md tells how empty texts differ.
  TSql Letters() {
    const TSql word = Column(Word, false);
    switch (Up(6)) {
      case 0: return "UPPER(" + word + ")";
      case 1: return "LOWER(" + word + ")";
      case 2: return word + " || '-' || " + word;
      case 3: {
        const std::string from = std::to_string(1 + Up(2)), count = std::to_string(1 + Up(2));
        // Every word has at least three letters, so starting at 1 or 2 leaves no empty text. The
        // texts are taken out of word one by one, which loses its flag and parameters; a column
        // that is never NULL has neither.
        return TSql("SUBSTRING(" + word.Ours + " FROM " + from + " FOR " + count + ")",
                    "SUBSTR(" + word.Theirs + ", " + from + ", " + count + ")");
      }
      default: return word;
    }
  }
  TSql Integer(int depth) {
    // At depth 0 this gives a plain column, which ends the recursion.
    switch (depth > 0 ? Up(10) : 9) {
      case 0: return "(" + Integer(depth - 1) + Any({" + ", " - "}) + Integer(depth - 1) + ")";
      case 1: return "ABS(" + Integer(depth - 1) + ")";
      case 2: return Coalesced(depth);
      case 3: {
        TSql date = Column(Date);
        date.Ours = "EXTRACT(YEAR FROM " + date.Ours + ")";
        // strftime gives a text, which SQLite would not find equal to a number without the cast.
        date.Theirs = "CAST(strftime('%Y', " + date.Theirs + ") AS INTEGER)";
        return date;
      }
      case 4: return std::to_string(Up(9));
      case 5: return Chosen(depth);
      case 6: return "LENGTH(" + Column(Word, false) + ")";
      default: return Column(Number);
    }
  }
  TSql Chosen(int depth) {
    const TSql test = Comparison(Column(Number), std::to_string(Up(9)), false);
    const TSql yes = Integer(depth - 1), no = Integer(depth - 1);
    TSql sql = TSql("IF(", "IIF(") + test + TSql(" THEN ", ", ") + yes + TSql(" ELSE ", ", ") + no + ")";
    // A test that reads NULL chooses ELSE in both engines, so only the two results decide whether
    // the whole may be NULL.
    sql.Nullable = yes.Nullable || no.Nullable;
    return sql;
  }
  TSql Coalesced(int depth) {
    TSql sql = "COALESCE(" + Integer(depth - 1) + ", 3)";
    sql.Nullable = false;
    return sql;
  }
  // For column B, which has to keep a value in each row. An expression that may be NULL is
  // dropped, and a new one is drawn inside COALESCE.
  TSql NotNull(int depth) {
    TSql sql = Integer(depth);
    return sql.Nullable ? Coalesced(depth) : sql;
  }

  // --- Conditions. A NULL makes every comparison false here and unknown there: the same, but for "<>" and below NOT.
  TSql Condition(int depth) {
    // At depth 0 only the simple tests 0 to 11 can come, so nesting ends there.
    const int form = Up(depth > 0 ? 16 : 12);
    if (form >= 14) return "(" + Condition(depth - 1) + " OR " + Condition(depth - 1) + ")";
    if (form >= 12) return "(" + Condition(depth - 1) + " AND " + Condition(depth - 1) + ")";
    TSql test = Test(form);
    // NOT goes only round a test that reads no NULL. Otherwise false here would turn true, while
    // unknown there stays unknown and drops the row.
    return test.Nullable || Up(4) ? test : "NOT (" + test + ")";
  }
  TSql Test(int form) {
    switch (form) {
      case 0: {
        TSql sql = Column(Any({Number, Word, Real})) + Any({" IS NULL", " IS NOT NULL"});
        // The test itself answers true or false even for NULL, so NOT may go round it.
        sql.Nullable = false;
        return sql;
      }
      case 1: return Column(Number) + " BETWEEN " + std::to_string(Up(5)) + " AND " + std::to_string(Up(9));
      case 2: return Up(2) ? InWithNull() : Column(Word) + " IN ('ant', 'cat', " + Constant(Word) + ")";
      case 3: return Column(Word) + " LIKE " + Quoted(Any(Patterns));
      // The subquery gives column B, which has no NULL, so the list on the right holds none
      // either.
      case 4: return Column(Number) + " IN (SELECT B FROM " + Any(Tables) + " WHERE A > " + Constant(Number) + ")";
      case 5: return Up(2) ? Comparison(Column(Word), Constant(Word), true) : Comparison(Letters(), Letters(), false);
      case 6: {
        const TKind kind = Any({Real, Date});
        return Comparison(Column(kind), Constant(kind), false);
      }
      case 7: return Comparison(Integer(1), Constant(Number), false);
      case 8: return Comparison(Instant(), Up(2) ? InstantConstant() : Instant(false), false);
      case 9:
        if (Up(2)) return Instant() + " BETWEEN " + InstantConstant() + " AND " + InstantConstant();
        return Instant() + " IN (" + InstantConstant() + ", " + InstantConstant() + ")";
      case 10: return Comparison(Column(Real), Column(Number, false), false);
      default:
        if (Up(2)) return ComparisonOfNulls();
        return Comparison(Column(Number), Column(Number, false), false);
    }
  }

  // --- What a NULL does here, told to the other engine in its own words: docs/sql.md.
  TSql InWithNull() {
    const TSql column = Column(Any({Number, Word}));
    const std::string values = column.Ours.back() == 'S' || column.Ours.back() == 'W' ? "'ant', 'a_t'" : "1, 4";
    // Here NULL in the list finds a NULL in the column; in SQLite it finds nothing, so IS NULL has
    // to say it. Their text is never unknown, and the result rightly stays not Nullable.
    return {column.Ours + " IN (" + values + ", NULL)",
            "(" + column.Theirs + " IS NULL OR " + column.Theirs + " IN (" + values + "))"};
  }
  TSql ComparisonOfNulls() {
    const bool texts = Up(2);
    const std::string op = Any({"=", "<>", "<", ">", "<=", ">="});
    const std::string a = Column(texts ? Word : Number).Ours, b = Column(texts ? Word : Any({Number, Real})).Ours;
    return {a + " " + op + " " + b, SameForNulls(a, op, b, texts)};
  }
  // Two NULLs are equal here. In texts NULL also orders like an empty text, so NULL < 'ant' holds.
  // In numbers an order with one NULL is false, but NULL <= NULL is true: the comparison is
  // unknown, and COALESCE falls back to "a IS b". "<>" has returned above, so an operator of two
  // signs is "<=" or ">=" there.
  static std::string SameForNulls(const std::string& a, const std::string& op, const std::string& b, bool texts) {
    if (op == "=") return "(" + a + " IS " + b + ")";
    if (op == "<>") return "(" + a + " IS NOT " + b + ")";
    if (texts) return "(COALESCE(" + a + ", '') " + op + " COALESCE(" + b + ", ''))";
    return "COALESCE(" + a + " " + op + " " + b + ", " + (op.size() > 1 ? a + " IS " + b : "0") + ")";
  }
  // Only the left side is asked for its flag, so b must not be Nullable. Of texts that may be NULL
  // just "=" is left, since the engines order NULL differently.
  TSql Comparison(const TSql& a, const TSql& b, bool texts) {
    if (a.Nullable) return a + (texts ? " = " : Any({" = ", " < ", " > ", " <= ", " >= "})) + b;
    return a + Any({" = ", " <> ", " < ", " > ", " <= ", " >= "}) + b;
  }

  // --- Queries
  // What a join compares. Here two NULLs match, but not those of a row that an outer join has not found.
  struct TJoinSides {
    TSql Old, New;
    bool MatchNulls = false;
  };
  // The table called name is not in tables_ yet, so Column draws the old side from earlier tables
  // only. Except in case 4 the old side has a value, and a NULL in P or F on the new side matches
  // nothing.
  TJoinSides Sides(const std::string& name) {
    switch (Up(5)) {
      case 4: {
        const TKind kind = Any({Number, Word});
        return {Column(kind), name + (kind == Number ? ".A" : ".S"), true};
      }
      case 0: return {Column(Word, false), name + ".W"};
      case 1: {
        const bool moment = Up(2);
        return {Instant(false), {name + (moment ? ".P" : ".D"), moment ? name + ".P" : "(" + name + ".D || ' 00:00')"}};
      }
      default: return {Column(Number, false), name + Any({".K", ".B", ".F"})};
    }
  }
  struct TJoin {
    // The join that gives the same rows when its two tables change places: left and right mirror
    // each other, and an inner join mirrors itself.
    const char *Kind, *Mirrored;
    std::string Table, Condition;
  };
  TSql From() {
    tables_ = {{"a", false}};
    const std::string first = std::string(Any(Tables)) + " a";
    std::vector<TJoin> joins;
    TSql sql = " FROM " + TSql(first);
    for (const std::string name : {"b", "c"}) {
      if (Up(2)) break;
      constexpr const char *left = " LEFT OUTER JOIN ", *right = " RIGHT OUTER JOIN ", *inner = " INNER JOIN ";
      const int kind = Up(5);
      if (std::all_of(tables_.begin(), tables_.end(), [](const TTable& table) { return table.Optional; })) break;
      const TJoinSides sides = Sides(name);
      TSql condition = " ON " + sides.Old + TSql(" = ", sides.MatchNulls ? " IS " : " = ") + sides.New;
      // IS would also match the NULLs of a row that an earlier outer join has not found. K has a
      // value in every stored row, so it tells the two apart. The alias is the first letter, hence
      // aliases of one letter.
      if (sides.MatchNulls) condition.Theirs += " AND " + sides.Old.Theirs.substr(0, 1) + ".K IS NOT NULL";
      // A column, since SQLite may take a constant of one join for a condition of all rows.
      if (Up(8) == 0) condition += Up(2) ? TSql(" AND 1 = 0", " AND " + name + ".K IS NULL") : TSql(" AND 2 > 1", "");
      // A right join keeps each row of the new table, so the tables before it may be missing from
      // now on.
      if (kind == 2)
        for (TTable& table : tables_) table.Optional = true;
      tables_.push_back({name, kind < 2});
      joins.push_back({kind < 2    ? left
                       : kind == 2 ? right
                                   : inner,
                       kind < 2    ? right
                       : kind == 2 ? left
                                   : inner,
                       std::string(Any(Tables)) + " " + name, condition.Ours});
      sql += TSql(joins.back().Kind) + joins.back().Table + condition;
    }
    // Keeps the text as it stands in the statement, since TurnedRound looks for exactly this text.
    if (!joins.empty()) Turned.push_back({sql.Ours, " FROM " + TurnRound(first, joins)});
    return sql;
  }

  // The same rows from tables in another order.
  std::string TurnRound(const std::string& first, const std::vector<TJoin>& joins) {
    const auto join = [](const TJoin& one) { return one.Kind + one.Table + one.Condition; };
    // "T0 a LEFT OUTER JOIN T1 b ON ..." becomes "T1 b RIGHT OUTER JOIN T0 a ON ...", with the
    // condition unchanged.
    const std::string turned = joins[0].Table + joins[0].Mirrored + first + joins[0].Condition;
    if (joins.size() == 1) return turned;
    const bool joins_first = joins[1].Condition.starts_with(" ON a."),
               both_inner = IsInner(joins[0]) && IsInner(joins[1]);
    // With two inner joins c can come first. The table that its condition names must follow at
    // once, and the remaining one goes last with the condition between a and b.
    if (both_inner && Up(3)) {
      const std::string inner = joins[0].Kind, &a = first, &b = joins[0].Table;
      return joins[1].Table + inner + (joins_first ? a : b) + joins[1].Condition + inner + (joins_first ? b : a) +
             joins[0].Condition;
    }
    const auto is_right = [](const TJoin& one) { return std::string_view(one.Kind).starts_with(" RIGHT"); };
    // When b and c both depend on a alone, their joins can change places. A right join forbids it,
    // because it also keeps rows that have no a.
    if (joins_first && std::ranges::none_of(joins, is_right) && Up(3)) return first + join(joins[1]) + join(joins[0]);
    return turned + join(joins[1]);
  }
  // Compares addresses, not letters. It works because From sets both pointers from the same
  // constant for an inner join.
  static bool IsInner(const TJoin& join) { return join.Kind == join.Mirrored; }

  TSql Where() { return Up(4) ? " WHERE " + Condition(3) : TSql(""); }

  // By all columns, so that only equal rows may change places.
  TSql OrderBy(int columns) {
    // Compare sorts both results unless this is set. The number of columns passed in must be that
    // of the select list, as the places count from 1.
    Ordered = Up(2);
    if (!Ordered) return "";
    std::vector<int> places;
    for (int i = 1; i <= columns; ++i) places.push_back(i);
    std::shuffle(places.begin(), places.end(), random_);
    std::string text = " ORDER BY ";
    for (const int place : places)
      text += (place == places.front() ? "" : ", ") + std::to_string(place) + Any({"", " DESC"});
    const std::string count = std::to_string(Up(9));
    // A limit comes only with an order; without one each engine could rightly keep other rows.
    return Up(3) ? TSql(text) : TSql(text + " TOP " + count, text + " LIMIT " + count);
  }

  // Without any column in its list a SELECT gives one row.
  TSql PlainSelect() {
    // From has to run first: it fills tables_, from which the list and the conditions draw their
    // columns.
    const TSql from = From();
    const int columns = 1 + Up(4);
    TSql sql = (Up(4) ? "SELECT " : "SELECT DISTINCT ") + Column(Any({Number, Word, Real, Date}));
    for (int i = 1; i < columns; ++i) {
      const int form = Up(8);
      sql += ", " + (form == 0 ? Letters() : form == 1 ? Integer(2) : Column(Any({Number, Word, Real, Date})));
    }
    sql += from + Where();
    return sql + OrderBy(columns);
  }
  TSql Sum() { return "SUM(" + Column(Any({Number, Real})) + ")"; }
  TSql Aggregate() {
    switch (Up(7)) {
      case 0: return "COUNT(*)";
      case 1: return "COUNT(" + Column(Any({Number, Word, Date})) + ")";
      case 2: return Sum();
      case 3: return "SUM(" + Integer(1) + ")";
      // Only of columns with a value: the mean of nothing but NULLs is 0 here and NULL in SQLite.
      case 4: return "AVG(" + Column(Number, false) + ")";
      default: return Any({"MIN(", "MAX("}) + Column(Any({Number, Real, Date})) + ")";
    }
  }
  TSql GroupedSelect() {
    const TSql from = From();
    const int groups = 1 + Up(2), columns = groups + 1 + Up(3);
    TSql sql = "SELECT ";
    for (int i = 0; i < groups; ++i) sql += Column(Any({Number, Word, Date})) + ", ";
    // Kept apart because HAVING must repeat an expression of the select list word for word.
    const TSql first = Up(2) ? Sum() : Aggregate();
    sql += first;
    for (int i = groups + 1; i < columns; ++i) sql += ", " + Aggregate();
    sql += from + Where() + (groups == 1 ? " GROUP BY 1" : " GROUP BY 1, 2");
    if (first.Ours.starts_with("SUM") && Up(3)) {
      sql += " HAVING " + first + Any({" > ", " < ", " = ", " >= ", " <= "}) + std::to_string(Up(30));
      if (Up(2)) sql += Any({" AND ", " OR "}) + first + " < " + std::to_string(Up(99));
    }
    return sql + OrderBy(columns);
  }
  TSql OneGroupSelect() {
    OneGroup = true;
    const TSql from = From();
    TSql sql = "SELECT " + Aggregate();
    for (int i = Up(3); i > 0; --i) sql += ", " + Aggregate();
    sql += from + Where();
    // Without GROUP BY SQLite gives a row of sums even when no row was read; with it there is
    // none, and Compare can pass over the case. A plain 1 would mean the first column, so the
    // constant is written as a comparison.
    sql.Theirs += " GROUP BY 1 = 1";
    return sql;
  }
  TSql Union() {
    // The kinds are drawn once for all parts, so that the columns of the union fit each other. The
    // connective is shared as well, and UNION is not mixed with UNION ALL.
    const TKind kinds[] = {Any({Number, Word, Date}), Any({Number, Word, Real})};
    const char* const connective = Any({" UNION ", " UNION ALL "});
    TSql sql = "";
    for (int part = Up(2) + 2; part > 0; --part) {
      const TSql from = From();
      sql += "SELECT " + Column(kinds[0]) + ", " + Column(kinds[1]) + from + Where() + (part > 1 ? connective : "");
    }
    return sql + OrderBy(2);
  }

  template <class T>
  const T& Any(std::initializer_list<T> values) {
    // The list lives only until the end of the calling expression, so callers must copy the result
    // and not keep a reference.
    return values.begin()[Up(static_cast<int>(values.size()))];
  }

  // One sequence feeds everything, so an added or removed draw changes all later statements of the
  // same seed.
  std::mt19937 random_;
  std::vector<TTable> tables_;
  int key_ = 0, next_key_ = 0;
};

class TSecondOpinionTest : public TExecutionTest {
 protected:
  void SetUp() override {
    for (const char* table : Tables) {
      const std::string name = table;
      const std::string columns =
          " (K INTEGER, A INTEGER, B INTEGER, S CHAR(10), W CHAR(10), F FLOAT, D DATE, P TIMESTAMP, E INTEGER";
      Run("CREATE TABLE " + name + columns + ", PRIMARY KEY (K))");
      Run("CREATE TABLE " + WithoutIndexes(name) + columns + ")");
      other.Run("CREATE TABLE " + name +
                " (K INTEGER, A INTEGER, B INTEGER, S TEXT, W TEXT, F REAL, D TEXT, P TEXT, E INTEGER)");
      for (int i = 0; i < 25; ++i) {
        // The row is drawn once and its text used three times; a second call of Row would give
        // other values.
        const std::string insert = "INSERT INTO " + name + " VALUES (" + statements.Row(statements.NextKey()) + ")";
        Run(insert);
        Run(WithoutIndexes(insert));
        other.Run(insert);
      }
    }
    // The twins get no index, and the SQLite tables do not even have a primary key, so a fault in
    // reading an index shows as a difference.
    RunAll({"CREATE INDEX ByB ON T0 (B)", "CREATE INDEX ByA ON T0 (A)", "CREATE DESC INDEX ByE ON T0 (E)",
            "CREATE DESC INDEX ByP ON T0 (P)", "CREATE INDEX ByW ON T1 (W)", "CREATE INDEX ByD ON T1 (D, B)",
            "CREATE DESC INDEX ByA ON T1 (A)", "CREATE DESC INDEX ByS ON T1 (S, E)", "CREATE INDEX ByP ON T2 (P)",
            "CREATE DESC INDEX ByD ON T2 (D)", "CREATE INDEX ByE ON T2 (E)", "CREATE DESC INDEX ByF ON T2 (F)"});
  }

  // T0 has a twin N0 with the same rows.
  static std::string WithoutIndexes(std::string sql) {
    for (std::size_t i = 0; i + 1 < sql.size(); ++i)
      if (sql[i] == 'T' && sql[i + 1] >= '0' && sql[i + 1] <= '2') sql[i] = 'N';
    return sql;
  }
  std::string TurnedRound(std::string sql) const {
    // A union can have joins in several parts, each with a pair of its own. A statement without
    // joins comes back unchanged.
    for (const auto& [from, turned] : statements.Turned)
      if (const std::size_t place = sql.find(from); place != sql.npos) sql.replace(place, from.size(), turned);
    return sql;
  }

  void Compare() {
    const TSql sql = statements.Select();
    SCOPED_TRACE(sql.Ours + "\n" + sql.Theirs);
    const auto in_order = [&](TRows rows) {
      if (!statements.Ordered) std::sort(rows.begin(), rows.end());
      return rows;
    };
    const TRows theirs = in_order(other.Run(sql.Theirs, sql.Parameters));
    if (statements.OneGroup && theirs.empty()) return;  // sums of nothing: docs/sql.md
    for (const bool live : {false, true}) {
      statement.RequestLive = live;
      // Leaves at the first failure, since Again needs a prepared statement.
      ASSERT_NO_THROW(statement.Prepare(sql.Ours));
      // The second run shows whether the first has left anything behind in the prepared statement.
      for (int run = 1; run <= 2; ++run) EXPECT_EQ(in_order(Again(sql.Parameters)), theirs) << run << live;
    }
    const std::string turned = TurnedRound(sql.Ours);
    // The tables are turned round before they are renamed, because Turned holds the names
    // beginning with T.
    for (const std::string& again : {WithoutIndexes(sql.Ours), turned, WithoutIndexes(turned)})
      EXPECT_EQ(in_order(Query(again, sql.Parameters)), theirs) << again;
  }

  void Change() {
    const TSql sql = statements.Change();
    other.Run(sql.Theirs, sql.Parameters);
    for (const std::string& ours : {sql.Ours, WithoutIndexes(sql.Ours)})
      EXPECT_EQ(Run(ours, sql.Parameters), other.ChangedRows()) << ours;
    // All three tables are compared, so a change that reaches the wrong one is found as well.
    for (const char* table : Tables) {
      const std::string all = "SELECT * FROM " + std::string(table);
      TRows theirs = other.Run(all);
      std::sort(theirs.begin(), theirs.end());
      for (const std::string& query : {all, WithoutIndexes(all)}) {
        TRows ours = Query(query);
        std::sort(ours.begin(), ours.end());
        // Stops at the first difference: later statements build on these rows and would only
        // repeat it.
        ASSERT_EQ(ours, theirs) << sql.Ours;
      }
    }
  }

  TOtherEngine other;
  // Both tests start from the same seed, since each gets a fixture of its own.
  TStatements statements{static_cast<unsigned>(GTEST_FLAG_GET(random_seed))};
};

TEST_F(TSecondOpinionTest, FindsTheSameRows) {
  for (int i = 0; i < 5000 && !HasFailure(); ++i) Compare();
}

TEST_F(TSecondOpinionTest, ChangesTheSameRows) {
  for (int i = 0; i < 1000 && !HasFailure(); ++i) {
    // The queries after each change also test indexes that inserts, updates and deletes have
    // altered.
    Change();
    Compare();
  }
}

}  // namespace
