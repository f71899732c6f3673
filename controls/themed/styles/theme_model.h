#pragma once

#include <map>
#include <memory>

#include "controls/themed/styles/theme_service.h"
#include "platform/core/event.h"
#include "platform/core/exceptions.h"

// What answers the functions of theme_service.h when the suite does so itself. A manager is one loaded style. It has a
// theme for each class of window that was asked for, which is what a handle stands for; a theme has a part for each
// part id. An operation has the name and the arguments of its function, less those that led to the object, and raises
// where the function fails.

struct EThemeError : Exception {
  using Exception::Exception;
};

class TTheme;
class TThemeManager;

namespace themed {

// The ids of the system's metrics: the first and the last of each kind.
constexpr int TMT_CAPTIONFONT = 801, TMT_ICONTITLEFONT = 806;
constexpr int TMT_FLATMENUS = 1001;
constexpr int TMT_SIZINGBORDERWIDTH = 1201, TMT_MENUBARHEIGHT = 1209;
constexpr int TMT_DPIX = 1301, TMT_MINCOLORDEPTH = 1303;
constexpr int TMT_CSSNAME = 1401, TMT_XMLNAME = 1402;
constexpr int TMT_SCROLLBAR = 1601, TMT_MENUBAR = 1631;  // in the order of system_colors.h
constexpr int TMT_BTNFACE = 1616, TMT_BUTTONALTERNATEFACE = 1626;

// Whether a theme lives at that address. Any handle may be asked about: it is never followed.
bool IsTheme(const void* handle);

// As much of the text as leaves room for the zero behind it. Nothing into an empty buffer.
void CopyToBuffer(std::span<char16_t> buffer, std::u16string_view text);

EThemeError UnknownColorScheme(std::u16string_view scheme);

}  // namespace themed

// The short names that the three classes share.
struct TThemeObject : TObject {
  using Text = std::u16string_view;
  using Buffer = std::span<char16_t>;
  using TThemeMargins = themed::TThemeMargins;
  using TThemeSize = themed::TThemeSize;
};

class TThemePart : public TThemeObject {
 public:
  TThemePart(TTheme* theme, TThemePart* parent) : theme_(theme), parent_(parent) {}
  TTheme* Theme() const { return theme_; }
  TThemePart* Parent() const { return parent_; }  // the part of which this one is a variant

  virtual void DrawThemeBackground(TCanvas&, int state, const TRect& rect, const TRect* clip) = 0;
  virtual void DrawThemeEdge(TCanvas&, int state, const TRect& rect, unsigned edge, unsigned flags, TRect* content) = 0;
  virtual void DrawThemeIcon(TCanvas&, int state, const TRect& rect, const TImageList& images, int index) = 0;
  virtual void DrawThemeText(TCanvas&, int state, Text text, unsigned flags, unsigned flags2, const TRect& rect) = 0;
  virtual void GetThemeBackgroundContentRect(TCanvas*, int state, const TRect& bounds, TRect& content) = 0;
  virtual void GetThemeBackgroundExtent(TCanvas*, int state, const TRect& content, TRect& extent) = 0;
  virtual void GetThemeBackgroundRegion(TCanvas*, int state, const TRect& rect, TRegion& region) = 0;
  virtual void GetThemeBool(int state, int id, bool& value) = 0;
  virtual void GetThemeColor(int state, int id, TColor& color) = 0;
  virtual void GetThemeEnumValue(int state, int id, int& value) = 0;
  virtual void GetThemeFilename(int state, int id, Buffer name) = 0;
  virtual void GetThemeFont(TCanvas*, int state, int id, TFont& font) = 0;
  virtual void GetThemeInt(int state, int id, int& value) = 0;
  virtual void GetThemeIntList(int state, int id, std::vector<int>& values) = 0;
  virtual void GetThemeMargins(TCanvas*, int state, int id, const TRect* rect, TThemeMargins& margins) = 0;
  virtual void GetThemeMetric(TCanvas*, int state, int id, int& value) = 0;
  virtual void GetThemePartSize(TCanvas*, int state, const TRect* rect, TThemeSize kind, TSize& size) = 0;
  virtual void GetThemePosition(int state, int id, TPoint& point) = 0;
  virtual void GetThemePropertyOrigin(int state, int id, int& origin) = 0;
  virtual void GetThemeRect(int state, int id, TRect& rect) = 0;
  virtual void GetThemeString(int state, int id, Buffer text) = 0;
  virtual void GetThemeTextExtent(TCanvas&, int state, Text text, unsigned flags, const TRect* bounds,
                                  TRect& extent) = 0;
  virtual void GetThemeTextMetrics(TCanvas&, int state, TFontMetrics& metrics) = 0;
  virtual void HitTestThemeBackground(TCanvas*, int state, unsigned options, const TRect& rect, const TRegion* region,
                                      TPoint point, int& hit_code) = 0;
  virtual bool IsThemeBackgroundPartiallyTransparent(int state) = 0;
  virtual bool IsThemePartDefined(int state) = 0;

