#include "app/lists/list_editors.h"

#include <algorithm>

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/onward.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/forms/image_form.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "db/values/engine_error.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/ui/input.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"
#include "platform/ui/session_end.h"

PUBLISHED(TListEditorForm) {
  COMPONENT(fcImageForm1);
  COMPONENT(NoDataLabel);
  COMPONENT(NewBtn);
  COMPONENT(EditBtn);
  COMPONENT(DelBtn);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  COMPONENT(ExitBtn);
  COMPONENT(DataSetInsert1);
  COMPONENT(DataSetEdit1);
  COMPONENT(DataSetDelete1);
  COMPONENT(DataSetPost1);
  COMPONENT(DataSetCancel1);
  COMPONENT(DataSource1);
  HANDLER(FormCreate);
  HANDLER(FormDestroy);
  HANDLER(FormCloseQuery);
  HANDLER(ExitBtnClick);
  HANDLER(DataSetInsert1Execute);
  HANDLER(DataSetInsert1Update);
  HANDLER(DataSetEdit1Execute);
  HANDLER(DataSetEdit1Update);
  HANDLER(DataSetDelete1Execute);
  HANDLER(DataSetDelete1Update);
  HANDLER(DataSetPost1Execute);
  HANDLER(DataSetCancel1Execute);
  HANDLER(DataSource1StateChange);
}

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

TListOrder::TListOrder(TmeEngineTable& list, const std::string& index_name) : list_(list), before_(list.IndexName()) {
  list.SetIndexName(index_name);
}

TListOrder::~TListOrder() {
  Reported([this] { list_.SetIndexName(before_); });
}

namespace {

void PostRow(TmeEngineTable& list) {
  if (list.State() == dsInsert) {
    list.FieldByName("UsedNum").SetAsInteger(0);
    if (TField* can_delete = list.FindField("CanDelete")) can_delete->SetAsBoolean(true);
  }
  DataModule1->PostListRow(list);
}

void Choose(TwwDBLookupCombo& combo, std::int64_t number) {
  combo.DataSource()->DataSet()->FieldByName(combo.DataField()).SetAsInteger(number);
  ForgetRefusals(combo);  // she may have typed the name there first
}

// A corrected name keeps more than half of its letters, at its front and its end. Another number is next year's class.
bool IsAnotherName(const std::string& old, const std::string& name) {
  const std::string a = LowerCase(old), b = LowerCase(name);
  const std::size_t shorter = std::min(a.size(), b.size());
  const auto front = static_cast<std::size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
  if (IsDigit(a[front]) && IsDigit(b[front])) return true;
  std::size_t kept = front;
  while (kept < shorter && a[a.size() + front - kept - 1] == b[b.size() + front - kept - 1]) ++kept;
  return 2 * kept <= shorter;
}

// Opened from the menu or the wizard, a list stays, and Enter, Escape is in her hands from there. Where it has closed
// by itself, that Escape is not for the dialog below: it would take back the whole visit that she goes on to write.
class TLateEscape : public TInputObserver {
 public:
  TLateEscape() { AddInputObserver(this, orForm); }
  bool Observe(const TInput& input) override {
    const bool pressed = input.Kind == ikKeyDown || input.Kind == ikMouseDown;
    return pressed && std::exchange(Awaited, false) && input.Kind == ikKeyDown && input.Key == VK_ESCAPE;
  }
  bool Awaited = false;
};

struct TNewName {
  std::int64_t Number = 0;  // of a row that was added: where the list stood at the end, or the last one
  char TypedOn = '\0';
};

template <class T>
TNewName OpenEditor(bool awaits_new_name = false) {
  const TOwned<T> form(New<T>(nullptr));
  form->AwaitsNewName = awaits_new_name;
  ShowAbovePage(*form);
  const std::int64_t chosen = form->DataSource1->DataSet()->Fields()[1]->AsInteger();
  const std::vector<std::int64_t>& added = form->Added();
  return {std::ranges::count(added, chosen) ? chosen : added.empty() ? 0 : added.back(), form->TypedOn()};
}

}  // namespace

void TCostCategoriesForm::EditCostCategories() { OpenEditor<TCostCategoriesForm>(); }
void TJudgeForm::EditJudges() { OpenEditor<TJudgeForm>(); }
void TDudidForm::EditHorses() { OpenEditor<TDudidForm>(); }
void TClassForm::EditClasses() { OpenEditor<TClassForm>(); }
void TPointSystemForm::EditPointSystems() { OpenEditor<TPointSystemForm>(); }

void TShowForm::EditShowNames() {
  OpenEditor<TShowForm>();
  DataModule1->UserShowDataSourceDataChange(nullptr, nullptr);
}

