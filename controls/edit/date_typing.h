#pragma once

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "controls/edit/date_format.h"

// The day of one with the time of the other.
TDateTime JoinDateTime(TDateTime day, TDateTime time);

// How a date is written and what it may be, as far as typing has to know it.
struct TDateRules {
  TwwDTEditDataType Edits = wwDTEdtDate;
  std::string Format = "ddddd";        // as FormatDateTime takes it
  std::string MidnightFormat;          // for a date at midnight; empty: the same
  TDateTime MinDate = 0, MaxDate = 0;  // 0: no limit
  int Epoch = 1950;                    // the first of the hundred years that two digits mean
  int FirstDayOfWeek = 6;              // 0: Monday
  int MinutesInterval = 1;             // that Up and Down go
  bool RoundMinutes = false;           // they stay multiples of it
  int LooksBack = 0;                   // days: in January "12/30" was last year; 0: it has the year that stood there
  TDateTime Near = 0;                  // a day without its year is near that one; 0: near the one that stood there
  bool AutoFill = false;               // an empty text begins with the present time, too
  bool Required = false;               // it must not become empty

  bool IsTimeOnly() const { return Edits == wwDTEdtTime; }
  std::string FormatValue(TDateTime value) const;  // without a date: empty, but for times
  TDateTime StartingValue() const;                 // where an empty text begins

  // The limits, and the first and last day that there is, hold for the day; the time of day is free.
  TDateTime EffectiveMin() const;
  TDateTime EffectiveMax() const;
  TDateTime Clamped(TDateTime value) const;
  bool InLimits(TDateTime value) const { return Clamped(value) == value; }
};

// What a date picker holds. Blank: no date, or no time; a value of 0 is midnight otherwise.
struct TDateState {
  TDateTime Value = 0;
  bool Blank = true;
  bool operator==(const TDateState&) const = default;
};

// What has come of a key, besides the text.
struct TKeyResult {
  bool Changed = false;  // something was typed: the field counts as modified
  bool Marks = false;    // what Marked() tells is to be marked now; else the marked text stays
  bool Beeps = false;    // the key has no use here
  bool Refused = false;  // what was typed can't be, and is gone
  std::string Reason;    // for the user: why it was refused, or why the value is another than the typed one
};

// Typing into a date picker, without its window: a key goes in, text and selection or a refusal come out.
//
//   TDateRules rules{.Format = "m/d/yyyy"};
//   TDateTyping typing([&] { return rules; });  // asked for at every key: they may change meanwhile
//   typing.Set({EncodeDate(2004, 6, 15), false});
//   typing.TypeChar('7', false);  // Text() is "7/15/2004", Marked() the 15
//   typing.TypeChar('/', false);  // as people write it: the day is marked already
//   typing.TypeChar('3', false);  // "7/3/2004", with the caret behind the 3: another digit may follow
//   typing.TypeChar('9', false);  // refused: "There is no such day."
//
// One part of the text (date_format.h) is the current one. Its digits stand in the text as they are typed, and become
// the value when no more can follow, or when a key leads on. What has been typed just before holds; the rest of the
// date may follow, so only what no rest can save is refused.
//
// Left, Home, End or Delete among the digits makes a line of text of what has been typed: "5/6", Left, "1" is "5/1|6".
// It means what the same line means when it is typed straight through. What it does not tell keeps its old value; a
// line that is no date stays as it is, and says so.
class TDateTyping {
 public:
  explicit TDateTyping(std::function<TDateRules()> rules) : rules_(std::move(rules)) {}

  // --- Value ------------------------------------------------------------------------------------------------
  const TDateState& State() const { return now_; }  // without digits that are still being typed
  TDateTime TypedValue() const;                     // with them, where they fit

  // Each ends what is being typed.
  void Set(const TDateState& state);             // from code: nothing is left to undo
  void Put(const TDateState& state);             // as Set, but the steps before stay
  TKeyResult ChangeTo(const TDateState& state);  // by the user: a step that Undo takes back

  bool CanUndo() const { return !undo_.empty(); }
  void Undo();
  void AddStep(const TDateState& before) { undo_.push_back(before); }  // Undo leads there

  // --- Text -------------------------------------------------------------------------------------------------
  std::string Text() const;

  struct TMark {
    int Start = 0, End = 0;  // equal: only the caret shows
  };
  std::optional<TMark> Marked() const;  // the current part, or the caret behind the digits typed there

  std::vector<TDateSubField> SubFields() const;     // those that show: midnight hides the time in some formats
  int CurrentSubField() const { return current_; }  // from 1
  void SelectSubField(int number);                  // the nearest that there is

  // --- Keys -------------------------------------------------------------------------------------------------
  // `all_marked`: the whole text is, as when the field was entered by key. Then a character begins at the first part,
  // and Delete and Backspace empty it.
  TKeyResult TypeChar(char typed, bool all_marked);  // also Backspace, alone (8) and with Ctrl (127)
  TKeyResult PressKey(int key, bool all_marked);     // Delete, Home, End and the arrows

