#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/graphics/canvas.h"

class TImageList;
class TWinControl;

// The only road from a control to a visual style: one table of functions. A control asks `ThemesAvailable` and then
// calls `ThemeService.DrawThemeBackground(...)`; whether a library or the suite's own engine answers is not its
// concern. The desktop has no such library, so the table is empty and every control draws classically until a style is
// activated.
namespace themed {

using HTHEME = void*;  // means something only to whoever gave it out; null: none
using HRESULT = std::int32_t;
constexpr HRESULT S_OK = 0, E_NOTIMPL = static_cast<HRESULT>(0x80004001), E_FAIL = static_cast<HRESULT>(0x80004005);
constexpr bool Failed(HRESULT result) { return result < 0; }

enum TThemeSize { TS_MIN, TS_TRUE, TS_DRAW };
struct TThemeMargins {
  int Left = 0, Right = 0, Top = 0, Bottom = 0;
  bool operator==(const TThemeMargins&) const = default;
};

// Parts of the classes "BUTTON", "COMBOBOX" and "PROGRESS".
constexpr int BP_PUSHBUTTON = 1, BP_RADIOBUTTON = 2, BP_CHECKBOX = 3;
constexpr int CP_DROPDOWNBUTTON = 1;
constexpr int PP_BAR = 1, PP_CHUNK = 3, PP_CHUNKVERT = 4;
// Their states. Boxes have these four unchecked, then again checked, then mixed.
constexpr int PBS_NORMAL = 1, PBS_HOT = 2, PBS_PRESSED = 3, PBS_DISABLED = 4, PBS_DEFAULTED = 5;
constexpr int DTT_GRAYED = 1;  // second flags of DrawThemeText
constexpr int COLOR_BTNTEXT = 18, SM_CXVSCROLL = 2;

// Pointers are arguments that may be left out. Texts are written into the span, a zero behind them, never beyond its
// end. Text flags are those of wide_text.h, edges and their flags those of drawing.h.
struct TThemeFunctions {
  using Text = std::u16string_view;
  using Buffer = std::span<char16_t>;

