/*
 * Checks that packing and scrambling can be undone and that damaged, cut off or oversized streams
 * raise the right error. UncompressError turns the exception into its code, with 0 for success.
 */
#include "db/storage/buffer_codec.h"

#include <string>

#include <gtest/gtest.h>

#include "db/values/engine_error.h"

namespace {

int UncompressError(const std::vector<std::uint8_t>& packed, std::size_t most = 1 << 20) {
  try {
    DecompressBuffer(packed.data(), packed.size(), most);
  } catch (const EEngineError& error) {
    return error.ErrorCode;
  }
  return 0;
}

TEST(BufferCodec, CompressesAndBack) {
  for (std::size_t size : {0, 1, 255, 100'000}) {
    std::vector<std::uint8_t> data(size);
    for (std::size_t i = 0; i < size; ++i) data[i] = static_cast<std::uint8_t>(i / 1000);
    const std::vector<std::uint8_t> packed = CompressBuffer(data.data(), size);
    EXPECT_EQ(DecompressBuffer(packed.data(), packed.size()), data);
    // The limit equals the size of the data, so the stream's end must be recognised without
    // exceeding it.
    EXPECT_EQ(DecompressBuffer(packed.data(), packed.size(), size), data) << "just enough room";
  }
}

TEST(BufferCodec, RefusesWhatIsDamagedOrTooLarge) {
  const std::string text(100'000, 'a');
  std::vector<std::uint8_t> packed = CompressBuffer(text.data(), text.size());
  EXPECT_EQ(UncompressError(packed), 0);
  EXPECT_EQ(UncompressError(packed, text.size() - 1), ENGINE_UNCOMPRESS);
  // A zlib stream ends with a checksum of four bytes. Cutting three leaves the text whole, but the
  // end is not reached.
  EXPECT_EQ(UncompressError({packed.begin(), packed.end() - 3}), ENGINE_UNCOMPRESS);
  EXPECT_EQ(UncompressError({}), ENGINE_UNCOMPRESS);
  packed[packed.size() / 2] ^= 0x55;
  EXPECT_EQ(UncompressError(packed), ENGINE_UNCOMPRESS);
}

TEST(BufferCodec, ScramblesAndBack) {
  std::string text(65537, 'a');
  EncryptBuffer(text.data(), 3, 0x10, 0x01);
  // The first two bytes are combined with 0x11, which turns 'a' into 'p'. The fourth lies behind
  // the given size and stays.
  EXPECT_EQ(text.substr(0, 4),
            "pp\x8C"
            "a");
  DecryptBuffer(text.data(), 3, 0x10, 0x01);
  EXPECT_EQ(text, std::string(65537, 'a'));

  EncryptBuffer(text.data(), 65536, 7, 9);
  EXPECT_EQ(text, std::string(65537, 'a')) << "stored plainly";
  EncryptBuffer(text.data(), 65537, 7, 9);
  // At 65536 the step is 0 again, so 'a' is combined with 7 ^ 9 = 14.
  EXPECT_NE(text[65536], 'a');
}

}  // namespace
