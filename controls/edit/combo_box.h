#pragma once

#include "controls/edit/drop_down_edit.h"
#include "controls/edit/history_list.h"
#include "platform/widgets/drop_down.h"
#include "platform/widgets/list_box.h"

class TwwDBComboBox;
class TwwDBCustomComboBox;
using TwwComboCloseUpEvent = TEvent<TwwDBComboBox*, bool>;  // whether something was chosen
using TwwAddHistoryItemEvent = TEvent<TwwDBCustomComboBox*, const std::string&, bool&>;

// The list of a combo box. The combo has the focus and hands keys on.
class TwwPopupListbox : public TDropDownList {
  CLASS_OF(TwwPopupListbox, TDropDownList)
 public:
  explicit TwwPopupListbox(TwwDBCustomComboBox* combo);

 protected:
  void DrawItem(TCanvas& canvas, int index, const TRect& rect, bool selected) override;

 private:
  TwwDBCustomComboBox& combo_;
};

// An edit with a list of fixed texts. With MapList a line of Items is what people see, a tab, and what is stored:
//
//   combo->Items().Add("No\tFalse");
//   combo->Items().Add("Yes\tTrue");
//   combo->SetMapList(true);
//
// Styles: csDropDown takes any text, or, with MapList, the list's; csDropDownList only the list's, and a letter goes to
// the next item that begins with it; csSimple has no list; the two owner-drawn ones show pictures through OnDrawItem.
class TwwDBCustomComboBox : public TwwDBCustomCombo {
  CLASS_OF(TwwDBCustomComboBox, TwwDBCustomCombo)
 public:
  explicit TwwDBCustomComboBox(TComponent* owner);
  ~TwwDBCustomComboBox() override;

  TStringList& Items() { return items_; }
  void SetItems(const TStrings& items) { items_.Assign(items); }
  bool Sorted() const { return items_.Sorted(); }
  void SetSorted(bool value) { items_.SetSorted(value); }

  // The line of the present text, -1 for none. Setting -1 empties the text; a line that is not there leaves it.
  int ItemIndex() const;
  void SetItemIndex(int index);
  std::string GetMappedValue() { return GetFieldText(); }  // what is stored for the present text
  void SetComboText(const std::string& stored);            // shows a stored value

  TComboBoxStyle Style() const { return style_; }
  void SetStyle(TComboBoxStyle style);
  bool MapList() const { return map_list_; }
  void SetMapList(bool value);
  bool AllowClearKey() const { return allow_clear_key_; }  // Delete empties a list-only combo
  void SetAllowClearKey(bool value) { allow_clear_key_ = value; }
  bool AutoDropDown() const { return auto_drop_down_; }  // opens the list at the first character
  void SetAutoDropDown(bool value) { auto_drop_down_ = value; }
  bool ShowMatchText() const { return show_match_text_; }  // completes what is typed from the list
  void SetShowMatchText(bool value) { show_match_text_ = value; }
  bool TwoColumnDisplay() const { return two_columns_; }  // both parts of a line show
  void SetTwoColumnDisplay(bool value);
  int Column1Width() const { return column1_width_; }  // 0: half the list
  void SetColumn1Width(int width) { column1_width_ = width; }
  int DropDownCount() const { return drop_down_count_; }  // lines that show at a time
  void SetDropDownCount(int count) { drop_down_count_ = count; }
  int DropDownWidth() const { return drop_down_width_; }  // 0: the combo's
  void SetDropDownWidth(int width) { drop_down_width_ = width; }
  int ItemHeight() const { return item_height_; }  // 0: the font's and 2 more
  void SetItemHeight(int height) { item_height_ = height; }
  bool DisableDropDownList() const { return disable_list_; }  // OnDropDown shows something else
  void SetDisableDropDownList(bool value);

