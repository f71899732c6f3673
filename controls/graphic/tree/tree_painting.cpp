// How a tree view looks. All places follow from the rectangle of a node's text.
#include "controls/graphic/tree/tree_view.h"
#include "platform/core/meanwhile.h"
#include "platform/graphics/style.h"

namespace {

constexpr int ImageAir = 2, TextAir = 4;

int Middle(const TRect& row) { return row.Top + row.Height() / 2; }
int Centred(const TRect& row, int height) { return row.Top + (row.Height() - height) / 2; }
// Grows with the row up to 6: a height of 8 gives 4, and 16 or more gives 6.
int HalfBox(const TRect& row) { return std::min(row.Height() / 4 + 2, 6); }
// Lines and buttons share this column, so that a button sits on its line. With Left at 0 and a
// height of 16 it is 7.
int LineColumn(const TRect& button_area) { return button_area.Left + 1 + HalfBox(button_area); }

}  // namespace

// --- Room -----------------------------------------------------------------------------------------------------

bool TfcCustomTreeView::ShowsStateImage(const TfcTreeNode* node) const {
  // A node with a check kind needs no image list here. Any other node needs one that has the
  // index, and multiples of 16 count as no image.
  const int index = node->StateIndex();
  if (ShowsMultiSelectBox(node)) return true;
  if (node->CheckKind() != ckNone) return index > 0;
  return state_images_ && index > 0 && index % 16 != 0 && index < state_images_->Count();
}

int TfcCustomTreeView::StateIconWidth(const TTreeItem* item) const {
  const TfcTreeNode* node = TfcTreeNode::Of(item);
  // Room is kept for a state index even when no list can draw it, so this may be wider than what
  // ShowsStateImage allows to appear.
  return ShowsStateImage(node) || (node->StateIndex() > 0 && node->StateIndex() % 16 != 0) ? StateWidth() : 0;
}

int TfcCustomTreeView::IconWidth(const TTreeItem* item) const {
  // A node without an image still gets 1 pixel when the tree has a list.
  return HasImage(TfcTreeNode::Of(item)) ? images_->Width() + ImageAir : images_ ? 1 : 0;
}

int TfcCustomTreeView::IconHeight() const {
  return std::max(images_ ? images_->Height() : 0, state_images_ ? state_images_->Height() : 0);
}

TCheckMark TfcCustomTreeView::ItemCheckMark(const TTreeItem* item) const {
  const TfcTreeNode* node = TfcTreeNode::Of(item);
  if (!ShowsCheckBox(node)) return cmNone;
  // A grayed radio button that is checked gives cmOn, as it has no mixed state. An unchecked node
  // is cmOff, grayed or not.
  return !node->Checked() ? cmOff : node->Grayed() && node->CheckKind() != ckRadioButton ? cmMixed : cmOn;
}

TRect TfcCustomTreeView::ButtonArea(const TfcTreeNode* node, const TRect& text) const {
  // Goes left from the text past the image and the state image. With the text at 60, a state width
  // of 16 and an image of 16 + 2, the area ends at 60 - 16 - 17 = 27.
  const int right = text.Left - StateIconWidth(node) - (HasImage(node) ? IconWidth(node) - 1 : 0);
  return {right - Indent(), text.Top, right, text.Bottom};
}

TRect TfcCustomTreeView::BackgroundRect(const TfcTreeNode* node, const TRect& text) const {
  if (!IsRowSelect()) return text;
  const int icons = (HasImage(node) ? images_->Width() : 0) + (ShowsStateImage(node) ? StateWidth() : 0);
  // With row select the background takes in the icons and 4 pixels more on the left, and ends 4
  // pixels before the control's right edge.
  return {text.Left - (icons ? icons + 4 : 0), text.Top, Width() - 4, text.Bottom};
}

// --- A pass ---------------------------------------------------------------------------------------------------

