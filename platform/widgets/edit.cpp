#include "platform/widgets/edit.h"

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/menu.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"
#include "platform/widgets/drag.h"
#include "platform/widgets/text_menu.h"

PUBLISHED(TCustomEdit) {
  PROPERTY(TabStop, true);
  PROPERTY(ParentColor, false);
  PROPERTY(Cursor, crIBeam);
  UNSTORED(Text);  // it is the caption
  PROPERTY(BorderStyle, bsSingle);
  PROPERTY(MaxLength, 0);
  PROPERTY(ReadOnly, false);
  PROPERTY(AutoSelect, true);
  PROPERTY(HideSelection, true);
  PROPERTY(CharCase, ecNormal);
  PROPERTY(PasswordChar, 0);
  PROPERTY(WordWrap, false);
  PROPERTY(WantReturns, false);
  PROPERTY(ShowVertScrollBar, false);
  EVENT(OnChange);
}

PUBLISHED(TEdit) {}

namespace {

constexpr int UndoSteps = 100;

bool EndsLine(char c) { return c == '\r' || c == '\n'; }

// The length of the edit's text with another one in place of its selection.
int LengthWith(const TCustomEdit& edit, std::string_view insert) {
  return static_cast<int>(edit.TControl::Text().size() + insert.size()) - edit.SelLength();
}

// The width of a line with one more character, in 1/64 pixel. A tab ends at the next multiple of 8 average characters.
int Advanced(const TFontFace& face, int width, char16_t c) {
  if (c != '\t') return width + TextMeasurer().Advance(face, c);
  const int tab = std::max(1, TextMeasurer().Metrics(face).AveCharWidth * 8) * 64;
  return (width / tab + 1) * tab;
}

}  // namespace

// One caret blinks in the whole program, and one selection is dragged.
struct TCustomEdit::TBlink {
  TRef<TCustomEdit> Edit, Dragged;
  TTimer CaretTimer{nullptr}, DragTimer{nullptr};
  bool On = true;

  TBlink() {
    CaretTimer.SetInterval(TMetrics::CaretBlinkTime);
    CaretTimer.SetEnabled(false);
    CaretTimer.OnTimer = [this](TObject*) {
      On = !On;
      if (Edit) Edit->InvalidateCaret();
    };
    DragTimer.SetInterval(TMetrics::DragInterval);
    DragTimer.SetEnabled(false);
    DragTimer.OnTimer = [this](TObject*) {
      if (Dragged && Capture() == Dragged.Get()) return Dragged->DragSelection();
      Drag(nullptr);
    };
  }
  void Start(TCustomEdit* at) {
    Edit = at;
    On = true;
    CaretTimer.SetEnabled(at != nullptr);
    if (at) CaretTimer.Restart();
  }
  void Drag(TCustomEdit* outside) {
    if (Dragged.Get() == outside) return;
    Dragged = outside;
    DragTimer.SetEnabled(outside != nullptr);
  }
};

TCustomEdit::TBlink& TCustomEdit::Blink() {
  static TBlink& blink = *new TBlink;
  return blink;
}

TCustomEdit::TCustomEdit(TComponent* owner) : TScrollingWinControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csTakesText, csOpaque} - TControlStyle{csAcceptsControls});
  SetTabStop(true);
  SetCursor(crIBeam);
  SetColor(clWindow);
  SetBorderStyle(bsSingle);
  SetBounds(0, 0, 121, 26);
}

TCustomEdit::~TCustomEdit() = default;

// --- Text and selection ------------------------------------------------------------------------------------

void TCustomEdit::SetText(const std::string& text) {
  if (text == TControl::Text()) return;
  undo_.clear();
  modified_ = typing_ = false;
  anchor_ = caret_ = scroll_ = top_line_ = 0;
  lines_.clear();
  inherited::SetText(text);
  LinesChanged();
  Change();
}

std::string TCustomEdit::SelText() const {
  return TControl::Text().substr(static_cast<std::size_t>(SelStart()), static_cast<std::size_t>(SelLength()));
}

void TCustomEdit::SetSelection(int anchor, int caret) {
  const int length = static_cast<int>(TControl::Text().size());
  typing_ = false;
  column_ = -1;
  if (anchor < 0) {
    anchor_ = caret_;
  } else {
    anchor_ = std::clamp(anchor, 0, length);
    caret_ = std::clamp(caret, 0, length);
  }
  ScrollToCaret();
  Invalidate();
  if (!Focused()) return;
  Blink().Start(this);
  if (TWindow* window = TWindow::Of(*this)) window->TextStateChanged();
}

