/*
 * Does a cursor's work by requests to a server, where server_cursor_ is the handle of its
 * counterpart. Many requests carry the client's position, and many replies bring a new state,
 * which ReadCursorState stores. Parameters have no names, so each method must put and read them in
 * the order that the protocol has. table_ is set only while the cursor is open, and a handler that
 * runs during SendRequest may close it. Records that came ahead of need wait in saved_reply_ until
 * a request may move the server's cursor.
 */
#include "db/remote/remote_cursor.h"

#include <algorithm>
#include <cstring>

#include "db/expression/expression_transfer.h"
#include "platform/core/meanwhile.h"

// Requests and callbacks, opening, moving and records.

namespace {

// Whether a request leaves the server's cursor where it is.
bool KeepsReadAhead(std::uint16_t code) {
  // SendRequest drops the saved records for a code that is not listed here. Leaving one out costs
  // at most another request, but listing one that moves the cursor would let outdated records be
  // served. The two ranges rest on the numeric order of the codes.
  return code == REQUEST_CLONECURSOR || code == REQUEST_FLUSHBUFFERS || code == REQUEST_TEXTINDEXPARAMS ||
         (code >= REQUEST_WRITEUNLOCKTABLE && code <= REQUEST_GETDATAHEADER) ||
         (code >= REQUEST_SUPPRESSAUTOINC && code <= REQUEST_ADDCALLBACKFILTER);
}

}  // namespace

// The base class uses *directory before the pointer is moved into directory_. If
// server_cursor_given is set, the caller must store the handle itself, as CloneCursor does.
TRemoteCursor::TRemoteCursor(std::shared_ptr<TRemoteDirectory> directory, bool server_cursor_given)
    : TDataCursor(*directory), directory_(std::move(directory)) {
  if (!server_cursor_given) server_cursor_ = SendRequest(directory_->Request(REQUEST_CREATECURSOR)).Get<std::int32_t>();
}

// Closing comes before freeing, since both requests name the same handle. For a query result
// neither is sent.
TRemoteCursor::~TRemoteCursor() {
  CloseCursor();
  if (!query_result_) Link().Release(Request(REQUEST_FREECURSOR));
}

// --- Requests ------------------------------------------------------------------------------------------------------

TRemoteMessage TRemoteCursor::Request(RemoteRequestCode code) const {
  return TRemoteMessage(code).Put<std::int32_t>(server_cursor_);
}

TRemoteMessage TRemoteCursor::RequestAt(RemoteRequestCode code) const {
  TRemoteMessage request = Request(code);
  PutPosition(request);
  return request;
}

// Names the table besides the cursor, which GetDataHeader needs while the cursor is closed.
TRemoteMessage TRemoteCursor::RequestForTable(RemoteRequestCode code) const {
  return Request(code).PutText(table_name_).PutFlag(in_memory_);
}

void TRemoteCursor::PutPosition(TRemoteMessage& request) const {
  // Only the key bytes that the current order uses are sent, not the whole of position_key_.
  request.PutBytes(position_key_.data(), static_cast<std::size_t>(GetKeySize())).PutFlag(at_begin_).PutFlag(at_end_);
}

// Without a record, zeros of the full record size are sent, so that the parameter has the same
// length either way.
void TRemoteCursor::PutRecord(TRemoteMessage& request, const std::uint8_t* record) const {
  if (record)
    request.PutBytes(record, record_.size());
  else
    request.PutText(std::string(record_.size(), '\0'));
}

TRemoteMessage TRemoteCursor::SendRequest(const TRemoteMessage& request) {
  // This happens before sending, so the saved records are gone even if the request raises.
  if (!KeepsReadAhead(request.Code())) saved_reply_ = TRemoteMessage();
  return Link().PerformRequest(
      request, [this](auto code, auto& arguments, auto& answer) { ServeCallback(code, arguments, answer); });
}

void TRemoteCursor::SendAndReadState(const TRemoteMessage& request) {
  TRemoteMessage reply = SendRequest(request);
  ReadCursorState(reply);
}

