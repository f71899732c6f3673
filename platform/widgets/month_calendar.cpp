#include "platform/widgets/month_calendar.h"

#include <cmath>

#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"

PUBLISHED(TCustomMonthCalendar) { PROPERTY(ParentColor, false); }

namespace {

constexpr int Cells = 42, Side = 5, MostSheets = 12;

int MonthsFrom(const TDate& from, const TDate& to) { return (to.Year - from.Year) * 12 + to.Month - from.Month; }

// The first day of the month that comes so many months later.
TDate MonthAfter(const TDate& from, int months) {
  const int month = from.Year * 12 + from.Month - 1 + months;
  return {month / 12, month % 12 + 1, 1};
}

}  // namespace

// The places of one sheet, and of what all share. Measured for the look's fonts: a title of 26, day names of 20, weeks
// of 20, today's line of 24 and columns of 30: 222 x 196 with the line around. Larger type makes them larger.
struct TCustomMonthCalendar::TPlaces {
  int Column, Row, Title, Names, WeekNumbers;
  int Across, Down;  // sheets
  TSize Least;       // of one
  TDate Shown;
  TRect Sheet, Previous, Next, Month, Year, Days, Today;
  int MonthText, YearText;  // where the two words of the title begin

  TRect Cell(int cell) const {
    return TRect::Of(Days.Left + cell % 7 * Column, Days.Top + cell / 7 * Row, Column, Row);
  }
};

TCustomMonthCalendar::TCustomMonthCalendar(TComponent* owner) : TScrollingWinControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque} - TControlStyle{csAcceptsControls});
  SetColor(clWindow);
  const TColor standard[] = {clWindow, clWindowText, clActiveCaption, clMenu, clWindow, clGrayText};
  std::copy(std::begin(standard), std::end(standard), colors_);
  first_ = last_ = anchor_ = Today();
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
  SheetsChanged();
}

void TCustomMonthCalendar::Resize() {
  inherited::Resize();
  SheetsChanged();
}

// --- Places ------------------------------------------------------------------------------------------------

TCustomMonthCalendar::TPlaces TCustomMonthCalendar::Places(int sheet) const {
  TPlaces p{};
  const TFont& font = const_cast<TCustomMonthCalendar*>(this)->Font();
  p.Row = std::max(20, FontMetrics(font).Height + 3);
  p.Column = std::max(30, TextWidth(font, "00") + 12);
  p.Title = p.Row + 6;
  p.WeekNumbers = options_.Has(coWeekNumbers) ? p.Column : 0;
  p.Least = {7 * p.Column + p.WeekNumbers + 2 * Side, p.Title + 3 + 7 * p.Row};
  const int today = options_.Has(coNoToday) ? 0 : p.Row + 5;
  p.Across = std::clamp(ClientWidth() / p.Least.Width, 1, MostSheets);
  p.Down = std::clamp((ClientHeight() - today) / p.Least.Height, 1, MostSheets / p.Across);
  p.Previous = TRect::Of(0, 0, p.Title, p.Title);
  p.Next = TRect::Of(ClientWidth() - p.Title, 0, p.Title, p.Title);
  if (today) p.Today = TRect::Of(0, p.Down * p.Least.Height, ClientWidth(), today);

  const int place = sheet % p.Across, top = sheet / p.Across * p.Least.Height;
  p.Sheet = {ClientWidth() * place / p.Across, top, ClientWidth() * (place + 1) / p.Across, top + p.Least.Height};
  p.Names = top + p.Title + 1;
  const int left = p.Sheet.Left + std::max(0, (p.Sheet.Width() - p.Least.Width) / 2);
  p.Days = TRect::Of(left + Side + p.WeekNumbers, p.Names + p.Row + 2, 7 * p.Column, 6 * p.Row);

  p.Shown = MonthAfter(month_, sheet);
  TFont bold = font;
  bold.SetStyle({fsBold});
  const std::string month = Locale().MonthTitles[p.Shown.Month - 1], year = std::to_string(p.Shown.Year);
  const int month_width = TextWidth(bold, month), blank = TextWidth(bold, " "), year_width = TextWidth(bold, year);
  p.MonthText = p.Sheet.Left + (p.Sheet.Width() - month_width - blank - year_width) / 2;
  p.YearText = p.MonthText + month_width + blank;
  p.Month = {p.MonthText - 2, top, p.YearText - blank / 2, top + p.Title};
  p.Year = {p.Month.Right, top, p.YearText + year_width + 2, top + p.Title};
  return p;
}

