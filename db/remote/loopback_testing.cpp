/*
 * Answers the requests of a remote client by working on local databases, cursors and statements.
 * Serve reads the greeting of a connection, finds or makes a session and enters its Run, which
 * passes one request after another to Answer; Work then picks a method by the request code and
 * fills the reply. What the client opens is kept in the session under handles, so it outlives a
 * connection and is there again after a reconnect. A login has to come first, and a handle has to
 * be created before it is used. Connections share the sessions, the planned break and the noted
 * exchanges under one mutex.
 */
#include "db/remote/loopback_testing.h"

#include <deque>
#include <map>

#include "db/cursor/blob_field.h"
#include "db/expression/expression_transfer.h"
#include "db/remote/remote_table.h"
#include "db/sql/local_statement.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"

namespace {

using TRecordBytes = std::vector<std::uint8_t>;
using std::int32_t, std::uint16_t, std::uint8_t;

// Both ends are kept beside the key, so that two positions with the same key bytes still differ
// when one of them is at an end of the table.
struct TPosition {
  std::string Key;
  bool AtBegin = false, AtEnd = false;
  bool operator==(const TPosition&) const = default;
};

struct TServedDatabase {
  std::string Name;
  std::shared_ptr<TLocalDirectory> Directory;
};

// Work goes through Cursor, whoever owns it. Own is filled for cursors that the client created or
// cloned, and the entry of a statement's result must be erased before the statement lets go of
// that cursor.
struct TServedCursor {
  std::unique_ptr<TLocalCursor> Own;  // none: it is a statement's
  TLocalCursor* Cursor = nullptr;
  std::string Database;
  std::string Table;  // under which the client keeps its headers; empty: it has it closed
  // The payload of the last change of index, by which a repeated request is recognised.
  std::string LastIndexRequest;
  // By the handle given to the client. Handle 0 is entered with a null pointer and stands for all
  // filters.
  std::map<int32_t, TFilter*> Filters;
};

// Result is the handle of the entry in cursors_ for the statement's result, or 0 while there is
// none.
struct TServedStatement {
  std::unique_ptr<TLocalStatement> Statement;
  std::string Database;
  bool Script = false;
  int32_t Result = 0;
  std::vector<TExpValue> Parameters;
  std::deque<std::string> Bytes;  // of the parameters
};

TPosition PositionOf(TLocalCursor& cursor) {
  uint8_t key[KeyBufferSize];
  cursor.GetBookmark(key);
  return {std::string(key, key + cursor.GetKeySize()), cursor.IsBOF(), cursor.IsEOF()};
}

// Where the client believes it to be: records that were sent ahead, or whose reply was lost, have taken it further.
void TakePosition(TLocalCursor& cursor, TRemoteMessage& request) {
  // A braced list is evaluated from left to right, so the key, the begin flag and the end flag are
  // read in the order of the message. They are read even if the cursor then stays where it is.
  const TPosition wanted{std::string(request.GetParam(cursor.GetKeySize())), request.GetFlag(), request.GetFlag()};
  if (wanted == PositionOf(cursor)) return;
  // With both flags set the beginning wins.
  if (wanted.AtBegin) return cursor.SetToBegin();
  if (wanted.AtEnd) return cursor.SetToEnd();
  cursor.SetToBookmark(reinterpret_cast<const uint8_t*>(wanted.Key.data()));
}

TRecordBytes TakeBytes(TRemoteMessage& request, int size) {
  const std::string_view bytes = request.GetParam(size);
  return {bytes.begin(), bytes.end()};
}

void PutState(TRemoteMessage& reply, TLocalCursor& cursor) {
  // A negative record number goes out as 0.
  reply.Put<int32_t>(std::max(cursor.GetRecordNumber(), 0)).Put<int32_t>(cursor.GetPhysicalRecordNumber());
  reply.Put<int32_t>(cursor.GetRecordCount()).Put<int32_t>(cursor.GetPhysicalRecordCount());
  reply.Put<int32_t>(cursor.GetLastAutoInc()).Put<double>(cursor.GetDataHeader().LastUpdated + 693594);
  const TPosition position = PositionOf(cursor);
  reply.Put<int32_t>(cursor.GetTableRecordCount())
      .PutText(position.Key)
      .PutFlag(position.AtBegin)
      .PutFlag(position.AtEnd);
}

void PutDataHeader(TRemoteMessage& reply, const TDataHeader& header) {
  uint8_t stored[DataHeaderSize];
  header.WriteTo(stored, false);
  reply.PutBytes(stored, sizeof stored);
}

// A result table is known to the client by the columns of its query.
TFieldDesc ShownField(TLocalCursor& cursor, int field_no) {
  TFieldDesc desc = cursor.GetTableFieldDesc(field_no);
  if (!cursor.IsQueryResult() || cursor.IsQuerySource()) return desc;
  // The column of the query with the same Number takes the place of the table's field. If a query
  // shows only field 2 of a table with three, field 2 goes out as the query describes it, and
  // fields 1 and 3 go out hidden.
  for (int i = 1; i <= cursor.GetFieldCount(); ++i)
    if (cursor.GetFieldDesc(i).Number == desc.Number) return cursor.GetFieldDesc(i);
  desc.Hidden = true;
  return desc;
}

TIndexDesc TakeIndexDesc(TRemoteMessage& request) {
  TIndexDesc desc;
  desc.ReadFrom(request.GetParam(IndexDescSize).data());
  return desc;
}

// The request holds the count, then all descriptions, then all values, hence the two loops.
// Parameters of an earlier call are dropped, not added to.
void TakeParameters(TServedStatement& served, TRemoteMessage& request) {
  std::vector<TFieldDesc> descs(request.Get<std::int16_t>());
  for (TFieldDesc& desc : descs) desc = TakeFieldDesc(request);
  served.Parameters.clear();
  served.Bytes.clear();
  for (const TFieldDesc& desc : descs) {
    // The first byte tells whether there is a value, and the value itself follows it: a DataSize
    // of 4 takes 5 bytes, and a first byte of 0 gives null. The reference is used again after
    // another string may have been added, which a deque allows and a vector would not.
    const std::string& stored = served.Bytes.emplace_back(request.GetParam(desc.DataSize + 1));
    TExpValue value = LoadExpValue(desc.Type, desc.SubType, desc.Decimals, &stored[1], desc.DataSize);
    // The contents of a BLOB are a parameter of their own and are read for a null value too,
    // otherwise the next value would be read from the wrong place.
    if (desc.IsBlob()) value.Text = served.Bytes.emplace_back(request.GetParam());
    served.Parameters.push_back(stored[0] ? value : NullExpValue(desc.Type, desc.SubType, desc.Decimals));
  }
}

}  // namespace

