#pragma once

#include "controls/graphic/combos/color_list.h"
#include "controls/graphic/combos/combo_base.h"

class TColorDialog;
class TfcCustomColorCombo;

enum TfcColorDialogOption {
  cdoEnabled,  // a double click opens it
  cdoPreventFullOpen,
  cdoFullOpen,
  cdoSolidColor,
  cdoAnyColor
};
ENUM_NAMES(TfcColorDialogOption, cdoEnabled, cdoPreventFullOpen, cdoFullOpen, cdoSolidColor, cdoAnyColor)
using TfcColorDialogOptions = TSet<TfcColorDialogOption>;
using TfcColorDialogEvent = TEvent<TObject*, TColorDialog*>;
using TfcCloseColorDialogEvent = TEvent<TObject*, TColorDialog*, int, bool&>;  // mrOk or mrCancel; take its colour?

// "RGB: 255, 128, 0": three numbers up to 255. False and clNullColor for anything else.
bool ParseRGBText(std::string_view text, TColor& color);

// What a colour combo hands to its list; see TfcCustomColorList.
class TfcColorListOptions : public TPersistent {
  CLASS_OF(TfcColorListOptions, TPersistent)
 public:
  explicit TfcColorListOptions(TfcCustomColorCombo& combo) : combo_(combo) {}
  void Assign(const TObject& source) override;

  TColor Color() const { return color_; }
  void SetColor(TColor color) { color_ = color; }
  int ColorWidth() const { return color_width_; }  // of the combo's own swatch too; 0: a square
  void SetColorWidth(int pixels) { Change(color_width_, pixels); }
  TFont& Font() { return font_; }
  int GreyScaleIncrement() const { return grey_step_; }
  void SetGreyScaleIncrement(int step) { Change(grey_step_, step >= 1 && step <= 255 ? step : grey_step_); }
  bool IntegralHeight() const { return integral_height_; }
  void SetIntegralHeight(bool value) { integral_height_ = value; }
  int ItemHeight() const { return item_height_; }
  void SetItemHeight(int height) { Change(item_height_, height); }
  const std::string& NoneString() const { return none_; }
  void SetNoneString(const std::string& name) { Change(none_, name); }
  TfcColorListBoxOptions Options() const { return options_; }
  void SetOptions(TfcColorListBoxOptions options) { Change(options_, options); }
  TfcSortByOption SortBy() const { return sort_by_; }
  void SetSortBy(TfcSortByOption order) { Change(sort_by_, order); }

 private:
  template <class T>
  void Change(T& member, const T& value) {
    if (std::exchange(member, value) != value) Changed();
  }
  void Changed();

  TfcCustomColorCombo& combo_;
  TFont font_;
  std::string none_ = "None";
  TColor color_ = clWindow;
  TfcColorListBoxOptions options_{ccoShowStandardColors, ccoShowColorNames};
  TfcSortByOption sort_by_ = csoNone;
  int color_width_ = 0, grey_step_ = 10, item_height_ = 16;
  bool integral_height_ = true;
};

// Shows a colour and its name, and drops down a list of them; with cbsEllipsis the button opens the colour dialog.
// Without ShowMatchText a typed letter leads to the next name that begins with it.
// An integer field holds the colour, any other the name.
class TfcCustomColorCombo : public TfcCustomCombo {
  CLASS_OF(TfcCustomColorCombo, TfcCustomCombo)
 public:
  explicit TfcCustomColorCombo(TComponent* owner);  // csDropDownList

  // clNullColor: none. A colour that is not listed gets an "RGB:" entry.
  TColor SelectedColor() const { return selected_; }
  void SetSelectedColor(TColor color);
  int ItemIndex() const;  // among the entries that show; -1: none
  void SetItemIndex(int index);
  virtual TColor GetColorFromText(int index);  // of that entry; for -1 of an "RGB:" text, else the selected one
  virtual std::string ColorToName(TColor color);

