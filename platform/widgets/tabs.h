#pragma once

#include "platform/ui/win_control.h"

class TTabSheet;

// Pages of which one shows, with a tab for each. Arrow keys, Ctrl+Tab and the letters of the captions change the page.
class TPageControl : public TCustomControl {
  CLASS_OF(TPageControl, TCustomControl)
 public:
  explicit TPageControl(TComponent* owner);

  int PageCount() const { return static_cast<int>(pages_.size()); }
  TTabSheet* Page(int index) const { return pages_[static_cast<std::size_t>(index)]; }
  TTabSheet* ActivePage() const { return active_; }  // null without pages
  void SetActivePage(TTabSheet* page);               // reports nothing
  int ActivePageIndex() const;                       // -1: none
  void SetActivePageIndex(int index);
  TNotifyEvent OnChange;               // the user chose another page
  TEvent<TObject*, bool&> OnChanging;  // may refuse

  TRect ClientArea() const override;  // below the tabs
  TRole Role() const override { return rlTabList; }
  int AccessibleItemCount() const override { return PageCount(); }
  TAccessibleItem AccessibleItem(int index) const override;
  void ChooseAccessibleItem(int index) override { Choose(Page(index)); }
  void BeforeDestruction() override;

 protected:
  void PaintFrame(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void FocusGained() override { Invalidate(); }
  void FocusLost() override { Invalidate(); }
  void FontChanged() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  bool DialogKey(int key, TShiftState shift) override;
  bool DialogChar(char character) override;

 private:
  friend class TTabSheet;
  TRect TabRect(const TTabSheet* page) const;  // in the control's own rectangle
  void AddPage(TTabSheet* page);
  void RemovePage(TTabSheet* page);
  void Choose(TTabSheet* page);
  void ChooseNext(bool forward);  // round the end

  std::vector<TTabSheet*> pages_;
  TTabSheet* active_ = nullptr;
};

// A page. Its parent is its page control; its Caption stands on the tab.
class TTabSheet : public TCustomControl {
  CLASS_OF(TTabSheet, TCustomControl)
 public:
  explicit TTabSheet(TComponent* owner);

  void SetParent(TWinControl* parent) override;
  void BeforeDestruction() override;

 protected:
  void TextChanged() override;

 private:
  friend class TPageControl;
  TPageControl* control_ = nullptr;
};
