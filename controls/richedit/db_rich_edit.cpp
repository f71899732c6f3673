#include "controls/richedit/db_rich_edit.h"

#include <limits>

#include "controls/edit/typing.h"
#include "controls/services/component_places.h"
#include "controls/services/string_routines.h"
#include "db/values/engine_error.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

PUBLISHED(TwwDBRichEdit) {
  const TValue none(static_cast<TObject*>(nullptr));
  PROPERTY(DataSource, none);
  PROPERTY(DataField, "");
  PROPERTY(ReadOnly, false);
  PROPERTY(AutoDisplay, true);
  PROPERTY(Controller, none);
  PROPERTY(WantNavigationKeys, false);
  UNSTORED(GridClickTime);
}

namespace {

constexpr const char* DamagedQuestion =
    "Some of this text cannot be read. If you change it, only what you see here will be kept.\r\n\r\n"
    "Change it anyway?";

constexpr const char* ClosedDataset = "Cannot perform this operation on a closed dataset";

// Whether the bytes are no text, but a picture or a file, say. A text may end with a zero, but has none inside.
bool IsBinary(std::string_view bytes) { return bytes.find('\0') < bytes.find_last_not_of('\0'); }

int NarrowSizeOf(const TField* field) {
  if (!field || dynamic_cast<const TBlobField*>(field)) return 0;
  return dynamic_cast<const TStringField*>(field) && field->Size() > 0 ? field->Size()
                                                                       : std::numeric_limits<int>::max();
}

// What a notice of the dataset leads to.
enum TAnswer {
  anKeep,        // the text stays
  anForgetUndo,  // so it does, but it belongs to another record now
  anTakeBack,    // the field is shown, and Undo brings the text back
  anLoad         // the field is shown
};

// `moved`: the dataset has left the record at which it was at the notice before, in the state `before`.
TAnswer AnswerTo(bool field_holds_text, bool moved, TDataSetState before) {
  // A record that was edited is still the same one: posting has only given it another place.
  if (field_holds_text) return moved && before == dsBrowse ? anForgetUndo : anKeep;
  return !moved && before == dsEdit ? anTakeBack : anLoad;
}

}  // namespace

TwwDBRichEdit::TwwDBRichEdit(TComponent* owner) : TwwCustomRichEdit(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  link_.OnDataChange = {this, &TwwDBRichEdit::DataChange};
  link_.OnEditingChange = [this](TObject*) { UpdateWindowReadOnly(); };
  link_.OnUpdateData = [this](TObject*) { UpdateFieldData(); };
  link_.OnFocusControl = [this](TObject*) {
    if (CanFocus()) SetFocus();
  };
}

// --- The field ---------------------------------------------------------------------------------------------

void TwwDBRichEdit::SetDataSource(TDataSource* source) {
  link_.SetDataSource(source);
  UpdateWindowReadOnly();
}

void TwwDBRichEdit::SetDataField(const std::string& name) {
  if (name != DataField()) {
    if (link_.Editing()) Reported([this] { link_.UpdateRecord(); });  // what was typed belongs to the old one
    shown_ = shLabel;
    state_ = dsInactive;  // Undo must not bring it into the other field
  }
  link_.SetFieldName(name);
  UpdateWindowReadOnly();
}

void TwwDBRichEdit::SetReadOnly(bool value) {
  link_.SetReadOnly(value);
  UpdateWindowReadOnly();
}

void TwwDBRichEdit::SetAutoDisplay(bool value) {
  if (std::exchange(auto_display_, value) != value && value) LoadMemo();
}

TBlobField* TwwDBRichEdit::BlobField() const { return dynamic_cast<TBlobField*>(Field()); }

bool TwwDBRichEdit::GetReadOnly() const {
  if (link_.ReadOnly()) return true;
  const TField* field = Field();
  return field && (!field->DataSet()->CanModify() || field->ReadOnly());
}

// The window takes keys also before the dataset is edited, or an input method would not begin; CanChange has the last
// word.
void TwwDBRichEdit::UpdateWindowReadOnly() {
  TCustomRichEdit::SetReadOnly(GetReadOnly() || (!DataField().empty() && !IsLoaded()));
}

// --- From the field ----------------------------------------------------------------------------------------

