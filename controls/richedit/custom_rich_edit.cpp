// What a rich edit is without its commands: properties, streams, stored text, painting and input.
#include "controls/richedit/custom_rich_edit.h"

#include "controls/services/component_places.h"
#include "controls/services/field_texts.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/data/field.h"
#include "platform/graphics/rich_characters.h"
#include "platform/ui/application.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"
#include "platform/ui/shell.h"

// The defaults given here equal the initial values in the class, such as 3 for GutterWidth and 1
// for PrintPageSize. Whoever changes one has to change the other.
PUBLISHED(TwwCustomRichEdit) {
  const TValue none(static_cast<TObject*>(nullptr));
  OBJECT(Lines);
  OBJECT(Frame);
  publisher.Property<&Self::Padding, &Self::SetPadding>("BorderWidth", 0);
  PROPERTY(GutterWidth, 3);
  PROPERTY(TextMargin, 0);
  PROPERTY(AutoSelect, false);
  PROPERTY(PlainText, false);
  PROPERTY(ImeMode, "");
  PROPERTY(ImeName, "");
  PROPERTY(MSVersion, 3);
  PROPERTY(HighlightColor, clYellow);
  PROPERTY(PopupOptions, DefaultPopupOptions.Bits());
  PROPERTY(MeasurementUnits);
  OBJECT(PrintMargins);
  OBJECT(PrintHeader);
  OBJECT(PrintFooter);
  PROPERTY(PrintJobName);
  PROPERTY(PrintPageSize, 1);
  PROPERTY(EditWidth, rewWindowSize);
  PROPERTY(OleOptions, TwwRichEditOleOptions{reoAdjustPopupMenu}.Bits());
  PROPERTY(Title, "");
  PROPERTY(EditorOptions, DefaultEditorOptions.Bits());
  PROPERTY(EditorCaption);
  OBJECT(EditorPosition);
  PROPERTY(UserSpeedButton1, none);
  PROPERTY(UserSpeedButton2, none);
  EVENT(OnURLOpen);
  EVENT(OnPrintHeader);
  EVENT(OnPrintFooter);
  EVENT(OnCreateDialog);
  EVENT(OnInitDialog);
  EVENT(OnCloseDialog);
  EVENT(OnMenuLoadClick);
  EVENT(OnMenuSaveAsClick);
  EVENT(OnMenuPrintClick);
  EVENT(OnMenuSaveAndExitClick);
}

namespace {

constexpr std::string_view Utf8Mark = "\xEF\xBB\xBF";

// RTF is cut where a group begins in the last chunk, so that half a picture is not taken for text.
std::string ReadChunks(TStream& stream, int max_chunks) {
  if (max_chunks <= 0) return stream.ReadRest();
  // Widened before the multiplication, so that a large max_chunks cannot overflow an int.
  const std::int64_t wanted = std::int64_t{max_chunks} * TwwCustomRichEdit::ChunkSize;
  std::string bytes = stream.ReadBytes(std::min(wanted, stream.Size() - stream.Position()));
  const std::size_t last_chunk = static_cast<std::size_t>(wanted - TwwCustomRichEdit::ChunkSize);
  // With max_chunks 3 the last chunk starts at 4096. If no \pard or no brace behind it is found
  // from there on, npos is passed along and nothing is cut. Otherwise the brace put in closes the
  // outer group.
  const std::size_t group = bytes.find('{', bytes.find("\\pard", last_chunk));
  if (group != bytes.npos) bytes.replace(group, bytes.npos, "}");
  return bytes;
}

bool HasObjects(const TRichText& text) {
  return std::ranges::any_of(text.Paragraphs, [](const TParagraph& paragraph) {
    return std::ranges::any_of(paragraph.Runs, [](const TTextRun& run) { return !run.Object.empty(); });
  });
}

// A link may lead to a page with any letters in its name; the shell takes Windows-1252.
std::string PercentEncoded(std::string_view utf8) {
  std::string link;
  // An é, C3 A9 in UTF-8, becomes %C3%A9. ASCII passes unchanged, the percent sign too, so a link
  // that is already encoded is not encoded twice.
  for (const unsigned char byte : utf8)
    link += byte < 0x80 ? std::string(1, static_cast<char>(byte)) : "%" + IntToHex(byte, 2);
  return link;
}

constexpr const char* NoPictures = "Pictures cannot be kept here.";

}  // namespace

TwwCustomRichEdit::TwwCustomRichEdit(TComponent* owner)
    : TCustomRichEdit(owner), print_job_name_(Application().Title()) {
  // A virtual call in a constructor does not reach a descendant's override, and the class name
  // says so: what a descendant adds, its own constructor has to make.
  TwwCustomRichEdit::CreateDialogs();
  UpdateFormattingRect();
}