// What the server keeps for one client: its login, its handles and the objects behind them. The
// version is copied when the session is made, and it decides which values are read from requests
// and put into replies.
class TLoopbackServer::TServedSession {
 public:
  explicit TServedSession(TLoopbackServer& server) : server_(server), version_(server.version_) {}

  // A connection that follows a broken one waits until that has done its work.
  void Run(TPeer& peer) {
    const std::lock_guard lock(busy_);
    peer_ = &peer;
    // Only an exception leads out of this loop. It releases busy_ on its way, which lets a waiting
    // connection take over the session.
    for (;;) {
      TRemoteMessage request = peer.Receive();
      if (!server_.silent_) Answer(std::move(request));
    }
  }

 private:
  // Does one request from the planned break to the sent reply. Ask calls it again for requests
  // that arrive while a callback waits for its response, so it must not rely on being the only
  // call under way.
  void Answer(TRemoteMessage request) {
    std::optional<TBreak> broken;
    {
      const std::lock_guard lock(server_.mutex_);
      // Counts down once for each request, nested ones included. After BreakAt(2) the first two
      // requests lower the count to 1 and 0, and the third finds 0, breaks and leaves -1, which
      // stops the counting.
      if (server_.break_in_ >= 0 && server_.break_in_-- == 0) broken = server_.break_;
    }
    // The request has had no effect here, and no exchange is noted for it.
    if (broken == bkBeforeWork) throw TPeer::TGone();
    std::vector<TRemoteMessage> replies;
    // Each level of nesting has a list of its own, and replies_ has to lead to the one of the
    // innermost request, because Tell adds its callbacks there.
    const TMeanwhile<std::vector<TRemoteMessage>*> noting(replies_, &replies);
    TRemoteMessage reply;
    try {
      Work(request, reply);
      // A method has to read its request to the end, even values it has no use for. That is why
      // some flags are read and dropped further down.
      if (request.Remaining() > 0) RaiseEngineError(ENGINE_REMOTEINVREQUEST);
    } catch (const EEngineError& error) {
      // The error takes the place of whatever Work had already put into the reply.
      reply =
          TRemoteMessage(error.ErrorCode).PutText(error.UserName).PutText(error.DatabaseName).PutText(error.TableName);
      reply.PutText(error.FieldName).PutText(error.IndexName).PutText(error.MessageText);
    } catch (const std::exception& error) {
      reply = TRemoteMessage(ENGINE_REMOTEUNKNOWN);
      // An engine error carries six texts, so any other error fills six as well, and the client
      // can read both in the same way.
      for (int i = 0; i < 6; ++i) reply.PutText(error.what());
    }
    // The reply comes last in the list, after the callbacks sent on the way to it.
    replies.push_back(reply);
    {
      const std::lock_guard lock(server_.mutex_);
      // Noted before the reply is sent, so a client that has its answer will find the exchange.
      // Nested requests finish earlier and therefore stand before the one that they interrupted.
      server_.exchanges_.push_back({request.Code(), std::move(replies)});
    }
    const std::string frame = reply.Frame(peer_->Compressed);
    // Of a frame of 21 bytes the first 10 are sent. With any other break at this point nothing is
    // sent, though the work is done and noted.
    if (broken == bkWithinReply) peer_->SendBytes(frame.substr(0, frame.size() / 2));
    if (broken) throw TPeer::TGone();
    peer_->SendBytes(frame);
  }

  static TRemoteMessage Callback(RemoteCallbackCode code) {
    return TRemoteMessage(ENGINE_REMOTECALLBACK).Put<uint16_t>(code);
  }

  // Sends a callback without waiting for a response. It needs a request under way, since replies_
  // and peer_ are used unchecked.
  void Tell(const TRemoteMessage& callback) {
    replies_->push_back(callback);
    peer_->Send(callback);
  }

  // The client's handler may have requests of its own first.
  TRemoteMessage Ask(const TRemoteMessage& callback) {
    // The callback is sent once, as the first part of the loop. Whatever arrives before the
    // response is answered in full, so a response belongs to the innermost Ask.
    for (Tell(callback);;) {
      TRemoteMessage message = peer_->Receive();
      if (message.Code() == REQUEST_CALLBACKRESPONSE) return message;
      Answer(message);
    }
  }

  template <class T>
  static T& Find(std::map<int32_t, T>& all, TRemoteMessage& request) {
    // Takes the handle from the request, which leaves the reading position at the values behind
    // it. An unknown handle is an error here, where the map's own index operator would add an
    // empty entry.
    const auto found = all.find(request.Get<int32_t>());
    if (found == all.end()) RaiseEngineError(ENGINE_REMOTEINVREQUEST);
    return found->second;
  }

  // --- The session and its databases

