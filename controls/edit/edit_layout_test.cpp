// Where texts, boxes and buttons stand: from right to left, and in fields that see to their height themselves.
#include <gtest/gtest.h>

#include "controls/edit/date_time_picker.h"
#include "controls/edit/radio_group.h"
#include "platform/core/clock.h"
#include "platform/core/description.h"
#include "platform/core/format.h"
#include "platform/ui/testing.h"

namespace {

// Something stands there: not all of it has one colour.
bool HasInk(const TBitmap& picture, const TRect& part) {
  // The corner pixel serves as background, so no colour has to be known. A part filled evenly with
  // any colour counts as empty.
  return CountPixels(picture, part, picture.Pixel(part.Left, part.Top)) < part.Width() * part.Height();
}

// Gives each test an empty form, which Add fills from a description.
struct EditLayout : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  EditLayout() { form->SetBounds(0, 0, 400, 300); }

  // Builds a field of the named class, 240 by 26, and a button that can take the focus from it.
  // `settings` come after the usual values and may replace them, as Height=40 does. The field
  // belongs to the form, so the reference ends when the form is replaced.
  TWinControl& Add(const char* class_name, const std::string& settings) {
    ReadDescription(*form,
                    "TForm Layout 0 0 400 300 \"\"\n"
                    "  TButton Other 20 200 60 26 \"\"\n" +
                        Format("  %s Field 20 20 240 26 \"\" Font=text %s\n", class_name, settings));
    return dynamic_cast<TWinControl&>(*form->FindComponent("Field"));
  }
};

struct TFieldKind {
  const char *ClassName, *Settings;
  // Whether a button takes up the right end, where HasInk would mistake it for text.
  bool Button;
};

class FromRightToLeft : public EditLayout, public testing::WithParamInterface<TFieldKind> {};

TEST_P(FromRightToLeft, TextsBeginAtTheRight) {
  const auto& [class_name, settings, button] = GetParam();
  TWinControl& field = Add(class_name, settings);
  // The other kinds get their text from the settings; the picker needs a date to show something.
  if (auto* picker = dynamic_cast<TwwDBDateTimePicker*>(&field)) picker->SetDate(EncodeDate(2025, 6, 14));
  form->Show();
  for (const bool focused : {false, true}) {
    focused ? field.SetFocus() : dynamic_cast<TWinControl&>(*form->FindComponent("Other")).SetFocus();
    for (const TBiDiMode mode : {bdLeftToRight, bdRightToLeft, bdRightToLeftNoAlign}) {
      field.SetBiDiMode(mode);
      const TBitmap picture = PictureOf(field);
      // bdRightToLeftNoAlign leaves the text at the left, so only bdRightToLeft moves it.
      const bool right = mode == bdRightToLeft;
      EXPECT_EQ(HasInk(picture, {6, 5, 60, 18}), !right) << focused << mode;
      // The strip at the right ends at 234 of 240, or at 214 to leave the button out.
      EXPECT_EQ(HasInk(picture, {160, 5, button ? 214 : 234, 18}), right) << focused << mode;
    }
  }
}

// The index belongs in the name because TwwDBEdit occurs several times and test names must be
// unique.
INSTANTIATE_TEST_SUITE_P(
    Controls, FromRightToLeft,
    testing::Values(TFieldKind{"TwwDBEdit", "Text=Star", false},
                    TFieldKind{"TwwDBEdit", "Text=Star BorderStyle=bsNone Frame.Enabled=yes", false},
                    TFieldKind{"TwwDBEdit", "Text=Star PasswordChar=42", false},
                    TFieldKind{"TwwDBComboBox", "Text=Star", true}, TFieldKind{"TwwDBSpinEdit", "Value=12", true},
                    TFieldKind{"TwwDBDateTimePicker", "", true}, TFieldKind{"TwwCheckBox", "Caption=Star", false},
                    TFieldKind{"TwwRadioGroup", "ShowBorder=no Items=(\"Star\")", false}),
    [](auto& one) { return Format("%s%d", one.param.ClassName, static_cast<int>(one.index)); });

