#include "app/common/unsaved_files.h"

#include <vector>

#include "app/common/data_module.h"
#include "app/common/settings.h"
#include "platform/core/text.h"

namespace {

std::string BeginOf(std::int64_t user_num) { return std::string(TBook::UnsavedWork) + std::to_string(user_num) + "-"; }

std::vector<std::string> FilesNamed(const std::string& begin) {
  std::vector<std::string> files;
  for (const TFolderEntry& entry : ListFolder(DataDir))
    if (BeginsWith(entry.Name, begin)) files.push_back(DataDir + entry.Name);
  return files;
}

// Null: another copy of the program holds the file or has just deleted it, or nobody may write there.
std::unique_ptr<TFileStream> Hold(const std::string& name) {
  std::unique_ptr<TFileStream> file;
  Quietly([&] { file = std::make_unique<TFileStream>(name, fmOpenReadWrite); });
  return file && file->Lock(0, 1) && FileExists(name) ? std::move(file) : nullptr;
}

// Where the desktop ends before the program does, the toolkit calls `exit`, and no window closes. What belongs to the
// thread is destroyed first there, while everything that the windows need still lives.
thread_local struct TUnderWay {
  ~TUnderWay() {
    for (TUnsavedWork* work : Works) Quietly([&] { work->PutAside(); });
  }
  std::vector<TUnsavedWork*> Works;
} under_way;

bool IsText(const TField& field) { return field.DataType() == ftString || field.DataType() == ftMemo; }

}  // namespace

TUnsavedWork::TUnsavedWork(const std::string& window)
    : begin_(BeginOf(DataModule1->UserTableUserNum->AsInteger()) + window + "-") {
  timer_->SetInterval(30'000);
  timer_->OnTimer = [this](TObject*) { Quietly([this] { PutAside(); }); };
  under_way.Works.push_back(this);
}

TUnsavedWork::~TUnsavedWork() { std::erase(under_way.Works, this); }

bool TUnsavedWork::TakeUp(TMemIniFile& rows) {
  for (const std::string& name : FilesNamed(begin_))
    if ((file_ = Hold(name))) return rows.SetText(ReadFile(name)), true;
  return false;
}

void TUnsavedWork::PutAside() {
  TMemIniFile rows("");
  if (OnWrite) OnWrite(rows);
  if (rows.Text().empty()) return;
  const std::string name = file_ ? file_->FileName() : DataDir + begin_ + ExtractFileName(TempFileName());
  WriteFile(name, rows.Text());
  file_ = Hold(name);  // WriteFile has put another file in the place of the one that was locked
}

void TUnsavedWork::Forget() {
  if (file_) Quietly([this] { DeleteFile(file_->FileName()); });
  file_.reset();
}

void WriteRow(TMemIniFile& rows, const std::string& section, const TDataSet& table,
              const std::function<TVariant(const TField&)>& value) {
  rows.AddSection(section);
  for (const TField* field : table.Fields()) {
    const TVariant content = field->FieldKind() == fkData ? value(*field) : TVariant();
    if (content.IsNull()) continue;
    if (IsText(*field))
      rows.WriteString(section, field->FieldName(), content.AsString());
    else
      rows.WriteFloat(section, field->FieldName(), content.AsFloat());
  }
}

TVariant ReadField(const TMemIniFile& rows, const std::string& section, const TField& field) {
  if (!rows.ValueExists(section, field.FieldName())) return {};
  if (IsText(field)) return rows.ReadString(section, field.FieldName(), "");
  return rows.ReadFloat(section, field.FieldName(), 0);
}

void DeleteUnsavedFiles(std::int64_t user_num) {
  for (const std::string& file : FilesNamed(BeginOf(user_num))) DeleteFile(file);
}
