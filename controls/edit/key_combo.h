#pragma once

#include "controls/edit/combo_box.h"

class TIndexDefs;
class TwwDBGrid;
class TwwKeyCombo;
using TwwKeyComboCloseUpEvent = TEvent<TwwKeyCombo*, bool>;  // whether something was chosen

class TwwKeyDataLink : public TDataLink {
 public:
  explicit TwwKeyDataLink(TwwKeyCombo& combo);

 protected:
  void ActiveChanged() override;
  void DataSetChanged() override;

 private:
  TwwKeyCombo& combo_;
};

// Lets people choose the order of a dataset's records, and shows the one in force. An index is listed by the label of
// its first field, "Date - Desc" when it runs backwards. Any dataset that publishes IndexDefs and IndexName will do; a
// detail has no list, since its master decides its order.
class TwwKeyCombo : public TwwDBCustomComboBox {
  CLASS_OF(TwwKeyCombo, TwwDBCustomComboBox)
 public:
  explicit TwwKeyCombo(TComponent* owner);

  TDataSource* DataSource() const { return key_link_.DataSource(); }
  void SetDataSource(TDataSource* source);           // one whose dataset has no orders is refused with a warning
  bool ShowAllIndexes() const { return show_all_; }  // every index, by its name
  void SetShowAllIndexes(bool value);
  std::string PrimaryKeyName() const;  // stands there for the index without a name
  void SetPrimaryKeyName(const std::string& name) { primary_name_ = name; }

  // Leaves out the fields that do not show: in that grid, or without one by their own Visible.
  void FillIndexList(TwwDBGrid* grid);

  void Change() override;  // puts the records in the order that the text names
  void DropDown() override;
  void CloseUp(bool accept) override;

  TwwKeyComboCloseUpEvent OnCloseUp;

  bool Stores(std::string_view property) const override;

 protected:
  virtual void UpdateIndexList();  // after every change of the dataset: the text follows its order

  // Whether the dataset has no indexes, but sorts by any field that IndexFieldNames says.
  virtual bool IsVirtualDataSet(TDataSet* dataset) const;

 private:
  friend class TwwKeyDataLink;
  void ActiveChanged(bool active);
  std::vector<std::string> Entries(TDataSet& dataset, const TStrings* selected) const;
  std::string EntryInForce(TDataSet& dataset) const;
  bool NamesFields(const TDataSet& dataset);
  void ShowOrder();
  void ApplyOrder(TDataSet& dataset);

  TwwKeyDataLink key_link_{*this};
  std::string primary_name_;
  bool show_all_ = false, updating_list_ = false, setting_index_ = false, showing_order_ = false;
};
