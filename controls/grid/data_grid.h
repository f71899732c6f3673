#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "controls/grid/export_options.h"
#include "controls/grid/grid_column.h"
#include "controls/grid/grid_types.h"
#include "controls/grid/ini_attributes.h"
#include "controls/grid/over_cell.h"
#include "controls/grid/paint_options.h"
#include "controls/grid/selected_records.h"
#include "platform/data/data_link.h"
#include "platform/graphics/image_list.h"
#include "platform/widgets/buttons.h"

class TwwCellExpander;
class TwwCustomDBGrid;
class TwwIButton;
class TwwMemoDialog;

// Where to find what a grid does:
//
//   data_grid         settings, beginning and end      grid_keys, grid_mouse   what the user does
//   grid_layout       rows and columns, their sizes    grid_editing            from a typed text to the field
//   grid_records      following the dataset, moving    grid_cells              where cells are, and what they say
//
// What only a TwwDBGrid does: grid_controls (over cells), grid_fields, grid_memos, grid_selection, grid_storage. All
// else in this folder are classes of their own, each with a manual in its header.

// Shows a grid the records around the active one, and knows which field each column shows.
class TwwGridDataLink : public TDataLink {
 public:
  explicit TwwGridDataLink(TwwCustomDBGrid& grid);

  int FieldCount() const { return static_cast<int>(map_.size()); }
  TField* GetMappedField(int column) const;             // null for a column without a field
  bool AddFieldMapping(const std::string& field_name);  // false: the dataset has no such field
  void ClearFieldMap() { map_.clear(); }

  bool Modified() const { return modified_; }  // the in-cell editor holds a text not yet written
  void SetModified(bool value) { modified_ = value; }

  // Escape: the editor's text goes first, the record's changes with the next call, after a question.
  void CancelEdits();

 protected:
  void ActiveChanged() override;
  void EditingChanged() override;
  void RecordChanged(TField* field) override;
  void DataSetChanged() override;
  void DataSetScrolled(int distance) override;
  void LayoutChanged() override;
  void UpdateData() override;
  bool FocusControl(TField& field) override;

 private:
  TwwCustomDBGrid& grid_;
  std::vector<int> map_;  // places among the dataset's fields, which come and go
  bool modified_ = false, updating_ = false;
};

// A grid of records: a row for each that the data link buffers (as many as fit), a column for each field chosen in
// Selected. The rows never scroll by themselves; the dataset moves on, and Row is always that of the active record.
//
// Columns and rows of the grid count the indicator column and the titles; "data columns" and "data rows" do not.
//
//   grid->SetDataSource(source);
//   grid->Selected().SetText("Horse\t20\tHorse\r\nPlace\t5\tPlace");
//
// With UseTFields the lines are put into the fields themselves (width, title, order, visibility), which then say what
// all grids of the dataset show; without it the lines are this grid's own. A TwwDBGrid leaves the fields of a dataset
// that has calculated ones as they are when it opens: give such a grid its own lines.
//
// The grid lays itself out when it gets its window, and again with every change of fields or settings. Any handler may
// close the dataset, change the columns or free the grid: what was under way ends there (undisturbed.h).
class TwwCustomDBGrid : public TCustomGrid {
  CLASS_OF(TwwCustomDBGrid, TCustomGrid)
 public:
  explicit TwwCustomDBGrid(TComponent* owner);
  ~TwwCustomDBGrid() override;

