// A form with every control for one record: filled in by hand, and by random people.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "controls/edit/check_box.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/radio_group.h"
#include "controls/edit/spin_edit.h"
#include "controls/grid/data_grid.h"
#include "controls/services/date_text.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"

namespace {

struct TOneDay : TTestClock {  // always the same one: half typed dates begin with it
  // Stays the same however far Advance moves the clock.
  TDateTime Now() const override { return EncodeDate(2025, 6, 11) + EncodeTime(9, 15, 0); }
};

// The parameter is the locale's name. The clock stands before the form, so it is there before the
// first control and until the last one is gone. The datasets, the source and the controls belong
// to the form; fields only points at them, in the order in which Add made them, and the tests rely
// on that order for their indexes.
struct RecordForm : testing::TestWithParam<const char*> {
  TOneDay clock;
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet &table = *new TMemoryDataSet(form.get()), &horses = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  std::vector<TWinControl*> fields;
  int left = 10, top = 5;

  RecordForm() {
    // Has to come before controls and texts are made, as dates and decimal signs depend on it. The
    // destructor puts the default back for the tests that follow.
    Locale() = LocaleOf(GetParam());
    TakeErrors();
    form->SetBounds(0, 0, 700, 500);
    // AddRecord in the random test gives its values in this order, so a new field needs a value
    // there too.
    for (const TFieldDef& def : std::initializer_list<TFieldDef>{{"Day", ftDate},
                                                                 {"Moment", ftDateTime},
                                                                 {"Hour", ftTime},
                                                                 {"Place", ftSmallint},
                                                                 {"Points", ftFloat},
                                                                 {"Secret", ftBoolean},
                                                                 {"Side", ftString, 10},
                                                                 {"Name", ftString, 12},
                                                                 {"Money", ftCurrency},
                                                                 {"Story", ftMemo},
                                                                 {"Size", ftString, 4},
                                                                 {"Paid", ftBoolean},
                                                                 {"Hand", ftString, 8},
                                                                 {"Horse", ftInteger},
                                                                 {"Second", ftInteger}})
      table.FieldDefs().Add(def);
    source.SetDataSet(&table);
    horses.FieldDefs().Add({"Num", ftInteger});
    horses.FieldDefs().Add({"Horse", ftString, 20});
    // Numbers run from 1 in the order of the names: Clover is 2, Moonlight 4.
    int number = 0;
    for (const char* name : {"Biscuit", "Clover", "Domino", "Moonlight", "Star", "Starlight", "Thunder"})
      horses.AddRecord({++number, name});
    horses.Open();
  }
  ~RecordForm() override { Locale() = TLocale(); }

  template <class T>
  T& Add(const char* field, int height = 26) {
    // Controls go down a column until one would pass 450, then start again 220 further right. With
    // the usual height of 26 the fourteenth ends at 421 and the next would end at 451, so it opens
    // the second column. The strip below 450 stays free for the button of the random test.
    T& control = *new T(form.get());
    if (top + height > 450) left += 220, top = 5;
    control.SetParent(form.get());
    control.SetBounds(left, top, 200, height);
    top += height + 4;
    control.SetDataSource(&source);
    control.SetDataField(field);
    fields.push_back(&control);
    return control;
  }

  TwwDBSpinEdit& AddSpin(const char* field, double min, double max, double increment) {
    auto& spin = Add<TwwDBSpinEdit>(field);
    spin.SetMinValue(min);
    spin.SetMaxValue(max);
    spin.SetIncrement(increment);
    return spin;
  }

  TwwRadioGroup& AddSide() {
    auto& side = Add<TwwRadioGroup>("Side", 70);
    for (const char* item : {"Left", "Centre", "Right"}) side.Items().Add(item);
    return side;
  }

  TwwDBComboBox& AddCombo(const char* field, std::initializer_list<const char*> items) {
    auto& combo = Add<TwwDBComboBox>(field);
    for (const char* item : items) combo.Items().Add(item);
    return combo;
  }

  // The record gets Num, while the list shows the column Horse: choosing Moonlight stores 4.
  template <class T>
  T& AddLookup(const char* field, int height = 26) {
    T& control = Add<T>(field, height);
    control.SetUseTFields(false);
    control.Selected().Add("Horse\t18\tHorse");
    control.SetLookupTable(&horses);
    control.SetLookupField("Num");
    return control;
  }

