/*
 * A grid over a lookup table marks one chosen record, known by its keys and the text that people
 * read, and can tie it to a field of another data source. The field's value comes in through
 * FieldChanged and SetLookupValue, and LocateLookupRecord brings the table to it. Clicks and keys
 * go the other way: the table moves first, then SelectCurrent makes the active row the choice. The
 * popup grid hands its searches, choices and wheel turns to the combo that owns it, and takes its
 * size from Fit.
 */
#include "controls/edit/lookup_list.h"

#include "controls/edit/lookup_combo.h"
#include "controls/services/field_settings.h"
#include "controls/services/locate.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"

PUBLISHED(TwwDropDownGridOptions) {
  PROPERTY(TitleLines);
  PROPERTY(Color);
  PROPERTY(TitleAlignment);
}

PUBLISHED(TwwDBLookupList) {
  OBJECT(Selected);
  PROPERTY(LookupTable, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(LookupField, "");
  PROPERTY(DataField, "");
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ReadOnly, false);
  PROPERTY(Options, 0);
}

PUBLISHED(TwwPopupGrid) {}

namespace {

constexpr int TextMargin = 2;  // besides, before the first column of an open list

constexpr TwwDBGridOptions PlainOptions{dgRowSelect, dgRowLinesDisableFixed, dgTrailingEllipsis};

}  // namespace

// Either side may be null while the other is being set. One table in both roles would be moved by
// its own lookups.
void CheckLookupSources(const TDataSource* source, const TDataSet* lookup_table) {
  if (source && lookup_table && source->DataSet() == lookup_table)
    throw EInvalidOperation("Unable to use duplicate DataSource and LookupSource");
}

// --- TwwDBLookupList: tables --------------------------------------------------------------------------------

TwwDBLookupList::TwwDBLookupList(TComponent* owner) : TwwCustomDBGrid(owner), table_(*new TDataSource(this)) {
  field_link_.OnDataChange = {this, &TwwDBLookupList::FieldChanged};
  field_link_.OnUpdateData = {this, &TwwDBLookupList::UpdateField};
  SetBounds(0, 0, 121, 97);
  StoreColumnWidths = false;
  TwwCustomDBGrid::SetOptions(PlainOptions);
  SetPadColumnStyle(pcsPlain);
  LineColors().SetDataColor(clBtnFace);
  LineColors().SetFixedColor(clBtnShadow);
  // The grid shows the table through its own inner source. DataSource, as the list publishes it,
  // belongs to field_link_ and names the data that receives the key.
  TwwCustomDBGrid::SetDataSource(&table_);
}

void TwwDBLookupList::SetOptions(TwwDBLookupListOptions options) {
  if (options == list_options_) return;
  list_options_ = options;
  // Built from the plain options each time, so that a flag taken away also leaves the grid.
  TwwDBGridOptions grid = PlainOptions;
  if (options.Has(loColLines)) grid += {dgColLines};
  if (options.Has(loRowLines)) grid += {dgRowLines};
  if (options.Has(loTitles)) grid += {dgTitles};
  TwwCustomDBGrid::SetOptions(grid);
}

void TwwDBLookupList::SetDataSource(TDataSource* source) {
  CheckLookupSources(source, LookupTable());
  field_link_.SetDataSource(source);
}

void TwwDBLookupList::SetLookupTable(TDataSet* table) {
  if (table == LookupTable()) return;
  CheckLookupSources(DataSource(), table);
  // Emptied before the table changes, so that whatever the change sets off finds no record of the
  // old table.
  chosen_ = {};
  table_.SetDataSet(table);
}

void TwwDBLookupList::SetLookupField(const std::string& names) {
  if (names == lookup_field_) return;
  lookup_field_ = names;
  key_names_.clear();
  // A name's index here is also its index in Keys, so names beyond the size of that array are
  // dropped. Empty parts are skipped: "Id;;Part" gives Id at 0 and Part at 1.
  for (const std::string_view name : Split(names, ';'))
    if (!name.empty() && key_names_.size() < chosen_.Keys.size()) key_names_.emplace_back(name);
  chosen_ = {};
  CheckLookupField();
  LayoutChanged();
  field_link_.Reset();
}

