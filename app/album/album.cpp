#include "app/album/album.h"

#include "app/album/unsaved_page.h"
#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/lists/name_search.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/labels/imager.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "imaging/photo.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/ui/notice.h"
#include "platform/ui/refusal.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TPhotoAlbumForm) {
  COMPONENT(ScrollBox1);
  COMPONENT(fcImager1);
  COMPONENT(wwDBRichEdit1);
  COMPONENT(PicNum);
  COMPONENT(NumLabel);
  COMPONENT(NoDataLabel);
  COMPONENT(MissingLabel);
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
  HANDLER(FormCreate);
  HANDLER(FormResize);
  HANDLER(FormClose);
  HANDLER(DataSource1StateChange);
  HANDLER(DataSource1DataChange);
  HANDLER(PrevBtnClick);
  HANDLER(NumLabelClick);
  HANDLER(PicNumKeyDown);
  HANDLER(HidePicNum);
  HANDLER(ZoomBtnClick);
  HANDLER(DescKeyDown);
  HANDLER(DescKeyPress);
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

}  // namespace

void ShowPhotoAlbum() {
  MainWindow->ClearBackground();
  Photos().Refresh();  // another copy of the program may have added or deleted some
  PhotoAlbumForm = New<TPhotoAlbumForm>(&MainWindow->ChildOwner());
  PhotoAlbumForm->Open();
}

std::string PhotoPath() { return PictureFileOf(DataModule1->PhotoTablePhoto->AsString()); }

// --- What shows ------------------------------------------------------------------------------------------------------

// The focus begins at the photo, where nothing that is typed does anything.
void TPhotoAlbumForm::FormCreate(TObject*) {
  ZoomBtn->AnswerOnce();                              // or it takes back at once what it has done
  NewBtn->OnKeyPress = [this](TObject*, char& key) {  // or her first blank would press it, and the first word be lost
    if (Photos().IsEmpty()) WriteThere(key, [this] { DataSetInsert1Execute(this); });
  };
  DataSource1DataChange(this, nullptr);
  SetActiveControl(Photos().IsEmpty() ? static_cast<TWinControl*>(NewBtn) : ScrollBox1);
}
void TPhotoAlbumForm::FormResize(TObject*) { FitPicture(); }

void TPhotoAlbumForm::FormClose(TObject* sender, TCloseAction& action) {
  PhotoAlbumForm = nullptr;  // the main window may show her background again
  inherited::FormClose(sender, action);
}

// A file that is missing or cannot be read leaves the view empty, but for its name.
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
  const std::string name = ExtractFileName(shown_);
  MissingLabel->SetCaption(Format(LoadStr(txPhotoMissing), FromUtf8(name).value_or(name)));
  MissingLabel->SetVisible(has_photo && !shown_.empty() && fcImager1->Picture().Width() == 0);
}

void TPhotoAlbumForm::FitPicture() {
  if (!fcImager1 || fcImager1->AutoSize()) return;
  const bool larger =
      fcImager1->Picture().Width() > ScrollBox1->Width() || fcImager1->Picture().Height() > ScrollBox1->Height();
  fcImager1->SetDrawStyle(larger ? dsProportionalCenter : dsCenter);
}

// A new photo comes behind all others.
void TPhotoAlbumForm::UpdateNumLabel() {
  const int added = Photos().State() == dsInsert ? 1 : 0;
  count_ = Photos().RecordCount();
  const int number = added ? count_ + 1 : Photos().RecNo();
  NumLabel->SetCaption(count_ + added > 0 ? Format(LoadStr(txPictureOf), number, count_ + added)
                                          : LoadStr(txNoPictures));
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
  for (TAction* action : {DataSetEdit1, DataSetDelete1}) action->SetEnabled(Browsing() && !Photos().IsEmpty());
  for (TAction* action : {DataSetPost1, DataSetCancel1, NewPicture1}) action->SetEnabled(Writing());
  ExitBtn->SetEnabled(Browsing());
  ShowOrHidePicture();
  UpdateNumLabel();
  UpdateNavButtons();
  UpdateZoomButton();
  if (focused && !ContainsFocus()) ScrollBox1->SetFocus();  // it was on a command that has gone grey
}

