/*
 * Checks what the history list keeps, which file it names, how many newest entries it counts and
 * what happens when the last save fails. Kept writes with one list and reads with a second one, so
 * its result comes from the storage and not from memory. The fixture resets the registry file
 * before each test and deletes the INI file after it.
 */
#include "controls/edit/history_list.h"

#include <gtest/gtest.h>

#include "controls/services/intl.h"
#include "platform/core/files.h"
#include "platform/core/registry.h"
#include "platform/data/database.h"

namespace {

struct History : testing::Test {
  std::string file = TempFolder() + "history_list_test.ini";
  History() { SetRegistryFile(""); }
  ~History() override { DeleteFile(file); }

  // Saves the numbers from 1 to `count` and reads them back into another list.
  std::string Kept(TwwStorageType storage, int count, int max_size, int* in_memory = nullptr) {
    TwwHistoryList history(nullptr), again(nullptr);
    for (TwwHistoryList* one : {&history, &again}) {
      one->SetStorageType(storage);
      one->SetFileName(storage == stRegistry ? "Software\\Paddora\\History" : file);
      one->SetSection("Names");
      one->SetMaxSize(max_size);
    }
    for (int i = 1; i <= count; ++i) history.Entries().Add(std::to_string(i));
    history.Save();
    // Six entries with a limit of 4 start at index 2, so the file must hold "2=": the keys are not
    // counted anew from 0.
    if (storage == stIniFile && count > max_size && max_size > 0) {
      EXPECT_NE(ReadFile(file).find(std::to_string(count - max_size) + "="), std::string::npos)
          << "a place in the list";
    }
    if (in_memory) *in_memory = history.Entries().Count();
    TStringList list;
    // An entry that is there already must keep its place and not come twice.
    list.Add("3");
    again.LoadInto(list);
    return list.CommaText();
  }
};

TEST_F(History, KeepsTheNewest) {
  int in_memory = 0;
  EXPECT_EQ(Kept(stRegistry, 6, 4, &in_memory), "3,4,5,6");
  EXPECT_EQ(in_memory, 4);
  EXPECT_EQ(Kept(stIniFile, 6, 4, &in_memory), "3,4,5,6");
  EXPECT_EQ(in_memory, 6);
  EXPECT_EQ(Kept(stIniFile, 4, -1), "3,1,2,4");
}

TEST_F(History, BeginsEmpty) {
  EXPECT_EQ(Kept(stIniFile, 0, 4), "3");
  TwwHistoryList history(nullptr);
  history.SetStorageType(stRegistry);
  history.SetFileName("Software\\Paddora\\Nobody");
  history.SetSection("None");
  TStringList list;
  history.LoadInto(list);
  EXPECT_EQ(list.Count(), 0);
}

TEST_F(History, FileNames) {
  TComponent owner(nullptr);
  TwwHistoryList history(&owner);
  SetProgramFile("/somewhere/paddora");
  EXPECT_EQ(history.FileName(), "paddora.ini");
  SetProgramFile("");
  history.SetStorageType(stRegistry);
  EXPECT_EQ(history.FileName(), "");
  GlobalIntl().SetIniFileName("shared.ini");
  EXPECT_EQ(history.FileName(), "shared.ini");
  // The shared settings outlast this test, and a name left in them would change what FileName
  // returns in later ones.
  GlobalIntl().SetIniFileName("");
}

TEST_F(History, NewestOnes) {
  TwwHistoryList history(nullptr);
  for (const char* entry : {"a", "b", "c", "d", "e"}) history.Entries().Add(entry);
  history.SetEnabled(true);
  EXPECT_EQ(history.GetMRUCount(), 0);
  history.SetMRUEnabled(true);
  EXPECT_EQ(history.GetMRUCount(), 2);
  history.SetMRUMaxSize(9);
  EXPECT_EQ(history.GetMRUCount(), 5);
}

std::string last_error;

// An error at the very end is reported; it must not end the program.
TEST_F(History, EndsWhereNothingCanBeSaved) {
  SetExceptionHandler([](const std::exception& error) { last_error = error.what(); });
  {
    TwwHistoryList history(nullptr);
    history.SetFileName(file);
    history.SetSection("Names");
    TStringList list;
    history.LoadInto(list);
    // LoadInto has marked the list as loaded, whether or not the file was there, so the destructor
    // at the end of the block saves, now to a path where that must fail.
    history.SetFileName("/proc/nowhere/history.ini");
  }
  SetExceptionHandler(nullptr);
  EXPECT_NE(last_error, "");
}

}  // namespace
