#include "platform/graphics/style.h"

namespace {

const TColor Leather = StringToColor("leather"), DarkLeather = StringToColor("darkleather"),
             Pine = StringToColor("pine"), Gold = StringToColor("gold"), Parchment = StringToColor("parchment"),
             TanBrown = StringToColor("tan");

// What the look itself paints goes with its dark text. Where a visual style writes in another colour, the face is the
// system's as well.
TColor Look(TColor own, TColor system = clBtnFace) { return ColorToRGB(clBtnText) == DarkLeather ? own : system; }

// One line along the chosen sides; the corners belong to top and left first.
TRect DrawLines(TCanvas& canvas, TRect r, TSides sides, TColor top_left, TColor bottom_right) {
  if (sides.Has(siTop)) canvas.FillRect({r.Left, r.Top, r.Right, r.Top + 1}, top_left);
  if (sides.Has(siLeft)) canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom}, top_left);
  if (sides.Has(siRight)) canvas.FillRect({r.Right - 1, r.Top, r.Right, r.Bottom}, bottom_right);
  if (sides.Has(siBottom)) canvas.FillRect({r.Left, r.Bottom - 1, r.Right, r.Bottom}, bottom_right);
  return {r.Left + sides.Has(siLeft), r.Top + sides.Has(siTop), r.Right - sides.Has(siRight),
          r.Bottom - sides.Has(siBottom)};
}

void Box(TCanvas& canvas, const TRect& rect, TColor inside, TColor line) {
  canvas.FillRect(rect, inside);
  canvas.FrameRect(rect, line);
}

TColor BoxColor(TLooks looks) { return FieldColor(looks.Has(lkPressed) ? Look(Gold) : TColor{clWindow}, looks); }

TColor ArrowColor(TLooks looks) { return looks.Has(lkDisabled) ? clGrayText : clBtnText; }

// The face of the small buttons inside a field, with the line that parts them from the text.
void DrawFieldButton(TCanvas& canvas, const TRect& rect, TLooks looks) {
  canvas.FillRect(rect, Look(looks.Has(lkHot) || looks.Has(lkPressed) ? Gold : TColor{clScrollBar}));
  canvas.FillRect({rect.Left, rect.Top, rect.Left + 1, rect.Bottom}, clBtnShadow);
}

}  // namespace

TRect DrawEdge(TCanvas& canvas, TRect r, TEdge edge, TSides sides, bool flat) {
  if (edge == edNone) return r;
  if (flat) return DrawLines(canvas, r, sides, clWindowFrame, clWindowFrame);
  const TColor light = clBtnHighlight, shadow = clBtnShadow, dark = cl3DDkShadow;
  switch (edge) {
    case edSunkenOuter: return DrawLines(canvas, r, sides, shadow, light);
    case edRaisedInner: return DrawLines(canvas, r, sides, light, shadow);
    case edSunken: return DrawLines(canvas, DrawLines(canvas, r, sides, shadow, light), sides, dark, cl3DLight);
    case edRaised: return DrawLines(canvas, DrawLines(canvas, r, sides, cl3DLight, dark), sides, light, shadow);
    case edEtched: return DrawLines(canvas, DrawLines(canvas, r, sides, shadow, light), sides, light, shadow);
    default: return DrawLines(canvas, DrawLines(canvas, r, sides, light, shadow), sides, shadow, light);
  }
}

// --- Fields ------------------------------------------------------------------------------------------------

void DrawFieldFrame(TCanvas& canvas, const TRect& rect, TLooks looks) {
  if (looks.Has(lkDisabled))
    canvas.FrameRect(rect, clBtnShadow);
  else if (looks.Has(lkFocused))
    canvas.FrameRect(rect, clHighlight, 2);
  else
    canvas.FrameRect(rect, looks.Has(lkHot) ? Leather : TColor{clBtnShadow});
}

TColor FieldColor(TColor color, TLooks looks) { return looks.Has(lkDisabled) ? TColor{clBtnFace} : color; }

TRowColors RowColors(bool focused, TColor plain_text) {
  return focused ? TRowColors{clHighlight, clHighlightText} : TRowColors{clBtnFace, plain_text};
}

void DrawComboButton(TCanvas& canvas, const TRect& rect, TLooks looks) {
  DrawFieldButton(canvas, rect, looks);
  DrawArrow(canvas, {rect.Left + 1, rect.Top + 2, rect.Right, rect.Bottom}, arDown, ArrowColor(looks), 5);
}

