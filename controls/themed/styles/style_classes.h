#pragma once

#include "controls/themed/styles/style_part.h"

// The theme of one class of window in a visual style. The system's metrics are the colour scheme's for as long as the
// theme has a manager; its strings never are.
class TWindowsXPTheme : public TTheme {
 public:
  using TTheme::TTheme;

  bool GetThemeSysBool(int id) override;
  TColor GetThemeSysColor(int id) override;
  std::optional<TBrush> GetThemeSysColorBrush(int id) override;
  void GetThemeSysFont(int id, TFont& font) override;
  void GetThemeSysInt(int id, int& value) override;
  int GetThemeSysSize(int id) override;

 protected:
  // Makes a part for each section. Its parent is part 0, the class itself, where the theme has that.
  template <class TPart = TWindowsXPThemePart>
  void Add(std::initializer_list<std::pair<int, const char*>> sections) {
    for (const auto& [id, section] : sections)
      AddPart(id, std::make_unique<TPart>(this, section, static_cast<TWindowsXPThemePart*>(TTheme::GetPart(0))));
  }

 private:
  const TWindowsXPThemeMetrics* Metrics() const;
};

namespace themed {

// By the beginning of the name, in any letter case: "EditBox" is an "EDIT". Null for a class that styles do not draw.
std::unique_ptr<TTheme> CreateClassTheme(std::string_view class_name, TThemeManager* manager);

}  // namespace themed
