/*
 * Turns an expression tree into the bytes that a database server exchanges, and such bytes back
 * into a tree. Writer and reader both go depth first with a stack of open nodes instead of
 * recursion: a node's record, then all of Left, all of Right, then the Args. The writer puts zeros
 * where a record tells the positions of its children and fills them in as each child begins; the
 * reader takes those numbers only as present or absent and trusts the order. For old servers a
 * copy of the tree is first reshaped so that arguments hang from Left, Right and Third.
 */
#include "db/expression/expression_transfer.h"

#include <algorithm>
#include <utility>

#include "db/expression/expression_functions.h"
#include "db/values/bytes.h"
#include "db/values/engine_error.h"

namespace {

// --- Writing -----------------------------------------------------------------------------------------------

class TTreeWriter {
 public:
  explicit TTreeWriter(bool old) : old_(old) {}

  std::string Write(const TExpToken& root);

 private:
  // A node whose children are being written.
  struct TOpenNode {
    std::vector<const TExpToken*> Children;  // Left, Right, then Third or the Args; null for one that is not there
    // An index and not a pointer, because the bytes move in memory as the string grows.
    std::size_t Offsets;                     // where its record tells where they begin
    std::size_t Next = 0;
  };

  TOpenNode WriteRecord(const TExpToken& node);
  void WriteItem(const void* bytes, std::size_t size) {
    WriteNumber(size);
    bytes_.append(static_cast<const char*>(bytes), size);
  }
  void WriteItem(const std::string& text) { WriteItem(text.data(), text.size()); }
  template <class T>
  void WriteItem(T value) {
    // The width of the argument's type becomes the item's length, and the reader insists on that
    // length. This is why callers spell out std::int32_t.
    WriteItem(&value, sizeof value);
  }
  void WriteNumber(std::size_t value) {
    char number[4];
    Store<std::uint32_t>(number, static_cast<std::uint32_t>(value));
    bytes_.append(number, sizeof number);
  }

  const bool old_;
  std::string bytes_;
};

TTreeWriter::TOpenNode TTreeWriter::WriteRecord(const TExpToken& node) {
  // The value item must be exactly DataSize long, or the reader refuses the record. A node that is
  // no constant therefore sends that many zeros: 21 for a column of size 21.
  const auto size = static_cast<std::size_t>(node.DataSize);
  WriteItem(node.Text);
  WriteItem(node.Kind);
  WriteItem(node.Operator);
  WriteItem(node.OptimizeLevel);
  WriteItem(node.ColumnName);
  WriteItem(node.FieldNo);
  WriteItem(std::int32_t{node.DataSize});
  WriteItem(node.Kind == etConstant ? std::string(reinterpret_cast<const char*>(node.Data()), size)
                                    : std::string(size, '\0'));
  WriteItem(node.IsNull);
  WriteItem(std::int32_t{node.CompareLength});
  WriteItem(node.CaseInsensitive);
  WriteItem(node.DataType);
  WriteItem(node.SubType);
  WriteItem(node.Scale);

  // Left and Right take places 0 and 1 even when they are null, so the first argument or Third has
  // index 2. The position is noted before the numbers are appended.
  TOpenNode open{{node.Left.get(), node.Right.get()}, bytes_.size()};
  if (old_)
    open.Children.push_back(node.Third.get());
  else
    for (const TExpTokenPtr& argument : node.Args)
      if (argument) open.Children.push_back(argument.get());
  // Placeholders. Each takes 8 bytes, 4 for the length and 4 for the number, which Write relies on
  // when it fills them in.
  WriteItem(std::int32_t{0});
  WriteItem(std::int32_t{0});
  // Less 2 for the places of Left and Right. Null arguments were left out above, so the count
  // covers just those that follow.
  WriteItem(static_cast<std::int32_t>(old_ ? 0 : open.Children.size() - 2));
  if (!old_) WriteItem(std::int32_t{0});
  return open;
}

std::string TTreeWriter::Write(const TExpToken& root) {
  std::vector<TOpenNode> open{WriteRecord(root)};
  while (!open.empty()) {
    // The push_back at the end of the loop can move the stack, so this reference must not be used
    // after it.
    TOpenNode& node = open.back();
    if (node.Next == node.Children.size()) {
      open.pop_back();
      continue;
    }
    const std::size_t index = node.Next++;
    const TExpToken* child = node.Children[index];
    if (!child) continue;
    // The first argument's number is the fourth, at 3 * 8 + 4 = 28 bytes behind Offsets; Third of
    // the old form is the third, at 20. Later arguments have no number and are found by following
    // the first.
    const std::size_t place = index == 2 && !old_ ? 3 : index;  // behind the number of Args
    if (index <= 2)
      Store<std::uint32_t>(&bytes_[node.Offsets + place * 8 + 4], static_cast<std::uint32_t>(bytes_.size()));
    open.push_back(WriteRecord(*child));
  }
  // The bytes are moved out, so one writer serves one tree.
  return std::move(bytes_);
}

// --- Reading -----------------------------------------------------------------------------------------------

[[noreturn]] void FailDamaged() { RaiseEngineError(ENGINE_UNCOMPRESS); }

bool IsCompletePredicate(const TExpToken& node) {
  // BETWEEN needs the tested value and both bounds, IN the tested value at least.
  switch (node.Operator) {
    case opLike:
    case opNotLike: return node.Args.size() >= 2;
    case opBetween:
    case opNotBetween: return node.Args.size() >= 3;
    case opIn:
    case opNotIn: return !node.Args.empty();
    default: return false;  // a query does not travel
  }
}

// Whether the node has what evaluation takes for granted.
bool IsComplete(const TExpToken& node) {
  // Kind was cast from a raw byte and may hold any number; the default refuses those and
  // sub-selects.
  switch (node.Kind) {
    case etUnary: return node.Left != nullptr;
    case etBinary:
    case etPartial: return node.Left && node.Right;
    case etColumn:
    case etConstant: return true;
    case etFunction: {
      // An operator that is not in the table of functions, or one with too few arguments, is
      // refused.
      const TExpFunction* function = FindFunction(node.Operator);
      return function && node.Args.size() >= function->LeastArguments;
    }
    case etPredicate: return IsCompletePredicate(node);
    default: return false;
  }
}

class TTreeReader {
 public:
  explicit TTreeReader(std::string_view bytes) : rest_(bytes) {}

