/*
 * Turns run-length codes into rows of black and white bits. One table for each colour, built at
 * first use, tells from the next 13 bits of the source which code stands there. Decode whitens the
 * target before it hands over to the base class; DecodeNext has DecodeRow fill one row after
 * another with runs of alternating colour from ReadRun. They share bit_, the place in the source,
 * so the next call must go on with the source as the last one left it.
 */
#include "imaging/fax_decoder.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace {

// The codes of the runs 0 to 63, then of 64, 128 ... 1728.
constexpr std::string_view WhiteCodes =
    "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 110101 "
    "101010 101011 0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 0010011 0100100 0011000 "
    "00000010 00000011 00011010 00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 "
    "00101001 00101010 00101011 00101100 00101101 00000100 00000101 00001010 00001011 01010010 01010011 "
    "01010100 01010101 00100100 00100101 01011000 01011001 01011010 01011011 01001010 01001011 00110010 "
    "00110011 00110100 "
    "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 "
    "011010010 011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 011011011 "
    "010011000 010011001 010011010 011000 010011011 ";
constexpr std::string_view BlackCodes =
    "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 00000111 "
    "000011000 0000010111 0000011000 0000001000 00001100111 00001101000 00001101100 00000110111 00000101000 "
    "00000010111 00000011000 000011001010 000011001011 000011001100 000011001101 000001101000 000001101001 "
    "000001101010 000001101011 000011010010 000011010011 000011010100 000011010101 000011010110 000011010111 "
    "000001101100 000001101101 000011011010 000011011011 000001010100 000001010101 000001010110 000001010111 "
    "000001100100 000001100101 000001010010 000001010011 000000100100 000000110111 000000111000 000000100111 "
    "000000101000 000001011000 000001011001 000000101011 000000101100 000001011010 000001100110 000001100111 "
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 0000001101100 "
    "0000001101101 0000001001010 0000001001011 0000001001100 0000001001101 0000001110010 0000001110011 "
    "0000001110100 0000001110101 0000001110110 0000001110111 0000001010010 0000001010011 0000001010100 "
    "0000001010101 0000001011010 0000001011011 0000001100100 0000001100101 ";
// 1792, 1856 ... 2560, in either colour.
constexpr std::string_view LongCodes =
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 000000010110 "
    "000000010111 000000011100 000000011101 000000011110 000000011111 ";

constexpr unsigned LongestCode = 13, ZerosOfEndOfLine = 11;

// For any 13 bits, the code that they begin with.
struct TCode {
  std::uint16_t Run;
  std::uint8_t Bits;  // 0: none
};
using TCodeTable = std::array<TCode, 1 << LongestCode>;

// A code's place in the text gives its run: 0 to 63 one by one, then in steps of 64, so LongCodes
// go on at 1792 behind 1728. A code is stored when the space behind it is met, so the last one
// needs a space too.
TCodeTable MakeTable(std::string_view own_codes) {
  TCodeTable table{};
  int run = 0;
  for (const std::string_view codes : {own_codes, LongCodes}) {
    unsigned code = 0, bits = 0;
    for (const char digit : codes) {
      if (digit != ' ') {
        code = code << 1 | (digit == '1'), ++bits;
        continue;
      }
      // A short code fills each entry that begins with its bits: black 10, run 3, takes the 2048
      // entries from 4096 to 6143. Entries that no code reaches keep Bits 0.
      std::fill_n(&table[code << (LongestCode - bits)], 1 << (LongestCode - bits),
                  TCode{static_cast<std::uint16_t>(run), static_cast<std::uint8_t>(bits)});
      run += run < 64 ? 1 : 64;
      code = bits = 0;
    }
  }
  return table;
}

const TCodeTable& TableOf(bool white) {
  static const TCodeTable white_table = MakeTable(WhiteCodes), black_table = MakeTable(BlackCodes);
  return white ? white_table : black_table;
}

