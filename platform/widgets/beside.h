#pragma once

#include "platform/ui/form.h"

// Where a dialog stands that works on a word of a text (spelling, find, replace): centred under the editor, or as low
// as the screen allows, and never over the word's line.
//
// `line`: the selection's line in the editor's client area. Call it before the dialog shows and again whenever the
// selection has moved: a dialog that shows stays where it is, also where the user has put it, unless it covers the
// line.
void PlaceBeside(TCustomForm& dialog, const TControl& editor, const TRect& line);
