#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/core/component.h"
#include "platform/core/stream.h"
#include "platform/graphics/color.h"
#include "platform/graphics/geometry.h"

class TCanvas;

// A picture that cannot be read; its text says why.
struct EInvalidGraphic : Exception {
  using Exception::Exception;
};

// Anything that can be drawn as a picture. A reader of a picture format derives from TBitmap, overrides
// LoadFromStream and registers for its extensions (RegisterFileFormat in picture.h).
class TGraphic : public TPersistent {
  CLASS_OF(TGraphic, TPersistent)
 public:
  virtual int Width() const = 0;
  virtual int Height() const = 0;
  virtual void SetSize(int width, int height);  // raises EInvalidOperation where the size is the picture's own
  virtual bool Empty() const { return Width() <= 0 || Height() <= 0; }
  virtual void Draw(TCanvas& canvas, const TRect& target) const = 0;  // stretched into the rectangle

  // From the stream's position on. Raises EInvalidGraphic, or EStreamError where the bytes end too early; a file that
  // cannot be opened or written raises EFileError.
  virtual void LoadFromStream(TStream& stream) = 0;
  virtual void SaveToStream(TStream& stream) const;
  virtual void LoadFromFile(const std::string& path);

  // Writes what SaveToStream does. Raises EInvalidOperation when that is nothing, or is no file of the kind that the
  // name promises: nobody could read it again.
  virtual void SaveToFile(const std::string& path) const;

  virtual void Changed() { OnChange(this); }
  TNotifyEvent OnChange;

  std::optional<std::string> Described() const override;  // a Windows bitmap, then what such a file cannot say
  void AssignDescribed(std::string_view data) override;   // that, or any picture file
};

enum TPixelFormat { pf1bit, pf4bit, pf8bit, pf15bit, pf16bit, pf24bit, pf32bit };

// A picture in memory. Copies share their pixels until one of them changes.
class TBitmap : public TGraphic {
  CLASS_OF(TBitmap, TGraphic)
 public:
  TBitmap();
  TBitmap(int width, int height, TPixelFormat format = pf32bit);  // white
  static TBitmap Clear(int width, int height);                    // 32 bits, nothing in it yet: for soft edges
  TBitmap(const TBitmap& other);
  TBitmap& operator=(const TBitmap& other);
  ~TBitmap() override;

  // Takes any graphic; one that is no bitmap is drawn onto a bitmap of its size.
  void Assign(const TObject& source) override;
  bool AssignNamed(std::string_view picture) override;  // a picture of the program: Glyph=formatbar in a description

  int Width() const override;
  int Height() const override;
  void SetSize(int width, int height) override;  // what is new is white
  void Release();                                // empty again; the format stays

  // Converting keeps the picture as well as the format can: what has up to 256 colours becomes exactly those.
  TPixelFormat PixelFormat() const;
  void SetPixelFormat(TPixelFormat format);

  // With 32 bits, whether the fourth byte of a pixel is its opacity: 0 is clear, 255 is solid. Colours are not
  // multiplied by it. Switching it on or off leaves the bytes as they are.
  bool HasAlpha() const;
  void SetHasAlpha(bool value);

  TColor Pixel(int x, int y) const;  // clNone outside
  int Opacity(int x, int y) const;   // 0 to 255, the transparent colour counted; 0 outside
  void SetPixel(int x, int y, TColor color);

  // One row in the pixel format, from the left; rows count from the top and fill up to 4 bytes. 1 and 4 bits: the
  // highest bits are leftmost. 15 and 16 bits: blue in the lowest bits. 24 and 32 bits: blue, green, red (and opacity).
  // Taking a row to write costs a copy of the pixels when another bitmap shares them: keep the span for a row's length.
  std::span<std::uint8_t> ScanLine(int row);
  std::span<const std::uint8_t> ScanLine(int row) const;

  // The colours of bitmaps with up to 8 bits a pixel. A new one has black and white, the 16 named colours, or 256
  // colours evenly spread.
  std::span<const TColor> Palette() const;
  void SetPalette(std::span<const TColor> colors);  // missing colours are black

  // The colour left out when the bitmap is drawn; clNone: none. clDefault: that of the bottom left pixel.
  TColor TransparentColor() const;
  void SetTransparentColor(TColor color);

  // 1 bit a pixel: black where the picture is, white where it has this colour or is clear. This is what all masks of
  // TCanvas look like.
  TBitmap Mask(TColor transparent) const;
  TBitmap Mask() const;  // with the bitmap's own transparent colour and opacity

  TBitmap Part(const TRect& rect) const;           // as a picture of its own, in the same format
  TBitmap Stretched(int width, int height) const;  // smoothly
  TBitmap Disabled() const;                        // grey and pale

  // Draws into the bitmap for as long as the canvas lives, whatever the format. What is drawn after the bitmap has got
  // another size or format is lost.
  std::unique_ptr<TCanvas> Canvas();
  void Draw(TCanvas& canvas, const TRect& target) const override;

  // Whatever the desktop's library knows by its contents: Windows bitmaps, PNG, JPEG, GIF. TPicture reads the rest too.
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) const override;  // as a Windows bitmap

  void SaveToFile(const std::string& path) const override;  // also as ".png", which keeps soft edges

  // The same picture with twice as many pixels each way, which is drawn on finer screens. One of any other size is left
  // out. It goes as soon as the pixels or the size of this one change.
  void SetFine(const TBitmap& twice);
  const TBitmap* Fine() const;  // null: there is none

  struct TData;
  const TData& Data() const { return *data_; }
  explicit TBitmap(std::shared_ptr<TData> data);  // for the layer

 private:
  // The data for changing them: no other bitmap shares them, and what was made of them before goes.
  TData& Own();

  // The same for another size or format: a canvas goes on with those that it has.
  TData& Renew() { return data_ = Shared(), Own(); }

  // The data for a copy, which has what has been drawn until now.
  std::shared_ptr<TData> Shared() const;
  std::shared_ptr<TData> data_;
};

// The opaque pixels of a bitmap as a window's shape. clNone takes the colour of the bottom left pixel.
TRegion RegionOf(const TBitmap& bitmap, TColor transparent = clNone);
