#include <cmath>
#include <limits>

#include "platform/core/description_reader.h"
#include "platform/core/stream.h"
#include "platform/core/text.h"
#include "platform/core/utf8.h"

namespace {

constexpr std::string_view Signature = "PDC1";
constexpr int Deepest = 200;  // lists in lists, components in components: a damaged stream must not use up the stack

enum TStreamType : std::uint8_t {
  stEnd,
  stList,
  stInt8,
  stInt16,
  stInt32,
  stExtended,
  stShortString,
  stWord,
  stFalse,
  stTrue,
  stBytes,
  stSet,
  stText,
  stNil,
  stCollection,
  stSingle,
  stMoney,
  stDate,
  stWideText,
  stInt64,
  stUtf8
};

// 64 bits with the leading 1, and an exponent of 15 bits beside the sign.
double ReadExtended(TStream& stream) {
  const auto mantissa = stream.ReadValue<std::uint64_t>();
  const auto exponent = stream.ReadValue<std::uint16_t>();
  const double value = std::ldexp(static_cast<double>(mantissa), (exponent & 0x7FFF) - 16383 - 63);
  return exponent & 0x8000 ? -value : value;
}

void WriteExtended(TStream& stream, double value) {
  int exponent = 0;
  const double fraction = std::frexp(std::abs(value), &exponent);
  const auto high =
      static_cast<std::uint16_t>((value == 0 ? 0 : exponent + 16382) | (std::signbit(value) ? 0x8000 : 0));
  stream.WriteValue(static_cast<std::uint64_t>(std::ldexp(fraction, 64)));
  stream.WriteValue(high);
}

std::string ReadShortString(TStream& stream) { return stream.ReadBytes(stream.ReadValue<std::uint8_t>()); }

void WriteShortString(TStream& stream, std::string_view text) {
  if (text.size() > 255) throw EStreamError("A name is too long: " + std::string(text));
  stream.WriteValue(static_cast<std::uint8_t>(text.size()));
  stream.WriteAll(text);
}

std::string ReadLongString(TStream& stream) { return stream.ReadBytes(stream.ReadValue<std::int32_t>()); }

TValue ReadValueOf(TStream& stream, std::uint8_t type, int depth);

TValue ReadList(TStream& stream, int depth) {
  TValue list;
  list.Kind = TValue::List;
  while (const auto type = stream.ReadValue<std::uint8_t>())
    list.AsList.push_back(ReadValueOf(stream, type, depth + 1));
  return list;
}

// Items with an index before them or none, each a list of properties. Nothing here has any: read past them.
void SkipCollection(TStream& stream, int depth) {
  while (auto type = stream.ReadValue<std::uint8_t>()) {
    if (type == stInt8 || type == stInt16 || type == stInt32) {
      ReadValueOf(stream, type, depth + 1);
      stream.ReadValue<std::uint8_t>();
    }
    while (!ReadShortString(stream).empty()) ReadValueOf(stream, stream.ReadValue<std::uint8_t>(), depth + 1);
  }
}

TValue ReadValueOf(TStream& stream, std::uint8_t type, int depth) {
  if (depth > Deepest) throw EReadError("Stream read error");
  if ((type & 0x7F) == stInt64 || (type & 0x7F) == stUtf8) type &= 0x7F;
  switch (type) {
    case stList: return ReadList(stream, depth);
    case stInt8: return stream.ReadValue<std::int8_t>();
    case stInt16: return stream.ReadValue<std::int16_t>();
    case stInt32: return stream.ReadValue<std::int32_t>();
    case stInt64: return stream.ReadValue<std::int64_t>();
    case stExtended: return ReadExtended(stream);
    case stSingle: return static_cast<double>(stream.ReadValue<float>());
    case stMoney: return static_cast<double>(stream.ReadValue<std::int64_t>()) / 10000;
    case stDate: return stream.ReadValue<double>();
    case stShortString: return ReadShortString(stream);
    case stWord: return TValue::OfWord(ReadShortString(stream));
    case stFalse: return TValue::OfWord("no");
    case stTrue: return TValue::OfWord("yes");
    case stBytes:
    case stText: return ReadLongString(stream);
    case stUtf8: {
      std::u16string wide;
      if (DecodeUTF8(ReadLongString(stream), wide) != urConverted) throw EReadError("Stream read error");
      const auto narrow = ToNarrow(wide);
      return narrow ? TValue(*narrow) : TValue(wide);
    }
    case stWideText: {
      const std::string bytes = stream.ReadBytes(std::int64_t{stream.ReadValue<std::int32_t>()} * 2);
      std::u16string text(bytes.size() / 2, u'\0');
      std::copy(bytes.begin(), bytes.end(), reinterpret_cast<char*>(text.data()));
      return text;
    }
    case stSet: {
      TValue set;
      set.Kind = TValue::List;
      for (std::string word; !(word = ReadShortString(stream)).empty();) set.AsList.push_back(TValue::OfWord(word));
      return set;
    }
    case stCollection: SkipCollection(stream, depth); return {};
    default: return {};
  }
}

template <class T>
bool WriteInteger(TStream& stream, TStreamType type, std::int64_t value) {
  if (value < std::numeric_limits<T>::min() || value > std::numeric_limits<T>::max()) return false;
  stream.WriteValue(type);
  stream.WriteValue(static_cast<T>(value));
  return true;
}

void WriteOne(TStream& stream, const TComponent& root, const TComponent& component) {
  WriteShortString(stream, component.ClassName());
  WriteShortString(stream, component.Name());
  for (const auto& [name, value] : StoredProperties(root, component)) {
    WriteShortString(stream, name);
    WriteStreamValue(stream, value);
  }
  WriteShortString(stream, "");
  for (const TComponent* one : component.GetChildren(root)) WriteOne(stream, root, *one);
  WriteShortString(stream, "");
}

// Without a class at the end of the components that stand together.
TStoredComponent ReadOne(TStream& stream, int depth) {
  TStoredComponent one;
  one.Class = ReadShortString(stream);
  if (one.Class.empty()) return one;
  if (depth > Deepest) throw EReadError("Stream read error");
  one.Name = ReadShortString(stream);
  for (std::string name; !(name = ReadShortString(stream)).empty();)
    one.Properties.emplace_back(name, ReadStreamValue(stream));
  for (TStoredComponent child; !(child = ReadOne(stream, depth + 1)).Class.empty();)
    one.Children.push_back(std::move(child));
  return one;
}

void Build(TDescriptionReader& reader, const TStoredComponent& stored, TComponent* parent) {
  TComponent* component = reader.Begin(stored.Class, stored.Name, parent);
  for (const auto& [name, value] : stored.Properties) reader.SetProperty(*component, name, value);
  for (const TStoredComponent& child : stored.Children) Build(reader, child, component);
}

}  // namespace

