// The rich-edit window's selection, and what keys and mouse do.
#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"
#include "platform/widgets/drag.h"
#include "platform/widgets/rich_edit_state.h"

TRichText WrittenOver(const TCustomRichEdit& edit, TRichText written) {
  const int end = edit.SelStart() + edit.SelLength();
  const bool last = end == edit.TextLength() || edit.WideText()[end] == '\n';
  for (TParagraph& paragraph : written.Paragraphs)
    for (TTextRun& run : paragraph.Runs) {
      const TFormatParts same = last ? TFormatParts() : EqualParts(run.Format, edit.Document().RunAt(end).Format);
      CopyParts({}, run.Format, TFormatParts{fpLink, fpProtected} - same);
    }
  return written;
}

// --- Selection ----------------------------------------------------------------------------------------------

std::u16string TCustomRichEdit::SelText() const { return WideText().substr(SelStart(), SelLength()); }

void TCustomRichEdit::SetSelection(int start, int length) {
  start = std::clamp(start, 0, TextLength());
  Select(start, start + std::clamp(length, -start, TextLength() - start));
}

void TCustomRichEdit::SelectAll() {
  SetEnds(0, TextLength(), false);
  Report();
}

void TCustomRichEdit::SetEnds(int anchor, int caret, bool line_end) {
  auto whole = [&](int position) {  // never between the halves of a pair
    position = std::clamp(position, 0, TextLength());
    return position - (position > 0 && IsLowSurrogate(WideText()[position]));
  };
  anchor = whole(anchor), caret = whole(caret);
  if (anchor != anchor_ || caret != caret_) state_->SelectionDue = true, state_->NextFormat.reset();
  anchor_ = anchor, caret_ = caret;
  state_->AtLineEnd = line_end;
  state_->Typing = tyNone;
  state_->Column.reset();
}

void TCustomRichEdit::Select(int anchor, int caret, bool line_end) {
  SetEnds(anchor, caret, line_end);
  state_->ScrollDue = true;
  Report();
}

void TCustomRichEdit::MoveCaret(int caret, bool select, bool line_end) {
  Select(select ? anchor_ : caret, caret, line_end);
}

void TCustomRichEdit::MoveToLine(int line, bool select) {
  const TRichLayout& layout = state_->Layout;
  const int column = state_->Column.value_or(CaretRect().Left - TextOrigin().X);
  const int caret = line < 0 ? 0 : line >= LineCount() ? TextLength() : layout.PositionAt(line, column);
  SetEnds(select ? anchor_ : caret, caret, caret > LineStart(line));
  state_->Column = column;
  state_->ScrollDue = true;
  Report();
}

// The text moves, and the caret keeps its place in the window.
void TCustomRichEdit::MovePage(int direction, bool select) {
  const TRichLayout& layout = state_->Layout;
  const int line = CaretLine(), top = layout.LineTop(line), height = layout.LineTop(line + 1) - top;
  int target = layout.LineAt(top + height / 2 + direction * std::max(ClientHeight() - height, 0));
  if (target == line) target += direction;
  ScrollTo({HorzScrollBar().Position, VertScrollBar().Position + layout.LineTop(target) - top});
  MoveToLine(target, select);
}

void TCustomRichEdit::MoveParagraph(int direction, bool select) {
  const TTextRange paragraph = Document().ParagraphRange(Document().ParagraphAt(caret_ - (direction < 0)));
  MoveCaret(direction < 0 ? paragraph.Start : paragraph.End() + 1, select);
}

// --- Mouse --------------------------------------------------------------------------------------------------

TTextRange TCustomRichEdit::UnitAt(TPoint point) const {
  const int nearest = CharAt(point), under = state_->Layout.CharAt(point - TextOrigin());
  if (state_->Unit == unWord && under >= 0) return Document().WordAt(under);
  if (state_->Unit == unParagraph) return Document().ParagraphRange(Document().ParagraphAt(nearest));
  return {nearest, 0};
}

std::optional<int> TCustomRichEdit::ObjectAt(TPoint point) const {
  const int at = state_->Layout.CharAt(point - TextOrigin());
  return at >= 0 && WideText()[at] == ObjectMark ? std::optional(at) : std::nullopt;
}

void TCustomRichEdit::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (TakeFocus() && !Is(csDestroying)) {
    if (button == mbLeft) BeginSelection({x, y}, shift);
    if (button == mbRight) PointAt({x, y});
  }
  if (!Is(csDestroying)) inherited::MouseDown(button, shift, x, y);
}

// The popup menu pastes where the right click was. Marked words are replaced only when the click was on them.
void TCustomRichEdit::PointAt(TPoint point) {
  const int under = state_->Layout.CharAt(point - TextOrigin()), nearest = CharAt(point);
  const int start = SelStart(), end = start + SelLength();
  if ((under >= start && under < end) || (nearest > start && nearest < end)) return;  // marked
  const auto object = ObjectAt(point);
  object ? Select(*object, *object + 1) : MoveCaret(nearest, false);
}

