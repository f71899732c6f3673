#include "platform/widgets/bars.h"

#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"
#include "platform/ui/owner_drawn_item.h"

PUBLISHED(TMainMenuBar) {
  PROPERTY(ParentFont, false);
  PROPERTY(ParentColor, false);
}
PUBLISHED(TStatusBar) {
  PROPERTY(ParentFont, false);
  PROPERTY(ParentColor, false);
}

// --- TMainMenuBar ------------------------------------------------------------------------------------------

namespace {

constexpr int EntryAir = 9, FirstEntry = 2, RowHeight = 24;

// Lets a popup menu show what stands below an entry of another menu.
struct TLentItems : TMenuItem {
  TLentItems() : TMenuItem(nullptr) {}
  std::vector<TMenuItem*> ShownItems() const override {
    return Entry ? Entry->ShownItems() : std::vector<TMenuItem*>();
  }
  TRef<TMenuItem> Entry;
};

// Offers an accelerator to the controls beside the bar, and answers whether one took it.
bool BrotherTakes(const TControl& bar, char character) {
  TMessage message{TMessage::DialogChar};
  message.Character = character;
  for (const TRef<TControl>& brother : RefsTo(bar.Parent()->Controls()))
    if (brother && !message.Handled && !dynamic_cast<TMainMenuBar*>(brother.Get())) brother->Perform(message);
  return message.Handled;
}

}  // namespace

TMainMenuBar::TMainMenuBar(TComponent* owner) : TCustomControl(owner), popup_(*new TPopupMenu(this)) {
  popup_.SetRoot(new TLentItems);
  Font().AssignNamed("tool");
  Font().SetColor(clCaptionText);
  SetColor(clActiveCaption);
  SetControlStyle({});
  SetHeight(RowHeight);
}

void TMainMenuBar::Loaded() {
  inherited::Loaded();
  MenuChanged();
}

void TMainMenuBar::WndProc(TMessage& message) {
  inherited::WndProc(message);
  if (message.Kind == TMessage::ActiveFormChanged) Invalidate();  // entries that draw themselves may look different
}

void TMainMenuBar::MenuChanged() {
  Invalidate();
  if (const int rows = RowCount(); std::exchange(rows_, rows) != rows) SetHeight(rows * RowHeight);
}

int TMainMenuBar::RowCount() const {
  const std::vector<TMenuItem*> entries = Entries();
  int rows = 1;
  for (std::size_t i = 1; i < entries.size(); ++i) rows += entries[i]->Break() != mbNone;
  return rows;
}

std::vector<TMenuItem*> TMainMenuBar::Entries() const {
  const TCustomForm* form = ParentForm(this);
  if (!form || form->Is(csDestroying) || !form->Menu()) return {};
  return form->Menu()->Items().ShownItems();
}

TRect TMainMenuBar::EntryRect(int index) const {
  const TFont& font = const_cast<TMainMenuBar*>(this)->Font();
  TRect rect{0, 0, FirstEntry, Height() / rows_};
  bool first = true;
  for (const TRef<TMenuItem>& watched : RefsTo(Entries())) {
    TMenuItem* entry = watched.Get();
    if (!entry) break;
    if (!std::exchange(first, false) && entry->Break() != mbNone)
      rect = rect.Moved(FirstEntry - rect.Right, rect.Height());
    rect.Left = rect.Right;
    if (auto* own = TOwnerDrawnItem::Of(entry))
      rect.Right += own->MeasureEntry(*TBitmap(1, 1).Canvas()).Width;
    else
      rect.Right += CalcText(font, entry->Caption(), 0, {tfSingleLine}).Width + 2 * EntryAir;
    if (index-- == 0) return RunsRightToLeft() ? rect.Moved(Width() - rect.Left - rect.Right, 0) : rect;
  }
  return {};
}

bool TMainMenuBar::RunsRightToLeft() const {
  const std::vector<TMenuItem*> entries = Entries();
  const auto* own = entries.empty() ? nullptr : TOwnerDrawnItem::Of(entries[0]);
  return own && own->RunsRightToLeft();
}

