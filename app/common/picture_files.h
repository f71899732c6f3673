#pragma once

#include <string>

class TOpenPictureDialog;
class TPicture;

// Lets the user choose a picture, reads it into `picture` and keeps a copy in PictureDir, whose whole name is the
// answer. Another picture of that name is only replaced after a question, and never by a file that cannot be read.
// Empty: nothing was chosen, or the user has been told why it failed; `picture` and the folder are as they were.
std::string PickPicture(TOpenPictureDialog& dialog, TPicture& picture);
std::string PickPicture(TOpenPictureDialog& dialog);

// In settings and tables a file in PictureDir is its name behind the character 255; anything else is a whole path.
std::string StoredPictureName(const std::string& file);  // of one in PictureDir
bool IsInPictureDir(const std::string& stored);
std::string PictureFileOf(const std::string& stored);  // empty for the empty name
