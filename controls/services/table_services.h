#pragma once

#include <string>
#include <vector>

// What edits and lookup combos ask of a table that can do more than any dataset: its class (TwwTable) derives from this
// besides TDataSet. Other datasets are searched with Locate.
class TwwTableServices {
 public:
  virtual ~TwwTableServices() = default;

  // The fields by which the records are ordered, those of a master record first. Empty: by none.
  virtual std::vector<std::string> IndexFields() const = 0;
  virtual bool SelectIndexForField(const std::string& name) = 0;  // orders by it; false: there is no such index

  // Makes the first record active whose index fields have these texts.
  virtual bool FindKeyValues(const std::vector<std::string>& values) = 0;

  // The same for one that begins with `text` in this index field (from 0) and equals the active record in those before.
  // With NarrowSearch the table shows only such records then, until CancelSearchRange.
  virtual bool SearchIndex(const std::string& text, int key_field_no) = 0;
  virtual bool NarrowSearch() const = 0;
  virtual void CancelSearchRange() = 0;

  // The picture mask that the table's file has for a field; it goes before all others. Empty: none.
  virtual std::string GetFieldPicture(const std::string& name) const = 0;
};
