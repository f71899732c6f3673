/*
 * Turns what a statement writes about tables, captions and options into stored values: a written
 * path is split into folder and bare name, from which OpenDatabase later picks the directory, and
 * given options are laid over existing table properties.
 */
#include "db/sql/clauses.h"

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "db/storage/data_file.h"
#include "db/values/text_helpers.h"

void TTableReference::SetTableName(std::string_view written) {
  const std::string path = SlashesToBackslashes(written);
  TableName = ExtractBareFileName(path, ".DAT");
  Folder.clear();
  const std::size_t end = path.find_last_of(":\\");
  if (InMemory || end == path.npos) return;
  Folder = RemoveTrailingBackslashes(path.substr(0, end + 1));
  // Trimming can leave nothing, as for "\Horses", and an empty Folder would mean the statement's
  // database, so the root is put back.
  if (Folder.empty()) Folder = "\\";
}

std::shared_ptr<TLocalDirectory> TTableReference::OpenDatabase(const TLocalStatement& statement) const {
  if (InMemory) return statement.Session().OpenDatabase("Memory");
  return Folder.empty() ? statement.Database() : statement.Session().OpenDatabase("", Folder);
}

void TResultField::SetColumnName(const std::string& name) {
  if (name == ColumnName) return;
  ColumnName = name;
  if (Caption.empty() && name != "*") Caption = name;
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
  // An empty password that was given switches encryption off; when none was given, Encrypted keeps
  // its value.
  if (Password) properties.Encrypted = !Password->empty();
  replace(properties.BlobBlockSize, BlobBlockSize);
  replace(properties.UserMajorVersion, UserMajorVersion);
  replace(properties.UserMinorVersion, UserMinorVersion);
  replace(properties.Description, Description);
}
