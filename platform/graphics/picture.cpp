#include "platform/graphics/picture.h"

#include <functional>

#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/canvas.h"

PUBLISHED(TGraphic) {}
PUBLISHED(TPicture) {}

void RaiseTooLarge(std::int64_t width, std::int64_t height) {
  throw ERefusedPicture(Format(
      "This picture is too large to be shown here (%d x %d dots). Please save it smaller first.", width, height));
}

// --- Any graphic -------------------------------------------------------------------------------------------

static bool DescendsFrom(const TGraphicClass& graphic, const TClass& ancestor) {
  const TClass* type = graphic.Class;
  while (type && type != &ancestor) type = type->Parent();
  return type;
}

void TGraphic::SetSize(int, int) { throw EInvalidOperation("The size of this picture cannot change"); }

static void RaiseCannotSave(const TGraphic& graphic) {
  throw EInvalidOperation("A " + std::string(graphic.ClassName()) + " cannot be saved");
}

void TGraphic::SaveToStream(TStream&) const { RaiseCannotSave(*this); }

void TGraphic::LoadFromFile(const std::string& path) {
  TFileStream stream(path, fmOpenRead);
  LoadFromStream(stream);
}

void TGraphic::SaveToFile(const std::string& path) const {
  TMemoryStream stream;
  SaveToStream(stream);
  const TGraphicClass* reader = FindGraphicClass(path);
  const bool readable = !reader || (stream.Bytes().starts_with("BM") ? *reader == GraphicClass<TBitmap>()
                                                                     : DescendsFrom(*reader, ClassType()));
  if (stream.Size() == 0 || !readable) RaiseCannotSave(*this);
  WriteFile(path, stream.Bytes());
}

void TBitmap::Assign(const TObject& source) {
  if (auto* picture = dynamic_cast<const TPicture*>(&source)) {
    if (picture->Graphic()) return Assign(*picture->Graphic());
    return Release();
  }
  if (auto* other = dynamic_cast<const TBitmap*>(&source)) {
    *this = *other;
    return;
  }
  auto* graphic = dynamic_cast<const TGraphic*>(&source);
  if (!graphic) return inherited::Assign(source);
  if (std::invoke(&TBitmap::AssignTo, *graphic, *this)) return;  // it knows a better way
  TBitmap drawn(graphic->Width(), graphic->Height());
  drawn.Canvas()->Draw(0, 0, *graphic);
  *this = drawn;
}

// --- The program's own -------------------------------------------------------------------------------------

bool FindPicture(std::string_view name, TBitmap& bitmap) {
  auto find = [](const std::string& name, TBitmap& into) {
    for (const char* type : {"PNG", "GIF", "BMP", "JPG"}) {
      const auto bytes = FindResource(type, name);
      if (!bytes) continue;
      const TGraphicClass* reader = FindGraphicClass(type);
      auto graphic = reader ? reader->Create() : std::make_unique<TBitmap>();
      TMemoryStream stream{std::string(*bytes)};
      graphic->LoadFromStream(stream);
      return into.Assign(*graphic), true;
    }
    return false;
  };
  TBitmap plain, fine;
  if (!find(std::string(name), plain)) return false;
  if (find(std::string(name) + "@2x", fine)) plain.SetFine(fine);
  bitmap = plain;
  return true;
}

bool TBitmap::AssignNamed(std::string_view picture) { return FindPicture(picture, *this); }

bool TPicture::AssignNamed(std::string_view picture) {
  TBitmap bitmap;
  return FindPicture(picture, bitmap) && (Assign(bitmap), true);
}

// --- Formats -----------------------------------------------------------------------------------------------

