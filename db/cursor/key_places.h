#pragma once

#include <cstdint>
#include <vector>

// The keys that a condition selects, by their places in one index.
class TKeyPlaces {
 public:
  // Keys side by side. From is the number of keys before the first of them, To the number up to the last one.
  struct TStretch {
    int From = 0, To = 0;
  };

  TKeyPlaces(int index_no, int key_size, int total) : index_no_(index_no), key_size_(key_size), total_(total) {}

  int IndexNo() const { return index_no_; }
  const std::vector<TStretch>& Stretches() const { return stretches_; }  // in order, with other keys between them
  int Count() const;
  int CountOthers() const { return total_ - Count(); }
  std::int64_t BytesOf(int keys) const { return std::int64_t{keys} * key_size_; }

  // Stretches may be added in any order. Arrange or Invert must follow before anything else is asked.
  void Add(TStretch stretch) {
    if (stretch.From < stretch.To) stretches_.push_back(stretch);
  }
  void Arrange();
  void Invert();

 private:
  int index_no_, key_size_, total_;
  std::vector<TStretch> stretches_;
};
