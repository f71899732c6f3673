#pragma once

#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/exceptions.h"

class Hunspell;

struct EDictionaryNotFound : Exception {
  EDictionaryNotFound();
};

// The words of a language, and those that people have added. Both kinds of apostrophe are one.
class TDictionary {
 public:
  // `file` (".DCT") is a text whose first line that is no remark (#) names a Hunspell ".dic", with its ".aff" beside
  // it. Raises EDictionaryNotFound when one of the three is missing. `user_file` has a word a line, in UTF-8, and need
  // not be there yet.
  TDictionary(const std::string& file, std::string user_file);
  ~TDictionary();

  bool Knows(std::u16string_view word) const;
  std::vector<std::string> Suggest(std::u16string_view word, int most) const;  // in Windows-1252, the likeliest first

  // Adds the word for good, with its possessive. Words of other copies of the program stay. Raises EFileError.
  void Learn(std::u16string_view word);

 private:
  std::string Learned() const;
  void Add(const std::string& utf8);
  std::string Encoded(const std::string& utf8) const;

  std::unique_ptr<Hunspell> words_;
  std::set<std::string> learned_;  // words_ goes on refusing those that it has in other capitals
  std::string user_file_;
  bool utf8_ = true;  // false: the dictionary is in Windows-1252
};
