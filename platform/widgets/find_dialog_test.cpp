#include "platform/widgets/find_dialog.h"

#include <gtest/gtest.h>

#include "platform/graphics/rich_characters.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/widgets/beside.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/rich_edit.h"

namespace {

TEST(FindDialog, StaysOpenAndSearchesAgain) {
  TOwned<TReplaceDialog> dialog(new TReplaceDialog(nullptr));
  std::string log;
  dialog->OnFind = [&](TObject*) { log += "find " + WideToUtf8(dialog->WideFindText()) + ";"; };
  dialog->OnReplace = [&](TObject*) {
    log += WideToUtf8(dialog->WideReplaceText()) + (dialog->Options().Has(frReplaceAll) ? " all" : "") +
           (dialog->Options().Has(frWholeWord) ? " words;" : ";");
  };
  dialog->OnClose = [&](TObject*) { log += "closed"; };
  EXPECT_TRUE(dialog->Execute());
  EXPECT_FALSE(Part<TButton>(*dialog->Form(), "ReplaceAllButton").Enabled());
  TypeText("Star");
  TypeKey(VK_RETURN);
  TypeKey(VK_RETURN);
  Part<TCustomRichEdit>(*dialog->Form(), "ReplaceText").SetText("Luna");
  Click(Part<TCheckBox>(*dialog->Form(), "WholeWord"));
  Click(Part<TButton>(*dialog->Form(), "ReplaceAllButton"));
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(log, "find Star;find Star;Luna all words;closed");
  EXPECT_EQ(dialog->Form(), nullptr);
}

TEST(FindDialog, WhatIsTypedAfterTabReplacesTheLastWord) {
  TOwned<TReplaceDialog> dialog(new TReplaceDialog(nullptr));
  dialog->SetWideFindText(u"kat");
  dialog->SetWideReplaceText(u"cat");
  dialog->Execute();
  TypeText("Karin\tCarina");
  TypeKey('A', {ssAlt});
  EXPECT_EQ(dialog->WideFindText() + u" " + dialog->WideReplaceText(), u"Karin Carina");
}

TEST(FindDialog, ARightClickPastesTheWord) {
  TOwned<TReplaceDialog> dialog(new TReplaceDialog(nullptr));
  dialog->Execute();
  SetClipboardText("Star\n");
  auto &find = Part<TCustomRichEdit>(*dialog->Form(), "FindText"),
       &replace = Part<TCustomRichEdit>(*dialog->Form(), "ReplaceText");
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Paste"); });
  TypeKey(VK_APPS);
  Settle();
  EXPECT_EQ(find.WideText(), u"Star");
  AnswerMenu([&](TPopupMenu&) {  // she thinks again, and goes to the other text
    AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Paste"); });
    RightClick(find);
  });
  RightClick(replace);
  Settle();
  EXPECT_EQ(find.WideText(), u"StarStar");
  EXPECT_EQ(replace.WideText(), u"");
}

TEST(PlaceBeside, MovesOnlyToUncoverTheLine) {
  const TRect screen = Screen().WorkArea();
  TOwned<TForm> editor(new TForm(nullptr)), dialog(new TForm(nullptr));
  editor->SetBounds(100, screen.Bottom - 400, 400, 400);
  dialog->SetBounds(0, 0, 200, 100);
  PlaceBeside(*dialog, *editor, {0, 0, 5, 20});
  EXPECT_EQ(dialog->BoundsRect(), TRect::Of(200, screen.Bottom - 112, 200, 100));
  dialog->Show();
  PlaceBeside(*dialog, *editor, {0, 350, 5, 370});
  const TRect above = TRect::Of(200, editor->Top() + 350 - 112, 200, 100);
  EXPECT_EQ(dialog->BoundsRect(), above);
  PlaceBeside(*dialog, *editor, {0, 0, 5, 20});
  EXPECT_EQ(dialog->BoundsRect(), above);
}

}  // namespace