namespace {

struct TFormat {
  std::string Extension, Description;
  TGraphicClass Graphic;
};

// What this room reads by itself comes first. The readers of `imaging` register behind that, and so decide for endings
// that both have.
std::vector<TFormat>& Formats() {
  static std::vector<TFormat> formats{{"bmp", "Bitmaps", GraphicClass<TBitmap>()},
                                      {"png", "Portable network graphic images", GraphicClass<TBitmap>()},
                                      {"gif", "CompuServe images", GraphicClass<TBitmap>()},
                                      {"ico", "Icons", GraphicClass<TIcon>()},
                                      {"wmf", "Metafiles", GraphicClass<TMetafile>()},
                                      {"emf", "Enhanced Metafiles", GraphicClass<TMetafile>()},
                                      {"jpg", "JPEG Image File", GraphicClass<TJPEGImage>()},
                                      {"jpeg", "JPEG Image File", GraphicClass<TJPEGImage>()}};
  return formats;
}

}  // namespace

void RegisterFileFormat(const std::string& extension, const std::string& description, TGraphicClass graphic) {
  Formats().push_back({LowerCase(extension), description, graphic});
}

void UnregisterGraphicClass(const TGraphicClass& graphic) {
  std::erase_if(Formats(), [&](const TFormat& one) { return DescendsFrom(one.Graphic, *graphic.Class); });
}

const TGraphicClass* FindGraphicClass(const std::string& path) {
  const std::string extension = LowerCase(path.substr(path.find_last_of("./\\") + 1));
  auto& formats = Formats();
  auto found = std::find_if(formats.rbegin(), formats.rend(), [&](auto& one) { return one.Extension == extension; });
  return found == formats.rend() ? nullptr : &found->Graphic;
}

std::string GraphicFilter() {
  std::string all, each;
  for (const TFormat& one : Formats()) {
    if (one.Graphic.Class == &TMetafile::Class()) continue;
    const std::string mask = "*." + one.Extension;
    if (all.find(mask + ";") == std::string::npos) all += mask + ";";
    const auto same = [&](const TFormat& later) {
      return &later > &one && later.Extension == one.Extension && later.Description == one.Description;
    };
    if (std::ranges::none_of(Formats(), same)) each += "|" + one.Description + " (" + mask + ")|" + mask;
  }
  if (!all.empty()) all.pop_back();
  return "All (" + all + ")|" + all + each + "|All files (*.*)|*.*";
}

// --- Files -------------------------------------------------------------------------------------------------

namespace {

using namespace std::string_view_literals;

// What a file begins with, and the extension of those that read it. Of formats that may have no reader, the name.
constexpr struct TSignature {
  std::size_t At;
  std::string_view Bytes;
  const char *Extension, *Foreign = nullptr;
} Signatures[] = {{0, "\xFF\xD8\xFF", "jpg"},
                  {0, "\x89PNG\r\n", "png"},
                  {0, "GIF8", "gif"},
                  {0, "II*\0"sv, "tif"},
                  {0, "MM\0*"sv, "tif"},
                  {0, "8BPS", "psd"},
                  {0, "BM", "bmp"},
                  {8, "WEBPVP8", "webp", "WebP"},
                  {4, "ftypavi", "avif", "AVIF"},
                  {4, "ftyphe", "heic", "HEIC"},
                  {4, "ftypmif1", "heic", "HEIC"},
                  {4, "ftypmsf1", "heic", "HEIC"}};

const TSignature* SignatureOf(TStream& file) {
  char start[16];
  const std::string_view bytes(start, static_cast<std::size_t>(std::max(file.Read(start, sizeof start), 0)));
  const auto found = std::ranges::find_if(Signatures, [&](const TSignature& one) {
    return bytes.size() > one.At && bytes.substr(one.At).starts_with(one.Bytes);
  });
  return found == std::end(Signatures) ? nullptr : found;
}

// For a file that nobody reads here.
void RefuseForeign(const TSignature* signature) {
  if (!signature || !signature->Foreign) return;
  throw ERefusedPicture(std::string(signature->Foreign) +
                        " pictures cannot be shown here. Please save this one as JPEG first.");
}

}  // namespace