void TPhotoAlbumForm::DataSource1DataChange(TObject*, TField* field) {
  if (field || !Photos().Active()) return;
  if (PhotoPath() != shown_ || fcImager1->AutoSize()) ShowPhoto(false);
  DataSource1StateChange(this);
  TellPage();
}

// To those who do not see it.
void TPhotoAlbumForm::TellPage() {
  if (std::exchange(telling_, true)) return;
  Post(this, [this] {  // after the name of what has the focus now
    telling_ = false;
    if (Browsing() && !Photos().IsEmpty()) TellNotice(NumLabel->Caption() + ". " + wwDBRichEdit1->Text());
  });
}

void TPhotoAlbumForm::ZoomBtnClick(TObject*) {
  const TBusyCursor busy;
  ShowPhoto(!fcImager1->AutoSize());
}

// --- Turning the pages -----------------------------------------------------------------------------------------------

// Another copy of the program may have added or deleted some: the numbers are others then.
void TPhotoAlbumForm::PrevBtnClick(TObject* sender) {
  const TBusyCursor busy;
  const int count = count_;
  const int moved = Photos().MoveBy(dynamic_cast<TComponent&>(*sender).Tag() == 1 ? 1 : -1);
  if (moved == 0 || Photos().RecordCount() != count) Photos().Refresh();
}

bool TPhotoAlbumForm::DialogKey(int key, TShiftState shift) {
  if (key == VK_TAB && PicNum->Focused()) return HidePicNum(this), true;  // on New, her next blank would press it
  const bool moves = fcImager1->AutoSize() && !wwDBRichEdit1->Focused() && !PicNum->Focused() && shift == TShiftState();
  if (!moves || key < VK_PRIOR || key > VK_DOWN) return inherited::DialogKey(key, shift);
  constexpr int step = 40;
  const TScrollRange &h = ScrollBox1->HorzScrollBar(), &v = ScrollBox1->VertScrollBar();
  int left = h.Position, top = v.Position;
  switch (key) {
    case VK_LEFT: left -= step; break;
    case VK_RIGHT: left += step; break;
    case VK_UP: top -= step; break;
    case VK_DOWN: top += step; break;
    case VK_PRIOR: top -= v.Page; break;
    case VK_NEXT: top += v.Page; break;
    case VK_HOME: left = top = 0; break;
    case VK_END: left = h.Max, top = v.Max; break;
  }
  ScrollBox1->ScrollTo(left, top);
  return true;
}

void TPhotoAlbumForm::NumLabelClick(TObject*) {
  if (!Browsing()) return;
  Photos().Refresh();  // another copy may have deleted some
  if (Photos().RecordCount() < 2) return;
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
  const bool jump = std::exchange(key, 0) == VK_RETURN && !PicNum->Text().empty();
  PicNum->SetValue(number);
  HidePicNum(this);
  if (jump) Photos().SetRecNo(number);
}

// Who leaves it by a click has chosen where the focus goes.
void TPhotoAlbumForm::HidePicNum(TObject* sender) {
  const bool focused = sender != PicNum && PicNum->Focused();
  PicNum->SetVisible(false);
  NumLabel->SetVisible(true);
  if (focused && !ContainsFocus()) ScrollBox1->SetFocus();
}

// --- Commands --------------------------------------------------------------------------------------------------------

bool TPhotoAlbumForm::NewPage() {
  if (!NewRow()) return false;
  DataModule1->PhotoTableUserNum->SetAsInteger(DataModule1->UserTableUserNum->AsInteger());
  return true;
}

void TPhotoAlbumForm::DataSetInsert1Execute(TObject*) {
  if (Settle() && NewPage()) WriteOn();  // on the button, her first blank would ask for a picture
}

