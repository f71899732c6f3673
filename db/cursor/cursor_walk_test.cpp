/*
 * Two cursors on one table make random moves and changes, and after each move the moving cursor is
 * compared with a plain model of where it should stand. The model sorts and filters a list of rows
 * anew for each question, so it has no state beyond its row, standing, index, range and filter.
 * Both models refer to the same list, and thus one walker's changes reach the other as they would
 * through the table. The real cursor and its model must take every step in the same order, above
 * all when changes of the other walker are followed.
 */
#include <algorithm>
#include <random>
#include <utility>

#include "db/cursor/cursor_testing.h"

// Walks at random through a table that changes, each held against a plain list of its rows.

namespace {

class Walks : public TCursorTest {
 protected:
  struct TRow {
    int Number = 0, Age = 0, Identity = 0, RecordNo = 0;
  };

  // InGap: the row the cursor stood on has gone from its place, and Row is the one after the gap.
  enum TStanding { BeforeFirst, OnRecord, InGap, BehindLast };

  // What data_cursor.h says of a cursor's position, without files, pages and bitmaps.
  struct TPlainCursor {
    const std::vector<TRow>& Rows;
    int IndexNo = PrimaryIndex;
    int LeastNumber = 0;            // by a filter
    int LeastAge = 0, MostAge = 9;  // by a range
    TRow Row = {};                  // Number is 0: there is none
    TStanding Standing = BeforeFirst;

    // Identity breaks ties between equal ages, which makes the order complete. The descending
    // index negates both parts: ages 3 and 5 become -3 and -5, so 5 comes first.
    std::pair<int, int> KeyOf(const TRow& row) const {
      if (IndexNo == PrimaryIndex) return {row.Number, 0};
      if (IndexNo == RecordOrder) return {row.RecordNo, 0};
      return IndexNo == 1 ? std::pair(row.Age, row.Identity) : std::pair(-row.Age, -row.Identity);
    }
    std::vector<TRow> Shown() const {
      std::vector<TRow> shown;
      for (const TRow& row : Rows)
        if (row.Number >= LeastNumber && row.Age >= LeastAge && row.Age <= MostAge) shown.push_back(row);
      std::sort(shown.begin(), shown.end(), [&](const TRow& a, const TRow& b) { return KeyOf(a) < KeyOf(b); });
      return shown;
    }
    void Take(const TRow& row, TStanding standing) { Row = row, Standing = standing; }
    // With nothing to show, either edge gives an empty row and BeforeFirst. Walk then expects both
    // IsBOF and IsEOF.
    void TakeEdge(TStanding edge, TStanding standing) {
      const std::vector<TRow> shown = Shown();
      if (shown.empty()) return Take({}, BeforeFirst);
      Take(edge == BeforeFirst ? shown.front() : shown.back(), standing);
    }
    // Looks for the first shown row at or after the key. With rows 2, 5 and 9 in primary order, a
    // cursor whose 5 is deleted gets 9 and InGap; one whose 9 is deleted gets 5 and BehindLast. A
    // cursor from an edge keeps that standing only if it ends on the edge row, and is otherwise
    // treated like any other.
    void GoTo(const TRow& row, TStanding stood) {
      const std::vector<TRow> shown = Shown();
      if (shown.empty() || row.Number == 0) return TakeEdge(BeforeFirst, BeforeFirst);
      const auto at = std::find_if(shown.begin(), shown.end(), [&](const TRow& r) { return KeyOf(r) >= KeyOf(row); });
      const bool is_edge = stood == BeforeFirst || stood == BehindLast;
      if (at == shown.end())
        Take(shown.back(), BehindLast);
      else
        Take(*at, KeyOf(*at) != KeyOf(row) ? InGap : is_edge ? OnRecord : stood);
      if (is_edge && KeyOf(Row) == KeyOf(stood == BeforeFirst ? shown.front() : shown.back())) Standing = stood;
    }
    // A cursor at an edge takes whichever row is now the edge, even one just added there.
    // Elsewhere it looks for its old key.
    void FollowChanges() {
      if (Standing == BeforeFirst || Standing == BehindLast) return TakeEdge(Standing, Standing);
      GoTo(Row, Standing);
    }
    bool Step(bool forward) {
      const std::vector<TRow> shown = Shown();
      const TStanding here = forward ? BeforeFirst : BehindLast, there = forward ? BehindLast : BeforeFirst;
      if (Row.Number == 0) return false;
      // At an edge or in a gap, Row is already the next one forward, so the step only lands on it.
      // Going back from a gap moves on to the row before.
      if (Standing == here || (forward && Standing == InGap)) return Take(Row, OnRecord), true;
      // FollowChanges must have run first: it makes sure that Row is among the shown ones. The
      // test for the edge below then keeps at[1] and at[-1] inside the list.
      const auto at = std::find_if(shown.begin(), shown.end(), [&](const TRow& r) { return KeyOf(r) == KeyOf(Row); });
      if (Standing == there || at == (forward ? shown.end() - 1 : shown.begin())) return TakeEdge(there, there), false;
      return Take(forward ? at[1] : at[-1], OnRecord), true;
    }
  };

