#pragma once

#include "controls/richedit/custom_rich_edit.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/panels.h"

// The tab stops of the selected paragraphs. A stop that stays in the list stays exactly where it is. True: closed with
// OK.
bool ShowTabDialog(TwwCustomRichEdit& edit);

class TwwRichTabDialog : public TForm {
  CLASS_OF(TwwRichTabDialog, TForm)
 public:
  TwwRichTabDialog(TComponent* owner, TwwCustomRichEdit& edit) : TForm(owner), edit_(edit) {}

  void ApplyTabTexts();
  void ReadTabs();
  void WriteTabs();

  TGroupBox* GroupBox1 = nullptr;
  TEdit* Edit1 = nullptr;
  TListBox* ListBox1 = nullptr;
  TButton *Button1 = nullptr /* Set */, *Button2 = nullptr /* Clear */, *Button4 = nullptr /* Clear All */;
  TButton *OKButton = nullptr, *Button3 = nullptr /* Cancel */;

 private:
  void SetButtonClick(TObject*) { SetTab(), Edit1->SetFocus(); }  // the next one is typed at once
  void Button2Click(TObject*);
  void Button4Click(TObject*);
  void OKButtonClick(TObject*);
  void Edit1Enter(TObject*) { OKButton->SetDefault(false); }
  void Edit1Exit(TObject*) { OKButton->SetDefault(true); }
  void Edit1KeyPress(TObject*, char& key);

  bool SetTab();  // false: the paragraph has no room for another

  TwwCustomRichEdit& edit_;
  std::vector<int> tabs_;  // in twips, one for each row of the list
  bool changed_ = false;
};
