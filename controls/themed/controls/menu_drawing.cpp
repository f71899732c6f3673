// How a TElMenuItem measures and paints itself. An entry is laid out from left to right; for a menu that reads the
// other way its picture and the column for that are then mirrored.

#include <algorithm>

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/system_tools.h"
#include "controls/themed/base/tints.h"
#include "controls/themed/controls/glyph.h"
#include "controls/themed/controls/menus.h"
#include "platform/core/text.h"

using namespace themed;

namespace {

constexpr TSize kCheckMark{15, 21};  // the room for one; it makes the rows 24 high
constexpr int kMenuHeight = 21, kGlyph = 13;
constexpr int kBarAir = 18, kPopupAir = 24;  // added to every entry's own width

TColor Lighter(TColor color, int percent) { return tints::LightenColor(color, percent); }
bool IsAppThemed() {
  return IsWinXPOrLater && ThemesAvailable && ThemeService.IsAppThemed && ThemeService.IsAppThemed();
}

bool HasMenuTheme() {
  TThemeHandle window, menu;
  window.Open(nullptr, u"WINDOW");
  menu.Open(nullptr, u"MENU");
  return IsWinXPOrLater && (window.Get() || menu.Get());
}

TElFString UnderlinedInHTML(TElFString caption) {
  const std::size_t mark = caption.find(u'&');
  if (mark == caption.npos || mark + 1 == caption.size()) return caption;
  const char16_t underlined[] = {u'<', u'u', u'>', caption[mark + 1], u'<', u'/', u'u', u'>'};
  return caption.replace(mark, 2, underlined, std::size(underlined));
}

// An item with all that its looks depend on.
struct TEntry {
  explicit TEntry(TElMenuItem& item);

  bool Office() const { return looks.DrawStyle == tdsOfficeXP; }
  bool HasImage() const { return images && InRange(0, images->Count() - 1, item.ImageIndex()); }
  bool HasBitmap() const { return !HasImage() && !item.Bitmap().Empty(); }
  bool HasPicture() const { return HasImage() || HasBitmap(); }
  std::optional<TSize> PictureRoom() const;  // nothing: neither it nor its brothers have pictures
  unsigned Alignment() const;

  void PrepareCanvas(TCanvas& canvas, const TRect& rect, TEntryState state) const;
  void PrepareOffice(TCanvas& canvas, TEntryState state) const;

  TElMenuItem& item;
  TElMenuLooks::TSettings looks;
  TMenu* menu = nullptr;
  TRef<TImageList> images, masks;
  const bool bar, line;
  bool mirrored = false;
};

TEntry::TEntry(TElMenuItem& item) : item(item), bar(item.IsBarItem()), line(item.Caption() == u"-") {
  if (TElMenuLooks* own = item.Looks()) {
    looks = own->Settings();
    menu = &own->AsMenu();
    images = menu->Images(), masks = looks.AlphaForImages;
    mirrored = looks.RightToLeft || own->RunsRightToLeft();
  }
  if (auto* parent = dynamic_cast<TElMenuItem*>(item.Parent()); parent && parent->SubMenuImages())
    images = parent->SubMenuImages(), masks = parent->AlphaForSubMenuImages();
}

std::optional<TSize> TEntry::PictureRoom() const {
  if (HasBitmap()) return TSize{item.Bitmap().Width(), item.Bitmap().Height()};
  if (images && !(bar && item.ImageIndex() < 0)) return TSize{images->Width(), images->Height()};
  return std::nullopt;
}

unsigned TEntry::Alignment() const {
  const auto* popup = dynamic_cast<TPopupMenu*>(menu);
  if (!popup || popup->Alignment() == taLeftJustify) return DT_LEFT;
  return popup->Alignment() == taCenter ? DT_CENTER : DT_RIGHT;
}

// --- The colours of a state ------------------------------------------------------------------------------------------

void TEntry::PrepareOffice(TCanvas& canvas, TEntryState state) const {
  auto use = [&](TColor brush, TColor pen) { canvas.Brush = {brush}, canvas.Pen = {pen}; };
  const TColor face = bar ? clBtnFace : Lighter(clBtnFace, 80);
  if (state == mesNormal || !item.Enabled()) return use(face, face);
  if (state == mesSelected && bar) return use(Lighter(clBtnFace, 10), tints::DarkenColor(clBtnFace, 200));
  use(Lighter(clHighlight, 70), clHighlight);
}

void TEntry::PrepareCanvas(TCanvas& canvas, const TRect& rect, TEntryState state) const {
  canvas.Font = looks.Font;
  canvas.Font.SetColor(clMenuText);
  if (Office()) return PrepareOffice(canvas, state);
  const bool classic = looks.DrawStyle == tdsNormal;
  if (state == mesNormal) {
    canvas.Brush = {bar ? item.BarColor() : classic ? clMenu : clWindow};
  } else if (classic && bar && (IsWin98OrLater || IsWin2000OrLater) && !IsAppThemed()) {
    canvas.FillRect(rect, clBtnFace);
    if (item.Enabled()) DrawBevel(canvas, rect, false, state == mesSelected, clBtnFace, true);
    canvas.Brush.Style = bsClear;
    if (state == mesSelected) canvas.Font.SetColor(clBtnText);
  } else {
    canvas.Brush = {clHighlight};
    return canvas.Font.SetColor(clHighlightText);
  }
  const auto* main = dynamic_cast<TElMainMenu*>(menu);
  if (main && IsAppThemed() && !main->FormActive()) canvas.Font.SetColor(clBtnShadow);
}

// --- Painting --------------------------------------------------------------------------------------------------------

struct TEntryPainter : TEntry {
  TEntryPainter(TElMenuItem& item, TCanvas& canvas, const TRect& rect, bool selected)
      : TEntry(item), canvas(canvas), rect(rect), selected(selected), lit(selected && item.Enabled()) {}