// Answers a question of the server while a request is under way. Where an answer is due, a refusal
// is set first, so that one is there even if a handler or a damaged argument raises. The later
// call of say replaces it.
void TRemoteCursor::ServeCallback(RemoteCallbackCode code, TRemoteMessage& arguments, TRemoteLink::TAnswer& answer) {
  const auto say = [&](bool yes) -> TRemoteMessage& { return answer.emplace(REQUEST_CALLBACKRESPONSE).PutFlag(yes); };
  const auto progress = [&](const TProgressEvent& event) { Tell(event, arguments.Get<std::uint16_t>()); };
  const auto step = [&](const TStepEvent& event) {
    // The text is read in a statement of its own because C++ does not fix the order in which
    // arguments of a call are evaluated, and the number lies behind the text.
    const std::string text = arguments.GetText();
    Tell(event, text, arguments.Get<std::uint16_t>());
  };
  switch (code) {
    case rcPassword:
      say(false);
      say(RequestPassword());
      return;
    case rcFilter: {
      say(false);
      // A record of another size than this cursor's raises here, before the filter can see it. The
      // pointer leads into arguments and is good only as long as that message.
      const auto* record = reinterpret_cast<const std::uint8_t*>(arguments.GetParam(record_.size()).data());
      say(AskFilter(record, arguments.Get<std::int32_t>()));
      return;
    }
    case rcDataLost: {
      say(false).PutFlag(false);
      // A cause above dlConversion is taken as dlConversion, so a server's unknown number does not
      // reach the handlers.
      const auto cause = static_cast<TDataLoss>(std::min<std::uint8_t>(arguments.Get<std::uint8_t>(), dlConversion));
      const std::string context = arguments.GetText();
      bool go_on = arguments.GetFlag(), stop_asking = arguments.GetFlag();
      Tell(OnDataLost, cause, context, go_on, stop_asking);
      say(go_on).PutFlag(stop_asking);
      return;
    }
    case rcRepairProgress: return step(OnRepairProgress);
    case rcUpgradeProgress: return step(OnUpgradeProgress);
    case rcRepairLog: return Tell(OnRepairLog, arguments.GetText());
    case rcUpgradeLog: return Tell(OnUpgradeLog, arguments.GetText());
    case rcIndexProgress: return progress(OnIndexProgress);
    case rcCopyProgress: return progress(OnCopyProgress);
    case rcOptimizeProgress: return progress(OnOptimizeProgress);
    case rcRestructureProgress: return progress(OnRestructureProgress);
    case rcImportProgress: return progress(OnImportProgress);
    case rcExportProgress: return progress(OnExportProgress);
    // An unknown callback is passed over without an error, and no answer is set for it.
    default: return;
  }
}

// --- Replies -------------------------------------------------------------------------------------------------------

EngineErrorCode TRemoteCursor::ReadResult(TRemoteMessage& reply) {
  return static_cast<EngineErrorCode>(reply.Get<std::uint16_t>());
}

// The key's size is not checked against the index: some replies tell the index only behind the state.
void TRemoteCursor::ReadCursorState(TRemoteMessage& reply) {
  if (!table_) Raise(ENGINE_NOCURRREC);  // a handler has closed it
  position_no_ = reply.Get<std::int32_t>();
  physical_record_ = reply.Get<std::int32_t>();
  record_count_ = reply.Get<std::int32_t>();
  if (position_no_ < 0 || record_count_ < 0 || position_no_ > MaxRecords || record_count_ > MaxRecords)
    RaiseDamagedReply();
  // The table's counters lie between the cursor's numbers and its key, so this call has to stay in
  // this place.
  table_->ReadRemoteCounters(reply);
  const std::string_view key = reply.GetParam();
  if (key.size() > position_key_.size()) RaiseDamagedReply();
  // A shorter key is padded with zeros, so nothing of a longer one before it remains: after a key
  // of 4 bytes, all from byte 4 on is zero.
  std::fill(std::copy(key.begin(), key.end(), position_key_.begin()), position_key_.end(), std::uint8_t{0});
  at_begin_ = reply.GetFlag();
  at_end_ = reply.GetFlag();
}

