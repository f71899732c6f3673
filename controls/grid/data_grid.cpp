/*
 * Builds the grid and applies its settings: it registers the published properties, creates the
 * vertical bar, and reacts to options, fonts, images and components that go away. Drawing, hint
 * and pressed title are handed to helper objects made in the constructor. A setter typically
 * compares the values, settles what is being typed, stores the new one and then lays the grid out
 * or repaints it. The bar and the client area are computed from the same inherited rectangle and
 * have to stay in step.
 */
#include "controls/grid/data_grid.h"

#include "controls/grid/cell_hint.h"
#include "controls/grid/grid_notices.h"
#include "controls/grid/grid_painter.h"
#include "controls/grid/grid_proportions.h"
#include "controls/grid/pressed_title.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

namespace {

// Serves both the constructor and the published Options below, so the two cannot drift apart.
constexpr TwwDBGridOptions StandardOptions{dgEditing,  dgTitles, dgIndicator,     dgColumnResize, dgColLines,
                                           dgRowLines, dgTabs,   dgConfirmDelete, dgCancelOnExit, dgWordWrap};

}  // namespace

PUBLISHED(TwwGridLineColors) {
  PROPERTY(DataColor, clSilver);
  PROPERTY(HighlightColor, clBtnHighlight);
  PROPERTY(ShadowColor, clBtnShadow);
  PROPERTY(FixedColor, clBlack);
}

PUBLISHED(TwwDittoAttributes) {
  PROPERTY(DittoDirection, wwDittoPrior);
  PROPERTY(ShortCutDittoField, scNone);
  PROPERTY(ShortCutDittoRecord, scNone);
  PROPERTY(Options, 0);
}

PUBLISHED(TwwGridHintWindow) {}
PUBLISHED(TwwIButton) {}

// ScrollBars and ParentColor repeat what the constructor sets; change them in both places.
PUBLISHED(TwwCustomDBGrid) {
  PROPERTY(TabStop, true);
  PROPERTY(ScrollBars, ssHorizontal);
  PROPERTY(ParentColor, false);
  OBJECT(ControlType);
  OBJECT(PictureMasks);
  PROPERTY(ControlInfoInDataset, true);
  PROPERTY(PictureMaskFromDataSet, true);
}

