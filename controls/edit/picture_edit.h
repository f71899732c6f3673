#pragma once

#include "controls/edit/framed_edit.h"
#include "platform/widgets/mask_edit.h"

class TwwDBCustomEdit;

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
  const TwwDBCustomEdit* MaskedEdit() const;
  std::string TablePictureMask() const;
  TComponent* edit_;
  std::string mask_;
  bool from_dataset_ = true, auto_fill_ = true, allow_invalid_exit_ = false;
};

// An edit with the suite's frame and a picture mask besides the edit mask.
class TwwCustomMaskEdit : public TwwFramedEdit<TCustomMaskEdit> {
  CLASS_OF(TwwCustomMaskEdit, TwwFramedEdit<TCustomMaskEdit>)
 public:
  using TwwFramedEdit::TwwFramedEdit;

  TwwDBPicture& Picture() { return picture_; }
  const TwwDBPicture& GetPicture() const { return picture_; }
  void SetPicture(const TwwDBPicture& picture) { picture_.Assign(picture); }
  bool UsePictureMask() const { return use_picture_mask_; }  // while one types
  void SetUsePictureMask(bool value);
  bool MaskStoreLiteralTemplate() const { return store_template_; }  // an edit mask with nothing filled in is a text
  void SetMaskStoreLiteralTemplate(bool value) { store_template_ = value; }

  TwwValidateEvent OnCheckValue;  // after every check of the text

  bool HasPictureMask() const { return use_picture_mask_ && !picture_.PictureMask().empty(); }
  bool MatchesPicture(const std::string& text) const;  // all of the mask, or it is empty
  bool CheckPictureText(const std::string& text);      // the same, and fires OnCheckValue
  void ApplyPictureToText();                           // adds the mask's own characters
  bool IsEmptyMaskTemplate() const;                    // an edit mask, and nothing filled in
  bool IsTransparentFrameActive() const { return frame_.IsTransparentFrameActive(); }

 protected:
  virtual bool IsOwnerDraw() const { return false; }
  virtual void DoCheckValue(bool passes) { OnCheckValue(this, passes); }
  virtual void EditField() {}                      // asks for edit state
  virtual void PictureChanged();                   // a picture mask takes the place of the edit mask
  virtual bool IsNumber() const { return false; }  // people read and type one here, no date, and no name for it

  void KeyPress(char& key) override;
  void KeyUp(int& key, TShiftState shift) override;

  bool PictureKeyHandled = false;  // the mask placed the last character

 private:
  friend class TwwDBPicture;
  void TypeWithPicture(char& key);

  TwwDBPicture picture_{this};
  bool use_picture_mask_ = true, store_template_ = false;
};
