#include "platform/widgets/month_calendar.h"

#include <cmath>

#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"

PUBLISHED(TCustomMonthCalendar) {}

namespace {

constexpr int cells = 42, side = 5;

int MonthsFrom(const TDate& from, const TDate& to) { return (to.Year - from.Year) * 12 + to.Month - from.Month; }

}  // namespace

// Everything's place. Measured for the look's fonts: a title of 26, day names of 20, weeks of 20, today's line of 24
// and columns of 30: 222 x 196 with the line around. Larger type makes them larger.
struct TCustomMonthCalendar::TPlaces {
  int column, row, title, names, week_numbers;
  TRect previous, next, month, year, days, today;
  int month_text, year_text;  // where the two words of the title begin
};

TCustomMonthCalendar::TCustomMonthCalendar(TComponent* owner) : TScrollingWinControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque} - TControlStyle{csAcceptsControls});
  SetColor(clWindow);
  const TColor standard[] = {clWindow, clWindowText, clActiveCaption, clMenu, clWindow, clGrayText};
  std::copy(std::begin(standard), std::end(standard), colors_);
  first_ = last_ = anchor_ = DateOf(::Today());
  month_ = DecodeDate(first_);
  month_.Day = 1;
  const TSize size = MinSize();
  SetBounds(0, 0, size.Width, size.Height);
}

void TCustomMonthCalendar::CreateWnd() {
  inherited::CreateWnd();
  AskBoldDays();
}

void TCustomMonthCalendar::FontChanged() {
  inherited::FontChanged();
  Invalidate();
}

// --- Places ------------------------------------------------------------------------------------------------

TCustomMonthCalendar::TPlaces TCustomMonthCalendar::Places() const {
  TPlaces p{};
  const TFont& font = const_cast<TCustomMonthCalendar*>(this)->Font();
  const int height = FontMetrics(font).Height;
  p.row = std::max(20, height + 3);
  p.column = std::max(30, TextWidth(font, "00") + 12);
  p.title = p.row + 6;
  p.names = p.title + 1;
  p.week_numbers = options_.Has(coWeekNumbers) ? p.column : 0;
  const int width = 7 * p.column + p.week_numbers + 2 * side, left = std::max(0, (ClientWidth() - width) / 2);
  p.days = TRect::Of(left + side + p.week_numbers, p.names + p.row + 2, 7 * p.column, 6 * p.row);
  p.previous = TRect::Of(0, 0, p.title, p.title);
  p.next = TRect::Of(ClientWidth() - p.title, 0, p.title, p.title);
  if (!options_.Has(coNoToday)) p.today = {0, p.days.Bottom, ClientWidth(), p.days.Bottom + p.row + 5};
  TFont bold = font;
  bold.SetStyle({fsBold});
  const std::string month = Locale().LongMonthNames[month_.Month - 1], year = std::to_string(month_.Year);
  const int month_width = TextWidth(bold, month), blank = TextWidth(bold, " "), year_width = TextWidth(bold, year);
  p.month_text = (ClientWidth() - month_width - blank - year_width) / 2;
  p.year_text = p.month_text + month_width + blank;
  p.month = {p.month_text - 2, 0, p.year_text - blank / 2, p.title};
  p.year = {p.month.Right, 0, p.year_text + year_width + 2, p.title};
  return p;
}

TSize TCustomMonthCalendar::MinSize() const {
  const TPlaces p = Places();
  const int border = BorderStyle() == bsNone ? 0 : 2 * BorderWidth();
  return {7 * p.column + p.week_numbers + 2 * side + border,
          p.days.Bottom + (options_.Has(coNoToday) ? side : p.row + 5) + border};
}

// The first row holds the last days of the month before, also when the first day stands at its beginning.
TDateTime TCustomMonthCalendar::DayAt(int cell) const {
  const TDateTime first = EncodeDate(month_.Year, month_.Month, 1);
  const int weekday = (DayOfWeek(first) + 5) % 7;  // 0: Monday
  const int before = (weekday - first_day_ + 7) % 7;
  return first - (before ? before : 7) + cell;
}

TCalendarHit TCustomMonthCalendar::HitAt(TPoint at) const {
  const TPlaces p = Places();
  TCalendarHit hit{cpNowhere, month_.Year, month_.Month, 0};
  if (!ClientRect().Contains(at)) return {};
  auto is = [&](TCalendarPart part) { return hit.Part = part, hit; };
  if (p.previous.Contains(at)) return is(cpPrevious);
  if (p.next.Contains(at)) return is(cpNext);
  if (p.month.Contains(at)) return is(cpTitleMonth);
  if (p.year.Contains(at)) return is(cpTitleYear);
  if (p.today.Contains(at)) {
    const TDate today = DecodeDate(Today());
    return {cpToday, today.Year, today.Month, today.Day};
  }
  if (at.Y < p.title) return hit;
  if (at.X >= p.days.Left && at.X < p.days.Right && at.Y < p.days.Top) return is(cpDayName);
  if (at.X < p.days.Left && at.X >= p.days.Left - p.week_numbers && at.Y >= p.days.Top && at.Y < p.days.Bottom)
    return is(cpWeekNumber);
  if (!p.days.Contains(at)) return is(cpGap);
  const TDate day = DecodeDate(DayAt((at.Y - p.days.Top) / p.row * 7 + (at.X - p.days.Left) / p.column));
  return {cpDay, day.Year, day.Month, day.Day};
}