int TCustomEdit::Snap(int position, int step) const {
  const std::string& text = TControl::Text();
  const auto at = static_cast<std::size_t>(std::clamp(position, 0, static_cast<int>(text.size())));
  const bool inside = MultiLine() && at > 0 && at < text.size() && text[at - 1] == '\r' && text[at] == '\n';
  return static_cast<int>(at) + (inside ? step : 0);
}

void TCustomEdit::MoveCaret(int caret, bool select) {
  caret = Snap(caret, caret < caret_ ? -1 : 1);
  SetSelection(select ? anchor_ : caret, caret);
}

void TCustomEdit::MoveLines(int lines, bool select) {
  const int line = LineFromChar(caret_), target = std::clamp(line + lines, 0, LineCount() - 1);
  if (column_ < 0) column_ = CharPos(caret_).X;
  const int column = column_;
  if (target == line) return MoveCaret(lines < 0 ? 0 : static_cast<int>(TControl::Text().size()), select);
  MoveCaret(CharAt(column, edit_rect_.Top + (target - top_line_) * LineHeight()), select);
  column_ = column;
}

void TCustomEdit::PutText(const std::string& text, int caret) {
  lines_.clear();
  inherited::SetText(text);
  LinesChanged();
  SetSelection(caret, caret);
  modified_ = true;
  Change();
}

void TCustomEdit::ReplaceSelection(const std::string& insert) {
  std::string text = TControl::Text();
  if (!typing_ || SelLength()) undo_.push_back({text, anchor_, caret_});
  if (undo_.size() > UndoSteps) undo_.erase(undo_.begin());
  const int start = SelStart();
  text.replace(static_cast<std::size_t>(start), static_cast<std::size_t>(SelLength()), insert);
  PutText(text, start + static_cast<int>(insert.size()));
}

void TCustomEdit::ReplaceText(const std::string& text) {
  const std::string& old = TControl::Text();
  const auto same = std::mismatch(old.begin(), old.end(), text.begin(), text.end());
  const auto start = static_cast<std::size_t>(same.first - old.begin());
  std::size_t end = 0;
  while (end + start < std::min(old.size(), text.size()) && old[old.size() - end - 1] == text[text.size() - end - 1])
    ++end;
  SetSelection(static_cast<int>(start), static_cast<int>(old.size() - end));
  ReplaceSelection(text.substr(start, text.size() - end - start));
}

void TCustomEdit::SetPasswordChar(char character) {
  password_char_ = character;
  LinesChanged();
  Invalidate();
}

void TCustomEdit::SetReadOnly(bool value) {
  read_only_ = value;
  if (TWindow* window = Focused() ? TWindow::Of(*this) : nullptr) window->TextStateChanged();
}

void TCustomEdit::SetWindowReadOnly(bool value) {
  if (std::exchange(window_read_only_, value) == value) return;
  if (TWindow* window = Focused() ? TWindow::Of(*this) : nullptr) window->TextStateChanged();
}

void TCustomEdit::SetHideSelection(bool value) { hide_selection_ = value, Invalidate(); }
void TCustomEdit::SetEditRight(bool value) { edit_right_ = value, Invalidate(); }
void TCustomEdit::SetCaretVisible(bool value) { caret_visible_ = value, InvalidateCaret(); }
void TCustomEdit::SetWordWrap(bool value) { word_wrap_ = value, LinesChanged(), Invalidate(); }
void TCustomEdit::SetWantReturns(bool value) { want_returns_ = value, LinesChanged(), Invalidate(); }

void TCustomEdit::SetShowVertScrollBar(bool value) {
  show_bar_ = value;
  UpdateBar();
}

// --- Commands ----------------------------------------------------------------------------------------------

void TCustomEdit::CutToClipboard() { Perform(TMessage{TMessage::Cut}); }
void TCustomEdit::CopyToClipboard() { Perform(TMessage{TMessage::Copy}); }
void TCustomEdit::PasteFromClipboard() { Perform(TMessage{TMessage::Paste}); }
void TCustomEdit::Undo() { Perform(TMessage{TMessage::Undo}); }

