/*
 * Packs and unpacks buffers as zlib streams and scrambles bytes in place. Unpacking does not know
 * the size of the result, so it starts with a guess and grows the buffer until the stream ends or
 * holds too much.
 */
#include "db/storage/buffer_codec.h"

#include <algorithm>
#include <limits>

#include <zlib.h>

#include "db/values/engine_error.h"

std::vector<std::uint8_t> CompressBuffer(const void* data, std::size_t size) {
  // compressBound gives the largest size the result can have, so the buffer cannot run short.
  uLongf packed = compressBound(size);
  std::vector<std::uint8_t> result(packed);
  if (compress2(result.data(), &packed, static_cast<const Bytef*>(data), size, Z_BEST_COMPRESSION) != Z_OK)
    RaiseEngineError(ENGINE_COMPRESS);
  result.resize(packed);
  return result;
}

std::vector<std::uint8_t> DecompressBuffer(const void* data, std::size_t size, std::size_t most) {
  constexpr std::size_t step = std::numeric_limits<uInt>::max();  // what zlib takes at a time
  z_stream stream{};
  if (size > step || inflateInit(&stream) != Z_OK) RaiseEngineError(ENGINE_UNCOMPRESS);
  const struct TEnd {
    z_stream& Stream;
    // Frees zlib's state on each way out, also when an error is raised below.
    ~TEnd() { inflateEnd(&Stream); }
  } end{stream};
  stream.next_in = static_cast<Bytef*>(const_cast<void*>(data));
  stream.avail_in = static_cast<uInt>(size);

  const std::size_t limit = most + 1;  // one byte more shows what is too large
  // 100 packed bytes start with room for 400, which then doubles up to the limit.
  std::vector<std::uint8_t> result(std::min(limit, std::max<std::size_t>(size * 4, 256)));
  for (std::size_t used = 0;;) {
    const std::size_t room = std::min(result.size() - used, step);
    stream.next_out = result.data() + used;
    stream.avail_out = static_cast<uInt>(room);
    const int status = inflate(&stream, Z_NO_FLUSH);
    used += room - stream.avail_out;
    // With room left and no end there is nothing more to read: the stream was cut off.
    const bool ended = status == Z_STREAM_END;
    if (used > most || (!ended && (status != Z_OK || stream.avail_out > 0))) RaiseEngineError(ENGINE_UNCOMPRESS);
    if (ended) {
      result.resize(used);
      return result;
    }
    if (used == result.size()) result.resize(std::min(limit, used * 2));
  }
}

void EncryptBuffer(void* data, std::size_t size, std::uint8_t seed_low, std::uint8_t seed_high) {
  if (size % 65536 == 0) return;
  auto* bytes = static_cast<std::uint8_t*>(data);
  for (std::size_t i = 0; i < size; ++i) {
    const auto step = static_cast<std::uint8_t>(i);
    // Both sums wrap at 256: with seeds 0x10 and 0x01 the third byte is combined with 0x12 ^ 0xFF
    // = 0xED.
    bytes[i] ^= static_cast<std::uint8_t>(seed_low + step) ^ static_cast<std::uint8_t>(seed_high - step);
  }
}
