/*
 * Drives a date picker on a shown form with simulated keys, clicks and clipboard texts, and checks
 * its text, its marking, its value and the state of the table behind it. A test starts either with
 * Edits, which gives the picker a value of its own, or with Bind, which ties it to a field of a
 * small table; Type then sends keys and Shown reads back the text with its marking. The clock
 * stands still at 11 June 2025, 9:15, which is where empty pickers begin and what the hints give
 * as their sample date. Errors that a test causes must be caught or taken by it, since those left
 * over fail it at the end.
 */
#include "controls/edit/date_time_picker.h"

#include <gtest/gtest.h>

#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"

namespace {

// The form owns the controls, the table and the source, so the references die with it. The clock
// is declared first and therefore exists before the form is made and outlives it.
struct DatePicker : testing::Test {
  TFixedClock clock{EncodeDate(2025, 6, 11) + EncodeTime(9, 15, 0)};
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwDBDateTimePicker& picker = *new TwwDBDateTimePicker(form.get());
  TButton& button = *new TButton(form.get());

  DatePicker() {
    // Drops errors left from earlier, so that the check in the destructor counts those of this
    // test.
    TakeErrors();
    form->SetBounds(0, 0, 400, 300);
    picker.SetParent(form.get());
    picker.SetBounds(10, 10, 200, 26);
    button.SetParent(form.get());
    button.SetBounds(250, 10, 60, 25);
    form->Show();
  }
  // Runs before the members are destroyed, so the form still exists here. The locale is shared by
  // the tests and must go back to its default, or the next one would read dates in another order.
  ~DatePicker() override {
    EXPECT_TRUE(TakeErrors().empty());
    Locale() = TLocale();
  }

