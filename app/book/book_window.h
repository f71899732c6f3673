#pragma once

#include <string>

// What the book has to do with the window in front of it.
class TBookWindow {
 public:
  virtual std::string Reader() const = 0;  // whose book is open, for those who have to wait; empty: nobody's
  virtual void ReaderGone() = 0;           // another copy of the program has deleted the reader: close that book
  virtual void ListUser() = 0;             // the current row of Users is in the users menu, under its present name

 protected:
  ~TBookWindow() = default;
};
