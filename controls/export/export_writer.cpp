/*
 * Puts an export's output on the clipboard and brings line ends to one form.
 */
#include "controls/export/export_writer.h"

#include <new>

#include "platform/core/text.h"
#include "platform/ui/clipboard.h"
#include "platform/widgets/dialogs.h"

void TwwExportWriter::ToClipboard(const std::string& output) const { SetClipboardText(output); }

void TwwExportWriter::ToClipboardAs(const std::string& format, const std::string& output, const std::string& text) {
  try {
    // The text goes first because it replaces the clipboard's content; the format is then added
    // beside it.
    SetClipboardText(text);
    AddClipboardData(format, output);
  } catch (const std::bad_alloc&) {
    // Leaves no half-filled clipboard behind.
    SetClipboardText("");
    MessageDlg("Global Alloc failed!", mtError, {mrOk});
  }
}

std::string ReplaceLineEnds(std::string text, std::string_view with) {
  if (text.find('\n') == std::string::npos && text.find('\r') == std::string::npos) return text;
  // Pairs go first, so that "\r\n" counts as one line end, not two.
  return ReplaceText(ReplaceText(ReplaceText(text, "\r\n", "\n"), "\r", "\n"), "\n", with);
}
