/*
 * Edits the text of the grid's current cell. UpdateContents loads the current field's picture
 * mask; each typed character then passes the grid's own handler, the check whether the field can
 * hold it and, with a mask in use, TypeByMask. What the mask does not settle goes to the inherited
 * editor. Grid handlers may rearrange the grid while they run, so the key methods test for that
 * afterwards and drop the key. The grid's OnCheckValue hears whether the text fits.
 */
#include "controls/grid/inplace_edit.h"

#include "controls/grid/grid_keys.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/picture_input.h"
#include "controls/services/picture_mask.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/message.h"

PUBLISHED(TwwInplaceEdit) {}

TwwInplaceEdit::TwwInplaceEdit(TwwCustomDBGrid& grid) : TInplaceEdit(grid), grid_(grid) {
  SetWordWrap(grid.Options().Has(dgWordWrap));
}

bool TwwInplaceEdit::HoldsValue() const {
  const TField* field = grid_.GetCurrentField();
  return dynamic_cast<const TNumericField*>(field) || dynamic_cast<const TDateTimeField*>(field);
}

void TwwInplaceEdit::UpdateContents() {
  inherited::UpdateContents();
  const TField* field = grid_.GetCurrentField();
  const bool one_line = grid_.GetColumn(grid_.GetCurrentDataCol()).ControlKind() == "URL-Link";
  // Wrapping needs room for two lines: with a font 13 high, rows of less than 26 stay on one line.
  SetWordWrap(grid_.Options().Has(dgWordWrap) && !one_line && !IsMasked() &&
              grid_.DefaultRowHeight() >= 2 * FontMetrics(Font()).Height);
  picture_ = field ? GetFieldPictureMask(GetPictureMaskSource(grid_, field->DataSet()), field->FieldName())
                   : TFieldPictureMask();
  // CheckPicture below reads picture_, so the mask has to be settled first.
  picture_.Mask = MaskForField(picture_.Mask, field);
  if (grid_.OnCheckValue) CheckPicture(EditText());
}

void TwwInplaceEdit::BoundsChanged() {
  SetEditRight(UseRightToLeftAlignment());
  SetEditRect({2, grid_.HasFixedRowLines() ? 2 : 1, ClientWidth() - 2, ClientHeight()});
  ScrollToCaret();
}

bool TwwInplaceEdit::CheckPicture(const std::string& text) {
  const bool fits = !UsesPictureMask() || IsValidPictureText(picture_.Mask, text);
  grid_.OnCheckValue(this, fits);
  return fits;
}

// Escape takes back the text, and the record the next time.
bool TwwInplaceEdit::IsGridKey(int key, TShiftState shift) {
  return key == VK_ESCAPE || TwwGridKeys::LeavesCell(grid_, *this, key, shift);
}

void TwwInplaceEdit::KeyDown(int& key, TShiftState shift) {
  if (!IsGridKey(key, shift) && !grid_.handing_on_) {
    const TUndisturbed still(&grid_, grid_.Rearrangements());
    grid_.OnKeyDown(&grid_, key, shift);
    // A zero key keeps the inherited editor from applying it to a cell that may no longer be the
    // same.
    if (!still) key = 0;
  }
  if (key) inherited::KeyDown(key, shift);
}

void TwwInplaceEdit::KeyUp(int& key, TShiftState shift) {
  inherited::KeyUp(key, shift);
  // Delete produces no character and so never reaches KeyPress; by the time the key goes up, the
  // text has changed.
  if (key == VK_DELETE && grid_.OnCheckValue) CheckPicture(EditText());
}

// Why the field cannot hold it; empty: it can, or it is a command.
std::string TwwInplaceEdit::WhyNot(char typed) const {
  const TField* field = grid_.GetCurrentField();
  // The cast keeps bytes from 128 up from counting as negative, and so as commands: 233 would be
  // -23 as a signed char.
  return !field || static_cast<unsigned char>(typed) < ' ' || typed == 127 ? "" : WhyNotTyped(*field, typed);
}