  // The focus goes to the button before the value is set and comes back afterwards, so the picker
  // is entered anew with this value and nothing of an earlier entry goes on.
  void Edits(const char* format, TDateTime value, TwwDTEditDataType type = wwDTEdtDate) {
    picker.SetUnboundDataType(type);
    picker.SetDisplayFormat(format);
    button.SetFocus();
    picker.SetDateTime(value);
    picker.SetFocus();
  }
  // The same moment goes into a date, a time and a date-time field, and the test picks one by
  // name. The second record is empty, which gives Next somewhere to go.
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
  // With "<" ">" "^" "_" for the arrows, "[" and "]" for Home and End, "~" for Delete, "|" for Tab.
  void Type(const std::string& keys) {
    // Characters are sent one by one, as a half typed entry is read again after each. The signs in
    // this map cannot be typed as text through here.
    const std::map<char, int> others = {{'<', VK_LEFT}, {'>', VK_RIGHT}, {'^', VK_UP},     {'_', VK_DOWN},
                                        {'[', VK_HOME}, {']', VK_END},   {'~', VK_DELETE}, {'|', VK_TAB}};
    for (const char c : keys) {
      const auto other = others.find(c);
      other == others.end() ? TypeText(std::string(1, c)) : TypeKey(other->second);
    }
  }
  // The text with "{" and "}" around what is marked, or "|" where the caret stands.
  std::string Shown() const {
    std::string text = picker.Text();
    const auto start = static_cast<std::size_t>(picker.SelStart());
    if (!picker.SelLength()) return text.insert(start, "|");
    // The closing brace goes in first, because the opening one would shift its place: with start 3
    // and length 2, 30/06/2004 gets one at 5, then one at 3, and becomes 30/{06}/2004.
    return text.insert(start + static_cast<std::size_t>(picker.SelLength()), "}").insert(start, "{");
  }
};

struct TSeen : TwwPopupCalendar {  // only to reach HitAt
  // The member pointer is named through TSeen to pass the access check, yet it applies to the
  // picker's own calendar, which is no TSeen. The three finders ask the calendar what lies under a
  // point, so the tests need no pixel positions of their own; a failed search gives the point 0,
  // 0.
  static TPoint Year(TwwPopupCalendar& calendar) {
    for (int x = 0; x < calendar.ClientWidth(); ++x)
      if ((calendar.*&TSeen::HitAt)({x, 12}).Part == cpTitleYear) return {x, 12};
    return {};
  }
  // Goes left from the first of the month, on the same height, until it meets a place between the
  // days.
  static TPoint Gap(TwwPopupCalendar& calendar) {
    const TPoint first = Day(calendar, 1);
    for (int x = first.X; x >= 0; --x)
      if ((calendar.*&TSeen::HitAt)({x, first.Y}).Part == cpGap) return {x, first.Y};
    return {};
  }
  static TPoint Day(TwwPopupCalendar& calendar, int day) {
    // A step of 4 pixels is enough to meet a day. The month is compared too, since a calendar page
    // can show the same number for a neighbouring month.
    for (int y = 50; y < calendar.ClientHeight(); y += 4)
      for (int x = 0; x < calendar.ClientWidth(); x += 4)
        if (const TCalendarHit hit = (calendar.*&TSeen::HitAt)({x, y});
            hit.Part == cpDay && hit.Day == day && hit.Month == DecodeDate(calendar.Date()).Month)
          return {x, y};
    return {};
  }
};

// A calculated field may be typed into like another one; it is SetReadOnly that bars the typing
// and keeps the table out of edit state.
TEST_F(DatePicker, ACalculatedFieldCanBeTypedInto) {
  table.FieldDefs().Add({"Days", ftInteger});
  table.AddRecord({3});
  TField &days = *new TIntegerField(&table), &end = *new TDateField(&table);
  days.SetFieldName("Days");
  end.SetFieldName("End");
  end.SetFieldKind(fkCalculated);
  for (TField* field : {&days, &end}) field->SetDataSet(&table);
  // Days is 3, so the calculation gives 3 July. The 9 that is expected below can come from the
  // typing alone.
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
  // Back to browsing, or the last check could not tell whether the 8 had started an edit.
  table.Cancel();

  end.SetReadOnly(true);
  EXPECT_FALSE(picker.CanEdit());
  picker.SetFocus();
  Type("8");
  EXPECT_EQ(table.State(), dsBrowse);
}

// --- Typing -------------------------------------------------------------------------------------------------

TEST_F(DatePicker, DatesAreTypedAsPeopleWriteThem) {
  // The same date may come with other separators, without leading zeros or with a two-digit year,
  // and is shown in the picker's format once Tab leaves it. July and June share their first two
  // letters, so the third has to decide.
  const struct {
    const char *Locale, *Format, *Typed, *Shown;
  } cases[] = {{"en_US", "", "7/4/2004", "7/4/2004"},
               {"en_US", "", "12/25/2004", "12/25/2004"},
               {"en_US", "", "07/04/04", "7/4/2004"},
               {"en_US", "", "7-4-2004", "7/4/2004"},
               {"en_US", "", "1-2-2004", "1/2/2004"},
               {"en_US", "", "2/29/2004", "2/29/2004"},
               {"en_US", "", "7 4 2004", "7/4/2004"},
               {"en_GB", "", "31/12/2004", "31/12/2004"},
               {"en_GB", "", "29.2.04", "29/02/2004"},
               {"de_DE", "", "24.12.99", "24.12.1999"},
               {"de_DE", "", "3. 7. 04", "03.07.2004"},
               {"fr_FR", "", "14 / 7 / 2004", "14/07/2004"},
               {"sv_SE", "", "2004-05-18", "2004-05-18"},
               {"en_US", "mmmm d, yyyy", "July 4, 2004", "July 4, 2004"},
               {"en_US", "mmmm d, yyyy", "June 3, 2004", "June 3, 2004"},
               {"de_DE", "d. mmmm yyyy", "4. Juli 2004", "4. Juli 2004"}};
  for (const auto& one : cases) {
    Locale() = LocaleOf(one.Locale);
    // Typed over an empty field, a 31st and a leap day, so that a day or year left from before
    // would show up in the result: 2/29/2004 must come out right even over January 1999.
    for (const TDateTime before : {0.0, EncodeDate(1999, 1, 31), EncodeDate(2024, 2, 29)}) {
      Edits(one.Format, before);
      Type(std::string(one.Typed) + "|");
      EXPECT_EQ(picker.Text(), one.Shown) << one.Locale << " " << one.Typed << " over " << before;
    }
  }
}

// A part is finished when no further digit can belong to it. In dd a 3 may still become 30 or 31,
// while a 4 cannot grow and the marking moves to the month at once. By the same rule 6/142025
// needs no second slash, as 14 is already a full day.
TEST_F(DatePicker, PartsAreTestedAsTheyAreTyped) {
  const TDateTime june = EncodeDate(2004, 6, 15);
  const struct {
    const char* Format;
    TDateTime Before;
    const char *Typed, *Shown;
  } cases[] = {{"dd/mm/yyyy", june, "30", "30/{06}/2004"},
               {"dd/mm/yyyy", june, "31", "31/{01}/2004"},  // June has no 31st
               {"dd/mm/yyyy", june, "4", "04/{06}/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 1, 31), ">02", "29/02/{2004}"},
               {"mm/dd/yyyy", EncodeDate(2004, 1, 31), "02", "02/{29}/2004"},
               {"mm/dd/yyyy", EncodeDate(2003, 2, 15), ">29", "02/29/{2004}"},
               {"mm/dd/yyyy", EncodeDate(2003, 3, 29), "2/14", "02/14/{2003}"},
               {"dd/mm/yy", june, ">>49", "15/06/49|"},
               {"mm/dd/yyyy", june, ">>1>", "06/15/{2001}"},
               {"mm/dd/yyyy", june, ">>199>", "{06/15/199}"},  // before the first day that there is
               {"mm/dd/yyyy", june, ">31", "06/31|"},
               {"mm/dd/yyyy", june, ">31\b0", "06/30/{2004}"},
               {"mm/dd/yyyy", june, "1\b", "{06}/15/2004"},
               {"m/d/yyyy", june, "6/142025|", "6/14/2025|"},
               {"m/d/yyyy", june, "6/14/2026\b5|", "6/14/2025|"},
               {"m/d/yyyy", june, "6/15/\b\b4/2025|", "6/14/2025|"}};
  for (const auto& one : cases) {
    Edits(one.Format, one.Before);
    // With the whole text marked, the first key starts at the first part, and Right goes to the
    // second. So >02 types into the month.
    picker.SelectAll();
    Type(one.Typed);
    // After Tab the picker has no marking of its own to compare, so the caret sign is put at the
    // end by hand.
    EXPECT_EQ(picker.Focused() ? Shown() : picker.Text() + "|", one.Shown) << one.Typed;
  }
}

TEST_F(DatePicker, KeysStepTheMarkedPart) {
  // Steps go round within their part and leave the others alone: 31/12/2004 with the month up is
  // 31/01/2004, not 2005. An empty field first becomes 11 June 2025, so Up shows the 12th. From
  // January, m finds March, mm goes on to May and mmm is back at March.
  const struct {
    const char* Format;
    TDateTime Before;
    const char *Keys, *Shown;
  } cases[] = {{"dd/mm/yyyy", EncodeDate(2004, 1, 31), "^", "{01}/01/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 1, 1), "_", "{31}/01/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 1, 4), "--+", "{03}/01/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 12, 31), ">^", "31/{01}/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 2, 29), ">>^", "28/02/{2005}"},
               {"dd/mm/yyyy", EncodeDate(2004, 2, 3), "]", "{29}/02/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 5, 31), ">[", "31/{01}/2004"},
               {"dd/mm/yyyy", EncodeDate(2004, 5, 31), ">>[", "31/05/{1900}"},  // 1899 has its last day only
               {"dd/mm/yyyy", EncodeDate(2004, 5, 31), ">>]", "31/05/{9999}"},
               {"dd/mm/yyyy", 0, ">", "11/{06}/2025"},
               {"dd/mm/yyyy", 0, "^", "{12}/06/2025"},
               {"dddd d/m", EncodeDate(2004, 7, 3), "^", "{Sunday} 27/6"},  // Saturday is the week's last day
               {"dddd d/m", EncodeDate(2004, 7, 2), "[", "{Sunday} 27/6"},
               {"mmmm d", EncodeDate(2004, 1, 4), "m", "{March} 4"},
               {"mmmm d", EncodeDate(2004, 1, 4), "mm", "{May} 4"},
               {"mmmm d", EncodeDate(2004, 1, 4), "mmm", "{March} 4"}};
  for (const auto& one : cases) {
    Edits(one.Format, one.Before);
    Type(one.Keys);
    EXPECT_EQ(Shown(), one.Shown) << one.Keys;
  }
}

// While it is typed, a day makes room for itself: the month goes to January, the year to a leap year. Who leaves it so
// has typed neither.
TEST_F(DatePicker, TakesNoMonthOrYearThatWasNotTyped) {
  // The start is 15 June 2003, a month without a 31st in a year without a 29 February, so these
  // entries need a further part before they fit. Typed lacks that part and Misfit says why; GoesOn
  // supplies it and Then is the result.
  const struct {
    const char *Format, *Typed, *Misfit, *GoesOn, *Then;
  } cases[] = {{"dd/mm/yyyy", "31", "June has only 30 days.", "7", "31/07/2003"},
               {"dd/mm/yyyy", "29/2", "February 2003 has only 28 days.", "/04", "29/02/2004"},
               {"m/d/yyyy", "2/29", "February 2003 has only 28 days.", "/2004", "2/29/2004"},
               {"m/d/yyyy", "0229", "February 2003 has only 28 days.", "04", "2/29/2004"}};
  for (const auto& one : cases) {
    const TDateTime june = EncodeDate(2003, 6, 15);
    Edits(one.Format, june);
    // Left half typed, the text stays as it is and the value remains 15 June.
    Type(std::string(one.Typed) + "|");
    EXPECT_EQ(picker.Text(), one.Typed);
    EXPECT_EQ(picker.WhyMisfit(), one.Misfit);
    EXPECT_EQ(picker.Date(), june);
    // Starts over, so the second round types the whole entry without leaving in between: 31
    // followed by 7 makes 31/07/2003, with the year it had.
    Edits(one.Format, june);
    Type(std::string(one.Typed) + one.GoesOn + "|");
    EXPECT_EQ(picker.Text(), one.Then);
  }
}

TEST_F(DatePicker, WithAllMarkedKeysBeginAnew) {
  // Typed leaves the picker on a later part or in the middle of an entry, then Ctrl+A marks
  // everything. Right goes to the second part even if the year was marked before, a digit goes
  // into the month, and Delete or Backspace empties the field. In the case >1 and 6 the day 1 that
  // was typed is kept.
  const struct {
    const char *Typed, *Then, *Shown;
  } cases[] = {{">>", ">", "5/{18}/2004"}, {">>", "6", "6/{18}/2004"}, {">1", "~", "|"},
               {">1", "\b", "|"},          {">1", "6", "6/{1}/2004"},  {"13", "\b", "|"}};
  for (const auto& one : cases) {
    Edits("m/d/yyyy", EncodeDate(2004, 5, 18));
    Type(one.Typed);
    TypeKey('A', Ctrl);
    Type(one.Then);
    EXPECT_EQ(Shown(), one.Shown) << one.Typed << " " << one.Then;
  }
}

// Covers a time alone, a date with a time, and the same in German. A time alone must leave Date()
// at 0.
TEST_F(DatePicker, TimesToo) {
  const TDateTime day = EncodeDate(2004, 7, 4);
  Edits("", 0, wwDTEdtTime);
  Type("7:30 pm|");
  EXPECT_EQ(picker.Text(), "7:30 PM");
  EXPECT_EQ(picker.Time(), EncodeTime(19, 30, 0));
  EXPECT_EQ(picker.Date(), 0);
  Edits("", 0, wwDTEdtTime);
  // The first 2 could already be a whole hour. The text has to end up as it was typed, with
  // neither the hour 2 nor a guess in its place.
  Type("20:30|");
  EXPECT_EQ(picker.Text(), "20:30") << "not the two o'clock that it begins with";
  Edits("", day, wwDTEdtDateTime);
  EXPECT_EQ(picker.Text(), "7/4/2004") << "midnight hides the time";
  Type("7/4/2004 7:30:00 pm|");
  EXPECT_EQ(picker.Text(), "7/4/2004 7:30:00 PM");
  // Here the date has leading zeros and the hour runs to 24, so 19:30 is typed without a half of
  // the day.
  Locale() = LocaleOf("de_DE");
  Edits("", 0, wwDTEdtDateTime);
  Type("4.7.2004 19:30:00|");
  EXPECT_EQ(picker.Text(), "04.07.2004 19:30:00");
  EXPECT_EQ(picker.DateTime(), day + EncodeTime(19, 30, 0));
}

// A refused text blocks Return but not Tab. It stays visible while the value remains 15 June, and
// the form's check brings the focus back to it until a proper date is typed.
TEST_F(DatePicker, WhatIsNoDateStaysAsItWasTyped) {
  const TDateTime june = EncodeDate(2004, 6, 15);
  int accepted = 0;
  // Return would press this button if the picker let it through, so the count shows whether a
  // misfit was accepted.
  button.SetDefault(true);
  button.OnClick = [&](TObject*) { ++accepted; };
  // The reason is as narrow as the text allows. No February has a 30th, so 2/30/2005 is told 29
  // days without a year, while 2/29/2013 names the year. What cannot be read in the format at all
  // gets the sample, which is the clock's day.
  const struct {
    const char *Format, *Typed, *Reason;
  } cases[] = {{"m/d/yyyy", "13/5/2004", "There is no such month."},
               {"m/d/yyyy", "2/30/2005", "February has only 29 days."},
               {"m/d/yyyy", "2/29/2013", "February 2013 has only 28 days."},
               {"m/d/yyyy", "2015-05-18", "Please write it like 6/11/2025."},
               {"m/d/yyyy", "5/18/20044", "Please write it like 6/11/2025."},
               {"m/d/yyyy", "5/18/202", "The first day here is 12/31/1899."},
               {"m/d/yyyy", "5/18/2021", "The last day here is 12/31/2020."},
               {"m/d/yyyy", "12/2004", "Please write it like 6/11/2025."},
               {"m/d/yyyy", "2/31", "February has only 29 days."},
               {"m/d/yyyy", "6/45", "Please write it like 6/11/2025."},
               {"yyyy-mm-dd", "14/6", "Please write it like 2025-06-11."},
               {"dd/mm/yyyy", "31/04/2004", "April has only 30 days."}};
  // Gives the row with 5/18/2021 a limit to break; the other dates that are meant to fit lie
  // before it.
  picker.SetMaxDate(EncodeDate(2020, 12, 31));
  for (const auto& one : cases) {
    Edits(one.Format, june);
    Type(one.Typed);
    TypeKey(VK_RETURN);
    EXPECT_EQ(ShownHint(), one.Reason) << one.Typed;
    EXPECT_EQ(accepted, 0) << one.Typed;
    TypeKey(VK_TAB);
    EXPECT_TRUE(button.Focused());
    EXPECT_EQ(picker.Text(), one.Typed);
    EXPECT_EQ(picker.Date(), june) << one.Typed;
    // Asking the form moves the focus from the button back to the picker, which the next line
    // relies on.
    EXPECT_FALSE(TextsFit(*form));
    EXPECT_TRUE(picker.Focused());
    // The replacement is written in the format of its row and typed over the refused text.
    Type(picker.FormatValue(EncodeDate(2004, 5, 18)) + "|");
    EXPECT_EQ(picker.Date(), EncodeDate(2004, 5, 18)) << one.Typed;
    EXPECT_TRUE(TextsFit(*form));
  }
}

// The form's check must not mark the whole text. Otherwise the 1 would begin a new date instead of
// completing 202 to 2021.
TEST_F(DatePicker, AfterARefusedOkOneTypesOn) {
  Edits("m/d/yyyy", EncodeDate(2004, 6, 15));
  Type("5/18/202");
  EXPECT_FALSE(TextsFit(*form));
  Type("1");
  EXPECT_EQ(picker.Date(), EncodeDate(2021, 5, 18));
}

TEST_F(DatePicker, StoresNoOtherDateThanTheTypedOne) {
  const TDateTime day = EncodeDate(2004, 6, 15);
  Bind("Day", day);
  const TField& field = table.FieldByName("Day");
  // Each text either is no date, lacks a part or lies before the first day. Post has to fail both
  // while the picker has the focus and after Tab, and the field keeps its old day.
  for (const char* typed : {"2/30/2025", "17/5/2025", "2025-05-18", "5/18/2025555", "5/18/202", "12/2025"}) {
    picker.SetFocus();
    TypeText(typed);
    EXPECT_THROW(table.Post(), EDatabaseError) << typed;
    TypeKey(VK_TAB);
    EXPECT_THROW(table.Post(), EDatabaseError) << typed;
    EXPECT_EQ(picker.Text(), typed);
    EXPECT_EQ(field.AsDateTime(), day) << typed;
    picker.SetFocus();
    // Escape takes the typed text back, which is why the same Post now goes through.
    TypeKey(VK_ESCAPE);
    table.Post();
    EXPECT_EQ(field.AsDateTime(), day) << typed;
  }
}

// The year is asked for in two steps, a menu and then a small dialog. 29 February 2004 becomes the
// 28th, as 2010 is no leap year.
TEST_F(DatePicker, TakesTheYearThatItsCalendarAsksFor) {
  Edits("", EncodeDate(2004, 2, 29));
  picker.CalendarAttributes().PopupYearOptions().SetShowEditYear(true);
  TypeKey(VK_F4);
  const TPoint year = TSeen::Year(*picker.Calendar());
  // Both answers are set up before the click that opens the menu. The last entry is 2009, so 2010
  // can be reached through the first one alone.
  AnswerMenu([](TPopupMenu& menu) {
    EXPECT_EQ(menu.Items()[menu.Items().Count() - 1]->Caption(), "2009");
    ChooseItem(menu, menu.Items()[0]->Caption());
  });
  AnswerModal([](TCustomForm&) { TypeText("2010\r"); });
  Click(*picker.Calendar(), year.X, year.Y);
  Settle();
  EXPECT_EQ(picker.Text(), "2/28/2010");
}

// The first day of the week, the epoch and the minute interval belong to the picker, and the keys
// have to follow them rather than fixed values.
TEST_F(DatePicker, ItsPropertiesRuleTheKeys) {
  picker.CalendarAttributes().SetFirstDayOfWeek(wwdowMonday);
  Edits("dddd d/m", EncodeDate(2004, 7, 4));
  Type("^");
  EXPECT_EQ(picker.Text(), "Monday 28/6") << "Sunday is the week's last day";
  // With this epoch 04 means 1904; without it the same two digits give 2004 in the typing test
  // above.
  picker.SetEpoch(1900);
  Edits("m/d/yyyy", EncodeDate(2004, 7, 4));
  Type("7/4/04|");
  EXPECT_EQ(picker.Text(), "7/4/1904");

  // From 10:07, the first Down drops the 7 minutes and the second goes back 15. It goes round to
  // 10:45 within the hour, as minutes do not carry.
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
  // An interval of 0 steps by 1. The keys go from 10:15 to 10:16, on to the half of the day, and
  // from AM to PM.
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
  // A refused date or limit throws and leaves the value as it was.
  EXPECT_THROW(picker.SetDate(EncodeDate(2025, 1, 1)), EDateTimeError);
  EXPECT_EQ(picker.Date(), EncodeDate(2024, 12, 31));
  EXPECT_THROW(picker.SetMinDate(EncodeDate(2025, 1, 1)), EDateTimeError);
  picker.SetTime(0);
  EXPECT_EQ(picker.Text(), "12/31/2024") << "midnight is no reason to lose the date";
  picker.SetFocus();
  // Right marks the day and Up stays on the 31st. Going round to the 1st would look like a step
  // forward but lead back by a month.
  TypeKey(VK_RIGHT);
  TypeKey(VK_UP);
  EXPECT_EQ(picker.Text(), "12/31/2024") << "no other day of the month follows the last one";
  picker.SetDate(0);
  EXPECT_EQ(picker.Text(), "");
  EXPECT_EQ(picker.Date(), 0);
  picker.SetFocus();
  // Today is past the limit, so the empty field begins at 31 December 2024. The 1 goes into the
  // month and gives 31 January, without waiting for a second digit.
  TypeText("1");
  EXPECT_EQ(picker.Date(), EncodeDate(2024, 1, 31)) << "begins at the last day, and half typed digits count";
}

TEST_F(DatePicker, ClearsCutsPastesAndUndoes) {
  const TDateTime day = EncodeDate(2004, 7, 4);
  for (const char* format : {"", "dddd, mmmm d, yyyy"}) {
    Edits(format, day);
    const std::string text = picker.Text();
    // Marks one part, to show that cutting still takes the whole text and not just the day.
    TypeKey(VK_RIGHT);
    TypeKey('X', Ctrl);
    EXPECT_EQ(picker.Text(), "");
    EXPECT_EQ(ClipboardText(), text) << "all that went away";
    TypeKey('V', Ctrl);
    EXPECT_EQ(picker.Date(), day);
    TypeKey(VK_DELETE);
    EXPECT_EQ(picker.Date(), 0);
    // Undo and Escape are two ways back from Delete, so the field is emptied a second time between
    // them.
    TypeKey('Z', Ctrl);
    EXPECT_EQ(picker.Text(), text);
    TypeKey(VK_DELETE);
    EXPECT_EQ(picker.Date(), 0);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(picker.Date(), day);
  }
  Edits("", day);
  // A pasted text must be a date from end to end or it changes nothing; an empty clipboard text
  // does not clear the field either.
  for (const char* text : {"horse", "13/45/2004", "1/2/2004 and more", ""}) {
    SetClipboardText(text);
    TypeKey('V', Ctrl);
    EXPECT_EQ(picker.Date(), day) << text;
  }
  // Pasting is wider than typing: white space around the date is ignored, and the year may come
  // first although the format begins with the month.
  SetClipboardText("\t2026-05-17 \r\n");
  TypeKey('V', Ctrl);
  EXPECT_EQ(picker.Date(), EncodeDate(2026, 5, 17)) << "from a spreadsheet";
  Type("13/5/2004");
  TypeKey('X', Ctrl);
  EXPECT_EQ(picker.Text(), "");
  EXPECT_EQ(ClipboardText(), "13/5/2004") << "also what is no date";
  Type("12/2004");
  TypeKey('X', Ctrl);
  EXPECT_EQ(ClipboardText(), "12/2004") << "not the 20th that it shows on the way";
  Edits("", day);
  // Another date lies in the clipboard beforehand, so a copy that did nothing would be noticed.
  SetClipboardText("Jan 2, 03");
  TypeKey('C', Ctrl);
  EXPECT_EQ(ClipboardText(), "7/4/2004") << "also while one part is marked";
}

// SetDate on a focused picker also moves the point that Escape returns to, from 4 July to 5
// August. Else Escape would undo what the program did and not just the 3.
TEST_F(DatePicker, EscapeComesBackToWhatTheProgramSet) {
  Edits("", EncodeDate(2004, 7, 4));
  picker.SetDate(EncodeDate(2004, 8, 5));
  Type("3");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 8, 5));
}

