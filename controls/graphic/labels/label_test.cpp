/*
 * Checks a label by what shows from outside: its bounds after a change of caption, the pixels it
 * leaves in a picture of its form, the focus after a key, and the commands it takes. Both fixtures
 * give a test a fresh form with one label; the second adds a dataset of two records, which the
 * test itself connects to the label. Steps within a test build on each other, so their order
 * matters.
 */
#include "controls/graphic/labels/label.h"

#include <gtest/gtest.h>

#include "platform/core/published.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/action.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"

namespace {

// The form owns the label and frees it, so a plain pointer is enough. One test counts on the 65 by
// 17 set here.
struct Label : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  TfcLabel* label = new TfcLabel(form.get());
  void SetUp() override {
    form->SetBounds(0, 0, 300, 200);
    label->SetParent(form.get());
    label->SetBounds(20, 20, 65, 17);
  }
};

TEST_F(Label, HasTheSizeOfItsText) {
  label->SetCaption("Show");
  const TSize size{label->Width(), label->Height()};
  EXPECT_EQ(size, (TSize{TextWidth(label->Font(), "Show") + 1, FontMetrics(label->Font()).Height}));
  label->TextOptions().SetStyle(fclsOutline);
  // An outline puts a copy of the text one pixel away on either side, which makes 2.
  EXPECT_EQ(label->Width(), size.Width + 2);
  label->TextOptions().SetStyle(fclsDefault);
  label->TextOptions().SetAlignment(taRightJustify);
  const int right = label->BoundsRect().Right;
  label->SetCaption("Show Title");
  EXPECT_EQ(label->BoundsRect().Right, right);
  EXPECT_LT(label->Left(), 20);
  label->SetAutoSize(false);
  label->SetCaption("S");
  EXPECT_EQ(label->BoundsRect().Right, right);
  EXPECT_GT(label->Width(), size.Width);
}

TEST_F(Label, WrapsInTheWidthThatItWasGiven) {
  label->SetBounds(20, 20, 160, 17);
  label->TextOptions().SetWordWrap(true);
  const std::string sentence = "The grey mare won her class in the rain, and nobody was there to see it.";
  label->SetCaption(sentence);
  const TRect at_once = label->BoundsRect();
  EXPECT_GT(at_once.Width(), 100);
  label->SetCaption("Hi");
  EXPECT_LT(label->Width(), 40);
  // The label is now under 40 wide, yet the sentence must wrap in the 160 that it was given, not
  // in the width that "Hi" left behind.
  label->SetCaption(sentence);
  EXPECT_EQ(label->BoundsRect(), at_once);
}

TEST_F(Label, StandsAtTheOtherSideFromRightToLeft) {
  label->SetAutoSize(false);
  label->SetBounds(0, 0, 300, 20);
  label->SetTransparent(true);
  label->SetCaption("Show");
  // Each half of the label is 150 by 20, or 3000 pixels; fewer in the form's colour mean that text
  // is there.
  const auto written_in = [&](int left) {
    const TBitmap part = PictureOf(*form).Part(TRect::Of(left, 0, 150, 20));
    return CountPixels(part, form->Color()) < 150 * 20;
  };
  EXPECT_TRUE(written_in(0) && !written_in(150));
  form->SetBiDiMode(bdRightToLeft);
  EXPECT_TRUE(!written_in(0) && written_in(150));
  label->TextOptions().SetAlignment(taRightJustify);
  EXPECT_TRUE(written_in(0) && !written_in(150));
}

TEST_F(Label, FromADescription) {
  ReadDescription(*form, R"(TForm Form 0 0 300 200 ""
  TfcLabel TitleLabel 10 10 100 20 "Points" AutoSize=no Transparent=yes TextOptions.Style=fclsOutline
    TextOptions.ExtrudeEffects.Enabled=yes TextOptions.ExtrudeEffects.FarColor=tan TextOptions.VAlignment=vaVCenter
  TfcLabel Wide 10 40 5 5 "A caption that needs its room")");
  auto& title = dynamic_cast<TfcLabel&>(*form->FindComponent("TitleLabel"));
  EXPECT_EQ(title.BoundsRect(), TRect::Of(10, 10, 100, 20));
  EXPECT_EQ(title.TextOptions().Style(), fclsOutline);
  EXPECT_EQ(title.TextOptions().ExtrudeEffects().FarColor(), StringToColor("tan"));
  // AutoSize is on unless the description says otherwise, so the 5 by 5 in it gives way to the
  // size of the text.
  EXPECT_GT(dynamic_cast<TControl&>(*form->FindComponent("Wide")).Width(), 100);
}

TEST_F(Label, LiesOnColorOrOnWhatIsThere) {
  form->SetColor(clTeal);
  label->SetAutoSize(false);
  label->SetColor(clYellow);
  // 65 * 17 is 1105: with nothing written yet, Color fills the label to its edges.
  EXPECT_EQ(CountPixels(PictureOf(*form), clYellow), 65 * 17);
  label->SetTransparent(true);
  EXPECT_EQ(CountPixels(PictureOf(*form), clYellow), 0);
  label->SetCaption("WW");
  EXPECT_GT(CountPixels(PictureOf(*form), ColorToRGB(label->Font().Color())), 0);
  const TBitmap before = PictureOf(*form);
  label->SetEnabled(false);
  // Disabled text is written in the shade colour over a highlight one pixel down and to the right,
  // which changes its own pixels and those beside it.
  EXPECT_GT(Differences(before, PictureOf(*form)), 10);
}

