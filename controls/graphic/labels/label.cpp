#include "controls/graphic/labels/label.h"

#include "controls/services/painting_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"

PUBLISHED(TfcCustomLabel) {}
PUBLISHED(TfcDBCustomLabel) {}

PUBLISHED(TfcLabel) {
  PROPERTY(AutoSize, true);
  PROPERTY(DataField, "");
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(FocusControl, TValue(static_cast<TObject*>(nullptr)));
  OBJECT(TextOptions);
  UNSTORED(ShowAccelChar);
  PROPERTY(Transparent, false);
}

TfcCustomLabel::TfcCustomLabel(TComponent* owner)
    : TGraphicControl(owner),
      text_options_(Font(), {[this] { Invalidate(); }, [this] { AdjustBounds(); }, [this] { return GetTextEnabled(); },
                             [this](TAlignment side) { return SideOf(side); }}) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque, csReplicatable});
}

void TfcCustomLabel::SetAutoSize(bool value) {
  if (value == auto_size_) return;
  auto_size_ = value;
  AdjustBounds();
  Invalidate();
}

void TfcCustomLabel::SetTransparent(bool value) {
  if (value == Transparent()) return;
  SetControlStyle(value ? ControlStyle() - TControlStyle{csOpaque} : ControlStyle() + TControlStyle{csOpaque});
  Invalidate();
}

void TfcCustomLabel::Loaded() {
  inherited::Loaded();
  AdjustBounds();
}

// --- Text ----------------------------------------------------------------------------------------------------------

void TfcCustomLabel::TextChanged() {
  inherited::TextChanged();
  AdjustBounds();
  Invalidate();
}

void TfcCustomLabel::FontChanged() {
  inherited::FontChanged();
  AdjustBounds();
}

void TfcCustomLabel::AdjustBounds() {
  if (!auto_size_ || Is(csLoading)) return;
  const TRect room = TRect::Of(0, 0, text_options_.WordWrap() && room_ > 0 ? room_ : Width(), Height());
  const TRect taken = text_options_.CalcRect(Caption(), room, true);
  const int left = SideOf(text_options_.Alignment()) == taRightJustify ? BoundsRect().Right - taken.Width() : Left();
  const TMeanwhile adjusting(adjusting_, true);
  SetBounds(left, Top(), taken.Width(), taken.Height());
}

void TfcCustomLabel::SetBounds(int left, int top, int width, int height) {
  if (!adjusting_ && width != Width()) room_ = width;
  inherited::SetBounds(left, top, width, height);
}

void TfcCustomLabel::Paint(TCanvas& canvas) {
  if (!Transparent()) canvas.FillRect(ClientRect(), Color());
  text_options_.Draw(canvas, GetLabelText(), ClientRect());
}

bool TfcCustomLabel::DialogChar(char character) {
  if (!focus_control_ || !Enabled() || !text_options_.Options().Has(toShowAccel) || !IsAccel(character, Caption()) ||
      !focus_control_->CanFocus())
    return false;
  focus_control_->SetFocus();
  return true;
}

// --- TfcDBCustomLabel ----------------------------------------------------------------------------------------------

TfcDBCustomLabel::TfcDBCustomLabel(TComponent* owner) : TfcCustomLabel(owner) {
  link_.OnDataChange = {this, &TfcDBCustomLabel::DataChange};
}

bool TfcDBCustomLabel::UseRightToLeftAlignment() const { return DBUseRightToLeftAlignment(*this, link_.Field()); }

void TfcDBCustomLabel::SetAutoSize(bool value) {
  if (value && !AutoSize() && link_.DataSourceFixed) throw EDatabaseError("Operation not allowed in a DBCtrlGrid");
  inherited::SetAutoSize(value);
}

void TfcDBCustomLabel::SetDataSource(TDataSource* source) {
  if (!(link_.DataSourceFixed && Is(csLoading))) link_.SetDataSource(source);
}

std::string TfcDBCustomLabel::GetFieldText() const {
  const TField* field = link_.Field();
  if (!field) return Caption();
  return field->DataType() == ftMemo ? field->AsString() : field->DisplayText();
}

std::string TfcDBCustomLabel::GetLabelText() const {
  const TPaintCopy* copy = PaintingCopy();
  if (!copy) return Caption();
  return copy->Text ? *copy->Text : GetFieldText();
}

void TfcDBCustomLabel::DataChange(TObject*) { SetCaption(GetFieldText()); }
