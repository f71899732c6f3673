#include "controls/grid/grid_column.h"

#include "controls/grid/data_grid.h"
#include "controls/services/field_settings.h"
#include "platform/core/text.h"

int TwwColumn::Line() const {
  if (Empty()) return -1;
  const TStrings& lines = grid_.selected_;
  if (line_ < lines.Count() && SameText(GetSelectedPart(lines, line_, spFieldName), field_name_)) return line_;
  return FindSelectedField(&lines, field_name_);
}

int TwwColumn::DisplayWidth() const {
  if (Empty()) return 0;
  const TDataSet* dataset = grid_.link_.DataSet();
  const TField* field = dataset ? dataset->FindField(field_name_) : nullptr;
  const int own = field ? field->DisplayWidth() : 0, line = Line();
  return grid_.use_fields_ || line < 0 ? own : GetSelectedWidth(grid_.selected_, line, own);
}

void TwwColumn::SetDisplayWidth(int width) {
  if (Empty()) return;
  grid_.editing_selected_ = true;
  if (const int line = Line(); line >= 0) SetSelectedWidth(grid_.selected_, line, width);
  grid_.editing_selected_ = false;
  grid_.ForgetProportions();
  TDataSet* dataset = grid_.link_.DataSet();
  if (TField* field = dataset && grid_.use_fields_ ? dataset->FindField(field_name_) : nullptr)
    field->SetDisplayWidth(width);  // tells all grids of the dataset
  else
    grid_.LayoutChanged();
}

std::string TwwColumn::DisplayLabel() const {
  if (Empty()) return {};
  const TDataSet* dataset = grid_.link_.DataSet();
  const TField* field = dataset ? dataset->FindField(field_name_) : nullptr;
  const std::string own = field ? field->DisplayLabel() : field_name_;
  const int line = Line();
  if (grid_.use_fields_ || line < 0 || Split(grid_.selected_[line], '\t').size() <= spTitle) return own;
  return GetSelectedPart(grid_.selected_, line, spTitle);
}

bool TwwColumn::ReadOnly() const {
  const int line = Line();
  return line >= 0 && GetSelectedPart(grid_.selected_, line, spReadOnly) == "T";
}

std::string TwwColumn::GroupName() const {
  const int line = Line();
  return line < 0 ? std::string() : GetSelectedPart(grid_.selected_, line, spGroup);
}

void TwwColumn::SetFooterValue(const std::string& text) {
  if (Empty() || text == footer_) return;
  footer_ = text;
  grid_.InvalidateFooter();
}
