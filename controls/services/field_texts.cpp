#include "controls/services/field_texts.h"

#include "controls/services/date_text.h"
#include "controls/services/string_routines.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

bool IsNumericFieldType(TFieldType type) {
  return type == ftSmallint || type == ftInteger || type == ftWord || type == ftAutoInc || type == ftFloat ||
         type == ftCurrency;
}

bool IsSearchableFieldType(TFieldType type) {
  return type != ftBytes && type != ftVarBytes && type != ftBlob && type != ftGraphic;
}

bool IsValidTextForDataType(TFieldType type, std::string_view text) {
  switch (type) {
    case ftSmallint:
    case ftInteger:
    case ftWord:
    case ftAutoInc: return IsWholeNumberText(text);
    case ftFloat:
    case ftCurrency:
    case ftBCD: return IsFloatText(text);
    case ftDate: return IsValidDateText(text);
    case ftTime: return IsValidTimeText(text);
    case ftDateTime: return IsValidDateTimeText(text) || IsValidDateText(text);
    default: return true;
  }
}

bool IsValidSearchTextForField(const TField* field, std::string_view text) {
  if (!field) return false;
  const TFieldType type = field->DataType();
  const bool needs_text =
      IsNumericFieldType(type) || type == ftBCD || type == ftDate || type == ftTime || type == ftDateTime;
  return text.empty() ? !needs_text : IsValidTextForField(*field, text);
}

namespace {

// Reads control words, groups and characters; keeps the characters that belong to the text.
class TRichTextReader {
 public:
  explicit TRichTextReader(std::string_view rtf) : rest_(rtf) {}

  std::string Read() {
    while (!rest_.empty()) {
      const char c = Take();
      if (c == '{') {
        groups_.push_back(groups_.back());
      } else if (c == '}') {
        if (groups_.size() > 2)
          groups_.pop_back();
        else
          break;
      } else if (c == '\\') {
        ReadControl();
      } else if (c != '\r' && c != '\n') {
        Put(c);
      }
    }
    if (text_.ends_with("\r\n")) text_.resize(text_.size() - 2);  // the last paragraph has an end, too
    return text_;
  }

 private:
  struct TGroup {
    bool hidden = false;  // fonts, colours, pictures
    int fallback = 1;     // how many characters stand beside a Unicode one for those who cannot read it
  };

  char Take() {
    const char c = rest_.empty() ? '\0' : rest_[0];
    rest_.remove_prefix(std::min<std::size_t>(1, rest_.size()));
    return c;
  }

  void Put(std::string_view text) {
    if (groups_.back().hidden) return;
    if (skip_ > 0)
      --skip_;
    else
      text_ += text;
  }
  void Put(char c) { Put(std::string_view(&c, 1)); }

  void ReadControl() {
    const char first = rest_.empty() ? '\0' : rest_[0];
    if ((first >= 'a' && first <= 'z') || (first >= 'A' && first <= 'Z')) return ReadWord();
    Take();
    if (first == '\'') {
      const std::string code(rest_.substr(0, 2));
      rest_.remove_prefix(code.size());
      Put(static_cast<char>(StrToIntDef("$" + code, '?')));
    } else if (first == '*') {
      groups_.back().hidden = true;
    } else if (first == '~') {
      Put('\xA0');
    } else if (first == '_') {
      Put('-');
    } else if (first == '\r' || first == '\n') {
      Put("\r\n");
    } else if (first == '\\' || first == '{' || first == '}') {
      Put(first);
    }
  }

  void ReadWord() {
    std::size_t end = 0, digits;
    while (end < rest_.size() && ((rest_[end] >= 'a' && rest_[end] <= 'z') || (rest_[end] >= 'A' && rest_[end] <= 'Z')))
      ++end;
    const std::string_view word = rest_.substr(0, end);
    digits = end;
    if (end < rest_.size() && rest_[end] == '-') ++end;
    while (end < rest_.size() && rest_[end] >= '0' && rest_[end] <= '9') ++end;
    const int number = StrToIntDef(rest_.substr(digits, end - digits), 0);
    rest_.remove_prefix(end);
    if (rest_.starts_with(' ')) Take();

    static constexpr std::string_view hidden[] = {"fonttbl", "colortbl", "stylesheet", "info",    "pict",
                                                  "object",  "header",   "headerl",    "headerr", "headerf",
                                                  "footer",  "footerl",  "footerr",    "footerf", "footnote"};
    static constexpr struct {
      std::string_view word, text;
    } characters[] = {{"par", "\r\n"},    {"line", "\r\n"},   {"row", "\r\n"},       {"tab", "\t"},
                      {"cell", "\t"},     {"bullet", "\x95"}, {"endash", "\x96"},    {"emdash", "\x97"},
                      {"lquote", "\x91"}, {"rquote", "\x92"}, {"ldblquote", "\x93"}, {"rdblquote", "\x94"}};
    for (const auto& character : characters)
      if (word == character.word) return Put(character.text);
    if (std::find(std::begin(hidden), std::end(hidden), word) != std::end(hidden)) groups_.back().hidden = true;
    if (word == "uc") groups_.back().fallback = std::max(number, 0);
    if (word == "bin") rest_.remove_prefix(std::min(static_cast<std::size_t>(std::max(number, 0)), rest_.size()));
    if (word == "u") {
      const char16_t wide = static_cast<char16_t>(number);
      const std::optional<std::string> narrow = ToNarrow({&wide, 1});
      if (!narrow) return;  // the characters that follow stand for it
      Put(*narrow);
      skip_ = groups_.back().fallback;
    }
  }

  std::string_view rest_;
  std::string text_;
  std::vector<TGroup> groups_{1};
  int skip_ = 0;
};

}  // namespace

std::string RichTextToPlainText(std::string_view rtf) {
  return rtf.starts_with("{\\rtf") ? TRichTextReader(rtf).Read() : std::string(rtf);
}