std::string TwwDBRichEdit::FieldContent() {
  const TField& field = *Field();
  if (BlobField()) return field.AsString();
  return Frame().Focused() && link_.CanModify() ? field.Text() : field.DisplayText();
}

bool TwwDBRichEdit::FieldIsUnchanged() {
  if (!Field() || !IsLoaded()) return false;
  try {
    const std::string content = FieldContent();
    if (content == content_) return true;
    if (BlobField() || content.empty() || content != TrimRightChars(content_, " ")) return false;
    // The table has dropped the blanks at the text's end. They stay here, for whoever types on in that record.
    return state_ != dsBrowse || record_ == Field()->DataSet()->Bookmark();
  } catch (const Exception&) {
    return false;  // loading will say why
  }
}

void TwwDBRichEdit::TTypingLink::RecordChanged(TField* field) {
  const bool typing = Editing() && IsModified() && !Owner.taking_back_;
  if (field || !typing || !Owner.FieldIsUnchanged()) TFieldDataLink::RecordChanged(field);
}

void TwwDBRichEdit::DataChange(TObject*) {
  if (writing_ || Is(csDestroying)) return;
  SetNarrowSize(NarrowSizeOf(Field()));
  // The change that begins an edit is in the text before the dataset knows of it.
  const bool field_holds_text = (!Modified() || starting_edit_) && FieldIsUnchanged();
  TDataSet* table = link_.DataSet();
  const TBookmark record = table ? table->Bookmark() : TBookmark();
  const bool moved = std::exchange(record_, record) != record;
  const TDataSetState before = std::exchange(state_, table ? table->State() : dsInactive);
  const TAnswer answer = AnswerTo(field_holds_text, moved, before);
  if (answer == anForgetUndo) ClearUndo(), SetSelection(0, 0);
  if (answer == anTakeBack || answer == anLoad) {
    const TMeanwhile taking_back(taking_back_, taking_back_ || answer == anTakeBack);
    ShowRecord();
  }
  UpdateWindowReadOnly();
}

void TwwDBRichEdit::ShowRecord() {
  const bool display = auto_display_ || (link_.Editing() && IsLoaded());
  shown_ = shLabel;
  if (!Field())
    ShowInstead("");
  else if (!BlobField())
    ShowField();
  else if (!display)
    ShowInstead(Format("(%s)", Field()->DisplayLabel()));
  else if (Visible())
    LoadMemo();
}

void TwwDBRichEdit::ShowField() {
  TBusy busy(this);
  content_ = FieldContent();
  TRtfResult result = rtfWhole;
  const TRichText text = BlobField() ? ReadBytes(content_, &result) : RichTextOf(content_, DefFormat());
  shown_ = result == rtfDamaged || (result == rtfNotRtf && IsBinary(content_)) ? shPart : shText;
  const TMeanwhile loading(loading_, true);
  if (taking_back_)
    ReplaceAll(text);
  else if (content_.empty() || !BlobField())
    SetText(content_);  // this follows the control's font and alignment
  else
    Load(text);
  SetModified(false);
}

void TwwDBRichEdit::ShowInstead(const std::string& note) {
  TBusy busy(this);
  const TMeanwhile loading(loading_, true);
  if (!Is(csLoading) || TextLength()) SetText(note);
}

void TwwDBRichEdit::LoadMemo() {
  if (!BlobField() || IsLoaded()) return;
  TBusy busy(this);
  try {
    ShowField();
  } catch (const Exception& error) {
    if (IsLoaded()) throw;                        // from a handler, not from the field
    shown_ = Is(csLoading) ? shLabel : shReason;  // a form that is being read shows no reason yet
    ShowInstead(Format("(%s)", error.Message()));
  }
  UpdateWindowReadOnly();
}

void TwwDBRichEdit::LoadPartialFromField(TBlobField& field, int max_chunks) {
  TBusy busy(this);
  shown_ = shLabel;
  UpdateWindowReadOnly();
  const TMeanwhile loading(loading_, true);
  LoadFromStream(*field.DataSet()->CreateBlobStream(field, bmRead), false, max_chunks);
}

void TwwDBRichEdit::VisibleChanged() {
  if (Visible() && auto_display_ && shown_ != shReason) LoadMemo();
  inherited::VisibleChanged();
}

