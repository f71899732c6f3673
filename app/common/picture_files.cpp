#include "app/common/picture_files.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "imaging/photo.h"
#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/picture.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

namespace {

std::string FreeFile(const std::string& name) {
  const std::string extension = ExtractFileExt(name);
  std::string file = PictureDir + name;
  for (int i = 2; FileExists(file); ++i)
    file = PictureDir + ChangeFileExt(name, " (" + std::to_string(i) + ")" + extension);
  return file;
}

// Whether a page of any rider or a background shows the file, under whatever name it is stored there.
bool IsShown(const std::string& file) {
  SyncSettings();  // takes over what another copy of the program has chosen
  const auto leads_there = [&](const std::string& stored) { return SameFile(PictureFileOf(stored), file); };
  for (const auto& [user, background] : SettingsFile->ReadSectionValues(Backgrounds))
    if (leads_there(background)) return true;
  const TOwned<TEngineTable> photos(new TEngineTable(nullptr));  // of all riders
  photos->SetDatabaseName(DataModule1->PhotoTable->DatabaseName());
  photos->SetTableName(DataModule1->PhotoTable->TableName());
  for (photos->Open(); !photos->Eof(); photos->Next())
    if (leads_there(photos->FieldByName("Photo").AsString())) return true;
  return false;
}

// Puts a copy among the program's pictures, and returns its name. It takes the place of another picture of that name
// only if nothing shows that one, and the user agrees. Empty: the user does not.
std::string Copied(const std::string& chosen) {
  const std::string name = ExtractFileName(chosen);
  std::string copy = PictureDir + name;
  if (FileExists(copy)) {
    if (SameFile(chosen, copy) || ReadFile(chosen) == ReadFile(copy)) return copy;
    if (IsShown(copy))
      copy = FreeFile(name);
    else if (!AskToDelete(txOverwritePicture))
      return {};
  }
  ForceDirectories(PictureDir);
  CopyFile(chosen, copy);
  return copy;
}

}  // namespace

std::string PickPicture(TOpenPictureDialog& dialog) {
  // The dialog lists photos that cannot be shown, too, or a phone's folder would look empty.
  std::string filter = GraphicFilter();
  dialog.SetFilter(filter.insert(filter.find('|', filter.find('|') + 1), ";*.heic;*.heif;*.avif;*.webp"));
  dialog.SetInitialDir(PictureDir);
  if (!dialog.Execute()) return {};
  const std::string chosen = dialog.FileName();
  try {
    {
      const TBusyCursor busy;
      LoadPhoto(chosen, 1, 1);  // or raises
    }
    return Copied(chosen);
  } catch (const std::bad_alloc&) {
    ShowMessage(LoadStr(txLowMemory));
  } catch (const EFileError& error) {
    Tell(error.what());
  } catch (const EDatabaseError& error) {
    Tell(error.what());
  } catch (const ERefusedPicture& error) {
    Tell(error.what());
  } catch (const Exception&) {
    Tell(txNoPicture);
  }
  return {};
}

std::string StoredPictureName(const std::string& file) { return '\xFF' + ExtractFileName(file); }
bool IsInPictureDir(const std::string& stored) { return stored.starts_with('\xFF'); }

// Earlier versions stored whole paths of another system, with names in Windows-1252.
std::string PictureFileOf(const std::string& stored) {
  const bool marked = IsInPictureDir(stored);
  if (!marked && stored.find("\\BitMaps\\") == stored.npos) return stored;
  const std::string name = ExtractFileName(stored.substr(marked ? 1 : 0)), file = PictureDir + name;
  return FileExists(file) ? file : PictureDir + ToUtf8(name);
}

void DeleteUnusedPicture(const std::string& stored) {
  // Nothing is deleted behind a link, which may have come with somebody else's book and lead anywhere.
  if (!IsInPictureDir(stored) || LeadsOutside(PictureDir.substr(0, PictureDir.size() - 1))) return;
  const std::string file = PictureFileOf(stored);
  if (!IsShown(file)) DeleteFile(file);
}
