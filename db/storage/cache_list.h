#pragma once

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <utility>
#include <vector>

// The cache of one table file: numbered things of one size, such as records or BLOB blocks.
//
// Whoever uses an entry holds a TPin on it; a pinned entry is never given to another number. Entries that nobody holds
// wait in one of two lists: the unchanged ones, of which the least recently used is taken for the next number, and the
// changed ones, which stay until they are written. An entry that is dropped while somebody holds it lives on, unknown
// to the cache, until the last pin is gone.

template <class T>
class TCacheList;

// T derives from it and takes its size in the constructor.
template <class T>
class TCacheEntry {
 public:
  TCacheEntry() = default;
  TCacheEntry(const TCacheEntry&) = delete;
  TCacheEntry& operator=(const TCacheEntry&) = delete;

  std::int32_t GetNumber() const { return number_; }
  int GetPinCount() const { return pins_; }

  // The contents differ from the file's. A cached entry has to be pinned while it is changed.
  bool IsDirty() const { return dirty_; }
  void MarkDirty() {
    assert(!cache_ || pins_ > 0);
    dirty_ = true;
  }

 private:
  friend class TCacheList<T>;
  std::int32_t number_ = 0;
  int pins_ = 0;
  bool dirty_ = false;
  TCacheList<T>* cache_ = nullptr;  // null: dropped, or never in a cache
  T* newer_ = nullptr;
  T* older_ = nullptr;
  T* next_in_bucket_ = nullptr;
};

// Holds a cached entry, or nothing.
template <class T>
class TPin {
 public:
  TPin() = default;
  explicit TPin(T* entry) : entry_(entry) { if (entry_) TCacheList<T>::Hold(*entry_); }
  TPin(TPin&& other) noexcept : entry_(std::exchange(other.entry_, nullptr)) {}
  TPin& operator=(TPin&& other) noexcept {
    std::swap(entry_, other.entry_);
    other.Release();
    return *this;
  }
  ~TPin() { Release(); }

  void Release() { if (T* entry = std::exchange(entry_, nullptr)) TCacheList<T>::LetGo(*entry); }

  explicit operator bool() const { return entry_ != nullptr; }
  T* operator->() const { return entry_; }
  T& operator*() const { return *entry_; }
  T* Get() const { return entry_; }

 private:
  T* entry_ = nullptr;
};

template <class T>
class TCacheList {
 public:
  TCacheList() = default;
  TCacheList(const TCacheList&) = delete;
  TCacheList& operator=(const TCacheList&) = delete;
  ~TCacheList() { Reset(0, 0); }

  // Empties the cache and prepares it for other entries.
  void Reset(int capacity, int entry_size) {
    DropAll();
    for (T* spare : spare_) delete spare;
    spare_.clear();
    capacity_ = capacity;
    entry_size_ = entry_size;
  }

  int GetCount() const { return count_; }
  int GetCapacity() const { return capacity_; }
  int GetEntrySize() const { return entry_size_; }

  // Null: it is not cached.
  T* Find(std::int32_t number) const {
    if (buckets_.empty()) return nullptr;
    T* entry = buckets_[Bucket(number)];
    while (entry && entry->number_ != number) entry = entry->next_in_bucket_;
    return entry;
  }

  // Whether `more` entries can be added while it holds at most `most`. Otherwise write the changed ones, or let it
  // Grow.
  bool HasRoom(int more, int most) const { return std::max(0, most - count_) + unchanged_.Count >= more; }
  bool HasRoom(int more) const { return HasRoom(more, capacity_); }
  void Grow(int more) { capacity_ = std::max(capacity_, count_ - unchanged_.Count + more); }

  // An entry for a number that is not cached yet, unchanged. Its contents are left over from another number. From
  // `most` entries on, the least recently used unchanged one is taken.
  T& Add(std::int32_t number, int most) {
    T* entry = unchanged_.Oldest;
    if (count_ < most || !entry) {
      entry = NewEntry();
    } else {
      unchanged_.Remove(*entry);
      Forget(*entry);
    }
    if (static_cast<std::size_t>(count_) >= buckets_.size()) Rehash();
    entry->number_ = number;
    entry->cache_ = this;
    T*& bucket = buckets_[Bucket(number)];
    entry->next_in_bucket_ = bucket;
    bucket = entry;
    ++count_;
    unchanged_.Add(*entry);
    return *entry;
  }

