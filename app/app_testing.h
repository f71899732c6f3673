#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "app/common/message_box.h"
#include "app/program.h"
#include "platform/ui/testing.h"

// The whole program in a folder of its own, with sounds, pages and the clock in the test's hands.
struct TProgramTest : testing::Test {
  TProgramTest();
  ~TProgramTest() override;

  void Start();   // up to the main window, past the splash
  void Finish();  // as the Exit button does
  void Restart() { Finish(), Start(); }
  void EndSession();  // the desktop ends it in the middle of everything, and it starts again

  // A command of a drop-down menu, chosen with the mouse: Choose("Utility", "Repair Data"). Fails when it is disabled.
  void Choose(const std::string& menu, const std::string& item);

  bool greeted = false;  // with the tip and the wizard, as the settings say
  TTestShell shell;
  TTestClock clock;
  std::string folder;  // with a separator at its end
  std::unique_ptr<TProgram> program;
};

std::vector<std::string> UnsavedFiles();  // that keep what riders have written and not saved

// Answers the next message box with that button and checks its text. Call it before what opens the box.
void ExpectMessage(const std::string& text, TMsgButton button = mbOk);
void ExpectMessage(TTextNumber text, TMsgButton button = mbOk);

// A component of a form by its name; the test fails when there is none.
template <class T = TControl>
T& Find(TComponent& form, const std::string& name) {
  auto* found = dynamic_cast<T*>(form.FindComponent(name));
  if (!found) throw EComponentError(std::string(form.ClassName()) + " has no " + name);
  return *found;
}
