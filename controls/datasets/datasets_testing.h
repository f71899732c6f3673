/*
 * Fills a table with a handful of records through the table component itself and hands tests
 * closed or open tables on it. Those tables belong to `owner`, so a test frees none of them.
 * Errors gather outside this class: the constructor takes away the earlier ones, and TearDown
 * fails a test that leaves one untaken.
 */
#pragma once

#include "controls/datasets/table.h"
#include "db/session/session_testing.h"
#include "platform/core/datetime.h"
#include "platform/ui/testing.h"

// The table "Horses" with five of them.
class TStableTest : public TSessionTest {
 protected:
  explicit TStableTest(const TSessionWay& way = {}) : TSessionTest(way) {
    TakeErrors();
    const auto table = Open();
    int number = 0;
    // The names differ in case, share beginnings and end with a byte above 0x7F. Numbers count
    // from 1, so Clover is 2 and born on the first day of 2002.
    for (const char* name : {"Starlight", "Clover", "biscuit", "Star", "Stz\xFC"}) {
      table->Append();
      ++number;
      table->SetFieldValues("Number;Name;Born;Notes", {number, name, TVariant::OfDate(EncodeDate(2000 + number, 1, 1)),
                                                       "About " + std::string(name)});
      // The fifth record gets no Fee.
      if (number < 5) table->FieldByName("Fee").SetAsFloat(number * 2.5 - 4);  // -1.5, 1, 3.5, 6
      table->Post();
    }
  }
  void TearDown() override { EXPECT_EQ(TakeErrors(), std::vector<std::string>()); }

  TwwTable& Closed(const std::string& name) {
    auto& table = *new TwwTable(owner.get());
    table.SetDatabaseName("Data");
    table.SetTableName(name);
    return table;
  }
  TwwTable& Horses(const std::string& index = "") {
    TwwTable& table = Closed("Horses");
    table.SetIndexName(index);
    table.Open();
    return table;
  }

  // What the message boxes say that the action opens. There must be just so many of them.
  static std::string MessageOf(const std::function<void()>& action, int boxes = 1) {
    std::string message;
    // The answers are set up before the action runs, because a modal box holds the action until it
    // is closed.
    for (int i = 0; i < boxes; ++i)
      AnswerModal([&](TCustomForm& box) {
        for (TComponent* one : box.Components())
          if (auto* label = dynamic_cast<TControl*>(one)) message += label->Caption();
        box.SetModalResult(mrOk);
      });
    action();
    return message;
  }
};
