/*
 * Matches a text with a picture mask and rewrites the text in place as it goes. The constructor
 * checks the mask once; Picture then runs a TMatcher, which goes from alternatives to sequences to
 * groups and repetitions, and these call for alternatives again. The steps share one place in the
 * mask and one in the text, so a path that is given up has to be followed by setting both back.
 * Picture may fill in characters and match again, and replaces the two results that serve between
 * the steps.
 */
#include "controls/services/picture_mask.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "platform/core/text.h"

namespace {

bool IsLetter(char c) {
  const auto code = static_cast<unsigned char>(c);
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || code > 128;
}

char Capital(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

bool IsComplete(TPictureMatchResult r) { return r == pmrComplete || r == pmrAmbiguous; }
bool IsIncomplete(TPictureMatchResult r) { return r == pmrIncomplete || r == pmrIncompleteNoFill; }

bool CheckMaskSyntax(std::string_view mask) {
  // The brackets that are still open, the innermost last; "[{#]}" fails because "]" meets "{".
  std::string open;
  bool escaped = false, repeat = false;  // the next character is one that stands for itself, or that is repeated
  for (const char c : mask) {
    if (escaped) {
      escaped = repeat = false;
      continue;
    }
    if (repeat && (c == ']' || c == '}' || c == ',')) return false;
    if (c == '[' || c == '{') open += c;
    if (c == ']' || c == '}') {
      if (open.empty() || open.back() != (c == ']' ? '[' : '{')) return false;
      open.pop_back();
    }
    escaped = c == ';';
    // Digits and ";" belong to the "*" before them, so "*3;#" waits for its character until "#"
    // comes.
    repeat = c == '*' || (repeat && (IsDigit(c) || escaped));
  }
  return !mask.empty() && mask.back() != ';' && !repeat && open.empty();
}

// Matches one text with one mask. All alternatives and repetitions that the mask offers are tried in turn, from left to
// right; `mask_at_` and `text_at_` say how far the present one has come. `end` is always the place behind the part of
// the mask that is being matched.
class TMatcher {
 public:
  TMatcher(std::string_view mask, std::string& text) : mask_(mask), text_(text) {}

  TPictureMatchResult Match() {
    mask_at_ = text_at_ = 0;
    const TPictureMatchResult result = MatchAlternatives(mask_.size());
    // The mask may be satisfied before the text ends: "###" takes "123" of "1234", and the "4"
    // makes it an error.
    return result != pmrSyntax && text_at_ < text_.size() ? pmrError : result;
  }

  // Adds the mask's own characters that come next. False: something must be typed first.
  bool Fill() {
    const std::size_t before = text_.size();
    // Starts where Match stopped. In "{Yes,No}" after "y" that is the "e", so "es" is added and
    // the "," ends it.
    for (; mask_at_ < mask_.size() && std::string_view("#?&!@*{}[],~").find(mask_[mask_at_]) == std::string_view::npos;
         ++mask_at_) {
      if (mask_[mask_at_] == ';') ++mask_at_;
      text_ += mask_[mask_at_];
    }
    return text_.size() > before;
  }

  struct TBadMask {};  // raised when a path leads out of the mask

 private:
  using TPlace = std::size_t;

  char At(TPlace place) const {
    if (place > mask_.size()) throw TBadMask();
    return place == mask_.size() ? '\0' : mask_[place];
  }

  void SkipDigits(TPlace& place) const {
    while (IsDigit(At(place))) ++place;
  }

  // Moves behind one element: a character, a group, or a repetition with what it repeats.
  void SkipElement(TPlace& place, TPlace end) const {
    int brackets = 0, braces = 0;
    do {
      if (place == end) return;
      switch (At(place)) {
        case '[': ++brackets; break;
        case ']': --brackets; break;
        case '{': ++braces; break;
        case '}': --braces; break;
        // Passes over the escaped character too, so that "[;]]" counts as one group.
        case ';': ++place; break;
        case '*':
          ++place;
          SkipDigits(place);
          SkipElement(place, end);
          // Goes to the loop's condition: outside brackets the element ends here, inside them the
          // search for the closing one goes on.
          continue;
      }
      ++place;
    } while (brackets > 0 || braces > 0);
  }

  // Moves to the next "," of this group, or to `end`.
  void SkipAlternative(TPlace& place, TPlace end) const {
    while (place != end && At(place) != ',') SkipElement(place, end);
  }

  bool NextAlternative(TPlace end) {
    SkipAlternative(mask_at_, end);
    if (mask_at_ < end) ++mask_at_;
    return mask_at_ < end;
  }

  TPictureMatchResult MatchAlternatives(TPlace end) {
    TPlace start = mask_at_;
    const TPlace text_start = text_at_;
    bool incomplete = false, blank_used = false;
    TPlace incomplete_mask = 0, incomplete_text = 0;
    for (;;) {
      // The first alternative that completes ends the search: "{ab,abc}" takes "ab" of "abc", and
      // Match finds "c" left over. An incomplete one is remembered while the rest are tried, and
      // its places are put back if none does better, so that Fill can go on from there.
      TPictureMatchResult result = MatchSequence(end, blank_used);

      // An earlier alternative that got further through the text counts more, though it is not finished.
      if (IsComplete(result) && incomplete && text_at_ < incomplete_text) {
        result = pmrIncomplete;
        text_at_ = incomplete_text;
      }
      if (result != pmrError && result != pmrIncomplete)
        return result == pmrComplete && incomplete ? pmrAmbiguous : result;
      if (result == pmrIncomplete && !incomplete) {
        incomplete = true;
        incomplete_mask = mask_at_;
        incomplete_text = text_at_;
      }
      mask_at_ = start;
      text_at_ = text_start;
      if (!NextAlternative(end)) {
        if (!incomplete) return result;
        mask_at_ = incomplete_mask;
        text_at_ = incomplete_text;
        return pmrIncomplete;
      }
      start = mask_at_;
    }
  }

  void Store(char c) {
    text_[text_at_++] = c;
    ++mask_at_;
  }

  TPictureMatchResult MatchSequence(TPlace end, bool& blank_used) {
    TPictureMatchResult result = pmrEmpty;
    while (mask_at_ != end && At(mask_at_) != ',') {
      // With nothing matched yet the result is still pmrEmpty, by which MatchRepeat sees that a
      // round had no text left.
      if (text_at_ >= text_.size()) return SkipOptionalTail(result, mask_at_, end);
      const char c = text_[text_at_];
      switch (At(mask_at_)) {
        case '#':
          if (!IsDigit(c)) return pmrError;
          Store(c);
          break;
        case '?':
          if (!IsLetter(c)) return pmrError;
          Store(c);
          break;
        case '&':
          if (!IsLetter(c)) return pmrError;
          Store(UpperCase(c));
          break;
        case '~':
          if (!IsLetter(c)) return pmrError;
          Store(LowerCase(c));
          break;
        case '!': Store(UpperCase(c)); break;
        case '@': Store(c); break;
        case '*':
          result = MatchRepeat(end);
          if (!IsComplete(result)) return result;
          break;
        case '{':
          result = MatchGroup();
          if (!IsComplete(result)) return result;
          break;
        case '[':
          result = MatchGroup();
          if (IsIncomplete(result)) return result;
          // The part is missing. MatchAlternatives has set the text's place back, so the same
          // character is tried with what follows the group.
          if (result == pmrError) result = pmrAmbiguous;
          break;
        default:
          if (!MatchLiteral(c, blank_used)) return pmrError;
      }
      // Where the last element could still go on, nothing may be filled in: "*#-#" with "12" stays
      // "12", as a third digit may come. The next element makes the result pmrIncomplete again.
      result = result == pmrAmbiguous ? pmrIncompleteNoFill : pmrIncomplete;
    }
    return result == pmrIncompleteNoFill ? pmrAmbiguous : pmrComplete;
  }

  bool MatchLiteral(char c, bool& blank_used) {
    if (At(mask_at_) == ';') ++mask_at_;
    const char literal = At(mask_at_);
    const bool last_blank = c == ' ' && text_at_ + 1 == text_.size();
    if (Capital(literal) != Capital(c)) {
      if (blank_used || !last_blank) return false;
    } else if (last_blank) {
      // A blank that the mask itself has is kept: with "# #,#-#" the text "1 " fits the first
      // alternative, and the second may not turn its blank into "-".
      blank_used = true;
    }
    Store(literal);
    return true;
  }

  TPictureMatchResult MatchGroup() {
    TPlace behind = mask_at_;
    SkipElement(behind, mask_.size());
    ++mask_at_;
    const TPictureMatchResult result = MatchAlternatives(behind - 1);
    // An incomplete group keeps its inner place for Fill. Otherwise the place moves behind the
    // group, also on an error, which lets a missing "[..]" be passed over.
    if (!IsIncomplete(result)) mask_at_ = behind;
    return result;
  }

  TPictureMatchResult MatchRepeat(TPlace end) {
    int times = 0;
    // No digits give 0, which means any number of times. The cap keeps a long count from
    // overflowing.
    for (++mask_at_; IsDigit(At(mask_at_)); ++mask_at_) times = std::min(times * 10 + (At(mask_at_) - '0'), 0xFFFF);
    if (mask_at_ > end) return pmrSyntax;
    const TPlace element = mask_at_;
    TPlace behind = element;
    SkipElement(behind, end);

    TPictureMatchResult result = pmrComplete;
    if (times > 0) {
      // `before` starts at a place that the text cannot reach, so the first round runs. A round
      // that uses no text ends the loop, since further ones would do the same.
      for (TPlace before = text_.size() + 1; times > 0 && text_at_ != before; --times) {
        mask_at_ = element;
        before = text_at_;
        result = MatchAlternatives(behind);
        // The text ended before this round: "*3[#]" with "1" is complete, "*3#" with "12" is not.
        if (result == pmrEmpty) return At(mask_at_) == '[' ? pmrComplete : pmrIncomplete;
        if (!IsComplete(result)) return result;
      }
    } else {
      TPlace before;
      do {
        mask_at_ = element;
        before = text_at_;
        result = MatchAlternatives(behind);
      } while (text_at_ != before && IsComplete(result));
      // A character that does not fit is a normal end: in "*#[.#]" the "." ends the digits and
      // goes to the next element.
      if (result == pmrEmpty || result == pmrError) result = pmrAmbiguous;
    }
    mask_at_ = behind;
    return result;
  }

  // The text has ended at `place`. Answers pmrAmbiguous when all that follows in the mask may be missing.
  TPictureMatchResult SkipOptionalTail(TPictureMatchResult result, TPlace place, TPlace end) const {
    if (!IsIncomplete(result)) return result;
    while (place < end) {
      const TPlace before = place;
      switch (At(place)) {
        case '[': SkipElement(place, end); break;
        case '*': {  // any number of times may be none
          TPlace element = place + 1;
          SkipDigits(element);
          // A count asks for its rounds, so "*3#" cannot be passed over, while "*#" and "*3[#]"
          // can.
          if (element == place + 1 || At(element) == '[') SkipElement(place, end);
          break;
        }
        case ',': return pmrAmbiguous;
        case '{': {
          TPlace behind = place;
          SkipElement(behind, end);
          if (HasSkippableAlternative(place, behind - 1)) place = behind;
          break;
        }
      }
      if (place == before) return result;
    }
    return pmrAmbiguous;
  }

  bool HasSkippableAlternative(TPlace open, TPlace close) const {
    for (TPlace start = open + 1, end; start < close; start = end + 1) {
      SkipAlternative(end = start, close);
      // Passes pmrIncomplete, as SkipOptionalTail hands back a result that is not incomplete
      // without looking at the mask. In "{[#],x}" the first alternative may be missing, in
      // "{[#]x,y}" neither may.
      if (SkipOptionalTail(pmrIncomplete, start, end) == pmrAmbiguous) return true;
    }
    return false;
  }

  std::string_view mask_;
  std::string& text_;
  TPlace mask_at_ = 0, text_at_ = 0;
};

}  // namespace

// The check reads mask_, as the parameter has been moved from by then; mask_ must stay declared
// before valid_.
TwwPictureValidator::TwwPictureValidator(std::string mask, bool auto_fill)
    : mask_(std::move(mask)), auto_fill_(auto_fill), valid_(CheckMaskSyntax(mask_)) {}

bool TwwPictureValidator::IsValidInput(std::string& text, bool suppress_fill) const {
  return Picture(text, auto_fill_ && !suppress_fill) != pmrError;
}

bool TwwPictureValidator::IsValid(std::string text) const {
  const TPictureMatchResult result = Picture(text, false);
  return result == pmrComplete || result == pmrEmpty;
}

TPictureMatchResult TwwPictureValidator::Picture(std::string& text, bool auto_fill) const {
  if (!valid_) return pmrSyntax;
  if (text.empty()) return pmrEmpty;
  const std::string typed = text;
  TMatcher matcher(mask_, text);
  try {
    TPictureMatchResult result = matcher.Match();
    // pmrIncompleteNoFill does not get here. After a fill the text is matched anew; if it no
    // longer fits, what was typed comes back.
    if (result == pmrIncomplete && auto_fill && matcher.Fill()) {
      result = matcher.Match();
      if (result == pmrError) {
        text = typed;
        result = pmrIncomplete;
      }
    }
    return result == pmrAmbiguous ? pmrComplete : result == pmrIncompleteNoFill ? pmrIncomplete : result;
  } catch (const TMatcher::TBadMask&) {
    text = typed;
    return pmrSyntax;
  }
}
