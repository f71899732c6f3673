/*
 * Lays out a text line by line, and either draws it or only measures it. All public functions end
 * in LayOut, whose loop has TLineMaker cut the next line off the text, puts dots into it if it is
 * too wide, finds its left edge and draws it unless measuring. The rest of the text, the one TLine
 * and the pen position pass from line to line. Measuring touches no canvas, so it may be null
 * then.
 */
#include "controls/themed/base/wide_text.h"

#include <cstdint>
#include <memory_resource>

#include "controls/themed/base/text_line.h"
#include "platform/graphics/rich_characters.h"

namespace themed {

namespace {

constexpr std::size_t None = std::u16string::npos;
constexpr std::u16string_view Dots = u"...";
constexpr int Unlimited = 32767;

// The lines of a text use it one after the other. Only one of more characters than `Size` takes memory from the heap.
struct TLine {
  static constexpr std::size_t Size = 8192;
  // One unit is left for the closing zero, so this single reservation takes exactly the whole of
  // `Room`.
  TLine() { Text.reserve(Size - 1); }

  // The order of these three matters: Text takes its memory from Memory, and Memory from Room, so
  // each must be built before and destroyed after the one that uses it.
  char16_t Room[Size];
  std::pmr::monotonic_buffer_resource Memory{Room, sizeof Room};
  std::pmr::u16string Text{&Memory};
  std::size_t Prefix = None;  // the underlined character
};

// Cuts a text into lines and shortens them. Widths are summed as the font measures, in 1/64 pixel.
struct TLineMaker {
  const TFont& Font;
  unsigned Flags;
  int Width, TabLength;

  bool Has(unsigned flag) const { return Flags & flag; }
  int Advance(char16_t character) const { return TextMeasurer().Advance(Font.Face(), character); }
  // Rounds to the nearest pixel: with a width of 40, 2591 still fits (2623 / 64 is 40) and 2592
  // does not.
  bool Fits(std::int64_t advances) const { return (advances + 32) / 64 <= Width; }

  // The blanks that fill a tab, counted from the end of the last one. With characters 10 wide and
  // a length of 8, "abc" leaves 80 - 30 = 50, which is 5 blanks. Text that already fills the
  // length gets none.
  std::size_t BlanksOfTab(std::u16string_view since_last) const {
    const int room = TextWidth(Font, u"o") * TabLength - TextWidth(Font, since_last), blank = TextWidth(Font, u" ");
    return room > 0 && blank > 0 ? static_cast<std::size_t>(room / blank) : 0;
  }

  // Takes one line off the front of `rest`.
  void Next(std::u16string_view& rest, TLine& line) const {
    line.Text.clear(), line.Prefix = None;
    std::size_t last_tab = 0, break_at = 0;
    std::u16string_view after_break;
    std::int64_t advances = 0;
    while (!rest.empty()) {
      char16_t character = rest.front();
      rest.remove_prefix(1);
      if ((character == '\r' || character == '\n') && !Has(DT_SINGLELINE)) {
        if (character == '\r' && rest.starts_with(u'\n')) rest.remove_prefix(1);
        break;
      }
      // "&&" becomes one "&", and an "&" that ends the text stays a letter, so "a&&b&" shows as
      // "a&b&". Any other is taken out and marks the character after it; a later mark replaces an
      // earlier one.
      if (character == '&' && !Has(DT_NOPREFIX) && !rest.empty()) {
        if (!rest.starts_with(u'&')) {
          line.Prefix = line.Text.size();
          continue;
        }
        rest.remove_prefix(1);
      }
      const bool tab = character == '\t' && Has(DT_EXPANDTABS);
      // Remembers where the line would end and where the next would begin, so the blank itself
      // belongs to neither.
      if (tab || character == ' ') break_at = line.Text.size(), after_break = rest;
      const std::size_t count = tab ? BlanksOfTab(std::u16string_view(line.Text).substr(last_tab)) : 1;
      if (tab) character = ' ', last_tab = line.Text.size() + count;
      line.Text.append(count, character);
      if (!Has(DT_WORDBREAK)) continue;
      // A high surrogate is not a place to stop, even beyond the edge: its other half must come
      // onto the same line.
      if (Fits(advances += static_cast<std::int64_t>(count) * Advance(character)) || IsHighSurrogate(character))
        continue;
      // Goes back to the last blank, and the words after it are read again, with their "&".
      // Without a blank the line keeps the character that crossed the edge, so each call takes at
      // least one and the loop in LayOut comes to an end. "abcdefgh" in 35 pixels gives "abcd" and
      // "efgh".
      if (break_at > 0) line.Text.resize(break_at), rest = after_break;
      break;
    }
    // The mark may have stood before a line end, or in words that went to the next line.
    if (line.Prefix >= line.Text.size()) line.Prefix = None;
  }

