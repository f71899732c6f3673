#include "controls/edit/db_edit.h"

#include <gmock/gmock.h>

#include "controls/services/amount.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/hint.h"
#include "platform/ui/menu.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/buttons.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr TShiftState Ctrl{ssCtrl};

// A form with an edit for each field of one record, and a button to leave them for.
struct DbEdit : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TButton& button = *new TButton(form.get());
  int top = 0;

  DbEdit() {
    form->SetBounds(0, 0, 300, 500);
    button.SetParent(form.get());
    button.SetBounds(200, 0, 60, 25);
    source.SetDataSet(&table);
  }

  void SetUp() override {
    TakeErrors();
    for (const TFieldDef& def : std::initializer_list<TFieldDef>{{"Name", ftString, 10},
                                                                 {"Money", ftCurrency},
                                                                 {"Place", ftSmallint},
                                                                 {"Weight", ftFloat},
                                                                 {"Day", ftDate},
                                                                 {"Hour", ftTime},
                                                                 {"Moment", ftDateTime},
                                                                 {"Story", ftMemo}})
      table.FieldDefs().Add(def);
    table.AddRecord({"Star", 12.5, 3, 1.5, TVariant::OfDate(EncodeDate(2004, 2, 29))});
    table.AddRecord({"Moon"});
    table.Open();
  }

  TwwDBEdit& Add(const std::string& field) {
    auto* edit = new TwwDBEdit(form.get());
    edit->SetParent(form.get());
    edit->SetBounds(0, top += 30, 150, 26);
    edit->Frame().SetEnabled(true);
    if (!field.empty()) {
      edit->SetDataSource(&source);
      edit->SetDataField(field);
    }
    return *edit;
  }

  // Focus, everything replaced, and out again.
  void Enter(TwwDBEdit& edit, const std::string& text) {
    edit.SetFocus();
    edit.SelectAll();
    TypeText(text);
    Click(button);
  }
};

TEST_F(DbEdit, ShowsAndWritesTheField) {
  TwwDBEdit& edit = Add("Money");
  form->Show();
  Click(button);
  EXPECT_EQ(edit.Text(), "$12.50");
  edit.SetFocus();
  EXPECT_EQ(edit.Text(), "12.50");
  Click(button);
  EXPECT_EQ(table.State(), dsBrowse) << "looking at it changes nothing";

  edit.SetFocus();
  TypeText("7");
  EXPECT_EQ(table.State(), dsEdit);
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 12.5) << "written when the edit is left or the record posted";
  table.Post();
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 7);
  Click(button);
  EXPECT_EQ(edit.Text(), "$7.00");
  table.Next();
  EXPECT_EQ(edit.Text(), "");
  Enter(edit, "0.25");
  edit.SetFocus();
  TypeKey(VK_DELETE);
  Click(button);
  EXPECT_TRUE(table.FieldByName("Money").IsNull());
  source.Free();
  EXPECT_EQ(edit.Text(), "");
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, WhatIsBeingTypedIsInItsRecordWhenTheProgramEnds) {
  TwwDBEdit& name = Add("Name");
  form->Show();
  name.SetFocus();
  TypeText("Clover");
  name.OnExit = [&](TObject*) {
    table.FieldByName("Place").SetAsInteger(table.FieldByName("Name").AsString() == "Clover" ? 7 : 8);
  };
  const TOwned<TForm> main(new TForm(nullptr));
  Application().SetMainForm(main.get());
  main->OnClose = [&](TObject*, TCloseAction&) { table.Post(), std::_Exit(table.FieldByName("Place").AsInteger()); };
  main->Show();
  EXPECT_EXIT(main->Close(), testing::ExitedWithCode(7), "") << "OnClose may save and close the table";
}

TEST_F(DbEdit, TypingReplacesWhatAHandlerHasJustWritten) {
  TwwDBEdit &name = Add("Name"), &place = Add("Place");
  form->Show();
  table.AfterEdit = [&](TDataSet*) { table.SetFieldValues("Name;Place", {"Changed", 99}); };
  Enter(name, "Sun");
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Sun");
  table.Cancel();
  Enter(place, "15");
  EXPECT_EQ(table.FieldByName("Place").AsInteger(), 15);
}

TEST_F(DbEdit, TextsThatTheProgramSetsAreWrittenToo) {
  TwwDBEdit& edit = Add("Name");
  form->Show();
  table.Edit();
  edit.SetText("Comet");
  table.Post();
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Comet");
}

struct InLocale : DbEdit, testing::WithParamInterface<const char*> {
  InLocale() { Locale() = LocaleOf(GetParam()); }
  ~InLocale() override { Locale() = TLocale(); }
};
INSTANTIATE_TEST_SUITE_P(Locales, InLocale,
                         testing::Values("en_US", "en_GB", "de_DE", "fr_FR", "pl_PL", "sv_SE", "de_CH", "nl_NL"),
                         [](const auto& one) { return std::string(one.param); });

