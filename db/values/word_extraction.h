#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "db/values/collation.h"

// How texts fall into the words of a full-text index.

struct TCharSet {
  std::array<std::uint8_t, 32> Bits{};  // as stored: character c is bit c % 8 of byte c / 8

  bool Has(char c) const { return Bits[static_cast<std::uint8_t>(c) / 8] >> (static_cast<std::uint8_t>(c) % 8) & 1; }
  void Add(char c) {
    std::uint8_t& bits = Bits[static_cast<std::uint8_t>(c) / 8];
    bits = static_cast<std::uint8_t>(bits | 1 << static_cast<std::uint8_t>(c) % 8);
  }
  bool IsEmpty() const { return *this == TCharSet(); }
  bool operator==(const TCharSet&) const = default;
};

std::string CharSetToStr(const TCharSet& set);  // in ascending order, without character 0
TCharSet StrToCharSet(std::string_view characters);

constexpr int MaxTextIndexWord = 60;     // characters
constexpr int WordAt = 3, WordEnd = 64;  // its place in a key of the index

struct TTextIndexParams {
  TLanguageStringList StopWords;  // in the table's language; they get no entry in the index
  TCharSet SpaceChars;            // end a word
  TCharSet IncludeChars;          // belong to a word; what is in neither set is passed over
};
TTextIndexParams GetDefaultTextIndexParams(std::uint16_t language_id, std::uint16_t sort_id);

// The words of a text in the language of the stop words, each as it is spelled first and with the number of times it
// occurs, at most 65535. Stop words are among them. What is too long for a word is left out. In a text to search for
// `allow_wildcard` keeps "*" in its words.
TLanguageStringList ExtractTextWords(std::string_view text, const TTextIndexParams& params, bool allow_wildcard);
