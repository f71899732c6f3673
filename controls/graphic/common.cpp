/*
 * Stateless helpers for the controls. Some look at a control's parent or form, or walk an object's
 * property records; others read and sort string lists of name=value lines or split text into
 * tokens; the rest put colours into numbers and text and fit pictures into rectangles. Parents are
 * recognised by class name, so the grid classes need not be included.
 */
#include "controls/graphic/common.h"

#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/form.h"

namespace {

bool ParentIs(const TControl& control, std::string_view class_name) {
  return control.Parent() && control.Parent()->InheritsFrom(class_name);
}

// Sorts from low to high, both included; equal texts may change their order. The pivot is a copy
// because the swaps can move the element it came from. Recursion sorts the left part, the loop
// goes on with the right one.
void QuickSort(std::string* texts, int low, int high, const TfcCompare& compare) {
  while (low < high) {
    const std::string pivot = texts[(low + high) / 2];
    int left = low, right = high;
    while (left <= right) {
      while (left <= high && compare(texts[left], pivot) < 0) ++left;
      while (right >= low && compare(texts[right], pivot) > 0) --right;
      if (left <= right) std::swap(texts[left++], texts[right--]);
    }
    QuickSort(texts, low, right, compare);
    low = left;
  }
}

// The token must not be empty. The opening quote goes first, so a lone quote gives an empty result
// and is not cut twice.
std::string_view WithoutQuotes(std::string_view token) {
  token.remove_prefix(1);
  if (token.ends_with('"') || token.ends_with('\'')) token.remove_suffix(1);
  return token;
}

}  // namespace

bool fcIsInGrid(const TControl& control) { return ParentIs(control, "TCustomGrid"); }
bool fcIsInFocusedDBGrid(const TControl& control) {
  return ParentIs(control, "TwwDBGrid") && control.Parent()->Focused();
}
bool fcIsInDataInspector(const TControl& control) { return ParentIs(control, "TwwDataInspector"); }

int fcGetDBGridOptions(const TControl& control) {
  if (!ParentIs(control, "TwwDBGrid")) return 0;
  return static_cast<int>(GetProperty(*control.Parent(), "Options").AsInteger & 0xFF);
}

bool fcIsDesigning(const TControl& control) {
  const TCustomForm* form = ParentForm(&control);
  return form ? form->Is(csDesigning) : control.Is(csDesigning);
}

std::vector<std::string_view> fcGetBooleanPropNames(const TObject& object) {
  std::vector<std::string_view> names;
  for (const TProperty* property : object.ClassType().Properties())
    if (property->Type->Name == "Boolean") names.push_back(property->Name);
  return names;
}

// The source must have the target's properties, as an object of the same class does. An object
// behind a read-only property is filled by Assign, so each side keeps its own; other read-only
// values are skipped.
void fcAssignPublished(TObject& target, const TObject& source) {
  for (const TProperty* property : target.ClassType().Properties()) {
    if (property->Writable())
      property->Set(target, property->Get(source));
    else if (auto* settings = dynamic_cast<TPersistent*>(property->Get(target).AsObject))
      settings->Assign(*property->Get(source).AsObject);
  }
}

// A negative index, such as the -1 of a failed search, gives an empty text.
std::string fcListName(const TStrings& list, int index) { return index < 0 ? "" : list.Name(index); }
int fcIndexOfListName(std::string_view name, const TStrings& list) { return list.IndexOfName(name); }

std::string fcListValue(const TStrings& list, int index) {
  const std::string& line = list[index];
  // Without an equals sign find gives npos, and npos + 1 is 0, so the whole line is the value.
  return std::string(Trim(std::string_view(line).substr(line.find('=') + 1)));
}

TColor fcListColor(const TStrings& list, int index) { return StringToColor("$" + fcListValue(list, index)); }

int fcIndexOfListValue(std::string_view value, const TStrings& list) {
  for (int i = 0; i < list.Count(); ++i)
    if (fcListValue(list, i) == value) return i;
  return -1;
}

