// One cell: title, indicator or field.
#include "controls/grid/data_grid.h"
#include "controls/services/cell_control.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/intl.h"
#include "controls/services/locate.h"
#include "controls/services/lookup_fields.h"
#include "controls/services/painting_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"

namespace {

const TColor link_color = StringToColor("pine"), hot_link_color = StringToColor("leather");

constexpr int tick_size = 13;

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
  if (field.Calculated()) {
    const TVariant found = FindLookupFieldValue(field);
    return found.IsNull() ? field.AsString() : found.AsString();
  }
  if (!field.Lookup()) return field.AsString();
  TDataSet* other = field.LookupDataSet();
  if (!other || other->State() != dsBrowse) return {};  // painting ends nobody's edit
  const TVariants key = field.DataSet()->FieldValues(field.KeyFields());
  const TVariants found = other->Lookup(field.LookupKeyFields(), key, field.LookupResultField());
  return found.empty() ? std::string() : found[0].AsString();
}

// A picture as a BLOB holds it: the file, or 8 bytes of a header before it. Anything else is no picture.
TBitmap LoadPicture(const TField& field) {
  TBitmap bitmap;
  try {
    const std::string bytes = PictureBytes(field);
    const auto word = [&](std::size_t at) {
      return static_cast<unsigned char>(bytes[at]) | static_cast<unsigned char>(bytes[at + 1]) << 8;
    };
    const bool header = bytes.size() >= 8 && word(0) == 1 && word(2) == 256 &&
                        static_cast<std::size_t>(word(4) | word(6) << 16) == bytes.size() - 8;
    TMemoryStream stream(header ? bytes.substr(8) : bytes);
    bitmap.LoadFromStream(stream);
  } catch (const std::exception&) {
    return {};
  }
  return bitmap;
}

}  // namespace

void TwwCustomDBGrid::DrawCell(TCanvas& canvas, int col, int row, const TRect& rect, TGridDrawState state) {
  TwwCustomDrawGridCellInfo cell{rect, Fields(col - IndicatorOffset()), state, col - IndicatorOffset(),
                                 row - TitleOffset()};
  const TUndisturbed still(this, Rearrangements());
  const bool fixed = state.Has(gdFixed);
  canvas.Font = cell.DataRow < 0 ? title_font_ : Font();
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
  canvas.Brush = {fixed ? title_color_ : GetColumnColor(cell.DataCol)};

  // A run of equal values in the group's column shows the first one only; a line parts it from the next.
  bool group_ends = false;
  if (!group_field_.empty() && cell.DataRow >= 0 && link_.DataSet()->FindField(group_field_)) {
    const std::string value = link_.DataSet()->FieldByName(group_field_).AsString();
    std::string other;
    group_ends = GetNextRecordValue(group_field_, other) && other != value;
    if (cell.Field && SameText(cell.Field->FieldName(), group_field_)) {
      if (GetNextRecordValue(group_field_, other) && other == value) cell.DrawBottomLine = false;
      if (GetPriorRecordValue(group_field_, other) && other == value) cell.DrawContents = cell.DrawTopHighlight = false;
    }
  }
  OnBeforeDrawCell(this, cell);
  if (!still) return;

  if (cell.DataRow < 0) {
    DrawTitle(canvas, cell);
  } else if (cell.DataCol < 0) {
    if (cell.DrawBackground) FillFixed(canvas, OuterRect(rect), cell.DataRow, title_color_);
    DrawRaisedCell(canvas, rect, false);
    if (cell.DrawContents) DrawIndicator(canvas, cell);
  } else {
    DrawDataCell(canvas, cell);
    if (group_ends && !hide_lines_)
      canvas.FillRect(
          {rect.Left, rect.Bottom - !HasFixedRowLines(), OuterRect(rect).Right, rect.Bottom + HasFixedRowLines()},
          line_colors_.ShadowColor());
  }
  if (still) OnAfterDrawCell(this, cell);
}

// --- Titles ------------------------------------------------------------------------------------------------