  TExpTokenPtr Read();

 private:
  // A node whose children are still to be read.
  struct TOpenNode {
    // The pointer stays good while the tree is built, since moving the owning pointer does not
    // move the node.
    TExpToken* Node;
    bool Left, Right;
    std::size_t Args;
    int Depth;
  };

  TExpTokenPtr ReadRecord(int depth);
  std::string_view ReadItem();
  template <class T>
  T ReadNumber() {
    const std::string_view item = ReadItem();
    // The length must match exactly before Load reads the bytes.
    if (item.size() != sizeof(T)) FailDamaged();
    return Load<T>(item.data());
  }

  std::string_view rest_;
  std::vector<TOpenNode> open_;
};

std::string_view TTreeReader::ReadItem() {
  // Both tests come before the bytes are touched, so a cut-off length or item raises an error
  // instead of reading past the end.
  if (rest_.size() < 4) FailDamaged();
  const std::size_t size = Load<std::uint32_t>(rest_.data());
  rest_.remove_prefix(4);
  if (size > rest_.size()) FailDamaged();
  const std::string_view item = rest_.substr(0, size);
  rest_.remove_prefix(size);
  return item;
}

TExpTokenPtr TTreeReader::ReadRecord(int depth) {
  if (depth > MaxExpressionHeight) FailDamaged();
  auto node = std::make_unique<TExpToken>();
  // The order of these reads is the format itself; each takes the next item and must match
  // WriteRecord.
  node->Text = ReadItem();
  node->Kind = static_cast<TExpTokenKind>(ReadNumber<std::uint8_t>());
  node->Operator = static_cast<TExpOperator>(ReadNumber<std::uint8_t>());
  node->OptimizeLevel = ReadNumber<std::uint8_t>();
  node->ColumnName = ReadItem();
  node->FieldNo = ReadNumber<std::uint16_t>();
  const auto size = ReadNumber<std::int32_t>();
  const std::string_view value = ReadItem();
  const bool null = ReadNumber<std::uint8_t>() != 0;
  node->CompareLength = ReadNumber<std::int32_t>();
  node->CaseInsensitive = ReadNumber<std::uint8_t>() != 0;
  const auto type = static_cast<EngineFieldType>(ReadNumber<std::uint8_t>());
  const auto subtype = static_cast<EngineFieldSubType>(ReadNumber<std::uint8_t>());
  const auto scale = ReadNumber<std::uint8_t>();
  if (size < 0 || node->CompareLength < 0 || static_cast<std::size_t>(size) != value.size()) FailDamaged();

  const int fixed = type == eftBlob ? 0 : FixedDataSize(type);
  if (node->Kind == etConstant && !null && type != eftNone) {
    // A blob has no least size here; another constant must bring at least the fixed size of its
    // type before it is loaded.
    if (size < fixed) FailDamaged();
    TExpValue loaded = LoadExpValue(type, subtype, scale, value.data(), size);
    // One closing zero goes and the others stay: the four bytes "ab\0\0" give a text of three
    // characters.
    if (type == eftString && value.ends_with('\0')) loaded.Text = value.substr(0, value.size() - 1);  // zeros and all
    node->SetValue(loaded);
  } else {
    // Carries just the type; the null flag that was sent is then put in place of the one from this
    // value.
    node->SetValue(NullExpValue(type, subtype, scale));
    node->IsNull = null;
  }
  node->DataSize = node->Kind == etConstant ? node->DataSize : size;

  // Braces evaluate from left to right, which keeps the reads in the order of the record.
  TOpenNode open{node.get(), ReadNumber<std::int32_t>() != 0, ReadNumber<std::int32_t>() != 0,
                 ReadNumber<std::uint32_t>(), depth};
  if (ReadNumber<std::int32_t>() == 0) open.Args = 0;
  // An argument takes more than one byte, so a count above the bytes that remain cannot be true.
  if (open.Args > rest_.size()) FailDamaged();
  open_.push_back(open);
  return node;
}

TExpTokenPtr TTreeReader::Read() {
  TExpTokenPtr root = ReadRecord(1);
  while (!open_.empty()) {
    TOpenNode& open = open_.back();
    TExpToken& node = *open.Node;
    const int below = open.Depth + 1;
    // ReadRecord pushes onto the stack and may move it, so flag and count are updated before the
    // call, and open is not used after it.
    if (std::exchange(open.Left, false)) {
      // In a AND b AND c the chain leans left. Its Left stays at the same depth, so that a long
      // list of conditions does not reach MaxExpressionHeight.
      const bool chain = node.Kind == etBinary && IsConnective(node.Operator);
      node.Left = ReadRecord(chain ? open.Depth : below);
    } else if (std::exchange(open.Right, false)) {
      node.Right = ReadRecord(below);
    } else if (open.Args > 0) {
      --open.Args;
      node.Args.push_back(ReadRecord(below));
    } else {
      // Possible only now that all children are there; they were themselves completed first.
      if (!IsComplete(node)) FailDamaged();
      node.LinkChildren();
      open_.pop_back();
    }
  }
  return root;
}

// --- Old servers -------------------------------------------------------------------------------------------

void ReshapeFunction(TExpToken& node) {
  std::vector<TExpTokenPtr> args = std::exchange(node.Args, {});
  // Gives null for an argument that is not there, so optional ones end as null pointers.
  const auto take = [&](std::size_t index) { return index < args.size() ? std::move(args[index]) : nullptr; };
  // Needs an argument that exists, and must reshape it before it is moved out.
  const auto reshape = [&](std::size_t index) {
    ReshapeForOldServers(*args[index]);
    return take(index);
  };
  // The second hangs from the node, the third from the second.
  const auto hang = [&](std::size_t second, std::size_t third) {
    node.Right = take(second);
    // SUBSTRING(Name FROM 2 FOR 3) gets Name as Left, 2 as Right, and 3 as Right of the 2.
    if (node.Right) node.Right->Right = take(third);
  };
  switch (node.Operator) {
    case opSubstring:
    case opCast:
    case opBetween:
    case opNotBetween:
      node.Left = reshape(0);
      hang(1, 2);
      break;
    case opReplace:
      // The arguments stand as search text, replacement, text to work on; the last becomes Left.
      node.Left = reshape(2);
      hang(0, 1);
      break;
    case opPos:
    case opOccurs:
    case opTrimLeading:
    case opTrimTrailing:
    case opTrimBoth:
      // The text that is searched or trimmed is the second argument, but goes to the Left.
      node.Left = reshape(1);
      node.Right = take(0);
      break;
    case opIf:
      node.Left = reshape(0);
      node.Right = reshape(1);
      node.Third = reshape(2);
      break;
    case opIn:
    case opNotIn: {
      node.Left = reshape(0);
      // City IN (a, b, c) becomes a list along Right: a hangs from the node, b from a, c from b.
      TExpToken* last = &node;
      for (std::size_t i = 1; i < args.size(); ++i) {
        last->Right = take(i);
        last = last->Right.get();
      }
      break;
    }
    case opCoalesce:
    case opIfNull:
    case opTextSearch:
    case opTextOccurs:
    case opLastAutoInc:
    // Args was emptied at the top, so it has to be put back.
    case opIdentCurrent: node.Args = std::move(args); break;
    default: node.Left = reshape(0); node.Right = take(1);
  }
}

}  // namespace

// Null becomes no bytes, which ReadExpressionTree turns into null again.
std::string WriteExpressionTree(const TExpToken* tree) { return tree ? TTreeWriter(false).Write(*tree) : ""; }

TExpTokenPtr ReadExpressionTree(std::string_view bytes) { return bytes.empty() ? nullptr : TTreeReader(bytes).Read(); }

std::string WriteOldExpressionTree(const TExpToken* tree) {
  if (!tree) return "";
  // Reshaping moves arguments about, so it works on a copy and the caller's tree keeps its form.
  const TExpTokenPtr copy = CopyExpression(tree);
  ReshapeForOldServers(*copy);
  return TTreeWriter(true).Write(*copy);
}

void ReshapeForOldServers(TExpToken& tree) {
  TExpToken* node = &tree;
  // Goes down the Left side in a loop and recurses only for Right, so a long chain of conditions
  // needs no deep stack.
  for (; node && (node->Kind == etUnary || node->Kind == etBinary); node = node->Left.get())
    if (node->Right) ReshapeForOldServers(*node->Right);
  if (node && (node->Kind == etFunction || node->Kind == etPredicate)) ReshapeFunction(*node);
}
