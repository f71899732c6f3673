#include "platform/core/utf8.h"

#include <algorithm>
#include <bit>

namespace {

std::size_t SequenceLength(unsigned char lead) {
  return lead < 0xC0 ? 1 : static_cast<std::size_t>(std::min(std::countl_one(lead), 6));
}

char32_t CodePoint(std::string_view sequence) {
  char32_t code = static_cast<unsigned char>(sequence[0]);
  if (sequence.size() > 1) code &= 0x7Fu >> sequence.size();
  for (unsigned char byte : sequence.substr(1)) code = code << 6 | (byte & 0x3Fu);
  return code;
}

TUTF8Result Decode(std::string_view bytes, std::u16string& wide, bool lenient) {
  while (!bytes.empty()) {
    const std::size_t length = SequenceLength(static_cast<unsigned char>(bytes[0]));
    if (length > bytes.size()) return urSourceExhausted;
    if (!IsLegalUTF8(bytes.substr(0, length))) return urIllegal;
    const char32_t code = CodePoint(bytes.substr(0, length));
    if (code >= 0xD800 && code <= 0xDFFF && !lenient) return urIllegal;
    if (code > 0xFFFF) wide += static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
    wide += static_cast<char16_t>(code > 0xFFFF ? 0xDC00 + (code & 0x3FF) : code);
    bytes.remove_prefix(length);
  }
  return urConverted;
}

}  // namespace

bool IsLegalUTF8(std::string_view sequence) {
  if (sequence.empty() || sequence.size() > 4) return false;
  const auto lead = static_cast<unsigned char>(sequence[0]);
  int lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80, highest = lead == 0xF4 ? 0x8F : 0xBF;
  for (unsigned char byte : sequence.substr(1)) {
    if (byte < lowest || byte > highest) return false;
    lowest = 0x80, highest = 0xBF;
  }
  return lead < 0x80 || (lead >= 0xC2 && lead <= 0xF4);
}

TUTF8Result DecodeUTF8(std::string_view bytes, std::u16string& wide, bool lenient, bool add_bom) {
  wide.clear();
  const TUTF8Result result = Decode(bytes, wide, lenient);
  if (add_bom && !wide.starts_with(u'\xFEFF')) wide.insert(0, 1, u'\xFEFF');
  return result;
}
