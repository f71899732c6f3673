// A form inside the main window, shaped by a picture.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "controls/graphic/forms/image_form.h"
#include "platform/ui/testing.h"

namespace {

// A form inside another form: book has main as its parent, gets its shape from a picture, and
// carries a button and an edit. The tests check that input, results and focus find the right one
// of the two.
struct Shaped : testing::Test {
  TOwned<TForm> main{New<TForm>(nullptr)};
  TForm* book = nullptr;
  TfcImageForm* image = nullptr;
  TmeFocusImage* button = nullptr;
  TwwDBEdit* edit = nullptr;

  void SetUp() override {
    main->SetBounds(0, 0, 1000, 600);
    main->SetColor(clTeal);
    book = New<TForm>(main.get());
    image = new TfcImageForm(book);
    image->SetParent(book);
    image->GetPicture().LoadFromFile("resources/pictures/openbook.gif");
    book->SetBounds(100, 50, 726, 450);
    // The shape is taken from the picture, so this has to come after loading it.
    image->BuildRegion();
    button = new TmeFocusImage(book);
    button->SetCaption("&Exit");
    button->SetParent(book);
    // Smallest and largest size are the same, so neither caption nor picture can change the
    // button's 60 by 32.
    button->SetConstraints({60, 32, 60, 32});
    button->SetBounds(600, 400, 60, 32);
    edit = new TwwDBEdit(book);
    edit->SetParent(book);
    edit->SetBounds(60, 100, 200, 26);
    book->SetParent(main.get());
    main->Show();
    book->Show();
  }
};

TEST_F(Shaped, ControlsOnItWork) {
  int clicks = 0;
  button->OnClick = [&](TObject*) { ++clicks; };
  button->SetModalResult(5);
  Click(*button);
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(book->ModalResult(), 5) << "results belong to the nearest form";
  EXPECT_EQ(main->ModalResult(), 0);
  Click(*edit);
  TypeText("Zoe");
  EXPECT_EQ(edit->Text(), "Zoe");
  EXPECT_EQ(book->ActiveControl(), edit);
  // Both forms name the edit: the inner one because it holds it, the outer one because the focus
  // lies somewhere within it.
  EXPECT_EQ(main->ActiveControl(), edit);
  EXPECT_TRUE(book->Active());
}

}  // namespace
