/*
 * Checks how a control recognises the grid it sits in, and how colours come apart into text and
 * numbers. A small control notes at each painting whether it is being copied for a grid, so that
 * answer is taken while PaintCopy runs.
 */
#include "controls/graphic/base/common.h"

#include <gtest/gtest.h>

#include "controls/grid/data_grid.h"
#include "platform/ui/testing.h"

namespace {

struct TCell : TCustomControl {
  using TCustomControl::TCustomControl;
  void Paint(TCanvas&) override { seen += fcIsGridPaintCopy(*this) ? "grid " : "plain "; }
  std::string seen;
};

TEST(GraphicCommon, KnowsItsHost) {
  const TOwned<TForm> form(new TForm(nullptr));
  auto* grid = new TwwDBGrid(form.get());
  auto* cell = new TCell(form.get());
  TBitmap paper(8, 8);
  EXPECT_FALSE(fcIsInGrid(*cell));
  cell->SetParent(form.get());
  cell->PaintCopy(*paper.Canvas(), {0, 0, 8, 8});
  EXPECT_EQ(fcGetDBGridOptions(*cell), 0);
  cell->SetParent(grid);
  cell->PaintCopy(*paper.Canvas(), {0, 0, 8, 8});
  EXPECT_EQ(cell->seen, "plain grid ");
  // The answer holds only while the copy is painted.
  EXPECT_FALSE(fcIsGridPaintCopy(*cell));
  // 0x105 has the bits 0, 2 and 8; only the first eight options count, which leaves 5.
  fcSetOrdProp(*grid, "Options", 0x105);
  EXPECT_EQ(fcGetDBGridOptions(*cell), 5);
  // The cell has no such property: the write is ignored and the read gives 0.
  fcSetOrdProp(*cell, "Options", 1);
  EXPECT_EQ(fcGetOrdProp(*cell, "Options"), 0);
  EXPECT_TRUE(fcIsClass(TwwDBGrid::Class(), "tcustomgrid"));
  EXPECT_FALSE(fcIsClass(TCustomGrid::Class(), "TwwDBGrid"));
}

TEST(GraphicCommon, TakesColoursApart) {
  EXPECT_EQ(fcColorToRGBText(clRed), "RGB: 255, 0, 0");
  EXPECT_EQ(fcBytesToHex(10, 0, 255), "0a00ff");
  EXPECT_EQ(fcMaxColorComponent(RGB(1, 9, 3)), 9);
  EXPECT_EQ(fcColorToImageListColor(clNone), 0xFFFFFFFF);
  EXPECT_EQ(fcColorToImageListColor(clDefault), 0xFF000000);
  EXPECT_EQ(fcColorToImageListColor(clWindow), ColorToRGB(clWindow));
}

}  // namespace
