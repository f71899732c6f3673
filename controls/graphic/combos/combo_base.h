#pragma once

#include "controls/graphic/base/frame.h"
#include "controls/services/cell_control.h"
#include "platform/data/field_data_link.h"
#include "platform/ui/refusal.h"
#include "platform/widgets/drop_down.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"

using TfcComboStyle = TComboBoxStyle;  // csDropDown, or csDropDownList: one only chooses
enum TfcAlignVertical { fcavTop, fcavCenter };
ENUM_NAMES(TfcAlignVertical, fcavTop, fcavCenter)
using TfcComboCloseUpEvent = TEvent<TObject*, bool>;  // whether the choice was taken

// An edit with a button at its right end that drops down a window of the descendant's, for a field or without one.
// Alt with Up or Down and F4 open and close it. Enter, Tab and a press elsewhere accept what was chosen by key, Escape
// does not.
//
// The descendant's window has no parent and never the focus: the combo hands keys on.
class TfcCustomCombo : public TCustomEdit, public TwwCellControl, public TValueField {
  CLASS_OF(TfcCustomCombo, TCustomEdit)
 public:
  explicit TfcCustomCombo(TComponent* owner);
  ~TfcCustomCombo() override;

  // --- Looks --------------------------------------------------------------------------------------------------
  TfcEditFrame& Frame() { return frame_; }
  TwwController* Controller() const { return frame_.Controller(); }
  void SetController(TwwController* controller) { frame_.SetController(controller); }
  bool IsTransparentEffective() const;
  bool AutoSize() const { return auto_size_; }  // without a border it is as high as its font needs
  void SetAutoSize(bool value);
  TfcAlignVertical AlignmentVertical() const { return vertical_; }  // of the text; with a border, the middle
  void SetAlignmentVertical(TfcAlignVertical alignment);
  bool ShowButton() const { return button_.Visible(); }
  void SetShowButton(bool value);
  TfcComboButtonStyle ButtonStyle() const { return button_.ButtonStyle(); }
  void SetButtonStyle(TfcComboButtonStyle style) { button_.SetButtonStyle(style); }
  TfcButtonEffects& ButtonEffects() { return button_.Effects(); }
  TBitmap& ButtonGlyph() { return button_.Glyph(); }         // with cbsCustom
  int ButtonWidth() const { return button_.ButtonWidth(); }  // 0: the usual one
  void SetButtonWidth(int width) { button_.SetButtonWidth(width); }
  bool DisableThemes() const { return disable_themes_; }  // stored only
  void SetDisableThemes(bool value) { disable_themes_ = value; }
  bool DevoVirev() const { return false; }

