#include "controls/grid/grid_column.h"

#include <charconv>

#include "controls/grid/data_grid.h"
#include "controls/services/field_settings.h"
#include "platform/core/text.h"

// --- Selected lines ----------------------------------------------------------------------------------------

std::string GetSelectedPart(const TStrings& selected, int line, TSelectedPart part) {
  const auto parts = Split(selected[line], '\t');
  return part < static_cast<int>(parts.size()) ? std::string(parts[part]) : std::string();
}

int GetSelectedWidth(const TStrings& selected, int line, int otherwise) {
  const std::string text = GetSelectedPart(selected, line, spWidth);
  int width = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), width);
  return error == std::errc() && end == text.data() + text.size() && width >= 0 ? width : otherwise;
}

bool GetSelectedField(const TStrings& selected, std::string_view field_name, TSelectedPart part, std::string& value) {
  const int line = FindSelectedField(&selected, field_name);
  if (line < 0) return false;
  value = GetSelectedPart(selected, line, part);
  if (part == spReadOnly && value.empty()) value = "F";
  return true;
}

void UpdateSelectedField(TStrings& selected, std::string_view field_name, const std::string& value, int line,
                         TSelectedPart part) {
  if (line < 0) line = FindSelectedField(&selected, field_name);
  if (line < 0 || part == spFieldName) return;
  std::string parts[spGroup + 1];
  for (int i = 0; i <= spGroup; ++i) parts[i] = GetSelectedPart(selected, line, static_cast<TSelectedPart>(i));
  parts[part] = value;
  if (parts[spReadOnly].empty()) parts[spReadOnly] = "F";
  std::string text = parts[spFieldName];
  for (int i = spWidth; i <= (parts[spGroup].empty() ? spReadOnly : spGroup); ++i) text += '\t' + parts[i];
  selected.Put(line, text);
}

void SetSelectedWidth(TStrings& selected, int line, int width) {
  std::string text;
  const auto parts = Split(selected[line], '\t');
  for (std::size_t part = 0; part < std::max<std::size_t>(parts.size(), spWidth + 1); ++part)
    text += (part ? "\t" : "") + (part == spWidth ? std::to_string(width) : std::string(parts[part]));
  selected.Put(line, text);
}

// --- TwwColumn ---------------------------------------------------------------------------------------------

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