  void Work(TRemoteMessage& request, TRemoteMessage& reply) {
    if (request.Code() == REQUEST_LOGIN) {
      const std::string user = request.GetText(), password = request.GetText();
      // A failed login also ends an earlier one. The flag belongs to the session, so a client that
      // reconnects is still logged in.
      logged_in_ = user == User && password == Password;
      if (!logged_in_) RaiseEngineError(ENGINE_REMOTEINVLOGIN);
      return;
    }
    if (!logged_in_) RaiseEngineError(ENGINE_REMOTENOLOGIN);
    switch (request.Code()) {
      case REQUEST_LOGOUT: throw TPeer::TGone();
      case REQUEST_SESSIONPARAMS: return TakeSettings(request);
      case REQUEST_ADDPASSWORD: return session_.AddPassword(request.GetText());
      case REQUEST_DELPASSWORD: return session_.RemovePassword(request.GetText());
      case REQUEST_DELALLPASSWORDS: return session_.RemoveAllPasswords();
      case REQUEST_OPENDATADIR: {
        const std::string name = request.GetText();
        // The right side is evaluated before the left, so a database that cannot be opened uses up
        // no handle and leaves no entry.
        databases_[++last_handle_] = {name, session_.OpenDatabase(name, SameText(name, "Memory") ? "" : "\\" + name)};
        reply.Put<int32_t>(last_handle_);
        return;
      }
      // Erasing an unknown handle does nothing, so a close that is sent again after a lost reply
      // succeeds. Find would raise an error. The same holds for freeing a cursor.
      case REQUEST_CLOSEDATADIR: databases_.erase(request.Get<int32_t>()); return;
      case REQUEST_STARTTXN: return Find(databases_, request).Directory->StartTransaction();
      case REQUEST_ROLLBACKTXN: return Find(databases_, request).Directory->Rollback();
      case REQUEST_COMMITTXN: {
        TLocalDirectory& database = *Find(databases_, request).Directory;
        // Read in a statement of its own, because the order in which the arguments of a call are
        // evaluated is not fixed, and two flags read there could change places.
        const bool end = request.GetFlag();
        return database.Commit(end, request.GetFlag());
      }
      case REQUEST_TABLEEXISTS: {
        const TLocalDirectory& database = *Find(databases_, request).Directory;
        const std::string name = request.GetText();
        reply.PutFlag(database.TableExists(name, request.GetFlag()));
        return;
      }
      case REQUEST_CREATECURSOR: {
        const TServedDatabase& database = Find(databases_, request);
        AddCursor(reply, std::make_unique<TLocalCursor>(database.Directory), database.Name);
        return;
      }
      case REQUEST_FREECURSOR: cursors_.erase(request.Get<int32_t>()); return;
      case REQUEST_CREATESTMT: {
        const TServedDatabase& database = Find(databases_, request);
        TServedStatement& served = statements_[++last_handle_];
        served.Statement = std::make_unique<TLocalStatement>(database.Directory);
        // The statement stands still inside this handler until the client has responded.
        served.Statement->OnPassword = [this](TQueryStatement&) { return Ask(Callback(rcQueryPassword)).GetFlag(); };
        served.Database = database.Name;
        reply.Put<int32_t>(last_handle_);
        return;
      }
      case REQUEST_PREPARESTMT: return Prepare(Find(statements_, request), request, reply);
      case REQUEST_SETSTMTPARAMS: return TakeParameters(Find(statements_, request), request);
      case REQUEST_EXECUTESTMT: return Execute(Find(statements_, request), request, reply);
      case REQUEST_FREESTMT: {
        const auto handle = request.Get<int32_t>();
        // The entry of the result goes before the statement whose cursor it points to. For an
        // unknown handle the index operator adds an empty statement with Result 0, which matches
        // no cursor, and the next line removes it again.
        cursors_.erase(statements_[handle].Result);
        statements_.erase(handle);
        return;
      }
      // Any code not named above must have the handle of a cursor as its first value.
      default: return WorkOnCursor(Find(cursors_, request), request, reply);
    }
  }

  void TakeSettings(TRemoteMessage& request) {
    // Starts from the present settings, so those that the request does not carry keep their
    // values.
    TSessionSettings settings = session_.Settings();
    settings.ForceBufferFlush = request.GetFlag();
    settings.StrictChangeDetection = request.GetFlag();
    settings.LockRetryCount = request.Get<uint8_t>();
    settings.LockWaitTime = request.Get<uint16_t>();
    // Below 30400 the request has no such byte. Reading one all the same would shift the values
    // behind it.
    if (version_ >= 30400) settings.LockProtocol = static_cast<TLockProtocol>(request.Get<uint8_t>());
    settings.ProgressSteps = request.Get<uint16_t>();
    session_.ChangeSettings(settings);
  }

  // --- Cursors

  TServedCursor& AddCursor(TRemoteMessage& reply, std::unique_ptr<TLocalCursor> own, const std::string& database) {
    TServedCursor& served = cursors_[++last_handle_];
    served.Own = std::move(own);
    served.Cursor = served.Own.get();
    served.Database = database;
    reply.Put<int32_t>(last_handle_);
    return served;
  }

  void PutOpened(TRemoteMessage& reply, TServedCursor& served) {
    TLocalCursor& cursor = *served.Cursor;
    // The key under which cursors of the same table are counted: Orders in Sales becomes
    // SALES/ORDERS. The ending keeps a table in memory apart from one of the same name that is
    // not.
    served.Table = UpperCase(served.Database + "/" + cursor.GetTableName()) + (cursor.IsInMemory() ? "/memory" : "");
    const auto users =
        std::ranges::count_if(cursors_, [&](const auto& each) { return each.second.Table == served.Table; });
    // The count includes this cursor, so 1 means that no other entry has the table open and the
    // client needs the headers. A second cursor gets them again below 30500, and from 30600 if it
    // is either a query result or a query source but not both. The state and the index number
    // follow in every case.
    if (users == 1 || version_ < 30500 || (version_ >= 30600 && cursor.IsQueryResult() != cursor.IsQuerySource())) {
      if (version_ >= 30800) reply.PutFlag(cursor.Table().IsReadOnly());
      PutDataHeader(reply.PutFlag(cursor.Table().IsReadOnlyAttr()), cursor.GetDataHeader());
      for (int i = 1; i <= cursor.GetTableFieldCount(); ++i) PutFieldDesc(reply, ShownField(cursor, i));
      uint8_t indexes[IndexHeaderSize];
      cursor.Table().Index().GetHeader().WriteTo(indexes);
      reply.PutBytes(indexes, sizeof indexes).PutText(std::string(BlobHeaderSize, '\0'));
    }
    PutState(reply, cursor);
    reply.Put<uint8_t>(cursor.GetIndexNo());
  }

  void AskForPasswords(TLocalCursor& cursor) {
    cursor.OnPassword = [this](TDataCursor&) { return Ask(Callback(rcPassword)).GetFlag(); };
  }

