/*
 * Turns three dragged markers on a drawn scale into paragraph indents, and the indents back into
 * marker places. An icon follows the mouse within its limits and raises OnEndDrag on release;
 * MarkerDragged then snaps the places, writes twips to the edit, and lets UpdateMarkers place the
 * markers from what the edit now holds. Both directions measure from the limits that Resize sets,
 * so Resize sets them before it calls UpdateMarkers.
 */
#include "controls/richedit/ruler.h"

#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/text.h"

PUBLISHED(TwwTrackIcon) {
  PROPERTY(BitmapName, "");
  PROPERTY(MinValue, 0);
  PROPERTY(MaxValue, 0);
  EVENT(OnEndDrag);
}

PUBLISHED(TwwRulerPanel) { PROPERTY(ParentFont, false); }

// --- TwwTrackIcon ------------------------------------------------------------------------------------------

TwwTrackIcon::TwwTrackIcon(TComponent* owner) : TGraphicControl(owner) { SetControlStyle({csCaptureMouse}); }

void TwwTrackIcon::SetBitmapName(const std::string& name) {
  if (!FindPicture(name, bitmap_)) throw EResNotFound("Resource " + name + " not found");
  name_ = name;
  bitmap_.SetTransparentColor(clDefault);
  SetBounds(Left(), Top(), bitmap_.Width(), bitmap_.Height());
  Invalidate();
}

void TwwTrackIcon::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) pressed_at_ = {x, y}, moved_ = false;
  inherited::MouseDown(button, shift, x, y);
}

void TwwTrackIcon::MouseMove(TShiftState shift, int x, int y) {
  // x and y count from the icon, which moves along: pressed at 3 and now at 10, it goes 7 to the
  // right, and the mouse is at 3 again. Hence moved_, which keeps the drag going when the mouse is
  // back at pressed_at_.
  if (Capture() == this && (moved_ || TPoint{x, y} != pressed_at_)) {
    moved_ = true;
    int left = Left() + x - pressed_at_.X;
    if (min_) left = std::max(left, min_);
    if (max_) left = std::min(left, max_);
    SetLeft(left);
  }
  inherited::MouseMove(shift, x, y);
}

void TwwTrackIcon::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (button == mbLeft && std::exchange(moved_, false)) OnEndDrag(this);
}

// --- TwwRulerPanel -----------------------------------------------------------------------------------------

TwwRulerPanel::TwwRulerPanel(TComponent* owner)
    : TPanel(owner),
      LeftMarker(CreateMarker("wwRulerUp")),
      RightMarker(CreateMarker("wwRulerUp")),
      FirstLineMarker(CreateMarker("wwRulerDown")) {
  Font().AssignNamed("tiny");
  SetColor(clBtnFace);
  SetBounds(0, 0, 600, 25);
}

TwwTrackIcon& TwwRulerPanel::CreateMarker(const std::string& bitmap) {
  auto& marker = *new TwwTrackIcon(this);
  marker.SetBitmapName(bitmap);
  marker.SetParent(this);
  marker.OnEndDrag = {this, &TwwRulerPanel::MarkerDragged};
  return marker;
}

void TwwRulerPanel::Resize() {
  const TRect scale = ScaleRect();
  for (TwwTrackIcon* marker : {&LeftMarker, &RightMarker, &FirstLineMarker}) {
    // The limits put the marker's middle on the ends of the scale: 9 wide on a scale from 6 to
    // 594, Left runs from 2 to 590.
    marker->SetMinValue(scale.Left - marker->Width() / 2);
    marker->SetMaxValue(scale.Right - marker->Width() / 2);
    marker->SetTop(marker == &FirstLineMarker ? scale.Top - 2 : scale.Bottom + 4 - marker->Height());
  }
  UpdateMarkers();
  inherited::Resize();
}

void TwwRulerPanel::FitToPrinterPage(TwwCustomRichEdit& edit) {
  // The 12 are the 6 pixels that ScaleRect leaves free on either side.
  SetWidth(static_cast<int>(TMetrics::PixelsPerInch * edit.PageTextInches() + 0.5) + 12);
}