  // --- Data ------------------------------------------------------------------------------------------------
  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source);
  TwwGridDataLink* DataLink() override { return &link_; }
  const TwwGridDataLink& DataLink() const { return link_; }
  bool IsDataSetActive() const { return link_.Active(); }

  int FieldCount() const { return link_.FieldCount(); }                          // data columns with a field
  TField* Fields(int data_col) const { return link_.GetMappedField(data_col); }  // null: there is none
  TField* GetCurrentField() const { return Fields(GetCurrentDataCol()); }
  int GetCurrentDataCol() const { return Col() - IndicatorOffset(); }
  void SetCurrentDataCol(int data_col);  // goes to fixed columns, too

  // Where the active record stands among the data rows. It is right at once, also while the dataset's controls are
  // disabled.
  int GetDataRow() const { return link_.ActiveRecord() - record_offset_; }
  void SetDataRow(int data_row);     // the record in that row becomes the active one; BeforeScroll does not fire
  void ShowOnDataRow(int data_row);  // scrolls until the active record stands there, as far as there are records

  // What the neighbouring buffered record has in that field; false: there is none.
  bool GetPriorRecordValue(const std::string& field, std::string& value) { return Neighbour(field, -1, value); }
  bool GetNextRecordValue(const std::string& field, std::string& value) { return Neighbour(field, 1, value); }

  // --- Columns ---------------------------------------------------------------------------------------------
  TStrings& Selected() { return selected_; }  // field_settings.h tells what a line says
  bool UseTFields() const { return use_fields_; }
  void SetUseTFields(bool value);

  // An empty column in place of one that does not exist: it takes texts and does nothing with them.
  TwwColumn& GetColumn(int data_col) const;
  TwwColumn& GetColumnByFieldName(std::string_view field_name) const;

  // ControlType lines, from the dataset unless ControlInfoInDataset says no or it has none.
  TStrings& ControlType() { return control_type_; }
  const TStrings& GetControlTypeList() const;
  bool ControlInfoInDataset() const { return control_info_in_dataset_; }
  void SetControlInfoInDataset(bool value) { control_info_in_dataset_ = value; }
  virtual void GetFieldControlType(const std::string& field_name, std::string& kind, std::string& parameters) const;
  bool GetCheckBoxValues(int data_col, std::string& checked, std::string& unchecked) const;
  bool IsSelectedCheckBoxColumn(int data_col) const;  // a calculated field "Selected": shows and changes the selection
  TWinControl* FindCellControl(const std::string& name);  // the one that a ControlType line names so

  TStrings& PictureMasks() { return picture_masks_; }
  bool PictureMaskFromDataSet() const { return mask_from_dataset_; }
  void SetPictureMaskFromDataSet(bool value) { mask_from_dataset_ = value; }

  virtual void LayoutChanged();       // reads columns, sizes and colours again
  void AutoSizeColumn(int data_col);  // makes it as wide as what it shows, up to half the grid
  void MoveToDataCol(int data_col);   // makes it current
  bool SelectColumnOfField(const TField& field);
  void NeedColumns() {  // a grid that was never shown has none otherwise
    if (!HandleAllocated() && layout_lock_ == 0) LayOut();
  }

  // The common title above a column (of the grid, as are `first` and `last`, its group's ends). Without a group both
  // are that column. The rectangle is empty then, and for a column out of view.
  TRect GetGroupHeaderRect(int col, int& first, int& last, bool visible_only) const;

  // --- Several records, with dgMultiSelect: a TwwDBGrid keeps them -------------------------------------------
  virtual void SelectRecord() {}  // selects the active record
  virtual void UnselectRecord() {}
  virtual void UnselectAll() {}
  virtual bool IsSelectedRecord() { return false; }  // none is while the dataset is being edited
  virtual bool IsSelectedRow(int /*data_row*/) { return false; }
  TwwMultiSelectOptions MultiSelectOptions() const { return select_options_; }
  void SetMultiSelectOptions(TwwMultiSelectOptions options) { select_options_ = options; }

  // --- A detail below the record (cell_expander.h) -----------------------------------------------------------
  virtual TwwCellExpander* GetExpandButton() const { return nullptr; }  // over the current cell
  bool IsExpandButtonOpen() const;
  bool ExpandedControlFocused() const;
  void CloseExpandButtons();
  int RecordOffset() const { return record_offset_; }  // buffered records above the first row, to make room below
  void SetRecordOffset(int offset);
  bool ShrinkHeightToRows();  // false: there is no room to spare
  using TCustomGrid::SetRowHeight;

  // --- Keeping up with the dataset: mostly the grid's own business -----------------------------------------
  void UpdateRowCount();  // gives the grid as many rows as records fit
  void UpdateScrollBar();
  void InvalidateCurrentRow() { group_field_.empty() ? InvalidateRow(Row()) : Invalidate(); }  // others show its group
  void InvalidateFooter();

  bool IgnoreDataChanges = false;  // changed data neither repaints nor fires events
  bool SkipEditorRefresh = false;  // changed data does not make the in-cell editor read its text again
  bool StoreColumnWidths = true;   // what the user resizes goes into Selected or the fields
  bool FocusOnUse = true;          // the grid takes the focus when it is clicked, scrolled or given keys

  // --- Cells -----------------------------------------------------------------------------------------------
  // Places as in TCustomGrid; MouseCoord(x, y) answers the cell at a point.
  using TCustomGrid::CellRect, TCustomGrid::Col, TCustomGrid::ColCount, TCustomGrid::ColWidth,
      TCustomGrid::DefaultRowHeight, TCustomGrid::EditorMode, TCustomGrid::GridLineWidth, TCustomGrid::HideEditor,
      TCustomGrid::InplaceEditor, TCustomGrid::LeftCol, TCustomGrid::Row, TCustomGrid::RowCount, TCustomGrid::RowHeight,
      TCustomGrid::RowsThatFit, TCustomGrid::SetLeftCol, TCustomGrid::ShowEditor, TCustomGrid::VisibleColCount,
      TCustomGrid::VisibleRowCount;
  int IndicatorOffset() const { return options_.Has(dgIndicator); }  // the first data column
  int TitleOffset() const { return options_.Has(dgTitles); }         // the first data row
  bool HasFixedRowLines() const { return options_.Has(dgRowLines) || !options_.Has(dgRowLinesDisableFixed); }
  TRect GetCellRectFull(int col, int row) const;  // as it is painted: as wide as its column, also where that is cut off

  // While the grid paints, what it paints on; else null. Texts are measured with TextWidth(grid->Font(), ...).
  TCanvas* GetDrawCanvas() const;

  // The text a data cell shows for the record that the fields read now; all of it, where the cell has only room for
  // some.
  virtual std::string GetCellDisplayText(int data_col);
  TAlignment GetCellAlignment(int data_col);  // the column's footer stands so, too
  virtual void DoCalcCellColors(TField* field, TGridDrawState state, bool highlight, TFont& font, TBrush& brush) {
    OnCalcCellColors(this, field, state, highlight, font, brush);
  }
  TColor GetActiveRecordColor() const;
  virtual void DoCalcTitleAttributes(const std::string& field_name, TFont& font, TBrush& brush, TAlignment& alignment) {
    OnCalcTitleAttributes(this, field_name, font, brush, alignment);
  }
  TAlignment GetFieldAlignment(const std::string& field_name);  // for a title that is to stand as its column does
  virtual void SplitURLLink(const std::string& value, std::string& text, std::string& link) const;  // "text#link"

  // --- Settings (grid_types.h) -----------------------------------------------------------------------------
  TwwDBGridOptions Options() const { return options_; }
  void SetOptions(TwwDBGridOptions options);
  TwwDBGridKeyOptions KeyOptions() const { return key_options_; }
  void SetKeyOptions(TwwDBGridKeyOptions options) { key_options_ = options; }
  TwwEditControlOptions EditControlOptions() const { return control_options_; }
  void SetEditControlOptions(TwwEditControlOptions options);
  bool ReadOnly() const { return read_only_; }
  void SetReadOnly(bool value) { Relayout(read_only_, value); }
  bool EditCalculated() const { return edit_calculated_; }
  void SetEditCalculated(bool value) { edit_calculated_ = value; }
  bool DefaultDrawing() const { return default_drawing_; }  // false: OnDrawDataCell paints the cells' texts
  void SetDefaultDrawing(bool value);
  bool ShowHorzScrollBar() const { return show_horz_bar_; }
  void SetShowHorzScrollBar(bool value);
  bool ShowVertScrollBar() const { return show_vert_bar_; }
  void SetShowVertScrollBar(bool value);

  TFont& TitleFont() { return title_font_; }  // with ParentFont the parent's, too; setting it ends that
  void SetParentFont(bool value);
  TColor TitleColor() const { return title_color_; }
  void SetTitleColor(TColor color) { Relayout(title_color_, color); }
  TAlignment TitleAlignment() const { return title_alignment_; }
  void SetTitleAlignment(TAlignment alignment) { Relayout(title_alignment_, alignment); }
  int TitleLines() const { return title_lines_; }
  void SetTitleLines(int lines);
  bool TitleButtons() const { return title_buttons_; }  // titles can be pressed: OnTitleButtonClick
  void SetTitleButtons(bool value) { Repaint(title_buttons_, value); }
  int RowHeightPercent() const { return row_height_percent_; }  // 100: the height that the font needs
  void SetRowHeightPercent(int percent);
  void RestoreRowHeightPercent();   // what was last set, after the user has dragged a row higher
  int GetFooterBandHeight() const;  // 0 without dgShowFooter
  bool DisableThemesInTitle() const { return plain_titles_; }  // stored only
  void SetDisableThemesInTitle(bool value) { plain_titles_ = value; }

  TwwGridLineStyle LineStyle() const { return line_style_; }
  void SetLineStyle(TwwGridLineStyle style) { Repaint(line_style_, style); }
  TwwGridLineColors& LineColors() { return line_colors_; }
  bool HideAllLines() const { return hide_lines_; }
  void SetHideAllLines(bool value) { Repaint(hide_lines_, value); }
  TwwPadColumnStyle PadColumnStyle() const { return pad_style_; }
  void SetPadColumnStyle(TwwPadColumnStyle style) { Repaint(pad_style_, style); }
  TwwGridPaintOptions& PaintOptions() { return paint_options_; }
  const std::string& GroupFieldName() const { return group_field_; }  // equal values below each other show once
  void SetGroupFieldName(const std::string& name) { Repaint(group_field_, name); }

  TwwIndicatorColor IndicatorColor() const { return icBlack; }  // a shorter way to set IndicatorIconColor
  void SetIndicatorColor(TwwIndicatorColor color) { SetIndicatorIconColor(color == icYellow ? clYellow : clBlack); }
  TColor IndicatorIconColor() const { return indicator_color_; }
  void SetIndicatorIconColor(TColor color) { Repaint(indicator_color_, color); }
  TwwIButton* IndicatorButton() const { return indicator_button_; }  // in the corner above the indicators
  void SetIndicatorButton(TwwIButton* button);
  int IndicatorWidth() const { return indicator_width_; }
  void SetIndicatorWidth(int width) { Relayout(indicator_width_, width); }

  TImageList* ImageList() const { return image_list_; }  // what "ImageIndex" columns show
  void SetImageList(TImageList* list) { SetImages(image_list_, list); }
  TImageList* TitleImageList() const { return title_image_list_; }
  void SetTitleImageList(TImageList* list) { SetImages(title_image_list_, list); }

  TColor FooterColor() const { return footer_color_; }
  void SetFooterColor(TColor color) { Relayout(footer_color_, color); }
  TColor FooterCellColor() const { return footer_cell_color_; }
  void SetFooterCellColor(TColor color) { Relayout(footer_cell_color_, color); }
  int FooterHeight() const { return footer_height_; }  // 0: as the font needs
  void SetFooterHeight(int height) { Relayout(footer_height_, std::max(height, 0)); }

  int DragVertOffset() const { return drag_offset_; }  // how far below its place a dragged title shows
  void SetDragVertOffset(int offset) { drag_offset_ = offset; }
  TwwDittoAttributes& DittoAttributes() { return ditto_; }

  // --- Events ----------------------------------------------------------------------------------------------
  TNotifyEvent OnColEnter, OnColExit;
  TNotifyEvent OnRowChanged;   // another record is active
  TNotifyEvent OnCellChanged;  // another record or column
  TNotifyEvent OnTopRowChanged;
  // Sets the columns' FooterValue: whenever the dataset has read its records anew, so after each change of them, and
  // also after a jump. A handler that walks through the records returns to the one it found.
  TNotifyEvent OnUpdateFooter;
  TNotifyEvent OnBeforePaint;
  TwwColumnEvent OnLeftColChanged;
  TwwDrawDataCellEvent OnDrawDataCell;
  TCalcCellColorsEvent OnCalcCellColors;
  TwwCalcTitleAttributesEvent OnCalcTitleAttributes;
  TwwDrawTitleCellEvent OnDrawTitleCell;
  TwwDrawGroupHeaderCellEvent OnDrawGroupHeaderCell;
  TwwCalcTitleImageEvent OnCalcTitleImage;
  TwwTitleButtonClickEvent OnTitleButtonClick;
  TwwCheckValueEvent OnCheckValue;
  TwwColumnMovedEvent OnColumnMoved;
  TwwColumnEvent OnColWidthChanged;
  TwwDrawFooterCellEvent OnDrawFooterCell;
  TwwFieldEvent OnFieldChanged;
  TwwCreateHintWindowEvent OnCreateHintWindow;
  TwwURLOpenEvent OnURLOpen;
  TwwDrawCellEvent OnBeforeDrawCell, OnAfterDrawCell;
  TwwDittoEvent OnDitto;

  // --- Layer -----------------------------------------------------------------------------------------------
  TRect ClientRect() const override;  // titles and rows; the scroll bar and the footer lie outside
  std::string AccessibleText(int col, int row) const override;
  void ChooseAccessibleItem(int index) override;
  void Loaded() override;
  void BeforeDestruction() override;
  void Notification(TComponent* component, TOperation operation) override;
  TCursor CursorAt(TPoint point) const override;
  void WndProc(TMessage& message) override;

 protected:
  static constexpr int CellMargin = 4;  // beside the text of a cell, both sides together

  // --- To override: following the dataset ------------------------------------------------------------------
  virtual void DataLinkActiveChanged(bool active);
  virtual void DataChanged();
  virtual void Scroll(int distance);  // the dataset moved on by that many records; 0: within the rows
  virtual void CheckRecordChanged();  // fires OnRowChanged and OnUpdateFooter when it is time
  virtual void UpdateFooterIfChanged();
  virtual void RecordChanged(TField* field);
  virtual void UpdateData() { link_.UpdateRecord(); }  // writes what was typed

  // --- To override: columns --------------------------------------------------------------------------------
  virtual void UpdateColumnList();  // maps the fields to columns: DataLink()->AddFieldMapping
  virtual void UpdateColumnWidths();
  virtual void UpdateRowHeights();
  virtual int FixedDataCols() const { return 0; }  // how many columns stay when the others scroll
  virtual void SelectedChanged();
  virtual bool UseProportionalColResize() const { return options_.Has(dgProportionalColResize) && !use_fields_; }
  virtual void ResizeColumnsProportionally();  // they fill the grid; whole characters, which go into Selected

  // --- To override: cells ----------------------------------------------------------------------------------
  virtual TColor GetColumnColor(int /*data_col*/) { return Color(); }  // behind its cells
  virtual bool IsHighlightCell(int data_col, int data_row, TGridDrawState state);
  virtual void CacheRowSelection() {}  // before each frame
  virtual bool IsMemoCell(int data_col) const;
  bool IsRichTextColumn(int data_col) const;
  virtual bool UsesCellControl(int /*col*/, int /*row*/) const { return false; }  // a control edits it, or nothing does
  virtual void HideCustomControl() {}  // raises Abort when the control does not let the user go
  bool TryHideCustomControl();         // false: it does not
  virtual void ShowCustomControl() {}  // what edits the current cell comes back, while the user is in the grid
  virtual bool CustomControlVisible() const { return false; }
  virtual void DrawDataCell(TCanvas& canvas, TwwCustomDrawGridCellInfo& cell);
  virtual bool DrawControlInCell(TCanvas&, const TwwCustomDrawGridCellInfo&, const std::string& /*text*/) {
    return false;
  }
  virtual void DrawCell(TCanvas& canvas, int col, int row, const TRect& rect, TGridDrawState state);

  virtual void DoColEnter();
  virtual void DoColExit() { OnColExit(this); }
  virtual void DoCellChanged();
  virtual void DoRowChanged();
  virtual void DoTopRowChanged();
  virtual void DoURLOpen(std::string& link, TField* field, bool& standard) { OnURLOpen(this, link, field, standard); }
  virtual void DoCalcTitleImage(TField* field, TwwTitleImageAttributes& image) { OnCalcTitleImage(this, field, image); }
  virtual void DoDrawTitleCell(TCanvas& canvas, TField* field, const TRect& rect, bool& standard) {
    OnDrawTitleCell(this, canvas, field, rect, standard);
  }
  virtual void DoDrawGroupHeaderCell(TCanvas& canvas, const std::string& group, const TRect& rect, bool& standard) {
    OnDrawGroupHeaderCell(this, canvas, group, rect, standard);
  }
  virtual void DoDrawDataCell(const TRect& rect, TField* field, TGridDrawState state) {
    OnDrawDataCell(this, rect, field, state);
  }
  virtual void DoTitleButtonClick(const std::string& field_name) { OnTitleButtonClick(this, field_name); }
  virtual void DoFieldChanged(TField* field) { OnFieldChanged(this, field); }
  virtual void DoUpdateFooter() { OnUpdateFooter(this); }
  virtual void DoCreateHintWindow(TwwGridHintWindow* window, TField* field, const TRect& rect, bool& word_wrap,
                                  int& most_width, int& most_height, bool& standard) {
    OnCreateHintWindow(this, window, field, rect, word_wrap, most_width, most_height, standard);
  }
  virtual bool DittoField(TField* field, TwwDittoDirection direction);
  virtual bool CanEditGrid() const { return options_.Has(dgEditing) && !read_only_; }  // the user may change records
  virtual bool CanCancelInsertOnExit() { return true; }
  virtual void ShowCellEditor();
  virtual void ReportInvalidValue(TField* field);

  void WriteSelected(const TStrings& lines);    // without SelectedChanged
  bool HasFocus() const { return has_focus_; }  // the grid, or a control over its cells
  bool AcquireFocus();                          // false: the control before does not let it go
  void MoveToNextRecord(), MoveToPriorRecord();
  void WriteText(TField& field, const std::string& text);  // what typing it there would do
  void ForgetProportions();                                // the next layout takes them from Selected
  void HandOn(TWinControl& editor, int key);               // gives it a key that the grid's handlers have seen

  int ClickedCol() const { return clicked_col_; }  // the last press chose a cell of this column; -1: it chose none

  // Between rows of the grid and the link's buffered records; below 0 for the titles.
  int RecordAt(int row) const { return row < TitleOffset() ? -1 : row - TitleOffset() + record_offset_; }
  int RowOf(int record) const { return record + TitleOffset() - record_offset_; }

  // --- Layer -----------------------------------------------------------------------------------------------
  void Paint(TCanvas& canvas) override;
  void CreateWnd() override;
  void Resize() override;
  void FontChanged() override;
  void EnabledChanged() override;
  void VisibleChanged() override;
  void Enter() override;
  void Exit() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void CharAction(char character) override;
  void DblClick() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseLeave() override;
  bool MouseWheel(TShiftState shift, int notches, TPoint screen) override;
  void CancelMode(TControl* sender) override;
  void Scroll(bool vertical, TScrollCode code, int position) override;  // a scroll bar was used
  void TimedScroll(TSides directions) override;
  void TopLeftChanged() override;
  void Rearranged() override;
  void ColWidthsChanged() override;
  void ColumnMoved(int from, int to) override;
  void CalcSizingState(int x, int y, TGridState& state, int& index, int& position, int& offset) const override;
  TInplaceEdit* CreateEditor() override;
  bool CanEditShow() const override;
  bool CanEditModify() override;
  bool BeginEdit(int data_col);  // false: the column cannot be changed, or not now
  bool CanEditAcceptKey(char key) override;
  std::string GetEditText(int col, int row) override;
  void SetEditText(int col, int row, const std::string& text) override;
  std::string GetEditMask(int col, int row) override;
  int GetEditLimit() override;

 private:
  friend class TwwColumn;
  friend class TwwGridDataLink;
  friend class TwwInplaceEdit;
  friend struct TwwGridKeys;
  class TPainter;       // grid_painter.h
  class TPressedTitle;  // pressed_title.h
  class TCellHint;      // cell_hint.h
  class TNotices;       // grid_notices.h
  class TProportions;   // grid_proportions.h

  template <class T>
  void Relayout(T& member, const T& value) {
    if (member == value) return;
    member = value;
    LayoutChanged();
  }
  template <class T>
  void Repaint(T& member, const T& value) {
    if (member == value) return;
    member = value;
    Invalidate();
  }
  void SetImages(TImageList*& member, TImageList* list);
  void TitleFontChanged(TObject*);
  void FollowParentFont();
  void SelectedEdited(TObject*);
  void PlaceBar();

  // Columns
  bool Neighbour(const std::string& field_name, int step, std::string& value);
  void UpdateColumns();
  int ColumnWidth(int data_col);
  std::string ColumnField(int data_col) const;
  std::string ColumnTitle(int data_col) const;
  std::string GroupOf(int data_col) const;
  void StoreWidths();
  int DataColumns() const;
  void LayOut();
  void FollowWidth();

  // Records
  bool FitRows();
  void SyncCurrentRow();
  TBookmark RecordInRow(int row);
  std::optional<int> RowOfRecord(const TBookmark& record, int row);
  bool GoToRecord(const TBookmark& record, int row);
  void MoveRecords(int distance);
  bool UntouchedInsert();
  void GoToThumb(int number);

  // Cells
  std::string ShownText(int data_col);
  TAlignment ShownAlignment(int data_col);
  TRect InnerRect() const { return inherited::ClientRect(); }  // with scroll bar and footer
  TRect FooterRect() const;
  TRect GetGroupHeaderRect(int data_col) const;
  TRect GetTitleTextRect(int data_col) const;

  // Keys and mouse
  void SetCurrentCol(int col);
  void GoToDataCol(int data_col, bool opens_editor);
  bool CanAddRecord() const;
  void CtrlKeyAction(int key);
  void DeleteRecord();
  void TabMove(bool forward);
  bool HandleDittoKey(int key, TShiftState shift);
  void UpdateFieldFromEditor();
  void WriteTyped();
  void TellInvalid(TField& field);
  void ClickCell(TPoint cell, const TBookmark& record, TMouseButton button, TShiftState shift, TPoint at);
  void OpenLinkCell(int data_col);
  bool SizeColumnOnDoubleClick(TPoint at);
  void RowSized(int row);
  void TrackLink(TPoint cell);
  void HideCellHint();
  virtual void CellClicked(TPoint /*cell*/, TMouseButton, TShiftState, TPoint /*at*/, bool /*moved*/) {}
  virtual void SelectByClick(int /*data_col*/, TMouseButton, TShiftState) {}

  const std::unique_ptr<TPainter> painter_;
  const std::unique_ptr<TPressedTitle> pressed_title_;
  const std::unique_ptr<TCellHint> hint_;
  const std::unique_ptr<TNotices> notices_;
  const std::unique_ptr<TProportions> proportions_;
  TwwGridDataLink link_{*this};
  TScrollingWinControl* bar_ = nullptr;  // the vertical scroll bar, which stands beside the rows only

  // --- Settings: what they mean stands at the functions that read them ---------------------------------------
  TStrings selected_, control_type_, picture_masks_;
  std::string group_field_;
  TFont title_font_;
  TwwGridLineColors line_colors_{*this};
  TwwGridPaintOptions paint_options_{*this};
  TwwDittoAttributes ditto_;
  TwwIButton* indicator_button_ = nullptr;
  TImageList *image_list_ = nullptr, *title_image_list_ = nullptr;
  TwwDBGridOptions options_;
  TwwDBGridKeyOptions key_options_{dgAllowDelete, dgAllowInsert};
  TwwMultiSelectOptions select_options_;
  TwwEditControlOptions control_options_{ecoSearchOwnerForm};
  TColor title_color_ = clBtnFace, footer_color_ = clBtnFace, footer_cell_color_ = clBtnFace;
  TColor indicator_color_ = clBlack;
  TAlignment title_alignment_ = taLeftJustify;
  TwwGridLineStyle line_style_ = glsDynamic;
  TwwPadColumnStyle pad_style_ = pcsPadHeaderAndData;
  int title_lines_ = 1, footer_height_ = 0, indicator_width_ = 11, drag_offset_ = 15;
  int row_height_percent_ = 100, least_row_height_percent_ = 100;  // as it is, and as it was last set
  bool read_only_ = false, edit_calculated_ = false, default_drawing_ = true, use_fields_ = true;
  bool control_info_in_dataset_ = true, mask_from_dataset_ = true, plain_titles_ = false;
  bool show_horz_bar_ = true, show_vert_bar_ = true, title_buttons_ = false, hide_lines_ = false;
  bool own_title_font_ = false;  // TitleFont was set, and does not follow the parent's font

  // --- Columns -----------------------------------------------------------------------------------------------
  mutable TwwColumnList columns_{*this};
  int layout_lock_ = 0;            // above 0 nothing lays the grid out
  bool layout_again_ = false;      // one was asked for while the grid was laid out: it follows
  bool editing_selected_ = false;  // the grid itself changes Selected, and needs no layout for that

  // --- Records -----------------------------------------------------------------------------------------------
  // How often the dataset has opened or closed, for TUndisturbed where only records matter. For what has to do with
  // columns Rearrangements() counts both.
  unsigned openings_ = 0;
  int record_offset_ = 0;
  int parity_ = 0;              // 1: the even data rows have the alternate colour, not the odd ones
  int clicked_col_ = -1;        // see ClickedCol
  bool counting_rows_ = false;  // in FitRows, which changes what it is called for

  // --- Text under way ----------------------------------------------------------------------------------------
  std::string edit_text_;     // what the in-cell editor shows
  TRef<TField> typed_field_;  // the field that it is for, once it was changed
  bool handing_on_ = false;   // the editor gets a key that the grid's handlers have seen, and does not call them again

  TPoint link_cell_{-1, -1};  // the "URL-Link" cell under the mouse
  bool has_focus_ = false;
  const TControl* next_focus_ = nullptr;  // where the focus goes while the grid is left; null: nobody knows
};

