/*
 * Builds, fills, lays out and closes a window in which a copy of a rich edit is worked on. Attach
 * ties the copy to its source and lays the window out once; FormShow then applies options, texts
 * and hints, and a resize or a change of bars leads back to Arrange. The options live in the copy
 * itself, so FormShow must store the reduced set there before HideExcluded and the later steps
 * read it. On closing, FormCloseQuery decides whether the text goes to the source, and GiveBack
 * returns what was taken from outside: the application's hint handler and the user's buttons.
 */
#include "controls/richedit/editor_form.h"

#include "platform/core/published.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"

// The names listed here are those of members of the class. Ruler is not among them because
// FormCreate makes it, nor are ShowAppHint and ColorItemClick, which are attached in code.
PUBLISHED(TwwRichEditForm) {
  COMPONENTS(MenuBar, Toolbar, FormatBar, StatusBar, ToolBarBevel, FormatBarBevel, RulerBevel, Bevel1, ToolbarBevel1,
             Bevel2, UserButtonBevel, Bevel4, NewButton, LoadButton1, SaveAsButton, PrintButton, FindButton,
             SpellButton, CutButton, CopyButton, PasteButton, UndoButton, RedoButton, BoldButton, ItalicButton,
             UnderlineButton, ColorButton, LeftButton, CenterButton, RightButton, JustifyButton, BulletButton,
             HighlightButton, FontNameCombo, FontSizeCombo, MainMenu1, File1, Load1, SaveAs1, SaveExit1, FileSep1,
             Print1, PageSetup1, FileSep2, Exit1, Edit1, Undo1, Redo1, Cut1, Copy1, Paste1, Clear1, SelectAll1, Find1,
             FindNext1, Replace1, View1, Toolbar1, FormatBar1, StatusBar1, Ruler1, Options1, Insert1, InsertObject1,
             Format1, Font1, BulletStyle1, Paragraph1, Tabs1, Help1, Tools1, Spelling1, Automatic1, PopupMenu1,
             ImageList1, OpenDialog1, SaveDialog1);
  HANDLERS(AlignClick, BoldButtonMouseDown, BoldClick, BulletClick, BulletStyleClick, ClearClick, ColorClick,
           ComboKeyDown, CopyClick, CutClick, ExitClick, FindClick, FindNextClick, FontClick, FontNameComboCloseUp,
           FontNameComboDropDown, FontSizeComboCloseUp, FormClose, FormCloseQuery, FormCreate, FormDestroy,
           FormKeyPress, FormKeyUp, FormResize, FormShow, HighlightClick, InsertObjectClick, ItalicClick, LoadClick,
           NewClick, PageSetupClick, ParagraphClick, PasteClick, PrintClick, RedoClick, ReplaceClick,
           RichEdit1SelectionChange, SaveAsClick, SaveExitClick, SelectAllClick, SpellingClick, TabsClick,
           UnderlineClick, UndoClick, ViewClick);
}