void TwwCustomRichEdit::SetUserButton(int index, TSpeedButton* button) {
  user_buttons_[index] = button;
  if (button) button->SetVisible(false);
}

// --- Streams -----------------------------------------------------------------------------------------------

TRichText TwwCustomRichEdit::ReadBytes(std::string_view bytes, TRtfResult* result) const {
  // With PlainText set, even RTF comes in as the characters it is written with, and result says
  // rtfNotRtf.
  if (!plain_text_ && IsRtf(bytes)) return ReadRtf(bytes, result, DefFormat());
  if (result) *result = rtfNotRtf;
  if (bytes.starts_with(Utf8Mark)) return RichTextOf(Utf8ToWide(bytes.substr(Utf8Mark.size())), DefFormat());
  return RichTextOf(bytes, DefFormat());
}

// The bytes are read completely before the text is touched, so a failing stream changes nothing.
// Only failures in reading become EOutOfResources; what parsing or loading raises passes through
// as it is.
void TwwCustomRichEdit::LoadFromStream(TStream& stream, bool replace_selection, int max_chunks) {
  std::string bytes;
  try {
    bytes = ReadChunks(stream, max_chunks);
  } catch (const std::exception&) {
    throw EOutOfResources("Failed to Load Stream");
  }
  replace_selection ? Insert(ReadBytes(bytes)) : Load(ReadBytes(bytes));
}

std::string TwwCustomRichEdit::StreamBytes() const {
  if (!plain_text_) return WriteRtf(RichText());
  // One character outside Windows-1252 is enough to turn the whole text into UTF-8 with the mark
  // in front.
  const std::u16string wide = WideTextOf(RichText());
  const std::optional<std::string> narrow = ToNarrow(wide);
  return narrow ? *narrow : std::string(Utf8Mark) + WideToUtf8(wide);
}

void TwwCustomRichEdit::LoadQuietly(TRichText text) {
  TBusy busy(this);
  const TMeanwhile loading(loading_, true);
  Load(std::move(text));
}

void TwwCustomRichEdit::LoadFromBlobField(const TBlobField& field) { LoadQuietly(ReadBytes(field.AsString())); }

void CopyRichEditContents(TwwCustomRichEdit& source, TCustomRichEdit& dest) {
  if (&source == &dest) return;
  TBusyCursor busy;
  // A source that is not loaded is not made to load: its field's bytes are read directly, with the
  // source's PlainText and default format. A field that is no TBlobField gives null, and the
  // source's present text is taken.
  const auto* field = source.IsLoaded() ? nullptr : dynamic_cast<TBlobField*>(source.GetField());
  dest.Load(field ? source.ReadBytes(field->AsString()) : source.RichText());
}

// --- In descriptions ---------------------------------------------------------------------------------------

// Data is the length of the RTF in four bytes, then the RTF.
bool TwwCustomRichEdit::ReadUnpublished(std::string_view name, const TValue& value) {
  if (SameText(name, "RichEditVersion")) return version_ = static_cast<int>(value.AsInteger), true;
  if (SameText(name, "NoPopupMenu")) return SetPopupMenu(nullptr), true;
  if (!SameText(name, "Data")) return inherited::ReadUnpublished(name, value);
  TMemoryStream data(value.AsText);
  // The text is only put aside here, and Loaded puts it in once the other properties are known. A
  // negative length counts as 0.
  const auto length = data.ReadValue<std::int32_t>();
  described_data_ = data.ReadBytes(std::max(length, 0));
  return true;
}

std::vector<std::pair<std::string, TValue>> TwwCustomRichEdit::WriteUnpublished() const {
  auto all = inherited::WriteUnpublished();
  all.emplace_back("RichEditVersion", 2);
  if (!PopupMenu()) all.emplace_back("NoPopupMenu", 1);  // not even its own
  if (GetField()) return all;
  const std::string rtf = WriteRtf(RichText());
  TwwRichMemoryStream data;
  data.WriteValue(static_cast<std::int32_t>(rtf.size()));
  data.WriteAll(rtf);
  all.emplace_back("Data", data.Bytes());
  return all;
}

bool TwwCustomRichEdit::Stores(std::string_view property) const {
  // The control's own menu is not written, since the constructor makes it. Lines is left out
  // because WriteUnpublished gives the text as Data.
  if (property == "PopupMenu") return PopupMenu() != popup_;
  return property != "Lines" && inherited::Stores(property);
}

