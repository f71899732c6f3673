#include "app/journal/journal.h"

#include <algorithm>

#include "app/common/data_module.h"
#include "app/common/date_list.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/journal/unsaved_entry.h"
#include "app/lists/name_search.h"
#include "app/reports/journal_report.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/menu_window.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/combos/font_combo.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/report/paper.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/panels.h"
#include "spell/dictionary.h"
#include "spell/spell_check.h"

PUBLISHED(TJournalForm) {
  COMPONENT(RichEdit);
  COMPONENT(DateSelector);
  COMPONENT(JournalLabel);
  COMPONENT(NoDataLabel);
  COMPONENT(NewBtn);
  COMPONENT(EditBtn);
  COMPONENT(SpellBtn);
  COMPONENT(DelBtn);
  COMPONENT(SaveBtn);
  COMPONENT(CancelBtn);
  COMPONENT(PrintBtn);
  COMPONENT(ExitBtn);
  COMPONENT(PrevBtn);
  COMPONENT(NextBtn);
  COMPONENT(DataSetInsert1);
  COMPONENT(DataSetEdit1);
  COMPONENT(DataSetDelete1);
  COMPONENT(DataSetPost1);
  COMPONENT(DataSetCancel1);
  COMPONENT(SpellCheck);
  COMPONENT(PrintJournal);
  COMPONENT(SpellDlg);
  COMPONENT(EditPanel);
  COMPONENT(FontNameCombo1);
  COMPONENT(FontSizeCombo);
  COMPONENT(fcColorCombo1);
  COMPONENT(BoldButton);
  COMPONENT(ItalicButton);
  COMPONENT(UnderlineButton);
  COMPONENT(ColorButton);
  COMPONENT(EditCut);
  COMPONENT(EditCopy);
  COMPONENT(EditPaste);
  COMPONENT(EditUndo);
  COMPONENT(EditRedo);
  HANDLER(FormCreate);
  HANDLER(UserSourceStateChange);
  HANDLER(DataSource1StateChange);
  HANDLER(DataSource1DataChange);
  HANDLER(FormClose);
  HANDLER(DataSetInsert1Execute);
  HANDLER(EditBtnClick);
  HANDLER(DataSetPost1Execute);
  HANDLER(DataSetCancel1Execute);
  HANDLER(DataSetDelete1Execute);
  HANDLER(ExitBtnClick);
  HANDLER(PrevBtnClick);
  HANDLER(DateSelectorPerformCustomSearch);
  HANDLER(DateSelectorCloseUp);
  HANDLER(RichEditKeyDown);
  HANDLER(RichEditKeyPress);
  HANDLER(FindExecute);
  HANDLER(FindNextExecute);
  HANDLER(SpellCheckExecute);
  HANDLER(PrintJournalExecute);
  HANDLER(UpdateFormatButtons);
  HANDLER(EditPasteUpdate);
  HANDLER(StyleExecute);
  HANDLER(ColorExecute);
  HANDLER(ColorComboCloseUp);
  HANDLER(FontNameComboChange);
  HANDLER(FontSizeComboChange);
  HANDLER(FontSizeComboClick);
  HANDLER(FontSizeComboKeyDown);
  HANDLER(FontNameComboCloseUp);
  HANDLER(FontSizeComboCloseUp);
  HANDLER(EditCutExecute);
  HANDLER(EditCopyExecute);
  HANDLER(EditPasteExecute);
  HANDLER(EditUndoExecute);
  HANDLER(EditRedoExecute);
}

PUBLISHED(TGetJournalDateForm) {}

TRef<TJournalForm> JournalForm;

namespace {

TmeEngineTable& Journal() { return *DataModule1->JournalTable; }
std::int64_t UserNum() { return DataModule1->UserTableUserNum->AsInteger(); }
TVariants KeyOf(TDateTime date) { return {UserNum(), TVariant::OfDate(date)}; }

// Looks through a table of its own: the journal's stays where it is, and as it is.
std::optional<std::string> StoredText(TDateTime date) {
  const TOwned<TEngineTable> entries(new TEngineTable(nullptr));
  entries->SetDatabaseName(Journal().DatabaseName());
  entries->SetTableName(Journal().TableName());
  entries->Open();
  if (!entries->FindKey(KeyOf(date))) return {};
  return entries->FieldByName("Memo").AsString();
}

bool HasEntry(TDateTime date) { return StoredText(date).has_value(); }

void NameNewRow(TDateTime date) {
  DataModule1->JournalTableDate->SetAsDateTime(date);
  DataModule1->JournalTableUserNum->SetAsInteger(UserNum());
}

}  // namespace

