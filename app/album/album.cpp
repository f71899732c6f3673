/*
 * Runs the photo album window, which shows one row of the photo table at a time with its picture
 * and description. Table events drive the display: a change of data reloads the picture when its
 * path differs from shown_, then renews the caption, the commands and the fit. Replaced pictures
 * wait by name in unwanted_ until the row is stored, and are forgotten when it is cancelled.
 * ShowPhotoAlbum fills PhotoAlbumForm and FormClose empties it, which other code reads as whether
 * an album is open.
 */
#include "app/album/album.h"

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/picture_files.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/labels/imager.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "imaging/photo.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TPhotoAlbumForm) {
  COMPONENTS(ScrollBox1, fcImager1, wwDBRichEdit1, PicNum, NumLabel, NoDataLabel, PhotoBtn, ZoomBtn, NewPicture1,
             OpenPictureDialog1);
  HANDLERS(FormCreate, FormResize, FormClose, DataSource1StateChange, DataSource1DataChange, NumLabelClick,
           PicNumKeyDown, PicNumStep, PicNumExit, HidePicNum, ZoomBtnClick, DataSetInsert1Execute, NewPicture1Execute,
           DataSetDelete1Execute);
}

TRef<TPhotoAlbumForm> PhotoAlbumForm;

namespace {

TmeEngineTable& Photos() { return *DataModule1->PhotoTable; }
bool Browsing() { return Photos().State() == dsBrowse; }

}  // namespace

void ShowPhotoAlbum() {
  MainWindow->ClearBackground();
  PhotoAlbumForm = New<TPhotoAlbumForm>(&MainWindow->ChildOwner());
  PhotoAlbumForm->Open();
}

std::string PhotoPath() { return PictureFileOf(DataModule1->PhotoTablePhoto->AsString()); }

// --- What shows ------------------------------------------------------------------------------------------------------

void TPhotoAlbumForm::FormCreate(TObject*) { DataSource1DataChange(this, nullptr); }
void TPhotoAlbumForm::FormResize(TObject*) {
  if (!Is(csLoading)) FitPicture();
}

void TPhotoAlbumForm::FormClose(TObject* sender, TCloseAction& action) {
  PhotoAlbumForm = nullptr;  // the main window shows no background while there is an album
  inherited::FormClose(sender, action);
}

// A file that is missing or cannot be read leaves the view empty.
void TPhotoAlbumForm::ShowPhoto(bool full_size) {
  // Set even if loading fails below, so that DataSource1DataChange does not try the same file
  // again at each event.
  shown_ = PhotoPath();
  // A view of 400 by 300 asks for 800 by 600; full size passes 0 by 0, which sets no limit.
  const int fineness = full_size ? 0 : 2;  // a large photo is read only as finely as a fine screen shows it
  TBitmap photo;
  if (!shown_.empty())
    Quietly([&] { photo = LoadPhoto(shown_, fineness * ScrollBox1->Width(), fineness * ScrollBox1->Height()); });
  ScrollBox1->ScrollTo(0, 0);
  fcImager1->SetAutoSize(false);
  fcImager1->SetAlign(full_size ? alNone : alClient);
  fcImager1->Picture().Assign(photo);
  // FitPicture reads AutoSize, so the final value has to stand before that call.
  fcImager1->SetAutoSize(full_size);
  FitPicture();
}

// A photo that is larger than its view shrinks, and can be zoomed.
void TPhotoAlbumForm::FitPicture() {
  const bool larger =
      fcImager1->Picture().Width() > ScrollBox1->Width() || fcImager1->Picture().Height() > ScrollBox1->Height();
  // At full size the draw style stays as it was, so dsProportionalCenter keeps ZoomBtn enabled for
  // the way back.
  if (!fcImager1->AutoSize()) fcImager1->SetDrawStyle(larger ? dsProportionalCenter : dsCenter);
  ZoomBtn->SetEnabled(Browsing() && fcImager1->DrawStyle() == dsProportionalCenter);
}

void TPhotoAlbumForm::DataSource1StateChange(TObject*) {
  if (!Photos().Active()) return;
  const int count = Photos().RecordCount();
  // shown_ counts too, so that a photo chosen for the first row shows even while the count is 0.
  const bool has_photo = count > 0 || !shown_.empty();
  fcImager1->SetVisible(has_photo);
  NoDataLabel->SetVisible(!has_photo);
  if (Browsing())
    NumLabel->SetCaption(count > 0 ? Format(LoadStr(txPictureOf), Photos().RecNo(), count) : LoadStr(txNoPictures));
  NewPicture1->SetEnabled(Writing());
  FitPicture();
  EnableCommands();
}

