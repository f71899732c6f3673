#include "platform/graphics/rich_layout.h"

#include <algorithm>

#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rich_lines.h"
#include "platform/graphics/rtf_picture.h"

namespace {

constexpr int LowestPlace = 1 << 29;  // no sum of heights overflows
constexpr TColor LinkColor = RGB(0x1F, 0x4E, 0x9E);

// The index of the last element that is not above `value`, leaving out the one that ends the list.
int IndexOf(const std::vector<int>& rising, int value) {
  return static_cast<int>(std::upper_bound(rising.begin() + 1, rising.end() - 1, value) - rising.begin()) - 1;
}

// A line with all that is needed to look into it. Positions are the whole text's.
struct TPlacedLine {
  const TParagraph& Paragraph;
  const TRichLine& Line;
  int Start, Top;
  std::u16string_view Text;
  std::vector<TRichCell> Cells;

  int Baseline() const { return Top + Line.Baseline; }
  TRect Between(int left, int right) const {
    return {PixelOf(left), Baseline() - Line.Ascent, PixelOf(right), Baseline() + Line.Descent};
  }
  int CaretX(std::size_t index) const {
    if (index < Cells.size()) return Cells[index].RightToLeft ? Cells[index].Right() : Cells[index].Left;
    return Cells.empty() ? Line.Left : Cells.back().RightToLeft ? Cells.back().Left : Cells.back().Right();
  }
};

using TPictures = std::map<std::string, TBitmap, std::less<>>;

// Draws one line, with `at` as the corner of the whole text.
class TLinePainter {
 public:
  TLinePainter(TLineBreaker& breaker, TPictures& pictures, const TPlacedLine& placed, std::span<const TTextRange> links)
      : breaker_(breaker), pictures_(pictures), placed_(placed), links_(links) {}

  void Paint(TCanvas& canvas, TPoint at, TColor automatic) {
    for (const TRichCell& cell : placed_.Cells)
      canvas.FillRect(placed_.Between(cell.Left, cell.Right()).Moved(at), cell.Run->Format.BackColor);
    if (placed_.Line.Start == 0 && placed_.Paragraph.Format.Numbering == nuBullet) PaintBullet(canvas, at, automatic);
    PaintText(canvas, at, automatic, false);
  }

  // Over what Paint has drawn.
  void PaintSelection(TCanvas& canvas, TPoint at, TTextRange selection) {
    const auto& cells = placed_.Cells;
    const int count = static_cast<int>(cells.size()), end = std::min(selection.End() - placed_.Start, count);
    for (int i = std::max(selection.Start - placed_.Start, 0); i < end;) {
      int left = cells[i].Left, right = cells[i].Right();
      for (++i; i < end && (cells[i].Left == right || cells[i].Right() == left); ++i)
        left = std::min(left, cells[i].Left), right = std::max(right, cells[i].Right());
      const TRect band = Band(left, right).Moved(at);
      canvas.FillRect(band, clHighlight);
      TCanvas inside(canvas, band);
      PaintText(inside, at - band.TopLeft(), clHighlightText, true);
    }
    if (placed_.Line.Wrapped || !selection.Contains(placed_.Start + count)) return;
    int right = placed_.Line.Left;
    for (const TRichCell& cell : cells) right = std::max(right, cell.Right());
    canvas.FillRect(Band(right, right + 5 * FineSteps).Moved(at), clHighlight);  // the line's end is selected too
  }

 private:
  TRect Band(int left, int right) const {
    return {PixelOf(left), placed_.Top, PixelOf(right), placed_.Top + placed_.Line.Height};
  }

  bool IsLink(std::size_t index) const {
    const int position = placed_.Start + static_cast<int>(index);
    return placed_.Cells[index].Run->Format.Attributes.Has(caLink) ||
           std::ranges::any_of(links_, [&](TTextRange link) { return link.Contains(position); });
  }

  // Behind the cells that are drawn in one go with that at `first`.
  std::size_t PieceEnd(std::size_t first) const {
    const auto& cells = placed_.Cells;
    const bool link = IsLink(first);
    auto belongs = [&](std::size_t i) {
      if (cells[i].Kind == TRichCell::Joined || cells[i].Kind == TRichCell::Inside) return true;
      const bool widened = placed_.Line.Spread && placed_.Text[i - 1] == ' ';
      return cells[first].Kind == TRichCell::Plain && cells[i].Kind == TRichCell::Plain && !widened &&
             cells[i].Run == cells[first].Run && !cells[first].RightToLeft && IsLink(i) == link;
    };
    std::size_t end = first + 1;
    while (end < cells.size() && belongs(end)) ++end;
    return end;
  }

