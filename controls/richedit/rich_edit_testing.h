/*
 * Gives tests of a data-bound rich edit a shown form over a table in memory. The constructor
 * leaves the edit focused but unbound, so a test calls Bind before it expects a record's text. It
 * also drops errors left from before, and the destructor fails the test if new ones are waiting.
 */
#pragma once

#include <gmock/gmock.h>

#include "controls/richedit/db_rich_edit.h"
#include "platform/data/memory_dataset.h"
#include "platform/report/printer_testing.h"
#include "platform/ui/testing.h"

// A form with a rich edit, a button to leave it for, and two entries that Bind shows in it.
struct RichEditForm : testing::Test {
  static constexpr const char* FirstText = "{\\rtf1\\ansi Dear {\\b diary}\\par}";

  RichEditForm() {
    TakeErrors();
    table.FieldDefs().Add({"Memo", ftMemo});
    table.FieldDefs().Add({"Desc", ftString, 10});
    table.AddRecord({FirstText, "Star"});
    table.AddRecord({"just words", "Moon"});
    table.Open();
    source.SetDataSet(&table);
    form->SetBounds(0, 0, 420, 260);
    edit.SetParent(form.get());
    edit.SetBounds(10, 10, 400, 200);
    button.SetParent(form.get());
    button.SetBounds(10, 220, 60, 25);
    form->Show();
    edit.SetFocus();
  }
  ~RichEditForm() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  void Bind(const char* field) {
    edit.SetDataSource(&source);
    edit.SetDataField(field);
  }
  TField& Memo() { return table.FieldByName("Memo"); }
  // Reads the field, not the edit, so it shows what has reached the record, without the RTF around
  // it.
  std::string StoredText() { return PlainTextOf(ReadRtf(Memo().AsString())); }

  template <class T>
  static T& Part(TComponent& form, const char* name) {
    return dynamic_cast<T&>(*form.FindComponent(name));
  }
  // Answers the next message box with that button, and notes what it said.
  void AnswerBox(const char* button_name) {
    AnswerModal([this, button_name](TCustomForm& box) {
      // The text is read before the click, which may close the box.
      messages.push_back(Part<TControl>(box, "Message").Caption());
      Click(Part<TControl>(box, button_name));
    });
  }

  TTestPrinters printers{{"Office"}};
  // Built before the components below, which name it as their owner in their initialisers.
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwDBRichEdit& edit = *new TwwDBRichEdit(form.get());
  TButton& button = *new TButton(form.get());
  std::vector<std::string> messages;
};