static int left_caret = 0;          // in the page that she has left
static TDateTime left_missing = 0;  // the day that she had asked for there
static TDateTime last_begun = 0;    // the last new entry that she has saved, also before she looked at her photos

void ShowJournal() {
  if (DataModule1->LeftPage.empty() || !Journal().FindKey(DataModule1->LeftPage))
    Journal().Last(), left_caret = 0, left_missing = last_begun = 0;
  JournalForm = New<TJournalForm>(&MainWindow->ChildOwner());
  JournalForm->Open();
}

// --- What shows ------------------------------------------------------------------------------------------------------

void TJournalForm::FormCreate(TObject*) {
  AddInputObserver(this, orList);
  LetButtonsAnswerOnce();
  day_search_.Follow(*DateSelector);
  // What follows a day that she has just chosen there, and is none, she writes on its page.
  DateSelector->OnExit = [this](TObject*) { chosen_there_ = false; };
  DateSelector->OnKeyPress = [this](TObject*, char& key) {
    const bool date =
        static_cast<unsigned char>(key) < ' ' || std::string_view("0123456789/.-").find(key) != std::string_view::npos;
    if (!date && slipped_) Beep(), key = '\0';  // the refused day is to be typed again
    if (date || !chosen_there_ || !RichEdit->CanFocus()) return;
    const TDateTime missing = missing_day_;
    std::string words;
    if (DateSelector->IsDroppedDown()) {  // "2 mares"; "12w" may be a slip in the next date
      words = DateSelector->Text().substr(0, DateSelector->SelStart());
      if (key == ' ' || words.find_first_not_of("0123456789") != words.size() - 1 || !words.ends_with(' ')) return;
      DateSelector->CloseUp(false);
    }
    words += std::exchange(key, '\0');
    RichEdit->SetFocus();
    missing_day_ = missing;  // the search for the number has moved the table
    for (const char c : words) TypeCharacter(*RichEdit, c);
  };
  RichEdit->OnStartEdit = [this](TObject*) {
    if (!RichEdit->Focused() || ReadyToWrite()) return;
    if (!NewBtn->Focused() && !DateSelector->Focused()) BackToText();
    Abort();
  };
  if (CountryPaper().Code == DMPAPER_A4) RichEdit->SetMeasurementUnits(muCentimeters);
  NewBtn->OnKeyPress = [this](TObject*, char& key) {  // or her first blank would press it, and the first word be lost
    if (Journal().IsEmpty()) WriteThere(key, [this] { DataSetInsert1Execute(this); });
  };
  UserSourceStateChange(this);
  DataSource1StateChange(this);
  SetActiveControl(Journal().IsEmpty() ? static_cast<TWinControl*>(NewBtn) : RichEdit);  // who opens it writes on
  RichEdit->SetSelection(left_caret, 0);
  missing_day_ = left_missing;
}

void TJournalForm::FormClose(TObject* sender, TCloseAction& action) {
  left_caret = RichEdit->CaretPos();
  left_missing = missing_day_;
  inherited::FormClose(sender, action);
}

// She may change her name meanwhile.
void TJournalForm::UserSourceStateChange(TObject*) {
  if (DataModule1->UserTable->State() == dsBrowse)
    JournalLabel->SetCaption(DataModule1->UserTableUser->AsString() + "'s ");
}

void TJournalForm::ShowOrHideEditor() {
  const bool has_entry = Writing() || !Journal().IsEmpty();
  RichEdit->SetVisible(has_entry);
  NoDataLabel->SetVisible(!has_entry);
}

void TJournalForm::UpdateNavButtons() {
  const bool browsing = Journal().State() == dsBrowse;
  PrevBtn->SetEnabled(browsing && Journal().RecNo() > 1);
  entries_ = Journal().RecordCount();
  NextBtn->SetEnabled(browsing && Journal().RecNo() < entries_);
}

void TJournalForm::NoteWhatIsStored() {
  if (!Writing()) return stored_.reset();
  if (!stored_) stored_ = Journal().State() == dsInsert ? 0 : FingerprintOf(DataModule1->JournalTableMemo->AsString());
}