namespace {

constexpr int LineHeight = 2;  // of the bevel above a bar
// Taken off the width of panel 0, which leaves room at the right for the Caps Lock and Num Lock
// panels.
constexpr int LockPanelsWidth = 82;
// The swatch edges count from the left of the menu row, so the swatch is 40 wide. Measuring and
// drawing share these values and must go on agreeing.
constexpr int SwatchLeft = 3, SwatchRight = 43, ColorRow = 18;

using TControls = std::initializer_list<TControl*>;
using TItems = std::initializer_list<TMenuItem*>;

int RightOf(const TControl* control) { return control->Left() + control->Width(); }

// The text starts 3 after the swatch and gets 3 more behind it, hence the 6: a caption 60 wide
// gives 43 + 6 + 60 = 109, with the text from 46 to 106. The font must be chosen first, since
// TextWidth measures with it, and it must be the one DrawColorItem uses.
void MeasureColorItem(TObject* item, TCanvas& canvas, int& width, int& height) {
  canvas.Font.AssignNamed("text");
  width = SwatchRight + 6 + canvas.TextWidth(static_cast<TMenuItem*>(item)->Caption());
  height = ColorRow;
}

// The item's Tag holds its colour as a number. In a row 18 high the swatch runs from 2 to 16, and
// its frame keeps it visible when its colour equals the background.
void DrawColorItem(TObject* sender, TCanvas& canvas, const TRect& rect, bool selected) {
  const auto& item = static_cast<TMenuItem&>(*sender);
  if (selected) canvas.FillRect(rect, clHighlight);
  const TRect swatch{rect.Left + SwatchLeft, rect.Top + 2, rect.Left + SwatchRight, rect.Bottom - 2};
  canvas.FillRect(swatch, static_cast<TColor>(item.Tag()));
  canvas.FrameRect(swatch, clMenuText);
  canvas.Font.AssignNamed("text");
  canvas.Font.SetColor(selected ? clHighlightText : clMenuText);
  DrawText(canvas, item.Caption(), {swatch.Right + 3, rect.Top, rect.Right, rect.Bottom}, {tfSingleLine, tfVCenter});
}

}  // namespace

// --- Opening -----------------------------------------------------------------------------------------------

void TwwRichEditForm::FormCreate(TObject*) {
  // The ruler must exist before Attach, which hands it the edit and reads its scale.
  Ruler = new TwwRulerPanel(this);
  Ruler->SetName("Ruler");
  Ruler->SetParent(this);

  // The menu items get their pictures from the matching buttons, so a new glyph on a button shows
  // in the menu too. The menu displays them only if FormShow gives it ImageList1.
  const std::pair<TMenuItem*, TSpeedButton*> pictures[] = {
      {Load1, LoadButton1}, {SaveAs1, SaveAsButton},  {Print1, PrintButton},       {Undo1, UndoButton},
      {Redo1, RedoButton},  {Cut1, CutButton},        {Copy1, CopyButton},         {Paste1, PasteButton},
      {Find1, FindButton},  {Spelling1, SpellButton}, {BulletStyle1, BulletButton}};
  const int side = ImageList1->Width();
  // A glyph holds its images side by side in pairs, and the first of the button's pair is taken.
  // With images 16 wide, pair 0 starts at 0 and pair 1 at 32. Add returns the index the item
  // needs.
  for (const auto& [item, button] : pictures)
    item->SetImageIndex(
        ImageList1->Add(button->Glyph().Part(TRect::Of(2 * side * button->GlyphPair(), 0, side, side))));
}

// Must run before the form shows, because FormShow and Options use RichEdit1 without a test. The
// ruler needs the same edit, so both are set in one step, ahead of Arrange, which uses both.
void TwwRichEditForm::Attach(TwwCustomRichEdit& source, TwwCustomRichEdit& edit) {
  SourceEdit = &source;
  Ruler->RichEdit = RichEdit1 = &edit;
  edit.SetTextMargin(Ruler->ScaleRect().Left - edit.ClientArea().Left);  // the text begins where the scale does
  Arrange();  // first, or the text would scroll to show its caret in a window that is too small
  CopyRichEditContents(source, edit);
  // Only the start of the source's selection is taken over: the caret stands there and nothing is
  // selected.
  edit.SetSelection(source.SelStart(), 0);
  // Hooked up after the copying, so that filling the edit does not call the handler. Both events
  // lead to UpdateToolState.
  edit.OnSelectionChange = edit.OnChange = {this, &TwwRichEditForm::RichEdit1SelectionChange};
  SetActiveControl(&edit);
}

