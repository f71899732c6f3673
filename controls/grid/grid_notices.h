#pragma once

#include "controls/grid/data_grid.h"

// Tells the grid's handlers where the user has come to. The grid says here what it has done, and may say so twice: who
// has heard of what, and what still has to wait, is known in this class alone.
//
//   another column      OnColExit, while the old one is still current; OnColEnter, OnCellChanged
//   another record      OnTopRowChanged, if the rows have moved; OnRowChanged, OnCellChanged
//   a click on a cell   both of these, the column first, but a single OnCellChanged at the end
//   records read anew   OnUpdateFooter, before all others; while a record is edited it waits for the end of that
//   an open dataset     OnColEnter, OnCellChanged, OnUpdateFooter; if the grid has no window yet, when it gets one.
//                       OnRowChanged comes with the first change after that
//
// The handlers are called through the grid's virtual functions, which stand at the end of the source.
class TwwCustomDBGrid::TNotices {
 public:
  explicit TNotices(TwwCustomDBGrid& grid) : grid_(grid) {}

  void DataSetOpened();
  void DataSetClosed();

  bool LeaveColumn();  // false: the handler went to another column itself, or changed the columns
  void EnterColumn();  // the current one
  void CheckRecord();  // another one may be active

  void RecordsRead();  // anew, so they may add up to something else
  void CheckFooter();  // calls OnUpdateFooter if they may and it is time

  bool HoldCells = false;    // OnCellChanged waits: column and record are changing together
  unsigned TopRowsTold = 0;  // how often OnTopRowChanged was called

 private:
  bool IsNews(const TBookmark& record, const TBookmark& before) const;
  void UpdateFooter();

  TwwCustomDBGrid& grid_;
  TBookmark told_record_;          // of the last OnRowChanged
  int entered_col_ = -1;           // of the last OnColEnter; -1: the dataset has been closed since
  bool leaving_ = false;           // in OnColExit: a handler that goes on to another column does not call it again
  bool waits_for_window_ = false;  // the dataset has opened before the grid had one
  enum { fsRight, fsOld, fsUpdating } footer_ = fsRight;  // fsUpdating: in OnUpdateFooter
};
