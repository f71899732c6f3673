#include "controls/themed/controls/progress_bar.h"

#include <cmath>

#include "controls/themed/base/drawing.h"

using namespace themed;

PUBLISHED(TElBiProgressBar) {
  PROPERTY(Color, clWindow);
  PROPERTY(ParentColor, false);
  PROPERTY(Scale, 100);
  PROPERTY(MinValue, 0);
  PROPERTY(DarkValue);
  PROPERTY(DarkColor, clMaroon);
  PROPERTY(DarkText, TElFString());
  PROPERTY(DarkTextColor);
  PROPERTY(DarkTextFullLine);
  PROPERTY(DarkButtonStyle);
  PROPERTY(LightValue);
  PROPERTY(LightColor, clRed);
  PROPERTY(LightText, TElFString());
  PROPERTY(LightTextColor);
  PROPERTY(LightTextFullLine);
  PROPERTY(LightButtonStyle);
  PROPERTY(Additive);
  PROPERTY(ProgressShowMode, psmAllFull);
  PROPERTY(BevelStyle);
  PROPERTY(Smooth, false);
  PROPERTY(Orientation, poHorizontal);
}

namespace {

constexpr int Segment = 8, SegmentGap = 2, ThemedInset = 4;

void DrawCentred(TCanvas& canvas, const TElFString& text, const TRect& within, unsigned flags) {
  const TSize size = MeasureText(canvas.Font, text, flags | DT_NOPREFIX);
  const TPoint at = CenterRect(size.Width, within.Width(), size.Height, within.Height()).TopLeft() + within.TopLeft();
  TRect rect = TRect::Of(at.X, at.Y, size.Width, size.Height);
  ElDrawText(canvas, text, rect, flags | DT_CENTER | DT_NOPREFIX);
}

}  // namespace

TElBiProgressBar::TElBiProgressBar(TComponent* owner) : TElFaceControl(owner) {
  SetColor(clWindow);
  SetBounds(0, 0, 100, 21);
}

void TElBiProgressBar::SetOrientation(TElProgrOrientation orientation) {
  if (Change(orientation_, orientation) && !Is(csLoading)) SetBounds(Left(), Top(), Height(), Width());
}

bool TElBiProgressBar::ReadUnpublished(std::string_view name, const TValue& value) {
  return SameText(name, "BorderStyle") || inherited::ReadUnpublished(name, value);  // of older forms
}

void TElBiProgressBar::CreateThemeHandle() {
  inherited::CreateThemeHandle();
  button_theme_.Open(this, u"BUTTON");
}

void TElBiProgressBar::FreeThemeHandle() {
  inherited::FreeThemeHandle();
  button_theme_.Close();
}

// --- Painting --------------------------------------------------------------------------------------------------------

void TElBiProgressBar::Paint(TCanvas& canvas) {
  const int inset = PaintBack(canvas);
  TRect room = ClientRect().Shrunk(inset);
  if (bevel_ != ebsNone) {
    const bool lowered = bevel_ == ebsLowered;
    DrawEdgeLines(canvas, ClientRect(), lowered ? clBtnShadow : clBtnHighlight, lowered ? clBtnHighlight : clBtnShadow);
    room = room.Shrunk(1);
  }
  if (scale_ > 0) Quietly([&] { PaintBars(canvas, room, inset); });
}

// Answers how far the bars keep from the edge.
int TElBiProgressBar::PaintBack(TCanvas& canvas) {
  const bool on_themed_window = ThemesAvailable && UseXPThemes() && Parent() && ThemeService.GetWindowTheme(Parent());
  if (on_themed_window || Transparent() || PaintImageForm(canvas)) return 0;
  if (!IsThemeApplied()) return canvas.FillRect(ClientRect(), Color()), 0;
  ThemeService.DrawThemeBackground(Theme(), canvas, PP_BAR, 0, ClientRect(), nullptr);
  return ThemedInset;
}

