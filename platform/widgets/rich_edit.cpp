// The rich-edit window's text: changes, formats, undo and the clipboard.
#include "platform/widgets/rich_edit.h"

#include "platform/core/published.h"
#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf.h"
#include "platform/ui/application.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"
#include "platform/ui/window.h"
#include "platform/widgets/rich_edit_state.h"

PUBLISHED(TCustomRichEdit) {
  PROPERTY(ParentColor, false);
  PROPERTY(Cursor, crIBeam);
  PROPERTY(Alignment, taLeftJustify);
  PROPERTY(AutoURLDetect, false);
  PROPERTY(BorderStyle, bsSingle);
  PROPERTY(HideScrollBars, true);
  PROPERTY(HideSelection, true);
  PROPERTY(MaxLength, 0);
  PROPERTY(ReadOnly, false);
  PROPERTY(ScrollBars, ssNone);
  PROPERTY(TabStop, true);
  PROPERTY(WantReturns, true);
  PROPERTY(WantTabs, false);
  PROPERTY(WordWrap, true);
  EVENT(OnChange);
  EVENT(OnProtectChange);
  EVENT(OnResizeRequest);
  EVENT(OnSaveClipboard);
  EVENT(OnSelectionChange);
}

namespace {

const std::string RtfFormat = "Rich Text Format";

// Makes a change, and answers the one that takes it back.
TRichStep::TSplice Make(TControl& edit, TRichLayout& layout, TTextRange range, const TRichText& text) {
  const TRichDocument& document = layout.Document();
  TRichStep::TSplice back{{range.Start, LengthOf(text)}, document.Extract(range.Start, range.Length)};
  const std::u16string removed = document.Characters().substr(range.Start, range.Length);
  layout.Splice(range.Start, range.Length, text);
  TellTextReplaced(edit, range.Start, removed,
                   std::u16string_view(document.Characters()).substr(range.Start, back.Range.Length));
  return back;
}

void SortTabs(TParaFormat& format) {
  std::vector<int>& tabs = format.Tabs;
  const std::vector<int> given = tabs;
  std::ranges::sort(tabs);
  tabs.erase(std::unique(tabs.begin(), tabs.end()), tabs.end());
  tabs.resize(std::min<std::size_t>(tabs.size(), MaxTabs));
  if (tabs != given || format.TabKinds.size() != tabs.size()) format.TabKinds.clear();
}

void SetFormat(TRichText& text, const TCharFormat& format, TFormatParts parts) {
  for (TParagraph& paragraph : text.Paragraphs)
    for (TTextRun& run : paragraph.Runs) CopyParts(format, run.Format, parts);
}

bool IsWord(const TRichText& text) {
  if (text.Paragraphs.size() != 1) return false;
  const TRichDocument document(text);
  return KindAt(document.Characters(), 0) == ckWord && document.WordAt(0).Length == document.Length();
}

}  // namespace

TCustomRichEdit::TCustomRichEdit(TComponent* owner)
    : TScrollingWinControl(owner), state_(std::make_unique<TState>()), default_format_(CharFormatOf(Font())) {
  state_->Blink.SetEnabled(false);
  state_->Blink.SetInterval(TMetrics::CaretBlinkTime);
  state_->Blink.OnTimer = [this](TObject*) {
    state_->CaretOn = !state_->CaretOn;
    Invalidate(CaretRect().Shrunk(-1) * ClientRect());
  };
  state_->Drag.SetEnabled(false);
  state_->Drag.SetInterval(TMetrics::DragInterval);
  state_->Drag.OnTimer = [this](TObject*) { DragSelection(); };
  Restyle();
  SetControlStyle(ControlStyle() + TControlStyle{csTakesText, csOpaque} - TControlStyle{csAcceptsControls});
  SetTabStop(true);
  SetCursor(crIBeam);
  SetColor(clWindow);
  SetBorderStyle(bsSingle);
  SetScrollBars(ssNone);
  SetBounds(0, 0, 185, 89);
}

TCustomRichEdit::~TCustomRichEdit() = default;

void TCustomRichEdit::BeforeDestruction() {
  state_->Blink.SetEnabled(false);
  state_->Drag.SetEnabled(false);
  const auto copied = std::exchange(state_->Copied, std::nullopt);
  if (OnSaveClipboard && copied && copied->Hash == std::hash<std::string>{}(ClipboardData(RtfFormat))) {
    bool keep = true;
    Guarded([&] { OnSaveClipboard(this, copied->Objects, copied->Characters, keep); });
    if (!keep) SetClipboardText({});
  }
  inherited::BeforeDestruction();
}

