#include "platform/graphics/rich_lines.h"

#include <algorithm>

#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf_picture.h"

namespace {

// Limits that no real text meets. They keep the sums within an int, and the fonts within the memory.
constexpr int LargestFont = 500, WidestLine = 1 << 20, Farthest = 1 << 16, LowestLine = 1 << 29;
constexpr std::size_t MostFaces = 300, LongestPiece = 128;

constexpr int DefaultTab = 720;  // twips
constexpr int NarrowestLine = 16 * FineSteps;

int Fine(int twips) { return std::clamp(twips, -Farthest, Farthest) * FineSteps / TwipsPerPixel; }
int Pixels(int twips) { return PixelOf(Fine(std::max(twips, 0))); }

bool IsUnseen(char16_t c) {
  return c == 0xAD || c == LineBreak || c == 0x200B || c == 0x200E || c == 0x200F || c == 0x2060 || c == 0xFEFF ||
         (c >= 0x202A && c <= 0x202E) || IsControlCharacter(c);
}

bool MayBreakBefore(std::u16string_view text, int at) {
  const char16_t before = text[at - 1], c = text[at];
  if (before == ' ' || before == '\t' || c == '\t') return true;
  if (before == '-') return at > 1 && text[at - 2] != ' ' && c != '-';
  if (before < 0x2000 && c < 0x2000) return false;
  return before == 0x200B || before == 0x2010 || before == 0x2013 || before == 0x2014 || before == ObjectMark ||
         c == ObjectMark || IsHighSurrogate(c) || IsIdeograph(c);
}

// From `at` to the tab stop that takes the text behind it, up to the next tab or line break.
int TabWidth(const TParaFormat& format, int at, std::u16string_view text, std::span<const TRichCell> cells) {
  const int hanging = Fine(format.StartIndent + format.Offset);
  for (std::size_t i = 0; i < format.Tabs.size(); ++i) {
    const int room = Fine(format.Tabs[i]) - at;
    if (room <= 0) continue;
    if (hanging > at && hanging - at < room) break;
    const TTabKind kind = i < format.TabKinds.size() ? format.TabKinds[i] : tkLeftTab;
    if (kind == tkLeftTab) return room;
    int width = 0;
    for (std::size_t c = 0; c < text.size() && text[c] != '\t' && text[c] != LineBreak && width < 2 * room; ++c)
      width += cells[c].Width;
    return std::max(room - (kind == tkRightTab ? width : width / 2), 0);
  }
  return hanging > at ? hanging - at : Fine(DefaultTab) - at % Fine(DefaultTab);
}

int SpacedHeight(const TParaFormat& format, int natural) {
  switch (format.LineSpacingRule) {
    case lsOneAndAHalf: return natural * 3 / 2;
    case lsDouble: return natural * 2;
    case lsAtLeast: return std::max(natural, Pixels(format.LineSpacing));
    case lsExactly: return format.LineSpacing > 0 ? Pixels(format.LineSpacing) : natural;
    case lsMultiple: return format.LineSpacing > 0 ? natural * std::min(format.LineSpacing, 5280) / 20 : natural;
    default: return natural;
  }
}

// Where the piece ends that begins at `at`. An emoji stands alone; the letters of a word are joined.
std::size_t PieceEnd(std::u16string_view text, std::size_t at) {
  std::size_t end = ClusterEnd(text, at);
  if (!NeedsShaping(text[at]) || IsHighSurrogate(text[at])) return end;
  while (end < text.size() && end - at < LongestPiece && NeedsShaping(text[end]) && !IsHighSurrogate(text[end]))
    end = ClusterEnd(text, end);
  return end;
}

// Its characters share its width evenly.
void MeasurePiece(const TTextRun& run, TRichFace& face, std::u16string_view piece, std::vector<TRichCell>& cells) {
  int characters = 0;
  for (std::size_t at = 0; at < piece.size(); at = ClusterEnd(piece, at)) ++characters;
  int rest = face.Shaped(piece);
  for (std::size_t at = 0; at < piece.size(); --characters) {
    const std::size_t end = ClusterEnd(piece, at);
    cells.push_back({&run, 0, rest / characters, at ? TRichCell::Joined : TRichCell::Shaped, false});
    rest -= cells.back().Width;
    while (++at < end) cells.push_back({&run, 0, 0, TRichCell::Inside, false});
  }
}

// Words that are read from the right change places, with the blanks and signs between them.
void TurnRightToLeft(std::u16string_view text, std::span<TRichCell> cells) {
  for (std::size_t first = 0; first < text.size(); ++first) {
    if (!IsRightToLeftLetter(text[first])) continue;
    std::size_t last = first;
    for (std::size_t at = first; at < text.size() && (IsRightToLeftLetter(text[at]) || IsNeutral(text[at])); ++at)
      if (IsRightToLeftLetter(text[at]) || (at == last + 1 && cells[at].Kind == TRichCell::Inside)) last = at;
    const int edges = cells[first].Left + cells[last].Right();
    for (; first <= last; ++first) cells[first].Left = edges - cells[first].Right(), cells[first].RightToLeft = true;
    --first;
  }
}

// Before the blanks at its end.
int InkEnd(std::u16string_view text, const TRichLine& line) {
  int end = line.End;
  while (end > line.Start && text[end - 1] == ' ') --end;
  return end;
}

// The blanks that justifying widens: those behind the last tab.
int SpreadStart(std::u16string_view text, const TRichLine& line) {
  return line.Start + static_cast<int>(text.substr(line.Start, line.End - line.Start).rfind('\t') + 1);
}

}  // namespace

