/*
 * Publishes the settings of three query components and does the work of the query by example.
 * Opening one reaches CreateHandle, which asks OpenQBECursor for a cursor; a descendant replaces
 * that step alone.
 */
#include "controls/datasets/queries.h"

#include "controls/services/string_routines.h"
#include "db/session/engine_database.h"

PUBLISHED(TwwQuery) { PublishServices(publisher); }

PUBLISHED(TwwStoredProc) {
  PROPERTY(StoredProcName, "");
  PublishServices(publisher);
}

PUBLISHED(TwwQBE) {
  OBJECT(QBE);
  PROPERTY(AnswerTable, "");
  PROPERTY(AuxiliaryTables, true);
  PROPERTY(BlankAsZero, true);
  PROPERTY(UpdateObject, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnError);
  PublishServices(publisher, false);
}

TwwQBE::TwwQBE(TComponent* owner) : inherited(owner) {
  SetValidateWithMask(false);
  lines_.OnChange = [this](TObject*) {
    if (!Active()) return;
    const TBusy busy(this);
    Close();
    Open();
  };
}

// Each ~ becomes a blank and the name behind it is dropped, up to the first character that cannot
// be in a name: "~Name, A" becomes " , A".
std::string TwwQBE::GetQBEText() const {
  const auto in_name = [](char c) {
    return c == '#' || c == '_' || (c >= '0' && c <= '9') || (LowerCase(c) >= 'a' && LowerCase(c) <= 'z');
  };
  std::string text;
  bool variable = false;
  for (const char c : StringsToPChar(lines_, false)) {
    if (!variable || !in_name(c)) text += c == '~' ? ' ' : c;
    variable = c == '~' || (variable && in_name(c));
  }
  return text;
}

std::string TwwQBE::GetAliasPath(const std::string& alias) const {
  const TEngineSession* session = Sessions().FindSession(SessionName());
  const TEngineDatabase* database = session ? session->FindDatabase(alias) : nullptr;
  return database ? database->Directory() : std::string();
}

std::optional<std::string> TwwQBE::GetAnswerPath() const {
  if (!answer_table_.starts_with(':')) return answer_table_;
  const std::size_t end = answer_table_.find(':', 1);
  const std::string folder = end == std::string::npos ? "" : GetAliasPath(answer_table_.substr(1, end - 1));
  // Also catches a missing second colon, before `end` is used again below.
  if (folder.empty()) return {};
  const std::string name = answer_table_.substr(end + 1);
  // With the folder C:\Db, ":Data:Answer" gives C:\Db\Answer; the backslash is added only if
  // neither side has one.
  return folder + (folder.ends_with('\\') || name.starts_with('\\') ? "" : "\\") + name;
}

EngineErrorCode TwwQBE::OpenQBECursor(TDataCursor*&) { return ENGINE_SQLPARSE; }

TDataCursor* TwwQBE::CreateHandle() {
  TDataCursor* cursor = nullptr;
  // An empty first line gives no cursor and no OnError.
  if (lines_.Count() == 0 || lines_[0].empty()) return cursor;
  const EngineErrorCode code = OpenQBECursor(cursor);
  if (code == ENGINE_NONE) return cursor;
  // Handlers get the code first, since DatabaseError raises and does not return.
  OnError(this, code);
  DatabaseError(NotAvailable);
}
