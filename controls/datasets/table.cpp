/*
 * Opens either a table of the engine's or the result of a query, and keeps conditions in force on
 * both. Changed query lines close the dataset and blank the table's settings; changed filter lines
 * are joined, parsed and compiled into the test that is asked before OnFilter. This happens in
 * PrepareCursor when the dataset opens and in InstallFilters while it is open, and a failure ends
 * in one message to the user.
 */
#include "controls/datasets/table.h"

#include "controls/datasets/filter_expression.h"
#include "controls/datasets/queries.h"
#include "controls/services/string_routines.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TwwTable) {
  PublishServices(publisher);
  OBJECT(wwFilter);
  PROPERTY(SyncSQLByRange, false);
  PROPERTY(NarrowSearch, false);
  PROPERTY(NarrowSearchUpperChar, 255);
  OBJECT(Query);
}

TwwTable::TwwTable(TComponent* owner) : inherited(owner) {
  query_.OnChange = {this, &TwwTable::QueryChanged};
  filter_lines_.OnChange = {this, &TwwTable::FilterChanged};
}

bool TwwTable::IsDBaseTable() const { return LowerCase(TableName()).ends_with(".dbf"); }

bool TwwTable::IsParadoxTable() const {
  const std::string name = LowerCase(TableName());
  // "horses.dbf" contains ".db" too, so the last letter decides.
  return name.find(".db") != name.npos && name.ends_with('b');
}

// --- A query in place of a table -------------------------------------------------------------------------------------

void TwwTable::SetTableName(const std::string& name) {
  inherited::SetTableName(name);
  // The new name is in place first: clearing the lines runs QueryChanged, which finds no query any
  // more and so does not forget the name.
  if (!name.empty() && HasQuery()) query_.Clear();
}

void TwwTable::QueryChanged(TObject*) {
  const TBusy busy(this);
  if (Active()) Close();
  if (HasQuery()) ForgetTable();
  DataEvent(dePropertyChange);
}

void TwwTable::ForgetTable() {
  inherited::SetTableName("");
  SetIndexFieldNames("");
  SetMasterSource(nullptr);
  SetMasterFields("");
}

TDataCursor* TwwTable::CreateHandle() {
  if (!HasQuery()) return inherited::CreateHandle();
  ForgetTable();
  return RunQueryText();
}

TDataCursor* TwwTable::RunQueryText() {
  // CreateHandle has made sure that there is a first line.
  if (SameText(Split(query_[0], ' ')[0], "query")) DatabaseError(TwwQBE::NotAvailable);
  if (!result_) {
    result_ = new TEngineQuery(this);
    result_->SetParamCheck(false);
    result_->BeforeClose = [this](TDataSet*) {  // a database that closes may close the query before this table
      // Close leads to DestroyHandle, which must not close the query again from within its
      // closing.
      const TMeanwhile closes(result_closes_, true);
      Close();
    };
  }
  result_->SetSessionName(SessionName());
  result_->SetDatabaseName(DatabaseName());
  result_->SetSQL(query_.Text());
  const TBusyCursor hourglass;
  result_->Open();
  return result_->Handle();
}

void TwwTable::DestroyHandle() {
  if (result_ && !result_closes_) result_->Close();
  inherited::DestroyHandle();
}

bool TwwTable::GetCanModify() {
  return inherited::GetCanModify() && (!HasQuery() || (result_ && result_->CanModify()));
}

void TwwTable::InitFieldDefs() { HasQuery() ? TDataSet::InitFieldDefs() : inherited::InitFieldDefs(); }

void TwwTable::UpdateIndexDefs() { HasQuery() ? IndexDefs().Clear() : inherited::UpdateIndexDefs(); }

TDataCursor* TwwTable::GetLookupCursor(std::string_view key_fields, bool case_insensitive) {
  return HasQuery() ? nullptr : inherited::GetLookupCursor(key_fields, case_insensitive);
}

// --- wwFilter --------------------------------------------------------------------------------------------------------

// Each line has its brackets, also the first one. Without them a text at its end would take the AND for a part of
// itself: `Name = Star AND`.
std::string TwwTable::CombinedwwFilterText() const {
  std::string text;
  for (int i = 0; i < filter_lines_.Count(); ++i) {
    const std::string line(TrimRightChars(filter_lines_[i], " \t"));
    // "Fee > 1", a blank line and "Number = 2" give "(Fee > 1) AND (Number = 2)".
    if (!line.empty()) text += (text.empty() ? "(" : " AND (") + line + ")";
  }
  return text;
}

static void TellFilterFails() { MessageDlg("Fail to set filter", mtWarning, {mrOk}); }

bool TwwTable::InstallwwFilter() {
  const std::string text = CombinedwwFilterText();
  std::function<bool()> test;
  if (!text.empty()) {
    const std::optional<TwwFilterBuffer> buffer = ParsewwFilter(text, *this);
    if (buffer) test = CompileFilter(*buffer, *this);
    // The return comes before SetCondition, so the old condition stays; an empty text gets past it
    // with an empty test, which removes the condition.
    if (!test) return false;
  }
  SetCondition(std::move(test));
  return true;
}

void TwwTable::PrepareCursor() {
  // Comes first because the inherited step installs the record filter only when there is a
  // condition or a handler. DoAfterOpen reports a failure.
  InstallwwFilter();
  inherited::PrepareCursor();
}

// Conditions that were set while the table was closed have been read only now.
void TwwTable::DoAfterOpen() {
  if (!HasCondition() && !CombinedwwFilterText().empty()) TellFilterFails();
  // The table may have been closed while the message was showing.
  if (Active()) inherited::DoAfterOpen();
}

bool TwwTable::InstallFilters() {
  if (!Active()) return true;
  bool installed = false;
  ChangeFilters([&] {
    installed = InstallwwFilter();
    if (Handle()) InstallRecordFilterCallback();
  });
  return installed;
}

void TwwTable::FilterChanged(TObject*) {
  if (!InstallFilters()) TellFilterFails();
}
