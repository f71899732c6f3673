// A lookup combo's value: from the field, through the lookup table, and back.
#include "controls/edit/lookup_combo.h"

#include "controls/services/component_places.h"
#include "controls/services/field_texts.h"
#include "controls/services/lookup_fields.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"

PUBLISHED(TwwDBCustomLookupCombo) {
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(LookupTable, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(LookupField, "");
  OBJECT(Selected);
  PROPERTY(UseTFields, true);
  PROPERTY(ControlInfoInDataset, true);
  PROPERTY(ButtonStyle, cbsDownArrow);
  PROPERTY(Style, csDropDown);
  PROPERTY(AllowClearKey, false);
  PROPERTY(AutoDropDown, false);
  PROPERTY(ShowMatchText, false);
  PROPERTY(SearchDelay, 0);
  PROPERTY(SeqSearchOptions, TwwSeqSearchOptions{ssoEnabled}.Bits());
  PROPERTY(OrderByDisplay, true);
  EVENT(OnDropDown);
  EVENT(OnCloseUp);
  EVENT(OnPerformCustomSearch);
}

PUBLISHED(TwwDBLookupCombo) {
  OBJECT(ControlType);
  PROPERTY(Navigator, false);
  PROPERTY(PreciseEditRegion, false);
  PROPERTY(DropDownCount, 8);
  PROPERTY(DropDownWidth, 0);
  PROPERTY(DropDownAlignment, taLeftJustify);
  PROPERTY(Options, 0);
  PROPERTY(ImageList, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnBeforeDropDown);
  EVENT(OnNotInList);
}

TwwDBCustomLookupCombo::TwwDBCustomLookupCombo(TComponent* owner)
    : TwwDBCustomCombo(owner), list_(*new TwwPopupGrid(this)), search_timer_(*new TTimer(this)) {
  search_timer_.SetEnabled(false);
  search_timer_.OnTimer = [this](TObject*) { SearchTypedText(); };
  SetButtonStyle(cbsDownArrow);
  Button().ClicksOnPress = true;
}

void TwwDBCustomLookupCombo::Loaded() {
  inherited::Loaded();
  ReadAgain();  // the field may have been there before the lookup table
}

void TwwDBCustomLookupCombo::SetStyle(TwwDBLookupComboStyle style) {
  style_ = style;
  Invalidate();
}

// --- Tables -------------------------------------------------------------------------------------------------

void TwwDBCustomLookupCombo::SetDataSource(TDataSource* source) {
  CheckLookupSources(source, LookupTable());
  inherited::SetDataSource(source);
}

void TwwDBCustomLookupCombo::SetLookupTable(TDataSet* table) {
  CheckLookupSources(DataSource(), table);
  list_.SetLookupTable(table);
}

void TwwDBCustomLookupCombo::SetLookupField(const std::string& names) {
  if (names == LookupField()) return;
  list_.SetLookupField(names);
  LookupTableOpened();
}

// Or another table was set, or other fields of it.
void TwwDBCustomLookupCombo::LookupTableOpened() {
  if (search_.UnderWay() || Is(csLoading)) return;
  list_.IsDataSetActive() ? ReadAgain() : CloseUp(false);
}

// The value may have another name now. What somebody types stays.
void TwwDBCustomLookupCombo::ReadAgain() {
  if (!DataSource()) return LookupRecordChanged();
  value_.Record.Display.clear();
  if (text_state_ == ltChosen) Link().Reset();
}

// --- Records ------------------------------------------------------------------------------------------------

bool TwwDBCustomLookupCombo::ReadsKey() const {
  const TField* field = list_.DisplayField();
  return field && field == list_.KeyField();
}

bool TwwDBCustomLookupCombo::CanChoose() const {
  if (!DataSource() || FieldTakesText()) return true;
  const TField* field = Field();
  if (!field || IsEditBlocked() || ReadOnly()) return false;
  const bool linked = IsCalculatedOrLookupField(*field) && !StoredFields().empty();
  return linked ? DataSource()->DataSet()->CanModify() : Link().CanModify();
}

// Where the keys of the chosen record go, in their order; null for one that is not kept.
std::vector<TField*> TwwDBCustomLookupCombo::StoredFields() const {
  TField* field = Field();
  if (!field) return {};
  const TDataSet& dataset = *field->DataSet();
  std::vector<TField*> fields;
  if (IsCalculatedOrLookupField(*field)) {
    for (const std::string& name : GetLookupLinksForField(*field).Fields) fields.push_back(dataset.FindField(name));
  } else {
    fields.push_back(field);
    for (int i : {1, 2})
      if (const TField* key = list_.KeyField(i)) fields.push_back(dataset.FindField(key->FieldName()));
  }
  fields.resize(std::min(fields.size(), value_.Record.Keys.size()));
  return fields;
}

TwwLookupRecord::TKeys TwwDBCustomLookupCombo::StoredKeys() const {
  TwwLookupRecord::TKeys keys;
  const std::vector<TField*> stored = StoredFields();
  for (std::size_t i = 0; i < stored.size(); ++i)
    if (stored[i]) keys[i] = stored[i]->AsString();
  return keys;
}

// The link tells of the first field only: the program may have changed another one since.
const std::string& TwwDBCustomLookupCombo::FurtherKey(std::size_t number) {
  const std::vector<TField*> stored = StoredFields();
  const bool at_rest = !Modified() && list_.Chosen().Keys == value_.Record.Keys;  // nobody goes through the list
  const TField* field = at_rest && number < stored.size() ? stored[number] : nullptr;
  if (field && field->AsString() != list_.Chosen().Keys[number]) Link().Reset();
  return list_.Chosen().Keys[number];
}

// Moves the lookup table there, unless the value is known already. Without a field the two always go together.
TwwLookupRecord TwwDBCustomLookupCombo::FindRecord(const TwwLookupRecord::TKeys& keys) {
  const bool known = keys == value_.Record.Keys && !value_.Record.Display.empty();
  if (known && DataSource() && !IsDetailLookupTable()) return value_.Record;
  if (keys[0].empty()) return {};
  TwwLookupRecord record{keys, {}};
  list_.SetChosen(record);
  if (list_.LocateLookupRecord())
    record.Display = list_.ActiveRecord().Display;
  else if (known && !DataSource() && LookupTable() && LookupTable()->State() != dsBrowse)
    return value_.Record;  // the table cannot be read now
  else if (!list_.IsDataSetActive() || ReadsKey())
    record.Display = keys[0];
  return record;
}

void TwwDBCustomLookupCombo::ShowRecord(const TwwLookupRecord& record) {
  value_.Record.Keys = record.Keys;
  ShowChoice(record);
}

// Where the field has another value, that stays the value until this record is taken.
void TwwDBCustomLookupCombo::ShowChoice(const TwwLookupRecord& record) {
  if (!DataSource() || record.Keys == value_.Record.Keys) value_ = {record, IsDroppedDown() ? PlaceNow() : TPlace()};
  ForgetTyping();
  list_.SetChosen(record);
  SetText(record.Display);
  if (Focused() && IsTextEditable()) SelectAll();
  Invalidate();
}

void TwwDBCustomLookupCombo::DataChange() {
  if (writing_ || !DataSource()) return;
  const TField* field = Field();
  if (!field) return ShowRecord({});
  if (const TwwLookupLinks links = GetLookupLinksForField(*field); !links.Keys.empty()) {
    list_.ResultField = links.ResultField;
    list_.SetLookupField(links.KeyNames());
  }
  TwwLookupRecord record = FindRecord(StoredKeys());
  field = Field();  // handlers of the search may have closed the dataset
  if (field && IsCalculatedOrLookupField(*field)) record.Display = field->DisplayText();
  ShowRecord(record);
}

void TwwDBCustomLookupCombo::SetLookupValue(const std::string& value) {
  if (!DataSource() && (IsDroppedDown() || search_.UnderWay())) return;
  TwwLookupRecord::TKeys keys = StoredKeys();  // the further ones are those of the same row
  keys[0] = value;
  ShowChoice(FindRecord(keys));
}

void TwwDBCustomLookupCombo::SetDisplayValue(const std::string& text) {
  if (text == list_.Chosen().Display || !list_.IsDataSetActive()) return;
  TwwLookupRecord record = list_.Chosen();
  record = list_.LocateLookupRecord() ? TwwLookupRecord{record.Keys, text} : TwwLookupRecord{};
  ShowChoice(record);
}

void TwwDBCustomLookupCombo::RefreshDisplay() {
  value_.Record.Display.clear();
  ShowChoice(FindRecord(TwwLookupRecord::TKeys(list_.Chosen().Keys)));
}

// The lookup table has moved, or its records have changed. That says something about a value at rest only.
void TwwDBCustomLookupCombo::LookupRecordChanged() {
  if (text_state_ != ltChosen || IsDroppedDown() || search_.UnderWay() || Is(csDestroying)) return;
  if (!list_.IsDataSetActive() || LookupTable()->State() != dsBrowse) return;
  if (navigator_) {
    ShowRecord(list_.ActiveRecord());
    return SelectAll();
  }
  const TwwLookupRecord value = value_.Record;
  if (Modified() || list_.Chosen() != value || value.Keys[0].empty()) return;
  std::string name = value.Display;
  if (list_.IsChosen()) {
    name = list_.ActiveRecord().Display;  // it may have been renamed
  } else if (name.empty() || (DataSource() && IsDetailLookupTable())) {
    // Somebody was editing there when it was to be read, or other records stand there now, for another master record.
    const TMeanwhile unknown(value_.Record.Display, std::string());
    GetMappedDisplayText(value.Keys[0], name);
  }
  if (name == value.Display) return;
  ShowRecord({value.Keys, name});
  SetModified(false);  // nobody has typed
}

void TwwDBCustomLookupCombo::SetNavigator(bool value) {
  navigator_ = value;
  LookupRecordChanged();
}

bool TwwDBCustomLookupCombo::IsDetailLookupTable() const {
  return LookupTable() && LookupTable()->GetDataSource() != nullptr;
}

TAlignment TwwDBCustomLookupCombo::GetEffectiveAlignment() const {
  const TField* display = list_.DisplayField();
  return display && DataSource() && !IsInDataInspector(*this) ? display->Alignment() : taLeftJustify;
}

const TField* TwwDBCustomLookupCombo::GetMappedField() const {
  const TField* display = list_.DisplayField();
  return display == list_.KeyField() || (Field() && IsCalculatedOrLookupField(*Field())) ? nullptr : display;
}

// What stands in the cells of a grid. The lookup table stays where it is.
bool TwwDBCustomLookupCombo::GetMappedDisplayText(const std::string& value, std::string& text) {
  const TField *key = list_.KeyField(), *display = GetMappedField();
  if (!key && LookupTable() && !SameText(DisplayFieldName(), Split(LookupField(), ';')[0])) {
    text = value;  // names may be typed while the table is closed: a handler may open it
    return true;
  }
  if (!display) return false;
  TwwLookupRecord::TKeys keys = StoredKeys();  // the further ones are those of the same row
  keys[0] = value;
  text = keys == value_.Record.Keys ? value_.Record.Display : std::string();
  if (value.empty() || !text.empty() || LookupTable()->State() != dsBrowse) return true;
  const auto [names, values] = list_.SearchedKeys(keys);
  const TVariants found = LookupTable()->Lookup(names, values, display->FieldName());
  if (!found.empty()) text = found[0].AsString();
  return true;
}

// --- Taking and writing -------------------------------------------------------------------------------------

// As if it were typed, so that it can be undone.
void TwwDBCustomLookupCombo::PutText(const std::string& text) {
  TMeanwhile placing(placing_, true);
  if (text != Text()) ReplaceText(text);
  SetModifiedFlag(true);
  if (Focused()) SelectAll();
}

// False: the field must not change, and nothing has.
bool TwwDBCustomLookupCombo::Take(TwwLookupRecord record) {
  {
    TMeanwhile writing(writing_, true);  // beginning to edit may read the record again
    if (DataSource() && !BeginEdit()) return false;
  }
  ForgetTyping();
  list_.SetChosen(record);
  PutText(record.Display);
  return true;
}

void TwwDBCustomLookupCombo::UpdateData() {
  EndTyping();
  if (!Field() || !FieldTakesText()) return;
  if (const std::string misfit = WhyMisfit(); !misfit.empty()) DatabaseError(misfit);
  const TwwLookupRecord record = list_.Chosen();
  const std::vector<TField*> stored = StoredFields();
  {
    TMeanwhile writing(writing_, true);
    for (std::size_t i = 0; i < stored.size(); ++i)
      if (stored[i] && stored[i]->AsString() != record.Keys[i]) stored[i]->SetAsString(record.Keys[i]);
  }
  value_ = {record};
  Link().Reset();  // the field may have made something else of it
}

// --- Going back ---------------------------------------------------------------------------------------------

TwwDBCustomLookupCombo::TPlace TwwDBCustomLookupCombo::PlaceNow() {
  if (DataSource() || !list_.IsDataSetActive()) return {};
  return {LookupTable()->Bookmark(), list_.ActiveRecord()};
}

void TwwDBCustomLookupCombo::ReturnToPlace() {
  const TPlace place = value_.Place;
  if (!IsTyped()) value_.Place = {};
  if (place.Mark.empty() || !list_.IsDataSetActive() || LookupTable()->State() != dsBrowse) return;
  TDataSet& table = *LookupTable();
  if (table.BookmarkValid(place.Mark)) return search_.Unheard([&] { table.GotoBookmark(place.Mark); });
  const TwwLookupRecord chosen = list_.Chosen();
  list_.SetChosen(place.Record);  // a search has given the table another order, where the bookmark means nothing
  list_.LocateLookupRecord();
  list_.SetChosen(chosen);
}

void TwwDBCustomLookupCombo::Restore() {
  const TwwLookupRecord value = value_.Record;
  if (IsTyped()) search_.ShowAllRecords();
  ReturnToPlace();
  if (DataSource())
    Link().Reset();
  else
    ShowRecord(navigator_ && list_.IsDataSetActive() ? list_.ActiveRecord() : value);
  SetModified(false);
}

void TwwDBCustomLookupCombo::Reset() {
  Restore();
  SelectAll();
}

// --- Focus --------------------------------------------------------------------------------------------------

void TwwDBCustomLookupCombo::FocusLost() {
  inherited::FocusLost();
  Close(true, true);
}

void TwwDBCustomLookupCombo::Exit() {
  inherited::Exit();
  if (DataSource()) return;
  const bool other = list_.Chosen() != value_.Record;
  value_ = {list_.Chosen()};
  if (other) list_.LocateLookupRecord();
  SetModified(false);
}

// A picture mask says what may be typed, not what the lookup table may hold.
void TwwDBCustomLookupCombo::DoExit() { TCustomMaskEdit::DoExit(); }
