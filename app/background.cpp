#include "app/background.h"

#include "app/album/album.h"
#include "app/common/message_box.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/main_form.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/wallpaper.h"
#include "controls/edit/radio_group.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TGetBackgroundForm) {
  COMPONENT(BackType);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
}

namespace {

// In the settings: a user's picture stands under the user's name.
constexpr std::string_view Section = "TMainForm";

// False: there is no memory for the picture, and the user knows it.
template <class F>
bool HasMemoryFor(F load) {
  try {
    load();
    return true;
  } catch (const std::bad_alloc&) {
    ShowMessage(LoadStr(txLowMemory));
    return false;
  }
}

}  // namespace

void TMainForm::LoadBackground(bool use_default) {
  if (PhotoAlbumForm) return ClearBackground();  // photos want a plain ground
  Quietly([] { SyncSettings(); });               // another copy of the program may have chosen another picture
  const std::string value = use_default ? "" : SettingsFile->ReadString(Section, CurrentUser, "");
  if (!value.empty()) {
    const std::string file = PictureFileOf(value);
    if (file == background_file_) return;
    try {
      ShowPicture(file);
      return;
    } catch (const Exception&) {
      SettingsFile->DeleteKey(Section, CurrentUser);
      SaveSettingsOrTell();
      Tell(txBackgroundMissing);
    }
  }
  if (!default_background_) HasMemoryFor([&] { MDIWallpaper1->Picture().AssignNamed("ABOUTPIC"); });
  default_background_ = true;
  background_file_.clear();
}

void TMainForm::ClearBackground() {
  default_background_ = false;
  background_file_.clear();
  MDIWallpaper1->SetPicture(nullptr);
}

// Raises what keeps it from being shown, or says that there is no memory for it: the picture before stays then.
bool TMainForm::ShowPicture(const std::string& file) {
  if (!HasMemoryFor([&] { MDIWallpaper1->Picture().LoadFromFile(file); })) return false;
  default_background_ = false;
  background_file_ = file;
  return true;
}

void TMainForm::ShowBackgroundDialog() {
  Quietly([] { SyncSettings(); });  // another copy of the program may have given her a picture, or another name
  const TOwned<TGetBackgroundForm> form(New<TGetBackgroundForm>(nullptr));
  form->BackType->SetItemIndex(SettingsFile->ReadString(Section, CurrentUser, "").empty() ? 0 : 1);
  if (form->ShowModal() != mrOk) return;
  const std::string before = SettingsFile->ReadString(Section, CurrentUser, "");
  TPickedPicture picked;
  if (form->BackType->ItemIndex() == 1) {
    TPicture picture;
    picked = PickPicture(*OpenPictureDialog1, &picture);
    if (picked.File.empty()) return;
    SettingsFile->WriteString(Section, CurrentUser, StoredPictureName(picked.File));
    if (!PhotoAlbumForm) {
      MDIWallpaper1->Picture().Assign(picture);
      default_background_ = false;
      background_file_ = picked.File;
    }
  } else {
    SettingsFile->DeleteKey(Section, CurrentUser);
    LoadBackground(true);
  }
  SaveSettingsOrTell();
  KeepPicture(picked);
  if (const std::string old = PictureFileOf(before); IsInPictureDir(before) && FileExists(old) && !IsPictureUsed(old))
    if (AskToDelete(LoadStr(txDeleteOldPicture))) DeleteUnusedPictures({old});
}