void TCustomRichEdit::BeginSelection(TPoint point, TShiftState shift) {
  TState& state = *state_;
  const TPoint moved = point - state.PressedAt;
  const bool third =
      PressTime() - state.DoubleClick <= TMetrics::DoubleClickTime && std::abs(moved.X) <= 4 && std::abs(moved.Y) <= 4;
  const bool extend = shift.Has(ssShift);
  state.Unit = extend ? unChar : shift.Has(ssDouble) ? unWord : third ? unParagraph : unChar;
  state.DoubleClick = state.Unit == unWord ? PressTime() : TPressTime();
  state.PressedAt = point;
  state.Dragged = false;
  state.Pressed = extend ? TTextRange{anchor_, 0} : UnitAt(point);
  const auto object = extend || state.Unit != unChar ? std::nullopt : ObjectAt(point);
  if (object) state.Pressed = {*object, 1};
  SelectTo(point);
  state.Selecting = !object;  // who wants to move a picture marks no words behind it
}

// Selects from the unit that was pressed to the one at a point, both included.
void TCustomRichEdit::SelectTo(TPoint point) {
  const TTextRange pressed = state_->Pressed, now = UnitAt(point);
  const bool backward = now.Start < pressed.Start;
  const int caret = backward ? now.Start : std::max(now.End(), pressed.End());
  const int line = state_->Layout.LineAt(point.Y - TextOrigin().Y);
  SetEnds(backward ? pressed.End() : pressed.Start, caret, caret > LineStart(line));
  Report();
}

// Past the edge the text scrolls, the faster the further the mouse is.
void TCustomRichEdit::DragSelection() {
  const TPoint at = ScreenToClient(CursorPos());
  const TPoint inside{std::max(std::min(at.X, ClientWidth() - 1), 0), std::max(std::min(at.Y, ClientHeight() - 1), 0)};
  const bool dragging = state_->Selecting && Capture() == this;
  if (!dragging || at == inside) state_->Drag.SetEnabled(false);
  if (!dragging) return;
  ScrollTo(TPoint{HorzScrollBar().Position, VertScrollBar().Position} + (at - inside));
  SelectTo(inside);
}

void TCustomRichEdit::MouseMove(TShiftState shift, int x, int y) {
  if (Capture() != this || !shift.Has(ssLeft)) state_->Selecting = false;
  if (state_->Selecting && !state_->Dragged) state_->Dragged = DragBegins(state_->PressedAt, {x, y});
  if (!state_->Dragged) {  // a hand that trembles marks nothing
  } else if (state_->Selecting && ClientRect().Contains({x, y})) {
    state_->Drag.SetEnabled(false);
    SelectTo({x, y});
  } else if (state_->Selecting) {
    if (!state_->Drag.Enabled()) state_->Drag.SetEnabled(true);
    SelectTo({x, std::max(std::min(y, ClientHeight() - 1), 0)});
  }
  if (!Is(csDestroying)) inherited::MouseMove(shift, x, y);
}

// --- Keys ---------------------------------------------------------------------------------------------------

bool TCustomRichEdit::ChildKey(int key, TShiftState shift) {
  if (key >= VK_LEFT && key <= VK_DOWN && !shift.Has(ssAlt)) return false;
  if (key == VK_RETURN && (want_returns_ || shift.Has(ssCtrl))) return false;
  if (key == VK_TAB && want_tabs_ && !shift.Has(ssCtrl) && !shift.Has(ssShift)) return false;
  return inherited::ChildKey(key, shift);
}

void TCustomRichEdit::KeyAction(int key, TShiftState shift) {
  if (shift.Has(ssAlt)) return;
  const TRichDocument& document = Document();
  const bool select = shift.Has(ssShift), ctrl = shift.Has(ssCtrl), collapse = !select && !ctrl && SelLength();
  switch (key) {
    case VK_LEFT:
      if (collapse) return MoveCaret(SelStart(), false);
      return MoveCaret(ctrl ? document.PreviousWord(caret_) : document.PreviousChar(caret_), select);
    case VK_RIGHT:
      if (collapse) return MoveCaret(SelStart() + SelLength(), false);
      return MoveCaret(ctrl ? document.NextWord(caret_) : document.NextChar(caret_), select);
    case VK_UP: return ctrl ? MoveParagraph(-1, select) : MoveToLine(CaretLine() - 1, select);
    case VK_DOWN: return ctrl ? MoveParagraph(1, select) : MoveToLine(CaretLine() + 1, select);
    case VK_PRIOR: return MovePage(-1, select);
    case VK_NEXT: return MovePage(1, select);
    case VK_HOME: return MoveCaret(ctrl ? 0 : LineStart(CaretLine()), select);
    case VK_END: return MoveCaret(ctrl ? TextLength() : state_->Layout.LineEnd(CaretLine()), select, true);
    case VK_INSERT:
      if (select) return PasteFromClipboard();
      if (ctrl) CopyToClipboard();
      return;
    case VK_DELETE: return select ? CutToClipboard() : Erase(true, ctrl);
    default: return;
  }
}

