#pragma once

#include <array>
#include <functional>

#include "db/cursor/local_cursor.h"

// Visits all keys of an index in their order, and checks that the tree is as db/storage/index_page.h describes it. "Sys
// Text" keeps no counts in its branches, and would fail the check.
class TTreeWalk {
 public:
  using TVisit = std::function<void(const std::uint8_t* key, int record_no)>;
  TTreeWalk(TLocalCursor& cursor, int index_no, TVisit visit)
      : cursor_(cursor), index_no_(index_no), visit_(std::move(visit)) {}

  // False: the tree is damaged, and the keys visited until then are not reliable.
  bool Run();

 private:
  bool IsRight(int page_no, int level, const std::uint8_t* first_key);
  bool IsRightLeaf(const TPage& leaf);

  TLocalCursor& cursor_;
  const int index_no_;
  const TVisit visit_;
  int count_ = 0;
  int last_leaf_ = 0, next_leaf_ = 0;
  TKeyBuffer last_key_;
};
