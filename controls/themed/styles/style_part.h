#pragma once

#include <map>
#include <variant>

#include "controls/themed/styles/style_metrics.h"

class TResourceModule;

// Equal rectangles side by side, or one below the other. They are worked out, not kept: a file may name any count.
struct TThemeFrames {
  int Count = 0;
  TSize Size;
  bool Vertical = false;

  TRect operator[](int index) const;
};

// A picture of a style, with a frame for each state.
struct TThemeImage {
  TBitmap Bitmap;
  bool Opaque = true;
  TThemeFrames Frames{};
};

// One section of a colour scheme: a class ("Edit"), a part of one ("Button.PushButton") or a state of that
// ("Button.PushButton(Disabled)"). All of it is read when the part is made, its pictures too.
//
// Drawing takes what the section lacks from the parent part, and from that one's parent. The GetTheme... queries for a
// property answer for the section alone, and raise EWindowsXPThemeError for what it lacks.
class TWindowsXPThemePart : public TThemePart {
 public:
  TWindowsXPThemePart(TTheme* theme, const std::string& section, TWindowsXPThemePart* parent);

  // --- Properties, by their ids --------------------------------------------------------------------------------------
  bool IsDefinedHere(int id) const { return values_.contains(id); }
  bool IsDefined(int id) const { return Inherited(id); }
  void SetDefined(int id, bool defined);  // what becomes defined in this way is zero or empty

  // Of the nearest part that has it. They raise EWindowsXPThemeError when none has, and for an id of another type.
  bool GetBool(int id) const;
  TColor GetColor(int id) const;
  int GetInt(int id) const;
  TThemeMargins GetMargins(int id) const;
  TSize GetSize(int id) const;
  std::string GetFilename(int id) const;
  auto GetBgType() const { return themed::TBgType(GetEnum(themed::TMT_BGTYPE)); }
  auto GetBorderType() const { return themed::TBorderType(GetEnum(themed::TMT_BORDERTYPE)); }
  auto GetFillType() const { return themed::TFillType(GetEnum(themed::TMT_FILLTYPE)); }
  auto GetGlyphType() const { return themed::TGlyphType(GetEnum(themed::TMT_GLYPHTYPE)); }
  auto GetHAlign() const { return themed::THAlign(GetEnum(themed::TMT_HALIGN)); }
  auto GetImageLayout() const { return themed::TImageLayout(GetEnum(themed::TMT_IMAGELAYOUT)); }
  auto GetImageSelectType() const { return themed::TImageSelectType(GetEnum(themed::TMT_IMAGESELECTTYPE)); }
  auto GetSizingType() const { return themed::TSizingType(GetEnum(themed::TMT_SIZINGTYPE)); }
  auto GetVAlign() const { return themed::TVAlign(GetEnum(themed::TMT_VALIGN)); }

  // --- Pictures ------------------------------------------------------------------------------------------------------
  virtual int StateToImageIndex(int /*state*/) const { return 0; }

  // Cuts a picture as the part's ImageLayout says. What is left over at its end belongs to no frame.
  void SplitImageFrames(const TBitmap& image, int count, TThemeFrames& frames) const;

  // The last of ImageFile1 to ImageFile5 that the resolution or the size is enough for, and for all before it. Null
  // when there is none, or when it could not be loaded.
  virtual const TThemeImage* SelectImage(int pixels_per_inch, const TRect& rect, themed::TImageSelectType type) const;

  // --- The operations of a part --------------------------------------------------------------------------------------
  void DrawThemeBackground(TCanvas&, int state, const TRect& rect, const TRect* clip) override;  // `clip` is not used
  void DrawThemeEdge(TCanvas&, int state, const TRect& rect, unsigned edge, unsigned flags, TRect* content) override;
  void DrawThemeIcon(TCanvas&, int state, const TRect& rect, const TImageList& images, int index) override;
  void DrawThemeText(TCanvas&, int state, Text text, unsigned flags, unsigned flags2, const TRect& rect) override;

  void GetThemeBackgroundContentRect(TCanvas*, int state, const TRect& bounds, TRect& content) override;
  void GetThemeBackgroundExtent(TCanvas*, int state, const TRect& content, TRect& extent) override;
  void GetThemeBackgroundRegion(TCanvas*, int state, const TRect& rect, TRegion& region) override;
  void GetThemePartSize(TCanvas*, int state, const TRect* rect, TThemeSize kind, TSize& size) override;
  void GetThemeTextExtent(TCanvas&, int state, Text text, unsigned flags, const TRect* bounds, TRect& extent) override;
  void HitTestThemeBackground(TCanvas*, int state, unsigned options, const TRect& rect, const TRegion* region,
                              TPoint point, int& hit_code) override;
  bool IsThemeBackgroundPartiallyTransparent(int) override { return false; }
  bool IsThemePartDefined(int) override { return false; }

