#include "platform/ui/menu.h"

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"
#include "platform/ui/hint.h"
#include "platform/ui/owner_drawn_item.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"

PUBLISHED(TMenuItem) {
  PROPERTY(Caption, "");
  PROPERTY(Hint, "");
  PROPERTY(ShortCut, scNone);
  PROPERTY(ImageIndex, -1);
  OBJECT(Bitmap);
  PROPERTY(Enabled, true);
  PROPERTY(Visible, true);
  PROPERTY(Default, false);
  PROPERTY(Break, mbNone);
  PROPERTY(Checked, false);
  PROPERTY(RadioItem, false);
  PROPERTY(GroupIndex, 0);
  PROPERTY(AutoCheck, false);
  PROPERTY(Action, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnClick);
  EVENT(OnDrawItem);
  EVENT(OnMeasureItem);
}

PUBLISHED(TMenu) {
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnChange);
}

PUBLISHED(TMainMenu) {}

PUBLISHED(TPopupMenu) {
  PROPERTY(Alignment, taLeftJustify);
  PROPERTY(AutoPopup, true);
  EVENT(OnPopup);
}

std::function<void(TPopupMenu&)> MenuOpened;

namespace {
void CloseMenuWith(const TMenuItem& item);  // it is about to end
}

// --- Items -------------------------------------------------------------------------------------------------

TMenuItem::TMenuItem(TComponent* owner) : TComponent(owner) {}
TMenuItem::~TMenuItem() = default;

TBitmap& TMenuItem::Bitmap() {
  if (!bitmap_) bitmap_ = std::make_unique<TBitmap>();
  return *bitmap_;
}

void TMenuItem::ReleaseBrothers() {
  if (!parent_ || !checked_ || !radio_) return;
  for (const TRef<TMenuItem>& brother : RefsTo(parent_->items_))
    if (brother && brother.Get() != this && brother->radio_ && brother->group_ == group_) brother->SetChecked(false);
}

void TMenuItem::SetChecked(bool value) {
  const TBusy busy(this);
  Set(checked_, value);
  ReleaseBrothers();
}

void TMenuItem::SetRadioItem(bool value) {
  const TBusy busy(this);
  Set(radio_, value);
  ReleaseBrothers();
}

void TMenuItem::SetDefault(bool value) {
  const TBusy busy(this);
  if (value && parent_)
    for (const TRef<TMenuItem>& brother : RefsTo(parent_->items_))
      if (brother && brother.Get() != this) brother->SetDefault(false);
  Set(default_, value);
}

void TMenuItem::SetAction(TAction* action) {
  if (action_) action_->Unlink(this);
  action_ = action;
  if (action_) action_->Link(this);
}

TMenuItem* TMenuItem::operator[](int index) const {
  if (index < 0 || index >= Count()) throw EMenuError("Index Error");
  return items_[static_cast<std::size_t>(index)];
}

