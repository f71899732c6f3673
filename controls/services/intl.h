#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/component.h"
#include "platform/graphics/font.h"

class TButton;
class TCustomForm;
class TField;

// The texts that people read in the data controls and their dialogs, and the settings that all these controls share.
// Everybody reads them from GlobalIntl():
//
//   ShowMessage(GlobalIntl().UserMessages().LocateNoMatches);
//
// A form may hold a TwwIntl of its own with other texts; with Connected it gives them to the global one.

// A group of texts. Each is a plain member, published under its name.
class TwwTexts : public TPersistent {
  CLASS_OF(TwwTexts, TPersistent)
 public:
  void Assign(const TObject& source) override;  // copies all that another group of the same class publishes

 protected:
  template <class Group, std::string Group::*Text>
  const std::string& Get() const {
    return static_cast<const Group&>(*this).*Text;
  }
  template <class Group, std::string Group::*Text>
  void Set(const std::string& text) {
    static_cast<Group&>(*this).*Text = text;
  }
};

// Forms store these texts. No dialog shows them, for there is no filter dialog.
class TwwFilterDialogIntl : public TwwTexts {
  CLASS_OF(TwwFilterDialogIntl, TwwTexts)
 public:
  std::string BtnViewSummary = "View Su&mmary";
  std::string BtnViewSummaryHint = "View summary of current search criteria";
  std::string BtnNewSearch = "&New Search";
  std::string BtnNewSearchHint = "Start a new search";
  std::string FieldOrderLabel = "Field Order";
  std::string FieldOrderHint = "Sort field list alphabetically or in their natural logical order";
  std::string AlphabeticLabel = "Alpha&betic";
  std::string LogicalLabel = "&Logical";
  std::string AllFieldsLabel = "&All";
  std::string SearchedFieldsLabel = "&Searched";
  std::string StartingRangeLabel = "&Starting Range";
  std::string EndingRangeLabel = "En&ding Range";
  std::string StartingRangeHint = "Enter starting range for field";
  std::string EndingRangeHint = "Enter ending range for field";
  std::string BtnClearMin = "&Clear";
  std::string BtnClearMax = "Cl&ear";
  std::string BtnClearFilterValue = "&Clear";
  std::string BtnClearMinHint = "Clear starting range for field";
  std::string BtnClearMaxHint = "Clear ending range for field";
  std::string BtnClearFilterValueHint = "Clear the current field's search value";
  std::string ByValueLabel = "By &Value";
  std::string ByRangeLabel = "By &Range";
  std::string FieldValueLabel = "Field &Value";
  std::string FieldValueHint = "Enter field's search value";
  std::string SearchTypeLabel = "Search Type";
  std::string SearchTypeHint = "Specify how the Field Value should be compared";
  std::string MatchExactLabel = "&Exact Match";
  std::string MatchStartLabel = "&Partial Match at Beginning";
  std::string MatchAnyLabel = "Partial Match Any&where";
  std::string CaseSensitiveLabel = "Case Sensi&tive";
  std::string CaseSensitiveHint = "Searching is case-sensitive";
  std::string NonMatchingLabel = "N&on-matching records";
  std::string NonMatchingHint = "Show records that do not match the field value criteria";
  std::string SummaryFieldLabel = "Field";
  std::string SummarySearchLabel = "Search Type";
  std::string SummaryValueLabel = "Value";
  std::string SummaryCaption;
  std::string FieldsLabel = "&Fields";
  std::string ValueRangeTabHint = "Search fields by value or by range";
  std::string AllSearchedTabHint = "Show all fields or only currently searched fields";
  std::string ViewSummaryNotText = "NOT";
};

