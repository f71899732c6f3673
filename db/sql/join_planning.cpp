/*
 * Decides in which order the source tables are visited and where each condition is tested.
 * PlanJoins hands the JOIN clauses and then WHERE to TJoinPlanning, which grows trees of tables;
 * its Finish links the remaining trees into one and sorts the tables by it. The joins themselves
 * are the only record of a tree: TJoinTree searches for the way up each time, so its answers stay
 * right while joins move. Once the tables are open and can be counted, FindSmallerDriver may name
 * a better first table, and ChooseDrivingTable turns the finished tree round to it.
 */
#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/sql/conditions.h"
#include "db/sql/joined_rows.h"
#include "db/values/engine_error.h"
#include "platform/core/text.h"

// The source tables become a tree of joins. An inner join reads only the two tables that it joins, so it can be turned
// round, and any table that only inner joins reach can drive. All other conditions between tables are tested on the
// joined rows. Outer joins stand behind everything that drives with them, for their conditions may read all of that.

namespace {

using TSourceTables = std::vector<std::unique_ptr<TSourceTable>>;

std::string Quoted(const TSourceTable& table) { return '"' + table.CorrelationName + '"'; }

// --- The tree ------------------------------------------------------------------------------------------------------

class TJoinTree {
 public:
  explicit TJoinTree(const TSourceTables& tables) : tables_(tables) {}

  // The join that leads to a table and the table that holds this join. Adding, erasing or
  // arranging joins can invalidate Join, so the place must then be looked up again.
  struct TPlace {
    TSourceTable* Source = nullptr;
    TJoin* Join = nullptr;
  };
  TPlace FindJoinTo(const TSourceTable& table) const;  // a root has none
  TSourceTable& FindRoot(TSourceTable& table) const;
  bool IsOptional(const TSourceTable& table) const;

  void MakeRoot(TSourceTable& table) const;  // turns its tree round. The table must not be optional
  static void Arrange(TSourceTable& root);

 private:
  const TSourceTables& tables_;
};

TJoinTree::TPlace TJoinTree::FindJoinTo(const TSourceTable& table) const {
  for (const auto& source : tables_)
    if (TJoin* const join = source->FindJoin(table)) return {source.get(), join};
  return {};
}

TSourceTable& TJoinTree::FindRoot(TSourceTable& table) const {
  TSourceTable* const source = FindJoinTo(table).Source;
  return source ? FindRoot(*source) : table;
}

// One left outer join anywhere on the way up is enough: in A(left B(inner C)) both B and C are
// optional.
bool TJoinTree::IsOptional(const TSourceTable& table) const {
  const TPlace place = FindJoinTo(table);
  return place.Join && (place.Join->Kind == jkLeftOuter || IsOptional(*place.Source));
}

// Works from the old root down: for C in A(B(C)), B is first set above A, then C above B, which
// gives C(B(A)). Each join keeps its kind, and that is why no outer join may lie on the way:
// turned round, it would keep the rows of the wrong side.
void TJoinTree::MakeRoot(TSourceTable& table) const {
  TSourceTable* const source = FindJoinTo(table).Source;
  if (source) {
    // This call rearranges the source, so the join is searched for only afterwards.
    MakeRoot(*source);
    const auto is_it = [&](const TJoin& join) { return join.Target == &table; };
    const auto join = std::find_if(source->Joins.begin(), source->Joins.end(), is_it);
    table.Joins.push_back(
        {join->Kind, source, AndConditions(std::move(join->Condition), std::move(join->Test)), nullptr});
    source->Joins.erase(join);
  }
  Arrange(table);
}

// Hangs the outer joins of all tables that are there in every row behind those of the root.
void TJoinTree::Arrange(TSourceTable& root) {
  std::vector<TJoin> outer;
  const auto take = [&outer](const auto& self, TSourceTable& table) -> void {
    const auto is_inner = [](const TJoin& join) { return join.Kind != jkLeftOuter; };
    // Inner joins and links stay in front in their old order. The walk goes on through these
    // alone, so whatever hangs below the target of an outer join stays there.
    const auto first = std::stable_partition(table.Joins.begin(), table.Joins.end(), is_inner);
    std::move(first, table.Joins.end(), std::back_inserter(outer));
    table.Joins.erase(first, table.Joins.end());
    for (const TJoin& join : table.Joins) self(self, *join.Target);
  };
  take(take, root);
  // In the order of FROM, an outer join comes after those of earlier tables, which its condition
  // may read.
  std::sort(outer.begin(), outer.end(),
            [](const TJoin& a, const TJoin& b) { return a.Target->TableNumber < b.Target->TableNumber; });
  std::move(outer.begin(), outer.end(), std::back_inserter(root.Joins));
}

// Numbers the tables from 1 in the order of visits, each before its targets. In A(C, left B), A
// gets 1, C 2 and B 3, and only B is optional.
void Number(TSourceTable& table, bool optional, int& level) {
  table.JoinLevel = ++level;
  table.Optional = optional;
  for (const TJoin& join : table.Joins) Number(*join.Target, optional || join.Kind == jkLeftOuter, level);
}

// All tables must hang below the driver by now, as one that is not reached would be sorted by a
// stale level.
void SortByLevel(TSourceTables& tables, TSourceTable& driver) {
  int level = 0;
  Number(driver, false, level);
  std::sort(tables.begin(), tables.end(), [](const auto& a, const auto& b) { return a->JoinLevel < b->JoinLevel; });
}

// --- Planning ------------------------------------------------------------------------------------------------------

class TJoinPlanning {
 public:
  explicit TJoinPlanning(TJoinedRows& query) : query_(query), tree_(query.SourceTables) {}