int TMenuItem::IndexOf(const TMenuItem* item) const {
  auto found = std::find(items_.begin(), items_.end(), item);
  return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

TMenuItem* TMenuItem::Add(const std::string& caption, TNotifyEvent on_click) {
  auto* item = new TMenuItem(this);
  item->SetCaption(caption);
  item->OnClick = std::move(on_click);
  Add(item);
  return item;
}

void TMenuItem::Insert(int index, TMenuItem* item) {
  if (item->parent_) throw EMenuError("Menu Reinserted");
  if (index < 0 || index > Count()) throw EMenuError("Index Error");
  items_.insert(items_.begin() + index, item);
  item->parent_ = this;
  item->ReleaseBrothers();
  MenuChanged(Count() == 1);
}

void TMenuItem::Delete(int index) {
  TMenuItem* item = (*this)[index];
  items_.erase(items_.begin() + index);
  item->parent_ = nullptr;
  MenuChanged(items_.empty());
}

void TMenuItem::Remove(TMenuItem* item) {
  const int index = IndexOf(item);
  if (index < 0) throw EMenuError("Menu Not Found");
  Delete(index);
}

void TMenuItem::Clear() {
  while (!items_.empty()) items_.back()->Free();  // takes itself out
}

TMenu* TMenuItem::Menu() const {
  const TMenuItem* root = this;
  while (root->parent_) root = root->parent_;
  return root->menu_;
}

std::vector<TMenuItem*> TMenuItem::ShownItems() const {
  std::vector<TMenuItem*> shown;
  for (TMenuItem* item : items_)
    if (item->visible_) shown.push_back(item);
  return shown;
}

void TMenuItem::MenuChanged(bool rebuild) {
  if (parent_) return parent_->MenuChanged(rebuild);
  if (menu_ && !menu_->Is(csDestroying)) menu_->OnChange(menu_);
}

void TMenuItem::Click() {
  if (!enabled_) return;
  if (auto_check_) SetChecked(!checked_);
  if (OnClick) return OnClick(this);
  if (action_) action_->Execute();
}

void TMenuItem::InitiateAction() {
  if (action_) action_->Update();
}

void TMenuItem::SetParentComponent(TComponent* parent) {
  auto* menu = dynamic_cast<TMenu*>(parent);
  auto* item = menu ? &menu->Items() : dynamic_cast<TMenuItem*>(parent);
  if (!item || item == parent_) return;
  if (parent_) parent_->Remove(this);
  item->Add(this);
}

TComponent* TMenuItem::ParentComponent() const {
  return parent_ && parent_->menu_ ? static_cast<TComponent*>(parent_->menu_) : parent_;
}

void TMenuItem::BeforeDestruction() {
  inherited::BeforeDestruction();
  CloseMenuWith(*this);
  if (parent_) parent_->Remove(this);
  for (TMenuItem* item : std::exchange(items_, {})) {
    item->parent_ = nullptr;
    if (item->Owner() != this && !item->Is(csDestroying) && !(item->Owner() && item->Owner()->Is(csDestroying)))
      item->Free();
  }
}

void TMenuItem::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == action_) action_ = nullptr;
}

// --- How an item looks -------------------------------------------------------------------------------------

namespace {

constexpr int row_height = 24, mark_width = 26, text_margin = 8, line_height = 9, arrow_width = 18;

TFont MenuFont(const TMenuItem& item) {
  TFont font;
  font.AssignNamed("text");
  if (item.Default()) font.SetStyle({fsBold});
  return font;
}

int PictureWidth(const TMenuItem& item) {
  const TMenu* menu = item.Menu();
  return std::max(mark_width, menu && menu->Images() ? menu->Images()->Width() + 8 : 0);
}

}  // namespace

void TMenuItem::MeasureItem(TCanvas& canvas, int& width, int& height) {
  const TMenu* menu = Menu();
  if (caption_ == "-") {
    width = mark_width;
    height = line_height;
  } else {
    const TFont font = MenuFont(*this);
    height = std::max(row_height, FontMetrics(font).Height + 6);
    if (image_index_ >= 0 && menu && menu->Images()) height = std::max(height, menu->Images()->Height() + 4);
    if (bitmap_) height = std::max(height, bitmap_->Height() + 4);
    width = PictureWidth(*this) + CalcText(font, caption_, 0, {tfSingleLine}).Width + text_margin + arrow_width;
    if (short_cut_ != scNone) width += 24 + TextWidth(font, ShortCutToText(short_cut_));
  }
  OnMeasureItem(this, canvas, width, height);
}

