#pragma once

#include "controls/themed/base/settings_store.h"
#include "controls/themed/styles/resource_module.h"
#include "controls/themed/styles/style_metrics.h"

// A visual-style file (docs/visual_styles.md), with one of its colour schemes chosen. Programs make and switch managers
// through activation.h.
class TWindowsXPThemeManager : public TThemeManager {
 public:
  ~TWindowsXPThemeManager() override { TWindowsXPThemeManager::UnloadTheme(); }

  // Raises EThemeError for a file that is no module, and EResNotFound for a module that is no style.
  void LoadTheme(const std::string& file_name) override;
  void UnloadTheme() override;

  // Without a name the first one; always in its first size. Frees all themes. When it raises, the scheme before stays.
  void SetColorScheme(Text scheme) override;

  std::u16string GetDisplayName() override;                        // raises EWindowsXPThemeError without one
  std::u16string GetColorSchemeDisplayName(Text scheme) override;  // empty without one
  void GetThemeDocumentationProperty(Text theme_name, Text property, Buffer value) override;  // always of this file

  // These two need no theme.
  TColor GetThemeSysColor(HTHEME theme, int id) override;
  std::optional<TBrush> GetThemeSysColorBrush(HTHEME theme, int id) override;

  // What themes and parts are made from.
  TResourceModule* Module() { return module_ ? &*module_ : nullptr; }
  const TWindowsXPThemeMetrics& Metrics() const { return metrics_; }
  TElIniFile& SchemeIni() { return scheme_ini_; }

 protected:
  std::unique_ptr<TTheme> CreateTheme(Text class_name) override;

 private:
  std::u16string ReadText(std::string_view type, std::string_view name) const;
  TNames ReadNames(std::string_view type) const;
  void ReadIni(std::string_view name, TElIniFile& store, std::string (&encode)(std::u16string_view)) const;

  std::optional<TResourceModule> module_;
  TWindowsXPThemeMetrics metrics_;
  TElIniFile scheme_ini_{nullptr};
  TElIniFile theme_ini_{nullptr};  // in UTF-8: schemes have names in any alphabet
};
