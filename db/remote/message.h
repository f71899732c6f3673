#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "db/values/bytes.h"

// What every request and reply begins with.
struct RemoteMessageHeader {
  static constexpr int Size = 10;

  std::int32_t TotalLength = 0;
  std::uint16_t Code = 0;
  std::int32_t PayloadLength = 0;

  void ReadFrom(const void* stored);
  void WriteTo(void* stored) const;
};

// A request or a reply: a code and parameters, which are read in the order in which they were put. It is a value, so
// that a handler may send requests of its own while another one is under way.
//
// A parameter that is missing, or has not the size that is asked for, raises 15002.
class TRemoteMessage {
 public:
  explicit TRemoteMessage(std::uint16_t code = 0, std::string payload = {})
      : code_(code), payload_(std::move(payload)) {}

  std::uint16_t Code() const { return code_; }
  const std::string& Payload() const { return payload_; }
  std::string Frame(bool compressed) const;  // the bytes that travel: header and parameters

  TRemoteMessage& PutBytes(const void* data, std::size_t size);
  TRemoteMessage& PutText(std::string_view text) { return PutBytes(text.data(), text.size()); }
  TRemoteMessage& PutFlag(bool on) { return Put<std::uint8_t>(on); }
  template <class T, class TValue>
  TRemoteMessage& Put(TValue value) {
    const auto number = static_cast<T>(value);
    return PutBytes(&number, sizeof number);
  }

  std::size_t Remaining() const { return payload_.size() - position_; }
  std::string_view GetParam();                  // of any size; its bytes live as long as the message
  std::string_view GetParam(std::size_t size);  // of exactly this size
  void GetBytes(void* data, std::size_t size) { GetParam(size).copy(static_cast<char*>(data), size); }
  std::string GetText() {  // the first 255 characters, as many as a text has in the engine
    return std::string(GetParam().substr(0, 255));
  }
  bool GetFlag() { return Get<std::uint8_t>() != 0; }
  template <class T>
  T Get() {
    static_assert(std::is_arithmetic_v<T> && !std::is_same_v<T, bool>);
    return Load<T>(GetParam(sizeof(T)).data());
  }

 private:
  std::uint16_t code_;
  std::string payload_;
  std::size_t position_ = 0;
};

[[noreturn]] void RaiseDamagedReply();  // 15002
