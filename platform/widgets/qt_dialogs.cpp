#include <QtCore/QStandardPaths>
#include <QtGui/QFontInfo>
#include <QtGui/QKeyEvent>
#include <QtWidgets/QAbstractItemView>
#include <QtWidgets/QApplication>
#include <QtWidgets/QColorDialog>
#include <QtWidgets/QCompleter>
#include <QtWidgets/QDialogButtonBox>
#include <QtWidgets/QFileDialog>
#include <QtWidgets/QFontDialog>
#include <QtWidgets/QHeaderView>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QListView>
#include <QtWidgets/QPushButton>
#include <QtWidgets/QTreeView>

#include <deque>

#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/graphics/qt_canvas.h"
#include "platform/ui/doorman.h"
#include "platform/ui/qt_keyboard.h"
#include "platform/ui/qt_keys.h"
#include "platform/ui/qt_window.h"
#include "platform/ui/session_end.h"
#include "platform/widgets/dialogs.h"

namespace {

std::deque<std::optional<std::string>> answers;

// In a test, its answer in place of the dialog.
bool Answered(const char* dialog, std::optional<std::string>& answer) {
  if (answers.empty() && !NobodyAnswers) return false;
  if (answers.empty()) NobodyAnswers(dialog);  // which may still give one
  if (answers.empty()) return answer = std::nullopt, true;
  answer = answers.front();
  answers.pop_front();
  return true;
}

// Sees what the desktop sends to the dialog, and to the list of names that it proposes.
class TThreshold : public QObject {
 public:
  explicit TThreshold(QDialog& dialog) : dialog_(dialog) { qApp->installEventFilter(this); }

  // The toolkit takes the dialog for the active window at once, and not only when the desktop says so. The line for a
  // file's name has the focus then; without it, the list would write the name that it marks over what is typed.
  void BeActive() { QApplication::setActiveWindow(&dialog_); }

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (!receiver->isWindowType() || dynamic_cast<TWindow::TSystem*>(receiver)) return false;
    switch (event->type()) {
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseButtonRelease: return IsDropped(static_cast<QMouseEvent&>(*event));
      case QEvent::KeyPress:
        if (receiver == dialog_.windowHandle() && dialog_.isVisible()) BeActive();
        [[fallthrough]];
      case QEvent::KeyRelease: return GoesBelow(static_cast<QKeyEvent&>(*event));
      default: return false;
    }
  }

 private:
  // The second press of a double click that has opened the dialog would choose the file under the mouse, in place of
  // the name that the program proposes.
  static bool IsDropped(const QMouseEvent& mouse) {
    const QPoint at = mouse.globalPosition().toPoint();
    const TPressTime time{static_cast<std::int64_t>(mouse.timestamp()), TickCount()};
    return TDoorman::Drops(nullptr, mouse.type() == QEvent::MouseButtonRelease ? ikMouseUp : ikMouseDown,
                           {{at.x(), at.y()}, ButtonOf(mouse.button()), time});
  }

  // What is typed while the dialog closes is for the form below.
  bool GoesBelow(QKeyEvent& key) {
    if (dialog_.isVisible()) return false;
    if (TCustomForm* form = Screen().ActiveForm()) QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &key);
    return true;
  }

  QDialog& dialog_;
};

// Qt's dialogs are the only widgets in the program. They stand above the window that asks, and block it: not by the
// toolkit's means, which would throw away what is typed before the desktop gives the dialog the keys.
bool Run(QDialog& dialog) {
  if (NobodyToAsk()) return false;
  SetCapture(nullptr);
  Application().CancelHint();
  dialog.winId();
  if (TCustomForm* form = Screen().ActiveForm())
    dialog.windowHandle()->setTransientParent(&TWindow::Of(*form)->System());
  TThreshold threshold(dialog);
  const TMeanwhile asked(DesktopDialog, static_cast<QWidget*>(&dialog));
  dialog.show();
  QObject::connect(dialog.windowHandle(), &QWindow::visibleChanged, &threshold, [&](bool visible) {
    if (!visible) Keyboard().Gone(*dialog.windowHandle());
  });
  threshold.BeActive();
  Keyboard().Want(*dialog.windowHandle());
  RunLoop([&] { return !dialog.isVisible() || NobodyToAsk(); });
  if (dialog.isVisible()) dialog.reject();
  const bool accepted = dialog.result() == QDialog::Accepted;
  if (QWidget* names = QApplication::activePopupWidget()) names->close();  // proposed for the one that was typed
  return accepted;
}

// The first filter that has files of this kind, from 1.
int FilterOf(const TFileDialog& ask, const std::string& name) {
  const auto parts = Split(ask.Filter, '|');
  for (std::size_t i = 1; i < parts.size(); i += 2)
    for (std::string_view mask : Split(parts[i], ';'))
      if (SameText(ExtractFileExt(mask), ExtractFileExt(name))) return static_cast<int>(i / 2 + 1);
  return 1;
}

