#pragma once

#include "controls/edit/edit_frame.h"
#include "controls/edit/typing.h"
#include "controls/services/cell_control.h"
#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"
#include "platform/data/field_data_link.h"
#include "platform/widgets/mask_edit.h"

class TwwFieldButton;

// What an edit without a field holds, for the blank that completes dates and times.
enum TwwEditDataType { wwDefault, wwEdtDate, wwEdtTime, wwEdtDateTime };
ENUM_NAMES(TwwEditDataType, wwDefault, wwEdtDate, wwEdtTime, wwEdtDateTime)
enum TwwEditAlignment { eaLeftAlignEditing, eaRightAlignEditing };
ENUM_NAMES(TwwEditAlignment, eaLeftAlignEditing, eaRightAlignEditing)

using TwwValidateEvent = TEvent<TObject*, bool>;  // whether the text passes its picture mask

// The picture mask (picture_mask.h) of an edit. Where the dataset keeps masks for its fields, the field's own holds.
class TwwDBPicture : public TPersistent {
  CLASS_OF(TwwDBPicture, TPersistent)
 public:
  explicit TwwDBPicture(TComponent* edit) : edit_(edit) {}

  bool PictureMaskFromDataSet() const { return from_dataset_; }
  void SetPictureMaskFromDataSet(bool value) { from_dataset_ = value; }
  std::string PictureMask() const;  // the one that holds
  void SetPictureMask(const std::string& mask);
  bool AutoFill() const;  // the mask's own characters appear while one types
  void SetAutoFill(bool value);
  bool AllowInvalidExit() const { return allow_invalid_exit_ && !IsMaskFromDataSet(); }
  void SetAllowInvalidExit(bool value);

  bool IsMaskFromDataSet() const;

  // The mask to match texts with: for a number, "." in it stands for the decimal separator of the locale.
  std::string MaskInUse() const;

  void Assign(const TObject& source) override;

 private:
  TDataSet* MaskedDataSet() const;
  std::string TablePictureMask() const;
  TComponent* edit_;
  std::string mask_;
  bool from_dataset_ = true, auto_fill_ = true, allow_invalid_exit_ = false;
};

// An edit with the suite's frame and a picture mask besides the edit mask.
class TwwCustomMaskEdit : public TCustomMaskEdit {
  CLASS_OF(TwwCustomMaskEdit, TCustomMaskEdit)
 public:
  explicit TwwCustomMaskEdit(TComponent* owner);
  ~TwwCustomMaskEdit() override;

  TwwEditFrame& Frame() { return frame_; }
  TwwDBPicture& Picture() { return picture_; }
  const TwwDBPicture& GetPicture() const { return picture_; }
  void SetPicture(const TwwDBPicture& picture) { picture_.Assign(picture); }
  bool UsePictureMask() const { return use_picture_mask_; }  // while one types
  void SetUsePictureMask(bool value);
  bool MaskStoreLiteralTemplate() const { return store_template_; }  // an edit mask with nothing filled in is a text
  void SetMaskStoreLiteralTemplate(bool value) { store_template_ = value; }
  bool AutoSize() const { return auto_size_; }  // one line without a border is as high as its font needs
  void SetAutoSize(bool value);
  TwwController* Controller() const { return frame_.Controller(); }
  void SetController(TwwController* controller) { frame_.SetController(controller); }
  const std::string& ImeMode() const { return ime_mode_; }  // both stored only: the desktop chooses the input method
  void SetImeMode(const std::string& mode) { ime_mode_ = mode; }
  const std::string& ImeName() const { return ime_name_; }
  void SetImeName(const std::string& name) { ime_name_ = name; }

  TwwValidateEvent OnCheckValue;  // after every check of the text

  bool HasPictureMask() const { return use_picture_mask_ && !picture_.PictureMask().empty(); }
  bool CheckPictureText(const std::string& text);  // complete or empty; fires OnCheckValue
  void ApplyPictureToText();                       // adds the mask's own characters
  bool IsEmptyMaskTemplate() const;                // an edit mask, and nothing filled in
  bool IsTransparentFrameActive() const { return frame_.IsTransparentFrameActive(); }

 protected:
  virtual bool IsOwnerDraw() const { return false; }
  virtual void SetEditRect();  // places the text; after every change of size, font and frame
  virtual void DoCheckValue(bool passes) { OnCheckValue(this, passes); }
  virtual void EditField() {}                      // asks for edit state
  virtual void PictureChanged();                   // a picture mask takes the place of the edit mask
  virtual bool IsNumber() const { return false; }  // people read and type one here, no date, and no name for it

  void ReplaceText(const std::string& text);  // as typing does: one step to undo, and only where they differ

  void AdjustSize();
  void CreateWnd() override;
  void Resize() override;
  void FontChanged() override;
  void KeyPress(char& key) override;
  void KeyUp(int& key, TShiftState shift) override;
  void MouseEnter() override;
  void MouseLeave() override;
  void PaintBackground(TCanvas& canvas) override { frame_.PaintBackground(canvas); }

  bool PictureKeyHandled = false;  // the mask placed the last character

 private:
  friend class TwwDBPicture;
  void TypeWithPicture(char& key);

  TwwEditFrame frame_{this};
  TwwDBPicture picture_{this};
  std::string ime_mode_, ime_name_;
  bool use_picture_mask_ = true, store_template_ = false, auto_size_ = true;
};

