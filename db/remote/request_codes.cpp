#include "db/remote/request_codes.h"

#include <iterator>

std::string_view RequestCodeName(std::uint16_t code) {
  static constexpr std::string_view names[] = {"REQUEST_RECONNECT",
                                               "REQUEST_LOGIN",
                                               "REQUEST_LOGOUT",
                                               "REQUEST_SESSIONPARAMS",
                                               "REQUEST_GETTABLENAMES",
                                               "REQUEST_OPENDATADIR",
                                               "REQUEST_CLOSEDATADIR",
                                               "REQUEST_ADDPASSWORD",
                                               "REQUEST_DELPASSWORD",
                                               "REQUEST_DELALLPASSWORDS",
                                               "REQUEST_GETDBNAMES",
                                               "REQUEST_STARTTXN",
                                               "REQUEST_COMMITTXN",
                                               "REQUEST_ROLLBACKTXN",
                                               "REQUEST_CREATECURSOR",
                                               "REQUEST_OPENCURSOR",
                                               "REQUEST_CLOSECURSOR",
                                               "REQUEST_CLONECURSOR",
                                               "REQUEST_FREECURSOR",
                                               "REQUEST_SETINDEXNAME",
                                               "REQUEST_SETTOBEGIN",
                                               "REQUEST_SETTOEND",
                                               "REQUEST_SETTORECNO",
                                               "REQUEST_SETTOCURSOR",
                                               "REQUEST_GETCURRECORD",
                                               "REQUEST_CLONECURRECORD",
                                               "REQUEST_GETNEXTRECORD",
                                               "REQUEST_GETPRIORRECORD",
                                               "REQUEST_APPENDRECORD",
                                               "REQUEST_MODIFYRECORD",
                                               "REQUEST_DELETERECORD",
                                               "REQUEST_FLUSHBUFFERS",
                                               "REQUEST_FLUSHOSBUFFERS",
                                               "REQUEST_REFRESH",
                                               "REQUEST_SETTOBOOKMARK",
                                               "REQUEST_FIND",
                                               "REQUEST_SETRANGE",
                                               "REQUEST_RESETRANGE",
                                               "REQUEST_TABLEISLOCKED",
                                               "REQUEST_RECORDISLOCKED",
                                               "REQUEST_WRITELOCKTABLE",
                                               "REQUEST_WRITEUNLOCKTABLE",
                                               "REQUEST_WRITEUNLOCKRECORD",
                                               "REQUEST_LOCKSEMAPHORE",
                                               "REQUEST_UNLOCKSEMAPHORE",
                                               "REQUEST_GETDATAHEADER",
                                               "REQUEST_TABLEEXISTS",
                                               "REQUEST_PROGRESSCALLBACK",
                                               "REQUEST_CREATETABLE",
                                               "REQUEST_RESTRUCTURETABLE",
                                               "REQUEST_REPAIRTABLE",
                                               "REQUEST_UPGRADETABLE",
                                               "REQUEST_EMPTYTABLE",
                                               "REQUEST_DELETETABLE",
                                               "REQUEST_RENAMETABLE",
                                               "REQUEST_OPTIMIZETABLE",
                                               "REQUEST_COPYTABLE",
                                               "REQUEST_ADDPRIMARYINDEX",
                                               "REQUEST_ADDSECONDARYINDEX",
                                               "REQUEST_DELETEINDEX",
                                               "REQUEST_DELETEALLINDEXES",
                                               "REQUEST_SUPPRESSAUTOINC",
                                               "REQUEST_OPENBLOB",
                                               "REQUEST_FREEBLOB",
                                               "REQUEST_FREEALLBLOBS",
                                               "REQUEST_GETBLOB",
                                               "REQUEST_PUTBLOB",
                                               "REQUEST_TRUNCATEBLOB",
                                               "REQUEST_GETBLOBSIZE",
                                               "REQUEST_ADDEXPRFILTER",
                                               "REQUEST_ADDCALLBACKFILTER",
                                               "REQUEST_DROPFILTER",
                                               "REQUEST_ACTIVATEFILTER",
                                               "REQUEST_DEACTIVATEFILTER",
                                               "REQUEST_GETFILTEROPTIMIZELEVEL",
                                               "REQUEST_CALLBACKRESPONSE",
                                               "REQUEST_CREATESTMT",
                                               "REQUEST_PREPARESTMT",
                                               "REQUEST_SETSTMTPARAMS",
                                               "REQUEST_EXECUTESTMT",
                                               "REQUEST_FREESTMT",
                                               "REQUEST_SAVERESULT",
                                               "REQUEST_CONNECTPARAMS",
                                               "REQUEST_BEGINBUFFERLOAD",
                                               "REQUEST_ENDBUFFERLOAD",
                                               "REQUEST_BEGINBUFFERSAVE",
                                               "REQUEST_ENDBUFFERSAVE",
                                               "REQUEST_GETUSERNAMES",
                                               "REQUEST_ADDUSER",
                                               "REQUEST_MODIFYUSER",
                                               "REQUEST_DELETEUSER",
                                               "REQUEST_GETUSER",
                                               "REQUEST_ADDDB",
                                               "REQUEST_MODIFYDB",
                                               "REQUEST_DELETEDB",
                                               "REQUEST_GETDB",
                                               "REQUEST_GETDBUSERNAMES",
                                               "REQUEST_ADDDBUSER",
                                               "REQUEST_MODIFYDBUSER",
                                               "REQUEST_DELETEDBUSER",
                                               "REQUEST_GETDBUSER",
                                               "REQUEST_MODIFYCONFIG",
                                               "REQUEST_GETCONFIG",
                                               "REQUEST_GETLOG",
                                               "REQUEST_STARTSERVER",
                                               "REQUEST_STOPSERVER",
                                               "REQUEST_GETUPTIME",
                                               "REQUEST_GETMEMORYUSAGE",
                                               "REQUEST_GETMAINPORT",
                                               "REQUEST_GETADMINPORT",
                                               "REQUEST_GETSESSIONS",
                                               "REQUEST_GETCONNECTEDSESSIONS",
                                               "REQUEST_GETSESSIONINFO",
                                               "REQUEST_DISCONNECTSESSION",
                                               "REQUEST_REMOVESESSION",
                                               "REQUEST_IMPORTTABLE",
                                               "REQUEST_EXPORTTABLE",
                                               "",
                                               "",
                                               "",
                                               "REQUEST_TEXTINDEXPARAMS",
                                               "REQUEST_BACKUPTABLE",
                                               "REQUEST_RESTORETABLE",
                                               "REQUEST_READRECORDBLOCK",
                                               "REQUEST_CANCELRECORD",
                                               "REQUEST_GETMAINADDRESS",
                                               "REQUEST_GETADMINADDRESS",
                                               "REQUEST_GETSERVERNAME",
                                               "REQUEST_SETTORECBUF",
                                               "REQUEST_READNEXTRECORDBLOCK",
                                               "REQUEST_READPRIORRECORDBLOCK",
                                               "REQUEST_READFIRSTRECORDBLOCK",
                                               "REQUEST_READLASTRECORDBLOCK",
                                               "REQUEST_READABSOLUTERECORDBLOCK",
                                               "REQUEST_READBOOKMARKRECORDBLOCK",
                                               "REQUEST_REFRESHRECORDBLOCK",
                                               "REQUEST_ADDRECORDBLOCK",
                                               "REQUEST_UPDATERECORDBLOCK",
                                               "REQUEST_DELETERECORDBLOCK"};
  return code < std::size(names) ? names[code] : "";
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
    default: return false;
  }
}
