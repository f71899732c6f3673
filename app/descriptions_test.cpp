// What a component writes about itself reads back the same, whatever its class and whichever setting has changed.
#include "platform/core/description.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "app/common/data_module.h"
#include "controls/chrome/menu_bar.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/strings.h"
#include "platform/core/text.h"
#include "platform/graphics/bitmap.h"
#include "platform/graphics/text.h"

namespace {

// Two components are compared by this. Nothing for what refers to another one.
std::optional<std::string> Said(const TValue& value) {
  // Numbers and texts are compared as text. An object says its lines or its own description; one
  // that has neither gives nothing, and AddSettings then looks at its parts.
  if (value.Kind == TValue::Integer) return std::to_string(value.AsInteger);
  if (value.Kind == TValue::Float) return FloatToStr(value.AsFloat);
  if (value.Kind == TValue::Text) return value.AsText;
  if (value.Kind == TValue::WideText)
    return std::string(reinterpret_cast<const char*>(value.AsWideText.data()), value.AsWideText.size() * 2);
  if (auto* lines = dynamic_cast<const TStrings*>(value.AsObject)) return lines->Text();
  auto* settings = dynamic_cast<const TPersistent*>(value.AsObject);
  return settings ? settings->Described() : std::nullopt;
}

// Other values that the setting may have, that of its table among them.
std::vector<TValue> Others(const TProperty& property, const TValue& now) {
  // The kind decides the values. A set of 5 gives 4, with its lowest bit turned over, and 0. A
  // float of 2 gives 3 and 0.25. Texts get a quote, a backslash and a space, which a description
  // must mark, and the empty text.
  const TOrdinalNames& names = property.Type->Ordinal;
  std::vector<TValue> others;
  if (property.Default.Kind != TValue::None) others.push_back(property.Default);
  switch (property.Type->Kind) {
    case pkInteger:
    case pkEnumeration:
      if (names.Members.empty()) others.emplace_back(names.Format ? 66 : now.AsInteger + 1);  // a colour, or "B"
      // Members are separated by commas: "a,b,c" has two, so the values are 0, 1 and 2.
      for (int i = 0; !names.Members.empty() && i <= std::ranges::count(names.Members, ','); ++i)
        others.emplace_back(i);
      break;
    case pkSet: others.emplace_back(now.AsInteger ^ 1), others.emplace_back(0); break;
    case pkFloat: others.emplace_back(now.AsFloat + 1), others.emplace_back(0.25); break;
    case pkString: others.emplace_back("a\"b\\ 1"), others.emplace_back(""); break;
    case pkWideString: others.emplace_back(u"a\u0144 1"), others.emplace_back(u""); break;
    default: break;
  }
  // Setting the present value again would change nothing and so prove nothing.
  std::erase(others, now);
  return others;
}

struct TSetting {
  // The way to the setting from the part, with a point before each inner name, such as
  // "Font.Size".
  std::string Path;
  std::vector<TValue> Others;  // none: a picture or a list of lines
};

void AddSettings(const TObject& object, const std::string& prefix, std::vector<TSetting>& all) {
  for (const TProperty* property : object.ClassType().Properties()) {
    // Events are left out, and so is what a description does not store.
    if (!property->Stored || property->Type->Kind == pkEvent) continue;
    const std::string path = prefix + std::string(property->Name);
    const TValue value = property->Get(object);
    // A setting that can be written gets other values. An object that cannot be replaced but
    // describes itself is changed as a whole, so its list is empty. Any other object is entered,
    // and its settings are added under its own path.
    if (property->Writable())
      all.push_back({path, Others(*property, value)});
    else if (Said(value))
      all.push_back({path, {}});
    else if (value.AsObject)
      AddSettings(*value.AsObject, path + ".", all);
  }
}

// Goes up the chain of parents and compares addresses; a class counts as its own ancestor.
bool Is(const TClass& type, const TClass& ancestor) {
  return &type == &ancestor || (type.Parent() && Is(*type.Parent(), ancestor));
}

// Null for a class that cannot be a part of a form.
TComponent* AddPart(const TClass& type, TForm& form) {
  // Windows are left out, and so are classes with a description of their own among the resources.
  if (!Is(type, TComponent::Class()) || Is(type, TCustomForm::Class()) || FindResource("FORM", type.Name()))
    return nullptr;
  auto* part = dynamic_cast<TComponent*>(type.Create(&form));
  if (!part) return nullptr;
  part->SetName("Part");
  try {
    part->SetParentComponent(&form);
  } catch (const Exception&) {  // an entry of a menu bar
    // The form refused the part, so a bar takes it as its child. The form still owns it, and
    // FindComponent("Part") finds it there. Follows also looks for the name "Bar".
    auto* bar = new TCoolWindowMain(&form);
    bar->SetName("Bar"), bar->SetParent(&form), part->SetParentComponent(bar);
  }
  return part;
}

void ChangeObject(TObject* object) {
  // Made once, at the first call: a small bitmap whose one red pixel and transparent colour must
  // both come back.
  static const std::string picture = *[] {
    TBitmap stripes(4, 2, pf24bit);
    stripes.SetPixel(1, 1, clRed), stripes.SetTransparentColor(clWhite);
    return stripes.Described();
  }();
  // Lists of lines are asked for first; any other object gets the picture's description. The line
  // has quotes and an equals sign, which have a meaning in descriptions too.
  if (auto* lines = dynamic_cast<TStrings*>(object))
    lines->Add("one=\"1\"");
  else if (auto* settings = dynamic_cast<TPersistent*>(object))
    settings->AssignDescribed(picture);
}

// What the settings of the part that was read follow by themselves.
bool Follows(const TComponent& part, const std::string& path) {
  // A place that is worked out again, by a bar, a label or AutoSize, need not be what was set.
  // Comparing it would fail without a fault in the description.
  for (const char* place : {"Left", "Top", "Width", "Height"})
    if (path == place && (part.Owner()->FindComponent("Bar") || part.InheritsFrom("TfcCustomLabel") ||
                          GetProperty(part, "AutoSize").AsInteger))
      return true;
  // The text of these is that of a value.
  return path == "Caption" && (part.InheritsFrom("TwwDBSpinEdit") || part.InheritsFrom("TfcCustomColorCombo"));
}

// One setting changed: what the copy says of it.
void ExpectReadBack(const TClass& type, const TSetting& setting, const TValue* value) {
  // One form is changed and written, the other reads the text. Both are new for each value, so no
  // earlier change can hide a loss.
  TOwned<TForm> form(new TForm(nullptr)), copy(new TForm(nullptr));
  TComponent* part = AddPart(type, *form);
  try {
    // Without a value the object behind the setting is changed in place. The cast gives both
    // branches the type void.
    value ? void(SetProperty(*part, setting.Path, *value)) : ChangeObject(GetProperty(*part, setting.Path).AsObject);
  } catch (const Exception&) {
    return;  // the class refuses it
  }
  // Stores is asked about the outermost name: "Font" for "Font.Size", and the whole path where
  // there is no point.
  if (!part->Stores(setting.Path.substr(0, setting.Path.find('.'))) || Follows(*part, setting.Path)) return;
  // Taken from the part after the change rather than from `value`, because a class may adjust what
  // it is given.
  const auto said = Said(GetProperty(*part, setting.Path));
  const std::string text = WriteDescription(*form);
  form.reset();  // some names are there only once
  ASSERT_NO_THROW(ReadDescription(*copy, text)) << type.Name() << "." << setting.Path << "\n" << text;
  EXPECT_EQ(Said(GetProperty(*copy->FindComponent("Part"), setting.Path)), said)
      << type.Name() << "." << setting.Path << "\n"
      << text;
}

TEST(Descriptions, EveryClassReadsBackEverySetting) {
  int classes = 0;
  for (const TClass* type : RegisteredClasses()) {
    std::vector<TSetting> settings;
    {
      // This form serves to collect the settings and is gone before ExpectReadBack makes its own,
      // as some names can be there only once.
      TOwned<TForm> form(new TForm(nullptr));
      const TComponent* part = AddPart(*type, *form);
      if (!part) continue;
      AddSettings(*part, "", settings);
    }
    ++classes;
    for (const TSetting& setting : settings) {
      for (const TValue& value : setting.Others) ExpectReadBack(*type, setting, &value);
      if (setting.Others.empty()) ExpectReadBack(*type, setting, nullptr);
    }
  }
  // Were few classes registered, or most of them skipped, the loop would pass without having
  // checked much.
  EXPECT_GT(classes, 150);
}

TEST(Descriptions, EveryWindowRefersToWhatThereIs) {
  // The windows' descriptions refer to its tables, so it has to exist before they are read.
  const TOwned<TDataModule1> data(new TDataModule1(nullptr));
  std::vector<TOwned<TForm>> windows;
  for (const TResource* one : ResourcesOfType("FORM")) {
    const TClass* type = FindClass(one->Name);
    ASSERT_TRUE(type) << "resources/forms has " << one->Name << ", the program has not";
    if (!Is(*type, TForm::Class())) continue;
    TObject* window = type->Create(nullptr);
    if (!window) continue;  // it needs what it works on
    windows.emplace_back(dynamic_cast<TForm*>(window));
    ReadDescriptionOf(*windows.back());
  }
  EXPECT_GT(windows.size(), 40u);
  // Asked after the last window has been read, since a reference to another window may have to
  // wait for it.
  EXPECT_THAT(WaitingReferences(), testing::IsEmpty());

  // The empty name is allowed: such a part is not tied to a field yet.
  std::set<std::string> fields = {""};
  for (const TComponent* one : data->Components())
    if (const auto* field = dynamic_cast<const TField*>(one)) fields.insert(field->FieldName());
  for (const auto& window : windows)
    for (const TComponent* part : window->Components())
      if (part->ClassType().Find("DataField")) {
        const std::string field = GetProperty(*part, "DataField").AsText;
        EXPECT_TRUE(fields.contains(field)) << window->Name() << "." << part->Name() << " shows " << field;
        // For a part that picks from a list, the stored field must contain the name of the key.
        // With the key "ShowNum", the field "ShowNum" passes and "Show" does not. CostNum is
        // excepted.
        if (!part->ClassType().Find("LookupField") || field.empty() || field == "CostNum") continue;
        const std::string number = GetProperty(*part, "LookupField").AsText;
        EXPECT_THAT(field, testing::HasSubstr(number)) << "what it names could be deleted (docs/how_to_add.md)";
      }

  // Each part has its place, and its letter for Alt to itself.
  for (const auto& window : windows) {
    // The parent belongs to the key, so the same letter may appear on two different panels of a
    // window.
    std::map<std::pair<const TControl*, char>, std::string> letters;
    for (const TComponent* part : window->Components()) {
      const auto* control = dynamic_cast<const TControl*>(part);
      // Hidden controls and those without a parent have no place to check and take no letter.
      if (!control || !control->Parent() || !control->Visible()) continue;
      const std::string name = window->Name() + "." + part->Name();
      const TControl& parent = *control->Parent();
      EXPECT_TRUE(control->Left() >= 0 && control->Left() + control->Width() <= parent.ClientWidth() &&
                  control->Top() >= 0 && control->Top() + control->Height() <= parent.ClientHeight())
          << name << " is cut off";
      if (!part->ClassType().Find("Caption") || name == "JournalForm.PrintBtn") continue;  // grey while Spell is not
      const std::string caption = GetProperty(*part, "Caption").AsText;
      // Without "&" `find` gives npos, and adding 1 makes it 0, which is skipped. "Sa&ve" gives 3,
      // the "v". An "&" at the very end has no letter behind it.
      if (const std::size_t letter = caption.find('&') + 1; letter > 0 && letter < caption.size()) {
        // The first part with a letter keeps the entry; a later one fails and is told whose it is.
        // Upper and lower case count as one.
        const auto [other, is_free] = letters.try_emplace({&parent, LowerCase(caption[letter])}, part->Name());
        EXPECT_TRUE(is_free) << name << " has the letter of " << other->second;
        const bool cancels = Trim(StripHotkey(caption)) == "Cancel";
        EXPECT_TRUE(!cancels || caption[letter] == 'l') << name << " is not Alt+L, as in all other windows";
      }
    }
  }
}

TEST(Descriptions, WhatWasEmptiedStaysEmpty) {
  TOwned<TForm> form(new TForm(nullptr)), copy(new TForm(nullptr));
  // These two classes start with something of their own, a caption that follows the value and a
  // menu.
  ReadDescription(*form, "TForm Form\n  TwwDBSpinEdit Points MinValue=2 MaxValue=5\n  TwwDBRichEdit Notes\n");
  SetProperty(*form->FindComponent("Points"), "Caption", "");
  dynamic_cast<TControl&>(*form->FindComponent("Notes")).SetPopupMenu(nullptr);
  // Both emptied settings must be in the text. Were they left out, the copy would keep what a new
  // part begins with.
  ReadDescription(*copy, WriteDescription(*form));
  EXPECT_EQ(GetProperty(*copy->FindComponent("Points"), "Caption").AsText, "");
  EXPECT_EQ(dynamic_cast<TControl&>(*copy->FindComponent("Notes")).PopupMenu(), nullptr);
}

}  // namespace
