/*
 * Fills, sorts, filters and paints a list box of colours, held as lines of a name and a hex value.
 * FillColors gathers the lines in all_ and passes them to SortColors, which ends in FilterColors;
 * that copies the accepted ones to Items and looks up the selected colour again. A change of a
 * property enters this chain at the stage it affects. The chosen colour is kept in selected_,
 * apart from the current row, so that the mouse can move the highlight in a combo's list without
 * choosing. While loading, changes are mostly just stored, and Loaded builds the list.
 */
#include "controls/graphic/combos/color_list.h"

#include <charconv>

#include "controls/edit/typing.h"
#include "controls/graphic/base/common.h"
#include "controls/graphic/base/text_pieces.h"
#include "controls/graphic/combos/combo_base.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TfcCustomColorList) {
  PROPERTY(Alignment, taLeftJustify);
  PROPERTY(ColorAlignment, taLeftJustify);
  PROPERTY(ColorMargin, 2);
  PROPERTY(ColorWidth);
  OBJECT(CustomColors);
  PROPERTY(GreyScaleIncrement);
  PROPERTY(ImeMode, "");
  PROPERTY(ImeName, "");
  PROPERTY(ItemHeight);
  PROPERTY(NoneString);
  PROPERTY(Options);
  PROPERTY(SelectedColor);
  PROPERTY(SortBy, csoNone);
  EVENT(OnAddNewColor);
  EVENT(OnFilterColor);
}

PUBLISHED(TfcColorList) {}

namespace {

// Takes hex digits without a prefix, and the whole text must be used up: "FF" gives 255, while
// "0xFF", an empty text or a number beyond 32 bits gives nothing.
std::optional<TColor> ColorOfValue(std::string_view value) {
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(value.begin(), value.end(), number, 16);
  if (error != std::errc() || end != value.end()) return {};
  return static_cast<TColor>(number);
}

TColor ColorOfLine(std::string_view line) {
  // Without a "=" rfind gives npos, and adding 1 wraps to 0, so the whole line is read as the
  // value.
  return ColorOfValue(line.substr(line.rfind('=') + 1)).value_or(clNullColor);
}

bool IsSystemColor(TColor color) { return color >> 24 == 0x80; }

// The classes go around the colour circle, from orange (1) to red (14); greys are 15.
int HueClass(int red, int green, int blue) {
  const int most = std::max({red, green, blue});
  // A part is weak below 16 % of the strongest one, and close if it falls short of it by less than
  // that. For 255, 128, 0 the limit is 40.8; green is neither weak nor close, which makes class 1.
  const auto weak = [&](int part) { return part * 100 < 16 * most; };
  const auto close = [&](int part) { return weak(most - part); };
  if (red == green && green == blue) return 15;
  if (red == most) {
    if (green == blue) return 14;
    if (green > blue) return close(green) ? 2 : weak(green) ? 14 : 1;
    return close(blue) ? 12 : weak(blue) ? 14 : 13;
  }
  // Red is below green here, since a tie went to the branch above: yellow, 255, 255, 0, is class
  // 2.
  if (green == most) {
    if (red == blue) return 5;
    if (blue > red) return close(blue) ? 7 : weak(blue) ? 4 : 6;
    return weak(red) ? 4 : 3;
  }
  if (red == green) return 10;
  // Class 7 is reached from both sides, here and where green is strongest. Class 12 is shared in
  // the same way between red and blue.
  if (green > red) return close(green) ? 7 : weak(green) ? 9 : 8;
  return close(red) ? 12 : weak(red) ? 9 : 11;
}

// Answers the group, and the place in it. Hues go from dark to light and back in turn, so that neighbours are alike.
std::pair<int, int> SortKey(TColor color, TfcSortByOption order, bool system_last) {
  if (color == clNone) return {0, 0};
  const auto [high, blue, green, red] = fcGetColorBytes(color);
  const int intensity = (red + green + blue) / 3, hue = HueClass(red, green, blue);
  // 16 is more than the highest hue class, so groups of system colours start at 17, behind the
  // others.
  const int behind = system_last && IsSystemColor(color) ? 16 : 0;
  if (order == csoByName) return {behind + 1, 0};
  if (order == csoByIntensity) return {behind + (hue == 15 ? 2 : 1), intensity};
  // clRed has intensity 85 and class 14, which is even, so its key is 14, -85. Maroon gets 14, -42
  // and comes after it.
  return {behind + hue, hue % 2 ? intensity : -intensity};
}

}  // namespace

