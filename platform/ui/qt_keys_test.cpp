#include "platform/ui/qt_keys.h"

#include <gtest/gtest.h>

namespace {

constexpr char16_t LetGo = 1;  // in place of a text

struct TRow {
  int Key;        // the toolkit's number
  char16_t Text;  // 0: none
  Qt::KeyboardModifiers Held = Qt::NoModifier;
  quint32 Place = 0;  // on the keyboard
  quint64 Time = 0;
};

// What the program makes of the rows: the letter of each key, or "-", and what it writes.
std::string Made(const std::vector<TRow>& rows) {
  TKeyTranslator translator;
  QString made;
  for (const TRow& row : rows) {
    const bool down = row.Text != LetGo;
    QKeyEvent event(down ? QEvent::KeyPress : QEvent::KeyRelease, row.Key, row.Held, row.Place, 0, 0,
                    down && row.Text ? QString(QChar(row.Text)) : QString());
    event.setTimestamp(row.Time);
    const TKeyInput input = translator.Key(event);
    const bool letter = input.Key >= 'A' && input.Key <= 'Z';
    made += (made.isEmpty() ? "" : " ") + QString(QChar(letter ? input.Key : '-'));
    made += input.Down ? QString::fromStdU16String(input.Text) : " up";
    if (input.Repeats) made += " held";
  }
  return made.toStdString();
}

}  // namespace

TEST(KeyTranslator, KeysMeanWhatIsPrintedOnThem) {
  constexpr auto Plain = Qt::NoModifier, Ctrl = Qt::ControlModifier, Alt = Qt::AltModifier, Meta = Qt::MetaModifier;
  const struct {
    std::vector<TRow> Rows;
    const char* Made;
  } cases[] = {
      // Pressed in the moment in which it was let go: the toolkit has overlooked that it is held.
      {{{'A', 'a', Plain, 38, 100},
        {'A', LetGo, Plain, 38, 700},
        {'A', 'a', Plain, 38, 700},
        {'A', LetGo, Plain, 38, 740},
        {'S', 's', Plain, 39, 740},
        {'A', 'a', Plain, 38, 790}},
       "Aa A up Aa held A up Ss Aa"},
      {{{'A', 'a', Plain, 38}, {'A', LetGo, Plain, 38}, {'A', 'a', Plain, 38}}, "Aa A up Aa"},  // without a clock

      // An accent waits for what it belongs to.
      {{{Qt::Key_Dead_Circumflex, 0}, {'E', 'e'}, {'E', 'e'}}, "- Eê Ee"},
      {{{Qt::Key_Dead_Acute, 0}, {Qt::Key_Shift, 0, Qt::ShiftModifier}, {'E', 'E'}}, "- - EÉ"},
      {{{Qt::Key_Dead_Cedilla, 0}, {'C', 'c'}, {Qt::Key_Dead_Cedilla, 0}, {'X', 'x'}}, "- Cç - Xx"},
      {{{Qt::Key_Dead_Circumflex, 0}, {Qt::Key_Space, ' '}, {'A', 'a'}}, "- -^ Aa"},
      {{{Qt::Key_Dead_Acute, 0}, {Qt::Key_Left, 0}, {'E', 'e'}}, "- - Ee"},
      {{{Qt::Key_Dead_Acute, 0}, {Qt::Key_Alt, 0, Alt}, {'N', 'n', Alt}, {'E', 'e'}}, "- - Nn Ee"},

      // What zooms elsewhere writes nothing.
      {{{Qt::Key_Plus, '+', Ctrl}, {Qt::Key_8, '8', Meta}, {Qt::Key_Period, '.', Ctrl}, {'H', 'h', Ctrl}}, "- - - H"},
      {{{Qt::Key_Plus, '+'}, {Qt::Key_8, '8'}, {'H', 'h'}}, "-+ -8 Hh"},

      // Buttons and short cuts have Latin letters, whatever the keyboard is switched to. The second one is German.
      {{{0x42B, u'ы', Alt, 39}, {0x3A3, u'σ', Alt, 39}, {0x41D, u'н', Alt, 29}, {0x41D, u'н', Plain, 29}},
       "Ss Ss Yy Yн"},
      {{{'Z', 'z', Plain, 29}, {0x41D, u'н', Alt, 29}}, "Zz Zz"},
  };
  for (const auto& [rows, made] : cases) EXPECT_EQ(Made(rows), made);
}

// As the Korean method does it: the word is shown, asked for, and comes twice.
TEST(KeyTranslator, AWordThatAnInputMethodWasAskedForComesOnce) {
  TKeyTranslator translator;
  const auto hear = [&](const char* shown, const char* handed_over, bool asked = false) {
    QInputMethodEvent method(shown, {});
    method.setCommitString(handed_over);
    return QString::fromStdU16String(translator.Text(method, asked)).toStdString();
  };
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(hear("글", ""), "");
    EXPECT_TRUE(translator.Unfinished());
    EXPECT_EQ(hear("", "글", true), "글");
    EXPECT_FALSE(translator.Unfinished());
    EXPECT_EQ(hear("", ""), "");
    EXPECT_EQ(hear("", "글"), "");
    EXPECT_EQ(hear("", "글"), "글") << "written anew";
  }
}
