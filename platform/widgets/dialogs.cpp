#include "platform/widgets/dialogs.h"

#include "platform/core/published.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/panels.h"

PUBLISHED(TCommonDialog) {}
PUBLISHED(TOpenDialog) {
  PROPERTY(InitialDir, "");
  PROPERTY(FileName, "");
  PROPERTY(Filter, "");
  PROPERTY(DefaultExt, "");
}
PUBLISHED(TOpenPictureDialog) {}
PUBLISHED(TSaveDialog) { PROPERTY(OverwritePrompt, true); }
PUBLISHED(TColorDialog) {
  PROPERTY(Color, clBlack);
  OBJECT(CustomColors);
  PROPERTY(Options, 0);
}
PUBLISHED(TFontDialog) {
  OBJECT(Font);
  PROPERTY(Options, 0);
}

namespace {

constexpr int Margin = 16, ButtonHeight = 32, ButtonGap = 12;

// A dialog made of captions, fields and a row of buttons, with a size that fits them.
class TBox : public TForm {
 public:
  explicit TBox(const std::string& caption) : TForm(nullptr) {
    SetCaption(caption);
    SetBorderStyle(bsDialog);
    SetBorderIcons({biSystemMenu});
    Font().AssignNamed("caption");
    Font().SetColor(clBtnText);
  }

  TLabel* AddLabel(const std::string& text, const TRect& place, const char* name) {
    auto* label = new TLabel(this);
    label->SetName(name);
    label->SetAutoSize(false);
    label->SetWordWrap(true);
    label->SetShowAccelChar(false);
    label->SetParent(this);
    label->SetBounds(place.Left, place.Top, place.Width(), place.Height());
    label->SetCaption(text);
    return label;
  }

  TEdit* AddEdit(const std::string& text, const TRect& place, const char* name) {
    auto* edit = new TEdit(this);
    edit->SetName(name);
    edit->Font().AssignNamed("text");
    edit->SetParent(this);
    edit->SetBounds(place.Left, place.Top, place.Width(), place.Height());
    edit->SetText(text);
    edit->SetTabStop(true);
    return edit;
  }

  TButton* AddButton(const std::string& caption, int result, const char* name) {
    auto* button = new TButton(this);
    button->SetName(name);
    button->SetCaption(caption);
    button->SetModalResult(result);
    button->SetTabStop(true);
    button->SetParent(this);
    const int width = std::max(CalcText(Font(), caption, 0, {tfSingleLine}).Width + 28, 80);
    button->SetBounds(0, 0, width, ButtonHeight);
    Buttons.push_back(button);
    return button;
  }
  int ButtonsWidth() const {
    int width = -ButtonGap;
    for (TButton* button : Buttons) width += button->Width() + ButtonGap;
    return width;
  }

  // Sets the form's size, with the buttons as a centred row at `top`.
  void Finish(int width, int top) {
    SetBounds(0, 0, width, top + ButtonHeight + Margin);
    int left = (width - ButtonsWidth()) / 2;
    for (TButton* button : Buttons) {
      button->SetBounds(left, top, button->Width(), ButtonHeight);
      left += button->Width() + ButtonGap;
    }
  }

  // Shows the box in the middle of the window that asks.
  int Ask() {
    if (TCustomForm* form = Screen().ActiveForm(); form && form->Showing()) {
      const TRect around = form->BoundsRect(), area = Screen().WorkArea();
      const int left = around.Left + (around.Width() - Width()) / 2,
                top = around.Top + (around.Height() - Height()) / 2;
      SetPosition(poDesigned);
      SetBounds(std::max(std::min(left, area.Right - Width()), area.Left),
                std::max(std::min(top, area.Bottom - Height()), area.Top), Width(), Height());
    } else {
      SetPosition(poScreenCenter);
    }
    return ShowModal();
  }

  std::vector<TButton*> Buttons;
};

struct TButtonText {
  TModalResult Result;
  const char* Name;
  const char* Caption;
};
constexpr TButtonText ButtonTexts[] = {
    {mrYes, "YesButton", "&Yes"},         {mrNo, "NoButton", "&No"},          {mrOk, "OkButton", "&Ok"},
    {mrAbort, "AbortButton", "&Abort"},   {mrRetry, "RetryButton", "&Retry"}, {mrIgnore, "IgnoreButton", "&Ignore"},
    {mrCancel, "CancelButton", "&Cancel"}};

}  // namespace

