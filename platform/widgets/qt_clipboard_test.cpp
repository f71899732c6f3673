// What another program offers for pasting.
#include <gtest/gtest.h>

#include <QtCore/QMimeData>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>

#include "platform/ui/application.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/widgets/rich_edit.h"

namespace {

// Text from another program, which may hang or be far away: each question costs.
class TOffer : public QMimeData {
 public:
  explicit TOffer(int& asked) : asked_(asked) {}
  QStringList formats() const override { return ++asked_, QStringList("text/plain"); }

 protected:
  QVariant retrieveData(const QString& format, QMetaType) const override {
    return format == "text/plain" ? ++asked_, QString("Star") : QVariant();
  }

 private:
  int& asked_;
};

// An office program that is still busy with its photos when the first wait is over.
class TBusyOffer : public QMimeData {
 public:
  QStringList formats() const override { return {"text/plain", "text/rtf"}; }

 protected:
  QVariant retrieveData(const QString& format, QMetaType) const override {
    EXPECT_EQ(Screen().Cursor(), crHourGlass) << "or it is pasted twice";
    if (format != "text/rtf") return QString("only words");
    return std::exchange(ready_, true) ? QByteArray("{\\rtf1 words and photos}") : QByteArray();
  }

 private:
  mutable bool ready_ = false;
};

TEST(Offered, WhoIsBusyIsAskedAgain) {
  QGuiApplication::clipboard()->setMimeData(new TBusyOffer);
  const TOwned<TCustomRichEdit> edit(new TCustomRichEdit(nullptr));
  edit->PasteFromClipboard();
  EXPECT_EQ(edit->Text(), "words and photos");
  SetClipboardText({});
}

TEST(Offered, NobodyIsAskedBeforeSomethingIsPasted) {
  int asked = 0;
  QGuiApplication::clipboard()->setMimeData(new TOffer(asked));
  const TOwned<TCustomRichEdit> edit(new TCustomRichEdit(nullptr));
  EXPECT_TRUE(edit->CanPaste());
  EXPECT_EQ(asked, 0);
  edit->PasteFromClipboard();
  EXPECT_EQ(edit->Text(), "Star");
  asked = 0;
  EXPECT_TRUE(edit->CanPaste());
  EXPECT_FALSE(ClipboardHasBitmap());
  EXPECT_EQ(asked, 0) << "it has told its formats";

  SetClipboardText({});
  EXPECT_FALSE(edit->CanPaste());
}

}  // namespace