// The grid that forms place: it also keeps columns in place at the left, shows memos, and puts the controls named by
// its ControlType lines over the current cell:
//
//   Horse;LookupCombo;HorseCombo     HorseCombo, a component of the grid's form, edits the column; with ";T" behind it
//                                    its picture stands in all rows
//   Paid;CheckBox;Yes;No             a check box for these two values
//   Photo;Bitmap;Fit Height          Ribbon;ImageIndex      Page;URL-Link
//
// Such a control needs published DataSource and DataField; it may tell more about itself as a TwwCellControl
// (cell_control.h). Dates get a date picker when the program has one.
class TwwDBGrid : public TwwCustomDBGrid {
  CLASS_OF(TwwDBGrid, TwwCustomDBGrid)
 public:
  explicit TwwDBGrid(TComponent* owner) : TwwCustomDBGrid(owner) {}

  int FixedCols() const { return user_fixed_cols_; }  // data columns that stay when the others scroll
  void SetFixedCols(int count);

  TwwMemoAttributes MemoAttributes() const { return memo_attributes_; }
  void SetMemoAttributes(TwwMemoAttributes attributes);
  void ShowMemoDialog();                             // for the current cell
  bool LoadAllRTF() const { return load_all_rtf_; }  // display texts have all of a rich text, not just its beginning
  void SetLoadAllRTF(bool value) { load_all_rtf_ = value; }

