#pragma once

#include "controls/edit/db_edit.h"
#include "platform/ui/timer.h"

class TwwIncrementalSearch;

enum TwwSearchCaseSensitivity { wwcsAutoDetect, wwcsCaseSensitive, wwcsCaseInsensitive };
ENUM_NAMES(TwwSearchCaseSensitivity, wwcsAutoDetect, wwcsCaseSensitive, wwcsCaseInsensitive)

using TwwAfterSearchEvent = TEvent<TwwIncrementalSearch*, bool>;  // whether a record was found

// An edit that moves a dataset to the first record that begins as its text does, whenever the typing pauses, and before
// Enter or a letter with Alt or Ctrl does anything:
//
//   search->SetDataSource(horses);
//   search->SetSearchField("Horse");   // without one: the field by which the records are ordered
//   ...
//   search->FlushSearch();             // before the active record is taken for the answer
class TwwIncrementalSearch : public TwwCustomMaskEdit {
  CLASS_OF(TwwIncrementalSearch, TwwCustomMaskEdit)
 public:
  explicit TwwIncrementalSearch(TComponent* owner);

  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source) { link_.SetDataSource(source); }
  const std::string& SearchField() const { return search_field_; }  // "Horse;Owner": one types "Star;An"
  void SetSearchField(const std::string& names) { search_field_ = names; }
  std::string GetSearchFieldName() const;     // the one that is searched; empty while the dataset is closed
  int SearchDelay() const { return delay_; }  // the pause in milliseconds; 0: what suits the dataset
  void SetSearchDelay(int milliseconds) { delay_ = milliseconds; }
  TwwSearchCaseSensitivity CaseSensitivity() const { return sensitivity_; }  // wwcsAutoDetect: as the index in force
  void SetCaseSensitivity(TwwSearchCaseSensitivity value) { sensitivity_ = value; }
  bool ShowMatchText() const { return show_match_text_; }  // adds the rest of what was found, selected
  void SetShowMatchText(bool value) { show_match_text_ = value; }

  const std::string& PictureMask() const { return mask_; }
  void SetPictureMask(const std::string& mask) { mask_ = mask; }
  bool PictureMaskAutoFill() const { return auto_fill_; }
  void SetPictureMaskAutoFill(bool value) { auto_fill_ = value; }
  bool PictureMaskFromField() const { return mask_from_field_; }  // where it has none of its own
  void SetPictureMaskFromField(bool value) { mask_from_field_ = value; }

  bool OEMConvert() const { return oem_convert_; }  // stored only
  void SetOEMConvert(bool value) { oem_convert_ = value; }

  void FlushSearch();    // searches now, unless the text has been searched for
  void SearchDataSet();  // searches in any case
  void Clear();          // the text, and what was searched for

  TwwAfterSearchEvent OnAfterSearch;
  TwwPerformSearchEvent OnPerformCustomSearch;  // in place of searching; also for a closed dataset

  bool Stores(std::string_view property) const override;

 protected:
  virtual void DoPerformCustomSearch(const std::string& field, const std::string& value, bool& found,
                                     bool perform_lookup);

  void Enter() override;
  void Exit() override;
  void Paint(TCanvas& canvas) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;
  void KeyUp(int& key, TShiftState shift) override;
  void DoPaste() override;

 private:
  void StartDelay();
  bool SearchCustom(TDataSet& dataset, std::string& field);
  void CompleteText(const std::string& field_names);

  TDataLink link_{this};
  TTimer& timer_;
  std::string search_field_, last_search_text_, mask_;
  int delay_ = 0;
  TwwSearchCaseSensitivity sensitivity_ = wwcsAutoDetect;
  bool show_match_text_ = false, auto_fill_ = true, mask_from_field_ = false, oem_convert_ = false;
  bool erased_ = false;  // a search completes nothing then: it would bring back what was erased
};
