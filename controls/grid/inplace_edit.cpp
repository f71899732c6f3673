#include "controls/grid/inplace_edit.h"

#include "controls/grid/grid_keys.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/picture_input.h"
#include "controls/services/picture_mask.h"
#include "platform/core/published.h"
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
  SetWordWrap(grid_.Options().Has(dgWordWrap) && !one_line && !IsMasked() &&
              grid_.DefaultRowHeight() >= 2 * FontMetrics(Font()).Height);
  picture_ = field ? GetFieldPictureMask(GetPictureMaskSource(grid_, field->DataSet()), field->FieldName())
                   : TFieldPictureMask();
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
    if (!still) key = 0;
  }
  if (key) inherited::KeyDown(key, shift);
}

void TwwInplaceEdit::KeyUp(int& key, TShiftState shift) {
  inherited::KeyUp(key, shift);
  if (key == VK_DELETE && grid_.OnCheckValue) CheckPicture(EditText());
}

// Why the field cannot hold it; empty: it can, or it is a command.
std::string TwwInplaceEdit::WhyNot(char typed) const {
  const TField* field = grid_.GetCurrentField();
  return !field || static_cast<unsigned char>(typed) < ' ' || typed == 127 ? "" : WhyNotTyped(*field, typed);
}

void TwwInplaceEdit::KeyPress(char& key) {
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  if (!grid_.handing_on_) grid_.OnKeyPress(&grid_, key);
  const bool float_field = dynamic_cast<const TFloatField*>(grid_.GetCurrentField()) != nullptr;
  if (key == '\n' && float_field) key = 0;
  if (key == VK_RETURN && !grid_.Options().Has(dgAlwaysShowEditor)) grid_.UpdateData();  // before the editor closes
  if (!still) key = 0;
  if (!key) return;
  const char typed = key;
  if (const std::string reason = WhyNot(typed); !reason.empty()) {
    key = 0;
    return RefuseInput(*this, reason);
  }
  const int start = SelStart(), length = SelLength();
  const std::string before = EditText();
  if (!UsesPictureMask() || static_cast<unsigned char>(typed) < ' ' || !grid_.CanEditAcceptKey(typed)) {
    inherited::KeyPress(key);
    if (typed == VK_BACK && key && grid_.OnCheckValue && UsesPictureMask()) {
      std::string text = before;
      const int from = length ? start : std::max(start - 1, 0);
      CheckPicture(
          text.erase(static_cast<std::size_t>(from), static_cast<std::size_t>(length ? length : start - from)));
    }
    return;
  }

  const auto replaced = [&](const std::string& with) {
    std::string text = before;
    return text.replace(static_cast<std::size_t>(start), static_cast<std::size_t>(length), with);
  };
  const TwwPictureValidator validator(picture_.Mask, picture_.AutoFill);
  std::string text = replaced({typed});
  if (MaxLength() > 0 && static_cast<int>(text.size()) > MaxLength() && text.size() > before.size())
    return inherited::KeyPress(key);
  TPictureMatchResult result = validator.Picture(text, picture_.AutoFill);
  if (result == pmrError && picture_.AutoFill) {  // the mask may want a blank first
    std::string spaced = replaced(" ");
    if (validator.Picture(spaced, picture_.AutoFill) != pmrError) {
      spaced += typed;
      if (const auto now = validator.Picture(spaced, picture_.AutoFill); now != pmrError) result = now, text = spaced;
    }
  }
  const bool at_end = start + length >= static_cast<int>(before.size());
  if (result == pmrError && at_end && !HoldsValue()) {
    key = 0;
    return RefuseInput(*this, "That character does not fit here.");
  }
  if (result == pmrComplete || result == pmrIncomplete) {
    key = 0;
    if (!EditCanModify()) return;
    const bool all = length == static_cast<int>(before.size());
    const int grown = static_cast<int>(text.size()) - static_cast<int>(before.size());
    ReplaceText(text);  // one step to undo, and the grid hears of it
    const int caret = all ? static_cast<int>(text.size()) : start + std::max(grown, 1);
    SetSelection(caret, caret);
    return grid_.OnCheckValue(this, result == pmrComplete);
  }
  inherited::KeyPress(key);
  grid_.OnCheckValue(this, result != pmrError);
}

// All of the text or nothing: a cut or garbled one would be stored unnoticed.
void TwwInplaceEdit::DoPaste() {
  if (const auto text = IsMasked() ? std::nullopt : PastedText()) {
    if (const std::string reason = WhyNotPasted(grid_.GetCurrentField()); !reason.empty())
      return RefuseInput(*this, reason);
    for (const char c : *text)
      if (const std::string reason = WhyNot(c); !reason.empty()) return RefuseInput(*this, reason);
  }
  inherited::DoPaste();
}
