// What a rich edit does with the selection, its measurements, and the popup menu that offers it.
#include <cmath>

#include "controls/richedit/custom_rich_edit.h"
#include "controls/richedit/paragraph_dialog.h"
#include "controls/richedit/tab_dialog.h"
#include "controls/services/string_routines.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/ui/clipboard.h"

namespace {

// In twips, so half an inch. It is both the indent a new bullet gets and the mark by which
// SetSelBullet knows that an indent came with one.
constexpr int BulletOffset = 720;

// The style's number is the index into the table, so the table has to keep the order of
// TFontStyle.
constexpr TFormatPart PartOf(TFontStyle style) {
  constexpr TFormatPart parts[] = {fpBold, fpItalic, fpUnderline, fpStrikeOut};
  return parts[style];
}

int TwipsOfPoints(double points) { return static_cast<int>(std::lround(std::clamp(points, 1.0, 1638.0) * 20)); }

// 0.3 inches are 432 twips, though the product is a little less.
int Truncated(double value) { return static_cast<int>(std::clamp(value + std::copysign(1e-7, value), -1e9, 1e9)); }

}  // namespace

// --- Characters --------------------------------------------------------------------------------------------

void TTextAttributes::SetName(const std::string& name) { edit_.SetSelFormat({.Face = name}, {fpFace}); }
void TTextAttributes::SetSize(int points) { edit_.SetSelFormat({.Size = TwipsOfPoints(points)}, {fpSize}); }

// SelFormat notes in uniform what is the same throughout the selection. A style missing there is
// taken out, so half-bold text counts as not bold, and the menu's Bold then makes all of it bold.
TFontStyles TTextAttributes::Style() const {
  TFormatParts uniform;
  TFontStyles styles = FontStylesOf(edit_.SelFormat(&uniform).Attributes);
  for (const TFontStyle style : {fsBold, fsItalic, fsUnderline, fsStrikeOut})
    if (!uniform.Has(PartOf(style))) styles -= {style};
  return styles;
}

void TwwCustomRichEdit::SetSelFontStyle(TFontStyle style, bool value) {
  SetSelFormat({.Attributes = value ? AttributesOf({style}) : TCharAttributes()}, {PartOf(style)});
}

void TwwCustomRichEdit::SetSelFont(const std::string& name, double points, TColor color, TFontStyles style) {
  const TCharFormat format{name, TwipsOfPoints(points), AttributesOf(style), color, clNone, GetCharsetOfFont(name)};
  // The styles go along in either case, so one that is missing from style is switched off. With
  // clNone fpColor stays out, and the colour in format has no effect.
  SetSelFormat(format,
               StyleParts + (color == clNone ? TFormatParts{fpFace, fpSize} : TFormatParts{fpFace, fpSize, fpColor}));
}

// The desktop's fonts name no character set: each has whatever characters it has.
int TwwCustomRichEdit::GetCharsetOfFont(const std::string&) const { return DefFormat().Charset; }

TColor TwwCustomRichEdit::GetSelBackColor() const {
  const TColor highlight = version_ >= 2 ? SelFormat().BackColor : clNone;
  return ColorToRGB(highlight == clNone ? Color() : highlight);
}

void TwwCustomRichEdit::SetSelBackColor(TColor color) {
  TBusy busy(this);
  // This comes before the version check, so NoHighlight clears a highlight even in version 1,
  // where the method then ends and leaves the selection standing.
  if (color == NoHighlight) CleanHighlight();
  if (version_ < 2) return;
  if (color != NoHighlight) SetSelFormat({.BackColor = ColorToRGB(color)}, {fpBackColor});
  if (HasSelection()) SetSelection(SelStart(), 0);
}

void TwwCustomRichEdit::CleanHighlight() { SetSelFormat({.BackColor = clNone}, {fpBackColor}); }

