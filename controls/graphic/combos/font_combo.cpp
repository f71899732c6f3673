/*
 * Lists the machine's font families in a combo's tree, with lines for the fonts chosen last above
 * them, and previews the selected one at the mouse. Opening the list, typing or a moving key reads
 * the families if none are there yet. The recent lines mirror recent_: RecentFontsChanging takes
 * them out and keeps the selected text, RecentFontsChanged makes them anew and selects that text
 * again. NoteChoice adds a choice to recent_ when the list closes or the combo is left. For the
 * preview, TreeChange prepares text and font, TreeMouseMove starts the timer, HintTimer shows and
 * later hides the hint.
 */
#include "controls/graphic/combos/font_combo.h"

#include "platform/core/published.h"
#include "platform/graphics/picture.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"

PUBLISHED(TfcFontPopupNode) {}
PUBLISHED(TfcFontPopupTreeView) {}
PUBLISHED(TFontImageList) {
  PROPERTY(Width, 12);
  PROPERTY(Height, 12);
}
PUBLISHED(TfcToolTip) {}
PUBLISHED(TfcCustomFontCombo) {}

PUBLISHED(TfcFontCombo) {
  PROPERTY(ImmediateHints);
  PROPERTY(MaxMRU, 6);
  PROPERTY(PreLoad, false);
  OBJECT(RecentFonts);
  PROPERTY(ShowFontHint, true);
  PROPERTY(Sorted, true);
  PROPERTY(Style, csDropDownList);
  PROPERTY(DropDownCount, 8);
  PROPERTY(TreeOptions);
  PROPERTY(FontSelections, fcScreenFonts);
  EVENT(OnAddFont);
  EVENT(OnGenerateFontHint);
}

namespace {

constexpr int ScalableImage = 0, PreviewPoints = 12;

int ImageOf(TfcComboFontType type) {
  // Indexed by the enum's value, so the order must follow TfcComboFontType: cftDevice gives 1,
  // cftTrueType 0.
  constexpr int images[] = {1, ScalableImage, TfcTreeNode::NoImage, 2};  // the list has no third one
  return images[type];
}

TBitmap LoadSign(const std::string& name) {
  TBitmap sign;
  if (!FindPicture(name, sign)) throw EResNotFound("Resource " + name + " not found");
  sign.SetTransparentColor(clFuchsia);
  return sign;
}

bool IsRecent(const TfcTreeNode* node) {
  // A null node gives a null font and so false; callers pass GetPrev() or the end of a walk
  // without a test.
  const auto* font = dynamic_cast<const TfcFontPopupNode*>(node);
  return font && font->IsRecent;
}

}  // namespace

TFontImageList::TFontImageList(TComponent* owner) : TImageList(owner) {
  // The order of the names fixes the image indexes that ImageOf returns: 0 for the first, 1 for
  // the second.
  for (const std::string name : {"FCFONTTRUETYPE", "FCFONTPRINTER"}) {
    const TBitmap sign = LoadSign(name), fine = LoadSign(name + "@2x");
    SetWidth(sign.Width());
    SetHeight(sign.Height());
    Add(sign, &fine);
  }
}

TfcFontPopupTreeView::TfcFontPopupTreeView(TfcCustomTreeCombo& combo) : TfcPopupTreeView(combo) {
  // RecentFontsChanged casts new nodes to this class without a check, so the tree must not make
  // any other.
  NodeClass = NodeClassOf<TfcFontPopupNode>;
}

void TfcFontPopupTreeView::DrawItem(TfcTreeNode* node, const TRect& rect, TfcItemStates state) {
  inherited::DrawItem(node, rect, state);
  const auto line = [&](int y) { Canvas().FillRect({0, y, ClientWidth(), y + 1}, clBtnShadow); };
  // The last recent row and the first family row each draw their own part, so either can be
  // repainted alone. With the border at y = 48, the lines are at 46 and 48. Without a family below
  // there is no line.
  if (IsRecent(node) && node->GetNext() && !IsRecent(node->GetNext())) line(rect.Bottom - 2);
  if (!IsRecent(node) && IsRecent(node->GetPrev())) line(rect.Top);
}

// --- The combo ------------------------------------------------------------------------------------------------