void TCustomRichEdit::CharAction(char character) {
  constexpr char select_all = 1, copy = 3, paste = 22, cut = 24, redo = 25, undo = 26, word_back = 127;
  const TShiftState shift = ShiftState();
  // Ctrl with H, I, J and M gives the characters of Backspace, Tab and Enter.
  if (shift.Has(ssCtrl) && character >= '\b' && character <= '\r' && KeyIsDown('A' + character - 1)) return;
  switch (character) {
    case select_all: return SelectAll();
    case copy: return CopyToClipboard();
    case paste: return PasteFromClipboard();
    case cut: return CutToClipboard();
    case undo: return shift.Has(ssShift) ? Redo() : Undo();
    case redo: return Redo();
    case '\b': return Erase(false, shift.Has(ssCtrl));
    case word_back: return Erase(false, true);
    case '\t': return want_tabs_ ? Type(u"\t") : void();
    case '\n':
    case '\r':
      if (!want_returns_ && !shift.Has(ssCtrl)) return;
      return shift.Has(ssShift) ? Type(std::u16string(1, LineBreak)) : TypeReturn();
    default:
      if (static_cast<unsigned char>(character) >= ' ') Type(ToWide({&character, 1}));
  }
}

void TCustomRichEdit::WideTextInput(std::u16string_view text) {
  if (!text.empty() && !ShiftState().Has(ssAlt)) Type(text);  // with Alt it was meant for a menu
}

void TCustomRichEdit::Type(std::u16string_view text) {
  const TCharacterKind kind = KindAt(text, text.size() - 1);
  const auto typed = [&] { return WrittenOver(*this, PlainFragment(text)); };
  Input(typed, kind == ckBreak ? tyNone : kind == ckBlank ? tyBlank : tyWord);
}

// Enter in an empty bullet ends the list.
void TCustomRichEdit::TypeReturn() {
  const TBusy busy(this);
  const bool empty = !SelLength() && !Document().ParagraphRange(Document().ParagraphAt(caret_)).Length;
  if (!empty || !EraseBullet()) Type(u"\n");
}

bool TCustomRichEdit::EraseBullet() {
  if (SelParagraph().Numbering == nuNone) return false;
  if (CanChange() && !Is(csDestroying)) SetSelParagraph({}, {fpNumbering, fpStartIndent, fpOffset});
  return true;
}

// Backspace behind a bullet takes only the bullet.
void TCustomRichEdit::Erase(bool forward, bool word) {
  const TBusy busy(this);
  const bool starts_line = caret_ == Document().ParagraphRange(Document().ParagraphAt(caret_)).Start;
  if (!forward && !SelLength() && starts_line && EraseBullet()) return;
  auto doomed = [&]() -> TTextRange {
    const TRichDocument& document = Document();
    if (SelLength()) return Selection();
    if (forward) return {caret_, (word ? document.NextWord(caret_) : document.NextChar(caret_)) - caret_};
    const int start = word ? document.PreviousWord(caret_) : document.PreviousChar(caret_);
    return {start, caret_ - start};
  };
  if (!doomed().Length || !CanChange() || Is(csDestroying)) return;
  const TTextRange range = doomed();
  TRichText nothing = PlainFragment({});
  if (!SelLength()) nothing = {{{{{u"", Document().CharFormat(range)}}, Document().ParaFormat(range)}}};
  // A blank ends the step, so that undo brings back word after word.
  const bool single = !SelLength() && !word;
  if (single && KindAt(WideText(), range.Start) != ckWord) state_->Typing = tyNone;
  // What is typed after a Backspace has the format of what was typed before it, also beside a bold word.
  const bool slip = !forward && !SelLength() && range.Length && WideText()[caret_ - 1] != '\n';
  if (slip) state_->NextFormat.reset();
  const TCharFormat format = TypingFormat();
  ReplaceForUser(range, nothing, !single ? tyNone : forward ? tyDelete : tyBackspace);
  if (slip && !Is(csDestroying)) SetSelFormat(format, CharParts);
}

// --- Input method and screen reader -------------------------------------------------------------------------

bool TCustomRichEdit::TextState(TTextState& state) {
  state.Caret = caret_;
  state.Anchor = anchor_;
  state.CaretRect = CaretRect();
  state.ReadOnly = read_only_;
  return true;
}

void TCustomRichEdit::Compose(std::u16string_view unfinished) {
  state_->Unfinished = unfinished;
  Invalidate();
}
