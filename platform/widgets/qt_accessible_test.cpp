// What screen readers find in the controls.
#include <gtest/gtest.h>

#include <QtGui/QAccessible>

#include "platform/ui/hint.h"
#include "platform/ui/qt_window.h"
#include "platform/ui/refusal.h"
#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/panels.h"
#include "platform/widgets/plain_combo.h"
#include "platform/widgets/rich_edit.h"
#include "platform/widgets/tabs.h"

namespace {

struct Readers : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  template <class T>
  T* Add(int top, const char* caption) {
    auto* control = new T(form.get());
    control->SetParent(form.get());
    control->SetBounds(10, top, 100, 80);
    control->SetCaption(caption);
    return control;
  }
  static std::string Name(QAccessibleInterface* part) { return part->text(QAccessible::Name).toStdString(); }
};

TEST_F(Readers, RowsOfAList) {
  auto* list = Add<TListBox>(10, "");
  for (const char* name : {"Biscuit", "Clover"}) list->Items().Add(name);
  form->Show();
  list->SetFocus();
  list->SetItemIndex(1);
  QAccessibleInterface* root = AccessibleOf(list);
  ASSERT_EQ(root->childCount(), 2);
  QAccessibleInterface* row = root->child(1);
  EXPECT_EQ(Name(row), "Clover");
  EXPECT_EQ(row->role(), QAccessible::ListItem);
  EXPECT_TRUE(row->state().selected && row->state().focused);
  EXPECT_EQ(root->focusChild(), row);
  EXPECT_EQ(root->indexOfChild(row), 1);
  const QRect place = row->rect();
  EXPECT_EQ(root->childAt(place.x() + 5, place.y() + 5), row);

  root->child(0)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
  Settle();
  EXPECT_EQ(list->ItemIndex(), 0);
  list->Items().Delete(1);
  EXPECT_FALSE(row->isValid()) << "a reader may keep it longer than it lasts";
  EXPECT_EQ(Name(row), "");
}

TEST_F(Readers, TextAndCaretOfARichEdit) {
  auto* edit = Add<TCustomRichEdit>(10, "");
  edit->Load(RichTextOf(u"B\u0142\u0119kit\r\nStar"));
  form->Show();
  edit->SetSelection(7, 4);
  QAccessibleTextInterface* text = AccessibleOf(edit)->textInterface();
  ASSERT_NE(text, nullptr);
  EXPECT_EQ(text->text(0, text->characterCount()).toStdString(), "B\u0142\u0119kit\nStar");
  EXPECT_EQ(text->cursorPosition(), 11);
}

TEST_F(Readers, GiveTheFocus) {
  auto *first = Add<TEdit>(10, ""), *second = Add<TEdit>(100, "");
  form->Show();
  for (TEdit* edit : {second, first}) {
    AccessibleOf(edit)->actionInterface()->doAction(QAccessibleActionInterface::setFocusAction());
    Settle();
    EXPECT_TRUE(edit->Focused());
  }
}

TEST_F(Readers, StatesAndTabs) {
  auto* box = Add<TCheckBox>(10, "&Password");
  auto* pages = Add<TPageControl>(100, "");
  auto* page = new TTabSheet(form.get());
  page->SetCaption("&Classes");
  page->SetParent(pages);
  form->Show();
  EXPECT_EQ(Name(AccessibleOf(box)), "Password");
  EXPECT_FALSE(AccessibleOf(box)->state().checked);
  box->SetChecked(true);
  EXPECT_TRUE(AccessibleOf(box)->state().checked);
  ASSERT_EQ(AccessibleOf(pages)->childCount(), 2) << "the tab and the page";
  EXPECT_EQ(AccessibleOf(pages)->child(0)->role(), QAccessible::PageTab);
  EXPECT_EQ(Name(AccessibleOf(pages)->child(0)), "Classes");
}

TEST_F(Readers, NamesKeepTheirAmpersands) {
  auto* label = Add<TLabel>(10, "Tom & Jerry");
  label->SetShowAccelChar(false);
  form->Show();
  EXPECT_EQ(Name(AccessibleOf(label)), "Tom & Jerry");
  label->SetShowAccelChar(true);
  label->SetCaption("&Name");
  EXPECT_EQ(Name(AccessibleOf(label)), "Name");
}

// Qt asks by the window, controls by themselves: both get the same, and it ends once.
TEST_F(Readers, AWindowEndsOnce) {
  auto* box = Add<TCheckBox>(10, "Password");
  form->Show();
  QWindow* window = &TWindow::Of(*form)->System();
  QAccessibleInterface* root = QAccessible::queryAccessibleInterface(window);
  ASSERT_NE(root, nullptr);
  EXPECT_EQ(AccessibleOf(form.get()), root);
  EXPECT_EQ(AccessibleOf(box)->parent(), root);
  EXPECT_EQ(root->object(), window);
  form.reset();
  EXPECT_FALSE(root->isValid());
  QAccessibleEvent late(window, QAccessible::NameChanged);
  QAccessible::updateAccessibility(&late);
  Settle();  // the window goes
}

