#include "controls/edit/date_time_picker.h"

#include <gtest/gtest.h>

#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"

namespace {

constexpr TShiftState Ctrl{ssCtrl}, Alt{ssAlt}, WithShift{ssShift};

struct DatePicker : testing::Test {
  TFixedClock clock{EncodeDate(2025, 6, 11) + EncodeTime(9, 15, 0)};
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwDBDateTimePicker& picker = *new TwwDBDateTimePicker(form.get());
  TButton& button = *new TButton(form.get());

  DatePicker() {
    TakeErrors();
    form->SetBounds(0, 0, 400, 300);
    picker.SetParent(form.get());
    picker.SetBounds(10, 10, 200, 26);
    button.SetParent(form.get());
    button.SetBounds(250, 10, 60, 25);
    form->Show();
  }
  ~DatePicker() override {
    EXPECT_TRUE(TakeErrors().empty());
    Locale() = TLocale();
  }

  void Edits(const char* format, TDateTime value, TwwDTEditDataType type = wwDTEdtDate) {
    picker.SetUnboundDataType(type);
    picker.SetDisplayFormat(format);
    button.SetFocus();
    picker.SetDateTime(value);
    picker.SetFocus();
  }
  void Bind(const char* field, TDateTime value) {
    table.FieldDefs().Add({"Day", ftDate});
    table.FieldDefs().Add({"Hour", ftTime});
    table.FieldDefs().Add({"Moment", ftDateTime});
    table.AddRecord({TVariant::OfDate(value), TVariant::OfDate(value), TVariant::OfDate(value)});
    table.AddRecord({});
    table.Open();
    source.SetDataSet(&table);
    picker.SetDataSource(&source);
    picker.SetDataField(field);
  }
  // Types at the first part, with "<" ">" "^" "v" for the arrows and "|" for Tab.
  void Type(const std::string& keys) {
    for (const char c : keys) {
      const int key = c == '<' ? VK_LEFT : c == '>' ? VK_RIGHT : c == '^' ? VK_UP : c == '|' ? VK_TAB : 0;
      key ? TypeKey(key) : TypeText(std::string(1, c));
    }
  }
};

struct TSeen : TwwPopupCalendar {  // only to reach HitAt
  static TPoint Year(TwwPopupCalendar& calendar) {
    for (int x = 0; x < calendar.ClientWidth(); ++x)
      if ((calendar.*&TSeen::HitAt)({x, 12}).Part == cpTitleYear) return {x, 12};
    return {};
  }
  static TPoint Day(TwwPopupCalendar& calendar, int day) {
    for (int y = 50; y < calendar.ClientHeight(); y += 4)
      for (int x = 0; x < calendar.ClientWidth(); x += 4)
        if (const TCalendarHit hit = (calendar.*&TSeen::HitAt)({x, y});
            hit.Part == cpDay && hit.Day == day && hit.Month == DecodeDate(calendar.Date()).Month)
          return {x, y};
    return {};
  }
};

TEST_F(DatePicker, ACalculatedFieldCanBeTypedInto) {
  table.FieldDefs().Add({"Days", ftInteger});
  table.AddRecord({3});
  TField &days = *new TIntegerField(&table), &end = *new TDateField(&table);
  days.SetFieldName("Days");
  end.SetFieldName("End");
  end.SetFieldKind(fkCalculated);
  for (TField* field : {&days, &end}) field->SetDataSet(&table);
  table.OnCalcFields = [&](TDataSet*) { end.SetAsDateTime(EncodeDate(2004, 7, days.AsInteger())); };
  table.Open();
  source.SetDataSet(&table);
  picker.SetDataSource(&source);
  picker.SetDataField("End");
  EXPECT_TRUE(picker.CanEdit());
  picker.SetFocus();
  Type("7/9/2004");
  EXPECT_EQ(table.State(), dsEdit);
  button.SetFocus();
  EXPECT_EQ(end.AsDateTime(), EncodeDate(2004, 7, 9));
  table.Cancel();

  end.SetReadOnly(true);
  EXPECT_FALSE(picker.CanEdit());
  picker.SetFocus();
  Type("8");
  EXPECT_EQ(table.State(), dsBrowse);
}

// --- Typing -------------------------------------------------------------------------------------------------

TEST_F(DatePicker, TimesToo) {
  const TDateTime day = EncodeDate(2004, 7, 4);
  Edits("", 0, wwDTEdtTime);
  Type("7:30 pm|");
  EXPECT_EQ(picker.Text(), "7:30 PM");
  EXPECT_EQ(picker.Time(), EncodeTime(19, 30, 0));
  EXPECT_EQ(picker.Date(), 0);
  Edits("", day, wwDTEdtDateTime);
  EXPECT_EQ(picker.Text(), "7/4/2004") << "midnight hides the time";
  Type("7/4/2004 7:30 pm|");
  EXPECT_EQ(picker.Text(), "7/4/2004 7:30:00 PM");
  Locale() = LocaleOf("de_DE");
  Edits("", 0, wwDTEdtDateTime);
  Type("4.7.2004 19:30|");
  EXPECT_EQ(picker.Text(), "04.07.2004 19:30:00");
  EXPECT_EQ(picker.DateTime(), day + EncodeTime(19, 30, 0));
}

TEST_F(DatePicker, WhatWasCutShortIsNotKept) {
  const TDateTime june = EncodeDate(2004, 6, 15);
  struct {
    const char* Format;
    TDateTime Before;
    const char *Typed, *Shown;
  } cases[] = {{"mm/dd/yyyy", june, ">31|", "06/15/2004"},  // refused: the 3 alone is no day that anybody typed
               {"mm/dd/yyyy", june, "13|", "06/15/2004"},
               {"dd/mm/yyyy", june, "29022003|", "15/06/2004"},  // no such day in that year
               {"mm/dd/yyyy", june, "x5", "06/15/2004"},
               {"m/d/yyyy", june, "5/18/20255|", "5/18/2025"},  // that date was typed, and one digit more
               {"mm/dd/yyyy", june, "7", "07/15/2004"}};
  for (const auto& one : cases) {
    Edits(one.Format, one.Before);
    Type(one.Typed);
    EXPECT_EQ(picker.Text(), one.Shown) << one.Typed;
    if (!picker.Focused()) continue;
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(picker.Date(), one.Before) << "Escape takes all of it back";
  }
}

TEST_F(DatePicker, AYearOverTheWholeDateIsOnlyTheYear) {
  const TDateTime june = EncodeDate(2004, 6, 15);
  const struct {
    const char *Format, *Typed, *Shown;
  } cases[] = {{"dd/mm/yyyy", "2026|", "15/06/2026"},   {"m/d/yyyy", "2026|", "6/15/2026"},
               {"d/mm/yyyy", "1999|", "15/06/1999"},    {"dd/mm/yyyy", "20/2/6|", "20/02/2006"},
               {"dd/mm/yyyy", "200226|", "20/02/2026"}, {"dd/mm/yyyy", "20022026|", "20/02/2026"},
               {"yyyy/mm/dd", "2026|", "2026/06/15"}};
  for (const auto& one : cases) {
    Edits(one.Format, june);
    Type(one.Typed);
    EXPECT_EQ(picker.Text(), one.Shown) << one.Typed;
  }
}

TEST_F(DatePicker, HoldsTheDialogForADateThatIsNotTheTypedOne) {
  int accepted = 0;
  button.SetDefault(true);
  button.OnClick = [&](TObject*) { ++accepted; };
  const struct {
    const char *Format, *Typed, *Reason;
  } cases[] = {{"m/d/yyyy", "2/30/2025", "February 2004 has only 29 days."},
               {"m/d/yyyy", "17/5/2025", "There is no such month."},
               {"m/d/yyyy", "2025-05-18", "Please write it like 12/31/"},
               {"m/d/yyyy", "25/5/2025", "There is no such month."},
               {"m/d/yyyy", "26/7", "There is no such month."},  // no 2/6/2007
               {"m/d/yyyy", "5/18/20255", "Please write it like 12/31/"},
               {"dd/mm/yyyy", "31/04/2025", "April 2004 has only 30 days."},
               {"dd/mm/yyyy", "31/07/2025", ""},
               {"m/d/yyyy", "5/18/2025", ""}};
  for (const auto& one : cases) {
    Edits(one.Format, EncodeDate(2004, 6, 15));
    accepted = 0;
    TypeText(one.Typed);
    TypeKey(VK_RETURN);
    EXPECT_EQ(accepted, *one.Reason ? 0 : 1) << one.Typed;
    EXPECT_TRUE(ShownHint().starts_with(one.Reason)) << one.Typed << ": " << ShownHint();
    EXPECT_EQ(picker.Text() == one.Typed, !*one.Reason) << picker.Text();
  }
}

TEST_F(DatePicker, KeepsACorrectedTextThatIsNoDate) {
  int accepted = 0;
  button.SetDefault(true);
  button.OnClick = [&](TObject*) { ++accepted; };
  Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
  Type("5/5/<");
  TypeKey(VK_DELETE);
  Type("4/2026");
  TypeKey(VK_RETURN);
  EXPECT_EQ(accepted, 0);
  EXPECT_EQ(picker.Text(), "5/54/2026");
  EXPECT_NE(ShownHint(), "");
  Click(picker, TextWidth(picker.Font(), "5/5") + 6, 13);
  EXPECT_EQ(picker.Text(), "5/54/2026");
  Type("\b");
  TypeKey(VK_RETURN);
  EXPECT_EQ(accepted, 1);
  EXPECT_EQ(picker.Text(), "5/4/2026");
  EXPECT_EQ(picker.Date(), EncodeDate(2026, 5, 4));

  Type("5/5<");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 6, 15));
  Type("5/5<");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(picker.Text(), "6/15/2004");
}