void TCustomEdit::WndProc(TMessage& message) {
  switch (message.Kind) {
    case TMessage::Copy:
      if (SelLength() && !password_char_) SetClipboardText(SelText());
      return;
    case TMessage::Cut: return DoCut();
    case TMessage::Paste:
      typing_ = false;  // a step of its own
      return DoPaste();
    case TMessage::Undo: return DoUndo();
    default: inherited::WndProc(message);
  }
}

void TCustomEdit::DoCut() {
  if (!SelLength() || password_char_ || Locked()) return;
  SetClipboardText(SelText());
  ReplaceSelection("");
}

std::optional<std::string> TCustomEdit::PastedText() const {
  std::optional<std::string> text = ClipboardText();
  if (!text || MultiLine()) return text;
  text->erase(std::find_if(text->begin(), text->end(), EndsLine), text->end());
  const auto blank = [](char c) { return static_cast<unsigned char>(c) < ' ' || c == '\xA0'; };
  if (!password_char_) std::replace_if(text->begin(), text->end(), blank, ' ');
  return text;
}

void TCustomEdit::DoPaste() {
  if (Locked()) return;
  const std::optional<std::string> pasted = PastedText();
  if (!pasted) return RefuseForeignText(*this);
  if (pasted->empty()) return Beep();
  std::string text;
  for (std::size_t i = 0; i < pasted->size(); ++i) {
    const char c = (*pasted)[i];
    if (!EndsLine(c)) {
      text += char_case_ == ecLowerCase ? LowerCase(c) : char_case_ == ecUpperCase ? UpperCase(c) : c;
      continue;
    }
    if (c == '\r' && i + 1 < pasted->size() && (*pasted)[i + 1] == '\n') ++i;
    text += "\r\n";
  }
  if (const int most = MaxTyped(); most && LengthWith(*this, text) > most)
    return RefuseInput(*this, WhyNotLonger(most));
  ReplaceSelection(text);
  const std::string all = MultiLine() ? "" : ClipboardText().value_or("");
  if (Trim(all).find_first_of("\r\n") != std::string::npos) RefuseInput(*this, "Only the first line fits here.");
}

void TCustomEdit::DoUndo() {
  if (undo_.empty() || Locked()) return;
  const TStep step = undo_.back();
  undo_.pop_back();
  PutText(step.Text, step.Caret);
  SetSelection(step.Anchor, step.Caret);
}

// --- Lines -------------------------------------------------------------------------------------------------

std::string TCustomEdit::ShownText() const { return Shown(0, static_cast<int>(TControl::Text().size())); }

std::string TCustomEdit::Shown(int start, int end) const {
  const auto length = static_cast<std::size_t>(end - start);
  if (password_char_) return std::string(length, password_char_);
  std::string shown = TControl::Text().substr(static_cast<std::size_t>(start), length);
  if (!MultiLine())
    std::replace_if(
        shown.begin(), shown.end(), [](char c) { return EndsLine(c) || c == '\t'; }, ' ');
  return shown;
}

int TCustomEdit::LineHeight() const { return FontMetrics(const_cast<TCustomEdit*>(this)->Font()).Height; }

const std::vector<TCustomEdit::TLine>& TCustomEdit::Lines() const {
  if (!lines_.empty()) return lines_;
  const std::string text = ShownText();
  const int length = static_cast<int>(text.size());
  if (!MultiLine()) {
    lines_.push_back({0, length, length});
    return lines_;
  }
  const std::u16string wide = ToWide(text);
  const TFontFace& face = const_cast<TCustomEdit*>(this)->Font().Face();
  const int room = word_wrap_ ? std::max(edit_rect_.Width() - 1, 1) * 64 + 31 : 0;
  int start = 0, blank = -1, width = 0;
  for (int i = 0; i < length; ++i) {
    const char c = text[static_cast<std::size_t>(i)];
    if (EndsLine(c) && !password_char_) {
      const bool pair = c == '\r' && i + 1 < length && text[static_cast<std::size_t>(i) + 1] == '\n';
      lines_.push_back({start, i, i + 1 + pair});
      i += pair;
      start = i + 1, blank = -1, width = 0;
      continue;
    }
    width = Advanced(face, width, wide[static_cast<std::size_t>(i)]);
    if (c == ' ') {
      blank = i;  // one that does not fit hangs over
    } else if (room && width > room && i > start) {
      const int next = blank >= start ? blank + 1 : i;
      lines_.push_back({start, blank >= start ? blank : i, next});
      start = next, blank = -1, width = 0;
      i = next - 1;
    }
  }
  lines_.push_back({start, length, length});
  return lines_;
}