void TJournalForm::DataSource1StateChange(TObject*) {
  const bool focused = ContainsFocus(), writing = Writing(), browsing = Journal().State() == dsBrowse;
  NoteWhatIsStored();
  ShowOrHideEditor();
  // Who saves by key, with the mouse on Bold, still means Bold, and not the line that would take its place.
  EditPanel->SetVisible(writing || (EditPanel->Showing() && IsCursorInWindow(*EditPanel)));
  RichEdit->SetWantTabs(writing);  // who only reads gets past the page with Tab
  for (TAction* action : {DataSetEdit1, DataSetDelete1, PrintJournal})
    action->SetEnabled(browsing && !Journal().IsEmpty());
  for (TAction* action : {SpellCheck, DataSetPost1, DataSetCancel1}) action->SetEnabled(writing);
  ExitBtn->SetEnabled(browsing);
  DateSelector->SetEnabled(browsing);
  UpdateNavButtons();
  UpdateFormatButtons();
  if (focused && !ContainsFocus()) SetFocus();  // it was on a command that has gone grey
}

// Also when another copy of the program has added the first entry, or taken the last one.
void TJournalForm::DataSource1DataChange(TObject*, TField* field) {
  if (!field) missing_day_ = 0, caret_set_ = slipped_ = false, DataSource1StateChange(this);
  if (!field) DataModule1->LeftPage = Journal().FieldValues("UserNum;Date");
  // It follows from page to page by itself, but while a date is being typed there.
  if (field == DataModule1->JournalTableDate) DateSelector->SetText(field->DisplayText());
}

// Who has turned to a page with the mouse goes on in it, for a blank that she writes would turn on; but first with the
// search that is open.
void TJournalForm::GoOn() {
  if (THookList::All().KeyLast()) return;
  if (RichEdit->CanFocus()) RichEdit->SetFocus();
  for (const TFindDialog* dialog : {&RichEdit->FindDialog(), static_cast<TFindDialog*>(&RichEdit->ReplaceDialog())})
    if (dialog->Form()) dialog->Form()->Show();
}

// Another copy of the program may have added or deleted entries: then the numbers of those that were read are old.
void TJournalForm::PrevBtnClick(TObject* sender) {
  const int moved = Journal().MoveBy(dynamic_cast<TComponent&>(*sender).Tag() == 1 ? 1 : -1);
  if (moved == 0 || Journal().RecordCount() != entries_) Journal().Refresh();
  GoOn();
}

void TJournalForm::DateSelectorPerformCustomSearch(TObject*, TDataSet*, const std::string&, const std::string& value,
                                                   bool, bool& found) {
  found = day_search_.Find(Journal(), value);
}

void TJournalForm::DateSelectorCloseUp(TObject*, TDataSet* entries, TDataSet*, bool accept) {
  // A story that was typed there by mistake, or a mere look at the list, leaves the day that she has asked for.
  const bool chosen = accept && !day_search_.IsNoDate();
  if (accept) slipped_ = day_search_.IsSlip() || (slipped_ && !chosen);
  if (const TDateTime day = day_search_.End(*DateSelector, *entries, accept); chosen) missing_day_ = day;
  if (!accept) return;
  chosen_there_ = chosen;
  RichEdit->SetSelection(RichEdit->SelStart() + RichEdit->SelLength(), 0);  // marked before, and not to be replaced
  GoOn();
}

void TJournalForm::ExitBtnClick(TObject* sender) {
  inherited::ExitBtnClick(sender);
  DataModule1->LeftPage.clear();  // she is done
}

// --- Commands --------------------------------------------------------------------------------------------------------

bool TJournalForm::BeginEntry(TDateTime date) {
  if (!NewRow()) return false;
  NameNewRow(date);
  BackToText();
  return true;
}

void TJournalForm::DataSetInsert1Execute(TObject*) {
  TDateTime date = Today();
  if (Writing() && Changed()) {
    const bool just_begun = Journal().State() == dsInsert || DataModule1->JournalTableDate->AsDateTime() == last_begun;
    if (just_begun) SaveRow();  // the next page is typed without a look: a question would take it
    if (just_begun ? Writing() : !Settle()) return;
  }
  const bool copies = DataModule1->JournalTableDate->AsDateTime() == last_begun;  // one day after the other
  if (copies && HasEntry(date)) {
    TDateTime next = last_begun;
    while (HasEntry(next)) next += 1;
    date = std::min(date, next);
  }
  if (!TGetJournalDateForm::Execute(date, copies ? last_begun : 0)) {
    if (date != 0 && Settle()) Journal().FindKey(KeyOf(date));  // which she has already
    return BackToText();
  }
  constexpr int weeks = 60;  // days: around New Year "1/5" may mean two of them
  if (!Settle() || !BeginEntry(date) || (date <= Today() && IncMonth(date, 12) > Today() + weeks)) return;
  NoteQuietly(*RichEdit, Format(LoadStr(txEntryBegun), DateToStr(date)));
}

