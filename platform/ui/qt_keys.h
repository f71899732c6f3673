#pragma once

// For the layer's Qt files only: what the toolkit's keys and buttons are for the program.

#include <QtGui/QKeyEvent>
#include <QtGui/QWindow>

#include "platform/ui/input.h"

TShiftState ShiftOf(Qt::KeyboardModifiers keys, Qt::MouseButtons buttons = {});
TMouseButton ButtonOf(Qt::MouseButton button);

int KeyOf(const QKeyEvent& event);              // 255 for one without a number of its own
std::u16string TextOf(const QKeyEvent& press);  // what it writes; ask once for each press
bool IsCommand(const QKeyEvent& press);         // Ctrl+S and the like

// A desktop sends a held key as releases and presses of the same moment. When a press reaches the toolkit a little
// later than its release, both pass for true ones. So the release of a key that was held for a while waits for the next
// event: then this answers true, and the event comes once more when it counts. A press that belongs to it becomes a
// repeat.
bool WaitsForNextKey(QWindow& window, QKeyEvent& key, bool& repeats);
