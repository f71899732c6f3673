// A big record book: 50 riders with 20 years of shows, 200,000 class results. Makes it and says how long it takes to
// work with it.
//
//   book_bench FOLDER      the folder is emptied of nothing: a book that is there already is used as it is
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <string>

#include "app/book/book.h"
#include "platform/core/description.h"

namespace {

constexpr int Riders = 50, Years = 20, VisitsAYear = 40, ClassesAVisit = 5, Shows = 60, Classes = 40, Horses = 150,
              Judges = 80;

class TBigBook : public TBook {
 public:
  explicit TBigBook(const std::string& folder) : TBook(nullptr) {
    ReadDescriptionOf(*this);
    OpenBook(folder);
  }

  void Fill() {
    List(*ShowTable, "Show", Shows);
    List(*ClassTable, "Class", Classes);
    List(*HorsesTable, "Horse", Horses);
    List(*JudgesTable, "Judge", Judges);
    for (int rider = 1; rider <= Riders; ++rider) {
      UserTable->Append();
      UserTableUser->SetAsString("Rider " + std::to_string(rider));
      UserTableWantPassword->SetAsBoolean(false);
      UserTable->Post();
      Database->StartTransaction();
      FillBookOf(rider);
      Database->Commit();
    }
  }

 private:
  static void List(TmeEngineTable& table, const std::string& name, int count) {
    for (int i = 1; i <= count; ++i) {
      table.Append();
      table.Fields()[0]->SetAsString(name + " " + std::to_string(i));
      table.FieldByName("UsedNum").SetAsInteger(1000);
      table.Post();
    }
  }

  static void Append(TEngineTable& table, const TVariants& values, std::string_view fields) {
    table.Append();
    table.SetFieldValues(fields, values);
    table.Post();
  }

  TOwned<TEngineTable> Plain(const char* name) {
    TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("DudidData");
    table->SetTableName(name);
    table->Open();
    return table;
  }

  void FillBookOf(int rider) {
    const auto visits = Plain("UserShows"), results = Plain("Results"), costs = Plain("UserCosts");
    for (int visit = 0; visit < Years * VisitsAYear; ++visit) {
      const TVariant date = TVariant::OfDate(EncodeDate(1985 + visit / VisitsAYear, 1, 1) + visit % VisitsAYear * 9);
      const int show = (visit + rider) % Shows + 1;
      Append(*visits, {rider, date, show, true}, "UserNum;Date;ShowNum;OneJudgePerClass");
      for (int i = 0; i < ClassesAVisit; ++i)
        Append(*results,
               {rider, date, show, (visit + i) % Classes + 1, rider * 3 - i % 3, i % 9, 12, (visit + i) % Judges + 1,
                i * 5.5, 12.25, i % 9, i + 0.5},
               "UserNum;Date;ShowNum;ClassNum;DudidNum;Place;NumRiders;JudgeNum1;PrizeMoney;ClassFee;JudgePlace1;"
               "ClassPoints");
      for (int i = 0; i < 2; ++i) Append(*costs, {rider, date, show, 1, 25.5}, "UserNum;Date;ShowNum;CostNum;Cost");
    }
  }
};

// The middle and the longest of several runs.
void Measure(const char* name, const std::function<void(int)>& work, int runs = 40) {
  std::vector<double> times;
  for (int run = 0; run < runs; ++run) {
    const auto start = std::chrono::steady_clock::now();
    work(run);
    times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  std::sort(times.begin(), times.end());
  std::printf("%-46s %9.3f ms, at most %9.3f ms\n", name, times[times.size() / 2], times.back());
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return std::fprintf(stderr, "book_bench FOLDER\n"), 2;
  try {
    TOwned<TBigBook> book(new TBigBook(arguments[1]));
    if (book->UserTable->IsEmpty())
      Measure(
          "making the book", [&](int) { book->Fill(); }, 1);
    book.reset();
    Measure(
        "opening the book", [&](int) { book.reset(), book.reset(new TBigBook(arguments[1])); }, 5);

    TBigBook& data = *book;
    const auto rider = [&](int run) { data.UserTable->FindKey({"Rider " + std::to_string(run % Riders + 1)}); };
    Measure("another user", rider);
    Measure("the last visit, the first one", [&](int) { data.UserShowTable->Last(), data.UserShowTable->First(); });
    Measure("next visit", [&](int) { data.UserShowTable->Next(); });
    Measure("how many visits", [&](int) { data.UserShowTable->RecordCount(); });
    const auto sum = [&](int run) { return std::pair(run % Shows + 1, EncodeDate(1990 + run % 10, 5, 5)); };
    Measure("points of a year", [&](int run) {
      data.OpenPointsQuery(sum(run).first, sum(run).second), data.SumPoints(), data.ClosePointsQuery();
    });
    Measure("money of a year", [&](int run) {
      data.OpenMoneyQuery(sum(run).first, sum(run).second), data.SumMoney(), data.CloseMoneyQuery();
    });
    Measure("class fees of a year", [&](int run) {
      data.OpenClassFeeQuery(sum(run).first, sum(run).second), data.SumClassFees(), data.CloseClassFeeQuery();
    });
    Measure("show costs of a year", [&](int run) {
      data.OpenShowCostsQuery(sum(run).first, sum(run).second), data.SumShowCosts(), data.CloseShowCostsQuery();
    });
    Measure("a new visit with five classes", [&](int run) {
      data.NewVisit(EncodeDate(2010, 1, 1) + run, 1);
      for (int i = 1; i <= 5; ++i) {
        data.VisitResultsTable->Append();
        data.VisitResultsTable->SetFieldValues("ClassNum;DudidNum;JudgeNum1", {i, i, i});
        data.VisitResultsTable->Post();
      }
      data.SaveVisit();
    });
    Measure("changing it", [&](int run) {
      data.ChangeVisit();
      data.VisitResultsTable->Edit();
      data.VisitResultsTable->FieldByName("Place").SetAsInteger(run % 8);
      data.VisitResultsTable->Post();
      data.SaveVisit();
    });
    Measure("deleting it", [&](int) { data.DeleteCurrentVisit(data.StoredVisit()); });
    if (data.UserTable->FindKey({"Rider 50"}))
      Measure(
          "deleting a user", [&](int) { data.DeleteCurrentUser(); }, 1);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