TRect TwwCustomDBGrid::GetTitleTextRect(int data_col) const {
  TRect rect = GetCellRectFull(IndicatorOffset() + data_col, 0);
  if (!GroupOf(data_col).empty()) rect.Top += rect.Height() / 2;
  return rect;
}

// Above all neighbours of the same group, also those that are scrolled away.
TRect TwwCustomDBGrid::GetGroupHeaderRect(int data_col) const {
  int first = 0, last = 0;
  return GetGroupHeaderRect(IndicatorOffset() + data_col, first, last, false);
}

TRect TwwCustomDBGrid::GetGroupHeaderRect(int col, int& first, int& last, bool visible_only) const {
  first = last = col;
  const int offset = IndicatorOffset(), line = options_.Has(dgColLines);
  const std::string group = GroupOf(col - offset);
  if (group.empty()) return {};
  const int lowest = visible_only ? LeftCol() : offset;
  const int highest = std::min(visible_only ? LeftCol() + VisibleColCount() : ColCount(), ColCount() - 1);
  TRect rect = GetCellRectFull(col, 0);
  const bool shows = !rect.Empty();
  while (first > lowest && GroupOf(first - 1 - offset) == group) rect.Left -= ColWidth(--first) + line;
  while (last < highest && GroupOf(last + 1 - offset) == group) rect.Right += ColWidth(++last) + line;
  rect.Bottom = rect.Top + rect.Height() / 2;
  return shows ? rect : TRect{};
}

void TwwCustomDBGrid::DrawTitle(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell) {
  if (cell.DataCol < 0) {
    if (cell.DrawBackground) FillFixed(canvas, OuterRect(cell.Rect), -1, title_color_);
    return DrawRaisedCell(canvas, cell.Rect, false);
  }
  const std::string group = GroupOf(cell.DataCol);
  if (group.empty()) return DrawTitlePart(canvas, cell, cell.Rect, group);
  const TUndisturbed still(this, Rearrangements());
  const int middle = cell.Rect.Top + cell.Rect.Height() / 2;
  {
    const TRect own{cell.Rect.Left, cell.Rect.Top, OuterRect(cell.Rect).Right, middle},
        band = GetGroupHeaderRect(cell.DataCol);
    TCanvas part(canvas, own);  // this column's share of the common title
    TMeanwhile painting(canvas_, &part);
    TMeanwhile corner(part_corner_, own.TopLeft());
    part.Font = title_font_;
    part.Brush = {title_color_};
    DrawTitlePart(part, cell, band.Moved(-own.Left, -own.Top), group);
  }
  if (!still) return;
  canvas.Font = title_font_;
  canvas.Brush = {title_color_};
  DrawTitlePart(canvas, cell, {cell.Rect.Left, middle, cell.Rect.Right, cell.Rect.Bottom}, {});
}

