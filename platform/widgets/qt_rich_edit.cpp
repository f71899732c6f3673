#include <QtGui/QAbstractTextDocumentLayout>
#include <QtGui/QTextBlock>
#include <QtGui/QTextCursor>
#include <QtGui/QTextDocument>
#include <QtGui/QTextDocumentFragment>

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/qt_canvas.h"
#include "platform/ui/clipboard.h"
#include "platform/widgets/rich_edit.h"

PUBLISHED(TCustomRichEdit) {
  PROPERTY(ReadOnly, false);
  EVENT(OnChange);
  EVENT(OnSelectionChange);
}

struct TCustomRichEdit::TDocument {
  QTextDocument text;
  QTextCursor cursor{&text};
};

namespace {

QTextCharFormat ToQt(const TCharFormat& from, TFormatParts parts) {
  QTextCharFormat to;
  if (parts.Has(fpFace)) to.setFontFamilies({QString::fromLatin1(from.Face.c_str())});
  if (parts.Has(fpSize)) to.setProperty(QTextFormat::FontPixelSize, from.Size / 15);
  if (parts.Has(fpAttributes)) {
    to.setFontWeight(from.Attributes.Has(caBold) ? QFont::Bold : QFont::Normal);
    to.setFontItalic(from.Attributes.Has(caItalic));
    to.setFontUnderline(from.Attributes.Has(caUnderline));
    to.setFontStrikeOut(from.Attributes.Has(caStrikeOut));
  }
  if (parts.Has(fpColor)) to.setForeground(ToQt(from.Color));
  if (parts.Has(fpBackColor) && from.BackColor != clNone) to.setBackground(ToQt(from.BackColor));
  return to;
}

constexpr TFormatParts whole{fpFace, fpSize, fpAttributes, fpColor, fpBackColor};

}  // namespace

TCustomRichEdit::TCustomRichEdit(TComponent* owner)
    : TScrollingWinControl(owner), document_(std::make_unique<TDocument>()) {
  SetControlStyle(ControlStyle() + TControlStyle{csTakesText, csOpaque});
  SetTabStop(true);
  SetCursor(crIBeam);
  SetColor(clWindow);
  document_->text.setDocumentMargin(0);
  document_->text.setUseDesignMetrics(true);
  SetBounds(0, 0, 300, 200);
}

TCustomRichEdit::~TCustomRichEdit() = default;

std::string TCustomRichEdit::PlainText() const {
  std::string plain;
  for (QChar c : document_->text.toPlainText())
    plain += c == '\n' ? "\r\n" : ToNarrow(std::u16string(1, c.unicode())).value_or("?");
  return plain;
}

void TCustomRichEdit::Load(const TRichText& text) {
  document_->text.clear();
  document_->cursor = QTextCursor(&document_->text);
  Insert(text);
  document_->text.clearUndoRedoStacks();
  SetSelection(0, 0);
}

void TCustomRichEdit::Insert(const TRichText& text) {
  QTextCursor& cursor = document_->cursor;
  cursor.beginEditBlock();
  cursor.removeSelectedText();
  for (std::size_t i = 0; i < text.Paragraphs.size(); ++i) {
    if (i > 0) cursor.insertBlock();
    for (const TTextRun& run : text.Paragraphs[i].Runs)
      cursor.insertText(QString::fromStdU16String(run.Text), ToQt(run.Format, whole));
  }
  cursor.endEditBlock();
  Change();
  Moved();
}

int TCustomRichEdit::TextLength() const { return document_->text.characterCount() - 1; }
int TCustomRichEdit::SelStart() const { return document_->cursor.selectionStart(); }
int TCustomRichEdit::SelLength() const { return document_->cursor.selectionEnd() - SelStart(); }

void TCustomRichEdit::SetSelection(int start, int length) {
  document_->cursor.setPosition(start);
  document_->cursor.setPosition(start + length, QTextCursor::KeepAnchor);
  Moved();
}

void TCustomRichEdit::SetSelFormat(const TCharFormat& format, TFormatParts parts) {
  document_->cursor.mergeCharFormat(ToQt(format, parts));
  Change();
  Invalidate();
}

int TCustomRichEdit::LineCount() const {
  int lines = 0;
  for (QTextBlock block = document_->text.begin(); block.isValid(); block = block.next())
    lines += block.layout()->lineCount();
  return lines;
}

void TCustomRichEdit::Undo() { document_->text.undo(&document_->cursor), Change(), Moved(); }
void TCustomRichEdit::Redo() { document_->text.redo(&document_->cursor), Change(), Moved(); }
bool TCustomRichEdit::CanUndo() const { return document_->text.isUndoAvailable(); }

void TCustomRichEdit::CopyToClipboard() {
  if (auto text = ToNarrow(document_->cursor.selection().toPlainText().toStdU16String())) SetClipboardText(*text);
}

void TCustomRichEdit::PasteFromClipboard() {
  auto text = ClipboardText();
  if (!text || read_only_) return;
  document_->cursor.insertText(QString::fromStdU16String(ToWide(*text)));
  Change();
  Moved();
}

void TCustomRichEdit::Layout() {
  document_->text.setTextWidth(std::max(1, ClientWidth() - margin_left_ - margin_right_));
  ScrollTo(VertScrollBar().Position);
}

void TCustomRichEdit::ScrollTo(int top) {
  SetVertScrollBar({static_cast<int>(document_->text.size().height()) + 11, ClientHeight(), top, false});
}

void TCustomRichEdit::Scroll(bool, TScrollCode code, int position) {
  const int page = ClientHeight(), by = code == scLineUp     ? -16
                                        : code == scLineDown ? 16
                                        : code == scPageUp   ? -page
                                        : code == scPageDown ? page
                                                             : 0;
  ScrollTo(position + by);
}

