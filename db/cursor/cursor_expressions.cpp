/*
 * Turns filter text into a prepared expression tree and serves such trees while they run on a
 * record. PrepareFilter parses the text, checks it, puts its root comparison in order and prepares
 * it. The evaluator then comes back through the context for the value of a column. The word
 * functions share the text index parameters and remember the last search text with its words, so a
 * search over many records splits its words once.
 */
#include "db/cursor/data_cursor.h"
#include "db/expression/expression_preparation.h"
#include "db/expression/expression_types.h"
#include "platform/core/text.h"

namespace {

constexpr const char* FilterContext = "filter expression";

// A comparison at the root, perhaps under NOTs, gets its column on the left, where an index can serve it.
void NormalizeFilter(TExpToken& tree) {
  // A unary node keeps its operand in Left. 1 < Age is swapped, while Age = Number stays, because
  // a column is already on the left.
  TExpToken* node = &tree;
  while (node->Kind == etUnary) node = node->Left.get();
  if (node->Kind == etBinary && IsComparison(node->Operator) && !ContainsColumn(node->Left.get()) &&
      ContainsColumn(node->Right.get()))
    SwapOperands(*node);
}

// Column IS NULL needs only the null byte, and not the contents of a BLOB.
bool IsTestedForNull(const TExpToken& column) {
  // The right side must be the constant, so the column can only be the left operand. A column that
  // is the whole expression has no parent and is no test.
  const TExpToken* test = column.Parent;
  return test && test->Kind == etBinary && (test->Operator == opEqual || test->Operator == opNotEqual) &&
         test->Right->Kind == etConstant && test->Right->IsNull;
}

}  // namespace

// --- Expressions over the table ------------------------------------------------------------------------------------

TExpressionContext TDataCursor::ExpressionContext() {
  // The lambda holds a bare pointer to this cursor, so the context must not outlive it.
  return {.ColumnValue = [this](const TExpToken& column, const void* record,
                                std::pmr::memory_resource& memory) { return GetColumnValue(column, record, memory); },
          .Table = this,
          .LanguageID = language_id_,
          .SortID = sort_id_};
}

bool TDataCursor::ResolveColumn(TExpToken& column) {
  // The table's own names win. If a query shows column A as B and the table also has a B, then B
  // means the table's.
  const TFieldDesc* field = FindTableFieldDesc(column.ColumnName);
  for (const TFieldDesc& shown : fields_)  // a query may have given the column another name
    if (!field && !shown.Computed && SameText(shown.Name, column.ColumnName)) field = GetOriginFieldDesc(shown.Name);
  if (!field) return false;
  // GetColumnValue hands this number to GetTableFieldDesc, which counts places in the table's
  // list, hence Position.
  column.FieldNo = static_cast<std::uint16_t>(field->Position);
  column.DataType = field->Type;
  column.SubType = field->SubType;
  column.DataSize = field->DataSize;
  column.Scale = field->Decimals;
  column.TableName.clear();
  return true;
}

TExpValue TDataCursor::GetColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory) {
  const TFieldDesc& field = GetTableFieldDesc(column.FieldNo);
  const auto* const image = static_cast<const std::uint8_t*>(record);
  const std::uint8_t* at = image + field.Offset;
  // The null byte comes before the value, and the test also steps past it. An auto-increment field
  // has none, so there `at` must not move.
  if (!field.IsAutoInc() && *at++ == 0) return NullExpValue(field.Type, field.SubType, field.Decimals);
  if (field.IsBlob()) {
    TExpValue value{.Type = field.Type, .SubType = field.SubType};
    if (!IsTestedForNull(column)) value.Text = ReadBlobContents(field, image, memory);
    return value;
  }
  return LoadExpValue(field.Type, field.SubType, field.Decimals, at, field.DataSize);
}

