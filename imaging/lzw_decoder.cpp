#include "imaging/lzw_decoder.h"

#include <algorithm>
#include <numeric>

#include "platform/core/exceptions.h"

void TLZWDecoder::Clear() {
  code_bits_ = root_bits_ + 1;
  free_ = (1 << root_bits_) + 2;  // behind the clear code and the end code
  old_ = kNone;
}

// The string of a code, as far as there is room. Answers how much that was.
std::size_t TLZWDecoder::Write(int code, TTarget target) const {
  const std::size_t length = length_[static_cast<std::size_t>(code)];
  for (std::size_t i = length; i-- > 0; code = prefix_[static_cast<std::size_t>(code)])
    if (i < target.size()) target[i] = last_[static_cast<std::size_t>(code)];
  return std::min(length, target.size());
}

void TLZWDecoder::Decode(const TKind& kind, TSource source, TTarget target) {
  if (kind.root_bits > 11) throw Exception(kind.error);  // no room in the table
  root_bits_ = kind.root_bits;
  const int clear_code = 1 << root_bits_, end_code = clear_code + 1;
  const auto roots = static_cast<std::size_t>(clear_code);
  std::iota(last_.begin(), last_.begin() + clear_code, std::uint8_t{0});
  std::copy_n(last_.begin(), roots, first_.begin());
  std::fill_n(length_.begin(), roots, std::uint16_t{1});
  Clear();

  std::uint32_t waiting = 0;
  int bits = 0;
  for (const std::uint8_t byte : source) {
    waiting = kind.highest_bit_first ? waiting << 8 | byte : waiting | std::uint32_t{byte} << bits;
    bits += 8;
    while (bits >= code_bits_) {
      const std::uint32_t mask = (std::uint32_t{1} << code_bits_) - 1;
      bits -= code_bits_;
      const int code = static_cast<int>((kind.highest_bit_first ? waiting >> bits : waiting) & mask);
      if (!kind.highest_bit_first) waiting >>= code_bits_;

      if (code == end_code || target.empty()) return;
      if (code == clear_code) {
        Clear();
        continue;
      }
      // The entry that this very code completes may be meant already. A full table stays as it is until it is cleared.
      const bool completes = code == free_ && old_ != kNone;
      if (code >= free_ && !completes) throw Exception(kind.error);
      if (old_ != kNone && free_ < kEntries) {
        const auto entry = static_cast<std::size_t>(free_), old = static_cast<std::size_t>(old_);
        prefix_[entry] = static_cast<std::uint16_t>(old_);
        length_[entry] = static_cast<std::uint16_t>(length_[old] + 1);
        first_[entry] = first_[old];
        last_[entry] = first_[completes ? old : static_cast<std::size_t>(code)];
        if (++free_ + kind.grows_early >= 1 << code_bits_ && code_bits_ < 12) ++code_bits_;
      }
      old_ = code;
      target = target.subspan(Write(code, target));
    }
  }
}

void TGIFLZWDecoder::Decode(TSource& source, TTarget& target) {
  TLZWDecoder::Decode({min_code_size_, false, 0, "GIF LZW: invalid opcode."}, source, target);
}

void TTIFFLZWDecoder::Decode(TSource& source, TTarget& target) {
  TLZWDecoder::Decode({8, true, 1, "TIF LZW: invalid opcode."}, source, target);
}
