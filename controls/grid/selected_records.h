#pragma once

#include "platform/data/data_link.h"

// Where records of a dataset stand, by their bookmarks.
bool IsSameRecord(TDataSet& dataset, const TBookmark& a, const TBookmark& b);
bool IsBefore(TDataSet& dataset, const TBookmark& a, const TBookmark& b);

// The records that are selected in a grid, by their bookmarks. One whose bookmark no longer holds is forgotten: it is
// deleted or filtered out, or in a table of the engine has another key or order. So are all when the dataset closes or
// is another. There may be many thousands.
class TwwSelectedRecords {
 public:
  explicit TwwSelectedRecords(TDataLink& link) : link_(link) {}

  const std::vector<TBookmark>& All() const { return all_; }  // in the order in which they were selected
  void Sort();                                                // into the order of the records

  const TBookmark* FindActive();  // the active record's entry; null: it is not selected, or there is none
  void Add(const TBookmark& record);
  void ExpectMany() { sorted_ = false; }  // Add is quick from now on, and the next FindActive sorts
  void Remove(std::vector<TBookmark> records);
  void Clear();

  void ForgetLost();   // asks the dataset for each of them
  void DataChanged();  // does so only when some may have gone

  // Which of the link's buffered records are selected, as it was when a frame was begun.
  void NoteRows();
  bool IsRowSelected(int record) const;

  TBookmark Anchor;  // where a range begins; empty: there is none

 private:
  TDataSet* DataSet() const { return link_.Active() ? link_.DataSet() : nullptr; }
  const std::vector<TBookmark>& Ordered();

  TDataLink& link_;
  TRef<TDataSet> of_;
  std::vector<TBookmark> all_;
  std::vector<TBookmark> ordered_;  // the same, as the records stand if it is `sorted_`
  bool sorted_ = true;
  int records_ = -1;  // how many the dataset had when all were last asked for; -1: they were not
  std::vector<bool> rows_;
};
