// The edit window.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"

namespace {

// Each test starts with a new form on the screen whose focus is already in NameEdit, as the
// description's ActiveControl says, so typed keys reach it without a click.
struct Edit : testing::Test {
  TOwned<THorseForm> form{New<THorseForm>(nullptr)};
  TwwDBEdit& edit = *form->NameEdit;
  void SetUp() override { form->Show(); }
};

TEST_F(Edit, SelectionAndCaret) {
  EXPECT_EQ(edit.SelText(), "Star") << "entered by code: everything is selected";
  TypeKey(VK_HOME);
  TypeKey(VK_RIGHT, Shift);
  TypeKey(VK_RIGHT, Shift);
  EXPECT_EQ(edit.SelText(), "St");
  TypeText("u");
  EXPECT_EQ(edit.Text(), "uar");
  // The first number is the end that stays and the second is the caret. "ar" is selected here, and
  // Shift+Left moves the caret from 1 to 0, which makes it "uar".
  edit.SetSelection(3, 1);  // the caret stands at the lower end
  TypeKey(VK_LEFT, Shift);
  EXPECT_EQ(edit.SelText(), "uar");
  TypeKey(VK_BACK);
  EXPECT_EQ(edit.Text(), "");
  EXPECT_TRUE(edit.Modified());
}

TEST_F(Edit, MouseSelects) {
  edit.SetText("Walk Trot Pleasure");
  // Measured in the edit's own font, so that the drag meets the gaps between the words whatever
  // font is in use.
  const int trot = 3 + TextWidth(edit.Font(), "Walk "), end = 3 + TextWidth(edit.Font(), "Walk Trot");
  MoveMouse(edit, trot, 13);
  PressMouse();
  MoveMouse(edit, end, 13);
  ReleaseMouse();
  EXPECT_EQ(edit.SelText(), "Trot");
  // Two clicks at one place make a double click, which selects the whole word although it lands
  // inside it.
  Click(edit, trot + 8, 13);
  ClickMouse();
  EXPECT_EQ(edit.SelText(), "Trot");
}

TEST_F(Edit, ClipboardAndUndo) {
  // Entering the edit has selected "Star", so the copy needs no selection first. VK_END then drops
  // the selection, and the paste appends instead of replacing.
  TypeKey('C', Ctrl);
  TypeKey(VK_END);
  TypeKey('V', Ctrl);
  EXPECT_EQ(edit.Text(), "StarStar");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(edit.Text(), "Star");
  edit.SelectAll();
  TypeKey('X', Ctrl);
  EXPECT_EQ(edit.Text(), "");
  // An edit has one line: the paste stops at the line break, while the clipboard keeps its whole
  // text.
  SetClipboardText("two\r\nlines");
  TypeKey('V', Ctrl);
  EXPECT_EQ(edit.Text(), "two");
  EXPECT_EQ(ClipboardText(), "two\r\nlines");
}

TEST_F(Edit, PasswordHidesAndKeeps) {
  const TBitmap plain = PictureOf(*form);
  edit.SetPasswordChar('*');
  SetClipboardText("before");
  edit.SelectAll();
  // A copy from a password edit must leave the clipboard as it was.
  TypeKey('C', Ctrl);
  EXPECT_EQ(ClipboardText(), "before");
  // Both names have four letters, so with a mask the two pictures must be alike, dot for dot. The
  // loop below covers just the bounds of NameEdit, 130 to 380 by 50 to 76.
  edit.SetText("Nova");
  const TBitmap first = PictureOf(*form);
  edit.SetText("Luna");
  const TBitmap second = PictureOf(*form);
  int different = 0;
  for (int x = 130; x < 380; ++x)
    for (int y = 50; y < 76; ++y) different += first.Pixel(x, y) != second.Pixel(x, y);
  EXPECT_EQ(different, 0);
}

TEST_F(Edit, MaxLengthLimitsTypingOnly) {
  edit.SetMaxLength(2);
  // Text set by code may exceed the limit and is not cut. Typing is refused from then on, because
  // three characters are already more than two.
  edit.SetText("1.5");
  EXPECT_EQ(edit.Text(), "1.5");
  TypeKey(VK_END);
  TypeText("7");
  EXPECT_EQ(edit.Text(), "1.5");
}

}  // namespace