  // Called first, this fills fields[0] to fields[7] in this order: Name, Money, Story, Size, Paid,
  // Hand, Horse, Second. The keyboard and mouse test counts on it.
  void AddTexts() {
    Add<TwwDBEdit>("Name");
    Add<TwwDBEdit>("Money").Picture().SetPictureMask("*#[.[#][#]]");
    Add<TwwDBEdit>("Story", 60).SetWantReturns(true);
    AddCombo("Size", {"10", "12", "14"});
    // With MapList the part before the tab shows and the part behind it is stored.
    AddCombo("Paid", {"No\tFalse", "Yes\tTrue"}).SetMapList(true);
    AddCombo("Hand", {"Left", "Centre", "Right"}).SetStyle(csDropDownList);
    auto& horse = AddLookup<TwwDBLookupCombo>("Horse");
    horse.SetStyle(csDropDownList);
    horse.SetAutoDropDown(true);
    AddLookup<TwwDBLookupList>("Second", 80);
  }

  // Puts the current record into one string, so that two records can be compared at once. Hour is
  // left out; no control of the comparing test is bound to it.
  std::string Record() {
    std::string record;
    for (const TField* field : table.Fields())
      if (field->FieldName() != "Hour") record += field->FieldName() + "=" + field->AsString() + " ";
    return record;
  }
};
// Each TEST_P runs once for every locale, and the locale's name ends the test's name.
INSTANTIATE_TEST_SUITE_P(Locales, RecordForm, testing::Values("en_US", "en_GB", "de_DE", "fr_FR"),
                         [](const auto& one) { return std::string(one.param); });

// HitAt is protected, so its address may only be taken through a derived class. The pointer still
// has the type of a member of TwwPopupCalendar and therefore works on any calendar; no TDays is
// ever made.
struct TDays : TwwPopupCalendar {  // only to reach HitAt
  static void ClickPart(TwwPopupCalendar& calendar, TCalendarPart part, int day = 0) {
    // Probes a grid of points 4 pixels apart and clicks the first that lies on the wanted part, so
    // no layout of the calendar has to be known here.
    for (int y = 2; y < calendar.ClientHeight(); y += 4)
      for (int x = 2; x < calendar.ClientWidth(); x += 4) {
        const TCalendarHit hit = (calendar.*&TDays::HitAt)({x, y});
        // Day 0 takes any hit on the part. For a given day the month must be the calendar's own
        // one, which passes over days of the neighbouring months with the same number.
        if (hit.Part != part || (day && (hit.Day != day || hit.Month != DecodeDate(calendar.Date()).Month))) continue;
        // Leaves at once, since the click may turn the month or close the calendar. The colons
        // pick the test helper and not a member of the calendar.
        return ::Click(calendar, x, y);
      }
    ADD_FAILURE() << "no such day";
  }
};

// What hangs open below a field.
TWinControl* OpenList(TWinControl* control) {
  // A null control gives null here too, so the form's active control can be passed in unchecked.
  const auto* cell = dynamic_cast<TwwCellControl*>(control);
  if (!cell || !cell->IsDroppedDown()) return nullptr;
  for (TComponent* one : control->Components())
    if (dynamic_cast<TwwPopupCalendar*>(one) || dynamic_cast<TwwPopupListbox*>(one) || dynamic_cast<TwwPopupGrid*>(one))
      return static_cast<TWinControl*>(one);
  return nullptr;
}

// Fills one record by keys and a second by mouse, then expects both to read the same. The single
// values are checked as well, since two records that are wrong in the same way would still be
// equal.
TEST_P(RecordForm, KeyboardAndMouseLeaveTheSameRecord) {
  AddTexts();
  auto& day = Add<TwwDBDateTimePicker>("Day");
  auto& moment = Add<TwwDBDateTimePicker>("Moment");
  auto& place = AddSpin("Place", 0, 8, 1);
  auto& points = AddSpin("Points", 0.5, 99.5, 0.5);
  auto& secret = Add<TwwCheckBox>("Secret");
  auto& side = AddSide();
  table.Open();
  form->Show();

  // One month after the clock's 11 June 2025, so the mouse gets there with one click on cpNext and
  // one on the day.
  const TDateTime next_month = EncodeDate(2025, 7, 14);
  // Typed and pasted text needs the locale's decimal sign: 12,5 in German.
  const std::string money = FloatToStr(12.5);
  table.Append();
  fields[0]->SetFocus();
  // One text for each of fields[0] to fields[6]. The beginnings are enough for the lists: "y"
  // finds Yes, "r" Right and "mo" Moonlight.
  for (const std::string& text : std::vector<std::string>{"Star", money, "Won", "12", "y", "r", "mo"}) {
    TypeText(text);
    TypeKey(VK_TAB);
  }
  EXPECT_TRUE(fields[7]->Focused());
  // Home goes to Biscuit, Down to Clover, which is number 2.
  TypeKey(VK_HOME);
  TypeKey(VK_DOWN);
  TypeKey(VK_TAB);
  EXPECT_TRUE(day.Focused());
  // The same date for Day and then for Moment.
  for (int i = 0; i < 2; ++i) {
    TypeText(DateToStr(next_month));
    TypeKey(VK_TAB);
  }
  TypeText("3");
  TypeKey(VK_TAB);
  TypeText(FloatToStr(1.5));
  TypeKey(VK_TAB);
  TypeKey(VK_SPACE);
  TypeKey(VK_TAB);
  // Tab came to the first button as none was chosen. Down only moves the focus; the blank chooses
  // Centre.
  TypeKey(VK_DOWN);
  TypeKey(VK_SPACE);
  // Goes back out of the whole group, and by leaving it hands the choice to the field before Post.
  TypeKey(VK_TAB, {ssShift});
  EXPECT_TRUE(secret.Focused());
  table.Post();
  const std::string by_keys = Record();

  table.Append();
  int field = 0;
  for (const std::string& text : std::vector<std::string>{"Star", money, "Won"}) {
    SetClipboardText(text);
    // The choice is set up before the right click that opens the menu.
    ChooseFromMenu("Paste");
    RightClick(*fields[static_cast<std::size_t>(field++)]);
    Settle();
  }
  // Rows from 0 for Size, Paid, Hand and Horse: "12", Yes, Right and Moonlight, the same as by
  // keys.
  for (const int row : {1, 1, 2, 3}) {
    TWinControl& combo = *fields[static_cast<std::size_t>(field++)];
    Click(combo, combo.Width() - 10, 13);
    TWinControl* list = OpenList(&combo);
    ASSERT_NE(list, nullptr) << field;
    auto* grid = dynamic_cast<TwwPopupGrid*>(list);
    // Both kinds of list open below a combo, and each has its own row height; 5 pixels more land
    // inside the row.
    const int height = grid ? grid->DefaultRowHeight() : dynamic_cast<TwwPopupListbox&>(*list).ItemHeight();
    Click(*list, 20, row * height + 5);
  }
  auto& second = dynamic_cast<TwwDBLookupList&>(*fields[7]);
  Click(second, 20, second.DefaultRowHeight() + 5);
  for (TwwDBDateTimePicker* picker : {&day, &moment}) {
    Click(*picker, picker->Width() - 10, 13);
    ASSERT_TRUE(picker->IsDroppedDown());
    // Turns June into July. It has to come first, as ClickPart looks for the 14th in the month of
    // the calendar's date.
    TDays::ClickPart(*picker->Calendar(), cpNext);
    TDays::ClickPart(*picker->Calendar(), cpDay, 14);
    EXPECT_FALSE(picker->IsDroppedDown());
  }
  // Three steps of 1 from the minimum 0 make 3; below, two steps of 0.5 from the minimum 0.5 make
  // 1.5.
  for (int i = 0; i < 3; ++i) Click(place, place.Width() - 9, 6);
  for (int i = 0; i < 2; ++i) Click(points, points.Width() - 9, 6);
  Click(secret);
  Click(*side.Buttons()[1]);
  // The focus is still in the group, so Post itself has to fetch the last choice.
  table.Post();
  EXPECT_EQ(Record(), by_keys);
  EXPECT_EQ(table.FieldByName("Day").AsDateTime(), next_month);
  // Midnight: the clock's 9:15 must not get into a date that was only picked by its day.
  EXPECT_EQ(table.FieldByName("Moment").AsDateTime(), next_month);
  EXPECT_EQ(table.FieldByName("Place").AsInteger(), 3);
  EXPECT_EQ(table.FieldByName("Points").AsFloat(), 1.5);
  EXPECT_TRUE(table.FieldByName("Secret").AsBoolean());
  EXPECT_EQ(table.FieldByName("Side").AsString(), "Centre");
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 12.5);
  EXPECT_TRUE(table.FieldByName("Paid").AsBoolean());
  EXPECT_EQ(table.FieldByName("Hand").AsString(), "Right");
  EXPECT_EQ(table.FieldByName("Horse").AsInteger(), 4);
  EXPECT_EQ(table.FieldByName("Second").AsInteger(), 2);
  EXPECT_TRUE(TakeErrors().empty());
}

