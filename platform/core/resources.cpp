#include "platform/core/resources.h"

#include <map>
#include <vector>

#include "platform/core/exceptions.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

namespace {

// By type; the last one added stands first.
std::map<std::string, std::vector<const TResource*>>& Types() {
  static std::map<std::string, std::vector<const TResource*>> types;
  return types;
}

bool strings_read = false;

// "number text", one a line; \n is a line end, # begins a remark.
void ReadStrings(std::string_view all, std::map<int, std::string>& strings) {
  for (std::string_view line : Split(all, '\n')) {
    line = Trim(line);
    if (line.empty() || line[0] == '#') continue;
    const std::size_t end = std::min(line.find_first_of(" \t"), line.size());
    const auto text = FromUtf8(Trim(line.substr(end)));
    const int number = StrToIntDef(line.substr(0, end), -1);
    if (number < 0 || !text) throw EResNotFound("No text: " + std::string(line));
    strings.emplace(number, ReplaceText(*text, "\\n", "\r\n"));
  }
}

}  // namespace

bool AddResources(std::span<const TResource> resources) {
  for (const TResource& resource : resources) {
    auto& same = Types()[LowerCase(resource.Type)];
    same.insert(same.begin(), &resource);
  }
  strings_read = false;
  return true;
}

std::span<const TResource* const> ResourcesOfType(std::string_view type) { return Types()[LowerCase(type)]; }

std::optional<std::string_view> FindResource(std::string_view type, std::string_view name) {
  for (const TResource* resource : ResourcesOfType(type))
    if (SameText(resource->Name, name)) return resource->Bytes;
  return {};
}

std::string_view LoadResource(std::string_view type, std::string_view name) {
  const auto bytes = FindResource(type, name);
  if (!bytes) throw EResNotFound("Resource " + std::string(name) + " not found");
  return *bytes;
}

std::string LoadStr(int number) {
  static std::map<int, std::string> strings;
  if (!strings_read) {
    strings.clear();
    for (const TResource* resource : ResourcesOfType("STRINGS")) ReadStrings(resource->Bytes, strings);
    strings_read = true;
  }
  const auto found = strings.find(number);
  return found == strings.end() ? std::string() : found->second;
}
