#pragma once

#include "controls/grid/data_grid.h"
#include "controls/services/field_settings.h"
#include "platform/ui/refusal.h"

// The grid's own editor over the current cell. While one types it keeps the text to the field's picture mask
// (picture_mask.h) and adds what the mask demands. A character that the field cannot hold it refuses (refusal.h).
class TwwInplaceEdit : public TInplaceEdit, public TValueField {
  CLASS_OF(TwwInplaceEdit, TInplaceEdit)
 public:
  explicit TwwInplaceEdit(TwwCustomDBGrid& grid);

  const TFieldPictureMask& Picture() const { return picture_; }
  bool UsesPictureMask() const { return picture_.UseWhileEditing && !picture_.Mask.empty(); }
  bool CheckPicture(const std::string& text);  // fits, or is empty; the grid's OnCheckValue hears of it

  bool HoldsValue() const override;  // a number or a date

  void UpdateContents() override;
  void BoundsChanged() override;

 protected:
  bool IsGridKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyUp(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;
  void DoPaste() override;

 private:
  std::string WhyNot(char typed) const;
  std::string TextWith(const std::string& typed) const;  // in place of what is marked
  std::string TextAfterBackspace() const;
  void TypeByMask(char& key);
  void BeginLine();

  TwwCustomDBGrid& grid_;
  TFieldPictureMask picture_;
};
