/*
 * Checks that a field takes its value through the lookup lines of its dataset, and that a grid
 * paints that value as a picture. TResults publishes the lines and THorses its database and table
 * name, because the lookup reads them as published properties. The test changes the lines step by
 * step and at the end counts red pixels in the grid.
 */
#include "controls/services/lookup_fields.h"

#include "controls/grid/grid_testing.h"

namespace {

// A dataset whose calculated fields come from other tables, and such a table.
class TResults : public TMemoryDataSet {
  CLASS_OF(TResults, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  TStrings& LookupFields() { return fields_; }
  TStrings& LookupLinks() { return links_; }

 private:
  TStrings fields_, links_;
};
PUBLISHED(TResults) {
  OBJECT(LookupFields);
  OBJECT(LookupLinks);
}

class THorses : public TMemoryDataSet {
  CLASS_OF(THorses, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  std::string DatabaseName() const { return "Book"; }
  // The setters ignore their value, so the names stay those that the lookup lines below use.
  void SetDatabaseName(const std::string&) {}
  std::string TableName() const { return "Horses.dat"; }
  void SetTableName(const std::string&) {}
};
PUBLISHED(THorses) {
  PROPERTY(DatabaseName);
  PROPERTY(TableName);
}

TEST(LookupFields, CalculatedFieldsShowPicturesOfOtherTables) {
  const TOwned<TResults> results(new TResults(nullptr));
  TBitmap red(20, 20);
  red.Canvas()->FillRect({0, 0, 20, 20}, clRed);
  TMemoryStream file;
  red.SaveToStream(file);
  // The lookup searches the components of the dataset, so results has to own this table.
  auto* horses = new THorses(results.get());
  horses->FieldDefs().Add({"Num", ftInteger});
  horses->FieldDefs().Add({"Show", ftString, 10});
  horses->FieldDefs().Add({"Photo", ftGraphic});
  // Both records have Num 1, so only the second key, Show, can tell them apart; a lookup by Num
  // alone could stop at "Fair".
  horses->AddRecord({1, "Fair", "no picture"});
  horses->AddRecord({1, "Derby", file.Bytes()});
  horses->Open();
  results->FieldDefs().Add({"Num", ftInteger});
  results->FieldDefs().Add({"Show", ftString, 10});
  // One row for each case: a picture, bytes that are no picture, and no matching record.
  for (const char* show : {"Derby", "Fair", "None"}) results->AddRecord({1, show});
  const TOwned<TIntegerField> number(new TIntegerField(nullptr));
  const TOwned<TStringField> show(new TStringField(nullptr)), photo(new TStringField(nullptr));
  const auto place = [&](TField& field, const char* name) {
    field.SetFieldName(name);
    field.SetDataSet(results.get());
  };
  // No column of results is called "Picture", so the field has to be a calculated one before the
  // dataset opens.
  photo->SetFieldKind(fkCalculated);
  place(*number, "Num"), place(*show, "Show"), place(*photo, "Picture");
  results->Open();

  EXPECT_TRUE(FindLookupFieldValue(*photo).IsNull()) << "no line for it";
  results->LookupFields().SetText("Picture;Book;Horses.dat;Photo;");
  results->LookupLinks().SetText("Num;Num;Show;Show");
  EXPECT_EQ(FindLookupFieldValue(*photo).AsString(), file.Bytes());
  results->LookupFields().SetText("Picture;Book;Horses;Photo;;Num;N");
  EXPECT_FALSE(FindLookupFieldValue(*photo).IsNull()) << "the name counts up to its dot";
  // "Gone" is no field of results, so there is no key value to look up with.
  results->LookupLinks().SetText("Gone;Num");
  EXPECT_TRUE(FindLookupFieldValue(*photo).IsNull());
  results->LookupLinks().SetText("Num;Num;Show;Show");

  const TOwned<TForm> form(New<TForm>(nullptr));
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(results.get());
  auto* grid = new TwwDBGrid(form.get());
  grid->SetParent(form.get());
  grid->SetUseTFields(false);
  grid->Selected().SetText("Num\t5\r\nPicture\t20");
  grid->ControlType().SetText("Picture;Bitmap;Original Size");
  grid->SetDataSource(source.get());
  form->Show();
  // Column 2 shows "Picture", the second entry of Selected; rows 1 to 3 are the records in the
  // order added.
  const auto reds = [&](int row) { return CountPixels(PictureOf(*grid), grid->CellRect(2, row).Moved(1, 1), clRed); };
  // The bitmap has 20 * 20 = 400 red pixels; the limit of 200 allows for a cell that cuts some
  // off.
  EXPECT_GT(reds(1), 200);
  EXPECT_EQ(reds(2) + reds(3), 0);
  EXPECT_EQ(horses->RecNo(), 1) << "the other table stays where it is";
}

}  // namespace
