#pragma once

#include <memory>
#include <optional>

#include "platform/graphics/rich_text.h"
#include "platform/ui/scroll.h"

// Which parts of a format a whole selection shares.
enum TFormatPart {
  fpFace,
  fpSize,
  fpAttributes,
  fpColor,
  fpBackColor,
  fpNumbering,
  fpAlignment,
  fpIndents,
  fpTabs,
  fpSpacing
};
using TFormatParts = TSet<TFormatPart>;

enum TSearchOption { soWholeWord, soMatchCase };

// The rich-edit window: formatted text of any length, wrapped at its width. Positions count characters; a
// paragraph's end counts one, and is CR LF in Text. It knows no RTF, fields or menus: the suite's rich edit adds them.
class TCustomRichEdit : public TScrollingWinControl {
  CLASS_OF(TCustomRichEdit, TScrollingWinControl)
 public:
  explicit TCustomRichEdit(TComponent* owner);
  ~TCustomRichEdit() override;

  std::string PlainText() const;  // characters without a place in Windows-1252 as "?": for display only

  // Replaces everything; nothing is left to undo.
  void Load(const TRichText& text);
  TRichText Extract(int start, int length) const;
  void Insert(const TRichText& text);  // in place of the selection, one step to undo
  int TextLength() const;

  int SelStart() const;
  int SelLength() const;
  void SetSelection(int start, int length);

  // The format at the selection's start, and which parts of it hold for all of it.
  TCharFormat SelFormat(TFormatParts* uniform = nullptr) const;
  void SetSelFormat(const TCharFormat& format, TFormatParts parts);  // without a selection: of what is typed next
  TParaFormat SelParagraph(TFormatParts* uniform = nullptr) const;
  void SetSelParagraph(const TParaFormat& format, TFormatParts parts);

  // Lines as they are shown, wrapped.
  int LineCount() const;
  int LineStart(int line) const;
  int LineFromChar(int position) const;

  std::optional<int> FindText(std::u16string_view text, int start, int length, TSet<TSearchOption> options) const;

  // Lays out as much as fits into `area` of a page, draws it unless only measuring; answers the next character.
  int FormatRange(TCanvas& canvas, const TRect& area, int start, bool draw);

  void Undo();
  void Redo();
  bool CanUndo() const;
  bool CanRedo() const;
  void CutToClipboard();
  void CopyToClipboard();
  void PasteFromClipboard();

  bool ReadOnly() const { return read_only_; }  // for the user; code may change the text
  void SetReadOnly(bool value) { read_only_ = value; }
  void SetMargins(int left, int right) { margin_left_ = left, margin_right_ = right, Layout(); }

  TNotifyEvent OnChange, OnSelectionChange;
  TEvent<TObject*, int, int, bool&> OnProtectChange;  // start, end; may allow it

  TRole Role() const override { return rlEdit; }
  bool TextState(TTextState& state) override;

 protected:
  virtual void Change() { OnChange(this); }
  virtual void SelectionChange() { OnSelectionChange(this); }

  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  void Resize() override;
  void Scroll(bool vertical, TScrollCode code, int position) override;
  void FocusGained() override;
  void FocusLost() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  bool MouseWheel(TShiftState shift, int notches, TPoint screen) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void CharAction(char character) override;

 private:
  void Layout();
  void ScrollTo(int top);
  void Moved();  // the caret or the selection
  struct TDocument;
  std::unique_ptr<TDocument> document_;
  int margin_left_ = 12, margin_right_ = 12;
  bool read_only_ = false;
};
