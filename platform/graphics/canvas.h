#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "platform/graphics/bitmap.h"
#include "platform/graphics/font.h"
#include "platform/graphics/geometry.h"

enum TPenStyle { psSolid, psDash, psDot, psClear };

// How the pixels of a bitmap meet those that are there. Everything but cmSrcCopy ignores soft edges.
enum TCopyMode {
  cmSrcCopy,
  cmSrcPaint /* or */,
  cmSrcAnd,
  cmSrcInvert /* xor */,
  cmSrcErase /* source and not there */,
  cmNotSrcCopy,
  cmNotSrcErase /* not (source or there) */,
  cmMergePaint /* not source, or there */
};

enum TBrushStyle { bsSolid, bsClear, bsPattern };

struct TPen {
  TColor Color = clBlack;
  int Width = 1;
  TPenStyle Style = psSolid;
};

struct TBrush {
  TColor Color = clWhite;
  TBrushStyle Style = bsSolid;
  const TBitmap* Pattern = nullptr;  // 8 x 8, for bsPattern
};

// Where a control paints itself: its own place in the window, a cell of a grid, a bitmap, a printed page.
// Coordinates count from the control's top left corner; nothing outside its rectangle is touched.
// Right and bottom edges lie outside, and a line does not draw its last point.
class TCanvas {
 public:
  // A part of another canvas with its own corner and clipping. Starts with the other's font, pen and brush.
  TCanvas(TCanvas& whole, const TRect& part);
  virtual ~TCanvas();
  TCanvas(const TCanvas&) = delete;

  TFont Font;
  TPen Pen;
  TBrush Brush;
  TCopyMode CopyMode = cmSrcCopy;  // of bitmaps

  // What has to be painted now. Drawing outside has no effect, so large controls skip what lies there.
  TRect ClipRect() const;
  bool Visible(const TRect& rect) const { return !(ClipRect() * rect).Empty(); }
  void ExcludeClipRect(const TRect& rect);
  void ClipTo(const TRegion& shape);

  void FillRect(const TRect& rect);  // with the brush; bsClear fills nothing
  void FillRect(const TRect& rect, TColor color);
  void FrameRect(const TRect& rect, TColor color, int width = 1);  // the outermost pixels inside
  void Rectangle(const TRect& rect);                               // brush inside, pen around
  void RoundRect(const TRect& rect, int corner_width, int corner_height);
  void Ellipse(const TRect& rect);
  void Polygon(std::span<const TPoint> points);
  void Line(int x1, int y1, int x2, int y2);
  void GradientRect(const TRect& rect, TColor first, TColor last, bool vertical);

  void SetPixel(int x, int y, TColor color) { FillRect({x, y, x + 1, y + 1}, color); }
  void InvertRect(const TRect& rect);

  void Draw(int x, int y, const TGraphic& graphic);
  void StretchDraw(const TRect& target, const TGraphic& graphic);
  void DrawBlended(const TRect& target, const TGraphic& graphic, int opacity);   // 0 to 255
  void CopyRect(const TRect& target, const TBitmap& source, const TRect& part);  // the transparent colour is left out

  // Masks are bitmaps whose black pixels are the picture (TBitmap::Mask).
  void DrawMasked(int x, int y, const TBitmap& bitmap, const TBitmap& mask);
  void FillMask(int x, int y, const TBitmap& mask, TColor color);
  void DrawEmbossed(int x, int y, const TBitmap& mask);  // the classic disabled look: highlight, and shadow before it

  // One line of text from its top left corner, in the font's colour; no background. DrawText (text.h) lays out.
  // `spread` pixels more are shared out over the blanks.
  void TextOut(int x, int y, std::string_view text, int spread = 0);
  void TextOut(int x, int y, std::u16string_view text, int spread = 0);
  int TextWidth(std::string_view text) const { return ::TextWidth(Font, text); }
  int TextHeight() const { return FontMetrics(Font).Height; }

  // Turns everything drawn from now on counter-clockwise around a point; 0 turns it back.
  void Rotate(TPoint around, double degrees);

  // For right-to-left layouts: what is drawn from now on stands as in a mirror, with x counted from the right edge.
  // Texts and pictures are moved, not turned over. ClipRect and parts of the canvas follow.
  void SetMirrored(bool mirrored) { mirrored_ = mirrored; }
  bool Mirrored() const { return mirrored_; }
  TRect Placed(const TRect& rect) const {  // where a rectangle lies without the mirror, and the other way round
    return mirrored_ ? TRect{width_ - rect.Right, rect.Top, width_ - rect.Left, rect.Bottom} : rect;
  }

  // --- For the layer: what a canvas draws on --------------------------------------------------------------
  struct TDevice;
  TCanvas(TDevice& device, const TRect& rect);
  TDevice& Use();  // with this canvas's corner and clipping in force

 private:
  struct TShape;
  TDevice* device_;
  TPoint origin_;  // in the device
  TRect clip_;     // in the device
  int width_;
  bool mirrored_ = false;
  std::shared_ptr<TShape> shape_;
  TPoint turned_around_;
  double turned_ = 0;
};
