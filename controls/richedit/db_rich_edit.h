#pragma once

#include "controls/richedit/custom_rich_edit.h"
#include "controls/services/cell_control.h"
#include "platform/data/field_data_link.h"

// A rich edit for a field of a dataset, or for itself without one. A BLOB field holds RTF; any other holds plain text,
// and what would not fit into it is refused when it is typed or pasted.
//
// Every change, by the user or by code, puts the dataset into edit state, and does not happen without it; leaving the
// control or posting writes the text. Escape takes back what was typed, and Undo brings that back again, as it does
// with everything since the record was come to: also what has been posted or cancelled. Caret and selection stay for as
// long as the field holds what is shown: when the record is edited, and when it is posted.
//
// A BLOB that cannot be fetched shows the reason in brackets and can't be changed. One that can be read only in part
// shows that part, and the user is asked before its first change.
class TwwDBRichEdit : public TwwCustomRichEdit, public TwwCellControl {
  CLASS_OF(TwwDBRichEdit, TwwCustomRichEdit)
 public:
  explicit TwwDBRichEdit(TComponent* owner);

  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source);
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name);
  TField* Field() const { return link_.Field(); }
  TObject* DataLink() override { return &link_; }
  bool ReadOnly() const { return link_.ReadOnly(); }
  void SetReadOnly(bool value);

  // Without it a BLOB is fetched only when the control is painted; until then the text is the field's label.
  bool AutoDisplay() const { return auto_display_; }
  void SetAutoDisplay(bool value);

  TField* GetField() const override { return Field(); }
  bool GetReadOnly() const override;
  bool IsLoaded() const override { return shown_ >= shPart; }
  void LoadMemo() override;
  void StartEdit() override;
  void UpdateFieldData() override;  // raises for a text that the field cannot hold

  // Only the beginning, for display. It is never written back.
  void LoadPartialFromField(TBlobField& field, int max_chunks);

  // Over a cell of a grid: the up and down keys stay in the text.
  bool WantNavigationKeys() const { return want_navigation_keys_; }
  void SetWantNavigationKeys(bool value) { want_navigation_keys_ = value; }
  std::int64_t GridClickTime() const { return grid_click_time_; }  // of the click that came to the cell
  void SetGridClickTime(std::int64_t ticks) { grid_click_time_ = ticks; }
  bool KeepsKey(int key, TShiftState) const override { return key != VK_TAB; }  // KeyDown hands on the others

  void WndProc(TMessage& message) override;

 protected:
  bool IsEditBlocked() const override { return Field() && !link_.Editing() && !DataSource()->AutoEdit(); }
  bool MayOverwrite() override;
  void TakeEditedText(TwwCustomRichEdit& edited) override;

  bool CanChange() override;
  bool AcceptInput(TRichText& text) override;
  void Change() override;
  void Paint(TCanvas& canvas) override;
  void VisibleChanged() override;
  void Enter() override;
  void Exit() override;
  void DblClick() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  // A dataset also announces its record when nothing in it has changed. What was typed outlasts that.
  struct TTypingLink : TFieldDataLink {
    explicit TTypingLink(TwwDBRichEdit* edit) : TFieldDataLink(edit), Owner(*edit) {}
    void RecordChanged(TField* field) override;
    TwwDBRichEdit& Owner;
  };

  TBlobField* BlobField() const;
  std::string FieldContent();
  bool FieldIsUnchanged();
  void DataChange(TObject*);
  void ShowRecord();
  void ShowField();
  void ShowInstead(const std::string& note);
  void TakeBack();
  void ReplaceAll(const TRichText& text);
  void UpdateWindowReadOnly();
  void PaintFieldCopy(TCanvas& canvas);
  bool InDataGrid() const { return Parent() && Parent()->InheritsFrom("TwwDBGrid"); }
  bool IsGridKey(int key, TShiftState shift) const;

  TTypingLink link_{this};
  std::string content_;  // of the field, when it was last loaded or written
  TBookmark record_;     // where that was, and the dataset's state then
  TDataSetState state_ = dsInactive;
  std::int64_t grid_click_time_ = 0;
  bool auto_display_ = true, want_navigation_keys_ = false;
  enum {
    shLabel,   // the field's label, or nothing
    shReason,  // why the text cannot be fetched
    shPart,    // what could be read of a damaged text
    shText     // the whole text
  } shown_ = shLabel;
  bool starting_edit_ = false, writing_ = false, taking_back_ = false;
};
