/*
 * Reaches controls and datasets through the names of published properties, and reads and writes
 * the lines of text in which they keep settings for each field. The property readers come first:
 * they hand out the string lists that the mask, control type and column routines then split into
 * parts. The later routines judge texts by field type, turn rich text into plain text with a small
 * reader, and run texts through TwwPictureValidator. No state is kept here between calls; what
 * changes is in the objects passed in.
 */
#include "controls/grid/component_routines.h"

#include <algorithm>

#include "controls/grid/date_text.h"
#include "controls/grid/intl.h"
#include "controls/grid/picture_mask.h"
#include "controls/grid/string_routines.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/data/data_source.h"
#include "platform/ui/edit.h"
#include "platform/ui/waiting_keys.h"

namespace {

// One part of a line of settings; empty where the line ends before it.
std::string Part(const std::string& line, char separator, std::size_t index) {
  const std::vector<std::string_view> parts = Split(line, separator);
  return index < parts.size() ? std::string(parts[index]) : "";
}

// Finds the first line whose part before the first tab equals the name, letter case aside. A null
// list gives -1 like a name without a line, so callers need not test for the list first.
int FindLine(const TStrings* lines, std::string_view field_name) {
  for (int i = 0; lines && i < lines->Count(); ++i)
    if (SameText(Part(lines->Get(i), '\t', 0), field_name)) return i;
  return -1;
}

// Null both for a control without a DataSource and for a source that has no dataset.
TDataSet* DataSetOf(const TObject& control) {
  const TDataSource* source = GetDataSourceProperty(&control);
  return source ? source->DataSet() : nullptr;
}

}  // namespace

// --- Published properties by name ---------------------------------------------------------------------------

std::int64_t GetOrdPropertyByName(const TObject* object, std::string_view name, std::int64_t otherwise) {
  const TValue value = object ? GetProperty(*object, name) : TValue();
  // A property that exists but holds something other than an integer also gives `otherwise`.
  return value.Kind == TValue::Integer ? value.AsInteger : otherwise;
}

std::string GetStrPropertyByName(const TObject* object, std::string_view name) {
  return object ? GetProperty(*object, name).AsText : "";
}

TDataSource* GetDataSourceProperty(const TObject* object) {
  return GetObjectPropertyByName<TDataSource>(object, "DataSource");
}

bool SetBorderStyleProperty(TControl& control, bool single) {
  return SetProperty(control, "BorderStyle", single ? bsSingle : bsNone);
}

bool SetStringsPropertyByName(TObject& dataset, const TStrings& lines, std::string_view name) {
  // The call repeats itself on the inner dataset, so the result tells how that one keeps the
  // lines. Without an inner dataset nothing is written.
  if (dataset.InheritsFrom("TSimpleDataSet")) {  // the dataset inside has them
    auto* inner = GetObjectPropertyByName<TDataSet>(&dataset, "DataSet");
    return inner && SetStringsPropertyByName(*inner, lines, name);
  }
  if (auto* target = GetObjectPropertyByName<TStrings>(&dataset, name)) {
    // A caller may have edited the property's own list and pass it back; there is nothing to copy
    // then.
    if (target != &lines) target->Assign(lines);
    return true;
  }
  // Just the two text kinds are written. A property of another kind stays as it is.
  const TProperty* property = FindProperty(dataset, name);
  if (property && (property->Type->Kind == pkString || property->Type->Kind == pkWideString))
    SetProperty(dataset, name, StringsToPChar(lines, false));
  return false;
}

// --- Filters of datasets ------------------------------------------------------------------------------------

TwwOnFilterOptions GetFilterOptionsProperty(const TDataSet& dataset) {
  const TValue options = GetProperty(dataset, "OnFilterOptions");
  if (options.Kind == TValue::Integer) return TwwOnFilterOptions::FromBits(static_cast<unsigned>(options.AsInteger));
  return dataset.Filtered() ? TwwOnFilterOptions{ofoEnabled} : TwwOnFilterOptions();
}

