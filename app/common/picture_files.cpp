#include "app/common/picture_files.h"

#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/graphics/picture.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

namespace {

// What a reader of pictures says, "Stream read error", does not tell a rider what is the matter.
void ReadPicture(TPicture& picture, const std::string& file) {
  const TBusyCursor busy;
  try {
    picture.LoadFromFile(file);
  } catch (const EFileError&) {
    throw;
  } catch (const Exception& error) {
    throw Exception(Format(LoadStr(txNoPicture), error.what()));
  }
}

}  // namespace

std::string PickPicture(TOpenPictureDialog& dialog, TPicture& picture) {
  dialog.SetInitialDir(PictureDir);
  if (!dialog.Execute()) return {};
  const std::string chosen = dialog.FileName(), target = PictureDir + ExtractFileName(chosen);
  try {
    TPicture read;
    ReadPicture(read, chosen);
    if (!SameFile(chosen, target)) {
      if (FileExists(target) && !Ask(txOverwritePicture)) return {};
      const TBusyCursor busy;
      ForceDirectories(PictureDir);
      CopyFile(chosen, target);
    }
    picture.Assign(read);
    return target;
  } catch (const std::bad_alloc&) {
    ShowMessage(LoadStr(txLowMemory));
  } catch (const Exception& error) {
    Tell(error.what());
  }
  return {};
}

std::string PickPicture(TOpenPictureDialog& dialog) {
  TPicture picture;
  return PickPicture(dialog, picture);
}

std::string StoredPictureName(const std::string& file) { return '\xFF' + ExtractFileName(file); }
bool IsInPictureDir(const std::string& stored) { return stored.starts_with('\xFF'); }

std::string PictureFileOf(const std::string& stored) {
  return IsInPictureDir(stored) ? PictureDir + ExtractFileName(stored.substr(1)) : stored;
}
