#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// Unpacks the pixels of a picture file. A reader makes the decoder of the file's compression, hands it the packed bytes
// and the place for what is in them, and keeps both. Nothing outside the two spans is read or written, whatever the
// data say.
class TDecoder {
 public:
  using TSource = std::span<const std::uint8_t>;
  using TTarget = std::span<std::uint8_t>;
  virtual ~TDecoder() = default;

  // Each class says what ends it: the source's end, a mark in the data or a full target. One that is called piece by
  // piece moves `source`, `target` or both past what it has dealt with; the others leave them alone. Raises Exception
  // for data that no encoder writes.
  virtual void Decode(TSource& source, TTarget& target) = 0;

  // Around the Decode calls of one picture, for decoders that keep a state between them.
  virtual void StartDecoding() {}
  virtual void FinishDecoding() {}

  // Packs as much as the target has room for and answers the bytes written; 0 where nothing writes this compression.
  virtual std::size_t Encode(TSource, TTarget) { return 0; }
  virtual void StartEncoding() {}
  virtual void FinishEncoding() {}
};

// A decoder that can stop wherever the target is full and go on from there, so that a reader needs room for one row.
class TPiecewiseDecoder : public TDecoder {
 public:
  virtual void Restart() = 0;  // for other data

  // The next bytes; moves `source` past what has been used. Answers how many there were: fewer than the target holds
  // when the data have ended.
  virtual std::size_t DecodeNext(TSource& source, TTarget target) = 0;

  // All at once, from the beginning. Neither span moves.
  void Decode(TSource& source, TTarget& target) override {
    TSource rest = source;
    Restart();
    DecodeNext(rest, target);
  }
};
