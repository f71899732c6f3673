#include "controls/themed/controls/image_form.h"

#include "controls/themed/controls/check_items.h"
#include "controls/themed/controls/controls_testing.h"

namespace {

using Hook = TThemedTest;

TEST_F(Hook, TheNewestComesFirstAndTheLastOneLeavesNoTrace) {
  auto* control = new TGraphicControl(form.get());
  const TControl::TWindowProc own = [&](TMessage&) { log += "own "; };
  control->SetWindowProc(own);
  const auto hook = [&](std::string name) {
    auto* made = new TElHook(form.get());
    made->OnBeforeProcess = [&, name](TObject*, TMessage& m, bool& handled) { log += name + "< ", handled = m.Key; };
    made->OnAfterProcess = [&, name](TObject*, TMessage&, bool&) { log += name + "> "; };
    made->SetActive(true), made->SetControl(control);
    return made;
  };
  const auto send = [&](bool taken) {
    TMessage message(TMessage::User);
    message.Key = taken;
    return control->Perform(message), TakeLog();
  };
  TElHook *a = hook("a"), *b = hook("b");
  EXPECT_EQ(send(false), "b< a< own b> a> ");
  EXPECT_EQ(send(true), "b< b> a> ");
  a->SetActive(false), a->SetActive(true);
  a->OnBeforeProcess = [&](TObject*, TMessage&, bool&) { a->Free(), b->SetActive(false); };
  EXPECT_EQ(send(false), "own ");
  EXPECT_EQ(control->WindowProc(), own);
  b->SetActive(true);
  control->Free();
  EXPECT_FALSE(b->Active() || b->Control());
}

struct ImageForm : TThemedTest {
  TElImageForm& Made(const std::string& properties) {
    Show("  TElImageForm Back " + properties + R"(
  TLabel Title 300 0 100 20 AutoSize=no
  TImage Shape 0 0 10 10 Visible=no
  TPanel Panel 13 27 200 100
    TElCheckBox Box 5 9 150 80 AutoSize=no ImageForm=Back)");
    return Get<TElImageForm>("Back");
  }
};

TEST_F(ImageForm, ControlsShowThePartThatLiesBehindThem) {
  auto& back = Made("GradientStartColor=clRed GradientEndColor=clBlue");
  auto& box = Get<TElCheckBox>("Box");
  TBitmap picture(170, 230);
  picture.Canvas()->GradientRect({0, 0, 170, 230}, clYellow, clNavy, true);
  picture.Canvas()->FillRect({50, 0, 60, 230}, clLime);
  back.Background() = picture;
  for (int type = bgtTileBitmap; type <= bgtTopLeftBitmap; ++type) {
    back.SetBackgroundType(static_cast<TElBkGndType>(type));
    const TBitmap with = PictureOf(*form);
    box.Parent()->SetVisible(false);
    const TBitmap without = PictureOf(*form);
    box.Parent()->SetVisible(true);
    const TRect beside_the_box{40, 36, 168, 116};
    EXPECT_EQ(Differences(with.Part(beside_the_box), without.Part(beside_the_box)), 0) << type;
    const TColor corner[] = {picture.Pixel(59, 69),  picture.Pixel(169, 229), clTeal, clTeal, clBlue, clBlue,
                             picture.Pixel(169, 229)};
    EXPECT_TRUE(SameColor(without.Pixel(399, 299), corner[type], 2)) << type;
  }
  back.SetBackgroundType(bgtCenterBitmap);
  EXPECT_EQ(PictureOf(*form).Pixel(115 + 55, 200), clLime);
  back.SetBackgroundType(bgtVertGradient);
  back.SetGradientSteps(0);
  EXPECT_EQ(PictureOf(*form).Pixel(399, 299), clRed) << "nothing is left unpainted";
  back.Free();
  EXPECT_EQ(box.ImageForm(), nullptr);
  EXPECT_EQ(PictureOf(*form).Pixel(115 + 55, 200), clTeal);
}

TEST_F(ImageForm, ServesAnotherControlUntilThatEnds) {
  auto& back = Made(
      "Control=Panel BackgroundType=bgtVertGradient GradientSteps=1 GradientStartColor=clRed GradientEndColor=clBlue");
  EXPECT_TRUE(PictureOf(*form).Pixel(14, 28) == clRed && PictureOf(*form).Pixel(1, 1) == clTeal);
  back.Control()->Free();
  EXPECT_EQ(PictureOf(*form).Pixel(1, 1), clRed);
}

TEST_F(ImageForm, ShapesTheWindowAfterItsPicture) {
  auto& back = Made("FormImage=Shape ChangeFormRegion=yes");
  auto& image = Get<TImage>("Shape");
  EXPECT_EQ(form->Region(), nullptr);
  image.Picture().Assign(Strip(16, {clRed, clOlive, clBlue}));
  ASSERT_NE(form->Region(), nullptr);
  EXPECT_TRUE(form->Region()->Contains({3, 3}) && !form->Region()->Contains({20, 3}));
  EXPECT_EQ(back.TransparentColor(), clOlive);
  back.SetChangeFormRegion(false);
  EXPECT_EQ(form->Region(), nullptr);
  image.Picture().Assign(Strip(16, {clBlue, clRed}));
  EXPECT_EQ(form->Region(), nullptr) << "also with another picture";
  back.SetChangeFormRegion(true), image.Free();
  EXPECT_EQ(form->Region(), nullptr);

  const TRegion region =
      themed::CreateRegionFromBitmap(Strip(4, {RGB(12, 10, 10), RGB(9, 10, 10)}), RGB(10, 10, 10), 2);
  EXPECT_TRUE(!region.Contains({1, 1}) && region.Contains({5, 1}));
}

TEST_F(ImageForm, EndsWithAFormThatNobodyFrees) {
  TForm own(nullptr);
  auto* back = new TElImageForm(&own);
  back->SetFormImage(new TImage(&own)), back->SetChangeFormRegion(true);
  back->FormImage()->Picture().Assign(Strip(4, {clRed}));
  EXPECT_NE(own.Region(), nullptr);
}

TEST_F(ImageForm, MovesTheFormByItsBackgroundOrCaption) {
  auto& back = Made("MoveForm=yes");
  const auto moves = [&](int x, int y) {
    const TPoint before = form->BoundsRect().TopLeft(), at = form->ClientToScreen({x, y});
    MoveMouse(at), PressMouse(), MoveMouse(at + TPoint{5, 7}), ReleaseMouse(), MoveMouse(at);
    return form->BoundsRect().TopLeft() == before + TPoint{5, 7};
  };
  form->OnMouseUp = [&](TObject*, TMouseButton button, TShiftState, int, int) {
    log += button == mbRight ? "right" : "";
  };
  EXPECT_TRUE(moves(300, 200) && !moves(350, 10) && !moves(15, 30));
  MoveMouse(*form, 300, 200), ClickMouse(mbRight);
  EXPECT_EQ(TakeLog(), "right");
  back.SetCaptionControl(&Get<TLabel>("Title"));
  EXPECT_TRUE(!moves(300, 200) && moves(350, 10));
  back.SetMoveForm(false);
  EXPECT_FALSE(moves(350, 10));
}

}  // namespace
