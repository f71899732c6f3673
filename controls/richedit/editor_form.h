/*
 * Declares the form class whose methods are split between opening, layout and closing on one side
 * and the editing commands on the other. The visible parts are public pointers, while the handlers
 * and the state to be given back are private. Most commands are one-line calls to RichEdit1,
 * followed by UpdateToolState where buttons have to catch up. Attach must come before showing,
 * since nearly everything relies on RichEdit1.
 */
#pragma once

#include "controls/edit/combo_box.h"
#include "controls/richedit/ruler.h"
#include "platform/widgets/bars.h"

// The full-window editor: menus, tool bar, format bar, ruler and status bar around a copy of a rich edit. Only
// TwwCustomRichEdit::ExecuteEditor opens it; the events of that control may change it (OnCreateDialog, OnInitDialog).
class TwwRichEditForm : public TForm {
  CLASS_OF(TwwRichEditForm, TForm)
 public:
  using TForm::TForm;

  void Attach(TwwCustomRichEdit& source, TwwCustomRichEdit& edit);  // before it shows
  // Also lays the window out again. The ruler and status bar follow the check marks of Ruler1 and
  // StatusBar1.
  void ShowBars(bool toolbar, bool format_bar);
  void UpdateToolState();

  // The control the text came from and goes back to. It may be null, so closing and borrowing test
  // it first.
  TRef<TwwCustomRichEdit> SourceEdit;
  // The copy being edited. Null until Attach; FormResize and GiveBack allow for that, Options and
  // the commands do not.
  TwwCustomRichEdit* RichEdit1 = nullptr;
  // Made in FormCreate, unlike the parts below, which are listed under COMPONENTS and must already
  // be there when FormCreate runs.
  TwwRulerPanel* Ruler = nullptr;

  TMainMenuBar* MenuBar = nullptr;
  TPanel *Toolbar = nullptr, *FormatBar = nullptr;
  TStatusBar* StatusBar = nullptr;
  TBevel *ToolBarBevel = nullptr, *FormatBarBevel = nullptr, *RulerBevel = nullptr, *Bevel1 = nullptr,
         *ToolbarBevel1 = nullptr, *Bevel2 = nullptr, *UserButtonBevel = nullptr, *Bevel4 = nullptr;
  TSpeedButton *NewButton = nullptr, *LoadButton1 = nullptr, *SaveAsButton = nullptr, *PrintButton = nullptr,
               *FindButton = nullptr, *SpellButton = nullptr, *CutButton = nullptr, *CopyButton = nullptr,
               *PasteButton = nullptr, *UndoButton = nullptr, *RedoButton = nullptr;
  TSpeedButton *BoldButton = nullptr, *ItalicButton = nullptr, *UnderlineButton = nullptr, *ColorButton = nullptr,
               *LeftButton = nullptr, *CenterButton = nullptr, *RightButton = nullptr, *JustifyButton = nullptr,
               *BulletButton = nullptr, *HighlightButton = nullptr;
  TwwDBComboBox *FontNameCombo = nullptr, *FontSizeCombo = nullptr;
  TMainMenu* MainMenu1 = nullptr;
  TMenuItem *File1 = nullptr, *Load1 = nullptr, *SaveAs1 = nullptr, *SaveExit1 = nullptr, *FileSep1 = nullptr,
            *Print1 = nullptr, *PageSetup1 = nullptr, *FileSep2 = nullptr, *Exit1 = nullptr;
  TMenuItem *Edit1 = nullptr, *Undo1 = nullptr, *Redo1 = nullptr, *Cut1 = nullptr, *Copy1 = nullptr, *Paste1 = nullptr,
            *Clear1 = nullptr, *SelectAll1 = nullptr, *Find1 = nullptr, *FindNext1 = nullptr, *Replace1 = nullptr;
  // Toolbar1, FormatBar1, StatusBar1 and Ruler1 are the menu items; the bars themselves have the
  // same names without the 1.
  TMenuItem *View1 = nullptr, *Toolbar1 = nullptr, *FormatBar1 = nullptr, *StatusBar1 = nullptr, *Ruler1 = nullptr,
            *Options1 = nullptr, *Insert1 = nullptr, *InsertObject1 = nullptr;
  TMenuItem *Format1 = nullptr, *Font1 = nullptr, *BulletStyle1 = nullptr, *Paragraph1 = nullptr, *Tabs1 = nullptr,
            *Help1 = nullptr, *Tools1 = nullptr, *Spelling1 = nullptr, *Automatic1 = nullptr;
  TPopupMenu* PopupMenu1 = nullptr;
  TImageList* ImageList1 = nullptr;
  TOpenDialog* OpenDialog1 = nullptr;
  TSaveDialog* SaveDialog1 = nullptr;