  bool (*IsThemeActive)();
  HRESULT (*EnableTheming)(bool enable);
  HTHEME (*OpenThemeData)(TWinControl* window, Text class_list);
  HRESULT (*CloseThemeData)(HTHEME);
  HRESULT (*DrawThemeParentBackground)(TWinControl* window, TCanvas&, const TRect* rect);
  HRESULT (*DrawThemeBackground)(HTHEME, TCanvas&, int part, int state, const TRect& rect, const TRect* clip);
  HRESULT (*DrawThemeText)(HTHEME, TCanvas&, int part, int state, Text, unsigned flags, unsigned flags2, const TRect&);
  HRESULT (*GetThemeBackgroundContentRect)(HTHEME, TCanvas*, int part, int state, const TRect& bounds, TRect& content);
  HRESULT (*GetThemeBackgroundExtent)(HTHEME, TCanvas*, int part, int state, const TRect& content, TRect& extent);
  HRESULT (*GetThemePartSize)(HTHEME, TCanvas*, int part, int state, const TRect* rect, TThemeSize kind, TSize& size);
  HRESULT (*GetThemeTextExtent)(HTHEME, TCanvas&, int part, int state, Text, unsigned flags, const TRect* in, TRect&);
  HRESULT (*GetThemeTextMetrics)(HTHEME, TCanvas&, int part, int state, TFontMetrics& metrics);
  HRESULT (*GetThemeBackgroundRegion)(HTHEME, TCanvas*, int part, int state, const TRect& rect, TRegion& region);
  HRESULT(*HitTestThemeBackground)
  (HTHEME, TCanvas*, int part, int state, unsigned options, const TRect& rect, const TRegion* region, TPoint point,
   int& hit_code);
  HRESULT(*DrawThemeEdge)
  (HTHEME, TCanvas&, int part, int state, const TRect& rect, unsigned edge, unsigned flags, TRect* content);
  HRESULT (*DrawThemeIcon)(HTHEME, TCanvas&, int part, int state, const TRect& rect, const TImageList&, int index);
  bool (*IsThemePartDefined)(HTHEME, int part, int state);
  bool (*IsThemeBackgroundPartiallyTransparent)(HTHEME, int part, int state);
  HRESULT (*GetThemeColor)(HTHEME, int part, int state, int property, TColor& color);
  HRESULT (*GetThemeMetric)(HTHEME, TCanvas*, int part, int state, int property, int& value);
  HRESULT (*GetThemeString)(HTHEME, int part, int state, int property, Buffer text);
  HRESULT (*GetThemeBool)(HTHEME, int part, int state, int property, bool& value);
  HRESULT (*GetThemeInt)(HTHEME, int part, int state, int property, int& value);
  HRESULT (*GetThemeEnumValue)(HTHEME, int part, int state, int property, int& value);
  HRESULT (*GetThemeFilename)(HTHEME, int part, int state, int property, Buffer name);
  HRESULT (*GetThemePosition)(HTHEME, int part, int state, int property, TPoint& point);
  HRESULT (*GetThemeFont)(HTHEME, TCanvas*, int part, int state, int property, TFont& font);
  HRESULT (*GetThemeRect)(HTHEME, int part, int state, int property, TRect& rect);
  HRESULT (*GetThemeMargins)(HTHEME, TCanvas*, int part, int state, int property, const TRect* rect, TThemeMargins&);
  HRESULT (*GetThemeIntList)(HTHEME, int part, int state, int property, std::vector<int>& values);
  HRESULT (*GetThemePropertyOrigin)(HTHEME, int part, int state, int property, int& origin);
  HRESULT (*SetWindowTheme)(TWinControl* window, Text sub_application, Text sub_ids);
  TColor (*GetThemeSysColor)(HTHEME, int id);
  std::optional<TBrush> (*GetThemeSysColorBrush)(HTHEME, int id);
  int (*GetThemeSysSize)(HTHEME, int id);
  bool (*GetThemeSysBool)(HTHEME, int id);
  HRESULT (*GetThemeSysFont)(HTHEME, int id, TFont& font);
  HRESULT (*GetThemeSysString)(HTHEME, int id, Buffer text);
  HRESULT (*GetThemeSysInt)(HTHEME, int id, int& value);
  bool (*IsAppThemed)();
  HTHEME (*GetWindowTheme)(TWinControl* window);
  HRESULT (*EnableThemeDialogTexture)(TWinControl* window, unsigned flags);
  bool (*IsThemeDialogTextureEnabled)(TWinControl* window);
  unsigned (*GetThemeAppProperties)();
  void (*SetThemeAppProperties)(unsigned flags);
  HRESULT (*GetThemeDocumentationProperty)(Text theme_name, Text property, Buffer value);
  HRESULT (*GetCurrentThemeName)(Buffer file_name, Buffer color_scheme, Buffer size_name);

  bool operator==(const TThemeFunctions&) const = default;
};

// While a style of the suite's own is active, both belong to the activation.
inline TThemeFunctions ThemeService{};
inline bool ThemesAvailable = false;

// Where a theme library comes from: its functions, null for those it lacks, or nothing. There is none by default.
inline std::optional<TThemeFunctions> (*ThemeLibrary)() = nullptr;

// Fills the table from the library, once. Without one nothing happens, and the next call tries again.
void LoadThemeLibrary();
void FreeThemeLibrary();

// For a class of which the caller holds no handle. E_NOTIMPL when the style has no such class.
HRESULT GetThemePartSizeByClass(std::u16string_view class_name, TCanvas* canvas, int part, int state, const TRect* rect,
                                TThemeSize kind, TSize& size);

// A handle for as long as it is open; closed at the latest with the object.
class TThemeHandle {
 public:
  TThemeHandle() = default;
  TThemeHandle(const TThemeHandle&) = delete;
  ~TThemeHandle() { Close(); }

  void Open(TWinControl* window, std::u16string_view class_name);  // none while no themes are available
  void Close();
  HTHEME Get() const { return ThemesAvailable ? handle_ : nullptr; }

 private:
  HTHEME handle_ = nullptr;
};

}  // namespace themed
