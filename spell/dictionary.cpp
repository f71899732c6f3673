#include "spell/dictionary.h"

#include <hunspell/hunspell.hxx>

#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"

namespace {

constexpr int txNoDictionary = 65087;
constexpr std::string_view CurlyApostrophe = "\x92";

// A list from another machine may be in Windows-1252.
std::string Utf8OfLine(std::string_view line) {
  return WideToUtf8(Utf8ToWide(line)) == line ? std::string(line) : ToUtf8(line);
}

std::string WordsNamedBy(const std::string& file) {
  if (!FileExists(file)) throw EDictionaryNotFound();
  const std::string text = ReadFile(file);
  for (std::string_view line : Split(text, '\n')) {
    line = Trim(line);
    if (line.empty() || line.starts_with('#')) continue;
    return NativeName((line.starts_with('/') ? "" : ExtractFilePath(file)) + std::string(line));
  }
  throw EDictionaryNotFound();
}

}  // namespace

EDictionaryNotFound::EDictionaryNotFound() : Exception(LoadStr(txNoDictionary)) {}

TDictionary::TDictionary(const std::string& file, std::string user_file) : user_file_(std::move(user_file)) {
  const std::string words = WordsNamedBy(file), rules = ChangeFileExt(words, ".aff");
  if (!FileExists(words) || !FileExists(rules)) throw EDictionaryNotFound();
  words_ = std::make_unique<Hunspell>(rules.c_str(), words.c_str());
  utf8_ = words_->get_dict_encoding() == "UTF-8";
  const std::string learned = Learned();
  for (const std::string_view line : Split(learned, '\n')) Add(Utf8OfLine(Trim(line)));
}

TDictionary::~TDictionary() = default;

// A link that came with a friend's book is not read: what it leads to would stand in the list from the next word on,
// and go back to the friend.
std::string TDictionary::Learned() const {
  return FileExists(user_file_) && !LeadsOutside(user_file_) ? ReadFile(user_file_) : "";
}

std::string TDictionary::Encoded(const std::string& utf8) const {
  const std::string plain = ReplaceText(utf8, ToUtf8(CurlyApostrophe), "'");
  return utf8_ ? plain : FromUtf8(plain).value_or(plain);
}

bool TDictionary::Knows(std::u16string_view word) const {
  const std::string encoded = Encoded(WideToUtf8(word));
  return learned_.contains(encoded) || words_->spell(encoded);
}

std::vector<std::string> TDictionary::Suggest(std::u16string_view word, int most) const {
  const bool curly = word.find(ToWide(CurlyApostrophe)) != word.npos;
  std::vector<std::string> found;
  for (const std::string& one : words_->suggest(Encoded(WideToUtf8(word)))) {
    if (std::ssize(found) >= most) break;
    if (const auto ours = utf8_ ? FromUtf8(one) : one)
      found.push_back(curly ? ReplaceText(*ours, "'", CurlyApostrophe) : *ours);
  }
  return found;
}

void TDictionary::Add(const std::string& utf8) {
  if (utf8.empty()) return;
  for (const std::string& word : {Encoded(utf8), Encoded(utf8) + "'s"}) {
    words_->add(word);
    learned_.insert(word);
  }
}

void TDictionary::Learn(std::u16string_view word) {
  if (word.ends_with(u"'s") || word.ends_with(u"\u2019s")) word.remove_suffix(2);  // Add knows that form, too
  std::string list = Learned();
  if (!list.empty() && !list.ends_with('\n')) list += '\n';
  WriteFile(user_file_, list + WideToUtf8(word) + "\n");
  Add(WideToUtf8(word));
}
