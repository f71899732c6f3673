// Books whose files belong to different copies of them, or to different books: a folder that is kept in step with
// another computer, a copy that broke off, a stick that was pulled out.
#include <algorithm>
#include <filesystem>
#include <map>
#include <random>

#include "app/book/book_testing.h"
#include "platform/core/datetime.h"
#include "platform/core/locale.h"

namespace {

namespace fs = std::filesystem;

// ReadBook and both comparisons in the test walk this list, so a table left out of it would go
// unchecked. Only five of them have their files exchanged, but a mismatch in one may change rows
// in another.
const std::vector<std::string> Tables = {"Users",   "Journal", "Photos", "UserShows",    "Results",        "UserCosts",
                                         "Classes", "Horses",  "Judges", "PointSystems", "CostCategories", "Shows"};

// The texts by their rows, without counters, which follow the other tables.
using TRows = std::multimap<std::string, std::string>;

// Compare accepts an empty text for a page, so a memo that cannot be read does not fail the test;
// one that belongs to another row does.
std::string TextOf(const TField& field) {
  try {
    return field.AsString();
  } catch (const EEngineError&) {
    return "";  // it is in the file of the other copy
  }
}

// The key joins the fields that are not null, each followed by "|". A page of rider 2 thus gives
// "2|", its date and "|", which is what Work puts at the start of the memo. Equal rows stay apart
// in the multimap, so Compare can count them.
TRows ReadRows(const std::string& name) {
  TRows rows;
  const TOwned<TEngineTable> table(new TEngineTable(nullptr));
  table->SetDatabaseName("DudidData");
  table->SetTableName(name);
  for (table->Open(); !table->Eof(); table->Next()) {
    std::string row, text;
    for (const TField* field : table->Fields()) {
      if (field->FieldName() == "Memo")
        text = TextOf(*field);
      else if (field->FieldName() != "UsedNum" && !field->IsNull())
        row += field->AsString() + "|";
    }
    rows.emplace(row, text);
  }
  return rows;
}

std::map<std::string, TRows> ReadBook(const std::string& folder) {
  std::map<std::string, TRows> book;
  {
    const TTestBook open(folder);
    for (const std::string& name : Tables) book[name] = ReadRows(name);
  }
  // The book has to be gone first, hence the block above; the folder's files are copied and
  // replaced afterwards.
  Sessions().CloseAll();
  return book;
}

// Two riders at work. Every text begins with the row that it belongs to.
void Work(const std::string& folder, unsigned seed, int changes) {
  // The seed fixes the whole sequence, so a failing mixture can be repeated. Both ends count in
  // upto: upto(3) == 0 is true about once in four times.
  std::mt19937 random(seed);
  const auto upto = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); };
  {
    TTestBook book(folder);
    while (book.UserTable->RecordCount() < 2) book.AddUser("Rider " + std::to_string(random()));
    while (changes-- > 0) {
      // An empty list gets its first row at once, because the results below refer to class 1.
      for (TmeEngineTable* list : {book.HorsesTable, book.ClassTable, book.ShowTable})
        if (list->IsEmpty() || upto(9) == 0) book.Add(*list, "Name " + std::to_string(random()));
      book.UserTable->First();
      if (upto(1)) book.UserTable->Next();
      const int user = static_cast<int>(book.UserTableUserNum->AsInteger());
      const TVariant day = TVariant::OfDate(EncodeDate(2020, 1, 1) + upto(900));
      const std::string text = std::to_string(user) + "|" + DateToStr(day.AsDateTime()) + "|" +
                               std::string(static_cast<std::size_t>(upto(900)), 'x');
      TmeEngineTable& pages = *book.JournalTable;
      // The page deleted is the current one, whoever's it is. An insert is skipped if the rider
      // already has a page on that day.
      if (upto(3) == 0 && !pages.IsEmpty())
        pages.Delete();
      else if (pages.Lookup("UserNum;Date", {user, day}, "UserNum").empty())
        TTestBook::Insert(pages, {{"UserNum", user}, {"Date", day}, {"Memo", text}});
      if (upto(3) == 0 && !book.UserShowTable->IsEmpty()) {
        book.DeleteCurrentVisit();
      } else if (upto(1) && !book.HasVisit(day.AsDateTime())) {
        book.NewVisit(day.AsDateTime(), 1);
        // The loop runs from upto(3) down to 0, so a new visit gets one to four results.
        for (int i = upto(3); i >= 0; --i)
          TTestBook::Insert(*book.VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 1}, {"PrizeMoney", upto(9000)}});
        book.SaveVisit();
      }
    }
  }
  Sessions().CloseAll();
}

