/*
 * Tests the picture form on a book that lies in a main window: its outline, its edge on a finer
 * screen, what starts a drag, which events are still heard, and how the shape is stored. SetUp
 * reads the book from a description before it joins the main window at 100, 50, so a point of the
 * book lies that much further along in the main one. Handlers add their names to clicked, and
 * Dragged tells how far the book went. The ImageWindow tests use forms of their own instead.
 */
#include "controls/graphic/forms/image_form.h"

#include <gtest/gtest.h>

#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/published.h"
#include "platform/ui/action.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"

namespace {

// A book that lies open in the main window, as the journal does.
struct ImageForm : testing::Test {
  // Has to be declared before book, which takes it as its owner.
  TOwned<TForm> main{new TForm(nullptr)};
  TForm* book = new TForm(main.get());
  TfcImageForm* image = nullptr;
  TfcLabel *title = nullptr, *link = nullptr;
  std::string clicked;

  void SetUp() override {
    main->SetBounds(0, 0, 1000, 600);
    main->SetColor(clTeal);
    ReadDescription(*book, R"(TForm Book 100 50 726 450 ""
  TfcImageForm Image 0 0 726 450 "" Picture=openbook
  TfcLabel Title 300 100 100 30 "Journal" AutoSize=no Transparent=yes
  TfcLabel Link 300 200 100 30 "Help" AutoSize=no Transparent=yes
  TEdit Edit 60 300 200 26 "")");
    image = dynamic_cast<TfcImageForm*>(book->FindComponent("Image"));
    title = dynamic_cast<TfcLabel*>(book->FindComponent("Title"));
    link = dynamic_cast<TfcLabel*>(book->FindComponent("Link"));
    // The link has a click handler and the title has none; the drag tests rest on that difference.
    link->OnClick = [&](TObject*) { clicked += "link "; };
    main->OnClick = [&](TObject*) { clicked += "main "; };
    book->OnClick = [&](TObject*) { clicked += "book "; };
    book->SetParent(main.get());
    main->Show();
    book->Show();
  }
  TPoint Dragged(TControl& from, int x, int y) {
    const TPoint before = book->BoundsRect().TopLeft();
    // 40 and 30 are both well beyond the tolerance of 5, so the result is either the full way or
    // nothing.
    DragMouse(from, {x, y}, {x + 40, y + 30});
    return book->BoundsRect().TopLeft() - before;
  }
};

TEST_F(ImageForm, HasTheShapeOfItsPicture) {
  EXPECT_EQ(book->BorderStyle(), bsNone);
  const TBitmap shown = PictureOf(*main);
  // This is the book's pixel 1, 1, in the corner that the shape leaves out. The next point is 363,
  // 225 in the book, its middle.
  EXPECT_EQ(shown.Pixel(101, 51), clTeal);
  EXPECT_NE(shown.Pixel(463, 275), clTeal);
  Click(*main, 101, 51);
  EXPECT_EQ(clicked, "main ") << "a click beside the corner reaches what lies below";

  TBitmap disc(100, 80, pf24bit);
  // The bottom left pixel lies outside the square, so with clNone its colour is left out and the
  // square is the shape.
  disc.Canvas()->FillRect({20, 10, 60, 50}, clRed);
  image->GetPicture().Assign(disc);
  image->BuildRegion();
  EXPECT_EQ(book->Region()->Bounds(), (TRect{20, 10, 60, 50}));
  // Neither Assign nor BuildRegion touches the form's size; SetPicture does so further down.
  EXPECT_EQ(book->Width(), 726);
  image->SetTransparentColor(clRed);
  image->BuildRegion();
  // With red left out the shape is reversed: the corner belongs to it and the square is a hole.
  EXPECT_TRUE(book->Region()->Contains({0, 0}));
  EXPECT_FALSE(book->Region()->Contains({30, 30}));
  image->SetPicture(disc);
  EXPECT_EQ(book->BoundsRect(), TRect::Of(100, 50, 100, 80));
  image->GetPicture().Clear();
  image->BuildRegion();
  EXPECT_EQ(book->Region(), nullptr);
  image->SetAutoSize(true);
  // With AutoSize the assignment alone resizes the form, without SetPicture.
  image->GetPicture().Assign(TBitmap(300, 200));
  EXPECT_EQ(book->BoundsRect(), TRect::Of(100, 50, 300, 200));
  EXPECT_EQ(image->BoundsRect(), (TRect{0, 0, 300, 200}));
}

TEST_F(ImageForm, HasNoFringeOnAFineScreen) {
  TBitmap disc(100, 80, pf24bit);
  disc.Canvas()->FillRect({0, 0, 100, 80}, clLime);
  // At a scale of 1.5 the left and top edges fall on 31.5 and 16.5, between two pixels, where
  // colours would blend.
  disc.Canvas()->FillRect({21, 11, 60, 50}, clRed);
  image->SetPicture(disc);
  image->BuildRegion();
  // The book's corner 100, 50 becomes 150, 75 at this scale, and its 100 by 80 pixels become 150
  // by 120.
  const TBitmap shown = PictureOf(*main, 1.5).Part({150, 75, 300, 195});
  EXPECT_GT(CountPixels(shown, clRed), 50 * 50);
  // Red and teal must account for all pixels; a blend with lime would be missing from the sum.
  EXPECT_EQ(CountPixels(shown, clRed) + CountPixels(shown, clTeal), 150 * 120);
}

TEST_F(ImageForm, HearsOfTheMouseAllTheSame) {
  std::string heard;
  const auto listen = [&](TControl& control, const std::string& name) {
    control.OnDblClick = [&, name](TObject*) { heard += name + " twice "; };
    // A handler for the release does not keep a control from being dragged; only those for a click
    // or a press and an action do.
    control.OnMouseUp = [&](auto&&...) { heard += "up "; };
  };
  listen(*image, "picture");
  listen(*title, "title");
  Click(*book, 400, 350);
  EXPECT_EQ(std::exchange(heard, ""), "up ");
  DoubleClick(*title);
  EXPECT_EQ(std::exchange(heard, ""), "up title twice up ");
  Dragged(*title, 5, 5);
  EXPECT_EQ(heard, "") << "the release ends the drag";
}

// A press on the picture closes a list like any other press, and the drag leaves none behind.
TEST_F(ImageForm, APressClosesAnOpenList) {
  auto* combo = new TfcColorCombo(book);
  combo->SetParent(book);
  combo->SetBounds(60, 200, 120, 24);
  // 0 is a plain press, 40 a real drag.
  for (const int distance : {0, 40}) {
    combo->SetFocus();
    combo->DropDown();
    ASSERT_TRUE(combo->IsDroppedDown());
    DragMouse(*book, {400, 350}, {400 + distance, 350});
    EXPECT_FALSE(combo->IsDroppedDown()) << distance;
  }
}

TEST_F(ImageForm, IsDraggedWhereNothingWantsThePress) {
  EXPECT_EQ(Dragged(*book, 400, 350), (TPoint{40, 30}));
  EXPECT_EQ(Dragged(*title, 5, 5), (TPoint{40, 30}));
  EXPECT_EQ(Dragged(*link, 5, 5), (TPoint{0, 0}));
  // The edit has a window of its own, so the press never has the form as its target.
  EXPECT_EQ(Dragged(dynamic_cast<TControl&>(*book->FindComponent("Edit")), 5, 5), (TPoint{0, 0}));
  Click(*link);
  EXPECT_EQ(clicked, "link ");

  const TPoint before = book->BoundsRect().TopLeft();
  MoveMouse(*book, 400, 350);
  PressMouse();
  // Exactly 5 pixels each way, which is still within the tolerance.
  MoveMouse(*book, 405, 345);
  EXPECT_EQ(book->BoundsRect().TopLeft(), before) << "not before the mouse has left the tolerance";
  MoveMouse(*book, 406, 350);
  EXPECT_EQ(book->Left(), before.X + 6);
  ReleaseMouse();
  // After the release a move must no longer take the book along.
  MoveMouse(*book, 500, 350);
  EXPECT_EQ(book->Left(), before.X + 6);
}

TEST_F(ImageForm, AControlWithAnActionKeepsItsClick) {
  auto* action = new TAction(book);
  action->OnExecute = [&](TObject*) { clicked += "action "; };
  // The title has no handler of its own, so the action alone must keep the press from becoming a
  // drag.
  title->SetAction(action);
  Click(*title);
  EXPECT_EQ(clicked, "action ");
}

TEST_F(ImageForm, IsDraggedByItsBarOnly) {
  image->SetCaptionBarControl(title);
  EXPECT_EQ(Dragged(*book, 400, 350), (TPoint{0, 0}));
  EXPECT_EQ(Dragged(*title, 5, 5), (TPoint{40, 30}));
  // The reference to the bar empties when the bar goes, and the whole picture drags the form
  // again.
  title->Free();
  EXPECT_EQ(image->CaptionBarControl(), nullptr);
  EXPECT_EQ(Dragged(*book, 400, 350), (TPoint{40, 30}));
}

TEST_F(ImageForm, MayGoWhileItIsDragged) {
  MoveMouse(*book, 400, 350);
  PressMouse();
  MoveMouse(*book, 420, 350);
  // The book goes with the button still down, so the move and the release that follow must not
  // reach its observer.
  book->Free();
  MoveMouse(*main, 300, 300);
  ReleaseMouse();
  EXPECT_TRUE(TakeErrors().empty());
}

TEST(ImageWindow, IsDraggedOnTheScreen) {
  TOwned<TForm> form(new TForm(nullptr));
  form->SetBounds(50, 60, 200, 100);
  auto* image = new TfcImageForm(form.get());
  image->SetParent(form.get());
  image->SetPicture(TBitmap(200, 100));
  form->Show();
  DragMouse(*form, {50, 50}, {90, 80});
  // The mouse goes 40 to the right and 30 down, which takes the form from 50, 60 to 90, 90.
  EXPECT_EQ(form->BoundsRect(), TRect::Of(90, 90, 200, 100));
}

TEST(ImageWindow, StandsWhereItsDescriptionSays) {
  // Without Align the picture fills the form, alNone keeps the place that was written, and
  // alBottom keeps only its height of 50.
  for (const auto& [align, place] : {std::pair("", TRect{0, 0, 300, 200}),
                                     {" Align=alNone", {10, 20, 110, 70}},
                                     {" Align=alBottom", {0, 150, 300, 200}}}) {
    TOwned<TForm> form(new TForm(nullptr));
    ReadDescription(*form, std::string("TForm Form 0 0 300 200 \"\" BorderStyle=bsNone\n"
                                       "  TfcImageForm Image 10 20 100 50 \"\"") +
                               align);
    EXPECT_EQ(dynamic_cast<TControl&>(*form->FindComponent("Image")).BoundsRect(), place) << align;
  }
}

TEST_F(ImageForm, StoresItsShapeAndTakesItAlongWhenItGoes) {
  const std::vector<TRect> shape = book->Region()->Rects();
  std::string bytes = image->WriteUnpublished().back().second.AsText;
  // 4 bytes for the length and 32 for the header come before the rectangles.
  EXPECT_EQ(bytes.size(), 36 + 16 * shape.size());
  TOwned<TForm> copy(new TForm(nullptr));
  ReadDescription(*copy, WriteDescription(*book));
  ASSERT_TRUE(copy->Region());
  EXPECT_EQ(copy->Region()->Rects(), shape);

  // The first number still tells the full length, which no longer fits the bytes that are left.
  EXPECT_THROW(image->ReadUnpublished("RegionData", bytes.substr(0, 60)), EReadError);
  // Each number has its lowest byte first, so this is the highest one of Bottom and puts it far
  // beyond the limit of 16384.
  bytes[36 + 15] = 0x7F;  // the first rectangle's bottom
  EXPECT_THROW(image->ReadUnpublished("RegionData", bytes), EReadError);

  const TRect bounds = book->Region()->Bounds();
  image->TransformRegion(3, 4);
  EXPECT_EQ(book->Region()->Bounds(), bounds.Moved(3, 4));
  image->GetPicture().Clear();
  // The picture was just cleared, so GetCanvas first gives it a bitmap of the control's size.
  image->GetCanvas()->FillRect({5, 5, 9, 9}, clRed);
  image->BuildRegion();
  EXPECT_EQ(book->Region()->Bounds(), (TRect{5, 5, 9, 9}));
  image->Free();
  EXPECT_FALSE(book->Region());
}

}  // namespace
