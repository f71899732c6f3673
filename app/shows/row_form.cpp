#include "app/shows/row_form.h"

#include <algorithm>
#include <ranges>

#include "app/book/book.h"
#include "app/common/message_box.h"
#include "app/common/onward.h"
#include "app/lists/list_editors.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/db_edit.h"
#include "controls/edit/lookup_combo.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/data/data_source.h"
#include "platform/data/dataset.h"
#include "platform/ui/application.h"
#include "platform/ui/refusal.h"
#include "platform/ui/session_end.h"

PUBLISHED(TVisitRowForm) {
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  COMPONENT(DataSource1);
  HANDLER(FormKeyDown);
  HANDLER(FormCloseQuery);
}

namespace {

// What a row holds: "ClassNum;Place".
std::string FieldsOf(const TDataSet& rows) {
  std::string names;
  for (const TField* field : rows.Fields())
    if (field->FieldKind() == fkData && field->FieldName() != "StoredNum")
      names += (names.empty() ? "" : ";") + field->FieldName();
  return names;
}

int CountChanges(const TVariants& before, const TVariants& now) {
  int count = 0;
  for (std::size_t i = 0; i < now.size(); ++i) count += now[i] != before[i];
  return count;
}

}  // namespace

bool TVisitRowForm::EditRow(const std::string& keys) {
  TDataSet& rows = *DataSource1->DataSet();
  fields_ = FieldsOf(rows);
  before_ = rows.FieldValues(fields_);
  const TVariants about = rows.FieldValues(keys);
  const std::string name = TBook::NameOfRow(rows);
  // One that the end of the session has cut off, before it had a horse, has nothing to keep.
  const bool replaces = rows.State() == dsEdit && std::ranges::none_of(about | std::views::take(2), &TVariant::IsNull);
  OkBtn->OnRefused = [this](TObject*) {
    if (dynamic_cast<TwwDBLookupCombo*>(ActiveControl()) && !HasRefused()) Post(OkBtn, [this] { OkBtn->Click(); });
  };
  const bool accepted = ShowModal() == mrOk;
  if (accepted && replaces) {
    const TVariants about_now = rows.FieldValues(keys);
    const bool same = about_now[0] == about[0];
    const int changed = same ? CountChanges(about, about_now) : CountChanges(before_, rows.FieldValues(fields_));
    const auto names = Split(keys, ';');
    const bool named_anew = HasTyped(names[0]) && HasTyped(names[1]) && (!same || about_now[1] != about[1]);
    if ((changed > 1 || named_anew) &&
        TMsgForm::ShowMsg(Format(LoadStr(txKeepBoth), name), {mbYes, mbNo}, mrNo) != mrNo)
      KeepBoth();
  }
  if (saves_visit_) Post(&rows, [] { PressInFront('s'); });
  return accepted;
}

bool TVisitRowForm::HasNamed(const std::string& field) const {
  const TField* name = DataSource1->DataSet()->FindField(field);
  return name && (HasTyped(field) || name->OldValue() != name->Value());
}

// Money that she has passed with Tab was the other's; so were points, unless they follow the place. Judges behind
// the last one that she has touched stay with the other one.
void TVisitRowForm::KeepBoth() {
  TDataSet& rows = *DataSource1->DataSet();
  const TVariants another = rows.FieldValues(fields_);
  const TField* system = rows.FindField("PointSystemNum");
  const bool passed_points = system && system->AsInteger() <= 1 && !HasTyped("ClassPoints");
  const auto names = Split(fields_, ';');
  char last_judge = '0';
  for (const std::string_view name : names)
    if (name.starts_with("Judge") && HasNamed(std::string(name))) last_judge = std::max(last_judge, name.back());
  DataSource1->SetDataSet(nullptr);  // the points are not to follow the place once more
  rows.Cancel();
  rows.Insert();
  for (std::size_t i = 0; i < names.size(); ++i) {
    TField& field = rows.FieldByName(names[i]);
    const bool adds_up = field.DataType() == ftCurrency || (passed_points && field.DataType() == ftFloat);
    if (names[i].starts_with("Judge") && last_judge > '0' && names[i].back() > last_judge) continue;
    if (!adds_up || another[i] != before_[i] || HasTyped(names[i])) field.SetValue(another[i]);
  }
}

bool TVisitRowForm::HasRefusedName(const TwwDBLookupCombo& combo) {
  return std::ranges::any_of(combo.NotListed(), [](unsigned char c) { return c > '9'; });
}

// A hint would have gone before she looks up, and the next row stand in place of this one. The Enter that is meant to
// open that one adds the name. "3" is none: it was for the next field.
bool TVisitRowForm::HasRefused(TWinControl& among) {
  for (;;) {
    const std::string refused = RefusalToTell(among);
    if (refused.empty()) return false;
    auto* combo = dynamic_cast<TwwDBLookupCombo*>(ActiveControl());
    if (!combo || !HasRefusedName(*combo)) {
      Tell(refused);
      if (auto* edit = dynamic_cast<TwwDBCustomEdit*>(ActiveControl())) edit->SelectAll();  // of "25w" there is 25 left
      return true;
    }
    if (!OfferNewName(*combo)) return true;
  }
}

// Writes what is being typed into the row, also when nobody can be asked any more.
bool TVisitRowForm::Changed() {
  try {
    DataSource1->DataSet()->DataEvent(deUpdateRecord);
  } catch (const Exception&) {
    return true;  // it does not fit
  }
  return DataSource1->DataSet()->FieldValues(fields_) != before_;
}

// Not by way of the Cancel button: who goes on types where she was.
bool TVisitRowForm::DialogKey(int key, TShiftState shift) {
  if (key == VK_ESCAPE && shift.Empty()) return Close(), true;
  return inherited::DialogKey(key, shift);
}

// Alt+A and Alt+S are the visit's: she believes that this row is in, and would write the next one, or the next visit,
// over it.
bool TVisitRowForm::DialogChar(char letter) {
  const bool saves = LowerCase(letter) == 's', adds = LowerCase(letter) == 'a';
  if (!saves && !adds) return inherited::DialogChar(letter);
  if (HasRefused()) return true;
  const bool changed = Changed();
  if (changed && Missing(*DataSource1->DataSet())) return OkBtn->OnClick(OkBtn), true;
  if (adds && !changed) return inherited::DialogChar(letter);
  changed ? OkBtn->Click() : Close();  // one Enter too many has opened it
  saves_visit_ = saves && ModalResult() != mrNone;
  return true;
}

// An Escape that the field would take for itself, to go back to what it held before. Where that was nothing, it would
// only lose what she has typed, and a Yes to the next question means all of it.
void TVisitRowForm::FormKeyDown(TObject*, int& key, TShiftState shift) {
  const auto* edit = dynamic_cast<const TwwDBCustomEdit*>(ActiveControl());
  if (edit && edit->Field() && key >= '0' && !shift.Has(ssAlt)) typed_.insert(edit->Field()->FieldName());
  if (key != VK_ESCAPE || !shift.Empty() || !edit) return;
  if (edit->Field() && DataSource1->DataSet()->State() == dsEdit && !edit->Field()->OldValue().IsNull()) return;
  key = 0;
  Close();
}

void TVisitRowForm::FormCloseQuery(TObject*, bool& can_close) {
  if (ModalResult() == mrOk || !Changed() || NobodyToAsk()) return;
  const int answer = AskToSave();
  if (answer == mrYes) OkBtn->Click();  // which says what is missing
  can_close = answer == mrNo || ModalResult() == mrOk;
}