  void GetThemeBool(int state, int id, bool& value) override;
  void GetThemeColor(int state, int id, TColor& color) override;
  void GetThemeEnumValue(int state, int id, int& value) override;
  void GetThemeFilename(int state, int id, Buffer name) override;
  void GetThemeInt(int state, int id, int& value) override;
  void GetThemeMargins(TCanvas*, int state, int id, const TRect* rect, TThemeMargins& margins) override;
  void GetThemePosition(int state, int id, TPoint& point) override;
  void GetThemeString(int state, int id, Buffer text) override { GetThemeFilename(state, id, text); }  // no others

  // No section has properties of these types.
  void GetThemeFont(TCanvas*, int, int id, TFont&) override { throw Undefined(id); }
  void GetThemeIntList(int, int id, std::vector<int>&) override { throw Undefined(id); }
  void GetThemeMetric(TCanvas*, int, int id, int&) override { throw Undefined(id); }
  void GetThemePropertyOrigin(int, int id, int&) override { throw Undefined(id); }
  void GetThemeRect(int, int id, TRect&) override { throw Undefined(id); }
  void GetThemeTextMetrics(TCanvas&, int state, TFontMetrics& metrics) override;

 protected:
  // Inside and around the margins with that id, if the section itself has them.
  TRect InsideOwn(int id, const TRect& rect) const { return IsDefinedHere(id) ? Inset(rect, GetMargins(id), 1) : rect; }
  TRect AroundOwn(int id, const TRect& rect) const {
    return IsDefinedHere(id) ? Inset(rect, GetMargins(id), -1) : rect;
  }

  // style_part_paint.cpp
  virtual void DrawBorderFill(TCanvas& canvas, int state, const TRect& rect);
  virtual void DrawGradient(TCanvas& canvas, int state, bool vertical, const TRect& rect);
  virtual void DrawImageBackground(TCanvas& canvas, int state, const TRect& rect);
  virtual void DrawImageGlyph(TCanvas& canvas, int state, const TRect& rect);
  virtual void DrawSolidFill(TCanvas& canvas, int state, const TRect& rect);
  void DrawStretched(TCanvas& canvas, const TRect& rect, TColor transparent, const TRect& frame, const TThemeImage&);
  void DrawTiled(TCanvas& canvas, const TRect& rect, TColor transparent, const TRect& frame, const TThemeImage&);
  void DrawTrueSize(TCanvas& canvas, const TRect& rect, TColor transparent, const TRect& frame, const TThemeImage&);

 private:
  using TPropertyValue = std::variant<std::monostate, bool, TColor, int, TThemeMargins, TPoint, TSize, std::string>;
  static EWindowsXPThemeError Undefined(int id);
  static TRect Inset(const TRect& rect, const TThemeMargins& margins, int times);

  void LoadProperties(TElIniFile& scheme, const std::string& section);
  void LoadImages(TResourceModule& module);
  void BuildImageFrames();

  const TPropertyValue* Inherited(int id) const;
  template <class T>
  T InheritedAs(std::span<const themed::TThemeProperty> table, int id) const;
  template <class T>
  T Own(std::span<const themed::TThemeProperty> table, int id) const;
  int GetEnum(int id) const;

  // For drawing, which never fails for want of a property.
  template <class T>
  T ValueOr(int id, T otherwise) const {
    using TStored = std::conditional_t<std::is_enum_v<T> && !std::is_same_v<T, TColor>, int, T>;
    const TPropertyValue* value = Inherited(id);
    if (!value) return otherwise;
    return std::holds_alternative<TStored>(*value) ? static_cast<T>(std::get<TStored>(*value)) : T{};
  }

  const TThemeImage* Image(int file_id) const;
  const TThemeImage* ImageFor(int file_id, const TRect& rect) const;  // that file's, else a selected one
  TRect FrameFor(const TThemeImage& image, int state) const;
  TSize FrameSize(const TThemeImage* image, int state) const;
  TSize MinimumSize(int state, const TRect& rect) const;
  TSize TrueSize(int state, const TRect& rect) const;
  TColor KeyColor(int switch_id) const;

  std::map<int, TPropertyValue> values_;
  std::map<int, TThemeImage> images_;  // by the id of the property that names the file
};
