#pragma once

#include <cstdint>
#include <vector>

// Keys of one index by their places in it: those that a condition selects.
class TKeyPlaces {
 public:
  // Keys side by side: as many as From stand before the first of them, and To up to the last one.
  struct TStretch {
    int From = 0, To = 0;
  };

  TKeyPlaces(int index_no, int key_size, int total) : index_no_(index_no), key_size_(key_size), total_(total) {}

  int IndexNo() const { return index_no_; }
  const std::vector<TStretch>& Stretches() const { return stretches_; }  // in order, none touches the next
  int Count() const;
  int CountOthers() const { return total_ - Count(); }
  std::int64_t BytesOf(int keys) const { return std::int64_t{keys} * key_size_; }

  // After any number of Adds, an Arrange or Invert.
  void Add(TStretch stretch) {
    if (stretch.From < stretch.To) stretches_.push_back(stretch);
  }
  void Arrange();
  void Invert();

 private:
  int index_no_, key_size_, total_;
  std::vector<TStretch> stretches_;
};
