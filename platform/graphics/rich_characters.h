#pragma once

#include <string>
#include <string_view>

#include "platform/graphics/canvas.h"

// What formatted text has to know about the characters of all the world. Positions are UTF-16 units.

constexpr bool IsHighSurrogate(char16_t c) { return c >= 0xD800 && c < 0xDC00; }
constexpr bool IsLowSurrogate(char16_t c) { return c >= 0xDC00 && c < 0xE000; }
constexpr bool IsControlCharacter(char16_t c) { return c < ' ' || (c >= 0x7F && c < 0xA0); }
void MendSurrogates(std::u16string& text);  // half a pair becomes U+FFFD

// The edges of what a reader takes for one character: a letter with its accents, an emoji with all its parts.
std::size_t ClusterEnd(std::u16string_view text, std::size_t position);
std::size_t ClusterStart(std::u16string_view text, std::size_t position);  // of the one before `position`

enum TCharacterKind { ckWord, ckBlank, ckBreak, ckSign };
TCharacterKind KindAt(std::u16string_view text, std::size_t position);  // an apostrophe inside a word belongs to it

char16_t FoldCase(char16_t c);
bool JoinsPrevious(char16_t c);  // an accent, a variation selector, a joiner
bool NeedsShaping(char16_t c);   // its looks depend on its neighbours, or it is half a pair
bool HasEmoji(std::u16string_view text);
bool IsRightToLeftLetter(char16_t c);
bool IsNeutral(char16_t c);    // takes the direction of what stands around it
bool IsIdeograph(char16_t c);  // a line may end before and behind it

// Without what looks the same in Windows-1252: accents that come as signs of their own join their letters, and the
// blanks with which web pages part words and thousands are plain ones.
std::u16string Simplified(std::u16string_view text);

std::u16string FromCodePage(std::string_view bytes, int code_page);  // an unknown one is taken as 1252
std::string WideToUtf8(std::u16string_view text);
std::u16string Utf8ToWide(std::string_view text);

// Characters that need shaping, as one piece, from whichever font has them. The width is in 1/64 pixel.
int ShapedWidth(const TFont& font, std::u16string_view text);
void DrawShaped(TCanvas& canvas, int x, int baseline, std::u16string_view text);
