#include "controls/themed/base/wide_strings.h"

#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/strings.h"
#include "platform/core/text.h"

PUBLISHED(TElWideStrings) {}
PUBLISHED(TElWideStringArray) {}

void TElWideStrings::Assign(const TObject& source) {
  if (&source == this) return;
  if (auto* wide = dynamic_cast<const TElWideStrings*>(&source)) {
    Clear();
    for (int i = 0; i < wide->Count(); ++i) Add(wide->Get(i));
  } else if (auto* narrow = dynamic_cast<const TStrings*>(&source)) {
    Clear();
    for (int i = 0; i < narrow->Count(); ++i) Add(ToWide(narrow->Get(i)));
  } else {
    inherited::Assign(source);
  }
}

std::u16string TElWideStringArray::Get(int index) const {
  if (index < 0) throw EStringListError(Format("List index out of bounds (%d)", index));
  return index < Count() ? items_[static_cast<std::size_t>(index)] : u"";
}

int TElWideStringArray::Add(const std::u16string& text) {
  items_.push_back(text);
  return Count() - 1;
}
