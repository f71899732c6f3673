#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/graphics/picture.h"

// The picture formats that this room brings to the program: which class reads an extension, and what the open dialog
// calls such files. The one that format_registry.cpp fills when the program starts serves TPicture and the dialogs;
// ending a list takes its classes away again.
class TFileFormatList {
 public:
  TFileFormatList() = default;
  TFileFormatList(const TFileFormatList&) = delete;
  ~TFileFormatList() { RemoveAll(); }

  // `common` describes all files of the class, from the last call that gives one; `individual` those of this extension.
  // An empty extension does nothing; one that is there already, in any letter case, raises EInvalidGraphic.
  void AddFormat(const std::string& extension, const std::string& common, const std::string& individual,
                 const TGraphicClass& picture);

  // An empty extension takes away all of the class. The loader knows whole classes only: it forgets one, with those
  // derived from it, when its last extension goes.
  void RemoveFormat(std::string_view extension, const TGraphicClass& picture);
  void RemoveAll();

  int IndexOfExtension(std::string_view extension) const;  // -1: not there
  int IndexOfClass(const TGraphicClass& picture) const;

 private:
  struct TClassEntry {
    TGraphicClass Picture;
    std::string CommonText;
  };
  struct TExtensionEntry {
    std::string Extension;
    TGraphicClass Picture;
  };
  void RemoveClass(const TGraphicClass& picture);

  std::vector<TClassEntry> classes_;
  std::vector<TExtensionEntry> extensions_;
};
