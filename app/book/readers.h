#pragma once

#include <memory>
#include <string>
#include <vector>

class TFileStream;

// Whether the folder belongs to the one who has started the program. In anybody else's, a file that cannot be written
// is no leftover: its owner may have it open.
bool IsOwnFolder(const std::string& folder);

// Who has a book open: a small file in its folder, "Readers.TXT", with one line for each copy of the program. A copy
// holds a lock on its line, so one that was killed is not counted.
class TReaders {
 public:
  explicit TReaders(const std::string& folder);  // never raises: in a folder that cannot be written nobody is known
  ~TReaders();
  TReaders(const TReaders&) = delete;

  void SetName(const std::string& name);    // who sits at this copy; empty: not known yet
  std::vector<std::string> Others() const;  // the names in the other copies that are open now

  // One copy at a time creates, upgrades or repairs tables, deletes a user or stores a user's row. False: another one
  // is at it, and has been for seconds.
  bool LockBook();
  void UnlockBook();

 private:
  void Open();

  const std::string name_of_file_;
  std::unique_ptr<TFileStream> file_;
  int line_ = -1;
  std::string name_;
};