TEST_F(Label, LeadsToItsControl) {
  auto* other = new TEdit(form.get());
  auto* edit = new TEdit(form.get());
  for (TEdit* one : {other, edit}) one->SetParent(form.get());
  form->Show();
  label->SetCaption("&Judge");
  label->SetFocusControl(edit);
  other->SetFocus();
  TypeKey('J', {ssAlt});
  EXPECT_TRUE(edit->Focused());
  other->SetFocus();
  // Without toShowAccel the & is an ordinary character, and Alt+J must leave the focus where it
  // is.
  label->TextOptions().SetOptions({});
  TypeKey('J', {ssAlt});
  EXPECT_TRUE(other->Focused()) << "the mark is shown as it is";
  label->TextOptions().SetOptions({toShowAccel});
  edit->Free();
  EXPECT_EQ(label->FocusControl(), nullptr);
  // No result is checked here: the key must simply do no harm once the control it led to has been
  // freed.
  TypeKey('J', {ssAlt});
}

struct FieldLabel : Label {
  TMemoryDataSet* places = new TMemoryDataSet(form.get());
  TDataSource* source = new TDataSource(form.get());
  void SetUp() override {
    Label::SetUp();
    places->FieldDefs().Add({"Horse", ftString, 10});
    places->FieldDefs().Add({"Place", ftInteger});
    places->FieldDefs().Add({"Day", ftDate});
    places->AddRecord({"Star", 1, "6/14/2025"});
    places->AddRecord({"Moon", 2, "6/15/2025"});
    places->Open();
    source->SetDataSet(places);
  }
};

TEST_F(FieldLabel, OnlyWordsChangeSides) {
  form->SetBiDiMode(bdRightToLeft);
  label->SetAutoSize(false);
  label->SetBounds(0, 0, 300, 20);
  label->SetTransparent(true);
  label->SetDataSource(source);
  // The second value says whether text is expected in the left half. Words move to the right with
  // the reading direction, while the number and the date stay.
  for (const auto& [field, left] : {std::pair{"Horse", false}, {"Place", true}, {"Day", true}}) {
    label->SetDataField(field);
    EXPECT_EQ(CountPixels(PictureOf(*form).Part({0, 0, 150, 20}), form->Color()) < 150 * 20, left) << field;
  }
}

TEST_F(FieldLabel, TakesTheCommandsForItsDataSet) {
  auto& next = *new TDataSetAction(form.get());
  next.SetCommand(dcNext);
  EXPECT_FALSE(label->UpdateAction(next) || label->ExecuteAction(next));
  label->SetDataSource(source);
  label->SetDataField("Horse");
  EXPECT_TRUE(label->UpdateAction(next) && label->ExecuteAction(next));
  EXPECT_EQ(label->Caption(), "Moon");
  // Goes past the second and last record. The label still answers for the action, but only to
  // disable it.
  places->Next();
  EXPECT_TRUE(label->UpdateAction(next));
  EXPECT_FALSE(next.Enabled() || label->ExecuteAction(next));

  next.SetDataSource(new TDataSource(form.get()));
  EXPECT_FALSE(label->UpdateAction(next)) << "it is for another dataset";
  EXPECT_FALSE(label->ExecuteAction(*new TAction(form.get())));
}

TEST_F(Label, ShowsItsField) {
  TOwned<TMemoryDataSet> points(new TMemoryDataSet(nullptr));
  points->FieldDefs().Add({"First", ftInteger});
  points->AddRecord({7});
  points->AddRecord({12});
  points->Open();
  auto* source = new TDataSource(form.get());
  source->SetDataSet(points.get());
  label->SetCaption("none");
  label->SetDataSource(source);
  // A source alone is not enough: until a field is named, the label keeps its own caption.
  EXPECT_EQ(label->Caption(), "none");
  label->SetDataField("First");
  EXPECT_EQ(label->Caption(), "7");
  points->Next();
  EXPECT_EQ(label->Caption(), "12");

  TBitmap cell(40, 20);
  label->SetTransparent(true);
  const std::string text = "WWW";
  label->PaintCopy(*cell.Canvas(), {0, 0, 40, 20}, {&text});
  // The cell has 40 * 20 = 800 pixels, and since a transparent label lays no ground, those that
  // are not white are text.
  EXPECT_LT(CountPixels(cell, clWhite), 800);
  EXPECT_EQ(label->Caption(), "12");

  source->Free();
  EXPECT_EQ(label->DataSource(), nullptr);
  label->SetAutoSize(false);
  dynamic_cast<TFieldDataLink*>(label->DataLink())->DataSourceFixed = true;
  try {
    label->SetAutoSize(true);
    ADD_FAILURE();
  } catch (const EDatabaseError& error) {
    EXPECT_EQ(error.Message(), "Operation not allowed in a DBCtrlGrid");
  }
}

}  // namespace
