#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/core/ini_file.h"

// What the program knows before it has a window, and the one file of settings that it keeps.

extern std::string AppDir;       // the program's folder, with a separator at its end
extern std::string DataDir;      // AppDir + "Data/": tables and settings
extern std::string PictureDir;   // AppDir + "BitMaps/": copies of the pictures that people have chosen
extern std::string VersionText;  // "Version 2.5", as the splash says (TAboutForm.txt); empty until it shows
extern bool SoundOn;             // a gallop at the start

// "Paddora.INI" in DataDir, from the splash until the main window is gone. What is written stays in memory until
// SyncSettings, which the end of the program calls too.
extern std::unique_ptr<TMemIniFile> SettingsFile;
inline constexpr std::string_view Backgrounds = "TMainForm";  // the section with the users' pictures, by their names

void FindFolders();  // sets the three folders; nothing is created

// Reads the settings. A missing file has every default. One that is damaged, cannot be read or is a link to elsewhere
// raises EStreamError, and every setting has its default. The file is put aside when settings are saved, as
// "Paddora.INI.damaged".
void CreateSettingsFile();

// Takes over what another copy of the program has changed on the disk meanwhile, and writes what has changed here.
// Raises EFileError when that fails; the next call tries again.
void SyncSettings();
