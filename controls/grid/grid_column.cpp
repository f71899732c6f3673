/*
 * Answers how a grid column looks from two sources, the dataset's field and the column's line in
 * the grid's tab-separated Selected list, and keeps the column objects. Questions about width,
 * title, read-only state and group look up the line anew through Line(), and use_fields_ decides
 * whether the field or that line gives width and title. The list keeps its columns in two sets,
 * shown and hidden, and Show moves the objects between them, so a column that comes back still has
 * its footer text.
 */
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
  // A line too short to have a title, such as "Class\t30x", leaves the title to the field.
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

// --- All of them -------------------------------------------------------------------------------------------

TwwColumn& TwwColumnList::At(int data_col) {
  return data_col >= 0 && data_col < Count() ? *shown_[static_cast<std::size_t>(data_col)] : none_;
}

TwwColumn* TwwColumnList::Find(std::string_view field_name) {
  for (const auto* list : {&shown_, &hidden_})
    for (const auto& column : *list)
      if (SameText(column->FieldName(), field_name)) return column.get();
  return nullptr;
}

TwwColumn& TwwColumnList::OfField(std::string_view field_name) {
  TwwColumn* column = Find(field_name);
  return column ? *column : none_;
}

TwwColumn& TwwColumnList::ToCome(const std::string& field_name) {
  TwwColumn* column = Find(field_name);
  return column ? *column : *hidden_.emplace_back(std::make_unique<TwwColumn>(grid_, field_name));
}

bool TwwColumnList::Show(const std::vector<std::string>& field_names) {
  const auto names = [](const std::string& name, const auto& column) { return SameText(column->FieldName(), name); };
  if (std::ranges::equal(field_names, shown_, names)) return false;
  // Everything goes to the hidden set first and is fetched back by name in the new order. A name
  // that comes twice gets two objects, because the first one found is erased before the next
  // search; that erase must not wait, as the search would then meet a moved-out pointer.
  std::ranges::move(shown_, std::back_inserter(hidden_));
  shown_.clear();
  for (const std::string& name : field_names) {
    const auto known = std::ranges::find_if(hidden_, [&](const auto& column) { return names(name, column); });
    shown_.push_back(known != hidden_.end() ? std::move(*known) : std::make_unique<TwwColumn>(grid_, name));
    if (known != hidden_.end()) hidden_.erase(known);
  }
  return true;
}