// Of mixed text only what was changed in the dialog becomes the same.
void TwwCustomRichEdit::ExecuteFontDialog() {
  TBusy busy(this);
  const TFont before = FontOf(SelFormat());
  TFont& font = font_dialog_->Font();
  font = before;
  font_dialog_->SetOptions(UsePrinterWidth() ? TSet<TFontDialogOption>{fdWysiwyg} : TSet<TFontDialogOption>());
  // Cancel ends here, before StartEdit, so that merely looking at the dialog begins no edit. The
  // control may also have begun to go away while the dialog was open.
  if (!font_dialog_->Execute() || Is(csDestroying)) return;
  StartEdit();
  TFormatParts changed{fpScript};  // nothing else brings raised letters back to the line
  if (font.Name() != before.Name()) changed += {fpFace};
  if (font.Height() != before.Height()) changed += {fpSize};
  if (font.Color() != before.Color()) changed += {fpColor};
  for (const TFontStyle style : {fsBold, fsItalic, fsUnderline, fsStrikeOut})
    if (font.Style().Has(style) != before.Style().Has(style)) changed += {PartOf(style)};
  // Three quarters of the height in pixels, at 96 to the inch, are the points: -16 gives 12 points
  // or 240 twips, and -13 gives 9.75, rounded to 10 points or 200 twips. It counts only when
  // fpSize is in changed.
  const int size = TwipsOfPoints(std::round(std::abs(font.Height()) * 0.75));
  SetSelFormat({font.Name(), size, AttributesOf(font.Style()), font.Color(), clNone, GetCharsetOfFont(font.Name())},
               changed);
}

// --- Paragraphs --------------------------------------------------------------------------------------------

void TwwCustomRichEdit::SetSelBullet(bool value) {
  // Taking a bullet away resets the indent only if it is exactly BulletOffset; an indent of 360,
  // say, stays.
  const bool indents = value || SelParagraph().Offset == BulletOffset;
  SetParagraphFormat(indents ? TwwParagraphParts{rpoBullet, rpoOffset} : TwwParagraphParts{rpoBullet}, "", value,
                     value ? BulletOffset : 0);
}

void TwwCustomRichEdit::GetParagraphIndents(int& offset, int& right_indent, int& start_indent) const {
  const TParaFormat format = SelParagraph();
  offset = format.Offset;
  right_indent = format.RightIndent;
  start_indent = format.StartIndent;
}

namespace {

// The names are the dialog's texts in the current language. An empty or unknown one gives
// paCenter, so a caller without an alignment, such as SetSelBullet, must leave rpoAlignment out of
// its parts.
TParaAlignment AlignmentNamed(const std::string& name) {
  const TwwRichEditParagraphDlg& texts = GlobalIntl().RichEdit().ParagraphDialog();
  if (name == texts.AlignLeft) return paLeft;
  if (name == texts.AlignRight) return paRight;
  return name == texts.AlignJustify ? paJustify : paCenter;
}

// A stop that stays where it was is still centred or right-aligned.
void SetTabs(TParaFormat& format, std::vector<int> tabs) {
  // The cut comes before the sorting, so the end of the caller's list goes, not the stops farthest
  // to the right, and duplicates still count towards MaxTabs.
  tabs.resize(std::min<std::size_t>(tabs.size(), MaxTabs));
  std::ranges::sort(tabs);
  tabs.erase(std::unique(tabs.begin(), tabs.end()), tabs.end());
  std::vector<TTabKind> kinds;
  for (const int tab : tabs) {
    // A stop that is not found gets the index Tabs.size(), and TabKinds may be empty when all
    // stops are left-aligned; both cases end in tkLeftTab. With old stops 720 and 1440, the second
    // centred, new stops 1440 and 2160 become centred and left.
    const auto old = static_cast<std::size_t>(std::ranges::find(format.Tabs, tab) - format.Tabs.begin());
    kinds.push_back(old < format.TabKinds.size() ? format.TabKinds[old] : tkLeftTab);
  }
  if (std::ranges::count(kinds, tkLeftTab) == std::ssize(kinds)) kinds.clear();
  format.Tabs = std::move(tabs);
  format.TabKinds = std::move(kinds);
}

}  // namespace

