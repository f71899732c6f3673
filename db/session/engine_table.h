#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/session/engine_db_dataset.h"
#include "db/session/restructure_defs.h"
#include "platform/data/data_link.h"

using TSteppedProgressEvent = TEvent<TObject*, const std::string&, int>;  // the step, percent of it
using TLogEvent = TEvent<TObject*, const std::string&>;
using TDataLossCause = TDataLoss;
using TDataLostEvent = TEvent<TObject*, TDataLossCause, const std::string&, bool&, bool&>;  // see TDataCursor

// One table of a database, with an order, a range and perhaps a master record.
//
//   visits->SetIndexName("ByUser");
//   if (visits->FindKey({user, date})) ...
//   visits->SetRange({user}, {user});      // only the visits of that user
class TEngineTable : public TEngineDBDataSet {
  CLASS_OF(TEngineTable, TEngineDBDataSet)
 public:
  explicit TEngineTable(TComponent* owner);

  // --- What it opens (engine_table.cpp) ------------------------------------------------------------------------------
  // These can be set while the table is closed. A path as TableName sets DatabaseName, too.
  const std::string& TableName() const { return table_name_; }
  virtual void SetTableName(const std::string& name);
  bool Exclusive() const { return exclusive_; }
  void SetExclusive(bool value);
  bool ReadOnly() const { return read_only_ || (cursor_ && cursor_->IsReadOnly()); }  // or its files are
  void SetReadOnly(bool value);
  bool GetExists();

  TIndexDefs& IndexDefs() { return index_defs_; }
  bool StoreDefs() const { return store_defs_; }  // form descriptions keep FieldDefs and IndexDefs
  void SetStoreDefs(bool value) { store_defs_ = value; }

  // --- Order, keys and ranges ----------------------------------------------------------------------------------------
  // The order: an index by its name, where an empty one is the primary index, or the fields that an index begins with.
  // Setting one clears the other. The record stays, the range goes, and bookmarks do not hold in another order.
  std::string IndexName() const { return index_spec_is_fields_ ? "" : index_spec_; }
  void SetIndexName(const std::string& name) { SetIndex(name, false); }
  std::string IndexFieldNames() const { return index_spec_is_fields_ ? index_spec_ : ""; }
  void SetIndexFieldNames(const std::string& names) { SetIndex(names, !names.empty()); }

  // By the first fields of the index, as many as there are values. FindKey stays where it is when it finds nothing;
  // FindNearest goes to the next record then, or to the last one.
  bool FindKey(const TVariants& values);
  void FindNearest(const TVariants& values);
  bool GotoKey();  // the same searches again, with the values given last
  void GotoNearest();

  // Shows the records from one key to another, both included, and goes to the first one. Changes nothing when that
  // range is in force already. Closing the table forgets the range; order and filter stay.
  void SetRange(const TVariants& start, const TVariants& end);
  void CancelRange();

  // Shows only the records whose first index fields equal MasterFields of the master record, and gives new records
  // these values.
  TDataSource* MasterSource() const { return master_.DataSource(); }
  void SetMasterSource(TDataSource* source);
  const std::string& MasterFields() const { return master_.FieldNames(); }
  void SetMasterFields(const std::string& names) { master_.SetFieldNames(names); }

  // --- Whole tables, while closed (engine_table_maintenance.cpp) -----------------------------------------------------
  // Nobody else may have the table open.

  // Creates the table from FieldDefs, or the fields if there are none, and IndexDefs. 13060: it exists. A failure
  // leaves no files.
  void CreateTable();
  void CreateTable(const TTableProperties& properties);
  void DeleteTable();

  // Gives the table the structure of the two lists, and these properties. The fields, or the indexes, stay as they are
  // when nobody has loaded or changed their list since TableName was set; both stay when both lists are empty.
  // `last_auto_inc_value` -1: as it is. The values of deleted fields go. OnDataLost has to accept any other loss;
  // without a handler a loss raises, and nothing is changed. `delete_old_table` off: the old files stay as a backup
  // (.DBK, .IBK, .BBK), readable for everybody even if the new ones are Encrypted.
  TRestructureFieldDefs& RestructureFieldDefs() { return restructure_field_defs_; }
  TRestructureIndexDefs& RestructureIndexDefs() { return restructure_index_defs_; }
  void AlterTable(const TTableProperties& properties, int last_auto_inc_value = -1, bool delete_old_table = false);

