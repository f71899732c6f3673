/*
 * Lets users add, rename and delete the names in shared lists, one row at a time. The insert and
 * edit actions change the state of the table behind DataSource1; that change of state disables the
 * grid and shows the name's edit, until posting or cancelling brings the table back to browsing.
 * Names typed in an editor and names typed in a dialog's combo are both stored by PostName.
 * TListOrder spans the time a list is shown and puts the former index back at its end. The number
 * of a new row passes from added_ through OpenEditor to EditNames, which chooses it in the field.
 */
#include "app/lists/list_editors.h"

#include <algorithm>
#include <map>

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "db/values/engine_error.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/ui/session_end.h"

PUBLISHED(TListEditorForm) {
  COMPONENTS(NoDataLabel, NewBtn, EditBtn, DelBtn, OkBtn, CancelBtn, ExitBtn, DataSetInsert1, DataSetEdit1,
             DataSetDelete1, DataSetPost1, DataSetCancel1, DataSource1);
  HANDLERS(FormCreate, FormDestroy, FormCloseQuery, ExitBtnClick, DataSetInsert1Execute, DataSetInsert1Update,
           DataSetEdit1Execute, DataSetEdit1Update, DataSetDelete1Execute, DataSetDelete1Update, DataSetPost1Execute,
           DataSetCancel1Execute, DataSource1StateChange);
}

// Binds the shared members to the component names of one form. The handler's name is joined from
// literals: "CategoryGrid" gives "CategoryGridDblClick".
#define LIST_EDITOR(Form, GridName, LabelName, EditName)         \
  PUBLISHED(Form) {                                              \
    publisher.Component<&Self::Grid>(GridName);                  \
    publisher.Component<&Self::NameLabel>(LabelName);            \
    publisher.Component<&Self::NameEdit>(EditName);              \
    publisher.Handler<&Self::GridDblClick>(GridName "DblClick"); \
  }

LIST_EDITOR(TCostCategoriesForm, "CategoryGrid", "CategoryLabel", "CategoryName")
LIST_EDITOR(TJudgeForm, "JudgeGrid", "JudgeLabel", "JudgeName")
LIST_EDITOR(TDudidForm, "DudidGrid", "DudidLabel", "DudidName")
LIST_EDITOR(TClassForm, "ClassGrid", "ClassLabel", "ClassName")
LIST_EDITOR(TShowForm, "ShowGrid", "ShowLabel", "ShowName")
LIST_EDITOR(TPointSystemForm, "PointGrid", "NameLabel", "PointSystemName")

// --- Opening and closing ---------------------------------------------------------------------------------------------

TListOrder::TListOrder(TmeEngineTable& list) : list_(list), before_(list.IndexName()) { list.SetIndexName(""); }

// An exception that left a destructor would end the program, so the index is restored inside
// Reported.
TListOrder::~TListOrder() {
  Reported([this] { list_.SetIndexName(before_); });
}

namespace {

// Added is read after the modal loop ends but before the owner releases the form.
template <class T>
int OpenEditor() {
  const TOwned<T> form(New<T>(nullptr));
  form->ShowModal();
  return form->Added();
}

// Stores the list's row, which is being written, under that name.
void PostName(TmeEngineTable& list, const std::string& name) {
  list.Fields()[0]->SetAsString(name);
  // Only a new row gets these values; renaming one must keep its count of uses. Not every list has
  // CanDelete, hence FindField and the test for null.
  if (list.State() == dsInsert) {
    list.FieldByName("UsedNum").SetAsInteger(0);
    if (TField* can_delete = list.FindField("CanDelete")) can_delete->SetAsBoolean(true);
  }
  DataModule1->PostRow(list);
}

}  // namespace

int TCostCategoriesForm::EditCostCategories() { return OpenEditor<TCostCategoriesForm>(); }
int TJudgeForm::EditJudges() { return OpenEditor<TJudgeForm>(); }
int TDudidForm::EditHorses() { return OpenEditor<TDudidForm>(); }
int TClassForm::EditClasses() { return OpenEditor<TClassForm>(); }
int TPointSystemForm::EditPointSystems() { return OpenEditor<TPointSystemForm>(); }

int TShowForm::EditShowNames() {
  const int added = OpenEditor<TShowForm>();
  // Runs after OpenEditor has destroyed the form, so the filter for the current visit is not set
  // while the editor still lists all shows.
  DataModule1->UserShowDataSourceDataChange(nullptr, nullptr);
  return added;
}

TmeEngineTable& TListEditorForm::Table() const { return dynamic_cast<TmeEngineTable&>(*DataSource1->DataSet()); }

void TListEditorForm::FormCreate(TObject*) {
  // The order is set before ShowRows and lasts until FormDestroy resets it.
  by_name_.emplace(Table());
  ShowRows();
}

void TListEditorForm::FormDestroy(TObject*) { by_name_.reset(); }

