#pragma once

#include "platform/graphics/style.h"
#include "platform/graphics/text.h"

// What the menus draw with, besides the style painter.

void TileBitmap(TCanvas& canvas, const TRect& rect, const TBitmap& bitmap);
void FillCheckerPattern(TCanvas& canvas, const TRect& rect);  // button highlight and face
TColor InvertColor(TColor color);
TBitmap RotateBitmap(const TBitmap& bitmap, int count);  // by count + 1 quarters, clockwise

// Text with its shadow. Direction 0 moves the text by `offset` both ways, 2 the shadow; 1 moves the text right and the
// shadow down, 3 the other way round.
void DrawShadowText(TCanvas& canvas, std::string_view text, const TRect& rect, TTextFlags flags, int direction,
                    int offset, TColor shadow);

// The picture of an item or a menu: one cell, or two with the disabled one behind the other.
class TGlyph {
 public:
  TGlyph();
  TGlyph(const TGlyph&) = delete;

  TBitmap& Bitmap() { return bitmap_; }  // a new strip of square cells decides how many there are, up to 4
  int NumGlyphs() const { return num_glyphs_; }
  void SetNumGlyphs(int count);  // 0 is ignored

  bool Empty() const { return bitmap_.Empty(); }
  int Width() const { return bitmap_.Width() / num_glyphs_; }  // of one cell
  int Height() const { return bitmap_.Height(); }
  const TBitmap& Image(bool enabled);  // made when it is first asked for

  TNotifyEvent OnChange;

 private:
  void BitmapChanged(TObject*);
  void Changed();
  TBitmap bitmap_;
  TBitmap images_[2];
  int num_glyphs_ = 1;
};

enum TMenuSign { msNone, msCheck, msBullet };

// What stands in an item, from the left (on a mirrored canvas from the right): the picture or a sign, centred in its
// column; the caption; the short cut; the arrow of a sub-menu. Text has the canvas's font.
struct TItemContent {
  TRect Rect;
  TBitmap Picture;  // empty: none
  TMenuSign Sign = msNone;
  TColor SignColor = clNone;  // clNone: the text's
  int PictureWidth = 0;       // of the column; 0: there is none
  std::string Caption, ShortCut;
  bool Enabled = true, Arrow = false;
  TBitmap ArrowPicture;  // in place of the usual arrow
  bool Checker = false;  // behind the picture
  TEdge Frame = edNone;  // around it
  int Margin = 4, Spacing = 8;
};
void DrawItemContent(TCanvas& canvas, const TItemContent& content);

// Where an item that is dragged will stand: above the one in `rect`, or below it.
void DrawDropLine(TCanvas& canvas, const TRect& rect, bool bottom);
