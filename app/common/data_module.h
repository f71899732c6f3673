#pragma once

#include "app/book/book.h"
#include "platform/graphics/image_list.h"

// The record book (see TBook, where all tables and rules are) with the pictures of the program. There is one, and every
// window uses it.
class TDataModule1 : public TBook {
  CLASS_OF(TDataModule1, TBook)
 public:
  explicit TDataModule1(TComponent* owner);  // reads the description; nothing is opened yet
  ~TDataModule1() override;

  void OpenBook();  // opens the book in DataDir; raises, and opens nothing, when there seem to be two
  bool Repair();    // RepairAllTables, which tells what is lost; false: something is

  TImageList *ImageList1 = nullptr, *Ribbons = nullptr;  // buttons and menus; the ribbons of places 1 to 8
};

extern TDataModule1* DataModule1;  // null before it is created and after its end