TEST_F(DatePicker, TheCalendarHelpsWhereACorrectedTextIsNoDate) {
  Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
  Type("12/5<3");
  TypeKey(VK_F4);
  EXPECT_FALSE(picker.IsDroppedDown());
  EXPECT_EQ(picker.Text(), "12/35");
  TypeKey(VK_F4);
  EXPECT_TRUE(picker.IsDroppedDown());
  EXPECT_EQ(picker.Text(), "6/15/2004");
  TypeKey(VK_RIGHT);
  TypeKey(VK_RETURN);
  EXPECT_EQ(picker.Text(), "6/16/2004");
}

// Nor where no Ok leads back to it.
TEST_F(DatePicker, StoresNoOtherDateThanTheTypedOne) {
  const TDateTime day = EncodeDate(2004, 6, 15);
  Bind("Day", day);
  const TField& field = table.FieldByName("Day");
  for (const char* typed :
       {"2/30/2025", "17/5/2025", "2025-05-18", "2 ponies came", "5/18/20225", "5/18/2025555"}) {  // a key held
    picker.SetFocus();
    TypeText(typed);
    EXPECT_NE(ShownHint(), "") << typed;
    TypeKey(VK_TAB);
    EXPECT_EQ(field.AsDateTime(), day) << typed;
    picker.SetFocus();
    TypeText(typed);
    table.Post();
    EXPECT_EQ(field.AsDateTime(), day) << typed << ", posted";
    EXPECT_EQ(picker.Text(), "6/15/2004");
  }
  for (const char* half : {"5/18/202", "0"}) {  // refused when it is to be left, and nobody mends it
    Click(button);
    picker.SetFocus();
    TypeText(half);
    TypeKey(VK_TAB);
    EXPECT_TRUE(picker.Focused()) << half;
    EXPECT_NE(ShownHint(), "") << half;
    TypeKey(VK_TAB);
    EXPECT_FALSE(picker.Focused()) << half;
    EXPECT_EQ(field.AsDateTime(), day) << half;
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(ReturnToRefusal(*form)) << half;
    TypeText("6/15/2004");
    EXPECT_FALSE(ReturnToRefusal(*form)) << half;
  }
  for (const char* typed : {"2/30/2025", "17", "5/18/202"}) {  // the arrow goes on, and mends nothing
    Click(button);
    picker.SetFocus();
    TypeText(typed);
    for (int i = 0; i < 4; ++i) TypeKey(VK_RIGHT);
    TypeKey(VK_TAB);
    EXPECT_EQ(field.AsDateTime(), day) << typed;
    EXPECT_TRUE(ReturnToRefusal(*form)) << typed;
  }
  Click(button);
  picker.SetFocus();
  TypeText("2/30");
  TypeKey(VK_HOME);  // who goes back means what stands there then
  TypeKey(VK_DELETE);
  TypeText("3");
  TypeKey(VK_END);
  TypeText("/2025");
  button.SetFocus();
  EXPECT_EQ(field.AsDateTime(), EncodeDate(2025, 3, 30));
}