// With any result but ENGINE_NONE no record is read from the reply: the buffer is cleared and
// record_ keeps what it had. On success record_ is filled even when buffer is null, and later
// calls without a buffer send it.
void TRemoteCursor::ReadRecord(TRemoteMessage& reply, EngineErrorCode result, std::uint8_t* buffer) {
  if (result != ENGINE_NONE) {
    if (buffer) ClearRecordBuffer(buffer);
    return;
  }
  reply.GetBytes(record_.data(), record_.size());
  if (buffer) std::memcpy(buffer, record_.data(), record_.size());
}

void TRemoteCursor::ReadCursorInfo(TRemoteMessage& reply) {
  // The client must not free the cursor, so this comes before anything that can raise.
  query_result_ = true;
  server_cursor_ = reply.Get<std::int32_t>();
  table_name_ = reply.GetText();
  // query_result_ gets its real value here, as the fourth of the five flags. If an earlier one is
  // missing, it stays true and the destructor sends nothing.
  for (bool* flag : {&exclusive_, &in_memory_, &temporary_, &query_result_, &query_source_}) *flag = reply.GetFlag();
}

void TRemoteCursor::ReadFieldDefs(TRemoteMessage& reply) {
  const int count = reply.Get<std::uint16_t>();
  if (count > MaxFields) RaiseDamagedReply();
  std::vector<TFieldDesc> fields;
  for (int i = 0; i < count; ++i) {
    TFieldDesc& field = fields.emplace_back(TakeFieldDesc(reply));
    if (!field.Computed) {
      CheckStoredField(field, table_->Header.RecordSize);
    } else if (GetServerVersion() >= 30800) {
      // Such a server puts the size of the expression before it, as a parameter of its own. A
      // negative size becomes huge in the cast and matches no parameter, so GetParam raises.
      const auto size = static_cast<std::size_t>(reply.Get<std::int32_t>());
      // expressions_ keeps the tree alive, and the field has only a plain pointer to it.
      field.Expression = expressions_.emplace_back(ReadExpressionTree(reply.GetParam(size))).get();
    }
  }
  SetFieldDefs(fields);
}

// --- Opening and closing -------------------------------------------------------------------------------------------

void TRemoteCursor::OpenCursor() {
  if (IsOpen()) return;
  TRemoteMessage reply = SendRequest(
      Request(REQUEST_OPENCURSOR).PutText(table_name_).PutFlag(exclusive_).PutFlag(read_only_).PutFlag(in_memory_));
  OpenFrom(reply);
}

// Most servers send a table's headers only with its first open cursor. The headers begin with a flag, and the state
// that follows them with a number, so the first parameter tells whether they have come.
void TRemoteCursor::OpenFrom(TRemoteMessage& reply) {
  const std::int64_t version = GetServerVersion();
  table_ = directory_->UseTable(table_name_, in_memory_);
  try {
    // The look ahead is made on a copy, so the position in reply does not move.
    const bool has_headers = TRemoteMessage(reply).GetParam().size() == 1;
    // A table without fields has not been filled yet, so its headers must be read from this reply.
    if (table_->Fields.empty()) {
      table_->ReadRemoteHeaders(reply, version);
    } else if (has_headers) {
      TRemoteTable again;  // to read past them: an open table has not changed its structure
      again.ReadRemoteHeaders(reply, version);
    }
    layout_ = table_->Layout();
    read_only_ = read_only_ || table_->ReadOnly;
    // SelectIndex builds its key info with language_id_, so this has to be set before it is called
    // below.
    language_id_ = table_->Header.LanguageID;
    sort_id_ = table_->Header.SortID;
    ReadCursorState(reply);
    SelectIndex(reply.Get<std::uint8_t>());
    LoadTableFieldDefs();
  } catch (...) {
    // The server's cursor is open by now, so forgetting the table here would not be enough. Except
    // for a query result, CloseCursor tells the server too.
    CloseCursor();
    throw;
  }
}

