#pragma once

#include <utility>

// Another value for the length of a block.
template <class T>
class TMeanwhile {
 public:
  TMeanwhile(T& variable, T value) : variable_(variable), before_(std::exchange(variable, value)) {}
  ~TMeanwhile() { variable_ = before_; }
  TMeanwhile(const TMeanwhile&) = delete;

 private:
  T& variable_;
  T before_;
};