// --- Choice ------------------------------------------------------------------------------------------------

TDateTime TCustomMonthCalendar::Today() const { return today_ ? today_ : DateOf(::Today()); }

bool TCustomMonthCalendar::InRange(TDateTime day) const { return (!min_ || day >= min_) && (!max_ || day <= max_); }

void TCustomMonthCalendar::ShowMonth(int year, int month) {
  if (year == month_.Year && month == month_.Month) return;
  month_ = {year, month, 1};
  Invalidate();
  if (HandleAllocated()) AskBoldDays();
}

void TCustomMonthCalendar::AskBoldDays() {
  for (int i = 0; i < 3; ++i) {  // the months beside the first and the last one are no dates
    const int month = month_.Year * 12 + month_.Month - 2 + i;
    bold_[i] = BoldDays(month / 12, month % 12 + 1);
  }
  Invalidate();
}

bool TCustomMonthCalendar::SetCurSel(TDateTime day) {
  day = DateOf(day);
  if (!InRange(day)) return false;
  first_ = last_ = anchor_ = day;
  const TDate date = DecodeDate(day);
  ShowMonth(date.Year, date.Month);
  Invalidate();
  return true;
}

bool TCustomMonthCalendar::SetSelRange(TDateTime from, TDateTime to) {
  from = DateOf(from);
  to = DateOf(to);
  if (!options_.Has(coMultiSelect) || !InRange(from) || !InRange(to) || std::abs(to - from) >= max_count_) return false;
  first_ = std::min(from, to);
  last_ = std::max(from, to);
  const TDate date = DecodeDate(to), shown = DecodeDate(first_);
  if (MonthsFrom(month_, date) && MonthsFrom(month_, shown)) ShowMonth(date.Year, date.Month);
  Invalidate();
  return true;
}

void TCustomMonthCalendar::SetRange(TDateTime min, TDateTime max) {
  min_ = DateOf(min);
  max_ = DateOf(max);
  Invalidate();
}

void TCustomMonthCalendar::SetFirstDayOfWeek(int day) {
  first_day_ = (day % 7 + 7) % 7;
  Invalidate();
}

void TCustomMonthCalendar::SetCalendarColor(TCalendarColor which, TColor color) {
  colors_[which] = color;
  Invalidate();
}

void TCustomMonthCalendar::SetCalendarOptions(TCalendarOptions options) {
  options_ = options;
  if (!options_.Has(coMultiSelect)) last_ = first_;
  Invalidate();
}

void TCustomMonthCalendar::SetToday(TDateTime day) {
  today_ = DateOf(day);
  Invalidate();
}

void TCustomMonthCalendar::Pick(TDateTime day, bool extend) {
  if (!InRange(day)) return;
  if (extend && options_.Has(coMultiSelect)) {
    const double most = max_count_ - 1;
    if (!SetSelRange(anchor_, std::clamp(day, anchor_ - most, anchor_ + most))) return;
  } else {
    SetCurSel(day);
  }
  SelChanged();
}

void TCustomMonthCalendar::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) {
    const TCalendarHit hit = HitAt({x, y});
    // The suite usually takes the two arrows before they come here.
    if (hit.Part == cpPrevious || hit.Part == cpNext) {
      const TDate to = DecodeDate(IncMonth(EncodeDate(month_.Year, month_.Month, 1), hit.Part == cpNext ? 1 : -1));
      ShowMonth(to.Year, to.Month);
    } else if (hit.Part == cpDay || hit.Part == cpToday) {
      picking_ = hit.Part == cpDay;
      Pick(EncodeDate(hit.Year, hit.Month, hit.Day), shift.Has(ssShift));
    }
  }
  inherited::MouseDown(button, shift, x, y);
}

void TCustomMonthCalendar::MouseMove(TShiftState shift, int x, int y) {
  if (picking_ && shift.Has(ssLeft) && options_.Has(coMultiSelect)) {
    const TCalendarHit hit = HitAt({x, y});
    if (hit.Part == cpDay && hit.Month == month_.Month) Pick(EncodeDate(hit.Year, hit.Month, hit.Day), true);
  }
  inherited::MouseMove(shift, x, y);
}

