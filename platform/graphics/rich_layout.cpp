#include "platform/graphics/rich_layout.h"

#include <algorithm>

#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rich_lines.h"
#include "platform/graphics/rtf_picture.h"

namespace {

constexpr int lowest_place = 1 << 29;  // no sum of heights overflows
constexpr TColor link_color = RGB(0x1F, 0x4E, 0x9E);

// The index of the last element that is not above `value`, leaving out the one that ends the list.
int IndexOf(const std::vector<int>& rising, int value) {
  return static_cast<int>(std::upper_bound(rising.begin() + 1, rising.end() - 1, value) - rising.begin()) - 1;
}

// A line with all that is needed to look into it. Positions are the whole text's.
struct TPlacedLine {
  const TParagraph& paragraph;
  const TRichLine& line;
  int start, top;
  std::u16string_view text;
  std::vector<TRichCell> cells;

  int Baseline() const { return top + line.Baseline; }
  TRect Between(int left, int right) const {
    return {PixelOf(left), Baseline() - line.Ascent, PixelOf(right), Baseline() + line.Descent};
  }
  int CaretX(std::size_t index) const {
    if (index < cells.size()) return cells[index].RightToLeft ? cells[index].Right() : cells[index].Left;
    return cells.empty() ? line.Left : cells.back().RightToLeft ? cells.back().Left : cells.back().Right();
  }
};

using TPictures = std::map<std::string, TBitmap, std::less<>>;

// Draws one line, with `at` as the corner of the whole text.
class TLinePainter {
 public:
  TLinePainter(TLineBreaker& breaker, TPictures& pictures, const TPlacedLine& placed, std::span<const TTextRange> links)
      : breaker_(breaker), pictures_(pictures), placed_(placed), links_(links) {}

  void Paint(TCanvas& canvas, TPoint at, TColor automatic) {
    for (const TRichCell& cell : placed_.cells)
      canvas.FillRect(placed_.Between(cell.Left, cell.Right()).Moved(at), cell.Run->Format.BackColor);
    if (placed_.line.Start == 0 && placed_.paragraph.Format.Numbering == nuBullet) PaintBullet(canvas, at, automatic);
    PaintText(canvas, at, automatic, false);
  }

  // Over what Paint has drawn.
  void PaintSelection(TCanvas& canvas, TPoint at, TTextRange selection) {
    const auto& cells = placed_.cells;
    const int count = static_cast<int>(cells.size()), end = std::min(selection.End() - placed_.start, count);
    for (int i = std::max(selection.Start - placed_.start, 0); i < end;) {
      int left = cells[i].Left, right = cells[i].Right();
      for (++i; i < end && (cells[i].Left == right || cells[i].Right() == left); ++i)
        left = std::min(left, cells[i].Left), right = std::max(right, cells[i].Right());
      const TRect band = Band(left, right).Moved(at);
      canvas.FillRect(band, clHighlight);
      TCanvas inside(canvas, band);
      PaintText(inside, at - band.TopLeft(), clHighlightText, true);
    }
    if (placed_.line.Wrapped || !selection.Contains(placed_.start + count)) return;
    int right = placed_.line.Left;
    for (const TRichCell& cell : cells) right = std::max(right, cell.Right());
    canvas.FillRect(Band(right, right + 5 * kFine).Moved(at), clHighlight);  // the line's end is selected too
  }

 private:
  TRect Band(int left, int right) const {
    return {PixelOf(left), placed_.top, PixelOf(right), placed_.top + placed_.line.Height};
  }

  bool IsLink(std::size_t index) const {
    const int position = placed_.start + static_cast<int>(index);
    return placed_.cells[index].Run->Format.Attributes.Has(caLink) ||
           std::ranges::any_of(links_, [&](TTextRange link) { return link.Contains(position); });
  }

  // Behind the cells that are drawn in one go with that at `first`.
  std::size_t PieceEnd(std::size_t first) const {
    const auto& cells = placed_.cells;
    const bool link = IsLink(first);
    auto belongs = [&](std::size_t i) {
      if (cells[i].Kind == TRichCell::Joined || cells[i].Kind == TRichCell::Inside) return true;
      const bool widened = placed_.line.Spread && placed_.text[i - 1] == ' ';
      return cells[first].Kind == TRichCell::Plain && cells[i].Kind == TRichCell::Plain && !widened &&
             cells[i].Run == cells[first].Run && !cells[first].RightToLeft && IsLink(i) == link;
    };
    std::size_t end = first + 1;
    while (end < cells.size() && belongs(end)) ++end;
    return end;
  }