  // The control over the current cell; null: the grid edits it itself, or nothing does.
  TWinControl* CurrentCellControl() const { return cell_control_.Get(); }
  void PlaceCellControl();  // shows it, also while the user is elsewhere
  TwwCellExpander* GetExpandButton() const override;

  bool DisableThemes() const { return disable_themes_; }  // stored only
  void SetDisableThemes(bool value) { disable_themes_ = value; }

  // --- Several records ---------------------------------------------------------------------------------------
  // In the order in which they were selected (selected_records.h). Copy the list before moving through it.
  const std::vector<TBookmark>& SelectedBookmarks();
  void SortSelectedList() { selection_.Sort(); }  // puts it into the order of the records
  void SelectRecord() override;
  void UnselectRecord() override;
  void UnselectAll() override;
  virtual void SelectRecordRange(TBookmark from, TBookmark to);    // either way; ends at `from`, on the current row
  virtual void UnselectRecordRange(TBookmark from, TBookmark to);  // `from` is the earlier one
  bool IsSelectedRecord() override;
  bool IsSelectedRow(int data_row) override;
  bool IsCurrentRecordSelected();
  const TBookmark* FindSelectedBookmark() { return selection_.FindActive(); }  // the active record's entry; or null

  TEvent<TwwDBGrid*, bool /*selecting*/, bool& /*accept*/> OnMultiSelectRecord, OnMultiSelectAllRecords;