// Makes an index, or with RecordOrder none, the current order. The key info is built apart and
// moved in only when it is complete, so a damaged number leaves the former order in place. key_
// points into this cursor's own key_info_, or is null in record order.
void TRemoteCursor::SelectIndex(int index_no) {
  if (index_no != RecordOrder) {
    if (index_no > GetIndexCount()) RaiseDamagedReply();
    auto info = MakeKeyInfo(index_no, GetIndexDesc(index_no), table_->Fields, language_id_);
    if (!info) RaiseDamagedReply();
    key_info_ = std::move(*info);
  }
  key_ = index_no == RecordOrder ? nullptr : &key_info_;
  index_no_ = index_no;
}

std::unique_ptr<TDataCursor> TRemoteCursor::CloneCursor() {
  TRemoteMessage reply = SendRequest(RequestAt(REQUEST_CLONECURSOR));
  const auto handle = reply.Get<std::int32_t>();
  auto clone = std::make_unique<TRemoteCursor>(directory_, true);
  // The clone owns the handle before OpenFrom can raise, so its destructor frees the server's
  // cursor if opening fails.
  clone->server_cursor_ = handle;
  // OpenFrom looks the table up by name, so the settings have to be copied before it.
  CopySettingsTo(*clone);
  clone->OpenFrom(reply);
  CopyFieldDefsTo(*clone);
  CopyFiltersTo(*clone);
  // The copied field definitions may point into these trees. Sharing them lets the clone outlive
  // this cursor.
  clone->expressions_ = expressions_;
  clone->range_active_ = range_active_;
  return clone;
}

// A second call does nothing, since ForgetTable has reset table_. The destructor counts on this
// when the cursor is closed already.
void TRemoteCursor::CloseCursor(bool) {
  if (!table_) return;
  if (!query_result_) Link().Release(Request(REQUEST_CLOSECURSOR));
  ForgetTable();
}

// Puts the client's side back to the closed state without a request. server_cursor_ stays, so the
// same cursor can be opened again.
void TRemoteCursor::ForgetTable() {
  TDataCursor::ForgetTable();
  table_.reset();
  saved_reply_ = TRemoteMessage();
  blobs_.clear();
  replaced_.clear();
  filters_.clear();
  expressions_.clear();
  position_no_ = physical_record_ = record_count_ = 0;
  at_begin_ = at_end_ = false;
}

void TRemoteCursor::SetSuppressAutoInc(bool on, bool force) {
  if ((!has_auto_inc_ && !force) || on == suppress_auto_inc_) return;
  SendRequest(Request(REQUEST_SUPPRESSAUTOINC).PutFlag(on));
  // The flag changes only after the server has agreed, so a failed call can be repeated and is not
  // taken for done.
  suppress_auto_inc_ = on;
}

TDataHeader TRemoteCursor::GetDataHeader() {
  if (IsOpen()) return table_->Header;
  TRemoteMessage reply = SendRequest(RequestForTable(REQUEST_GETDATAHEADER));
  return TakeDataHeader(reply);
}

// --- Indexes, keys and ranges --------------------------------------------------------------------------------------

void TRemoteCursor::SetIndexName(const std::string& name) {
  // A negative number means no match, so a name that is not found still goes to the server, which
  // decides about it.
  if (const int given = FindIndex(name); given >= 0 && given == index_no_) return;
  TRemoteMessage reply = SendRequest(RequestAt(REQUEST_SETINDEXNAME).PutText(name));
  const int before = index_no_;
  // In this reply the index comes before the state, the other way round than in OpenFrom.
  SelectIndex(reply.Get<std::uint8_t>());
  // A range belongs to one index, so it ends with a change of index but lasts if the server has
  // kept the same one.
  if (index_no_ != before) range_active_ = false;
  ReadCursorState(reply);
}

bool TRemoteCursor::FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found) {
  if (InRecordOrder() || !key) return false;
  TRemoteMessage request = RequestAt(REQUEST_FIND);
  request.PutBytes(key, key_->Desc.KeySize).Put<std::int32_t>(search.FieldCount).PutFlag(search.Nearest);
  // The partial length travels in one byte, so 300 is sent as 255. The last flag asks for the
  // record, and is set only if there is a buffer for it.
  TRemoteMessage reply = SendRequest(request.Put<std::uint8_t>(std::min(search.PartialLength, 255)).PutFlag(found));
  const bool hit = reply.GetFlag();
  ReadCursorState(reply);
  // The record is read whenever it was asked for, whatever hit says, so ENGINE_NONE is passed
  // here.
  if (found) ReadRecord(reply, ENGINE_NONE, found);
  return hit;
}

