/*
 * Reads one section of a scheme into typed values and pictures, then answers property queries,
 * picks pictures and works out sizes from them. The constructor loads the values first, since file
 * names, frame count and layout are all looked up there when the pictures are loaded and cut.
 * Lookups either climb the chain of parents or insist on the section's own value, and the size
 * calculations use the climbing kind with defaults. Pictures are found by the id of the property
 * that names their file, and a picture's frames are computed from its count, size and direction.
 */
#include "controls/themed/styles/style_part.h"

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/wide_text.h"
#include "controls/themed/styles/style_file.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

using namespace themed;

namespace {

// The loops add 0 to 4 to TMT_IMAGEFILE1, TMT_MINDPI1 and TMT_MINSIZE1, so each of these ids must
// start a run of five.
constexpr int Alternatives = 5;  // ImageFile1 to ImageFile5

using TPropertyTable = std::span<const TThemeProperty>;

// Gives the first row with the id, which LoadProperties relies on to tell repeated rows apart.
const TThemeProperty* FindProperty(TPropertyTable table, int id) {
  const auto found = std::ranges::find(table, id, &TThemeProperty::Id);
  return found == table.end() ? nullptr : &*found;
}

// A file may name any margins. What comes of them leaves room for the sums that controls go on to make.
int Bounded(std::int64_t pixels) { return static_cast<int>(std::clamp<std::int64_t>(pixels, -(1 << 28), 1 << 28)); }

// Plain int sums suffice here: two margin sizes of at most 1 << 28 each make 1 << 29, which leaves
// ample room for a frame.
TSize Sum(TSize a, TSize b) { return {a.Width + b.Width, a.Height + b.Height}; }

// Widened before adding, so margins of 2000000000 on both sides give 268435456 instead of
// overflowing.
TSize SizeOf(const TThemeMargins& margins) {
  return {Bounded(std::int64_t{margins.Left} + margins.Right), Bounded(std::int64_t{margins.Top} + margins.Bottom)};
}

}  // namespace

// With frames of 16 by 16 side by side, index 2 starts at x = 32. The index is not checked against
// Count here.
TRect TThemeFrames::operator[](int index) const {
  return TRect::Of(Vertical ? 0 : index * Size.Width, Vertical ? index * Size.Height : 0, Size.Width, Size.Height);
}

// --- Reading ---------------------------------------------------------------------------------------------------------

TWindowsXPThemePart::TWindowsXPThemePart(TTheme* theme, const std::string& section, TWindowsXPThemePart* parent)
    : TThemePart(theme, parent) {
  // Without a theme, or with a manager of another kind, the part stays empty and has only what its
  // parents define.
  auto* manager = dynamic_cast<TWindowsXPThemeManager*>(theme ? theme->Manager() : nullptr);
  if (!manager) return;
  LoadProperties(manager->SchemeIni(), section);
  if (manager->Module()) LoadImages(*manager->Module());
}

void TWindowsXPThemePart::LoadProperties(TElIniFile& scheme, const std::string& section) {
  if (!scheme.OpenKey(section, false)) return;
  const auto read = [&](const TThemeProperty& property, auto parse) {
    if (std::string text; scheme.ReadString({}, std::string(property.Name), {}, text))
      values_[property.Id] = parse(text);
  };
  // Only the first row with an id is read, so a repeated row cannot overwrite its value. The
  // return type of the parser decides which alternative of the variant is stored.
  const auto read_all = [&](TPropertyTable table, auto parse) {
    for (const TThemeProperty& property : table)
      if (FindProperty(table, property.Id) == &property) read(property, parse);
  };
  read_all(BoolProperties, [](std::string_view text) { return ParseBool(text, false); });
  read_all(ColorProperties, [](std::string_view text) { return ParseColor(text, clBlack); });
  read_all(IntProperties, [](std::string_view text) { return StrToIntDef(text, 0); });
  read_all(MarginsProperties, [](std::string_view text) { return ParseMargins(text, {}); });
  read_all(PositionProperties, [](std::string_view text) { return ParsePosition(text, {}); });
  read_all(SizeProperties, [](std::string_view text) { return ParseSize(text, {}); });
  read_all(FilenameProperties, [](std::string_view text) { return std::string(text); });
  for (const TEnumProperty& property : EnumProperties) read(property, property.Parse);
}

