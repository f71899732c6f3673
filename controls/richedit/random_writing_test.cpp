// A writer who does anything, in any order. Other evenings of hers: --gtest_random_seed=N.
#include <random>

#include "controls/richedit/rich_edit_testing.h"
#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf_testing.h"
#include "platform/ui/clipboard.h"

namespace {

// Every choice is drawn from `random`, so the same seed repeats the same run. Steps with a
// predictable outcome check it at once, and the test checks undo and storage after each round.
struct RandomWriting : RichEditForm {
  // From 0 to limit - 1; the limit must be positive, as it is the divisor.
  int Below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }
  template <class T>
  T Any(std::initializer_list<T> all) {
    return all.begin()[Below(static_cast<int>(all.size()))];
  }
  TShiftState AnyShift() { return Any<TShiftState>({{}, {}, {ssShift}, {ssCtrl}, {ssCtrl, ssShift}}); }
  TPoint AnyPoint() { return {Below(edit.ClientWidth()), Below(edit.ClientHeight())}; }

  // Protected words refuse changes, and then nothing could be said of the outcome.
  TRichText AnySample() {
    TRichText text = ReadRtf(DamagedRtf(samples[random() % samples.size()], random));
    for (TParagraph& paragraph : text.Paragraphs)
      for (TTextRun& run : paragraph.Runs) run.Format.Attributes -= {caProtected};
    return text;
  }

  // Exactly the selection gives way to exactly these characters.
  void ExpectInserted(std::u16string_view text, const std::function<void()>& input) {
    // Worked out before the input, which changes both the text and the selection.
    const std::u16string expected = std::u16string(edit.WideText()).replace(edit.SelStart(), edit.SelLength(), text);
    input();
    EXPECT_EQ(WideToUtf8(edit.WideText()), WideToUtf8(expected));
  }

  void Write() {
    // Characters beyond ASCII, among them one that takes two UTF-16 units and a letter with a
    // combining accent.
    const std::u16string wide = Any<std::u16string>({u"\u0142", u"\U0001F434", u"e\u0301", u"\u05D0\u05D1", u"\u99AC"});
    switch (Below(8)) {
      case 0: return ExpectInserted(u"{a}\\ b ", [] { TypeText("{a}\\ b "); });
      case 1: return ExpectInserted(wide, [&] { Compose(wide); });
      // The line break goes in as two characters and must arrive as one.
      case 2: SetClipboardWideText(wide + u"\r\n\t"); return ExpectInserted(wide + u"\n\t", [&] { Paste(); });
      case 3: return PasteSample();
      case 4: return CutAndPaste();
      default: TypeKey(Any<int>({VK_BACK, VK_DELETE, VK_RETURN}), AnyShift());
    }
  }

  void Paste() { TypeKey('V', {ssCtrl}); }

  void PasteSample() {
    const TRichText text = AnySample();
    // An empty sample would prove nothing, and the limit keeps the text from growing with every
    // paste.
    if (!LengthOf(text) || edit.TextLength() > 2000) return;
    // Both formats are on the clipboard, and the paste must take the rich one: "plain" in the text
    // would fail the expectation.
    SetClipboardText("plain");
    AddClipboardData("Rich Text Format", WriteRtf(text));
    ExpectInserted(TRichDocument(text).Characters(), [&] { Paste(); });
  }

  void CutAndPaste() {
    // With nothing selected there is nothing to cut, and the paste would insert whatever the
    // clipboard held before.
    if (!edit.HasSelection()) return;
    ExpectInserted(edit.SelText(), [&] { edit.CutToClipboard(), Paste(); });
  }

  void Format() {
    switch (Below(6)) {
      case 0: return edit.SetSelFontStyle(Any({fsBold, fsItalic, fsUnderline, fsStrikeOut}), Below(2));
      case 1: return edit.SetSelFont(Any({"Arial", "Comic Neue"}), 1 + Below(72), Any<TColor>({clRed, clNone}), {});
      case 2: return edit.SetSelBackColor(Any<TColor>({clYellow, NoHighlight}));
      case 3: return edit.SetSelBullet(Below(2));
      default:
        // 512 is 2 to the 9th, so any combination of the nine parts can come up. The offset and
        // the start indent may be negative, and Below(6) covers the six line spacing rules.
        edit.SetParagraphFormat(TwwParagraphParts::FromBits(Below(512)), Any({"Left", "Right", "Justify", "Center"}),
                                Below(2), Below(4000) - 2000, Below(9000), Below(9000) - 500, {Below(9000), Below(900)},
                                Below(500), Below(500), 1 + Below(300), Below(6));
    }
  }

  void Move() {
    switch (Below(5)) {
      // The caret may stand after the last character, hence the + 1; the length runs from -40 to
      // 39 and may reach past either end.
      case 0: return edit.SetSelection(Below(edit.TextLength() + 1), Below(80) - 40);
      case 1: return MoveMouse(edit.ClientToScreen(AnyPoint())), ClickMouse(mbLeft, AnyShift());
      case 2: return edit.SetWordWrap(Below(4)), edit.SetWidth(60 + Below(340));
      default: TypeKey(Any<int>({VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_HOME, VK_END, VK_PRIOR, VK_NEXT}), AnyShift());
    }
  }

  void DoAnything() {
    const std::u16string before = edit.WideText();
    switch (Below(10)) {
      case 0: return TypeKey(Any({'Z', 'Z', 'Y'}), {ssCtrl});
      case 1:
      case 2: Format(); break;
      case 3:
      case 4: Move(); break;
      case 5:
        Any<std::function<void()>>({[&] { button.SetFocus(), edit.SetFocus(); }, [&] { PictureOf(edit); },
                                    [&] { table.DisableControls(), table.EnableControls(); }})();
        break;
      default: return Write();
    }
    // Formatting, moving, repainting and reconnecting the data must not alter a single character.
    // Undo, redo and writing return before this, since they may.
    EXPECT_TRUE(edit.WideText() == before);
  }

  std::mt19937 random{static_cast<unsigned>(GTEST_FLAG_GET(random_seed))};
  const std::vector<std::string> samples = RtfSamples();
  TTestClock clock;
};

TEST_F(RandomWriting, WhatShowsIsWhatIsStoredAndAllCanBeUndone) {
  edit.SetScrollBars(ssBoth);
  Bind("Memo");
  for (int entry = 0; entry < 4; ++entry) {
    // Taken before the field gets its new text, so undoing everything has to take back that
    // replacement as well as the steps.
    const TRichText first = edit.RichText();
    table.Edit();
    Memo().SetAsString(WriteRtf(AnySample()));
    table.Post();
    for (int step = 0; step < 80 && !HasFailure(); ++step) DoAnything();

    while (edit.CanRedo()) edit.Redo();
    // The random steps may end in the middle of the undo history, so everything is redone first to
    // have a fixed end to return to.
    const TRichText last = edit.RichText();
    while (edit.CanUndo()) edit.Undo();
    ASSERT_TRUE(edit.RichText() == first);
    while (edit.CanRedo()) edit.Redo();
    ASSERT_TRUE(edit.RichText() == last);

    const int lines = edit.LineCount();
    // Leaving the record and coming back makes the edit read its text from the table again, which
    // must match what it showed before, down to the number of lines.
    table.Next();
    table.Prior();
    ASSERT_TRUE(edit.RichText() == last) << WriteRtf(last) << '\n' << WriteRtf(edit.RichText());
    EXPECT_EQ(edit.LineCount(), lines) << "laid out afresh";
  }
}

}  // namespace