  void AttachJoinClause(TJoinExpression& clause);
  // One that must hold for every row. `joined`: the table whose JOIN it stands behind; null for WHERE.
  void AddCondition(TExpTokenPtr condition, TSourceTable* joined);
  void Finish();

 private:
  TSourceTable& FindJoinPartner(const TJoinExpression& clause) const;
  bool IsStrict(const TExpToken& condition, TSourceTable& table) const;
  void AttachRightJoin(TJoinExpression& clause, TSourceTable& partner);
  void MakeRequired(TSourceTable& table);
  void AttachInnerJoin(TSourceTable& source, TSourceTable& target, TExpTokenPtr condition);
  void AddComparison(TExpTokenPtr condition);
  void JoinTables(TSourceTable& a, TSourceTable& b, TExpTokenPtr condition);

  struct TRowCondition {
    TExpTokenPtr Condition;
    std::vector<TSourceTable*> Tables;  // that it reads; or else the one whose JOIN it stands behind
  };
  void KeepForRows(TExpTokenPtr condition, TSourceTable* joined = nullptr);

  TJoinedRows& query_;
  const TJoinTree tree_;
  // They wait here until Finish, since a later RIGHT JOIN may still pull them below its table.
  std::vector<TRowCondition> others_;  // for every row, and no join has taken them
};

[[noreturn]] void FailClause(const TSourceTable& joined) {
  RaiseSQLError("Internal join error - JOIN clause expression for table " + Quoted(joined) + " is invalid");
}

// The table that the condition compares the joined one with; of several the one that was named last.
TSourceTable& TJoinPlanning::FindJoinPartner(const TJoinExpression& clause) const {
  // Only comparisons with columns on both sides count, so ON B.Y = 5 alone names no partner. As
  // the partner has the highest number of those found, the last check covers the others too.
  const TSourceTable& joined = *clause.Table;
  TSourceTable* partner = nullptr;
  ForEachNode(std::as_const(*clause.Condition), [&](const TExpToken& node) {
    if (node.Kind != etBinary || !IsComparison(node.Operator)) return;
    if (!ContainsColumn(node.Left.get()) || !ContainsColumn(node.Right.get())) return;
    for (TSourceTable* table : query_.GetReferencedTables(node))
      if (table != &joined && (!partner || table->TableNumber > partner->TableNumber)) partner = table;
  });
  if (!partner) FailClause(joined);
  if (partner->TableNumber > joined.TableNumber)
    RaiseSQLError("Internal join error - table correlation name " + Quoted(*partner) +
                  " in JOIN clause expression is invalid");
  return *partner;
}

// Whether the condition never holds where the table has no row: it compares one of its columns with another table's.
bool TJoinPlanning::IsStrict(const TExpToken& condition, TSourceTable& table) const {
  const auto is_column = [&](const TExpToken& side) {
    return side.Kind == etColumn && query_.GetReferencedTables(side) == std::vector{&table};
  };
  // The parts are joined by AND, so one strict part makes the whole condition strict. A comparison
  // inside an OR is no part of its own and proves nothing.
  const std::vector<const TExpToken*> parts = PartsOf(condition);
  return std::any_of(parts.begin(), parts.end(), [&](const TExpToken* part) {
    return part->Kind == etBinary && IsComparison(part->Operator) &&
           ((is_column(*part->Left) && ContainsColumn(part->Right.get())) ||
            (is_column(*part->Right) && ContainsColumn(part->Left.get())));
  });
}

void TJoinPlanning::AttachJoinClause(TJoinExpression& clause) {
  TSourceTable& partner = FindJoinPartner(clause);
  if (clause.Kind == jkRightOuter) return AttachRightJoin(clause, partner);
  // Both are asked before anything moves: MakeRequired changes the first answer, and the condition
  // is given away below.
  const bool optional = tree_.IsOptional(partner), strict = IsStrict(*clause.Condition, partner);
  if (clause.Kind == jkInner) {
    if (optional && strict) MakeRequired(partner);
    return AttachInnerJoin(partner, *clause.Table, std::move(clause.Condition));
  }
  // After A LEFT JOIN B, a left join of C ON B.Key = C.B can hang below B, for without B there is
  // no C either. A condition that might hold without the partner must be tested in those rows too,
  // so its join goes to the root.
  TSourceTable& root = tree_.FindRoot(partner);
  (optional && strict ? partner : root).AddJoin(jkLeftOuter, std::move(clause.Condition), *clause.Table);
  TJoinTree::Arrange(root);
}

// A right join hangs all that was joined so far below the new table.
void TJoinPlanning::AttachRightJoin(TJoinExpression& clause, TSourceTable& partner) {
  TSourceTable& joined = *clause.Table;
  // UPDATE and DELETE walk through the first table, so it may not end up below another one.
  if (query_.Kind != skSelect && tree_.FindRoot(partner).TableNumber == 1)
    RaiseSQLError("Internal join error - table correlation name " + Quoted(joined) +
                  " cannot be the target of a RIGHT OUTER JOIN");
  const bool optional = tree_.IsOptional(partner), strict = IsStrict(*clause.Condition, partner);
  if (optional && strict) MakeRequired(partner);
  // The partner goes to the top of what hangs below, next to the table it is compared with. While
  // it is still optional it cannot be turned there, and the old root is taken.
  TSourceTable& root = optional && !strict ? tree_.FindRoot(partner) : partner;
  tree_.MakeRoot(root);
  joined.AddJoin(jkLeftOuter, nullptr, root);
  TJoin& join = joined.Joins.back();

  // What had to hold for every row so far now only chooses the rows below.
  std::vector<TExpTokenPtr> conditions = SplitCondition(std::move(clause.Condition));
  const auto is_below = [&](TSourceTable* table) { return &tree_.FindRoot(*table) == &joined; };
  // The list is emptied first because the loop refills it. Conditions on trees that this join does
  // not reach stay in it and still hold for every row.
  for (TRowCondition& other : std::exchange(others_, {}))
    if (std::any_of(other.Tables.begin(), other.Tables.end(), is_below))
      conditions.push_back(std::move(other.Condition));
    else
      others_.push_back(std::move(other));
  for (TExpTokenPtr& condition : conditions) {
    const std::vector<TSourceTable*> tables = query_.GetReferencedTables(*condition);
    // What reads only these two tables, or none at all, belongs to the join itself; what reads
    // tables further down goes to its Test.
    const bool of_root = std::all_of(tables.begin(), tables.end(),
                                     [&](TSourceTable* table) { return table == &root || table == &joined; });
    TExpTokenPtr& place = of_root ? join.Condition : join.Test;
    place = AndConditions(std::move(place), std::move(condition));
  }
}

// Turns the outer joins above the table into inner ones.
void TJoinPlanning::MakeRequired(TSourceTable& table) {
  const TJoinTree::TPlace place = tree_.FindJoinTo(table);
  if (!place.Join) return;
  // The upper joins come first: for C in A(left B(left C)), B is joined to A again and then C to
  // B.
  MakeRequired(*place.Source);
  const TJoinTree::TPlace now = tree_.FindJoinTo(table);  // that call may have moved the join
  if (!now.Join || now.Join->Kind != jkLeftOuter) return;
  TExpTokenPtr condition = AndConditions(std::move(now.Join->Condition), std::move(now.Join->Test));
  // Without its old join the table heads a tree of its own, which AttachInnerJoin can then join
  // anew.
  std::erase_if(now.Source->Joins, [&](const TJoin& join) { return join.Target == &table; });
  AttachInnerJoin(*now.Source, table, std::move(condition));
}

// A condition that does not compare the two tables leaves a link between them, so that they stay together in an outer
// join.
void TJoinPlanning::AttachInnerJoin(TSourceTable& source, TSourceTable& target, TExpTokenPtr condition) {
  AddCondition(std::move(condition), &target);
  // The roots are looked up only now, as a comparison in the condition may have joined the trees
  // already.
  TSourceTable &root = tree_.FindRoot(source), &other = tree_.FindRoot(target);
  if (&root == &other) return;
  root.AddJoin(jkLink, nullptr, other);
  TJoinTree::Arrange(root);
}

void TJoinPlanning::KeepForRows(TExpTokenPtr condition, TSourceTable* joined) {
  std::vector<TSourceTable*> tables = query_.GetReferencedTables(*condition);
  // A condition such as FALSE reads no table, so the table of its JOIN later tells AttachRightJoin
  // whether it moves below the new one.
  if (tables.empty() && joined) tables.push_back(joined);
  others_.push_back({std::move(condition), std::move(tables)});
}

void TJoinPlanning::AddCondition(TExpTokenPtr condition, TSourceTable* joined) {
  // Each part finds its own place: of A.Key = B.A AND B.Y = 7 the first makes a join, and the
  // second is kept for the rows.
  for (TExpTokenPtr& part : SplitCondition(std::move(condition))) {
    const bool comparison = part->Kind == etBinary && IsComparison(part->Operator);
    if (comparison && ContainsColumn(part->Left.get()) && ContainsColumn(part->Right.get()))
      AddComparison(std::move(part));
    else
      KeepForRows(std::move(part), joined);
  }
}

void TJoinPlanning::AddComparison(TExpTokenPtr condition) {
  const std::vector<TSourceTable*> left = query_.GetReferencedTables(*condition->Left),
                                   right = query_.GetReferencedTables(*condition->Right);
  if (left.size() > 1 || right.size() > 1)
    RaiseSQLError(
        "The join condition cannot contain multiple table correlation names in either the left or right operand in "
        "WHERE or JOIN clause");
  // A comparison within one table, such as A.X = A.Y, joins nothing.
  if (left.empty() || right.empty() || left == right)
    KeepForRows(std::move(condition));
  else
    JoinTables(*left.front(), *right.front(), std::move(condition));
}

void TJoinPlanning::JoinTables(TSourceTable& a, TSourceTable& b, TExpTokenPtr condition) {
  TSourceTable &root_a = tree_.FindRoot(a), &root_b = tree_.FindRoot(b);
  // Where a table may be missing, the comparison must judge the finished row and not choose what
  // is joined.
  if (tree_.IsOptional(a) || tree_.IsOptional(b)) {
    KeepForRows(std::move(condition));
  } else if (&root_a != &root_b) {
    // The tree whose root comes first in FROM drives. For B.Key = C.B AND A.Key = C.A there is
    // B(C) at first; A has the lower number, so B(C) is turned into C(B) and hung below A.
    const bool a_drives = root_a.TableNumber < root_b.TableNumber;
    TSourceTable &source = a_drives ? a : b, &target = a_drives ? b : a;
    tree_.MakeRoot(target);
    source.AddJoin(jkInner, std::move(condition), target);
    TJoinTree::Arrange(a_drives ? root_a : root_b);
  } else if (TJoin* const join = a.FindJoin(b) ? a.FindJoin(b) : b.FindJoin(a)) {
    join->MergeCondition(jkInner, std::move(condition));
  } else {
    // Both tables are in one tree but not next to each other, and a join here would close a
    // circle.
    KeepForRows(std::move(condition));
  }
}

// Trees that nothing joins are combined row by row.
void TJoinPlanning::Finish() {
  for (TRowCondition& other : others_) {
    // PlanJoins has moved the old WhereCondition out, so it is built anew here and can also
    // receive parts of ON. What reads several tables has to wait for a joined row.
    TExpTokenPtr& conditions = other.Tables.size() > 1 ? query_.RowCondition : query_.WhereCondition;
    conditions = AndConditions(std::move(conditions), std::move(other.Condition));
  }
  TSourceTable* driver = nullptr;
  for (const auto& table : query_.SourceTables) {
    if (tree_.FindJoinTo(*table).Join) continue;
    if (driver)
      driver->AddJoin(jkLink, nullptr, *table);
    else
      driver = table.get();
  }
  TJoinTree::Arrange(*driver);
  SortByLevel(query_.SourceTables, *driver);
}

}  // namespace

