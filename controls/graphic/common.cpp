#include "controls/graphic/common.h"

#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/form.h"

namespace {

bool ParentIs(const TControl& control, std::string_view class_name) {
  return control.Parent() && control.Parent()->InheritsFrom(class_name);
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

std::string fcListValue(const TStrings& list, int index) {
  const std::string& line = list[index];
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
  std::stable_sort(texts.begin(), texts.end(), [&](auto& a, auto& b) { return compare(a, b) < 0; });
  TStringsUpdate update(list);
  for (int i = low; i <= high; ++i) list.Put(i, texts[static_cast<std::size_t>(i - low)]);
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
  if (graphic.Empty()) return;
  for (int x = 0; x < rect.Width(); x += graphic.Width())
    for (int y = 0; y < rect.Height(); y += graphic.Height()) canvas.Draw(x, y, graphic);
}

TRect fcProportionalRect(const TRect& rect, int width, int height) {
  if (rect.Empty() || width <= 0 || height <= 0) return TRect::Of(rect.Left, rect.Top, 0, 0);
  const std::int64_t room_wide = rect.Width(), room_high = rect.Height();
  if (height * room_wide < width * room_high)
    return TRect::Of(rect.Left, rect.Top, rect.Width(), static_cast<int>(room_wide * height / width));
  return TRect::Of(rect.Left, rect.Top, static_cast<int>(room_high * width / height), rect.Height());
}

TRect fcProportionalCenterRect(const TRect& rect, int width, int height) {
  const TRect fitted = fcProportionalRect(rect, width, height);
  if (fitted.Empty()) return fitted;
  const double wide = rect.Width(), high = rect.Height();
  if (fitted.Width() == rect.Width()) return fitted.Moved(0, static_cast<int>((high - wide / width * height) / 2));
  return fitted.Moved(static_cast<int>((wide - high / height * width) / 2), 0);
}