// A closed table or an empty name raises nothing; DataLinkActiveChanged asks again when the table
// opens.
void TwwDBLookupList::CheckLookupField() const {
  if (IsDataSetActive() && !key_names_.empty() && !KeyField())
    throw EInvalidOperation("Field '" + lookup_field_ + "' not found");
}

// Null while the table is closed, for an index without a name, and for a name that the table
// lacks.
TField* TwwDBLookupList::KeyField(int index) const {
  const bool known = IsDataSetActive() && index < static_cast<int>(key_names_.size());
  return known ? LookupTable()->FindField(key_names_[static_cast<std::size_t>(index)]) : nullptr;
}

// Without columns in Selected it is ResultField, otherwise the field of the first column. An entry
// without a tab, or a field that is not found, falls back to the key, so the result is null only
// when the key field is.
TField* TwwDBLookupList::DisplayField() const {
  if (!KeyField()) return nullptr;
  const TStrings& selected = const_cast<TwwDBLookupList*>(this)->Selected();
  TField* field = nullptr;
  if (selected.Count() == 0)
    field = LookupTable()->FindField(ResultField);
  else if (selected[0].find('\t') != std::string::npos)
    field = LookupTable()->FindField(GetSelectedPart(selected, 0, spFieldName));
  return field ? field : KeyField();
}

void TwwDBLookupList::DataLinkActiveChanged(bool active) {
  inherited::DataLinkActiveChanged(active);
  if (Is(csDestroying) || !active) return;
  CheckLookupField();
  field_link_.Reset();
}

void TwwDBLookupList::FieldChanged(TObject*) {
  // Without a field the list keeps the choice it has.
  if (field_link_.Field()) SetLookupValue(field_link_.Field()->AsString());
}

// Only the first key is written; the others serve to tell records apart.
void TwwDBLookupList::UpdateField(TObject*) { field_link_.Field()->SetAsString(chosen_.Keys[0]); }

void TwwDBLookupList::Exit() {
  // The field is written before the base class handles the exit. If the write raises, that exit is
  // not reached.
  field_link_.UpdateRecord();
  inherited::Exit();
}

// --- TwwDBLookupList: the chosen record ---------------------------------------------------------------------

void TwwDBLookupList::SetChosen(const TwwLookupRecord& record) {
  if (record == chosen_) return;
  chosen_ = record;
  Invalidate();
}

// The bare key is stored first, since LocateLookupRecord searches for what is chosen; the record
// found then fills in the rest. If "17" is not found, it stays chosen with an empty Display, and
// so the next call with "17" searches again instead of returning at once.
void TwwDBLookupList::SetLookupValue(const std::string& value) {
  if (value == chosen_.Keys[0] && !chosen_.Display.empty()) return;
  SetChosen({{value}, {}});
  if (LocateLookupRecord()) SetChosen(ActiveRecord());
}

// Empty if there is no field to read or no row. A further key without a field stays empty, which
// IsChosen takes as fitting anything.
TwwLookupRecord TwwDBLookupList::ActiveRecord() const {
  TwwLookupRecord record;
  const TField* display = DisplayField();
  if (!display || DataLink().RecordCount() == 0) return record;
  record.Display = display->DisplayText();
  for (int i = 0; i < static_cast<int>(record.Keys.size()); ++i)
    if (const TField* key = KeyField(i)) record.Keys[static_cast<std::size_t>(i)] = key->AsString();
  return record;
}