void Blacken(TDecoder::TTarget row, int from, int to) {
  while (from < to) {
    const int count = std::min(8 - from % 8, to - from);
    // The highest `count` bits, moved into place: from 5 to 12 this sets 0x07 in byte 0, then 0xF0
    // in byte 1.
    row[static_cast<std::size_t>(from / 8)] |= static_cast<std::uint8_t>((0xFF00 >> count & 0xFF) >> from % 8);
    from += count;
  }
}

}  // namespace

// The next 13 bits, with zeros behind the source's end.
unsigned TCCITTDecoder::Peek(TSource source) const {
  // Three bytes are enough: at most 7 bits in front and the 13 wanted make 20 of 24.
  unsigned window = 0;
  for (std::size_t at = bit_ / 8; at < bit_ / 8 + 3; ++at) {
    const std::uint8_t byte = at < source.size() ? source[at] : 0;
    window = window << 8 | (reverse_bits_ ? ReversedBits(byte) : byte);
  }
  return window >> (24 - LongestCode - bit_ % 8) & ((1U << LongestCode) - 1);
}

// Eleven zeros or more, and a one.
bool TCCITTDecoder::SkipEndOfLine(TSource source) {
  if (Peek(source) >> (LongestCode - ZerosOfEndOfLine) != 0) return false;
  while (bit_ < source.size() * 8 && Peek(source) >> (LongestCode - 1) == 0) ++bit_;
  // Steps over the one. Zeros up to the source's end count as an end of line too, and bit_ stays
  // within the source.
  bit_ = std::min(bit_ + 1, source.size() * 8);
  return true;
}

// Any number of codes for multiples of 64, and one for the rest.
int TCCITTDecoder::ReadRun(TSource source, bool white) {
  const TCodeTable& table = TableOf(white);
  for (int sum = 0; bit_ < source.size() * 8;) {
    const TCode code = table[Peek(source)];
    // No code begins with more than seven zeros, so an end of line arrives here. For other bits,
    // one is dropped and the sum is kept.
    if (code.Bits == 0) {
      if (SkipEndOfLine(source)) return LineEnd;
      ++bit_;
      continue;
    }
    if (bit_ + code.Bits > source.size() * 8) break;
    bit_ += code.Bits;
    // Cut at each step, so that many long codes in a row cannot overflow the sum. White 100 comes
    // as 64 (11011) and 36 (00010101).
    sum = std::min(sum + code.Run, line_width_);
    if (code.Run < 64) return sum;
  }
  return DataEnd;
}

// False when the data ended before the row began.
bool TCCITTDecoder::DecodeRow(TSource source, TTarget row) {
  std::fill(row.begin(), row.end(), std::uint8_t{0});
  int column = 0;
  for (bool white = true; column < line_width_;) {
    const int run = ReadRun(source, white);
    // A row that has begun counts as done, its rest white.
    if (run == DataEnd) return column > 0;
    if (run == LineEnd) {
      // The end-of-line code behind a full row is met here, by the next one. A white run of 0 may
      // have switched the colour before it, so that is set back.
      if (column == 0) white = true;
      if (column > 0 && row_end_ == reEndOfLineCode) break;
      continue;
    }
    const int end = std::min(column + run, line_width_);
    if (!white) Blacken(row, column, end);
    column = end;
    white = !white;
  }
  if (row_end_ == reWholeByte) bit_ = (bit_ + 7) / 8 * 8;
  return true;
}

std::size_t TCCITTDecoder::DecodeNext(TSource& source, TTarget target) {
  // A width of 0 would make rows of no bytes, and the loop below would not end.
  if (line_width_ <= 0) return 0;
  const auto row_size = static_cast<std::size_t>(line_width_ + 7) / 8;
  std::size_t done = 0;
  while (done + row_size <= target.size() && DecodeRow(source, target.subspan(done, row_size))) done += row_size;
  // The source moves by whole bytes; the 0 to 7 bits already used of its next byte stay in bit_.
  source = source.subspan(bit_ / 8);
  bit_ %= 8;
  return done;
}

void TCCITTDecoder::Decode(TSource& source, TTarget& target) {
  std::fill(target.begin(), target.end(), std::uint8_t{0});
  TPiecewiseDecoder::Decode(source, target);
}