// In a step that Undo brings back: one stray key must not cost an evening's writing.
void TwwDBRichEdit::TakeBack() {
  const TMeanwhile taking_back(taking_back_, Modified());
  link_.Reset();
}

void TwwDBRichEdit::ReplaceAll(const TRichText& text) {
  AsOneStep([&] {
    SelectAll();
    const TMeanwhile<decltype(OnProtectChange)> allowed(OnProtectChange,
                                                        [](TObject*, int, int, bool& allow) { allow = true; });
    Insert(text);
    SetSelParagraph(text.Paragraphs.back().Format, ParaParts);  // inserting keeps those of the two ends
    SetSelection(0, 0);
    SetSelParagraph(text.Paragraphs.front().Format, ParaParts);
  });
}

// --- Into the field ----------------------------------------------------------------------------------------

bool TwwDBRichEdit::MayOverwrite() {
  if (shown_ != shPart) return true;
  TBusy busy(this);
  if (MessageDlg(DamagedQuestion, mtWarning, {mrYes, mrNo}, mrYes) != mrYes || Is(csDestroying)) return false;
  shown_ = shText;
  return true;
}

void TwwDBRichEdit::StartEdit() {
  if (!Field()) return;
  TBusy busy(this);
  if (!GetReadOnly() && !MayOverwrite()) Abort();
  if (link_.Editing()) return;
  const TMeanwhile starting(starting_edit_, true);
  if (link_.Edit() && IsInGrid(*this)) link_.Modified();
}

bool TwwDBRichEdit::CanChange() {
  if (DataField().empty()) return inherited::CanChange();
  if (!IsLoaded() || GetReadOnly() || IsEditBlocked() || !MayOverwrite()) return false;
  StartEdit();
  return shown_ == shText && link_.Editing();
}

bool TwwDBRichEdit::AcceptInput(TRichText& text) {
  if (!inherited::AcceptInput(text)) return false;
  if (!Field() || BlobField()) return true;
  const auto fits = [this](char character) { return !IsTextCharacter(character) || Field()->IsValidChar(character); };
  if (std::ranges::all_of(PlainTextOf(text), fits)) return true;
  RefuseInput(*this, "That character does not fit here.");
  return false;
}

void TwwDBRichEdit::Change() {
  TBusy busy(this);
  if (Field() && IsLoaded() && !loading_ && !GetReadOnly()) {
    SetModified(true);                                             // also after a load by the program
    if (IsEditBlocked() || !MayOverwrite()) return link_.Reset();  // what will not be stored is not shown
    try {
      StartEdit();
    } catch (const Exception&) {
      link_.Reset();
      throw;
    }
    if (link_.Editing()) link_.Modified();
  }
  inherited::Change();
}

void TwwDBRichEdit::UpdateFieldData() {
  if (!Field() || shown_ != shText || !Modified()) return;
  TBusy busy(this);
  const std::string content = BlobField() ? StreamBytes() : NarrowText(RichText());
  try {
    const TMeanwhile writing(writing_, true);
    Field()->SetAsString(content);
  } catch (...) {
    link_.Modified();  // a field that was half written has told the link that all is done
    throw;
  }
  content_ = content;
  SetModified(false);
  DataChange(this);  // the field's handlers may have made something else of it
}

void TwwDBRichEdit::TakeEditedText(TwwCustomRichEdit& edited) {
  if (DataField().empty()) return inherited::TakeEditedText(edited);
  if (!Field()) DatabaseError(ClosedDataset);
  const std::string content = !BlobField()  ? NarrowText(edited.RichText())
                              : PlainText() ? (edited.SetPlainText(true), edited.StreamBytes())
                                            : WriteRtf(edited.RichText());
  StartEdit();
  if (!Field()) DatabaseError(ClosedDataset);
  Field()->SetAsString(content);
}

// --- Focus -------------------------------------------------------------------------------------------------

void TwwDBRichEdit::Enter() {
  Frame().SetFocused(true);
  if (Field() && !BlobField() && !link_.IsModified()) link_.Reset();  // as one types it
  inherited::Enter();
}

void TwwDBRichEdit::Exit() {
  try {
    link_.UpdateRecord();
  } catch (const EEngineError&) {  // a disk that was taken away says nothing against the text: saving it tells
  }
  inherited::Exit();
  if (Field() && !BlobField() && !Is(csDestroying)) link_.Reset();  // as one reads it
}