// What the main menu of the rich-text editor says.
class TwwRichEditMenuLabels : public TwwTexts {
  CLASS_OF(TwwRichEditMenuLabels, TwwTexts)
 public:
  std::string FileCaption = "&File";
  std::string LoadCaption = "&Load";
  std::string SaveAsCaption = "Save &As";
  std::string SaveExitCaption = "&Save and Exit";
  std::string PrintCaption = "&Print";
  std::string PageSetupCaption = "Page Set&up";
  std::string ExitCaption = "E&xit";
  std::string EditCaption = "&Edit";
  std::string UndoCaption = "&Undo";
  std::string CutCaption = "Cu&t";
  std::string CopyCaption = "&Copy";
  std::string PasteCaption = "&Paste";
  std::string ClearCaption = "Cle&ar";
  std::string SelectallCaption = "Select A&ll";
  std::string FindCaption = "&Find";
  std::string FindNextCaption = "Find &Next";
  std::string ReplaceCaption = "R&eplace";
  std::string InsertObjectCaption = "&Object...";
  std::string ToolCaption = "&Tools";
  std::string SpellCheckCaption = "Check &Spelling";
  std::string InsertCaption = "&Insert";
  std::string RulerCaption = "&Ruler";
  std::string RedoCaption;
  std::string ViewCaption = "&View";
  std::string ToolbarCaption = "&Toolbar";
  std::string FormatBarCaption = "&Format Bar";
  std::string ViewStatusBarCaption = "&Status Bar";
  std::string OptionsCaption = "&Options";
  std::string FormatCaption = "F&ormat";
  std::string FontCaption = "&Font";
  std::string BulletStyleCaption = "&Bullet Style";
  std::string ParagraphCaption = "&Paragraph";
  std::string TabsCaption = "&Tabs";
  std::string HelpCaption = "Help";
};

// What the context menu of the rich-text editor says.
class TwwRichEditPopupMenuLabels : public TwwTexts {
  CLASS_OF(TwwRichEditPopupMenuLabels, TwwTexts)
 public:
  std::string EditCaption = "&Edit";
  std::string ViewCaption = "&View";
  std::string CutCaption = "Cu&t";
  std::string CopyCaption = "&Copy";
  std::string PasteCaption = "&Paste";
  std::string FontCaption = "&Font";
  std::string BulletStyleCaption = "&Bullet Style";
  std::string BoldCaption = "B&old";
  std::string ItalicCaption = "&Italic";
  std::string UnderlineCaption = "&Underline";
  std::string ParagraphCaption = "P&aragraph";
  std::string TabsCaption = "&Tabs";
  std::string FindCaption = "Fin&d";
  std::string ReplaceCaption = "&Replace";
  std::string InsertObjectCaption = "Insert &Object...";
  std::string ObjectPropertiesCaption = "Object P&roperties";
  std::string SpellCheckCaption = "Check &Spelling";
};

// What the editor's dialog for paragraphs says.
class TwwRichEditParagraphDlg : public TwwTexts {
  CLASS_OF(TwwRichEditParagraphDlg, TwwTexts)
 public:
  std::string ParagraphDlgCaption = "Paragraph";
  std::string IndentationGroupBoxCaption = "Indentation";
  std::string LeftEditHint = "Left Indentation";
  std::string RightEditHint = "Right Indentation";
  std::string FirstLineEditHint = "First Line of Paragraph Indentation";
  std::string AlignmentHint = "Changes Alignment of Paragraph";
  std::string LeftEditCaption = "Left:";
  std::string RightEditCaption = "Right:";
  std::string FirstLineEditCaption = "First line:";
  std::string SpacingGroupCaption = "Spacing";
  std::string BeforeParagraphCaption = "&Before";
  std::string AfterParagraphCaption = "Aft&er";
  std::string WithinParagraphCaption = "Li&ne Spacing";
  std::string WithinParagraphAtCaption = "&At";
  std::string AlignmentCaption = "Alignment";
  std::string AlignLeft = "Left";
  std::string AlignRight = "Right";
  std::string AlignCenter = "Center";
  std::string AlignJustify = "Justify";
  std::string SpacingSingle;
  std::string Spacing1_5;
  std::string SpacingDouble;
  std::string SpacingAtLeast;
  std::string SpacingExactly;
  std::string SpacingMultiple;

  int HelpContext() const { return help_context_; }
  void SetHelpContext(int context) { help_context_ = context; }

 private:
  int help_context_ = 0;
};

