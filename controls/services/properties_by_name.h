#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/core/published.h"
#include "platform/core/strings.h"

class TControl;
class TDataSet;
class TDataSource;
class TField;
class TParams;
class TWinControl;

// Data controls, their grids and their datasets read and write each other's published properties by name, so that none
// needs to know the other's class. SetProperty (published.h) writes any property.

// The object may be null. `otherwise` is the answer when it has no such property.
std::int64_t GetOrdPropertyByName(const TObject* object, std::string_view name, std::int64_t otherwise = 0);
std::string GetStrPropertyByName(const TObject* object, std::string_view name);

// Copies all published properties from another object of the same class.
void AssignPublished(TObject& target, const TObject& source);

template <class T>
T* GetObjectPropertyByName(const TObject* object, std::string_view name) {
  return object ? dynamic_cast<T*>(GetProperty(*object, name).AsObject) : nullptr;
}

// Unassigned when the event is missing or has other arguments.
template <class Event>
Event GetEventByName(const TObject* object, std::string_view name) {
  return object ? Event(GetProperty(*object, name).AsEvent) : Event();
}

// --- The properties that the suite asks for -------------------------------------------------------------------
// An object without the property answers null, an empty text, 0 or false, unless a comment says otherwise. A setter
// answers false for such an object, and for one whose property is of another kind.

using TwwInvalidValueEvent = TEvent<TDataSet*, TField*>;
// The sender, its lookup table, the field to search and the text to find there; whether that text is a stored key and
// not what one types; and whether the handler has found a record and moved the table there.
using TwwPerformSearchEvent = TEvent<TObject*, TDataSet*, const std::string&, const std::string&, bool, bool&>;

// Of a dataset or a control.
TStrings* GetPictureMasksProperty(const TObject* object);
TStrings* GetControlTypeProperty(const TObject* object);
TDataSource* GetDataSourceProperty(const TObject* object);
TDataSet* GetDataSetProperty(const TObject* object);

// Of a control.
bool GetControlInfoInDataSetProperty(const TObject* control);    // true without it
bool GetPictureMaskFromDataSetProperty(const TObject* control);  // true without it
TwwPerformSearchEvent GetOnPerformCustomSearchEvent(const TObject* control);
bool GetWantReturnsProperty(const TObject* control);
bool GetEditCalculatedProperty(const TObject* control);
bool GetBorderStyleProperty(const TObject* control);          // the control has a border
bool SetBorderStyleProperty(TControl& control, bool single);  // bsSingle or bsNone
bool SetDataSourceProperty(TWinControl& control, TDataSource* source);
std::string GetDataFieldProperty(const TWinControl* control);
bool SetDataFieldProperty(TWinControl& control, const std::string& name);

// Of a dataset.
TwwInvalidValueEvent GetOnInvalidValueEvent(const TObject* dataset);
TStrings* GetLookupFieldsProperty(const TObject* dataset);
TStrings* GetLookupLinksProperty(const TObject* dataset);
TDataSource* GetMasterSourceProperty(const TObject* dataset);
TParams* GetParamsProperty(const TObject* dataset);
bool AssignParamsProperty(TObject& dataset, const TParams& params);
std::string GetTableNameProperty(const TObject* dataset);
std::string GetDatabaseNameProperty(const TObject* dataset);
bool SetDatabaseNameProperty(TObject& dataset, const std::string& name);
std::string GetSessionNameProperty(const TObject* dataset);
bool SetSessionNameProperty(TObject& dataset, const std::string& name);

// Of the datasets of other engines.
TObject* GetDataBaseProperty(const TObject* dataset);
bool SetDatabaseProperty(TObject& dataset, TObject* database);
TObject* GetConnectionProperty(const TObject* dataset);
bool SetConnectionProperty(TObject& dataset, TObject* connection);
std::string GetConnectionStringProperty(const TObject* dataset);
bool SetConnectionStringProperty(TObject& dataset, const std::string& text);  // narrow or wide
int GetCursorLocationProperty(const TObject* dataset);
bool SetCursorLocationProperty(TObject& dataset, int location);
bool SetMaxRecordsProperty(TObject& dataset, int count);

// Gives a dataset lines of text, such as SQL. True: the property has lines. False: it is one text, which has them with
// line ends between now, or it is missing.
bool SetStringsPropertyByName(TObject& dataset, const TStrings& lines, std::string_view name);
