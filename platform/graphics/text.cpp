#include "platform/graphics/text.h"

#include "platform/core/text.h"

namespace {

// One laid out line: what is drawn, and where the underlined character stands in it.
struct TTextLine {
  std::u16string Text;
  int Prefix = -1;
  int Width = 0;
};

class TLayout {
 public:
  TLayout(const TFont& font, std::u16string_view text, int width, TTextFlags flags)
      : font_(font),
        rest_(text),
        flags_(flags),
        breaks_(flags.Has(tfWordBreak) && !flags.Has(tfSingleLine) && width > 0),
        width_(width),
        tab_(TextWidth(font, u"x") * 8) {}

  std::vector<TTextLine> Lines() {
    std::vector<TTextLine> lines;
    do lines.push_back(Next());
    while (more_);
    return lines;
  }

 private:
  int Advance(char16_t c) const { return TextMeasurer().Advance(font_.Face(), c); }

  TTextLine Next() {
    TTextLine line;
    int width = 0;                     // in 1/64 pixel, like all advances
    std::size_t blank = 0, after = 0;  // the last place to break: the line's length there, the rest behind it
    std::size_t folder = 0, file = 0;  // the same in a path that is longer than the line
    more_ = false;
    for (std::size_t i = 0; i < rest_.size(); ++i) {
      char16_t c = rest_[i];
      if ((c == '\r' || c == '\n') && !flags_.Has(tfSingleLine)) {
        const bool pair = c == '\r' && i + 1 < rest_.size() && rest_[i + 1] == '\n';
        return Finish(line, line.Text.size(), i + (pair ? 2 : 1));
      }
      if (c == '&' && !flags_.Has(tfNoPrefix) && i + 1 < rest_.size()) {
        c = rest_[++i];
        if (c != '&') line.Prefix = static_cast<int>(line.Text.size());
      }
      if (c == '\t' && flags_.Has(tfExpandTabs)) {
        blank = line.Text.size();
        after = i + 1;
        const int stop = (width / 64 / tab_ + 1) * tab_ * 64;
        do line.Text += u' ', width += Advance(u' ');
        while (width + Advance(u' ') <= stop);
        continue;
      }
      if (c == ' ') {
        blank = line.Text.size();
        after = i + 1;
      }
      line.Text += c;
      width += Advance(c);
      if (!breaks_ || c == ' ' || (width + 32) / 64 <= width_) {
        if (c == '/' && line.Text.size() > 1) folder = line.Text.size(), file = i + 1;
        continue;
      }
      if (blank > 0) return Finish(line, blank, after);
      if (folder > 0) return Finish(line, folder, file);
      if (line.Text.size() > 1) return Finish(line, line.Text.size() - 1, i);
    }
    rest_ = {};
    line.Width = TextWidth(font_, line.Text);
    return line;
  }

  TTextLine Finish(TTextLine& line, std::size_t length, std::size_t consumed) {
    line.Text.resize(length);
    if (line.Prefix >= static_cast<int>(length)) line.Prefix = -1;
    line.Width = TextWidth(font_, line.Text);
    rest_.remove_prefix(consumed);
    more_ = true;
    return line;
  }

  const TFont& font_;
  std::u16string_view rest_;
  TTextFlags flags_;
  bool breaks_;  // where a word would go beyond `width_`
  int width_, tab_;
  bool more_ = false;
};

void Shorten(const TFont& font, TTextLine& line, int width) {
  const int dots = TextWidth(font, u"...");
  while (!line.Text.empty() && TextWidth(font, line.Text) + dots > width) line.Text.pop_back();
  if (line.Prefix >= static_cast<int>(line.Text.size())) line.Prefix = -1;
  line.Text += u"...";
  line.Width = TextWidth(font, line.Text);
}

}  // namespace

int DrawText(TCanvas& canvas, std::u16string_view text, const TRect& rect, TTextFlags flags) {
  if (canvas.Mirrored()) {  // its place is another one; its lines run as always, from the other side
    const TRect placed = canvas.Placed(rect);
    if (!flags.Has(tfCenter)) flags = flags.Has(tfRight) ? flags - TTextFlags{tfRight} : flags + TTextFlags{tfRight};
    canvas.SetMirrored(false);
    const int height = DrawText(canvas, text, placed, flags);
    canvas.SetMirrored(true);
    return height;
  }
  const TFontMetrics metrics = FontMetrics(canvas.Font);
  std::vector<TTextLine> lines = TLayout(canvas.Font, text, rect.Width(), flags).Lines();
  const int height = metrics.Height * static_cast<int>(lines.size());
  int y = rect.Top;
  if (flags.Has(tfSingleLine) && flags.Has(tfVCenter)) y += (rect.Height() - height) / 2;
  if (flags.Has(tfSingleLine) && flags.Has(tfBottom)) y = rect.Bottom - height;

  TCanvas clipped(canvas, flags.Has(tfNoClip) ? canvas.ClipRect() : rect);
  const TPoint corner = flags.Has(tfNoClip) ? canvas.ClipRect().TopLeft() : rect.TopLeft();
  for (TTextLine& line : lines) {
    if (y >= rect.Bottom && !flags.Has(tfNoClip)) break;
    if (flags.Has(tfEditControl) && y + metrics.Height > rect.Bottom && y > rect.Top) break;
    if (flags.Has(tfEndEllipsis) && line.Width > rect.Width()) Shorten(canvas.Font, line, rect.Width());
    int x = rect.Left;
    if (flags.Has(tfCenter)) x += (rect.Width() - line.Width) / 2;
    if (flags.Has(tfRight)) x = rect.Right - line.Width;
    clipped.TextOut(x - corner.X, y - corner.Y, line.Text);
    if (line.Prefix >= 0) {
      const std::u16string_view drawn = line.Text;
      const auto prefix = static_cast<std::size_t>(line.Prefix);
      const int left = TextWidth(canvas.Font, drawn.substr(0, prefix)),
                right = TextWidth(canvas.Font, drawn.substr(0, prefix + 1));
      const int under = y + metrics.Ascent + 1;
      clipped.FillRect(TRect{x + left, under, x + right, under + 1}.Moved(-corner.X, -corner.Y), canvas.Font.Color());
    }
    y += metrics.Height;
  }
  return height;
}

int DrawText(TCanvas& canvas, std::string_view text, const TRect& rect, TTextFlags flags) {
  return DrawText(canvas, ToWide(text), rect, flags);
}

TSize CalcText(const TFont& font, std::u16string_view text, int width, TTextFlags flags) {
  TSize size;
  for (const TTextLine& line : TLayout(font, text, width, flags).Lines()) {
    size.Width = std::max(size.Width, line.Width);
    size.Height += FontMetrics(font).Height;
  }
  return size;
}

TSize CalcText(const TFont& font, std::string_view text, int width, TTextFlags flags) {
  return CalcText(font, ToWide(text), width, flags);
}

char Accelerator(std::string_view caption) {
  for (std::size_t i = 0; i + 1 < caption.size(); ++i) {
    if (caption[i] != '&') continue;
    if (caption[++i] != '&') return LowerCase(caption[i]);
  }
  return 0;
}

bool IsAccel(char character, std::string_view caption) {
  return character && Accelerator(caption) == LowerCase(character);
}

std::string StripHotkey(std::string_view caption) {
  std::string stripped;
  for (std::size_t i = 0; i < caption.size(); ++i) {
    if (caption[i] == '&' && i + 1 < caption.size()) ++i;
    stripped += caption[i];
  }
  return stripped;
}