 private:
  TTheme* theme_;
  TThemePart* parent_;
};

// The operations of a part, for those who are told its id. A theme hands them to that part. A manager is told the theme
// first, and hands them to that one, with the id. `Self` has ForPart, which calls what it is given with whom to ask,
// and with that id where it is needed: `place` is the id or nothing.
template <class Self, class... Theme>
class TPartOperations : public TThemeObject {
 public:
  virtual void DrawThemeBackground(Theme... theme, TCanvas& canvas, int part, int state, const TRect& rect,
                                   const TRect* clip) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.DrawThemeBackground(canvas, place..., state, rect, clip); });
  }
  virtual void DrawThemeEdge(Theme... theme, TCanvas& canvas, int part, int state, const TRect& rect, unsigned edge,
                             unsigned flags, TRect* content) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.DrawThemeEdge(canvas, place..., state, rect, edge, flags, content); });
  }
  virtual void DrawThemeIcon(Theme... theme, TCanvas& canvas, int part, int state, const TRect& rect,
                             const TImageList& images, int index) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.DrawThemeIcon(canvas, place..., state, rect, images, index); });
  }
  virtual void DrawThemeText(Theme... theme, TCanvas& canvas, int part, int state, Text text, unsigned flags,
                             unsigned flags2, const TRect& rect) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.DrawThemeText(canvas, place..., state, text, flags, flags2, rect); });
  }
  virtual void GetThemeBackgroundContentRect(Theme... theme, TCanvas* canvas, int part, int state, const TRect& bounds,
                                             TRect& content) {
    Ask(theme..., part, [&](auto& asked, auto... place) {
      asked.GetThemeBackgroundContentRect(canvas, place..., state, bounds, content);
    });
  }
  virtual void GetThemeBackgroundExtent(Theme... theme, TCanvas* canvas, int part, int state, const TRect& content,
                                        TRect& extent) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.GetThemeBackgroundExtent(canvas, place..., state, content, extent); });
  }
  virtual void GetThemeBackgroundRegion(Theme... theme, TCanvas* canvas, int part, int state, const TRect& rect,
                                        TRegion& region) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.GetThemeBackgroundRegion(canvas, place..., state, rect, region); });
  }
  virtual void GetThemeBool(Theme... theme, int part, int state, int id, bool& value) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeBool(place..., state, id, value); });
  }
  virtual void GetThemeColor(Theme... theme, int part, int state, int id, TColor& color) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeColor(place..., state, id, color); });
  }
  virtual void GetThemeEnumValue(Theme... theme, int part, int state, int id, int& value) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeEnumValue(place..., state, id, value); });
  }
  virtual void GetThemeFilename(Theme... theme, int part, int state, int id, Buffer name) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeFilename(place..., state, id, name); });
  }
  virtual void GetThemeFont(Theme... theme, TCanvas* canvas, int part, int state, int id, TFont& font) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeFont(canvas, place..., state, id, font); });
  }
  virtual void GetThemeInt(Theme... theme, int part, int state, int id, int& value) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeInt(place..., state, id, value); });
  }
  virtual void GetThemeIntList(Theme... theme, int part, int state, int id, std::vector<int>& values) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeIntList(place..., state, id, values); });
  }
  virtual void GetThemeMargins(Theme... theme, TCanvas* canvas, int part, int state, int id, const TRect* rect,
                               TThemeMargins& margins) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.GetThemeMargins(canvas, place..., state, id, rect, margins); });
  }
  virtual void GetThemeMetric(Theme... theme, TCanvas* canvas, int part, int state, int id, int& value) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeMetric(canvas, place..., state, id, value); });
  }
  virtual void GetThemePartSize(Theme... theme, TCanvas* canvas, int part, int state, const TRect* rect,
                                TThemeSize kind, TSize& size) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.GetThemePartSize(canvas, place..., state, rect, kind, size); });
  }
  virtual void GetThemePosition(Theme... theme, int part, int state, int id, TPoint& point) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemePosition(place..., state, id, point); });
  }
  virtual void GetThemePropertyOrigin(Theme... theme, int part, int state, int id, int& origin) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemePropertyOrigin(place..., state, id, origin); });
  }
  virtual void GetThemeRect(Theme... theme, int part, int state, int id, TRect& rect) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeRect(place..., state, id, rect); });
  }
  virtual void GetThemeString(Theme... theme, int part, int state, int id, Buffer text) {
    Ask(theme..., part, [&](auto& asked, auto... place) { asked.GetThemeString(place..., state, id, text); });
  }
  virtual void GetThemeTextExtent(Theme... theme, TCanvas& canvas, int part, int state, Text text, unsigned flags,
                                  const TRect* bounds, TRect& extent) {
    if (bounds) extent = *bounds;
    Ask(theme..., part, [&](auto& asked, auto... place) {
      if (!bounds) extent = {};
      asked.GetThemeTextExtent(canvas, place..., state, text, flags, bounds, extent);
    });
  }
  virtual void GetThemeTextMetrics(Theme... theme, TCanvas& canvas, int part, int state, TFontMetrics& metrics) {
    Ask(theme..., part,
        [&](auto& asked, auto... place) { asked.GetThemeTextMetrics(canvas, place..., state, metrics); });
  }
  virtual void HitTestThemeBackground(Theme... theme, TCanvas* canvas, int part, int state, unsigned options,
                                      const TRect& rect, const TRegion* region, TPoint point, int& hit_code) {
    Ask(theme..., part, [&](auto& asked, auto... place) {
      asked.HitTestThemeBackground(canvas, place..., state, options, rect, region, point, hit_code);
    });
  }
  virtual bool IsThemeBackgroundPartiallyTransparent(Theme... theme, int part, int state) {
    bool answer = false;
    Ask(theme..., part,
        [&](auto& asked, auto... place) { answer = asked.IsThemeBackgroundPartiallyTransparent(place..., state); });
    return answer;
  }
  virtual bool IsThemePartDefined(Theme... theme, int part, int state) {
    bool answer = false;
    Ask(theme..., part, [&](auto& asked, auto... place) { answer = asked.IsThemePartDefined(place..., state); });
    return answer;
  }

 private:
  template <class F>
  void Ask(Theme... theme, int part, F call) {
    static_cast<Self*>(this)->ForPart(theme..., part, call);
  }
};

