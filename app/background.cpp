/*
 * Loads, clears and lets the user choose the picture behind the main window. ShowBackgroundDialog
 * stores the choice in the settings under the current user and has LoadBackground read it from
 * there; an empty setting means the program's own picture. background_file_ and
 * default_background_ record what is shown, which saves loading the same picture twice.
 */
#include "app/background.h"

#include "app/album/album.h"
#include "app/common/message_box.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/main_form.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/wallpaper.h"
#include "controls/edit/radio_group.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TGetBackgroundForm) { COMPONENTS(BackType, OkBtn, CancelBtn); }

namespace {

// False: there is no memory for the picture, and the user knows it. The picture before stays then.
template <class F>
bool HasMemoryFor(F load) {
  // Only a lack of memory is handled here. Other exceptions pass on to LoadBackground, which
  // treats the picture as missing.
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
  const std::string value = use_default ? "" : SettingsFile->ReadString(Backgrounds, CurrentUser, "");
  if (!value.empty()) {
    const std::string file = PictureFileOf(value);
    if (file == background_file_) return;
    try {
      // On low memory this returns before the two fields change, so they still describe the
      // picture that stays.
      if (!HasMemoryFor([&] { MDIWallpaper1->Picture().LoadFromFile(file); })) return;
      default_background_ = false;
      background_file_ = file;
      return;
    } catch (const Exception&) {
      // Forgotten so that the message does not return at each load. The code then goes on to the
      // program's own picture.
      SettingsFile->DeleteKey(Backgrounds, CurrentUser);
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

void TMainForm::ShowBackgroundDialog() {
  Quietly([] { SyncSettings(); });  // another copy of the program may have chosen another picture
  const TOwned<TGetBackgroundForm> form(New<TGetBackgroundForm>(nullptr));
  form->BackType->SetItemIndex(SettingsFile->ReadString(Backgrounds, CurrentUser, "").empty() ? 0 : 1);
  if (form->ShowModal() != mrOk) return;
  if (form->BackType->ItemIndex() == 1) {
    const std::string file = PickPicture(*OpenPictureDialog1);
    // Without a picture the earlier setting stays, although the dialog was closed with OK.
    if (file.empty()) return;
    SettingsFile->WriteString(Backgrounds, CurrentUser, StoredPictureName(file));
  } else {
    SettingsFile->DeleteKey(Backgrounds, CurrentUser);
  }
  SaveSettingsOrTell();
  LoadBackground(false);
}
