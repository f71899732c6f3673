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
// LoadFromStream and registers for its extensions (RegisterFileFormat).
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
  virtual void SaveToFile(const std::string& path) const;
  void LoadFromMemory(std::span<const std::uint8_t> file);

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

  // Draws into the bitmap for as long as the canvas lives, whatever the format.
  std::unique_ptr<TCanvas> Canvas();
  void Draw(TCanvas& canvas, const TRect& target) const override;

  // Whatever the desktop's library knows by its contents: Windows bitmaps, PNG, JPEG, GIF. TPicture reads the rest too.
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) const override;  // as a Windows bitmap

  // ".png" keeps soft edges; everything else is a ".bmp". A name with the extension of another reader raises
  // EInvalidOperation.
  void SaveToFile(const std::string& path) const override;

  // The same picture for finer screens: `twice` as many pixels each way. Drawn where it fits the screen better.
  void SetFine(const TBitmap& twice);

  struct TData;
  const TData& Data() const { return *data_; }
  explicit TBitmap(std::shared_ptr<TData> data);  // for the layer

 private:
  TData& Own();
  std::shared_ptr<TData> data_;
};

// The opaque pixels of a bitmap as a window's shape. clNone takes the colour of the bottom left pixel.
TRegion RegionOf(const TBitmap& bitmap, TColor transparent = clNone);

// What a picture property holds: nothing or one graphic.
class TPicture : public TPersistent {
  CLASS_OF(TPicture, TPersistent)
 public:
  TPicture() = default;
  void Assign(const TObject& source) override;          // a graphic, or another picture; copied
  bool AssignNamed(std::string_view picture) override;  // a picture of the program: Picture=aboutpic
  std::optional<std::string> Described() const override;
  void AssignDescribed(std::string_view data) override;
  void Clear();
  bool Empty() const { return !graphic_ || graphic_->Empty(); }
  TGraphic* Graphic() const { return graphic_.get(); }
  TBitmap* Bitmap() const { return dynamic_cast<TBitmap*>(graphic_.get()); }  // null when empty or of another kind
  int Width() const { return graphic_ ? graphic_->Width() : 0; }
  int Height() const { return graphic_ ? graphic_->Height() : 0; }

  // By the class that is registered for the name's extension, or by what the file's first bytes say (LoadGraphic in
  // picture.h). A failure leaves the picture as it was.
  void LoadFromFile(const std::string& path);
  void SaveToFile(const std::string& path) const;

  TNotifyEvent OnChange;

 private:
  void Take(std::unique_ptr<TGraphic> graphic);
  void GraphicChanged(TObject*);
  std::unique_ptr<TGraphic> graphic_;
};

// --- Picture formats ----------------------------------------------------------------------------------------

// A class of graphics as a value: `GraphicClass<TGIFGraphic>()`.
struct TGraphicClass {
  const TClass* Class = nullptr;
  std::unique_ptr<TGraphic> (*Create)() = nullptr;
  bool operator==(const TGraphicClass& other) const { return Class == other.Class; }
};
template <class T>
TGraphicClass GraphicClass() {
  return {&T::Class(), []() -> std::unique_ptr<TGraphic> { return std::make_unique<T>(); }};
}

// One extension each, without its dot, in any letter case; the latest registration of one decides. "bmp", "ico", "wmf",
// "emf", "jpg" and "jpeg" are there from the start, and "png" and "gif" until readers of their own come.
void RegisterFileFormat(const std::string& extension, const std::string& description, TGraphicClass graphic);
void UnregisterGraphicClass(const TGraphicClass& graphic);  // and all derived from it

// Null when nobody reads such files. `path` may be a bare extension.
const TGraphicClass* FindGraphicClass(const std::string& path);

// For the open dialog: "All (*.gif;*.jpg)|*.gif;*.jpg|JPG images (*.jpg)|*.jpg|...|All files (*.*)|*.*".
std::string GraphicFilter();
