#pragma once

#include "db/session/engine_session.h"
#include "platform/ui/form.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/edit.h"

// What sessions ask people (see ShowPasswordDialog and ShowLoginDialog in engine_session.h). A program that has this
// file in it asks with these windows; there is nothing to call.

// The passwords of scrambled tables. They are added while the window is open, and stay when it is cancelled.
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

// Who one is to a database server.
class TEngineLoginDialog : public TForm {
  CLASS_OF(TEngineLoginDialog, TForm)
 public:
  using TForm::TForm;
  static bool Execute(std::string& user, std::string& password);  // false: cancelled, and both are as they were

  TEdit *UserName = nullptr, *Password = nullptr;
  TButton *OKButton = nullptr, *CancelButton = nullptr;
};