  void PaintText(TCanvas& canvas, TPoint at, TColor color, bool selected) {
    for (std::size_t first = 0, end; first < placed_.Cells.size(); first = end) {
      end = PieceEnd(first);
      const TRichCell &cell = placed_.Cells[first], &last = placed_.Cells[end - 1];
      const TRect rect =
          placed_.Between(std::min(cell.Left, last.Left), std::max(cell.Right(), last.Right())).Moved(at);
      const int baseline = at.Y + placed_.Baseline();
      if (cell.Kind == TRichCell::Object) {
        PaintPicture(canvas, *cell.Run, rect.Left, baseline, selected);
        continue;
      }
      const TCharFormat& format = cell.Run->Format;
      const bool link = IsLink(first);
      const TRichFace& face = breaker_.FaceOf(format);
      canvas.Font = face.Font;
      canvas.Font.SetColor(selected ? color : format.Color != clWindowText ? format.Color : link ? LinkColor : color);
      const int own_baseline = baseline - breaker_.Rise(format);
      const std::u16string_view text = placed_.Text.substr(first, end - first);
      if (cell.Kind == TRichCell::Plain) canvas.TextOut(rect.Left, own_baseline - face.Metrics.Ascent, text);
      if (cell.Kind == TRichCell::Shaped) DrawShaped(canvas, rect.Left, own_baseline, text);

      auto rule = [&](int y) {
        const int right = placed_.Line.Wrapped ? at.X + PixelOf(placed_.Line.Right) : rect.Right;
        canvas.FillRect({rect.Left, y, std::min(rect.Right, right), y + std::max(face.Metrics.Height / 16, 1)},
                        canvas.Font.Color());
      };
      if (link || format.Attributes.Has(caUnderline)) rule(own_baseline + 1);
      if (format.Attributes.Has(caStrikeOut)) rule(own_baseline - face.Metrics.Ascent / 3);
    }
  }

  void PaintBullet(TCanvas& canvas, TPoint at, TColor automatic) {
    const TParaFormat& paragraph = placed_.Paragraph.Format;
    const TCharFormat& format = placed_.Paragraph.Runs[0].Format;
    TRichFace& face = breaker_.FaceOf(format);
    canvas.Font = face.Font;
    canvas.Font.SetColor(format.Color == clWindowText ? automatic : format.Color);
    // It goes along with a centred or right-aligned line.
    const int gap = std::max(paragraph.Offset / TwipsPerPixel, PixelOf(face.Advance(0x2022) + face.Advance(' ')));
    const bool moved = paragraph.Alignment == paCenter || paragraph.Alignment == paRight;
    const int before_text = std::max(PixelOf(placed_.Line.Left) - gap, 0);
    const int left = moved ? before_text : std::min(breaker_.BulletLeft(paragraph), before_text + 1);
    canvas.TextOut(at.X + left, at.Y + placed_.Baseline() - face.Metrics.Ascent, u"\u2022");
  }

  void PaintPicture(TCanvas& canvas, const TTextRun& run, int left, int baseline, bool selected) {
    const TSize size = breaker_.PictureSize(run, placed_.Paragraph.Format);
    const TRect rect = TRect::Of(left, baseline - size.Height, size.Width, size.Height);
    if (!canvas.Visible(rect)) return;
    auto picture = pictures_.find(run.Object);
    if (picture == pictures_.end()) picture = pictures_.emplace(run.Object, RtfPicture(run.Object)).first;
    if (picture->second.Empty()) {
      canvas.FillRect(rect, clBtnFace);
      canvas.FrameRect(rect, clBtnShadow);
    } else {
      canvas.StretchDraw(rect, picture->second);
    }
    if (selected) canvas.FrameRect(rect, clHighlight, 2);
  }

  TLineBreaker& breaker_;
  TPictures& pictures_;
  const TPlacedLine& placed_;
  std::span<const TTextRange> links_;
};

}  // namespace

struct TRichLayout::TState {
  explicit TState(TRichText text) : Document(std::move(text)), Paragraphs(Document.ParagraphCount()) {}

  struct TFound {
    int Paragraph;
    const TRichLine& Line;
  };

