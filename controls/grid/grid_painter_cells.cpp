// One cell: title, indicator or field.
#include "controls/grid/grid_painter.h"
#include "controls/grid/pressed_title.h"
#include "controls/services/field_texts.h"
#include "controls/services/intl.h"
#include "controls/services/lookup_fields.h"
#include "controls/services/painting_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"

namespace {

// Draws a single cell, from its background to its contents. DrawCell turns grid coordinates into
// data coordinates, where a negative row means a title and a negative column the indicator, and
// sends the cell to DrawTitle, DrawIndicator or, through the grid, DrawDataCell. A data cell first
// settles its colours, then gets its background, lines and contents, and the column's control kind
// decides whether that is text, a check box, a picture or a control. Handlers are called between
// these steps, so each method checks its TUndisturbed guard before it goes on with what may have
// changed.
const TColor LinkColor = StringToColor("pine"), HotLinkColor = StringToColor("leather");

// Side of the square that a check box takes; the cross is measured from it too.
constexpr int TickSize = 13;

// Names must match exactly; an unknown or empty one gives a plain copy.
TCopyMode CopyModeOf(std::string_view name) {
  constexpr std::pair<std::string_view, TCopyMode> modes[] = {
      {"Source Paint", cmSrcPaint}, {"Source And", cmSrcAnd},          {"Source Invert", cmSrcInvert},
      {"Source Erase", cmSrcErase}, {"Not Source Copy", cmNotSrcCopy}, {"Not Source Erase", cmNotSrcErase},
      {"Merge Paint", cmMergePaint}};
  for (const auto& [known, mode] : modes)
    if (known == name) return mode;
  return cmSrcCopy;
}

// What the field has, or what the record that it looks up has.
std::string PictureBytes(const TField& field) {
  // A lookup that finds nothing falls back on the field's own value.
  const TVariant found = IsCalculatedOrLookupField(field) ? FindLookupFieldValue(field) : TVariant();
  return found.IsNull() ? field.AsString() : found.AsString();
}

// A picture as a BLOB holds it: the file, or 8 bytes of a header before it. Anything else is no picture.
TBitmap LoadPicture(const TField& field) {
  TBitmap bitmap;
  try {
    const std::string bytes = PictureBytes(field);
    // Two bytes, the lower one first. The casts matter where char is signed: a byte of 0xFF would
    // otherwise become -1 and spoil the sum.
    const auto word = [&](std::size_t at) {
      return static_cast<unsigned char>(bytes[at]) | static_cast<unsigned char>(bytes[at + 1]) << 8;
    };
    // The size is tested first, so that word never reads past the end. The last four bytes of the
    // header must give the length of what follows: of 108 bytes, 8 are a header only if that
    // number is 100.
    const bool header = bytes.size() >= 8 && word(0) == 1 && word(2) == 256 &&
                        static_cast<std::size_t>(word(4) | word(6) << 16) == bytes.size() - 8;
    // Both choices are views into bytes, which lives until the end of this block.
    bitmap.AssignDescribed(header ? std::string_view(bytes).substr(8) : bytes);
  } catch (const std::exception&) {
    // The empty bitmap makes DrawBitmapCell leave the cell with its background alone.
    return {};
  }
  return bitmap;
}

}  // namespace

