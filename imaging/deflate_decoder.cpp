/*
 * Wraps zlib's inflate for data that may come in pieces. StartDecoding opens a stream, each Decode
 * call continues it and moves both spans past what was used, and FinishDecoding closes it. Decode
 * keeps zlib's result for the caller to examine, while failures to start or finish raise an
 * Exception.
 */
#include "imaging/deflate_decoder.h"

#include <algorithm>
#include <limits>

#define ZLIB_CONST
#include <zlib.h>

#include "platform/core/exceptions.h"

// The header has its own copies of zlib's numbers; the build stops if they ever differ.
static_assert(TLZ77Decoder::PartialFlush == Z_PARTIAL_FLUSH && TLZ77Decoder::FinishFlush == Z_FINISH);
static_assert(TLZ77Decoder::StreamEnd == Z_STREAM_END && TLZ77Decoder::Starved == Z_BUF_ERROR);

namespace {

void Check(int result) {
  if (result < 0) throw Exception("LZ77 decompression error.");
}

// zlib counts in uInt, which can be narrower than size_t. What is beyond the limit stays in the
// caller's span for the next call.
uInt Limited(std::size_t size) {
  return static_cast<uInt>(std::min<std::size_t>(size, std::numeric_limits<uInt>::max()));
}

}  // namespace

TLZ77Decoder::TLZ77Decoder(int inflate_flush) : stream_(std::make_unique<z_stream>()), inflate_flush_(inflate_flush) {}

TLZ77Decoder::~TLZ77Decoder() { inflateEnd(stream_.get()); }  // harmless where it has been done

void TLZ77Decoder::StartDecoding() {
  // Frees what an unfinished picture left behind; on a stream that was never opened it only
  // returns an error, which is ignored here.
  inflateEnd(stream_.get());
  Check(inflateInit(stream_.get()));
}

void TLZ77Decoder::FinishDecoding() { Check(inflateEnd(stream_.get())); }

void TLZ77Decoder::Decode(TSource& source, TTarget& target) {
  stream_->next_in = source.data();
  stream_->avail_in = Limited(source.size());
  stream_->next_out = target.data();
  stream_->avail_out = Limited(target.size());
  inflate_result_ = inflate(stream_.get(), inflate_flush_);
  source = source.subspan(static_cast<std::size_t>(stream_->next_in - source.data()));
  target = target.subspan(static_cast<std::size_t>(stream_->next_out - target.data()));
}

std::size_t TLZ77Decoder::AvailIn() const { return stream_->avail_in; }
std::size_t TLZ77Decoder::AvailOut() const { return stream_->avail_out; }
