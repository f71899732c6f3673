// Every control in every state, side by side as the look draws them. With PICTURES=folder in the environment the sheet
// is kept there as controls.png.
#include <gtest/gtest.h>

#include <cstdlib>

#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "platform/core/description.h"
#include "platform/core/format.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

// One row of the sheet. Settings are properties in the language of form descriptions and are added
// as they stand to the line of the control.
struct TKind {
  const char *Label, *ClassName, *Text;
  int Width, Height;
  const char* Settings;
};

constexpr char Plain[] = "";
constexpr char Framed[] =
    "BorderStyle=bsNone Frame.Enabled=yes Frame.NonFocusBorders=[efLeftBorder efTopBorder efRightBorder efBottomBorder]"
    " Frame.NonFocusTextOffsetX=4 Frame.NonFocusTextOffsetY=3";
constexpr char Underlined[] = "BorderStyle=bsNone Frame.Enabled=yes Frame.Transparent=yes Frame.NonFocusTextOffsetX=4";

constexpr TKind Kinds[] = {
    {"Edit", "TwwDBEdit", "Star", 112, 26, Framed},
    {"with a border", "TwwDBEdit", "Star", 112, 26, Plain},
    {"on a picture", "TwwDBEdit", "Star", 112, 26, Underlined},
    {"Lookup combo", "TwwDBLookupCombo", "", 112, 26, Framed},
    {"Combo box", "TwwDBComboBox", "Star", 112, 26, Framed},
    {"with dots", "TwwDBComboBox", "Star", 112, 26, "ButtonStyle=cbsEllipsis"},
    {"flat", "TwwDBComboBox", "Star", 112, 26, "ButtonEffects.Flat=yes"},
    {"Date picker", "TwwDBDateTimePicker", "", 112, 26, Framed},
    {"Spin edit", "TwwDBSpinEdit", "12", 60, 26, Framed},
    {"Check box", "TwwCheckBox", "Password", 112, 22, "Checked=yes"},
    {"Radio button", "TwwRadioGroup", "", 112, 22, "ShowBorder=no Indents.TextX=2 Items=(\"Custom\") ItemIndex=0"},
};
constexpr const char* States[] = {"normal", "mouse over", "focused", "disabled"};
// LookupRow and PickerRow are indexes into Kinds and have to move with its lines. The radio button
// must stay last, as the test makes an exception for the last row.
constexpr int Rows = std::size(Kinds), RowHeight = 36, FirstRow = 36, LookupRow = 3, PickerRow = 7;

struct ControlStates : testing::Test {
  // Holds today still, so that the open calendar looks the same on each run. It comes before the
  // form, so the controls are made under it.
  TFixedClock clock{EncodeDate(2025, 6, 11)};
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& horses = *new TMemoryDataSet(form.get());
  TBitmap sheet;

  ControlStates() {
    horses.FieldDefs().Add({"Num", ftInteger});
    horses.FieldDefs().Add({"Horse", ftString, 30});
    int number = 0;
    for (const char* name : {"Biscuit", "Clover", "Domino", "Moonlight", "Star", "Thunder"})
      horses.AddRecord({++number, name});
    horses.Open();

    // Eleven rows give a height of 36 + 11 * 36 + 10 = 442. The columns start at 150, 280, 410 and
    // 540, and what is right of 652 is left for the open lists.
    std::string text = Format("TForm Sheet 0 0 1030 %d \"\" Color=clBtnFace\n", FirstRow + Rows * RowHeight + 10);
    for (int col = 0; col < 4; ++col)
      text += Format("  TLabel State%d %d 12 120 18 \"%s\" Font=small\n", col, 150 + 130 * col, States[col]);
    for (int row = 0; row < Rows; ++row) {
      const TKind& kind = Kinds[row];
      const int top = FirstRow + row * RowHeight;
      text += Format("  TLabel Kind%d 20 %d 126 20 \"%s\" Font=caption Font.Color=leather\n", row, top + 3, kind.Label);
      // The name, such as C3_2, is what At looks a control up by.
      for (int col = 0; col < 4; ++col)
        text += Format("  %s C%d_%d %d %d %d %d \"%s\" Font=text Font.Color=ink TabStop=yes %s%s\n", kind.ClassName,
                       row, col, 150 + 130 * col, top, kind.Width, kind.Height, kind.Text, kind.Settings,
                       col == 3 ? " Enabled=no" : "");
    }
    ReadDescription(*form, text);
    // Goes through a copy, so that the loop holds even if a setting adds or removes components of
    // the form.
    for (TComponent* one : std::vector(form->Components())) {
      if (auto* lookup = dynamic_cast<TwwDBLookupCombo*>(one)) {
        lookup->SetLookupTable(&horses);
        lookup->SetLookupField("Num");
        lookup->Selected().Add("Horse\t15\tHorse");
        // The numbers count from 1, so 5 is Star.
        lookup->SetLookupValue("5");
      } else if (auto* picker = dynamic_cast<TwwDBDateTimePicker*>(one)) {
        picker->SetDate(EncodeDate(2025, 6, 14));
      }
    }
    form->Show();
    Settle();
    sheet.SetSize(form->ClientWidth(), form->ClientHeight());
  }

  TWinControl& At(int row, int col) {
    return dynamic_cast<TWinControl&>(*form->FindComponent(Format("C%d_%d", row, col)));
  }

  template <class Field, class List>
  void DrawOpen(int row, int left) {
    // Column 2 is the one for the focus. The list is pictured by itself and set right below the
    // copy of its field.
    auto& field = dynamic_cast<Field&>(At(row, 2));
    field.SetFocus();
    field.DropDown();
    const TRect from = field.BoundsRect();
    const auto canvas = sheet.Canvas();
    canvas->CopyRect(TRect::Of(left, FirstRow, from.Width(), from.Height()), PictureOf(*form), from);
    for (TComponent* one : field.Components())
      if (auto* list = dynamic_cast<List*>(one)) canvas->Draw(left, FirstRow + from.Height(), PictureOf(*list));
    // Closed again without a choice, so that the next field opens from a form at rest.
    field.CloseUp(false);
  }
};

TEST_F(ControlStates, AllLookDifferent) {
  // Gives the sheet its headings; the rows are drawn over it one by one, as just one control at a
  // time can have the focus and one the mouse.
  sheet.Canvas()->Draw(0, 0, PictureOf(*form));
  for (int row = 0; row < Rows; ++row) {
    At(row, 2).SetFocus();
    MoveMouse(At(row, 1));
    Settle();
    const TRect strip = TRect::Of(0, FirstRow + row * RowHeight, form->ClientWidth(), RowHeight);
    const TBitmap shown = PictureOf(*form);
    sheet.Canvas()->CopyRect(strip, shown, strip);
    TBitmap looks[4];
    for (int col = 0; col < 4; ++col) looks[col] = shown.Part(At(row, col).BoundsRect());
    // Each pair is compared once, six for a row. The exception concerns normal against mouse over
    // in the last row.
    for (int col = 0; col < 4; ++col)
      for (int other = 0; other < col; ++other)
        EXPECT_TRUE(Differences(looks[col], looks[other]) > 0 || (row == Rows - 1 && col == 1))  // radio buttons stay
            << Kinds[row].Label << ": " << States[col] << " looks as " << States[other];
  }
  DrawOpen<TwwDBLookupCombo, TwwPopupGrid>(LookupRow, 670);
  DrawOpen<TwwDBDateTimePicker, TwwPopupCalendar>(PickerRow, 800);
  if (const char* folder = std::getenv("PICTURES")) sheet.SaveToFile(std::string(folder) + "/controls.png");
}

}  // namespace