int TCustomEdit::LineCount() const { return static_cast<int>(Lines().size()); }

int TCustomEdit::LineStart(int line) const {
  return Lines()[static_cast<std::size_t>(std::clamp(line, 0, LineCount() - 1))].Start;
}

int TCustomEdit::LineFromChar(int position) const {
  const auto& lines = Lines();
  auto after =
      std::upper_bound(lines.begin(), lines.end(), position, [](int at, auto& line) { return at < line.Start; });
  return std::max(0, static_cast<int>(after - lines.begin()) - 1);
}

void TCustomEdit::LinesChanged() {
  lines_.clear();
  UpdateBar();
}

void TCustomEdit::UpdateBar() {
  if (!show_bar_) return SetVertScrollBar({});
  const int page = std::max(1, edit_rect_.Height() / LineHeight());
  top_line_ = std::clamp(top_line_, 0, std::max(0, LineCount() - page));
  SetVertScrollBar({LineCount() - 1, page, top_line_, true});
}

// --- Places ------------------------------------------------------------------------------------------------

void TCustomEdit::SetEditRect(const TRect& rect) {
  own_rect_ = !rect.Empty();
  const TRect now = own_rect_ ? rect : ClientRect();
  if (now == edit_rect_) return;
  edit_rect_ = now;
  LinesChanged();
  ScrollToCaret();
}

void TCustomEdit::Resize() {
  inherited::Resize();
  if (!own_rect_) SetEditRect({});
}

void TCustomEdit::FontChanged() {
  inherited::FontChanged();
  LinesChanged();
  ScrollToCaret();
}

std::vector<int> TCustomEdit::Stops(const TLine& line) const {
  const TFontFace& face = const_cast<TCustomEdit*>(this)->Font().Face();
  const std::u16string wide = ToWide(Shown(line.Start, line.End));
  std::vector<int> stops{0};
  stops.reserve(wide.size() + 1);
  int width = 0;  // in 1/64 pixel, rounded once for each place as measuring does
  for (char16_t c : wide) {
    width = Advanced(face, width, c);
    stops.push_back((width + 32) / 64);
  }
  return stops;
}

int TCustomEdit::LineLeft(const std::vector<int>& stops) const {
  const int slack = edit_rect_.Width() - 1 - stops.back();
  const bool right = edit_right_ || UseRightToLeftAlignment();
  return edit_rect_.Left - scroll_ + (right && slack > 0 ? slack : 0);
}

TPoint TCustomEdit::CharPos(int position) const {
  const int number = LineFromChar(position);
  const TLine& line = Lines()[static_cast<std::size_t>(number)];
  const std::vector<int> stops = Stops(line);
  const auto at = static_cast<std::size_t>(std::clamp(position, line.Start, line.End) - line.Start);
  return {LineLeft(stops) + stops[at], edit_rect_.Top + (number - top_line_) * LineHeight()};
}

int TCustomEdit::CharAt(int x, int y) const {
  const int below = y - edit_rect_.Top, height = LineHeight();
  const int number =
      MultiLine() ? std::clamp(top_line_ + (below < 0 ? (below + 1) / height - 1 : below / height), 0, LineCount() - 1)
                  : 0;
  const TLine& line = Lines()[static_cast<std::size_t>(number)];
  const std::vector<int> stops = Stops(line);
  const int left = LineLeft(stops);
  int at = 0;
  while (at < line.End - line.Start &&
         x >= left + (stops[static_cast<std::size_t>(at)] + stops[static_cast<std::size_t>(at) + 1]) / 2)
    ++at;
  const bool broken_word = line.End == line.Next && number + 1 < LineCount();  // its end is the next line's start
  return line.Start + (broken_word ? std::min(at, line.End - line.Start - 1) : at);
}

