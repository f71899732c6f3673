#pragma once

#include <exception>
#include <string>

#include "platform/ui/form.h"

class TEdit;
class TImage;
class TImageList;
class TfcLabel;
class TmeFocusImage;
class TwwDBRichEdit;

// Logs the exception that is being handled, and tells of it. One that comes while that is told is only logged.
void ReportFailure(const std::exception& error);

void ReportEarlierCrash();  // if there was one

class TFailureForm : public TForm {
  CLASS_OF(TFailureForm, TForm)
 public:
  using TForm::TForm;

  TImageList* Pictures = nullptr;
  TImage* Picture = nullptr;  // its Tag says which of them
  TwwDBRichEdit* CauseView = nullptr;
  TfcLabel *LogLabel = nullptr, *SavedLabel = nullptr;
  TEdit* LogEdit = nullptr;
  TmeFocusImage* OkBtn = nullptr;

  void FormCreate(TObject*);
};
