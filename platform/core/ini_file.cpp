#include "platform/core/ini_file.h"

#include <algorithm>

#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

constexpr std::string_view InKeys = "%=[;\r\n", InSections = "%]\r\n";

// What numbers and dates are written with, wherever the program runs.
const TLocale& Neutral() {
  static const TLocale locale = [] {
    TLocale plain;
    plain.DateSeparator = '-';
    plain.ShortDateFormat = "yyyy/mm/dd";
    plain.LongTimeFormat = "hh:nn:ss";
    return plain;
  }();
  return locale;
}

std::string Escaped(std::string_view name, std::string_view special) {
  std::string text;
  for (std::size_t i = 0; i < name.size(); ++i) {
    const bool end_blank = name[i] == ' ' && (i == 0 || i + 1 == name.size());
    if (special.find(name[i]) != special.npos || name[i] == '\0' || end_blank)
      text += '%' + IntToHex(static_cast<unsigned char>(name[i]), 2);
    else
      text += name[i];
  }
  return text;
}

// Only what Escaped writes is taken back: "100%41" of an older file stays as it is.
std::string Unescaped(std::string_view text, std::string_view special) {
  std::string name;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const int code =
        text[i] == '%' && i + 2 < text.size() ? StrToIntDef("$" + std::string(text.substr(i + 1, 2)), -1) : -1;
    const char c = static_cast<char>(code);
    if (code >= 0 && (special.find(c) != special.npos || c == '\0' || c == ' ')) {
      name += c;
      i += 2;
    } else {
      name += text[i];
    }
  }
  return name;
}

// A value stands as it is, unless it would end its line; then it begins with "%:".
constexpr std::string_view InValues = "%\r\n", Mark = "%:";

std::string EscapedValue(std::string_view value) {
  const bool plain = value.find_first_of(std::string_view("\r\n\0", 3)) == value.npos && !value.starts_with(Mark);
  return plain ? std::string(value) : std::string(Mark) + Escaped(value, InValues);
}

std::string UnescapedValue(std::string_view text) {
  return text.starts_with(Mark) ? Unescaped(text.substr(Mark.size()), InValues) : std::string(text);
}

template <class List>
auto FindName(List& list, std::string_view name) {
  return std::find_if(list.begin(), list.end(), [&](auto& one) { return SameText(one.Name, name); });
}

}  // namespace

// --- Typed values ------------------------------------------------------------------------------------------------

int TCustomIniFile::ReadInteger(std::string_view section, std::string_view key, int otherwise) const {
  return StrToIntDef(Trim(ReadString(section, key, "")), otherwise);
}

bool TCustomIniFile::ReadBool(std::string_view section, std::string_view key, bool otherwise) const {
  return ReadInteger(section, key, otherwise) != 0;
}

double TCustomIniFile::ReadFloat(std::string_view section, std::string_view key, double otherwise) const {
  return TryStrToFloat(ReadString(section, key, ""), Neutral()).value_or(otherwise);
}

TDateTime TCustomIniFile::ReadDate(std::string_view section, std::string_view key, TDateTime otherwise) const {
  return TryStrToDateTime(ReadString(section, key, ""), Neutral()).value_or(otherwise);
}

void TCustomIniFile::WriteInteger(std::string_view section, std::string_view key, int value) {
  WriteString(section, key, IntToStr(value));
}

void TCustomIniFile::WriteBool(std::string_view section, std::string_view key, bool value) {
  WriteString(section, key, value ? "1" : "0");
}

void TCustomIniFile::WriteFloat(std::string_view section, std::string_view key, double value) {
  WriteString(section, key, FloatToStr(value, Neutral()));
}

void TCustomIniFile::WriteDate(std::string_view section, std::string_view key, TDateTime value) {
  WriteString(section, key, DateTimeToStr(value, Neutral()));
}

bool TCustomIniFile::SectionExists(std::string_view section) const {
  for (const std::string& one : ReadSections())
    if (SameText(one, section)) return true;
  return false;
}