TfcCustomColorList::TfcCustomColorList(TComponent* owner)
    : TCustomListBox(owner), color_width_(FontMetrics(Font()).Height - 1) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  SetItemHeight(16);
  custom_.OnChange = [this](TObject*) { CustomColorsChanged(); };
  // A virtual call in a constructor runs this class's own version, so an override in a derived
  // class does not take part in this first fill.
  FillColors();
}

// Null for a list that stands by itself. The answer decides how mouse, border and window creation
// behave.
TfcCustomCombo* TfcCustomColorList::Combo() const { return dynamic_cast<TfcCustomCombo*>(Owner()); }

void TfcCustomColorList::Loaded() {
  inherited::Loaded();
  FillColors();
  // During loading the colour was only noted. This finds its row, or adds an "RGB:" entry if it is
  // not listed.
  SetSelectedColor(selected_);
}

void TfcCustomColorList::CreateWnd() {
  inherited::CreateWnd();
  if (!Combo()) FillColors();  // the filter has been set by now
}

bool TfcCustomColorList::Stores(std::string_view property) const {
  // Items are rebuilt from the other properties, and Sorted is set by SortColors.
  return property != "Items" && property != "Sorted" && inherited::Stores(property);
}

// --- Which colours ------------------------------------------------------------------------------------------

void TfcCustomColorList::SetGreyScaleIncrement(int step) {
  // Other steps are ignored; with 0 the loop over the greys in FillColors would not end.
  if (step >= 1 && step <= 255) Refill(grey_step_, step);
}

void TfcCustomColorList::SetSortBy(TfcSortByOption order) {
  // Sorting rearranges all_, so the unsorted order can be had back only by filling anew.
  if (std::exchange(sort_by_, order) != order) order == csoNone ? FillColors() : SortColors();
}

void TfcCustomColorList::SetCustomColors(const TStrings& colors) {
  custom_.Assign(colors);
  if (std::string name; HasDuplicateNames(name))
    MessageDlg("Duplicate Color Name Not Allowed: " + name, mtWarning, {mrOk});
}

void TfcCustomColorList::CustomColorsChanged() {
  if (!Is(csLoading)) FillColors();
}

bool TfcCustomColorList::HasDuplicateNames(std::string& name) const {
  for (int first = 0; first < all_.Count(); ++first) {
    name = all_.Name(first);
    for (int second = first + 1; second < all_.Count(); ++second)
      if (name != none_ && name == all_.Name(second)) return true;
  }
  name.clear();
  return false;
}

// Answers whether the entry was added. A bad value, a veto from OnAddNewColor, or a name or value
// text that is already there means no.
bool TfcCustomColorList::AddColor(std::string name, const std::string& value) {
  const std::optional<TColor> color = ColorOfValue(value);
  if (!color) return false;
  const bool unnamed = name.starts_with("RGB:");
  bool accept = true;
  // Asked before the search for duplicates, because the handler may change the name. A refill asks
  // again for added entries that still start with "RGB:".
  if (unnamed) OnAddNewColor(this, *color, name, accept);
  if (!accept || fcIndexOfListName(name, all_) >= 0 || fcIndexOfListValue(value, all_) >= 0) return false;
  all_.Add(name + "=" + value);
  // During a fill the line must not go into added_, which FillColors is itself reading back, and
  // one sort at the end is enough.
  if (!unnamed || filling_) return true;
  added_.Add(name + "=" + value);
  SortColors();
  return true;
}

