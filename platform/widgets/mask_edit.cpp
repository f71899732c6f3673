#include "platform/widgets/mask_edit.h"

#include <algorithm>

#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/clipboard.h"

PUBLISHED(TCustomMaskEdit) {
  UNSTORED(Text);  // the stored one
  PROPERTY(EditMask, "");
}

// --- TEditMask ---------------------------------------------------------------------------------------------

namespace {

bool Letter(char c) { return LowerCase(c) != UpperCase(c); }
bool Digit(char c) { return c >= '0' && c <= '9'; }

}  // namespace

TEditMask::TEditMask(const std::string& mask) {
  int part = 0;
  TCharCase letters = ecNormal;
  std::string options[2];
  for (std::size_t i = 0; i < mask.size(); ++i) {
    const char c = mask[i];
    const char next = i + 1 < mask.size() ? mask[i + 1] : '\0';
    if (c == ';') {
      if (part < 2)
        ++part;
      else
        options[1] += c;
    } else if (part > 0) {
      options[part - 1] += c;
    } else if (c == '!' && positions_.empty()) {
      from_right_ = true;
    } else if (c == '<' && next == '>') {
      letters = ecNormal;
      ++i;
    } else if (c == '<' || c == '>') {
      letters = c == '<' ? ecLowerCase : ecUpperCase;
    } else if (c == '\\' && next) {
      positions_.push_back({0, next, ecNormal});
      ++i;
    } else if (std::string_view("LlAaCc09#").find(c) != std::string_view::npos) {
      positions_.push_back({c, 0, letters});
    } else {
      const char fixed = c == ':' ? Locale().TimeSeparator : c == '/' ? Locale().DateSeparator : c == '_' ? ' ' : c;
      positions_.push_back({0, fixed, ecNormal});
    }
  }
  saves_fixed_ = options[0] != "0";
  if (!options[1].empty()) blank_ = options[1][0];
}

bool TEditMask::Accept(int position, char& c) const {
  const TPosition& at = positions_[static_cast<std::size_t>(position)];
  if (at.Case == ecUpperCase) c = UpperCase(c);
  if (at.Case == ecLowerCase) c = LowerCase(c);
  switch (at.Kind) {
    case 'L': return Letter(c);
    case 'l': return Letter(c) || c == ' ';
    case 'A': return Letter(c) || Digit(c);
    case 'a': return Letter(c) || Digit(c) || c == ' ';
    case '0': return Digit(c);
    case '9': return Digit(c) || c == ' ';
    case '#': return Digit(c) || c == ' ' || c == '+' || c == '-';
    case 'C':
    case 'c': return true;
    default: return c == at.Fixed;
  }
}

std::string TEditMask::Empty() const {
  std::string shown;
  for (const TPosition& at : positions_) shown += at.Kind ? blank_ : at.Fixed;
  return shown;
}

std::string TEditMask::Format(const std::string& stored) const {
  std::string shown = Empty();
  int open = 0;
  for (const TPosition& at : positions_) open += at.Kind != 0;
  std::size_t from = 0;
  int skip = from_right_ && !saves_fixed_ ? std::max(0, open - static_cast<int>(stored.size())) : 0;
  for (int i = 0; i < Size() && from < stored.size(); ++i) {
    if (IsFixed(i)) {
      if (saves_fixed_ && stored[from] == positions_[static_cast<std::size_t>(i)].Fixed) ++from;
    } else if (skip > 0) {
      --skip;
    } else {
      char c = stored[from++];
      if (c != ' ' && Accept(i, c)) shown[static_cast<std::size_t>(i)] = c;
    }
  }
  return shown;
}

std::string TEditMask::Store(const std::string& shown) const {
  std::string typed;  // what stands in the open places
  for (std::size_t i = 0; i < positions_.size(); ++i)
    if (positions_[i].Kind) typed += i >= shown.size() || shown[i] == blank_ ? ' ' : shown[i];
  if (from_right_) {
    const std::size_t end = typed.find_last_not_of(' ') + 1;
    typed = std::string(typed.size() - end, ' ') + typed.substr(0, end);
  }
  if (!saves_fixed_) {
    const std::size_t start = from_right_ ? std::min(typed.find_first_not_of(' '), typed.size()) : 0;
    return typed.substr(start, typed.find_last_not_of(' ') + 1 - start);
  }
  std::string stored;
  std::size_t from = 0;
  for (const TPosition& at : positions_) stored += at.Kind ? typed[from++] : at.Fixed;
  return stored;
}

int TEditMask::FirstMissing(const std::string& shown) const {
  for (int i = 0; i < Size(); ++i) {
    const char kind = positions_[static_cast<std::size_t>(i)].Kind;
    const bool needed = kind == 'L' || kind == 'A' || kind == 'C' || kind == '0';
    if (needed && (i >= static_cast<int>(shown.size()) || shown[static_cast<std::size_t>(i)] == blank_)) return i;
  }
  return -1;
}

std::string TEditMask::Clear(std::string shown, int from, int to) const {
  for (int i = from; i < std::min(to, Size()); ++i)
    if (!IsFixed(i)) shown[static_cast<std::size_t>(i)] = blank_;
  return shown;
}

int TEditMask::NextOpen(int position) const {
  while (position < Size() && IsFixed(position)) ++position;
  return position;
}

