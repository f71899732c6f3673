#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/graphics/rich_text.h"

struct TTextRange {
  int Start = 0, Length = 0;
  int End() const { return Start + Length; }
  bool Contains(int position) const { return position >= Start && position < End(); }
  bool operator==(const TTextRange&) const = default;
};

enum TSearchOption { soWholeWord, soMatchCase, soBackward };

// A formatted text that is addressed by positions and changed in place. Positions outside it are taken as its ends.
class TRichDocument {
 public:
  explicit TRichDocument(TRichText text = {});

  const TRichText& Text() const { return text_; }
  int Length() const { return static_cast<int>(characters_.size()); }
  const std::u16string& Characters() const { return characters_; }  // one for each position; LF ends a paragraph

  int ParagraphCount() const { return static_cast<int>(starts_.size()); }
  int ParagraphAt(int position) const;
  const TParagraph& Paragraph(int index) const { return text_.Paragraphs[static_cast<std::size_t>(index)]; }
  TTextRange ParagraphRange(int index) const;  // without its end

  // The run of the character at a position; at a paragraph's end, its last one.
  const TTextRun& RunAt(int position) const;

  // Every paragraph that the range touches, with its format and the part of it that lies inside.
  TRichText Extract(int start, int length) const;

  // Puts `text` in place of the range. Each paragraph that it reaches gets the format that it has in `text`, so
  // splicing in what Extract gave before restores everything.
  void Splice(int start, int length, const TRichText& text);

  // The format at the start of a range, and which parts of it hold for all of it. An empty range has the format of the
  // character before it; a range that ends with a paragraph's end does not reach the next paragraph.
  TCharFormat CharFormat(TTextRange range, TFormatParts* uniform = nullptr) const;
  TParaFormat ParaFormat(TTextRange range, TFormatParts* uniform = nullptr) const;
  bool IsProtected(TTextRange range) const;  // any of it; an empty range: the characters on both sides

  // --- Ways through the text -------------------------------------------------------------------------------
  int NextChar(int position) const;  // as a reader sees them: with accents and all parts of an emoji
  int PreviousChar(int position) const;
  int NextWord(int position) const;  // its start
  int PreviousWord(int position) const;
  TTextRange WordAt(int position) const;  // or the blanks or the sign there

  // The first match that lies wholly inside the range; with soBackward the last.
  std::optional<int> Find(std::u16string_view text, TTextRange range, TSet<TSearchOption> options) const;

  // Addresses in a paragraph's plain text: "https://...", "www....", "mailto:..." and their like.
  std::vector<TTextRange> Addresses(int paragraph) const;

 private:
  TTextRange Clamped(TTextRange range) const;
  template <class F>
  void ForEachRun(TTextRange range, F visit) const;

  TRichText text_;
  std::u16string characters_;
  std::vector<int> starts_;  // of the paragraphs
};