// --- Tables --------------------------------------------------------------------------------------------------------

void TJoinedRows::OpenSourceTables() {
  for (const auto& table : SourceTables) table->Open(RequestLive);
  const TLocalCursor& first = *FirstSourceTable().Cursor;
  LanguageID = Options.LanguageID.value_or(first.LanguageID());
  // A language that is given without a sort ID gets 0, not the sort ID of the table, which goes
  // with the table's own language.
  SortID = Options.SortID.value_or(Options.LanguageID ? 0 : first.SortID());
}

TExpressionTable* TJoinedRows::AddFunctionTable(const std::string& table) {
  // The new entry is built first so that its name and folder can be compared with the others; a
  // duplicate is dropped again. The plain pointer that is returned stays valid while the list
  // grows, because the list holds pointers too.
  auto added = std::make_unique<TSourceTable>(*this, static_cast<int>(FunctionTables.size()) + 1);
  added->SetTableName(table);
  for (const auto& other : FunctionTables)
    if (SameText(other->TableName, added->TableName) && SameText(other->Folder, added->Folder)) return other.get();
  return FunctionTables.emplace_back(std::move(added)).get();
}

void TJoinedRows::OpenAutoIncTables() {
  for (const auto& table : FunctionTables)
    if (!table->Cursor) table->Open(false);
}

