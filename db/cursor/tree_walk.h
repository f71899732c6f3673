#pragma once

#include <array>
#include <functional>

#include "db/cursor/local_cursor.h"

// Goes through all keys of an index in their order, and looks whether the tree is what its description says
// (db/storage/index_page.h). "Sys Text" has no counts and can't be walked like this.
class TTreeWalk {
 public:
  using TVisit = std::function<void(const std::uint8_t* key, int record_no)>;
  TTreeWalk(TLocalCursor& cursor, int index_no, TVisit visit)
      : cursor_(cursor), index_no_(index_no), visit_(std::move(visit)) {}

  // False: it is damaged, and what has been visited until then is not to be relied on.
  bool Run();

 private:
  bool IsRight(int page_no, int level, const std::uint8_t* first_key);
  bool IsRightLeaf(const TPage& leaf);

  TLocalCursor& cursor_;
  const int index_no_;
  const TVisit visit_;
  int count_ = 0;
  int last_leaf_ = 0, next_leaf_ = 0;
  std::array<std::uint8_t, KeyBufferSize> last_key_;
};