// Compares the chosen record with the row that is active in the link. Keys "7" and "" fit each row
// whose first key is 7; "7" and "B" also need B in the second. With neither key nor name nothing
// is chosen.
bool TwwDBLookupList::IsChosen() const {
  if (!KeyField() || DataLink().RecordCount() == 0) return false;
  if (chosen_.Keys[0].empty()) return !chosen_.Display.empty() && chosen_ == ActiveRecord();  // a name without a key
  for (int i = 0; i < static_cast<int>(chosen_.Keys.size()); ++i) {
    const std::string& key = chosen_.Keys[static_cast<std::size_t>(i)];
    const TField* field = KeyField(i);
    if (field && !key.empty() && field->AsString() != key) return false;
  }
  return true;
}

// "AB" is not "ab" where the table has both.
bool TwwDBLookupList::FindKey(const std::string& value) {
  const auto find = [&](bool case_sensitive) {
    return LocateFieldValue(true, *LookupTable(), key_names_[0], value, mtExactMatch, case_sensitive, true);
  };
  return find(true) || find(false);
}

// Needs at least one key name, which LocateLookupRecord checks. Empty further keys are left out:
// for Id and Part, the keys "7" and "" give "Id" with one value, and that goes to FindKey.
std::pair<std::string, TVariants> TwwDBLookupList::SearchedKeys(const TwwLookupRecord::TKeys& keys) const {
  std::string names = key_names_[0];
  TVariants values{keys[0]};
  for (std::size_t i = 1; i < key_names_.size(); ++i) {
    if (keys[i].empty()) continue;
    names += ';' + key_names_[i];
    values.emplace_back(keys[i]);
  }
  return {names, values};
}

// True means that the table now stands on the chosen record. The active row is tried first, then
// the rows in view, and only then is the table searched.
bool TwwDBLookupList::LocateLookupRecord() {
  if (IsChosen()) return true;
  if (chosen_.Keys[0].empty() || key_names_.empty() || !LookupTable()) return false;
  // Moving a table that is being edited would post the record. A closed one may pass, because
  // FindKey can be overridden with a search that opens it; a search by several keys needs it open.
  if (LookupTable()->State() != dsBrowse && LookupTable()->State() != dsInactive) return false;

  // Among the rows in view there is nothing to search.
  TwwGridDataLink& link = *DataLink();
  const int rows = link.Active() ? link.RecordCount() : 0, active = link.ActiveRecord();
  for (int row = 0; row < rows; ++row) {
    bool here;
    {
      // IsChosen reads the active row, so each row is made active for the length of this block. It
      // must end before MoveBy, which counts from the real one: with row 2 active and the record
      // in row 5, the move is 3.
      TActiveRow reading(link, row);
      here = IsChosen();
    }
    if (!here) continue;
    link.MoveBy(row - active);
    // Asked again, since handlers that hear of the move may have changed the table.
    return IsChosen();
  }

  const auto [names, values] = SearchedKeys(chosen_.Keys);
  if (values.size() == 1) return FindKey(chosen_.Keys[0]);
  return link.Active() &&
         (LookupTable()->Locate(names, values) || LookupTable()->Locate(names, values, {loCaseInsensitive}));
}

bool TwwDBLookupList::CanEdit() { return !DataSource() || field_link_.Edit(); }

void TwwDBLookupList::SelectCurrent() {
  if (!CanEdit() || !DisplayField() || DataLink()->RecordCount() == 0) return;
  // Must come before SetChosen, after which IsChosen would be true and nothing would be told.
  // Items are numbered by cell: row 3, column 1 of 4 columns is 13.
  if (!IsChosen()) TellItemChosen(Row() * ColCount() + Col());  // also the first, where the list stood already
  SetChosen(ActiveRecord());
  // Marks the link as changed, so that UpdateRecord in Exit has something to write.
  field_link_.Modified();
  inherited::Click();
}

// --- TwwDBLookupList: looks ---------------------------------------------------------------------------------

void TwwDBLookupList::UpdateColumnList() {
  if (KeyField()) inherited::UpdateColumnList();
}

