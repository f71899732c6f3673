#pragma once

#include <functional>
#include <string>

#include "platform/data/dataset.h"

class TCustomEdit;

// What is typed and posted is checked against picture masks (picture_mask.h).

bool IsValidPictureText(const std::string& mask, const std::string& text);  // complete, or empty

// The mask that the field's texts must match. In that of a number "." stands for the locale's decimal separator.
std::string MaskForField(const std::string& mask, const TField* field);

// Types one character at the end of an edit's text, as the mask has it, or beeps when it does not fit, and sets `key`
// to 0. False: the mask has no say in the middle of a text and for control characters, and nothing was done.
bool ApplyPictureMaskKey(TCustomEdit& edit, const std::string& mask, bool auto_fill, char& key);

// Checks the record that is to be posted. The first field whose value does not fit its mask gets the focus, `report` is
// called with it, and EDatabaseError is raised.
void ValidateDataSetPictureMasks(TDataSet& dataset, const std::function<void(TField&)>& report = {});