int TRichFace::Measure(char16_t c) {
  const int width = TextMeasurer().Advance(Font.Face(), c);
  if (c < latin_.size()) latin_[c] = width;
  return width;
}

int TRichFace::Shaped(std::u16string_view text) {
  auto found = shaped_.find(text);
  if (found == shaped_.end()) found = shaped_.emplace(text, ShapedWidth(Font, text)).first;
  return found->second;
}

TRichFace& TLineBreaker::FaceOf(const TCharFormat& format) {
  const bool small = format.Attributes.Has(caSubscript) || format.Attributes.Has(caSuperscript);
  const int size = std::clamp(small ? Pixels(format.Size) * 2 / 3 : Pixels(format.Size), 1, LargestFont);
  const TCharAttributes style = format.Attributes * TCharAttributes{caBold, caItalic};
  const std::tuple key{format.Face, size, style.Bits()};
  if (const auto found = faces_.lower_bound(key); found != faces_.end() && found->first == key)
    return *found->second;
  else if (faces_.size() >= MostFaces)
    return *(found == faces_.end() ? faces_.begin() : found)->second;
  return *(faces_[key] = std::make_unique<TRichFace>(FontOf({format.Face, size * TwipsPerPixel, style})));
}

int TLineBreaker::Rise(const TCharFormat& format) const {
  const int size = std::min(Pixels(format.Size), LargestFont);
  return format.Attributes.Has(caSuperscript) ? size / 3 : format.Attributes.Has(caSubscript) ? -size / 7 : 0;
}

TSize TLineBreaker::PictureSize(const TTextRun& run, const TParaFormat& format) const {
  TSize size = RtfPictureSize(run.Object);
  const int left = std::max({Fine(format.StartIndent), Fine(format.StartIndent + format.Offset), 0});
  const int room = std::max(LineRight(format) - left, NarrowestLine) / FineSteps;
  if (WordWrap && size.Width > room) size = {room, std::max(size.Height * room / size.Width, 1)};
  if (!MaxPictureHeight) return size;
  // The line also holds the space around the paragraph, and what reaches below the baseline.
  const int around = Pixels(format.SpaceBefore) + Pixels(format.SpaceAfter) + Pixels(run.Format.Size);
  const int most = std::max(MaxPictureHeight - around, 1);
  return size.Height > most ? TSize{std::max(size.Width * most / size.Height, 1), most} : size;
}

