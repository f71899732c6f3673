#pragma once

#include "app/book/book.h"
#include "platform/graphics/image_list.h"

// The record book (see TBook, where all tables and rules are) with the pictures of the program, and with its windows:
// the users menu has an entry for each row of Users, and the windows that show a user's book follow the current one.
// There is one, and every window uses it.
class TDataModule1 : public TBook {
  CLASS_OF(TDataModule1, TBook)
 public:
  explicit TDataModule1(TComponent* owner);  // reads the description; nothing is opened yet
  ~TDataModule1() override;

  void OpenBook();  // opens the book in DataDir; raises, and opens nothing, when there seem to be two
  bool Repair();    // RepairAllTables, which tells what is lost; false: something is

  TImageList *ImageList1 = nullptr, *Ribbons = nullptr;  // buttons and menus; the ribbons of places 1 to 8

 protected:
  void ListUser() override;
  void CloseWindows(bool reopen) override;
  void ReopenWindows() override;
  void ReaderGone() override;
  std::string Reader() const override;
};

extern TDataModule1* DataModule1;  // null before it is created and after its end
