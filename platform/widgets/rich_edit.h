#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "platform/graphics/rich_layout.h"
#include "platform/ui/scroll.h"
#include "platform/ui/wide_input.h"

// The rich-edit window: formatted text of any length and with any characters. Positions are those of rich_text.h: a
// paragraph's end counts one. It knows no streams, fields or menus: the suite's rich edit adds them.
//
// Every change, by the user or by code, of text or of formats, is one step to undo, sets Modified and calls Change.
// Only the user's are asked about (CanChange, AcceptInput, MaxLength); protected text asks about all.
class TCustomRichEdit : public TScrollingWinControl, public TWideInput {
  CLASS_OF(TCustomRichEdit, TScrollingWinControl)
 public:
  explicit TCustomRichEdit(TComponent* owner);  // with the line around (BorderStyle), without ScrollBars
  ~TCustomRichEdit() override;

  // --- Text ------------------------------------------------------------------------------------------------
  // Replace everything: caret at the start, nothing to undo, not Modified; Change is called.
  void Load(TRichText text);
  void SetText(const std::string& text) override;  // plain, in DefFormat
  void Clear() { SetText({}); }

  const TRichDocument& Document() const;
  const TRichText& RichText() const { return Document().Text(); }
  TRichText Extract(int start, int length) const { return Document().Extract(start, length); }
  int TextLength() const { return Document().Length(); }
  std::string Text() const { return PlainTextOf(RichText()); }  // with CR LF, and "?" outside Windows-1252

  // One unit for each position: LF ends a paragraph; LineBreak and the marks of rich_text.h are in it.
  const std::u16string& WideText() const override { return Document().Characters(); }

  // In place of the selection, the caret behind it. Plain text takes the format of the selection's first character.
  void Insert(const TRichText& text);
  void ReplaceSelection(std::u16string_view text);
  void ClearSelection() { ReplaceSelection({}); }

  bool Modified() const { return modified_; }
  void SetModified(bool value) { modified_ = value; }

  // The first match inside the range, or with soBackward the last. A negative length: up to the end.
  std::optional<int> FindText(std::u16string_view text, int start, int length, TSet<TSearchOption> options) const;

  // --- Selection -------------------------------------------------------------------------------------------
  int SelStart() const { return std::min(anchor_, caret_); }
  int SelLength() const { return std::abs(caret_ - anchor_); }
  int CaretPos() const { return caret_; }
  std::u16string SelText() const;            // as in WideText
  void SetSelection(int start, int length);  // the caret at start + length, scrolled into view
  void GoBehindPicture();  // that a click beside the words has marked: what is typed and its style are not for it
  void SelectAll();
  void ScrollToCaret();

  // --- Formats ---------------------------------------------------------------------------------------------
  // The format at the selection's start, and which parts of it hold for all of it. Setting changes only `parts`.
  TCharFormat SelFormat(TFormatParts* uniform = nullptr) const;
  void SetSelFormat(const TCharFormat& format, TFormatParts parts);  // without a selection: of what is typed next
  TParaFormat SelParagraph(TFormatParts* uniform = nullptr) const;
  void SetSelParagraph(const TParaFormat& format, TFormatParts parts);

  // The format of plain text and of an empty window; follows Font. Setting it changes an empty text and one that
  // SetText put there and nobody changed since. It is no change of the text.
  const TCharFormat& DefFormat() const { return default_format_; }
  void SetDefFormat(const TCharFormat& format, TFormatParts parts);

  // --- Lines as they are shown, wrapped; places in client coordinates --------------------------------------
  int LineCount() const;
  int LineStart(int line) const;
  int LineLength(int line) const;  // without a paragraph's end or a line break
  int LineFromChar(int position) const;
  int FirstVisibleChar() const;
  TRect CharRect(int position) const;  // ClientToScreen leads on to the screen
  int CharAt(TPoint point) const;      // the nearest position

  // Text with caLink and, with AutoURLDetect, an address in the plain text. With that the mouse is a hand over both.
  struct TLink {
    TTextRange Range;
    std::string Target;  // UTF-8, as it stands in the text: not fit for the shell unchecked
  };
  std::optional<TLink> LinkAt(TPoint point) const;

  // --- Undo and clipboard ----------------------------------------------------------------------------------
  // Each but Redo arrives as an event (TMessage::Cut, Copy, Paste, Undo) that a descendant may refuse or precede in
  // WndProc. They count as the user's.
  void CutToClipboard();
  void CopyToClipboard();  // as RTF and as text
  void PasteFromClipboard();
  void Undo();
  void Redo();
  bool CanUndo() const;
  bool CanRedo() const;
  bool CanPaste() const;  // the clipboard has RTF or text, whatever ReadOnly says
  void ClearUndo();

  void AsOneStep(const std::function<void()>& changes);  // to undo; Change is called once, at the end

