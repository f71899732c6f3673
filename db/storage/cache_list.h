#pragma once

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <utility>
#include <vector>

// The cache of one table file: numbered things of one size, such as records or BLOB blocks.
//
// Whoever uses an entry holds a TPin on it; a pinned entry is never given to another number. There are two lists: the
// unchanged entries, of which one that has not been used for long is taken for the next number, and the changed ones,
// which stay until they are written. An entry that is dropped while somebody holds it lives on, unknown to the cache,
// until the last pin is gone.
//
// Using an unchanged entry only marks it: moving it to the end of its list would touch two more, and most of the time
// of a read from the cache goes into waiting for memory.

template <class T>
class TCacheList;

// Writes things of one size, which come in the order of their numbers: neighbours together, at most `most` bytes at a
// time. `copy(thing, bytes)` puts one into the buffer, `write(first, bytes, size)` writes them from the first one on,
// `written(thing)` is told of each when that has succeeded.
template <class TThings, class TCopy, class TWrite, class TWritten>
void WriteNeighbours(const TThings& things, std::size_t size, std::size_t most, std::vector<std::uint8_t>& buffer,
                     const TCopy& copy, const TWrite& write, const TWritten& written) {
  for (std::size_t first = 0, end; first < things.size(); first = end) {
    end = first + 1;
    while (end < things.size() && (end - first + 1) * size <= most &&
           things[end]->GetNumber() == things[end - 1]->GetNumber() + 1)
      ++end;
    if (buffer.size() < size * (end - first)) buffer.resize(size * (end - first));
    for (std::size_t i = first; i < end; ++i) copy(*things[i], &buffer[size * (i - first)]);
    write(*things[first], buffer.data(), static_cast<int>(size * (end - first)));
    for (std::size_t i = first; i < end; ++i) written(*things[i]);
  }
}

// T derives from it and takes its size in the constructor.
template <class T>
class TCacheEntry {
 public:
  TCacheEntry() = default;
  TCacheEntry(const TCacheEntry&) = delete;
  TCacheEntry& operator=(const TCacheEntry&) = delete;

  std::int32_t GetNumber() const { return number_; }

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
  bool in_unchanged_ = false;       // among the unchanged ones; it may be dirty until a pin of it is let go
  bool recent_ = false;             // since it was last considered for another number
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
  explicit TPin(T* entry) : entry_(entry) {
    if (entry_) TCacheList<T>::Hold(*entry_);
  }
  TPin(TPin&& other) noexcept : entry_(std::exchange(other.entry_, nullptr)) {}
  TPin& operator=(TPin&& other) noexcept {
    std::swap(entry_, other.entry_);
    other.Release();
    return *this;
  }
  ~TPin() { Release(); }

  void Release() {
    if (T* entry = std::exchange(entry_, nullptr)) TCacheList<T>::LetGo(*entry);
  }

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
  bool HasRoom(int more, int most) const { return std::max(0, most - count_) + FreeCount() >= more; }
  bool HasRoom(int more) const { return HasRoom(more, capacity_); }
  void Grow(int more) { capacity_ = std::max(capacity_, count_ - FreeCount() + more); }

  // An entry for a number that is not cached yet, unchanged. Its contents are left over from another number. From
  // `most` entries on, an unchanged one that was not used lately is taken.
  T& Add(std::int32_t number, int most) {
    T* entry = count_ < most || FreeCount() == 0 ? NewEntry() : TakeOld();
    if (static_cast<std::size_t>(count_) >= buckets_.size()) Rehash();
    entry->number_ = number;
    entry->cache_ = this;
    T*& bucket = buckets_[Bucket(number)];
    entry->next_in_bucket_ = bucket;
    bucket = entry;
    ++count_;
    entry->recent_ = true;  // or it would be the next to go
    List(*entry);
    return *entry;
  }

  T& Add(std::int32_t number) { return Add(number, capacity_); }

  // The changed entries by number: those that nobody holds, or all. Valid until the next call of anything else but
  // Written.
  const std::vector<T*>& Changed(bool held_too = false) {
    const auto by_number = [](const T* a, const T* b) { return a->number_ < b->number_; };
    work_.clear();
    for (T* entry = changed_.Oldest; entry; entry = entry->newer_)
      if (held_too || entry->pins_ == 0) work_.push_back(entry);
    if (!std::is_sorted(work_.begin(), work_.end(), by_number)) std::sort(work_.begin(), work_.end(), by_number);
    return work_;
  }

  // The file holds this one of the Changed entries now.
  void Written(T& entry) {
    changed_.Remove(entry);
    entry.dirty_ = false;
    List(entry);
    if (entry.pins_ > 0) ++held_;
  }

  // Forgets every entry without writing it.
  void DropAll() {
    for (T*& bucket : buckets_) {
      for (T* entry = std::exchange(bucket, nullptr); entry;) {
        T* next = entry->next_in_bucket_;
        entry->cache_ = nullptr;
        entry->dirty_ = entry->in_unchanged_ = false;
        if (entry->pins_ == 0) spare_.push_back(entry);
        entry = next;
      }
    }
    count_ = held_ = 0;
    changed_ = unchanged_ = {};
  }

  // Back to a capacity, as far as unchanged entries allow it.
  void Trim(int capacity) {
    while (count_ > capacity && FreeCount() > 0) delete TakeOld();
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

  // Unchanged entries that nobody holds.
  int FreeCount() const { return unchanged_.Count - held_; }

  void List(T& entry) {
    entry.in_unchanged_ = true;
    unchanged_.Add(entry);
  }
  void Unlist(T& entry) {
    entry.in_unchanged_ = false;
    unchanged_.Remove(entry);
  }

  static void Hold(T& entry) {
    if (entry.pins_++ == 0 && entry.in_unchanged_) ++entry.cache_->held_;
  }

  static void LetGo(T& entry) {
    const bool last = --entry.pins_ == 0;
    if (!entry.cache_) {
      if (last) delete &entry;
      return;
    }
    entry.recent_ = true;
    if (!entry.in_unchanged_ || !(last || entry.dirty_)) return;
    --entry.cache_->held_;
    if (!entry.dirty_) return;
    entry.cache_->Unlist(entry);
    entry.cache_->changed_.Add(entry);
  }

  // The first unchanged entry that nobody holds and that has not been used since the last look. There has to be one
  // that nobody holds.
  T* TakeOld() {
    for (;;) {
      T* entry = unchanged_.Oldest;
      unchanged_.Remove(*entry);
      if (entry->pins_ == 0 && !entry->recent_) {
        entry->in_unchanged_ = false;
        Forget(*entry);
        return entry;
      }
      entry->recent_ = false;
      unchanged_.Add(*entry);
    }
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
  int held_ = 0;  // of the unchanged entries
  TList unchanged_, changed_;
  std::vector<T*> buckets_;  // a power of two
  std::vector<T*> spare_, work_;
};