void SetFilterOptionsEnabled(TDataSet& dataset, bool enabled) {
  // The set is read, altered in one member and written back whole, so ofoShowHourGlass and
  // ofoCancelOnEscape keep their values.
  const TwwOnFilterOptions options = GetFilterOptionsProperty(dataset), on{ofoEnabled};
  SetProperty(dataset, "OnFilterOptions", static_cast<std::int64_t>((enabled ? options + on : options - on).Bits()));
}

// The key is taken out of the queue before the filter goes off, so one press counts once.
// ofoCancelOnEscape is not looked at here; a caller that honours it has to test it first.
bool CheckFilterEscape(TDataSet& dataset) {
  if (!TakeWaitingEscape()) return false;
  SetFilterOptionsEnabled(dataset, false);
  return true;
}

// --- Where a component is -----------------------------------------------------------------------------------

bool IsInGrid(const TControl& control) { return control.Parent() && control.Parent()->InheritsFrom("TCustomGrid"); }

bool IsInDataInspector(const TControl& control) {
  return control.Parent() && control.Parent()->InheritsFrom("TwwDataInspector");
}

TCustomForm* GetOwnerForm(TComponent* component) {
  for (; component; component = component->Owner())
    if (auto* form = dynamic_cast<TCustomForm*>(component)) return form;
  return nullptr;
}

TComponent* GetOwnerFormOrFrame(TComponent* component) {
  // The loop stops at a form, at a frame or at the end of the owners, so the same return serves
  // for all three; the last gives null.
  while (component && !dynamic_cast<TCustomForm*>(component) && !component->InheritsFrom("TCustomFrame"))
    component = component->Owner();
  return component;
}

void AssignController(TwwController*& field, TwwController* controller, TComponent& component) {
  // Without this test, setting the same controller again would take the component out of its list
  // and put it back at the end.
  if (field == controller) return;
  if (field) std::erase(field->ControlList(), &component);
  field = controller;
  if (!controller) return;
  // Makes the controller tell the component when it is destroyed. The component's field would
  // otherwise keep pointing at it.
  controller->FreeNotification(&component);
  controller->ControlList().push_back(&component);
}

// --- Settings for each field --------------------------------------------------------------------------------

TComponent* GetPictureMaskSource(TComponent& control, TDataSet* dataset) {
  if (!dataset) dataset = DataSetOf(control);
  // A control that does not publish this property counts as willing, hence the default of true.
  const bool ask = GetOrdPropertyByName(&control, "PictureMaskFromDataSet", true);
  // A null dataset yields no masks, so the control itself is the answer then, and the result is
  // not null in any case.
  return ask && GetPictureMasksProperty(dataset) ? dataset : &control;
}

// Chooses as GetPictureMaskSource does, but by ControlInfoInDataSet and the ControlType lines.
TComponent* GetControlTypeSource(TComponent& control, TDataSet* dataset) {
  if (!dataset) dataset = DataSetOf(control);
  const bool ask = GetOrdPropertyByName(&control, "ControlInfoInDataSet", true);
  return ask && GetControlTypeProperty(dataset) ? dataset : &control;
}

TFieldPictureMask GetFieldPictureMask(const TComponent* source, std::string_view field_name) {
  const TStrings* masks = GetPictureMasksProperty(source);
  const int line = FindLine(masks, field_name);
  if (line < 0) return {};
  const std::string& text = masks->Get(line);
  // A setting missing from an existing line is off, unlike the defaults used without a line. "Code
  // TAB &&& TAB T" gives the mask &&&, AutoFill true and UseWhileEditing false, because its fourth
  // part is empty.
  return {Part(text, '\t', 1), Part(text, '\t', 2) == "T", Part(text, '\t', 3) == "T"};
}

