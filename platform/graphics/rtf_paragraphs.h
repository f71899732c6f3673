#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/graphics/rtf_rows.h"
#include "platform/graphics/rtf_state.h"

// For the reader only: makes paragraphs of the words of an RTF text, or of a text box in it. All that comes belongs to
// the state's group, and has its format.
//
// A row of a table becomes one paragraph, which TRtfRows parts into cells when the table has ended. The mark of a list
// ("1.", a bullet) becomes text or the paragraph's numbering when the paragraph ends.
class TRtfParagraphs {
 public:
  // Paragraphs that have ended are appended to `finished`.
  TRtfParagraphs(TRtfState& state, std::vector<TParagraph>& finished) : state_(state), finished_(finished) {}

  void Put(std::u16string_view text);
  void PutHidden(std::u16string_view text, bool goes_on);  // `goes_on`: it belongs to the hidden text before it
  void PutObject(std::string rtf, bool fills_line);

  void BeginListMark() { list_mark_.clear(); }
  void BeginRow() { edges_.clear(), in_row_ = true; }
  void AddCellEdge(int place);
  void EndCell();
  void EndRow();
  void EndParagraph(bool even_empty);

  // The text may end without the end of its paragraph, or be cut off anywhere. `even_empty`: it gives a paragraph also
  // when nothing is left. True: it ends with a table of several cells.
  bool EndText(bool even_empty);

 private:
  std::vector<TTextRun>& Runs() { return state_.Group().Target == tgListMark ? list_mark_ : paragraph_.Runs; }
  TTextRun& Run();
  void PutCellGaps();
  std::u16string ListMark() const;
  void TakeMarkAsText();
  TNumbering TakeMark(const TRtfParaState& state);
  void EndInRow(char16_t end);
  void Finish(const TRtfParaState& state);
  void FinishRow();

  TRtfState& state_;
  std::vector<TParagraph>& finished_;

  TParagraph paragraph_;          // that is being read
  TRtfParaState last_paragraph_;  // as it was at the last run: the text may end without \par
  TRtfCharState run_state_;       // of the last run
  int run_link_ = -1;
  TRtfTarget run_target_ = tgText;
  std::vector<TTextRun> list_mark_;

  std::u16string gaps_;  // ends of cells, and of paragraphs in them, that no words have followed yet
  std::optional<TRtfParaState> first_cell_;  // of the row that has begun: the whole row takes its format
  bool in_row_ = false;                      // its \row is still to come
  TRtfRows rows_;                            // of the table that is being read
  std::vector<int> edges_;                   // of its cells
  std::vector<TParaAlignment> alignments_;   // of those read so far
};