void TPhotoAlbumForm::DataSetEdit1Execute(TObject*) {
  if (!BeginChange()) return;
  const bool at_start = wwDBRichEdit1->CaretPos() == 0 && wwDBRichEdit1->SelLength() == 0;
  if (at_start) return WriteDescription();  // else she goes on where she has clicked
  WriteOn();
  wwDBRichEdit1->SetSelection(wwDBRichEdit1->SelStart() + wwDBRichEdit1->SelLength(), 0);
}

// With nothing marked, or the next letter would replace it all.
void TPhotoAlbumForm::WriteDescription() {
  wwDBRichEdit1->SetFocus();
  wwDBRichEdit1->SetSelection(wwDBRichEdit1->TextLength(), 0);
}

// Who writes on after Save, or clicks into the description first, changes it.
void TPhotoAlbumForm::DescKeyDown(TObject*, int& key, TShiftState shift) {
  if (!Writing() && ChangesText(*wwDBRichEdit1, key, shift) && !BeginChange()) key = 0;
}

// Another copy may have deleted the photo: what she does next is not for the one beside it.
bool TPhotoAlbumForm::BeginChange() {
  const std::string photo = shown_;
  if (Photos().IsEmpty() ? NewPage() : EditRow()) return true;
  if (shown_ != photo) ScrollBox1->SetFocus();
  return false;
}

void TPhotoAlbumForm::DescKeyPress(TObject*, char& key) {
  if (key == VK_ESCAPE) key = 0;  // one too many after a dialog would clear it
  const bool writes = static_cast<unsigned char>(key) >= ' ' || key == '\r' || key == '\b';
  if (!writes || Writing() || BeginChange()) return;
  key = 0;
  // Another copy may have changed it, and it was read anew.
  if (wwDBRichEdit1->Focused() && wwDBRichEdit1->CaretPos() == 0) WriteDescription();
}

// Who takes another photo for one that is described may have forgotten New, or clicked Change in its place.
int TPhotoAlbumForm::AskForNextPage(const std::string& file) const {
  const std::string described(Trim(wwDBRichEdit1->Text()));  // an Enter too many describes nothing
  const bool shows = fcImager1->Picture().Width() > 0;       // one that is missing or damaged is only put right
  if (!shows || described.empty() || SameFile(file, PhotoPath())) return mrNo;
  return TMsgForm::ShowMsg(Format(LoadStr(txPhotoForNewPage), described), {mbYes, mbNo}, mrNo);
}

void TPhotoAlbumForm::NewPicture1Execute(TObject*) {
  const TPickedPicture picked = PickPicture(*OpenPictureDialog1);
  if (picked.File.empty()) return WriteDescription();  // the next blank would ask for a picture again
  const int next_page = AskForNextPage(picked.File);
  if (next_page == mrCancel) return GiveBackPicture(picked), WriteDescription();
  if (next_page == mrYes) {
    SaveRow();
    if (Writing() || !NewPage()) return GiveBackPicture(picked);
  }
  TField& photo = *DataModule1->PhotoTablePhoto;
  photo.SetAsString(StoredPictureName(picked.File));
  if (!SameFile(picked.File, picked_.File)) {
    const TPickedPicture given_up = std::exchange(picked_, picked);
    if (unsaved_file_) Quietly([this] { PutAside(); });  // where the page was taken up from, it names that one
    GiveBackPicture(given_up);
  }
  const std::string before = Photos().State() == dsEdit ? photo.OldValue().AsString() : "";
  const std::string file = PictureFileOf(before);
  const bool replaces = IsOurCopy(before) && FileExists(file) && !SameFile(file, picked.File);
  unwanted_ = replaces && AskToDelete(LoadStr(txDeleteOldPicture)) ? before : "";
  ShowPhoto(false);
  ShowOrHidePicture();
  WriteDescription();
}