// --- Text ---------------------------------------------------------------------------------------------------

const TRichDocument& TCustomRichEdit::Document() const { return state_->Layout.Document(); }

void TCustomRichEdit::Load(TRichText text) {
  const bool plain = text.Paragraphs.empty();
  Restart(std::move(text), plain);
}

void TCustomRichEdit::SetText(const std::string& text) { Restart(RichTextOf(text), true); }

void TCustomRichEdit::Restart(TRichText text, bool plain) {
  const std::u16string before = WideText();
  state_->Layout = TRichLayout(std::move(text), state_->Layout.Width());
  state_->Layout.SetWordWrap(word_wrap_);
  state_->Plain = plain;
  state_->Selecting = false;
  state_->NextFormat.reset();
  ClearUndo();
  modified_ = false;
  SetEnds(0, 0, false);
  if (plain) Restyle();
  ScrollTo({});
  TellTextReplaced(*this, 0, before, WideText());
  Changed();
}

void TCustomRichEdit::Insert(const TRichText& text) { Replace(Selection(), text); }
void TCustomRichEdit::ReplaceSelection(std::u16string_view text) { Replace(Selection(), PlainFragment(text)); }

std::optional<int> TCustomRichEdit::FindText(std::u16string_view text, int start, int length,
                                             TSet<TSearchOption> options) const {
  return Document().Find(text, {start, length < 0 ? TextLength() : length}, options);
}

TCharFormat TCustomRichEdit::TypingFormat() const {
  if (state_->NextFormat) return *state_->NextFormat;
  TCharFormat format = Document().CharFormat(Selection());
  if (SelLength()) return format;
  // A link and protected text do not grow at their ends, nor do raised letters and a highlight, unless they are just
  // being typed: who goes on behind a pasted "2nd" writes as before.
  const bool typing = state_->Typing == tyWord || state_->Typing == tyBlank;
  TFormatParts ending{fpLink, fpProtected};
  if (!typing) ending += {fpScript, fpBackColor};
  if (format.Attributes.Has(caLink)) ending += {fpUnderline, fpColor};  // which come with it
  const bool inside =
      caret_ > 0 && caret_ < TextLength() && WideText()[caret_ - 1] != '\n' && WideText()[caret_] != '\n';
  const TFormatParts kept = inside ? EqualParts(format, Document().RunAt(caret_).Format) : TFormatParts{};
  CopyParts({}, format, ending - kept);
  return format;
}

TRichText TCustomRichEdit::PlainFragment(std::u16string_view plain) const {
  TRichText text = RichTextOf(plain, TypingFormat());
  // Where lines are only deleted, what stays of the last one keeps its format.
  const int line = Document().ParagraphAt(plain.empty() ? SelStart() + SelLength() : SelStart());
  for (TParagraph& paragraph : text.Paragraphs) paragraph.Format = Document().Paragraph(line).Format;
  return text;
}

// A paragraph of which something stays keeps its format; the others take those of the new text.
TRichText TCustomRichEdit::Fitted(TRichText text, TTextRange range) const {
  if (text.Paragraphs.empty()) text = PlainFragment({});
  const TRichDocument& document = Document();
  const int first = document.ParagraphAt(range.Start), last = document.ParagraphAt(range.End());
  const bool head = range.Start > document.ParagraphRange(first).Start;
  const bool tail = range.End() < document.ParagraphRange(last).End();
  const TParaFormat &first_format = document.Paragraph(first).Format, &last_format = document.Paragraph(last).Format;
  if (text.Paragraphs.size() == 1) {
    // Some words put into an empty bullet do not take the bullet away.
    const bool words_only = first == last && first_format != TParaFormat{} && range.Length < TextLength();
    if (head || tail || words_only) text.Paragraphs[0].Format = !head && tail ? last_format : first_format;
    return text;
  }
  if (head) text.Paragraphs.front().Format = first_format;
  if (tail || !LengthOf(text.Paragraphs.back())) text.Paragraphs.back().Format = last_format;
  return text;
}

bool TCustomRichEdit::MayChange(TTextRange range) {
  if (!Document().IsProtected(range)) return true;
  bool allow = false;
  OnProtectChange(this, range.Start, range.End(), allow);
  return allow && !Is(csDestroying) && range.End() <= TextLength();
}