// Amounts in every form in which the program shows them, and with the other country's signs where they can be nothing
// else.
TEST_P(InLocale, AmountsAsTheyAreShown) {
  TwwDBEdit& money = Add("Money");
  money.Picture().SetPictureMask("*#[.[#][#]]");
  money.SetMaxLength(12);
  TwwDBEdit& weight = Add("Weight");
  form->Show();
  struct TCase {
    std::string Text;  // as for a country with a point
    double Stored;     // 0: refused
    double AsWeight;   // any number of decimals
  };
  std::vector<TCase> cases = {{"12,50", 12.5, 12.5},
                              {"4,5", 4.5, 4.5},
                              {",75", 0.75, 0.75},
                              {"1,250", 1250, 0},
                              {"1,250.50", 1250.5, 1250.5},
                              {"1 250,50", 1250.5, 1250.5},
                              {"1 250", 1250, 1250},
                              {"1,250,000", 1250000, 1250000},
                              {"1,25,000", 125000, 125000},
                              {"12,34,567.50", 1234567.5, 1234567.5},
                              {"1,25,00", 0, 0},
                              {"1,250,00,000", 0, 0},
                              {"0,250", 0, 0.25},
                              {"7,", 0, 0},
                              {"1,2,3", 0, 0},
                              {"12 50", 0, 0},
                              {".", 0, 0},
                              {"$", 0, 0},
                              {"$25", 25, 25},
                              {"45,-", 45, 45},
                              {"45,--", 45, 45},
                              {"45:-", 45, 45},
                              {"$1 250.-", 1250, 1250}};
  if (Locale().DecimalSeparator == ',')
    for (TCase& one : cases)
      for (char& c : one.Text) c = c == ',' ? '.' : c == '.' ? ',' : c;
  for (TCase& one : cases) one.Text = ReplaceText(one.Text, "$", Locale().CurrencyString);
  cases.push_back({"1'250.50", 1250.5, 1250.5});  // so all of Switzerland writes it
  for (const double amount : {0.25, 12.5, 1250.5, 12250.0, 1234567.89})
    for (const std::string& shown : {FormatMoney(TCurrency(amount)), FloatToFixed(amount, 2, true)})
      cases.push_back({shown, amount, amount});
  for (const std::string& shown : {FormatMoney(TCurrency(-12.5)), FloatToFixed(-12.5, 2)})
    cases.push_back({shown, 0, -12.5});
  for (auto [text, stored, as_weight] : cases)
    for (TwwDBEdit* edit : {&money, &weight})
      for (const bool pasted : {false, true}) {
        const bool at_rest = edit == &weight;  // the first sign begins to edit the record
        SCOPED_TRACE(text + (pasted ? " pasted into " : " typed into ") + edit->DataField());
        const double expected = edit == &money ? stored : as_weight;
        if (as_weight < 0 && edit == &money) continue;  // its mask has no minus
        table.Edit();
        edit->Field()->SetAsFloat(99);
        if (at_rest) table.Post();
        edit->SetFocus();
        edit->SelectAll();
        SetClipboardText(text + "\t");
        pasted ? TypeKey('V', Ctrl) : TypeText(text);
        TypeKey(VK_TAB);
        EXPECT_DOUBLE_EQ(edit->Field()->AsFloat(), expected ? expected : 99);
        EXPECT_EQ(edit->Focused(), !expected);
        EXPECT_EQ(ShownHint().empty(), expected != 0);
        if (!expected) TypeKey(VK_ESCAPE);
      }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, CellsSideBySideAreNoThousands) {
  TwwDBEdit& money = Add("Money");
  form->Show();
  const std::pair<const char*, double> cases[] = {{"1\t250.00\r\n", 99}, {"2\t125", 99}, {"\t12.50\t\r\n43.27", 12.5}};
  for (const auto& [copied, stored] : cases) {
    table.Edit();
    money.Field()->SetAsFloat(99);
    money.SetFocus();
    money.SelectAll();
    SetClipboardText(copied);
    TypeKey('V', Ctrl);
    TypeKey(VK_TAB);
    EXPECT_DOUBLE_EQ(money.Field()->AsFloat(), stored) << copied;
  }
}

TEST(Amounts, ASignOfOnesOwnPartsNoThousands) {
  for (const char* text : {"12.501", " 12.501", "$12.501"}) EXPECT_EQ(PlainAmount(text, 2), "12.501") << text;
  EXPECT_EQ(PlainAmount("1.250.000", 2), "1250000");
  EXPECT_EQ(PlainAmount("13(074", 2), std::nullopt);
}

TEST(Amounts, TheDotOfAnAbbreviationIsNoDecimalSign) {
  for (const char* country : {"nb_NO", "da_DK"}) {  // "kr" and "kr."
    Locale() = LocaleOf(country);
    for (const char* text : {"kr.50", "kr. 50", "Kr. 50,-", "50 kr.", "kr 50", "50 kr"})
      EXPECT_EQ(PlainAmount(text, 2), "50") << text << " in " << country;
  }
  EXPECT_EQ(PlainAmount("kr.1.250,50", 2), "1250,50");
  Locale() = TLocale();
  EXPECT_EQ(PlainAmount("$.50", 2), ".50");
}

TEST_F(DbEdit, DeleteErasesAndIsNoShortCutThoughNothingIsBeingEditedYet) {
  auto* menu = new TMainMenu(form.get());
  form->SetMenu(menu);
  menu->Items().Add("Delete", [this](TObject*) { table.Delete(); })->SetShortCut(TextToShortCut("Del"));
  TwwDBEdit& name = Add("Name");
  form->Show();
  name.SetFocus();
  TypeKey(VK_DELETE);
  EXPECT_EQ(table.RecordCount(), 2);
  EXPECT_EQ(name.Text(), "");
}

