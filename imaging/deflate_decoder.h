#pragma once

#include <memory>

#include "imaging/decoder.h"

struct z_stream_s;

// Deflate data in zlib's wrapping, in as many pieces as the caller likes, between StartDecoding and FinishDecoding.
// Those two raise Exception when zlib refuses; Decode moves both spans and raises nothing: ask InflateResult.
class TLZ77Decoder : public TDecoder {
 public:
  static constexpr int PartialFlush = 1, FinishFlush = 4;              // for `inflate_flush`
  static constexpr int MadeProgress = 0, StreamEnd = 1, Starved = -5;  // of InflateResult; all others are faults

  explicit TLZ77Decoder(int inflate_flush);
  ~TLZ77Decoder() override;

  void StartDecoding() override;
  void Decode(TSource& source, TTarget& target) override;
  void FinishDecoding() override;

  // Of the last Decode: zlib's answer, the bytes that it did not use, and the room that it did not fill.
  int InflateResult() const { return inflate_result_; }
  std::size_t AvailIn() const;
  std::size_t AvailOut() const;

 private:
  std::unique_ptr<z_stream_s> stream_;
  int inflate_flush_, inflate_result_ = MadeProgress;
};
