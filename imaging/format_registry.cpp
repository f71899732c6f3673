#include "imaging/format_registry.h"

#include <algorithm>

#include "imaging/gif_graphic.h"
#include "imaging/jpeg_graphic.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/picture.h"

namespace {

// In the order of the open dialog: extension, reader, and the numbers of the texts for all files of the reader and for
// those of the extension. A line without a reader waits for it and is passed over.
const struct {
  const char* extension;
  TGraphicClass reader;
  int common = 0, individual = 0;
} formats[] = {
    {"bmp", GraphicClass<TBitmap>(), 64887},
    {"ico", GraphicClass<TIcon>(), 64890},
    {"wmf", GraphicClass<TMetafile>(), 64891},
    {"emf", GraphicClass<TMetafile>(), 64891, 64892},
    {"jpg", GraphicClass<TJPEGGraphic>(), 64893},
    {"jpeg", GraphicClass<TJPEGGraphic>(), 0, 64894},
    {"rle", GraphicClass<TBitmap>(), 64887, 64888},
    {"dib", GraphicClass<TBitmap>(), 0, 64889},
    {"win", {}, 64895},
    {"vst", {}},
    {"vda", {}},
    {"tga", {}},
    {"icb", {}},
    {"tiff", {}, 64864, 64865},
    {"tif", {}, 0, 64866},
    {"fax", {}, 0, 64867},
    {"pcx", {}, 64870},
    {"pcc", {}},
    {"scr", {}, 0, 64871},
    {"rpf", {}, 64872},
    {"rla", {}},
    {"sgi", {}, 64868, 64869},
    {"rgba", {}, 0, 64873},
    {"rgb", {}, 0, 64869},
    {"bw", {}, 0, 64874},
    {"psd", {}, 64875},
    {"pdd", {}},
    {"ppm", {}, 64876, 64877},
    {"pgm", {}, 0, 64878},
    {"pbm", {}, 0, 64879},
    {"cel", {}, 64848},
    {"pic", {}, 64848},
    {"pcd", {}, 64849},
    {"gif", GraphicClass<TGIFGraphic>(), 64850},
    {"cut", {}, 64851},
    {"psp", {}, 64852},
    {"png", {}, 64853},
};

std::string TextOf(int number) { return number ? LoadStr(number) : std::string(); }

struct TFormatRegistry : TFileFormatList {
  TFormatRegistry() {
    for (const auto& [extension, reader, common, individual] : formats)
      if (reader.Class) AddFormat(extension, TextOf(common), TextOf(individual), reader);
  }
};
const TFormatRegistry registry;

}  // namespace

int TFileFormatList::IndexOfExtension(std::string_view extension) const {
  const auto found = std::find_if(extensions_.begin(), extensions_.end(),
                                  [&](const TExtensionEntry& one) { return SameText(one.extension, extension); });
  return found == extensions_.end() ? -1 : static_cast<int>(found - extensions_.begin());
}

int TFileFormatList::IndexOfClass(const TGraphicClass& picture) const {
  const auto found =
      std::find_if(classes_.begin(), classes_.end(), [&](const TClassEntry& one) { return one.picture == picture; });
  return found == classes_.end() ? -1 : static_cast<int>(found - classes_.begin());
}

void TFileFormatList::AddFormat(const std::string& extension, const std::string& common, const std::string& individual,
                                const TGraphicClass& picture) {
  if (extension.empty()) return;
  if (IndexOfExtension(extension) >= 0) throw EInvalidGraphic(Format(LoadStr(64886), extension));
  extensions_.push_back({extension, picture});
  if (IndexOfClass(picture) < 0) classes_.push_back({picture, {}});
  std::string& common_text = classes_[static_cast<std::size_t>(IndexOfClass(picture))].common_text;
  if (!common.empty()) common_text = common;
  RegisterFileFormat(extension, individual.empty() ? common_text : individual, picture);
}

void TFileFormatList::RemoveFormat(std::string_view extension, const TGraphicClass& picture) {
  if (extension.empty()) {
    std::erase_if(extensions_, [&](const TExtensionEntry& one) { return one.picture == picture; });
    return RemoveClass(picture);
  }
  const int index = IndexOfExtension(extension);
  if (index < 0) return;
  const TGraphicClass reader = extensions_[static_cast<std::size_t>(index)].picture;
  extensions_.erase(extensions_.begin() + index);
  if (std::none_of(extensions_.begin(), extensions_.end(),
                   [&](const TExtensionEntry& one) { return one.picture == reader; }))
    RemoveClass(reader);
}

void TFileFormatList::RemoveClass(const TGraphicClass& picture) {
  std::erase_if(classes_, [&](const TClassEntry& one) { return one.picture == picture; });
  UnregisterGraphicClass(picture);
}

void TFileFormatList::RemoveAll() {
  for (const TClassEntry& one : classes_) UnregisterGraphicClass(one.picture);
  classes_.clear();
  extensions_.clear();
}