  // True: the table was sound. False: it had faults, which are mended now. OnDataLost may refuse what cannot be kept;
  // without a handler, or on a server, the repair goes on. `made_as`: how the table was made (TDataCursor::MadeAs).
  bool RepairTable(bool rebuild_indexes = false, const TTableDesign* made_as = nullptr);
  // To the file format of today. Without a handler a loss raises, as in AlterTable. `keep_indexes` off: the table has
  // lost them then, and TmeEngineTable::AlterAsDescribed makes them anew.
  void UpgradeTable(bool keep_indexes = true);

  // What the header of the table says, open or closed.
  int LanguageID() { return Properties().LanguageID; }
  int SortID() { return Properties().SortID; }
  int UserMajorVersion() { return Properties().UserMajorVersion; }
  int UserMinorVersion() { return Properties().UserMinorVersion; }
  int BlobBlockSize() { return Properties().BlobBlockSize; }
  int LastAutoIncValue();
  bool Encrypted() { return Properties().Encrypted; }
  std::string Password() { return Properties().Password; }
  std::string Description() { return Properties().Description; }
  TTableProperties Properties();  // all of them but LastAutoIncValue

  TSteppedProgressEvent OnRepairProgress, OnUpgradeProgress;
  TLogEvent OnRepairLog, OnUpgradeLog;
  TProgressEvent OnRestructureProgress;
  TDataLostEvent OnDataLost;

  // Descriptions may assign them; nothing calls them.
  TSteppedProgressEvent OnVerifyProgress;
  TLogEvent OnVerifyLog;
  TProgressEvent OnIndexProgress, OnCopyProgress, OnOptimizeProgress, OnImportProgress, OnExportProgress;

  void DataEvent(TDataEvent event, TField* field = nullptr) override;
  void DefChanged() override { store_defs_ = true; }
  void InitFieldDefs() override;
  void UpdateIndexDefs() override;
  TDataSource* GetDataSource() override { return master_.DataSource(); }
  void GetDetailLinkFields(std::vector<TField*>& master, std::vector<TField*>& detail) override;
  void BeforeDestruction() override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;  // Fields, Indexes
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;

 protected:
  TDataCursor* CreateHandle() override;
  void DestroyHandle() override;
  void PrepareCursor() override;
  TDataCursor* GetLookupCursor(std::string_view key_fields, bool case_insensitive) override;
  void DestroyLookupCursor() override;
  void InternalRefresh() override;
  bool GetCanModify() override { return inherited::GetCanModify() && !read_only_; }
  void DoOnNewRecord() override;

  // Does work with the table's cursor; while the table is closed, with one that is opened for it.
  void WithCursor(TDBFlag reason, const std::function<void(const TDataCursor&)>& work);
  TTableDesign NewDesign(const TTableProperties& properties);  // of a table that is made from FieldDefs and IndexDefs

 private:
  friend class TRestructureFieldDefs;
  friend class TRestructureIndexDefs;

  // A cursor of the table, not open yet. Needs the database.
  std::unique_ptr<TDataCursor> NewCursor(bool exclusive);
  // Does work on the closed table, with a cursor that is not open yet and will be exclusive.
  void WithClosedTable(const std::function<void(TDataCursor&)>& work);
  // OnDataLost decides; without a handler nothing may go.
  void AskAboutLosses(TDataCursor& cursor, bool* refused = nullptr);

  void SetIndex(const std::string& spec, bool is_fields);
  std::string ResolveIndexName(const std::string& spec, bool is_fields);
  const TIndexDef* FindIndexForFields(std::string_view fields, bool case_insensitive);
  bool SearchKey();
  void ApplyRange();
  void CheckMasterRange();
  void MasterChanged(TObject*);
  void MasterDisabled(TObject*);

  std::unique_ptr<TDataCursor> cursor_, lookup_cursor_;
  std::string lookup_key_fields_;
  bool lookup_case_insensitive_ = false;

  TIndexDefs index_defs_{*this};
  TRestructureFieldDefs restructure_field_defs_{*this};
  TRestructureIndexDefs restructure_index_defs_{*this};
  TMasterDataLink master_{this};
  std::string table_name_, index_spec_;
  bool index_spec_is_fields_ = false, exclusive_ = false, read_only_ = false, store_defs_ = false;
};
