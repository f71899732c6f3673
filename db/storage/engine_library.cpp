/*
 * Asks the system for its folders and host name, and turns a table's version number into text.
 */
#include "db/storage/engine_library.h"

#include <filesystem>
#include <fstream>

#include "db/values/text_helpers.h"

std::string GetOSCurrentDirectory() {
  std::error_code error;
  return AddTrailingBackslash(SlashesToBackslashes(std::filesystem::current_path(error).string()));
}

std::string GetOSTempPath() {
  std::error_code error;
  return AddTrailingBackslash(SlashesToBackslashes(std::filesystem::temp_directory_path(error).string()));
}

std::string GetOSComputerName() {
  std::string name;
  // Extraction stops at white space, so the line's end is left out; an unreadable file gives an
  // empty name.
  std::ifstream("/proc/sys/kernel/hostname") >> name;
  return name.substr(0, 15);
}

std::string_view TableVersionText(int version) {
  constexpr std::string_view texts[] = {"1.00", "1.02", "1.04", "1.08", "2.00", "3.00"};
  return version >= 0 && version < 6 ? texts[version] : std::string_view();
}
