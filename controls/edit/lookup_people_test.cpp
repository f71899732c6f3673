// People at a form of lookup combos: by keys, with the mouse, at random, and with very long lists.
#include <gtest/gtest.h>

#include <random>

#include "controls/edit/lookup_combo.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"

namespace {

// Each test gets a table of names, a table of visits whose four integer fields store keys into it,
// and a button that takes the focus from the combos. Everything but the clock and the random
// numbers is created with the form as owner, so the form is declared before the members that are
// built with it.
struct LookupPeople : testing::Test {
  TTestClock clock;
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet &names = *new TMemoryDataSet(form.get()), &visits = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TButton& button = *new TButton(form.get());
  std::vector<TwwDBLookupCombo*> combos;
  // The seed is fixed, so a failure at some step comes back at the same step in the next run.
  std::mt19937 random{20040229};

  LookupPeople() {
    form->SetBounds(0, 0, 500, 400);
    button.SetParent(form.get());
    button.SetBounds(300, 0, 60, 26);
    names.FieldDefs().Add({"Num", ftInteger});
    names.FieldDefs().Add({"Name", ftString, 30});
    for (const char* field : {"Horse", "Class", "Judge", "System"}) visits.FieldDefs().Add({field, ftInteger});
    source.SetDataSet(&visits);
  }
  void SetUp() override { TakeErrors(); }
  void TearDown() override { EXPECT_TRUE(TakeErrors().empty()); }

  TwwDBLookupCombo& Add(const char* field) {
    auto& combo = *new TwwDBLookupCombo(form.get());
    combo.SetParent(form.get());
    // The size is read before this combo is added: the first one stands at 30, the second at 60,
    // with 4 pixels between them.
    combo.SetBounds(10, 30 * static_cast<int>(combos.size() + 1), 200, 26);
    combo.Frame().SetEnabled(true);
    combo.SetStyle(csDropDownList);
    combo.SetAutoDropDown(true);
    combo.SetOptions({loSearchOnBackspace});
    combo.SetUseTFields(false);
    combo.Selected().Add("Name\t20\tName");
    combo.SetLookupTable(&names);
    combo.SetLookupField("Num");
    combo.SetDataSource(&source);
    combo.SetDataField(field);
    combos.push_back(&combo);
    return combo;
  }
  // The list is reached through the components the combo owns, as a form has several combos and
  // each has its own.
  TwwPopupGrid& List(TwwDBLookupCombo& combo) {
    for (TComponent* one : combo.Components())
      if (auto* list = dynamic_cast<TwwPopupGrid*>(one)) return *list;
    throw EInvalidOperation("no list");
  }
  // From 0 to sides - 1; sides must be above zero. The plain remainder gives the same walk with
  // every standard library, which a distribution would not.
  int Dice(int sides) { return static_cast<int>(random() % static_cast<unsigned>(sides)); }