void TfcCustomColorList::AddNamedColors() {
  if (options_.Has(ccoShowColorNone)) AddColor(none_, IntToHex(clNone, 6));
  for (const std::string_view name : ColorNames()) {
    const TColor color = StringToColor(name);
    // Cuts off the "cl": clRed becomes the line "Red=0000FF".
    if (options_.Has(IsSystemColor(color) ? ccoShowSystemColors : ccoShowStandardColors))
      AddColor(std::string(name.substr(2)), IntToHex(color, 6));
  }
}

void TfcCustomColorList::FillColors() {
  // Handlers run during the fill; if one changes an option, this keeps a second fill from starting
  // inside the first.
  if (filling_) return;
  const TBusy busy(this);
  {
    const TMeanwhile filling(filling_, true);
    all_.Clear();
    // The order of the sources settles conflicts: AddColor refuses a name or value that is
    // present, so the earlier source wins.
    AddNamedColors();
    for (int i = 0; options_.Has(ccoShowCustomColors) && i < custom_.Count(); ++i)
      AddColor(custom_.Name(i), fcListValue(custom_, i));
    for (int i = 0; i < added_.Count(); ++i) AddColor(added_.Name(i), fcListValue(added_, i));
    for (int grey = 0, number = 1; options_.Has(ccoShowGreyScale) && grey < 256; grey += grey_step_)
      number += AddColor("Grey" + std::to_string(number), fcBytesToHex(grey, grey, grey));
  }
  SortColors();
}

void TfcCustomColorList::SortColors() {
  const bool system_last = options_.Has(ccoGroupSystemColors);
  // For names alone the list box's own sorting is enough. With system colours grouped last, all_
  // has to be sorted here by group and then by name.
  const bool by_name_alone = sort_by_ == csoByName && !system_last;
  if (sort_by_ != csoNone && !by_name_alone) {
    fcQuickSortList(all_, 0, all_.Count() - 1, [&](const std::string& a, const std::string& b) {
      const auto first = SortKey(ColorOfLine(a), sort_by_, system_last);
      const auto second = SortKey(ColorOfLine(b), sort_by_, system_last);
      if (first != second) return first < second ? -1 : 1;
      return sort_by_ == csoByName ? CompareStr(a.substr(0, a.find('=') + 1), b.substr(0, b.find('=') + 1)) : 0;
    });
  }
  // Must come before FilterColors, which adds the lines: left on, the box's sorting would undo the
  // order made above.
  SetSorted(by_name_alone);
  FilterColors();
}

void TfcCustomColorList::FilterColors() {
  const TBusy busy(this);
  // Collected first, so that the handlers are asked while Items still holds its old content, and
  // the box is then changed in one update.
  std::vector<std::string> shown;
  for (int i = 0; i < all_.Count(); ++i) {
    const std::string line = all_[i];
    bool accept = true;
    OnFilterColor(this, ColorOfLine(line), all_.Name(i), accept);
    if (accept) shown.push_back(line);
  }
  {
    const TStringsUpdate update(Items());
    Items().Clear();
    for (const std::string& line : shown) Items().Add(line);
  }
  // If the filter hides the selected colour, the index is -1 and SelectedColor() answers
  // clNullColor. selected_ keeps the colour, so it returns when the filter lets it pass again.
  SetItemIndex(IndexOfColor(selected_));
}

// --- The choice ---------------------------------------------------------------------------------------------

TColor TfcCustomColorList::GetItemColor(int index) {
  return index >= 0 && index < Count() ? ColorOfLine(Items()[index]) : clNullColor;
}

// A grey may stand twice, with small and with capital digits.
int TfcCustomColorList::IndexOfColor(TColor color) {
  // The text search is tried first. It misses a custom line such as "Rose=ff", which the loop
  // below finds by comparing numbers.
  if (const int index = fcIndexOfListValue(IntToHex(color, 6), Items()); index >= 0) return index;
  for (int index = 0; index < Count(); ++index)
    if (GetItemColor(index) == color) return index;
  return -1;
}

void TfcCustomColorList::SelectItem(int index) {
  SetItemIndex(index);
  selected_ = GetItemColor(index);
}

