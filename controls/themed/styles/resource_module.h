#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/graphics/bitmap.h"

// A module file, of which only the resources are read (docs/visual_styles.md). Nothing in it is run, and no offset or
// size in it is trusted. Types and names ignore letter case; "#2" is the one that has the number 2 for its name.
class TResourceModule {
 public:
  static std::optional<TResourceModule> Open(const std::string& file_name);  // none: unreadable, or no module
  static std::optional<TResourceModule> FromBytes(std::string bytes);

  // In the first language that has it. The bytes live as long as the module; what is damaged is not found.
  std::optional<std::string_view> FindResource(std::string_view type, std::string_view name) const;
  std::string_view LoadResource(std::string_view type, std::string_view name) const;  // raises EResNotFound

  // With 32 bits a pixel, and HasAlpha if it had them before and any fourth byte is set. Each is decoded once. Raises
  // EResNotFound, or EInvalidGraphic for one that is damaged or larger than the pictures of a style can be.
  TBitmap LoadBitmap(const std::string& name);

 private:
  struct TSection {
    std::uint32_t Address, Size, Offset;
  };

  TResourceModule() = default;
  void ReadHeaders();
  std::string_view BytesFrom(std::uint32_t address) const;  // to the end of their section

  std::string bytes_;
  std::vector<TSection> sections_;
  std::uint32_t directory_ = 0;  // its address; 0: there are no resources
  std::map<std::string, TBitmap> bitmaps_;
  std::int64_t pixels_left_ = 32 << 20;
};