PUBLISHED(TwwDBGrid) {
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  OBJECT(Selected);
  PROPERTY(UseTFields, true);
  PROPERTY(Options, StandardOptions.Bits());
  PROPERTY(KeyOptions, TwwDBGridKeyOptions{dgAllowDelete, dgAllowInsert}.Bits());
  PROPERTY(EditControlOptions, TwwEditControlOptions{ecoSearchOwnerForm}.Bits());
  PROPERTY(MemoAttributes, TwwMemoAttributes{mSizeable, mWordWrap}.Bits());
  PROPERTY(LoadAllRTF, false);
  PROPERTY(FixedCols, 0);
  PROPERTY(ReadOnly, false);
  PROPERTY(EditCalculated, false);
  PROPERTY(DefaultDrawing, true);
  PROPERTY(ShowHorzScrollBar, true);
  PROPERTY(ShowVertScrollBar, true);
  OBJECT(TitleFont);
  PROPERTY(TitleColor, clBtnFace);
  PROPERTY(TitleAlignment, taLeftJustify);
  PROPERTY(TitleLines, 1);
  PROPERTY(TitleButtons, false);
  PROPERTY(RowHeightPercent, 100);
  PROPERTY(LineStyle, glsDynamic);
  OBJECT(LineColors);
  PROPERTY(HideAllLines, false);
  PROPERTY(PadColumnStyle, pcsPadHeaderAndData);
  OBJECT(PaintOptions);
  PROPERTY(GroupFieldName, "");
  UNSTORED(IndicatorColor);
  PROPERTY(IndicatorIconColor, clBlack);
  UNSTORED(IndicatorButton);
  PROPERTY(ImageList, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(TitleImageList, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(FooterColor, clBtnFace);
  PROPERTY(FooterCellColor, clBtnFace);
  PROPERTY(FooterHeight, 0);
  PROPERTY(DragVertOffset, 15);
  OBJECT(DittoAttributes);
  PROPERTY(MultiSelectOptions, 0);
  OBJECT(IniAttributes);
  PROPERTY(DisableThemes, false);
  PROPERTY(DisableThemesInTitle, false);
  OBJECT(ExportOptions);
  EVENT(OnColEnter);
  EVENT(OnColExit);
  EVENT(OnRowChanged);
  EVENT(OnCellChanged);
  EVENT(OnTopRowChanged);
  EVENT(OnUpdateFooter);
  EVENT(OnBeforePaint);
  EVENT(OnLeftColChanged);
  EVENT(OnDrawDataCell);
  EVENT(OnCalcCellColors);
  EVENT(OnCalcTitleAttributes);
  EVENT(OnDrawTitleCell);
  EVENT(OnDrawGroupHeaderCell);
  EVENT(OnCalcTitleImage);
  EVENT(OnTitleButtonClick);
  EVENT(OnCheckValue);
  EVENT(OnColumnMoved);
  EVENT(OnColWidthChanged);
  EVENT(OnDrawFooterCell);
  EVENT(OnFieldChanged);
  EVENT(OnCreateHintWindow);
  EVENT(OnURLOpen);
  EVENT(OnBeforeDrawCell);
  EVENT(OnAfterDrawCell);
  EVENT(OnDitto);
  EVENT(OnMemoOpen);
  EVENT(OnMemoClose);
  EVENT(OnCreateDateTimePicker);
  EVENT(OnMultiSelectRecord);
  EVENT(OnMultiSelectAllRecords);
  EVENT(OnExportField);
  EVENT(OnExportSYLKFormat);
}

// --- The vertical scroll bar -------------------------------------------------------------------------------

// Stands beside the rows only, between titles and footer; so it is a control of its own with nothing but a bar.
class TwwGridBar : public TScrollingWinControl {
  CLASS_OF(TwwGridBar, TScrollingWinControl)
 public:
  // The bar knows its grid just as its owner and through `scroll`, which receives each movement.
  TwwGridBar(TComponent* grid, std::function<void(TScrollCode, int)> scroll)
      : TScrollingWinControl(grid), scroll_(std::move(scroll)) {
    SetScrollBars(ssVertical);
    SetVertScrollBar({0, 1, 0, true});
  }
  TRole Role() const override { return rlNone; }

 protected:
  // The flag for the direction is dropped, since there is just a vertical bar here; the grid's
  // callback passes true for it.
  void Scroll(bool, TScrollCode code, int position) override { scroll_(code, position); }
  bool MouseWheel(TShiftState, int, TPoint) override { return false; }  // the grid's

 private:
  std::function<void(TScrollCode, int)> scroll_;
};
PUBLISHED(TwwGridBar) {}

void TwwCustomDBGrid::PlaceBar() {
  // The constructor makes the bar near its end, so calls that come before that find none.
  if (!bar_) return;
  // The inherited rectangle is needed, because the grid's own ClientRect has already given up the
  // strip in which the bar stands.
  const TRect area = inherited::ClientRect();
  // The line under the titles counts as one pixel: a title row of 20 with a fixed line puts the
  // bar at 21, and without titles it starts at 0.
  const int top = TitleOffset() ? RowHeight(0) + HasFixedRowLines() : 0;
  // Keeps the height from going negative in a low grid: with a bottom of 40, a footer of 30 and a
  // top of 21, the bar gets height 0.
  const int bottom = std::max(area.Bottom - GetFooterBandHeight(), top);
  const TRect place = Mirrored(TRect{area.Right - TMetrics::ScrollBar, top, area.Right, bottom});
  bar_->SetVisible(show_vert_bar_);
  bar_->SetBounds(place.Left, place.Top, place.Width(), place.Height());
}

TRect TwwCustomDBGrid::ClientRect() const {
  TRect area = inherited::ClientRect();
  // Must take away the same strip that PlaceBar gives to the bar. Both reckon from the right edge
  // and mirror at the end, so they also agree when the grid runs from right to left.
  if (bar_ && show_vert_bar_) area.Right = std::max(area.Right - TMetrics::ScrollBar, 0);
  area.Bottom = std::max(area.Bottom - GetFooterBandHeight(), 0);
  return Mirrored(area);
}

// --- Beginning and end -------------------------------------------------------------------------------------

TwwCustomDBGrid::TwwCustomDBGrid(TComponent* owner)
    : TCustomGrid(owner),
      painter_(new TPainter(*this)),
      pressed_title_(new TPressedTitle(*this)),
      hint_(new TCellHint(*this)),
      notices_(new TNotices(*this)),
      proportions_(new TProportions(*this)) {
  // Copied before OnChange is attached. TitleFontChanged would otherwise take this for a title
  // font of the user's own.
  title_font_ = Font();
  title_font_.OnChange = {this, &TwwCustomDBGrid::TitleFontChanged};
  selected_.OnChange = {this, &TwwCustomDBGrid::SelectedEdited};
  control_type_.OnChange = [this](TObject*) { LayoutChanged(); };
  // The base class is kept from drawing cells itself, as DrawCell goes to the painter. The grid's
  // own DefaultDrawing is kept apart, in default_drawing_.
  TCustomGrid::DefaultDrawing = false;
  SetScrollBars(ssHorizontal);
  SetRowCount(2);
  SetColCount(2);
  SetOptions(StandardOptions);
  SetParentColor(false);
  // The grid is owner as well as parent of the bar. The callback's true stands for the vertical
  // direction.
  bar_ = new TwwGridBar(this, [this](TScrollCode code, int position) { Scroll(true, code, position); });
  bar_->SetParent(this);
  PlaceBar();
}

// Stands here and not in the header because destroying the helpers needs their full classes, which
// the headers included above define.
TwwCustomDBGrid::~TwwCustomDBGrid() = default;

// The hint and the pressed title are ended while the grid is still whole, before the inherited
// part starts to take it down.
void TwwCustomDBGrid::BeforeDestruction() {
  HideCellHint();
  pressed_title_->Cancel();
  inherited::BeforeDestruction();
}

void TwwCustomDBGrid::Loaded() {
  inherited::Loaded();
  // Settings arrive one after another while a form loads; this lays the grid out once they are all
  // there.
  LayoutChanged();
}

void TwwCustomDBGrid::CreateWnd() {
  const TUndisturbed still(this);
  inherited::CreateWnd();
  LayoutChanged();
  UpdateScrollBar();
  if (still) CheckRecordChanged();
}

void TwwCustomDBGrid::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation != opRemove) return;
  // These components belong to others, so pointers to them must go when they do. The tests are
  // separate, not alternatives, because one image list may serve both cells and titles.
  if (component == DataSource()) SetDataSource(nullptr);
  if (component == indicator_button_) indicator_button_ = nullptr;
  if (component == image_list_) SetImageList(nullptr);
  if (component == title_image_list_) SetTitleImageList(nullptr);
}

