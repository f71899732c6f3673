#pragma once

#include "controls/graphic/combos/tree_combo.h"
#include "controls/graphic/tree/tree_hint.h"

class TfcCustomFontCombo;

enum TfcComboFontType { cftDevice, cftTrueType, cftVector, cftRaster };
enum TfcFontType { fcScreenFonts, fcPrinterFonts, fcRasterFonts };  // a printer has only the scalable ones
ENUM_NAMES(TfcFontType, fcScreenFonts, fcPrinterFonts, fcRasterFonts)

// The family's name and type, a font of it and that one's measures; is it listed?
using TfcAddFontEvent =
    TEvent<TfcCustomFontCombo*, const std::string&, TfcComboFontType, const TFont&, const TFontMetrics&, bool&>;
// The family's name; the hint's text and font, which may be changed.
using TfcFontHintEvent = TEvent<TfcCustomFontCombo*, const std::string&, std::string&, TFont&>;

class TfcFontPopupNode : public TfcTreeComboTreeNode {
  CLASS_OF(TfcFontPopupNode, TfcTreeComboTreeNode)
 public:
  using TfcTreeComboTreeNode::TfcTreeComboTreeNode;
  bool IsRecent = false;
};

// Draws a line under the recent fonts.
class TfcFontPopupTreeView : public TfcPopupTreeView {
  CLASS_OF(TfcFontPopupTreeView, TfcPopupTreeView)
 public:
  explicit TfcFontPopupTreeView(TfcCustomTreeCombo& combo);

 protected:
  void DrawItem(TfcTreeNode* node, const TRect& rect, TfcItemStates state) override;
};

// The signs of a scalable font and of a printer's.
class TFontImageList : public TImageList {
  CLASS_OF(TFontImageList, TImageList)
 public:
  explicit TFontImageList(TComponent* owner);
};

// Shows a font's name in that font.
class TfcToolTip : public TfcSeeThroughHint {
  CLASS_OF(TfcToolTip, TfcSeeThroughHint)
 public:
  using TfcSeeThroughHint::TfcSeeThroughHint;
};

// The installed font families, below those that were chosen last. They are read at the first drop-down or key.
// OnCloseUp tells of a choice in the list, OnSelectionChange also of one by key while it is closed; that one becomes a
// recent font when the combo is left.
class TfcCustomFontCombo : public TfcCustomTreeCombo {
  CLASS_OF(TfcCustomFontCombo, TfcCustomTreeCombo)
 public:
  explicit TfcCustomFontCombo(TComponent* owner);

  std::string GetSelectedFontName() const;  // of the list's selected line; empty without one
  virtual void ReloadFonts(bool recent_only);
  bool PreLoad() const { return preload_; }  // reads them when it is first shown
  void SetPreLoad(bool value) { preload_ = value; }
  TfcFontType FontSelections() const { return selections_; }
  void SetFontSelections(TfcFontType type) { selections_ = type; }
  bool Sorted() const { return TreeView().SortType() == fcstText; }
  void SetSorted(bool value);
  TfcTreeViewOptions TreeOptions() const { return TreeView().Options(); }
  void SetTreeOptions(TfcTreeViewOptions options) { TreeView().SetOptions(options); }

  TStringList& RecentFonts() { return recent_; }  // the last one first
  virtual void AddRecentFont(const std::string& name);
  int MaxMRU() const { return max_recent_; }  // -1: choices are not noted
  void SetMaxMRU(int count);

  bool ShowFontHint() const { return show_font_hint_; }  // at the mouse, while it is over the list
  void SetShowFontHint(bool value) { show_font_hint_ = value; }
  bool ImmediateHints() const { return immediate_hints_; }  // without the application's HintPause
  void SetImmediateHints(bool value) { immediate_hints_ = value; }
  TfcToolTip& FontHint() const { return tool_tip_; }

  TfcAddFontEvent OnAddFont;
  TfcFontHintEvent OnGenerateFontHint;

  void DropDown() override;
  void CloseUp(bool accept) override;
  void Loaded() override;

 protected:
  struct TFamily {
    std::string Name;
    TfcComboFontType Type;
  };
  virtual std::vector<TFamily> Families() const;  // of the machine
  virtual void AddFont(const TFamily& family);
  virtual void DoAddFont(const TFamily& family, bool& accept);
  virtual void DoGenerateFontHint(const std::string& name, std::string& hint, TFont& font) {
    OnGenerateFontHint(this, name, hint, font);
  }
  virtual void TrimRecentFonts();
  virtual void RecentFontsChanging(TObject*);
  virtual void RecentFontsChanged(TObject*);
  virtual void TreeMouseMove(TfcCustomTreeView*, TfcTreeNode*, TShiftState, int x, int y);
  virtual void TreeChange(TfcCustomTreeView*, TfcTreeNode* node);

  TfcTreeNode* GetFirstSearchNode() override;
  int ImageIndexOf(const std::string& text) override;
  void DoSelectionChange() override;
  void CreateWnd() override;
  void Exit() override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  void LoadOnDemand();
  void NoteChoice();
  void HideFontHint();
  void HintTimer(TObject*);

  TStringList recent_;
  std::string selected_text_;  // while the recent lines are made anew
  TfcToolTip& tool_tip_;
  TTimer& hint_timer_;  // until the hint shows, then until it goes
  TfcFontType selections_ = fcScreenFonts;
  int max_recent_ = 6;
  bool preload_ = false, show_font_hint_ = true, immediate_hints_ = false;
  bool hints_allowed_ = true, hint_due_ = false, chosen_by_key_ = false;
};

class TfcFontCombo : public TfcCustomFontCombo {
  CLASS_OF(TfcFontCombo, TfcCustomFontCombo)
 public:
  using TfcCustomFontCombo::TfcCustomFontCombo;
};
