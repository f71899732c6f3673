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
  if (!DataSource()) return LookupRecordChanged();
  saved_ = {};  // the field may have been there before the lookup table
  Link().Reset();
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

// Or another table, or other fields of it: what was found there holds no more.
void TwwDBCustomLookupCombo::LookupTableOpened() {
  if (search_.UnderWay() || (opening_ && IsTyped()) || Is(csLoading)) return;
  if (!list_.IsDataSetActive()) return CloseUp(false);
  if (!DataSource()) return LookupRecordChanged();
  saved_ = {};
  Link().Reset();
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
  fields.resize(std::min(fields.size(), saved_.Keys.size()));
  return fields;
}

// The link tells of the first field only: the program may have changed another one since.
const std::string& TwwDBCustomLookupCombo::FurtherKey(std::size_t number) const {
  const std::vector<TField*> stored = StoredFields();
  const TField* field = !Modified() && number < stored.size() ? stored[number] : nullptr;
  if (field && field->AsString() != list_.Chosen().Keys[number])
    const_cast<TwwDBCustomLookupCombo*>(this)->Link().Reset();
  return list_.Chosen().Keys[number];
}

TwwLookupRecord TwwDBCustomLookupCombo::FindRecord(const TwwLookupRecord::TKeys& keys) {
  if (keys == saved_.Keys && !saved_.Display.empty() && !IsDetailLookupTable()) return saved_;
  if (keys[0].empty()) return {};
  TwwLookupRecord record{keys, {}};
  list_.SetChosen(record);
  if (list_.LocateLookupRecord())
    record.Display = list_.ActiveRecord().Display;
  else if (!list_.IsDataSetActive() || ReadsKey())
    record.Display = keys[0];
  return record;
}

void TwwDBCustomLookupCombo::ShowRecord(const TwwLookupRecord& record) {
  ForgetTyping();
  list_.SetChosen(record);
  saved_ = record;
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
  TwwLookupRecord::TKeys keys;
  const std::vector<TField*> stored = StoredFields();
  for (std::size_t i = 0; i < stored.size(); ++i)
    if (stored[i]) keys[i] = stored[i]->AsString();
  TwwLookupRecord record = FindRecord(keys);
  field = Field();  // handlers of the search may have closed the dataset
  if (field && IsCalculatedOrLookupField(*field)) record.Display = field->DisplayText();
  ShowRecord(record);
}

void TwwDBCustomLookupCombo::SetLookupValue(const std::string& value) {
  if (!DataSource() && IsDroppedDown()) return;
  ShowRecord(FindRecord({value}));
}

void TwwDBCustomLookupCombo::SetDisplayValue(const std::string& text) {
  if (text == list_.Chosen().Display || !list_.IsDataSetActive()) return;
  TwwLookupRecord record = list_.Chosen();
  record = list_.LocateLookupRecord() ? TwwLookupRecord{record.Keys, text} : TwwLookupRecord{};
  ShowRecord(record);
}

void TwwDBCustomLookupCombo::RefreshDisplay() {
  const TwwLookupRecord::TKeys keys = list_.Chosen().Keys;
  saved_ = {};
  ShowRecord(FindRecord(keys));
}

// The lookup table has moved, or its records have changed: another name for ours shows at once.
void TwwDBCustomLookupCombo::LookupRecordChanged() {
  if (text_state_ != ltChosen || placing_ || writing_ || search_.UnderWay() || in_dialog_) return;
  if (IsDroppedDown() || Is(csDestroying)) return;
  if (!list_.IsDataSetActive() || LookupTable()->State() != dsBrowse) return;
  if (navigator_) {
    ShowRecord(list_.ActiveRecord());
    return SelectAll();
  }
  if (list_.Chosen() != saved_) return;
  if (!list_.IsChosen()) {
    if (!IsDetailLookupTable() || !DataSource() || Modified() || saved_.Keys[0].empty()) return;
    const TMeanwhile finding(placing_, true);  // other records stand there now, for another master record
    return Link().Reset();
  }
  const TwwLookupRecord now{saved_.Keys, list_.ActiveRecord().Display};
  if (now.Display != saved_.Display && !Modified()) ShowRecord(now);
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
  text = value == saved_.Keys[0] ? saved_.Display : std::string();
  if (value.empty() || !text.empty() || LookupTable()->State() != dsBrowse) return true;
  const TVariants found = LookupTable()->Lookup(key->FieldName(), {value}, display->FieldName());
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
bool TwwDBCustomLookupCombo::Take(const TwwLookupRecord& record) {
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
  saved_ = record;
  Link().Reset();  // the field may have made something else of it
}

void TwwDBCustomLookupCombo::Restore() {
  if (DataSource())
    Link().Reset();
  else
    ShowRecord(saved_);
  SetModified(false);
}

void TwwDBCustomLookupCombo::Reset() {
  Restore();
  search_.ReturnToPlace();
  SelectAll();
}

void TwwDBCustomLookupCombo::FocusLost() {
  inherited::FocusLost();
  TMeanwhile leaving(leaving_, true);
  CloseUp(true);
}

void TwwDBCustomLookupCombo::Exit() {
  inherited::Exit();
  if (DataSource()) return;
  saved_ = list_.Chosen();
  search_.KeepNewPlace();
  SetModified(false);
}

// A picture mask says what may be typed, not what the lookup table may hold.
void TwwDBCustomLookupCombo::DoExit() { TCustomMaskEdit::DoExit(); }