// The order matters. Options are stored before they are read, hidden buttons are known before the
// rest close up, and user buttons come in after Undo has its final place but before RaiseButtons
// walks the bar.
void TwwRichEditForm::FormShow(TObject*) {
  SetupColorMenu();
  FillFontNames();
  // What Attach copied in is no change by the user. Without this, closing an untouched window
  // could ask whether to keep the changes.
  RichEdit1->SetModified(false);

  TwwRichEditOptions options = Options() - TwwRichEditOptions{reoShowSpellCheck};
  // A read-only text loses the commands and bars that serve editing, whatever the caller asked
  // for. Printing stays as the options have it.
  if (RichEdit1->GetReadOnly())
    options -= {reoShowLoad,      reoShowSaveAs, reoShowSaveExit,      reoShowFormatBar,   reoShowToolBar,
                reoShowStatusBar, reoShowRuler,  reoShowJustifyButton, reoShowInsertObject};
  RichEdit1->SetEditorOptions(options);
  HideExcluded();
  ArrangeButtons();
  // ShowBars takes the state of the status bar and the ruler from these two check marks, so they
  // are set before it is called.
  StatusBar1->SetChecked(options.Has(reoShowStatusBar));
  Ruler1->SetChecked(options.Has(reoShowRuler));
  ShowBars(options.Has(reoShowToolBar), options.Has(reoShowFormatBar));
  BorrowUserButtons();
  if (!options.Has(reoFlatButtons)) RaiseButtons();
  if (options.Has(reoShowMainMenuIcons)) MainMenu1->SetImages(ImageList1);

  ApplyTexts();
  ApplyHints();
  UpdateLockPanels();
  UpdateToolState();
  // Called when the window is fully set up, so that a handler finds the final state and its
  // changes are not overwritten by the steps above.
  RichEdit1->DoInitDialog(this);
  // RaiseButtons has changed bar heights since the last layout, and the handler may have changed
  // more. The scroll to the caret comes last, as it depends on the final size of the edit.
  FormResize(this);
  RichEdit1->ScrollToCaret();
}

void TwwRichEditForm::SetupColorMenu() {
  // The automatic entry stands for the colour of the control's own font, which is known only now.
  // It goes into Tag, where DrawColorItem looks for it.
  Automatic1->SetTag(static_cast<int>(RichEdit1->Font().Color()));
  for (TMenuItem* item : PopupMenu1->Items().ShownItems()) {
    item->OnMeasureItem = MeasureColorItem;
    item->OnDrawItem = DrawColorItem;
    item->OnClick = {this, &TwwRichEditForm::ColorItemClick};
  }
}

// The control's own font may be one that another stands in for. Fonts of fixed sizes exist only on the screen.
void TwwRichEditForm::FillFontNames() {
  // Groups the many additions into one update of the list, which ends when this object goes out of
  // scope.
  TStringsUpdate update(FontNameCombo->Items());
  for (const std::string& name : FontNames()) FontNameCombo->Items().Add(name);
  if (!RichEdit1->UsePrinterWidth())
    for (const std::string& name : FontNames(false)) FontNameCombo->Items().Add(name);
  const std::string own = RichEdit1->Font().Name();
  if (FontNameCombo->Items().IndexOf(own) < 0) FontNameCombo->Items().Add(own);
}

// Works from the options FormShow has just stored in RichEdit1, and must run before
// ArrangeButtons, which asks what is visible.
void TwwRichEditForm::HideExcluded() {
  const TwwRichEditOptions options = Options();
  const auto show = [](bool shown, TItems items, TControls buttons = {}) {
    // This can hide but not bring back: an item that was already invisible stays so even if its
    // option is set.
    for (TMenuItem* item : items) item->SetVisible(shown && item->Visible());
    for (TControl* button : buttons) button->SetVisible(shown && button->Visible());
  };
  show(options.Has(reoShowLoad), {Load1}, {LoadButton1});
  show(options.Has(reoShowSaveAs), {SaveAs1}, {SaveAsButton});
  show(options.Has(reoShowSaveExit), {SaveExit1});
  // A separator stays only if something in its group does. It reads the items' visibility rather
  // than the options, so it must follow the lines that set them.
  show(Load1->Visible() || SaveAs1->Visible() || SaveExit1->Visible(), {FileSep1});
  show(options.Has(reoShowPrint), {Print1}, {PrintButton});
  show(options.Has(reoShowPageSetup), {PageSetup1});
  show(Print1->Visible() || PageSetup1->Visible(), {FileSep2});
  show(options.Has(reoShowSpellCheck), {Tools1, Spelling1}, {SpellButton});
  show(options.Has(reoShowJustifyButton), {}, {JustifyButton});
  // Needs both the option and an edit that has not switched OLE off. The enabling below is
  // separate: without an object server the item is shown but cannot be chosen.
  show(options.Has(reoShowInsertObject) && !RichEdit1->OleOptions().Has(reoDisableOLE), {Insert1, InsertObject1});
  show(!RichEdit1->GetReadOnly(), {Format1, View1}, {NewButton});
  InsertObject1->SetEnabled(RichEdit1->HasObjectServer());
}

