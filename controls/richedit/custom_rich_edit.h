#pragma once

#include "controls/edit/edit_frame.h"
#include "controls/richedit/embedded_object.h"
#include "controls/richedit/find.h"
#include "controls/richedit/options.h"
#include "controls/richedit/print_settings.h"
#include "controls/richedit/rich_strings.h"
#include "controls/services/intl.h"
#include "platform/graphics/rtf.h"
#include "platform/ui/menu.h"
#include "platform/widgets/buttons.h"

class TBlobField;
class TwwCustomRichEdit;
class TwwRichEditForm;

using TwwOnRichEditDlgEvent = TEvent<TForm*>;
using TwwRichURLOpenEvent =
    TEvent<TObject*, const std::string&, bool&>;  // the link, in UTF-8; open it with the desktop's program?
using TwwRTFNotifyEvent = TEvent<TForm*, TwwCustomRichEdit*, bool&>;  // the editor and its text; do the usual?

// The looks of the selection, as a font has them: edit.SelAttributes().SetColor(clRed). Of mixed text, its start's.
class TTextAttributes {
 public:
  explicit TTextAttributes(TCustomRichEdit& edit) : edit_(edit) {}

  std::string Name() const { return edit_.SelFormat().Face; }
  void SetName(const std::string& name);
  int Size() const { return edit_.SelFormat().Size / 20; }  // in points
  void SetSize(int points);
  TColor Color() const { return edit_.SelFormat().Color; }
  void SetColor(TColor color) { edit_.SetSelFormat({.Color = color}, {fpColor}); }
  TFontStyles Style() const;  // what all of the selection has
  void SetStyle(TFontStyles style) { edit_.SetSelFormat({.Attributes = AttributesOf(style)}, StyleParts); }

 private:
  TCustomRichEdit& edit_;
};

// The rich-edit window with all that a writer needs around it: RTF in streams and descriptions, a popup menu with
// its dialogs, find and replace, printing, and an editor in a window of its own. TwwDBRichEdit adds the field.
//
// In a description its text is Lines=("{\\rtf1 ...}"), RTF or plain, or the Data that writing one gives.
class TwwCustomRichEdit : public TCustomRichEdit {
  CLASS_OF(TwwCustomRichEdit, TCustomRichEdit)
 public:
  explicit TwwCustomRichEdit(TComponent* owner);

  // --- Text (custom_rich_edit.cpp) -------------------------------------------------------------------------
  TwwRichEditStrings& Lines() { return lines_; }
  TwwRichEditStrings& GetRichLines() { return lines_; }
  bool PlainText() const { return plain_text_; }  // streams, files and fields hold only the characters
  void SetPlainText(bool value) { plain_text_ = value; }

  // RTF, or else plain text, from the stream's position on. With `max_chunks` above 0 only its beginning, so many times
  // ChunkSize at most. A stream that fails raises EOutOfResources and leaves the text as it was.
  static constexpr int ChunkSize = 2048;
  virtual void LoadFromStream(TStream& stream, bool replace_selection = false, int max_chunks = 0);
  std::string StreamBytes() const;  // what Lines().SaveToStream writes
  void LoadFromBlobField(const TBlobField& field);

  // What a control with a field answers otherwise.
  virtual TField* GetField() const { return nullptr; }
  virtual bool GetReadOnly() const { return ReadOnly(); }
  virtual bool IsLoaded() const { return true; }
  virtual void LoadMemo() {}
  virtual void StartEdit() {}  // may end the command under way with EAbort
  virtual void UpdateFieldData() {}

  const std::string& ImeMode() const { return ime_mode_; }  // both stored only: the desktop chooses the input method
  void SetImeMode(const std::string& mode) { ime_mode_ = mode; }
  const std::string& ImeName() const { return ime_name_; }
  void SetImeName(const std::string& name) { ime_name_ = name; }

  // --- Looks -----------------------------------------------------------------------------------------------
  TwwEditFrame& Frame() { return frame_; }
  TwwController* Controller() const { return frame_.Controller(); }
  void SetController(TwwController* controller) { frame_.SetController(controller); }
  virtual bool IsTransparent() const { return frame_.IsTransparentFrameActive(); }
  int GutterWidth() const { return gutter_; }  // from the outside of the border to the text
  void SetGutterWidth(int pixels) { gutter_ = pixels, UpdateFormattingRect(); }
  int TextMargin() const { return text_margin_; }  // above 0 in place of that, on all sides
  void SetTextMargin(int pixels) { text_margin_ = pixels, UpdateFormattingRect(); }
  int Padding() const { return padding_; }  // more on all sides; published as BorderWidth
  void SetPadding(int pixels) { padding_ = pixels, UpdateFormattingRect(); }
  void UpdateFormattingRect();  // after a change of PrintMargins or of the printer's paper