void TJournalForm::EditBtnClick(TObject*) {
  const TScrollRange read = RichEdit->VertScrollBar();
  const TRect caret = RichEdit->CharRect(RichEdit->CaretPos());
  const bool seen = caret.Bottom > 0 && caret.Top < read.Page;
  if (!BeginChange()) return;
  // Where she has clicked before she read on, she would write into the middle of a word.
  RichEdit->SetSelection(seen ? RichEdit->SelStart() + RichEdit->SelLength() : RichEdit->TextLength(), 0);
  BackToText();
  if (seen) return;
  TScrollRange bar = RichEdit->VertScrollBar();  // what she has scrolled to stays where it is
  bar.Position = read.Position + read.Page - bar.Page;
  RichEdit->SetVertScrollBar(bar);
}

// Where she has clicked or found a word; else behind the text, and also when another copy of the program has changed
// it.
bool TJournalForm::BeginChange() {
  if (!caret_set_ && RichEdit->CaretPos() == 0 && RichEdit->SelLength() == 0)
    RichEdit->SetSelection(RichEdit->TextLength(), 0);
  const int caret = RichEdit->CaretPos();
  const TVariants page = DataModule1->LeftPage;
  if (EditRow() && RichEdit->CaretPos() != caret) RichEdit->SetSelection(RichEdit->TextLength(), 0);
  // Another copy may have deleted it: what she types on is not for the page beside it.
  if (DataModule1->LeftPage != page) NewBtn->SetFocus();
  return Writing();
}

// Who has just asked for a day without an entry writes that one, and nothing into the entry beside it; but marked words
// are corrected where they stand.
bool TJournalForm::ReadyToWrite() {
  if (Writing() || !RichEdit->Focused()) return Writing();
  if (Journal().IsEmpty()) return DataSetInsert1Execute(this), Writing();
  if (slipped_ && ReturnToRefusal(*DateSelector)) return false;  // it was for another day
  if (RichEdit->SelLength() > 0) missing_day_ = 0;
  if (const TDateTime day = missing_day_; day != 0) {
    if (BeginEntry(day)) NoteQuietly(*RichEdit, Format(LoadStr(txEntryBegun), DateToStr(day)));
    return Writing();
  }
  return BeginChange();
}

void TJournalForm::RichEditKeyDown(TObject*, int& key, TShiftState) {
  caret_set_ |= key >= VK_PRIOR && key <= VK_DOWN;
  if (key == VK_DELETE || key == VK_BACK) missing_day_ = 0;  // she corrects this page
}

void TJournalForm::RichEditKeyPress(TObject*, char& key) {
  if (key == VK_ESCAPE) key = 0;  // one too many after a dialog would clear the page
  const bool at_start = RichEdit->CaretPos() == 0 && RichEdit->SelLength() == 0;
  if (key == '\b' && at_start) key = 0;  // who only reads may mean "back"
}

// Another copy of the program may have taken the date meanwhile, or she is asked whether she means it: not earlier, for
// her story would answer. The text then gets another one.
bool TJournalForm::SettleDate() {
  TDateTime date = DataModule1->JournalTableDate->AsDateTime();
  if (HasEntry(date))
    Tell(txDateInJournal), date = Today();
  else if (MeansDay(date))
    return true;
  if (!TGetJournalDateForm::Execute(date)) return false;
  DataModule1->JournalTableDate->SetAsDateTime(date);
  return SettleDate();  // she may have typed the same again
}

void TJournalForm::SaveRow() {
  const bool begun = Journal().State() == dsInsert;
  if (begun && !SettleDate()) return RichEdit->SetFocus();
  if (!PostRow()) return RichEdit->SetFocus();
  if (begun) last_begun = DataModule1->JournalTableDate->AsDateTime();
  ForgetUnsaved();
  caret_set_ = true;                                                        // it stays where she was writing
  RichEdit->SetSelection(RichEdit->SelStart() + RichEdit->SelLength(), 0);  // who types on replaces nothing
  RichEdit->SetFocus();
  RichEdit->SetWantTabs(true);  // as before Save: she writes on
}

