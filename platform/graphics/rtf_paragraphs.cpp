#include "platform/graphics/rtf_paragraphs.h"

#include <algorithm>
#include <utility>

#include "platform/graphics/rich_characters.h"

namespace {

bool LooksLikeBullet(std::u16string_view mark) {
  const std::size_t first = mark.find_first_not_of(u" \t");
  if (first == mark.npos || first != mark.find_last_not_of(u" \t")) return false;
  return mark[first] == 'o' || KindAt(mark, first) == ckSign;
}

TTextRun MarkAsText(std::u16string mark, const TCharFormat& format) {
  TTextRun run{std::move(mark), format};
  CopyParts({}, run.Format, StyleParts + TFormatParts{fpLink, fpScript, fpBackColor});
  return run;
}

TParaFormat FormatOf(const TRtfParaState& state) {
  TParaFormat format = state.Format;
  format.StartIndent = state.Left + state.First;
  format.Offset = -state.First;
  if (const int lines = (state.Spacing + 6) / 12; state.Multiple && lines > 0)
    format.LineSpacingRule = lsMultiple, format.LineSpacing = lines;
  else if (state.Spacing)
    format.LineSpacingRule = state.Spacing < 0 ? lsExactly : lsAtLeast, format.LineSpacing = std::abs(state.Spacing);
  return format;
}

}  // namespace

// --- Words -------------------------------------------------------------------------------------------------

void TRtfParagraphs::Put(std::u16string_view text) {
  PutCellGaps();
  Run().Text += text;
}

void TRtfParagraphs::PutHidden(std::u16string_view text, bool goes_on) {
  std::vector<TTextRun>& runs = Runs();
  if (!goes_on || runs.empty() || runs.back().Hidden.empty()) {
    runs.push_back({{HiddenMark}, state_.Format()});
    last_paragraph_ = state_.Paragraph();
  }
  runs.back().Hidden += text;
}

void TRtfParagraphs::PutObject(std::string rtf, bool fills_line) {
  PutCellGaps();
  Runs().push_back({{ObjectMark}, state_.Format(), std::move(rtf)});
  last_paragraph_ = state_.Paragraph();
  if (fills_line) gaps_ += LineBreak;
}

TTextRun& TRtfParagraphs::Run() {
  const TRtfGroup& group = state_.Group();
  std::vector<TTextRun>& runs = Runs();
  if (runs.empty() || runs.back().IsMark() || run_state_ != group.Character || run_link_ != group.Link ||
      run_target_ != group.Target) {
    runs.push_back({u"", state_.Format()});
    run_state_ = group.Character, run_link_ = group.Link, run_target_ = group.Target;
    last_paragraph_ = group.Paragraph;
  }
  return runs.back();
}

void TRtfParagraphs::PutCellGaps() {
  if (gaps_.empty() || state_.Group().Target != tgText) return;
  std::u16string gap = std::exchange(gaps_, {});
  if (const std::u16string mark = ListMark(); !mark.empty())  // of this cell, and so no mark of the row
    gap += LooksLikeBullet(mark) ? u"\u2022\t" : mark, list_mark_.clear();
  Runs().push_back(MarkAsText(std::move(gap), state_.Format()));
  run_target_ = tgListMark;  // the words behind it have a run of their own
  last_paragraph_ = state_.Paragraph();
}

// --- Marks of lists ----------------------------------------------------------------------------------------

// Nothing for one of blanks alone: some programs put it before each heading.
std::u16string TRtfParagraphs::ListMark() const {
  std::u16string text;
  for (const TTextRun& run : list_mark_)
    if (!run.IsMark()) text += run.Text;
  return text.find_first_not_of(u" \t") == text.npos ? u"" : text.substr(text.find_first_not_of(' '));
}

