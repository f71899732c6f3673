#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/core/strings.h"
#include "platform/graphics/font.h"
#include "platform/ui/form.h"

// --- The library's own boxes ----------------------------------------------------------------------------------
// They are modal forms: a test answers them with AnswerModal, and finds text and buttons as it does in any form.

enum TMsgDlgType { mtWarning, mtError, mtInformation, mtConfirmation };
using TMsgDlgButtons = std::vector<TModalResult>;

// Answers the chosen button; without one (Escape, the close box) mrCancel, or the only button there is.
// `destroys`: the answer by which something is lost. It never stands in front, and no plain letter gives it.
// Without a title the box has the one of its type.
int MessageDlg(const std::string& message, TMsgDlgType type, const TMsgDlgButtons& buttons,
               TModalResult destroys = mrNone, const char* title = nullptr);
void ShowMessage(const std::string& message);

// False: cancelled, and the value stays as it was.
bool InputQuery(const std::string& caption, const std::string& prompt, std::string& value);

// --- The desktop's dialogs --------------------------------------------------------------------------------------
// Nothing when the user cancels. File names are native bytes. The file dialogs choose and do nothing else: no file can
// be deleted or renamed in them. Execute of the components below shows the same ones.

struct TFileDialog {
  std::string Title = {};
  std::string InitialDir = {};  // empty: the folder where the user keeps pictures or documents
  std::string FileName = {};
  std::string Filter = {};      // "Pictures (*.gif;*.jpg)|*.gif;*.jpg|All files|*.*"
  std::string DefaultExt = {};  // without its dot; added to a name without one
  bool MustExist = true;
  bool OverwritePrompt = true;  // asks before a file that is there is chosen for saving
  bool Pictures = false;        // and not documents
};
std::optional<std::string> ChooseFileToOpen(const TFileDialog& dialog);
std::optional<std::string> ChooseFileToSave(const TFileDialog& dialog, int* filter = nullptr);  // its number, from 1
std::optional<TColor> ChooseColor(TColor color, TStrings* custom = nullptr);  // `custom`: see TColorDialog
bool ChooseFont(TFont& font, bool printable = false);                         // changes it only when confirmed

// Answers the next of these dialogs in a test, as a path, a colour's or a font's name; nothing: cancelled. A test in
// which one opens without an answer fails, and the dialog is cancelled.
void AnswerDialog(std::optional<std::string> answer);

class TCommonDialog : public TComponent {
  CLASS_OF(TCommonDialog, TComponent)
 public:
  using TComponent::TComponent;
  virtual bool Execute() = 0;  // false: cancelled, and nothing has changed
};

class TOpenDialog : public TCommonDialog {
  CLASS_OF(TOpenDialog, TCommonDialog)
 public:
  using TCommonDialog::TCommonDialog;
  bool Execute() override;

  const std::string& InitialDir() const { return dialog_.InitialDir; }
  void SetInitialDir(const std::string& folder) { dialog_.InitialDir = folder; }
  const std::string& FileName() const { return dialog_.FileName; }  // the choice
  void SetFileName(const std::string& name) { dialog_.FileName = name; }
  const std::string& Filter() const { return dialog_.Filter; }
  void SetFilter(const std::string& filter) { dialog_.Filter = filter; }
  const std::string& DefaultExt() const { return dialog_.DefaultExt; }
  void SetDefaultExt(const std::string& extension) { dialog_.DefaultExt = extension; }

 protected:
  TFileDialog dialog_;
};

// Offers every picture that the program can read, unless a filter is set.
class TOpenPictureDialog : public TOpenDialog {
  CLASS_OF(TOpenPictureDialog, TOpenDialog)
 public:
  using TOpenDialog::TOpenDialog;
  bool Execute() override;
};

class TSaveDialog : public TOpenDialog {
  CLASS_OF(TSaveDialog, TOpenDialog)
 public:
  using TOpenDialog::TOpenDialog;
  bool Execute() override;

  bool OverwritePrompt() const { return dialog_.OverwritePrompt; }
  void SetOverwritePrompt(bool value) { dialog_.OverwritePrompt = value; }
  int FilterIndex() const { return filter_; }  // of the choice, from 1

 private:
  int filter_ = 1;
};

enum TColorDialogOption { cdFullOpen, cdPreventFullOpen, cdSolidColor, cdAnyColor };
ENUM_NAMES(TColorDialogOption, cdFullOpen, cdPreventFullOpen, cdSolidColor, cdAnyColor)
using TColorDialogOptions = TSet<TColorDialogOption>;

class TColorDialog : public TCommonDialog {
  CLASS_OF(TColorDialog, TCommonDialog)
 public:
  using TCommonDialog::TCommonDialog;
  bool Execute() override;

  TColor Color() const { return color_; }
  void SetColor(TColor color) { color_ = color; }
  TStrings& CustomColors() { return custom_; }  // "ColorA=BBGGRR" to "ColorP": shown, and written when confirmed
  TColorDialogOptions Options() const { return options_; }  // stored only: the desktop's dialog has one form
  void SetOptions(TColorDialogOptions options) { options_ = options; }

 private:
  TColorDialogOptions options_;
  TColor color_ = clBlack;
  TStrings custom_;
};

enum TFontDialogOption { fdWysiwyg };  // only fonts that look on paper as they do on the screen
ENUM_NAMES(TFontDialogOption, fdWysiwyg)

class TFontDialog : public TCommonDialog {
  CLASS_OF(TFontDialog, TCommonDialog)
 public:
  using TCommonDialog::TCommonDialog;
  bool Execute() override { return ChooseFont(font_, options_.Has(fdWysiwyg)); }
  TFont& Font() { return font_; }
  TSet<TFontDialogOption> Options() const { return options_; }
  void SetOptions(TSet<TFontDialogOption> options) { options_ = options; }

 private:
  TFont font_;
  TSet<TFontDialogOption> options_;
};
