// What a rich edit hands to the full-window editor, and what it takes back.
#include "controls/richedit/editor_form.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

// Makes the editor's control from the nearest class that can be created, beginning with this one's
// own. The form owns it and frees it. The first group of settings is the same for every editor,
// the second is copied from this control, so a new property that should hold in the editor has to
// be added there. The text itself is not copied here.
TwwCustomRichEdit& TwwCustomRichEdit::CreateEditorEdit(TwwRichEditForm& form) {
  // A descendant that does not publish itself has no creator of its own.
  TObject* created = nullptr;
  for (const TClass* type = &ClassType(); !created; type = type->Parent()) created = type->Create(&form);
  auto& edit = static_cast<TwwCustomRichEdit&>(*created);
  edit.SetName("RichEdit1");
  edit.SetParent(&form);
  edit.SetScrollBars(ssVertical);
  edit.SetHideScrollBars(false);
  edit.SetHideSelection(false);
  edit.SetWantTabs(true);
  edit.SetWantReturns(true);
  edit.SetPopupOptions({rpoPopupCut, rpoPopupCopy, rpoPopupPaste, rpoPopupFont, rpoPopupBullet, rpoPopupParagraph});

  edit.SetOleOptions(ole_options_);
  edit.SetWordWrap(WordWrap());
  edit.SetEditWidth(edit_width_);
  edit.PrintMargins().Assign(print_margins_);
  edit.SetMeasurementUnits(units_);
  edit.PrintHeader().Assign(print_header_);
  edit.PrintFooter().Assign(print_footer_);
  edit.SetPrintPageSize(print_page_size_);
  edit.SetHighlightColor(highlight_color_);
  edit.SetMaxLength(MaxLength());
  edit.SetNarrowSize(narrow_size_);
  edit.SetAutoURLDetect(AutoURLDetect());
  edit.SetEditorOptions(editor_options_);
  edit.Font() = Font();
  // Without the option the editor keeps its default background, whatever the color of this control
  // is.
  if (editor_options_.Has(reoUseBackColor)) edit.SetColor(Color());
  edit.OnPrintHeader = OnPrintHeader;
  edit.OnPrintFooter = OnPrintFooter;
  edit.OnInitDialog = OnInitDialog;
  edit.OnURLOpen = OnURLOpen;
  return edit;
}

// Only values above 0 count as given, so a left or top of 0 means centered and not the edge of the
// screen. A width of 800 in a work area 1920 wide gives (1920 - 800) / 2 = 560.
void TwwCustomRichEdit::PlaceEditor(TwwRichEditForm& form) {
  const TwwFormPosition& wanted = editor_position_;
  const TRect area = Screen().WorkArea();
  const int width = wanted.Width() > 0 ? wanted.Width() : form.Width();
  const int height = wanted.Height() > 0 ? wanted.Height() : form.Height();
  form.SetBounds(wanted.Left() > 0 ? wanted.Left() : area.Left + (area.Width() - width) / 2,
                 wanted.Top() > 0 ? wanted.Top() : area.Top + (area.Height() - height) / 2, width, height);
}

void TwwCustomRichEdit::TakeEditedText(TwwCustomRichEdit& edited) {
  // Comes before the copy, so that an error raised here, as by a locked record, leaves the old
  // text untouched.
  StartEdit();
  CopyRichEditContents(edited, *this);
}

bool TwwCustomRichEdit::ExecuteEditor() {
  // Handlers run while the editor is open and could ask for it again; the nested call gets false.
  if (editor_open_) return false;
  TBusy busy(this);
  const TMeanwhile open(editor_open_, true);
  LoadMemo();
  // Asked after LoadMemo, so that it holds for the text that is about to be shown.
  const bool read_only = GetReadOnly() || ReadOnly() || IsEditBlocked() || !MayOverwrite();
  if (Is(csDestroying)) return false;

  TOwned<TwwRichEditForm> form(New<TwwRichEditForm>(nullptr));
  TwwCustomRichEdit& edit = CreateEditorEdit(*form);
  SetProperty(edit, "ReadOnly", read_only);  // the one of its class
  form->SetCaption(editor_caption_);
  PlaceEditor(*form);
  form->Attach(*this, edit);
  // The form is complete by now, so a handler can change its caption, place and controls and have
  // the last word.
  DoCreateDialog(form.get());
  const bool confirmed = form->ShowModal() == mrOk && !Is(csDestroying);
  // The control may be destroyed while the editor is open, and then none of its members may be
  // written.
  if (Is(csDestroying)) return false;

  // Read before the close handler runs, so what that does to the editor no longer counts as a
  // change by the user.
  const bool modified = confirmed && edit.Modified();
  DoCloseDialog(form.get());
  if (modified) SetModified(true);
  // Also without a change of text, for margins and paper do not make the text modified.
  if (confirmed) {
    print_margins_.Assign(edit.PrintMargins());
    SetPrintPageSize(edit.PrintPageSize());
  }
  return confirmed;
}
