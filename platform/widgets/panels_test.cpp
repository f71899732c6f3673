// Panels, labels, tabs and scroll boxes.
#include "platform/widgets/panels.h"

#include <gtest/gtest.h>

#include "platform/core/description.h"
#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/tabs.h"

namespace {

struct Panels : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  void SetUp() override { form->SetBounds(0, 0, 400, 300); }
  template <class T>
  T* Add(TWinControl* parent, int left, int top, int width, int height, const char* caption = "") {
    auto* control = new T(form.get());
    control->SetParent(parent);
    control->SetBounds(left, top, width, height);
    control->SetCaption(caption);
    return control;
  }
};

TEST_F(Panels, EdgesLeaveTheRest) {
  auto* panel = Add<TPanel>(form.get(), 0, 0, 100, 50);
  auto* inside = Add<TEdit>(panel, 0, 0, 10, 10);
  inside->SetAlign(alClient);
  panel->SetBevelOuter(bvRaised);
  panel->SetBevelInner(bvLowered);
  panel->SetBorderWidth(3);
  EXPECT_EQ(inside->BoundsRect(), (TRect{5, 5, 95, 45}));
}

TEST_F(Panels, LabelTakesItsTextsSizeAndLeadsToAField) {
  auto* label = Add<TLabel>(form.get(), 10, 10, 5, 5, "&Name");
  auto* edit = Add<TEdit>(form.get(), 100, 10, 100, 26);
  auto* button = Add<TButton>(form.get(), 100, 50, 100, 26, "Ok");
  EXPECT_EQ(label->Width(), TextWidth(label->Font(), "Name"));
  label->SetFocusControl(edit);
  form->Show();
  button->SetFocus();
  TypeKey('N', {ssAlt});
  EXPECT_TRUE(edit->Focused());
  edit->Free();
  EXPECT_EQ(label->FocusControl(), nullptr);
}

// --- Tabs ------------------------------------------------------------------------------------------------------

struct Tabs : Panels {
  TPageControl* pages = nullptr;
  TTabSheet *classes = nullptr, *costs = nullptr, *closed = nullptr;
  TEdit *first = nullptr, *second = nullptr;
  std::string log;
  void SetUp() override {
    Panels::SetUp();
    pages = Add<TPageControl>(form.get(), 20, 20, 300, 200);
    classes = Add<TTabSheet>(pages, 0, 0, 10, 10, "Classes");
    costs = Add<TTabSheet>(pages, 0, 0, 10, 10, "C&osts");
    closed = Add<TTabSheet>(pages, 0, 0, 10, 10, "Closed");
    closed->SetEnabled(false);
    first = Add<TEdit>(classes, 10, 10, 100, 26);
    second = Add<TEdit>(costs, 10, 10, 100, 26);
    pages->OnChange = [this](TObject*) { log += pages->ActivePage()->Caption() + " "; };
    form->Show();
  }
};

TEST_F(Tabs, OnePageShowsInTheLooksMeasures) {
  EXPECT_EQ(pages->ActivePage(), classes);
  EXPECT_TRUE(first->Showing());
  EXPECT_FALSE(second->Showing());
  EXPECT_EQ(classes->BoundsRect(), TRect::Of(0, 0, 298, 170));
  EXPECT_EQ(pages->ClientArea().TopLeft(), (TPoint{1, 29}));
}

TEST_F(Tabs, MouseAndKeysChangeThePage) {
  const TRect tab = pages->AccessibleItem(1).Rect;
  Click(*pages, tab.Left + 10, tab.Top + 10);
  EXPECT_EQ(pages->ActivePage(), costs);
  TypeKey(VK_TAB, {ssCtrl});
  EXPECT_EQ(pages->ActivePage(), classes) << "disabled pages are passed over";
  TypeKey('O', {ssAlt});
  EXPECT_EQ(pages->ActivePage(), costs);
  pages->SetFocus();
  TypeKey(VK_LEFT);
  EXPECT_EQ(log, "C&osts Classes C&osts Classes ");
  pages->SetActivePage(closed);
  EXPECT_TRUE(closed->Showing()) << "code may show it";
  EXPECT_EQ(log, "C&osts Classes C&osts Classes ");
}

