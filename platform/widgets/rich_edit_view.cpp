// The rich-edit window's looks: places, scrolling and painting.
#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf.h"
#include "platform/graphics/style.h"
#include "platform/widgets/rich_edit_state.h"

namespace {

constexpr int ScrollStep = 16;  // pixels

}  // namespace

// --- Lines and places ---------------------------------------------------------------------------------------

int TCustomRichEdit::LineCount() const { return state_->Layout.LineCount(); }
int TCustomRichEdit::LineStart(int line) const { return state_->Layout.LineStart(line); }
int TCustomRichEdit::LineLength(int line) const { return state_->Layout.LineEnd(line) - LineStart(line); }
int TCustomRichEdit::LineFromChar(int position) const { return state_->Layout.LineFromChar(position); }
int TCustomRichEdit::FirstVisibleChar() const { return LineStart(state_->Layout.LineAt(-TextOrigin().Y)); }
TRect TCustomRichEdit::CharRect(int position) const { return state_->Layout.CharRect(position).Moved(TextOrigin()); }

int TCustomRichEdit::CharAt(TPoint point) const {
  point = point - TextOrigin();
  if (point.Y >= state_->Layout.LineTop(LineCount())) return TextLength();  // below the text one writes on
  return state_->Layout.PositionAt(state_->Layout.LineAt(point.Y), point.X);
}

TPoint TCustomRichEdit::TextOrigin() const {
  return margins_.TopLeft() - TPoint{HorzScrollBar().Position, VertScrollBar().Position};
}

TRect TCustomRichEdit::TextRect() const {
  return {margins_.Left, margins_.Top, ClientWidth() - margins_.Right, ClientHeight() - margins_.Bottom};
}

int TCustomRichEdit::CaretLine() const {
  const int line = LineFromChar(caret_);
  return state_->AtLineEnd && line > 0 && state_->Layout.LineEnd(line - 1) == caret_ ? line - 1 : line;
}

TRect TCustomRichEdit::CaretRect() const { return state_->Layout.CaretRect(caret_, CaretLine()).Moved(TextOrigin()); }

std::optional<TCustomRichEdit::TLink> TCustomRichEdit::LinkAt(TPoint point) const {
  const TRichDocument& document = Document();
  const int at = state_->Layout.CharAt(point - TextOrigin());
  if (at < 0) return std::nullopt;
  auto text_of = [&](TTextRange range) { return WideToUtf8(WideText().substr(range.Start, range.Length)); };
  const int paragraph = document.ParagraphAt(at);
  if (const TCharFormat& format = document.RunAt(at).Format; format.Attributes.Has(caLink)) {
    TTextRange range{document.ParagraphRange(paragraph).Start, 0};
    for (const TTextRun& run : document.Paragraph(paragraph).Runs) {
      const int size = static_cast<int>(run.Text.size());
      if (EqualParts(format, run.Format).Has(fpLink))
        range.Length += size;
      else if (range.End() <= at)
        range = {range.End() + size, 0};
      else
        break;
    }
    return TLink{range, format.Link.empty() ? text_of(range) : format.Link};
  }
  if (!detect_addresses_) return std::nullopt;
  for (TTextRange address : document.Addresses(paragraph))
    if (address.Contains(at)) return TLink{address, text_of(address)};
  return std::nullopt;
}

TCursor TCustomRichEdit::CursorAt(TPoint point) const {
  const bool clickable = detect_addresses_ && ClientRect().Contains(point) && !state_->Selecting;
  return clickable && LinkAt(point) ? crHandPoint : inherited::CursorAt(point);
}

// --- Properties ---------------------------------------------------------------------------------------------

void TCustomRichEdit::SetWordWrap(bool value) {
  state_->Layout.SetWordWrap(word_wrap_ = value);
  Arrange();
  Invalidate();
}

void TCustomRichEdit::SetMargins(int left, int top, int right, int bottom) {
  const TRect margins{left, top, right, bottom};
  if (std::exchange(margins_, margins) != margins) Arrange(), Invalidate();
}

void TCustomRichEdit::SetWrapWidth(int width) {
  if (std::exchange(wrap_width_, width) != width) Arrange(), Invalidate();
}