// What the control says about its field.
std::string Shown(TWinControl& control) {
  // Buttons must go first: the cast to a reference in the last line throws for whatever is neither
  // caught above it nor a radio group.
  if (dynamic_cast<TButton*>(&control)) return "";
  if (auto* list = dynamic_cast<TwwDBLookupList*>(&control)) return list->GetLookupValue();
  // Money may stand there in more than one format, so it is compared as a plain number. Empty
  // text, or text that is no number, comes back as it is.
  if (auto* money = dynamic_cast<TwwDBEdit*>(&control); money && money->DataField() == "Money") {
    const auto value = TextToNumber(money->Text());
    if (value && !money->Text().empty()) return FloatToStr(*value);
  }
  if (auto* edit = dynamic_cast<TCustomEdit*>(&control)) return edit->Text();
  if (auto* box = dynamic_cast<TwwCheckBox*>(&control)) return std::to_string(box->State());
  return std::to_string(dynamic_cast<TwwRadioGroup&>(control).ItemIndex());
}

// The same with half typed digits, as it has to stand there when the control is left.
std::string Meant(TWinControl& control) {
  // Has to be called before the control is left. It works out the text from the control's own
  // value, and Shown after leaving must give the same.
  if (auto* picker = dynamic_cast<TwwDBDateTimePicker*>(&control))
    return picker->Text().empty() ? "" : picker->FormatValue(picker->DateTime());
  // Adding 0.0 turns a negative zero into a positive one and leaves other numbers alone, so "-0"
  // is expected to end as "0".
  if (auto* spin = dynamic_cast<TwwDBSpinEdit*>(&control))
    return spin->Text().empty() ? "" : FloatToStr(spin->CheckValue(spin->Value()) + 0.0);  // not -0
  // This changes the control, so whoever wants the state before must call Shown first.
  if (auto* combo = dynamic_cast<TwwDBCustomCombo*>(&control)) combo->CloseUp(true);       // as leaving does
  return Shown(control);
}