 private:
  // --- Opening, arranging and closing (editor_form.cpp) ----------------------------------------------------
  void FormCreate(TObject*);
  void FormShow(TObject*);
  void FormResize(TObject*);
  void FormCloseQuery(TObject*, bool& can_close);
  void FormClose(TObject*, TCloseAction&) { GiveBack(); }
  // Covers a form that is destroyed without having been closed. After a normal close there is
  // nothing left to restore.
  void FormDestroy(TObject*) { GiveBack(); }

  // Reads the options of the copy, not of the source, so what FormShow took out stays out for
  // every caller here.
  TwwRichEditOptions Options() const { return RichEdit1->EditorOptions(); }
  void SetupColorMenu();
  void FillFontNames();
  void HideExcluded();
  void ArrangeButtons();
  void BorrowUserButtons();
  void RaiseButtons();
  void ApplyTexts();
  void ApplyHints();
  void ShowAppHint(TObject*);
  void UpdateLockPanels();
  // Needs both RichEdit1 and Ruler. FormResize is the guarded way in.
  void Arrange();
  // False means that the text was refused and the window has to stay open.
  bool HandOverText();
  void GiveBack();

  // --- Commands (editor_commands.cpp) ----------------------------------------------------------------------
  void NewClick(TObject*);
  void LoadClick(TObject*);
  void SaveAsClick(TObject*);
  void SaveExitClick(TObject*);
  void PrintClick(TObject*);
  void PageSetupClick(TObject*);
  // Only asks for closing. FormCloseQuery still decides, and may ask about changes or turn the
  // result into mrOk.
  void ExitClick(TObject*) { SetModalResult(mrCancel); }

  void UndoClick(TObject*) { RichEdit1->Undo(), UpdateToolState(); }
  void RedoClick(TObject*) { RichEdit1->Redo(), UpdateToolState(); }
  void CutClick(TObject*) { RichEdit1->CutToClipboard(), UpdateToolState(); }
  void CopyClick(TObject*) { RichEdit1->CopyToClipboard(), UpdateToolState(); }
  // No UpdateToolState here or in the next two: the change and selection events that Attach hooked
  // up lead to it.
  void PasteClick(TObject*) { RichEdit1->PasteFromClipboard(); }
  void ClearClick(TObject*) { RichEdit1->ClearSelection(); }
  void SelectAllClick(TObject*) { RichEdit1->SelectAll(); }
  void FindClick(TObject*) { RichEdit1->ExecuteFindDialog(); }
  void FindNextClick(TObject*) { RichEdit1->FindNext(); }
  void ReplaceClick(TObject*) { RichEdit1->ExecuteReplaceDialog(); }
  void ViewClick(TObject*);
  void InsertObjectClick(TObject*) { RichEdit1->InsertObject(); }
  void SpellingClick(TObject*) { RichEdit1->SpellCheck(); }

  void FontClick(TObject*) { RichEdit1->ExecuteFontDialog(), UpdateToolState(); }
  void ParagraphClick(TObject*) { RichEdit1->ExecuteParagraphDialog(), UpdateToolState(); }
  void TabsClick(TObject*) { RichEdit1->ExecuteTabDialog(); }
  void BoldButtonMouseDown(TObject* button, TMouseButton, TShiftState, int, int);
  void BoldClick(TObject*) { ToggleStyle(fsBold); }
  void ItalicClick(TObject*) { ToggleStyle(fsItalic); }
  void UnderlineClick(TObject*) { ToggleStyle(fsUnderline); }
  void BulletClick(TObject*);
  void BulletStyleClick(TObject*);
  void AlignClick(TObject* button);
  void HighlightClick(TObject*);
  void ColorClick(TObject*);
  void ColorItemClick(TObject* item);
  void FontNameComboDropDown(TObject*) { FontNameCombo->Font().SetColor(clWindowText); }
  void FontNameComboCloseUp(TwwDBComboBox*, bool select);
  void FontSizeComboCloseUp(TwwDBComboBox*, bool select);
  void ComboKeyDown(TObject* combo, int& key, TShiftState);
  void FormKeyPress(TObject*, char& key);
  // Any key released may have been a lock key, so both panels are refreshed each time.
  void FormKeyUp(TObject*, int&, TShiftState) { UpdateLockPanels(); }
  void RichEdit1SelectionChange(TObject*) { UpdateToolState(); }

  bool DoesDefault(TwwRTFNotifyEvent TwwCustomRichEdit::*event);
  void ToggleStyle(TFontStyle style);
  void SetSelFontName(const std::string& name);
  void ShowFormats();

  // A user button and the parent it had before it moved to Toolbar. Both are references that may
  // turn out null by the time of giving back.
  struct TBorrowed {
    TRef<TSpeedButton> Button;
    TRef<TWinControl> Parent;
  };
  std::vector<TBorrowed> borrowed_;
  // Empty until ApplyHints has run and again after GiveBack. A value holding an empty event means
  // that the application had no handler.
  std::optional<TNotifyEvent> saved_on_hint_;
  bool style_was_on_ = false;  // as the user saw it before her click
};
