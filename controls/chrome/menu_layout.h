#pragma once

#include "controls/chrome/popup_menu.h"

// Drop-downs as the user has arranged them, kept in the settings store. Only those that the application owns take part:
// the menus of a form always are as its description says.
//
//   <name>.Parts   how many chunks there are                               an integer
//   <name>.1 ...   the window as WriteComponent writes it, cut into them   2048 bytes each, the last one the rest

std::vector<TRef<TCoolWindowPopup>> ApplicationPopups();

// Does nothing without a name, or when the key cannot be opened.
void SaveWindowLayout(const TComponent& component, const std::string& key, const std::string& name);

// Gives the window the items of the layout, in its order and with its settings. False: the layout is missing or
// damaged, and nothing has changed. A chunk that is too large raises EReadError.
//
// No item is lost by it. One that the program has, in whichever of its drop-downs, stays the same object: with its
// handlers, pictures and sub-menu, and as enabled, visible and checked as it is now. One that the layout does not name
// is set aside. The others are created, for `owner` or else for the window.
bool LoadWindowLayout(TCoolWindow& window, const std::string& key, const std::string& name,
                      TComponent* owner = nullptr);

// Items that stand in no menu just now. The customize dialog offers them.
void SetItemAside(TCoolItem& item);  // frees one that nobody owns
std::vector<TCoolItem*> ItemsSetAside();

// --- What items and drop-downs store besides their properties ----------------------------------------------------

// The handlers that are published methods of the application's components, as a list of texts
// "OnClick=MainForm.OpenClick". Reading skips what it does not find.
TValue WriteBindedMethods(const TComponent& item);
void ReadBindedMethods(TComponent& item, const TValue& methods);

// A drop-down that was read waits for the item at that path until the program comes to the front. It is linked then,
// unless it has an item already.
void AddPendingItemRef(TCoolWindowPopup& menu, const std::string& path);
void LinkPendingItemRefs();

// "MainForm.Bar.FileItem": each name is that of something which the one before owns or holds. Null: there is none.
TComponent* FindComponentByPath(TComponent* root, std::string_view path);
