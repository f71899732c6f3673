/*
 * Checks how a cursor stores values in a record buffer, finds fields by number and name, and
 * computes fields from expressions. Each test gets a table of six fields, an open cursor and one
 * row buffer, and several tests touch only that buffer without storing a record. Field numbers in
 * the calls count from 1 in the order of the definition.
 */
#include "db/cursor/cursor_testing.h"
#include "db/expression/expression_testing.h"

namespace {

class Fields : public TCursorTest {
 protected:
  void SetUp() override {
    TTableDefinition values =
        Define({Field("ID", eftInt32, 0, estAutoInc), Field("Name", eftString, 6), Field("Code", eftString, 6),
                Field("Nick", eftString, 6), Field("Shown", eftBoolean), Field("Age", eftInt32)},
               Index("", {}));
    // These indexes count from 0: Code is field 3 in the calls below, and Nick is field 4.
    values.Fields[2].CharCase = eccUpperCase;
    values.Fields[3].CharCase = eccLowerCase;
    Create(values, "Values");
    cursor = Open("Values");
    row = std::make_unique<TTestRow>(*cursor);
  }
  // What the field holds after this text was written over another one.
  std::string Written(int field_no, const std::string& text) {
    // The zeros end the text, and a text longer than the field reaches SetFieldValue uncut.
    TValueBuffer value{};
    text.copy(reinterpret_cast<char*>(value.data()), value.size());
    // Six letters fill the whole field, so a shorter text would show anything left behind it.
    cursor->SetFieldValue(field_no, row->Data(), "xxxxxx");
    cursor->SetFieldValue(field_no, row->Data(), value.data());
    // What is returned can then only come from the record, not from the text put in.
    value.fill('?');
    if (!cursor->GetFieldValue(field_no, row->Data(), value.data())) return "null";
    return reinterpret_cast<const char*>(value.data());
  }