// "3" after a click into a 1 is 3, not 31.
TEST_F(DbEdit, TheClickThatBringsTheFocusMarksANumber) {
  TwwDBEdit &money = Add("Money"), &name = Add("Name");
  form->Show();
  for (const int x : {3, money.Width() - 4}) {
    Click(button);
    Click(money, x, 10);
    EXPECT_EQ(money.SelText(), "12.50");
    Click(money, x, 10);
    EXPECT_EQ(money.SelText(), "") << "the second click sets the caret";
    Click(button);
    money.SetFocus();
    Click(money, x, 10);
    EXPECT_EQ(money.SelText(), "12.50") << "also when Tab has led there";
    Click(money, x, 10);
    EXPECT_EQ(money.SelText(), "");
    TypeKey(VK_HOME);
    Click(money, x, 10);
    EXPECT_EQ(money.SelText(), "") << "a caret that was set is moved";
    TypeText("3");
    Click(money, x, 10);
    TypeText("12.50");
    EXPECT_EQ(money.Text(), "12.50") << "also when it has been typed";
  }
  Click(name, 3, 10);
  TypeText("x");
  Click(name, 3, 10);
  EXPECT_EQ(name.SelText(), "") << "a text goes on where the click was";
}

TEST_F(DbEdit, AClickThatBringsTheProgramBackMarksNoHalfNumber) {
  TwwDBEdit& money = Add("Money");
  form->Show();
  money.SetFocus();
  TypeText("12");
  ActiveInput(false);
  ActiveInput(true);
  Click(money, 3, 10);
  TypeText(".5");
  EXPECT_EQ(money.Text(), "12.5");
  ActiveInput(false);
  ActiveInput(true);
  Click(money, 3, 10);
  ClickMouse();
  TypeText("15");
  EXPECT_EQ(money.Text(), "15") << "a double click is for another number";
}

TEST_P(InLocale, MoneyWithItsMask) {
  TwwDBEdit& edit = Add("Money");
  edit.Picture().SetPictureMask("*#[.[#][#]]");
  form->Show();
  const char separator = Locale().DecimalSeparator;
  edit.SetFocus();
  EXPECT_EQ(edit.Text(), std::string("12") + separator + "50");
  TypeText("1234x");
  EXPECT_EQ(edit.Text(), "1234");
  EXPECT_EQ(ShownHint(), "Only a number fits here.");
  TypeKey(VK_END);
  TypeText(std::string(1, separator) + "56");
  EXPECT_EQ(ShownHint(), "");
  TypeText("7");
  EXPECT_EQ(edit.Text(), std::string("1234") + separator + "56") << "no third place";
  TypeKey(VK_END);  // she has seen it
  Click(button);
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 1234.56);
  EXPECT_EQ(edit.Text(), FormatMoney(table.FieldByName("Money").AsCurrency()));
  edit.SetFocus();
  Click(button);
  table.Post();
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 1234.56);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_P(InLocale, DatesAndTimes) {
  TwwDBEdit &day = Add("Day"), &hour = Add("Hour"), &moment = Add("Moment");
  form->Show();
  const TDateTime date = EncodeDate(2021, 11, 3), time = EncodeTime(16, 5, 0);
  Enter(day, DateToStr(date));
  Enter(hour, TimeToStr(time));
  Enter(moment, DateTimeToStr(date + time));
  EXPECT_EQ(table.FieldByName("Day").AsDateTime(), date);
  EXPECT_NEAR(table.FieldByName("Hour").AsDateTime(), time, 1e-6);
  EXPECT_NEAR(table.FieldByName("Moment").AsDateTime(), date + time, 1e-6);
  EXPECT_EQ(day.Text(), DateToStr(date));
  Enter(moment, DateToStr(date));
  EXPECT_EQ(table.FieldByName("Moment").AsDateTime(), date);
  EXPECT_THAT(TakeErrors(), IsEmpty());

  Enter(day, "99");
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("99")));
  EXPECT_TRUE(day.Focused());
  EXPECT_EQ(day.SelText(), "99") << "what was typed is still there";
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(day.Text(), DateToStr(date));
  Click(button);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// Pressing the blank fills in this moment part by part; what results can be read again.
TEST_P(InLocale, BlanksCompleteDates) {
  TFixedClock clock(EncodeDate(2021, 11, 3) + EncodeTime(16, 5, 9));
  TwwDBEdit &day = Add("Day"), &moment = Add("Moment");
  form->Show();
  day.SetFocus();
  TypeText("     ");
  Click(button);
  EXPECT_EQ(table.FieldByName("Day").AsDateTime(), EncodeDate(2021, 11, 3));
  moment.SetFocus();
  for (int i = 0; i < 12; ++i) TypeText(" ");
  Click(button);
  EXPECT_NEAR(table.FieldByName("Moment").AsDateTime(), EncodeDate(2021, 11, 3) + EncodeTime(16, 5, 9), 1e-6);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, BlanksCompletePartByPart) {
  TFixedClock clock(EncodeDate(2021, 11, 3) + EncodeTime(16, 5, 9));
  TwwDBEdit& edit = Add("");
  edit.SetUnboundDataType(wwEdtDateTime);
  form->Show();
  edit.SetFocus();
  for (const char* expected : {"11/", "11/3/", "11/3/2021", "11/3/2021 ", "11/3/2021 4:", "11/3/2021 4:05:",
                               "11/3/2021 4:05:09", "11/3/2021 4:05:09 PM", "11/3/2021 4:05:09 PM"}) {
    TypeText(" ");
    EXPECT_EQ(edit.Text(), expected);
  }
  edit.SetText("12");
  TypeKey(VK_END);
  TypeText(" ");
  EXPECT_EQ(edit.Text(), "12/");
}