void TCustomEdit::ScrollToCaret() {
  const int number = LineFromChar(caret_), page = std::max(1, edit_rect_.Height() / LineHeight());
  const TLine& line = Lines()[static_cast<std::size_t>(number)];
  const std::vector<int> stops = Stops(line);
  const int at = stops[static_cast<std::size_t>(std::clamp(caret_, line.Start, line.End) - line.Start)];
  const int room = std::max(edit_rect_.Width() - 1, 1);
  int scroll = 0;
  if (!word_wrap_) {
    scroll = std::clamp(scroll_, std::max(0, at - room), at);
    if (!MultiLine()) scroll = std::min(scroll, std::max(0, stops.back() - room));
  }
  const int top = MultiLine() ? std::clamp(top_line_, std::max(0, number - page + 1), number) : 0;
  if (scroll == scroll_ && top == top_line_) return;
  scroll_ = scroll;
  top_line_ = top;
  Invalidate();
  UpdateBar();
}

void TCustomEdit::Scroll(bool, TScrollCode code, int position) {
  // A press on the bar gives the edit the focus, as a press on its text does.
  if (Capture() == this && code != scEndScroll && !Focused() && CanFocus()) SetFocus();
  const int page = VertScrollBar().Page;
  const int top = code == scLineUp     ? top_line_ - 1
                  : code == scLineDown ? top_line_ + 1
                  : code == scPageUp   ? top_line_ - page
                  : code == scPageDown ? top_line_ + page
                                       : position;
  top_line_ = std::clamp(top, 0, std::max(0, LineCount() - page));
  UpdateBar();
  Invalidate();
}

// --- Painting ----------------------------------------------------------------------------------------------

void TCustomEdit::PaintBorder(TCanvas& canvas) {
  const TRect rect{0, 0, Width(), Height()};
  const TLooks looks = !Enabled()  ? TLooks{lkDisabled}
                       : Focused() ? TLooks{lkFocused}
                       : hot_      ? TLooks{lkHot}
                                   : TLooks{};
  canvas.FrameRect(rect, FieldColor(Color(), looks), BorderWidth());
  Ctl3D() ? DrawFieldFrame(canvas, rect, looks) : canvas.FrameRect(rect, FrameColor());
}

void TCustomEdit::PaintBackground(TCanvas& canvas) {
  if (Enabled()) return inherited::PaintBackground(canvas);
  canvas.FillRect(ClientRect(), FieldColor(Color(), {lkDisabled}));
}

void TCustomEdit::Paint(TCanvas& canvas) {
  const TPaintCopy* copy = PaintingCopy();
  if (!copy) return PaintText(canvas);
  DrawText(canvas, copy->Text ? *copy->Text : ShownText(), ClientRect().Shrunk(1),
           {tfSingleLine, tfVCenter, tfNoPrefix});
}

namespace {

// Draws a piece of one line. Its tabs leave room and draw nothing.
void DrawRun(TCanvas& canvas, int left, int top, std::string_view line, const std::vector<int>& stops) {
  for (std::size_t from = 0; from < line.size();) {
    const std::size_t tab = std::min(line.find('\t', from), line.size());
    canvas.TextOut(left + stops[from], top, line.substr(from, tab - from));
    from = tab + 1;
  }
}

}  // namespace

void TCustomEdit::PaintText(TCanvas& whole) {
  TCanvas canvas(whole, edit_rect_);
  const TRect clip = canvas.ClipRect();
  if (clip.Empty()) return;
  const int height = LineHeight(), start = SelStart(), end = start + SelLength();
  const bool selected = start != end && (Focused() || !hide_selection_);
  const int first = top_line_ + std::max(0, clip.Top / height);
  for (int number = first; number < LineCount(); ++number) {
    const int top = (number - top_line_) * height;
    if (top >= clip.Bottom || (number > top_line_ && top + height > edit_rect_.Height())) break;  // no half lines
    const TLine& line = Lines()[static_cast<std::size_t>(number)];
    const std::string text = Shown(line.Start, line.End);
    const std::vector<int> stops = Stops(line);
    const int left = LineLeft(stops) - edit_rect_.Left;
    DrawRun(canvas, left, top, text, stops);
    if (!selected || end <= line.Start || start >= line.End) continue;
    auto at = [&](int position) {
      return left + stops[static_cast<std::size_t>(std::clamp(position, line.Start, line.End) - line.Start)];
    };
    const TRect marked{at(start), top, at(end), top + height};
    canvas.FillRect(marked, clHighlight);
    TCanvas inside(canvas, marked);
    inside.Font.SetColor(clHighlightText);
    DrawRun(inside, left - marked.Left, 0, text, stops);
  }

  if (!Focused() || !caret_visible_) return;
  const TPoint caret = CharPos(caret_) - edit_rect_.TopLeft();
  if (!unfinished_.empty()) {
    const int width = TextWidth(canvas.Font, unfinished_);
    canvas.FillRect(TRect::Of(caret.X, caret.Y, width, height), Color());
    canvas.TextOut(caret.X, caret.Y, unfinished_);
    canvas.FillRect(TRect::Of(caret.X, caret.Y + height - 1, width, 1), canvas.Font.Color());
  }
  if (Blink().Edit.Get() == this && Blink().On) canvas.FillRect(TRect::Of(caret.X, caret.Y, 1, height), clWindowText);
}