  bool IsTyping() const { return line_ || !typed_.empty(); }  // digits that might go on, or a line
  void PlaceCaret(int position);                              // in a line of text; elsewhere nothing happens
  TKeyResult ApplyTypedText();                                // they become the value; refused digits are gone
  TKeyResult Leave();                                         // the same when the field is to be left
  // Why the last that was typed was refused; empty: it was not, or somebody has mended it since.
  const std::string& WhyRefused() const { return refused_; }
  void StopTyping();  // forgets them

 private:
  struct TParts {
    TDate Date;
    TTime Time;
  };

  TDateRules Rules() const { return rules_(); }
  TKeyResult Result() { return std::exchange(result_, {}); }
  void Beep() { result_.Beeps = true; }
  void Refuse(const std::string& reason);
  void RefuseOrder();
  void Change(const TDateState& state);

  // Parts of the text
  std::string Written() const;  // the value
  std::vector<TDateSubField> AllSubFields() const;
  std::optional<TDateSubField> Current() const;
  void Mark(int number);
  bool StandsBefore(char first, char second) const;  // in the text

  // A line of text
  bool IsLine() const;  // what has been typed in one go can become one
  void MakeLine();
  bool CorrectLine(int key);
  void InsertInLine(char typed);
  bool TakeLine();

  // Digits
  void TypeDigit(char digit);
  int TypedNumber(const TDateSubField& field, const std::string& digits) const;
  bool FitsIn(const TDateSubField& field, int number, TParts& parts, std::string& reason) const;
  std::optional<TDate> NearestAllowed(const TDate& date, bool free_day, bool free_month, bool free_year) const;
  void TakeTyped(const TDateSubField& field, const TParts& parts);
  bool TakeTypedText();
  std::optional<TDateTyping> WithoutYear() const;
  std::optional<TDateTyping> OnlyYear() const;
  std::optional<TDateTyping> ShortDate() const;
  bool LacksYear() const;
  bool TakeParted();  // false: two digits have filled two parts, and were meant as one number
  TDateTime Encode(const TParts& parts) const;
  static TParts Decode(TDateTime value) { return {DecodeDate(value), DecodeTime(value)}; }

  // Other characters. What no date contains is only a key beside Enter behind a whole one. Behind "24.12." neither "+"
  // nor "-" steps: they lie beside Enter and the dot.
  bool IsWhole() const;
  bool IsSeparated() const;  // numbers of more than one part are being typed, and AM or PM is not reached yet
  void Type(char typed, bool all_marked);
  bool SplitsNumber(char typed) const;
  void TypeOn(char typed, bool all_marked);  // so that Backspace can take it back
  bool EndsWithWholeYear() const;
  bool IsSlipBehindWhole(char typed) const;
  void TypeAsNewDate();
  void BeginAnew();
  void StartEmpty(bool by_digit);
  void TypeLetter(char letter);
  bool TypeName(const TDateSubField& field, char letter);
  bool IsSignOfHalf(char typed) const;
  void TypeSeparator(char typed);
  void PassOn();

  // Other keys
  void GoLeft();
  void GoRight(bool by_blank = false);
  void StepPart(int step);
  void GoToFirstOrLast(int step);  // value of the part, from which the others are `step` away
  void Erase(bool all_marked);
  void TakeCharBack();
  TDateTime WeekStart(TDateTime day) const;

  std::function<TDateRules()> rules_;
  TDateState now_;
  std::vector<TDateState> undo_;
  TKeyResult result_;       // what has come of the key under way, so far
  std::string typed_;       // digits of the current part
  std::string letters_;     // letters of the name that is being typed: "Ju"
  int current_ = 1;         // the current part
  int begun_in_ = 1;        // the part that took the first digit typed in one go
  int separators_ = 0;      // how many may still be typed though the next part is marked already
  bool day_typed_ = false;  // the day came just now: the year must have it, and a month that lacks it says so
  bool all_typed_ = false;  // the last part is complete: one more digit has no place
  bool time_open_ = false;  // also midnight shows
  bool replaces_ = false;   // the whole text was marked as the next character was typed
  int emptied_in_ = 0;      // Delete was pressed in this part: a number alone takes its place, and the others come back
  bool corrected_ = false;  // by a key since the value came here: "4/2026" is no longer taken for "4/20/26"
  std::string refused_;
  struct TLine {
    std::string Text;
    int Caret;
  };
  std::optional<TLine> line_;  // typed and corrected; the value is still the one from before
  // Each character that was typed in one go, and how it was before: Backspace leads back there.
  std::vector<std::pair<TDateTyping, char>> earlier_;

  // The next digit goes to the next part when the first one has filled its own: "799" is 7:09:09. But who writes
  // "7:99", "6/45", "26/7" or "20:15" has meant one number by both.
  struct TNumber {
    TDateSubField Field;
    int Number;
    bool Separated;  // a separator was typed before it, or behind it
  };
  std::optional<TNumber> filled_;  // the last character was a digit that has filled its part alone
  std::optional<TNumber> parted_;  // that digit and the one behind it, the last character
  bool separated_ = false;         // the last character was a separator
};
