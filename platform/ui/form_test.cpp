#include "platform/ui/form.h"

#include <gtest/gtest.h>

#include "platform/ui/testing.h"

namespace {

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

}  // namespace
