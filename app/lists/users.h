#pragma once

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

  static std::string Execute(const std::string& old_name);  // empty: for a new user; the answer: cancelled

  TwwDBEdit* UserName = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;
  TmeEngineTable* UserTable = nullptr;  // a second look at Users, which leaves the program's own where it is

  void OkBtnClick(TObject*);

 private:
  std::string old_name_;
};

// Asks for a new password of the current row of Users, or takes it away.
class TEnterNewPasswordForm : public TForm {
  CLASS_OF(TEnterNewPasswordForm, TForm)
 public:
  using TForm::TForm;
  static void Execute();

  TwwDBEdit* PasswordEdit = nullptr;
  TwwCheckBox* NoPassword = nullptr;  // despite its name, ticked when a password is wanted
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;

  void FormCreate(TObject*);
  void PasswordEditChange(TObject*);  // a typed password ticks the box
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

 private:
  int attempts_ = 0;
};

// Whether the current row of Users may be opened: it needs no password, or the right one was given. Where one is wanted
// and none is set yet, the user is asked to choose it.
bool CheckUserPassword();
