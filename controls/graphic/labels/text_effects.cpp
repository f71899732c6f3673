/*
 * Measures and draws text with a shadow, an extrusion, an outline or an embossed look, at any
 * angle. Draw gets a rectangle from CalcRect, which takes the bare text from TextSize and the room
 * with effects from Extent. It then writes the text several times through a TPass, back to front:
 * extrusion, shadow, and last the text in its style. Each copy ends in DrawTextAt, which handles
 * lines and rotation, so the copies break alike. Angles are in degrees, counterclockwise.
 */
#include "controls/graphic/labels/text_effects.h"

#include <cmath>

#include "controls/graphic/base/drawing.h"
#include "controls/graphic/base/text_pieces.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TfcTextSettings) {}
PUBLISHED(TfcShadowEffects) {
  PROPERTY(Color, clBtnShadow);
  PROPERTY(Enabled, false);
  PROPERTY(XOffset, 10);
  PROPERTY(YOffset, 10);
}
PUBLISHED(TfcExtrudeEffects) {
  PROPERTY(Depth, 10);
  PROPERTY(Enabled, false);
  PROPERTY(FarColor, clBlack);
  PROPERTY(NearColor, clBlack);
  PROPERTY(Orientation, fcBottomRight);
  PROPERTY(Striated, false);
}
PUBLISHED(TfcDisabledColors) {
  PROPERTY(HighlightColor, clBtnHighlight);
  PROPERTY(ShadeColor, clBtnShadow);
}

PUBLISHED(TfcText) {
  PROPERTY(Alignment, taLeftJustify);
  OBJECT(DisabledColors);
  PROPERTY(DoubleBuffered, false);
  OBJECT(ExtrudeEffects);
  PROPERTY(HighlightColor, clBtnHighlight);
  PROPERTY(LineSpacing, 5);
  PROPERTY(Options, TfcTextOptions{toShowAccel}.Bits());
  PROPERTY(OutlineColor, clBlack);
  PROPERTY(Rotation, 0);
  PROPERTY(ShadeColor, clBtnShadow);
  OBJECT(Shadow);
  PROPERTY(Style, fclsDefault);
  PROPERTY(VAlignment, vaTop);
  PROPERTY(WordWrap, false);
}

PUBLISHED(TfcCaptionText) {}

namespace {

// A step from the far end of an extrusion towards the text, by orientation. The copies of an outline stand there, too.
constexpr TPoint fcOrientationSteps[] = {{1, 1}, {-1, 1}, {1, -1}, {-1, -1}, {0, 1}, {-1, 0}, {1, 0}, {0, -1}};

// Rounds down, but forgives the small errors of sine and cosine: 59.9 gives 59, 59.99999 gives 60,
// and -2.3 gives -3.
int fcRoundDown(double value) { return static_cast<int>(std::lrint(value - 0.4999)); }

}  // namespace

// --- Settings ------------------------------------------------------------------------------------------------------

void TfcTextSettings::Assign(const TObject& source) {
  if (&source.ClassType() != &ClassType()) return inherited::Assign(source);
  AssignPublished(*this, source);
}

void TfcText::SetRotation(int degrees) {
  // 450 becomes 90 and -90 becomes 270. A negative number is handled apart, as % would give it a
  // negative remainder.
  rotation_ = degrees < 0 ? 360 - -degrees % 360 : degrees % 360;
  SizeChanged();
}

// --- Measuring -----------------------------------------------------------------------------------------------------

TTextFlags TfcText::Flags() const {
  TTextFlags flags{tfNoClip};
  if (!options_.Has(toShowAccel)) flags += TTextFlags{tfNoPrefix};
  if (options_.Has(toShowEllipsis)) flags += TTextFlags{tfEndEllipsis};
  if (word_wrap_) flags += TTextFlags{tfWordBreak};
  // Turned text is placed by its corner, which CalcRect has worked out, so no side is asked for.
  if (Turned()) return flags;
  if (Side() == taCenter) flags += TTextFlags{tfCenter};
  if (Side() == taRightJustify) flags += TTextFlags{tfRight};
  return flags;
}

// The room that the shadow takes. Beside an extrusion it needs some only where both lie on the same side.
TPoint TfcText::ShadowOffset() const {
  if (!shadow_.Enabled()) return {};
  TPoint offset{shadow_.XOffset(), shadow_.YOffset()};
  if (!extrude_.Enabled()) return offset;
  const TPoint step = fcOrientationSteps[extrude_.Orientation()];
  // With a step of 1, 1, a shadow at 10, -4 needs 10, 0: what goes against the step counts for
  // nothing.
  if (offset.X * step.X <= 0) offset.X = 0;
  if (offset.Y * step.Y <= 0) offset.Y = 0;
  return offset;
}

TSize TfcText::TextSize(const std::string& text, const TRect& area) const {
  const bool marks = options_.Has(toShowAccel);
  const std::string shown = marks ? StripHotkey(text) : text;
  // 0 stands for no wrapping, so the width is kept at 1 or more when the effects use up the area.
  const int wrap = word_wrap_ ? std::max(area.Width() - std::max(ShadowOffset().X, Depth()), 1) : 0;
  const TSize size = fcGetMultiLineSize(font_, shown, line_spacing_, Flags() + TTextFlags{tfNoPrefix}, wrap);
  return {size.Width + 1, size.Height};
}

