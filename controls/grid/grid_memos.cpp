// What cells say, above all those of memos, and the windows for long texts.
#include "controls/grid/data_grid.h"
#include "controls/grid/grid_keys.h"
#include "controls/grid/memo_dialog.h"
#include "controls/services/cell_control.h"
#include "controls/services/field_texts.h"
#include "platform/core/text.h"

namespace {

constexpr int MemoRead = 65536;  // bytes, for rich text says much before its first word

// Gives an empty string for a field that is null or no blob, and otherwise no more than MemoRead
// bytes, so a long value comes back cut off.
std::string MemoBeginning(TField& field) {
  auto* blob = dynamic_cast<TBlobField*>(&field);
  if (!blob || field.IsNull()) return {};
  std::string bytes(MemoRead, '\0');
  const int read = field.DataSet()->CreateBlobStream(*blob, bmRead)->Read(bytes.data(), MemoRead);
  bytes.resize(static_cast<std::size_t>(std::max(read, 0)));
  return bytes;
}

}  // namespace

std::string TwwDBGrid::GetCellDisplayText(int data_col) {
  TField* field = Fields(data_col);
  if (!field) return {};
  if (IsMemoCell(data_col)) {
    const bool rich = IsRichTextColumn(data_col);
    // Without records there is nothing to read, except while the first one is being inserted.
    if (field->DataSet()->IsEmpty() && field->DataSet()->State() != dsInsert) return {};
    if (!rich && !memo_attributes_.Has(mGridShow)) return "(Memo)";
    try {
      // Cut off for rich text alone, and then only without load_all_rtf_; a plain memo is read
      // whole. A text that cannot be read shows as "(Memo)" and does not stop the painting.
      return RichTextToPlainText(rich && !load_all_rtf_ ? MemoBeginning(*field) : field->AsString());
    } catch (const Exception&) {
      return "(Memo)";
    }
  }
  const TwwColumn& column = GetColumn(data_col);
  if (column.ControlKind() == "URL-Link") {
    std::string text, link;
    SplitURLLink(field->AsString(), text, link);
    return text;
  }
  // A control may show something else than the value stored, such as a name for a code. If it has
  // no text for this value, the field's own display text is used.
  std::string text;
  if (auto* control = dynamic_cast<TwwCellControl*>(column.Control());
      control && control->GetMappedDisplayText(field->AsString(), text))
    return text;
  return field->DisplayText();
}

// --- Windows -----------------------------------------------------------------------------------------------

void TwwDBGrid::SetMemoAttributes(TwwMemoAttributes attributes) {
  memo_attributes_ = attributes;
  Invalidate();
}

void TwwDBGrid::ShowMemoDialog() { ShowMemoOf(GetCurrentDataCol()); }

void TwwDBGrid::ShowMemoOf(int data_col) {
  // Two watches, since they guard different things: after a change of columns the dialog does not
  // open but OnMemoClose is still called; after the grid's end nothing more may be touched.
  const TUndisturbed still(this, Rearrangements()), alive(this);
  TField* field = Fields(data_col);
  if (!field || memo_attributes_.Has(mDisableDialog)) return;
  // The dialog has no owner, so TOwned frees it, also when a handler throws.
  TOwned<TwwMemoDialog> dialog(new TwwMemoDialog(nullptr));
  TwwMemoAttributes attributes = memo_attributes_;
  // Viewing remains possible where writing is not: a read-only grid, field or column adds
  // mViewOnly to a copy, and memo_attributes_ stays as set.
  if (!CanEditGrid() || field->ReadOnly() || GetColumn(data_col).ReadOnly()) attributes += {mViewOnly};
  dialog->SetDataSource(DataSource());
  dialog->SetDataField(field->FieldName());
  dialog->SetMemoAttributes(attributes);
  dialog->SetCaption(ReplaceText(field->DisplayLabel(), "~", " "));
  dialog->Font() = Font();
  dialog->SetDlgLeft(-1);
  OnMemoOpen(this, dialog.get());
  const bool confirmed = still && dialog->Execute();
  if (!alive) return;
  OnMemoClose(this, !confirmed);
  InvalidateCurrentRow();
  HideEditor();
}

// A rich text's control has a window for long texts, which F2 opens.
void TwwDBGrid::OpenRichText(int data_col) {
  if (!IsRichTextColumn(data_col) || !cell_control_) return;
  TwwGridKeys::Press(*cell_control_.Get(), VK_F2);
  // The key may have changed the text, so the cell is painted again.
  InvalidateCell(Col(), Row());
}