TSize TCustomMonthCalendar::MinSize() const {
  const TPlaces p = Places();
  const int border = BorderStyle() == bsNone ? 0 : 2 * BorderWidth();
  return {p.Least.Width + border, p.Least.Height + (options_.Has(coNoToday) ? Side : p.Row + 5) + border};
}

void TCustomMonthCalendar::SheetsChanged() {
  Invalidate();
  const TPlaces p = Places();
  if (std::exchange(sheets_, p.Across * p.Down) == p.Across * p.Down) return;
  ScrollMonths(0);
  ShowMonthOf(first_);
  if (HandleAllocated()) AskBoldDays();
}

// The first row holds the last days of the month before, also when the first day stands at its beginning.
TDateTime TCustomMonthCalendar::DayAt(int sheet, int cell) const {
  const TDate month = MonthAfter(month_, sheet);
  const TDateTime first = EncodeDate(month.Year, month.Month, 1);
  const int weekday = (DayOfWeek(first) + 5) % 7;  // 0: Monday
  const int before = (weekday - first_day_ + 7) % 7;
  return first - (before ? before : 7) + cell;
}

bool TCustomMonthCalendar::ShowsDay(int sheet, TDateTime day) const {
  return std::clamp(MonthsFrom(month_, DecodeDate(day)), 0, sheets_ - 1) == sheet;
}

TCalendarHit TCustomMonthCalendar::HitAt(TPoint at) const {
  if (!ClientRect().Contains(at)) return {};
  int sheet = 0;
  TPlaces p = Places();
  while (!p.Sheet.Contains(at) && sheet + 1 < sheets_) p = Places(++sheet);
  TCalendarHit hit{cpNowhere, p.Shown.Year, p.Shown.Month, 0};
  auto is = [&](TCalendarPart part) { return hit.Part = part, hit; };
  if (p.Previous.Contains(at)) return is(cpPrevious);
  if (p.Next.Contains(at)) return is(cpNext);
  if (p.Month.Contains(at)) return is(cpTitleMonth);
  if (p.Year.Contains(at)) return is(cpTitleYear);
  if (p.Today.Contains(at)) {
    const TDate today = DecodeDate(Today());
    return {cpToday, today.Year, today.Month, today.Day};
  }
  if (at.Y < p.Sheet.Top + p.Title) return hit;
  if (at.X >= p.Days.Left && at.X < p.Days.Right && at.Y < p.Days.Top) return is(cpDayName);
  if (at.X < p.Days.Left && at.X >= p.Days.Left - p.WeekNumbers && at.Y >= p.Days.Top && at.Y < p.Days.Bottom)
    return is(cpWeekNumber);
  if (!p.Days.Contains(at)) return is(cpGap);
  const TDateTime day = DayAt(sheet, (at.Y - p.Days.Top) / p.Row * 7 + (at.X - p.Days.Left) / p.Column);
  if (!ShowsDay(sheet, day)) return is(cpGap);
  const TDate date = DecodeDate(day);
  return {cpDay, date.Year, date.Month, date.Day};
}

// --- Choice ------------------------------------------------------------------------------------------------

bool TCustomMonthCalendar::InRange(TDateTime day) const { return (!min_ || day >= min_) && (!max_ || day <= max_); }

void TCustomMonthCalendar::ScrollMonths(int months) {
  months = std::clamp(months, MonthsFrom(month_, {1, 1, 1}), MonthsFrom(month_, {9999, 12, 1}) - (sheets_ - 1));
  if (!months) return;
  month_ = MonthAfter(month_, months);
  Invalidate();
  if (HandleAllocated()) AskBoldDays();
}

