#include "platform/graphics/rtf_testing.h"

#include <algorithm>
#include <filesystem>

#include "platform/core/files.h"
#include "platform/graphics/rich_layout.h"
#include "platform/graphics/rtf.h"

std::vector<std::string> RtfSamples() {
  std::vector<std::string> samples;
  for (const auto& file : std::filesystem::directory_iterator(RtfSampleFolder))
    if (file.path().extension() == ".rtf") samples.push_back(ReadFile(file.path()));
  std::ranges::sort(samples);
  return samples;
}

std::string DamagedRtf(std::string rtf, std::mt19937& random) {
  static const std::vector<std::string> pieces{"{",
                                               "}",
                                               "\\",
                                               "\\*",
                                               "\\'",
                                               "\\'82",
                                               "\\par ",
                                               "\\line ",
                                               "\\tab ",
                                               "\\cell ",
                                               "\\row ",
                                               "\\trowd\\intbl\\qr ",
                                               "\\pard",
                                               "\\qj ",
                                               "{\\pict",
                                               "{\\object",
                                               "{\\shp{\\*\\shpinst{\\shptxt ",
                                               "\\intbl ",
                                               "{\\fonttbl",
                                               "{\\listtext ",
                                               "{\\field{\\*\\fldinst HYPERLINK \"\\\\a}{\\fldrslt ",
                                               "{\\*\\pn\\pnlvlblt}",
                                               "\\u-10179?",
                                               "\\u-9164?",
                                               "\\u1488?\\u1489? \\u1490?",
                                               "\\u769?",
                                               "\\u8205?",
                                               "\\super ",
                                               "\\v ",
                                               "\\fcharset128 ",
                                               "\\ansicpg65001 ",
                                               "\\slmult1",
                                               "\\tqr"};
  static const std::vector<std::string> words{"\\bin", "\\u",  "\\uc",    "\\fs",       "\\f",
                                              "\\cf",  "\\li", "\\fi",    "\\ri",       "\\sl",
                                              "\\sb",  "\\tx", "\\cellx", "\\picwgoal", "\\picscaley"};
  static const std::vector<std::string> numbers{"0", "1", "-1", "7", "300", "-5000", "65535", "99999999999999999999"};
  auto any = [&](const std::vector<std::string>& all) { return all[random() % all.size()]; };
  for (int changes = 1 + static_cast<int>(random() % 12); changes > 0 && rtf.size() > 6; --changes) {
    const std::size_t at = 5 + random() % (rtf.size() - 5);
    switch (random() % 10) {
      case 0: rtf.erase(at, random() % 4 ? random() % 40 : rtf.size()); break;
      case 1: rtf[at] = static_cast<char>(random()); break;
      case 2: rtf.insert(at, rtf.substr(random() % rtf.size(), random() % 200)); break;
      case 3:
      case 4:
      case 5: rtf.insert(at, any(words) + any(numbers) + " "); break;
      default: rtf.insert(at, any(pieces));
    }
  }
  return rtf;
}

std::string TryRtf(const std::string& rtf, std::mt19937& random) {
  const TRichText text = ReadRtf(rtf);
  TRtfResult result;
  if (ReadRtf(WriteRtf(text), &result) != text || result != rtfWhole) return "what was written reads otherwise";

  TRichLayout layout(text, 1 + static_cast<int>(random() % 500));
  layout.SetWordWrap(random() % 4);
  const int length = layout.Document().Length(), at = static_cast<int>(random() % (length + 1));
  for (int line = 0; line < layout.LineCount(); ++line)
    if (layout.LineFromChar(layout.LineStart(line)) != line) return "a line does not hold its own start";
  const TRect rect = layout.CharRect(at);
  layout.PositionAt(layout.LineAt(rect.Top), rect.Left);
  TBitmap page(200, 100);
  layout.Draw(*page.Canvas(), {}, layout.LineFromChar(at), layout.LineCount(), {{at, length / 2}, {}});
  return {};
}

TRichText LongEntry(int pages) {
  const TCharFormat plain{"Arial", 220}, bold{"Arial", 220, {caBold}}, red{"Arial", 220, {caItalic}, clRed};
  const std::u16string sentence = u"We hacked out along the river, past the mill and home over the stubble field. ";
  const TParagraph paragraph{{{sentence + sentence, plain},
                              {u"Two clear rounds! ", bold},
                              {sentence + sentence + sentence, plain},
                              {u"B\u0142\u0119kit liked the cr\u00E8me. ", red},
                              {sentence, plain}}};
  return {std::vector<TParagraph>(6 * static_cast<std::size_t>(pages), paragraph)};
}