// An edit for a field of a dataset, or for itself without one. It shows the field as people read it ("$12.50"), and
// with the focus as they type it ("12.50"). Typing puts the dataset into edit state; leaving writes exactly what the
// edit shows, and raises, keeping the focus, for what the dataset does not take. A text that is no such number or date
// stays as it was typed (platform/ui/refusal.h), in a grid's cell with the focus. Escape takes back.
class TwwDBCustomEdit : public TwwCustomMaskEdit, public TwwCellControl, public TValueField {
  CLASS_OF(TwwDBCustomEdit, TwwCustomMaskEdit)
 public:
  explicit TwwDBCustomEdit(TComponent* owner);
  ~TwwDBCustomEdit() override;

  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source);
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name);
  TField* Field() const { return link_.Field(); }
  TObject* DataLink() override { return &link_; }
  bool ReadOnly() const { return link_.ReadOnly(); }
  void SetReadOnly(bool value);

  bool AutoFillDate() const { return auto_fill_date_; }  // a blank completes dates and times
  void SetAutoFillDate(bool value) { auto_fill_date_ = value; }
  TwwEditDataType UnboundDataType() const { return unbound_type_; }
  void SetUnboundDataType(TwwEditDataType type) { unbound_type_ = type; }
  TAlignment UnboundAlignment() const { return unbound_alignment_; }
  void SetUnboundAlignment(TAlignment alignment);
  TwwEditAlignment EditAlignment() const { return edit_alignment_; }  // with the focus
  void SetEditAlignment(TwwEditAlignment alignment);
  bool DisableThemes() const { return disable_themes_; }  // stored only
  void SetDisableThemes(bool value) { disable_themes_ = value; }

  // The format of numbers (FormatFloat): the edit's own, else the field's.
  virtual std::string GetDisplayFormat() const;
  virtual void SetDisplayFormat(const std::string& format) { display_format_ = format; }

  bool IsDateEdit() const;
  bool IsTimeEdit() const;
  bool IsDateTimeEdit() const;
  bool IsDateOrTime() const { return IsDateEdit() || IsTimeEdit() || IsDateTimeEdit(); }

  bool HoldsValue() const override { return IsNumber() || IsDateOrTime(); }
  std::string WhyMisfit() const override;

  void UpdateDataRecord();  // writes what was typed; a refused text stays, selected and with the focus, and raises
  void Reset() override;    // the field's value, or the text as it was at entering

  void Loaded() override;
  bool Stores(std::string_view property) const override;

 protected:
  void SetButton(TwwFieldButton& button);  // at the right end, of a descendant that has one: the text ends there

  // --- What drop-down edits answer differently --------------------------------------------------------------
  virtual bool IsTextEditable() const { return true; }   // false: one only chooses from a list
  virtual std::string GetFieldText() { return Text(); }  // what is stored for the text
  virtual bool IsTextTheValue() const { return true; }   // then one that the program sets counts as Modified
  virtual TAlignment GetEffectiveAlignment() const;      // without the focus
  virtual void DrawEditText(TCanvas& canvas, const TRect& rect, const std::string& text);  // without the focus

  virtual bool IsEditBlocked() const;  // the data source does not begin to edit by itself
  virtual bool IsMemoField() const;
  virtual void ReportInvalidValue(TField* field) { GlobalIntl().PictureValidationError(this, field); }
  virtual void DataChange();  // shows the field
  virtual void UpdateData();  // writes into it

  TFieldDataLink& Link() { return link_; }
  const TFieldDataLink& Link() const { return link_; }
  TRect GetEditClientRect() const;   // without the button
  void SetModifiedFlag(bool value);  // tells the dataset, too
  void UpdateWindowReadOnly();
  bool FieldTakesText() const;  // the field is in edit state, or there is none and the edit may be written in
  bool BeginEdit();             // before every change by the user; false: it must not happen

  bool IsNumber() const override;
  int MaxTyped() const override { return HoldsValue() ? 0 : MaxLength(); }  // "100" must not become 10
  void EditField() override;
  void PictureChanged() override;
  bool EditCanModify() override { return BeginEdit(); }
  void Change() override;
  void DoCut() override;
  void DoPaste() override;
  void DoUndo() override;
  void Enter() override;
  void Exit() override;
  void FocusGained() override;
  void DoEnter() override;
  void DoExit() override;
  void SetEditRect() override;
  void EnabledChanged() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void PaintBorder(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;
  void CharAction(char character) override;

 private:
  void LinkDataChange(TObject*);
  void LinkEditingChange(TObject*) { UpdateWindowReadOnly(); }
  void LinkUpdateData(TObject*) { UpdateData(); }
  void LinkFocusControl(TObject*);
  void SetFocusedState(bool value);
  void ResetFieldMaxLength();
  std::string TextForMask() const;
  void WriteText(const std::string& text);
  bool AutoFillDateTime();
  std::string WhyNot(char typed);
  std::string WhyNotPaste(const std::string& pasted);
  TAlignment PaintedAlignment() const;
  void PaintCopyText(TCanvas& canvas, const TPaintCopy& copy);

  TFieldDataLink link_{this};
  TwwFieldButton* button_ = nullptr;
  std::string saved_text_, display_format_;
  TAlignment field_alignment_ = taLeftJustify, unbound_alignment_ = taLeftJustify;
  TwwEditDataType unbound_type_ = wwDefault;
  TwwEditAlignment edit_alignment_ = eaLeftAlignEditing;
  bool auto_fill_date_ = true, disable_themes_ = false, filling_ = false, invalid_exit_ = false,
       click_enters_ = false;  // the press that is under way has brought the focus
};

class TwwDBEdit : public TwwDBCustomEdit {
  CLASS_OF(TwwDBEdit, TwwDBCustomEdit)
 public:
  using TwwDBCustomEdit::TwwDBCustomEdit;
};
