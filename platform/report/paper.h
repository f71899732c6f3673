#pragma once

#include <span>
#include <string_view>

// The codes by which forms and documents store a size of paper.
enum TPaperSize {
  DMPAPER_LETTER = 1,
  DMPAPER_TABLOID = 3,
  DMPAPER_LEGAL = 5,
  DMPAPER_EXECUTIVE = 7,
  DMPAPER_A3 = 8,
  DMPAPER_A4 = 9,
  DMPAPER_A5 = 11
};

struct TPaper {
  int Code;
  const char* Name;      // "A4"
  const char* Media;     // what the print system calls it
  double Width, Height;  // upright, in millimetres
};

std::span<const TPaper> Papers();
const TPaper* FindPaper(int code);  // null: unknown

// Letter or A4, for a locale's name such as "de_DE.UTF-8". Letter where it names no country.
const TPaper& PaperOfLocale(std::string_view name);
const TPaper& CountryPaper();  // of the user's environment: LC_ALL, else LC_PAPER, else LANG
