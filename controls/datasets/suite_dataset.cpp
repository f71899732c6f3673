/*
 * Reads one field of the current record into a parameter, with calculated and lookup fields traced
 * to the field that holds their value.
 */
#include "controls/datasets/suite_dataset.h"

#include "controls/services/field_texts.h"
#include "controls/services/intl.h"

TParam ReadFilterField(const TField& field, TwwLookupTables& tables) {
  const TField* source = &field;
  if (IsCalculatedOrLookupField(field))
    source = tables.FindLookupResultField(
        field, [&](const std::string& name) { return ReadFilterField(field.DataSet()->FieldByName(name), tables); });
  TParam param;
  if (!source) return param;
  if (dynamic_cast<const TBlobField*>(source)) {
    // The setting counts one byte more than is kept: 8 leaves seven bytes, and 1 or less an empty
    // text.
    const auto room = static_cast<std::size_t>(std::max(GlobalIntl().FilterMemoSize(), 1));
    param.SetAsString(source->AsString().substr(0, room - 1));
  } else {
    param.DataType = source->DataType() == ftAutoInc ? ftInteger : source->DataType();
    if (!source->IsNull()) param.SetValue(source->Value());
  }
  return param;
}
