/*
 * Checks frames and button effects mostly by what appears on the screen: a form with an edit above
 * a combo is shown, focus and mouse are moved, and single pixels are compared with the expected
 * colours. The coordinates in the tests follow from the bounds set in the fixture's constructor
 * and must change with them. The remaining tests ask for computed values directly, such as text
 * offsets, copied settings, a button's glyph and the calls of a dialog event.
 */
#include "controls/edit/edit_frame.h"

#include <gtest/gtest.h>

#include "controls/edit/drop_down_edit.h"
#include "platform/core/published.h"
#include "platform/graphics/image_list.h"
#include "platform/ui/action.h"
#include "platform/ui/testing.h"

namespace {

constexpr TwwEditFrameEnabledSet All{efLeftBorder, efTopBorder, efRightBorder, efBottomBorder};

// The form owns both fields, so the references last as long as it does. On the form the edit
// covers columns 10 to 109 and rows 30 to 55, the combo the same columns and rows 60 to 85.
struct Frame : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  TwwDBEdit& edit = *new TwwDBEdit(form.get());
  TwwDBCustomCombo& combo = *new TwwDBCustomCombo(form.get());

  Frame() {
    form->SetBounds(0, 0, 200, 100);
    form->SetColor(clBtnFace);
    int top = 0;
    for (TwwDBCustomEdit* one : std::initializer_list<TwwDBCustomEdit*>{&edit, &combo}) {
      one->SetParent(form.get());
      one->SetBounds(10, top += 30, 100, 26);
      one->SetColor(clWindow);
      // Otherwise a changed frame setting could alter the height of 26 on which the pixel
      // positions rest.
      one->SetAutoSize(false);
      one->Frame().SetEnabled(true);
      one->Frame().SetNonFocusBorders(All);
    }
    combo.SetButtonWidth(20);
  }
  // Takes a new picture on each call, so a check sees the effect of the step just before it.
  TColor At(int x, int y) { return PictureOf(*form).Pixel(x, y); }
};

TEST_F(Frame, StatesOfTheDesign) {
  form->Show();
  combo.SetFocus();
  // Column 10 is the left line of the edit and column 11 the first pixel within. With the focus
  // both are clHighlight, as the line is double then.
  EXPECT_TRUE(SameColor(At(10, 40), clBtnShadow));
  EXPECT_TRUE(SameColor(At(11, 40), clWindow));
  MoveMouse(edit);
  EXPECT_TRUE(SameColor(At(10, 40), StringToColor("leather")));
  edit.SetFocus();
  EXPECT_TRUE(SameColor(At(10, 40), clHighlight) && SameColor(At(11, 40), clHighlight));
  edit.SetEnabled(false);
  EXPECT_TRUE(SameColor(At(10, 40), clBtnShadow) && SameColor(At(50, 50), clBtnFace));

  MoveMouse(combo, 95, 13);  // the button belongs to the field
  EXPECT_TRUE(SameColor(At(10, 70), StringToColor("leather")));
  // This point lies on the button, 83 pixels into the combo: field and button must light up
  // together and fade together.
  EXPECT_TRUE(SameColor(At(93, 63), StringToColor("gold")));
  MoveMouse(edit);
  EXPECT_TRUE(SameColor(At(10, 70), clBtnShadow));
  EXPECT_TRUE(SameColor(At(93, 63), StringToColor("shade")));
}