void TwwInplaceEdit::KeyPress(char& key) {
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  if (!grid_.handing_on_) grid_.OnKeyPress(&grid_, key);
  if (key == VK_RETURN && ShiftState().Has(ssCtrl)) {
    // The key is used up even where BeginLine then adds nothing.
    key = 0;
    return still ? BeginLine() : void();
  }
  if (key == VK_RETURN && !grid_.Options().Has(dgAlwaysShowEditor)) grid_.UpdateData();  // before the editor closes
  // Asked only here because UpdateData, too, can set off handlers that rearrange the grid.
  if (!still) key = 0;
  if (!key) return;
  if (const std::string reason = WhyNot(key); !reason.empty()) {
    key = 0;
    return RefuseInput(*this, reason);
  }
  const bool command = static_cast<unsigned char>(key) < ' ';
  if (!UsesPictureMask()) return inherited::KeyPress(key);
  if (!command && grid_.CanEditAcceptKey(key)) return TypeByMask(key);
  // The control removes the character only after KeyPress returns, so the text it will leave is
  // worked out beforehand. If the inherited method clears the key, nothing is removed and no check
  // follows.
  const std::string left = key == VK_BACK ? TextAfterBackspace() : std::string();
  const char typed = key;
  inherited::KeyPress(key);
  if (typed == VK_BACK && key && grid_.OnCheckValue) CheckPicture(left);
}

// Where the cell has room for one.
void TwwInplaceEdit::BeginLine() {
  if (!MultiLine() || HoldsValue() || !EditCanModify()) return;
  const std::string line_end = "\r\n";
  // The line end counts as two characters: 19 characters with a limit of 20 would become 21, which
  // is refused.
  if (MaxLength() > 0 && static_cast<int>(TextWith(line_end).size()) > MaxLength())
    return RefuseInput(*this, WhyNotLonger(MaxLength()));
  ReplaceSelection(line_end);
}

std::string TwwInplaceEdit::TextWith(const std::string& typed) const {
  std::string text = EditText();
  // With "bc" marked in "abcd", typing "x" gives "axd"; an empty string deletes what is marked.
  return text.replace(static_cast<std::size_t>(SelStart()), static_cast<std::size_t>(SelLength()), typed);
}

std::string TwwInplaceEdit::TextAfterBackspace() const {
  if (SelLength() > 0 || SelStart() == 0) return TextWith("");
  std::string text = EditText();
  return text.erase(static_cast<std::size_t>(SelStart() - 1), 1);
}

// The mask says what becomes of the text: it may add characters, or leave the typed one out.
void TwwInplaceEdit::TypeByMask(char& key) {
  const int start = SelStart(), length = SelLength(), before = static_cast<int>(EditText().size());
  const TwwPictureValidator validator(picture_.Mask, picture_.AutoFill);
  std::string text = TextWith({key});
  // Text already over the limit may be changed as long as it does not grow.
  if (MaxLength() > 0 && static_cast<int>(text.size()) > std::max(MaxLength(), before)) return inherited::KeyPress(key);
  TPictureMatchResult result = validator.Picture(text, picture_.AutoFill);
  // For "ab" and a typed "c", "abc" has failed; "ab " is tried, then "ab c". Both must pass before
  // the result is taken.
  if (result == pmrError && picture_.AutoFill) {  // the mask may want a blank first
    std::string spaced = TextWith(" ");
    if (validator.Picture(spaced, picture_.AutoFill) != pmrError) {
      spaced += key;
      if (const auto now = validator.Picture(spaced, picture_.AutoFill); now != pmrError) result = now, text = spaced;
    }
  }
  // Only a misfit at the end of the text is refused. With 5 characters and the third one marked, 2
  // + 1 is less than 5, so the key is typed normally and the grid is told that the text does not
  // fit.
  if (result == pmrError && start + length >= before && !HoldsValue()) {
    key = 0;
    return RefuseInput(*this, "That character does not fit here.");
  }
  if (result != pmrComplete && result != pmrIncomplete) {
    inherited::KeyPress(key);
    return grid_.OnCheckValue(this, result != pmrError);
  }
  key = 0;
  if (!EditCanModify()) return;
  ReplaceText(text);  // one step to undo, and the grid hears of it
  // The caret moves by as much as the text grew, at least by one: from 3, growth from 5 to 7
  // characters leads to 5. If all was marked, or the text was empty, it goes to the end.
  const int size = static_cast<int>(text.size()), caret = length == before ? size : start + std::max(size - before, 1);
  SetSelection(caret, caret);
  grid_.OnCheckValue(this, result == pmrComplete);
}

// All of the text or nothing: a cut or garbled one would be stored unnoticed.
void TwwInplaceEdit::DoPaste() {
  if (const auto text = IsMasked() ? std::nullopt : PastedText()) {
    if (const std::string reason = WhyNotPasted(grid_.GetCurrentField()); !reason.empty())
      return RefuseInput(*this, reason);
    // The currency sign is left out of the check only: with "$" as the sign, "$12.50" is tested as
    // "12.50".
    for (const char c : ::ReplaceText(*text, Locale().CurrencyString, ""))  // as an amount may be shown
      if (const std::string reason = WhyNot(c); !reason.empty()) return RefuseInput(*this, reason);
  }
  inherited::DoPaste();
}
