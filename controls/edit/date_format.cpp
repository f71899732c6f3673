#include "controls/edit/date_format.h"

#include <algorithm>

#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

// One piece of a format: letters, "am/pm", a separator, or characters that stand as they are.
struct TItem {
  char Kind;              // 'd', 'm', 'y', 'h', 'n', 's', 'z', 't', 'c', 'a'; 0: a literal
  std::string_view Text;  // as written
  int Count() const { return static_cast<int>(Text.size()); }
};

TItem TakeItem(std::string_view& rest, bool& minutes) {
  auto take = [&](char kind, std::size_t length) {
    const TItem item{kind, rest.substr(0, length)};
    rest.remove_prefix(length);
    return item;
  };
  const char c = LowerCase(rest[0]);
  if (c == '\'' || c == '"') return take(0, std::min(rest.find(rest[0], 1), rest.size() - 1) + 1);
  if (c == 'a') {
    for (const std::string_view half : {"am/pm", "ampm", "a/p"})
      if (SameText(rest.substr(0, half.size()), half)) return take('a', half.size());
  }
  if (std::string_view("dmyhnsztc").find(c) == std::string_view::npos) return take(0, 1);
  std::size_t count = 1;
  while (count < rest.size() && LowerCase(rest[count]) == c) ++count;
  const bool is_minute = c == 'm' && minutes;
  minutes = c == 'h';
  return take(is_minute ? 'n' : c, count);
}

std::string Rewrite(std::string_view format, bool spell_out, bool midnight = false) {
  const TLocale& locale = Locale();
  std::string text;
  bool minutes = false;
  while (!format.empty()) {
    const TItem item = TakeItem(format, minutes);
    if (item.Kind == 'a') {
      text += SameText(item.Text, "ampm") ? "am/pm" : item.Text;
    } else if (spell_out && item.Kind == 'c') {
      text += Rewrite(locale.ShortDateFormat + (midnight ? "" : " " + locale.LongTimeFormat), true);
    } else if (spell_out && item.Kind == 'd' && item.Count() > 4) {
      text += Rewrite(item.Count() == 5 ? locale.ShortDateFormat : locale.LongDateFormat, true);
    } else if (spell_out && item.Kind == 't') {
      text += Rewrite(item.Count() == 1 ? locale.ShortTimeFormat : locale.LongTimeFormat, true);
    } else {
      text += item.Text;
    }
  }
  return text;
}

bool HasAnyOf(std::string_view format, std::string_view kinds) {
  const std::string expanded = ExpandDisplayFormat(format);
  bool minutes = false;
  for (std::string_view rest = expanded; !rest.empty();)
    if (const TItem item = TakeItem(rest, minutes); item.Kind && kinds.find(item.Kind) != kinds.npos) return true;
  return false;
}

}  // namespace

std::string AdaptDisplayFormat(std::string_view format) { return Rewrite(format, false); }
std::string ExpandDisplayFormat(std::string_view format, bool midnight) { return Rewrite(format, true, midnight); }

bool FormatHasAMPM(std::string_view format) { return HasAnyOf(format, "a"); }
bool FormatHasDatePart(std::string_view format) { return format.empty() || HasAnyOf(format, "dmy"); }
bool FormatHasTimePart(std::string_view format) { return format.empty() || HasAnyOf(format, "hnsz"); }

std::vector<TDateSubField> GetSubFields(std::string_view format, TDateTime value, TwwDTEditDataType edits) {
  const bool half_day = FormatHasAMPM(format);
  const TTime time = DecodeTime(value);
  std::vector<TDateSubField> fields;
  int start = 0;
  bool minutes = false;
  while (!format.empty()) {
    const TItem item = TakeItem(format, minutes);
    std::string token = LowerCase(item.Text);
    if (item.Kind == 'n') token.assign(token.size(), 'n');
    int length = item.Count();
    if (item.Kind == 'h') {
      const int hour = half_day ? (time.Hour + 11) % 12 + 1 : time.Hour;
      length = std::max(length, hour > 9 ? 2 : 1);
    } else if (item.Kind) {
      length = static_cast<int>(FormatDateTime(token, value).size());
    } else if (item.Text[0] == '\'' || item.Text[0] == '"') {  // quotes don't show
      length -= length > 1 && item.Text.back() == item.Text.front() ? 2 : 1;
    }
    const bool date = item.Kind == 'd' || item.Kind == 'm' || item.Kind == 'y';
    const bool counts = date ? edits != wwDTEdtTime : item.Kind && item.Kind != 'z' && edits != wwDTEdtDate;
    if (counts) fields.push_back({token, start, length});
    start += length;
  }
  return fields;
}

TDateTime JoinDateTime(TDateTime day, TDateTime time) {
  return FromTimeStamp({ToTimeStamp(day).Day, ToTimeStamp(time).Milliseconds});
}

int ExpandTwoDigitYear(int year, int epoch) { return epoch / 100 * 100 + year + (year < epoch % 100 ? 100 : 0); }
