#include "app/journal/journal.h"

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/reports/journal_report.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/combos/font_combo.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/clock.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/report/paper.h"
#include "platform/ui/action.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/panels.h"
#include "spell/dictionary.h"
#include "spell/spell_check.h"

PUBLISHED(TJournalForm) {
  COMPONENTS(RichEdit, DateSelector, JournalLabel, NoDataLabel, SpellBtn, PrintBtn, SpellCheck, PrintJournal, SpellDlg,
             EditPanel, FontNameCombo1, FontSizeCombo, fcColorCombo1, BoldButton, ItalicButton, UnderlineButton,
             ColorButton, EditCut, EditCopy, EditPaste, EditUndo, EditRedo);
  HANDLERS(FormCreate, FormKeyPress, UserSourceDataChange, DataSource1StateChange, DataSource1DataChange,
           DataSetInsert1Execute, DataSetDelete1Execute, SpellCheckExecute, PrintJournalExecute, UpdateFormatButtons,
           EditPasteUpdate, StyleExecute, ColorExecute, ColorComboCloseUp, FontNameComboExit, FontSizeComboExit,
           FontNameComboCloseUp, FontSizeComboCloseUp, EditCutExecute, EditCopyExecute, EditPasteExecute,
           EditUndoExecute, EditRedoExecute);
}

PUBLISHED(TGetJournalDateForm) {}

TRef<TJournalForm> JournalForm;

namespace {

TmeEngineTable& Journal() { return *DataModule1->JournalTable; }

// Looks through a table of its own, so that the journal's neither moves nor leaves its edit.
bool HasEntry(TDateTime date) {
  const TOwned<TEngineTable> entries(new TEngineTable(nullptr));
  entries->SetDatabaseName(Journal().DatabaseName());
  entries->SetTableName(Journal().TableName());
  entries->Open();
  return entries->FindKey({DataModule1->UserTableUserNum->AsInteger(), TVariant::OfDate(date)});
}

}  // namespace

void ShowJournal() {
  Journal().First();
  JournalForm = New<TJournalForm>(&MainWindow->ChildOwner());
  JournalForm->Open();
}

// --- What shows ------------------------------------------------------------------------------------------------------

void TJournalForm::FormCreate(TObject*) {
  if (CountryPaper().Code == DMPAPER_A4) RichEdit->SetMeasurementUnits(muCentimeters);
  DataSource1StateChange(this);
}

void TJournalForm::UserSourceDataChange(TObject*, TField*) {
  JournalLabel->SetCaption(DataModule1->UserTableUser->AsString() + "'s ");
}

void TJournalForm::DataSource1StateChange(TObject*) {
  const bool writing = Writing(), has_entry = writing || !Journal().IsEmpty();
  RichEdit->SetVisible(has_entry);
  NoDataLabel->SetVisible(!has_entry);
  UpdateFormatButtons();  // before the bar goes: a list that is left with another font or size would change the text
  EditPanel->SetVisible(writing);
  RichEdit->SetWantTabs(writing);  // while the page is only read, Tab leads past it
  SpellCheck->SetEnabled(writing);
  PrintJournal->SetEnabled(!writing && has_entry);
  DateSelector->SetEnabled(!writing);
  EnableCommands();
}

// The state is looked at for each record, since another copy of the program may have added the first entry or deleted
// the last one.
void TJournalForm::DataSource1DataChange(TObject*, TField* field) {
  if (!field) DataSource1StateChange(this);
  if (!field || field == DataModule1->JournalTableDate)
    DateSelector->SetText(DataModule1->JournalTableDate->DisplayText());
}

// --- Commands --------------------------------------------------------------------------------------------------------

// The row begins with its date, which is not what the rider writes: nobody is asked to save it.
void TJournalForm::NewEntry(TDateTime date) {
  const TDataSetNotifyEvent begin = Journal().OnNewRecord;
  const TMeanwhile<TDataSetNotifyEvent> with_date(Journal().OnNewRecord, [&](TDataSet* row) {
    begin(row);
    DataModule1->JournalTableDate->SetAsDateTime(date);
  });
  NewRow();
  RichEdit->SetFocus();
}

void TJournalForm::DataSetInsert1Execute(TObject*) {
  DataModule1->CheckCanWrite();
  if (TDateTime date = Today(); TGetJournalDateForm::Execute(date)) NewEntry(date);
}

// Enter leads back from the lists of fonts and sizes. An empty journal shows no text to type in, so the first letter
// begins the entry of today.
void TJournalForm::FormKeyPress(TObject*, char& key) {
  if (key == VK_RETURN && (FontNameCombo1->Focused() || FontSizeCombo->Focused())) return key = 0, BackToText();
  if (Writing() || !Journal().IsEmpty() || static_cast<unsigned char>(key) <= ' ') return;
  NewEntry(Today());
  RichEdit->ReplaceSelection(ToWide(std::string(1, std::exchange(key, 0))));
}

// Asks for another date when another copy of the program has written an entry of this one meanwhile.
void TJournalForm::SaveRow() {
  if (TDateTime date = DataModule1->JournalTableDate->AsDateTime(); Journal().State() == dsInsert && HasEntry(date)) {
    Tell(txDateInJournal);
    if (!TGetJournalDateForm::Execute(date)) return;
    DataModule1->JournalTableDate->SetAsDateTime(date);
  }
  inherited::SaveRow();
}

void TJournalForm::DataSetDelete1Execute(TObject*) { DeleteRow(txDelete); }

void TJournalForm::SpellCheckExecute(TObject*) {
  RichEdit->SetFocus();
  try {
    SpellDlg->CheckControl(*RichEdit);
  } catch (const EDictionaryNotFound&) {
    Tell(txNoDictionary);
  }
}

void TJournalForm::PrintJournalExecute(TObject*) { ::PrintJournal(); }

// --- The date of a new entry -----------------------------------------------------------------------------------------

bool TGetJournalDateForm::Execute(TDateTime& date) {
  return TOwned<TGetJournalDateForm>(New<TGetJournalDateForm>(nullptr))->Choose(date);
}

void TGetJournalDateForm::OkBtnClick(TObject*) {
  if (!TextsFit(*this)) return;
  const TDateTime date = DateEdit->Date();
  if (date != 0 && !HasEntry(date)) return SetModalResult(mrOk);
  DateEdit->SetFocus();
  date == 0 ? RefuseInput(*DateEdit, "This cannot be left empty.") : Tell(txDateInJournal);
}