void TShowForm::AddShowName(char letter) {
  const TOwned<TShowForm> form(New<TShowForm>(nullptr));
  form->AwaitsNewName = true;
  if (letter) Post(form.get(), [&] { form->BeginName(letter); });
  ShowAbovePage(*form);
  DataModule1->UserShowDataSourceDataChange(nullptr, nullptr);
}

TmeEngineTable& TListEditorForm::Table() const { return dynamic_cast<TmeEngineTable&>(*DataSource1->DataSet()); }

void TListEditorForm::FormCreate(TObject*) {
  by_name_.emplace(Table());
  Grid->OnKeyPress = [this](TObject*, char& key) {
    if ((!AwaitsNewName && !adds_names_) || !WritesName(key)) return search_.Type(key, *Grid, Table());
    BeginName(std::exchange(key, '\0'));
  };
  NewBtn->OnKeyPress = [this](TObject*, char& key) {
    if (BeginsName(key, Table())) BeginName(std::exchange(key, '\0'));
  };
  OkBtn->OnKeyPress = [this](TObject*, char& key) {
    if (WritesName(key) && GoOnBehindName(key)) key = '\0';
  };
  ShowRows();
}

void TListEditorForm::FormDestroy(TObject*) { by_name_.reset(); }

int TListEditorForm::AskAboutRow() {
  bool modified = true;  // also by what does not fit
  Quietly([&] { Table().DataEvent(deUpdateRecord), modified = Table().Modified(); });
  return modified ? AskToSave() : static_cast<int>(mrNo);
}

void TListEditorForm::FormCloseQuery(TObject*, bool& can_close) {
  if (!DataSetPost1->Enabled()) return;
  const int answer = AskAboutRow();
  can_close = answer == mrNo || NobodyToAsk() || (answer == mrYes && !ReturnToRefusal(*this));
  if (!can_close) return;
  if (answer == mrYes) DataSetPost1Execute(this);
  TakeBackRow();  // also what could not be saved: the table is for all windows
}

void TListEditorForm::ExitBtnClick(TObject*) { Close(); }

// Where Enter did not go down, the next list's names would come behind the one that is still open. And where Exit did
// not, or she goes on to her journal as from any other page, they would come into this list.
bool TListEditorForm::DialogChar(char letter) {
  const bool names_show = &Table() == DataModule1->ShowTable && Table().State() == dsInsert;
  const bool onward = LeadsToPage(letter) || (LowerCase(letter) == 'a' && names_show);  // that is for its first class
  if (!onward && (LowerCase(letter) != 'e' || Table().State() == dsBrowse)) return inherited::DialogChar(letter);
  if (HasNothingNew()) TakeBackRow();
  if (EndRow()) Close();
  if (onward) GoOnBelow(*this, letter);
  return true;
}

bool TListEditorForm::DialogKey(int key, TShiftState shift) {
  const bool passes_next = key == VK_TAB && shift.Empty() && OkBtn->Focused();
  return (passes_next && GoOnBehindName('\t')) || inherited::DialogKey(key, shift);
}

bool TListEditorForm::GoOnBehindName(char typed) {
  if (!AwaitsNewName || Table().State() != dsInsert) return false;
  OkBtn->Click();
  if (ModalResult() != mrNone) typed_on_ = typed;
  return true;
}

// --- What shows ------------------------------------------------------------------------------------------------------

void TListEditorForm::ShowRows() {
  const int rows = Table().RecordCount();
  Grid->SetShowVertScrollBar(rows > Grid->RowsThatFit());
  if (NoDataLabel) {
    Grid->SetVisible(rows > 0);
    NoDataLabel->SetVisible(rows == 0);
  }
  FocusList();
}

void TListEditorForm::FocusList() {
  search_ = {};  // what is typed now begins another name
  if (Grid->CanFocus()) return Grid->SetFocus();
  if (NewBtn->CanFocus()) NewBtn->SetFocus();
}

void TListEditorForm::DataSource1StateChange(TObject*) {
  if (!Showing()) return;
  const TDataSetState state = DataSource1->State();
  const bool editing = state == dsEdit || state == dsInsert;
  DataSetPost1->SetEnabled(editing);
  DataSetCancel1->SetEnabled(editing);
  ExitBtn->SetEnabled(state == dsBrowse);
  Grid->SetEnabled(!editing);
  NameLabel->SetVisible(editing);
  NameEdit->SetVisible(editing);
  ShowEditing(editing);
  if (!editing) return FocusList();
  NameEdit->SetFocus();
  GoBehindName(*NameEdit);  // for who meant New and types at once
}

bool TListEditorForm::IsFixed() const {
  const TField* can_delete = Table().FindField("CanDelete");
  return can_delete && !can_delete->AsBoolean();
}

