/*
 * Runs an SQL text as a dataset. A change of the text yields a version with "?" marks and a list
 * of parameters, preparing turns that version into a statement, and opening sends the parameter
 * values and returns the cursor of the result. The statement depends on an open database, so it is
 * dropped when the last flag that holds the database goes. A detail query takes its unbound
 * parameters from the master and is closed and opened again when the master record changes.
 */
#include "db/session/engine_query.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "db/remote/any_database.h"
#include "db/session/engine_session.h"
#include "db/session/field_types.h"
#include "db/sql/query_statement.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/data/stored_value.h"

PUBLISHED(TEngineQuery) {
  PROPERTY(EngineVersion, EngineVersionText);
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ParamCheck, true);
  PROPERTY(RequestLive, false);
  PROPERTY(MaxRowCount);
  OBJECT(SQL);
  publisher.ReadOnly<&TEngineQuery::Params>("Params");  // descriptions hold them as ParamData
  PROPERTY(ReadOnly, false);
  EVENT(OnQueryProgress);
  EVENT(OnSaveProgress);
  EVENT(OnImportProgress);
  EVENT(OnExportProgress);
}

TEngineQuery::TEngineQuery(TComponent* owner) : TEngineDBDataSet(owner) {
  sql_.OnChange = {this, &TEngineQuery::SQLChanged};
}

TEngineQuery::~TEngineQuery() = default;

void TEngineQuery::BeforeDestruction() {
  inherited::BeforeDestruction();
  Reported([&] { Disconnect(); });
  link_.SetDataSource(nullptr);
}

bool TEngineQuery::ReadUnpublished(std::string_view name, const TValue& value) {
  if (SameText(name, "Data")) {
    stored_data_ = value.AsText;
    return true;
  }
  if (!SameText(name, "ParamData")) return inherited::ReadUnpublished(name, value);
  std::string lines = value.AsText;
  for (const TValue& line : value.AsList) lines += line.AsText + "\n";
  // If the text came first, parsing it has already made the parameters, and the stored lines are
  // assigned to them. With no parameters yet, the stored list is taken over whole, and SQLChanged
  // parses the text later.
  TParams stored;
  stored.SetLines(lines);
  if (params_.Count() > 0)
    params_.AssignValues(stored);
  else
    params_ = stored;  // the text comes later
  return true;
}

std::vector<std::pair<std::string, TValue>> TEngineQuery::WriteUnpublished() const {
  auto stored = inherited::WriteUnpublished();
  if (const std::string params = params_.Lines(); !params.empty()) stored.emplace_back("ParamData", params);
  if (!stored_data_.empty()) stored.emplace_back("Data", stored_data_);
  return stored;
}

// --- The text and its parameters -------------------------------------------------------------------------------------

void TEngineQuery::SetSQL(const std::string& text) {
  // Going through a TStrings splits both sides into lines in the same way before they are
  // compared. An equal text returns early and leaves an open query open.
  TStrings given;
  given.SetText(text);
  if (given.Equals(sql_)) return;
  const TBusy busy(this);
  Disconnect();
  sql_.SetText(text);
}

void TEngineQuery::SQLChanged(TObject*) {
  if (refusing_) return;
  const TBusy busy(this);
  const bool loading = Is(csLoading);
  if (!loading) {
    try {
      Disconnect();
    } catch (...) {  // the query stays open, and keeps its text
      // Putting the old text back calls SQLChanged again; the flag makes that inner call return at
      // once instead of trying to disconnect a second time.
      const TMeanwhile<bool> refusing(refusing_, true);
      sql_.SetText(shown_text_);
      throw;
    }
    stored_data_.clear();
  }
  shown_text_ = sql_.Text();
  if (param_check_ || (Is(csDesigning) && !loading)) {
    // The new list is built apart and then takes over the values of the old one. When `:Num`
    // becomes `:num AND Name > :Name`, the value of Num stays and Name starts without one.
    TParams params;
    sql_text_ = params.ParseSQL(sql_.Text(), true);
    params.AssignValues(params_);
    params_ = std::move(params);
  } else {
    sql_text_ = loading ? params_.ParseSQL(sql_.Text(), false) : sql_.Text();  // a description has its own parameters
  }
  if (!loading) DataEvent(dePropertyChange);
}

void TEngineQuery::SetMaxRowCount(int value) {
  max_row_count_ = value;
  if (statement_) statement_->SetMaxRowCount(value);
}

