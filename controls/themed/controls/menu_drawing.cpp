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

constexpr TSize CheckMarkRoom{15, 21};  // the room for one; it makes the rows 24 high
constexpr int MenuHeight = 21, Glyph = 13;
constexpr int BarAir = 18, PopupAir = 24;  // added to every entry's own width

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

  bool Office() const { return Looks.DrawStyle == tdsOfficeXP; }
  bool HasImage() const { return Images && InRange(0, Images->Count() - 1, Item.ImageIndex()); }
  bool HasBitmap() const { return !HasImage() && !Item.Bitmap().Empty(); }
  bool HasPicture() const { return HasImage() || HasBitmap(); }
  std::optional<TSize> PictureRoom() const;  // nothing: neither it nor its brothers have pictures
  unsigned Alignment() const;

  void PrepareCanvas(TCanvas& canvas, const TRect& rect, TEntryState state) const;
  void PrepareOffice(TCanvas& canvas, TEntryState state) const;

  TElMenuItem& Item;
  TElMenuLooks::TSettings Looks;
  TMenu* Menu = nullptr;
  TRef<TImageList> Images, Masks;
  const bool Bar, Separates;
  bool Mirrored = false;
};

TEntry::TEntry(TElMenuItem& item) : Item(item), Bar(item.IsBarItem()), Separates(item.Caption() == u"-") {
  if (TElMenuLooks* own = item.Looks()) {
    Looks = own->Settings();
    Menu = &own->AsMenu();
    Images = Menu->Images(), Masks = Looks.AlphaForImages;
    Mirrored = Looks.RightToLeft || own->RunsRightToLeft();
  }
  if (auto* parent = dynamic_cast<TElMenuItem*>(item.Parent()); parent && parent->SubMenuImages())
    Images = parent->SubMenuImages(), Masks = parent->AlphaForSubMenuImages();
}

std::optional<TSize> TEntry::PictureRoom() const {
  if (HasBitmap()) return TSize{Item.Bitmap().Width(), Item.Bitmap().Height()};
  if (Images && !(Bar && Item.ImageIndex() < 0)) return TSize{Images->Width(), Images->Height()};
  return std::nullopt;
}

unsigned TEntry::Alignment() const {
  const auto* popup = dynamic_cast<TPopupMenu*>(Menu);
  if (!popup || popup->Alignment() == taLeftJustify) return DT_LEFT;
  return popup->Alignment() == taCenter ? DT_CENTER : DT_RIGHT;
}

// --- The colours of a state ------------------------------------------------------------------------------------------

void TEntry::PrepareOffice(TCanvas& canvas, TEntryState state) const {
  auto use = [&](TColor brush, TColor pen) { canvas.Brush = {brush}, canvas.Pen = {pen}; };
  const TColor face = Bar ? clBtnFace : Lighter(clBtnFace, 80);
  if (state == mesNormal || !Item.Enabled()) return use(face, face);
  if (state == mesSelected && Bar) return use(Lighter(clBtnFace, 10), tints::DarkenColor(clBtnFace, 200));
  use(Lighter(clHighlight, 70), clHighlight);
}

void TEntry::PrepareCanvas(TCanvas& canvas, const TRect& rect, TEntryState state) const {
  canvas.Font = Looks.Font;
  canvas.Font.SetColor(clMenuText);
  if (Office()) return PrepareOffice(canvas, state);
  const bool classic = Looks.DrawStyle == tdsNormal;
  if (state == mesNormal) {
    canvas.Brush = {Bar ? Item.BarColor() : classic ? clMenu : clWindow};
  } else if (classic && Bar && (IsWin98OrLater || IsWin2000OrLater) && !IsAppThemed()) {
    canvas.FillRect(rect, clBtnFace);
    if (Item.Enabled()) DrawBevel(canvas, rect, false, state == mesSelected, clBtnFace, true);
    canvas.Brush.Style = bsClear;
    if (state == mesSelected) canvas.Font.SetColor(clBtnText);
  } else {
    canvas.Brush = {clHighlight};
    return canvas.Font.SetColor(clHighlightText);
  }
  const auto* main = dynamic_cast<TElMainMenu*>(Menu);
  if (main && IsAppThemed() && !main->FormActive()) canvas.Font.SetColor(clBtnShadow);
}