// Not every account has these folders.
QString OwnFolder(bool pictures) {
  const auto kind = pictures ? QStandardPaths::PicturesLocation : QStandardPaths::DocumentsLocation;
  const QString folder = QStandardPaths::writableLocation(kind);
  return QFileInfo(folder).isDir() ? folder : QDir::homePath();
}

// Chooses and does nothing else. The dialogs of some desktops would delete and rename files all the same.
class TChooser : public QFileDialog {
 public:
  explicit TChooser(const std::string& title) : QFileDialog(nullptr, QString::fromStdU16String(ToWide(title))) {
    setOption(DontUseNativeDialog);
    setOption(ReadOnly);
    if (auto* line = findChild<QLineEdit*>("fileNameEdit")) {
      connect(line, &QLineEdit::textChanged, this, [this](const QString& typed) { TakeQuoted(typed); });
      // A typed name counts, and no file or folder that the list has marked before.
      connect(line, &QLineEdit::textEdited, this, [this] { findChild<QListView*>("listView")->clearSelection(); });
      // An entry that is marked in the list of proposed names would end the typing of accents.
      if (QCompleter* list = line->completer())
        connect(
            line, &QLineEdit::textChanged, list, [list] { list->popup()->setAttribute(Qt::WA_InputMethodEnabled); },
            Qt::QueuedConnection);
    }
    // Sizes and dates show whole, and names in the rest. Their endings tell the kind.
    if (auto* details = findChild<QTreeView*>("treeView")) {
      details->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
      details->header()->setSectionResizeMode(0, QHeaderView::Stretch);
      details->hideColumn(2);
    }
  }

  QString Chosen() const { return chosen_; }

  void accept() override { quoted_.isEmpty() ? QFileDialog::accept() : QDialog::accept(); }

 protected:
  // The name is read now: a key that is pressed right after Enter may still reach the dialog.
  void done(int result) override {
    chosen_ = quoted_.isEmpty() ? selectedFiles().value(0) : quoted_;
    QFileDialog::done(result);
  }

 private:
  // A typed name may have quotation marks, which the dialog takes for the ends of several names.
  void TakeQuoted(const QString& typed) {
    const QFileInfo file(directory(), typed);
    quoted_ = acceptMode() == AcceptOpen && typed.contains('"') && file.isFile() ? file.absoluteFilePath() : "";
    if (!quoted_.isEmpty()) findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->setEnabled(true);
  }

  QString quoted_, chosen_;
};

// The toolkit's own question would take a plain letter for an answer.
bool MayReplace(const QString& file) {
  const std::string name = ToNarrow(QFileInfo(file).fileName().toStdU16String()).value_or("This file");
  return MessageDlg(name + " already exists.\nDo you want to replace it?", mtConfirmation, {mrYes, mrNo}, mrYes) ==
         mrYes;
}

std::optional<std::string> ChooseFile(const TFileDialog& ask, QFileDialog::AcceptMode mode, int* filter = nullptr) {
  std::optional<std::string> answer;
  if (Answered("file dialog", answer)) {
    if (filter && answer) *filter = FilterOf(ask, *answer);
    return answer;
  }
  TChooser dialog(ask.Title);
  dialog.setAcceptMode(mode);
  dialog.setOption(QFileDialog::DontConfirmOverwrite);
  dialog.setFileMode(ask.MustExist && mode == QFileDialog::AcceptOpen ? QFileDialog::ExistingFile
                                                                      : QFileDialog::AnyFile);
  dialog.setDirectory(ask.InitialDir.empty() ? OwnFolder(ask.Pictures)
                                             : QString::fromLocal8Bit(NativeName(ask.InitialDir).c_str()));
  if (!ask.FileName.empty()) dialog.selectFile(QString::fromLocal8Bit(NativeName(ask.FileName).c_str()));
  if (!ask.DefaultExt.empty()) dialog.setDefaultSuffix(QString::fromLocal8Bit(ask.DefaultExt.c_str()));
  QStringList filters;
  const QStringList parts = QString::fromStdU16String(ToWide(ask.Filter)).split('|');
  for (int i = 0; i + 1 < parts.size(); i += 2) {
    // Names on this system have letter cases: "*.jpg" finds photos named by a camera too.
    QStringList masks;
    for (const QString& mask : parts[i + 1].split(';', Qt::SkipEmptyParts)) {
      const QString plain = mask.trimmed() == "*.*" ? "*" : mask.trimmed();
      masks += plain;
      if (plain.toUpper() != plain) masks += plain.toUpper();
      if (plain.toLower() != plain) masks += plain.toLower();
    }
    filters += parts[i].section('(', 0, 0).trimmed() + " (" + masks.join(' ') + ")";
  }
  if (!filters.isEmpty()) dialog.setNameFilters(filters);
  if (filters.value(0).size() > 60) dialog.setOption(QFileDialog::HideNameFilterDetails);
  // A name without an extension gets that of the chosen kind of file.
  QObject::connect(&dialog, &QFileDialog::filterSelected, [&](const QString& chosen) {
    const QString mask = parts.value(2 * filters.indexOf(chosen) + 1).section(';', 0, 0);
    const QString extension = mask.section('.', 1).toLower();
    if (!ask.DefaultExt.empty() && !extension.isEmpty() && extension != "*") dialog.setDefaultSuffix(extension);
  });
  const bool asks = ask.OverwritePrompt && mode == QFileDialog::AcceptSave;
  do {
    if (!Run(dialog)) return std::nullopt;
    dialog.selectFile(dialog.Chosen());  // the dialog may be shown once more
  } while (asks && QFileInfo::exists(dialog.Chosen()) && !MayReplace(dialog.Chosen()));
  if (filter) *filter = std::max(static_cast<int>(filters.indexOf(dialog.selectedNameFilter())), 0) + 1;
  return dialog.Chosen().toLocal8Bit().toStdString();
}

