/*
 * Connects objects inside the text with a server that can open them. An object is a single
 * ObjectMark character whose run carries the object's group; SelectObject has the server open that
 * group and keeps the result in selected_object_, on which properties and verbs then work. When an
 * object is saved, OnSave leads to ObjectSaved, which looks for the old group in the text and puts
 * the new one in its place. Without a server the entry points do nothing.
 */
#include "controls/richedit/embedded_object.h"

#include "controls/richedit/custom_rich_edit.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/window.h"

namespace {

TObjectServer* object_server = nullptr;
constexpr int AlsoPrimaryVerb = -65536;

std::vector<TObjectVerb> MenuVerbs(const TEmbeddedObject& object) {
  std::vector<TObjectVerb> verbs = object.Verbs();
  verbs.erase(std::ranges::find_if(verbs, [](auto& verb) { return verb.Number < 0 || !verb.InMenu; }), verbs.end());
  return verbs;
}

void TellLinkError(const std::string& message) { MessageDlg(message, mtError, {mrOk}, mrNone, "Link Properties"); }

}  // namespace

TObjectServer* ObjectServer() { return object_server; }
void SetObjectServer(TObjectServer* server) { object_server = server; }

// --- Links -------------------------------------------------------------------------------------------------

bool TwwOleUILinkInfo::SetLinkSource(const std::string& name, bool valid) {
  if (!valid) return TellLinkError("Cannot link to an invalid source."), false;
  try {
    object_.Link()->SetSource(name);
  } catch (const Exception&) {
    return false;
  }
  // The new source is set by now, so the result does not depend on whether the object could be
  // brought up to date.
  UpdateLink();
  return true;
}

void TwwOleUILinkInfo::SetLinkUpdateOptions(bool automatic) {
  Guarded([&] {
    object_.Link()->SetAutomatic(automatic);
    // Not reached when SetAutomatic raises, so a failed change does not mark the text.
    edit_.SetModified(true);
  });
}

void TwwOleUILinkInfo::OpenLinkSource() {
  Guarded([this] { object_.DoVerb(ShowVerb); });
}

void TwwOleUILinkInfo::UpdateLink() {
  Guarded([this] { object_.Link()->Update(); });
}

void TwwOleUILinkInfo::CancelLink() { TellLinkError("Break link operation is not supported."); }

// --- In a rich edit ----------------------------------------------------------------------------------------

// Whether the selection is one object that the server knows.
bool TwwCustomRichEdit::SelectObject() {
  // The length is checked before the first character is read, which an empty selection does not
  // have.
  const bool selected = HasObjectServer() && SelLength() == 1 && SelText()[0] == ObjectMark;
  std::string group = selected ? Document().RunAt(SelStart()).Object : "";
  selected_object_ = group.empty() ? nullptr : ObjectServer()->Open(group);
  if (!selected_object_) return false;
  // The object may outlive the control, so only a weak reference is held. The group is renewed on
  // each save: after A was saved as B, the text contains B, and the next save has to look for that
  // and not for A.
  selected_object_->OnSave = [edit = TRef(this), group](const std::string& saved) mutable {
    if (edit) edit->ObjectSaved(std::exchange(group, saved), saved);
  };
  return true;
}

// The text may have been changed since the object was opened, or be another record's by now.
void TwwCustomRichEdit::ObjectSaved(const std::string& before, const std::string& group) {
  TBusy busy(this);
  // Goes by the group and not by a remembered position, which edits may have shifted. The first
  // object with that group is replaced; if there is none, the save changes nothing in the text.
  for (std::size_t at = 0; (at = WideText().find(ObjectMark, at)) != std::u16string::npos; ++at) {
    if (Document().RunAt(static_cast<int>(at)).Object != before) continue;
    if (!CanChange()) return;
    SetSelection(static_cast<int>(at), 1);
    return InsertObjectGroup(group);
  }
}

