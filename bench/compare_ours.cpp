#include <limits>

#include "bench/compare.h"
#include "db/session/engine_database.h"
#include "db/session/engine_query.h"
#include "db/session/engine_table.h"

namespace {

// As the record book works: tables and queries as components, fields that are looked up once.
class TOurs : public TSide {
 public:
  explicit TOurs(const std::string& folder) : database_(new TEngineDatabase(nullptr)) {
    GetDefaultSession().SetForceBufferFlush(true);
    database_->SetDatabaseName("Book");
    database_->SetDirectory(folder);
    database_->Open();

    results_ = Create("Results", {"UserNum=ftInteger",        "Date=ftDate",           "AutoInc=ftAutoInc",
                                  "ShowNum=ftInteger",        "ClassNum=ftInteger",    "DudidNum=ftInteger",
                                  "Place=ftSmallint",         "NumRiders=ftInteger",   "JudgeNum1=ftInteger",
                                  "PointSystemNum=ftInteger", "PrizeMoney=ftCurrency", "ClassFee=ftCurrency",
                                  "JudgeNum2=ftInteger",      "JudgeNum3=ftInteger",   "JudgeNum4=ftInteger",
                                  "JudgeNum5=ftInteger",      "JudgeNum6=ftInteger",   "JudgePlace1=ftInteger",
                                  "JudgePlace2=ftInteger",    "JudgePlace3=ftInteger", "JudgePlace4=ftInteger",
                                  "JudgePlace5=ftInteger",    "JudgePlace6=ftInteger", "JudgePoints1=ftFloat",
                                  "JudgePoints2=ftFloat",     "JudgePoints3=ftFloat",  "JudgePoints4=ftFloat",
                                  "JudgePoints5=ftFloat",     "JudgePoints6=ftFloat",  "ClassPoints=ftFloat",
                                  "Remark=ftString 30"},
                      {"=AutoInc ixPrimary ixUnique", "DateIndex=UserNum;Date"});
    results_->SetIndexName("DateIndex");
    results_->Open();
    rows_ = RowOf(*results_);
    by_number_ = Open("Results");
    points_ = &by_number_->FieldByName("ClassPoints");
    number_ = &by_number_->FieldByName("AutoInc");

    journal_ = Create("Journal", {"Number=ftInteger", "Memo=ftMemo"}, {"=Number ixPrimary ixUnique"});
    journal_->Open();
    memo_ = &journal_->FieldByName("Memo");

    yearly_points_ = TOwned<TEngineQuery>(new TEngineQuery(nullptr));
    yearly_points_->SetDatabaseName("Book");
    yearly_points_->SetSQL(
        "Select Date, ShowNum, ClassNum, Place, ClassPoints from Results\n"
        "Where (UserNum = :UserNum) and (ShowNum = :ShowNum) and\n"
        "          (ClassPoints > 0)  and\n"
        "          (EXTRACT(YEAR FROM Date) = :TheYear)\n"
        "Order By ClassNum, Date");
    for (const char* name : {"UserNum", "ShowNum", "TheYear"}) yearly_points_->Params().SetValue(name, 0);
    yearly_points_->Prepare();
  }

  void BeginTransaction() override { database_->StartTransaction(); }
  void Commit() override { database_->Commit(); }

  void Append(const TClassResult& r) override {
    results_->Append();
    rows_.User->SetAsInteger(r.User);
    rows_.Date->SetAsDateTime(r.Day);
    rows_.Show->SetAsInteger(r.Show);
    rows_.Class->SetAsInteger(r.Class);
    rows_.Horse->SetAsInteger(r.Horse);
    rows_.Place->SetAsInteger(r.Place);
    rows_.Riders->SetAsInteger(r.Riders);
    rows_.Judge->SetAsInteger(r.Judge);
    rows_.PointSystem->SetAsInteger(r.PointSystem);
    rows_.PrizeMoney->SetAsCurrency(TCurrency(r.PrizeMoney));
    rows_.ClassFee->SetAsCurrency(TCurrency(r.ClassFee));
    rows_.JudgePlace->SetAsInteger(r.Place);
    rows_.JudgePoints->SetAsFloat(r.Points);
    rows_.Points->SetAsFloat(r.Points);
    rows_.Remark->SetAsString(r.Remark);
    results_->Post();
  }