  void WorkOnCursor(TServedCursor& served, TRemoteMessage& request, TRemoteMessage& reply) {
    TLocalCursor& cursor = *served.Cursor;
    const uint16_t code = request.Code();
    // The tests by range rely on the numeric order of the request codes. Emptying a table lies
    // within the first range but works on the cursor as it is open, so it is left to the switch
    // below.
    if (code == REQUEST_GETDATAHEADER ||
        (code >= REQUEST_CREATETABLE && code <= REQUEST_RENAMETABLE && code != REQUEST_EMPTYTABLE))
      return WorkOnTable(cursor, request, reply);
    if (code >= REQUEST_OPENBLOB && code <= REQUEST_GETBLOBSIZE) return WorkOnBlob(cursor, request, reply);
    switch (code) {
      case REQUEST_OPENCURSOR:
        cursor.CloseCursor();  // it may be asked twice
        cursor.SetTableName(request.GetText());
        cursor.SetExclusive(request.GetFlag());
        cursor.SetReadOnly(request.GetFlag());
        cursor.SetInMemory(request.GetFlag());
        // The handler has to be in place before the cursor is opened, or the client could not be
        // asked for a password during the opening.
        AskForPasswords(cursor);
        cursor.OpenCursor();
        return PutOpened(reply, served);
      case REQUEST_CLOSECURSOR:
        // An empty name takes the cursor out of the count in PutOpened, so the next one to open
        // the table can be the first again and get the headers.
        served.Table.clear();
        served.Filters.clear();
        return cursor.CloseCursor();
      case REQUEST_SETINDEXNAME: {
        TRemoteMessage position = request;  // when it comes a second time, that is of an index that the cursor has left
        // Skips in the original what the copy still has to read: the key and the two flags.
        request.GetParam(), request.GetFlag(), request.GetFlag();
        const std::string name = request.GetText();
        const bool again = served.LastIndexRequest == request.Payload() && SameText(name, cursor.GetIndexName());
        // A repeated request is one with the same payload as the last, on a cursor that already
        // has the index. Its key belongs to the former index and must not be applied to the
        // present one.
        if (!again) TakePosition(cursor, position);
        cursor.SetIndexName(name);
        served.LastIndexRequest = request.Payload();
        reply.Put<uint8_t>(cursor.GetIndexNo());
        break;
      }
      case REQUEST_SETTOBEGIN: cursor.SetToBegin(); break;
      case REQUEST_SETTOEND: cursor.SetToEnd(); break;
      case REQUEST_EMPTYTABLE: cursor.EmptyTable(); break;
      case REQUEST_SETTORECNO: cursor.SetToRecordNumber(request.Get<int32_t>()); break;
      case REQUEST_SETTOBOOKMARK: {
        const bool found = cursor.SetToBookmark(TakeBytes(request, cursor.GetKeySize()).data());
        const bool resync = request.GetFlag();  // whoever asks for that wants to stand somewhere
        // Read only to use up the request.
        request.GetFlag();
        reply.PutFlag(found || resync);
        break;
      }
      case REQUEST_CANCELRECORD: return cursor.CancelRecord();
      case REQUEST_SUPPRESSAUTOINC: return cursor.SetSuppressAutoInc(request.GetFlag(), true);
      case REQUEST_FLUSHBUFFERS: {
        const bool always = request.GetFlag();
        // The list in braces is read from left to right, but the argument before it has no fixed
        // place in that order, so it was read beforehand. The second member is not part of the
        // request.
        return cursor.FlushBuffers(always,
                                   {request.GetFlag(), false, request.GetFlag(), request.GetFlag(), request.GetFlag()});
      }
      case REQUEST_TEXTINDEXPARAMS: {
        const TTextIndexParams& params = cursor.GetTextIndexParams();
        reply.Put<int32_t>(params.StopWords.Count());
        for (int i = 0; i < params.StopWords.Count(); ++i) reply.PutText(params.StopWords[i]);
        reply.PutText(CharSetToStr(params.SpaceChars)).PutText(CharSetToStr(params.IncludeChars));
        return;
      }
      case REQUEST_ADDEXPRFILTER:
      case REQUEST_ADDCALLBACKFILTER: return AddFilter(served, request, reply);
      // All other requests begin with the position of the client, which must be read before their
      // own values.
      default: TakePosition(cursor, request); return WorkAtPosition(served, request, reply);
    }
    // Reached by the cases that break. Those that return send a reply without the state, or have
    // put it in themselves.
    PutState(reply, cursor);
  }