void TfcCustomColorList::SetSelectedColor(TColor color) {
  // The highlight may have wandered off with the mouse, so the row is set again even if the colour
  // is the same. A current row of that colour is kept, since two rows may share one.
  if (color == SelectedColor())
    return SelectItem(GetItemColor(ItemIndex()) == color ? ItemIndex() : IndexOfColor(color));
  selected_ = color;
  if (Is(csLoading)) return;
  const TBusy busy(this);
  const std::string value = IntToHex(color, 6);
  // Looks in all_, not in Items, so a colour that the filter hides does not get a second entry.
  if (color != clNullColor && fcIndexOfListValue(value, all_) < 0) AddColor(fcColorToRGBText(color), value);
  SetItemIndex(IndexOfColor(color));
}

void TfcCustomColorList::Click() {
  // Done before the inherited call, so that a click handler already reads the new colour.
  if (ItemIndex() >= 0) selected_ = GetItemColor(ItemIndex());
  inherited::Click();
}

void TfcCustomColorList::CharAction(char character) {
  const int before = ItemIndex();
  if (!IsTextCharacter(character)) return;
  const int index = SelectString(before, std::string(1, character));
  // Where the current row is the sole match, nothing is chosen.
  if (index >= 0 && index != before) ChooseAccessibleItem(index);
}

TAccessibleItem TfcCustomColorList::AccessibleItem(int index) const {
  TAccessibleItem item = inherited::AccessibleItem(index);
  // Relies on the "=" that AddColor puts into a line; without it resize would be given npos and
  // throw.
  item.Text.resize(item.Text.find('='));
  if (item.Text.empty()) item.Text = "None";
  return item;
}

// --- Mouse --------------------------------------------------------------------------------------------------

void TfcCustomColorList::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  // Noted before the inherited call can move the row. MouseUp needs it to undo a press that is
  // released outside.
  if (button == mbLeft) before_press_ = SelectedColor();
  inherited::MouseDown(button, shift, x, y);
}

// The list shows what a click would choose; the selected colour stays.
void TfcCustomColorList::MouseMove(TShiftState shift, int x, int y) {
  if (const int index = ItemAtPos({x, y}); Combo() && index >= 0) SetItemIndex(index);
  inherited::MouseMove(shift, x, y);
}

void TfcCustomColorList::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button != mbLeft) return inherited::MouseUp(button, shift, x, y);
  // Empty if the press was not made in this list but, for instance, on the combo. Taking it out
  // also ends the press.
  const std::optional<TColor> before = std::exchange(before_press_, {});
  // A stroke from the combo that has not become a drag leaves the list open and chooses nothing.
  if (!before && Combo() && !Combo()->DragHasBegun()) return inherited::MouseUp(button, shift, x, y);
  const bool inside = ClientRect().Contains({x, y});
  if (inside && ItemIndex() >= 0) SelectItem(ItemIndex());
  inherited::MouseUp(button, shift, x, y);
  // The inherited call may have run handlers that started to destroy the list. A stroke from the
  // combo that ends outside needs no undoing.
  if (Is(csDestroying) || !Combo() || (!before && !inside)) return;
  if (inside) return Combo()->PickRow();
  SelectItem(IndexOfColor(*before));
  Combo()->CloseUp(true);
}

// --- Painting -----------------------------------------------------------------------------------------------

void fcDrawSwatch(TCanvas& canvas, const TRect& rect, TColor color, TColor outline, bool cross_none) {
  if (color == clNullColor || rect.Empty()) return;
  if (color != clNone) canvas.FillRect(rect, color);
  canvas.FrameRect(rect, outline);
  if (color != clNone || !cross_none) return;
  const TMeanwhile pen(canvas.Pen, TPen{outline});
  canvas.Line(rect.Left, rect.Top, rect.Right, rect.Bottom);
  // In a 10 by 10 square the two lines run from 0, 0 to 10, 10 and from 0, 9 to 10, -1, mirror
  // images of each other.
  canvas.Line(rect.Left, rect.Bottom - 1, rect.Right, rect.Top - 1);
}