  // --- Text and field -----------------------------------------------------------------------------------------
  TfcComboStyle Style() const { return style_; }
  void SetStyle(TfcComboStyle style);
  bool AllowClearKey() const { return allow_clear_key_; }  // Delete empties a csDropDownList; for descendants
  void SetAllowClearKey(bool value) { allow_clear_key_ = value; }
  bool ShowMatchText() const { return show_match_text_; }  // typing completes what the list has, the rest selected
  void SetShowMatchText(bool value);
  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source);
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name) { link_.SetFieldName(name); }
  TField* Field() const { return link_.Field(); }
  virtual bool IsDataBound() const;      // has a dataset and the name of a field
  virtual void SetModified(bool value);  // tells the dataset, too
  virtual void SelectAll() { TCustomEdit::SelectAll(); }

  // --- The list -----------------------------------------------------------------------------------------------
  int DropDownCount() const { return drop_down_count_; }  // rows at most
  virtual void SetDropDownCount(int count) { drop_down_count_ = count; }
  int DropDownWidth() const { return drop_down_width_; }  // 0: the descendant decides
  void SetDropDownWidth(int width) { drop_down_width_ = width; }
  virtual void DropDown();
  virtual void CloseUp(bool accept);
  bool IsDroppedDown() const override { return drop_down_.Shown(); }
  void PickRow();                        // a row was clicked, or Enter pressed in the open list
  virtual void CloseUpIfMouseOutside();  // of list and combo: without taking the choice

  // For a release in the list whose press was outside: a hand that trembles at the list's edge chooses nothing.
  bool DragHasBegun() const { return drop_down_.DragHasBegun(); }

  // Whether a row was picked in the list that closes or has closed last, or the value is another one than at its
  // opening. OnCloseUp also says True when somebody has only looked and gone on with Tab.
  bool ClosedByChoice() const { return by_choice_; }

  TNotifyEvent OnDropDown, OnAfterDropDown;  // before the list is measured, and when it shows
  TfcComboCloseUpEvent OnCloseUp;

  // The field's value in a cell of somebody else's canvas.
  virtual void PaintGridCell(TCanvas&, const TRect&, bool /*highlight*/) {}

  virtual void SetEditRect();  // places button and text; after whatever changes GetEditRect
  virtual bool IsReadOnly() const;

  TObject* DataLink() override { return &link_; }
  bool HoldsValue() const override { return false; }  // a name
  TRole Role() const override { return rlComboBox; }
  TCursor CursorAt(TPoint point) const override;
  bool KeepsKey(int key, TShiftState shift) const override;
  bool Stores(std::string_view property) const override;
  void Loaded() override { inherited::Loaded(), SetEditRect(); }
  void BeforeDestruction() override;

 protected:
  // --- What a descendant must say -----------------------------------------------------------------------------
  virtual TWinControl& GetDropDownControl() = 0;    // the list
  virtual TWinControl& GetDropDownContainer() = 0;  // the list, or what is around it with a line of one pixel
  virtual int GetItemCount() = 0;
  virtual TSize GetItemSize() = 0;  // a width of 0: the combo's

  // The list has closed. Takes what was chosen in it, or brings back what was there when it opened; answers whether it
  // has taken another value.
  virtual bool EndChoice(bool accept) = 0;

  // All that the combo shows besides its frame and button: PaintCaption, and a picture at the left of GetTextRect.
  // Called in place of the edit's painting for a copy, and without the focus for a frame or WantsCustomPaint.
  virtual void PaintText(TCanvas& canvas, const TRect& rect, bool highlight, bool grid_cell,
                         const std::string& text) = 0;
  // Otherwise, over what the edit has painted.
  virtual void AfterEditPaint(TCanvas& canvas) { PaintText(canvas, GetPaintRect(), true, false, Text()); }
  virtual bool WantsCustomPaint() const { return false; }

  // For PaintText: background and text in the colours of the moment, unless the edit shows them itself. Where one
  // cannot type, the focus is a bar over all of `rect`; answers whether that was painted.
  bool PaintCaption(TCanvas& canvas, const TRect& rect, bool highlight, bool grid_cell, const std::string& text,
                    TAlignment alignment = taLeftJustify);

  // --- Places -------------------------------------------------------------------------------------------------
  virtual int GetLeftIndent() { return 0; }  // room for a picture before the text
  virtual TRect GetEditRect();
  virtual TRect GetPaintRect();                                  // the client area up to the button
  virtual int GetTopOffset();                                    // of the text
  virtual TRect GetTextRect(const TRect& rect, bool grid_cell);  // of PaintCaption: one line high
  virtual int GetButtonAreaWidth() const { return button_.Area(); }
  virtual int GetButtonAreaLeft() const { return button_.Left() - 1; }
  virtual void UpdateButtonPosition() { button_.Place(); }
  virtual void DrawButton(TCanvas&, const TRect&, TLooks, bool& /*default_paint*/) {}
  virtual void DrawFrame(TCanvas& canvas) { frame_.PaintEdge(canvas); }  // Paint does this last

  // --- Editing ------------------------------------------------------------------------------------------------
  bool HasFocus() const { return frame_.Focused(); }  // from entering to leaving
  TFieldDataLink& Link() { return link_; }
  bool LacksField() const { return !Field() && (DataSource() || !DataField().empty()); }
  virtual bool CanTypeText() const { return style_ != csDropDownList || IsDroppedDown() || show_match_text_; }
  virtual bool CanEdit();      // before every change by the user: puts the dataset into edit state
  virtual void DisableEdit();  // no caret, no typing, unless that completes
  virtual void EnableEdit();
  virtual void Reset();  // Escape: the field's value again
  virtual void DataChange();
  virtual void EditingChange() { SetWindowReadOnly(!link_.Editing()); }
  virtual void UpdateData();
  void TakeFieldSize();  // for DataChange: no more characters than a text field holds

  virtual void DoDropDown() { OnDropDown(this); }
  virtual void DoAfterDropDown() { OnAfterDropDown(this); }
  virtual void DoCloseUp(bool accept) { OnCloseUp(this, accept); }
  virtual void DoMouseEnter() { inherited::MouseEnter(); }  // the button belongs to it; what they raise is dropped
  virtual void DoMouseLeave() { inherited::MouseLeave(); }
  virtual bool IsButtonGlyphStored() const { return ButtonStyle() == cbsCustom; }
  virtual void ButtonMouseDown(TObject* sender, TMouseButton button, TShiftState shift, int x, int y);

  // The key is 0 when they took it.
  virtual void HandleDropDownKeys(int& key, TShiftState shift);
  virtual void HandleGridKeys(int& key, TShiftState shift);

  void Change() override;
  void DoCut() override;
  void DoPaste() override;
  void DoUndo() override;
  void CreateWnd() override;
  void Resize() override;
  void FontChanged() override;
  void EnabledChanged() override;
  void VisibleChanged() override;
  void Enter() override;
  void Exit() override;
  void DoEnter() override;
  void FocusGained() override;
  void FocusLost() override;
  void CancelMode(TControl* sender) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  bool MouseWheel(TShiftState shift, int notches, TPoint screen) override;  // scrolls the open list
  void MouseEnter() override;
  void MouseLeave() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;  // OnKeyDown hears every key, a taken one as 0
  void KeyPress(char& key) override;
  void PaintBackground(TCanvas& canvas) override { frame_.PaintBackground(canvas); }
  void PaintBorder(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;

 private:
  void AdjustSize();
  void ApplyStyle();
  void PrepareChoosing();
  void SetHasFocus(bool value);
  void DropDownSoon();
  bool LeavesCell(int key, TShiftState shift) const;
  void GiveToGrid(int key, TShiftState shift);

  TfcEditFrame frame_{this};
  TfcDropDownButton& button_;
  TFieldDataLink link_{this};
  TDropDown drop_down_{*this, [this] { CloseUp(true); }};
  int drop_down_count_ = 8, drop_down_width_ = 0;
  TfcComboStyle style_ = csDropDown;
  TfcAlignVertical vertical_ = fcavTop;
  bool auto_size_ = true, allow_clear_key_ = false, show_match_text_ = true, disable_themes_ = false;
  bool edit_painted_ = false, picked_ = false, by_choice_ = false;
  bool left_ = false;  // by a press elsewhere: who has only looked has not accepted
};
