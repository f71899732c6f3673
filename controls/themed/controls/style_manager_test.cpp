#include "controls/themed/controls/style_manager.h"

#include "controls/themed/base/string_pool.h"
#include "controls/themed/controls/controls_testing.h"
#include "controls/themed/controls/labels.h"
#include "controls/themed/controls/popup_button.h"

namespace {

struct StyleManager : TThemedTest {
  TElStyleManager* styles = new TElStyleManager(form.get());

  void Load(const std::string& text) { styles->ReadUnpublished("Style", text); }
  TElPopupButton& Styled(const std::string& name) {
    auto* button = new TElPopupButton(form.get());
    button->SetStyleName(name);
    button->SetStyleManager(styles);
    return *button;
  }
};

TEST_F(StyleManager, LaterStylesWinOverWhatTheyInherit) {
  Load(
      "[(Default)]\nTag=1\nMargin=1\nSpacing=1\nGroupIndex=1\n[TElPopupButton]\nMargin=2\nSpacing=2\n"
      "[.Named]\nSpacing=3\n[.A]\nInheritsFrom=.B\nMargin=4\n[.B]\nInheritsFrom=.A\nMargin=5\nSpacing=5\n"
      "[.Jump]\nStyleName=.Back\n[.Back]\nStyleName=.Jump");
  const std::pair<const char*, int> cases[] = {{"", 111},   {"any", 122},      {".Named", 123},
                                               {".A", 145}, {".Missing", 122}, {".Jump", 122}};
  for (const auto& [name, expected] : cases) {
    const auto& button = Styled(name);
    EXPECT_EQ(100 * button.GroupIndex() + 10 * button.Margin() + button.Spacing(), expected) << name;
  }
  EXPECT_FALSE(styles->Store().KeyExists("\\.Missing"));
}

TEST_F(StyleManager, SetsWhatFitsAndSkipsTheRest) {
  Load(
      "[(Default)]\nFont.Color|TColor=clRed\nFont.Style=[fsBold, fsItalic]\nColor|Integer=clRed\nLinkColor=$00FF00\n"
      "Flat=true\nLayout=2\nPopupPlace=9\nAlignment=taLeftJustify\nCaption=Hello\nSpacing=true\nNothing=1\n"
      "LinkStyle=[fsNothing]\nPopupMenu.AutoPopup=false\nItems[0]=one\nItems[1]=two\nIcon=454C 1 00");
  TMemoryStream picture;
  TBitmap(5, 3).SaveToStream(picture);
  styles->Store().WriteBinary("\\(Default)", "Glyph", picture.Bytes());
  auto* button = new TElPopupButton(form.get());
  button->SetPopupMenu(new TPopupMenu(form.get()));
  button->SetStyleManager(styles);
  EXPECT_TRUE(button->Font().Color() == clRed && button->Font().Style() == (TFontStyles{fsBold, fsItalic}));
  EXPECT_TRUE(button->LinkColor() == clLime && button->Flat() && button->Layout() == blGlyphTop);
  EXPECT_TRUE(button->Caption() == u"Hello" && button->Glyph().Width() == 5);
  EXPECT_TRUE(button->Color() == clBtnFace && button->PopupPlace() == ppDown && button->Alignment() == taCenter);
  EXPECT_TRUE(button->Spacing() == 4 && button->PopupMenu()->AutoPopup());
  TElStringPool pool(nullptr);
  styles->ApplyStyle(pool, "");
  EXPECT_EQ(pool.Items().Get(1), u"two");
}

TEST_F(StyleManager, KnowsTheTypesOfSetsTextsAndNumbers) {
  Load(
      "[(Default)]\nFont.Style|TFontStyles=[fsBold]\nBevelEdges|TBevelEdges=[beLeft]\n"
      "Font.Name|TFontName=Courier New\nLinkStyle|TBevelEdges=[fsItalic]\nClickSound|TElSoundName=Clop\n"
      "ModalResult|TModalResult=2\nColor|TModalResult=2\nBorderWidth|TBorderWidth=3\nTag|Longint=4\n"
      "Spacing|TCaption=5\nMargin|TFont=5");
  auto& button = Styled("");
  EXPECT_TRUE(button.Font().Style() == TFontStyles{fsBold} && button.Font().Name() == "Courier New");
  EXPECT_TRUE(button.ClickSound() == "Clop" && button.ModalResult() == 2 && button.Color() == clBtnFace);
  EXPECT_TRUE(button.BorderWidth() == 3 && button.Tag() == 4 && button.Spacing() == 4 && button.Margin() == -1);
  EXPECT_TRUE(button.BevelEdges() == TBevelEdges{beLeft} && button.LinkStyle() == TFontStyles{fsUnderline});
}

TEST_F(StyleManager, KeepsEveryCaptionThroughADescription) {
  form->SetName("Form"), styles->SetName("Styles");
  for (const bool binary : {false, true}) {
    styles->Store().SetBinaryMode(binary);
    for (const std::string caption : {"12", "2.5", "True", "$20", "two\r\nlines", "hay; oats"}) {
      styles->Store().WriteString("\\(Default)", "Caption", caption);
      TForm copy(nullptr);
      ReadDescription(copy, WriteDescription(*form) + "  TElHTMLLabel Label StyleManager=Styles\n");
      EXPECT_EQ(dynamic_cast<TElHTMLLabel&>(*copy.FindComponent("Label")).Caption(), ToWide(caption));
    }
  }
  Load("[(Default)]\nCaption=$20");
  EXPECT_EQ(Styled("").Caption(), u"$20");
}

TEST_F(StyleManager, TravelsWithItsFormAndTellsItsControls) {
  form->SetName("Form"), styles->SetName("Styles");
  styles->Store().WriteString("\\(Default)", "Font.Color", "clNavy");
  TForm copy(nullptr);
  ReadDescription(copy, WriteDescription(*form) + "  TElHTMLLabel Label StyleManager=Styles\n");
  auto& label = dynamic_cast<TElHTMLLabel&>(*copy.FindComponent("Label"));
  EXPECT_EQ(label.Font().Color(), clNavy);

  TElStyleManager& read = *label.StyleManager();
  read.OnChange = Note("changed");
  styles->Store().WriteString("\\(Default)", "Font.Color", "clLime");
  read.BeginUpdate(), read.Assign(*styles);
  EXPECT_EQ(label.Font().Color(), clNavy);
  read.EndUpdate();
  EXPECT_EQ(TakeLog(), "changed ");
  read.Free();
  EXPECT_TRUE(!label.StyleManager() && label.Font().Color() == clLime);
  Styled("").Free();
  Load("");
}

}  // namespace
