#include "controls/themed/base/string_pool.h"

#include "platform/core/published.h"
#include "platform/core/strings.h"

PUBLISHED(TElStringPool) { OBJECT(Items); }

void TElStringPool::Assign(const TObject& source) {
  dynamic_cast<const TStrings*>(&source) ? items_.Assign(source) : inherited::Assign(source);
}
