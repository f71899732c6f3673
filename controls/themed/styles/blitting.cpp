#include "controls/themed/styles/blitting.h"

#include <cstring>

#include "controls/themed/base/drawing.h"

namespace themed {

namespace {

struct TWay {
  TThemeMargins Margins{};
  bool Tiled = false, BorderOnly = false, Blended = false;
  TColor Transparent = clNone;
};

// Where a column or a row of the target comes from.
struct TOrigin {
  int At = -1;  // in the source; below 0: from nowhere
  bool InMiddle = false;
};

// One direction of the nine cells. Margins come from files, hence the 64 bits.
struct TAxis {
  std::int64_t Length, PartStart, PartLength, SourceLength, Before, Behind;

  TOrigin OriginOf(std::int64_t at, bool tiled) const {
    const std::int64_t before = std::max<std::int64_t>(Before, 0), behind = std::max<std::int64_t>(Behind, 0);
    if (at >= Length - behind) return {InSource(PartLength - (Length - at))};  // lies over the first where they meet
    if (at < before) return {InSource(at)};
    const std::int64_t from = PartLength - before - behind, to = Length - before - behind, step = at - before;
    if (from <= 0) return {};
    return {InSource(before + (tiled ? step % from : (2 * step + 1) * from / (2 * to))), true};
  }

  int InSource(std::int64_t in_part) const {
    const std::int64_t at = PartStart + in_part;
    return in_part >= 0 && in_part < PartLength && at >= 0 && at < SourceLength ? static_cast<int>(at) : -1;
  }
};

void CopyRow(std::span<std::uint8_t> to, std::span<const std::uint8_t> from, std::span<const TOrigin> columns,
             bool without_middle, const TWay& way) {
  const TColor transparent = ColorToRGB(way.Transparent);
  for (std::size_t x = 0; x < columns.size(); ++x) {
    if (columns[x].At < 0 || (without_middle && columns[x].InMiddle)) continue;
    const std::uint8_t* pixel = &from[4 * static_cast<std::size_t>(columns[x].At)];
    if (RGB(pixel[2], pixel[1], pixel[0]) == transparent) continue;
    std::memcpy(&to[4 * x], pixel, 4);
    if (!way.Blended) to[4 * x + 3] = 255;
  }
}

// Puts together as much of the picture as shows, clear where the canvas stays as it is, and draws that at once.
void Blit(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part, const TWay& way) {
  const TRect shown = canvas.Mirrored() ? target : target * canvas.ClipRect();
  if (shown.Empty() || part.Empty() || source.Empty()) return;
  TBitmap wide_source = source;
  wide_source.SetPixelFormat(pf32bit);
  const TAxis across{target.Width(), part.Left, part.Width(), source.Width(), way.Margins.Left, way.Margins.Right};
  const TAxis down{target.Height(), part.Top, part.Height(), source.Height(), way.Margins.Top, way.Margins.Bottom};

  std::vector<TOrigin> columns;
  for (int x = shown.Left; x < shown.Right; ++x) columns.push_back(across.OriginOf(x - target.Left, way.Tiled));
  TBitmap work = TBitmap::Clear(shown.Width(), shown.Height());
  for (int y = shown.Top; y < shown.Bottom; ++y)
    if (const TOrigin row = down.OriginOf(y - target.Top, way.Tiled); row.At >= 0)
      CopyRow(work.ScanLine(y - shown.Top), std::as_const(wide_source).ScanLine(row.At), columns,
              way.BorderOnly && row.InMiddle, way);
  if (way.Blended) return AlphaCopyRect(canvas, shown, work, {0, 0, work.Width(), work.Height()}, 0, false);
  TCanvas(canvas, shown).Draw(0, 0, work);
}

TRect SameSize(TPoint at, const TRect& part) { return TRect::Of(at.X, at.Y, part.Width(), part.Height()); }

}  // namespace

void TransparentBlit(TCanvas& canvas, TPoint at, const TBitmap& source, const TRect& part, TColor transparent) {
  Blit(canvas, SameSize(at, part), source, part, {.Transparent = transparent});
}

void StretchBlitWithMargins(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                            const TThemeMargins& margins, TColor transparent, bool border_only) {
  border_only = border_only && margins != TThemeMargins{};
  Blit(canvas, target, source, part, {.Margins = margins, .BorderOnly = border_only, .Transparent = transparent});
}

void TileBlitWithMargins(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                         const TThemeMargins& margins, TColor transparent, bool border_only) {
  Blit(canvas, target, source, part,
       {.Margins = margins, .Tiled = true, .BorderOnly = border_only, .Transparent = transparent});
}

void AlphaBlendBlit(TCanvas& canvas, TPoint at, const TBitmap& source, const TRect& part) {
  Blit(canvas, SameSize(at, part), source, part, {.Blended = true});
}

void AlphaBlendStretchBlit(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                           const TThemeMargins& margins, bool border_only) {
  if (target == SameSize(target.TopLeft(), part)) return AlphaBlendBlit(canvas, target.TopLeft(), source, part);
  border_only = border_only && margins != TThemeMargins{};
  Blit(canvas, target, source, part, {.Margins = margins, .BorderOnly = border_only, .Blended = true});
}

}  // namespace themed