void TwwCustomRichEdit::Loaded() {
  // Data goes before Lines. The argument of value_or is evaluated in either case, so TakeDescribed
  // is called even when its text is not used.
  const std::string text = std::exchange(described_data_, {}).value_or(lines_.TakeDescribed());
  inherited::Loaded();
  SetPrintPageSize(print_page_size_);  // it may have come before EditWidth
  UpdateFormattingRect();
  if (text.empty() || GetField()) return;
  const TMeanwhile loading(loading_, true);
  // Unlike ReadBytes this does not ask PlainText: RTF in a description is read as RTF even then.
  IsRtf(text) ? Load(ReadRtf(text, nullptr, DefFormat())) : SetText(text);
}

// --- Where the text stands ---------------------------------------------------------------------------------

TRect TwwCustomRichEdit::WindowMargins() const {
  if (BorderStyle() == bsNone && IsInDataInspector(*this)) return {gutter_ - 2, 0, 2, 0};
  if (BorderStyle() == bsNone && IsInGrid(*this)) return {gutter_ - 1, 1, 2, 0};
  if (!frame_.Enabled()) return {gutter_ - 2, 2, 2, 2};
  // The right edge is counted leftwards from 0 and negated below, so starting at -2 gives a right
  // margin of 2 before the frame's share.
  TRect inside{0, 0, -2, 0};
  frame_.AdjustEditRect(inside);
  return {inside.Left + gutter_ - 2, inside.Top, -inside.Right, 2};
}

void TwwCustomRichEdit::UpdateFormattingRect() {
  const bool page = UsePrinterWidth();
  TRect margins = page ? TRect{gutter_ + 10, 0, 0, 0} : WindowMargins();
  // A TextMargin above 0 replaces the page layout's margins too; padding is still added.
  if (text_margin_ > 0) margins = {text_margin_, text_margin_, text_margin_, text_margin_};
  const auto padded = [this](int margin) { return std::max(margin + padding_, 0); };
  SetMargins(padded(margins.Left), padded(margins.Top), padded(margins.Right), padded(margins.Bottom));
  SetWrapWidth(page ? PrintArea().Width() : 0);
}

void TwwCustomRichEdit::Resize() {
  inherited::Resize();
  // The frame sends this, too, when it has changed.
  SetControlStyle(IsTransparent() ? ControlStyle() - TControlStyle{csOpaque}
                                  : ControlStyle() + TControlStyle{csOpaque});
  UpdateFormattingRect();
}

void TwwCustomRichEdit::CreateWnd() {
  inherited::CreateWnd();
  UpdateFormattingRect();
}

void TwwCustomRichEdit::Scroll(bool vertical, TScrollCode code, int position) {
  TBusy busy(this);
  if (vertical && IsTransparent() && CanFocus()) SetFocus();
  // Taking the focus can run a program's handlers, and the control may have begun to go away by
  // now.
  if (!Is(csDestroying)) inherited::Scroll(vertical, code, position);
}

// --- Painting ----------------------------------------------------------------------------------------------

void TwwCustomRichEdit::PaintBackground(TCanvas& canvas) {
  frame_.Enabled() ? frame_.PaintBackground(canvas) : inherited::PaintBackground(canvas);
}

void TwwCustomRichEdit::Paint(TCanvas& canvas) {
  if (PaintingCopy()) return inherited::Paint(canvas);
  canvas.Font.SetColor(frame_.TextColor());
  inherited::Paint(canvas);
  // Last, so that the text does not cover the edge.
  frame_.PaintEdge(canvas);
}

void TwwCustomRichEdit::Enter() {
  frame_.SetFocused(true);
  if (auto_select_) SelectAll();
  inherited::Enter();
}

void TwwCustomRichEdit::Exit() {
  inherited::Exit();
  frame_.SetFocused(false);
}

void TwwCustomRichEdit::MouseEnter() {
  if (frame_.Enabled()) frame_.EnterMouse();
  inherited::MouseEnter();
}

void TwwCustomRichEdit::MouseLeave() {
  // Not asked whether the frame is enabled, unlike on entering, so a frame switched off in between
  // is still told.
  frame_.LeaveMouse();
  inherited::MouseLeave();
}

// --- Keys --------------------------------------------------------------------------------------------------

void TwwCustomRichEdit::KeyDown(int& key, TShiftState shift) {
  // This goes first, so a key that it has set to 0 matches nothing below.
  inherited::KeyDown(key, shift);
  const bool pastes = (key == VK_INSERT && shift.Has(ssShift)) || (key == 'V' && shift == TShiftState{ssCtrl});
  if (pastes && !CanPaste()) key = 0, PasteFromClipboard();  // which says why not
  // These keys stand for entries of the popup menu.
  if (key == VK_F2 && popup_options_.Has(rpoPopupEdit)) key = 0, ExecuteEditor();
  if (key == 'F' && shift == TShiftState{ssCtrl} && popup_options_.Has(rpoPopupFind)) key = 0, ExecuteFindDialog();
}

