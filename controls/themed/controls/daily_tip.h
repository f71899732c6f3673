#pragma once

#include "controls/themed/base/string_pool.h"
#include "controls/themed/controls/html_render.h"
#include "platform/ui/form.h"

class TElCheckBox;
class TElHTMLLabel;
class TElStyleManager;
class TLabel;

// The tip of the day: one out of the program's texts from StartID to EndID, or out of a pool, chosen by chance.
//
//   dialog->SetShowNextTime(show_tips);
//   dialog->Execute();
//   show_tips = dialog->ShowNextTime();
class TElDailyTipDialog : public TComponent {
  CLASS_OF(TElDailyTipDialog, TComponent)
 public:
  explicit TElDailyTipDialog(TComponent* owner);
  ~TElDailyTipDialog() override;

  void Execute();  // returns when the window is closed, in whatever way

  bool ShowNextTime() const { return show_next_time_; }  // the window's check box, before and after
  void SetShowNextTime(bool value) { show_next_time_ = value; }
  int StartID() const { return start_id_; }  // a negative one is ignored
  void SetStartID(int id) { start_id_ = id < 0 ? start_id_ : id; }
  int EndID() const { return end_id_; }  // and so is one below StartID
  void SetEndID(int id) { end_id_ = id < start_id_ ? end_id_ : id; }
  TElStringPool* StringPool() const { return pool_.Get(); }
  void SetStringPool(TElStringPool* pool) { pool_ = pool; }
  bool ShowTipNumber() const { return show_number_; }
  void SetShowTipNumber(bool value) { show_number_ = value; }

  // For the label that shows the tip, which is the Sender of both events.
  bool IsHTML() const { return is_html_; }
  void SetIsHTML(bool value) { is_html_ = value; }
  TColor LinkColor() const { return link_color_; }
  virtual void SetLinkColor(TColor color) { link_color_ = color; }
  TFontStyles LinkStyle() const { return link_style_; }
  virtual void SetLinkStyle(TFontStyles style) { link_style_ = style; }
  TElHTMLImageNeededEvent OnImageNeeded;
  TElHTMLLinkClickEvent OnLinkClick;

  // For every component of the window that has such a property.
  TElStyleManager* StyleManager() const;
  void SetStyleManager(TElStyleManager* manager);
  const std::string& StyleName() const { return style_name_; }
  void SetStyleName(const std::string& name) { style_name_ = name; }
  bool UseXPThemes() const { return use_themes_; }
  void SetUseXPThemes(bool value) { use_themes_ = value; }

 private:
  TRef<TElStringPool> pool_;
  TRef<TElStyleManager> styles_;
  std::string style_name_;
  int start_id_ = 10001, end_id_ = 10001;
  TColor link_color_ = clBlack;
  TFontStyles link_style_;
  bool show_next_time_ = false, show_number_ = true, is_html_ = false, use_themes_ = true;
};

class TElDailyTipForm : public TForm {
  CLASS_OF(TElDailyTipForm, TForm)
 public:
  using TForm::TForm;

  // Shows any of the tips from `first` to `last`: places in the pool, or without one numbers of the program's texts.
  void StartWithAny(int first, int last, TElStringPool* pool);
  void NextBtnClick(TObject*);

  TElCheckBox* NextTimeCB = nullptr;
  TElHTMLLabel* TipText = nullptr;
  TLabel* TipNumLabel = nullptr;

 protected:
  void CreateWnd() override;

 private:
  void ShowTip(int tip);

  TRef<TElStringPool> tip_pool_;
  int first_tip_ = 0, current_tip_ = 0, last_tip_ = 0;
};
