#pragma once

#include <memory>
#include <string>
#include <vector>

class TOpenPictureDialog;
class TPickedNote;
class TPicture;

// What a rider has chosen for a page of her album or as her background. Other riders' pictures are in the same folder,
// and cameras give the same names again and again: a picture that anybody uses is never written over.
struct TPickedPicture {
  std::string File;      // in PictureDir; empty: nothing was chosen
  bool Copied = false;   // it was not there before
  std::string Replaced;  // nobody uses it, and its name was wanted: it waits here until the choice is stored
  std::shared_ptr<TPickedNote> Note;  // tells other copies of the program that all this is in use
};

// Makes the folder if it is missing. One that came from a CD can only be read, but it is the rider's own now.
void PreparePictureDir();

// Lets the user choose a picture that can be read, and keeps a copy in PictureDir. Nothing is chosen when the copy
// fails: then the user has been told why, and the folder is as it was. With `picture` it is read there, too.
TPickedPicture PickPicture(TOpenPictureDialog& dialog, TPicture* picture = nullptr);

// The choice is stored, or given up: then PictureDir is again as it was before.
void KeepPicture(const TPickedPicture& picked);
void GiveBackPicture(const TPickedPicture& picked);
void GiveBackAbandonedPictures();  // what copies of the program had chosen that were killed

std::vector<std::string> PicturesOfReader();  // her pages' and her background, as far as they are in PictureDir

// By a page, a background, or one who has just chosen it. In doubt it is, and so is all behind a link to elsewhere.
bool IsPictureUsed(const std::string& file);
void DeleteUnusedPictures(const std::vector<std::string>& files);  // in PictureDir, whatever folder they name

// In settings and tables a file in PictureDir is its name behind the character 255; anything else is a whole path.
std::string StoredPictureName(const std::string& file);  // for a file in PictureDir
bool IsInPictureDir(const std::string& stored);
bool IsOurCopy(const std::string& stored);             // and may be deleted: the folder is no link to elsewhere
std::string PictureFileOf(const std::string& stored);  // empty for the empty name
