#pragma once

#include <array>

#include "imaging/decoder.h"

// Data in packets: a header, then either pixels to copy or one pixel to repeat. The formats differ in their headers
// only. Decoding ends with the source, when the target is full or at the format's end mark; nothing is raised.
class TRunLengthDecoder : public TPiecewiseDecoder {
 public:
  void Restart() override { left_ = 0, ended_ = false; }
  std::size_t DecodeNext(TSource& source, TTarget target) override;

 protected:
  struct TPacket {
    enum { Literal, Run, End } Kind;
    int Count = 0;  // of pixels
  };
  explicit TRunLengthDecoder(std::size_t pixel_size = 1) : pixel_size_(pixel_size) {}  // up to 4; 0 decodes nothing
  virtual TPacket ReadHeader(TSource& source) const = 0;                               // the source is not empty
  std::size_t PixelSize() const { return pixel_size_; }
  bool Ended() const { return ended_; }

 private:
  bool StartPacket(TSource& source);
  void Repeat(TTarget target) const;

  std::size_t pixel_size_;
  std::size_t left_ = 0;  // bytes of the packet under way
  bool run_ = false, ended_ = false;
  std::array<std::uint8_t, 4> pixel_{};
};

// Pixels of 8, 15, 16, 24 or 32 bits. Decode moves the source, and goes on with a packet that the last target cut.
class TTargaRLEDecoder : public TRunLengthDecoder {
 public:
  explicit TTargaRLEDecoder(int bits_per_pixel);
  void Decode(TSource& source, TTarget& target) override { DecodeNext(source, target); }
  std::size_t Encode(TSource source, TTarget target) override;  // takes at most one byte more for each pixel

 private:
  TPacket ReadHeader(TSource& source) const override;
};

class TPackbitsRLEDecoder : public TRunLengthDecoder {
  TPacket ReadHeader(TSource& source) const override;
};

class TPCXRLEDecoder : public TRunLengthDecoder {
  TPacket ReadHeader(TSource& source) const override;
};

// One row of one channel, with or without its end mark. Samples of two bytes stay as they are stored.
class TSGIRLEDecoder : public TRunLengthDecoder {
 public:
  explicit TSGIRLEDecoder(int bytes_per_sample) : TRunLengthDecoder(bytes_per_sample == 2 ? 2 : 1) {}

 private:
  TPacket ReadHeader(TSource& source) const override;
};

// A row is its length, its packets and an end mark. Decode takes one and moves the source behind it.
class TCUTRLEDecoder : public TRunLengthDecoder {
 public:
  void Decode(TSource& source, TTarget& target) override { DecodeRow(source, target); }
  std::size_t DecodeRow(TSource& source, TTarget target);  // answers the bytes written

 private:
  TPacket ReadHeader(TSource& source) const override;
};

class TPSPRLEDecoder : public TRunLengthDecoder {
  TPacket ReadHeader(TSource& source) const override;
};

class TRLADecoder : public TRunLengthDecoder {
  TPacket ReadHeader(TSource& source) const override;
};