void TwwCustomRichEdit::InsertObjectGroup(const std::string& group) {
  const int start = SelStart();
  const TTextRun run{{ObjectMark}, SelFormat(), group};
  Insert({{TParagraph{{run}, SelParagraph()}}});
  // Selects the new mark, so that SelectObject finds the object right after an insertion.
  // InsertObject relies on this to open a blank one.
  SetSelection(start, 1);
}

bool TwwCustomRichEdit::InsertObject() {
  if (!HasObjectServer()) return false;
  TBusy busy(this);
  const TObjectServer::TChoice choice = ObjectServer()->AskForObject();
  // The user may take long to answer, and the control may be on its way out or locked by then.
  if (choice.Group.empty() || Is(csDestroying) || !CanChange()) return false;
  InsertObjectGroup(choice.Group);
  if (choice.Blank && SelectObject()) DoObjectVerb(ShowVerb);
  return true;
}

bool TwwCustomRichEdit::ObjectProperties() {
  if (!SelectObject()) return false;
  // A copy of the pointer keeps the object alive during the dialog, even if another selection
  // replaces selected_object_ meanwhile.
  const std::shared_ptr<TEmbeddedObject> object = selected_object_;
  TBusy busy(this);
  TwwOleUILinkInfo link(*this, *object);
  const std::string& program = Application().Title();
  return object->ShowProperties(Format("%s Properties", object->UserType()),
                                Trim(title_).empty() ? program : Format("%s - %s", title_, program),
                                object->Link() ? &link : nullptr);
}

// A verb above 0 is an index into MenuVerbs and not the server's number: with the numbers 0, 1 and
// 3 in that list, 2 runs verb 3. Zero and negative values are passed on as they are, except
// AlsoPrimaryVerb, which means PrimaryVerb.
void TwwCustomRichEdit::DoObjectVerb(int verb) {
  const std::shared_ptr<TEmbeddedObject> object = selected_object_;
  if (!HasObjectServer() || !object) return;
  if (verb > 0) {
    const std::vector<TObjectVerb> verbs = MenuVerbs(*object);
    if (verb >= std::ssize(verbs)) throw EOleError("Invalid Verb");
    verb = verbs[static_cast<std::size_t>(verb)].Number;
  }
  object->DoVerb(verb == AlsoPrimaryVerb ? PrimaryVerb : verb);
}

void TwwCustomRichEdit::OpenSelectedObject() {
  if (!GetReadOnly() && SelectObject()) DoObjectVerb(PrimaryVerb);
}

TPopupMenu* TwwCustomRichEdit::GetPopupMenu() {
  // The items of the last call go first, or each opening of the menu would add another set. An
  // item that was freed elsewhere has left a null reference.
  for (const TRef<TMenuItem>& item : std::exchange(object_items_, {}))
    if (item) item->Free();
  TPopupMenu* menu = PopupMenu();
  if (!menu || !ole_options_.Has(reoAdjustPopupMenu) || !SelectObject()) return menu;

  // The control owns them, for the menu may be the form's and outlive it.
  const auto add = [&](const std::string& caption) {
    auto* item = new TMenuItem(this);
    item->SetCaption(caption);
    menu->Items().Add(item);
    return object_items_.emplace_back(item).Get();
  };
  // A separator is only needed if something is shown above it.
  if (!menu->Items().ShownItems().empty()) add("-");
  add(GlobalIntl().RichEdit().PopupMenuLabels().ObjectPropertiesCaption)->OnClick = [this](TObject*) {
    ObjectProperties();
  };
  TMenuItem& verbs = *add(selected_object_->UserType() + " &Object");
  verbs.SetEnabled(!GetReadOnly());
  // The submenu stays visible but disabled and empty, since a verb could change the object.
  if (GetReadOnly()) return menu;
  for (const TObjectVerb& verb : MenuVerbs(*selected_object_)) {
    // Taken before the item is added, it is the verb's place in MenuVerbs, which is what
    // DoObjectVerb expects.
    const int index = verbs.Count();
    TMenuItem* item = verbs.Add(verb.Name, [this, index](TObject*) { DoObjectVerb(index); });
    item->SetDefault(verb.Number == PrimaryVerb);
  }
  return menu;
}
