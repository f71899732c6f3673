/*
 * Reads an amount as people type or paste it and gives back a bare number with the locale's
 * decimal separator, or nothing where the text is no amount or can mean two. TSurroundings first
 * takes off blanks, money sign and minus; PlainAmount then reads the rest twice, once with each
 * decimal sign, and weighs the results. The functions after it tell how many decimals a display
 * format shows and which characters, clipboard texts and fields come into question.
 */
#include "controls/services/amount.h"

#include <algorithm>
#include <cctype>

#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/data/field.h"
#include "platform/ui/clipboard.h"

namespace {

bool IsBlank(char c) { return c == ' ' || c == '\xA0'; }
char AsTyped(char c) { return c == '\xA0' ? ' ' : c == '\x92' ? '\'' : c; }  // for the signs of print
char OtherDecimalSign() { return Locale().DecimalSeparator == '.' ? ',' : '.'; }
bool AreDigits(std::string_view text) { return std::all_of(text.begin(), text.end(), IsDigit); }

// Digits alone, or in groups with one sign between them: of three, or in India of two but for the last ("1,25,000").
std::optional<std::string> WholePart(std::string_view text) {
  // Empty text passes too, which lets ".50" be read. Below this line some character is no digit,
  // so text[first] is in range.
  if (AreDigits(text)) return std::string(text);
  const auto first = static_cast<std::size_t>(std::find_if_not(text.begin(), text.end(), IsDigit) - text.begin());
  const char sign = AsTyped(text[first]);
  if (first < 1 || first > 3 || text[0] == '0') return {};
  if (std::string_view(" '.,").find(sign) == std::string_view::npos) return {};  // "13(074"
  // "1,25,000" has its next sign two digits on, so it is read by twos while more than 4 characters
  // remain, sign included, and then by three: 125000.
  const bool in_twos = (sign == '.' || sign == ',') && first < 3 && text.substr(first + 1).find(sign) == 2;
  std::string whole(text.substr(0, first));
  for (std::size_t at = first, size = 0; at < text.size(); at += size + 1) {
    size = in_twos && text.size() - at > 4 ? 2 : 3;
    const std::string_view group = text.substr(at + 1, size);
    if (AsTyped(text[at]) != sign || group.size() < size || !AreDigits(group)) return {};
    whole += group;
  }
  return whole;
}

std::optional<std::string> ReadWith(char decimal_sign, std::string_view text, int decimals) {
  const std::size_t sign = text.find(decimal_sign);
  std::optional<std::string> number = WholePart(text.substr(0, sign));
  if (!number || sign == text.npos) return number;
  const std::string_view fraction = text.substr(sign + 1);
  // With 2 decimals allowed, the "234" of "1.234" is refused as a fraction, which leaves the text
  // to the reading as thousands.
  if (fraction.empty() || fraction.size() > static_cast<std::size_t>(decimals) || !AreDigits(fraction)) return {};
  return *number + Locale().DecimalSeparator + std::string(fraction);
}

bool HasNoCents(std::string_view text) {  // "20,-" or "20,--"
  if (text.ends_with("--")) text.remove_suffix(1);
  return text.ends_with(",-") || text.ends_with(".-") || text.ends_with(":-");  // the last one in Sweden
}

// What stands around the digits: blanks, the money sign, a minus or what stands for it.
class TSurroundings {
 public:
  explicit TSurroundings(std::string_view text) : rest_(text) {
    bool money = false, sign = false;
    std::string currency = Locale().CurrencyString;
    if (currency.ends_with('.')) currency.pop_back();  // "50 kr" where it is "kr."
    const bool letters =
        !currency.empty() && std::isalpha(static_cast<unsigned char>(currency.front()));  // "kr.50" is no half
    // Each pass trims blanks and takes off one thing, the currency and the sign once each, in
    // either order: where the currency is "$", "($ 5)" loses its brackets, then "$", then the
    // blank.
    do {
      while (!rest_.empty() && IsBlank(rest_.front())) rest_.remove_prefix(1);
      while (!rest_.empty() && IsBlank(rest_.back())) rest_.remove_suffix(1);
    } while ((!money && (money = !currency.empty() && ((letters && Take(currency + '.')) || Take(currency)))) ||
             (!sign && (sign = TakeSign())));
  }
  std::string_view Inside() const { return rest_; }
  bool Negative() const { return negative_; }

