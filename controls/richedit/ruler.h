#pragma once

#include "controls/richedit/custom_rich_edit.h"
#include "platform/widgets/panels.h"

// A small picture that is dragged to the left and right.
class TwwTrackIcon : public TGraphicControl {
  CLASS_OF(TwwTrackIcon, TGraphicControl)
 public:
  explicit TwwTrackIcon(TComponent* owner);

  const std::string& BitmapName() const { return name_; }
  void SetBitmapName(const std::string& name);  // a picture of the program, and its size; raises EResNotFound
  int MinValue() const { return min_; }         // of Left; 0: none
  void SetMinValue(int left) { min_ = left; }
  int MaxValue() const { return max_; }
  void SetMaxValue(int left) { max_ = left; }

  TNotifyEvent OnEndDrag;  // when it has moved

 protected:
  void Paint(TCanvas& canvas) override { canvas.Draw(0, 0, bitmap_); }
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  std::string name_;
  TBitmap bitmap_;
  TPoint pressed_at_;
  int min_ = 0, max_ = 0;
  bool moved_ = false;
};

// The scale above a rich edit, in its units, with markers for the indents of its selected paragraphs.
class TwwRulerPanel : public TPanel {
  CLASS_OF(TwwRulerPanel, TPanel)
 public:
  explicit TwwRulerPanel(TComponent* owner);

  static constexpr int LeastText = 48;  // pixels between the indents

  TRef<TwwCustomRichEdit> RichEdit;
  TwwTrackIcon &LeftMarker, &RightMarker, &FirstLineMarker;

  TRect ScaleRect() const { return {6, 4, Width() - 6, Height() - 4}; }
  void FitToPrinterPage(TwwCustomRichEdit& edit);
  void UpdateMarkers();

  // Snaps the marker to the nearest tick at its left, keeps room for the text, and indents.
  void MarkerDragged(TObject* marker);

 protected:
  void Paint(TCanvas& canvas) override;
  void Resize() override;

 private:
  TwwTrackIcon& CreateMarker(const std::string& bitmap);
  double PixelsPerUnit() const { return TMetrics::PixelsPerInch / RichEdit->UnitsPerInch(); }
  int Steps() const { return RichEdit->MeasurementUnits() == muCentimeters ? 4 : 8; }  // to a unit
  int Snapped(const TwwTrackIcon& marker) const;
};
