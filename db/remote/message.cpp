/*
 * Turns requests and replies into bytes and back. Each parameter is stored as a four-byte length
 * with its bytes behind it, so GetParam can walk the payload by moving position_ and check each
 * length before stepping over it. Frame puts the header in front and, if asked, compresses the
 * payload but not the header.
 */
#include "db/remote/message.h"

#include <limits>

#include "db/storage/buffer_codec.h"
#include "db/values/engine_error.h"

namespace {

constexpr std::size_t MostPayload = std::numeric_limits<std::int32_t>::max() / 2;

}  // namespace

void RaiseDamagedReply() { RaiseEngineError(ENGINE_UNCOMPRESS); }

void RemoteMessageHeader::ReadFrom(const void* stored) {
  const auto* at = static_cast<TConstBytes>(stored);
  TotalLength = Load<std::int32_t>(at);
  Code = Load<std::uint16_t>(at + 4);
  PayloadLength = Load<std::int32_t>(at + 6);
}

void RemoteMessageHeader::WriteTo(void* stored) const {
  auto* at = static_cast<TBytes>(stored);
  Store<std::int32_t>(at, TotalLength);
  Store<std::uint16_t>(at + 4, Code);
  Store<std::int32_t>(at + 6, PayloadLength);
}

std::string TRemoteMessage::Frame(bool compressed) const {
  std::string frame(RemoteMessageHeader::Size, '\0');
  if (compressed) {
    const std::vector<std::uint8_t> packed = CompressBuffer(payload_.data(), payload_.size());
    frame.append(reinterpret_cast<const char*>(packed.data()), packed.size());
  } else {
    frame += payload_;
  }
  // Both lengths are taken after packing, so they count the bytes that travel: 20 packed bytes
  // give a TotalLength of 30 and a PayloadLength of 20.
  const auto length = static_cast<std::int32_t>(frame.size());
  RemoteMessageHeader{length, code_, length - RemoteMessageHeader::Size}.WriteTo(frame.data());
  return frame;
}

TRemoteMessage& TRemoteMessage::PutBytes(const void* data, std::size_t size) {
  if (payload_.size() + size > MostPayload) RaiseEngineError(ENGINE_OSENOMEM);
  char count[4];
  Store<std::int32_t>(count, static_cast<std::int32_t>(size));
  payload_.append(count, sizeof count);
  if (size > 0) payload_.append(static_cast<const char*>(data), size);
  return *this;
}

std::string_view TRemoteMessage::GetParam() {
  if (Remaining() < 4) RaiseDamagedReply();
  const std::size_t size = Load<std::uint32_t>(&payload_[position_]);
  // The check above leaves at least 4 bytes, so the subtraction cannot wrap. Read as unsigned, a
  // negative length is huge and is refused here too.
  if (size > Remaining() - 4) RaiseDamagedReply();
  position_ += 4 + size;
  return std::string_view(payload_).substr(position_ - size, size);
}

std::string_view TRemoteMessage::GetParam(std::size_t size) {
  const std::string_view param = GetParam();
  if (param.size() != size) RaiseDamagedReply();
  return param;
}
