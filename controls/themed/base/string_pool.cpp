/*
 * Keeps a list of texts and carries it through descriptions as the extra property Items.Strings.
 */
#include "controls/themed/base/string_pool.h"

#include "platform/core/published.h"
#include "platform/core/strings.h"
#include "platform/core/text.h"

PUBLISHED(TElStringPool) { OBJECT(Items); }

void TElStringPool::Assign(const TObject& source) {
  // Takes any TStrings; other sources go to the base class.
  dynamic_cast<const TStrings*>(&source) ? items_.Assign(source) : inherited::Assign(source);
}

bool TElStringPool::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "Items.Strings")) return inherited::ReadUnpublished(name, value);
  items_.ReadData(value);
  return true;
}

std::vector<std::pair<std::string, TValue>> TElStringPool::WriteUnpublished() const {
  // An empty list writes no property at all.
  if (items_.Count() == 0) return {};
  return {{"Items.Strings", items_.WriteData()}};
}
