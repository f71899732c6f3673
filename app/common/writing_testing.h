#pragma once

#include <gmock/gmock.h>

#include "app/app_testing.h"
#include "app/common/data_module.h"
#include "controls/chrome/focus_image.h"
#include "platform/core/os_file.h"

// Anna's book is open, and Bob has one too.
struct TWritingTest : TProgramTest {
  void SetUp() override {
    Start();
    for (const char* name : {"Anna", "Bob"}) {
      DataModule1->UserTable->Insert();
      DataModule1->UserTable->SetFieldValues("User;WantPassword", {name, false});
      DataModule1->UserTable->Post();
    }
    Restart();
    Choose("Users", "Anna");
  }

  // The names of those that are enabled: "NewBtn ExitBtn".
  static std::string Enabled(std::initializer_list<const TControl*> buttons) {
    Settle();
    std::string names;
    for (const TControl* button : buttons)
      if (button->Enabled()) names += (names.empty() ? "" : " ") + button->Name();
    return names;
  }

  // Answers the next message box, which begins with these words.
  static void ExpectMessageLike(const std::string& beginning) {
    AnswerModal([beginning](TCustomForm& form) {
      EXPECT_THAT(Find(form, "MsgLabel").Caption(), testing::StartsWith(beginning));
      Click(Find(form, "OkBtn"));
    });
  }

  struct TFullDisk {
    TFullDisk() {
      SetWriteHook([](int) { return 0; });
    }
    ~TFullDisk() { SetWriteHook(nullptr); }
  };
};