TExpTokenPtr TDataCursor::PrepareFilter(std::string_view text, const TRecordFilterOptions& options) {
  parser_.ErrorCode = ENGINE_INVALIDFILTER;
  parser_.TableName = table_name_;
  parser_.Context = FilterContext;
  parser_.SetText(text);
  parser_.NextToken();
  // Parsing stops where the expression ends: "Age = 1) OR (Number = 9" is read as Age = 1.
  const TExpTokenPtr tree = parser_.ParseExpression(pfExtendedPredicates);
  parser_.ClearText();

  TExpressionCheck check;
  check.ErrorCode = ENGINE_INVALIDFILTER;
  check.TableName = table_name_;
  check.Context = FilterContext;
  check.ResolveColumn = [this](TExpToken& column) { return ResolveColumn(column); };
  // Has to come before preparation, because it fills in the field numbers and types through
  // ResolveColumn.
  CheckCondition(*tree, std::move(check));
  NormalizeFilter(*tree);
  return PrepareExpression(*tree, ExpressionContext(),
                           {.NoPartialCompare = options.NoPartialCompare, .CaseInsensitive = options.CaseInsensitive});
}

void TDataCursor::CheckFilterLimit() const {
  if (GetFilterCount() >= MaxFilters) Raise(ENGINE_INTERNALLIMIT);
}

TFilter& TDataCursor::AddFilter(std::string_view text, const TRecordFilterOptions& options) {
  // Checked before parsing, so a full list gives the limit error even for text that cannot be
  // parsed. An empty text becomes a null tree for the other overload to refuse.
  CheckFilterLimit();
  return AddFilter(text.empty() ? nullptr : PrepareFilter(text, options), options);
}

// --- Words -----------------------------------------------------------------------------------------------------------

const TTextIndexParams& TDataCursor::GetTextIndexParams() {
  // The functions below read text_params_ directly. They may, because each has gone through
  // ExtractWords, and so through here, first.
  LoadTextIndexParams();
  return text_params_;
}

TLanguageStringList TDataCursor::ExtractWords(std::string_view text, bool allow_wildcard) {
  return ExtractTextWords(text, GetTextIndexParams(), allow_wildcard);
}

TLanguageStringList TDataCursor::IndexedWords(std::string_view text) {
  const TLanguageStringList words = ExtractWords(text, false);
  TLanguageStringList indexed(words.LanguageID(), words.SortID());
  int place = 0;
  for (int i = 0; i < words.Count(); ++i)
    if (!text_params_.StopWords.Find(words[i], place)) indexed.Append(words[i], words.Number(i));
  return indexed;
}

const TLanguageStringList& TDataCursor::SearchedWords(std::string_view words) {
  if (words != searched_text_) {
    // The text is replaced last, so if the splitting fails, the old text still stands beside its
    // own words.
    std::string text(words);
    searched_words_ = ExtractWords(words, true);
    searched_text_ = std::move(text);
  }
  return searched_words_;
}

// The full-text index has no stop words, and this answers alike: a search for nothing but stop words finds nothing, and
// "the*" does not find "the".
bool TDataCursor::TextSearch(std::string_view words, std::string_view text) {
  const TLanguageStringList& wanted = SearchedWords(words);
  if (wanted.Count() == 0) return true;
  const TLanguageStringList found = IndexedWords(text);
  int looked_for = 0, place = 0;
  for (int i = 0; i < wanted.Count(); ++i) {
    const std::string& word = wanted[i];
    const bool prefix = word.ends_with('*');
    if (!prefix && text_params_.StopWords.Find(word, place)) continue;
    ++looked_for;
    // FindPrefix starts looking at place, which an earlier lookup may have moved.
    place = 0;
    if (!(prefix ? found.FindPrefix(std::string_view(word).substr(0, word.size() - 1), place)
                 : found.Find(word, place)))
      return false;
  }
  return looked_for > 0;
}

int TDataCursor::TextOccurs(std::string_view words, std::string_view text) {
  const TLanguageStringList& wanted = SearchedWords(words);
  // Stop words stay in this list. Whole words are tested against them below, but a prefix is not,
  // so "the*" counts "the" here.
  const TLanguageStringList found = ExtractWords(text, false);
  int count = 0, place = 0;
  for (int i = 0; i < wanted.Count(); ++i) {
    const std::string& word = wanted[i];
    if (!word.ends_with('*')) {
      if (!text_params_.StopWords.Find(word, place) && found.Find(word, place)) count += found.Number(place);
      continue;
    }
    const std::string_view prefix = std::string_view(word).substr(0, word.size() - 1);
    // Each match moves place, and the step goes past it. Two matches with the numbers 2 and 1 add
    // 3.
    for (place = 0; found.FindPrefix(prefix, place); ++place) count += found.Number(place);
  }
  return count;
}
