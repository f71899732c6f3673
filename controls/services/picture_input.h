#pragma once

#include <functional>
#include <string>

#include "platform/data/dataset.h"

class TCustomEdit;

// Picture masks (picture_mask.h) at work on what is typed and posted.

bool IsValidPictureText(const std::string& mask, const std::string& text);  // complete, or empty

// The mask to match the field's texts with: for a number, "." in it stands for the decimal separator of the locale.
std::string MaskForField(const std::string& mask, const TField* field);

// One character typed into an edit with a mask: puts the text right and the caret behind it, or beeps, and sets `key`
// to 0. False, with nothing done: the mask has no say, in the middle of a text and for control characters.
bool ApplyPictureMaskKey(TCustomEdit& edit, const std::string& mask, bool auto_fill, char& key);

// Before a post: the first field whose value does not fit its mask gets the focus, `report` hears of it, and
// EDatabaseError is raised.
void ValidateDataSetPictureMasks(TDataSet& dataset, const std::function<void(TField&)>& report = {});
