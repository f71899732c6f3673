#include "controls/edit/typing.h"

#include "controls/services/field_texts.h"
#include "platform/core/text.h"
#include "platform/data/field_data_link.h"

bool BeginsWith(std::string_view text, std::string_view start) {
  return text.size() >= start.size() && SameText(text.substr(0, start.size()), start);
}

bool CanTypeInto(const TFieldDataLink& link) {
  const TField* field = link.Field();
  if (!field || !IsCalculatedOrLookupField(*field)) return link.CanModify();
  return !link.ReadOnly() && !field->ReadOnly() && link.DataSet()->CanModify();
}

bool TakesTypingNow(const TFieldDataLink& link) { return link.TDataLink::Editing() && CanTypeInto(link); }

bool BeginTyping(TFieldDataLink& link) {
  if (CanTypeInto(link)) link.TDataLink::Edit();
  return TakesTypingNow(link);
}
