/*
 * Creates, alters, checks and removes tables and indexes by sending requests to the server. Work
 * on an open cursor ends with reading the new cursor state from the reply, while work on a whole
 * table names the table in the request. Values are written in a fixed order, and some only from a
 * certain server version on, so both sides must agree on each. Flags made from the event handlers
 * tell the server whether one is set.
 */
#include "db/remote/remote_cursor.h"

// Indexes and whole tables. The client checks what it can before it asks the server.

namespace {

constexpr int MostStopWords = 100'000;

}  // namespace

void TRemoteCursor::AddIndex(TIndexDesc desc) {
  CheckNewIndex(desc);
  TRemoteMessage request = RequestAt(REQUEST_ADDSECONDARYINDEX);
  PutIndexDesc(request, desc);
  TRemoteMessage reply = SendRequest(request.PutFlag(OnIndexProgress != nullptr));
  // Only now that the server has made the index does table_ learn of it; if the request raises,
  // the client's list is unchanged.
  table_->AddIndex(desc);
  ReadCursorState(reply);
}

void TRemoteCursor::DeleteIndex(const std::string& name, bool remove) {
  CheckExclusive();
  CheckWritable();
  const int index_no = FindIndex(name);
  if (index_no < 0) Raise(ENGINE_INVALIDINDEXNAME, {}, name);
  TRemoteMessage reply = SendRequest(RequestAt(REQUEST_DELETEINDEX).PutText(name).PutFlag(remove));
  table_->DeleteIndex(index_no, remove);
  range_active_ = false;
  // The number in the reply counts in the list without the deleted index, so table_ is changed
  // first. The cursor passes through RecordOrder and does not go straight from the old selection
  // to the new.
  SelectIndex(RecordOrder);
  SelectIndex(reply.Get<std::uint8_t>());
  ReadCursorState(reply);
}

// Asks once and keeps the answer. The parameters are gathered in a local object, so a reply that
// breaks off leaves text_params_ as it was, and the next call asks again.
void TRemoteCursor::LoadTextIndexParams() {
  if (text_params_loaded_ || GetServerVersion() < 30400) return;
  TRemoteMessage reply = SendRequest(Request(REQUEST_TEXTINDEXPARAMS));
  TTextIndexParams params{
      .StopWords = TLanguageStringList(language_id_, sort_id_), .SpaceChars = {}, .IncludeChars = {}};
  const auto count = reply.Get<std::int32_t>();
  if (count > MostStopWords) RaiseDamagedReply();
  for (int i = 0; i < count; ++i) params.StopWords.Add(reply.GetText());
  params.SpaceChars = StrToCharSet(reply.GetParam());
  params.IncludeChars = StrToCharSet(reply.GetParam());
  text_params_ = std::move(params);
  text_params_loaded_ = true;
}

void TRemoteCursor::PutDesign(TRemoteMessage& request, const TTableDesign& design) const {
  const TTableProperties& properties = design.Properties;
  request.Put<std::uint16_t>(properties.LanguageID).Put<std::uint16_t>(properties.SortID);
  request.Put<std::int16_t>(properties.UserMajorVersion).Put<std::int16_t>(properties.UserMinorVersion);
  request.PutFlag(properties.Encrypted).PutText(properties.Password).PutText(properties.Description);
  request.Put<std::uint16_t>(properties.BlobBlockSize).Put<std::uint16_t>(design.Fields.size());
  for (const TFieldDesc& field : design.Fields) PutFieldDesc(request, field);
  // The number of secondary indexes stands before the primary one: with two of them the request
  // gets 2, the primary, then the two.
  PutIndexDesc(request.Put<std::uint8_t>(design.Secondary.size()), design.Primary);
  for (const TIndexDesc& index : design.Secondary) PutIndexDesc(request, index);
  if (GetServerVersion() >= 30400) {
    PutIndexDesc(request, design.Text);
    // -1 says that the design has no list of stop words, whereas 0 stands for a list that is
    // empty.
    request.Put<std::int32_t>(design.StopWords ? static_cast<int>(design.StopWords->size()) : -1);
    if (design.StopWords)
      for (const std::string& word : *design.StopWords) request.PutText(word);
    request.PutText(CharSetToStr(design.SpaceChars)).PutText(CharSetToStr(design.IncludeChars));
  }
  request.PutFlag(design.AllowNoPrimaryKey);
}

void TRemoteCursor::CreateTable(const TTableDesign& given, bool overwrite) {
  const TTableDesign design = DesignToCreate(given);
  TRemoteMessage request = RequestForTable(REQUEST_CREATETABLE);
  PutDesign(request.PutFlag(temporary_), design);
  SendRequest(request.PutFlag(overwrite));
}

void TRemoteCursor::CopyRestructureTable(const TTableDesign& given, bool no_backup) {
  const TTableDesign design = DesignToApply(given);
  TRemoteMessage request = RequestForTable(REQUEST_RESTRUCTURETABLE);
  PutDesign(request, design);
  // PutDesign leaves out LastAutoInc, so it follows here; CreateTable does not send it.
  request.Put<std::int32_t>(design.LastAutoInc).PutFlag(no_backup);
  SendRequest(request.PutFlag(OnRestructureProgress != nullptr).PutFlag(OnDataLost != nullptr));
}

void TRemoteCursor::DeleteTable() {
  CheckClosed();
  SendRequest(RequestForTable(REQUEST_DELETETABLE));
}

void TRemoteCursor::RenameTable(const std::string& new_name) {
  CheckClosed();
  SendRequest(RequestForTable(REQUEST_RENAMETABLE).PutText(new_name));
}

void TRemoteCursor::EmptyTable() {
  CheckExclusive();
  CheckWritable();
  TRemoteMessage reply = SendRequest(Request(REQUEST_EMPTYTABLE));
  // Drops the client's entries without a further request, and only once the server has emptied the
  // table.
  ForgetBlobs(true);
  ReadCursorState(reply);
}

// Verifying changes nothing, so a table that cannot be written may be verified but not repaired.
// Servers before 30800 are not told of `force_index_rebuild`, which then has no effect. The result
// is the server's flag.
bool TRemoteCursor::VerifyRepairTable(bool verify_only, bool accept_owner, bool force_index_rebuild) {
  CheckClosed();
  CheckExclusive();
  if (!verify_only) CheckWritable();
  TRemoteMessage request = RequestForTable(REQUEST_REPAIRTABLE);
  request.PutFlag(verify_only)
      .PutFlag(accept_owner)
      .PutFlag(OnRepairProgress != nullptr)
      .PutFlag(OnRepairLog != nullptr);
  if (GetServerVersion() >= 30800) request.PutFlag(force_index_rebuild);
  return SendRequest(request).GetFlag();
}

void TRemoteCursor::UpgradeTable() {
  CheckClosed();
  CheckExclusive();
  CheckWritable();
  SendRequest(
      RequestForTable(REQUEST_UPGRADETABLE).PutFlag(OnUpgradeProgress != nullptr).PutFlag(OnUpgradeLog != nullptr));
}