// Another window may come up right under the mouse.
TEST_F(Frame, MouseOverAndAway) {
  // Goes up on entering and down on leaving, so 1 means that no event came twice or was missed.
  int inside = 0;
  combo.OnMouseEnter = [&](TObject*) { ++inside; };
  combo.OnMouseLeave = [&](TObject*) { --inside; };
  form->Show();
  // 20 stays over the text, 95 goes on to the button. The second case is the harder one: once
  // covered, the cursor is still where the button lies, yet the field has to notice that the mouse
  // left.
  for (const int x : {20, 95}) {
    MoveMouse(combo, 20, 13);
    MoveMouse(combo, x, 13);
    EXPECT_EQ(inside, 1);
    TOwned<TForm> above(new TForm(nullptr));
    above->SetBounds(0, 0, 300, 300);
    above->Show();
    // The cursor stays where it is; the move only lets the new window be found under it.
    MoveMouse(CursorPos());
    EXPECT_EQ(inside, 0) << x;
    EXPECT_TRUE(combo.Frame().Looks().Empty()) << x;
  }
  // Drops earlier errors, so that the check at the end concerns only the handler that throws.
  TakeErrors();
  combo.OnMouseEnter = [](TObject*) { throw EInvalidOperation("not now"); };
  MoveMouse(edit);
  MoveMouse(combo, 20, 13);
  EXPECT_TRUE(TakeErrors().empty()) << "nobody has done anything yet";
}

TEST_F(Frame, ColoursWithoutTheFocus) {
  form->Show();
  combo.SetFocus();
  edit.Frame().SetNonFocusColor(clYellow);
  EXPECT_EQ(At(50, 50), clYellow);
  edit.Frame().SetTransparent(true);
  // NonFocusColor is still yellow here: transparency goes before it, and the focus before both.
  EXPECT_TRUE(SameColor(At(50, 50), clBtnFace)) << "the parent shows through";
  edit.SetFocus();
  EXPECT_TRUE(SameColor(At(50, 50), clWindow));
  edit.Frame().SetNonFocusBorders({efBottomBorder});
  combo.SetFocus();
  EXPECT_TRUE(SameColor(At(50, 55), clBtnShadow)) << "only a line below";
  // A transparent frame without a right line stops two pixels early, so of the columns up to 109
  // the last with a line is 107.
  EXPECT_TRUE(SameColor(At(107, 55), clBtnShadow) && SameColor(At(108, 55), clBtnFace)) << "short of the right side";
  EXPECT_TRUE(SameColor(At(10, 40), clBtnFace) && SameColor(At(50, 30), clBtnFace));
}

// The text must not jump when the focus comes.
TEST_F(Frame, TextStandsStill) {
  edit.SetText("I");
  edit.SetAutoSelect(false);
  edit.Frame().SetNonFocusTextOffsetX(4);
  edit.Frame().SetNonFocusTextOffsetY(3);
  form->Show();
  for (const bool right : {false, true}) {  // as names and as numbers
    edit.SetUnboundAlignment(right ? taRightJustify : taLeftJustify);
    edit.SetEditAlignment(right ? eaRightAlignEditing : eaLeftAlignEditing);
    combo.SetFocus();
    // Lies within the frame, so that the change from a single to a double line does not count as a
    // difference.
    const TRect inside{13, 33, 107, 53};
    const TBitmap before = PictureOf(*form).Part(inside);
    edit.SetFocus();
    // An empty selection after the letter: marked text would change the picture too.
    edit.SetSelection(1, 1);
    const TBitmap after = PictureOf(*form).Part(inside);
    // Guards against comparing two empty pictures: at least 6 pixels must differ from the
    // background.
    EXPECT_LT(CountPixels(before, clWindow), before.Width() * before.Height() - 5);
    EXPECT_LE(Differences(before, after), 16) << "the caret";
  }
}

TEST_F(Frame, Offsets) {
  struct TCase {
    TwwEditFocusStyle Style;
    TwwEditFrameEnabledSet Borders;
    int X, Y;
  };
  for (const TCase& one : std::initializer_list<TCase>{{efsFrameBox, All, 2, 2},
                                                       {efsFrameSunken, All, 3, 3},
                                                       {efsFrameBox, {efBottomBorder}, 1, 2},
                                                       {efsFrameRaised, {efLeftBorder}, 3, 2}}) {
    edit.Frame().SetFocusStyle(one.Style);
    edit.Frame().SetFocusBorders(one.Borders);
    int x, y;
    edit.Frame().GetTextOffsets(x, y, true);
    EXPECT_EQ(x, one.X);
    EXPECT_EQ(y, one.Y);
  }
  edit.Frame().SetAutoSizeHeightAdjust(4);
  edit.Frame().AdjustHeight();
  // The last case left efsFrameRaised, whose text begins at 3. Twice that is 6, and the adjustment
  // of 4 makes 10.
  EXPECT_EQ(edit.Height(), FontMetrics(edit.Font()).Height + 10);
}

