/*
 * Helps with names that are typed: it tidies them, places the caret in their field, hands a key
 * typed outside a field on to the window that opens for it, and finds a name in a list letter by
 * letter. That search keeps its text from key to key and begins anew when the row or the time says
 * so.
 */
#include "app/lists/name_search.h"

#include <algorithm>

#include "controls/edit/db_edit.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/data/dataset.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"

std::string NameAsSeen(std::string_view typed) {
  // Hard blanks turn into plain ones first, since the steps below look only for those; "Ruby  Red"
  // then becomes "Ruby Red".
  const std::string soft = ReplaceText(typed, "\xA0", " ");
  std::string name(Trim(soft));
  name.erase(std::unique(name.begin(), name.end(), [](char a, char b) { return a == ' ' && b == ' '; }), name.end());
  return name;
}

bool WritesName(char key) {
  constexpr char paste = 22;
  // As a signed char, a letter above 127 would be negative and fail the comparison.
  return static_cast<unsigned char>(key) > ' ' || key == paste;
}

void GoBehindName(TwwDBEdit& name) {
  const auto go = [&name] {
    const int end = static_cast<int>(name.Text().size());
    name.SetSelection(end, end);
  };
  name.SetAutoSelect(false);
  name.OnEnter = [go](TObject*) { go(); };
  name.OnKeyUp = [go](TObject*, int& key, TShiftState) {
    if (key == VK_ESCAPE) go();
  };
  go();
}

void WriteThere(char& key, const std::function<void()>& open, const std::string& before) {
  if (!WritesName(key)) return;
  // The key is zeroed as it is taken, so that it does not act here too, and queued before open(),
  // which may return only when its window closes.
  TypeLater(before + std::exchange(key, '\0'), Screen().ActiveControl());
  open();
}

bool BeginsName(char key, const TDataSet& names) {
  return WritesName(key) && names.State() == dsBrowse && names.IsEmpty();
}

void TNameSearch::Type(char key, TWinControl& list, TDataSet& names) {
  constexpr int pause = 2000;  // milliseconds, after which another name begins
  const bool erases = key == '\b';
  if ((!erases && static_cast<unsigned char>(key) < ' ') || names.IsEmpty()) return;
  const TField& name = *names.Fields()[0];
  const TPressTime now = PressTime();
  if (name.AsString() != found_ || (!erases && now - last_ > pause)) typed_.clear();
  last_ = now;
  if (!erases)
    typed_ += key;
  else if (!typed_.empty())
    typed_.pop_back();
  const auto room = static_cast<std::size_t>(name.Size());  // the list keeps a longer name without its end
  // Short text keeps its last blank, so "Ruby " can lead to "Ruby Red"; text that fills the field
  // is cut and tidied.
  const std::string sought = typed_.size() < room ? typed_ : NameAsSeen(typed_.substr(0, room));
  if (!sought.empty() && !names.Locate(name.FieldName(), {sought}) &&  // "lark" may stand beside Lark
      !names.Locate(name.FieldName(), {sought}, {loCaseInsensitive, loPartialKey})) {
    RefuseInput(list, Format("'%s' is not in the list.", typed_));
    last_ = {};  // Backspace takes the last letter back; another one begins a name
  }
  found_ = name.AsString();
}