TEST_F(EditLayout, TheFormsWidenTheButton) {
  for (const auto& [settings, width] : {std::pair{"+field", 15}, {"+combo", 20}}) {
    // Add uses the same component names every time, so each pass starts with a new form.
    form.reset(new TForm(nullptr));
    EXPECT_EQ(Add("TwwDBComboBox", settings).Controls().at(0)->Width(), width) << settings;
  }
}

TEST_F(EditLayout, AClickFindsTheMirroredBox) {
  TWinControl& field = Add("TwwRadioGroup", "ShowBorder=no Items=(\"Left\" \"Right\") Columns=2");
  auto& group = dynamic_cast<TwwRadioGroup&>(field);
  group.SetBiDiMode(bdRightToLeft);
  form->Show();
  // Two columns share 240 pixels. Mirrored, the first item stands in the right half, where 230
  // lies, and the second in the left half with 100.
  Click(group, 230, 13);
  EXPECT_EQ(group.ItemIndex(), 0);
  Click(group, 100, 13);
  EXPECT_EQ(group.ItemIndex(), 1);
  group.SetArrowsModifySelection(true);
  // The key follows the screen, not the index: to the right of item 1 stands item 0.
  TypeKey(VK_RIGHT);
  EXPECT_EQ(group.ItemIndex(), 0) << "that is where the first one stands";
}

TEST_F(EditLayout, APasswordIsNeverShown) {
  for (const char* settings : {"", "BorderStyle=bsNone Frame.Enabled=yes AutoSize=no Height=60"}) {
    form.reset(new TForm(nullptr));
    TWinControl& field = Add("TwwDBEdit", std::string("PasswordChar=42 ") + settings);
    form->Show();
    for (const char* other : {"Other", "Field"}) {
      dynamic_cast<TWinControl&>(*form->FindComponent(other)).SetFocus();
      // Four wide letters against four narrow ones: equal pictures show that neither the letters
      // nor their widths come through, only their number may.
      field.SetText("MMMM");
      const TBitmap shown = PictureOf(field);
      field.SetText("iiii");
      EXPECT_EQ(Differences(shown, PictureOf(field)), 0) << settings;
    }
  }
}

// The fields of the program's forms are as high as they are drawn.
TEST_F(EditLayout, FieldsAreAsHighAsTheirFontNeeds) {
  // The text begins at 2 plus the offset of 3. Twice 5 is 10, which with a font height of 16 makes
  // 26.
  constexpr char designed[] =
      "BorderStyle=bsNone Frame.Enabled=yes Frame.NonFocusTextOffsetX=4 Frame.NonFocusTextOffsetY=3";
  // Without offsets the least space of 6 applies: 16 + 6 = 22, and 27 with an adjustment of 5. The
  // last four cases name a height and must keep it, since AutoSize is off, words wrap or the frame
  // is not enabled.
  struct {
    const char *ClassName, *Settings;
    int Height;
  } cases[] = {{"TwwDBEdit", designed, 26},
               {"TwwDBLookupCombo", designed, 26},
               {"TwwDBSpinEdit", designed, 26},
               {"TwwDBDateTimePicker", designed, 26},
               {"TwwDBEdit", "BorderStyle=bsNone Frame.Enabled=yes", 22},
               {"TwwDBEdit", "BorderStyle=bsNone Frame.Enabled=yes Frame.AutoSizeHeightAdjust=5", 27},
               {"TwwDBEdit", "BorderStyle=bsNone Frame.Enabled=yes AutoSize=no Height=40", 40},
               {"TwwDBEdit", "BorderStyle=bsNone Frame.Enabled=yes WordWrap=yes Height=60", 60},
               {"TwwDBDateTimePicker", "BorderStyle=bsNone Frame.Enabled=yes AutoSize=no Height=40", 40},
               {"TwwDBEdit", "Height=40", 40}};
  for (const auto& one : cases) {
    form.reset(new TForm(nullptr));
    TWinControl& field = Add(one.ClassName, one.Settings);
    form->Show();
    EXPECT_EQ(field.Height(), one.Height) << one.ClassName << ' ' << one.Settings;
  }
}

}  // namespace