bool TListEditorForm::Changed() const {
  bool changed = true;
  // DataEvent first makes the controls hand over what was typed, then Modified can tell. If that
  // raises, the assignment is skipped and changed stays true, so the user is asked rather than
  // losing the text.
  Quietly([&] { Table().DataEvent(deUpdateRecord), changed = Table().Modified(); });
  return changed;
}

void TListEditorForm::FormCloseQuery(TObject*, bool& can_close) {
  if (Table().State() == dsBrowse) return;
  const int answer = Changed() ? AskToSave() : static_cast<int>(mrNo);
  // No closes without storing, Yes only if the texts fit, and any other answer keeps the form open
  // unless there is nobody to ask.
  can_close = answer == mrNo || NobodyToAsk() || (answer == mrYes && TextsFit(*this));
  if (!can_close) return;
  if (answer == mrYes) DataSetPost1Execute(this);
  Table().Cancel();  // also a name that could not be saved
}

void TListEditorForm::ExitBtnClick(TObject*) { Close(); }

// --- What shows ------------------------------------------------------------------------------------------------------

void TListEditorForm::ShowRows() {
  const int rows = Table().RecordCount();
  // With 14 rows in a grid for 14 there is no scroll bar; the 15th brings it.
  Grid->SetShowVertScrollBar(rows > RowsInGrid());
  if (NoDataLabel) {
    Grid->SetVisible(rows > 0);
    NoDataLabel->SetVisible(rows == 0);
  }
  FocusList();
}

void TListEditorForm::FocusList() {
  if (Grid->CanFocus()) return Grid->SetFocus();
  // A hidden grid cannot take the focus, as in an empty list. The action is brought up to date
  // first, since the button may still be disabled from the editing that just ended.
  DataSetInsert1->Update();
  if (NewBtn->CanFocus()) NewBtn->SetFocus();
}

void TListEditorForm::DataSource1StateChange(TObject*) {
  if (!Showing()) return;
  const TDataSetState state = DataSource1->State();
  const bool editing = state == dsEdit || state == dsInsert;
  DataSetPost1->SetEnabled(editing);
  DataSetCancel1->SetEnabled(editing);
  ExitBtn->SetEnabled(state == dsBrowse);
  // Has to come before FocusList, which asks whether the grid can take the focus. Likewise
  // NameEdit is made visible before it gets the focus below.
  Grid->SetEnabled(!editing);
  NameLabel->SetVisible(editing);
  NameEdit->SetVisible(editing);
  ShowEditing(editing);
  if (!editing) return FocusList();
  NameEdit->SetFocus();
  NameEdit->SelectAll();  // a double click leaves the caret before the name
}

// A list without the field CanDelete has no fixed rows.
bool TListEditorForm::IsFixed() const {
  const TField* can_delete = Table().FindField("CanDelete");
  return can_delete && !can_delete->AsBoolean();
}

void TListEditorForm::DataSetInsert1Update(TObject*) { DataSetInsert1->SetEnabled(Table().State() == dsBrowse); }

void TListEditorForm::DataSetEdit1Update(TObject*) {
  DataSetEdit1->SetEnabled(Table().State() == dsBrowse && !Table().IsEmpty() && !IsFixed());
}

void TListEditorForm::DataSetDelete1Update(TObject*) {
  // Refreshes the edit action first, because deleting needs the same conditions and reads them
  // from its Enabled.
  DataSetEdit1Update(nullptr);
  DataSetDelete1->SetEnabled(DataSetEdit1->Enabled() && !DataModule1->EditingVisit());
}

// --- Commands --------------------------------------------------------------------------------------------------------

void TListEditorForm::GridDblClick(TObject*) {
  // Enabled is worked out anew for the row that was clicked, which may be a fixed one.
  DataSetEdit1->Update();
  DataSetEdit1->Execute();
}

void TListEditorForm::DataSetInsert1Execute(TObject*) {
  DataModule1->CheckCanWrite();
  Table().Insert();
}

void TListEditorForm::DataSetEdit1Execute(TObject*) {
  DataModule1->CheckCanWrite();
  try {
    // The row is read again before editing, so that changes start from what is stored now. If it
    // has gone meanwhile, the list is shown afresh and the user told.
    DataModule1->Reread(Table());
    Table().Edit();
  } catch (const EBookGone& error) {
    ShowRows();
    Tell(error.what());
  }
}

void TListEditorForm::DataSetCancel1Execute(TObject*) { Table().Cancel(); }

void TListEditorForm::DataSetPost1Execute(TObject*) {
  if (!TextsFit(*this)) return;
  try {
    // Brings the typed text into the field, from which the name is then read. Blanks around it are
    // dropped, so a name of blanks alone counts as empty.
    NameEdit->UpdateDataRecord();
    const std::string name(Trim(NameEdit->Field()->AsString()));
    if (name.empty()) {
      Tell(txNeedName);
      return NameEdit->SetFocus();
    }
    if (!CheckRow()) return;
    // Must be noted before PostName, as a posted row is no longer in dsInsert.
    const bool is_new = Table().State() == dsInsert;
    PostName(Table(), name);
    if (is_new) added_ = static_cast<int>(Table().Fields()[1]->AsInteger());
    ShowRows();
  } catch (const EDatabaseError& error) {
    const auto* engine = dynamic_cast<const EEngineError*>(&error);
    // A name that exists already gets a message of its own; other errors show their own text. The
    // row stays unposted, so the user can correct the name.
    Tell(engine && engine->ErrorCode == ENGINE_KEYVIOL ? LoadStr(txDuplicateRecord) : error.what());
    if (NameEdit->CanFocus()) NameEdit->SetFocus();
  }
}

