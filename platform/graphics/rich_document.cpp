#include "platform/graphics/rich_document.h"

#include <algorithm>

#include "platform/graphics/rich_characters.h"

namespace {

int SizeOf(const TTextRun& run) { return static_cast<int>(run.Text.size()); }

// The runs between two places of a paragraph. Those that lie wholly inside are moved out of one that is not const.
template <class P>
std::vector<TTextRun> RunsBetween(P& paragraph, int from, int to) {
  std::vector<TTextRun> runs;
  int start = 0;
  for (auto& run : paragraph.Runs) {
    const int size = SizeOf(run), first = std::max(from - start, 0), last = std::min(to - start, size);
    if (first == 0 && last == size && size > 0)
      runs.push_back(std::move(run));
    else if (first < last)
      runs.push_back({run.Text.substr(first, last - first), run.Format});
    start += size;
    if (start >= to) break;
  }
  return runs;
}

// Leaves the paragraph what lies before `at`.
void CutOff(TParagraph& paragraph, int at) {
  std::size_t kept = 0;
  for (; kept < paragraph.Runs.size() && at > 0; ++kept) {
    std::u16string& text = paragraph.Runs[kept].Text;
    text.resize(std::min<std::size_t>(text.size(), at));
    at -= static_cast<int>(text.size());
  }
  paragraph.Runs.resize(kept);
}

void AppendCharacters(const TRichText& text, std::u16string& characters) {
  for (const TParagraph& paragraph : text.Paragraphs) {
    if (&paragraph != &text.Paragraphs.front()) characters += u'\n';
    for (const TTextRun& run : paragraph.Runs) characters += run.Text;
  }
}

// Puts `with` in place of `count` elements, and moves the rest only when their number changes.
template <class T>
void ReplaceElements(std::vector<T>& all, int first, int count, std::vector<T> with) {
  const int more = static_cast<int>(with.size()) - count;
  if (more > 0) all.insert(all.begin() + first, more, T{});
  if (more < 0) all.erase(all.begin() + first, all.begin() + first - more);
  std::move(with.begin(), with.end(), all.begin() + first);
}

}  // namespace

TRichDocument::TRichDocument(TRichText text) : text_(std::move(text)) {
  Normalize(text_);
  AppendCharacters(text_, characters_);
  int start = 0;
  for (const TParagraph& paragraph : text_.Paragraphs) starts_.push_back(start), start += LengthOf(paragraph) + 1;
}

TTextRange TRichDocument::Clamped(TTextRange range) const {
  const int start = std::clamp(range.Start, 0, Length());
  return {start, std::clamp(range.Length, 0, Length() - start)};
}

int TRichDocument::ParagraphAt(int position) const {
  return static_cast<int>(std::upper_bound(starts_.begin() + 1, starts_.end(), position) - starts_.begin()) - 1;
}

TTextRange TRichDocument::ParagraphRange(int index) const {
  return {starts_[index], (index + 1 < ParagraphCount() ? starts_[index + 1] - 1 : Length()) - starts_[index]};
}

const TTextRun& TRichDocument::RunAt(int position) const {
  const int index = ParagraphAt(position);
  int end = starts_[index];
  for (const TTextRun& run : Paragraph(index).Runs)
    if (position < (end += SizeOf(run))) return run;
  return Paragraph(index).Runs.back();
}

TRichText TRichDocument::Extract(int start, int length) const {
  const TTextRange range = Clamped({start, length});
  TRichText part;
  for (int i = ParagraphAt(range.Start), last = ParagraphAt(range.End()); i <= last; ++i) {
    TParagraph piece{RunsBetween(Paragraph(i), range.Start - starts_[i], range.End() - starts_[i]),
                     Paragraph(i).Format};
    if (piece.Runs.empty()) piece.Runs.push_back({u"", RunAt(std::max(range.Start, starts_[i])).Format});
    part.Paragraphs.push_back(std::move(piece));
  }
  return part;
}

