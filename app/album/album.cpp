#include "app/album/album.h"

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/imager.h"
#include "controls/graphic/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "imaging/photo.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TPhotoAlbumForm) {
  COMPONENT(ScrollBox1);
  COMPONENT(fcImager1);
  COMPONENT(wwDBRichEdit1);
  COMPONENT(PicNum);
  COMPONENT(NumLabel);
  COMPONENT(NoDataLabel);
  COMPONENT(NewBtn);
  COMPONENT(EditBtn);
  COMPONENT(DelBtn);
  COMPONENT(SaveBtn);
  COMPONENT(CancelBtn);
  COMPONENT(PhotoBtn);
  COMPONENT(ZoomBtn);
  COMPONENT(ExitBtn);
  COMPONENT(PrevBtn);
  COMPONENT(NextBtn);
  COMPONENT(DataSetInsert1);
  COMPONENT(DataSetEdit1);
  COMPONENT(DataSetDelete1);
  COMPONENT(DataSetPost1);
  COMPONENT(DataSetCancel1);
  COMPONENT(NewPicture1);
  COMPONENT(OpenPictureDialog1);
  COMPONENT(AllPhotos);
  HANDLER(FormCreate);
  HANDLER(FormResize);
  HANDLER(DataSource1StateChange);
  HANDLER(DataSource1DataChange);
  HANDLER(PrevBtnClick);
  HANDLER(NumLabelClick);
  HANDLER(PicNumKeyDown);
  HANDLER(HidePicNum);
  HANDLER(ZoomBtnClick);
  HANDLER(DataSetInsert1Execute);
  HANDLER(DataSetEdit1Execute);
  HANDLER(NewPicture1Execute);
  HANDLER(DataSetPost1Execute);
  HANDLER(DataSetCancel1Execute);
  HANDLER(DataSetDelete1Execute);
}

TRef<TPhotoAlbumForm> PhotoAlbumForm;

namespace {

TmeEngineTable& Photos() { return *DataModule1->PhotoTable; }
bool Browsing() { return Photos().State() == dsBrowse; }
bool PhotoIsOurCopy() { return IsInPictureDir(DataModule1->PhotoTablePhoto->AsString()); }

}  // namespace

void ShowPhotoAlbum() {
  MainWindow->ClearBackground();
  PhotoAlbumForm = New<TPhotoAlbumForm>(&MainWindow->ChildOwner());
  PhotoAlbumForm->Open();
}

std::string PhotoPath() { return PictureFileOf(DataModule1->PhotoTablePhoto->AsString()); }

// --- What shows ------------------------------------------------------------------------------------------------------

void TPhotoAlbumForm::FormCreate(TObject*) { DataSource1DataChange(this, nullptr); }
void TPhotoAlbumForm::FormResize(TObject*) { FitPicture(); }

// A file that is missing or cannot be read leaves the view empty.
void TPhotoAlbumForm::ShowPhoto(bool full_size) {
  shown_ = PhotoPath();
  const int fineness = full_size ? 0 : 2;  // no more of a large photo is read than a fine screen shows
  TBitmap photo;
  if (!shown_.empty())
    Quietly([&] { photo = LoadPhoto(shown_, fineness * ScrollBox1->Width(), fineness * ScrollBox1->Height()); });
  ScrollBox1->ScrollTo(0, 0);
  fcImager1->SetAutoSize(false);
  fcImager1->SetAlign(full_size ? alNone : alClient);
  fcImager1->Picture().Assign(photo);
  fcImager1->SetAutoSize(full_size);
  FitPicture();
}

void TPhotoAlbumForm::ShowOrHidePicture() {
  const bool has_photo = Browsing() ? !Photos().IsEmpty() : !shown_.empty() || Photos().RecordCount() > 0;
  fcImager1->SetVisible(has_photo);
  NoDataLabel->SetVisible(!has_photo);
}

void TPhotoAlbumForm::FitPicture() {
  if (!fcImager1 || fcImager1->AutoSize()) return;
  const bool larger =
      fcImager1->Picture().Width() > ScrollBox1->Width() || fcImager1->Picture().Height() > ScrollBox1->Height();
  fcImager1->SetDrawStyle(larger ? dsProportionalCenter : dsCenter);
}

void TPhotoAlbumForm::UpdateNumLabel() {
  if (!Browsing()) return;
  const int count = Photos().RecordCount();
  NumLabel->SetCaption(count > 0 ? Format(LoadStr(txPictureOf), Photos().RecNo(), count) : LoadStr(txNoPictures));
}

void TPhotoAlbumForm::UpdateNavButtons() {
  PrevBtn->SetEnabled(Browsing() && Photos().RecNo() > 1);
  NextBtn->SetEnabled(Browsing() && Photos().RecNo() < Photos().RecordCount());
}

void TPhotoAlbumForm::UpdateZoomButton() {
  ZoomBtn->SetEnabled(Browsing() && !Photos().IsEmpty() && fcImager1->DrawStyle() == dsProportionalCenter);
}

