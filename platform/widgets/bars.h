#pragma once

#include "platform/ui/menu.h"
#include "platform/ui/win_control.h"

// The bars at the top and the bottom of a plain window.

// Shows the main menu of its form. A click, F10, or Alt with an entry's letter opens that entry's menu; the mouse and
// the left and right arrows go on to the next ones. An entry without a menu is a command: only a click or its letter
// runs it. An entry with a Break begins a new row, and the bar grows by it.
class TMainMenuBar : public TCustomControl, TInputObserver {
  CLASS_OF(TMainMenuBar, TCustomControl)
 public:
  explicit TMainMenuBar(TComponent* owner);

  std::vector<TMenuItem*> Entries() const;  // those that show
  TRect EntryRect(int index) const;
  void OpenMenu(int index);  // returns when the menus have closed
  void MenuChanged();        // takes the height of its rows, and paints them anew
  void Loaded() override;
  void WndProc(TMessage& message) override;

  TRole Role() const override { return rlMenu; }
  int AccessibleItemCount() const override { return static_cast<int>(Entries().size()); }
  TAccessibleItem AccessibleItem(int index) const override;
  void ChooseAccessibleItem(int index) override { OpenLater(index); }

 protected:
  void Paint(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseLeave() override;
  bool DialogChar(char character) override;
  bool DialogKey(int key, TShiftState shift) override;

 private:
  bool Observe(const TInput& input) override;  // while a menu is open
  int EntryAt(TPoint point) const;
  void OpenLater(int index);
  void SetHot(int index);
  bool RunsRightToLeft() const;
  int RowCount() const;

  TPopupMenu& popup_;
  int open_ = -1, next_ = -1, hot_ = -1;
  int rows_ = 1;        // that its height is made for
  int by_letter_ = -1;  // the entry that a letter opened last: those that share one take turns
};

// A row of texts. In a description: Panels=("520" "32"), their widths.
class TStatusBar : public TCustomControl {
  CLASS_OF(TStatusBar, TCustomControl)
 public:
  explicit TStatusBar(TComponent* owner);

  int PanelCount() const { return static_cast<int>(panels_.size()); }
  const std::string& PanelText(int index) const { return panels_.at(static_cast<std::size_t>(index)).Text; }
  void SetPanelText(int index, const std::string& text);
  void SetPanelWidth(int index, int width);  // the panel after the last one is a new one
  TRect PanelRect(int index) const;

  bool ReadUnpublished(std::string_view name, const TValue& value) override;
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;
  int AccessibleItemCount() const override { return PanelCount(); }
  TAccessibleItem AccessibleItem(int index) const override { return {rlLabel, PanelText(index), PanelRect(index)}; }

 protected:
  void Paint(TCanvas& canvas) override;

 private:
  struct TStatusPanel {
    std::string Text;
    int Width = 0;
  };
  std::vector<TStatusPanel> panels_;
};