TEST_F(Readers, FieldsAreCalledByTheLabelThatLeadsToThem) {
  auto* name = Add<TLabel>(100, "Enter Horse Name");
  auto* edit = Add<TEdit>(120, "Star");
  auto* words = Add<TLabel>(200, "1 Judge per Class");
  auto* box = Add<TCheckBox>(200, "");
  name->SetFocusControl(edit);
  words->SetFocusControl(box);
  form->Show();
  EXPECT_EQ(Name(AccessibleOf(edit)), "Enter Horse Name");
  EXPECT_EQ(Name(AccessibleOf(box)), "1 Judge per Class");
}

TEST_F(Readers, DialogsAndButtonsSayMoreThanTheirCaption) {
  Add<TLabel>(0, "Horses");
  Add<TLabel>(50, "Wrong Password");
  auto* button = Add<TButton>(100, "   New");
  button->SetHint("New Horse|Adds one to the list");
  form->SetCaption("Horses");
  AnswerModal([&](TCustomForm& dialog) {
    const auto says = [](TControl& control) {
      QAccessibleInterface* part = AccessibleOf(&control);
      return Name(part) + ": " + part->text(QAccessible::Description).toStdString();
    };
    EXPECT_EQ(says(dialog), "Horses: Wrong Password");
    EXPECT_EQ(says(*button), "New: New Horse");
    dialog.SetModalResult(mrOk);
  });
  form->ShowModal();
}

TEST_F(Readers, AFieldIsOneThing) {
  auto* edit = Add<TEdit>(10, "12");
  auto* arrow = new TSpeedButton(form.get());
  arrow->SetParent(edit);
  arrow->SetBounds(80, 0, 18, 26);
  form->Show();
  EXPECT_EQ(AccessibleOf(edit)->childCount(), 0);
  const TPoint at = arrow->ClientToScreen({5, 5});
  EXPECT_EQ(AccessibleOf(edit)->childAt(at.X, at.Y), nullptr);
}

TEST_F(Readers, AComboSaysWhatItShows) {
  auto* combo = Add<TComboBox>(10, "");
  combo->Items().Add("Dun & Dusted");
  combo->SetItemIndex(0);
  form->Show();
  combo->SetFocus();
  QAccessibleTextInterface* text = AccessibleOf(combo)->textInterface();
  ASSERT_NE(text, nullptr);
  EXPECT_EQ(text->text(0, text->characterCount()).toStdString(), "Dun & Dusted");
}

// What a reader is told, as it comes: "focus Save", "shown", "hidden", "ticked" and "said".
struct Told : Readers {
  static inline std::vector<std::string> events;
  Told() {
    events.clear();
    ReaderHears = [](QAccessibleEvent& event) {
      const char* what = event.type() == QAccessible::Focus          ? "focus "
                         : event.type() == QAccessible::ObjectHide   ? "hidden "
                         : event.type() == QAccessible::ObjectShow   ? "shown "
                         : event.type() == QAccessible::StateChanged ? "ticked "
                                                                     : nullptr;
      QAccessibleInterface* part = what ? event.accessibleInterface() : nullptr;
      if (!part) return;
      events.push_back((part->role() == QAccessible::Notification ? "said " : what) + Name(part));
    };
  }
  ~Told() override { ReaderHears = nullptr; }
  static bool Heard(const std::string& event) { return std::exchange(events, {}) == std::vector{event}; }
};

TEST_F(Told, WhyACharacterWasRefused) {
  auto* edit = Add<TEdit>(10, "");
  form->Show();
  edit->SetFocus();
  events.clear();
  RefuseInput(*edit, "Only a number fits here.");
  EXPECT_TRUE(Heard("said Only a number fits here."));
}

TEST_F(Told, ThatABoxIsTicked) {
  auto* box = Add<TCheckBox>(10, "Match Case");
  form->Show();
  box->SetFocus();
  events.clear();
  TypeKey(VK_SPACE);
  EXPECT_TRUE(Heard("ticked Match Case"));
}

TEST_F(Told, WhatStandsInAPanelThatGoes) {
  auto* panel = Add<TPanel>(10, "");
  auto* label = new TLabel(form.get());
  label->SetParent(panel);
  label->SetCaption("No Classes Entered Yet");
  form->Show();
  AccessibleOf(label);  // a reader has asked for it
  events.clear();
  panel->SetVisible(false);
  EXPECT_TRUE(Heard("hidden No Classes Entered Yet"));
  panel->SetVisible(true);
  EXPECT_TRUE(Heard("shown No Classes Entered Yet"));
}

