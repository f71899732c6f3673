// The two forms in which a TElIniFile is kept.
//
// Text: "[key\below]" before the values of a key, "name=value" for each, "name[0]=line" for a list of lines. Nothing is
// escaped, and the kind of a value is told from its text: "hay; oats", two lines in one value or a name "a=b" come back
// only from the binary form.
//
// Binary: byte 1 and the path begin a key; byte 0, name, kind, size of the rest and the value make a value. Numbers are
// 4 bytes, little-endian; a text is its count and its bytes.

#include "controls/themed/base/settings_store.h"

#include <cmath>

#include "controls/themed/base/stream_tools.h"
#include "controls/themed/base/text_forms.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

using namespace themed;

namespace {

// Runs `after` however `work` ends.
template <class Work, class After>
void AndAfterwards(Work work, After after) {
  try {
    work();
  } catch (...) {
    after();
    throw;
  }
  // Outside the try block, so that an exception from `after` itself does not run it a second time.
  after();
}

// The length is given because the literal contains zero bytes, at which it would otherwise end. It
// equals KeyRecord of an empty path: byte 1 and a count of 0.
const std::string BinaryStart("\1\0\0\0\0", 5);  // the root's key, which no text begins with

std::string ReadCounted(TStream& stream) {
  std::string bytes;
  if (!ReadStringFromStream(stream, bytes)) throw EReadError(InvalidStringHeader);
  return bytes;
}

std::string PayloadOf(const TElIniValue& value) {
  TMemoryStream payload;
  if (value.Kind == ivkBoolean) payload.WriteValue(static_cast<std::uint8_t>(value.Integer));
  if (value.Kind == ivkInteger) payload.WriteValue<std::int32_t>(value.Integer);
  if (value.Kind == ivkFloat) payload.WriteValue(value.Float);
  if (value.Kind == ivkString || value.Kind == ivkBinary) WriteStringToStream(payload, value.Bytes);
  // The number of lines is not written. ValueOfPayload reads counted texts until the payload ends.
  for (const std::string& line : value.Lines) WriteStringToStream(payload, line);
  return payload.Bytes();
}

TElIniValue ValueOfPayload(int kind, std::string bytes) {
  // A kind that is not known gives an empty value, which ReadBinaryForm drops. Its payload has
  // been read by then, so the next record is still found.
  if (kind < ivkBoolean || kind > ivkFloat) return {};
  TMemoryStream payload(std::move(bytes));
  TElIniValue value{static_cast<TElIniValueKind>(kind)};
  if (kind == ivkBoolean) value.Integer = payload.ReadValue<std::uint8_t>() != 0;
  if (kind == ivkInteger) value.Integer = payload.ReadValue<std::int32_t>();
  if (kind == ivkFloat) value.Float = payload.ReadValue<double>();
  if (kind == ivkString || kind == ivkBinary) value.Bytes = ReadCounted(payload);
  while (kind == ivkMultiString && payload.Position() < payload.Size()) value.Lines.push_back(ReadCounted(payload));
  return value;
}

std::string KeyRecord(const std::string& path) {
  TMemoryStream record;
  record.WriteValue<std::uint8_t>(1);
  WriteStringToStream(record, path);
  return record.Bytes();
}

std::string ValueRecord(const TElIniEntry& entry) {
  TMemoryStream record;
  record.WriteValue<std::uint8_t>(0);
  WriteStringToStream(record, entry.Name);
  record.WriteValue(static_cast<std::uint8_t>(entry.Value.Kind));
  WriteStringToStream(record, PayloadOf(entry.Value));
  return record.Bytes();
}

}  // namespace

// --- Values as texts -------------------------------------------------------------------------------------------------

TElIniValue TElIniValue::OfText(const std::string& text) {
  // Text that is no number gives 0 here, which the comparisons below sort out.
  const int number = StrToIntDef(text, 0);
  const std::string hex = IntToHex(static_cast<std::uint32_t>(number), 1);
  if (SameText(text, "true") || SameText(text, "false"))
    return {.Kind = ivkBoolean, .Integer = SameText(text, "true"), .Text = text};
  // A number counts only if writing it gives the same text again: "007" is 7, but 7 is written
  // "7", so it is no Integer and keeps its zeros.
  if (text == IntToStr(number) || text == "0x" + hex || text == "$" + hex)
    return {.Kind = ivkInteger, .Integer = number, .Text = text};
  // The same test for reals. Infinities and both signs of NaN are tried by their written form,
  // whether or not ValFloatPoint can read them.
  for (const std::optional<double>& real : {ValFloatPoint(text), {HUGE_VAL}, {-HUGE_VAL}, {NAN}, {-NAN}})
    if (real && FloatToStrPoint(*real) == text) return {.Kind = ivkFloat, .Float = *real, .Text = text};
  if (auto bytes = HexTextToData(text)) return {.Kind = ivkBinary, .Bytes = std::move(*bytes), .Text = text};
  // Text stays empty, as Bytes already has all of it.
  return {.Kind = ivkString, .Bytes = text};
}

