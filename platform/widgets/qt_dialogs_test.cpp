// The dialogs for files and fonts as they really open; everywhere else a test answers in their place.
#include <gtest/gtest.h>

#include <QtCore/QTimer>
#include <QtGui/QAction>
#include <QtGui/QKeyEvent>
#include <QtGui/QWindow>
#include <QtWidgets/QApplication>
#include <QtWidgets/QDialogButtonBox>
#include <QtWidgets/QFileDialog>
#include <QtWidgets/QFontDialog>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QListView>
#include <QtWidgets/QPushButton>
#include <QtWidgets/QTreeView>

#include "platform/core/files.h"
#include "platform/ui/qt_window.h"
#include "platform/ui/session_end.h"
#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"

namespace {

struct FileDialogs : testing::Test {
  FileDialogs() : asked(std::exchange(NobodyAnswers, nullptr)) { ForceDirectories(folder); }
  ~FileDialogs() override {
    NobodyAnswers = asked;
    for (const TFolderEntry& file : ListFolder(folder)) DeleteFile(folder + file.Name);
    RemoveDirectory(folder);
  }

  // What a person does in the dialog, once it is open. A busy machine needs longer for that.
  static void In(std::function<void(QFileDialog&)> act) {
    QTimer::singleShot(50, [act] {
      auto* dialog = qobject_cast<QFileDialog*>(DesktopDialog);
      dialog ? act(*dialog) : In(act);
    });
  }

  std::function<void(const char*)> asked;
  const std::string folder = TempFileName() + "/";
};

TEST_F(FileDialogs, ChooseAndDeleteNothing) {
  WriteFile(folder + "star.jpg", "Star");
  In([](QFileDialog& dialog) {
    auto* list = dialog.findChild<QListView*>("listView");
    while (list->model()->rowCount(list->rootIndex()) == 0) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    list->setCurrentIndex(list->model()->index(0, 0, list->rootIndex()));
    for (const char* name : {"qt_delete_action", "qt_rename_action"})
      EXPECT_FALSE(dialog.findChild<QAction*>(name)->isEnabled()) << name;
    EXPECT_FALSE(dialog.findChild<QWidget*>("newFolderButton")->isEnabled());
    QKeyEvent press(QEvent::KeyPress, Qt::Key_Delete, Qt::NoModifier);
    QApplication::sendEvent(list, &press);
    dialog.reject();
  });
  TFileDialog dialog;
  dialog.InitialDir = folder;
  EXPECT_FALSE(ChooseFileToOpen(dialog));
  EXPECT_TRUE(FileExists(folder + "star.jpg"));
}

TEST_F(FileDialogs, CutNothingOff) {
  WriteFile(folder + "Star at the Spring Fair.jpg", std::string(234567, '*'));
  In([](QFileDialog& dialog) {
    dialog.setViewMode(QFileDialog::Detail);
    auto* list = dialog.findChild<QTreeView*>("treeView");
    while (list->model()->rowCount(list->rootIndex()) == 0) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    QApplication::processEvents();
    for (const int column : {0, 1, 3})
      EXPECT_GE(list->columnWidth(column),
                list->sizeHintForIndex(list->model()->index(0, column, list->rootIndex())).width());
    dialog.reject();
  });
  EXPECT_FALSE(ChooseFileToOpen({.InitialDir = folder}));
}

TEST_F(FileDialogs, TakeATypedNameWithAQuotationMark) {
  WriteFile(folder + "a\"b.jpg", "Star");
  In([](QFileDialog& dialog) {
    dialog.findChild<QLineEdit*>("fileNameEdit")->setText("a\"b.jpg");
    dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->click();
    if (dialog.isVisible()) dialog.reject();
  });
  TFileDialog dialog;
  dialog.InitialDir = folder;
  EXPECT_EQ(ChooseFileToOpen(dialog), folder + "a\"b.jpg");
}

TEST_F(FileDialogs, WhatIsTypedAfterEnterIsNoPartOfTheName) {
  WriteFile(folder + "star.jpg", "Star");
  for (const std::string& file : {folder + "star.jpg", folder + "new.pdf"}) {
    In([&](QFileDialog& dialog) {
      auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
      name->setText(file.c_str());
      dialog.findChild<QDialogButtonBox*>()->buttons().at(0)->click();
      EXPECT_FALSE(dialog.isVisible());
      QKeyEvent press(QEvent::KeyPress, Qt::Key_S, Qt::NoModifier, "s");
      QApplication::sendEvent(name, &press);
    });
    TFileDialog dialog;
    dialog.InitialDir = folder;
    EXPECT_EQ(FileExists(file) ? ChooseFileToOpen(dialog) : ChooseFileToSave(dialog), file);
  }
}

// They also come before the desktop has given the dialog the keys.
TEST_F(FileDialogs, ATypedNameCountsAndNotWhatTheListHasMarked) {
  for (const char* name : {"last.jpg", "s", "star.jpg"}) WriteFile(folder + name, "Star");
  for (const std::string& typed : {std::string("star.jpg"), folder + "star.jpg"}) {
    In([&](QFileDialog& dialog) {
      QApplication::setActiveWindow(nullptr);
      for (const char letter : typed) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, QString(letter));
        QApplication::sendEvent(dialog.windowHandle(), &press);
      }
      QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
      QApplication::sendEvent(dialog.windowHandle(), &enter);
      if (dialog.isVisible()) dialog.reject();
    });
    EXPECT_EQ(ChooseFileToOpen({.InitialDir = folder, .FileName = folder + "last.jpg"}), folder + "star.jpg");
  }
}

