#include "app/common/data_module.h"

#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/ui/application.h"

PUBLISHED(TDataModule1) {
  COMPONENT(ImageList1);
  COMPONENT(Ribbons);
}

TDataModule1* DataModule1 = nullptr;

TDataModule1::TDataModule1(TComponent* owner) : TBook(owner) {
  DataModule1 = this;
  SetName("DataModule1");  // as the windows' descriptions call it
  ReadDescriptionOf(*this);
}

TDataModule1::~TDataModule1() {
  if (DataModule1 == this) DataModule1 = nullptr;
}

void TDataModule1::OpenBook() { TBook::OpenBook(DataDir); }

void TDataModule1::Repair() {
  {
    const TBusyCursor busy;
    RepairAllTables();
  }
  std::string names;
  for (const std::string& name : LostTables()) names += (names.empty() ? "" : ", ") + name;
  if (!names.empty()) Tell(Format(LoadStr(txTablesLost), names, DataDir));
}

void TDataModule1::ListUser() {
  if (MainWindow) MainWindow->ListUser();
}

void TDataModule1::CloseWindows(bool reopen) {
  if (MainWindow) MainWindow->CloseChildWindows(reopen);
}

void TDataModule1::ReopenWindows() {
  if (MainWindow) MainWindow->ReopenChildWindows();
}

void TDataModule1::ReaderGone() {
  if (MainWindow) MainWindow->ReaderGone();
}

std::string TDataModule1::Reader() const { return MainWindow ? MainWindow->Reader() : ""; }
