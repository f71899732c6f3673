#pragma once

#include "app/common/data_module.h"
#include "app/main_form.h"

// The record book from the splash to the last setting written; main and the tests each make one.
class TProgram {
 public:
  // Shows the splash, creates the main window and opens the tables. What goes wrong is told to the user, and damaged
  // tables are repaired if she likes.
  TProgram();
  ~TProgram();
  TProgram(const TProgram&) = delete;

  static void Report(const std::exception& error);  // that nobody else has dealt with

  bool Ready() const { return ready_; }  // false: there is no book to work with

 private:
  bool OpenBook();
  TOwned<TDataModule1> data_;
  TOwned<TMainForm> window_;  // ends first: a last message needs the pictures of the other
  bool ready_ = false;
};
