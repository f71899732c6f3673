/*
 * Shows a window with one tip picked by chance and lets the user step on through the rest. Execute
 * makes the form, copies the dialog's settings to its components, runs it modally and reads the
 * check box back before the form goes. The form keeps the range and the current tip, and both the
 * first tip and each step go through ShowTip.
 */
#include "controls/themed/controls/daily_tip.h"

#include "controls/themed/controls/check_items.h"
#include "controls/themed/controls/labels.h"
#include "platform/core/format.h"
#include "platform/core/random.h"
#include "platform/core/resources.h"
#include "platform/graphics/picture.h"
#include "platform/ui/notice.h"
#include "platform/ui/shell.h"

PUBLISHED(TElDailyTipDialog) {
  const TValue none(static_cast<TObject*>(nullptr));
  PROPERTY(ShowNextTime);
  // SetEndID ignores an id below StartID, so the start is to be set first: for a range of 5 to 10,
  // the 10 would be refused against the default start of 10001.
  PROPERTY(StartID, 10001);
  PROPERTY(EndID, 10001);
  PROPERTY(ShowTipNumber, true);
  PROPERTY(StringPool, none);
  PROPERTY(IsHTML, false);
  EVENT(OnImageNeeded);
  EVENT(OnLinkClick);
  PROPERTY(LinkColor);
  PROPERTY(LinkStyle);
  PROPERTY(StyleManager, none);
  PROPERTY(StyleName, "");
  PROPERTY(UseXPThemes, true);
}

PUBLISHED(TElDailyTipForm) {
  COMPONENTS(NextTimeCB, TipText, TipNumLabel);
  HANDLERS(NextBtnClick);
}

TElDailyTipDialog::TElDailyTipDialog(TComponent* owner) : TComponent(owner) {}
TElDailyTipDialog::~TElDailyTipDialog() = default;

TElStyleManager* TElDailyTipDialog::StyleManager() const { return styles_.Get(); }
void TElDailyTipDialog::SetStyleManager(TElStyleManager* manager) { styles_ = manager; }

void TElDailyTipDialog::Execute() {
  TBusy busy(this);
  const TOwned<TElDailyTipForm> form(New<TElDailyTipForm>(nullptr));
  TElHTMLLabel& label = *form->TipText;
  label.OnLinkClick = OnLinkClick;
  label.OnImageNeeded = OnImageNeeded;  // before the tip is laid out, which needs the sizes of its pictures
  label.SetIsHTML(is_html_);
  label.SetLinkColor(link_color_);
  label.SetLinkStyle(link_style_);
  // An empty pool gives the range 0 to 0, not 0 to -1, which StartWithAny could not take.
  if (pool_)
    form->StartWithAny(0, std::max(pool_->Items().Count() - 1, 0), pool_.Get());
  else
    form->StartWithAny(std::min(start_id_, end_id_), std::max(start_id_, end_id_), nullptr);
  form->TipNumLabel->SetVisible(show_number_);
  form->NextTimeCB->SetChecked(show_next_time_);

  for (TComponent* component : form->Components()) {
    SetProperty(*component, "StyleManager", static_cast<TObject*>(StyleManager()));
    SetProperty(*component, "StyleName", style_name_);
  }
  // A pass of its own after the styles, so that this value is the last one set.
  for (TComponent* component : form->Components()) SetProperty(*component, "UseXPThemes", use_themes_);

  form->ShowModal();
  show_next_time_ = form->NextTimeCB->Checked();
}

void TElDailyTipForm::CreateWnd() {
  // The window has to exist before it can be given an icon.
  inherited::CreateWnd();
  if (TBitmap icon; FindPicture("tip-16", icon)) SetWindowIcon(*this, icon);
}

void TElDailyTipForm::StartWithAny(int first, int last, TElStringPool* pool) {
  first_tip_ = first, last_tip_ = last, tip_pool_ = pool;
  // Both ends can come up: 10001 to 10006 asks for one of 6 values. `first` must not be above
  // `last`, as the difference is made unsigned.
  ShowTip(first + static_cast<int>(Random(static_cast<std::uint32_t>(last - first) + 1)));
}

void TElDailyTipForm::NextBtnClick(TObject*) {
  ShowTip(current_tip_ < last_tip_ ? current_tip_ + 1 : first_tip_);
  TellNotice(TipText->Text());
}

void TElDailyTipForm::ShowTip(int tip) {
  current_tip_ = tip;
  TipText->SetCaption(tip_pool_ ? tip_pool_->Items().Get(tip) : ToWide(LoadStr(tip)));
  // Numbers count from the start of the range, so 10003 in a range from 10001 is tip 3, and place
  // 0 of a pool is tip 1.
  TipNumLabel->SetCaption(Format("Tip #%d", tip - first_tip_ + 1));
}