// The blank goes on as people do who write the time without seconds.
TEST_F(DbEdit, TimesTypedByHand) {
  TwwDBEdit& edit = Add("Moment");
  form->Show();
  for (const char* typed : {"3/4/2021 5:06 PM", "3/4/2021 5:06:00 pm", "3/4/2021 17:06"}) {
    Enter(edit, typed);
    EXPECT_NEAR(table.FieldByName("Moment").AsDateTime(), EncodeDate(2021, 3, 4) + EncodeTime(17, 6, 0), 1e-6) << typed;
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, RefusesWhatTheFieldCannotHold) {
  struct TCase {
    const char *Field, *Typed, *Left, *Reason;
  };
  for (const TCase& one : std::initializer_list<TCase>{{"Name", "Moonlight Bay", "Moonlight ", "10 characters"},
                                                       {"Place", "1.5", "1", "whole number"},
                                                       {"Weight", "1x5", "1", "Only a number"}}) {
    TwwDBEdit& edit = Add(one.Field);
    form->Show();
    edit.SetFocus();
    edit.SelectAll();
    std::string reasons;
    for (const char c : std::string(one.Typed)) {
      TypeText(std::string(1, c));
      reasons += ShownHint();
    }
    EXPECT_EQ(edit.Text(), one.Left);
    EXPECT_THAT(reasons, HasSubstr(one.Reason));

    // Pasted, it is all or nothing.
    edit.SelectAll();
    SetClipboardText(one.Typed);
    TypeKey('V', Ctrl);
    EXPECT_EQ(edit.Text(), one.Left);
    EXPECT_THAT(ShownHint(), HasSubstr(one.Reason));
    Click(button);
    EXPECT_EQ(ShownHint(), "");
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// What is left of a refused number is none that anybody typed, also where no Ok leads back to it.
TEST_F(DbEdit, ARefusedNumberIsNotStoredInPart) {
  for (const auto& [name, typed] : {std::pair("Place", "1.5"), {"Weight", "1x5"}}) {
    TwwDBEdit& edit = Add(name);
    form->Show();
    const std::string before = edit.Field()->AsString();
    edit.SetFocus();
    TypeText(typed);
    TypeKey(VK_TAB);
    EXPECT_EQ(edit.Field()->AsString(), before);
    edit.SetFocus();
    TypeText(typed);
    table.Post();
    EXPECT_EQ(edit.Field()->AsString(), before);
    TypeText("1x");
    TypeKey(VK_BACK);
    TypeText("2");
    Click(button);
    EXPECT_EQ(edit.Field()->AsString(), "2") << "put right";
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// Escape that only asks whether to save takes nothing back.
TEST_F(DbEdit, ASlipBeforeTheDigitHasToBeTypedAgainToo) {
  TwwDBEdit& place = Add("Place");
  button.SetCancel(true);
  form->Show();
  for (const auto& [typed, held] : {std::pair("x2", true), {"Ames", false}, {"Ames 2", false}}) {
    place.SetFocus();
    place.SelectAll();
    TypeText(typed);
    EXPECT_TRUE(ReturnToRefusal(*form)) << typed;
    if (held) TypeKey(VK_ESCAPE);
    EXPECT_EQ(ReturnToRefusal(*form), held) << typed;
    place.SelectAll();
    TypeText("2");
    EXPECT_FALSE(ReturnToRefusal(*form)) << typed;
  }
  TypeText("x");
  TypeKey(VK_ESCAPE);
  EXPECT_FALSE(ReturnToRefusal(*form)) << "the field has taken it back";
  place.SelectAll();
  TypeText("3");
  SetClipboardText("Tel 555");
  TypeKey('V', {ssCtrl});
  EXPECT_TRUE(ReturnToRefusal(*form));
  EXPECT_FALSE(ReturnToRefusal(*form)) << "she has typed the 3";
  EXPECT_EQ(place.Text(), "3");
  TypeKey(VK_ESCAPE);
  for (const auto& [pasted, held] : {std::pair("2nd", true), {"Ames", false}}) {
    place.Reset();
    SetClipboardText(pasted);
    place.SelectAll();
    TypeKey('V', {ssCtrl});
    EXPECT_TRUE(ReturnToRefusal(*form)) << pasted;
    EXPECT_EQ(ReturnToRefusal(*form), held) << pasted;
    TypeText("2");
    EXPECT_FALSE(ReturnToRefusal(*form)) << pasted;
  }
}

TEST_F(DbEdit, ASlipIsTypedAgainAlsoAfterAnotherOneAndAfterAWayBack) {
  TwwDBEdit &place = Add("Place"), &money = Add("Money");  // which is shown otherwise while it is left
  form->Show();
  const std::function<void()> ways[] = {
      [] { TypeText("w2"); },
      [&] { TypeText("w2"), ReturnToRefusal(*form), TypeText("w"); },
      [] { TypeText("2w"), TypeKey(VK_TAB), TypeKey(VK_TAB, {ssShift}), TypeKey(VK_SHIFT); },
      [] { TypeText("w20"), TypeKey(VK_BACK); },
      [&] { TypeText("3w"), ReturnToRefusal(*form); },  // the old value was 3
  };
  for (TwwDBEdit* edit : {&money, &place})
    for (std::size_t way = 0; way < std::size(ways); ++way) {
      edit->SetFocus();
      edit->SelectAll();
      ways[way]();
      for (int i = 0; i < 3; ++i) EXPECT_TRUE(ReturnToRefusal(*form)) << edit->DataField() << way;
      TypeText("3");
      EXPECT_FALSE(ReturnToRefusal(*form)) << edit->DataField() << way;
    }
}

// One Backspace for "w2" has not taken all of it back, and the 2 is not there.
TEST_F(DbEdit, ASlipIsOnlyForgottenWhenAllOfItIsTakenBack) {
  TwwDBEdit& place = Add("Place");
  form->Show();
  place.SetFocus();
  TypeText("w2\b");
  EXPECT_TRUE(ReturnToRefusal(*form));
  TypeKey(VK_ESCAPE);
  TypeText("w2\b\b");
  EXPECT_FALSE(ReturnToRefusal(*form));
}

TEST_F(DbEdit, OfTwoSlipsTheFirstIsMendedFirst) {
  TwwDBEdit &place = Add("Place"), &money = Add("Money");
  form->Show();
  for (TwwDBEdit* edit : {&place, &money}) {
    edit->SetFocus();
    TypeText("2w");
  }
  for (TwwDBEdit* edit : {&place, &money}) {
    for (int i = 0; i < 2; ++i) {
      EXPECT_TRUE(ReturnToRefusal(*form));
      EXPECT_TRUE(edit->Focused()) << i;
    }
    TypeText("2");
  }
  EXPECT_FALSE(ReturnToRefusal(*form));
}

TEST_F(DbEdit, EscapeTakesBackAnyNumber) {
  TwwDBEdit &place = Add("Place"), &money = Add("Money");
  form->Show();
  for (const char* typed : {"0", "00"}) {  // worth as much as the field
    typed == std::string("0") ? table.Next() : table.First();
    for (TwwDBEdit* edit : {&place, &money}) {
      edit->SetFocus();
      const std::string before = edit->Text();
      edit->SelectAll();
      TypeText(typed + before);
      TypeKey(VK_ESCAPE);
      EXPECT_EQ(edit->Text(), before);
    }
  }
}

// The value that comes back is no answer: the reason stays in view where one goes on.
TEST_F(DbEdit, TheReasonStaysWhenARefusedNumberIsLeft) {
  Locale() = LocaleOf("de_DE");
  TwwDBEdit &money = Add("Money"), &name = Add("Name");
  money.Picture().SetPictureMask("*#[.[#][#]]");
  form->Show();
  table.Next();
  for (const bool clicks : {false, true}) {
    money.SetFocus();
    TypeText("12,345");
    clicks ? Click(name) : TypeKey(VK_TAB);
    RunPosts();
    EXPECT_TRUE(name.Focused());
    EXPECT_EQ(money.Text(), "");
    EXPECT_NE(ShownHint(), "");
    EXPECT_TRUE(ReturnToRefusal(*form));
    EXPECT_TRUE(money.Focused());
  }
  Locale() = TLocale();
}

// What was refused is not in the field, but the hand takes it back like any other slip.
TEST_F(DbEdit, BackspaceTakesRefusedSignsFirst) {
  TwwDBEdit& money = Add("Money");
  money.Picture().SetPictureMask("*#[.[#][#]]");
  form->Show();
  const std::pair<const char*, const char*> cases[] = {
      {"12.x\b50", "12.50"}, {"12.x50\b\b\b50", "12.50"}, {"12.xyz\b5", "12.5"}, {"12.5x\b\b75", "12.75"}};
  for (const auto& [typed, text] : cases) {
    money.SetFocus();
    money.SelectAll();
    TypeText(typed);
    EXPECT_EQ(money.Text(), text) << typed;
  }
}

TEST_F(DbEdit, AForeignSignStopsOnlyItselfInAText) {
  TwwDBEdit &name = Add("Name"), &place = Add("Place");
  int accepted = 0;
  button.SetDefault(true);
  button.OnClick = [&](TObject*) { ++accepted; };
  form->Show();
  for (TwwDBEdit* edit : {&name, &place}) {
    edit->SetFocus();
    TypeText("1");
    Compose(u"\u2665");
    EXPECT_THAT(ShownHint(), HasSubstr("Western"));
    TypeText("2");
  }
  EXPECT_EQ(name.Text(), "12");
  EXPECT_EQ(place.Text(), "1") << "12 would be another number";
  TypeKey(VK_RETURN);
  TypeText("3");
  EXPECT_EQ(name.Text(), "123") << "she writes on";
  EXPECT_EQ(accepted, 0) << "each is shown";
  for (int i = 0; i < 3; ++i) TypeKey(VK_RETURN);
  EXPECT_EQ(accepted, 0) << "what stands in the place now, nobody has typed";
  TypeText("2");
  TypeKey(VK_RETURN);
  EXPECT_EQ(accepted, 1);
}

// As a password does when none is wanted any more.
TEST_F(DbEdit, ATextThatTheProgramTakesAwayIsNothingToGoBackTo) {
  TwwDBEdit& edit = Add("");
  edit.SetMaxLength(4);
  int accepted = 0;
  button.SetDefault(true);
  button.OnClick = [&](TObject*) { ++accepted; };
  form->Show();
  edit.SetFocus();
  TypeText("saddle");
  EXPECT_NE(ShownHint(), "");
  TypeKey(VK_TAB);
  edit.SetText("");
  TypeKey(VK_RETURN);
  EXPECT_EQ(accepted, 1);
}

// A button may be what she looks for next.
TEST_F(DbEdit, TheReasonLiesOverNoButton) {
  TwwDBEdit& edit = Add("Place");
  form->SetBounds(200, 200, 300, 300);
  form->Show();
  for (const bool below : {false, true}) {
    button.SetBounds(edit.Left() + 20, edit.Top() + (below ? 30 : 150), 100, 25);
    edit.SetFocus();
    TypeText("x");
    TRect reason;
    for (TWindow* window : TWindow::Stack())
      if (dynamic_cast<THintWindow*>(&window->Root())) reason = window->Root().BoundsRect();
    EXPECT_EQ(reason.Top < edit.ClientToScreen({0, 0}).Y, below);
    TypeKey(VK_ESCAPE);
  }
}

TEST_F(DbEdit, APictureMaskTakesThePlaceOfTheFieldsEditMask) {
  table.FieldByName("Name").SetEditMask("LL-LL;0;_");
  TwwDBEdit& edit = Add("Name");
  form->Show();
  EXPECT_EQ(edit.EditText(), "St-ar");
  edit.Picture().SetPictureMask("*&");
  EXPECT_EQ(edit.EditMask(), "");
  EXPECT_EQ(edit.EditText(), "Star");
  edit.SetUsePictureMask(false);
  EXPECT_EQ(edit.EditText(), "St-ar");
  EXPECT_EQ(table.State(), dsBrowse);
}

TEST_F(DbEdit, ATextThatTheProgramSetsIsAChangeButNothingToTakeBack) {
  TwwDBEdit& edit = Add("");
  int cancelled = 0;
  button.SetCancel(true);
  button.OnClick = [&](TObject*) { ++cancelled; };
  form->Show();
  edit.SetFocus();
  edit.SetText("Star");
  EXPECT_TRUE(edit.Modified());
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(cancelled, 1);
  edit.SetFocus();
  TypeText("x");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.Text(), "Star");
  EXPECT_EQ(cancelled, 1);
}

TEST_F(DbEdit, DescriptionsMayNameAnInputMethod) {
  for (const std::string type : {"TwwDBEdit", "TwwDBComboBox", "TwwDBDateTimePicker", "TwwDBLookupCombo",
                                 "TwwDBSpinEdit", "TwwIncrementalSearch"}) {
    TOwned<TForm> described(new TForm(nullptr));
    ReadDescription(*described,
                    "TForm Main 0 0 300 200\n  " + type + " One 0 0 99 26 ImeMode=imOpen ImeName=\"Kana\"\n");
    EXPECT_THAT(WriteDescription(*described), testing::AllOf(HasSubstr("imOpen"), HasSubstr("Kana"))) << type;
  }
}

// Texts that only show their fault when they are whole: a message, and nothing is lost.
TEST_F(DbEdit, KeepsTheFocusWithARefusedText) {
  struct TCase {
    const char *Field, *Format, *Typed;
  };
  for (const TCase& one : std::initializer_list<TCase>{{"Place", "", "99999"},
                                                       {"Place", "0", "5-3"},
                                                       {"Weight", "0.00", "5-3"},
                                                       {"Moment", "", "2/30/2004"},
                                                       {"Day", "", "5/18/202"}}) {
    TwwDBEdit& edit = Add(one.Field);
    edit.SetDisplayFormat(one.Format);
    form->Show();
    const std::string before = table.FieldByName(one.Field).AsString();
    Enter(edit, one.Typed);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(one.Typed))) << one.Field;
    EXPECT_TRUE(edit.Focused());
    EXPECT_EQ(edit.SelText(), one.Typed);
    EXPECT_THROW(table.Post(), std::exception);
    EXPECT_EQ(edit.Text(), one.Typed);
    TypeKey(VK_ESCAPE);
    Click(button);
    EXPECT_TRUE(button.Focused());
    EXPECT_EQ(table.FieldByName(one.Field).AsString(), before);
    table.Cancel();
  }
}

TEST_F(DbEdit, ACancelButtonCanBeClickedOverARefusedText) {
  TwwDBEdit& money = Add("Money");
  int clicks = 0;
  button.OnClick = [&](TObject*) { ++clicks; };
  form->Show();
  for (const bool cancels : {false, true}) {
    button.SetCancel(cancels);
    for (const char* typed : {"99999999999999999999", ".", "1,2,3"}) {
      clicks = 0;
      Enter(money, typed);
      EXPECT_EQ(clicks, cancels) << typed;
      money.SetFocus();
      TypeKey(VK_ESCAPE);
    }
  }
  TakeErrors();
}

TEST_F(DbEdit, NumbersWithADisplayFormat) {
  TwwDBEdit &weight = Add("Weight"), &place = Add("Place");
  weight.SetDisplayFormat("#,##0.00");
  place.SetDisplayFormat("0");
  form->Show();
  Enter(weight, "5E3");
  EXPECT_EQ(table.FieldByName("Weight").AsFloat(), 5000);
  Enter(place, "-12");
  EXPECT_EQ(table.FieldByName("Place").AsInteger(), -12);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, PictureMasks) {
  std::vector<bool> checks;
  TwwDBEdit& edit = Add("");
  edit.Picture().SetPictureMask("###-####");
  edit.OnCheckValue = [&](TObject*, bool passes) { checks.push_back(passes); };
  form->Show();
  edit.SetFocus();
  TypeText("555");
  EXPECT_EQ(edit.Text(), "555-");
  TypeText("-");
  EXPECT_EQ(edit.Text(), "555-");
  EXPECT_EQ(ShownHint(), "") << "she has typed it all the same";
  TypeText("x");
  EXPECT_EQ(ShownHint(), "That character does not fit here.");
  EXPECT_EQ(checks, (std::vector{false, false, false}));
  Click(button);
  EXPECT_TRUE(edit.Focused()) << "not complete";
  EXPECT_THAT(ShownHint(), HasSubstr("not complete"));
  TypeKey(VK_END);
  TypeText("1234");
  EXPECT_TRUE(checks.back());
  TypeKey('Z', Ctrl);
  EXPECT_EQ(edit.Text(), "555-") << "what was typed in one go, as everywhere";
  TypeText("1234");
  Click(button);
  EXPECT_TRUE(button.Focused());

  edit.Picture().SetAllowInvalidExit(true);
  edit.SetFocus();
  TypeText("5");
  Click(button);
  EXPECT_TRUE(button.Focused());
  checks.clear();
  EXPECT_TRUE(edit.CheckPictureText(""));
  EXPECT_EQ(checks, std::vector{true});
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// Who has typed the riders into the fee must not leave a digit of them there.
TEST_F(DbEdit, CtrlZTakesBackAWholeAmount) {
  TwwDBEdit& money = Add("Money");
  money.Picture().SetPictureMask("*#[.[#][#]]");
  form->Show();
  table.Edit();
  money.Field()->Clear();
  for (const char* before : {"", "8"})
    for (const char* typed : {"31", "12.50", "1,250", "$40"}) {
      SCOPED_TRACE(std::string(typed) + " for " + before);
      money.SetFocus();
      money.SelectAll();
      TypeText(before);
      money.SelectAll();
      TypeText(typed);
      TypeKey('Z', Ctrl);
      EXPECT_EQ(money.Text(), before);
    }
  SetClipboardText("40");
  TypeText("7");
  TypeKey('V', Ctrl);
  EXPECT_EQ(money.Text(), "740");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(money.Text(), "7") << "what is pasted is a step of its own";
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, AMaskWrittenIntoAField) {
  TwwDBEdit& edit = Add("Name");
  edit.Picture().SetPictureMask("&*?-##");
  form->Show();
  edit.SetFocus();
  TypeText("ab-1");
  Click(button);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("escape key")));
  EXPECT_TRUE(edit.Focused());
  EXPECT_EQ(edit.Text(), "Ab-1");
  TypeKey(VK_END);
  TypeText("2");
  Click(button);
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Ab-12");
}

TEST_F(DbEdit, EditMasks) {
  TwwDBEdit& edit = Add("Name");
  table.FieldByName("Name").SetEditMask("!000-000;1;_");
  form->Show();
  Enter(edit, "987654");
  EXPECT_EQ(table.FieldByName("Name").AsString(), "987-654");
  edit.SetFocus();
  edit.SelectAll();
  TypeKey(VK_DELETE);
  Click(button);
  EXPECT_TRUE(table.FieldByName("Name").IsNull()) << "nothing filled in";
  edit.SetFocus();
  TypeKey(VK_HOME);
  TypeText("12");
  Click(button);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("missing")));
  EXPECT_TRUE(edit.Focused());
  TypeKey(VK_HOME);
  TypeText("123456");
  Click(button);
  EXPECT_EQ(table.FieldByName("Name").AsString(), "123-456");
}

