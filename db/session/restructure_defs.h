#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "db/values/index_desc.h"
#include "platform/data/defs.h"

class TEngineTable;

// The structure that TEngineTable::AlterTable gives a table: load what it has, change it, alter the table. Indexes are
// loaded only to be changed; one on a field that is deleted has to be deleted, too.
//
//   auto& fields = table->RestructureFieldDefs();
//   fields.Update();
//   fields.Find("Judge").Name = "Judge1";                       // keeps its values
//   fields.Add({.Name = "Judge2", .FieldType = ftString, .Size = 30, .FieldNo = fields.NewFieldNo()});
//   table->AlterTable(properties);

struct TRestructureFieldDef {
  std::string Name = {};
  TFieldType FieldType = ftUnknown;
  int Size = 0;  // as in TFieldDef
  bool Required = false;
  std::string Default = {}, Min = {}, Max = {}, Description = {};  // up to 50 characters each
  int CharCase = 0;  // ECharCase: texts are stored as they are entered, in lower case or in upper case
  int FieldNo = 0;   // of the field whose values move here; a number that no field has: a new one
};

struct TRestructureIndexDef {
  std::string Name = {};
  std::string Fields = {};  // "UserNum;Date"
  TIndexOptions Options = {};
  int Compression = 0;  // EIndexCompression
};

// Raises "Invalid field size": texts and bytes have 1 to 250, ftBCD at most 32 decimals, other types 0.
void CheckFieldSize(TFieldType type, int size);

TIndexOptions IndexOptions(const TIndexDesc& index, int index_no);

enum TRestructureState { rsUntouched, rsLoaded, rsChanged };  // untouched: nothing in the list is about this table

// Names are unique in any letter case when they are added. The order of the fields is that of the altered table.
class TRestructureFieldDefs {
 public:
  explicit TRestructureFieldDefs(TEngineTable& table) : table_(table) {}
  TRestructureFieldDefs(const TRestructureFieldDefs&) = delete;

  void Update();  // reads the table, unless the list is still what was read; changes are lost
  bool Loaded() const { return state_ == rsLoaded; }
  void SetLoaded(bool value) { state_ = value ? rsLoaded : rsChanged; }
  bool IsUntouched() const { return state_ == rsUntouched; }
  void Forget() { state_ = rsUntouched; }

  // "Field name missing", "Duplicate field name '%s'", "Invalid field size".
  void Add(TRestructureFieldDef def);
  TRestructureFieldDef& Find(std::string_view name);  // raises "Field '%s' not found"
  int IndexOf(std::string_view name) const;           // -1 when absent
  int NewFieldNo() const;                             // a number that no field has, here or in the table
  void Delete(int index);
  void Clear();

  int Count() const { return static_cast<int>(items_.size()); }
  TRestructureFieldDef& operator[](int index) {  // to be changed
    state_ = rsChanged;
    return items_.at(static_cast<std::size_t>(index));
  }
  const TRestructureFieldDef& operator[](int index) const { return items_.at(static_cast<std::size_t>(index)); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  TEngineTable& table_;
  std::vector<TRestructureFieldDef> items_;
  int highest_read_ = 0;
  TRestructureState state_ = rsUntouched;
};

class TRestructureIndexDefs {
 public:
  explicit TRestructureIndexDefs(TEngineTable& table) : table_(table) {}
  TRestructureIndexDefs(const TRestructureIndexDefs&) = delete;

  void Update();  // after that of the fields, by whose names it says what the indexes consist of
  bool Loaded() const { return state_ == rsLoaded; }
  void SetLoaded(bool value) { state_ = value ? rsLoaded : rsChanged; }
  bool IsUntouched() const { return state_ == rsUntouched; }
  void Forget() { state_ = rsUntouched; }

  void Add(TRestructureIndexDef def);  // "Duplicate index name '%s'"
  void Assign(const TRestructureIndexDefs& source);
  int IndexOf(std::string_view name) const;
  void Delete(int index);
  void Clear();

  int Count() const { return static_cast<int>(items_.size()); }
  TRestructureIndexDef& operator[](int index) {
    state_ = rsChanged;
    return items_.at(static_cast<std::size_t>(index));
  }
  const TRestructureIndexDef& operator[](int index) const { return items_.at(static_cast<std::size_t>(index)); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  TEngineTable& table_;
  std::vector<TRestructureIndexDef> items_;
  TRestructureState state_ = rsUntouched;
};