void TCustomMonthCalendar::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) picking_ = false;
  inherited::MouseUp(button, shift, x, y);
}

// --- Painting ----------------------------------------------------------------------------------------------

namespace {

const TTextFlags centred{tfSingleLine, tfCenter, tfVCenter, tfNoPrefix};

// The week that holds most of its days, counted from the one with the year's first Thursday.
int WeekNumber(TDateTime day) {
  const TDateTime thursday = day - (DayOfWeek(day) + 5) % 7 + 3;
  return static_cast<int>(thursday - EncodeDate(DecodeDate(thursday).Year, 1, 1)) / 7 + 1;
}

}  // namespace

void TCustomMonthCalendar::Paint(TCanvas& canvas) {
  const TPlaces p = Places();
  const TFont plain = Font();
  TFont bold = plain, small = plain;
  bold.SetStyle({fsBold});
  small.SetHeight(plain.Height() * 6 / 7);
  const TColor today_color = StringToColor("red");

  canvas.FillRect(ClientRect(), colors_[ccMonthBack]);
  canvas.FillRect({0, 0, ClientWidth(), p.title}, colors_[ccTitleBack]);
  DrawArrow(canvas, p.previous, arLeft, colors_[ccTitleText], 6);
  DrawArrow(canvas, p.next, arRight, colors_[ccTitleText], 6);
  canvas.Font = bold;
  canvas.Font.SetColor(colors_[ccTitleText]);
  const int title_top = (p.title - canvas.TextHeight()) / 2;
  canvas.TextOut(p.month_text, title_top, Locale().LongMonthNames[month_.Month - 1]);
  canvas.TextOut(p.year_text, title_top, std::to_string(month_.Year));

  canvas.Font = small;
  canvas.Font.SetColor(clWindowFrame);
  for (int i = 0; i < 7; ++i) {
    const std::string name = Locale().LongDayNames[(first_day_ + i + 1) % 7].substr(0, 3);
    DrawText(canvas, name, TRect::Of(p.days.Left + i * p.column, p.names, p.column, p.row), centred);
  }
  canvas.FillRect({p.days.Left, p.days.Top - 2, p.days.Right, p.days.Top - 1}, clBtnShadow);
  for (int week = 0; week < 6 && p.week_numbers; ++week)
    DrawText(canvas, std::to_string(WeekNumber(DayAt(week * 7 + 3))),
             TRect::Of(p.days.Left - p.column, p.days.Top + week * p.row, p.column, p.row), centred);

  for (int cell = 0; cell < cells; ++cell) {
    const TRect rect = TRect::Of(p.days.Left + cell % 7 * p.column, p.days.Top + cell / 7 * p.row, p.column, p.row);
    if (!canvas.Visible(rect)) continue;
    const TDateTime day = DayAt(cell);
    const TDate date = DecodeDate(day);
    const int month = MonthsFrom(month_, date);
    const bool chosen = day >= first_ && day <= last_;
    if (chosen) canvas.FillRect(rect, clHighlight);
    if (day == Today() && !options_.Has(coNoTodayCircle)) canvas.FrameRect(rect, today_color);
    canvas.Font = std::abs(month) <= 1 && bold_[month + 1] >> (date.Day - 1) & 1 ? bold : plain;
    canvas.Font.SetColor(chosen                   ? TColor{clHighlightText}
                         : month || !InRange(day) ? colors_[ccTrailingText]
                                                  : colors_[ccText]);
    DrawText(canvas, std::to_string(date.Day), rect, centred);
  }

  if (p.today.Empty()) return;
  const int mark = options_.Has(coNoTodayCircle) ? 0 : 26, left = p.days.Left - p.week_numbers + side;
  if (mark) canvas.FrameRect(TRect::Of(left, p.today.Top + (p.today.Height() - 14) / 2, mark, 14), today_color);
  canvas.Font = plain;
  canvas.Font.SetColor(colors_[ccText]);
  DrawText(canvas, "Today: " + FormatDateTime("ddddd", Today()),
           {left + (mark ? mark + 8 : 0), p.today.Top, p.today.Right, p.today.Bottom},
           {tfSingleLine, tfVCenter, tfNoPrefix});
}

// --- Screen reader -----------------------------------------------------------------------------------------

TAccessibleItem TCustomMonthCalendar::AccessibleItem(int index) const {
  const TPlaces p = Places();
  const TDateTime day = DayAt(index);
  const bool chosen = day >= first_ && day <= last_;
  return {rlCell,
          FormatDateTime("dddddd", day),
          TRect::Of(p.days.Left + index % 7 * p.column, p.days.Top + index / 7 * p.row, p.column, p.row),
          index / 7,
          index % 7,
          chosen,
          chosen};
}

void TCustomMonthCalendar::ChooseAccessibleItem(int index) { Pick(DayAt(index), false); }
