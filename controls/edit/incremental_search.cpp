/*
 * Searches a dataset while the user types and can complete the text from the record found. Typing
 * and pasting start a timer; FlushSearch runs when it fires, or earlier when a key that does not
 * edit arrives, and SearchDataSet then asks the custom event or a TSearch. The running timer
 * doubles as the sign that typed text is waiting. last_search_text_ keeps an unchanged text from
 * being searched again, and erased_ keeps the completion from restoring what the user has just
 * deleted.
 */
#include "controls/edit/incremental_search.h"

#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/index_search.h"
#include "controls/services/locate.h"
#include "controls/services/painting_routines.h"
#include "controls/services/picture_input.h"
#include "controls/services/properties_by_name.h"
#include "controls/services/table_services.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"
#include "platform/data/defs.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TwwIncrementalSearch) {
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(SearchField, "");
  PROPERTY(SearchDelay, 0);
  PROPERTY(CaseSensitivity, wwcsAutoDetect);
  PROPERTY(ShowMatchText, false);
  PROPERTY(PictureMask, "");
  PROPERTY(PictureMaskAutoFill, true);
  PROPERTY(PictureMaskFromField, false);
  PROPERTY(DisableThemes, false);
  PROPERTY(OEMConvert, false);
  EVENT(OnAfterSearch);
  EVENT(OnPerformCustomSearch);
}

namespace {

constexpr int UsualDelay = 200;

// The suite's own datasets know what an empty text means to them, and how their indexes treat letter case.
bool IsSuiteDataSet(const TDataSet& dataset) {
  return dynamic_cast<const TwwTableServices*>(&dataset) || dataset.InheritsFrom("TwwQuery") ||
         dataset.InheritsFrom("TwwQBE") || dataset.InheritsFrom("TwwStoredProc");
}

std::string FirstName(std::string_view names) { return std::string(Trim(names.substr(0, names.find(';')))); }

std::string FirstFieldName(const TDataSet& dataset) {
  return dataset.Fields().empty() ? "" : dataset.Fields().front()->FieldName();
}

// The index that IndexName says, of a dataset that is not the suite's.
std::optional<TIndexDef> NamedIndex(TDataSet& dataset) {
  auto* defs = GetObjectPropertyByName<TIndexDefs>(&dataset, "IndexDefs");
  if (!defs || IsSuiteDataSet(dataset) || !dataset.Active()) return {};
  if (!GetStrPropertyByName(&dataset, "IndexFieldNames").empty()) return {};  // an empty IndexName means nothing then
  defs->Update();
  const int at = defs->IndexOf(GetStrPropertyByName(&dataset, "IndexName"));
  return at < 0 ? std::nullopt : std::optional((*defs)[at]);
}

// The field by which the records are ordered, else the first one.
std::string LeadingField(TDataSet& dataset) {
  // An index that is not found leaves the choice to IndexFieldNames, and if that names nothing
  // either, the first field is taken. The result is empty for a dataset without fields.
  std::string name;
  if (const auto* table = dynamic_cast<const TwwTableServices*>(&dataset)) {
    if (const std::vector<std::string> keys = table->IndexFields(); !keys.empty()) name = keys.front();
  } else {
    const std::optional<TIndexDef> index = NamedIndex(dataset);
    name = FirstName(index ? index->Fields : GetStrPropertyByName(&dataset, "IndexFieldNames"));
  }
  return name.empty() ? FirstFieldName(dataset) : name;
}

// For a string field of size 4, "abcdef" becomes "abcd"; other field types and a null field leave
// the value whole.
std::string CutToField(std::string value, const TField* field) {
  if (field && field->DataType() == ftString && field->Size() > 0)
    value.resize(std::min(value.size(), static_cast<std::size_t>(field->Size())));
  return value;
}

// One search in an open dataset.
class TSearch {
 public:
  // Automatic detection leaves case_sensitive_ false, so a path that can find out the letter case
  // of an index has to ask automatic_ first. Run may narrow the fields chosen here, so Fields() is
  // to be read after it.
  TSearch(TDataSet& dataset, std::string text, const std::string& fields, TwwSearchCaseSensitivity sensitivity)
      : dataset_(dataset),
        text_(std::move(text)),
        fields_(fields.empty() ? LeadingField(dataset) : fields),
        automatic_(sensitivity == wwcsAutoDetect),
        case_sensitive_(sensitivity == wwcsCaseSensitive) {}