// --- Painting ----------------------------------------------------------------------------------------------

void TwwDBRichEdit::Paint(TCanvas& canvas) {
  if (PaintingCopy() && Field()) return PaintFieldCopy(canvas);
  if (!PaintingCopy() && shown_ != shReason) LoadMemo();
  inherited::Paint(canvas);
  if (PaintingCopy() || !InDataGrid() || !Parent()->Focused()) return;
  canvas.FrameRect(ClientRect(), clHighlight);
  DrawFocusRect(canvas, ClientRect(), clHighlightText);
}

// The record that the grid is painting, which need not be the one that the control shows.
void TwwDBRichEdit::PaintFieldCopy(TCanvas& canvas) {
  TRichText text;
  try {
    text = BlobField() ? ReadBytes(Field()->AsString()) : RichTextOf(Field()->DisplayText(), DefFormat());
  } catch (const Exception& error) {
    text = RichTextOf(Format("(%s)", error.Message()), DefFormat());
  }
  const TRect area{Margins().Left, Margins().Top, Width() - Margins().Right, Height()};
  if (text.Paragraphs.size() > static_cast<std::size_t>(area.Height()))  // no line is lower than a pixel
    text.Paragraphs.resize(static_cast<std::size_t>(std::max(area.Height(), 1)));
  TRichLayout layout(std::move(text), area.Width());
  layout.SetWordWrap(WordWrap());
  layout.Draw(canvas, area.TopLeft(), 0, layout.LineAt(area.Height()) + 1);
}

// --- Keys and mouse ----------------------------------------------------------------------------------------

bool TwwDBRichEdit::IsGridKey(int key, TShiftState shift) const {
  if (!IsInGrid(*this)) return false;
  switch (key) {
    case VK_ESCAPE: return !Modified();
    case VK_RETURN: return !WantReturns() || shift.Has(ssCtrl);
    case VK_HOME:
    case VK_END: return shift.Has(ssCtrl);
    case VK_PRIOR:
    case VK_NEXT:
    case VK_UP:
    case VK_DOWN: return !want_navigation_keys_ && !shift.Has(ssAlt);
    default: return false;
  }
}

// Escape takes back what was typed; the next one is the dialog's.
bool TwwDBRichEdit::ChildKey(int key, TShiftState shift) {
  if (IsGridKey(key, shift) || (key == VK_ESCAPE && Field() && Modified())) return false;
  return key == VK_TAB && IsInGrid(*this) ? TWinControl::ChildKey(key, shift) : inherited::ChildKey(key, shift);
}

void TwwDBRichEdit::KeyDown(int& key, TShiftState shift) {
  if (IsGridKey(key, shift)) {
    TMessage message{TMessage::KeyDown};
    message.Key = std::exchange(key, 0);
    message.Shift = shift;
    const TRef<TWinControl> grid = Parent();
    grid->SetFocus();
    if (grid && grid->Focused()) grid->Perform(message);
    return;
  }
  inherited::KeyDown(key, shift);
  if (key != VK_RETURN || !Field()) return;
  if (!IsLoaded()) {
    key = 0;
    LoadMemo();
  } else if (!WantReturns()) {
    key = 0;
    SetSelection(0, 0);
  }
}

void TwwDBRichEdit::KeyPress(char& key) {
  inherited::KeyPress(key);
  if (!Field() || !key) return;
  if (IsLoaded() && key == VK_ESCAPE) TakeBack();
  if (!IsLoaded() || key == VK_ESCAPE) key = 0;
}

void TwwDBRichEdit::WndProc(TMessage& message) {
  if (message.Kind == TMessage::MouseDown && message.Button == mbLeft) {
    // The first press of a double click went to the grid, before this control stood over the cell.
    const std::int64_t clicked = std::exchange(grid_click_time_, 0);
    if (InDataGrid() && clicked && TickCount() - clicked < TMetrics::DoubleClickTime) message.Shift += {ssDouble};
    if (message.Shift.Has(ssDouble) && BlobField() && !IsLoaded()) return LoadMemo();
  }
  inherited::WndProc(message);
}

void TwwDBRichEdit::DblClick() {
  inherited::DblClick();
  if (InDataGrid()) Post(this, [this] { ExecuteEditor(); });  // when the press has been dealt with
}