  TRect Placed(const TRect& part) const {
    return mirrored ? part.Moved(rect.Left + rect.Right - part.Left - part.Right, 0) : part;
  }
  TRect Gutter() const;
  TRect Cell() const;
  void Line();
  void Background();
  void Picture(TRect cell);
  void Image(const TRect& cell);
  void OwnBitmap(const TRect& cell);
  void CheckMark(TRect cell);
  void Texts(int left);

  TCanvas& canvas;
  const TRect rect;
  const bool selected, lit;
};

TRect Centered(const TRect& in, TSize size) {
  return TRect::Of(in.Left + (in.Width() - size.Width) / 2, in.Top + (in.Height() - size.Height) / 2, size.Width,
                   size.Height);
}

TRect TEntryPainter::Gutter() const {
  int width = PictureRoom().value_or(TSize{bar ? 0 : kCheckMark.Width}).Width + 3;
  if (Office()) width = rect.Height();
  if (Office() && line) width = images ? images->Height() + 7 : std::max(kMenuHeight + 3, canvas.TextHeight());
  return Placed({rect.Left, rect.Top, rect.Left + width, rect.Bottom});
}

TRect TEntryPainter::Cell() const {
  TSize size = PictureRoom().value_or(TSize{});
  if (!HasPicture() && (!bar || item.Checked()))
    size = {std::max(size.Width, kCheckMark.Width) + !item.Checked(), std::min(kCheckMark.Height, rect.Height())};
  if (Office() && !bar) size = {rect.Height() - 1, rect.Height() - 1};
  return Centered(TRect::Of(rect.Left + 2, rect.Top, size.Width, rect.Height()), size);
}

void TEntryPainter::Line() {
  canvas.FillRect(rect, Office() ? Lighter(clBtnFace, 80) : looks.DrawStyle == tdsWindowsXP ? clWindow : clMenu);
  TRect place = rect;
  if (Office()) {
    canvas.FillRect(Gutter(), clBtnFace);
    place = Placed({rect.Left + Gutter().Width(), rect.Top, rect.Right, rect.Bottom});
  }
  item.DoDrawText(canvas, u"-", DT_SINGLELINE, selected, place);
}

void TEntryPainter::Background() {
  canvas.FillRect(rect);
  if (!Office()) return;
  if (bar && item.Enabled()) {
    const TColor color = selected ? clBtnShadow : canvas.Pen.Color;
    canvas.FrameRect(rect, color);
    if (selected && item.Count() > 0) canvas.FillRect({rect.Left + 1, rect.Bottom - 1, rect.Right - 1, rect.Bottom});
  } else if (lit) {
    canvas.FrameRect(rect, canvas.Pen.Color);
  } else {
    canvas.FillRect(Gutter(), clBtnFace);
  }
}

void TEntryPainter::Picture(TRect cell) {
  if (item.Checked() && Office()) {  // the box lies inside the square column
    cell = cell.Moved(mirrored ? 2 : -2, 0);
    ++cell.Left, ++cell.Top;
    canvas.FillRect(cell, Lighter(clHighlight, lit ? 55 : 85));
    canvas.FrameRect(cell, clHighlight);
  } else if (item.Checked()) {
    if (!lit) canvas.FillRect(cell, looks.DrawStyle == tdsWindowsXP ? clWindow : clMenu);
    if (!HasPicture()) ++cell.Left, ++cell.Top;
  } else if (Office() && !bar) {
    cell = cell.Moved(mirrored ? 1 : -1, 0);
  }
  if (HasImage()) return Image(cell);
  if (HasBitmap()) return OwnBitmap(cell);
  if (item.Checked() && !(Office() && item.ImageIndex() >= 0)) CheckMark(cell);
}

void TEntryPainter::Image(const TRect& cell) {
  const int index = item.ImageIndex();
  if (selected && looks.DrawStyle == tdsNormal) {
    TRect gutter = Gutter();
    DrawEdgeEx(canvas, gutter, BDR_RAISEDINNER, BF_RECT);
  }
  TRect place = Centered(cell, {images->Width(), images->Height()});
  const TRect whole = TRect::Of(0, 0, place.Width(), place.Height());
  auto on_white = [&] {
    TBitmap paper(whole.Width(), whole.Height(), pf24bit);
    DrawListImage(*paper.Canvas(), whole, *images.Get(), masks.Get(), index);
    return paper.Mask(clWhite);
  };
  if (!item.Enabled()) {
    const TBitmap alpha = masks ? masks->GetBitmap(index) : TBitmap();
    if (alpha.Empty()) return canvas.DrawEmbossed(place.Left, place.Top, on_white());
    return AlphaCopyRectMasked(canvas, place, on_white(), whole, alpha, 255);
  }
  if (Office() && selected && !item.Checked()) {  // lifted off its shadow
    canvas.FillMask(place.Left + 1, place.Top + 1, on_white(), clBtnShadow);
    place = place.Moved(-1, -1);
  }
  DrawListImage(canvas, place, *images.Get(), masks.Get(), index);
}

void TEntryPainter::OwnBitmap(const TRect& cell) {
  TBitmap picture = item.Bitmap();
  picture.OnChange = nullptr;
  if (!picture.HasAlpha() && picture.TransparentColor() == clNone) picture.SetTransparentColor(clDefault);
  canvas.StretchDraw(
      Centered(cell, {std::min(picture.Width(), cell.Width()), std::min(picture.Height(), cell.Height())}), picture);
}

void TEntryPainter::CheckMark(TRect cell) {
  const TPoint at = Centered(cell, {kGlyph, kGlyph}).TopLeft() + TPoint{0, mirrored ? -2 : 0};
  if (item.RadioItem()) {
    const TColor color = lit && looks.DrawStyle == tdsWindowsXP ? clHighlightText : clBlack;
    canvas.Pen = {color}, canvas.Brush = {color};
    return canvas.Ellipse((Office() ? TRect{3, 3, 10, 10} : TRect{2, 2, 11, 11}).Moved(at));
  }
  canvas.Pen = {lit ? clHighlightText : clMenuText, 2};
  canvas.Line(at.X + 2, at.Y + 6, at.X + 5, at.Y + 10);
  canvas.Line(at.X + 5, at.Y + 9, at.X + 11, at.Y + 2);
}

// `left`: where the picture ends, in an entry that is not mirrored.
void TEntryPainter::Texts(int left) {
  const unsigned flags = DT_SINGLELINE | DT_EXPANDTABS, side = bar ? DT_CENTER : Alignment();
  TRect size;
  item.DoDrawText(canvas, item.Caption(), flags | DT_CALCRECT | DT_NOCLIP, selected, size);
  const int top = rect.Top + (rect.Height() - size.Height()) / 2;
  TRect band{left + (bar ? 1 : 5), top, rect.Right - 1, top + size.Height()};

  // Centred and right-aligned captions keep clear of the short cut, and of the arrow.
  if (!bar) band.Right = rect.Right - kCheckMark.Width;
  if (!bar && item.ShortCut() != scNone) {
    const TElFString keys = ToWide(ShortCutToText(item.ShortCut()));
    item.DoDrawText(canvas, keys, flags | DT_CALCRECT | DT_NOCLIP, selected, size = {});
    const int end = mirrored ? rect.Right - 4 : band.Right;
    TRect place = Placed({end - size.Width(), band.Top, end, band.Bottom});
    item.DoDrawText(canvas, keys, flags | DT_RIGHT | DT_NOCLIP, selected, place);
    band.Right -= size.Width() + canvas.TextWidth(" ");
  }
  band = Placed(band);
  item.DoDrawText(canvas, item.Caption(), flags | side, selected, band);
}

void DrawHTML(TElHTMLRender& renderer, TCanvas& canvas, const TElFString& text, unsigned flags, TRect& rect) {
  TElHTMLData& data = renderer.Data();
  data.TakeLooks(canvas.Font, data.LinkColor, data.LinkStyle);
  renderer.Prepare(text, 0, false);
  TRect place = Centered(rect, {data.TextWidth, data.TextHeight});
  if (!(flags & DT_CENTER))
    place = place.Moved(flags & DT_RIGHT ? rect.Right - place.Right : rect.Left - place.Left, 0);
  if (flags & DT_CALCRECT)
    rect = place;
  else
    renderer.Draw(canvas, {}, place);
}

}  // namespace

