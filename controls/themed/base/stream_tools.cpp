/*
 * Stores texts behind a count and reads them back. Succeeds turns an exception of the stream into
 * false, and both widths share WriteWithCount.
 */
#include "controls/themed/base/stream_tools.h"

namespace themed {

namespace {

template <class F>
bool Succeeds(F call) {
  bool done = false;
  // done is set after the call, so an exception skips it.
  Quietly([&] { call(), done = true; });
  return done;
}

// The count is in characters, not bytes: two wide ones give 2 and then four bytes.
bool WriteWithCount(TStream& stream, std::size_t count, std::string_view bytes) {
  return Succeeds([&] { stream.WriteValue(static_cast<std::int32_t>(count)), stream.WriteAll(bytes); });
}

}  // namespace

bool WriteStringToStream(TStream& stream, std::string_view text) { return WriteWithCount(stream, text.size(), text); }

bool WriteWideStringToStream(TStream& stream, std::u16string_view text) {
  return WriteWithCount(stream, text.size(), BytesOfWide(text));
}

bool ReadStringFromStream(TStream& stream, std::string& text) {
  return Succeeds([&] { text = stream.ReadBytes(stream.ReadValue<std::int32_t>()); });
}

bool ReadWideStringFromStream(TStream& stream, std::u16string& text) {
  // Doubled in 64 bits, as a large count would overflow 32.
  return Succeeds([&] { text = WideOfBytes(stream.ReadBytes(std::int64_t{2} * stream.ReadValue<std::int32_t>())); });
}

void WriteTextLine(TStream& stream, std::string_view text) {
  stream.WriteAll(text);
  if (!text.ends_with("\r\n")) stream.WriteAll("\r\n");
}

// The view borrows the memory of text.
std::string_view BytesOfWide(std::u16string_view text) {
  return {reinterpret_cast<const char*>(text.data()), text.size() * 2};
}

std::u16string WideOfBytes(std::string_view bytes) {
  std::u16string text(bytes.size() / 2, u'\0');
  // Five bytes make two units, and only four are copied.
  bytes.copy(reinterpret_cast<char*>(text.data()), text.size() * 2);
  return text;
}

}  // namespace themed
