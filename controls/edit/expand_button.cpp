/*
 * Opens and closes a detail control below a record of the host grid. Toggle() fires the events and
 * changes the checked state; that change runs Click(), which calls Expand() or Collapse() for the
 * visible work. expanded_row_ is the row that has grown, or -1, while toggling_ and clicking_ keep
 * calls caused by these steps from starting another round. Handlers may close the dataset or free
 * the grid, the detail or the button midway, so the guards and references are asked again before
 * work goes on.
 */
#include "controls/edit/expand_button.h"

#include "controls/grid/data_grid.h"
#include "controls/services/component_places.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"

PUBLISHED(TwwExpandGridIndents) {
  PROPERTY(X, 0);
  PROPERTY(Y, 0);
}

PUBLISHED(TwwExpandButton) {
  PROPERTY(Grid, TValue(static_cast<TObject*>(nullptr)));
  OBJECT(GridIndents);
  PROPERTY(AutoShrink, true);
  PROPERTY(AutoHideExpand, false);
  PROPERTY(ButtonAlignment, taLeftJustify);
  PROPERTY(TextAlignment, taLeftJustify);
  PROPERTY(ShowAsButton, false);
  PROPERTY(ShowText, false);
  EVENT(OnBeforeExpand);
  EVENT(OnAfterExpand);
  EVENT(OnBeforeCollapse);
  EVENT(OnAfterCollapse);
  EVENT(OnCheckVisibleButton);
}

namespace {

constexpr int SignSize = 7;
constexpr int DetailIndent = 11;

// A plus and a minus, side by side.
TBitmap Signs() {
  TBitmap strip(2 * SignSize, SignSize);
  for (int i = 1; i < SignSize - 1; ++i) {
    strip.SetPixel(i, SignSize / 2, clBlack);
    strip.SetPixel(SignSize / 2, i, clBlack);
    strip.SetPixel(SignSize + i, SignSize / 2, clBlack);
  }
  return strip;
}

}  // namespace

void TwwExpandGridIndents::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TwwExpandGridIndents*>(&source);
  if (!other) return inherited::Assign(source);
  x_ = other->x_;
  y_ = other->y_;
}

TwwExpandButton::TwwExpandButton(TComponent* owner) : TwwDBCustomCheckBox(owner), signs_(new TImageList(this)) {
  // The size is set first, so that the strip of 14 pixels is cut into two images, plus and minus.
  signs_->SetWidth(SignSize);
  signs_->SetHeight(SignSize);
  signs_->AddMasked(Signs(), clWhite);
  BoxedImage = true;
  SetShowText(false);
}

void TwwExpandButton::SetGrid(TWinControl* detail) {
  if (detail == Grid()) return;
  // The old detail is closed while detail_ still points to it. Clearing full_height_ makes
  // ShowDetail() measure the new one when it first opens.
  SetExpanded(false);
  detail_ = detail;
  full_height_ = 0;
  if (!detail) return;
  detail->FreeNotification(this);
  detail->SetVisible(false);
  if (dynamic_cast<TwwDBGrid*>(detail)) detail->SetCtl3D(false);
}

void TwwExpandButton::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  // The row is still grown without its detail; unchecking runs Click() and Collapse(), which
  // shrinks it.
  if (!Grid() && expanded_row_ >= 0 && !Is(csDestroying)) SetChecked(false);  // the detail has gone while open
}

void TwwExpandButton::BeforeDestruction() {
  if (TwwDBGrid* host = Host(); host && !host->Is(csDestroying) && Checked()) {
    const TBusy holding(host);
    Collapse(*host);
  }
  inherited::BeforeDestruction();
}

void TwwExpandButton::WndProc(TMessage& message) {
  message.Kind == DropDownMessage ? SetExpanded(true) : inherited::WndProc(message);
}

TwwDBGrid* TwwExpandButton::Host() const { return dynamic_cast<TwwDBGrid*>(Parent()); }

// --- Looks -------------------------------------------------------------------------------------------------

TCheckBoxState TwwExpandButton::GetDisplayState() const {
  if (!PaintingCopy()) return State();
  return PaintingOpenCopy && OpenDetail() ? cbChecked : cbUnchecked;
}

std::string TwwExpandButton::GetDisplayCaption() const { return Field() ? Field()->DisplayText() : std::string(); }

TAlignment TwwExpandButton::GetAlignment() const {  // of the text, as with any check box
  return button_alignment_ == taCenter ? taCenter : button_alignment_ == taLeftJustify ? taRightJustify : taLeftJustify;
}