  const std::string& Fields() const { return fields_; }  // those that were searched

  bool Run() {
    // With the fields "Last;First", the text "Smith;J" searches both. "Smith" and "Smith;" have no
    // second part yet, so they go on as "Smith" in "Last" alone.
    if (fields_.find(';') != std::string::npos) {
      const std::size_t separator = text_.find(';');
      if (separator != std::string::npos && separator + 1 < text_.size()) return LocateMultiField();
      text_ = text_.substr(0, separator);
      fields_ = FirstName(fields_);
    }
    if (auto* table = dynamic_cast<TwwTableServices*>(&dataset_)) return SearchTable(*table);
    if (!IsValidSearchTextForField(&dataset_.FieldByName(fields_), text_)) return false;
    if (!GlobalIntl().UseLocateMethodForSearch()) return Scan(case_sensitive_);
    return dataset_.InheritsFrom("TwwQuery") ? SearchQuery() : Locate(LocatesWithCase());
  }

 private:
  bool LocatesWithCase() {
    // An explicit setting wins. Only automatic detection looks at the index, and without one it
    // ignores letter case.
    const std::optional<TIndexDef> index = automatic_ ? NamedIndex(dataset_) : std::nullopt;
    return index ? !index->Options.Has(ixCaseInsensitive) : case_sensitive_;
  }

  bool Scan(bool with_case) { return FindFieldValue(dataset_, text_, fields_, mtPartialMatchStart, with_case); }

  bool Locate(bool with_case) {
    const TBusyCursor hourglass;
    return LocateFieldValue(true, dataset_, fields_, text_, mtPartialMatchStart, with_case, true);
  }

  bool SearchTable(TwwTableServices& table) {
    const std::vector<std::string> keys = table.IndexFields();
    const auto key = std::find_if(keys.begin(), keys.end(), [&](auto& name) { return SameText(name, fields_); });
    // The index serves only automatic detection and a field that belongs to it; anything else goes
    // through the records. SearchIndex gets the place of the field counted from 0: in an index of
    // City and Name, "name" is 1.
    if (!automatic_ || key == keys.end()) return Scan(case_sensitive_);
    return table.SearchIndex(text_, static_cast<int>(key - keys.begin()));
  }

  // A query locates well only by the order in which it stands; a live one for a master record never does.
  bool SearchQuery() {
    if (GetOrdPropertyByName(&dataset_, "RequestLive") && dataset_.CanModify() && dataset_.GetDataSource())
      return Scan(false);
    try {
      // The flag that fits goes on to Locate as with_case, so ignoring case is preferred. If
      // neither fits, or the test or Locate throws, the records are scanned.
      if (FieldsMapToIndex(dataset_, fields_, false)) return Locate(false);
      if (FieldsMapToIndex(dataset_, fields_, true)) return Locate(true);
    } catch (const Exception&) {  // going through the records needs nothing of the query
    }
    return Scan(false);
  }

  // By as many fields as there are parts in the text.
  bool LocateMultiField() {
    const std::vector<std::string_view> names = SplitNames(fields_), parts = Split(text_, ';');
    std::string searched;
    TVariants values;
    // The shorter list sets the limit: "Smith;J" for "Last;First;City" searches "Last;First".
    // fields_ keeps all three names, so a completion also fills in the city.
    for (std::size_t i = 0; i < std::min(names.size(), parts.size()); ++i) {
      const TField& field = dataset_.FieldByName(names[i]);
      const std::string value = CutToField(std::string(parts[i]), &field);
      // One part that its field cannot take fails the whole search before the dataset is touched.
      if (!IsValidSearchTextForField(&field, value)) return false;
      searched += (i ? ";" : "") + field.FieldName();
      values.emplace_back(value);
    }
    TLocateOptions options{loPartialKey};
    if (!LocatesWithCase()) options += {loCaseInsensitive};
    return dataset_.Locate(searched, values, options);
  }

  TDataSet& dataset_;
  std::string text_, fields_;
  bool automatic_, case_sensitive_;
};

}  // namespace

// The timer belongs to this component, so the reference holds as long as the control does. It
// stands still until StartDelay.
TwwIncrementalSearch::TwwIncrementalSearch(TComponent* owner) : TwwCustomMaskEdit(owner), timer_(*new TTimer(this)) {
  timer_.SetEnabled(false);
  timer_.OnTimer = [this](TObject*) { FlushSearch(); };
}

