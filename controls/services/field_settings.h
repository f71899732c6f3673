#pragma once

#include <string>
#include <string_view>

#include "platform/core/strings.h"
#include "platform/data/dataset.h"

class TWinControl;

// Settings for each field, which a dataset or a control keeps as lines:
//   Selected      field TAB width TAB title TAB T or F (read-only) TAB group
//   PictureMasks  field TAB mask TAB T or F (AutoFill) TAB T or F (UseWhileEditing)
//   ControlType   field;kind;parameters       "Horse;LookupCombo;HorseCombo"

// Who keeps the lines that hold for a control: the dataset (null: that of the control's DataSource), when it publishes
// such lines and the control's PictureMaskFromDataSet or ControlInfoInDataSet is not false, else the control itself.
TComponent* GetPictureMaskSource(TComponent& control, TDataSet* dataset = nullptr);
TComponent* GetControlTypeSource(TComponent& control, TDataSet* dataset = nullptr);

struct TFieldPictureMask {
  std::string Mask;
  bool AutoFill = true;         // the mask's own characters are added while one types
  bool UseWhileEditing = true;  // each character is checked, not only the finished text
};

// A field without a line has no mask. Setting an empty mask deletes the line.
TFieldPictureMask GetFieldPictureMask(const TComponent* source, std::string_view field_name);
void SetFieldPictureMask(TComponent* source, const std::string& field_name, const TFieldPictureMask& mask);

struct TControlTypeEntry {
  std::string Kind, Parameters;
};
TControlTypeEntry GetControlTypeEntry(const TComponent* source, std::string_view field_name);  // the last such line

// The control that edits the field in a dialog: ControlType lines of the dialog, or of the field's dataset, name one of
// the owner's components. Null when they name none.
TWinControl* FindFieldEditControl(TComponent& dialog, const TComponent* owner, const TField* field);
bool IsEditControlTypeName(std::string_view kind);  // CustomEdit, LookupCombo, Combo, RichEdit

// The field has rich text, as the dataset's ControlType says or, with `check_contents`, the value itself.
bool IsRichTextField(const TField* field, bool check_contents);

// --- Selected ----------------------------------------------------------------------------------------------
// Which fields a grid or a lookup list shows, in which order and how: one line a column, with its width in characters.
// The last two parts may be missing, and the title, which is the field's DisplayLabel then. "~" in a title begins a new
// line. Neighbours with the same group have a title in common above their own.

enum TSelectedPart { spFieldName, spWidth, spTitle, spReadOnly, spGroup };

std::string GetSelectedPart(const TStrings& selected, int line, TSelectedPart part);  // empty for a missing one
int GetSelectedWidth(const TStrings& selected, int line, int otherwise);  // when it is no number: `otherwise`

int FindSelectedField(const TStrings* selected, std::string_view field_name);  // the field's line, or -1

// The part in the line of a field: false, and `value` stays, when there is none.
bool GetSelectedField(const TStrings& selected, std::string_view field_name, TSelectedPart part, std::string& value);

// Replaces one part and writes all the others, too: a title that was missing is an empty one then. `line` -1: that of
// the field, if there is one.
void UpdateSelectedField(TStrings& selected, std::string_view field_name, const std::string& value, int line,
                         TSelectedPart part);
void SetSelectedWidth(TStrings& selected, int line, int width);  // what is missing stays so

void FieldsToSelected(const TDataSet& dataset, TStrings& selected);  // the visible fields

// Makes just the fields of these lines visible, in their order, with their widths and titles. A width that is no number
// raises EConvertError before anything changes.
void ApplySelectedToFields(TDataSet& dataset, const TStrings& selected);

std::string GetFieldNameByDisplayLabel(const TDataSet& dataset, std::string_view label);  // "~" counts as a blank