void TwwRulerPanel::UpdateMarkers() {
  if (!RichEdit) return;
  int offset = 0, right = 0, start = 0;
  RichEdit->GetParagraphIndents(offset, right, start);
  // offset counts from the first line: with start 300 and offset 150 this marker stands for 450
  // twips.
  LeftMarker.SetLeft(LeftMarker.MinValue() + (start + offset) / TwipsPerPixel);
  FirstLineMarker.SetLeft(FirstLineMarker.MinValue() + start / TwipsPerPixel);
  RightMarker.SetLeft(RightMarker.MaxValue() - right / TwipsPerPixel);
}

int TwwRulerPanel::Snapped(const TwwTrackIcon& marker) const {
  if (marker.Left() >= marker.MaxValue()) return marker.MaxValue();  // the scale need not end on a tick
  // With 96 pixels and 8 steps to a unit, a middle at 130 gives 1354 thousandths, cut to 1250, and
  // so 1.25 * 96 + 1 = 121.
  const int thousandths = static_cast<int>((marker.Left() + marker.Width() / 2) / PixelsPerUnit() * 1000);
  const double units = (thousandths - thousandths % (1000 / Steps())) / 1000.0;
  return std::min(static_cast<int>(PixelsPerUnit() * units + 1), marker.MaxValue());
}

void TwwRulerPanel::MarkerDragged(TObject* marker) {
  // Snapped needs the edit for its units. In a read-only edit the markers go back to the indents
  // in force.
  if (!RichEdit || RichEdit->GetReadOnly()) return UpdateMarkers();
  TBusy busy(this);
  const int left = Snapped(LeftMarker), right = Snapped(RightMarker), first = Snapped(FirstLineMarker);
  int offset = 0, right_indent = 0, start = 0;
  RichEdit->GetParagraphIndents(offset, right_indent, start);
  if (marker == &RightMarker) {
    // With left at 100, first at 60 and right dropped at 120, the place is 148, unless the scale
    // ends before.
    const int place = std::min(std::max(right, std::max(left, first) + LeastText), RightMarker.MaxValue());
    const int indent = (RightMarker.MaxValue() - place) * TwipsPerPixel;
    // A selection may hold paragraphs with other indents, so it is written even if the value read
    // is the same.
    if (indent != right_indent || RichEdit->HasSelection())
      RichEdit->SetParagraphFormat({rpoRightIndent}, "", false, 0, indent);
  } else {
    // The marker that was not dragged stays where it is, to the twip.
    const auto twips = [&](int place) {
      return std::max(std::min(place, right - LeastText) - LeftMarker.MinValue(), 0) * TwipsPerPixel;
    };
    const int first_line = marker == &FirstLineMarker ? twips(first) : start;
    const int other_lines = marker == &LeftMarker ? twips(left) : start + offset;
    // The offset makes up for a moved first line: from start 300 and offset 150, dragging it to 0
    // gives offset 450, and the other lines stay at 450.
    RichEdit->SetParagraphFormat({rpoStartIndent, rpoOffset}, "", false, other_lines - first_line, 0, first_line);
  }
  UpdateMarkers();
}

void TwwRulerPanel::Paint(TCanvas& canvas) {
  inherited::Paint(canvas);
  const TRect scale = ScaleRect();
  canvas.FillRect(scale, clWindow);
  canvas.FrameRect(scale.Shrunk(-1), clBtnShadow);
  if (!RichEdit) return;
  const int steps = Steps();
  for (int tick = 1;; ++tick) {
    // Worked out from the tick number each time, so that rounding does not add up.
    const int x = scale.Left + static_cast<int>(tick * PixelsPerUnit() / steps);
    if (x >= scale.Right) return;
    if (tick % steps == 0) {
      const std::string number = IntToStr(tick / steps);
      const int half = canvas.TextWidth(number) / 2 + 1;
      if (x + half <= scale.Right)
        DrawText(canvas, number, {x - half, scale.Top, x + half + 1, scale.Bottom},
                 {tfSingleLine, tfCenter, tfVCenter});
    } else {
      const bool middle = tick % steps == steps / 2;
      canvas.FillRect({x, scale.Top + (middle ? 7 : 8), x + 1, scale.Bottom - (middle ? 5 : 7)}, clWindowFrame);
    }
  }
}