  std::u16string_view TextOf(int paragraph) const {
    const TTextRange range = Document.ParagraphRange(paragraph);
    return std::u16string_view(Document.Characters()).substr(range.Start, range.Length);
  }

  void Forget() {
    for (TRichLines& paragraph : Paragraphs) paragraph.Lines.clear();
    Tops.clear();
  }

  TState& Done() {
    if (!Tops.empty()) return *this;
    Tops = FirstLines = {0};
    Widest = 0;
    for (int i = 0; i < Document.ParagraphCount(); ++i) {
      TRichLines& laid = Paragraphs[i];
      if (laid.Lines.empty()) laid = Breaker.Break(Document.Paragraph(i), TextOf(i));
      Tops.push_back(std::min(Tops.back() + laid.Lines.back().Top + laid.Lines.back().Height, LowestPlace));
      FirstLines.push_back(FirstLines.back() + static_cast<int>(laid.Lines.size()));
      Widest = std::max(Widest, laid.Widest);
    }
    return *this;
  }

  TFound Find(int line) {
    line = std::clamp(line, 0, Done().FirstLines.back() - 1);
    const int paragraph = IndexOf(FirstLines, line);
    return {paragraph, Paragraphs[paragraph].Lines[line - FirstLines[paragraph]]};
  }

  // The last line of a paragraph whose `member` is not above `value`.
  int LineOf(int paragraph, int TRichLine::*member, int value) {
    const std::vector<TRichLine>& lines = Done().Paragraphs[paragraph].Lines;
    const auto behind = std::ranges::upper_bound(lines.begin() + 1, lines.end(), value, {}, member);
    return FirstLines[paragraph] + static_cast<int>(behind - lines.begin()) - 1;
  }

  TPlacedLine Place(int number) {
    const auto [index, line] = Find(number);
    const TParagraph& paragraph = Document.Paragraph(index);
    return {paragraph,
            line,
            Document.ParagraphRange(index).Start + line.Start,
            Tops[index] + line.Top,
            TextOf(index).substr(line.Start, line.End - line.Start),
            Breaker.Place(paragraph, TextOf(index), Paragraphs[index], line)};
  }

  TRichDocument Document;
  TLineBreaker Breaker;
  TPictures Pictures;
  std::vector<TRichLines> Paragraphs;
  std::vector<int> Tops, FirstLines;  // of each paragraph and behind the last; no tops: to be added up again
  int Widest = 0;
};

TRichLayout::TRichLayout(TRichText text, int width) : state_(std::make_unique<TState>(std::move(text))) {
  SetWidth(width);
}

TRichLayout::~TRichLayout() = default;
TRichLayout& TRichLayout::operator=(TRichLayout&&) noexcept = default;

const TRichDocument& TRichLayout::Document() const { return state_->Document; }

void TRichLayout::Splice(int start, int length, const TRichText& text) {
  TRichDocument& document = state_->Document;
  std::vector<TRichLines>& paragraphs = state_->Paragraphs;
  const int first = document.ParagraphAt(start), before = document.ParagraphCount();
  document.Splice(start, length, text);
  const int more = document.ParagraphCount() - before;
  if (more > 0) paragraphs.insert(paragraphs.begin() + first, more, {});
  if (more < 0) paragraphs.erase(paragraphs.begin() + first, paragraphs.begin() + first - more);
  std::fill_n(paragraphs.begin() + first, std::max<std::size_t>(text.Paragraphs.size(), 1), TRichLines{});
  state_->Tops.clear();
}

int TRichLayout::Width() const { return state_->Breaker.Width; }

void TRichLayout::SetWidth(int width) {
  width = std::max(width, 1);
  if (std::exchange(state_->Breaker.Width, width) != width) state_->Forget();
}

void TRichLayout::SetWordWrap(bool value) {
  if (std::exchange(state_->Breaker.WordWrap, value) != value) state_->Forget();
}

void TRichLayout::SetMaxPictureHeight(int height) {
  if (std::exchange(state_->Breaker.MaxPictureHeight, height) != height) state_->Forget();
}

int TRichLayout::Height() const { return state_->Done().Tops.back(); }
int TRichLayout::WidestLine() const { return state_->Done().Widest; }

// --- Lines --------------------------------------------------------------------------------------------------

int TRichLayout::LineCount() const { return state_->Done().FirstLines.back(); }