// The last column fills the list.
void TwwDBLookupList::UpdateColumnWidths() {
  inherited::UpdateColumnWidths();
  if (FieldCount() < 2) return;
  int before = 0;
  // A column line adds one pixel. In a client width of 200, with columns of 60 and 50 and lines,
  // 61 are used before the last, which grows from 50 to 139. It is never made narrower.
  for (int col = 0; col < ColCount() - 1; ++col) before += ColWidth(col) + list_options_.Has(loColLines);
  if (const int rest = ClientWidth() - before; rest > ColWidth(ColCount() - 1)) SetColWidth(ColCount() - 1, rest);
}

void TwwDBLookupList::Resize() {
  inherited::Resize();
  if (HandleAllocated() && !Is(csDestroying)) UpdateColumnWidths();
}

void TwwDBLookupList::Paint(TCanvas& canvas) {
  // Kept before any cell is drawn, because IsHighlightCell asks IsChosen about the row being drawn
  // and could not tell from that whether the table's own row is the chosen one.
  active_chosen_ = IsChosen();
  inherited::Paint(canvas);
}

// The chosen record is marked; where several have its key, only the active one.
bool TwwDBLookupList::IsHighlightCell(int, int data_row, TGridDrawState) {
  // If two rows have the key 7 and one of them is active, that one alone is marked. If the active
  // row is another, both are. Data rows are counted without the title.
  return Enabled() && IsChosen() && (!active_chosen_ || data_row == Row() - TitleOffset());
}

// --- TwwDBLookupList: keys and mouse ------------------------------------------------------------------------

void TwwDBLookupList::KeyAction(int key, TShiftState shift) {
  // The key codes from VK_PRIOR to VK_DOWN are consecutive and also take in Home, End, Left and
  // Right.
  if (key < VK_PRIOR || key > VK_DOWN || !IsDataSetActive()) return inherited::KeyAction(key, shift);
  if (!CanEdit()) {  // one may look all the same
    const int page = std::max(RowsThatFit(), 1);
    // The remaining keys give 0, which ScrollLines ignores.
    return ScrollLines(key == VK_UP ? -1 : key == VK_DOWN ? 1 : key == VK_PRIOR ? -page : key == VK_NEXT ? page : 0);
  }
  // Keys count from the chosen record, even if the view was scrolled away from it. If it cannot be
  // found, the first record is chosen instead; End needs no starting point.
  const bool here = LocateLookupRecord() || key == VK_END;
  if (!IsDataSetActive()) return;  // a handler has closed it
  if (here)
    inherited::KeyAction(key, shift);
  else
    LookupTable()->First();
  SelectCurrent();
}

void TwwDBLookupList::KeyPress(char& key) {
  inherited::KeyPress(key);
  if (key != VK_ESCAPE || !field_link_.Field()) return;
  // The field is read again and replaces the choice. The key is used up by this.
  field_link_.Reset();
  key = 0;
}

bool TwwDBLookupList::SelectCell(int, int row) {
  TwwGridDataLink& link = *DataLink();
  const int data_row = row - TitleOffset();
  if (!link.Active() || data_row < 0 || data_row >= link.RecordCount()) return false;
  link.MoveBy(data_row - link.ActiveRecord());
  SelectCurrent();
  // The move and the choice may run handlers that close the table or leave it with fewer rows, so
  // the row is checked once more.
  return link.Active() && row < RowCount();
}

void TwwDBLookupList::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  // Read before the base class moves the current cell. SelectCell already chooses on a new cell,
  // so only a click on the same one has to choose here.
  const bool same = MouseCoord(x, y) == TPoint(Col(), Row());  // else SelectCell is called
  TCustomGrid::MouseDown(button, shift, x, y);
  if (GridState == gsSelecting && same) SelectCurrent();
}

void TwwDBLookupList::TimedScroll(TSides directions) {
  inherited::TimedScroll(directions);
  SelectCurrent();
}

