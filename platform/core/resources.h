#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

// What is compiled into the program: pictures, sounds, form descriptions and texts. `resources/resources.txt` lists
// them by type and name; every file in resources/forms and resources/strings belongs to it by itself.
//
//   LoadResource("GIF", "ABOUTPIC")      the bytes of resources/pictures/aboutpic.gif
//   LoadStr(65072)                       the text of that number
//
// Names ignore letter case. The bytes live as long as the program.

std::optional<std::string_view> FindResource(std::string_view type, std::string_view name);
std::string_view LoadResource(std::string_view type, std::string_view name);  // raises EResNotFound

// The text of that number in resources/strings; empty when there is none. Texts with values go through Format.
std::string LoadStr(int number);

// Called by the generated list, and by tests that bring resources of their own. A later one hides an earlier one of
// the same type and name.
struct TResource {
  std::string_view Type, Name, Bytes;
};
bool AddResources(std::span<const TResource> resources);
std::span<const TResource* const> ResourcesOfType(std::string_view type);
