#include "controls/graphic/label.h"

#include "platform/core/published.h"
#include "platform/ui/win_control.h"

PUBLISHED(TfcLabel) {
  PROPERTY(AutoSize, true);
  PROPERTY(DataField, "");
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(FocusControl, TValue(static_cast<TObject*>(nullptr)));
  OBJECT(TextOptions);
  UNSTORED(ShowAccelChar);
  PROPERTY(Transparent, false);
}

TfcLabel::TfcLabel(TComponent* owner)
    : TGraphicControl(owner),
      text_options_(Font(), {[this] { Invalidate(); }, [this] { AdjustBounds(); }, [this] { return Enabled(); },
                             [this](TAlignment side) { return SideOf(side); }}) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque, csReplicatable});
  link_.OnDataChange = {this, &TfcLabel::DataChange};
}

void TfcLabel::SetAutoSize(bool value) {
  if (value == auto_size_) return;
  if (value && link_.DataSourceFixed) throw EDatabaseError("Operation not allowed in a DBCtrlGrid");
  auto_size_ = value;
  AdjustBounds();
  Invalidate();
}

void TfcLabel::SetTransparent(bool value) {
  if (value == Transparent()) return;
  SetControlStyle(value ? ControlStyle() - TControlStyle{csOpaque} : ControlStyle() + TControlStyle{csOpaque});
  Invalidate();
}

void TfcLabel::SetFocusControl(TWinControl* control) {
  focus_control_ = control;
  if (control) control->FreeNotification(this);
}

void TfcLabel::SetDataSource(TDataSource* source) {
  if (!(link_.DataSourceFixed && Is(csLoading))) link_.SetDataSource(source);
  if (source) source->FreeNotification(this);
}

void TfcLabel::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation != opRemove) return;
  if (component == focus_control_) focus_control_ = nullptr;
  if (component == link_.DataSource()) link_.SetDataSource(nullptr);
}

void TfcLabel::Loaded() {
  inherited::Loaded();
  AdjustBounds();
}

// --- Text ----------------------------------------------------------------------------------------------------------

std::string TfcLabel::GetFieldText() const {
  const TField* field = link_.Field();
  if (!field) return Caption();
  return field->DataType() == ftMemo ? field->AsString() : field->DisplayText();
}

std::string TfcLabel::GetLabelText() const {
  const TPaintCopy* copy = PaintingCopy();
  if (!copy) return Caption();
  return copy->Text ? *copy->Text : GetFieldText();
}

void TfcLabel::DataChange(TObject*) { SetCaption(GetFieldText()); }

void TfcLabel::TextChanged() {
  inherited::TextChanged();
  AdjustBounds();
  Invalidate();
}

void TfcLabel::FontChanged() {
  inherited::FontChanged();
  AdjustBounds();
}

void TfcLabel::AdjustBounds() {
  if (!auto_size_ || Is(csLoading)) return;
  const TRect taken = text_options_.CalcRect(Caption(), ClientRect(), true);
  const int left = SideOf(text_options_.Alignment()) == taRightJustify ? BoundsRect().Right - taken.Width() : Left();
  SetBounds(left, Top(), taken.Width(), taken.Height());
}

void TfcLabel::Paint(TCanvas& canvas) {
  if (!Transparent()) canvas.FillRect(ClientRect(), Color());
  text_options_.Draw(canvas, GetLabelText(), ClientRect());
}

bool TfcLabel::DialogChar(char character) {
  if (!focus_control_ || !Enabled() || !text_options_.Options().Has(toShowAccel) || !IsAccel(character, Caption()) ||
      !focus_control_->CanFocus())
    return false;
  focus_control_->SetFocus();
  return true;
}
