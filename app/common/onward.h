#pragma once

class TForm;

// For windows that stand above the pages of the book. From one page to the next nobody needs Exit: so Alt with the
// letter of another page, or of a command of this one, leaves such a window, too, and leads there.

void ShowAbovePage(TForm& window);  // modal
void PressInFront(char letter);     // with Alt, for the window that is in front by now

// Of Users, Journal, Show Results or Utility. The B of the album is none: it lies beside the N of New.
bool LeadsToPage(char letter);

// For its DialogChar, with a letter that it has not itself, once it has closed.
void GoOnBelow(const TForm& window, char letter);
