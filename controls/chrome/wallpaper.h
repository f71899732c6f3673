#pragma once

#include <optional>

#include "platform/graphics/picture.h"
#include "platform/ui/win_control.h"

enum TWallpaperMode {
  wpTile,
  wpCenter,
  wpTopLeft,
  wpStretch,
  wpTopRight,
  wpBottomLeft,
  wpBottomRight,
  wpTop,
  wpLeft,
  wpBottom,
  wpRight
};
ENUM_NAMES(TWallpaperMode, wpTile, wpCenter, wpTopLeft, wpStretch, wpTopRight, wpBottomLeft, wpBottomRight, wpTop,
           wpLeft, wpBottom, wpRight)
enum TTransparentMode { tmAuto, tmFixed };
ENUM_NAMES(TTransparentMode, tmAuto, tmFixed)
enum TShiftMode { smRows, smColumns };
ENUM_NAMES(TShiftMode, smRows, smColumns)

struct EMDIWallpaper : Exception {
  using Exception::Exception;
};

// Paints a picture as the background of a windowed control, below its labels and pictures. What the picture leaves
// free has the control's colour. In a form with windows inside (fsMDIForm) it lies behind them, between the bars.
class TMDIWallpaper : public TComponent {
  CLASS_OF(TMDIWallpaper, TComponent)
 public:
  explicit TMDIWallpaper(TComponent* owner);

  TPicture& Picture() { return picture_; }
  void SetPicture(const TPersistent* picture);  // a graphic or another picture, copied; null: none

  // Set by a description, as Client or, for the form that owns the wallpaper, as ClientIsOwnerForm=yes; a client has
  // one wallpaper, the last. Raises EMDIWallpaper later.
  TWinControl* Client() const { return client_; }
  void SetClient(TWinControl* client);

  bool Enabled() const { return enabled_; }
  void SetEnabled(bool value) { Set(enabled_, value); }
  TWallpaperMode Mode() const { return mode_; }
  void SetMode(TWallpaperMode mode) { Set(mode_, mode); }
  bool FitPictureSize() const { return fit_; }  // as large as fits; not for wpTile and wpStretch
  void SetFitPictureSize(bool value) { Set(fit_, value); }

  bool Transparent() const { return transparent_; }  // leaves TransparentColor out; a JPEG has none
  void SetTransparent(bool value) { Set(transparent_, value); }
  TTransparentMode TransparentMode() const { return transparent_color_ == clDefault ? tmAuto : tmFixed; }
  void SetTransparentMode(TTransparentMode mode);
  TColor TransparentColor() const;  // tmAuto: that of the bottom left pixel, white in a bitmap of two colours
  void SetTransparentColor(TColor color) { Set(transparent_color_, color); }
  bool GrayMapped() const { return gray_mapped_; }  // in shades of the button face
  void SetGrayMapped(bool value) { Set(gray_mapped_, value); }

  // --- Tiles: at least as large as the picture, which stands in their middle ----------------------------------------
  bool AutoSizeTile() const { return auto_size_tile_; }  // exactly as large
  void SetAutoSizeTile(bool value);
  int TileWidth() const { return tile_.Width; }
  void SetTileWidth(int width);
  int TileHeight() const { return tile_.Height; }
  void SetTileHeight(int height);
  int Shift() const { return shift_; }  // of each row or column against the one before
  void SetShift(int shift);
  TShiftMode ShiftMode() const { return shift_mode_; }
  void SetShiftMode(TShiftMode mode) { Set(shift_mode_, mode); }
  bool Zigzag() const { return zigzag_; }  // every second one by half a tile
  void SetZigzag(bool value) { Set(zigzag_, value); }

  void BeforeDestruction() override;
  void Notification(TComponent* component, TOperation operation) override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;
  bool Stores(std::string_view property) const override;

 private:
  template <class T>
  void Set(T& member, T value) {
    if (member == value) return;
    member = value;
    Changed();
  }
  void Changed();
  void LeaveClient();
  void PictureChanged(TObject*);
  bool ClientIsOwnerForm() const;
  const TGraphic& Prepared();
  bool PaintBackground(TWinControl& client, TCanvas& canvas);
  void PaintTiles(TCanvas& canvas, const TRect& client, TPoint scrolled, const TGraphic& picture) const;
  TRect PlaceOf(const TRect& area, const TGraphic& picture) const;

  TPicture picture_;
  TWinControl* client_ = nullptr;
  std::optional<TBitmap> prepared_;  // masked or in shades of `shades_`
  std::pair<TColor, TColor> shades_{};
  TSize tile_;
  TColor transparent_color_ = clDefault;
  int shift_ = 0;
  TWallpaperMode mode_ = wpTile;
  TShiftMode shift_mode_ = smRows;
  bool enabled_ = true, fit_ = false, transparent_ = false, gray_mapped_ = false, auto_size_tile_ = false;
  bool zigzag_ = false;
};