void TMenuItem::DrawItem(TCanvas& canvas, const TRect& rect, bool selected) {
  if (OnDrawItem) return OnDrawItem(this, canvas, rect, selected);
  const int marks = PictureWidth(*this);
  if (caption_ == "-") {
    const int y = rect.Top + rect.Height() / 2;
    return canvas.FillRect({rect.Left + 6, y, rect.Right - 6, y + 1}, clBtnShadow);
  }
  selected = selected && enabled_;
  if (selected) canvas.FillRect(rect, clHighlight);
  const TColor color = !enabled_ ? clGrayText : selected ? clHighlightText : clMenuText;

  const TMenu* menu = Menu();
  const TImageList* images = menu ? menu->Images() : nullptr;
  const int middle = rect.Left + marks / 2, center = rect.Top + rect.Height() / 2;
  if (images && image_index_ >= 0 && image_index_ < images->Count()) {
    const TRect place =
        TRect::Of(middle - images->Width() / 2, center - images->Height() / 2, images->Width(), images->Height());
    if (checked_) canvas.FrameRect(place.Shrunk(-2), color);
    images->Draw(canvas, place.Left, place.Top, image_index_, enabled_);
  } else if (bitmap_ && !bitmap_->Empty()) {
    const TBitmap picture = enabled_ ? *bitmap_ : bitmap_->Disabled();
    canvas.Draw(middle - picture.Width() / 2, center - picture.Height() / 2, picture);
  } else if (checked_ && radio_) {
    canvas.Pen.Style = psClear;
    canvas.Brush = {color};
    canvas.Ellipse(TRect::Of(middle - 3, center - 3, 7, 7));
  } else if (checked_) {
    canvas.Pen = {color, 2};
    canvas.Line(middle - 4, center, middle - 1, center + 4);
    canvas.Line(middle - 1, center + 3, middle + 5, center - 4);
  }

  canvas.Font = MenuFont(*this);
  canvas.Font.SetColor(color);
  const TRect text{rect.Left + marks, rect.Top, rect.Right - arrow_width, rect.Bottom};
  DrawText(canvas, caption_, text, {tfSingleLine, tfVCenter});
  if (short_cut_ != scNone) DrawText(canvas, ShortCutToText(short_cut_), text, {tfSingleLine, tfVCenter, tfRight});
  if (Count() > 0) DrawArrow(canvas, {rect.Right - arrow_width, rect.Top, rect.Right, rect.Bottom}, arRight, color);
}

// --- Menus -------------------------------------------------------------------------------------------------

TMenu::TMenu(TComponent* owner) : TComponent(owner) { SetRoot(new TMenuItem(nullptr)); }

void TMenu::SetRoot(TMenuItem* root) {
  if (root_) {
    root_->menu_ = nullptr;
    root_->Free();
  }
  root_ = root;
  root_->menu_ = this;
}

TMainMenu::TMainMenu(TComponent* owner) : TMenu(owner) {
  if (auto* form = dynamic_cast<TCustomForm*>(owner); form && !form->Menu()) form->SetMenu(this);
}

void TMenu::SetImages(TImageList* images) {
  images_ = images;
  if (images) images->FreeNotification(this);
}

void TMenu::BeforeDestruction() {
  inherited::BeforeDestruction();
  root_->menu_ = nullptr;
  root_->Free();
  root_ = nullptr;
}

void TMenu::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == images_) images_ = nullptr;
}

bool TMenu::IsShortCut(int key, TShiftState shift) {
  const TShortCut pressed = ShortCut(key, shift);
  if (pressed == scNone) return false;
  auto find = [&](auto& self, const TMenuItem& parent) -> bool {
    for (TMenuItem* item : parent.ShownItems()) {
      if (item->ShortCut() == pressed) {
        item->InitiateAction();
        if (item->Enabled()) {
          TBusy busy(item);
          return item->Click(), true;
        }
      }
      if (item->Enabled() && self(self, *item)) return true;
    }
    return false;
  };
  return find(find, *root_);
}

// --- The open menu -----------------------------------------------------------------------------------------

namespace {

struct TSession;

// One level of an open menu.
class TMenuWindow : public TCustomControl {
 public:
  TMenuWindow(TSession& session, TMenuItem& parent);

  struct TRow {
    TMenuItem* item;
    TRect rect;
  };
  std::vector<TRow> rows;
  std::vector<int> dividers;  // where a line stands between two columns
  int selected = -1;

  int RowAt(TPoint point) const {
    for (std::size_t i = 0; i < rows.size(); ++i)
      if (rows[i].rect.Contains(point)) return static_cast<int>(i);
    return -1;
  }
  void Select(int row) {
    if (row == selected) return;
    selected = row;
    Invalidate();
    if (row >= 0) TellItemChosen(row);
    const auto* own = TOwnerDrawnItem::Of(Item());
    Application().SetHint(own ? own->StatusHint() : row >= 0 ? GetLongHint(Item()->Hint()) : "");
  }
  TOwnerDrawnItem* Suite() const { return rows.empty() ? nullptr : TOwnerDrawnItem::Of(rows[0].item); }
  TMenuItem* Item() const { return selected < 0 ? nullptr : rows[static_cast<std::size_t>(selected)].item; }
  TRole Role() const override { return rlMenu; }
  int AccessibleItemCount() const override { return static_cast<int>(rows.size()); }
  TAccessibleItem AccessibleItem(int index) const override {
    const TRow& row = rows[static_cast<std::size_t>(index)];
    return {rlMenuItem, StripHotkey(row.item->Caption()), row.rect, 0, 0, index == selected, index == selected};
  }