// What is hidden leaves no gap.
void TwwRichEditForm::ArrangeButtons() {
  // Walks a row from left to right, with left as the place where the next control may begin. A
  // hidden control is moved as well but does not advance left, so the next one takes its place.
  const auto arrange = [](int left, TControls row) {
    for (TControl* control : row) {
      const bool line = dynamic_cast<TBevel*>(control);
      // A line gets 3 before it and the next control starts 5 after the line's left edge. With
      // left at 100 a visible bevel goes to 103 and the next button to 108; with the bevel hidden
      // the button goes to 100.
      control->SetLeft(line ? left + 3 : left);
      if (control->Visible()) left = line ? control->Left() + 5 : RightOf(control);
    }
  };
  arrange(RightOf(NewButton), {PrintButton, Bevel1, FindButton, SpellButton, ToolbarBevel1, CutButton, CopyButton,
                               PasteButton, Bevel2, UndoButton, RedoButton, UserButtonBevel});
  arrange(RightOf(RightButton), {JustifyButton, Bevel4, BulletButton});
  HighlightButton->SetLeft(BulletButton->Left() + 24);
}

// Moves up to two buttons of the source's owner into the tool bar for as long as the window is
// open. GiveBack puts them back.
void TwwRichEditForm::BorrowUserButtons() {
  if (!SourceEdit) return;
  // Starts 32 to the right of Undo. If Undo ends at 300, the first button stands at 332, and if
  // that is 25 wide the second stands at 357.
  int left = RightOf(UndoButton) + 32;
  for (TSpeedButton* button : {SourceEdit->UserSpeedButton1(), SourceEdit->UserSpeedButton2()}) {
    // A button already in the tool bar is passed over. Otherwise a second call would note Toolbar
    // as its parent, and GiveBack would return it to the wrong place.
    if (!button || button->Parent() == Toolbar) continue;
    // The parent has to be noted before SetParent replaces it.
    borrowed_.push_back({button, button->Parent()});
    button->SetParent(Toolbar);
    button->SetBounds(left, UndoButton->Top(), button->Width(), UndoButton->Height());
    button->SetFlat(Options().Has(reoFlatButtons));
    button->SetVisible(true);
    UserButtonBevel->SetVisible(true);
    left = RightOf(button);
  }
}

// Each bar grows by its second number and its buttons move down by half of that, which keeps them
// centred: in the tool bar 4 and 2, in the format bar 2 and 1. User buttons are included, as they
// are children of Toolbar by now.
void TwwRichEditForm::RaiseButtons() {
  for (const auto& [bar, more] : {std::pair(Toolbar, 4), {FormatBar, 2}}) {
    bar->SetHeight(bar->Height() + more);
    for (TControl* control : bar->Controls()) {
      if (dynamic_cast<TBevel*>(control)) control->SetVisible(false);
      auto* button = dynamic_cast<TSpeedButton*>(control);
      if (!button) continue;
      button->SetTop(button->Top() + more / 2);
      button->SetMargin(button->Margin() - 1);
      button->SetFlat(false);
    }
  }
}

// --- Texts -------------------------------------------------------------------------------------------------

