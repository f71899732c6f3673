/*
 * Shows the full text of the grid cell under the mouse when it does not fit. Track follows one
 * cell at a time and measures its text; Show lets DoCreateHintWindow adjust the window or take
 * over, then places it and starts a timer. Tick ends the hint when the mouse leaves the cell or
 * time is up. Meanwhile the window hands mouse messages to the grid beneath.
 */
#include "controls/grid/cell_hint.h"

#include "controls/services/painting_routines.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

namespace {

constexpr int HintInterval = 250, LeastHintTicks = 16;

}  // namespace

void TwwCustomDBGrid::TCellHint::Hide() { tracked_ = nullptr; }

// A text that does not fit shows in full over its cell.
void TwwCustomDBGrid::TCellHint::Track(TPoint cell) {
  // A cell stays tracked after its hint has timed out, so the hint does not return until another
  // cell was visited.
  if (tracked_ && tracked_->Cell == cell) return;
  Hide();
  const int record = grid_.RecordAt(cell.Y), data_col = cell.X - grid_.IndicatorOffset();
  if (!grid_.Options().Has(dgShowCellHint) || grid_.Is(csDestroying) || record < 0 ||
      record >= grid_.link_.RecordCount() || !grid_.Fields(data_col))
    return;
  // Noted before the remaining checks, so a cell that needs no hint is not measured again at each
  // mouse move.
  tracked_ = std::make_unique<TTracked>();
  tracked_->Cell = cell;
  const bool edited = (grid_.InplaceEditor() && grid_.InplaceEditor()->Visible()) || grid_.CustomControlVisible();
  if (edited && cell == TPoint{grid_.Col(), grid_.Row()}) return;
  if (dynamic_cast<TBlobField*>(grid_.Fields(data_col)) && !grid_.IsMemoCell(data_col)) return;

  // The calls below can rearrange the grid or reopen its data. Both guards are taken first and
  // asked afterwards.
  const TUndisturbed still(&grid_, grid_.Rearrangements()), same_records(&grid_, grid_.openings_);
  const int active = grid_.link_.ActiveRecord();
  std::string text;
  TFont font = grid_.Font();
  TBrush brush{clInfoBk};
  TAlignment alignment;
  {
    // Field values come from the active record, so the hovered one is made active for this block
    // only.
    const TActiveRow reading(grid_.link_, record);
    text = grid_.ShownText(data_col);
    alignment = grid_.ShownAlignment(data_col);
    grid_.DoCalcCellColors(grid_.Fields(data_col), {}, false, font, brush);
  }
  // After reopening with fewer records the old row may not exist: row 7 of now 5 becomes row 0.
  if (!same_records && grid_.link_.Active() && active >= grid_.link_.RecordCount()) grid_.link_.SetActiveRecord(0);
  if (!still) return grid_.Is(csDestroying) ? void() : grid_.SyncCurrentRow();
  const TRect rect = grid_.GetCellRectFull(cell.X, cell.Y);
  TTextFlags flags{tfNoPrefix, tfExpandTabs};
  if (grid_.Options().Has(dgWordWrap)) flags += {tfWordBreak};
  const TSize needed = CalcText(font, text, rect.Width() - 4, flags);
  if (!text.empty() && tracked_ && (needed.Height > rect.Height() || needed.Width > rect.Width() - 4))
    Show(text, font, grid_.SideOf(alignment));
}

void TwwCustomDBGrid::TCellHint::Show(const std::string& text, const TFont& font, TAlignment alignment) {
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  const TRect rect = grid_.Mirrored(grid_.GetCellRectFull(tracked_->Cell.X, tracked_->Cell.Y));
  tracked_->Window.reset(new TwwGridHintWindow(nullptr));
  TwwGridHintWindow& window = *tracked_->Window;
  const TUndisturbed wanted(&window);
  window.Font() = font;
  window.Font().SetColor(clInfoText);
  window.Field = grid_.Fields(tracked_->Cell.X - grid_.IndicatorOffset());
  window.Alignment = alignment;
  window.Grid = &grid_;
  bool standard = true;
  int most_width = Screen().Width(), most_height = rect.Height() - 2;
  grid_.DoCreateHintWindow(&window, window.Field, rect, window.WordWrap, most_width, most_height, standard);
  // With standard cleared, the window is left to the handler: no placing, no timer.
  if (!standard || !still || !wanted) return;
  TTextFlags flags{tfNoPrefix, tfExpandTabs};
  if (window.WordWrap) flags += {tfWordBreak};
  most_width = std::max(most_width, rect.Width() - 4);
  const TSize size = CalcText(window.Font(), text, most_width, flags);
  const int width = std::min(size.Width, most_width) + 8;
  // A text of 180 by 16 over a cell of 100 by 20 gives 188 by 22, so the hint overlaps the cell by
  // one pixel above and below.
  const int height = std::max(std::min(size.Height, most_height), rect.Height() - 2) + 4;
  const TPoint corner =
      grid_.ClientToScreen({window.Alignment == taLeftJustify ? rect.Left : rect.Right - width, rect.Top - 1});
  window.ActivateHint(TRect::Of(corner.X, corner.Y, width, height), text);
  if (!wanted) return;
  tracked_->Timer->SetInterval(HintInterval);
  tracked_->Timer->OnTimer = [this](TObject*) { Tick(); };
  tracked_->Timer->Restart();
}

bool TwwCustomDBGrid::TCellHint::MouseOnCell() const {
  return tracked_ && tracked_->Window &&
         grid_.CellRect(tracked_->Cell.X, tracked_->Cell.Y).Contains(grid_.ScreenToClient(CursorPos()));
}

void TwwCustomDBGrid::TCellHint::Tick() {
  if (!MouseOnCell()) return Hide();
  // A pause of 2500 ms makes 10 ticks, raised to 16, so the 17th hides the hint; 5000 ms makes 20.
  if (++tracked_->Ticks <= std::max(Application().HintHidePause / HintInterval, LeastHintTicks)) return;
  tracked_->Timer->SetEnabled(false);  // no other hint until the mouse has been elsewhere
  tracked_->Window->HideHint();
}

void TwwGridHintWindow::WndProc(TMessage& message) {
  const bool mouse = message.Kind == TMessage::MouseDown || message.Kind == TMessage::MouseMove ||
                     message.Kind == TMessage::MouseUp || message.Kind == TMessage::MouseWheel;
  if (!mouse || !Grid) return inherited::WndProc(message);
  const TPoint at = Grid->ScreenToClient(CursorPos());
  message.X = at.X;
  message.Y = at.Y;
  // The grid may hide the hint here and so destroy this window; nothing of it may be used
  // afterwards.
  Grid->Perform(message);
}

void TwwGridHintWindow::Paint(TCanvas& canvas) {
  const TRect all = ClientRect();
  canvas.FillRect(all, Color());
  canvas.FrameRect(all, clWindowFrame);
  DrawAlignedText(canvas, {2, 0, all.Right - 2, all.Bottom}, 2, 2, Caption(), Alignment,
                  WordWrap ? TCellTextOptions{ctTransparent, ctWordWrap} : TCellTextOptions{ctTransparent});
}