// The title of a column, or that of its group.
void TwwCustomDBGrid::DrawTitlePart(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, const TRect& rect,
                                    const std::string& group) {
  const bool pressed = title_buttons_ && pressed_title_ == cell.DataCol && pressed_group_ == !group.empty() && !drag_;
  const TUndisturbed still(this, Rearrangements());
  TAlignment alignment = group.empty() ? title_alignment_ : taCenter;
  DoCalcTitleAttributes(group.empty() ? ColumnField(cell.DataCol) : group, canvas.Font, canvas.Brush, alignment);
  if (!still) return;
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
  if (cell.DrawBackground) FillFixed(canvas, OuterRect(rect), -1, canvas.Brush.Color);
  DrawRaisedCell(canvas, rect, pressed);
  if (!cell.DrawContents) return;

  TRect inside = rect.Moved(pressed, pressed);
  TwwTitleImageAttributes image;
  if (Fields(cell.DataCol) && group.empty()) DoCalcTitleImage(Fields(cell.DataCol), image);
  if (!still) return;
  const bool has_image = image.ImageIndex >= 0 && title_image_list_ && cell.DrawBackground;
  if (has_image) {
    const int width = title_image_list_->Width(), y = (inside.Top + inside.Bottom - title_image_list_->Height()) / 2;
    const int x = image.Alignment == taLeftJustify    ? inside.Left + image.Margin
                  : image.Alignment == taRightJustify ? inside.Right - width - image.Margin
                                                      : (inside.Left + inside.Right - width) / 2;
    title_image_list_->Draw(canvas, x, y, image.ImageIndex, Enabled());
    if (image.Alignment == taLeftJustify) inside.Left = std::min(x + width, inside.Right);
    if (image.Alignment == taRightJustify) inside.Right = std::max(x, inside.Left);
  }

  bool standard = true;
  if (TField* field = Fields(cell.DataCol))  // none while the dataset is closed
    group.empty() ? DoDrawTitleCell(canvas, field, rect, standard)
                  : DoDrawGroupHeaderCell(canvas, group, rect, standard);
  if (!still || !standard || (has_image && image.Alignment == taCenter)) return;
  const std::string text = ReplaceText(group.empty() ? ColumnTitle(cell.DataCol) : group, "~", "\r");
  const int lines = 1 + static_cast<int>(std::count(text.begin(), text.end(), '\r'));
  const int top = std::max((inside.Height() - canvas.TextHeight() * lines) / 2, 0);
  TCellTextOptions options{ctEllipsis, ctTransparent};
  if (!use_fields_) options += {ctHotkey};
  DrawAlignedText(canvas, inside, 2, top, text, alignment, options);
}

// --- Indicators --------------------------------------------------------------------------------------------

void TwwCustomDBGrid::DrawIndicator(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell) {
  const bool selected = options_.Has(dgMultiSelect) && IsSelectedRow(cell.DataRow);
  const TColor color = indicator_color_ == clBlack ? TColor{clBtnText} : indicator_color_;
  const int x = (cell.Rect.Left + cell.Rect.Right) / 2, y = cell.Rect.Top + DefaultRowHeight() / 2;
  const bool current = cell.DataRow == Row() - TitleOffset();
  if (selected) {  // a dot, before the arrow where there is one
    const int left = current ? x - 4 : x - 2, size = current ? 3 : 5, top = y - size / 2;
    canvas.FillRect(TRect::Of(left + 1, top, size - 2, size), color);
    canvas.FillRect(TRect::Of(left, top + 1, size, size - 2), color);
  }
  if (!current) return;
  switch (link_.DataSet()->State()) {
    case dsEdit:  // a caret
      canvas.FillRect({x - 2, y - 4, x + 3, y - 3}, color);
      canvas.FillRect({x, y - 4, x + 1, y + 5}, color);
      return canvas.FillRect({x - 2, y + 4, x + 3, y + 5}, color);
    case dsInsert:  // a star
      canvas.FillRect({x, y - 3, x + 1, y + 4}, color);
      canvas.FillRect({x - 3, y, x + 4, y + 1}, color);
      for (int i : {-2, -1, 1, 2}) canvas.SetPixel(x + i, y + i, color), canvas.SetPixel(x + i, y - i, color);
      return;
    default: return DrawArrow(canvas, TRect::Of(selected ? x - 1 : x - 3, y - 4, 7, 9), arRight, color);
  }
}

// --- Data cells --------------------------------------------------------------------------------------------

bool TwwCustomDBGrid::IsHighlightCell(int, int data_row, TGridDrawState state) {
  if (options_.Has(dgMultiSelect) && !state.Has(gdFixed)) return Enabled() && IsSelectedRow(data_row);
  const bool active =
      state.Has(gdSelected) || (data_row == Row() - TitleOffset() && paint_options_.ActiveRecordColor() != clNone);
  return active && Enabled() && (options_.Has(dgAlwaysShowSelection) || (has_focus_ && !ExpandedControlFocused()));
}

