#pragma once

#include "controls/chrome/menu_item.h"
#include "platform/widgets/buttons.h"

// An entry that is a picture.
class TCoolItemImage : public TCoolItemStandard {
  CLASS_OF(TCoolItemImage, TCoolItemStandard)
 public:
  explicit TCoolItemImage(TComponent* owner);
  TBitmap& Bitmap() { return bitmap_; }
  void Click() override;

 protected:
  void Measure(TItemDimensions& dimensions) override;
  void PaintItem(TCanvas& canvas) override;

 private:
  TBitmap bitmap_;
};

// What items of a menu bar share: the pressed mouse button decides, and leaving one depends on menu mode.
class TCoolBarItem : public TCoolItem {
  CLASS_OF(TCoolBarItem, TCoolItem)
 public:
  explicit TCoolBarItem(TComponent* owner);

 protected:
  void Measure(TItemDimensions& dimensions) override;
  bool StaysSelected() const override;  // in menu mode
  // Upright on a vertical bar.
  void PaintContent(TCanvas& canvas, const TRect& rect, int margin, TButtonLayout layout = blGlyphLeft);
};

// An item of a menu bar, with a drop-down as a rule.
class TCoolItemMain2000 : public TCoolBarItem {
  CLASS_OF(TCoolItemMain2000, TCoolBarItem)
 public:
  explicit TCoolItemMain2000(TComponent* owner);

  void OpenDropDown();       // in menu mode, in place of the one that is open
  bool IsOpenTitle() const;  // its drop-down has been opened, and the next click closes it
  bool SelectByKey(int key) override;
  TPoint GetPopupPoint() const override;
  void Click() override;

 protected:
  void PaintItem(TCanvas& canvas) override;
  void Hovered() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
};

enum TSeparatorStyle { ssStandard, ss2000, ss2000Hidden };
ENUM_NAMES(TSeparatorStyle, ssStandard, ss2000, ss2000Hidden)

// A line between entries, with a caption if one likes. Keys go past it.
class TCoolItemSeparator2000 : public TCoolItem {
  CLASS_OF(TCoolItemSeparator2000, TCoolItem)
 public:
  explicit TCoolItemSeparator2000(TComponent* owner);

  TSeparatorStyle SeparatorStyle() const { return style_; }  // ss2000Hidden: shows with the hidden items only
  void SetSeparatorStyle(TSeparatorStyle style);
  bool NoPattern() const { return no_pattern_; }
  void SetNoPattern(bool value) { Repaint(no_pattern_, value); }

  TRole Role() const override { return rlNone; }

 protected:
  void Measure(TItemDimensions& dimensions) override;
  void PaintItem(TCanvas& canvas) override;
  bool SelectedByMouse() const override { return false; }

 private:
  TSeparatorStyle style_ = ss2000;
  bool no_pattern_ = false;
};

// Stands in a drop-down as long as that hides items, and shows them: by a click, or when the mouse rests on it.
class TCoolItemTrigger : public TCoolItem {
  CLASS_OF(TCoolItemTrigger, TCoolItem)
 public:
  explicit TCoolItemTrigger(TComponent* owner);

  bool SelectByKey(int key) override;
  void Waited() override { Click(); }
  void Click() override;

 protected:
  void Measure(TItemDimensions& dimensions) override;
  void PaintItem(TCanvas& canvas) override;
  void Hovered() override;
};

enum TScrollingType { stUp, stDown };
ENUM_NAMES(TScrollingType, stUp, stDown)

// An arrow at the edge of a long drop-down: scrolls for as long as the mouse rests on it. Give it to the menu after
// the items.
class TCoolItemScroller : public TCoolItem {
  CLASS_OF(TCoolItemScroller, TCoolItem)
 public:
  using TCoolItem::TCoolItem;

  TScrollingType ScrollingType() const { return type_; }
  void SetScrollingType(TScrollingType type) { Remeasure(type_, type); }
  int ScrollByUnits() const { return units_; }  // pixels
  void SetScrollByUnits(int units) { units_ = units; }

  void Waited() override;
  void Click() override;

 protected:
  void Measure(TItemDimensions& dimensions) override;
  void PaintItem(TCanvas& canvas) override;
  void Hovered() override;

 private:
  int Rest() const;  // how much is still to come, in pixels
  TScrollingType type_ = stDown;
  int units_ = 18;
};

enum TCoolButtonStyle { cbsButton, cbsSeparator, cbsDivider };
ENUM_NAMES(TCoolButtonStyle, cbsButton, cbsSeparator, cbsDivider)

// A button of a menu bar, or the space or line between two.
class TCoolToolButton : public TCoolBarItem {
  CLASS_OF(TCoolToolButton, TCoolBarItem)
 public:
  explicit TCoolToolButton(TComponent* owner);

  bool Flat() const { return flat_; }
  void SetFlat(bool value) { Repaint(flat_, value); }
  TButtonLayout Layout() const { return layout_; }  // where the picture stands
  void SetLayout(TButtonLayout layout) { Repaint(layout_, layout); }
  int Margin() const { return margin_; }
  void SetMargin(int margin) { Repaint(margin_, margin); }
  TCoolButtonStyle ButtonStyle() const { return style_; }
  void SetButtonStyle(TCoolButtonStyle style) { Repaint(style_, style); }

  void SetParent(TWinControl* parent) override;  // raises EInvalidOperation for anything but a menu bar
  bool SelectByKey(int key) override;
  void Click() override;

 protected:
  void PaintItem(TCanvas& canvas) override;
  bool SelectedByMouse() const override { return Enabled() && flat_; }
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  int margin_ = 4;
  TButtonLayout layout_ = blGlyphLeft;
  TCoolButtonStyle style_ = cbsButton;
  bool flat_ = false, pressed_ = false;
};