void SetFieldPictureMask(TComponent* source, const std::string& field_name, const TFieldPictureMask& mask) {
  TStrings* masks = GetPictureMasksProperty(source);
  if (!masks) return;
  const int line = FindLine(masks, field_name);
  const std::string text =
      Format("%s\t%s\t%s\t%s", field_name, mask.Mask, mask.AutoFill ? "T" : "F", mask.UseWhileEditing ? "T" : "F");
  // An existing line is deleted or replaced in place, and a new one is added at the end. An empty
  // mask for a field without a line changes nothing.
  if (line >= 0 && mask.Mask.empty())
    masks->Delete(line);
  else if (line >= 0)
    masks->Put(line, text);
  else if (!mask.Mask.empty())
    masks->Add(text);
}

TControlTypeEntry GetControlTypeEntry(const TComponent* source, std::string_view field_name) {
  const TStrings* types = GetControlTypeProperty(source);
  // Goes backwards, so that the last of several lines for a field wins. A null list starts at -1
  // and skips the loop.
  for (int i = types ? types->Count() - 1 : -1; i >= 0; --i) {
    const std::string& line = types->Get(i);
    if (Part(line, ';', 0) != field_name) continue;
    const std::string kind = Part(line, ';', 1);
    // The parameters are the whole rest of the line and may hold semicolons themselves. In
    // "Horse;LookupCombo;HorseCombo" they begin at 5 + 11 + 2 = 18. "Horse;Combo" has 11
    // characters but gives 12, and substr would throw beyond the end, hence the minimum.
    return {kind, line.substr(std::min(field_name.size() + kind.size() + 2, line.size()))};
  }
  return {};
}

bool IsEditControlTypeName(std::string_view kind) {
  for (const char* name : {"CustomEdit", "LookupCombo", "Combo", "RichEdit"})
    if (SameText(kind, name)) return true;
  return false;
}

TWinControl* FindFieldEditControl(TComponent& dialog, const TComponent* owner, const TField* field) {
  if (!owner || !field) return nullptr;
  const TStrings* types = GetControlTypeProperty(GetControlTypeSource(dialog, field->DataSet()));
  for (int i = 0; types && i < types->Count(); ++i) {
    const std::vector<std::string_view> parts = Split(types->Get(i), ';');
    // Lines with fewer than three parts or with another kind are passed over, and the first that
    // fits decides. If its name belongs to no component, or to one that is no TWinControl, the
    // result is null and later lines are not tried.
    if (parts.size() >= 3 && SameText(parts[0], field->FieldName()) && IsEditControlTypeName(parts[1]))
      return dynamic_cast<TWinControl*>(owner->FindComponent(parts[2]));
  }
  return nullptr;
}

int FindSelectedField(const TStrings* selected, std::string_view field_name) { return FindLine(selected, field_name); }

void FieldsToSelected(const TDataSet& dataset, TStrings& selected) {
  const TStringsUpdate update(selected);
  selected.Clear();
  // A visible field Name, 20 wide and titled Client, becomes "Name TAB 20 TAB Client", the form
  // that ApplySelectedToFields reads.
  for (const TField* field : dataset.Fields())
    if (field->Visible())
      selected.Add(Format("%s\t%d\t%s", field->FieldName(), field->DisplayWidth(), field->DisplayLabel()));
}

void ApplySelectedToFields(TDataSet& dataset, const TStrings& selected) {
  struct TColumn {
    TField* field;
    int index, width;
    std::optional<std::string> label;  // missing: the field's own
  };
  // All lines are read into this list before a field is touched, since StrToInt may raise in the
  // middle of them. Lines that name no field of the dataset are dropped.
  std::vector<TColumn> columns;
  for (int i = 0; i < selected.Count(); ++i) {
    const std::string& line = selected[i];
    if (TField* field = dataset.FindField(Part(line, '\t', 0)))
      columns.push_back({field, i, StrToInt(Part(line, '\t', 1)),
                         Split(line, '\t').size() > 2 ? std::optional(Part(line, '\t', 2)) : std::nullopt});
  }

  const TControlsDisabled quiet(dataset);
  // Hides all fields first, so that those without a line end up hidden.
  for (TField* field : dataset.Fields()) field->SetVisible(false);
  for (const TColumn& column : columns) {
    column.field->SetDisplayWidth(column.width);
    if (column.label) column.field->SetDisplayLabel(*column.label);
    // The index is the number of the line and counts dropped lines too: with the lines A, Unknown
    // and B, the field B gets 2. Going upwards keeps the columns already placed in front of the
    // later ones.
    column.field->SetIndex(column.index);
    column.field->SetVisible(true);
  }
}