// --- Handed on ---------------------------------------------------------------------------------------------

void TwwCustomDBGrid::Paint(TCanvas& canvas) { painter_->Paint(canvas); }
TCanvas* TwwCustomDBGrid::GetDrawCanvas() const { return painter_->Canvas(); }
void TwwCustomDBGrid::HideCellHint() { hint_->Hide(); }

void TwwCustomDBGrid::DrawCell(TCanvas& canvas, int col, int row, const TRect& rect, TGridDrawState state) {
  painter_->DrawCell(canvas, col, row, rect, state);
}

void TwwCustomDBGrid::DrawDataCell(TCanvas& canvas, TwwCustomDrawGridCellInfo& cell) {
  painter_->DrawDataCell(canvas, cell);
}

// --- Settings ----------------------------------------------------------------------------------------------

void TwwCustomDBGrid::SetDataSource(TDataSource* source) {
  if (source == DataSource()) return;
  const TBusy busy(this);
  // Has Notification called when the source is destroyed, which then sets it to null here.
  if (source) source->FreeNotification(this);
  link_.SetDataSource(source);
  // Passes on the link's state directly, so the grid takes up the new source even when it is just
  // as active or inactive as the old one.
  DataLinkActiveChanged(link_.Active());
}

void TwwCustomDBGrid::SetImages(TImageList*& member, TImageList* list) {
  if (member == list) return;
  // Must run before the assignment, as it takes the old list from `member` along with the new one.
  WatchInstead(member, list, this, [this](TObject*) { Invalidate(); });
  member = list;
  Invalidate();
}

