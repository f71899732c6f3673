#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

class TDataSession;

// The database engine of this process. Starting it makes the session that everybody uses who has none of their own.
void StartEngine();  // nothing when it runs
void StopEngine();   // ends that session

// The session in use: that one, until another one takes its place. 10758: the engine has not been started.
TDataSession& GetEngineSession();
void SetCurrentSession(TDataSession& session);

// --- Languages and sort orders of tables ---------------------------------------------------------------------------
// Tables store them as numbers (db/values/collation.h); SQL and people use names, in any letter case.

struct TLanguage {
  std::string_view Name;
  std::uint16_t ID;  // 0: texts compare as bytes
};
std::span<const TLanguage> Languages();

bool LanguageNameExists(std::string_view name);
std::uint16_t LanguageNameToID(std::string_view name);  // 0 for a name that is none
int LanguageIndex(std::uint16_t language_id);           // its place in Languages(); -1: none

// Every language has "Default Order", also one that is not in the list.
std::vector<std::string_view> GetSortNames(std::uint16_t language_id);
bool SortNameExists(std::uint16_t language_id, std::string_view name);
std::uint16_t SortNameToID(std::uint16_t language_id, std::string_view name);  // 0 for a name that is none
