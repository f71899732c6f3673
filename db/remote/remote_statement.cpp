/*
 * Prepares and runs SQL on the server under one statement handle, which the constructor fetches
 * and the destructor gives back. Prepare sends the text and learns the kind of statement; Execute
 * sends the parameters, runs it and returns a cursor that the statement owns, or null for anything
 * but a SELECT. Depending on the server's version, that cursor is built from the reply to the
 * preparation or from the reply to the execution. Callbacks that come in during a request end in
 * ServeCallback, which can replace the kind and the result.
 */
#include "db/remote/remote_statement.h"

#include <algorithm>

#include "platform/core/text.h"

namespace {

// Describes a parameter as a field that would hold its value. A text that is too long for a text field travels as a
// BLOB.
TFieldDesc DescribeParameter(const TExpValue& value) {
  TFieldDesc desc;
  desc.Type = value.Type;
  desc.SubType = value.SubType;
  desc.Decimals = desc.DataDecimals = value.Scale;
  if (value.Type == eftString || value.Type == eftBytes || value.Type == eftVarBytes) {
    if (value.Text.size() <= MaxFieldSize) {
      desc.Size = static_cast<std::uint8_t>(value.Text.size());
    } else {
      desc.SubType = value.Type == eftString ? estMemo : estNone;
      desc.Type = eftBlob;
    }
  }
  SetFieldDataSize(desc);
  return desc;
}

void PutParameters(TRemoteMessage& request, std::span<const TExpValue> values) {
  if (values.size() > MaxFields) RaiseEngineError(ENGINE_FLDLIMIT);
  request.Put<std::int16_t>(values.size());
  // Each value takes its data size and one byte in front, so sizes 4 and 10 get the offsets 0 and
  // 5 and fill 16 bytes in all.
  int offset = 0;
  for (const TExpValue& value : values) {
    TFieldDesc desc = DescribeParameter(value);
    if (offset + desc.DataSize + 1 > MaxRecordSize) RaiseEngineError(ENGINE_RECTOOBIG);
    desc.Offset = static_cast<std::uint16_t>(offset);
    offset += desc.DataSize + 1;
    PutFieldDesc(request, desc);
  }
  // The values follow only after all descriptors. Each is described again by the same function, so
  // its size matches the descriptor already in the message.
  for (const TExpValue& value : values) {
    const TFieldDesc desc = DescribeParameter(value);
    // The first byte is 1 for a value and 0 for null. The rest starts as zeros, so a null that is
    // no BLOB still travels at full width, and a BLOB leaves only its length here, with the text
    // behind it.
    std::array<char, 1 + sizeof(TValueBuffer)> stored{!value.IsNull};
    if (desc.IsBlob())
      Store<std::int32_t>(&stored[1], static_cast<std::int32_t>(value.Text.size()));
    else if (!value.IsNull && StoreExpValue(value, &stored[1]) == 0)
      value.Text.copy(&stored[1], desc.DataSize);
    request.PutBytes(stored.data(), desc.DataSize + 1u);
    if (desc.IsBlob()) request.PutText(value.Text);
  }
}

}  // namespace

TRemoteStatement::TRemoteStatement(std::shared_ptr<TRemoteDirectory> database) : database_(std::move(database)) {
  server_handle_ = PerformRequest(database_->Request(REQUEST_CREATESTMT)).Get<std::int32_t>();
}

TRemoteStatement::~TRemoteStatement() { database_->Link().Release(Request(REQUEST_FREESTMT)); }

TRemoteMessage TRemoteStatement::PerformRequest(const TRemoteMessage& request, bool only_reads) {
  return database_->Link().PerformRequest(
      request, [this](auto code, auto& arguments, auto& answer) { ServeCallback(code, arguments, answer); },
      only_reads);
}

void TRemoteStatement::ServeCallback(RemoteCallbackCode code, TRemoteMessage& arguments, TRemoteLink::TAnswer& answer) {
  const auto say = [&](bool yes) { answer.emplace(REQUEST_CALLBACKRESPONSE).PutFlag(yes); };
  if (code == rcQueryPassword) {
    // A refusal is in place before the handler runs, so it is what stands if the handler throws.
    // The second call replaces it.
    say(false);
    say(OnPassword && OnPassword(*this));
  } else if (code == rcQueryProgress) {
    // Until the handler has returned, the answer is to abort.
    say(true);
    const int percent = arguments.Get<std::uint16_t>();
    bool abort = arguments.GetFlag();
    if (OnProgress) OnProgress(*this, percent, abort);
    say(abort);
  } else if (code == rcResultInfo) {  // of the next statement of a script
    ReadResultInfo(arguments);
    MirrorTransaction();
  }
}