// Starts from the selection's format and fills in all the arguments, meant or not; the parts,
// turned into changed, then decide what reaches the text. So the default of an argument does no
// harm while its part is left out.
void TwwCustomRichEdit::SetParagraphFormat(TwwParagraphParts parts, const std::string& alignment, bool bullet,
                                           int offset, int right_indent, int start_indent, const std::vector<int>& tabs,
                                           int space_before, int space_after, int line_spacing, int line_spacing_rule) {
  TBusy busy(this);
  // It may end the command with EAbort, so it stands before anything is changed.
  StartEdit();
  TParaFormat format = SelParagraph();
  format.Alignment = AlignmentNamed(alignment);
  format.Numbering = bullet ? nuBullet : nuNone;
  format.Offset = offset;
  format.RightIndent = right_indent;
  format.StartIndent = start_indent;
  SetTabs(format, tabs);
  format.SpaceBefore = space_before;
  format.SpaceAfter = space_after;
  // One and a half and double spacing are stored as multiples, in twentieths of a line: rule 1
  // gives 20 + 10 = 30, or 1.5 lines, and rule 2 gives 40, or 2 lines.
  const bool lines = line_spacing_rule == lsOneAndAHalf || line_spacing_rule == lsDouble;
  format.LineSpacingRule = lines ? lsMultiple : line_spacing_rule;
  format.LineSpacing = lines ? 20 + 10 * line_spacing_rule : line_spacing_rule == lsSingle ? 0 : line_spacing;

  if (version_ < 2) parts -= {rpoSpaceBefore, rpoSpaceAfter, rpoLineSpacing};
  // Indexed by TwwParagraphPart, so the order has to follow that enumeration from rpoAlignment to
  // rpoLineSpacing.
  constexpr TFormatPart format_parts[] = {fpAlignment, fpNumbering,   fpOffset,     fpRightIndent, fpStartIndent,
                                          fpTabs,      fpSpaceBefore, fpSpaceAfter, fpLineSpacing};
  TFormatParts changed;
  for (int part = rpoAlignment; part <= rpoLineSpacing; ++part)
    if (parts.Has(static_cast<TwwParagraphPart>(part))) changed += {format_parts[part]};
  SetSelParagraph(format, changed);
}

bool TwwCustomRichEdit::ExecuteParagraphDialog() { return ShowParagraphDialog(*this); }
bool TwwCustomRichEdit::ExecuteTabDialog() { return ShowTabDialog(*this); }

// --- Measurements ------------------------------------------------------------------------------------------

std::string TwwCustomRichEdit::FormatMeasurement(double value) const {
  return FloatToStr(value == 0 ? 0 : value) + (units_ == muCentimeters ? " cm" : "''");  // never "-0"
}

// Adds two thirds of a step, then cuts down to a whole step. In eighths 0.7 becomes 0.7833, or 783
// thousandths; less 783 % 125 = 33 that leaves 750, shown as 0.75''. Negative values mirror this.
// More than 1000 steps would make the divisor 0, hence the lower limit of 1.
std::string TwwCustomRichEdit::FormatMeasurementRounded(int steps, double value) const {
  if (steps <= 0) steps = units_ == muCentimeters ? 20 : 8;
  const int thousandths = Truncated((value + std::copysign(1 / (1.5 * steps), value)) * 1000);
  return FormatMeasurement((thousandths - thousandths % std::max(1000 / steps, 1)) / 1000.0);
}

// The inch mark looks like a quotation mark, so people type one.
std::optional<double> TwwCustomRichEdit::MeasurementNumber(std::string_view text) {
  const std::string_view number = Trim(TrimRightChars(text, " '\"cmCM"));
  const std::optional<double> value = number.empty() ? std::nullopt : TryStrToFloat(number);
  return value && std::isfinite(*value) ? value : std::nullopt;
}

