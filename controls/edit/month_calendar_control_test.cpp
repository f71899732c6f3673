#include "controls/edit/month_calendar_control.h"

#include <gtest/gtest.h>

#include <set>

#include "controls/services/intl.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"

namespace {

// Shows where its parts are, so that a test can click them.
struct TCalendar : TwwMonthCalendar {
  using TCustomMonthCalendar::ShownMonth;
  using TwwMonthCalendar::TwwMonthCalendar;
  TPoint Find(TCalendarPart part, int day = 0, int month = 0) const {
    for (int y = 0; y < ClientHeight(); y += 4)
      for (int x = 0; x < ClientWidth(); x += 4)
        if (const TCalendarHit hit = HitAt({x, y});
            hit.Part == part && (!day || hit.Day == day) && (!month || hit.Month == month))
          return {x, y};
    ADD_FAILURE() << "no such place";
    return {};
  }
  std::uint32_t Bold(int year, int month) { return BoldDays(year, month); }
};

struct MonthCalendar : testing::Test {
  TFixedClock clock{EncodeDate(2004, 2, 10)};
  TOwned<TForm> form{new TForm(nullptr)};
  TCalendar& calendar = *new TCalendar(form.get());
  int changes = 0;

  MonthCalendar() {
    calendar.SetParent(form.get());
    calendar.SetBounds(10, 10, 0, 0);
    form->Show();
    calendar.OnChange = [this](TObject*) { ++changes; };
  }
  void ClickOn(TCalendarPart part, int day = 0, int month = 0) {
    const TPoint at = calendar.Find(part, day, month);
    Click(calendar, at.X, at.Y);
  }
  std::string Shown() const { return FormatDateTime("yyyy-mm-dd", calendar.Date()); }
};

TEST_F(MonthCalendar, ShowsAsManyMonthsAsFit) {
  auto first = [&] { return calendar.ShownMonth().Year * 100 + calendar.ShownMonth().Month; };
  form->SetBounds(0, 0, 720, 420);
  calendar.SetBounds(10, 10, 690, 0);
  ClickOn(cpDay, 20, 4);
  EXPECT_EQ(Shown(), "2004-04-20");
  EXPECT_EQ(first(), 200402) << "it was in view";
  const TPoint march = calendar.Find(cpDay, 1, 3);
  EXPECT_GT(march.X, 230) << "not also behind the end of February";
  ClickOn(cpNext);
  EXPECT_EQ(first(), 200405);
  EXPECT_EQ(Shown(), "2004-07-20");
  ClickOn(cpPrevious);
  EXPECT_EQ(first(), 200402);
  EXPECT_EQ(Shown(), "2004-02-20");

  ChooseFromMenu("August");
  ClickOn(cpTitleMonth, 0, 3);
  Settle();
  EXPECT_EQ(first(), 200407) << "August stands where March stood";
  EXPECT_EQ(Shown(), "2004-08-20");

  std::set<int> asked;
  calendar.OnCalcBoldDay = [&](TObject*, TDateTime, int month, int, int, bool&) { asked.insert(month); };
  calendar.SetBounds(10, 10, 460, 380);
  EXPECT_EQ(asked, (std::set{6, 7, 8, 9, 10, 11})) << "two rows of two, and those beside them";
  EXPECT_GT(calendar.Find(cpDay, 15, 10).Y, 200);
  calendar.SetDate(EncodeDate(9999, 12, 31));
  calendar.SetBounds(10, 10, 690, 380);
  EXPECT_EQ(first(), 999907);
  calendar.SetBounds(10, 10, 0, 0);
  EXPECT_EQ(first(), 999912) << "the chosen day stays in view";
}

TEST_F(MonthCalendar, KeysMoveWithinTheLimits) {
  calendar.SetFocus();
  struct {
    const char* From;
    int Key;
    const char* To;
  } cases[] = {{"2001-01-31", VK_NEXT, "2001-02-28"}, {"2001-01-15", VK_PRIOR, "2000-12-15"},
               {"2001-03-01", VK_LEFT, "2001-02-28"}, {"2000-12-31", VK_RIGHT, "2001-01-01"},
               {"2001-03-05", VK_UP, "2001-02-26"},   {"2001-02-26", VK_DOWN, "2001-03-05"}};
  for (const auto& one : cases) {
    const std::string from = one.From;
    calendar.SetDate(EncodeDate(std::stoi(from.substr(0, 4)), std::stoi(from.substr(5, 2)), std::stoi(from.substr(8))));
    TypeKey(one.Key);
    EXPECT_EQ(Shown(), one.To) << from;
  }
  EXPECT_EQ(changes, 6);

  calendar.SetMaxDate(EncodeDate(2001, 3, 8));
  TypeKey(VK_DOWN);
  EXPECT_EQ(Shown(), "2001-03-05") << "a week later lies beyond";
  TypeKey(VK_NEXT);
  EXPECT_EQ(Shown(), "2001-03-08");
}

TEST_F(MonthCalendar, ClicksEndAtTheLimits) {
  calendar.SetMinDate(EncodeDate(2000, 1, 1));
  calendar.SetMaxDate(EncodeDate(2000, 12, 31));
  calendar.SetCurrentDate(EncodeDate(2000, 12, 5) + 0.25);
  ClickOn(cpDay, 3, 1);  // of the next year
  EXPECT_EQ(Shown(), "2000-12-31");
  ClickOn(cpDay, 24, 12);
  EXPECT_EQ(Shown(), "2000-12-24");
  ClickOn(cpNext);
  EXPECT_EQ(Shown(), "2000-12-31");
  ClickOn(cpPrevious);
  EXPECT_EQ(Shown(), "2000-11-30");

  EXPECT_THROW(calendar.SetDate(EncodeDate(2001, 1, 1)), EDateTimeError);
  EXPECT_THROW(calendar.SetMinDate(EncodeDate(2001, 1, 1)), EDateTimeError);
  EXPECT_THROW(calendar.SetMaxDate(EncodeDate(1999, 1, 1)), EDateTimeError);
  EXPECT_EQ(Shown(), "2000-11-30");

  calendar.SetMinDate(0);
  calendar.SetMaxDate(0);
  calendar.SetCurrentDate(EncodeDate(2000, 12, 5));
  ClickOn(cpDay, 3, 1);
  EXPECT_EQ(Shown(), "2001-01-03") << "limits taken away block no day";
}

TEST_F(MonthCalendar, ATimeOfDayStays) {
  calendar.SetCurrentDate(EncodeDate(2004, 2, 10) + EncodeTime(14, 30, 0));
  ClickOn(cpDay, 20, 2);
  EXPECT_EQ(calendar.Date(), EncodeDate(2004, 2, 20) + EncodeTime(14, 30, 0));
}

TEST_F(MonthCalendar, TheTitleOpensMenus) {
  calendar.SetDate(EncodeDate(2004, 2, 29));
  calendar.SetMaxDate(EncodeDate(2010, 12, 31));
  calendar.SetMinDate(EncodeDate(2000, 1, 1));
  AnswerMenu([](TPopupMenu& menu) {
    ASSERT_EQ(menu.Items().Count(), 20);
    EXPECT_EQ(menu.Items()[0]->Caption(), "1990");
    EXPECT_FALSE(menu.Items()[0]->Enabled());
    EXPECT_TRUE(menu.Items()[14]->Checked());
    EXPECT_EQ(menu.Items()[10]->Break(), mbBarBreak);
    ChooseItem(menu, "2003");
  });
  ClickOn(cpTitleYear);
  Settle();
  EXPECT_EQ(Shown(), "2003-02-28");
  ChooseFromMenu("April");
  ClickOn(cpTitleMonth);
  Settle();
  EXPECT_EQ(Shown(), "2003-04-28");
  EXPECT_EQ(changes, 2);
}

TEST_F(MonthCalendar, ItsYearIsAlwaysInTheMenu) {
  for (const auto& [year, first] : {std::pair(2026, "2010"), {2010, "2000"}, {1985, "1980"}}) {
    calendar.SetDate(EncodeDate(year, 2, 3));
    AnswerMenu([year = year, first = first](TPopupMenu& menu) {
      EXPECT_EQ(menu.Items().Count(), 20);
      EXPECT_EQ(menu.Items()[0]->Caption(), first);
      ChooseItem(menu, std::to_string(year));
    });
    ClickOn(cpTitleYear);
    Settle();
  }
}

TEST_F(MonthCalendar, AsksForAYearUntilItFitsOrIsCancelled) {
  calendar.SetDate(EncodeDate(2004, 2, 29));
  calendar.SetMinDate(EncodeDate(2000, 1, 1));
  calendar.SetMaxDate(EncodeDate(2010, 12, 31));
  calendar.PopupYearOptions().SetShowEditYear(true);
  auto answer = [](const char* text, bool ok) {
    AnswerModal([=](TCustomForm& box) {
      EXPECT_EQ(box.Caption(), "Enter Valid Year (2000-2010)");
      for (TComponent* one : box.Components())
        if (auto* edit = dynamic_cast<TCustomEdit*>(one)) edit->SetText(text);
      box.SetModalResult(ok ? mrOk : mrCancel);
    });
  };
  auto ask = [&] {
    ChooseFromMenu(GlobalIntl().MonthCalendar().PopupYearLabel);
    ClickOn(cpTitleYear);
    Settle();
  };
  answer("12000", true);
  answer("horse", true);
  answer("2003", true);
  ask();
  EXPECT_EQ(Shown(), "2003-02-28");
  answer("2005", false);
  ask();
  EXPECT_EQ(Shown(), "2003-02-28");
}

TEST_F(MonthCalendar, MarksDaysAndRanges) {
  calendar.OnCalcBoldDay = [](TObject*, TDateTime, int, int day, int, bool& bold) { bold = day == 1 || day == 29; };
  EXPECT_EQ(calendar.Bold(2004, 2), 1u | 1u << 28);
  EXPECT_EQ(calendar.Bold(2003, 2), 1u);

  calendar.SetOptions({mdoMultiSelect});
  calendar.SetDate(EncodeDate(2004, 2, 10));
  calendar.SetFocus();
  TypeKey(VK_RIGHT, {ssShift});
  TypeKey(VK_DOWN, {ssShift});
  EXPECT_EQ(calendar.GetSelStart(), EncodeDate(2004, 2, 10));
  EXPECT_EQ(calendar.GetSelEnd(), EncodeDate(2004, 2, 18));
  TypeKey(VK_NEXT);
  EXPECT_EQ(calendar.GetSelEnd(), EncodeDate(2004, 2, 18)) << "a range has no next month";

  calendar.SetSelStart(EncodeDate(2010, 1, 1));  // far from the other end
  calendar.SetSelEnd(EncodeDate(2010, 1, 10));
  TypeKey(VK_RIGHT, {ssShift});
  EXPECT_EQ(calendar.GetSelStart(), EncodeDate(2010, 1, 1));
  EXPECT_EQ(calendar.GetSelEnd(), EncodeDate(2010, 1, 11));
  calendar.SetSelStart(EncodeDate(2001, 1, 1));
  for (const int key : {VK_RIGHT, VK_RIGHT}) TypeKey(key, {ssShift});
  EXPECT_EQ(calendar.GetSelStart(), EncodeDate(2001, 1, 1)) << "the day that was set stays one end";
  EXPECT_EQ(calendar.GetSelEnd(), EncodeDate(2001, 1, 3));
}

TEST_F(MonthCalendar, ARangeThatStaysIsNoChange) {
  calendar.SetOptions({mdoMultiSelect});
  const TPoint tenth = calendar.Find(cpDay, 10, 2), twelfth = calendar.Find(cpDay, 12, 2);
  ClickOn(cpDay, 10, 2);
  EXPECT_EQ(changes, 0) << "chosen already";
  for (int i = 0; i < 2; ++i) {
    DragMouse(calendar, tenth, twelfth);
    EXPECT_EQ(changes, 1);
  }
  ClickOn(cpDay, 12, 2);
  EXPECT_EQ(changes, 2);
}

TEST_F(MonthCalendar, MayEndInItsHandlers) {
  const auto make = [&] {
    auto& other = *new TCalendar(form.get());
    other.SetParent(form.get());
    other.SetBounds(10, 10, 0, 0);
    other.BringToFront();
    return TRef<TCalendar>(&other);
  };
  for (const TCalendarPart part : {cpTitleYear, cpTitleMonth, cpNext, cpDay}) {
    const TRef<TCalendar> ends = make();
    ends->OnMouseDown = [ends](TObject*, TMouseButton, TShiftState, int, int, int, int, int) { ends->Free(); };
    const TPoint at = ends->Find(part);
    Click(*ends.Get(), at.X, at.Y);
    EXPECT_FALSE(ends);
  }
  for (const auto& [part, caption] : {std::pair(cpTitleYear, "2001"), {cpTitleMonth, "May"}}) {
    const TRef<TCalendar> ends = make();
    AnswerMenu([&, caption = caption](TPopupMenu& menu) {
      ends->OnCalcBoldDay = [ends](TObject*, TDateTime, int, int, int, bool&) {
        if (ends) ends->Free();
      };
      ChooseItem(menu, caption);
    });
    const TPoint at = ends->Find(part);
    Click(*ends.Get(), at.X, at.Y);
    Settle();
    EXPECT_FALSE(ends);
  }
}

}  // namespace
