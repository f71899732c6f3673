#include "platform/report/paper.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr TPaper KnownPapers[] = {{DMPAPER_LETTER, "Letter", "na_letter_8.5x11in", 215.9, 279.4},
                                  {DMPAPER_LEGAL, "Legal", "na_legal_8.5x14in", 215.9, 355.6},
                                  {DMPAPER_EXECUTIVE, "Executive", "na_executive_7.25x10.5in", 184.15, 266.7},
                                  {DMPAPER_TABLOID, "Tabloid", "na_ledger_11x17in", 279.4, 431.8},
                                  {DMPAPER_A3, "A3", "iso_a3_297x420mm", 297, 420},
                                  {DMPAPER_A4, "A4", "iso_a4_210x297mm", 210, 297},
                                  {DMPAPER_A5, "A5", "iso_a5_148x210mm", 148, 210}};

constexpr std::string_view LetterCountries[] = {"US", "CA", "MX", "BZ", "CL", "CO", "CR",
                                                "GT", "NI", "PA", "PH", "PR", "SV", "VE"};

}  // namespace

std::span<const TPaper> Papers() { return KnownPapers; }

const TPaper* FindPaper(int code) {
  const TPaper* found = std::ranges::find(KnownPapers, code, &TPaper::Code);
  return found == std::end(KnownPapers) ? nullptr : found;
}

const TPaper& PaperOfLocale(std::string_view name) {
  const std::size_t mark = name.find('_');
  const bool letter = mark == name.npos || std::ranges::count(LetterCountries, name.substr(mark + 1, 2));
  return *FindPaper(letter ? DMPAPER_LETTER : DMPAPER_A4);
}

const TPaper& CountryPaper() {
  for (const char* variable : {"LC_ALL", "LC_PAPER", "LANG"})
    if (const char* name = std::getenv(variable); name && *name) return PaperOfLocale(name);
  return PaperOfLocale("");
}