void TfcCustomColorList::SetColorMargin(int pixels) {
  if (pixels >= 0) margin_ = pixels, Invalidate();
}

void TfcCustomColorList::PaintBorder(TCanvas& canvas) {
  Combo() ? canvas.FrameRect({0, 0, Width(), Height()}, clWindowFrame) : inherited::PaintBorder(canvas);
}

void TfcCustomColorList::Paint(TCanvas& canvas) {
  inherited::Paint(canvas);
  // An empty list has no row to carry the focus mark, so it is drawn where the first would be.
  if (!Count() && Focused()) DrawFocusRect(canvas, ItemRect(0));
}

void TfcCustomColorList::DrawItem(TCanvas& canvas, int index, const TRect& rect, bool selected) {
  TOwnerDrawState state;
  if (selected) state += {odSelected};
  if (index == ItemIndex() && Active()) state += {odFocused};
  // Rows of 16 with a margin of 2 leave 12, and a width of 0 then gives a square of 12 by 12.
  const int side = ItemHeight() - 2 * margin_;
  PaintColorItem(canvas, GetItemColor(index), ItemName(index), state, rect, {color_width_ ? color_width_ : side, side});
}

// The swatch gives way to a long name.
std::pair<TRect, TRect> TfcCustomColorList::SwatchAndText(const TRect& rect, TSize swatch, int text_width) const {
  const TRect inside = rect.Shrunk(margin_);
  if (!options_.Has(ccoShowColorNames)) return {inside, inside};
  const bool right_text = alignment_ == taRightJustify;
  if (color_alignment_ == taRightJustify) {
    // In a row 100 wide with margin 2, a swatch of 20 starts at 78 beside a text of 40. A text of
    // 90 pushes it to 94 and leaves it 4 pixels.
    const int left = std::max(inside.Right - swatch.Width, inside.Left + text_width + margin_);
    return {{left, inside.Top, inside.Right, inside.Bottom},
            {inside.Left, rect.Top, left - (right_text ? margin_ : 0), rect.Bottom}};
  }
  const int spare = (rect.Height() - swatch.Height) / 2;
  int right = inside.Left + swatch.Width;
  // A left-justified text does not narrow the swatch; it starts behind it and takes what room is
  // left.
  if (right_text) right = std::min(right, inside.Right - text_width - margin_);
  return {{inside.Left, rect.Top + spare, right, rect.Bottom - spare},
          {right + margin_, rect.Top, inside.Right, rect.Bottom}};
}

void TfcCustomColorList::PaintColorItem(TCanvas& canvas, TColor color, const std::string& name, TOwnerDrawState state,
                                        const TRect& rect, TSize swatch) {
  if (state.Has(odSelected)) {
    const TColor back = HighlightColor != clNone ? HighlightColor : RowColors(Active() || MultiSelect()).Back;
    // Picks a text colour to suit the background: one whose strongest part is at most 128, such as
    // navy, counts as dark, and so does the usual highlight.
    const bool dark = back == RowColors().Back || fcMaxColorComponent(back) <= 128;
    canvas.FillRect(rect, back);
    canvas.Font.SetColor(HighlightTextColor != clNone ? HighlightTextColor : RowColors(dark).Text);
  }
  const bool names = options_.Has(ccoShowColorNames);
  const std::string text = color != clNone ? name : none_.empty() ? "None" : none_;
  const auto [square, words] = SwatchAndText(rect, swatch, canvas.TextWidth(text));
  // Without names a colour is a bare swatch, and clNone is its centred text with no square. The
  // outline takes the font colour, which was set above to suit a highlighted row.
  if (names || color != clNone) fcDrawSwatch(canvas, square, color, canvas.Font.Color(), names);
  TTextFlags flags{tfSingleLine, tfVCenter, tfNoPrefix};
  if (!names) flags += {tfCenter, tfNoClip};
  if (names && alignment_ == taRightJustify) flags += {tfRight};
  if (names || color == clNone) DrawText(canvas, text, words, flags);
  if (state.Has(odSelected) && state.Has(odFocused)) DrawFocusRect(canvas, rect, canvas.Font.Color());
}