void DrawEllipsisButton(TCanvas& canvas, const TRect& rect, TLooks looks) {
  DrawFieldButton(canvas, rect, looks);
  const int x = (rect.Left + 1 + rect.Right) / 2, y = (rect.Top + rect.Bottom) / 2;
  for (int dot : {-4, -1, 2}) canvas.FillRect(TRect::Of(x + dot, y, 2, 2), ArrowColor(looks));
}

void DrawSpinButton(TCanvas& canvas, const TRect& rect, TArrow arrow, TLooks looks) {
  DrawFieldButton(canvas, rect, looks);
  if (arrow == arDown) canvas.FillRect({rect.Left, rect.Top, rect.Right, rect.Top + 1}, clBtnShadow);
  const int lower = arrow == arUp ? 4 : 1;  // both arrows stand close to the line between them
  DrawArrow(canvas, {rect.Left + 1, rect.Top + lower, rect.Right, rect.Bottom}, arrow, ArrowColor(looks));
}

// --- Buttons -----------------------------------------------------------------------------------------------

void DrawPushButton(TCanvas& canvas, const TRect& rect, TLooks looks) {
  const bool disabled = looks.Has(lkDisabled);
  canvas.FillRect(rect, disabled               ? TColor{clBtnFace}
                        : looks.Has(lkPressed) ? Look(Gold, clBtnShadow)
                        : looks.Has(lkHot)     ? Look(clWhite)
                                               : Look(Parchment));
  canvas.FrameRect(rect, disabled ? TColor{clBtnShadow} : Leather, looks.Has(lkDefault) && !disabled ? 2 : 1);
  if (looks.Has(lkFocused)) DrawFocusRect(canvas, rect.Shrunk(4));
}

TColor ButtonTextColor(TLooks looks) {
  return looks.Has(lkDisabled)                       ? TColor{clGrayText}
         : looks.Has(lkHot) && !looks.Has(lkPressed) ? Look(Pine, clBtnText)
                                                     : TColor{clBtnText};
}

void DrawSpeedButton(TCanvas& canvas, const TRect& rect, TLooks looks) {
  if (looks.Has(lkDisabled)) return;
  if (looks.Has(lkPressed) || looks.Has(lkChecked))
    Box(canvas, rect, Look(Gold, clBtnShadow), clBtnShadow);
  else if (looks.Has(lkHot))
    Box(canvas, rect, Look(clWhite), clBtnShadow);
}

void DrawCheckBox(TCanvas& canvas, int x, int y, TLooks looks) {
  const bool disabled = looks.Has(lkDisabled);
  Box(canvas, TRect::Of(x, y, 13, 13), BoxColor(looks), disabled ? TColor{clBtnShadow} : Leather);
  const TColor color = disabled ? TColor{clGrayText} : Look(Pine, clWindowText);
  if (looks.Has(lkMixed)) return canvas.FillRect(TRect::Of(x + 3, y + 3, 7, 7), color);
  if (!looks.Has(lkChecked)) return;
  canvas.Pen.Style = psClear;
  canvas.Brush = {color};
  const TPoint tick[] = {{x + 2, y + 7}, {x + 4, y + 6},  {x + 5, y + 7},
                         {x + 9, y + 2}, {x + 11, y + 4}, {x + 6, y + 11}};
  canvas.Polygon(tick);
}

void DrawRadioButton(TCanvas& canvas, int x, int y, TLooks looks) {
  const bool disabled = looks.Has(lkDisabled);
  canvas.Pen = {disabled ? TColor{clBtnShadow} : Leather};
  canvas.Brush = {BoxColor(looks)};
  canvas.Ellipse(TRect::Of(x, y, 13, 13));
  if (!looks.Has(lkChecked)) return;
  canvas.Pen.Style = psClear;
  canvas.Brush = {disabled ? TColor{clGrayText} : Look(Pine, clWindowText)};
  canvas.Ellipse(TRect::Of(x + 3, y + 3, 7, 7));
}

// --- Small parts -------------------------------------------------------------------------------------------