// SetText is read like an entry: what is no date is ignored and the old text comes back, while an
// empty text clears the value.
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
  // Entering is no change yet; the table starts to edit with the first typed character.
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
  // Over an empty field the 5 would already make a date. Escape has to bring back the empty state,
  // not some date to start from.
  Type("5");
  TypeKey(VK_ESCAPE);
  EXPECT_TRUE(button.CanFocus());
  button.SetFocus();
  EXPECT_TRUE(field.IsNull());

  field.SetRequired(true);
  picker.SetFocus();
  Type("5/6/2024");
  // Shift+Home marks the whole text, so Delete asks for an empty value. The field is required by
  // now, hence the date stays.
  TypeKey(VK_HOME, Shift);
  TypeKey(VK_DELETE);
  EXPECT_EQ(picker.Text(), "05/06/2024");
  // The picker still has the focus here, so Post must fetch the typed date from it. There is no
  // time to keep, as the field was empty before.
  table.Post();
  EXPECT_EQ(field.AsDateTime(), EncodeDate(2024, 5, 6)) << "also when the record is posted first";
}

// Midnight is stored as 0, the same number that stands for no date, so an empty time has to be
// told by IsNull and by the empty text.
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
  // Tries typing, stepping, deleting, cutting and opening the calendar in turn. It ends on the
  // button so that the second call enters the picker anew.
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
  // The field could be written now, but the source no longer starts an edit by itself, which has
  // to stop the keys just the same.
  source.SetAutoEdit(false);
  try_all();
  source.SetAutoEdit(true);
  // Without a field behind it the picker shows nothing and takes no digit.
  picker.SetDataField("Missing");
  picker.SetFocus();
  Type("1");
  EXPECT_EQ(picker.Text(), "");
}

