/*
 * Edits the tab stops of the selected paragraphs in a modal dialog. ShowTabDialog copies them into
 * tabs_ and the list box, and writes them back only after OK and only if changed_ is set. Row n of
 * the list shows tabs_[n] as text while tabs_ keeps the exact twips, so a change must reach both
 * at the same index.
 */
#include "controls/richedit/tab_dialog.h"

#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/ui/refusal.h"

PUBLISHED(TwwRichTabDialog) {
  COMPONENTS(GroupBox1, Edit1, ListBox1, Button1, Button2, Button3, Button4, OKButton);
  HANDLERS(SetButtonClick, Button2Click, Button4Click, OKButtonClick, Edit1Enter, Edit1Exit, Edit1KeyPress);
}

bool ShowTabDialog(TwwCustomRichEdit& edit) {
  TBusy busy(&edit);
  TOwned<TwwRichTabDialog> dialog(New<TwwRichTabDialog>(nullptr, edit));
  dialog->ApplyTabTexts();
  dialog->ReadTabs();
  // Other code can run while the dialog is open, so the edit may be on its way out by now.
  if (dialog->ShowModal() != mrOk || edit.Is(csDestroying)) return false;
  dialog->WriteTabs();
  return true;
}

void TwwRichTabDialog::ApplyTabTexts() {
  const TwwRichEditTabDlg& texts = GlobalIntl().RichEdit().TabDialog();
  SetHelpContext(texts.HelpContext());
  SetCaption(texts.TabDlgCaption);
  GroupBox1->SetCaption(texts.TabGroupBoxCaption);
  Button1->SetCaption(texts.SetTabButtonCaption);
  Button2->SetCaption(texts.ClearTabButtonCaption);
  Button4->SetCaption(texts.ClearAllButtonCaption);
  OKButton->SetCaption(GlobalIntl().BtnOKCaption());
  Button3->SetCaption(GlobalIntl().BtnCancelCaption());

  SetShowHint(edit_.EditorOptions().Has(reoShowHints));
  Edit1->SetHint(texts.TabPositionEditHint);
  ListBox1->SetHint(texts.ListBoxHint);
  Button1->SetHint(texts.SetButtonHint);
  Button2->SetHint(texts.ClearButtonHint);
  Button4->SetHint(texts.ClearAllButtonHint);
}

void TwwRichTabDialog::ReadTabs() {
  tabs_ = edit_.SelParagraph().Tabs;
  for (const int tab : tabs_) ListBox1->Items().Add(edit_.FormatMeasurement(edit_.TwipsToMeasurement(tab)));
}

void TwwRichTabDialog::WriteTabs() {
  if (changed_) edit_.SetParagraphFormat({rpoTabs}, "", false, 0, 0, 0, tabs_);
}

bool TwwRichTabDialog::SetTab() {
  const std::optional<double> value = edit_.MeasurementNumber(Edit1->Text());
  const int twips = value ? edit_.UnitsToTwips(*value) : -1;
  // True although nothing was added: only a full list answers false. OKButtonClick therefore
  // checks the number itself first.
  if (twips < 0 || twips > MaxMeasurement) return true;
  const std::string entry = edit_.FormatMeasurement(*value);
  if (ListBox1->Items().IndexOf(entry) >= 0 || std::ranges::count(tabs_, twips))
    return changed_ = true;  // later paragraphs of the selection may lack it
  if (std::ssize(tabs_) >= MaxTabs) {
    Edit1->SetFocus();
    RefuseInput(*Edit1, Format("A paragraph has no more than %d tab stops.", MaxTabs));
    return false;
  }
  // One place serves both: 1440 between 720 and 2160 becomes tabs_[1] and row 1. upper_bound needs
  // tabs_ in ascending order.
  const auto place = tabs_.insert(std::ranges::upper_bound(tabs_, twips), twips);
  ListBox1->Items().Insert(static_cast<int>(place - tabs_.begin()), entry);
  Edit1->SetText("");
  return changed_ = true;
}

void TwwRichTabDialog::Button2Click(TObject*) {
  std::vector<int> rows;  // first all of them: the list forgets its choice when it changes
  for (int row = ListBox1->Count() - 1; row >= 0; --row)
    if (ListBox1->Selected(row)) rows.push_back(row);
  // The rows run from the last to the first, so a deletion does not shift those still to come.
  for (const int row : rows) {
    ListBox1->Items().Delete(row);
    tabs_.erase(tabs_.begin() + row);
    changed_ = true;
  }
  for (int row = 0; row < ListBox1->Count(); ++row) ListBox1->SetSelected(row, false);
}

void TwwRichTabDialog::Button4Click(TObject*) {
  ListBox1->Items().Clear();
  tabs_.clear();
  changed_ = true;  // also when only later paragraphs of the selection have any
}

void TwwRichTabDialog::OKButtonClick(TObject*) {
  if (Edit1->Text().empty()) return;
  const std::optional<double> value = edit_.MeasurementNumber(Edit1->Text());
  // A negative number within the range passes here, SetTab ignores it, and the modal result stays.
  // A text that fails gets mrNone, which keeps the dialog open.
  if (value && std::abs(edit_.UnitsToTwips(*value)) <= MaxMeasurement && SetTab()) return;
  SetModalResult(mrNone);
  Edit1->SetFocus();
}

void TwwRichTabDialog::Edit1KeyPress(TObject*, char& key) {
  // While the edit has the focus, Edit1Enter has taken the default from OKButton, so Enter is
  // dealt with here; the key is cleared so that it is not handled again.
  if (key != VK_RETURN) return;
  key = 0;
  if (Edit1->Text().empty())
    SetModalResult(mrOk);
  else
    SetTab();
}
