#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/core/files.h"
#include "platform/core/ini_file.h"
#include "platform/core/variant.h"
#include "platform/ui/timer.h"

class TDataSet;
class TField;

// Keeps what a rider is writing in one window and has not saved: a page of the journal, a photo's text, a visit. Every
// half minute, and when the program exits, its rows go into a file of DataDir. If the program ends before they are
// saved, the rider finds them in the window when it is opened again.
//
// The file's name is "Unsaved-", the rider's number, the window's name and something unique, with "-" between them. It
// has a section for each row.
class TUnsavedWork {
 public:
  explicit TUnsavedWork(const std::string& window);  // of the current user
  ~TUnsavedWork();
  TUnsavedWork(const TUnsavedWork&) = delete;

  // Fills in what is being written. When it adds nothing, the file stays as it is.
  std::function<void(TMemIniFile& rows)> OnWrite;

  bool TakeUp(TMemIniFile& rows);  // reads what waits, for this copy of the program alone; false: nothing does
  void PutAside();                 // now; raises EFileError
  void Forget();                   // the rows are stored, or given up

 private:
  const std::string begin_;            // of the file's name
  std::unique_ptr<TFileStream> file_;  // locked for other copies of the program
  TOwned<TTimer> timer_{new TTimer(nullptr)};
};

// A section holds each data field of its row as text. A field that a table gets later needs no code here.
void WriteRow(TMemIniFile& rows, const std::string& section, const TDataSet& table,
              const std::function<TVariant(const TField&)>& value);
TVariant ReadField(const TMemIniFile& rows, const std::string& section, const TField& field);

void DeleteUnsavedFiles(std::int64_t user_num);