// Nothing that is sound changes or goes, and no page shows the text of another one.
void Compare(const std::string& name, const TRows& rows, const TRows& stored) {
  // Repair may add riders, list entries and visits that other rows refer to. In the four tables
  // named here, an extra row is an error.
  const bool gets_lost_names_back = name != "Journal" && name != "Photos" && name != "Results" && name != "UserCosts";
  // Comparing counts finds a doubled row as well as a lost one.
  for (const auto& [row, text] : stored) EXPECT_EQ(rows.count(row), stored.count(row)) << name << " " << row;
  for (const auto& [row, text] : rows) {
    EXPECT_TRUE(gets_lost_names_back || stored.contains(row)) << name << " " << row;
    EXPECT_TRUE(text.empty() || text.starts_with(row)) << row << " has " << text;
  }
}

struct TMixture {
  const char* Name;
  int Before, Here, There;  // changes before the book was copied, and in each copy since
};

class Mixture : public testing::TestWithParam<TMixture> {};

TEST_P(Mixture, HarmsNothingThatIsSound) {
  const TMixture& mixture = GetParam();
  const TTestFolder here, there;
  if (mixture.Before > 0) {
    Work(here.Native, 1, mixture.Before);
    fs::copy(here.Native, there.Native);
  }
  if (mixture.Here > 0) Work(here.Native, 2, mixture.Here);
  if (mixture.There > 0) Work(there.Native, 3, mixture.There);
  // Both books are read before anything is mixed, as the measure for all rounds.
  const auto own = ReadBook(here.Native), others = ReadBook(there.Native);
  for (const char* name : {"Users", "Horses", "Journal", "UserShows", "Results"}) {
    for (const std::string extension : {".DAT", ".IDX", ".BLB"}) {
      const std::string file = name + extension;
      if (!fs::exists(here.Native + file)) continue;
      SCOPED_TRACE(file);
      const TTestFolder mixed;
      fs::copy(here.Native, mixed.Native);
      fs::copy_file(there.Native + file, mixed.Native + file, fs::copy_options::overwrite_existing);
      auto stored = own;
      // The rows come from the .DAT file alone; with a foreign .IDX or .BLB, the book's own rows
      // are still expected.
      if (extension == ".DAT") stored[name] = others.at(name);
      {
        TTestBook book;
        // Opening may succeed with sound rows or raise an error that calls for repair; any other
        // database error fails the test.
        try {
          book.OpenBook(mixed.Native);
          for (const std::string& table : Tables) Compare(table, ReadRows(table), stored[table]);
        } catch (const EDatabaseError& error) {
          EXPECT_TRUE(TBook::NeedsRepair(error)) << error.what();
        }
        // Repair also runs on a book that opened without complaint, and must not harm it either.
        book.RepairAllTables();
        for (const std::string& table : Tables) Compare(table, ReadRows(table), stored[table]);
      }
      Sessions().CloseAll();
    }
  }
}

// With 40, 20, 0 the file put in is 20 changes behind; with 0, 40, 40 the two books never had a
// common start.
INSTANTIATE_TEST_SUITE_P(Of, Mixture,
                         testing::Values(TMixture{"AnOlderCopy", 40, 20, 0}, TMixture{"ANewerCopy", 40, 0, 20},
                                         TMixture{"TwoThatWentOn", 40, 20, 20}, TMixture{"AStrangersBook", 0, 40, 40}),
                         [](const auto& test) { return test.param.Name; });

}  // namespace
