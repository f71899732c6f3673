/*
 * Reads a picture's orientation from a small TIFF block and turns or mirrors the picture to match.
 * Upright works on a 32-bit copy and gathers pointers to its rows. It then fills the result row by
 * row, finding for each target pixel the source pixel it comes from. Pictures with alpha keep four
 * bytes a pixel, while the others pass through FromRows in strips of three.
 */
#include "imaging/upright.h"

#include "imaging/tiff_directory.h"

int OrientationIn(std::string_view notes) {
  TMemoryStream tiff{std::string(notes)};
  try {
    return static_cast<int>(TTIFFDirectory(tiff).TagValue(tagOrientation, 1));
  } catch (const Exception&) {
    return 1;  // the photo is worth showing without its notes
  }
}

TBitmap Upright(const TBitmap& picture, int orientation) {
  if (orientation < 2 || orientation > 8) return picture;
  TBitmap photo(picture);
  photo.SetPixelFormat(pf32bit);
  const bool on_its_side = OnItsSide(orientation);
  const bool from_right = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
  const bool from_below = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
  const int last_column = photo.Width() - 1, last_row = photo.Height() - 1;
  std::vector<const std::uint8_t*> rows;
  // Nothing below may change photo while these pointers into its rows are in use.
  for (int y = 0; y <= last_row; ++y) rows.push_back(std::as_const(photo).ScanLine(y).data());

  const int width = on_its_side ? photo.Height() : photo.Width(), height = on_its_side ? photo.Width() : photo.Height();
  const auto fill = [&](int y, std::uint8_t* to, auto samples) {
    for (int x = 0; x < width; ++x, to += samples) {
      const int along = on_its_side ? y : x, down = on_its_side ? x : y;
      // Orientation 6 on 3 by 2 pixels: the target's top left comes from column 0, row 1.
      const int column = from_right ? last_column - along : along, row = from_below ? last_row - down : down;
      std::copy_n(rows[static_cast<std::size_t>(row)] + 4 * column, samples(), to);
    }
  };
  TBitmap upright;
  if (photo.HasAlpha()) {
    upright = TBitmap::Clear(width, height);
    for (int y = 0; y < height; ++y) fill(y, upright.ScanLine(y).data(), std::integral_constant<int, 4>());
  } else {
    upright = FromRows(width, height, [&](int y, std::uint8_t* to) { fill(y, to, std::integral_constant<int, 3>()); });
  }
  upright.SetTransparentColor(photo.TransparentColor());
  return upright;
}