 protected:
  void Paint(TCanvas& canvas) override {
    canvas.FillRect(ClientRect(), clMenu);
    canvas.FrameRect(ClientRect(), clMenuText);
    for (int x : dividers) canvas.FillRect({x, 3, x + 1, ClientHeight() - 3}, clBtnShadow);
    for (std::size_t i = 0; i < rows.size(); ++i) {
      TCanvas part(canvas, rows[i].rect);
      const TRect all{0, 0, rows[i].rect.Width(), rows[i].rect.Height()};
      const bool lit = static_cast<int>(i) == selected;
      auto* own = TOwnerDrawnItem::Of(rows[i].item);
      own ? own->DrawEntry(part, all, lit ? mesSelected : mesNormal) : rows[i].item->DrawItem(part, all, lit);
    }
  }
};

bool IsLine(const TMenuItem& item) { return item.Caption() == "-"; }

// An open menu with all its levels. It sees the user's events before everybody else, so the focus stays where it is.
struct TSession : TInputObserver {
  explicit TSession(TPopupMenu& menu) : menu(menu), waiting(new TTimer(nullptr)) {
    waiting->SetEnabled(false);
    waiting->SetInterval(300);
    waiting->OnTimer = [this](TObject*) {
      waiting->SetEnabled(false);
      OpenBelow(levels.size() - 1, false);
    };
    opened_at = CursorPos();
  }

  bool Observe(const TInput& input) override;
  void Open(TMenuItem& parent, TPoint at, const TRect* beside);
  void OpenBelow(std::size_t level, bool select);
  void CloseFrom(std::size_t level) {
    while (levels.size() > level) levels.pop_back();
  }
  // The windows go at once: a dialog that comes up before the loop has looked again must not lie below them.
  void Close() {
    closed = true;
    for (auto& level : levels) {
      level->rows.clear();
      level->selected = -1;
      level->HideFloating();
    }
    WakePosts();  // the loop that waits looks again
  }
  void Choose(TMenuItem& item) {
    if (!item.Enabled() || IsLine(item) || closed) return;
    chosen = &item;
    Close();
  }
  void Key(int key);
  void Letter(char letter, const TOwnerDrawnItem& suite);
  void Mouse(const TInput& input);