void TCustomEdit::InvalidateCaret() {
  const TPoint at = CharPos(caret_);
  Invalidate(TRect::Of(at.X, at.Y, 1, LineHeight()) * edit_rect_);
}

// --- Focus and mouse ---------------------------------------------------------------------------------------

void TCustomEdit::Enter() {
  if (auto_select_ && !ShiftState().Has(ssLeft)) SelectAll();
  inherited::Enter();
}

void TCustomEdit::FocusGained() {
  Blink().Start(this);
  Invalidate();
}

void TCustomEdit::FocusLost() {
  unfinished_.clear();
  typing_ = false;  // what is typed later is a step of its own
  if (Blink().Edit.Get() == this) Blink().Start(nullptr);
  Invalidate();
}

void TCustomEdit::MouseEnter() {
  hot_ = true;
  Invalidate();
  inherited::MouseEnter();
}

void TCustomEdit::MouseLeave() {
  hot_ = false;
  Invalidate();
  inherited::MouseLeave();
}

void TCustomEdit::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const bool focused = Focused();
  // A right click that brings the focus also sets the caret where there are several lines: what is pasted then replaces
  // none of them.
  if (TakeFocus() && (button == mbLeft || (!focused && auto_select_ && MultiLine()))) {
    const int at = CharAt(x, y);
    press_ = CursorPos();
    drags_ = false;
    if (shift.Has(ssDouble) && x < CharPos(at + 1).X) {
      SetSelection(WordEdge(at + 1, -1), WordEdge(at, 1));
      const std::size_t word = Trim(SelText()).size();  // the blank stays when another word is typed over it
      SetSelection(SelStart(), SelStart() + static_cast<int>(word));
    } else {
      MoveCaret(at, shift.Has(ssShift));
    }
  }
  inherited::MouseDown(button, shift, x, y);
}

void TCustomEdit::MouseMove(TShiftState shift, int x, int y) {
  if (shift.Has(ssLeft) && Capture() == this && Focused()) {
    drags_ = drags_ || DragBegins(press_, CursorPos());
    if (drags_) DragSelection();
    Blink().Drag(!drags_ || edit_rect_.Contains({x, y}) ? nullptr : this);
  }
  inherited::MouseMove(shift, x, y);
}

TPopupMenu* TCustomEdit::ContextMenuAt(TPoint) {
  for (const TControl* around = this; around; around = around->Parent())
    if (around->PopupMenu()) return PopupMenu();
  return &TextMenu();
}

void TCustomEdit::DragSelection() {
  const TPoint at = ScreenToClient(CursorPos());
  MoveCaret(CharAt(at.X, at.Y), true);
}

int TCustomEdit::WordEdge(int from, int step) const {
  const std::string& text = TControl::Text();
  const int length = static_cast<int>(text.size());
  auto blank = [&](int index) { return static_cast<unsigned char>(text[static_cast<std::size_t>(index)]) <= ' '; };
  int at = std::clamp(from, 0, length);
  if (step < 0) {
    while (at > 0 && blank(at - 1)) --at;
    while (at > 0 && !blank(at - 1)) --at;
  } else {
    while (at < length && !blank(at)) ++at;
    while (at < length && blank(at)) ++at;
  }
  return at;
}

// --- Keys --------------------------------------------------------------------------------------------------

bool TCustomEdit::ChildKey(int key, TShiftState shift) {
  if (key >= VK_LEFT && key <= VK_DOWN && !shift.Has(ssAlt)) return false;
  if (key == VK_RETURN && want_returns_) return false;
  return inherited::ChildKey(key, shift);
}

