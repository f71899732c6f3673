#include "controls/services/intl.h"

#include "controls/services/properties_by_name.h"
#include "platform/core/published.h"
#include "platform/ui/form.h"
#include "platform/widgets/buttons.h"

#define TEXTS(...) FOR_EACH(TEXT, __VA_ARGS__)
#define TEXT(Name) \
  publisher.Property<&Self::Get<Self, &Self::Name>, &Self::Set<Self, &Self::Name>>(#Name, standard.Name)

PUBLISHED(TwwTexts) {}

void TwwTexts::Assign(const TObject& source) {
  if (!source.InheritsFrom(ClassName())) return inherited::Assign(source);
  AssignPublished(*this, source);
}

PUBLISHED(TwwFilterDialogIntl) {
  const Self standard;
  TEXTS(BtnViewSummary, BtnViewSummaryHint, BtnNewSearch, BtnNewSearchHint, FieldOrderLabel, FieldOrderHint,
        AlphabeticLabel, LogicalLabel, AllFieldsLabel, SearchedFieldsLabel, StartingRangeLabel, EndingRangeLabel,
        StartingRangeHint, EndingRangeHint, BtnClearMin, BtnClearMax, BtnClearFilterValue, BtnClearMinHint,
        BtnClearMaxHint, BtnClearFilterValueHint, ByValueLabel, ByRangeLabel, FieldValueLabel, FieldValueHint,
        SearchTypeLabel, SearchTypeHint, MatchExactLabel, MatchStartLabel, MatchAnyLabel, CaseSensitiveLabel,
        CaseSensitiveHint, NonMatchingLabel, NonMatchingHint, SummaryFieldLabel, SummarySearchLabel, SummaryValueLabel,
        SummaryCaption, FieldsLabel, ValueRangeTabHint, AllSearchedTabHint, ViewSummaryNotText);
}

PUBLISHED(TwwRichEditMenuLabels) {
  const Self standard;
  TEXTS(FileCaption, LoadCaption, SaveAsCaption, SaveExitCaption, PrintCaption, PageSetupCaption, ExitCaption,
        EditCaption, UndoCaption, CutCaption, CopyCaption, PasteCaption, ClearCaption, SelectallCaption, FindCaption,
        FindNextCaption, ReplaceCaption, InsertObjectCaption, ToolCaption, SpellCheckCaption, InsertCaption,
        RulerCaption, RedoCaption, ViewCaption, ToolbarCaption, FormatBarCaption, ViewStatusBarCaption, OptionsCaption,
        FormatCaption, FontCaption, BulletStyleCaption, ParagraphCaption, TabsCaption, HelpCaption);
}

PUBLISHED(TwwRichEditPopupMenuLabels) {
  const Self standard;
  TEXTS(EditCaption, ViewCaption, CutCaption, CopyCaption, PasteCaption, FontCaption, BulletStyleCaption, BoldCaption,
        ItalicCaption, UnderlineCaption, ParagraphCaption, TabsCaption, FindCaption, ReplaceCaption,
        InsertObjectCaption, ObjectPropertiesCaption, SpellCheckCaption);
}

PUBLISHED(TwwRichEditParagraphDlg) {
  const Self standard;
  TEXTS(ParagraphDlgCaption, IndentationGroupBoxCaption, LeftEditHint, RightEditHint, FirstLineEditHint, AlignmentHint,
        LeftEditCaption, RightEditCaption, FirstLineEditCaption, SpacingGroupCaption, BeforeParagraphCaption,
        AfterParagraphCaption, WithinParagraphCaption, WithinParagraphAtCaption, AlignmentCaption, AlignLeft,
        AlignRight, AlignCenter, AlignJustify, SpacingSingle, Spacing1_5, SpacingDouble, SpacingAtLeast, SpacingExactly,
        SpacingMultiple);
  PROPERTY(HelpContext, 0);
}

PUBLISHED(TwwRichEditTabDlg) {
  const Self standard;
  TEXTS(TabDlgCaption, TabGroupBoxCaption, SetTabButtonCaption, ClearTabButtonCaption, ClearAllButtonCaption,
        TabPositionEditHint, ListBoxHint, SetButtonHint, ClearButtonHint, ClearAllButtonHint);
  PROPERTY(HelpContext, 0);
}

PUBLISHED(TwwDBRichEditIntl) {
  const Self standard;
  TEXTS(FontNameComboHint, FontSizeComboHint, NewButtonHint, LoadButtonHint, SaveAsButtonHint, PrintButtonHint,
        FindButtonHint, CutButtonHint, CopyButtonHint, UndoButtonHint, RedoButtonHint, PasteButtonHint, BoldButtonHint,
        ColorButtonHint, UnderlineButtonHint, ItalicButtonHint, LeftButtonHint, CenterButtonHint, RightButtonHint,
        JustifyButtonHint, BulletButtonHint, HighlightButtonHint, SaveExitHint, PageSetupHint, ExitHint, ClearHint,
        SelectAllHint, FindNextHint, ReplaceHint, InsertObjectHint, SpellCheckHint, ToolbarHint, FormatBarHint,
        ViewStatusBarHint, OptionsHint, FontHint, ParagraphHint, TabsHint, CAPLockCaption, NUMLockCaption);
  OBJECT(MenuLabels);
  OBJECT(PopupMenuLabels);
  OBJECT(ParagraphDialog);
  OBJECT(TabDialog);
}

PUBLISHED(TwwSearchDialogIntl) {
  const Self standard;
  TEXTS(SearchCharLabel, SearchCharShortLabel, SearchByLabel, StatusRecLabel, StatusOfLabel, SearchCharHint,
        SearchByHint);
}

PUBLISHED(TwwMonthCalendarIntl) {
  const Self standard;
  TEXTS(PopupYearLabel, EnterYearPrompt);
}

PUBLISHED(TwwLocateDialogIntl) {
  const Self standard;
  TEXTS(FieldValueLabel, SearchTypeLabel, CaseSensitiveLabel, MatchExactLabel, MatchStartLabel, MatchAnyLabel,
        FieldsLabel, BtnFirst, BtnNext, BtnCancel, BtnClose, FieldValueHint, CaseSensitiveHint, MatchExactHint,
        MatchStartHint, MatchAnyHint, BtnFirstHint, BtnNextHint, FieldNameHint);
}

PUBLISHED(TwwUserMessagesIntl) {
  const Self standard;
  TEXTS(wwDBGridDiscardChanges, PictureValidateError, LocateNoMatches, LocateNoMoreMatches, MemoChangesWarning,
        RichEditExitWarning, RichEditClearWarning, RichEditSpellCheckComplete, RichEditMSWordNotFound,
        FilterDlgNoCriteria, RecordViewExitWarning);
}

PUBLISHED(TwwDBNavigatorIntlHints) {
  const Self standard;
  TEXTS(FirstHint, PriorHint, NextHint, LastHint, InsertHint, DeleteHint, EditHint, PostHint, CancelHint, RefreshHint,
        PriorPageHint, NextPageHint, SaveBookmarkHint, RestoreBookmarkHint, RecordViewDialogHint, LocateDialogHint,
        FilterDialogHint, SearchDialogHint);
}

PUBLISHED(TwwDBNavigatorIntl) {
  const Self standard;
  TEXTS(ConfirmDeleteMessage);
  OBJECT(Hints);
}
PUBLISHED(TwwADOIntl) { PROPERTY(UseLocateWhenFindingValue, true); }

// --- Settings -----------------------------------------------------------------------------------------------

PUBLISHED(TwwIntl) {
  OBJECT(ADO);
  OBJECT(Navigator);
  OBJECT(SearchDialog);
  OBJECT(LocateDialog);
  OBJECT(MonthCalendar);
  OBJECT(FilterDialog);
  OBJECT(RichEdit);
  OBJECT(UserMessages);
  PROPERTY(OKCancelBitmapped, true);
  PROPERTY(BtnOKCaption, "&OK");
  PROPERTY(BtnCancelCaption, "Cancel");
  PROPERTY(CheckBoxInGridStyle, cbStyleAuto);
  PROPERTY(GridPaintStyle, gpsDynamicDeviceContext);
  PROPERTY(VersionDevoVirev);
  PROPERTY(FilterMemoSize, 65536);
  PROPERTY(IniFileName, "");
  PROPERTY(UseLocateMethodForSearch, true);
  PROPERTY(DialogFontStyle, 0);
  PROPERTY(DefaultEpochYear, 1950);
  EVENT(OnValidationErrorUsingMask);
  PROPERTY(Connected, false);
}

// Never destroyed: controls may read their texts until the very end.
TwwIntl& GlobalIntl() {
  static TwwIntl* const intl = new TwwIntl(nullptr);
  return *intl;
}

bool TwwIntl::IsGlobal() const { return this == &GlobalIntl(); }

void TwwIntl::SetCheckBoxInGridStyle(TwwCheckBoxInGridStyle style) {
  check_box_style_ = style;
  if (connected_) GlobalIntl().SetCheckBoxInGridStyle(style);
}

void TwwIntl::SetGridPaintStyle(TwwGridPaintStyle style) {
  paint_style_ = style;
  if (connected_) GlobalIntl().SetGridPaintStyle(style);
}

void TwwIntl::SetConnected(bool value) {
  connected_ = value && !IsGlobal();
  if (connected_ && !Is(csLoading)) Connect();
}

void TwwIntl::Loaded() {
  inherited::Loaded();
  if (connected_) Connect();
}

void TwwIntl::Connect() {
  if (IsGlobal()) return;
  TwwIntl& global = GlobalIntl();
  global.ado_.Assign(ado_);
  global.navigator_.Assign(navigator_);
  global.search_dialog_.Assign(search_dialog_);
  global.locate_dialog_.Assign(locate_dialog_);
  global.month_calendar_.Assign(month_calendar_);
  global.filter_dialog_.Assign(filter_dialog_);
  global.rich_edit_.Assign(rich_edit_);
  global.user_messages_.Assign(user_messages_);
  global.bitmapped_ = bitmapped_;
  global.ok_caption_ = ok_caption_;
  global.cancel_caption_ = cancel_caption_;
  global.dialog_font_style_ = dialog_font_style_;
  global.ini_file_name_ = ini_file_name_.empty() || ini_file_name_ == ".ini" ? "" : ini_file_name_ + ".ini";
  global.SetCheckBoxInGridStyle(check_box_style_);
  global.SetGridPaintStyle(paint_style_);
  global.epoch_ = epoch_;
  global.filter_memo_size_ = filter_memo_size_;
  global.use_locate_ = use_locate_;
  global.ReopenSQLTableOnCancelRange = ReopenSQLTableOnCancelRange;
  global.OnValidationErrorUsingMask = OnValidationErrorUsingMask;
}

void TwwIntl::PictureValidationError(TObject* sender, TField* field) {
  std::string message = PictureMisfit;
  bool show = true;
  OnValidationErrorUsingMask(sender, field, message, show);
  if (!show) return;
  Beep();
  throw EInvalidOperation(message);
}

// --- Shared by dialogs and controls -------------------------------------------------------------------------

namespace {

// A tick, a cross or a question mark on white, which is left out.
TBitmap ButtonGlyph(TDialogButtonKind kind) {
  static constexpr std::string_view rows[][9] = {{"........#", ".......##", "......##.", "#....##..", "##..##...",
                                                  ".####....", "..##.....", ".........", "........."},
                                                 {"##.....##", "###...###", ".###.###.", "..#####..", "...###...",
                                                  "..#####..", ".###.###.", "###...###", "##.....##"},
                                                 {"..#####..", ".##...##.", "......##.", ".....##..", "....##...",
                                                  "....##...", ".........", "....##...", "....##..."}};
  const TColor color = kind == dbkOK ? clGreen : kind == dbkCancel ? clMaroon : clNavy;
  TBitmap glyph(11, 11);
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 9; ++x)
      if (rows[kind - dbkOK][y][static_cast<std::size_t>(x)] == '#') glyph.SetPixel(x + 1, y + 1, color);
  glyph.SetTransparentColor(clWhite);
  return glyph;
}

}  // namespace