// Some programs write the whole entry of a list where its mark should be, up to the end of its paragraph or cell.
void TRtfParagraphs::TakeMarkAsText() {
  if (state_.Group().Target != tgListMark) return;
  for (TRtfGroup& group : state_.Groups)
    if (group.Target == tgListMark) group.Target = tgText;
  std::vector<TTextRun> entry = std::exchange(list_mark_, {});
  if (!entry.empty()) PutCellGaps();
  std::ranges::move(entry, std::back_inserter(paragraph_.Runs));
}

// A bullet belongs to the paragraph's format, a number to its text.
TNumbering TRtfParagraphs::TakeMark(const TRtfParaState& state) {
  const std::u16string mark = ListMark();
  list_mark_.clear();
  if (state_.Tables.IsBulletList(state.List, state.Level) || LooksLikeBullet(mark)) return nuBullet;
  std::vector<TTextRun>& runs = paragraph_.Runs;
  if (state.Format.Numbering == nuNone && !mark.empty()) {
    if (runs.empty()) runs.push_back({u"", state_.Format()});
    runs.insert(runs.begin(), MarkAsText(mark, runs[0].Format));
  }
  return state.Format.Numbering;
}

// --- Tables ------------------------------------------------------------------------------------------------

void TRtfParagraphs::AddCellEdge(int place) {
  if (edges_.size() <= MaxTabs) edges_.push_back(place);
}

// A cell, or a paragraph in it.
void TRtfParagraphs::EndInRow(char16_t end) {
  TakeMarkAsText();
  if (!first_cell_)
    first_cell_ = state_.Paragraph(), first_cell_->Format.Numbering = TakeMark(state_.Paragraph());
  else if (!list_mark_.empty())
    PutCellGaps(), list_mark_.clear();
  gaps_ += end;
}

void TRtfParagraphs::EndCell() {
  EndInRow(TRtfRows::CellEnd);
  if (alignments_.size() <= MaxTabs) alignments_.push_back(state_.Paragraph().Format.Alignment);
}

void TRtfParagraphs::EndRow() {
  EndParagraph(false);
  in_row_ = false;
  gaps_.clear();
  if (paragraph_.Runs.empty()) first_cell_.reset(), alignments_.clear();
}

// --- Ends --------------------------------------------------------------------------------------------------

void TRtfParagraphs::EndParagraph(bool even_empty) {
  TakeMarkAsText();
  if (state_.Group().Target != tgText || (!even_empty && paragraph_.Runs.empty())) return;
  if (even_empty && in_row_ && state_.Paragraph().InTable) return EndInRow(LineBreak);
  Finish(state_.Paragraph());
}

bool TRtfParagraphs::EndText(bool even_empty) {
  if (first_cell_) TakeMarkAsText();
  if (!paragraph_.Runs.empty() || !ListMark().empty())
    Finish(last_paragraph_);
  else if (even_empty)
    Finish(state_.Paragraph());
  const bool in_table = rows_.HasManyCells();
  rows_.Finish(finished_);
  return in_table;
}

// `state`: of a paragraph outside of tables.
void TRtfParagraphs::Finish(const TRtfParaState& state) {
  if (first_cell_) {
    FinishRow();
  } else {
    if (!state.InTable) rows_.Finish(finished_);
    paragraph_.Format = FormatOf(state);
    paragraph_.Format.Numbering = TakeMark(state);
  }
  std::vector<TTextRun>& runs = paragraph_.Runs;
  if (runs.empty()) runs.push_back({u"", state_.Format()});
  Normalize(paragraph_);
  for (TTextRun& run : runs) MendSurrogates(run.Text), MendSurrogates(run.Hidden);
  finished_.push_back(std::exchange(paragraph_, {}));
  list_mark_.clear();
  gaps_.clear();
}

void TRtfParagraphs::FinishRow() {
  if (!list_mark_.empty()) {  // one behind its words
    PutCellGaps();
    std::ranges::move(std::exchange(list_mark_, {}), std::back_inserter(paragraph_.Runs));
  }
  rows_.Add({finished_.size(), edges_, std::exchange(alignments_, {})});
  paragraph_.Format = FormatOf(*std::exchange(first_cell_, {}));
}