// The field's handler refuses while the focus is on its way to the button. The error must reach
// the caller and the picker keep both the focus and the typed month, until Escape takes it back
// and sets the focus free.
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
  // The point lies just behind the first digit of the day, at half the height of the picker, so
  // the whole 04 must be marked and not just a place for the caret.
  Click(picker, TextWidth(picker.Font(), "07/0") + 6, 13);
  EXPECT_EQ(picker.SelText(), "04");
  TypeText("5");
  EXPECT_EQ(picker.Text(), "07/05/2004");
  DoubleClick(picker);
  EXPECT_EQ(picker.SelText(), "07/05/2004");
}

// The second press of a double click must not close what the first one opened; a later click on
// the arrow does.
TEST_F(DatePicker, ADoubleClickOnTheArrowOpensTheCalendar) {
  Click(picker, picker.Width() - 8, 13);
  ClickMouse();
  EXPECT_TRUE(picker.IsDroppedDown());
  Click(picker, picker.Width() - 8, 13);
  EXPECT_FALSE(picker.IsDroppedDown());
}

// The picker follows the calendar while it is still open. Escape gives back the old moment, Return
// keeps the new one, and the time of 8:00 stays in both cases.
TEST_F(DatePicker, TheCalendarChangesTheDateAtOnce) {
  const TDateTime before = EncodeDate(2004, 1, 31) + EncodeTime(8, 0, 0);
  Edits("", before, wwDTEdtDateTime);
  TypeKey(VK_DOWN, Alt);
  ASSERT_TRUE(picker.IsDroppedDown());
  EXPECT_TRUE(picker.Focused());
  // One month on from the 31st there is no such day, so the date stops at 29 February.
  TypeKey(VK_NEXT);
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 2, 29));
  TypeKey(VK_ESCAPE);
  EXPECT_FALSE(picker.IsDroppedDown());
  EXPECT_EQ(picker.DateTime(), before);

  TypeKey(VK_F4);
  TypeKey(VK_RIGHT);
  TypeKey(VK_RETURN);
  EXPECT_EQ(picker.DateTime(), EncodeDate(2004, 2, 1) + EncodeTime(8, 0, 0));
  // What the calendar changed can be undone like typing, and this also sets the date back to 31
  // January for the clicks that follow.
  TypeKey('Z', Ctrl);
  EXPECT_EQ(picker.DateTime(), before);

  Click(picker, picker.Width() - 10, 13);
  ASSERT_TRUE(picker.IsDroppedDown());
  const TPoint at = TSeen::Day(*picker.Calendar(), 14);
  Click(*picker.Calendar(), at.X, at.Y);
  EXPECT_FALSE(picker.IsDroppedDown());
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 1, 14));

  TypeKey(VK_F4);
  EXPECT_EQ(picker.SelLength(), 0) << "the day is marked in the calendar";
  // A click between two days closes the calendar but must not choose a neighbour of the gap.
  const TPoint gap = TSeen::Gap(*picker.Calendar());
  Click(*picker.Calendar(), gap.X, gap.Y);
  EXPECT_FALSE(picker.IsDroppedDown()) << "between the days";
  EXPECT_EQ(picker.Date(), EncodeDate(2004, 1, 14));

  TypeKey(VK_F4);
  Click(button);
  EXPECT_FALSE(picker.IsDroppedDown()) << "pressed elsewhere";
  // The calendar is released after the click has been handled, so the pointer is asked for once
  // things have settled.
  Settle();
  EXPECT_EQ(picker.Calendar(), nullptr) << "gone with the focus";
}

