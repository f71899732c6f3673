#include "controls/themed/controls/html_render.h"

#include <span>

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/text_line.h"
#include "controls/themed/controls/html_parser.h"

using namespace themed;

namespace {

constexpr int LargestText = 1 << 28;  // sums of sizes stop here

int Sum(int a, int b) { return std::min(a + b, LargestText); }

// The break at `first` and what follows it up to the next one.
template <class Item>
std::span<Item> LineAt(std::span<Item> items, std::size_t first) {
  std::size_t end = first + 1;
  while (end < items.size() && !items[end].IsBreak()) ++end;
  return items.subspan(first, end - first);
}

void LayOutLine(const TElHTMLData& data, std::span<TElHTMLItem> line) {
  TElHTMLItem& head = line.front();
  const bool keeps_a_line = line.size() == 1 && head.ItemType != hitPara && head.ItemType != hitListStart;
  int width = head.Indent, height = 0, descent = 0;
  for (TElHTMLItem& item : line) {
    item.Width = WidthOfItem(data, item);
    if (item.ItemType == hitText || keeps_a_line) {
      const TFontMetrics font = FontMetrics(data.FontOf(item));
      const bool lowered = !keeps_a_line && item.IsSubscript, raised = !keeps_a_line && item.IsSuperscript;
      item.Height = font.Height + (lowered ? font.Height / 4 : raised ? 2 * font.Height / 3 : 0);
      descent = std::max(descent, font.Descent + (lowered ? font.Height / 4 : raised ? -font.Height / 2 : 0));
    }
    width = Sum(width, item.Width);
    height = std::max(height, item.Height);
  }
  head.Width = width, head.Height = height, head.Descent = descent;
}

int StartOfLine(const TElHTMLItem& head, int room) {
  const int free = std::max(head.Width, room) - head.Width - 1;
  return head.Align == taCenter ? free / 2 : head.Align == taRightJustify ? free : head.Indent;
}

TColor StandingOut(TColor color, TColor background) {
  if (background == clNone) return color;
  const int towards = ColorToHLS(background).Lightness > 128 ? 0 : 255;
  return RGB((GetRValue(color) + towards) / 2, (GetGValue(color) + towards) / 2, (GetBValue(color) + towards) / 2);
}

void DrawBullet(TCanvas& canvas, const TElHTMLData& data, const TElHTMLItem& head, TPoint at) {
  const int size = WidthOfItem(data, head);
  canvas.Pen.Style = psClear;
  canvas.Brush = {head.Color};
  canvas.Ellipse(TRect::Of(at.X - size - 1, at.Y + head.Descent + (head.Height - head.Descent - size) / 2, size, size));
}

void DrawRun(TCanvas& canvas, const TElHTMLData& data, const TElHTMLItem& run, int x, int baseline,
             TColor adjust_from) {
  canvas.Font = data.FontOf(run);
  canvas.Font.SetColor(StandingOut(run.IsLink ? data.LinkColor : run.Color, adjust_from));
  const TFontMetrics font = FontMetrics(canvas.Font);
  const int top = baseline - font.Ascent +
                  (run.IsSubscript     ? font.Height / 4
                   : run.IsSuperscript ? -font.Height / 2
                                       : 0);
  canvas.FillRect(TRect::Of(x, top, run.Width - 1, font.Height), run.BgColor);
  DrawTextLine(canvas, {x, top}, run.Text, false);
}

void DrawPicture(TCanvas& canvas, const TBitmap& picture, const TElHTMLItem& item, TPoint at) {
  const TColor left_out = picture.HasAlpha() ? clNone : picture.Pixel(0, picture.Height() - 1);
  DrawTransparentBitmapEx(canvas, picture, at.X, at.Y, {0, 0, item.Width, item.Height}, left_out);
}

}  // namespace

void TElHTMLData::TakeLooks(const TFont& font, TColor link_color, TFontStyles link_style) {
  FontName = font.Name(), FontHeight = font.Height(), Style = font.Style(), Color = font.Color();
  LinkColor = link_color, LinkStyle = link_style;
}

TFont TElHTMLData::FontOf(const TElHTMLFormat& format) const {
  const int smaller = format.IsSubscript || format.IsSuperscript ? 2 * std::clamp(format.FontHeight, -1, 1) : 0;
  TFont font;
  font.SetName(format.FontName);
  font.SetHeight(format.FontHeight - smaller);
  font.SetStyle(format.IsLink ? LinkStyle : format.Style);
  return font;
}

