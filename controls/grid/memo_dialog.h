#pragma once

#include "controls/grid/grid_types.h"
#include "platform/core/strings.h"
#include "platform/data/data_source.h"
#include "platform/ui/form.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/memo.h"
#include "platform/widgets/panels.h"

class TwwMemoDlg;

// Shows a long text in a window of its own, to read or to write: that of a field, or else Lines.
class TwwMemoDialog : public TComponent {
  CLASS_OF(TwwMemoDialog, TComponent)
 public:
  explicit TwwMemoDialog(TComponent* owner) : TComponent(owner) {}

  // True: confirmed. The text is in the field then, whose record stays in edit state, or in Lines.
  bool Execute();

  TDataSource* DataSource() const { return source_; }
  void SetDataSource(TDataSource* source);
  const std::string& DataField() const { return field_; }
  void SetDataField(const std::string& name) { field_ = name; }
  TStrings& Lines() { return lines_; }

  TFont& Font() { return font_; }  // the font of the text
  const std::string& Caption() const { return caption_; }
  void SetCaption(const std::string& caption) { caption_ = caption; }
  TwwMemoAttributes MemoAttributes() const { return attributes_; }
  void SetMemoAttributes(TwwMemoAttributes attributes) { attributes_ = attributes; }

  // The window stands in the middle of the screen until it is given a corner.
  int DlgLeft() const { return left_; }
  void SetDlgLeft(int left) { left_ = left; }
  int DlgTop() const { return top_; }
  void SetDlgTop(int top) { top_ = top; }
  int DlgWidth() const { return width_; }
  void SetDlgWidth(int width) { width_ = width; }
  int DlgHeight() const { return height_; }
  void SetDlgHeight(int height) { height_ = height; }

  // Two buttons for whatever the program does with the text; without a caption they stay away.
  const std::string& UserButton1Caption() const { return captions_[0]; }
  void SetUserButton1Caption(const std::string& caption) { captions_[0] = caption; }
  const std::string& UserButton2Caption() const { return captions_[1]; }
  void SetUserButton2Caption(const std::string& caption) { captions_[1] = caption; }
  TEvent<TwwMemoDlg*, TMemo*> OnUserButton1Click, OnUserButton2Click;
  TEvent<TwwMemoDlg*> OnInitDialog, OnCloseDialog;

  void Notification(TComponent* component, TOperation operation) override;

 protected:
  virtual void DoInitDialog(TwwMemoDlg* window) { OnInitDialog(window); }
  virtual void DoCloseDialog(TwwMemoDlg* window) { OnCloseDialog(window); }

 private:
  TDataSource* source_ = nullptr;
  TStrings lines_;
  TFont font_;
  std::string field_, caption_, captions_[2];
  TwwMemoAttributes attributes_{mSizeable, mWordWrap};
  int left_ = 0, top_ = 0, width_ = 561, height_ = 396;
};

// The window itself. It closes with Ok, Ctrl+Enter or F2, and asks before it drops changes.
class TwwMemoDlg : public TForm {
  CLASS_OF(TwwMemoDlg, TForm)
 public:
  TwwMemoDlg(TwwMemoDialog& dialog, bool editable);

  TMemo* Memo;
  TButton *OKBtn, *CancelBtn;
  TPanel* UserButtonPanel;
  TButton* UserButtons[2];

 protected:
  void Resize() override;

 private:
  void AskToClose(TObject*, bool& can_close);
  void MemoKeyDown(TObject*, int& key, TShiftState shift);
  friend TwwMemoDialog;
  TwwMemoDialog& dialog_;
  std::string before_;  // the text when the window opened
  bool editable_, confirmed_ = false, ready_ = false;
};
