/*
 * Turns an error code and the names around it into a message, and raises it as an EEngineError.
 * The raising functions gather a context and end in RaiseEngineError, which adds the system's and
 * the socket's error numbers and throws; the exception's constructor then makes the text. That
 * text comes from the hook EngineErrorWords if it has an answer, else from a row of the table
 * below with its placeholders filled in. The last socket error is kept per thread, so threads do
 * not see each other's.
 */
#include "db/values/engine_error.h"

#include <algorithm>

namespace {

// None has to be 0: a row that lists fewer than three items has its rest filled with zeros, and
// that ends the filling.
enum TItem : std::uint8_t { None, Server, User, Database, Table, Field, Index, Message, OSError };

struct TRow {
  // The key of the table, by which Find searches.
  std::uint16_t Code;
  // Views of literals, so they stay valid as long as the program runs and can be handed out
  // without a copy.
  std::string_view Name, Text;
  // In the order in which they appear in Text. ENGINE_KEYVIOL has Index, Table and then None.
  std::array<TItem, 3> Items;  // what each %s stands for
};

// The rows must stand in ascending order of their codes, since Find searches by halves; a row out
// of place may not be found, or may hide others. A text needs as many items as it has
// placeholders, at most three: one without an item would stay in the message as it is. A row with
// an empty text still gives its name, but its message is the general one for unknown errors.
constexpr TRow Rows[] = {
    {ENGINE_BOF, "ENGINE_BOF", "Beginning of table '%s' unexpectedly encountered", {Table}},
    {ENGINE_EOF, "ENGINE_EOF", "End of table '%s' unexpectedly encountered", {Table}},
    {ENGINE_KEYORRECDELETED,
     "ENGINE_KEYORRECDELETED",
     "Record has been changed or deleted by another user, session, or table cursor in the table '%s'",
     {Table}},
    {ENGINE_NOCURRREC, "ENGINE_NOCURRREC", "No current record in the table '%s'", {Table}},
    {ENGINE_RECNOTFOUND, "ENGINE_RECNOTFOUND", "Record not found in the table '%s'", {Table}},
    {ENGINE_ENDOFBLOB, "ENGINE_ENDOFBLOB", "End of blob data in the table '%s' reached prematurely", {Table}},
    {ENGINE_HEADERCORRUPT, "ENGINE_HEADERCORRUPT", "Header information corrupt in the table '%s'", {Table}},
    {ENGINE_FILECORRUPT, "ENGINE_FILECORRUPT", "Data record buffers corrupt in the table '%s'", {Table}},
    {ENGINE_MEMOCORRUPT, "ENGINE_MEMOCORRUPT", "BLOB block buffers corrupt in the table '%s'", {Table}},
    {ENGINE_INDEXCORRUPT, "ENGINE_INDEXCORRUPT", "Index page buffers corrupt in the table '%s'", {Table}},
    {ENGINE_READERR, "ENGINE_READERR", "Error reading from the table '%s'", {Table}},
    {ENGINE_WRITEERR, "ENGINE_WRITEERR", "Error writing to the table '%s'", {Table}},
    {ENGINE_FILEDELETEFAIL, "ENGINE_FILEDELETEFAIL", "Cannot delete the table '%s'", {Table}},
    {ENGINE_FILENOACCESS, "ENGINE_FILENOACCESS", "Error accessing header information for the table '%s'", {Table}},
    {ENGINE_RECTOOBIG, "ENGINE_RECTOOBIG", "Maximum record size exceeded in the table '%s'", {Table}},
    {ENGINE_TABLEFULL, "ENGINE_TABLEFULL", "The table '%s' is full and cannot contain any more data", {Table}},
    {ENGINE_INTERNALLIMIT, "ENGINE_INTERNALLIMIT", "Too many filters defined for the table '%s'", {Table}},
    {ENGINE_INDEXLIMIT,
     "ENGINE_INDEXLIMIT",
     "Maximum or minimum limits on number of indexes or fields in an index exceeded in the table '%s'",
     {Table}},
    {ENGINE_FLDLIMIT,
     "ENGINE_FLDLIMIT",
     "Maximum or minimum limits on number of fields, auto-increment field value, or field size exceeded "
     "in the table '%s'",
     {Table}},
    {ENGINE_OPENBLOBLIMIT, "ENGINE_OPENBLOBLIMIT", "Too many blobs opened in the table '%s'", {Table}},
    {ENGINE_BLOBLIMIT,
     "ENGINE_BLOBLIMIT",
     "Too many blob fields or invalid blob block size specified for the table '%s'",
     {Table}},
    {ENGINE_KEYVIOL, "ENGINE_KEYVIOL", "Duplicate key found in the index '%s' of the table '%s'", {Index, Table}},
    {ENGINE_MINVALERR,
     "ENGINE_MINVALERR",
     "The value for the field '%s' in the table '%s' is below the minimum allowable value",
     {Field, Table}},
    {ENGINE_MAXVALERR,
     "ENGINE_MAXVALERR",
     "The value for the field '%s' in the table '%s' is above the maximum allowable value",
     {Field, Table}},
    {ENGINE_REQDERR, "ENGINE_REQDERR", "A value must be provided for the field '%s' in the table '%s'", {Field, Table}},
    {ENGINE_OUTOFRANGE,
     "ENGINE_OUTOFRANGE",
     "Invalid field number or name '%s' specified for the table '%s'",
     {Field, Table}},
    {ENGINE_PRIMARYKEYREDEFINE,
     "ENGINE_PRIMARYKEYREDEFINE",
     "A primary index is already defined for the table '%s' and cannot be added again",
     {Table}},
    {ENGINE_INVALIDBLOBOFFSET,
     "ENGINE_INVALIDBLOBOFFSET",
     "Invalid blob offset into the table '%s' specified",
     {Table}},
    {ENGINE_INVALIDFLDTYPE,
     "ENGINE_INVALIDFLDTYPE",
     "Invalid field definition specified for the field '%s' in the table '%s'",
     {Field, Table}},
    {ENGINE_INVALIDVCHKSTRUCT,
     "ENGINE_INVALIDVCHKSTRUCT",
     "Invalid default, min or max validity check, or expression specified for the field '%s' in the "
     "table '%s'",
     {Field, Table}},
    {ENGINE_INDEXNAMEREQUIRED,
     "ENGINE_INDEXNAMEREQUIRED",
     "The secondary index name is missing or not specified for the table '%s'",
     {Table}},
    {ENGINE_INVALIDPASSWORD, "ENGINE_INVALIDPASSWORD", "Password provided for the table '%s' is invalid", {Table}},
    {ENGINE_INVALIDINDEXNAME,
     "ENGINE_INVALIDINDEXNAME",
     "Invalid secondary index name '%s' specified for the table '%s'",
     {Index, Table}},
    {ENGINE_INVALIDIDXDESC,
     "ENGINE_INVALIDIDXDESC",
     "Invalid field number '%s' specified in the index '%s' for the table '%s'",
     {Field, Index, Table}},
    {ENGINE_INVALIDKEY,
     "ENGINE_INVALIDKEY",
     "Invalid key size specified in the index '%s' for the table '%s'",
     {Index, Table}},
    {ENGINE_INDEXEXISTS,
     "ENGINE_INDEXEXISTS",
     "The secondary index '%s' already exists for the table '%s'",
     {Index, Table}},
    {ENGINE_INVALIDBLOBLEN, "ENGINE_INVALIDBLOBLEN", "Invalid blob length in the table '%s'", {Table}},
    {ENGINE_INVALIDBLOBHANDLE, "ENGINE_INVALIDBLOBHANDLE", "Invalid blob handle for the table '%s' specified", {Table}},
    {ENGINE_TABLEOPEN, "ENGINE_TABLEOPEN", "The table '%s' is already in use", {Table}},
    {ENGINE_INVALIDFIELDNAME,
     "ENGINE_INVALIDFIELDNAME",
     "Invalid or duplicate field name '%s' specified for the table '%s'",
     {Field, Table}},
    {ENGINE_NOSUCHFILTER, "ENGINE_NOSUCHFILTER", "Invalid filter handle specified for the table '%s'", {Table}},
    {ENGINE_INVALIDFILTER, "ENGINE_INVALIDFILTER", "Filter error for the table '%s' - %s", {Table, Message}},
    {ENGINE_INVALIDINDEXDELETE,
     "ENGINE_INVALIDINDEXDELETE",
     "The primary index cannot be removed from the table '%s'",
     {Table}},
    {ENGINE_LOCKED, "ENGINE_LOCKED", "The table '%s' is already locked by another user", {Table}},
    {ENGINE_UNLOCKFAILED, "ENGINE_UNLOCKFAILED", "Cannot unlock table or record in the table '%s'", {Table}},
    {ENGINE_LOCKTIMEOUT, "ENGINE_LOCKTIMEOUT", "General lock failure with the table '%s'", {Table}},
    {ENGINE_NEEDEXCLACCESS, "ENGINE_NEEDEXCLACCESS", "The table '%s' must be opened exclusively", {Table}},
    {ENGINE_RECLOCKFAILED, "ENGINE_RECLOCKFAILED", "Record in the table '%s' is in use by another user", {Table}},
    {ENGINE_NOTSUFFTABLERIGHTS,
     "ENGINE_NOTSUFFTABLERIGHTS",
     "Insufficient rights to the table '%s', a password is required",
     {Table}},
    {ENGINE_NOTABLOB, "ENGINE_NOTABLOB", "Invalid blob field '%s' specified for the table '%s'", {Field, Table}},
    {ENGINE_NOTINITIALIZED, "ENGINE_NOTINITIALIZED", "The database engine is not initialized", {}},
    {ENGINE_OSENOENT, "ENGINE_OSENOENT", "Table '%s' does not exist", {Table}},
    {ENGINE_OSEMFILE,
     "ENGINE_OSEMFILE",
     "Too many operating system files open while attempting to open the table '%s'",
     {Table}},
    {ENGINE_OSEACCES, "ENGINE_OSEACCES", "Access denied to table '%s'", {Table}},
    {ENGINE_OSEBADF, "ENGINE_OSEBADF", "Invalid operating system file handle for the table '%s'", {Table}},
    {ENGINE_OSENOMEM,
     "ENGINE_OSENOMEM",
     "There is insufficient operating system memory available for the current operation",
     {}},
    {ENGINE_OSEINVMEM, "ENGINE_OSEINVMEM", "Invalid length for the in-memory table '%s'", {Table}},
    {ENGINE_OSENODEV,
     "ENGINE_OSENODEV",
     "Access denied to logical operating system device for the table '%s'",
     {Table}},
    {ENGINE_OSENOTSAM, "ENGINE_OSENOTSAM", "The table '%s' has been moved", {Table}},
    {ENGINE_OSUNKNOWN,
     "ENGINE_OSUNKNOWN",
     "An unknown operating system error %s occurred with the table '%s'",
     {OSError, Table}},
    {ENGINE_REMOTECOMMLOST,
     "ENGINE_REMOTECOMMLOST",
     "The connection to the database server at '%s' has been lost",
     {Server}},
    {ENGINE_REMOTEUNKNOWN,
     "ENGINE_REMOTEUNKNOWN",
     "An unknown error ('%s') occurred with the connection to the database server at '%s', please check "
     "the server log",
     {Message, Server}},
    {ENGINE_REMOTECONNECT,
     "ENGINE_REMOTECONNECT",
     "A connection to the database server at '%s' cannot be established",
     {Server}},
    {ENGINE_REMOTENOLOGIN,
     "ENGINE_REMOTENOLOGIN",
     "A connection to the database server at '%s' cannot be established, the server is not accepting new "
     "logins",
     {Server}},
    {ENGINE_REMOTEMAXCONNECT,
     "ENGINE_REMOTEMAXCONNECT",
     "A connection to the database server at '%s' cannot be established, the maximum number of "
     "connections has been reached",
     {Server}},
    {ENGINE_REMOTEADDRESSBLOCK,
     "ENGINE_REMOTEADDRESSBLOCK",
     "A connection to the database server at '%s' cannot be established, the client address is blocked",
     {Server}},
    {ENGINE_REMOTECALLBACK, "ENGINE_REMOTECALLBACK", "", {}},
    {ENGINE_REMOTECALLBACKERR,
     "ENGINE_REMOTECALLBACKERR",
     "A server callback error occurred for the database server at '%s'",
     {Server}},
    {ENGINE_REMOTEVERSION,
     "ENGINE_REMOTEVERSION",
     "A call to the database server at '%s' failed, the client engine version does not match the server",
     {Server}},
    {ENGINE_REMOTEINVLOGIN,
     "ENGINE_REMOTEINVLOGIN",
     "A connection to the database server at '%s' cannot be established, the login information provided "
     "is invalid",
     {Server}},
    {ENGINE_REMOTENOTAUTH,
     "ENGINE_REMOTENOTAUTH",
     "The user '%s' is not authorized to perform this operation with the database '%s' on the database "
     "server at '%s'",
     {User, Database, Server}},
    {ENGINE_REMOTENOTADMIN,
     "ENGINE_REMOTENOTADMIN",
     "The user '%s' is not authorized to perform administration functions on the database server at "
     "'%s'",
     {User, Server}},
    {ENGINE_REMOTEINVUSER, "ENGINE_REMOTEINVUSER", "The user name is either invalid or blank", {}},
    {ENGINE_REMOTENOUSER,
     "ENGINE_REMOTENOUSER",
     "The user '%s' does not exist on the database server at '%s'",
     {User, Server}},
    {ENGINE_REMOTEDUPUSER,
     "ENGINE_REMOTEDUPUSER",
     "The user '%s' already exists on the database server at '%s'",
     {User, Server}},
    {ENGINE_REMOTEINVDB, "ENGINE_REMOTEINVDB", "The database name or directory is either invalid or blank", {}},
    {ENGINE_REMOTENODB,
     "ENGINE_REMOTENODB",
     "The database '%s' does not exist on the database server at '%s'",
     {Database, Server}},
    {ENGINE_REMOTEDUPDB,
     "ENGINE_REMOTEDUPDB",
     "The database '%s' already exists on the database server at '%s'",
     {Database, Server}},
    {ENGINE_REMOTEINVDBUSER, "ENGINE_REMOTEINVDBUSER", "The database user name is either invalid or blank", {}},
    {ENGINE_REMOTENODBUSER,
     "ENGINE_REMOTENODBUSER",
     "The database user '%s' does not exist for the database '%s' on the database server at "
     "'%s'",
     {User, Database, Server}},
    {ENGINE_REMOTEDUPDBUSER,
     "ENGINE_REMOTEDUPDBUSER",
     "The database user '%s' already exists for the database '%s' on the database server at "
     "'%s'",
     {User, Database, Server}},
    {ENGINE_REMOTEINVREQUEST,
     "ENGINE_REMOTEINVREQUEST",
     "An invalid or unknown request was made to the database server at '%s'",
     {Server}},
    {ENGINE_IMPORTERROR,
     "ENGINE_IMPORTERROR",
     "An error occurred during the import into the table '%s' - %s",
     {Table, Message}},
    {ENGINE_EXPORTERROR,
     "ENGINE_EXPORTERROR",
     "An error occurred during the export from the table '%s' - %s",
     {Table, Message}},
    {ENGINE_SQLPARSE, "ENGINE_SQLPARSE", "SQL error - %s", {Message}},
    {ENGINE_OLDVERSION, "ENGINE_OLDVERSION", "The table '%s' is not the correct version", {Table}},
    {ENGINE_SEARCHCOLREQD,
     "ENGINE_SEARCHCOLREQD",
     "Invalid field '%s' specified for the index '%s' in the table '%s'",
     {Field, Index, Table}},
    {ENGINE_TABLEEXISTS, "ENGINE_TABLEEXISTS", "The table '%s' already exists", {Table}},
    {ENGINE_COMPRESS, "ENGINE_COMPRESS", "Error compressing data", {}},
    {ENGINE_UNCOMPRESS, "ENGINE_UNCOMPRESS", "Error uncompressing data", {}},
    {ENGINE_CANNOTLOADLDDRV,
     "ENGINE_CANNOTLOADLDDRV",
     "The language driver for the table '%s' is not available or installed",
     {Table}},
};

// Null for a code without a row. The pointer leads into the constant table and needs no care about
// its lifetime.
const TRow* Find(std::uint16_t code) {
  // Gives the first row whose code is not smaller, which for an unknown code is the next greater
  // one or the end of the table.
  const auto* row = std::ranges::lower_bound(Rows, code, {}, &TRow::Code);
  // The end has to be ruled out before the row is read; then the code is compared, because a
  // greater one is no match.
  return row != std::end(Rows) && row->Code == code ? row : nullptr;
}

// A name that the caller did not give is an empty string, so the message then shows a pair of
// quotes with nothing between them.
std::string Item(TItem item, const TEngineErrorContext& context) {
  switch (item) {
    case Server: return context.ServerName;
    case User: return context.UserName;
    case Database: return context.DatabaseName;
    case Table: return context.TableName;
    case Field: return context.FieldName;
    case Index: return context.IndexName;
    case Message: return context.MessageText;
    // The one item that is a number. The message is made from whatever stands in the context by
    // then, so the number has to be filled in earlier, as RaiseEngineError does.
    case OSError: return std::to_string(context.OSErrorCode);
    case None: break;
  }
  return {};
}

// Limits the texts to 255 bytes and leaves the numbers alone. It works on its own copy, so the
// caller's context stays whole unless it was moved in.
TEngineErrorContext Cut(TEngineErrorContext context) {
  // Pointers, because a braced list of the strings themselves would hold constant copies, and
  // cutting those would change nothing.
  for (auto* text : {&context.ServerName, &context.UserName, &context.DatabaseName, &context.TableName,
                     &context.FieldName, &context.IndexName, &context.MessageText})
    if (text->size() > 255) text->resize(255);
  return context;
}

// The text that what() is to give. The names in it are already cut, since the constructor passes a
// cut context.
std::string TextOf(std::uint16_t code, const TEngineErrorContext& context) {
  // The hook may be unset. An empty answer means that it has no words for this code, and the
  // built-in text is used.
  const std::string words = EngineErrorWords ? EngineErrorWords(code, context) : "";
  // Words from the hook stand alone, without the number in front. The built-in text for 9218
  // begins with "Database Engine Error # 9218 ". This beginning is added outside
  // EngineErrorMessage, so it does not count towards the limit there.
  return words.empty() ? "Database Engine Error # " + std::to_string(code) + " " + EngineErrorMessage(code, context)
                       : words;
}

// One for each thread, starting at 0, which stands for no error.
thread_local int socket_error = 0;

}  // namespace

