#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/graphics/bitmap.h"

class TThemeManager;

// A visual-style file that a test puts together: a real module with a resource section.
class TTestStyle {
 public:
  // With one colour scheme, "Tan", of which this is the text.
  explicit TTestStyle(const std::string& scheme);
  ~TTestStyle();

  // A button, a check box and a progress bar, in the schemes "Tan" and "Pine".
  static std::unique_ptr<TTestStyle> Sample();
  static TColor ButtonFace(int state) { return RGB(250 - 10 * state, 215 - 10 * state, 150); }
  static TColor BoxFace(int state) { return RGB(255, 250 - 12 * state, 240 - 18 * state); }
  static constexpr TColor Rim = RGB(90, 50, 20), TextColor = RGB(110, 20, 20), DisabledText = RGB(140, 130, 120),
                          TrackColor = RGB(255, 252, 240), ChunkColor = RGB(60, 140, 80), TanFace = RGB(226, 208, 176),
                          PineFace = RGB(190, 214, 196);

  void SetText(const std::string& name, const std::string& text);
  void SetNames(const std::string& type, const std::vector<std::string>& names);
  void SetPicture(const std::string& name, const TBitmap& picture);
  std::map<std::string, std::map<std::string, std::string>> Resources;  // by type and name

  std::string Bytes(bool with_64_bits = false) const;
  const std::string& File() { return Write(Bytes()); }  // there for as long as the object
  const std::string& Write(const std::string& bytes);
  std::unique_ptr<TThemeManager> Load();  // with its first scheme chosen

 private:
  std::string file_;
};

// Rows of letters as a picture, and back: "r"ed, "g"reen, "b"lue, "y"ellow, "m"agenta, blac"k", "." white, "?" others.
TBitmap Sketch(const std::vector<std::string>& rows);
std::vector<std::string> RowsOf(const TBitmap& picture);

// Damages the sample in a way that the seed decides, or fills it with wild values, and asks it everything. False when
// it was refused. Whatever is raised that is not one of the program's own errors leaves the function.
bool StyleSurvivesDamage(std::uint32_t seed);
