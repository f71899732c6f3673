#pragma once

#include "controls/datasets/filter_progress.h"
#include "controls/datasets/lookup_tables.h"
#include "controls/services/picture_input.h"
#include "controls/services/properties_by_name.h"
#include "db/session/engine_db_dataset.h"
#include "platform/core/meanwhile.h"
#include "platform/core/strings.h"

// The value of a field in the record that the dataset's fields read now. Calculated and lookup fields are looked up.
TParam ReadFilterField(const TField& field, TwwLookupTables& tables);

// What TwwTable, TwwQuery, TwwStoredProc and TwwQBE add to the engine's datasets: the lines in which data controls
// find their settings (field_settings.h), fields from other tables (lookup_fields.h), a check of picture masks before
// each post, and a filter of the program's.
//
//   query->SetOnFilter([](TwwQuery* query, bool& accept) {
//     accept = query->GetFilterFieldParam("Fee").Value().AsFloat() > 10;
//   });
//
// OnFilter is called once for each record, and again when the record changes. When the handler would answer something
// else than before, call Refresh.
template <class Base, class Sender>
class TwwDataSet : public Base {
 public:
  using TFilterEvent = TEvent<Sender*, bool&>;
  explicit TwwDataSet(TComponent* owner) : Base(owner) {}

  TStrings& ControlType() { return control_type_; }
  TStrings& LookupFields() { return lookup_fields_; }
  TStrings& LookupLinks() { return lookup_links_; }
  TStrings& PictureMasks() { return picture_masks_; }
  TwwLookupTables& GetLookupTableList() { return lookup_tables_; }

  bool ValidateWithMask() const { return validate_with_mask_; }
  void SetValidateWithMask(bool value) { validate_with_mask_ = value; }
  TwwInvalidValueEvent OnInvalidValue;  // a field does not fit its mask, and the post is about to fail

  // The filter works whether Filtered is set or not. An exception of the handler is reported, and the record stays.
  const TFilterEvent& OnFilter() const { return on_filter_; }
  void SetOnFilter(TFilterEvent event) {
    on_filter_ = std::move(event);
    ShowAgain();
  }

  // Taking ofoEnabled away shows all records at once; after putting it back, call Refresh.
  TwwOnFilterOptions OnFilterOptions() const { return filter_options_; }
  void SetOnFilterOptions(TwwOnFilterOptions options) {
    const bool ends = filter_options_.Has(ofoEnabled) && !options.Has(ofoEnabled);
    filter_options_ = options;
    if (ends && on_filter_) ShowAgain();
  }
  TDataSetNotifyEvent OnFilterEscape;  // the user has ended the filter with Escape (ofoCancelOnEscape)

  // For OnFilter: the value of a field in the record in question, good until the next call. A calculated field has a
  // value only when it is looked up; a memo is cut to fewer bytes than GlobalIntl().FilterMemoSize(). Raises when there
  // is no such field.
  const TParam& GetFilterFieldParam(const std::string& field_name) {
    return filter_param_ = ReadFilterField(this->FieldByName(field_name), lookup_tables_);
  }

  bool IsSequenced() override { return !on_filter_ && Base::IsSequenced(); }
  void DataEvent(TDataEvent event, TField* field = nullptr) override {
    if (!filtering_) progress_.RestoreFilterCursor();
    Base::DataEvent(event, field);
  }

 protected:
  static void PublishServices(TPublisher& publisher, bool validates = true) {
    using Self = TwwDataSet;
    OBJECT(ControlType);
    OBJECT(LookupFields);
    OBJECT(LookupLinks);
    OBJECT(PictureMasks);
    if (validates) PROPERTY(ValidateWithMask, true);
    PROPERTY(OnFilter);
    EVENT(OnFilterEscape);
    PROPERTY(OnFilterOptions, UsualOptions.Bits());
    EVENT(OnInvalidValue);
  }

  // Changes the filters of the open dataset, which stays at its record or the nearest one that still shows.
  template <class F>
  void ChangeFilters(F change) {
    const TBusy busy(this);
    this->CheckBrowseMode();
    this->UpdateCursorPos();
    change();
    if (this->Active()) this->Resync({});
  }

  // Sets a descendant's own test, which comes before OnFilter. The cursor has one filter for both, since a database
  // server does not say for which of several it asks.
  void SetCondition(std::function<bool()> condition) { condition_ = std::move(condition); }
  bool HasCondition() const { return condition_ != nullptr; }
  void InstallRecordFilterCallback() {
    std::function<bool()> test;
    if (on_filter_ || condition_) test = [this] { return (!condition_ || condition_()) && AcceptsRecord(); };
    this->ReplaceOwnFilter(record_filter_, std::move(test));
  }

  void PrepareCursor() override {
    Base::PrepareCursor();
    if (on_filter_ || condition_) InstallRecordFilterCallback();
  }
  void CloseCursor() override {
    record_filter_ = nullptr;
    condition_ = nullptr;
    lookup_tables_.Clear();
    Base::CloseCursor();
  }
  int GetNextRecords() override {
    const int count = Base::GetNextRecords();
    progress_.RestoreFilterCursor();
    return count;
  }
  void DoOnCalcFields() override {
    PruneLookupLists(*this);
    lookup_tables_.CalcLookupFields();
    Base::DoOnCalcFields();
  }
  void DoBeforePost() override {
    Base::DoBeforePost();
    if (validate_with_mask_)
      ValidateDataSetPictureMasks(*this, [this](TField& field) { OnInvalidValue(this, &field); });
  }

 private:
  static constexpr TwwOnFilterOptions UsualOptions{ofoEnabled, ofoShowHourGlass};

  void ShowAgain() {
    if (filtering_) return ::Post(this, [this] { ShowAgain(); });  // nothing moves while the engine asks
    if (this->Active()) ChangeFilters([this] { InstallRecordFilterCallback(); });
  }
  bool AcceptsRecord() {
    if (!on_filter_ || filtering_ || this->Is(csDestroying) || !filter_options_.Has(ofoEnabled)) return true;
    const TMeanwhile filtering(filtering_, true);
    bool accept = true;
    Reported([&] { on_filter_(static_cast<Sender*>(this), accept); });
    if (progress_.RecordTested(accept, filter_options_)) ::Post(this, [this] { OnFilterEscape(this); });
    return accept;
  }

  TStrings control_type_, lookup_fields_, lookup_links_, picture_masks_;
  TwwLookupTables lookup_tables_{*this};
  TwwFilterProgress progress_{*this};
  TFilterEvent on_filter_;
  std::function<bool()> condition_;
  TFilter* record_filter_ = nullptr;  // the cursor's
  TParam filter_param_;
  TwwOnFilterOptions filter_options_ = UsualOptions;
  bool validate_with_mask_ = true, filtering_ = false;
};
