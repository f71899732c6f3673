/*
 * Unpacks run-length data for several formats with one engine, and packs it for Targa. DecodeNext
 * fills the target piece by piece; when a packet is used up, StartPacket has the format's
 * ReadHeader take the next header and keeps the pixel of a run. What is left of a packet stays in
 * the object between calls, so a target may end anywhere, even inside a pixel. Restart must come
 * before unrelated data.
 */
#include "imaging/run_length_decoders.h"

#include <algorithm>
#include <cstring>

namespace {

int TakeByte(TDecoder::TSource& source) {
  const int byte = source.front();
  source = source.subspan(1);
  return byte;
}

// Rounds up to whole bytes: 15 bits give 16 / 8 = 2. Other depths give 0, at which decoding and
// encoding stop at once.
std::size_t TargaPixelSize(int bits) {
  const bool known = bits == 8 || bits == 15 || bits == 16 || bits == 24 || bits == 32;
  return known ? static_cast<std::size_t>(bits + 1) / 8 : 0;
}

}  // namespace

bool TRunLengthDecoder::StartPacket(TSource& source) {
  if (ended_ || source.empty() || pixel_size_ == 0) return false;
  const TPacket packet = ReadHeader(source);
  run_ = packet.Kind == TPacket::Run;
  // A run whose pixel is cut off counts as the end, and ended_ holds until Restart.
  ended_ = packet.Kind == TPacket::End || (run_ && source.size() < pixel_size_);
  if (ended_) return false;
  if (run_) {
    std::copy_n(source.data(), pixel_size_, pixel_.data());
    source = source.subspan(pixel_size_);
  }
  // May be 0, as a header can announce no pixels; DecodeNext then just asks for the next packet.
  left_ = static_cast<std::size_t>(packet.Count) * pixel_size_;
  return true;
}

void TRunLengthDecoder::Repeat(TTarget target) const {
  if (pixel_size_ == 1) return std::fill(target.begin(), target.end(), pixel_[0]);
  // left_ still includes this piece, so it tells the place within the pixel: with 3-byte pixels
  // and 7 bytes left, 7 % 3 = 1 byte of the current pixel is due, and writing goes on at byte 2.
  std::size_t at = (pixel_size_ - left_ % pixel_size_) % pixel_size_;
  for (std::uint8_t& byte : target) {
    byte = pixel_[at];
    if (++at == pixel_size_) at = 0;
  }
}

std::size_t TRunLengthDecoder::DecodeNext(TSource& source, TTarget target) {
  std::size_t done = 0;
  while (done < target.size() && (left_ > 0 || StartPacket(source))) {
    std::size_t count = std::min(left_, target.size() - done);
    if (run_) {
      Repeat(target.subspan(done, count));
    } else {
      if (source.empty()) break;
      count = std::min(count, source.size());
      std::memcpy(target.data() + done, source.data(), count);
      source = source.subspan(count);
    }
    left_ -= count;
    done += count;
  }
  return done;
}

// --- Targa -------------------------------------------------------------------------------------------------

TTargaRLEDecoder::TTargaRLEDecoder(int bits_per_pixel) : TRunLengthDecoder(TargaPixelSize(bits_per_pixel)) {}

auto TTargaRLEDecoder::ReadHeader(TSource& source) const -> TPacket {
  const int header = TakeByte(source);
  return {header & 0x80 ? TPacket::Run : TPacket::Literal, (header & 0x7F) + 1};
}

// Equal neighbours make a run, others a literal that stops before the next equal pair. One-byte
// pixels A A A B C C become 82 A 00 B 81 C, with the headers in hex. A packet that does not fit
// the target whole is left out and ends the work.
std::size_t TTargaRLEDecoder::Encode(TSource source, TTarget target) {
  const std::size_t size = PixelSize();
  const auto like_next = [&](std::size_t i) {
    return std::memcmp(&source[i * size], &source[(i + 1) * size], size) == 0;
  };
  std::size_t stored = 0;
  while (size > 0 && source.size() >= size) {
    const std::size_t left = source.size() / size;
    const bool run = left > 1 && like_next(0);
    std::size_t count = 1;
    if (run)
      while (count < 128 && count < left && like_next(count - 1)) ++count;
    else
      while (count < 128 && count + 1 < left && !like_next(count)) ++count;

    const std::size_t bytes = run ? size : count * size;
    if (stored + 1 + bytes > target.size()) break;
    target[stored] = static_cast<std::uint8_t>((count - 1) | (run ? 0x80 : 0));
    std::memcpy(&target[stored + 1], source.data(), bytes);
    stored += 1 + bytes;
    source = source.subspan(count * size);
  }
  return stored;
}

// --- The others --------------------------------------------------------------------------------------------

auto TPackbitsRLEDecoder::ReadHeader(TSource& source) const -> TPacket {
  const int header = static_cast<std::int8_t>(TakeByte(source));
  if (header == -128) return {TPacket::Literal, 0};
  return header < 0 ? TPacket{TPacket::Run, 1 - header} : TPacket{TPacket::Literal, header + 1};
}

auto TPCXRLEDecoder::ReadHeader(TSource& source) const -> TPacket {
  if (source.front() < 0xC0) return {TPacket::Literal, 1};  // a byte that stands for itself
  return {TPacket::Run, TakeByte(source) & 0x3F};
}

auto TSGIRLEDecoder::ReadHeader(TSource& source) const -> TPacket {
  if (source.size() < PixelSize()) return {TPacket::End};
  source = source.subspan(PixelSize() - 1);  // as wide as a sample; its low byte counts
  const int header = TakeByte(source), count = header & 0x7F;
  return {count == 0 ? TPacket::End : header & 0x80 ? TPacket::Literal : TPacket::Run, count};
}

auto TCUTRLEDecoder::ReadHeader(TSource& source) const -> TPacket {
  const int header = TakeByte(source);
  return {header == 0 ? TPacket::End : header & 0x80 ? TPacket::Run : TPacket::Literal, header & 0x7F};
}

std::size_t TCUTRLEDecoder::DecodeRow(TSource& source, TTarget target) {
  Restart();
  source = source.subspan(std::min<std::size_t>(source.size(), 2));
  const std::size_t written = DecodeNext(source, target);
  // A full target can leave packets and the end mark unread; draining them puts source at the next
  // row.
  for (std::uint8_t surplus[128]; !Ended() && DecodeNext(source, surplus) > 0;) continue;
  return written;
}

auto TPSPRLEDecoder::ReadHeader(TSource& source) const -> TPacket {
  const int header = TakeByte(source);
  // The count is stored as it is: 0x83 repeats 3 times, where Targa would repeat 4.
  return {header & 0x80 ? TPacket::Run : TPacket::Literal, header & 0x7F};
}

auto TRLADecoder::ReadHeader(TSource& source) const -> TPacket {
  // The signs mean the reverse of PackBits: -3 announces 3 pixels to copy, 2 announces 3 repeats.
  const int header = static_cast<std::int8_t>(TakeByte(source));
  return header < 0 ? TPacket{TPacket::Literal, -header} : TPacket{TPacket::Run, header + 1};
}
