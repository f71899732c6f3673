#include "app/common/picture_files.h"

#include <filesystem>
#include <fstream>
#include <optional>
#include <set>

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/common/unsaved_files.h"
#include "errorreport/error_reporter.h"
#include "imaging/photo.h"
#include "imaging/picture_graphic.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/picture.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

namespace {

// A lock says nothing about the others that the book's folder is kept in step with. The system's own name for it is
// nobody else's business, so only its sum is written.
std::string ThisComputer() {
  std::string id;
  std::ifstream("/etc/machine-id") >> id;
  return std::to_string(std::hash<std::string>()(id));
}

}  // namespace

// A file beside the tables that names what was picked, from then until the choice is stored or given up. It is locked
// while its copy of the program lives.
class TPickedNote {
 public:
  static constexpr std::string_view Prefix = "Picked-";

  explicit TPickedNote(const TPickedPicture& picked) : TPickedNote() {  // so that it goes where the disk is full
    const std::string text = ExtractFileName(picked.File) + "/" + ExtractFileName(picked.Replaced) + "/" +
                             (picked.Copied ? "copied" : "") + "/" + ThisComputer();  // no name has a slash
    file_.Write(text.data(), static_cast<int>(text.size()));
  }
  ~TPickedNote() {
    Quietly([&] { DeleteFile(file_.FileName()); });
  }
  void Unlock() { file_.Unlock(0, 1); }

 private:
  TPickedNote() : file_(DataDir + std::string(Prefix) + ExtractFileName(TempFileName()), fmCreateNew) {
    file_.Lock(0, 1);
  }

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
    if (entry.Folder || !BeginsWith(entry.Name, TPickedNote::Prefix)) continue;
    Quietly([&] {  // it may just have gone
      const std::string note = DataDir + entry.Name, text = ReadFile(note);
      const auto parts = Split(text, '/');
      const auto file = [&](std::size_t i) {
        const std::string name = i < parts.size() ? ExtractFileName(parts[i]) : "";  // a note may come from anybody
        return name.empty() ? "" : PictureDir + name;
      };
      const bool copied = parts.size() > 2 && !parts[2].empty(), here = parts.size() < 4 || parts[3] == ThisComputer();
      all.push_back({note, {file(0), copied, file(1), {}}, here && TFileStream(note, fmOpenReadWrite).Lock(0, 1)});
    });
  }
  return all;
}

constexpr std::string_view Backgrounds = "TMainForm";  // in the settings, by the riders' names

// Each text in the book, with the number of the rider whose row it is in, or 0. It looks through tables of its own: the
// windows' stay where they are.
template <class F>
void ForEachText(F see) {
  for (const TComponent* component : DataModule1->Components()) {
    const auto* table = dynamic_cast<const TmeEngineTable*>(component);
    if (!table) continue;
    std::vector<std::string> texts;
    for (const TField* field : table->Fields())
      if (field->DataType() == ftString && field->FieldKind() == fkData) texts.push_back(field->FieldName());
    if (texts.empty()) continue;
    const TOwned<TEngineTable> rows(new TEngineTable(nullptr));
    rows->SetDatabaseName(table->DatabaseName());
    rows->SetTableName(table->TableName());
    for (rows->Open(); !rows->Eof(); rows->Next()) {
      const TField* user = rows->FindField("UserNum");
      for (const std::string& text : texts) see(user ? user->AsInteger() : 0, rows->FieldByName(text).AsString());
    }
  }
}

std::string PictureNameOf(const std::string& stored) {
  return ExtractFileName(std::string_view(stored).substr(IsInPictureDir(stored) ? 1 : 0));
}

// Pictures that are in use, by their names: one that is lost keeps its own, or its page would show the next of that
// name. Every text counts that may be such a name, whatever it is for: nobody has to list here what has a picture.
class TUsedNames {
 public:
  TUsedNames() {
    for (const TNoted& noted : PickedPictures())  // not stored yet, here or in another copy of the program
      if (!noted.Abandoned) Add(noted.Picked.File), Add(noted.Picked.Replaced);
    SyncSettings();  // takes over what another copy of the program has chosen
    for (const std::string& section : SettingsFile->ReadSections())
      for (const auto& [key, value] : SettingsFile->ReadSectionValues(section)) Add(value);
    ForEachText([&](std::int64_t, const std::string& text) { Add(text); });
    for (const std::string& unsaved : UnsavedFiles()) {
      const std::string bytes = ReadFile(unsaved);
      for (const std::string_view text : Split(bytes, '\0')) Add(std::string(text));
    }
  }
  bool Has(const std::string& file) const { return names_.contains(FoldedName(ExtractFileName(file))); }

