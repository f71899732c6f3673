// Turns the text of a condition into its bytes.
#include "controls/datasets/filter_expression.h"
#include "controls/services/string_routines.h"
#include "db/values/bytes.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/data/stored_value.h"
#include "platform/widgets/dialogs.h"

// The answer 0 also steers the writer: an operand whose type has no code is written as the name of
// a field.
int filter_format::TypeCode(TFieldType type) {
  switch (type) {
    case ftString: return 1;
    case ftDate: return 2;
    case ftBoolean: return 4;
    case ftSmallint:
    case ftWord: return 5;
    case ftInteger:
    case ftAutoInc: return 6;
    case ftFloat:
    case ftCurrency: return 7;
    case ftBCD: return 8;
    case ftTime: return 10;
    case ftDateTime: return 11;
    default: return 0;
  }
}

namespace {

using namespace filter_format;

// Sizes and offsets are stored in 16 bits, which sets the first limit. The second bounds the
// recursion of the parser.
constexpr int MostBytes = 0xFFFF, MostDepth = 200;

// ValueType tells a constant from a field. Join sets it on the right operand of a plain field;
// where it stays ftUnknown, the operand is written as a field.
struct TNode {
  int Operator = 0;                  // 0: an operand
  std::string Text;                  // of an operand, as written
  TFieldType ValueType = ftUnknown;  // of the field that an operand is compared with
  int Size = 0;
  std::unique_ptr<TNode> Left, Right;
};
using TTree = std::unique_ptr<TNode>;

// A digit or a blank may follow in a name but not begin it. The cast is needed where char is
// signed, as high bytes would be negative there.
bool BeginsName(char c) {
  return std::string_view("!#$*+-/").find(c) != std::string_view::npos || (c >= '@' && c <= 'Z') ||
         (c >= '_' && c <= 'z') || static_cast<unsigned char>(c) >= 0x92;
}

int OperatorOf(std::string_view token) {
  static constexpr std::pair<std::string_view, int> operators[] = {
      {"=", Equal}, {"<>", NotEqual}, {">", Greater}, {"<", Less},     {">=", GreaterOrEqual}, {"<=", LessOrEqual},
      {"AND", And}, {"OR", Or},       {"+", Add},     {"-", Subtract}, {"*", Multiply},        {"/", Divide}};
  for (const auto& [text, code] : operators)
    if (SameText(text, token)) return code;
  return 0;
}

// One function for each rule of the language. It answers null when the text does not fit the rule.
class TParser {
 public:
  TParser(std::string_view text, const TDataSet& table) : rest_(text), table_(table) {}

  // Each round makes the tree so far the left operand: a OR b AND c becomes (a OR b) AND c. The
  // loop stops at anything else, such as the parenthesis that Primary then expects.
  TTree Logical() {
    TTree tree = Relation();
    while (tree && NextIs(And, Or)) tree = Join(std::move(tree), &TParser::Relation);
    return tree;
  }
  int Nodes() const { return nodes_; }

 private:
  // Takes one comparison at most. In a = b = c the second = is left over: ignored at the end of
  // the text, but an error inside parentheses. An operand with no comparison is accepted too.
  TTree Relation() {
    TTree tree = Expression();
    return tree && Peek().find_first_of("<=>") == 0 ? Join(std::move(tree), &TParser::Expression) : std::move(tree);
  }
  TTree Expression() {
    TTree tree = Term();
    while (tree && NextIs(Add, Subtract)) tree = Join(std::move(tree), &TParser::Term);
    return tree;
  }
  // Calls itself for the right operand, so 8 / 4 / 2 means 8 / (4 / 2). Nested parentheses come
  // through here as well, so the one depth count bounds both kinds of recursion.
  TTree Term() {
    const TMeanwhile deeper(depth_, depth_ + 1);
    TTree tree = depth_ > MostDepth ? nullptr : Primary();
    return tree && NextIs(Multiply, Divide) ? Join(std::move(tree), &TParser::Term) : std::move(tree);
  }
  TTree Primary() {
    const std::string_view token = Take();
    if (token.empty() || token.find_first_of("<=>)") == 0) return nullptr;
    TTree tree = token == "(" ? Logical() : NewNode();
    if (!tree || (token == "(" && Take() != ")")) return nullptr;
    // Quotes stay in the text until ConstantBytes takes them off.
    if (token != "(") tree->Text = token;
    // Set after a closing parenthesis too, since Take has just cleared it. TokenLength needs it to
    // tell an operator from the start of a name or number.
    after_operand_ = true;
    return tree;
  }

