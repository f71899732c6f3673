#include "platform/widgets/month_calendar.h"

#include <cmath>

#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"

PUBLISHED(TCustomMonthCalendar) { PROPERTY(ParentColor, false); }

namespace {

constexpr int cells = 42, side = 5, most_sheets = 12;

int MonthsFrom(const TDate& from, const TDate& to) { return (to.Year - from.Year) * 12 + to.Month - from.Month; }

// Its first day.
TDate MonthAfter(const TDate& from, int months) {
  const int month = from.Year * 12 + from.Month - 1 + months;
  return {month / 12, month % 12 + 1, 1};
}

}  // namespace

// The places of one sheet, and of what all share. Measured for the look's fonts: a title of 26, day names of 20, weeks
// of 20, today's line of 24 and columns of 30: 222 x 196 with the line around. Larger type makes them larger.
struct TCustomMonthCalendar::TPlaces {
  int column, row, title, names, week_numbers;
  int across, down;  // sheets
  TSize least;       // of one
  TDate shown;
  TRect sheet, previous, next, month, year, days, today;
  int month_text, year_text;  // where the two words of the title begin

  TRect Cell(int cell) const {
    return TRect::Of(days.Left + cell % 7 * column, days.Top + cell / 7 * row, column, row);
  }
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
  p.row = std::max(20, FontMetrics(font).Height + 3);
  p.column = std::max(30, TextWidth(font, "00") + 12);
  p.title = p.row + 6;
  p.week_numbers = options_.Has(coWeekNumbers) ? p.column : 0;
  p.least = {7 * p.column + p.week_numbers + 2 * side, p.title + 3 + 7 * p.row};
  const int today = options_.Has(coNoToday) ? 0 : p.row + 5;
  p.across = std::clamp(ClientWidth() / p.least.Width, 1, most_sheets);
  p.down = std::clamp((ClientHeight() - today) / p.least.Height, 1, most_sheets / p.across);
  p.previous = TRect::Of(0, 0, p.title, p.title);
  p.next = TRect::Of(ClientWidth() - p.title, 0, p.title, p.title);
  if (today) p.today = TRect::Of(0, p.down * p.least.Height, ClientWidth(), today);

  const int place = sheet % p.across, top = sheet / p.across * p.least.Height;
  p.sheet = {ClientWidth() * place / p.across, top, ClientWidth() * (place + 1) / p.across, top + p.least.Height};
  p.names = top + p.title + 1;
  const int left = p.sheet.Left + std::max(0, (p.sheet.Width() - p.least.Width) / 2);
  p.days = TRect::Of(left + side + p.week_numbers, p.names + p.row + 2, 7 * p.column, 6 * p.row);

  p.shown = MonthAfter(month_, sheet);
  TFont bold = font;
  bold.SetStyle({fsBold});
  const std::string month = Locale().LongMonthNames[p.shown.Month - 1], year = std::to_string(p.shown.Year);
  const int month_width = TextWidth(bold, month), blank = TextWidth(bold, " "), year_width = TextWidth(bold, year);
  p.month_text = p.sheet.Left + (p.sheet.Width() - month_width - blank - year_width) / 2;
  p.year_text = p.month_text + month_width + blank;
  p.month = {p.month_text - 2, top, p.year_text - blank / 2, top + p.title};
  p.year = {p.month.Right, top, p.year_text + year_width + 2, top + p.title};
  return p;
}

TSize TCustomMonthCalendar::MinSize() const {
  const TPlaces p = Places();
  const int border = BorderStyle() == bsNone ? 0 : 2 * BorderWidth();
  return {p.least.Width + border, p.least.Height + (options_.Has(coNoToday) ? side : p.row + 5) + border};
}

void TCustomMonthCalendar::SheetsChanged() {
  Invalidate();
  const TPlaces p = Places();
  if (std::exchange(sheets_, p.across * p.down) == p.across * p.down) return;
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
  while (!p.sheet.Contains(at) && sheet + 1 < sheets_) p = Places(++sheet);
  TCalendarHit hit{cpNowhere, p.shown.Year, p.shown.Month, 0};
  auto is = [&](TCalendarPart part) { return hit.Part = part, hit; };
  if (p.previous.Contains(at)) return is(cpPrevious);
  if (p.next.Contains(at)) return is(cpNext);
  if (p.month.Contains(at)) return is(cpTitleMonth);
  if (p.year.Contains(at)) return is(cpTitleYear);
  if (p.today.Contains(at)) {
    const TDate today = DecodeDate(Today());
    return {cpToday, today.Year, today.Month, today.Day};
  }
  if (at.Y < p.sheet.Top + p.title) return hit;
  if (at.X >= p.days.Left && at.X < p.days.Right && at.Y < p.days.Top) return is(cpDayName);
  if (at.X < p.days.Left && at.X >= p.days.Left - p.week_numbers && at.Y >= p.days.Top && at.Y < p.days.Bottom)
    return is(cpWeekNumber);
  if (!p.days.Contains(at)) return is(cpGap);
  const TDateTime day = DayAt(sheet, (at.Y - p.days.Top) / p.row * 7 + (at.X - p.days.Left) / p.column);
  if (!ShowsDay(sheet, day)) return is(cpGap);
  const TDate date = DecodeDate(day);
  return {cpDay, date.Year, date.Month, date.Day};
}

