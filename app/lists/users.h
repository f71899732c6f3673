#pragma once

#include <functional>
#include <string>

#include "platform/ui/form.h"

class TmeEngineTable;
class TmeFocusImage;
class TwwCheckBox;
class TwwDBEdit;

// Asks for the name of a new user, or for another name of the one whose book is open. No two users have the same, in
// any letter case.
class TEditUserNameForm : public TForm {
  CLASS_OF(TEditUserNameForm, TForm)
 public:
  using TForm::TForm;

  // Ok has `store` keep the name. Where that raises, the user hears why, and the dialog stays with what was typed,
  // unless she is no more whose name it is. An empty `old_name` stands for a new user.
  static void Execute(const std::string& old_name, const std::function<void(const std::string& name)>& store);

  TwwDBEdit* UserName = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;
  TmeEngineTable* UserTable = nullptr;  // a second look at Users, which leaves the program's own where it is

  void OkBtnClick(TObject*);

 protected:
  bool DialogChar(char letter) override;

 private:
  std::string EnteredName() const;
  void Refuse(const std::string& why);

  std::string old_name_;
  std::function<void(const std::string&)> store_;
};

// Asks for a new password of the current row of Users, or takes it away.
class TEnterNewPasswordForm : public TForm {
  CLASS_OF(TEnterNewPasswordForm, TForm)
 public:
  using TForm::TForm;
  static bool Execute();  // true: it is done

  TwwDBEdit* PasswordEdit = nullptr;
  TwwCheckBox* NoPassword = nullptr;  // "Want a Password": ticked when she wants one, whatever its name says
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;

  void FormCreate(TObject*);
  void PasswordEditChange(TObject*);  // who types one wants it
  void NoPasswordClick(TObject*);
  void OkBtnClick(TObject*);
};

// Asks for the password of the current row of Users, three times at most.
class TCheckPasswordForm : public TForm {
  CLASS_OF(TCheckPasswordForm, TForm)
 public:
  using TForm::TForm;

  TwwDBEdit* PasswordEdit = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;

  void OkBtnClick(TObject*);
  bool Refused() const { return attempts_ == 3; }

 protected:
  bool DialogChar(char letter) override;

 private:
  int attempts_ = 0;
};

// The current row of Users may be opened: she wants no password, or the right one was given. Who wants one and has none
// yet is asked for it.
bool CheckUserPassword();
