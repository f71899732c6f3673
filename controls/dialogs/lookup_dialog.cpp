#include "controls/dialogs/lookup_dialog.h"

#include "controls/services/field_settings.h"
#include "controls/services/index_search.h"
#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"

PUBLISHED(TwwLookupDlg) {
  COMPONENTS(DataSource, SearchEdit, SearchByCombo, Grid, SearchCharLabel, SearchByLabel, StatusLabel, OKBtn, CancelBtn,
             UserButton1, UserButton2);
  HANDLERS(FormShow, FormKeyDown, SearchEditKeyDown, DataChange, GridDblClick, GridCalcTitleAttributes, OKBtnClick,
           UserButtonClick);
}

namespace {

constexpr int Margin = 16, Gap = 8, LeastWidth = 380, LeastHeight = 170;

void CopyLines(const TStrings* source, TStrings& target) {
  if (source) target.Assign(*source);
}

}  // namespace

bool ExecuteLookupDlg(TComponent& control, const TStrings& selected, TDataSet& table,
                      const TwwLookupDlgSettings& settings) {
  if (!table.Active()) return false;
  const TOwned<TwwLookupDlg> form(New<TwwLookupDlg>(nullptr));
  form->settings_ = settings;
  form->DataSource->SetDataSet(&table);
  form->SetTexts();
  form->SetUpGrid(control, selected);
  form->SetUpSearch();
  form->Arrange();
  form->settings_.OnInitDialog(form.get());
  const bool chosen = form->ShowModal() == mrOk;
  form->settings_.OnCloseDialog(form.get());
  return chosen && form->Table();
}

TDataSet* TwwLookupDlg::Table() const {
  TDataSet* table = DataSource->DataSet();
  return table && table->Active() ? table : nullptr;
}

// --- Setting up ------------------------------------------------------------------------------------------------------

void TwwLookupDlg::SetTexts() {
  const TwwSearchDialogIntl& texts = GlobalIntl().SearchDialog();
  SetCaption(settings_.Caption);
  SearchCharLabel->SetCaption(texts.SearchCharLabel);
  SearchEdit->SetHint(texts.SearchCharHint);
  SearchByLabel->SetCaption(texts.SearchByLabel);
  SearchByCombo->SetHint(texts.SearchByHint);
  OKBtn->SetCaption(GlobalIntl().BtnOKCaption());
  CancelBtn->SetCaption(GlobalIntl().BtnCancelCaption());
  UserButton1->SetCaption(settings_.UserButton1Caption);
  UserButton2->SetCaption(settings_.UserButton2Caption);
}

void TwwLookupDlg::SetUpGrid(const TComponent& control, const TStrings& selected) {
  TwwDBGridOptions options = settings_.GridOptions;
  if (settings_.Options.Has(opDisableReorderColumns)) options -= {dgColumnResize};
  Grid->SetOptions(options);
  Grid->SetColor(settings_.GridColor);
  Grid->SetTitleAlignment(settings_.GridTitleAlignment);
  Grid->SetControlInfoInDataset(GetControlInfoInDataSetProperty(&control));
  Grid->SetPictureMaskFromDataSet(GetPictureMaskFromDataSetProperty(&control));
  CopyLines(GetControlTypeProperty(&control), Grid->ControlType());
  CopyLines(GetPictureMasksProperty(&control), Grid->PictureMasks());
  Grid->SetUseTFields(settings_.UseTFields);
  if (selected.Count() == 0) {
    FieldsToSelected(*Table(), Grid->Selected());
  } else {
    if (settings_.UseTFields) ApplySelectedToFields(*Table(), selected);
    Grid->Selected().Assign(selected);
  }
  Grid->SetDataSource(DataSource);
  if (settings_.Options.Has(opFixFirstColumn) && Grid->Selected().Count() > 1) Grid->SetFixedCols(1);
}

void TwwLookupDlg::SetUpSearch() {
  auto* indexes = GetObjectPropertyByName<TIndexDefs>(Table(), "IndexDefs");
  if (indexes) indexes->Update();
  const bool sorts =
      settings_.Options.Has(opShowSearchBy) && indexes && indexes->Count() > 0 && !Table()->GetDataSource();
  SearchByLabel->SetVisible(sorts);
  SearchByCombo->SetVisible(sorts);
  if (sorts) {
    SearchByCombo->SetDataSource(DataSource);
    SearchByCombo->FillIndexList(Grid);
    SearchByCombo->OnChange = {this, &TwwLookupDlg::SortChange};
  }
  SearchEdit->SetCharCase(settings_.CharCase);
  SearchEdit->SetDataSource(DataSource);
  ChooseSearchField();
}

void TwwLookupDlg::ChooseSearchField() {
  const TStrings& columns = Grid->Selected();
  if (!Table() || columns.Count() == 0) return;
  std::string name(GetSelectedPart(columns, 0, spFieldName));
  for (int i = 0; i < columns.Count(); ++i) {
    const std::string column(GetSelectedPart(columns, i, spFieldName));
    if (FieldsMapToIndex(*Table(), column, false) || FieldsMapToIndex(*Table(), column, true)) name = column;
  }
  SearchEdit->SetSearchField(name);
  if (!settings_.PictureMaskFromField) return;
  const TFieldPictureMask mask = GetFieldPictureMask(GetPictureMaskSource(*Grid, Table()), name);
  SearchEdit->SetPictureMask(mask.Mask);
  SearchEdit->SetPictureMaskAutoFill(mask.AutoFill);
}

