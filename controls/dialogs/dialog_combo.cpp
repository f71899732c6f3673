/*
 * Publishes the combo's properties and events, and opens a modal lookup dialog where a plain
 * lookup combo would show its list. DropDown gives ChooseInDialog a callback, through which
 * RunDialog gets the typed text, gathers columns, settings and handlers, and runs the dialog.
 */
#include "controls/dialogs/dialog_combo.h"

#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TwwDBLookupComboDlg) {
  PROPERTY(ButtonStyle, cbsEllipsis);
  PROPERTY(Caption);
  PROPERTY(Options, TwwDBLookupDlgOptions{opShowOKCancel, opShowSearchBy}.Bits());
  PROPERTY(GridOptions);
  PROPERTY(GridColor);
  PROPERTY(GridTitleAlignment);
  PROPERTY(MaxWidth);
  PROPERTY(MaxHeight);
  PROPERTY(UserButton1Caption, "");
  PROPERTY(UserButton2Caption, "");
  OBJECT(ControlType);
  OBJECT(PictureMasks);
  PROPERTY(PictureMaskFromDataset, true);
  PROPERTY(PictureMaskFromField, false);
  EVENT(OnUserButton1Click);
  EVENT(OnUserButton2Click);
  EVENT(OnInitDialog);
  EVENT(OnCloseDialog);
  EVENT(OnSortChange);
}

TwwDBLookupComboDlg::TwwDBLookupComboDlg(TComponent* owner) : TwwDBCustomLookupCombo(owner) {
  SetButtonStyle(cbsEllipsis);
  Button().ClicksOnPress = false;  // else the dialog would get the release of the mouse
  List().IgnoreDataChanges = true;
}

void TwwDBLookupComboDlg::DropDown() {
  if (ReadOnly()) return;
  const TBusy busy(this);
  OnDropDown(this);
  // The handler just called may have destroyed the combo, so this comes before any use of the
  // table.
  if (Is(csDestroying)) return;
  if (LookupTable() && LookupTable()->Active())
    return ChooseInDialog([this](const std::string& typed) { return RunDialog(typed); });
  MessageDlg("No lookup table specified!", mtWarning, {mrOk});
  if (!Is(csDestroying) && IsTextEditable()) SelectAll();
}

bool TwwDBLookupComboDlg::RunDialog(const std::string& typed) {
  TStrings columns;
  columns.Assign(Selected());
  // Without selected columns the grid gets one, built from the display field as name, width and
  // title with tabs between.
  if (const TField* field = List().DisplayField(); field && columns.Count() == 0)
    columns.Add(Format("%s\t%d\t%s", field->FieldName(), field->DisplayWidth(), field->DisplayLabel()));
  // A copy, so that the typed text and the combo's current state don't stay in dialog_ after this
  // run.
  TwwLookupDlgSettings settings = dialog_;
  settings.CharCase = CharCase();
  settings.UseTFields = UseTFields();
  settings.SearchText = typed;
  // Assigns the event handlers alone; the cast keeps the other settings as they were filled in
  // above.
  static_cast<TwwLookupDlgEvents&>(settings) = *this;
  return List().IsDataSetActive() && ExecuteLookupDlg(*this, columns, *LookupTable(), settings);
}
