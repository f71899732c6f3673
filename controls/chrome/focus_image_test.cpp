/*
 * Drives TmeFocusImage buttons on a shown form with simulated mouse and keys, then reads back
 * pixels, bounds and events. The fixture builds the same form for each test: an image list of four
 * plainly coloured pictures, an edit that can hold the focus, and two buttons whose OnClick writes
 * their caption into log. Where a test clears log between steps, the next expected list covers
 * just the input since then.
 */
#include "controls/chrome/focus_image.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/core/description.h"
#include "platform/graphics/text.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"

namespace {

using testing::ElementsAre;

struct FocusImage : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TImageList* images = new TImageList(form.get());
  TEdit* edit = nullptr;
  TmeFocusImage *ok = nullptr, *cancel = nullptr;
  std::vector<std::string> log;

  void SetUp() override {
    images->SetWidth(32);
    images->SetHeight(32);
    // The list cuts the strip into pictures of 32 by 32, so the indexes 0 to 3 exist and 4 does
    // not.
    TBitmap strip(128, 32);
    const auto canvas = strip.Canvas();
    canvas->FillRect({0, 0, 32, 32}, clRed);      // 0: up
    canvas->FillRect({32, 0, 64, 32}, clBlue);    // 1: over
    canvas->FillRect({64, 0, 96, 32}, clPurple);  // 2: disabled
    canvas->FillRect({96, 0, 128, 32}, clLime);   // 3: down
    images->Add(strip);
    form->SetBounds(100, 100, 400, 300);
    edit = new TEdit(form.get());
    edit->SetParent(form.get());
    edit->SetBounds(10, 10, 100, 26);
    edit->SetTabStop(true);
    ok = Add("    &Ok", 100);
    cancel = Add("    &Cancel", 150);
    form->Show();
  }
  TmeFocusImage* Add(const std::string& caption, int top) {
    auto* button = new TmeFocusImage(form.get());
    button->SetCaption(caption);
    button->SetImages(images);
    button->SetImageIndexUp(0);
    button->SetCaptionAlign(taCenter);
    button->SetBounds(10, top, button->Width(), button->Height());
    button->SetShowMouseFocus(false);
    // From "    &Ok" StripHotkey leaves "    Ok" and substr(4) drops the four blanks, so log gets
    // "Ok".
    button->OnClick = [this, button](TObject*) { log.push_back(StripHotkey(button->Caption()).substr(4)); };
    return button;
  }
  // Two pixels from the left and halfway down a 32 pixel picture: the blanks that start the
  // captions keep letters off this spot.
  static TColor Picture(TmeFocusImage& button) { return PictureOf(button).Pixel(2, 16); }
};

// Down falls back to the picture for over, but a disabled button without a picture of its own
// shows nothing rather than the one for up.
TEST_F(FocusImage, PictureFollowsTheState) {
  ok->SetImageIndexOver(1);
  EXPECT_EQ(Picture(*ok), clRed);
  MoveMouse(*ok);
  EXPECT_EQ(Picture(*ok), clBlue);
  PressMouse();
  EXPECT_EQ(Picture(*ok), clBlue) << "without a picture of its own";
  ok->SetImageIndexDown(3);
  EXPECT_EQ(Picture(*ok), clLime);
  ReleaseMouse();
  EXPECT_EQ(Picture(*ok), clBlue);
  MoveMouse(*edit);
  EXPECT_EQ(Picture(*ok), clRed);
  ok->SetEnabled(false);
  EXPECT_EQ(CountPixels(PictureOf(*ok), clRed), 0) << "none is shown";
  ok->SetImageIndexDisable(2);
  EXPECT_EQ(Picture(*ok), clPurple);
  ok->SetImageIndexDisable(4);
  EXPECT_EQ(ok->ImageIndexDisable(), 2) << "there is no such picture";
  ok->SetImages(nullptr);
  EXPECT_EQ(ok->ImageIndexUp(), -1);
}

