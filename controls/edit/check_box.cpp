#include "controls/edit/check_box.h"

#include "controls/edit/typing.h"
#include "controls/grid/data_grid.h"
#include "controls/services/component_places.h"
#include "controls/services/painting_routines.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TwwCustomCheckBox) {
  PROPERTY(TabStop, true);
  PROPERTY(Controller, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DisableThemes, false);
  PROPERTY(AlwaysTransparent, false);
  OBJECT(Frame);
  PROPERTY(DynamicCaption, false);
  PROPERTY(ValueChecked, "True");
  PROPERTY(ValueUnchecked, "False");
  PROPERTY(DisplayValueChecked);
  PROPERTY(DisplayValueUnchecked);
  PROPERTY(ShowFocusRect, true);
  PROPERTY(NullAndBlankState, cbUnchecked);
  OBJECT(Indents);
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(CenterTextVertically, true);
  PROPERTY(ShowText, true);
}

PUBLISHED(TwwDBCustomCheckBox) {
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DataField, "");
  PROPERTY(ReadOnly, false);
}

PUBLISHED(TwwCheckBox) {}

namespace {

constexpr int GridMargin = 3;  // around the box: what counts as a click on it in a cell

std::string FirstOf(const std::string& values) { return std::string(Trim(Split(values, ';')[0])); }

bool IsOneOf(const std::string& text, const std::string& values) {
  for (const std::string_view value : Split(values, ';'))
    if (SameText(Trim(value), text)) return true;
  return false;
}

}  // namespace

// --- TwwCustomCheckBox --------------------------------------------------------------------------------------

void TwwCustomCheckBox::SetValueChecked(const std::string& values) {
  value_checked_ = values;
  DataChange();
}

void TwwCustomCheckBox::SetValueUnchecked(const std::string& values) {
  value_unchecked_ = values;
  DataChange();
}

void TwwCustomCheckBox::SetNullAndBlankState(TCheckBoxState state) {
  null_state_ = state;
  DataChange();
}

void TwwCustomCheckBox::SetDisplayValueChecked(const std::string& text) {
  display_checked_ = text;
  SetDynamicCaption(dynamic_caption_);
}

void TwwCustomCheckBox::SetDisplayValueUnchecked(const std::string& text) {
  display_unchecked_ = text;
  SetDynamicCaption(dynamic_caption_);
}

std::string TwwCustomCheckBox::DisplayValue(TCheckBoxState state) const {
  return state == cbChecked ? DisplayValueChecked() : state == cbGrayed ? "" : DisplayValueUnchecked();
}

void TwwCustomCheckBox::SetDynamicCaption(bool value) {
  dynamic_caption_ = value;
  if (value) SetCaption(DisplayValue(State()));
  Invalidate();
}

// The caption has changed before anybody hears of the click.
void TwwCustomCheckBox::SetState(TCheckBoxState state) {
  if (dynamic_caption_ && state != State()) SetCaption(DisplayValue(state));
  inherited::SetState(state);
}

void TwwCustomCheckBox::Loaded() {
  inherited::Loaded();
  DataChange();
  SetDynamicCaption(dynamic_caption_);
}

bool TwwCustomCheckBox::Stores(std::string_view property) const {
  if (property == "DisplayValueChecked") return !display_checked_.empty();
  if (property == "DisplayValueUnchecked") return !display_unchecked_.empty();
  return inherited::Stores(property);
}

// --- Places -------------------------------------------------------------------------------------------------

TRect TwwCustomCheckBox::GetCheckRect() const {
  const TSize size = ButtonSize(GetImages());
  const int indent = Indent(indents_.ButtonX() + GetExtraIndent() + 1 + IsInGrid(*this), 3);
  const TAlignment alignment = GetAlignment();
  const int left = alignment == taCenter        ? (ClientWidth() - size.Width) / 2
                   : alignment == taLeftJustify ? ClientWidth() - indent - size.Width - 1
                                                : indent;
  return TRect::Of(left, ButtonTop(size.Height), size.Width, size.Height);
}

TRect TwwCustomCheckBox::GetTextRect() const {
  auto& self = const_cast<TwwCustomCheckBox&>(*this);
  const TRect box = GetCheckRect();
  const int indent = Indent(indents_.TextX(), 3);
  const std::string text = GetDisplayCaption();
  const TSize size = CalcText(self.Font(), text.empty() ? "0" : text, 0, GetTextFormat());
  const auto* grid = dynamic_cast<const TwwCustomDBGrid*>(Parent());
  const bool below_line = grid && grid->HasFixedRowLines();  // where the texts of other columns stand
  const int top = (center_text_ ? (ClientHeight() - size.Height) / 2 : 1) + below_line;
  const int left = GetAlignment() == taLeftJustify ? indent + 2 : box.Right + 4 + indent;
  return TRect::Of(left, top + indents_.TextY(), text.empty() ? 0 : size.Width, size.Height);
}

bool TwwCustomCheckBox::InToggleArea(int x, int y) const {
  return IsInGrid(*this) ? Sided(GetCheckRect()).Shrunk(-GridMargin).Contains({x, y}) : inherited::InToggleArea(x, y);
}

// --- Painting -----------------------------------------------------------------------------------------------