// IsDefined and GetFilename climb to the parents, so a part also loads pictures that only a parent
// names. One that fails to load gets no entry, and Image then returns null for it.
void TWindowsXPThemePart::LoadImages(TResourceModule& module) {
  const auto load = [&](int id) {
    if (!IsDefined(id)) return;
    Quietly([&] {
      const TBitmap bitmap = module.LoadBitmap(NormaliseResourceName(GetFilename(id)));
      images_.emplace(id, TThemeImage{bitmap, IsOpaqueBitmap(bitmap)});
    });
  };
  load(TMT_GLYPHIMAGEFILE);
  load(TMT_IMAGEFILE);
  for (int i = 0; i < Alternatives; ++i) load(TMT_IMAGEFILE1 + i);
  BuildImageFrames();
}

// Background and glyph pictures are all cut by the same ImageCount, or kept as one frame if no
// part defines it.
void TWindowsXPThemePart::BuildImageFrames() {
  for (auto& [id, image] : images_) SplitImageFrames(image.Bitmap, ValueOr(TMT_IMAGECOUNT, 1), image.Frames);
}

void TWindowsXPThemePart::SplitImageFrames(const TBitmap& image, int count, TThemeFrames& frames) const {
  frames = {};
  // Stops a division by zero. With a Count of 0, FrameSize then reports an empty size for any
  // picture.
  if (count < 1) return;
  const bool vertical = ValueOr(TMT_IMAGELAYOUT, TImageLayout::Horizontal) == TImageLayout::Vertical;
  // A picture 100 wide with 3 frames side by side gives frames 33 wide.
  frames = {count, {image.Width() / (vertical ? 1 : count), image.Height() / (vertical ? count : 1)}, vertical};
}

// --- Properties ------------------------------------------------------------------------------------------------------

EWindowsXPThemeError TWindowsXPThemePart::Undefined(int id) {
  return EWindowsXPThemeError(Format("Theme property [%d] is undefined", id));
}

// Defining keeps a value that is already there, and otherwise stores an empty variant, which
// ValueOr turns into T{}. Erasing affects this part alone, so a parent's value shows through
// again. The loaded pictures do not change.
void TWindowsXPThemePart::SetDefined(int id, bool defined) {
  if (defined) values_.try_emplace(id);
  if (!defined) values_.erase(id);
}

const TWindowsXPThemePart::TPropertyValue* TWindowsXPThemePart::Inherited(int id) const {
  // The nearest part wins, even if its entry is an empty one from SetDefined. The cast relies on
  // parents being of this class, as the constructor requires.
  for (const auto* part = this; part; part = static_cast<const TWindowsXPThemePart*>(part->Parent()))
    if (const auto found = part->values_.find(id); found != part->values_.end()) return &found->second;
  return nullptr;
}

template <class T>
T TWindowsXPThemePart::InheritedAs(TPropertyTable table, int id) const {
  // The table check comes first, so an id of another type is reported as a bad parameter whether
  // or not it is defined.
  if (!FindProperty(table, id)) throw EWindowsXPThemeError("Invalid function parameter");
  if (!IsDefined(id)) throw Undefined(id);
  return ValueOr(id, T{});
}

template <class T>
T TWindowsXPThemePart::Own(TPropertyTable table, int id) const {
  // Once the section is known to have the id, the climb in ValueOr ends at its first step, so no
  // parent's value can come back.
  if (!FindProperty(table, id) || !IsDefinedHere(id)) throw Undefined(id);
  return ValueOr(id, T{});
}

bool TWindowsXPThemePart::GetBool(int id) const { return InheritedAs<bool>(BoolProperties, id); }
TColor TWindowsXPThemePart::GetColor(int id) const { return InheritedAs<TColor>(ColorProperties, id); }
int TWindowsXPThemePart::GetInt(int id) const { return InheritedAs<int>(IntProperties, id); }
TThemeMargins TWindowsXPThemePart::GetMargins(int id) const {
  return InheritedAs<TThemeMargins>(MarginsProperties, id);
}
TSize TWindowsXPThemePart::GetSize(int id) const { return InheritedAs<TSize>(SizeProperties, id); }
std::string TWindowsXPThemePart::GetFilename(int id) const { return InheritedAs<std::string>(FilenameProperties, id); }

// No table is consulted here, so callers must pass the id of an enum. A stored value that is not
// an int reads as 0.
int TWindowsXPThemePart::GetEnum(int id) const {
  if (!IsDefined(id)) throw Undefined(id);
  return ValueOr(id, 0);
}

