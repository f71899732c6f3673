#include "imaging/jpeg_graphic.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>

#include "imaging/color_profile.h"
#include "imaging/picture_graphic.h"
#include "imaging/upright.h"
#include "platform/core/published.h"

PUBLISHED(TJPEGGraphic) {}

namespace {

// One file in the hands of the JPEG library, which reports a fatal fault by a jump. So each step is a small function
// without objects of its own, and answers false when that happened.
class TJPEGFile {
 public:
  explicit TJPEGFile(std::string_view bytes) : bytes_(bytes) {
    file_.err = jpeg_std_error(&faults_.Manager);
    faults_.Manager.error_exit = [](j_common_ptr file) {
      std::longjmp(reinterpret_cast<TFaults*>(file->err)->Back, 1);
    };
    faults_.Manager.output_message = [](j_common_ptr) {};
  }
  ~TJPEGFile() { jpeg_destroy_decompress(&file_); }
  TJPEGFile(const TJPEGFile&) = delete;

  bool ReadHeader() {
    if (setjmp(faults_.Back)) return false;
    jpeg_create_decompress(&file_);
    progress_.progress_monitor = &StopAtTooManyScans;
    file_.progress = &progress_;
    jpeg_mem_src(&file_, reinterpret_cast<const unsigned char*>(bytes_.data()), bytes_.size());
    for (const int notes : {1, 2}) jpeg_save_markers(&file_, JPEG_APP0 + notes, 0xFFFF);
    jpeg_read_header(&file_, TRUE);
    return true;
  }
  bool Start(int reduction) {
    if (setjmp(faults_.Back)) return false;
    file_.scale_num = 1;
    file_.scale_denom = static_cast<unsigned>(reduction);
    file_.out_color_space = Printed() ? JCS_CMYK : JCS_EXT_BGR;
    return jpeg_start_decompress(&file_);
  }
  bool ReadRow(std::uint8_t* row) {
    if (setjmp(faults_.Back)) return false;
    return jpeg_read_scanlines(&file_, &row, 1) == 1;
  }

  int Width() const { return static_cast<int>(file_.image_width); }
  int Height() const { return static_cast<int>(file_.image_height); }
  int ReducedWidth() const { return static_cast<int>(file_.output_width); }
  int ReducedHeight() const { return static_cast<int>(file_.output_height); }
  bool Printed() const { return file_.jpeg_color_space == JCS_CMYK || file_.jpeg_color_space == JCS_YCCK; }
  bool HasManyScans() { return jpeg_has_multiple_scans(&file_); }

  int Orientation() const;
  TColorProfile Profile();  // before Start

 private:
  struct TFaults {
    jpeg_error_mgr Manager;
    std::jmp_buf Back;
  };

  bool ReadProfile(JOCTET*& bytes, unsigned& size) {
    if (setjmp(faults_.Back)) return false;
    return jpeg_read_icc_profile(&file_, &bytes, &size);
  }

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
  constexpr std::string_view head("Exif\0\0", 6);
  for (auto marker = file_.marker_list; marker; marker = marker->next) {
    const std::string_view data(reinterpret_cast<const char*>(marker->data), marker->data_length);
    if (marker->marker == JPEG_APP0 + 1 && data.starts_with("Exif") && data.size() >= head.size())
      return OrientationIn(data.substr(head.size()));
  }
  return 1;
}

TColorProfile TJPEGFile::Profile() {
  JOCTET* bytes = nullptr;
  unsigned size = 0;
  if (Printed() || !ReadProfile(bytes, size)) return {};
  const std::unique_ptr<JOCTET, decltype(&std::free)> owner(bytes, &std::free);
  return {{bytes, size}, {.BlueFirst = true}};
}

// All programs store the light that each ink leaves.
void ToScreenColors(std::span<const std::uint8_t> inks, std::uint8_t* row) {
  for (std::size_t i = 0; i + 4 <= inks.size(); i += 4)
    for (std::size_t c : {2, 1, 0}) *row++ = static_cast<std::uint8_t>(inks[i + c] * inks[i + 3] / 255);
}

// By how much the library may divide the size, for a place that is measured upright. 0, 0: by no more than it must.
int ReductionFor(const TJPEGFile& file, int width, int height) {
  const std::int64_t pixels = std::int64_t{file.Width()} * file.Height();
  int least = 1, reduction = 8;
  while (pixels / (least * least) > MostPixels) least *= 2;
  if (width <= 0 && height <= 0) return least;
  if (OnItsSide(file.Orientation())) std::swap(width, height);
  while (reduction > least && (file.Width() / reduction < width || file.Height() / reduction < height)) reduction /= 2;
  return reduction;
}

}  // namespace

void TJPEGGraphic::LoadFromStream(TStream& stream) {
  const std::string bytes = stream.ReadBytes(BytesLeft(stream));
  TJPEGFile file(bytes);
  if (!file.ReadHeader()) RaisePictureFault(pfNoSuchFormat, "JPEG");
  constexpr int pixels_in_a_bit = 8 * 8;  // a block takes one at the least
  // What is too large is shown at a part of its size. But all of it is kept from scan to scan where there are many.
  CheckPictureSize(file.Width(), file.Height(), std::ssize(bytes) * 8 * pixels_in_a_bit, "JPEG",
                   file.HasManyScans() ? 2 * MostPixels : 8 * MostPixels);
  const TColorProfile profile = file.Profile();
  if (!file.Start(ReductionFor(file, least_width_, least_height_))) RaisePictureFault(pfCompression, "JPEG");
  std::vector<std::uint8_t> inks(file.Printed() ? static_cast<std::size_t>(file.ReducedWidth()) * 4 : 0);
  const std::size_t row_size = static_cast<std::size_t>(file.ReducedWidth()) * 3;
  const TBitmap photo = FromRows(file.ReducedWidth(), file.ReducedHeight(), [&](int, std::uint8_t* row) {
    if (!file.ReadRow(inks.empty() ? row : inks.data())) RaisePictureFault(pfCompression, "JPEG");
    ToScreenColors(inks, row);
    profile.Convert({row, row_size});
  });
  TBitmap::operator=(Upright(photo, file.Orientation()));
}
