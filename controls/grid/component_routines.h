#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/core/published.h"
#include "platform/core/strings.h"
#include "platform/data/dataset.h"
#include "platform/data/params.h"
#include "platform/ui/form.h"

class TCustomEdit;
class TDataSource;
class TwwController;

// How data controls, their grids and their datasets deal with each other without knowing each other's classes: by the
// names of published properties and of classes (TObject::InheritsFrom), and by lines of settings for each field.

// --- Published properties by name ---------------------------------------------------------------------------
// Of any object, also null. `otherwise` when there is no such property. SetProperty (published.h) writes them.

std::int64_t GetOrdPropertyByName(const TObject* object, std::string_view name, std::int64_t otherwise = 0);
std::string GetStrPropertyByName(const TObject* object, std::string_view name);

template <class T>
T* GetObjectPropertyByName(const TObject* object, std::string_view name) {
  return object ? dynamic_cast<T*>(GetProperty(*object, name).AsObject) : nullptr;
}

// Unassigned when the event is missing or has other arguments.
template <class Event>
Event GetEventByName(const TObject* object, std::string_view name) {
  return object ? Event(GetProperty(*object, name).AsEvent) : Event();
}

inline TStrings* GetPictureMasksProperty(const TObject* object) {
  return GetObjectPropertyByName<TStrings>(object, "PictureMasks");
}
inline TStrings* GetControlTypeProperty(const TObject* object) {
  return GetObjectPropertyByName<TStrings>(object, "ControlType");
}
TDataSource* GetDataSourceProperty(const TObject* object);
bool SetBorderStyleProperty(TControl& control, bool single);  // bsSingle or bsNone; false: it has none

// Gives a dataset lines of text (SQL, Lines). True: it keeps them as lines. A property that is one text gets them with
// line ends between; that, and a missing property, is false.
bool SetStringsPropertyByName(TObject& dataset, const TStrings& lines, std::string_view name);

// --- Filters of datasets ------------------------------------------------------------------------------------
// A dataset that asks the program about each record publishes OnFilterOptions.

enum TwwOnFilterOption { ofoEnabled, ofoShowHourGlass, ofoCancelOnEscape };
ENUM_NAMES(TwwOnFilterOption, ofoEnabled, ofoShowHourGlass, ofoCancelOnEscape)
using TwwOnFilterOptions = TSet<TwwOnFilterOption>;

TwwOnFilterOptions GetFilterOptionsProperty(const TDataSet& dataset);  // without the property: as Filtered says
void SetFilterOptionsEnabled(TDataSet& dataset, bool enabled);

// Asked now and then while records are filtered: has the user pressed Escape? Then the filter is off. Other keys wait.
bool CheckFilterEscape(TDataSet& dataset);

// The values of a record that is not the active one, by field name.
using TwwParamGetter = std::function<TParam(const std::string& field_name)>;
inline TParam InvokeParamGetter(const TwwParamGetter& getter, const std::string& field_name) {
  return getter ? getter(field_name) : TParam();
}

// --- Where a component is -----------------------------------------------------------------------------------

bool IsInGrid(const TControl& control);  // its parent is one
bool IsInDataInspector(const TControl& control);
TCustomForm* GetOwnerForm(TComponent* component);  // the first among itself and its owners
TComponent* GetOwnerFormOrFrame(TComponent* component);  // or the frame that comes before it

// For a control's SetController: leaves the old controller's list and joins the new one's. Null: none. The control
// clears `field` in its Notification when the controller goes.
void AssignController(TwwController*& field, TwwController* controller, TComponent& component);

// --- Settings for each field --------------------------------------------------------------------------------
// A dataset or a control keeps them as lines:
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

// --- Fields and texts ---------------------------------------------------------------------------------------

inline bool IsCalculatedOrLookupField(const TField& field) { return field.Calculated() || field.Lookup(); }
bool IsNumericFieldType(TFieldType type);     // without ftBCD
bool IsSearchableFieldType(TFieldType type);  // has a text

// Can a field hold what is typed? A search needs a text besides, for numbers, dates and times.
bool IsValidTextForDataType(TFieldType type, std::string_view text);
inline bool IsValidTextForField(const TField& field, std::string_view text) {
  return IsValidTextForDataType(field.DataType(), text);
}
bool IsValidSearchTextForField(const TField* field, std::string_view text);

// The dataset's ControlType says so or, with `check_contents`, the value does.
bool IsRichTextField(const TField* field, bool check_contents);
std::string RichTextToPlainText(std::string_view rtf);  // any other text stays as it is

// --- Texts and picture masks (picture_mask.h) ---------------------------------------------------------------

bool IsValidPictureText(const std::string& mask, const std::string& text);  // complete, or empty

// One character typed into an edit with a mask: puts the text right and the caret behind it, or beeps, and sets `key`
// to 0. False, with nothing done: the mask has no say, in the middle of a text and for control characters.
bool ApplyPictureMaskKey(TCustomEdit& edit, const std::string& mask, bool auto_fill, char& key);

// Before a post: the first field whose value does not fit its mask gets the focus, `report` hears of it, and
// EDatabaseError is raised.
void ValidateDataSetPictureMasks(TDataSet& dataset, const std::function<void(TField&)>& report = {});