  // --- The user's layout -------------------------------------------------------------------------------------
  // Settings that are missing and damaged entries are told in a message; the columns stay as they are then.
  TwwIniAttributes& IniAttributes() { return ini_; }
  virtual void SaveToIniFile();
  virtual void LoadFromIniFile();

  // --- Export ------------------------------------------------------------------------------------------------
  TwwExportOptions& ExportOptions() { return export_options_; }
  virtual void DoExportField(TField* field, bool& accept) { OnExportField(this, field, accept); }
  virtual void DoExportSYLKFormat(TField* field, std::string& format) { OnExportSYLKFormat(this, field, format); }
  TEvent<TwwDBGrid*, TField*, bool& /*accept*/> OnExportField;
  TEvent<TwwDBGrid*, TField*, std::string& /*number format, written as it is*/> OnExportSYLKFormat;

  TEvent<TwwDBGrid*, TwwMemoDialog*> OnMemoOpen;
  TEvent<TwwDBGrid*, bool /*cancelled*/> OnMemoClose;
  TEvent<TObject*, TWinControl*> OnCreateDateTimePicker;

  std::string GetCellDisplayText(int data_col) override;
  void GetFieldControlType(const std::string& field_name, std::string& kind, std::string& parameters) const override;
  void LayoutChanged() override;
  void Loaded() override;
  void BeforeDestruction() override;

