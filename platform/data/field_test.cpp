// Values and texts of fields, computed fields, definitions and parameters.
#include "platform/data/field.h"

#include <gtest/gtest.h>

#include "platform/core/description.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/strings.h"
#include "platform/data/field_data_link.h"
#include "platform/data/memory_dataset.h"
#include "platform/data/params.h"
#include "platform/data/stored_value.h"

namespace {

TEST(Field, ShowsAndTakesTexts) {
  const struct {
    TFieldDef Def;
    const char *Typed, *Display, *Edit;  // typed "!": refused
  } cases[] = {
      {{"A", ftString, 5}, "Anna-Lena", "Anna-", "Anna-"},
      {{"A", ftInteger}, "-12", "-12", "-12"},
      {{"A", ftInteger}, "12x", "!", ""},
      {{"A", ftInteger}, "+-12", "!", ""},
      {{"A", ftInteger}, "3000000000", "!", ""},
      {{"A", ftSmallint}, "40000", "!", ""},
      {{"A", ftInteger}, "", "", ""},
      {{"A", ftFloat}, "4.7", "4.7", "4.7"},
      {{"A", ftFloat}, "nan", "!", ""},
      {{"A", ftCurrency}, "-1234.5", "($1,234.50)", "-1234.50"},
      {{"A", ftBCD, 2}, "-1234.565", "-1234.57", "-1234.57"},
      {{"A", ftBoolean}, "yes", "True", "True"},
      {{"A", ftDate}, "2/29/2004", "2/29/2004", "2/29/2004"},
      {{"A", ftDate}, "2/29/2005", "!", ""},
      {{"A", ftTime}, "2:05 pm", "2:05:00 PM", "2:05:00 PM"},
      {{"A", ftTime}, "0:00", "12:00:00 AM", "12:00:00 AM"},
      {{"A", ftDateTime}, "12/24/1898 6:00", "12/24/1898 6:00:00 AM", "12/24/1898 6:00:00 AM"},
      {{"A", ftMemo}, "any length", "(Memo)", "any length"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(std::string(one.Typed) + " as type " + std::to_string(one.Def.DataType));
    TOwned<TMemoryDataSet> table(new TMemoryDataSet(nullptr));
    table->FieldDefs().Add(one.Def);
    table->Open();
    table->Insert();
    TField& field = table->FieldByName("a");
    if (*one.Display == '!') {
      EXPECT_THROW(field.SetText(one.Typed), EDatabaseError);
      continue;
    }
    field.SetText(one.Typed);
    table->Post();
    EXPECT_EQ(field.DisplayText(), one.Display);
    EXPECT_EQ(field.Text(), one.Edit);
    if (one.Def.DataType == ftTime) {
      EXPECT_EQ(field.AsString(), one.Edit);
    }
    EXPECT_EQ(field.IsNull(), *one.Typed == 0);
  }
}

TEST(Field, StoredForms) {
  std::int32_t day = 0;
  StoreValue(ftDate, 0, TVariant::OfDate(EncodeDate(2004, 2, 29)), &day);
  EXPECT_EQ(day, 731640);
  double stamp = 0;
  StoreValue(ftDateTime, 0, TVariant::OfDate(-1.25), &stamp);  // 29 December 1899, 6:00
  EXPECT_EQ(stamp, 693593.0 * 86400000 + 6 * 3600000);
  EXPECT_EQ(LoadValue(ftDateTime, 0, &stamp).AsDateTime(), -1.25);
  const std::int32_t eight = 8 * 3600000;
  EXPECT_EQ(LoadValue(ftTime, 0, &eight).AsString(), "8:00:00 AM");
  unsigned char bcd[34];
  StoreValue(ftBCD, 2, TCurrency(-12.34), bcd);
  EXPECT_EQ(bcd[0], 32);
  EXPECT_EQ(bcd[1], 0x82);
  EXPECT_EQ(bcd[2 + 14], 0x12);
  EXPECT_EQ(bcd[2 + 15], 0x34);
}

TEST(Field, Rounds) {
  EXPECT_EQ(RoundFloatTo(0, 2.5), 3);
  EXPECT_EQ(RoundFloatTo(0, -2.5), -3);
  EXPECT_EQ(RoundFloatTo(2, 1.235), 1.24);
  EXPECT_EQ(RoundFloatTo(2, -1.15 * 0.5), -0.58);
  EXPECT_EQ(RoundFloatTo(2, 0.574999), 0.57);
  EXPECT_EQ(RoundFloatTo(1, 0.25), 0.3);
  EXPECT_EQ(RoundFloatTo(400, 0.1), 0.1);
  EXPECT_EQ(RoundFloatTo(3, 1e300), 1e300);

  const struct {
    TVariant Value;
    std::int64_t Units;
  } cases[] = {{4.35 * 1.077, 46800},
               {-4.35 * 1.077, -46800},
               {1.005, 10100},
               {"1.0049999", 10000},
               {1e12 + 0.125, 10'000'000'000'001'300},
               {TCurrency(2.675), 26800}};
  for (const auto& c : cases) {
    unsigned char bcd[34];
    StoreValue(ftBCD, 2, c.Value, bcd);
    EXPECT_EQ(LoadValue(ftBCD, 2, bcd).AsCurrency().Units(), c.Units) << c.Value.AsString();
  }
}

TEST(Field, Formats) {
  EXPECT_EQ(FormatFloat("###,###.##", 1234.5), "1,234.5");
  EXPECT_EQ(FormatFloat("###,###.##", 25), "25");
  EXPECT_EQ(FormatFloat("###,###.##", 0.5), ".5");
  EXPECT_EQ(FormatFloat("0.00;(0.00);'no; cost'", -3), "(3.00)");
  EXPECT_EQ(FormatFloat("0.00;(0.00);'no; cost'", 0), "no; cost");
  EXPECT_EQ(FormatFloat("(000) 000-0000", 5551234567), "(555) 123-4567");
  const TDateTime party = EncodeDate(1999, 12, 31) + 0.75;
  EXPECT_EQ(FormatDateTime("dddd, d mmm yy 'at' h:mm a/p", party), "Friday, 31 Dec 99 at 6:00 P");
}

struct THorses : TMemoryDataSet {
  THorses() : TMemoryDataSet(nullptr) {}
  TVariants Lookup(std::string_view keys, const TVariants& values, std::string_view results) override {
    ++lookups;
    return TMemoryDataSet::Lookup(keys, values, results);
  }
  int lookups = 0;
};

struct TVisits {
  TOwned<THorses> horses{new THorses};
  TOwned<TMemoryDataSet> visits{new TMemoryDataSet(nullptr)};
  TVisits() {
    horses->FieldDefs().Add({"Horse", ftString, 30});
    horses->FieldDefs().Add({"HorseNum", ftInteger});
    horses->AddRecord({"Ajax", 1});
    horses->AddRecord({"Bella", 2});
    horses->Open();
    visits->FieldDefs().Add({"HorseNum", ftInteger});
    visits->FieldDefs().Add({"Fee", ftCurrency});
    visits->AddRecord({2, 10});
    visits->AddRecord({9, 20});
    Add(new TIntegerField(nullptr), "HorseNum", fkData);
    Add(new TCurrencyField(nullptr), "Fee", fkData);
    TField& name = Add(new TStringField(nullptr), "HorseName", fkLookup);
    name.SetSize(30);
    name.SetKeyFields("HorseNum");
    name.SetLookupDataSet(horses.get());
    name.SetLookupKeyFields("HorseNum");
    name.SetLookupResultField("Horse");
    Add(new TFloatField(nullptr), "Twice", fkCalculated);
    visits->OnCalcFields = [](TDataSet* visits) {
      visits->FieldByName("Twice").SetAsFloat(2 * visits->FieldByName("Fee").AsFloat());
    };
    visits->Open();
  }
  TField& Add(TField* field, const char* name, TFieldKind kind) {
    fields.emplace_back(field);
    field->SetFieldName(name);
    field->SetFieldKind(kind);
    field->SetDataSet(visits.get());
    return *field;
  }
  std::string Now() {
    return visits->FieldByName("HorseName").AsString() + " " + visits->FieldByName("Twice").AsString();
  }
  std::vector<TOwned<TField>> fields;
};

TEST(Field, ComputedFieldsFollowTheRecord) {
  TVisits stage;
  TMemoryDataSet& visits = *stage.visits;
  TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(&visits);
  TFieldDataLink label(nullptr);
  std::string shown;
  label.OnDataChange = [&](TObject*) { shown = label.Field() ? label.Field()->AsString() : ""; };
  label.SetFieldName("HorseName");
  label.SetDataSource(source.get());
  EXPECT_EQ(stage.Now(), "Bella 20");
  visits.Next();
  EXPECT_EQ(stage.Now(), " 40") << "there is no such horse";
  visits.Edit();
  visits.FieldByName("HorseNum").SetAsInteger(1);
  EXPECT_EQ(stage.Now(), "Ajax 40");
  EXPECT_EQ(shown, "Ajax") << "whoever shows it must hear of it";
  const int lookups = stage.horses->lookups;
  visits.FieldByName("Fee").SetAsCurrency(30);
  EXPECT_EQ(stage.Now(), "Ajax 60");
  EXPECT_EQ(stage.horses->lookups, lookups) << "the horse is the same";
  EXPECT_EQ(visits.FieldByName("HorseNum").OldValue(), TVariant(9));
  EXPECT_TRUE(visits.Modified());
  visits.Cancel();
  EXPECT_EQ(stage.Now(), " 40");
  EXPECT_EQ(stage.horses->FieldByName("Horse").AsString(), "Ajax") << "looking up must not move";

  // A record under computation is no moment to go elsewhere.
  visits.OnCalcFields = [](TDataSet* visits) { visits->Next(); };
  EXPECT_THROW(visits.First(), EDatabaseError);
  visits.OnCalcFields = nullptr;
  visits.First();
  EXPECT_EQ(stage.Now(), "Bella ");
  visits.OnCalcFields = [](TDataSet*) { throw EDatabaseError("no"); };
  EXPECT_THROW(visits.Edit(), EDatabaseError);
  EXPECT_EQ(visits.State(), dsBrowse);
  EXPECT_THROW(visits.First(), EDatabaseError);
  visits.DoesWithoutNames = true;
  visits.First();
  EXPECT_FALSE(visits.IsEmpty());
}

TEST(Field, OneMadeInCodeStays) {
  TOwned<TMemoryDataSet> visits(new TMemoryDataSet(nullptr));
  visits->FieldDefs().Add({"HorseNum", ftInteger});
  visits->FieldDefs().Add({"Fee", ftFloat});
  visits->AddRecord({1, 10});
  TField *twice = new TFloatField(visits.get()), *fee = new TFloatField(visits.get());
  twice->SetFieldName("Twice"), twice->SetFieldKind(fkCalculated), twice->SetDataSet(visits.get());
  fee->SetFieldName("Fee"), fee->SetDataSet(visits.get());
  visits->OnCalcFields = [&](TDataSet*) { twice->SetAsFloat(2 * fee->AsFloat()); };
  for (int opening = 0; opening < 2; ++opening) {
    visits->Open();
    EXPECT_EQ(visits->FieldCount(), 3);
    EXPECT_EQ(visits->FieldValues("HorseNum;Twice"), (TVariants{1, 20}));
    visits->Close();
    EXPECT_EQ(visits->Fields(), (std::vector{twice, fee}));
  }
}

TEST(Field, ACopyHasTheFieldsOfTheOther) {
  TVisits stage;
  const TOwned<TMemoryDataSet> copy(new TMemoryDataSet(nullptr));
  copy->FieldDefs().Add({"StoredNum", ftInteger});
  copy->SetFieldsOf(stage.visits.get());
  for (int open = 0; open < 2; ++open) {
    copy->Open();
    std::string names;
    for (const TField* field : copy->Fields()) names += field->FieldName() + " ";
    EXPECT_EQ(names, "StoredNum HorseNum Fee HorseName ");
    copy->Append();
    copy->SetFieldValues("HorseNum;Fee", stage.visits->FieldValues("HorseNum;Fee"));
    copy->Post();
    EXPECT_EQ(copy->FieldByName("HorseName").AsString() + " " + copy->FieldByName("Fee").AsString(), "Bella 10");
    copy->Close();
  }
  stage.visits.reset();
  copy->Open();
  EXPECT_EQ(copy->RecordCount(), 2);
}

TEST(Field, ValidatesTheNewValue) {
  TVisits stage;
  TField& fee = stage.visits->FieldByName("Fee");
  fee.OnValidate = [](TField* field) {
    if (field->AsCurrency() < 0) throw EDatabaseError("less than nothing");
  };
  stage.visits->Edit();
  EXPECT_THROW(fee.SetAsCurrency(-1), EDatabaseError);
  EXPECT_EQ(fee.AsCurrency(), 10);
  fee.SetAsCurrency(30);
  stage.visits->Post();
  EXPECT_EQ(stage.Now(), "Bella 60");
  fee.OnValidate = [](TField* field) { field->DataSet()->Close(); };
  stage.visits->Edit();
  EXPECT_THROW(fee.SetAsCurrency(1), EDatabaseError);
}

TEST(Field, BlobsAreCancelledWithTheRecord) {
  TOwned<TMemoryDataSet> table(new TMemoryDataSet(nullptr));
  table->FieldDefs().Add({"Entry", ftMemo});
  table->AddRecord({"first"});
  table->Open();
  auto& entry = dynamic_cast<TBlobField&>(table->FieldByName("Entry"));
  EXPECT_THROW(table->CreateBlobStream(entry, bmWrite), EDatabaseError);
  table->Edit();
  {
    auto stream = table->CreateBlobStream(entry, bmReadWrite);
    stream->Seek(0, soEnd);
    stream->WriteAll(std::string("\0 and more", 10));
  }
  EXPECT_TRUE(entry.Modified());
  EXPECT_EQ(entry.BlobSize(), 15);
  table->Cancel();
  EXPECT_FALSE(entry.Modified());
  EXPECT_EQ(entry.AsString(), "first");
  TStrings lines;
  lines.Add("second");
  table->Edit();
  entry.Assign(lines);
  table->Post();
  TMemoryStream copy;
  entry.SaveToStream(copy);
  EXPECT_EQ(copy.Bytes(), "second\r\n");
}

// A data module in a form description.
class TModule : public TComponent {
  CLASS_OF(TModule, TComponent)
 public:
  using TComponent::TComponent;
  TMemoryDataSet* UserTable = nullptr;
  TStringField* UserTableUser = nullptr;
  void UserTableAfterInsert(TDataSet* table) { table->FieldByName("WantPassword").SetAsBoolean(true); }
};
PUBLISHED(TModule) {
  COMPONENTS(UserTable, UserTableUser);
  HANDLERS(UserTableAfterInsert);
}

TEST(Field, DescriptionDefinesTables) {
  TOwned<TModule> module(new TModule(nullptr));
  ReadDescription(*module, R"(
TModule DataModule1
  TDataSource UserDataSource DataSet=UserTable AutoEdit=no
  TMemoryDataSet UserTable Active=yes AfterInsert=UserTableAfterInsert
    Fields=("User=ftString 30 required" "UserNum=ftAutoInc" "WantPassword=ftBoolean")
    Indexes=("=User ixPrimary ixUnique" "NumIndex=UserNum") IndexName="NumIndex"
    TStringField UserTableUser FieldName="User" DisplayLabel="Rider"
    TBooleanField UserTableWantPassword FieldName="WantPassword"
)");
  TMemoryDataSet& users = *module->UserTable;
  EXPECT_EQ(users.State(), dsBrowse);
  EXPECT_EQ(users.FieldCount(), 2);
  users.Insert();
  EXPECT_TRUE(users.FieldByName("WantPassword").AsBoolean());
  EXPECT_THROW(users.Post(), EDatabaseError);
  module->UserTableUser->SetAsString("Anna");
  users.Post();
  EXPECT_EQ(users.FieldDefs().Lines(), "User=ftString 30 required\nUserNum=ftAutoInc\nWantPassword=ftBoolean\n");
  EXPECT_EQ(GetProperty(*module->FindComponent("UserDataSource"), "DataSet").AsObject, &users);
  EXPECT_TRUE(users.FindKey({1}));
  EXPECT_EQ(users.IndexDefs().FindIndexForFields("user").ToText(), "=User ixPrimary ixUnique");
  EXPECT_EQ(users.IndexDefs().GetIndexForFields("WantPassword", false), nullptr);
}

TEST(Params, NothingInANameOrTextIsOne) {
  for (const char* name : {"[Start:End]", "[Rider's]", "[a/*b]", "':a'", "\"it's :a\"", "/* it's :a ['*/", "2 / 1"}) {
    TParams params;
    EXPECT_EQ(params.ParseSQL(std::string(name) + " = :K", true), std::string(name) + " = ?");
    EXPECT_EQ(params.Count(), 1) << name;
  }
  for (const char* endless : {"' :a", "\" :a", "[ :a", "/* :a", "/*", "'", ":"}) {
    TParams params;
    EXPECT_EQ(params.ParseSQL(endless, true), endless);
    EXPECT_EQ(params.Count(), 0) << endless;
  }
}

TEST(Params, OneForEachPlace) {
  TParams params;
  EXPECT_EQ(params.ParseSQL("Select ':no', \"a:b\" /* :no */ from T where A = :User and B=:Year union :user", true),
            "Select ':no', \"a:b\" /* :no */ from T where A = ? and B=? union ?");
  ASSERT_EQ(params.Count(), 3);
  params.SetValue("USER", 5);
  EXPECT_EQ(params[2].Value(), TVariant(5));
  EXPECT_EQ(params[2].DataType, ftInteger);
  EXPECT_FALSE(params[1].Bound);
  std::int32_t stored = 0;
  ASSERT_EQ(params[2].GetDataSize(), 4);
  params[2].GetData(&stored);
  EXPECT_EQ(stored, 5);
  EXPECT_THROW(params.SetValue("Show", 1), EDatabaseError);

  params[0].SetAsString("a=b\\n\r\nc");
  params[1].SetAsDateTime(45000.125);
  TParams read;
  read.SetLines(params.Lines() + "Fee=ftCurrency\n");
  ASSERT_EQ(read.Count(), 4);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(read[i], params[i]) << i;
  EXPECT_TRUE(read[3].DataType == ftCurrency && !read[3].Bound);

  TParams next;
  next.ParseSQL(":Year :user :x", true);
  params.SetValue("User", 5);
  next.AssignValues(params);
  EXPECT_EQ(next[1].Value(), TVariant(5));
  EXPECT_TRUE(next[2].IsNull());
}

}  // namespace
