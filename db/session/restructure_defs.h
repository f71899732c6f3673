#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/text.h"
#include "platform/data/defs.h"

class TDataCursor;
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

// The indexes that a table has, the primary one first. `name_of` gives the name of a field by its number; a field
// without a name is left out.
std::vector<TRestructureIndexDef> ReadIndexes(const TDataCursor& table,
                                              const std::function<std::string(int number)>& name_of);

// What the two lists have in common. Names are unique in any letter case when they are added.
template <class TDef>
class TRestructureDefs {
 public:
  explicit TRestructureDefs(TEngineTable& table) : table_(table) {}
  TRestructureDefs(const TRestructureDefs&) = delete;

  bool Loaded() const { return state_ == rsLoaded; }      // the list is what the table had when it was read
  bool IsChanged() const { return state_ == rsChanged; }  // else AlterTable reads the table again
  void Forget() { state_ = rsForgotten; }                 // the table is another one now

  int Count() const { return static_cast<int>(items_.size()); }
  TDef& operator[](int index) {  // to be changed
    state_ = rsChanged;
    return items_.at(static_cast<std::size_t>(index));
  }
  const TDef& operator[](int index) const { return items_.at(static_cast<std::size_t>(index)); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  int IndexOf(std::string_view name) const {  // -1 when absent
    const auto found = std::find_if(begin(), end(), [&](const TDef& def) { return SameText(def.Name, name); });
    return found == end() ? -1 : static_cast<int>(found - begin());
  }

  void Delete(int index) {
    static_cast<void>(items_.at(static_cast<std::size_t>(index)));  // or raises
    items_.erase(items_.begin() + index);
    state_ = rsChanged;
  }
  void Clear() {
    items_.clear();
    state_ = rsChanged;
  }

 protected:
  enum { rsForgotten, rsLoaded, rsChanged } state_ = rsForgotten;
  TEngineTable& table_;
  std::vector<TDef> items_;
};

// The order of the fields is that of the altered table.
class TRestructureFieldDefs : public TRestructureDefs<TRestructureFieldDef> {
 public:
  using TRestructureDefs::TRestructureDefs;

  void Update();  // reads the table; changes of the list are lost

  // "Field name missing", "Duplicate field name '%s'", "Invalid field size".
  void Add(TRestructureFieldDef def) { Insert(Count(), std::move(def)); }
  void Insert(int position, TRestructureFieldDef def);  // before the field that is there, counted from 0
  TRestructureFieldDef& Find(std::string_view name);    // raises "Field '%s' not found"
  int NewFieldNo() const;                               // a number that no field has, here or in the table

 private:
  int highest_read_ = 0;
};

class TRestructureIndexDefs : public TRestructureDefs<TRestructureIndexDef> {
 public:
  using TRestructureDefs::TRestructureDefs;

  void Update();  // after that of the fields, by whose names it says what the indexes consist of

  void Add(TRestructureIndexDef def);  // "Duplicate index name '%s'"
  void Assign(const TRestructureIndexDefs& source);
};