  void WorkAtPosition(TServedCursor& served, TRemoteMessage& request, TRemoteMessage& reply) {
    TLocalCursor& cursor = *served.Cursor;
    TRecordBytes record(cursor.GetRecordBufferSize());
    const auto take_record = [&] { record = TakeBytes(request, cursor.GetRecordBufferSize()); };
    // Adds the result, the state and the record to the reply, also when the result is an error,
    // and returns whether reading may go on.
    const auto put_record = [&](EngineErrorCode result) {
      PutState(reply.Put<uint16_t>(result), cursor);
      reply.PutBytes(record.data(), record.size());
      return result == ENGINE_NONE;
    };
    // Turns a handle into a filter, null for handle 0. Dropping removes the handle as well, except
    // for 0.
    const auto take_filter = [&](bool drop) {
      const auto found = served.Filters.find(request.Get<int32_t>());
      if (found == served.Filters.end()) RaiseEngineError(ENGINE_NOSUCHFILTER);
      TFilter* const filter = found->second;
      if (drop && filter) served.Filters.erase(found);
      return filter;
    };
    served.Filters[0] = nullptr;  // all of them
    switch (request.Code()) {
      // The new handle is in the reply before PutOpened adds to it, because arguments are
      // evaluated before the call begins.
      case REQUEST_CLONECURSOR: return PutOpened(reply, AddCursor(reply, cursor.Clone(), served.Database));
      case REQUEST_SETTOCURSOR: {
        TLocalCursor& other = *Find(cursors_, request).Cursor;
        // The other cursor must stand where the client believes it to be as well, since this one
        // is set by it.
        TakePosition(other, request);
        reply.Put<uint16_t>(cursor.SetToCursor(other));
        break;
      }
      case REQUEST_GETCURRECORD:
        take_record();
        put_record(cursor.GetCurrentRecord(record.data(), request.GetFlag()));
        return;
      case REQUEST_CLONECURRECORD:
        if (!put_record(cursor.CloneCurrentRecord(record.data())) || version_ < 31100) return;
        // From 31100 the contents of the BLOBs follow the record, in the order of the fields. A
        // field whose first byte is 0 has none, and nothing is sent for it.
        for (int i = 1; i <= cursor.GetFieldCount(); ++i)
          if (const TFieldDesc& desc = cursor.GetFieldDesc(i); desc.IsBlob() && record[desc.Offset] != 0)
            PutBlob(reply, cursor, BlobOf(desc, record.data()));
        return;
      case REQUEST_GETNEXTRECORD:
        // Each attempt adds an entry, including the one that fails and ends the loop. If 5 records
        // are asked for and 3 are left, the reply holds three records and then a fourth entry with
        // the code of the failure. A count of 0 gives an empty reply.
        for (int count = request.Get<int32_t>(); count > 0 && put_record(cursor.GetNextRecord(record.data()));) --count;
        return;
      case REQUEST_GETPRIORRECORD:
        for (int count = request.Get<int32_t>(); count > 0 && put_record(cursor.GetPriorRecord(record.data()));)
          --count;
        return;
      case REQUEST_READRECORDBLOCK: {
        int count = request.Get<int32_t>();
        TRecordBytes block(record.size() * count);
        const EngineErrorCode result = cursor.ReadRecordBlock(count, block.data());
        PutState(reply.Put<uint16_t>(result), cursor);
        // The count after reading decides how much of the block is sent.
        reply.Put<int32_t>(count).PutBytes(block.data(), record.size() * count);
        return;
      }
      case REQUEST_APPENDRECORD: {
        take_record();
        const bool resync = request.GetFlag();
        // The contents go into the cursor's BLOBs before the record that refers to them is
        // written. The flags stand between the record and the BLOBs in the request and must be
        // read in that order.
        TakeBlobs(cursor, request);
        cursor.AppendRecord(record.data(), resync);
        break;
      }
      case REQUEST_MODIFYRECORD: {
        take_record();
        const bool unlock = request.GetFlag(), resync = request.GetFlag();
        TakeBlobs(cursor, request);
        cursor.ModifyRecord(record.data(), unlock, resync);
        break;
      }
      case REQUEST_DELETERECORD:
        take_record();
        cursor.DeleteRecord(record.data(), request.GetFlag());
        break;
      case REQUEST_REFRESH: cursor.Refresh(); break;
      case REQUEST_FIND: {
        const TRecordBytes key = TakeBytes(request, cursor.GetKeySize());
        TDataCursor::TSearch search{.FieldCount = request.Get<int32_t>(), .Nearest = request.GetFlag()};
        search.PartialLength = request.Get<uint8_t>();
        // The search is an argument and so is done before PutState begins, which makes the state
        // that of the position found.
        PutState(reply.PutFlag(cursor.FindKey(key.data(), search, record.data())), cursor);
        if (request.GetFlag()) reply.PutBytes(record.data(), record.size());
        return;
      }
      case REQUEST_SETRANGE: {
        const TRecordBytes start = TakeBytes(request, cursor.GetKeySize());
        const int start_fields = request.Get<int32_t>();
        const TRecordBytes end = TakeBytes(request, cursor.GetKeySize());
        cursor.SetRange(start.data(), start_fields, end.data(), request.Get<int32_t>());
        break;
      }
      case REQUEST_RESETRANGE: cursor.ResetRange(); break;
      case REQUEST_WRITEUNLOCKRECORD: request.Get<int32_t>(); return cursor.CancelRecord();
      case REQUEST_ADDSECONDARYINDEX: {
        const TIndexDesc desc = TakeIndexDesc(request);
        // Set or cleared by each request, so that a handler from an earlier one does not send
        // callbacks to a client that did not ask for them this time.
        cursor.OnIndexProgress = request.GetFlag() ? Progress(rcIndexProgress) : nullptr;
        cursor.AddIndex(desc);
        break;
      }
      case REQUEST_DELETEINDEX: {
        const std::string name = request.GetText();
        cursor.DeleteIndex(name, request.GetFlag());
        reply.Put<uint8_t>(cursor.GetIndexNo());
        break;
      }
      case REQUEST_DROPFILTER: cursor.DropFilter(take_filter(true)); break;
      case REQUEST_ACTIVATEFILTER: cursor.ActivateFilter(take_filter(false)); break;
      case REQUEST_DEACTIVATEFILTER: cursor.DeactivateFilter(take_filter(false)); break;
      default: RaiseEngineError(ENGINE_REMOTEINVREQUEST);
    }
    PutState(reply, cursor);
  }

  // Trees in the form of the oldest servers are not understood.
  void AddFilter(TServedCursor& served, TRemoteMessage& request, TRemoteMessage& reply) {
    TExpTokenPtr tree;
    if (request.Code() == REQUEST_ADDEXPRFILTER) {
      // The length of the tree comes before its bytes.
      tree = ReadExpressionTree(request.GetParam(request.Get<int32_t>()));
      request.GetFlag();
    }
    TRecordFilterOptions options{.AtEnd = request.GetFlag(), .LargeRange = request.GetFlag()};
    // The flag is part of the request only from 31100, and below that the second half is not
    // evaluated and nothing is read.
    options.Estimate = version_ >= 31100 && request.GetFlag();
    // Lets the client judge a record, at the price of a callback and a response each time it is
    // called. The stored bytes are brought to the size of a record buffer, with zeroes in any
    // added part.
    const auto ask = [this](TDataCursor& cursor, const uint8_t* stored, int record_no) {
      TRecordBytes record(stored, stored + cursor.GetDataHeader().RecordSize);
      record.resize(cursor.GetRecordBufferSize());
      return Ask(Callback(rcFilter).PutBytes(record.data(), record.size()).Put<int32_t>(record_no)).GetFlag();
    };
    TFilter& filter =
        tree ? served.Cursor->AddFilter(std::move(tree), options) : served.Cursor->AddFilter(ask, options);
    served.Filters[++last_handle_] = &filter;
    reply.Put<int32_t>(last_handle_);
    // A level of optimization is sent only for a filter with an expression tree.
    if (!filter.IsCallback()) reply.Put<uint8_t>(filter.GetOptimizeLevel());
  }

