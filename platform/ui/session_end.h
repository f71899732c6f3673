#pragma once

// Ends the program in order when nobody can be asked: the system has told it to (SIGTERM), or the desktop's session is
// over. Menus close and dialogs are cancelled, the innermost first; then the main form is closed as by its close box,
// and the program ends even if that is refused. Returns at once.
void EndWithoutAsking();

// True from then on. No dialog opens any more: ShowModal answers mrCancel. A window that would ask whether to save
// decides by itself.
bool NobodyToAsk();

void ResumeAsking();  // for tests, whose program goes on