void TEngineQuery::SetReadOnly(bool value) {
  if (value == read_only_) return;
  CheckInactive();
  read_only_ = value;
}

// --- Preparing and running -------------------------------------------------------------------------------------------

void TEngineQuery::Disconnect() {
  const TBusy busy(this);
  Close();
  UnPrepare();
}

void TEngineQuery::Prepare() {
  CheckInactive();
  // The flag comes first because it opens the database that the statement needs. If preparing
  // fails, clearing the flag lets the database go again.
  SetDBFlag(dbfPrepared, true);
  try {
    SetPrepared(true);
  } catch (...) {
    SetDBFlag(dbfPrepared, false);
    throw;
  }
}

void TEngineQuery::UnPrepare() {
  SetPrepared(false);
  SetDBFlag(dbfPrepared, false);
}

// A statement lives no longer than its database is open.
void TEngineQuery::SetDBFlag(TDBFlag flag, bool value) {
  // If another flag is still set, the statement is kept. That is why a query can close and open
  // again after Prepare without being parsed anew.
  if (!value && DBFlags() == TDBFlags{flag}) SetPrepared(false);
  inherited::SetDBFlag(flag, value);
}

// Makes or drops the statement, and does nothing if the wanted state is already there. While a
// cursor is open it refuses both, so a statement is not taken away under its result.
void TEngineQuery::SetPrepared(bool value) {
  if (Handle()) DatabaseError("Cannot perform this operation on an open dataset");
  if (value == Prepared()) return;
  CheckNotAtWork();
  if (!value) {
    statement_.reset();
    return;
  }
  if (sql_text_.size() < 2) DatabaseError("No SQL statement available");
  auto statement = MakeStatement(Directory());
  statement->RequestLive = request_live_;
  statement->SetMaxRowCount(max_row_count_);
  statement->OnPassword = [this](TQueryStatement&) { return SessionPassword(); };
  statement->OnTransaction = [this] { CheckTransactionIsFree(); };
  statement->Prepare(sql_text_);
  // The member is set last, so that a failing Prepare leaves Prepared() false and frees the
  // unfinished statement.
  statement_ = std::move(statement);
}

TDataCursor* TEngineQuery::CreateHandle() {
  if (sql_.Count() == 0) DatabaseError("No SQL statement available");
  SetPrepared(true);
  SetParamsFromMaster();
  try {
    return ExecuteStatement();
  } catch (const EEngineError& error) {
    if (error.ErrorCode == ENGINE_SQLPARSE) SetPrepared(false);  // the next opening parses the text again
    throw;
  }
}

namespace {

constexpr int ScaleOfBCD = 4;

// The type in which a parameter is sent. A parameter keeps the type of its first value, or of the field that it came
// from. A later number that this type would round, or that has no room in it, gets a type that holds it.
TFieldType ExactType(const TParam& param) {
  constexpr TFieldType whole[] = {ftSmallint, ftWord, ftInteger, ftAutoInc, ftLargeint};
  const TVariant::TKind kind = param.Value().Kind();
  const bool is_number = kind == TVariant::Integer || kind == TVariant::Float || kind == TVariant::Money;
  if (!is_number || std::ranges::find(whole, param.DataType) == std::end(whole)) return param.DataType;
  // For example, 70000 in an ftSmallint parameter goes as ftInteger, 2 to the power of 40 in an
  // ftInteger one as ftLargeint, and 1.5 in an ftInteger one as ftFloat.
  const double number = param.Value().AsFloat();
  if (number == std::floor(number) && std::abs(number) <= std::numeric_limits<std::int32_t>::max()) return ftInteger;
  return kind == TVariant::Integer ? ftLargeint : ftFloat;
}

// `bytes` keeps the text that the value refers to. A text that is too long for a text field becomes a memo. A blank
// text is null, as in tables.
TExpValue ToExpValue(const TParam& param, std::string& bytes) {
  // The recursion goes one level deep: for the type that it has just chosen, ExactType gives the
  // same type again.
  if (const TFieldType exact = ExactType(param); exact != param.DataType) {
    TParam number = param;
    number.DataType = exact;
    return ToExpValue(number, bytes);
  }
  EngineFieldType type = FieldTypeToEngine(param.DataType);
  if (type == eftNone) DatabaseErrorFmt("No value for parameter '%s'", param.Name);
  EngineFieldSubType subtype = type == eftBlob ? FieldTypeToSubType(param.DataType) : estNone;
  const int scale = type == eftBCD ? ScaleOfBCD : 0;
  bool is_null = param.IsNull();
  if (type == eftString) {
    bytes = param.Text();
    // For a text of blanks alone, find_last_not_of gives npos, and npos + 1 wraps to 0, so the
    // whole text is erased and the value becomes null.
    bytes.erase(bytes.find_last_not_of(' ') + 1);
    is_null = bytes.empty();
    if (bytes.size() > MaxFieldSize) type = eftBlob, subtype = estMemo;
  } else if (type == eftBlob) {
    bytes = param.Text();
  }
  if (is_null) return NullExpValue(type, subtype, static_cast<std::uint8_t>(scale));
  if (type == eftString || type == eftBlob) return {.Type = type, .SubType = subtype, .Text = bytes};

  const int size = type == eftBCD ? StoredSize(ftBCD, ScaleOfBCD) : param.GetDataSize();
  bytes.resize(static_cast<std::size_t>(size));
  if (type == eftBCD)
    StoreValue(ftBCD, ScaleOfBCD, param.Value(), bytes.data());
  else
    param.GetData(bytes.data());
  return LoadExpValue(type, subtype, scale, bytes.data(), size);
}

}  // namespace

