#pragma once

#include <string>
#include <string_view>

#include "controls/themed/styles/theme_service.h"

// The properties that a section of a colour scheme can have, and how their values are written. No parser raises: what
// does not fit gives `otherwise`. Words count in any letter case.
namespace themed {

// Those that the engine itself acts on. The others are only read, for whoever asks.
constexpr int TMT_COLOR = 204;
constexpr int TMT_TRANSPARENT = 2201, TMT_BORDERONLY = 2203, TMT_GLYPHTRANSPARENT = 2206;
constexpr int TMT_IMAGECOUNT = 2401, TMT_BORDERSIZE = 2403, TMT_ROUNDCORNERWIDTH = 2404, TMT_ROUNDCORNERHEIGHT = 2405,
              TMT_GRADIENTRATIO1 = 2406, TMT_GRADIENTRATIO2 = 2407, TMT_MINDPI1 = 2420;
constexpr int TMT_IMAGEFILE = 3001, TMT_IMAGEFILE1 = 3002, TMT_GLYPHIMAGEFILE = 3008;
constexpr int TMT_MINSIZE1 = 3404;
constexpr int TMT_SIZINGMARGINS = 3601, TMT_CONTENTMARGINS = 3602;
constexpr int TMT_BORDERCOLOR = 3801, TMT_FILLCOLOR = 3802, TMT_TEXTCOLOR = 3803, TMT_TRANSPARENTCOLOR = 3809,
              TMT_GRADIENTCOLOR1 = 3810, TMT_GRADIENTCOLOR2 = 3811;
constexpr int TMT_BGTYPE = 4001, TMT_BORDERTYPE = 4002, TMT_FILLTYPE = 4003, TMT_SIZINGTYPE = 4004, TMT_HALIGN = 4005,
              TMT_VALIGN = 4007, TMT_IMAGELAYOUT = 4011, TMT_GLYPHTYPE = 4012, TMT_IMAGESELECTTYPE = 4013;

struct TThemeProperty {
  std::string_view Name;
  int Id;
};
struct TEnumProperty : TThemeProperty {
  int (*Parse)(std::string_view text);
};

// Of two entries with one id, the first is the one that can be asked for.
extern const TThemeProperty BoolProperties[13];
extern const TThemeProperty ColorProperties[23];
extern const TThemeProperty IntProperties[25];
extern const TThemeProperty MarginsProperties[3];
extern const TThemeProperty PositionProperties[2];
extern const TThemeProperty SizeProperties[7];
extern const TThemeProperty FilenameProperties[8];
extern const TEnumProperty EnumProperties[14];

// Each is written as the name of its value.
enum class TBgType { None, BorderFill, ImageFile };
enum class TBorderType { None, Rect, RoundRect, Ellipse };
enum class TFillType { None, Solid, VertGradient, HorzGradient, RadialGradient, TileImage };
enum class TSizingType { Stretch, TrueSize, Tile, TileHorz, TileVert, TileCenter };
enum class THAlign { Left, Center, Right };
enum class TVAlign { Top, VCenter, Bottom };
enum class TOffsetType {
  TopLeft,
  TopRight,
  TopMiddle,
  BottomLeft,
  BottomRight,
  BottomMiddle,
  MiddleLeft,
  MiddleRight,
  LeftOfCaption,
  RightOfCaption,
  LeftOfLastButton,
  RightOfLastButton,
  AboveLastButton,
  BelowLastButton
};
enum class TIconEffect { None, Glow, Shadow, Pulse, Alpha };
enum class TTextShadowType { None, Single, Continuous };
enum class TImageLayout { Vertical, Horizontal };
enum class TGlyphType { None, ImageGlyph, FontGlyph };
enum class TImageSelectType { None, Dpi, Size };

TBgType ParseBgType(std::string_view text);
TBorderType ParseBorderType(std::string_view text, TBorderType otherwise = {});
TFillType ParseFillType(std::string_view text, TFillType otherwise = {});
TSizingType ParseSizingType(std::string_view text, TSizingType otherwise = {});
THAlign ParseHAlign(std::string_view text, THAlign otherwise = {});
TVAlign ParseVAlign(std::string_view text, TVAlign otherwise = {});
TOffsetType ParseOffsetType(std::string_view text, TOffsetType otherwise = {});
TIconEffect ParseIconEffect(std::string_view text, TIconEffect otherwise = {});
TTextShadowType ParseTextShadowType(std::string_view text, TTextShadowType otherwise = {});
TImageLayout ParseImageLayout(std::string_view text, TImageLayout otherwise = TImageLayout::Horizontal);
TGlyphType ParseGlyphType(std::string_view text, TGlyphType otherwise = {});
TImageSelectType ParseImageSelectType(std::string_view text, TImageSelectType otherwise = {});
inline THAlign ParseContentAlignment(std::string_view text, THAlign otherwise = {}) {
  return ParseHAlign(text, otherwise);
}

bool ParseBool(std::string_view text, bool otherwise);       // "true", "false"
TColor ParseColor(std::string_view text, TColor otherwise);  // "236 233 216": red, green, blue, cut to 8 bits

constexpr TThemeMargins MakeMargins(int left, int right, int top, int bottom) { return {left, right, top, bottom}; }
template <class PointOrSize = TPoint>
constexpr PointOrSize MakePair(int across, int down) {
  return {across, down};
}

// "1, 2, 3, 4": left, right, top, bottom; "1, 2". With a value missing all are `otherwise`'s, else those that are no
// numbers.
TThemeMargins ParseMargins(std::string_view text, const TThemeMargins& otherwise);
TPoint ParsePosition(std::string_view text, TPoint otherwise);
TSize ParseSize(std::string_view text, TSize otherwise);

struct ThemeFontSpec {
  std::string Face;
  int Size = 0;  // in points
  TFontStyles Style;
};
// "Arial, 10" or "Arial, 10, bold italic". A size or a style that cannot be read stays as it was. False without a
// comma.
bool ParseFont(std::string_view text, ThemeFontSpec& font);

// The name of the bitmap that holds a picture's file: "Tan\button.bmp" is "TAN_BUTTON_BMP".
std::string NormaliseResourceName(std::string_view file_name);

}  // namespace themed