// A text that is too long for its room keeps its beginning.
TRect TwwExpandButton::GetTextRect() const {
  const TRect rect = inherited::GetTextRect();
  if (text_alignment_ == taLeftJustify) return rect;
  // At a width of 200 with the sign at the left, the text ends at 196. At a width of 30 the end
  // would be 26, and a text reaching further stays where it is.
  const int end = (button_alignment_ == taRightJustify ? GetCheckRect().Left : ClientWidth()) - 4;
  return rect.Moved(std::max(end - rect.Right, 0), 0);
}

// Its cell shows through, with the colour of the row.
bool TwwExpandButton::ShouldFillBackground() const { return !Checked() && (!IsInGrid(*this) || Focused()); }

bool TwwExpandButton::IsCheckHidden() const {
  const bool has_details = Field() && !Field()->IsNull() && Field()->AsString() != "0";
  // Even where the field is null or "0", the control itself keeps its sign while the detail is
  // visible, so that it can be clicked closed. The event below has the last word.
  bool show = !auto_hide_ || Is(csDesigning) || has_details || !(PaintingCopy() || (Grid() && !Grid()->Visible()));
  if (TDataSet* dataset = DataSource() ? DataSource()->DataSet() : nullptr)
    OnCheckVisibleButton(const_cast<TwwExpandButton*>(this), dataset, show);
  return !show;
}

// --- Opening and closing -----------------------------------------------------------------------------------

TWinControl* TwwExpandButton::OpenDetail() const { return Checked() && Grid() && Grid()->Visible() ? Grid() : nullptr; }

void TwwExpandButton::DataChange() {
  const bool browsing = DataSource() && (DataSource()->State() == dsBrowse || DataSource()->State() == dsInactive);
  // In browse state a change means another record or new data, so the detail closes. It stays open
  // while the record is edited, and clicking_ covers the scrolling that Expand() causes itself.
  if (browsing && !Is(csDestroying) && !clicking_ && State() != cbUnchecked) Toggle();
  Invalidate();
}

void TwwExpandButton::SetExpanded(bool expanded) {
  if (expanded != Checked()) Toggle();
}

void TwwExpandButton::Toggle() {
  if (toggling_) return;
  const TUndisturbed still(this);
  const TRef<TwwDBGrid> host = Host();
  const bool was_open = Checked();
  // The button has to stand in its cell of the current row before it opens. Each of these calls
  // may free the host, so it is asked for again.
  if (!was_open && host && Grid()) {
    if (Field()) host->SelectColumnOfField(*Field());
    if (host) host->RestoreRowHeightPercent();
    if (host) host->PlaceCellControl();
  }
  if (!still) return;
  TMeanwhile toggling(toggling_, true);
  if (was_open)
    DoBeforeCollapse();
  else
    DoBeforeExpand();
  // If a handler has already changed the state, toggling now would undo that.
  if (still && Checked() == was_open) TCustomCheckBox::Toggle();
  if (!still) return;
  // The state is read again: when Click() found no cell and unchecked the button, OnAfterCollapse
  // follows OnBeforeExpand.
  if (Checked())
    DoAfterExpand();
  else
    DoAfterCollapse();
}

void TwwExpandButton::Click() {
  // A row that is still grown lets the call through even without a detail, so that it can shrink.
  if (clicking_ || (!Grid() && expanded_row_ < 0)) return;
  const TBusy busy(this);
  TMeanwhile clicking(clicking_, true);
  if (!Is(csDestroying)) inherited::Click();
  TwwDBGrid* host = Host();
  if (!host || host->Is(csDestroying)) return;
  const TBusy holding(host);
  if (Checked() && expanded_row_ < 0) Expand(*host);
  if (expanded_row_ < 0) SetChecked(false);  // there is no cell to open it at
  // Also undoes an opening that stopped halfway, with the detail shown or the outer row grown.
  if (!Checked()) Collapse(*host);
}

bool TwwExpandButton::DetailHasButtons() const {
  return std::ranges::any_of(Grid()->Controls(), [](auto* child) { return dynamic_cast<TwwExpandButton*>(child); });
}

void TwwExpandButton::Expand(TwwDBGrid& host) {
  const auto placed = [&] {
    return Grid() && !host.Is(csDestroying) && host.IsDataSetActive() && host.GetExpandButton() == this;
  };
  host.PlaceCellControl();
  if (placed()) ShowDetail(host);
  if (placed()) GrowOuterRow(host);
  // MakeRoom() may scroll the dataset, so its answer is used only if placed() still holds
  // afterwards.
  if (const int offset = placed() ? MakeRoom(host) : 0; placed()) host.SetRecordOffset(offset);
  if (!placed()) return;
  expanded_row_ = host.Row();
  // One pixel is shared: a default height of 20 and a detail of 101 give 120.
  host.SetRowHeight(expanded_row_, host.DefaultRowHeight() + Grid()->Height() - 1);
  host.PlaceCellControl();
  if (!placed()) return;
  const int indent = DetailIndent + grid_indents_.X();
  const int left = host.UseRightToLeftAlignment() ? Left() + Width() - indent - Grid()->Width() : Left() + indent;
  Grid()->SetBounds(left, Top() + Height() + grid_indents_.Y(), Grid()->Width(), Grid()->Height());
  if (Grid() && Grid()->CanFocus()) Grid()->SetFocus();
}