std::string GetFieldNameByDisplayLabel(const TDataSet& dataset, std::string_view label) {
  // Where two fields share a title, the first in the dataset's order is found.
  for (const TField* field : dataset.Fields())
    if (SameText(ReplaceText(field->DisplayLabel(), "~", " "), ReplaceText(label, "~", " "))) return field->FieldName();
  return "";
}

// --- Fields and texts ---------------------------------------------------------------------------------------

bool IsNumericFieldType(TFieldType type) {
  return type == ftSmallint || type == ftInteger || type == ftWord || type == ftAutoInc || type == ftFloat ||
         type == ftCurrency;
}

bool IsSearchableFieldType(TFieldType type) {
  return type != ftBytes && type != ftVarBytes && type != ftBlob && type != ftGraphic;
}

bool IsValidTextForDataType(TFieldType type, std::string_view text) {
  switch (type) {
    case ftSmallint:
    case ftInteger:
    case ftWord:
    case ftAutoInc:
      return IsWholeNumberText(text);
    case ftFloat:
    case ftCurrency:
    // ftBCD is checked as a number here, although IsNumericFieldType leaves it out.
    case ftBCD:
      return IsFloatText(text);
    case ftDate:
      return IsValidDateText(text);
    case ftTime:
      return IsValidTimeText(text);
    case ftDateTime:
      // A date alone will do for a field with date and time.
      return IsValidDateTimeText(text) || IsValidDateText(text);
    default:
      return true;
  }
}

bool IsValidSearchTextForField(const TField* field, std::string_view text) {
  if (!field) return false;
  const TFieldType type = field->DataType();
  // ftBCD is named separately because IsNumericFieldType does not cover it. An empty text is thus
  // refused for numbers, dates and times, but accepted for a string field.
  const bool needs_text =
      IsNumericFieldType(type) || type == ftBCD || type == ftDate || type == ftTime || type == ftDateTime;
  return text.empty() ? !needs_text : IsValidTextForField(*field, text);
}

// --- Rich text ----------------------------------------------------------------------------------------------

bool IsRichTextField(const TField* field, bool check_contents) {
  const auto* blob = dynamic_cast<const TBlobField*>(field);
  TDataSet* dataset = blob ? blob->DataSet() : nullptr;
  if (!dataset) return false;
  const TStrings* types = GetControlTypeProperty(dataset);
  // The settings are asked first, as they cost no access to the value. The contents are opened
  // just when no line says RichEdit and the caller wants them checked.
  for (int i = 0; types && i < types->Count(); ++i)
    if (SameText(Part(types->Get(i), ';', 0), field->FieldName()) && SameText(Part(types->Get(i), ';', 1), "RichEdit"))
      return true;
  if (!check_contents || field->IsNull()) return false;
  char start[5] = {};
  // CreateBlobStream wants a field that is not const; bmRead opens the value for reading.
  const std::unique_ptr<TStream> contents = dataset->CreateBlobStream(const_cast<TBlobField&>(*blob), bmRead);
  // A value shorter than the five characters of the signature is no rich text.
  return contents && contents->Read(start, 5) == 5 && std::string_view(start, 5) == "{\\rtf";
}

namespace {

// Reads control words, groups and characters; keeps the characters that belong to the text.
class TRichTextReader {
 public:
  explicit TRichTextReader(std::string_view rtf) : rest_(rtf) {}

