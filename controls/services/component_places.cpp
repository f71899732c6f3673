#include "controls/services/component_places.h"

#include <algorithm>

#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"

bool IsInGrid(const TControl& control) { return control.Parent() && control.Parent()->InheritsFrom("TCustomGrid"); }

bool IsInDataInspector(const TControl& control) {
  return control.Parent() && control.Parent()->InheritsFrom("TwwDataInspector");
}

TComponent* GetOwnerFormOrFrame(TComponent* component) {
  while (component && !dynamic_cast<TCustomForm*>(component) && !component->InheritsFrom("TCustomFrame"))
    component = component->Owner();
  return component;
}

std::vector<TComponent*>* GetControlListProperty(TComponent* controller) {
  auto* own = dynamic_cast<TwwController*>(controller);
  return own ? &own->ControlList() : nullptr;
}

void AssignController(TwwController*& field, TwwController* controller, TComponent& component) {
  if (field == controller) return;
  if (field) std::erase(field->ControlList(), &component);
  field = controller;
  if (!controller) return;
  controller->FreeNotification(&component);
  controller->ControlList().push_back(&component);
  if (auto* effects = GetObjectPropertyByName<TPersistent>(&component, "ButtonEffects"))
    effects->Assign(controller->ButtonEffects());
}
