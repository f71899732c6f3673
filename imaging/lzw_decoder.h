#pragma once

#include <array>

#include "imaging/decoder.h"

// What the two kinds of LZW share: a table of strings, each one byte longer than an earlier one. Decoding ends with the
// source, at the end code or when the target is full. A full table stays as it is until it is cleared.
class TLZWDecoder : public TPiecewiseDecoder {
 public:
  void Restart() override;
  std::size_t DecodeNext(TSource& source, TTarget target) override;

 protected:
  enum TKind { lzGIF, lzTIFF };
  TLZWDecoder(TKind kind, int root_bits);

 private:
  static constexpr unsigned EntryCount = 4096, NoEntry = EntryCount;
  static constexpr std::size_t PieceSize = 8192;

  // A string is written eight bytes at a time, from its end.
  struct TString {
    std::uint64_t Tail;    // the bytes behind the last multiple of eight
    std::uint16_t Head;    // the code of those before them
    std::uint16_t Length;  // of both
    std::uint8_t First;
  };
  struct TState {
    unsigned CodeBits, FreeCode, OldCode;
    std::size_t Bit;  // of the source
    bool Ended;
  };

  template <TKind Kind>
  std::size_t Expand(TSource& source, std::size_t wanted);
  void Clear(TState& state) const;
  void Append(unsigned code, unsigned old_code, std::uint8_t byte);
  std::size_t Write(unsigned code, std::uint8_t* to) const;
  [[noreturn]] void RaiseInvalidCode() const;

  TKind kind_;
  unsigned root_bits_;
  TState state_;
  std::array<TString, EntryCount> strings_;
  std::array<std::uint8_t, PieceSize + EntryCount + 8>
      piece_;                                    // whole strings: the last may reach beyond what was wanted
  std::size_t piece_begin_ = 0, piece_end_ = 0;  // not handed out yet
};

// The image data of a GIF, all of its blocks joined.
class TGIFLZWDecoder : public TLZWDecoder {
 public:
  explicit TGIFLZWDecoder(std::uint8_t min_code_size) : TLZWDecoder(lzGIF, min_code_size) {}
};

// One strip of a TIFF: the highest bit comes first, and codes grow one entry earlier.
class TTIFFLZWDecoder : public TLZWDecoder {
 public:
  TTIFFLZWDecoder() : TLZWDecoder(lzTIFF, 8) {}
};
