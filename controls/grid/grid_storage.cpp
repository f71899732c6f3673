// The columns as the user left them, from one run of the program to the next.
#include "controls/grid/data_grid.h"
#include "controls/services/field_settings.h"
#include "controls/services/intl.h"
#include "controls/services/string_routines.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/registry.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TwwIniAttributes) {
  PROPERTY(Enabled, false);
  PROPERTY(SaveToRegistry, false);
  PROPERTY(FileName, "");
  PROPERTY(SectionName, "");
  PROPERTY(Delimiter, ";;");
  PROPERTY(CheckNewFields, false);
}

// The grid's own name wins, then the global one. If both are empty, the program's name serves, so
// a program "shows" uses shows.ini. With the registry or in the designer the empty name is
// returned instead, which lets LacksKey notice it.
std::string TwwIniAttributes::EffectiveFileName() const {
  if (!file_name_.empty() || !GlobalIntl().Connected()) return file_name_;
  if (!GlobalIntl().IniFileName().empty() || registry_ || grid_.Is(csDesigning)) return GlobalIntl().IniFileName();
  return ExtractFileBaseName(ProgramFile()) + ".ini";
}

// Without a name of its own the section is the form's name followed by the grid's: form F and grid
// G give FG. CreateWnd fills in FormName, so it has to run before this is used for storing.
std::string TwwIniAttributes::EffectiveSectionName() const {
  return !section_name_.empty() || grid_.Is(csDesigning) ? section_name_ : FormName + grid_.Name();
}

namespace {

constexpr const char *NoKey = "FileName required when saving to registry", *NoFolder = "Directory does not exist",
                     *NoDelimiter = "Key delimiter required";

void Warn(const std::string& text) { MessageDlg(text, mtWarning, {mrOk}); }

bool LacksKey(const TwwIniAttributes& ini) { return ini.SaveToRegistry() && ini.EffectiveFileName().empty(); }

// A bare file name passes, as OpenStore puts it into the configuration folder and makes that
// folder when writing.
bool LacksFolder(const TwwIniAttributes& ini) {
  const std::string folder = ExtractFilePath(ini.EffectiveFileName());
  return !ini.SaveToRegistry() && !folder.empty() && !DirectoryExists(folder);
}

// A registry name is a key, a name with a path is taken as it is, and a bare name goes into the
// configuration folder. Reading does not create that folder.
std::unique_ptr<TCustomIniFile> OpenStore(const TwwIniAttributes& ini, bool to_write) {
  const std::string name = ini.EffectiveFileName();
  if (ini.SaveToRegistry()) return std::make_unique<TRegIniFile>(name);
  if (name.empty() || !ExtractFilePath(name).empty()) return std::make_unique<TMemIniFile>(name);
  if (to_write) ForceDirectories(ConfigFolder());
  return std::make_unique<TMemIniFile>(ConfigFolder() + name);
}

}  // namespace

// Keeps what the fields say of the columns (UseTFields), for they may be gone when the grid ends and writes it.
void TwwDBGrid::NoteFieldLayout() {
  // Returns before the clear, so a closed dataset leaves the layout noted last in place for
  // ColumnsToStore.
  if (!UseTFields() || !DataLink()->Active() || !Fields(FieldCount() - 1)) return;
  field_layout_.clear();
  for (int i = 0; i < FieldCount(); ++i)
    if (const TField* field = Fields(i))
      field_layout_.push_back({field->FieldName(), std::to_string(field->DisplayWidth()), field->DisplayLabel(),
                               field->ReadOnly() || GetColumn(i).ReadOnly() ? "T" : "F"});
}

std::vector<TwwDBGrid::TStoredColumn> TwwDBGrid::ColumnsToStore() {
  NoteFieldLayout();
  if (UseTFields()) return field_layout_;
  std::vector<TStoredColumn> columns;
  for (int i = 0; i < Selected().Count(); ++i) {
    const auto part = [&](TSelectedPart which) { return GetSelectedPart(Selected(), i, which); };
    const TwwColumn column(*this, part(spFieldName));  // knows the field's width and title, where the line has none
    // The order has to be that of TSelectedPart, as SaveToIniFile takes the parts by those
    // indexes. A line "Money\t6" becomes Money, 6, Money, F, the title coming from the column.
    columns.push_back({column.FieldName(), std::to_string(column.DisplayWidth()), column.DisplayLabel(),
                       part(spReadOnly).empty() ? "F" : part(spReadOnly)});
    if (!part(spGroup).empty()) columns.back().push_back(part(spGroup));
  }
  return columns;
}

