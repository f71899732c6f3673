#include "imaging/jpeg_graphic.h"

#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

#include "imaging/picture_graphic.h"
#include "imaging/tiff_directory.h"
#include "platform/core/published.h"
#include "platform/graphics/canvas.h"

PUBLISHED(TJPEGGraphic) {}

namespace {

// One file in the hands of the JPEG library, which reports a fatal fault by a jump. So each step is a small function
// without objects of its own, and answers false when that happened.
class TJPEGFile {
 public:
  explicit TJPEGFile(std::string_view bytes) : bytes_(bytes) {
    file_.err = jpeg_std_error(&faults_.manager);
    faults_.manager.error_exit = [](j_common_ptr file) {
      std::longjmp(reinterpret_cast<TFaults*>(file->err)->back, 1);
    };
    faults_.manager.output_message = [](j_common_ptr) {};
  }
  ~TJPEGFile() { jpeg_destroy_decompress(&file_); }
  TJPEGFile(const TJPEGFile&) = delete;

  bool ReadHeader() {
    if (setjmp(faults_.back)) return false;
    jpeg_create_decompress(&file_);
    progress_.progress_monitor = &StopAtTooManyScans;
    file_.progress = &progress_;
    jpeg_mem_src(&file_, reinterpret_cast<const unsigned char*>(bytes_.data()), bytes_.size());
    jpeg_save_markers(&file_, JPEG_APP0 + 1, 0xFFFF);
    jpeg_read_header(&file_, TRUE);
    return true;
  }
  bool Start(int reduction) {
    if (setjmp(faults_.back)) return false;
    file_.scale_num = 1;
    file_.scale_denom = static_cast<unsigned>(reduction);
    file_.out_color_space = Printed() ? JCS_CMYK : JCS_EXT_BGR;
    return jpeg_start_decompress(&file_);
  }
  bool ReadRow(std::uint8_t* row) {
    if (setjmp(faults_.back)) return false;
    return jpeg_read_scanlines(&file_, &row, 1) == 1;
  }

  int Width() const { return static_cast<int>(file_.image_width); }
  int Height() const { return static_cast<int>(file_.image_height); }
  int ReducedWidth() const { return static_cast<int>(file_.output_width); }
  int ReducedHeight() const { return static_cast<int>(file_.output_height); }
  bool Printed() const { return file_.jpeg_color_space == JCS_CMYK || file_.jpeg_color_space == JCS_YCCK; }
  bool InkIsDark() const { return !file_.saw_Adobe_marker; }

  // What the camera noted: 1 upright, 2 to 8 mirrored or turned.
  int Orientation() const;

 private:
  struct TFaults {
    jpeg_error_mgr manager;
    std::jmp_buf back;
  };

  // Each scan of a progressive file passes over the whole picture; a made-up file can hold thousands.
  static void StopAtTooManyScans(j_common_ptr file) {
    if (reinterpret_cast<j_decompress_ptr>(file)->input_scan_number > 200) file->err->error_exit(file);
  }

  std::string_view bytes_;
  jpeg_decompress_struct file_{};
  TFaults faults_{};
  jpeg_progress_mgr progress_{};
};

int TJPEGFile::Orientation() const {
  constexpr std::size_t head = 6;  // "Exif", then a small TIFF file
  for (auto marker = file_.marker_list; marker; marker = marker->next) {
    const std::string_view data(reinterpret_cast<const char*>(marker->data), marker->data_length);
    if (marker->marker != JPEG_APP0 + 1 || !data.starts_with("Exif") || data.size() < head) continue;
    TMemoryStream tiff{std::string(data.substr(head))};
    try {
      return static_cast<int>(TTIFFDirectory(tiff).TagValue(tagOrientation, 1));
    } catch (const Exception&) {
      // The photo is worth showing without its notes.
    }
  }
  return 1;
}

void ToScreenColors(std::span<const std::uint8_t> inks, std::uint8_t* row, bool dark) {
  for (std::size_t i = 0; i + 4 <= inks.size(); i += 4) {
    const auto light = [&](std::size_t ink) { return dark ? 255 - inks[i + ink] : inks[i + ink]; };
    for (std::size_t c : {2, 1, 0}) *row++ = static_cast<std::uint8_t>(light(c) * light(3) / 255);
  }
}

// A picture as the screen takes it, painted in strips: a photo is in memory once.
template <class F>
TBitmap FromRows(int width, int height, F fill) {
  constexpr int strip_height = 64;
  TBitmap picture(width, height), strip(width, strip_height, pf24bit);
  auto canvas = picture.Canvas();
  for (int y = 0; y < height; ++y) {
    const int in_strip = y % strip_height;
    fill(y, strip.ScanLine(in_strip).data());
    if (in_strip == strip_height - 1 || y == height - 1) canvas->Draw(0, y - in_strip, strip);
  }
  canvas.reset();
  return picture;
}

bool OnItsSide(int orientation) { return orientation >= 5 && orientation <= 8; }

// By how much the library may divide the size, for a place that is measured upright.
int ReductionFor(const TJPEGFile& file, int width, int height) {
  if (width <= 0 && height <= 0) return 1;
  if (OnItsSide(file.Orientation())) std::swap(width, height);
  int reduction = 8;
  while (reduction > 1 && (file.Width() / reduction < width || file.Height() / reduction < height)) reduction /= 2;
  return reduction;
}

TBitmap Upright(const TBitmap& photo, int orientation) {
  if (orientation < 2 || orientation > 8) return photo;
  const bool on_its_side = OnItsSide(orientation);
  const bool from_right = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
  const bool from_below = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
  const int last_column = photo.Width() - 1, last_row = photo.Height() - 1;
  std::vector<const std::uint8_t*> rows;
  for (int y = 0; y <= last_row; ++y) rows.push_back(photo.ScanLine(y).data());

  const int width = on_its_side ? photo.Height() : photo.Width();
  return FromRows(width, on_its_side ? photo.Width() : photo.Height(), [&](int y, std::uint8_t* to) {
    for (int x = 0; x < width; ++x, to += 3) {
      const int along = on_its_side ? y : x, down = on_its_side ? x : y;
      const int column = from_right ? last_column - along : along, row = from_below ? last_row - down : down;
      std::copy_n(rows[static_cast<std::size_t>(row)] + 4 * column, 3, to);
    }
  });
}

}  // namespace

void TJPEGGraphic::LoadFromStream(TStream& stream) {
  const std::string bytes = stream.ReadBytes(BytesLeft(stream));
  TJPEGFile file(bytes);
  if (!file.ReadHeader()) RaisePictureFault(pfNoSuchFormat, "JPEG");
  constexpr int pixels_in_a_bit = 8 * 8;  // a block takes one at the least
  CheckPictureSize(file.Width(), file.Height(), std::ssize(bytes) * 8 * pixels_in_a_bit, "JPEG");
  if (!file.Start(ReductionFor(file, least_width_, least_height_))) RaisePictureFault(pfCompression, "JPEG");
  std::vector<std::uint8_t> inks(file.Printed() ? static_cast<std::size_t>(file.ReducedWidth()) * 4 : 0);
  const TBitmap photo = FromRows(file.ReducedWidth(), file.ReducedHeight(), [&](int, std::uint8_t* row) {
    if (!file.ReadRow(inks.empty() ? row : inks.data())) RaisePictureFault(pfCompression, "JPEG");
    ToScreenColors(inks, row, file.InkIsDark());
  });
  TBitmap::operator=(Upright(photo, file.Orientation()));
}