TfcCanvas& TfcCustomTreeView::Canvas() const {
  // Paint binds canvas_ for the length of one pass, so drawing outside a pass ends here.
  if (!canvas_) throw EInvalidOperation("Canvas does not allow drawing");
  return *canvas_;
}

void TfcCustomTreeView::PaintBegin() {
  // Index 0 is not drawn as a state image, so a list with a single image has nothing to show. The
  // list itself is emptied, but not in the designer.
  if (state_images_ && state_images_->Count() == 1 && !Is(csDesigning)) state_images_->Clear();
}

void TfcCustomTreeView::Paint(TCanvas& whole) {
  const TBusy busy(this);
  TfcCanvas canvas(whole);
  // Declared after `canvas` and so undone before it: canvas_ does not outlive what it points to,
  // even when a handler throws.
  const TMeanwhile bound(canvas_, &canvas);
  PaintBegin();
  inherited::Paint(canvas);
  PaintEnd();
}

void TfcCustomTreeView::PaintItem(TCanvas&, TTreeItem* item) {
  TfcTreeNode* node = TfcTreeNode::Of(item);
  if (images_) GetImageIndex(node);  // of a selected node too, which may have no other
  if (images_ && node->Selected()) GetSelectedIndex(node);
  if (!node->IsVisible()) return;
  TfcItemStates state;
  if (node->Selected()) state += {isSelected};
  if (node->Focused()) state += {isFocused};
  if (node == HotItem()) state += {isHot};
  if (!Enabled()) state += {isDisabled};
  // The same rectangle and state go to all the drawing steps, so what BeforeDrawItem sees is what
  // DrawItem uses.
  const TRect text = LabelRect(node);
  BeforeDrawItem(node, text, state);
  DrawItem(node, text, state);
  AfterDrawItem(node);
}

void TfcCustomTreeView::PaintDragPicture(TCanvas& canvas, TTreeItem* item) {
  inherited::PaintDragPicture(canvas, item);
  if (images_) images_->Draw(canvas, 1, (ItemHeight() - images_->Height()) / 2, TfcTreeNode::Of(item)->ImageIndex());
}

// --- A node ---------------------------------------------------------------------------------------------------

bool TfcCustomTreeView::ShowsAsSelected(const TfcTreeNode* node) const {
  // While there is a drop target it takes over the selected look, and the selected node loses it.
  return node == (DropTarget() ? DropTarget() : Selected());
}

void TfcCustomTreeView::SetNodeColors(TfcTreeNode* node, TfcItemStates state) {
  TfcCanvas& canvas = Canvas();
  // Each node starts from the control's own font and colour, so that nothing is left over from the
  // node drawn before.
  canvas.Font = Font();
  canvas.Brush = {Color()};
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
  const bool single = !multi_.Enabled() && ShowsAsSelected(node);
  // The row colours go to a drop target, to the single selection while the tree has the focus, and
  // to multi-selected nodes. A selection without the focus falls to the branch below.
  if (node->DropTarget() || (single && Focused()) || (multi_.Enabled() && node->MultiSelected())) {
    canvas.Brush = {RowColors().Back};
    canvas.Font.SetColor(RowColors().Text);
  } else if (single && !options_.Has(tvoHideSelection)) {
    // An inactive colour equal to the background would hide the selection, so gray replaces it.
    canvas.Brush = {inactive_color_ == Color() ? clGray : inactive_color_};
  }
  if (!state.Has(isHot) && !IsLink(node)) return;
  // Blue is left out on a row in the highlight colour, which keeps its own text colour. The
  // underline comes in both cases.
  if (canvas.Brush.Color != RowColors().Back) canvas.Font.SetColor(clBlue);
  canvas.Font.SetStyle({fsUnderline});
}

