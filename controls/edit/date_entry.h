#pragma once

#include "controls/edit/date_format.h"

// What somebody types into a date picker, and how it is read.
//
// The characters go into one part of the text (date_format.h) after the other. A part that has all its digits leads on
// to the next one, and so does a separator; several of them say no more than one. So "6/14/2025", "6 - 14 - 25",
// "06142025" and "June 14, 2025" are all read, over an old date as well as into an empty field.
//
// A date is only what was typed. Between separators each number is one part, so "12/2025" is none. Nor is a 31 in June,
// or a 29th of February without its year, when the typing ends before another month or year has followed.

// Blank: no date, or no time; a value of 0 is midnight otherwise.
struct TDateState {
  TDateTime Value = 0;
  bool Blank = true;
  bool operator==(const TDateState&) const = default;
};

// What a picker edits, and how it shows that.
struct TDateRules {
  std::string Format, MidnightFormat;  // expanded; some formats leave out the time of midnight
  TwwDTEditDataType Edits = wwDTEdtDate;
  TDateTime Start = 0;         // the date that an empty one begins with
  TDateTime Min = 0, Max = 0;  // the first and the last day, always set
  int Epoch = 1950;
  int FirstDayOfWeek = 0;  // 0: Monday

  const std::string& FormatOf(TDateTime value) const {
    return TimeOf(value) || Edits == wwDTEdtTime ? Format : MidnightFormat;
  }
  std::string TextOf(const TDateState& state) const;
  std::vector<TDateSubField> Parts(TDateTime value) const { return GetSubFields(FormatOf(value), value, Edits); }
  TDateTime Clamped(TDateTime value) const;    // the nearest allowed day, at the same time of day
  TDateTime WeekStart(TDateTime value) const;  // its first day
};

// What is typed, as it is.
struct TDateEntry {
  TDateState Before;
  int Part = 1;         // the one that the first character goes into, from 1
  std::string Typed{};  // since then
  bool Ended = false;   // it was left, but is no date
};

// What that says.
struct TDateReading {
  TDateState State;        // with what was typed; the one from before where that is no date
  int Part = 1;            // the current one
  std::string Text{};      // as the field shows it
  int Start = 0, End = 0;  // what is marked there; the caret stands where that is nothing
  bool AsTyped = false;    // the text is no date, whatever may follow, and stays as it was typed
  std::string Misfit{};    // why it is no date as it stands; empty: it is one
  std::string Refusal{};   // why the last character has no place here; empty: it has
};

TDateReading ReadEntry(const TDateEntry& entry, const TDateRules& rules);