  std::string Read() {
    while (!rest_.empty()) {
      const char c = Take();
      if (c == '{') {
        // A group starts with the settings of the one around it. Changes made inside end when its
        // brace closes.
        groups_.push_back(groups_.back());
      } else if (c == '}') {
        // groups_ has a bottom entry besides the document's own group, so at size 2 this brace
        // closes the document, and what follows is ignored. In "{\rtf1 {\b x}}" the size goes 2,
        // 3, 2, and then reading stops.
        if (groups_.size() > 2)
          groups_.pop_back();
        else
          break;
      } else if (c == '\\') {
        ReadControl();
      } else if (c != '\r' && c != '\n') {
        // Line ends in the source are not text and were passed over above; breaks come from words
        // such as \par.
        Put(c);
      }
    }
    if (text_.ends_with("\r\n")) text_.resize(text_.size() - 2);  // the last paragraph has an end, too
    return text_;
  }

 private:
  struct TGroup {
    bool hidden = false;  // fonts, colours, pictures
    int fallback = 1;     // how many characters stand beside a Unicode one for those who cannot read it
  };

  // At the end of the input this gives '\0' and removes nothing, so callers need no test of their
  // own.
  char Take() {
    const char c = rest_.empty() ? '\0' : rest_[0];
    rest_.remove_prefix(std::min<std::size_t>(1, rest_.size()));
    return c;
  }

  void Put(std::string_view text) {
    // Hidden text is dropped before the count below, so it does not use up skip_. One call counts
    // as one character to skip, whatever the length of its text.
    if (groups_.back().hidden) return;
    if (skip_ > 0)
      --skip_;
    else
      text_ += text;
  }
  void Put(char c) { Put(std::string_view(&c, 1)); }

  void ReadControl() {
    const char first = rest_.empty() ? '\0' : rest_[0];
    // A letter starts a control word; any other character is a control symbol of that single
    // character. Symbols not handled below leave no text.
    if ((first >= 'a' && first <= 'z') || (first >= 'A' && first <= 'Z')) return ReadWord();
    Take();
    if (first == '\'') {
      const std::string code(rest_.substr(0, 2));
      rest_.remove_prefix(code.size());
      // Two hexadecimal digits give one byte: \'e9 becomes "$e9", which is 233. Digits that cannot
      // be read give a question mark.
      Put(static_cast<char>(StrToIntDef("$" + code, '?')));
    } else if (first == '*') {
      // Marks a destination that a reader may skip if it does not know it, so the rest of the
      // group is hidden.
      groups_.back().hidden = true;
    } else if (first == '~') {
      Put('\xA0');
    } else if (first == '_') {
      Put('-');
    } else if (first == '\r' || first == '\n') {
      // A backslash before a line end means the same as \par. After "\r" the "\n" that follows is
      // dropped in Read.
      Put("\r\n");
    } else if (first == '\\' || first == '{' || first == '}') {
      Put(first);
    }
  }

