#pragma once

class TCustomEdit;
class TCustomRichEdit;
class TPopupMenu;

// What a right click in a text offers: undo and the clipboard's commands, as they apply now.
TPopupMenu& TextMenuOf(TCustomEdit& edit);
TPopupMenu& TextMenuOf(TCustomRichEdit& edit);
