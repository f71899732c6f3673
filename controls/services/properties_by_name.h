#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/core/published.h"
#include "platform/core/strings.h"

class TControl;
class TDataSource;

// How data controls, their grids and their datasets deal with each other without knowing each other's classes: by the
// names of published properties.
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