TButton* CreateDialogButton(TCustomForm& form, TDialogButtonKind kind) {
  const TwwIntl& intl = GlobalIntl();
  TButton* button;
  if (intl.OKCancelBitmapped()) {
    auto* picture_button = new TBitBtn(&form);
    picture_button->Face.Glyph = ButtonGlyph(kind);
    picture_button->Face.Margin = 2;
    picture_button->Face.Spacing = -1;
    picture_button->Font().SetName("MS Sans Serif");
    picture_button->Font().SetHeight(-11);
    picture_button->Font().SetStyle(intl.DialogFontStyle());
    picture_button->Font().SetColor(clBtnText);
    button = picture_button;
  } else {
    button = new TButton(&form);
  }
  button->SetVisible(false);
  button->SetParent(&form);
  button->SetBounds(0, 0, 77, intl.OKCancelBitmapped() ? 27 : 24);
  button->SetCaption(kind == dbkOK ? intl.BtnOKCaption() : kind == dbkCancel ? intl.BtnCancelCaption() : "Help");
  if (kind == dbkOK) button->SetModalResult(mrOk);
  if (kind == dbkCancel) {
    button->SetModalResult(mrCancel);
    button->SetCancel(true);
  }
  return button;
}

PUBLISHED(TwwFormPosition) {
  PROPERTY(Left);
  PROPERTY(Top);
  PROPERTY(Width);
  PROPERTY(Height);
}

PUBLISHED(TwwController) {
  OBJECT(Frame);
  OBJECT(ButtonEffects);
}

TPersistent& TwwController::Settings(std::unique_ptr<TPersistent>& settings, std::string_view class_name) {
  if (!settings) {
    const TClass* type = FindClass(class_name);
    std::unique_ptr<TObject> object(type ? type->Create(nullptr) : nullptr);
    settings.reset(dynamic_cast<TPersistent*>(object.get()));
    if (!settings) throw EClassNotFound("Class " + std::string(class_name) + " not found");
    object.release();
  }
  return *settings;
}

void TwwController::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove) std::erase(controls_, component);
}
