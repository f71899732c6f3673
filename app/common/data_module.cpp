#include "app/common/data_module.h"

#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/data/guards.h"
#include "platform/ui/application.h"

PUBLISHED(TDataModule1) { COMPONENTS(ImageList1, Ribbons); }

TDataModule1* DataModule1 = nullptr;

TDataModule1::TDataModule1(TComponent* owner) : TBook(owner) {
  DataModule1 = this;
  SetName("DataModule1");  // as the windows' descriptions call it
  ReadDescriptionOf(*this);
}

TDataModule1::~TDataModule1() {
  if (DataModule1 == this) DataModule1 = nullptr;
}

namespace {

// Two books lie in one folder when an old one was copied there from a machine where letter case does not count.
void CheckForTwoBooks() {
  const auto check = [](const std::string& folder, std::vector<std::string> twins) {
    std::string names;
    constexpr std::size_t most = 6;  // names, so that the advice below them stays in sight
    if (twins.size() > most) twins.resize(most), twins.push_back("...");
    for (const std::string& name : twins) names += (names.empty() ? "" : ", ") + name;
    if (!names.empty()) DatabaseError(Format(LoadStr(txTwoBooks), folder, names));
  };
  std::vector<std::string> folders = FindTwins(AppDir);
  std::erase_if(folders, [](const std::string& name) { return !SameText(name, "Data") && !SameText(name, "BitMaps"); });
  check(AppDir, folders);
  check(DataDir, FindTwins(DataDir));
}

}  // namespace

void TDataModule1::OpenBook() {
  CheckForTwoBooks();
  TBook::OpenBook(DataDir);
}

bool TDataModule1::Repair() {
  TFirstError errors;  // losses are told also when one table cannot be written
  errors([&] {
    const TBusyCursor busy;
    RepairAllTables();
  });
  const std::string losses = RepairLosses();
  if (!losses.empty()) Tell(losses);
  errors.Raise();
  return losses.empty();
}