void TwwCustomDBGrid::SetOptions(TwwDBGridOptions options) {
  if (options == options_) return;
  // The options that differ, whether added or removed: going from dgTitles and dgTabs to dgTitles
  // and dgEditing gives dgTabs and dgEditing.
  const TwwDBGridOptions changed = (options - options_) + (options_ - options);
  const TBusy busy(this);
  // What is being typed is dealt with while the old options still hold.
  WriteTyped();
  CloseExpandButtons();
  options_ = options;
  if (changed.Has(dgIndicator) || changed.Has(dgProportionalColResize)) ForgetProportions();

  // The base options are built anew from an empty set, so an option switched off leaves nothing
  // behind.
  TGridOptions base;
  if (options.Has(dgColLines)) base += {goFixedVertLine, goVertLine};
  if (options.Has(dgRowLines)) base += {goHorzLine};
  // Lines between fixed rows depend on this option alone and stay when dgRowLines is off.
  if (!options.Has(dgRowLinesDisableFixed)) base += {goFixedHorzLine};
  if (options.Has(dgColumnResize)) base += {goColSizing};
  if (options.Has(dgRowResize)) base += {goRowSizing};
  if (options.Has(dgRowSelect)) base += {goRowSelect};
  // Selecting whole rows rules out editing, so dgRowSelect wins over dgEditing.
  if (options.Has(dgEditing) && !options.Has(dgRowSelect)) base += {goEditing};
  if (options.Has(dgAlwaysShowEditor)) base += {goAlwaysShowEditor};
  TCustomGrid::SetOptions(base);

  // These options change behaviour but not the layout. Switching dgTabs alone leaves an empty set
  // and ends here; together with dgTitles, dgTitles remains and the grid is laid out again.
  if ((changed - TwwDBGridOptions{dgTabs, dgConfirmDelete, dgCancelOnExit, dgTabExitsOnLastCol, dgShowCellHint,
                                  dgDblClickColSizing})
          .Empty())
    return;
  LayoutChanged();
  Invalidate();
}

void TwwCustomDBGrid::SetEditControlOptions(TwwEditControlOptions options) {
  if (options == control_options_) return;
  const TBusy busy(this);
  // Text is written and the control hidden before the options change, since they govern how such
  // controls are found.
  WriteTyped();
  HideCustomControl();
  control_options_ = options;
  LayoutChanged();
}

void TwwCustomDBGrid::SetUseTFields(bool value) {
  // Tested here so that setting the same value again does not lose the proportions.
  if (value != use_fields_) ForgetProportions();
  Relayout(use_fields_, value);
}

void TwwCustomDBGrid::SetDefaultDrawing(bool value) { Repaint(default_drawing_, value); }

void TwwCustomDBGrid::SetTitleLines(int lines) {
  // Zero or a negative number is ignored, and the old number of lines stays.
  if (lines > 0) Relayout(title_lines_, lines);
}

void TwwCustomDBGrid::SetRowHeightPercent(int percent) {
  if (percent <= 0) {
    row_height_percent_ = 100;
    return;
  }
  // Remembers the height asked for, so that RestoreRowHeightPercent can return to it after
  // row_height_percent_ has been changed elsewhere. Setting 150 makes 150 the value to return to.
  least_row_height_percent_ = percent;
  Relayout(row_height_percent_, percent);
}

void TwwCustomDBGrid::RestoreRowHeightPercent() { Relayout(row_height_percent_, least_row_height_percent_); }