void TPhotoAlbumForm::DataSource1StateChange(TObject*) {
  if (!Photos().Active()) return;
  const bool focused = ContainsFocus();
  DataSetInsert1->SetEnabled(Browsing());
  for (TAction* action : {DataSetEdit1, DataSetDelete1}) action->SetEnabled(Browsing() && !Photos().IsEmpty());
  for (TAction* action : {DataSetPost1, DataSetCancel1, NewPicture1}) action->SetEnabled(Writing());
  ExitBtn->SetEnabled(Browsing());
  ShowOrHidePicture();
  UpdateNumLabel();
  UpdateNavButtons();
  UpdateZoomButton();
  KeepFocus(focused);
}

void TPhotoAlbumForm::DataSource1DataChange(TObject*, TField* field) {
  if (field || !Photos().Active()) return;
  if (PhotoPath() != shown_ || fcImager1->AutoSize()) ShowPhoto(false);
  DataSource1StateChange(this);
}

void TPhotoAlbumForm::ZoomBtnClick(TObject*) {
  const TBusyCursor busy;
  ShowPhoto(!fcImager1->AutoSize());
}

// --- Turning the pages -----------------------------------------------------------------------------------------------

void TPhotoAlbumForm::PrevBtnClick(TObject* sender) {
  const TBusyCursor busy;
  Photos().MoveBy(dynamic_cast<TComponent&>(*sender).Tag() == 1 ? 1 : -1);
}

void TPhotoAlbumForm::NumLabelClick(TObject*) {
  if (!Browsing() || Photos().RecordCount() < 2) return;
  PicNum->SetMaxValue(Photos().RecordCount());
  PicNum->SetValue(Photos().RecNo());
  NumLabel->SetVisible(false);
  PicNum->SetVisible(true);
  PicNum->SetFocus();
  PicNum->SelectAll();
}

void TPhotoAlbumForm::PicNumKeyDown(TObject*, int& key, TShiftState) {
  if (key != VK_RETURN && key != VK_ESCAPE) return;
  const int number = std::clamp(static_cast<int>(PicNum->Value()), 1, std::max(Photos().RecordCount(), 1));
  const bool jump = std::exchange(key, 0) == VK_RETURN;
  PicNum->SetValue(number);
  HidePicNum(this);
  if (jump) Photos().SetRecNo(number);
}

void TPhotoAlbumForm::HidePicNum(TObject*) {
  const bool focused = PicNum->Focused();
  PicNum->SetVisible(false);
  NumLabel->SetVisible(true);
  KeepFocus(focused);
}

// --- Commands --------------------------------------------------------------------------------------------------------

void TPhotoAlbumForm::DataSetInsert1Execute(TObject*) {
  if (!NewRow()) return;
  DataModule1->PhotoTableUserNum->SetAsInteger(DataModule1->UserTableUserNum->AsInteger());
  PhotoBtn->SetFocus();
}

void TPhotoAlbumForm::DataSetEdit1Execute(TObject*) {
  if (EditRow()) wwDBRichEdit1->SetFocus();
}

void TPhotoAlbumForm::NewPicture1Execute(TObject*) {
  const std::string file = PickPicture(*OpenPictureDialog1);
  if (file.empty()) return;
  TField& photo = *DataModule1->PhotoTablePhoto;
  if (std::ssize(StoredPictureName(file)) > photo.Size()) return Tell(txPictureNameTooLong);
  std::erase_if(unwanted_, [&](const std::string& one) { return SameFile(one, file); });
  if (PhotoIsOurCopy() && !SameFile(PhotoPath(), file) && Ask(txDeleteOldPicture)) unwanted_.push_back(PhotoPath());
  photo.SetAsString(StoredPictureName(file));
  ShowPhoto(false);
  ShowOrHidePicture();
  wwDBRichEdit1->SetFocus();
}

void TPhotoAlbumForm::SaveRow() {
  if (PhotoPath().empty()) return Tell(txNoPictureToSave);
  if (!PostRow()) return;
  DeleteUnwantedFiles();
  NewBtn->SetFocus();
}

void TPhotoAlbumForm::CancelRow() {
  unwanted_.clear();
  Photos().Cancel();
  NewBtn->SetFocus();
}

void TPhotoAlbumForm::DataSetDelete1Execute(TObject*) {
  const bool our_copy = PhotoIsOurCopy();
  const std::string file = PhotoPath();
  if (!Ask(our_copy ? txDeletePicture : txDelete) || !DeleteRow()) return;
  if (our_copy) unwanted_.push_back(file);
  DeleteUnwantedFiles();
}

// --- Files -----------------------------------------------------------------------------------------------------------

// All riders share the folder of pictures, for their albums and their backgrounds.
bool TPhotoAlbumForm::IsInUse(const std::string& file) {
  SaveSettings();  // takes over what another copy of the program has chosen
  for (const auto& [user, background] : SettingsFile->ReadSectionValues("TMainForm"))
    if (SameFile(PictureFileOf(background), file)) return true;
  AllPhotos->Open();
  AllPhotos->First();
  while (!AllPhotos->Eof() && !SameFile(PictureFileOf(AllPhotos->FieldByName("Photo").AsString()), file))
    AllPhotos->Next();
  const bool found = !AllPhotos->Eof();
  AllPhotos->Close();
  return found;
}

// In doubt a file stays.
void TPhotoAlbumForm::DeleteUnwantedFiles() {
  for (const std::string& file : std::exchange(unwanted_, {}))
    Quietly([&] {
      if (!IsInUse(file)) DeleteFile(file);
    });
}