TEST_F(Told, ATextThatTheFocusDoesNotReach) {
  auto* text = Add<TCustomRichEdit>(10, "");
  text->Load(RichTextOf(u"Welcome"));
  text->SetReadOnly(true);
  text->SetTabStop(false);
  form->Show();
  EXPECT_EQ(AccessibleOf(text)->role(), QAccessible::StaticText);
  EXPECT_EQ(Name(AccessibleOf(text)), "Welcome");
  events.clear();
  text->Load(RichTextOf(u"Your Horses"));
  EXPECT_TRUE(Heard("said Your Horses"));
}

TEST_F(Told, ARowThatHasAnotherTextIsAnotherRow) {
  auto* list = Add<TListBox>(10, "");
  for (const char* name : {"Biscuit", "Clover"}) list->Items().Add(name);
  form->Show();
  list->SetFocus();
  list->SetItemIndex(1);
  const QAccessible::Id row = QAccessible::uniqueId(AccessibleOf(list)->child(1));
  list->Items().Delete(0);
  list->Items().Add("Daisy");
  list->SetItemIndex(0);
  list->SetItemIndex(1);
  ASSERT_FALSE(events.empty());
  EXPECT_EQ(events.back(), "focus Daisy");
  EXPECT_NE(QAccessible::uniqueId(AccessibleOf(list)->child(1)), row);
}

// Its place may move then, as with the record of a table, and nobody has chosen anything.
TEST_F(Told, NothingOfADropDownListThatIsClosed) {
  const TOwned<TListBox> list{new TListBox(nullptr)};
  for (const char* name : {"Biscuit", "Clover"}) list->Items().Add(name);
  form->Show();
  list->ShowFloating({300, 100});
  list->SetItemIndex(0);
  EXPECT_TRUE(Heard("focus Biscuit"));
  list->HideFloating();
  list->SetItemIndex(1);
  EXPECT_TRUE(events.empty());
}

TEST_F(Told, WhereSheIsWhenADialogHasClosed) {
  auto* button = Add<TButton>(10, "Change");
  form->Show();
  button->SetFocus();
  const TOwned<TForm> dialog{New<TForm>(nullptr)};
  AnswerModal([&](TCustomForm& front) {
    Settle();
    events.clear();
    front.SetModalResult(mrCancel);
  });
  dialog->ShowModal();
  Settle();
  EXPECT_TRUE(Heard("focus Change"));
}

TEST_F(Readers, ADialogSaysItsShortWords) {
  Add<TLabel>(10, "Incorrect Password!");
  form->SetCaption("Paddora");
  std::string said;
  AnswerModal([&](TCustomForm& dialog) {
    said = AccessibleOf(&dialog)->text(QAccessible::Description).toStdString();
    dialog.SetModalResult(mrOk);
  });
  form->ShowModal();
  EXPECT_EQ(said, "Incorrect Password!");
}

TEST_F(Readers, NothingBehindADialogCanBePressed) {
  auto* button = Add<TButton>(10, "Change");
  auto* box = Add<TCheckBox>(100, "Password");
  int pressed = 0;
  button->OnClick = [&](TObject*) { ++pressed; };
  form->Show();
  const auto press = [&] {
    for (TControl* control : {static_cast<TControl*>(button), static_cast<TControl*>(box)})
      AccessibleOf(control)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    Settle();
  };
  const TOwned<TForm> dialog{New<TForm>(nullptr)};
  AnswerModal([&](TCustomForm& front) {
    press();
    front.SetModalResult(mrCancel);
  });
  dialog->ShowModal();
  EXPECT_EQ(pressed, 0);
  EXPECT_FALSE(box->Checked());
  press();
  EXPECT_EQ(pressed, 1);
  EXPECT_TRUE(box->Checked());
}

TEST_F(Readers, NothingInAGreyPanelCanBePressed) {
  auto* panel = Add<TPanel>(10, "");
  auto* button = Add<TButton>(0, "Change");
  button->SetParent(panel);
  int pressed = 0;
  button->OnClick = [&](TObject*) { ++pressed; };
  form->Show();
  for (const bool enabled : {false, true}) {
    panel->SetEnabled(enabled);
    AccessibleOf(button)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    Settle();
    EXPECT_EQ(pressed, enabled);
  }
}

TEST_F(Readers, AHintWithForeignCharactersIsSaidInItsNarrowForm) {
  auto* button = Add<TButton>(10, "");
  button->SetHint(PackHint("Next Photo", u"Next Photo \u03A9"));
  form->Show();
  EXPECT_EQ(Name(AccessibleOf(button)), "Next Photo");
}

}  // namespace
