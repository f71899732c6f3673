#pragma once

#include "platform/widgets/drop_down.h"
#include "platform/widgets/edit.h"

// A line of text with a list below it. csDropDown takes any text; with any other style it shows only items, and typing
// goes to the one that begins so.
//
// Up and Down choose the item beside the present one. F4 and Alt with Up or Down open and close the list; Enter and Tab
// take what is chosen in it, Escape leaves everything as it was.
//
// Only the user fires events: OnClick when an item was chosen, then OnChange, which also follows typing. Going through
// the open list fires nothing until it closes.
class TComboBox : public TCustomEdit {
  CLASS_OF(TComboBox, TCustomEdit)
 public:
  explicit TComboBox(TComponent* owner);

  TStrings& Items() { return list_.Items(); }
  TComboBoxStyle Style() const { return style_; }
  void SetStyle(TComboBoxStyle style);

  // The item whose text shows; -1: none, and setting that empties the text.
  int ItemIndex() const;
  void SetItemIndex(int index);
  void SetText(const std::string& text) override;  // a list-only combo shows nothing for a text that is no item

  bool DroppedDown() const { return drop_down_.Shown(); }

  void Loaded() override;
  TCursor CursorAt(TPoint point) const override;
  TRole Role() const override { return rlComboBox; }
  int AccessibleItemCount() const override { return list_.Count(); }
  TAccessibleItem AccessibleItem(int index) const override;
  void ChooseAccessibleItem(int index) override { Choose(index); }

 protected:
  void Change() override;
  void Paint(TCanvas& canvas) override;
  void PaintBorder(TCanvas& canvas) override;
  void Resize() override;
  void FontChanged() override;
  void FocusLost() override;
  void CancelMode(TControl* sender) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseLeave() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void CharAction(char character) override;

 private:
  bool Editable() const { return style_ == csDropDown; }
  TRect ButtonRect() const;  // in client coordinates; it reaches into the border
  void PaintButton(TCanvas& canvas, const TRect& rect);
  void ShowText(const std::string& text);
  void Choose(int index);  // as the user does
  void DropDown();
  void CloseUp(bool accept);
  void FollowPress(bool released);
  void SendToList(const std::function<void()>& input);

  TDropDownList& list_;
  TDropDown drop_down_{*this, [this] { CloseUp(false); }};
  TComboBoxStyle style_ = csDropDown;
  int item_index_ = -1;
  bool quiet_ = false, over_button_ = false;
};