void TwwRichEditForm::ApplyTexts() {
  const TwwRichEditMenuLabels& labels = GlobalIntl().RichEdit().MenuLabels();
  // The pairs hold references to the global labels, so nothing is copied. An empty label leaves
  // the item's present caption alone.
  const std::pair<TMenuItem*, const std::string&> captions[] = {{File1, labels.FileCaption},
                                                                {Load1, labels.LoadCaption},
                                                                {SaveAs1, labels.SaveAsCaption},
                                                                {SaveExit1, labels.SaveExitCaption},
                                                                {Print1, labels.PrintCaption},
                                                                {PageSetup1, labels.PageSetupCaption},
                                                                {Exit1, labels.ExitCaption},
                                                                {Edit1, labels.EditCaption},
                                                                {Undo1, labels.UndoCaption},
                                                                {Redo1, labels.RedoCaption},
                                                                {Cut1, labels.CutCaption},
                                                                {Copy1, labels.CopyCaption},
                                                                {Paste1, labels.PasteCaption},
                                                                {Clear1, labels.ClearCaption},
                                                                {SelectAll1, labels.SelectallCaption},
                                                                {Find1, labels.FindCaption},
                                                                {FindNext1, labels.FindNextCaption},
                                                                {Replace1, labels.ReplaceCaption},
                                                                {View1, labels.ViewCaption},
                                                                {Toolbar1, labels.ToolbarCaption},
                                                                {FormatBar1, labels.FormatBarCaption},
                                                                {StatusBar1, labels.ViewStatusBarCaption},
                                                                {Ruler1, labels.RulerCaption},
                                                                {Options1, labels.OptionsCaption},
                                                                {Insert1, labels.InsertCaption},
                                                                {InsertObject1, labels.InsertObjectCaption},
                                                                {Format1, labels.FormatCaption},
                                                                {Font1, labels.FontCaption},
                                                                {BulletStyle1, labels.BulletStyleCaption},
                                                                {Paragraph1, labels.ParagraphCaption},
                                                                {Tabs1, labels.TabsCaption},
                                                                {Help1, labels.HelpCaption},
                                                                {Tools1, labels.ToolCaption},
                                                                {Spelling1, labels.SpellCheckCaption}};
  for (const auto& [item, caption] : captions)
    if (!caption.empty()) item->SetCaption(caption);
}