TEST_F(FocusImage, Strips) {
  // Cells share the width evenly: 100 / 4 = 25, 64 / 2 = 32. The count is not simply width by
  // height, since 64 / 20 would give 3.
  const struct { int Width, Cells; } cases[] = {{100, 4}, {64, 2}, {30, 1}, {16, 1}};
  for (const auto& one : cases) {
    TmeFocusImage* button = Add("", 200);
    button->Glyph() = TBitmap(one.Width, 20);
    EXPECT_EQ(button->NumGlyphs(), one.Cells) << one.Width;
    EXPECT_EQ(button->Width(), one.Width / one.Cells);
    button->Free();
  }
  TBitmap strip(100, 20);
  // The cells follow the order of TmeGlyphTypes: up, disabled, down, over. The image list in SetUp
  // is ordered differently.
  const TColor colors[] = {clRed, clPurple, clLime, clBlue};
  for (int i = 0; i < 4; ++i) strip.Canvas()->FillRect({i * 25, 0, i * 25 + 25, 19}, colors[i]);
  ok->SetCaptionShow(false);
  ok->Glyph() = strip;
  auto picture = [&] { return PictureOf(*ok).Pixel(12, 10); };
  EXPECT_EQ(picture(), clRed);
  MoveMouse(*ok, 12, 10);
  EXPECT_EQ(picture(), clBlue);
  PressMouse();
  EXPECT_EQ(picture(), clLime);
  ReleaseMouse();
  ok->SetEnabled(false);
  EXPECT_EQ(picture(), clPurple);
  ok->SetGlyphsUsed({gbUp, gbMouseOver});
  ok->SetNumGlyphs(1);
  ok->SetGlyphsUsed({gbUp, gbDown});
  EXPECT_TRUE(ok->GlyphsUsed().Has(gbMouseOver)) << "more members than cells";
}

TEST_F(FocusImage, HasTheSizeOfItsContent) {
  const int text = TextWidth(ok->Font(), "    &Ok") + 2;
  // A centred caption lies over the picture, so the wider of the two counts; at the right it
  // stands beside the picture and the widths add up. With tlBottom the same happens to the
  // heights.
  EXPECT_EQ(ok->Width(), std::max(text, 32));
  EXPECT_EQ(ok->Height(), 32);
  ok->SetCaptionAlign(taRightJustify);
  EXPECT_EQ(ok->Width(), text + 32);
  ok->SetCaptionLayout(tlBottom);
  EXPECT_EQ(ok->Height(), 32 + FontMetrics(ok->Font()).Height + 2);
  ok->SetCaptionShow(false);
  EXPECT_EQ(ok->Width(), 32);
  ok->SetConstraints({90, 40, 90, 40});
  // The caption is still hidden, so the content is 32 by 32 and the constraints alone bring it to
  // 90 by 40.
  ok->SetCaption("    &Save all of them");
  EXPECT_EQ(ok->Width(), 90);
  EXPECT_EQ(ok->Height(), 40);
}

TEST_F(FocusImage, HoverShowsTheOtherFont) {
  ok->SetShowMouseFocusCaption(true);
  ok->FontFocused().SetHeight(-40);
  ok->FontFocused().SetColor(clFuchsia);
  const TRect normal = ok->BoundsRect();
  EXPECT_EQ(CountPixels(PictureOf(*ok), clFuchsia), 0);
  MoveMouse(*ok, ok->Width() - 2, 2);
  EXPECT_GT(ok->Width(), normal.Width());
  EXPECT_EQ(ok->BoundsRect().TopLeft(), normal.TopLeft());
  EXPECT_GT(CountPixels(PictureOf(*ok), clFuchsia), 10);
  MoveMouse(*edit);
  EXPECT_EQ(ok->BoundsRect(), normal);

  ok->SetCaptionShow(false);
  ok->SetShowTabFocusCaption(true);
  ok->SetFocus();
  EXPECT_GT(CountPixels(PictureOf(*ok), clFuchsia), 10) << "a hidden caption shows with the focus";
  edit->SetFocus();
  EXPECT_EQ(CountPixels(PictureOf(*ok), clFuchsia), 0);
}

TEST_F(FocusImage, Keys) {
  ok->SetDefault(true);
  cancel->SetCancel(true);
  edit->SetFocus();
  TypeKey(VK_RETURN);
  EXPECT_THAT(log, ElementsAre("Ok")) << "the default one";
  log.clear();
  edit->SetFocus();
  // "c" and "o" are the buttons' own letters, but the edit has the focus and Alt is not down.
  TypeKey(VK_RETURN, {ssShift});
  TypeText(" co");
  EXPECT_THAT(log, ElementsAre()) << "all of that is text";
  cancel->SetFocus();
  TypeKey(VK_RETURN);
  TypeText(" ");
  EXPECT_THAT(log, ElementsAre("Cancel", "Cancel")) << "the one with the focus";
  log.clear();
  TypeText("o");
  TypeKey(VK_ESCAPE);
  edit->SetFocus();
  TypeKey('O', {ssAlt});
  EXPECT_THAT(log, ElementsAre("Cancel", "Ok")) << "letters need Alt";
  log.clear();
  ok->SetEnabled(false);
  TypeKey('O', {ssAlt});
  EXPECT_THAT(log, ElementsAre());
}