  TwwHistoryList& HistoryList() { return history_; }
  virtual void AddHistoryItem(const std::string& value, bool to_history);
  virtual void RemoveHistoryItem(const std::string& value, bool from_history);
  virtual void ClearHistory();

  // The line with that text behind `start`, round the end; -1: none.
  virtual int FindListItem(const std::string& text, int start);

  void SetDroppedDown(bool value);
  void DropDown() override;
  void CloseUp(bool accept) override;  // without accept the text is again what it was when the list opened
  bool IsDroppedDown() const override { return drop_down_.Shown(); }

  // Whether something was chosen in the list that closes, or has closed last: a row was picked with the mouse or Enter,
  // or the text is another one than at the opening. OnCloseUp also says True when somebody has only looked and gone on
  // with Tab. Enter chooses what stands in the closed combo, too.
  bool ClosedByChoice() const { return by_choice_; }

  bool GetMappedDisplayText(const std::string& value, std::string& text) override;

  TNotifyEvent OnDropDown;
  TwwComboCloseUpEvent OnCloseUp;
  TDrawItemEvent OnDrawItem;                  // of owner-drawn styles: the list's lines, and the combo's own text
  TEvent<TObject*, int, int&> OnMeasureItem;  // stored only
  TwwAddHistoryItemEvent OnAddHistoryItem;

  std::string WhyMisfit() const override;  // a mapped list does not have the text
  void Reset() override;
  void Loaded() override;
  TRole Role() const override { return rlComboBox; }

 protected:
  bool IsOwnerDraw() const override { return style_ == csOwnerDrawFixed || style_ == csOwnerDrawVariable; }
  bool IsTextEditable() const override { return !IsOwnerDraw() && (style_ != csDropDownList || show_match_text_); }
  bool CanTypeText() const override { return !IsOwnerDraw() && style_ != csDropDownList; }
  bool IsTextTheValue() const override { return true; }
  std::string GetFieldText() override;
  bool DragChooses() override;
  void DrawEditText(TCanvas& canvas, const TRect& rect, const std::string& text) override;
  void DataChange() override;

  void Enter() override;
  void FocusLost() override;
  void CancelMode(TControl* sender) override;
  void DoCut() override;
  void DoPaste() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;
  void Change() override;

  bool SelectComboItem(int index);  // what the user does; -1 empties the text
  std::string MapDisplayToValue(const std::string& display) const;
  std::string ValueToDisplayText(const std::string& value) const;

 private:
  friend class TwwPopupListbox;
  bool Paired() const { return map_list_ || two_columns_; }
  bool Completes() const { return show_match_text_ || map_list_; }
  void ItemsChanged(TObject*);
  void BuildList();
  void LoadListItems();
  // The line with that text, else the first one behind the newest entries that begins so.
  int FindStart(const std::string& text);
  void PutText(const std::string& text);  // as if it were typed
  void ListClick(TObject*);
  void PickRow();
  void RememberText();
  void CompleteText(char& key);
  void GoToTyped(char typed);

  TStringList items_;
  TwwHistoryList history_{this};
  TwwPopupListbox& list_;
  TDropDown drop_down_{*this, [this] { CloseUp(true); }};
  std::string text_at_drop_down_;
  int item_index_ = -1;
  int drop_down_count_ = 8, drop_down_width_ = 0, item_height_ = 0, column1_width_ = 0;
  TComboBoxStyle style_ = csDropDown;
  bool map_list_ = false, two_columns_ = false, allow_clear_key_ = false, auto_drop_down_ = false,
       show_match_text_ = false, disable_list_ = false;
  bool items_changed_ = true, choosing_ = false, typed_ = false, modified_at_drop_down_ = false, picked_ = false,
       by_choice_ = false;
};

class TwwDBComboBox : public TwwDBCustomComboBox {
  CLASS_OF(TwwDBComboBox, TwwDBCustomComboBox)
 public:
  using TwwDBCustomComboBox::TwwDBCustomComboBox;
};