TValue ReadStreamValue(TStream& stream) { return ReadValueOf(stream, stream.ReadValue<std::uint8_t>(), 0); }

void WriteStreamValue(TStream& stream, const TValue& value) {
  switch (value.Kind) {
    case TValue::Integer:
      WriteInteger<std::int8_t>(stream, stInt8, value.AsInteger) ||
          WriteInteger<std::int16_t>(stream, stInt16, value.AsInteger) ||
          WriteInteger<std::int32_t>(stream, stInt32, value.AsInteger) ||
          WriteInteger<std::int64_t>(stream, stInt64, value.AsInteger);
      return;
    case TValue::Float: stream.WriteValue(stExtended); return WriteExtended(stream, value.AsFloat);
    case TValue::Word:
      if (value.AsText == "yes" || value.AsText == "no")
        return stream.WriteValue(value.AsText == "yes" ? stTrue : stFalse);
      stream.WriteValue(stWord);
      return WriteShortString(stream, value.AsText);
    case TValue::Text:
      stream.WriteValue(value.AsText.size() > 255 ? stText : stShortString);
      if (value.AsText.size() <= 255) return WriteShortString(stream, value.AsText);
      stream.WriteValue(static_cast<std::int32_t>(value.AsText.size()));
      return stream.WriteAll(value.AsText);
    case TValue::WideText:
      stream.WriteValue(stWideText);
      stream.WriteValue(static_cast<std::int32_t>(value.AsWideText.size()));
      return stream.WriteBuffer(value.AsWideText.data(), static_cast<std::int64_t>(value.AsWideText.size()) * 2);
    case TValue::List: {
      const bool set = !value.AsList.empty() && value.AsList[0].Kind == TValue::Word;
      stream.WriteValue(set ? stSet : stList);
      for (const TValue& one : value.AsList) set ? WriteShortString(stream, one.AsText) : WriteStreamValue(stream, one);
      return stream.WriteValue(stEnd);  // or the empty word behind a set
    }
    default: return stream.WriteValue(stNil);
  }
}

void WriteComponent(TStream& stream, const TComponent& root) {
  stream.WriteAll(Signature);
  WriteOne(stream, root, root);
}

TStoredComponent ReadStoredComponent(TStream& stream) {
  if (stream.ReadBytes(std::min<std::int64_t>(4, stream.Size() - stream.Position())) != Signature)
    throw EReadError("Invalid stream format");
  return ReadOne(stream, 0);
}

void ReadComponent(TStream& stream, TComponent& root, TReadError on_error) {
  const TStoredComponent stored = ReadStoredComponent(stream);
  TDescriptionReader reader(root, on_error);
  if (!stored.Class.empty()) Build(reader, stored, nullptr);
  reader.Finish();
}
