/*
 * Makes a new show from start to finish by scripted dialog answers and saves a picture of the
 * forms on the way. The click on NewBtn sets it all off, so the answers for the date, the name and
 * the editor are given before it. Those for a class and a cost are given inside the editor's own
 * answer, each before the click on its Add button. The one thing checked is that ResultsLabel ends
 * up empty.
 */
#include <gmock/gmock.h>

#include "app/shows_testing.h"
#include "controls/edit/date_time_picker.h"
#include "platform/ui/tabs.h"

namespace {

struct ShowEditor : TShowsTest {};

TEST_F(ShowEditor, Scratch) {
  OpenShows();
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) {
    PictureOf(form).SaveToFile("/tmp/work/a4/date.png");
    Click(*form.OkBtn);
  });
  Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
    PictureOf(form).SaveToFile("/tmp/work/a4/name.png");
    TypeKey(VK_DOWN);
    Click(*form.OkBtn);
  });
  Answer<TEditShowForm>([](TEditShowForm& form) {
    PictureOf(form).SaveToFile("/tmp/work/a4/editor0.png");
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "Bar");
      Type(*dialog.DudidEdit, "S");
      Type(*dialog.PlaceEdit, "2");
      Type(*dialog.NumRidersEdit, "12");
      Type(*dialog.PrizeMoneyEdit, "25");
      Type(*dialog.ClassFeeEdit, "10");
      Type(*dialog.ClassPointEdit, "4.5");
      Type(*dialog.JudgeEdit, "F");
      PictureOf(dialog).SaveToFile("/tmp/work/a4/class.png");
      Click(*dialog.OkBtn);
    });
    Click(Find(form, "AddClassBtn"));
    PictureOf(form).SaveToFile("/tmp/work/a4/editor.png");
    Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm& dialog) {
      Type(*dialog.CategoryEdit, "Fu");
      Type(*dialog.CostEdit, "50.5");
      PictureOf(dialog).SaveToFile("/tmp/work/a4/cost.png");
      Click(*dialog.OkBtn);
    });
    // AddCostBtn is clicked only after the page with index 1 has been made the active one.
    form.PageControl1->SetActivePageIndex(1);
    Settle();
    Click(Find(form, "AddCostBtn"));
    PictureOf(form).SaveToFile("/tmp/work/a4/editor2.png");
    Click(*form.OkBtn);
  });
  Click(*ShowResultsForm->NewBtn);
  Settle();
  PictureOf(*ShowResultsForm).SaveToFile("/tmp/work/a4/shows.png");
  PictureOf(*MainForm).SaveToFile("/tmp/work/a4/main.png");
  EXPECT_EQ(ShowResultsForm->ResultsLabel->Caption(), "");
}

}  // namespace