TfcCustomFontCombo::TfcCustomFontCombo(TComponent* owner)
    : TfcCustomTreeCombo(owner, PopupTreeOf<TfcFontPopupTreeView>),
      tool_tip_(*new TfcToolTip(TreeView())),
      hint_timer_(*new TTimer(this)) {
  TreeView().SetSortType(fcstText);
  TreeView().OnMouseMove = {this, &TfcCustomFontCombo::TreeMouseMove};
  TreeView().OnChange = {this, &TfcCustomFontCombo::TreeChange};
  SetTreeOptions(TreeOptions() - TfcTreeViewOptions{tvoShowLines, tvoShowRoot} + TfcTreeViewOptions{tvoRowSelect});
  // Set on the list itself, so that a change made through RecentFonts() reaches the tree just as
  // one by AddRecentFont does.
  recent_.OnChanging = {this, &TfcCustomFontCombo::RecentFontsChanging};
  recent_.OnChange = {this, &TfcCustomFontCombo::RecentFontsChanged};
  hint_timer_.SetEnabled(false);
  hint_timer_.OnTimer = {this, &TfcCustomFontCombo::HintTimer};
  SetStyle(csDropDownList);
}

void TfcCustomFontCombo::CreateWnd() {
  // Images that were set beforehand are kept; otherwise the combo owns the new list.
  if (!TreeView().Images()) TreeView().SetImages(new TFontImageList(this));
  inherited::CreateWnd();
  if (preload_) ReloadFonts(false);
}

// Sorting must leave the recent fonts at the top.
void TfcCustomFontCombo::Loaded() {
  inherited::Loaded();
  // The inherited method may have sorted the recent lines in among the families; this takes them
  // out and puts them back on top.
  ReloadFonts(true);
}

void TfcCustomFontCombo::SetSorted(bool value) {
  TreeView().SetSortType(value ? fcstText : fcstNone);
  // The families are not read again, but the recent lines are remade, as a sort may have moved
  // them.
  ReloadFonts(true);
}

std::string TfcCustomFontCombo::GetSelectedFontName() const {
  return TreeView().Selected() ? TreeView().Selected()->Text() : "";
}

// Before the families have been read, every name counts as that of a scalable one.
int TfcCustomFontCombo::ImageIndexOf(const std::string& text) {
  return text.empty() || GetFirstSearchNode() ? inherited::ImageIndexOf(text) : ScalableImage;
}

// --- Reading the families ---------------------------------------------------------------------------------------

std::vector<TfcCustomFontCombo::TFamily> TfcCustomFontCombo::Families() const {
  std::vector<TFamily> families;
  for (std::string& name : FontNames(true)) families.push_back({std::move(name), cftTrueType});
  if (selections_ == fcPrinterFonts) return families;
  for (std::string& name : FontNames(false)) families.push_back({std::move(name), cftRaster});
  return families;
}

// Measuring opens the font's file: only for a handler.
void TfcCustomFontCombo::DoAddFont(const TFamily& family, bool& accept) {
  if (!OnAddFont) return;
  TFont font;
  font.SetName(family.Name);
  OnAddFont(this, family.Name, family.Type, font, FontMetrics(font), accept);
}

void TfcCustomFontCombo::AddFont(const TFamily& family) {
  // Stays true without a handler. One that sets it to false keeps the family out of the list, as
  // does an empty name.
  bool accept = true;
  DoAddFont(family, accept);
  if (accept && !family.Name.empty()) TreeView().Items().Add(nullptr, family.Name)->SetImageIndex(ImageOf(family.Type));
}

void TfcCustomFontCombo::ReloadFonts(bool recent_only) {
  const TfcNodesUpdate update(TreeView().Items());
  // Comes before clearing and sorting: the selected text is kept for the new nodes, and the sort
  // meets families only.
  RecentFontsChanging(this);
  if (!recent_only) {
    const TBusyCursor cursor(Focused() ? crHourGlass : Screen().Cursor());
    TreeView().Items().Clear();
    for (const TFamily& family : Families()) AddFont(family);
    if (Sorted()) TreeView().AlphaSort();
  }
  RecentFontsChanged(this);
}