// Each operation of a part raises EThemeError when the theme lacks that part, IsThemePartDefined too.
class TTheme : public TPartOperations<TTheme> {
 public:
  explicit TTheme(TThemeManager* manager);
  ~TTheme() override;

  TThemeManager* Manager() const { return manager_; }  // null once that has let go of it
  TEvent<TObject*> OnDestroy;

  virtual void AddPart(int id, std::unique_ptr<TThemePart> part) { parts_.emplace_back(id, std::move(part)); }
  virtual void ClearParts() { parts_.clear(); }
  virtual TThemePart* GetPart(int id);  // the first with that id; null without one

  // The system's own values. An id of another kind raises EThemeError.
  virtual bool GetThemeSysBool(int id);
  virtual TColor GetThemeSysColor(int id);
  virtual std::optional<TBrush> GetThemeSysColorBrush(int id);
  virtual void GetThemeSysFont(int id, TFont& font);
  virtual void GetThemeSysInt(int id, int& value);
  virtual int GetThemeSysSize(int id);
  virtual void GetThemeSysString(int id, Buffer text);

 private:
  friend class TThemeManager;
  friend class TPartOperations<TTheme>;
  template <class F>
  void ForPart(int id, F call) {
    call(Part(id));
  }
  TThemePart& Part(int id);
  void DoDestroy() { OnDestroy(this); }

  TThemeManager* manager_;
  std::vector<std::pair<int, std::unique_ptr<TThemePart>>> parts_;
};

