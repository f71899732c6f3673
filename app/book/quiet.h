#pragma once

#include <list>

#include "app/book/book.h"

// While one lives, the book's tables may move and change without anybody hearing of it. At the end they are limited to
// the current user and visit, and then all are told at once.
class TBook::TQuiet {
 public:
  explicit TQuiet(TBook& book);
  ~TQuiet();
  TQuiet(const TQuiet&) = delete;

 private:
  TBook& book_;
  std::list<TControlsDisabled> tables_;
};
