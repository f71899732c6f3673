#pragma once

#include "controls/edit/drop_down_edit.h"
#include "controls/edit/lookup_list.h"
#include "controls/edit/lookup_search.h"
#include "controls/services/properties_by_name.h"
#include "platform/ui/timer.h"
#include "platform/widgets/drop_down.h"
#include "platform/widgets/list_box.h"

using TwwDBLookupComboStyle = TComboBoxStyle;  // csDropDown or csDropDownList

enum TwwSeqSearchOption { ssoEnabled, ssoCaseSensitive };
ENUM_NAMES(TwwSeqSearchOption, ssoEnabled, ssoCaseSensitive)
using TwwSeqSearchOptions = TSet<TwwSeqSearchOption>;

// The lookup table, the dataset written to, and whether another record was chosen; without a data source,
// whether the list was accepted.
using TNotifyCloseUpEvent = TEvent<TObject*, TDataSet*, TDataSet*, bool>;
// The lookup table, the text, and whether to keep it.
using TNotInListEvent = TEvent<TObject*, TDataSet*, const std::string&, bool&>;

// Shows a record of one table by its name and stores its key in a field of another:
//
//   combo->SetDataSource(results);                 // results.HorseNum...
//   combo->SetDataField("HorseNum");
//   combo->SetLookupTable(horses);                 // ...names a record of horses
//   combo->SetLookupField("HorseNum");
//   combo->Selected().Add("Horse\t30\tHorse");     // the list's columns; the first one is what people read and type
//   combo->SetStyle(csDropDownList);
//   combo->SetAutoDropDown(true);                  // typing opens the list
//
// Without a data source the combo chooses the lookup table's own active record; without Selected, people read the key.
//
// The marked row of the open list is the one that Enter, Tab, a click elsewhere and leaving take. Typing marks the
// first record that begins so. A text that leads to no record stays in sight (NotListed, platform/ui/refusal.h), and
// the value is what it was; only where people read the key itself does a csDropDown combo take any text. Showing a
// value moves the lookup table to its record, unless somebody is editing there.
class TwwDBCustomLookupCombo : public TwwDBCustomCombo {
  CLASS_OF(TwwDBCustomLookupCombo, TwwDBCustomCombo)
 public:
  explicit TwwDBCustomLookupCombo(TComponent* owner);

  // --- Tables ----------------------------------------------------------------------------------------------
  void SetDataSource(TDataSource* source);  // raises for one of the lookup table
  TDataSet* LookupTable() const { return list_.LookupTable(); }
  void SetLookupTable(TDataSet* table);
  const std::string& LookupField() const { return list_.LookupField(); }  // a lookup field brings its own
  void SetLookupField(const std::string& names);
  TStrings& Selected() { return list_.Selected(); }  // lines as in field_settings.h
  bool UseTFields() const { return list_.UseTFields(); }
  void SetUseTFields(bool value) { list_.SetUseTFields(value); }
  TStrings& ControlType() { return list_.ControlType(); }

  // --- Value -----------------------------------------------------------------------------------------------
  std::string GetDisplayValue() const { return IsTextEditable() ? Text() : GetLookupValue(); }
  const std::string& GetLookupValue() const { return list_.Chosen().Keys[0]; }
  const std::string& GetLookupValue2() { return FurtherKey(1); }
  const std::string& GetLookupValue3() { return FurtherKey(2); }

  // Shows the record with that key. While the list of a combo without a data source is open, the list decides.
  void SetLookupValue(const std::string& value);
  void SetDisplayValue(const std::string& text);  // another text for the present record
  void RefreshDisplay();                          // reads the record's text again