void TJoinedRows::AllocateRecordBuffers() {
  for (const auto& table : SourceTables) table->AllocateRecordBuffer();
}

// --- Joins ---------------------------------------------------------------------------------------------------------

void TJoinedRows::PlanJoins() {
  if (!HasJoins()) return;
  TJoinPlanning planning(*this);
  // Clauses are attached in the order written, as each may join only to earlier tables. WHERE
  // follows once it is settled which tables are optional. The conditions are moved out, so a
  // statement can be planned only once.
  for (TJoinExpression& clause : JoinExpressions) planning.AttachJoinClause(clause);
  if (HasWhere()) planning.AddCondition(std::move(WhereCondition), nullptr);
  planning.Finish();
}

namespace {

constexpr int FewSearches = 10;  // so few may read a whole table each

bool BeginsAnIndex(const TExpToken& column) {
  const TLocalCursor& cursor = *TSourceTable::Of(column)->Cursor;
  const int field_no = cursor.GetTableFieldDesc(column.FieldNo).Number;
  for (int i = PrimaryIndex; i <= cursor.GetIndexCount(); ++i) {
    const TIndexDesc& index = cursor.GetIndexDesc(i);
    // Only the first field counts: an index on Y and A does not help to find a value of A.
    if (index.FieldCount > 0 && index.FieldNumbers[0] == field_no) return true;
  }
  return false;
}

bool HasIndexFor(const TExpToken& condition, const TSourceTable& searched) {
  const auto serves = [&](const TExpToken* side) {
    return side->Kind == etColumn && TSourceTable::Of(*side) == &searched && BeginsAnIndex(*side);
  };
  const std::vector<const TExpToken*> parts = PartsOf(condition);
  return std::any_of(parts.begin(), parts.end(), [&](const TExpToken* part) {
    return part->Kind == etBinary && part->Operator == opEqual &&
           (serves(part->Left.get()) || serves(part->Right.get()));
  });
}

// Whether searches by an index would become searches without one if the table drove.
bool LosesIndex(const TJoinTree& tree, const TSourceTable& table) {
  // Each join up to the root would be turned round, so that its upper table is searched instead of
  // its lower one. If A(B) has an index for B.A but none for A.Key, letting B drive loses one. A
  // link without a condition loses nothing.
  const TJoinTree::TPlace above = tree.FindJoinTo(table);
  if (!above.Join) return false;
  const TExpToken* const condition = above.Join->Condition.get();
  return (condition && HasIndexFor(*condition, table) && !HasIndexFor(*condition, *above.Source)) ||
         LosesIndex(tree, *above.Source);
}

}  // namespace

