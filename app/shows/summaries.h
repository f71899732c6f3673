#pragma once

#include <memory>
#include <string>

#include "app/book/yearly_sum.h"
#include "platform/ui/form.h"

class TfcLabel;
class TmeFocusImage;
class TwwDBGrid;

// What the current user earned and paid at the current visit's show in that year: one row a class or cost, and the
// total below. Each opens with the function of its class, which returns when the window is closed.
//
// All work alike: this class does it, its descendants say with which yearly sum. They publish the grid and its handlers
// under names of their own.
class TSummaryForm : public TForm {
  CLASS_OF(TSummaryForm, TForm)
 public:
  using TForm::TForm;

  TfcLabel *ShowTitleLabel = nullptr, *NoDataLabel = nullptr;
  TwwDBGrid* Grid = nullptr;
  TmeFocusImage *PrintBtn = nullptr, *ExitBtn = nullptr;

  void FormCreate(TObject*);
  void FormDestroy(TObject*);
  void ExitBtnClick(TObject*);
  void PrintBtnClick(TObject*);
  void GridUpdateFooter(TObject*);
  void GridCellChanged(TObject*);

 protected:
  struct TSummary {
    const TYearlySum& Sum;
    const char* TotalLabel;
    std::string (*Text)(double total);
    void (*Print)(bool open_query);
  };
  virtual const TSummary& Summary() const = 0;

 private:
  std::string Total() const;

  std::unique_ptr<TYearlyRows> rows_;
};

class TCalcPointsForm : public TSummaryForm {
  CLASS_OF(TCalcPointsForm, TSummaryForm)
 public:
  using TSummaryForm::TSummaryForm;
  static void ShowPointsSummary();

 protected:
  const TSummary& Summary() const override;
};

class TCalcMoneyForm : public TSummaryForm {
  CLASS_OF(TCalcMoneyForm, TSummaryForm)
 public:
  using TSummaryForm::TSummaryForm;
  static void ShowMoneySummary();

 protected:
  const TSummary& Summary() const override;
};

class TCalcClassFeesForm : public TSummaryForm {
  CLASS_OF(TCalcClassFeesForm, TSummaryForm)
 public:
  using TSummaryForm::TSummaryForm;
  static void ShowClassFeesSummary();

 protected:
  const TSummary& Summary() const override;
};

class TCalcShowCostsForm : public TSummaryForm {
  CLASS_OF(TCalcShowCostsForm, TSummaryForm)
 public:
  using TSummaryForm::TSummaryForm;
  static void ShowShowCostsSummary();

 protected:
  const TSummary& Summary() const override;
};