// The state is ignored in these queries because a state has a section, and so a part, of its own.
// When Own raises, the caller's variable keeps its value.
void TWindowsXPThemePart::GetThemeBool(int, int id, bool& value) { value = Own<bool>(BoolProperties, id); }
void TWindowsXPThemePart::GetThemeColor(int, int id, TColor& color) { color = Own<TColor>(ColorProperties, id); }
void TWindowsXPThemePart::GetThemeInt(int, int id, int& value) { value = Own<int>(IntProperties, id); }
void TWindowsXPThemePart::GetThemePosition(int, int id, TPoint& point) { point = Own<TPoint>(PositionProperties, id); }

void TWindowsXPThemePart::GetThemeMargins(TCanvas*, int, int id, const TRect*, TThemeMargins& margins) {
  margins = Own<TThemeMargins>(MarginsProperties, id);
}

void TWindowsXPThemePart::GetThemeEnumValue(int, int id, int& value) {
  if (std::ranges::count(EnumProperties, id, &TThemeProperty::Id) == 0 || !IsDefinedHere(id)) throw Undefined(id);
  value = GetEnum(id);
}

void TWindowsXPThemePart::GetThemeFilename(int, int id, Buffer name) {
  // Checked before the lookup, so an empty buffer is reported even for an undefined id.
  if (name.empty()) throw EThemeError("Invalid function parameter");
  CopyToBuffer(name, ToWide(Own<std::string>(FilenameProperties, id)));
}

void TWindowsXPThemePart::GetThemeTextMetrics(TCanvas&, int, TFontMetrics&) {
  throw EWindowsXPThemeError("Failed to get text metric");
}

// --- Choosing a picture ----------------------------------------------------------------------------------------------

const TThemeImage* TWindowsXPThemePart::Image(int file_id) const {
  const auto found = images_.find(file_id);
  return found == images_.end() ? nullptr : &found->second;
}

const TThemeImage* TWindowsXPThemePart::SelectImage(int pixels_per_inch, const TRect& rect,
                                                    TImageSelectType type) const {
  // By resolution, a file name is enough to qualify, so the chosen picture may still be null; by
  // size, the picture must have been loaded. Any other type qualifies nothing.
  const auto qualifies = [&](int i) {
    if (type == TImageSelectType::Dpi)
      return IsDefined(TMT_MINDPI1 + i) && IsDefined(TMT_IMAGEFILE1 + i) && pixels_per_inch >= GetInt(TMT_MINDPI1 + i);
    if (type != TImageSelectType::Size || !IsDefined(TMT_MINSIZE1 + i) || !Image(TMT_IMAGEFILE1 + i)) return false;
    const TSize least = GetSize(TMT_MINSIZE1 + i);
    return rect.Width() >= least.Width && rect.Height() >= least.Height;
  };
  // Counting stops at the first failure. With least sizes of 16, 32 and 48 square, a 40 by 40
  // rectangle gives a count of 2, hence ImageFile2, and a gap in the numbering hides all that
  // follow it.
  int count = 0;
  while (count < Alternatives && qualifies(count)) ++count;
  return count ? Image(TMT_IMAGEFILE1 + count - 1) : nullptr;
}

// Every canvas counts in the layout's pixels, however fine its screen is.
const TThemeImage* TWindowsXPThemePart::ImageFor(int file_id, const TRect& rect) const {
  // A named file decides the matter even if it failed to load: the result is then null and the
  // alternatives are not tried.
  if (IsDefined(file_id)) return Image(file_id);
  return SelectImage(TMetrics::PixelsPerInch, rect, ValueOr(TMT_IMAGESELECTTYPE, TImageSelectType::None));
}

// --- Sizes and places ------------------------------------------------------------------------------------------------

TRect TWindowsXPThemePart::Inset(const TRect& rect, const TThemeMargins& margins, int times) {
  // A times of 1 shrinks the rectangle and -1 grows it: margins of 4 turn 10..110 into 14..106 or
  // 6..114. The 64-bit factor keeps the products from overflowing before Bounded cuts them.
  const std::int64_t by = times;
  return {Bounded(rect.Left + by * margins.Left), Bounded(rect.Top + by * margins.Top),
          Bounded(rect.Right - by * margins.Right), Bounded(rect.Bottom - by * margins.Bottom)};
}

// Margins that only a parent defines do not count here, and the bounds then come back unchanged.
void TWindowsXPThemePart::GetThemeBackgroundContentRect(TCanvas*, int, const TRect& bounds, TRect& content) {
  content = InsideOwn(TMT_CONTENTMARGINS, bounds);
}