TDataCursor* TEngineQuery::ExecuteStatement() {
  // All the strings exist before the first value is made. If this vector grew during the loop,
  // short texts could move while earlier values still refer to them.
  std::vector<std::string> bytes(static_cast<std::size_t>(params_.Count()));
  std::vector<TExpValue> values;
  for (const TParam& param : params_) values.push_back(ToExpValue(param, bytes[values.size()]));

  // A prepared statement serves several runs, so the handler of an earlier run must not stay in
  // it.
  statement_->OnProgress = nullptr;
  if (OnQueryProgress)
    statement_->OnProgress = [this](TQueryStatement&, int percent, bool& abort) {
      AtWork([&] { OnQueryProgress(this, percent, abort); });
    };
  TDataCursor* result = statement_->Execute(values);
  if (result && (!statement_->LiveResult || result->IsReadOnly())) read_only_ = true;
  rows_affected_ = statement_->RowsAffected;
  execution_time_ = statement_->ExecutionTime;
  return result;
}

// --- The master record -----------------------------------------------------------------------------------------------

void TEngineQuery::SetDataSource(TDataSource* source) {
  if (IsLinkedTo(source)) DatabaseError("Circular data links are not allowed.");
  link_.SetDataSource(source);
}

void TEngineQuery::SetParamsFromMaster() {
  const TDataSet* master = link_.DataSet();
  if (!master) return;
  for (TParam& param : params_) {
    if (param.Bound) continue;
    param.AssignField(master->FieldByName(param.Name));
    // Left unbound, the parameter takes the master's value again at the next opening. Marked as
    // bound, it would be skipped above and keep the first one.
    param.Bound = false;
  }
}

void TEngineQuery::GetDetailLinkFields(std::vector<TField*>& master, std::vector<TField*>& detail) {
  inherited::GetDetailLinkFields(master, detail);
  if (!link_.DataSet()) return;
  for (const TParam& param : params_) {
    TField* field = link_.DataSet()->FindField(param.Name);
    if (!field) continue;
    master.push_back(field);
    if (TField* same = FindField(param.Name)) detail.push_back(same);
  }
}

TEngineQueryDataLink::TEngineQueryDataLink(TEngineQuery& query) : TDetailDataLink(&query), query_(query) {}

TDataSet* TEngineQueryDataLink::GetDetailDataSet() { return &query_; }

void TEngineQueryDataLink::ActiveChanged() { RefreshParams(); }

void TEngineQueryDataLink::RecordChanged(TField* field) {
  // A given field means that a single value of the master changed; the query waits until the
  // record as a whole does.
  if (!field) RefreshParams();
}

void TEngineQueryDataLink::CheckBrowseMode() {
  if (query_.Active()) query_.CheckBrowseMode();
}

void TEngineQueryDataLink::RefreshParams() {
  if (!query_.Active()) return;
  const TBusy busy(&query_);
  const TControlsDisabled disabled(query_);
  // Without an active master, or while the master is taking a search key, the present result stays
  // as it is.
  if (!DataSet() || !DataSet()->Active() || DataSet()->State() == dsSetKey) return;
  query_.Close();
  query_.Open();
}
