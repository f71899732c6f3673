#include "platform/ui/docking.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/panels.h"

namespace {

using testing::ElementsAre;

// A form with a thing to drag, a basket that takes it, and a shelf that is a dock site.
struct Dragging : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TButton* thing = new TButton(form.get());
  TPanel* basket = new TPanel(form.get());
  TPanel* shelf = new TPanel(form.get());
  std::vector<std::string> log;

  void SetUp() override {
    form->SetBounds(100, 100, 400, 300);
    int left = 10;
    for (TControl* control :
         {static_cast<TControl*>(thing), static_cast<TControl*>(basket), static_cast<TControl*>(shelf)}) {
      control->SetParent(form.get());
      control->SetBounds(left, 100, 100, 40);
      left += 120;
    }
    shelf->SetHeight(150);
    thing->SetDragMode(dmAutomatic);
    thing->OnClick = [this](TObject*) { log.push_back("click"); };
    thing->OnStartDrag = [this](TObject*) { log.push_back("start"); };
    thing->OnEndDrag = [this](TObject*, TObject* target, int, int) { log.push_back(target ? "given" : "kept"); };
    basket->OnDragOver = [this](TObject*, TObject* source, int, int, TDragState state, bool& accept) {
      accept = source == thing;
      if (state != dsDragMove) log.push_back(state == dsDragEnter ? "enter" : "leave");
    };
    basket->OnDragDrop = [this](TObject*, TObject*, int x, int y) {
      log.push_back("drop " + std::to_string(x) + " " + std::to_string(y));
    };
    form->Show();
  }
  void Drag(TPoint from, TPoint to) { DragMouse(*form, from, to); }
  std::vector<std::string> Log() { return std::exchange(log, {}); }
};

TEST_F(Dragging, IsTakenByWhatAccepts) {
  Drag({50, 120}, {150, 130});
  EXPECT_THAT(Log(), ElementsAre("start", "enter", "drop 20 30", "given"));
  EXPECT_EQ(Screen().Cursor(), crDefault);
  Drag({50, 120}, {50, 250});
  EXPECT_THAT(Log(), ElementsAre("start", "kept")) << "nobody there";
  Drag({50, 120}, {52, 122});
  EXPECT_THAT(Log(), ElementsAre("click")) << "a trembling hand";
}

TEST_F(Dragging, EscapeEndsIt) {
  MoveMouse(*thing);
  PressMouse();
  MoveMouse(*basket);
  EXPECT_TRUE(thing->Dragging());
  EXPECT_EQ(Screen().Cursor(), thing->DragCursor());
  TypeKey(VK_ESCAPE);
  ReleaseMouse();
  EXPECT_THAT(Log(), ElementsAre("start", "enter", "leave", "kept"));
  EXPECT_FALSE(thing->Dragging());
}

TEST_F(Dragging, SurvivesTheEndOfWhatIsDragged) {
  basket->OnDragDrop = [this](TObject*, TObject*, int, int) { thing->Free(); };
  Drag({50, 120}, {150, 130});
  thing = new TButton(form.get());
  thing->SetParent(form.get());
  thing->SetBounds(10, 100, 100, 40);
  thing->SetDragMode(dmAutomatic);
  thing->OnStartDrag = [this](TObject*) { thing->Free(); };
  Drag({50, 120}, {150, 130});
  Drag({50, 120}, {150, 130});
  EXPECT_THAT(TakeErrors(), ElementsAre());
}

TEST_F(Dragging, AQuestionUnderWayEndsIt) {
  basket->OnDragOver = [this](TObject*, TObject*, int, int, TDragState state, bool&) {
    if (state == dsDragEnter) TypeKey(VK_ESCAPE);
  };
  Drag({50, 120}, {150, 130});
  EXPECT_EQ(Screen().Cursor(), crDefault);
  EXPECT_THAT(Log(), ElementsAre("start", "kept"));
}

TEST_F(Dragging, DocksAndFloats) {
  thing->SetDragKind(dkDock);
  shelf->SetDockSite(true);
  Drag({20, 110}, {270, 160});
  EXPECT_EQ(thing->Parent(), shelf);
  EXPECT_EQ(thing->BoundsRect(), TRect::Of(10, 50, 100, 40));

  bool may_leave = false;
  shelf->OnUnDock = [&](TObject*, TControl*, TWinControl*, bool& allow) { allow = may_leave; };
  Drag({270, 160}, {600, 100});
  EXPECT_EQ(thing->Parent(), shelf) << "the site keeps it";
  may_leave = true;
  Drag({270, 160}, {600, 100});
  ASSERT_TRUE(IsFloating(*thing));
  EXPECT_EQ(thing->ClientToScreen({0, 0}), (TPoint{100 + 590, 100 + 90}));
  thing->SetWidth(150);
  EXPECT_EQ(thing->Parent()->Width(), 150) << "its window follows";

  auto* window = static_cast<TToolDockForm*>(thing->Parent());
  PressCloseBox(*window);
  Settle();
  EXPECT_EQ(thing->Parent(), shelf) << "back home";
  EXPECT_TRUE(FloatControl(*thing, {50, 50}));
  thing->Free();
  Settle();
  EXPECT_EQ(Screen().ActiveForm(), form.get()) << "an empty window goes";
}

}  // namespace