TEST_F(DbEdit, EscapeTakesBackBeforeItClosesTheDialog) {
  TwwDBEdit& edit = Add("");
  int cancelled = 0;
  button.SetCancel(true);
  button.OnClick = [&](TObject*) { ++cancelled; };
  form->Show();
  edit.SetFocus();
  edit.SetText("Anna");
  TypeKey(VK_END);
  TypeText("bel");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.Text(), "Anna");
  EXPECT_EQ(edit.SelText(), "Anna");
  EXPECT_EQ(cancelled, 0);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(cancelled, 1);

  TypeText("Eve");
  Click(button);
  edit.SetFocus();
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.Text(), "Eve") << "what was left with another text stays";
}

TEST_F(DbEdit, Habits) {
  TwwDBEdit& edit = Add("Name");
  form->Show();
  edit.SetFocus();
  EXPECT_EQ(edit.SelText(), "Star");
  TypeKey('C', Ctrl);
  TypeKey(VK_END);
  TypeKey('V', Ctrl);
  EXPECT_EQ(edit.Text(), "StarStar");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(edit.Text(), "Star");
  TypeKey(VK_HOME);
  TypeKey(VK_DELETE);
  EXPECT_EQ(edit.Text(), "tar");
  Click(edit, 8, 8), ClickMouse();
  TypeKey('X', Ctrl);
  EXPECT_EQ(edit.Text(), "");
  EXPECT_EQ(ClipboardText(), "tar");
  SetClipboardText("one\r\ntwo");
  TypeKey('V', Ctrl);
  EXPECT_EQ(edit.Text(), "one");
  EXPECT_EQ(ClipboardText(), "one\r\ntwo");
  TypeKey(VK_TAB);
  EXPECT_TRUE(button.Focused());
  EXPECT_EQ(table.FieldByName("Name").AsString(), "one");
  TypeKey(VK_TAB, {ssShift});
  EXPECT_TRUE(edit.Focused());
}

