/*
 * Decides whether a linked field takes typing and asks its source for edit state; BeginTyping and
 * TakesTypingNow both rest on CanTypeInto.
 */
#include "controls/edit/typing.h"

#include "controls/services/field_texts.h"

bool CanTypeInto(const TFieldDataLink& link) {
  const TField* field = link.Field();
  // These fields skip the link's CanModify; the read-only flags and the dataset decide.
  if (!field || !IsCalculatedOrLookupField(*field)) return link.CanModify();
  return !link.ReadOnly() && !field->ReadOnly() && link.DataSet()->CanModify();
}

bool TakesTypingNow(const TFieldDataLink& link) { return link.TDataLink::Editing() && CanTypeInto(link); }

bool BeginTyping(TFieldDataLink& link) {
  if (CanTypeInto(link)) link.TDataLink::Edit();
  return TakesTypingNow(link);
}

void FocusWhenAsked(TFieldDataLink& link, TWinControl& control) {
  // Holds a reference: `control` must outlive this handler.
  link.OnFocusControl = [&control](TObject*) {
    if (control.CanFocus()) control.SetFocus();
  };
}
