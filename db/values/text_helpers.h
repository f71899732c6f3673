#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "db/values/bytes.h"

// --- Texts in values ---------------------------------------------------------------------------------------

// The text at the start of a buffer of `room` bytes: up to its zero, or all of it.
inline std::string_view StoredText(const void* at, std::size_t room) {
  const char* text = static_cast<const char*>(at);
  return {text, strnlen(text, room)};
}

// "%" stands for any characters or none, "_" for one. Letter case matters; the others compare as the table does.
bool MatchLikePattern(std::uint16_t language_id, std::uint16_t sort_id, std::string_view value,
                      std::string_view pattern);

// The text without every `character` at one end, or at both.
std::string_view StrTrimCharLeft(std::string_view text, char character);
std::string_view StrTrimCharRight(std::string_view text, char character);
std::string_view StrTrimChar(std::string_view text, char character = ' ');

// An empty `sub` occurs nowhere.
int SubStrPos(std::string_view sub, std::string_view text);  // from 1; 0 when absent
int CountSubStr(std::string_view sub, std::string_view text);
std::string ReplaceAllSubStr(std::string_view old, std::string_view with, std::string_view text);

std::string RemoveLineBreaks(std::string_view text);

// Each pair of `quote` becomes one. Any character that is no quote stands for both kinds.
std::string UndoubleQuotes(char quote, std::string_view text);

// Two blanks in a row hold an empty piece between them; an empty text has no pieces.
std::vector<std::string> SplitSpaceSeparated(std::string_view text);

// --- Names of fields and indexes ---------------------------------------------------------------------------

constexpr bool IsDigitChar(char c) { return c >= '0' && c <= '9'; }
constexpr bool IsIdentStartChar(char c) {
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' || (c < 0 && c != '\xFF');
}
constexpr bool IsIdentChar(char c) { return IsIdentStartChar(c) || IsDigitChar(c); }
constexpr bool IsIdentExtraChar(char c) { return c == '!' || c == '$' || c == '@'; }  // in SQL, behind the first one

// --- Names of tables and files -----------------------------------------------------------------------------

// Folders are parted by "\". All of these drop blanks around the name. An extension has its dot; letter case does not
// matter in it.
std::string SlashesToBackslashes(std::string_view path);
std::string AddTrailingBackslash(std::string_view path);  // not to an empty path
std::string RemoveTrailingBackslashes(std::string_view path);
std::string TrimBackslashes(std::string_view path);

// A name with ":" or "\", or none at all, says where its table is; any other one belongs to the database's folder.
bool IsPathQualified(std::string_view name);

std::string RemoveFileExt(std::string_view name, std::string_view extension = {});  // any one, or only `extension`
std::string ExtractBareFileName(std::string_view path, std::string_view extension = {});

// Users and Users.DAT both become Users.IDX.
std::string ForceFileExt(std::string_view name, std::string_view extension, std::string_view new_extension);
