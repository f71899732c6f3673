/*
 * Searches, cuts and compares texts by positions that start at 1, where 0 means not found, and
 * does the same for zero-terminated wide buffers. The small helpers at the top turn such positions
 * and counts into those of the standard library, and View lets a null buffer pass as an empty
 * text. Functions that fill a buffer cannot know its size, so the caller has to provide room,
 * including the final zero.
 */
#include "controls/themed/base/string_tools.h"

#include <algorithm>

namespace themed {

namespace {

// A negative count becomes 0; cast directly it would be a huge number.
std::size_t Units(int count) { return static_cast<std::size_t>(std::max(count, 0)); }
std::u16string_view View(const char16_t* buffer) { return buffer ? buffer : u""; }
int Position(std::size_t at) { return at == std::string::npos ? 0 : static_cast<int>(at) + 1; }
const char16_t* Address(const char16_t* buffer, std::size_t at) {
  return at == std::string::npos ? nullptr : buffer + at;
}

// An index below 1 means 1, and one past the end gives an empty piece where substr would raise.
// From "horse", index 4 and count 9 give "se".
template <class Text>
Text Piece(const Text& text, int index, int count) {
  return text.substr(std::min(Units(std::max(index, 1) - 1), text.size()), Units(count));
}

// With an index below 1 the piece is returned but nothing is removed: index 0 and count 2 give
// "ho" and leave "horse" whole.
template <class Text>
Text Cut(Text& text, int index, int count) {
  Text piece = Piece(text, index, count);
  if (index >= 1 && !piece.empty()) text.erase(Units(index - 1), piece.size());
  return piece;
}

}  // namespace

bool ReplaceFirst(std::string& text, std::string_view find, std::string_view replace) {
  // find would report an empty text at the very start and the replacement would be inserted there,
  // so it counts as not found.
  const std::size_t at = find.empty() ? text.npos : text.find(find);
  if (at != text.npos) text.replace(at, find.size(), replace);
  return at != text.npos;
}

int LastPos(std::string_view part, std::string_view text) { return part.empty() ? 0 : Position(text.rfind(part)); }
std::string CutStr(std::string& text, int index, int count) { return Cut(text, index, count); }

bool PCharStartsWith(const char* text, const char* prefix) {
  return !prefix || (text && std::string_view(text).starts_with(prefix));
}

// The index must lie on a character of text, so even an empty part is not found just behind the
// last one.
bool StrAtPos(std::string_view text, int index, std::string_view part) {
  return index >= 1 && Units(index) <= text.size() && text.substr(Units(index - 1)).starts_with(part);
}

// --- Wide texts ------------------------------------------------------------------------------------------------------

int WidePos(std::u16string_view part, std::u16string_view text) { return part.empty() ? 0 : Position(text.find(part)); }

int LastPosWide(std::u16string_view part, std::u16string_view text) {
  return part.empty() ? 0 : Position(text.rfind(part));
}

std::u16string CopyWide(std::u16string_view text, int index, int count) {
  return std::u16string(Piece(text, index, count));
}
void DeleteWide(std::u16string& text, int index, int count) { Cut(text, index, count); }
std::u16string CutWide(std::u16string& text, int index, int count) { return Cut(text, index, count); }
std::u16string WideStringOfChar(char16_t unit, int count) { return std::u16string(Units(count), unit); }

// Removes control characters as well as blanks. The result points into the caller's text.
std::u16string_view TrimWide(std::u16string_view text) {
  while (!text.empty() && text.front() <= u' ') text.remove_prefix(1);
  while (!text.empty() && text.back() <= u' ') text.remove_suffix(1);
  return text;
}

int CompareWide(std::u16string_view a, std::u16string_view b) {
  for (std::size_t i = 0;; ++i) {
    // The shorter text is continued with zeros: "ab" against "abc" ends with 0 - 99. A zero in
    // both at the same place ends the comparison.
    const int left = i < a.size() ? a[i] : 0, right = i < b.size() ? b[i] : 0;
    if (left != right || left == 0) return left - right;
  }
}

int CompareWideOrdinal(std::u16string_view a, std::u16string_view b) { return std::clamp(CompareWide(a, b), -1, 1); }

// --- Buffers ---------------------------------------------------------------------------------------------------------

int WideBufferLength(const char16_t* buffer) { return static_cast<int>(View(buffer).size()); }
// For null the length is 0, so null comes back.
const char16_t* WideBufferEnd(const char16_t* buffer) { return buffer + WideBufferLength(buffer); }

char16_t* CopyWideBuffer(char16_t* target, const char16_t* source) {
  CopyWideBufferEnd(target, source);
  return target;
}

// Returns the address of the final zero, where a next text can be attached.
char16_t* CopyWideBufferEnd(char16_t* target, const char16_t* source) {
  const int length = WideBufferLength(source);
  return CopyWideBufferMax(target, source, length) + length;
}

// most does not count the final zero, so target needs room for most + 1 units. A null source makes
// target empty.
char16_t* CopyWideBufferMax(char16_t* target, const char16_t* source, int most) {
  int length = 0;
  while (source && length < most && source[length]) ++length;
  MoveWideChars(source, target, length);
  target[length] = 0;
  return target;
}

// target must already end with a zero and have room for both texts.
void AppendWideBuffer(char16_t* target, const char16_t* source) {
  CopyWideBuffer(target + WideBufferLength(target), source);
}

// The two ranges may overlap.
void MoveWideChars(const char16_t* source, char16_t* target, int count) {
  std::char_traits<char16_t>::move(target, source, Units(count));
}

void FillWideChars(char16_t* buffer, int count, char16_t unit) { std::fill_n(buffer, Units(count), unit); }
int CompareWideBuffers(const char16_t* a, const char16_t* b) { return CompareWide(View(a), View(b)); }

// A search for zero finds the end of the buffer, which the view does not contain.
const char16_t* FindWideChar(const char16_t* buffer, char16_t unit) {
  return unit ? Address(buffer, View(buffer).find(unit)) : WideBufferEnd(buffer);
}

const char16_t* FindLastWideChar(const char16_t* buffer, char16_t unit) {
  return unit ? Address(buffer, View(buffer).rfind(unit)) : WideBufferEnd(buffer);
}

// An empty needle is not found, although the library's find would report it at the start.
const char16_t* FindWideBuffer(const char16_t* haystack, const char16_t* needle) {
  return View(needle).empty() ? nullptr : Address(haystack, View(haystack).find(needle));
}

char16_t* StoreWideStr(char16_t* target, const std::u16string& text) { return CopyWideBuffer(target, text.c_str()); }
std::u16string WideBufferToStr(const char16_t* buffer) { return std::u16string(View(buffer)); }

void SetWideStr(std::u16string& text, const char16_t* buffer, int length) {
  // The new text is complete before it is assigned, so buffer may point into text. Without a
  // buffer the text gets length zeros.
  text = buffer ? std::u16string(buffer, Units(length)) : WideStringOfChar(0, length);
}

}  // namespace themed
