#pragma once

#include <string>

#include "platform/core/component.h"

// Where a grid keeps the columns as the user has arranged them: one section of an INI file or of the settings store,
// with a key for each column in their order.
//
//   [MainFormResultGrid]
//   Horse=20;;Horse;;F          width, title, T (read-only) or F, and the group if there is one
class TwwIniAttributes : public TPersistent {
  CLASS_OF(TwwIniAttributes, TPersistent)
 public:
  explicit TwwIniAttributes(const TComponent& grid) : grid_(grid) {}

  bool Enabled() const { return enabled_; }  // read when the grid first shows, written when it ends
  void SetEnabled(bool value) { enabled_ = value; }
  bool SaveToRegistry() const { return registry_; }  // FileName is a key of the settings store
  void SetSaveToRegistry(bool value) { registry_ = value; }
  const std::string& FileName() const { return file_name_; }  // without a folder: among the user's settings
  void SetFileName(const std::string& name) { file_name_ = name; }
  const std::string& SectionName() const { return section_name_; }
  void SetSectionName(const std::string& name) { section_name_ = name; }
  const std::string& Delimiter() const { return delimiter_; }
  void SetDelimiter(const std::string& text) { delimiter_ = text; }
  bool CheckNewFields() const { return check_new_fields_; }  // columns that the stored layout lacks stay, at the end
  void SetCheckNewFields(bool value) { check_new_fields_ = value; }

  // What is used where no name was set: the file of the connected GlobalIntl or the program's, and the names of form
  // and grid in one.
  std::string EffectiveFileName() const;
  std::string EffectiveSectionName() const;
  std::string FormName;

 private:
  const TComponent& grid_;
  std::string file_name_, section_name_, delimiter_ = ";;";
  bool enabled_ = false, registry_ = false, check_new_fields_ = false;
};
