// Random people at a form full of fields.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "controls/edit/combo_box.h"
#include "controls/services/date_text.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"

namespace {

// The parameter names the locale. It is set before a test builds its controls and put back in the
// destructor, so texts are read and written under it throughout. The form comes first because the
// members after it are created with it as their owner.
struct Edits : testing::TestWithParam<const char*> {
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TButton& button = *new TButton(form.get());
  std::vector<TwwDBCustomEdit*> edits;
  // A fixed seed repeats the same run, so the step number in a failure message leads back to the
  // same actions.
  std::mt19937 random{20040229};

  Edits() { Locale() = LocaleOf(GetParam()); }
  ~Edits() override { Locale() = TLocale(); }

  // Dice(3) gives 0, 1 or 2. The remainder by zero is undefined, so Any() has to wait for the
  // first Add().
  int Dice(int sides) { return static_cast<int>(random() % static_cast<unsigned>(sides)); }

  TwwDBCustomEdit& Any() { return *edits[static_cast<std::size_t>(Dice(static_cast<int>(edits.size())))]; }

  // A refused text reaches whoever wants to leave the record.
  template <class F>
  void ByProgram(F call) {
    try {
      call();
    } catch (const Exception&) {
    }
  }

  template <class T>
  T& Add(const char* field) {
    T* edit = new T(form.get());
    edit->SetParent(form.get());
    edit->SetBounds(10, 30 * static_cast<int>(edits.size() + 1), 150, 26);
    edit->Frame().SetEnabled(true);
    edit->SetDataSource(&source);
    edit->SetDataField(field);
    edits.push_back(edit);
    return *edit;
  }

  // What the field says has to stand in the control.
  std::string Expected(TwwDBCustomEdit& edit) {
    std::string text;
    // A mapped list shows another text than the field stores, such as "Yes" for True, so the
    // mapping is asked first.
    if (edit.GetMappedDisplayText(edit.Field()->AsString(), text)) return text;
    return edit.Field()->DataType() == ftMemo ? edit.Field()->AsString() : edit.Field()->DisplayText();
  }

  void CheckOthers(const char* when) {
    for (TwwDBCustomEdit* edit : edits) {
      // The focused control may hold text that has not reached its field yet, and a misfit text
      // may differ from the field as well. Neither has to agree.
      if (edit->Frame().Focused() || !edit->WhyMisfit().empty()) continue;
      ASSERT_EQ(edit->EditText(), Expected(*edit)) << edit->DataField() << " " << when;
    }
  }

  // The field holds just what the control showed when it was left.
  void CheckWritten(TwwDBCustomEdit& edit, const std::string& shown) {
    const TField& field = *edit.Field();
    const std::string where = edit.DataField() + " '" + shown + "'";
    std::string mapped;
    if (edit.GetMappedDisplayText(field.AsString(), mapped)) {
      ASSERT_TRUE(SameText(mapped, shown)) << where;
    } else if (field.DataType() == ftString || field.DataType() == ftMemo) {
      ASSERT_EQ(field.AsString(), shown) << where;
    } else if (shown.empty()) {
      ASSERT_TRUE(field.IsNull()) << where;
    } else if (dynamic_cast<const TDateTimeField*>(&field)) {
      const TDateTime whole = TextToDateTimeOrZero(shown);
      ASSERT_EQ(field.AsDateTime(), whole ? whole : TextToDateOrZero(shown)) << where;
    } else {
      // An unreadable text becomes -1e9, which fails unless the field holds about that. The
      // tolerance grows with the number: 0.0001 for small ones, about 0.0011 at 1e12, where the
      // steps of a double begin to count.
      const double value = TextToNumber(shown).value_or(-1e9);
      ASSERT_NEAR(field.AsFloat(), value, 1e-4 + std::abs(value) * 1e-15) << where;
    }
  }