bool TCustomRichEdit::Replace(TTextRange range, TRichText text, TTyping typing) {
  const TBusy busy(this);
  const int end = range.Start + LengthOf(text);
  if (!range.Length && end == range.Start) return true;
  if (!MayChange(range)) return false;
  Apply(range, Fitted(std::move(text), range), end, end, typing);
  return true;
}

void TCustomRichEdit::ReplaceForUser(TTextRange range, TRichText text, TTyping typing) {
  if (!Replace(range, std::move(text), typing) && !Is(csDestroying))
    RefuseInput(*this, "Some of this text is protected and cannot be changed.");
}

void TCustomRichEdit::Apply(TTextRange range, const TRichText& text, int anchor, int caret, TTyping typing) {
  TState& state = *state_;
  const bool goes_on = typing != tyNone && (typing == state.Typing || (typing == tyBlank && state.Typing == tyWord));
  if (!(goes_on || state.StepOpen) || state.Undo.empty()) state.Undo.push_back({{}, anchor_, caret_});
  constexpr std::size_t steps = 1000;
  if (state.Undo.size() > steps) state.Undo.pop_front();
  state.Redo.clear();
  state.StepOpen = state.Joined > 0;
  const bool same_length = LengthOf(text) == range.Length && anchor == anchor_ && caret == caret_;
  TRichStep& step = state.Undo.back();
  step.Splices.push_back(Make(*this, state.Layout, range, text));
  step.OtherAnchor = anchor, step.OtherCaret = caret;
  state.Plain = false;
  modified_ = true;
  SetEnds(anchor, caret, same_length && state.AtLineEnd);
  state.Typing = typing;
  Changed(!same_length || typing != tyNone);  // new formats leave the view where it is
}

void TCustomRichEdit::Changed(bool to_caret) {
  state_->ChangeDue = true;
  state_->ScrollDue |= to_caret;
  Report();
}

// The handlers come last: they may do anything.
void TCustomRichEdit::Report() {
  TState& state = *state_;
  if (state.Joined) return;
  const TBusy busy(this);
  Arrange();
  if (std::exchange(state.ScrollDue, false)) ScrollToCaret();
  Invalidate();
  if (Focused()) RestartBlink(), TellTextState();
  const bool moved = std::exchange(state.SelectionDue, false);
  if (moved && Focused()) TellSelectionMoved(*this, anchor_, caret_);
  if (std::exchange(state.ChangeDue, false) && !Is(csDestroying)) Change();
  if (moved && !Is(csDestroying)) SelectionChange();
  if (!Is(csDestroying)) RequestSize();
}

void TCustomRichEdit::TellTextState() {
  if (TWindow* window = Focused() ? TWindow::Of(*this) : nullptr) window->TextStateChanged();
}

void TCustomRichEdit::GoBehindPicture() {
  if (SelLength() == 1 && WideText()[SelStart()] == ObjectMark) SetSelection(SelStart() + 1, 0);
}

// Puts in what the user types or pastes. `make` is called only after CanChange, which may load another text.
void TCustomRichEdit::Input(const std::function<TRichText()>& make, TTyping typing) {
  const TBusy busy(this);
  GoBehindPicture();
  if (!CanChange() || Is(csDestroying)) return Beep();
  TRichText text = make();
  if (!AcceptInput(text) || Is(csDestroying)) return;
  const int more = LengthOf(text) - SelLength();
  if (max_length_ > 0 && more > 0 && TextLength() + more > max_length_)
    return RefuseInput(*this, WhyNotLonger(max_length_));
  ReplaceForUser(Selection(), std::move(text), typing);
}

// --- Formats ------------------------------------------------------------------------------------------------

TCharFormat TCustomRichEdit::SelFormat(TFormatParts* uniform) const {
  TCharFormat format = Document().CharFormat(Selection(), uniform);
  if (state_->NextFormat) return *state_->NextFormat;
  // Without a selection it is the format of what will be typed, which takes nothing over from a link before the caret.
  // Only the highlight is that of the text: its button shows what was just marked.
  if (!SelLength()) CopyParts(TypingFormat(), format, CharParts - TFormatParts{fpBackColor});
  return format;
}

