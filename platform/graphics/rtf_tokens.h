#pragma once

#include <string_view>

// The smallest pieces of RTF, for those who read it.

struct TRtfToken {
  enum TKind {
    End,
    Open,
    Close,
    Word,    // Text is its name; a control symbol is a name of one sign
    Plain,   // Text is bytes as they stand; long ones come in pieces
    Byte,    // Number is one that was escaped: \'e9, \{
    Binary,  // Text is what \bin brings
  };
  TKind Kind = End;
  std::string_view Text{};
  int Number = 0;  // within a thousand millions either way, whatever the digits say
  bool HasNumber = false;

  bool Is(std::string_view word) const { return Kind == Word && Text == word; }
  bool On() const { return !HasNumber || Number != 0; }  // \b and \b1 against \b0
};

class TRtfLexer {
 public:
  explicit TRtfLexer(std::string_view bytes) : bytes_(bytes) {}

  TRtfToken Next();  // line ends are left out
  std::size_t Position() const { return at_; }

  // Passes the brace that closes the open group. `visit` gets every token before it, with the number of further groups
  // that are open behind the token. False: the bytes end first.
  template <class F>
  bool ReadGroup(F visit) {
    for (std::size_t depth = 0;;) {
      const TRtfToken token = Next();
      if (token.Kind == TRtfToken::End) return false;
      if (token.Kind == TRtfToken::Close && depth-- == 0) return true;
      if (token.Kind == TRtfToken::Open) ++depth;
      visit(token, depth);
    }
  }
  bool SkipGroup() {
    return ReadGroup([](const TRtfToken&, std::size_t) {});
  }

 private:
  TRtfToken Control();
  TRtfToken ControlWord();
  char Peek(std::size_t ahead = 0) const { return at_ + ahead < bytes_.size() ? bytes_[at_ + ahead] : '\0'; }

  std::string_view bytes_;
  std::size_t at_ = 0;
};

int HexDigit(char c);  // -1: it is none