TEST_F(DbEdit, NothingChangesWhatIsReadOnly) {
  TwwDBEdit &closed = Add("Name"), &blocked = Add("Name"), &free = Add("");
  closed.SetReadOnly(true);
  free.SetReadOnly(true);
  free.SetText("Fixed");
  form->Show();
  SetClipboardText("new");
  source.SetAutoEdit(false);
  for (TwwDBEdit* edit : {&closed, &blocked, &free}) {
    edit->SetFocus();
    const std::string before = edit->Text();
    TypeText("x ");
    TypeKey(VK_BACK);
    TypeKey(VK_DELETE);
    TypeKey('V', Ctrl);
    TypeKey('X', Ctrl);
    TypeKey('Z', Ctrl);
    EXPECT_EQ(edit->Text(), before);
    EXPECT_EQ(table.State(), dsBrowse);
  }
  table.Edit();
  blocked.SetFocus();
  TypeText("Sun");
  table.Post();
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Sun") << "the program began to edit";
  EXPECT_EQ(closed.Text(), "Sun");
}

TEST_F(DbEdit, StoriesAreReadAndWrittenWhole) {
  TwwDBEdit& edit = Add("Story");
  edit.SetWantReturns(true);
  form->Show();
  edit.SetFocus();
  TypeText("Two");
  TypeKey(VK_RETURN);
  TypeText("lines");
  Click(button);
  EXPECT_EQ(table.FieldByName("Story").AsString(), "Two\r\nlines");
  EXPECT_EQ(edit.Text(), "Two\r\nlines") << "also without the focus";
}