// And what it ought to.
std::string Expected(TWinControl& control) {
  // Reads the field and not the control, in the same form that Shown gives for each kind of
  // control, so the two strings can be compared directly.
  if (auto* picker = dynamic_cast<TwwDBDateTimePicker*>(&control))
    return picker->Field()->IsNull() ? "" : picker->FormatValue(picker->Field()->AsDateTime());
  if (auto* spin = dynamic_cast<TwwDBSpinEdit*>(&control)) return spin->Field()->DisplayText();
  if (auto* box = dynamic_cast<TwwCheckBox*>(&control)) return std::to_string(box->GetDisplayState());
  if (auto* list = dynamic_cast<TwwDBLookupList*>(&control))
    return list->DataSource()->DataSet()->FieldByName(list->DataField()).AsString();
  if (auto* edit = dynamic_cast<TwwDBCustomEdit*>(&control)) {
    const TField& field = *edit->Field();
    std::string text;
    // A mapped combo shows the other half of its item: Yes for a stored True.
    if (edit->GetMappedDisplayText(field.AsString(), text)) return text;
    // Shown reduces Money to a plain number, so the field's plain text is its counterpart and not
    // the formatted one.
    return field.DataType() == ftMemo || field.DataType() == ftCurrency ? field.AsString() : field.DisplayText();
  }
  auto& group = dynamic_cast<TwwRadioGroup&>(control);
  // The first button with the field's value counts; without one it is -1, as ItemIndex has it.
  for (int i = 0; i < group.Items().Count(); ++i)
    if (group.GetButtonValue(i) == group.Field()->AsString()) return std::to_string(i);
  return "-1";
}

