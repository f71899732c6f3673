#pragma once

#include <string>
#include <string_view>

#include "platform/core/strings.h"
#include "platform/data/dataset.h"

class TWinControl;

// Settings for each field, which a dataset or a control keeps as lines:
//   Selected      field TAB width TAB title
//   PictureMasks  field TAB mask TAB T or F (AutoFill) TAB T or F (UseWhileEditing)
//   ControlType   field;kind;parameters       "Horse;LookupCombo;HorseCombo"

// Which of the two keeps them: the dataset (null: that of the control's DataSource) when it publishes such lines and
// the control's PictureMaskFromDataSet or ControlInfoInDataSet does not say no, else the control.
TComponent* GetPictureMaskSource(TComponent& control, TDataSet* dataset = nullptr);
TComponent* GetControlTypeSource(TComponent& control, TDataSet* dataset = nullptr);

struct TFieldPictureMask {
  std::string Mask;
  bool AutoFill = true;         // adds the mask's own characters while one types
  bool UseWhileEditing = true;  // checks each character, not only the finished text
};

// Without a line: no mask, and both settings on. Setting an empty mask takes the line out.
TFieldPictureMask GetFieldPictureMask(const TComponent* source, std::string_view field_name);
void SetFieldPictureMask(TComponent* source, const std::string& field_name, const TFieldPictureMask& mask);

struct TControlTypeEntry {
  std::string Kind, Parameters;
};
TControlTypeEntry GetControlTypeEntry(const TComponent* source, std::string_view field_name);  // the last such line

// The control that edits the field, as the lines of `dialog` or of its dataset name it among the components of `owner`.
// Null when there is none.
TWinControl* FindFieldEditControl(TComponent& dialog, const TComponent* owner, const TField* field);
bool IsEditControlTypeName(std::string_view kind);  // CustomEdit, LookupCombo, Combo, RichEdit

int FindSelectedField(const TStrings* selected, std::string_view field_name);  // its line; -1: none
void FieldsToSelected(const TDataSet& dataset, TStrings& selected);            // the visible fields

// Shows just these fields, in this order, with these widths and titles. A width that is no number raises EConvertError
// before anything changes.
void ApplySelectedToFields(TDataSet& dataset, const TStrings& selected);

std::string GetFieldNameByDisplayLabel(const TDataSet& dataset, std::string_view label);  // "~" counts as a blank

// The dataset's ControlType says so or, with `check_contents`, the value does.
bool IsRichTextField(const TField* field, bool check_contents);