// --- Choice ------------------------------------------------------------------------------------------------

TDateTime TCustomMonthCalendar::Today() const { return today_ ? today_ : DateOf(::Today()); }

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

// Scrolls no further than it must.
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

const TTextFlags centred{tfSingleLine, tfCenter, tfVCenter, tfNoPrefix};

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
  DrawArrow(canvas, p.previous, arLeft, colors_[ccTitleText], 6);
  DrawArrow(canvas, p.next, arRight, colors_[ccTitleText], 6);
  if (!p.today.Empty()) PaintToday(canvas);
}

void TCustomMonthCalendar::PaintSheet(TCanvas& canvas, int sheet) {
  const TPlaces p = Places(sheet);
  canvas.FillRect({p.sheet.Left, p.sheet.Top, p.sheet.Right, p.sheet.Top + p.title}, colors_[ccTitleBack]);
  canvas.Font = Font();
  canvas.Font.SetStyle({fsBold});
  canvas.Font.SetColor(colors_[ccTitleText]);
  const int title_top = p.sheet.Top + (p.title - canvas.TextHeight()) / 2;
  canvas.TextOut(p.month_text, title_top, Locale().LongMonthNames[p.shown.Month - 1]);
  canvas.TextOut(p.year_text, title_top, std::to_string(p.shown.Year));

  canvas.Font = Font();
  canvas.Font.SetHeight(Font().Height() * 6 / 7);
  canvas.Font.SetColor(clWindowFrame);
  for (int i = 0; i < 7; ++i) {
    std::string name = Locale().ShortDayNames[(first_day_ + i + 1) % 7];
    if (name.ends_with('.')) name.pop_back();
    DrawText(canvas, name, TRect::Of(p.days.Left + i * p.column, p.names, p.column, p.row), centred);
  }
  canvas.FillRect({p.days.Left, p.days.Top - 2, p.days.Right, p.days.Top - 1}, clBtnShadow);
  for (int week = 0; week < 6 && p.week_numbers; ++week)
    if (ShowsDay(sheet, DayAt(sheet, week * 7)) || ShowsDay(sheet, DayAt(sheet, week * 7 + 6)))
      DrawText(canvas, std::to_string(WeekNumber(DayAt(sheet, week * 7 + 3))),
               TRect::Of(p.days.Left - p.column, p.days.Top + week * p.row, p.column, p.row), centred);
  PaintDays(canvas, sheet, p);
}

void TCustomMonthCalendar::PaintDays(TCanvas& canvas, int sheet, const TPlaces& p) {
  const TFont plain = Font();
  TFont bold = plain;
  bold.SetStyle({fsBold});
  for (int cell = 0; cell < cells; ++cell) {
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
    DrawText(canvas, std::to_string(date.Day), rect, centred);
  }
}

void TCustomMonthCalendar::PaintToday(TCanvas& canvas) {
  const TPlaces p = Places();
  const int mark = options_.Has(coNoTodayCircle) ? 0 : 26, left = p.days.Left - p.week_numbers + side;
  if (mark) canvas.FrameRect(TRect::Of(left, p.today.Top + (p.today.Height() - 14) / 2, mark, 14), TodayColor());
  canvas.Font = Font();
  canvas.Font.SetColor(colors_[ccText]);
  DrawText(canvas, "Today: " + FormatDateTime("ddddd", Today()),
           {left + (mark ? mark + 8 : 0), p.today.Top, p.today.Right, p.today.Bottom},
           {tfSingleLine, tfVCenter, tfNoPrefix});
}

// --- Screen reader -----------------------------------------------------------------------------------------

int TCustomMonthCalendar::AccessibleItemCount() const { return sheets_ * cells; }

TAccessibleItem TCustomMonthCalendar::AccessibleItem(int index) const {
  const int sheet = index / cells;
  const TDateTime day = DayAt(sheet, index % cells);
  const bool shows = ShowsDay(sheet, day), chosen = shows && day >= first_ && day <= last_;
  const TRect rect = shows ? Places(sheet).Cell(index % cells) : TRect{};
  return {rlCell, FormatDateTime("dddddd", day), rect, index / 7, index % 7, chosen, chosen};
}

void TCustomMonthCalendar::ChooseAccessibleItem(int index) { Pick(DayAt(index / cells, index % cells), false); }
