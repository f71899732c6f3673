#include "controls/themed/controls/style_manager.h"

#include "controls/themed/base/wide_strings.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/control.h"

PUBLISHED(TElStyleManager) { EVENT(OnChange); }

namespace {

const std::string DefaultStyle = "(Default)";

// "[fsBold, fsItalic]"
TValue SetOfText(std::string_view text) {
  text = Trim(text);
  if (text.starts_with('[') && text.ends_with(']')) text = text.substr(1, text.size() - 2);
  TValue set;
  set.Kind = TValue::List;
  for (std::string_view member : Split(text, ','))
    if (!Trim(member).empty()) set.AsList.push_back(TValue::OfWord(std::string(Trim(member))));
  return set;
}

void SetFromText(TObject& target, const TProperty& property, const std::string& text) {
  const TPropertyKind kind = property.Type->Kind;
  if (kind == pkString || kind == pkWideString) return property.Set(target, text);
  if (kind == pkSet) property.Set(target, SetOfText(text));
  if (kind != pkInteger) return;
  const bool decimal = text.find_first_not_of("-0123456789") == text.npos;
  property.Set(target, decimal ? TValue(StrToInt(text)) : TValue(StringToColor(text)));
}

void SetObject(TObject* object, const TElIniValue& value) {
  if (auto* picture = dynamic_cast<TBitmap*>(object); picture && value.Kind == ivkBinary) {
    TMemoryStream stream(value.Bytes);
    picture->LoadFromStream(stream);
  }
  if (value.Kind != ivkMultiString || !(dynamic_cast<TStrings*>(object) || dynamic_cast<TElWideStrings*>(object)))
    return;
  TStringList lines;
  for (const std::string& line : value.Lines) lines.Add(line);
  static_cast<TPersistent*>(object)->Assign(lines);
}

bool HoldsText(const TPropertyType& type) { return type.Kind == pkString || type.Kind == pkWideString; }

bool IsOneOf(std::string_view name, const auto& names) {
  return std::ranges::any_of(names, [&](std::string_view known) { return SameText(name, known); });
}

bool IsTypeOfSomeProperty(std::string_view name) {
  const auto has_it = [&](const TProperty* property) { return SameText(name, property->Type->Name); };
  return std::ranges::any_of(RegisteredClasses(),
                             [&](const TClass* type) { return std::ranges::any_of(type->Properties(), has_it); });
}

// All texts have one type here, and so have all numbers, but a style may have other names for them. A number can be
// called whatever is neither a text nor another type: TBorderWidth, TImageIndex, Longint.
bool IsNamed(const TPropertyType& type, std::string_view name) {
  constexpr std::string_view texts[] = {"String",    "AnsiString", "WideString",  "TCaption",    "TFontName",
                                        "TFileName", "TElFString", "THintString", "TElSoundName"};
  if (SameText(name, type.Name)) return true;
  if (HoldsText(type)) return IsOneOf(name, texts);
  return type.Name == "Integer" && !IsOneOf(name, texts) && !IsTypeOfSomeProperty(name);
}

void SetValue(TObject& target, const TProperty& property, const TElIniValue& value) {
  const TPropertyType& type = *property.Type;
  const bool ordinal = value.Kind == ivkBoolean || value.Kind == ivkInteger;
  if (type.Kind == pkObject) return SetObject(property.Get(target).AsObject, value);
  const bool was_text = !value.Text.empty() && HoldsText(type);  // a caption "12" that a text form had
  if (value.Kind == ivkString || was_text) return SetFromText(target, property, value.AsText());
  if (value.Kind == ivkFloat && type.Kind == pkFloat) property.Set(target, value.Float);
  if (value.Kind == ivkInteger && type.Kind == pkInteger) property.Set(target, value.Integer);
  if (ordinal && type.Kind == pkEnumeration && value.Integer >= 0 &&
      value.Integer <= std::ranges::count(type.Ordinal.Members, ','))
    property.Set(target, value.Integer);
}

// "Property", "Object.Property", either with "|TypeName" behind it.
void SetNamed(TObject& control, std::string_view path, const TElIniValue& value) {
  TObject* target = &control;
  if (const std::size_t dot = path.find('.'); dot != path.npos) {
    target = GetProperty(control, path.substr(0, dot)).AsObject;
    if (!target || dynamic_cast<TComponent*>(target)) return;
    path.remove_prefix(dot + 1);
  }
  const std::size_t bar = path.find('|');
  const TProperty* property = FindProperty(*target, path.substr(0, bar));
  if (property && (bar == path.npos || IsNamed(*property->Type, path.substr(bar + 1))))
    SetValue(*target, *property, value);
}

}  // namespace

TElStyleManager::TElStyleManager(TComponent* owner) : TComponent(owner) {
  store_.OpenKey("\\" + DefaultStyle, true);
  store_.OpenKey("\\", false);
}

