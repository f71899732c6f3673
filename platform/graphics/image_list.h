#pragma once

#include <vector>

#include "platform/graphics/bitmap.h"
#include "platform/graphics/canvas.h"

enum TDrawingStyle {
  dsNormal,
  dsSelected,  // half mixed with the blend colour
  dsDisabled,  // grey and pale
};

// Pictures of one size with a number each, from 0. A control that shows them watches the list.
class TImageList : public TComponent {
  CLASS_OF(TImageList, TComponent)
 public:
  explicit TImageList(TComponent* owner);

  int Width() const { return width_; }
  int Height() const { return height_; }
  void SetWidth(int width);  // a change empties the list
  void SetHeight(int height);
  int Count() const { return static_cast<int>(cells_.size()); }

  // The program's own picture of that name as the list's only strip, with its finer twin ("images" and "images@2x").
  const std::string& Strip() const { return strip_; }
  void SetStrip(const std::string& picture);

  // A strip of cells, from the left; `fine` holds the same at double size. Answers the first one's number.
  int Add(const TBitmap& strip, const TBitmap* fine = nullptr);
  int AddMasked(const TBitmap& strip, TColor transparent);  // clDefault: the colour of its bottom left pixel
  void Replace(int index, const TBitmap& cell);             // raises EInvalidOperation outside the list, as Delete does
  void Delete(int index);
  void Clear();
  void Assign(const TObject& source) override;

  // A number outside the list draws nothing.
  void Draw(TCanvas& canvas, int x, int y, int index, bool enabled = true) const;
  void Draw(TCanvas& canvas, int x, int y, int index, TDrawingStyle style, TColor blend = clHighlight) const;

  // Up to 15 pictures can lie over others: give one a number from 1, then draw it by that over any other.
  void Overlay(int index, int number);
  void DrawOverlay(TCanvas& canvas, int x, int y, int index, int number, bool enabled = true) const;

  TBitmap GetBitmap(int index) const;  // with soft edges and at both scales; empty outside the list

  // Runs `changed` after every change, for as long as `watcher` lives. Unwatch ends one Watch, so that a control may
  // use one list for two things.
  void Watch(TComponent* watcher, TNotifyEvent changed);
  void Unwatch(TComponent* watcher);

  // Between these, watchers hear of nothing; then once.
  void BeginUpdate() { ++updating_; }
  void EndUpdate();

 protected:
  void Notification(TComponent* component, TOperation operation) override;

 private:
  void SetSide(int& side, int length);
  void Changed();
  int width_ = 16, height_ = 16, updating_ = 0;
  std::string strip_;
  std::vector<TBitmap> cells_;
  std::vector<int> overlays_;
  std::vector<std::pair<TComponent*, TNotifyEvent>> watchers_;
};
using TCustomImageList = TImageList;

// `watcher` hears of the changes of `list` in place of those of `before`. Either may be null.
void WatchInstead(TImageList* before, TImageList* list, TComponent* watcher, TNotifyEvent changed);