// With an indicator and a title row, grid cell (0, 0) becomes (-1, -1) and (3, 2) becomes data
// column 2, row 1.
void TwwCustomDBGrid::TPainter::DrawCell(TCanvas& canvas, int col, int row, const TRect& rect, TGridDrawState state) {
  TwwCustomDrawGridCellInfo cell{rect, grid_.Fields(col - grid_.IndicatorOffset()), state,
                                 col - grid_.IndicatorOffset(), row - grid_.TitleOffset()};
  // Taken before the first handler, as everything after it relies on the column and row numbers
  // worked out above.
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  const bool fixed = state.Has(gdFixed);
  canvas.Font = cell.DataRow < 0 ? grid_.TitleFont() : grid_.Font();
  if (!grid_.Enabled()) canvas.Font.SetColor(clGrayText);
  // A data column that is fixed also starts with the title's colour, not its own.
  canvas.Brush = {fixed ? grid_.TitleColor() : grid_.GetColumnColor(cell.DataCol)};

  // A run of equal values in the group's column shows the first one only; a line parts it from the next.
  bool group_ends = false;
  // A group field that the dataset does not have turns grouping off, instead of failing in
  // FieldByName.
  if (!grid_.GroupFieldName().empty() && cell.DataRow >= 0 &&
      grid_.link_.DataSet()->FindField(grid_.GroupFieldName())) {
    const std::string value = grid_.link_.DataSet()->FieldByName(grid_.GroupFieldName()).AsString();
    std::string other;
    // This holds for every column of the row, so the line runs across the grid. The last record
    // has no next value and gets no group line.
    group_ends = grid_.GetNextRecordValue(grid_.GroupFieldName(), other) && other != value;
    if (cell.Field && SameText(cell.Field->FieldName(), grid_.GroupFieldName())) {
      // For the values A, A, B the first A loses its bottom line, the second is left blank without
      // its upper highlight, and B is shown again.
      if (grid_.GetNextRecordValue(grid_.GroupFieldName(), other) && other == value) cell.DrawBottomLine = false;
      if (grid_.GetPriorRecordValue(grid_.GroupFieldName(), other) && other == value)
        cell.DrawContents = cell.DrawTopHighlight = false;
    }
  }
  // Comes after grouping, so the handler sees the flags as grouping has left them.
  grid_.OnBeforeDrawCell(&grid_, cell);
  if (!still) return;

  if (cell.DataRow < 0) {
    DrawTitle(canvas, cell);
  } else if (cell.DataCol < 0) {
    if (cell.DrawBackground) FillFixed(canvas, OuterRect(rect), cell.DataRow, grid_.TitleColor());
    DrawRaisedCell(canvas, rect, false);
    if (cell.DrawContents) DrawIndicator(canvas, cell);
  } else {
    grid_.DrawDataCell(canvas, cell);
    // Drawn after the cell, whose background would cover it. With row lines it lies on the line
    // below the cell, otherwise on the cell's own last row of pixels.
    if (group_ends && !grid_.HideAllLines())
      canvas.FillRect({rect.Left, rect.Bottom - !grid_.HasFixedRowLines(), OuterRect(rect).Right,
                       rect.Bottom + grid_.HasFixedRowLines()},
                      grid_.LineColors().ShadowColor());
  }
  if (still) grid_.OnAfterDrawCell(&grid_, cell);
}

// --- Titles ------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::TPainter::DrawTitle(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell) {
  // The corner above the indicator has a background and edges but no text.
  if (cell.DataCol < 0) {
    if (cell.DrawBackground) FillFixed(canvas, OuterRect(cell.Rect), -1, grid_.TitleColor());
    return DrawRaisedCell(canvas, cell.Rect, false);
  }
  const std::string group = grid_.GroupOf(cell.DataCol);
  // Without a group the title has the whole cell; with one, the group takes the upper half and the
  // column's own title the lower.
  if (group.empty()) return DrawTitlePart(canvas, cell, cell.Rect, group);
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  const int middle = cell.Rect.Top + cell.Rect.Height() / 2;
  {
    // The share includes the line after the column, so the common title runs on over it into the
    // next column.
    const TRect own{cell.Rect.Left, cell.Rect.Top, OuterRect(cell.Rect).Right, middle},
        band = grid_.GetGroupHeaderRect(cell.DataCol);
    TCanvas part(canvas, own);  // this column's share of the common title
    TMeanwhile painting(canvas_, &part);
    // Tells CopyPicture where this part lies in the grid, so that the title's picture continues
    // from column to column.
    TMeanwhile corner(part_corner_, own.TopLeft());
    part.Font = grid_.TitleFont();
    part.Brush = {grid_.TitleColor()};
    // The whole group title is laid out each time and the part shows its own slice. With the band
    // from 40 to 300 and the column at 120, it is drawn from -80 to 180.
    DrawTitlePart(part, cell, band.Moved(-own.Left, -own.Top), group);
  }
  if (!still) return;
  // The block has ended, so canvas_ and part_corner_ are back and the lower half is painted in the
  // cell's own coordinates.
  canvas.Font = grid_.TitleFont();
  canvas.Brush = {grid_.TitleColor()};
  DrawTitlePart(canvas, cell, {cell.Rect.Left, middle, cell.Rect.Right, cell.Rect.Bottom}, {});
}