// The text is made from a copy, and only the second base takes the context by move. This relies on
// EDatabaseError being the first base: the other way round, the text would be made from emptied
// strings. Both use the cut context, so the message and the fields of the exception agree.
EEngineError::EEngineError(std::uint16_t code, TEngineErrorContext context)
    : EDatabaseError(TextOf(code, Cut(context))), TEngineErrorContext(Cut(std::move(context))), ErrorCode(code) {}

// The number stays until the same thread sets another one; setting 0 clears it.
void SetSocketLastError(int code) { socket_error = code; }
int GetSocketLastError() { return socket_error; }

// Does not return. A number that is not 0 was given by the caller and is kept. Code that makes
// other system calls between a failure and this call can therefore save the number itself and pass
// it in OSErrorCode.
void RaiseEngineError(std::uint16_t code, TEngineErrorContext context) {
  // Must happen before the exception is built, because the constructor makes the text and the
  // message of ENGINE_OSUNKNOWN contains this number.
  if (context.OSErrorCode == 0) context.OSErrorCode = GetOSLastError();
  if (context.SocketErrorCode == 0) context.SocketErrorCode = socket_error;
  throw EEngineError(code, std::move(context));
}

// For errors about a table. The server's and the user's name are not set, so a message that asks
// for them shows them empty. The five texts have the same type, so the compiler does not notice
// two that are swapped.
void RaiseTableError(std::uint16_t code, std::string_view table, std::string_view database, std::string_view field,
                     std::string_view index, std::string_view message) {
  TEngineErrorContext context;
  // The strings take copies, so the views have to last no longer than this call.
  context.TableName = table;
  context.DatabaseName = database;
  context.FieldName = field;
  context.IndexName = index;
  context.MessageText = message;
  // Adds the error numbers that are still 0 and throws.
  RaiseEngineError(code, std::move(context));
}