  std::unique_ptr<TLocalCursor> cursor;
  std::unique_ptr<TTestRow> row;
};

TEST_F(Fields, StoreTextsTrimmedInTheirCase) {
  EXPECT_EQ(Written(2, "Star  "), "Star");
  EXPECT_EQ(Written(2, "  Star"), "  Star");
  EXPECT_EQ(Written(2, "Starlight"), "Starli");
  EXPECT_EQ(Written(2, "Star  5"), "Star") << "no blank is left at the cut";
  EXPECT_EQ(Written(2, "   "), "null");
  // 0xFC and 0xDC are the small and the capital u with umlaut in the Windows Western code page, so
  // the change of case must reach beyond ASCII.
  EXPECT_EQ(Written(3, "Bl\xFCte"), "BL\xDCTE");
  EXPECT_EQ(Written(4, "STAR"), "star");

  // Records are compared by their bytes: nothing of the old text may be left behind the new one.
  TTestRow empty(*cursor);
  // The whole buffer is compared, null bytes included. The three writes of an empty text must undo
  // the x's completely.
  const auto size = static_cast<std::size_t>(cursor->GetRecordBufferSize());
  Written(2, "");
  Written(3, "");
  Written(4, "");
  EXPECT_EQ(std::memcmp(row->Data(), empty.Data(), size), 0);
}

TEST_F(Fields, HoldOtherValuesOrNull) {
  // Any value but 0 is true and is stored as 1.
  const std::uint16_t yes = 0xFFFF;
  std::uint16_t shown = 0;
  cursor->SetFieldValue(5, row->Data(), &yes);
  EXPECT_TRUE(cursor->GetFieldValue(5, row->Data(), &shown));
  EXPECT_EQ(shown, 1);
  cursor->SetFieldValue(5, row->Data(), nullptr);
  // Without a buffer the call only tells whether there is a value.
  EXPECT_FALSE(cursor->GetFieldValue(5, row->Data(), nullptr));

  // An auto-increment field is the record's identity and never null.
  const int id = 7;
  int found = 0;
  cursor->SetTableFieldValue(1, row->Data(), &id);
  // Writing null leaves the 7 in place.
  cursor->SetTableFieldValue(1, row->Data(), nullptr);
  EXPECT_TRUE(cursor->GetTableFieldValue(1, row->Data(), &found));
  EXPECT_EQ(found, 7);
  EXPECT_EQ(row->Identity(), 7);
}

TEST_F(Fields, AreFoundByNumberAndName) {
  EXPECT_EQ(cursor->GetFieldDesc(6).Name, "Age");
  EXPECT_EQ(cursor->GetFieldDescByName("NICK").Number, 4);
  EXPECT_EQ(cursor->GetTableFieldNumber("shown"), 5);
  EXPECT_EQ(cursor->GetTableFieldNumber("Hidden"), 0);
  EXPECT_EQ(cursor->FindTableFieldDesc("Hidden"), nullptr);
  EXPECT_EQ(cursor->GetOriginFieldDesc("Age")->Position, 6);
  // The numbers just outside 1 to 6, the range of both lists here.
  for (const int number : {0, 7}) {
    EXPECT_EQ(CodeOf([&] { cursor->GetFieldDesc(number); }), ENGINE_OUTOFRANGE);
    EXPECT_EQ(CodeOf([&] { cursor->GetTableFieldDesc(number); }), ENGINE_OUTOFRANGE);
  }
  EXPECT_EQ(CodeOf([&] { cursor->GetFieldDescByName("Hidden"); }), ENGINE_OUTOFRANGE);
}

// The language takes the two for one; their names are two all the same.
TEST_F(Fields, AreFoundByTheirLettersFirst) {
  // The literal is split because the e would otherwise be read as one more hex digit of the
  // escape.
  TTableDefinition streets = Define({Field("Stra\xDF"
                                           "e",
                                           eftInt32),
                                     Field("Strasse", eftInt32)},
                                    {});
  // Without a language GetTableFieldNumber stops after comparing letters, and the last check would
  // find 0.
  streets.Properties.LanguageID = 1031;
  Create(streets, "Streets");
  const auto cursor = Open("Streets");
  // Field 1 would also match by language, but the match by letters must win although it comes
  // second.
  EXPECT_EQ(cursor->GetTableFieldNumber("STRASSE"), 2);
  EXPECT_EQ(cursor->Table().Data().GetFieldIndex("strasse"), 2);
  streets.Fields.pop_back();
  Create(streets, "Street");
  // With the exact name gone, only the comparison by language can find the field.
  EXPECT_EQ(Open("Street")->GetTableFieldNumber("STRASSE"), 1);
}

TEST_F(Fields, MayBeComputed) {
  TTestRow star(*cursor);
  cursor->AppendRecord(star.Set("Name", "Star").Set("Age", 7).Data(), true);

  std::vector<TFieldDesc> fields;
  // SetFieldDefs replaces the whole list, so the stored fields have to be handed over again with
  // the new ones.
  for (int i = 1; i <= cursor->GetFieldCount(); ++i) fields.push_back(cursor->GetFieldDesc(i));
  TFieldDesc greeting = Field("Greeting", eftString, 30), next = Field("Next", eftInt32);
  std::vector<TExpTokenPtr> trees;
  const auto add = [&](TFieldDesc desc, const char* text) {
    TExpressionCheck check;
    check.ResolveColumn = [&](TExpToken& column) { return cursor->ResolveColumn(column); };
    TExpTokenPtr tree = ParseChecked(text, check);
    desc.Computed = true;
    // The description holds a bare pointer; trees keeps the expression alive for the calculations
    // below.
    desc.Expression = tree.get();
    desc.Number = static_cast<int>(fields.size()) + 1;
    fields.push_back(desc);
    trees.push_back(std::move(tree));
  };
  add(greeting, "'Hello ' + Name");
  add(next, "Age + 1");
  const int stored_size = cursor->GetRecordBufferSize();
  cursor->SetFieldDefs(fields);
  // 30 characters, a closing zero and the null byte make 32; a 4-byte number and its null byte
  // make 5.
  EXPECT_EQ(cursor->GetRecordBufferSize(), stored_size + 32 + 5);

  std::vector<std::uint8_t> record(static_cast<std::size_t>(cursor->GetRecordBufferSize()));
  TValueBuffer value;
  int number = 0;
  cursor->SetToBegin();
  // Reading the record also computes its fields: 7 is the greeting and 8 is Age + 1.
  ASSERT_EQ(cursor->GetNextRecord(record.data()), ENGINE_NONE);
  EXPECT_TRUE(cursor->GetFieldValue(7, record.data(), value.data()));
  EXPECT_STREQ(reinterpret_cast<const char*>(value.data()), "Hello Star");
  EXPECT_TRUE(cursor->GetFieldValue(8, record.data(), &number));
  EXPECT_EQ(number, 8);

  // Only the cursor writes them.
  cursor->SetFieldValue(8, record.data(), &stored_size);
  // Age becomes null, and so does Age + 1, but only once the fields are calculated again.
  cursor->SetFieldValue(6, record.data(), nullptr);
  cursor->CalcComputedFields(record.data());
  EXPECT_FALSE(cursor->GetFieldValue(8, record.data(), nullptr));
}

}  // namespace