 private:
  void Add(const std::string& stored) {
    const std::string name = PictureNameOf(stored);
    for (const std::string& one : {name, ToUtf8(name)}) names_.insert(FoldedName(one));  // as PictureFileOf finds it
  }

  std::set<std::string> names_;
};

// A rider may keep her photos elsewhere, behind a link. But the folder may have come from somebody else, and lead to
// anything: nothing there is deleted or gets another name.
bool PicturesAreElsewhere() { return LeadsOutside(PictureDir.substr(0, PictureDir.size() - 1)); }

// What a note, an unfinished page or a row names may come from anybody, too.
std::string InPictureDir(const std::string& file) { return PictureDir + ExtractFileName(file); }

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
  std::optional<TUsedNames> used;
  Quietly([&] { used.emplace(); });  // a page that waits may be another account's, and nobody else may read it
  std::string file = PictureDir + FittingName(name, "");
  for (int i = 2; FileExists(file) || DirectoryExists(file) || (used && used->Has(file)); ++i)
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
  } catch (const EPackedPicture&) {
    throw Exception(LoadStr(txPackedPicture));
  } catch (const Exception& error) {
    LogFailure(error);
    throw Exception(LoadStr(txNoPicture));
  }
}

TPickedPicture CopyOf(const std::string& chosen) {
  const std::string name = ExtractFileName(chosen), wanted = PictureDir + FittingName(name, "");
  TPickedPicture picked{wanted, false, {}, {}};
  const auto is_free = [&] { return FileExists(wanted) && !IsPictureUsed(wanted); };
  const auto is_there = [&] { return FileSize(chosen) == FileSize(wanted) && ReadFile(chosen) == ReadFile(wanted); };
  if (!SameFile(chosen, wanted) && !(is_free() && is_there())) {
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
  static std::string last_folder;  // several riders may choose from the same one
  if (DirectoryExists(last_folder)) dialog.SetInitialDir(last_folder);
  if (!dialog.Execute()) return {};
  last_folder = ExtractFilePath(dialog.FileName());
  try {
    TPicture read;
    ReadPicture(dialog.FileName(), picture ? &read : nullptr);
    const TPickedPicture picked = CopyOf(dialog.FileName());
    if (picture && !picked.File.empty()) picture->Assign(read);
    return picked;
  } catch (const std::bad_alloc&) {
    ShowMessage(LoadStr(txLowMemory));
  } catch (const EFileError& error) {
    const bool unread = error.Path == dialog.FileName();
    Tell(unread ? error.what() : Format(LoadStr(txNotWritten), ExtractFilePath(error.Path)));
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
  if (picked.Replaced.empty() || IsPictureUsed(picked.Replaced)) return;
  if (FileExists(picked.File)) return DeleteUnusedPictures({picked.Replaced});  // another one uses the new one by now
  Quietly([&] { RenameFile(InPictureDir(picked.Replaced), InPictureDir(picked.File)); });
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
  ForEachText([&](std::int64_t user, const std::string& text) {
    if (user == reader) add(text);
  });
  return files;
}

bool IsPictureUsed(const std::string& file) {
  try {
    return PicturesAreElsewhere() || TUsedNames().Has(file);
  } catch (const Exception&) {
    return true;
  }
}

void DeleteUnusedPictures(const std::vector<std::string>& files) {
  if (files.empty() || PicturesAreElsewhere()) return;
  Quietly([&] {
    const TBusyCursor busy;
    const TUsedNames used;
    for (const std::string& file : files)
      if (!used.Has(file)) Quietly([&] { DeleteFile(InPictureDir(file)); });
  });
}

std::string StoredPictureName(const std::string& file) { return '\xFF' + ExtractFileName(file); }
bool IsInPictureDir(const std::string& stored) { return stored.starts_with('\xFF'); }
bool IsOurCopy(const std::string& stored) { return IsInPictureDir(stored) && !PicturesAreElsewhere(); }

std::string PictureFileOf(const std::string& stored) {
  const std::string file = IsInPictureDir(stored) ? PictureDir + PictureNameOf(stored) : stored;
  if (file.empty() || FileExists(file)) return file;
  // Earlier versions wrote whole paths, and on another system, where a letter of a name is one byte. A picture that lay
  // in their BitMaps has come along with the book. For one from elsewhere, the same name is another picture's.
  const std::string name = ExtractFileName(file), folder = ExtractFilePath(file);
  if (!SameText(ExtractFileName(folder.substr(0, folder.find_last_not_of("/\\") + 1)), "BitMaps")) return file;
  for (const std::string& here : {PictureDir + name, PictureDir + ToUtf8(name)})
    if (FileExists(here)) return here;
  return file;
}
