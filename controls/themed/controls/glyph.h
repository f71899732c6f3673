#pragma once

#include <array>
#include <memory>

#include "controls/themed/controls/html_render.h"
#include "controls/themed/styles/theme_service.h"
#include "platform/graphics/image_list.h"
#include "platform/graphics/picture.h"
#include "platform/widgets/buttons.h"

// The first four are also the columns of a glyph strip.
enum TElButtonState { ebsUp, ebsDisabled, ebsDown, ebsExclusive, ebsArrowDown };

// Pictures of one size whose places are given out and taken back one by one. The list never shrinks.
class TElGlyphList : public TImageList {
 public:
  TElGlyphList(int width, int height);

  int AllocateIndex();
  int AddMasked(const TBitmap& image, TColor transparent);
  void Delete(int index);

 private:
  std::vector<bool> used_;
};

// The lists that all glyphs share, one for each size. A list lives as long as somebody holds it.
class TElGlyphCache {
 public:
  static std::shared_ptr<TElGlyphList> GetList(int width, int height);
  static bool Empty();
};

// What stands on a button, and how.
struct TElGlyphFace {
  TRect Client;
  TPoint Offset;
  TElFString Caption;
  TButtonLayout Layout = blGlyphLeft;
  int Margin = -1, Spacing = 4;  // -1: what is left, shared out
  int ArrowWidth = 0;            // kept free at the right
  TElButtonState State = ebsUp, GlyphState = ebsUp;
  TAlignment Alignment = taCenter;  // of several lines
  TElTextDrawType TextDrawType = tdtNormal;
  bool MultiLine = false, ShowAccel = true, ShowGlyph = true, ShowText = true;
  TColor Color = clNone;           // behind an entry of an image list
  themed::HTHEME Theme = nullptr;  // draws the caption, as this part in this state
  int ThemePart = 0, ThemeState = 0;
  TElHTMLRender* Renderer = nullptr;  // the caption is HTML
};

// The picture of a button, from an image list, an icon or a strip, in this order; and its layout beside the caption. A
// picture that is too large is made smaller.
class TElButtonGlyph : public TObject {
 public:
  TElButtonGlyph();
  ~TElButtonGlyph() override { Invalidate(); }

  // Pictures side by side: up, disabled, pressed, latched. One that is up to 4 times as wide as high says how many.
  TBitmap& Glyph() { return glyph_; }
  bool HasGlyph() const { return !glyph_.Empty(); }
  int NumGlyphs() const { return count_; }
  void SetNumGlyphs(int count);

  TIcon& Icon() { return icon_; }
  bool UseIcon = false;  // goes off when the icon is emptied

  bool UseImageList = false;
  TImageList* Images() const { return images_.Get(); }
  void SetImages(TImageList* list) { SetList(images_, list); }
  TImageList* AlphaImages() const { return masks_.Get(); }  // masks for the Images, white being solid
  void SetAlphaImages(TImageList* list) { SetList(masks_, list); }
  int ImageIndex() const { return image_index_; }
  void SetImageIndex(int index);

  TNotifyEvent OnChange;  // of the strip, the icon, a list or the index

  // In the canvas's font. Answers where the caption stands.
  TRect Draw(TCanvas& canvas, const TElGlyphFace& face);
  bool Scaled() const { return scaled_; }  // when it was last drawn

  // The place of the strip's picture for a state in the shared list, made at the first use; -1 without a strip. Where
  // the strip has none, the disabled one is derived and the others are the first.
  int CreateButtonGlyph(TElButtonState state);
  void Invalidate();  // forgets them

 private:
  void GlyphChanged(TObject*);
  void SetList(TRef<TImageList>& list, TImageList* value);
  TSize FitPicture(TSize room);
  void DrawPicture(TCanvas& canvas, const TRect& place, const TElGlyphFace& face);

  TBitmap glyph_;
  TIcon icon_;
  TRef<TImageList> images_, masks_;
  std::shared_ptr<TElGlyphList> list_;
  std::array<int, 5> indexes_{-1, -1, -1, -1, -1};
  int count_ = 1, image_index_ = -1;
  bool scaled_ = false;
};

// An entry of a list, through the mask of the same number where `masks` has one.
void DrawListImage(TCanvas& canvas, const TRect& place, const TImageList& images, const TImageList* masks, int index);
