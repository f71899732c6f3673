#pragma once

#include <string>
#include <string_view>

#include "platform/graphics/rich_text.h"

// Formatted text as RTF, in which the book keeps it and the clipboard carries it. docs/rtf.md says what is read and
// written. Time and memory grow in step with the size, whatever the bytes are; nothing here raises.

bool IsRtf(std::string_view bytes);  // begins with "{\rtf"

enum TRtfResult {
  rtfWhole,
  rtfDamaged,  // cut off, or with more behind its last brace: there may be words that the result lacks
  rtfNotRtf    // the result is the bytes as plain Windows-1252 text, in the format `plain`
};

// Always gives what can be read. Whoever means to write the text back asks for `result`, and does not write over
// damaged bytes unasked. The last "\par" ends the last paragraph and begins no new one. RTF that names no font has that
// of `plain`.
TRichText ReadRtf(std::string_view bytes, TRtfResult* result = nullptr, const TCharFormat& plain = {});

// Begins with "{\rtf1\ansi". ReadRtf gives the same text again, in its normal form.
std::string WriteRtf(const TRichText& text);