void TListEditorForm::DataSetDelete1Execute(TObject*) {
  // Asked again here because the action's Enabled does not consider UsedNum: a name in use can be
  // chosen for deletion and is refused with a message.
  if (Table().FieldByName("UsedNum").AsInteger() > 0 || IsFixed()) return Tell(txBeingUsed);
  if (DataModule1->EditingVisit() || !AskToDelete()) return;
  try {
    const TBusyCursor busy;
    DataModule1->DeleteListRow(Table());
    ShowRows();
  } catch (const EBookGone& error) {
    ShowRows();
    Tell(error.what());
  } catch (const EDatabaseError& error) {
    Tell(LoadStr(txDeleteFailed) + "\n" + error.what());
  }
}

// --- In a dialog -----------------------------------------------------------------------------------------------------

namespace {

std::vector<TwwDBLookupCombo*> CombosOf(const TForm& dialog) {
  std::vector<TwwDBLookupCombo*> combos;
  for (TComponent* component : dialog.Components())
    if (auto* combo = dynamic_cast<TwwDBLookupCombo*>(component)) combos.push_back(combo);
  return combos;
}

TmeEngineTable& ListOf(const TwwDBLookupCombo& field) { return dynamic_cast<TmeEngineTable&>(*field.LookupTable()); }

void AddName(TmeEngineTable& list, const std::string& name) {
  try {
    list.Insert();
    PostName(list, name);
  } catch (...) {
    // Takes the list out of its insert state before the error goes on; otherwise the half-written
    // row would stay open.
    list.Cancel();
    throw;
  }
}

bool OfferNewName(TwwDBLookupCombo& field) {
  // Typing has to be ended before NotListed is asked for the text.
  field.EndTyping();
  const std::string name(Trim(field.NotListed()));
  if (name.empty()) return true;
  TmeEngineTable& list = ListOf(field);
  // Case is ignored, so "anna" finds "Anna" and chooses it without a question. Either way the list
  // then stands at the wanted row, from which the field's value is taken below.
  if (!list.Locate(list.Fields()[0]->FieldName(), {name}, {loCaseInsensitive})) {  // names have no blanks around them
    if (!Ask(Format(LoadStr(txAddName), name))) return field.SetFocus(), false;
    AddName(list, name);
  }
  field.Field()->SetValue(list.FieldByName(field.LookupField()).Value());
  return true;
}

}  // namespace

bool ShowWithLists(TForm& dialog) {
  std::map<TmeEngineTable*, TListOrder> lists;
  // Two combos may share a list. try_emplace builds one TListOrder for each list; a second would
  // note the changed index as the former one and could leave it set.
  for (const TwwDBLookupCombo* combo : CombosOf(dialog)) lists.try_emplace(&ListOf(*combo), ListOf(*combo));
  return dialog.ShowModal() == mrOk;
}

void EditNames(TwwDBLookupCombo& field, int (*editor)()) {
  // 0 means nothing was added, and the field keeps its value.
  if (const int added = editor()) field.Field()->SetAsInteger(added);
  field.SetFocus();
}

bool OfferNewNames(const TForm& dialog) {
  // Stops at the first name the user declines; names accepted before it stay in their lists.
  return std::ranges::all_of(CombosOf(dialog), [](TwwDBLookupCombo* combo) { return OfferNewName(*combo); });
}

// --- Point systems ---------------------------------------------------------------------------------------------------

TwwDBSpinEdit& TPointSystemForm::PlaceEdit(int place) const {
  return dynamic_cast<TwwDBSpinEdit&>(*FindComponent("Place" + std::to_string(place) + "Edit"));
}

bool TPointSystemForm::CheckRow() {
  // Comparing neighbours is enough to keep the whole row from rising. Equal points pass: 5, 5, 3
  // is accepted, while 5, 3, 4 is refused with the focus on place 3.
  for (int place = 8; place > 1; --place) {
    if (PlaceEdit(place).Value() <= PlaceEdit(place - 1).Value()) continue;
    Tell(txPointsTooHigh);
    PlaceEdit(place).SetFocus();
    return false;
  }
  return true;
}

// Each place has an edit and a label, and exactly one of the two shows.
void TPointSystemForm::ShowEditing(bool editing) {
  for (int place = 1; place <= 8; ++place) {
    PlaceEdit(place).SetVisible(editing);
    dynamic_cast<TControl&>(*FindComponent("Place" + std::to_string(place) + "PointLabel")).SetVisible(!editing);
  }
}
