#pragma once

#include <optional>

#include "platform/widgets/list_box.h"

class TfcCustomCombo;

enum TfcColorListBoxOption {
  ccoShowSystemColors,
  ccoShowColorNone,
  ccoShowCustomColors,
  ccoShowStandardColors,
  ccoShowColorNames,
  ccoShowGreyScale,
  ccoGroupSystemColors  // sorted, they come last
};
ENUM_NAMES(TfcColorListBoxOption, ccoShowSystemColors, ccoShowColorNone, ccoShowCustomColors, ccoShowStandardColors,
           ccoShowColorNames, ccoShowGreyScale, ccoGroupSystemColors)
using TfcColorListBoxOptions = TSet<TfcColorListBoxOption>;
enum TfcSortByOption { csoNone, csoByRGB /* by hue */, csoByIntensity, csoByName };
ENUM_NAMES(TfcSortByOption, csoNone, csoByRGB, csoByIntensity, csoByName)

using TfcAddNewColorEvent = TEvent<TObject*, TColor, std::string&, bool&>;          // may rename it; accept?
using TfcOnFilterColorEvent = TEvent<TObject*, TColor, const std::string&, bool&>;  // show it?

// Nothing is selected. Not clNone, which is an entry that one can select.
constexpr TColor clNullColor = static_cast<TColor>(0x0FFFFFFF);

// The outlined square of a colour; that of clNone is empty, and crossed out if asked.
void fcDrawSwatch(TCanvas& canvas, const TRect& rect, TColor color, TColor outline, bool cross_none);

// A list of colours with their names. Its lines read "Red=0000FF": no two have one name, or one text as their value.
// With a combo as its owner it is that combo's drop-down: it follows the mouse, and a release closes it.
class TfcCustomColorList : public TCustomListBox {
  CLASS_OF(TfcCustomColorList, TCustomListBox)
 public:
  explicit TfcCustomColorList(TComponent* owner);

  // clNullColor: none. A colour that is not listed gets an entry "RGB: 255, 128, 0", which stays.
  TColor SelectedColor() const { return ItemIndex() < 0 ? clNullColor : selected_; }
  void SetSelectedColor(TColor color);
  void SelectItem(int index);  // makes it current and its colour the selected one; -1: none

  // --- Which colours ------------------------------------------------------------------------------------------
  TfcColorListBoxOptions Options() const { return options_; }
  void SetOptions(TfcColorListBoxOptions options) { Refill(options_, options); }
  TStringList& CustomColors() { return custom_; }  // lines as above; those without a proper value are left out
  void SetCustomColors(const TStrings& colors);
  int GreyScaleIncrement() const { return grey_step_; }  // 1 to 255
  void SetGreyScaleIncrement(int step);
  const std::string& NoneString() const { return none_; }  // the name of clNone; empty: it is drawn as "None"
  void SetNoneString(const std::string& name) { Refill(none_, name); }
  TfcSortByOption SortBy() const { return sort_by_; }
  void SetSortBy(TfcSortByOption order);

  TfcAddNewColorEvent OnAddNewColor;  // before an "RGB:" entry is added
  TfcOnFilterColorEvent OnFilterColor;

  const TStrings& AllColors() const { return all_; }  // Items are those that the filter lets pass
  virtual bool AddColor(std::string name, const std::string& value);
  virtual bool HasDuplicateNames(std::string& name) const;
  virtual void FillColors();
  virtual void SortColors();
  virtual void FilterColors();

  // Colours, names and places count the entries that show; -1 and clNullColor where there is none.
  virtual TColor GetItemColor(int index);
  std::string ItemName(int index) { return index < Count() && index >= 0 ? Items().Name(index) : ""; }
  int IndexOfName(std::string_view name) { return Items().IndexOfName(name); }
  int IndexOfColor(TColor color);

  // --- Looks --------------------------------------------------------------------------------------------------
  TLeftRight Alignment() const { return alignment_; }  // of the names
  void SetAlignment(TLeftRight side) { alignment_ = side, Invalidate(); }
  TLeftRight ColorAlignment() const { return color_alignment_; }
  void SetColorAlignment(TLeftRight side) { color_alignment_ = side, Invalidate(); }
  int ColorMargin() const { return margin_; }
  void SetColorMargin(int pixels);
  int ColorWidth() const { return color_width_; }  // 0: a square
  void SetColorWidth(int pixels) { color_width_ = pixels, Invalidate(); }
  TColor HighlightColor = clNone, HighlightTextColor = clNone;  // clNone: the usual ones

  const std::string& ImeMode() const { return ime_mode_; }  // both stored only: the desktop chooses the input method
  void SetImeMode(const std::string& mode) { ime_mode_ = mode; }
  const std::string& ImeName() const { return ime_name_; }
  void SetImeName(const std::string& name) { ime_name_ = name; }

  void Click() override;
  void Loaded() override;
  bool Stores(std::string_view property) const override;
  TAccessibleItem AccessibleItem(int index) const override;

 protected:
  virtual void CustomColorsChanged();
  virtual void PaintColorItem(TCanvas& canvas, TColor color, const std::string& name, TOwnerDrawState state,
                              const TRect& rect, TSize swatch);

  void CreateWnd() override;
  void DrawItem(TCanvas& canvas, int index, const TRect& rect, bool selected) override;
  void Paint(TCanvas& canvas) override;
  void PaintBorder(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void CharAction(char character) override;  // the next name with that first letter

 private:
  template <class T>
  void Refill(T& member, const T& value) {
    if (std::exchange(member, value) != value && !Is(csLoading)) FillColors();
  }
  TfcCustomCombo* Combo() const;
  void AddNamedColors();
  std::pair<TRect, TRect> SwatchAndText(const TRect& rect, TSize swatch, int text_width) const;

  TStringList all_, custom_, added_;
  std::string none_, ime_mode_, ime_name_;
  TfcColorListBoxOptions options_{ccoShowStandardColors, ccoShowColorNames};
  TfcSortByOption sort_by_ = csoNone;
  TLeftRight alignment_ = taLeftJustify, color_alignment_ = taLeftJustify;
  TColor selected_ = clNullColor;
  std::optional<TColor> before_press_;  // while the button is held
  int margin_ = 2, color_width_, grey_step_ = 10;
  bool filling_ = false;
};

class TfcColorList : public TfcCustomColorList {
  CLASS_OF(TfcColorList, TfcCustomColorList)
 public:
  using TfcCustomColorList::TfcCustomColorList;
};