TSize TfcText::Extent(const std::string& text, const TRect& area, bool no_clip) const {
  const TSize size = TextSize(text, area);
  const TPoint shadow = ShadowOffset();
  const int more = Depth() + (style_ == fclsOutline ? 2 : 0);
  const double angle = rotation_ * std::acos(-1) / 180;
  const double cosine = std::abs(std::cos(angle)), sine = std::abs(std::sin(angle));
  // The box around the turned text: 100 by 20 at 90 degrees takes 20 by 100.
  const int wide = size.Width + more + shadow.X, high = size.Height + more + shadow.Y;
  const TSize extent{fcRoundDown(cosine * wide + sine * high), fcRoundDown(sine * wide + cosine * high)};
  if (no_clip) return extent;
  return {std::min(extent.Width, area.Width()), std::min(extent.Height, area.Height())};
}

// The text stands in the middle of the area. The rectangle begins where the text does, which a rotation moves to
// another corner.
TRect TfcText::CalcRect(const std::string& text, const TRect& area, bool no_clip) const {
  const TSize size = TextSize(text, area), extent = Extent(text, area, no_clip);
  const TPoint shadow = ShadowOffset();
  const double angle = rotation_ * std::acos(-1) / 180;
  const auto half = [](double length) { return fcRoundDown(length) / 2; };
  int x = area.Left + area.Width() / 2 - shadow.X / 2 - Depth() / 2;
  int y = area.Top + area.Height() / 2 - shadow.Y / 2 - Depth() / 2;
  // Without effects, a text of 40 by 16 in an area of 100 by 50 begins at 30, 17. At 90 degrees it
  // begins at 42, 45, its lower left corner, and runs upwards.
  x -= half(std::cos(angle) * size.Width) + half(std::sin(angle) * size.Height);
  y += half(std::sin(angle) * size.Width) - half(std::cos(angle) * size.Height);
  return TRect::Of(std::max(x, area.Left), std::max(y, area.Top), extent.Width, extent.Height);
}

// --- Drawing -------------------------------------------------------------------------------------------------------

// One text on its way to the canvas, written again and again in different colours and places.
struct TfcText::TPass {
  const TfcText& Settings;
  TCanvas& Canvas;
  const std::string& Text;
  TRect Rect;
  TColor Color;  // of the text itself
  bool Enabled;

  void Write(TPoint moved, TColor in) const {
    Canvas.Font.SetColor(in);
    Settings.DrawTextAt(Canvas, Text, Rect.Moved(moved));
  }
};

void TfcText::Draw(TCanvas& canvas, const std::string& text, TRect area) const {
  if (!Turned()) {
    // CalcRect centres the text, so the area is first cut down to the text at the wanted side: for
    // 40 in 100, right-justified, Left becomes 60. The second CalcRect then centres it there.
    const TRect taken = CalcRect(text, area, false);
    if (Side() == taLeftJustify) area.Right = area.Left + taken.Width();
    if (Side() == taRightJustify) area.Left = area.Right - taken.Width();
    if (v_alignment_ == vaTop) area.Bottom = area.Top + taken.Height();
    if (v_alignment_ == vaBottom) area.Top = area.Bottom - taken.Height();
  }
  const TColor color = canvas.Font.Color();
  TPass pass{*this, canvas, text, CalcRect(text, area, false), color, owner_.Enabled()};
  // Must come first: it moves the rectangle that the others use, and they paint over its layers.
  DrawExtrusion(pass);
  DrawShadow(pass);
  if (style_ == fclsOutline)
    DrawOutline(pass);
  else if (style_ == fclsDefault && pass.Enabled)
    pass.Write({}, color);
  else
    DrawEmbossed(pass, style_ == fclsRaised);
  canvas.Font.SetColor(color);
}

void TfcText::DrawHighlighted(TCanvas& canvas, const std::string& text, const TRect& area) const {
  const TPass pass{*this, canvas, text, CalcRect(text, area, false), canvas.Font.Color(), true};
  pass.Write(TPoint{} - fcOrientationSteps[extrude_.Orientation()], highlight_);
  pass.Write({}, pass.Color);
}

// The text itself goes where the last and nearest copy stands.
void TfcText::DrawExtrusion(TPass& pass) const {
  if (!extrude_.Enabled()) return;
  const TPoint step = fcOrientationSteps[extrude_.Orientation()];
  const int depth = extrude_.Depth(), half = depth / 2;
  // Where a step is -1 the layers start further on: with a depth of 10 they begin 10 to the right
  // and end at the place where the rectangle was.
  pass.Rect = pass.Rect.Moved((std::abs(step.X) - step.X) * half, (std::abs(step.Y) - step.Y) * half);
  const std::uint32_t far = ColorToRGB(extrude_.FarColor()), near = ColorToRGB(extrude_.NearColor());
  for (int layer = 1; layer <= depth; ++layer) {
    const auto channel = [&](int shift) {
      const int from = far >> shift & 255, to = near >> shift & 255;
      // Striped: every second layer is cut to a quarter. From 100 to 200 in 10 layers, the first
      // is 110 and the second 220 / 4 = 55; & 255 keeps the growing product within a byte.
      if (extrude_.Striated()) return ((to - from) / depth + from) * layer / (layer % 2 ? 1 : 4) & 255;
      // An even run that reaches the near colour in the last layer: from 0 to 255 in 10 layers,
      // the fifth is 127 and the tenth 255.
      return fcRoundDown((to - from) / (static_cast<double>(depth) / layer) + from);
    };
    pass.Rect = pass.Rect.Moved(step);
    pass.Write({}, RGB(channel(0), channel(8), channel(16)));
  }
}