// What one sees moves on by so many records; the chosen one stays chosen.
void TwwDBLookupList::ScrollLines(int lines) {
  TwwGridDataLink& link = *DataLink();
  if (!link.Active() || lines == 0) return;
  // The view scrolls only when the move passes its edge. With 5 records in view and row 2 active,
  // one line down is a move by 3, to the first record below; one line up is -3, to the one above.
  link.MoveBy(lines < 0 ? lines - link.ActiveRecord() : lines + link.RecordCount() - 1 - link.ActiveRecord());
}

void TwwDBLookupList::Scroll(bool vertical, TScrollCode code, int position) {
  if (vertical && (code == scLineUp || code == scLineDown)) return ScrollLines(code == scLineUp ? -1 : 1);
  inherited::Scroll(vertical, code, position);
}

// --- TwwPopupGrid -------------------------------------------------------------------------------------------

TwwPopupGrid::TwwPopupGrid(TwwDBCustomLookupCombo* combo) : TwwDBLookupList(combo), combo_(*combo) {
  SetParentFont(false);
  SetShowHint(false);
  // The combo keeps the focus, so typing goes on while the list is open.
  FocusOnUse = false;
  TitleFont().AssignNamed("column");
  TitleFont().SetColor(clBtnText);
  OnCalcTitleAttributes = [this](TObject*, const std::string& field_name, TFont&, TBrush&, TAlignment& alignment) {
    if (alignment == taLeftJustify) alignment = GetFieldAlignment(field_name);  // above numbers at the right
  };
}

void TwwPopupGrid::TellChosen() {
  if (IsChosen()) TellItemChosen(Row() * ColCount() + Col());
}

bool TwwPopupGrid::CanEdit() { return combo_.CanChoose(); }

void TwwPopupGrid::SelectCurrent() {
  // Stores the choice first, because ListClick reads it from the list.
  inherited::SelectCurrent();
  if (CanEdit()) combo_.ListClick();
}

bool TwwPopupGrid::FindKey(const std::string& value) {
  const bool found = combo_.SearchLookupTable(value, std::string(Split(LookupField(), ';')[0]), mtExactMatch, true);
  // The order for showing is asked for again after the search, as PrepareTable does after its own.
  if (combo_.IsDroppedDown()) combo_.search_.ShowInOrder();
  return found;
}

void TwwPopupGrid::DataLinkActiveChanged(bool active) {
  inherited::DataLinkActiveChanged(active);
  // The combo owns this list, which can still hear of the table while the combo is being
  // destroyed.
  if (!combo_.Is(csDestroying)) combo_.LookupTableOpened();
}

void TwwPopupGrid::DataChanged() {
  inherited::DataChanged();
  combo_.LookupRecordChanged();
}

void TwwPopupGrid::SelectedChanged() {
  inherited::SelectedChanged();
  combo_.LookupTableOpened();  // people may read another field now
}

void TwwPopupGrid::Scroll(int distance) {
  inherited::Scroll(distance);
  combo_.LookupRecordChanged();
}

// Without Selected the list shows what people read, whatever else the table has.
void TwwPopupGrid::UpdateColumnList() {
  if (Selected().Count() > 0) return inherited::UpdateColumnList();
  if (const TField* field = DisplayField()) DataLink()->AddFieldMapping(field->FieldName());
}

// The names stand below the text of the combo.
void TwwPopupGrid::DrawCell(TCanvas& canvas, int col, int row, const TRect& rect, TGridDrawState state) {
  constexpr TwwDBLookupListOptions lined{loColLines, loRowLines, loTitles};
  // Only the first column of a list without lines and titles is moved to the right; the margin
  // would break up a ruled grid.
  if (col > 0 || !(Options() * lined).Empty()) return inherited::DrawCell(canvas, col, row, rect, state);
  const int text = rect.Left + TextMargin;
  // The strip that the text leaves free gets the colour of the mark too, which thus reaches the
  // left edge.
  if (IsHighlightCell(col, row, state))
    canvas.FillRect({rect.Left, rect.Top, text, rect.Bottom}, GetActiveRecordColor());
  inherited::DrawCell(canvas, col, row, {text, rect.Top, rect.Right, rect.Bottom}, state);
}

