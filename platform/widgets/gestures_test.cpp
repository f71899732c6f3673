#include <gtest/gtest.h>

#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/panels.h"

namespace {

struct TDesktop {
  TTestClock clock;
  TOwned<TForm> form{New<TForm>(nullptr)};
  TButton* save = Add<TButton>(10, *form);
  TListBox* list = Add<TListBox>(50, *form);
  TPanel* panel = Add<TPanel>(150, *form);
  TLabel* label = Add<TLabel>(10, *panel);
  std::string told;

  TDesktop() {
    form->SetBounds(100, 100, 300, 300);
    for (int i = 0; i < 100; ++i) list->Items().Add("Horse " + std::to_string(i));
    save->OnClick = [this](TObject*) { told += "clicked"; };
    panel->OnMouseUp = [this](auto&&...) { told += "panel"; };
    label->OnMouseUp = [this](auto&&...) { told += "label"; };
    form->Show();
    Settle();
  }

  template <class T>
  T* Add(int top, TWinControl& parent) {
    auto* control = new T(form.get());
    control->SetParent(&parent);
    control->SetBounds(10, top, 150, top == 10 ? 30 : 80);
    return control;
  }
};

TEST(Gestures, EndWellWhateverHappensWhileTheButtonIsHeld) {
  const struct {
    const char* Happens;
    std::function<void(TDesktop&)> Aim, Meanwhile;
    const char* Expected;
  } cases[] = {
      {"another program comes in front, and this one again", [](TDesktop& desk) { MoveMouse(*desk.save); },
       [](TDesktop&) { ActiveInput(false), ActiveInput(true); }, ""},
      {"the thumb of the scroll bar comes to the mouse",
       [](TDesktop& desk) { MoveMouse(*desk.list, desk.list->ClientWidth() + 5, desk.list->ClientHeight() / 2); },
       [](TDesktop& desk) {
         desk.clock.Advance(20'000);
         MoveMouse(*desk.list, desk.list->ClientWidth() + 5, desk.list->ClientHeight());  // it has not taken the thumb
       },
       "middle of the list"},
      {"the mouse goes over a control inside", [](TDesktop& desk) { MoveMouse(*desk.panel, 5, 5); },
       [](TDesktop& desk) { MoveMouse(*desk.label); }, "panel"},
  };
  for (const auto& [happens, aim, meanwhile, expected] : cases) {
    TDesktop desk;
    aim(desk);
    PressMouse();
    meanwhile(desk);
    ReleaseMouse();
    Settle();
    const int top = desk.list->TopIndex();
    if (top > 0) desk.told += top < 60 ? "middle of the list" : "end of the list";
    EXPECT_EQ(desk.told, expected) << happens;
  }
}

}  // namespace