void TfcCustomFontCombo::LoadOnDemand() {
  // A tree with nothing but recent lines counts as not yet read. If reading yields no family, the
  // next call reads again.
  if (!GetFirstSearchNode()) ReloadFonts(false);
}

// --- The recent fonts -------------------------------------------------------------------------------------------

TfcTreeNode* TfcCustomFontCombo::GetFirstSearchNode() {
  // The recent lines stand together at the top, so the first other node ends them; null if none
  // follows. Search starts here and thus finds the family, not its recent copy.
  TfcTreeNode* node = TreeView().Items().GetFirstNode();
  while (IsRecent(node)) node = node->GetNextSibling();
  return node;
}

void TfcCustomFontCombo::RecentFontsChanging(TObject*) {
  // Without a selection the kept text stays, so a second call before RecentFontsChanged does not
  // lose it.
  if (TreeView().Selected()) selected_text_ = TreeView().Selected()->Text();
  if (IsRecent(TreeView().Selected())) TreeView().SetSelected(nullptr);  // or a neighbour would get it
  for (const auto& item : TreeView().ChildItems(nullptr))
    if (IsRecent(TfcTreeNode::Of(item.Get()))) TreeView().DeleteItem(item.Get());
}

void TfcCustomFontCombo::RecentFontsChanged(TObject*) {
  TfcTreeNodes& nodes = TreeView().Items();
  // Recent lines that are still there would be doubled below, so they go first.
  if (IsRecent(nodes.GetFirstNode())) RecentFontsChanging(this);
  // Runs backwards because each line is put at the very top: for A, B it adds B, then A, and the
  // tree shows A, B.
  for (int i = recent_.Count() - 1; i >= 0; --i) {
    const TfcTreeNode* installed = nodes.FindNode(recent_[i]);
    // Read before the new line is added, since that has the same text. A font that is not found,
    // perhaps because the families are still unread, counts as scalable.
    const int image = installed ? installed->ImageIndex() : ScalableImage;
    auto* node = static_cast<TfcFontPopupNode*>(nodes.AddFirst(nullptr, recent_[i]));
    node->IsRecent = true;
    node->SetImageIndex(image);
  }
  if (const std::string text = std::exchange(selected_text_, {}); !text.empty()) SelectNodeByText(text);
}

void TfcCustomFontCombo::AddRecentFont(const std::string& name) {
  const std::string own = name;  // it may be a recent line's
  // Joins the insertion and the trimming into one change of the list.
  const TStringsUpdate update(recent_);
  // A known name only moves, so the length stays and nothing needs trimming: C in A, B, C gives C,
  // A, B.
  if (const int index = recent_.IndexOf(own); index >= 0) return recent_.Move(index, 0);
  recent_.Insert(0, own);
  TrimRecentFonts();
}

// Drops names from the end, where the oldest are: with a limit of 6, a seventh goes. A limit of 0
// empties the list, a negative one keeps everything.
void TfcCustomFontCombo::TrimRecentFonts() {
  while (max_recent_ >= 0 && recent_.Count() > max_recent_) recent_.Delete(recent_.Count() - 1);
}

void TfcCustomFontCombo::SetMaxMRU(int count) {
  max_recent_ = count;
  TrimRecentFonts();
}

// --- Opening, closing, keys -------------------------------------------------------------------------------------

void TfcCustomFontCombo::DropDown() {
  if (IsDroppedDown()) return;
  const TBusy busy(this);
  LoadOnDemand();
  hints_allowed_ = Application().ShowHint;  // an open list switches the program's own off
  // Loading can run OnAddFont handlers, and one of them may have destroyed the combo.
  if (!Is(csDestroying)) inherited::DropDown();
}

void TfcCustomFontCombo::CloseUp(bool accept) {
  const TBusy busy(this);
  // Asked before the inherited call closes the list. The choice is noted after it, when the
  // selection is settled.
  const bool was_open = IsDroppedDown();
  HideFontHint();
  inherited::CloseUp(accept);
  if (was_open && accept) NoteChoice();
}

// Keys pass over many fonts while the list is closed: only the one at which they have stopped is noted.
void TfcCustomFontCombo::DoSelectionChange() {
  if (!IsDroppedDown()) chosen_by_key_ = true;
  inherited::DoSelectionChange();
}

