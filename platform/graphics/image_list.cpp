#include "platform/graphics/image_list.h"

#include "platform/core/published.h"
#include "platform/graphics/picture.h"

PUBLISHED(TImageList) {
  PROPERTY(Width, 16);
  PROPERTY(Height, 16);
  PROPERTY(Strip, "");
}

TImageList::TImageList(TComponent* owner) : TComponent(owner) {}

void TImageList::SetWidth(int width) { SetSide(width_, width); }
void TImageList::SetHeight(int height) { SetSide(height_, height); }

void TImageList::SetSide(int& side, int length) {
  if (length == side) return;
  side = std::max(length, 1);
  Clear();
  if (!strip_.empty()) SetStrip(strip_);
}

void TImageList::SetStrip(const std::string& picture) {
  TBitmap bitmap;
  if (!picture.empty() && !FindPicture(picture, bitmap)) throw EResNotFound("Resource " + picture + " not found");
  strip_ = picture;
  BeginUpdate();
  Clear();
  Add(bitmap);
  EndUpdate();
}

int TImageList::Add(const TBitmap& strip, const TBitmap* fine) {
  const int first = Count();
  TBitmap whole(strip);
  if (fine) whole.SetFine(*fine);
  for (int x = 0; x + width_ <= strip.Width(); x += width_)
    cells_.push_back(whole.Part(TRect::Of(x, 0, width_, height_)));
  Changed();
  return first;
}

int TImageList::AddMasked(const TBitmap& strip, TColor transparent) {
  TBitmap keyed(strip);
  keyed.SetTransparentColor(transparent);
  return Add(keyed);
}

namespace {

void Check(int index, int count) {
  if (index < 0 || index >= count) throw EInvalidOperation("Invalid image list index");
}

}  // namespace

void TImageList::Replace(int index, const TBitmap& cell) {
  Check(index, Count());
  cells_[static_cast<std::size_t>(index)] = cell.Part({0, 0, width_, height_});
  Changed();
}

void TImageList::Delete(int index) {
  Check(index, Count());
  cells_.erase(cells_.begin() + index);
  Changed();
}

void TImageList::Clear() {
  if (cells_.empty()) return;
  cells_.clear();
  Changed();
}

void TImageList::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TImageList*>(&source);
  if (!other) return inherited::Assign(source);
  width_ = other->width_;
  height_ = other->height_;
  strip_ = other->strip_;
  cells_ = other->cells_;
  overlays_ = other->overlays_;
  Changed();
}

void TImageList::Draw(TCanvas& canvas, int x, int y, int index, bool enabled) const {
  Draw(canvas, x, y, index, enabled ? dsNormal : dsDisabled);
}

void TImageList::Draw(TCanvas& canvas, int x, int y, int index, TDrawingStyle style, TColor blend) const {
  if (index < 0 || index >= Count()) return;
  const TBitmap& cell = cells_[static_cast<std::size_t>(index)];
  if (style == dsDisabled) return canvas.Draw(x, y, cell.Disabled());
  canvas.Draw(x, y, cell);
  if (style == dsNormal || blend == clNone) return;
  TBitmap shade = TBitmap::Clear(width_, height_);
  shade.Canvas()->FillMask(0, 0, cell.Mask(), blend);
  canvas.DrawBlended(TRect::Of(x, y, width_, height_), shade, 128);
}

void TImageList::Overlay(int index, int number) {
  if (number < 1 || number > 15) throw EInvalidOperation("Invalid overlay number");
  overlays_.resize(16, -1);
  overlays_[static_cast<std::size_t>(number)] = index;
}

void TImageList::DrawOverlay(TCanvas& canvas, int x, int y, int index, int number, bool enabled) const {
  Draw(canvas, x, y, index, enabled);
  if (number > 0 && number < static_cast<int>(overlays_.size()))
    Draw(canvas, x, y, overlays_[static_cast<std::size_t>(number)], enabled);
}

TBitmap TImageList::GetBitmap(int index) const {
  return index < 0 || index >= Count() ? TBitmap() : cells_[static_cast<std::size_t>(index)];
}

void TImageList::Watch(TComponent* watcher, TNotifyEvent changed) {
  FreeNotification(watcher);
  watchers_.emplace_back(watcher, std::move(changed));
}

void TImageList::Unwatch(TComponent* watcher) {
  const auto one = std::ranges::find_if(watchers_, [&](auto& other) { return other.first == watcher; });
  if (one != watchers_.end()) watchers_.erase(one);
}

void WatchInstead(TImageList* before, TImageList* list, TComponent* watcher, TNotifyEvent changed) {
  if (before) before->Unwatch(watcher);
  if (list) list->Watch(watcher, std::move(changed));
}

void TImageList::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove) std::erase_if(watchers_, [&](auto& one) { return one.first == component; });
}

void TImageList::EndUpdate() {
  if (--updating_ == 0) Changed();
}

void TImageList::Changed() {
  if (updating_) return;
  for (auto& watcher : std::vector(watchers_)) watcher.second(this);
}
