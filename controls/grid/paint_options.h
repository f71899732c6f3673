#pragma once

#include "platform/core/component.h"
#include "platform/ui/control.h"

// Where a grid shows the colour of every second row.
enum TwwAlternatingRowRegion { arrFixedColumns, arrDataColumns, arrActiveDataColumn };
ENUM_NAMES(TwwAlternatingRowRegion, arrFixedColumns, arrDataColumns, arrActiveDataColumn)
using TwwAlternatingRowRegions = TSet<TwwAlternatingRowRegion>;

// The colours of a grid's rows. Every change paints the grid again.
class TwwGridPaintOptions : public TPersistent {
  CLASS_OF(TwwGridPaintOptions, TPersistent)
 public:
  explicit TwwGridPaintOptions(TControl& grid) : grid_(grid) {}

  TwwAlternatingRowRegions AlternatingRowRegions() const { return regions_; }
  virtual void SetAlternatingRowRegions(TwwAlternatingRowRegions regions) { Change(regions_, regions); }

  // clNone: like the other rows.
  TColor AlternatingRowColor() const { return alternating_color_; }
  virtual void SetAlternatingRowColor(TColor color) { Change(alternating_color_, color); }
  TColor ActiveRecordColor() const { return active_color_; }
  virtual void SetActiveRecordColor(TColor color) { Change(active_color_, color); }

  // Scrolling moves what is painted and paints only the new rows.
  bool FastRecordScrolling() const { return fast_scrolling_; }
  void SetFastRecordScrolling(bool value) { fast_scrolling_ = value; }

 private:
  template <class T>
  void Change(T& member, T value) {
    if (member == value) return;
    member = value;
    grid_.Invalidate();
  }

  TControl& grid_;
  TwwAlternatingRowRegions regions_{arrFixedColumns, arrDataColumns, arrActiveDataColumn};
  TColor alternating_color_ = clNone, active_color_ = clNone;
  bool fast_scrolling_ = true;
};
