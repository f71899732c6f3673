#pragma once

#include <array>

#include "imaging/decoder.h"

// What the two kinds of LZW share: a table of strings, each one byte longer than an earlier one. Decoding ends with the
// source, at the end code or when the target is full, and begins anew with every call. Neither span moves.
class TLZWDecoder : public TDecoder {
 protected:
  struct TKind {
    int root_bits;           // of the bytes that the data is made of
    bool highest_bit_first;  // codes in a byte
    int grows_early;         // entries before the table needs it that codes become wider
    const char* error;
  };
  void Decode(const TKind& kind, TSource source, TTarget target);

 private:
  static constexpr int kEntries = 4096, kNone = -1;

  void Clear();
  std::size_t Write(int code, TTarget target) const;

  std::array<std::uint16_t, kEntries> prefix_, length_;
  std::array<std::uint8_t, kEntries> first_, last_;
  int root_bits_, code_bits_, free_, old_;
};

// The image data of a GIF, all of its blocks joined.
class TGIFLZWDecoder : public TLZWDecoder {
 public:
  explicit TGIFLZWDecoder(std::uint8_t min_code_size) : min_code_size_(min_code_size) {}
  void Decode(TSource& source, TTarget& target) override;

 private:
  std::uint8_t min_code_size_;
};

// One strip of a TIFF.
class TTIFFLZWDecoder : public TLZWDecoder {
 public:
  void Decode(TSource& source, TTarget& target) override;
};
