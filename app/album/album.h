#pragma once

#include <string>
#include <vector>

#include "app/common/child_window.h"

class TField;
class TOpenPictureDialog;
class TfcImager;
class TfcLabel;
class TwwDBRichEdit;
class TwwDBSpinEdit;

void ShowPhotoAlbum();    // of the current user
std::string PhotoPath();  // the file of the current row of Photos; empty: the row has none

// The album: one photo on the page, with its description below it.
class TPhotoAlbumForm : public TWritingForm {
  CLASS_OF(TPhotoAlbumForm, TWritingForm)
 public:
  using TWritingForm::TWritingForm;

  TScrollBox* ScrollBox1 = nullptr;
  TfcImager* fcImager1 = nullptr;
  TwwDBRichEdit* wwDBRichEdit1 = nullptr;
  TwwDBSpinEdit* PicNum = nullptr;
  TfcLabel *NumLabel = nullptr, *NoDataLabel = nullptr;
  TmeFocusImage *PhotoBtn = nullptr, *ZoomBtn = nullptr;
  TAction* NewPicture1 = nullptr;
  TOpenPictureDialog* OpenPictureDialog1 = nullptr;

  void FormCreate(TObject*);
  void FormResize(TObject*);
  void FormClose(TObject* sender, TCloseAction& action);
  void DataSource1StateChange(TObject*);
  void DataSource1DataChange(TObject*, TField* field);
  void NumLabelClick(TObject*);
  void PicNumKeyDown(TObject*, int& key, TShiftState);
  void PicNumStep(TObject*);
  void PicNumExit(TObject*);
  void HidePicNum(TObject*);
  void ZoomBtnClick(TObject*);
  void DataSetInsert1Execute(TObject*);
  void NewPicture1Execute(TObject*);
  void DataSetDelete1Execute(TObject*);

 private:
  friend void ShowPhotoAlbum();
  TwwDBRichEdit& TextEdit() override { return *wwDBRichEdit1; }
  void SaveRow() override;
  void CancelRow() override;
  void ShowPhoto(bool full_size);
  void FitPicture();

  std::string shown_;                  // the file in the view
  std::vector<std::string> unwanted_;  // pictures to delete once the row is stored without them, named as in Photos
};

extern TRef<TPhotoAlbumForm> PhotoAlbumForm;  // while it is open