void TwwRichEditForm::ApplyHints() {
  const bool hints = Options().Has(reoShowHints);
  // Saved only the first time, or a second call would store this form's own handler as the one to
  // restore. The optional tells "not saved yet" from "saved, and there was none".
  if (!saved_on_hint_) saved_on_hint_ = Application().OnHint;
  // OnHint belongs to the whole application. With hints off it is emptied, so the early return
  // below still leaves something for GiveBack to restore.
  Application().OnHint = hints ? TNotifyEvent(this, &TwwRichEditForm::ShowAppHint) : TNotifyEvent();
  SetShowHint(hints);
  if (!hints) return;

  const TwwDBRichEditIntl& texts = GlobalIntl().RichEdit();
  // A redo hint that has not been set falls back to this text. It is a local copy that the table
  // below refers to, and it lives until the function ends.
  const std::string redo = texts.RedoButtonHint.empty() ? "Redo | Reverses the last undo action" : texts.RedoButtonHint;
  // One text serves both the button and the menu item of a command. Either may be null: the combo
  // boxes have no item, and commands found only in the menu have no button.
  const struct {
    const std::string& Hint;
    TControl* Button;
    TMenuItem* Item = nullptr;
  } all[] = {{texts.NewButtonHint, NewButton},
             {texts.LoadButtonHint, LoadButton1, Load1},
             {texts.SaveAsButtonHint, SaveAsButton, SaveAs1},
             {texts.PrintButtonHint, PrintButton, Print1},
             {texts.FindButtonHint, FindButton, Find1},
             {texts.SpellCheckHint, SpellButton, Spelling1},
             {texts.CutButtonHint, CutButton, Cut1},
             {texts.CopyButtonHint, CopyButton, Copy1},
             {texts.PasteButtonHint, PasteButton, Paste1},
             {texts.UndoButtonHint, UndoButton, Undo1},
             {redo, RedoButton, Redo1},
             {texts.FontNameComboHint, FontNameCombo},
             {texts.FontSizeComboHint, FontSizeCombo},
             {texts.BoldButtonHint, BoldButton},
             {texts.ItalicButtonHint, ItalicButton},
             {texts.UnderlineButtonHint, UnderlineButton},
             {texts.ColorButtonHint, ColorButton},
             {texts.LeftButtonHint, LeftButton},
             {texts.CenterButtonHint, CenterButton},
             {texts.RightButtonHint, RightButton},
             {texts.JustifyButtonHint, JustifyButton},
             {texts.BulletButtonHint, BulletButton, BulletStyle1},
             {texts.HighlightButtonHint, HighlightButton},
             {texts.SaveExitHint, nullptr, SaveExit1},
             {texts.PageSetupHint, nullptr, PageSetup1},
             {texts.ExitHint, nullptr, Exit1},
             {texts.ClearHint, nullptr, Clear1},
             {texts.SelectAllHint, nullptr, SelectAll1},
             {texts.FindNextHint, nullptr, FindNext1},
             {texts.ReplaceHint, nullptr, Replace1},
             {texts.InsertObjectHint, nullptr, InsertObject1},
             {texts.ToolbarHint, nullptr, Toolbar1},
             {texts.FormatBarHint, nullptr, FormatBar1},
             {texts.ViewStatusBarHint, nullptr, StatusBar1},
             {texts.OptionsHint, nullptr, Options1},
             {texts.FontHint, nullptr, Font1},
             {texts.ParagraphHint, nullptr, Paragraph1},
             {texts.TabsHint, nullptr, Tabs1}};
  for (const auto& [hint, button, item] : all) {
    if (button) button->SetHint(hint);
    if (item) item->SetHint(hint);
  }
}

void TwwRichEditForm::ShowAppHint(TObject*) { StatusBar->SetPanelText(0, Application().Hint()); }

// Panel 0 belongs to the hints, panels 1 and 2 to the lock keys. A lock that is off empties its
// panel.
void TwwRichEditForm::UpdateLockPanels() {
  StatusBar->SetPanelText(1, CapsLockOn() ? GlobalIntl().RichEdit().CAPLockCaption : "");
  StatusBar->SetPanelText(2, NumLockOn() ? GlobalIntl().RichEdit().NUMLockCaption : "");
}

// --- Arranging ---------------------------------------------------------------------------------------------

void TwwRichEditForm::ShowBars(bool toolbar, bool format_bar) {
  Toolbar1->SetChecked(toolbar);
  FormatBar1->SetChecked(format_bar);
  for (TControl* part : TControls{ToolBarBevel, Toolbar}) part->SetVisible(toolbar);
  for (TControl* part : TControls{FormatBarBevel, FormatBar}) part->SetVisible(format_bar);
  // The ruler and the status bar are not parameters: they follow their menu items, which the
  // caller must have set before.
  for (TControl* part : TControls{RulerBevel, Ruler}) part->SetVisible(Ruler1->Checked());
  StatusBar->SetVisible(StatusBar1->Checked());
  FormResize(this);
}

// A resize may arrive before Attach has supplied the edit, and there is nothing to lay out then.
// An error ends in a message here, whereas Attach calls Arrange directly and lets it through.
void TwwRichEditForm::FormResize(TObject*) {
  if (!RichEdit1) return;
  try {
    Arrange();
  } catch (const Exception&) {
    ShowMessage("Error in resize");
  }
}