int TMainMenuBar::EntryAt(TPoint point) const {
  for (int i = 0; i < AccessibleItemCount(); ++i)
    if (EntryRect(i).Contains(point)) return i;
  return -1;
}

TAccessibleItem TMainMenuBar::AccessibleItem(int index) const {
  const std::string caption = StripHotkey(Entries().at(static_cast<std::size_t>(index))->Caption());
  return {rlMenuItem, caption, EntryRect(index), 0, 0, index == open_, index == open_};
}

void TMainMenuBar::Paint(TCanvas& canvas) {
  if (RowCount() != rows_) Post(this, [this] { MenuChanged(); });  // a plain menu does not tell its bar
  int index = 0;
  for (const TRef<TMenuItem>& watched : RefsTo(Entries())) {
    const TRect rect = EntryRect(index);
    TMenuItem* entry = watched.Get();
    if (!entry) break;
    const bool first = index == 0, hot = index == hot_ && open_ < 0, open = index++ == open_;
    if (auto* own = TOwnerDrawnItem::Of(entry)) {
      if (first) canvas.FillRect(ClientRect(), own->BarColor());
      own->DrawEntry(canvas, rect, open ? mesSelected : hot ? mesHot : mesNormal);
      continue;
    }
    if (open) canvas.FillRect(rect, clHighlight);
    canvas.Font.SetColor(!entry->Enabled() ? clGrayText : open ? clHighlightText : Font().Color());
    DrawText(canvas, entry->Caption(), rect, {tfSingleLine, tfCenter, tfVCenter});
  }
}

void TMainMenuBar::OpenMenu(int index) {
  if (open_ >= 0) return;
  TBusy busy(this);
  for (next_ = index; next_ >= 0 && next_ < AccessibleItemCount() && !Is(csDestroying);) {
    const int now = std::exchange(next_, -1);
    TRef<TMenuItem> entry = Entries()[static_cast<std::size_t>(now)];
    entry->Click();  // the place to set up what is below it
    if (!entry || !entry->Enabled() || Is(csDestroying)) break;
    static_cast<TLentItems&>(popup_.Items()).Entry = entry;
    open_ = now, hot_ = -1;
    if (auto* own = TOwnerDrawnItem::Of(entry.Get())) Application().SetHint(own->StatusHint());
    Invalidate();
    // The bar has to see keys before its menu does, and the newest observer is asked first: so it enters itself when
    // the menu is open.
    Post(this, [this] {
      RemoveInputObserver(this);
      if (open_ >= 0) AddInputObserver(this, orMenu);
    });
    const TRect rect = EntryRect(now);
    const TPoint corner = ClientToScreen({RunsRightToLeft() ? rect.Right : rect.Left, rect.Bottom});
    popup_.Popup(corner.X, corner.Y);
    RemoveInputObserver(this);
    open_ = -1;
    Invalidate();
  }
}

// Going along the bar opens menus only: an entry without one is a command, which wants a press of its own.
static bool OpensMenu(const TMenuItem* entry) {
  return entry->Enabled() && (entry->Count() > 0 || !entry->ShownItems().empty());
}

void TMainMenuBar::OpenLater(int index) {
  Post(this, [this, index] { OpenMenu(index); });
}

bool TMainMenuBar::Observe(const TInput& input) {
  if (!popup_.IsOpen()) return false;  // its window has gone already, so the mouse is over the bar again
  const std::vector<TMenuItem*> entries = Entries();
  const auto opens = [&](int index) { return OpensMenu(entries[static_cast<std::size_t>(index)]); };
  const int count = static_cast<int>(entries.size());
  const bool press = input.Kind == ikMouseDown && input.Button == mbLeft;
  int wanted = open_;
  if (input.Kind == ikKeyDown && (input.Key == VK_LEFT || input.Key == VK_RIGHT) && !popup_.TakesArrow(input.Key)) {
    const int step = (input.Key == VK_LEFT) != RunsRightToLeft() ? count - 1 : 1;
    for (int i = 0; i < count; ++i)
      if (wanted = (wanted + step) % count; opens(wanted)) break;
  }
  if (input.Kind == ikMouseMove || press) wanted = EntryAt(ScreenToClient(input.Screen));
  if (input.Kind == ikMouseMove && wanted >= 0 && !opens(wanted)) return false;
  if (wanted < 0 || wanted == open_) return false;
  next_ = wanted;
  popup_.CloseMenu();
  return true;
}