void TPhotoAlbumForm::DataSource1DataChange(TObject*, TField* field) {
  // A null field means that the whole row may have changed. Other fields than the photo are
  // ignored, so typing a description reloads nothing.
  if (!Photos().Active() || (field && field != DataModule1->PhotoTablePhoto)) return;
  // AutoSize is on while zoomed, so turning the page ends the zoom even if both rows have the same
  // picture.
  if (PhotoPath() != shown_ || fcImager1->AutoSize()) ShowPhoto(false);
  DataSource1StateChange(this);
}

void TPhotoAlbumForm::ZoomBtnClick(TObject*) {
  const TBusyCursor busy;
  ShowPhoto(!fcImager1->AutoSize());
}

// --- Going to a page by its number -----------------------------------------------------------------------------------

void TPhotoAlbumForm::NumLabelClick(TObject*) {
  if (!Browsing() || Photos().RecordCount() < 2) return;
  // Renewed at each click, since rows may have come or gone since the last one.
  PicNum->SetMaxValue(Photos().RecordCount());
  PicNum->SetValue(Photos().RecNo());
  NumLabel->SetVisible(false);
  PicNum->SetVisible(true);
  PicNum->SetFocus();
  PicNum->SelectAll();
}

void TPhotoAlbumForm::PicNumKeyDown(TObject*, int& key, TShiftState) {
  if (key != VK_RETURN && key != VK_ESCAPE) return;
  PicNum->SetValue(PicNum->CheckValue(PicNum->Value()));
  // The key becomes 0 so that nobody handles it again. Enter goes to the page; Escape just closes
  // the field and does not undo steps made with the arrows.
  if (std::exchange(key, 0) == VK_RETURN) PicNumStep(this);
  HidePicNum(this);
}

void TPhotoAlbumForm::PicNumStep(TObject*) { Photos().SetRecNo(static_cast<int>(PicNum->Value())); }

void TPhotoAlbumForm::PicNumExit(TObject*) {
  PicNum->SetVisible(false);
  NumLabel->SetVisible(true);
}

void TPhotoAlbumForm::HidePicNum(TObject*) {
  if (PicNum->Visible()) NewBtn->SetFocus();  // PicNumExit follows
}

// --- Commands --------------------------------------------------------------------------------------------------------

void TPhotoAlbumForm::DataSetInsert1Execute(TObject*) {
  NewRow();
  PhotoBtn->SetFocus();
}

void TPhotoAlbumForm::NewPicture1Execute(TObject*) {
  const std::string file = PickPicture(*OpenPictureDialog1);
  if (file.empty()) return;
  TField& photo = *DataModule1->PhotoTablePhoto;
  const std::string old = photo.AsString(), chosen = StoredPictureName(file);
  std::erase(unwanted_, old);  // of several answers the last one counts
  // The file is not deleted here, because CancelRow must be able to return to it. A picture
  // outside the picture folder is not asked about.
  if (IsInPictureDir(old) && old != chosen && AskToDelete(txDeleteOldPicture)) unwanted_.push_back(old);
  // With shown_ empty, the data change that the assignment below sets off finds a different path
  // and reads the file anew.
  shown_.clear();  // another picture may stand under the same name now
  photo.SetAsString(chosen);
  wwDBRichEdit1->SetFocus();
}

void TPhotoAlbumForm::SaveRow() {
  if (PhotoPath().empty()) return Tell(txNoPictureToSave);
  // If this raises, the loop below is not reached: the old pictures stay, and so do their names
  // for the next try.
  inherited::SaveRow();
  for (const std::string& old : std::exchange(unwanted_, {})) DeleteUnusedPicture(old);
}

void TPhotoAlbumForm::CancelRow() {
  unwanted_.clear();
  inherited::CancelRow();
}

void TPhotoAlbumForm::DataSetDelete1Execute(TObject*) {
  // Read before DeleteRow, since afterwards the field belongs to another row or to none.
  const std::string photo = DataModule1->PhotoTablePhoto->AsString();
  if (DeleteRow(IsInPictureDir(photo) ? txDeletePicture : txDelete)) DeleteUnusedPicture(photo);
}
