/*
 * Puts a check box on a form next to a button, binds it to a one-record memory table where a test
 * needs one, and drives it with simulated mouse and keys. The tests follow a tick from the control
 * into the field and back: pending in the box at first, written when the focus moves to the button
 * or the record is posted, and taken back by Escape before that. Others check captions, pictures
 * and copies by counting pixels. Each test gets a fresh form, with the focus on the button.
 */
#include "controls/edit/check_box.h"

#include <gtest/gtest.h>

#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

struct CheckBox : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwCheckBox& box = *new TwwCheckBox(form.get());
  TButton& button = *new TButton(form.get());

  CheckBox() {
    // Empties the error list, so that the check in the destructor sees only what this test caused.
    TakeErrors();
    form->SetBounds(0, 0, 300, 200);
    box.SetParent(form.get());
    box.SetBounds(10, 10, 150, 22);
    box.SetCaption("&Secret");
    button.SetParent(form.get());
    button.SetBounds(200, 10, 60, 25);
    table.FieldDefs().Add({"Text", ftString, 10});
    table.FieldDefs().Add({"Flag", ftBoolean});
    // Flag is true here, so a box bound to it starts ticked and the first click or space unticks
    // it.
    table.AddRecord({"y", true});
    table.Open();
    source.SetDataSet(&table);
    form->Show();
    button.SetFocus();
  }
  ~CheckBox() override { EXPECT_TRUE(TakeErrors().empty()); }

  void Bind(const char* field) {
    box.SetDataSource(&source);
    box.SetDataField(field);
  }
};

TEST_F(CheckBox, ForANumberItKeepsItsSide) {
  // The column is added while the table is closed; the second Bind then moves the same box from a
  // boolean to a number.
  table.Close();
  table.FieldDefs().Add({"Number", ftInteger});
  table.Open();
  box.SetBiDiMode(bdRightToLeft);
  Bind("Flag");
  EXPECT_TRUE(box.UseRightToLeftAlignment());
  Bind("Number");
  EXPECT_FALSE(box.UseRightToLeftAlignment());
}

TEST_F(CheckBox, MapsTexts) {
  box.SetValueChecked("Yes; Y");
  box.SetValueUnchecked("No;N");
  box.SetNullAndBlankState(cbGrayed);
  Bind("Text");
  TField& field = table.FieldByName("Text");
  table.Edit();
  struct {
    const char* Text;
    TCheckBoxState State;
  } cases[] = {{"y", cbChecked}, {"NO", cbUnchecked}, {"maybe", cbGrayed}, {"", cbGrayed}};
  // "y" matches the second text of "Yes; Y" in spite of the blank and the case; "maybe" and the
  // empty text match neither list and show the grayed state.
  for (const auto& one : cases) {
    field.SetAsString(one.Text);
    EXPECT_EQ(box.State(), one.State) << one.Text;
  }
  field.SetAsString("n");
  Click(box);
  table.Post();
  EXPECT_EQ(field.AsString(), "Yes") << "the first one, without its blanks";
  field.DataSet()->Edit();
  field.SetAsString("perhaps");
  table.Post();
  EXPECT_EQ(field.AsString(), "perhaps") << "nothing changes until it is ticked";
}

TEST_F(CheckBox, GoesThroughThreeStates) {
  Bind("Flag");
  box.SetAllowGrayed(true);
  box.SetNullAndBlankState(cbGrayed);
  TField& field = table.FieldByName("Flag");
  // From the ticked record, three presses of space go round once: unticked, grayed, ticked.
  const TCheckBoxState states[] = {cbUnchecked, cbGrayed, cbChecked};
  for (const TCheckBoxState state : states) {
    box.SetFocus();
    TypeKey(VK_SPACE);
    EXPECT_EQ(box.State(), state);
    // Leaving the box writes its state to the field, where grayed becomes null.
    button.SetFocus();
    EXPECT_EQ(field.IsNull(), state == cbGrayed);
    EXPECT_EQ(!field.IsNull() && field.AsBoolean(), state == cbChecked);
  }
}

TEST_F(CheckBox, TakesOnlyWholeClicksAndKeys) {
  // Pressed over the box but released over the button, so no click comes of it; the keyboard case
  // below goes the other way.
  MoveMouse(box);
  PressMouse();
  MoveMouse(button);
  ReleaseMouse();
  EXPECT_FALSE(box.Checked());
  button.SetFocus();
  PressKey(VK_SPACE);
  box.SetFocus();
  ReleaseKey(VK_SPACE);
  EXPECT_FALSE(box.Checked());
  Click(box, 60, 11);
  EXPECT_TRUE(box.Checked()) << "the caption belongs to it";
  // The S comes from the ampersand in "&Secret".
  TypeKey('S', {ssAlt});
  EXPECT_FALSE(box.Checked());
  box.SetReadOnly(true);
  Click(box);
  EXPECT_FALSE(box.Checked());
}

