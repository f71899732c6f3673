#pragma once

#include "app/common/data_module.h"
#include "app/main_form.h"

// The record book from the splash to the last setting written; main and the tests each make one.
class TProgram {
 public:
  // Shows the splash, creates the main window and opens the tables. What goes wrong is told to the user, who is asked
  // before damaged tables are repaired.
  TProgram();
  ~TProgram();
  TProgram(const TProgram&) = delete;

  static void Report(const std::exception& error);  // tells the user of one that nobody has caught

  bool Ready() const { return ready_; }  // false: there is no book to work with

 private:
  bool OpenBook();
  TOwned<TDataModule1> data_;
  TOwned<TMainForm> window_;  // ends before data_, which has the pictures for a last message
  bool ready_ = false;
};