void TwwCustomDBGrid::TPainter::DrawTitlePart(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, const TRect& rect,
                                              const std::string& group) {
  // Read before any handler runs, so edges and contents agree on whether the title is pressed.
  const bool pressed = grid_.pressed_title_->LooksPressed(cell.DataCol, !group.empty());
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  TAlignment alignment = group.empty() ? grid_.TitleAlignment() : taCenter;
  grid_.DoCalcTitleAttributes(group.empty() ? grid_.ColumnField(cell.DataCol) : group, canvas.Font, canvas.Brush,
                              alignment);
  if (!still) return;
  // Set after the handler, so that a disabled grid is grey whatever colour was chosen there.
  if (!grid_.Enabled()) canvas.Font.SetColor(clGrayText);
  if (cell.DrawBackground) FillFixed(canvas, OuterRect(rect), -1, canvas.Brush.Color);
  DrawRaisedCell(canvas, rect, pressed);
  if (!cell.DrawContents) return;

  // A pressed title moves its contents one pixel right and down; the edges stay in place.
  TRect inside = rect.Moved(pressed, pressed);
  TwwTitleImageAttributes image;
  // Only a column's own title can have an image, never the one of a group.
  if (grid_.Fields(cell.DataCol) && group.empty()) grid_.DoCalcTitleImage(grid_.Fields(cell.DataCol), image);
  if (!still) return;
  const bool has_image = image.ImageIndex >= 0 && grid_.TitleImageList() && cell.DrawBackground;
  if (has_image) {
    const int width = grid_.TitleImageList()->Width(),
              y = (inside.Top + inside.Bottom - grid_.TitleImageList()->Height()) / 2;
    // In a title from 0 to 100, an image 16 wide with a margin of 4 is put at 4 on the left, at 80
    // on the right and, without regard to the margin, at 42 in the centre.
    const int x = image.Alignment == taLeftJustify    ? inside.Left + image.Margin
                  : image.Alignment == taRightJustify ? inside.Right - width - image.Margin
                                                      : (inside.Left + inside.Right - width) / 2;
    grid_.TitleImageList()->Draw(canvas, x, y, image.ImageIndex, grid_.Enabled());
    // The text gets what the image leaves over. The limit keeps the rectangle from turning inside
    // out in a narrow column.
    if (image.Alignment == taLeftJustify) inside.Left = std::min(x + width, inside.Right);
    if (image.Alignment == taRightJustify) inside.Right = std::max(x, inside.Left);
  }

  bool standard = true;
  if (TField* field = grid_.Fields(cell.DataCol))  // none while the dataset is closed
    group.empty() ? grid_.DoDrawTitleCell(canvas, field, rect, standard)
                  : grid_.DoDrawGroupHeaderCell(canvas, group, rect, standard);
  // An image in the centre stands in place of the text.
  if (!still || !standard || (has_image && image.Alignment == taCenter)) return;
  // A tilde in a title starts a new line.
  const std::string text = ReplaceText(group.empty() ? grid_.ColumnTitle(cell.DataCol) : group, "~", "\r");
  const int lines = 1 + static_cast<int>(std::count(text.begin(), text.end(), '\r'));
  // Two lines of 16 in a height of 40 begin at 4; when they do not fit, the first line stays
  // visible at the top.
  const int top = std::max((inside.Height() - canvas.TextHeight() * lines) / 2, 0);
  TCellTextOptions options{ctEllipsis, ctTransparent};
  if (!grid_.UseTFields()) options += {ctHotkey};
  DrawAlignedText(canvas, inside, 2, top, text, alignment, options);
}

// --- Indicators --------------------------------------------------------------------------------------------