TEST_F(DatePicker, TheCalendarOpensOnDaysBefore1900) {
  const TDateTime day = JoinDateTime(EncodeDate(1870, 3, 1), EncodeTime(8, 0, 0));
  // The first day is 12/31/1899 unless it is set, so the limit has to move before 1870 can be
  // shown.
  picker.SetMinDate(EncodeDate(1850, 1, 1));
  Edits("", day, wwDTEdtDateTime);
  TypeKey(VK_F4);
  EXPECT_EQ(picker.Calendar()->Date(), day);
  // One day back is 28 February, one month back 28 January, and Return takes it with the time
  // unchanged.
  TypeKey(VK_LEFT);
  TypeKey(VK_PRIOR);
  TypeKey(VK_RETURN);
  EXPECT_EQ(picker.DateTime(), JoinDateTime(EncodeDate(1870, 1, 28), EncodeTime(8, 0, 0)));
}

// The calendar cannot show 12/2004 and opens on the last proper date. Escape must not turn that
// into the value: the typed text returns, marked as a whole, and still counts as a misfit.
TEST_F(DatePicker, WhatIsNoDateComesBackFromTheCalendar) {
  Edits("", EncodeDate(2004, 7, 4));
  Type("12/2004");
  TypeKey(VK_F4);
  EXPECT_EQ(picker.Text(), "7/4/2004");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(Shown(), "{12/2004}");
  EXPECT_FALSE(TextsFit(*form));
}

