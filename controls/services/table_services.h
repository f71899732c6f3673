#pragma once

#include <string>
#include <vector>

// What edits and lookup combos ask of a TwwTable, whose room they may not include. It derives from this class besides
// its dataset. Datasets of other classes are searched with Locate.
class TwwTableServices {
 public:
  virtual ~TwwTableServices() = default;

  // The fields by which the records are ordered, those that link to a master record first. Empty: there is no index.
  virtual std::vector<std::string> IndexFields() const = 0;
  virtual bool SelectIndexForField(const std::string& name) = 0;  // false: there is no index to order by that field

  // Makes the first record active whose index fields have these texts. False: there is none.
  virtual bool FindKeyValues(const std::vector<std::string>& values) = 0;

  // Makes the first record active whose index field of this number (from 0) begins with `text`, and whose index fields
  // before it are those of the record that was active. With NarrowSearch the table shows only such records afterwards,
  // until CancelSearchRange.
  virtual bool SearchIndex(const std::string& text, int key_field_no) = 0;
  virtual bool NarrowSearch() const = 0;
  virtual void CancelSearchRange() = 0;

  // The picture mask that the table's file has for a field, which goes before all others. Empty: there is none.
  virtual std::string GetFieldPicture(const std::string& name) const = 0;
};
