/*
 * Tells the program which class reads which picture files, and under what text. While the program
 * starts, the constructor of Registry sends each row of the table through AddFormat, which enters
 * the extension and its class in two lists and registers them with the picture loader. The lists
 * have to agree: a class stays in classes_ as long as an extension in extensions_ names it.
 * Removal therefore works on extensions first, and takes a class from the list and the loader once
 * none is left.
 */
#include "imaging/format_registry.h"

#include <algorithm>

#include "imaging/autodesk_graphic.h"
#include "imaging/cut_graphic.h"
#include "imaging/gif_graphic.h"
#include "imaging/jpeg_graphic.h"
#include "imaging/pcd_graphic.h"
#include "imaging/pcx_graphic.h"
#include "imaging/png_graphic.h"
#include "imaging/ppm_graphic.h"
#include "imaging/psd_graphic.h"
#include "imaging/psp_graphic.h"
#include "imaging/rla_graphic.h"
#include "imaging/sgi_graphic.h"
#include "imaging/targa_graphic.h"
#include "imaging/tiff_graphic.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/picture.h"

namespace {

// In the order of the open dialog: extension, reader, and the numbers of the texts for all files of the reader and for
// those of the extension.
const struct {
  const char* Extension;
  TGraphicClass Reader;
  // 0 stands for no text. AddFormat then falls back on the common text that the class has so far,
  // so the first row of a class has to bring one: vst is shown with 64895, which came with win.
  int Common = 0, Individual = 0;
} Formats[] = {
    {"bmp", GraphicClass<TBitmap>(), 64887},
    {"ico", GraphicClass<TIcon>(), 64890},
    {"wmf", GraphicClass<TMetafile>(), 64891},
    {"emf", GraphicClass<TMetafile>(), 64891, 64892},
    {"jpg", GraphicClass<TJPEGGraphic>(), 64893},
    {"jpeg", GraphicClass<TJPEGGraphic>(), 0, 64894},
    {"jpe", GraphicClass<TJPEGGraphic>(), 0, 64894},
    {"jfif", GraphicClass<TJPEGGraphic>(), 0, 64894},
    {"rle", GraphicClass<TBitmap>(), 64887, 64888},
    {"dib", GraphicClass<TBitmap>(), 0, 64889},
    {"win", GraphicClass<TTargaGraphic>(), 64895},
    {"vst", GraphicClass<TTargaGraphic>()},
    {"vda", GraphicClass<TTargaGraphic>()},
    {"tga", GraphicClass<TTargaGraphic>()},
    {"icb", GraphicClass<TTargaGraphic>()},
    {"tiff", GraphicClass<TTIFFGraphic>(), 64864, 64865},
    {"tif", GraphicClass<TTIFFGraphic>(), 0, 64866},
    {"fax", GraphicClass<TTIFFGraphic>(), 0, 64867},
    {"pcx", GraphicClass<TPCXGraphic>(), 64870},
    {"pcc", GraphicClass<TPCXGraphic>()},
    {"scr", GraphicClass<TPCXGraphic>(), 0, 64871},
    {"rpf", GraphicClass<TRLAGraphic>(), 64872},
    {"rla", GraphicClass<TRLAGraphic>()},
    {"sgi", GraphicClass<TSGIGraphic>(), 64868, 64869},
    {"rgba", GraphicClass<TSGIGraphic>(), 0, 64873},
    {"rgb", GraphicClass<TSGIGraphic>(), 0, 64869},
    {"bw", GraphicClass<TSGIGraphic>(), 0, 64874},
    {"psd", GraphicClass<TPSDGraphic>(), 64875},
    {"pdd", GraphicClass<TPSDGraphic>()},
    {"ppm", GraphicClass<TPPMGraphic>(), 64876, 64877},
    {"pgm", GraphicClass<TPPMGraphic>(), 0, 64878},
    {"pbm", GraphicClass<TPPMGraphic>(), 0, 64879},
    {"cel", GraphicClass<TAutodeskGraphic>(), 64848},
    {"pic", GraphicClass<TAutodeskGraphic>(), 64848},
    {"pcd", GraphicClass<TPCDGraphic>(), 64849},
    {"gif", GraphicClass<TGIFGraphic>(), 64850},
    {"cut", GraphicClass<TCUTGraphic>(), 64851},
    {"psp", GraphicClass<TPSPGraphic>(), 64852},
    {"png", GraphicClass<TPNGGraphic>(), 64853},
};

// The empty text is what AddFormat takes as not given.
std::string TextOf(int number) { return number ? LoadStr(number) : std::string(); }

struct TFormatRegistry : TFileFormatList {
  TFormatRegistry() {
    for (const auto& [extension, reader, common, individual] : Formats)
      AddFormat(extension, TextOf(common), TextOf(individual), reader);
  }
};
// Has to stand behind Formats, which its constructor reads: objects of one file are set up in
// their order. When the program ends, the base's destructor unregisters the classes.
const TFormatRegistry Registry;

}  // namespace