void TfcCustomFontCombo::Exit() {
  inherited::Exit();
  if (chosen_by_key_) NoteChoice();
}

void TfcCustomFontCombo::NoteChoice() {
  chosen_by_key_ = false;
  if (Is(csDestroying) || max_recent_ == -1 || !TreeView().Selected()) return;
  AddRecentFont(GetSelectedFontName());
  // The chosen line may have been a recent one, deleted and remade by AddRecentFont, so the node
  // is looked up by name and chosen again.
  TreeView().SetSelected(TreeView().Items().FindNode(GetSelectedFontName()));
  SetChosenNode(TreeView().Selected());
}

void TfcCustomFontCombo::KeyDown(int& key, TShiftState shift) {
  // The virtual-key codes from VK_PRIOR to VK_DOWN are page up, page down, end, home, left, up,
  // right and down. Without left and right these are the keys that MoveKey handles, and it needs
  // the families.
  if (key >= VK_PRIOR && key <= VK_DOWN && key != VK_LEFT && key != VK_RIGHT) LoadOnDemand();
  inherited::KeyDown(key, shift);
  HideFontHint();
}

void TfcCustomFontCombo::KeyPress(char& key) {
  // Must come before the inherited call, whose search would find no family in an unread tree.
  LoadOnDemand();
  inherited::KeyPress(key);
}

// --- The preview ------------------------------------------------------------------------------------------------

void TfcCustomFontCombo::HideFontHint() {
  // Stops a hint that is still waiting as well as the one that is shown, for both use this timer.
  hint_timer_.SetEnabled(false);
  tool_tip_.HideHint();
}

void TfcCustomFontCombo::TreeChange(TfcCustomTreeView*, TfcTreeNode* node) {
  HideFontHint();
  // Permits one hint for each newly selected line; TreeMouseMove uses it up.
  hint_due_ = show_font_hint_ && node;
  if (!hint_due_) return;
  const std::string name = node->Text();
  std::string hint = name;
  TFont font = tool_tip_.Font();
  font.SetName(name);
  font.SetSize(PreviewPoints);
  DoGenerateFontHint(name, hint, font);
  tool_tip_.Font() = font;
  // HintTimer reads the text from here, so a handler that empties it suppresses the preview.
  TreeView().SetHint(hint);
  if (!IsDroppedDown()) return;
  // A selection by key brings no mouse movement, so one is made up at the pointer's present place.
  const TPoint mouse = TreeView().ScreenToClient(CursorPos());
  TreeMouseMove(&TreeView(), nullptr, {}, mouse.X, mouse.Y);
}

void TfcCustomFontCombo::TreeMouseMove(TfcCustomTreeView*, TfcTreeNode*, TShiftState, int x, int y) {
  const TfcTreeNode* under = TreeView().GetNodeAt(x, y);
  if (!under) return HideFontHint();
  // The exchange stands last, so the hint stays due until the mouse is over the selected line with
  // hints allowed.
  if (!hints_allowed_ || !under->Selected() || !std::exchange(hint_due_, false)) return;
  if (immediate_hints_ || Application().HintPause <= 0) return HintTimer(this);
  hint_timer_.SetInterval(Application().HintPause);
  hint_timer_.SetEnabled(true);
}

void TfcCustomFontCombo::HintTimer(TObject*) {
  const TPoint mouse = CursorPos();
  const std::string& hint = TreeView().Hint();
  // On its second run the timer finds the hint shown and hides it. It also gives up if the list
  // has closed, the mouse has left it or holds a capture.
  if (tool_tip_.Shown() || !IsDroppedDown() || hint.empty() || FindControl(mouse) != &TreeView() || Capture())
    return HideFontHint();
  tool_tip_.ActivateHint(tool_tip_.CalcHintRect(Screen().Width() / 2, hint).Moved(mouse.X, mouse.Y + 20), hint);
  // At least 1, since a timer with an interval of 0 would not fire and the hint would stay.
  hint_timer_.SetInterval(std::max(Application().HintHidePause, 1));
  hint_timer_.SetEnabled(true);
}