// What the editor's dialog for tab stops says.
class TwwRichEditTabDlg : public TwwTexts {
  CLASS_OF(TwwRichEditTabDlg, TwwTexts)
 public:
  std::string TabDlgCaption = "Tab";
  std::string TabGroupBoxCaption = "&Tab Stop Position";
  std::string SetTabButtonCaption = "Set";
  std::string ClearTabButtonCaption = "Clear";
  std::string ClearAllButtonCaption = "Clear All";
  std::string TabPositionEditHint = "Tab Position Edit Box";
  std::string ListBoxHint = "List of tabs and their positions";
  std::string SetButtonHint = "Set a new tab position";
  std::string ClearButtonHint = "Clear the selected tab position";
  std::string ClearAllButtonHint = "Clear all the tabs";

  int HelpContext() const { return help_context_; }
  void SetHelpContext(int context) { help_context_ = context; }

 private:
  int help_context_ = 0;
};

// The hints of the rich-text editor, each with a short and a long form, and all that its other parts say.
class TwwDBRichEditIntl : public TwwTexts {
  CLASS_OF(TwwDBRichEditIntl, TwwTexts)
 public:
  std::string FontNameComboHint = "Font | Changes the font of the selection";
  std::string FontSizeComboHint = "Font Size | Changes the font size of the selection";
  std::string NewButtonHint = "New | Creates a new document";
  std::string LoadButtonHint = "Load | Load from file";
  std::string SaveAsButtonHint = "Save As | Save to file";
  std::string PrintButtonHint = "Print | Prints the active document";
  std::string FindButtonHint = "Find | Finds the specified text";
  std::string CutButtonHint = "Cut | Cuts the selection and puts it on the Clipboard";
  std::string CopyButtonHint = "Copy | Copies the selection and puts it on the Clipboard";
  std::string UndoButtonHint = "Undo | Reverses the last action";
  std::string RedoButtonHint = "Redo | Reverses the last undo action";
  std::string PasteButtonHint = "Paste | Inserts Clipboard contents";
  std::string BoldButtonHint = "Bold | Makes the selection bold (toggle)";
  std::string ColorButtonHint = "Color | Formats the selection with a color";
  std::string UnderlineButtonHint = "Underline | Formats the selection with a continuous underline (toggle)";
  std::string ItalicButtonHint = "Italic | Makes the selection italic (toggle)";
  std::string LeftButtonHint = "Align Left | Left-justifies paragraph (toggle)";
  std::string CenterButtonHint = "Center | Center-justifies paragraph (toggle)";
  std::string RightButtonHint = "Align Right | Right-justifies paragraph (toggle)";
  std::string JustifyButtonHint = "Justify | Full Justification for paragraph (toggle)";
  std::string BulletButtonHint = "Bullets | Inserts a bullet on this line (toggle)";
  std::string HighlightButtonHint = "Highlight Text | Makes the selection highlighted";
  std::string SaveExitHint = "Save And Exit | Saves changes and exits editor";
  std::string PageSetupHint = "Page Setup | Changes page layout settings";
  std::string ExitHint = "Exit";
  std::string ClearHint = "Erases the Selection";
  std::string SelectAllHint = "Selects all of the text";
  std::string FindNextHint = "Repeats the last find";
  std::string ReplaceHint = "Replaces specific text with different text";
  std::string InsertObjectHint = "Inserts new embedded object";
  std::string SpellCheckHint = "Check spelling";
  std::string ToolbarHint = "Shows or hides the toolbar";
  std::string FormatBarHint = "Shows or hides the format bar";
  std::string ViewStatusBarHint = "Shows or hides the status bar";
  std::string OptionsHint = "Sets options";
  std::string FontHint = "Selects font for current selection";
  std::string ParagraphHint = "Formats current or selected paragraph(s)";
  std::string TabsHint = "Sets tabs";
  std::string CAPLockCaption = "CAP";
  std::string NUMLockCaption = "NUM";

  TwwRichEditMenuLabels& MenuLabels() { return menu_labels_; }
  TwwRichEditPopupMenuLabels& PopupMenuLabels() { return popup_menu_labels_; }
  TwwRichEditParagraphDlg& ParagraphDialog() { return paragraph_dialog_; }
  TwwRichEditTabDlg& TabDialog() { return tab_dialog_; }

 private:
  TwwRichEditMenuLabels menu_labels_;
  TwwRichEditPopupMenuLabels popup_menu_labels_;
  TwwRichEditParagraphDlg paragraph_dialog_;
  TwwRichEditTabDlg tab_dialog_;
};