// Throws keys, text, clicks and wheel turns at the form. After every tenth step the focus goes to
// a plain button, which makes the field in use take or refuse its input, and then every control
// must show what its field holds. Several controls share Day and Moment, so a change in one has to
// reach the other as well.
TEST_P(RecordForm, RandomKeysAndClicksNeverPartFieldAndControl) {
  Add<TwwDBDateTimePicker>("Day");
  Add<TwwDBDateTimePicker>("Day").SetDisplayFormat("dddddd");
  Add<TwwDBDateTimePicker>("Moment");
  Add<TwwDBDateTimePicker>("Moment").SetDisplayFormat("d mmm yy h:nn am/pm");
  Add<TwwDBDateTimePicker>("Hour");
  AddSpin("Place", 0, 8, 1);
  AddSpin("Points", 0.5, 99.5, 0.5);
  Add<TwwCheckBox>("Secret");
  AddSide();
  AddTexts();
  // Only the first of the two pickers for Day gets a limit. The cast holds because that picker was
  // added first.
  static_cast<TwwDBDateTimePicker*>(fields[0])->SetMinDate(EncodeDate(1960, 2, 29));
  auto& button = *new TButton(form.get());
  button.SetParent(form.get());
  button.SetBounds(10, 460, 60, 25);
  // Four records within the limits of the controls: Place goes from 0 to 3, Points from 0.5 to
  // 3.5, and the horses from 1 to 5 all exist.
  for (int i = 0; i < 4; ++i)
    table.AddRecord({TVariant::OfDate(38000 + i), TVariant::OfDate(38000.25 * i), TVariant::OfDate(0.3 * i), i, 0.5 + i,
                     i % 2 == 0, "Right", "Star", 12.5, "Story", "12", true, "Left", i + 1, i + 2});
  table.Open();
  form->Show();

  // The fixed seed gives the same row of numbers in each run, so a step named in a failure can be
  // reached again.
  std::mt19937 random{20040229};
  auto dice = [&](int sides) { return static_cast<int>(random() % static_cast<unsigned>(sides)); };
  static constexpr int keys[] = {VK_BACK, VK_DELETE, VK_LEFT, VK_RIGHT, VK_UP,     VK_DOWN,   VK_HOME,  VK_END,
                                 VK_TAB,  VK_F4,     VK_F2,   VK_PRIOR, VK_ESCAPE, VK_RETURN, VK_SPACE, VK_INSERT};
  // The digits 0 to 3 stand twice and so come up twice as often as the others.
  static constexpr char text[] = "00112233456789.,/:- +aApPmMjJ\xE4";
  int typed = 0, refused = 0;
  for (int step = 1; step <= 12000; ++step) {
    // Of ten steps three are keys, one a Ctrl shortcut, one mouse or wheel, one a click into an
    // open list, and four a typed character.
    switch (dice(10)) {
      case 0:
      case 1:
      case 2:
        // Five of six keys come plain; the rest are shared evenly by Shift and Alt, a twelfth
        // each.
        TypeKey(keys[dice(std::size(keys))], dice(6)   ? TShiftState{}
                                             : dice(2) ? TShiftState{ssShift}
                                                       : TShiftState{ssAlt});
        break;
      case 3: TypeKey("ACVXZ" [dice(5)], { ssCtrl }); break;
      case 4: {
        TWinControl& any = *fields[static_cast<std::size_t>(dice(static_cast<int>(fields.size())))];
        if (dynamic_cast<TwwPopupCalendar*>(OpenList(form->ActiveControl()))) Click(button);  // its title is no field
        // Two of three times a click somewhere in the field, otherwise a turn of the wheel by -1,
        // 0 or 1.
        dice(3) ? Click(any, dice(200), dice(any.Height())) : TurnWheel(dice(3) - 1);
        break;
      }
      case 5:
        if (TWinControl* list = OpenList(form->ActiveControl())) {
          const int title = dynamic_cast<TwwPopupCalendar*>(list) ? 50 : 0;  // its menus wait for an answer
          Click(*list, dice(list->Width()), title + dice(list->Height() - title));
        }
        break;
      // The 1 taken off is the string's closing zero.
      default: TypeText(std::string(1, text[dice(sizeof text - 1)]));
    }
    clock.Advance(dice(300));
    // Nine steps pile up unchecked, so half finished input meets the next key or click. That makes
    // 1200 checks in all.
    if (step % 10) continue;
    Settle();

    TWinControl* active = form->ActiveControl();
    // Inside a radio group the focus is on one of its buttons; the field to look at is the parent.
    auto* group = active ? dynamic_cast<TwwRadioGroup*>(active->Parent()) : nullptr;
    TWinControl* field = group ? group : active;
    // The order matters: Meant may close a list and change the text that before is to keep for the
    // message.
    const std::string before = field ? Shown(*field) : "", meant = !field || field == &button ? "" : Meant(*field);
    const auto* value = dynamic_cast<TValueField*>(field);
    // Input that does not fit has no settled result, so the comparison after leaving is skipped
    // for it.
    const bool fits = !value || value->WhyMisfit().empty();
    Click(button);
    // The field kept the focus because it refused its input. Escape gives the old value back, and
    // the second click must get out.
    if (!button.Focused()) {
      ++refused;
      TypeKey(VK_ESCAPE);
      Click(button);
    } else if (field && field != &button && fits) {
      ASSERT_EQ(Shown(*field), meant) << "step " << step << " from '" << before << "' in " << field->ClassName();
    }
    for (const std::string& error : TakeErrors()) {
      if (error.find("is not in the list") != std::string::npos || error.starts_with("Invalid input")) continue;
      // The only other reason to say no: a sign or a point without a digit.
      ASSERT_NE(error.find("is not a valid value"), std::string::npos) << "step " << step << " " << error;
      // So "-" alone may be refused in this way, but nothing that has a digit in it.
      ASSERT_EQ(error.find_first_of("0123456789"), std::string::npos) << "step " << step << " " << error;
    }
    // A field can be left and still hold text that does not fit; Escape is typed until none does,
    // and each time counts as a refusal.
    for (; !TextsFit(*form); ++refused) TypeKey(VK_ESCAPE);
    button.SetFocus();
    for (TWinControl* one : fields)
      ASSERT_EQ(Shown(*one), Expected(*one)) << "step " << step << " after '" << before << "' in " << one->ClassName();
    // Counts the checks that found the record being edited, to show at the end that the input
    // really arrived.
    typed += table.State() == dsEdit;
    // Two of three times the edit stays open, so later steps build on a record not yet posted.
    if (table.State() != dsBrowse && !dice(3)) table.Post();
    if (!dice(10)) table.MoveBy(dice(3) - 1);
    fields[static_cast<std::size_t>(dice(static_cast<int>(fields.size())))]->SetFocus();
  }
  // Guards against a run that passes because hardly anything was typed or refused.
  EXPECT_GT(typed, 100);
  EXPECT_GT(refused, 3);
}

