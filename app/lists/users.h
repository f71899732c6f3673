#pragma once

#include <string>

#include "platform/ui/form.h"

class TmeEngineTable;
class TmeFocusImage;
class TwwCheckBox;
class TwwDBEdit;

// Asks for the name of a new user, or for another name of one. No two users have the same, in any letter case.
class TEditUserNameForm : public TForm {
  CLASS_OF(TEditUserNameForm, TForm)
 public:
  using TForm::TForm;

  // The name that was accepted; empty: cancelled. An empty `old_name` stands for a new user.
  static std::string Execute(const std::string& old_name);

  TwwDBEdit* UserName = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;
  TmeEngineTable* UserTable = nullptr;  // a second look at Users, which leaves the program's own where it is

  void OkBtnClick(TObject*);

 private:
  std::string EnteredName() const;
  std::string old_name_;
};

// Asks for a new password of the current row of Users, or takes it away.
class TEnterNewPasswordForm : public TForm {
  CLASS_OF(TEnterNewPasswordForm, TForm)
 public:
  using TForm::TForm;
  static void Execute();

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

 private:
  int attempts_ = 0;
};

// The current row of Users may be opened: she wants no password, or the right one was given. Who wants one and has none
// yet is asked for it.
bool CheckUserPassword();