void TCustomRichEdit::SetSelFormat(const TCharFormat& format, TFormatParts parts) {
  const TBusy busy(this);
  const TTextRange range = Selection();
  if (!range.Length) {
    const TCharFormat shown = SelFormat();
    state_->NextFormat = TypingFormat();
    CopyParts(format, *state_->NextFormat, parts);
    if (state_->NextFormat != shown) state_->SelectionDue = true, Report();
    return;
  }
  const TRichText before = Extract(range.Start, range.Length);
  TRichText text = before;
  SetFormat(text, format, parts);
  if (text != before && MayChange(range)) Apply(range, text, anchor_, caret_);
}

TParaFormat TCustomRichEdit::SelParagraph(TFormatParts* uniform) const {
  return Document().ParaFormat(Selection(), uniform);
}

void TCustomRichEdit::SetSelParagraph(const TParaFormat& format, TFormatParts parts) {
  const TBusy busy(this);
  TTextRange range = Selection();
  if (range.Length && WideText()[range.End() - 1] == '\n') --range.Length;  // does not reach the next paragraph
  const TRichText before = Extract(range.Start, range.Length);
  TRichText text = before;
  for (TParagraph& paragraph : text.Paragraphs) CopyParts(format, paragraph.Format, parts), SortTabs(paragraph.Format);
  if (text == before || !MayChange(range)) return;
  Apply(range, text, anchor_, caret_);
}

void TCustomRichEdit::SetDefFormat(const TCharFormat& format, TFormatParts parts) {
  CopyParts(format, default_format_, parts);
  if (!state_->Plain && TextLength()) return;
  Restyle();
  Arrange();
  Invalidate();
}

void TCustomRichEdit::SetAlignment(TAlignment value) {
  alignment_ = value;
  SetDefFormat({}, {});
}

void TCustomRichEdit::FontChanged() {
  inherited::FontChanged();
  SetDefFormat(CharFormatOf(Font()), StyleParts + TFormatParts{fpFace, fpSize, fpColor});
}

void TCustomRichEdit::Restyle() {
  TRichText text = RichText();
  for (TParagraph& paragraph : text.Paragraphs) {
    for (TTextRun& run : paragraph.Runs) run.Format = default_format_;
    if (state_->Plain)
      paragraph.Format.Alignment = alignment_ == taCenter ? paCenter : alignment_ == taRightJustify ? paRight : paLeft;
  }
  state_->Layout.Splice(0, TextLength(), text);
}

void TCustomRichEdit::SetReadOnly(bool value) {
  if (std::exchange(read_only_, value) != value) TellTextState();
}

// --- Undo ---------------------------------------------------------------------------------------------------

bool TCustomRichEdit::CanUndo() const { return !state_->Undo.empty(); }
bool TCustomRichEdit::CanRedo() const { return !state_->Redo.empty(); }
void TCustomRichEdit::Undo() { Perform(TMessage{TMessage::Undo}); }
void TCustomRichEdit::Redo() { TakeStep(true); }

void TCustomRichEdit::ClearUndo() {
  state_->Undo.clear();
  state_->Redo.clear();
}

void TCustomRichEdit::TakeStep(bool redo) {
  const TBusy busy(this);
  std::deque<TRichStep>&from = redo ? state_->Redo : state_->Undo, &to = redo ? state_->Undo : state_->Redo;
  if (from.empty() || !CanChange() || from.empty() || Is(csDestroying)) return;
  const TRichStep step = std::move(from.back());
  from.pop_back();
  to.push_back({{}, step.OtherAnchor, step.OtherCaret, step.Anchor, step.Caret});
  for (auto splice = step.Splices.rbegin(); splice != step.Splices.rend(); ++splice)
    to.back().Splices.push_back(Make(*this, state_->Layout, splice->Range, splice->Text));
  modified_ = true;
  state_->StepOpen = false;
  SetEnds(step.Anchor, step.Caret, false);
  state_->SelectionDue = true;  // its formats may be others
  Changed();
}

void TCustomRichEdit::AsOneStep(const std::function<void()>& changes) {
  const TBusy busy(this);
  auto end = [&, anchor = anchor_, caret = caret_] {
    if (--state_->Joined) return;
    // Undo leads back to what the user had marked, not to what the program has marked meanwhile.
    if (std::exchange(state_->StepOpen, false)) state_->Undo.back().Anchor = anchor, state_->Undo.back().Caret = caret;
    state_->Typing = tyNone;
    Report();
  };
  state_->Typing = tyNone;
  ++state_->Joined;
  try {
    changes();
  } catch (...) {
    end();
    throw;
  }
  end();
}

// --- Clipboard ----------------------------------------------------------------------------------------------