TEST_F(DatePicker, TakesTheYearThatItsCalendarAsksFor) {
  Edits("", EncodeDate(2004, 2, 29));
  picker.CalendarAttributes().PopupYearOptions().SetShowEditYear(true);
  TypeKey(VK_F4);
  const TPoint year = TSeen::Year(*picker.Calendar());
  AnswerMenu([](TPopupMenu& menu) {
    EXPECT_EQ(menu.Items()[menu.Items().Count() - 1]->Caption(), "2009");
    ChooseItem(menu, menu.Items()[0]->Caption());
  });
  AnswerModal([](TCustomForm&) { TypeText("2010\r"); });
  Click(*picker.Calendar(), year.X, year.Y);
  Settle();
  EXPECT_EQ(picker.Text(), "2/28/2010");
}

TEST_F(DatePicker, BackspaceTakesRefusedSignsFirst) {
  for (const char* typed : {"6/14/20256\b|", "6/14/2025678\b\b\b|", "6/14/20215\b\b5|", "6/1x4\b\b4/2025|"}) {
    for (const bool by_click : {false, true}) {
      Edits("m/d/yyyy", EncodeDate(2003, 1, 31));
      if (by_click) Click(picker, 150, 12);
      Type(typed);
      EXPECT_EQ(picker.Text(), "6/14/2025") << typed << (by_click ? " after a click" : "");
    }
  }
}