void TCustomRichEdit::Resize() {
  inherited::Resize();
  Layout();
}

void TCustomRichEdit::Moved() {
  const QTextCursor& cursor = document_->cursor;
  const QTextLine line = cursor.block().layout()->lineForTextPosition(cursor.positionInBlock());
  const int top = static_cast<int>(document_->text.documentLayout()->blockBoundingRect(cursor.block()).top() +
                                   (line.isValid() ? line.y() : 0));
  const int height = static_cast<int>(line.isValid() ? line.height() : 20) + 12;
  ScrollTo(std::clamp(VertScrollBar().Position, std::max(0, top + height - ClientHeight()), std::max(0, top)));
  SelectionChange();
  Invalidate();
}

bool TCustomRichEdit::TextState(TTextState& state) {
  state.Text = ToNarrow(document_->text.toPlainText().toStdU16String()).value_or("");
  state.Caret = document_->cursor.position();
  state.Anchor = document_->cursor.anchor();
  state.ReadOnly = read_only_;
  return true;
}

// --- Painting and input ------------------------------------------------------------------------------------

void TCustomRichEdit::PaintBackground(TCanvas& canvas) { canvas.FillRect(ClientRect(), Color()); }

void TCustomRichEdit::Paint(TCanvas& whole) {
  TCanvas canvas(whole, {margin_left_, 6, ClientWidth() - margin_right_, ClientHeight() - 6});
  QPainter& painter = canvas.Use().painter;
  painter.translate(0, -VertScrollBar().Position);
  QAbstractTextDocumentLayout::PaintContext context;
  context.palette.setColor(QPalette::Text, ::ToQt(Font().Color()));
  const TRect visible = canvas.ClipRect();
  context.clip = QRectF(visible.Left, visible.Top + VertScrollBar().Position, visible.Width(), visible.Height());
  if (Focused()) context.cursorPosition = document_->cursor.position();
  if (document_->cursor.hasSelection()) {
    QTextCharFormat chosen;
    chosen.setBackground(::ToQt(clHighlight));
    chosen.setForeground(::ToQt(clHighlightText));
    context.selections.append({document_->cursor, chosen});
  }
  document_->text.documentLayout()->draw(&painter, context);
  painter.translate(0, VertScrollBar().Position);
}

void TCustomRichEdit::FocusGained() { Invalidate(); }
void TCustomRichEdit::FocusLost() { Invalidate(); }

void TCustomRichEdit::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (!Focused() && CanFocus()) SetFocus();
  const int at = document_->text.documentLayout()->hitTest(QPointF(x - margin_left_, y - 6 + VertScrollBar().Position),
                                                           Qt::FuzzyHit);
  document_->cursor.setPosition(at, shift.Has(ssShift) ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor);
  if (shift.Has(ssDouble)) document_->cursor.select(QTextCursor::WordUnderCursor);
  Moved();
  inherited::MouseDown(button, shift, x, y);
}

void TCustomRichEdit::MouseMove(TShiftState shift, int x, int y) {
  if (shift.Has(ssLeft) && Capture() == this) {
    document_->cursor.setPosition(document_->text.documentLayout()->hitTest(
                                      QPointF(x - margin_left_, y - 6 + VertScrollBar().Position), Qt::FuzzyHit),
                                  QTextCursor::KeepAnchor);
    Moved();
  }
  inherited::MouseMove(shift, x, y);
}

bool TCustomRichEdit::MouseWheel(TShiftState, int notches, TPoint) {
  ScrollTo(VertScrollBar().Position - notches * 48);
  return true;
}

bool TCustomRichEdit::ChildKey(int key, TShiftState shift) {
  if ((key >= VK_LEFT && key <= VK_DOWN) || key == VK_RETURN) return false;
  return inherited::ChildKey(key, shift);
}

void TCustomRichEdit::KeyAction(int key, TShiftState shift) {
  using Q = QTextCursor;
  const bool word = shift.Has(ssCtrl);
  const auto mode = shift.Has(ssShift) ? Q::KeepAnchor : Q::MoveAnchor;
  switch (key) {
    case VK_LEFT: document_->cursor.movePosition(word ? Q::PreviousWord : Q::Left, mode); break;
    case VK_RIGHT: document_->cursor.movePosition(word ? Q::NextWord : Q::Right, mode); break;
    case VK_UP: document_->cursor.movePosition(Q::Up, mode); break;
    case VK_DOWN: document_->cursor.movePosition(Q::Down, mode); break;
    case VK_HOME: document_->cursor.movePosition(word ? Q::Start : Q::StartOfLine, mode); break;
    case VK_END: document_->cursor.movePosition(word ? Q::End : Q::EndOfLine, mode); break;
    case VK_DELETE:
      if (read_only_) return;
      document_->cursor.deleteChar();
      Change();
      break;
    default: return;
  }
  Moved();
}

void TCustomRichEdit::CharAction(char character) {
  constexpr char select_all = 1, copy = 3, backspace = 8, paste = 22, redo = 25, undo = 26, enter = 13;
  if (character == select_all) return SetSelection(0, TextLength());
  if (character == copy) return CopyToClipboard();
  if (read_only_) return;
  if (character == paste) return PasteFromClipboard();
  if (character == undo) return Undo();
  if (character == redo) return Redo();
  if (character == backspace)
    document_->cursor.deletePreviousChar();
  else if (character == enter)
    document_->cursor.insertBlock();
  else if (static_cast<unsigned char>(character) >= ' ')
    document_->cursor.insertText(QString::fromStdU16String(ToWide({&character, 1})));
  else
    return;
  Change();
  Moved();
}