// Widths are counted in zeros: 20 characters at 7 pixels are 140, to which margin and line are
// added. Where titles are shown, a wider title sets the width instead.
int TwwPopupGrid::ColumnsWidth() {
  const int zero = TextWidth(Font(), "0"), line = Options().Has(loColLines);
  auto width = [&](int characters, std::string_view title) {
    const int text = characters * zero;
    return CellMargin + line + (TitleOffset() ? std::max(text, TextWidth(TitleFont(), title)) : text);
  };
  int sum = 0;
  if (Selected().Count() == 0) {
    const TField* field = DisplayField();
    return field ? width(field->DisplayWidth(), field->DisplayLabel()) : 0;
  }
  for (int i = 0; i < Selected().Count(); ++i)
    sum += width(GetSelectedWidth(Selected(), i, 10), GetSelectedPart(Selected(), i, spTitle));
  return sum;
}

void TwwPopupGrid::Fit(int most_rows, int width, int least_width, int room) {
  UpdateRowHeights();
  // One record more than is shown tells whether there are others: with 8 rows, a count of 9 means
  // that the list must scroll.
  DataLink()->SetBufferCount(most_rows + 1);
  const int records = DataLink()->RecordCount();
  const bool all = records <= most_rows;
  // The records that a search leaves out come back.
  const bool fixed = Options().Has(loFixedDropDownHeight) || GetOrdPropertyByName(LookupTable(), "NarrowSearch");
  // With at most 8 rows, 3 records give 3 rows, or 8 if the height is fixed. An empty list keeps
  // one row.
  const int rows = all && !fixed ? std::max(records, 1) : most_rows;
  SetShowVertScrollBar(!all);

  const int borders = 2 * TMetrics::Border, columns = ColumnsWidth();
  const int scroll_bar = all || Selected().Count() < 2 ? 0 : TMetrics::ScrollBar;
  // A width of 0 means as wide as the columns need. The room limits it, but least_width has the
  // last word: 300 wanted in a room of 250 gives 250, or 280 if that is the least.
  width = std::max(std::min(width ? width : columns + borders + scroll_bar, room), least_width);
  const bool wide = Selected().Count() > 1 && columns + borders + scroll_bar > width;
  SetShowHorzScrollBar(wide);
  const int line = Options().Has(loRowLines), title = TitleOffset() ? RowHeight(0) : 0;
  SetBounds(Left(), Top(), width,
            borders + title + rows * (DefaultRowHeight() + line) + (wide ? TMetrics::ScrollBar : 0));
  LayoutChanged();
}

void TwwPopupGrid::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  // Read first, since the base class ends the selecting state.
  const bool selecting = button == mbLeft && GridState == gsSelecting;
  inherited::MouseUp(button, shift, x, y);
  if (selecting) combo_.CloseUp(true);
}

bool TwwPopupGrid::MouseWheel(TShiftState shift, int notches, TPoint screen) {
  return combo_.MouseWheel(shift, notches, screen);
}

bool TwwPopupGrid::ChooseAt(TPoint screen) {
  const TPoint at = ScreenToClient(screen);
  if (!ClientRect().Contains(at)) return false;
  const int row = MouseCoord(at.X, at.Y).Y;
  // The row that is already chosen counts as a hit without being chosen again, so a drag within it
  // does not call ListClick each time.
  return (row == Row() && IsChosen()) || SelectCell(0, row);
}

void TwwPopupGrid::ChooseAccessibleItem(int index) {
  // Turns the number told by TellItemChosen back into its row: 13 with 4 columns is row 3. A grid
  // without columns must not divide by zero.
  if (SelectCell(0, index / std::max(ColCount(), 1))) combo_.CloseUp(true);
}
