#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/panels.h"

namespace {

using testing::ElementsAre;

struct InnerForms : testing::Test {
  TOwned<TForm> frame{New<TForm>(nullptr)};
  TForm* first = nullptr;
  TForm* second = nullptr;

  void SetUp() override {
    frame->SetBounds(50, 50, 800, 600);
    frame->SetFormStyle(fsMDIForm);
    auto* bar = new TPanel(frame.get());
    bar->SetParent(frame.get());
    bar->SetAlign(alTop);
    bar->SetHeight(30);
    frame->Show();
    first = Open("First", 20);
    second = Open("Second", 120);
  }
  TForm* Open(const std::string& caption, int left) {
    auto* form = New<TForm>(frame.get());
    form->SetFormStyle(fsMDIChild);
    form->SetCaption(caption);
    form->SetBounds(left, 60, 300, 200);
    auto* edit = new TEdit(form);
    edit->SetParent(form);
    edit->SetBounds(10, 10, 100, 24);
    form->Show();
    return form;
  }
};

TEST_F(InnerForms, TheOneInUseIsInFront) {
  EXPECT_THAT(frame->MDIChildren(), ElementsAre(second, first));
  Click(*first, 40, 20);
  EXPECT_EQ(frame->ActiveMDIChild(), first);
  EXPECT_EQ(Screen().ActiveForm(), frame.get());
  first->Hide();
  EXPECT_EQ(frame->ActiveMDIChild(), second);
  TForm lonely(nullptr);
  lonely.SetFormStyle(fsMDIChild);
  EXPECT_THROW(lonely.Show(), EInvalidOperation);
}

TEST_F(InnerForms, StatesAndButtons) {
  const TRect place = second->BoundsRect();
  second->SetWindowState(wsMaximized);
  EXPECT_EQ(second->BoundsRect(), (TRect{0, 30, 800, 600})) << "below the bar";
  EXPECT_EQ(second->ClientHeight(), 570) << "without a frame";
  second->SetWindowState(wsNormal);
  EXPECT_EQ(second->BoundsRect(), place);
  const int button = place.Width() - second->ClientArea().Left - 15, row = -12;
  Click(*second, button - 36, row);
  EXPECT_EQ(second->WindowState(), wsMinimized);
  EXPECT_EQ(second->BoundsRect().Bottom, 600);
  Click(*second, second->Width() - second->ClientArea().Left - 15 - 18, row);
  EXPECT_EQ(second->BoundsRect(), place);
  Click(*second, button, row);
  EXPECT_FALSE(second->Visible()) << "closed";
}

TEST_F(InnerForms, MovesAndGrows) {
  const TRect place = second->BoundsRect();
  DragMouse(*second, {30, -10}, {50, 20});
  EXPECT_EQ(second->BoundsRect(), place.Moved(20, 30));
  DragMouse(*second, {second->ClientWidth() + 1, 80}, {second->ClientWidth() + 41, 80});
  EXPECT_EQ(second->Width(), place.Width() + 40);
  DragMouse(*second, {-2, 80}, {900, 80});
  EXPECT_EQ(second->Width(), 100) << "but never vanishes";
  DragMouse(*second, {30, -10}, {30, -500});
  EXPECT_GT(second->Top() + second->ClientArea().Top, 0) << "its title can still be reached";
}

}  // namespace
