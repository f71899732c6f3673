/*
 * Answers two questions about a request code: its name, taken from the list that also makes the
 * enumeration, and whether it may be sent twice. A code that neither switch knows gets an empty
 * name and counts as not repeatable, so a new request is not repeated until IsRepeatable lists it.
 */
#include "db/remote/request_codes.h"

std::string_view RequestCodeName(std::uint16_t code) {
  switch (code) {
// The names are string literals, so the returned view stays valid. Two entries with one number
// would make equal case labels, which do not compile.
#define CODE(name, number) \
  case name: return #name;
    REMOTE_REQUEST_CODES(CODE)
#undef CODE
    default: return {};
  }
}

// Moves begin at the position that the request carries. What only makes a handle leaves an unused one at worst; not so
// a clone, which would keep its table open.
bool IsRepeatable(RemoteRequestCode code) {
  switch (code) {
    case REQUEST_SESSIONPARAMS:
    case REQUEST_OPENDATADIR:
    case REQUEST_ADDPASSWORD:
    case REQUEST_DELPASSWORD:
    case REQUEST_DELALLPASSWORDS:
    case REQUEST_STARTTXN:
    case REQUEST_TABLEEXISTS:
    case REQUEST_CREATECURSOR:
    case REQUEST_OPENCURSOR:
    case REQUEST_CLOSECURSOR:
    case REQUEST_FREECURSOR:
    case REQUEST_FREESTMT:
    case REQUEST_SETINDEXNAME:
    case REQUEST_SETTOBEGIN:
    case REQUEST_SETTOEND:
    case REQUEST_SETTORECNO:
    case REQUEST_SETTOCURSOR:
    case REQUEST_GETCURRECORD:
    case REQUEST_CLONECURRECORD:
    case REQUEST_GETNEXTRECORD:
    case REQUEST_GETPRIORRECORD:
    case REQUEST_FLUSHBUFFERS:
    case REQUEST_REFRESH:
    case REQUEST_SETTOBOOKMARK:
    case REQUEST_FIND:
    case REQUEST_SETRANGE:
    case REQUEST_RESETRANGE:
    case REQUEST_WRITEUNLOCKRECORD:
    case REQUEST_GETDATAHEADER:
    case REQUEST_SUPPRESSAUTOINC:
    case REQUEST_OPENBLOB:
    case REQUEST_FREEBLOB:
    case REQUEST_FREEALLBLOBS:
    case REQUEST_GETBLOB:
    case REQUEST_PUTBLOB:
    case REQUEST_TRUNCATEBLOB:
    case REQUEST_GETBLOBSIZE:
    case REQUEST_ADDEXPRFILTER:
    case REQUEST_ADDCALLBACKFILTER:
    case REQUEST_DROPFILTER:
    case REQUEST_ACTIVATEFILTER:
    case REQUEST_DEACTIVATEFILTER:
    case REQUEST_CREATESTMT:
    case REQUEST_PREPARESTMT:
    case REQUEST_SETSTMTPARAMS:
    case REQUEST_TEXTINDEXPARAMS:
    case REQUEST_READRECORDBLOCK:
    case REQUEST_CANCELRECORD: return true;
    // Appending, modifying and deleting records end here, and so does executing a statement; for a
    // plain SELECT, TRemoteStatement passes only_reads along with the request instead.
    default: return false;
  }
}