  // The expected text, worked out without the combos. A null field and a key that no name has,
  // such as 99, both read as empty.
  std::string NameOf(const TField& field) {
    const TVariants found = names.Lookup("Num", {field.Value()}, "Name");
    return field.IsNull() || found.empty() ? "" : found[0].AsString();
  }
  // Text and key must agree with the field, except where a choice is still open: in a dropped
  // list, a modified text or one that is not listed. ASSERT_EQ only leaves this method, so callers
  // wrap it in ASSERT_NO_FATAL_FAILURE to stop as well.
  void Check(int step) {
    for (TwwDBLookupCombo* combo : combos) {
      const TField& field = *combo->Field();
      if (combo->IsDroppedDown() || combo->Modified() || !combo->NotListed().empty()) continue;
      ASSERT_EQ(combo->Text(), NameOf(field)) << combo->DataField() << " at step " << step;
      ASSERT_EQ(combo->GetLookupValue(), field.AsString()) << combo->DataField() << " at step " << step;
    }
  }
};

TEST_F(LookupPeople, KeysAndMouseLeaveTheSameRecord) {
  int number = 0;
  for (const char* name : {"Anna", "Bella", "Carl", "Dora", "Emil", "Finn", "Gil", "Hans", "Ida", "Jo", "Karl", "Leo"})
    names.AddRecord({++number, name});
  names.Open();
  visits.AddRecord({1, 1, 1, 1});
  visits.AddRecord({1, 1, 1, 1});
  visits.Open();
  for (const char* field : {"Horse", "Class", "Judge"}) Add(field);
  form->Show();

  combos[0]->SetFocus();
  TypeText("fi");
  TypeKey(VK_TAB);
  // The list opens at Anna, record 1, so two steps down reach Carl, record 3.
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  TypeKey(VK_TAB);
  TypeText("k");
  TypeKey(VK_TAB);
  visits.Post();
  const TVariants by_keys = visits.FieldValues("Horse;Class;Judge");

  visits.Next();
  // Counted from 0: rows 5, 2 and 10 are the keys 6, 3 and 11 that the typing has chosen.
  const int rows[] = {5, 2, 10};
  for (int i = 0; i < 3; ++i) {
    TwwDBLookupCombo& combo = *combos[static_cast<std::size_t>(i)];
    Click(combo, 190, 13);
    TwwPopupGrid& list = List(combo);
    while (names.RecNo() <= rows[i]) Click(list, list.Width() - 8, list.Height() - 8);  // the bar's arrow
    // The record in the first visible row, from 0. If record 6 is active in the third row, that is
    // 6 - 1 - 2 = 3, and row 5 is clicked two row heights down. The list has no titles, so heights
    // count from its top edge.
    const int top = names.RecNo() - 1 - (list.Row() - list.TitleOffset());
    Click(list, 10, (rows[i] - top) * list.DefaultRowHeight() + 5);
  }
  Click(button);
  visits.Post();
  const TVariants by_mouse = visits.FieldValues("Horse;Class;Judge");
  for (std::size_t i = 0; i < by_keys.size(); ++i) EXPECT_EQ(by_keys[i].AsString(), by_mouse[i].AsString()) << i;
  EXPECT_EQ(by_keys[0].AsInteger(), 6);
  EXPECT_EQ(by_keys[1].AsInteger(), 3);
  EXPECT_EQ(by_keys[2].AsInteger(), 11);
}

TEST_F(LookupPeople, FieldsHoldWhatTheCombosShow) {
  // Many names begin like another one or differ in case, so that unfinished and exact searches
  // compete for the same text.
  static constexpr const char* some[] = {"Star", "Starlight", "star two",   "Moon", "Sun", "Sunny",
                                         "Ann",  "Anna",      "\xC4gypten", "Bo",   "Max", "Moonlight"};
  int number = 0;
  for (const char* name : some) names.AddRecord({++number, name});
  names.Open();
  // Judge begins with null in the first visit and with 99, which no name has, in the others.
  for (int i = 0; i < 5; ++i) visits.AddRecord({i + 1, 12 - i, i ? TVariant(99) : TVariant(), i + 2});
  visits.Open();
  Add("Horse");
  Add("Class").SetAllowClearKey(true);
  Add("Judge").SetAllowClearKey(true);
  // The only combo that lets people type freely: it completes the text itself and does not open by
  // itself.
  auto& free = Add("System");
  free.SetStyle(csDropDown);
  free.SetAutoDropDown(false);
  free.SetShowMatchText(true);
  free.SetDropDownCount(4);
  form->Show();

  static constexpr int keys[] = {VK_BACK, VK_DELETE, VK_LEFT, VK_RIGHT, VK_UP,     VK_DOWN,   VK_HOME,
                                 VK_END,  VK_TAB,    VK_F4,   VK_PRIOR, VK_ESCAPE, VK_RETURN, VK_NEXT};
  static constexpr char letters[] = "staSTARmounl bx\xE4";
  int written = 0;
  for (int step = 1; step <= 12000; ++step) {
    TwwDBLookupCombo& any = *combos[static_cast<std::size_t>(Dice(4))];
    // No shift key in five of six steps, otherwise Shift or Alt equally often.
    const TShiftState shift = Dice(6) ? TShiftState{} : Dice(2) ? TShiftState{ssShift} : TShiftState{ssAlt};
    switch (Dice(12)) {
      case 0:
      case 1:
      case 2: TypeKey(keys[Dice(std::size(keys))], shift); break;
      case 3:
        if (Dice(2)) SetClipboardText(Dice(2) ? some[Dice(12)] : "?");
        TypeKey("ACVXZ" [Dice(5)], { ssCtrl });
        break;
      case 4: Click(any, Dice(200), Dice(26)); break;
      case 5:
        if (any.IsDroppedDown()) Click(List(any), Dice(200), Dice(List(any).Height()));
        break;
      case 6:
        if (any.IsDroppedDown()) MoveMouse(Dice(2) ? static_cast<TControl&>(any) : List(any)), TurnWheel(Dice(5) - 2);
        break;
      case 7:
        if (!Dice(6) && TextsFit(*form)) visits.MoveBy(Dice(3) - 1);
        // All combos share this cursor, so it is also moved behind their backs, even under an open
        // list.
        if (!Dice(6)) names.MoveBy(Dice(9) - 4);
        break;
      // One less than the size, to leave out the closing zero of the string. Four of the twelve
      // faces come here.
      default: TypeText(std::string(1, letters[Dice(sizeof letters - 1)]));
    }
    clock.Advance(Dice(300));
    ASSERT_NO_FATAL_FAILURE(Check(step));
    if (step % 10) continue;
    clock.Advance(300);
    Settle();
    auto* left = dynamic_cast<TwwDBLookupCombo*>(form->ActiveControl());
    // What the open list marks before the focus leaves must be what the combo reads afterwards,
    // unless its text is not listed.
    const std::string marked = left && left->IsDroppedDown() ? List(*left).Chosen().Display : "";
    Click(button);
    ASSERT_TRUE(button.Focused()) << "step " << step;
    if (left && left->NotListed().empty()) {
      ASSERT_TRUE(marked.empty() || left->Text() == marked) << "step " << step << " " << marked;
    }
    while (!TextsFit(*form)) TypeKey(VK_ESCAPE);
    button.SetFocus();
    for (TwwDBLookupCombo* combo : combos) ASSERT_FALSE(combo->Modified() || combo->IsDroppedDown()) << step;
    ASSERT_NO_FATAL_FAILURE(Check(step));
    // About a third of the edits are cancelled, and the combos must then read the old keys again.
    if (visits.State() == dsEdit) ++written, Dice(3) ? visits.Post() : visits.Cancel();
    ASSERT_NO_FATAL_FAILURE(Check(step));
    if (Dice(4)) any.SetFocus();
  }
  // Guards against a walk that passes because it hardly ever changed a record.
  EXPECT_GT(written, 100);
  EXPECT_TRUE(Application().ShowHint);
}

// What that takes is measured in bench/window_bench.cpp.
TEST_F(LookupPeople, LongListsOpenAtOnce) {
  for (int i = 0; i < 20'000; ++i) {
    std::string name = "Name ";
    // Four letters that count in base 26, the last one fastest: 0 is "aaaa", 1 is "aaab", 26 is
    // "aaba". The names are therefore distinct and in the order of their keys.
    for (int rest = i; name.size() < 9; rest /= 26) name.insert(5, 1, static_cast<char>('a' + rest % 26));
    names.AddRecord({i + 1, name});
  }
  names.Open();
  // Close to the end, so that opening the list has to reach far into the table.
  visits.AddRecord({19'990, 1, 1, 1});
  visits.Open();
  TwwDBLookupCombo& combo = Add("Horse");
  form->Show();
  combo.SetFocus();
  // Painting is counted too, as rows may be read only when they are drawn. Fewer than 100 reads
  // among 20,000 records rules out a walk through the table.
  auto reads_little = [&](const char* what, auto act) {
    const int before = names.ReadCount();
    act();
    PictureOf(*form);
    if (combo.IsDroppedDown()) PictureOf(List(combo));
    EXPECT_LT(names.ReadCount() - before, 100) << what;
  };
  reads_little("open", [&] { TypeKey(VK_F4); });
  reads_little("type", [&] { TypeText("name baz"), clock.Advance(300); });
  // The first name that begins with the typed text, whatever its case: b, a, z, a is 17576 + 25 *
  // 26 = 18226, so record 18227.
  EXPECT_EQ(List(combo).Chosen().Display, "Name baza");
  reads_little("nothing found", [&] { TypeText("?"), clock.Advance(300); });
  reads_little("down", [&] { TypeKey(VK_DOWN); });
  reads_little("close", [&] { TypeKey(VK_RETURN); });
  reads_little("first key", [&] { TypeText("n"); });
  reads_little("leave", [&] { Click(button); });
  reads_little("next record", [&] { visits.Post(); });
}

}  // namespace
