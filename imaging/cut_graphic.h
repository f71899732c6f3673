#pragma once

#include "imaging/picture_graphic.h"

// A Dr. Halo picture. Its colours are in a file of the same name with ".pal"; without one, as from a stream, it is
// grey.
class TCUTGraphic : public TPictureGraphic {
  CLASS_OF(TCUTGraphic, TPictureGraphic)
 public:
  void LoadFromFile(const std::string& path) override;
  void LoadFromStream(TStream& stream) override;

 private:
  void Load(TStream& stream, const std::string& palette_path);
  void ReadPaletteFile(const std::string& path);
};
