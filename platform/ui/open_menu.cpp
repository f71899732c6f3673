#include "platform/core/text.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"
#include "platform/ui/hint.h"
#include "platform/ui/menu.h"
#include "platform/ui/owner_drawn_item.h"
#include "platform/ui/session_end.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"

// A plain menu while it is open (TPopupMenu in menu.h): its windows, one for each level, and what the user does there.

std::function<void(TPopupMenu&)> MenuOpened;

namespace {

// One level of an open menu.
class TMenuWindow : public TCustomControl {
 public:
  explicit TMenuWindow(TMenuItem& parent);

  struct TRow {
    TMenuItem* Item;
    TRect Rect;
  };
  std::vector<TRow> Rows;
  std::vector<int> Dividers;  // where a line stands between two columns
  int Selected = -1;

  int RowAt(TPoint point) const {
    for (std::size_t i = 0; i < Rows.size(); ++i)
      if (Rows[i].Rect.Contains(point)) return static_cast<int>(i);
    return -1;
  }
  void Select(int row) {
    if (row == Selected) return;
    Selected = row;
    Invalidate();
    if (row >= 0) TellItemChosen(row);
    const auto* own = TOwnerDrawnItem::Of(Item());
    Application().SetHint(own ? own->StatusHint() : row >= 0 ? GetLongHint(Item()->Hint()) : "");
  }
  TOwnerDrawnItem* Suite() const { return Rows.empty() ? nullptr : TOwnerDrawnItem::Of(Rows[0].Item); }
  TMenuItem* Item() const { return Selected < 0 ? nullptr : Rows[static_cast<std::size_t>(Selected)].Item; }
  TRole Role() const override { return rlMenu; }
  int AccessibleItemCount() const override { return static_cast<int>(Rows.size()); }
  TAccessibleItem AccessibleItem(int index) const override {
    const TRow& row = Rows[static_cast<std::size_t>(index)];
    return {rlMenuItem, StripHotkey(row.Item->Caption()), row.Rect, 0, 0, index == Selected, index == Selected};
  }

 protected:
  void Paint(TCanvas& canvas) override {
    canvas.FillRect(ClientRect(), clMenu);
    canvas.FrameRect(ClientRect(), clMenuText);
    for (int x : Dividers) canvas.FillRect({x, 3, x + 1, ClientHeight() - 3}, clBtnShadow);
    for (std::size_t i = 0; i < Rows.size(); ++i) {
      TCanvas part(canvas, Rows[i].Rect);
      const TRect all{0, 0, Rows[i].Rect.Width(), Rows[i].Rect.Height()};
      const bool lit = static_cast<int>(i) == Selected;
      auto* own = TOwnerDrawnItem::Of(Rows[i].Item);
      own ? own->DrawEntry(part, all, lit ? mesSelected : mesNormal) : Rows[i].Item->DrawItem(part, all, lit);
    }
  }
};

bool IsLine(const TMenuItem& item) { return item.Caption() == "-"; }

// An open menu with all its levels. It sees the user's events before everybody else, so the focus stays where it is.
struct TSession : TInputObserver {
  explicit TSession(TPopupMenu& menu) : Menu(menu), Waiting(new TTimer(nullptr)) {
    Waiting->SetEnabled(false);
    Waiting->SetInterval(300);
    Waiting->OnTimer = [this](TObject*) {
      Waiting->SetEnabled(false);
      const auto holds_mouse = [](const auto& level) { return level->BoundsRect().Contains(CursorPos()); };
      if (!holds_mouse(Levels.back()) && std::any_of(Levels.begin(), Levels.end(), holds_mouse))
        return;  // the mouse has gone back
      OpenBelow(Levels.size() - 1, false);
    };
    OpenedAt = CursorPos();
  }

  bool Observe(const TInput& input) override;
  void Open(TMenuItem& parent, TPoint at, const TRect* beside);
  void OpenBelow(std::size_t level, bool select);
  void CloseFrom(std::size_t level) {
    while (Levels.size() > level) Levels.pop_back();
  }
  // Hides the windows at once: the loop of Show ends later, and a dialog that opens before that must not lie below
  // them.
  void Close() {
    Closed = true;
    for (auto& level : Levels) {
      level->Rows.clear();
      level->Selected = -1;
      level->HideFloating();
    }
    WakePosts();  // the loop that waits looks again
  }
  void Choose(TMenuItem& item) {
    if (!item.Enabled() || IsLine(item) || Closed) return;
    Chosen = &item;
    Close();
  }
  void Key(int key);
  void Letter(char letter, const TOwnerDrawnItem& suite);
  void Mouse(const TInput& input);