  // --- Properties ------------------------------------------------------------------------------------------
  bool ReadOnly() const { return read_only_; }  // for the user; code may change the text
  void SetReadOnly(bool value);
  int MaxLength() const { return max_length_; }  // in positions; what does not fit is refused whole. 0: any
  void SetMaxLength(int length) { max_length_ = length; }
  bool WordWrap() const { return word_wrap_; }
  void SetWordWrap(bool value);
  bool WantReturns() const { return want_returns_; }  // else Enter is the dialog's, and Ctrl+Enter the text's
  void SetWantReturns(bool value) { want_returns_ = value; }
  bool WantTabs() const { return want_tabs_; }
  void SetWantTabs(bool value) { want_tabs_ = value; }
  bool HideSelection() const { return hide_selection_; }  // without the focus
  void SetHideSelection(bool value);
  bool HideScrollBars() const { return hide_scroll_bars_; }  // while there is nothing to scroll
  void SetHideScrollBars(bool value);
  TAlignment Alignment() const { return alignment_; }  // of plain text, as DefFormat
  void SetAlignment(TAlignment value);
  bool AutoURLDetect() const { return detect_addresses_; }  // changes nothing in the text
  void SetAutoURLDetect(bool value);

  // From each edge of the client area to the text. Top and bottom scroll with it.
  const TRect& Margins() const { return margins_; }
  void SetMargins(int left, int top, int right, int bottom);
  void SetWrapWidth(int width);  // a page's, whatever the window's is; 0: the window's
  TRect TextRect() const;        // the client area without the margins

  TNotifyEvent OnChange, OnSelectionChange;
  TEvent<TObject*, int, int, bool&> OnProtectChange;  // start, end; may allow it
  TEvent<TObject*, const TRect&> OnResizeRequest;     // the text's height changed: the bounds that would hold it
  TEvent<TObject*, int, int, bool&> OnSaveClipboard;  // it ends while the clipboard has its objects, characters; keep?

  void WndProc(TMessage& message) override;
  void BeforeDestruction() override;
  TRole Role() const override { return rlEdit; }
  TCursor CursorAt(TPoint point) const override;
  bool TextState(TTextState& state) override;
  void Compose(std::u16string_view unfinished) override;
  void WideTextInput(std::u16string_view text) override;

 protected:
  // Asked first before every change by the user: key, input method, cut, paste, undo, redo. Input methods and
  // dead keys are switched off while the window is ReadOnly, whatever it would answer.
  virtual bool CanChange() { return !read_only_; }
  // Asked next about what is typed or pasted; may change it. Whoever refuses tells the user why.
  virtual bool AcceptInput(TRichText& /*text*/) { return true; }
  virtual void Change() { OnChange(this); }
  virtual void SelectionChange() { OnSelectionChange(this); }

  int BorderWidth() const override { return 2; }  // the frame that the focus needs
  void PaintBorder(TCanvas& canvas) override;
  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;  // as a copy: the text from its start, without selection and caret
  void Resize() override;
  void FontChanged() override;
  void Scroll(bool vertical, TScrollCode code, int position) override;
  void FocusGained() override;
  void FocusLost() override;
  // A right press selects an object; anywhere else it leaves caret and selection for the menu to work on.
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  bool MouseWheel(TShiftState shift, int notches, TPoint screen) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void CharAction(char character) override;

 private:
  struct TState;
  enum TTyping { tyNone, tyWord, tyBlank, tyBackspace, tyDelete };  // changes of one kind in a row are one step
  enum TUnit { unChar, unWord, unParagraph };                       // by which the mouse selects

  TTextRange Selection() const { return {SelStart(), SelLength()}; }
  TCharFormat TypingFormat() const;
  TRichText PlainFragment(std::u16string_view text) const;
  TRichText Fitted(TRichText text, TTextRange range) const;
  bool MayChange(TTextRange range);
  void Apply(TTextRange range, const TRichText& text, int anchor, int caret, TTyping typing = tyNone);
  bool Replace(TTextRange range, TRichText text, TTyping typing = tyNone);  // False: some of it is protected
  void ReplaceForUser(TTextRange range, TRichText text, TTyping typing);    // and says so
  void Input(const std::function<TRichText()>& make, TTyping typing);
  void Type(std::u16string_view text);
  void TypeReturn();
  bool EraseBullet();
  void Erase(bool forward, bool word);
  void Restyle();
  void Restart(TRichText text, bool plain);
  void Changed(bool to_caret = true);
  void Report();
  void TellTextState();
  void TakeStep(bool redo);
  void DoCopy();
  void DoCut();
  void DoPaste();

  void Select(int anchor, int caret, bool line_end = false);
  void SetEnds(int anchor, int caret, bool line_end);
  void MoveCaret(int caret, bool select, bool line_end = false);
  void MoveToLine(int line, bool select);
  void MovePage(int direction, bool select);
  void MoveParagraph(int direction, bool select);
  TTextRange UnitAt(TPoint point) const;
  std::optional<int> ObjectAt(TPoint point) const;
  void PointAt(TPoint point);
  void BeginSelection(TPoint point, TShiftState shift);
  void SelectTo(TPoint point);
  void DragSelection();

  int CaretLine() const;
  TRect CaretRect() const;
  TPoint TextOrigin() const;
  void Arrange();
  void FitLayout();
  void RequestSize();
  void ScrollTo(TPoint offset);
  void RestartBlink();
  std::vector<TTextRange> VisibleAddresses() const;
  void PaintCaret(TCanvas& canvas);

  std::unique_ptr<TState> state_;
  TCharFormat default_format_;
  TRect margins_{4, 2, 4, 2};
  int anchor_ = 0, caret_ = 0, max_length_ = 0, wrap_width_ = 0;
  TAlignment alignment_ = taLeftJustify;
  bool modified_ = false, read_only_ = false, word_wrap_ = true, want_returns_ = true, want_tabs_ = false,
       hide_selection_ = true, hide_scroll_bars_ = true, detect_addresses_ = false;
};