TEST_F(DatePicker, SaysWhyItRefuses) {
  struct {
    const char *Typed, *Reason;
  } cases[] = {{">>2021", "The last day here is 12/31/2020."}, {"x", "Only digits fit here."}};
  picker.SetMaxDate(EncodeDate(2020, 12, 31));
  for (const auto& one : cases) {
    Edits("", EncodeDate(2004, 1, 15));
    Type(one.Typed);
    EXPECT_EQ(ShownHint(), one.Reason);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(ShownHint(), "");
  }
}

TEST_F(DatePicker, ItsPropertiesRuleTheKeys) {
  picker.CalendarAttributes().SetFirstDayOfWeek(wwdowMonday);
  Edits("dddd d/m", EncodeDate(2004, 7, 4));
  Type("^");
  EXPECT_EQ(picker.Text(), "Monday 28/6") << "Sunday is the week's last day";
  picker.SetEpoch(1900);
  Edits("m/d/yyyy", EncodeDate(2004, 7, 4));
  Type("7/4/04|");
  EXPECT_EQ(picker.Text(), "7/4/1904");

  picker.Interval().SetMinutesInterval(15);
  picker.Interval().SetRoundMinutes(true);
  Edits("h:nn am/pm", EncodeTime(10, 7, 0), wwDTEdtTime);
  TypeKey(VK_RIGHT);
  for (const char* shown : {"10:00 AM", "10:45 AM"}) {
    TypeKey(VK_DOWN);
    EXPECT_EQ(picker.Text(), shown);
  }
  Edits("h:nn am/pm", EncodeTime(10, 7, 0), wwDTEdtTime);
  Type(">^");
  EXPECT_EQ(picker.Text(), "10:15 AM");
  picker.Interval().SetMinutesInterval(0);
  Type("^>^");
  EXPECT_EQ(picker.Text(), "10:16 PM");
}

// --- Value --------------------------------------------------------------------------------------------------

