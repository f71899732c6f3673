#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "app/book/texts.h"
#include "platform/core/variant.h"
#include "platform/ui/form.h"

class TDataSet;
class TDataSource;
class TmeFocusImage;
class TwwDBLookupCombo;

// A dialog for one row of the visit that is being written: a class result or a cost. The row is in edit or insert state
// and stays so. What was filled in never goes by Cancel, Escape or the close box without a question.
class TVisitRowForm : public TForm {
  CLASS_OF(TVisitRowForm, TForm)
 public:
  using TForm::TForm;

  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;
  TDataSource* DataSource1 = nullptr;  // the rows

  void FormKeyDown(TObject*, int& key, TShiftState shift);
  void FormCloseQuery(TObject*, bool& can_close);

 protected:
  // True when the user said Ok. Whoever meant Add and pressed Change has written another row over this one: she is
  // asked, and can keep both. `keys` say what a row is about. It is another one when the first of them differs and
  // anything else besides, or when two of the others do; also when the first two were both typed and one of them
  // differs: who corrects a horse, or an amount, does not type the class, or the kind of cost, again.
  bool EditRow(const std::string& keys);
  bool DialogKey(int key, TShiftState shift) override;
  bool DialogChar(char letter) override;
  bool HasRefused() { return HasRefused(*this); }
  bool HasRefused(TWinControl& among);  // one of these fields has not taken what was typed, and she has been told
  static bool HasRefusedName(const TwwDBLookupCombo& combo);  // that is not listed; a number or a day is none
  bool HasTyped(std::string_view field) const { return typed_.contains(field); }
  bool HasNamed(const std::string& field) const;  // typed, or chosen from a list or with New
  virtual std::optional<TTextNumber> Missing(const TDataSet&) const { return {}; }  // what Ok would say

 private:
  bool Changed();
  void KeepBoth();

  std::string fields_;                        // what a row holds
  TVariants before_;                          // the row as it was opened
  std::set<std::string, std::less<>> typed_;  // the fields that she has written in
  bool saves_visit_ = false;
};