 private:
  bool Take(std::string_view part) {
    if (rest_.size() < part.size()) return false;
    if (SameText(rest_.substr(0, part.size()), part)) return rest_.remove_prefix(part.size()), true;
    if (SameText(rest_.substr(rest_.size() - part.size()), part)) return rest_.remove_suffix(part.size()), true;
    return false;
  }
  bool TakeSign() {
    if (rest_.size() < 2) return false;
    const bool brackets = rest_.front() == '(' && rest_.back() == ')';
    if (brackets) rest_.remove_suffix(1);
    // The ending of "20,-" uses up the one sign that may be taken, and negative_ stays false.
    if (!brackets && HasNoCents(rest_)) return rest_.remove_suffix(rest_.ends_with("--") ? 3 : 2), true;
    negative_ = brackets || rest_.front() == '-' || rest_.back() == '-';
    if (!brackets && rest_.back() == '-') return rest_.remove_suffix(1), true;
    if (!negative_ && rest_.front() != '+') return false;
    // In front stands a plus, a minus or the opening bracket whose partner is already gone.
    return rest_.remove_prefix(1), true;
  }
  std::string_view rest_;
  bool negative_ = false;
};

}  // namespace

std::optional<std::string> PlainAmount(std::string_view text, int decimals) {
  const TSurroundings around(text);
  const std::string_view inside = around.Inside();
  if (std::none_of(inside.begin(), inside.end(), IsDigit)) return {};
  const char own_sign = Locale().DecimalSeparator;
  // One sign of one's own parts no thousands, however many digits follow: a blank before them changes nothing.
  const bool plain = inside.find_first_not_of(std::string("0123456789") + own_sign) == inside.npos &&
                     std::count(inside.begin(), inside.end(), own_sign) == 1;
  std::optional<std::string> own = ReadWith(own_sign, inside, plain ? 15 : decimals);
  const std::optional<std::string> other = ReadWith(OtherDecimalSign(), inside, decimals);
  if (!own) own = other;
  // Where the point is one's own sign, "1,234" reads as 1234 and, with 3 decimals allowed, also as
  // 1.234, so it is refused. With 2 decimals the second reading fails and 1234 stands. "1.234"
  // holds one's own sign and stays 1.234.
  if (!own || (other && *own != *other && inside.find(own_sign) == inside.npos)) return {};
  return (around.Negative() ? "-" : "") + *own;
}

int AmountDecimals(std::string_view display_format, bool money) {
  if (display_format.empty()) return money ? 2 : 15;
  const std::string_view positive = display_format.substr(0, display_format.find(';'));
  // Without a point this is the last character, which gives 0 decimals. In "#,##0.00" the point is
  // at 5 and the zeros end at 8: 8 - 5 - 1 = 2.
  const std::size_t point = std::min(positive.find('.'), positive.size() - 1);
  return static_cast<int>(std::min(positive.find_first_not_of("0#", point + 1), positive.size()) - point) - 1;
}

bool IsAmountSign(char character) {
  const TLocale& locale = Locale();
  // Comes before the currency test, as the currency may contain the decimal sign, such as "kr.".
  if (character == locale.DecimalSeparator || IsDigit(character)) return false;
  const bool bracket = character == '(' || character == ')';  // around what is less than nothing
  return bracket || character == ':' || IsBlank(character) || character == OtherDecimalSign() ||
         AsTyped(character) == '\'' || LowerCase(locale.CurrencyString).find(LowerCase(character)) != std::string::npos;
}

// IsAmountSign does not count a minus, so "20.-" needs HasNoCents where the point is the decimal
// sign.
bool HasAmountSigns(std::string_view text) { return HasNoCents(text) || std::ranges::any_of(text, IsAmountSign); }

bool HoldsSeveralCells() {
  const std::u16string text = ClipboardWideText();
  // Only the first line with text counts: "12\t13" has two cells, "12\t" just one.
  const std::size_t start = text.find_first_not_of(u" \t\r\n"), tab = text.find(u'\t', start);
  const std::size_t end = std::min(text.find_first_of(u"\r\n", start), text.size());
  return tab < end && text.find_first_not_of(u" \t", tab) < end;
}

bool TakesAmounts(const TField& field) {
  return dynamic_cast<const TNumericField*>(&field) && field.EditMask().empty() &&
         field.IsValidChar(Locale().DecimalSeparator);
}
