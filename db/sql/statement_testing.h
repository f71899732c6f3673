/*
 * Lets tests parse a text without executing it and compare the resulting query or the message of
 * the error.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "db/engine/local_directory.h"
#include "db/expression/expression_testing.h"
#include "db/sql/local_statement.h"

// Statements for tests of the parsers: no table is ever opened.
class TParserTest : public testing::Test {
 protected:
  TDataSession session;
  // Declared after `session`, since its initializer opens a database of that session.
  TLocalStatement statement{session.OpenDatabase("Memory")};

  // Text left over after the statement fails the test but still returns the query. An error of the
  // parser leaves as an exception, which ExpectMessages relies on.
  TDataQuery& Parse(std::string_view sql) {
    statement.SetText(sql);
    statement.ParseStatement();
    EXPECT_TRUE(statement.AtEnd()) << sql;
    return statement.MasterQuery();
  }

  struct TWrong {
    const char* Sql;
    const char* Message;
  };
  void ExpectMessages(std::initializer_list<TWrong> cases) {
    for (const TWrong& wrong : cases) EXPECT_EQ(MessageOf([&] { Parse(wrong.Sql); }), wrong.Message) << wrong.Sql;
  }

  // "Horses h, Old\Shows": the tables with the names that they go by.
  static std::string ShowTables(const TDataQuery& query) {
    // A memory table Shows in folder Old with the correlation name S gives "MEMORY Old\Shows S";
    // without a name of its own the last part is left out.
    std::string text;
    for (const auto& table : query.SourceTables) {
      if (!text.empty()) text += ", ";
      if (table->InMemory) text += "MEMORY ";
      if (!table->Folder.empty()) text += table->Folder + "\\";
      text += table->TableName;
      if (table->CorrelationName != table->TableName) text += " " + table->CorrelationName;
    }
    return text;
  }
};