  bool AutoSelect() const { return auto_select_; }  // everything, when it is entered
  void SetAutoSelect(bool value) { auto_select_ = value; }
  int RichEditVersion() const { return version_; }  // 1: without highlights and the spacing of paragraphs
  void SetRichEditVersion(int version) { version_ = version; }
  int MSVersion() const { return ms_version_; }  // stored only: there is one kind of window
  void SetMSVersion(int version) { ms_version_ = version; }

  // --- Formats and the popup menu (commands.cpp) -----------------------------------------------------------
  TTextAttributes SelAttributes() { return TTextAttributes(*this); }
  void SetSelFontStyle(TFontStyle style, bool value);
  void SetSelFont(const std::string& name, double points, TColor color, TFontStyles style);  // clNone leaves the colour
  int GetCharsetOfFont(const std::string& name) const;

  TColor HighlightColor() const { return highlight_color_; }
  void SetHighlightColor(TColor color) { highlight_color_ = color; }
  TColor GetSelBackColor() const;      // without a highlight, the control's own
  void SetSelBackColor(TColor color);  // or NoHighlight; drops the selection, so that it shows
  virtual void CleanHighlight();

  void SetSelBullet(bool value);  // with the hanging indent that a bullet brings along
  void GetParagraphIndents(int& offset, int& right_indent, int& start_indent) const;
  void GetParagraphFormat(TParaFormat& format) const { format = SelParagraph(); }

  // Only `parts`. The alignment is one of the paragraph dialog's international texts; any other centres.
  void SetParagraphFormat(TwwParagraphParts parts, const std::string& alignment, bool bullet = false, int offset = 0,
                          int right_indent = 0, int start_indent = 0, const std::vector<int>& tabs = {},
                          int space_before = 0, int space_after = 0, int line_spacing = 0,
                          int line_spacing_rule = lsSingle);

  bool HasSelection() const { return SelLength() > 0; }
  bool CanPaste() const;  // as the window says; but the text beside a bitmap counts only when a metafile comes with it

  // The control's own menu is its PopupMenu until it is given another.
  TwwRichEditPopupOptions PopupOptions() const { return popup_options_; }
  void SetPopupOptions(TwwRichEditPopupOptions options) { popup_options_ = options; }

  virtual void ExecuteFontDialog();
  virtual bool ExecuteParagraphDialog();
  virtual bool ExecuteTabDialog();
  virtual bool SpellCheck() { return true; }  // for a descendant that has a checker

  // With AutoURLDetect a click on a link opens it: pages and letters only (OpenLink).
  TwwRichURLOpenEvent OnURLOpen;

  // --- Measurements, in MeasurementUnits: 0.75'' or 2 cm ---------------------------------------------------
  TwwMeasurementUnits MeasurementUnits() const { return units_; }
  void SetMeasurementUnits(TwwMeasurementUnits units) { units_ = units, UpdateFormattingRect(); }
  double UnitsPerInch() const { return units_ == muCentimeters ? CentimetersPerInch : 1; }
  std::string FormatMeasurement(double value) const;
  std::string FormatMeasurementRounded(int steps, double value) const;  // to a unit; 0: eighths, or twentieths of a cm
  static std::optional<double> MeasurementNumber(std::string_view text);  // without its unit; nothing: it is none
  int MeasurementToTwips(std::string_view text) const;                    // raises EConvertError
  int UnitsToTwips(double value) const;
  double TwipsToMeasurement(int twips) const;  // to hundredths

  // --- Find and replace (find.cpp) -------------------------------------------------------------------------
  virtual void ExecuteFindDialog();
  virtual void ExecuteReplaceDialog();
  virtual void FindNext();
  virtual void ReplaceNext();
  void FindAndReplace(TFindDialog& dialog, bool replace, const std::u16string& replacement);
  bool HasFindText() const { return !search_->LastText().empty(); }
  TFindDialog& FindDialog() const { return search_->FindDialog(); }
  TReplaceDialog& ReplaceDialog() const { return search_->ReplaceDialog(); }

