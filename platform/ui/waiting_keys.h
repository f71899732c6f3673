#pragma once

// For long work that Escape may end. Answers whether the user has pressed it since the event under way began, and takes
// that press away. Everything else he did meanwhile comes in its order once the work is done; nothing is painted, no
// timer fires and no posted call runs for the question.
bool TakeWaitingEscape();

// What was typed while a dialog had its answer but still stood goes to the form in front, after the event under way.
void GoOnTyping();