int TwwCustomRichEdit::MeasurementToTwips(std::string_view text) const {
  const std::optional<double> value = MeasurementNumber(text);
  if (!value) throw EConvertError(Format("'%s' is not a valid floating point value", text));
  return UnitsToTwips(*value);
}

// Cuts instead of rounding: 2 cm are 2 * 1440 / 2.54 = 1133.86, so 1133 twips. TwipsToMeasurement
// rounds to hundredths and gets 2 back.
int TwwCustomRichEdit::UnitsToTwips(double value) const { return Truncated(value * TwipsPerInch / UnitsPerInch()); }

double TwwCustomRichEdit::TwipsToMeasurement(int twips) const {
  return std::nearbyint(100.0 * twips * UnitsPerInch() / TwipsPerInch) / 100;
}

// --- Clipboard ---------------------------------------------------------------------------------------------

// Beside a copied picture stands at most its address. Copied cells of a sheet come with both kinds of picture.
bool TwwCustomRichEdit::CanPaste() const {
  return inherited::CanPaste() && (!ClipboardHas("Bitmap") || ClipboardHas("Metafile"));
}

// --- The popup menu ----------------------------------------------------------------------------------------

namespace {

using TLabels = TwwRichEditPopupMenuLabels;

// The items stand in the order of their options, and have them as their Tag.
constexpr std::string TLabels::*PopupCaptions[] = {
    &TLabels::EditCaption,        &TLabels::CutCaption,         &TLabels::CopyCaption,      &TLabels::PasteCaption,
    &TLabels::BoldCaption,        &TLabels::ItalicCaption,      &TLabels::UnderlineCaption, &TLabels::FontCaption,
    &TLabels::BulletStyleCaption, &TLabels::ParagraphCaption,   &TLabels::TabsCaption,      &TLabels::FindCaption,
    &TLabels::ReplaceCaption,     &TLabels::InsertObjectCaption};
constexpr TwwRichEditPopupOptions GroupStarts{rpoPopupCut, rpoPopupBold, rpoPopupFont, rpoPopupFind,
                                              rpoPopupInsertObject};
// Cut and Paste stay visible to a reader, but PopupMenuPopup disables them.
constexpr TwwRichEditPopupOptions ForReaders{rpoPopupEdit, rpoPopupCut, rpoPopupCopy, rpoPopupPaste, rpoPopupFind};

}  // namespace

void TwwCustomRichEdit::CreatePopupItems() {
  popup_ = new TPopupMenu(this);
  popup_->OnPopup = {this, &TwwCustomRichEdit::PopupMenuPopup};
  for (int i = rpoPopupEdit; i <= rpoPopupInsertObject; ++i) {
    const auto command = static_cast<TwwRichEditPopupOption>(i);
    if (GroupStarts.Has(command)) popup_->Items().Add("-");
    TMenuItem* item = popup_->Items().Add(GlobalIntl().RichEdit().PopupMenuLabels().*PopupCaptions[i]);
    // Shifted by one because a Tag of 0 marks an item without an option, such as a line, which
    // PopupMenuPopup skips.
    item->SetTag(i + 1);
    item->OnClick = [this, command, item](TObject*) { RunPopupCommand(command, item->Checked()); };
  }
  if (!PopupMenu()) SetPopupMenu(popup_);
}