  TPopupMenu& menu;
  std::vector<TOwned<TMenuWindow>> levels;
  TOwned<TTimer> waiting;  // until the entries below the one under the mouse show
  TRef<TMenuItem> chosen;
  TPoint opened_at;
  bool closed = false, pressed = false, pulled_down = false;
};
TSession* session = nullptr;

void CloseMenuWith(const TMenuItem& item) {
  if (!session || session->closed) return;
  for (auto& level : session->levels)
    for (auto& row : level->rows)
      if (row.item == &item) return session->Close();
}

TMenuWindow::TMenuWindow(TSession&, TMenuItem& parent) : TCustomControl(nullptr) {
  TBitmap paper(1, 1);
  const auto canvas = paper.Canvas();
  const int most = Screen().WorkArea().Height() - 4;
  int left = 3, top = 3, column = 0, bottom = 0;
  std::size_t first = 0;
  auto finish = [&] {  // all rows of a column are as wide as the widest
    for (std::size_t i = first; i < rows.size(); ++i) rows[i].rect.Right = left + column;
    first = rows.size();
    left += column;
    column = 0;
  };
  for (TMenuItem* item : parent.ShownItems()) {
    auto* own = TOwnerDrawnItem::Of(item);
    auto [width, height] = own ? own->MeasureEntry(*canvas) : TSize{};
    if (!own) item->MeasureItem(*canvas, width, height);
    if (!rows.empty() && (item->Break() != mbNone || top + height > most)) {
      finish();
      top = 3;
      if (item->Break() == mbBarBreak) dividers.push_back(left + 1), left += 3;
    }
    rows.push_back({item, TRect::Of(left, top, width, height)});
    column = std::max(column, width);
    top += height;
    bottom = std::max(bottom, top);
  }
  finish();
  inherited::SetBounds(0, 0, left + 3, bottom + 3);
}

void TSession::Open(TMenuItem& parent, TPoint at, const TRect* beside) {
  for (TMenuItem* item : parent.ShownItems()) item->InitiateAction();
  TOwned<TMenuWindow> window(new TMenuWindow(*this, parent));
  if (window->rows.empty()) return;
  const TRect area = Screen().AreaAt(beside ? beside->TopLeft() : at);
  const int width = window->Width(), height = window->Height();
  const bool leftwards = window->Suite() && window->Suite()->RunsRightToLeft();
  if (!beside) {
    if (!pulled_down && menu.Alignment() == taCenter) at.X -= width / 2;
    if (!pulled_down && menu.Alignment() == (leftwards ? taLeftJustify : taRightJustify)) at.X -= width;
    if (at.Y + height > area.Bottom && at.Y - height >= area.Top) at.Y -= height;
  } else if (at.X + width > area.Right || (leftwards && beside->Left - width >= area.Left)) {
    at.X = beside->Left - width;
  }
  at.X = std::max(std::min(at.X, area.Right - width), area.Left);
  at.Y = std::max(std::min(at.Y, area.Bottom - height), area.Top);
  window->ShowFloating(at);
  levels.push_back(std::move(window));
}

void TSession::OpenBelow(std::size_t level, bool select) {
  CloseFrom(level + 1);
  TMenuWindow& above = *levels[level];
  TMenuItem* item = above.Item();
  if (!item || !item->Enabled() || item->Count() == 0) return;
  item->Click();  // the place to set up what is below it
  if (closed) return;
  const TRect row = above.rows[static_cast<std::size_t>(above.selected)].rect;
  const TPoint corner = above.ClientToScreen({0, 0});
  const TRect beside = TRect::Of(corner.X, corner.Y, above.Width(), above.Height());
  Open(*item, corner + TPoint{above.Width() - 2, row.Top - 3}, &beside);
  if (select && levels.size() > level + 1) Key(VK_DOWN);
}

void TSession::Key(int key) {
  waiting->SetEnabled(false);
  const std::size_t level = levels.size() - 1;
  TMenuWindow& window = *levels[level];
  const int count = static_cast<int>(window.rows.size());
  auto usable = [&](int row) {
    const TMenuItem& item = *window.rows[static_cast<std::size_t>(row)].item;
    return item.Enabled() && !IsLine(item);
  };
  auto move = [&](int from, int step) {
    for (int i = 0, row = from; i < count; ++i, row = (row + step + count) % count)
      if (usable(row)) return window.Select(row);
  };
  TMenuItem* item = window.Item();
  switch (key) {
    case VK_DOWN: return move((window.selected + 1) % count, 1);
    case VK_UP: return move(window.selected <= 0 ? count - 1 : window.selected - 1, -1);
    case VK_HOME: return move(0, 1);
    case VK_END: return move(count - 1, -1);
    case VK_RIGHT:
      if (item && item->Count()) OpenBelow(level, true);
      return;
    case VK_LEFT:
      if (level > 0) CloseFrom(level);
      return;
    case VK_ESCAPE: return level > 0 ? CloseFrom(level) : Close();
    case VK_RETURN:
    case VK_SPACE:
      if (item && item->Count()) return OpenBelow(level, true);
      if (item) Choose(*item);
      return;
    case VK_MENU:
    case VK_F10: return Close();
    case VK_F1:
      if (auto* own = TOwnerDrawnItem::Of(item); own && own->HelpContext())
        Application().HelpContext(own->HelpContext());
      return;
    default: break;
  }
  if (key >= VK_NUMPAD0 && key <= VK_F12) return;  // their numbers are those of the small letters
  if (window.Suite() && key < 256) return Letter(static_cast<char>(key), *window.Suite());
  std::vector<int> matching;  // from the one behind the selected one on
  for (int i = 1; i <= count; ++i) {
    const int row = (window.selected + i + count) % count;
    const std::string& caption = window.rows[static_cast<std::size_t>(row)].item->Caption();
    const char letter = Accelerator(caption) ? Accelerator(caption) : caption.empty() ? '\0' : LowerCase(caption[0]);
    if (key < 256 && letter == LowerCase(static_cast<char>(key)) && usable(row)) matching.push_back(row);
  }
  if (matching.empty()) return;
  window.Select(matching[0]);
  if (matching.size() == 1) Key(VK_RETURN);
}

void TSession::Letter(char letter, const TOwnerDrawnItem& suite) {
  TMenuWindow& window = *levels.back();
  std::vector<TMenuItem*> entries;
  for (const auto& row : window.rows) entries.push_back(row.item);
  const TMenuLetter found = suite.FindLetter(letter, entries, window.selected);
  if (found.Kind == TMenuLetter::Close) return Close();
  if (found.Row >= 0) window.Select(found.Row);
  if (found.Kind == TMenuLetter::Choose && !closed) Key(VK_RETURN);
}

void TSession::Mouse(const TInput& input) {
  std::size_t level = levels.size();
  while (level > 0 && !levels[level - 1]->BoundsRect().Contains(input.Screen)) --level;
  if (level == 0) {
    if (input.Kind == ikMouseDown) return Close();
    if (input.Kind == ikMouseMove && !levels.back()->Item()) return;
    if (input.Kind == ikMouseMove && (!levels.back()->Item() || !levels.back()->Item()->Count()))
      levels.back()->Select(-1);
    return;
  }
  TMenuWindow& window = *levels[level - 1];
  int row = window.RowAt(input.Screen - window.BoundsRect().TopLeft());
  if (row >= 0 && IsLine(*window.rows[static_cast<std::size_t>(row)].item)) row = -1;
  const bool changed = row != window.selected;
  const TPoint way = input.Screen - opened_at;
  const bool moved = std::abs(way.X) > 4 || std::abs(way.Y) > 4;
  if (input.Kind == ikMouseMove && !moved && !pressed) return;  // it has only just come up under the mouse
  if (changed && (row >= 0 || level == levels.size())) {
    window.Select(row);
    CloseFrom(level);
    waiting->SetEnabled(false);
    if (row >= 0 && window.Item()->Count()) waiting->SetEnabled(true);
  }
  TMenuItem* item = row < 0 ? nullptr : window.rows[static_cast<std::size_t>(row)].item;
  const bool chooses = pulled_down ? input.Button == mbLeft || input.Button == mbRight
                                   : !window.Suite() || window.Suite()->IsChosenWith(input.Button);
  if (input.Kind != ikMouseMove && !chooses) return;
  if (input.Kind == ikMouseDown) {
    pressed = true;
    if (item && item->Count() && levels.size() == level) OpenBelow(level - 1, false);
  }
  if (input.Kind == ikMouseUp && (pressed || moved) && item && !item->Count()) Choose(*item);
}

bool TSession::Observe(const TInput& input) {
  if (closed || levels.empty()) return false;
  switch (input.Kind) {
    case ikKeyDown: Key(input.Key); return true;
    case ikKeyUp: return true;
    case ikMouseWheel: return true;
    case ikActivated: return false;
    case ikFrame:
    case ikDeactivated: Close(); return false;
    default: Mouse(input); return true;
  }
}

}  // namespace

