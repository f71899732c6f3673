#pragma once

#include "controls/edit/picture_edit.h"
#include "controls/edit/typing.h"
#include "controls/services/cell_control.h"
#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"
#include "platform/data/field_data_link.h"

// What an edit without a field holds, for the blank that completes dates and times.
enum TwwEditDataType { wwDefault, wwEdtDate, wwEdtTime, wwEdtDateTime };
ENUM_NAMES(TwwEditDataType, wwDefault, wwEdtDate, wwEdtTime, wwEdtDateTime)
enum TwwEditAlignment { eaLeftAlignEditing, eaRightAlignEditing };
ENUM_NAMES(TwwEditAlignment, eaLeftAlignEditing, eaRightAlignEditing)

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
  bool ReadOnly() const override { return link_.ReadOnly(); }
  void SetReadOnly(bool value);

  bool AutoFillDate() const { return auto_fill_date_; }  // a blank completes dates and times
  void SetAutoFillDate(bool value) { auto_fill_date_ = value; }
  TwwEditDataType UnboundDataType() const { return unbound_type_; }
  void SetUnboundDataType(TwwEditDataType type) { unbound_type_ = type; }
  TAlignment UnboundAlignment() const { return unbound_alignment_; }
  void SetUnboundAlignment(TAlignment alignment);
  TwwEditAlignment EditAlignment() const { return edit_alignment_; }  // with the focus
  void SetEditAlignment(TwwEditAlignment alignment);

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
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void Paint(TCanvas& canvas) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  void LinkDataChange(TObject*);
  void SetFocusedState(bool value);
  void ResetFieldMaxLength();
  std::string TextForMask() const;
  void WriteText(const std::string& text);
  bool AutoFillDateTime();
  std::string WhyNot(char typed);
  std::string WhyNotPaste(const std::string& pasted);
  void PaintCopyText(TCanvas& canvas, const TPaintCopy& copy);

  TFieldDataLink link_{this};
  std::string saved_text_, display_format_;
  TAlignment field_alignment_ = taLeftJustify, unbound_alignment_ = taLeftJustify;
  TwwEditDataType unbound_type_ = wwDefault;
  TwwEditAlignment edit_alignment_ = eaLeftAlignEditing;
  bool auto_fill_date_ = true, filling_ = false, invalid_exit_ = false;
  bool click_enters_ = false;  // the press that is under way has brought the focus
};

class TwwDBEdit : public TwwDBCustomEdit {
  CLASS_OF(TwwDBEdit, TwwDBCustomEdit)
 public:
  using TwwDBCustomEdit::TwwDBCustomEdit;
};
