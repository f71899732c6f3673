#include "imaging/lzw_decoder.h"

#include <algorithm>
#include <cstring>

#include "platform/core/exceptions.h"

namespace {

constexpr unsigned MostCodeBits = 12;

// The code of `bits` bits that begins at that bit of the source.
template <bool HighestBitFirst>
unsigned CodeAt(TDecoder::TSource source, std::size_t bit, unsigned bits) {
  std::uint32_t window = 0;
  if (bit / 8 + 4 <= source.size())
    std::memcpy(&window, source.data() + bit / 8, 4);
  else
    for (std::size_t i = bit / 8; i < source.size(); ++i) window |= std::uint32_t{source[i]} << 8 * (i - bit / 8);
  if (HighestBitFirst) return __builtin_bswap32(window) << bit % 8 >> (32 - bits);
  return window >> bit % 8 & ((1U << bits) - 1);
}

}  // namespace

TLZWDecoder::TLZWDecoder(TKind kind, int root_bits) : kind_(kind), root_bits_(static_cast<unsigned>(root_bits)) {
  if (root_bits_ >= MostCodeBits) RaiseInvalidCode();  // no room in the table
  for (unsigned root = 0; root < 1U << root_bits_; ++root)
    strings_[root] = {root & 255, 0, 1, static_cast<std::uint8_t>(root)};
  TLZWDecoder::Restart();
}

void TLZWDecoder::RaiseInvalidCode() const {
  throw Exception(kind_ == lzGIF ? "GIF LZW: invalid opcode." : "TIF LZW: invalid opcode.");
}

void TLZWDecoder::Restart() {
  state_ = {};
  Clear(state_);
  piece_begin_ = piece_end_ = 0;
}

void TLZWDecoder::Clear(TState& state) const {
  state.CodeBits = root_bits_ + 1;
  state.FreeCode = (1U << root_bits_) + 2;  // behind the clear code and the end code
  state.OldCode = NoEntry;
}

inline void TLZWDecoder::Append(unsigned code, unsigned old_code, std::uint8_t byte) {
  const TString& old = strings_[old_code];
  const unsigned in_tail = old.Length % 8;
  strings_[code] = {(in_tail ? old.Tail : 0) | std::uint64_t{byte} << 8 * in_tail,
                    in_tail ? old.Head : static_cast<std::uint16_t>(old_code),
                    static_cast<std::uint16_t>(old.Length + 1), old.First};
}

// Answers the string's length; up to seven bytes behind it are overwritten.
inline std::size_t TLZWDecoder::Write(unsigned code, std::uint8_t* to) const {
  const TString* string = &strings_[code];
  const std::size_t length = string->Length;
  for (std::size_t at = (length - 1) / 8 * 8; at > 0; at -= 8, string = &strings_[string->Head])
    std::memcpy(to + at, &string->Tail, 8);
  std::memcpy(to, &string->Tail, 8);
  return length;
}

// Fills the piece with strings until it has `wanted` bytes or more, or the data end. Answers how many it has.
template <TLZWDecoder::TKind Kind>
std::size_t TLZWDecoder::Expand(TSource& source, std::size_t wanted) {
  constexpr unsigned grows_early = Kind == lzTIFF;
  const unsigned clear_code = 1U << root_bits_, end_code = clear_code + 1;
  const TSource packed = source;
  TState state = state_;  // a copy stays in registers while bytes are written
  std::size_t size = 0;
  while (size < wanted && state.Bit + state.CodeBits <= packed.size() * 8) {
    const unsigned code = CodeAt<Kind == lzTIFF>(packed, state.Bit, state.CodeBits);
    state.Bit += state.CodeBits;
    if (code == end_code) {
      state.Ended = true;
      break;
    }
    if (code == clear_code) {
      Clear(state);
      continue;
    }
    // The entry that this very code completes may be meant already.
    const bool completes = code == state.FreeCode && state.OldCode != NoEntry;
    if (code >= state.FreeCode && !completes) RaiseInvalidCode();
    if (state.OldCode != NoEntry && state.FreeCode < EntryCount) {
      Append(state.FreeCode, state.OldCode, strings_[completes ? state.OldCode : code].First);
      if (++state.FreeCode + grows_early >= 1U << state.CodeBits && state.CodeBits < MostCodeBits) ++state.CodeBits;
    }
    state.OldCode = code;
    size += Write(code, piece_.data() + size);
  }
  source = packed.subspan(state.Bit / 8);
  state.Bit %= 8;
  state_ = state;
  return size;
}

std::size_t TLZWDecoder::DecodeNext(TSource& source, TTarget target) {
  std::size_t done = 0;
  while (done < target.size()) {
    if (piece_begin_ == piece_end_) {
      if (state_.Ended) break;
      const std::size_t wanted = std::min(target.size() - done, PieceSize);
      piece_end_ = kind_ == lzGIF ? Expand<lzGIF>(source, wanted) : Expand<lzTIFF>(source, wanted);
      piece_begin_ = 0;
      if (piece_end_ == 0) break;
    }
    const std::size_t count = std::min(target.size() - done, piece_end_ - piece_begin_);
    std::memcpy(target.data() + done, piece_.data() + piece_begin_, count);
    piece_begin_ += count;
    done += count;
  }
  return done;
}
