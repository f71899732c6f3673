#include "platform/ui/form.h"

#include <gtest/gtest.h>

#include <clocale>

#include "platform/core/description.h"
#include "platform/core/published.h"
#include "platform/ui/testing.h"

namespace {

TEST(Application, LeavesTheNumbersOfTheLanguageAlone) { EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C"); }

TEST(Form, MayBeHiddenOrEndedByItsOnShow) {
  for (const bool ends : {false, true}) {
    TOwned<TForm> form(New<TForm>(nullptr)), next(New<TForm>(nullptr));
    form->OnShow = [&](TObject*) { ends ? form.release()->Free() : form->Hide(); };
    form->Show();
    EXPECT_EQ(Screen().ActiveForm(), nullptr);
    form.reset();
    next->Show();
    EXPECT_EQ(Screen().ActiveForm(), next.get());
  }
}

TEST(Form, EndsThoughItsOnHideShowsItAgain) {
  TOwned<TForm> form(New<TForm>(nullptr));
  form->OnHide = [shown = form.get()](TObject*) { shown->Show(); };
  form->Show();
  form.reset();
  EXPECT_EQ(Screen().ActiveForm(), nullptr);
}

// Writes down what it hears of the focus: "+" and "-" for Enter and Exit, "(" and ")" around the time that it has keys.
struct TListener : TWinControl {
  TListener(TWinControl* parent, const char* name, std::string& log)
      : TWinControl(TopForm(parent)), name_(name), log_(log) {
    SetParent(parent);
  }
  void Enter() override { log_ += "+" + name_, TWinControl::Enter(); }
  void Exit() override { log_ += "-" + name_, TWinControl::Exit(); }
  void FocusGained() override { log_ += "(" + name_; }
  void FocusLost() override { log_ += name_ + ")"; }

 private:
  std::string name_, &log_;
};

TEST(Form, HearsOnceThatItComesToTheFrontAndOnceThatItGoes) {
  std::string log;
  const auto heard = [&] { return std::exchange(log, {}); };
  TOwned<TForm> a(New<TForm>(nullptr)), b(New<TForm>(nullptr));
  for (auto& [form, name] : {std::pair{a.get(), "a"}, {b.get(), "b"}}) {
    form->SetActiveControl(new TListener(form, name, log));
    form->OnActivate = [&log](TObject*) { log += "<"; };
    form->OnDeactivate = [&log](TObject*) { log += ">"; };
  }
  a->Show();
  EXPECT_EQ(heard(), "<+a(a");
  b->Show();
  EXPECT_EQ(heard(), "a)><+b(b");
  a->Hide();
  EXPECT_EQ(heard(), "") << "it was not in front";
  a->Show();
  EXPECT_EQ(heard(), "b)><+a(a");
  b->Show();
  EXPECT_EQ(heard(), "a)><(b");
  b->Hide();
  EXPECT_EQ(heard(), "b)><(a");
}

TEST(Focus, GoesWhereTheHandlersOnItsWayLeaveAPlaceForIt) {
  std::string log;
  const auto heard = [&] { return std::exchange(log, {}); };
  TOwned<TForm> form(New<TForm>(nullptr));
  const auto add = [&](TWinControl* parent, const char* name) -> TListener& {
    return *new TListener(parent, name, log);
  };
  TListener &first = add(form.get(), "f"), &box = add(form.get(), "b"), &inner = add(&box, "i"),
            &last = add(form.get(), "l");
  const auto from_first = [&](TWinControl& to) {
    first.SetFocus();
    heard();
    to.SetFocus();
    return heard();
  };
  form->Show();
  EXPECT_EQ(from_first(inner), "f)-f+b+i(i");

  box.OnEnter = [&](TObject*) { last.SetFocus(); };
  EXPECT_EQ(from_first(inner), "f)-f+b-b+l(l") << "what was never entered is not left";
  box.OnEnter = {};

  first.OnExit = [&](TObject*) { last.SetEnabled(false); };
  EXPECT_EQ(from_first(last), "f)-f+f(f") << "where it came from";
  first.OnExit = {};

  first.SetFocus();
  inner.SetFocus();
  heard();
  box.OnExit = [&](TObject*) { throw EInvalidOperation("not yet"); };
  EXPECT_THROW(first.SetFocus(), EInvalidOperation);
  EXPECT_EQ(heard(), "i)-i-b+i(i");
  EXPECT_TRUE(inner.Focused());
  box.OnExit = {};
}

TEST(Form, GoesFromTheDesktopIntoAParentAndBack) {
  TOwned<TForm> form(New<TForm>(nullptr)), around(New<TForm>(nullptr));
  around->Show();
  form->Show();
  form->SetParent(around.get());
  EXPECT_TRUE(form->Showing() && Screen().ActiveForm() == around.get());
  EXPECT_EQ(Screen().Forms().size(), 1u);
  form->SetParent(nullptr);
  EXPECT_EQ(Screen().ActiveForm(), form.get());
  form->SetParent(around.get());
  form.reset();
  around.reset();
  EXPECT_EQ(Screen().ActiveForm(), nullptr);
}

// Controls are laid out and take the new font one after another, and each handler may add others.
struct TBreeding : TCustomControl {
  using TCustomControl::TCustomControl;
  void Resize() override { Breed(); }
  void FontChanged() override { Breed(); }
  void Breed() {
    for (int i = 0; i < 20; ++i) (new TCustomControl(Owner()))->SetParent(Parent());
  }
};

TEST(Form, MayGetMoreControlsWhileItIsLaidOut) {
  for (const bool font : {false, true}) {
    TOwned<TForm> form(New<TForm>(nullptr));
    std::vector<TControl*> rows;
    for (int i = 0; i < 3; ++i) {
      rows.push_back(new TBreeding(form.get()));
      rows.back()->SetParent(form.get());
      rows.back()->SetAlign(alTop);
    }
    font ? form->Font().SetSize(20) : form->SetWidth(500);
    for (TControl* row : rows) EXPECT_TRUE(font ? row->Font().Size() == 20 : row->Width() == 500);
  }
}

class TSlipForm : public TForm {
  CLASS_OF(TSlipForm, TForm)
 public:
  using TForm::TForm;
  void FormDestroy(TObject*) { ADD_FAILURE() << "it undoes what OnCreate has not done"; }
};
PUBLISHED(TSlipForm) { HANDLERS(FormDestroy); }

TEST(Form, WithASlipInItsTextNamesTheSlip) {
  AddDescription("TSlipForm", "TSlipForm SlipForm 0 0 9 9 \"\" OnDestroy=FormDestroy OnHide=FormHied");
  EXPECT_THROW(New<TSlipForm>(nullptr), EReadError);
}

// Larger letters leave a small screen fewer pixels of its own.
TEST(Form, ShowsItsButtonsAlsoWhereItIsTooHighForTheScreen) {
  TOwned<TForm> form(New<TForm>(nullptr));
  form->SetBounds(0, 0, 300, Screen().WorkArea().Height() + 70);
  form->SetPosition(poScreenCenter);
  form->Show();
  EXPECT_EQ(form->BoundsRect().Bottom, Screen().WorkArea().Bottom);
}

TEST(Form, OpensInViewAroundAFormThatIsHalfOutside) {
  const TRect area = Screen().WorkArea();
  for (const TPoint at : {TPoint{area.Right - 100, 100}, {area.Left - 500, 100}, {100, area.Bottom - 100}}) {
    TOwned<TForm> owner(New<TForm>(nullptr));
    owner->SetBounds(at.X, at.Y, 600, 400);
    owner->Show();
    auto* form = new TForm(owner.get());
    form->SetBounds(0, 0, 300, 200);
    form->SetPosition(poOwnerFormCenter);
    form->Show();
    EXPECT_EQ(form->BoundsRect() * area, form->BoundsRect());
  }
}

}  // namespace
