#include "platform/widgets/month_calendar.h"

#include <gtest/gtest.h>

#include "platform/core/clock.h"
#include "platform/ui/testing.h"

namespace {

struct TTestCalendar : TCustomMonthCalendar {
  using TCustomMonthCalendar::HitAt, TCustomMonthCalendar::MinSize, TCustomMonthCalendar::SelFirst,
      TCustomMonthCalendar::SelLast, TCustomMonthCalendar::SetCalendarOptions, TCustomMonthCalendar::SetCurSel,
      TCustomMonthCalendar::SetFirstDayOfWeek, TCustomMonthCalendar::SetRange, TCustomMonthCalendar::SetSelRange,
      TCustomMonthCalendar::ShownMonth;
  using TCustomMonthCalendar::TCustomMonthCalendar;
  void SelChanged() override { ++changes; }
  std::uint32_t BoldDays(int year, int month) override {
    asked += std::to_string(year) + "-" + std::to_string(month) + " ";
    return 0;
  }
  int changes = 0;
  std::string asked;
};

struct Calendar : testing::Test {
  TFixedClock today{EncodeDate(2025, 6, 11)};
  TOwned<TForm> form{New<TForm>(nullptr)};
  TTestCalendar* calendar = nullptr;
  void SetUp() override {
    form->SetBounds(0, 0, 300, 300);
    calendar = new TTestCalendar(form.get());
    calendar->SetParent(form.get());
    const TSize size = calendar->MinSize();
    calendar->SetBounds(0, 0, size.Width, size.Height);
    calendar->SetCurSel(EncodeDate(2025, 6, 14));
    form->Show();
    calendar->asked.clear();
  }
  TRect Cell(int index) const { return calendar->AccessibleItem(index).Rect; }
  std::string At(int x, int y) const {
    const TCalendarHit hit = calendar->HitAt({x, y});
    return std::to_string(hit.Part) + " " + std::to_string(hit.Year) + "-" + std::to_string(hit.Month) + "-" +
           std::to_string(hit.Day);
  }
};

// June 2025 begins on a Sunday: the first row is the end of May.
TEST_F(Calendar, TellsItsPartsApart) {
  const int middle = calendar->Width() / 2;
  auto expect = [&](int x, int y, TCalendarPart part, const char* date) {
    EXPECT_EQ(At(x, y), std::to_string(part) + " " + date) << x << ", " << y;
  };
  expect(5, 5, cpPrevious, "2025-6-0");
  expect(calendar->Width() - 5, 5, cpNext, "2025-6-0");
  expect(middle - 10, 5, cpTitleMonth, "2025-6-0");
  expect(middle + 20, 5, cpTitleYear, "2025-6-0");
  expect(middle, 35, cpDayName, "2025-6-0");
  expect(Cell(0).Left + 3, Cell(0).Top + 3, cpDay, "2025-5-25");
  expect(Cell(7).Left + 3, Cell(7).Top + 3, cpDay, "2025-6-1");
  expect(Cell(41).Left + 3, Cell(41).Top + 3, cpDay, "2025-7-5");
  expect(1, Cell(7).Top + 3, cpGap, "2025-6-0");
  expect(middle, calendar->Height() - 5, cpToday, "2025-6-11");
}

TEST_F(Calendar, OnlyTheUserReports) {
  EXPECT_TRUE(calendar->SetCurSel(EncodeDate(2024, 2, 29)));
  EXPECT_EQ(calendar->ShownMonth().Month, 2);
  EXPECT_EQ(calendar->asked, "2024-1 2024-2 2024-3 ");
  EXPECT_EQ(calendar->changes, 0);
  Click(*calendar, Cell(0).Left + 3, Cell(0).Top + 3);
  EXPECT_EQ(calendar->SelFirst(), EncodeDate(2024, 1, 28)) << "a day of the month before goes there";
  EXPECT_EQ(calendar->ShownMonth().Month, 1);
  Click(*calendar, calendar->Width() / 2, calendar->Height() - 5);
  EXPECT_EQ(calendar->SelFirst(), EncodeDate(2025, 6, 11));
  EXPECT_EQ(calendar->changes, 2);
}

TEST_F(Calendar, KeepsItsRange) {
  calendar->SetRange(EncodeDate(2025, 6, 5), 0);
  EXPECT_FALSE(calendar->SetCurSel(EncodeDate(2025, 6, 4)));
  EXPECT_TRUE(calendar->SetCurSel(EncodeDate(2030, 1, 1)));
  EXPECT_TRUE(calendar->SetCurSel(EncodeDate(2025, 6, 5)));
  Click(*calendar, Cell(7).Left + 3, Cell(7).Top + 3);
  EXPECT_EQ(calendar->SelFirst(), EncodeDate(2025, 6, 5));
  EXPECT_EQ(calendar->changes, 0);
}

TEST_F(Calendar, SeveralDaysAndOtherWeeks) {
  calendar->SetFirstDayOfWeek(0);
  EXPECT_EQ(At(Cell(0).Left + 3, Cell(0).Top + 3), std::to_string(cpDay) + " 2025-5-26") << "a Monday";
  EXPECT_FALSE(calendar->SetSelRange(EncodeDate(2025, 6, 1), EncodeDate(2025, 6, 3)));
  calendar->SetCalendarOptions({coMultiSelect});
  DragMouse(*calendar, {Cell(14).Left + 5, Cell(14).Top + 5}, {Cell(12).Left + 5, Cell(12).Top + 5});
  EXPECT_EQ(calendar->SelFirst(), EncodeDate(2025, 6, 7));
  EXPECT_EQ(calendar->SelLast(), EncodeDate(2025, 6, 9));
}

}  // namespace