  // The first match from the selection's start on; the caret stands behind the replacement.
  virtual bool ReplaceText(const std::string& text, const std::string& replace_with, TSet<TSearchOption> options);
  // Backwards: the last match between the two places; -1: none.
  virtual int SearchText(const std::string& text, int start, int length, TSet<TSearchOption> options);

  // --- Printing (printing.cpp) -----------------------------------------------------------------------------
  TwwPrintMargins& PrintMargins() { return print_margins_; }
  TwwRTFHeaderFooter& PrintHeader() { return print_header_; }
  TwwRTFHeaderFooter& PrintFooter() { return print_footer_; }
  const std::string& PrintJobName() const { return print_job_name_; }
  void SetPrintJobName(const std::string& name) { print_job_name_ = name; }
  int PrintPageSize() const { return print_page_size_; }  // a TPaperSize; it holds with the printer's width
  void SetPrintPageSize(int code);
  TwwRichEditWidth EditWidth() const { return edit_width_; }
  void SetEditWidth(TwwRichEditWidth width);
  const TRect& PageRect() const { return page_rect_; }  // in place of the margins: pixels at 96 dpi on the sheet
  void SetPageRect(const TRect& rect) { page_rect_ = rect; }

  bool UsePrinterWidth() const;  // lines break as on paper; never without an installed printer
  void ApplyPaperSize();
  TRect GetPrintMarginRect() const;  // in twips, from the corner of what the printer can reach
  double PageTextInches() const;     // the sheet's width without the margins

  // On Printer(), as one document. A failure raises, and prints nothing.
  virtual void Print(const std::string& caption);
  int PageCount() const { return page_count_; }             // of the last one; the handlers below know it already
  virtual bool PrintViaWord(const std::string& file_name);  // inside that file, if any. False: there is no such program

  TwwRTFDrawHeaderFooter OnPrintHeader, OnPrintFooter;  // one that raises costs its band on that page only

  // --- Embedded objects (embedded_object.cpp) --------------------------------------------------------------
  TwwRichEditOleOptions OleOptions() const { return ole_options_; }
  void SetOleOptions(TwwRichEditOleOptions options) { ole_options_ = options; }
  const std::string& Title() const { return title_; }  // of the document, for an object's dialog
  void SetTitle(const std::string& title) { title_ = title; }
  bool HasObjectServer() const { return ObjectServer() && !ole_options_.Has(reoDisableOLE); }

  virtual bool InsertObject();
  virtual bool ObjectProperties();
  void DoObjectVerb(int verb);  // above 0: that place among the menu's verbs. Else a verb's number
  TPopupMenu* GetPopupMenu();   // with the items of the selected object

  // --- The full-window editor (editor_launch.cpp) ----------------------------------------------------------
  // Works on a copy. True: closed with OK; text, margins and paper have been taken over. While the text cannot be taken
  // over, the editor says why and stays open.
  virtual bool ExecuteEditor();

  TwwRichEditOptions EditorOptions() const { return editor_options_; }
  void SetEditorOptions(TwwRichEditOptions options) { editor_options_ = options; }
  const std::string& EditorCaption() const { return editor_caption_; }
  void SetEditorCaption(const std::string& caption) { editor_caption_ = caption; }
  TwwFormPosition& EditorPosition() { return editor_position_; }  // what is 0 is left to the editor

  // Hidden here, and lent to the editor's tool bar while it is open.
  TSpeedButton* UserSpeedButton1() const { return user_buttons_[0].Get(); }
  void SetUserSpeedButton1(TSpeedButton* button) { SetUserButton(0, button); }
  TSpeedButton* UserSpeedButton2() const { return user_buttons_[1].Get(); }
  void SetUserSpeedButton2(TSpeedButton* button) { SetUserButton(1, button); }

  virtual void DoCreateDialog(TForm* form) { OnCreateDialog(form); }  // before it shows
  virtual void DoInitDialog(TForm* form) { OnInitDialog(form); }      // when it has arranged itself
  virtual void DoCloseDialog(TForm* form) { OnCloseDialog(form); }
  TwwOnRichEditDlgEvent OnCreateDialog, OnInitDialog, OnCloseDialog;
  TwwRTFNotifyEvent OnMenuLoadClick, OnMenuSaveAsClick, OnMenuPrintClick, OnMenuSaveAndExitClick;

  void WndProc(TMessage& message) override;
  void WideTextInput(std::u16string_view text) override;
  void Loaded() override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;
  bool Stores(std::string_view property) const override;