// Over the cells of a grid.
TEST(RecordGrid, DatesAndChoicesWriteTheirRecords) {
  // Dates below are written month first, as in the default locale that RecordForm restores when it
  // is done.
  TFixedClock clock(EncodeDate(2025, 6, 11));
  TOwned<TForm> form(new TForm(nullptr));
  auto& table = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  auto& grid = *new TwwDBGrid(form.get());
  auto& box = *new TwwCheckBox(form.get());
  auto& spin = *new TwwDBSpinEdit(form.get());
  form->SetBounds(0, 0, 500, 300);
  for (TWinControl* control : std::initializer_list<TWinControl*>{&grid, &box, &spin}) control->SetParent(form.get());
  grid.SetBounds(10, 10, 400, 200);
  table.FieldDefs().Add({"Day", ftDate});
  table.FieldDefs().Add({"Secret", ftBoolean});
  table.FieldDefs().Add({"Place", ftSmallint});
  for (int i = 0; i < 3; ++i) table.AddRecord({TVariant::OfDate(EncodeDate(2004, 7, 4 + i)), false, i});
  source.SetDataSet(&table);
  // ControlType finds the editors by these names, which is why they are set before its lines are
  // added.
  box.SetName("Box");
  spin.SetName("Spin");
  grid.ControlType().Add("Secret;CustomEdit;Box;F");
  grid.ControlType().Add("Place;CustomEdit;Spin;F");
  grid.SetDataSource(&source);
  table.Open();
  form->Show();
  TakeErrors();
  auto key = [](int which, TShiftState shift = {}) {
    TypeKey(which, shift);
    Settle();
  };

  grid.SetFocus();
  Settle();
  // The key opens the cell's picker and replaces the month of 7/4/2004; day and year stay.
  TypeText("8");
  Settle();
  auto* picker = dynamic_cast<TwwDBDateTimePicker*>(form->ActiveControl());
  ASSERT_NE(picker, nullptr);
  EXPECT_EQ(picker->Text(), "8/4/2004");
  key(VK_LEFT);
  // From 8 the month goes to 9, back to 8 and to 9 again.
  TypeText("+-+");
  EXPECT_EQ(picker->Text(), "9/4/2004");
  Click(*picker, 12, 8);
  key(VK_DOWN);
  EXPECT_EQ(table.RecNo(), 2) << "also when a part is marked";
  key(VK_UP);
  EXPECT_EQ(table.FieldByName("Day").AsDateTime(), EncodeDate(2004, 9, 4));
  // Each date is typed twice, once finished by Return and once only by leaving the row.
  for (const bool enter : {false, true}) {
    for (const char* typed : {"7/4/1971", "7/4/71", "12/1"}) {
      TypeText(typed);
      if (enter) key(VK_RETURN);
      key(VK_DOWN);
      EXPECT_EQ(table.RecNo(), 2) << typed << ": the date is done";
      key(VK_UP);
      // "12/1" has no year and takes 1971 from the date already in the cell, not 2025 from the
      // clock.
      const TDateTime meant = typed[0] == '7' ? EncodeDate(1971, 7, 4) : EncodeDate(1971, 12, 1);
      EXPECT_EQ(table.FieldByName("Day").AsDateTime(), meant) << typed;
    }
  }
  key(VK_TAB);
  EXPECT_EQ(grid.GetCurrentField()->FieldName(), "Secret");
  Click(box, box.Width() - 2, 4);
  Settle();
  EXPECT_FALSE(box.Checked()) << "only the box itself";
  Click(box, 8, box.Height() / 2);
  Settle();
  EXPECT_TRUE(box.Checked());
  key(VK_TAB);
  TypeText("5");
  Settle();
  // Alt makes the arrow step the number, here from 5 to 6; without it the arrow changes the row.
  key(VK_UP, {ssAlt});
  EXPECT_EQ(spin.Text(), "6");
  spin.SelectAll();
  TypeText("25");
  for (int step = 0; step < 2; ++step) key(VK_UP, {ssAlt});
  EXPECT_EQ(spin.Text(), "27");
  Click(spin, spin.Width() - 9, 6);
  EXPECT_EQ(spin.Text(), "28");
  spin.SelectAll();
  TypeText("12");
  key(VK_RETURN);
  key(VK_DOWN);
  EXPECT_EQ(table.RecNo(), 2) << "the number is done";
  // Back to the first record, where the box and the number were entered.
  table.Prior();
  EXPECT_TRUE(table.FieldByName("Secret").AsBoolean());
  EXPECT_EQ(table.FieldByName("Place").AsInteger(), 12);
  grid.SetOptions(grid.Options() + TwwDBGridOptions{dgAlwaysShowEditor});
  Settle();
  key(VK_DOWN);
  // The second record holds 1, so "14" or "41" would mean that the new digit was added to the old
  // number.
  TypeText("4");
  EXPECT_EQ(spin.Text(), "4") << "a new number in the next row";
  EXPECT_TRUE(TakeErrors().empty());
}

}  // namespace