void TwwCustomDBGrid::SetShowHorzScrollBar(bool value) {
  // The wish is stored even when proportional columns keep the bar away.
  show_horz_bar_ = value;
  SetScrollBars(value && !UseProportionalColResize() ? ssHorizontal : ssNone);
}

void TwwCustomDBGrid::SetShowVertScrollBar(bool value) {
  if (value == show_vert_bar_) return;
  const TBusy busy(this);
  show_vert_bar_ = value;
  // The bar is shown or hidden first. ClientRect now has another width, so Resize follows, and the
  // bar's range is brought up to date last.
  PlaceBar();
  Resize();
  UpdateScrollBar();
}

void TwwCustomDBGrid::SetIndicatorButton(TwwIButton* button) {
  indicator_button_ = button;
  if (!button) return;
  button->FreeNotification(this);
  // One less than the button's width, as in TwwIButton::SetBounds: a button 12 wide gives 11.
  // Taking the button away leaves the width as it is.
  SetIndicatorWidth(button->Width() - 1);
}

void TwwCustomDBGrid::FontChanged() {
  inherited::FontChanged();
  // The title font has to follow before the layout, which then works with both fonts.
  FollowParentFont();
  LayoutChanged();
}

// ParentFont is off for the moment in which the parent's font is taken, so the fonts themselves are compared.
void TwwCustomDBGrid::FollowParentFont() {
  if (own_title_font_ || !Parent() || !(Font() == Parent()->Font())) return;
  // The handler is taken off for the assignment, because TitleFontChanged would mark the font as
  // the title's own and switch ParentFont off.
  const TNotifyEvent changed = std::exchange(title_font_.OnChange, nullptr);
  title_font_ = Font();
  title_font_.OnChange = changed;
}

void TwwCustomDBGrid::SetParentFont(bool value) {
  const TBusy busy(this);
  // Cleared before the inherited call, since a font change in there leads to FollowParentFont,
  // which does nothing for a title font of its own.
  if (value) own_title_font_ = false;
  inherited::SetParentFont(value);
  if (!value) return;
  // Called here as well, for the case that the grid already had the parent's font and no change
  // was reported.
  FollowParentFont();
  LayoutChanged();
}

void TwwCustomDBGrid::TitleFontChanged(TObject*) {
  own_title_font_ = true;
  // While a form loads, ParentFont is left as it is, so that reading a title font does not
  // override it.
  if (!Is(csLoading)) inherited::SetParentFont(false);
  LayoutChanged();
}

void TwwCustomDBGrid::EnabledChanged() {
  inherited::EnabledChanged();
  HideCellHint();
}

void TwwCustomDBGrid::VisibleChanged() {
  inherited::VisibleChanged();
  // A hint is a window of its own and would otherwise stay on the screen.
  if (!Visible()) HideCellHint();
}

// --- TwwIButton --------------------------------------------------------------------------------------------

void TwwIButton::SetParent(TWinControl* parent) {
  inherited::SetParent(parent);
  // Placing the button on a grid makes it that grid's indicator button and sets the indicator's
  // width. Another parent, or null, registers nothing.
  if (auto* grid = dynamic_cast<TwwCustomDBGrid*>(parent)) grid->SetIndicatorButton(this);
}

void TwwIButton::SetBounds(int left, int top, int width, int height) {
  // Compared before the inherited call, which overwrites the old size.
  const bool resized = width != Width() || height != Height();
  auto* grid = dynamic_cast<TwwCustomDBGrid*>(Parent());
  const bool mirrored = grid && grid->UseRightToLeftAlignment();
  // The button stays in the corner: a left or top of 10 becomes 0, while negative values are kept.
  // From right to left it sits at the far edge, so in an area 300 wide a button of 12 gets a left
  // of 288.
  inherited::SetBounds(mirrored ? grid->ClientArea().Width() - width : std::min(left, 0), std::min(top, 0), width,
                       height);
  // Moving alone does not concern the grid; a new size does, because the indicator column follows
  // the button's width.
  if (!grid || !resized) return;
  grid->SetIndicatorWidth(width - 1);
  grid->LayoutChanged();
}