 protected:
  virtual void CreateDialogs();
  virtual void CreatePopupItems();
  virtual void DoURLOpen(const std::string& link, bool& use_default) { OnURLOpen(this, link, use_default); }
  virtual void DoPrintHeader(TRect rect, int page, std::string& left, std::string& center, std::string& right,
                             bool& do_default) {
    OnPrintHeader(this, rect, page, left, center, right, do_default);
  }
  virtual void DoPrintFooter(TRect rect, int page, std::string& left, std::string& center, std::string& right,
                             bool& do_default) {
    OnPrintFooter(this, rect, page, left, center, right, do_default);
  }

  // The text could be changed, but only the program may begin an edit, and it has not.
  virtual bool IsEditBlocked() const { return false; }
  // False: what is stored holds more than the text shows, and the user wants it kept.
  virtual bool MayOverwrite() { return true; }
  // Makes the editor's text the control's own. Raises when that can't be, with nothing changed.
  virtual void TakeEditedText(TwwCustomRichEdit& edited);

  TRichText ReadBytes(std::string_view bytes, TRtfResult* result = nullptr) const;
  void LoadQuietly(TRichText text);

  // The text goes where only so many characters of Windows-1252 fit, two for a line's end. 0: it is kept as RTF.
  void SetNarrowSize(int size) { narrow_size_ = size; }
  std::string NarrowText(const TRichText& text) const;  // raises EConvertError when it does not fit there

  bool AcceptInput(TRichText& text) override;
  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  void Resize() override;
  void CreateWnd() override;
  void Scroll(bool vertical, TScrollCode code, int position) override;
  void Enter() override;
  void Exit() override;
  void MouseEnter() override;
  void MouseLeave() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

  bool loading_ = false;  // what changes now is no editing

 private:
  friend class TRichSearch;
  friend class TwwRichEditForm;
  friend void CopyRichEditContents(TwwCustomRichEdit& source, TCustomRichEdit& dest);

  TRect WindowMargins() const;
  void SetUserButton(int index, TSpeedButton* button);

  void PopupMenuPopup(TObject*);
  void RunPopupCommand(TwwRichEditPopupOption command, bool checked);
  void OpenLinkAt(TPoint point);

  TRect PrintArea() const;
  void PrintBand(bool header, const TRect& area, int page);

  bool SelectObject();
  void ObjectSaved(const std::string& before, const std::string& group);
  void InsertObjectGroup(const std::string& group);
  void OpenSelectedObject();

  TwwCustomRichEdit& CreateEditorEdit(TwwRichEditForm& form);
  void PlaceEditor(TwwRichEditForm& form);

  TwwRichEditStrings lines_{*this};
  TwwEditFrame frame_{this};
  std::optional<std::string> described_data_;
  std::string ime_mode_, ime_name_;
  int gutter_ = 3, text_margin_ = 0, padding_ = 0, version_ = 2, ms_version_ = 3, narrow_size_ = 0;
  bool plain_text_ = false, auto_select_ = false;

  TPopupMenu* popup_ = nullptr;
  TFontDialog* font_dialog_ = nullptr;
  TwwRichEditPopupOptions popup_options_ = DefaultPopupOptions;
  TwwMeasurementUnits units_ = muInches;
  TColor highlight_color_ = clYellow;
  std::optional<TTextRange> pressed_link_;
  std::unique_ptr<TRichSearch> search_;

  TwwPrintMargins print_margins_;
  TwwRTFHeaderFooter print_header_, print_footer_;
  std::string print_job_name_;
  TRect page_rect_;
  TwwRichEditWidth edit_width_ = rewWindowSize;
  int print_page_size_ = 1, page_count_ = 0;

  TwwRichEditOleOptions ole_options_{reoAdjustPopupMenu};
  std::string title_;
  std::shared_ptr<TEmbeddedObject> selected_object_;
  std::vector<TRef<TMenuItem>> object_items_;

  TwwRichEditOptions editor_options_ = DefaultEditorOptions;
  std::string editor_caption_ = "Edit Rich Text";
  TwwFormPosition editor_position_;
  TRef<TSpeedButton> user_buttons_[2];
  bool editor_open_ = false;
};

// Replaces all of `dest` with the text and formats of `source`, or of its field while that is not loaded.
void CopyRichEditContents(TwwCustomRichEdit& source, TCustomRichEdit& dest);
