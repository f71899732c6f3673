/*
 * Supplies a theme library for tests whose functions record calls in the living TFakeThemes or
 * return fixed values. Its constructor installs the hook and loads the table, and its destructor
 * undoes both. Opened handles are kept in a map until they are closed, which lets tests count
 * leftovers.
 */
#include "controls/themed/styles/theme_testing.h"

#include <gtest/gtest.h>

#include "controls/themed/base/system_tools.h"
#include "platform/core/format.h"

using namespace themed;

namespace {

// The table holds plain function pointers, so its lambdas cannot capture and reach the object
// through this pointer. Only one TFakeThemes can therefore serve at a time.
TFakeThemes* fake = nullptr;

std::optional<TThemeFunctions> FakeLibrary() {
  TThemeFunctions table{};
  table.OpenThemeData = [](TWinControl*, std::u16string_view name) -> HTHEME {
    // Counting starts at 1 and runs on across objects, so no handle is null or given out twice,
    // and a second close finds nothing to erase.
    static std::uintptr_t last = 0;
    if (!fake->classes.contains(NarrowForShow(name))) return nullptr;
    return fake->open.emplace(reinterpret_cast<HTHEME>(++last), NarrowForShow(name)).first->first;
  };
  table.CloseThemeData = [](HTHEME theme) {
    EXPECT_EQ(fake->open.erase(theme), 1u) << "closed twice";
    return S_OK;
  };
  table.DrawThemeBackground = [](HTHEME theme, TCanvas& canvas, int part, int state, const TRect& rect, const TRect*) {
    // Drawing with a handle that is not open makes at() throw.
    fake->drawn.push_back(Format("%s %d %d", fake->open.at(theme), part, state));
    canvas.FillRect(rect, TFakeThemes::ColorOf(part, state));
    if (part == PP_CHUNKVERT) canvas.FillRect(TRect::Of(rect.Left, rect.Top, rect.Width(), 1), clBlack);
    return S_OK;
  };
  table.DrawThemeText = [](HTHEME, TCanvas&, int part, int state, std::u16string_view text, unsigned, unsigned grayed,
                           const TRect&) {
    fake->drawn.push_back(Format("text %s %d %d%s", NarrowForShow(text), part, state, grayed ? " grayed" : ""));
    return S_OK;
  };
  table.DrawThemeEdge = [](HTHEME, TCanvas&, int, int, const TRect& rect, unsigned edge, unsigned, TRect* content) {
    fake->drawn.push_back(Format("edge %d", edge));
    return *content = rect.Shrunk(2), S_OK;
  };
  table.GetThemeTextExtent = [](HTHEME, TCanvas&, int, int, std::u16string_view text, unsigned, const TRect*,
                                TRect& extent) {
    // Five units for each character: "Close" measures 25 by 10.
    return extent = {0, 0, 5 * static_cast<int>(text.size()), 10}, S_OK;
  };
  table.GetThemePartSize = [](HTHEME, TCanvas*, int, int, const TRect*, TThemeSize, TSize& size) {
    if (fake->size_raises) throw Exception("no size");
    return size = fake->part_size, S_OK;
  };
  table.GetThemeSysColor = [](HTHEME, int) { return clFuchsia; };
  table.GetThemeSysSize = [](HTHEME, int) { return 19; };
  // The address merely serves as a non-null answer; it is not among the open handles.
  table.GetWindowTheme = [](TWinControl*) -> HTHEME { return fake->windows_themed ? fake : nullptr; };
  return table;
}

}  // namespace

TFakeThemes::TFakeThemes() {
  fake = this;
  ThemeLibrary = FakeLibrary;
  LoadThemeLibrary();
}

TFakeThemes::~TFakeThemes() {
  // The table is emptied before the pointer, so a TThemeHandle that outlives this object no longer
  // calls into it.
  FreeThemeLibrary();
  ThemeLibrary = nullptr;
  fake = nullptr;
}