void TRichDocument::Splice(int start, int length, const TRichText& text) {
  const TTextRange range = Clamped({start, length});
  const int first = ParagraphAt(range.Start), last = ParagraphAt(range.End());
  std::u16string inserted;
  AppendCharacters(text, inserted);
  std::vector<TParagraph> fresh = text.Paragraphs;
  if (fresh.empty()) fresh.push_back({{{u"", RunAt(range.Start).Format}}, Paragraph(first).Format});

  std::vector<TTextRun> tail = RunsBetween(text_.Paragraphs[last], range.End() - starts_[last], Length());
  std::vector<TTextRun>& head = text_.Paragraphs[first].Runs;
  CutOff(text_.Paragraphs[first], range.Start - starts_[first]);
  fresh.front().Runs.insert(fresh.front().Runs.begin(), std::move_iterator(head.begin()),
                            std::move_iterator(head.end()));
  fresh.back().Runs.insert(fresh.back().Runs.end(), std::move_iterator(tail.begin()), std::move_iterator(tail.end()));

  std::vector<int> starts;
  int at = starts_[first];
  for (TParagraph& paragraph : fresh) {
    Normalize(paragraph);
    starts.push_back(at);
    at += LengthOf(paragraph) + 1;
  }
  const int more = static_cast<int>(inserted.size()) - range.Length;
  for (std::size_t i = last + 1; i < starts_.size(); ++i) starts_[i] += more;
  ReplaceElements(starts_, first, last - first + 1, std::move(starts));
  ReplaceElements(text_.Paragraphs, first, last - first + 1, std::move(fresh));
  characters_.replace(range.Start, range.Length, inserted);
}

// --- Formats ------------------------------------------------------------------------------------------------

// The runs with characters in the range, and those of the empty paragraphs whose end lies in it.
template <class F>
void TRichDocument::ForEachRun(TTextRange range, F visit) const {
  for (int i = ParagraphAt(range.Start); i < ParagraphCount() && starts_[i] < range.End(); ++i) {
    int start = starts_[i];
    for (const TTextRun& run : Paragraph(i).Runs) {
      if (start < range.End() && start + std::max(SizeOf(run), 1) > range.Start) visit(run);
      start += SizeOf(run);
    }
  }
}

TCharFormat TRichDocument::CharFormat(TTextRange range, TFormatParts* uniform) const {
  range = Clamped(range);
  if (uniform) *uniform = CharParts;
  if (!range.Length) return RunAt(std::max(range.Start - 1, starts_[ParagraphAt(range.Start)])).Format;
  if (!uniform && characters_[range.Start] != '\n') return RunAt(range.Start).Format;
  const TTextRun* first = nullptr;
  ForEachRun(range, [&](const TTextRun& run) {
    if (!first) first = &run;
    if (uniform) *uniform = *uniform * EqualParts(first->Format, run.Format);
  });
  return (first ? *first : RunAt(range.Start)).Format;
}

TParaFormat TRichDocument::ParaFormat(TTextRange range, TFormatParts* uniform) const {
  range = Clamped(range);
  const int first = ParagraphAt(range.Start), last = ParagraphAt(range.End() - 1);
  if (uniform) *uniform = ParaParts;
  for (int i = first + 1; uniform && i <= last; ++i)
    *uniform = *uniform * EqualParts(Paragraph(first).Format, Paragraph(i).Format);
  return Paragraph(first).Format;
}

bool TRichDocument::IsProtected(TTextRange range) const {
  range = Clamped(range);
  auto is_protected = [](const TTextRun& run) { return run.Format.Attributes.Has(caProtected); };
  if (!range.Length)
    return range.Start > 0 && range.Start < Length() && is_protected(RunAt(range.Start - 1)) &&
           is_protected(RunAt(range.Start));
  bool any = false;
  ForEachRun(range, [&](const TTextRun& run) { any = any || is_protected(run); });
  return any;
}

// --- Ways through the text ----------------------------------------------------------------------------------

int TRichDocument::NextChar(int position) const {
  return static_cast<int>(ClusterEnd(characters_, std::clamp(position, 0, Length())));
}

int TRichDocument::PreviousChar(int position) const {
  return static_cast<int>(ClusterStart(characters_, std::clamp(position, 0, Length())));
}