void TLineBreaker::Measure(const TTextRun& run, std::u16string_view text, const TParaFormat& format,
                           std::vector<TRichCell>& cells) {
  if (!run.Object.empty()) {
    const TRichCell cell{&run, 0, PictureSize(run, format).Width * FineSteps, TRichCell::Object, false};
    return void(cells.insert(cells.end(), text.size(), cell));
  }
  if (!run.Hidden.empty()) return void(cells.insert(cells.end(), text.size(), {&run, 0, 0, TRichCell::Unseen, false}));
  TRichFace& face = FaceOf(run.Format);
  for (std::size_t at = 0; at < text.size(); ++at) {
    const char16_t c = text[at];
    const bool joined = at + 1 < text.size() && text[at + 1] >= 0x300 && JoinsPrevious(text[at + 1]);
    if ((c < ' ' || c >= 0x7F) && IsUnseen(c)) {
      cells.push_back({&run, 0, 0, c == '\t' ? TRichCell::Tab : TRichCell::Unseen, false});
    } else if (joined || (c >= 0x300 && NeedsShaping(c))) {
      const std::size_t end = PieceEnd(text, at);
      MeasurePiece(run, face, text.substr(at, end - at), cells);
      at = end - 1;
    } else {
      cells.push_back({&run, 0, face.Advance(c), TRichCell::Plain, false});
    }
  }
}

int TLineBreaker::BulletLeft(const TParaFormat& format) const { return Pixels(format.StartIndent); }

int TLineBreaker::LineRight(const TParaFormat& format) const {
  return std::min(Width, WidestLine) * FineSteps - Fine(std::max(format.RightIndent, 0));
}

int TLineBreaker::LineLeft(const TParagraph& paragraph, bool first) {
  const TParaFormat& format = paragraph.Format;
  const bool bullet = format.Numbering == nuBullet;
  int left = std::max(Fine(format.StartIndent + (first && !bullet ? 0 : format.Offset)), 0);
  if (bullet && first) {
    TRichFace& face = FaceOf(paragraph.Runs[0].Format);
    left = std::max(left, BulletLeft(format) * FineSteps + face.Advance(0x2022) + face.Advance(' '));
  }
  // Indents that were made for a wider page must not push the words out of sight.
  return WordWrap ? std::min(left, std::max(std::min(Width, WidestLine) * FineSteps - 3 * NarrowestLine, 0)) : left;
}

// Finds where the line ends that has its Start and Left. Blanks never begin a line: they hang over the edge.
void TLineBreaker::Fill(const TParaFormat& format, std::u16string_view text, TRichLine& line,
                        std::vector<int>& tab_widths) {
  const int length = static_cast<int>(text.size());
  const int right = WordWrap ? std::max(LineRight(format), line.Left + NarrowestLine) : WidestLine * FineSteps;
  int x = line.Left, at = line.Start;
  for (; at < length && text[at] != LineBreak; ++at) {
    TRichCell& cell = cells_[at];
    if (cell.Kind == TRichCell::Tab)
      cell.Width = TabWidth(format, x, text.substr(at + 1), std::span(cells_).subspan(at + 1));
    const bool hangs = cell.Kind == TRichCell::Inside || (text[at] == ' ' && x < 2 * WidestLine * FineSteps);
    if (x + cell.Width > right && !hangs && at > line.Start) {
      int before = at;
      while (before > line.Start && (cells_[before].Kind == TRichCell::Inside || !MayBreakBefore(text, before)))
        --before;
      if (before > line.Start) at = before;
      break;
    }
    cell.Left = x;
    x += cell.Width;
  }
  line.End = at;
  line.Next = at + (at < length && text[at] == LineBreak);
  line.Wrapped = line.Next == at && at < length;
  const int ink = InkEnd(text, line);
  line.Right = ink > line.Start ? cells_[ink - 1].Right() : line.Left;
  line.FirstTab = static_cast<int>(tab_widths.size());
  for (int i = line.Start; i < line.End; ++i)
    if (text[i] == '\t') tab_widths.push_back(cells_[i].Width);
}

void TLineBreaker::Align(const TParaFormat& format, std::u16string_view text, TRichLine& line) const {
  const int slack = std::max(LineRight(format) - line.Right, 0);
  const int shift = format.Alignment == paRight ? slack : format.Alignment == paCenter ? slack / 2 : 0;
  line.Left += shift, line.Right += shift;
  if (format.Alignment != paJustify || !line.Wrapped) return;
  const int start = SpreadStart(text, line), end = std::max(InkEnd(text, line), start);
  const int blanks = static_cast<int>(std::count(text.begin() + start, text.begin() + end, u' '));
  if (blanks) line.Spread = slack / blanks, line.Right += line.Spread * blanks;
}