void TElMenuItem::DoDrawText(TCanvas& canvas, TElFString caption, unsigned flags, bool selected, TRect& rect) {
  const TEntry entry(*this);
  const bool measuring = flags & DT_CALCRECT, classic = entry.looks.DrawStyle == tdsNormal;
  if (entry.mirrored) flags |= DT_RTLREADING;
  if (entry.mirrored && !entry.bar) flags = (flags & ~DT_CENTER) | DT_RIGHT;
  if (measuring && (caption.empty() || caption == u"&")) caption += u' ';
  if (caption == u"-") {
    TRect edge = rect.Moved(0, classic ? 4 : 2);
    if (!measuring) DrawEdgeEx(canvas, edge, BDR_SUNKENOUTER | BDR_RAISEDINNER, BF_TOP);
    return;
  }
  if (Default()) canvas.Font.SetStyle(canvas.Font.Style() + TFontStyles{fsBold});
  auto draw = [&](TRect& place) {
    if (entry.looks.Renderer) return DrawHTML(*entry.looks.Renderer, canvas, UnderlinedInHTML(caption), flags, place);
    ElDrawText(canvas, caption, place, flags);
  };
  if (!Enabled() && !measuring) {
    if (TRect lower = rect.Moved(1, 1); classic && (!selected || entry.bar) && !HasMenuTheme())
      canvas.Font.SetColor(clBtnHighlight), draw(lower);
    const bool unreadable = selected && ColorToRGB(clHighlight) == ColorToRGB(clBtnShadow);
    canvas.Font.SetColor(unreadable ? clBtnHighlight : clBtnShadow);
  }
  draw(rect);
}