void TwwCustomDBGrid::TPainter::DrawIndicator(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell) {
  const bool selected = grid_.Options().Has(dgMultiSelect) && grid_.IsSelectedRow(cell.DataRow);
  // Plain black stands for the system's button text colour, so that the icon follows the colour
  // scheme.
  const TColor color = grid_.IndicatorIconColor() == clBlack ? TColor{clBtnText} : grid_.IndicatorIconColor();
  // The middle is that of a row of default height, so the icon stays beside the record's text.
  const int x = (cell.Rect.Left + cell.Rect.Right) / 2, y = cell.Rect.Top + grid_.DefaultRowHeight() / 2;
  const bool current = cell.DataRow == grid_.Row() - grid_.TitleOffset();
  if (selected) {  // a dot, before the arrow where there is one
    // Beside the arrow the dot is 3 wide, from x - 4 to x - 2, and the arrow begins at x - 1.
    // Alone it is 5 wide with x in its middle.
    const int left = current ? x - 4 : x - 2, size = current ? 3 : 5, top = y - size / 2;
    // Two crossing rectangles make a square without its corners: for size 5 one is 3 by 5 and the
    // other 5 by 3.
    canvas.FillRect(TRect::Of(left + 1, top, size - 2, size), color);
    canvas.FillRect(TRect::Of(left, top + 1, size, size - 2), color);
  }
  if (!current) return;
  switch (grid_.link_.DataSet()->State()) {
    case dsEdit:  // a caret
      canvas.FillRect({x - 2, y - 4, x + 3, y - 3}, color);
      canvas.FillRect({x, y - 4, x + 1, y + 5}, color);
      return canvas.FillRect({x - 2, y + 4, x + 3, y + 5}, color);
    case dsInsert:  // a star
      canvas.FillRect({x, y - 3, x + 1, y + 4}, color);
      canvas.FillRect({x - 3, y, x + 4, y + 1}, color);
      // The four diagonal arms; 0 is left out because the straight lines already cover the middle.
      for (int i : {-2, -1, 1, 2}) canvas.SetPixel(x + i, y + i, color), canvas.SetPixel(x + i, y - i, color);
      return;
    default: return DrawArrow(canvas, TRect::Of(selected ? x - 1 : x - 3, y - 4, 7, 9), arRight, color);
  }
}

// --- Data cells --------------------------------------------------------------------------------------------

// The current cell, unless the whole row stands for it.
bool TwwCustomDBGrid::TPainter::IsCurrentCell(const TwwCustomDrawGridCellInfo& cell) const {
  // With whole rows selected no cell is the current one, and each takes the colour of the active
  // record.
  return !grid_.Options().Has(dgRowSelect) && cell.State.Has(gdSelected);
}

// Font and background of the cell. True: it has a background of its own, not that of its row or of the grid.
bool TwwCustomDBGrid::TPainter::ChooseColors(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool highlight) {
  // The later step wins: a link's colour gives way to the highlight, which keeps the underline,
  // and the handler may change either.
  if (grid_.GetColumn(cell.DataCol).ControlKind() == "URL-Link") {
    // link_cell_ counts in grid cells, so the offsets are added again before comparing.
    const bool hot =
        grid_.link_cell_ == TPoint{cell.DataCol + grid_.IndicatorOffset(), cell.DataRow + grid_.TitleOffset()};
    canvas.Font.SetStyle(canvas.Font.Style() + TFontStyles{fsUnderline});
    if (grid_.Enabled()) canvas.Font.SetColor(hot ? HotLinkColor : LinkColor);
  }
  if (highlight) {
    canvas.Brush.Color = IsCurrentCell(cell) ? RowColors().Back : grid_.GetActiveRecordColor();
    canvas.Font.SetColor(RowColors().Text);
  }
  const bool fixed = cell.State.Has(gdFixed);
  // What the brush would be without a colour of the column's own or from the handler. A column
  // whose colour differs from the grid's therefore counts as coloured.
  const TColor usual = highlight ? canvas.Brush.Color : fixed ? grid_.TitleColor() : grid_.Color();
  grid_.DoCalcCellColors(cell.Field, cell.State, highlight, canvas.Font, canvas.Brush);
  return highlight || canvas.Brush.Color != usual;
}

void TwwCustomDBGrid::TPainter::FillCell(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool highlight,
                                         bool colored) {
  // The active record's picture is used only while the brush still has that record's colour; a
  // handler that picks another one gets its colour instead.
  const bool active_row = highlight && !IsCurrentCell(cell) && canvas.Brush.Color == grid_.GetActiveRecordColor();
  if (const TBitmap* image = active_row ? grid_.PaintOptions().ActiveRecordImage() : nullptr)
    CopyPicture(canvas, cell.Rect, *image);
  else if (colored)
    canvas.FillRect(cell.Rect, canvas.Brush.Color);
  else if (cell.State.Has(gdFixed))
    FillFixed(canvas, OuterRect(cell.Rect), cell.DataRow, grid_.TitleColor());
  else
    FillData(canvas, cell.Rect, cell.DataRow);
}