void TfcCustomTreeView::DrawItem(TfcTreeNode* node, const TRect& rect, TfcItemStates state) {
  TfcCanvas& canvas = Canvas();
  // DrawImages takes the picture by the state index, so the index has to be set before it runs.
  if (ShowsMultiSelectBox(node)) node->state_image_ = 1;
  const TRect area = ButtonArea(node, rect);
  if (options_.Has(tvoShowLines)) DrawLines(node, area);
  SetNodeColors(node, state);
  // Comes after SetNodeColors so that changes made to the canvas here win over the standard
  // colours.
  DoCalcNodeAttributes(node, state);
  // Kept because the button, images and box below may change the canvas; DrawBox clears the brush
  // style. Both are put back before the text.
  const TFont font = canvas.Font;
  const TBrush brush = canvas.Brush;

  TRect text = rect;
  // The given rectangle may not fit a bold or italic font, so the text is measured again.
  if (font.Style().Has(fsBold) || font.Style().Has(fsItalic))
    text.Right = text.Left + canvas.TextWidth(node->Text()) + TextAir;
  const TRect background = BackgroundRect(node, text);
  const bool edited = node == EditedItem();
  // Nothing is filled where the colour equals the tree's own. With multi-selection only selected
  // nodes and drop targets are filled.
  if (!edited && brush.Color != clNone && brush.Color != Color() &&
      (!multi_.Enabled() || node->MultiSelected() || node->DropTarget()))
    canvas.FillRect({background.Left, background.Top, background.Right, background.Bottom - multi_.Enabled()});
  if (options_.Has(tvoShowButtons) && node->HasChildren()) DrawExpandButton(node, area);
  DrawImages(node, area);
  if (ShowsCheckBox(node) && ShowsStateImage(node)) DrawBox(node, area);
  if (edited) return;

  canvas.Font = font;
  canvas.Brush = brush;
  text = {text.Left + 2, text.Top + 1, text.Right - 1, text.Bottom - 1};
  bool default_drawing = true;
  DoDrawText(node, text, state, default_drawing);
  // A handler that draws the text itself also does without the focus rectangle.
  if (!default_drawing) return;
  canvas.DrawFormattedText(GetDisplayText(node), text, {tfNoPrefix, tfEndEllipsis, tfSingleLine, tfVCenter});
  if (state.Has(isFocused) && Focused() && (!IsRowSelect() || multi_.Enabled()))
    DrawFocusRect(canvas, background * ClientRect(), font.Color());
}

void TfcCustomTreeView::DrawLines(const TfcTreeNode* node, const TRect& area) {
  TfcCanvas& canvas = Canvas();
  canvas.Pen = {line_color_};
  const int x = LineColumn(area), middle = Middle(area);
  // Moves y down by one if its parity differs from that of `middle`: with middle at 8, 5 becomes 6
  // and 6 stays.
  const auto dot = [&](int y) { return y + ((y - middle) & 1); };  // so that the lines meet
  const auto down = [&](int column, int top, int bottom) {
    const int from = dot(top), length = (bottom - from) & ~1;
    if (column >= 0) canvas.DottedLine({column, from}, {column, from + length});
  };
  // Walks up from the parent, one indent to the left for each level. An ancestor's line passes
  // through this row only if a sibling of it follows further down.
  int column = x - Indent();
  for (const TfcTreeNode* above = node->Parent(); above && column >= 0; above = above->Parent(), column -= Indent())
    if (above->GetNextSibling()) down(column, area.Top, area.Bottom - 1);
  if (!node->Parent() && !options_.Has(tvoShowRoot)) return;
  // The first node of the tree has nothing above and starts at its middle; a last sibling stops
  // there.
  down(x, node->GetPrev() ? area.Top : middle, node->GetNextSibling() ? area.Bottom - 1 : middle);
  const bool shorter = ShowsCheckBox(node) && (ShowsStateImage(node) || multi_.Enabled());
  // The length is rounded down to an even number to keep the dots in step, and ends 2 pixels
  // earlier before a box.
  canvas.DottedLine({x, middle}, {x + ((area.Right - 1 - (shorter ? 2 : 0) - x) & ~1), middle});
}

