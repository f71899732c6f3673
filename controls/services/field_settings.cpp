#include "controls/services/field_settings.h"

#include <algorithm>
#include <charconv>

#include "controls/services/component_places.h"
#include "controls/services/properties_by_name.h"
#include "controls/services/string_routines.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/data/data_source.h"

namespace {

// One part of a line of settings; empty where the line ends before it.
std::string Part(const std::string& line, char separator, std::size_t index) {
  const std::vector<std::string_view> parts = Split(line, separator);
  return index < parts.size() ? std::string(parts[index]) : "";
}

int FindLine(const TStrings* lines, std::string_view field_name) {
  for (int i = 0; lines && i < lines->Count(); ++i)
    if (SameText(Part(lines->Get(i), '\t', 0), field_name)) return i;
  return -1;
}

TDataSet* DataSetOf(const TObject& control) {
  const TDataSource* source = GetDataSourceProperty(&control);
  return source ? source->DataSet() : nullptr;
}

}  // namespace

TComponent* GetPictureMaskSource(TComponent& control, TDataSet* dataset) {
  if (!dataset) dataset = DataSetOf(control);
  const bool ask = GetPictureMaskFromDataSetProperty(&control);
  return ask && GetPictureMasksProperty(dataset) ? dataset : &control;
}

TComponent* GetControlTypeSource(TComponent& control, TDataSet* dataset) {
  if (!dataset) dataset = DataSetOf(control);
  const bool ask = GetControlInfoInDataSetProperty(&control);
  return ask && GetControlTypeProperty(dataset) ? dataset : &control;
}

TFieldPictureMask GetFieldPictureMask(const TComponent* source, std::string_view field_name) {
  const TStrings* masks = GetPictureMasksProperty(source);
  const int line = FindLine(masks, field_name);
  if (line < 0) return {};
  const std::string& text = masks->Get(line);
  return {Part(text, '\t', 1), Part(text, '\t', 2) == "T", Part(text, '\t', 3) == "T"};
}

void SetFieldPictureMask(TComponent* source, const std::string& field_name, const TFieldPictureMask& mask) {
  TStrings* masks = GetPictureMasksProperty(source);
  if (!masks) return;
  const int line = FindLine(masks, field_name);
  const std::string text =
      Format("%s\t%s\t%s\t%s", field_name, mask.Mask, mask.AutoFill ? "T" : "F", mask.UseWhileEditing ? "T" : "F");
  if (line >= 0 && mask.Mask.empty())
    masks->Delete(line);
  else if (line >= 0)
    masks->Put(line, text);
  else if (!mask.Mask.empty())
    masks->Add(text);
}

TControlTypeEntry GetControlTypeEntry(const TComponent* source, std::string_view field_name) {
  const TStrings* types = GetControlTypeProperty(source);
  for (int i = types ? types->Count() - 1 : -1; i >= 0; --i) {
    const std::string& line = types->Get(i);
    if (Part(line, ';', 0) != field_name) continue;
    const std::string kind = Part(line, ';', 1);
    return {kind, line.substr(std::min(field_name.size() + kind.size() + 2, line.size()))};
  }
  return {};
}

bool IsEditControlTypeName(std::string_view kind) {
  for (const char* name : {"CustomEdit", "LookupCombo", "Combo", "RichEdit"})
    if (SameText(kind, name)) return true;
  return false;
}

TWinControl* FindFieldEditControl(TComponent& dialog, const TComponent* owner, const TField* field) {
  if (!owner || !field) return nullptr;
  const TStrings* types = GetControlTypeProperty(GetControlTypeSource(dialog, field->DataSet()));
  for (int i = 0; types && i < types->Count(); ++i) {
    const std::vector<std::string_view> parts = Split(types->Get(i), ';');
    if (parts.size() >= 3 && SameText(parts[0], field->FieldName()) && IsEditControlTypeName(parts[1]))
      return dynamic_cast<TWinControl*>(owner->FindComponent(parts[2]));
  }
  return nullptr;
}

bool IsRichTextField(const TField* field, bool check_contents) {
  const auto* blob = dynamic_cast<const TBlobField*>(field);
  TDataSet* dataset = blob ? blob->DataSet() : nullptr;
  if (!dataset) return false;
  const TStrings* types = GetControlTypeProperty(dataset);
  for (int i = 0; types && i < types->Count(); ++i)
    if (SameText(Part(types->Get(i), ';', 0), field->FieldName()) && SameText(Part(types->Get(i), ';', 1), "RichEdit"))
      return true;
  if (!check_contents || field->IsNull()) return false;
  char start[5] = {};
  const std::unique_ptr<TStream> contents = dataset->CreateBlobStream(const_cast<TBlobField&>(*blob), bmRead);
  return contents && contents->Read(start, 5) == 5 && std::string_view(start, 5) == "{\\rtf";
}

// --- Selected ----------------------------------------------------------------------------------------------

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

int FindSelectedField(const TStrings* selected, std::string_view field_name) { return FindLine(selected, field_name); }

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

void FieldsToSelected(const TDataSet& dataset, TStrings& selected) {
  const TStringsUpdate update(selected);
  selected.Clear();
  for (const TField* field : dataset.Fields())
    if (field->Visible())
      selected.Add(Format("%s\t%d\t%s", field->FieldName(), field->DisplayWidth(), field->DisplayLabel()));
}

void ApplySelectedToFields(TDataSet& dataset, const TStrings& selected) {
  struct TColumn {
    TField* Field;
    int Index, Width;
    std::optional<std::string> Label;  // missing: the field's own
  };
  std::vector<TColumn> columns;
  for (int i = 0; i < selected.Count(); ++i) {
    if (TField* field = dataset.FindField(GetSelectedPart(selected, i, spFieldName)))
      columns.push_back({field, i, StrToInt(GetSelectedPart(selected, i, spWidth)),
                         Split(selected[i], '\t').size() > spTitle
                             ? std::optional(GetSelectedPart(selected, i, spTitle))
                             : std::nullopt});
  }

  const TControlsDisabled quiet(dataset);
  for (TField* field : dataset.Fields()) field->SetVisible(false);
  for (const TColumn& column : columns) {
    column.Field->SetDisplayWidth(column.Width);
    if (column.Label) column.Field->SetDisplayLabel(*column.Label);
    column.Field->SetIndex(column.Index);
    column.Field->SetVisible(true);
  }
}

std::string GetFieldNameByDisplayLabel(const TDataSet& dataset, std::string_view label) {
  for (const TField* field : dataset.Fields())
    if (SameText(ReplaceText(field->DisplayLabel(), "~", " "), ReplaceText(label, "~", " "))) return field->FieldName();
  return "";
}