void TElStyleManager::EndUpdate() {
  if (--updating_ == 0) Changed();
}

void TElStyleManager::Changed() {
  if (Is(csLoading)) return;
  TBusy busy(this);
  NotifyLinks();
  OnChange(this);
}

void TElStyleManager::Loaded() {
  inherited::Loaded();
  Changed();
}

void TElStyleManager::BeforeDestruction() {
  UnregisterAll();
  inherited::BeforeDestruction();
}

// --- Applying --------------------------------------------------------------------------------------------------------

void TElStyleManager::CopyValues(const std::string& style, TValues& values) {
  const TElIniEntry* key = store_.GetValueEntry("\\" + style, {});
  if (!key) return;
  for (const auto& entry : key->Children) {
    if (entry->IsKey) continue;
    const auto same = std::ranges::find_if(values, [&](const auto& one) { return SameText(one.first, entry->Name); });
    (same == values.end() ? values.emplace_back() : *same) = std::pair(entry->Name, entry->Value);
  }
}

// The ancestors first, each only once however often it is named.
void TElStyleManager::ImportStyle(std::string style, TStringList& visited, TValues& values) {
  std::vector<std::string> line{style};
  for (std::string parent;; style = parent) {
    store_.ReadString("\\" + style, "InheritsFrom", DefaultStyle, parent);
    if (visited.IndexOf(parent) >= 0) break;
    visited.Add(parent);
    line.push_back(parent);
  }
  for (auto one = line.rbegin(); one != line.rend(); ++one) CopyValues(*one, values);
}

void TElStyleManager::ApplyStyle(TObject& control, const std::string& style_name) {
  if (style_name.empty()) return ApplyStyleKey(control, DefaultStyle);
  TStringList visited;
  TValues values;
  ImportStyle(std::string(control.ClassName()), visited, values);
  if (style_name.starts_with('.')) ImportStyle(style_name, visited, values);
  Apply(control, values);
}

void TElStyleManager::ApplyStyleKey(TObject& control, const std::string& key_name) {
  TValues values;
  CopyValues(key_name, values);
  Apply(control, values);
}

void TElStyleManager::Apply(TObject& control, const TValues& values) {
  if (std::ranges::count(styling_, &control)) return;
  TBusy busy(this);
  styling_.push_back(&control);
  for (const auto& named : values) Quietly([&] { SetNamed(control, named.first, named.second); });
  styling_.pop_back();
}

// --- Keeping ---------------------------------------------------------------------------------------------------------

namespace {

struct TInMode {
  TInMode(TElIniFile& store, bool binary) : Store(store), Before(store.BinaryMode()) { store.SetBinaryMode(binary); }
  ~TInMode() { Store.SetBinaryMode(Before); }
  TElIniFile& Store;
  bool Before;
};

}  // namespace

// In the binary form, since the text form loses line breaks and what stands behind a semicolon.
std::string TElStyleManager::Saved() const {
  const TInMode binary(store_, true);
  TMemoryStream stream;
  store_.SaveToStream(stream);
  return stream.Bytes();
}

void TElStyleManager::Restore(const std::string& saved) {
  const TInMode as_saved(store_, saved.starts_with('\1'));  // what begins the root's key
  TMemoryStream stream(saved);
  BeginUpdate();
  try {
    store_.LoadFromStream(stream);
  } catch (...) {
    EndUpdate();
    throw;
  }
  EndUpdate();
}

bool TElStyleManager::AssignTo(TObject& target) const {
  auto* manager = dynamic_cast<TElStyleManager*>(&target);
  if (!manager) return inherited::AssignTo(target);
  manager->store_.SetBinaryMode(store_.BinaryMode());
  return manager->Restore(Saved()), true;
}

bool TElStyleManager::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "Style")) return inherited::ReadUnpublished(name, value);
  return Restore(value.AsText), true;
}

std::vector<std::pair<std::string, TValue>> TElStyleManager::WriteUnpublished() const { return {{"Style", Saved()}}; }

// --- The control's side ----------------------------------------------------------------------------------------------

TStyleChoice::TStyleChoice(TControl& control) : control_(control) {
  link_.OnChange = [this](TObject*) { Apply(); };
}

void TStyleChoice::SetManager(TElStyleManager* manager) {
  if (manager == Manager()) return;
  link_.Join(manager);
  Apply();
}

void TStyleChoice::SetName(const std::string& name) {
  if (std::exchange(name_, name) != name) Apply();
}

void TStyleChoice::Apply() {
  if (!Manager() || control_.Is(csDestroying)) return;
  TBusy busy(&control_);
  Manager()->ApplyStyle(control_, std::string(name_));
  control_.Invalidate();
}
