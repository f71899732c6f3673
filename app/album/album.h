#pragma once

#include <string>

#include "app/common/child_window.h"
#include "app/common/picture_files.h"

class TAction;
class TField;
class TOpenPictureDialog;
class TfcImager;
class TfcLabel;
class TmeFocusImage;
class TwwDBRichEdit;
class TwwDBSpinEdit;

void ShowPhotoAlbum();    // that of the current user
std::string PhotoPath();  // the file of the current row of Photos; empty: it has none

// The album: one photo on the page, with its description below it.
class TPhotoAlbumForm : public TWritingForm {
  CLASS_OF(TPhotoAlbumForm, TWritingForm)
 public:
  using TWritingForm::TWritingForm;

  TScrollBox* ScrollBox1 = nullptr;
  TfcImager* fcImager1 = nullptr;
  TwwDBRichEdit* wwDBRichEdit1 = nullptr;
  TwwDBSpinEdit* PicNum = nullptr;
  TfcLabel *NumLabel = nullptr, *NoDataLabel = nullptr, *MissingLabel = nullptr;
  TmeFocusImage *NewBtn = nullptr, *EditBtn = nullptr, *DelBtn = nullptr, *SaveBtn = nullptr, *CancelBtn = nullptr,
                *PhotoBtn = nullptr, *ZoomBtn = nullptr, *ExitBtn = nullptr, *PrevBtn = nullptr, *NextBtn = nullptr;
  TAction *DataSetInsert1 = nullptr, *DataSetEdit1 = nullptr, *DataSetDelete1 = nullptr, *DataSetPost1 = nullptr,
          *DataSetCancel1 = nullptr, *NewPicture1 = nullptr;
  TOpenPictureDialog* OpenPictureDialog1 = nullptr;

  void FormCreate(TObject*);
  void FormResize(TObject*);
  void FormClose(TObject* sender, TCloseAction& action);
  void DataSource1StateChange(TObject*);
  void DataSource1DataChange(TObject*, TField* field);
  void PrevBtnClick(TObject* sender);
  void NumLabelClick(TObject*);
  void PicNumKeyDown(TObject*, int& key, TShiftState);
  void HidePicNum(TObject* sender);
  void ZoomBtnClick(TObject*);
  void DescKeyDown(TObject*, int& key, TShiftState shift);
  bool BeginChange();
  void DescKeyPress(TObject*, char& key);
  void DataSetInsert1Execute(TObject*);
  void DataSetEdit1Execute(TObject*);
  void NewPicture1Execute(TObject*);
  void DataSetPost1Execute(TObject*) { SaveRow(); }
  void DataSetCancel1Execute(TObject*);
  void DataSetDelete1Execute(TObject*);
  void CancelRow() override;

 protected:
  bool DialogKey(int key, TShiftState shift) override;  // moves a photo that shows in full size

 private:
  friend void ShowPhotoAlbum();
  void SaveRow() override;
  void WriteOn() override;
  void PutAside() override;
  void TakeUpUnsaved() override;
  bool NewPage();
  int AskForNextPage(const std::string& file) const;  // mrCancel: neither
  void ShowPhoto(bool full_size);
  void ShowOrHidePicture();
  void FitPicture();
  void UpdateNumLabel();
  void TellPage();
  void UpdateNavButtons();
  void UpdateZoomButton();
  void WriteDescription();

  std::string shown_;      // the file in the view
  int count_ = 0;          // how many photos there were when their number was shown
  TPickedPicture picked_;  // for the row that is being written
  std::string unwanted_;   // the picture that it had before, as stored: goes when the row is stored without it
  bool telling_ = false;
};

extern TRef<TPhotoAlbumForm> PhotoAlbumForm;  // while it is open