std::string TwwCustomCheckBox::GetDisplayCaption() const {
  return dynamic_caption_ && PaintingCopy() ? DisplayValue(GetDisplayState()) : Caption();
}

void TwwCustomCheckBox::PaintBackground(TCanvas& canvas) {
  if (ShouldFillBackground()) inherited::PaintBackground(canvas);
}

void TwwCustomCheckBox::Paint(TCanvas& canvas) {
  const bool in_cell = !PaintingCopy() && PaintCurrentCell(*this, GetField(), canvas, ClientRect(), true);
  if (!IsCheckHidden()) DrawCheck(canvas);
  if (show_text_) DrawCaption(canvas, in_cell);
  if (!PaintingCopy() && !in_cell) frame_.PaintEdge(canvas);
}

void TwwCustomCheckBox::DrawCheck(TCanvas& canvas) {
  const TRect box = Sided(GetCheckRect());
  const TCheckBoxState state = PaintingCopy() ? GetDisplayState() : State();
  const TImageList* images = GetImages();
  if (images && images->Count() > 0) {
    const int index = state == cbChecked ? 1 : state == cbGrayed ? 2 : 0;
    if (BoxedImage) {
      canvas.FillRect(box.Shrunk(-1), clWhite);
      canvas.FrameRect(box.Shrunk(-1), clBlack);
    }
    if (index < images->Count()) return images->Draw(canvas, box.Left, box.Top, index);
    return canvas.FillRect(box, clBtnFace);
  }
  TLooks looks = PaintingCopy() ? TLooks{} : Looks() - TLooks{lkChecked, lkMixed};
  if (state == cbChecked) looks += {lkChecked};
  if (state == cbGrayed) looks += {lkMixed};
  DrawCheckBox(canvas, box.Left, box.Top, looks);
}

void TwwCustomCheckBox::DrawCaption(TCanvas& canvas, bool highlighted) {
  const std::string text = GetDisplayCaption();
  if (text.empty()) return;
  const TRect rect = Sided(GetTextRect());
  if (!PaintingCopy() && !highlighted) {
    const TLooks looks = Looks();
    canvas.Font.SetColor(looks.Has(lkDisabled) || looks.Has(lkHot) ? ButtonTextColor(looks - TLooks{lkPressed})
                                                                   : frame_.TextColor());
  }
  DrawText(canvas, text, rect, GetTextFormat() + TTextFlags{tfNoClip});
  if (!PaintingCopy() && Focused() && show_focus_rect_)
    DrawFocusRect(canvas, {rect.Left - 2, rect.Top - 1, rect.Right + 2, rect.Bottom}, canvas.Font.Color());
}

// --- TwwDBCustomCheckBox ------------------------------------------------------------------------------------

TwwDBCustomCheckBox::TwwDBCustomCheckBox(TComponent* owner) : TwwCustomCheckBox(owner) {
  link_.OnDataChange = [this](TObject*) { DataChange(); };
  link_.OnUpdateData = {this, &TwwDBCustomCheckBox::UpdateData};
  FocusWhenAsked(link_, *this);
}

TCheckBoxState TwwDBCustomCheckBox::GetDisplayState() const {
  const TField* field = Field();
  if (!field) return DataSource() && !DataField().empty() ? NullAndBlankState() : State();
  if (field->IsNull()) return NullAndBlankState();
  if (field->DataType() == ftBoolean) return field->AsBoolean() ? cbChecked : cbUnchecked;
  const std::string text = field->Text();
  return IsOneOf(text, ValueChecked())     ? cbChecked
         : IsOneOf(text, ValueUnchecked()) ? cbUnchecked
                                           : NullAndBlankState();
}

bool TwwDBCustomCheckBox::UseRightToLeftAlignment() const { return DBUseRightToLeftAlignment(*this, Field()); }

void TwwDBCustomCheckBox::DataChange() {
  if (Is(csDestroying)) return;
  SetState(GetDisplayState());
  Invalidate();
}

void TwwDBCustomCheckBox::UpdateData(TObject*) {
  TField& field = *Field();
  if (State() == cbGrayed) return field.Clear();
  if (field.DataType() == ftBoolean) return field.SetAsBoolean(Checked());
  field.SetText(FirstOf(Checked() ? ValueChecked() : ValueUnchecked()));
}

void TwwDBCustomCheckBox::Toggle() {
  if (DataSource() && !DataField().empty()) {
    if (!link_.Edit()) return Beep();
    link_.Modified();
    return inherited::Toggle();
  }
  if (ReadOnly()) return Beep();
  inherited::Toggle();
}

void TwwDBCustomCheckBox::Exit() {
  link_.UpdateRecord();
  inherited::Exit();
}

// Escape takes back what was ticked; the next one is the dialog's.
bool TwwDBCustomCheckBox::ChildKey(int key, TShiftState shift) {
  return key == VK_ESCAPE && shift.Empty() && Modified() ? false : inherited::ChildKey(key, shift);
}

void TwwDBCustomCheckBox::KeyPress(char& key) {
  inherited::KeyPress(key);
  if (key != VK_ESCAPE) return;
  if (Modified()) {
    link_.Reset();
  } else if (IsInGrid(*this) && Parent()->CanFocus()) {
    Parent()->SetFocus();
  } else {
    return;
  }
  key = 0;
}