int TElBiProgressBar::LengthOf(const TBar& bar, int extent) const {
  if (scale_ <= min_ || extent <= 0) return 0;
  const double share = (double{0} + bar.Value - min_) * extent / (double{0} + scale_ - min_);
  const int length = static_cast<int>(std::lround(std::clamp<double>(share, 0, extent)));
  TSize size;
  if (IsThemeApplied()) ThemeService.GetThemePartSize(Theme(), nullptr, ChunkPart(), 0, nullptr, TS_TRUE, size);
  const int chunk = Upright() ? size.Height : size.Width;
  if (chunk <= 1 || length == extent) return length;
  return std::min(length / chunk * chunk + (length % chunk >= chunk / 2 ? chunk : 0), extent);
}

void TElBiProgressBar::PaintBars(TCanvas& canvas, const TRect& room, int inset) {
  const int extent = Upright() ? room.Height() : room.Width();
  const auto stretch = [&](int from, int length) {
    return room * (Upright() ? TRect{room.Left, room.Bottom - from - length, room.Right, room.Bottom - from}
                             : TRect{room.Left + from, room.Top, room.Left + from + length, room.Bottom});
  };
  const int dark_length = LengthOf(dark_, extent);
  TRect dark = stretch(0, dark_length);
  TRect light = stretch(additive_ && mode_ == psmAllFull ? dark_length : 0, LengthOf(light_, extent));
  const int middle = (Upright() ? room.Right : room.Bottom) / 2 + inset / 2;
  if (mode_ == psmDarkHalf || mode_ == psmAllHalf) (Upright() ? dark.Right : dark.Top) = middle;
  if (mode_ == psmLightHalf || mode_ == psmAllHalf) (Upright() ? light.Left : light.Bottom) = middle;
  PaintBar(canvas, dark_, dark, 0);
  PaintBar(canvas, light_, light, 1);

  const TRect line{1, Upright() ? room.Top : light.Top, ClientWidth() - 1, Upright() ? room.Bottom : light.Bottom};
  for (auto [bar, rect] : {std::pair{&dark_, dark}, {&light_, light}}) {
    canvas.Font.SetColor(bar->TextColor);
    if (bar->FullLine) DrawCentred(canvas, bar->Text, line, DT_SINGLELINE);
    if (!bar->FullLine && !rect.Empty())
      ElDrawText(canvas, bar->Text, rect, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
  }
  canvas.Font.SetColor(Font().Color());
  DrawCentred(canvas, Caption(), {1, 0, ClientWidth() - 1, ClientHeight()}, 0);
}

void TElBiProgressBar::PaintBar(TCanvas& canvas, const TBar& bar, const TRect& rect, int theme_state) {
  if (bar.Value <= 0 || rect.Empty()) return;
  if (bar.AsButton && button_theme_.Get())
    return void(ThemeService.DrawThemeBackground(button_theme_.Get(), canvas, BP_PUSHBUTTON, 0, rect, nullptr));
  if (bar.AsButton) return DrawPushButton(canvas, rect, {});
  if (IsThemeApplied()) return PaintChunks(canvas, rect, theme_state);
  if (smooth_) return canvas.FillRect(rect, bar.Color);
  for (int at = 0; at + Segment <= (Upright() ? rect.Height() : rect.Width()); at += Segment + SegmentGap)
    canvas.FillRect(Upright() ? TRect::Of(rect.Left, rect.Bottom - at - Segment, rect.Width(), Segment)
                              : TRect::Of(rect.Left + at, rect.Top, Segment, rect.Height()),
                    bar.Color);
}

// A style lays its chunks from the top; an upright bar grows from the bottom.
void TElBiProgressBar::PaintChunks(TCanvas& canvas, const TRect& rect, int theme_state) {
  if (!Upright())
    return void(ThemeService.DrawThemeBackground(Theme(), canvas, ChunkPart(), theme_state, rect, nullptr));
  const int width = rect.Width(), height = rect.Height();
  TBitmap chunks = TBitmap::Clear(width, height);
  ThemeService.DrawThemeBackground(Theme(), *chunks.Canvas(), ChunkPart(), theme_state, {0, 0, width, height}, nullptr);
  for (int y = 0; y < height / 2; ++y) std::ranges::swap_ranges(chunks.ScanLine(y), chunks.ScanLine(height - 1 - y));
  canvas.Draw(rect.Left, rect.Top, chunks);
}
