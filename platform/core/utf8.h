#pragma once

#include <string>
#include <string_view>

// UTF-8 to UTF-16, for text that need not fit into Windows-1252 (text.h has the conversions for text that must).

enum TUTF8Result { urConverted = 0, urSourceExhausted = 1, urIllegal = 3 };

// One sequence of 1 to 4 bytes. Overlong forms and everything above U+10FFFF are illegal; surrogates are not.
bool IsLegalUTF8(std::string_view sequence);

// `wide` gets all that stands before the first fault. `lenient` lets encoded surrogates pass; `add_bom` puts U+FEFF in
// front of a text that does not begin with it.
TUTF8Result DecodeUTF8(std::string_view bytes, std::u16string& wide, bool lenient = false, bool add_bom = false);