void TRemoteStatement::ReadResultInfo(TRemoteMessage& reply) {
  Kind = static_cast<SQLStatementKind>(reply.Get<std::uint8_t>());
  LiveResult = reply.GetFlag();
  reply.GetFlag();  // whether the result is a source table: its cursor says so itself
  // The version is tested first because an older server does not send this flag: taking it anyway
  // would eat the start of what follows.
  SelectAll = ServerVersion() >= 30600 && reply.GetFlag();
  // Destroys the previous cursor, so a pointer from an earlier Execute must not be used after
  // this.
  result_.reset();
  if (ResultComesFirst() && Kind == skSelect) OpenRemoteResult(reply);
}

void TRemoteStatement::OpenRemoteResult(TRemoteMessage& reply) {
  const std::string name = ServerVersion() >= 30600 && LiveResult ? reply.GetText() : "Remote_Query";
  auto result = std::make_unique<TRemoteCursor>(database_->Databases().Open(name, true), true);
  result->ReadCursorInfo(reply);
  result->OpenFrom(reply);
  if (LiveResult) SelectAll ? result->SetFieldOrigins() : result->ReadFieldDefs(reply);
  // Stored only once the whole reply has been read; an exception on the way leaves no partly
  // opened result behind.
  result_ = std::move(result);
}

void TRemoteStatement::MirrorTransaction() {
  if (Kind == skStartTransaction || Kind == skRollback || Kind == skCommit)
    database_->MirrorTransaction(Kind == skStartTransaction);
}

void TRemoteStatement::Prepare(std::string_view sql) {
  text_ = std::string(sql);
  result_.reset();
  TRemoteMessage request = Request(REQUEST_PREPARESTMT);
  request.Put<std::int32_t>(text_.size()).PutText(text_).PutFlag(RequestLive).Put<std::int32_t>(max_row_count_);
  TRemoteMessage reply = PerformRequest(request);
  prepared_row_count_ = max_row_count_;
  ReadResultInfo(reply);
}

// Whether the text is a single SELECT that makes no table. A ";" or an INTO in quotes counts, too: in doubt the answer
// is no.
bool TRemoteStatement::OnlyReads() const {
  const std::size_t end = text_.find(';');
  // "SELECT * FROM a; " passes, since only blanks follow the semicolon, while "SELECT 1; SELECT 2"
  // does not. The search for INTO also hits a name like PointOfSale, which merely costs the chance
  // of a repeat.
  const bool alone = end == std::string::npos || text_.find_first_not_of("; \t\r\n", end) == std::string::npos;
  return Kind == skSelect && alone && UpperCase(text_).find("INTO") == std::string::npos;
}

TDataCursor* TRemoteStatement::Execute(std::span<const TExpValue> parameters) {
  // The row limit reaches the server only together with the text. If -1 was prepared and
  // SetMaxRowCount(50) came later, the two differ and the text is prepared again.
  if (max_row_count_ != prepared_row_count_) Prepare(text_);
  if (OnTransaction && (Kind == skStartTransaction || Kind == skRollback || Kind == skCommit)) OnTransaction();
  TRemoteMessage request = Request(REQUEST_EXECUTESTMT);
  if (ResultComesFirst()) {
    PutParameters(request, parameters);
    if (result_) result_->BeginAnew();
  } else {
    result_.reset();
    TRemoteMessage before = Request(REQUEST_SETSTMTPARAMS);
    PutParameters(before, parameters);
    PerformRequest(before);
  }
  TRemoteMessage reply = PerformRequest(request.PutFlag(OnProgress != nullptr), OnlyReads());
  ExecutionTime = reply.Get<double>();
  RowsAffected = reply.Get<std::int32_t>();
  // Comes after the reply, so the database's transaction state changes only when the server has
  // run the statement.
  MirrorTransaction();
  if (Kind != skSelect) return nullptr;
  if (!ResultComesFirst())
    OpenRemoteResult(reply);
  else if (result_)
    result_->ReadCursorState(reply);
  else
    RaiseDamagedReply();
  return result_.get();
}