bool TwwIncrementalSearch::Stores(std::string_view property) const {
  return property != "Picture" && inherited::Stores(property);  // it follows from PictureMask and the field
}

void TwwIncrementalSearch::Clear() {
  timer_.SetEnabled(false);  // what was typed is no longer searched for
  // Emptied together with the text, so that the two agree and FlushSearch sees nothing new.
  last_search_text_.clear();
  SetText("");
}

// --- Searching ----------------------------------------------------------------------------------------------

std::string TwwIncrementalSearch::GetSearchFieldName() const {
  TDataSet* dataset = link_.DataSet();
  if (!dataset || !dataset->Active()) return "";
  const auto* table = dynamic_cast<const TwwTableServices*>(dataset);
  const bool indexed = table && !table->IndexFields().empty();
  // An indexed table answers with its leading index field even if a search field is set. KeyPress
  // takes the picture mask from this name; SearchDataSet hands the search field itself to TSearch.
  return indexed || search_field_.empty() ? LeadingField(*dataset) : search_field_;
}

void TwwIncrementalSearch::FlushSearch() {
  const bool typed = timer_.Enabled();  // maybe the same text again, and the dataset has gone elsewhere since
  // Stopped before the search and not after it, or a delay that a handler starts meanwhile would
  // be cancelled.
  timer_.SetEnabled(false);
  if (!typed && Text() == last_search_text_) return;
  // The search runs event handlers, and Text() is read after them, so this object must last until
  // the end of the function.
  const TBusy alive(this);
  SearchDataSet();
  // Read after the search because the completion may have changed the text: if "Smi" has become
  // "Smith", KeyUp must find it unchanged and not start another search.
  last_search_text_ = Text();
}

void TwwIncrementalSearch::SearchDataSet() {
  TDataSet* dataset = link_.DataSet();
  // A closed dataset will do for a custom search, which need not read its records.
  if (!dataset || (!dataset->Active() && !OnPerformCustomSearch)) return;
  // Asked again after the handlers have run: if it no longer holds, OnAfterSearch and the
  // completion are left out.
  const TUndisturbed still(this);
  const TBusy dataset_alive(dataset);
  // Here an empty text means the first record, and neither the custom event nor OnAfterSearch is
  // called. The suite's datasets get the empty text as a search of its own.
  if (Text().empty() && !IsSuiteDataSet(*dataset)) {
    if (dataset->Active()) dataset->First();
    return;
  }
  std::string fields;
  bool found = false;
  if (OnPerformCustomSearch) {
    found = SearchCustom(*dataset, fields);
  } else {
    TSearch search(*dataset, Text(), search_field_, sensitivity_);
    found = search.Run();
    fields = search.Fields();
  }
  if (still) OnAfterSearch(this, found);
  // When Backspace turns "Smith" into "Smit", a completion would put the "h" straight back.
  const bool erasing = erased_ && Modified();  // and the text is not the program's
  if (found && show_match_text_ && still && !erasing) CompleteText(fields);
}

bool TwwIncrementalSearch::SearchCustom(TDataSet& dataset, std::string& field) {
  // The name also goes back to the caller, which completes the text from that field. Unlike
  // TSearch, this falls back to the first field and not to the one that orders the records.
  field = search_field_.empty() ? FirstFieldName(dataset) : search_field_;
  bool found = false;
  DoPerformCustomSearch(field, CutToField(Text(), dataset.FindField(field)), found, false);
  return found;
}

void TwwIncrementalSearch::DoPerformCustomSearch(const std::string& field, const std::string& value, bool& found,
                                                 bool perform_lookup) {
  if (link_.DataSet()) OnPerformCustomSearch(this, link_.DataSet(), field, value, perform_lookup, found);
}

void TwwIncrementalSearch::CompleteText(const std::string& field_names) {
  std::string whole, separator;
  for (const std::string_view name : SplitNames(field_names)) {
    // If the dataset has been closed or lacks one of the fields, the typed text stays as it is.
    const TField* field = link_.Active() ? link_.DataSet()->FindField(name) : nullptr;
    if (!field) return;
    whole += std::exchange(separator, ";") + field->AsString();
  }
  const auto typed = static_cast<int>(Text().size()), length = static_cast<int>(whole.size());
  if (length < typed) return;  // "1.50" has found 1.5, or a ";" waits for the next part
  // "smi" becomes "Smith" with places 3 to 5 selected, so the next character typed replaces "th".
  // The letter case is now the record's.
  SetText(whole);
  SetSelection(typed, length);
}