std::string CustomName(int index) { return std::string("Color") + static_cast<char>('A' + index); }

}  // namespace

std::optional<std::string> ChooseFileToOpen(const TFileDialog& dialog) {
  return ChooseFile(dialog, QFileDialog::AcceptOpen);
}
std::optional<std::string> ChooseFileToSave(const TFileDialog& dialog, int* filter) {
  return ChooseFile(dialog, QFileDialog::AcceptSave, filter);
}
void AnswerDialog(std::optional<std::string> answer) { answers.push_back(std::move(answer)); }

std::optional<TColor> ChooseColor(TColor color, TStrings* custom) {
  std::optional<std::string> answer;
  if (Answered("colour dialog", answer)) return answer ? std::optional(StringToColor(*answer)) : std::nullopt;
  for (int i = 0; custom && i < 16; ++i) {
    bool valid = false;
    const auto value = QString::fromLatin1(custom->Value(CustomName(i)).c_str()).toUInt(&valid, 16);
    QColorDialog::setCustomColor(i, valid && value <= 0xFFFFFF ? ToQt(static_cast<TColor>(value)) : QColor(Qt::white));
  }
  QColorDialog dialog(ToQt(color));
  if (!Run(dialog)) return std::nullopt;
  for (int i = 0; custom && i < 16; ++i) {
    const QColor own = QColorDialog::customColor(i);
    char text[8];
    std::snprintf(text, sizeof text, "%06X", static_cast<unsigned>(RGB(own.red(), own.green(), own.blue())));
    custom->SetValue(CustomName(i), text);
  }
  const QColor chosen = dialog.currentColor();
  return RGB(chosen.red(), chosen.green(), chosen.blue());
}

// Each family has names of its own for its styles. Where the new one does not know that of the last one, Qt's dialog
// takes the first in its list, and the text would become bold or slanted with its face.
static void KeepStyle(QFontDialog& dialog, QFont last) {
  QObject::connect(&dialog, &QFontDialog::currentFontChanged, [&dialog, last](const QFont& font) mutable {
    const bool other_style = font.bold() != last.bold() || font.italic() != last.italic();
    if (font.family() == last.family() || !other_style) return void(last = font);
    QFont wanted(font.family());
    wanted.setBold(last.bold());
    wanted.setItalic(last.italic());
    last = wanted;
    for (QListView* list : dialog.findChildren<QListView*>()) {
      const QModelIndex first = list->model()->index(0, 0);
      const auto found =
          list->model()->match(first, Qt::DisplayRole, QFontInfo(wanted).styleName(), 1, Qt::MatchExactly);
      if (!found.isEmpty()) list->setCurrentIndex(found[0]);
    }
  });
}

bool ChooseFont(TFont& font, bool printable) {
  std::optional<std::string> answer;
  if (Answered("font dialog", answer)) return answer ? (font.SetName(*answer), true) : false;
  const QFont& now = font.Face().Font();
  QFont shown(now.family());
  shown.setPointSize(std::max(std::abs(font.Size()), 1));
  shown.setBold(font.Style().Has(fsBold));
  shown.setItalic(font.Style().Has(fsItalic));
  shown.setUnderline(font.Style().Has(fsUnderline));
  shown.setStrikeOut(font.Style().Has(fsStrikeOut));
  QFontDialog dialog(shown);
  KeepStyle(dialog, shown);
  dialog.setOption(QFontDialog::ScalableFonts, printable);
  if (!Run(dialog)) return false;
  const QFont chosen = dialog.selectedFont();
  // A family that two makers bring is there as "Name [maker]", which means nothing elsewhere.
  const QString family = chosen.family().left(chosen.family().indexOf(u" ["));
  if (family != now.family())
    if (auto name = ToNarrow(family.toStdU16String())) font.SetName(*name);
  if (chosen.pointSize() > 0 && chosen.pointSize() != shown.pointSize()) font.SetSize(chosen.pointSize());
  TFontStyles style;
  if (chosen.bold()) style += {fsBold};
  if (chosen.italic()) style += {fsItalic};
  if (chosen.underline()) style += {fsUnderline};
  if (chosen.strikeOut()) style += {fsStrikeOut};
  font.SetStyle(style);
  return true;
}