void TMainMenuBar::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (button == mbLeft) OpenLater(EntryAt({x, y}));
}

void TMainMenuBar::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  SetHot(EntryAt({x, y}));
}

void TMainMenuBar::MouseLeave() {
  inherited::MouseLeave();
  SetHot(-1);
}

void TMainMenuBar::SetHot(int index) {
  if (std::exchange(hot_, index) != index) Invalidate();
}

bool TMainMenuBar::DialogChar(char character) {
  if (!ShiftState().Has(ssAlt) || !Showing()) return false;
  const std::vector<TMenuItem*> entries = Entries();
  if (const auto* own = entries.empty() ? nullptr : TOwnerDrawnItem::Of(entries[0])) {
    const TMenuLetter found = own->FindLetter(character, entries, by_letter_);
    if (found.Row < 0) return false;
    const bool marked = IsAccel(character, entries[static_cast<std::size_t>(found.Row)]->Caption());
    if (marked || !BrotherTakes(*this, character)) OpenLater(by_letter_ = found.Row);
    return true;
  }
  int index = 0;
  for (const TMenuItem* entry : entries) {
    if (IsAccel(character, entry->Caption())) return OpenLater(index), true;
    ++index;
  }
  return false;
}

bool TMainMenuBar::DialogKey(int key, TShiftState shift) {
  if (key != VK_F10 || !shift.Empty() || !Showing()) return false;
  const std::vector<TMenuItem*> entries = Entries();
  const auto first = std::find_if(entries.begin(), entries.end(), OpensMenu);
  if (first != entries.end()) OpenLater(static_cast<int>(first - entries.begin()));
  return true;
}

// --- TStatusBar --------------------------------------------------------------------------------------------

TStatusBar::TStatusBar(TComponent* owner) : TCustomControl(owner) {
  Font().AssignNamed("tiny");
  SetColor(clBtnFace);
  SetHeight(22);
}

void TStatusBar::SetPanelText(int index, const std::string& text) {
  if (std::exchange(panels_.at(static_cast<std::size_t>(index)).Text, text) != text) Invalidate(PanelRect(index));
}

void TStatusBar::SetPanelWidth(int index, int width) {
  if (index == PanelCount()) panels_.emplace_back();
  panels_.at(static_cast<std::size_t>(index)).Width = width;
  Invalidate();
}

TRect TStatusBar::PanelRect(int index) const {
  TRect rect{0, 0, 0, Height()};
  for (int i = 0; i <= index; ++i) {
    rect.Left = rect.Right;
    rect.Right += panels_.at(static_cast<std::size_t>(i)).Width;
  }
  return rect;
}

bool TStatusBar::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "Panels")) return inherited::ReadUnpublished(name, value);
  panels_.clear();
  for (const TValue& width : value.AsList) SetPanelWidth(PanelCount(), StrToInt(width.AsText));
  return true;
}

std::vector<std::pair<std::string, TValue>> TStatusBar::WriteUnpublished() const {
  TValue widths;
  widths.Kind = TValue::List;
  for (const TStatusPanel& panel : panels_) widths.AsList.emplace_back(IntToStr(panel.Width));
  auto all = inherited::WriteUnpublished();
  all.emplace_back("Panels", widths);
  return all;
}

void TStatusBar::Paint(TCanvas& canvas) {
  for (int i = 0; i < PanelCount(); ++i) {
    TRect rect = PanelRect(i);
    if (i > 0) canvas.FillRect({rect.Left, 4, rect.Left + 1, Height() - 4}, clBtnShadow);
    rect.Left += i > 0 ? 1 : 6;
    const TTextFlags line{tfSingleLine, tfVCenter, tfNoPrefix};
    DrawText(canvas, Trim(PanelText(i)), rect, line + TTextFlags{i > 0 ? tfCenter : tfEndEllipsis});
  }
}