// Each operation of a part does nothing for a handle that is none.
class TThemeManager : public TPartOperations<TThemeManager, themed::HTHEME> {
 public:
  using HTHEME = themed::HTHEME;
  ~TThemeManager() override { TThemeManager::UnloadTheme(); }

  // --- The style and its colour schemes ------------------------------------------------------------------------------
  const std::string& FileName() const { return file_name_; }
  virtual void LoadTheme(const std::string& file_name) { file_name_ = file_name; }
  virtual void UnloadTheme();
  virtual std::u16string GetDisplayName() = 0;

  const std::u16string& ColorScheme() const { return color_scheme_; }  // empty: none
  virtual int GetColorSchemeCount() const { return static_cast<int>(color_schemes_.size()); }
  virtual std::u16string GetColorScheme(int index) const { return NameAt(color_schemes_, index); }
  virtual std::u16string GetColorSchemeDisplayName(Text scheme) = 0;
  virtual void SetColorScheme(Text scheme);  // raises EThemeError for a name that the style lacks
  virtual void Activate(Text scheme) { SetColorScheme(scheme); }
  virtual void Deactivate() { ClearThemes(), color_scheme_.clear(); }

  // --- Themes. They stay until they are cleared; one that is freed otherwise takes itself off the list. --------------
  const std::map<std::u16string, TTheme*>& Themes() const { return themes_; }  // by class name, exactly as it was given
  virtual TTheme* GetTheme(Text class_name);                                   // null: the style has no such class
  virtual void AddTheme(Text class_name, std::unique_ptr<TTheme> theme);
  virtual int IndexOfTheme(const TTheme* theme) const;  // -1 for one that is not listed
  void RemoveTheme(TObject* theme);
  virtual void ClearThemes();

  virtual HTHEME OpenThemeData(TWinControl*, Text class_list) { return GetTheme(class_list); }
  virtual void CloseThemeData(HTHEME) {}

  // --- Without a theme -----------------------------------------------------------------------------------------------
  // The parent's background, with what lies under the corner of `rect` at the corner of the canvas.
  virtual void DrawThemeParentBackground(TWinControl* window, TCanvas& canvas, const TRect* rect);
  // The name of a file is the system's bytes: each takes one character of the buffer.
  virtual void GetCurrentThemeName(Buffer file_name, Buffer color_scheme, Buffer size_name);
  virtual void GetThemeDocumentationProperty(Text theme_name, Text property, Buffer value);
  virtual void EnableThemeDialogTexture(TWinControl*, unsigned /*flags*/) {}
  virtual bool IsThemeDialogTextureEnabled() { return false; }
  virtual void EnableTheming(bool) {}
  virtual unsigned GetThemeAppProperties() { return 3; }  // frames and controls are drawn in the style
  virtual void SetThemeAppProperties(unsigned) {}
  virtual HTHEME GetWindowTheme(TWinControl*) { return nullptr; }
  virtual void SetWindowTheme(TWinControl*, Text /*sub_application*/, Text /*sub_ids*/) {}

  // --- Handed to the theme. For a handle that is none these raise EThemeError, as if the id were unknown. -----------
  virtual bool GetThemeSysBool(HTHEME theme, int id);
  virtual TColor GetThemeSysColor(HTHEME theme, int id);
  virtual std::optional<TBrush> GetThemeSysColorBrush(HTHEME theme, int id);
  virtual void GetThemeSysFont(HTHEME theme, int id, TFont& font);
  virtual void GetThemeSysInt(HTHEME theme, int id, int& value);
  virtual int GetThemeSysSize(HTHEME theme, int id);
  virtual void GetThemeSysString(HTHEME theme, int id, Buffer text);

 protected:
  using TNames = std::vector<std::u16string>;
  static const std::u16string& NameAt(const TNames& names, std::int64_t index);  // raises EStringListError outside
  virtual std::unique_ptr<TTheme> CreateTheme(Text class_name) = 0;

  TNames color_schemes_;

 private:
  friend class TPartOperations<TThemeManager, HTHEME>;
  template <class F>
  void ForPart(HTHEME theme, int id, F call) {
    if (themed::IsTheme(theme)) call(*static_cast<TTheme*>(theme), id);
  }

  std::map<std::u16string, TTheme*> themes_;  // owned
  std::u16string color_scheme_;
  std::string file_name_;
};