// What the dialog says that searches while one types.
class TwwSearchDialogIntl : public TwwTexts {
  CLASS_OF(TwwSearchDialogIntl, TwwTexts)
 public:
  std::string SearchCharLabel = "&Search Characters";
  std::string SearchCharShortLabel = "&Search Char";
  std::string SearchByLabel = "Search &By";
  std::string StatusRecLabel = "Rec #";
  std::string StatusOfLabel = "of";
  std::string SearchCharHint = "Enter characters for incremental search";
  std::string SearchByHint = "Incremental searching and sorting order";
};

// What the calendar says that drops down.
class TwwMonthCalendarIntl : public TwwTexts {
  CLASS_OF(TwwMonthCalendarIntl, TwwTexts)
 public:
  std::string PopupYearLabel = "Edit Year";
  std::string EnterYearPrompt = "Enter Valid Year";
};

// Forms store these texts. No dialog shows them, for there is no locate dialog.
class TwwLocateDialogIntl : public TwwTexts {
  CLASS_OF(TwwLocateDialogIntl, TwwTexts)
 public:
  std::string FieldValueLabel = "Field &Value";
  std::string SearchTypeLabel = "&Search Type";
  std::string CaseSensitiveLabel = "&Case-sensitive";
  std::string MatchExactLabel = "&Exact Match";
  std::string MatchStartLabel = "&Partial Match at Beginning";
  std::string MatchAnyLabel = "Partial Match &Anywhere";
  std::string FieldsLabel = "&Fields";
  std::string BtnFirst = "Fi&rst";
  std::string BtnNext = "&Next";
  std::string BtnCancel = "Cancel";
  std::string BtnClose = "Close";
  std::string FieldValueHint = "Enter field's search value";
  std::string CaseSensitiveHint = "Searching is case-sensitive";
  std::string MatchExactHint = "Match occurs only if there is an exact match";
  std::string MatchStartHint = "Match occurs if the start of the field's value matches";
  std::string MatchAnyHint = "Match occurs if any part of the field matches";
  std::string BtnFirstHint = "Find first match";
  std::string BtnNextHint = "Find next match from current record";
  std::string FieldNameHint = "Select the field to search on";
};

// What the data controls ask and report.
class TwwUserMessagesIntl : public TwwTexts {
  CLASS_OF(TwwUserMessagesIntl, TwwTexts)
 public:
  std::string wwDBGridDiscardChanges = "Discard changes to this record?";
  std::string PictureValidateError = "Invalid characters. Field : ";
  std::string LocateNoMatches = "No matches found";
  std::string LocateNoMoreMatches = "No more matches found";
  std::string MemoChangesWarning = "Changes have been made!  Are you sure you wish to cancel?";
  std::string RichEditExitWarning = "Changes have been made!  Do you wish to save your changes?";
  std::string RichEditClearWarning = "Clear entire text?";
  std::string RichEditSpellCheckComplete = "The spell check is complete.";
  std::string RichEditMSWordNotFound = "Unable to start Microsoft Word's Spell Checker.";
  std::string FilterDlgNoCriteria = "You have not selected any search criteria";
  std::string RecordViewExitWarning = "Changes have been made!  Do you wish to save your changes?";
};

// The hints of a navigator's buttons. Those for whole pages take the number of records.
class TwwDBNavigatorIntlHints : public TwwTexts {
  CLASS_OF(TwwDBNavigatorIntlHints, TwwTexts)
 public:
  std::string FirstHint = "Move to first record";
  std::string PriorHint = "Move to prior record";
  std::string NextHint = "Move to next record";
  std::string LastHint = "Move to last record";
  std::string InsertHint = "Insert new record";
  std::string DeleteHint = "Delete current record";
  std::string EditHint = "Edit current record";
  std::string PostHint = "Post changes of current record";
  std::string CancelHint = "Cancel changes made to current record";
  std::string RefreshHint = "Refresh the contents of the dataset";
  std::string PriorPageHint = "Move backward %d records";
  std::string NextPageHint = "Move forward %d records";
  std::string SaveBookmarkHint = "Bookmark current record";
  std::string RestoreBookmarkHint = "Go back to saved bookmark";
  std::string RecordViewDialogHint = "View current record";
  std::string LocateDialogHint = "Locate a specific record";
  std::string FilterDialogHint = "Filter the dataset";
  std::string SearchDialogHint = "Search the dataset";
};

