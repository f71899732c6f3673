#pragma once

#include "controls/themed/base/wide_strings.h"

// Texts that a form keeps for its components, such as the tips of the day.
class TElStringPool : public TComponent {
  CLASS_OF(TElStringPool, TComponent)
 public:
  using TComponent::TComponent;

  TElWideStringArray& Items() { return items_; }
  void Assign(const TObject& source) override;  // a TStrings

 private:
  TElWideStringArray items_;
};
