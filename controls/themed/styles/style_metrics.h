#pragma once

#include <map>

#include "controls/themed/styles/style_properties.h"
#include "controls/themed/styles/theme_model.h"

class TElIniFile;

struct EWindowsXPThemeError : EThemeError {
  using EThemeError::EThemeError;
};

// What a colour scheme sets for the whole desktop, in its section "SysMetrics". Ids are those of theme_model.h.
class TWindowsXPThemeMetrics {
 public:
  void LoadFromIni(TElIniFile& scheme);  // nothing of the scheme before is kept

  // Each raises EWindowsXPThemeError for what the scheme leaves out, and for an id of another kind.
  bool GetBool(int id) const;
  TColor GetColor(int id) const;
  void GetFont(int id, TFont& font) const;  // the colour stays
  int GetInt(int id) const;
  int GetSize(int id) const;

  std::optional<TBrush> GetColorBrush(int id) const;  // none in place of the error
  void FreeBrushes() { brushes_.clear(); }            // each is made again when it is asked for

 private:
  std::map<int, bool> bools_;
  std::map<int, TColor> colors_;
  mutable std::map<int, TBrush> brushes_;
  std::map<int, themed::ThemeFontSpec> fonts_;
  std::map<int, int> ints_, sizes_;
  std::map<int, std::string> strings_;
};
