#pragma once

#include "controls/graphic/base/bitmap_options.h"
#include "platform/graphics/picture.h"
#include "platform/ui/win_control.h"

// Scoped, since image lists have a dsNormal of their own.
enum class TfcImagerDrawStyle { dsNormal, dsCenter, dsStretch, dsTile, dsProportional, dsProportionalCenter };
ENUM_NAMES(TfcImagerDrawStyle, dsNormal, dsCenter, dsStretch, dsTile, dsProportional, dsProportionalCenter)
constexpr auto dsCenter = TfcImagerDrawStyle::dsCenter, dsStretch = TfcImagerDrawStyle::dsStretch,
               dsTile = TfcImagerDrawStyle::dsTile, dsProportional = TfcImagerDrawStyle::dsProportional,
               dsProportionalCenter = TfcImagerDrawStyle::dsProportionalCenter;

// A control that shows a picture through effects, which never touch the picture itself. Effects run once for each
// change and scaling once for each size, never at a paint. Without effects no copy of the picture is made.
template <class Base>
class TfcPictureView : public Base {
 public:
  explicit TfcPictureView(TComponent* owner);

  TPicture& Picture() { return picture_; }
  void SetPicture(const TPersistent& picture) { picture_.Assign(picture); }
  virtual bool IsPictureEmpty() const { return picture_.Empty(); }
  TfcBitmapOptions& BitmapOptions() { return options_; }

  TfcImagerDrawStyle DrawStyle() const { return style_; }
  void SetDrawStyle(TfcImagerDrawStyle style);
  bool AutoSize() const { return auto_size_; }  // takes the picture's size, while Align is alNone
  void SetAutoSize(bool value);
  bool PreProcess() const { return pre_process_; }  // false: stretched to the whole view before the effects
  void SetPreProcess(bool value);
  bool SmoothStretching() const { return work_.SmoothStretching; }  // and as sharp as the screen can
  void SetSmoothStretching(bool value) { work_.SmoothStretching = value, ApplyEffects(); }
  bool Transparent() const { return transparent_; }
  void SetTransparent(bool value) { transparent_ = value, ApplyEffects(); }
  TColor TransparentColor() const { return work_.TransparentColor; }  // clNone: that of the top left pixel
  void SetTransparentColor(TColor color) { work_.TransparentColor = color, ApplyEffects(); }
  bool RespectPalette() const { return work_.RespectPalette; }  // stored only
  void SetRespectPalette(bool value) { work_.RespectPalette = value; }

  TfcBitmap& WorkBitmap();  // the picture with its effects
  TRect DrawRect() const;   // where that stands

  // Gets WorkBitmap after every change of picture or effects. Must be taken out before it goes.
  virtual void RegisterChanges(TfcBitmapNotifier& link) { links_.push_back(&link); }
  virtual void UnRegisterChanges(TfcBitmapNotifier& link) { std::erase(links_, &link); }

  virtual void CopyToClipboard();  // with its effects
  virtual void CutToClipboard();
  virtual void PasteFromClipboard();

  TRole Role() const override { return rlPicture; }
  void SetBounds(int left, int top, int width, int height) override;
  void Loaded() override;

 protected:
  static void PublishView(TPublisher& publisher);
  virtual void PictureChanged() { UpdateBitmapSize(); }
  virtual void BitmapChanged();
  virtual void UpdateBitmapSize();
  virtual void UpdateAutoSize();
  virtual void ApplyEffects() { options_.Changed(); }
  void Paint(TCanvas& canvas) override;

 private:
  bool FillsView() const { return !pre_process_ && style_ >= dsStretch; }
  TSize WorkSize() const;
  bool ShowsPictureItself();
  const TBitmap& Shown(TSize size);

  TPicture picture_;
  mutable TfcBitmapOptions options_;
  TfcBitmap work_;  // empty until it is needed
  TBitmap shown_;   // shares its pixels with one of the two, unless it is stretched coarsely
  std::vector<TfcBitmapNotifier*> links_;
  TfcImagerDrawStyle style_ = TfcImagerDrawStyle::dsNormal;
  bool auto_size_ = false, pre_process_ = true, transparent_ = false;
};

extern template class TfcPictureView<TGraphicControl>;
extern template class TfcPictureView<TCustomControl>;

// The picture view without a window: its parent shows where the picture is not. With Focusable or TabStop it takes the
// focus all the same, and with it the keys that copy, cut and paste.
class TfcCustomImager : public TfcPictureView<TGraphicControl> {
  CLASS_OF(TfcCustomImager, TGraphicControl)
 public:
  using TfcPictureView::TfcPictureView;

  bool Focusable() const { return focusable_; }
  void SetFocusable(bool value) { focusable_ = value, UpdateFocusControl(); }
  bool TabStop() const { return tab_stop_; }
  void SetTabStop(bool value) { tab_stop_ = value, UpdateFocusControl(); }
  int TabOrder() const { return tab_order_; }
  void SetTabOrder(int order) { tab_order_ = order, UpdateFocusControl(); }
  bool Focused() const { return proxy_ && proxy_->Focused(); }
  virtual void SetFocus();  // nothing where it cannot have it

  TNotifyEvent OnEnter, OnExit;
  TKeyEvent OnKeyDown, OnKeyUp;
  TKeyPressEvent OnKeyPress;

  void SetParent(TWinControl* parent) override;

 protected:
  friend class TfcImagerWinControl;
  virtual TWinControl* CreateFocusControl();
  virtual void DoEnter();
  virtual void DoExit();
  virtual void DoKeyDown(int& key, TShiftState shift);
  virtual void DoKeyPress(char& key);
  virtual void DoKeyUp(int& key, TShiftState shift) { OnKeyUp(this, key, shift); }

  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void VisibleChanged() override { inherited::VisibleChanged(), UpdateFocusControl(); }
  void EnabledChanged() override { inherited::EnabledChanged(), UpdateFocusControl(); }

 private:
  void UpdateFocusControl();
  TRef<TWinControl> proxy_;
  int tab_order_ = -1;
  bool focusable_ = false, tab_stop_ = false;
};

class TfcImager : public TfcCustomImager {
  CLASS_OF(TfcImager, TfcCustomImager)
 public:
  using TfcCustomImager::TfcCustomImager;
};

// The same with a window and a colour of its own.
class TfcDBCustomImager : public TfcPictureView<TCustomControl> {
  CLASS_OF(TfcDBCustomImager, TCustomControl)
 public:
  explicit TfcDBCustomImager(TComponent* owner);

 protected:
  void PaintBackground(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
};
