#pragma once

#include "platform/widgets/dialogs.h"

enum TFindOption { frMatchCase, frWholeWord, frReplace, frReplaceAll };
ENUM_NAMES(TFindOption, frMatchCase, frWholeWord, frReplace, frReplaceAll)
using TFindOptions = TSet<TFindOption>;

// Stays open beside the text that is searched; each press of Find Next runs OnFind. It can be used over a modal form
// when that form owns it, or owns its owner.
class TFindDialog : public TCommonDialog {
  CLASS_OF(TFindDialog, TCommonDialog)
 public:
  explicit TFindDialog(TComponent* owner) : TCommonDialog(owner) {}
  bool Execute() override;  // shows it, or brings it to the front with the texts as they are now, and returns
  void CloseDialog();
  TCustomForm* Form() const { return form_.Get(); }  // null while closed

  const std::u16string& WideFindText() const { return find_; }  // any characters, since the text has any
  void SetWideFindText(const std::u16string& text) { find_ = text; }
  TFindOptions Options() const { return options_; }
  void SetOptions(TFindOptions options) { options_ = options; }

  TNotifyEvent OnShow;  // its form is about to show: the time to place it (beside.h)
  TNotifyEvent OnFind, OnClose;

 protected:
  virtual TCustomForm* CreateForm();

 private:
  std::u16string find_;
  TFindOptions options_;
  TRef<TCustomForm> form_;
};

// The same with a second text: OnReplace runs with frReplace or frReplaceAll among the options.
class TReplaceDialog : public TFindDialog {
  CLASS_OF(TReplaceDialog, TFindDialog)
 public:
  using TFindDialog::TFindDialog;
  const std::u16string& WideReplaceText() const { return replace_; }
  void SetWideReplaceText(const std::u16string& text) { replace_ = text; }
  TNotifyEvent OnReplace;

 protected:
  TCustomForm* CreateForm() override;

 private:
  std::u16string replace_;
};
