#pragma once

#include "controls/graphic/base/frame.h"
#include "platform/widgets/panels.h"

// A panel that may let its parent show through, and may have the frame of a field in place of its bevels. That frame
// shows the focus while a control inside has it.
class TfcCustomPanel : public TCustomPanel {
  CLASS_OF(TfcCustomPanel, TCustomPanel)
 public:
  explicit TfcCustomPanel(TComponent* owner);  // with a raised outer bevel

  TfcEditFrame& Frame() { return frame_; }
  bool Transparent() const { return transparent_; }
  virtual void SetTransparent(bool value);
  virtual bool IsTransparent() const { return transparent_ && !Is(csDesigning); }
  virtual bool FocusColorsDiffer();  // the frame gives it or its caption another colour without the focus
  TBorderStyle BorderStyle() const { return border_; }  // a thin line; a panel that is no more than one keeps its Color
  void SetBorderStyle(TBorderStyle style);
  bool AutoSize() const { return auto_size_; }  // as large as its controls need
  void SetAutoSize(bool value) { auto_size_ = value, FitControls(); }

  // Kept for descriptions that say them.
  bool FullRepaint() const { return full_repaint_; }
  void SetFullRepaint(bool value) { full_repaint_ = value; }
  bool Locked() const { return locked_; }
  void SetLocked(bool value) { locked_ = value; }
  bool UseDockManager() const { return use_dock_manager_; }
  void SetUseDockManager(bool value) { use_dock_manager_ = value; }

  TRect ClientArea() const override;
  void Loaded() override { inherited::Loaded(), FitControls(); }

 protected:
  void Enter() override;
  void Exit() override;
  void PaintFrame(TCanvas& canvas) override;
  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  void AlignControls(TControl* changed, TRect& rest) override;
  bool RealignsFor(const TControl& child) const override { return auto_size_ || inherited::RealignsFor(child); }

 private:
  void FitControls();
  TfcEditFrame frame_{this};
  TBorderStyle border_ = bsNone;
  bool transparent_ = false, auto_size_ = false, full_repaint_ = true, locked_ = false, use_dock_manager_ = false;
};

class TfcPanel : public TfcCustomPanel {
  CLASS_OF(TfcPanel, TfcCustomPanel)
 public:
  using TfcCustomPanel::TfcCustomPanel;
};