void TJournalForm::CancelRow() {
  const bool same_page = Journal().State() == dsEdit;
  PutAsideOrForget();
  Journal().Cancel();
  same_page ? BackToText() : NewBtn->SetFocus();  // who types on must not meet another day's entry
}

void TJournalForm::DataSetDelete1Execute(TObject*) {
  const TVariants page = DataModule1->LeftPage;
  // Who types on must meet neither Delete nor the entry that has taken the place of the deleted one, here or in another
  // copy of the program.
  if (AskToDelete() && (DeleteRow() || DataModule1->LeftPage != page))
    NewBtn->SetFocus();
  else
    BackToText();
}

// What she types afterwards goes to the word that was found, also when she has just chosen the page from the dates.
void TJournalForm::FindExecute(TObject*) {
  if (!RichEdit->Visible()) return;
  RichEdit->SetFocus();
  RichEdit->ExecuteFindDialog();
}

void TJournalForm::FindNextExecute(TObject* sender) {
  if (!RichEdit->HasFindText() || !RichEdit->Visible()) return FindExecute(sender);
  RichEdit->SetFocus();
  RichEdit->FindNext();
  if (RichEdit->SelLength() > 0) missing_day_ = 0;  // she means this page
}

void TJournalForm::SpellCheckExecute(TObject*) {
  RichEdit->SetFocus();
  try {
    SpellDlg->CheckControl(*RichEdit);
  } catch (const EDictionaryNotFound&) {
    Tell(txNoDictionary);
  }
}

void TJournalForm::PrintJournalExecute(TObject*) {
  ::PrintJournal();
  BackToText();
}

// --- When the program has to end in the middle of an entry -----------------------------------------------------------

std::string TJournalForm::PageText() const {
  return RichEdit->Modified() ? RichEdit->StreamBytes() : DataModule1->JournalTableMemo->AsString();
}

bool TJournalForm::Changed() {
  return stored_.value_or(0) ? FingerprintOf(PageText()) != *stored_ : RichEdit->TextLength() > 0;
}

void TJournalForm::PutAside() {
  if (!Writing()) return;
  // Who was told to save an empty page would lose the entry that stood there.
  const bool blank = std::ranges::all_of(RichEdit->WideText(), [](char16_t c) { return c <= ' '; });
  if (blank || !Changed()) return ForgetUnsaved();  // she has taken back what was taken up
  unsaved_file_ = KeepUnsavedEntry(DataModule1->JournalTableUserNum->AsInteger(),
                                   {DataModule1->JournalTableDate->AsDateTime(), stored_.value_or(0), PageText(),
                                    unsaved_file_, RichEdit->CaretPos()});
}

// It replaces no text but the one that it was made from. Otherwise it is a new entry, and Save asks for another date.
void TJournalForm::TakeUpUnsaved() {
  const TBusy busy(this);
  const std::optional<TUnsavedEntry> entry = Writing() ? std::nullopt : FindUnsavedEntry(UserNum());
  if (!entry) return;
  const std::optional<std::string> stored = StoredText(entry->Date);
  if (stored == entry->Text) {  // the power failed behind Save
    unsaved_file_ = entry->File;
    return ForgetUnsaved();
  }
  const bool change = stored && FingerprintOf(*stored) == entry->Base && Journal().FindKey(KeyOf(entry->Date));
  if (!(change ? EditRow() : NewRow())) return;
  if (!change) NameNewRow(entry->Date);
  DataModule1->JournalTableMemo->SetAsString(entry->Text);
  RichEdit->ClearUndo();  // or one Ctrl+Z takes all of it
  unsaved_file_ = entry->File;
  RichEdit->SetFocus();
  RichEdit->SetSelection(entry->Caret, 0);
  Tell(txEntryUnsaved);
}

// --- The date of a new entry -----------------------------------------------------------------------------------------

bool TGetJournalDateForm::Execute(TDateTime& date, TDateTime copied) {
  const TOwned<TGetJournalDateForm> form(New<TGetJournalDateForm>(nullptr));
  form->DateEdit->SetNear(copied);
  const bool chosen = form->Choose(date);
  if (!chosen) date = form->taken_;
  return chosen;
}

void TGetJournalDateForm::OkBtnClick(TObject*) {
  const TDateTime date = DateEdit->Date();
  if (date != 0 && !HasEntry(date)) return SetModalResult(mrOk);
  if (date != 0) taken_ = date, Tell(txDateInJournal);
  DateEdit->SetFocus();
}
