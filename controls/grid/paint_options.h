#pragma once

#include <memory>

#include "platform/core/component.h"
#include "platform/graphics/picture.h"
#include "platform/ui/control.h"

// Where a grid shows the colour of every second row.
enum TwwAlternatingRowRegion { arrFixedColumns, arrDataColumns, arrActiveDataColumn };
ENUM_NAMES(TwwAlternatingRowRegion, arrFixedColumns, arrDataColumns, arrActiveDataColumn)
using TwwAlternatingRowRegions = TSet<TwwAlternatingRowRegion>;

enum TwwBackgroundDrawStyle { bdsTile, bdsStretch, bdsTopLeft, bdsCenter };
ENUM_NAMES(TwwBackgroundDrawStyle, bdsTile, bdsStretch, bdsTopLeft, bdsCenter)

// Which parts of a grid show its picture, all but the first tinted with their own colour.
enum TwwBackgroundOption {
  coFillDataCells,
  coBlendFixedRow,
  coBlendFixedColumn,
  coBlendActiveRecord,
  coBlendAlternatingRow
};
ENUM_NAMES(TwwBackgroundOption, coFillDataCells, coBlendFixedRow, coBlendFixedColumn, coBlendActiveRecord,
           coBlendAlternatingRow)
using TwwBackgroundOptions = TSet<TwwBackgroundOption>;

// The colours of a grid's rows, and a picture behind them. Every change paints the grid again.
class TwwGridPaintOptions : public TPersistent {
  CLASS_OF(TwwGridPaintOptions, TPersistent)
 public:
  explicit TwwGridPaintOptions(TControl& grid) : grid_(grid) {}

  TwwAlternatingRowRegions AlternatingRowRegions() const { return regions_; }
  virtual void SetAlternatingRowRegions(TwwAlternatingRowRegions regions) { Change(regions_, regions); }

  // clNone: like the other rows.
  TColor AlternatingRowColor() const { return alternating_color_; }
  virtual void SetAlternatingRowColor(TColor color) { Rebuild(alternating_color_, color); }
  TColor ActiveRecordColor() const { return active_color_; }
  virtual void SetActiveRecordColor(TColor color) { Rebuild(active_color_, color); }

  TPicture& BackgroundBitmap() { return picture_; }
  void SetBackgroundBitmap(const TPicture& picture);  // a copy; changing the picture itself does not paint
  TwwBackgroundDrawStyle BackgroundDrawStyle() const { return style_; }
  virtual void SetBackgroundDrawStyle(TwwBackgroundDrawStyle style) { Rebuild(style_, style); }
  TwwBackgroundOptions BackgroundOptions() const { return options_; }
  virtual void SetBackgroundOptions(TwwBackgroundOptions options) { Rebuild(options_, options); }

  // Forms store it. Scrolling is fast either way: it paints what shows, and no more.
  bool FastRecordScrolling() const { return fast_scrolling_; }
  void SetFastRecordScrolling(bool value) { fast_scrolling_ = value; }

  // --- For the grid ----------------------------------------------------------------------------------------
  // Makes the pictures below when something has changed, the grid's size included. A cell copies the part at its own
  // place. Null: that part shows no picture.
  void BuildBlendImages(int title_height, TColor title_color);
  const TBitmap* BackgroundCopy() const { return background_.get(); }
  const TBitmap* AlternatingRowImage() const { return alternating_.get(); }
  const TBitmap* ActiveRecordImage() const { return active_.get(); }
  const TBitmap* FixedColumnImage() const { return fixed_column_.get(); }
  const TBitmap* TitleRowImage() const { return title_row_.get(); }
  virtual bool FillsDataCells() const { return background_ && options_.Has(coFillDataCells); }

 private:
  template <class T>
  void Change(T& member, T value) {
    if (member == value) return;
    member = value;
    grid_.Invalidate();
  }
  template <class T>
  void Rebuild(T& member, T value) {
    built_ = built_ && member == value;
    Change(member, value);
  }

  TControl& grid_;
  TPicture picture_;
  std::unique_ptr<TBitmap> background_, alternating_, active_, fixed_column_, title_row_;
  TSize size_;  // the grid's size when the pictures were made
  int title_height_ = 0;
  TColor title_color_ = clNone;
  TwwAlternatingRowRegions regions_{arrFixedColumns, arrDataColumns, arrActiveDataColumn};
  TwwBackgroundOptions options_;
  TwwBackgroundDrawStyle style_ = bdsTile;
  TColor alternating_color_ = clNone, active_color_ = clNone;
  bool fast_scrolling_ = true, built_ = false;
};