void TfcCustomTreeView::DrawExpandButton(const TfcTreeNode* node, const TRect& area) {
  TfcCanvas& canvas = Canvas();
  // A height of 16 gives half 4 and arm 2, a button 9 pixels wide with strokes of 5. Lower rows
  // get the same size.
  const int half = std::max(area.Height() / 2, 8) / 2, arm = half - half / 2;
  TPoint centre{LineColumn(area), Middle(area)};
  const TRect button{centre.X - half, centre.Y - half, centre.X + half + 1, centre.Y + half + 1};
  if (!options_.Has(tvoExpandButtons3D)) {
    canvas.FillRect(button, clWindow);
    canvas.FrameRect(button, clBtnShadow);
  } else if (tracked_down_ && node == tracked_.Get()) {
    DrawPushButton(canvas, button, {lkPressed});
    // The sign moves with the pressed face.
    centre = centre + TPoint{1, 1};
  } else {
    DrawPushButton(canvas, button, {});
    canvas.FillRect(button.Shrunk(1), clBtnFace);
  }
  canvas.FillRect(TRect::Of(centre.X - arm, centre.Y, 2 * arm + 1, 1), clBtnText);
  // The second stroke turns the minus into a plus on a closed node.
  if (!node->Expanded()) canvas.FillRect(TRect::Of(centre.X, centre.Y - arm, 1, 2 * arm + 1), clBtnText);
}

void TfcCustomTreeView::DrawImages(const TfcTreeNode* node, const TRect& area) {
  TfcCanvas& canvas = Canvas();
  if (ShowsStateImage(node) && !ShowsCheckBox(node))
    state_images_->Draw(canvas, area.Right, Centred(area, state_images_->Height()), node->StateIndex(), Enabled());
  const auto exists = [&](int index) { return images_ && index >= 0 && index < images_->Count(); };
  // Without a valid ImageIndex nothing more is drawn, not even a valid selected image or an
  // overlay.
  if (!exists(node->ImageIndex())) return;
  const int index = node->Selected() && exists(node->SelectedIndex()) ? node->SelectedIndex() : node->ImageIndex();
  const int x = area.Right + StateIconWidth(node), y = Centred(area, images_->Height());
  if (!Enabled())
    images_->Draw(canvas, x, y, index, false);
  else if (node->Cut() || (ShowsAsSelected(node) && !IsRowSelect()))
    images_->Draw(canvas, x, y, index, dsSelected, node->Cut() ? clWhite : clHighlight);
  else
    images_->Draw(canvas, x, y, index);
  // Overlays 0 to 14 are passed on as 1 to 15.
  if (node->OverlayIndex() >= 0 && node->OverlayIndex() < 15)
    images_->DrawOverlay(canvas, x, y, -1, node->OverlayIndex() + 1, Enabled());
}

void TfcCustomTreeView::DrawBox(const TfcTreeNode* node, const TRect& area) {
  TfcCanvas& canvas = Canvas();
  // 13 pixels put the middle row at the seventh, with 6 on either side.
  const TRect box = TRect::Of(area.Right + 1, Middle(area) - 6, 13, 13);
  const TCheckMark mark = ItemCheckMark(node);
  TLooks looks;
  if (mark != cmOff) looks += {mark == cmMixed ? lkMixed : lkChecked};
  // The mixed look already tells that a box is grayed. A grayed box that is unchecked, or a grayed
  // radio button, needs the disabled look for it.
  if (!Enabled() || (node->Grayed() && mark != cmMixed)) looks += {lkDisabled};
  const bool radio = node->CheckKind() == ckRadioButton;
  (radio ? DrawRadioButton : DrawCheckBox)(canvas, box.Left, box.Top, looks);
  if (!options_.Has(tvoFlatCheckBoxes)) return;
  canvas.Pen = {clBtnShadow};
  // The frame goes over the finished box, so it must not fill the inside.
  canvas.Brush.Style = bsClear;
  radio ? canvas.Ellipse(box) : canvas.Rectangle(box);
}