void TLineBreaker::MeasureHeight(const TParagraph& paragraph, TRichLine& line) {
  const TParaFormat& format = paragraph.Format;
  int picture = 0, leading = 0, start = line.RunStart;
  for (auto run = paragraph.Runs.begin() + line.FirstRun; run != paragraph.Runs.end(); ++run) {
    const TFontMetrics& metrics = FaceOf(run->Format).Metrics;
    line.Ascent = std::max(line.Ascent, metrics.Ascent + Rise(run->Format));
    line.Descent = std::max(line.Descent, metrics.Descent - Rise(run->Format));
    leading = std::max(leading, metrics.ExternalLeading);
    if (!run->Object.empty() && line.Next > line.Start) picture = std::max(picture, PictureSize(*run, format).Height);
    if ((start += static_cast<int>(run->Text.size())) >= line.Next) break;
  }
  const int natural = line.Ascent + line.Descent + leading, above = std::max(picture - line.Ascent, 0);
  const int spaced = std::max(SpacedHeight(format, natural), 1);
  const bool measured = format.LineSpacingRule == lsAtLeast || format.LineSpacingRule == lsExactly;
  // What a spacing adds goes above the letters when it is a measure, and below when it is a number of lines.
  line.Baseline = above + line.Ascent + (measured || spaced < natural ? spaced - natural : 0);
  line.Height = above + spaced;
  line.Ascent += above;
}

TRichLines TLineBreaker::Break(const TParagraph& paragraph, std::u16string_view text) {
  const TParaFormat& format = paragraph.Format;
  cells_.clear();
  if (text.size() > cells_.capacity()) cells_.reserve(text.size() + text.size() / 4);
  for (const TTextRun& run : paragraph.Runs) Measure(run, run.Text, format, cells_);

  TRichLines result;
  for (TRichLine next;;) {
    TRichLine& line = result.Lines.emplace_back(next);
    const bool first = result.Lines.size() == 1;
    line.Left = LineLeft(paragraph, first);
    Fill(format, text, line, result.TabWidths);
    Align(format, text, line);
    MeasureHeight(paragraph, line);
    result.Widest = std::max(result.Widest, PixelOf(line.Right));
    if (first) line.Baseline += Pixels(format.SpaceBefore), line.Height += Pixels(format.SpaceBefore);
    if (line.End == std::ssize(text)) break;
    next.Start = line.Next;
    next.Top = std::min(line.Top + line.Height, LowestLine);
    for (; next.FirstRun + 1 < std::ssize(paragraph.Runs); ++next.FirstRun) {
      const int end = next.RunStart + static_cast<int>(paragraph.Runs[next.FirstRun].Text.size());
      if (end > next.Start) break;
      next.RunStart = end;
    }
  }
  result.Lines.back().Height += Pixels(format.SpaceAfter);
  return result;
}

std::vector<TRichCell> TLineBreaker::Place(const TParagraph& paragraph, std::u16string_view text,
                                           const TRichLines& lines, const TRichLine& line) {
  std::vector<TRichCell> cells;
  cells.reserve(line.End - line.Start);
  for (int index = line.FirstRun, start = line.RunStart; start < line.End; ++index) {
    const TTextRun& run = paragraph.Runs[index];
    const int from = std::max(start, line.Start);
    start += static_cast<int>(run.Text.size());
    Measure(run, text.substr(from, std::min(start, line.End) - from), paragraph.Format, cells);
  }
  const int spread_start = line.Spread ? SpreadStart(text, line) : line.End, ink_end = InkEnd(text, line);
  int x = line.Left, tab = line.FirstTab, at = line.Start;
  for (TRichCell& cell : cells) {
    if (cell.Kind == TRichCell::Tab) cell.Width = lines.TabWidths[tab++];
    if (text[at] == ' ' && at >= spread_start && at < ink_end) cell.Width += line.Spread;
    if (WordWrap && at >= ink_end) cell.Width = std::clamp(std::min(Width, WidestLine) * FineSteps - x, 0, cell.Width);
    cell.Left = x;
    x += cell.Width;
    ++at;
  }
  TurnRightToLeft(text.substr(line.Start, cells.size()), cells);
  return cells;
}