  // Takes the operator that comes next and its right operand, and joins both to the left one.
  TTree Join(TTree left, TTree (TParser::*rule)()) {
    // The code is 0 for a pair like =<, which is read as one token but names no operator; the
    // whole parse then fails.
    const int code = OperatorOf(Take());
    TTree right = code ? (this->*rule)() : nullptr;
    TTree tree = right ? NewNode() : nullptr;
    if (!tree) return nullptr;
    // A left operand that is no operation must name a field. In Age > 30 with an integer Age, the
    // 30 becomes an integer constant. If the right side is itself an operation, the type set on it
    // is not used.
    if (!left->Operator) {
      const TField* field = table_.FindField(left->Text);
      if (!field) {
        MessageDlg(left->Text + "\rField not found in Table. ", mtWarning, {mrOk});
        return nullptr;
      }
      right->ValueType = field->DataType();
      right->Size = field->Size();
    }
    tree->Operator = code;
    tree->Left = std::move(left);
    tree->Right = std::move(right);
    return tree;
  }
  // Allows 4681 nodes, which take 65534 bytes. A parse that succeeds drops no node, so the count
  // equals the size of the tree, as TWriter needs.
  TTree NewNode() { return ++nodes_ * NodeSize > MostBytes ? nullptr : std::make_unique<TNode>(); }

  bool NextIs(int one, int other) {
    const int code = OperatorOf(Peek());
    return code == one || code == other;
  }
  std::string_view Take() {
    const std::string_view token = Peek();
    rest_.remove_prefix(token.size());
    after_operand_ = false;
    return token;
  }
  std::string_view Peek() {
    rest_ = TrimLeftChars(rest_, " \t");
    return rest_.substr(0, TokenLength());
  }
  // The zero behind the end belongs to no class of characters, which is what stops Skip.
  char At(std::size_t place) const { return place < rest_.size() ? rest_[place] : '\0'; }
  std::size_t Skip(std::size_t place, bool (*belongs)(char)) const {
    while (belongs(At(place))) ++place;
    return place;
  }

  // Answers 0 when no token begins here; Primary then fails, and the operator rules find nothing.
  std::size_t TokenLength() const {
    const auto compares = [](char c) { return c == '<' || c == '=' || c == '>'; };
    const char first = At(0);
    if (first == '(' || first == ')') return 1;
    if (compares(first)) return compares(At(1)) ? 2 : 1;
    // Only behind an operand are these letters operators. Otherwise the field in Order = 5 would
    // be cut after its first two letters.
    for (const std::string_view word : {"AND", "OR"})
      if (after_operand_ && SameText(rest_.substr(0, word.size()), word)) return word.size();
    if (IsDigit(first) || (first == '-' && !after_operand_ && IsDigit(At(1)))) {
      const std::size_t end = Skip(1, IsDigit);
      // The separator belongs to the number only with a digit behind it.
      return At(end) == Locale().DecimalSeparator && IsDigit(At(end + 1)) ? Skip(end + 1, IsDigit) : end;
    }
    // The signs + - * / come through here, being name characters. In (Fee)*(2) the parenthesis
    // ends the token after *, but in (Fee)*2 the token is *2, which is no operator.
    if (BeginsName(first)) {
      const std::size_t end = Skip(1, [](char c) { return BeginsName(c) || IsDigit(c) || c == ' '; });
      // Cuts the blanks before the next token: from Home Town = the name takes 9 characters, not
      // 10.
      return rest_.find_last_not_of(' ', end - 1) + 1;
    }
    const std::size_t quote = first == '"' ? rest_.find('"', 1) : std::string_view::npos;
    return quote == std::string_view::npos ? 0 : quote + 1;
  }