// Only a SELECT may change its driving table: UPDATE and DELETE walk through the one that they change.
TSourceTable* TJoinedRows::FindSmallerDriver() const {
  if (!HasJoins() || Kind != skSelect || NoJoinOptimize) return nullptr;
  const TJoinTree tree(SourceTables);
  TSourceTable* smallest = nullptr;
  // The counts need open cursors, and the Optional flags read below are set by PlanJoins.
  int count = FirstSourceTable().Cursor->GetRecordCount();
  for (const auto& table : SourceTables) {
    const TJoin* const join = tree.FindJoinTo(*table).Join;
    if (!join || join->Kind != jkInner || table->Optional) continue;
    const int records = table->Cursor->GetRecordCount();
    // With 3 records in A and 1 in B, B is taken without a look at indexes, as 1 is not above
    // FewSearches. On equal counts the earlier choice stays.
    if (records >= count || (records > FewSearches && LosesIndex(tree, *table))) continue;
    smallest = table.get();
    count = records;
  }
  return smallest;
}

void TJoinedRows::ChooseDrivingTable() {
  // May be called only after FindSmallerDriver has returned a table; null means that the present
  // driver stays.
  TSourceTable& driver = *FindSmallerDriver();
  TJoinTree(SourceTables).MakeRoot(driver);
  SortByLevel(SourceTables, driver);
}