bool TCustomMonthCalendar::ShowsMonthOf(TDateTime day) const {
  const int sheet = MonthsFrom(month_, DecodeDate(day));
  return sheet >= 0 && sheet < sheets_;
}

// Scrolls a month into view, and no further.
void TCustomMonthCalendar::ShowMonthOf(TDateTime day) {
  const int sheet = MonthsFrom(month_, DecodeDate(day));
  ScrollMonths(sheet - std::clamp(sheet, 0, sheets_ - 1));
}

void TCustomMonthCalendar::AskBoldDays() {
  std::vector<std::uint32_t> bold;
  for (int sheet = -1; sheet <= sheets_; ++sheet) {  // the months beside the first and the last one are no dates
    const TDate month = MonthAfter(month_, sheet);
    bold.push_back(BoldDays(month.Year, month.Month));
  }
  bold_ = std::move(bold);
  Invalidate();
}

bool TCustomMonthCalendar::SetCurSel(TDateTime day) {
  day = DateOf(day);
  if (!InRange(day)) return false;
  first_ = last_ = anchor_ = day;
  ShowMonthOf(day);
  Invalidate();
  int chosen = 0;
  while (chosen < AccessibleItemCount() && !AccessibleItem(chosen).Selected) ++chosen;
  if (chosen < AccessibleItemCount()) TellItemChosen(chosen);
  return true;
}

bool TCustomMonthCalendar::SetSelRange(TDateTime from, TDateTime to) {
  from = DateOf(from);
  to = DateOf(to);
  if (!options_.Has(coMultiSelect) || !InRange(from) || !InRange(to) || std::abs(to - from) >= max_count_) return false;
  first_ = std::min(from, to);
  last_ = std::max(from, to);
  if (!ShowsMonthOf(first_)) ShowMonthOf(to);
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
  SheetsChanged();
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
      ScrollMonths(hit.Part == cpNext ? sheets_ : -sheets_);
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
    const int sheet = MonthsFrom(month_, {hit.Year, hit.Month, 1});
    if (hit.Part == cpDay && sheet >= 0 && sheet < sheets_) Pick(EncodeDate(hit.Year, hit.Month, hit.Day), true);
  }
  inherited::MouseMove(shift, x, y);
}

void TCustomMonthCalendar::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) picking_ = false;
  inherited::MouseUp(button, shift, x, y);
}

// --- Painting ----------------------------------------------------------------------------------------------

namespace {

const TTextFlags Centred{tfSingleLine, tfCenter, tfVCenter, tfNoPrefix};

// The week that holds most of its days, counted from the one with the year's first Thursday.
int WeekNumber(TDateTime day) {
  const TDateTime thursday = day - (DayOfWeek(day) + 5) % 7 + 3;
  return static_cast<int>(thursday - EncodeDate(DecodeDate(thursday).Year, 1, 1)) / 7 + 1;
}

TColor TodayColor() { return StringToColor("red"); }

}  // namespace

void TCustomMonthCalendar::Paint(TCanvas& canvas) {
  canvas.FillRect(ClientRect(), colors_[ccMonthBack]);
  for (int sheet = 0; sheet < sheets_; ++sheet) PaintSheet(canvas, sheet);
  const TPlaces p = Places();
  DrawArrow(canvas, p.Previous, arLeft, colors_[ccTitleText], 6);
  DrawArrow(canvas, p.Next, arRight, colors_[ccTitleText], 6);
  if (!p.Today.Empty()) PaintToday(canvas);
}