bool TwwCustomDBGrid::IsRichTextColumn(int data_col) const {
  const auto* field = dynamic_cast<const TBlobField*>(Fields(data_col));
  if (!field) return false;
  std::string kind, parameters;
  GetFieldControlType(field->FieldName(), kind, parameters);
  return SameText(kind, "RichEdit") || IsRichTextField(field, false);
}

bool TwwCustomDBGrid::IsMemoCell(int data_col) const {
  const auto* field = dynamic_cast<const TBlobField*>(Fields(data_col));
  if (!field) return false;
  const TFieldType type = field->DataType();
  return type == ftMemo || type == ftFmtMemo || type == ftOraBlob || type == ftOraClob || IsRichTextColumn(data_col);
}

std::string TwwCustomDBGrid::GetCellDisplayText(int data_col) {
  const TField* field = Fields(data_col);
  return field ? field->DisplayText() : std::string();
}

TAlignment TwwCustomDBGrid::GetCellAlignment(int data_col) {
  const TField* field = Fields(data_col);
  if (!field) return taLeftJustify;
  const auto* control = dynamic_cast<const TwwCellControl*>(GetColumn(data_col).Control());
  const TField* mapped = control ? control->GetMappedField() : nullptr;
  return (mapped ? mapped : field)->Alignment();
}

TAlignment TwwCustomDBGrid::GetFieldAlignment(const std::string& field_name) {
  for (int i = 0; i < FieldCount(); ++i)
    if (SameText(ColumnField(i), field_name)) return GetCellAlignment(i);
  return taLeftJustify;
}

std::string TwwCustomDBGrid::ShownText(int data_col) {
  TMeanwhile abridging(abridging_, true);
  return GetCellDisplayText(data_col);
}

// A word that stands for a number stands where words do.
TAlignment TwwCustomDBGrid::ShownAlignment(int data_col) {
  const TAlignment alignment = GetCellAlignment(data_col);
  auto* edit = dynamic_cast<TwwCellControl*>(dynamic_cast<TCustomEdit*>(GetColumn(data_col).Control()));
  if (alignment == taLeftJustify || !edit || edit->GetMappedField()) return alignment;
  std::string text;
  return edit->GetMappedDisplayText(Fields(data_col)->AsString(), text) ? taLeftJustify : alignment;
}

void TwwCustomDBGrid::DrawDataCell(TCanvas& canvas, TwwCustomDrawGridCellInfo& cell) {
  const TUndisturbed still(this, Rearrangements());
  const TRect& rect = cell.Rect;
  const bool highlight = IsHighlightCell(cell.DataCol, cell.DataRow, cell.State);
  const bool fixed = cell.State.Has(gdFixed);

  if (GetColumn(cell.DataCol).ControlKind() == "URL-Link") {
    const bool hot = link_cell_ == TPoint{cell.DataCol + IndicatorOffset(), cell.DataRow + TitleOffset()};
    canvas.Font.SetStyle(canvas.Font.Style() + TFontStyles{fsUnderline});
    if (Enabled()) canvas.Font.SetColor(hot ? hot_link_color : link_color);
  }
  const bool own_cell = !options_.Has(dgRowSelect) && cell.State.Has(gdSelected);
  if (highlight) {
    canvas.Brush.Color = own_cell ? TColor{clHighlight} : GetActiveRecordColor();
    canvas.Font.SetColor(clHighlightText);
  }
  const TColor before = highlight ? canvas.Brush.Color : fixed ? title_color_ : Color();
  DoCalcCellColors(cell.Field, cell.State, highlight, canvas.Font, canvas.Brush);
  if (!still) return;
  const bool colored = highlight || canvas.Brush.Color != before;

  if (cell.DrawBackground) {
    const TBitmap* image = highlight && !own_cell && canvas.Brush.Color == GetActiveRecordColor()
                               ? paint_options_.ActiveRecordImage()
                               : nullptr;
    if (image)
      CopyPicture(canvas, rect, *image);
    else if (colored)
      canvas.FillRect(rect, canvas.Brush.Color);
    else if (fixed)
      FillFixed(canvas, OuterRect(rect), cell.DataRow, title_color_);
    else
      FillData(canvas, rect, cell.DataRow);
  }
  const TColor background = !colored && IsAlternateRow(cell.DataRow, arrDataColumns)
                                ? paint_options_.AlternatingRowColor()
                                : canvas.Brush.Color;
  const bool white = ColorToRGB(highlight ? Color() : background) == clWhite || paint_options_.FillsDataCells();
  if (fixed)
    DrawRaisedCell(canvas, rect, false, cell.DrawTopHighlight, cell.DrawBottomLine);
  else
    DrawLines(canvas, cell, line_style_ == glsSingle || (line_style_ == glsDynamic && white), highlight);

  if (cell.DrawContents && cell.Field) DrawContents(canvas, cell, highlight);
  if (!still) return;
  if (own_cell && cell.State.Has(gdFocused) && !options_.Has(dgAlwaysShowEditor) && !CustomControlVisible())
    DrawFocusRect(canvas, rect, highlight ? TColor{clHighlightText} : TColor{clBtnText});
  try {
    DoDrawDataCell(rect, cell.Field, cell.State);
  } catch (const Exception&) {
    // The cell has its picture without the handler's part; a message would come again with every frame.
  }
}