TEST_F(Tabs, FocusGoesAlongOrKeepsThePage) {
  first->SetFocus();
  TypeKey(VK_TAB, {ssCtrl});
  EXPECT_TRUE(second->Focused());
  second->OnExit = [](TObject*) { throw EInvalidOperation("not a number"); };
  TypeKey(VK_TAB, {ssCtrl});
  EXPECT_EQ(TakeErrors().size(), 1u);
  EXPECT_EQ(pages->ActivePage(), costs);
  EXPECT_TRUE(second->Focused());
  second->OnExit = nullptr;
  pages->OnChanging = [](TObject*, bool& allowed) { allowed = false; };
  TypeKey(VK_TAB, {ssCtrl});
  EXPECT_EQ(pages->ActivePage(), costs);
}

TEST_F(Tabs, APageThatEndsGivesWay) {
  classes->Free();
  EXPECT_EQ(pages->PageCount(), 2);
  EXPECT_EQ(pages->ActivePage(), costs);
  costs->Free();
  closed->Free();
  EXPECT_EQ(pages->ActivePage(), nullptr);
}

TEST_F(Tabs, DescriptionKeepsThePages) {
  pages->SetActivePage(costs);
  form->SetName("Form");
  for (std::size_t i = 0; i < form->Components().size(); ++i)
    form->Components()[i]->SetName("Part" + std::to_string(i));
  const std::string text = WriteDescription(*form);
  form.reset(New<TForm>(nullptr));
  ReadDescription(*form, text);
  auto* copy = dynamic_cast<TPageControl*>(form->Components().front());
  ASSERT_NE(copy, nullptr);
  ASSERT_EQ(copy->PageCount(), 3);
  EXPECT_EQ(copy->ActivePage(), copy->Page(1));
  EXPECT_FALSE(copy->Page(0)->Visible());
}

// --- Scroll boxes ----------------------------------------------------------------------------------------------

TEST_F(Panels, ScrollBoxShowsBarsForWhatDoesNotFit) {
  auto* box = Add<TScrollBox>(form.get(), 0, 0, 102, 102);
  auto* picture = Add<TEdit>(box, 0, 0, 80, 80);
  EXPECT_EQ(box->ClientRect(), TRect::Of(0, 0, 100, 100));
  picture->SetBounds(0, 0, 80, 300);
  EXPECT_EQ(box->ClientRect(), TRect::Of(0, 0, 86, 100));
  picture->SetBounds(0, 0, 200, 300);
  EXPECT_EQ(box->ClientRect(), TRect::Of(0, 0, 86, 86));
  box->ScrollTo(50, 1000);
  EXPECT_EQ(picture->BoundsRect().TopLeft(), (TPoint{-50, -214})) << "as far as there is something to see";
  picture->SetBounds(-50, -214, 80, 80);
  EXPECT_EQ(box->ClientRect(), TRect::Of(0, 0, 100, 100));
  EXPECT_EQ(picture->BoundsRect().TopLeft(), (TPoint{0, 0})) << "nothing left to scroll";
}

TEST_F(Panels, ScrollBoxFollowsTheFocus) {
  auto* box = Add<TScrollBox>(form.get(), 0, 0, 102, 102);
  Add<TEdit>(box, 0, 0, 50, 20);
  auto* far = Add<TEdit>(box, 0, 400, 50, 20);
  form->Show();
  far->SetFocus();
  EXPECT_EQ(far->Top(), 80);
  Click(*box, 93, 95);  // the lower arrow has nowhere to go
  EXPECT_EQ(far->Top(), 80);
  TTestClock clock;
  MoveMouse(*box, 93, 5);
  PressMouse();
  clock.Advance(1000);  // held: goes on by itself
  ReleaseMouse();
  EXPECT_GE(far->Top(), 80 + 6 * 16);
  EXPECT_TRUE(far->Focused());
}

// Outside of every event nobody else keeps their memory.
TEST(Focus, MayMoveByTheProgramWhereHandlersEndTheForm) {
  for (const bool entering : {false, true}) {
    TForm* form = New<TForm>(nullptr);
    auto* box = new TPanel(form);
    auto *first = new TEdit(form), *second = new TEdit(form);
    box->SetParent(form);
    first->SetParent(form);
    second->SetParent(box);
    const TRef<TForm> alive = form;
    form->Show();
    first->SetFocus();
    const TNotifyEvent ends = [alive](TObject*) {
      if (alive) alive->Free();
    };
    (entering ? box->OnEnter : first->OnExit) = ends;
    second->SetFocus();
    EXPECT_FALSE(alive);
  }
}

}  // namespace