int TRichDocument::NextWord(int position) const {
  int at = std::clamp(position, 0, Length());
  const TCharacterKind kind = KindAt(characters_, at);
  if (kind == ckBreak) return NextChar(at);
  while (KindAt(characters_, at) == kind) at = NextChar(at);
  while (KindAt(characters_, at) == ckBlank) ++at;
  return at;
}

int TRichDocument::PreviousWord(int position) const {
  int at = std::clamp(position, 0, Length());
  auto before = [&] { return at > 0 ? KindAt(characters_, PreviousChar(at)) : ckBreak; };
  if (before() == ckBreak) return PreviousChar(at);
  while (before() == ckBlank) --at;
  for (const TCharacterKind kind = before(); kind != ckBreak && before() == kind;) at = PreviousChar(at);
  return at;
}

TTextRange TRichDocument::WordAt(int position) const {
  int start = std::clamp(position, 0, Length());
  if (KindAt(characters_, start) == ckBreak && start > 0 && KindAt(characters_, start - 1) != ckBreak)
    start = PreviousChar(start);
  const TCharacterKind kind = KindAt(characters_, start);
  if (kind == ckBreak) return {start, 0};
  int end = NextChar(start);
  if (kind == ckSign) return {start, end - start};
  while (start > 0 && KindAt(characters_, start - 1) == kind) --start;
  while (KindAt(characters_, end) == kind) ++end;
  return {start, end - start};
}

std::optional<int> TRichDocument::Find(std::u16string_view text, TTextRange range, TSet<TSearchOption> options) const {
  range = Clamped(range);
  const int length = static_cast<int>(text.size());
  if (!length) return std::nullopt;
  const bool exact = options.Has(soMatchCase);
  // Office programs and web pages have signs of their own for what a keyboard writes with one key.
  const auto typed = [](char16_t c) {
    constexpr std::pair<std::u16string_view, char16_t> keys[] = {{u"\u2018\u2019", u'\''},
                                                                 {u"\u201C\u201D", u'"'},
                                                                 {u"\u00A0\u202F", u' '},
                                                                 {u"\u2010\u2011\u2013\u2014", u'-'}};
    for (const auto& [signs, key] : keys)
      if (signs.find(c) != signs.npos) return key;
    return c;
  };
  auto same = [&](char16_t a, char16_t b) { return typed(a) == typed(b) || (!exact && FoldCase(a) == FoldCase(b)); };
  // "Star" is a whole word in "Star's".
  auto is_letter = [&](int at) {
    return at >= 0 && at < Length() && KindAt(characters_, at) == ckWord && typed(characters_[at]) != '\'';
  };
  for (int step = 0, steps = range.Length - length; step <= steps; ++step) {
    const int at = range.Start + (options.Has(soBackward) ? steps - step : step);
    if (!std::equal(text.begin(), text.end(), characters_.begin() + at, same)) continue;
    if (!options.Has(soWholeWord) || (!is_letter(at - 1) && !is_letter(at + length))) return at;
  }
  return std::nullopt;
}

std::vector<TTextRange> TRichDocument::Addresses(int paragraph) const {
  static constexpr std::u16string_view beginnings[] = {u"http://", u"https://", u"ftp://",  u"mailto:", u"www.",
                                                       u"file:",   u"news:",    u"telnet:", u"nntp:"};
  const TTextRange range = ParagraphRange(paragraph);
  const std::u16string_view text = std::u16string_view(characters_).substr(range.Start, range.Length);
  std::vector<TTextRange> found;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (at > 0 && KindAt(text, at - 1) == ckWord) continue;
    const auto* beginning = std::ranges::find_if(beginnings, [&](std::u16string_view one) {
      return std::ranges::equal(text.substr(at, one.size()), one, {}, FoldCase);
    });
    if (beginning == std::end(beginnings)) continue;
    const std::size_t behind = std::min(text.find_first_of(u" \t\"<>\u00A0\u201D\u2028\uFFFC", at), text.size());
    std::u16string_view address = text.substr(at, behind - at);
    const bool opened = address.find('(') != address.npos;
    address = address.substr(0, address.find_last_not_of(opened ? u".,;:!?'" : u".,;:!?')]") + 1);
    if (address.size() > beginning->size())
      found.push_back({range.Start + static_cast<int>(at), static_cast<int>(address.size())});
    at = behind;
  }
  return found;
}
