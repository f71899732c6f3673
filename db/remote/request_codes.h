/*
 * Numbers the requests that a client can send and the callbacks that a server can make while it
 * works on one. The requests stand in a single macro list that is expanded with a different CODE
 * for each purpose: into enumerators below, and into case labels with their text in
 * RequestCodeName. One new entry therefore serves both. Whether a request may be repeated is not
 * in the list, so each new entry needs a decision in IsRepeatable as well. Client and server must
 * agree on the numbers, so an existing one has to keep its value.
 */
#pragma once

#include <cstdint>
#include <string_view>

// What a client asks of a database server (docs/remote_protocol.md). This client sends only some of them. The list
// makes the enumeration and the names that a trace shows.
#define REMOTE_REQUEST_CODES(CODE)           \
  CODE(REQUEST_RECONNECT, 0)                 \
  CODE(REQUEST_LOGIN, 1)                     \
  CODE(REQUEST_LOGOUT, 2)                    \
  CODE(REQUEST_SESSIONPARAMS, 3)             \
  CODE(REQUEST_GETTABLENAMES, 4)             \
  CODE(REQUEST_OPENDATADIR, 5)               \
  CODE(REQUEST_CLOSEDATADIR, 6)              \
  CODE(REQUEST_ADDPASSWORD, 7)               \
  CODE(REQUEST_DELPASSWORD, 8)               \
  CODE(REQUEST_DELALLPASSWORDS, 9)           \
  CODE(REQUEST_GETDBNAMES, 10)               \
  CODE(REQUEST_STARTTXN, 11)                 \
  CODE(REQUEST_COMMITTXN, 12)                \
  CODE(REQUEST_ROLLBACKTXN, 13)              \
  CODE(REQUEST_CREATECURSOR, 14)             \
  CODE(REQUEST_OPENCURSOR, 15)               \
  CODE(REQUEST_CLOSECURSOR, 16)              \
  CODE(REQUEST_CLONECURSOR, 17)              \
  CODE(REQUEST_FREECURSOR, 18)               \
  CODE(REQUEST_SETINDEXNAME, 19)             \
  CODE(REQUEST_SETTOBEGIN, 20)               \
  CODE(REQUEST_SETTOEND, 21)                 \
  CODE(REQUEST_SETTORECNO, 22)               \
  CODE(REQUEST_SETTOCURSOR, 23)              \
  CODE(REQUEST_GETCURRECORD, 24)             \
  CODE(REQUEST_CLONECURRECORD, 25)           \
  CODE(REQUEST_GETNEXTRECORD, 26)            \
  CODE(REQUEST_GETPRIORRECORD, 27)           \
  CODE(REQUEST_APPENDRECORD, 28)             \
  CODE(REQUEST_MODIFYRECORD, 29)             \
  CODE(REQUEST_DELETERECORD, 30)             \
  CODE(REQUEST_FLUSHBUFFERS, 31)             \
  CODE(REQUEST_FLUSHOSBUFFERS, 32)           \
  CODE(REQUEST_REFRESH, 33)                  \
  CODE(REQUEST_SETTOBOOKMARK, 34)            \
  CODE(REQUEST_FIND, 35)                     \
  CODE(REQUEST_SETRANGE, 36)                 \
  CODE(REQUEST_RESETRANGE, 37)               \
  CODE(REQUEST_TABLEISLOCKED, 38)            \
  CODE(REQUEST_RECORDISLOCKED, 39)           \
  CODE(REQUEST_WRITELOCKTABLE, 40)           \
  CODE(REQUEST_WRITEUNLOCKTABLE, 41)         \
  CODE(REQUEST_WRITEUNLOCKRECORD, 42)        \
  CODE(REQUEST_LOCKSEMAPHORE, 43)            \
  CODE(REQUEST_UNLOCKSEMAPHORE, 44)          \
  CODE(REQUEST_GETDATAHEADER, 45)            \
  CODE(REQUEST_TABLEEXISTS, 46)              \
  CODE(REQUEST_PROGRESSCALLBACK, 47)         \
  CODE(REQUEST_CREATETABLE, 48)              \
  CODE(REQUEST_RESTRUCTURETABLE, 49)         \
  CODE(REQUEST_REPAIRTABLE, 50)              \
  CODE(REQUEST_UPGRADETABLE, 51)             \
  CODE(REQUEST_EMPTYTABLE, 52)               \
  CODE(REQUEST_DELETETABLE, 53)              \
  CODE(REQUEST_RENAMETABLE, 54)              \
  CODE(REQUEST_OPTIMIZETABLE, 55)            \
  CODE(REQUEST_COPYTABLE, 56)                \
  CODE(REQUEST_ADDPRIMARYINDEX, 57)          \
  CODE(REQUEST_ADDSECONDARYINDEX, 58)        \
  CODE(REQUEST_DELETEINDEX, 59)              \
  CODE(REQUEST_DELETEALLINDEXES, 60)         \
  CODE(REQUEST_SUPPRESSAUTOINC, 61)          \
  CODE(REQUEST_OPENBLOB, 62)                 \
  CODE(REQUEST_FREEBLOB, 63)                 \
  CODE(REQUEST_FREEALLBLOBS, 64)             \
  CODE(REQUEST_GETBLOB, 65)                  \
  CODE(REQUEST_PUTBLOB, 66)                  \
  CODE(REQUEST_TRUNCATEBLOB, 67)             \
  CODE(REQUEST_GETBLOBSIZE, 68)              \
  CODE(REQUEST_ADDEXPRFILTER, 69)            \
  CODE(REQUEST_ADDCALLBACKFILTER, 70)        \
  CODE(REQUEST_DROPFILTER, 71)               \
  CODE(REQUEST_ACTIVATEFILTER, 72)           \
  CODE(REQUEST_DEACTIVATEFILTER, 73)         \
  CODE(REQUEST_GETFILTEROPTIMIZELEVEL, 74)   \
  CODE(REQUEST_CALLBACKRESPONSE, 75)         \
  CODE(REQUEST_CREATESTMT, 76)               \
  CODE(REQUEST_PREPARESTMT, 77)              \
  CODE(REQUEST_SETSTMTPARAMS, 78)            \
  CODE(REQUEST_EXECUTESTMT, 79)              \
  CODE(REQUEST_FREESTMT, 80)                 \
  CODE(REQUEST_SAVERESULT, 81)               \
  CODE(REQUEST_CONNECTPARAMS, 82)            \
  CODE(REQUEST_BEGINBUFFERLOAD, 83)          \
  CODE(REQUEST_ENDBUFFERLOAD, 84)            \
  CODE(REQUEST_BEGINBUFFERSAVE, 85)          \
  CODE(REQUEST_ENDBUFFERSAVE, 86)            \
  CODE(REQUEST_GETUSERNAMES, 87)             \
  CODE(REQUEST_ADDUSER, 88)                  \
  CODE(REQUEST_MODIFYUSER, 89)               \
  CODE(REQUEST_DELETEUSER, 90)               \
  CODE(REQUEST_GETUSER, 91)                  \
  CODE(REQUEST_ADDDB, 92)                    \
  CODE(REQUEST_MODIFYDB, 93)                 \
  CODE(REQUEST_DELETEDB, 94)                 \
  CODE(REQUEST_GETDB, 95)                    \
  CODE(REQUEST_GETDBUSERNAMES, 96)           \
  CODE(REQUEST_ADDDBUSER, 97)                \
  CODE(REQUEST_MODIFYDBUSER, 98)             \
  CODE(REQUEST_DELETEDBUSER, 99)             \
  CODE(REQUEST_GETDBUSER, 100)               \
  CODE(REQUEST_MODIFYCONFIG, 101)            \
  CODE(REQUEST_GETCONFIG, 102)               \
  CODE(REQUEST_GETLOG, 103)                  \
  CODE(REQUEST_STARTSERVER, 104)             \
  CODE(REQUEST_STOPSERVER, 105)              \
  CODE(REQUEST_GETUPTIME, 106)               \
  CODE(REQUEST_GETMEMORYUSAGE, 107)          \
  CODE(REQUEST_GETMAINPORT, 108)             \
  CODE(REQUEST_GETADMINPORT, 109)            \
  CODE(REQUEST_GETSESSIONS, 110)             \
  CODE(REQUEST_GETCONNECTEDSESSIONS, 111)    \
  CODE(REQUEST_GETSESSIONINFO, 112)          \
  CODE(REQUEST_DISCONNECTSESSION, 113)       \
  CODE(REQUEST_REMOVESESSION, 114)           \
  CODE(REQUEST_IMPORTTABLE, 115)             \
  CODE(REQUEST_EXPORTTABLE, 116)             \
  CODE(REQUEST_TEXTINDEXPARAMS, 120)         \
  CODE(REQUEST_BACKUPTABLE, 121)             \
  CODE(REQUEST_RESTORETABLE, 122)            \
  CODE(REQUEST_READRECORDBLOCK, 123)         \
  CODE(REQUEST_CANCELRECORD, 124)            \
  CODE(REQUEST_GETMAINADDRESS, 125)          \
  CODE(REQUEST_GETADMINADDRESS, 126)         \
  CODE(REQUEST_GETSERVERNAME, 127)           \
  CODE(REQUEST_SETTORECBUF, 128)             \
  CODE(REQUEST_READNEXTRECORDBLOCK, 129)     \
  CODE(REQUEST_READPRIORRECORDBLOCK, 130)    \
  CODE(REQUEST_READFIRSTRECORDBLOCK, 131)    \
  CODE(REQUEST_READLASTRECORDBLOCK, 132)     \
  CODE(REQUEST_READABSOLUTERECORDBLOCK, 133) \
  CODE(REQUEST_READBOOKMARKRECORDBLOCK, 134) \
  CODE(REQUEST_REFRESHRECORDBLOCK, 135)      \
  CODE(REQUEST_ADDRECORDBLOCK, 136)          \
  CODE(REQUEST_UPDATERECORDBLOCK, 137)       \
  CODE(REQUEST_DELETERECORDBLOCK, 138)