  // Keeps as much of the beginning as fits before the dots and `end`.
  void Shorten(TLine& line, std::u16string end, bool at_words) const {
    end.insert(0, Dots);
    std::int64_t advances = 0;
    for (char16_t character : end) advances += Advance(character);
    std::size_t kept = 0;
    // `end` is the line's own tail, so the kept part must stop before it. "/home/rider/a.txt" in
    // 120 pixels: "/a.txt" and the dots take 90, so "/ho" is kept of at most 11 characters.
    const std::size_t most = line.Text.size() - (end.size() - Dots.size());
    while (kept < most && Fits(advances += Advance(line.Text[kept]))) ++kept;
    if (kept > 0 && IsHighSurrogate(line.Text[kept - 1])) --kept;
    // Goes back to a blank at or before the cut. Without one, or with only a leading one, the word
    // itself is cut.
    if (const std::size_t blank = line.Text.rfind(u' ', kept); at_words && blank != None && blank > 0) kept = blank;
    if (line.Prefix >= kept) line.Prefix = None;
    line.Text.replace(kept, None, end);
  }

  // False: the flags ask for no dots on this line.
  bool PutEllipsis(TLine& line, bool last) const {
    const bool single = Has(DT_SINGLELINE);
    if (single && Has(DT_PATH_ELLIPSIS)) {
      const std::size_t slash = line.Text.find_last_of(u"\\/");
      // The tail is copied into Shorten's parameter before the line changes, so it may come from
      // the line itself.
      return Shorten(line, slash == None ? u"" : line.Text.c_str() + slash, false), true;
    }
    if (!single && Has(DT_CALCRECT)) return false;
    // Word dots may come on any line, end dots only on a single or the last one.
    if (!Has(DT_WORD_ELLIPSIS) && !(Has(DT_END_ELLIPSIS) && (single || last))) return false;
    return Shorten(line, {}, Has(DT_WORD_ELLIPSIS)), true;
  }
};

void DrawLine(TCanvas& canvas, const TLine& line, TPoint at, const TRect& rect, unsigned flags) {
  const bool from_right = flags & DT_RTLREADING;
  if (flags & DT_PREFIXONLY) {
  } else if (flags & DT_NOCLIP) {
    DrawTextLine(canvas, at, line.Text, from_right);
  } else {
    // One pixel more on each side may be painted. `inside` has its origin at the clip's corner,
    // hence the subtraction below.
    const TRect clip = rect.Shrunk(-1);
    TCanvas inside(canvas, clip);
    DrawTextLine(inside, {at.X - clip.Left, at.Y - clip.Top}, line.Text, from_right);
  }
  if (line.Prefix == None || flags & DT_HIDEPREFIX) return;
  const auto [left, right] = PlaceInLine(canvas.Font, line.Text, line.Prefix, from_right);
  const int y = at.Y + FontMetrics(canvas.Font).Ascent + 1;
  canvas.FillRect({at.X + left, y, at.X + right, y + 1}, canvas.Font.Color());
}

// With DT_TABSTOP and no parameters, bits 8 to 15 of the flags are the length, and no flags: they are taken out.
int TakeTabLength(unsigned& flags, const TDrawTextParams* params) {
  if (!(flags & DT_TABSTOP)) return 8;
  if (params) return std::clamp(params->TabLength, 0, 255);
  // Left in place, these bits would be read as flags: a length of 4 is 0x400, which is
  // DT_CALCRECT, and nothing would be drawn.
  return static_cast<int>((std::exchange(flags, flags & ~0xFF00u) >> 8) & 255);
}

// Where a line begins. `before` is where the last one did: a line that is too long to be placed begins there, too.
int LeftOfLine(const TRect& rect, int width, bool has_dots, int before, unsigned flags) {
  if (!(flags & (DT_CENTER | DT_RIGHT))) return before;
  if (has_dots) return rect.Left;
  if (width >= rect.Left + rect.Right) return before;
  return std::max(rect.Left, flags & DT_CENTER ? (rect.Left + rect.Right - width) / 2 : rect.Right - width);
}

// Draws the text, or with DT_CALCRECT finds its size without a canvas. `shortened`, if given, gets the text with its
// dots. Answers the height of the lines.
int LayOut(const TFont& font, TCanvas* canvas, std::u16string_view text, TRect& rect, unsigned flags,
           TDrawTextParams* params, std::u16string* shortened) {
  // Must come before any other look at the flags, since it may take bits out of them.
  const int tab_length = TakeTabLength(flags, params);
  if (params) params->LengthDrawn = 0;
  if (text.empty()) return rect.Right = rect.Left, rect.Bottom = rect.Top, 0;

  const bool measuring = flags & DT_CALCRECT;
  if (measuring && rect.Right == 0) rect.Right = Unlimited;
  const TFontMetrics metrics = FontMetrics(font);
  const int height = metrics.Height + (flags & DT_EXTERNALLEADING ? metrics.ExternalLeading : 0);
  const TLineMaker maker{font, flags, rect.Width(), tab_length};
  TPoint at = rect.TopLeft();
  if (params && !(flags & (DT_CENTER | DT_RIGHT))) at.X += params->LeftMargin * metrics.AveCharWidth;
  if (flags & DT_SINGLELINE && !measuring) {
    if (flags & DT_BOTTOM) at.Y = rect.Bottom - height;
    // Comes second, so it wins over DT_BOTTOM. From 10 to 50 with a height of 16 the line begins
    // at 10 + 20 - 8 = 22.
    if (flags & DT_VCENTER) at.Y = rect.Top + rect.Height() / 2 - height / 2;
  }

  int widest = 0;
  TLine line;
  for (bool last = false; !last; at.Y += height) {
    const std::u16string_view from = text;
    maker.Next(text, line);
    // Unless measuring or unclipped, the last line is the one after which no whole line fits. From
    // 10 to 50 with a height of 16, the line at 26 is the last, as the next would end at 58. This
    // must be known before the dots are put.
    last = text.empty() || (!(flags & (DT_CALCRECT | DT_NOCLIP)) && rect.Bottom - height < at.Y + height);
    const bool cut = LineWidth(font, line.Text) > rect.Width() && maker.PutEllipsis(line, last);
    if (shortened) {
      // A cut line gives its new text and its old line end; any other is copied as it was, with
      // each "&" and tab.
      const std::u16string_view taken = from.substr(0, from.size() - text.size());
      if (cut) *shortened += line.Text;
      *shortened += cut ? taken.substr(taken.find_last_not_of(u"\r\n") + 1) : taken;
    }
    const int width = LineWidth(font, line.Text);
    widest = std::max(widest, width);
    at.X = LeftOfLine(rect, width, cut, at.X, flags);
    if (!measuring) DrawLine(*canvas, line, at, rect, flags);
    if (params) params->LengthDrawn += static_cast<int>(line.Text.size());
  }
  // Lines that found no room stay in the caller's text.
  if (shortened) *shortened += text;
  if (measuring) {
    rect.Right = rect.Left + widest + (params ? (params->LeftMargin + params->RightMargin) * metrics.AveCharWidth : 0);
    rect.Bottom = at.Y;
  }
  // The loop has moved `at` below the last line. With DT_VCENTER or DT_BOTTOM the space above the
  // line counts, too.
  return at.Y - rect.Top;
}

// The rectangle is a copy, because LayOut changes it for an empty text.
void DrawInColor(TCanvas& canvas, TRect rect, std::u16string_view text, unsigned flags, TColor color) {
  const TColor before = canvas.Font.Color();
  canvas.Font.SetColor(color);
  ElDrawText(canvas, text, rect, flags);
  canvas.Font.SetColor(before);
}

}  // namespace

int ElDrawText(TCanvas& canvas, std::u16string_view text, TRect& rect, unsigned flags) {
  return LayOut(canvas.Font, &canvas, text, rect, flags, nullptr, nullptr);
}

int ElDrawTextEx(TCanvas& canvas, TElFString& text, TRect& rect, unsigned flags, TDrawTextParams* params) {
  if (!(flags & DT_MODIFYSTRING)) return LayOut(canvas.Font, &canvas, text, rect, flags, params, nullptr);
  // LayOut reads from `text` while it writes, so the result needs a string of its own until it is
  // done.
  TElFString shortened;
  const int height = LayOut(canvas.Font, &canvas, text, rect, flags, params, &shortened);
  text = std::move(shortened);
  return height;
}

TSize MeasureText(const TFont& font, std::u16string_view text, unsigned flags, int width) {
  TRect rect{0, 0, width, 0};
  // DT_TABSTOP has to go: without parameters TakeTabLength would clear bits 8 to 15, DT_CALCRECT
  // among them, and LayOut would draw on the null canvas.
  LayOut(font, nullptr, text, rect, (flags & ~DT_TABSTOP) | DT_CALCRECT, nullptr, nullptr);
  return {rect.Right, rect.Bottom};
}

void DrawTextEffect(TCanvas& canvas, const TRect& rect, std::u16string_view text, TElTextDrawType type,
                    unsigned flags) {
  // The shifted copy is drawn first, so that the text covers it.
  if (type == tdtShadowed) DrawInColor(canvas, rect.Moved(2, 2), text, flags, clBtnShadow);
  if (type == tdtRaised) DrawInColor(canvas, rect.Moved(-1, -1), text, flags, clBtnHighlight);
  DrawInColor(canvas, rect, text, flags, canvas.Font.Color());
}

void DrawDisabledText(TCanvas& canvas, const TRect& rect, std::u16string_view text, unsigned flags) {
  DrawInColor(canvas, rect.Moved(1, 1), text, flags, clBtnHighlight);
  DrawInColor(canvas, rect, text, flags, clBtnShadow);
}

}  // namespace themed