bool TEditMask::Type(TShown& shown, char character) const {
  const auto same = [&](int i) { return IsFixed(i) && positions_[static_cast<std::size_t>(i)].Fixed == character; };
  int at = shown.From;
  while (at < Size() && IsFixed(at) && !same(at)) ++at;
  const bool fits = at < Size() && Accept(at, character);
  if (!Letter(character) && !Digit(character)) {
    // The caret passes fixed characters by itself. Who types them all the same, or a blank or another sign in their
    // place, adds nothing.
    const bool passed = shown.From > 0 && IsFixed(shown.From - 1);
    if (passed && (same(shown.From - 1) || character == ' ' || !fits)) return true;
    while (!fits && at < Size() && !same(at)) ++at;
  }
  if (at >= Size() || !Accept(at, character)) return false;
  shown.Text = Clear(std::move(shown.Text), shown.From, shown.To);
  if (!IsFixed(at)) shown.Text[static_cast<std::size_t>(at)] = character == ' ' ? blank_ : character;
  shown.From = shown.To = IsFixed(at) ? at + 1 : NextOpen(at + 1);
  return true;
}

// --- TCustomMaskEdit ---------------------------------------------------------------------------------------

TCustomMaskEdit::~TCustomMaskEdit() = default;

void TCustomMaskEdit::SetEditMask(const std::string& mask) {
  if (mask == mask_text_) return;
  const std::string stored = Text();
  mask_text_ = mask;
  mask_ = mask.empty() ? nullptr : std::make_unique<TEditMask>(mask);
  SetText(stored);
}

const std::string& TCustomMaskEdit::Text() const {
  if (!mask_) return EditText();
  return stored_ = mask_->Store(EditText());
}

void TCustomMaskEdit::SetText(const std::string& text) { inherited::SetText(mask_ ? mask_->Format(text) : text); }
void TCustomMaskEdit::SetEditText(const std::string& text) { inherited::SetText(text); }

void TCustomMaskEdit::ValidateEdit() {
  const int missing = mask_ ? mask_->FirstMissing(EditText()) : -1;
  if (missing < 0) return;
  SetSelection(missing, missing);
  throw EDBEditError("Something is missing here. Please fill it in, or press Escape to undo your changes.");
}

void TCustomMaskEdit::Reset() {
  if (!Modified()) return;
  inherited::SetText(entered_);
  SetModified(false);  // also where the same text stands there again
  SelectAll();
}

void TCustomMaskEdit::Enter() {
  entered_ = EditText();
  inherited::Enter();
  if (!mask_ || entered_ != mask_->Empty() || !ShiftState().Has(ssLeft)) return;
  Post(this, [this] {  // wherever the click has set the caret, what is typed begins at the start
    if (Focused() && EditText() == entered_) SelectAll();
  });
}

void TCustomMaskEdit::Exit() {
  if (mask_ && Modified()) ValidateEdit();
  inherited::Exit();
}

// --- Typing with a mask ------------------------------------------------------------------------------------

int TCustomMaskEdit::PreviousOpen(int position) const {
  do --position;
  while (position >= 0 && mask_->IsFixed(position));
  return position;
}

void TCustomMaskEdit::PutShown(const std::string& shown, int caret) {
  if (shown != EditText()) ReplaceText(shown);
  SetSelection(caret, caret);
}

void TCustomMaskEdit::ClearRange(int from, int to, int caret) { PutShown(mask_->Clear(EditText(), from, to), caret); }

bool TCustomMaskEdit::PutChars(std::string_view typed) {
  const TEditMask::TShown before{EditText(), SelStart(), SelStart() + SelLength()};
  TEditMask::TShown after = before;
  const bool fit = std::ranges::all_of(typed, [&](char character) { return mask_->Type(after, character); });
  if (after != before) PutShown(after.Text, after.From);
  return fit;
}

// EditCanModify comes first: it may begin what makes the window writable.
bool TCustomMaskEdit::MayChange() { return EditCanModify() && !ReadOnly() && !WindowReadOnly(); }

void TCustomMaskEdit::KeyDown(int& key, TShiftState shift) {
  inherited::KeyDown(key, shift);
  if (!mask_ || key != VK_DELETE || shift.Has(ssShift)) return;
  key = 0;
  if (!MayChange()) return;
  const int at = SelStart();
  ClearRange(at, at + std::max(SelLength(), 1), at);
}

void TCustomMaskEdit::KeyPress(char& key) {
  inherited::KeyPress(key);
  if (!mask_ || !key) return;
  const char typed = key;
  const bool text = static_cast<unsigned char>(typed) >= ' ', back = typed == VK_BACK;
  if (typed == VK_TAB || typed == VK_RETURN || typed == VK_ESCAPE || back || text) key = 0;
  if (typed == VK_ESCAPE) return Reset();
  if (!back && !text) return;
  if (!MayChange()) return Beep();
  if (text) {
    if (!PutChars({&typed, 1})) Beep();
  } else if (SelLength()) {
    ClearRange(SelStart(), SelStart() + SelLength(), SelStart());
  } else if (const int at = PreviousOpen(SelStart()); at >= 0) {
    ClearRange(at, at + 1, at);
  }
}

void TCustomMaskEdit::DoCut() {
  if (!mask_) return inherited::DoCut();
  if (!SelLength() || PasswordChar() || !MayChange()) return;
  SetClipboardText(SelText());
  ClearRange(SelStart(), SelStart() + SelLength(), SelStart());
}

void TCustomMaskEdit::DoPaste() {
  if (!mask_) return inherited::DoPaste();
  if (!MayChange()) return;
  const auto text = ClipboardText();
  if (!text) return inherited::DoPaste();  // which says why not
  if (!PutChars(std::string_view(*text).substr(0, text->find_first_of("\r\n")))) Beep();
}
