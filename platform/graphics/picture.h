#pragma once

#include <functional>

#include "platform/graphics/bitmap.h"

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
[[noreturn]] void RaiseTooLarge(std::int64_t width, std::int64_t height);

[[noreturn]] void RaiseCannotSave(const TGraphic& graphic);  // as EInvalidOperation

// The picture formats that the desktop's library reads. Once loaded they are bitmaps like any other.

// A photo, turned upright as its camera says. Saved as JPEG.
class TJPEGImage : public TBitmap {
  CLASS_OF(TJPEGImage, TBitmap)
 public:
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) const override;
  void SaveToFile(const std::string& path) const override { TGraphic::SaveToFile(path); }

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