void fcQuickSortList(TStrings& list, int low, int high, const TfcCompare& compare) {
  std::vector<std::string> texts;
  for (int i = low; i <= high; ++i) texts.push_back(list[i]);
  // Sorting copies leaves the list untouched until compare has done its work.
  QuickSort(texts.data(), 0, high - low, compare);
  TStringsUpdate update(list);
  for (int i = low; i <= high; ++i) list.Put(i, texts[static_cast<std::size_t>(i - low)]);
}

std::string fcGetToken(std::string_view text, int& position, TSet<TfcTokenOption> options,
                       std::string_view delimiters) {
  if (position < 1 || position > std::ssize(text)) return "";
  // Positions count from 1: "ab,cd" read at 1 with a comma as delimiter gives ab and leaves
  // position at 3, the comma.
  auto start = static_cast<std::size_t>(position - 1);
  if (options.Has(fcSkipBlanks)) start = std::min(text.find_first_not_of(" \t", start), text.size());
  if (options.Has(fcQuoted) && text.substr(start).starts_with('"')) {
    // Without a closing quote the token runs to the end of the text.
    const std::size_t end = std::min(text.find('"', start + 1), text.size() - 1) + 1;
    const std::string_view token = text.substr(start, end - start);
    position = static_cast<int>(end) + 1;
    return std::string(options.Has(fcStripQuotes) ? WithoutQuotes(token) : token);
  }
  // Bytes below this end the token: a tab in either case, a space unless fcTakeBlanks is set. The
  // cast keeps bytes above 127 from counting as negative.
  const unsigned char least = options.Has(fcTakeBlanks) ? ' ' : '!';
  std::size_t end = start;
  while (end < text.size() && static_cast<unsigned char>(text[end]) >= least &&
         delimiters.find(text[end]) == std::string_view::npos)
    ++end;
  const std::string token(text.substr(start, std::max<std::size_t>(end - start, 1)));
  position = static_cast<int>(end) + 1 + (token.size() < 2);
  return token;
}

int fcMaxColorComponent(TColor color) {
  const std::uint32_t value = ColorToRGB(color);
  return static_cast<int>(std::max({value & 255, value >> 8 & 255, value >> 16 & 255}));
}

std::string fcBytesToHex(int first, int second, int third) { return Format("%.2x%.2x%.2x", first, second, third); }

std::string fcColorToRGBText(TColor color) {
  const std::uint32_t value = ColorToRGB(color);
  return Format("RGB: %d, %d, %d", value & 255, value >> 8 & 255, value >> 16 & 255);
}

void fcTileGraphic(const TGraphic& graphic, TCanvas& canvas, const TRect& rect) {
  // With a width or height of 0 the loops below would never end.
  if (graphic.Empty()) return;
  for (int x = 0; x < rect.Width(); x += graphic.Width())
    for (int y = 0; y < rect.Height(); y += graphic.Height()) canvas.Draw(x, y, graphic);
}

TRect fcProportionalRect(const TRect& rect, int width, int height) {
  if (rect.Empty() || width <= 0 || height <= 0) return TRect::Of(rect.Left, rect.Top, 0, 0);
  const std::int64_t room_wide = rect.Width(), room_high = rect.Height();
  // Compares the proportions without dividing, in 64 bits so that the products fit. For 400 by 100
  // in a 200 by 100 rect, 20000 < 40000, so the width is filled and the height becomes 200 * 100 /
  // 400 = 50.
  if (height * room_wide < width * room_high)
    return TRect::Of(rect.Left, rect.Top, rect.Width(), static_cast<int>(room_wide * height / width));
  return TRect::Of(rect.Left, rect.Top, static_cast<int>(room_high * width / height), rect.Height());
}

TRect fcProportionalCenterRect(const TRect& rect, int width, int height) {
  const TRect fitted = fcProportionalRect(rect, width, height);
  if (fitted.Empty()) return fitted;
  const double wide = rect.Width(), high = rect.Height();
  // Works from the unrounded height: 400 by 100 in 200 by 100 moves down by (100 - 200 / 400 *
  // 100) / 2 = 25.
  if (fitted.Width() == rect.Width()) return fitted.Moved(0, static_cast<int>((high - wide / width * height) / 2));
  return fitted.Moved(static_cast<int>((wide - high / height * width) / 2), 0);
}
