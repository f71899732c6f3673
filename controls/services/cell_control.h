#pragma once

#include <string>

#include "platform/ui/input.h"

class TField;

// What a control may know about itself so that it serves as the editor of a grid's column. An edit derives from this
// besides its own parent and overrides what applies; without it the grid treats it like any other control.
class TwwCellControl {
 public:
  virtual ~TwwCellControl() = default;

  // The text that stands for a stored value, where the control shows others than it stores ("Yes" for "Y"). All rows of
  // the column show it. False: the field's own text.
  virtual bool GetMappedDisplayText(const std::string& /*value*/, std::string& /*text*/) { return false; }

  // The field that this text comes from, where it is one of another table: the column aligns as that field does.
  virtual const TField* GetMappedField() const { return nullptr; }

  // A list or a calendar is open and needs the keys with which one otherwise leaves the cell.
  virtual bool IsDroppedDown() const { return false; }

  // The same for single keys: an arrow that leads from one button of a group to the next.
  virtual bool KeepsKey(int /*key*/, TShiftState /*shift*/) const { return false; }

  // Its picture stands in every row of the column, not only in the current one: a group of buttons, a check box.
  virtual bool ShowsInEveryRow() const { return false; }
};
