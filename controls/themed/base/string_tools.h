#pragma once

#include <string>
#include <string_view>

// The suite's routines for texts. Positions count from 1, and 0 is "nowhere". Wide texts compare by their units as
// unsigned numbers: no locale, no letter cases. Hexadecimal text is in text_forms.h, UTF-8 in platform/core/utf8.h.
namespace themed {

// --- Narrow texts ----------------------------------------------------------------------------------------------------

bool ReplaceFirst(std::string& text, std::string_view find, std::string_view replace);  // false: it is not there
int LastPos(std::string_view part, std::string_view text);
std::string CutStr(std::string& text, int index, int count);  // takes the piece out and answers it
bool PCharStartsWith(const char* text, const char* prefix);   // everything starts with null; null with nothing else
bool StrAtPos(std::string_view text, int index, std::string_view part);

// --- Wide texts. Pieces are clipped to the text; deleting from before its start deletes nothing. ---------------------

int WidePos(std::u16string_view part, std::u16string_view text);
int LastPosWide(std::u16string_view part, std::u16string_view text);
std::u16string CopyWide(std::u16string_view text, int index, int count);
void DeleteWide(std::u16string& text, int index, int count);
std::u16string CutWide(std::u16string& text, int index, int count);
std::u16string_view TrimWide(std::u16string_view text);  // without blanks and control characters at both ends
std::u16string WideStringOfChar(char16_t unit, int count);

// Up to the first zero unit: the difference of the first units that differ, or just its sign.
int CompareWide(std::u16string_view a, std::u16string_view b);
int CompareWideOrdinal(std::u16string_view a, std::u16string_view b);

// --- Buffers that end with a zero unit. The caller sees to the room. -------------------------------------------------

int WideBufferLength(const char16_t* buffer);  // 0 for null
const char16_t* WideBufferEnd(const char16_t* buffer);
char16_t* CopyWideBuffer(char16_t* target, const char16_t* source);               // answers the target
char16_t* CopyWideBufferEnd(char16_t* target, const char16_t* source);            // answers its zero
char16_t* CopyWideBufferMax(char16_t* target, const char16_t* source, int most);  // and a zero behind them
void AppendWideBuffer(char16_t* target, const char16_t* source);
void MoveWideChars(const char16_t* source, char16_t* target, int count);  // they may overlap
void FillWideChars(char16_t* buffer, int count, char16_t unit);
int CompareWideBuffers(const char16_t* a, const char16_t* b);

// Null when it is not there. The zero at the end can be found too; an empty needle cannot.
const char16_t* FindWideChar(const char16_t* buffer, char16_t unit);
const char16_t* FindLastWideChar(const char16_t* buffer, char16_t unit);
const char16_t* FindWideBuffer(const char16_t* haystack, const char16_t* needle);

char16_t* StoreWideStr(char16_t* target, const std::u16string& text);
std::u16string WideBufferToStr(const char16_t* buffer);
void SetWideStr(std::u16string& text, const char16_t* buffer, int length);  // zero units without a buffer

}  // namespace themed