void TfcText::DrawShadow(TPass& pass) const {
  if (!shadow_.Enabled()) return;
  pass.Write({shadow_.XOffset(), shadow_.YOffset()}, pass.Enabled ? shadow_.Color() : disabled_.ShadeColor());
}

void TfcText::DrawOutline(TPass& pass) const {
  for (TPoint step : fcOrientationSteps) pass.Write(step, pass.Enabled ? outline_ : disabled_.ShadeColor());
  pass.Write({}, pass.Enabled ? pass.Color : disabled_.HighlightColor());
}

void TfcText::DrawEmbossed(TPass& pass, bool raised) const {
  const TColor light = pass.Enabled ? highlight_ : disabled_.HighlightColor();
  const TColor dark = pass.Enabled ? shade_ : disabled_.ShadeColor();
  const TColor above = raised ? light : dark, below = raised ? dark : light;
  // Disabled text gets no copy above, just the one below and the text in the shade colour; clNone
  // leaves a copy out.
  if (pass.Enabled && above != clNone) pass.Write({-1, -1}, above);
  if (below != clNone) pass.Write({1, 1}, below);
  pass.Write({}, pass.Enabled ? pass.Color : disabled_.ShadeColor());
}

// Moves to the next line, which a rotation puts to the side.
void TfcText::Advance(TRect& rect, int distance) const {
  // A distance of 20 goes down by 20 at 0 degrees and to the right by 20 at 90.
  const double angle = rotation_ * std::acos(-1) / 180;
  rect = rect.Moved(fcRoundDown(std::sin(angle) * distance), fcRoundDown(std::cos(angle) * distance));
}

void TfcText::DrawTextAt(TCanvas& canvas, const std::string& text, TRect rect) const {
  if (word_wrap_ && options_.Has(toFullJustify)) return DrawJustified(canvas, text, rect);
  for (std::string_view line : fcTextLines(text)) {
    if (Turned()) canvas.Rotate(rect.TopLeft(), rotation_);
    const int height = DrawText(canvas, line, rect, Flags());
    // Each line turns about its own corner, so the turn is taken back before the next corner is
    // worked out.
    if (Turned()) canvas.Rotate({}, 0);
    Advance(rect, height + line_spacing_);
  }
}

// All lines are as wide as the rectangle, but for the last of a paragraph. A word that is wider leaves an empty line.
void TfcText::DrawJustified(TCanvas& canvas, const std::string& text, TRect rect) const {
  // The limit spares the work on lines far below the rectangle: 100 high with lines of 16 allows 6
  // + 3 = 9 for each paragraph.
  const int line_height = canvas.TextHeight(), most = rect.Height() / line_height + 3;
  const bool blank_lines = text.find("\n\n") != std::string::npos;
  const std::string marked = ReplaceText(text, blank_lines ? "\n\n" : "\r\n", std::string(1, '\0'));
  for (const std::string_view paragraph : Split(marked, '\0')) {
    int at = 1;
    bool last = false;
    for (int lines = 0; lines < most && !last; ++lines) {
      std::string line, token = fcGetToken(paragraph, at, {}, " \t");
      if (token.empty()) {
        Advance(rect, line_height);
        break;
      }
      // Where the next line resumes. It follows only the tokens that were taken, so one that did
      // not fit is read again; a first word too wide for the line is already behind it and is
      // passed over.
      int behind_line = at;
      while (!last && canvas.TextWidth(line) + canvas.TextWidth(token) < rect.Width()) {
        line += token.size() == 1 && token != " " ? token + " " : token;  // the blank that it has swallowed
        behind_line = at;
        token = fcGetToken(paragraph, at, {}, " \t");
        last = token.empty();
      }
      at = behind_line;
      line = Trim(line);
      // The last line stays as it is, and a single word has no blank to widen; otherwise a line of
      // 170 in 200 hands 30 to its blanks.
      const bool spread = !last && line.find(' ') != std::string::npos;
      if (Turned()) canvas.Rotate(rect.TopLeft(), rotation_);
      canvas.TextOut(rect.Left, rect.Top, line, spread ? rect.Width() - canvas.TextWidth(line) : 0);
      if (Turned()) canvas.Rotate({}, 0);
      Advance(rect, line_height);
    }
    // Line spacing is added after a paragraph, not between its lines.
    if (last) Advance(rect, line_spacing_);
  }
}
