#pragma once

#include <string>

class TOpenPictureDialog;

// What riders have chosen for their albums and backgrounds is in one folder, PictureDir.

// Lets the user choose a picture that can be read, and answers the name of its copy in PictureDir. Cameras give the
// same names again and again: a copy gets a free one ("Star (2).jpg") where a page shows another picture of its name,
// and takes the place of one that nothing shows after a question. Empty: nothing was chosen, or the user has been told
// why it failed.
std::string PickPicture(TOpenPictureDialog& dialog);

// In settings and tables a file in PictureDir is its name behind the character 255; anything else is a whole path.
std::string StoredPictureName(const std::string& file);  // for a file in PictureDir
bool IsInPictureDir(const std::string& stored);
std::string PictureFileOf(const std::string& stored);  // empty for the empty name

// Deletes a copy in PictureDir that neither a page nor a background shows. Any other file stays.
void DeleteUnusedPicture(const std::string& stored);
