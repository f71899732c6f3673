#pragma once

#include <functional>

#include "platform/graphics/bitmap.h"

// What a picture property holds: nothing or one graphic.
class TPicture : public TPersistent {
  CLASS_OF(TPicture, TPersistent)
 public:
  TPicture() = default;
  void Assign(const TObject& source) override;          // a graphic, or another picture; copied
  bool AssignNamed(std::string_view picture) override;  // a picture of the program: Picture=aboutpic
  std::optional<std::string> Described() const override;
  void AssignDescribed(std::string_view data) override;
  void LoadFromFile(const std::string& path);  // as LoadGraphic does; a failure leaves the picture as it was
  void Clear();
  bool Empty() const { return !graphic_ || graphic_->Empty(); }
  TGraphic* Graphic() const { return graphic_.get(); }
  TBitmap* Bitmap() const { return dynamic_cast<TBitmap*>(graphic_.get()); }  // null when empty or of another kind
  int Width() const { return graphic_ ? graphic_->Width() : 0; }
  int Height() const { return graphic_ ? graphic_->Height() : 0; }

  TNotifyEvent OnChange;

 private:
  void Take(std::unique_ptr<TGraphic> graphic);
  void GraphicChanged(TObject*);
  std::unique_ptr<TGraphic> graphic_;
};

// A picture that is compiled into the program, by its name without extension, together with its twin for finer screens
// ("images" and "images@2x"). The reader is that of its type (PNG, GIF, BMP, JPG). False: there is none.
bool FindPicture(std::string_view name, TBitmap& bitmap);

// What a picture file holds. The reader that is registered for its ending has the first go; a file that this one does
// not know is read as what its first bytes say it is. `prepare` sees a reader before it loads. A file that cannot be
// opened raises EFileError; a picture that cannot be read, an Exception.
std::unique_ptr<TGraphic> LoadGraphic(const std::string& path, const std::function<void(TGraphic&)>& prepare = {});

// A sound picture that is not shown: nobody here reads its format (HEIC, WebP), or it is too large. The text tells the
// user what to do.
struct ERefusedPicture : EInvalidGraphic {
  using EInvalidGraphic::EInvalidGraphic;
};
constexpr std::int64_t MostPixels = std::int64_t{1} << 27;  // 134 million: a photo of 11585 x 11585
[[noreturn]] void RaiseTooLarge(std::int64_t width, std::int64_t height);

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

// The formats that the desktop's library reads. Once loaded, such pictures are bitmaps like any other.

// A photo, turned upright as its camera says. Saved as JPEG.
class TJPEGImage : public TBitmap {
  CLASS_OF(TJPEGImage, TBitmap)
 public:
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) const override;

  int CompressionQuality = 90;  // 1 to 100
};

// The largest picture of an icon file.
class TIcon : public TBitmap {
  CLASS_OF(TIcon, TBitmap)
 public:
  void LoadFromStream(TStream& stream) override;
};

// Recorded drawing commands. Nobody here can play them: loading raises EInvalidGraphic, and dialogs don't offer such
// files.
class TMetafile : public TBitmap {
  CLASS_OF(TMetafile, TBitmap)
 public:
  void LoadFromStream(TStream& stream) override;
};