void TCustomRichEdit::CutToClipboard() { Perform(TMessage{TMessage::Cut}); }
void TCustomRichEdit::CopyToClipboard() { Perform(TMessage{TMessage::Copy}); }
void TCustomRichEdit::PasteFromClipboard() { Perform(TMessage{TMessage::Paste}); }
// Buttons ask this whenever nothing is left to do. Fetching the text from another program would bring something to do
// each time, and so never end.
bool TCustomRichEdit::CanPaste() const { return ClipboardHas(RtfFormat) || ClipboardHas("Text"); }

void TCustomRichEdit::WndProc(TMessage& message) {
  switch (message.Kind) {
    case TMessage::Copy: return DoCopy();
    case TMessage::Cut: return DoCut();
    case TMessage::Paste: return DoPaste();
    case TMessage::Undo: return TakeStep(false);
    case TMessage::MouseUp: state_->Selecting = false; break;
    default: break;
  }
  inherited::WndProc(message);
}

void TCustomRichEdit::DoCopy() {
  if (!SelLength()) return;
  TRichText text = Extract(SelStart(), SelLength());
  const bool words =
      text.Paragraphs.size() == 1 && SelLength() < Document().ParagraphRange(Document().ParagraphAt(SelStart())).Length;
  if (words) text.Paragraphs[0].Format = {};  // they bring no bullet along
  std::u16string plain = WideTextOf(text);
  std::erase(plain, u'\r');
  std::string rtf = WriteRtf(text);
  if (words) rtf.erase(rtf.rfind("\\par"), 4);  // and break no line in another program
  SetClipboardWideText(plain);
  AddClipboardData(RtfFormat, rtf);
  const int objects = static_cast<int>(std::ranges::count(SelText(), ObjectMark));
  state_->Copied = {std::hash<std::string>{}(rtf), objects, SelLength()};
}

void TCustomRichEdit::DoCut() {
  const TBusy busy(this);
  if (!SelLength() || !CanChange() || Is(csDestroying)) return;
  DoCopy();
  ReplaceForUser(Selection(), PlainFragment({}), tyNone);
}

void TCustomRichEdit::DoPaste() {
  const TBusyCursor busy;  // a page with photos takes seconds; who sees nothing pastes it again
  // Words first: over large pictures other programs may be busy for longer than a clipboard waits.
  const std::u16string plain = ClipboardWideText();
  std::string rtf = ClipboardData(RtfFormat);
  if (rtf.empty() && ClipboardHas(RtfFormat)) rtf = ClipboardData(RtfFormat);  // two photos are ready by now
  if (rtf.empty() && ClipboardHas(RtfFormat) && !read_only_)
    RefuseInput(*this, "Not all that you copied has arrived: make large pictures smaller there, and copy it again.");
  TRtfResult result;
  TRichText rich = ReadRtf(rtf, &result, TypingFormat());
  if (!OnProtectChange) SetFormat(rich, {}, {fpProtected});  // or nobody could ever change it
  // Words out of a numbered list bring no number along: "2.", a tab, and then what was marked.
  const TRichDocument copied(rich);
  const int number = copied.Length() - static_cast<int>(plain.size());
  if (!plain.empty() && number > 1 && number < 6 && copied.Characters().ends_with(u'\t' + plain))
    rich = copied.Extract(number, copied.Length() - number);
  const bool readable = result != rtfNotRtf && LengthOf(rich) > 0;
  // Lines that were copied with their ends stay lines of their own. Some programs tell of the last end only here.
  if (readable && plain.ends_with(u'\n') && LengthOf(rich.Paragraphs.back()) > 0 &&
      !rich.Paragraphs.back().Runs.back().Text.ends_with(LineBreak))
    rich.Paragraphs.push_back({{{u"", TypingFormat()}}});
  const auto formatted = [&] {
    if (IsWord(rich)) rich.Paragraphs[0].Format = SelParagraph();  // some programs copy it as a whole heading
    // Who writes on below a photo from an office program writes as before.
    if (copied.Characters().find_first_not_of(u"\n\uFFFC") == std::u16string::npos)
      SetFormat(rich, TypingFormat(), CharParts);
    return std::move(rich);
  };
  if (readable && result == rtfWhole) return Input(formatted, tyNone);
  const auto pasted = [&] { return plain.empty() ? rich : WrittenOver(*this, PlainFragment(plain)); };
  if (!plain.empty() || readable) Input(pasted, tyNone);
}
