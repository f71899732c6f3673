#include "controls/dialogs/session_dialogs.h"

#include <gtest/gtest.h>

#include "platform/ui/testing.h"

namespace {

template <class TDialog>
void Answer(std::function<void(TDialog&)> answer) {
  AnswerModal([answer](TCustomForm& form) { answer(dynamic_cast<TDialog&>(form)); });
}

TEST(SessionDialogs, TakePasswordsForTables) {
  TEngineSession& session = GetDefaultSession();
  const auto has = [&](const char* password) { return session.Session().PasswordExists(password); };
  // Which of the buttons can be used.
  const auto buttons = [](const TEnginePasswordDialog& form) {
    std::string names;
    for (TButton* one : {form.AddButton, form.RemoveButton, form.RemoveAllButton, form.OKButton})
      if (one->Enabled()) names += one->Name() + " ";
    return names;
  };

  Answer<TEnginePasswordDialog>([&](TEnginePasswordDialog& form) {
    EXPECT_EQ(form.ClientRect(), (TRect{0, 0, 273, 132}));
    EXPECT_TRUE(form.Edit->Focused());
    EXPECT_EQ(buttons(form), "RemoveAllButton ");
    TypeText("oats");
    EXPECT_EQ(buttons(form), "AddButton RemoveButton RemoveAllButton OKButton ");
    TypeKey('A', {ssAlt});
    EXPECT_EQ(form.Edit->Text(), "");
    EXPECT_EQ(buttons(form), "RemoveAllButton OKButton ") << "one was added";
    TypeText("hay");
    Click(*form.AddButton);
    TypeText("oats");
    Click(*form.RemoveButton);
    EXPECT_TRUE(form.Edit->Focused());
    TypeText("clover");
    TypeKey(VK_RETURN);
  });
  EXPECT_TRUE(session.GetPassword());
  EXPECT_TRUE(has("hay") && has("clover"));
  EXPECT_FALSE(has("oats"));

  Answer<TEnginePasswordDialog>([&](TEnginePasswordDialog& form) {
    Click(*form.RemoveAllButton);
    TypeText("never");
    TypeKey(VK_ESCAPE);
  });
  EXPECT_FALSE(session.GetPassword());
  EXPECT_FALSE(has("hay") || has("clover") || has("never"));
  EXPECT_TRUE(TakeErrors().empty());
}

TEST(SessionDialogs, AskWhoLogsIn) {
  TEngineSession& session = GetDefaultSession();
  std::string user = "Anna", password;
  Answer<TEngineLoginDialog>([](TEngineLoginDialog& form) {
    EXPECT_TRUE(form.Password->Focused()) << "the name is known";
    TypeText("wrong");
    TypeKey(VK_ESCAPE);
  });
  EXPECT_FALSE(session.GetLogin(user, password));
  EXPECT_EQ(user + ":" + password, "Anna:");
  Answer<TEngineLoginDialog>([](TEngineLoginDialog&) {
    TypeText("oats");
    TypeKey('U', {ssAlt});
    TypeText("Bob");
    TypeKey(VK_RETURN);
  });
  EXPECT_TRUE(session.GetLogin(user, password));
  EXPECT_EQ(user + ":" + password, "Bob:oats");
  EXPECT_TRUE(TakeErrors().empty());
}

}  // namespace