void TCustomMonthCalendar::PaintSheet(TCanvas& canvas, int sheet) {
  const TPlaces p = Places(sheet);
  canvas.FillRect({p.Sheet.Left, p.Sheet.Top, p.Sheet.Right, p.Sheet.Top + p.Title}, colors_[ccTitleBack]);
  canvas.Font = Font();
  canvas.Font.SetStyle({fsBold});
  canvas.Font.SetColor(colors_[ccTitleText]);
  const int title_top = p.Sheet.Top + (p.Title - canvas.TextHeight()) / 2;
  canvas.TextOut(p.MonthText, title_top, Locale().MonthTitles[p.Shown.Month - 1]);
  canvas.TextOut(p.YearText, title_top, std::to_string(p.Shown.Year));

  canvas.Font = Font();
  canvas.Font.SetHeight(Font().Height() * 6 / 7);
  canvas.Font.SetColor(clWindowFrame);
  for (int i = 0; i < 7; ++i) {
    std::string name = Locale().ShortDayNames[(first_day_ + i + 1) % 7];
    if (name.ends_with('.')) name.pop_back();
    DrawText(canvas, name, TRect::Of(p.Days.Left + i * p.Column, p.Names, p.Column, p.Row), Centred);
  }
  canvas.FillRect({p.Days.Left, p.Days.Top - 2, p.Days.Right, p.Days.Top - 1}, clBtnShadow);
  for (int week = 0; week < 6 && p.WeekNumbers; ++week)
    if (ShowsDay(sheet, DayAt(sheet, week * 7)) || ShowsDay(sheet, DayAt(sheet, week * 7 + 6)))
      DrawText(canvas, std::to_string(WeekNumber(DayAt(sheet, week * 7 + 3))),
               TRect::Of(p.Days.Left - p.Column, p.Days.Top + week * p.Row, p.Column, p.Row), Centred);
  PaintDays(canvas, sheet, p);
}

void TCustomMonthCalendar::PaintDays(TCanvas& canvas, int sheet, const TPlaces& p) {
  const TFont plain = Font();
  TFont bold = plain;
  bold.SetStyle({fsBold});
  for (int cell = 0; cell < Cells; ++cell) {
    const TRect rect = p.Cell(cell);
    const TDateTime day = DayAt(sheet, cell);
    if (!canvas.Visible(rect) || !ShowsDay(sheet, day)) continue;
    const TDate date = DecodeDate(day);
    const int month = MonthsFrom(month_, date);
    const bool chosen = day >= first_ && day <= last_;
    if (chosen) canvas.FillRect(rect, clHighlight);
    if (day == Today() && !options_.Has(coNoTodayCircle)) canvas.FrameRect(rect, TodayColor());
    const auto word = static_cast<std::size_t>(month + 1);
    canvas.Font = word < bold_.size() && bold_[word] >> (date.Day - 1) & 1 ? bold : plain;
    canvas.Font.SetColor(chosen                            ? TColor{clHighlightText}
                         : month != sheet || !InRange(day) ? colors_[ccTrailingText]
                                                           : colors_[ccText]);
    DrawText(canvas, std::to_string(date.Day), rect, Centred);
  }
}

void TCustomMonthCalendar::PaintToday(TCanvas& canvas) {
  const TPlaces p = Places();
  const int mark = options_.Has(coNoTodayCircle) ? 0 : 26, left = p.Days.Left - p.WeekNumbers + Side;
  if (mark) canvas.FrameRect(TRect::Of(left, p.Today.Top + (p.Today.Height() - 14) / 2, mark, 14), TodayColor());
  canvas.Font = Font();
  canvas.Font.SetColor(colors_[ccText]);
  DrawText(canvas, "Today: " + FormatDateTime("ddddd", Today()),
           {left + (mark ? mark + 8 : 0), p.Today.Top, p.Today.Right, p.Today.Bottom},
           {tfSingleLine, tfVCenter, tfNoPrefix});
}

// --- Screen reader -----------------------------------------------------------------------------------------

int TCustomMonthCalendar::AccessibleItemCount() const { return sheets_ * Cells; }

TAccessibleItem TCustomMonthCalendar::AccessibleItem(int index) const {
  const int sheet = index / Cells;
  const TDateTime day = DayAt(sheet, index % Cells);
  const bool shows = ShowsDay(sheet, day), chosen = shows && day >= first_ && day <= last_;
  const TRect rect = shows ? Places(sheet).Cell(index % Cells) : TRect{};
  return {rlCell, FormatDateTime("dddddd", day), rect, index / 7, index % 7, chosen, chosen};
}

void TCustomMonthCalendar::ChooseAccessibleItem(int index) { Pick(DayAt(index / Cells, index % Cells), false); }