void TElMenuItem::MeasureItem(TCanvas& canvas, int& width, int& height) {
  const TEntry entry(*this);
  canvas.Font = entry.looks.Font;
  width = 0;
  if (entry.line) {
    height = entry.looks.DrawStyle == tdsNormal ? 7 : 2;
  } else if (const auto room = entry.PictureRoom()) {
    width = room->Width;
    if (!entry.bar) height = room->Height + (entry.Office() ? 4 : 0);
  } else if (!entry.bar && !entry.Office()) {
    width = kCheckMark.Width, height = kCheckMark.Height;
  }
  const int column = width;

  TElFString text = Caption();
  if (!entry.bar && !entry.line && ShortCut() != scNone) text += u' ' + ToWide(ShortCutToText(ShortCut()));
  TRect size;
  DoDrawText(canvas, text, DT_CALCRECT | DT_NOCLIP | DT_SINGLELINE | DT_EXPANDTABS | entry.Alignment(), false, size);
  width += size.Width();
  height = std::max(height + (entry.bar ? 0 : 3), size.Height());

  if (!entry.bar) {
    width += kCheckMark.Width;
    if (!entry.HasPicture()) width += (Checked() ? 16 : 0) + (Checked() || entry.images ? 16 : 0);
    if (entry.Office()) width += std::max(height - column, 0);
  }
  OnMeasureItem(this, canvas, width, height);
}

void TElMenuItem::DrawItem(TCanvas& canvas, const TRect& rect, bool selected) {
  if (OnDrawItem) return OnDrawItem(this, canvas, rect, selected);
  TEntryPainter painter(*this, canvas, rect, selected);
  if (painter.line) return painter.Line();
  painter.Background();
  const TRect cell = painter.Cell();
  painter.Picture(painter.Placed(cell));
  painter.Texts(cell.Right - 2 + (Checked() && !painter.Office() && !painter.HasPicture()));
}

TSize TElMenuItem::MeasureEntry(TCanvas& canvas) {
  TBusy busy(this);
  TSize size{0, kMenuHeight};
  MeasureItem(canvas, size.Width, size.Height);
  return {size.Width + (IsBarItem() ? kBarAir : kPopupAir), size.Height};
}

void TElMenuItem::DrawEntry(TCanvas& canvas, const TRect& rect, TEntryState state) {
  TBusy busy(this);
  const TEntry entry(*this);
  TCanvas own(canvas, rect);
  const TRect all = TRect::Of(0, 0, rect.Width(), rect.Height());
  entry.PrepareCanvas(own, all, state);
  const TColor color = Enabled() ? own.Font.Color() : clBtnShadow;
  DrawItem(own, all, state == mesSelected);
  if (entry.bar || Count() == 0) return;
  const TRect arrow = TRect::Of(entry.mirrored ? 0 : all.Right - kCheckMark.Width, 0, kCheckMark.Width, all.Bottom);
  ::DrawArrow(own, arrow, entry.mirrored ? arLeft : arRight, color);
}

TColor TElMenuItem::BarColor() const {
  return IsWinXPOrLater || (Looks() && Looks()->Settings().DrawStyle != tdsNormal) ? clBtnFace : clMenu;
}