// A field of another length, and one that follows it in the same edit.
TEST_F(DbEdit, LengthFollowsTheField) {
  TwwDBEdit& edit = Add("Name");
  EXPECT_EQ(edit.MaxLength(), 10);
  edit.SetDataField("Place");
  EXPECT_EQ(edit.MaxLength(), 0);
  edit.SetMaxLength(2);
  edit.SetDataField("Name");
  EXPECT_EQ(edit.MaxLength(), 2);
}

TEST_F(DbEdit, PaintsOtherRecordsWithoutChanging) {
  TwwDBEdit& edit = Add("Name");
  form->Show();
  edit.SetFocus();
  TypeText("Comet");
  const std::string other = "Moonlight";
  TBitmap cell(150, 18);
  {
    const auto canvas = cell.Canvas();
    canvas->FillRect({0, 0, 150, 18}, clWhite);
    edit.PaintCopy(*canvas, {0, 0, 150, 18}, {&other, 18});
  }
  EXPECT_GT(CountPixels(cell, clWhite), 0);
  EXPECT_LT(CountPixels(cell, clWhite), 150 * 18);
  EXPECT_EQ(edit.Text(), "Comet");
  EXPECT_TRUE(edit.Modified());
  EXPECT_EQ(edit.Width(), 150);
}