void TwwCustomRichEdit::KeyPress(char& key) {
  if (key == VK_TAB && (!WantTabs() || IsInGrid(*this))) key = 0;
  if (key) inherited::KeyPress(key);
}

// OnKeyPress is where programs begin an edit, so it has to hear of a letter that no char can hold.
void TwwCustomRichEdit::WideTextInput(std::u16string_view text) {
  if (ShiftState().Has(ssAlt)) return inherited::WideTextInput(text);  // meant for a menu
  TBusy busy(this);
  // The handlers see a question mark in place of the real letter. Setting it to 0 refuses the
  // input; changing it to another letter has no effect, since it is text that goes in.
  char key = '?';
  KeyPress(key);
  if (key && !Is(csDestroying)) inherited::WideTextInput(text);
}

bool TwwCustomRichEdit::AcceptInput(TRichText& text) {
  if (!narrow_size_) return true;
  const std::u16string wide = Simplified(WideTextOf(text));
  // What stays is the whole text less the selection, which the input replaces. With a limit of 10
  // and 3 of 8 characters selected, 5 stay and 5 may come in. Measuring both with WideTextOf
  // counts line ends alike.
  const std::size_t kept = WideTextOf(RichText()).size() - WideTextOf(Extract(SelStart(), SelLength())).size();
  if (HasObjects(text)) return RefuseInput(*this, NoPictures), false;
  if (!ToNarrow(wide)) return RefuseForeignText(*this), false;
  if (kept + wide.size() > static_cast<std::size_t>(narrow_size_))
    return RefuseInput(*this, WhyNotLonger(narrow_size_)), false;
  // The formats are dropped here: the characters go in with the default format.
  text = RichTextOf(wide, DefFormat());
  return true;
}

// Sets the limits of AcceptInput for a whole text, but raises. It needs narrow_size_ above 0,
// since at 0 anything but an empty text is too long.
std::string TwwCustomRichEdit::NarrowText(const TRichText& text) const {
  const std::optional<std::string> narrow = ToNarrow(WideTextOf(text));
  if (HasObjects(text)) throw EConvertError(NoPictures);
  if (!narrow) throw EConvertError("Only Western European letters and signs can be kept here.");
  if (narrow->size() > static_cast<std::size_t>(narrow_size_)) throw EConvertError(WhyNotLonger(narrow_size_));
  return *narrow;
}

// --- Mouse -------------------------------------------------------------------------------------------------

void TwwCustomRichEdit::WndProc(TMessage& message) {
  // Such a paste ends here and does not reach the inherited handling. A read-only control refuses
  // it without a word.
  if (message.Kind == TMessage::Paste && ClipboardHasBitmap() && !CanPaste()) {
    if (!GetReadOnly()) RefuseInput(*this, "Pictures cannot be pasted here.");
    return;
  }
  // The object is opened after the inherited handling, so that the click has done its work on the
  // selection first.
  const bool twice = message.Kind == TMessage::MouseDown && message.Button == mbLeft && message.Shift.Has(ssDouble);
  inherited::WndProc(message);
  if (twice && !Is(csDestroying) && ClientRect().Contains({message.X, message.Y})) OpenSelectedObject();
}

void TwwCustomRichEdit::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const std::optional<TLink> link = button == mbLeft && AutoURLDetect() ? LinkAt({x, y}) : std::nullopt;
  // Cleared by a press beside a link or with another button, so that a release does not meet the
  // link of an earlier press.
  pressed_link_ = link ? std::optional(link->Range) : std::nullopt;
  inherited::MouseDown(button, shift, x, y);
  if (button == mbRight && !Is(csDestroying)) GetPopupMenu();  // a menu of the form's has no OnPopup of ours
}

void TwwCustomRichEdit::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (button == mbLeft && !Is(csDestroying)) OpenLinkAt({x, y});
}

// Whoever drags over a link, or clicks it twice, wants to select it.
void TwwCustomRichEdit::OpenLinkAt(TPoint point) {
  const std::optional<TTextRange> pressed = std::exchange(pressed_link_, {});
  const std::optional<TLink> link = pressed && !HasSelection() ? LinkAt(point) : std::nullopt;
  // Press and release must fall on the same link; sliding from one to another opens nothing.
  if (!link || link->Range != *pressed) return;
  bool use_default = true;
  // The handler gets the link as it stands in the text. If it sets use_default to false, nothing
  // more is opened and no beep sounds.
  DoURLOpen(link->Target, use_default);
  TBusyCursor busy;
  if (use_default && !OpenLink(PercentEncoded(link->Target))) Beep();
}