bool TCustomIniFile::ValueExists(std::string_view section, std::string_view key) const {
  for (const std::string& one : ReadSection(section))
    if (SameText(one, key)) return true;
  return false;
}

std::vector<std::pair<std::string, std::string>> TCustomIniFile::ReadSectionValues(std::string_view section) const {
  std::vector<std::pair<std::string, std::string>> values;
  for (const std::string& key : ReadSection(section)) values.emplace_back(key, ReadString(section, key, ""));
  return values;
}

// --- The file ------------------------------------------------------------------------------------------------------

TMemIniFile::TMemIniFile(std::string name) : TCustomIniFile(std::move(name)) {
  if (!FileName().empty() && FileExists(FileName())) SetText(ReadFile(FileName()));
}

const TMemIniFile::TSection* TMemIniFile::Find(std::string_view section) const {
  const auto found = FindName(sections_, section);
  return found == sections_.end() ? nullptr : &*found;
}

TMemIniFile::TSection& TMemIniFile::Need(std::string_view section) {
  const auto found = FindName(sections_, section);
  return found == sections_.end() ? sections_.emplace_back(TSection{std::string(section), {}}) : *found;
}

std::string TMemIniFile::ReadString(std::string_view section, std::string_view key, std::string_view otherwise) const {
  if (const TSection* found = Find(section))
    if (const auto value = FindName(found->Keys, key); value != found->Keys.end()) return value->Value;
  return std::string(otherwise);
}

void TMemIniFile::WriteString(std::string_view section, std::string_view key, std::string_view value) {
  std::vector<TKey>& keys = Need(section).Keys;
  if (const auto found = FindName(keys, key); found != keys.end())
    found->Value = value;
  else
    keys.push_back({std::string(key), std::string(value)});
}

std::vector<std::string> TMemIniFile::ReadSections() const {
  std::vector<std::string> names;
  for (const TSection& section : sections_) names.push_back(section.Name);
  return names;
}

std::vector<std::string> TMemIniFile::ReadSection(std::string_view section) const {
  std::vector<std::string> names;
  if (const TSection* found = Find(section))
    for (const TKey& key : found->Keys) names.push_back(key.Name);
  return names;
}

void TMemIniFile::EraseSection(std::string_view section) {
  std::erase_if(sections_, [&](auto& one) { return SameText(one.Name, section); });
}

void TMemIniFile::DeleteKey(std::string_view section, std::string_view key) {
  if (Find(section)) std::erase_if(Need(section).Keys, [&](auto& one) { return SameText(one.Name, key); });
}

void TMemIniFile::AddSection(std::string_view section) { Need(section); }

void TMemIniFile::Clear() { sections_.clear(); }

void TMemIniFile::UpdateFile() {
  if (FileName().empty()) return;
  if (const std::string folder = ExtractFilePath(FileName()); !folder.empty()) ForceDirectories(folder);
  WriteFile(FileName(), Text());
}

std::string TMemIniFile::Text() const {
  std::string text;
  for (const TSection& section : sections_) {
    text += "[" + Escaped(section.Name, InSections) + "]\r\n";
    for (const TKey& key : section.Keys) text += Escaped(key.Name, InKeys) + "=" + EscapedValue(key.Value) + "\r\n";
    text += "\r\n";
  }
  return text;
}

void TMemIniFile::SetText(std::string_view text) {
  Clear();
  TSection* section = nullptr;
  for (std::string_view line : Split(text, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    const std::string_view trimmed = Trim(line);
    if (trimmed.empty() || trimmed[0] == ';') continue;
    if (trimmed[0] == '[' && trimmed.back() == ']') {
      section = &Need(Unescaped(trimmed.substr(1, trimmed.size() - 2), InSections));
      continue;
    }
    const std::size_t equals = line.find('=');
    if (!section || equals == line.npos) continue;
    const std::string name = Unescaped(Trim(line.substr(0, equals)), InKeys);
    if (FindName(section->Keys, name) == section->Keys.end())  // of two equal names the first one counts
      section->Keys.push_back({name, UnescapedValue(line.substr(equals + 1))});
  }
}
