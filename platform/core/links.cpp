#include "platform/core/links.h"

#include "platform/core/text.h"

std::string LinkScheme(std::string_view link) {
  const std::size_t end = link.find_first_of(":/?#.");
  return end == link.npos || link[end] != ':' ? "" : LowerCase(Trim(link.substr(0, end)));
}

bool IsHarmlessLink(std::string_view link) {
  const std::string scheme = LinkScheme(link);
  return scheme.empty() || scheme == "http" || scheme == "https" || scheme == "ftp" || scheme == "mailto";
}
