/*
 * Checks the life of the engine's session, the defaults and passwords of a session, and how
 * database names and folders lead to shared databases. The folder test works on real directories
 * and a link, since names are compared by what the disk says.
 */
#include "db/engine/engine.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "db/engine/local_directory.h"
#include "db/storage/engine_library.h"
#include "db/storage/table_testing.h"
#include "db/values/engine_error.h"

namespace {

TEST(Engine, HasASessionWhileItRuns) {
  EXPECT_THROW(GetEngineSession(), EEngineError);
  // Stopping an engine that does not run has no effect, and it can be started afterwards.
  StopEngine();
  StartEngine();
  TDataSession& session = GetEngineSession();
  StartEngine();
  EXPECT_EQ(&GetEngineSession(), &session);
  TDataSession other;
  SetCurrentSession(other);
  EXPECT_EQ(&GetEngineSession(), &other);
  // This also takes away `other`, which the engine does not own, so the next call must raise.
  StopEngine();
  try {
    GetEngineSession();
    FAIL();
  } catch (const EEngineError& error) {
    EXPECT_EQ(error.ErrorCode, ENGINE_NOTINITIALIZED);
  }
}

TEST(Sessions, StartWithTheStoredDefaults) {
  TDataSession session;
  // 20 steps make 100 / 20 = 5 percent each.
  EXPECT_EQ(session.GetProgressStepPercent(), 5);
  EXPECT_EQ(session.Settings().LockRetryCount, 15);
  EXPECT_EQ(session.Settings().LockWaitTime, 100);
  EXPECT_EQ(session.Settings().LockProtocol, lpPessimistic);
  TSessionSettings settings;
  settings.ProgressSteps = 0;
  session.ChangeSettings(settings);
  // Zero steps would divide by zero, so the session answers 100 for them.
  EXPECT_EQ(session.GetProgressStepPercent(), 100);

  EXPECT_EQ(session.GetPrivateDir(), GetOSTempPath());
  session.SetPrivateDir(" /home/ann/Work ");
  EXPECT_EQ(session.GetPrivateDir(), "\\home\\ann\\Work\\");
  session.SetPrivateDir("");
  EXPECT_EQ(session.GetPrivateDir(), GetOSCurrentDirectory());
}

TEST(Sessions, KnowPasswordsInTheirLetterCase) {
  TDataSession session;
  session.AddPassword("");
  EXPECT_FALSE(session.PasswordExists(""));
  session.AddPassword("Silver");
  session.AddPassword("Silver");
  session.AddPassword("silver");
  // The second "Silver" was not stored again, so nothing of it remains after one removal, while
  // "silver" is a password of its own.
  session.RemovePassword("Silver");
  EXPECT_FALSE(session.PasswordExists("Silver"));
  EXPECT_TRUE(session.PasswordExists("silver"));
  session.RemovePassword("gold");
  session.RemoveAllPasswords();
  EXPECT_FALSE(session.PasswordExists("silver"));
}

TEST(Sessions, HaveOneDatabaseForAFolderWhateverItIsCalled) {
  TTestFolder folder;
  std::filesystem::create_directory(folder.Native + "Data");
  std::filesystem::create_directory(folder.Native + "Two");
  // "Two" and "two" differ only in letter case, so this test needs a file system that keeps them
  // apart. They show that an exact name wins over one found by ignoring the case.
  std::filesystem::create_directory(folder.Native + "two");
  std::filesystem::create_directory_symlink(folder.Native + "Data", folder.Native + "Link");

  TDataSession session;
  const auto data = session.OpenDatabase("A", folder.Path + "Data");
  EXPECT_EQ(data->GetPath(), folder.Path + "Data\\");
  for (const std::string& name :
       {folder.Path + "Data\\", folder.Native + "Data", folder.Path + "DATA", folder.Path + "Link",
        folder.Path + "Two\\..\\Data", std::filesystem::relative(folder.Native + "Data").string()})
    EXPECT_EQ(session.OpenDatabase("B", name), data) << name;
  EXPECT_NE(session.OpenDatabase("A", folder.Path + "Two"), session.OpenDatabase("A", folder.Path + "two"));
  EXPECT_NE(session.OpenDatabase("A", folder.Path + "Missing"), data);

  const auto memory = session.OpenDatabase("MEMORY");
  EXPECT_EQ(memory->GetPath(), "");
  EXPECT_EQ(session.OpenDatabase("Memory"), memory);
  // The folder decides here, not the name "Memory".
  EXPECT_EQ(session.OpenDatabase("Memory", folder.Path + "Data"), data);
  EXPECT_EQ(session.OpenDatabase("")->GetPath(), GetOSCurrentDirectory());

  TDataSession other;
  // Databases are shared within a session, never between two.
  EXPECT_NE(other.OpenDatabase("A", folder.Path + "Data"), data);
}

}  // namespace
