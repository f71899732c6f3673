#pragma once

#include "db/session/engine_session.h"
#include "platform/ui/form.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/edit.h"

// The windows with which sessions ask for passwords (ShowPasswordDialog and ShowLoginDialog in engine_session.h). They
// announce themselves when the program starts: there is nothing to call.

// Asks for the passwords of scrambled tables. Those that were added with Add stay when the window is cancelled.
class TEnginePasswordDialog : public TForm {
  CLASS_OF(TEnginePasswordDialog, TForm)
 public:
  using TForm::TForm;
  static bool Execute(TEngineSession& session);  // true: closed with OK

  TEdit* Edit = nullptr;
  TButton *AddButton = nullptr, *RemoveButton = nullptr, *RemoveAllButton = nullptr, *OKButton = nullptr,
          *CancelButton = nullptr;

  void EditChange(TObject*);
  void AddButtonClick(TObject*);
  void RemoveButtonClick(TObject*);
  void RemoveAllButtonClick(TObject*);
  void OKButtonClick(TObject*);

 private:
  void Clear();
  TEngineSession* session_ = nullptr;
  bool added_ = false;
};

// Asks for the name and password with which one logs in to a database server.
class TEngineLoginDialog : public TForm {
  CLASS_OF(TEngineLoginDialog, TForm)
 public:
  using TForm::TForm;
  static bool Execute(std::string& user, std::string& password);  // false: cancelled, and both are as they were

  TEdit *UserName = nullptr, *Password = nullptr;
  TButton *OKButton = nullptr, *CancelButton = nullptr;
};
