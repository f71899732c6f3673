#pragma once

#include <span>

#include "platform/ui/menu.h"

enum TEntryState { mesNormal, mesHot /* under the mouse, in a menu bar */, mesSelected };

// What a letter does in an open menu.
struct TMenuLetter {
  enum TKind { Nothing, Close, Choose, Select } Kind = Nothing;
  int Row = -1;
};

// A second base for the TMenuItem of a suite whose menus have looks and manners of their own. The menu window and the
// menu bar then leave to it what they otherwise do themselves.
class TOwnerDrawnItem {
 public:
  virtual ~TOwnerDrawnItem() = default;
  static TOwnerDrawnItem* Of(TMenuItem* item) { return dynamic_cast<TOwnerDrawnItem*>(item); }

  virtual TSize MeasureEntry(TCanvas& canvas) = 0;
  virtual void DrawEntry(TCanvas& canvas, const TRect& rect, TEntryState state) = 0;
  virtual std::string StatusHint() const = 0;  // the application's Hint while it is selected
  virtual int HelpContext() const = 0;         // the page for F1

  // These four speak for the whole menu: the first of the entries that show together is asked.
  virtual TMenuLetter FindLetter(char letter, std::span<TMenuItem* const> entries, int selected) const = 0;
  virtual bool RunsRightToLeft() const = 0;  // a bar begins at its right end; other menus open to the left
  virtual bool IsChosenWith(TMouseButton button) const = 0;
  virtual TColor BarColor() const = 0;
};