// Behind the bitmap stand the colour that is left out, 4 bytes, and the twin for finer screens if there is one.
std::optional<std::string> TGraphic::Described() const {
  TBitmap bitmap;
  bitmap.Assign(*this);
  if (bitmap.Empty()) return "";
  TMemoryStream stream;
  bitmap.SaveToStream(stream);
  stream.WriteValue(static_cast<std::uint32_t>(bitmap.TransparentColor()));
  if (bitmap.Fine()) bitmap.Fine()->SaveToStream(stream);
  return stream.Bytes();
}

void TGraphic::AssignDescribed(std::string_view data) {
  TMemoryStream stream{std::string(data)};
  const TSignature* signature = SignatureOf(stream);
  stream.Seek(0, soBeginning);
  const TGraphicClass* reader = signature ? FindGraphicClass(signature->Extension) : nullptr;
  if (!reader) RefuseForeign(signature);
  if (reader && !(*reader == GraphicClass<TBitmap>())) {
    const auto graphic = reader->Create();
    graphic->LoadFromStream(stream);
    return Assign(*graphic);
  }
  TBitmap bitmap;
  if (!data.empty()) bitmap.LoadFromStream(stream);
  const std::string_view rest = data.substr(static_cast<std::size_t>(stream.Position()));
  const bool has_fine = rest.size() > 4 && rest.substr(4).starts_with("BM");
  if (rest.size() == 4 || has_fine)  // anything else is what some programs leave behind a bitmap
    bitmap.SetTransparentColor(static_cast<TColor>(stream.ReadValue<std::uint32_t>()));
  if (has_fine) {
    TBitmap fine;
    fine.LoadFromStream(stream);
    fine.SetTransparentColor(bitmap.TransparentColor());
    bitmap.SetFine(fine);
  }
  Assign(bitmap);
}

std::unique_ptr<TGraphic> LoadGraphic(const std::string& path, const std::function<void(TGraphic&)>& prepare) {
  TFileStream file(path, fmOpenRead);
  const TSignature* signature = SignatureOf(file);
  const TGraphicClass *reader = FindGraphicClass(path),
                      *meant = signature ? FindGraphicClass(signature->Extension) : nullptr;
  // A plain bitmap reads other formats too, but not as well as their own readers.
  if (!reader || (meant && *reader == GraphicClass<TBitmap>())) reader = meant;
  const auto load = [&] {
    auto graphic = reader->Create();
    if (prepare) prepare(*graphic);
    graphic->LoadFromFile(path);
    return graphic;
  };
  try {
    if (reader) return load();
  } catch (const EFileError&) {
    throw;
  } catch (const Exception&) {
    if (!signature || (meant && *meant == *reader)) throw;
  }
  if (!meant) RefuseForeign(signature);
  if (!meant) throw EInvalidGraphic("Unknown picture file extension (" + path.substr(path.find_last_of('.') + 1) + ")");
  reader = meant;
  return load();
}

// --- Picture -----------------------------------------------------------------------------------------------

void TPicture::Take(std::unique_ptr<TGraphic> graphic) {
  graphic_ = std::move(graphic);
  if (graphic_) graphic_->OnChange = {this, &TPicture::GraphicChanged};
  OnChange(this);
}

void TPicture::GraphicChanged(TObject*) { OnChange(this); }

void TPicture::Assign(const TObject& source) {
  if (auto* other = dynamic_cast<const TPicture*>(&source)) {
    if (other == this) return;
    return other->graphic_ ? Assign(*other->graphic_) : Clear();
  }
  if (!dynamic_cast<const TGraphic*>(&source)) return inherited::Assign(source);
  auto bitmap = std::make_unique<TBitmap>();
  bitmap->Assign(source);
  Take(std::move(bitmap));
}

std::optional<std::string> TPicture::Described() const { return graphic_ ? graphic_->Described() : ""; }

void TPicture::AssignDescribed(std::string_view data) {
  TBitmap bitmap;
  bitmap.AssignDescribed(data);
  bitmap.Empty() ? Clear() : Assign(bitmap);
}

void TPicture::Clear() {
  if (graphic_) Take(nullptr);
}

void TPicture::LoadFromFile(const std::string& path) { Take(LoadGraphic(path)); }
