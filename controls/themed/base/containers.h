#pragma once

#include <vector>

#include "platform/core/component.h"

// The suite's containers of untyped pointers. With AutoClearObjects the pointers are TObject*, and what leaves the
// container is ended; an error on the way is not heard.

struct EElArrayError : Exception {
  using Exception::Exception;
};
struct EElListError : Exception {
  using Exception::Exception;
};
struct EElStackError : Exception {
  using Exception::Exception;
};

using TElArrayDeleteEvent = TEvent<TObject*, void*>;
using TElListDeleteEvent = TEvent<TObject*, void*>;

namespace themed {
int GrownCapacity(int capacity);  // by 4, above 8 by 16, above 64 by a quarter
}

// What the three have in common: the pointers, and the room for them, which is halved when less than half is used.
class TElPointers {
 public:
  static constexpr int MaxCount = 0x7FFFFFF;

  int Count() const { return static_cast<int>(items_.size()); }
  int Capacity() const { return capacity_; }
  void SetCapacity(int capacity);  // raises below Count and above MaxCount

 protected:
  using TRefuse = void (*)(int value);  // raises the container's own error
  explicit TElPointers(TRefuse refuse) : refuse_(refuse) {}
  virtual ~TElPointers() = default;

  virtual void Grow() { SetCapacity(themed::GrownCapacity(capacity_)); }
  void CheckIndex(int index) const;
  void SetCount(int count);  // new places are null; what is dropped is neither reported nor ended
  void Insert(int index, void* item);
  std::vector<void*> Take(int first, int count);

  std::vector<void*> items_;
  int capacity_ = 0;
  const TRefuse refuse_;
};

// Reads null beyond its end, and grows when it is written there. Other wrong indexes raise EElArrayError.
class TElArray : public TObject, public TElPointers {
 public:
  TElArray();
  ~TElArray() override;

  virtual void* Get(int index) const;
  virtual void Put(int index, void* item);
  void* operator[](int index) const { return Get(index); }
  using TElPointers::CheckIndex, TElPointers::Insert, TElPointers::SetCount;
  virtual void Delete(int index);
  void Exchange(int a, int b);
  void Clear();

  bool AutoClearObjects = false;
  TElArrayDeleteEvent OnDelete;  // an item other than null has left

 protected:
  virtual void TriggerDeleteEvent(void* item) { OnDelete(this, item); }

 private:
  void Drop(void* item);
};

// Refuses every index outside the list with EElListError.
class TElList : public TPersistent, public TElPointers {
  CLASS_OF(TElList, TPersistent)
 public:
  TElList();
  ~TElList() override;

  virtual void* Get(int index) const;
  virtual void Put(int index, void* item);
  void* operator[](int index) const { return Get(index); }
  void* Last() const { return items_.empty() ? nullptr : items_.back(); }
  int IndexOf(const void* item) const;  // -1 when absent
  int Add(void* item);                  // answers its place
  using TElPointers::CheckIndex, TElPointers::Insert, TElPointers::SetCount;
  virtual void Delete(int index);
  virtual void Clear();

  // These two report, but end nothing.
  virtual void DeleteRange(int first, int last);
  int Remove(void* item);  // answers where it was, or -1

  void Assign(const TObject& source) override;  // the pointers of another list

  bool AutoClearObjects = false;
  TElListDeleteEvent OnDelete;  // an item has left; Clear and DeleteRange report null too

 protected:
  void Grow() override;
  virtual void TriggerDeleteEvent(void* item) { OnDelete(this, item); }

 private:
  void Drop(void* item);
};

// Owns nothing. Its errors are EElStackError.
class TElStack : public TObject, public TElPointers {
 public:
  TElStack();

  void Push(void* item) { Insert(Count(), item); }
  void* Pop();
  void* GetItem(int index) const;  // 0 is the bottom; null outside
};
