#pragma once

#include <string>

#include "platform/ui/input.h"

class TField;

// What a grid asks a control that edits one of its columns. A control derives from this class besides its own parent
// and overrides what applies to it.
class TwwCellControl {
 public:
  virtual ~TwwCellControl() = default;

  // The control shows other texts than it stores ("Yes" for "Y"), and so do all rows of the column: `text` becomes the
  // one for this value. False: the rows show the field's own text.
  virtual bool GetMappedDisplayText(const std::string& /*value*/, std::string& /*text*/) { return false; }

  // The field of another table that these texts come from, or null. The column aligns as that field does.
  virtual const TField* GetMappedField() const { return nullptr; }

  // A list or a calendar is open. It gets the keys that otherwise lead to another cell, except Tab and Enter.
  virtual bool IsDroppedDown() const { return false; }

  // The control needs this key, which otherwise leads to another cell: an arrow from one button of a group to the next.
  virtual bool KeepsKey(int /*key*/, TShiftState /*shift*/) const { return false; }

  // One moves a caret in its text. Where there is none, Home, End and the arrows lead to another cell at once.
  virtual bool HasCaret() const { return true; }

  // All rows of the column show the control's picture, as they do for a check box, and not a text.
  virtual bool ShowsInEveryRow() const { return false; }
};
