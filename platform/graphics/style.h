#pragma once

#include "platform/core/set.h"
#include "platform/graphics/canvas.h"

// The style painter: every frame, tick, arrow and focus line that a control shows is drawn here, so that one
// file holds the program's look.

enum TEdge { edNone, edSunkenOuter, edRaisedInner, edSunken, edRaised, edEtched, edBump };
enum TSide { siLeft, siTop, siRight, siBottom };
using TSides = TSet<TSide>;
constexpr TSides AllSides{siLeft, siTop, siRight, siBottom};

enum TLook { lkHot, lkPressed, lkFocused, lkDisabled, lkChecked, lkMixed, lkDefault };
using TLooks = TSet<TLook>;

enum TArrow { arUp, arDown, arLeft, arRight };

// Answers what is left inside. `flat` draws one line instead of light and shadow.
TRect DrawEdge(TCanvas& canvas, TRect rect, TEdge edge, TSides sides = AllSides, bool flat = false);

// The frame of everything one writes in: a thin line, dark under the mouse, green and double with the focus.
void DrawFieldFrame(TCanvas& canvas, const TRect& rect, TLooks looks);
TColor FieldColor(TColor color, TLooks looks);  // behind the text: `color`, or the window's while it is disabled

// A chosen row of a list, a grid or a tree, a combo's chosen text included. Without the focus the row stays marked, and
// its text keeps the colour that it has in other rows.
struct TRowColors {
  TColor Back, Text;
};
TRowColors RowColors(bool focused = true, TColor plain_text = clWindowText);

void DrawPushButton(TCanvas& canvas, const TRect& rect, TLooks looks);   // without caption
TColor ButtonTextColor(TLooks looks);                                    // of the caption
void DrawSpeedButton(TCanvas& canvas, const TRect& rect, TLooks looks);  // white under the mouse, gold when down
void DrawComboButton(TCanvas& canvas, const TRect& rect, TLooks looks);  // with its arrow and the line at its left
void DrawEllipsisButton(TCanvas& canvas, const TRect& rect, TLooks looks);
void DrawSpinButton(TCanvas& canvas, const TRect& rect, TArrow arrow, TLooks looks);  // one half; arUp or arDown
void DrawCheckBox(TCanvas& canvas, int x, int y, TLooks looks);                       // 13 x 13
void DrawRadioButton(TCanvas& canvas, int x, int y, TLooks looks);                    // 13 x 13
void DrawArrow(TCanvas& canvas, const TRect& rect, TArrow arrow, TColor color, int size = 4);  // `size` rows
enum TCaptionSign { snMinimize, snMaximize, snRestore, snClose, snHelp };
void DrawCaptionButton(TCanvas& canvas, const TRect& rect, TCaptionSign sign, TLooks looks);  // for inner windows
void DrawFocusRect(TCanvas& canvas, const TRect& rect, TColor color = clBtnText);             // dotted
void DrawTab(TCanvas& canvas, const TRect& rect, TLooks looks);  // lkChecked: open, joined to the page below
void DrawScrollBar(TCanvas& canvas, const TRect& rect, bool vertical, TRect thumb, TLooks looks);
