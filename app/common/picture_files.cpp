#include "app/common/picture_files.h"

#include <algorithm>
#include <filesystem>

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/common/unsaved_files.h"
#include "errorreport/error_reporter.h"
#include "imaging/photo.h"
#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/picture.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

// A file beside the tables that names what was picked, from then until the choice is stored or given up. It is locked
// while its copy of the program lives.
class TPickedNote {
 public:
  static constexpr std::string_view Prefix = "Picked-";

  explicit TPickedNote(const TPickedPicture& picked)
      : file_(DataDir + std::string(Prefix) + ExtractFileName(TempFileName()), fmCreateNew) {
    file_.Lock(0, 1);
    const std::string text = ExtractFileName(picked.File) + "/" + ExtractFileName(picked.Replaced) + "/" +
                             (picked.Copied ? "copied" : "");  // no name has a slash
    file_.Write(text.data(), static_cast<int>(text.size()));
  }
  ~TPickedNote() {
    Quietly([&] { DeleteFile(file_.FileName()); });
  }
  void Unlock() { file_.Unlock(0, 1); }

 private:
  TFileStream file_;
};

namespace {

// --- Who uses what ---------------------------------------------------------------------------------------------------

struct TNoted {
  std::string Note;
  TPickedPicture Picked;
  bool Abandoned;  // its copy of the program is no more
};

std::vector<TNoted> PickedPictures() {
  std::vector<TNoted> all;
  for (const TFolderEntry& entry : ListFolder(DataDir)) {
    if (entry.Folder || !entry.Name.starts_with(TPickedNote::Prefix)) continue;
    Quietly([&] {  // it may just have gone
      const std::string note = DataDir + entry.Name, text = ReadFile(note);
      const auto parts = Split(text, '/');
      const auto file = [&](std::size_t i) {
        const std::string name = i < parts.size() ? ExtractFileName(parts[i]) : "";  // a note may come from anybody
        return name.empty() ? "" : PictureDir + name;
      };
      const bool copied = parts.size() > 2 && !parts[2].empty();
      all.push_back({note, {file(0), copied, file(1), {}}, TFileStream(note, fmOpenReadWrite).Lock(0, 1)});
    });
  }
  return all;
}

constexpr std::string_view Backgrounds = "TMainForm";  // in the settings, by the riders' names

// Looks through a table of its own: the album's stays where it is.
template <class F>
void ForEachPhoto(F see) {
  const TOwned<TEngineTable> photos(new TEngineTable(nullptr));
  photos->SetDatabaseName(DataModule1->PhotoTable->DatabaseName());
  photos->SetTableName(DataModule1->PhotoTable->TableName());
  for (photos->Open(); !photos->Eof(); photos->Next())
    see(photos->FieldByName("UserNum").AsInteger(), photos->FieldByName("Photo").AsString());
}

// The pictures of all riders, and those that are chosen but not stored yet, here or in another copy of the program.
std::vector<std::string> UsedPictures() {
  std::vector<std::string> files{PictureFileOf(DataModule1->PhotoTablePhoto->AsString())};
  for (const TNoted& noted : PickedPictures())
    if (!noted.Abandoned) files.insert(files.end(), {noted.Picked.File, noted.Picked.Replaced});
  SaveSettings();  // takes over what another copy of the program has chosen
  for (const auto& [user, background] : SettingsFile->ReadSectionValues(Backgrounds))
    files.push_back(PictureFileOf(background));
  ForEachPhoto([&](std::int64_t, const std::string& photo) { files.push_back(PictureFileOf(photo)); });
  for (const std::string& unsaved : UnsavedFiles()) {  // pages that wait for their riders name theirs, too
    const std::string bytes = ReadFile(unsaved);
    for (const std::string_view text : Split(bytes, '\0'))
      if (IsInPictureDir(std::string(text))) files.push_back(PictureFileOf(std::string(text)));
  }
  return files;
}

bool IsAmong(const std::vector<std::string>& files, const std::string& file) {
  return std::ranges::any_of(files, [&](const std::string& one) { return SameFile(one, file); });
}

// --- Names -----------------------------------------------------------------------------------------------------------

// With `mark` before its extension, and not longer than a page can name it and the disk can copy it. Riders keep copies
// of their book on memory sticks, which take some signs in no name.
std::string FittingName(std::string name, const std::string& mark) {
  for (char& c : name)
    if (static_cast<unsigned char>(c) < ' ' || std::string_view(":*?\"<>|").find(c) != std::string_view::npos) c = '-';
  constexpr std::size_t longest = 240, longest_extension = 20;
  std::string extension = ExtractFileExt(name);
  if (extension.size() > longest_extension) extension.clear();
  std::size_t end = name.size() - extension.size();
  if (const std::size_t room = longest - extension.size() - mark.size(); end > room)
    for (end = room; end > 0 && (name[end] & 0xC0) == 0x80;) --end;  // no letter is cut in two
  return name.substr(0, end) + mark + extension;
}

std::string FreeFile(const std::string& name) {
  std::string file = PictureDir + FittingName(name, "");
  for (int i = 2; FileExists(file) || DirectoryExists(file); ++i)
    file = PictureDir + FittingName(name, " (" + std::to_string(i) + ")");
  return file;
}

// --- Choosing --------------------------------------------------------------------------------------------------------

// What a reader of pictures says, "Stream read error", does not tell a rider what is the matter.
void ReadPicture(const std::string& file, TPicture* picture) {
  const TBusyCursor busy;
  try {
    if (picture)
      picture->LoadFromFile(file);
    else
      LoadPhoto(file, 1, 1);
  } catch (const EFileError&) {
    throw;
  } catch (const ERefusedPicture&) {
    throw;  // it says what to do
  } catch (const Exception& error) {
    LogFailure(error);
    throw Exception(LoadStr(txNoPicture));
  }
}

TPickedPicture CopyOf(const std::string& chosen) {
  const std::string name = ExtractFileName(chosen), wanted = PictureDir + FittingName(name, "");
  TPickedPicture picked{wanted, false, {}, {}};
  if (!SameFile(chosen, wanted)) {
    const auto is_free = [&] { return FileExists(wanted) && !IsPictureUsed(wanted); };
    if (is_free() && !AskToDelete(txOverwritePicture)) return {};
    const bool overwrite = is_free();  // still
    picked = {overwrite ? wanted : FreeFile(name), true, overwrite ? FreeFile(name) : "", {}};
  }
  const TBusyCursor busy;
  ForceDirectories(PictureDir);
  picked.Note = std::make_shared<TPickedNote>(picked);
  if (!picked.Copied) return picked;
  try {
    if (!picked.Replaced.empty()) RenameFile(wanted, picked.Replaced);
    CopyFile(chosen, picked.File);
  } catch (const Exception&) {
    GiveBackPicture(picked);
    throw;
  }
  return picked;
}

}  // namespace