// As an open list does.
TEST_F(DatePicker, AButtonThatGoesOnTakesTheDayAlong) {
  // Alt+N closes the calendar and keeps the 18th before the button moves on. The empty text
  // belongs to the second record, and going back to the first shows that the day was stored there.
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
  // The form is deleted through Post, after the click that closes the calendar has been handled,
  // and not from within the handler.
  picker.OnCloseUp = [this](TObject*) { Post(form.get(), [this] { form.reset(); }); };
  picker.DropDown();
  Click(button);
  Settle();
  EXPECT_EQ(form, nullptr);
  // The fixture's picker and button went with the old form, so from here on the references to them
  // must not be used.
  form.reset(new TForm(nullptr));
  auto& other = *new TwwDBDateTimePicker(form.get());
  other.SetParent(form.get());
  form->Show();
  other.SetFocus();
  other.DropDown();
  EXPECT_TRUE(other.IsDroppedDown());
  // The other way round: the form goes while its calendar is still open, and what was left waiting
  // runs afterwards.
  form.reset();
  Settle();
}

TEST_F(DatePicker, AnEmptyPickerOpensWithinItsLimits) {
  // An empty picker opens on today, or on the nearest day that the limits allow. The date counts
  // as a change at once, and closing without keeping it leaves the field empty again.
  struct {
    TDateTime Min, Max, First;
  } cases[] = {{0, 0, EncodeDate(2025, 6, 11)},
               {EncodeDate(2026, 1, 2), 0, EncodeDate(2026, 1, 2)},
               {0, EncodeDate(2020, 3, 4), EncodeDate(2020, 3, 4)}};
  for (const auto& one : cases) {
    Edits("", 0);
    // The lower limit is cleared first, because the 2026 of the second row would lie above the
    // 2020 of the third and crossing limits throw.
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
  // With this set, the time of the clock is filled in along with the day, so the value is 9:15 and
  // not midnight.
  picker.SetAutoFillDateAndTime(true);
  Edits("m/d/yyyy h:nn", 0, wwDTEdtDateTime);
  picker.DropDown();
  EXPECT_EQ(picker.DateTime(), clock.Now());
}

}  // namespace