TEST_F(FocusImage, AnswersAForm) {
  TOwned<TForm> dialog(New<TForm>(nullptr));
  auto* button = new TmeFocusImage(dialog.get());
  button->SetModalResult(mrYes);
  std::string seen;
  // mrYes is 6: the handler reads the form's result while it runs, so the button must set it
  // before OnClick.
  button->OnClick = [&](TObject*) { seen = std::to_string(dialog->ModalResult()); };
  AnswerModal([&](TCustomForm&) { Click(*button); });
  EXPECT_EQ(dialog->ShowModal(), mrYes);
  EXPECT_EQ(seen, "6") << "the handler may change it";
}

// What stands in the field is wrong, so it keeps the focus: nothing may be saved then.
TEST_F(FocusImage, NoClickWhileAFieldRefuses) {
  ok->SetModalResult(mrOk);
  edit->SetFocus();
  edit->OnExit = [](TObject*) { throw EConvertError("not a date"); };
  Click(*ok);
  EXPECT_THAT(TakeErrors(), ElementsAre("not a date"));
  // The other way to refuse: no error, the edit just takes the focus back.
  edit->OnExit = [&](TObject*) { edit->SetFocus(); };
  Click(*ok);
  EXPECT_THAT(log, ElementsAre());
  EXPECT_EQ(form->ModalResult(), mrNone);
  cancel->SetModalResult(mrCancel);
  Click(*cancel);
  EXPECT_EQ(form->ModalResult(), mrCancel) << "one can always leave";
  // The form is destroyed after the test and may take the focus from the edit once more; the
  // handler must not run then.
  edit->OnExit = nullptr;
}

TEST_F(FocusImage, MayEndInItsClick) {
  // The handler frees the sender, so the click must not touch the button once OnClick returns, nor
  // may the form keep it as the control under the mouse.
  ok->OnClick = [&](TObject*) { ok->Free(); };
  Click(*ok);
  MoveMouse(*edit);
  EXPECT_EQ(form->ControlAtPos({12, 110}, true, true), nullptr);
}

TEST_F(FocusImage, HearsNothingBehindAnotherWindow) {
  ok->OnMouseEnter = [&](TObject*) { log.push_back("enter"); };
  ok->OnMouseLeave = [&](TObject*) { log.push_back("leave"); };
  TOwned<TForm> other(New<TForm>(nullptr));
  // This window starts at 600 while the form ends at 500, so nothing is covered: being active is
  // what decides.
  other->SetBounds(600, 100, 100, 100);
  other->Show();
  MoveMouse(*ok);
  MoveMouse(*edit);
  EXPECT_THAT(log, ElementsAre());
  form->Show();
  MoveMouse(*ok);
  MoveMouse(*edit);
  EXPECT_THAT(log, ElementsAre("enter", "leave"));
}

TEST_F(FocusImage, LiesOnAPicture) {
  auto* image = new TImage(form.get());
  image->SetParent(form.get());
  image->SetBounds(0, 90, 200, 100);
  TBitmap picture(200, 100);
  picture.Canvas()->FillRect({0, 0, 200, 100}, clAqua);
  picture.Canvas()->FillRect({0, 0, 43, 100}, clYellow);
  image->Picture().Assign(picture);
  ok->SetGraphicOnTopOf(image);
  // The border between yellow and aqua in the button's coordinates: 43 - 10 = 33. Column 32 is the
  // first one right of the picture and row 0 lies above the caption, so the background shows
  // there.
  const int middle = 43 - ok->Left();
  EXPECT_EQ(PictureOf(*ok).Pixel(middle - 1, 0), middle <= 32 ? clRed : clYellow);
  EXPECT_EQ(PictureOf(*ok).Pixel(middle, 0), clAqua);
  image->Free();
  EXPECT_EQ(ok->GraphicOnTopOf(), nullptr);
  EXPECT_EQ(CountPixels(PictureOf(*ok), clAqua), 0);
}

}  // namespace
