/*
 * Turns the text of a colour scheme into typed values and lists the properties it can hold. The
 * tables pair each name with its number, one table for each kind of value, and the enum table also
 * carries the parser. Words go through ParseWord, which gives back a position in a list, so the
 * lists must follow the order of the enums in the header. Groups of numbers go through
 * ParseNumbers, which works on an array that already holds the fallback values. Fonts and picture
 * names have parsers of their own.
 */
#include "controls/themed/styles/style_properties.h"

#include "controls/themed/base/drawing.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

namespace themed {

// The header declares each table with a fixed length, so a new entry needs the count there raised
// as well, or the definition no longer matches its declaration.
const TThemeProperty BoolProperties[] = {
    {"AutoSize", 2202},     {"AlwaysShowSizingBar", 2208}, {"BgFill", 2205},           {"BorderOnly", 2203},
    {"Composited", 2204},   {"GlyphOnly", 2207},           {"GlyphTransparent", 2206}, {"IntegralSizing", 2211},
    {"MirrorImage", 2209},  {"SourceGrow", 2212},          {"SourceShrink", 2213},     {"Transparent", 2201},
    {"UniformSizing", 2210}};

const TThemeProperty ColorProperties[] = {
    {"AccentColorHint", 3823},   {"BorderColor", 3801},     {"BorderColorHint", 3822},    {"Color", 204},
    {"EdgeDkShadowColor", 3807}, {"EdgeFillColor", 3808},   {"EdgeHighlightColor", 3805}, {"EdgeLightColor", 3804},
    {"EdgeShadowColor", 3806},   {"FillColor", 3802},       {"FillColorHint", 3821},      {"GlowColor", 3816},
    {"GradientColor1", 3810},    {"GradientColor2", 3811},  {"GradientColor3", 3812},     {"GradientColor4", 3813},
    {"GradientColor5", 3814},    {"HotTracking", 1627},     {"ShadowColor", 3815},        {"TextBorderColor", 3817},
    {"TextColor", 3803},         {"TextShadowColor", 3818}, {"TransparentColor", 3809}};

// clang-format off
const TThemeProperty IntProperties[] = {
    {"AlphaLevel", 2402}, {"AlphaThreshold", 2415}, {"BorderSize", 2403}, {"GlyphIndex", 2419},
    {"GradientRatio1", 2406}, {"GradientRatio2", 2407}, {"GradientRatio3", 2408}, {"GradientRatio4", 2409},
    {"GradientRatio5", 2410}, {"Height", 2417}, {"ImageCount", 2401}, {"MinDpi1", 2420}, {"MinDpi2", 2421},
    {"MinDpi3", 2422}, {"MinDpi4", 2423}, {"MinDpi5", 2424}, {"NormalIndex", 2418}, {"ProgressChunkSize", 2411},
    {"ProgressSpaceSize", 2412}, {"RoundCornerHeight", 2405}, {"RoundCornerWidth", 2404}, {"Saturation", 2413},
    {"TextBorderSize", 2414}, {"TrueSizeStretchMark", 2419}, {"Width", 2416}};
// clang-format on

const TThemeProperty MarginsProperties[] = {
    {"CaptionMargins", 3603}, {"ContentMargins", 3602}, {"SizingMargins", 3601}};

const TThemeProperty PositionProperties[] = {{"Offset", 3401}, {"TextShadowOffset", 3402}};

// MinSize1 to MinSize5 have consecutive numbers, as do ImageFile1 to ImageFile5 and MinDpi1 to
// MinDpi5. The header names the first of each run; the others are that number plus an offset, so
// the runs must stay unbroken.
const TThemeProperty SizeProperties[] = {{"MinSize", 3403},   {"MinSize1", 3404}, {"MinSize2", 3405},
                                         {"MinSize3", 3406},  {"MinSize4", 3407}, {"MinSize5", 3408},
                                         {"NormalSize", 3409}};

const TThemeProperty FilenameProperties[] = {{"GlyphImageFile", 3008}, {"ImageFile", 3001},     {"ImageFile1", 3002},
                                             {"ImageFile2", 3003},     {"ImageFile3", 3004},    {"ImageFile4", 3005},
                                             {"ImageFile5", 3006},     {"StockImageFile", 3007}};

// The parsers differ in return type and take a second argument, so each is wrapped to fit one
// plain function pointer. An unknown word thus gives the parser's own default. ContentAlignment
// shares the words of HAlign, and TrueSizeScalingType those of ImageSelectType, where "size" is 2.
const TEnumProperty EnumProperties[] = {
    {{"BgType", 4001}, [](std::string_view text) { return int(ParseBgType(text)); }},
    {{"BorderType", 4002}, [](std::string_view text) { return int(ParseBorderType(text)); }},
    {{"ContentAlignment", 4006}, [](std::string_view text) { return int(ParseContentAlignment(text)); }},
    {{"FillType", 4003}, [](std::string_view text) { return int(ParseFillType(text)); }},
    {{"GlyphType", 4012}, [](std::string_view text) { return int(ParseGlyphType(text)); }},
    {{"HAlign", 4005}, [](std::string_view text) { return int(ParseHAlign(text)); }},
    {{"IconEffect", 4009}, [](std::string_view text) { return int(ParseIconEffect(text)); }},
    {{"ImageLayout", 4011}, [](std::string_view text) { return int(ParseImageLayout(text)); }},
    {{"ImageSelectType", 4013}, [](std::string_view text) { return int(ParseImageSelectType(text)); }},
    {{"OffsetType", 4008}, [](std::string_view text) { return int(ParseOffsetType(text)); }},
    {{"SizingType", 4004}, [](std::string_view text) { return int(ParseSizingType(text)); }},
    {{"TextShadowType", 4010}, [](std::string_view text) { return int(ParseTextShadowType(text)); }},
    {{"TrueSizeScalingType", 4015}, [](std::string_view text) { return int(ParseImageSelectType(text)); }},
    {{"VAlign", 4007}, [](std::string_view text) { return int(ParseVAlign(text)); }},
};

namespace {

constexpr std::size_t LongestFace = 33;

// The position of the word becomes the value: " Tile" is trimmed and lowered to "tile", stands at
// 2 in the list of sizing types and gives TSizingType::Tile. The listed words must be in lower
// case, or they would match nothing.
template <class T>
T ParseWord(std::string_view text, T otherwise, std::initializer_list<std::string_view> words) {
  const auto word = std::ranges::find(words, LowerCase(Trim(text)));
  return word == words.end() ? otherwise : static_cast<T>(word - words.begin());
}

// What stands before the separator. `text` is left as what follows it.
std::optional<std::string_view> TakeBefore(std::string_view& text, char separator) {
  const std::size_t end = text.find(separator);
  // `text` is left untouched here. ParseFont relies on this to read a size that has no comma after
  // it.
  if (end == text.npos) return {};
  // The exchange stores the rest and hands back the old view, from which the word is cut. "1, 2"
  // gives "1" and leaves "2". Trimming the rest also lets several spaces in a row count as one
  // when the separator is itself a space.
  return std::exchange(text, Trim(text.substr(end + 1))).substr(0, end);
}

// Replaces the numbers by those of the text. False, and some of them replaced, when there are too few.
bool ParseNumbers(std::string_view text, char separator, std::span<int> numbers) {
  text = Trim(text);
  // The last number is left out because no separator follows it. The span must hold at least one
  // number.
  for (int& number : numbers.first(numbers.size() - 1)) {
    const std::optional<std::string_view> word = TakeBefore(text, separator);
    if (!word) return false;
    // A word that is no number keeps the value the caller put in, so "1,x,3,4" changes three of
    // the four.
    number = StrToIntDef(*word, number);
  }
  // The last number gets the whole rest. In "1,2,3,4,5" that is "4,5", which is no number, so the
  // fallback stays for that place.
  numbers.back() = StrToIntDef(text, numbers.back());
  // A trailing separator leaves nothing for the last number, which counts as one too few.
  return !text.empty();
}

}  // namespace

TBgType ParseBgType(std::string_view text) {
  return ParseWord(text, TBgType::None, {"none", "borderfill", "imagefile"});
}

TBorderType ParseBorderType(std::string_view text, TBorderType otherwise) {
  return ParseWord(text, otherwise, {"none", "rect", "roundrect", "ellipse"});
}

TFillType ParseFillType(std::string_view text, TFillType otherwise) {
  return ParseWord(text, otherwise, {"none", "solid", "vertgradient", "horzgradient", "radialgradient", "tileimage"});
}

TSizingType ParseSizingType(std::string_view text, TSizingType otherwise) {
  return ParseWord(text, otherwise, {"stretch", "truesize", "tile", "tilehorz", "tilevert", "tilecenter"});
}

THAlign ParseHAlign(std::string_view text, THAlign otherwise) {
  return ParseWord(text, otherwise, {"left", "center", "right"});
}

TVAlign ParseVAlign(std::string_view text, TVAlign otherwise) {
  return ParseWord(text, otherwise, {"top", "vcenter", "bottom"});
}

TOffsetType ParseOffsetType(std::string_view text, TOffsetType otherwise) {
  // The middle stands after left and right, as in TOffsetType. Sorting these words by place would
  // give them other values.
  return ParseWord(text, otherwise,
                   {"topleft", "topright", "topmiddle", "bottomleft", "bottomright", "bottommiddle", "middleleft",
                    "middleright", "leftofcaption", "rightofcaption", "leftoflastbutton", "rightoflastbutton",
                    "abovelastbutton", "belowlastbutton"});
}

TIconEffect ParseIconEffect(std::string_view text, TIconEffect otherwise) {
  return ParseWord(text, otherwise, {"none", "glow", "shadow", "pulse", "alpha"});
}

TTextShadowType ParseTextShadowType(std::string_view text, TTextShadowType otherwise) {
  return ParseWord(text, otherwise, {"none", "single", "continuous"});
}

// The header makes Horizontal the default, which is the second word, so an unreadable layout does
// not become value 0 as with the other enums.
TImageLayout ParseImageLayout(std::string_view text, TImageLayout otherwise) {
  return ParseWord(text, otherwise, {"vertical", "horizontal"});
}

TGlyphType ParseGlyphType(std::string_view text, TGlyphType otherwise) {
  return ParseWord(text, otherwise, {"none", "imageglyph", "fontglyph"});
}

TImageSelectType ParseImageSelectType(std::string_view text, TImageSelectType otherwise) {
  return ParseWord(text, otherwise, {"none", "dpi", "size"});
}

// "false" stands at 0 and "true" at 1, so the position converts straight to bool.
bool ParseBool(std::string_view text, bool otherwise) { return ParseWord(text, otherwise, {"false", "true"}); }

TColor ParseColor(std::string_view text, TColor otherwise) {
  // The channels start at 0, not at those of `otherwise`: "255 x 0" is pure red, while "255 0" has
  // too few numbers and gives `otherwise` whole.
  int channels[3] = {};
  return ParseNumbers(text, ' ', channels) ? MakeRGB(channels[0], channels[1], channels[2]) : otherwise;
}

TThemeMargins ParseMargins(std::string_view text, const TThemeMargins& otherwise) {
  // The order is that of the text, left, right, top, bottom. When ParseNumbers fails it may have
  // replaced some of these, so the array is dropped and `otherwise` returned.
  int sides[] = {otherwise.Left, otherwise.Right, otherwise.Top, otherwise.Bottom};
  return ParseNumbers(text, ',', sides) ? MakeMargins(sides[0], sides[1], sides[2], sides[3]) : otherwise;
}

TPoint ParsePosition(std::string_view text, TPoint otherwise) {
  int pair[] = {otherwise.X, otherwise.Y};
  return ParseNumbers(text, ',', pair) ? MakePair(pair[0], pair[1]) : otherwise;
}

TSize ParseSize(std::string_view text, TSize otherwise) {
  // The fallback travels as a point, width in X and height in Y, so each side keeps its own
  // fallback value.
  const TPoint pair = ParsePosition(text, {otherwise.Width, otherwise.Height});
  return MakePair<TSize>(pair.X, pair.Y);
}

bool ParseFont(std::string_view text, ThemeFontSpec& font) {
  const std::optional<std::string_view> face = TakeBefore(text, ',');
  // Returns before anything is written, so `font` is unchanged on failure.
  if (!face) return false;
  // A longer name is cut, not refused. The limit counts the chars of the string, after the blanks
  // around it are gone.
  font.Face = Trim(*face).substr(0, LongestFace);
  const std::optional<std::string_view> size = TakeBefore(text, ',');
  // In "Arial, 10, bold" the size is taken up to the second comma. In "Arial, 10" there is none,
  // `size` is empty and the untouched rest "10" is read instead.
  font.Size = StrToIntDef(size.value_or(text), font.Size);
  // Without a second comma `text` still holds the size, so it must not be taken for a style.
  const std::string style = size ? LowerCase(text) : "";
  // A missing style clears the old one, while an unknown one matches none of these tests and keeps
  // it. The words must stand in this order: "italic bold" is not known.
  if (style.empty()) font.Style = {};
  if (style == "bold") font.Style = {fsBold};
  if (style == "italic") font.Style = {fsItalic};
  if (style == "bold italic") font.Style = {fsBold, fsItalic};
  return true;
}

std::string NormaliseResourceName(std::string_view file_name) {
  // Upper case comes first, because the loop below would turn small letters into underscores.
  std::string name = UpperCase(Trim(file_name));
  for (char& c : name)
    if ((c < '0' || c > '9') && (c < 'A' || c > 'Z')) c = '_';
  return name;
}

}  // namespace themed
