// How the columns of a TwwDBGrid and the fields of its dataset follow each other, with UseTFields.
#include "controls/grid/data_grid.h"
#include "controls/services/field_settings.h"
#include "controls/services/lookup_fields.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/ui/form.h"

void TwwDBGrid::Loaded() {
  const TBusy busy(this);
  if (const TCustomForm* form = ParentForm(this)) ini_.FormName = form->Name();
  inherited::Loaded();
  TMeanwhile opening(opening_, true);
  InitLayout();
}

void TwwDBGrid::DataLinkActiveChanged(bool active) {
  TMeanwhile opening(opening_, true);
  selection_.ForgetLost();
  inherited::DataLinkActiveChanged(active);
  if (active) InitLayout();
}

void TwwDBGrid::InitLayout() {
  TDataSet* dataset = DataLink()->DataSet();
  if (Is(csLoading) || Is(csDestroying)) return;
  if (!HandleAllocated()) AttachCellControls();  // those of a grid that is still hidden, too
  if (!DataLink()->Active()) return;
  if (ControlInfoInDataset()) PruneLookupLists(*dataset);
  const auto& fields = dataset->Fields();
  const bool calculates = std::any_of(fields.begin(), fields.end(), [](auto* field) { return field->Calculated(); });
  if (Selected().Count() > 0 && !calculates) SelectedChanged();
}

void TwwDBGrid::SelectedChanged() {
  TDataSet* dataset = DataLink()->DataSet();
  bool shows = false;  // lines of fields that there are no more would leave nothing
  for (int i = 0; DataLink()->Active() && i < Selected().Count(); ++i)
    shows = shows || dataset->FindField(GetSelectedPart(Selected(), i, spFieldName));
  if (UseTFields() && shows) {
    try {
      TControlsDisabled disabled(*dataset);
      ApplySelectedToFields(*dataset, Selected());
    } catch (const EConvertError&) {
      // A width that is no number: the fields stay as they are.
    }
  }
  inherited::SelectedChanged();
}

// The lines follow what has become of the fields, so that columns are the same when the dataset opens again.
void TwwDBGrid::SyncSelectedFromFields() {
  if (!UseTFields() || opening_ || !DataLink()->Active() || Selected().Count() == 0) return;
  TStrings lines;
  for (int i = 0; i < FieldCount() && Fields(i); ++i) {
    const TField& field = *Fields(i);
    std::string line = field.FieldName() + '\t' + std::to_string(field.DisplayWidth()) + '\t' + field.DisplayLabel();
    if (const int old = FindSelectedField(&Selected(), field.FieldName()); old >= 0)
      for (const TSelectedPart part : {spReadOnly, spGroup})
        if (static_cast<int>(Split(Selected()[old], '\t').size()) > part)
          line += '\t' + GetSelectedPart(Selected(), old, part);
    lines.Add(line);
  }
  if (lines.Count() > 0 && lines.Text() != Selected().Text()) WriteSelected(lines);
}

void TwwDBGrid::SetFixedCols(int count) {
  if (count < 0 || count == user_fixed_cols_) return;
  user_fixed_cols_ = count;
  LayoutChanged();
}

void TwwDBGrid::LayoutChanged() {
  const TBusy busy(this);
  inherited::LayoutChanged();
  ShowCustomControl();
}

void TwwDBGrid::UpdateColumnWidths() {
  SyncSelectedFromFields();
  AttachCellControls();
  inherited::UpdateColumnWidths();
  AssignCellControls();
  NoteFieldLayout();
}