TEST_F(Frame, CopiesOnlyWhatAnEnabledFrameShows) {
  TwwEditFrame source(nullptr), target(nullptr);
  EXPECT_FALSE(source.IsFrameEffective());
  source.SetNonFocusColor(clRed);
  // Both frames are disabled at this point, so the colour stays behind; after enabling the source
  // the same call brings it over.
  target.Assign(source);
  EXPECT_EQ(target.NonFocusColor(), clNone);
  source.SetEnabled(true);
  target.Assign(source);
  EXPECT_EQ(target.NonFocusColor(), clRed);
  EXPECT_EQ(TwwEditFrame::GetFrame(edit), &edit.Frame());
  EXPECT_EQ(TwwEditFrame::GetFrame(*form), nullptr);
  EXPECT_EQ(TwwButtonEffects::GetButtonEffects(combo), &combo.ButtonEffects());
}

TEST_F(Frame, ButtonEffects) {
  form->Show();
  // Takes the focus away from the combo, because a flat button shows its face while its field has
  // it.
  edit.SetFocus();
  const TPoint face{92, 63};
  TwwButtonEffects& effects = combo.ButtonEffects();
  EXPECT_TRUE(SameColor(At(face.X, face.Y), clScrollBar));
  effects.SetFlat(true);
  EXPECT_TRUE(SameColor(At(face.X, face.Y), clWindow));
  combo.SetFocus();
  EXPECT_TRUE(SameColor(At(face.X, face.Y), clScrollBar));
  effects.SetTransparent(true);
  // Flat is withdrawn while Transparent is on, which must not reach the button.
  effects.SetFlat(false);
  TControl* button = combo.Controls()[0];
  EXPECT_TRUE(GetProperty(*button, "Flat").AsInteger) << "as long as it is transparent";
  combo.SetShowButton(false);
  EXPECT_TRUE(SameColor(At(face.X, face.Y), clWindow));
}

TEST_F(Frame, AButtonTakesTheImageOfItsAction) {
  auto& images = *new TImageList(form.get());
  images.Add(TBitmap(images.Width(), images.Height()));
  auto& actions = *new TActionList(form.get());
  actions.SetImages(&images);
  auto& action = *new TAction(form.get());
  action.SetParentComponent(&actions);
  action.SetImageIndex(0);
  auto &plain = *new TwwComboButton(form.get()), &pictured = *new TwwComboButton(form.get());
  // Has a picture of its own before the action is set, and must keep it; only the empty glyph
  // takes the image from the list.
  pictured.Glyph().Assign(TBitmap(3, 3));
  for (TwwComboButton* one : {&plain, &pictured}) one->SetAction(&action);
  EXPECT_EQ(plain.Glyph().Width(), images.Width());
  EXPECT_EQ(pictured.Glyph().Width(), 3);
}

TEST_F(Frame, TheButtonOpensADialog) {
  int opened = 0;
  combo.OnCustomDlg = [&](TObject*) {
    // The combo counts as dropped down while the event runs, and no longer once it has returned.
    // The text tells how often it ran: once for the click, once for the key.
    EXPECT_TRUE(combo.IsDroppedDown());
    combo.SetText(std::to_string(++opened));
  };
  form->Show();
  edit.SetFocus();
  Click(combo, 90, 13);
  EXPECT_TRUE(combo.Focused());
  EXPECT_EQ(combo.Text(), "1");
  TypeKey(VK_F4);
  EXPECT_EQ(combo.Text(), "2");
  EXPECT_FALSE(combo.IsDroppedDown());
}

}  // namespace
