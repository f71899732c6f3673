#include "controls/services/properties_by_name.h"

#include "controls/services/string_routines.h"
#include "platform/core/text.h"
#include "platform/data/data_source.h"
#include "platform/data/dataset.h"
#include "platform/data/params.h"
#include "platform/ui/win_control.h"

std::int64_t GetOrdPropertyByName(const TObject* object, std::string_view name, std::int64_t otherwise) {
  const TValue value = object ? GetProperty(*object, name) : TValue();
  return value.Kind == TValue::Integer ? value.AsInteger : otherwise;
}

std::string GetStrPropertyByName(const TObject* object, std::string_view name) {
  const TValue value = object ? GetProperty(*object, name) : TValue();
  return value.Kind == TValue::WideText ? ToNarrow(value.AsWideText).value_or("") : value.AsText;
}

void AssignPublished(TObject& target, const TObject& source) {
  for (const TProperty* property : target.ClassType().Properties()) {
    if (property->Writable())
      property->Set(target, property->Get(source));
    else if (auto* settings = dynamic_cast<TPersistent*>(property->Get(target).AsObject))
      settings->Assign(*property->Get(source).AsObject);
  }
}

static bool SetIfOfKind(TObject& object, std::string_view name, TSet<TPropertyKind> kinds, const TValue& value) {
  const TProperty* property = FindProperty(object, name);
  return property && kinds.Has(property->Type->Kind) && SetProperty(object, name, value);
}

// --- Of a dataset or a control --------------------------------------------------------------------------------

TStrings* GetPictureMasksProperty(const TObject* object) {
  return GetObjectPropertyByName<TStrings>(object, "PictureMasks");
}

TStrings* GetControlTypeProperty(const TObject* object) {
  return GetObjectPropertyByName<TStrings>(object, "ControlType");
}

TDataSource* GetDataSourceProperty(const TObject* object) {
  return GetObjectPropertyByName<TDataSource>(object, "DataSource");
}

TDataSet* GetDataSetProperty(const TObject* object) { return GetObjectPropertyByName<TDataSet>(object, "DataSet"); }

// --- Of a control ---------------------------------------------------------------------------------------------

bool GetControlInfoInDataSetProperty(const TObject* control) {
  return GetOrdPropertyByName(control, "ControlInfoInDataSet", true);
}

bool GetPictureMaskFromDataSetProperty(const TObject* control) {
  return GetOrdPropertyByName(control, "PictureMaskFromDataSet", true);
}

TwwPerformSearchEvent GetOnPerformCustomSearchEvent(const TObject* control) {
  return GetEventByName<TwwPerformSearchEvent>(control, "OnPerformCustomSearch");
}

bool GetWantReturnsProperty(const TObject* control) { return GetOrdPropertyByName(control, "WantReturns"); }

bool GetEditCalculatedProperty(const TObject* control) { return GetOrdPropertyByName(control, "EditCalculated"); }

bool GetBorderStyleProperty(const TObject* control) {
  return GetOrdPropertyByName(control, "BorderStyle", bsNone) != bsNone;
}

bool SetBorderStyleProperty(TControl& control, bool single) {
  return SetIfOfKind(control, "BorderStyle", {pkEnumeration}, single ? bsSingle : bsNone);
}

bool SetDataSourceProperty(TWinControl& control, TDataSource* source) {
  return SetIfOfKind(control, "DataSource", {pkObject}, static_cast<TObject*>(source));
}

std::string GetDataFieldProperty(const TWinControl* control) { return GetStrPropertyByName(control, "DataField"); }

bool SetDataFieldProperty(TWinControl& control, const std::string& name) {
  return SetIfOfKind(control, "DataField", {pkString}, name);
}

// --- Of a dataset ---------------------------------------------------------------------------------------------

TwwInvalidValueEvent GetOnInvalidValueEvent(const TObject* dataset) {
  return GetEventByName<TwwInvalidValueEvent>(dataset, "OnInvalidValue");
}

TStrings* GetLookupFieldsProperty(const TObject* dataset) {
  return GetObjectPropertyByName<TStrings>(dataset, "LookupFields");
}

TStrings* GetLookupLinksProperty(const TObject* dataset) {
  return GetObjectPropertyByName<TStrings>(dataset, "LookupLinks");
}

TParams* GetParamsProperty(const TObject* dataset) { return GetObjectPropertyByName<TParams>(dataset, "Params"); }

bool AssignParamsProperty(TObject& dataset, const TParams& params) {
  TParams* own = GetParamsProperty(&dataset);
  if (own) *own = params;
  return own != nullptr;
}

TDataSource* GetMasterSourceProperty(const TObject* dataset) {
  return GetObjectPropertyByName<TDataSource>(dataset, "MasterSource");
}

std::string GetTableNameProperty(const TObject* dataset) { return GetStrPropertyByName(dataset, "TableName"); }

std::string GetDatabaseNameProperty(const TObject* dataset) { return GetStrPropertyByName(dataset, "DatabaseName"); }

bool SetDatabaseNameProperty(TObject& dataset, const std::string& name) {
  return SetIfOfKind(dataset, "DatabaseName", {pkString}, name);
}

std::string GetSessionNameProperty(const TObject* dataset) { return GetStrPropertyByName(dataset, "SessionName"); }

bool SetSessionNameProperty(TObject& dataset, const std::string& name) {
  return SetIfOfKind(dataset, "SessionName", {pkString}, name);
}

TObject* GetDataBaseProperty(const TObject* dataset) { return GetObjectPropertyByName<TObject>(dataset, "DataBase"); }

bool SetDatabaseProperty(TObject& dataset, TObject* database) {
  return SetIfOfKind(dataset, "Database", {pkObject}, database);
}

TObject* GetConnectionProperty(const TObject* dataset) {
  return GetObjectPropertyByName<TObject>(dataset, "Connection");
}

bool SetConnectionProperty(TObject& dataset, TObject* connection) {
  return SetIfOfKind(dataset, "Connection", {pkObject}, connection);
}

std::string GetConnectionStringProperty(const TObject* dataset) {
  return GetStrPropertyByName(dataset, "ConnectionString");
}

bool SetConnectionStringProperty(TObject& dataset, const std::string& text) {
  return SetIfOfKind(dataset, "ConnectionString", {pkString, pkWideString}, text);
}

int GetCursorLocationProperty(const TObject* dataset) {
  return static_cast<int>(GetOrdPropertyByName(dataset, "CursorLocation"));
}

bool SetCursorLocationProperty(TObject& dataset, int location) {
  return SetIfOfKind(dataset, "CursorLocation", {pkInteger, pkEnumeration}, location);
}

bool SetMaxRecordsProperty(TObject& dataset, int count) {
  return SetIfOfKind(dataset, "MaxRecords", {pkInteger}, count);
}

bool SetStringsPropertyByName(TObject& dataset, const TStrings& lines, std::string_view name) {
  if (dataset.InheritsFrom("TSimpleDataSet")) {  // the dataset inside has them
    auto* inner = GetDataSetProperty(&dataset);
    return inner && SetStringsPropertyByName(*inner, lines, name);
  }
  if (auto* target = GetObjectPropertyByName<TStrings>(&dataset, name)) {
    if (target != &lines) target->Assign(lines);
    return true;
  }
  const TProperty* property = FindProperty(dataset, name);
  if (property && (property->Type->Kind == pkString || property->Type->Kind == pkWideString))
    SetProperty(dataset, name, StringsToPChar(lines, false));
  return false;
}
