/*
 * Keeps a drop-down of a dataset's orders and the dataset itself in step, both ways. News from the
 * dataset comes through the link and ends in FillIndexList, which renews the entries where needed
 * and has ShowOrder set the text to the order in force. A choice comes through Change and
 * ApplyOrder, which write IndexName or IndexFieldNames by property name, so the code is tied to no
 * dataset class. Three flags keep one direction from setting off the other.
 */
#include "controls/edit/key_combo.h"

#include "controls/grid/data_grid.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"
#include "platform/data/defs.h"
#include "platform/widgets/dialogs.h"

// The defaults must agree with the constructor, which sets csDropDownList, and with
// PrimaryKeyName(), which falls back to the same word.
PUBLISHED(TwwKeyCombo) {
  PROPERTY(Style, csDropDownList);
  PROPERTY(ShowAllIndexes, false);
  PROPERTY(PrimaryKeyName, "PrimaryKey");
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnCloseUp);
}

namespace {

// EntryOf appends this and NamesFields takes it off again.
constexpr std::string_view Descending = " - Desc";

void Warn(const std::string& text) { MessageDlg(text, mtWarning, {mrOk}); }

TIndexDefs* IndexDefsOf(const TDataSet* dataset) { return GetObjectPropertyByName<TIndexDefs>(dataset, "IndexDefs"); }

// A table that runs a query has the order of that. True: it has said so.
bool RefusesQuery(const TDataSet& dataset) {
  const auto* query = GetObjectPropertyByName<TStrings>(&dataset, "Query");
  // A Query alone is no reason to refuse: it must have at least one line and belong to a TwwTable.
  if (!query || !query->Count() || !dataset.InheritsFrom("TwwTable")) return false;
  Warn("TwwKeyCombo: DataSet cannot be a TwwTable using a Query.");
  return true;
}

// "Horse;Born" gives Horse. Null where no field is named or the dataset lacks it.
const TField* FirstField(TDataSet& dataset, std::string_view names) {
  const std::vector<std::string_view> parts = SplitNames(names);
  return parts.empty() ? nullptr : dataset.FindField(parts.front());
}

std::string LabelOf(const TField* field) { return field ? ReplaceText(field->DisplayLabel(), "~", " ") : ""; }

// Empty for an index that cannot be named.
std::string EntryOf(TDataSet& dataset, const TIndexDef& index) {
  const std::string label = LabelOf(FirstField(dataset, index.Fields));
  return !label.empty() && index.Options.Has(ixDescending) ? label + std::string(Descending) : label;
}

// Several indexes may share an entry: best is one that ignores letter case, then one of a single field.
const TIndexDef* IndexOfEntry(TDataSet& dataset, const TIndexDefs& defs, const std::string& entry) {
  // With HorseBorn on Horse;Born and ByHorse on Horse, the entry Horse leads to ByHorse, 1 against
  // 2. Equal ranks leave the earlier index in place.
  auto rank = [](const TIndexDef& index) {
    return index.Options.Has(ixCaseInsensitive) ? 0 : SplitNames(index.Fields).size() == 1 ? 1 : 2;
  };
  const TIndexDef* best = nullptr;
  for (const TIndexDef& index : defs)
    if (EntryOf(dataset, index) == entry && (!best || rank(index) < rank(*best))) best = &index;
  return best;
}

}  // namespace

TwwKeyDataLink::TwwKeyDataLink(TwwKeyCombo& combo) : TDataLink(&combo), combo_(combo) { SetVisualControl(true); }
void TwwKeyDataLink::ActiveChanged() { combo_.ActiveChanged(Active()); }
void TwwKeyDataLink::DataSetChanged() { combo_.UpdateIndexList(); }

// --- Settings -----------------------------------------------------------------------------------------------

TwwKeyCombo::TwwKeyCombo(TComponent* owner) : TwwDBCustomComboBox(owner) { SetStyle(csDropDownList); }

// Items and ItemIndex follow from the dataset, so storing them would bring back an outdated list.
bool TwwKeyCombo::Stores(std::string_view property) const {
  return property != "Items" && property != "ItemIndex" && property != "DataField" && inherited::Stores(property);
}

std::string TwwKeyCombo::PrimaryKeyName() const { return primary_name_.empty() ? "PrimaryKey" : primary_name_; }