TEST_F(CheckBox, EscapeTakesBack) {
  Bind("Flag");
  Click(box);
  EXPECT_FALSE(box.Checked());
  TypeKey(VK_ESCAPE);
  EXPECT_TRUE(box.Checked());

  // Once the tick is in the field, Escape is the dialog's.
  button.SetCancel(true);
  int cancelled = 0;
  button.OnClick = [&](TObject*) { ++cancelled; };
  // This tick is still pending in the box, so Escape takes it back and does not reach the Cancel
  // button.
  Click(box);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(cancelled, 0);
  Click(box);
  static_cast<TFieldDataLink*>(box.DataLink())->UpdateRecord();  // as work is put aside
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(cancelled, 1);
  EXPECT_FALSE(box.Checked());

  // A field that refuses the value keeps the focus in the box; Escape drops the pending tick, and
  // then the focus can leave.
  table.FieldByName("Flag").OnValidate = [](TField*) { throw EDatabaseError("no"); };
  Click(box);
  EXPECT_THROW(button.SetFocus(), EDatabaseError);
  EXPECT_TRUE(box.Focused());
  TypeKey(VK_ESCAPE);
  button.SetFocus();
  EXPECT_TRUE(button.Focused());
}

TEST_F(CheckBox, CaptionsAndPictures) {
  box.SetDynamicCaption(true);
  EXPECT_EQ(box.Caption(), "False");
  box.SetDisplayValueChecked("Open");
  std::string heard;
  // The handler reads the caption itself, which shows that it has changed before OnClick runs.
  box.OnClick = [&](TObject*) { heard = box.Caption(); };
  Click(box);
  EXPECT_EQ(heard, "Open");

  TImageList& images = *new TImageList(form.get());
  images.SetWidth(20);
  images.SetHeight(20);
  // A strip of two 20 by 20 pictures: red at index 0 for unticked, blue at index 1 for ticked.
  // Each covers 400 pixels.
  TBitmap picture(40, 20);
  picture.Canvas()->FillRect({0, 0, 20, 20}, clRed);
  picture.Canvas()->FillRect({20, 0, 40, 20}, clBlue);
  images.Add(picture);
  box.SetImages(&images);
  EXPECT_EQ(CountPixels(PictureOf(box), clBlue), 400);
  box.SetChecked(false);
  EXPECT_EQ(CountPixels(PictureOf(box), clRed), 400);
  // The list has no third picture for this state, so neither colour may appear.
  box.SetState(cbGrayed);
  EXPECT_EQ(CountPixels(PictureOf(box), clRed) + CountPixels(PictureOf(box), clBlue), 0);

  struct TBoxed : TwwCheckBox {
    explicit TBoxed(TComponent* owner) : TwwCheckBox(owner) { BoxedImage = true; }
  };
  auto& boxed = *new TBoxed(form.get());
  boxed.SetBounds(10, 50, 60, 30);
  boxed.SetParent(form.get());
  boxed.SetImages(&images);
  EXPECT_EQ(CountPixels(PictureOf(boxed), clRed), 400);
  // The line is a frame of 22 by 22 around the picture: 484 - 400 = 84 pixels, or 4 * 21.
  EXPECT_EQ(CountPixels(PictureOf(boxed), clBlack), 4 * 21) << "a line around it";
  images.Free();
  EXPECT_EQ(box.Images(), nullptr);
}

TEST_F(CheckBox, ACopyShowsTheRecord) {
  Bind("Flag");
  table.Edit();
  // Paints a copy on white paper and counts the tick's colour where the glyph stands.
  auto copy = [&] {
    TBitmap paper(150, 22);
    const auto canvas = paper.Canvas();
    canvas->FillRect({0, 0, 150, 22}, clWhite);
    box.PaintCopy(*canvas, {0, 0, 150, 22});
    return CountPixels(paper, {3, 6, 12, 16}, StringToColor("pine"), 40);
  };
  EXPECT_GT(copy(), 10);
  // This changes the control but not the field, so the copy must still show the tick.
  box.SetState(cbUnchecked);
  EXPECT_GT(copy(), 10) << "not what the control itself shows";
  table.FieldByName("Flag").SetAsBoolean(false);
  EXPECT_EQ(copy(), 0);
}

}  // namespace