  std::string_view rest_;
  const TDataSet& table_;
  int nodes_ = 0, depth_ = 0;
  bool after_operand_ = false;
};

// The constant as it is stored in such a field. Raises EConvertError for a text that is no such value.
std::string ConstantBytes(const TNode& node) {
  // A token that begins with a quote also ends with one, so two characters can be cut even from an
  // empty text.
  const std::string text = node.Text.starts_with('"') ? node.Text.substr(1, node.Text.size() - 2) : node.Text;
  TVariant value;
  switch (node.ValueType) {
    case ftString: return text + '\0';
    case ftBoolean: return std::string(2, !text.empty() && UpperCase(text[0]) == 'T' ? '\xFF' : '\0');
    case ftDate: value = TVariant::OfDate(StrToDate(text)); break;
    case ftTime: value = TVariant::OfDate(StrToTime(text)); break;
    case ftDateTime:
      // A text without a blank is read as a date alone.
      value = TVariant::OfDate(text.find(' ') == text.npos ? StrToDate(text) : StrToDateTime(text));
      break;
    case ftFloat:
    case ftCurrency:
    // Numbers are converted with their quotes, if any, so a quoted number raises and the condition
    // is refused.
    case ftBCD: value = StrToFloat(node.Text); break;
    default: value = StrToInt(node.Text);
  }
  std::string bytes(static_cast<std::size_t>(StoredSize(node.ValueType, node.Size)), '\0');
  StoreValue(node.ValueType, node.Size, value, bytes.data());
  return bytes;
}

// Writes children before their parent, from the last slot down, so that the root comes first in the end.
class TWriter {
 public:
  // Room for the header and all nodes is made at once, zeroed; literals are appended behind it.
  // The count must be exact, or the root would not land in slot 0.
  explicit TWriter(int nodes) : nodes_(nodes), slot_(nodes), buffer_(HeaderSize + std::size_t{NodeSize} * nodes) {}

  std::optional<TwwFilterBuffer> Buffer(const TNode& root) && {
    const std::size_t literals = buffer_.size();
    Write(root);
    // Offsets beyond 16 bits have been cut by now, but such a buffer is dropped here.
    if (buffer_.size() > MostBytes) return {};
    PutWords(0, {1, buffer_.size(), static_cast<std::size_t>(nodes_), HeaderSize, literals});
    return std::move(buffer_);
  }

 private:
  std::size_t Write(const TNode& node) {
    if (node.Operator) {
      // For Age > 30 the name takes slot 2 at offset 28, the constant slot 1 at offset 14 and the
      // comparison slot 0. Its literals start at byte 52.
      const std::size_t left = Write(*node.Left), right = Write(*node.Right);
      return PutNode(TwoOperands, node.Operator, {left, right});
    }
    const auto type = static_cast<std::size_t>(TypeCode(node.ValueType));
    if (!type) return PutNode(FieldNode, FieldValue, {++fields_, PutLiteral(node.Text + '\0')});
    const std::string bytes = ConstantBytes(node);
    return PutNode(ConstantNode, ConstantValue, {type, bytes.size(), PutLiteral(bytes)});
  }
  std::size_t PutLiteral(const std::string& bytes) {
    buffer_.insert(buffer_.end(), bytes.begin(), bytes.end());
    // Answers the offset before the addition: the name Age gets 0 and takes 4 bytes, so the next
    // literal gets 4.
    return std::exchange(literal_bytes_, literal_bytes_ + bytes.size());
  }
  std::size_t PutNode(int node_class, int code, std::initializer_list<std::size_t> words) {
    const auto offset = static_cast<std::size_t>(--slot_ * NodeSize);
    Store<std::int32_t>(&buffer_[HeaderSize + offset], node_class);
    Store<std::int32_t>(&buffer_[HeaderSize + offset + 4], code);
    PutWords(HeaderSize + offset + 8, words);
    return offset;
  }
  void PutWords(std::size_t at, std::initializer_list<std::size_t> words) {
    for (const std::size_t word : words)
      Store<std::uint16_t>(&buffer_[std::exchange(at, at + 2)], static_cast<std::uint16_t>(word));
  }

  int nodes_, slot_;
  std::size_t fields_ = 0, literal_bytes_ = 0;
  TwwFilterBuffer buffer_;
};

}  // namespace

std::optional<TwwFilterBuffer> ParsewwFilter(std::string_view text, const TDataSet& table) {
  TParser parser(text, table);
  const TTree root = parser.Logical();
  if (!root) return {};
  // Only constants that cannot be converted are turned into no result; other exceptions pass to
  // the caller.
  try {
    return TWriter(parser.Nodes()).Buffer(*root);
  } catch (const EConvertError&) {
    return {};
  }
}
