#pragma once

#include "controls/dialogs/lookup_dialog.h"
#include "controls/edit/lookup_combo.h"

// A lookup combo (lookup_combo.h) that opens a dialog in place of its list. With AutoDropDown, typing opens the dialog,
// which searches for what was typed. OK takes the record as closing the list would.
//
// OnCloseUp says whether the dialog ended with OK; for a calculated or lookup field, whether its keys changed.
class TwwDBLookupComboDlg : public TwwDBCustomLookupCombo, public TwwLookupDlgEvents {
  CLASS_OF(TwwDBLookupComboDlg, TwwDBCustomLookupCombo)
 public:
  explicit TwwDBLookupComboDlg(TComponent* owner);

  // Settings of the dialog: see TwwLookupDlgSettings.
  const std::string& Caption() const { return dialog_.Caption; }
  void SetCaption(const std::string& caption) { dialog_.Caption = caption; }
  TwwDBLookupDlgOptions Options() const { return dialog_.Options; }
  void SetOptions(TwwDBLookupDlgOptions options) { dialog_.Options = options; }
  TwwDBGridOptions GridOptions() const { return dialog_.GridOptions; }
  void SetGridOptions(TwwDBGridOptions options) { dialog_.GridOptions = options; }
  TColor GridColor() const { return dialog_.GridColor; }
  void SetGridColor(TColor color) { dialog_.GridColor = color; }
  TAlignment GridTitleAlignment() const { return dialog_.GridTitleAlignment; }
  void SetGridTitleAlignment(TAlignment alignment) { dialog_.GridTitleAlignment = alignment; }
  int MaxWidth() const { return dialog_.MaxWidth; }
  void SetMaxWidth(int width) { dialog_.MaxWidth = width; }
  int MaxHeight() const { return dialog_.MaxHeight; }
  void SetMaxHeight(int height) { dialog_.MaxHeight = height; }
  const std::string& UserButton1Caption() const { return dialog_.UserButton1Caption; }
  void SetUserButton1Caption(const std::string& caption) { dialog_.UserButton1Caption = caption; }
  const std::string& UserButton2Caption() const { return dialog_.UserButton2Caption; }
  void SetUserButton2Caption(const std::string& caption) { dialog_.UserButton2Caption = caption; }

  // Lines for the dialog's grid (field_settings.h). With PictureMaskFromField the mask of the field that is searched
  // holds for what is typed, too.
  TStrings& ControlType() { return control_type_; }
  TStrings& PictureMasks() { return picture_masks_; }
  bool PictureMaskFromDataset() const { return mask_from_dataset_; }
  void SetPictureMaskFromDataset(bool value) { mask_from_dataset_ = value; }
  bool PictureMaskFromField() const { return dialog_.PictureMaskFromField; }
  void SetPictureMaskFromField(bool value) { dialog_.PictureMaskFromField = value; }

  void DropDown() override;
  bool Stores(std::string_view property) const override { return property == "Caption" || inherited::Stores(property); }

 private:
  bool RunDialog(const std::string& typed);

  TwwLookupDlgSettings dialog_;
  TStrings control_type_, picture_masks_;
  bool mask_from_dataset_ = true;
};