  double FindByNumber(int number) override { return by_number_->FindKey({number}) ? points_->AsFloat() : 0; }

  double WalkInDateOrder() override {
    results_->CancelRange();
    results_->First();
    results_->SetBlockReadSize(std::numeric_limits<int>::max());  // for reading on and on
    const double sum = SumOfRows();
    results_->SetBlockReadSize(0);
    return sum;
  }

  double ReadVisit(int user, int day) override {
    results_->SetRange({user, TVariant::OfDate(day)}, {user, TVariant::OfDate(day)});
    return SumOfRows();
  }

  double YearlyPoints(int user, int show, int year) override {
    yearly_points_->Params()[0].SetValue(user);
    yearly_points_->Params()[1].SetValue(show);
    yearly_points_->Params()[2].SetValue(year);
    yearly_points_->Open();
    double sum = 0;
    const TField& points = yearly_points_->FieldByName("ClassPoints");
    for (; !yearly_points_->Eof(); yearly_points_->Next()) sum += points.AsFloat();
    yearly_points_->Close();
    return sum;
  }

  double FilterByRemark(const std::string& remark) override {
    by_number_->SetFilter("Remark = '" + remark + "'");
    by_number_->SetFiltered(true);
    double sum = 0;
    for (by_number_->First(); !by_number_->Eof(); by_number_->Next()) sum += static_cast<double>(number_->AsInteger());
    by_number_->SetFiltered(false);
    return sum;
  }

  void AppendText(int number, const std::string& text) override {
    journal_->Append();
    journal_->Fields()[0]->SetAsInteger(number);
    memo_->SetAsString(text);
    journal_->Post();
  }

  void ChangeText(int number, const std::string& text) override {
    journal_->FindKey({number});
    journal_->Edit();
    memo_->SetAsString(text);
    journal_->Post();
  }

  std::size_t ReadText(int number) override {
    journal_->FindKey({number});
    return memo_->AsString().size();
  }

 private:
  struct TRow {
    TField *User, *Date, *Show, *Class, *Horse, *Place, *Riders, *Judge, *PointSystem, *PrizeMoney, *ClassFee,
        *JudgePlace, *JudgePoints, *Points, *Remark;
  };

  static TRow RowOf(TDataSet& table) {
    const auto field = [&](const char* name) { return &table.FieldByName(name); };
    return {field("UserNum"),        field("Date"),        field("ShowNum"),   field("ClassNum"),
            field("DudidNum"),       field("Place"),       field("NumRiders"), field("JudgeNum1"),
            field("PointSystemNum"), field("PrizeMoney"),  field("ClassFee"),  field("JudgePlace1"),
            field("JudgePoints1"),   field("ClassPoints"), field("Remark")};
  }

  static TOwned<TEngineTable> New(const char* name) {
    TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("Book");
    table->SetTableName(name);
    return table;
  }
  static TOwned<TEngineTable> Open(const char* name) {
    auto table = New(name);
    table->Open();
    return table;
  }
  static TOwned<TEngineTable> Create(const char* name, std::initializer_list<const char*> fields,
                                     std::initializer_list<const char*> indexes) {
    auto table = New(name);
    for (const char* field : fields) table->FieldDefs().Add(TFieldDef::Parse(field));
    for (const char* index : indexes) table->IndexDefs().Add(TIndexDef::Parse(index));
    table->CreateTable();
    return table;
  }

  double SumOfRows() {
    double sum = 0;
    for (; !results_->Eof(); results_->Next())
      sum += rows_.Date->AsDateTime() +
             static_cast<double>(rows_.Show->AsInteger() + rows_.Class->AsInteger() + rows_.Place->AsInteger()) +
             rows_.Points->AsFloat();
    return sum;
  }

  TOwned<TEngineDatabase> database_;
  TOwned<TEngineTable> results_, by_number_, journal_;
  TOwned<TEngineQuery> yearly_points_;
  TRow rows_{};
  TField *points_ = nullptr, *number_ = nullptr, *memo_ = nullptr;
};

}  // namespace

std::unique_ptr<TSide> OpenOurs(const std::string& folder) { return std::make_unique<TOurs>(folder); }