void TListEditorForm::DataSetInsert1Update(TObject*) { DataSetInsert1->SetEnabled(Table().Active()); }

void TListEditorForm::DataSetEdit1Update(TObject*) {
  DataSetEdit1->SetEnabled(Table().State() == dsBrowse && !Table().IsEmpty() && !IsFixed());
}

void TListEditorForm::DataSetDelete1Update(TObject*) {
  DataSetEdit1Update(nullptr);
  DataSetDelete1->SetEnabled(DataSetEdit1->Enabled() && !DataModule1->EditingVisit());
}

// --- Commands --------------------------------------------------------------------------------------------------------

void TListEditorForm::GridDblClick(TObject*) {
  if (AwaitsNewName) return;
  DataSetEdit1->Update();
  DataSetEdit1->Execute();
}

// Nothing was typed, or only a name that is listed already, as she has been told.
bool TListEditorForm::HasNothingNew() const {
  return Table().State() == dsInsert && (NameEdit->Text().empty() || NameEdit->Text() == listed_);
}

// For who goes on without Ok. A name that was there before keeps a change only when she says so: she may have meant New
// all along. False: the row is still being written, and what keeps it has been said.
bool TListEditorForm::EndRow() {
  const int answer = Table().State() == dsEdit ? AskAboutRow() : static_cast<int>(mrYes);
  if (answer == mrNo) Table().Cancel();
  if (answer == mrCancel) return NameEdit->SetFocus(), false;
  if (Table().State() != dsBrowse && !ReturnToRefusal(*this)) DataSetPost1Execute(this);
  return Table().State() == dsBrowse;
}

// Also from one name to the next: else both would become one.
void TListEditorForm::DataSetInsert1Execute(TObject*) {
  if (HasNothingNew()) {
    NameEdit->SetFocus();
    return NameEdit->SelectAll();
  }
  if (!EndRow()) return;
  DataModule1->CheckCanWrite();
  listed_.clear();
  Table().Insert();
}

void TListEditorForm::BeginName(char letter) {
  adds_names_ = adds_names_ || Table().IsEmpty();
  DataSetInsert1Execute(this);
  TypeCharacter(*NameEdit, letter);
}

void TListEditorForm::DataSetEdit1Execute(TObject*) {
  DataModule1->CheckCanWrite();
  try {
    DataModule1->EditListRow(Table());
  } catch (const EBookGone& error) {
    ShowRows();
    Tell(error.what());
  }
}

void TListEditorForm::DataSetCancel1Execute(TObject*) { TakeBackRow(); }

// Who has written a new name that is there already was looking for that one.
void TListEditorForm::TakeBackRow() {
  const std::string name = Table().State() == dsInsert ? NameEdit->Text() : "";
  Table().Cancel();
  if (name.empty()) return;
  const std::string& field = NameEdit->DataField();
  Quietly([&] {  // "lark" may stand beside Lark
    if (!Table().Locate(field, {name})) Table().Locate(field, {name}, {loCaseInsensitive});
  });
}

// Change was pressed for New, or a new horse comes for one that is sold: the old shows need the old name.
void TListEditorForm::KeepWrittenOver() {
  const std::string old = NameEdit->Field()->OldValue().AsString();
  const bool used = Table().FieldByName("UsedNum").AsInteger() > 0 || DataModule1->EditingVisit();
  if (!used || !IsAnotherName(old, NameEdit->Field()->AsString())) return;
  if (TMsgForm::ShowMsg(Format(LoadStr(txKeepInShows), old), {mbYes, mbNo}, mrNo) == mrNo) return;
  TVariants row;
  for (const TField* field : Table().Fields()) row.push_back(field->Value());
  Table().Cancel();
  Table().Insert();
  for (std::size_t i = 0; i < row.size(); ++i)
    if (i != 1) Table().Fields()[i]->SetValue(row[i]);  // that is its number
}

bool TListEditorForm::HasName() const { return !Trim(NameEdit->Field()->AsString()).empty(); }