void DrawArrow(TCanvas& canvas, const TRect& rect, TArrow arrow, TColor color, int size) {
  const bool upright = arrow == arUp || arrow == arDown;
  const int x = (rect.Left + rect.Right - 1) / 2 - (upright ? 0 : size / 2),
            y = (rect.Top + rect.Bottom - 1) / 2 - (upright ? size / 2 : 0);
  for (int i = 0; i < size; ++i) {  // rows or columns of 1, 3, 5 ... pixels, the point at one end
    const int half = arrow == arUp || arrow == arLeft ? i : size - 1 - i;
    canvas.FillRect(upright ? TRect::Of(x - half, y + i, 2 * half + 1, 1) : TRect::Of(x + i, y - half, 1, 2 * half + 1),
                    color);
  }
}

void DrawCaptionButton(TCanvas& canvas, const TRect& rect, TCaptionSign sign, TLooks looks) {
  DrawPushButton(canvas, rect, looks);
  const int x = (rect.Left + rect.Right) / 2, y = (rect.Top + rect.Bottom) / 2;
  const TColor color = ArrowColor(looks);
  switch (sign) {
    case snMinimize: return canvas.FillRect(TRect::Of(x - 3, y + 2, 6, 2), color);
    case snMaximize:
      canvas.FrameRect(TRect::Of(x - 4, y - 4, 8, 8), color);
      return canvas.FillRect(TRect::Of(x - 4, y - 4, 8, 2), color);
    case snRestore:
      canvas.FrameRect(TRect::Of(x - 2, y - 4, 6, 6), color);
      canvas.FillRect(TRect::Of(x - 4, y - 1, 6, 5), color);
      return canvas.FillRect(TRect::Of(x - 3, y + 1, 4, 2), clBtnHighlight);
    case snClose:
      for (int i = -3; i < 3; ++i) {
        canvas.FillRect(TRect::Of(x + i - 1, y + i, 2, 1), color);
        canvas.FillRect(TRect::Of(x + i - 1, y - 1 - i, 2, 1), color);
      }
      return;
    case snHelp:
      canvas.FillRect(TRect::Of(x - 2, y - 4, 4, 1), color);
      canvas.FillRect(TRect::Of(x + 1, y - 3, 2, 2), color);
      canvas.FillRect(TRect::Of(x - 1, y - 1, 2, 2), color);
      return canvas.FillRect(TRect::Of(x - 1, y + 2, 2, 2), color);
  }
}

// Every second pixel around, without a break at the corners.
void DrawFocusRect(TCanvas& canvas, const TRect& r, TColor color) {
  if (r.Empty()) return;
  canvas.Pen = {color, 1, psDot};
  auto odd = [](int distance) { return distance & 1; };
  const int right = odd(r.Width() - 1), bottom = odd(r.Height() - 1);
  canvas.Line(r.Left, r.Top, r.Right, r.Top);
  canvas.Line(r.Left, r.Top, r.Left, r.Bottom);
  canvas.Line(r.Left + bottom, r.Bottom - 1, r.Right, r.Bottom - 1);
  canvas.Line(r.Right - 1, r.Top + right, r.Right - 1, r.Bottom);
  canvas.Pen = {};
}

void DrawTab(TCanvas& canvas, const TRect& rect, TLooks looks) {
  const bool open = looks.Has(lkChecked);
  const TColor face = Look(open ? Parchment : TColor{clScrollBar});
  Box(canvas, rect, face, clBtnShadow);
  if (open) canvas.FillRect({rect.Left + 1, rect.Bottom - 1, rect.Right - 1, rect.Bottom}, face);
}

void DrawScrollBar(TCanvas& canvas, const TRect& rect, bool vertical, TRect thumb, TLooks looks) {
  canvas.FillRect(rect, clScrollBar);
  const int size = vertical ? rect.Width() : rect.Height();
  DrawArrow(canvas, TRect::Of(rect.Left, rect.Top, size, size), vertical ? arUp : arLeft, ArrowColor(looks));
  DrawArrow(canvas, TRect::Of(rect.Right - size, rect.Bottom - size, size, size), vertical ? arDown : arRight,
            ArrowColor(looks));
  if (thumb.Empty()) return;
  canvas.FillRect(vertical ? TRect{thumb.Left + 2, thumb.Top, thumb.Right - 2, thumb.Bottom}
                           : TRect{thumb.Left, thumb.Top + 2, thumb.Right, thumb.Bottom - 2},
                  TanBrown);
}