void TRemoteCursor::SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key,
                             int end_field_count) {
  if (InRecordOrder()) return;
  TRemoteMessage request = RequestAt(REQUEST_SETRANGE);
  const auto put = [&](const std::uint8_t* key, int field_count, bool end) {
    std::array<std::uint8_t, KeyBufferSize> edge{};
    // A missing edge is sent as a filled key with a field count of 0. The fill flag is true for
    // the end of an ascending index and for the start of a descending one, and false in the other
    // two cases.
    if (!key) FillKey(edge.data(), 0, end != key_->Desc.Descending);
    request.PutBytes(key ? key : edge.data(), key_->Desc.KeySize).Put<std::int32_t>(key ? field_count : 0);
  };
  put(start_key, start_field_count, false);
  put(end_key, end_field_count, true);
  SendAndReadState(request);
  range_active_ = true;
}

void TRemoteCursor::ResetRange() {
  if (InRecordOrder()) return;
  SendAndReadState(RequestAt(REQUEST_RESETRANGE));
  range_active_ = false;
}

// --- Position ------------------------------------------------------------------------------------------------------

void TRemoteCursor::SetToBegin() { SendAndReadState(Request(REQUEST_SETTOBEGIN)); }
void TRemoteCursor::SetToEnd() { SendAndReadState(Request(REQUEST_SETTOEND)); }
void TRemoteCursor::Refresh() { SendAndReadState(RequestAt(REQUEST_REFRESH)); }

// The protocol has no request for MoveBy, so the cursor takes single steps. Before the first record, and behind the
// last one, the first step only comes back to that record.
void TRemoteCursor::MoveBy(int count) {
  if (count == 0) return;
  const bool forward = count > 0;
  // With at_begin_ set, a count of 3 takes 4 steps: the first comes to record 1 and the others
  // reach record 4.
  int steps = std::abs(count) + (forward ? at_begin_ : at_end_);
  // Lets one reply bring the records for many steps: 5 steps ask for 5 records, 5000 steps for
  // 1024 at a time.
  const TMeanwhile<int> at_once(ReadAheadCount, std::min(steps, 1024));
  // The loop ends quietly at the first result other than ENGINE_NONE, so a count that is too large
  // stops at the edge.
  while (steps-- > 0 && (forward ? GetNextRecord(nullptr) : GetPriorRecord(nullptr)) == ENGINE_NONE) {
  }
}

bool TRemoteCursor::SetToRecordNumber(int number) {
  SendAndReadState(Request(REQUEST_SETTORECNO).Put<std::int32_t>(number));
  // A number of 0 or less is never found, even if position_no_ happens to equal it.
  return number > 0 && position_no_ == number;
}

EngineErrorCode TRemoteCursor::SetToCursor(TDataCursor& given) {
  // A cursor of another kind makes this cast throw std::bad_cast.
  const auto& other = dynamic_cast<const TRemoteCursor&>(given);
  TRemoteMessage request = RequestAt(REQUEST_SETTOCURSOR);
  // The request holds this cursor's position, then the other's handle, then the other's position.
  other.PutPosition(request.Put<std::int32_t>(other.server_cursor_));
  TRemoteMessage reply = SendRequest(request);
  const EngineErrorCode result = ReadResult(reply);
  ReadCursorState(reply);
  return result;
}