std::string TElIniValue::AsText() const {
  // The old spelling is used only while it still means this value. With "0x10" read and Integer
  // then set to 17, the comparison fails and "17" is written.
  if (!Text.empty() && OfText(Text) == *this) return Text;
  switch (Kind) {
    case ivkBoolean: return Integer ? "true" : "false";
    case ivkInteger: return IntToStr(Integer);
    case ivkBinary: return DataToHexText(Bytes);
    case ivkFloat: return FloatToStrPoint(Float);
    case ivkMultiString: {
      std::string all;
      for (const std::string& line : Lines) (all += line) += "\r\n";
      return all;
    }
    default: return Bytes;
  }
}

// --- Loading and saving ----------------------------------------------------------------------------------------------

bool TElIniFile::Load() {
  const TBusy busy(this);  // the handlers may end the store
  // Stays set if the loading raises. ReplaceFile then knows that the file has contents which never
  // got into the store.
  unread_ = FileExists(path_) ? path_ : "";
  if (!LoadWith([&] { return ReadFile(path_); })) return false;
  unread_.clear();
  modified_ = false;  // what is here is what the file holds
  return true;
}

bool TElIniFile::LoadFromStream(TStream& stream) {
  return LoadWith([&] { return stream.ReadRest(); });
}

bool TElIniFile::LoadWith(const std::function<std::string()>& read) {
  if (use_registry_) return false;
  const TBusy busy(this);
  DoBeforeLoad();
  try {
    Empty();
    // The bytes are fetched inside the try block, so a failure to read them leaves the store empty
    // and calls DoAfterLoad, just as a failure to parse them does.
    ReadForm(read());
  } catch (...) {
    Empty();
    modified_ = false;  // what could not be read must not be saved over
    DoAfterLoad();
    throw;
  }
  DoAfterLoad();
  return true;
}

void TElIniFile::ReplaceFile() {
  // Made before the disk is touched, so an exception here leaves the old file as it was.
  const std::string form = WrittenForm();
  if (unread_ != path_) return WriteFile(path_, form);
  // The file could not be loaded, so it is kept under another name instead of being written over.
  const std::string kept = PutAside(path_);
  try {
    WriteFile(path_, form);
  } catch (...) {
    // Gives the old file its name back. `unread_` is still set, so the next attempt puts it aside
    // again.
    Quietly([&] { RenameFile(kept, path_); });
    throw;
  }
  unread_.clear();
}

bool TElIniFile::Save() {
  if (use_registry_) return false;
  const TBusy busy(this);
  DoBeforeSave();
  const bool named = !path_.empty();
  AndAfterwards(
      [&] {
        // The flag falls only after the file is written; if that raises, the changes still count
        // as unsaved. Without a path the handlers run, but nothing is written and the answer is
        // false.
        if (named) ReplaceFile(), modified_ = false;
      },
      [&] { DoAfterSave(); });
  return named;
}

void TElIniFile::SaveToStream(TStream& stream) {
  if (use_registry_) return;
  const TBusy busy(this);
  DoBeforeSave();
  AndAfterwards([&] { stream.WriteAll(WrittenForm()); }, [&] { DoAfterSave(); });
}

void TElIniFile::ReadForm(const std::string& bytes) {
  // A text store takes the binary form too, told by its first bytes. A store set to binary does
  // not look for text.
  if (!binary_ && !bytes.starts_with(BinaryStart)) return ParseText(bytes);
  TMemoryStream stream(bytes);
  try {
    ReadBinaryForm(stream);
  } catch (const EReadError& error) {
    throw EElIniError(error.Message());
  }
}

std::string TElIniFile::WrittenForm() {
  TMemoryStream stream;
  // The comment sign makes ParseValue skip this line on loading; without a sign it would come back
  // as a value, so it is left out.
  if (!binary_ && !warning_.empty() && !comment_.empty()) WriteTextLine(stream, comment_ + warning_);
  binary_ ? WriteBinaryForm(stream, root_, {}) : WriteTextForm(stream, root_, {});
  return stream.Bytes();
}

// --- Text ------------------------------------------------------------------------------------------------------------

void TElIniFile::WriteTextForm(TStream& stream, const TElIniEntry& key, const std::string& path) const {
  if (!path.empty()) {
    WriteTextLine(stream, "");
    WriteTextLine(stream, "[" + path + "]");
  }
  for (const auto& child : key.Children) {
    const std::string& name = child->Name;
    const TElIniValue& value = child->Value;
    // A list of "a" and "b" named "list" becomes "list[0]=a" and "list[1]=b", with "=" as the
    // divider.
    for (std::size_t i = 0; i < value.Lines.size(); ++i)
      WriteTextLine(stream, name + "[" + std::to_string(i) + "]" + div_char_ + value.Lines[i]);
    if (value.Kind == ivkNone || value.Kind == ivkMultiString) continue;
    // Names with "#" are those that ParseText gives to lines without a divider. Such a line is
    // written as it was, and gets the number of its new place when read again.
    const bool bare = name.empty() || name.starts_with('#');
    // Applies to a Boolean that was not read from text. It is written as 1 or 0, which OfText
    // takes for an Integer.
    const bool bit = simple_ && value.Kind == ivkBoolean && value.Text.empty();
    WriteTextLine(stream, (bare ? "" : name + div_char_) + (bit ? IntToStr(value.Integer) : value.AsText()));
  }
  // A second pass, because a header claims all lines after it: a value written behind a child key
  // would be read as that key's.
  for (const auto& child : key.Children)
    if (child->IsKey) WriteTextForm(stream, *child, path.empty() ? child->Name : path + delimiter_ + child->Name);
}