  enum TMove { Next, Prior, ToBegin, ToEnd, Append, Change, Delete, Sort, Limit, Filter };

  struct TWalker {
    std::unique_ptr<TLocalCursor> Cursor;
    TPlainCursor Plain;
    TFilter* Active = nullptr;
  };

  void Walk(const std::string& name, unsigned seed) {
    std::mt19937 random(seed);
    const auto upto = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); };
    TIndexDesc backward = Index("Backward", {3});
    backward.Descending = true;
    Create(Define({Field("Number", eftInt32), Field("Name", eftString, 20), Field("Age", eftInt32)}, Index("", {1}),
                  {Index("ByAge", {3}), backward}),
           name);
    std::vector<TRow> rows;
    TWalker walkers[] = {{Open(name), {rows}}, {Open(name), {rows}}};
    std::string steps;
    for (int step = 0; step < 150 && !HasFailure(); ++step) {
      TWalker& walker = walkers[upto(1)];
      // Repeated entries are weights: Next comes 3 times in 14, Prior and Append twice.
      const TMove moves[] = {Next,   Next,   Next,   Prior,  Prior, ToBegin, ToEnd,
                             Append, Append, Change, Delete, Sort,  Limit,   Filter};
      const TMove move = moves[upto(13)];
      steps += " " + std::to_string(&walker - walkers) + ":" + std::to_string(move);
      Do(walker, move, upto(5), upto(30), rows);
      const TLocalCursor& cursor = *walker.Cursor;
      const TPlainCursor& plain = walker.Plain;
      // Number is read straight from the cursor's own buffer, since a call that fetches the record
      // could move the cursor. With no row, the buffer must hold 0.
      EXPECT_EQ(Load<std::int32_t>(cursor.GetRecordBuffer() + RecordHeaderSize + 1), plain.Row.Number);
      EXPECT_EQ(cursor.IsBOF(), plain.Standing == BeforeFirst);
      EXPECT_EQ(cursor.IsEOF(), plain.Standing == BehindLast || plain.Row.Number == 0);
    }
    EXPECT_FALSE(HasFailure()) << "seed " << seed << ", walker:move" << steps;
  }

  static void Do(TWalker& walker, TMove move, int age, int number, std::vector<TRow>& rows) {
    TLocalCursor& cursor = *walker.Cursor;
    TPlainCursor& plain = walker.Plain;
    TTestRow row(cursor);
    const auto find = [&](int identity) {
      return std::find_if(rows.begin(), rows.end(), [&](const TRow& r) { return r.Identity == identity; });
    };
    // Looked up by identity before FollowChanges can replace plain.Row.
    const auto stays_with = find(plain.Row.Identity);  // also when another cursor has given the record other keys
    const bool has_record = plain.Standing == OnRecord || plain.Standing == InGap;
    const TStanding stood = plain.Standing;
    if (move == Filter) cursor.Refresh();  // a filter goes before others' changes are followed
    // Sort and Limit follow the changes themselves, at a later point.
    if (move != Sort && move != Limit) plain.FollowChanges();
    if (move == Next || move == Prior) {
      const bool forward = move == Next;
      const EngineErrorCode code = forward ? cursor.GetNextRecord(nullptr) : cursor.GetPriorRecord(nullptr);
      EXPECT_EQ(code == ENGINE_NONE, plain.Step(forward));
    } else if (move == ToBegin || move == ToEnd) {
      move == ToBegin ? cursor.SetToBegin() : cursor.SetToEnd();
      const TStanding edge = move == ToBegin ? BeforeFirst : BehindLast;
      plain.TakeEdge(edge, edge);
    } else if (move == Append) {
      // 101 is prime, so 101 consecutive counter values give different keys from 1 to 101: 0, 1, 2
      // and 3 give 1, 38, 75 and 12.
      const int new_number = 1 + cursor.Table().Data().GetLastAutoInc() * 37 % 101;
      cursor.AppendRecord(row.Set("Number", new_number).Set("Age", age).Data(), true);
      rows.push_back({new_number, age, row.Identity(), record::Link(row.Data())});
      plain.GoTo(rows.back(), OnRecord);
    } else if (move == Change || move == Delete) {
      if (cursor.GetCurrentRecord(row.Data(), false) != ENGINE_NONE) return;
      const auto changed = find(row.Identity());
      // A copy, because the erase below ends the iterator, while GoTo still needs the old key to
      // find the row after the deleted one.
      const TRow old = *changed;
      if (move == Change) {
        cursor.ModifyRecord(row.Set("Age", age).Data(), true, true);
        changed->Age = age;
        plain.GoTo(*changed, OnRecord);
      } else {
        cursor.DeleteRecord(row.Data(), true);
        rows.erase(changed);
        plain.GoTo(old, OnRecord);
      }
    } else if (move == Sort) {
      const int index_nos[] = {PrimaryIndex, 1, 2, RecordOrder};
      const int index_no = index_nos[number % 4];
      if (index_no == plain.IndexNo) return plain.FollowChanges(), cursor.Refresh();
      cursor.SwitchToIndex(index_no);
      // A change of index goes by the record and not by its key: if the other walker changed its
      // Age, the cursor still stays with it.
      if (has_record && stays_with != rows.end())
        plain.Take(*stays_with, stood);
      else
        plain.FollowChanges();
      // The range ends with the old index, but the filter stays. Both must be set before GoTo,
      // which asks for the shown rows.
      plain.IndexNo = index_no, plain.LeastAge = 0, plain.MostAge = 9;
      plain.GoTo(plain.Row, plain.Standing);
    } else if (move == Limit) {
      if (plain.IndexNo != 1 && plain.IndexNo != 2) return plain.FollowChanges(), cursor.Refresh();
      const int other = number % 6;
      plain.LeastAge = std::min(age, other), plain.MostAge = std::max(age, other);
      TTestRow from(cursor), to(cursor);
      // A range runs in the direction of its index. Ages 1 to 4 go from 1 to 4 in the ascending
      // index and from 4 to 1 in the descending one.
      from.Set("Age", plain.IndexNo == 1 ? plain.LeastAge : plain.MostAge);
      to.Set("Age", plain.IndexNo == 1 ? plain.MostAge : plain.LeastAge);
      const bool changed = cursor.TableChanged();
      cursor.SetRangeToRecords(from.Data(), 1, to.Data(), 1);
      // After changes, a cursor at an edge moves to the edge of the new range. Without them, GoTo
      // starts from its old row.
      if (changed) plain.FollowChanges();  // in the new range
      plain.GoTo(plain.Row, plain.Standing);
    } else {
      if (walker.Active) cursor.DropFilter(std::exchange(walker.Active, nullptr));
      plain.LeastNumber = 0;
      // The position is found without any filter first, and only then with the new one, just as
      // the cursor does it in two calls.
      plain.GoTo(plain.Row, plain.Standing);
      // An odd number only drops the filter. Even ones set limits of 0, 6, 12 and so on up to 90.
      if (number % 2) return;
      plain.LeastNumber = 3 * number;
      walker.Active = &cursor.AddFilter("Number >= " + std::to_string(plain.LeastNumber), {});
      cursor.ActivateFilter(walker.Active);
      plain.GoTo(plain.Row, plain.Standing);
    }
  }
};

// Each seed has a table of its own, and the first walk that fails ends the test with its seed and
// steps in the message.
TEST_F(Walks, LeadWhereAPlainListDoes) {
  for (unsigned seed = 1; seed <= 60 && !HasFailure(); ++seed) Walk("Horses" + std::to_string(seed), seed);
}

}  // namespace