class TwwDBNavigatorIntl : public TwwTexts {
  CLASS_OF(TwwDBNavigatorIntl, TwwTexts)
 public:
  std::string ConfirmDeleteMessage = "Delete record?";

  TwwDBNavigatorIntlHints& Hints() { return hints_; }

 private:
  TwwDBNavigatorIntlHints hints_;
};

// How datasets of the class TCustomADODataSet are searched.
class TwwADOIntl : public TwwTexts {
  CLASS_OF(TwwADOIntl, TwwTexts)
 public:
  bool UseLocateWhenFindingValue() const { return use_locate_; }  // by their Locate, and not record by record
  void SetUseLocateWhenFindingValue(bool value) { use_locate_ = value; }

 private:
  bool use_locate_ = true;
};

// --- Settings -----------------------------------------------------------------------------------------------

enum TwwCheckBoxInGridStyle { cbStyleAuto, cbStyleCheckmark, cbStyleXmark, cbStyleCheckmarkFlat };
ENUM_NAMES(TwwCheckBoxInGridStyle, cbStyleAuto, cbStyleCheckmark, cbStyleXmark, cbStyleCheckmarkFlat)
enum TwwGridPaintStyle { gpsBitmapCanvas, gpsDynamicDeviceContext };
ENUM_NAMES(TwwGridPaintStyle, gpsBitmapCanvas, gpsDynamicDeviceContext)

// The control, its field, the message, and whether it is shown.
using TwwPictureValidationError = TEvent<TObject*, TField*, std::string&, bool&>;

class TwwIntl : public TComponent {
  CLASS_OF(TwwIntl, TComponent)
 public:
  explicit TwwIntl(TComponent* owner) : TComponent(owner) {}

  TwwADOIntl& ADO() { return ado_; }
  TwwDBNavigatorIntl& Navigator() { return navigator_; }
  TwwSearchDialogIntl& SearchDialog() { return search_dialog_; }
  TwwLocateDialogIntl& LocateDialog() { return locate_dialog_; }
  TwwMonthCalendarIntl& MonthCalendar() { return month_calendar_; }
  TwwFilterDialogIntl& FilterDialog() { return filter_dialog_; }
  TwwDBRichEditIntl& RichEdit() { return rich_edit_; }
  TwwUserMessagesIntl& UserMessages() { return user_messages_; }

  // What the buttons of dialogs look like (CreateDialogButton): with pictures or not, their captions and font style.
  bool OKCancelBitmapped() const { return bitmapped_; }
  void SetOKCancelBitmapped(bool value) { bitmapped_ = value; }
  const std::string& BtnOKCaption() const { return ok_caption_; }
  void SetBtnOKCaption(const std::string& caption) { ok_caption_ = caption; }
  const std::string& BtnCancelCaption() const { return cancel_caption_; }
  void SetBtnCancelCaption(const std::string& caption) { cancel_caption_ = caption; }
  TFontStyles DialogFontStyle() const { return dialog_font_style_; }
  void SetDialogFontStyle(TFontStyles style) { dialog_font_style_ = style; }

  // How grids paint. A connected component passes a change on at once.
  TwwCheckBoxInGridStyle CheckBoxInGridStyle() const { return check_box_style_; }
  void SetCheckBoxInGridStyle(TwwCheckBoxInGridStyle style);
  TwwGridPaintStyle GridPaintStyle() const { return paint_style_; }
  void SetGridPaintStyle(TwwGridPaintStyle style);

  // The file in which grids keep their layout and lists their history. A component on a form has the name without its
  // extension, and gives it to the global one with ".ini". Empty: the program's own name.
  const std::string& IniFileName() const { return ini_file_name_; }
  void SetIniFileName(const std::string& name) { ini_file_name_ = name; }

