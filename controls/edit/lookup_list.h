#pragma once

#include <array>

#include "controls/grid/data_grid.h"
#include "platform/data/field_data_link.h"

class TwwDBCustomLookupCombo;

enum TwwDBLookupListOption {
  loColLines,
  loRowLines,
  loTitles,
  loFixedDropDownHeight,  // an open list keeps its height when there are fewer records
  loSearchOnBackspace     // an open list follows the text also while it is erased
};
ENUM_NAMES(TwwDBLookupListOption, loColLines, loRowLines, loTitles, loFixedDropDownHeight, loSearchOnBackspace)
using TwwDBLookupListOptions = TSet<TwwDBLookupListOption>;

// How the open list of a lookup combo looks.
class TwwDropDownGridOptions : public TPersistent {
  CLASS_OF(TwwDropDownGridOptions, TPersistent)
 public:
  int TitleLines() const { return title_lines_; }
  void SetTitleLines(int lines) { title_lines_ = lines; }
  TColor Color() const { return color_; }
  void SetColor(TColor color) { color_ = color; }
  TAlignment TitleAlignment() const { return title_alignment_; }
  void SetTitleAlignment(TAlignment alignment) { title_alignment_ = alignment; }

 private:
  TColor color_ = clWindow;
  TAlignment title_alignment_ = taLeftJustify;
  int title_lines_ = 1;
};

// A record of a lookup table as others keep it. A second or third key that is empty does not count.
struct TwwLookupRecord {
  using TKeys = std::array<std::string, 3>;
  TKeys Keys;           // the texts of the key fields
  std::string Display;  // what people read
  bool operator==(const TwwLookupRecord&) const = default;
};

// Raises when a control would choose from the dataset into which it writes.
void CheckLookupSources(const TDataSource* source, const TDataSet* lookup_table);

// A list of the records of a lookup table, of which one is chosen by its key:
//
//   list->SetLookupTable(horses);
//   list->SetLookupField("HorseNum");
//   list->Selected().Add("Horse\t30\tHorse");   // the first column is what people read; without one it is the key
//   list->SetDataSource(results);               // optional: where the key goes
//   list->SetDataField("HorseNum");
//
// The chosen record is marked wherever the list is scrolled to. Scrolling and choosing move the lookup table.
class TwwDBLookupList : public TwwCustomDBGrid {
  CLASS_OF(TwwDBLookupList, TwwCustomDBGrid)
 public:
  explicit TwwDBLookupList(TComponent* owner);

  TDataSet* LookupTable() const { return table_.DataSet(); }
  void SetLookupTable(TDataSet* table);
  const std::string& LookupField() const { return lookup_field_; }  // up to three names, "UserNum;Date"
  void SetLookupField(const std::string& names);                    // raises when the open table lacks the first one
  TwwDBLookupListOptions Options() const { return list_options_; }
  void SetOptions(TwwDBLookupListOptions options);

  // Where the chosen key goes. (The grid's own data source is the lookup table's.)
  TDataSource* DataSource() const { return field_link_.DataSource(); }
  void SetDataSource(TDataSource* source);
  const std::string& DataField() const { return field_link_.FieldName(); }
  void SetDataField(const std::string& name) { field_link_.SetFieldName(name); }
  bool ReadOnly() const { return field_link_.ReadOnly(); }
  void SetReadOnly(bool value) { field_link_.SetReadOnly(value); }

  // The fields of key and display; null while the table is closed, or without such a field.
  TField* KeyField(int index = 0) const;
  TField* DisplayField() const;
  std::string ResultField;  // what people read when Selected is empty

  // --- The chosen record -----------------------------------------------------------------------------------
  const TwwLookupRecord& Chosen() const { return chosen_; }
  void SetChosen(const TwwLookupRecord& record);
  const std::string& GetLookupValue() const { return chosen_.Keys[0]; }
  const std::string& GetDisplayValue() const { return chosen_.Display; }
  void SetLookupValue(const std::string& value);  // chooses the record with that key

  TwwLookupRecord ActiveRecord() const;  // where the table is; empty without records
  bool IsChosen() const;                 // the fields read the chosen record

  // The names of the key fields for Locate and Lookup, and their values.
  std::pair<std::string, TVariants> SearchedKeys(const TwwLookupRecord::TKeys& keys) const;

  // Moves the table to the chosen record. False: there is none, or the table is closed or being edited; it stays then.
  bool LocateLookupRecord();

  // The user chooses the active record. OnClick hears of another choice.
  virtual void SelectCurrent();
  void Click() override {}  // the mouse's part in that

 protected:
  virtual bool CanEdit();  // the user may choose
  virtual bool FindKey(const std::string& value);

  void DataLinkActiveChanged(bool active) override;
  void UpdateColumnList() override;
  void UpdateColumnWidths() override;
  void Resize() override;
  bool IsHighlightCell(int data_col, int data_row, TGridDrawState state) override;
  void Paint(TCanvas& canvas) override;
  bool SelectCell(int col, int row) override;
  void KeyAction(int key, TShiftState shift) override;
  void KeyPress(char& key) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  using TwwCustomDBGrid::Scroll;
  void Scroll(bool vertical, TScrollCode code, int position) override;
  void TimedScroll(TSides directions) override;
  void Exit() override;

 private:
  void FieldChanged(TObject*);
  void UpdateField(TObject*);
  void CheckLookupField() const;
  void ScrollLines(int lines);

  TDataSource& table_;
  TFieldDataLink field_link_{this};
  std::string lookup_field_;
  std::vector<std::string> key_names_;
  TwwLookupRecord chosen_;
  TwwDBLookupListOptions list_options_;
  bool active_chosen_ = false;  // while it paints: the active record is the chosen one
};

// The open list of a lookup combo, which keeps the focus and hands keys on.
class TwwPopupGrid : public TwwDBLookupList {
  CLASS_OF(TwwPopupGrid, TwwDBLookupList)
 public:
  explicit TwwPopupGrid(TwwDBCustomLookupCombo* combo);

  void HandleKey(int key) { KeyAction(key, {}); }
  void TellChosen();  // to a screen reader, also where the list stood there already

  // Makes room for the records there are, at most so many. `width` 0: for the columns. It fits into `room`, but is
  // never below `least_width`.
  void Fit(int most_rows, int width, int least_width, int room);

  bool ChooseAt(TPoint screen);  // the row there, for a press that began elsewhere

  void SelectCurrent() override;
  void ChooseAccessibleItem(int index) override;

 protected:
  bool CanEdit() override;
  bool FindKey(const std::string& value) override;
  void DataLinkActiveChanged(bool active) override;
  void DataChanged() override;
  void SelectedChanged() override;
  using TwwDBLookupList::Scroll;
  void Scroll(int distance) override;
  void UpdateColumnList() override;
  void DrawCell(TCanvas& canvas, int col, int row, const TRect& rect, TGridDrawState state) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  bool MouseWheel(TShiftState shift, int notches, TPoint screen) override;

 private:
  int ColumnsWidth();
  TwwDBCustomLookupCombo& combo_;
};