  T& Add(std::int32_t number) { return Add(number, capacity_); }

  // The changed entries that nobody holds, by number. Valid until the next call of anything else but Written.
  const std::vector<T*>& Changed() {
    const auto by_number = [](const T* a, const T* b) { return a->number_ < b->number_; };
    work_.clear();
    for (T* entry = changed_.Oldest; entry; entry = entry->newer_) work_.push_back(entry);
    if (!std::is_sorted(work_.begin(), work_.end(), by_number)) std::sort(work_.begin(), work_.end(), by_number);
    return work_;
  }

  // The file holds this one of the Changed entries now.
  void Written(T& entry) {
    changed_.Remove(entry);
    entry.dirty_ = false;
    unchanged_.Add(entry);
  }

  // Forgets every entry without writing it.
  void DropAll() {
    for (T*& bucket : buckets_) {
      for (T* entry = std::exchange(bucket, nullptr); entry;) {
        T* next = entry->next_in_bucket_;
        entry->cache_ = nullptr;
        entry->dirty_ = false;
        if (entry->pins_ == 0) spare_.push_back(entry);
        entry = next;
      }
    }
    count_ = 0;
    changed_ = unchanged_ = {};
  }

  // Back to a capacity, as far as unchanged entries allow it.
  void Trim(int capacity) {
    while (count_ > capacity && unchanged_.Oldest) {
      T* entry = unchanged_.Oldest;
      unchanged_.Remove(*entry);
      Forget(*entry);
      delete entry;
    }
    while (!spare_.empty() && static_cast<int>(spare_.size()) + count_ > capacity) {
      delete spare_.back();
      spare_.pop_back();
    }
    capacity_ = std::max(capacity, count_);
  }

 private:
  friend class TPin<T>;

  struct TList {
    T* Newest = nullptr;
    T* Oldest = nullptr;
    int Count = 0;

    void Add(T& entry) {
      entry.newer_ = nullptr;
      entry.older_ = Newest;
      (Newest ? Newest->newer_ : Oldest) = &entry;
      Newest = &entry;
      ++Count;
    }
    void Remove(T& entry) {
      (entry.newer_ ? entry.newer_->older_ : Newest) = entry.older_;
      (entry.older_ ? entry.older_->newer_ : Oldest) = entry.newer_;
      --Count;
    }
  };

  TList& ListOf(const T& entry) { return entry.dirty_ ? changed_ : unchanged_; }

  static void Hold(T& entry) {
    if (entry.pins_++ == 0 && entry.cache_) entry.cache_->ListOf(entry).Remove(entry);
  }

  static void LetGo(T& entry) {
    if (--entry.pins_ > 0) return;
    if (entry.cache_)
      entry.cache_->ListOf(entry).Add(entry);
    else
      delete &entry;
  }

  T* NewEntry() {
    if (spare_.empty()) return new T(entry_size_);
    T* entry = spare_.back();
    spare_.pop_back();
    return entry;
  }

  std::size_t Bucket(std::int32_t number) const {
    const auto bits = static_cast<std::uint32_t>(number);
    return (bits ^ (bits >> 15) * 0x9E3779B1u) & (buckets_.size() - 1);  // neighbours lie side by side
  }

  void Forget(T& entry) {
    T** link = &buckets_[Bucket(entry.number_)];
    while (*link != &entry) link = &(*link)->next_in_bucket_;
    *link = entry.next_in_bucket_;
    --count_;
  }

  void Rehash() {
    std::vector<T*> old(std::max<std::size_t>(64, buckets_.size() * 2));
    old.swap(buckets_);
    for (T* entry : old) {
      while (entry) {
        T* next = entry->next_in_bucket_;
        T*& bucket = buckets_[Bucket(entry->number_)];
        entry->next_in_bucket_ = bucket;
        bucket = entry;
        entry = next;
      }
    }
  }

  int capacity_ = 0, entry_size_ = 0, count_ = 0;
  TList unchanged_, changed_;
  std::vector<T*> buckets_;  // a power of two
  std::vector<T*> spare_, work_;
};
