/*
 * Checks what changes once a component has csDesigning in its state: a table in memory goes when
 * it closes, AutoCreate fetches or clears the definitions, a query finds parameters in spite of
 * ParamCheck, and a failed opening is reported instead of stopping the load. Design sets the flag
 * on one object at a time, and has to be called before the step that is to behave differently.
 */
#include "db/session/auto_table.h"
#include "db/session/engine_query.h"
#include "db/session/session_testing.h"
#include "platform/core/description.h"
#include "platform/core/published.h"

// What the components do otherwise in a form that is being designed.

namespace {

// The program has no form designer, and so no call that sets the flag. An explicit instantiation may name the member.
void Design(TComponent& component);
template <auto State>
struct TDesigner {
  // Instantiating TDesigner defines this friend as a function of the surrounding namespace. The
  // declaration above is needed so that ordinary calls find it. A second instantiation with
  // another member would define the same function twice.
  friend void Design(TComponent& component) { component.*State += {csDesigning}; }
};
template struct TDesigner<&TComponent::state_>;

class TDesignTimeTest : public TSessionTest {};

TEST_F(TDesignTimeTest, ATableInMemoryLivesWhileItIsOpen) {
  const auto table = NewTable("Sketch");
  table->SetDatabaseName("Memory");
  Design(*table);
  try {
    table->Open();
    ADD_FAILURE() << "opened without fields";
  } catch (const Exception& error) {
    EXPECT_STREQ(error.what(),
                 "You must define at least one field before you can open an in-memory table at design-time");
  }

  dynamic_cast<TFieldDefs&>(*GetProperty(*table, "FieldDefs").AsObject)
      .SetLines("Number=ftInteger\nName=ftString 30\n");
  table->Open();
  Append(*table, 1, "Apollo");
  table->Close();
  // Closing has dropped the table with its record, but the definitions stay, so the next Open
  // makes it again, empty.
  EXPECT_FALSE(table->GetExists());
  table->Open();
  EXPECT_TRUE(table->IsEmpty());

  const auto horses = NewTable("Horses");  // one on the disk stays
  Design(*horses);
  horses->Open();
  horses->Close();
  EXPECT_TRUE(horses->GetExists());
}

TEST_F(TDesignTimeTest, AutoCreateTakesTheStructureOfTheTable) {
  TTableProperties properties = NewTable("Horses")->Properties();
  // 7 and "Stable" differ from the defaults of a new component, so finding them there later shows
  // that they were taken from the table.
  properties.UserMinorVersion = 7;
  properties.Description = "Stable";
  NewTable("Horses")->AlterTable(properties, -1, true);

  const TOwned<TmeEngineTable> table(new TmeEngineTable(nullptr));
  table->SetDatabaseName("Data");
  table->SetTableName("Horses");
  table->FieldDefs().SetLines("Cow=ftString 30\n");
  const auto switch_on_and_off = [&] {
    table->SetAutoCreate(true);
    table->SetAutoCreate(false);
    return table->FieldDefs().Lines();
  };
  // Without csDesigning, SetAutoCreate only stores the flag and returns before it clears anything;
  // LockStructure has the same effect below.
  EXPECT_EQ(switch_on_and_off(), "Cow=ftString 30\n");  // in a running program
  Design(*table);
  table->SetLockStructure(true);
  EXPECT_EQ(switch_on_and_off(), "Cow=ftString 30\n");

  table->SetLockStructure(false);
  table->SetAutoCreate(true);
  EXPECT_EQ(table->FieldDefs().Count(), 6);
  EXPECT_EQ(table->IndexDefs().Count(), 3);
  EXPECT_EQ(table->NewUserMinorVersion(), 7);
  EXPECT_EQ(table->NewDescription(), "Stable");
  table->SetAutoCreate(false);
  EXPECT_EQ(table->FieldDefs().Count() + table->IndexDefs().Count(), 0);
}

TEST_F(TDesignTimeTest, AQueryAlwaysFindsItsParameters) {
  const TOwned<TEngineQuery> query(new TEngineQuery(nullptr));
  query->SetParamCheck(false);
  Design(*query);
  query->SetSQL("SELECT * FROM Horses WHERE Number = :Num");
  EXPECT_NE(query->Params().FindParam("Num"), nullptr);
}

TEST_F(TDesignTimeTest, WhatCannotBeOpenedIsReportedAndTheFormLoads) {
  // Static, because the handler captures nothing and still has to reach it; cleared, because it
  // outlives one run of the test.
  static std::vector<std::string> reported;
  reported.clear();
  SetExceptionHandler([](const std::exception& error) { reported.push_back(error.what()); });
  const TOwned<TEngineSession> session(new TEngineSession(nullptr));
  const TOwned<TEngineDatabase> nameless(new TEngineDatabase(nullptr));
  Design(*session);
  Design(*nameless);
  ReadDescription(*session, "TEngineSession Session Active=yes\n");
  ReadDescription(*nameless, "TEngineDatabase Database Connected=yes\n");
  EXPECT_EQ(reported, (std::vector<std::string>{"Session name is missing.", "Database name is missing."}));
}

}  // namespace