// The colours come first, because the background, the choice of lines and the contents all depend
// on them. The grid's own handler comes last and paints over the finished cell.
void TwwCustomDBGrid::TPainter::DrawDataCell(TCanvas& canvas, TwwCustomDrawGridCellInfo& cell) {
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  const TRect& rect = cell.Rect;
  const bool highlight = grid_.IsHighlightCell(cell.DataCol, cell.DataRow, cell.State);
  const bool colored = ChooseColors(canvas, cell, highlight);
  if (!still) return;
  if (cell.DrawBackground) FillCell(canvas, cell, highlight, colored);

  // The colour that is really behind the cell: an alternate row is painted by FillData and not
  // with the brush.
  const TColor background = !colored && IsAlternateRow(cell.DataRow, arrDataColumns)
                                ? grid_.PaintOptions().AlternatingRowColor()
                                : canvas.Brush.Color;
  // Dynamic lines are single on white and in two colours elsewhere. A highlighted cell is judged
  // by the grid's colour, so its lines do not change style as the highlight moves.
  const bool white =
      ColorToRGB(highlight ? grid_.Color() : background) == clWhite || grid_.PaintOptions().FillsDataCells();
  if (cell.State.Has(gdFixed))
    DrawRaisedCell(canvas, rect, false, cell.DrawTopHighlight, cell.DrawBottomLine);
  else
    DrawLines(canvas, cell, grid_.LineStyle() == glsSingle || (grid_.LineStyle() == glsDynamic && white), highlight);

  if (cell.DrawContents && cell.Field) DrawContents(canvas, cell, highlight);
  if (!still) return;
  // No focus frame is needed where an editor or a custom control shows the place.
  if (IsCurrentCell(cell) && cell.State.Has(gdFocused) && !grid_.Options().Has(dgAlwaysShowEditor) &&
      !grid_.CustomControlVisible())
    DrawFocusRect(canvas, rect, highlight ? TColor{clHighlightText} : TColor{clBtnText});
  // Other kinds of exception pass on to DrawCells, which keeps the first one until the remaining
  // cells are done.
  try {
    grid_.DoDrawDataCell(rect, cell.Field, cell.State);
  } catch (const Exception&) {
    // The cell has its picture without the handler's part; a message would come again with every frame.
  }
}

void TwwCustomDBGrid::TPainter::DrawContents(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool highlight) {
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  const TRect& rect = cell.Rect;
  const std::string kind = grid_.GetColumn(cell.DataCol).ControlKind(),
                    parameters = grid_.GetColumn(cell.DataCol).ControlParameters();
  // The picture kinds come before ShownText, so no text is worked out for them.
  if (kind == "Bitmap") {
    DrawBitmapCell(canvas, rect, *cell.Field, parameters);
    if (highlight) canvas.FrameRect(rect, clHighlight);  // the picture may cover the rest
    return;
  }
  if (kind == "ImageIndex") return DrawImageIndexCell(canvas, rect, *cell.Field, parameters);
  const std::string text = grid_.ShownText(cell.DataCol);
  if (!still) return;
  if (kind == "CheckBox") {
    // The first parameter is the value that means checked: with "Yes;No" the text Yes gives a
    // tick. A column for selecting records shows the record's selection instead.
    const bool checked = grid_.IsSelectedCheckBoxColumn(cell.DataCol) ? grid_.IsSelectedRecord()
                                                                      : SameText(text, Split(parameters, ';')[0]);
    return DrawCheckBoxCell(canvas, rect, checked, grid_.GetColumn(cell.DataCol).ReadOnly());
  }
  // A control that has drawn itself leaves nothing to do here, and without default drawing the
  // text is left to the handlers.
  if (grid_.DrawControlInCell(canvas, cell, text) || !grid_.DefaultDrawing()) return;
  TCellTextOptions options{ctTransparent};
  if (grid_.Options().Has(dgWordWrap)) options += {ctWordWrap};
  // A number that lacks some digits would be another one.
  const bool dots = grid_.Options().Has(dgTrailingEllipsis) || dynamic_cast<const TNumericField*>(cell.Field);
  // Text that wraps over several lines gets no dots; in a row one line tall it gets them even with
  // word wrap on.
  if (dots && (!grid_.Options().Has(dgWordWrap) || IsOneLineTall(canvas.Font, rect))) options += {ctEllipsis};
  DrawAlignedText(canvas, rect, 2, grid_.HasFixedRowLines() ? 2 : 1, text, grid_.ShownAlignment(cell.DataCol), options);
}