// --- Messages ----------------------------------------------------------------------------------------------

int MessageDlg(const std::string& message, TMsgDlgType type, const TMsgDlgButtons& buttons, TModalResult destroys,
               const char* title) {
  constexpr const char* titles[] = {"Warning", "Error", "Information", "Confirm"};
  TOwned<TBox> box(new TBox(title ? title : titles[type]));
  for (const TButtonText& text : ButtonTexts)
    if (std::find(buttons.begin(), buttons.end(), text.Result) != buttons.end())
      box->AddButton(text.Caption, text.Result, text.Name);
  if (box->Buttons.empty()) box->AddButton("&Ok", mrOk, "OkButton");
  const bool question = box->Buttons.size() > 1;
  box->SetLettersPressButtons(question && destroys == mrNone);

  // Enter gives the first answer that goes on, Escape the one that changes nothing. Neither gives the one that
  // destroys.
  const auto find = [&](std::initializer_list<TModalResult> results) {
    const auto fits = [&](TButton* one) {
      return one->ModalResult() != destroys && std::ranges::count(results, one->ModalResult());
    };
    const auto found = std::ranges::find_if(box->Buttons, fits);
    return found == box->Buttons.end() ? nullptr : *found;
  };
  TButton* last = find({mrCancel}) ? find({mrCancel}) : find({mrNo});
  TButton* first = find({mrOk, mrYes, mrRetry});
  if (!first) first = last ? last : box->Buttons.front();
  first->SetDefault(true);
  box->SetSafeAnswer(first);
  if (!question) last = first;
  if (last) last->SetCancel(true);

  const int most = std::min(480, Screen().Width() - 80);
  const TSize text = CalcText(box->Font(), message, most, {tfWordBreak, tfNoPrefix});
  const int width = std::max({text.Width, box->ButtonsWidth(), 228});
  box->AddLabel(message, TRect::Of(Margin, Margin + 4, width, text.Height), "Message")->SetAlignment(taCenter);
  box->Finish(width + 2 * Margin, Margin + text.Height + 24);
  const int answer = box->Ask();
  return answer == mrCancel && box->Buttons.size() == 1 ? first->ModalResult() : answer;
}

void ShowMessage(const std::string& message) { MessageDlg(message, mtInformation, {mrOk}); }

[[maybe_unused]] static const auto ErrorBoxIsSet =
    TApplication::ErrorBox = [](const std::string& message) { MessageDlg(message, mtError, {mrOk}); };

bool InputQuery(const std::string& caption, const std::string& prompt, std::string& value) {
  TOwned<TBox> box(new TBox(caption));
  const int width = 300;
  int top = Margin;
  TLabel* label = nullptr;
  if (!prompt.empty()) {
    const int height = CalcText(box->Font(), prompt, width, {tfWordBreak, tfNoPrefix}).Height;
    label = box->AddLabel(prompt, TRect::Of(Margin, top, width, height), "Prompt");
    top += height + 4;
  }
  TEdit* edit = box->AddEdit(value, TRect::Of(Margin, top, width, 26), "Value");
  edit->SelectAll();
  if (label) label->SetFocusControl(edit);
  box->AddButton("&Ok", mrOk, "OkButton")->SetDefault(true);
  box->AddButton("&Cancel", mrCancel, "CancelButton")->SetCancel(true);
  box->SetActiveControl(edit);
  box->Finish(width + 2 * Margin, top + 26 + 18);
  if (box->Ask() != mrOk) return false;
  value = edit->Text();
  return true;
}

// --- Files and colours -------------------------------------------------------------------------------------

bool TOpenDialog::Execute() {
  const auto chosen = ChooseFileToOpen(dialog_);
  if (chosen) dialog_.FileName = *chosen;
  return chosen.has_value();
}

bool TOpenPictureDialog::Execute() {
  const std::string own = dialog_.Filter;
  if (own.empty()) dialog_.Filter = GraphicFilter();
  dialog_.Pictures = true;
  const bool chosen = inherited::Execute();
  dialog_.Filter = own;
  return chosen;
}

bool TSaveDialog::Execute() {
  const auto chosen = ChooseFileToSave(dialog_, &filter_);
  if (chosen) dialog_.FileName = *chosen;
  return chosen.has_value();
}

bool TColorDialog::Execute() {
  const auto chosen = ChooseColor(color_, &custom_);
  if (chosen) color_ = *chosen;
  return chosen.has_value();
}