void TwwCustomRichEdit::PopupMenuPopup(TObject*) {
  const bool read_only = GetReadOnly() || ReadOnly();  // the window is while its field is not loaded
  TwwRichEditPopupOptions shown = read_only ? popup_options_ * ForReaders : popup_options_;
  if (ole_options_.Has(reoDisableOLE)) shown -= {rpoPopupInsertObject};

  TwwRichEditPopupOptions disabled, checked;
  if (!HasSelection()) disabled += {rpoPopupCut, rpoPopupCopy};
  if (read_only || IsEditBlocked())
    disabled += shown - TwwRichEditPopupOptions{rpoPopupEdit, rpoPopupCopy, rpoPopupFind};
  if (!CanPaste()) disabled += {rpoPopupPaste};
  if (!HasObjectServer()) disabled += {rpoPopupInsertObject};
  const TFontStyles style = SelAttributes().Style();
  if (style.Has(fsBold)) checked += {rpoPopupBold};
  if (style.Has(fsItalic)) checked += {rpoPopupItalic};
  if (style.Has(fsUnderline)) checked += {rpoPopupUnderline};
  TFormatParts uniform;
  // Without fpNumbering in uniform the paragraphs are mixed and the item stays unchecked, so a
  // click gives them all bullets.
  if (SelParagraph(&uniform).Numbering != nuNone && uniform.Has(fpNumbering)) checked += {rpoPopupBullet};

  // A line shows between two groups that do.
  const TLabels& labels = GlobalIntl().RichEdit().PopupMenuLabels();
  // The last line whose fate is still open. It is hidden when met and shown with the next visible
  // item if another visible one stands above. When a whole group is hidden, the next line takes
  // over and the earlier one stays hidden.
  TMenuItem* line = nullptr;
  bool any = false;
  for (int i = 0; i < popup_->Items().Count(); ++i) {
    TMenuItem& item = *popup_->Items()[i];
    if (item.Caption() == "-") (line = &item)->SetVisible(false);
    if (!item.Tag()) continue;
    const auto command = static_cast<TwwRichEditPopupOption>(item.Tag() - 1);
    item.SetCaption(command == rpoPopupEdit && (read_only || IsEditBlocked()) ? labels.ViewCaption
                                                                              : labels.*PopupCaptions[command]);
    item.SetVisible(shown.Has(command));
    item.SetEnabled(!disabled.Has(command));
    item.SetChecked(checked.Has(command));
    if (!item.Visible()) continue;
    if (line) std::exchange(line, nullptr)->SetVisible(any);
    any = true;
  }
  GetPopupMenu();
}

void TwwCustomRichEdit::RunPopupCommand(TwwRichEditPopupOption command, bool checked) {
  TBusy busy(this);
  // SetSelFontStyle does not call StartEdit itself, unlike SetParagraphFormat and
  // ExecuteFontDialog, so the toggles have to do it first.
  const auto toggle = [&](TFontStyle style) {
    GoBehindPicture();
    StartEdit();
    SetSelFontStyle(style, !checked);
  };
  switch (command) {
    case rpoPopupEdit: ExecuteEditor(); break;
    case rpoPopupCut: CutToClipboard(); break;
    case rpoPopupCopy: CopyToClipboard(); break;
    case rpoPopupPaste: PasteFromClipboard(); break;
    case rpoPopupBold: toggle(fsBold); break;
    case rpoPopupItalic: toggle(fsItalic); break;
    case rpoPopupUnderline: toggle(fsUnderline); break;
    case rpoPopupFont: ExecuteFontDialog(); break;
    case rpoPopupBullet: SetSelBullet(!checked); break;
    case rpoPopupParagraph: ExecuteParagraphDialog(); break;
    case rpoPopupTabs: ExecuteTabDialog(); break;
    case rpoPopupFind: ExecuteFindDialog(); break;
    case rpoPopupReplace: ExecuteReplaceDialog(); break;
    case rpoPopupInsertObject: InsertObject(); break;
    case rpoPopupMSWordSpellCheck: break;
  }
}

// Run by the constructor, so that HasFindText, FindDialog and ExecuteFontDialog can use search_
// and font_dialog_ without a check. The font dialog gets this control as its owner; search_ is
// held by its own pointer.
void TwwCustomRichEdit::CreateDialogs() {
  font_dialog_ = new TFontDialog(this);
  search_ = std::make_unique<TRichSearch>(*this);
  CreatePopupItems();
}
