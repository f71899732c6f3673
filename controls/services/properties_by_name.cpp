#include "controls/services/properties_by_name.h"

#include "controls/services/string_routines.h"
#include "platform/data/data_source.h"
#include "platform/data/dataset.h"
#include "platform/ui/control.h"

std::int64_t GetOrdPropertyByName(const TObject* object, std::string_view name, std::int64_t otherwise) {
  const TValue value = object ? GetProperty(*object, name) : TValue();
  return value.Kind == TValue::Integer ? value.AsInteger : otherwise;
}

std::string GetStrPropertyByName(const TObject* object, std::string_view name) {
  return object ? GetProperty(*object, name).AsText : "";
}

TDataSource* GetDataSourceProperty(const TObject* object) {
  return GetObjectPropertyByName<TDataSource>(object, "DataSource");
}

bool SetBorderStyleProperty(TControl& control, bool single) {
  return SetProperty(control, "BorderStyle", single ? bsSingle : bsNone);
}

bool SetStringsPropertyByName(TObject& dataset, const TStrings& lines, std::string_view name) {
  if (dataset.InheritsFrom("TSimpleDataSet")) {  // the dataset inside has them
    auto* inner = GetObjectPropertyByName<TDataSet>(&dataset, "DataSet");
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