void TwwCustomDBGrid::DrawContents(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool highlight) {
  const TUndisturbed still(this, Rearrangements());
  const TRect& rect = cell.Rect;
  const std::string kind = GetColumn(cell.DataCol).ControlKind(),
                    parameters = GetColumn(cell.DataCol).ControlParameters();
  if (kind == "Bitmap") {
    DrawBitmapCell(canvas, rect, *cell.Field, parameters);
    if (highlight) canvas.FrameRect(rect, clHighlight);  // the picture may cover the rest
    return;
  }
  if (kind == "ImageIndex") return DrawImageIndexCell(canvas, rect, *cell.Field, parameters);
  const std::string text = ShownText(cell.DataCol);
  if (!still) return;
  if (kind == "CheckBox") {
    const bool checked =
        IsSelectedCheckBoxColumn(cell.DataCol) ? IsSelectedRecord() : SameText(text, Split(parameters, ';')[0]);
    return DrawCheckBoxCell(canvas, rect, checked, GetColumn(cell.DataCol).ReadOnly());
  }
  if (DrawControlInCell(canvas, cell, text) || !default_drawing_) return;
  TCellTextOptions options{ctTransparent};
  if (options_.Has(dgWordWrap)) options += {ctWordWrap};
  if (options_.Has(dgTrailingEllipsis) && (!options_.Has(dgWordWrap) || IsOneLineTall(canvas.Font, rect)))
    options += {ctEllipsis};
  DrawAlignedText(canvas, rect, 2, HasFixedRowLines() ? 2 : 1, text, ShownAlignment(cell.DataCol), options);
}

void TwwCustomDBGrid::DrawCheckBoxCell(TCanvas& canvas, const TRect& rect, bool checked, bool read_only) {
  TCanvas box(canvas, rect);
  box.SetMirrored(false);  // a tick is the same everywhere
  const int x = (rect.Width() - tick_size) / 2, y = (rect.Height() - tick_size) / 2;
  TLooks looks;
  if (read_only || !Enabled()) looks += {lkDisabled};
  const bool cross = GlobalIntl().CheckBoxInGridStyle() == cbStyleXmark;
  if (checked && !cross) looks += {lkChecked};
  ::DrawCheckBox(box, x, y, looks);
  if (GlobalIntl().CheckBoxInGridStyle() == cbStyleCheckmarkFlat)
    box.FrameRect(TRect::Of(x, y, tick_size, tick_size), line_colors_.DataColor());
  if (!checked || !cross) return;
  const TColor color = looks.Has(lkDisabled) ? TColor{clGrayText} : link_color;
  for (int i = 3; i < tick_size - 3; ++i) {
    box.FillRect(TRect::Of(x + i, y + i, i < tick_size - 4 ? 2 : 1, 1), color);
    box.FillRect(TRect::Of(x + i, y + tick_size - 1 - i, i < tick_size - 4 ? 2 : 1, 1), color);
  }
}