void TPopupMenu::Show(TPoint point, bool pulled_down) {
  if (shown_) return;
  if (session) session->Close();  // there is only one open menu
  TBusy busy(this);
  TRef<TPopupMenu> alive(this);
  point_ = point;
  DoPopup();
  if (!alive) return;
  SetCapture(nullptr);
  Application().CancelHint();

  TRef<TMenuItem> chosen;
  {
    TSession open(*this);
    open.pulled_down = pulled_down;
    open.Open(Items(), point_, nullptr);
    if (open.levels.empty()) return;
    TSession* before = std::exchange(session, &open);
    AddInputObserver(&open, orMenu);
    shown_ = true;
    if (MenuOpened) MenuOpened(*this);
    RunLoop([&] { return open.closed || !alive; });
    RemoveInputObserver(&open);
    session = before;
    chosen = open.chosen;
  }
  shown_ = false;
  Application().SetHint("");
  if (TMenuItem* item = chosen.Get()) Post(item, [item] { item->Click(); });
}

void TPopupMenu::Choose(TMenuItem& item) {
  if (!shown_ || !session || &session->menu != this) return;
  for (const TMenuItem* above = &item; above; above = above->Parent())
    if (!above->Enabled() || !above->Visible()) return;
  session->Choose(item);
}

bool TPopupMenu::IsOpen() const { return shown_ && session && &session->menu == this && !session->closed; }

void TPopupMenu::CloseMenu() {
  if (shown_ && session && &session->menu == this) session->Close();
}