int TFileFormatList::IndexOfExtension(std::string_view extension) const {
  const auto found = std::find_if(extensions_.begin(), extensions_.end(),
                                  [&](const TExtensionEntry& one) { return SameText(one.Extension, extension); });
  return found == extensions_.end() ? -1 : static_cast<int>(found - extensions_.begin());
}

int TFileFormatList::IndexOfClass(const TGraphicClass& picture) const {
  const auto found =
      std::find_if(classes_.begin(), classes_.end(), [&](const TClassEntry& one) { return one.Picture == picture; });
  return found == classes_.end() ? -1 : static_cast<int>(found - classes_.begin());
}

void TFileFormatList::AddFormat(const std::string& extension, const std::string& common, const std::string& individual,
                                const TGraphicClass& picture) {
  if (extension.empty()) return;
  // Checked before anything is changed, so a refused extension leaves both lists and the loader as
  // they were.
  if (IndexOfExtension(extension) >= 0) throw EInvalidGraphic(Format(LoadStr(64886), extension));
  extensions_.push_back({extension, picture});
  if (IndexOfClass(picture) < 0) classes_.push_back({picture, {}});
  // Looked up only after the push_back, which may move the entries and would leave an earlier
  // reference dangling.
  std::string& common_text = classes_[static_cast<std::size_t>(IndexOfClass(picture))].CommonText;
  // Set before the registration below, which may use it. Extensions that were added earlier are
  // not registered again with the new text.
  if (!common.empty()) common_text = common;
  RegisterFileFormat(extension, individual.empty() ? common_text : individual, picture);
}

// `picture` counts only with an empty extension; otherwise the class comes from the entry that is
// found. An unknown extension changes nothing.
void TFileFormatList::RemoveFormat(std::string_view extension, const TGraphicClass& picture) {
  if (extension.empty()) {
    std::erase_if(extensions_, [&](const TExtensionEntry& one) { return one.Picture == picture; });
    return RemoveClass(picture);
  }
  const int index = IndexOfExtension(extension);
  if (index < 0) return;
  // A copy, because the erase below destroys or overwrites the entry.
  const TGraphicClass reader = extensions_[static_cast<std::size_t>(index)].Picture;
  extensions_.erase(extensions_.begin() + index);
  // Without tga, for example, the Targa class stays for win, vst, vda and icb; only when the last
  // of them goes is it unregistered.
  if (std::none_of(extensions_.begin(), extensions_.end(),
                   [&](const TExtensionEntry& one) { return one.Picture == reader; }))
    RemoveClass(reader);
}

// The caller has removed the extensions already. `picture` must not refer to an entry of classes_,
// since the erase comes before its last use.
void TFileFormatList::RemoveClass(const TGraphicClass& picture) {
  std::erase_if(classes_, [&](const TClassEntry& one) { return one.Picture == picture; });
  UnregisterGraphicClass(picture);
}

void TFileFormatList::RemoveAll() {
  // Needs the classes, so it comes before the lists are emptied. A second call finds nothing to
  // do.
  for (const TClassEntry& one : classes_) UnregisterGraphicClass(one.Picture);
  classes_.clear();
  extensions_.clear();
}
