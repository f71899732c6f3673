// Plain controls over a wallpaper.
#include <gtest/gtest.h>

#include "controls/chrome/wallpaper.h"
#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/core/description.h"
#include "platform/ui/testing.h"
#include "platform/widgets/panels.h"

namespace {

// A form with a navy wallpaper and two labels that overlap. Under covers 10 to 70 by 10 to 30 and
// Over 30 to 90 by 14 to 34, so both share 30 to 70 by 14 to 30. The points tested below are
// chosen from these numbers.
struct Plain : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TBitmap picture{200, 100};
  TfcLabel *under = nullptr, *over = nullptr;

  void SetUp() override {
    picture.Canvas()->FillRect({0, 0, 200, 100}, clNavy);
    ReadDescription(*form, "TForm Form 0 0 200 100\n  TMDIWallpaper Wallpaper ClientIsOwnerForm=yes\n");
    static_cast<TMDIWallpaper*>(form->FindComponent("Wallpaper"))->SetPicture(&picture);
    form->SetBounds(0, 0, 200, 100);
    under = Label("Under", 10, 10);
    over = Label("Over", 30, 14);
    form->Show();
  }
  TfcLabel* Label(const char* caption, int left, int top) {
    auto* label = new TfcLabel(form.get());
    // Without this the labels would take their size from caption and font, and the overlap would
    // no longer be known.
    label->SetAutoSize(false);
    label->SetTransparent(true);
    label->SetCaption(caption);
    label->SetBounds(left, top, 60, 20);
    label->SetParent(form.get());
    return label;
  }
};

TEST_F(Plain, PaintedOverTheWallpaperInOrder) {
  over->SetTransparent(false);
  over->SetColor(clYellow);
  under->SetTransparent(false);
  under->SetColor(clRed);
  const TBitmap shown = PictureOf(*form);
  // One point outside both labels, one that only Under covers and one that only Over covers.
  EXPECT_EQ(shown.Pixel(150, 80), clNavy);
  EXPECT_EQ(shown.Pixel(11, 28), clRed);
  EXPECT_EQ(shown.Pixel(88, 32), clYellow);
  under->BringToFront();
  // This point lies in the shared part, so its colour tells which label is painted last.
  EXPECT_EQ(PictureOf(*form).Pixel(68, 28), clRed);
  under->SetTransparent(true);
  EXPECT_EQ(PictureOf(*form).Pixel(11, 28), clNavy);
}

TEST_F(Plain, EnterLeaveAndClick) {
  std::string steps;
  for (TfcLabel* label : {under, over}) {
    label->OnMouseEnter = [&, label](TObject*) { steps += "+" + label->Caption(); };
    label->OnMouseLeave = [&, label](TObject*) { steps += "-" + label->Caption(); };
    label->OnClick = [&, label](TObject*) { steps += "!" + label->Caption(); };
  }
  MoveMouse(*form, 12, 12);
  MoveMouse(*form, 40, 20);  // both are there: the upper one gets it
  ClickMouse();
  MoveMouse(*form, 150, 80);
  // Moving straight into the overlap leaves Under before Over is entered, and only the upper label
  // is clicked, although the point lies in both.
  EXPECT_EQ(steps, "+Under-Under+Over!Over-Over");
  over->SetEnabled(false);
  // The second argument says whether disabled controls count. Without them the search goes on to
  // the label below.
  EXPECT_EQ(form->ControlAtPos({40, 20}, false), under);
  EXPECT_EQ(form->ControlAtPos({40, 20}, true), over);
}

TEST_F(Plain, OneThatFailsToPaintLeavesTheOthersTheirPicture) {
  auto* broken = new TPaintBox(form.get());
  broken->SetBounds(0, 0, 20, 20);
  broken->SetParent(form.get());
  // At place 0 the box is painted first, so an error that ended the painting would cost both
  // labels their picture.
  form->SetChildOrder(broken, 0);
  broken->OnPaint = [](TObject*, TCanvas&) { throw EInvalidOperation("no picture"); };
  over->SetTransparent(false);
  over->SetColor(clYellow);
  EXPECT_EQ(PictureOf(*form).Pixel(88, 32), clYellow);
  EXPECT_TRUE(TakeErrors().empty()) << "not in the middle of painting";
  Application().ProcessMessages();
  // The number is left open, since each further painting of the box may fail again.
  EXPECT_GE(TakeErrors().size(), 1u);
  broken->Free();
  Application().ProcessMessages();
  // Takes out what the last paintings left behind, so that it is not counted in a later test.
  TakeErrors();
}

TEST_F(Plain, TransparentEditShowsItsParentUnlessFocused) {
  auto* edit = new TwwDBEdit(form.get());
  edit->Frame().SetEnabled(true);
  edit->Frame().SetTransparent(true);
  edit->SetBounds(20, 50, 100, 26);
  edit->SetParent(form.get());
  // The label now covers 60 to 110 by 55 to 75, within the edit's 20 to 120 by 50 to 76. At x = 30
  // the wallpaper shows through the edit, at 105 the label.
  over->SetBounds(60, 55, 50, 20);  // a plain brother shows through as well
  over->SetTransparent(false);
  over->SetColor(clYellow);
  EXPECT_EQ(PictureOf(*form).Pixel(30, 60), clNavy);
  EXPECT_EQ(PictureOf(*form).Pixel(105, 60), clYellow);
  edit->SetFocus();
  // With the focus the edit fills its own ground, so both the point beside the label, at 115, and
  // the one over it turn white.
  EXPECT_EQ(PictureOf(*form).Pixel(115, 60), clWhite);
  EXPECT_EQ(PictureOf(*form).Pixel(105, 60), clWhite);
}

}  // namespace