void TElHTMLRender::TriggerImageNeededEvent(const TElFString& source, TBitmap*& image) {
  image = nullptr;
  OnImageNeeded(this, source, image);
}

// Here and in Draw the work is done on a copy: a handler of OnImageNeeded may prepare another text meanwhile.
void TElHTMLRender::Prepare(const TElFString& text, int max_width, bool auto_wrap) {
  data_.Items.clear();
  data_.TextWidth = data_.TextHeight = 0;
  TElHTMLData data = data_;
  try {
    data.Items = ParseHTML(TElFString(text), data, auto_wrap ? std::optional(max_width) : std::nullopt,
                           [this](const TElFString& source) {
                             TBitmap* image = nullptr;
                             return TriggerImageNeededEvent(source, image), image;
                           });
  } catch (const std::exception&) {
    throw Exception("DoZode HTML engine error - the text is not valid HTML");
  }
  for (std::size_t first = 0; first < data.Items.size();) {
    const std::span line = LineAt(std::span(data.Items), first);
    LayOutLine(data, line);
    data.TextWidth = std::max(data.TextWidth, line.front().Width);
    data.TextHeight = Sum(data.TextHeight, line.front().Height);
    first += line.size();
  }
  data_ = std::move(data);
}

void TElHTMLRender::Draw(TCanvas& whole, TPoint origin, const TRect& rect, TColor adjust_from) {
  const TElHTMLData data = data_;
  const int room = rect.Width() + 1;
  TCanvas canvas(whole, TRect::Of(rect.Left, rect.Top, room, rect.Height() + 1));
  TPoint at{0, -origin.Y};
  for (std::size_t first = 0; first < data.Items.size() && at.Y <= rect.Height();) {
    const std::span line = LineAt(std::span(data.Items), first);
    const TElHTMLItem& head = line.front();
    at.X = StartOfLine(head, room) - origin.X;
    if (head.ItemType == hitListItem) DrawBullet(canvas, data, head, at);
    for (const TElHTMLItem& item : line.subspan(1)) {
      if (at.X > room) break;
      if (item.ItemType == hitText) {
        DrawRun(canvas, data, item, at.X, at.Y + head.Height - head.Descent, adjust_from);
      } else if (item.ItemType == hitRule) {
        const int right = item.Width ? at.X + item.Width : std::max(head.Width, room) - origin.X;
        const int y = at.Y + head.Height / 2;
        canvas.FillRect({at.X, y, right, y + 1}, clBtnShadow);
        canvas.FillRect({at.X, y + 1, right, y + 2}, clBtnFace);
      } else if (TBitmap* picture = nullptr; TriggerImageNeededEvent(item.Text, picture), picture) {
        DrawPicture(canvas, *picture, item, at);
      }
      at.X += item.Width;
    }
    at.Y += head.Height;
    first += line.size();
  }
}

const TElHTMLItem* TElHTMLRender::ItemAt(TPoint point, TPoint origin, const TRect& rect) const {
  point = point + origin;
  int bottom = 0;
  for (std::size_t first = 0; first < data_.Items.size();) {
    const std::span line = LineAt(std::span(data_.Items), first);
    first += line.size();
    if ((bottom = Sum(bottom, line.front().Height)) <= point.Y) continue;
    int x = StartOfLine(line.front(), rect.Width());
    for (const TElHTMLItem& item : line.subspan(1)) {
      const bool text = item.ItemType == hitText;
      const int height = text ? FontMetrics(data_.FontOf(item)).Height : item.Height;
      const int foot = bottom - (text && item.IsSuperscript ? height / 2 : 0);
      if (TRect{x, foot - height, x + item.Width + 1, foot + 1}.Contains(point)) return &item;
      x = Sum(x, item.Width);
    }
    break;
  }
  return nullptr;
}

bool TElHTMLRender::IsLinkAt(TPoint point, TPoint origin, const TRect& rect, TElFString& href) const {
  const TElHTMLItem* item = ItemAt(point, origin, rect);
  const bool link = item && item->IsLink;
  href = link ? item->LinkRef : u"";
  return link;
}