 protected:
  void CreateWnd() override;
  void CacheRowSelection() override { selection_.NoteRows(); }
  void DataLinkActiveChanged(bool active) override;
  void DataChanged() override;
  void Scroll(int distance) override;
  using TwwCustomDBGrid::Scroll;
  void UpdateColumnWidths() override;
  void SelectedChanged() override;
  int FixedDataCols() const override { return user_fixed_cols_; }
  bool UsesCellControl(int col, int row) const override;
  void HideCustomControl() override;
  void ShowCustomControl() override;
  bool CustomControlVisible() const override { return cell_control_.Visible(); }
  bool DrawControlInCell(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, const std::string& text) override;
  void DoColEnter() override;
  void DoColExit() override;
  void TopLeftChanged() override;
  void Enter() override;
  void Exit() override;
  void KeyAction(int key, TShiftState shift) override;
  void CharAction(char character) override;
  void DblClick() override;

  virtual TWinControl* CreateDateTimePicker();  // null: the program has none

 private:
  using TStoredColumn = std::vector<std::string>;  // by TSelectedPart

  void InitLayout();
  void SyncSelectedFromFields();
  TWinControl* GetCellControl(int data_col);
  bool IsPickerCell(int data_col) const;
  bool CellControlsActive();
  void AttachCellControls();
  void AssignCellControls();
  void PrepareControl(TWinControl& control, const std::string& field_name);
  void LockControl(TWinControl& control, bool lock);
  bool FocusCellControl();
  bool ToggleCheckBoxCell(int data_col);
  void OpenRichText(int data_col);
  void CellClicked(TPoint cell, TMouseButton button, TShiftState shift, TPoint at, bool moved) override;
  void ShowMemoOf(int data_col);
  void SelectByClick(int data_col, TMouseButton button, TShiftState shift) override;
  void ToggleSelection();
  bool MaySelect(bool selecting);
  void NoteFieldLayout();
  std::vector<TStoredColumn> ColumnsToStore();

  TwwSelectedRecords selection_{*DataLink()};
  TwwIniAttributes ini_{*this};
  std::vector<TStoredColumn> field_layout_;  // to be stored
  TwwControlOverCell cell_control_{*this};
  TRef<TWinControl> picker_;
  std::vector<TRef<TWinControl>> locked_controls_;  // read-only only because of the column they stand over
  TwwExportOptions export_options_{*this};
  TwwMemoAttributes memo_attributes_{mSizeable, mWordWrap};
  int user_fixed_cols_ = 0;
  bool load_all_rtf_ = false, disable_themes_ = false;
  bool opening_ = false;     // the fields are only getting what Selected says, and do not change it
  bool exiting_ = false;     // the user leaves the grid, and with it the control over the cell
  bool shown_once_ = false;  // the stored layout was read
};

// The button in the corner of a grid with indicators.
class TwwIButton : public TSpeedButton {
  CLASS_OF(TwwIButton, TSpeedButton)
 public:
  using TSpeedButton::TSpeedButton;
  void SetParent(TWinControl* parent) override;
  void SetBounds(int left, int top, int width, int height) override;
};
