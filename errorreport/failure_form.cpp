/*
 * Shows the user a modal window about a failure just caught or a crash of an earlier run, with the
 * cause and the path of the log. Both reports end in one function, which fills in the form and
 * changes its captions only where the case differs from the form's own texts.
 */
#include "errorreport/failure_form.h"

#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "errorreport/error_reporter.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/image_list.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/panels.h"

PUBLISHED(TFailureForm) {
  COMPONENTS(Pictures, Picture, CauseView, LogLabel, SavedLabel, LogEdit, OkBtn);
  HANDLERS(FormCreate);
}

namespace {

constexpr int txNotLogged = 65181, txCrashed = 65182, txUnsavedIsGone = 65191;

void ShowFailure(const std::string& cause, bool logged, const std::string& saved = {}) {
  static bool showing = false;
  // A modal window keeps handling events, so another failure can arrive while it is open. That one
  // returns here without a second window.
  if (showing) return;
  const TMeanwhile<bool> once(showing, true);
  const TOwned<TFailureForm> form(New<TFailureForm>(nullptr));
  const std::string file = CurrentErrorReporterOptions().LogFile();
  form->CauseView->SetText(cause);
  // A path that is not valid UTF-8 is shown as its raw bytes.
  form->LogEdit->SetText(FromUtf8(file).value_or(file));
  if (!logged) form->LogLabel->SetCaption(LoadStr(txNotLogged));
  if (!saved.empty()) form->SavedLabel->SetCaption(saved);
  form->ShowModal();
}

}  // namespace

void TFailureForm::FormCreate(TObject*) { Picture->Picture().Assign(Pictures->GetBitmap(Picture->Tag())); }

// LogFailure runs as an argument, before the check for an open window, so nested failures are
// logged too.
void ReportFailure(const std::exception& error) { ShowFailure(error.what(), LogFailure(error)); }

void ReportEarlierCrash() {
  if (TakeCrash()) ShowFailure(LoadStr(txCrashed), true, LoadStr(txUnsavedIsGone));
}
