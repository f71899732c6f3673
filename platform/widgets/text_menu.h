#pragma once

class TPopupMenu;

// What a right click in a text offers: undo and the clipboard's commands. There is one such menu; when it opens, it
// gives its PopupComponent, an edit or a rich edit, the focus and shows the commands as they apply there.
TPopupMenu& TextMenu();