void TwwKeyCombo::SetShowAllIndexes(bool value) {
  show_all_ = value;
  ActiveChanged(key_link_.Active());
}

void TwwKeyCombo::SetDataSource(TDataSource* source) {
  // A source without a dataset passes here; Change checks again when an order is chosen. After a
  // refusal the former source stays.
  TDataSet* dataset = source ? source->DataSet() : nullptr;
  if (dataset && !IndexDefsOf(dataset) && !IsVirtualDataSet(dataset))
    return Warn("DataSource must point to a dataset containing index information.");
  if (source == DataSource()) return ActiveChanged(key_link_.Active());
  key_link_.SetDataSource(source);  // the link reports an open one
}

// An ADO table counts as one only with its cursor on the client; otherwise it is listed by its
// IndexDefs.
bool TwwKeyCombo::IsVirtualDataSet(TDataSet* dataset) const {
  constexpr int client_side = 1;
  if (dataset->InheritsFrom("TClientDataSet")) return true;
  return GetCursorLocationProperty(dataset) == client_side &&
         (dataset->InheritsFrom("TADOTable") || dataset->InheritsFrom("TADODataSet"));
}

// --- The list -----------------------------------------------------------------------------------------------

void TwwKeyCombo::ActiveChanged(bool active) {
  // Setting an index may close and reopen a dataset, and the list must not be rebuilt while
  // ApplyOrder is at work.
  if (active && !setting_index_) FillIndexList(nullptr);
}

void TwwKeyCombo::UpdateIndexList() {
  if (setting_index_ || !HandleAllocated() || !DataSource() || DataSource()->State() != dsBrowse) return;
  const TBusy alive(this);
  const TMeanwhile updating(updating_list_, true);
  FillIndexList(nullptr);
}

void TwwKeyCombo::FillIndexList(TwwDBGrid* grid) {
  TDataSet* dataset = key_link_.DataSet();
  if (!dataset || (!updating_list_ && RefusesQuery(*dataset))) return;  // once is enough, not for every record
  // Outside an update the list is built anew. An update does so just for a dataset with indexes,
  // when they are listed by name or an entry has lost its field; otherwise the entries stay, and
  // with them a selection made by a grid. A rebuild during an update has no grid to go by and
  // falls back on Visible.
  if (!updating_list_ || (!IsVirtualDataSet(dataset) && (show_all_ || !NamesFields(*dataset)))) {
    const std::vector<std::string> entries = Entries(*dataset, grid ? &grid->Selected() : nullptr);
    Items().Clear();
    for (const std::string& entry : entries) Items().Add(entry);
  }
  ShowOrder();
}

// False after a field has gone or got another label.
bool TwwKeyCombo::NamesFields(const TDataSet& dataset) {
  auto names = [&](std::string_view label) { return !GetFieldNameByDisplayLabel(dataset, label).empty(); };
  // The entry is tried whole first, as a label may itself end in " - Desc". An empty list counts
  // as in order.
  for (int i = 0; i < Items().Count(); ++i) {
    const std::string_view entry = Items()[i];
    if (!names(entry) && !(entry.ends_with(Descending) && names(entry.substr(0, entry.size() - Descending.size()))))
      return false;
  }
  return true;
}

std::vector<std::string> TwwKeyCombo::Entries(TDataSet& dataset, const TStrings* selected) const {
  auto shows = [&](const TField* field) {
    return field && (selected ? FindSelectedField(selected, field->FieldName()) >= 0 : field->Visible());
  };
  std::vector<std::string> entries;
  // HorseBorn and ByHorse both give Horse, which is listed once, in the spelling that came first.
  auto add = [&](const std::string& entry) {
    if (!entry.empty() && std::none_of(entries.begin(), entries.end(), [&](auto& one) { return SameText(one, entry); }))
      entries.push_back(entry);
  };
  TIndexDefs* defs = IndexDefsOf(&dataset);
  if (IsVirtualDataSet(&dataset)) {
    for (const TField* field : dataset.Fields())
      if (IsSearchableFieldType(field->DataType()) && !IsCalculatedOrLookupField(*field) && (show_all_ || shows(field)))
        add(LabelOf(field));
  } else if (defs && !GetMasterSourceProperty(&dataset)) {
    defs->Update();
    for (const TIndexDef& index : *defs)
      if (show_all_)
        add(index.Name.empty() ? PrimaryKeyName() : index.Name);
      else if (shows(FirstField(dataset, index.Fields)))
        add(EntryOf(dataset, index));
  }
  return entries;
}

