#include "controls/grid/paint_options.h"

#include "platform/core/published.h"

PUBLISHED(TwwGridPaintOptions) {
  PROPERTY(AlternatingRowRegions, 7);
  PROPERTY(FastRecordScrolling, true);
  PROPERTY(AlternatingRowColor, clNone);
  PROPERTY(ActiveRecordColor, clNone);
}