// Makes one enumerator of each entry: CODE(REQUEST_LOGIN, 1) becomes "REQUEST_LOGIN = 1,", and an
// enumeration may end in a comma. The numbers are written out because the list has a gap: after
// 116 comes 120, and by mere counting REQUEST_TEXTINDEXPARAMS would be 117. CODE is undefined
// again after use, so that request_codes.cpp can define it in its own way.
#define CODE(name, number) name = number,
// With a fixed underlying type, a 16-bit number outside the list can be held as well, which is why
// a switch over these codes needs a default. An enumerator turns into a plain number by itself, as
// in RequestCodeName(REQUEST_LOGIN), but a number becomes a code only by a cast.
enum RemoteRequestCode : std::uint16_t { REMOTE_REQUEST_CODES(CODE) };
#undef CODE

// What a server asks or tells while it works on a request.
enum RemoteCallbackCode : std::uint16_t {
  // Callbacks are counted apart from requests, so a number means nothing without knowing which of
  // the two it is: 1 is rcFilter here and REQUEST_LOGIN above. TRemoteStatement serves 11 to 13;
  // for other codes its ServeCallback leaves the answer unset.
  rcPassword = 0,
  // Can come once for each record, so TRemoteSettings allows 200,000,000 of these by default,
  // against 1,000,000 of the others.
  rcFilter = 1,
  rcRepairProgress = 2,
  rcRepairLog = 3,
  rcIndexProgress = 4,
  rcCopyProgress = 5,
  rcOptimizeProgress = 6,
  rcRestructureProgress = 7,
  rcDataLost = 8,
  rcUpgradeProgress = 9,
  rcUpgradeLog = 10,
  // TRemoteStatement answers with one flag, which is yes only if OnPassword is set and returns
  // true. Without a handler the answer is no.
  rcQueryPassword = 11,
  // Brings a percentage in 16 bits and then a flag for aborting. TRemoteStatement hands both to
  // OnProgress and sends back the flag as it stands afterwards; without a handler, that is the
  // flag that came.
  rcQueryProgress = 12,
  // Has the same layout as the reply to a preparation, since ReadResultInfo reads both. It comes
  // while a script is being executed, so Kind can change during the request, and Execute goes by
  // the kind announced last. TRemoteStatement sets no answer to it.
  rcResultInfo = 13,
  rcStepCount = 14,
  rcImportProgress = 15,
  rcExportProgress = 16
};

// Takes a plain number, so that one without an entry can be asked about too: 117 lies in the gap
// of the list and gives an empty view.
std::string_view RequestCodeName(std::uint16_t code);  // "REQUEST_LOGIN"; empty for a number without a request

// Whether a request does no harm when a server gets it twice.
bool IsRepeatable(RemoteRequestCode code);