int TRichLayout::LineTop(int number) const {
  if (number >= LineCount()) return Height();
  const auto [paragraph, line] = state_->Find(number);
  return state_->Tops[paragraph] + line.Top;
}

int TRichLayout::LineStart(int number) const {
  if (number >= LineCount()) return Document().Length();
  const auto [paragraph, line] = state_->Find(number);
  return Document().ParagraphRange(paragraph).Start + line.Start;
}

int TRichLayout::LineEnd(int number) const {
  const auto [paragraph, line] = state_->Find(number);
  return Document().ParagraphRange(paragraph).Start + line.End;
}

int TRichLayout::LineFromChar(int position) const {
  const int paragraph = Document().ParagraphAt(position);
  return state_->LineOf(paragraph, &TRichLine::Start, position - Document().ParagraphRange(paragraph).Start);
}

int TRichLayout::LineAt(int y) const {
  const int paragraph = IndexOf(state_->Done().Tops, y);
  return state_->LineOf(paragraph, &TRichLine::Top, y - state_->Tops[paragraph]);
}

int TRichLayout::LinesFitting(int first, int height) const {
  first = std::clamp(first, 0, LineCount());
  const int bottom = LineTop(first) + std::min(height, LowestPlace);
  return std::max((bottom >= Height() ? LineCount() : LineAt(bottom)) - first, 0);
}

// --- Characters ---------------------------------------------------------------------------------------------

TRect TRichLayout::CaretRect(int position, int line) const {
  const TPlacedLine placed = state_->Place(line);
  const int x = placed.CaretX(std::max(position - placed.Start, 0));
  return placed.Between(x, x + FineSteps);
}

TRect TRichLayout::CharRect(int position) const {
  const int line = LineFromChar(position);
  const TPlacedLine placed = state_->Place(line);
  const std::size_t index = std::max(position - placed.Start, 0);
  if (index >= placed.Cells.size()) return CaretRect(position, line);
  const TRichCell& cell = placed.Cells[index];
  return placed.Between(cell.Left, std::max(cell.Right(), cell.Left + FineSteps));
}

int TRichLayout::PositionAt(int line, int x) const {
  const TPlacedLine placed = state_->Place(line);
  auto distance = [&](std::size_t index) { return std::abs(placed.CaretX(index) - std::int64_t{x} * FineSteps); };
  std::size_t best = 0;
  for (std::size_t i = 1; i <= placed.Cells.size(); ++i) {
    const bool inside = i < placed.Cells.size() && placed.Cells[i].Kind == TRichCell::Inside;
    if (!inside && distance(i) < distance(best)) best = i;
  }
  return placed.Start + static_cast<int>(best);
}

int TRichLayout::CharAt(TPoint point) const {
  const TPlacedLine placed = state_->Place(LineAt(point.Y));
  for (std::size_t i = 0; i < placed.Cells.size(); ++i)
    if (placed.Between(placed.Cells[i].Left, placed.Cells[i].Right()).Contains(point))
      return placed.Start + static_cast<int>(i);
  return -1;
}

// --- Drawing ------------------------------------------------------------------------------------------------

void TRichLayout::Draw(TCanvas& canvas, TPoint at, int first, int count, const TMarks& marks) const {
  const TFont font = canvas.Font;
  const TRect clip = canvas.ClipRect();
  first = std::clamp(first, 0, LineCount());
  at.Y -= LineTop(first);
  // One line more each way: accents and tightly spaced letters reach into their neighbours.
  const int end = std::min(first + std::min(count, LineCount() - first), LineAt(clip.Bottom - at.Y) + 2);
  for (int line = std::max(first, LineAt(clip.Top - at.Y) - 1); line < end; ++line) {
    const TPlacedLine placed = state_->Place(line);
    TLinePainter painter(state_->Breaker, state_->Pictures, placed, marks.Links);
    painter.Paint(canvas, at, font.Color());
    if (marks.Selection.Length) painter.PaintSelection(canvas, at, marks.Selection);
  }
  canvas.Font = font;
}

int TRichLayout::FormatRange(TCanvas* canvas, const TRect& area, int start) const {
  const int behind = Document().Length() + 1;
  if (start >= behind) return behind;
  const int first = LineFromChar(start), count = std::max(LinesFitting(first, area.Height()), 1);
  if (canvas) Draw(*canvas, area.TopLeft(), first, count);
  return first + count < LineCount() ? LineStart(first + count) : behind;
}