  // Twelve equal chances: three for a key, one each for a Ctrl letter, the clipboard, a click and
  // a move to another record, and five for a typed character.
  void Act() {
    static constexpr int keys[] = {VK_BACK, VK_DELETE, VK_LEFT, VK_RIGHT, VK_UP,     VK_DOWN,   VK_HOME,
                                   VK_END,  VK_TAB,    VK_F4,   VK_PRIOR, VK_ESCAPE, VK_RETURN, VK_INSERT};
    static constexpr char text[] = "0123456789.,/:- aSyNtEx\xE4";
    const TShiftState shift = Dice(6) ? TShiftState{} : Dice(2) ? TShiftState{ssShift} : TShiftState{ssAlt};
    switch (Dice(12)) {
      case 0:
      case 1:
      case 2: return TypeKey(keys[Dice(std::size(keys))], shift);
      case 3: return TypeKey("ACVXZ" [Dice(5)], { ssCtrl });
      case 4:
        // Up to 13 times the same digit, more than the sizes of Name (8) and Size (4). A later
        // Ctrl+V brings it in.
        if (!Dice(4)) SetClipboardText(std::string(static_cast<std::size_t>(Dice(14)), text[Dice(10)]));
        return;
      case 5: {
        TwwDBCustomEdit& edit = Any();
        return Click(edit, Dice(150), Dice(26));
      }
      // Tried about once in 96 actions, so that a record lasts long enough to be typed into. The
      // distance is -1, 0 or 1.
      case 6: return Dice(8) ? void() : ByProgram([&] { table.MoveBy(Dice(3) - 1); });
      // sizeof counts the closing null too, which must not be typed.
      default: return TypeText(std::string(1, text[Dice(sizeof text - 1)]));
    }
  }
};
INSTANTIATE_TEST_SUITE_P(Locales, Edits, testing::Values("en_US", "en_GB", "de_DE", "fr_FR"),
                         [](const auto& one) { return std::string(one.param); });

TEST_P(Edits, FieldsHoldWhatTheControlsShow) {
  TTestClock clock;
  form->SetBounds(0, 0, 400, 500);
  button.SetParent(form.get());
  button.SetBounds(300, 0, 60, 25);
  for (const TFieldDef& def : std::initializer_list<TFieldDef>{{"Name", ftString, 8},
                                                               {"Money", ftCurrency},
                                                               {"Place", ftSmallint},
                                                               {"Weight", ftFloat},
                                                               {"Day", ftDate},
                                                               {"Moment", ftDateTime},
                                                               {"Story", ftMemo},
                                                               {"Size", ftString, 4},
                                                               {"Secret", ftBoolean},
                                                               {"Side", ftString, 8}})
    table.FieldDefs().Add(def);
  for (int i = 0; i < 5; ++i) table.AddRecord({"Star", 12.5, i, 0.25 * i, TVariant::OfDate(38000 + i)});
  source.SetDataSet(&table);
  table.Open();

  Add<TwwDBEdit>("Name");
  Add<TwwDBEdit>("Money").Picture().SetPictureMask("*#[.[#][#]]");
  Add<TwwDBEdit>("Place");
  Add<TwwDBEdit>("Weight").SetDisplayFormat("0.00##");
  Add<TwwDBEdit>("Day");
  Add<TwwDBEdit>("Moment");
  Add<TwwDBEdit>("Story").SetWantReturns(true);
  auto &size = Add<TwwDBComboBox>("Size"), &secret = Add<TwwDBComboBox>("Secret"), &side = Add<TwwDBComboBox>("Side");
  for (const char* item : {"10", "12", "14"}) size.Items().Add(item);
  for (const char* item : {"No\tFalse", "Yes\tTrue"}) secret.Items().Add(item);
  secret.SetMapList(true);
  for (const char* item : {"Left", "Centre", "Right"}) side.Items().Add(item);
  side.SetStyle(csDropDownList);
  form->Show();
  TakeErrors();

  int refused = 0, written = 0;
  for (int step = 1; step <= 6000; ++step) {
    Act();
    clock.Advance(Dice(300));
    ASSERT_NO_FATAL_FAILURE(CheckOthers("while others are edited")) << "step " << step;
    // Every twelfth step goes on to leave the control, 500 times in all; in between, the typing
    // piles up.
    if (step % 12) continue;
    Settle();

    auto* edit = dynamic_cast<TwwDBCustomEdit*>(form->ActiveControl());
    // An open list is closed with its choice taken before the text is read, or leaving could still
    // change what was noted as shown.
    if (auto* combo = dynamic_cast<TwwDBComboBox*>(edit)) combo->CloseUp(true);
    const std::string shown = edit ? edit->EditText() : "";
    const bool typed = edit && edit->Modified(), fits = !edit || edit->WhyMisfit().empty();
    // Noted before the click, because leaving the control is what writes the field.
    const std::string stored = edit ? edit->Field()->AsString() : "";
    Click(button);
    if (!button.Focused() || !fits) {
      // Only a typed text may be refused, and both it and the field must have stayed as they were.
      // Escape then gives the text up, so that the second click can leave.
      ASSERT_TRUE(typed) << "step " << step << " " << edit->DataField() << " '" << shown << "'";
      ASSERT_EQ(edit->EditText(), shown) << "refused, but not lost";
      ASSERT_EQ(edit->Field()->AsString(), stored);
      edit->SetFocus();
      TypeKey(VK_ESCAPE);
      Click(button);
      ++refused;
    } else if (typed) {
      ASSERT_NO_FATAL_FAILURE(CheckWritten(*edit, shown)) << "step " << step;
      ++written;
    }
    while (!TextsFit(*form)) TypeKey(VK_ESCAPE);
    // With the button focused, no control is excused for its focus any more, so the check covers
    // the one just left too.
    button.SetFocus();
    ASSERT_NO_FATAL_FAILURE(CheckOthers("when all are left")) << "step " << step;
    if (table.State() != dsBrowse && !Dice(3)) table.Post();
    if (Dice(4)) Any().SetFocus();
  }
  // Both outcomes must really have occurred, or the checks above would have proved little.
  EXPECT_GT(refused, 10);
  EXPECT_GT(written, 50);
  TakeErrors();  // the refusals are no news for the next test
}

}  // namespace
