#include "db/sql/data_query.h"

#include <algorithm>
#include <filesystem>

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "db/storage/data_file.h"
#include "db/values/text_helpers.h"
#include "platform/core/os_file.h"

// --- Clauses -------------------------------------------------------------------------------------------------------

void TTableReference::SetTableName(std::string_view written) {
  const std::string path = SlashesToBackslashes(written);
  TableName = ExtractBareFileName(path, ".DAT");
  Folder.clear();
  const std::size_t end = path.find_last_of(":\\");
  if (InMemory || end == path.npos) return;
  Folder = RemoveTrailingBackslashes(path.substr(0, end + 1));
  if (Folder.empty()) Folder = "\\";
}

namespace {

// A link in a database's folder must not lead a statement to the files of another one: those only a path names.
void CheckLinks(const TLocalDirectory& database, const std::string& table) {
  namespace fs = std::filesystem;
  fs::path file = FindOSPath(database.GetPath() + table + ".DAT");
  for (const char* extension : {".DAT", ".IDX", ".BLB"}) {
    std::error_code error;
    if (extension != std::string_view(".DAT")) file.replace_extension(extension);
    if (!fs::is_symlink(file, error)) continue;
    const fs::path real = fs::canonical(file, error);
    if (error || real.parent_path() != fs::canonical(file.parent_path(), error))
      RaiseTableError(ENGINE_OSEACCES, table, database.GetName());
  }
}

}  // namespace

std::shared_ptr<TLocalDirectory> TTableReference::OpenDatabase(const TLocalStatement& statement) const {
  if (InMemory) return statement.Session().OpenDatabase("Memory");
  auto database = Folder.empty() ? statement.Database() : statement.Session().OpenDatabase("", Folder);
  if (!database->GetPath().empty()) CheckLinks(*database, TableName);
  return database;
}

void TResultField::SetColumnName(const std::string& name) {
  if (name == ColumnName) return;
  ColumnName = name;
  if (Caption.empty() && name != "*") Caption = name;
}

int TCreateField::Length() const {
  if (Type.Type == eftString) return Type.Size - 1;
  return Type.Type == eftBytes || Type.Type == eftVarBytes ? Type.Size : 0;
}

TTableProperties NewTableProperties() {
  TTableProperties properties;
  properties.BlobBlockSize = 512;
  properties.UserMajorVersion = 1;
  return properties;
}

void TTableOptions::ApplyTo(TTableProperties& properties) const {
  const auto replace = [](auto& property, const auto& given) {
    if (given) property = *given;
  };
  replace(properties.LanguageID, LanguageID);
  replace(properties.SortID, SortID);
  replace(properties.Password, Password);
  if (Password) properties.Encrypted = !Password->empty();
  replace(properties.BlobBlockSize, BlobBlockSize);
  replace(properties.UserMajorVersion, UserMajorVersion);
  replace(properties.UserMinorVersion, UserMinorVersion);
  replace(properties.Description, Description);
}

// --- Source tables -------------------------------------------------------------------------------------------------

TSourceTable::TSourceTable(TDataQuery& query, int number) : Query(query), TableNumber(number) {}
TSourceTable::~TSourceTable() = default;

bool TSourceTable::TextSearch(std::string_view words, std::string_view text) {
  return Cursor && Cursor->TextSearch(words, text);
}

int TSourceTable::TextOccurs(std::string_view words, std::string_view text) {
  return Cursor ? Cursor->TextOccurs(words, text) : 0;
}

std::int32_t TSourceTable::GetLastAutoInc() { return Cursor ? Cursor->GetLastAutoInc() : 0; }

// --- Queries -------------------------------------------------------------------------------------------------------

TDataQuery::TDataQuery(TLocalStatement& statement) : Statement(statement) {}
TDataQuery::~TDataQuery() { CloseResult(); }

bool TDataQuery::HasAggregate(TAggregateKind kind) const {
  return std::any_of(ResultFields.begin(), ResultFields.end(),
                     [&](const TResultField& field) { return field.Aggregate == kind; });
}

bool TDataQuery::HasExpressions() const {
  return std::any_of(ResultFields.begin(), ResultFields.end(),
                     [](const TResultField& field) { return field.IsExpression; });
}

bool TDataQuery::IsMaster() const { return this == &Statement.MasterQuery(); }

int TDataQuery::GetProgressStepPercent() const { return Statement.Session().GetProgressStepPercent(); }