void TElIniFile::ParseLine(std::string_view line, std::string& name, bool& has_divider, std::string& value) {
  name.clear(), value.clear();
  has_divider = false;
  for (bool quoted = false; !line.empty(); line.remove_prefix(1)) {
    // Between quotes neither the comment sign nor the divider counts, and the quotes themselves
    // stay in the text. Only the first divider splits: "a=b=c" is the name "a" and the value
    // "b=c".
    if (line[0] == '"') quoted = !quoted;
    if (!quoted && !comment_.empty() && line.starts_with(comment_)) break;
    if (!quoted && !has_divider && line[0] == div_char_)
      has_divider = true;
    else
      (has_divider ? value : name) += line[0];
  }
  if (trim_) name = std::string(Trim(name)), value = std::string(Trim(value));
}

// One line of a key. Without a divider it is a value `unnamed`.
void TElIniFile::ParseValue(std::string_view line, const std::string& unnamed, TElIniEntry& section) {
  std::string name, value;
  bool has_divider = false, element = false;
  if (trim_) line = Trim(line);
  if (line.empty() || line.starts_with('[') || (!comment_.empty() && line.starts_with(comment_))) return;
  ParseLine(line, name, has_divider, value);
  if (!has_divider) value = std::exchange(name, unnamed);
  if (const std::size_t open = name.find('['); open != name.npos && name.ends_with(']')) {
    // For "list[3]" the text between the brackets is "3". The number only marks an element and is
    // not kept: lines stand in the order in which they are read.
    element = StrToIntDef(name.substr(open + 1, name.find(']') - open - 1), -1) != -1;
    name.resize(open);
  }
  if (name.empty() && &section == &root_) return;
  TElIniValue& kept = section.ValueNamed(name).Value;
  // The first element replaces a value of another kind with an empty list, and later ones add to
  // it. For a plain name that comes twice, the last value stays.
  if (!element || kept.Kind != ivkMultiString)
    kept = element ? TElIniValue{ivkMultiString} : TElIniValue::OfText(value);
  if (element) kept.Lines.push_back(value);
}

void TElIniFile::ParseText(const std::string& text) {
  TStringList lines;
  lines.SetText(text);
  TElIniEntry* section = &root_;  // null: one that cannot be opened, whose lines are skipped
  for (int number = 1; number <= lines.Count(); ++number) {
    std::string_view line = trim_ ? Trim(lines[number - 1]) : lines[number - 1];
    if (line.starts_with('[')) {
      // In a header ";" begins a remark whatever `comment_` is. The blanks before it must go too,
      // or the "]" would not be found at the end.
      if (const std::size_t remark = line.find(';'); remark != line.npos) line = Trim(line.substr(0, remark));
      if (line.ends_with(']')) line.remove_suffix(1);
      section = Find(delimiter_ + std::string(line.substr(1)), true);
    } else if (section) {
      // The number counts all lines of the text, headers and empty ones included, so two lines
      // without a divider never get the same name.
      ParseValue(line, "#" + IntToStr(number), *section);
    }
  }
}

// --- Binary ----------------------------------------------------------------------------------------------------------

void TElIniFile::WriteBinaryForm(TStream& stream, const TElIniEntry& key, const std::string& path) const {
  // Reading takes a delimiter off the front, which a name may begin with while Simple.
  stream.WriteAll(KeyRecord(path.starts_with(delimiter_) ? delimiter_ + path : path));
  // An entry that is both value and key gets two records: its value here, among its parent's, and
  // its key in the pass below. Values come first because a key record changes the section for what
  // follows.
  for (const auto& child : key.Children)
    if (child->Value.Kind != ivkNone) stream.WriteAll(ValueRecord(*child));
  for (const auto& child : key.Children)
    if (child->IsKey) WriteBinaryForm(stream, *child, path.empty() ? child->Name : path + delimiter_ + child->Name);
}

void TElIniFile::ReadBinaryForm(TStream& stream) {
  TElIniEntry* section = &root_;
  while (stream.Position() < stream.Size()) {
    const bool is_key = stream.ReadValue<std::uint8_t>();
    const std::string name = ReadCounted(stream);
    if (is_key) {
      // Find gets a path with a delimiter in front. One that is there already is not doubled,
      // which is why WriteBinaryForm adds one to a path that begins with it.
      section = Find(name.starts_with(delimiter_) ? name : delimiter_ + name, true);
      continue;
    }
    const int kind = stream.ReadValue<std::uint8_t>();
    // Read even when the section could not be opened, to bring the stream to the next record.
    TElIniValue value = ValueOfPayload(kind, ReadCounted(stream));
    if (section && value.Kind != ivkNone) section->ValueNamed(name).Value = std::move(value);
  }
}