  // --- BLOBs

  static void PutBlob(TRemoteMessage& reply, TLocalCursor& cursor, int32_t handle) {
    // The handle must be one that the cursor knows, because the result of the search is used
    // without a test.
    const TBlobContents& blob = *cursor.FindBlob(handle);
    reply.Put<int32_t>(blob.GetSize()).PutText(blob.Data);
  }

  void TakeBlobs(TLocalCursor& cursor, TRemoteMessage& request) const {
    // Below 31100 not even the count is in the request.
    for (int count = version_ < 31100 ? 0 : request.Get<int32_t>(); count > 0; --count) {
      // The client sends the handle with its sign reversed: 7 means the BLOB with the handle -7.
      TBlobContents* blob = cursor.FindBlob(-request.Get<int32_t>());
      if (!blob) RaiseEngineError(ENGINE_INVALIDBLOBHANDLE);
      blob->FreeWithRecord = request.GetFlag();
      const int size = request.Get<int32_t>();
      // An empty BLOB has nothing after its size, so no further parameter is read.
      blob->Data = size == 0 ? "" : request.GetParam(size);
      blob->Modified = true;
    }
  }

  void WorkOnBlob(TLocalCursor& cursor, TRemoteMessage& request, TRemoteMessage& reply) {
    // This request names neither a field nor a record, so it is dealt with before these are read.
    if (request.Code() == REQUEST_FREEALLBLOBS) return cursor.FreeAllBlobs(request.GetFlag());
    const bool old = version_ < 31100;
    // Among the BLOB requests only the opening one carries a position, and only below 31100.
    if (old && request.Code() == REQUEST_OPENBLOB) TakePosition(cursor, request);
    const int field_no = request.Get<std::int16_t>();
    TRecordBytes bytes = TakeBytes(request, cursor.GetRecordBufferSize());
    uint8_t* const record = bytes.data();
    // The record goes back with each result. The methods of the cursor receive it as writable, and
    // the client's copy has to follow what they change in it.
    const auto put = [&](EngineErrorCode result) { reply.Put<uint16_t>(result).PutBytes(record, bytes.size()); };
    int size = 0;
    switch (request.Code()) {
      case REQUEST_OPENBLOB: {
        const TDataCursor::TBlobOpen how{request.Get<uint8_t>() == 2, request.GetFlag(), request.GetFlag(), false};
        const EngineErrorCode result = cursor.OpenBlob(field_no, record, how, size);
        put(result);
        // An older client gets the size and the state and fetches the contents by requests of
        // their own. A newer one gets the contents at once, provided that the opening succeeded.
        if (old) return PutState(reply.Put<int32_t>(size), cursor);
        const TFieldDesc& desc = how.TableFields ? cursor.GetTableFieldDesc(field_no) : cursor.GetFieldDesc(field_no);
        if (result == ENGINE_NONE) PutBlob(reply, cursor, BlobOf(desc, record));
        return;
      }
      case REQUEST_FREEBLOB:
        put(cursor.FreeBlob(field_no, record, request.GetFlag()));
        request.GetFlag();
        return;
      case REQUEST_GETBLOB: {
        const int offset = request.Get<int32_t>(), count = request.Get<int32_t>();
        // The buffer has the length asked for, but only the bytes that were read are sent, with
        // their number before them.
        std::string data(count, '\0');
        put(cursor.GetBlob(field_no, record, offset, count, data.data(), size, request.GetFlag()));
        reply.Put<int32_t>(size).PutBytes(data.data(), size);
        return;
      }
      case REQUEST_PUTBLOB: {
        const int offset = request.Get<int32_t>(), count = request.Get<int32_t>();
        const std::string_view data = request.GetParam(count);
        return put(cursor.PutBlob(field_no, record, offset, count, data.data(), request.GetFlag()));
      }
      case REQUEST_TRUNCATEBLOB:
        size = request.Get<int32_t>();
        return put(cursor.TruncateBlob(field_no, record, size, request.GetFlag()));
      default: put(cursor.GetBlobSize(field_no, record, size, request.GetFlag())); reply.Put<int32_t>(size);
    }
  }

  // --- Whole tables

  TDataCursor::TProgressEvent Progress(RemoteCallbackCode code) {
    // The handler keeps a copy of the code, as it is called after this method has returned. Like
    // those of the two methods below it only tells the client and does not hold up the work for a
    // response.
    return [=, this](TDataCursor&, int percent) { Tell(Callback(code).Put<uint16_t>(percent)); };
  }
  TDataCursor::TStepEvent Steps(RemoteCallbackCode code) {
    return [=, this](TDataCursor&, const std::string& step, int percent) {
      Tell(Callback(code).PutText(step).Put<uint16_t>(percent));
    };
  }
  TDataCursor::TLogEvent Log(RemoteCallbackCode code) {
    return [=, this](TDataCursor&, const std::string& line) { Tell(Callback(code).PutText(line)); };
  }

  TTableDesign TakeDesign(TRemoteMessage& request) const {
    TTableDesign design;
    // The values stand in braces because that fixes their order of reading, which has to be that
    // of the request.
    design.Properties = {request.Get<uint16_t>(),     request.Get<uint16_t>(), request.Get<std::int16_t>(),
                         request.Get<std::int16_t>(), request.GetFlag(),       request.GetText(),
                         request.GetText(),           request.Get<uint16_t>()};
    design.Fields.resize(request.Get<uint16_t>());
    for (TFieldDesc& field : design.Fields) field = TakeFieldDesc(request);
    // The number of secondary indexes comes before the primary index, and their descriptions after
    // it.
    design.Secondary.resize(request.Get<uint8_t>());
    design.Primary = TakeIndexDesc(request);
    for (TIndexDesc& index : design.Secondary) index = TakeIndexDesc(request);
    if (version_ >= 30400) {
      design.Text = TakeIndexDesc(request);
      // A negative count leaves the stop words unset, while 0 sets an empty list. The difference
      // is kept in the design.
      if (const int count = request.Get<int32_t>(); count >= 0)
        for (std::string& word : design.StopWords.emplace(count)) word = request.GetText();
      design.SpaceChars = StrToCharSet(request.GetParam());
      design.IncludeChars = StrToCharSet(request.GetParam());
    }
    design.AllowNoPrimaryKey = request.GetFlag();
    return design;
  }