EngineErrorCode TRemoteCursor::ReadAhead(RemoteRequestCode code, std::uint8_t* buffer) {
  // A reply holds a result, a state and a record for each step, and one call reads one such group.
  // It is taken out of saved_reply_ first, so nothing stays behind if reading raises. If it holds
  // three records and no more, three calls use it up and the fourth sends a request.
  TRemoteMessage reply = std::exchange(saved_reply_, TRemoteMessage());
  // What was saved serves only the same direction, and only while the link's change count stands
  // as it did when the reply came.
  if (reply.Remaining() == 0 || saved_code_ != code || saved_changes_ != Link().GetChangeCount()) {
    // RequestAt sends the position of the record last handed out, so the server need not be at the
    // same place. At least one record is asked for, even if ReadAheadCount is 0.
    reply = SendRequest(RequestAt(code).Put<std::int32_t>(std::max(ReadAheadCount, 1)));
    saved_code_ = code;
    saved_changes_ = Link().GetChangeCount();
  }
  const EngineErrorCode result = ReadResult(reply);
  ReadCursorState(reply);
  ReadRecord(reply, result, buffer);
  // After any other result the rest of the reply is dropped, and the next call asks the server
  // again.
  if (result == ENGINE_NONE) saved_reply_ = std::move(reply);
  return result;
}

EngineErrorCode TRemoteCursor::GetNextRecord(std::uint8_t* buffer) { return ReadAhead(REQUEST_GETNEXTRECORD, buffer); }
EngineErrorCode TRemoteCursor::GetPriorRecord(std::uint8_t* buffer) {
  return ReadAhead(REQUEST_GETPRIORRECORD, buffer);
}

// On entry count is the number of records that buffers has room for, and on return the number that
// came. record_ is left as it was.
EngineErrorCode TRemoteCursor::ReadRecordBlock(int& count, std::uint8_t* buffers) {
  TRemoteMessage reply = SendRequest(RequestAt(REQUEST_READRECORDBLOCK).Put<std::int32_t>(count));
  const EngineErrorCode result = ReadResult(reply);
  ReadCursorState(reply);
  const auto read = reply.Get<std::int32_t>();
  const std::string_view records = reply.GetParam();
  const std::size_t size = static_cast<std::size_t>(read) * record_.size();
  // A negative number makes size meaningless, but it is refused before anything is copied. Three
  // records of 100 bytes need at least 300 bytes in the reply.
  if (read < 0 || read > count || records.size() < size) RaiseDamagedReply();
  records.copy(reinterpret_cast<char*>(buffers), size);
  count = read;
  return result;
}

void TRemoteCursor::GetBookmark(std::uint8_t* bookmark) {
  // No request is needed, since the last state has both forms: the record's number in record
  // order, otherwise its key.
  if (InRecordOrder())
    Store<std::int32_t>(bookmark, physical_record_);
  else
    std::copy_n(position_key_.begin(), GetKeySize(), bookmark);
}

bool TRemoteCursor::SetToBookmark(const std::uint8_t* bookmark) {
  TRemoteMessage request = Request(REQUEST_SETTOBOOKMARK);
  request.PutBytes(bookmark, static_cast<std::size_t>(GetKeySize()));
  // The two flags are resync and locked. Without resync the answer tells whether the record is still there.
  TRemoteMessage reply = SendRequest(request.PutFlag(false).PutFlag(false));
  const bool found = reply.GetFlag();
  ReadCursorState(reply);
  return found;
}

// --- Records -------------------------------------------------------------------------------------------------------

EngineErrorCode TRemoteCursor::GetCurrentRecord(std::uint8_t* buffer, bool lock) {
  if (lock && !buffer) GetCurrentRecord(nullptr, false);  // the server locks only a record that it gets unchanged
  TRemoteMessage request = RequestAt(REQUEST_GETCURRECORD);
  // Without a buffer the record last read is sent, which the call above has just renewed if a lock
  // is wanted.
  PutRecord(request, buffer ? buffer : record_.data());
  TRemoteMessage reply = SendRequest(request.PutFlag(lock));
  const EngineErrorCode result = ReadResult(reply);
  ReadCursorState(reply);
  ReadRecord(reply, result, buffer);
  // The state just read names the record, so this has to come after ReadCursorState. UnlockRecord
  // needs the number later.
  if (result == ENGINE_NONE && lock) locked_record_ = physical_record_;
  return result;
}