TEST_F(DatePicker, LimitsCountWholeDays) {
  picker.SetUnboundDataType(wwDTEdtDateTime);
  picker.SetMaxDate(EncodeDate(2024, 12, 31));
  picker.SetDateTime(EncodeDate(2024, 12, 30) + EncodeTime(14, 0, 0));
  picker.SetDate(EncodeDate(2024, 12, 31));
  EXPECT_EQ(picker.DateTime(), EncodeDate(2024, 12, 31) + EncodeTime(14, 0, 0));
  EXPECT_THROW(picker.SetDate(EncodeDate(2025, 1, 1)), EDateTimeError);
  EXPECT_EQ(picker.Date(), EncodeDate(2024, 12, 31));
  EXPECT_THROW(picker.SetMinDate(EncodeDate(2025, 1, 1)), EDateTimeError);
  picker.SetTime(0);
  EXPECT_EQ(picker.Text(), "12/31/2024") << "midnight is no reason to lose the date";
  picker.SetDate(0);
  EXPECT_EQ(picker.Text(), "");
  EXPECT_EQ(picker.Date(), 0);
  picker.SetFocus();
  TypeText("1");
  EXPECT_EQ(picker.Date(), EncodeDate(2024, 1, 31)) << "begins at the last day, and half typed digits count";
}

TEST_F(DatePicker, ClearsCutsPastesAndUndoes) {
  const TDateTime day = EncodeDate(2004, 7, 4);
  for (const char* format : {"", "dddd, mmmm d, yyyy"}) {
    Edits(format, day);
    const std::string text = picker.Text();
    TypeKey(VK_RIGHT);
    TypeKey('X', Ctrl);
    EXPECT_EQ(picker.Text(), "");
    EXPECT_EQ(ClipboardText(), text) << "all that went away";
    TypeKey('V', Ctrl);
    EXPECT_EQ(picker.Date(), day);
    TypeKey('Z', Ctrl);
    EXPECT_EQ(picker.Date(), 0);
    EXPECT_TRUE(picker.CanUndo());
    TypeKey('Z', Ctrl);
    EXPECT_EQ(picker.Text(), text);
    TypeKey(VK_DELETE);
    EXPECT_EQ(picker.Date(), 0);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(picker.Date(), day);
  }
  Edits("", day);
  for (const char* text : {"horse", "13/45/2004", "1/2/2004 and more", ""}) {
    SetClipboardText(text);
    TypeKey('V', Ctrl);
    EXPECT_EQ(picker.Date(), day) << text;
  }
  SetClipboardText("\t2026-05-17 \r\n");
  TypeKey('V', Ctrl);
  EXPECT_EQ(picker.Date(), EncodeDate(2026, 5, 17)) << "from a spreadsheet";
  TypeKey('Z', Ctrl);
  SetClipboardText("6/8");
  TypeKey('V', Ctrl);
  Type("/2025");
  EXPECT_EQ(picker.Date(), EncodeDate(2025, 6, 8)) << "the year is typed behind it";
  Edits("yyyy-mm-dd", day);
  SetClipboardText("2026-05-17");
  TypeKey('V', Ctrl);
  Type("2025-06-18");
  EXPECT_EQ(picker.Date(), EncodeDate(2025, 6, 18)) << "another one is typed over it";
  Edits("", day);
  SetClipboardText("Jan 2, 03");
  TypeKey('C', Ctrl);
  EXPECT_EQ(ClipboardText(), "7/4/2004") << "also while one part is marked";
}

TEST_F(DatePicker, EscapeComesBackToWhatTheProgramSet) {
  Edits("", EncodeDate(2004, 7, 4));
  picker.SetDate(EncodeDate(2004, 8, 5));
  Type("3");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 8, 5));
}

TEST_F(DatePicker, ATextSetFromOutsideIsTheValue) {
  picker.SetUnboundDataType(wwDTEdtDate);
  picker.SetText("7/4/2004");
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 7, 4));
  picker.SetText("horse");
  EXPECT_EQ(picker.Text(), "7/4/2004");
  picker.SetText("");
  EXPECT_EQ(picker.Date(), 0);
}

// --- Field --------------------------------------------------------------------------------------------------