  void ReadWord() {
    std::size_t end = 0, digits;
    while (end < rest_.size() && ((rest_[end] >= 'a' && rest_[end] <= 'z') || (rest_[end] >= 'A' && rest_[end] <= 'Z')))
      ++end;
    const std::string_view word = rest_.substr(0, end);
    digits = end;
    // The number may have a minus sign. In "\fs24 Text" the word is "fs" and the number 24;
    // without digits the number is 0.
    if (end < rest_.size() && rest_[end] == '-') ++end;
    while (end < rest_.size() && rest_[end] >= '0' && rest_[end] <= '9') ++end;
    const int number = StrToIntDef(rest_.substr(digits, end - digits), 0);
    rest_.remove_prefix(end);
    // One blank belongs to the control word as its end. A second one is text.
    if (rest_.starts_with(' ')) Take();

    static constexpr std::string_view hidden[] = {"fonttbl", "colortbl", "stylesheet", "info",    "pict",
                                                  "object",  "header",   "headerl",    "headerr", "headerf",
                                                  "footer",  "footerl",  "footerr",    "footerf", "footnote"};
    static constexpr struct {
      std::string_view word, text;
    } characters[] = {{"par", "\r\n"},    {"line", "\r\n"},   {"row", "\r\n"},       {"tab", "\t"},
                      {"cell", "\t"},     {"bullet", "\x95"}, {"endash", "\x96"},    {"emdash", "\x97"},
                      {"lquote", "\x91"}, {"rquote", "\x92"}, {"ldblquote", "\x93"}, {"rdblquote", "\x94"}};
    for (const auto& character : characters)
      if (word == character.word) return Put(character.text);
    // Lasts until the group closes, since Read then drops this entry of groups_.
    if (std::find(std::begin(hidden), std::end(hidden), word) != std::end(hidden)) groups_.back().hidden = true;
    if (word == "uc") groups_.back().fallback = std::max(number, 0);
    // Raw bytes follow and may contain braces or backslashes, so they must be jumped over unread.
    // A count beyond the end takes just what is left.
    if (word == "bin") rest_.remove_prefix(std::min(static_cast<std::size_t>(std::max(number, 0)), rest_.size()));
    if (word == "u") {
      // Codes above 32767 are written as negative numbers; the cast turns -4064 into 61472.
      const char16_t wide = static_cast<char16_t>(number);
      const std::optional<std::string> narrow = ToNarrow({&wide, 1});
      if (!narrow) return;  // the characters that follow stand for it
      Put(*narrow);
      skip_ = groups_.back().fallback;
    }
  }

  std::string_view rest_;
  std::string text_;
  std::vector<TGroup> groups_{1};
  int skip_ = 0;
};

}  // namespace

std::string RichTextToPlainText(std::string_view rtf) {
  return rtf.starts_with("{\\rtf") ? TRichTextReader(rtf).Read() : std::string(rtf);
}

// --- Texts and picture masks --------------------------------------------------------------------------------

bool IsValidPictureText(const std::string& mask, const std::string& text) {
  // Picture takes its text by reference and may change it, so it works on a copy.
  std::string checked = text;
  return text.empty() || TwwPictureValidator(mask).Picture(checked, false) == pmrComplete;
}

bool ApplyPictureMaskKey(TCustomEdit& edit, const std::string& mask, bool auto_fill, char& key) {
  const auto code = static_cast<unsigned char>(key);
  const auto start = static_cast<std::size_t>(edit.SelStart()), length = static_cast<std::size_t>(edit.SelLength());
  // The unsigned code keeps characters above 127 from looking like control characters. A selection
  // that reaches the end of the text counts as typing at the end.
  if (code < 32 || code == 255 || start + length < edit.Text().size()) return false;
  // The key replaces the selection: with "12-4", the 4 selected and 5 typed, the text to check is
  // "12-5".
  std::string text = edit.Text().substr(0, start) + key;
  const TPictureMatchResult result = TwwPictureValidator(mask).Picture(text, auto_fill);
  if (result == pmrComplete || result == pmrIncomplete) {
    // The whole text is replaced, not just the key added, because the validator may have altered
    // it or filled in characters of the mask.
    edit.SelectAll();
    edit.ReplaceSelection(text);
  }
  if (result == pmrError) Beep();
  key = 0;
  return true;
}

void ValidateDataSetPictureMasks(TDataSet& dataset, const std::function<void(TField&)>& report) {
  for (TField* field : dataset.Fields()) {
    const std::string mask = GetFieldPictureMask(&dataset, field->FieldName()).Mask;
    if (mask.empty() || field->ReadOnly() || IsValidPictureText(mask, field->AsString())) continue;
    // Focus and report come before DatabaseError, which raises and so ends the loop at the first
    // bad field.
    field->FocusControl();
    if (report) report(*field);
    DatabaseError(GlobalIntl().UserMessages().PictureValidateError + field->DisplayName());
  }
}