// Shown first: a grid knows its rows only then.
void TwwExpandButton::ShowDetail(TwwDBGrid& host) {
  TWinControl& detail = *Grid();
  const TUndisturbed still(&detail);
  // Later openings find the height already shrunk, so the first one is kept and given back before
  // the rows are counted.
  if (full_height_ == 0) full_height_ = detail.Height();
  detail.SetAlign(alNone);
  detail.SetParent(&host);
  detail.SetVisible(true);
  auto* grid = dynamic_cast<TwwDBGrid*>(&detail);
  if (!still || !grid || !auto_shrink_) return;
  grid->SetHeight(full_height_);
  if (still) grid->UpdateRowCount();
  if (still) grid->ShrinkHeightToRows();
}

// A detail within a detail: that one has shrunk to its rows, and gets room back.
void TwwExpandButton::GrowOuterRow(TwwDBGrid& host) {
  const TRef<TwwDBGrid> outer = dynamic_cast<TwwDBGrid*>(host.Parent());
  const auto* button = outer ? dynamic_cast<TwwExpandButton*>(outer->GetExpandButton()) : nullptr;
  if (!button || !button->auto_shrink_ || button->OpenDetail() != &host) return;
  // With a full height of 160, a host of 60 and a detail of 70 make 130; a detail of 120 would
  // stop at 160.
  const int height = std::min(button->full_height_, host.Height() + Grid()->Height());
  host_height_ = host.Height();
  outer_row_height_ = outer->RowHeight(outer->Row());
  outer->SetRowHeight(outer->Row(), height + outer->DefaultRowHeight() - 1);
  host.SetHeight(height);
}

// Answers by how many rows the record has to stand higher. A detail that may still grow gets its full room at once,
// for which the dataset scrolls as far as it can.
int TwwExpandButton::MakeRoom(TwwDBGrid& host) {
  const bool grows = DetailHasButtons();
  const int step = host.DefaultRowHeight() + host.HasFixedRowLines(), row = host.GetDataRow();
  const int bottom = (host.TitleOffset() ? host.RowHeight(0) + host.HasFixedRowLines() : 0) + (row + 1) * step;
  // With a step of 20 and a title of 20, row 12 ends at 280. If the client height is 280 too, a
  // detail of 101 lacks 100 pixels, so the wanted row is 12 - 5 - 1 = 6.
  const int need = (grows ? full_height_ : Grid()->Height()) - (host.ClientHeight() - bottom) - 1;
  const int wanted_row = std::max(need < 1 ? row : row - need / step - 1, 0);
  if (grows && auto_shrink_ && host.TitleOffset()) host.ShowOnDataRow(wanted_row);
  // The part that scrolling did not cover: if the record only got to row 8, an offset of 2
  // remains.
  return std::max(host.GetDataRow() - wanted_row, 0);
}

void TwwExpandButton::Collapse(TwwDBGrid& host) {
  // Inner details close first. References are held because closing one button may free its
  // neighbours.
  if (Grid())
    for (const TRef<TControl>& child : RefsTo(Grid()->Controls()))
      if (auto* button = dynamic_cast<TwwExpandButton*>(child.Get())) button->SetExpanded(false);
  if (host.ContainsFocus() && host.CanFocus() && !host.Is(csDestroying)) {
    try {
      host.SetFocus();
    } catch (const Exception&) {
      // What was typed into the detail is refused; its dataset says so when the record is left.
    }
  }
  if (Grid()) Grid()->SetVisible(false);
  if (host.Is(csDestroying)) return;
  // expanded_row_ is -1 before the row shrinks, so a call that comes back from there finds no
  // grown row.
  host.SetRowHeight(std::exchange(expanded_row_, -1), host.DefaultRowHeight());
  host.SetRecordOffset(0);
  // Zero means that GrowOuterRow() changed nothing, so there is nothing to put back.
  if (const int height = std::exchange(host_height_, 0)) {
    if (auto* outer = dynamic_cast<TwwDBGrid*>(host.Parent())) outer->SetRowHeight(outer->Row(), outer_row_height_);
    host.SetHeight(height);
  }
  if (!Is(csDestroying) && Visible()) host.PlaceCellControl();
}