TEST_F(DatePicker, WritesWhatItShowsWhenItIsLeft) {
  const TDateTime moment = EncodeDate(2024, 6, 15) + EncodeTime(10, 30, 0);
  Bind("Moment", moment);
  picker.SetDisplayFormat("mm/dd/yyyy");
  TField& field = table.FieldByName("Moment");
  picker.SetFocus();
  EXPECT_EQ(table.State(), dsBrowse);
  Type("12/24/2024");
  EXPECT_EQ(table.State(), dsEdit);
  button.SetFocus();
  EXPECT_EQ(field.AsDateTime(), EncodeDate(2024, 12, 24) + EncodeTime(10, 30, 0)) << "with the time it had";

  picker.SetFocus();
  TypeKey(VK_DELETE);
  button.SetFocus();
  EXPECT_TRUE(field.IsNull()) << "not the time alone";

  picker.SetFocus();
  Type("5");
  TypeKey(VK_ESCAPE);
  EXPECT_TRUE(button.CanFocus());
  button.SetFocus();
  EXPECT_TRUE(field.IsNull());

  field.SetRequired(true);
  picker.SetFocus();
  Type("5/6/2024");
  TypeKey(VK_HOME, WithShift);
  TypeKey(VK_DELETE);
  EXPECT_EQ(picker.Text(), "05/06/2024");
  table.Post();
  EXPECT_EQ(field.AsDateTime(), EncodeDate(2024, 5, 6)) << "also when the record is posted first";
}

TEST_F(DatePicker, ATimeFieldTellsMidnightFromNone) {
  Bind("Hour", EncodeTime(10, 30, 0));
  picker.SetFocus();
  EXPECT_EQ(picker.Text(), "10:30 AM");
  Type("12:00 am|");
  EXPECT_FALSE(table.FieldByName("Hour").IsNull());
  EXPECT_EQ(table.FieldByName("Hour").AsDateTime(), 0);
  EXPECT_EQ(picker.Text(), "12:00 AM");
  picker.SetFocus();
  TypeKey(VK_DELETE);
  button.SetFocus();
  EXPECT_TRUE(table.FieldByName("Hour").IsNull());
  EXPECT_EQ(picker.Text(), "");
}

TEST_F(DatePicker, RefusesWhatItMayNotChange) {
  const TDateTime day = EncodeDate(2024, 6, 15);
  Bind("Day", day);
  auto try_all = [&] {
    picker.SetFocus();
    Type("1^");
    TypeKey(VK_DELETE);
    TypeKey('X', Ctrl);
    TypeKey(VK_F4);
    EXPECT_FALSE(picker.IsDroppedDown());
    EXPECT_EQ(picker.Text(), "6/15/2024");
    EXPECT_EQ(table.State(), dsBrowse);
    button.SetFocus();
  };
  picker.SetReadOnly(true);
  try_all();
  picker.SetReadOnly(false);
  source.SetAutoEdit(false);
  try_all();
  source.SetAutoEdit(true);
  picker.SetDataField("Missing");
  picker.SetFocus();
  Type("1");
  EXPECT_EQ(picker.Text(), "");
}

TEST_F(DatePicker, ARefusedRecordKeepsTheFocus) {
  Bind("Day", EncodeDate(2024, 6, 15));
  table.FieldByName("Day").OnValidate = [](TField*) { throw EDatabaseError("No show on that day."); };
  picker.SetFocus();
  Type("7");
  EXPECT_THROW(button.SetFocus(), EDatabaseError);
  EXPECT_TRUE(picker.Focused());
  EXPECT_EQ(picker.Text(), "7/15/2024");
  TypeKey(VK_ESCAPE);
  button.SetFocus();
  EXPECT_TRUE(button.Focused());
}

// --- Mouse and calendar -------------------------------------------------------------------------------------

TEST_F(DatePicker, AClickMarksThePartUnderIt) {
  Edits("mm/dd/yyyy", EncodeDate(2004, 7, 4));
  button.SetFocus();
  Click(picker, TextWidth(picker.Font(), "07/0") + 6, 13);
  EXPECT_EQ(picker.SelText(), "04");
  TypeText("5");
  EXPECT_EQ(picker.Text(), "07/05/2004");
  DoubleClick(picker);
  EXPECT_EQ(picker.SelText(), "07/05/2004");
}

TEST_F(DatePicker, ADoubleClickOnTheArrowOpensTheCalendar) {
  Click(picker, picker.Width() - 8, 13);
  ClickMouse();
  EXPECT_TRUE(picker.IsDroppedDown());
  Click(picker, picker.Width() - 8, 13);
  EXPECT_FALSE(picker.IsDroppedDown());
}

