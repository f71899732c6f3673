#pragma once

#include "imaging/decoder.h"

// Rows of black and white in the one-dimensional codes of ITU-T T.4. A row comes out as one bit a pixel, black 1, the
// leftmost highest, filled up to a byte; targets are whole rows. Bits that are no code are passed over, and a run that
// is longer than its row is cut: nothing is raised.
class TCCITTDecoder : public TPiecewiseDecoder {
 public:
  void Restart() override { bit_ = 0; }
  std::size_t DecodeNext(TSource& source, TTarget target) override;
  void Decode(TSource& source, TTarget& target) override;  // what the data do not reach is white

  std::uint32_t FaxOptions() const { return fax_options_; }  // as the file has them; they change nothing here

 protected:
  enum TRowEnd { reEndOfLineCode, reWholeByte };
  TCCITTDecoder(TRowEnd row_end, std::uint32_t fax_options, bool reverse_bits, int line_width)
      : row_end_(row_end), fax_options_(fax_options), reverse_bits_(reverse_bits), line_width_(line_width) {}

 private:
  static constexpr int LineEnd = -1, DataEnd = -2;

  bool DecodeRow(TSource source, TTarget row);
  int ReadRun(TSource source, bool white);
  bool SkipEndOfLine(TSource source);
  unsigned Peek(TSource source) const;

  TRowEnd row_end_;
  std::uint32_t fax_options_;
  bool reverse_bits_;
  int line_width_;
  std::size_t bit_ = 0;  // of the source
};

// Group 3: there may be end-of-line codes between the rows. `reverse_bits`: the lowest bit of a byte is its first.
class TCCITTFax3Decoder : public TCCITTDecoder {
 public:
  TCCITTFax3Decoder(std::uint32_t fax_options, bool reverse_bits, int line_width)
      : TCCITTDecoder(reEndOfLineCode, fax_options, reverse_bits, line_width) {}
};

// Modified Huffman: each row begins with a new byte.
class TCCITTMHDecoder : public TCCITTDecoder {
 public:
  TCCITTMHDecoder(std::uint32_t fax_options, bool reverse_bits, int line_width)
      : TCCITTDecoder(reWholeByte, fax_options, reverse_bits, line_width) {}
};

constexpr std::uint8_t ReversedBits(std::uint8_t byte) {
  unsigned bits = byte;
  bits = (bits & 0x0F) << 4 | bits >> 4;
  bits = (bits & 0x33) << 2 | (bits & 0xCC) >> 2;
  return static_cast<std::uint8_t>((bits & 0x55) << 1 | (bits & 0xAA) >> 1);
}
