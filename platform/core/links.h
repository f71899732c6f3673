#pragma once

#include <string>
#include <string_view>

// What a link begins with before its ":", in small letters: "https". Empty for a link that begins with a host, such as
// "www.example.org:8080", or with a name.
std::string LinkScheme(std::string_view link);

// True for a page, a letter and a link without a scheme. Any other could start a program or a script, and links stand
// in records, which may come from anybody.
bool IsHarmlessLink(std::string_view link);