void TListEditorForm::DataSetPost1Execute(TObject* sender) {
  try {
    NameEdit->UpdateDataRecord();
    const std::string typed = NameEdit->Field()->AsString(), name = NameAsSeen(typed);
    if (name != typed) NameEdit->Field()->SetAsString(name);
    if (!HasName()) {
      Tell(txNeedName);
      return NameEdit->SetFocus();
    }
    if (!CheckRow()) return;
    if (Table().State() == dsEdit) KeepWrittenOver();
    const bool adds = Table().State() == dsInsert, goes_back = adds && AwaitsNewName && sender != this;
    bool listed = false;
    if (adds && AwaitsNewName) {  // "star" means the Star that is there
      TakeBackRow();
      listed = LowerCase(Table().Fields()[0]->AsString()) == LowerCase(name);
      if (!listed) Table().Insert(), Table().Fields()[0]->SetAsString(name);
    }
    if (!listed) PostRow(Table());
    if (adds) added_.push_back(Table().Fields()[1]->AsInteger());
    ShowRows();
    // She goes on in the dialog that has asked for it: a blank typed here would press a button, such as Change.
    if (!goes_back) return;
    Close();
    static TLateEscape escape;
    escape.Awaited = true;
  } catch (const EDatabaseError& error) {
    const auto* engine = dynamic_cast<const EEngineError*>(&error);
    const bool exists = engine && engine->ErrorCode == ENGINE_KEYVIOL;
    Tell(exists ? LoadStr(txDuplicateRecord) : error.what());
    if (NameEdit->CanFocus()) NameEdit->SetFocus();
    if (!exists || Table().State() != dsInsert) return;
    listed_ = NameEdit->Text();
    NameEdit->SelectAll();  // the next name may take its place
  }
}

void TListEditorForm::DataSetDelete1Execute(TObject*) {
  if (Table().FieldByName("UsedNum").AsInteger() > 0 || IsFixed()) {
    Tell(txBeingUsed);
    return FocusList();
  }
  if (DataModule1->EditingVisit()) return;
  if (!AskToDelete()) return FocusList();  // who types on must not meet Delete again
  try {
    const TBusyCursor busy;
    std::erase(added_, Table().Fields()[1]->AsInteger());
    DataModule1->DeleteListRow(Table());
    ShowRows();
  } catch (const EBookGone& error) {
    ShowRows();
    Tell(error.what());
  } catch (const EDatabaseError& error) {
    Tell(LoadStr(txDeleteFailed) + "\n" + error.what());
  }
}

// --- Point systems ---------------------------------------------------------------------------------------------------

TwwDBSpinEdit& TPointSystemForm::PlaceEdit(int place) const {
  return dynamic_cast<TwwDBSpinEdit&>(*FindComponent("Place" + std::to_string(place) + "Edit"));
}

bool TPointSystemForm::HasName() const { return !NameEdit->Field()->AsString().empty(); }

bool TPointSystemForm::CheckRow() {
  for (int place = 8; place > 1; --place) {
    if (PlaceEdit(place).Value() <= PlaceEdit(place - 1).Value()) continue;
    Tell(txPointsTooHigh);
    PlaceEdit(place).SetFocus();
    return false;
  }
  return true;
}

void TPointSystemForm::ShowEditing(bool editing) {
  for (int place = 1; place <= 8; ++place) {
    PlaceEdit(place).SetVisible(editing);
    dynamic_cast<TControl&>(*FindComponent("Place" + std::to_string(place) + "PointLabel")).SetVisible(!editing);
  }
}

// --- For dialogs that choose a name ----------------------------------------------------------------------------------

template <class TEditor>
void ChooseNewName(TwwDBLookupCombo& combo) {
  const auto [number, typed_on] = OpenEditor<TEditor>(true);
  TField& chosen = combo.DataSource()->DataSet()->FieldByName(combo.DataField());
  if (number > 0)
    Choose(combo, number);
  else
    chosen.DataSet()->DataEvent(deFieldChange, &chosen);  // it may have got another name: the row shows it at once
  combo.SetFocus();
  if (!typed_on) return;
  TCustomForm& dialog = *ParentForm(&combo);
  dialog.SelectNext(&combo, true);
  typed_on == '\t' ? dialog.SelectNext(dialog.ActiveControl(), true) : TypeCharacter(*dialog.ActiveControl(), typed_on);
}

template void ChooseNewName<TCostCategoriesForm>(TwwDBLookupCombo&);
template void ChooseNewName<TJudgeForm>(TwwDBLookupCombo&);
template void ChooseNewName<TDudidForm>(TwwDBLookupCombo&);
template void ChooseNewName<TClassForm>(TwwDBLookupCombo&);

bool OfferNewName(TwwDBLookupCombo& combo) {
  auto& list = dynamic_cast<TmeEngineTable&>(*combo.LookupTable());
  TField& field = *list.Fields()[0];
  const std::string name = NameAsSeen(combo.NotListed()).substr(0, static_cast<std::size_t>(field.Size()));
  if (TMsgForm::ShowMsg(Format(LoadStr(txAddName), name), {mbYes, mbNo}, mrNo) != mrYes) return false;
  try {
    list.Insert();
    field.SetAsString(name);
    PostRow(list);
  } catch (const EDatabaseError& error) {
    list.Cancel();
    return Tell(error.what()), false;
  }
  return Choose(combo, list.Fields()[1]->AsInteger()), true;
}
