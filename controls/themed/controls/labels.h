#pragma once

#include "controls/themed/controls/captions.h"
#include "controls/themed/controls/style_manager.h"
#include "platform/widgets/panels.h"

// A label with a wide caption and hint that takes named styles. Disabled it is embossed.
class TCustomElLabel : public TWithWideTexts<TCustomLabel> {
  CLASS_OF(TCustomElLabel, TWithWideTexts<TCustomLabel>)
 public:
  explicit TCustomElLabel(TComponent* owner) : inherited(owner) {}

  TElStyleManager* StyleManager() const { return style_.Manager(); }
  void SetStyleManager(TElStyleManager* manager) { style_.SetManager(manager); }
  const std::string& StyleName() const { return style_.Name(); }
  void SetStyleName(const std::string& name) { style_.SetName(name); }
  bool UseXPThemes() const { return use_themes_; }  // HTML on a themed parent shows that, Transparent or not
  void SetUseXPThemes(bool value) { use_themes_ = value, Invalidate(); }
  bool EndEllipsis() const { return end_ellipsis_; }  // of plain text
  void SetEndEllipsis(bool value) { end_ellipsis_ = value, Invalidate(); }

 protected:
  void AdjustBounds() override;
  void Paint(TCanvas& canvas) override;

 private:
  unsigned LineFlags() const;

  TStyleChoice style_{*this};
  bool use_themes_ = true, end_ellipsis_ = false;
};

// With IsHTML and AutoSize it takes the size of its text; with WordWrap it keeps its own and wraps at its width.
class TElHTMLLabel : public TWithHTML<TCustomElLabel> {
  CLASS_OF(TElHTMLLabel, TWithHTML<TCustomElLabel>)
 public:
  explicit TElHTMLLabel(TComponent* owner) : inherited(owner) {}

  void Click() override;
  void SetName(const std::string& name) override;  // a caption that was the name follows it

 protected:
  TRect TextRect() const override;
  void HTMLChanged() override { AdjustBounds(); }
  void AdjustBounds() override;
  void Resize() override;
  void Paint(TCanvas& canvas) override;
};