void TwwRichEditForm::Arrange() {
  const int width = ClientWidth();
  int top = 0;
  // Stacks the visible bars in the order of this list. Bars of 20, 2 and 28 put the next one at
  // 50; a hidden bar takes no room.
  for (TControl* bar : TControls{MenuBar, ToolBarBevel, Toolbar, FormatBarBevel, FormatBar, RulerBevel, Ruler}) {
    if (!bar->Visible()) continue;
    bar->SetBounds(0, top, width, dynamic_cast<TBevel*>(bar) ? LineHeight : bar->Height());
    top += bar->Height();
  }
  if (RichEdit1->UsePrinterWidth()) Ruler->FitToPrinterPage(*RichEdit1);
  // The edit fills what is left between the bars and the status bar. In a client area 400 high,
  // with bars down to 50 and a status bar of 19, bottom is 381 and the edit is 331 high.
  const int bottom = ClientHeight() - (StatusBar->Visible() ? StatusBar->Height() : 0);
  RichEdit1->SetBounds(0, top, width, bottom - top);
  RichEdit1->UpdateFormattingRect();
  StatusBar->SetBounds(0, bottom, width, StatusBar->Height());
  // Panel 0 takes the rest: at a width of 600 it gets 518.
  StatusBar->SetPanelWidth(0, width - LockPanelsWidth);
}

// --- Closing -----------------------------------------------------------------------------------------------

void TwwRichEditForm::FormCloseQuery(TObject*, bool& can_close) {
  // Yes means hand the text over, No means drop it. An OK result or reoNoConfirmation gives Yes
  // without a question, so with that option even Exit hands over the text.
  int answer = ModalResult() == mrOk || Options().Has(reoNoConfirmation) ? mrYes : mrNo;
  const bool same = SourceEdit && SourceEdit->RichText() == RichEdit1->RichText();  // all has been undone
  // The question comes only if something would be lost. An untouched, restored or read-only text
  // keeps the answer No and closes at once.
  if (answer == mrNo && RichEdit1->Modified() && !same && !RichEdit1->GetReadOnly())
    answer = MessageDlg(GlobalIntl().UserMessages().RichEditExitWarning, mtConfirmation, {mrYes, mrNo, mrCancel}, mrNo);
  // Cancel matches neither case and keeps the window open, as does a Yes whose hand-over failed.
  can_close = answer == mrNo || (answer == mrYes && HandOverText());
  // The result follows the answer, not the button that closed the window: after Exit and then Yes
  // the caller gets mrOk.
  if (can_close) SetModalResult(answer == mrYes ? mrOk : mrCancel);
  // Closing asks from now on. Without a question the next Exit would fail in the same way, for ever.
  if (!can_close) RichEdit1->SetEditorOptions(Options() - TwwRichEditOptions{reoNoConfirmation});
}

// The text goes while the window is still there: a locked record or a text that is too long must not cost what was
// written.
bool TwwRichEditForm::HandOverText() {
  // With nothing to hand over, or nobody to take it, the closing may go on, hence true.
  if (!RichEdit1->Modified() || RichEdit1->GetReadOnly() || !SourceEdit) return true;
  try {
    SourceEdit->TakeEditedText(*RichEdit1);
    return true;
  } catch (const std::exception& error) {
    // The error is shown here and goes no further; false is what makes FormCloseQuery keep the
    // window open.
    Application().HandleException(error);
    return false;
  }
}

// Runs on closing and again on destruction. Each exchange empties the member as it reads it, so
// the second run restores nothing twice, in particular not a hint handler that has been replaced
// since.
void TwwRichEditForm::GiveBack() {
  if (RichEdit1) RichEdit1->FindDialog().CloseDialog(), RichEdit1->ReplaceDialog().CloseDialog();
  if (saved_on_hint_) Application().OnHint = *std::exchange(saved_on_hint_, {});
  for (const TBorrowed& one : std::exchange(borrowed_, {})) {
    // The button may have gone while the window was open, so the reference is tested before use.
    if (!one.Button) continue;
    one.Button->SetVisible(false);
    one.Button->SetParent(one.Parent.Get());
  }
}