  void PaintText(TCanvas& canvas, TPoint at, TColor color, bool selected) {
    for (std::size_t first = 0, end; first < placed_.cells.size(); first = end) {
      end = PieceEnd(first);
      const TRichCell &cell = placed_.cells[first], &last = placed_.cells[end - 1];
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
      canvas.Font.SetColor(selected ? color : format.Color != clWindowText ? format.Color : link ? link_color : color);
      const int own_baseline = baseline - breaker_.Rise(format);
      const std::u16string_view text = placed_.text.substr(first, end - first);
      if (cell.Kind == TRichCell::Plain) canvas.TextOut(rect.Left, own_baseline - face.Metrics.Ascent, text);
      if (cell.Kind == TRichCell::Shaped) DrawShaped(canvas, rect.Left, own_baseline, text);

      auto rule = [&](int y) {
        const int right = placed_.line.Wrapped ? at.X + PixelOf(placed_.line.Right) : rect.Right;
        canvas.FillRect({rect.Left, y, std::min(rect.Right, right), y + std::max(face.Metrics.Height / 16, 1)},
                        canvas.Font.Color());
      };
      if (link || format.Attributes.Has(caUnderline)) rule(own_baseline + 1);
      if (format.Attributes.Has(caStrikeOut)) rule(own_baseline - face.Metrics.Ascent / 3);
    }
  }

  void PaintBullet(TCanvas& canvas, TPoint at, TColor automatic) {
    const TParaFormat& paragraph = placed_.paragraph.Format;
    const TCharFormat& format = placed_.paragraph.Runs[0].Format;
    TRichFace& face = breaker_.FaceOf(format);
    canvas.Font = face.Font;
    canvas.Font.SetColor(format.Color == clWindowText ? automatic : format.Color);
    // It goes along with a centred or right-aligned line.
    const int gap = std::max(paragraph.Offset / kTwipsPerPixel, PixelOf(face.Advance(0x2022) + face.Advance(' ')));
    const bool moved = paragraph.Alignment == paCenter || paragraph.Alignment == paRight;
    const int before_text = std::max(PixelOf(placed_.line.Left) - gap, 0);
    const int left = moved ? before_text : std::min(breaker_.BulletLeft(paragraph), before_text + 1);
    canvas.TextOut(at.X + left, at.Y + placed_.Baseline() - face.Metrics.Ascent, u"\u2022");
  }