  TfcColorListOptions& ColorListOptions() { return options_; }
  TStringList& CustomColors() { return custom_; }
  TfcColorList& ListBox() { return list_; }
  virtual void RefreshColorList();
  bool AutoDropDown() const { return auto_drop_down_; }  // typing opens the list
  void SetAutoDropDown(bool value) { auto_drop_down_ = value; }
  TLeftRight ColorAlignment() const { return color_alignment_; }
  void SetColorAlignment(TLeftRight side) { color_alignment_ = side, SetEditRect(); }
  TLeftRight UnboundAlignment() const;  // of the name; a text field's own
  void SetUnboundAlignment(TLeftRight side) { alignment_ = side, Invalidate(); }

  TColorDialog* ColorDialog() const;  // null: one is made each time, with the options and the custom colours
  void SetColorDialog(TColorDialog* dialog);
  TfcColorDialogOptions ColorDialogOptions() const { return dialog_options_; }
  void SetColorDialogOptions(TfcColorDialogOptions options) { dialog_options_ = options; }
  virtual bool ExecuteColorDialog();  // whether it was confirmed

  TfcAddNewColorEvent OnAddNewColor;  // the sender of both is the list
  TfcOnFilterColorEvent OnFilterColor;
  TfcColorDialogEvent OnInitColorDialog;
  TfcCloseColorDialogEvent OnCloseColorDialog;

  void DropDown() override;
  void SelectAll() override;
  void PaintGridCell(TCanvas& canvas, const TRect& rect, bool highlight) override;
  bool GetMappedDisplayText(const std::string& value, std::string& text) override;
  std::string WhyMisfit() const override;  // what was typed names no colour, and the field holds nothing else
  void Loaded() override;

 protected:
  virtual void DoAddNewColor(TObject* list, TColor color, std::string& name, bool& accept);
  virtual void DoFilterColor(TObject* list, TColor color, const std::string& name, bool& accept);
  virtual bool IsIntegerField() const;
  virtual void DrawColorSwatch(TCanvas& canvas, const TRect& rect, bool highlight, TColor color);

  TWinControl& GetDropDownControl() override { return list_; }
  TWinControl& GetDropDownContainer() override { return list_; }
  int GetItemCount() override { return list_.Count(); }
  TSize GetItemSize() override { return {DropDownWidth(), list_.ItemHeight()}; }
  bool EndChoice(bool accept) override;
  int GetLeftIndent() override { return color_alignment_ == taLeftJustify ? GetColorAreaWidth() : 0; }
  TRect GetEditRect() override;
  TRect GetTextRect(const TRect& rect, bool grid_cell) override;
  void PaintText(TCanvas& canvas, const TRect& rect, bool highlight, bool grid_cell, const std::string& text) override;
  bool CanEdit() override;
  void DataChange() override;
  void UpdateData() override;

  void CreateWnd() override;
  void Change() override;
  void DoPaste() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  friend class TfcColorListOptions;
  struct TChoice {
    TColor Color = clNullColor;
    std::string Text;
  };
  void Show(TChoice choice);
  bool Choose(int index);  // by the user; false: the field cannot be changed
  void FollowList();
  void CustomColorsChanged();
  void AskDialog();
  void UpdateSelectedColor();
  void PassOptionsOn();
  TColor ColorOfName(const std::string& name);
  TSize SwatchSize() const;
  int GetColorAreaWidth() const { return SwatchSize().Width + list_.ColorMargin() + 1; }
  bool MovesInList(int key) const;
  void EraseKey(int& key);
  void MatchTyped(char& key);

  TfcColorList& list_;
  TfcColorListOptions options_{*this};
  TStringList custom_;
  TRef<TComponent> dialog_;
  TChoice at_drop_down_;
  TColor selected_ = clNullColor;
  TfcColorDialogOptions dialog_options_{cdoPreventFullOpen};
  TLeftRight alignment_ = taLeftJustify, color_alignment_ = taLeftJustify;
  bool auto_drop_down_ = false;
  bool auto_dropping_ = false, asking_ = false, showing_ = false, in_dialog_ = false;
};

class TfcColorCombo : public TfcCustomColorCombo {
  CLASS_OF(TfcColorCombo, TfcCustomColorCombo)
 public:
  using TfcCustomColorCombo::TfcCustomColorCombo;
};
