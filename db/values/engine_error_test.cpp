#include "db/values/engine_error.h"

#include <gtest/gtest.h>

namespace {

TEST(EngineError, MessagesNameWhatTheyAreAbout) {
  const TEngineErrorContext context{"barn", "anna", "data", "Judges", "Name", "ByName", "no such thing", 87, 0};
  const struct {
    int Code;
    const char* Text;
  } cases[] = {
      {9729, "Duplicate key found in the index 'ByName' of the table 'Judges'"},
      {10023, "Invalid field number 'Name' specified in the index 'ByName' for the table 'Judges'"},
      {10051, "Filter error for the table 'Judges' - no such thing"},
      {11047, "An unknown operating system error 87 occurred with the table 'Judges'"},
      {11288,
       "The user 'anna' is not authorized to perform this operation with the database 'data' on the database "
       "server at 'barn'"},
      {11290, "The user name is either invalid or blank"},
      {11284, "An unknown error occurred"},
      {1, "An unknown error occurred"},
  };
  for (const auto& [code, text] : cases) {
    const EEngineError error(static_cast<std::uint16_t>(code), context);
    EXPECT_EQ(error.what(), "Database Engine Error # " + std::to_string(code) + " " + text);
    EXPECT_EQ(error.TableName, "Judges");
  }
  EXPECT_EQ(ErrorCodeName(11284), "ENGINE_REMOTECALLBACK");
  EXPECT_EQ(ErrorCodeName(1), "");
}

TEST(EngineError, TextsAreCut) {
  bool raised = false;
  try {
    RaiseTableError(ENGINE_SQLPARSE, "", "", "", "", std::string(400, 'x'));
  } catch (const EEngineError& error) {
    raised = true;
    EXPECT_EQ(error.MessageText.size(), 255U);
    EXPECT_EQ(std::string_view(error.what()).size(), std::string_view("Database Engine Error # 11949 ").size() + 254);
    EXPECT_EQ(ExceptionErrorCode(error), ENGINE_SQLPARSE);
  }
  EXPECT_TRUE(raised);
  EXPECT_EQ(ExceptionErrorCode(std::runtime_error("")), ENGINE_OSUNKNOWN);
}

}  // namespace