// A window whose Enter asks for a file.
struct FileDialogsOfAWindow : FileDialogs {
  FileDialogsOfAWindow() {
    caption->SetParent(form.get());
    choose->SetParent(form.get());
    choose->SetTop(50);
    choose->SetDefault(true);
    choose->OnClick = [this](TObject*) {
      ++asked_for;
      chosen = ChooseFileToSave({.InitialDir = folder});
    };
    form->Show();
    caption->SetFocus();
  }

  static void Press(QFileDialog& dialog, Qt::Key key, const QString& text) {
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
      QKeyEvent event(type, key, Qt::NoModifier, text);
      QApplication::sendEvent(dialog.windowHandle(), &event);
    }
  }

  TOwned<TForm> form{New<TForm>(nullptr)};
  TEdit* caption = new TEdit(form.get());
  TButton* choose = new TButton(form.get());
  std::optional<std::string> chosen;
  int asked_for = 0;
};

TEST_F(FileDialogsOfAWindow, TakeWhatIsTypedBeforeTheDesktopGivesThemTheKeys) {
  TTestClock clock;
  const TDesktopClock desktop;
  In([&](QFileDialog& dialog) {
    clock.Advance(300);
    TypeKey(VK_RETURN);
    EXPECT_TRUE(dialog.isVisible()) << "pressed again, since nothing had happened";
    clock.Advance(1000);
    Click(*choose);
    TypeText("new.pdf");
    TypeKey(VK_RETURN);
    EXPECT_FALSE(dialog.isVisible());
    if (dialog.isVisible()) dialog.reject();
  });
  TypeKey(VK_RETURN);
  EXPECT_EQ(chosen, folder + "new.pdf");
  EXPECT_EQ(asked_for, 1);
  EXPECT_EQ(caption->Text(), "");
}

TEST_F(FileDialogsOfAWindow, LeaveToItWhatIsTypedBehindTheirEnter) {
  In([&](QFileDialog& dialog) {
    dialog.findChild<QLineEdit*>("fileNameEdit")->setText("new.pdf");
    Press(dialog, Qt::Key_Return, "\r");
    EXPECT_FALSE(dialog.isVisible());
    for (const char letter : std::string("STAR")) Press(dialog, static_cast<Qt::Key>(letter), QChar(letter));
  });
  TypeKey(VK_RETURN);
  Settle();
  EXPECT_EQ(chosen, folder + "new.pdf");
  EXPECT_EQ(asked_for, 1);
  EXPECT_EQ(caption->Text(), "STAR");
}