  void WorkOnTable(TLocalCursor& cursor, TRemoteMessage& request, TRemoteMessage& reply) {
    cursor.SetTableName(request.GetText());
    cursor.SetInMemory(request.GetFlag());
    // Each request for a whole table works with exclusive, writable access, whatever the cursor
    // was set to before.
    cursor.SetExclusive(true);
    cursor.SetReadOnly(false);
    AskForPasswords(cursor);
    switch (request.Code()) {
      case REQUEST_GETDATAHEADER: return PutDataHeader(reply, cursor.GetDataHeader());
      case REQUEST_DELETETABLE: return cursor.DeleteTable();
      case REQUEST_RENAMETABLE: return cursor.RenameTable(request.GetText());
      case REQUEST_CREATETABLE: {
        cursor.SetTemporary(request.GetFlag());
        // The design is read before the flag behind it, so it cannot be an argument of the same
        // call.
        const TTableDesign design = TakeDesign(request);
        return cursor.CreateTable(design, request.GetFlag());
      }
      case REQUEST_RESTRUCTURETABLE: {
        TTableDesign design = TakeDesign(request);
        design.LastAutoInc = request.Get<int32_t>();
        const bool no_backup = request.GetFlag();
        // Each of these conditions reads a flag, so their order is that of the request, and the
        // flag is used up even if no handler is set.
        if (request.GetFlag()) cursor.OnRestructureProgress = Progress(rcRestructureProgress);
        if (request.GetFlag())
          cursor.OnDataLost = [this](TDataCursor&, TDataLoss cause, const std::string& context, bool& go_on,
                                     bool& stop) {
            // Both decisions are sent with their present values and replaced by those of the
            // client. The restructuring waits in the meantime.
            TRemoteMessage answer =
                Ask(Callback(rcDataLost).Put<uint8_t>(cause).PutText(context).PutFlag(go_on).PutFlag(stop));
            go_on = answer.GetFlag();
            stop = answer.GetFlag();
          };
        return cursor.CopyRestructureTable(design, no_backup);
      }
      case REQUEST_REPAIRTABLE: {
        const bool verify_only = request.GetFlag(), accept_owner = request.GetFlag();
        if (request.GetFlag()) cursor.OnRepairProgress = Steps(rcRepairProgress);
        if (request.GetFlag()) cursor.OnRepairLog = Log(rcRepairLog);
        // The last flag is read only from 30800; an older request counts as false.
        reply.PutFlag(cursor.VerifyRepairTable(verify_only, accept_owner, version_ >= 30800 && request.GetFlag()));
        return;
      }
      default:
        if (request.GetFlag()) cursor.OnUpgradeProgress = Steps(rcUpgradeProgress);
        if (request.GetFlag()) cursor.OnUpgradeLog = Log(rcUpgradeLog);
        cursor.UpgradeTable();
    }
  }

  // --- Statements

  void PutKind(TRemoteMessage& reply, SQLStatementKind kind, bool live = false, bool all = false) const {
    // The live flag fills two places in the reply. The flag for all columns follows from 30600.
    reply.Put<uint8_t>(kind).PutFlag(live).PutFlag(live);
    if (version_ >= 30600) reply.PutFlag(all);
  }

  void PutResult(TRemoteMessage& reply, TServedStatement& served, TLocalCursor& cursor) {
    // From 30600 a live result is entered under its real database, so it shares its key in
    // PutOpened with other cursors of the same table. Other results are counted under
    // Remote_Query.
    const bool live = served.Statement->LiveResult, named = live && version_ >= 30600;
    if (named) reply.PutText(served.Database);
    TServedCursor& result = AddCursor(reply, nullptr, named ? served.Database : "Remote_Query");
    // AddCursor has just given out this handle, so it is still the last one.
    served.Result = last_handle_;
    // The entry comes without a cursor of its own, since the statement owns it. PutOpened uses the
    // pointer and must come later.
    result.Cursor = &cursor;
    reply.PutText(cursor.GetTableName()).PutFlag(cursor.IsExclusive()).PutFlag(cursor.IsInMemory());
    reply.PutFlag(cursor.IsTemporary()).PutFlag(cursor.IsQueryResult()).PutFlag(cursor.IsQuerySource());
    PutOpened(reply, result);
    // The columns of the query follow only for a live result. From 30600 they are left out too if
    // the query selects all of them.
    if (!live || (named && served.Statement->SelectAll)) return;
    reply.Put<uint16_t>(cursor.GetFieldCount());
    for (int i = 1; i <= cursor.GetFieldCount(); ++i) {
      const TFieldDesc& desc = cursor.GetFieldDesc(i);
      PutFieldDesc(reply, desc);
      const std::string tree = WriteExpressionTree(desc.Expression);
      if (desc.Computed && version_ >= 30800) reply.Put<int32_t>(tree.size()).PutText(tree);
    }
  }

  void PutResultInfo(TRemoteMessage& reply, TServedStatement& served, TLocalCursor* result) {
    // An earlier result loses its handle before a new one is given out. The exchange leaves 0, so
    // the same handle is not erased twice.
    cursors_.erase(std::exchange(served.Result, 0));
    const TLocalStatement& statement = *served.Statement;
    PutKind(reply, statement.Kind, statement.LiveResult, statement.SelectAll);
    // From 30900 a SELECT has its result described here, and the cursor must not be null then.
    // Below that PutResult is left to Execute.
    if (version_ >= 30900 && statement.Kind == skSelect) PutResult(reply, served, *result);
  }

