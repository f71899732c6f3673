#include "controls/services/locate.h"

#include "controls/services/date_text.h"
#include "controls/services/field_texts.h"
#include "controls/services/index_search.h"
#include "controls/services/intl.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

namespace {

// Tests one record after the other.
class TFieldTest {
 public:
  TFieldTest(TField& field, const std::string& value, TwwLocateMatchType match, bool case_sensitive)
      : field_(field),
        value_(case_sensitive ? value : UpperCase(value)),
        match_(match),
        case_sensitive_(case_sensitive),
        by_number_(match == mtExactMatch && IsFloatField(field) && !value.empty()) {
    if (by_number_) number_ = TryStrToFloat(value);
  }

  bool Matches() const {
    std::string text = field_.AsString();
    if (by_number_) return number_ && TryStrToFloat(text) == number_;  // by its text, where 0.1 + 0.2 is 0.3
    if (dynamic_cast<TBlobField*>(&field_)) text = RichTextToPlainText(text);
    return MatchFieldText(text, value_, match_, case_sensitive_);
  }

 private:
  TField& field_;
  std::string value_;
  TwwLocateMatchType match_;
  bool case_sensitive_, by_number_;
  std::optional<double> number_;
};

// The dataset's Locate finds whole values and the beginnings of texts, in fields that are stored in the table.
bool CanLocate(const TField& field, const std::string& value, TwwLocateMatchType match) {
  if (value.empty() || match == mtPartialMatchAny || IsCalculatedOrLookupField(field)) return false;
  if (match == mtExactMatch && value.back() == ' ') return false;         // keys do not keep it
  if (match == mtPartialMatchStart && value.back() == '*') return false;  // Locate takes it off
  if (dynamic_cast<const TBlobField*>(&field) || field.DataType() == ftBoolean) return false;
  return match == mtExactMatch || field.DataType() == ftString;
}

bool Locate(TField& field, const std::string& value, TwwLocateMatchType match, bool case_sensitive) {
  if (!IsValidTextForField(field, value)) return false;
  // A search by key would cut the value to the field's size, and find a text that only begins so.
  if (field.DataType() == ftString && static_cast<int>(value.size()) > field.Size()) return false;
  TLocateOptions options;
  if (!case_sensitive) options += {loCaseInsensitive};
  if (match == mtPartialMatchStart) options += {loPartialKey};
  return field.DataSet()->Locate(field.FieldName(), {value}, options);
}

// Brings the dataset back to where the search began, unless it found something.
class TReturn {
 public:
  explicit TReturn(TDataSet& dataset) : dataset_(dataset), start_(dataset.Bookmark()) {}
  void Stay() { start_.clear(); }
  void Go() {
    if (!start_.empty() && dataset_.Active()) dataset_.GotoBookmark(std::exchange(start_, {}));
  }
  ~TReturn() {
    Reported([this] { Go(); });
  }

 private:
  TDataSet& dataset_;
  TBookmark start_;
};

bool Scan(TDataSet& dataset, bool from_first, const TFieldTest& test) {
  const TBusyCursor hourglass;
  const TControlsDisabled quiet(dataset);
  TReturn start(dataset);
  if (from_first) dataset.First();
  bool found = from_first && test.Matches();
  while (!found) {
    dataset.Next();
    if (dataset.Eof() || dataset.Bof()) break;  // a handler that begins anew each time would have it search for ever
    found = test.Matches();
  }
  if (found) {
    start.Stay();
    dataset.UpdateCursorPos();
    dataset.Resync({rmExact, rmCenter});
  }
  start.Go();
  return found;
}

// Finds the next record that begins with the text, in a dataset in the order of the field. Such records stand together:
// behind one of them it is the very next record, and from anywhere else the first of them.
bool NextInOrder(TField& field, const std::string& value, bool case_sensitive) {
  TDataSet& dataset = *field.DataSet();
  const TFieldTest test(field, value, mtPartialMatchStart, case_sensitive);
  const TControlsDisabled quiet(dataset);
  const TBookmark before = dataset.Bookmark();
  TReturn start(dataset);
  const bool found = test.Matches() ? dataset.MoveBy(1) == 1 && test.Matches()
                                    : Locate(field, value, mtPartialMatchStart, case_sensitive) &&
                                          dataset.CompareBookmarks(dataset.Bookmark(), before) > 0;
  if (found) start.Stay();
  start.Go();
  return found;
}

}  // namespace

bool LocateFieldValue(bool from_first, TDataSet& dataset, const std::string& field_name, const std::string& value,
                      TwwLocateMatchType match, bool case_sensitive, bool use_locate) {
  const TBusy alive(&dataset);
  dataset.CheckBrowseMode();
  TField* field = dataset.FindField(field_name);
  if (!field) {
    MessageDlg("Field " + field_name + " not found.", mtWarning, {mrOk});
    return false;
  }
  if (dataset.IsEmpty()) return false;
  if (!use_locate && GlobalIntl().ADO().UseLocateWhenFindingValue())
    use_locate = dataset.InheritsFrom("TCustomADODataSet");
  if (CanLocate(*field, value, match)) {
    const bool by_key = FieldsMapToIndex(dataset, field_name, case_sensitive);
    if (from_first && (use_locate || by_key)) return Locate(*field, value, match, case_sensitive);
    if (by_key && match == mtPartialMatchStart) return NextInOrder(*field, value, case_sensitive);
    if (by_key && !TFieldTest(*field, value, match, case_sensitive).Matches())
      return Locate(*field, value, match, case_sensitive);
  }
  return Scan(dataset, from_first, TFieldTest(*field, value, match, case_sensitive));
}

bool FindFieldValue(TDataSet& dataset, const std::string& value, const std::string& field_name,
                    TwwLocateMatchType match, bool case_sensitive) {
  const std::string text = dataset.FieldByName(field_name).AsString();
  if (!dataset.IsEmpty() && (case_sensitive ? text == value : SameText(text, value))) return true;
  return LocateFieldValue(true, dataset, field_name, value, match, case_sensitive);
}

bool MatchFieldText(std::string_view field_text, std::string_view value, TwwLocateMatchType match,
                    bool case_sensitive) {
  const std::string folded = case_sensitive ? std::string() : UpperCase(field_text);
  if (!case_sensitive) field_text = folded;
  if (match == mtExactMatch) return field_text == value;
  if (value.empty()) return false;
  return match == mtPartialMatchStart ? field_text.starts_with(value) : field_text.find(value) != field_text.npos;
}

bool IsFloatField(const TField& field) {
  return field.DataType() == ftFloat || field.DataType() == ftCurrency || field.DataType() == ftBCD;
}