  TPopupMenu& Menu;
  std::vector<TOwned<TMenuWindow>> Levels;
  TOwned<TTimer> Waiting;  // until the entries below the one under the mouse show
  TRef<TMenuItem> Chosen;
  TPoint OpenedAt;
  bool Closed = false, Pressed = false, PulledDown = false;
};
TSession* session = nullptr;

TMenuWindow::TMenuWindow(TMenuItem& parent) : TCustomControl(nullptr) {
  TBitmap paper(1, 1);
  const auto canvas = paper.Canvas();
  const int most = Screen().WorkArea().Height() - 4;
  int left = 3, top = 3, column = 0, bottom = 0;
  std::size_t first = 0;
  auto finish = [&] {  // all rows of a column are as wide as the widest
    for (std::size_t i = first; i < Rows.size(); ++i) Rows[i].Rect.Right = left + column;
    first = Rows.size();
    left += column;
    column = 0;
  };
  for (TMenuItem* item : parent.ShownItems()) {
    auto* own = TOwnerDrawnItem::Of(item);
    auto [width, height] = own ? own->MeasureEntry(*canvas) : TSize{};
    if (!own) item->MeasureItem(*canvas, width, height);
    if (!Rows.empty() && (item->Break() != mbNone || top + height > most)) {
      finish();
      top = 3;
      if (item->Break() == mbBarBreak) Dividers.push_back(left + 1), left += 3;
    }
    Rows.push_back({item, TRect::Of(left, top, width, height)});
    column = std::max(column, width);
    top += height;
    bottom = std::max(bottom, top);
  }
  finish();
  inherited::SetBounds(0, 0, left + 3, bottom + 3);
}

void TSession::Open(TMenuItem& parent, TPoint at, const TRect* beside) {
  for (TMenuItem* item : parent.ShownItems()) item->InitiateAction();
  TOwned<TMenuWindow> window(new TMenuWindow(parent));
  if (window->Rows.empty()) return;
  const TRect area = Screen().AreaAt(beside ? beside->TopLeft() : at);
  const int width = window->Width(), height = window->Height();
  const bool leftwards = window->Suite() && window->Suite()->RunsRightToLeft();
  if (!beside) {
    if (!PulledDown && Menu.Alignment() == taCenter) at.X -= width / 2;
    if (!PulledDown && Menu.Alignment() == (leftwards ? taLeftJustify : taRightJustify)) at.X -= width;
    if (at.Y + height > area.Bottom && at.Y - height >= area.Top) at.Y -= height;
  } else if (at.X + width > area.Right || (leftwards && beside->Left - width >= area.Left)) {
    at.X = beside->Left - width;
  }
  at.X = std::max(std::min(at.X, area.Right - width), area.Left);
  at.Y = std::max(std::min(at.Y, area.Bottom - height), area.Top);
  window->ShowFloating(at);
  Levels.push_back(std::move(window));
}

void TSession::OpenBelow(std::size_t level, bool select) {
  CloseFrom(level + 1);
  TMenuWindow& above = *Levels[level];
  TMenuItem* item = above.Item();
  if (!item || !item->Enabled() || item->Count() == 0) return;
  item->Click();  // the place to set up what is below it
  if (Closed) return;
  const TRect row = above.Rows[static_cast<std::size_t>(above.Selected)].Rect;
  const TPoint corner = above.ClientToScreen({0, 0});
  const TRect beside = TRect::Of(corner.X, corner.Y, above.Width(), above.Height());
  Open(*item, corner + TPoint{above.Width() - 2, row.Top - 3}, &beside);
  if (select && Levels.size() > level + 1) Key(VK_DOWN);
}

void TSession::Key(int key) {
  Waiting->SetEnabled(false);
  const std::size_t level = Levels.size() - 1;
  TMenuWindow& window = *Levels[level];
  const int count = static_cast<int>(window.Rows.size());
  auto usable = [&](int row) {
    const TMenuItem& item = *window.Rows[static_cast<std::size_t>(row)].Item;
    return item.Enabled() && !IsLine(item);
  };
  auto move = [&](int from, int step) {
    for (int i = 0, row = from; i < count; ++i, row = (row + step + count) % count)
      if (usable(row)) return window.Select(row);
  };
  TMenuItem* item = window.Item();
  switch (key) {
    case VK_DOWN: return move((window.Selected + 1) % count, 1);
    case VK_UP: return move(window.Selected <= 0 ? count - 1 : window.Selected - 1, -1);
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
  std::vector<int> matching;  // rows, beginning behind the selected one
  for (int i = 1; i <= count; ++i) {
    const int row = (window.Selected + i + count) % count;
    const std::string& caption = window.Rows[static_cast<std::size_t>(row)].Item->Caption();
    const char letter = Accelerator(caption) ? Accelerator(caption) : caption.empty() ? '\0' : LowerCase(caption[0]);
    if (key < 256 && letter == LowerCase(static_cast<char>(key)) && usable(row)) matching.push_back(row);
  }
  if (matching.empty()) return;
  window.Select(matching[0]);
  if (matching.size() == 1) Key(VK_RETURN);
}

void TSession::Letter(char letter, const TOwnerDrawnItem& suite) {
  TMenuWindow& window = *Levels.back();
  std::vector<TMenuItem*> entries;
  for (const auto& row : window.Rows) entries.push_back(row.Item);
  const TMenuLetter found = suite.FindLetter(letter, entries, window.Selected);
  if (found.Kind == TMenuLetter::Close) return Close();
  if (found.Row >= 0) window.Select(found.Row);
  if (found.Kind == TMenuLetter::Choose && !Closed) Key(VK_RETURN);
}

void TSession::Mouse(const TInput& input) {
  std::size_t level = Levels.size();
  while (level > 0 && !Levels[level - 1]->BoundsRect().Contains(input.Screen)) --level;
  if (level == 0) {
    if (input.Kind == ikMouseDown) return Close();
    // An entry with others below it stays selected, since the mouse may be on its way to them.
    const TMenuItem* selected = Levels.back()->Item();
    if (input.Kind == ikMouseMove && selected && !selected->Count()) Levels.back()->Select(-1);
    return;
  }
  TMenuWindow& window = *Levels[level - 1];
  int row = window.RowAt(input.Screen - window.BoundsRect().TopLeft());
  if (row >= 0 && IsLine(*window.Rows[static_cast<std::size_t>(row)].Item)) row = -1;
  const bool changed = row != window.Selected;
  const TPoint way = input.Screen - OpenedAt;
  const int far = std::max(std::abs(way.X), std::abs(way.Y));
  const bool moved = far > 4, dragged = far >= 10;  // a hand that trembles on what opens the menu chooses nothing
  if (input.Kind == ikMouseMove && !moved && !Pressed) return;  // it has only just come up under the mouse
  if (changed && (row >= 0 || level == Levels.size())) {
    window.Select(row);
    CloseFrom(level);
    Waiting->SetEnabled(false);
    if (row >= 0 && window.Item()->Count()) Waiting->SetEnabled(true);
  }
  TMenuItem* item = row < 0 ? nullptr : window.Rows[static_cast<std::size_t>(row)].Item;
  const bool chooses = PulledDown ? input.Button == mbLeft || input.Button == mbRight
                                  : !window.Suite() || window.Suite()->IsChosenWith(input.Button);
  if (input.Kind != ikMouseMove && !chooses) return;
  if (input.Kind == ikMouseDown) {
    Pressed = true;
    if (item && item->Count() && Levels.size() == level) OpenBelow(level - 1, false);
  }
  if (input.Kind == ikMouseUp && (Pressed || dragged) && item && !item->Count()) Choose(*item);
}

bool TSession::Observe(const TInput& input) {
  if (Closed || Levels.empty()) return false;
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

void CloseMenuWith(const TMenuItem& item) {
  if (!session || session->Closed) return;
  for (auto& level : session->Levels)
    for (auto& row : level->Rows)
      if (row.Item == &item) return session->Close();
}

bool TPopupMenu::TakesArrow(int key) const {
  if (!IsOpen() || session->Levels.empty()) return false;
  const TMenuItem* item = session->Levels.back()->Item();
  return key == VK_LEFT ? session->Levels.size() > 1 : item && item->Enabled() && item->Count() > 0;
}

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
    open.PulledDown = pulled_down;
    open.Open(Items(), point_, nullptr);
    if (open.Levels.empty()) return;
    TSession* before = std::exchange(session, &open);
    AddInputObserver(&open, orMenu);
    shown_ = true;
    if (MenuOpened) MenuOpened(*this);
    RunLoop([&] { return open.Closed || !alive || NobodyToAsk(); });
    RemoveInputObserver(&open);
    session = before;
    chosen = open.Chosen;
  }
  shown_ = false;
  Application().SetHint("");
  if (TMenuItem* item = chosen.Get()) Post(item, [item] { item->Click(); });
}

void TPopupMenu::Choose(TMenuItem& item) {
  if (!shown_ || !session || &session->Menu != this) return;
  for (const TMenuItem* above = &item; above; above = above->Parent())
    if (!above->Enabled() || !above->Visible()) return;
  session->Choose(item);
}

bool TPopupMenu::IsOpen() const { return shown_ && session && &session->Menu == this && !session->Closed; }

void TPopupMenu::CloseMenu() {
  if (shown_ && session && &session->Menu == this) session->Close();
}