  // --- Settings --------------------------------------------------------------------------------------------
  TwwDBLookupComboStyle Style() const { return style_; }
  void SetStyle(TwwDBLookupComboStyle style);
  bool AllowClearKey() const { return allow_clear_key_; }  // Delete and Backspace empty a csDropDownList combo
  void SetAllowClearKey(bool value) { allow_clear_key_ = value; }
  bool AutoDropDown() const { return auto_drop_down_; }
  void SetAutoDropDown(bool value) { auto_drop_down_ = value; }
  bool ShowMatchText() const { return show_match_text_; }  // completes what is typed
  void SetShowMatchText(bool value) { show_match_text_ = value; }
  bool Navigator() const { return navigator_; }  // shows the lookup table's active record, wherever it moves
  void SetNavigator(bool value);
  int SearchDelay() const { return search_delay_; }  // milliseconds from the last key to the search; 0: 200
  void SetSearchDelay(int milliseconds) { search_delay_ = std::max(milliseconds, 0); }
  bool OrderByDisplay() const { return order_by_display_; }  // an open list stands in the order of what people read,
  void SetOrderByDisplay(bool value) { order_by_display_ = value; }  // where the table has an index for it
  TwwSeqSearchOptions SeqSearchOptions() const { return search_options_; }
  void SetSeqSearchOptions(TwwSeqSearchOptions options) { search_options_ = options; }

  int DropDownCount() const { return drop_down_count_; }  // rows that show at a time
  void SetDropDownCount(int count) { drop_down_count_ = count; }
  int DropDownWidth() const { return drop_down_width_; }  // 0: as wide as the columns, and never below the combo's
  void SetDropDownWidth(int width) { drop_down_width_ = width; }
  TLeftRight DropDownAlignment() const { return drop_down_alignment_; }
  void SetDropDownAlignment(TLeftRight alignment) { drop_down_alignment_ = alignment; }
  TwwDropDownGridOptions& DropDownGridOptions() { return grid_options_; }
  TwwDBLookupListOptions Options() const { return list_.Options(); }
  void SetOptions(TwwDBLookupListOptions options) { list_.SetOptions(options); }
  TImageList* ImageList() const { return list_.ImageList(); }
  void SetImageList(TImageList* images) { list_.SetImageList(images); }

  bool PreciseEditRegion() const { return precise_edit_region_; }  // stored only: text never runs under the button
  void SetPreciseEditRegion(bool value) { precise_edit_region_ = value; }
  bool ControlInfoInDataset() const { return control_info_in_dataset_; }  // for the grid of a lookup dialog
  void SetControlInfoInDataset(bool value) { control_info_in_dataset_ = value; }

  // --- The list --------------------------------------------------------------------------------------------
  void DropDown() override;
  void CloseUp(bool accept) override;  // accept: takes the marked record, and writes it
  bool IsDroppedDown() const override { return drop_down_.Shown(); }
  std::string NotListed() const { return text_state_ == ltRefused ? Text() : ""; }  // a typed text without a record
  void EndTyping() override { TakeTyped(); }
  std::string WhyMisfit() const override;

  TNotifyEvent OnBeforeDropDown;  // may still choose or open the lookup table
  TNotifyEvent OnDropDown;
  TNotifyCloseUpEvent OnCloseUp;
  TNotInListEvent OnNotInList;                  // may add a record, or go to one: that is taken then
  TwwPerformSearchEvent OnPerformCustomSearch;  // in place of searching the lookup table

  bool GetMappedDisplayText(const std::string& value, std::string& text) override;
  const TField* GetMappedField() const override;
  void Reset() override;
  void Loaded() override;
  TRole Role() const override { return rlComboBox; }

 protected:
  bool CanTypeText() const override { return IsDroppedDown() || style_ == csDropDown; }
  bool IsTextEditable() const override { return CanTypeText() || auto_drop_down_; }
  TAlignment GetEffectiveAlignment() const override;
  void DataChange() override;
  void UpdateData() override;
  void Change() override;

  void Exit() override;
  void DoExit() override;
  void FocusLost() override;
  void CancelMode(TControl* sender) override;
  bool DragChooses() override;
  void DoCut() override;
  void DoPaste() override;
  void DoUndo() override;
  bool MouseWheel(TShiftState shift, int notches, TPoint screen) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

  // Find of lookup_search.h; a descendant may search in another way.
  virtual bool SearchLookupTable(const std::string& value, const std::string& field, TwwLocateMatchType match,
                                 bool stored_key) {
    return search_.Find(value, field, match, stored_key);
  }
  virtual void SearchTypedText();  // marks the record that was typed
  virtual void DoPerformCustomSearch(const std::string& field, const std::string& value, bool stored_key, bool& found) {
    OnPerformCustomSearch(this, LookupTable(), field, value, stored_key, found);
  }

  // In place of the list, with an open lookup table. `dialog` gets what has been typed, and answers whether the
  // table's active record is to be taken.
  void ChooseInDialog(const std::function<bool(const std::string& typed)>& dialog);
  TwwDBLookupList& List() { return list_; }