// The row of ENGINE_SQLPARSE uses the message alone, so the names stay empty. "SQL error - " takes
// 12 of the 254 characters that EngineErrorMessage allows, which leaves 242 for the message.
void RaiseSQLError(std::string_view message) { RaiseTableError(ENGINE_SQLPARSE, {}, {}, {}, {}, message); }

// Lets a handler that catches std::exception work with codes alone: what did not come from the
// engine counts as ENGINE_OSUNKNOWN.
std::uint16_t ExceptionErrorCode(const std::exception& error) {
  // A cast of the pointer gives null for another class, where a cast of the reference would throw.
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  // The braces give both branches the same type and make the compiler refuse a constant that does
  // not fit into 16 bits.
  return engine ? engine->ErrorCode : std::uint16_t{ENGINE_OSUNKNOWN};
}

// Fills the placeholders from left to right. With the index "ByName" and the table "Horses",
// ENGINE_KEYVIOL becomes "Duplicate key found in the index 'ByName' of the table 'Horses'".
std::string EngineErrorMessage(std::uint16_t code, const TEngineErrorContext& context) {
  const TRow* row = Find(code);
  // Covers codes without a row as well as the row whose text is empty.
  if (!row || row->Text.empty()) return "An unknown error occurred";
  std::string message(row->Text);
  std::size_t at = 0;
  for (const TItem item : row->Items) {
    // None is tested first, so no search is made once the items are used up. The search goes on
    // from `at`, not from the start of the message.
    if (item == None || (at = message.find("%s", at)) == message.npos) break;
    const std::string text = Item(item, context);
    message.replace(at, 2, text);
    // Steps over what was just put in, so that a "%s" inside a name is not taken for the next
    // placeholder. In the example above, the first one is at 34, the search goes on at 40 and
    // finds the second at 56.
    at += text.size();
  }
  // Cut after the filling, so the limit holds for the whole message; with long names it is the end
  // of the sentence that goes.
  if (message.size() > 254) message.resize(254);
  return message;
}

// Empty for an unknown code. A row without a text has its name here all the same. The view leads
// to a literal and stays valid.
std::string_view ErrorCodeName(std::uint16_t code) {
  const TRow* row = Find(code);
  return row ? row->Name : std::string_view();
}