void TCustomRichEdit::SetHideSelection(bool value) { hide_selection_ = value, Invalidate(); }
void TCustomRichEdit::SetHideScrollBars(bool value) { hide_scroll_bars_ = value, Arrange(); }
void TCustomRichEdit::SetAutoURLDetect(bool value) { detect_addresses_ = value, Invalidate(); }

// --- Scrolling ----------------------------------------------------------------------------------------------

// A bar that comes or goes changes the width, and that may bring or take a bar.
void TCustomRichEdit::Arrange() {
  TState& state = *state_;
  state.ArrangeAgain = true;
  if (std::exchange(state.Arranging, true)) return;
  for (int round = 0; round < 3 && std::exchange(state.ArrangeAgain, false); ++round) FitLayout();
  state.Arranging = false;
}

void TCustomRichEdit::FitLayout() {
  TRichLayout& layout = state_->Layout;
  int top = VertScrollBar().Position;
  // Behind a full line the caret needs one pixel.
  if (const int width = wrap_width_ > 0 ? wrap_width_ : std::max(TextRect().Width() - 1, 1); width != layout.Width()) {
    const int first = top > 0 ? FirstVisibleChar() : 0;  // stays in view
    layout.SetWidth(width);
    if (first > 0) top = margins_.Top + layout.LineTop(layout.LineFromChar(first));
    Invalidate();
  }
  int right = layout.Width();
  if (!word_wrap_) right = std::max({right, layout.WidestLine(), layout.CaretRect(caret_, CaretLine()).Left});
  const bool wraps_to_window = word_wrap_ && wrap_width_ <= 0;
  SetVertScrollBar({margins_.Top + layout.Height() + margins_.Bottom - 1, ClientHeight(), top, !hide_scroll_bars_});
  if (state_->ArrangeAgain) return;
  SetHorzScrollBar({wraps_to_window ? 0 : margins_.Left + right + margins_.Right, std::max(ClientWidth(), 1),
                    HorzScrollBar().Position, !hide_scroll_bars_ && !wraps_to_window});
}

void TCustomRichEdit::RequestSize() {
  const int height = margins_.Top + state_->Layout.Height() + margins_.Bottom;
  if (std::exchange(state_->ReportedHeight, height) == height) return;
  OnResizeRequest(this, TRect::Of(Left(), Top(), Width(), Height() - ClientHeight() + height));
}

void TCustomRichEdit::Resize() {
  const TBusy busy(this);
  Arrange();
  inherited::Resize();
  if (!state_->Arranging && !Is(csDestroying)) RequestSize();
}

void TCustomRichEdit::ScrollTo(TPoint offset) {
  TScrollRange across = HorzScrollBar(), down = VertScrollBar();
  across.Position = offset.X, down.Position = offset.Y;
  SetHorzScrollBar(across);
  SetVertScrollBar(down);
}

void TCustomRichEdit::ScrollToCaret() {
  const TRect caret = CaretRect(), room = TextRect();
  TPoint offset{HorzScrollBar().Position, VertScrollBar().Position};
  if (caret.Right > room.Right) offset.X += caret.Right - room.Right + room.Width() / 4;
  if (caret.Left < room.Left) offset.X -= room.Left - caret.Left + room.Width() / 4;
  // A line that is higher than the window shows its foot.
  if (caret.Bottom > ClientHeight() || caret.Height() > room.Height())
    offset.Y += caret.Bottom - std::max(room.Bottom, std::min(caret.Height(), ClientHeight()));
  else if (caret.Top < 0)  // with all that is above the first line
    offset.Y = CaretLine() == 0 && offset.Y + caret.Bottom <= ClientHeight() ? 0 : offset.Y - room.Top + caret.Top;
  ScrollTo(room.Empty() ? TPoint{} : offset);
}

void TCustomRichEdit::Scroll(bool vertical, TScrollCode code, int position) {
  const TScrollRange& bar = vertical ? VertScrollBar() : HorzScrollBar();
  const int page = std::max(bar.Page - ScrollStep, ScrollStep);
  switch (code) {
    case scLineUp: position = bar.Position - ScrollStep; break;
    case scLineDown: position = bar.Position + ScrollStep; break;
    case scPageUp: position = bar.Position - page; break;
    case scPageDown: position = bar.Position + page; break;
    case scTop: position = 0; break;
    case scBottom: position = bar.Max; break;
    default: break;
  }
  ScrollTo(vertical ? TPoint{HorzScrollBar().Position, position} : TPoint{position, VertScrollBar().Position});
}