// parameters: "Original Size", "Stretch To Fit", "Fit Height" or "Fit Width", and how the pixels meet those below.
void TwwCustomDBGrid::DrawBitmapCell(TCanvas& canvas, const TRect& rect, TField& field, const std::string& parameters) {
  if (!IsCalculatedOrLookupField(field) && !dynamic_cast<const TBlobField*>(&field)) return;
  const TBitmap picture = LoadPicture(field);
  if (picture.Empty()) return;
  const auto parts = Split(parameters, ';');
  const std::string_view mode = parts[0];
  TCanvas part(canvas, rect);
  part.CopyMode = parts.size() > 1 ? CopyModeOf(parts[1]) : cmSrcCopy;
  const int wide = rect.Width(), high = rect.Height();
  if (mode == "Original Size") part.Draw(0, 0, picture);
  if (mode == "Stretch To Fit") part.StretchDraw({0, 0, wide, high}, picture);
  if (mode == "Fit Height")
    part.StretchDraw({0, 0, std::max(picture.Width() * high / picture.Height(), 1), high}, picture);
  if (mode == "Fit Width")
    part.StretchDraw({0, 0, wide, std::max(picture.Height() * wide / picture.Width(), 1)}, picture);
}

void TwwCustomDBGrid::DrawImageIndexCell(TCanvas& canvas, const TRect& rect, const TField& field,
                                         const std::string& parameters) {
  if (!image_list_ || field.IsNull() || !dynamic_cast<const TNumericField*>(&field)) return;
  const double value = field.AsFloat();
  if (value < 0 || value >= image_list_->Count()) return;
  const int index = static_cast<int>(value), wide = image_list_->Width(), high = image_list_->Height();
  TCanvas part(canvas, rect);
  const int x = std::max((rect.Width() - wide) / 2, 0), y = std::max((rect.Height() - high) / 2, 0);
  if (Split(parameters, ';')[0] == "Shrink To Fit" && (wide > rect.Width() || high > rect.Height()))
    part.StretchDraw(TRect::Of(x, y, std::min(wide, rect.Width()), std::min(high, rect.Height())),
                     image_list_->GetBitmap(index));
  else
    image_list_->Draw(part, x, y, index, Enabled());
}

bool TwwCustomDBGrid::Neighbour(const std::string& field_name, int step, std::string& value) {
  const int row = link_.ActiveRecord() + step;
  if (!link_.Active() || row < 0 || row >= link_.RecordCount()) return false;
  const TField* field = link_.DataSet()->FindField(field_name);
  if (!field) return false;
  TActiveRow active(link_, row);
  value = field->AsString();
  return true;
}

// --- Screen readers ----------------------------------------------------------------------------------------

std::string TwwCustomDBGrid::AccessibleText(int col, int row) const {
  auto& self = const_cast<TwwCustomDBGrid&>(*this);
  const int data_col = col - IndicatorOffset(), record = RecordAt(row);
  if (data_col < 0) return {};
  if (record < 0) return ReplaceText(ColumnTitle(data_col), "~", " ");
  if (!link_.Active() || record >= link_.RecordCount()) return {};
  TActiveRow active(self.link_, record);
  return self.GetCellDisplayText(data_col);
}

void TwwCustomDBGrid::ChooseAccessibleItem(int index) {
  const TPoint cell{index % ColCount(), index / ColCount()};
  if (!link_.Active() || cell.Y < TitleOffset() || RecordAt(cell.Y) >= link_.RecordCount()) return;
  const TUndisturbed still(this, Rearrangements());
  const TBookmark record = RecordInRow(cell.Y);
  if (!options_.Has(dgRowSelect) && cell.X >= IndicatorOffset()) MoveToDataCol(cell.X - IndicatorOffset());
  if (still) GoToRecord(record, cell.Y);
}
