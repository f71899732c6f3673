#pragma once

#include <array>
#include <optional>
#include <vector>

#include "platform/graphics/canvas.h"

class TEffectBitmap;

using TPackedPixel = std::uint32_t;  // 0xRRGGBB, where a TColor has red lowest
TColor PixelToColor(TPackedPixel pixel);
TPackedPixel ColorToPixel(TColor color);

// Hears of every change of the bitmaps that it was added to.
class TBitmapNotifier {
 public:
  virtual ~TBitmapNotifier() = default;
  virtual void Change(TEffectBitmap& bitmap) = 0;
};

// A picture of 24 bits a pixel with effects that change it in place. What it draws can be stretched coarsely or
// smoothly, tiled, or leave out one colour. The suites' own bitmap classes are this one under their names.
class TEffectBitmap : public TGraphic {
  CLASS_OF(TEffectBitmap, TGraphic)
 public:
  TEffectBitmap() { pixels_.SetPixelFormat(pf24bit); }
  TEffectBitmap(const TEffectBitmap& other) : TEffectBitmap() { Assign(other); }
  TEffectBitmap& operator=(const TEffectBitmap& other) { return Assign(other), *this; }

  // A bitmap, another TEffectBitmap, what a picture holds, or any graphic, which is drawn first. An empty one empties
  // this.
  void Assign(const TObject& source) override;
  void LoadFromBitmap(const TBitmap& source);
  void LoadFromGraphic(const TGraphic& source);                // as it looks on white
  void LoadFromAssigned(const TObject& source);                // whatever a TBitmap takes
  TPixelFormat PixelFormat() const { return source_format_; }  // of what came in
  void SaveToBitmap(TBitmap& target) const;  // in the format and, as far as it can, the palette that came in
  void LoadFromBits(std::span<const std::uint8_t> rows, TSize size);  // as Row has them; what is missing is white
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) const override;

  int Width() const override { return pixels_.Width(); }
  int Height() const override { return pixels_.Height(); }
  void SetSize(int width, int height) override;  // white
  void SetDimensions(int width, int height);     // the same, but only when the size differs
  void Resize(int width, int height);            // the picture stretched to the new size
  void FreeImage() { SetSize(0, 0); }
  void Clear() { FreeImage(); }

  // Puts the picture away, and gets it back: between the two the bitmap is empty, and may be another one.
  void SaveData();
  void RestoreData();  // nothing when there is none
  void FreeSavedData() { saved_.reset(); }
  bool HasSavedData() const { return saved_ && !saved_->Empty(); }

  // For more than the one OnChange. A notifier must be taken out before it goes.
  void AddNotifier(TBitmapNotifier& notifier) { notifiers_.push_back(&notifier); }
  void RemoveNotifier(TBitmapNotifier& notifier) { std::erase(notifiers_, &notifier); }
  void NotifyChange();
  void Changed() override;

  // Blue, green, red, from the left; filled up to a multiple of four bytes.
  std::span<std::uint8_t> Row(int row) { return pixels_.ScanLine(row); }
  TColor Pixel(int x, int y) const { return pixels_.Pixel(x, y); }
  std::unique_ptr<TCanvas> Canvas() { return pixels_.Canvas(); }

  const TBitmap& Bitmap() const { return pixels_; }

  bool SmoothStretching = false;
  bool Transparent = false;          // leaves out TransparentColor
  TColor TransparentColor = clNone;  // clNone: that of the top left pixel
  TColor KeyColor() const { return TransparentColor == clNone ? Pixel(0, 0) : TransparentColor; }

  // Stored only: screens have all colours.
  bool RespectPalette = false, UseHalftonePalette = false;

  // At its own size or stretched, as the two settings say. The others do what their names say, whatever the settings.
  void Draw(TCanvas& canvas, const TRect& target) const override;
  void StretchDraw(TCanvas& canvas, const TRect& target) const { DrawStretched(canvas, target, false); }
  void SmoothStretchDraw(TCanvas& canvas, const TRect& target) const { DrawStretched(canvas, target, true); }
  void TransparentDraw(TCanvas& canvas, const TRect& target) const;
  TBitmap Stretched(int width, int height, bool smooth) const;  // smooth: each pixel mixed from its four nearest
  void TileDraw(TCanvas& canvas, const TRect& target) const;    // from the rectangle's corner on, and only inside it
  TBitmap GetMask() const;                                      // black where the picture is

  // --- Effects. On an empty picture they do nothing ------------------------------------------------------------
  void Lightness(int amount);   // -256 black, 0 as it is, 256 white
  void Contrast(int amount);    // 0 as it is
  void Saturation(int amount);  // 0 grey, 256 as it is
  void GrayScale();
  void Invert();
  void AddColor(int red, int green, int blue);
  void Colorize(int red, int green, int blue);  // 192 of each changes nothing; TransparentColor stays
  void BlurPass(int distance);
  void GaussianBlur(int amount);
  void Sharpen(int distance);
  void Emboss() { EmbossRows(2); }
  void Sponge(int amount);
  void Flip(bool horizontal);
  void Rotate(TPoint center, double degrees);  // counter-clockwise; a coordinate below 0 is the middle
  void Wave(double x_divisor, double y_divisor, double ratio, bool wrap) {
    WaveRows(x_divisor, y_divisor, ratio, wrap, Height());
  }
  void MakeMask(TColor color);  // this colour black, all others white
  void MakeMask(TPackedPixel pixel) { MakeMask(PixelToColor(pixel)); }
  void ReplaceColor(TColor with, TColor color);
  void ReplaceColor(TPackedPixel with, TPackedPixel pixel) { ReplaceColor(PixelToColor(with), PixelToColor(pixel)); }

  // Mixes another picture in: 0 nothing of it, 256 nothing but it. A transparent one leaves out the colour of its top
  // left pixel. Raises EInvalidOperation for one of another size, unless it may be stretched.
  void AlphaBlend(const TEffectBitmap& blend, int amount, bool stretch);

 protected:
  bool AssignTo(TObject& target) const override;  // a TBitmap gets SaveToBitmap and the colour that is left out

  // The last `flat_rows` rows are held against one pixel of the last, all others against the one right and below.
  void EmbossRows(int flat_rows);
  // With `wrap`, a column that would begin below the picture begins at the rest of a division by `period`.
  void WaveRows(double x_divisor, double y_divisor, double ratio, bool wrap, int period);

 private:
  struct TPixels;
  TPixels Pixels();
  void DrawStretched(TCanvas& canvas, const TRect& target, bool smooth) const;
  void MapChannels(const std::array<std::uint8_t, 256>& table);
  template <class F>
  void EachPixel(F change);

  TBitmap pixels_;
  std::optional<TBitmap> saved_;
  std::vector<TBitmapNotifier*> notifiers_;
  TPixelFormat source_format_ = pf24bit;
  std::vector<TColor> palette_;  // of a source with up to 8 bits
};