// The wheel scrolls without a bar too: what does not fit can still be read.
bool TCustomRichEdit::MouseWheel(TShiftState shift, int notches, TPoint screen) {
  if (inherited::MouseWheel(shift, notches, screen)) return true;
  if (VertScrollBar().Max < VertScrollBar().Page) return false;
  ScrollTo({HorzScrollBar().Position, VertScrollBar().Position - 3 * ScrollStep * notches});
  return true;
}

// --- Painting -----------------------------------------------------------------------------------------------

void TCustomRichEdit::PaintBorder(TCanvas& canvas) {
  const TRect rect{0, 0, Width(), Height()};
  const TLooks looks = !Enabled() ? TLooks{lkDisabled} : Focused() ? TLooks{lkFocused} : TLooks{};
  canvas.FrameRect(rect, Color(), BorderWidth());
  Ctl3D() ? DrawFieldFrame(canvas, rect, looks) : canvas.FrameRect(rect, FrameColor());
}

void TCustomRichEdit::PaintBackground(TCanvas& canvas) { canvas.FillRect(ClientRect(), Color()); }

void TCustomRichEdit::Paint(TCanvas& canvas) {
  const TRichLayout& layout = state_->Layout;
  if (const TPaintCopy* copy = PaintingCopy()) {
    if (!copy->Text) return layout.Draw(canvas, margins_.TopLeft(), 0, layout.LineCount());
    TRichLayout other(ReadRtf(*copy->Text, nullptr, CharFormatOf(canvas.Font)), layout.Width());
    other.SetWordWrap(word_wrap_);
    return other.Draw(canvas, margins_.TopLeft(), 0, other.LineCount());
  }
  const std::vector<TTextRange> links = VisibleAddresses();
  const TTextRange selection = Focused() || !hide_selection_ ? Selection() : TTextRange{};
  layout.Draw(canvas, TextOrigin(), 0, layout.LineCount(), {selection, links});
  if (Focused()) PaintCaret(canvas);
}

std::vector<TTextRange> TCustomRichEdit::VisibleAddresses() const {
  std::vector<TTextRange> all;
  if (!detect_addresses_) return all;
  const int first = FirstVisibleChar(), end = LineStart(state_->Layout.LineAt(ClientHeight() - TextOrigin().Y) + 1);
  for (int i = Document().ParagraphAt(first); i <= Document().ParagraphAt(end); ++i)
    for (TTextRange address : Document().Addresses(i))
      if (address.End() > first && address.Start < end) all.push_back(address);
  return all;
}

void TCustomRichEdit::PaintCaret(TCanvas& canvas) {
  TRect caret = CaretRect();
  if (const std::u16string& unfinished = state_->Unfinished; !unfinished.empty()) {
    canvas.Font = FontOf(TypingFormat());
    const TFontMetrics metrics = FontMetrics(canvas.Font);
    const int width = ShapedWidth(canvas.Font, unfinished) / 64 + 1;
    const int left = std::max(std::min(caret.Left, ClientWidth() - width - 1), 0);
    const TRect box{left, caret.Bottom - metrics.Height, left + width, caret.Bottom};
    canvas.FillRect(box, Color());
    DrawShaped(canvas, left, box.Top + metrics.Ascent, unfinished);
    canvas.FillRect({left, box.Bottom - 1, box.Right, box.Bottom}, canvas.Font.Color());
    caret = caret.Moved(box.Right - caret.Left, 0);
  }
  if (state_->CaretOn && !SelLength()) canvas.FillRect(caret, clWindowText);
}

void TCustomRichEdit::RestartBlink() {
  state_->CaretOn = true;
  state_->Blink.SetEnabled(true);
  state_->Blink.Restart();
}

void TCustomRichEdit::FocusGained() {
  RestartBlink();
  Invalidate();
}

void TCustomRichEdit::FocusLost() {
  state_->Blink.SetEnabled(false);
  state_->Unfinished.clear();
  state_->Typing = tyNone;
  Invalidate();
}