  void PaintPicture(TCanvas& canvas, const TTextRun& run, int left, int baseline, bool selected) {
    const TSize size = breaker_.PictureSize(run, placed_.paragraph.Format);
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
  explicit TState(TRichText text) : document(std::move(text)), paragraphs(document.ParagraphCount()) {}

  struct TFound {
    int paragraph;
    const TRichLine& line;
  };

  std::u16string_view TextOf(int paragraph) const {
    const TTextRange range = document.ParagraphRange(paragraph);
    return std::u16string_view(document.Characters()).substr(range.Start, range.Length);
  }

  void Forget() {
    for (TRichLines& paragraph : paragraphs) paragraph.Lines.clear();
    tops.clear();
  }

  TState& Done() {
    if (!tops.empty()) return *this;
    tops = first_lines = {0};
    widest = 0;
    for (int i = 0; i < document.ParagraphCount(); ++i) {
      TRichLines& laid = paragraphs[i];
      if (laid.Lines.empty()) laid = breaker.Break(document.Paragraph(i), TextOf(i));
      tops.push_back(std::min(tops.back() + laid.Lines.back().Top + laid.Lines.back().Height, lowest_place));
      first_lines.push_back(first_lines.back() + static_cast<int>(laid.Lines.size()));
      widest = std::max(widest, laid.Widest);
    }
    return *this;
  }

  TFound Find(int line) {
    line = std::clamp(line, 0, Done().first_lines.back() - 1);
    const int paragraph = IndexOf(first_lines, line);
    return {paragraph, paragraphs[paragraph].Lines[line - first_lines[paragraph]]};
  }

  // The last line of a paragraph whose `member` is not above `value`.
  int LineOf(int paragraph, int TRichLine::*member, int value) {
    const std::vector<TRichLine>& lines = Done().paragraphs[paragraph].Lines;
    const auto behind = std::ranges::upper_bound(lines.begin() + 1, lines.end(), value, {}, member);
    return first_lines[paragraph] + static_cast<int>(behind - lines.begin()) - 1;
  }

  TPlacedLine Place(int number) {
    const auto [index, line] = Find(number);
    const TParagraph& paragraph = document.Paragraph(index);
    return {paragraph,
            line,
            document.ParagraphRange(index).Start + line.Start,
            tops[index] + line.Top,
            TextOf(index).substr(line.Start, line.End - line.Start),
            breaker.Place(paragraph, TextOf(index), paragraphs[index], line)};
  }

  TRichDocument document;
  TLineBreaker breaker;
  TPictures pictures;
  std::vector<TRichLines> paragraphs;
  std::vector<int> tops, first_lines;  // of each paragraph and behind the last; no tops: to be added up again
  int widest = 0;
};

TRichLayout::TRichLayout(TRichText text, int width) : state_(std::make_unique<TState>(std::move(text))) {
  SetWidth(width);
}

TRichLayout::~TRichLayout() = default;
TRichLayout::TRichLayout(TRichLayout&&) noexcept = default;
TRichLayout& TRichLayout::operator=(TRichLayout&&) noexcept = default;

const TRichDocument& TRichLayout::Document() const { return state_->document; }

void TRichLayout::Splice(int start, int length, const TRichText& text) {
  TRichDocument& document = state_->document;
  std::vector<TRichLines>& paragraphs = state_->paragraphs;
  const int first = document.ParagraphAt(start), before = document.ParagraphCount();
  document.Splice(start, length, text);
  const int more = document.ParagraphCount() - before;
  if (more > 0) paragraphs.insert(paragraphs.begin() + first, more, {});
  if (more < 0) paragraphs.erase(paragraphs.begin() + first, paragraphs.begin() + first - more);
  std::fill_n(paragraphs.begin() + first, std::max<std::size_t>(text.Paragraphs.size(), 1), TRichLines{});
  state_->tops.clear();
}

int TRichLayout::Width() const { return state_->breaker.Width; }

void TRichLayout::SetWidth(int width) {
  width = std::max(width, 1);
  if (std::exchange(state_->breaker.Width, width) != width) state_->Forget();
}

void TRichLayout::SetWordWrap(bool value) {
  if (std::exchange(state_->breaker.WordWrap, value) != value) state_->Forget();
}

void TRichLayout::SetMaxPictureHeight(int height) {
  if (std::exchange(state_->breaker.MaxPictureHeight, height) != height) state_->Forget();
}

int TRichLayout::Height() const { return state_->Done().tops.back(); }
int TRichLayout::WidestLine() const { return state_->Done().widest; }

// --- Lines --------------------------------------------------------------------------------------------------

int TRichLayout::LineCount() const { return state_->Done().first_lines.back(); }

int TRichLayout::LineTop(int number) const {
  if (number >= LineCount()) return Height();
  const auto [paragraph, line] = state_->Find(number);
  return state_->tops[paragraph] + line.Top;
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
  const int paragraph = IndexOf(state_->Done().tops, y);
  return state_->LineOf(paragraph, &TRichLine::Top, y - state_->tops[paragraph]);
}

int TRichLayout::LinesFitting(int first, int height) const {
  first = std::clamp(first, 0, LineCount());
  const int bottom = LineTop(first) + std::min(height, lowest_place);
  return std::max((bottom >= Height() ? LineCount() : LineAt(bottom)) - first, 0);
}

// --- Characters ---------------------------------------------------------------------------------------------

TRect TRichLayout::CaretRect(int position, int line) const {
  const TPlacedLine placed = state_->Place(line);
  const int x = placed.CaretX(std::max(position - placed.start, 0));
  return placed.Between(x, x + kFine);
}

TRect TRichLayout::CharRect(int position) const {
  const int line = LineFromChar(position);
  const TPlacedLine placed = state_->Place(line);
  const std::size_t index = std::max(position - placed.start, 0);
  if (index >= placed.cells.size()) return CaretRect(position, line);
  const TRichCell& cell = placed.cells[index];
  return placed.Between(cell.Left, std::max(cell.Right(), cell.Left + kFine));
}

int TRichLayout::PositionAt(int line, int x) const {
  const TPlacedLine placed = state_->Place(line);
  auto distance = [&](std::size_t index) { return std::abs(placed.CaretX(index) - std::int64_t{x} * kFine); };
  std::size_t best = 0;
  for (std::size_t i = 1; i <= placed.cells.size(); ++i) {
    const bool inside = i < placed.cells.size() && placed.cells[i].Kind == TRichCell::Inside;
    if (!inside && distance(i) < distance(best)) best = i;
  }
  return placed.start + static_cast<int>(best);
}

int TRichLayout::CharAt(TPoint point) const {
  const TPlacedLine placed = state_->Place(LineAt(point.Y));
  for (std::size_t i = 0; i < placed.cells.size(); ++i)
    if (placed.Between(placed.cells[i].Left, placed.cells[i].Right()).Contains(point))
      return placed.start + static_cast<int>(i);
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
    TLinePainter painter(state_->breaker, state_->pictures, placed, marks.Links);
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