void TwwCustomDBGrid::TPainter::DrawCheckBoxCell(TCanvas& canvas, const TRect& rect, bool checked, bool read_only) {
  TCanvas box(canvas, rect);
  box.SetMirrored(false);  // a tick is the same everywhere
  // In a cell of 60 by 20 the box of 13 begins at 23 across and 3 down.
  const int x = (rect.Width() - TickSize) / 2, y = (rect.Height() - TickSize) / 2;
  TLooks looks;
  if (read_only || !grid_.Enabled()) looks += {lkDisabled};
  // For the cross style the box is drawn unchecked and the cross is added by hand below.
  const bool cross = GlobalIntl().CheckBoxInGridStyle() == cbStyleXmark;
  if (checked && !cross) looks += {lkChecked};
  ::DrawCheckBox(box, x, y, looks);
  if (GlobalIntl().CheckBoxInGridStyle() == cbStyleCheckmarkFlat)
    box.FrameRect(TRect::Of(x, y, TickSize, TickSize), grid_.LineColors().DataColor());
  if (!checked || !cross) return;
  const TColor color = looks.Has(lkDisabled) ? TColor{clGrayText} : LinkColor;
  // Rows 3 to 9 of the 13, so the cross is centred in the box. Each stroke is two pixels wide
  // except at column 9, where a second one would stick out on the right.
  for (int i = 3; i < TickSize - 3; ++i) {
    box.FillRect(TRect::Of(x + i, y + i, i < TickSize - 4 ? 2 : 1, 1), color);
    box.FillRect(TRect::Of(x + i, y + TickSize - 1 - i, i < TickSize - 4 ? 2 : 1, 1), color);
  }
}

// parameters: "Original Size", "Stretch To Fit", "Fit Height" or "Fit Width", and how the pixels meet those below.
void TwwCustomDBGrid::TPainter::DrawBitmapCell(TCanvas& canvas, const TRect& rect, TField& field,
                                               const std::string& parameters) {
  // Other fields hold no picture, unless a lookup or calculation supplies one.
  if (!IsCalculatedOrLookupField(field) && !dynamic_cast<const TBlobField*>(&field)) return;
  const TBitmap picture = LoadPicture(field);
  // The divisions below also rely on this, as they need a width and height above zero.
  if (picture.Empty()) return;
  const auto parts = Split(parameters, ';');
  const std::string_view mode = parts[0];
  TCanvas part(canvas, rect);
  part.CopyMode = parts.size() > 1 ? CopyModeOf(parts[1]) : cmSrcCopy;
  const int wide = rect.Width(), high = rect.Height();
  // Mode names must match exactly; with an unknown one nothing is drawn.
  if (mode == "Original Size") part.Draw(0, 0, picture);
  if (mode == "Stretch To Fit") part.StretchDraw({0, 0, wide, high}, picture);
  // Keeps the proportions: 200 by 100 in a cell 20 high becomes 40 wide. The product comes before
  // the division to keep precision, and a very narrow picture, such as 5 by 200, still gets 1
  // pixel instead of 0.
  if (mode == "Fit Height")
    part.StretchDraw({0, 0, std::max(picture.Width() * high / picture.Height(), 1), high}, picture);
  // The same the other way round: 200 by 100 in a cell 50 wide becomes 25 high.
  if (mode == "Fit Width")
    part.StretchDraw({0, 0, wide, std::max(picture.Height() * wide / picture.Width(), 1)}, picture);
}

void TwwCustomDBGrid::TPainter::DrawImageIndexCell(TCanvas& canvas, const TRect& rect, const TField& field,
                                                   const std::string& parameters) {
  if (!grid_.ImageList() || field.IsNull() || !dynamic_cast<const TNumericField*>(&field)) return;
  const double value = field.AsFloat();
  // Compared as a floating-point number, before the conversion, since a value too large for an int
  // could not be converted.
  if (value < 0 || value >= grid_.ImageList()->Count()) return;
  // A fraction is cut off, so 2.7 shows image 2.
  const int index = static_cast<int>(value), wide = grid_.ImageList()->Width(), high = grid_.ImageList()->Height();
  TCanvas part(canvas, rect);
  // An image larger than the cell begins at its corner, not outside it.
  const int x = std::max((rect.Width() - wide) / 2, 0), y = std::max((rect.Height() - high) / 2, 0);
  // Each side is limited by itself, without keeping proportions: 32 by 32 in a cell of 50 by 20 is
  // drawn 32 by 20. A smaller image keeps its size.
  if (Split(parameters, ';')[0] == "Shrink To Fit" && (wide > rect.Width() || high > rect.Height()))
    part.StretchDraw(TRect::Of(x, y, std::min(wide, rect.Width()), std::min(high, rect.Height())),
                     grid_.ImageList()->GetBitmap(index));
  else
    grid_.ImageList()->Draw(part, x, y, index, grid_.Enabled());
}
