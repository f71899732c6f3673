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
int MessageDlg(const std::string& message, TMsgDlgType type, const TMsgDlgButtons& buttons);
void ShowMessage(const std::string& message);

// False: cancelled, and the value stays as it was. InputBox answers `standard` then.
bool InputQuery(const std::string& caption, const std::string& prompt, std::string& value);
std::string InputBox(const std::string& caption, const std::string& prompt, const std::string& standard);

// --- The desktop's dialogs --------------------------------------------------------------------------------------
// Nothing when the user cancels. File names are native bytes. Execute of the components below shows the same ones.

struct TFileDialog {
  std::string Title, InitialDir, FileName;
  std::string Filter;      // "Pictures (*.gif;*.jpg)|*.gif;*.jpg|All files|*.*"
  std::string DefaultExt;  // without its dot; added to a name without one
  bool MustExist = true;
};
std::optional<std::string> ChooseFileToOpen(const TFileDialog& dialog);
std::optional<std::string> ChooseFileToSave(const TFileDialog& dialog);       // asks before it overwrites
std::optional<TColor> ChooseColor(TColor color, TStrings* custom = nullptr);  // `custom`: see TColorDialog
bool ChooseFont(TFont& font);                                                 // changes it only when confirmed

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

  const std::string& Title() const { return dialog_.Title; }
  void SetTitle(const std::string& title) { dialog_.Title = title; }
  const std::string& InitialDir() const { return dialog_.InitialDir; }
  void SetInitialDir(const std::string& folder) { dialog_.InitialDir = folder; }
  const std::string& FileName() const { return dialog_.FileName; }  // the choice
  void SetFileName(const std::string& name) { dialog_.FileName = name; }
  const std::string& Filter() const { return dialog_.Filter; }
  void SetFilter(const std::string& filter) { dialog_.Filter = filter; }
  const std::string& DefaultExt() const { return dialog_.DefaultExt; }
  void SetDefaultExt(const std::string& extension) { dialog_.DefaultExt = extension; }
  bool MustExist() const { return dialog_.MustExist; }
  void SetMustExist(bool value) { dialog_.MustExist = value; }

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
};

class TColorDialog : public TCommonDialog {
  CLASS_OF(TColorDialog, TCommonDialog)
 public:
  using TCommonDialog::TCommonDialog;
  bool Execute() override;

  TColor Color() const { return color_; }
  void SetColor(TColor color) { color_ = color; }
  TStrings& CustomColors() { return custom_; }  // "ColorA=BBGGRR" to "ColorP": shown, and written when confirmed

 private:
  TColor color_ = clBlack;
  TStrings custom_;
};

class TFontDialog : public TCommonDialog {
  CLASS_OF(TFontDialog, TCommonDialog)
 public:
  using TCommonDialog::TCommonDialog;
  bool Execute() override { return ChooseFont(font_); }
  TFont& Font() { return font_; }

 private:
  TFont font_;
};

// --- Find and replace ---------------------------------------------------------------------------------------------

enum TFindOption { frDown, frMatchCase, frWholeWord, frReplace, frReplaceAll };
ENUM_NAMES(TFindOption, frDown, frMatchCase, frWholeWord, frReplace, frReplaceAll)
using TFindOptions = TSet<TFindOption>;

// Stays open beside the text that is searched; each press of Find Next runs OnFind.
class TFindDialog : public TCommonDialog {
  CLASS_OF(TFindDialog, TCommonDialog)
 public:
  explicit TFindDialog(TComponent* owner) : TCommonDialog(owner) {}
  bool Execute() override;  // shows it and returns
  void CloseDialog();
  TCustomForm* Form() const { return form_.Get(); }  // null while closed

  const std::string& FindText() const { return find_; }
  void SetFindText(const std::string& text) { find_ = text; }
  TFindOptions Options() const { return options_; }
  void SetOptions(TFindOptions options) { options_ = options; }

  TNotifyEvent OnFind, OnClose;

  void BeforeDestruction() override;

 protected:
  virtual bool Replaces() const { return false; }
  friend class TFindForm;
  std::string find_, replace_;
  TFindOptions options_{frDown};
  TRef<TCustomForm> form_;
};

// The same with a second text: OnReplace runs with frReplace or frReplaceAll among the options.
class TReplaceDialog : public TFindDialog {
  CLASS_OF(TReplaceDialog, TFindDialog)
 public:
  using TFindDialog::TFindDialog;
  const std::string& ReplaceText() const { return replace_; }
  void SetReplaceText(const std::string& text) { replace_ = text; }
  TNotifyEvent OnReplace;

 protected:
  bool Replaces() const override { return true; }
};