// The focus stays in the description, so that who types on goes on with it.
void TPhotoAlbumForm::SaveRow() {
  if (ReturnToRefusal(*this)) return;
  if (PhotoPath().empty()) {
    Tell(txNoPictureToSave);
  } else if (PostRow()) {
    ForgetUnsaved();
    KeepPicture(std::exchange(picked_, {}));
    if (!unwanted_.empty()) DeleteUnusedPictures({PictureFileOf(std::exchange(unwanted_, {}))});
  }
  WriteOn();
  wwDBRichEdit1->SetSelection(wwDBRichEdit1->SelStart() + wwDBRichEdit1->SelLength(), 0);  // and replaces nothing
}

// A picture can be chosen again. What was written can't.
void TPhotoAlbumForm::DataSetCancel1Execute(TObject*) {
  if (Differs(DataModule1->PhotoTablePhoto))
    Settle();
  else
    CancelRow();
}

void TPhotoAlbumForm::WriteOn() { wwDBRichEdit1->SetFocus(); }

void TPhotoAlbumForm::CancelRow() {
  PutAsideOrForget();
  Photos().Cancel();
  ForgetRefusals(*wwDBRichEdit1);  // in a text that has gone
  GiveBackPicture(std::exchange(picked_, {}));
  unwanted_.clear();
  ScrollBox1->SetFocus();
}

// Whatever the answer, the focus goes to the photo: there no letter, blank or Enter deletes another one.
void TPhotoAlbumForm::DataSetDelete1Execute(TObject*) {
  const std::string stored = DataModule1->PhotoTablePhoto->AsString();
  const bool our_copy = IsOurCopy(stored);
  if (AskToDelete(our_copy ? txDeletePicture : txDelete) && DeleteRow() && our_copy)
    DeleteUnusedPictures({PictureFileOf(stored)});
  if (PhotoAlbumForm) ScrollBox1->SetFocus();
}

// --- When the program has to end in the middle of a page -------------------------------------------------------------

void TPhotoAlbumForm::PutAside() {
  if (!Writing()) return;
  const TField &photo = *DataModule1->PhotoTablePhoto, &text = *DataModule1->PhotoTableDesc;
  TUnsavedPage page{.Photo = photo.AsString(),
                    .Desc = wwDBRichEdit1->Modified() ? wwDBRichEdit1->Text() : text.AsString(),
                    .Copied = picked_.Copied,
                    .Replaced = picked_.Replaced.empty() ? "" : StoredPictureName(picked_.Replaced),
                    .Unwanted = unwanted_,
                    .File = unsaved_file_};
  if (Photos().State() == dsEdit) {
    page.PhotoBefore = photo.OldValue().AsString();
    page.DescBefore = text.OldValue().AsString();
  }
  if (page.Photo == page.PhotoBefore && (page.Desc == page.DescBefore || Trim(page.Desc).empty()))
    return ForgetUnsaved();  // she has taken back what was taken up
  // And its pictures, which are in use now.
  unsaved_file_ = KeepUnsavedPage(DataModule1->PhotoTableUserNum->AsInteger(), page);
}

// It replaces no text but the one that it was made from. Otherwise it is a new page.
void TPhotoAlbumForm::TakeUpUnsaved() {
  const TBusy busy(this);
  const auto page = Writing() ? std::nullopt : FindUnsavedPage(DataModule1->UserTableUserNum->AsInteger());
  if (!page) return;
  TField &photo = *DataModule1->PhotoTablePhoto, &text = *DataModule1->PhotoTableDesc;
  const bool change =  // two pages may show one picture
      !page->PhotoBefore.empty() && Photos().Locate("Photo;Desc", {page->PhotoBefore, page->DescBefore}, {});
  if (!(change ? EditRow() : NewPage())) return;
  photo.SetAsString(page->Photo);
  text.SetAsString(page->Desc);
  wwDBRichEdit1->ClearUndo();  // or one Ctrl+Z takes all of it
  picked_ = {PhotoPath(), page->Copied, PictureFileOf(page->Replaced), {}};
  unwanted_ = page->Unwanted;
  unsaved_file_ = page->File;
  ShowPhoto(false);
  ShowOrHidePicture();
  WriteDescription();
  Tell(txPageUnsaved);
}