void TCustomEdit::KeyAction(int key, TShiftState shift) {
  const bool select = shift.Has(ssShift), ctrl = shift.Has(ssCtrl), lines = MultiLine();
  const int length = static_cast<int>(TControl::Text().size());
  const int page = std::max(1, edit_rect_.Height() / LineHeight() - 1);
  switch (key) {
    case VK_UP:
      if (lines) return MoveLines(-1, select);
      [[fallthrough]];
    case VK_LEFT:
      if (!ctrl && !select && SelLength()) return MoveCaret(SelStart(), false);
      return MoveCaret(ctrl ? WordEdge(caret_, -1) : caret_ - 1, select);
    case VK_DOWN:
      if (lines) return MoveLines(1, select);
      [[fallthrough]];
    case VK_RIGHT:
      if (!ctrl && !select && SelLength()) return MoveCaret(SelStart() + SelLength(), false);
      return MoveCaret(ctrl ? WordEdge(caret_, 1) : caret_ + 1, select);
    case VK_PRIOR:
      if (lines) MoveLines(-page, select);
      return;
    case VK_NEXT:
      if (lines) MoveLines(page, select);
      return;
    case VK_HOME: return MoveCaret(ctrl || !lines ? 0 : LineStart(LineFromChar(caret_)), select);
    case VK_END: {
      if (ctrl || !lines) return MoveCaret(length, select);
      return MoveCaret(CharAt(INT_MAX / 2, CharPos(caret_).Y), select);
    }
    case VK_INSERT:
      if (select)
        PasteFromClipboard();
      else if (ctrl)
        CopyToClipboard();
      return;
    case VK_DELETE:
      if (select) return CutToClipboard();
      if (Locked() || (!SelLength() && caret_ == length)) return;
      if (!SelLength()) SetSelection(caret_, ctrl ? WordEdge(caret_, 1) : Snap(caret_ + 1, 1));
      return ReplaceSelection("");
    default: return;
  }
}

void TCustomEdit::CharAction(char character) {
  constexpr char select_all = 1, copy = 3, backspace = 8, enter = 13, paste = 22, cut = 24, undo = 26, word_back = 127;
  switch (character) {
    case select_all: return SelectAll();
    case copy: return CopyToClipboard();
    case paste: return PasteFromClipboard();
    case cut: return CutToClipboard();
    case undo: return Undo();
    case backspace:
    case word_back:
      if (Locked() || (!SelLength() && caret_ == 0)) return;
      if (!SelLength()) {
        const bool word = character == word_back || (ShiftState().Has(ssCtrl) && KeyIsDown(VK_BACK));
        SetSelection(caret_, word ? WordEdge(caret_, -1) : Snap(caret_ - 1, -1));
      }
      return ReplaceSelection("");
    default: break;
  }
  if (static_cast<unsigned char>(character) < ' ' && (character != enter || !want_returns_)) return;
  const std::string typed = character == enter          ? "\r\n"
                            : char_case_ == ecLowerCase ? std::string(1, LowerCase(character))
                            : char_case_ == ecUpperCase ? std::string(1, UpperCase(character))
                                                        : std::string(1, character);
  if (Locked()) return Beep();
  if (const int most = MaxTyped(); most && LengthWith(*this, typed) > most)
    return RefuseInput(*this, WhyNotLonger(most));
  ReplaceSelection(typed);
  typing_ = character > ' ' || character < 0;  // a word is one step to undo
}

// --- Input method and screen reader ------------------------------------------------------------------------

bool TCustomEdit::TextState(TTextState& state) {
  state.Text = ShownText();
  state.Caret = caret_;
  state.Anchor = anchor_;
  const TPoint at = CharPos(caret_);
  state.CaretRect = TRect::Of(at.X, at.Y, 1, LineHeight());
  state.Password = password_char_ != 0;
  state.ReadOnly = Locked();
  return true;
}

void TCustomEdit::Compose(std::u16string_view unfinished) {
  unfinished_ = unfinished;
  Invalidate();
}

// --- TEdit -------------------------------------------------------------------------------------------------

TEdit::TEdit(TComponent* owner) : TCustomEdit(owner) { Resize(); }

void TEdit::Resize() {
  inherited::Resize();
  const int top = (ClientHeight() - FontMetrics(Font()).Height) / 2, left = BorderStyle() == bsNone ? 0 : 4;
  SetEditRect({left, top, ClientWidth() - left / 2, ClientHeight()});
}

void TEdit::FontChanged() {
  inherited::FontChanged();
  Resize();
}