void TwwDBGrid::SaveToIniFile() {
  if (Is(csDesigning)) return;
  // No dialog may come up while the grid is being destroyed, so the layout then just goes unsaved.
  if (LacksKey(ini_)) return Is(csDestroying) ? void() : Warn(NoKey);
  if (LacksFolder(ini_)) return Is(csDestroying) ? void() : Warn(NoFolder);
  if (ini_.Delimiter().empty()) return Warn(NoDelimiter);
  const std::vector<TStoredColumn> columns = ColumnsToStore();
  // Returning before the section is erased keeps the stored layout when there is nothing to
  // replace it.
  if (columns.empty()) return;
  const auto store = OpenStore(ini_, true);
  const std::string section = ini_.EffectiveSectionName();
  // Columns that the grid no longer has would otherwise stay in the section and come back with the
  // next load.
  store->EraseSection(section);
  for (const TStoredColumn& parts : columns) {
    // The field name is the key and the rest is joined: Place, 7, Rank, T, Result is stored as
    // Place=7;;Rank;;T;;Result.
    std::string value = parts[spWidth];
    for (std::size_t i = spTitle; i < parts.size(); ++i) value += ini_.Delimiter() + parts[i];
    store->WriteString(section, parts[spFieldName], value);
  }
  store->UpdateFile();
}

// Collects and checks the stored lines first and changes the grid at the very end, so one bad line
// leaves the present columns as they are.
void TwwDBGrid::LoadFromIniFile() {
  if (Is(csDesigning)) return;
  if (LacksKey(ini_)) return Warn(NoKey);
  if (ini_.Delimiter().empty()) return Warn(NoDelimiter);
  if (LacksFolder(ini_)) return Warn(NoFolder);
  TStrings lines;
  for (const auto& [field_name, value] : OpenStore(ini_, false)->ReadSectionValues(ini_.EffectiveSectionName())) {
    lines.Add(field_name + '\t' + ReplaceText(value, ini_.Delimiter(), "\t"));
    // A value needs the delimiter and a width that is a number: "7" fails the first test,
    // "wide;;Rank;;F" the second.
    if (value.find(ini_.Delimiter()) != std::string::npos && GetSelectedWidth(lines, lines.Count() - 1, -1) >= 0)
      continue;
    return Warn("Key Delimiter Not Found");
  }
  if (lines.Count() == 0) return;
  TStrings before;
  before.Assign(Selected());
  if (before.Count() == 0 && UseTFields() && DataLink()->Active()) FieldsToSelected(*DataLink()->DataSet(), before);
  const auto known = [&](int line) {
    const std::string name = GetSelectedPart(lines, line, spFieldName);
    return FindSelectedField(&before, name) >= 0 || (DataLink()->Active() && DataLink()->DataSet()->FindField(name));
  };
  // With no columns to compare with, such as before the dataset opens, the stored layout is taken
  // unchecked.
  bool any = before.Count() == 0;
  for (int i = 0; !any && i < lines.Count(); ++i) any = known(i);
  if (!any) return;  // of fields that there are no more: nothing would show
  // Present columns that the stored layout does not name go behind it, so the user's order stays
  // in front.
  for (int i = 0; ini_.CheckNewFields() && i < before.Count(); ++i)
    if (FindSelectedField(&lines, GetSelectedPart(before, i, spFieldName)) < 0) lines.Add(before[i]);
  WriteSelected(lines);
  SelectedChanged();
}

void TwwDBGrid::CreateWnd() {
  const TUndisturbed still(this);
  inherited::CreateWnd();
  // The layout is read for the first window alone. When the window is made anew, the columns may
  // have changed since, and loading would undo that.
  if (!still || std::exchange(shown_once_, true)) return;
  // Has to come before the load, which looks for the section under this name.
  if (const TCustomForm* form = ParentForm(this); form && ini_.FormName.empty()) ini_.FormName = form->Name();
  try {
    if (ini_.Enabled()) LoadFromIniFile();
  } catch (const EFileError& error) {
    Application().HandleException(error);  // the window opens all the same
  }
}

void TwwDBGrid::BeforeDestruction() {
  try {
    // A grid that never showed has not read the stored layout, which is the user's last one.
    if (ini_.Enabled() && shown_once_) SaveToIniFile();
  } catch (const Exception&) {
    // Column widths are no reason to keep a window open.
  }
  inherited::BeforeDestruction();
}
