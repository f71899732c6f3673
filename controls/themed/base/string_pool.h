#pragma once

#include "controls/themed/base/wide_strings.h"

// Texts that a form keeps for its components, such as the tips of the day. In a description:
// Items.Strings=("First" "Second").
class TElStringPool : public TComponent {
  CLASS_OF(TElStringPool, TComponent)
 public:
  using TComponent::TComponent;

  TElWideStringArray& Items() { return items_; }
  void Assign(const TObject& source) override;  // a TStrings

  bool ReadUnpublished(std::string_view name, const TValue& value) override;
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;

 private:
  TElWideStringArray items_;
};