// --- Typing -------------------------------------------------------------------------------------------------

void TwwIncrementalSearch::StartDelay() {
  const TDataSet* dataset = link_.DataSet();
  if (!dataset) return;
  const bool quick = dataset->Active() && IsSuiteDataSet(*dataset);
  // A delay of 0 counts as not set: an open dataset of the suite then waits 100, any other or a
  // closed one 200.
  timer_.SetInterval(delay_ ? delay_ : quick ? UsualDelay / 2 : UsualDelay);
  timer_.SetEnabled(true);
  // Each key begins the wait anew, so the search comes when the typing pauses.
  timer_.Restart();
}

// Who types "bucket" and Enter at once means the bucket, not the record before it.
bool TwwIncrementalSearch::ChildKey(int key, TShiftState shift) {
  if (timer_.Enabled() && !IsTextEditKey(key) && key != VK_SHIFT && key != VK_ESCAPE) FlushSearch();
  // The search may have run a handler that destroys this control; the key then goes no further.
  return Is(csDestroying) || inherited::ChildKey(key, shift);
}

void TwwIncrementalSearch::KeyPress(char& key) {
  // The mask is worked out at each key, before the base class applies it, since the dataset or its
  // field may have changed. A mask set here comes before the field's own.
  const bool from_field = mask_.empty() && mask_from_field_;
  const TDataSet* dataset = link_.DataSet();
  const std::string name = GetSearchFieldName();
  Picture().SetPictureMask(MaskForField(from_field ? GetFieldPictureMask(dataset, name).Mask : mask_,
                                        dataset ? dataset->FindField(name) : nullptr));
  Picture().SetAutoFill(auto_fill_);
  if (IsTextCharacter(key)) {
    erased_ = false;
    StartDelay();  // what an input method puts together has no key that goes up
  }
  inherited::KeyPress(key);
}

void TwwIncrementalSearch::KeyDown(int& key, TShiftState shift) {
  // Noted before the base class changes the text; the next typed character or paste takes it back.
  if (key == VK_BACK || key == VK_DELETE) erased_ = true;
  inherited::KeyDown(key, shift);
}

void TwwIncrementalSearch::DoPaste() {
  inherited::DoPaste();
  erased_ = false;
  // A paste need not come from a key, so it cannot rely on KeyUp to start the delay.
  StartDelay();
}

void TwwIncrementalSearch::KeyUp(int& key, TShiftState shift) {
  inherited::KeyUp(key, shift);
  // A text that equals the last one searched, such as a completed one, needs no new search, and
  // neither does a key that does not edit.
  if (Is(csDestroying) || Text() == last_search_text_ || !IsTextEditKey(key)) return;
  if (show_match_text_ && (key == VK_BACK || key == VK_DELETE)) {  // they only erase what was completed
    auto* table = dynamic_cast<TwwTableServices*>(link_.DataSet());
    // Erasing starts no search here, so a table that was narrowed to the matches has to be
    // released once the text is empty.
    if (table && table->NarrowSearch() && Text().empty()) table->CancelSearchRange();
  } else if (!DataSource()) {
    MessageDlg("DataSource not defined - object " + Name(), mtWarning, {mrOk});
  } else if (!link_.DataSet()) {
    MessageDlg("Dataset not defined for DataSource", mtWarning, {mrOk});
  } else {
    StartDelay();
  }
}

// --- Look ---------------------------------------------------------------------------------------------------

void TwwIncrementalSearch::Enter() {
  // The frame shows the focus before the base class enters and until it has left, so whatever runs
  // in between sees the focused look.
  ShowFocused(true);
  inherited::Enter();
}

void TwwIncrementalSearch::Exit() {
  inherited::Exit();
  ShowFocused(false);
}

void TwwIncrementalSearch::Paint(TCanvas& canvas) {
  canvas.Font.SetColor(Frame().TextColor());
  PaintText(canvas);
  // The edge is painted last, so that the text cannot cover it.
  Frame().PaintEdge(canvas);
}