 private:
  friend class TwwLookupSearch;
  friend class TwwPopupGrid;

  struct TPlace {
    TBookmark Mark;
    TwwLookupRecord Record;
  };

  // Value
  bool CanChoose() const;
  bool ReadsKey() const;             // people read the key itself
  bool IsDetailLookupTable() const;  // it shows only records of a master record
  bool TakesAnyText() const { return style_ == csDropDown && ReadsKey(); }
  bool MayBeEmpty() const { return allow_clear_key_ || TakesAnyText(); }
  std::vector<TField*> StoredFields() const;
  TwwLookupRecord::TKeys StoredKeys() const;
  const std::string& FurtherKey(std::size_t number);
  TwwLookupRecord FindRecord(const TwwLookupRecord::TKeys& keys);
  void ShowRecord(const TwwLookupRecord& record);  // the value
  void ShowChoice(const TwwLookupRecord& record);
  void ReadAgain();
  void LookupTableOpened();  // these two are called by the list
  void LookupRecordChanged();
  TPlace PlaceNow();
  void ReturnToPlace();
  void Restore();

  // Choice
  void PutText(const std::string& text);
  bool Take(TwwLookupRecord record);
  bool MakeValue(TwwLookupRecord choice, bool leaving = false);

  // Typing
  bool IsTyped() const { return text_state_ == ltTyped || text_state_ == ltUnknown || text_state_ == ltKnown; }
  void TextTyped();
  void ForgetTyping();
  std::string DisplayFieldName() const;
  bool AskNotInList(const std::string& text);
  bool TakeTyped();
  void RefuseText();

  // List
  bool InList() const { return in_list_ || IsDroppedDown(); }
  void PrepareTable();
  void GoOn(int key);
  void ListClick();
  void Close(bool accept, bool leaving);
  void EndDialog(bool accept, bool by_typing);

  TwwLookupSearch search_{*this};
  TwwPopupGrid& list_;
  TTimer& search_timer_;
  TDropDown drop_down_{*this, [this] { CloseUp(true); }};
  TwwDropDownGridOptions grid_options_;
  TwwDBLookupComboStyle style_ = csDropDown;
  TLeftRight drop_down_alignment_ = taLeftJustify;
  TwwSeqSearchOptions search_options_{ssoEnabled};
  int drop_down_count_ = 8, drop_down_width_ = 0, search_delay_ = 0;
  bool allow_clear_key_ = false, auto_drop_down_ = false, show_match_text_ = false, navigator_ = false,
       order_by_display_ = true, precise_edit_region_ = false, control_info_in_dataset_ = true;

  // There are two records. The value is the one that the field names, without a field the one taken last. The choice,
  // list_.Chosen(), is the one that the list marks and that Enter takes. The two differ only while somebody types or
  // goes through the list, or when the program has set another record than the field names: taking the choice makes it
  // the value, and Escape makes the value the choice again.
  //
  // Without a field the table goes with the value, so Escape also brings it back to where it was: to `Place`, which is
  // empty at all other times.
  struct {
    TwwLookupRecord Record;
    TPlace Place{};
  } value_;
  TwwLookupRecord opened_with_;  // the choice when the list opened

  enum {
    ltChosen,   // the text is the choice's name
    ltTyped,    // typed, and not searched for yet
    ltUnknown,  // searched for: it names no record
    ltKnown,    // searched for: it means the choice
    ltRefused   // the typing is over; the text names no record, and stays in sight
  } text_state_ = ltChosen;
  bool erasing_ = false;  // the last key was Backspace or Delete: a search completes nothing then
  bool in_list_ = false;  // DropDown or CloseUp is at work: the beginning of a name is enough, as in the open list

  // What the combo itself does is no news to it. (To the lookup table: TwwLookupSearch::UnderWay.)
  bool placing_ = false;  // it changes the text: nobody has typed
  bool writing_ = false;  // it begins to edit, or changes the field
};

class TwwDBLookupCombo : public TwwDBCustomLookupCombo {
  CLASS_OF(TwwDBLookupCombo, TwwDBCustomLookupCombo)
 public:
  using TwwDBCustomLookupCombo::TwwDBCustomLookupCombo;
};