// --- Painting --------------------------------------------------------------------------------------------------------

struct TEntryPainter : TEntry {
  TEntryPainter(TElMenuItem& item, TCanvas& canvas, const TRect& rect, bool selected)
      : TEntry(item), Canvas(canvas), Rect(rect), Selected(selected), Lit(selected && item.Enabled()) {}

  TRect Placed(const TRect& part) const {
    return Mirrored ? part.Moved(Rect.Left + Rect.Right - part.Left - part.Right, 0) : part;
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

  TCanvas& Canvas;
  const TRect Rect;
  const bool Selected, Lit;
};

TRect Centered(const TRect& in, TSize size) {
  return TRect::Of(in.Left + (in.Width() - size.Width) / 2, in.Top + (in.Height() - size.Height) / 2, size.Width,
                   size.Height);
}

TRect TEntryPainter::Gutter() const {
  int width = PictureRoom().value_or(TSize{Bar ? 0 : CheckMarkRoom.Width}).Width + 3;
  if (Office()) width = Rect.Height();
  if (Office() && Separates) width = Images ? Images->Height() + 7 : std::max(MenuHeight + 3, Canvas.TextHeight());
  return Placed({Rect.Left, Rect.Top, Rect.Left + width, Rect.Bottom});
}

TRect TEntryPainter::Cell() const {
  TSize size = PictureRoom().value_or(TSize{});
  if (!HasPicture() && (!Bar || Item.Checked()))
    size = {std::max(size.Width, CheckMarkRoom.Width) + !Item.Checked(), std::min(CheckMarkRoom.Height, Rect.Height())};
  if (Office() && !Bar) size = {Rect.Height() - 1, Rect.Height() - 1};
  return Centered(TRect::Of(Rect.Left + 2, Rect.Top, size.Width, Rect.Height()), size);
}

void TEntryPainter::Line() {
  Canvas.FillRect(Rect, Office() ? Lighter(clBtnFace, 80) : Looks.DrawStyle == tdsWindowsXP ? clWindow : clMenu);
  TRect place = Rect;
  if (Office()) {
    Canvas.FillRect(Gutter(), clBtnFace);
    place = Placed({Rect.Left + Gutter().Width(), Rect.Top, Rect.Right, Rect.Bottom});
  }
  Item.DoDrawText(Canvas, u"-", DT_SINGLELINE, Selected, place);
}

void TEntryPainter::Background() {
  Canvas.FillRect(Rect);
  if (!Office()) return;
  if (Bar && Item.Enabled()) {
    const TColor color = Selected ? clBtnShadow : Canvas.Pen.Color;
    Canvas.FrameRect(Rect, color);
    if (Selected && Item.Count() > 0) Canvas.FillRect({Rect.Left + 1, Rect.Bottom - 1, Rect.Right - 1, Rect.Bottom});
  } else if (Lit) {
    Canvas.FrameRect(Rect, Canvas.Pen.Color);
  } else {
    Canvas.FillRect(Gutter(), clBtnFace);
  }
}

void TEntryPainter::Picture(TRect cell) {
  if (Item.Checked() && Office()) {  // the box lies inside the square column
    cell = cell.Moved(Mirrored ? 2 : -2, 0);
    ++cell.Left, ++cell.Top;
    Canvas.FillRect(cell, Lighter(clHighlight, Lit ? 55 : 85));
    Canvas.FrameRect(cell, clHighlight);
  } else if (Item.Checked()) {
    if (!Lit) Canvas.FillRect(cell, Looks.DrawStyle == tdsWindowsXP ? clWindow : clMenu);
    if (!HasPicture()) ++cell.Left, ++cell.Top;
  } else if (Office() && !Bar) {
    cell = cell.Moved(Mirrored ? 1 : -1, 0);
  }
  if (HasImage()) return Image(cell);
  if (HasBitmap()) return OwnBitmap(cell);
  if (Item.Checked() && !(Office() && Item.ImageIndex() >= 0)) CheckMark(cell);
}

void TEntryPainter::Image(const TRect& cell) {
  const int index = Item.ImageIndex();
  if (Selected && Looks.DrawStyle == tdsNormal) {
    TRect gutter = Gutter();
    DrawEdgeEx(Canvas, gutter, BDR_RAISEDINNER, BF_RECT);
  }
  TRect place = Centered(cell, {Images->Width(), Images->Height()});
  const TRect whole = TRect::Of(0, 0, place.Width(), place.Height());
  auto on_white = [&] {
    TBitmap paper(whole.Width(), whole.Height(), pf24bit);
    DrawListImage(*paper.Canvas(), whole, *Images.Get(), Masks.Get(), index);
    return paper.Mask(clWhite);
  };
  if (!Item.Enabled()) {
    const TBitmap alpha = Masks ? Masks->GetBitmap(index) : TBitmap();
    if (alpha.Empty()) return Canvas.DrawEmbossed(place.Left, place.Top, on_white());
    return AlphaCopyRectMasked(Canvas, place, on_white(), whole, alpha, 255);
  }
  if (Office() && Selected && !Item.Checked()) {  // lifted off its shadow
    Canvas.FillMask(place.Left + 1, place.Top + 1, on_white(), clBtnShadow);
    place = place.Moved(-1, -1);
  }
  DrawListImage(Canvas, place, *Images.Get(), Masks.Get(), index);
}

void TEntryPainter::OwnBitmap(const TRect& cell) {
  TBitmap picture = Item.Bitmap();
  picture.OnChange = nullptr;
  if (!picture.HasAlpha() && picture.TransparentColor() == clNone) picture.SetTransparentColor(clDefault);
  Canvas.StretchDraw(
      Centered(cell, {std::min(picture.Width(), cell.Width()), std::min(picture.Height(), cell.Height())}), picture);
}

void TEntryPainter::CheckMark(TRect cell) {
  const TPoint at = Centered(cell, {Glyph, Glyph}).TopLeft() + TPoint{0, Mirrored ? -2 : 0};
  if (Item.RadioItem()) {
    const TColor color = Lit && Looks.DrawStyle == tdsWindowsXP ? clHighlightText : clBlack;
    Canvas.Pen = {color}, Canvas.Brush = {color};
    return Canvas.Ellipse((Office() ? TRect{3, 3, 10, 10} : TRect{2, 2, 11, 11}).Moved(at));
  }
  Canvas.Pen = {Lit ? clHighlightText : clMenuText, 2};
  Canvas.Line(at.X + 2, at.Y + 6, at.X + 5, at.Y + 10);
  Canvas.Line(at.X + 5, at.Y + 9, at.X + 11, at.Y + 2);
}

// `left`: where the picture ends, in an entry that is not mirrored.
void TEntryPainter::Texts(int left) {
  const unsigned flags = DT_SINGLELINE | DT_EXPANDTABS, side = Bar ? DT_CENTER : Alignment();
  TRect size;
  Item.DoDrawText(Canvas, Item.Caption(), flags | DT_CALCRECT | DT_NOCLIP, Selected, size);
  const int top = Rect.Top + (Rect.Height() - size.Height()) / 2;
  TRect band{left + (Bar ? 1 : 5), top, Rect.Right - 1, top + size.Height()};

  // Centred and right-aligned captions keep clear of the short cut, and of the arrow.
  if (!Bar) band.Right = Rect.Right - CheckMarkRoom.Width;
  if (!Bar && Item.ShortCut() != scNone) {
    const TElFString keys = ToWide(ShortCutToText(Item.ShortCut()));
    Item.DoDrawText(Canvas, keys, flags | DT_CALCRECT | DT_NOCLIP, Selected, size = {});
    const int end = Mirrored ? Rect.Right - 4 : band.Right;
    TRect place = Placed({end - size.Width(), band.Top, end, band.Bottom});
    Item.DoDrawText(Canvas, keys, flags | DT_RIGHT | DT_NOCLIP, Selected, place);
    band.Right -= size.Width() + Canvas.TextWidth(" ");
  }
  band = Placed(band);
  Item.DoDrawText(Canvas, Item.Caption(), flags | side, Selected, band);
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
  const bool measuring = flags & DT_CALCRECT, classic = entry.Looks.DrawStyle == tdsNormal;
  if (entry.Mirrored) flags |= DT_RTLREADING;
  if (entry.Mirrored && !entry.Bar) flags = (flags & ~DT_CENTER) | DT_RIGHT;
  if (measuring && (caption.empty() || caption == u"&")) caption += u' ';
  if (caption == u"-") {
    TRect edge = rect.Moved(0, classic ? 4 : 2);
    if (!measuring) DrawEdgeEx(canvas, edge, BDR_SUNKENOUTER | BDR_RAISEDINNER, BF_TOP);
    return;
  }
  if (Default()) canvas.Font.SetStyle(canvas.Font.Style() + TFontStyles{fsBold});
  auto draw = [&](TRect& place) {
    if (entry.Looks.Renderer) return DrawHTML(*entry.Looks.Renderer, canvas, UnderlinedInHTML(caption), flags, place);
    ElDrawText(canvas, caption, place, flags);
  };
  if (!Enabled() && !measuring) {
    if (TRect lower = rect.Moved(1, 1); classic && (!selected || entry.Bar) && !HasMenuTheme())
      canvas.Font.SetColor(clBtnHighlight), draw(lower);
    const bool unreadable = selected && ColorToRGB(clHighlight) == ColorToRGB(clBtnShadow);
    canvas.Font.SetColor(unreadable ? clBtnHighlight : clBtnShadow);
  }
  draw(rect);
}

void TElMenuItem::MeasureItem(TCanvas& canvas, int& width, int& height) {
  const TEntry entry(*this);
  canvas.Font = entry.Looks.Font;
  width = 0;
  if (entry.Separates) {
    height = entry.Looks.DrawStyle == tdsNormal ? 7 : 2;
  } else if (const auto room = entry.PictureRoom()) {
    width = room->Width;
    if (!entry.Bar) height = room->Height + (entry.Office() ? 4 : 0);
  } else if (!entry.Bar && !entry.Office()) {
    width = CheckMarkRoom.Width, height = CheckMarkRoom.Height;
  }
  const int column = width;

  TElFString text = Caption();
  if (!entry.Bar && !entry.Separates && ShortCut() != scNone) text += u' ' + ToWide(ShortCutToText(ShortCut()));
  TRect size;
  DoDrawText(canvas, text, DT_CALCRECT | DT_NOCLIP | DT_SINGLELINE | DT_EXPANDTABS | entry.Alignment(), false, size);
  width += size.Width();
  height = std::max(height + (entry.Bar ? 0 : 3), size.Height());

  if (!entry.Bar) {
    width += CheckMarkRoom.Width;
    if (!entry.HasPicture()) width += (Checked() ? 16 : 0) + (Checked() || entry.Images ? 16 : 0);
    if (entry.Office()) width += std::max(height - column, 0);
  }
  OnMeasureItem(this, canvas, width, height);
}

void TElMenuItem::DrawItem(TCanvas& canvas, const TRect& rect, bool selected) {
  if (OnDrawItem) return OnDrawItem(this, canvas, rect, selected);
  TEntryPainter painter(*this, canvas, rect, selected);
  if (painter.Separates) return painter.Line();
  painter.Background();
  const TRect cell = painter.Cell();
  painter.Picture(painter.Placed(cell));
  painter.Texts(cell.Right - 2 + (Checked() && !painter.Office() && !painter.HasPicture()));
}

TSize TElMenuItem::MeasureEntry(TCanvas& canvas) {
  TBusy busy(this);
  TSize size{0, MenuHeight};
  MeasureItem(canvas, size.Width, size.Height);
  return {size.Width + (IsBarItem() ? BarAir : PopupAir), size.Height};
}

void TElMenuItem::DrawEntry(TCanvas& canvas, const TRect& rect, TEntryState state) {
  TBusy busy(this);
  const TEntry entry(*this);
  TCanvas own(canvas, rect);
  const TRect all = TRect::Of(0, 0, rect.Width(), rect.Height());
  entry.PrepareCanvas(own, all, state);
  const TColor color = Enabled() ? own.Font.Color() : clBtnShadow;
  DrawItem(own, all, state == mesSelected);
  if (entry.Bar || Count() == 0) return;
  const TRect arrow =
      TRect::Of(entry.Mirrored ? 0 : all.Right - CheckMarkRoom.Width, 0, CheckMarkRoom.Width, all.Bottom);
  ::DrawArrow(own, arrow, entry.Mirrored ? arLeft : arRight, color);
}

TColor TElMenuItem::BarColor() const {
  return IsWinXPOrLater || (Looks() && Looks()->Settings().DrawStyle != tdsNormal) ? clBtnFace : clMenu;
}