// Sends a record to be stored. After a lost reply nobody knows whether the server has stored it. If it has, it has
// freed the record's BLOBs, and refuses a second try with 10030. That is no news for the caller, who gets the error of
// the lost reply again.
TRemoteMessage TRemoteCursor::SendPost(const TRemoteMessage& request) {
  // The mark is taken and cleared before sending, so success or an unrelated error ends the
  // matter. After a lost reply, ENGINE_INVALIDBLOBHANDLE sets it again and is raised as
  // ENGINE_REMOTECOMMLOST; without one before, it goes to the caller unchanged.
  const bool again = std::exchange(post_lost_, false);
  try {
    return SendRequest(request);
  } catch (const EEngineError& error) {
    post_lost_ = error.ErrorCode == ENGINE_REMOTECOMMLOST || (again && error.ErrorCode == ENGINE_INVALIDBLOBHANDLE);
    if (post_lost_ && error.ErrorCode != ENGINE_REMOTECOMMLOST) {
      TEngineErrorContext context;
      context.ServerName = Link().GetServerName();
      RaiseEngineError(ENGINE_REMOTECOMMLOST, context);
    }
    throw;
  }
}

void TRemoteCursor::AppendRecord(std::uint8_t* buffer, bool resync) {
  CheckWritable();
  TRemoteMessage request = RequestAt(REQUEST_APPENDRECORD);
  PutRecord(request, buffer);
  SaveBlobs(request.PutFlag(resync), buffer);
  TRemoteMessage reply = SendPost(request);
  // Reached only if the post has succeeded. It comes before ReadCursorState, which can still raise
  // although the record is stored.
  EndSavingBlobs(buffer);
  ReadCursorState(reply);
}

void TRemoteCursor::ModifyRecord(std::uint8_t* buffer, bool unlock, bool resync) {
  CheckWritable();
  TRemoteMessage request = RequestAt(REQUEST_MODIFYRECORD);
  PutRecord(request, buffer);
  SaveBlobs(request.PutFlag(unlock).PutFlag(resync), buffer);
  TRemoteMessage reply = SendPost(request);
  EndSavingBlobs(buffer);
  // The server has dropped the lock along with the change, so no unlock request must follow.
  if (unlock) locked_record_ = 0;
  ReadCursorState(reply);
}

void TRemoteCursor::DeleteRecord(const std::uint8_t* buffer, bool resync) {
  CheckWritable();
  // Reads the record into record_, which is sent below in place of a buffer. If there is no
  // current record, this raises and nothing is deleted.
  if (!buffer) CheckResult(GetCurrentRecord(nullptr, false));
  TRemoteMessage request = RequestAt(REQUEST_DELETERECORD);
  PutRecord(request, buffer ? buffer : record_.data());
  TRemoteMessage reply = SendRequest(request.PutFlag(resync));
  ForgetBlobs(false);
  // This has to come before ReadCursorState, which replaces physical_record_ with that of the
  // record now current.
  if (locked_record_ == physical_record_) locked_record_ = 0;
  ReadCursorState(reply);
}

void TRemoteCursor::CancelRecord() {
  // The record is given up, so the next post is a new one and not a second try.
  post_lost_ = false;
  // Servers before 30900 are not sent REQUEST_CANCELRECORD; with them only the lock is released.
  if (GetServerVersion() < 30900) return UnlockRecord();
  Link().Release(Request(REQUEST_CANCELRECORD));
  locked_record_ = 0;
}

void TRemoteCursor::UnlockRecord() {
  if (locked_record_ == 0) return;
  // The locked record is named by its number, because the cursor may have moved on since.
  Link().Release(RequestAt(REQUEST_WRITEUNLOCKRECORD).Put<std::int32_t>(locked_record_));
  locked_record_ = 0;
}

void TRemoteCursor::FlushBuffers(bool always, const TDataTable::TFlush& what) {
  TRemoteMessage request = Request(REQUEST_FLUSHBUFFERS);
  // The five flags go in this fixed order. KeepsReadAhead lists this request, so saved records
  // outlast a flush.
  for (const bool flag : {always, what.Trim, what.DataHeader, what.IndexHeader, what.BlobHeader}) request.PutFlag(flag);
  SendRequest(request);
}