TEST_F(DbEdit, SharesTheFrameOfAController) {
  TwwDBEdit& edit = Add("");
  auto* controller = new TwwController(nullptr);
  SetProperty(*controller, "Frame.Enabled", true);
  SetProperty(*controller, "Frame.NonFocusTextOffsetX", 7);
  edit.SetController(controller);
  EXPECT_EQ(edit.Frame().NonFocusTextOffsetX(), 7);
  EXPECT_THAT(controller->ControlList(), ElementsAre(&edit));
  controller->Free();
  EXPECT_EQ(edit.Controller(), nullptr);
}

TEST_F(DbEdit, AFieldThatItsExitReturnsToIsTypedIntoAnew) {
  TwwDBEdit &money = Add("Money"), &place = Add("Place");
  form->Show();
  for (TwwDBEdit* edit : {&money, &place}) {
    edit->OnExit = [edit](TObject*) {
      if (edit->Field()->AsFloat() > 100) edit->SetFocus();
    };
    for (const bool click : {false, true}) {
      edit->SetFocus();
      edit->SelectAll();
      TypeText("300");
      click ? Click(button) : TypeKey(VK_TAB);
      EXPECT_EQ(form->ActiveControl(), edit);
      TypeText("50");
      Click(button);
      EXPECT_EQ(edit->Field()->AsFloat(), 50);
      EXPECT_THAT(TakeErrors(), IsEmpty());
    }
  }
}

TEST_F(DbEdit, APasteThatIsRefusedTakesNothingAlong) {
  TwwDBEdit &place = Add("Place"), &name = Add("Name");
  form->Show();
  SetClipboardText("Tel 555");
  place.SetFocus();
  place.SelectAll();
  TypeText("12");
  TypeKey('V', Ctrl);
  name.SetFocus();
  EXPECT_EQ(place.Text(), "12");
  EXPECT_TRUE(ReturnToRefusal(*form));
}

}  // namespace
