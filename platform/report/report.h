#pragma once

#include <string>

#include "platform/core/alignment.h"
#include "platform/core/component.h"
#include "platform/graphics/font.h"

class TDataSet;
class TPrintRun;
class TReport;
class TReportPage;

// Printed lists. A report is made of bands, strips across the page that are printed one below the other; a band holds
// items. All of them stand in a form's description, with places in millimetres and type in points:
//
//   TReport Report SideMargin=6.35 EndMargin=12.7 DataSet=DataModule1.HorsesTable
//     TBand Header BandType=btPageHeader Height=20
//       TReportLabel Title 8 2 184 7 "Our Horses" Font=title Points=14 Alignment=taCenter
//     TBand Row BandType=btDetail Height=6
//       TReportDBText Name 8 0.6 66 5 DataField=Dudid

// A report, a band or an item: it knows what it stands in.
class TReportPart : public TComponent {
  CLASS_OF(TReportPart, TComponent)
 public:
  using TComponent::TComponent;
  void SetParentComponent(TComponent* parent) override { parent_ = parent; }
  TComponent* ParentComponent() const override { return parent_.Get(); }

 private:
  TRef<TComponent> parent_;
};

// Something in a band. Its place counts from the band's top left corner.
class TReportItem : public TReportPart {
  CLASS_OF(TReportItem, TReportPart)
 public:
  explicit TReportItem(TComponent* owner);

  double Left() const { return left_; }
  void SetLeft(double left) { left_ = left; }
  double Top() const { return top_; }
  void SetTop(double top) { top_ = top; }
  double Width() const { return width_; }
  void SetWidth(double width) { width_ = width; }
  double Height() const { return height_; }
  void SetHeight(double height) { height_ = height; }
  TFont& Font() { return font_; }  // its face, style and colour
  int Points() const { return points_; }
  void SetPoints(int points) { points_ = points; }

  // One that flows grows with its contents, over as many pages as it takes; the next band stands below it. It is
  // printed after the others of its band.
  virtual bool Flows() const { return false; }
  virtual void Print(TReportPage& page) = 0;

 private:
  TFont font_;
  double left_ = 0, top_ = 0, width_ = 0, height_ = 0;
  int points_ = 10;
};

// One line of text. Where that is too long for its place, it is printed in smaller type: nothing is cut off.
class TReportCustomLabel : public TReportItem {
  CLASS_OF(TReportCustomLabel, TReportItem)
 public:
  using TReportItem::TReportItem;
  TAlignment Alignment() const { return alignment_; }
  void SetAlignment(TAlignment alignment) { alignment_ = alignment; }
  void Print(TReportPage& page) override;

 protected:
  virtual std::string PrintedText(TReport& report) = 0;

 private:
  TAlignment alignment_ = taLeftJustify;
};

class TReportLabel : public TReportCustomLabel {
  CLASS_OF(TReportLabel, TReportCustomLabel)
 public:
  using TReportCustomLabel::TReportCustomLabel;
  const std::string& Caption() const { return caption_; }
  void SetCaption(const std::string& caption) { caption_ = caption; }

 protected:
  std::string PrintedText(TReport&) override { return caption_; }

 private:
  std::string caption_;
};

// A field of the report's dataset, as controls show it.
class TReportDBText : public TReportCustomLabel {
  CLASS_OF(TReportDBText, TReportCustomLabel)
 public:
  using TReportCustomLabel::TReportCustomLabel;
  const std::string& DataField() const { return data_field_; }
  void SetDataField(const std::string& name) { data_field_ = name; }

 protected:
  std::string PrintedText(TReport& report) override;

 private:
  std::string data_field_;
};

// Formatted text, which flows in whole lines. Text is RTF; anything else is printed in the item's font.
class TReportRichText : public TReportItem {
  CLASS_OF(TReportRichText, TReportItem)
 public:
  using TReportItem::TReportItem;
  const std::string& Text() const { return text_; }
  void SetText(const std::string& text) { text_ = text; }
  bool Flows() const override { return true; }
  void Print(TReportPage& page) override;

 private:
  std::string text_;
};

enum TBandType {
  btPageHeader,  // at the top of every page
  btDetail,      // once for each row; without a dataset, once
  btChild,       // behind each detail band
  btSummary      // at the end
};
ENUM_NAMES(TBandType, btPageHeader, btDetail, btChild, btSummary)

// A band that does not fit on what is left of the page begins the next one.
class TBand : public TReportPart {
  CLASS_OF(TBand, TReportPart)
 public:
  using TReportPart::TReportPart;
  TBandType BandType() const { return type_; }
  void SetBandType(TBandType type) { type_ = type; }
  double Height() const { return height_; }
  void SetHeight(double height) { height_ = height; }

  // Once for each time that the band is due: fills its items, or sets the answer to false to leave it out.
  TEvent<TObject*, bool&> BeforePrint;

 private:
  TBandType type_ = btDetail;
  double height_ = 0;
};

class TReport : public TReportPart {
  CLASS_OF(TReport, TReportPart)
 public:
  using TReportPart::TReportPart;

  TDataSet* DataSet() const;
  void SetDataSet(TDataSet* dataset);
  double SideMargin() const { return side_margin_; }  // left and right
  void SetSideMargin(double margin) { side_margin_ = margin; }
  double EndMargin() const { return end_margin_; }  // top and bottom
  void SetEndMargin(double margin) { end_margin_ = margin; }

  // Asks for the printer and prints, as TPrintRun::Run does; within a run it adds its pages to that document. Goes
  // through the dataset from its first row and leaves it at the end; a row that is being written is posted first.
  // Without any row there is still a page.
  bool Print(const std::string& title);

 private:
  void PrintPages(TPrintRun& run);
  TRef<TComponent> dataset_;
  double side_margin_ = 12.7, end_margin_ = 12.7;
};