TEST_F(FileDialogsOfAWindow, EndWithTheSession) {
  In([&](QFileDialog&) { EndWithoutAsking(); });
  TypeKey(VK_RETURN);
  EXPECT_EQ(asked_for, 1);
  EXPECT_FALSE(chosen);
  Settle();
  ResumeAsking();
}

TEST_F(FileDialogs, NoPlainLetterReplacesAFile) {
  const auto save_as = [](const char* name) {
    return [name](QFileDialog& dialog) {
      dialog.findChild<QLineEdit*>("fileNameEdit")->setText(name);
      dialog.findChild<QDialogButtonBox*>()->buttons().at(0)->click();
    };
  };
  WriteFile(folder + "old.pdf", "Star");
  In(save_as("old.pdf"));
  AnswerModal([&](TCustomForm& question) {
    TypeText("yes");
    EXPECT_EQ(question.ModalResult(), mrNone);
    In(save_as("new.pdf"));  // it comes back
    TypeKey(VK_ESCAPE);
  });
  EXPECT_EQ(ChooseFileToSave({.InitialDir = folder}), folder + "new.pdf");

  In(save_as("old.pdf"));
  AnswerModal([&](TCustomForm&) { TypeKey('Y', {ssAlt}); });
  EXPECT_EQ(ChooseFileToSave({.InitialDir = folder}), folder + "old.pdf");
}

TEST_F(FileDialogsOfAWindow, TakeNoSecondPressOfADoubleClick) {
  TTestClock clock;
  const TPoint mouse = choose->ClientToScreen({10, 10});
  In([&](QFileDialog& dialog) {
    const QWidget& cancel = *dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel);
    const QPointF at = cancel.mapTo(&dialog, cancel.rect().center());
    const auto click = [&] {
      for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        const auto held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
        QMouseEvent event(type, at, QPointF(mouse.X, mouse.Y), Qt::LeftButton, held, Qt::NoModifier);
        QApplication::sendEvent(dialog.windowHandle(), &event);
      }
    };
    click();
    EXPECT_TRUE(dialog.isVisible());
    clock.Advance(500);
    click();
    EXPECT_FALSE(dialog.isVisible()) << "a click of its own";
    if (dialog.isVisible()) dialog.reject();
  });
  Click(*choose, 10, 10);
  EXPECT_EQ(asked_for, 1);
  EXPECT_FALSE(chosen);
}

// One family calls its plain letters "Regular", the other one "Book"; and it is as if two makers brought that.
TEST_F(FileDialogs, AnotherFaceKeepsTheStyle) {
  for (const TFontStyles& style : {TFontStyles{}, TFontStyles{fsBold}, TFontStyles{fsBold, fsItalic}}) {
    QTimer::singleShot(50, [] {
      auto* dialog = qobject_cast<QFontDialog*>(DesktopDialog);
      ASSERT_TRUE(dialog);
      auto* families = dialog->findChild<QListView*>();
      const auto found = families->model()->match(families->model()->index(0, 0), Qt::DisplayRole, "DejaVu Sans Mono");
      ASSERT_FALSE(found.isEmpty());
      families->model()->setData(found[0], "DejaVu Sans Mono [PfEd]");
      families->setCurrentIndex(found[0]);
      dialog->accept();
    });
    TFont font;
    font.SetName("Liberation Sans");
    font.SetStyle(style);
    EXPECT_TRUE(ChooseFont(font, false));
    EXPECT_EQ(font.Name(), "DejaVu Sans Mono");
    EXPECT_EQ(font.Style(), style);
  }
}

}  // namespace