void PreparePictureDir() {
  using namespace std::filesystem;
  ForceDirectories(PictureDir);
  std::error_code error;  // where that fails, the first picture says so
  permissions(NativeName(PictureDir.substr(0, PictureDir.size() - 1)), perms::owner_write,
              perm_options::add | perm_options::nofollow, error);
}

TPickedPicture PickPicture(TOpenPictureDialog& dialog, TPicture* picture) {
  // The folder of a phone would look empty if it had only these. Who picks one is told to save it as JPEG.
  std::string filter = GraphicFilter();
  dialog.SetFilter(filter.insert(filter.find('|', filter.find('|') + 1), ";*.heic;*.heif;*.avif;*.webp"));
  if (!dialog.Execute()) return {};
  try {
    TPicture read;
    ReadPicture(dialog.FileName(), picture ? &read : nullptr);
    const TPickedPicture picked = CopyOf(dialog.FileName());
    if (picture && !picked.File.empty()) picture->Assign(read);
    return picked;
  } catch (const std::bad_alloc&) {
    ShowMessage(LoadStr(txLowMemory));
  } catch (const Exception& error) {
    Tell(error.what());
  }
  return {};
}

void KeepPicture(const TPickedPicture& picked) {
  if (picked.Note) picked.Note->Unlock();
  if (!picked.Replaced.empty()) DeleteUnusedPictures({picked.Replaced});
}

void GiveBackPicture(const TPickedPicture& picked) {
  if (picked.Note) picked.Note->Unlock();
  if (picked.Copied) DeleteUnusedPictures({picked.File});
  if (picked.Replaced.empty()) return;
  if (FileExists(picked.File)) return DeleteUnusedPictures({picked.Replaced});  // another one uses the new one by now
  Quietly([&] { RenameFile(picked.Replaced, picked.File); });
}

void GiveBackAbandonedPictures() {
  Quietly([] {
    for (const TNoted& noted : PickedPictures()) {
      if (!noted.Abandoned) continue;
      GiveBackPicture(noted.Picked);
      DeleteFile(noted.Note);
    }
  });
}

std::vector<std::string> PicturesOfReader() {
  std::vector<std::string> files;
  const auto add = [&](const std::string& stored) {
    if (IsInPictureDir(stored)) files.push_back(PictureFileOf(stored));
  };
  add(SettingsFile->ReadString(Backgrounds, MainWindow->Reader(), ""));
  const std::int64_t reader = DataModule1->UserTableUserNum->AsInteger();
  ForEachPhoto([&](std::int64_t user, const std::string& photo) {
    if (user == reader) add(photo);
  });
  return files;
}

bool IsPictureUsed(const std::string& file) {
  try {
    return IsAmong(UsedPictures(), file);
  } catch (const Exception&) {
    return true;
  }
}

void DeleteUnusedPictures(const std::vector<std::string>& files) {
  if (files.empty()) return;
  Quietly([&] {
    const TBusyCursor busy;
    const std::vector<std::string> used = UsedPictures();
    for (const std::string& file : files)
      if (!IsAmong(used, file)) Quietly([&] { DeleteFile(file); });
  });
}

std::string StoredPictureName(const std::string& file) { return '\xFF' + ExtractFileName(file); }
bool IsInPictureDir(const std::string& stored) { return stored.starts_with('\xFF'); }

std::string PictureFileOf(const std::string& stored) {
  const std::string file = IsInPictureDir(stored) ? PictureDir + ExtractFileName(stored.substr(1)) : stored;
  if (file.empty() || FileExists(file)) return file;
  // Earlier versions wrote whole paths, and on another system, where a letter of a name is one byte. A picture that lay
  // in their BitMaps has come along with the book. For one from elsewhere, the same name is another picture's.
  const std::string name = ExtractFileName(file), folder = ExtractFilePath(file);
  if (!SameText(ExtractFileName(folder.substr(0, folder.find_last_not_of("/\\") + 1)), "BitMaps")) return file;
  for (const std::string& here : {PictureDir + name, PictureDir + ToUtf8(name)})
    if (FileExists(here)) return here;
  return file;
}