std::string TwwKeyCombo::EntryInForce(TDataSet& dataset) const {
  const std::string fields = GetStrPropertyByName(&dataset, "IndexFieldNames");
  const std::string name = GetStrPropertyByName(&dataset, "IndexName");
  if (IsVirtualDataSet(&dataset)) return LabelOf(FirstField(dataset, fields));
  if (show_all_) return name.empty() ? PrimaryKeyName() : name;
  // IndexFieldNames, when set, decides before IndexName; with both empty, the index without a name
  // matches. Letter case does not count, so "born" finds Born.
  if (const TIndexDefs* defs = IndexDefsOf(&dataset))
    for (const TIndexDef& index : *defs)
      if (fields.empty() ? SameText(index.Name, name) : SameText(index.Fields, fields)) return EntryOf(dataset, index);
  return "";
}

// Showing an entry must not choose it: it may stand for several indexes.
void TwwKeyCombo::ShowOrder() {
  TDataSet* dataset = key_link_.DataSet();
  if (!dataset) return;
  // An order that is not listed, say by a hidden field, blanks the text.
  const int index = Items().IndexOf(EntryInForce(*dataset));
  if (Text() == (index < 0 ? "" : Items()[index])) return;
  const TBusy alive(this);
  const TMeanwhile showing(showing_order_, true);
  SetText(index < 0 ? "" : Items()[index]);
}

// --- Choosing -----------------------------------------------------------------------------------------------

void TwwKeyCombo::Change() {
  TDataSet* dataset = key_link_.DataSet();
  if (!dataset || !dataset->Active()) return;
  // ShowOrder has set the text: handlers hear of it, but the order is not touched.
  if (showing_order_) return inherited::Change();
  if (RefusesQuery(*dataset)) return;
  if (!IsVirtualDataSet(dataset) && !IndexDefsOf(dataset))
    return Warn("TwwKeyCombo: Virtual DataSet does not have index information available.");
  const TUndisturbed still(this);
  try {
    ApplyOrder(*dataset);
  } catch (...) {  // a record that cannot be posted keeps the order as it is
    ShowOrder();
    throw;
  }
  // Setting the order runs the dataset's handlers, which may free this combo, so still is asked
  // before it is used again.
  if (still) inherited::Change();
}

// Change has ruled out a dataset with neither IndexDefs nor free sorting, so IndexDefsOf is not
// null below.
void TwwKeyCombo::ApplyOrder(TDataSet& dataset) {
  const std::string entry = Text();
  // A text that is no entry, such as one half typed, leaves the order alone.
  if (Items().IndexOf(entry) < 0) return;
  const TBusy alive(&dataset);
  const TMeanwhile setting(setting_index_, true);
  if (IsVirtualDataSet(&dataset)) {
    SetProperty(dataset, "IndexFieldNames", GetFieldNameByDisplayLabel(dataset, entry));
  } else if (show_all_) {
    // The index without a name is set by an empty string, unless some index really bears the name
    // that stands for it.
    const bool unnamed = entry == PrimaryKeyName() && IndexDefsOf(&dataset)->IndexOf(entry) < 0;
    SetProperty(dataset, "IndexName", unnamed ? std::string() : entry);
  } else {
    TIndexDefs& defs = *IndexDefsOf(&dataset);
    defs.Update();
    // index points into the dataset's own list, so its name is copied before the dataset is
    // changed.
    if (const TIndexDef* index = IndexOfEntry(dataset, defs, entry))
      SetProperty(dataset, "IndexName", std::string(index->Name));
  }
}

// In the open list one may type the whole entry.
void TwwKeyCombo::DropDown() {
  const TBusy alive(this);
  SetShowMatchText(true);
  inherited::DropDown();
  // Completion stays on only if the list did open.
  SetShowMatchText(IsDroppedDown());
  SetCaretVisible(IsTextEditable());
}

void TwwKeyCombo::CloseUp(bool accept) {
  // Without an open list there is nothing to report, so a repeated call does not reach OnCloseUp.
  if (!IsDroppedDown()) return;
  const TUndisturbed still(this);
  SetShowMatchText(false);
  SetCaretVisible(IsTextEditable());
  inherited::CloseUp(accept);
  if (still) OnCloseUp(this, accept);
}
