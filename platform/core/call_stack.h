#pragma once

#include <string>

// Where the program was when something went wrong.

// From now on every exception notes from where it is thrown, which takes about as long as throwing it.
void NoteThrows(bool on);

// The calls that led to the last exception of this thread, one a line, the innermost first: the function where its
// name is known, and the place in its file for addr2line.
std::string LastThrowStack();

// What a crash leaves behind. All of it is put together beforehand: a program that has crashed can do very little.
struct TCrashLog {
  std::string File;      // the entry is appended to it
  std::string FileHead;  // before that, when the file is new
  std::string Entry;     // its beginning; the time, the signal and the calls follow, then an empty line
  std::string Marker;    // an empty file, from which the next start learns of it
};

// For a wild access, a bad instruction, a stack that overflows and an abort. The program then ends as it would have.
void LogCrashes(const TCrashLog& log);
void StopLoggingCrashes();

std::string UniversalTimeText();  // "2025-06-14 17:05:09 UTC", as a crash writes it
