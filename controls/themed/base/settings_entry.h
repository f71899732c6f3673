#pragma once

#include <list>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// What the tree of a TElIniFile (settings_store.h) is made of.

enum TElIniValueKind { ivkNone, ivkBoolean, ivkInteger, ivkString, ivkMultiString, ivkBinary, ivkFloat };

struct TElIniValue {
  TElIniValueKind Kind = ivkNone;
  int Integer = 0;  // also a Boolean
  double Float = 0;
  std::string Bytes{};  // a string or a block
  std::vector<std::string> Lines{};
  std::string Text{};  // what a text form had, where a number, a Boolean or a block was told from it
  bool operator==(const TElIniValue&) const = default;

  // The kind is told from the text, and the text stays what it was until the value is another one (settings_forms.cpp).
  static TElIniValue OfText(const std::string& text);
  std::string AsText() const;
};

// A key, a value, or both under one name. Name, Parent and Children are changed by the routines here only.
class TElIniEntry {
 public:
  std::string Name;
  bool IsKey = false;
  TElIniEntry* Parent = nullptr;
  TElIniValue Value;
  using TChildren = std::list<std::unique_ptr<TElIniEntry>>;
  TChildren Children;

  TElIniEntry* FindChild(std::string_view name) const;  // the first in any letter case, blanks around it left out
  TElIniEntry& AddChild(std::string_view name);
  TElIniEntry& ValueNamed(std::string_view name);  // added when it is missing; without a name the key's own
  void ClearChildren();
  void ClearValue() { Value = {}; }

  // The root has a part in none of these.
  void Rename(std::string_view name);    // a name that no other child of its parent has
  void SetParent(TElIniEntry& parent);   // as its last child; no key moves below itself
  std::unique_ptr<TElIniEntry> Leave();  // out of its parent, with all that is below it

 private:
  TElIniEntry& Adopt(std::unique_ptr<TElIniEntry> child);
  void Forget(TElIniEntry& child);

  std::multimap<std::string, TElIniEntry*> by_name_;  // the children; SetParent brings several of one name together
  TChildren::iterator place_;                         // among the parent's
};
