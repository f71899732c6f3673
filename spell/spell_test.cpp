/*
 * Tests the search for words and sentences on plain strings, and then the whole check on a shown
 * form, with keys and clicks. The fixture gives each test a folder of its own with a copy of the
 * English dictionary, where learned words go too. CheckControl returns only when its dialog has
 * closed, so Run hands over the steps for the dialog first and starts the check afterwards.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/graphics/rtf.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "spell/dictionary.h"
#include "spell/spell_check.h"
#include "spell/spell_form.h"

namespace {

// Puts a "|" behind each word, so that one comparison shows both the words and where they were
// split.
std::u16string WordsOf(std::u16string_view text, bool skip_tags = false) {
  std::u16string words;
  for (auto word = NextWord(text, 0, skip_tags); word; word = NextWord(text, word->End(), skip_tags)) {
    // Start has to fit the text as it was given, since corrections select the word by it.
    EXPECT_EQ(text.substr(static_cast<std::size_t>(word->Start), word->Text.size()), word->Text);
    words += word->Text + u"|";
  }
  return words;
}

TEST(Words, WhatIsChecked) {
  EXPECT_EQ(WordsOf(u"'Star's' well-kept riders' don\u2019t"), u"Star's|well|kept|riders|don\u2019t|");
  // A run with a digit goes as a whole: "2nd" does not leave "nd" behind.
  EXPECT_EQ(WordsOf(u"2nd at 10:30, class B12; caf\u00E9"), u"at|class|caf\u00E9|");
  // "qq.com." is a link, for the full stop behind the ending is no part of a word. "Done.Company"
  // is none, as the endings are compared in small letters.
  EXPECT_EQ(WordsOf(u"see (https://a.b/xyzzy) www.qq.de ann@qq.de qq.com. Done.Company"), u"see|Done|Company|");
  EXPECT_EQ(WordsOf(u"\u0141\u00F3d\u017A \u043A\u043E\u043D\u044C \U0001F434ok\uFFFCno\n"),
            u"\u0141\u00F3d\u017A|ok|no|");
  // The last "<" has no ">" behind it, so it opens no tag and its b is a word.
  EXPECT_EQ(WordsOf(u"<div klass>a</div> <b", true), u"a|b|");
}

TEST(Words, TheirSentence) {
  const auto around = [](std::u16string_view text) {
    const TSentence sentence = SentenceAround(text, {static_cast<int>(text.find(u"xx")), u"xx"}, 10);
    return *ToNarrow(sentence.Before + u"_" + sentence.After);
  };
  EXPECT_EQ(around(u"One. I xx it! Three"), "I _ it!");
  EXPECT_EQ(around(u"One\nxx\nThree"), "_");
  // Ten characters back from xx is the beginning of bbbbb, which stays whole. Ten onwards reach up
  // to fffff, and the cut falls on the blank before it.
  EXPECT_EQ(around(u"aaaa bbbbb ccc xx ddd eeee fffff"), "...bbbbb ccc _ ddd eeee...");
}

struct SpellCheck : testing::Test {
  SpellCheck() {
    ForceDirectories(folder);
    CopyFile("resources/English.DCT", folder + "English.DCT");
    check->SetDictionaryPath(folder);
    form->SetBounds(0, 0, 700, 300);
    edit->SetParent(form.get());
    edit->SetBounds(0, 0, 700, 300);
    form->Show();
  }
  ~SpellCheck() override {
    // A test whose own checks have passed still fails here if TakeErrors has something to hand
    // over.
    std::filesystem::remove_all(folder);
    EXPECT_EQ(TakeErrors(), std::vector<std::string>());
  }

  // Needs a text with an unknown word, since the steps wait for a dialog. Tests that expect none
  // call CheckControl themselves.
  bool Run(std::function<void(TSpellForm&)> steps) {
    AnswerModal([steps](TCustomForm& dialog) { steps(dynamic_cast<TSpellForm&>(dialog)); });
    return check->CheckControl(*edit);
  }
  std::string Asked() const { return *ToNarrow(edit->SelText()); }

  const std::string folder = TempFileName() + "/";
  // Stands before `edit` and `check`, whose initializers take it as their owner.
  TOwned<TForm> form{new TForm(nullptr)};
  TwwDBRichEdit* edit = new TwwDBRichEdit(form.get());
  TSpellDlg* check = new TSpellDlg(form.get());
};

TEST_F(SpellCheck, ACorrectionKeepsTheFormatAndCanBeUndone) {
  const TRichText before = ReadRtf(R"({\rtf1 Done. I {\b braded} Star's mane.})");
  edit->Load(before);
  EXPECT_TRUE(Run([&](TSpellForm& dialog) {
    EXPECT_EQ(Asked(), "braded");
    EXPECT_EQ(dialog.SentenceView->Text(), "I braded Star's mane.");
    EXPECT_LE(dialog.SuggestionList->Count(), 10);
    const TRect row = dialog.SuggestionList->ItemRect(dialog.SuggestionList->Items().IndexOf("braided"));
    Click(*dialog.SuggestionList, 10, row.Top + 5);
    EXPECT_EQ(dialog.ChangeEdit->Text(), "braided");
    // The field now differs from the word, so Change is the default button and Enter presses it.
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(edit->RichText(), ReadRtf(R"({\rtf1 Done. I {\b braided} Star's mane.})"));
  edit->Undo();
  EXPECT_EQ(edit->RichText(), before);
}

TEST_F(SpellCheck, EnterTakesWhatStandsInTheField) {
  edit->SetText("My hrose and teh pony are qqqqxxxxzzzz.");
  EXPECT_TRUE(Run([](TSpellForm&) {
    // The field's text is selected when a word is shown, so typing replaces it.
    TypeText("mare\r");
    // The second word is corrected from the list: Tab leads there, Down chooses a row, whose text
    // goes into the field, and Enter changes the word.
    TypeKey(VK_TAB);
    TypeKey(VK_DOWN);
    TypeKey(VK_RETURN);
    TypeText("here\r");  // there is no suggestion
  }));
  EXPECT_EQ(edit->Text(), "My mare and the pony are here.");
}

TEST_F(SpellCheck, ADoubleClickOnASuggestionChoosesNoneForTheNextWord) {
  edit->SetText("Teh hrose");
  EXPECT_FALSE(Run([&](TSpellForm& dialog) {
    // Two clicks on the third row change "Teh" and go on. The field must then hold the first
    // suggestion for "hrose", not the one in the row under the mouse.
    Click(*dialog.SuggestionList, 10, dialog.SuggestionList->ItemRect(2).Top + 5), ClickMouse();
    EXPECT_EQ(Asked(), "hrose");
    EXPECT_EQ(dialog.ChangeEdit->Text(), "horse");
    TypeKey(VK_ESCAPE);
  }));
}

TEST_F(SpellCheck, ChangeAllIgnoreAllAndCancel) {
  edit->SetText("teh Zorbo qqqqxxxxzzzz teh Zorbo hrose teh");
  // Each "that" is a letter longer than "teh", so three changes move the end by 3. The " on" typed
  // later shows that the caret has gone along.
  edit->SetSelection(edit->TextLength(), 0);
  EXPECT_FALSE(Run([&](TSpellForm& dialog) {
    dialog.ChangeEdit->SetText("that");
    Click(*dialog.ChangeAllBtn);
    Click(*dialog.IgnoreAllBtn);
    EXPECT_TRUE(dialog.NoSuggestionsLabel->Visible());
    EXPECT_TRUE(dialog.ChangeEdit->Focused());
    EXPECT_FALSE(dialog.ChangeBtn->Enabled());
    TypeKey(VK_RETURN);  // ignores it
    EXPECT_EQ(Asked(), "hrose");
    TypeKey(VK_ESCAPE);
  }));
  TypeText(" on");
  EXPECT_EQ(edit->Text(), "that Zorbo qqqqxxxxzzzz that Zorbo hrose that on");
  // The same component checks again: "Zorbo" is still passed over, while the word that was ignored
  // just once is asked about anew.
  EXPECT_FALSE(Run([&](TSpellForm&) {
    EXPECT_EQ(Asked(), "qqqqxxxxzzzz") << "Zorbo is still ignored";
    TypeKey(VK_ESCAPE);
  }));
  // The typed text takes two steps to undo, but the three changes of Change All only one.
  for (const char* step : {"\"on\"", "the blank", "Change All"}) {
    SCOPED_TRACE(step);
    EXPECT_NE(edit->Text(), "teh Zorbo qqqqxxxxzzzz teh Zorbo hrose teh");
    edit->Undo();
  }
  EXPECT_EQ(edit->Text(), "teh Zorbo qqqqxxxxzzzz teh Zorbo hrose teh");
}

TEST_F(SpellCheck, LearnsWordsForGood) {
  // The file has a word in Windows-1252 and no line end. That word has to be known all the same
  // and keep its bytes, and the new one gets a line of its own, in UTF-8.
  WriteFile(folder + "USERDCT.TXT", "Fl\xFCgelchen");
  edit->SetText("Zorb\xF6 and Fl\xFCgelchen, Zorb\xF6\x92s friend");
  EXPECT_TRUE(Run([&](TSpellForm& dialog) {
    // Escape declines the question and leaves the dialog at the same word, so the second round
    // finds it there again and Enter learns it.
    for (const int key : {VK_ESCAPE, VK_RETURN}) {
      EXPECT_EQ(Asked(), "Zorb\xF6");
      // Has to be set before the click, which opens the question and waits for its answer.
      AnswerModal([key](TCustomForm& question) {
        EXPECT_EQ(dynamic_cast<TSpellAddForm&>(question).MsgLabel->Caption(),
                  "Add \"Zorb\xF6\"\r\nto your Dictionary?");
        TypeKey(key);
      });
      Click(*dialog.AddBtn);
    }
  }));
  EXPECT_EQ(ReadFile(folder + "USERDCT.TXT"), "Fl\xFCgelchen\nZorb\xC3\xB6\n");
  EXPECT_TRUE(check->CheckControl(*edit)) << "without any dialog";
}

TEST_F(SpellCheck, LearnsWordsThatTheDictionaryHasInOtherCapitals) {
  TDictionary dictionary(folder + "English.DCT", folder + "USERDCT.TXT");
  for (const char16_t* word : {u"Dupont", u"Iphone", u"mcdonald"}) {
    // Shows that the word is refused beforehand, so that the last line proves Learn and not the
    // dictionary.
    EXPECT_FALSE(dictionary.Knows(word));
    dictionary.Learn(word);
    EXPECT_TRUE(dictionary.Knows(word));
  }
}

TEST_F(SpellCheck, ReadsNothingBehindALinkOutOfTheBook) {
  const std::string key = TempFileName();
  WriteFile(key, "secret\n");
  // The user file is a link to a file outside the folder. Learn must neither change that file nor
  // take over its line, so "Zorb" stands alone afterwards.
  std::filesystem::create_symlink(key, folder + "USERDCT.TXT");
  SetProgramFile(folder + "paddora");
  TDictionary(folder + "English.DCT", folder + "USERDCT.TXT").Learn(u"Zorb");
  // Undoes the setting, which would otherwise last into the tests that follow.
  SetProgramFile("");
  EXPECT_EQ(ReadFile(folder + "USERDCT.TXT"), "Zorb\n");
  EXPECT_EQ(ReadFile(key), "secret\n");
  DeleteFile(key);
}

TEST_F(SpellCheck, WordsWithLettersBeyondWindows1252) {
  edit->ReplaceSelection(u"my hors\u0119 \u0141\u0105\u017C\u0119\u0107\u0144\u015B\u017Aqq");
  EXPECT_TRUE(Run([&](TSpellForm& dialog) {
    EXPECT_EQ(edit->SelText(), u"hors\u0119");
    ASSERT_GE(dialog.SuggestionList->Items().IndexOf("horse"), 0);
    dialog.ChangeEdit->SetText("horse");
    TypeKey('C', {ssAlt});
    // The field cannot hold this word and is empty, which counts as unchanged.
    EXPECT_FALSE(dialog.ChangeBtn->Enabled()) << "Enter is not to change the word to nothing";
    AnswerModal([](TCustomForm& question) {
      EXPECT_THAT(dynamic_cast<TSpellAddForm&>(question).MsgLabel->Caption(), testing::StartsWith("Add this word"));
      TypeKey(VK_RETURN);
    });
    Click(*dialog.AddBtn);
  }));
  EXPECT_EQ(edit->WideText(), u"my horse \u0141\u0105\u017C\u0119\u0107\u0144\u015B\u017Aqq");
  EXPECT_TRUE(check->CheckControl(*edit)) << "learned, so without any dialog";
}

TEST_F(SpellCheck, GoesOnBehindAWordThatCannotBeChanged) {
  const TRichText before = ReadRtf(R"({\rtf1 {\protect a hrose b} teh})");
  edit->Load(before);
  EXPECT_FALSE(Run([&](TSpellForm& dialog) {
    dialog.ChangeEdit->SetText("");
    // The protected word stays, and Change answers its old end, so the search goes on to "teh" and
    // does not ask about the same word for ever.
    Click(*dialog.ChangeAllBtn);
    EXPECT_EQ(Asked(), "teh");
    TypeKey(VK_ESCAPE);
  }));
  EXPECT_EQ(edit->RichText(), before);
}

TEST_F(SpellCheck, FromTheWordAtTheCaret) {
  edit->SetText("teh big hrose");
  // Offset 10 is inside "hrose", so the check begins at 8 and "teh" is never asked about.
  edit->SetSelection(10, 0);
  check->SetSpellCheckMode(cmFromCursor);
  EXPECT_TRUE(Run([](TSpellForm&) { TypeKey('C', {ssAlt}); }));
  EXPECT_EQ(edit->Text(), "teh big horse");
}

TEST_F(SpellCheck, WhatCanOnlyBeReadStays) {
  edit->SetText("teh hrose");
  edit->SetReadOnly(true);
  Run([](TSpellForm& dialog) {
    // Change All goes through the same Change, which replaces nothing in an edit that is
    // read-only, and the dialog moves on to "hrose".
    Click(*dialog.ChangeAllBtn);
    TypeKey(VK_ESCAPE);
  });
  EXPECT_EQ(edit->Text(), "teh hrose");
}

TEST_F(SpellCheck, ADictionaryThatLeadsNowhere) {
  WriteFile(folder + "English.DCT", "missing.dic\n");
  // The edit is empty here: the dictionary is loaded before the text is looked at.
  EXPECT_THROW(check->CheckControl(*edit), EDictionaryNotFound);
}

}  // namespace