// Gives the room of controls that do not show to the grid and the search field.
void TwwLookupDlg::Arrange() {
  bool buttons = false;
  for (TButton* button : {OKBtn, CancelBtn, UserButton1, UserButton2}) {
    const bool own = button == OKBtn || button == CancelBtn;
    button->SetVisible(own ? settings_.Options.Has(opShowOKCancel) : !button->Caption().empty());
    buttons |= button->Visible();
  }
  StatusLabel->SetVisible(settings_.Options.Has(opShowStatusBar));

  // The dialog still has the size of its description. The anchors keep these distances when it gets its own below.
  const int right = buttons ? Grid->BoundsRect().Right : ClientWidth() - Margin;
  SearchByCombo->SetLeft(right - SearchByCombo->Width());
  SearchByLabel->SetLeft(SearchByCombo->Left());
  SearchEdit->SetWidth((SearchByCombo->Visible() ? SearchByCombo->Left() - Gap : right) - Margin);
  SearchCharLabel->SetWidth(SearchEdit->Width());
  const int bottom = StatusLabel->Visible() ? StatusLabel->Top() - 4 : ClientHeight() - Margin;
  Grid->SetBounds(Margin, Grid->Top(), right - Margin, bottom - Grid->Top());
  StatusLabel->SetWidth(Grid->Width());

  int columns = 2 * TMetrics::ScrollBar;  // with the indicator
  for (int i = 0; i < Grid->Selected().Count(); ++i)
    columns += GetSelectedWidth(Grid->Selected(), i, 10) * TextWidth(Grid->Font(), "0") + 5;
  const TRect screen = Screen().WorkArea();
  const auto limited = [](int wanted, int most, int least) {
    return std::max(most > 0 ? std::min(wanted, most) : wanted, least);
  };
  const int wanted = std::max(columns + ClientWidth() - Grid->Width(), ClientWidth());
  SetBounds(Left(), Top(), limited(std::min(wanted, screen.Width() - 2 * Margin), settings_.MaxWidth, LeastWidth),
            limited(screen.Height() * 2 / 3, settings_.MaxHeight, LeastHeight));
  if (SearchEdit->Width() < SearchByCombo->Width())
    SearchCharLabel->SetCaption(GlobalIntl().SearchDialog().SearchCharShortLabel);
}

// --- At work ---------------------------------------------------------------------------------------------------------

void TwwLookupDlg::FormShow(TObject*) {
  SetActiveControl(SearchEdit);
  if (settings_.SearchText.empty()) return;
  SearchEdit->SetText(settings_.SearchText);
  const int end = static_cast<int>(settings_.SearchText.size());
  SearchEdit->SetSelection(end, end);
  SearchEdit->FlushSearch();  // a search that came later would take the user away from what she chooses next
}

// Enter and Escape end the dialog also when it shows no buttons for them.
void TwwLookupDlg::FormKeyDown(TObject*, int& key, TShiftState shift) {
  if (!shift.Empty() || SearchByCombo->IsDroppedDown() || Grid->EditorMode() || !Table()) return;
  if (key == VK_RETURN && !dynamic_cast<TButton*>(ActiveControl()))
    OKBtnClick(this);
  else if (key == VK_ESCAPE)
    SetModalResult(mrCancel);
  else
    return;
  key = 0;
}

// While one types, these keys go through the list.
void TwwLookupDlg::SearchEditKeyDown(TObject*, int& key, TShiftState shift) {
  const int page = std::max(Grid->RowsThatFit() - 1, 1);
  const int rows = key == VK_UP ? -1 : key == VK_DOWN ? 1 : key == VK_PRIOR ? -page : key == VK_NEXT ? page : 0;
  if (rows == 0 || !shift.Empty() || !Table()) return;
  Table()->MoveBy(rows);
  key = 0;
}

void TwwLookupDlg::DataChange(TObject*, TField*) {
  TDataSet* table = Table();
  const bool some = table && !table->IsEmpty();
  OKBtn->SetEnabled(some);
  if (!settings_.Options.Has(opShowStatusBar)) return;
  const TwwSearchDialogIntl& texts = GlobalIntl().SearchDialog();
  const bool numbered = some && table->IsSequenced() && table->RecNo() > 0;
  StatusLabel->SetCaption(
      numbered ? Format("%s %d %s %d", texts.StatusRecLabel, table->RecNo(), texts.StatusOfLabel, table->RecordCount())
               : "");
}

void TwwLookupDlg::SortChange(TObject*) {
  SearchEdit->Clear();
  ChooseSearchField();
  settings_.OnSortChange(this);
}

void TwwLookupDlg::GridDblClick(TObject*) {
  const TPoint at = Grid->ScreenToClient(CursorPos());
  if (Grid->MouseCoord(at.X, at.Y).Y >= Grid->TitleOffset()) OKBtnClick(this);
}

void TwwLookupDlg::GridCalcTitleAttributes(TObject*, const std::string& field, TFont&, TBrush&, TAlignment& alignment) {
  if (settings_.GridTitleAlignment == taLeftJustify) alignment = Grid->GetFieldAlignment(field);
}

void TwwLookupDlg::OKBtnClick(TObject*) {
  if (ActiveControl() != Grid) SearchEdit->FlushSearch();
  if (Table()) Table()->CheckBrowseMode();
  if (Table() && !Table()->IsEmpty()) SetModalResult(mrOk);
}

void TwwLookupDlg::UserButtonClick(TObject* sender) {
  (sender == UserButton1 ? settings_.OnUserButton1Click : settings_.OnUserButton2Click)(this, DataSource->DataSet());
}