TEST_F(DatePicker, TheCalendarChangesTheDateAtOnce) {
  const TDateTime before = EncodeDate(2004, 1, 31) + EncodeTime(8, 0, 0);
  Edits("", before, wwDTEdtDateTime);
  TypeKey(VK_DOWN, Alt);
  ASSERT_TRUE(picker.IsDroppedDown());
  EXPECT_TRUE(picker.Focused());
  TypeKey(VK_NEXT);
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 2, 29));
  TypeKey(VK_ESCAPE);
  EXPECT_FALSE(picker.IsDroppedDown());
  EXPECT_EQ(picker.DateTime(), before);

  TypeKey(VK_F4);
  TypeKey(VK_RIGHT);
  TypeKey(VK_RETURN);
  EXPECT_EQ(picker.DateTime(), EncodeDate(2004, 2, 1) + EncodeTime(8, 0, 0));
  TypeKey('Z', Ctrl);
  EXPECT_EQ(picker.DateTime(), before);

  Click(picker, picker.Width() - 10, 13);
  ASSERT_TRUE(picker.IsDroppedDown());
  const TPoint at = TSeen::Day(*picker.Calendar(), 14);
  Click(*picker.Calendar(), at.X, at.Y);
  EXPECT_FALSE(picker.IsDroppedDown());
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 1, 14));

  TypeKey(VK_F4);
  Click(button);
  EXPECT_FALSE(picker.IsDroppedDown()) << "pressed elsewhere";
  Settle();
  EXPECT_EQ(picker.Calendar(), nullptr) << "gone with the focus";
}

// As an open list does.
TEST_F(DatePicker, AButtonThatGoesOnTakesTheDayAlong) {
  Bind("Day", EncodeDate(2004, 7, 17));
  button.SetCaption("&Next");
  button.OnClick = [&](TObject*) { table.Next(); };
  picker.SetFocus();
  TypeKey(VK_DOWN, Alt);
  TypeKey(VK_RIGHT);
  TypeKey('N', Alt);
  EXPECT_FALSE(picker.IsDroppedDown());
  EXPECT_EQ(picker.Text(), "");
  table.First();
  EXPECT_EQ(table.FieldByName("Day").AsDateTime(), EncodeDate(2004, 7, 18));
}

TEST_F(DatePicker, AFormMayCloseOverAnOpenCalendar) {
  Edits("", EncodeDate(2004, 7, 4));
  picker.OnCloseUp = [this](TObject*) { Post(form.get(), [this] { form.reset(); }); };
  picker.DropDown();
  Click(button);
  Settle();
  EXPECT_EQ(form, nullptr);
  form.reset(new TForm(nullptr));
  auto& other = *new TwwDBDateTimePicker(form.get());
  other.SetParent(form.get());
  form->Show();
  other.SetFocus();
  other.DropDown();
  EXPECT_TRUE(other.IsDroppedDown());
  form.reset();
  Settle();
}

TEST_F(DatePicker, AnEmptyPickerOpensWithinItsLimits) {
  struct {
    TDateTime Min, Max, First;
  } cases[] = {{0, 0, EncodeDate(2025, 6, 11)},
               {EncodeDate(2026, 1, 2), 0, EncodeDate(2026, 1, 2)},
               {0, EncodeDate(2020, 3, 4), EncodeDate(2020, 3, 4)}};
  for (const auto& one : cases) {
    Edits("", 0);
    picker.SetMinDate(0);
    picker.SetMaxDate(one.Max);
    picker.SetMinDate(one.Min);
    picker.DropDown();
    EXPECT_EQ(picker.Date(), one.First);
    EXPECT_TRUE(picker.Modified());
    picker.CloseUp(false);
    EXPECT_EQ(picker.Text(), "");
  }
  picker.SetMaxDate(0);
  picker.SetAutoFillDateAndTime(true);
  Edits("m/d/yyyy h:nn", 0, wwDTEdtDateTime);
  picker.DropDown();
  EXPECT_EQ(picker.DateTime(), clock.Now());
}

}  // namespace