  void Prepare(TServedStatement& served, TRemoteMessage& request, TRemoteMessage& reply) {
    // Done before the new text is prepared, so no handle leads to a cursor of the old text.
    cursors_.erase(std::exchange(served.Result, 0));
    const std::string_view text = request.GetParam(request.Get<int32_t>());
    // One semicolon anywhere in the text is enough, so a single statement that ends with one is
    // treated as a script too.
    served.Script = text.find(';') != text.npos;
    served.Statement->RequestLive = request.GetFlag();
    served.Statement->SetMaxRowCount(request.Get<int32_t>());
    // The wish for a live result and the limit of rows have to be set before the text is prepared.
    served.Statement->Prepare(text);
    PutResultInfo(reply, served, served.Statement->MasterQuery().ResultCursor);
  }

  // The statements of a script are told of afterwards: what has become of the transaction, and the last one.
  void Execute(TServedStatement& served, TRemoteMessage& request, TRemoteMessage& reply) {
    TLocalStatement& statement = *served.Statement;
    // From 30900 the parameters come with this request. Below that they stay as
    // REQUEST_SETSTMTPARAMS left them.
    if (version_ >= 30900) TakeParameters(served, request);
    // Removes the handler of an earlier run, which this request may not want.
    statement.OnProgress = nullptr;
    if (request.GetFlag())
      statement.OnProgress = [this](TQueryStatement&, int percent, bool& abort) {
        abort = Ask(Callback(rcQueryProgress).Put<uint16_t>(percent).PutFlag(abort)).GetFlag();
      };
    const bool was_in_transaction = statement.Database()->InTransaction();
    const auto tell_transaction = [&] {
      // Only a script is told of, and only if it ends in another state than it began: one that
      // starts a transaction and leaves it open is reported as skStartTransaction, one that ends
      // the transaction it found as skCommit.
      if (!served.Script || statement.Database()->InTransaction() == was_in_transaction) return;
      TRemoteMessage info = Callback(rcResultInfo);
      PutKind(info, was_in_transaction ? skCommit : skStartTransaction);
      Tell(info);
    };
    TLocalCursor* result = nullptr;
    try {
      result = statement.Execute(served.Parameters);
    } catch (const EEngineError&) {
      // The statements before the failing one may have changed the transaction, so the client has
      // to learn of it before the error, which Answer then sends as the reply.
      tell_transaction();
      throw;
    }
    tell_transaction();
    // From 30900 a live result was already described when the text was prepared, so a single
    // statement needs no further information. A script, or a result that is not live, gets a
    // callback with the new one.
    const bool same_result = version_ >= 30900 && statement.LiveResult;
    if (served.Script || (result && !same_result)) {
      TRemoteMessage info = Callback(rcResultInfo);
      PutResultInfo(info, served, result);
      Tell(info);
    }
    reply.Put<double>(statement.ExecutionTime).Put<int32_t>(statement.RowsAffected);
    // From 30900 the client knows the result from preparing or from the callback, and the state is
    // enough. An older one gets the whole description here.
    if (result) version_ >= 30900 ? PutState(reply, *result) : PutResult(reply, served, *result);
  }

  TLoopbackServer& server_;
  const std::int64_t version_;
  // Held for as long as a connection runs, so the members below are used by one connection at a
  // time.
  std::mutex busy_;
  TPeer* peer_ = nullptr;
  std::vector<TRemoteMessage>* replies_ = nullptr;  // to the request under way
  bool logged_in_ = false;
  // One counter serves databases, statements, cursors and filters. The first handle is 1, which
  // leaves 0 free to mean none, or all filters.
  int32_t last_handle_ = 0;
  // Members are destroyed in reverse order: the cursors go first, then the statements and
  // databases, and the session that opened them last.
  TDataSession session_;
  std::map<int32_t, TServedDatabase> databases_;
  std::map<int32_t, TServedStatement> statements_;
  std::map<int32_t, TServedCursor> cursors_;
};

TLoopbackServer::TLoopbackServer(std::int64_t version)
    : version_(version), server_(std::make_unique<TScriptedServer>([this](TPeer& peer, int) { Serve(peer); })) {}

// The server goes first, while the sessions, the mutex and the other members that Serve works with
// still exist.
TLoopbackServer::~TLoopbackServer() { server_.reset(); }

TRemoteSettings TLoopbackServer::ClientSettings(bool compressed) const {
  TRemoteSettings settings;
  settings.RemotePort = Port();
  settings.RemoteUser = User;
  settings.RemotePassword = Password;
  settings.Uncompressed = !compressed;
  return settings;
}

void TLoopbackServer::Serve(TPeer& peer) {
  TRemoteMessage greeting = peer.Receive(), reply;
  while (silent_) peer.Receive();
  // Read past, to reach the values behind it.
  greeting.Get<std::int64_t>();
  TServedSession* session = nullptr;
  {
    const std::lock_guard lock(mutex_);
    if (greeting.Code() == REQUEST_RECONNECT) {
      // The client's number is the count of sessions after its own was added, so the first has
      // number 1 and index 0. An unknown number makes at throw.
      session = sessions_.at(greeting.Get<int32_t>() - 1).get();
    } else {
      session = sessions_.emplace_back(std::make_unique<TServedSession>(*this)).get();
      reply.Put<int32_t>(sessions_.size());
      // The version is told only if it is above 30300.
      if (version_ > 30300) reply.Put<std::int64_t>(version_);
    }
  }
  peer.Send(reply);
  // Set after the reply to the greeting has gone out, so it applies from the next message on.
  peer.Compressed = !greeting.GetFlag();
  // Called without the mutex, since Answer locks it for each request and other connections need it
  // meanwhile. The pointer stays good when sessions are added, because each session is held by a
  // pointer of its own.
  session->Run(peer);
}

// Lets the given number of requests pass and breaks at the one after them, once. With 0 it is the
// very next request.
void TLoopbackServer::BreakAt(int skip, TBreak how) {
  const std::lock_guard lock(mutex_);
  break_in_ = skip;
  break_ = how;
}

bool TLoopbackServer::HasBroken() {
  const std::lock_guard lock(mutex_);
  // The count falls below 0 at the moment the break is taken, which is before the connection is
  // actually given up.
  return break_in_ < 0;
}

std::vector<TLoopbackServer::TExchange> TLoopbackServer::TakeExchanges() {
  const std::lock_guard lock(mutex_);
  // Hands over the exchanges and empties the list under one lock, so none is lost or returned
  // twice.
  return std::exchange(exchanges_, {});
}
