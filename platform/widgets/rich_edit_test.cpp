// A rich edit on Qt's text document: what it takes.
#include <gtest/gtest.h>

#include "platform/ui/testing.h"
#include "platform/widgets/rich_edit.h"

TEST(RichEdit, WrapsFormatsAndUndoes) {
  TOwned<TForm> form(New<TForm>(nullptr));
  form->SetBounds(0, 0, 320, 160);
  auto* edit = new TCustomRichEdit(form.get());
  edit->SetParent(form.get());
  edit->SetAlign(alClient);
  TCharFormat plain{"Liberation Sans", 225, {}, StringToColor("ink"), clNone}, bold = plain;
  bold.Attributes = {caBold};
  edit->Load({{{{{u"Rode Star in the rain today. ", plain, ""}, {u"Two clear rounds!", bold, ""}}, {}},
               {{{u"She liked the apple.", plain, ""}}, {}}}});
  form->Show();
  edit->SetFocus();
  EXPECT_FALSE(edit->CanUndo());
  EXPECT_EQ(edit->LineCount(), 3);
  Compose(u"\u00E9");
  TypeText("a");
  TypeKey(VK_RETURN);
  EXPECT_EQ(edit->PlainText().substr(0, 6),
            "\xE9"
            "a\r\nRo");
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(edit->PlainText().substr(0, 3),
            "\xE9"
            "aR");
  TypeKey(VK_DOWN, {ssShift});
  EXPECT_GT(edit->SelLength(), 10);

  TypeKey(VK_END, {ssCtrl});
  for (int i = 0; i < 12; ++i) TypeKey(VK_RETURN);
  EXPECT_GT(edit->VertScrollBar().Position, 0) << "the caret stays in view";
  const int before = edit->VertScrollBar().Position;
  MoveMouse(*edit, edit->ClientWidth() + 7, 7);  // the arrow at the top of the bar
  ClickMouse();
  EXPECT_EQ(edit->VertScrollBar().Position, before - 16);
  MoveMouse(*edit, edit->ClientWidth() + 7, 130);
  PressMouse();
  MoveMouse(*edit, edit->ClientWidth() + 7, 20);
  ReleaseMouse();
  EXPECT_EQ(edit->VertScrollBar().Position, 0);
}
