#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/ui/win_control.h"

class TwwCustomDBGrid;

// One column of a grid, as its line in Selected or its field says. Lives until the grid shows no such column any more.
class TwwColumn {
 public:
  TwwColumn(TwwCustomDBGrid& grid, std::string field_name) : grid_(grid), field_name_(std::move(field_name)) {}
  TwwColumn(const TwwColumn&) = delete;

  const std::string& FieldName() const { return field_name_; }
  bool Empty() const { return field_name_.empty(); }  // no column: answers nothing and takes nothing

  int DisplayWidth() const;  // characters
  void SetDisplayWidth(int width);
  std::string DisplayLabel() const;
  bool ReadOnly() const;
  std::string GroupName() const;

  // The text below the column, with dgShowFooter.
  const std::string& FooterValue() const { return footer_; }
  void SetFooterValue(const std::string& text);

  // How the column's cells look and are edited, from the ControlType lines (controls/services/field_settings.h).
  const std::string& ControlKind() const { return kind_; }  // "CheckBox", "CustomEdit"...; empty: as text
  const std::string& ControlParameters() const { return parameters_; }
  TWinControl* Control() const { return control_.Get(); }  // for a kind that names one
  bool AlwaysShow() const { return always_show_; }         // its control shows where the grid cannot edit, too

 private:
  friend class TwwCustomDBGrid;
  friend class TwwDBGrid;
  int Line() const;

  TwwCustomDBGrid& grid_;
  std::string field_name_, footer_, kind_, parameters_;
  int line_ = 0;  // where its line was: a field may have several
  TRef<TWinControl> control_;
  bool always_show_ = false;
};

// All columns of a grid. Each keeps its object, with the footer text, for as long as the grid shows its field, and also
// while the dataset is closed.
class TwwColumnList {
 public:
  explicit TwwColumnList(TwwCustomDBGrid& grid) : grid_(grid), none_(grid, "") {}

  int Count() const { return static_cast<int>(shown_.size()); }
  TwwColumn& At(int data_col);                             // an empty one where there is none
  TwwColumn& OfField(std::string_view field_name);         // the same
  TwwColumn& ToCome(const std::string& field_name);        // one that will show when the dataset opens
  bool Show(const std::vector<std::string>& field_names);  // false: it is these already
  void ForgetHidden() { hidden_.clear(); }

 private:
  TwwColumn* Find(std::string_view field_name);

  TwwCustomDBGrid& grid_;
  TwwColumn none_;
  std::vector<std::unique_ptr<TwwColumn>> shown_, hidden_;
};
