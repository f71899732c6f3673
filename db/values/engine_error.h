#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/core/os_file.h"
#include "platform/data/database.h"

// Every failure of the database engine, from the files up to SQL, is an EEngineError with one of these codes.
// Programs compare the codes, and servers send them: they never change.
enum EngineErrorCode : std::uint16_t {
  ENGINE_NONE = 0,
  ENGINE_BOF = 8705,
  ENGINE_EOF = 8706,
  ENGINE_KEYORRECDELETED = 8708,
  ENGINE_NOCURRREC = 8709,
  ENGINE_RECNOTFOUND = 8710,
  ENGINE_ENDOFBLOB = 8711,
  ENGINE_HEADERCORRUPT = 8961,
  ENGINE_FILECORRUPT = 8962,
  ENGINE_MEMOCORRUPT = 8963,
  ENGINE_INDEXCORRUPT = 8965,
  ENGINE_READERR = 9217,
  ENGINE_WRITEERR = 9218,
  ENGINE_FILEDELETEFAIL = 9220,
  ENGINE_FILENOACCESS = 9221,
  ENGINE_RECTOOBIG = 9477,
  ENGINE_TABLEFULL = 9479,
  ENGINE_INTERNALLIMIT = 9482,
  ENGINE_INDEXLIMIT = 9487,
  ENGINE_FLDLIMIT = 9492,
  ENGINE_OPENBLOBLIMIT = 9494,
  ENGINE_BLOBLIMIT = 9498,
  ENGINE_KEYVIOL = 9729,
  ENGINE_MINVALERR = 9730,
  ENGINE_MAXVALERR = 9731,
  ENGINE_REQDERR = 9732,
  ENGINE_OUTOFRANGE = 9985,
  ENGINE_PRIMARYKEYREDEFINE = 9993,
  ENGINE_INVALIDBLOBOFFSET = 9998,
  ENGINE_INVALIDFLDTYPE = 10000,
  ENGINE_INVALIDVCHKSTRUCT = 10006,
  ENGINE_INDEXNAMEREQUIRED = 10010,
  ENGINE_INVALIDPASSWORD = 10015,
  ENGINE_INVALIDINDEXNAME = 10022,
  ENGINE_INVALIDIDXDESC = 10023,
  ENGINE_INVALIDKEY = 10026,
  ENGINE_INDEXEXISTS = 10027,
  ENGINE_INVALIDBLOBLEN = 10029,
  ENGINE_INVALIDBLOBHANDLE = 10030,
  ENGINE_TABLEOPEN = 10031,
  ENGINE_INVALIDFIELDNAME = 10038,
  ENGINE_NOSUCHFILTER = 10050,
  ENGINE_INVALIDFILTER = 10051,
  ENGINE_INVALIDINDEXDELETE = 10055,
  ENGINE_LOCKED = 10241,
  ENGINE_UNLOCKFAILED = 10242,
  ENGINE_LOCKTIMEOUT = 10249,
  ENGINE_NEEDEXCLACCESS = 10253,
  ENGINE_RECLOCKFAILED = 10258,
  ENGINE_NOTSUFFTABLERIGHTS = 10498,
  ENGINE_NOTABLOB = 10753,
  ENGINE_NOTINITIALIZED = 10758,
  ENGINE_OSENOENT = 11010,
  ENGINE_OSEMFILE = 11012,
  ENGINE_OSEACCES = 11013,
  ENGINE_OSEBADF = 11014,
  ENGINE_OSENOMEM = 11016,
  ENGINE_OSEINVMEM = 11017,
  ENGINE_OSENODEV = 11023,
  ENGINE_OSENOTSAM = 11025,
  ENGINE_OSUNKNOWN = 11047,
  ENGINE_REMOTECOMMLOST = 11276,
  ENGINE_REMOTEUNKNOWN = 11279,
  ENGINE_REMOTECONNECT = 11280,
  ENGINE_REMOTENOLOGIN = 11281,
  ENGINE_REMOTEMAXCONNECT = 11282,
  ENGINE_REMOTEADDRESSBLOCK = 11283,
  ENGINE_REMOTECALLBACK = 11284,
  ENGINE_REMOTECALLBACKERR = 11285,
  ENGINE_REMOTEVERSION = 11286,
  ENGINE_REMOTEINVLOGIN = 11287,
  ENGINE_REMOTENOTAUTH = 11288,
  ENGINE_REMOTENOTADMIN = 11289,
  ENGINE_REMOTEINVUSER = 11290,
  ENGINE_REMOTENOUSER = 11291,
  ENGINE_REMOTEDUPUSER = 11292,
  ENGINE_REMOTEINVDB = 11293,
  ENGINE_REMOTENODB = 11294,
  ENGINE_REMOTEDUPDB = 11295,
  ENGINE_REMOTEINVDBUSER = 11296,
  ENGINE_REMOTENODBUSER = 11297,
  ENGINE_REMOTEDUPDBUSER = 11298,
  ENGINE_REMOTEINVREQUEST = 11299,
  ENGINE_IMPORTERROR = 11300,
  ENGINE_EXPORTERROR = 11301,
  ENGINE_SQLPARSE = 11949,
  ENGINE_OLDVERSION = 12035,
  ENGINE_SEARCHCOLREQD = 12292,
  ENGINE_TABLEEXISTS = 13060,
  ENGINE_COMPRESS = 15001,
  ENGINE_UNCOMPRESS = 15002,
  ENGINE_CANNOTLOADLDDRV = 15878
};

// What an error is about. Texts that do not apply stay empty; each is cut to 255 characters.
struct TEngineErrorContext {
  std::string ServerName, UserName, DatabaseName, TableName, FieldName, IndexName, MessageText;
  int OSErrorCode = 0, SocketErrorCode = 0;
};

// A program's own words for those who use it; an empty text leaves the engine's. They are the text of every error
// raised from then on.
inline std::function<std::string(std::uint16_t code, const TEngineErrorContext& context)> EngineErrorWords;

struct EEngineError : EDatabaseError, TEngineErrorContext {
  EEngineError(std::uint16_t code, TEngineErrorContext context);

  std::uint16_t ErrorCode;
};

// The network's last failure on this thread; os_file.h keeps the system's. The next engine error takes both along.
void SetSocketLastError(int code);
int GetSocketLastError();

[[noreturn]] void RaiseEngineError(std::uint16_t code, TEngineErrorContext context = {});

// The usual case: an error of a table, perhaps of a field or an index of it.
[[noreturn]] void RaiseTableError(std::uint16_t code, std::string_view table, std::string_view database,
                                  std::string_view field = {}, std::string_view index = {},
                                  std::string_view message = {});
[[noreturn]] void RaiseSQLError(std::string_view message);  // a statement or filter cannot be understood

// The code of an engine error; ENGINE_OSUNKNOWN for any other exception.
std::uint16_t ExceptionErrorCode(const std::exception& error);

// The text of a code without the number before it; "An unknown error occurred" for one that has none.
std::string EngineErrorMessage(std::uint16_t code, const TEngineErrorContext& context);

// "ENGINE_KEYVIOL"; empty for a code that is none. For traces.
std::string_view ErrorCodeName(std::uint16_t code);