void TWindowsXPThemePart::GetThemeBackgroundExtent(TCanvas*, int, const TRect& content, TRect& extent) {
  extent = AroundOwn(TMT_CONTENTMARGINS, content);
}

void TWindowsXPThemePart::GetThemeBackgroundRegion(TCanvas*, int, const TRect& rect, TRegion& region) {
  region = {};
  // The region is the full rectangle, one run for each row, whatever the picture looks like.
  for (int y = rect.Top; !rect.Empty() && y < rect.Bottom; ++y) region.AddRun(y, rect.Left, rect.Right);
}

void TWindowsXPThemePart::HitTestThemeBackground(TCanvas*, int, unsigned, const TRect& rect, const TRegion*,
                                                 TPoint point, int& hit_code) {
  // Gives 1 inside and 0 outside, the values of HTCLIENT and HTNOWHERE; borders are not told
  // apart.
  hit_code = rect.Contains(point);
}

void TWindowsXPThemePart::GetThemeTextExtent(TCanvas& canvas, int, Text text, unsigned flags, const TRect* bounds,
                                             TRect& extent) {
  // The extent is input as well as result: it carries the bounds into the measuring call, which
  // DT_CALCRECT keeps from drawing.
  extent = bounds ? *bounds : TRect{};
  ElDrawText(canvas, text, extent, flags | DT_CALCRECT);
}

TSize TWindowsXPThemePart::FrameSize(const TThemeImage* image, int state) const {
  // A state may map to an index beyond the frames the file provides, so this must come before
  // FrameFor.
  if (!image || StateToImageIndex(state) >= image->Frames.Count) return {};
  const TRect frame = FrameFor(*image, state);
  return {frame.Width(), frame.Height()};
}

TSize TWindowsXPThemePart::MinimumSize(int state, const TRect& rect) const {
  TSize size;
  const TThemeImage* background = ImageFor(TMT_IMAGEFILE, rect);
  if (background && ValueOr(TMT_BGTYPE, TBgType::None) == TBgType::ImageFile) {
    const TSizingType sizing = ValueOr(TMT_SIZINGTYPE, TSizingType::Stretch);
    // Stretched and tiled pictures can shrink down to their sizing margins, while other kinds need
    // their whole frame.
    const bool by_margins = sizing == TSizingType::Stretch || sizing == TSizingType::Tile;
    size = by_margins ? SizeOf(ValueOr(TMT_SIZINGMARGINS, TThemeMargins{})) : FrameSize(background, state);
  }
  // Content margins and glyph are added only where a glyph type is defined. Sizing margins of 3 +
  // 3, content margins of 2 + 2 and an image glyph 13 wide make 6 + 4 + 13 = 23.
  if (!IsDefined(TMT_GLYPHTYPE)) return size;
  size = Sum(size, SizeOf(ValueOr(TMT_CONTENTMARGINS, TThemeMargins{})));
  if (GetGlyphType() != TGlyphType::ImageGlyph) return size;
  return Sum(size, FrameSize(ImageFor(TMT_GLYPHIMAGEFILE, rect), state));
}

TSize TWindowsXPThemePart::TrueSize(int state, const TRect& rect) const {
  // A defined background type settles the size alone: if it is not a picture the result is zero,
  // and the glyph is considered only when no part defines the type.
  if (IsDefined(TMT_BGTYPE))
    return GetBgType() == TBgType::ImageFile ? FrameSize(ImageFor(TMT_IMAGEFILE, rect), state) : TSize{};
  if (ValueOr(TMT_GLYPHTYPE, TGlyphType::None) != TGlyphType::ImageGlyph) return {};
  return FrameSize(ImageFor(TMT_GLYPHIMAGEFILE, rect), state);
}

void TWindowsXPThemePart::GetThemePartSize(TCanvas*, int state, const TRect* rect, TThemeSize kind, TSize& size) {
  // Without a rectangle, pictures are selected as for one of zero size, and TS_DRAW gives zero. An
  // unknown kind leaves the size at zero too.
  const TRect given = rect ? *rect : TRect{};
  size = {};
  if (kind == TS_MIN) size = MinimumSize(state, given);
  if (kind == TS_TRUE) size = TrueSize(state, given);
  if (kind == TS_DRAW) size = {given.Width(), given.Height()};
}