  int DefaultEpochYear() const { return epoch_; }  // the first of the hundred years that two digits mean
  void SetDefaultEpochYear(int year) { epoch_ = year; }
  int FilterMemoSize() const { return filter_memo_size_; }  // a filter reads fewer bytes of a memo than that
  void SetFilterMemoSize(int bytes) { filter_memo_size_ = bytes; }
  bool UseLocateMethodForSearch() const { return use_locate_; }  // searches while one types use the dataset's Locate
  void SetUseLocateMethodForSearch(bool value) { use_locate_ = value; }
  bool ReopenSQLTableOnCancelRange = true;  // for tables of SQL servers, which this program does not have

  std::string VersionDevoVirev() const { return "4000.0.4"; }
  void SetVersionDevoVirev(const std::string&) {}  // forms store it

  // A connected component has given its texts and settings to the global one: at once, or when its form had been read.
  // Later changes of texts need another call of Connect. Of several components the last one to connect wins.
  bool Connected() const { return connected_; }
  void SetConnected(bool value);
  void Connect();

  // What is said of a text that does not fit its picture mask.
  std::string PictureMisfit = "Invalid input value.  Use escape key to abandon changes";

  // Beeps and raises EInvalidOperation with PictureMisfit. OnValidationErrorUsingMask is asked first: it may change the
  // words, or have the function return.
  virtual void PictureValidationError(TObject* sender, TField* field);
  TwwPictureValidationError OnValidationErrorUsingMask;

  void Loaded() override;

 private:
  bool IsGlobal() const;

  TwwADOIntl ado_;
  TwwDBNavigatorIntl navigator_;
  TwwSearchDialogIntl search_dialog_;
  TwwLocateDialogIntl locate_dialog_;
  TwwMonthCalendarIntl month_calendar_;
  TwwFilterDialogIntl filter_dialog_;
  TwwDBRichEditIntl rich_edit_;
  TwwUserMessagesIntl user_messages_;
  std::string ok_caption_ = "&OK", cancel_caption_ = "Cancel", ini_file_name_;
  TFontStyles dialog_font_style_;
  TwwCheckBoxInGridStyle check_box_style_ = cbStyleAuto;
  TwwGridPaintStyle paint_style_ = gpsDynamicDeviceContext;
  int epoch_ = 1950, filter_memo_size_ = 65536;
  bool bitmapped_ = true, use_locate_ = true, connected_ = false;
};

// Lives as long as the program.
TwwIntl& GlobalIntl();

// --- Shared by dialogs and controls -------------------------------------------------------------------------

enum TDialogButtonKind { dbkOK = 1, dbkCancel, dbkHelp };

// Makes one of a dialog's usual buttons. It has its size, but no place yet, and is not visible.
TButton* CreateDialogButton(TCustomForm& form, TDialogButtonKind kind);

// Where a dialog's window was.
class TwwFormPosition : public TPersistent {
  CLASS_OF(TwwFormPosition, TPersistent)
 public:
  int Left() const { return left_; }
  void SetLeft(int left) { left_ = left; }
  int Top() const { return top_; }
  void SetTop(int top) { top_ = top; }
  int Width() const { return width_; }
  void SetWidth(int width) { width_ = width; }
  int Height() const { return height_; }
  void SetHeight(int height) { height_ = height; }

 private:
  int left_ = 0, top_ = 0, width_ = 0, height_ = 0;
};

// One frame and one set of button effects for many controls, which name it as their Controller. They join and leave
// with AssignController (component_places.h), which gives them the effects. The frame they take over themselves:
// Frame.Assign(controller->Frame()).
class TwwController : public TComponent {
  CLASS_OF(TwwController, TComponent)
 public:
  using TComponent::TComponent;

  // A TwwEditFrame and a TwwButtonEffects without a control of their own. They are made by the names of their classes,
  // because this room may not include that of the edit controls.
  TPersistent& Frame() { return Settings(frame_, "TwwEditFrame"); }
  TPersistent& ButtonEffects() { return Settings(button_effects_, "TwwButtonEffects"); }
  std::vector<TComponent*>& ControlList() { return controls_; }

  void Notification(TComponent* component, TOperation operation) override;

 private:
  static TPersistent& Settings(std::unique_ptr<TPersistent>& settings, std::string_view class_name);
  std::unique_ptr<TPersistent> frame_, button_effects_;
  std::vector<TComponent*> controls_;
};
