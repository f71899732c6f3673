#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "controls/themed/base/containers.h"
#include "platform/core/strings.h"

// A list of wide texts, each with an object beside it that the list does not own: the twin of TStrings. Texts compare
// by their units, so letter cases differ. Errors are EStringListError.
class TElWideStrings : public TPersistent {
  CLASS_OF(TElWideStrings, TPersistent)
 public:
  using Str = const std::u16string&;

  // --- Where the texts are ---
  virtual int Count() const = 0;
  virtual std::u16string Get(int index) const = 0;
  virtual void Insert(int index, Str text) = 0;
  virtual void Delete(int index) = 0;
  virtual void Clear() = 0;
  virtual void Put(int index, Str text);
  virtual TObject* GetObject(int) const { return nullptr; }
  virtual void PutObject(int, TObject*) {}
  virtual int Capacity() const { return Count(); }
  virtual void SetCapacity(int) {}
  std::u16string operator[](int index) const { return Get(index); }

  // --- Changing ---
  virtual int Add(Str text);  // answers its place
  virtual int AddObject(Str text, TObject* object);
  virtual void AddStrings(const TElWideStrings& source);
  void InsertObject(int index, Str text, TObject* object);
  virtual void Exchange(int a, int b);
  virtual void Move(int from, int to);
  void Assign(const TObject& source) override;  // another one, or a TStrings; a TStrings takes this one too

  // A group of changes that is told once.
  void BeginUpdate();
  void EndUpdate();

  // --- Finding: -1 or an empty text when absent ---
  virtual int IndexOf(Str text) const;
  int IndexOfObject(const TObject* object) const;
  int IndexOfName(std::u16string_view name) const;  // of a text "name=value"
  std::u16string Values(std::u16string_view name) const;
  bool Equals(const TElWideStrings& other) const;

  // --- As one text: each line is ended by CR LF; setting takes any line end ---
  virtual std::u16string GetTextStr() const;
  virtual void SetTextStr(std::u16string_view text);
  virtual std::unique_ptr<char16_t[]> GetText() const;  // with a zero unit at its end
  virtual void SetText(const char16_t* buffer);

  // --- Streams and files ---
  // Without SaveUnicode the text is saved as Windows-1252, unless that lacks a character of it, and a byte order mark
  // tells UTF-16 when loading. With it the text is saved as UTF-16 behind a mark, and all that is loaded is text, the
  // mark too.
  bool SaveUnicode = false;
  virtual void LoadFromStream(TStream& stream);
  virtual void SaveToStream(TStream& stream) const;
  virtual void LoadFromFile(const std::string& name);
  virtual void SaveToFile(const std::string& name) const;

  // --- In a description: the list of texts that the owner keeps as "Items.Strings" ---
  void ReadData(const TValue& list);  // raises EReadError for anything else
  TValue WriteData() const;

 protected:
  virtual void SetUpdateState(bool /*updating*/) {}
  bool Updating() const { return updating_ > 0; }
  bool AssignTo(TObject& target) const override;
  [[noreturn]] static void Error(std::string_view message, int data);
  void InOneUpdate(const std::function<void()>& change);

 private:
  int updating_ = 0;
};

// What the two lists below have in common: their events, and that they can keep themselves sorted. While they do, texts
// find their own place: Insert and Put raise, and Duplicates says what becomes of a text that is there already.
class TElSortableWideStrings : public TElWideStrings {
  CLASS_OF(TElSortableWideStrings, TElWideStrings)
 public:
  bool Sorted() const { return sorted_; }
  void SetSorted(bool value);
  TDuplicates Duplicates = dupIgnore;

  int Add(Str text) override;
  void Insert(int index, Str text) override;
  int IndexOf(Str text) const override;

  // In a sorted list: whether the text is there, and its place or the one where it belongs.
  virtual bool Find(Str text, int& index) const;
  virtual void Sort();

  TNotifyEvent OnChanging, OnChange;  // around every change, or once around an update

 protected:
  virtual void InsertItem(int index, Str text) = 0;
  virtual void ExchangeItems(int a, int b) = 0;  // without events
  virtual void Changing();
  virtual void Changed();
  virtual void TriggerChanging() { OnChanging(this); }  // also within an update
  virtual void TriggerChange() { OnChange(this); }
  void SetUpdateState(bool updating) override { updating ? Changing() : Changed(); }
  void SortBy(const std::function<int(int, int)>& compare);
  void RefuseWhenSorted() const;
  static void CheckIndex(int index, int end);

  bool sorted_ = false;

 private:
  void QuickSort(int left, int right, const std::function<int(int, int)>& compare);
};

class TElWideStringList;
using TElWideStringListSortCompare = int (*)(TElWideStringList& list, int a, int b);

// Refuses every index outside the list.
class TElWideStringList : public TElSortableWideStrings {
  CLASS_OF(TElWideStringList, TElSortableWideStrings)
 public:
  int Count() const override { return static_cast<int>(items_.size()); }
  std::u16string Get(int index) const override;
  void Put(int index, Str text) override;
  TObject* GetObject(int index) const override;
  void PutObject(int index, TObject* object) override;
  void Delete(int index) override;
  void Clear() override;
  void Exchange(int a, int b) override;
  int Capacity() const override { return capacity_; }
  void SetCapacity(int capacity) override;  // never less than Count

  virtual void CustomSort(TElWideStringListSortCompare compare);  // nothing while Sorted

 protected:
  void InsertItem(int index, Str text) override;
  void ExchangeItems(int a, int b) override;

 private:
  struct TItem {
    std::u16string Text;
    TObject* Object = nullptr;
  };
  void ChangingAt(int index, int beyond = 0);  // so many places behind the last one are allowed

  std::vector<TItem> items_;
  int capacity_ = 0;
};

// Reads nothing beyond its end, and grows when it is written there. Each text has a number beside it, which is what
// GetObject and PutObject see. Deleting, exchanging and inserting beyond the end raise EElArrayError.
class TElWideStringArray : public TElSortableWideStrings {
  CLASS_OF(TElWideStringArray, TElSortableWideStrings)
 public:
  TElWideStringArray();

  int Count() const override { return items_.Count(); }
  std::u16string Get(int index) const override;
  void Put(int index, Str text) override;
  TObject* GetObject(int index) const override { return reinterpret_cast<TObject*>(Data(index)); }
  void PutObject(int index, TObject* object) override;
  void Delete(int index) override;
  void Clear() override;
  void Exchange(int a, int b) override;

  std::uintptr_t Data(int index) const;
  virtual void PutStringData(int index, Str text, std::uintptr_t data);
  virtual int AddStringData(Str text, std::uintptr_t data);  // at the end, also while Sorted

  // A byte for StoreAssociatedData and a count of 4 bytes; then each text (stream_tools.h) and, with that flag, 4 bytes
  // of its number. Loading appends, without sorting; a damaged stream raises EReadError and adds nothing.
  virtual void SaveToBinaryStream(TStream& stream) const;
  virtual void LoadFromBinaryStream(TStream& stream);
  bool StoreAssociatedData() const { return store_data_; }
  void SetStoreAssociatedData(bool value) { store_data_ = value; }

 protected:
  void InsertItem(int index, Str text) override;
  void ExchangeItems(int a, int b) override { items_.Exchange(a, b); }

 private:
  struct TItem {
    std::u16string Text;
    std::uintptr_t Data = 0;
  };
  const TItem* ItemAt(int index) const;  // null at a place that was never written
  TItem& ItemFor(int index);

  TElArray items_;
  bool store_data_ = false;
};
