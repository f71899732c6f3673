/*
 * Paints the text of cells and buttons with three dots, and answers questions about layout and
 * keys. DrawAlignedText turns its options into text flags and asks IsOneLineTall whether wrapping
 * has room. DrawEllipsisButton places the dots itself where the frame or the fill is left out.
 * PostKeyWithModifier leaves its work to a posted call, which runs later.
 */
#include "controls/services/painting_routines.h"

#include "platform/data/field.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

void DrawAlignedText(TCanvas& canvas, const TRect& rect, int left_margin, int top_margin, std::string_view text,
                     TAlignment alignment, TCellTextOptions options) {
  if (!options.Has(ctTransparent)) canvas.FillRect(rect, canvas.Brush.Color);

  TRect inside = {rect.Left, rect.Top + top_margin, rect.Right, rect.Bottom - 1};
  TTextFlags flags{tfExpandTabs};
  if (alignment != taCenter) inside.Left += left_margin;
  if (alignment == taRightJustify) {
    inside.Right -= 2;
    flags += {tfRight};
  }
  if (alignment == taCenter) {
    inside.Left += left_margin > 3 ? 2 : 0;
    flags += {tfCenter};
  }
  if (!options.Has(ctHotkey)) flags += {tfNoPrefix};
  if (options.Has(ctSingleLine)) flags += {tfSingleLine, tfVCenter};
  // An ellipsis wins over word wrap when both are set. The height is tested after the margins are
  // taken off.
  if (options.Has(ctEllipsis))
    flags += {tfEndEllipsis};
  else if (options.Has(ctWordWrap) && !IsOneLineTall(canvas.Font, inside))
    flags += {tfWordBreak};
  DrawText(canvas, text, inside, flags);
}

bool IsOneLineTall(const TFont& font, const TRect& rect) {
  // With a font height of 13 and a border of 1 the sum is 18: a rectangle 18 high has one line,
  // one 19 high may wrap.
  return FontMetrics(font).Height + 2 * TMetrics::Border + 3 >= rect.Height();
}

void DrawEllipsisButton(TCanvas& canvas, const TRect& rect, TButtonState state, bool no_frame, bool no_fill) {
  const bool down = state == bsDown;
  if (!no_frame && !no_fill) {
    const TLooks looks = down ? TLooks{lkPressed} : state == bsDisabled ? TLooks{lkDisabled} : TLooks{};
    return DrawEllipsisButton(canvas, rect, looks);
  }
  if (!no_frame) DrawEdge(canvas, rect, edRaised, AllSides, down);
  // A width of 17 gives dots of 2 pixels, at 3, 7 and 11 from the left. Below a width of 7 the
  // division gives 0, hence the least size of 1. A pressed button adds 1 to x and y.
  const int size = std::max((rect.Width() + 1) / 8, 1);
  const int x = rect.Left + rect.Width() / 2 - 1 + down, y = rect.Top + (rect.Height() + 1) / 2 - 1 + down;
  for (const int dot : {x - 2 * size, x, x + 2 * size}) canvas.FillRect(TRect::Of(dot, y, size, size), clBtnText);
}

bool HasChildOutsideClientRect(const TWinControl& control) {
  const TRect client = control.ClientRect();
  return std::any_of(control.Controls().begin(), control.Controls().end(), [&](const TControl* child) {
    return dynamic_cast<const TWinControl*>(child) && child->Showing() &&
           !client.Contains({child->Left(), child->Top()});
  });
}

bool DBUseRightToLeftAlignment(const TControl& control, const TField* field) {
  // A null field passes both casts as null, so the control's own mode decides.
  const bool digits = dynamic_cast<const TNumericField*>(field) || dynamic_cast<const TDateTimeField*>(field);
  return control.BiDiMode() == bdRightToLeft && !digits;
}

bool IsTextEditKey(int key) {
  // From 0x70 to 0x91 lie the function keys, Num Lock and Scroll Lock, which write nothing. The
  // range from '0' up to there takes in digits, letters and the numeric pad.
  constexpr int after_numeric_pad = 0x70, scroll_lock = 0x91;
  return key == VK_BACK || key == VK_SPACE || key == VK_DELETE || (key >= '0' && key < after_numeric_pad) ||
         key > scroll_lock;
}

void PostKeyWithModifier(TWinControl& control, int key, int modifier) {
  const TShiftState shift = modifier == VK_SHIFT     ? TShiftState{ssShift}
                            : modifier == VK_CONTROL ? TShiftState{ssCtrl}
                            : modifier == VK_MENU    ? TShiftState{ssAlt}
                                                     : TShiftState{};
  Post(&control, [target = TRef<TWinControl>(&control), key, shift] {
    for (const TMessage::TKind kind : {TMessage::KeyDown, TMessage::KeyUp}) {
      // The control may be destroyed before this runs, or by the handler of the key press, so it
      // is tested before each message.
      if (!target) return;
      TMessage message(kind);
      message.Key = key;
      message.Shift = shift;
      target->Perform(message);
    }
  });
}
